# Adds the room whose CMakeLists.txt calls it: its sources and headers go into the library, and
# tests/<room>/*Test.cpp become one program, <Room>Tests. A CMakeLists.txt in that folder may add fixtures.
function(kelvo_subsystem)
  cmake_path(RELATIVE_PATH CMAKE_CURRENT_SOURCE_DIR BASE_DIRECTORY ${PROJECT_SOURCE_DIR}/src OUTPUT_VARIABLE room)
  file(GLOB sources CONFIGURE_DEPENDS *.cpp)
  file(GLOB headers CONFIGURE_DEPENDS *.h)
  target_sources(KelvoLib PRIVATE ${sources})
  target_sources(KelvoLib PUBLIC FILE_SET HEADERS FILES ${headers})

  set(folder ${PROJECT_SOURCE_DIR}/tests/${room})
  file(GLOB tests CONFIGURE_DEPENDS ${folder}/*Test.cpp)
  if(NOT KELVO_TESTS OR NOT tests)
    return()
  endif()
  string(REPLACE "/" "" program ${room}Tests)
  string(REPLACE "/" "." prefix ${room}.)
  add_executable(${program} ${tests})
  target_link_libraries(${program} PRIVATE KelvoLib GTest::gmock_main)
  target_include_directories(${program} PRIVATE ${PROJECT_SOURCE_DIR}/tests)
  if(EXISTS ${folder}/CMakeLists.txt)
    add_subdirectory(${folder} ${PROJECT_BINARY_DIR}/tests/${room})
  endif()
  # The developer's desktop is none of their business.
  gtest_discover_tests(${program} TEST_PREFIX ${prefix} DISCOVERY_MODE PRE_TEST
    PROPERTIES TIMEOUT 120 ENVIRONMENT_MODIFICATION DISPLAY=unset:)
endfunction()

# Puts resources (images, dialog templates, cursors, version texts) into a module file, where `strip` leaves them:
#
#   kelvo_module_resources(Equaliser
#     VERSION 1.2.0.7 PRIVATE_BUILD "beta 3"
#     FILES PNG_ 100 images/knob.png
#           PNG_ 101 images/meter.png
#           5    200 about.dialog)
#
# FILES takes a type, a name and a file for each resource. Types and names are numbers below 65536 or texts.
# Call it as often as you like.
function(kelvo_module_resources target)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "VERSION;PRIVATE_BUILD" "FILES")
  if(arg_UNPARSED_ARGUMENTS)
    message(FATAL_ERROR "kelvo_module_resources: unknown arguments: ${arg_UNPARSED_ARGUMENTS}")
  endif()

  set(count 0)
  set(index "")
  set(data "")
  set(files "")
  # Both write a type and a name; the data follows under the next label.
  macro(add_entry type name)
    _kelvo_resource_name("${type}" .Ltype${count} type_entry type_text)
    _kelvo_resource_name("${name}" .Lname${count} name_entry name_text)
    string(APPEND index "  .long ${type_entry}, ${name_entry}, .Ldata${count} - .Lstart, .Lend${count} - .Ldata${count}\n")
    string(APPEND data "${type_text}${name_text}  .balign 16\n.Ldata${count}:\n")
  endmacro()
  macro(end_entry)
    string(APPEND data ".Lend${count}:\n")
    math(EXPR count "${count} + 1")
  endmacro()

  foreach(field VERSION=FileVersion PRIVATE_BUILD=PrivateBuild)
    string(REPLACE "=" ";" field ${field})
    list(GET field 0 argument)
    list(GET field 1 name)
    if(NOT "${arg_${argument}}" STREQUAL "")
      add_entry(16 ${name})
      _kelvo_quoted("${arg_${argument}}" quoted)
      string(APPEND data "  .ascii ${quoted}\n")
      end_entry()
    endif()
  endforeach()

  list(LENGTH arg_FILES length)
  math(EXPR rest "${length} % 3")
  if(rest)
    message(FATAL_ERROR "kelvo_module_resources: FILES needs a type, a name and a file for each resource")
  endif()
  while(arg_FILES)
    list(POP_FRONT arg_FILES type name file)
    cmake_path(ABSOLUTE_PATH file BASE_DIRECTORY ${CMAKE_CURRENT_SOURCE_DIR} NORMALIZE)
    list(APPEND files ${file})
    add_entry("${type}" "${name}")
    _kelvo_quoted("${file}" quoted)
    string(APPEND data "  .incbin ${quoted}\n")
    end_entry()
  endwhile()

  get_property(number TARGET ${target} PROPERTY KELVO_RESOURCE_SOURCES)
  if(NOT number)
    set(number 0)
  endif()
  math(EXPR number "${number} + 1")
  set_property(TARGET ${target} PROPERTY KELVO_RESOURCE_SOURCES ${number})
  set(source ${CMAKE_CURRENT_BINARY_DIR}/${target}.resources${number}.s)
  file(CONFIGURE OUTPUT ${source} @ONLY NEWLINE_STYLE LF CONTENT
[[.section .kelvo.resources,"",@progbits
  .balign 16
.Lstart:
  .ascii "KRES"
  .long .Lend - .Lstart, @count@, 0
@index@@data@.Lend:
  .balign 16
.section .note.GNU-stack,"",@progbits
]])

  # The compiler is called directly: the project needs no language for this.
  set(compiler ${CMAKE_CXX_COMPILER})
  if(NOT compiler)
    set(compiler ${CMAKE_C_COMPILER})
  endif()
  set(object ${CMAKE_CURRENT_BINARY_DIR}/${target}.resources${number}.o)
  add_custom_command(OUTPUT ${object} COMMAND ${compiler} -c ${source} -o ${object} DEPENDS ${source} ${files}
    COMMENT "Packing resources of ${target}" VERBATIM)
  set_source_files_properties(${object} PROPERTIES EXTERNAL_OBJECT ON GENERATED ON)
  target_sources(${target} PRIVATE ${object})
endfunction()

function(_kelvo_quoted text result)
  string(REPLACE "\\" "\\\\" text "${text}")
  string(REPLACE "\"" "\\\"" text "${text}")
  set(${result} "\"${text}\"" PARENT_SCOPE)
endfunction()

# The two words of an entry for a type or a name, and the text that a textual one needs.
function(_kelvo_resource_name value label entry text)
  if(value MATCHES "^[0-9]+$" AND value LESS 65536)
    set(${entry} "0, ${value}" PARENT_SCOPE)
    set(${text} "" PARENT_SCOPE)
    return()
  endif()
  string(TOUPPER "${value}" value)
  _kelvo_quoted("${value}" quoted)
  set(${entry} "${label} - .Lstart, 0" PARENT_SCOPE)
  set(${text} "${label}:\n  .asciz ${quoted}\n" PARENT_SCOPE)
endfunction()

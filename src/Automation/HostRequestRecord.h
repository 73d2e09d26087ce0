#pragma once

// What the host's wrapper hands over with a request (HostRequests.h). The wrapper is built by others, so
// nothing in here moves; it uses the bytes between the members for itself.

#include "Core/FixedString.h"
#include "Core/MemObj.h"

#include <nlohmann/json.hpp>

// Every compiler for this system knows the offsets of these types.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Winvalid-offsetof"

namespace kvKelvoV13_1_0_186 {

struct PluginInstance;

struct KSAPI3CallHeader {
    int32_t m_Wrapper1 = 0;
    int32_t m_Error = 0;
    PluginInstance* m_Instance = nullptr;
    int64_t m_Wrapper2[3] = {};
    void* m_Data = nullptr; ///< what the request is about, or the place for a value or pointer
    uint32_t m_DataSize = 0;
    int32_t m_Wrapper3[3] = {};
    Utils::KCStMemObj m_Output; ///< binary answers
};
static_assert(offsetof(KSAPI3CallHeader, m_Error) == 4 && offsetof(KSAPI3CallHeader, m_Instance) == 8 &&
              offsetof(KSAPI3CallHeader, m_Data) == 40 && offsetof(KSAPI3CallHeader, m_DataSize) == 48 &&
              offsetof(KSAPI3CallHeader, m_Output) == 64);

struct KCKelvoAPI3_PluginSide_RequestAndResponse {
    KSAPI3CallHeader* m_Header = nullptr;
    nlohmann::json m_Request; ///< arguments in "params"
    char m_Wrapper1[104 - sizeof(nlohmann::json)] = {};
    nlohmann::json m_Response; ///< answers in "result"
    char m_Wrapper2[104 - sizeof(nlohmann::json)] = {};
    KCFixedString<255> m_ErrorText;
};
static_assert(offsetof(KCKelvoAPI3_PluginSide_RequestAndResponse, m_Request) == 8 &&
              offsetof(KCKelvoAPI3_PluginSide_RequestAndResponse, m_Response) == 112 &&
              offsetof(KCKelvoAPI3_PluginSide_RequestAndResponse, m_ErrorText) == 216);

} // namespace kvKelvoV13_1_0_186

#pragma GCC diagnostic pop

#pragma once

// What the host's wrapper asks an instance, and the settings that it hands over: one function for each type
// of value, and a selector of four characters, such as "cais", for each question.
//
// `extra` is an index, a text or whatever else the selector wants. The selector "prvt" goes to the plug-in's
// private hook, and one that the library doesn't know to the plug-in's own operation of the same name.
// Results are error codes: eNotImplemented when nobody knows the selector, eMemNullPointer without an
// instance. Selectors for the main GUI are called on its thread.

#include "Export.h"

#include <cstddef>
#include <cstdint>

namespace kvKelvoV13_1_0_186 {

class KCFixedStringBase;
struct PluginInstance;
namespace Utils {
class KCStMemObj;
}

KELVO_API int GetPluginInfo_bool(PluginInstance& instance, uint32_t selector, bool& out, int64_t extra);
/// For conversions, `out` brings the value.
KELVO_API int GetPluginInfo_double(PluginInstance& instance, uint32_t selector, double& out, int64_t extra);
KELVO_API int GetPluginInfo_float(PluginInstance& instance, uint32_t selector, float& out, int64_t extra);
KELVO_API int GetPluginInfo_int32_t(PluginInstance& instance, uint32_t selector, int& out, int64_t extra);
KELVO_API int GetPluginInfo_size_t(PluginInstance& instance, uint32_t selector, size_t& out, int64_t extra);
/// Fills the caller's record. The graph of "grda" is only for who holds the instance's lock.
KELVO_API int GetPluginInfo_struct(PluginInstance& instance, uint32_t selector, void* out, int64_t extra);
KELVO_API int GetPluginInfo_uint32_t(PluginInstance& instance, uint32_t selector, unsigned& out,
                                     int64_t extra);
KELVO_API int GetPluginInfo_KCFixedString(PluginInstance& instance, uint32_t selector, KCFixedStringBase& out,
                                          int64_t extra);
KELVO_API int GetPluginInfo_KCStMemObj(PluginInstance& instance, uint32_t selector, Utils::KCStMemObj& out,
                                       int64_t extra);

KELVO_API int SetPluginInfo_bool(PluginInstance& instance, uint32_t selector, bool value, int64_t extra);
KELVO_API int SetPluginInfo_c_str(PluginInstance& instance, uint32_t selector, const char* value,
                                  int64_t extra);
KELVO_API int SetPluginInfo_double(PluginInstance& instance, uint32_t selector, double value, int64_t extra);
KELVO_API int SetPluginInfo_int32_t(PluginInstance& instance, uint32_t selector, int value, int64_t extra);
KELVO_API int SetPluginInfo_size_t(PluginInstance& instance, uint32_t selector, size_t value, int64_t extra);
/// The record stays the caller's.
KELVO_API int SetPluginInfo_struct(PluginInstance& instance, uint32_t selector, void* value, int64_t extra);
KELVO_API int SetPluginInfo_uint32_t(PluginInstance& instance, uint32_t selector, unsigned value,
                                     int64_t extra);

} // namespace kvKelvoV13_1_0_186

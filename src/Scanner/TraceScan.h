#pragma once

// What scans tell on the standard output: nothing at level 0, then progress and failures, details of files,
// and every comparison.

#include "Core/FixedString.h"

#include <string>

namespace kvKelvoV13_1_0_186 {

class KCFourCC;
class KCVersion;
class KelvoComponentInfo;
namespace FM {
class KCStPath;
}

namespace KSC {

/// Of the process; 0 until it is set.
KELVO_API unsigned int GetTraceScanLevel();
KELVO_API void SetTraceScanLevel(unsigned int level);
/// Such as "ofPI/EQ_S, EQ.bundle".
KELVO_API void CreateDescriptForTraceScan(const KelvoComponentInfo& info, KCFixedStringBase& out);

KELVO_API void AppendTrace(std::string& line, const char* text);
KELVO_API void AppendTrace(std::string& line, const KCFixedStringBase& text);
KELVO_API void AppendTrace(std::string& line, int64_t number);
KELVO_API void AppendTrace(std::string& line, const KCFourCC& code);
KELVO_API void AppendTrace(std::string& line, const KCVersion& version);
KELVO_API void AppendTrace(std::string& line, const FM::KCStPath& path);
KELVO_API void AppendTrace(std::string& line, const KelvoComponentInfo& info);
KELVO_API void WriteTraceLine(std::string& line);

/// Writes one line. Nothing is formatted below the level.
template <class... Pieces> void TraceScan(unsigned int level, const Pieces&... pieces) {
    if (GetTraceScanLevel() < level) return;
    std::string line;
    (AppendTrace(line, pieces), ...);
    WriteTraceLine(line);
}

} // namespace KSC
} // namespace kvKelvoV13_1_0_186

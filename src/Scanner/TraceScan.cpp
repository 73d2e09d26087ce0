#include "Scanner/TraceScan.h"

#include "Components/ComponentInfo.h"

#include <atomic>
#include <cstdio>

namespace kvKelvoV13_1_0_186::KSC {
namespace {

std::atomic<unsigned int> g_Level = 0;

} // namespace

unsigned int GetTraceScanLevel() { return g_Level.load(std::memory_order_relaxed); }

void SetTraceScanLevel(unsigned int level) {
    const unsigned int old = g_Level.exchange(level);
    if (old != level) std::printf("Setting TraceScanLevel from %u to %u\n", old, level);
}

void CreateDescriptForTraceScan(const KelvoComponentInfo& info, KCFixedStringBase& out) {
    out.clear();
    out << info.componentType << "/" << info.componentSubType << ", " << info.pluginFilePath.GetLeaf();
}

void AppendTrace(std::string& line, const char* text) { line += text; }
void AppendTrace(std::string& line, const KCFixedStringBase& text) { line += text.view(); }
void AppendTrace(std::string& line, int64_t number) { line += std::to_string(number); }
void AppendTrace(std::string& line, const KCFourCC& code) { line += FourCCToString(code).view(); }
void AppendTrace(std::string& line, const KCVersion& version) { line += version.GetString(4).view(); }
void AppendTrace(std::string& line, const FM::KCStPath& path) { line += path.GetNativePathString().view(); }
void AppendTrace(std::string& line, const KelvoComponentInfo& info) {
    KCFixedString<511> description;
    CreateDescriptForTraceScan(info, description);
    line += description.view();
}

void WriteTraceLine(std::string& line) {
    line += '\n';
    std::fwrite(line.data(), 1, line.size(), stdout);
}

} // namespace kvKelvoV13_1_0_186::KSC

#include "Scanner/WebSocketFrames.h"

#include <cstdlib>
#include <utility>

using namespace EasyWebsockets;

/// Bytes from any server, in two pieces: no frame reaches beyond what has arrived.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    KCFrameReader reader;
    KSFrame frame;
    size_t total = 0;
    const char* bytes = reinterpret_cast<const char*>(data);
    for (const auto& [begin, end] : {std::pair<size_t, size_t>(0, size / 2), {size / 2, size}}) {
        reader.Add(bytes + begin, end - begin);
        while (reader.Next(frame) == KCFrameReader::eFrame) total += 2 + frame.payload.size();
    }
    if (total > size) std::abort();
    return 0;
}

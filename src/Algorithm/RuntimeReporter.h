#pragma once

#include "Export.h"

#include <cstdint>
#include <string_view>

namespace kvKelvoV13_1_0_186 {

/// Publishes runtime details of an instance under keys of its own.
class KELVO_API KIRuntimeReporter {
public:
    virtual ~KIRuntimeReporter() = default;
    virtual bool IsUsable() const = 0;
    virtual void Report(const char* key, std::string_view text) = 0;
    virtual void Report(const char* key, int64_t value) = 0;
    virtual void Report(const char* key, bool value) = 0;
};

} // namespace kvKelvoV13_1_0_186

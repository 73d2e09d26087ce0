#pragma once

// The two neighbours that an instance reports to and asks before they have to exist. Null: not there.

#include "Export.h"

#include <cstddef>
#include <cstdint>
#include <string_view>

namespace kvKelvoV13_1_0_186 {

class KCFixedStringBase;

/// Publishes runtime details of an instance under keys of its own.
class KELVO_API KIRuntimeReporter {
public:
    virtual ~KIRuntimeReporter() = default;
    virtual bool IsUsable() const = 0;
    virtual void Report(const char* key, std::string_view text) = 0;
    virtual void Report(const char* key, int64_t value) = 0;
    virtual void Report(const char* key, bool value) = 0;
};

/// Named values that outside parties read and write; it answers for keys that the value store leaves to it.
class KELVO_API KIExportItems {
public:
    virtual ~KIExportItems() = default;
    virtual bool is_item_supported(const char* key) const = 0;
    virtual int set_value_binary(const char* key, const void* data, size_t size) = 0;
    virtual int get_value_binary(const char* key, void* buffer, size_t size) = 0;
};

} // namespace kvKelvoV13_1_0_186

/*
 * Builds a zip file from pairs of name and content, replacing a file already at that path.
 */
#pragma once

#include <string>
#include <utility>
#include <vector>
#include <zip.h>

/// Writes a zip archive with these entries, in this order. The test program links PkgConfig::external.
inline void WriteZip(const std::string& path, const std::vector<std::pair<std::string, std::string>>& entries,
                     int32_t method = ZIP_CM_DEFLATE) {
    zip_t* archive = zip_open(path.c_str(), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
    for (const auto& [name, content] : entries) {
        // A name such as "a/" makes a folder, and its content is ignored.
        if (name.ends_with('/')) {
            zip_dir_add(archive, name.c_str(), 0);
            continue;
        }
        // The source only points at the caller's string, which libzip reads in zip_close;
        // `entries` outlives that call.
        zip_source_t* source = zip_source_buffer(archive, content.data(), content.size(), 0);
        const zip_int64_t index = zip_file_add(archive, name.c_str(), source, 0);
        zip_set_file_compression(archive, index, method, 0);
    }
    zip_close(archive);
}

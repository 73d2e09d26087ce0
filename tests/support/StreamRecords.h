/*
 * Cuts the memory that a graphic stream writer has filled into its records, and turns them into
 * strings and values that a test can compare. The constructor walks the stream once, from header
 * to header, and keeps a pointer to each record in the writer's own memory. The other methods read
 * through these pointers and copy out what they return, except for As, whose reference still
 * points into the stream.
 */
#pragma once

#include "GraphicStream/Writer.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

/// What a writer wrote, record by record. Holds until the writer writes again.
class StreamRecords {
public:
    explicit StreamRecords(kvGS::KCGraphicStreamBinaryWriter& writer) {
        const Utils::KCStMemObj& stream = writer.GetStreamMemObj();
        const auto* at = static_cast<const char*>(stream.GetPtr());
        const auto* end = at + stream.GetPtrSize();
        while (at < end) {
            const auto* header = reinterpret_cast<const kvGS::SGSCommandHeader*>(at);
            // The size includes the header, so 0 would keep the walk on the same spot forever, and
            // a size beyond the end would lead out of the stream. Such a record fails the test and
            // ends the walk; the records before it stay in the list.
            if (header->size < 8 || header->size % 4 != 0 || at + header->size > end) {
                ADD_FAILURE() << "a record of " << header->size << " bytes, " << end - at
                              << " before the end";
                return;
            }
            m_Records.push_back(header);
            at += header->size;
        }
    }

    size_t size() const { return m_Records.size(); }
    /// The names of the records, with a blank between them.
    std::string Names() const {
        std::string names;
        for (const kvGS::SGSCommandHeader* record : m_Records) {
            if (!names.empty()) names += ' ';
            names += kvGS::GraphicStreamCommandToText(record->code, 0);
        }
        return names;
    }
    /// The ids of the images and where they are drawn, with a blank behind each: "100@95,70 ".
    std::string Images() const {
        std::string images;
        // Each entry is already the sum of the frames around it, so an image needs only the last
        // one. A frame at 10,20 inside one whose origin is 30,40 pushes 40,60, and an image at 5,5
        // in it is listed at 45,65.
        std::vector<KCPoint2D<int>> origins(1); // of the frames that are open
        for (const kvGS::SGSCommandHeader* record : m_Records) {
            if (record->code == kvGS::eBeginFrame) {
                const kvGS::SGSRect& rect = static_cast<const kvGS::SGSFrame*>(record)->rect;
                origins.push_back(origins.back() + KCPoint2D<int>(rect.x, rect.y));
            } else if (record->code == kvGS::eEndFrame) {
                origins.pop_back();
            } else if (record->code == kvGS::eDrawImage) {
                const auto& image = *static_cast<const kvGS::SGSDrawImage*>(record);
                const KCPoint2D<int> at =
                    origins.back() + KCPoint2D<int>(image.draw_rect.x, image.draw_rect.y);
                images += std::to_string(image.ResID) + '@' + std::to_string(at.x) + ',' +
                          std::to_string(at.y) + ' ';
            }
        }
        return images;
    }
    // The cast is unchecked: the caller must know from the record's code that it is a Record. An
    // index past the end fails the test and then throws from at().
    template <class Record> const Record& As(size_t index) const {
        EXPECT_LT(index, m_Records.size());
        return *static_cast<const Record*>(m_Records.at(index));
    }
    // Only whole elements count: a payload of 10 bytes gives five shorts, but two ints of 4 bytes.
    template <class T = short> std::vector<T> Values(size_t index) const {
        const auto& record = As<kvGS::SGSData>(index);
        const auto* first = static_cast<const T*>(record.Payload());
        return {first, first + record.PayloadSize() / sizeof(T)};
    }
    std::string Text(size_t index) const {
        const std::vector<char> text = Values<char>(index);
        return {text.begin(), text.end()};
    }

private:
    std::vector<const kvGS::SGSCommandHeader*> m_Records;
};

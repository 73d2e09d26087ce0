#pragma once

#include "Export.h"

#include "Core/Color.h"
#include "Core/Errors.h"
#include "Core/FixedString.h"
#include "XML/XMLable.h"

#include <cstdint>

namespace kvKelvoV13_1_0_186::PluginViewManager {

/// A font by name, size in pixels, style and colour. Valid with a name and a size above 4.
class KELVO_API KCFontDescription : public XML::KCXMLable, public KUValidatable {
public:
    enum KEFontStyle : uint32_t { eAntialias = 1, eUnderline = 2, eItalic = 4, eBold = 8 };

    KCFontDescription(const KCFixedString<31>& fontName, unsigned short fontSize)
        : KUValidatable(eNoErr), name(fontName), size(fontSize) {}

    using KCXMLable::SerializeXML;
    void SerializeXML(XML::KCXMLSerializer& serializer) override;

    /// False when this one has no name.
    bool operator==(const KCFontDescription& other) const;
    bool operator<(const KCFontDescription& other) const;

    void SetStyle(KEFontStyle flag, bool on) { style = on ? style | flag : style & ~flag; }

    KCFixedString<31> name;
    uint16_t size;
    uint32_t style = 0; ///< KEFontStyle flags
    KCRGBAColor color{0, 0, 0, 255};

protected:
    bool IsValidSelf() const override;
};

} // namespace kvKelvoV13_1_0_186::PluginViewManager

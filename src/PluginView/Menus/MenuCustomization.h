#pragma once

#include "Export.h"

#include "Core/Color.h"
#include "Core/FixedString.h"

namespace kvKelvoV13_1_0_186::PluginViewManager {

/// The look of a menu or of one item. A field counts only when its bit is set in the mask; the system's look
/// takes the place of the others.
struct KELVO_API KCMenuUICustomization {
    enum KEField : unsigned {
        eFontName = 1,
        eFontSize = 2,
        eBackground = 4,
        eSelectedBackground = 8,
        eTextColors = 16,
        eVerticalMargin = 32,
        eNoCheckMarkColumn = 64, ///< the last three stand for single flags
        eItalic = 128,
        eBold = 256,
    };

    /// The scale takes no part.
    bool IsEqual(const KCMenuUICustomization& other) const;
    /// This look, and where the other one has a field of its own, that.
    KCMenuUICustomization MergeWith(const KCMenuUICustomization& other) const;
    /// `b` over `a`, either of which may be missing. False without both: `out` stays.
    static bool MergeWith(KCMenuUICustomization* out, const KCMenuUICustomization* a,
                          const KCMenuUICustomization* b);

    KCFixedString<63> m_FontName{"Geneva"};
    short m_FontSize = 14;
    KCRGBAColor m_Background{0, 0, 0, 255}, m_SelectedBackground{0, 0, 0, 255};
    KCRGBAColor m_Text{0, 0, 0, 255}, m_DisabledText{0, 0, 0, 255}, m_SelectedText{0, 0, 0, 255};
    int m_VerticalMargin = 1; ///< in pixels
    unsigned m_Flags = 0;     ///< 1: no column for check marks; 2: italic; 4: bold
    unsigned m_Customized = 0;
    double m_Scale = 1.0;
};

/// The look that a menu is created with. It has a column for check marks.
struct KELVO_API KCMenuCreationOptions : KCMenuUICustomization {
    explicit KCMenuCreationOptions(short fontSize = 14) {
        m_FontSize = fontSize;
        m_Customized = eNoCheckMarkColumn;
    }
};

} // namespace kvKelvoV13_1_0_186::PluginViewManager

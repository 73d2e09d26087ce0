#pragma once

#include "Core/FixedString.h"
#include "Core/Geometry.h"
#include "GUI/Frame/Forward.h"

#include <deque>
#include <vector>

/// What a designer has changed in a living GUI, until `Store` brings it into the stored description.
/// Everything else in there stays.
class KCGUIChanges {
public:
    struct KSPicture {
        const char* type; ///< in the description
        short before, now;
    };
    struct KSChange {
        KCFixedString<63> name;
        size_t index;                ///< among the controls of this name
        KCFixedString<31> skin;      ///< empty: the description's own places
        const KCGUIControl* control; ///< null: it has gone
        KURect<short> before, now;
        std::vector<KSPicture> pictures{}; ///< new ones, in order
        bool isDeleted = false, isDropped = false;
    };

    /// The control's change. The first call, before anything happens to it, keeps what it was like.
    KSChange& Of(CStandardGUI_X& gui, const KCGUIControl* control);
    /// A control is about to be deleted: by the designer only when its change says so.
    void ForgetControl(const KCGUIControl* control);
    /// Nothing is stored of them, unless the designer goes on with the same controls.
    void Drop();
    /// Tells the user which changes have no place in the description. Messages run meanwhile.
    void Store(CStandardGUI_X& gui);

private:
    std::deque<KSChange> m_Changes;
};

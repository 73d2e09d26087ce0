#pragma once

#include "GUI/ControlBase/GUIControl.h"

#include <array>
#include <span>

/// What arcs and bars have in common: they show a value, or the range between two, and a parameter for
/// "User2" may choose their colour.
class KELVO_API KCValueShape : public KCGUIControl {
public:
    using KCGUIControl::KCGUIControl;

    KTBuffers* MouseOverSelf(PluginViewManager::KCEventData* event, bool over, bool* modifiers) override;

protected:
    /// A range is swapped when its second value isn't the higher one.
    enum KEColors : size_t {
        eColor,
        eSwapped,
        eHighlight, ///< the same two while the mouse is over the control
        eSwappedHighlight,
        eMark,
        eMarkHighlight,
        eNumColors
    };
    using KTColorNames = std::span<const char* const, eNumColors>;

    /// Appends the colour of an element to the list of its name. False: the element is something else.
    bool ReadColor(const XML::CXMLElement& element, KTColorNames names);
    /// Lists that nobody described get their default, and highlights that are missing are the plain colours.
    void FinishColors();
    /// The one to use now. Nothing shows before the control is finished.
    const KCRGBAColor& GetColor(size_t list) const;

    /// The parameters for "Graph": two at most.
    size_t GetGraphValues(std::array<double, 2>& values) const;
    /// After a drag the cursor shows again where the value is, unless the user is about to type.
    bool ShouldCursorFollowValue(const PluginViewManager::KCEventData& event);

    /// A marker shows its first parameter. One of a pair has the other's as its second, and gets the clicks
    /// on its side of the range: 1 for the lower value, -1 for the higher one; 0: it is alone.
    int m_Side = 0;
    void UpdateSide();

private:
    std::array<std::vector<KCRGBAColor>, eNumColors> m_Colors;
};

#pragma once

#include "Drawing/Image.h"
#include "GUI/Input/Selectable.h"

/// One button of a group that isn't a grid. Its number is the state that it stands for, and its place in the
/// list. It knows the numbers of its neighbours for the arrow keys; -1: there is none.
class KELVO_API RadioButtonDivision : public KCNeighborable<int>,
                                      public CXMLable,
                                      public RM::KCResContainerUser {
public:
    explicit RadioButtonDivision(KTResContainerType*& container);
    void Reset() override;

    int GetID() const { return m_ID; }
    /// The whole group with this button selected.
    KCBaseImage& GetImage() { return m_Image; }
    /// From the corner of the control.
    const KURect<short>& GetRect() const { return m_Rect; }
    /// It stands for no selection: a second click on the selected button leads here.
    bool IsOff() const { return m_IsOff; }
    bool HasNeighbors() const;

    // How far the other one begins in that direction; below 0: not at all.
    short AboveDistance(const RadioButtonDivision& other) const {
        return short(m_Rect.top - other.m_Rect.bottom);
    }
    short DownDistance(const RadioButtonDivision& other) const {
        return short(other.m_Rect.top - m_Rect.bottom);
    }
    short LeftDistance(const RadioButtonDivision& other) const {
        return short(m_Rect.left - other.m_Rect.right);
    }
    short RightDistance(const RadioButtonDivision& other) const {
        return short(other.m_Rect.left - m_Rect.right);
    }
    // Whether the two overlap, or touch, as seen from above or below, and from the side.
    bool IsCutAtLeftOrRight(const RadioButtonDivision& other) const;
    bool IsCutTopOrBottom(const RadioButtonDivision& other) const;

    // The other one becomes the neighbour there, if it is the nearest so far.
    void CheckAndUpdateAboveNeighbor(const RadioButtonDivision& other);
    void CheckAndUpdateDownNeighbor(const RadioButtonDivision& other);
    void CheckAndUpdateLeftNeighbor(const RadioButtonDivision& other);
    void CheckAndUpdateRightNeighbor(const RadioButtonDivision& other);

    using CXMLable::ReadFromXML;
    using CXMLable::WriteToXML;
    void ReadFromXML(const XML::CXMLElement* element) override;
    XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const override;

private:
    void CheckAndUpdateNeighbor(ENeighbors direction, const RadioButtonDivision& other, short distance);

    KCBaseImage m_Image;
    KURect<short> m_Rect;
    int m_ID = 0;
    bool m_IsOff = false;
    short m_Distances[4]; ///< of the neighbours that were found
};

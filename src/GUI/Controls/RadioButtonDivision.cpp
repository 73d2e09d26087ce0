/*
 * Holds one button's picture, place and neighbours, and finds the nearest button in each of the
 * four directions by comparing rectangles. The caller offers the other buttons one after the
 * other; each check first asks whether the two share a column or row, then keeps the smaller
 * distance. Neighbours read from the description are stored in the same place as the ones found.
 */
#include "GUI/Controls/RadioButtonDivision.h"

#include "XML/Values.h"

#include <algorithm>

namespace {

// Ties the attribute names to the directions, so that reading, writing and resetting go through
// the same four.
constexpr struct {
    const char* name;
    ENeighbors direction;
} kNeighbors[] = {{"top", ePreviousVertical},
                  {"bottom", eNextVertical},
                  {"left", ePreviousHorizontal},
                  {"right", eNextHorizontal}};

} // namespace

RadioButtonDivision::RadioButtonDivision(KTResContainerType*& container)
    : KCResContainerUser(container), m_Image(container) {
    // Named with its class because a virtual call in a constructor wouldn't reach a derived one
    // anyway. It also gives the distances their first values.
    RadioButtonDivision::Reset();
}

void RadioButtonDivision::Reset() {
    for (const auto& neighbor : kNeighbors) SetNeighbor(neighbor.direction, -1);
    std::ranges::fill(m_Distances, short(-1));
}

bool RadioButtonDivision::HasNeighbors() const {
    return std::ranges::any_of(
        kNeighbors, [this](const auto& neighbor) { return GetNeighbor(neighbor.direction) != -1; });
}

// ---- Who is beside it ----

bool RadioButtonDivision::IsCutAtLeftOrRight(const RadioButtonDivision& other) const {
    // Apart, one distance is positive and the other negative; overlapping, both are negative;
    // touching, one is 0. For 0 to 10 against 20 to 30 it is -30 * 10, so false; against 5 to 15
    // it is -15 * -5, so true.
    return LeftDistance(other) * RightDistance(other) >= 0;
}
bool RadioButtonDivision::IsCutTopOrBottom(const RadioButtonDivision& other) const {
    return AboveDistance(other) * DownDistance(other) >= 0;
}

void RadioButtonDivision::CheckAndUpdateNeighbor(ENeighbors direction, const RadioButtonDivision& other,
                                                 short distance) {
    short& best = m_Distances[direction];
    // The first candidate needs no comparison, as the stored -1 would beat any distance. After one
    // at 12, one at 5 replaces it, and a second at 5 doesn't: on a tie the earlier stays.
    if (distance < 0 || (GetNeighbor(direction) != -1 && distance >= best)) return;
    SetNeighbor(direction, other.m_ID);
    best = distance;
}

void RadioButtonDivision::CheckAndUpdateAboveNeighbor(const RadioButtonDivision& other) {
    if (IsCutAtLeftOrRight(other)) CheckAndUpdateNeighbor(ePreviousVertical, other, AboveDistance(other));
}
void RadioButtonDivision::CheckAndUpdateDownNeighbor(const RadioButtonDivision& other) {
    if (IsCutAtLeftOrRight(other)) CheckAndUpdateNeighbor(eNextVertical, other, DownDistance(other));
}
void RadioButtonDivision::CheckAndUpdateLeftNeighbor(const RadioButtonDivision& other) {
    if (IsCutTopOrBottom(other)) CheckAndUpdateNeighbor(ePreviousHorizontal, other, LeftDistance(other));
}
void RadioButtonDivision::CheckAndUpdateRightNeighbor(const RadioButtonDivision& other) {
    if (IsCutTopOrBottom(other)) CheckAndUpdateNeighbor(eNextHorizontal, other, RightDistance(other));
}

// ---- Its description ----

void RadioButtonDivision::ReadFromXML(const XML::CXMLElement* element) {
    m_IsOff = element->m_Name == "OffDivision";
    element->GetID(m_ID);
    for (const XML::CXMLElement* child : element->m_SubElements) {
        if (child->m_Name == "Image") m_Image.ReadFromXML(child);
        if (child->m_Name == "Rect") XML::ReadFromXML_KURect(child, m_Rect);
        if (child->m_Name != "Neighbors") continue;
        for (const auto& neighbor : kNeighbors) {
            // Starts from the present number, so that a direction without an attribute can keep
            // it.
            int id = GetNeighbor(neighbor.direction);
            child->GetAttrib(neighbor.name, id);
            SetNeighbor(neighbor.direction, id);
        }
    }
}

XML::CXMLElement* RadioButtonDivision::WriteToXML(XML::CXMLElement* element) const {
    element->SetAttrib("ID", m_ID);
    m_Image.WriteToXML(element->Add("Image"));
    // An off division is written without a place or neighbours.
    if (m_IsOff) return element;
    XML::WriteToXML_KURect(m_Rect, element->Add("Rect"));
    XML::CXMLElement* neighbors = element->Add("Neighbors");
    for (const auto& neighbor : kNeighbors)
        neighbors->SetAttrib(neighbor.name, GetNeighbor(neighbor.direction));
    return element;
}

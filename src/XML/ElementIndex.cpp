/*
 * Builds look-up tables over an element tree, keyed by element name or by the value of one
 * attribute, and removes elements whose attribute lacks a given text. Each index is filled by
 * MapElement, from the constructor or later, and a further call adds to the entries already there.
 * The finders search those entries and not the tree, so an element added afterwards is not found
 * until it is mapped. The filters delete elements, so build an index after filtering.
 */
#include "XML/ElementIndex.h"

#include "XML/TreeWalk.h"

#include <algorithm>

namespace kvKelvoV13_1_0_186 {

namespace XML {

namespace {

/// Calls `add(key, element)` for each element of the tree that has the attribute.
template <class Add> void ForEachWithAttrib(CXMLElement* root, const char* attribName, Add add) {
    // A null root adds nothing, which lets CMapIDs start empty and be filled by MapElement later.
    if (!root) return;
    WalkTree(*root, [&](const CXMLElement& element, uint64_t) {
        KCFixedString<63> value;
        if (element.GetAttrib(attribName, value)) add(value, &element);
        return true;
    });
}

} // namespace

CMapNames::CMapNames(const CXMLElement* element, uint64_t depth) : m_Root(const_cast<CXMLElement*>(element)) {
    MapElement(m_Root, depth);
}

void CMapNames::MapElement(CXMLElement* element, uint64_t depth) {
    if (!element || depth == 0) return;
    // The first element mapped stays the root; later calls only add entries.
    if (!m_Root) m_Root = element;
    WalkTree(*element, [&](const CXMLElement& parent, uint64_t level) {
        // With depth 2 the element at level 0 enters its children and a child at level 1 enters
        // its own, while an element at level 2 enters nothing.
        if (level >= depth) return false;
        for (CXMLElement* child : parent.m_SubElements) m_Entries.emplace(child->m_Name, child);
        return true;
    });
}

CXMLElement* CMapNames::FindElement(const char* name) const { return FindNthElement(name, 0); }

uint64_t CMapNames::FindElements(const char* name, std::vector<CXMLElement*>& out) const {
    const auto [first, last] = m_Entries.equal_range(name);
    const size_t before = out.size();
    for (auto entry = first; entry != last; ++entry) out.push_back(entry->second);
    return out.size() - before;
}

CXMLElement* CMapNames::FindNthElement(const char* name, uint64_t n) const {
    auto [entry, last] = m_Entries.equal_range(name);
    // Equal names lie side by side, so n = 2 passes two entries and returns the third.
    for (; entry != last; ++entry)
        if (n-- == 0) return entry->second;
    return nullptr;
}

int CMapNames::GetElementText(const char* name, std::string& text) const {
    const CXMLElement* element = FindElement(name);
    if (!element) return eXMLElementMissing;
    text = element->m_Text;
    return eNoErr;
}

void CMapNames::GetNameList(std::vector<KCFixedString<63>>& names) const {
    for (const auto& entry : m_Entries) names.push_back(entry.first);
}

CMapAttrib::CMapAttrib(const char* attribName, CXMLElement* const element) : m_AttribName(attribName) {
    MapElement(element);
}

void CMapAttrib::MapElement(CXMLElement* const element) {
    ForEachWithAttrib(element, m_AttribName.c_str(), [this](const auto& value, const CXMLElement* found) {
        // try_emplace keeps an entry that is already there, so the first element with a value
        // wins, also over a tree mapped later.
        m_Entries.try_emplace(value, found);
    });
}

CXMLElement* CMapAttrib::FindElement(const char* value) const {
    const auto entry = m_Entries.find(value);
    return entry != m_Entries.end() ? const_cast<CXMLElement*>(entry->second) : nullptr;
}

CXMLElement* CMapAttrib::FindElement(int value) const {
    // The number is compared as text: 7 finds "7" but not "07".
    return FindElement(KCFixedString<15>(value).c_str());
}

CMultiMapAttrib::CMultiMapAttrib(const char* attribName, CXMLElement* const element)
    : m_AttribName(attribName) {
    MapElement(element);
}

void CMultiMapAttrib::MapElement(CXMLElement* const element) {
    ForEachWithAttrib(element, m_AttribName.c_str(), [this](const auto& value, const CXMLElement* found) {
        m_Entries.emplace(value, found);
    });
}

bool CMultiMapAttrib::FindElements(const char* value, const_iterator& first, const_iterator& last) const {
    const auto range = m_Entries.equal_range(value);
    if (range.first == range.second) return false;
    std::tie(first, last) = range;
    return true;
}

bool CMultiMapAttrib::FindElements(int value, const_iterator& first, const_iterator& last) const {
    return FindElements(KCFixedString<15>(value).c_str(), first, last);
}

} // namespace XML

int FilterXMLChildrenByAttrib(XML::CXMLElement& element, const KCFixedStringPair<63, 127>& filter) {
    auto& children = element.m_SubElements;
    // The value need only contain the filter's text: "en" keeps "en,fr" and "token" and removes
    // "de".
    const auto stays = [&filter](const XML::CXMLElement* child) {
        KCFixedString<255> value;
        return !child->GetAttrib(filter.m_Name.c_str(), value) ||
               value.find(filter.m_Value.c_str()) != value.npos;
    };
    // std::remove_if would not do here, as its tail need not hold the removed pointers, which are
    // still needed for deletion.
    const auto firstRemoved = std::stable_partition(children.begin(), children.end(), stays);
    XML::CXMLElement removed;
    // The temporary element takes over the removed children and deletes them when it goes; erase
    // alone would just drop the pointers.
    removed.m_SubElements.assign(firstRemoved, children.end());
    children.erase(firstRemoved, children.end());
    return static_cast<int>(children.size());
}

int FilterXMLTreeByAttrib(XML::CXMLElement& element, const KCFixedStringPair<63, 127>& filter) {
    int kept = 0;
    XML::WalkTree(element, [&](XML::CXMLElement& parent, uint64_t) {
        kept += FilterXMLChildrenByAttrib(parent, filter);
        return true;
    });
    return kept;
}

} // namespace kvKelvoV13_1_0_186

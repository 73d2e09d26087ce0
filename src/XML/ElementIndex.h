#pragma once

#include "XML/Element.h"

#include <map>

/// Indexes for readers that ask a large tree often, and filters that shrink one before it is read. An index
/// holds pointers into the tree: use it while the tree stays as it is.
namespace kvKelvoV13_1_0_186 {

namespace XML {

/// Finds elements by name. Elements of one name keep the order in which they were added.
class KELVO_API CMapNames {
public:
    /// Depth 1 indexes the children only, 2 also theirs, and so on. The element itself has no entry.
    explicit CMapNames(const CXMLElement* element = nullptr, uint64_t depth = ~uint64_t{0});

    void MapElement(CXMLElement* element, uint64_t depth);

    uint64_t Count(const char* name) const { return m_Entries.count(name); }
    /// The first one, or null.
    CXMLElement* FindElement(const char* name) const;
    /// Appends them and returns their number.
    uint64_t FindElements(const char* name, std::vector<CXMLElement*>& out) const;
    /// n counts from 0.
    CXMLElement* FindNthElement(const char* name, uint64_t n) const;
    /// eXMLElementMissing leaves the text.
    int GetElementText(const char* name, std::string& text) const;
    /// Appends one name for each entry, sorted.
    void GetNameList(std::vector<KCFixedString<63>>& names) const;
    CXMLElement* GetRoot() const { return m_Root; }

private:
    std::multimap<KCFixedString<63>, CXMLElement*> m_Entries;
    CXMLElement* m_Root;
};

/// Finds the first element, in document order, that has a certain value in one attribute.
class KELVO_API CMapAttrib {
public:
    /// Indexes the whole tree, the element included.
    CMapAttrib(const char* attribName, CXMLElement* const element);

    void MapElement(CXMLElement* const element);

    CXMLElement* FindElement(const char* value) const;
    CXMLElement* FindElement(int value) const;

private:
    KCFixedString<63> m_AttribName;
    std::map<KCFixedString<63>, const CXMLElement*> m_Entries;
};

/// The same, with every element of a value.
class KELVO_API CMultiMapAttrib {
public:
    using const_iterator = std::multimap<KCFixedString<63>, const CXMLElement*>::const_iterator;

    CMultiMapAttrib(const char* attribName, CXMLElement* const element);

    void MapElement(CXMLElement* const element);

    /// False leaves the iterators.
    bool FindElements(const char* value, const_iterator& first, const_iterator& last) const;
    bool FindElements(int value, const_iterator& first, const_iterator& last) const;

private:
    KCFixedString<63> m_AttribName;
    std::multimap<KCFixedString<63>, const CXMLElement*> m_Entries;
};

/// Finds elements by their attribute "ID".
class KELVO_API CMapIDs : public CMapAttrib {
public:
    explicit CMapIDs(CXMLElement* const element = nullptr) : CMapAttrib("ID", element) {}
};

} // namespace XML

/// Deletes the children that have the filter's attribute without the filter's text in its value. Returns how
/// many stay.
KELVO_API int FilterXMLChildrenByAttrib(XML::CXMLElement& element, const KCFixedStringPair<63, 127>& filter);
/// The same at every depth; returns how many elements stay below this one.
KELVO_API int FilterXMLTreeByAttrib(XML::CXMLElement& element, const KCFixedStringPair<63, 127>& filter);

} // namespace kvKelvoV13_1_0_186

#pragma once

#include "Core/Errors.h"
#include "Core/FixedString.h"

#include <concepts>
#include <cstdint>
#include <ios>
#include <string>
#include <utility>
#include <vector>

namespace kvKelvoV13_1_0_186::XML {

/// One element of an XML document in memory, with all that is below it.
///
/// Every description and preset is such a tree. Texts and values are held as they are meant (one "&", not an
/// entity) and in UTF-8. Names are compared exactly. A tree has no lock: once complete, many may read it.
class KELVO_API CXMLElement : public KUValidatable {
public:
    /// How a number is to be written, such as std::dec, std::hex or std::fixed.
    using Manipulator = std::ios_base& (*)(std::ios_base&);

    static constexpr unsigned int element_name_max_length = 63;
    static constexpr unsigned int attrib_name_max_length = 31;
    static constexpr unsigned int attrib_text_max_length = 255;

    /// Without a name an element is invalid: eXMLElementUninitalized.
    CXMLElement();
    explicit CXMLElement(const char* name, const char* text = "");
    CXMLElement(const char* name, const char* text, uint64_t length);
    /// The first byte of the text is its length.
    CXMLElement(const char* name, const unsigned char* lengthPrefixedText);
    CXMLElement(const char* name, short value, Manipulator manipulator);
    CXMLElement(const char* name, unsigned short value, Manipulator manipulator);
    CXMLElement(const char* name, int value, Manipulator manipulator);
    CXMLElement(const char* name, unsigned int value, Manipulator manipulator);
    CXMLElement(const char* name, long value, Manipulator manipulator);
    CXMLElement(const char* name, long long value, Manipulator manipulator);
    /// Null writes a whole number of 32 bits with six significant digits and any other with six decimals.
    CXMLElement(const char* name, double value, Manipulator manipulator);
    CXMLElement(const char* name, std::same_as<bool> auto value)
        : CXMLElement(name, value ? "true" : "false") {}
    /// Copies are deep.
    CXMLElement(const CXMLElement& other);
    CXMLElement(CXMLElement&& other) noexcept;
    CXMLElement& operator=(const CXMLElement& other);
    CXMLElement& operator=(CXMLElement&& other) noexcept;
    ~CXMLElement() override;

    /// The first one of that name, or null.
    CXMLElement* SubElement(const char* name) {
        return const_cast<CXMLElement*>(std::as_const(*this).SubElement(name));
    }
    const CXMLElement* SubElement(const char* name) const;
    const char* SubElementText(const char* name) const;
    /// Depth 1 counts the direct ones, 2 also theirs, and so on.
    uint64_t CountSubElements(int depth) const;
    /// Bytes that this tree takes.
    uint64_t GetMemoryUsage() const;

    /// The element must come from `new` and belongs to this one from now on.
    void push_back(CXMLElement* child);
    /// The same, for filling the child on the spot.
    CXMLElement* push_sub_element(CXMLElement* child);
    /// Makes a child of this name and hands it out. The values are what its constructor takes besides.
    CXMLElement* Add(const char* name, const auto&... values) {
        return push_sub_element(new CXMLElement(name, values...));
    }
    void ClearSubElements();
    /// Empties everything but the error code.
    void Clear();
    /// Puts the grandchildren in the place of the children.
    void PromoteSubElements();
    /// Appends them to the target's; returns how many there were.
    int MoveChildrenByName(CXMLElement& target, KCFixedString<63> name);

    bool AttribExists(const char* name) const;
    /// An absent attribute empties a text and leaves a number as it is. A number that isn't one is left too,
    /// and false; only a float becomes 0 then, and true.
    bool GetAttrib(const char* name, KCFixedStringBase& value) const;
    bool GetAttrib(const char* name, std::string& value) const;
    bool GetAttrib(const char* name, short& value) const;
    bool GetAttrib(const char* name, int& value) const;
    bool GetAttrib(const char* name, float& value) const;
    /// 0 when it is absent or no number.
    int GetAttribInt(const char* name) const;
    KCFixedString<63> GetAttribString(const char* name) const;
    /// The attribute "ID".
    bool GetID(int& id) const { return GetAttrib("ID", id); }
    bool GetID(KCFixedStringBase& id) const { return GetAttrib("ID", id); }

    /// Doesn't look for an attribute of that name: reading finds the first one.
    void AddAttrib(const char* name, const char* value);
    void AddAttrib(const char* name, int value);
    /// With five decimals.
    void AddAttrib(const char* name, float value);
    /// Replaces the value where it stands, or adds the attribute.
    void SetAttrib(const char* name, const char* value);
    void SetAttrib(const char* name, int value);
    void SetAttrib(const char* name, float value);

    /// All attributes as one text: name="value" and a carriage return for each. Inside a value a carriage
    /// return after a double quote is stored as byte 1, so that no value can end its item early; take single
    /// values with `GetAttrib`.
    const std::string& GetAttribString() const { return m_Attribs; }
    void GetAttribString(std::string& out) const { out = m_Attribs; }
    /// Offsets in that text: the value's first character and its closing quote.
    bool FindAttribValuePosition(const char* name, uint64_t& begin, uint64_t& end) const;

    /// Append the attributes of such a text to a list. An item that doesn't end gives eXMLAttribMissing.
    static int StringToAttribVec(const std::string& attribs, std::vector<KCFixedStringPair<31, 255>>& out);
    static int StringToAttribStdStringVec(const std::string& attribs,
                                          std::vector<std::pair<KCFixedString<31>, std::string>>& out);
    static int AttribVecToString(const std::vector<KCFixedStringPair<31, 255>>& attribs, std::string& out);

    KCFixedString<63> m_Name;
    std::string m_Text;
    /// The text came from a CDATA section and is written as one.
    bool m_IsCDATA = false;
    /// In document order, owned by this element: what you take out is yours to delete.
    std::vector<CXMLElement*> m_SubElements;

private:
    friend class KCExpatXMLParser;
    struct WithoutSubElements {};
    CXMLElement(const CXMLElement& other, WithoutSubElements);

    CXMLElement* m_Parent = nullptr; // only while the element is being parsed or destroyed
    std::string m_Attribs;
};

} // namespace kvKelvoV13_1_0_186::XML

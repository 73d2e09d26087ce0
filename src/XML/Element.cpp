/*
 * Builds, copies, moves and destroys trees of elements and keeps their attributes. An element owns
 * its children through plain pointers; copying and destroying work off a list of pending elements
 * instead of recursing, so that a deep tree can't exhaust the stack. The attributes stay one
 * string: a lookup finds where a value begins and ends in it, and the getters and setters copy or
 * replace just that range. Text is protected on its way into that string and restored in the
 * copies handed out.
 */
#include "XML/Element.h"

#include "Core/Convert.h"
#include "XML/AttribText.h"
#include "XML/TreeWalk.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <locale>
#include <sstream>

namespace kvKelvoV13_1_0_186::XML {

namespace {

/// What a text stream would write, whatever the locale of the process.
template <class T> std::string StreamText(T value, CXMLElement::Manipulator manipulator) {
    std::ostringstream stream;
    stream.imbue(std::locale::classic());
    manipulator(stream);
    stream << value;
    return std::move(stream).str();
}

// The manipulator must not be null here, since StreamText calls it; only the overload for double
// replaces a null one.
template <std::integral T> std::string NumberText(T value, CXMLElement::Manipulator manipulator) {
    return manipulator == std::dec ? std::to_string(value) : StreamText(value, manipulator);
}

std::string NumberText(double value, CXMLElement::Manipulator manipulator) {
    if (!manipulator) {
        // With a null manipulator 3.0 takes std::dec, while 2.5 and 3000000000.0 take std::fixed.
        // NaN fails the comparisons and takes std::fixed too.
        const bool isInt = value >= INT32_MIN && value <= INT32_MAX && value == std::trunc(value);
        manipulator = isInt ? std::dec : std::fixed;
    }
    if (manipulator == std::dec) return std::string(FormatGeneral(value));
    if (manipulator == std::fixed) return std::string(FormatFixed(value));
    return StreamText(value, manipulator);
}

// Parses right in the attribute string and writes to the value only on success, so a default set
// by the caller survives.
template <class T> bool ReadInteger(const CXMLElement& element, const char* name, T& value) {
    uint64_t begin, end;
    if (!element.FindAttribValuePosition(name, begin, end)) return false;
    const std::string& attribs = element.GetAttribString();
    T number;
    const auto read = std::from_chars(&attribs[begin], &attribs[end], number);
    // Only a value that is used up to its closing quote counts: "12" is done here, while " 12",
    // "+12", "12x" and numbers too large for T go on to KUAtoi. That one gets a copy, because in
    // the attribute string a quote ends the value and not a zero.
    if (read.ec != std::errc() || read.ptr != &attribs[end]) { // blanks or a plus before it, or no number
        const KCFixedString<CXMLElement::attrib_text_max_length> text(attribs.data() + begin, end - begin);
        if (KUAtoi(text.c_str(), number) != eNoErr) return false;
    }
    value = number;
    return true;
}

} // namespace

CXMLElement::CXMLElement() : KUValidatable(eXMLElementUninitalized) {}

// A null text counts as an empty one.
CXMLElement::CXMLElement(const char* name, const char* text)
    : KUValidatable(eNoErr), m_Name(name), m_Text(text ? text : "") {}

// Takes the length as given, so the text needs no zero at its end and may hold zeros.
CXMLElement::CXMLElement(const char* name, const char* text, uint64_t length)
    : KUValidatable(eNoErr), m_Name(name), m_Text(text, length) {}

CXMLElement::CXMLElement(const char* name, const unsigned char* lengthPrefixedText)
    : CXMLElement(name, reinterpret_cast<const char*>(lengthPrefixedText) + 1, *lengthPrefixedText) {}

CXMLElement::CXMLElement(const char* name, short value, Manipulator manipulator)
    : KUValidatable(eNoErr), m_Name(name), m_Text(NumberText(value, manipulator)) {}

CXMLElement::CXMLElement(const char* name, unsigned short value, Manipulator manipulator)
    : KUValidatable(eNoErr), m_Name(name), m_Text(NumberText(value, manipulator)) {}

CXMLElement::CXMLElement(const char* name, int value, Manipulator manipulator)
    : KUValidatable(eNoErr), m_Name(name), m_Text(NumberText(value, manipulator)) {}

CXMLElement::CXMLElement(const char* name, unsigned int value, Manipulator manipulator)
    : KUValidatable(eNoErr), m_Name(name), m_Text(NumberText(value, manipulator)) {}

CXMLElement::CXMLElement(const char* name, long value, Manipulator manipulator)
    : KUValidatable(eNoErr), m_Name(name), m_Text(NumberText(value, manipulator)) {}

CXMLElement::CXMLElement(const char* name, long long value, Manipulator manipulator)
    : KUValidatable(eNoErr), m_Name(name), m_Text(NumberText(value, manipulator)) {}

CXMLElement::CXMLElement(const char* name, double value, Manipulator manipulator)
    : KUValidatable(eNoErr), m_Name(name), m_Text(NumberText(value, manipulator)) {}

// Copies a single element. The children are left to the caller, and m_Parent stays null.
CXMLElement::CXMLElement(const CXMLElement& other, WithoutSubElements)
    : KUValidatable(other), m_Name(other.m_Name), m_Text(other.m_Text), m_IsCDATA(other.m_IsCDATA),
      m_Attribs(other.m_Attribs) {}

// Once the constructor called first is done, this object counts as built: if an allocation fails
// later, the destructor runs and frees the children attached so far.
CXMLElement::CXMLElement(const CXMLElement& other) : CXMLElement(other, WithoutSubElements{}) {
    std::vector<std::pair<const CXMLElement*, CXMLElement*>> waiting{{&other, this}};
    while (!waiting.empty()) {
        const auto [source, copy] = waiting.back();
        waiting.pop_back();
        // With the room reserved, push_back can't fail and lose the element just made. Each list
        // is filled in one go, so document order holds although the pairs are taken last in, first
        // out.
        copy->m_SubElements.reserve(source->m_SubElements.size());
        for (const CXMLElement* child : source->m_SubElements) {
            copy->m_SubElements.push_back(new CXMLElement(*child, WithoutSubElements{}));
            if (!child->m_SubElements.empty()) waiting.emplace_back(child, copy->m_SubElements.back());
        }
    }
}

// The list of the other one is empty afterwards, so its destructor deletes nothing that now
// belongs here. Its name and error code are copied and stay.
CXMLElement::CXMLElement(CXMLElement&& other) noexcept
    : KUValidatable(other), m_Name(other.m_Name), m_Text(std::move(other.m_Text)), m_IsCDATA(other.m_IsCDATA),
      m_SubElements(std::move(other.m_SubElements)), m_Attribs(std::move(other.m_Attribs)) {}

// The whole copy exists before anything here changes. A failed copy thus leaves this element as it
// was, and the source may even lie below it.
CXMLElement& CXMLElement::operator=(const CXMLElement& other) {
    return this == &other ? *this : *this = CXMLElement(other);
}

CXMLElement& CXMLElement::operator=(CXMLElement&& other) noexcept {
    if (this == &other) return *this;
    KUValidatable::operator=(other);
    m_Name = other.m_Name;
    m_Text = std::move(other.m_Text);
    m_IsCDATA = other.m_IsCDATA;
    m_Attribs = std::move(other.m_Attribs);
    // Detached before the old children go: if the other one is deleted with them, it must no
    // longer hold the elements adopted here.
    const auto children = std::exchange(other.m_SubElements, {});
    ClearSubElements(); // `other` may be among them
    m_SubElements = std::move(children);
    return *this;
}

CXMLElement::~CXMLElement() { ClearSubElements(); }

const CXMLElement* CXMLElement::SubElement(const char* name) const {
    if (!name) return nullptr;
    const std::string_view wanted = name;
    for (const CXMLElement* child : m_SubElements)
        if (child->m_Name.view() == wanted) return child;
    return nullptr;
}

// Null means that there is no such child; an empty text gives "". The pointer holds only until
// that child is changed or deleted.
const char* CXMLElement::SubElementText(const char* name) const {
    const CXMLElement* child = SubElement(name);
    return child ? child->m_Text.c_str() : nullptr;
}

// Children are counted at their parent, so a depth of 0 or less gives 0. The cast keeps a negative
// depth from being compared as a huge unsigned number.
uint64_t CXMLElement::CountSubElements(int depth) const {
    uint64_t count = 0;
    WalkTree(*this, [&](const CXMLElement& element, uint64_t level) {
        if (static_cast<int64_t>(level) >= depth) return false;
        count += element.m_SubElements.size();
        return true;
    });
    return count;
}

uint64_t CXMLElement::GetMemoryUsage() const {
    uint64_t bytes = 0;
    WalkTree(*this, [&](const CXMLElement& element, uint64_t) {
        // Capacities count rather than sizes, since reserved room is taken as well.
        bytes += sizeof(element) + element.m_Text.capacity() + element.m_Attribs.capacity() +
                 element.m_SubElements.capacity() * sizeof(CXMLElement*);
        return true;
    });
    return bytes;
}

void CXMLElement::push_back(CXMLElement* child) {
    // Null is dropped because the loops over the children use each pointer unchecked.
    if (child) m_SubElements.push_back(child);
}

CXMLElement* CXMLElement::push_sub_element(CXMLElement* child) {
    push_back(child);
    return child;
}

void CXMLElement::ClearSubElements() {
    CXMLElement* doomed = nullptr; // a list through the parent pointers: any depth, no memory needed
    const auto doom = [&doomed](std::vector<CXMLElement*>& elements) {
        for (CXMLElement* element : elements) {
            element->m_Parent = doomed;
            doomed = element;
        }
        elements.clear();
    };
    doom(m_SubElements);
    while (doomed) {
        // The link is read before its element is deleted. Its children join the list first, so its
        // own destructor finds none and deletions don't nest. With children a and b, and c below
        // b, the order is b, c, a.
        CXMLElement* element = std::exchange(doomed, doomed->m_Parent);
        doom(element->m_SubElements);
        delete element;
    }
}

void CXMLElement::Clear() {
    m_Name.clear();
    m_Text.clear();
    m_Attribs.clear();
    m_IsCDATA = false;
    ClearSubElements();
}

// Children a with x and y, and b with z, become x, y, z. The texts and attributes of a and b are
// lost, and so is a child without children.
void CXMLElement::PromoteSubElements() {
    CXMLElement former;
    former.m_SubElements.swap(m_SubElements);
    for (CXMLElement* child : former.m_SubElements) {
        m_SubElements.insert(m_SubElements.end(), child->m_SubElements.begin(), child->m_SubElements.end());
        // The destructor of `former` deletes the old children; grandchildren still in their lists
        // would go with them.
        child->m_SubElements.clear();
    }
}

int CXMLElement::MoveChildrenByName(CXMLElement& target, KCFixedString<63> name) {
    // Being stable, this keeps the order on both sides: a1, b1, a2, b2 becomes a1, a2, b1, b2 when
    // b is moved.
    const auto first = std::stable_partition(m_SubElements.begin(), m_SubElements.end(),
                                             [&](const CXMLElement* child) { return child->m_Name != name; });
    const std::vector<CXMLElement*> moved(first, m_SubElements.end());
    // Room is made before anything is taken out, so the insertion can't fail for want of memory
    // and lose the elements. If the target is this very element, this may invalidate `first`,
    // which is why the steps below go by the count in `moved`.
    target.m_SubElements.reserve(target.m_SubElements.size() + moved.size());
    m_SubElements.erase(m_SubElements.end() - static_cast<ptrdiff_t>(moved.size()), m_SubElements.end());
    target.m_SubElements.insert(target.m_SubElements.end(), moved.begin(), moved.end());
    return static_cast<int>(moved.size());
}

// For ID="12" at the start of the text, begin is 4 and end is 6. An empty value gives two equal
// offsets, and a failure leaves both untouched.
bool CXMLElement::FindAttribValuePosition(const char* name, uint64_t& begin, uint64_t& end) const {
    const size_t value = AttribText::FindValue(m_Attribs, name);
    if (value == std::string::npos) return false;
    const size_t quote = AttribText::FindClosing(m_Attribs, value);
    if (quote == std::string::npos) return false;
    begin = value;
    end = quote;
    return true;
}

bool CXMLElement::AttribExists(const char* name) const {
    uint64_t begin, end;
    return FindAttribValuePosition(name, begin, end);
}

bool CXMLElement::GetAttrib(const char* name, KCFixedStringBase& value) const {
    value.clear();
    uint64_t begin, end;
    if (!FindAttribValuePosition(name, begin, end)) return false;
    value.assign(m_Attribs.data() + begin, end - begin);
    // Only the copy is turned back; in m_Attribs the carriage return would end the item early.
    AttribText::Restore(value);
    return true;
}

bool CXMLElement::GetAttrib(const char* name, std::string& value) const {
    value.clear();
    uint64_t begin, end;
    if (!FindAttribValuePosition(name, begin, end)) return false;
    value.assign(m_Attribs, begin, end - begin);
    AttribText::Restore(value);
    return true;
}

bool CXMLElement::GetAttrib(const char* name, short& value) const { return ReadInteger(*this, name, value); }

bool CXMLElement::GetAttrib(const char* name, int& value) const { return ReadInteger(*this, name, value); }

bool CXMLElement::GetAttrib(const char* name, float& value) const {
    KCFixedString<255> text;
    if (!GetAttrib(name, text)) return false;
    value = static_cast<float>(KUStod(text.c_str()));
    return true;
}

int CXMLElement::GetAttribInt(const char* name) const {
    // GetAttrib leaves this 0 alone when it fails.
    int value = 0;
    GetAttrib(name, value);
    return value;
}

KCFixedString<63> CXMLElement::GetAttribString(const char* name) const {
    KCFixedString<63> value;
    GetAttrib(name, value);
    return value;
}

// A null value is stored as an empty one. The name goes in unprotected, so it must not contain an
// equals sign followed by a double quote, where lookups see the value begin.
void CXMLElement::AddAttrib(const char* name, const char* value) {
    AttribText::Append(m_Attribs, name, value ? value : "");
}

void CXMLElement::AddAttrib(const char* name, int value) {
    AddAttrib(name, KCFixedString<31>(value).c_str());
}

void CXMLElement::AddAttrib(const char* name, float value) {
    KCFixedString<31> text;
    AddAttrib(name, (text << value).c_str());
}

void CXMLElement::SetAttrib(const char* name, const char* value) {
    uint64_t begin, end;
    if (!FindAttribValuePosition(name, begin, end)) return AddAttrib(name, value);
    std::string stored = value ? value : "";
    // Protects the copy before it goes in. Done in m_Attribs, it would also alter the pair that
    // ends this item and those after it.
    AttribText::Protect(stored);
    m_Attribs.replace(begin, end - begin, stored);
}

void CXMLElement::SetAttrib(const char* name, int value) {
    SetAttrib(name, KCFixedString<31>(value).c_str());
}

void CXMLElement::SetAttrib(const char* name, float value) {
    KCFixedString<31> text;
    SetAttrib(name, (text << value).c_str());
}

// Items before an unfinished one stay in the list even when the error is returned.
int CXMLElement::StringToAttribVec(const std::string& attribs, std::vector<KCFixedStringPair<31, 255>>& out) {
    return AttribText::ForEach(attribs, [&](std::string_view name, std::string_view value) {
        auto& pair = out.emplace_back();
        pair.m_Name.assign(name.data(), name.size());
        pair.m_Value.assign(value.data(), value.size());
        AttribText::Restore(pair.m_Value);
    });
}

// Values become a std::string here and so aren't bound to the 255 characters of the pairs above.
int CXMLElement::StringToAttribStdStringVec(const std::string& attribs,
                                            std::vector<std::pair<KCFixedString<31>, std::string>>& out) {
    return AttribText::ForEach(attribs, [&](std::string_view name, std::string_view value) {
        auto& pair = out.emplace_back(KCFixedString<31>(name.data(), name.size()), value);
        AttribText::Restore(pair.second);
    });
}

// Replaces the output, unlike the two above, which append. Append protects each value, the
// counterpart of their Restore.
int CXMLElement::AttribVecToString(const std::vector<KCFixedStringPair<31, 255>>& attribs, std::string& out) {
    out.clear();
    for (const auto& [name, value] : attribs) AttribText::Append(out, name.view(), value.view());
    return eNoErr;
}

} // namespace kvKelvoV13_1_0_186::XML

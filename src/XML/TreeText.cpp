/*
 * Writes an element tree as XML text. TreeWriter goes through the tree with its own stack of open
 * elements instead of recursion, so deep trees don't use up the call stack. Names, attributes and
 * texts go through raw pointers into room that Extend reserves for the worst case and then cuts to
 * what was used. Which characters are copied, escaped or dropped depends on the place they stand
 * in; Replacement decides it for ASCII, WriteSpecial for the rest.
 */
#include "XML/TreeText.h"

#include "Core/Utf8.h"
#include "XML/AttribText.h"

#include <algorithm>
#include <array>

namespace kvKelvoV13_1_0_186::XML {

namespace {

enum class Place { Text, AttribValue, CDATA };

/// What a character becomes; null leaves it, an empty text drops it.
constexpr const char* Replacement(unsigned char c, Place place) {
    // A CDATA section knows no escapes: a parser would hand back the five letters of an escaped
    // ampersand as they are.
    const bool escapes = place != Place::CDATA;
    switch (c) {
    case '&': return escapes ? "&amp;" : nullptr;
    case '<': return escapes ? "&lt;" : nullptr;
    case '>': return escapes ? "&gt;" : nullptr;
    case '"': return escapes ? "&quot;" : nullptr;
    case '\'': return escapes ? "&apos;" : nullptr;
    // A parser turns a bare carriage return into a line feed; only the numeric form survives
    // reading.
    case '\r': return escapes ? "&#13;" : nullptr;
    // In an attribute value a parser reads a bare line feed or tab as a blank.
    case '\n': return place == Place::AttribValue ? "&#10;" : nullptr;
    case '\t': return place == Place::AttribValue ? "&#9;" : nullptr;
    default: return c < 0x20 ? "" : nullptr;
    }
}

/// The characters that are copied as they are.
template <Place place>
constexpr auto plain = [] {
    std::array<bool, 256> table{};
    // Bytes from 0x80 stay false, so each one reaches the UTF-8 check in WriteSpecial.
    for (int c = 0; c < 0x80; ++c) table[c] = !Replacement(static_cast<unsigned char>(c), place);
    return table;
}();

template <Place place> bool IsPlain(char c) { return plain<place>[static_cast<unsigned char>(c)]; }

/// The most bytes that one can become.
constexpr size_t growth = 6;

// Checks no bounds: the caller has reserved the room.
char* Copy(char* out, std::string_view text) {
    std::memcpy(out, text.data(), text.size());
    return out + text.size();
}

/// Writes the character at the start of the text, which needs a look, and returns its length.
template <Place place> size_t WriteSpecial(char*& out, std::string_view text, char previous) {
    // Only for a character that isn't plain, as for a plain ASCII one Replacement returns null,
    // which Copy can't take.
    const auto c = static_cast<unsigned char>(text[0]);
    if (c < 0x80) {
        // The element stores a carriage return after a quote as byte 1.
        const bool isReturn = place == Place::AttribValue && c == '\1' && previous == '"';
        out = Copy(out, Replacement(isReturn ? '\r' : c, place));
        return 1;
    }
    int32_t codePoint;
    const auto* bytes = reinterpret_cast<const uint8_t*>(text.data());
    const int64_t length = UTF8DecodeChar(bytes, static_cast<int64_t>(text.size()), codePoint);
    if (length > 0) {
        // Both are sound UTF-8 but no XML characters; they are skipped by their full length and
        // nothing is written.
        const bool isAllowed = codePoint != 0xFFFE && codePoint != 0xFFFF;
        if (isAllowed) out = Copy(out, text.substr(0, static_cast<size_t>(length)));
        return static_cast<size_t>(length);
    }
    // A broken byte and the continuation bytes behind it become one U+FFFD: E2 82 before a letter
    // gives one mark, not two. Its three bytes stay within the growth limit.
    out = Copy(out, "\uFFFD");
    size_t broken = 1;
    while (broken < text.size() && (text[broken] & 0xC0) == 0x80) ++broken;
    return broken;
}

/// Needs room for `growth` times the text.
template <Place place> char* WriteText(char* out, std::string_view text) {
    for (size_t i = 0; i < text.size();) {
        if (IsPlain<place>(text[i]))
            *out++ = text[i++];
        else
            i += WriteSpecial<place>(out, text.substr(i), i != 0 ? text[i - 1] : 0);
    }
    return out;
}

/// Lets `write` put at most so many bytes at the end of the text.
template <class WriteBytes> void Extend(std::string& text, size_t most, WriteBytes write) {
    // The pointer is taken after the resize, which may move the text. While it runs, write must
    // not change the text by other means.
    const size_t before = text.size();
    text.resize(before + most);
    const char* end = write(text.data() + before);
    text.resize(static_cast<size_t>(end - text.data()));
}

// The text must not lie inside out, which may move when it grows. Texts with only plain characters
// skip the sixfold reservation.
template <Place place> void AppendText(std::string& out, std::string_view text) {
    if (std::all_of(text.begin(), text.end(), IsPlain<place>))
        out += text;
    else
        Extend(out, growth * text.size(), [text](char* end) { return WriteText<place>(end, text); });
}

class TreeWriter {
public:
    TreeWriter(std::string& out, bool checkValid, bool indent, unsigned int level)
        : m_Out(out), m_CheckValid(checkValid), m_Indent(indent), m_Level(level) {}

    void Write(const CXMLElement& root) {
        Start(root);
        while (!m_Open.empty()) {
            auto& [element, next] = m_Open.back();
            if (next < element->m_SubElements.size()) {
                // The index moves on before the call, because Start may push to m_Open and leave
                // both references dangling.
                Start(*element->m_SubElements[next++]);
                continue;
            }
            // Taken before the pop, which destroys the pair. Afterwards the stack's size is the
            // element's own depth, so its end tag lines up with its start tag.
            const CXMLElement& ended = *element;
            m_Open.pop_back();
            End(ended, Indentation(m_Open.size()));
        }
    }

private:
    /// An element with children or a CDATA section stays open.
    void Start(const CXMLElement& element) {
        if (m_CheckValid && !element.IsValid()) {
            m_Out += "XML not valid\n";
            return;
        }
        const size_t depth = m_Open.size();
        const bool hasChildren = !element.m_SubElements.empty();
        const bool isEmpty = !hasChildren && element.m_Text.empty();
        // A text alone stays on one line with both tags. With children, the text comes first, not
        // indented, and then each child on its own line.
        const bool staysOpen = hasChildren || (element.m_IsCDATA && !isEmpty);
        const std::string& attribs = element.GetAttribString();
        // The 80 bytes are for the name and the brackets. A stored item has four bytes besides
        // name and value, as many as its written form, so only the value's characters grow, at
        // most sixfold.
        Extend(m_Out, Indentation(depth) + growth * attribs.size() + 80, [&](char* end) {
            end = std::fill_n(end, Indentation(depth), ' ');
            *end++ = '<';
            end = Copy(end, Name(element));
            end = WriteAttribs(end, attribs);
            return Copy(end, isEmpty ? "/>\n" : staysOpen ? ">\n" : ">");
        });
        if (staysOpen) m_Open.emplace_back(&element, 0);
        if (element.m_Text.empty()) return;
        if (element.m_IsCDATA)
            WriteCDATA(element.m_Text, depth + 1);
        else
            AppendText<Place::Text>(m_Out, element.m_Text);
        if (staysOpen)
            m_Out += '\n';
        else
            End(element, 0);
    }

    void End(const CXMLElement& element, size_t indentation) {
        Extend(m_Out, indentation + 80, [&](char* end) {
            end = std::fill_n(end, indentation, ' ');
            end = Copy(end, "</");
            end = Copy(end, Name(element));
            return Copy(end, ">\n");
        });
    }

    /// One pass over the stored items, each of which is complete.
    char* WriteAttribs(char* out, const std::string& attribs) {
        m_Names.clear();
        m_Initials = 0;
        const char* const last = attribs.data() + attribs.size();
        // Items are stored as name, equals sign, quote, value, quote, carriage return. The loops
        // look for these marks without checking for the end, so an incomplete item would lead them
        // past it.
        for (const char* in = attribs.data(); in != last; in += AttribText::closing.size()) {
            char* const item = out;
            const char* const name = in;
            *out++ = ' ';
            while (in[0] != '=' || in[1] != '"') *out++ = *in++;
            const std::string_view written = AttribName({name, in});
            const bool isNew = IsNew(written);
            // Goes back to drop the part of the name that AttribName has cut off.
            out = item + 1 + written.size();
            *out++ = '=';
            *out++ = '"';
            in += AttribText::opening.size();
            // A quote is never plain, so the inner loop stops at each one, and only a quote with a
            // carriage return behind it ends the value. The first character gets 0 as its
            // predecessor, or the opening quote would count as part of the value.
            for (const char* const value = in;;) {
                while (IsPlain<Place::AttribValue>(*in)) *out++ = *in++;
                if (in[0] == '"' && in[1] == '\r') break;
                in += WriteSpecial<Place::AttribValue>(out, {in, last}, in != value ? in[-1] : 0);
            }
            *out++ = '"';
            // A repeated attribute is written in full and then overwritten by what follows.
            if (!isNew) out = item;
        }
        return out;
    }

    /// A name that comes again is left out: no parser takes it, and reading finds the first one.
    bool IsNew(std::string_view name) {
        // The bit comes from first letter plus length: "id" gives 105 + 2 = 107, bit 43. A clear
        // bit proves the name new; "hex" has the same bit, so the names themselves are compared.
        const uint64_t initial = name.empty() ? 1 : uint64_t{1} << (name[0] + name.size()) % 64;
        if ((m_Initials & initial) && std::find(m_Names.begin(), m_Names.end(), name) != m_Names.end())
            return false;
        m_Initials |= initial;
        m_Names.push_back(name);
        return true;
    }

    void WriteCDATA(std::string_view text, size_t depth) {
        const std::string indentation(Indentation(depth), ' ');
        std::string clean;
        // Cleaned before the search, since dropping a control character can join two brackets and
        // a greater-than sign to an end mark.
        AppendText<Place::CDATA>(clean, text);
        m_Out.append(indentation).append("<![CDATA[\n").append(indentation);
        size_t copied = 0;
        // The section is closed between the second bracket and the greater-than sign, which then
        // begins the next section. So no end mark remains in the text, and a reader joins the
        // parts again.
        for (size_t end; (end = clean.find("]]>", copied)) != clean.npos; copied = end + 2)
            m_Out.append(clean, copied, end + 2 - copied).append("]]><![CDATA[");
        m_Out.append(clean, copied).append("\n").append(indentation).append("]]>");
    }

    static std::string_view AttribName(std::string_view name) {
        constexpr size_t longest = CXMLElement::attrib_name_max_length;
        return name.size() < longest ? name : WholeCharacters(name.substr(0, longest), longest);
    }

    static std::string_view Name(const CXMLElement& element) {
        // A full fixed text may have been cut inside a character.
        return WholeCharacters(element.m_Name.view(), CXMLElement::element_name_max_length);
    }

    // With level 2 and depth 1 this gives 12 spaces.
    size_t Indentation(size_t depth) const { return m_Indent ? 4 * (m_Level + depth) : 0; }

    std::string& m_Out;
    bool m_CheckValid;
    bool m_Indent;
    unsigned int m_Level;
    std::vector<std::pair<const CXMLElement*, size_t>> m_Open; // each with its next child
    // They point into the attribute string of the current element, so WriteAttribs clears them for
    // each one.
    std::vector<std::string_view> m_Names;                     // of the element's attributes
    uint64_t m_Initials = 0;                                   // a bit for each, to compare few of them
};

} // namespace

std::string_view WholeCharacters(std::string_view text, size_t capacity) {
    if (text.size() < capacity) return text;
    // Steps back to the start of the last character and checks only that one. With capacity 4,
    // "abc" and a lone C3 byte become "abc".
    size_t last = text.size() - 1;
    while (last != 0 && (text[last] & 0xC0) == 0x80) --last;
    return UTF8IsValid(text.data() + last, text.size() - last) ? text : text.substr(0, last);
}

std::string AsXMLKeeps(std::string_view text) {
    std::string kept;
    // The CDATA rules drop and replace but escape nothing, which is just what is wanted here.
    AppendText<Place::CDATA>(kept, text);
    return kept;
}

void AppendTreeText(std::string& out, const CXMLElement& element, bool checkValid, bool indent,
                    unsigned int level) {
    TreeWriter(out, checkValid, indent, level).Write(element);
}

} // namespace kvKelvoV13_1_0_186::XML

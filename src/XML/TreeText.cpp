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
    const bool escapes = place != Place::CDATA;
    switch (c) {
    case '&': return escapes ? "&amp;" : nullptr;
    case '<': return escapes ? "&lt;" : nullptr;
    case '>': return escapes ? "&gt;" : nullptr;
    case '"': return escapes ? "&quot;" : nullptr;
    case '\'': return escapes ? "&apos;" : nullptr;
    case '\r': return escapes ? "&#13;" : nullptr;
    case '\n': return place == Place::AttribValue ? "&#10;" : nullptr;
    case '\t': return place == Place::AttribValue ? "&#9;" : nullptr;
    default: return c < 0x20 ? "" : nullptr;
    }
}

/// The characters that are copied as they are.
template <Place place>
constexpr auto plain = [] {
    std::array<bool, 256> table{};
    for (int c = 0; c < 0x80; ++c) table[c] = !Replacement(static_cast<unsigned char>(c), place);
    return table;
}();

/// The length of the character at the start of the text, and what to write for it when it can't stay.
size_t CheckCharacter(std::string_view text, const char*& replacement) {
    int32_t codePoint;
    const auto* bytes = reinterpret_cast<const uint8_t*>(text.data());
    const int64_t length = UTF8DecodeChar(bytes, static_cast<int64_t>(text.size()), codePoint);
    if (length > 0) {
        if (codePoint == 0xFFFE || codePoint == 0xFFFF) replacement = "";
        return static_cast<size_t>(length);
    }
    replacement = "\uFFFD";
    size_t broken = 1;
    while (broken < text.size() && (text[broken] & 0xC0) == 0x80) ++broken;
    return broken;
}

template <Place place> void AppendText(std::string& out, std::string_view text) {
    size_t copied = 0;
    for (size_t i = 0; i < text.size();) {
        const auto c = static_cast<unsigned char>(text[i]);
        if (plain<place>[c]) {
            ++i;
            continue;
        }
        const char* replacement = nullptr;
        size_t length = 1;
        if (c >= 0x80)
            length = CheckCharacter(text.substr(i), replacement);
        else if (place == Place::AttribValue && c == '\1' && i != 0 && text[i - 1] == '"')
            replacement = Replacement('\r', place); // stored so by the element
        else
            replacement = Replacement(c, place);
        if (replacement) {
            out.append(text, copied, i - copied).append(replacement);
            copied = i + length;
        }
        i += length;
    }
    out.append(text, copied);
}

/// Leaves out the rest of a character that the end of a full fixed text has cut.
std::string_view WholeCharacters(std::string_view name, size_t capacity) {
    if (name.size() < capacity) return name;
    size_t last = name.size() - 1;
    while (last != 0 && (name[last] & 0xC0) == 0x80) --last;
    return UTF8IsValid(name.data() + last, name.size() - last) ? name : name.substr(0, last);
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
                Start(*element->m_SubElements[next++]);
                continue;
            }
            const CXMLElement& ended = *element;
            m_Open.pop_back();
            Indent(m_Open.size());
            End(ended);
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
        Indent(depth);
        m_Out += '<';
        m_Out += Name(element);
        WriteAttribs(element.GetAttribString());
        const bool hasChildren = !element.m_SubElements.empty();
        if (!hasChildren && element.m_Text.empty()) {
            m_Out += "/>\n";
            return;
        }
        m_Out += '>';
        const bool staysOpen = hasChildren || element.m_IsCDATA;
        if (staysOpen) {
            m_Out += '\n';
            m_Open.emplace_back(&element, 0);
        }
        if (!element.m_Text.empty()) {
            if (element.m_IsCDATA)
                WriteCDATA(element.m_Text, depth + 1);
            else
                AppendText<Place::Text>(m_Out, element.m_Text);
            if (staysOpen) m_Out += '\n';
        }
        if (!staysOpen) End(element);
    }

    void End(const CXMLElement& element) {
        m_Out += "</";
        m_Out += Name(element);
        m_Out += ">\n";
    }

    /// A name that comes again is left out: no parser takes it, and reading finds the first one.
    void WriteAttribs(std::string_view attribs) {
        m_Names.clear();
        AttribText::ForEach(attribs, [this](std::string_view name, std::string_view value) {
            constexpr size_t longest = CXMLElement::attrib_name_max_length;
            name = WholeCharacters(name.substr(0, longest), longest);
            if (std::find(m_Names.begin(), m_Names.end(), name) != m_Names.end()) return;
            m_Names.push_back(name);
            m_Out += ' ';
            m_Out += name;
            m_Out += "=\"";
            AppendText<Place::AttribValue>(m_Out, value);
            m_Out += '"';
        });
    }

    void WriteCDATA(std::string_view text, size_t depth) {
        std::string clean;
        AppendText<Place::CDATA>(clean, text);
        Indent(depth);
        m_Out += "<![CDATA[\n";
        Indent(depth);
        size_t copied = 0;
        for (size_t end; (end = clean.find("]]>", copied)) != clean.npos; copied = end + 2)
            m_Out.append(clean, copied, end + 2 - copied).append("]]><![CDATA[");
        m_Out.append(clean, copied).append("\n");
        Indent(depth);
        m_Out += "]]>";
    }

    static std::string_view Name(const CXMLElement& element) {
        return WholeCharacters(element.m_Name.view(), CXMLElement::element_name_max_length);
    }

    void Indent(size_t depth) {
        if (m_Indent) m_Out.append(4 * (m_Level + depth), ' ');
    }

    std::string& m_Out;
    bool m_CheckValid;
    bool m_Indent;
    unsigned int m_Level;
    std::vector<std::pair<const CXMLElement*, size_t>> m_Open; // each with its next child
    std::vector<std::string_view> m_Names;
};

} // namespace

void AppendTreeText(std::string& out, const CXMLElement& element, bool checkValid, bool indent,
                    unsigned int level) {
    TreeWriter(out, checkValid, indent, level).Write(element);
}

} // namespace kvKelvoV13_1_0_186::XML

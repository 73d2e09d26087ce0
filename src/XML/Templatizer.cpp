#include "XML/Templatizer.h"

#include "Core/ASCII.h"
#include "Core/Convert.h"
#include "Core/MemObj.h"
#include "Files/File.h"
#include "XML/TreeText.h"

#include <algorithm>
#include <ostream>

namespace kvKelvoV13_1_0_186::PugiXML {

namespace {

constexpr size_t deepestInstance = 512;

bool IsNamed(pugi::xml_node node, std::string_view name) { return node.name() == name; }

bool IsWordChar(char c) { return IsAlphaNumASCII(c) || c == '_'; }

/// Takes the letters, digits and underscores from the start of the text.
std::string_view TakeWord(std::string_view& text) {
    const auto end = std::find_if_not(text.begin(), text.end(), IsWordChar);
    const std::string_view word = text.substr(0, static_cast<size_t>(end - text.begin()));
    text.remove_prefix(word.size());
    return word;
}

/// `$(name)` or `$(name=default)`.
struct Reference {
    std::string_view text, name, defaultValue;
};

bool ParseReference(std::string_view text, Reference& reference) {
    if (!text.starts_with("$(")) return false;
    std::string_view rest = text.substr(2);
    reference.name = TakeWord(rest);
    reference.defaultValue = {};
    if (rest.starts_with('=')) {
        rest.remove_prefix(1);
        reference.defaultValue = TakeWord(rest);
        if (reference.defaultValue.empty()) return false;
    }
    if (reference.name.empty() || !rest.starts_with(')')) return false;
    reference.text = text.substr(0, text.size() - rest.size() + 1);
    if (reference.defaultValue.empty()) reference.defaultValue = reference.text;
    return true;
}

/// True for "&amp;", "&#38;" and the like, which a parser without a document type knows.
bool IsEntity(std::string_view text) {
    for (const char* entity : {"&amp;", "&lt;", "&gt;", "&quot;", "&apos;"})
        if (text.starts_with(entity)) return true;
    if (!text.starts_with("&#")) return false;
    const bool isHex = text.substr(2).starts_with('x');
    const std::string_view digits = text.substr(isHex ? 3 : 2);
    const size_t end = digits.find_first_not_of(isHex ? "0123456789ABCDEFabcdef" : "0123456789");
    return end != 0 && end != digits.npos && digits[end] == ';';
}

/// Follows printed XML, to know what a value must not contain at a place.
class Position {
public:
    void Pass(std::string_view rest) {
        const char c = rest.front();
        if (!m_End.empty()) {
            if (rest.starts_with(m_End)) m_End = {};
        } else if (m_IsValue) {
            m_IsValue = c != '"';
        } else if (m_IsTag) {
            m_IsValue = c == '"';
            m_IsTag = c != '>';
        } else if (rest.starts_with("<![CDATA[")) {
            m_End = "]]>";
        } else if (rest.starts_with("<!--")) {
            m_End = "-->";
        } else {
            m_IsTag = c == '<';
        }
    }

    void AppendValue(std::string& out, std::string_view value) const {
        for (size_t i = 0; i < value.size(); ++i) {
            const char c = value[i];
            if (m_End.empty() && c == '&' && !IsEntity(value.substr(i)))
                out += "&amp;";
            else if (m_IsValue && c == '<')
                out += "&lt;";
            else if (m_IsValue && c == '"')
                out += "&quot;";
            else
                out += c;
        }
    }

private:
    std::string_view m_End; // of the CDATA section or comment
    bool m_IsTag = false;
    bool m_IsValue = false;
};

void AppendStartTag(std::string& out, pugi::xml_node node) {
    out.append("<").append(node.name());
    for (const pugi::xml_attribute attrib : node.attributes()) {
        out.append(" ").append(attrib.name()).append("=\"");
        for (const char* c = attrib.value(); *c; ++c) {
            switch (*c) {
            case '&': out += "&amp;"; break;
            case '<': out += "&lt;"; break;
            case '>': out += "&gt;"; break;
            case '"': out += "&quot;"; break;
            default: out += *c;
            }
        }
        out += '"';
    }
    out += ">\n";
}

void AppendEndTag(std::string& out, pugi::xml_node node) {
    out.append("</").append(node.name()).append(">\n");
}

} // namespace

void KCXMLTemplatizer::read_from_file(const FM::KCStPath& path) { m_Builder.BuildFromFile(path); }

void KCXMLTemplatizer::read_from_mem_obj(const Utils::KCStConstMemObj& block) {
    m_Builder.BuildFromConstKCStMemObj(block);
}

void KCXMLTemplatizer::read_from_str(std::string& text) {
    m_Builder.BuildFromSingleBuffer(text.data(), text.size());
}

void KCXMLTemplatizer::write_to_ostream(std::ostream& out) { out << Expand(); }

void KCXMLTemplatizer::write_to_str(std::string& text) { text = Expand(); }

void KCXMLTemplatizer::write_to_mem_obj(Utils::KCStMemObj& block) {
    const std::string text = Expand();
    block.Assign(text.data(), text.size());
}

void KCXMLTemplatizer::write_to_file(const FM::KCStPath& path) { FM::ReplaceFile(path, Expand()); }

void KCXMLTemplatizer::templates_to_stream(std::ostream& out) {
    for (const auto& [name, node] : m_Templates) out << "---\n" << name << ":\n" << Print(node) << "\n...\n";
}

std::string KCXMLTemplatizer::Print(pugi::xml_node node) const {
    std::string text;
    pugi_xml_std_str_writer writer(text);
    node.print(writer, " ", m_IsIndented ? pugi::format_indent : pugi::format_raw);
    return text;
}

std::string KCXMLTemplatizer::Expand() {
    m_Output.clear();
    m_Depth = std::min(m_Depth, 100);
    if (m_Scopes.empty()) m_Scopes.resize(2);
    const pugi::xml_node root = m_Document.document_element();
    if (!root) return {};

    AppendStartTag(m_Output, root);
    pugi::xml_node parent = root;
    pugi::xml_node node = root.first_child();
    for (int level = std::max(m_Depth, -1);;) { // of elements that are still to be copied
        if (!node) {
            AppendEndTag(m_Output, parent);
            if (parent == root) return std::move(m_Output);
            node = parent.next_sibling();
            parent = parent.parent();
            ++level;
        } else if (level == 0) {
            ExpandSegment(node);
            node = node.next_sibling();
        } else if (node.type() == pugi::node_element) {
            AppendStartTag(m_Output, node);
            parent = node;
            node = node.first_child();
            --level;
        } else {
            node = node.next_sibling();
        }
    }
}

void KCXMLTemplatizer::ExpandSegment(pugi::xml_node segment) {
    if (IsNamed(segment, "Template")) {
        const auto [entry, isNew] = m_Templates.try_emplace(segment.attribute("Name").value());
        if (isNew) entry->second = m_TemplateStore.append_copy(segment);
    } else if (IsNamed(segment, "AccumVar")) {
        m_Scopes[0][segment.text().get()] = segment.attribute("init").as_string("0");
    } else if (IsNamed(segment, "ConfigVar")) {
        m_Scopes[1][segment.text().get()] = segment.attribute("init").value();
    } else if (IsNamed(segment, "Instance")) {
        ExpandInstance(segment);
    } else if (IsNamed(segment, "InstanceArray")) {
        ExpandInstanceArray(segment);
    } else {
        m_Output += Print(segment);
    }
}

/// Returns the template, or nothing when there is nothing to expand.
pugi::xml_node KCXMLTemplatizer::EnterInstance(pugi::xml_node instance) {
    Scope& scope = m_Scopes.emplace_back();
    for (const pugi::xml_attribute attrib : instance.attributes()) scope[attrib.name()] = attrib.value();

    pugi::xml_node body;
    if (const auto known = m_Templates.find(instance.attribute("Template").value());
        known != m_Templates.end())
        body = known->second;
    if (std::find(m_Expanding.begin(), m_Expanding.end(), body) != m_Expanding.end() ||
        m_Expanding.size() == deepestInstance)
        body = {};
    m_Expanding.push_back(body);
    return body;
}

void KCXMLTemplatizer::LeaveInstance() {
    m_Expanding.pop_back();
    m_Scopes.pop_back();
}

void KCXMLTemplatizer::ExpandInstance(pugi::xml_node instance) {
    for (const pugi::xml_node child : EnterInstance(instance).children()) {
        if (IsNamed(child, "Instance"))
            ExpandInstance(child);
        else
            WriteResolved(Print(child));
    }
    LeaveInstance();
}

void KCXMLTemplatizer::ExpandInstanceArray(pugi::xml_node instance) {
    const pugi::xml_node body = EnterInstance(instance);
    Scope& scope = m_Scopes.back();
    const int count = TextToNumber<int>(scope["ArraySize"].view());
    const Name variable = scope["ArrayVar"];
    const std::string start = Resolve(variable, "0");
    scope[variable] = start.c_str();
    const auto first = static_cast<unsigned int>(TextToNumber<int>(start));

    for (const pugi::xml_node child : body.children()) {
        const bool isInstance = IsNamed(child, "Instance");
        const bool isArray = IsNamed(child, "InstanceArray");
        const std::string printed = isInstance || isArray ? "" : Print(child);
        for (int i = 0; i < count; ++i) {
            m_Scopes.back()[variable].clear() << static_cast<int>(first + static_cast<unsigned int>(i));
            if (isInstance)
                ExpandInstance(child);
            else if (isArray)
                ExpandInstanceArray(child);
            else
                WriteResolved(printed);
        }
    }
    LeaveInstance();
}

std::string KCXMLTemplatizer::Resolve(const Name& name, std::string_view defaultValue) const {
    const bool accumulates = m_Scopes[0].contains(name);
    unsigned int sum = 0;
    for (auto scope = m_Scopes.rbegin(); scope != m_Scopes.rend(); ++scope) {
        const auto variable = scope->find(name);
        if (variable == scope->end()) continue;
        const Name& value = variable->second;
        if (!accumulates) return std::string(XML::WholeCharacters(value.view(), value.capacity()));
        sum += static_cast<unsigned int>(TextToNumber<int>(value.view()));
    }
    return accumulates ? std::to_string(static_cast<int>(sum)) : std::string(defaultValue);
}

void KCXMLTemplatizer::WriteResolved(std::string_view text) {
    Position position;
    Reference reference;
    while (!text.empty()) {
        if (ParseReference(text, reference)) {
            const Name name(reference.name.data(), reference.name.size());
            position.AppendValue(m_Output, Resolve(name, reference.defaultValue));
            text.remove_prefix(reference.text.size());
        } else {
            position.Pass(text);
            m_Output += text.front();
            text.remove_prefix(1);
        }
    }
}

} // namespace kvKelvoV13_1_0_186::PugiXML

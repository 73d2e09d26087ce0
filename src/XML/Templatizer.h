#pragma once

#include "Core/FixedString.h"
#include "XML/PugiXML.h"

#include <map>
#include <vector>

namespace kvKelvoV13_1_0_186::PugiXML {

/// Expands a description that uses templates into plain XML.
///
///     <Template Name="Knob"><Item n="$(i=0)"/></Template>      defines, for what follows
///     <Instance Template="Knob" i="5"/>                        writes the template's children once
///     <InstanceArray Template="Knob" ArraySize="3" ArrayVar="i"/>  three times, with i from 0 to 2
///     <ConfigVar init="a">mode</ConfigVar>                     a value for all instances without their own
///     <AccumVar init="100">y</AccumVar>                        the sum of it and all values around
///
/// A template that is being expanded is not expanded again inside itself. Templates and variables stay known
/// from one output to the next.
class KELVO_API KCXMLTemplatizer {
public:
    KCXMLTemplatizer() : KCXMLTemplatizer(m_OwnDocument) {}
    /// Works on the caller's document, which outlives this object.
    explicit KCXMLTemplatizer(pugi::xml_document& doc) : m_Document(doc), m_Builder(doc) {}
    KCXMLTemplatizer(const KCXMLTemplatizer&) = delete;
    KCXMLTemplatizer& operator=(const KCXMLTemplatizer&) = delete;

    void read_from_file(const FM::KCStPath& path);
    void read_from_mem_obj(const Utils::KCStConstMemObj& block);
    void read_from_str(std::string& text);

    /// So many levels of elements below the document element are copied, and what they hold is expanded. At
    /// most 100; a negative depth copies them all.
    void set_depth(int depth) { m_Depth = depth; }
    /// Off for text that only a parser reads: the indentation of very deep elements fills any memory.
    void set_indented(bool indented) { m_IsIndented = indented; }

    void write_to_ostream(std::ostream& out);
    void write_to_str(std::string& text);
    void write_to_mem_obj(Utils::KCStMemObj& block);
    void write_to_file(const FM::KCStPath& path);
    /// Lists the templates known so far, by name.
    void templates_to_stream(std::ostream& out);

private:
    using Name = KCFixedString<127>;
    using Scope = std::map<Name, Name>;

    std::string Expand();
    std::string Print(pugi::xml_node node) const;
    void ExpandSegment(pugi::xml_node segment);
    void ExpandInstance(pugi::xml_node instance);
    void ExpandInstanceArray(pugi::xml_node instance);
    pugi::xml_node EnterInstance(pugi::xml_node instance);
    void LeaveInstance();
    std::string Resolve(const Name& name, std::string_view defaultValue) const;
    void WriteResolved(std::string_view text);

    pugi::xml_document m_OwnDocument;
    pugi::xml_document& m_Document;
    KCPugiXMLBuilder m_Builder;
    pugi::xml_document m_TemplateStore; // copies: the document may be replaced
    std::map<Name, pugi::xml_node> m_Templates;
    std::vector<pugi::xml_node> m_Expanding; // the templates, innermost last
    std::vector<Scope> m_Scopes;             // accumulating variables, configuration, then each open instance
    std::string m_Output;
    int m_Depth = 0;
    bool m_IsIndented = true;
};

} // namespace kvKelvoV13_1_0_186::PugiXML

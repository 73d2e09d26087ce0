#pragma once

#include "Core/FixedString.h"
#include "XML/PugiXML.h"

#include <map>
#include <vector>

namespace kvKelvoV13_1_0_186::PugiXML {

/// Expands a description that uses templates into plain XML.
///
///     <Template Name="Knob"><Item n="$(i=0)"/></Template>       defines, for what follows
///     <Instance Template="Knob" i="5"/>                         writes the template's children once
///     <InstanceArray Template="Knob" ArraySize="3" ArrayVar="i"/>   and three times, i from 0 to 2
///     <ConfigVar init="a">mode</ConfigVar>                      a value for all that say nothing else
///     <AccumVar init="100">y</AccumVar>                         one whose values add up through nested
///     instances
///
/// Templates and variables stay known from one output to the next.
class KELVO_API KCXMLTemplatizer {
public:
    KCXMLTemplatizer();
    /// Works on the caller's document, which outlives this object.
    explicit KCXMLTemplatizer(pugi::xml_document& doc);
    KCXMLTemplatizer(const KCXMLTemplatizer&) = delete;
    KCXMLTemplatizer& operator=(const KCXMLTemplatizer&) = delete;
    ~KCXMLTemplatizer();

    void read_from_file(const FM::KCStPath& path);
    void read_from_mem_obj(const Utils::KCStConstMemObj& block);
    void read_from_str(std::string& text);

    /// So many element levels below the document element are copied, and what is inside them is expanded. At
    /// most 100; a negative depth copies everything.
    void set_depth(int depth) { m_Depth = depth; }

    void write_to_ostream(std::ostream& out);
    void write_to_str(std::string& text);
    void write_to_mem_obj(Utils::KCStMemObj& block);
    void write_to_file(const FM::KCStPath& path);
    /// Lists the templates known so far, by name.
    void templates_to_stream(std::ostream& out);

private:
    using Name = KCFixedString<127>;
    using Scope = std::map<Name, Name>;
    /// Where a reference stands decides what of its value has to be escaped.
    enum class Place { Text, AttribValue, CDATA };

    std::string Expand();
    void ExpandLevel(pugi::xml_node node, int level);
    void ExpandSegment(pugi::xml_node segment);
    void DefineVariable(pugi::xml_node element, Scope& scope, const char* defaultValue);
    void ExpandInstance(pugi::xml_node instance);
    void ExpandInstanceArray(pugi::xml_node instance);
    void ExpandTemplateChild(pugi::xml_node child);
    Name Resolve(const Name& name, const Name& defaultValue) const;
    void ResolveReferences(std::string_view text);

    pugi::xml_document m_OwnDocument;
    pugi::xml_document& m_Document;
    KCPugiXMLBuilder m_Builder;
    std::map<Name, pugi::xml_node> m_Templates;
    std::vector<pugi::xml_node> m_Expanding;
    std::vector<Scope> m_Scopes;
    std::string m_Printed;
    std::string m_Output;
    int m_Depth = 0;
};

} // namespace kvKelvoV13_1_0_186::PugiXML

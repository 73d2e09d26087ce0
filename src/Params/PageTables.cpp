/*
 * Maps the page tables to and from XML. Each type has one SerializeXML that both reads and writes,
 * with the direction held by the serializer, so the two can't drift apart. A table list passes its
 * tables on as a list, these pass on their pages, and so on down to the single controls. The
 * strings are the file format: a changed name no longer matches files that were written with the
 * old one.
 */
#include "Params/PageTables.h"

#include "XML/Serializer.h"

namespace kvKelvoV13_1_0_186 {

namespace {

/// Only "True" is true; a flag that isn't set has no attribute.
void SerializeFlag(XML::KCXMLSerializer& serializer, const char* name, bool& flag) {
    // When reading, the text starts out empty, so the flag ends up false unless "True" is put into
    // it, whatever it held before.
    KCFixedString<63> text(serializer.Writing() && flag ? "True" : "");
    serializer.attrib_content(name, text);
    if (serializer.Reading()) flag = text == "True";
}

void SerializePageSize(XML::KCXMLSerializer& serializer, int& pageSize) {
    XML::KTIntConvertor value(pageSize);
    serializer.attrib_content("pageSize", &value, 0);
}

// Shared by every level of nesting; the name given here belongs to the items of the list, not to
// the object that holds them.
template <class T>
void SerializeList(XML::KCXMLSerializer& serializer, const char* name, std::vector<T>& items) {
    XML::KCStlContainerXMLSerializer(name, items).SerializeXML(serializer);
}

} // namespace

void KCControlMappingInfo::SerializeXML(XML::KCXMLSerializer& serializer) {
    serializer.attrib_content("MAPPING_TYPE", mappingType).attrib_content("MAPPING_VALUE", mappingValue);
    SerializeFlag(serializer, "IS_GRAPH", isGraph);
    SerializeFlag(serializer, "IS_METER", isMeter);
}

void KCControlMapping::SerializeXML(XML::KCXMLSerializer& serializer) {
    serializer.attrib_content("CONTROL", control).attrib_content("PLUGIN_CONTROL", pluginControl);
    SerializeList(serializer, "MappingInfo", mappingInfos);
}

void KCControlMappingPage::SerializeXML(XML::KCXMLSerializer& serializer) {
    serializer.attrib_content("GROUP", group).attrib_content("CHANNEL", channel);
    SerializeList(serializer, "Mapping", mappings);
}

void KCControlMappingPageTable::SerializeXML(XML::KCXMLSerializer& serializer) {
    serializer.attrib_content("SECTION", section).attrib_content("PLUGIN_SUBTYPE", pluginSubtype);
    SerializeFlag(serializer, "NOTIFY_ON_LINKED_PARAMS", notifyOnLinkedParams);
    SerializePageSize(serializer, pageSize);
    SerializeList(serializer, "Page", pages);
}

void KCControlMappingPageTableList::SerializeXML(XML::KCXMLSerializer& serializer) {
    serializer.attrib_content("version", version);
    SerializeList(serializer, "PageTable", pageTables);
}

void KCControlVisibility::SerializeXML(XML::KCXMLSerializer& serializer) {
    serializer.attrib_content("Name", name).attrib_content("SubComp", subComp);
}

void KCControlVisibilityPage::SerializeXML(XML::KCXMLSerializer& serializer) {
    SerializeList(serializer, "Control", controls);
}

void KCControlVisibilityPageTable::SerializeXML(XML::KCXMLSerializer& serializer) {
    serializer.attrib_content("type", type).attrib_content("SubComp", subComp);
    SerializePageSize(serializer, pageSize);
    SerializeList(serializer, "Page", pages);
}

void KCControlVisibilityPageTableList::SerializeXML(XML::KCXMLSerializer& serializer) {
    serializer.attrib_content("version", version);
    SerializeList(serializer, "PageTable", pageTables);
}

// Names are appended in document order and duplicates stay; the vector isn't cleared first. Two
// tables of the type with 2 and 3 controls add 5 names, and with no match the vector is left as it
// was.
void KCControlVisibilityPageTableList::GetControNamesListByPageTableType(
    const KCFixedString<63>& type, std::vector<KCFixedString<63>>& names) const {
    for (const KCControlVisibilityPageTable& table : pageTables) {
        // The search goes on after a match because several tables may share a type, for example
        // with different subComp values, which aren't looked at here.
        if (table.type != type) continue;
        for (const KCControlVisibilityPage& page : table.pages)
            for (const KCControlVisibility& control : page.controls) names.push_back(control.name);
    }
}

} // namespace kvKelvoV13_1_0_186

#pragma once

#include "Core/FixedString.h"
#include "XML/XMLable.h"

#include <vector>

/// How a plug-in's controls are laid out on the pages of an external control surface: which surface control
/// shows which control of the plug-in, and which controls a kind of page table has at all.
namespace kvKelvoV13_1_0_186 {

struct KELVO_API KCControlMappingInfo : XML::KCXMLable {
    void SerializeXML(XML::KCXMLSerializer& serializer) override;

    KCFixedString<63> mappingType, mappingValue;
    bool isGraph = false, isMeter = false;
};

struct KELVO_API KCControlMapping : XML::KCXMLable {
    void SerializeXML(XML::KCXMLSerializer& serializer) override;

    KCFixedString<63> control, pluginControl;
    std::vector<KCControlMappingInfo> mappingInfos;
};

struct KELVO_API KCControlMappingPage : XML::KCXMLable {
    void SerializeXML(XML::KCXMLSerializer& serializer) override;

    KCFixedString<63> group, channel;
    std::vector<KCControlMapping> mappings;
};

struct KELVO_API KCControlMappingPageTable : XML::KCXMLable {
    void SerializeXML(XML::KCXMLSerializer& serializer) override;

    KCFixedString<63> section, pluginSubtype;
    bool notifyOnLinkedParams = false;
    int pageSize = 0;
    std::vector<KCControlMappingPage> pages;
};

struct KELVO_API KCControlMappingPageTableList : XML::KCXMLable {
    void SerializeXML(XML::KCXMLSerializer& serializer) override;

    KCFixedString<63> version;
    std::vector<KCControlMappingPageTable> pageTables;
};

struct KELVO_API KCControlVisibility : XML::KCXMLable {
    void SerializeXML(XML::KCXMLSerializer& serializer) override;

    KCFixedString<63> name;
    KCFixedString<127> subComp;
};

struct KELVO_API KCControlVisibilityPage : XML::KCXMLable {
    void SerializeXML(XML::KCXMLSerializer& serializer) override;

    std::vector<KCControlVisibility> controls;
};

struct KELVO_API KCControlVisibilityPageTable : XML::KCXMLable {
    void SerializeXML(XML::KCXMLSerializer& serializer) override;

    KCFixedString<63> type;
    KCFixedString<127> subComp;
    int pageSize = 0;
    std::vector<KCControlVisibilityPage> pages;
};

struct KELVO_API KCControlVisibilityPageTableList : XML::KCXMLable {
    /// Appends the control names of every page table of that type.
    void GetControNamesListByPageTableType(const KCFixedString<63>& type,
                                           std::vector<KCFixedString<63>>& names) const;

    void SerializeXML(XML::KCXMLSerializer& serializer) override;

    KCFixedString<63> version;
    std::vector<KCControlVisibilityPageTable> pageTables;
};

} // namespace kvKelvoV13_1_0_186

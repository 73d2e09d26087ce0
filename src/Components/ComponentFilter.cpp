#include "Components/ComponentFilter.h"

#include "Components/ComponentInfo.h"
#include "Core/MemObj.h"
#include "Resources/ResConvert.h"
#include "Resources/ResUser.h"
#include "Resources/ResourceManager.h"
#include "Resources/XMLResources.h"
#include "XML/ElementIndex.h"
#include "XML/PugiValues.h"
#include "XML/Templatizer.h"
#include "XML/TreeBuilder.h"

#include <algorithm>
#include <array>

namespace kvKelvoV13_1_0_186 {

namespace {

using XML::CXMLElement;

// Walks without recursion: documents may be nested deeper than the stack.

/// The next node of the tree that isn't below this one, in document order.
pugi::xml_node NextAfter(pugi::xml_node node, pugi::xml_node root) {
    while (node != root && !node.next_sibling()) node = node.parent();
    return node == root ? pugi::xml_node() : node.next_sibling();
}

pugi::xml_node NextInTree(pugi::xml_node node, pugi::xml_node root) {
    return node.first_child() ? node.first_child() : NextAfter(node, root);
}

/// From the deepest descendants upwards, since the library removes a tree by recursion.
void Remove(pugi::xml_node top) {
    for (pugi::xml_node node = top, removed; removed != top;) {
        while (node.first_child()) node = node.first_child();
        removed = std::exchange(node, node.parent());
        node.remove_child(removed);
    }
}

/// What elements may name to say whom they belong to.
constexpr const char* kOwners[] = {"SubComp", "Comp", "Affiliation", "OS"};

class KCComponentFilter {
public:
    explicit KCComponentFilter(const KelvoComponentInfo& info)
        : m_Pairs{KTPair{kOwners[0], FourCCToString(info.componentSubType)},
                  KTPair{kOwners[1], FourCCToString(info.componentType)},
                  KTPair{kOwners[2], FourCCToString(info.componentAffiliation)}, KTPair{kOwners[3], "Win"}} {}

    void Apply(CXMLElement& root) const {
        for (const KTPair& pair : m_Pairs) FilterXMLTreeByAttrib(root, pair);
    }

    void Apply(pugi::xml_node root) const {
        for (pugi::xml_node node = root.first_child(); node;) {
            if (IsWanted(node))
                node = NextInTree(node, root);
            else
                Remove(std::exchange(node, NextAfter(node, root)));
        }
    }

    bool IsWanted(const CXMLElement& element) const {
        return IsWanted([&](const char* name) {
            std::string value;
            element.GetAttrib(name, value);
            return value;
        });
    }

private:
    using KTPair = KCFixedStringPair<63, 127>;

    bool IsWanted(pugi::xml_node node) const {
        return IsWanted([&](const char* name) { return std::string_view(node.attribute(name).value()); });
    }
    template <class GetValue> bool IsWanted(GetValue getValue) const {
        return std::ranges::all_of(m_Pairs, [&](const KTPair& pair) {
            const auto value = getValue(pair.m_Name.c_str());
            return value.empty() || value.find(pair.m_Value.view()) != value.npos;
        });
    }

    std::array<KTPair, 4> m_Pairs;
};

// ---- Descriptions drawn at double size ----

void Assign(pugi::xml_node node, const char* name, int value) {
    if (pugi::xml_attribute attribute = node.attribute(name)) attribute = value;
}

void HalveRect(pugi::xml_node node) {
    KURect<short> rect;
    PugiXML::ReadFromXML_KURect(node, rect);
    const int left = rect.left / 2, top = rect.top / 2, right = rect.right / 2, bottom = rect.bottom / 2;
    Assign(node, "left", left);
    Assign(node, "top", top);
    Assign(node, "right", right);
    Assign(node, "bottom", bottom);
    Assign(node, "width", right - left);
    Assign(node, "height", bottom - top);
}

void HalvePoint(pugi::xml_node node) {
    KCPoint2D<short> point;
    PugiXML::ReadFromXML_KCPoint(node, point);
    Assign(node, "x", point.x / 2);
    Assign(node, "y", point.y / 2);
}

void HalveGeometry(pugi::xml_node root) {
    constexpr std::string_view rects[] = {"Rect",
                                          "DrawArea",
                                          "ControlRect",
                                          "PositionRect",
                                          "ClippingRect",
                                          "ClippingArea",
                                          "SignalRect",
                                          "InsertSlotRect",
                                          "ControlRectBlowup",
                                          "ControlRectSecondary",
                                          "ControlRectOffset",
                                          "InsertSlotCloseButtonRelativeRectOffset"};
    constexpr std::string_view points[] = {"SlotsGap", "KnobCenter", "SlotsOffsets"};
    for (pugi::xml_node node = root.first_child(); node; node = NextInTree(node, root)) {
        const std::string_view name = node.name();
        if (std::ranges::find(rects, name) != std::end(rects)) HalveRect(node);
        if (std::ranges::find(points, name) != std::end(points)) HalvePoint(node);
    }
}

constexpr const char* kElement = "CXMLElement";

/// A copy of the document without what belongs to others.
std::unique_ptr<pugi::xml_document> FilteredCopy(const RM::KCResData& data, const KCComponentFilter& filter) {
    auto copy = std::make_unique<pugi::xml_document>();
    copy->append_copy(static_cast<const pugi::xml_document*>(data.m_Ptr)->document_element());
    filter.Apply(copy->document_element());
    return copy;
}

} // namespace

bool IsForComponent(const KelvoComponentInfo& info, const XML::CXMLElement& element) {
    return KCComponentFilter(info).IsWanted(element);
}

bool IsWithinComponents(const XML::CXMLElement& element, const XML::CXMLElement& other) {
    return std::ranges::all_of(kOwners, [&](const char* name) {
        std::string own, others;
        element.GetAttrib(name, own);
        other.GetAttrib(name, others);
        return others.empty() || (!own.empty() && others.find(own) != others.npos);
    });
}

void CopyComponents(const XML::CXMLElement& element, XML::CXMLElement& other) {
    for (const char* name : kOwners) {
        std::string value;
        if (element.GetAttrib(name, value) && !other.AttribExists(name)) other.AddAttrib(name, value.c_str());
    }
}

int FilterXMLByComponentInfo(const KelvoComponentInfo& info, CXMLElement& root) {
    KCComponentFilter(info).Apply(root);
    return 0;
}
int FilterPugiXMLByComponentInfo(const KelvoComponentInfo& info, pugi::xml_node& root) {
    KCComponentFilter(info).Apply(root);
    return 0;
}

// ---- Converters. Each works on the object of the shared resource and makes the component's own. They keep
// what they need of the component, for the container keeps them. ----

class KCResConvertXMLFilterByComponentInfo : public KCResConvertCXMLElement {
public:
    explicit KCResConvertXMLFilterByComponentInfo(const KelvoComponentInfo& info)
        : KCResConvertCXMLElement("XMLC"), m_Filter(info) {}

    int ObjectToData(RM::KCResData& data) override {
        auto copy = std::make_unique<CXMLElement>(*static_cast<const CXMLElement*>(data.m_Ptr));
        m_Filter.Apply(*copy);
        data.SetObject(copy.release(), kElement);
        return 0;
    }

private:
    KCComponentFilter m_Filter;
};

class KCResConvertPugiXMLFilterByComponentInfo : public KCResConvertPugiXML {
public:
    explicit KCResConvertPugiXMLFilterByComponentInfo(const KelvoComponentInfo& info)
        : KCResConvertPugiXML("XMLP"), m_Filter(info) {}

    int ObjectToData(RM::KCResData& data) override {
        data.SetObject(FilteredCopy(data, m_Filter).release(), "pugi::xml_document");
        return 0;
    }

private:
    KCComponentFilter m_Filter;
};

class KCResConvertXMLFilterByComponentInfoAfterResolvingTemplates : public KCResConvertPugiXML {
public:
    KCResConvertXMLFilterByComponentInfoAfterResolvingTemplates(const KelvoComponentInfo& info,
                                                                int templateDepth)
        : KCResConvertPugiXML("XMLT"), m_Filter(info), m_TemplateDepth(templateDepth) {}

    int ObjectToData(RM::KCResData& data) override {
        const auto document = FilteredCopy(data, m_Filter);
        if (document->document_element().attribute("DoubleSizeGUI").as_bool())
            HalveGeometry(document->document_element());
        PugiXML::KCXMLTemplatizer templatizer(*document);
        templatizer.set_depth(m_TemplateDepth);
        templatizer.set_indented(false);
        Utils::KCStMemObj text;
        templatizer.write_to_mem_obj(text);
        auto root = std::make_unique<CXMLElement>();
        if (const int error = XML::CXMLTreeBuilder(*root).BuildFromKCStMemObj(text)) return error;
        data.SetObject(root.release(), kElement);
        return 0;
    }

    /// The shared resource holds a document, the component's own an element tree.
    int ReleaseObject(RM::KCResData& data) override {
        if (data.m_ObjectTypeName != kElement) return KCResConvertPugiXML::ReleaseObject(data);
        return KCResConvertCXMLElement("XMLR").ReleaseObject(data);
    }

private:
    KCComponentFilter m_Filter;
    int m_TemplateDepth;
};

// ---- Loading ----

namespace {

/// Loads what the converter makes for the component; each component's object has a key of its own.
template <class Object>
int Load(KTResContainerType* container, KCResKey key, const KelvoComponentInfo& info,
         std::shared_ptr<RM::KCResConvertObj> converter, Object*& object, KTResourceType*& resource,
         int templateDepth = 0) {
    key.m_SubID << info.componentSubType << ';' << info.componentType << ';' << info.componentAffiliation;
    if (templateDepth != 0) key.m_SubID << ';' << templateDepth;
    key.m_Converter = std::move(converter);
    void* data = nullptr;
    uint64_t size = 0;
    const int error = RM::GetResourceAndData(container, key, resource, data, size, 0);
    if (error == 0) object = static_cast<Object*>(data);
    return error;
}

/// Loads for a user, who releases the resource with his others.
template <class LoadIt> int LoadFor(RM::KCResContainerUser& user, LoadIt load) {
    KTResourceType* resource = nullptr;
    const int error = load(user.ResourceContainer(), resource);
    if (error == 0) user.RememberLoadedResource(resource);
    return error;
}

} // namespace

int GetAndFilterXMLResourceByComponentInfo(KTResContainerType* container, const KCResKey& key,
                                           const KelvoComponentInfo& info, CXMLElement*& out,
                                           KTResourceType*& resource) {
    return Load(container, key, info, std::make_shared<KCResConvertXMLFilterByComponentInfo>(info), out,
                resource);
}

int GetAndFilterXMLResourceByComponentInfo(RM::KCResContainerUser& user, const KCResKey& key,
                                           const KelvoComponentInfo& info, CXMLElement*& out) {
    return LoadFor(user, [&](KTResContainerType* container, KTResourceType*& resource) {
        return GetAndFilterXMLResourceByComponentInfo(container, key, info, out, resource);
    });
}

int GetAndFilterPugiXMLResourceByComponentInfo(KTResContainerType* container, const KCResKey& key,
                                               const KelvoComponentInfo& info, pugi::xml_node& out,
                                               KTResourceType*& resource) {
    pugi::xml_document* document = nullptr;
    const int error =
        Load(container, key, info, std::make_shared<KCResConvertPugiXMLFilterByComponentInfo>(info), document,
             resource);
    if (error == 0) out = document->document_element();
    return error;
}

int GetAndFilterPugiXMLResourceByComponentInfo(RM::KCResContainerUser& user, const KCResKey& key,
                                               const KelvoComponentInfo& info, pugi::xml_node& out) {
    return LoadFor(user, [&](KTResContainerType* container, KTResourceType*& resource) {
        return GetAndFilterPugiXMLResourceByComponentInfo(container, key, info, out, resource);
    });
}

int GetAndFilterXMLResourceByComponentInfoAfterResolvingTemplates(
    KTResContainerType* container, const KCResKey& key, const KelvoComponentInfo& info, CXMLElement*& out,
    KTResourceType*& resource, int templateDepth) {
    using Converter = KCResConvertXMLFilterByComponentInfoAfterResolvingTemplates;
    return Load(container, key, info, std::make_shared<Converter>(info, templateDepth), out, resource,
                templateDepth);
}

int GetAndFilterXMLResourceByComponentInfoAfterResolvingTemplates(RM::KCResContainerUser& user,
                                                                  const KCResKey& key,
                                                                  const KelvoComponentInfo& info,
                                                                  CXMLElement*& out, int templateDepth) {
    return LoadFor(user, [&](KTResContainerType* container, KTResourceType*& resource) {
        return GetAndFilterXMLResourceByComponentInfoAfterResolvingTemplates(container, key, info, out,
                                                                             resource, templateDepth);
    });
}

// ---- Information resources ----

namespace {

int ReadVersions(RM::KCResContainerUser& user, const KCResKey& key, KelvoComponentInfo& info,
                 bool needsInternalVersion) {
    CXMLElement* root = nullptr;
    if (const int error = GetXMLResource(user, key, root)) return error;
    const XML::CMapNames names(root);
    const struct {
        const char* m_Name;
        KCVersion& m_Version;
        bool m_IsNeeded;
    } versions[] = {{"APIVersion", info.pluginAPIVersion, true},
                    {"InternalVersion", info.pluginInternalVersion, needsInternalVersion},
                    {"PluginExternalVersion", info.pluginExternalVersion, true}};
    for (const auto& version : versions) {
        if (CXMLElement* element = names.FindElement(version.m_Name))
            version.m_Version.ReadFromXML(element);
        else if (version.m_IsNeeded)
            return eXMLElementMissing;
    }
    if (const CXMLElement* vendor = names.FindElement("VendorName")) info.vendorName = vendor->m_Text.c_str();
    return 0;
}

} // namespace

int GetPluginVersionsFromXInfResource(RM::KCResContainerUser& user, const KCResKey& key,
                                      KelvoComponentInfo& info) {
    return ReadVersions(user, key, info, true);
}
int GetKPAPIVersionsFromXInfResource(RM::KCResContainerUser& user, const KCResKey& key,
                                     KelvoComponentInfo& info) {
    return ReadVersions(user, key, info, false);
}

int GetResourceValueByName(RM::KCResContainerUser& user, const KCResKey& key, const KCFixedString<127>& name,
                           KCFixedString<127>& value) {
    CXMLElement* root = nullptr;
    if (const int error = GetXMLResource(user, key, root)) return error;
    if (const CXMLElement* element = root->SubElement(name.c_str())) value = element->m_Text.c_str();
    return 0;
}

int GetArtistAndKelvoLibWithPhase(RM::KCResContainerUser& user, const KCResKey& key,
                                  std::string& artistLibraries, std::string& shellsBaseName,
                                  std::string* libraryName) {
    CXMLElement* root = nullptr;
    if (const int error = GetXMLResource(user, key, root)) return error;
    for (const CXMLElement* child : root->m_SubElements) {
        if (child->m_Name == "VortalsBaseName") shellsBaseName = child->m_Text;
        if (child->m_Name == "ArtistDlls") artistLibraries = child->m_Text;
        if (child->m_Name == "DynamicPluginLibName" && libraryName &&
            child->GetAttribString().find("Win") != std::string::npos)
            *libraryName = child->m_Text;
    }
    return 0;
}

} // namespace kvKelvoV13_1_0_186

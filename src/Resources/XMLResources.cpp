#include "Resources/XMLResources.h"

#include "Core/Logger.h"
#include "Files/Path.h"
#include "Resources/ResConvert.h"
#include "Resources/ResUser.h"
#include "Resources/ResourceManager.h"
#include "XML/Element.h"

#include <pugixml.hpp>

namespace kvKelvoV13_1_0_186 {
namespace {

KCResKey With(const std::shared_ptr<RM::KCResConvertObj>& converter, const KCResKey& key) {
    KCResKey converted(key);
    converted.m_Converter = converter;
    return converted;
}

} // namespace

void LogIfMissing(KTResContainerType* const container, const KCResKey& key) {
    if (!IsLogEnabled(eLogError) || RM::DoesResourceExist(container, key)) return;
    FM::KCStPath place;
    RM::GetContainerPath(container, place);
    RM::GetPathToTheoreticalFile(container, key, place); // a module has no files
    KELVO_LOG(eLogError, "LogIfMissing",
              "there is no " << key.str(':') << " at " << place.GetNativePathString());
}

int GetXMLResource(KTResContainerType* const container, const KCResKey& key, XML::CXMLElement*& element,
                   KTResourceType*& resource) {
    element = nullptr;
    resource = nullptr;
    void* data = nullptr;
    uint64_t size;
    const int error =
        RM::GetResourceAndData(container, With(RM::GetXMLConverter(), key), resource, data, size, 0);
    element = static_cast<XML::CXMLElement*>(data);
    return error;
}

int GetXMLResource(RM::KCResContainerUser& user, const KCResKey& key, XML::CXMLElement*& element) {
    KTResourceType* resource;
    const int error = GetXMLResource(user.ResourceContainer(), key, element, resource);
    user.RememberLoadedResource(resource);
    return error;
}

int GetPugiXMLResource(KTResContainerType* const container, const KCResKey& key, pugi::xml_node& node,
                       KTResourceType*& resource) {
    resource = nullptr;
    void* data = nullptr;
    uint64_t size;
    const int error =
        RM::GetResourceAndData(container, With(RM::GetPugiXMLConverter(), key), resource, data, size, 0);
    if (data) node = static_cast<pugi::xml_document*>(data)->document_element();
    return error;
}

int GetPugiXMLResource(RM::KCResContainerUser& user, const KCResKey& key, pugi::xml_node& node) {
    KTResourceType* resource;
    const int error = GetPugiXMLResource(user.ResourceContainer(), key, node, resource);
    user.RememberLoadedResource(resource);
    return error;
}

int AddXMLResource(KTResContainerType* const container, const KCResKey& key, XML::CXMLElement* element,
                   KTResourceType*& resource) {
    return RM::AddResource(container, With(RM::GetXMLConverter(), key), element, 1, resource, 0);
}

int AddXMLResource(KTResContainerType* const container, const KCFixedString<31>& type, const short& id,
                   XML::CXMLElement* element, KTResourceType*& resource) {
    return AddXMLResource(container, KCResKey(type, id), element, resource);
}

int AddPugiXMLResource(KTResContainerType* const container, const KCResKey& key, pugi::xml_node* document,
                       KTResourceType*& resource) {
    return RM::AddResource(container, With(RM::GetPugiXMLConverter(), key),
                           static_cast<pugi::xml_document*>(document), 1, resource, 0);
}

} // namespace kvKelvoV13_1_0_186

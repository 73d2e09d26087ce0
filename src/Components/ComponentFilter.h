#pragma once

// One plug-in file serves several components; its descriptions hold the parts of all of them. What belongs to
// other components is left out here, and each component gets a converted copy of its own.

#include "Resources/ResKey.h"

#include <string>

namespace pugi {
class xml_node;
}

namespace kvKelvoV13_1_0_186 {

class KelvoComponentInfo;
class KTResContainerType;
class KTResourceType;
namespace RM {
class KCResContainerUser;
}
namespace XML {
class CXMLElement;
}

/// Remove, at every depth, what names other components or systems in "SubComp", "Comp", "Affiliation" or
/// "OS". The root itself stays.
KELVO_API int FilterXMLByComponentInfo(const KelvoComponentInfo& info, XML::CXMLElement& root);
KELVO_API int FilterPugiXMLByComponentInfo(const KelvoComponentInfo& info, pugi::xml_node& root);

/// Whether the element alone stays; its parents may name other components.
KELVO_API bool IsForComponent(const KelvoComponentInfo& info, const XML::CXMLElement& element);
/// Whether all components that have the element have the other one as well.
KELVO_API bool IsWithinComponents(const XML::CXMLElement& element, const XML::CXMLElement& other);
/// Whom the element belongs to holds for the other one as well, where that says nothing itself.
KELVO_API void CopyComponents(const XML::CXMLElement& element, XML::CXMLElement& other);

/// Load a description and filter it. What is handed out belongs to the resource, which the caller releases,
/// or the resource user does.
KELVO_API int GetAndFilterXMLResourceByComponentInfo(KTResContainerType* container, const KCResKey& key,
                                                     const KelvoComponentInfo& info, XML::CXMLElement*& out,
                                                     KTResourceType*& resource);
KELVO_API int GetAndFilterXMLResourceByComponentInfo(RM::KCResContainerUser& user, const KCResKey& key,
                                                     const KelvoComponentInfo& info, XML::CXMLElement*& out);
KELVO_API int GetAndFilterPugiXMLResourceByComponentInfo(KTResContainerType* container, const KCResKey& key,
                                                         const KelvoComponentInfo& info, pugi::xml_node& out,
                                                         KTResourceType*& resource);
KELVO_API int GetAndFilterPugiXMLResourceByComponentInfo(RM::KCResContainerUser& user, const KCResKey& key,
                                                         const KelvoComponentInfo& info, pugi::xml_node& out);
/// Also expands templates to this depth, and halves the geometry of descriptions that are marked as double
/// size.
KELVO_API int GetAndFilterXMLResourceByComponentInfoAfterResolvingTemplates(
    KTResContainerType* container, const KCResKey& key, const KelvoComponentInfo& info,
    XML::CXMLElement*& out, KTResourceType*& resource, int templateDepth);
KELVO_API int GetAndFilterXMLResourceByComponentInfoAfterResolvingTemplates(RM::KCResContainerUser& user,
                                                                            const KCResKey& key,
                                                                            const KelvoComponentInfo& info,
                                                                            XML::CXMLElement*& out,
                                                                            int templateDepth);

/// The versions and the vendor of an information resource; eXMLElementMissing when one is missing, the ones
/// read so far being set.
KELVO_API int GetPluginVersionsFromXInfResource(RM::KCResContainerUser& user, const KCResKey& key,
                                                KelvoComponentInfo& info);
/// The same for a shell, which may have no internal version.
KELVO_API int GetKPAPIVersionsFromXInfResource(RM::KCResContainerUser& user, const KCResKey& key,
                                               KelvoComponentInfo& info);
/// The text of the root's first child of that name; without one the value stays.
KELVO_API int GetResourceValueByName(RM::KCResContainerUser& user, const KCResKey& key,
                                     const KCFixedString<127>& name, KCFixedString<127>& value);
KELVO_API int GetArtistAndKelvoLibWithPhase(RM::KCResContainerUser& user, const KCResKey& key,
                                            std::string& artistLibraries, std::string& shellsBaseName,
                                            std::string* libraryName);

} // namespace kvKelvoV13_1_0_186

#pragma once

#include "Resources/ResKey.h"

namespace pugi {
class xml_node;
}

/// Resources as XML. What is handed out belongs to its resource and lives as long as that is retained: the
/// caller gives the resource back, or the resource user does. Failures are those of the resource manager and
/// the parser.
namespace kvKelvoV13_1_0_186 {

class KTResContainerType;
class KTResourceType;

namespace RM {
class KCResContainerUser;
}
namespace XML {
class CXMLElement;
}

/// For readers that can't do without a resource. What is there and broken is logged by its container.
KELVO_API void LogIfMissing(KTResContainerType* const container, const KCResKey& key);

KELVO_API int GetXMLResource(KTResContainerType* const container, const KCResKey& key,
                             XML::CXMLElement*& element, KTResourceType*& resource);
KELVO_API int GetXMLResource(RM::KCResContainerUser& user, const KCResKey& key, XML::CXMLElement*& element);
/// The document's root element; `node` stays as it was after a failure.
KELVO_API int GetPugiXMLResource(KTResContainerType* const container, const KCResKey& key,
                                 pugi::xml_node& node, KTResourceType*& resource);
KELVO_API int GetPugiXMLResource(RM::KCResContainerUser& user, const KCResKey& key, pugi::xml_node& node);

/// The new resource owns the object; after a failure it is still the caller's.
KELVO_API int AddXMLResource(KTResContainerType* const container, const KCResKey& key,
                             XML::CXMLElement* element, KTResourceType*& resource);
KELVO_API int AddXMLResource(KTResContainerType* const container, const KCFixedString<31>& type,
                             const short& id, XML::CXMLElement* element, KTResourceType*& resource);
/// The node is a `pugi::xml_document` made with new.
KELVO_API int AddPugiXMLResource(KTResContainerType* const container, const KCResKey& key,
                                 pugi::xml_node* document, KTResourceType*& resource);

} // namespace kvKelvoV13_1_0_186

/*
 * Supplies the defaults of both record interfaces, which do nothing or hand back the node they
 * got. In `KCXMLable` the `CXMLElement` pair wraps the element in a reading or writing serializer
 * and passes it to `SerializeXML`, so one override serves both directions.
 */
#include "XML/XMLable.h"

#include "XML/Serializer.h"

void CXMLable::ReadFromXML(const XML::CXMLElement* const, XML::CXMLElement&) {}
void CXMLable::ReadFromXML(const XML::CXMLElement* const) {}
void CXMLable::ReadFromXML(const pugi::xml_node&) {}
XML::CXMLElement* CXMLable::WriteToXML(XML::CXMLElement* element) const { return element; }
pugi::xml_node& CXMLable::WriteToXML(pugi::xml_node& node) const { return node; }

namespace kvKelvoV13_1_0_186::XML {

void KCXMLable::SerializeXML(KCXMLSerializer&) {}
void KCXMLable::SerializeXMLBase(KCXMLSerializerBase&) {}
void KCXMLable::ReadFromXML(pugi::xml_node&) {}
pugi::xml_node& KCXMLable::WriteToXML(pugi::xml_node& node) const { return node; }

void KCXMLable::ReadFromXML(CXMLElement* element) {
    KCXMLSerializerReader reader(element);
    SerializeXML(reader);
}

CXMLElement* KCXMLable::WriteToXML(CXMLElement* element) const {
    KCXMLSerializerWriter writer(element);
    SerializeXML(writer);
    return element;
}

void KCXMLable::SerializeXML(KCXMLSerializer& serializer) const {
    // The cast selects the virtual overload; without it this function would call itself without
    // end.
    const_cast<KCXMLable*>(this)->SerializeXML(serializer);
}

void KCXMLable::SerializeXMLBase(KCXMLSerializerBase& serializer) const {
    const_cast<KCXMLable*>(this)->SerializeXMLBase(serializer);
}

} // namespace kvKelvoV13_1_0_186::XML

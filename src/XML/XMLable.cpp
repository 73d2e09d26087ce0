#include "XML/XMLable.h"

void CXMLable::ReadFromXML(const XML::CXMLElement* const, XML::CXMLElement&) {}
void CXMLable::ReadFromXML(const XML::CXMLElement* const) {}
void CXMLable::ReadFromXML(const pugi::xml_node&) {}
XML::CXMLElement* CXMLable::WriteToXML(XML::CXMLElement* element) const { return element; }
pugi::xml_node& CXMLable::WriteToXML(pugi::xml_node& node) const { return node; }

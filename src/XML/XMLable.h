#pragma once

#include "Export.h"

namespace pugi {
class xml_node;
}

namespace kvKelvoV13_1_0_186::XML {
class CXMLElement;
class KCXMLSerializer;
class KCXMLSerializerBase;
} // namespace kvKelvoV13_1_0_186::XML

/// A record that reads and writes itself with one operation for each direction. It overrides what it needs;
/// the defaults do nothing.
class KELVO_API CXMLable {
public:
    virtual ~CXMLable() = default;

    virtual void ReadFromXML(const XML::CXMLElement* const element, XML::CXMLElement& other);
    virtual void ReadFromXML(const XML::CXMLElement* const element);
    virtual void ReadFromXML(const pugi::xml_node& node);
    /// Fills the element that the caller owns, and returns it.
    virtual XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const;
    virtual pugi::xml_node& WriteToXML(pugi::xml_node& node) const;
};

namespace kvKelvoV13_1_0_186::XML {

/// A record that describes itself once, in `SerializeXML`; the serializer it is given reads or writes it.
class KELVO_API KCXMLable {
public:
    virtual ~KCXMLable() = default;

    /// At entry the serializer's current element is the record's own.
    virtual void SerializeXML(KCXMLSerializer& serializer);
    virtual void SerializeXMLBase(KCXMLSerializerBase& serializer);
    virtual void ReadFromXML(pugi::xml_node& node);
    /// Keeps the fields that the element has nothing for.
    virtual void ReadFromXML(CXMLElement* element);
    virtual pugi::xml_node& WriteToXML(pugi::xml_node& node) const;
    /// Adds the record to what the element holds, and returns the element.
    virtual CXMLElement* WriteToXML(CXMLElement* element) const;

    /// For writing serializers, which change nothing.
    void SerializeXML(KCXMLSerializer& serializer) const;
    void SerializeXMLBase(KCXMLSerializerBase& serializer) const;
};

} // namespace kvKelvoV13_1_0_186::XML

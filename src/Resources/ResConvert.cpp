#include "Resources/ResConvert.h"

#include "Core/Logger.h"
#include "XML/Element.h"
#include "XML/PugiXML.h"
#include "XML/TreeBuilder.h"
#include "XML/TreeText.h"

namespace kvKelvoV13_1_0_186 {

namespace RM {

KCResConvertObj::~KCResConvertObj() = default;

const std::shared_ptr<KCResConvertObj>& GetDefaultConverter() {
    static const std::shared_ptr<KCResConvertObj> converter = std::make_shared<KCDefaultResConvert>("nada");
    return converter;
}

const std::shared_ptr<KCResConvertObj>& GetXMLConverter() {
    static const std::shared_ptr<KCResConvertObj> converter =
        std::make_shared<KCResConvertCXMLElement>("XMLR");
    return converter;
}

const std::shared_ptr<KCResConvertObj>& GetPugiXMLConverter() {
    static const std::shared_ptr<KCResConvertObj> converter = std::make_shared<KCResConvertPugiXML>("XMLP");
    return converter;
}

} // namespace RM

namespace {

int Released(RM::KCResData& data) {
    data.m_Ptr = nullptr;
    data.m_Size = 0;
    data.m_ObjectTypeName << ":Released";
    return 0;
}

constexpr const char* kBytes = "KCStMemeObj";
constexpr const char* kElement = "CXMLElement";
constexpr const char* kDocument = "pugi::xml_document";

/// The other parser logs what is wrong, and in which line; an early end is no mistake to it.
void LogMistake(const Utils::KCStMemObj& text) {
    XML::CXMLElement root;
    if (XML::CXMLTreeBuilder(root).BuildFromKCStMemObj(text) == 0 && !root.IsValid())
        KELVO_LOG(eLogError, "KCResConvertPugiXML::DataToObject", '"' << root.m_Name << "\" isn't closed");
}

} // namespace

int KCDefaultResConvert::DataToObject(RM::KCResData& data) {
    data.SetObject(data.m_Bytes.GetPtr(), kBytes);
    data.m_Size = data.m_Bytes.GetPtrSize();
    return 0;
}

int KCDefaultResConvert::ObjectToData(RM::KCResData& data) {
    data.m_ObjectTypeName = kBytes;
    if (data.m_Ptr == data.m_Bytes.GetPtr() && data.m_Size == data.m_Bytes.GetPtrSize()) return 0;
    return data.m_Bytes.Assign(static_cast<const char*>(data.m_Ptr), data.m_Size);
}

int KCDefaultResConvert::ReleaseObject(RM::KCResData& data) {
    data.m_Bytes.DisposePtr();
    return Released(data);
}

int KCResConvertCXMLElement::DataToObject(RM::KCResData& data) {
    auto element = std::make_unique<XML::CXMLElement>();
    const int error = XML::CXMLTreeBuilder(*element).BuildFromKCStMemObj(data.m_Bytes);
    data.m_Bytes.DisposePtr();
    if (error == 0) data.SetObject(element.release(), kElement);
    return error;
}

int KCResConvertCXMLElement::ObjectToData(RM::KCResData& data) {
    data.m_ObjectTypeName = kElement;
    if (!data.m_Ptr) return 0;
    // Not with a builder: it would mark the root as incomplete, and others may be reading it.
    std::string text;
    XML::AppendTreeText(text, *static_cast<XML::CXMLElement*>(data.m_Ptr), false, true, 0);
    return data.m_Bytes.Assign(text.data(), text.size());
}

int KCResConvertCXMLElement::ReleaseObject(RM::KCResData& data) {
    delete static_cast<XML::CXMLElement*>(data.m_Ptr);
    return Released(data);
}

int KCResConvertPugiXML::DataToObject(RM::KCResData& data) {
    auto document = std::make_unique<pugi::xml_document>();
    // Not in place: writing the document replaces the bytes.
    const int error = PugiXML::KCPugiXMLBuilder(*document).BuildFromConstKCStMemObj(data.m_Bytes);
    if (error != 0) LogMistake(data.m_Bytes);
    data.m_Bytes.DisposePtr();
    if (error == 0) data.SetObject(document.release(), kDocument);
    return error;
}

int KCResConvertPugiXML::ObjectToData(RM::KCResData& data) {
    data.m_ObjectTypeName = kDocument;
    if (auto* document = static_cast<pugi::xml_document*>(data.m_Ptr))
        PugiXML::KCPugiXMLBuilder(*document).WriteToKCStMemObj(data.m_Bytes);
    return 0;
}

int KCResConvertPugiXML::ReleaseObject(RM::KCResData& data) {
    delete static_cast<pugi::xml_document*>(data.m_Ptr);
    data.m_Bytes.DisposePtr();
    return Released(data);
}

} // namespace kvKelvoV13_1_0_186

#pragma once

#include "Resources/ResKey.h"

namespace kvKelvoV13_1_0_186 {

namespace RM {

/// Turns the bytes of a resource into the object that its users want, and back. Runs under the container's
/// lock and never calls the resource manager.
class KELVO_API KCResConvertObj {
public:
    KCResConvertObj(KCFourCC type, void* context) : m_Type(type), m_Context(context) {}
    KCResConvertObj(const KCResConvertObj&) = default;
    KCResConvertObj& operator=(const KCResConvertObj&) = default;
    virtual ~KCResConvertObj();

    /// The bytes have just been read: make the object. After a failure there is none.
    virtual int DataToObject(KCResData& data) = 0;
    /// An object has come from outside: make what the resource needs from it.
    virtual int ObjectToData(KCResData& data) = 0;
    virtual int ReleaseObject(KCResData& data) = 0;

    KCFourCC m_Type; ///< names the converter; resources of one key are kept apart by it
    void* m_Context;
};

/// The shared converters "nada", "XMLR" and "XMLP".
KELVO_API const std::shared_ptr<KCResConvertObj>& GetDefaultConverter();
KELVO_API const std::shared_ptr<KCResConvertObj>& GetXMLConverter();
KELVO_API const std::shared_ptr<KCResConvertObj>& GetPugiXMLConverter();

} // namespace RM

/// The object is the bytes themselves.
class KELVO_API KCDefaultResConvert : public RM::KCResConvertObj {
public:
    explicit KCDefaultResConvert(KCFourCC type, void* context = nullptr) : KCResConvertObj(type, context) {}
    int DataToObject(RM::KCResData& data) override;
    int ObjectToData(RM::KCResData& data) override;
    int ReleaseObject(RM::KCResData& data) override;
};

/// The object is an `XML::CXMLElement` with all below it.
class KELVO_API KCResConvertCXMLElement : public RM::KCResConvertObj {
public:
    explicit KCResConvertCXMLElement(KCFourCC type, void* context = nullptr)
        : KCResConvertObj(type, context) {}
    int DataToObject(RM::KCResData& data) override;
    int ObjectToData(RM::KCResData& data) override;
    int ReleaseObject(RM::KCResData& data) override;
};

/// The object is a `pugi::xml_document`.
class KELVO_API KCResConvertPugiXML : public RM::KCResConvertObj {
public:
    explicit KCResConvertPugiXML(KCFourCC type, void* context = nullptr) : KCResConvertObj(type, context) {}
    int DataToObject(RM::KCResData& data) override;
    int ObjectToData(RM::KCResData& data) override;
    int ReleaseObject(RM::KCResData& data) override;
};

} // namespace kvKelvoV13_1_0_186

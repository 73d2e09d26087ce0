#pragma once

#include "Core/Base64.h"
#include "Core/FixedString.h"
#include "Core/FourCC.h"

namespace kvKelvoV13_1_0_186 {

class KelvoComponentInfo;

/// The vendor of the library's own plug-ins.
inline constexpr const char* KelvoVendorName = "Kelvo";

/// One component as a host knows it. Texts are cut at 63 characters; null empties them.
class KELVO_API KCPluginUniqueID {
public:
    KCPluginUniqueID() : m_Vendor(KelvoVendorName) {}
    explicit KCPluginUniqueID(const KelvoComponentInfo& info);
    KCPluginUniqueID(const KCFourCC& subType, const KCFixedStringBase& vendor, const KC16BytesID& classID,
                     const KCFixedStringBase& name)
        : m_ComponentSubType(subType), m_Vendor(vendor), m_VSTClassID(classID), m_Name(name) {}

    /// Our own vendor's components are known by their subtype alone.
    bool operator==(const KCPluginUniqueID& other) const;
    /// By subtype, class, vendor and name.
    bool operator<(const KCPluginUniqueID& other) const;
    /// It has neither a class nor a subtype.
    bool IsDefault() const { return m_VSTClassID.IsDefault() && m_ComponentSubType == KCFourCC(); }
    const KC16BytesID& getVSTClassID() const { return m_VSTClassID; }

    void setName(const char* name) { m_Name = name; }
    void setVendor(const char* vendor) { m_Vendor = vendor; }
    /// From its text form.
    void setVSTClassID(const std::string& text) { m_VSTClassID.Decode(text); }
    void setVSTClassID(const KC16BytesID& id) { m_VSTClassID = id; }
    void setComponentSubType(const KCFourCC& subType) { m_ComponentSubType = subType; }
    /// Empties the vendor too.
    void clear();

private:
    KCFourCC m_ComponentSubType;
    KCFixedString<63> m_Vendor;
    KC16BytesID m_VSTClassID;
    KCFixedString<63> m_Name;
};

} // namespace kvKelvoV13_1_0_186

#pragma once

#include "Core/FixedString.h"
#include "Core/MemObj.h"
#include "Files/Path.h"
#include "Presets/PresetEnums.h"
#include "XML/Element.h"
#include "XML/XMLable.h"

#include <memory>
#include <string>
#include <vector>

namespace kvKelvoV13_1_0_186::Preset {

/// A block of data that a plug-in keeps in a preset: a curve, a table, a text or an XML fragment.
///
/// The data is written into the preset file itself, or into a text file beside it that is named after it; a
/// copy in the user's cache folder may speed up reading. Copies of a block are deep.
///
/// A text in the preset file loses white space at its ends, and the quotes of 'ABCD'. What must come back
/// byte by byte is a case for `eCompressedBase64`.
struct KELVO_API sPluginSpecific : public CXMLable {
    sPluginSpecific() = default;
    /// Copies the data, compressed when the type says so: level 0 only has the format, and takes no time. For
    /// `eXMLObject` the data is an element made with `new`, which belongs to the block from now on.
    sPluginSpecific(const void* data, size_t size, const KCFixedStringBase& name, int id,
                    EPluginSpecificDataTypes type, EEndianityCorrection correction, int level = 9);

    /// The same tag name, id and type.
    bool operator==(const sPluginSpecific& other) const;
    /// Compares everything that a preset file says about the blocks, except for their flags.
    static bool IsSameData(const sPluginSpecific& a, const sPluginSpecific& b);

    const KCFixedString<63>& GetTagName() const { return m_TagName; }
    void SetTagName(const char* name) { m_TagName = name; }
    /// How menus call the block.
    const KCFixedString<63>& GetMenuItemString() const { return m_MenuItemString; }
    void SetMenuItemString(const char* text) { m_MenuItemString = text; }
    int GetID() const { return m_ID; }
    void SetID(int id) { m_ID = id; }
    bool GetFlag(EPluginSpecificFlags flag) const { return m_Flags >> flag & 1; }
    void SetFlag(EPluginSpecificFlags flag, bool on = true);

    /// Names may repeat; the first one is found.
    void AddDescriptor(const KCFixedStringBase& name, const KCFixedStringBase& value);
    void AddDescriptor(const KCFixedStringBase& name, const char* value);
    bool GetDescriptor(const KCFixedStringBase& name, KCFixedStringBase& value) const;

    EPluginSpecificDataTypes GetDataType() const { return m_DataType; }
    /// The bytes; data that waits for its first use is read now.
    Utils::KCStMemObj& GetData();
    uint64_t GetDataSize() const { return m_Data.GetPtrSize(); }
    /// Of an `eXMLObject`; null when there is none, or when it waits for `GetData`.
    XML::CXMLElement* GetXMLData() const { return m_XMLData.get(); }
    /// The code of the last time that the data was read or written.
    int GetDataError() const { return m_DataError; }
    /// The data is still where it was stored: not asked for yet, impossible to read, or within a preset that
    /// was read without it. What a preset held is lost when the block is written then: see `GetDataError`.
    bool IsDataPending() const { return m_IsInFileOnly && m_Data.Empty() && !m_XMLData.get(); }
    int ReadDataFromBinaryFile(const FM::KCStPath& path);

    /// Whether `ReadFromXML` reads the data too.
    bool LoadData() const { return m_LoadData; }
    void SetLoadData(bool load) { m_LoadData = load; }
    const FM::KCStPath& GetCacheFilePath() const { return m_CacheFilePath; }
    /// The preset file that holds the block, or is going to; none for a preset in memory. Set it before the
    /// block is read, and again before it is written elsewhere: data that waits beside the former file is
    /// read then.
    void SetCacheFilePath(const FM::KCStPath& path);

    using CXMLable::ReadFromXML;
    using CXMLable::WriteToXML;
    void ReadFromXML(const XML::CXMLElement* const element) override;
    /// Also writes the file beside the preset. Without a preset file, and when that file can't be written
    /// (see `GetDataError`), the data goes into the element.
    XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const override;

    static bool IsDataTypeReadableFromTextFile(EPluginSpecificDataTypes type) {
        return type >= eBufferDouble && type <= eCharacterData;
    }
    static bool IsDataTypeSuitableForCaching(EPluginSpecificDataTypes type) {
        return IsDataTypeReadableFromTextFile(type) && type != eXMLObject;
    }

private:
    bool HoldsSame(const sPluginSpecific& other) const;
    void ReadDescriptors(const XML::CXMLElement& list);
    void ReadStorage(const XML::CXMLElement& data);
    void ReadOnFirstUse() const;
    /// The element is null when the data is to come from a file.
    int ReadData(const XML::CXMLElement* element) const;
    int ReadDataElement(const XML::CXMLElement& element) const;
    int ReadDataFile(const FM::KCStPath& path) const;
    int64_t GetSourceTime(const FM::KCStPath& dataFile) const;
    int ReadText(const std::string& text) const;
    template <class T> int Keep(const T& values) const;
    void WriteDataElement(XML::CXMLElement& element) const;
    int WriteDataFile() const;
    /// Of a file that is named after the preset file.
    int GetSideFilePath(const KCFixedStringBase& part, const char* extension, FM::KCStPath& path) const;
    bool HasPresetFile() const { return m_CacheFilePath.GetPathRef() != nullptr; }

    /// Owns an element, and copies it when it is copied itself.
    class KCOwnElement {
    public:
        KCOwnElement() = default;
        explicit KCOwnElement(XML::CXMLElement* element) : m_Element(element) {}
        KCOwnElement(const KCOwnElement& other)
            : m_Element(other.m_Element ? new XML::CXMLElement(*other.m_Element) : nullptr) {}
        KCOwnElement& operator=(KCOwnElement other) noexcept {
            m_Element.swap(other.m_Element);
            return *this;
        }
        XML::CXMLElement* get() const { return m_Element.get(); }

    private:
        std::unique_ptr<XML::CXMLElement> m_Element;
    };

    uint32_t m_Flags = 0;
    KCFixedString<63> m_TagName;
    KCFixedString<63> m_MenuItemString;
    int m_ID = -1;
    EPluginSpecificDataTypes m_DataType = eNoData;
    mutable Utils::KCStMemObj m_Data; // these two may be read on first use
    mutable KCOwnElement m_XMLData;
    std::vector<KCFixedStringPair<63, 1023>> m_Descriptors;
    bool m_LoadData = false;

    bool m_UsesCache = false;
    bool m_UsesDataFile = false;
    bool m_ReadsOnFirstUse = false;
    mutable bool m_IsInFileOnly = false; // the data as the preset or its file has it was not read yet
    mutable int m_DataError = 0;
    KCFixedString<63> m_DataFilePart; ///< the middle of the data file's name
    KCFixedString<63> m_CachePart;
    FM::KCStPath m_CacheFilePath;
};

/// Whether two elements and all below them have the same names, texts and attributes, in the same order.
KELVO_API bool IsSameXML(const XML::CXMLElement& a, const XML::CXMLElement& b);

} // namespace kvKelvoV13_1_0_186::Preset

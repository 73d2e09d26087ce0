/*
 * Holds one tagged block of plug-in data and moves it between memory, the XML of a preset and
 * files beside the preset. `ReadFromXML` first notes where the data is, then reads it through
 * `ReadData` or leaves it for `ReadOnFirstUse`; `WriteToXML` puts it into the data file or,
 * failing that, into the element. Bytes, numbers and text are kept in m_Data, trees in m_XMLData,
 * and the data type picks the format. The side files are named after m_CacheFilePath, so that has
 * to be set before they are used.
 */
#include "Presets/PluginSpecific.h"

#include "Core/Base64.h"
#include "Core/Bytes.h"
#include "Core/Convert.h"
#include "Files/File.h"
#include "Files/PathRef.h"
#include "XML/TreeBuilder.h"
#include "XML/TreeText.h"
#include "XML/Values.h"

#include <algorithm>
#include <charconv>
#include <zlib.h>

namespace kvKelvoV13_1_0_186::Preset {

namespace {

/// By `EPluginSpecificDataTypes`.
constexpr const char* kTypeNames[] = {"NoData",       "BufferDouble",     "BufferFloat", "BufferLong",
                                      "BufferString", "CompressedBase64", "XMLObject",   "CharacterData"};

const char* TypeName(int type) {
    // A number outside the table is written as "Unknown", which `TypeByName` reads back as
    // eNoData.
    return type >= 0 && type < int{std::size(kTypeNames)} ? kTypeNames[type] : "Unknown";
}

EPluginSpecificDataTypes TypeByName(const KCFixedStringBase& name) {
    for (int type = eBufferDouble; type <= eCharacterData; ++type)
        if (name == kTypeNames[type]) return EPluginSpecificDataTypes(type);
    return eNoData;
}

Utils::KCStMemObj Compress(const void* data, size_t size, EEndianityCorrection correction, int level) {
    const auto* source = static_cast<const uint8_t*>(data);
    // The bytes are swapped in a copy, so the caller's data stays as it is. A failure at any step
    // gives an empty object.
    Utils::KCStMemObj swapped;
    if (correction == eSwapEndianity && size != 0) {
        if (swapped.ResizePtr(size) != eNoErr) return {};
        CopySwapEndian32(source, source + size, static_cast<uint8_t*>(swapped.GetPtr()));
        source = static_cast<const uint8_t*>(swapped.GetPtr());
    }
    // Leaves room for data that doesn't shrink: 1000 bytes get 1000 + 10 + 12 = 1022. `compress2`
    // then puts the true size into `length`, and the buffer is cut to it.
    Utils::KCStMemObj compressed(size + size / 100 + 12);
    uLongf length = compressed.GetPtrSize();
    const int result = compress2(static_cast<Bytef*>(compressed.GetPtr()), &length, source, size, level);
    if (result != Z_OK || compressed.ResizePtr(length) != eNoErr) return {};
    return compressed;
}

/// One value a line, as a text stream writes them.
template <class T> std::string Lines(const Utils::KCStMemObj& data) {
    std::string text;
    for (const T value : Utils::KCStMemObjVecConst<T>(data)) {
        if constexpr (std::is_floating_point_v<T>)
            text += FormatGeneral(value);
        else
            text += std::to_string(value);
        text += '\n';
    }
    return text;
}

/// The values up to the first text that is none.
template <class T> std::vector<T> ReadLines(const std::string& text) {
    std::vector<T> values;
    const char* next = text.data();
    const char* const end = next + text.size();
    for (T value;;) {
        // `from_chars` skips no white space and takes no plus sign, so both are stepped over here.
        next = std::find_if(next, end, [](char c) { return c != ' ' && (c < '\t' || c > '\r'); });
        if (next != end && *next == '+') ++next;
        const auto [rest, error] = std::from_chars(next, end, value);
        // The loop's only way out: the text has ended, or what follows is no number or out of
        // range. Read as int32_t, "7\n2.5" gives 7 and 2 and stops at ".5".
        if (error != std::errc()) return values;
        values.push_back(value);
        next = rest;
    }
}

std::string_view View(const Utils::KCStMemObj& data) {
    return {static_cast<const char*>(data.GetPtr()), data.GetPtrSize()};
}

std::string Base64Text(const Utils::KCStMemObj& data) {
    std::string text;
    KCBase64::Encode(static_cast<const unsigned char*>(data.GetPtr()), data.GetPtrSize(), text);
    return text;
}

std::string XMLText(const XML::CXMLElement* element) {
    std::string text;
    if (element) XML::AppendTreeText(text, *element, false, false, 0);
    return text;
}

} // namespace

sPluginSpecific::sPluginSpecific(const void* data, size_t size, const KCFixedStringBase& name, int id,
                                 EPluginSpecificDataTypes type, EEndianityCorrection correction, int level)
    : m_TagName(name), m_MenuItemString(name), m_ID(id), m_DataType(type) {
    // For eXMLObject `data` is the address of an element and `size` goes unused; `correction` and
    // `level` matter only for eCompressedBase64.
    if (!data) return;
    if (type == eCompressedBase64) {
        m_Data = Compress(data, size, correction, level);
        // `Compress` tells of a failure only by an empty result, so each of its failures is
        // recorded as this error.
        if (m_Data.Empty()) m_DataError = eMemOutOfMemory;
    } else if (type == eXMLObject) {
        m_XMLData = KCOwnElement(static_cast<XML::CXMLElement*>(const_cast<void*>(data)));
    } else {
        m_DataError = m_Data.Assign(static_cast<const char*>(data), size);
    }
}

// Compares what the block is, not what it holds; `IsSameData` does that.
bool sPluginSpecific::operator==(const sPluginSpecific& other) const {
    return m_TagName == other.m_TagName && m_ID == other.m_ID && m_DataType == other.m_DataType;
}

bool sPluginSpecific::IsSameData(const sPluginSpecific& a, const sPluginSpecific& b) {
    const auto isSameDescriptor = [](const auto& x, const auto& y) {
        return x.m_Name == y.m_Name && x.m_Value == y.m_Value;
    };
    // The cheap comparisons come first, so data put off until its first use is read only for
    // blocks that match so far.
    if (!(a == b && a.m_MenuItemString == b.m_MenuItemString &&
          std::equal(a.m_Descriptors.begin(), a.m_Descriptors.end(), b.m_Descriptors.begin(),
                     b.m_Descriptors.end(), isSameDescriptor)))
        return false;
    a.ReadOnFirstUse();
    b.ReadOnFirstUse();
    return a.HoldsSame(b);
}

bool sPluginSpecific::HoldsSame(const sPluginSpecific& other) const {
    const XML::CXMLElement *const x = GetXMLData(), *const y = other.GetXMLData();
    // Two trees are compared by content; when one is missing, the pointers are equal only if both
    // are.
    return m_Data == other.m_Data && (x && y ? IsSameXML(*x, *y) : x == y);
}

void sPluginSpecific::SetFlag(EPluginSpecificFlags flag, bool on) {
    // The flag is the number of a bit, not a mask: 2 stands for the value 4.
    const uint32_t bit = uint32_t{1} << flag;
    m_Flags = on ? m_Flags | bit : m_Flags & ~bit;
}

void sPluginSpecific::AddDescriptor(const KCFixedStringBase& name, const KCFixedStringBase& value) {
    AddDescriptor(name, value.c_str());
}

void sPluginSpecific::AddDescriptor(const KCFixedStringBase& name, const char* value) {
    // A name may be added twice; `GetDescriptor` then finds the first one.
    m_Descriptors.push_back({name, value});
}

bool sPluginSpecific::GetDescriptor(const KCFixedStringBase& name, KCFixedStringBase& value) const {
    for (const auto& descriptor : m_Descriptors) {
        if (descriptor.m_Name != name) continue;
        value = descriptor.m_Value;
        return true;
    }
    // The caller's value is left as it was.
    return false;
}

Utils::KCStMemObj& sPluginSpecific::GetData() {
    ReadOnFirstUse();
    return m_Data;
}

int sPluginSpecific::ReadDataFromBinaryFile(const FM::KCStPath& path) {
    // Read into a local first, so that m_Data survives a failed read.
    Utils::KCStMemObj content;
    if (const int error = FM::ReadFileToKCStMemObj(path, content)) return error;
    m_Data.TakeOver(content);
    m_IsInFileOnly = false;
    return eNoErr;
}

void sPluginSpecific::SetCacheFilePath(const FM::KCStPath& path) {
    const std::string_view former = FM::GetStoredPath(m_CacheFilePath.GetPathRef());
    if (former == FM::GetStoredPath(path.GetPathRef())) return;
    // Side files are found by the former path, so what is still pending has to be read before the
    // path changes.
    if (IsDataPending() && HasPresetFile()) {
        m_DataError = ReadData(nullptr);
        // What can't be read stays behind: a file of that name beside the new preset is not this block's.
        if (IsDataPending() && m_UsesDataFile)
            m_UsesDataFile = m_UsesCache = m_ReadsOnFirstUse = m_IsInFileOnly = false;
    }
    m_CacheFilePath = path;
}

void sPluginSpecific::ReadFromXML(const XML::CXMLElement* const element) {
    element->GetAttrib("TagName", m_TagName);
    m_MenuItemString = m_TagName;
    if (element->AttribExists("MenuItemString")) element->GetAttrib("MenuItemString", m_MenuItemString);
    element->GetAttrib("TagID", m_ID);
    // The type has to be known before the loop below, since `ReadStorage` asks it about caching
    // and inline data.
    if (element->AttribExists("DataType")) m_DataType = TypeByName(element->GetAttribString("DataType"));

    for (const XML::CXMLElement* child : element->m_SubElements) {
        if (child->m_Name == "Flags") {
            // Any child sets the flag; its name isn't looked at.
            if (!child->m_SubElements.empty()) SetFlag(eLoadWithParams);
        } else if (child->m_Name == "Descriptors" || child->m_Name == "Ds") {
            ReadDescriptors(*child);
        } else if (child->m_Name == "Data") {
            ReadStorage(*child);
        }
    }

    if (m_ReadsOnFirstUse || !m_LoadData || !IsDataTypeReadableFromTextFile(m_DataType)) return;
    if (const XML::CXMLElement* data = element->SubElement("Data")) m_DataError = ReadData(data);
}

void sPluginSpecific::ReadDescriptors(const XML::CXMLElement& list) {
    m_Descriptors.clear();
    for (const XML::CXMLElement* child : list.m_SubElements) {
        if (!(child->m_Name == "Descriptor" && child->AttribExists("Name"))) continue;
        auto& [name, value] = m_Descriptors.emplace_back();
        child->GetAttrib("Name", name);
        value = child->m_Text.c_str();
        // A decimal comma becomes a point: "0,5" turns into "0.5", while "1,2 ms" stays because of
        // its other characters.
        if (value.find_first_not_of("0123456789,.") == value.npos) value.replace(',', '.');
    }
}

// Only notes where the data is and reads none of it. A "jit" attribute counts only together with
// "file".
void sPluginSpecific::ReadStorage(const XML::CXMLElement& data) {
    m_UsesDataFile = data.AttribExists("file");
    if (m_UsesDataFile) data.GetAttrib("file", m_DataFilePart);
    if (IsDataTypeSuitableForCaching(m_DataType)) {
        m_UsesCache = data.AttribExists("cache");
        if (m_UsesCache) data.GetAttrib("cache", m_CachePart);
    }
    m_ReadsOnFirstUse = m_UsesDataFile && data.AttribExists("jit");
    const bool hasInlineData = !data.m_Text.empty() || !data.m_SubElements.empty();
    // Marks data that is still to be read: whatever is in a data file, and inline data of a type
    // that can be read from text. Inline data of another type isn't marked.
    m_IsInFileOnly = m_UsesDataFile || (hasInlineData && IsDataTypeReadableFromTextFile(m_DataType));
    if (!m_ReadsOnFirstUse) return;
    // What the block held before is dropped, or it could be taken for the content of the file that
    // hasn't been read yet.
    m_Data.DisposePtr();
    m_XMLData = {};
}

void sPluginSpecific::ReadOnFirstUse() const {
    if (m_ReadsOnFirstUse && IsDataPending()) m_DataError = ReadData(nullptr);
}

// Tries the cache first, then the data file or, if the block has none, the element. A read that
// fails leaves m_IsInFileOnly as it was.
int sPluginSpecific::ReadData(const XML::CXMLElement* element) const {
    FM::KCStPath dataFile, cacheFile;
    if (m_UsesDataFile)
        if (const int error = GetSideFilePath(m_DataFilePart, "data", dataFile)) return error;
    // Without a cache the data is read all the same.
    const bool usesCache = m_UsesCache && HasPresetFile();
    // An error in the cache's path doesn't stop the read; it is returned at the end, when the data
    // is already in memory.
    const int cacheError = usesCache ? GetSideFilePath(m_CachePart, "cache", cacheFile) : eNoErr;
    int64_t time = 0; // of the data as it is read below, if not of something older
    if (cacheFile.IsValid()) {
        cacheFile = FM::KCStCachePath(cacheFile);
        // Taken before the data is read. If the source changes in the meantime, the cache gets the
        // older time and won't match at the next read.
        time = GetSourceTime(dataFile);
        Utils::KCStMemObj content;
        // The times must be equal; a later one isn't enough. With the preset at 100 and the data
        // file at 250 the cache must carry 250. If the data file is replaced by one from 50, the
        // time becomes 100 and the cache no longer counts.
        if (time != 0 && FM::GetExactWriteTime(cacheFile) == time &&
            FM::ReadFileToKCStMemObj(cacheFile, content) == eNoErr) {
            m_Data.TakeOver(content);
            m_IsInFileOnly = false;
            return eNoErr;
        }
    }
    // With neither a data file nor an element, only the cache could have given the data.
    if (!m_UsesDataFile && !element) return eMemNullPointer;
    if (const int error = m_UsesDataFile ? ReadDataFile(dataFile) : ReadDataElement(*element)) return error;
    m_IsInFileOnly = false;
    // Passes on the source's time, which the comparison above looks for at the next read. An error
    // from here concerns the cache alone.
    return time != 0 ? FM::WriteCacheFile(cacheFile, View(m_Data), time) : cacheError;
}

/// Of the preset file, or of the data file when that is the later one. 0: one of them is missing.
int64_t sPluginSpecific::GetSourceTime(const FM::KCStPath& dataFile) const {
    const int64_t preset = FM::GetExactWriteTime(m_CacheFilePath);
    // Inline data is as old as the preset, so the preset's time serves for both.
    const int64_t data = m_UsesDataFile ? FM::GetExactWriteTime(dataFile) : preset;
    return preset != 0 && data != 0 ? std::max(preset, data) : 0;
}

int sPluginSpecific::ReadDataElement(const XML::CXMLElement& element) const {
    // The empty vector passed in picks the number type; `read` fills it and `Keep` stores its
    // bytes.
    const auto readNumbers = [&](auto values, auto read) {
        read(&element, values);
        return Keep(values);
    };
    switch (m_DataType) {
    case eBufferDouble: return readNumbers(std::vector<double>(), XML::ReadFromXML_Float_Vector<double>);
    case eBufferFloat: return readNumbers(std::vector<float>(), XML::ReadFromXML_Float_Vector<float>);
    case eBufferLong: return readNumbers(std::vector<int32_t>(), XML::ReadFromXML_Int_Vector<int32_t>);
    case eXMLObject: {
        // A tree kept as text, the way `WriteDataElement` writes it, goes on to `ReadText`. Only
        // an element without text is taken as a real tree, and of its children only the first.
        if (!element.m_Text.empty() || element.m_SubElements.empty()) break;
        const XML::CXMLElement& first = *element.m_SubElements[0];
        if (first.m_Name.empty()) return eXMLElementMissing;
        // A copy, because `first` belongs to the tree being read.
        m_XMLData = KCOwnElement(new XML::CXMLElement(first));
        return eNoErr;
    }
    default: break;
    }
    return ReadText(element.m_Text);
}

int sPluginSpecific::ReadDataFile(const FM::KCStPath& path) const {
    const FM::KCStFileRead file(path);
    if (!file) return file.GetError();
    std::string text;
    if (const int error = file.ReadToStdString(text)) return error;
    switch (m_DataType) {
    case eBufferDouble: return Keep(ReadLines<double>(text));
    case eBufferFloat: return Keep(ReadLines<float>(text));
    case eBufferLong: return Keep(ReadLines<int32_t>(text));
    default: return ReadText(text);
    }
}

int sPluginSpecific::ReadText(const std::string& text) const {
    switch (m_DataType) {
    case eBufferString:
    case eCharacterData: return Keep(text);
    case eCompressedBase64: {
        std::vector<uint8_t> bytes;
        // The decoded bytes are kept compressed; nothing here inflates them.
        KCBase64::Decode(text, bytes);
        return Keep(bytes);
    }
    case eXMLObject: {
        KCOwnElement root;
        // Empty text is no error and leaves the block without a tree. The member is set only after
        // a parse without errors, so bad text leaves the former tree in place.
        if (!text.empty()) {
            root = KCOwnElement(new XML::CXMLElement);
            if (const int error =
                    XML::CXMLTreeBuilder(*root.get()).BuildFromSingleBuffer(text.data(), text.size()))
                return error;
            if (!root.get()->IsValid()) return root.get()->GetError();
        }
        m_XMLData = root;
        return eNoErr;
    }
    default: return eDataFormatNotSupported;
    }
}

template <class T> int sPluginSpecific::Keep(const T& values) const {
    // Only the bare bytes are stored: three doubles become 24 bytes, and m_DataType is needed to
    // make sense of them again.
    return m_Data.Assign(reinterpret_cast<const char*>(values.data()),
                         values.size() * sizeof(typename T::value_type));
}

XML::CXMLElement* sPluginSpecific::WriteToXML(XML::CXMLElement* element) const {
    element->AddAttrib("TagName", m_TagName.c_str());
    element->AddAttrib("MenuItemString", m_MenuItemString.c_str());
    element->AddAttrib("TagID", m_ID);
    element->AddAttrib("DataType", TypeName(m_DataType));

    if (GetFlag(eLoadWithParams)) element->Add("Flags")->Add("load_with_params");

    if (!m_Descriptors.empty()) {
        XML::CXMLElement* const list = element->Add("Descriptors");
        for (const auto& [name, value] : m_Descriptors)
            list->Add("Descriptor", value.c_str())->AddAttrib("Name", name.c_str());
    }

    XML::CXMLElement* const data = element->Add("Data");
    // The preset itself takes what the file can't.
    const bool isInFile =
        m_UsesDataFile && HasPresetFile() && (IsDataPending() || (m_DataError = WriteDataFile()) == eNoErr);
    // The file counts when the data is still pending in it, or has just been written there without
    // an error. Otherwise this attribute is left out and the data goes into the element below.
    if (isInFile) data->AddAttrib("file", m_DataFilePart.c_str());
    // Doesn't depend on the data file, since `ReadData` uses a cache for inline data as well.
    if (m_UsesCache && HasPresetFile()) data->AddAttrib("cache", m_CachePart.c_str());
    if (isInFile) return element;
    if (IsDataPending()) m_DataError = eMemNullPointer; // nobody read it, and now it is lost
    WriteDataElement(*data);
    return element;
}

void sPluginSpecific::WriteDataElement(XML::CXMLElement& element) const {
    const auto writeReals = [&element](const auto& values) {
        XML::WriteToXML_Float_Array(values.begin(), values.size(), &element);
    };
    // Relies on the order of the types: compressed data, trees and character data become CDATA,
    // while the number buffers and eBufferString before them don't.
    element.m_IsCDATA = m_DataType >= eCompressedBase64;
    switch (m_DataType) {
    case eNoData: break;
    case eBufferDouble: writeReals(Utils::KCStMemObjVecConst<double>(m_Data)); break;
    case eBufferFloat: writeReals(Utils::KCStMemObjVecConst<float>(m_Data)); break;
    case eBufferLong: {
        const Utils::KCStMemObjVecConst<int32_t> values(m_Data);
        IntArrayToString(values.begin(), values.size(), " ", element.m_Text, 0);
        break;
    }
    case eBufferString:
    case eCharacterData: element.m_Text = View(m_Data); break;
    case eCompressedBase64: element.m_Text = Base64Text(m_Data); break;
    case eXMLObject: element.m_Text = XMLText(GetXMLData()); break;
    }
}

int sPluginSpecific::WriteDataFile() const {
    FM::KCStPath path;
    if (const int error = GetSideFilePath(m_DataFilePart, "data", path)) return error;
    // A file that gives this data stays as it is, with all its digits and what stands behind the numbers.
    sPluginSpecific present;
    // `ReadDataFile` parses by this type, so it has to be set first. A file that is missing or
    // can't be read fails the comparison and is written anew.
    present.m_DataType = m_DataType;
    if (present.ReadDataFile(path) == eNoErr && present.HoldsSame(*this)) return eNoErr;
    switch (m_DataType) {
    case eNoData: return FM::ReplaceFile(path, {});
    case eBufferDouble: return FM::ReplaceFile(path, Lines<double>(m_Data));
    case eBufferFloat: return FM::ReplaceFile(path, Lines<float>(m_Data));
    case eBufferLong: return FM::ReplaceFile(path, Lines<int32_t>(m_Data));
    case eBufferString:
    case eCharacterData: return FM::WriteFileFromKCStMemObj(path, m_Data);
    case eCompressedBase64: return FM::ReplaceFile(path, Base64Text(m_Data));
    case eXMLObject: return FM::ReplaceFile(path, XMLText(GetXMLData()));
    }
    return eDataFormatNotSupported;
}

int sPluginSpecific::GetSideFilePath(const KCFixedStringBase& part, const char* extension,
                                     FM::KCStPath& path) const {
    // Presets are exchanged: such a part would lead to any file of the user.
    if (!HasPresetFile() || part.find_first_of("/\\") != part.npos) return eFMIllegalPathRef;
    // For a preset with the base "Bass" and the part "wave" this gives "../Bass.wave.data"; the
    // two dots step from the preset file to its folder.
    KCFixedString<383> beside("../");
    beside << m_CacheFilePath.GetBase() << '.' << part << '.' << extension;
    path = FM::KCStPath(m_CacheFilePath, beside.c_str());
    return path.GetError();
}

bool IsSameXML(const XML::CXMLElement& a, const XML::CXMLElement& b) {
    // Children are compared pair by pair, so the same ones in another order make a different tree.
    return a.m_Name == b.m_Name && a.m_Text == b.m_Text && a.m_IsCDATA == b.m_IsCDATA &&
           a.GetAttribString() == b.GetAttribString() &&
           std::equal(a.m_SubElements.begin(), a.m_SubElements.end(), b.m_SubElements.begin(),
                      b.m_SubElements.end(), [](const auto* x, const auto* y) { return IsSameXML(*x, *y); });
}

} // namespace kvKelvoV13_1_0_186::Preset

#include "XML/Serializer.h"

#include "Core/Base64.h"
#include "Files/Path.h"
#include "XML/Values.h"

namespace kvKelvoV13_1_0_186::XML {

namespace {

void ReadEnum(const KCFixedString<63>& name, int& value, const KCXMLSerializer::KTEnumNames& names) {
    if (const auto found = names.find(name); found != names.end()) value = found->second;
}

const char* EnumName(int value, const KCXMLSerializer::KTEnumNames& names) {
    const auto found = std::ranges::find(names, value, [](const auto& entry) { return entry.second; });
    return found != names.end() ? found->first.c_str() : nullptr;
}

} // namespace

KCXMLSerializer::KCXMLSerializer(CXMLElement* root, bool reading)
    : KCXMLSerializerBase(reading), m_Current(root), m_Levels{{root}} {}

KCXMLSerializer& KCXMLSerializer::level_down() {
    m_Levels.push_back({m_Current});
    return *this;
}

KCXMLSerializer& KCXMLSerializer::level_up() {
    if (m_Levels.size() > m_RecordLevel) m_Levels.pop_back();
    return *this;
}

KCXMLSerializer& KCXMLSerializer::element_content(KCXMLable& object) {
    if (!m_Current) {
        m_Current = m_Levels.back().m_Element;
        return *this;
    }
    level_down();
    const size_t outerLevel = std::exchange(m_RecordLevel, m_Levels.size());
    object.SerializeXML(*this);
    m_Levels.resize(m_RecordLevel - 1, {nullptr});
    m_RecordLevel = outerLevel;
    return *this;
}

KCXMLSerializer& KCXMLSerializer::WriteText(std::string_view text) {
    m_Current->m_Text = text;
    return *this;
}

KCXMLSerializer& KCXMLSerializer::element_content(KC16BytesID& id) {
    if (Writing()) return WriteText(id.Encode());
    if (m_Current && !m_Current->m_Text.empty()) id.Decode(m_Current->m_Text);
    return *this;
}

KCXMLSerializer& KCXMLSerializer::element_content(KCFourCC& code) {
    if (Writing()) return WriteText(ValueText::CodeText(code).view());
    if (!m_Current || m_Current->m_Text.empty()) return *this;
    const std::string& text = m_Current->m_Text;
    const bool isQuoted = text.front() == '\'';
    const bool isClosed = isQuoted && text.size() == 6 && text.back() == '\'';
    code = KCFourCC(text.substr(isQuoted, isClosed ? 4 : text.npos).c_str());
    return *this;
}

KCXMLSerializer& KCXMLSerializer::element_content(std::string& text) {
    if (Writing()) return WriteText(text);
    if (m_Current) text = m_Current->m_Text;
    return *this;
}

KCXMLSerializer& KCXMLSerializer::element_content(KCFixedStringBase& text) {
    if (Writing()) return WriteText(text.view());
    if (m_Current) text = m_Current->m_Text.c_str();
    return *this;
}

KCXMLSerializer& KCXMLSerializer::element_content(bool& value) {
    if (Writing()) return WriteText(value ? "true" : "false");
    if (m_Current) ReadFromXML_Bool(m_Current, value);
    return *this;
}

template <class T> KCXMLSerializer& KCXMLSerializer::NumberContent(T& value) {
    using Written = std::conditional_t<std::is_same_v<T, float>, double, T>;
    if (Writing()) return WriteText(ValueText::NumberText(Written{value}).view());
    if (!m_Current) return *this;
    const char* text = m_Current->m_Text.c_str();
    if constexpr (std::is_floating_point_v<T>)
        value = static_cast<T>(KUStod(text));
    else if constexpr (std::is_unsigned_v<T>)
        KUAtou(text, value);
    else
        KUAtoi(text, value);
    return *this;
}

KCXMLSerializer& KCXMLSerializer::element_content(unsigned short& value) { return NumberContent(value); }
KCXMLSerializer& KCXMLSerializer::element_content(unsigned int& value) { return NumberContent(value); }
KCXMLSerializer& KCXMLSerializer::element_content(uint64_t& value) { return NumberContent(value); }
KCXMLSerializer& KCXMLSerializer::element_content(short& value) { return NumberContent(value); }
KCXMLSerializer& KCXMLSerializer::element_content(int& value) { return NumberContent(value); }
KCXMLSerializer& KCXMLSerializer::element_content(int64_t& value) { return NumberContent(value); }
KCXMLSerializer& KCXMLSerializer::element_content(float& value) { return NumberContent(value); }
KCXMLSerializer& KCXMLSerializer::element_content(double& value) { return NumberContent(value); }

KCXMLSerializerReader::KCXMLSerializerReader(CXMLElement* root) : KCXMLSerializer(root, true) {}

KCXMLSerializer& KCXMLSerializerReader::element_name(const char* name, size_t index) {
    m_Current = nullptr;
    KSLevel& level = m_Levels.back();
    if (!level.m_Element) return *this;
    const std::vector<CXMLElement*>& children = level.m_Element->m_SubElements;
    const KCFixedString<63> wanted(name);
    size_t child = 0, sameName = 0;
    if (level.m_Found < children.size() && level.m_FoundIndex < index &&
        children[level.m_Found]->m_Name == wanted) {
        child = level.m_Found + 1;
        sameName = level.m_FoundIndex + 1;
    }
    for (; child < children.size(); ++child) {
        if (children[child]->m_Name != wanted || sameName++ != index) continue;
        level.m_Found = child;
        level.m_FoundIndex = index;
        m_Current = children[child];
        break;
    }
    return *this;
}

void KCXMLSerializerReader::filter_by_attrib(const char* attrib, const char* value) {
    KCFixedString<255> text;
    if (m_Current && m_Current->GetAttrib(attrib, text) && !(value && text == value)) m_Current = nullptr;
}

void KCXMLSerializerReader::element_end() { m_Current = nullptr; }

KCXMLSerializer& KCXMLSerializerReader::element_name_and_bool_if_exist(const char* name, bool& flag,
                                                                       bool value) {
    element_name(name, 0);
    if (m_Current) flag = value;
    return *this;
}

KCXMLSerializer& KCXMLSerializerReader::element_content_enum(int& value, const KTEnumNames& names) {
    if (m_Current && !m_Current->m_Text.empty()) ReadEnum(m_Current->m_Text.c_str(), value, names);
    return *this;
}

KCXMLSerializer& KCXMLSerializerReader::attrib_content(const char* name, KTIntConvertorBase* value, int) {
    return attrib_content(name, value);
}

KCXMLSerializer& KCXMLSerializerReader::attrib_content(const char* name, KTIntConvertorBase* value) {
    int number;
    if (m_Current && m_Current->GetAttrib(name, number)) value->SetInt(number);
    return *this;
}

KCXMLSerializer& KCXMLSerializerReader::attrib_content(const char* name, KCFixedStringBase& text) {
    if (m_Current && m_Current->AttribExists(name)) m_Current->GetAttrib(name, text);
    return *this;
}

KCXMLSerializer& KCXMLSerializerReader::attrib_content_enum(const char* name, int& value,
                                                            const KTEnumNames& names) {
    KCFixedString<63> text;
    if (m_Current && m_Current->GetAttrib(name, text)) ReadEnum(text, value, names);
    return *this;
}

bool KCXMLSerializerReader::can_do_element_content_from_pointer(void*) { return m_Current; }

bool KCXMLSerializerReader::need_to_allocate(void* object) { return !object; }

size_t KCXMLSerializerReader::get_num_array_elements(const char* name, size_t) {
    const CXMLElement* parent = m_Levels.back().m_Element;
    if (!parent) return 0;
    const KCFixedString<63> wanted(name);
    return static_cast<size_t>(std::ranges::count_if(
        parent->m_SubElements, [&](const CXMLElement* child) { return child->m_Name == wanted; }));
}

KCXMLSerializerWriter::KCXMLSerializerWriter(CXMLElement* root) : KCXMLSerializer(root, false) {}

KCXMLSerializer& KCXMLSerializerWriter::element_name(const char* name, size_t) {
    m_Current = m_Levels.back().m_Element->Add(name);
    return *this;
}

void KCXMLSerializerWriter::filter_by_attrib(const char* attrib, const char* value) {
    if (value) m_Current->SetAttrib(attrib, value);
}

void KCXMLSerializerWriter::element_end() { m_Current = m_Levels.back().m_Element; }

KCXMLSerializer& KCXMLSerializerWriter::element_name_and_bool_if_exist(const char* name, bool& flag,
                                                                       bool value) {
    if (flag == value) element_name(name, 0);
    return *this;
}

KCXMLSerializer& KCXMLSerializerWriter::element_content_enum(int& value, const KTEnumNames& names) {
    if (const char* name = EnumName(value, names)) element_content(name);
    return *this;
}

KCXMLSerializer& KCXMLSerializerWriter::attrib_content(const char* name, KTIntConvertorBase* value,
                                                       int defaultValue) {
    if (value->GetInt() != defaultValue) attrib_content(name, value);
    return *this;
}

KCXMLSerializer& KCXMLSerializerWriter::attrib_content(const char* name, KTIntConvertorBase* value) {
    m_Current->SetAttrib(name, value->GetInt());
    return *this;
}

KCXMLSerializer& KCXMLSerializerWriter::attrib_content(const char* name, KCFixedStringBase& text) {
    if (!text.empty()) m_Current->SetAttrib(name, text.c_str());
    return *this;
}

KCXMLSerializer& KCXMLSerializerWriter::attrib_content_enum(const char* name, int& value,
                                                            const KTEnumNames& names) {
    KCFixedString<63> text(EnumName(value, names));
    return attrib_content(name, text);
}

bool KCXMLSerializerWriter::can_do_element_content_from_pointer(void* object) { return object; }

bool KCXMLSerializerWriter::need_to_allocate(void*) { return false; }

size_t KCXMLSerializerWriter::get_num_array_elements(const char*, size_t count) { return count; }

KCXMLSerializer& SerializeXML(KCXMLSerializer& serializer, FM::KCStPath& path) {
    KCFixedString<1023> text = path.GetNativePathString();
    serializer.element_content(text);
    if (serializer.Reading()) path = FM::KCStPath(text.c_str(), true);
    return serializer;
}

KCXMLSerializer& SerializeXML(KCXMLSerializer& serializer, KCRGBAColor& color) {
    for (const ValueText::KSColorChannel& channel : ValueText::ColorChannels) {
        KTIntConvertor value(color.*channel.m_Value);
        serializer.attrib_content(channel.m_Attribute, &value);
    }
    return serializer;
}

} // namespace kvKelvoV13_1_0_186::XML

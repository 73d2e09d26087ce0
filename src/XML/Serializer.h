#pragma once

#include "XML/Element.h"
#include "XML/XMLable.h"

#include <map>

namespace kvKelvoV13_1_0_186 {

class KC16BytesID;
class KCFourCC;
struct KCRGBAColor;
namespace FM {
class KCStPath;
}

namespace XML {

/// Hands an integer of any width to a serializer, which knows `int`. Made right before the call.
class KELVO_API KTIntConvertorBase {
public:
    virtual ~KTIntConvertorBase() = default;
    virtual void SetInt(int value) = 0;
    virtual int GetInt() = 0;
};

template <class T> class KTIntConvertor : public KTIntConvertorBase {
public:
    explicit KTIntConvertor(T& variable) : m_Value(static_cast<int>(variable)), m_Variable(variable) {}
    void SetInt(int value) override { m_Variable = static_cast<T>(value); }
    int GetInt() override { return m_Value; }

private:
    int m_Value;
    T& m_Variable;
};

/// What a record calls to describe itself. A reader fills the fields from the tree and leaves those that it
/// has nothing for; a writer builds the tree from the fields. All act on the current element: the record's
/// own at first, then the one that `element_name` chose.
class KELVO_API KCXMLSerializerBase {
public:
    /// The name of each value.
    using KTEnumNames = std::map<KCFixedString<63>, int>;

    virtual ~KCXMLSerializerBase() = default;

    bool Reading() const { return m_Reading; }
    bool Writing() const { return !m_Reading; }

    /// Goes to the child of that name at the current level, of several to the index-th; a writer makes a new
    /// one.
    virtual KCXMLSerializer& element_name(const char* name, size_t index) = 0;
    /// A reader passes over an element whose attribute has another value; a writer sets the attribute.
    virtual void filter_by_attrib(const char* attrib, const char* value) = 0;
    virtual void element_end() = 0;
    /// What follows is about the children of the current element, until `level_up`.
    virtual KCXMLSerializer& level_down() = 0;
    virtual KCXMLSerializer& level_up() = 0;

    virtual KCXMLSerializer& element_content(KCXMLable& object) = 0;
    virtual KCXMLSerializer& element_content(KC16BytesID& id) = 0;
    virtual KCXMLSerializer& element_content(KCFourCC& code) = 0;
    virtual KCXMLSerializer& element_content(std::string& text) = 0;
    virtual KCXMLSerializer& element_content(KCFixedStringBase& text) = 0;
    virtual KCXMLSerializer& element_content(bool& value) = 0;
    virtual KCXMLSerializer& element_content(unsigned short& value) = 0;
    virtual KCXMLSerializer& element_content(unsigned int& value) = 0;
    virtual KCXMLSerializer& element_content(uint64_t& value) = 0;
    virtual KCXMLSerializer& element_content(short& value) = 0;
    virtual KCXMLSerializer& element_content(int& value) = 0;
    virtual KCXMLSerializer& element_content(int64_t& value) = 0;
    virtual KCXMLSerializer& element_content(float& value) = 0;
    virtual KCXMLSerializer& element_content(double& value) = 0;

    /// An empty element says that the flag has this value.
    virtual KCXMLSerializer& element_name_and_bool_if_exist(const char* name, bool& flag, bool value) = 0;
    /// A value without a name isn't written.
    virtual KCXMLSerializer& element_content_enum(int& value, const KTEnumNames& names) = 0;
    /// The default isn't written.
    virtual KCXMLSerializer& attrib_content(const char* name, KTIntConvertorBase* value,
                                            int defaultValue) = 0;
    virtual KCXMLSerializer& attrib_content(const char* name, KTIntConvertorBase* value) = 0;
    /// An empty text isn't written.
    virtual KCXMLSerializer& attrib_content(const char* name, KCFixedStringBase& text) = 0;
    virtual KCXMLSerializer& attrib_content_enum(const char* name, int& value, const KTEnumNames& names) = 0;

    /// For records that hold an object through a pointer: whether there is something to read or write.
    virtual bool can_do_element_content_from_pointer(void* object) = 0;
    virtual bool need_to_allocate(void* object) = 0;
    /// Readers count the children of that name at the current level; writers return the count given.
    virtual size_t get_num_array_elements(const char* name, size_t count) = 0;

protected:
    explicit KCXMLSerializerBase(bool reading) : m_Reading(reading) {}

private:
    bool m_Reading;
};

/// What readers and writers share: the levels of the tree, and the values in it. Owns none of it.
class KELVO_API KCXMLSerializer : public KCXMLSerializerBase {
public:
    /// Null when the last element that was asked for doesn't exist.
    CXMLElement* CurrentElement() const { return m_Current; }

    KCXMLSerializer& level_down() override;
    /// Never leaves the level at which the record began.
    KCXMLSerializer& level_up() override;

    KCXMLSerializer& element_content(KCXMLable& object) override;
    KCXMLSerializer& element_content(KC16BytesID& id) override;
    KCXMLSerializer& element_content(KCFourCC& code) override;
    KCXMLSerializer& element_content(std::string& text) override;
    KCXMLSerializer& element_content(KCFixedStringBase& text) override;
    KCXMLSerializer& element_content(bool& value) override;
    KCXMLSerializer& element_content(unsigned short& value) override;
    KCXMLSerializer& element_content(unsigned int& value) override;
    KCXMLSerializer& element_content(uint64_t& value) override;
    KCXMLSerializer& element_content(short& value) override;
    KCXMLSerializer& element_content(int& value) override;
    KCXMLSerializer& element_content(int64_t& value) override;
    KCXMLSerializer& element_content(float& value) override;
    KCXMLSerializer& element_content(double& value) override;

protected:
    /// An element whose children are being read or written. Remembers the child found last, so that a list
    /// is read in one pass.
    struct KSLevel {
        CXMLElement* m_Element;
        size_t m_Found = ~size_t{0};
        size_t m_FoundIndex = 0;
    };

    KCXMLSerializer(CXMLElement* root, bool reading);
    KCXMLSerializer& WriteText(std::string_view text);

    CXMLElement* m_Current;
    std::vector<KSLevel> m_Levels;

private:
    template <class T> KCXMLSerializer& NumberContent(T& value);

    size_t m_RecordLevel = 1; // the number of levels when the record began
};

/// Fills one record from its element, which stays alive and unchanged meanwhile.
class KELVO_API KCXMLSerializerReader : public KCXMLSerializer {
public:
    explicit KCXMLSerializerReader(CXMLElement* root);

    KCXMLSerializer& element_name(const char* name, size_t index) override;
    void filter_by_attrib(const char* attrib, const char* value) override;
    void element_end() override;

    KCXMLSerializer& element_name_and_bool_if_exist(const char* name, bool& flag, bool value) override;
    KCXMLSerializer& element_content_enum(int& value, const KTEnumNames& names) override;
    KCXMLSerializer& attrib_content(const char* name, KTIntConvertorBase* value, int defaultValue) override;
    KCXMLSerializer& attrib_content(const char* name, KTIntConvertorBase* value) override;
    KCXMLSerializer& attrib_content(const char* name, KCFixedStringBase& text) override;
    KCXMLSerializer& attrib_content_enum(const char* name, int& value, const KTEnumNames& names) override;

    bool can_do_element_content_from_pointer(void* object) override;
    bool need_to_allocate(void* object) override;
    size_t get_num_array_elements(const char* name, size_t count) override;
};

/// Adds one record to its element.
class KELVO_API KCXMLSerializerWriter : public KCXMLSerializer {
public:
    explicit KCXMLSerializerWriter(CXMLElement* root);

    KCXMLSerializer& element_name(const char* name, size_t index) override;
    void filter_by_attrib(const char* attrib, const char* value) override;
    void element_end() override;

    using KCXMLSerializer::element_content;
    KCXMLSerializer& element_content(const char* text) { return WriteText(text); }

    KCXMLSerializer& element_name_and_bool_if_exist(const char* name, bool& flag, bool value) override;
    KCXMLSerializer& element_content_enum(int& value, const KTEnumNames& names) override;
    KCXMLSerializer& attrib_content(const char* name, KTIntConvertorBase* value, int defaultValue) override;
    KCXMLSerializer& attrib_content(const char* name, KTIntConvertorBase* value) override;
    KCXMLSerializer& attrib_content(const char* name, KCFixedStringBase& text) override;
    KCXMLSerializer& attrib_content_enum(const char* name, int& value, const KTEnumNames& names) override;

    bool can_do_element_content_from_pointer(void* object) override;
    bool need_to_allocate(void* object) override;
    size_t get_num_array_elements(const char* name, size_t count) override;
};

/// A vector of records as repeated elements of one name. Reading appends.
template <class Container> class KCStlContainerXMLSerializer : public KCXMLable {
public:
    KCStlContainerXMLSerializer(const char* itemName, Container& items)
        : m_ItemName(itemName), m_Items(items) {}

    using KCXMLable::SerializeXML;
    void SerializeXML(KCXMLSerializer& serializer) override {
        const size_t count = serializer.get_num_array_elements(m_ItemName.c_str(), m_Items.size());
        for (size_t i = 0; i < count; ++i) {
            serializer.element_name(m_ItemName.c_str(), i);
            if (serializer.Writing()) {
                serializer.element_content(m_Items[i]);
                continue;
            }
            typename Container::value_type item;
            serializer.element_content(item);
            m_Items.push_back(std::move(item));
        }
    }

private:
    KCFixedString<63> m_ItemName;
    Container& m_Items;
};

/// The first items of an array, as repeated elements of one name. Reading replaces them and their count.
template <class T> class KCFixedArrayXMLSerializer : public KCXMLable {
public:
    KCFixedArrayXMLSerializer(const char* itemName, T* items, size_t capacity, size_t& count)
        : m_ItemName(itemName), m_Capacity(capacity), m_Count(count), m_Items(items) {}

    using KCXMLable::SerializeXML;
    void SerializeXML(KCXMLSerializer& serializer) override {
        if (!serializer.can_do_element_content_from_pointer(m_Items)) return;
        m_Count = std::min(serializer.get_num_array_elements(m_ItemName.c_str(), m_Count), m_Capacity);
        for (size_t i = 0; i < m_Count; ++i)
            serializer.element_name(m_ItemName.c_str(), i).element_content(m_Items[i]);
    }

private:
    KCFixedString<63> m_ItemName;
    size_t m_Capacity;
    size_t& m_Count;
    T* m_Items;
};

/// The path as the text of the current element.
KELVO_API KCXMLSerializer& SerializeXML(KCXMLSerializer& serializer, FM::KCStPath& path);
/// Four attributes of the current element.
KELVO_API KCXMLSerializer& SerializeXML(KCXMLSerializer& serializer, KCRGBAColor& color);

} // namespace XML
} // namespace kvKelvoV13_1_0_186

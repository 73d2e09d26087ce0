#pragma once

// The named values of an instance that hosts, tools and commands read and write as texts or bytes.

#include "Core/FixedString.h"

#include <cstring>
#include <map>
#include <memory>
#include <regex>

class cALGORITHM;

namespace kvKelvoV13_1_0_186 {

/// A value behind a key. An item may stand behind several keys, so each operation hears by which it was
/// reached.
class KELVO_API KCExportItemBase {
public:
    virtual ~KCExportItemBase();
    /// Appends.
    virtual void get_value_str(const char* key, KCFixedStringBase& out) = 0;
    /// A text, or bytes followed by a zero.
    virtual void set_value(const char* /*key*/, const void* /*data*/) {}
    virtual KCFixedString<63> get_type_name(const char* key) = 0;
    /// As many bytes as `get_value_size` says.
    virtual void get_value_binary(const char* key, void* out, size_t size) = 0;
    virtual size_t get_value_size(const char* key) = 0;
};

/// A text that lives elsewhere; it can't be written. As bytes, it is filled up with zeros.
template <class Text> class KCExportItem : public KCExportItemBase {
public:
    explicit KCExportItem(const Text* text) : m_Text(text) {}

    void get_value_str(const char*, KCFixedStringBase& out) override { out << *m_Text; }
    KCFixedString<63> get_type_name(const char*) override {
        KCFixedString<63> name("class KCFixedString<");
        name << m_Text->capacity() << '>';
        return name;
    }
    void get_value_binary(const char*, void* out, size_t size) override {
        std::memset(out, 0, size);
        std::memcpy(out, m_Text->data(), std::min<size_t>(size, m_Text->size()));
    }
    size_t get_value_size(const char*) override { return sizeof(Text); }

private:
    const Text* m_Text;
};

/// A text as it was when the item was made.
template <class Text> class KCExportItemConst : public KCExportItem<Text> {
public:
    explicit KCExportItemConst(const Text& text) : KCExportItem<Text>(&m_Own), m_Own(text) {}

private:
    const Text m_Own;
};

/// Calls a getter of the instance.
class KELVO_API KCExportItem_call_alg_get_func_with_const_char : public KCExportItemBase {
public:
    using KTGetter = const char* (cALGORITHM::*)(const char* key) const;
    KCExportItem_call_alg_get_func_with_const_char(const cALGORITHM& alg, KTGetter getter)
        : m_Alg(alg), m_Getter(getter) {}

    void get_value_str(const char* key, KCFixedStringBase& out) override { out << Get(key); }
    KCFixedString<63> get_type_name(const char*) override { return "const char*"; }
    void get_value_binary(const char* key, void* out, size_t size) override;
    size_t get_value_size(const char* key) override { return std::strlen(Get(key)); }

private:
    const char* Get(const char* key) const;

    const cALGORITHM& m_Alg;
    const KTGetter m_Getter;
};

/// Calls a setter of the instance; there is nothing to read.
class KELVO_API KCExportItem_call_alg_set_func_with_const_char : public KCExportItemBase {
public:
    using KTSetter = int (cALGORITHM::*)(const char* key, const char* value);
    KCExportItem_call_alg_set_func_with_const_char(cALGORITHM& alg, KTSetter setter)
        : m_Alg(alg), m_Setter(setter) {}

    void get_value_str(const char*, KCFixedStringBase&) override {}
    void set_value(const char* key, const void* data) override;
    KCFixedString<63> get_type_name(const char*) override { return "const char *"; }
    void get_value_binary(const char*, void*, size_t) override {}
    size_t get_value_size(const char* key) override { return std::strlen(key); }

private:
    cALGORITHM& m_Alg;
    const KTSetter m_Setter;
};

/// Answers every key that its expression matches as a whole.
class KELVO_API KCExportItemPattern : public KCExportItemBase {
public:
    explicit KCExportItemPattern(const char* expression) : m_Expression(expression) {}

    /// An example key.
    virtual void get_example(KCFixedStringBase&) {}
    bool IsMatching(const char* key) const;

protected:
    /// The groups of the match; false: the key is another one.
    bool Match(const char* key, std::cmatch& groups) const;

private:
    const std::regex m_Expression;
};

/// The state that an automation control would have for a real-world value: the key names both.
class KELVO_API KCExportItem_ControlRealWorldToState : public KCExportItemPattern {
public:
    explicit KCExportItem_ControlRealWorldToState(cALGORITHM& alg);

    void get_value_str(const char* key, KCFixedStringBase& out) override;
    KCFixedString<63> get_type_name(const char*) override { return "double"; }
    /// -1: there is no such control.
    void get_value_binary(const char* key, void* out, size_t size) override;
    size_t get_value_size(const char*) override { return sizeof(double); }
    void get_example(KCFixedStringBase& out) override { out = "GUI:control:realworld:to:state::17:3.97"; }

private:
    cALGORITHM& m_Alg;
};

/// Finds the item for a key: the exact one, else the first pattern that matches, else the generic item.
///
/// Takes no lock: items come and go before others ask. Keys are cut at 63 characters.
class KELVO_API KCExportItemsContainer {
public:
    KCExportItemsContainer();
    /// Copies share their items.
    KCExportItemsContainer(const KCExportItemsContainer& other);
    KCExportItemsContainer& operator=(const KCExportItemsContainer& other);

    // All of these take the items over. One that was there under the same name goes.
    /// `writeItem` may be null.
    void add_item(const char* key, KCExportItemBase* readItem, KCExportItemBase* writeItem);
    void add_generic_item(KCExportItemBase* readItem, KCExportItemBase* writeItem);
    void add_item_pattern(const char* name, KCExportItemPattern* item);
    void remove_item(const char* key);
    void remove_item_pattern(const char* name);

    /// Null when nothing answers; patterns are for reading only.
    KCExportItemBase* get_item(const char* key) const;
    KCExportItemBase* get_set_item(const char* key) const;
    /// Whether there is exactly this key, or a pattern of this name.
    bool is_item_supported(const char* key) const;

    // eValueNotFound: nothing answers. eValueWrongSize: only `get_value_info` tells the size.
    int get_value_str(const char* key, KCFixedStringBase& out) const;
    int get_value_binary(const char* key, void* out, size_t size) const;
    int get_value_info(const char* key, KCFixedStringBase& typeName, size_t& size) const;
    int set_value_str(const char* key, const char* value) const;
    int set_value_binary(const char* key, const void* data, size_t size) const;

    /// All keys, and an example for each pattern, a line each.
    void ListKeys(KCFixedStringBase& out) const;

private:
    template <class Item> using KTItems = std::map<KCFixedString<63>, std::shared_ptr<Item>>;

    /// The items that list this container's own keys.
    void AddKeyLists();

    KTItems<KCExportItemBase> m_ReadItems, m_WriteItems;
    KTItems<KCExportItemPattern> m_Patterns;
};

/// The list of all keys.
class KELVO_API KCExportItem_keys : public KCExportItemConst<KCFixedString<511>> {
public:
    explicit KCExportItem_keys(const KCExportItemsContainer& container)
        : KCExportItemConst(KCFixedString<511>()), m_Container(container) {}
    void get_value_str(const char*, KCFixedStringBase& out) override { m_Container.ListKeys(out); }

private:
    const KCExportItemsContainer& m_Container;
};

} // namespace kvKelvoV13_1_0_186

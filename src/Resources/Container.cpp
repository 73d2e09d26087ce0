/*
 * Settles whether a path or a loaded module is a bundle or a module file, and keeps the loaded
 * resources of an open container in a multiset sorted by key. A request looks for a loaded record
 * first; otherwise the bytes come from an unwritten change or from LoadResource, and the record's
 * converter makes the object. Records are counted by retains, and a derived record holds one on
 * its base. Additions, changes and deletions are only marked in m_State until WriteResource or
 * WriteResContainer stores them. Nothing here takes the lock: the caller must hold it.
 */
#include "Resources/Container.h"

#include "Core/Logger.h"
#include "Platform/modules.h"
#include "Resources/ResConvert.h"
#include "XML/Element.h"

#include <algorithm>
#include <array>
#include <typeinfo>
#include <utility>

namespace kvKelvoV13_1_0_186 {

KCResContainerInfo::KCResContainerInfo(const FM::KCStPath& path, unsigned int flags, int permission)
    : KUValidatable(eRMInvalidResContainer), m_Path(path), m_Flags(flags), m_Permission(permission) {
    // The bundle test comes first, so a path that passes it isn't judged by its extension.
    if (FM::IsBundlePath(path))
        OpenBundle(path);
    else if (IsNativeModuleFile(path))
        OpenModuleFile(path);
    else
        SetError(eRMInvalidNativeResContainer);
}

// Without kOpenModule the search goes from the module's own file to the bundle around it, and a
// failed search becomes the container's error. m_Permission stays 0 here.
KCResContainerInfo::KCResContainerInfo(KTNativeDLLRefType* module, unsigned int flags)
    : KUValidatable(eRMInvalidResContainer), m_Path(platform::module_path(module).c_str()), m_Flags(flags),
      m_Module(module) {
    FM::KCStPath bundle;
    if (!m_Path.IsValid())
        SetError(m_Path.GetError());
    else if (flags & kOpenModule)
        OpenModuleFile(m_Path);
    else if (const int error = FM::GetPathToBundleGivenMainExecutable(m_Path, bundle))
        SetError(error);
    else
        OpenBundle(bundle);
}

bool KCResContainerInfo::IsNativeModuleFile(const FM::KCStPath& path) {
    constexpr std::array extensions = {"dll", "exe", "vst3", "dpm", "aaxplugin"};
    const KCFixedString<255> extension = path.GetExtension();
    // The extension is compared without regard to case, and the file itself is looked at only when
    // one matches.
    return std::ranges::any_of(extensions,
                               [&](const char* e) { return extension.case_insensitive_compare(e) == 0; }) &&
           path.IsFile(false);
}

void KCResContainerInfo::OpenModuleFile(const FM::KCStPath& file) {
    m_ResourcesPath = file;
    m_Kind = eModuleContainer;
    SetError(eNoErr);
}

void KCResContainerInfo::OpenBundle(const FM::KCStPath& bundle) {
    m_BundlePath = bundle;
    // With the flag, a bundle is only the way to its module: the container becomes a module
    // container for the bundle's base name plus ".dll", while m_BundlePath still tells where it
    // came from.
    if (m_Flags & kOpenModule) {
        FM::KCStPath module;
        FM::GetPathToBundleDLLFolder(bundle, module);
        module.Append(KCFixedString<255>(bundle.GetBase(), ".dll").c_str());
        return OpenModuleFile(module);
    }
    SetError(FM::GetPathToBundleResourcesFolder(bundle, m_ResourcesPath));
    m_Kind = eBundleContainer;
}

KTResourceType::~KTResourceType() {
    // ReleaseObject leaves a null pointer, so a record that was released before it is erased
    // doesn't release its object twice.
    if (m_Data.m_Ptr) ReleaseObject();
}

static RM::KCResConvertObj& ConverterOf(const KCResKey& key) {
    return key.m_Converter ? *key.m_Converter : *RM::GetDefaultConverter();
}

RM::KCResConvertObj& KTResourceType::Converter() const { return ConverterOf(m_Key); }

int KTResourceType::ReleaseObject() {
    // A borrowed object belongs to the base record. The pointer is cleared first so that the
    // converter doesn't get it to release.
    if (std::exchange(m_IsBaseObject, false)) m_Data.m_Ptr = nullptr;
    const int result = Converter().ReleaseObject(m_Data);
    m_Data.m_Ptr = nullptr;
    // Only after the converter is done: the object may lie in this copy.
    m_Copy.DisposePtr();
    return result;
}

void KTResourceType::RetireObject() {
    // The old object moves into a record with the same key, so its destructor releases it with the
    // same converter when this record goes. The borrowed mark moves along, and the caller has to
    // set a new object afterwards.
    auto retired = std::make_unique<KTResourceType>(m_Key, m_Container);
    retired->m_Data = std::move(m_Data);
    retired->m_Copy = std::move(m_Copy);
    retired->m_IsBaseObject = std::exchange(m_IsBaseObject, false);
    m_Retired.push_back(std::move(retired));
}

void KTResourceType::SetObject(const void* data, uint64_t size) {
    m_Data.m_Ptr = const_cast<void*>(data);
    m_Data.m_Size = size;
}

int KTResourceType::MakeBytes() {
    void* const object = m_Data.m_Ptr;
    const uint64_t size = m_Data.m_Size;
    const KCFixedString<31> typeName = m_Data.m_ObjectTypeName;
    const int result = Converter().ObjectToData(m_Data);
    // The converter has put another object in place. That one is released, and the pointer, size
    // and type name from before come back, so whoever holds the object notices nothing.
    if (m_Data.m_Ptr != object) {
        Converter().ReleaseObject(m_Data);
        SetObject(object, size);
        m_Data.m_ObjectTypeName = typeName;
    }
    return result;
}

void KTResourceType::ReadOwnBytes() {
    // Only the default converter qualifies, and only when there are as many bytes as the object is
    // long: an object of 12 bytes needs 12 bytes in m_Bytes. Otherwise the object stays where it
    // is.
    if (&Converter() != RM::GetDefaultConverter().get() || m_Data.m_Bytes.GetPtrSize() != m_Data.m_Size)
        return;
    Converter().DataToObject(m_Data);
    m_Copy.DisposePtr();
}

namespace {

uint64_t NextOpeningNumber() {
    static std::atomic<uint64_t> last = 0;
    // One count for all containers, starting at 1; being atomic, it needs no container's lock.
    return ++last;
}

/// "PNG_:1000:size"
KCFixedString<63> AttributeKey(const KCResKey& key, const char* name) {
    KCFixedString<127> text = key.str(':');
    text << ':' << name;
    return KCFixedString<63>(text);
}

/// For whoever wonders why a plug-in doesn't start. Who asks for a resource knows whether it may be missing.
void LogUnreadable(KCResContainer_Base& container, const KCResKey& key, int error) {
    // The log level is tested first, which spares the lookup when nothing would be logged. A
    // resource that doesn't exist is left to the caller.
    if (!IsLogEnabled(eLogError) || !container.DoesResourceExist(key)) return;
    KELVO_LOG(eLogError, "KCResContainer_Base",
              key.str(':') << " can't be read: " << KTErrName(error) << " (" << error << ')');
}

/// An XML text that ends early is there as far as it goes.
int ErrorInside(const KTResourceType& record) {
    // The object is an untyped pointer, so the converter's class has to tell that it is an XML
    // element before the cast.
    const bool isXML = dynamic_cast<const KCResConvertCXMLElement*>(&record.Converter());
    return isXML && record.m_Data.m_Ptr ? static_cast<XML::CXMLElement*>(record.m_Data.m_Ptr)->GetError()
                                        : eNoErr;
}

} // namespace

KCResContainer_Base::KCResContainer_Base(const KCResContainerInfo& info)
    : KCResContainerInfo(info), m_OpeningNumber(NextOpeningNumber()) {}

KCResContainer_Base::~KCResContainer_Base() = default;

bool KCResContainer_Base::IsInside(const KCResKey&) const { return true; }
int KCResContainer_Base::GetRawResSize(const KCResKey&, uint64_t&) { return eNotImplemented; }
const FM::KCStPath& KCResContainer_Base::GetResourcesFolderPath() { return m_ResourcesPath; }
void KCResContainer_Base::OnReopen() {}
void KCResContainer_Base::OnCloseStillRetained() {}
bool KCResContainer_Base::IsModule() { return true; }
int KCResContainer_Base::GetRawResourceData(const KCResKey&, Utils::KCStMemObj&) { return eNotImplemented; }
// A container that stores new and changed resources alike only has to supply WriteChangedResource.
int KCResContainer_Base::WriteNewResource(KTResourceType* record) { return WriteChangedResource(record); }
int KCResContainer_Base::BeginWrite() { return eNoErr; }
int KCResContainer_Base::EndWrite() { return eNoErr; }
int KCResContainer_Base::FinishWrite() { return eNoErr; }

void KCResContainer_Base::ForgetModulesThatHaveGone() {
    std::erase_if(m_Modules, [](const KSAttachedModule& known) {
        // An entry stays only while its handle still leads to the file noted when it was attached.
        return platform::module_path(known.m_Module) != known.m_File;
    });
}

void KCResContainer_Base::AttachModule(KTNativeDLLRefType* module) {
    ForgetModulesThatHaveGone();
    // A module attached again moves to the end, where GetHMODULE takes its answer from.
    std::erase_if(m_Modules, [=](const KSAttachedModule& known) { return known.m_Module == module; });
    m_Modules.push_back({module, platform::module_path(module)});
}

int KCResContainer_Base::GetHMODULE(KTNativeDLLRefType*& module) {
    ForgetModulesThatHaveGone();
    if (m_Modules.empty()) return eRMInvalidNativeResContainer;
    module = m_Modules.back().m_Module;
    return eNoErr;
}

/// By code and class: a converter that filters may have the code of the plain one.
KTResourceType* KCResContainer_Base::Find(const KCResKey& key) const {
    const RM::KCResConvertObj& converter = ConverterOf(key);
    for (auto record = m_Records.lower_bound(key); record != m_Records.end(); ++record) {
        // Records with an equal key stand side by side, so the first greater key ends the search.
        if (key < (*record)->m_Key) break;
        // An outdated record stays for its holders but isn't given out again. A fresh one with the
        // same key and converter can then stand beside it.
        if ((*record)->m_IsOutdated) continue;
        const RM::KCResConvertObj& other = (*record)->Converter();
        if (other.m_Type == converter.m_Type && typeid(other) == typeid(converter)) return record->get();
    }
    return nullptr;
}

KCResContainer_Base::Records::iterator KCResContainer_Base::Find(const KTResourceType* record) const {
    // The record is read here, so it must still exist. One that was moved to m_Removed does, but
    // isn't found in m_Records, and calls with such a handle end in an error.
    if (!record || record->m_Container != this) return m_Records.end();
    const auto [first, last] = m_Records.equal_range(record->m_Key);
    const auto found = std::find_if(first, last, [=](const auto& held) { return held.get() == record; });
    return found != last ? found : m_Records.end();
}

KTResourceType* KCResContainer_Base::Insert(std::unique_ptr<KTResourceType> record) {
    // This first retain belongs to whoever gets the record.
    record->m_RetainCount = 1;
    return m_Records.insert(std::move(record))->get();
}

int KCResContainer_Base::GetAResource(const KCResKey& key, KTResourceType*& out) {
    if (KTResourceType* loaded = Find(key)) {
        ++loaded->m_RetainCount;
        out = loaded;
        return eNoErr;
    }
    auto record = std::make_unique<KTResourceType>(key, this);
    int error = ReadBytes(*record);
    if (!error) error = record->Converter().DataToObject(record->m_Data);
    // A damaged XML text is logged, but only a failed read or conversion ends the request: the
    // part that could be read is still given out. On failure, out isn't touched.
    if (const int reason = error ? error : ErrorInside(*record)) LogUnreadable(*this, key, reason);
    if (error) return error;
    out = Insert(std::move(record));
    return eNoErr;
}

/// As the resource is now, also when the change isn't written yet.
int KCResContainer_Base::ReadBytes(KTResourceType& record) {
    const auto [first, last] = m_Records.equal_range(record.m_Key);
    // A change made through one converter must show up for another one before it is written. The
    // changed object is turned into bytes, and the new record gets a copy of them; LoadResource
    // would still deliver the stored state.
    const auto changed =
        std::find_if(first, last, [](const auto& held) { return held->m_State & eResChanged; });
    if (changed == last) return LoadResource(&record);
    if (const int error = (*changed)->MakeBytes()) return error;
    const Utils::KCStMemObj& bytes = (*changed)->m_Data.m_Bytes;
    return record.m_Data.m_Bytes.Assign(static_cast<const char*>(bytes.GetPtr()), bytes.GetPtrSize());
}

int KCResContainer_Base::GetResourceAndData(const KCResKey& key, KTResourceType*& out, void*& data,
                                            uint64_t& size) {
    // A key with a sub ID is derived on first use. Once its record is loaded, GetAResource finds
    // it and just adds a retain.
    const bool isDerived = !key.m_SubID.empty() && !Find(key);
    if (const int error = isDerived ? Derive(key, out) : GetAResource(key, out)) return error;
    data = out->m_Data.m_Ptr;
    size = out->m_Data.m_Size;
    return eNoErr;
}

int KCResContainer_Base::Derive(const KCResKey& key, KTResourceType*& out) {
    // The base key differs only in its sub ID, so the base is loaded with the same converter.
    KCResKey baseKey(key);
    baseKey.m_SubID.clear();
    KTResourceType* base = nullptr;
    if (const int error = GetAResource(baseKey, base)) return error;

    auto record = std::make_unique<KTResourceType>(key, this);
    // The base's object is the converter's input; ObjectToData may leave it in place or set
    // another one.
    record->SetObject(base->m_Data.m_Ptr, base->m_Data.m_Size);
    const int error = record->Converter().ObjectToData(record->m_Data);
    record->ReadOwnBytes();
    // Compared only after ReadOwnBytes, which can still replace the pointer. If it is the base's,
    // this record must not release it.
    record->m_IsBaseObject = record->m_Data.m_Ptr == base->m_Data.m_Ptr;
    if (error != eNoErr) {
        LogUnreadable(*this, key, error);
        // The record goes before its base, since it may still point to the base's object.
        record.reset();
        ReleaseResource(base);
        return error;
    }
    record->m_State = eResAdded;
    // The retain from GetAResource passes to the record, and ReleaseResource or Remove gives it
    // back.
    record->m_Base = base;
    out = Insert(std::move(record));
    return eNoErr;
}

int KCResContainer_Base::AddResource(const KCResKey& key, const void* data, uint64_t size,
                                     KTResourceType*& out) {
    out = nullptr;
    if (!IsInside(key)) return eRMResNotFound;
    // Loaded records count too, as an added one may not be stored yet.
    if (m_Records.contains(key) || DoesResourceExist(key)) return eRMResExists;
    auto record = std::make_unique<KTResourceType>(key, this);
    // Only the pointer is kept, so the caller's data has to outlive its use here.
    record->SetObject(data, size);
    record->m_State = eResAdded;
    record->Converter().ObjectToData(record->m_Data);
    out = Insert(std::move(record));
    return eNoErr;
}

int KCResContainer_Base::AddOrReplaceResource(const KCResKey& key, const void* data, uint64_t size,
                                              KTResourceType*& out) {
    out = nullptr;
    // A record already loaded with this converter is updated and keeps its retain count, whereas a
    // new record starts with 1.
    if (KTResourceType* loaded = Find(key)) {
        const int error = UpdateResource(loaded, data, size);
        if (error == eNoErr) out = loaded;
        return error;
    }
    if (!m_Records.contains(key) && !DoesResourceExist(key)) return AddResource(key, data, size, out);
    // The resource exists, but isn't loaded with this converter. The new record is marked changed
    // and not added, so it is written over the stored one, and records of other converters become
    // outdated.
    auto record = std::make_unique<KTResourceType>(key, this);
    record->SetObject(data, size);
    out = Insert(std::move(record));
    MarkChanged(*out);
    return eNoErr;
}

int KCResContainer_Base::AddResourceCopyData(const KCResKey& key, const void* data, uint64_t size,
                                             KTResourceType*& out) {
    // Null is accepted for an empty resource, with size 0.
    if (!data && size != 0) return eMemNullPointer;
    Utils::KCStMemObj copy(data, size);
    if (size != 0 && copy.Empty()) return eMemNewFailed;
    if (const int error = AddResource(key, copy.GetPtr(), size, out)) return error;
    // The record's object points into the copy, which would otherwise be freed on return.
    out->m_Copy.TakeOver(copy);
    out->ReadOwnBytes(); // before anybody has the copy's address
    return eNoErr;
}

int KCResContainer_Base::UpdateResource(KTResourceType* record, const void* data, uint64_t size) {
    if (Find(record) == m_Records.end()) return eRMResNotFound;
    // The same pointer means that the object was changed in place: nothing is released, only the
    // size and the state are set.
    if (data != record->m_Data.m_Ptr) {
        TakeObjectFromDerived(record);
        // With a count of 2, somebody else may still use the old object, so it is retired and
        // lives as long as the record. With a count of 1 it is released at once.
        if (record->m_RetainCount > 1)
            record->RetireObject();
        else
            record->ReleaseObject();
    }
    record->SetObject(data, size);
    MarkChanged(*record);
    return eNoErr;
}

/// What others have made of the resource before is outdated. A derived one is changed for itself.
void KCResContainer_Base::MarkChanged(KTResourceType& record) {
    // The added bit stays: 2 | 4 gives 6, and WriteOneResource still treats the record as new.
    record.m_State |= eResChanged;
    record.m_IsOutdated = false;
    if (!record.m_Key.m_SubID.empty()) return;
    for (auto held = m_Records.lower_bound(record.m_Key); held != m_Records.end(); ++held) {
        KTResourceType& other = **held;
        if (other.m_Key.m_ID != record.m_Key.m_ID ||
            other.m_Key.m_Type.case_insensitive_compare(record.m_Key.m_Type) != 0)
            break;
        // A derived record with a change of its own keeps it, and its state, when the base
        // changes.
        const bool hasOwnChange = !other.m_Key.m_SubID.empty() && other.m_State & eResChanged;
        if (&other == &record || hasOwnChange) continue;
        other.m_IsOutdated = true;
        // Without a state it is skipped when writing, so its older content doesn't go over the new
        // one.
        other.m_State = 0;
    }
}

/// Before a base's object goes: whoever was derived without an object of its own is left without one.
void KCResContainer_Base::TakeObjectFromDerived(const KTResourceType* base) {
    for (const auto& record : m_Records)
        if (record->m_Base == base && record->m_IsBaseObject) record->SetObject(nullptr, 0);
}

int KCResContainer_Base::ReleaseResource(KTResourceType*& resource) {
    if (!resource) return eRMResRefNotFound;
    const auto record = Find(resource);
    if (record == m_Records.end()) return eRMInvalidResContainer;
    // The caller's pointer is set to null only with the last release. Until then the record stays
    // as it is.
    if (--resource->m_RetainCount > 0) return eNoErr;
    const int result = resource->ReleaseObject();
    // Read before the erase, which destroys the record. Releasing a derived record with a count of
    // 1 takes a base from 2 to 1.
    KTResourceType* base = resource->m_Base;
    resource = nullptr;
    m_Records.erase(record);
    if (base) ReleaseResource(base);
    return result;
}

int KCResContainer_Base::ReleaseResources(KTResourceType** resources, uint64_t count) {
    int result = eNoErr;
    for (uint64_t i = 0; i < count; ++i) {
        result = ReleaseResource(resources[i]);
        // A null entry ends the list: of {a, null, b}, only a is released, and the result is
        // eRMResRefNotFound.
        if (result == eRMResRefNotFound) break;
    }
    return result;
}

int KCResContainer_Base::ReleaseAllResources() {
    // Records go whatever their retain count, so handles from before are void; the new number lets
    // holders notice that.
    m_OpeningNumber = NextOpeningNumber();
    m_Records.clear();
    m_Removed.clear();
    return eNoErr;
}

int KCResContainer_Base::MarkResourceForDelete(KTResourceType* record) {
    if (Find(record) == m_Records.end()) return eRMResNotFound;
    // The record is still found and given out until a write deletes the resource.
    record->m_State |= eResDeleted;
    return eNoErr;
}

bool KCResContainer_Base::IsResourceLoaded(const KCResKey& key, KTResourceType*& out) const {
    out = Find(key);
    if (out) return true;
    // No record of this converter, so one of another converter will do, unless it is outdated. No
    // retain is added, and out is null when there is none.
    const auto [first, last] = m_Records.equal_range(key);
    const auto any = std::find_if(first, last, [](const auto& held) { return !held->m_IsOutdated; });
    if (any != last) out = any->get();
    return out;
}

bool KCResContainer_Base::GetResourceAttrib(const KCResKey& key, const char* name,
                                            KCFixedStringBase& value) const {
    // Attributes are kept apart from the records: a resource needn't be loaded to have one. The
    // value isn't touched when there is none.
    const auto found = m_Attributes.find(AttributeKey(key, name));
    if (found == m_Attributes.end()) return false;
    value = found->second;
    return true;
}

void KCResContainer_Base::SetResourceAttrib(const KCResKey& key, const char* name, const char* value) {
    m_Attributes[AttributeKey(key, name)] = value;
}

bool KCResContainer_Base::HasResourceAttrib(const KCResKey& key, const char* name) const {
    return m_Attributes.contains(AttributeKey(key, name));
}

int KCResContainer_Base::WriteOneResource(KTResourceType* record, bool& removed) {
    removed = false;
    // Deletion comes before any other state, so a record both changed and deleted isn't written
    // first. The caller has to call Remove when removed is true.
    if (record->m_State & eResDeleted) {
        const int error = DeleteResource(record);
        removed = error == eNoErr;
        return error;
    }
    if (record->m_State == 0) return eNoErr;

    // What is derived was converted when it was made; its object is no longer what the converter takes.
    if (!record->m_Base || record->m_State & eResChanged) {
        if (const int error = record->MakeBytes()) return error;
    }
    // A converter that leaves no bytes of its object has nothing to store.
    if (!record->m_Data.m_Bytes.Empty() || (!record->m_Base && record->m_Data.m_Size == 0)) {
        // State 2 or 6 is new, state 4 only changed. An empty resource that isn't derived gets
        // here without bytes and is stored as empty.
        const bool isNew = record->m_State & eResAdded;
        if (const int error = isNew ? WriteNewResource(record) : WriteChangedResource(record)) return error;
    } else if (!record->m_Base) {
        // An object of, say, 40 bytes that yields none is an error. A derived record without bytes
        // is passed over and counts as written.
        return eRMResUpdateFailed;
    }
    // Reached only without an error, so a failed write is tried again next time.
    record->m_State = 0;
    record->ReadOwnBytes();
    return eNoErr;
}

void KCResContainer_Base::Remove(KTResourceType* record) {
    // Derived records lose the borrowed pointer before the object behind it is released.
    TakeObjectFromDerived(record);
    record->ReleaseObject();
    // Taking the node out moves only its owner: the record keeps its address, and handles to it
    // stay valid.
    m_Removed.insert(m_Records.extract(Find(record)));
    if (KTResourceType* base = std::exchange(record->m_Base, nullptr)) ReleaseResource(base);
}

int KCResContainer_Base::WriteResContainer() {
    constexpr int recordsAtOnce = 30;
    int result = eNoErr;
    // The first error is the one returned, but the remaining records are still written.
    const auto keep = [&](int error) {
        if (result == eNoErr) result = error;
    };
    std::vector<KTResourceType*> removed;
    if (!m_Records.empty()) {
        if (const int error = BeginWrite()) return error;
        int written = 0;
        for (const auto& record : m_Records) {
            // Tested before the next record, so no empty group is opened: 65 records make groups
            // of 30, 30 and 5, and 60 make two. Unchanged records count as well.
            if (written == recordsAtOnce) {
                keep(EndWrite());
                keep(BeginWrite());
                written = 0;
            }
            bool isRemoved;
            keep(WriteOneResource(record.get(), isRemoved));
            if (isRemoved) removed.push_back(record.get());
            ++written;
        }
        keep(EndWrite());
    }
    keep(FinishWrite());
    // Only after the loop, because taking a record out of m_Records would upset the iteration.
    for (KTResourceType* record : removed) Remove(record);
    return result;
}

int KCResContainer_Base::WriteResource(KTResourceType* record) {
    if (Find(record) == m_Records.end()) return eRMResNotFound;
    int result = BeginWrite();
    bool removed = false;
    if (result == eNoErr) {
        result = WriteOneResource(record, removed);
        // EndWrite follows only a BeginWrite that worked, while FinishWrite runs in either case;
        // an earlier error is kept over theirs.
        if (const int error = EndWrite(); result == eNoErr) result = error;
    }
    if (const int error = FinishWrite(); result == eNoErr) result = error;
    if (removed) Remove(record);
    return result;
}

} // namespace kvKelvoV13_1_0_186

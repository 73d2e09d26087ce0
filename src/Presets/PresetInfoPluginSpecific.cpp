/*
 * Stores, finds, removes and reads the data blocks that a plug-in keeps in a preset, with one list
 * of owned pointers per setup. Lookups go through BlocksOf, which turns a setup without data into
 * an empty list, so a missing setup and a missing block look alike to callers. The overloads that
 * read a block call ReadData before they touch its bytes, since these may still have to come from
 * a file. An index is just a position in the list, so it can't be kept across a removal.
 */
#include "Core/Bytes.h"
#include "Presets/PluginSpecific.h"
#include "Presets/PresetData.h"
#include "Presets/PresetInfo.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <zlib.h>

namespace kvKelvoV13_1_0_186::Preset {

namespace {

// Returns the live list, not a copy, so a loop over it must not add or remove blocks. The empty
// list is static because the reference has to outlive the call.
const std::vector<sPluginSpecific*>& BlocksOf(const CPresetInfo& preset, EPluginSetup setup) {
    static const std::vector<sPluginSpecific*> none;
    const sPresetData* data = preset.SetupPresetData(setup);
    return data ? data->m_PluginSpecific : none;
}

/// 0 unless the data had to be read from its file just now, and that failed.
int ReadData(sPluginSpecific& block) {
    // Called for its side effect: the block tries to load, and whether it is still pending
    // afterwards tells if that worked. An error held by a block that isn't pending goes unreported
    // here.
    block.GetData();
    return block.IsDataPending() ? block.GetDataError() : eNoErr;
}

bool IsText(const sPluginSpecific& block) {
    return block.GetDataType() == eBufferString || block.GetDataType() == eCharacterData;
}

int Decompress(const Utils::KCStMemObj& data, void* buffer, size_t size, EEndianityCorrection correction) {
    // Whatever fails leaves the caller's buffer alone. One byte more shows that the buffer is too small.
    Utils::KCStMemObj plain(size + 1);
    if (plain.Empty()) return eMemOutOfMemory;
    // uncompress reads this as the room available and overwrites it with the number of bytes
    // written, so from here on it is the plain size.
    uLongf length = plain.GetPtrSize();
    const int result = uncompress(static_cast<Bytef*>(plain.GetPtr()), &length,
                                  static_cast<const Bytef*>(data.GetPtr()), data.GetPtrSize());
    // With a size of 100 the scratch memory holds 101 bytes. Plain data of 100 bytes passes, 101
    // bytes give Z_OK with a length above size, and anything longer gives Z_BUF_ERROR; both count
    // as too small.
    if (result == Z_BUF_ERROR || (result == Z_OK && length > size)) return eBuffSizeToSmall;
    if (result != Z_OK) return result == Z_MEM_ERROR ? eMemOutOfMemory : eDataFormatNotSupported;
    const auto* const begin = static_cast<const uint8_t*>(plain.GetPtr());
    // The length isn't handed back, and bytes of the buffer beyond it keep their old content.
    if (correction == eSwapEndianity)
        CopySwapEndian32(begin, begin + length, static_cast<uint8_t*>(buffer));
    else if (length != 0)
        std::memcpy(buffer, begin, length);
    return eNoErr;
}

} // namespace

int CPresetInfo::AddPluginSpecifcData(const void* data, size_t size, const KCFixedStringBase& name, int id,
                                      EPluginSpecificDataTypes type, EPluginSetup setup,
                                      EEndianityCorrection correction) {
    const int level = GetFlag(eFlagUndoSnapshot) ? 0 : 9; // each press takes one, and no file gets it
    auto block = std::make_unique<sPluginSpecific>(data, size, name, id, type, correction, level);
    // A preset without data for this setup stores nothing and still returns 0; the unique_ptr then
    // frees the block.
    sPresetData* const target = GetSetupPresetData(setup);
    if (!target) return eNoErr;
    // Just the id has to be unique within a setup; tag names may repeat. This comes before the
    // block's own error, so a duplicate with bad data is reported as a duplicate.
    if (FindPluginSpecific_Tag(id, setup)) return eDuplicatePluginSpecificTag;
    if (const int error = block->GetDataError()) return error;
    block->SetCacheFilePath(*this);
    // The unique_ptr lets go only once the list holds the pointer. If push_back throws, the block
    // is still freed.
    target->m_PluginSpecific.push_back(block.get());
    block.release();
    return eNoErr;
}

int CPresetInfo::AddDescriptor(sPluginSpecific* block, const KCFixedStringBase& name,
                               const KCFixedStringBase& value) {
    if (!block) return ePluginSpecifcNotExisting;
    block->AddDescriptor(name, value);
    return eNoErr;
}

// Sets the flag on one block at most: the first with that name in the first matching setup that
// has one. Finding none is no error.
int CPresetInfo::AddPluginSpecifcFlag(const KCFixedString<63>& tagName, EPluginSpecificFlags flag,
                                      EPluginSetup setup) {
    for (sPresetData* data : m_Setups) {
        if (!data->IsFor(setup)) continue;
        for (sPluginSpecific* block : data->m_PluginSpecific) {
            if (block->GetTagName() != tagName) continue;
            block->SetFlag(flag);
            return eNoErr;
        }
    }
    return eNoErr;
}

int CPresetInfo::RemovePluginSpecificData(int index, EPluginSetup setup) {
    // Stays as it is if no setup matches, so that case counts as a failure.
    int result = eDeletePluginSpecifcFailed;
    for (sPresetData* data : m_Setups) {
        if (!data->IsFor(setup)) continue;
        // Always looked up in the first setup that matches: the others can't hold that block.
        const sPluginSpecific* const block = FindPluginSpecific_Index(index, setup);
        // Compares pointers, not contents, and takes the block off the list before it is deleted,
        // so the list never holds a freed pointer. Later blocks move down: after removing index 1
        // of four, the old 2 and 3 are 1 and 2.
        if (!block || std::erase(data->m_PluginSpecific, block) == 0) return eDeletePluginSpecifcFailed;
        delete block;
        result = eNoErr;
    }
    return result;
}

// Gives null for a negative index and for one at or past the end; the methods that take an index
// rely on this as their range check.
sPluginSpecific* CPresetInfo::FindPluginSpecific_Index(int index, EPluginSetup setup) const {
    const auto& blocks = BlocksOf(*this, setup);
    return index >= 0 && size_t(index) < blocks.size() ? blocks[size_t(index)] : nullptr;
}

sPluginSpecific* CPresetInfo::FindPluginSpecific_Tag(const KCFixedString<63>& tagName,
                                                     EPluginSetup setup) const {
    for (sPluginSpecific* block : BlocksOf(*this, setup))
        if (block->GetTagName() == tagName) return block;
    return nullptr;
}

// Searches from the back, so of several blocks with one id the last added wins. The search by name
// above takes the first instead.
sPluginSpecific* CPresetInfo::FindPluginSpecific_Tag(int id, EPluginSetup setup) const {
    const auto& blocks = BlocksOf(*this, setup);
    const auto last = std::find_if(blocks.rbegin(), blocks.rend(),
                                   [id](const auto* block) { return block->GetID() == id; });
    return last == blocks.rend() ? nullptr : *last;
}

int CPresetInfo::GetNumPluginSpecificData(EPluginSetup setup) const {
    return static_cast<int>(BlocksOf(*this, setup).size());
}

// With repeated names the last index wins: blocks A, B, A give A=2 and B=1, while the search by
// name would return block 0 for A.
std::map<KCFixedString<63>, int> CPresetInfo::GetPluginSpecificIndexMap(EPluginSetup setup) const {
    std::map<KCFixedString<63>, int> indexes;
    int index = 0;
    for (const sPluginSpecific* block : BlocksOf(*this, setup)) indexes[block->GetTagName()] = index++;
    return indexes;
}

KCFixedString<255> CPresetInfo::GetPluginSpecificName_Index(int index, EPluginSetup setup) const {
    const sPluginSpecific* block = FindPluginSpecific_Index(index, setup);
    return block ? KCFixedString<255>(block->GetTagName()) : KCFixedString<255>();
}

KCFixedString<255> CPresetInfo::GetPluginSpecificName_Tag(int id, EPluginSetup setup) const {
    const sPluginSpecific* block = FindPluginSpecific_Tag(id, setup);
    return block ? KCFixedString<255>(block->GetTagName()) : KCFixedString<255>();
}

KCFixedString<255> CPresetInfo::GetPluginSpecificMenuItemString_Index(int index, EPluginSetup setup) const {
    const sPluginSpecific* block = FindPluginSpecific_Index(index, setup);
    return block ? KCFixedString<255>(block->GetMenuItemString()) : KCFixedString<255>();
}

int CPresetInfo::SetPluginSpecificMenuItemString_Index(int index, const KCFixedString<63>& text,
                                                       EPluginSetup setup) {
    sPluginSpecific* const block = FindPluginSpecific_Index(index, setup);
    if (!block) return ePluginSpecifcNotExisting;
    block->SetMenuItemString(text.c_str());
    return eNoErr;
}

KCFixedString<255> CPresetInfo::GetDescriptor(const sPluginSpecific* block, const KCFixedStringBase& name) {
    KCFixedString<255> value;
    if (block) block->GetDescriptor(name, value);
    return value;
}

// For a block of another type this returns 0 and leaves `out` alone, so the caller should set it
// to null first. Otherwise `out` gets the pointer the block returns, with no copy made here.
int CPresetInfo::GetPluginSpecificData(sPluginSpecific& block, XML::CXMLElement*& out) {
    if (block.GetDataType() != eXMLObject) return eNoErr;
    if (const int error = ReadData(block)) return error;
    if (!block.GetXMLData()) return ePluginSpecifcNotExisting;
    out = block.GetXMLData();
    return eNoErr;
}

int CPresetInfo::GetPluginSpecificData(sPluginSpecific& block, KCFixedStringBase& out) {
    if (!IsText(block)) return eDataFormatNotSupported;
    if (const int error = ReadData(block)) return error;
    const Utils::KCStMemObj& data = block.GetData();
    out.assign(static_cast<const char*>(data.GetPtr()), data.GetPtrSize());
    // Empty text is treated like a missing block, so a caller can't tell the two apart by the
    // result.
    return out.empty() ? ePluginSpecifcNotExisting : eNoErr;
}

// Takes text and plain number buffers as stored, without endian correction. Compressed blocks are
// refused here; the overload with a raw buffer unpacks them.
int CPresetInfo::GetPluginSpecificData(sPluginSpecific& block, Utils::KCStMemObj& out) {
    const EPluginSpecificDataTypes type = block.GetDataType();
    if (!IsText(block) && type != eBufferDouble && type != eBufferFloat && type != eBufferLong)
        return eDataFormatNotSupported;
    if (const int error = ReadData(block)) return error;
    const Utils::KCStMemObj& data = block.GetData();
    return out.Assign(static_cast<const char*>(data.GetPtr()), data.GetPtrSize());
}

// `size` is the room in the buffer, not an expected length: 8 stored bytes fit into 12, but 12
// into 8 fail before anything is written. There is no type check, so a block of any type yields
// its bytes.
int CPresetInfo::GetPluginSpecificData(sPluginSpecific& block, void* buffer, size_t size,
                                       EEndianityCorrection correction) {
    if (const int error = ReadData(block)) return error;
    const Utils::KCStMemObj& data = block.GetData();
    // `correction` matters just for compressed blocks; others are copied unchanged.
    if (block.GetDataType() == eCompressedBase64) return Decompress(data, buffer, size, correction);
    if (data.GetPtrSize() > size) return eBuffSizeToSmall;
    // An empty object may have no memory behind it, and memcpy must not get a null pointer even
    // for 0 bytes.
    if (!data.Empty()) std::memcpy(buffer, data.GetPtr(), data.GetPtrSize());
    return eNoErr;
}

} // namespace kvKelvoV13_1_0_186::Preset

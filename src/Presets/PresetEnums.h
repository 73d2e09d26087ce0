#pragma once

#include "Export.h"

/// The codes that presets carry and that menus, files and plug-ins exchange about them.
namespace kvKelvoV13_1_0_186::Preset {

/// The kind of store that holds presets.
enum EPresetsFormat : int {
    eFormatNone = 0,
    eFormatOld1 = 1, ///< neither read nor written here
    eFormatOld2 = 2, ///< neither read nor written here
    eFormatResource = 3,
    eFormatXMLFile = 4,
    eFormatXMLText = 5, ///< in memory, in the record itself
    eFormatYAMLFile = 6,
};

/// Where a preset belongs.
enum EPresetSection : int {
    eSectionNone = 0,
    eSectionExternalFile = 1,
    eSectionFactory = 2,
    eSectionDynamicFactory = 3,
    eSectionUser = 4,
    eSectionHostPresetChunk = 5,
    eSectionInternalPresetChunk = 6,
    eSectionStartup = 7,
    eSectionCloud = 8,
};

/// As files and pages name it; "Unknown" for other values. eSectionNone is called "Factory", too.
KELVO_API const char* GetPresetSectionName(EPresetSection section);

/// Where a preset lives, as preset browsers and text commands count it.
enum CategoryType : int {
    eCategoryUser = 0,
    eCategoryExternalFile = 1,
    eCategoryFactory = 2,
    eCategoryNone = 3,
};

/// Bit numbers in a preset's flags.
enum EPresetInfoFlags : int {
    eFlagSeparator = 0, ///< a line in a menu, not a preset
    eFlagDummyTitle = 1,
    eFlagLocked = 2,
    eFlagDisabled = 3,
    eFlagReadOnly = 4,
    eFlagUndoSnapshot = 5,
    eFlagIncomplete = 6, ///< loaded, but for the plug-in's own part: no file gets what is heard now
};

/// What is read from each file of a folder.
enum EFolderParseType : int {
    eParseList = 1, ///< the presets without their data
    eParseData = 2,
};

/// To which side presets make room for another one.
enum EPresetMovementDirection : int {
    eToLowerSlots = 0,
    eToHigherSlots = 1,
};

/// Which values a setup of a preset holds.
enum KEParametersData : int {
    eParametersNone = -1, ///< none yet
    eParametersStates = 0,
    eParametersRealWorld = 1,
    eParametersReset = 2,
    eParametersNoData = 3,
};

/// What to do with one parameter when the setup is loaded.
enum KEValueMarker : int {
    eValueGiven = 0,
    eValueIgnore = 1, ///< the parameter keeps its value
    eValueReset = 2,
};

/// What a plug-in-specific block holds.
enum EPluginSpecificDataTypes : int {
    eNoData = 0,
    eBufferDouble = 1,
    eBufferFloat = 2,
    eBufferLong = 3, ///< of 32 bits
    eBufferString = 4,
    eCompressedBase64 = 5, ///< compressed in memory, Base64 in files
    eXMLObject = 6,
    eCharacterData = 7,
};

/// Bit numbers in the flags of a plug-in-specific block.
enum EPluginSpecificFlags : int { eLoadWithParams = 0 };

enum EEndianityCorrection : int {
    eKeepEndianity = 0,
    eSwapEndianity = 1, ///< reverses the bytes of each 32-bit word
};

/// What an item of the preset menu does when it is chosen. Codes from 12 on save.
enum EMenuItemType : int {
    eMenuLoadPreset = 0,
    eMenuDeletePreset = 1,
    eMenuOpenPresetFile = 2,
    eMenuOpenPresetFolder = 3,
    eMenuOpenFileOrFolder = 4,
    eMenuShowUserPresetsFolder = 5,
    eMenuClosePresetFile = 6,
    eMenuLoadFullPreset = 7,
    eMenuLoadParametersOnly = 8,
    eMenuLoadPluginSpecific = 9,
    eMenuPastePreset = 10,
    eMenuPresetBrowser = 11,
    eMenuFirstSaveItem = 12,
    eMenuSaveAs = 13,
    eMenuSaveActiveSetup = 14,
    eMenuSaveToFileAs = 15,
    eMenuSaveAsUserMenuPreset = 16,
    eMenuSetAsDefaultPreset = 17,
    eMenuCopyPreset = 18,
    eMenuSaveMidiMapToNewFile = 19,
    eMenuSetAsDefaultMidiMap = 20,
};

/// What a plug-in is asked while its presets are listed and loaded.
enum EQueryPresetFilter : int {
    eQueryEditedBlock = 0,
    eQueryParametersOnlyItem = 1,
    eQueryFullPresetItem = 2,
    eQueryBeforeLoadItem = 4,
    eQueryPresetItem = 5,
    eQueryPresetName = 6,
    eQueryChosenBlock = 7,
};

/// What it answers. The codes for an edited block mean something of their own: they keep it when it loads
/// with the parameters, offer it in a menu, load it or remove it.
enum EReplyFromPresetFilter : int {
    eReplyDefault = 0,
    eReplyUseText = 1,
    eReplyUseDefaultText = 2,
    eReplyHideItem = 3,
    eReplyDropPreset = 4, ///< for a name: it is a separator
    eReplyNoSpecificXML = 5,

    eReplyBlockKeepIfWithParams = 0,
    eReplyBlockOffer = 1,
    eReplyBlockLoad = 2,
    eReplyBlockRemove = 3,
};

} // namespace kvKelvoV13_1_0_186::Preset

#pragma once

#include "Export.h"

#include <cstdint>

/// Every failure of the library is one of these codes, or of those below that have no text; 0 is success.
#define KELVO_ERROR_CODES(X)                                                                                 \
    /* General */                                                                                            \
    X(eNoErr, 0)                                                                                             \
    X(eGenericErr, -1)                                                                                       \
    X(eUserCanceled, -2)                                                                                     \
    X(eUnknownErr, -3)                                                                                       \
    X(eExceptionErr, -4)                                                                                     \
    X(eEndianError, -5)                                                                                      \
    X(eThreadSafeError, -6)                                                                                  \
    X(eSomeThingNotInitailzed, -7)                                                                           \
    X(eWrongObjectState, -8)                                                                                 \
    X(eUninitalized, -9)                                                                                     \
    X(eDeprecated, -10)                                                                                      \
    X(eCommandLineParameter, -11)                                                                            \
    X(eNotANumber, -12)                                                                                      \
    X(eNotJustANumber, -13)                                                                                  \
    X(eNegativeNumber, -14)                                                                                  \
    X(eTimeOut, -15)                                                                                         \
    X(eCoreAudioFailed, -16)                                                                                 \
    X(eSomeThingInitailzedTwice, -17)                                                                        \
    X(eGenerateHelpInfo, -18)                                                                                \
    X(eOutOfRangeNumber, -19)                                                                                \
    X(eMacOnlyCode, -20)                                                                                     \
    X(eWinOnlyCode, -21)                                                                                     \
    X(eAppLaunchFailed, -22)                                                                                 \
    X(eAppTerminateFailed, -23)                                                                              \
    X(eAppReturnedError, -24)                                                                                \
    X(eNotImplemented, -25)                                                                                  \
    X(eNotEmpty, -26)                                                                                        \
    X(eSessionTemplatesNotFound, -27)                                                                        \
    X(eFailedToLockAlg, -28)                                                                                 \
    X(eValueNotFound, -29)                                                                                   \
    X(eValueWrongSize, -30)                                                                                  \
    X(eOperatingSystemNotSupported, -31)                                                                     \
    /* Files and folders */                                                                                  \
    X(eFMNoSuchVolume, -1001)                                                                                \
    X(eFMFileNotFound, -1002)                                                                                \
    X(eFMFileAllreadyExists, -1003)                                                                          \
    X(eFMAllreadyOpenWithWritePerm, -1004)                                                                   \
    X(eFMEndOfFile, -1005)                                                                                   \
    X(eFMPermissionErr, -1006)                                                                               \
    X(eFMBusyErr, -1007)                                                                                     \
    X(eFMOpenFailed, -1008)                                                                                  \
    X(eFMTranslateFileNameFailed, -1009)                                                                     \
    X(eFMKTPathRefCreationFailed, -1010)                                                                     \
    X(eFMReadFailed, -1011)                                                                                  \
    X(eFMIllegalPathRef, -1012)                                                                              \
    X(eFMFileNotOpened, -1013)                                                                               \
    X(eFMFileSizeTooBig, -1014)                                                                              \
    X(eFMNoSuchDomain, -1015)                                                                                \
    X(eFMNoSuchSystemFolder, -1016)                                                                          \
    X(eFMWrongParameters, -1017)                                                                             \
    X(eFMIsNotAFolder, -1018)                                                                                \
    X(eFMIsAFolder, -1019)                                                                                   \
    X(eFMIsNotAFile, -1020)                                                                                  \
    X(eFMIsAFile, -1021)                                                                                     \
    X(eFMDeleteFailed, -1022)                                                                                \
    X(eFMCreateFailed, -1023)                                                                                \
    X(eFMPathTooLong, -1024)                                                                                 \
    X(eFMIOError, -1025)                                                                                     \
    X(eFMIllegalOpenFileRef, -1026)                                                                          \
    X(eFMDiskFull, -1027)                                                                                    \
    X(eFMFileNotEmpty, -1028)                                                                                \
    X(eFMEndOfFolder, -1029)                                                                                 \
    X(eFMSamePath, -1030)                                                                                    \
    X(eFMPathTooShort, -1031)                                                                                \
    X(eFMIncompletePath, -1032)                                                                              \
    X(eFMIsNoAFileSystemLink, -1033)                                                                         \
    X(eFMSymlinkBroken, -1034)                                                                               \
    X(eFMMoveFailed, -1035)                                                                                  \
    X(eFMWriteFailed, -1036)                                                                                 \
    X(eFMTooManyOpenFiles, -1037)                                                                            \
    X(eFMTooManySymlinks, -1038)                                                                             \
    /* System and DLL loading */                                                                             \
    X(eGenericSystemError, -2000)                                                                            \
    X(eSysNoEnvironmentVariable, -2001)                                                                      \
    X(eDLLLoadingFailed, -2002)                                                                              \
    X(eFuncPointerNotFound, -2003)                                                                           \
    X(eDLLNotFound, -2004)                                                                                   \
    X(eBundleExecutableNotFound, -2007)                                                                      \
    /* Resources */                                                                                          \
    X(eRMResNotFound, -3000)                                                                                 \
    X(eRMResExists, -3001)                                                                                   \
    X(eRMContainerNotFound, -3002)                                                                           \
    X(eRMResRefNotFound, -3003)                                                                              \
    X(eRMInvalidResRef, -3004)                                                                               \
    X(eRMInvalidResContainer, -3005)                                                                         \
    X(eRMInvalidNativeResContainer, -3006)                                                                   \
    X(eRMAttachResContainerFailed, -3007)                                                                    \
    X(eRMInvalidResID, -3008)                                                                                \
    X(eRMResUpdateFailed, -3009)                                                                             \
    /* Graphics and GUI */                                                                                   \
    X(eGMIsNotInitailzed, -3500)                                                                             \
    X(eGMInvalidImage, -3501)                                                                                \
    X(eGMGenericErr, -3502)                                                                                  \
    X(eGMNoCurrentContext, -3503)                                                                            \
    X(eGUISkinNotFound, -3504)                                                                               \
    X(eGMNoVertices, -3505)                                                                                  \
    X(eGMNoColors, -3506)                                                                                    \
    X(eGMIncompatibleOGLVersion, -3508)                                                                      \
    X(eGMNoDeviceContext, -3509)                                                                             \
    X(eGMNoPixelFormat, -3510)                                                                               \
    X(eGMNoOGLContext, -3511)                                                                                \
    X(eGMNoOGLContextSharing, -3512)                                                                         \
    X(eGMUnsupportedImageFormat, -3513)                                                                      \
    X(eGMUninitializedContext, -3514)                                                                        \
    X(eControlOutOfRange, -3515)                                                                             \
    X(eGMUninitializedFont, -3516)                                                                           \
    X(eGMInvalidFontDrawMethod, -3517)                                                                       \
    X(eGMUnreleasedTextures, -3518)                                                                          \
    X(eGMWrongThread, -3519)                                                                                 \
    /* Memory */                                                                                             \
    X(eMemNewFailed, -4001)                                                                                  \
    X(eMemNewTPtrFailed, -4002)                                                                              \
    X(eMemNullPointer, -4003)                                                                                \
    X(eMemObjNotInitialized, -4004)                                                                          \
    X(eMemBuffTooShort, -4005)                                                                               \
    X(eInstanciationFailed, -4006)                                                                           \
    X(eMemAddressSpaceError, -4007)                                                                          \
    X(eMemBadPointer, -4008)                                                                                 \
    X(eMemOutOfMemory, -4009)                                                                                \
    /* XML */                                                                                                \
    X(eXMLParserFailed, -6001)                                                                               \
    X(eXMLTreeNotValid, -6002)                                                                               \
    X(eXMLTreeEmpty, -6003)                                                                                  \
    X(eXMLElementMissing, -6004)                                                                             \
    X(eXMLElementUninitalized, -6005)                                                                        \
    X(eXMLElementIncomplete, -6006)                                                                          \
    X(eXMLAttribMissing, -6007)                                                                              \
    /* Presets and chunks */                                                                                 \
    X(ePresetFileProblem, -7860)                                                                             \
    X(eInvalidFileFormatProblem, -7861)                                                                      \
    X(ePresetLockedProblem, -7862)                                                                           \
    X(ePresetInfoNotFound, -7863)                                                                            \
    X(eDuplicatePluginSpecificTag, -7959)                                                                    \
    X(ePluginSpecifcNotExisting, -7960)                                                                      \
    X(eBuffSizeToSmall, -7961)                                                                               \
    X(eCreatingPopupWhereAnItemExists, -7962)                                                                \
    X(eDeletePluginSpecifcFailed, -7963)                                                                     \
    X(eFactoryPresetNumOutOfRange, -7964)                                                                    \
    X(eNoFactoryPresets, -7965)                                                                              \
    X(eLoadPresetToPlugin_vec_empty, -7966)                                                                  \
    X(eFactoryPresetNotFound, -7967)                                                                         \
    X(eCantCreateUserPrefFile, -7968)                                                                        \
    X(eDataFormatNotSupported, -7969)                                                                        \
    X(eCantLoadProcessFunction, -7970)                                                                       \
    X(eIllegalChunkIndex, -7971)                                                                             \
    X(eIllegalChunkID, -7972)                                                                                \
    X(eIllegalChunkVersion, -7973)                                                                           \
    /* Plug-in loading */                                                                                    \
    X(eNotAPluginFile, -8001)                                                                                \
    X(eFaildToLoadPluginDLL, -8002)                                                                          \
    X(eNoPluginManager, -8003)                                                                               \
    X(eGetAvailablePluginsFailed, -8004)                                                                     \
    X(eNoPluginsAvailable, -8005)                                                                            \
    X(ePluginSubComponentNotFound, -8006)                                                                    \
    X(ePluginOpenFailed, -8007)                                                                              \
    X(eSubComponentRejected, -8009)                                                                          \
    X(eIncompatibleNumOfIOs, -8010)                                                                          \
    X(eStemProblem, -8011)                                                                                   \
    X(eComponentTypeNotSupported, -8012)                                                                     \
    X(ePluginNotLoaded, -8013)                                                                               \
    X(ePluginInstanceNotCreate, -8014)                                                                       \
    X(ePluginAlgNotCreate, -8015)                                                                            \
    X(ePluginGUINotCreate, -8016)                                                                            \
    /* Network plug-in shell */                                                                              \
    X(eTovrinInitFailed, -9001)                                                                              \
    /* Communication */                                                                                      \
    X(eCommEndOfRecievedMessage, -11001)                                                                     \
    X(eCommSocketDisconnected, -11002)                                                                       \
    /* Window events */                                                                                      \
    X(eWMEventNotHandled, -12001)                                                                            \
    /* Job server */                                                                                         \
    X(eNotJobServerThread, -23001)                                                                           \
    X(eNotJobServerTrack, -23002)                                                                            \
    X(eNotMixerSerialJob, -23003)                                                                            \
    X(eActiveJobIsNull, -23004)                                                                              \
    X(eInvalidJobContext, -23005)                                                                            \
    X(ePauseContextFailed, -23006)                                                                           \
    /* Key-value access */                                                                                   \
    X(eKeyNotFound, -25001)                                                                                  \
    X(eWrongValueType, -25002)

namespace kvKelvoV13_1_0_186 {

enum KEError : int {
#define KELVO_ERROR_CODE(name, code) name = code,
    KELVO_ERROR_CODES(KELVO_ERROR_CODE)
#undef KELVO_ERROR_CODE
};

/// The enumerator's name, "Unnamed error" for a code without one.
KELVO_API const char* KTErrName(int code);

/// The library's code for a system error number as the platform layer reports it.
KELVO_API int ConvertErrorWIN(uint32_t systemError);
/// The code for the platform call that has just failed; never 0.
KELVO_API int LastSystemError();

// Codes without a text
inline constexpr int kNoSuchGUI = -34;
inline constexpr int kNoContent = -1039; ///< of a file
inline constexpr int kBundleNotLoaded = -2005;
inline constexpr int kBundleFailed = -2006;
inline constexpr int kNotABundle = -2008;
inline constexpr int kNoDate = -2009;
inline constexpr int kNotAModule = -2012;
inline constexpr int kBadHandle = -2013;
inline constexpr int kInUse = -2014;
inline constexpr int kNoPrimaryGUI = -3521;
inline constexpr int kNoSuchGUIControl = -3522;
inline constexpr int kUnknownDSPType = -5002;
inline constexpr int kNoSetups = -5011;
inline constexpr int kGUINotInitialized = -5015;
inline constexpr int kNoSuchControl = -5016;
inline constexpr int kOtherRecordVersion = -5017;
inline constexpr int kEmptyChunk = -5023;
inline constexpr int kSampleRateTooHigh = -5026;
inline constexpr int kOtherVendor = -7974; ///< of presets
inline constexpr int kIncompatibleVersion = -8018;
inline constexpr int kNotAffiliated = -8019;
inline constexpr int kNoComponentAccepted = -8020;
inline constexpr int kNoLocalServer = -11003;
inline constexpr int kNeverConnected = -11004;
inline constexpr int kNoParentWindow = -13003;
inline constexpr int kWindowNotCreated = -13004;
inline constexpr int kNoMenuItem = -13007;
inline constexpr int kNoSubMenu = -13008;
inline constexpr int kNoView = -13010;
inline constexpr int kWindowRefused = -13011;
inline constexpr int kMenuNotCreated = -13501;
inline constexpr int kNoMenu = -13503;
inline constexpr int kNotPrintable = -13557;
inline constexpr int kOutOfRange = -18001; ///< the number of no parameter, or a graph without points
inline constexpr int kIllegalRecord = -20010;
inline constexpr int kNotConnected = -21001; ///< to the Redis server, like the next
inline constexpr int kConnectionFailed = -21002;
inline constexpr int kNotDone = -21003; ///< a command lacks what it needs

/// For objects that can be constructed and yet be unusable: holds the reason, and the owner asks before use.
class KELVO_API KUValidatable {
public:
    explicit KUValidatable(int code) : m_Error(code) {}
    KUValidatable(const KUValidatable&) = default;
    KUValidatable& operator=(const KUValidatable&) = default;
    virtual ~KUValidatable();

    bool IsValid() const { return IsValidSelf() && m_Error == eNoErr; }
    /// Also hands out the code, which is 0 when only `IsValidSelf` objects.
    bool IsValid(int& code) const {
        code = m_Error;
        return IsValid();
    }
    explicit operator bool() const { return IsValid(); }

    int GetError() const { return m_Error; }
    void SetError(int code) const { m_Error = code; }
    const char* ErrorName() const { return KTErrName(m_Error); }

protected:
    /// A derived class adds its own condition here.
    virtual bool IsValidSelf() const;

private:
    mutable int m_Error;
};

} // namespace kvKelvoV13_1_0_186

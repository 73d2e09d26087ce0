#include "Algorithm/Algorithm.h"

#include "Automation/AutomationManager.h"
#include "Core/Convert.h"
#include "Core/Logger.h"
#include "Core/MemObj.h"
#include "Core/Random.h"
#include "Core/System.h"
#include "Core/Utf8.h"
#include "Files/Dialogs.h"
#include "Files/SystemFolders.h"
#include "Resources/ResourceManager.h"

using namespace KPAPI_PROCESS_MEMORY;

namespace {

constexpr const char* kDataFolderKey = "DataFolderPath";
constexpr int kDataFolderLevels = 6;

} // namespace

// ---- Settings ----

int cALGORITHM::ChangeSampleRate(int rate) {
    const KCAlgorithmLocker lock(*this);
    int result = 0;
    if (rate != m_SampleRate) {
        if (rate > GetMaxSampleRate()) {
            result = kSampleRateTooHigh;
            if (GetMaxSampleRate() == 0)
                KELVO_LOG(eLogWarning, "cALGORITHM::ChangeSampleRate",
                          "every rate is refused until InitProcessCode has found a \"MaxSampleRate\" in "
                          "the process code's description");
        } else {
            SetSampleRate(rate);
            result = ChangeSampleRateSelf();
        }
    }
    Report("SampleRate", int64_t{m_SampleRate});
    return result;
}

void cALGORITHM::SetSampleRate(int rate) {
    m_SampleRate = rate;
    m_UpdateAlgRequired = true;
}

KTBuffers* cALGORITHM::SetBypass(bool bypass) {
    const KCAlgorithmLocker lock(*this); // not amid the coefficients that another thread sends
    if (bypass == m_Bypass) return nullptr;
    m_Bypass = bypass;
    if (m_ProcessActive) {
        m_BypassChanged = true;
        SetBypassSelf();
    }
    Report("isBypassed", bypass);
    return nullptr;
}

int cALGORITHM::SetMute(bool mute) {
    const KCAlgorithmLocker lock(*this);
    const int result = SendAndFree(SetMuteSelf(mute));
    Report("isMute", mute);
    return result;
}

void cALGORITHM::SetNoiseRatio(double ratio) {
    const KCAlgorithmLocker lock(*this);
    if (ratio == m_NoiseRatio) return;
    m_NoiseRatio = ratio;
    SendAndFree(SetNoiseRatioSelf(true));
}

KTBuffers* cALGORITHM::ResetAudioBuffers() {
    const KCAlgorithmLocker lock(*this);
    KTBuffers* chain = InitAlgSelf(true);
    SendAndFreeBuffers(chain, eHostExecuteNow, true);
    return nullptr;
}

void cALGORITHM::SetTimeCodeData(sKelvoTimeCodeType& timeCode) {
    m_TimeCode = timeCode;
    SetTimeCodeDataSelf(m_TimeCode);
}
void cALGORITHM::GetTimeCodeData(sKelvoTimeCodeType& timeCode) const { timeCode = m_TimeCode; }

int cALGORITHM::MidiProcessInput(kvMIDI::KelvoMidiEvent& event) {
    bool passOn = true;
    const int result = MidiProcessInputSelf(event, passOn);
    return passOn && result == 0 ? m_AutomationManager->MidiProcessControlChange(event) : result;
}

int cALGORITHM::SetDelay(int delay) {
    const KCAlgorithmLocker lock(*this);
    return SendAndFree(SetDelaySelf(delay));
}

int cALGORITHM::GetDelayInfo(KCDelayInfo& info) const {
    for (int32_t& delay : info.m_Delays) delay = m_ThroughDelay;
    return GetDelayInfoSelf(info);
}

int cALGORITHM::SetTrackName(const char* key, const char* name) {
    const KCAlgorithmLocker lock(*this);
    std::string text = name ? name : "";
    if (m_TrackName == text.c_str()) return 0;
    for (char& c : text)
        if (c == '\r' || c == '\n') c = ' ';
    const std::string_view fitting = UTF8Cut(text, m_TrackName.capacity());
    m_TrackName.assign(fitting.data(), fitting.size());
    SetTrackNameSelf(key, text.c_str());
    UpdatePresetBrowserTitle(text.c_str());
    return 0;
}

int cALGORITHM::SetTrackVolume(const char* key, const char* text) {
    const double volume = KUStod(text ? text : "");
    if (volume == m_TrackVolume) return 0;
    m_TrackVolume = volume;
    SetTrackVolumeSelf(key, volume);
    return 0;
}

void cALGORITHM::SetMusicInfo(const KCMusicInfo& info) {
    const auto take = [](auto& field, auto value) {
        if (value != -1) field = value;
    };
    take(m_MusicInfo.m_Resolution, info.m_Resolution);
    take(m_MusicInfo.m_Tempo, info.m_Tempo);
    take(m_MusicInfo.m_Denominator, info.m_Denominator);
    take(m_MusicInfo.m_Numerator, info.m_Numerator);
    SetMusicInfoSelf();
}

int cALGORITHM::SetShowMode(bool on) {
    m_ShowMode = on;
    return SetShowMode_Self();
}

void cALGORITHM::SetDefaultSkin(const char* name) {
    const KCAlgorithmLocker lock(*this);
    m_DefaultSkin = name;
}

int cALGORITHM::SetMenuCustomization(const PluginViewManager::KCMenuCreationOptions& options) {
    m_MenuCustomization = options;
    return 0;
}

int cALGORITHM::SetAutoCallBack(KTExecCallBack callBack, int64_t refcon) {
    m_AutoCallBack = callBack;
    m_AutoRefcon = refcon;
    return 0;
}

void cALGORITHM::PreScanData(KelvoSoundBuf* buffers, int a, int b, char* c, char* d, ExternStruct* external,
                             sNativeShellInfo* info) {
    PreScanSelf(buffers, a, b, c, d, external, info);
}

bool cALGORITHM::SetMainThreadRef(const kvThread::KCThreadRef& thread) {
    if (!m_MainThread.is_invalid()) return false;
    m_MainThread = thread;
    return true;
}

bool cALGORITHM::IsCurThreadMainThread() const {
    return m_MainThread.is_invalid() || m_MainThread == kvThread::GetCurrentThreadRef();
}

// ---- Facts ----

int cALGORITHM::GetAlgNameOfLength(size_t length, KCFixedStringBase& text) const {
    if (length != 3 && length != 31) return eGenericErr;
    const std::string_view name = UTF8Cut(length == 3 ? m_ShortAlgName.view() : m_AlgName.view(),
                                          std::min<uint64_t>(length, text.capacity()));
    text.assign(name.data(), name.size());
    return 0;
}

KCFourCC cALGORITHM::GetAlgSubType() const { return m_CD.componentSubType; }

int cALGORITHM::GetVersNumString(KCFixedStringBase& text, bool flag) const {
    return Utils::GetVersionString(m_CD.pluginFilePath, text, flag);
}

bool cALGORITHM::IsMono() { return GetNumInputs() - GetNumSideChainInputs() == 1 && GetNumOutputs() == 1; }
bool cALGORITHM::IsMono2Stereo() {
    return GetNumInputs() - GetNumSideChainInputs() == 1 && GetNumOutputs() == 2;
}
bool cALGORITHM::IsStereo() { return GetNumInputs() - GetNumSideChainInputs() == 2 && GetNumOutputs() == 2; }

int cALGORITHM::GetKelvoLibHandle(KTNativeDLLRefType*& handle) {
    return Utils::GetNativeDLLRefOfFunction(reinterpret_cast<int64_t>(&cALGORITHM::GetKelvoLibHandle),
                                            handle);
}

int cALGORITHM::GetPluginResource(const KCResKey& key, Utils::KCStMemObj& data) {
    if (!RM::DoesResourceExist(ResourceContainer(), key)) return eRMResNotFound;
    return RM::GetRawResourceData(ResourceContainer(), key, data);
}

int cALGORITHM::get_rnd_seed(bool perInstance) {
    if (IsExistSpecificDiagnosticsFolder(m_CD.pluginFilePath, "zero_seed")) return 0;
    return perInstance ? KURand(reinterpret_cast<int64_t>(this)) : KURand();
}

// ---- Data folders ----

int cALGORITHM::GetDataFolder(FM::KCStPath& path) {
    path = FM::KCStPath(GetPluginValue_c_str(kDataFolderKey, m_DataFolderPath.c_str()));
    if (path.IsFolder()) return 0;
    FM::KCStPath base(m_CD.pluginFilePath, "../..");
    for (int level = 0; level < kDataFolderLevels; ++level, base.Append("..")) {
        FM::KCStPath candidate(base, "Data");
        if (!candidate.IsFolder(true)) continue;
        candidate.ResolveFileSystemLink();
        path = candidate;
        m_DataFolderPath = path.GetNativePathString();
        // The value store cuts long texts, and a part of a path may be another folder.
        if (m_DataFolderPath.size() <= 127) SetPluginValue_c_str(kDataFolderKey, m_DataFolderPath.c_str());
        return 0;
    }
    path.Clear();
    return eFMNoSuchSystemFolder;
}

int cALGORITHM::GetDataSubFolder(const char* name, FM::KCStPath& path) {
    if (const int error = GetDataFolder(path)) return error;
    path.Append(name);
    if (!path.IsFolder(true)) return eFMNoSuchSystemFolder;
    path.ResolveFileSystemLink();
    return 0;
}

int cALGORITHM::GetPathToFileInDataFolder(const char* name, FM::KCStPath& path) {
    if (const int error = GetDataFolder(path)) return error;
    path.Append(name);
    return path.IsFile() ? 0 : eFMFileNotFound;
}

KCFixedString<1023> cALGORITHM::GetPathFromUser() {
    FM::KCDialogCreationOptions options;
    options.m_Flags = (options.m_Flags | 2 | 4 | 32) & ~16u;
    options.m_ParentWindow = CPublicAlg(this).GetNativePluginView();
    FM::KCDialogReply reply;
    FM::SelectFileSystemObjectDialogTree(options, reply);
    return reply.m_Chosen ? reply.m_Path.GetNativePathString() : KCFixedString<1023>("Canceled");
}

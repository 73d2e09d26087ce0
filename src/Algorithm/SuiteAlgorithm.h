#pragma once

#include "Algorithm/Algorithm.h"

/// The text of a channel-mode parameter, as a display function.
KELVO_API void DisplayMSMode(double state, double realWorld, KCFixedStringBase& text);

/// For the plug-ins of a suite that look and feel alike: a default and an expanded skin, two small windows
/// ("Bucket" and "BucketExpand") beside the main one, a channel mode, a stereo link that follows it until the
/// user decides otherwise, the host's track name in the window, and another picture while bypassed.
///
/// A plug-in names its parameters, and the rest is done here. Used on the GUI's thread, but for the bypass.
class KELVO_API SuiteChildrenBaseAlg : public cALGORITHM {
public:
    SuiteChildrenBaseAlg(const KelvoComponentInfo& info, KTResContainerType*& container);

    /// Only the first automation control that the parameter leads.
    void Touch(size_t param) override;

    /// The main window begins with the skin that the parameter names.
    int CreateGuiAndAddToMap(KTResContainerType*& container, KCResKey& description,
                             const char* name) override;
    int CreateAdditionalGUIs() override;
    int DisposeAdditionalGUIs() override;
    /// The main window gets the skin that the parameter names, and the link what that skin has room for,
    /// unless both were loaded.
    void UpdateSkin() override;

protected:
    enum ChannelModes : int { eStereo, eDuo, eMS };
    /// Whether the user has chosen the link; until then it follows the channel mode.
    enum LinkUserModified : int { eNotModified = -1, eUserLinked, eUserUnlinked };

    // The plug-in's parameters
    virtual size_t GetBucketSkinParamID() = 0;
    virtual size_t GetSkinParamID() = 0; ///< 0: the default skin, 1: the expanded one
    virtual size_t GetLinkParamID() = 0;
    virtual size_t GetLinkUserModifiedParamID() = 0; ///< a `LinkUserModified`
    virtual size_t GetChannelModeParamID() = 0;      ///< a `ChannelModes`
    // Both may be missing: all bits set.
    virtual size_t GetTrackNameParamID() = 0; ///< its value text is the name
    virtual size_t GetBucketBypassParamID() const { return size_t(-1); }
    /// In characters.
    virtual int GetAbbreviationLengthForTrackName() { return 63; }
    virtual const char* GetTrackNameControlName() { return "Track Name"; }
    /// From any thread.
    virtual void UpdateBypassDisplay();

    // Their values in the active setup, without their fractions
    int GetSkinID() { return GetParamRealWorldInt(GetSkinParamID()); }
    int GetBucketSkinID() { return GetParamRealWorldInt(GetBucketSkinParamID()); }
    bool IsExpandedSkin() { return GetSkinID() == 1; }
    bool IsBucketExpandedSkin() { return GetBucketSkinID() == 1; }
    ChannelModes GetChannelMode() { return ChannelModes(GetParamRealWorldInt(GetChannelModeParamID())); }
    bool IsStereoMode() { return GetChannelMode() == eStereo; }
    bool IsDuoMode() { return GetChannelMode() == eDuo; }
    bool IsMSMode() { return GetChannelMode() == eMS; }
    bool IsLinked() { return GetParamBool(GetLinkParamID()); }
    LinkUserModified GetLinkUserModified() const {
        auto& self = const_cast<SuiteChildrenBaseAlg&>(*this); // plug-ins name their parameters without const
        return LinkUserModified(GetParamRealWorldInt(self.GetLinkUserModifiedParamID()));
    }
    /// 0 for a number of no parameter.
    int GetParamRealWorldInt(size_t param) const { return int(GetRealWorld(param)); }
    bool GetParamBool(size_t param) const { return GetRealWorld(param) > 0; }

    // The host and the process code hear nothing of these.
    void SetParamBool(size_t param, bool value) { SetParamRealWorldInt(param, value); }
    void SetParamRealWorldInt(size_t param, int value);
    void SetUserLink(LinkUserModified value) { SetParamRealWorldInt(GetLinkUserModifiedParamID(), value); }
    /// The link is as the user has just set it.
    void SetUserLinkFromParam() { SetUserLink(IsLinked() ? eUserLinked : eUserUnlinked); }
    /// What the user chose, or else what the channel mode wants.
    void UpdateTheLinkControl();

    void SkinChangedToDefault();
    void SkinChangedToExpanded();
    void SetTrackNameVariables(const char* text);
    /// Users name the track only until the host has done so.
    void UpdateTrackNameControlsReciveTextEnterFlag();

    ETranslateTextRetType TranslateTextToState_Self(size_t param, const KCFixedStringBase& text,
                                                    double& state) override;
    int SetTrackNameSelf(const char* key, const char* name) override;
    void SetBypassSelf() override { UpdateBypassDisplay(); }
    /// It may have been bypassed while it didn't run.
    int SetProcessActiveSelf(bool) override { return UpdateBypassDisplay(), 0; }
    KTBuffers* UpdateParamSelf(size_t param) override;
    int UpdateDisplaySelf(size_t param) override;

private:
    /// The other setup brings its own link along with its skin, and so do presets and projects, unless they
    /// leave the link alone, as undo of a skin does.
    struct KSLoads : KCAlgorithmListener {
        explicit KSLoads(SuiteChildrenBaseAlg& suite) : m_Suite(suite) {}
        void ActiveSetupChanged(EPluginSetup) override { m_Suite.KeepLink(); }
        void PresetLoaded(const Preset::CPresetInfo&) override;
        SuiteChildrenBaseAlg& m_Suite;
    };

    double GetRealWorld(size_t param) const { return GetParam(param) ? GetParamRealWorld(param) : 0; }
    /// The present skin has come with its link, or without a window.
    void KeepLink() { m_LinkedSkin = GetSkinID(); }
    void ShowSkin();

    const std::vector<KCFixedString<63>> m_SuiteSkinNames;
    KSLoads m_Loads{*this};
    std::atomic<int> m_LinkedSkin = -1; ///< the latest one whose link is settled
    bool m_HasHostTrackName = false;
    KCFixedString<127> m_ShownTrackName;
};

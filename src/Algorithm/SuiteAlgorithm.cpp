/*
 * Keeps skin, windows, stereo link and track name of an instance in step. A changed skin parameter
 * arrives in UpdateDisplaySelf and goes on to ShowSkin, which switches the main window, adjusts
 * the link if the skin is a new choice and tells the host the size. Track names come from the host
 * or from typed text, and both end in SetTrackNameVariables. Calls to the host are made through
 * RunWithoutLock, with copies of what they need.
 */
#include "Algorithm/SuiteAlgorithm.h"

#include "Automation/AutomationControl.h"
#include "Core/Utf8.h"
#include "GUI/ControlBase/GUIControl.h"
#include "GUI/Frame/SizeAndSkinPrefs.h"
#include "GUI/Frame/SkinsData.h"
#include "GUI/Frame/StandardGUI.h"
#include "Presets/PresetData.h"
#include "Presets/PresetInfo.h"
#include "Resources/ResKey.h"

#include <algorithm>

// The value is cut to a whole number, so 1.9 still shows "Duo"; whatever is neither 1 nor 2 shows
// "Stereo".
void DisplayMSMode(double, double realWorld, KCFixedStringBase& text) {
    const int mode = int(realWorld);
    text = mode == 1 ? "Duo" : mode == 2 ? "MS" : "Stereo";
}

SuiteChildrenBaseAlg::SuiteChildrenBaseAlg(const KelvoComponentInfo& info, KTResContainerType*& container)
    : cALGORITHM(info, container), m_SuiteSkinNames(Skins::GetDefaultExpandSkinNames()) {
    Broadcaster()->insert(&m_Loads);
}

// Automation

void SuiteChildrenBaseAlg::Touch(size_t param) {
    // Only the first control led by this parameter is notified; without one, nothing happens.
    RunWithoutLock([this, param] {
        for (unsigned i = 0; i < GetNumAutomationControllers(); ++i)
            if (KCAutomationControl* control = GetAutomationControl(i); control->GetLeadParamID() == param)
                return void(control->NotifyTouch(param));
    });
}

// Windows

int SuiteChildrenBaseAlg::CreateGuiAndAddToMap(KTResContainerType*& container, KCResKey& description,
                                               const char* name) {
    if (GetGUIPtr(name)) return 0;
    // The steps below run even after an error; ShowSkin copes with a missing window.
    const int error = cALGORITHM::CreateGuiAndAddToMap(container, description, name);
    if (std::string_view(name) == "Primary") {
        KeepLink();
        ShowSkin();
    }
    UpdateBypassDisplay(); // hosts may open any window alone
    return error;
}

int SuiteChildrenBaseAlg::CreateAdditionalGUIs() {
    CStandardGUI_X* main = GetGUIPtr("Primary");
    if (!main) return eGenericErr;
    constexpr const char* names[] = {"Bucket", "BucketExpand"};
    KCResKey description("GUIXML", 1000);
    int error = 0;
    for (const char* name : names)
        error |= CreateGuiAndAddToMap(main->ResourceContainer(), description, name);
    // Only when both windows were created, because the pointers are used unchecked. Errors are
    // merged bit by bit, so the result tells that something failed, not what.
    if (error == 0)
        for (const char* name : names) error |= GetGUIPtr(name)->UpdateSkin(name);
    return error;
}

int SuiteChildrenBaseAlg::DisposeAdditionalGUIs() {
    // A single | evaluates all its operands, so one failure doesn't keep the other windows from
    // being disposed of.
    return cALGORITHM::DisposeAdditionalGUIs() | DisposeGuiAndRemoveFromMap("Bucket") |
           DisposeGuiAndRemoveFromMap("BucketExpand");
}

void SuiteChildrenBaseAlg::UpdateBypassDisplay() {
    const KCAlgorithmLocker lock(*this);
    const bool isActive = !GetBypass();
    for (const auto& [name, gui] : GetStandardGUIMap()) gui->SetCurrentBasePictVec(isActive);
    // Holds 1 while the instance works and 0 while it is bypassed, the reverse of GetBypass.
    SetParamRealWorldInt(GetBucketBypassParamID(), isActive);
}

void SuiteChildrenBaseAlg::UpdateSkin() {
    ShowSkin();
    Broadcaster()->SetupTitleChanged(GetActiveSetup(), GetSetupName());
}

void SuiteChildrenBaseAlg::ShowSkin() {
    CStandardGUI_X* gui = GetGUIPtr("Primary");
    const size_t skin = size_t(GetSkinID());
    // Stored even if there is no window yet, so a window opened later with this skin doesn't count
    // as a new choice and leaves the link alone. A negative ID turns into a huge index, which the
    // range check below rejects.
    const bool isChosen = m_LinkedSkin.exchange(int(skin)) != int(skin);
    if (!gui || skin >= m_SuiteSkinNames.size() ||
        gui->GetSkinsData().GetCurrentSkinName() == KCFixedString<31>(m_SuiteSkinNames[skin]))
        return;
    gui->UpdateSkin(m_SuiteSkinNames[skin].c_str());
    // Taken after the switch, so it has the new size, and by value, so the window isn't needed any
    // more.
    struct {
        KURect<short> rect;
        KCFixedString<63> skin;
    } size{gui->GetDrawableRect(), m_SuiteSkinNames[skin]};
    // The host hears of the link, and may close the window.
    if (isChosen) IsExpandedSkin() ? SkinChangedToExpanded() : SkinChangedToDefault();
    RunWithoutLock([this, size]() mutable {
        CallHost(KPAPI_PROCESS_MEMORY::eHostGUISize, &size, const_cast<char*>("Primary"));
    });
}

// The stereo link

void SuiteChildrenBaseAlg::KSLoads::PresetLoaded(const Preset::CPresetInfo& preset) {
    const size_t link = m_Suite.GetLinkParamID();
    // The index is compared first: with the link at 12 and only 10 loadable values, there is no
    // marker to read, and such data doesn't count.
    const auto leavesLink = [&](const Preset::sPresetData* data) {
        return data->IsFor(m_Suite.GetActiveSetup()) && link < data->CountLoadable() &&
               data->GetMarker(link) == Preset::eValueIgnore;
    };
    if (std::ranges::none_of(preset.GetPresetDataVec(), leavesLink)) m_Suite.KeepLink();
}

void SuiteChildrenBaseAlg::SetParamRealWorldInt(size_t param, int value) {
    if (sCONTROL_PARAM* found = GetParam(param)) found->SetRealWorldAndUpdate(value, GetActiveSetup());
}

void SuiteChildrenBaseAlg::UpdateTheLinkControl() {
    // Until the user has chosen, the link follows the stereo mode; afterwards only the choice
    // counts.
    const LinkUserModified choice = GetLinkUserModified();
    SetParamBool(GetLinkParamID(), choice == eNotModified ? IsStereoMode() : choice == eUserLinked);
}

void SuiteChildrenBaseAlg::SkinChangedToDefault() {
    if (IsLinked()) return;
    SetParamBool(GetLinkParamID(), true); // the narrow window has no room for two sides
    NotifyAutomation(GetLinkParamID());
}

void SuiteChildrenBaseAlg::SkinChangedToExpanded() {
    const int before = GetParamRealWorldInt(GetLinkParamID());
    UpdateTheLinkControl();
    // The host hears only of a real change, not of a link that came out the same.
    if (GetParamRealWorldInt(GetLinkParamID()) != before) NotifyAutomation(GetLinkParamID());
}

// Parameters

KTBuffers* SuiteChildrenBaseAlg::UpdateParamSelf(size_t param) {
    // Only marks the parameter; UpdateDisplaySelf does the work later and clears the mark.
    SetParamToUpdateFlag(param, kRefreshDisplay);
    return nullptr;
}

int SuiteChildrenBaseAlg::UpdateDisplaySelf(size_t param) {
    if (param == GetSkinParamID() || param == GetBucketSkinParamID()) {
        // The skin comes first, so that the text entry flag reaches the controls it brings.
        UpdateSkin();
        UpdateTrackNameControlsReciveTextEnterFlag();
    }
    SetParamToUpdateFlag(param, 0); // also the mark that the new skin has set
    return 0;
}

// The track's name

int SuiteChildrenBaseAlg::SetTrackNameSelf(const char*, const char* name) {
    if (!m_HasHostTrackName) {
        // Set before the update, which reads it: from the first name by the host on, the controls
        // take no typed names.
        m_HasHostTrackName = true;
        UpdateTrackNameControlsReciveTextEnterFlag();
    }
    SetTrackNameVariables(name);
    return 0;
}

void SuiteChildrenBaseAlg::SetTrackNameVariables(const char* text) {
    sCONTROL_PARAM* param = GetParam(GetTrackNameParamID());
    if (!param) return;
    std::string name = text;
    FormatShortName(uint64_t(GetAbbreviationLengthForTrackName()), name);
    // The shortened form is remembered, since typed text is later compared with what is shown.
    m_ShownTrackName = name.c_str();
    param->SetValueString(m_ShownTrackName);
    param->UpdateParamDisplay();
}

void SuiteChildrenBaseAlg::UpdateTrackNameControlsReciveTextEnterFlag() {
    const KCAlgorithmLocker lock(*this);
    for (const auto& [name, gui] : GetStandardGUIMap())
        if (KCGUIControl* control = gui->GetControlPtrByName(GetTrackNameControlName()))
            control->SetControlFlag("ReciveTextEntery", !m_HasHostTrackName);
}

ETranslateTextRetType
SuiteChildrenBaseAlg::TranslateTextToState_Self(size_t param, const KCFixedStringBase& text, double& state) {
    const sCONTROL_PARAM* track = GetParam(param);
    if (!track || param != GetTrackNameParamID()) return eTextNotTranslated;
    // Alternates between 1 and 0, since the text itself is no number.
    state = GetRealWorld(param) == 0 ? 1 : 0; // each new name is a change that the host hears of
    // A "TextEntry" has made the text the parameter's by now.
    KCFixedString<127> present;
    track->GetValueString(present);
    // The parameter alone can't show whether the name is new, so the shown name must match as
    // well. This has to precede the next call, which overwrites both.
    if (present == text && m_ShownTrackName == text) return eTextNotTranslated;
    SetTrackNameVariables(text.c_str());
    constexpr intptr_t kTrackName = 101;
    // The host gets the full text, not the shortened one, in a copy that it may write to.
    RunWithoutLock([this, name = std::string(text.view())]() mutable {
        CallHost(KPAPI_PROCESS_MEMORY::eHostMessage, reinterpret_cast<void*>(kTrackName), name.data());
    });
    return eTextTranslated;
}

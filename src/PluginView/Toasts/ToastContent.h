#pragma once

// What is in a toast, and how it is written as XML. Texts are wide, as designers write them; a field that is
// empty or 0 isn't there.

#include "Export.h"

#include <string>
#include <vector>

namespace pugi {
class xml_node;
}

namespace kvKelvoV13_1_0_186::ToastPP {

struct CGenericText {
    std::wstring text, lang;
};

/// In place of the application's own picture.
struct CAppLogo {
    enum KECrop { eNoCrop, eCropNone, eCropCircle };
    std::wstring src, alt;
    bool addImageQuery = false;
    KECrop hintCrop = eNoCrop;
};

/// Above everything else.
struct CHeroImage {
    std::wstring src, alt;
    bool addImageQuery = false;
};

struct CGenericBinding {
    std::wstring lang, baseUri;
    bool addImageQuery = false;
    CAppLogo appLogo;
    CHeroImage hero;
    std::wstring attribution; ///< where it comes from
    std::vector<CGenericText> texts;
};

/// The layouts before the generic one: a picture and up to three lines.
struct CWin81Binding {
    std::wstring imageSrc, imageAlt, texts[3];
};

struct CVisual {
    std::wstring lang, baseUri;
    bool addImageQuery = false;
    CGenericBinding generic;
    CWin81Binding legacy;
};

struct CAudio {
    std::wstring src;
    bool loop = false, silent = false;
};

struct CButton {
    std::wstring content, arguments, imageUri, hintInputId;
};

struct KELVO_API SToastContent {
    enum KEScenario { eNoScenario, eAlarm, eReminder, eIncomingCall };
    enum KEDuration { eNoDuration, eShort, eLong };
    struct KSTime {
        int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
    };

    CVisual visual;
    CAudio audio;
    std::vector<CButton> buttons;
    KEScenario scenario = eNoScenario;
    KEDuration duration = eNoDuration;
    std::wstring launch;
    KSTime displayTimestamp;
    int legacyTemplate = 0; ///< 1 to 8: that old layout, without buttons and sound

    /// One line.
    std::wstring ToXML() const;
};

} // namespace kvKelvoV13_1_0_186::ToastPP

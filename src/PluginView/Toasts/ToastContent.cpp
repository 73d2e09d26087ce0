/*
 * Writes a toast as XML with pugixml: ToXML builds a document in memory, hands its nodes to small
 * helpers that append to them in place, and saves it as one text. Wide texts become UTF-8 on the
 * way into the document, and the finished text is widened again at the end. A legacyTemplate from
 * 1 to 8 writes just the old picture and lines; other values lead to the generic layout with its
 * sound and buttons.
 */
#include "PluginView/Toasts/ToastContent.h"

#include <cstdio>
#include <pugixml.hpp>
#include <sstream>

namespace kvKelvoV13_1_0_186::ToastPP {
namespace {

using pugi::xml_node;

void Set(xml_node node, const char* name, const std::wstring& value) {
    node.append_attribute(name).set_value(pugi::as_utf8(value).c_str());
}
void SetIf(xml_node node, const char* name, const std::wstring& value) {
    if (!value.empty()) Set(node, name, value);
}
// The type of the value chooses the overload. A string literal would land here too, since a
// pointer turns into bool before it turns into a wstring, so pass texts as std::wstring.
void SetIf(xml_node node, const char* name, bool isSet) {
    if (isSet) node.append_attribute(name).set_value("true");
}

xml_node AddText(xml_node parent, const std::wstring& text) {
    xml_node node = parent.append_child("text");
    node.text().set(pugi::as_utf8(text).c_str());
    return node;
}

template <class Image> xml_node AddImage(xml_node binding, const Image& image, const char* placement) {
    // Without a source there is no image, and the empty node returned tests false, which
    // AddBinding uses to leave out the crop.
    if (image.src.empty()) return {};
    xml_node node = binding.append_child("image");
    Set(node, "src", image.src);
    node.append_attribute("placement").set_value(placement);
    SetIf(node, "alt", image.alt);
    SetIf(node, "addImageQuery", image.addImageQuery);
    return node;
}

void AddBinding(xml_node visual, const CGenericBinding& binding) {
    xml_node node = visual.append_child("binding");
    node.append_attribute("template").set_value("ToastGeneric");
    SetIf(node, "lang", binding.lang);
    SetIf(node, "baseUri", binding.baseUri);
    SetIf(node, "addImageQuery", binding.addImageQuery);
    xml_node logo = AddImage(node, binding.appLogo, "appLogoOverride");
    // eNoCrop writes no attribute at all, while eCropNone writes an explicit "none".
    if (logo && binding.appLogo.hintCrop != CAppLogo::eNoCrop)
        logo.append_attribute("hint-crop")
            .set_value(binding.appLogo.hintCrop == CAppLogo::eCropCircle ? "circle" : "none");
    AddImage(node, binding.hero, "hero");
    if (!binding.attribution.empty())
        AddText(node, binding.attribution).append_attribute("placement").set_value("attribution");
    for (const CGenericText& text : binding.texts) SetIf(AddText(node, text.text), "lang", text.lang);
}

/// Even numbers have a picture; each pair has a line more than the one before, up to three.
void AddLegacyBinding(xml_node visual, const CWin81Binding& binding, int number) {
    // Number 6 is even, so it has a picture, and (6 + 1) / 2 is pair 3: ToastImageAndText03 with
    // two lines. Pairs 1 to 4 have 1, 2, 2 and 3 lines, which stays within the three texts of the
    // binding. The caller must have checked that the number is 1 to 8.
    const bool hasImage = number % 2 == 0;
    const int pair = (number + 1) / 2, lines = pair == 1 ? 1 : pair == 4 ? 3 : 2;
    xml_node node = visual.append_child("binding");
    node.append_attribute("template")
        .set_value(((hasImage ? "ToastImageAndText0" : "ToastText0") + std::to_string(pair)).c_str());
    if (hasImage) {
        xml_node image = node.append_child("image");
        image.append_attribute("id").set_value("1");
        Set(image, "src", binding.imageSrc);
        SetIf(image, "alt", binding.imageAlt);
    }
    for (int i = 0; i < lines; ++i) AddText(node, binding.texts[i]).append_attribute("id").set_value(i + 1);
}

} // namespace

std::wstring SToastContent::ToXML() const {
    // Both tables are indexed by the enums of SToastContent and must keep their order. The first
    // entries are for 0, which is tested below and not written.
    constexpr const char* scenarios[] = {"", "alarm", "reminder", "incomingCall"};
    constexpr const char* durations[] = {"", "short", "long"};
    pugi::xml_document document;
    xml_node toast = document.append_child("toast");
    const bool isLegacy = legacyTemplate >= 1 && legacyTemplate <= 8;
    if (isLegacy) {
        AddLegacyBinding(toast.append_child("visual"), visual.legacy, legacyTemplate);
    } else {
        if (scenario) toast.append_attribute("scenario").set_value(scenarios[scenario]);
        if (duration) toast.append_attribute("duration").set_value(durations[duration]);
        SetIf(toast, "launch", launch);
        // Year 0 means no time. The Z marks UTC and nothing is converted here, so the fields must
        // already be in UTC. Month 3 is written as 03.
        if (const KSTime& t = displayTimestamp; t.year) {
            char text[64];
            std::snprintf(text, sizeof text, "%04d-%02d-%02dT%02d:%02d:%02dZ", t.year, t.month, t.day, t.hour,
                          t.minute, t.second);
            toast.append_attribute("displayTimestamp").set_value(text);
        }
        xml_node node = toast.append_child("visual");
        SetIf(node, "lang", visual.lang);
        SetIf(node, "baseUri", visual.baseUri);
        SetIf(node, "addImageQuery", visual.addImageQuery);
        AddBinding(node, visual.generic);
        if (!audio.src.empty()) {
            xml_node sound = toast.append_child("audio");
            Set(sound, "src", audio.src);
            SetIf(sound, "loop", audio.loop);
            SetIf(sound, "silent", audio.silent);
        }
        xml_node actions = buttons.empty() ? xml_node() : toast.append_child("actions");
        for (const CButton& button : buttons) {
            xml_node action = actions.append_child("action");
            Set(action, "content", button.content);
            Set(action, "arguments", button.arguments);
            SetIf(action, "imageUri", button.imageUri);
            Set(action, "hint-inputId", button.hintInputId);
        }
    }
    std::ostringstream out;
    // The raw format adds no indents or line breaks of its own.
    document.save(out, "", pugi::format_raw | pugi::format_no_declaration);
    return pugi::as_wide(out.str());
}

} // namespace kvKelvoV13_1_0_186::ToastPP

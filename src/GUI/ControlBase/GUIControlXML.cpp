/*
 * Reads a control's state from XML, applies a new skin to an existing control and writes the state
 * back. ReadFromXMLWithAlg walks the child elements once and picks a reader by name.
 * UpdateFromXMLWithAlg walks them in the same way but mostly changes what is there: images and
 * registrations are updated in place, and elements that only ReadBehaviour knows are passed over.
 * Both use ReadPlace and JoinGroup and apply the offsets after the walk. The word tables serve
 * reading and writing alike, so their order must match the enums and image slots that they index.
 */
#include "GUI/ControlBase/GUIControl.h"

#include "Algorithm/Algorithm.h"
#include "GUI/Frame/StandardGUI.h"
#include "XML/Values.h"

#include <algorithm>

using XML::CXMLElement;

namespace {

// The number comes from the XML and decides how many images ReadSequence creates, hence a bound.
constexpr int kMaxSequenceSteps = 65'535;

constexpr const char* kDirections[] = {"none", "toggle", "vertical", "horizontal", "omni"}; // from -1 on
// A word's index is the KEDisableMode value, cast on reading and used as the index on writing.
constexpr const char* kDisableModes[] = {"WhenRequested", "WhenAllDisabled"};
// A word's index is also the slot of its image among the selection images, so another order here
// would give the images to other levels.
constexpr const char* kLevels[] = {"Idle", "Automated", "Selected", "Active", "Disabled", "Hover"};

/// The word's index; -1: it is none of them.
int Find(std::span<const char* const> words, std::string_view word) {
    const auto found = std::ranges::find(words, word);
    return found == words.end() ? -1 : int(found - words.begin());
}

void AddUnlessEmpty(CXMLElement& parent, std::unique_ptr<CXMLElement> element) {
    // An element without children is deleted with its pointer, even if it has attributes;
    // otherwise the parent takes it over.
    if (!element->m_SubElements.empty()) parent.push_back(element.release());
}
void AddRect(CXMLElement& parent, const char* name, const KURect<short>& rect) {
    XML::WriteToXML_KURect(rect, parent.Add(name));
}
void AddImage(CXMLElement& parent, const char* type, const KCBaseImage& image) {
    if (image.IsImageLoadable()) image.WriteToXML(parent.Add("Image"))->SetAttrib("Type", type);
}

/// What isn't there leaves the text.
void ReadText(const CXMLElement& element, const char* attribute, KCFixedStringBase& text) {
    if (element.AttribExists(attribute)) element.GetAttrib(attribute, text);
}
bool IsOff(const CXMLElement& element) { return element.GetAttribString("Value") == "off"; }

// ---- Sequences of images with consecutive ids ----

/// A number that makes no sense counts as absent.
void ReadSequenceSteps(const CXMLElement& image, int& steps) {
    int read = 0;
    // Only the upper bound is checked here: 70000 leaves steps as it was, while a negative number
    // gets through and both callers treat it as no images.
    if (image.GetAttrib("SequenceSteps", read) && read <= kMaxSequenceSteps) steps = read;
}
void NumberImages(const KCBaseImageVector& images, size_t first, size_t end, int resID) {
    // Counts from the start of the vector, not from first: with resID 200, image 1 gets 201 even
    // when the loop begins there.
    for (size_t i = first; i < end; ++i) images.GetImagePtr(i, 0)->SetResID(short(resID + int(i)));
}

/// The last image that has steps is the pattern; what the last one lacks, an earlier one may say.
void ReadSequence(const CXMLElement& list, KCBaseImageVector& images) {
    const CXMLElement* pattern = nullptr;
    // Both keep their values from one child to the next. An image with ResID 100 and 4 steps,
    // followed by one with only ResID 200, gives four images numbered 200 to 203, and the second
    // element is the pattern.
    int resID = 0, steps = 0;
    for (const CXMLElement* child : list.m_SubElements) {
        if (child->m_Name != "Image") continue;
        child->GetAttrib("ResID", resID);
        ReadSequenceSteps(*child, steps);
        if (steps != 0) pattern = child;
    }
    // A count above 0 implies that a pattern was found, so the loop below doesn't pass null.
    const size_t count = size_t(std::max(steps, 0));
    while (images.GetImagesVectorSize() < count) images.AddImage(new KCBaseImage(images.ResourceContainer()));
    for (size_t i = 0; i < count; ++i) images.GetImagePtr(i, 0)->UpdateFromXML(pattern);
    // Numbered last, because all images have just been updated from the same element.
    NumberImages(images, 0, count, resID);
}

/// As many images as before.
void UpdateSequence(const CXMLElement& list, KCBaseImageVector& images) {
    for (const CXMLElement* child : list.m_SubElements) {
        int steps = 0;
        ReadSequenceSteps(*child, steps);
        // The number of steps only marks the element as a sequence; the size of the vector decides
        // how many images are numbered.
        if (child->m_Name != "Image" || steps <= 0) continue;
        // Needs at least one image, which UpdateImages checks. Only the first takes over the whole
        // element; the others just get new ids.
        images.GetImagePtr(0, 0)->UpdateFromXML(child);
        NumberImages(images, 1, images.GetImagesVectorSize(), child->GetAttribInt("ResID"));
    }
}

// A level that has no image yet stays without one: a skin changes selection images here but adds
// none.
void UpdateSelectionImages(const CXMLElement& list, KCBaseImageVector& images) {
    for (const CXMLElement* child : list.m_SubElements) {
        const int level = Find(kLevels, child->GetAttribString("Type").view());
        if (child->m_Name != "Image" || level == -1) continue;
        if (KCBaseImage* image = images.GetImagePtr(size_t(level), 0)) image->UpdateFromXML(child);
    }
}

/// Several entries for one parameter stand for its registrations in their order.
void UpdateRegistrations(const CXMLElement& list, cALGORITHM* alg, KCGUIControl& control) {
    std::vector<KCParamRegistrationData>& registrations = control.GetParamRegDataVec();
    std::vector<bool> isUpdated(registrations.size());
    for (const CXMLElement* child : list.m_SubElements) {
        if (child->m_Name != "Param") continue;
        bool isArray, updateGraphics, isLead, ignoreLRB;
        KCFixedString<127> name;
        control.ReadFromXMLParameterList_Attributes(child, isArray, updateGraphics, isLead, name, ignoreLRB);
        // The algorithm gives size_t(-1) for a name that it doesn't know, and the loop below then
        // doesn't run.
        const size_t param = alg->GetParamIDFromName(name.c_str());
        for (size_t i = 0; param != size_t(-1) && i < registrations.size(); ++i) {
            // With two registrations of one parameter, the first entry updates the first and marks
            // it, so the second entry passes on to the second. A third entry finds none left and
            // has no effect.
            if (isUpdated[i] || registrations[i].GetParamID() != param) continue;
            // The entry is read into a temporary registration, from which UpdateDataForSkinChange
            // updates the real one. That one keeps its place in the vector.
            KCParamRegistrationData skin(alg, param, false, KCRegisterInfo());
            skin.ReadFromXMLForGUI(child, control.ResourceContainer(), control.GetDrawableRect());
            registrations[i].UpdateDataForSkinChange(skin);
            isUpdated[i] = true;
            break;
        }
    }
}

/// Also those that were not looked up.
void WriteDependents(CXMLElement& list, const char* kind, const std::vector<KCGUIControl*>& controls,
                     const std::vector<KCFixedString<63>>& names) {
    for (const KCGUIControl* control : controls)
        list.Add(kind, control->GetName().c_str())->SetAttrib("Class", control->GetControlClass().c_str());
    for (const auto& name : names) {
        const auto hasName = [&name](const KCGUIControl* control) { return control->GetName() == name; };
        // A name whose control is in the list was written above with its class. Writing it again
        // would make reading store it twice.
        if (std::ranges::none_of(controls, hasName)) list.Add(kind, name.c_str());
    }
}

} // namespace

// ---- Reading ----

void KCGUIControl::ReadFromXMLWithAlg(const CXMLElement* element, cALGORITHM* alg, bool updateGraphics) {
    KCFixedString<127> name = GetName();
    ReadText(*element, "Name", name);
    SetName(name);
    element->GetAttrib("Page", m_PageNumber);
    for (const CXMLElement* child : element->m_SubElements) {
        if (child->m_Name == "Class") {
            ReadText(*child, "Type", m_GUIControlClass);
            ReadFromXMLWithAlgSelf(child, alg);
        } else if (child->m_Name == "ImageList") {
            ReadImages(*child);
        } else if (child->m_Name == "ParameterList") {
            ReadFromXMLParameterList(child, alg, updateGraphics);
        } else if (child->m_Name == "Group") {
            JoinGroup(*child);
        } else if (!ReadPlace(*child, alg)) {
            // Gets what ReadPlace didn't recognise. Names that are unknown here too have no
            // effect, among them ControlRectOffset, which is left for ReadOffsets.
            ReadBehaviour(*child);
        }
    }
    // Comes after the loop so that an offset applies to the final ControlRect, wherever the two
    // stand in the XML.
    ReadOffsets(*element);
}

/// What a skin may change, too. False: the element is something else.
bool KCGUIControl::ReadPlace(const CXMLElement& element, cALGORITHM* alg) {
    const auto& name = element.m_Name;
    if (name == "ControlRect") {
        KURect<short> rect = GetDrawableRect();
        XML::ReadFromXML_KURect(&element, rect);
        SetDrawableRect(rect);
        SetOriginalRect(rect);
    } else if (name == "GeneralRect1") {
        XML::ReadFromXML_KURect(&element, m_GeneralRect1);
    } else if (name == "GeneralRect2") {
        XML::ReadFromXML_KURect(&element, m_GeneralRect2);
    } else if (name == "ControlColor") {
        // Reading needs a colour to write into, so a control that has none starts with opaque
        // black.
        if (!m_ControlColor) m_ControlColor = KCRGBAColor{0, 0, 0, 255};
        XML::ReadFromXML_KCRGBAColor(&element, *m_ControlColor);
    } else if (name == "Direction") {
        const int direction = Find(kDirections, element.m_Text);
        // The words begin at -1: "vertical" has index 2 and gives direction 1, and writing adds
        // the 1 again. An unknown word leaves the direction as it was.
        if (direction != -1) m_Direction = EControlDirection(direction - 1);
    } else if (name == "Flags") {
        ReadFromXMLFlags(&element, alg);
    } else {
        return false;
    }
    return true;
}

void KCGUIControl::ReadBehaviour(const CXMLElement& element) {
    const auto& name = element.m_Name;
    if (name == "DependentsList") {
        for (const CXMLElement* child : element.m_SubElements) {
            // Only names are stored here; the controls themselves are kept in m_Dependents and
            // m_DrawDependents.
            if (child->m_Name == "Dependent") m_DependentNames.emplace_back(child->m_Text.c_str());
            if (child->m_Name == "DrawDependent") m_DrawDependentNames.emplace_back(child->m_Text.c_str());
        }
    } else if (name == "FatherControl") {
        m_FatherControlName = element.m_Text.c_str();
    } else if (name == "MaxSelection") {
        int level = 0;
        XML::ReadFromXML_Int(&element, level);
        m_MaxSelectionLevel = unsigned(std::max(level, 0));
        // A disabled control gets the range 0 to 0. Its real maximum stays in m_MaxSelectionLevel,
        // from which WriteToXMLWithAlg takes it while the control is disabled.
        SetMinMax(0, IsDisabled() ? 0 : level);
    } else if (name == "AcceptableCharactersForTextEntry") {
        m_AcceptableCharacters = element.m_Text.c_str();
    } else if (name == "DisableMode") {
        const int mode = Find(kDisableModes, element.m_Text);
        if (mode != -1) m_DisableMode = KEDisableMode(mode);
    } else if (name == "ControlColorRect") {
        // Each such element appends a rect, which is then filled in place.
        XML::ReadFromXML_KURect(&element, m_ControlColorRects.emplace_back());
    }
}

void KCGUIControl::ReadOffsets(const CXMLElement& element) {
    for (const CXMLElement* child : element.m_SubElements) {
        if (child->m_Name != "ControlRectOffset") continue;
        KURect<short> offset;
        XML::ReadFromXML_KURect(child, offset);
        // Move is given a position, not a distance: at left 10, an offset of 5 asks for 15.
        // m_XMLRect is shifted by the same amount to keep in step.
        Move(GetDrawableRect().left + offset.left, GetDrawableRect().top + offset.top);
        m_XMLRect.Offset(offset.left, offset.top);
    }
}

void KCGUIControl::JoinGroup(const CXMLElement& element) {
    KCFixedString<63> name;
    // A group without a name is ignored. Otherwise the group is created on first use, and its name
    // is remembered for writing and for leaving it when the skin changes.
    if (!element.GetAttrib("Name", name)) return;
    if (!GetGUI()->GroupExists(name)) GetGUI()->GroupAdd(name);
    GetGUI()->GroupAddControl(name, this);
    m_GroupNames.push_back(name);
}

void KCGUIControl::ReadFromXMLParameterList_Registration(const CXMLElement* param,
                                                         KCParamRegistrationData& registration) {
    registration.ReadFromXMLForGUI(param, ResourceContainer(), GetDrawableRect());
}

void KCGUIControl::ReadImages(const CXMLElement& list) {
    const KCFixedString<63> type = list.GetAttribString("Type");
    // A list with one of these types describes a whole layer and ends here; "off" empties the
    // layer. Other lists hold a mixture that is sorted out child by child below.
    if (type == "BackGround" || type == "ForeGround") {
        KCBaseImageVector& images = type == "BackGround" ? m_BackgroundImages : m_ForegroundImages;
        return IsOff(list) ? images.Clear() : images.ReadFromXML(&list);
    }
    for (const CXMLElement* child : list.m_SubElements) {
        if (child->m_Name == "Selection") ReadSelectionImages(child, m_SelectionImages);
        if (child->m_Name == "AdditionalImages") {
            // The sequence is built before the hook is called, so an override finds the images in
            // place.
            ReadSequence(*child, m_AdditionalImages);
            ReadFromXMLAdditionalBitmapListSelf(child);
        }
        // ReadMask does its reading inside this condition: a mask is finished here, and only other
        // images go on to the foreground test.
        if (child->m_Name != "Image" || ReadMask(*child)) continue;
        if (child->GetAttribString("Type") == "ForeGround") m_ForegroundImages.AddFromXML_OneImage(child);
    }
}

// Returns true when the image was a mask and has been read; false leaves it to the caller.
bool KCGUIControl::ReadMask(const CXMLElement& image) {
    const KCFixedString<63> type = image.GetAttribString("Type");
    if (type != "AlphaSelection" && type != "ScaleMarksMask") return false;
    (type == "AlphaSelection" ? m_AlphaSelection : m_ScaleMarksMask).ReadFromXML(&image);
    return true;
}

void KCGUIControl::ReadSelectionImages(const CXMLElement* list, KCBaseImageVector& images) {
    for (const CXMLElement* child : list->m_SubElements) {
        const int level = Find(kLevels, child->GetAttribString("Type").view());
        // The first image for a level wins: once its slot is filled, later ones are skipped.
        if (child->m_Name != "Image" || level == -1 || images.GetImagePtr(size_t(level), 0)) continue;
        auto image = std::make_unique<KCBaseImage>(ResourceContainer());
        image->ReadFromXML(child);
        // The vector owns the image only after a successful insert; otherwise the unique_ptr
        // deletes it.
        if (images.InsertImage(image.get(), size_t(level)) == eNoErr) image.release();
    }
}

// ---- A new skin ----

void KCGUIControl::UpdateFromXMLWithAlg(const CXMLElement* element, cALGORITHM* alg, bool keepHidden) {
    // The old state is remembered and the flag cleared before the walk, so that afterwards the
    // flag tells what the new skin says.
    const bool wasHidden = GetControlFlag(eControlFlagHidden);
    KCBaseControl::SetControlFlag("Hidden", false);
    // Unlike on first reading, a skin without a page puts the control on page 0 instead of leaving
    // its page.
    m_PageNumber = 0;
    element->GetAttrib("Page", m_PageNumber);
    // A new ControlRect makes the old general rects void. They are reset before the walk, or those
    // that the skin itself brings would be lost.
    if (element->SubElement("ControlRect")) m_GeneralRect1 = m_GeneralRect2 = {};
    bool hasLeftGroups = false;
    for (const CXMLElement* child : element->m_SubElements) {
        if (child->m_Name == "Class") {
            ReadText(*child, "Type", m_GUIControlClass);
            UpdateFromXMLWithAlgSelf(child, alg);
        } else if (child->m_Name == "ImageList") {
            UpdateImages(*child);
            Resize(GetDrawableRect().Width(), GetDrawableRect().Height());
        } else if (child->m_Name == "ParameterList") {
            UpdateRegistrations(*child, alg, *this);
        } else if (child->m_Name == "Group") {
            // The first Group element makes the control leave all its old groups, and later ones
            // only join. A skin without Group elements leaves the membership alone. The exchange
            // empties m_GroupNames before JoinGroup fills it again.
            if (!std::exchange(hasLeftGroups, true))
                for (const auto& name : std::exchange(m_GroupNames, {}))
                    GetGUI()->GroupRemoveControl(name, this);
            JoinGroup(*child);
        } else {
            // The result is ignored on purpose: dependents, selection range and the other things
            // in ReadBehaviour don't change with the skin.
            ReadPlace(*child, alg);
        }
    }
    ReadOffsets(*element);

    const bool isHidden = GetControlFlag(eControlFlagHidden);
    if (wasHidden && !isHidden) ClearDisabled();
    if (!isHidden) FollowDisabledParams();
    // Asked only after the two calls above, as they may change whether the control is disabled.
    const bool hidesItself = IsDisabled() && GetControlFlag(eControlFlagHideWhenDisabled);
    const bool isOnPage = GetGUI()->IsPageShown(m_PageNumber);
    // The conditional operator binds more weakly than ||, so one of the four reasons is enough to
    // hide the control; it is shown only when none applies.
    keepHidden || isHidden || hidesItself || !isOnPage ? Hide() : Show();
    FinishCreateSelf();
}

void KCGUIControl::UpdateImages(const CXMLElement& list) {
    if (list.AttribExists("Type")) {
        // Among lists with a type only the background follows the skin; a "ForeGround" list is
        // passed over.
        if (list.GetAttribString("Type") != "BackGround") return;
        return IsOff(list) ? m_BackgroundImages.Clear() : m_BackgroundImages.UpdateFromXML(&list);
    }
    for (const CXMLElement* child : list.m_SubElements) {
        if (child->m_Name == "Selection") UpdateSelectionImages(*child, m_SelectionImages);
        // UpdateSequence writes to the first image without a check, so an empty vector must not
        // get there.
        if (child->m_Name == "AdditionalImages" && !m_AdditionalImages.Empty()) {
            UpdateSequence(*child, m_AdditionalImages);
            UpdateXMLAdditionalBitmapListSelf(child);
        }
        if (child->m_Name != "Image" || ReadMask(*child)) continue;
        // Only the current foreground image is updated; without one, the element has no effect.
        KCBaseImage* image = m_ForegroundImages.GetCurrentImage();
        if (image && child->GetAttribString("Type") == "ForeGround") image->UpdateFromXML(child);
    }
}

// ---- Writing ----

CXMLElement* KCGUIControl::WriteToXMLWithAlg(CXMLElement* element, cALGORITHM* alg) const {
    element->SetAttrib("Name", GetName().c_str());
    element->SetAttrib("Page", m_PageNumber);
    CXMLElement* controlClass = element->Add("Class");
    controlClass->SetAttrib("Type", m_GUIControlClass.c_str());
    WriteToXMLWithAlgSelf(controlClass, alg);

    auto dependents = std::make_unique<CXMLElement>("DependentsList");
    WriteDependents(*dependents, "Dependent", m_Dependents, m_DependentNames);
    WriteDependents(*dependents, "DrawDependent", m_DrawDependents, m_DrawDependentNames);
    AddUnlessEmpty(*element, std::move(dependents));
    if (!m_FatherControlName.empty()) element->Add("FatherControl", m_FatherControlName.c_str());
    const int maxSelection = m_Disabled ? int(m_MaxSelectionLevel) : GetMaxSelection();
    element->Add("MaxSelection", maxSelection, std::dec);
    if (m_Direction != eDirectionNone) element->Add("Direction", kDirections[m_Direction + 1]);
    for (const auto& name : m_GroupNames) element->Add("Group")->SetAttrib("Name", name.c_str());
    element->Add("DisableMode", kDisableModes[m_DisableMode]);

    // Built apart from the tree, so that a control without flags leaves no empty element behind.
    auto flags = std::make_unique<CXMLElement>("Flags");
    WriteFlags(*flags);
    if (GetSelectableFlag(eNoMultipleSelection)) flags->Add("NoMultipleSelection");
    if (GetSelectableFlag(eAllowShiftMod)) flags->Add("AllowShiftMod");
    AddUnlessEmpty(*element, std::move(flags));

    const KURect<short>& rect = GetDrawableRect();
    const auto isSet = [](const KURect<short>& r) {
        // One coordinate above 0 is enough: a rect of zeros isn't written, while one with only its
        // right edge at 20 is.
        return std::max({r.left, r.top, r.right, r.bottom}) > 0;
    };
    if (isSet(rect)) AddRect(*element, "ControlRect", rect);
    // A general rect that equals the control's own is left out.
    if (isSet(m_GeneralRect1) && m_GeneralRect1 != rect) AddRect(*element, "GeneralRect1", m_GeneralRect1);
    if (isSet(m_GeneralRect2) && m_GeneralRect2 != rect) AddRect(*element, "GeneralRect2", m_GeneralRect2);
    WriteImages(*element);
    WriteParameterList(*element);
    return element;
}

void KCGUIControl::WriteImages(CXMLElement& element) const {
    // Each layer gets a list of its own with a type, the form that ReadImages takes as a whole
    // layer.
    const std::pair<const char*, const KCBaseImageVector&> layers[] = {{"BackGround", m_BackgroundImages},
                                                                       {"ForeGround", m_ForegroundImages}};
    for (const auto& [type, images] : layers) {
        if (images.Empty()) continue;
        CXMLElement* list = element.Add("ImageList");
        list->SetAttrib("Type", type);
        images.WriteToXML(list);
    }

    // Masks, additional and selection images share one list without a type, by which ReadImages
    // tells it from the layers.
    auto list = std::make_unique<CXMLElement>("ImageList");
    AddImage(*list, "AlphaSelection", m_AlphaSelection);
    AddImage(*list, "ScaleMarksMask", m_ScaleMarksMask);
    if (!m_AdditionalImages.Empty()) {
        CXMLElement* additional = list->Add("AdditionalImages");
        // Only the first image is written, together with the count: four images become one element
        // with 4 steps, from which ReadSequence builds the others with consecutive ids.
        m_AdditionalImages.GetImagePtr(0, 0)
            ->WriteToXML(additional->Add("Image"))
            ->SetAttrib("SequenceSteps", int(m_AdditionalImages.GetImagesVectorSize()));
        WriteFromXMLAdditionalBitmapListSelf(additional);
    }
    WriteSelectionImages(*list, m_SelectionImages);
    AddUnlessEmpty(element, std::move(list));
}

// Levels without an image are skipped, and AddImage also drops images that can't be loaded. If
// nothing remains, the Selection element is left out as well.
void KCGUIControl::WriteSelectionImages(CXMLElement& parent, const KCBaseImageVector& images) {
    auto selection = std::make_unique<CXMLElement>("Selection");
    for (size_t level = 0; level < std::size(kLevels); ++level)
        if (const KCBaseImage* image = images.GetImagePtr(level, 0))
            AddImage(*selection, kLevels[level], *image);
    AddUnlessEmpty(parent, std::move(selection));
}

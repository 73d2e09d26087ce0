/*
 * Records what an editor does to living controls and later writes it into a copy of the stored
 * GUIXML description. Of hands out one record per control and skin, which has to be asked for
 * before the control changes; ForgetControl and Drop keep the records in step with controls that
 * go and edits that are given up. Store takes the records that aren't dropped, and for each one
 * expands the templates the control comes from, finds its entry and alters or deletes it. The
 * resource is updated once, after the last record, and changes without a place are reported to the
 * user.
 */
#include "GUI/Editor/GUIChanges.h"

#include "Components/ComponentFilter.h"
#include "Core/Logger.h"
#include "Core/Utf8.h"
#include "GUI/ControlBase/GUIControl.h"
#include "GUI/Frame/SkinsData.h"
#include "GUI/Frame/StandardGUI.h"
#include "PluginView/Dialogs.h"
#include "Resources/ResourceManager.h"
#include "Resources/XMLResources.h"
#include "XML/Element.h"
#include "XML/Templatizer.h"
#include "XML/TreeBuilder.h"
#include "XML/TreeText.h"
#include "XML/Values.h"

#include <algorithm>
#include <string>

using XML::CXMLElement;

namespace {

// ---- Templates ----

std::string TextOf(const CXMLElement& element) {
    std::string text;
    XML::AppendTreeText(text, element, false, false, 0);
    return text;
}

/// Expands a description's elements one by one. Each knows the templates and variables of those before it.
class KCExpander {
public:
    // The GUITree wrapper gives the text a single root even when a segment expands to several
    // elements; those are the sub-elements of the result. The templatizer is kept between calls,
    // so segments have to come in document order.
    std::unique_ptr<CXMLElement> Expand(const CXMLElement& segment) {
        std::string text = "<GUITree>" + TextOf(segment) + "</GUITree>";
        m_Templatizer.read_from_str(text);
        m_Templatizer.write_to_str(text);
        auto expanded = std::make_unique<CXMLElement>();
        XML::CXMLTreeBuilder(*expanded).BuildFromSingleBuffer(text.data(), text.size());
        return expanded;
    }

private:
    PugiXML::KCXMLTemplatizer m_Templatizer;
};

bool IsNamedAnyOf(const CXMLElement& element, std::initializer_list<const char*> names) {
    return std::ranges::any_of(names, [&](const char* name) { return element.m_Name == name; });
}

/// The entry of a control, as this component sees the description, and what it stands in.
struct KSEntry {
    CXMLElement *parent = nullptr, *element = nullptr;
};
// The index counts down over the whole search, nested lists included: with 1, the first match
// makes it 0 and the second is returned. It is left changed, so callers pass a copy.
KSEntry FindEntry(const KelvoComponentInfo& component, CXMLElement& parent, const char* name, size_t& index) {
    for (CXMLElement* child : parent.m_SubElements) {
        if (!IsForComponent(component, *child)) continue;
        if (child->m_Name == "cCONTROLLER" && child->GetAttribString("Name") == name && index-- == 0)
            return {&parent, child};
        if (child->m_Name != "Control_List") continue;
        if (const KSEntry found = FindEntry(component, *child, name, index); found.element) return found;
    }
    return {};
}

/// What templates make of an instance, when the control is in there and this component sees the same of it:
/// it may have templates of its own. Null: the instance stays.
std::unique_ptr<CXMLElement> WriteOut(const KelvoComponentInfo& component, const CXMLElement& instance,
                                      KCExpander& all, KCExpander& own, const char* name) {
    // Expanded before any early return, even for other components, because later children may use
    // the templates and variables in this one. The expander own, further down, learns only what
    // this component sees.
    std::unique_ptr<CXMLElement> expanded = all.Expand(instance);
    if (!IsForComponent(component, instance)) return nullptr;
    CXMLElement filtered(instance);
    FilterXMLByComponentInfo(component, filtered);
    const std::unique_ptr<CXMLElement> seen = own.Expand(filtered);
    size_t first = 0;
    if (!IsNamedAnyOf(instance, {"Instance", "InstanceArray"}) ||
        !FindEntry(component, *expanded, name, first).element)
        return nullptr;
    // The two ways must agree: expand and then filter, or filter and then expand. If they differ,
    // writing out the expansion would change what this component sees.
    filtered = *expanded;
    FilterXMLByComponentInfo(component, filtered);
    return TextOf(filtered) == TextOf(*seen) ? std::move(expanded) : nullptr;
}

void WriteOutInstances(const KelvoComponentInfo& component, CXMLElement& root, const char* name) {
    KCExpander all, own;
    std::vector<CXMLElement*> children;
    for (CXMLElement* child : root.m_SubElements) {
        const std::unique_ptr<CXMLElement> expanded = WriteOut(component, *child, all, own, name);
        if (!expanded) {
            children.push_back(child);
            continue;
        }
        for (CXMLElement* made : std::exchange(expanded->m_SubElements, {})) {
            CopyComponents(*child, *made);
            // What an expansion leaves of these means nothing, and would now.
            if (IsNamedAnyOf(*made, {"Template", "AccumVar", "ConfigVar", "InstanceArray"}))
                delete made;
            else
                children.push_back(made);
        }
        delete child;
    }
    // Until this line the root still lists instances that are already deleted, so nothing may walk
    // it inside the loop.
    root.m_SubElements = std::move(children);
}

// ---- Deleted controls ----

void Delete(CXMLElement& parent, CXMLElement* child) {
    std::erase(parent.m_SubElements, child);
    delete child;
}

bool HasEntry(const CXMLElement& parent, const char* name) {
    return std::ranges::any_of(parent.m_SubElements, [&](const CXMLElement* child) {
        return (child->m_Name == "cCONTROLLER" && child->GetAttribString("Name") == name) ||
               HasEntry(*child, name);
    });
}

/// From the orders of the Tab key, unless another component has a control of this name.
void DeleteFromOrders(CXMLElement& root, const char* name) {
    // Expanded, because a control of this name may come from a template. The deleted entry is
    // already out of the tree by now, and a remaining namesake in this component keeps the orders
    // as well.
    KCExpander expander;
    for (const CXMLElement* child : root.m_SubElements)
        if (HasEntry(*expander.Expand(*child), name)) return;
    for (CXMLElement* list : root.m_SubElements) {
        if (!(list->m_Name == "TabOrder_List")) continue;
        for (CXMLElement* order : list->m_SubElements)
            for (CXMLElement* control : std::vector(order->m_SubElements))
                if (control->GetAttribString("Name") == name) Delete(*order, control);
    }
}

// ---- Changed ones ----

/// The last one, which counts.
CXMLElement* Find(const KelvoComponentInfo& component, const CXMLElement& parent, const char* name) {
    for (auto child = parent.m_SubElements.rbegin(); child != parent.m_SubElements.rend(); ++child)
        if ((*child)->m_Name == name && IsForComponent(component, **child)) return *child;
    return nullptr;
}

/// The type stands at the image, or at a list that has nothing else.
bool StorePicture(const KelvoComponentInfo& component, const CXMLElement& list,
                  const KCGUIChanges::KSPicture& picture, bool isOfType = false) {
    const auto hasType = [&](const CXMLElement& element) {
        return element.GetAttribString("Type") == picture.type;
    };
    // The type is handed down: once a list has it, images at any depth below match without one of
    // their own.
    isOfType |= hasType(list);
    for (CXMLElement* child : list.m_SubElements) {
        if (!IsForComponent(component, *child)) continue;
        if (!(child->m_Name == "Image")) {
            if (StorePicture(component, *child, picture, isOfType)) return true;
            continue;
        }
        int id = -1;
        child->GetAttrib("ResID", id);
        // The number has to be the one before the change. Pictures are stored in order, so 100 to
        // 101 and then 101 to 102 ends at 102.
        if (id != picture.before || !(isOfType || hasType(*child))) continue;
        child->SetAttrib("ResID", picture.now);
        return true;
    }
    return false;
}

/// As the rectangle has its other numbers.
void SetNumber(CXMLElement& rect, const char* name, int value) {
    // A rectangle without sub-elements, a new one included, takes the number as an attribute; else
    // the number is the text of a sub-element, added if it is missing.
    if (rect.m_SubElements.empty()) return rect.SetAttrib(name, value);
    CXMLElement* number = rect.SubElement(name);
    if (!number) number = rect.Add(name);
    number->m_Text = std::to_string(value);
}

/// Moves the control for the components that have it at this place.
void AddOffset(CXMLElement& entry, const CXMLElement& place, KCPoint2D<int> distance) {
    // Each within the other means exactly the same components. An offset for a wider set would
    // move the control for others as well.
    const auto isForThem = [&](const CXMLElement* child) {
        return child->m_Name == "ControlRectOffset" && IsWithinComponents(*child, place) &&
               IsWithinComponents(place, *child);
    };
    const auto found = std::ranges::find_if(entry.m_SubElements, isForThem);
    CXMLElement* offset = found == entry.m_SubElements.end() ? nullptr : *found;
    if (!offset) CopyComponents(place, *(offset = entry.Add("ControlRectOffset")));
    KURect<int> rect;
    XML::ReadFromXML_KURect(offset, rect);
    SetNumber(*offset, "left", rect.left + distance.x);
    SetNumber(*offset, "top", rect.top + distance.y);
}

/// All that belongs to the control goes along. Offsets add up; of several places the last one counts.
void StoreMove(const KelvoComponentInfo& component, CXMLElement& entry, KCPoint2D<int> distance) {
    // A copy, as AddOffset may add to the entry's own list while the iterator later still points
    // into this one.
    const std::vector<CXMLElement*> children = entry.m_SubElements;
    const CXMLElement everywhere;
    const CXMLElement* place = Find(component, entry, "ControlRect");
    auto later = std::ranges::find(children, place);
    if (!place) place = &everywhere;
    const CXMLElement* moved = Find(component, entry, "ControlRectOffset");
    if (!moved || !IsWithinComponents(*moved, *place)) moved = place;
    AddOffset(entry, *moved, distance);
    // The offset just added would also shift components that have a ControlRect further down. For
    // a move by 5 they get -5, which leaves them where they were.
    for (; later != children.end(); ++later)
        if (*later != place && (*later)->m_Name == "ControlRect" && IsWithinComponents(**later, *moved))
            AddOffset(entry, **later, -distance); // they have a place of their own
}

/// As the loader reads it.
bool IsDoubleSize(const CXMLElement& root) {
    const KCFixedString<63> value = root.GetAttribString("DoubleSizeGUI");
    return !value.empty() && std::string_view("1tTyY").find(value.c_str()[0]) != std::string_view::npos;
}

/// False: the description has no entry for the control, or for its picture.
bool StoreChange(const KCGUIChanges::KSChange& change, const KelvoComponentInfo& component,
                 CXMLElement& root) {
    const char* const name = change.name.c_str();
    // Comes first, so that the control has an entry of its own instead of sharing a template.
    WriteOutInstances(component, root, name);
    size_t index = change.index;
    const auto [parent, entry] = FindEntry(component, root, name, index);
    if (!entry) return false;
    if (change.isDeleted) {
        Delete(*parent, entry);
        DeleteFromOrders(root, name);
        return true;
    }
    // Numbers in a double-size description are twice those on screen: a move from left 10 to 13
    // adds 6 to the offset.
    const int scale = IsDoubleSize(root) ? 2 : 1;
    if (change.now.TopLeft() != change.before.TopLeft())
        StoreMove(
            component, *entry,
            {scale * (change.now.left - change.before.left), scale * (change.now.top - change.before.top)});
    if (change.now.Width() != change.before.Width() || change.now.Height() != change.before.Height()) {
        CXMLElement* rect = Find(component, *entry, "ControlRect");
        if (!rect) rect = entry->Add("ControlRect");
        SetNumber(*rect, "width", scale * change.now.Width());
        SetNumber(*rect, "height", scale * change.now.Height());
    }
    // Goes on after a picture without a place, so the others are still stored; the result is
    // false, yet what was stored stays.
    bool isStored = true;
    const auto& children = entry->m_SubElements; // of the lists of one type the last one counts
    for (const KCGUIChanges::KSPicture& picture : change.pictures)
        isStored &= std::any_of(children.rbegin(), children.rend(), [&](const CXMLElement* child) {
            return child->m_Name == "ImageList" && IsForComponent(component, *child) &&
                   StorePicture(component, *child, picture);
        });
    return isStored;
}

void TellLost(CStandardGUI_X& gui, const std::string& names) {
    KELVO_LOG(eLogError, "KCGUIChanges::Store", "no place in the description for" << names.c_str());
    PluginViewManager::KCGetUserTextCreateOpts alert;
    alert.view = gui.GetPluginView();
    alert.title = "GUI Editor";
    const std::string text = "The GUI's description has no place for the changes of" + names;
    alert.message = std::string(UTF8Cut(text, alert.message.max_size())).c_str();
    PluginViewManager::AlertBox(alert);
}

} // namespace

// ---- What was changed ----

KCGUIChanges::KSChange& KCGUIChanges::Of(CStandardGUI_X& gui, const KCGUIControl* control) {
    KCFixedString<31> skin = gui.GetSkinsData().GetCurrentSkinName();
    if (skin == "Default") skin.clear();
    for (KSChange& change : m_Changes) {
        if (change.control != control || change.skin != skin) continue;
        change.isDropped = false;
        return change;
    }
    // Counts the namesakes before the control: the third control called Knob gets 2.
    size_t index = 0;
    for (size_t i = 0; i < gui.GetNumGUIControllers() && gui.GetControlPtrByIndex(i) != control; ++i)
        index += gui.GetControlPtrByIndex(i)->GetName() == control->GetName();
    std::erase_if(m_Changes, [&](const KSChange& change) { // the plug-in has made the control anew
        return !change.control && !change.isDeleted && change.name == control->GetName() &&
               change.index == index && change.skin == skin;
    });
    // Both rectangles start out equal, so an untouched record stores no move or size. In a deque
    // the returned reference stays valid when further records are added, but not when some are
    // erased.
    const KURect<short>& rect = control->GetDrawableRect();
    return m_Changes.emplace_back(KSChange{control->GetName(), index, skin, control, rect, rect});
}

void KCGUIChanges::ForgetControl(const KCGUIControl* control) {
    // The record itself stays for Store. Without the null, a new control at the same address would
    // be taken for this one.
    for (KSChange& change : m_Changes)
        if (change.control == control) change.control = nullptr;
}

void KCGUIChanges::Drop() {
    std::erase_if(m_Changes, [](const KSChange& change) { return !change.control; });
    // A kept record still has its first rectangle, so going on with the control measures from
    // there and not from where the dropped edit left it.
    for (KSChange& change : m_Changes) change.isDropped = true;
}

// ---- Storing ----

void KCGUIChanges::Store(CStandardGUI_X& gui) {
    std::deque<KSChange> changes;
    // Dropped records go back into m_Changes; the others leave it for good, even if storing fails.
    for (KSChange& change : std::exchange(m_Changes, {}))
        (change.isDropped ? m_Changes : changes).push_back(std::move(change));
    if (changes.empty()) return;

    CXMLElement* stored = nullptr;
    KTResourceType* resource = nullptr;
    if (const int error =
            GetXMLResource(gui.ResourceContainer(), KCResKey("GUIXML", 1000), stored, resource)) {
        KELVO_LOG(eLogError, "KCGUIChanges::Store",
                  "there is no description to change: " << KTErrName(error));
        return;
    }
    // All changes go into a copy, which is deleted with this pointer unless the resource has taken
    // it over.
    auto changed = std::make_unique<CXMLElement>(*stored);
    std::string lost;
    for (const KSChange& change : changes) {
        if (change.name.empty()) continue; // its entry can't be told from others
        // Changes under a skin other than Default are never written; they go straight to the
        // report.
        if (change.skin.empty() && StoreChange(change, gui.GetCD(), *changed)) continue;
        lost.append("\n").append(change.name.view());
        if (!change.skin.empty()) lost.append(" (skin ").append(change.skin.view()).append(")");
    }
    // The resource keeps its retain: released, it would forget the change before it is written.
    if (RM::UpdateResource(resource, changed.get(), 1) == eNoErr) changed.release();
    // Comes last, as messages run during the alert and may bring new changes; by now the records
    // and the resource are done with.
    if (!lost.empty()) TellLost(gui, lost);
}

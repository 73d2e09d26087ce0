/*
 * Runs a dialog that shows a YAML text as a tree, narrows it as the user types and returns the
 * chosen entry as a path. ActivateFilteredTreeDialog parses the text and checks its size before
 * the dialog opens; KSTreeDialog then handles the messages and refills the tree when the filter
 * changes. The hooks on the filter field and the tree pass the focus between them and reach the
 * same KSTreeDialog through their data pointer. That object and the parsed entries live on the
 * stack of ActivateFilteredTreeDialog, so they must outlast the dialog.
 */
#include "PluginView/FilteredTree.h"

#include "Core/Errors.h"
#include "Core/Utf8.h"
#include "Platform/dialogs.h"
#include "Platform/input.h"
#include "Platform/tree.h"
#include "PluginView/PluginView.h"
#include "Resources/ResourceManager.h"

#include <algorithm>
#include <yaml-cpp/yaml.h>

namespace kvKelvoV13_1_0_186::PluginViewManager {

namespace {

using Item = platform::tree::item;

constexpr int kDialog = 110, kCancelButton = 1017, kFilterField = 1030, kTree = 1031;

/// Whether each word of the filter is somewhere in the text. Blanks side by side enclose a word that is
/// nowhere.
bool Matches(const std::string& text, const char* filter) {
    KCFixedString<255> name(text.c_str()), words(filter);
    name.to_lower();
    words.to_lower();
    for (std::string_view rest = words.view(); !rest.empty();) {
        const std::string_view word = rest.substr(0, rest.find(' '));
        if (word.empty() || name.view().find(word) == std::string_view::npos) return false;
        // Takes the word and its blank, but no more than is left: "ab cd" loses 3 characters, then
        // min(3, 2) = 2.
        rest.remove_prefix(std::min(word.size() + 1, rest.size()));
    }
    return true;
}

/// An entry of a text can be a part of itself: such a text has no end.
bool HasEnd(const YAML::Node& node, int depth, int& left) {
    // depth bounds one branch, left the visits of the whole walk. Starting with depth 100, a
    // hundred levels pass; left starts at 65535 and reaches 0 at the 65535th visit, so 65534 are
    // the most. A node reached twice counts twice.
    if (depth == 0 || --left == 0) return false;
    for (const auto& child : node) {
        const YAML::Node& value = node.IsMap() ? child.second : child;
        if (!HasEnd(value, depth - 1, left)) return false;
    }
    return true;
}

class KCFilteredDialogTree {
public:
    /// Throws for a text that is no YAML.
    explicit KCFilteredDialogTree(const char* yamlText) {
        if (!yamlText) throw int{eExceptionErr};
        m_Root = YAML::Load(yamlText);
        int left = kMostNodes;
        // AddNode recurses without a limit of its own, so the text must pass this check first.
        if (!HasEnd(m_Root, kDeepestNode, left)) throw int{eExceptionErr};
    }

    void FillTree(const char* filter, platform::tree& tree) const {
        while (!tree.root.items.empty()) tree.remove(*tree.root.items.back());
        // Only the value of the root map's first entry is shown; its key isn't. A root that is
        // empty or no map leaves the tree empty.
        if (m_Root.IsMap() && m_Root.size() != 0) AddNode(m_Root.begin()->second, filter, tree, tree.root);
    }

private:
    static constexpr int kMostNodes = 65535, kDeepestNode = 100;

    /// The last item that came below `outer`; null: nothing matches.
    static Item* AddNode(const YAML::Node& node, const char* filter, platform::tree& tree, Item& outer) {
        Item* last = nullptr;
        if (node.IsScalar() && Matches(node.Scalar(), filter)) last = &tree.add(outer, node.Scalar());
        // The elements of a sequence go straight below outer, with no level of their own.
        if (node.IsSequence())
            for (const YAML::Node& element : node)
                if (Item* added = AddNode(element, filter, tree, outer)) last = added;
        if (!node.IsMap()) return last;

        for (const auto& pair : node) {
            const std::string& name = pair.first.Scalar();
            Item& folder = tree.add(outer, name);
            const bool isWanted = Matches(name, filter); // with all that is in it
            // AddNode has to stand left of ||, or a wanted folder would stay unfilled; isWanted
            // keeps one that has no content. With Bass: [Deep] and Lead: [Soft], the filter "lead"
            // removes Bass and keeps Lead with Soft.
            if (AddNode(pair.second, isWanted ? "" : filter, tree, folder) || isWanted)
                last = &folder;
            else
                tree.remove(folder);
        }
        // Of the folders in a map only the last that stays is opened.
        if (last) last->open = true;
        return last;
    }

    YAML::Node m_Root;
};

/// While the dialog is open.
struct KSTreeDialog {
    const KCFilteredDialogTree& entries;
    KCTreeDialogCreateOpts& options;
    platform::window* const view; ///< it may close as the dialog takes its focus
    platform::window *dialog = nullptr, *filter = nullptr, *list = nullptr;
    platform::tree* tree = nullptr; ///< what the list shows

    void Start(platform::window* started);
    bool Handle(uint32_t number, uint64_t a);
    /// What opens others can't be chosen.
    void Choose();
};

/// Down leads from the filter to the tree.
int64_t HandleFilter(platform::window* window, uint32_t number, uint64_t a, int64_t b, uint64_t, void* data) {
    if (number != platform::msg::key_down || a != platform::keys::down)
        return platform::next_hook(window, number, a, b);
    platform::set_focus(static_cast<KSTreeDialog*>(data)->list);
    return 0;
}

/// Up leads from its first row back, Return and a double click choose.
int64_t HandleTree(platform::window* window, uint32_t number, uint64_t a, int64_t b, uint64_t, void* data) {
    auto& self = *static_cast<KSTreeDialog*>(data);
    const Item* selected = self.tree->selected;
    const bool isFirst = selected && selected == self.tree->root.items.front().get();
    if (number == platform::msg::key_down && a == platform::keys::up && isFirst)
        platform::set_focus(self.filter);
    else if (number == platform::msg::left_double ||
             (number == platform::msg::key_up && a == platform::keys::enter))
        self.Choose();
    else
        return platform::next_hook(window, number, a, b);
    return 0;
}

void KSTreeDialog::Start(platform::window* started) {
    dialog = started;
    filter = platform::item(dialog, kFilterField);
    list = platform::item(dialog, kTree);
    tree = platform::tree_in(list);
    // Ends the dialog before the hooks are set, since HandleTree uses the tree without a test.
    if (!tree) return platform::end_dialog(dialog, eGenericErr);
    platform::point at{options.location.x, options.location.y};
    if (!platform::to_screen(view, at)) at = {};
    platform::place(dialog, {at.x, at.y, at.x, at.y}, platform::place_no_size);
    platform::set_property(dialog, "placed", dialog);
    platform::add_hook(filter, HandleFilter, 0, this);
    platform::add_hook(list, HandleTree, 0, this);
    entries.FillTree("", *tree);
}

void KSTreeDialog::Choose() {
    const Item* chosen = tree->selected;
    if (!chosen || !chosen->items.empty()) return;
    std::string path = chosen->text;
    // The walk ends below the root, whose outer is null, so the root's text stays out. With "/" as
    // separator, Soft in Pads in Lead gives Pads/Soft, then Lead/Pads/Soft.
    for (const Item* outer = chosen->outer; outer->outer; outer = outer->outer)
        path = outer->text + options.separator.c_str() + path;
    path.resize(UTF8Cut(path, options.result.capacity()).size());
    options.result = path.c_str();
    platform::end_dialog(dialog, eNoErr);
}

bool KSTreeDialog::Handle(uint32_t number, uint64_t a) {
    if (number != platform::msg::command) return false;
    if (a == platform::command_cancel || a == kCancelButton) platform::end_dialog(dialog, eUserCanceled);
    // The lower 16 bits of the value hold the control's number, the bits above them the
    // notification. The test of tree covers a change that is reported before Start has set it.
    if (a == (uint64_t{platform::control_changed} << 16 | kFilterField) && tree)
        entries.FillTree(platform::title(filter).c_str(), *tree);
    return true;
}

} // namespace

int ActivateFilteredTreeDialog(KTResContainerType* const container, KCTreeDialogCreateOpts& options) try {
    const KCFilteredDialogTree entries(options.yamlText);
    KTNativeDLLRefType* module = nullptr;
    platform::dialog dialog;
    if (RM::GetHMODULE(container, module) || !platform::read_dialog(module, kDialog, dialog))
        return eGenericErr;
    dialog.title = "Load Preset";

    void* view = nullptr;
    GetNativeView(options.view, view);
    auto* const owner = static_cast<platform::window*>(view);
    KSTreeDialog open{entries, options, owner};
    // The result is what end_dialog was given: eNoErr after a choice, eUserCanceled, or
    // eGenericErr from Start. options.result is written only on a choice.
    const int result = platform::run_dialog(
        dialog, owner, [&](platform::window* window, uint32_t number, uint64_t a, int64_t) {
            if (number == platform::msg::dialog_start) open.Start(window);
            return open.Handle(number, a);
        });
    if (platform::is_window(owner)) platform::set_focus(owner);
    return result;
} catch (int error) {
    return error;
} catch (const YAML::Exception&) {
    return eExceptionErr;
}

} // namespace kvKelvoV13_1_0_186::PluginViewManager

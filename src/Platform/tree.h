#pragma once
// A control that shows items in a tree. Its window class is always there; what it shows is a plain record for
// the window's thread.

#include "Platform/windows.h"

#include <memory>
#include <string>
#include <vector>

namespace platform {

inline constexpr const char* tree_class = "TREE";
inline constexpr int tree_row_height = 16; // in pixels

struct KELVO_API tree {
    struct item {
        std::string text{};
        item* outer = nullptr; // null: the root, which isn't shown
        std::vector<std::unique_ptr<item>> items{};
        bool open = false; // shows what is below it
    };

    item root{};
    item* selected = nullptr;

    item& add(item& outer, const std::string& text); // behind the others there
    void remove(item&);                              // with all below it
    /// What can be seen, from top to bottom.
    std::vector<item*> rows();
};

/// Null: the window is no tree.
KELVO_API tree* tree_in(window*);

} // namespace platform

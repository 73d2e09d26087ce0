#pragma once
// Popup menus, as the system keeps them for all modules of the process.
//
// An item is known by its menu and its position there. A handle is never used again: a call on a menu that is
// gone fails, and changes nothing.

#include "Platform/drawing.h"

#include <memory>
#include <string>

namespace platform {

struct menu;
struct window;

/// What the maker of a menu or an item keeps with it, and what goes with it. Its end comes under the lock of
/// all menus: it calls nothing here.
struct KELVO_API attached {
    virtual ~attached();
};

/// check_marks: whether its items keep room for them.
KELVO_API menu* create_menu(bool check_marks = true);
/// Whether the handle is a menu that exists.
KELVO_API bool is_menu(const void* handle);
/// With the sub-menus of its items. false: there is no such menu.
KELVO_API bool destroy_menu(menu*);
KELVO_API bool has_check_marks(const menu*);

KELVO_API std::shared_ptr<attached> menu_data(const menu*);
KELVO_API bool set_menu_data(menu*, std::shared_ptr<attached>);

// Items

/// Colours are 0xAARRGGBB, sizes are pixels.
struct item_look {
    font_description font{};
    uint32_t text = 0, disabled_text = 0, selected_text = 0;
    uint32_t background = 0, selected_background = 0;
    double margin = 0; // above and below the text
    int separator_height = 0;
    bool check_marks = true;
};

struct menu_item {
    std::string text{};   // as the system writes it: "&&" is one "&", and blanks may keep room for pictures
    std::string title{};  // the bare text, for a user who lays out menus in a way of his own
    uint32_t command = 0; // for whoever made the item
    std::shared_ptr<attached> data{};
    bool separator = false, disabled = false, checked = false;
    bitmap* picture = nullptr;       // must outlive the menu
    menu* sub_menu = nullptr;        // belongs to the item
    const item_look* look = nullptr; // null: the system draws the item; else a part of its data
};

KELVO_API int count_items(const menu*); // 0: no such menu
KELVO_API bool read_item(const menu*, int position, menu_item&);
/// Another sub-menu takes the place of the old one, which is destroyed.
KELVO_API bool change_item(menu*, int position, const menu_item&);
/// In front of the item there; any position behind the last one appends.
KELVO_API bool insert_item(menu*, int position, const menu_item&);
KELVO_API bool remove_item(menu*, int position);

struct menu_choice {
    menu* in = nullptr; // the menu itself or one of its sub-menus
    int position = -1;
};

/// The first item with the command, in the menu itself before its sub-menus.
KELVO_API bool find_item(menu*, uint32_t command, menu_choice&);

// Showing a menu

/// Shows the menu at a point of the screen until the user has chosen an item that does something. The mouse
/// is the menu's. Messages run meanwhile: the owner and the menu may be gone. false: nothing was chosen.
KELVO_API bool track(menu*, window* owner, point, menu_choice&);

/// The window for which the menu is open, or the menu it hangs in; null: none.
KELVO_API window* shown_by(const menu*);
/// What an open menu looks like, for a user who shows it that way: its owner measures and draws the items
/// that have a look. Empty: the menu isn't open.
KELVO_API canvas draw(const menu*, int selected = -1);

/// What b of msg::measure_item points to: the owner fills in the size.
struct item_measure {
    const menu_item& item;
    extent size{};
};

/// What b of msg::draw_item points to.
struct item_drawing {
    const menu_item& item;
    canvas& on;
    rect bounds{};
    bool selected = false;
};

} // namespace platform

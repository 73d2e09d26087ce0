/*
 * Checks how JSON replies that list presets are rewritten in place: headings are put before the
 * rows of factory folders, search hits give way to rows of lists stored earlier, and rows are
 * spread over the items of a menu. The helpers build a reply and read its names back, so that a
 * test can compare a whole list at once. Order matters for the search: the lists must be numbered
 * and stored before hits are looked up.
 */
#include "Algorithm/AlgorithmPresetLists.h"

#include "PluginView/Menus/PopupMenuData.h"
#include "Presets/DynamicFactoryPreset.h"
#include "support/TestPlugin.h"

#include <gmock/gmock.h>
#include <nlohmann/json.hpp>

using nlohmann::json;
using testing::ElementsAre;

namespace {

/// A row as the local server writes it.
json Row(const char* name, const char* path, const char* category = "User", int command = 0) {
    // The tests rely on the positions: 2 is the name, 3 the path, 4 the category and 9 the
    // command, while 6 and 8 receive submenu and action titles.
    return {"ofPI", "EQ", name, path, category, 1, "", 2, "", command, 0};
}
std::string Reply(const std::vector<json>& rows) {
    return R"({"error_code":0, "results":)" + json(rows).dump() + "}";
}

std::vector<std::string> Names(const std::string& reply) {
    std::vector<std::string> names;
    // The parsed value needs a name, since a loop straight over a part of a temporary could be
    // left with a dangling reference.
    const json parsed = json::parse(reply);
    for (const json& row : parsed["results"]) names.push_back(row[2]);
    return names;
}

struct Plugin : TestPlugin {
    using TestPlugin::TestPlugin;
    std::vector<Preset::KCDynamicFactoryPreset> folders;
    int GetPluginDynamicFactoryPresetsDirectories(std::vector<Preset::KCDynamicFactoryPreset>& out) override {
        out = folders;
        return 0;
    }
};

struct PresetLists : testing::Test {
    // Replaces the plug-in of the instance, which makes the downcast to Plugin valid.
    PresetLists() { instance.plugin = std::make_unique<Plugin>(instance.info, instance.container); }
    TestInstance instance;
};

TEST_F(PresetLists, FoldersGetOneHeadingEach) {
    auto& plugin = static_cast<Plugin&>(*instance.plugin);
    plugin.folders.resize(2);
    plugin.folders[0].m_Folder = FM::KCStPath("/d1");
    plugin.folders[0].m_Heading = "A";
    plugin.folders[1].m_Folder = FM::KCStPath("/d2");
    plugin.folders[1].m_HasSeparator = false;
    // The last row returns to /d1 after one of /d2 and still brings no second heading. /d2 has
    // neither heading nor separator, so nothing is put before z.
    std::string reply = Reply({Row("x", "/d1/x"), Row("y", "/d1/y"), Row("z", "/d2/z"), Row("w", "/d1/w")});
    EXPECT_EQ(plugin.AddTitlesAndSeparators(reply), 0);
    EXPECT_THAT(Names(reply), ElementsAre("", "A", "x", "y", "z", "w"));
    EXPECT_THAT(reply, testing::StartsWith(
                           R"({"error_code":0, "results":[["ofPI","EQ","","","User",1,"","","",0,1])"));
    // Text that is no JSON, a row with too few columns and results that are no array must all come
    // back byte for byte.
    for (std::string bad : {"", "[", R"({"results":[[1]]})", R"({"results":5})"}) {
        const std::string before = bad;
        plugin.AddTitlesAndSeparators(bad);
        plugin.AddPresetIndexPerCategory(bad);
        plugin.GetSearchPresetsDetails(bad);
        EXPECT_EQ(bad, before);
    }
}

TEST_F(PresetLists, ASearchShowsTheRowsOfTheLists) {
    TestPlugin& plugin = *instance.plugin;
    for (const auto& [category, row] :
         {std::pair<const char*, json>{"User", Row("Wide...", "/u/a.xps", "User", 7)},
          {"Factory", Row("Hall", "/f", "Factory")}}) {
        std::string reply = Reply({row});
        plugin.AddPresetIndexPerCategory(reply);
        plugin.InsertToAllPresetsMap({{"args", {category}}}, reply);
    }
    // Hits are matched by path: /u/a.xps brings the stored title "Wide..." instead of "Wide", and
    // /x, which no list holds, is dropped. The factory row comes first although it was stored
    // last.
    std::string hits = Reply({Row("Wide", "/u/a.xps"), Row("Hall", "/f"), Row("Unknown", "/x")});
    plugin.GetSearchPresetsDetails(hits);
    EXPECT_THAT(Names(hits), ElementsAre("Hall", "Wide..."));
    const json found = json::parse(hits);
    // Row() makes eleven columns, so a twelfth shows that the numbered rows were stored.
    for (const json& row : found["results"]) EXPECT_EQ(row.size(), 12u);
}

TEST_F(PresetLists, MenusBecomeRows) {
    using Item = PluginViewManager::KCPopupMenuItemData;
    Item menu(Item::eSubMenu);
    auto* group = new Item(Item::eSubMenu, "Leads");
    group->InsertSubMenuItem(new Item(Item::eMenuItem, "One"));
    // This submenu stands for one preset with two commands: it uses up only the row /2 but yields
    // two rows, with commands 7 and 8.
    auto* actions = new Item(Item::eSubMenuNoMerge, "Two...");
    for (const int command : {7, 8}) {
        auto* action = new Item(Item::eMenuItem, command == 7 ? "Load" : "Insert");
        action->SetUserCommand(command);
        actions->InsertSubMenuItem(action);
    }
    group->InsertSubMenuItem(actions);
    menu.InsertSubMenuItem(group);
    menu.InsertSubMenuItem(new Item(Item::eMenuItem, "Three"));

    std::string reply = Reply({Row("", "/1"), Row("", "/2"), Row("", "/3")});
    // The key "Two" matches the title without its dots, and "Pads" then takes the place of "Leads"
    // for that preset alone.
    instance.plugin->ParseMenuDataToJson(menu, reply, {{"Two", {{"Pads", FM::KCStPath("/2")}}}});
    std::string rows;
    const json parsed = json::parse(reply);
    for (const json& row : parsed["results"])
        rows += row[2].get<std::string>() + row[3].get<std::string>() + "|" + row[6].get<std::string>() +
                "|" + row[8].get<std::string>() + row[9].dump() + " ";
    EXPECT_EQ(rows, "One/1|Leads|0 Two.../2|Pads|Load7 Two.../2|Pads|Insert8 Three/3||0 ");

    // One row cannot serve three presets, so the reply must stay as it was.
    std::string tooShort = Reply({Row("", "/1")});
    const std::string before = tooShort;
    instance.plugin->ParseMenuDataToJson(menu, tooShort, {});
    EXPECT_EQ(tooShort, before);
}

} // namespace

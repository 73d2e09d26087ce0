/*
 * Checks plug-in categories: their names, the conversion of an array into a vector, and reading
 * them from XML. End() is both the limit of the loop over categories and the answer for an unknown
 * name, so callers have to compare with it before using a result.
 */
#include "Components/PlugInCategory.h"

#include "support/XMLText.h"

#include <gmock/gmock.h>

namespace {

using Category = PlugInCategory_type;
using testing::ElementsAre;

TEST(PlugInCategory, NamesReadBack) {
    int count = 0;
    for (Category category = Category::ePlugInCategory_None; category != Category::End(); category++, ++count)
        EXPECT_EQ(Category::GetCategoryFromName(Category::GetNameFromCategory(category)), category);
    EXPECT_EQ(count, 17);
    EXPECT_TRUE(Category::GetNameFromCategory(Category::ePlugInCategory_VST) == "VST");
    // A value beyond the named categories gives an empty name.
    EXPECT_TRUE(Category::GetNameFromCategory(Category::value_type(18)).empty());
    for (const char* name : {"eq", "Undefined", ""})
        EXPECT_EQ(Category::GetCategoryFromName(KCFixedString<31>(name)), Category::End()) << name;
}

TEST(PlugInCategory, ListsAreConvertedFromTheirEnd) {
    const Category values[] = {Category::value_type(2), Category::value_type(4), Category::value_type(9)};
    // The vector starts with five entries to show that Convert replaces its content: 2, 4, 9 comes
    // out as 9, 4, 2 and nothing else.
    std::vector<Category> out(5, Category::End());
    Category::Convert(values, 3, out);
    EXPECT_THAT(out, ElementsAre(9, 4, 2));
}

TEST(PlugInCategory, AreReadFromSubComponents) {
    const XML::CXMLElement root =
        XMLText::Element("<Plugin><DAECategory>ePlugInCategory_Delay</DAECategory>"
                         "<SubComponent><DAECategory>ePlugInCategory_Reverb</DAECategory><DAECategory>EQ</"
                         "DAECategory></SubComponent>"
                         "<SubComponent><DAECategory>ePlugInCategory_EQ</DAECategory>"
                         "<DAECategory>ePlugInCategory_Reverb</DAECategory></SubComponent></Plugin>");
    // Old entries are dropped here too. The result is in ascending order without duplicates, so
    // Reverb, named in both SubComponent elements, is entered once.
    std::vector<Category> out(5, Category::End());
    Category::ReadCategoriesFromXML(root, out);
    EXPECT_THAT(out, ElementsAre(1, 4, 17));
}

} // namespace

/*
 * Checks how a plug-in's unique ID is compared, ordered, reset and used to find a component in a
 * list. Equality depends on the vendor: for Kelvo the subtype decides, while for others the class
 * ID and name must match as well.
 */
#include "Components/PluginUniqueID.h"

#include "Components/ComponentInfo.h"

#include <gtest/gtest.h>

namespace {

KCPluginUniqueID ID(const char* subType, const char* vendor, const char* classID, const char* name) {
    KCPluginUniqueID id;
    id.setComponentSubType(subType);
    id.setVendor(vendor);
    id.setVSTClassID(KC16BytesID(classID));
    id.setName(name);
    return id;
}

// Sixteen characters, one for each byte of a class ID.
constexpr const char* classA = "aaaaaaaaaaaaaaaa";
constexpr const char* classB = "bbbbbbbbbbbbbbbb";

TEST(PluginUniqueID, OurComponentsAreKnownByTheirSubtype) {
    EXPECT_TRUE(ID("EQ_1", "Kelvo", classA, "x") == ID("EQ_1", "Kelvo", classB, "y"));
    EXPECT_FALSE(ID("EQ_1", "Kelvo", classA, "x") == ID("EQ_2", "Kelvo", classA, "x"));
    EXPECT_FALSE(ID("EQ_1", "Other", classA, "x") == ID("EQ_1", "Other", classB, "x"));
    EXPECT_FALSE(ID("EQ_1", "Other", classA, "x") == ID("EQ_1", "Other", classA, "y"));
    EXPECT_FALSE(ID("EQ_1", "Other", classA, "x") == ID("EQ_1", "Kelvo", classA, "x"));
    EXPECT_TRUE(ID("EQ_1", "Other", classA, "x") == ID("EQ_1", "Other", classA, "x"));
}

TEST(PluginUniqueID, IsOrderedKeyByKey) {
    // The keys rank as subtype, class ID, vendor, name: vendor Z with classA comes before vendor A
    // with classB. The name "\xFF" must follow "a", so characters compare as unsigned.
    const KCPluginUniqueID sorted[] = {
        ID("EQ_1", "Z", classA, "z"),    ID("EQ_1", "A", classB, "z"), ID("EQ_1", "B", classB, "a"),
        ID("EQ_1", "B", classB, "\xFF"), ID("EQ_2", "A", classA, "a"),
    };
    for (const KCPluginUniqueID& a : sorted)
        for (const KCPluginUniqueID& b : sorted) EXPECT_EQ(a < b, &a < &b);
}

TEST(PluginUniqueID, IsDefaultWithoutClassAndSubtype) {
    KCPluginUniqueID id;
    EXPECT_TRUE(id.IsDefault());
    // The setter also takes the encoded text of an ID and must arrive at the same bytes.
    id.setVSTClassID(KC16BytesID(classA).Encode());
    EXPECT_TRUE(id.getVSTClassID() == KC16BytesID(classA));
    EXPECT_FALSE(id.IsDefault());
    id.clear();
    EXPECT_TRUE(id.IsDefault());
    EXPECT_FALSE(id == KCPluginUniqueID()); // it has no vendor now
}

TEST(PluginUniqueID, FindsItsComponent) {
    KCKelvoComponentInfoList list;
    for (const char* subType : {"EQ_1", "EQ_2"}) {
        KelvoComponentInfo info;
        info.componentSubType = subType;
        list.Add(info);
    }
    // The components have the default vendor, Kelvo, so the subtype alone finds the second one;
    // another vendor finds nothing.
    EXPECT_EQ(list.GetKelvoComponentIndexByID(ID("EQ_2", "Kelvo", classA, "x")), 1u);
    EXPECT_EQ(list.GetKelvoComponentIndexByID(ID("EQ_2", "Other", classA, "x")), 0xFFFFFFFFu);
}

} // namespace

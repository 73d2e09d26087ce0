/*
 * Follows a picture from bytes to bitmap. ImageData gathers pixel rows, KCNativeImage turns them
 * into a platform bitmap, and copies of it hold that same bitmap. The last test starts from PNG
 * files in a resource container and ends with menu items that make their pictures when asked.
 */
#include "PluginView/Menus/ImageData.h"

#include "Core/Errors.h"
#include "Platform/drawing.h"
#include "PluginView/Menus/NativeImage.h"
#include "PluginView/Menus/PopupMenuData.h"
#include "support/TestBundle.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

using namespace PluginViewManager;

namespace {

// The width follows from the byte count: 6 bytes at 24 bits are 6 * 8 / 24 = 2 pixels in one row.
// The pixels are returned as a copy because native ends with the function.
std::vector<uint8_t> Bitmap(int bits, std::vector<unsigned char> pixels) {
    unsigned char* row = pixels.data();
    const ImageData image(unsigned(pixels.size()) * 8 / unsigned(bits), 1, bits, &row, -1);
    KCNativeImage native;
    EXPECT_EQ(native.Init(nullptr, &image, nullptr, 0), 0);
    return static_cast<platform::bitmap*>(native.GetNativeImage())->pixels;
}

TEST(ImageData, RowsLieBehindEachOther) {
    unsigned char pixels[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};
    // The later bytes are named as the first row, so a 7 comes first only if the row pointers are
    // followed.
    unsigned char* rows[] = {pixels + 6, pixels};
    const ImageData image(2, 2, 24, rows, -1);
    EXPECT_EQ(image.GetRawDataSize(), 12);
    EXPECT_EQ(image.GetRowPointers()[1] - image.GetRowPointers()[0], 6);
    EXPECT_EQ(image.GetRawData()[0], 7);
    const ImageData raw(2, 2, 24, rows, 5);
    EXPECT_EQ(raw.GetRowPointers(), nullptr);
    EXPECT_EQ(raw.GetRawData()[4], 11);
}

TEST(NativeImage, TurnsPixelsRound) {
    // The first three bytes of each pixel are reversed. At 24 bits a zero follows them, at 32 bits
    // the fourth byte is kept, and the 8-bit pixel becomes four zeros.
    EXPECT_EQ(Bitmap(24, {10, 20, 30, 40, 50, 60}), (std::vector<uint8_t>{30, 20, 10, 0, 60, 50, 40, 0}));
    EXPECT_EQ(Bitmap(32, {10, 20, 30, 40}), (std::vector<uint8_t>{30, 20, 10, 40}));
    EXPECT_EQ(Bitmap(8, {10}), (std::vector<uint8_t>{0, 0, 0, 0}));
    EXPECT_EQ(KCNativeImage().Init(nullptr, nullptr, nullptr, 0), eMemNullPointer);
}

TEST(NativeImage, CopiesShareTheBitmap) {
    KCNativeImage image;
    image.SetNativeImage(new platform::bitmap);
    // Setting the bitmap that is already held must not free it, since the copy made next relies on
    // it.
    image.SetNativeImage(image.GetNativeImage());
    KCNativeImage copy(image);
    image.ReleaseNativeImage();
    EXPECT_EQ(image.GetNativeImage(), nullptr);
    EXPECT_TRUE(static_cast<platform::bitmap*>(copy.GetNativeImage())->pixels.empty());
}

TEST(NativeImage, ComesFromAResource) {
    const TestBundle bundle;
    bundle.Write("PNG_/7.png", TestImages::File(TestImages::kPNG));
    bundle.Write("PNG_/8.png", TestImages::File(TestImages::kPNG).substr(0, 60));
    KTResContainerType* container = bundle.Open();

    ImageData* data = nullptr;
    ASSERT_EQ(GetImageFromResource(container, 7, data), 0);
    EXPECT_EQ(data->GetWidth(), 2U);
    EXPECT_EQ(data->GetBitsPerPixel(), 32);
    EXPECT_EQ(ReleaseImageFromResource(data), 0);
    EXPECT_EQ(data, nullptr);
    EXPECT_EQ(ReleaseImageFromResource(data), 0);
    EXPECT_EQ(GetImageFromResource(container, 8, data), eUnknownErr) << "cut off";
    EXPECT_EQ(GetImageFromResource(container, 9, data), eFMFileNotFound);

    KCPopupMenuItemData item;
    item.SetImageInfo(KCPopupMenuItemData::eIdleBitmap, 7);
    item.SetImageInfo(KCPopupMenuItemData::eSelectBitmap, 8);
    const KCPopupMenuItemData copy(item);
    const auto bitmap = [&](KCPopupMenuItemData::eImageType type) {
        return item.InitImage(type, container, nullptr)->GetNativeImage();
    };
    void* const idle = bitmap(KCPopupMenuItemData::eIdleBitmap);
    EXPECT_NE(idle, nullptr);
    EXPECT_EQ(bitmap(KCPopupMenuItemData::eIdleBitmap), idle) << "it is made once";
    EXPECT_EQ(bitmap(KCPopupMenuItemData::eSelectBitmap), nullptr);
    KSResourceManagerInfo info;
    RM::GetResourceManagerInfo(info, container);
    // The item keeps its bitmap without keeping the resource loaded.
    EXPECT_EQ(info.m_LoadedResources, 0U);
    RM::CloseResContainer(container);
}

} // namespace

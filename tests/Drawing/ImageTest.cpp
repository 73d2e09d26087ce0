/*
 * Checks how images find their resource, decode it, and answer for size and transparency. The
 * fixture writes files into a temporary bundle, and Image opens the bundle's container when it is
 * first called, then hands out images bound to it. Loading happens on demand, so several tests ask
 * for size or pixels without calling LoadFromResource first. The last two tests need no bundle:
 * they call the PNG decoder and the scaling directly.
 */
#include "Drawing/Image.h"

#include "Drawing/DecodePNG.h"
#include "support/TestBundle.h"
#include "support/TestImages.h"
#include "support/XMLText.h"

#include <gtest/gtest.h>

namespace {

using Point = KCPoint2D<short>;
using TestImages::File;

const std::string PNG = File(TestImages::kPNG);
const std::string WebP = File(TestImages::kWebP);

class Images : public testing::Test {
protected:
    // Pairs each resource type, which is also the folder name used below, with its file extension.
    Images() { bundle.Write("extensions.txt", "PNG_ .png PNG_2 .png Webp .webp"); }
    // Runs before the members are destroyed, so the container is closed while its bundle still
    // exists.
    ~Images() override { RM::CloseResContainer(container); }

    KCBaseImage Image(short id) {
        // Opened late, so that a test can write its files first.
        if (!container) container = bundle.Open();
        KCBaseImage image(container);
        image.SetResID(id);
        return image;
    }

    TestBundle bundle;
    KTResContainerType* container = nullptr;
};

TEST_F(Images, TakeTheBestFormOfAResource) {
    bundle.Write("PNG_/7.png", PNG);
    bundle.Write("PNG_2/8.png", PNG);
    bundle.Write("PNG_/9.png", PNG);
    bundle.Write("PNG_2/9.png", PNG);
    bundle.Write("Webp/9.webp", WebP);
    bundle.Write("PNG_/10.png", File(TestImages::kOpaquePNG));
    // Image 7 is 2 by 2. The same file under PNG_2 counts as double resolution, so image 8 is 1 by
    // 1. Image 9 exists in three forms and its 2 by 1 shows that Webp wins. Points outside are
    // transparent, except for the opaque image 10, where even (5, 5) is not.
    const struct {
        short id;
        Point size;
        std::vector<Point> transparent, opaque;
    } cases[] = {
        {7, {2, 2}, {{1, 0}, {-1, 0}, {0, -1}, {2, 0}, {0, 2}}, {{0, 0}, {0, 1}, {1, 1}}},
        {8, {1, 1}, {{1, 0}, {0, 1}, {-1, 0}}, {{0, 0}}},
        {9, {2, 1}, {{2, 0}, {0, 1}}, {{0, 0}, {1, 0}}},
        {10, {1, 1}, {}, {{0, 0}, {5, 5}}},
    };
    for (const auto& c : cases) {
        KCBaseImage image = Image(c.id);
        EXPECT_EQ(image.GetDefaultImageSize(), c.size) << c.id;
        for (const Point p : c.transparent)
            EXPECT_TRUE(image.IsPixelTransparent(p)) << c.id << ": " << p.x << ", " << p.y;
        for (const Point p : c.opaque)
            EXPECT_FALSE(image.IsPixelTransparent(p)) << c.id << ": " << p.x << ", " << p.y;
        // Already loaded by the questions above; loading again must succeed as well.
        EXPECT_EQ(image.LoadFromResource(), 0);
    }
}

TEST_F(Images, ReportWhatCannotBeLoaded) {
    std::string brokenWebP = WebP;
    // Leaves the header but cuts the pixel data, so the size can be read although decoding fails.
    brokenWebP.resize(40);
    bundle.Write("PNG_/1.png", PNG.substr(0, 60));
    bundle.Write("Webp/2.webp", "garbage");
    bundle.Write("Webp/3.webp", brokenWebP);
    const std::pair<short, int> cases[] = {{1, -3501}, {2, -3513}, {3, -3501}, {-1, -3501}};
    for (const auto& [id, error] : cases) {
        KCBaseImage image = Image(id);
        EXPECT_EQ(image.LoadFromResource(), error) << id;
        EXPECT_FALSE(image.IsImageLoaded());
        // An image that failed to load counts as opaque, not as transparent.
        EXPECT_FALSE(image.IsPixelTransparent({0, 0}));
        EXPECT_EQ(image.GetDefaultImageSize(), id == 3 ? Point(2, 1) : Point()) << id; // its header is whole
    }
    EXPECT_LT(Image(4).LoadFromResource(), 0);
}

TEST_F(Images, KnowTheirSizeWithoutDecodingAgain) {
    bundle.Write("PNG_/7.png", PNG);
    EXPECT_EQ(Image(7).GetDefaultWidth(), 2u);
    // An empty file can't tell a size any more. The first image was a temporary and is gone, so
    // the size has to be remembered outside the image object.
    bundle.Write("PNG_/7.png", "");
    KCBaseImage image = Image(7);
    EXPECT_EQ(image.GetDefaultImageSize(), Point(2, 2));
    EXPECT_FALSE(image.IsImageLoaded());
}

TEST_F(Images, ForgetTheOldImageWhenTheirIdChanges) {
    bundle.Write("PNG_/7.png", PNG);
    bundle.Write("Webp/9.webp", WebP);
    KCBaseImage image = Image(7);
    EXPECT_TRUE(image.IsPixelTransparent({1, 0}));
    // Pixel (1, 0) is transparent in image 7 and opaque in image 9, so a mask kept from the old id
    // would show.
    image.SetResID(9);
    EXPECT_FALSE(image.IsPixelTransparent({1, 0}));
    EXPECT_EQ(image.GetDefaultImageSize(), Point(2, 1));

    KCBaseImage chosen = Image(-1);
    chosen.SetResType("PNG_");
    // Here image 9 exists just as Webp, so a fixed type of PNG_ finds nothing.
    chosen.SetResID(9);
    EXPECT_NE(chosen.LoadFromResource(), 0) << "the chosen type stays";
}

TEST_F(Images, AreDescribedByTheirIdAndPlace) {
    KCBaseImage image = Image(3);
    EXPECT_EQ(XMLText::Text(*image.WriteToXML(std::make_unique<XML::CXMLElement>("Image").get())),
              "<Image ResID=\"3\"/>");
    for (const char* place : {"PositionRect", "Rect"}) {
        // Clears the rectangle of the round before, which would otherwise satisfy the checks by
        // itself.
        image.UpdateBoundRect({});
        const std::string text =
            std::string("<Image ResID='12'><") + place + " left='5' top='6' width='7' height='8'/></Image>";
        const XML::CXMLElement element = XMLText::Element(text.c_str());
        image.ReadFromXML(&element);
        EXPECT_EQ(image.GetResID(), 12);
        // The order is top, left, bottom, right: 6, 5, 6 + 8 = 14 and 5 + 7 = 12.
        EXPECT_EQ(image.GetBoundRect(), KURect<short>(6, 5, 14, 12)) << place;
        EXPECT_EQ(image.GetPosition(), Point(5, 6));
    }
    const std::unique_ptr<KCBaseImage> copy(image.Clone());
    const XML::CXMLElement nothing = XMLText::Element("<Image/>");
    // Without attributes the id is lost but the rectangle stays. The copy keeps both.
    image.UpdateFromXML(&nothing);
    EXPECT_FALSE(image.IsImageLoadable());
    EXPECT_EQ(copy->GetResID(), 12);
    EXPECT_EQ(copy->GetBoundRect(), image.GetBoundRect());
    XML::CXMLElement written("Image");
    EXPECT_EQ(XMLText::Text(*image.WriteToXML(&written)), "<Image/>");
}

TEST(DecodePNG, RefusesDamagedData) {
    KSDecodedPNG image;
    // Tries each length short of the whole file, including 0; not one may crash or pass as
    // complete.
    for (size_t size = 0; size < PNG.size(); ++size)
        EXPECT_EQ(DecodePNG(PNG.data(), size, image), -3501) << size;
    EXPECT_EQ(image.width, 0u);
    EXPECT_EQ(DecodePNG(PNG.data(), PNG.size(), image), 0);
    // Two pixels of four bytes each, so the second row starts at byte 8.
    EXPECT_EQ(image.rowBytes, 8u);
    EXPECT_EQ(static_cast<const uint8_t*>(image.pixels.GetPtr())[8 + 2], 255); // the blue of (0, 1)
}

TEST(DecodedImage, ScalesItsSize) {
    KCImage image(201, 30, 12);
    // 12 bits are rounded up to two whole bytes.
    EXPECT_EQ(image.BytesPerPixel(), 2);
    image.SetDefaultImageScaling(0.5);
    // 201 * 0.5 is 100.5, and the fraction is dropped. The unscaled size remains available.
    EXPECT_EQ(image.GetDefaultImageSize(), Point(100, 15));
    EXPECT_EQ(image.GetImageSize(), Point(201, 30));
}

} // namespace

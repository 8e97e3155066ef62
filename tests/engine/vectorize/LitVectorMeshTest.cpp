/*
 * Draws small SVG fragments with OpenGL and judges the pixels, either against Qt's own SVG
 * renderer or against colors and counts worked out by hand. A test reads a fragment through the
 * fixture's folder, draws it, and then reads the frame buffer back. The counts therefore describe
 * the latest Draw, and CountWrongPixels also needs the folder's file to be the drawing on screen.
 * Many tests run with and without smoothing, since both ways must give nearly the same picture.
 */
#include "engine/vectorize/LitVectorMesh.h"

#include "tests/engine/vectorize/SvgFixture.h"
#include "tests/support/GlFixture.h"

#include <QBuffer>
#include <QDir>
#include <QPainter>
#include <QSvgRenderer>

#include <random>

namespace {

class VectorDrawing : public GlFixture {
protected:
    /// A unit is a pixel, y downwards, on white.
    void Draw(const CLitVectorGroup& drawing, bool smooth, float alpha = 1, float pixelScale = 1) {
        clear(1, 1, 1);
        glMatrixMode(GL_PROJECTION);
        glLoadIdentity();
        // The swapped bottom and top turn y downwards as in SVG. The frame buffer still counts
        // rows from below, which is why tests ask for pixel(x, kSize - 1 - y).
        glOrtho(0, kSize, kSize, 0, -1, 1);
        glMatrixMode(GL_MODELVIEW);
        glEnable(GL_BLEND);
        glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
        drawing.Draw(pixelScale, alpha, smooth);
    }

    // OpenGL delivers the lowest row first, so the picture is flipped to match SVG and QImage.
    QImage Grab() const {
        QImage picture(kSize, kSize, QImage::Format_RGBA8888);
        glReadPixels(0, 0, kSize, kSize, GL_RGBA, GL_UNSIGNED_BYTE, picture.bits());
        return picture.mirrored();
    }

    int CountPixels(const QColor& color) const {
        // The conversion makes every pixel opaque. Otherwise the alpha left by blending would
        // spoil the comparison with color.rgb(), which is opaque too.
        const QImage picture = Grab().convertToFormat(QImage::Format_RGB32);
        int count = 0;
        for (int y = 0; y < kSize; ++y)
            for (int x = 0; x < kSize; ++x)
                count += picture.pixel(x, y) == color.rgb();
        return count;
    }

    /// The pixels that differ from the toolkit's rendering of the file where that is plain.
    int CountWrongPixels() const {
        QImage wanted(kSize, kSize, QImage::Format_RGB32);
        wanted.fill(Qt::white);
        QPainter painter(&wanted);
        QSvgRenderer renderer(m_folder.GetPath());
        // The view box is set to the picture's size, so one SVG unit is one pixel here as well,
        // whatever size the file names.
        renderer.setViewBox(wanted.rect());
        renderer.render(&painter, wanted.rect());
        const QImage found = Grab();
        const auto split = [](QRgb color) {
            return GlPixel{qRed(color), qGreen(color), qBlue(color)};
        };
        int wrong = 0;
        // The outermost pixels are left out because each one needs all eight neighbors.
        for (int y = 1; y < kSize - 1; ++y)
            for (int x = 1; x < kSize - 1; ++x) {
                bool plain = true;
                // Walks the 3 by 3 block around the pixel: i = 0 is the upper left, 4 the pixel
                // itself and 8 the lower right. Edges, where the two renderers may round or smooth
                // differently, are thus not judged.
                for (int i = 0; i < 9; ++i)
                    plain &= wanted.pixel(x - 1 + i % 3, y - 1 + i / 3) == wanted.pixel(x, y);
                wrong += plain && !split(found.pixel(x, y)).near(split(wanted.pixel(x, y)));
            }
        return wrong;
    }

    SvgFolder m_folder;
};

} // namespace

TEST_F(VectorDrawing, LooksAsAnotherRendererDrawsIt) {
    const auto drawing = m_folder.Read(R"(
        <path fill='navy' fill-rule='evenodd' d='M5 5h40v40H5zM15 25a10 8 30 1 0 5-8z'/>
        <g transform='translate(70,25) rotate(30)'><g transform='scale(2,1)' fill='orange'>
          <circle r='10'/><rect x='-3' y='-20' width='6' height='40' fill='green' opacity='.5'/>
        </g></g>
        <path fill='red' d='M5 90C5 40 40 40 40 75S60 99 60 80Q70 50 80 80T95 90z'/>
        <line x1='50' y1='55' x2='100' y2='55' stroke='purple' stroke-width='6'/>
        <text x='62' y='76' font-family='Arial' font-size='24'>Hi</text>)");
    for (const bool smooth : {false, true}) {
        Draw(*drawing, smooth);
        // Smooth text moves to a whole pixel.
        EXPECT_LT(CountWrongPixels(), smooth ? 25 : 10) << smooth;
    }
}

TEST_F(VectorDrawing, ShowsThePicturesThatBelongToIt) {
    // Only the upper left quarter is red, so a picture that is flipped, turned or shifted shows
    // the wrong color.
    QImage photo(8, 4, QImage::Format_RGB32);
    photo.fill(Qt::blue);
    for (int x = 0; x < 4; ++x)
        for (int y = 0; y < 2; ++y)
            photo.setPixelColor(x, y, Qt::red);
    QDir(m_folder.GetPath("")).mkdir("inner");
    ASSERT_TRUE(photo.save(m_folder.GetPath("inner/my photo.png")));
    QByteArray data;
    QBuffer buffer(&data);
    ASSERT_TRUE(photo.save(&buffer, "PNG"));
    const auto drawing = m_folder.Read(QString(R"(<rect width='96' height='96' fill='lime'/>
            <image x='4' y='4' width='40' height='40' xlink:href='inner/my photo.png'/>
            <g transform='translate(90,4) rotate(90)'>
              <image width='40' height='20' opacity='.5' xlink:href='data:image/png;base64,%1'/></g>
            <svg x='4' y='60' width='30' height='20' viewBox='0 0 30 20'>
              <image x='10' width='40' height='20' href='data:image/png;base64,%1'/></svg>
            <rect x='10' y='8' width='8' height='30'/>)")
                                           .arg(data.toBase64()));
    Draw(*drawing, false);
    const GlPixel red{255, 0, 0}, blue{0, 0, 255}, lime{0, 255, 0};
    // The first picture is twice as wide as high, so in its square of 40 it is 20 high and
    // centered, from y 14 to 34; (6, 10) stays lime. The turned one covers x 70 to 90 and is half
    // transparent, so red over lime gives (128, 127, 0). The inner svg ends at x 34 and cuts its
    // picture off there, which leaves (38, 65) lime.
    const std::tuple<int, int, GlPixel> cases[] = {
        {6, 20, red},        {40, 20, blue},         {6, 30, blue},          {6, 10, lime},
        {14, 20, {0, 0, 0}}, {85, 8, {128, 127, 0}}, {75, 8, {0, 127, 128}}, {10, 65, lime},
        {20, 65, red},       {20, 75, blue},         {28, 65, red},          {38, 65, lime}};
    for (const auto& [x, y, color] : cases)
        EXPECT_TRUE(pixel(x, kSize - 1 - y).near(color)) << x << ' ' << y;

    // Nothing else is read; a crossed frame says that something is missing.
    QTemporaryDir elsewhere;
    // The photo outside the folder is valid, so drawing the frame shows a refusal and not a
    // failure to decode it.
    const QString outside = elsewhere.filePath("photo.png");
    ASSERT_TRUE(photo.save(outside));
    ASSERT_TRUE(QFile::link(outside, m_folder.GetPath("link.png")));
    for (const QString& reference :
         {outside, "../" + QFileInfo(elsewhere.path()).fileName() + "/photo.png",
          QString("link.png"), QString("missing.png"), QString("data:image/png;base64,AAAA"),
          QString("data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='9' "
                  "height='9'><rect width='9' height='9'/></svg>")
              .toHtmlEscaped()}) {
        Draw(*m_folder.Read("<image x='3' y='3' width='90' height='90' xlink:href=\"" + reference +
                            "\"/>"),
             false);
        // Four sides and two diagonals touch about 90 pixels each, 540 in all. The tolerance
        // allows for shared corners and the crossing.
        EXPECT_NEAR(drawnPixels({255, 255, 255}), 6 * 90, 40) << reference.toStdString();
    }
}

TEST_F(VectorDrawing, PhotosAreSeenThroughTheirMasksAndInShapes) {
    const auto encode = [](const QImage& picture) {
        QByteArray data;
        QBuffer buffer(&data);
        picture.save(&buffer, "PNG");
        return QString(data.toBase64());
    };
    // Stretched to 40 by 20, each mask pixel governs a block of 10 by 10: black hides the upper
    // left one, and grey lets half of the lower right one through. The pattern scales the photo by
    // 1/40 and 1/20, so that it fills the unit box of the shape.
    QImage photo(2, 1, QImage::Format_RGB32), mask(4, 2, QImage::Format_RGB32);
    photo.fill(Qt::red);
    photo.setPixelColor(1, 0, Qt::blue);
    mask.fill(Qt::white);
    mask.setPixelColor(0, 0, Qt::black);
    mask.setPixelColor(3, 1, QColor(128, 128, 128));
    const auto drawing = m_folder.Read(
        QString(R"(<defs><image id='photo' width='40' height='20' href='data:image/png;base64,%1'/>
              <image id='light' width='40' height='20' href='data:image/png;base64,%2'/>
              <pattern id='Fill' patternContentUnits='objectBoundingBox' width='1' height='1'>
                <use href='#photo' transform='scale(.025 .05)'/></pattern>
              <mask id='soft'><use href='#light'/></mask>
              <mask id='line'><path d='M4 80h10' stroke='white' stroke-width='10'/></mask>
              <mask id='hard'><rect x='50' y='70' width='10' height='20' fill='white'/></mask></defs>
            <rect width='96' height='96' fill='lime'/>
            <use href='#photo' mask='url(#soft)' transform='translate(4,4)'/>
            <use href='#photo' x='50' y='4'/>
            <path d='M4 40h40v20h-30z' style='fill:url(#Fill)'/>
            <rect x='4' y='70' width='40' height='20' fill='red' mask='url(#line)'/>
            <rect x='50' y='70' width='40' height='20' fill='red' mask='url(#hard)'/>)")
            .arg(encode(photo), encode(mask)));
    Draw(*drawing, false);
    const GlPixel red{255, 0, 0}, blue{0, 0, 255}, lime{0, 255, 0};
    // At (42, 22) half of the blue mixes with lime. The second photo has no mask, so (52, 6) shows
    // that the first mask has ended. The point (6, 58) lies beyond the slanted side of the
    // patterned shape.
    const std::tuple<int, int, GlPixel> cases[] = {
        {6, 6, lime},   {6, 20, red},  {40, 6, blue},  {42, 22, {0, 127, 128}}, {52, 6, red},
        {88, 22, blue}, {10, 44, red}, {40, 50, blue}, {6, 58, lime},           {55, 80, red},
        {65, 80, lime}, {8, 80, red},  {8, 72, lime},  {30, 80, lime}};
    for (const auto& [x, y, color] : cases)
        EXPECT_TRUE(pixel(x, kSize - 1 - y).near(color)) << x << ' ' << y;
}

TEST_F(VectorDrawing, HatchesFillShapesUpToTheirBorders) {
    // "Rows" takes its tile from a pattern defined after it and turns it, so its stripes lie flat.
    const auto drawing = m_folder.Read(R"(<defs>
          <pattern id='Rows' xlink:href='#columns' patternTransform='rotate(90)'/>
          <pattern id='columns' width='8' height='8' patternUnits='userSpaceOnUse'>
            <rect width='4' height='8' fill='red'/></pattern>
          <pattern id='fine' width='1e-9' height='1e-9'><rect width='9' height='9'/></pattern></defs>
        <rect width='96' height='96' fill='lime'/>
        <path d='M8 8h80v40h-80z M32 16v24h32v-24z' fill-rule='evenodd' fill='url(#columns)'/>
        <g fill='url(#Rows)'><path d='M8 56h40v16h-24v16h-16z'/><rect width='6' height='6' fill='red'/></g>
        <rect x='56' y='56' width='32' height='32' fill='url(#fine)'/>)");
    Draw(*drawing, false);
    const GlPixel red{255, 0, 0}, lime{0, 255, 0};
    // Columns are red where x modulo 8 is below 4: 10 leaves 2 and is red, 14 leaves 6 and is not.
    // The turned pattern follows y in the same way, with 58 red and 62 lime. At (2, 5) the stripes
    // would be lime, so red proves that the rectangle's own fill wins over the group's. Tiles of a
    // billionth leave the lime untouched.
    const std::tuple<int, int, GlPixel> cases[] = {
        {10, 12, red}, {14, 12, lime}, {82, 44, red}, {42, 28, lime}, {42, 12, red},
        {2, 12, lime}, {2, 5, red},    {10, 58, red}, {44, 58, red},  {10, 62, lime},
        {10, 82, red}, {40, 82, lime}, {70, 70, lime}};
    for (const auto& [x, y, color] : cases)
        EXPECT_TRUE(pixel(x, kSize - 1 - y).near(color)) << x << ' ' << y;
}

TEST_F(VectorDrawing, WideLinesFillTheirCornersButDontGrowAtTheirEnds) {
    // The joins are round but the ends keep SVG's default, butt. A renderer that rounded both
    // would color pixels beyond the open path's ends.
    const auto drawing = m_folder.Read(
        R"(<g fill='none' stroke='black' stroke-width='10' stroke-linejoin='round'>
             <path d='M48 10L90 80H6z'/><path d='M30 95h30v-30'/></g>)");
    Draw(*drawing, true);
    EXPECT_EQ(CountWrongPixels(), 0);
}

TEST_F(VectorDrawing, WideCurvesAreSmoothAndEndRoundWhereTheyAreToldTo) {
    // The line of length 0.01 consists almost wholly of its two round ends and must appear as a
    // disc 22 pixels across. The last path overrides the round ends of its group.
    const auto drawing = m_folder.Read(
        R"(<g fill='none' stroke='black' stroke-width='22' stroke-linecap='round'>
             <path d='M15 80V48a33 33 0 0 1 66 0'/><path d='M48 80h.01'/>
             <path d='M81 70v12' stroke-linecap='butt'/></g>)");
    Draw(*drawing, true);
    EXPECT_EQ(CountWrongPixels(), 0);
}

TEST_F(VectorDrawing, SeeThroughOutlinesAreEvenlyFaint) {
    const auto drawing = m_folder.Read(
        R"(<g fill='none' stroke='red' stroke-width='10' stroke-linejoin='round'>
             <circle cx='30' cy='30' r='20' opacity='.5'/>
             <path d='M10 90L25 65L40 90' stroke-linecap='round' stroke-opacity='.5'/></g>)");
    for (const bool smooth : {false, true}) {
        Draw(*drawing, smooth);
        EXPECT_EQ(CountWrongPixels(), 0) << smooth;
    }
    // Each outline crosses itself, has dashes or bends in a ring, where overlapping triangles
    // would blend twice. The opacity comes once from the file and once from the alpha given to
    // Draw.
    const std::pair<const char*, float> cases[] = {
        {"<path d='M10 10L90 80M90 10L10 80' stroke-opacity='.5'/>", 1},
        {"<path d='M10 10h70v70h-70z' stroke-dasharray='9 4' stroke-opacity='.5'/>", 1},
        {"<circle cx='48' cy='48' r='30'/>", 0.5f}};
    for (const auto& [outline, alpha] : cases) {
        Draw(*m_folder.Read(
                 QString("<g fill='none' stroke='red' stroke-width='12'>%1</g>").arg(outline)),
             false, alpha);
        // An empty picture would make the next comparison hold as 0 = 0.
        EXPECT_GT(drawnPixels({255, 255, 255}), 1500) << outline;
        // Half red on white is (255, 128, 128). Every drawn pixel must have just this color; one
        // painted twice would be near (255, 64, 64).
        EXPECT_EQ(CountPixels({255, 128, 128}), drawnPixels({255, 255, 255})) << outline;
    }
    Draw(*m_folder.Read("<g stroke-width='12'><path d='M0 48h96' stroke='red'/>"
                        "<path d='M48 0v96' stroke='blue'/></g>"),
         false, 0.5f);
    // A faded drawing shows only the upper line at the crossing. If the red one shone through, the
    // color would be near (128, 64, 191).
    EXPECT_TRUE(pixel(48, 48).near({128, 128, 255})) << "the upper one";
}

TEST_F(VectorDrawing, LinesAreAsWideInMetresAsInMillimetres) {
    // Scaled by 1000, the line is 96 pixels long and 4 wide although its width in the file is only
    // 0.004.
    Draw(*m_folder.Read("<g transform='scale(1000)'><path d='M0 .05h.096' stroke='black' "
                        "stroke-width='.004'/></g>"),
         false);
    EXPECT_EQ(drawnPixels({255, 255, 255}), 96 * 4);
}

TEST_F(VectorDrawing, LinesMayBeWiderThanThoseOfTheGraphicsCard) {
    // The line reaches from y -950 to 50, so 50 rows are visible. A single dash length also serves
    // as the gap, so "24" draws 48 of the 96 columns.
    for (const auto& [dashes, drawn] : {std::pair("none", 96), {"24", 48}}) {
        Draw(*m_folder.Read(QString("<path d='M0 -450h96' stroke='black' stroke-width='1000' "
                                    "stroke-dasharray='%1'/>")
                                .arg(dashes)),
             false);
        EXPECT_EQ(drawnPixels({255, 255, 255}), drawn * 50) << dashes;
    }
}

TEST_F(VectorDrawing, NamesWithAHaloStayReadable) {
    const auto drawing = m_folder.Read(R"(<rect width='96' height='96' fill='blue'/>
        <g stroke='white' stroke-width='12' paint-order='stroke'>
          <text x='10' y='45' font-family='Arial' font-size='50' font-weight='bold'>II</text>
          <path d='M50 60h30v30h-30z' fill='red' style='paint-order:markers stroke fill'/>
          <path d='M10 60h20v20h-20z' fill='red' style='paint-order:normal'/></g>)");
    for (const bool smooth : {false, true}) {
        Draw(*drawing, smooth);
        EXPECT_GT(CountPixels(Qt::black), 300) << smooth;
        // In the first square the fill is painted last and keeps its 30 by 30 pixels. In the
        // second the stroke comes last and covers 6 pixels on each side, leaving 8 by 8.
        EXPECT_NEAR(CountPixels(Qt::red), 30 * 30 + 8 * 8, 20) << smooth;
    }
}

TEST_F(VectorDrawing, BatchesAreFewAndKeepThePaintingOrder) {
    // The fixed seed gives the same shapes in every run.
    std::minstd_rand random(7);
    QString content;
    for (int i = 0; i < 150; ++i) {
        const int x = int(random() % 95), y = int(random() % 95);
        const QString color = QColor(QRgb(random())).name();
        content += QString(i % 2 ? "<rect x='%1' y='%2' width='11' height='11' fill='%3'/>"
                                 : "<path d='M%1 %2h12' stroke='%3' stroke-width='6' fill='none'/>")
                       .arg(x)
                       .arg(y)
                       .arg(color);
    }
    const auto drawing = m_folder.Read(content);
    Draw(*drawing, false);
    // The shapes overlap at random, so merging them out of order would show as wrong colors.
    EXPECT_EQ(CountWrongPixels(), 0);
    // Rectangles and lines alternate, so a new batch at each change of kind would make about 150.
    EXPECT_LT(drawing->GetMesh(false).GetBatches().size(), 40u);
}

TEST_F(VectorDrawing, FadesAndScalesItsLinesWithoutANewMesh) {
    const auto drawing = m_folder.Read("<rect width='20' height='20'/>"
                                       "<path d='M0 50h96' stroke='black' stroke-width='2' "
                                       "stroke-dasharray='8 8'/>");
    Draw(*drawing, false);
    // The square has 400 pixels. Dashes of 8 with gaps of 8 draw 48 of the 96 columns, 2 pixels
    // high.
    EXPECT_EQ(drawnPixels({255, 255, 255}), 400 + 48 * 2);
    Draw(*drawing, false, 0.5f, 3);
    // The pixel scale of 3 widens the line to 6 and the dashes to 24, which again draw 48 columns.
    // The square is a fill and keeps its size.
    EXPECT_EQ(drawnPixels({255, 255, 255}), 400 + 48 * 6);
    EXPECT_TRUE(pixel(10, 90).near({128, 128, 128}));
    // A dash is 24 pixels long now.
    EXPECT_EQ(pixel(2, 50), pixel(14, 50));
    EXPECT_NE(pixel(14, 50), pixel(30, 50));
}

TEST_F(VectorDrawing, WideDashesFollowCurvesAndFillTheirCorners) {
    // The first red dash goes 24 up and 16 to the right, so it has to bend and fill the corner.
    // The lime pattern has an odd count and repeats after 72. At x 0 the line is 1000 long, 64
    // into the pattern, so the next dash starts at x 8. The extra point at -9 must not restart it.
    const auto drawing = m_folder.Read(
        R"(<g fill='none' stroke-linejoin='round'>
             <circle cx='48' cy='48' r='33' stroke='navy' stroke-width='24' stroke-dasharray='40 12'/>
             <path d='M36 60V36h24' stroke='red' stroke-width='8' stroke-dasharray='40 9'/>
             <path d='M-1000 70H-9H99' stroke='lime' stroke-width='8' stroke-dasharray='9 7 20'/>
           </g>)");
    for (const bool smooth : {false, true}) {
        Draw(*drawing, smooth);
        EXPECT_LT(CountWrongPixels(), 10) << smooth;
    }
}

TEST_F(VectorDrawing, DashesReachAsFarAsTheirRoundEnds) {
    const auto count = [&](const QString& dashes) {
        Draw(*m_folder.Read("<path d='M0 50h96' stroke='black' stroke-width='4' "
                            "stroke-linecap='round' stroke-dasharray='" +
                            dashes + "'/>"),
             false);
        return drawnPixels({255, 255, 255});
    };
    // Round ends add 2 pixels on either side. A dash of length 0 thus covers 4 of every 8 columns,
    // and one of 8 covers 12 of every 16, which makes 48 and 72 of 96.
    EXPECT_EQ(count("0 8"), 48 * 4);
    EXPECT_EQ(count("8 8"), 72 * 4);
    // Gaps of 4 or less are closed by the round ends, so these lines look solid.
    for (const char* const closed : {"4", "0 3", "9 0"})
        EXPECT_EQ(count(closed), count("none")) << closed;
}

// The 16 bits are a ring: 0x1E00 is 0x000F turned by nine places, and 0x3C3C is 0x0F0F turned by
// two. Full and empty patterns both give 0.
TEST(VectorStyle, StipplesAreKnownInAnyRotation) {
    for (const auto& [pattern, kind] :
         {std::pair(0xFFFF, 0), {0, 0}, {0x1E00, 4}, {0x3C3C, 5}, {0xFC30, 3}, {0xFFF9, 6}})
        EXPECT_EQ(ClassifyStipplePattern(std::uint16_t(pattern)), kind) << pattern;
}

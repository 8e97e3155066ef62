/*
 * Writes small drawings through the SVG writer and checks what arrives on disk. A test passes a
 * callback that draws between Begin and End; the result is then compared as text, looked up by
 * attribute, or loaded again to measure it. The settings are shared by all calls within a test and
 * are handed over in Begin, so a test changes them before it writes. Attributes are read from the
 * file itself and thus belong to the latest write.
 */
#include "engine/vectorize/write/LitVectoWriterSVG.h"

#include "engine/render/images/LitImage.h"
#include "engine/settings/profiles/LitVectorizeProperties.h"
#include "engine/vectorize/LitVectoEllipseArc.h"
#include "engine/vectorize/write/LitHotSpot.h"
#include "tests/engine/vectorize/SvgFixture.h"
#include "tests/support/ScriptedPrompts.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QFile>
#include <QImage>
#include <QJsonArray>
#include <QJsonDocument>
#include <QScopeGuard>

#include <clocale>

namespace {

class SvgWriter : public testing::Test {
protected:
    using Writing = std::function<void(CLitVectoWriter&)>;

    // Hot spots start switched off, so that they appear in the output just where a test turns them
    // on.
    SvgWriter() {
        m_settings->SetVectorizeOutputHotSpots(false);
        m_settings->SetVectorizeOutputHotSpotsCustom(false);
        m_settings->SetVectorizeOutputHotSpotsFromBomId(false);
    }

    /// The whole file, which a strict parser must accept.
    QString Write(const Writing& write) {
        CLitVectoWriterSVG writer;
        writer.Begin(m_folder.GetPath(), {100.5, 50.25}, m_settings.get());
        write(writer);
        EXPECT_TRUE(writer.End());
        EXPECT_TRUE(m_folder.Load());
        QFile file(m_folder.GetPath());
        file.open(QIODevice::ReadOnly);
        return QString::fromUtf8(file.readAll());
    }

    /// What the drawing group holds, with single quotes.
    std::string WriteContent(const Writing& write) {
        // Single quotes keep the expected strings free of escapes, and dropping the space before
        // the closing slash makes them independent of how empty elements are spaced. If the
        // opening marker is missing, section returns an empty string and the comparison fails.
        const QString file = Write(write).replace('"', '\'').replace(" />", "/>");
        return file.section("<defs/><g>", 1).section("</g></svg>", 0, 0).toStdString();
    }

    /// The attribute of the first element of that name.
    QString FindAttribute(const QString& element, const QString& attribute) {
        QFile file(m_folder.GetPath());
        file.open(QIODevice::ReadOnly);
        // Elements of that name without the attribute are passed over, so a search for the mask of
        // an image skips images that have none. Nothing found gives an empty string.
        for (QXmlStreamReader xml(&file); !xml.atEnd(); xml.readNext())
            if (xml.isStartElement() && xml.name() == element &&
                xml.attributes().hasAttribute(attribute))
                return xml.attributes().value(attribute).toString();
        return {};
    }

    SvgFolder m_folder;
    LitRef<CLitVectorizeProperties> m_settings = LitMake<CLitVectorizeProperties>();
};

const CLitVectoWriter::Contour TRIANGLE{{0, 0, 0}, {1, 0, 0}, {0, 1.5f, 0}};

} // namespace

TEST_F(SvgWriter, ShapesHaveTheirStylesAndNumbersInAnyLocale) {
    // Kept as a copy, because the pointer that setlocale returns may become invalid with the next
    // call to it.
    const std::string numeric = std::setlocale(LC_NUMERIC, nullptr);
    const auto restore = qScopeGuard([&, locale = QLocale()] {
        QLocale::setDefault(locale);
        std::setlocale(LC_NUMERIC, numeric.c_str());
    });
    // German writes a decimal comma, which would break SVG numbers. Both the Qt and the C locale
    // are changed, since either could be used for formatting; a system without the C locale leaves
    // that one as it was.
    QLocale::setDefault(QLocale::German);
    std::setlocale(LC_NUMERIC, "de_DE.UTF-8");
    m_settings->SetVectorizeDashSize(2);
    // The alpha of 51 comes out as a stroke opacity of 51 / 255 = 0.20.
    const CLitVectoLineStyle dashed{{0, 0, 255, 51}, 0.5f, 3};
    // The path starts at (1, 0) and gives its end as a relative step, so the end (0, 2) is written
    // as -1, 2.
    const CLitVectoEllipseArc arc{.m_end = {0, 2, 0}, .m_fRadiusY = 2, .m_bFullEllipse = false};
    const std::pair<Writing, std::string> cases[] = {
        {[&](auto& out) { out.WritePolyline(TRIANGLE, &dashed); },
         "<path style='stroke:#0000ff;stroke-width:0.500;stroke-opacity:0.20;stroke-dasharray:24.0 "
         "16.0 8.0 16.0' d='M0.00,0.00L1.00,0.00L0.00,1.50'/>"},
        {[&](auto& out) {
             // The second contour has a single point and encloses nothing, so it leaves no trace
             // in the path.
             out.WriteContours({TRIANGLE, {{7, 7, 0}}}, {CLitColor(255, 0, 0, 128)});
         },
         "<path style='fill:#ff0000;fill-opacity:0.502;fill-rule:evenodd' "
         "d='M0.00,0.00L1.00,0.00L0.00,1.50z'/>"},
        {[&](auto& out) {
             // The override replaces the colour of the stroke, while the fill of 9, 9, 9 turns
             // white.
             out.SetOverrideColor(CLitColor(1, 2, 3));
             out.WritePolygon(TRIANGLE, {CLitColor(9, 9, 9), CLitVectoLineStyle()});
         },
         "<path style='stroke:#010203;stroke-width:1.000;fill:#ffffff' "
         "d='M0.00,0.00L1.00,0.00L0.00,1.50z'/>"},
        {[&](auto& out) {
             out.BeginGroup({.m_id = "a<b", .m_bVisible = false, .m_opacity = 0.5f});
             // A curve takes a start point and then three points for each segment. Of these five,
             // the last cannot complete a second segment and is dropped, just as the polyline of
             // one point is below.
             out.WriteCurves({{{0, 0}, {1, 2}, {3, 4}, {5, 6}, {7, 8}}}, nullptr);
             out.EndGroup();
             out.WritePolylines({{{1, 2}, {3, 4}}, {{5, 6}}}, nullptr);
         },
         "<g id='a&lt;b' visibility='hidden' opacity='0.50'><path d='M0.00,0.00 C1.00,2.00 "
         "3.00,4.00 5.00,6.00 '/></g><path d='M1.00,2.00 L3.00,4.00 '/>"},
        {[&](auto& out) {
             out.WriteEllipseArc(arc, nullptr);
             // The rotation is given in radians and written in degrees: 1 becomes 57.296.
             out.WriteEllipseArc({.m_center = {4, 5, 0}, .m_fRotation = 1}, nullptr);
         },
         "<path d='M1.000 0.000 a1.000 2.000 0.000 0 1 -1.000 2.000'/><ellipse rx='1.00' ry='1.00' "
         "transform='translate(4.000 5.000) rotate(57.296)'/>"}};
    for (const auto& [write, wanted] : cases)
        EXPECT_EQ(WriteContent(write), wanted);
    EXPECT_EQ(FindAttribute("svg", "height"), "50.250mm");
    EXPECT_EQ(FindAttribute("svg", "viewBox"), "0.000000 0.000000 100.500000 50.250000");
}

TEST_F(SvgWriter, AnyTextComesBackAtItsTargetWidth) {
    // The second text has spaces at its start, markup characters and a control character that XML
    // 1.0 forbids; the third mixes Hebrew with Latin letters and runs from right to left.
    for (const QString text : {"Nut M8", " <Bolt> & \"washer\" \x01", "\u05d0 (M8)"}) {
        Write([&](auto& out) {
            out.WriteText({.m_position = {10, 20, 0},
                           .m_text = text,
                           .m_family = "Arial",
                           .m_fTargetWidth = 40,
                           .m_bRightToLeft = CLitVectorFontServer::IsRightToLeft(text)});
        });
        // The text starts at 10 and is fitted to a width of 40, so its right edge is at 50 in both
        // directions of writing.
        EXPECT_NEAR(m_folder.Load()->GetBound().max.x, 50, 0.2) << text.toStdString();
    }
}

TEST_F(SvgWriter, HotSpotsPassTheirToolTipToTheScript) {
    const auto spot = LitMake<CLitHotSpot>();
    spot->m_link = "view://a&b";
    // Holds what could end a string, an attribute or a CDATA section too early, along with a line
    // break, a letter beyond ASCII and a placeholder of QString::arg.
    spot->m_toolTip = "\"3/4\\\" 'pipe'\r\n\u00e4 %1 ]]>";
    spot->m_outline = {TRIANGLE};
    const Writing write = [&](auto& out) { out.WriteHotSpot(*spot); };
    EXPECT_FALSE(Write(write).contains("HotSpot"));

    m_settings->SetVectorizeOutputHotSpotsCustom(true);
    const QString file = Write(write);
    EXPECT_TRUE(file.contains("function ShowToolTip(") && file.contains("id=\"ToolTipText\""));
    EXPECT_EQ(FindAttribute("a", "xlink:href"), spot->m_link);
    const QString call = FindAttribute("g", "onmousemove"), start = "ShowToolTip(evt,'0',";
    ASSERT_TRUE(call.startsWith(start));
    // What remains between the fixed start and the closing bracket is the third argument. It is
    // read as JSON inside an array, because QJsonDocument takes an array or an object, not a bare
    // string.
    const QString literal = call.mid(start.size()).chopped(1);
    EXPECT_EQ(QJsonDocument::fromJson(('[' + literal + ']').toUtf8())[0].toString(),
              spot->m_toolTip);
}

TEST_F(SvgWriter, PicturesAndMasksLieUprightBesideTheFile) {
    // Rows from the bottom: opaque blue below clear red.
    std::vector<std::array<std::uint8_t, 4>> pixels(32 * 16, {0, 0, 255, 255});
    // Resizing fills just the 16 new rows, so the first 16 stay blue.
    pixels.resize(32 * 32, {255, 0, 0, 0});
    const auto image = LitMake<CLitImage>();
    image->CreateFromPixels(32, 32, 32, pixels.data());
    const QString file = Write([&](auto& out) {
        // The matrix maps the unit square onto these corners: (0, 0) goes to (0, 8) and (1, 1)
        // goes to (4, 0).
        out.WriteImage(image.get(), {{{0, 8, 0}, {4, 8, 0}, {4, 0, 0}, {0, 0, 0}}});
        out.WriteMaskedImage(image.get(), {1, 2, 3, 4});
    });
    EXPECT_TRUE(file.contains("matrix(4.000000,0.000000,0.000000,-8.000000,0.000000,8.000000)"));
    EXPECT_EQ(FindAttribute("image", "mask"), "url(#mask1)");
    QString reference = FindAttribute("image", "xlink:href");
    ASSERT_TRUE(reference.startsWith("ImagesFolder/") && reference.endsWith("_mask_1.jpg"));
    const QImage mask(m_folder.GetPath(reference));
    // JPEG is lossy and has no alpha channel: transparency is checked in the mask, where clear is
    // black and opaque is white, and with limits instead of exact values. Rows count from the top
    // here, so row 4 is in the clear half.
    EXPECT_LT(mask.pixelColor(4, 4).red(), 10);
    EXPECT_GT(mask.pixelColor(4, 28).red(), 245);
    const QImage picture(m_folder.GetPath(reference.replace("_mask_1", "_image_0")));
    EXPECT_GT(picture.pixelColor(4, 4).red(), 245);
    EXPECT_GT(picture.pixelColor(4, 28).blue(), 245);
}

TEST_F(SvgWriter, ABackgroundIsCopiedWithoutItsOwnColour) {
    const QString source = m_folder.Save(
        "<svg><path style='fill:#ffffff' d='M1'/><path style='fill:#102030' d='M2'/></svg>",
        "b.svg");
    // With skip set, the path whose fill equals the given background colour is left out; the other
    // one stays either way.
    for (const bool skip : {false, true}) {
        const QString file = Write([&](auto& out) {
            out.WriteBackground(nullptr, source, {255, 255, 255}, skip);
        });
        EXPECT_EQ(file.contains("\"M1\""), !skip);
        EXPECT_TRUE(file.contains("\"M2\""));
    }
}

TEST_F(SvgWriter, AFolderThatCantBeWrittenIsToldLaterAndOnce) {
    ScriptedPrompts prompts;
    for (const char* name : {"missing/a.svg", "missing/b.svg"}) {
        CLitVectoWriterSVG writer;
        writer.Begin(m_folder.GetPath(name), {10, 10}, nullptr);
        EXPECT_FALSE(writer.End());
    }
    EXPECT_TRUE(prompts.texts.isEmpty());
    // The message waits for the event loop, so none has been shown until now. Two failed files
    // yield one message, which names the first.
    QCoreApplication::processEvents();
    EXPECT_EQ(prompts.texts,
              QStringList("Unable to write SVG file: " + m_folder.GetPath("missing/a.svg")));
}

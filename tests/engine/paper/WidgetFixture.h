/*
 * Puts text panels and image widgets on a paper sheet and finds them again in rendered pictures by
 * their colour. SetUp fixes the sheet; AddWidget makes a named widget and brings it into the scene
 * for AddPanel and AddImage, which set the properties first, then the pixel rectangle, and capture
 * the neutral set last. A test renders a picture, gets the box of the matching pixels from it and
 * can compare that box with the expected one through IsNear.
 */
#pragma once

#include "engine/paper/images/Lit2dWidgetImage.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/paper/text/Lit2dWidgetText.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropString.h"
#include "tests/engine/annotations/TextFixture.h"

/// Widgets on a sheet of 300 by 200 mm, which fills the window at 2 pixels a millimetre.
class WidgetFixture : public TextFixture {
protected:
    using Real = CLitPropNumerical<float>;

    // The base class has to run first, since m_core is used right after it. 200 by 300 is the
    // upright size, which landscape turns into 300 by 200; RefreshAll comes last to see all four
    // settings.
    void SetUp() override {
        TextFixture::SetUp();
        CLitPaperOutputManager& paper = *m_core->GetPaperOutputManager();
        paper.SetFormat(QStringLiteral("Custom"));
        paper.SetWidth(200);
        paper.SetHeight(300);
        paper.SetLandscape(true);
        paper.RefreshAll();
    }

    template <class Widget, class Drawable>
    LitRef<Widget> AddWidget() {
        const auto widget = LitMake<Widget>(m_core.get());
        widget->SetName(QStringLiteral("Widget%1").arg(++m_nWidgets));
        widget->SetGeode(MakeAnnotationGeode(sglMake<Drawable>().get()).get());
        GetRoot().AddChild(widget.get());
        LitActorList taken;
        GetScene().TakeIn({widget.get()}, taken);
        return widget;
    }

    /// Green, with blue text.
    template <class Widget = CLit2dWidgetTextPaperSpace,
              class Drawable = CLitDraw2dWidgetTextPaperSpace>
    LitRef<Widget> AddPanel(const QRectF& pixels, const QString& text = {}) {
        const auto panel = AddWidget<Widget, Drawable>();
        Set<CLitProp<bool>>(*panel, u"Widget.Autofit", false);
        Set<CLitPropColor>(*panel, u"Actor.Color", CLitColor(0, 255, 0));
        Set<CLitPropColor>(*panel, u"Text.Foreground.Color", CLitColor(0, 0, 255));
        panel->SetText(text);
        panel->SetPixelRect(pixels, m_viewport.get());
        panel->CaptureNeutralSet();
        return panel;
    }

    /// Of a file of 64 by 32 pixels: green in its upper half, blue in its lower one.
    template <class Widget = CLit2dWidgetImagePaperSpace,
              class Drawable = CLitDraw2dWidgetImagePaperSpace>
    LitRef<Widget> AddImage(const QRectF& pixels) {
        const auto image = AddWidget<Widget, Drawable>();
        Set<CLitPropPath>(*image, u"Texture.Map.Path",
                          WriteImage("image.bmp", Qt::green, Qt::blue));
        image->SetPixelRect(pixels, m_viewport.get());
        image->CaptureNeutralSet();
        return image;
    }

    // Rows 0 to 15 get the upper colour, 16 to 31 the lower one. The path is returned even if
    // saving fails, which is reported without ending the test.
    QString WriteImage(const QString& name, const QColor& upper, const QColor& lower) {
        QImage image(64, 32, QImage::Format_RGB888);
        for (int y = 0; y < image.height(); ++y)
            for (int x = 0; x < image.width(); ++x)
                image.setPixelColor(x, y, y < 16 ? upper : lower);
        EXPECT_TRUE(image.save(m_images.filePath(name)));
        return m_images.filePath(name);
    }

    static bool IsGreen(QRgb color) {
        return qGreen(color) > 240 && qRed(color) + qBlue(color) < 30;
    }
    static QRect FindGreen(const QImage& picture) { return FindPixels(picture, IsGreen); }
    // The smallest box around all matching pixels, even if they lie apart. Without a match it
    // stays a default QRect, whose isValid() is false.
    static QRect FindPixels(const QImage& picture, bool (*matches)(QRgb)) {
        QRect box;
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x)
                if (matches(picture.pixel(x, y))) box |= QRect(x, y, 1, 1);
        return box;
    }
    /// Also where thin blue strokes only tint the green.
    static QRect FindBlue(const QImage& picture) {
        // Pure green has no blue and fails; a pixel covered to a quarter by a blue stroke is about
        // (0, 191, 64) and passes.
        return FindPixels(picture, [](QRgb c) { return qBlue(c) > 60 && qRed(c) < 30; });
    }
    // Adds up the offsets of a corner in x and y: with a tolerance of 1 it may be off by 1 and 1,
    // or by 2 and 0.
    static testing::AssertionResult IsNear(const QRectF& a, const QRectF& b, double tolerance = 1) {
        if ((a.topLeft() - b.topLeft()).manhattanLength() <= 2 * tolerance &&
            (a.bottomRight() - b.bottomRight()).manhattanLength() <= 2 * tolerance)
            return testing::AssertionSuccess();
        return testing::AssertionFailure()
               << a.x() << ", " << a.y() << ", " << a.width() << " x " << a.height();
    }

private:
    QTemporaryDir m_images;
    int m_nWidgets = 0;
};

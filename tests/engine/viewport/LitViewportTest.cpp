/*
 * Checks a viewport first on its own, where redraw locks and aspect ratios need no window, and
 * then in a window. The window tests show a part and read back points, colours of pixels or the
 * frame count. Redraw asks for a picture that comes when events run, while RedrawNow draws at
 * once, so the count tells a request from a frame. The tests of properties set values through
 * modifiers and compare them with the renderer, the navigator or the neutral values in saved XML.
 * The last tests send real input and check whether it is handled before a whole picture is drawn.
 */
#include "engine/animation/LitTrack.h"
#include "engine/geometry/math/LitAxis.h"
#include "engine/render/renderer/LitFrameBudget.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropString.h"
#include "platform/Xml.h"
#include "tests/engine/viewport/ViewportFixture.h"

#include <QMenu>
#include <QProcess>
#include <QPushButton>
#include <QScopeGuard>

namespace {

void ExpectNear(const sglVec3f& a, const sglVec3f& b, float tolerance = 1e-3f) {
    EXPECT_LT(a.distance(b), tolerance) << a << " and " << b;
}

struct FirstPaints : CLitIObsViewportManager {
    void OnFirstPaint(CLitObject*) override { ++m_nCount; }
    int m_nCount = 0;
};

} // namespace

// What doesn't need a window

TEST(LitViewportTest, LocksNest) {
    const auto viewport = LitMake<CLitViewport>();
    // A pop without a push before it is ignored.
    viewport->PopRedrawLock();
    EXPECT_FALSE(viewport->IsRedrawLocked());
    viewport->PushRedrawLock(true);
    // The latest push decides, even when it unlocks; the pop brings back the state beneath it.
    viewport->PushRedrawLock(false);
    EXPECT_FALSE(viewport->IsRedrawLocked());
    viewport->PopRedrawLock();
    EXPECT_TRUE(viewport->IsRedrawLocked());
}

TEST(LitViewportTest, KeepsThePublishedAspect) {
    const auto viewport = LitMake<CLitViewport>();
    // The largest rectangle of the wanted ratio, centred in the client area. For 16:9 in 1000 by
    // 1000 the height is 1000 * 9 / 16 = 562.5, rounded to 563, and the top is (1000 - 563) / 2 =
    // 218.5, cut to 218. For 1 in 800 by 600 the width is 600, and the left edge is 10 + 100 =
    // 110, since the client area starts at 10. A ratio of 0 leaves the area as it is, and so does
    // a height of 0.
    const struct {
        float m_fRatio;
        QRect m_client, m_expected;
        CLitViewport::AspectClass m_class;
    } cases[] = {
        {0, {5, 5, 300, 200}, {5, 5, 300, 200}, CLitViewport::LIT_ASPECT_FREE},
        {16.0f / 9, {0, 0, 1000, 1000}, {0, 218, 1000, 563}, CLitViewport::LIT_ASPECT_16_9},
        {2, {0, 0, 800, 600}, {0, 100, 800, 400}, CLitViewport::LIT_ASPECT_OTHER},
        {1, {10, 0, 800, 600}, {110, 0, 600, 600}, CLitViewport::LIT_ASPECT_OTHER},
        {4.0f / 3, {0, 0, 800, 0}, {0, 0, 800, 0}, CLitViewport::LIT_ASPECT_4_3},
    };
    int layouts = 0;
    viewport->SetLayoutHandler([&] { ++layouts; });
    for (const auto& [ratio, client, expected, aspectClass] : cases) {
        viewport->SetAspectRatio(ratio);
        EXPECT_EQ(expected, viewport->GetLetterboxRect(client)) << ratio;
        EXPECT_EQ(aspectClass, viewport->GetAspectClass()) << ratio;
    }
    // Each call of SetAspectRatio asks for exactly one layout, including the first with 0.
    EXPECT_EQ(int(std::size(cases)), layouts);
}

// In a window

class LitViewportWindowTest : public ViewportFixture {};

TEST_F(LitViewportWindowTest, FindsPointsUnderPixels) {
    MakePart(MakeGeode({MakeLitTriangle(1)})); // its corner lies in the middle of the window
    Show();
    for (const bool perspective : {false, true}) {
        m_viewport->GetCamera()->SetPerspectiveMode(perspective);
        // Half the angle has a tangent of 1/9, so at a distance of 9 the view reaches 9 * 1/9 = 1
        // unit from its middle. The checks below then hold for both projections.
        m_viewport->GetCamera()->SetFieldOfView(2 * std::atan(1.0 / 9), 1, 1, {}); // as large
        m_viewport->RedrawNow();
        const CLitAxis axis = m_viewport->GetPickAxis({WIDTH / 2, HEIGHT / 2});
        ExpectNear({0, 0, -1}, axis.GetDirection());
        EXPECT_NEAR(0, axis.SquaredDistanceTo({}), 1e-6);

        sglVec3f point;
        // Pixels count downwards, so minus 10 is up. Equal steps to the right and up must give
        // equal x and y.
        ASSERT_TRUE(m_viewport->ReadPointAtPixel({WIDTH / 2 + 10, HEIGHT / 2 - 10}, point));
        EXPECT_NEAR(1, point.z, 0.01);
        EXPECT_NEAR(point.x, point.y, 0.01);
        EXPECT_GT(point.x, 0.1);
        // Outside of the triangle there is nothing, but a neighbour can be found.
        const QPoint beside(WIDTH / 2 - 3, HEIGHT / 2 - 10);
        EXPECT_FALSE(m_viewport->ReadPointAtPixel(beside, point));
        // The two calls differ only in the middle number: with 1 the triangle three pixels away is
        // missed, with 4 it is found.
        EXPECT_FALSE(m_viewport->ReadPointNearPixel(beside, point, 8, 1, 8));
        ASSERT_TRUE(m_viewport->ReadPointNearPixel(beside, point, 8, 4, 8));
        EXPECT_NEAR(1, point.z, 0.01);
        // The point has the depth of the neighbour but the place of the pixel asked for: x is
        // negative, although the triangle begins at 0.
        EXPECT_LT(point.x, 0);
    }
}

TEST_F(LitViewportWindowTest, FindsASurfaceHalfwayBetweenThePlanes) {
    MakePart(MakeGeode({MakeLitTriangle()}));
    Show();
    // With the planes at 5 and 15, the surface at z = 0 lies in the middle, 10 from the eye. That
    // depth must count as a hit.
    m_viewport->GetCamera()->SetNearFar(5, 15);
    m_viewport->RedrawNow();
    sglVec3f point;
    EXPECT_TRUE(m_viewport->ReadPointAtPixel({WIDTH / 2 + 10, HEIGHT / 2 - 10}, point));
    EXPECT_NEAR(0, point.z, 0.01);
    // A pixel beyond the right and upper edges gives no point.
    EXPECT_FALSE(m_viewport->ReadPointAtPixel({WIDTH + 10, -10}, point));
}

// Without perspective, where the eye is makes no difference.
TEST_F(LitViewportWindowTest, ShowsWhatLiesBehindTheEyeOfAParallelView) {
    const auto part = MakePart(MakeGeode({MakeLitTriangle(12)}));
    GetRoot().PublishChanges();
    GetManager().AddActorToVisibilitySet(part.get());
    Show();
    const QPoint pixel(WIDTH / 2 + 10, HEIGHT / 2 - 10);
    EXPECT_TRUE(waitFor([&] { return IsRed(pixel.x(), pixel.y()); }));
    sglVec3f point;
    ASSERT_TRUE(m_viewport->ReadPointAtPixel(pixel, point));
    EXPECT_NEAR(12, point.z, 0.01);
    // It can be taken hold of.
    m_viewport->OnRButtonDown({pixel, Qt::RightButton, {}});
    // The press must not turn the view round towards the point behind the eye.
    EXPECT_LT(m_viewport->GetCamera()->GetViewDirection().z, 0);
    m_viewport->OnMouseMove({pixel + QPoint(20, 0), Qt::RightButton, {}});
    // The point stays under the pixel where it was taken, to about 0.03 units, while the pointer
    // goes 20 pixels on. The view turns around it instead of dragging it along.
    EXPECT_LT(m_viewport->GetPickAxis(pixel).SquaredDistanceTo(point), 1e-3);
    m_viewport->OnRButtonUp({pixel + QPoint(20, 0), {}, {}});
}

// Menus and commands take presses of keys and leave their releases.
TEST_F(LitViewportWindowTest, OnlyKeysPressedHereDoSomething) {
    int commands = 0;
    m_viewport->SetCommandHandler([&](CLitViewport::ViewCommand) { ++commands; });
    m_viewport->SetInteractionMode(LitViewportMode::LIT_NAVIGATE);
    // Releases without a press: T gives no command, and Escape doesn't leave the navigation mode.
    m_viewport->OnKeyUp(Qt::Key_T);
    m_viewport->OnKeyUp(Qt::Key_Escape);
    EXPECT_EQ(0, commands);
    EXPECT_EQ(LitViewportMode::LIT_NAVIGATE, m_viewport->GetInteractionMode());
    m_viewport->OnKeyDown(Qt::Key_T);
    m_viewport->OnKeyUp(Qt::Key_T);
    EXPECT_EQ(1, commands);

    const bool stats = CLitPreferences::GetInstance().GetStatsDisplay();
    // Alt stays down for both keys, so that neither T gives its command nor S switches the
    // statistics.
    m_viewport->OnKeyDown(Qt::Key_Alt);
    for (const int key : {Qt::Key_T, Qt::Key_S}) {
        m_viewport->OnKeyDown(key);
        m_viewport->OnKeyUp(key);
    }
    EXPECT_EQ(1, commands);
    EXPECT_EQ(stats, CLitPreferences::GetInstance().GetStatsDisplay());
}

TEST_F(LitViewportWindowTest, DrawsOnceForAllWhoAsk) {
    MakePart(MakeGeode({MakeLitTriangle()}));
    const auto paints = LitMake<FirstPaints>();
    GetManager().CLitDispatcher<CLitIObsViewportManager>::AddObserver(paints.get());
    // Asked for before the window is shown, this draws nothing yet.
    m_viewport->Redraw();
    EXPECT_EQ(0, m_viewport->GetFrameCount());
    Show();
    EXPECT_TRUE(waitFor([&] { return m_viewport->GetFrameCount() == 1; }));
    // This also sets the frame count back, so the 1 below is the frame of RedrawNow. The first
    // paint is not announced a second time.
    m_viewport->ResetAverageFps();
    m_viewport->RedrawNow();
    runEvents();
    EXPECT_EQ(1, paints->m_nCount);
    EXPECT_EQ(1, m_viewport->GetFrameCount());
    EXPECT_TRUE(IsRed(WIDTH / 2 + 10, HEIGHT / 2 - 10));

    // Three requests of different kinds wait for the events and then share a single frame.
    m_viewport->Redraw();
    m_viewport->Redraw(LIT_REDRAW_REPAINT);
    m_viewport->Redraw();
    EXPECT_EQ(1, m_viewport->GetFrameCount());
    runEvents();
    EXPECT_EQ(2, m_viewport->GetFrameCount());

    // What was asked for before a lock comes after it; what is asked for meanwhile is lost.
    m_viewport->Redraw();
    m_viewport->PushRedrawLock(true);
    runEvents();
    EXPECT_EQ(2, m_viewport->GetFrameCount());
    m_viewport->PopRedrawLock();
    runEvents();
    EXPECT_EQ(3, m_viewport->GetFrameCount());
    m_viewport->PushRedrawLock(true);
    m_viewport->Redraw();
    m_viewport->PopRedrawLock();
    runEvents();
    EXPECT_EQ(3, m_viewport->GetFrameCount());
    // What comes to light meanwhile, as behind a dialog that closes, is painted then.
    m_viewport->ReadPicture();
    const int frames = m_viewport->GetFrameCount();
    m_viewport->PushRedrawLock(true);
    // Unlike a Redraw under the lock, a paint under it is remembered and made up for after the
    // pop.
    m_viewport->OnPaint();
    EXPECT_EQ(frames, m_viewport->GetFrameCount());
    m_viewport->PopRedrawLock();
    runEvents();
    EXPECT_EQ(frames + 1, m_viewport->GetFrameCount());
    GetManager().CLitDispatcher<CLitIObsViewportManager>::RemoveObserver(paints.get());
}

TEST_F(LitViewportWindowTest, FramesThatNobodySeesAreMadeUpForWhenTheWindowIsShownAgain) {
    MakePart(MakeGeode({MakeLitTriangle()}));
    Show();
    m_window.hide();
    runEvents();
    const int frames = m_viewport->GetFrameCount();
    // The camera steps aside so that the pixel is no longer red in a new picture. The last check
    // thus tells a fresh frame from the old one.
    m_viewport->GetCamera()->SetFrame(At(5, 0, 10));
    GetManager().DrawAll();
    EXPECT_EQ(m_viewport->GetFrameCount(), frames);
    m_window.show();
    EXPECT_TRUE(waitFor([&] { return m_viewport->GetFrameCount() > frames; }));
    EXPECT_FALSE(IsRed(WIDTH / 2 + 10, HEIGHT / 2 - 10));
}

TEST_F(LitViewportWindowTest, FollowsTheSizeOfItsWindow) {
    MakePart(MakeGeode({MakeLitTriangle()}));
    Show();
    m_window.resize(300, 200);
    ASSERT_TRUE(waitFor([&] { return m_viewport->GetSize() == QSize(300, 200); }));
    // At once, and for good when the window rests.
    runEvents(100);
    // In 300 by 200 the middle is (150, 100), so this pixel is 20 to the right and 20 up, on the
    // triangle.
    EXPECT_TRUE(IsRed(170, 80));
    // Counting starts after the quick picture. One more frame must follow when the size has
    // settled, and the long wait below shows that it stays at one.
    const int frames = m_viewport->GetFrameCount();
    EXPECT_TRUE(waitFor([&] { return m_viewport->GetFrameCount() > frames; }));
    EXPECT_TRUE(IsRed(170, 80));
    runEvents(700);
    EXPECT_EQ(frames + 1, m_viewport->GetFrameCount());
}

TEST_F(LitViewportWindowTest, OtherButtonsNavigateForAWhile) {
    Show();
    m_viewport->SetInteractionMode(LitViewportMode::LIT_QUERY);
    m_viewport->OnRButtonDown({{50, 50}, Qt::RightButton, {}});
    EXPECT_EQ(LitViewportMode::LIT_NAVIGATE, m_viewport->GetInteractionMode());
    // The middle button joins while the right one is held. Releasing the right one must not end
    // the navigation; the former mode returns with the last button.
    m_viewport->OnMButtonDown({{50, 50}, Qt::RightButton | Qt::MiddleButton, {}});
    m_viewport->OnRButtonUp({{50, 50}, Qt::MiddleButton, {}});
    EXPECT_EQ(LitViewportMode::LIT_NAVIGATE, m_viewport->GetInteractionMode());
    m_viewport->OnMButtonUp({{50, 50}, {}, {}});
    EXPECT_EQ(LitViewportMode::LIT_QUERY, m_viewport->GetInteractionMode());
}

// Properties

class LitViewportPropertiesTest : public ViewportFixture {
protected:
    // With all set, the list also has properties that have no effect at present; without it, they
    // are left out.
    std::vector<QString> GetKeys(bool all) {
        CLitModifierList modifiers;
        m_viewport->GetModifiers(modifiers, all);
        std::vector<QString> keys;
        for (const auto& modifier : modifiers)
            keys.push_back(modifier->GetProperty()->GetName());
        return keys;
    }
    bool Has(const std::vector<QString>& keys, const char* key) {
        return std::find(keys.begin(), keys.end(), QLatin1String(key)) != keys.end();
    }
    // Sets a value through the modifier that belongs to the key. A failing ASSERT leaves only this
    // function, so the calling test goes on without the value.
    template <class Property>
    void Set(QStringView key, const typename Property::ValueType& value) {
        const auto property = LitMake<Property>(key);
        property->SetValue(value);
        const auto modifier = m_viewport->FindModifier(property->GetID(), true);
        ASSERT_TRUE(modifier) << key.toUtf8().data();
        modifier->Apply(property.get());
    }
};

TEST_F(LitViewportPropertiesTest, OffersWhatMeansSomething) {
    EXPECT_EQ(44u, GetKeys(true).size());
    EXPECT_FALSE(Has(GetKeys(false), "Viewport.Render.SSAO.Power"));
    Set<CLitProp<bool>>(u"Viewport.Render.SSAO", true);
    EXPECT_TRUE(Has(GetKeys(false), "Viewport.Render.SSAO.Power"));
    // The custom mode exchanges what is offered: SSAO goes although it is switched on, and the
    // glow comes.
    GetManager().SetRenderMode(LIT_RENDER_CUSTOM);
    EXPECT_FALSE(Has(GetKeys(false), "Viewport.Render.SSAO"));
    EXPECT_TRUE(Has(GetKeys(false), "Viewport.Render.HLGlow"));
    EXPECT_FALSE(Has(GetKeys(false), "Viewport.Publication.Nc.Color"));
    Set<CLitPropEnum>(u"Viewport.Publication.Format", CLitViewport::LIT_ASPECT_16_9);
    EXPECT_FLOAT_EQ(16.0f / 9, m_viewport->GetAspectRatio());
    EXPECT_TRUE(Has(GetKeys(false), "Viewport.Publication.Nc.Color"));
    // This format names no ratio of its own, so the 16:9 set before stays.
    Set<CLitPropEnum>(u"Viewport.Publication.Format", CLitViewport::LIT_ASPECT_OTHER);
    EXPECT_FLOAT_EQ(16.0f / 9, m_viewport->GetAspectRatio());
}

// Each value reaches what it is for and is read back.
TEST_F(LitViewportPropertiesTest, SettersReachTheirOwners) {
    CLitModifierList modifiers;
    m_viewport->GetModifiers(modifiers, true);
    // The two bytes have different scales: 128 gives a diffuse factor of 1, while 64 is enough for
    // a specular factor of 1.
    Set<CLitPropUChar>(u"Viewport.Lights.Diffuse", 128);
    EXPECT_FLOAT_EQ(1, m_viewport->GetRenderer().GetDiffuseScale());
    Set<CLitPropUChar>(u"Viewport.Lights.Specular", 64);
    EXPECT_FLOAT_EQ(1, m_viewport->GetRenderer().GetSpecularScale());
    Set<CLitPropColor>(u"Viewport.Bk.Color", CLitColor(1, 2, 3));
    EXPECT_EQ(CLitColor(1, 2, 3), m_viewport->GetRenderer().m_background.m_color);
    Set<CLitProp<bool>>(u"Viewport.Lock.Pan", true);
    EXPECT_TRUE(m_viewport->GetNavigator()->IsPanLocked());
    // Read back the other way round: without culling the renderer is two-sided.
    Set<CLitProp<bool>>(u"Viewport.Render.BackCulling", false);
    EXPECT_TRUE(m_viewport->GetRenderer().IsTwoSided());
}

// Saving doesn't touch what the user sees.
TEST_F(LitViewportPropertiesTest, IsSavedWithTheDefaultLookAtRest) {
    // The colour is set on the live viewport only. It must still be there after saving, while the
    // neutral values in the file hold the colour from the preferences.
    Set<CLitPropColor>(u"Viewport.Bk.Color", CLitColor(1, 2, 3));
    platform::XmlDocument document;
    const platform::XmlElement root = document.root().appendElement("Root");
    m_viewport->SaveXML(root, nullptr);
    EXPECT_EQ(CLitColor(1, 2, 3), m_viewport->GetRenderer().m_background.m_color);
    const platform::XmlElement element = root.child("CLitViewport");
    ASSERT_TRUE(element);
    const auto values = m_viewport->ReadNeutralValues(element.child("Neutral"), {});
    ASSERT_TRUE(values);
    const auto* const color = values->Find<CLitPropColor>(u"Viewport.Bk.Color");
    ASSERT_TRUE(color);
    EXPECT_EQ(CLitVornicPreferences::GetInstance().GetViewportBkColor(), color->GetValue());
}

TEST_F(LitViewportPropertiesTest, HasBothColoursOfNewDocumentsAtRest) {
    for (const QStringView key : {u"Viewport.Bk.Color", u"Viewport.BkFoot.Color"}) {
        const auto former = LitMake<CLitPropColor>(key);
        former->SetValue({1, 2, 3});
        // Another neutral colour is put in first, so that the reset has something to replace. It
        // must bring the preferences' colours to the renderer, not this one.
        m_viewport->SetNeutralValue(former.get());
        m_viewport->ResetToNeutral(former->GetID());
    }
    const CLitVornicPreferences& defaults = CLitVornicPreferences::GetInstance();
    EXPECT_EQ(m_viewport->GetRenderer().m_background.m_color, defaults.GetViewportBkColor());
    EXPECT_EQ(m_viewport->GetRenderer().m_background.m_footColor,
              defaults.GetViewportBkFootColor());
}

TEST_F(LitViewportPropertiesTest, IsSavedWithTheVerticalAxisOfTheDocumentNotOfAShownView) {
    const auto vertical = LitMake<CLitPropEnum>(u"Navigator.Camera.Vertical");
    vertical->SetValue(0);
    m_viewport->SetNeutralValue(vertical.get());
    // The live value is now 1 and the neutral one 0; the file must get the 0.
    Set<CLitPropEnum>(vertical->GetName(), 1);
    platform::XmlDocument document;
    const platform::XmlElement root = document.root().appendElement("Root");
    m_viewport->SaveXML(root, nullptr);
    const auto values =
        m_viewport->ReadNeutralValues(root.child("CLitViewport").child("Neutral"), {});
    EXPECT_EQ(values->Find<CLitPropEnum>(vertical->GetName())->GetValue(), 0u);
}

// Its path stays in the settings when the image is switched off.
TEST_F(LitViewportPropertiesTest, HasTheImageOfNewDocumentsAtRestOnlyWhereTheyHaveOne) {
    CLitVornicPreferences& defaults = CLitVornicPreferences::GetInstance();
    defaults.SetViewportBkImagePath("sky.png");
    // The preferences outlive this test, so they are put back on any way out of it.
    const auto restore = qScopeGuard([&] {
        defaults.SetViewportBkImage(false);
        defaults.SetViewportBkImagePath({});
    });
    const auto image = LitMake<CLitPropPath>(u"Viewport.Bk.Image.Path");
    // The path stays the same in both rounds and only the switch changes. With the image on first,
    // the second round has to empty a path that the renderer already has.
    for (const bool on : {true, false}) {
        defaults.SetViewportBkImage(on);
        const QString expected = on ? "sky.png" : "";
        const auto modifier = m_viewport->FindModifier(image->GetID(), true);
        m_viewport->ApplyNeutralValue(modifier.get());
        EXPECT_EQ(expected, m_viewport->GetRenderer().GetBackgroundImagePath());

        platform::XmlDocument document;
        const platform::XmlElement root = document.root().appendElement("Root");
        m_viewport->SaveXML(root, nullptr);
        const auto values =
            m_viewport->ReadNeutralValues(root.child("CLitViewport").child("Neutral"), {});
        EXPECT_EQ(expected, values->Find<CLitPropPath>(image->GetName())->GetValue());
    }
}

/// Notes which picture was the last before a press came.
struct CalledButton : QPushButton {
    explicit CalledButton(const CLitViewport& viewport) : m_viewport(viewport) {}
    // Notes the count before the button handles the press, for the mouse as well as for keys. It
    // stays at -1 until a press has come.
    bool event(QEvent* event) override {
        if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::KeyPress)
            m_nFrames = m_viewport.GetFrameCount();
        return QPushButton::event(event);
    }

    const CLitViewport& m_viewport;
    int m_nFrames = -1;
};

TEST_F(LitViewportWindowTest, AClickElsewhereAndEscapeComeBeforeAWholePicture) {
    MakePart(MakeGeode({MakeLitTriangle()}));
    Show();
    CalledButton button(*m_viewport);
    button.setGeometry(300, 40, 100, 60);
    ASSERT_TRUE(showActive(button));
    for (const char* const press : {"click 1", "key Escape"}) {
        SCOPED_TRACE(press);
        // This puts the pointer in the middle of the 100 by 60 button. What follows from that is
        // handled before the frames are counted.
        ASSERT_TRUE(sendInput(button, {"at 50,30"}));
        runEvents();
        const int frames = m_viewport->GetFrameCount();
        button.m_nFrames = -1;
        // The program is at work meanwhile.
        ASSERT_TRUE(sendInput(button, {press}));
        // The press has been sent but not handled when this picture is asked for. An unchanged
        // count at the press proves that the press went first.
        m_viewport->Redraw();
        ASSERT_TRUE(waitFor([&] { return button.m_nFrames >= 0; }));
        EXPECT_EQ(frames, button.m_nFrames);
        EXPECT_TRUE(waitFor([&] { return m_viewport->GetFrameCount() > frames; }));
        EXPECT_TRUE(IsRed(WIDTH / 2 + 10, HEIGHT / 2 - 10));
    }
}

TEST_F(LitViewportWindowTest, EscapeAndTheMouseInTheViewGiveUpHighQuality) {
    MakePart(MakeGeode({MakeLitTriangle()}));
    Show();
    CalledButton button(*m_viewport);
    button.setGeometry(300, 40, 100, 60);
    ASSERT_TRUE(showActive(button));
    ASSERT_TRUE(sendAndHandle({"mousemove", "60", "60"}));
    // Under X11 button 4 is the wheel turned up, so the second round is a turn of the wheel over
    // the view.
    for (const QStringList& input : {QStringList{"key", "Escape"}, QStringList{"click", "4"}}) {
        SCOPED_TRACE(input.join(u' ').toStdString());
        m_viewport->Redraw(LIT_REDRAW_HIGH_QUALITY);
        EXPECT_FALSE(IsPictureUnfinished());
        // The program is at work meanwhile.
        ASSERT_EQ(QProcess::execute("xdotool", input), 0);
        // No events run between the input and this call, so the input is still waiting. The
        // picture must notice it and stop early, whereas the one before ran to its end.
        m_viewport->Redraw(LIT_REDRAW_HIGH_QUALITY);
        EXPECT_TRUE(IsPictureUnfinished());
        EXPECT_TRUE(waitFor([] { return !IsPictureUnfinished(); })) << "an ordinary one follows";
    }
    // The button's window was made active, so Escape would reach it unless the viewport took the
    // key for itself.
    EXPECT_EQ(button.m_nFrames, -1) << "the key does nothing else";
}

/// Takes a picture of the viewport when it is painted first.
class SeenMenu : public QMenu {
public:
    explicit SeenMenu(const std::function<QImage()>& grab) : m_grab(grab) { addAction("Open"); }
    QImage m_picture;

protected:
    void paintEvent(QPaintEvent* event) override {
        // Taken before the menu draws itself and only at its first paint, so it keeps what was on
        // the screen when the menu appeared.
        if (m_picture.isNull()) m_picture = m_grab();
        QMenu::paintEvent(event);
    }

private:
    const std::function<QImage()> m_grab;
};

TEST_F(LitViewportWindowTest, AMenuIsSeenBeforeAWholePictureWhichKeepsItsQuality) {
    MakePart(MakeGeode({MakeLitTriangle()}));
    Show();
    const auto grab = [this] {
        // Takes the pixels from the screen itself, so it sees what the user sees and not what the
        // viewport last drew.
        return m_window.screen()->grabWindow(0, 40, 40, WIDTH, HEIGHT).toImage();
    };
    QImage last;
    for (const int mode : {LIT_REDRAW_FULL, LIT_REDRAW_HIGH_QUALITY}) {
        SCOPED_TRACE(mode);
        // The round before has moved the camera, so both modes start from the same view.
        LookFromFront();
        m_viewport->RedrawNow();
        const QImage before = grab();
        m_viewport->GetCamera()->SetFrame(At(0.3f, 0.1f, 10));

        SeenMenu menu(grab);
        menu.popup({400, 40});
        m_viewport->Redraw(mode);
        ASSERT_TRUE(waitFor([&] { return !menu.m_picture.isNull(); }));
        // The menu was painted while the old picture was still there, so the redraw had waited for
        // it.
        EXPECT_EQ(before, menu.m_picture);
        menu.close();
        ASSERT_TRUE(waitFor([&] { return grab() != before; }));
        const QImage finished = grab();
        m_viewport->RedrawNow(mode);
        // Drawing at once in the same mode must change nothing: the delayed picture had its full
        // quality. The next check makes sure that the two modes really look different.
        EXPECT_EQ(grab(), finished);
        EXPECT_NE(last, finished);
        last = finished;
    }
}

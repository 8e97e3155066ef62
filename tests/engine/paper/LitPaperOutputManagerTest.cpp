/*
 * Checks how the paper sheet is laid out in a viewport and how the camera follows it, by comparing
 * pixel and sheet positions with known values. The sheet is fitted into the window, zoom and pan
 * move sheet and model together, and a new paper size reaches the cameras and the observers. The
 * preferences are singletons that outlive a test, so tests that show the sheet leave it hidden at
 * their end.
 */
#include "engine/paper/LitPaperOutputManager.h"

#include "engine/settings/document/LitPaperServer.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/views/navigation/LitNavigator.h"
#include "platform/Xml.h"
#include "tests/engine/viewport/ViewportFixture.h"

namespace {

class PaperOutput : public ViewportFixture {
protected:
    CLitPaperOutputManager& GetPaper() { return *m_core->GetPaperOutputManager(); }
    void SetUpright() {
        GetPaper().SetLandscape(false);
        GetPaper().RefreshAll();
    }
    /// Where the camera shows a point of the plane z = 0, in pixels.
    static QPointF Project(const CLitViewport& viewport, const sglVec3f& point) {
        const CLitCamera& camera = *viewport.GetCamera();
        sglVec3f local = camera.GetFrame().PointToLocal(point);
        // The frustum window is measured on the near plane, so in perspective the point is first
        // scaled by near / -z; the camera looks along its own negative z axis. With near = 1, a
        // point at x = 2, z = -4 comes to x = 0.5. Pixels count downwards, hence top - y below.
        if (camera.IsPerspective()) local = local * float(camera.GetNear() / -local.z);
        const sglWindow& window = camera.GetFrustum();
        return {(local.x - window.left) / (window.right - window.left) * viewport.GetSize().width(),
                (window.top - local.y) / (window.top - window.bottom) *
                    viewport.GetSize().height()};
    }
};

struct PaperListener : CLitIObsPaperOutputManager {
    void OnPaperChanged(CLitObject*, const SPaperChangeInfo& info) override {
        m_changes.push_back(info);
    }
    std::vector<SPaperChangeInfo> m_changes;
};

void ExpectRect(const QRectF& found, const QRectF& wanted) {
    EXPECT_NEAR(found.x(), wanted.x(), 0.01);
    EXPECT_NEAR(found.y(), wanted.y(), 0.01);
    EXPECT_NEAR(found.width(), wanted.width(), 0.01);
    EXPECT_NEAR(found.height(), wanted.height(), 0.01);
}

} // namespace

TEST_F(PaperOutput, TheSheetIsCentredAndFillsTheWindowOneWay) {
    SetUpright();
    // The scale is the smaller of width / 210 and height / 297, divided by the zoom. At 800 by 600
    // it is 600 / 297 = 2.02 pixels per unit: 396 units are visible across, starting at (210 -
    // 396) / 2 = -93, and the sheet is 424.24 pixels wide. Zoom 2 halves the sheet to 212.12 and
    // doubles what is visible.
    const struct {
        QSize window;
        float zoom;
        QRectF visible, extent;
    } cases[] = {{{800, 600}, 1, {-93, 0, 396, 297}, {187.88, 0, 424.24, 600}},
                 {{1000, 2000}, 1, {0, -61.5, 210, 420}, {0, 292.86, 1000, 1414.29}},
                 {{800, 600}, 2, {-291, -148.5, 792, 594}, {293.94, 150, 212.12, 300}}};
    for (const auto& each : cases) {
        m_viewport->OnSize(each.window.width(), each.window.height());
        m_viewport->SetZoom(each.zoom, false);
        ExpectRect(m_viewport->GetPaperRect(), each.visible);
        ExpectRect(GetPaper().GetPaperExtent(*m_viewport), each.extent);

        const sglVec3f corner = GetPaper().PaperToScreen3(m_viewport.get(), {210, 297, 7});
        EXPECT_NEAR(corner.x, each.extent.right(), 0.02);
        EXPECT_NEAR(corner.y, each.extent.bottom(), 0.02);
        EXPECT_LT(GetPaper().ScreenToPaper3(m_viewport.get(), corner).distance({210, 297, 7}),
                  1e-3);
    }
}

TEST_F(PaperOutput, TheModelKeepsItsPlaceOnTheSheet) {
    for (const bool perspective : {false, true}) {
        LookFromFront();
        m_viewport->GetCamera()->SetPerspectiveMode(perspective);
        const auto getPlace = [&] {
            const QPointF pixel = Project(*m_viewport, {0.4f, 0.3f, 0});
            return GetPaper().ScreenToPaper(m_viewport.get(), {float(pixel.x()), float(pixel.y())});
        };
        m_viewport->OnSize(800, 400);
        m_viewport->ResetZoom();
        const sglVec2f place = getPlace();
        const std::function<void()> changes[] = {[&] { m_viewport->OnSize(300, 700); },
                                                 [&] { m_viewport->SetZoom(0.5f, false); },
                                                 [&] {
                                                     m_viewport->SetPan({30, -20});
                                                 },
                                                 [&] { m_viewport->OnSize(900, 300); }};
        // The changes build on one another, so the last size meets a view that is already zoomed
        // and panned. The difference of the pointers gives the index of the change for the failure
        // message.
        for (const auto& change : changes) {
            change();
            EXPECT_NEAR(getPlace().x, place.x, 0.01) << perspective << " " << &change - changes;
            EXPECT_NEAR(getPlace().y, place.y, 0.01) << perspective << " " << &change - changes;
        }
    }
}

TEST_F(PaperOutput, WhatIsFittedLiesOnTheShownSheet) {
    CLitPreferences::GetInstance().SetShowPaper(true);
    SetUpright();
    m_viewport->OnSize(800, 400);
    LookFromFront();
    for (const bool perspective : {false, true}) {
        m_viewport->GetCamera()->SetPerspectiveMode(perspective);
        // The box is 16 wide, and the upright sheet takes only 210 * 400 / 297 = 283 of the 800
        // pixels. Fitted to the window instead of the sheet, both ends of the box would lie
        // outside it.
        m_viewport->GetNavigator()->ZoomToBox(*m_viewport->GetCamera(), {{-8, -1, 0}, {8, 1, 0}});
        const QRectF sheet = GetPaper().GetPaperExtent(*m_viewport);
        for (const float x : {-8.0f, 8.0f})
            EXPECT_TRUE(sheet.contains(Project(*m_viewport, {x, 0, 0}))) << perspective << x;
    }
    CLitPreferences::GetInstance().SetShowPaper(false);
}

TEST_F(PaperOutput, AllIsSeenAgainOnceTheSheetIsHidden) {
    Show();
    LookFromFront();
    m_viewport->RedrawNow();
    const QPointF place = Project(*m_viewport, {0.4f, 0.3f, 0});
    m_viewport->SetZoom(0.5f, false);
    m_viewport->SetPan({30, -20});
    // Hiding the sheet also gives up its zoom and pan, so the point returns to the pixel it had
    // before they were set.
    CLitPreferences::GetInstance().SetShowPaper(false);
    m_viewport->RedrawNow();
    EXPECT_EQ(m_viewport->GetZoom(), 1);
    EXPECT_NEAR(Project(*m_viewport, {0.4f, 0.3f, 0}).x(), place.x(), 0.01);
}

TEST_F(PaperOutput, EscapeTakesBackADragOfTheSheet) {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    m_viewport->OnSize(800, 400);
    for (const std::int32_t mode : {LIT_NAVIGATION_PAN_PAPER, LIT_NAVIGATION_ZOOM_PAPER})
        for (const bool shown : {true, false}) {
            m_viewport->ResetZoom();
            if (shown) m_viewport->SetZoom(2, false);
            preferences.SetShowPaper(shown);
            // Read only after the sheet is shown or hidden, as hiding it can reset the zoom. With
            // the sheet shown the drag starts from zoom 2, so Escape must restore the values of
            // this moment and not the defaults.
            const float zoom = m_viewport->GetZoom();
            const auto pan = m_viewport->GetPan();
            m_viewport->SetInteractionMode(LitViewportMode::LIT_NAVIGATE);
            m_viewport->GetNavigator()->SetMode(mode);
            m_viewport->OnLButtonDown({{100, 100}, Qt::LeftButton});
            m_viewport->OnMouseMove({{130, 130}, Qt::LeftButton});
            EXPECT_TRUE(m_viewport->GetZoom() != zoom || m_viewport->GetPan() != pan);
            m_viewport->OnKeyDown(Qt::Key_Escape);
            m_viewport->OnKeyUp(Qt::Key_Escape);
            EXPECT_EQ(m_viewport->GetZoom(), zoom);
            EXPECT_EQ(m_viewport->GetPan(), pan);
            EXPECT_EQ(preferences.GetShowPaper(), shown);
        }
}

TEST_F(PaperOutput, ANewSizeReachesEveryCameraAndIsToldOnce) {
    ViewportWindow window;
    const auto second = LitMake<CLitViewport>();
    second->SetRenderWindow(&window);
    GetManager().AddViewport(second.get());
    second->OnSize(100, 300);
    m_viewport->OnSize(300, 200);
    const auto listener = LitMake<PaperListener>();
    GetPaper().AddObserver(listener.get());

    SetUpright();
    // This second refresh finds nothing new and must not be reported. Both cameras get 210 / 297 =
    // 0.707, although their windows have different shapes.
    GetPaper().RefreshAll();
    ASSERT_EQ(listener->m_changes.size(), 1u);
    const SPaperChangeInfo& info = listener->m_changes[0];
    EXPECT_TRUE(info.hadPaper);
    EXPECT_EQ(QSizeF(info.oldWidth, info.oldHeight), QSizeF(297, 210));
    EXPECT_EQ(QSizeF(info.newWidth, info.newHeight), QSizeF(210, 297));
    for (const CLitViewport* viewport : {m_viewport.get(), second.get()})
        EXPECT_NEAR(viewport->GetCamera()->GetProjectionParams().aspectThreshold, 210.0 / 297,
                    1e-6);

    GetPaper().RemoveObserver(listener.get());
    // Called while the window, a local of this test, still exists.
    second->OnDestroy();
}

TEST_F(PaperOutput, TheWindowOrACaptureCanBeThePaper) {
    m_viewport->OnSize(1000, 500);
    GetPaper().SetFormatById(CLitPaperServer::VIEWPORT);
    GetPaper().SetLandscape(true);
    // The height is 297 and the width follows the window: 297 * 1000 / 500 = 594. The square
    // capture below is 500 pixels high and so starts at (1000 - 500) / 2 = 250; an empty one
    // brings back the shape of the window.
    EXPECT_EQ(GetPaper().GetPaperSize(), QSizeF(594, 297));

    GetPaper().SetCapture(QSizeF(40, 40));
    EXPECT_EQ(GetPaper().GetPaperFormatId(), CLitPaperServer::CUSTOM);
    ExpectRect(GetPaper().GetPaperExtent(*m_viewport), {250, 0, 500, 500});
    GetPaper().SetCapture({});
    EXPECT_EQ(GetPaper().GetPaperScreenSize(*m_viewport), QSize(1000, 500));
}

TEST_F(PaperOutput, DocumentsWithoutUsablePaperGetTheirLegacyFormat) {
    const struct {
        std::int32_t legacy;
        float width;
        QString format;
        QSizeF size;
    } cases[] = {{1, 120, "Custom", {80, 120}},
                 {1, 0, "A3", {297, 420}},
                 {3, 0, "Viewport", {594, 297}},
                 {7, -5, "A4", {210, 297}}};
    m_viewport->OnSize(1000, 500);
    // A width of 120 is usable, so the legacy number is ignored and 120 by 80 comes back as 80 by
    // 120. With 0 or -5 the legacy number decides, and 7 ends at A4. Each of these sheets fits the
    // window by its height, hence the 500 pixels.
    for (const auto& each : cases) {
        const auto saved = LitMake<CLitPaperOutputManager>();
        saved->SetFormat("Custom");
        saved->SetWidth(each.width);
        saved->SetHeight(80);
        saved->SetLegacyPaperSize(each.legacy);
        platform::XmlDocument document;
        const platform::XmlElement section = document.root().appendElement("Server");
        saved->WriteXml(section, nullptr);

        m_core->FindManager("CLitPaperOutputManager")->ReadXml(section);
        EXPECT_EQ(GetPaper().GetFormat(), each.format);
        EXPECT_EQ(GetPaper().GetPaperSize(), each.size);
        EXPECT_NEAR(GetPaper().GetPaperExtent(*m_viewport).height(), 500, 0.01);
    }
}

TEST_F(PaperOutput, NewDocumentsTakeThePreferredPaper) {
    CLitVornicPreferences& defaults = CLitVornicPreferences::GetInstance();
    const float former = defaults.GetFontSize();
    defaults.SetFontSize(17);
    const auto paper = LitMake<CLitPaperOutputManager>();
    // Put back before the check, so the result shows that the size was taken when the manager was
    // made, and other tests don't meet the 17.
    defaults.SetFontSize(former);
    EXPECT_EQ(paper->GetFontSize(), 17);
}

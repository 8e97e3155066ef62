/*
 * Works the compass in a viewport's corner through clicks, drags, navigator properties, stored
 * values and geometry files. Results are read from the camera, the drawn pixels and the square
 * that the compass takes up. Tests look for a plane by hit-testing the pixels instead of relying
 * on fixed positions, which ties what can be clicked to the present view. Camera moves take no
 * time here, so a click's outcome can be read right after it.
 */
#include "engine/actors/axes/LitActorCompass.h"

#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/scenemanager/LitDocumentSetUp.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/storage/package/LitVRKLoader.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropAction.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "tests/engine/interaction/PointerPreferences.h"
#include "tests/engine/passes/PassesFixture.h"
#include "tests/support/ScriptedPrompts.h"

#include <QTemporaryDir>

namespace {

class LitActorCompassTest : public PassesFixture {
protected:
    void SetUp() override {
        PassesFixture::SetUp();
        LitSetUpDocument(*m_core);
        GetRenderer().m_switches.m_bCompassAllowed = true;
        GetManager().SetCameraSmoothTime(0);
        ASSERT_TRUE(GetScene().GetCompass());
    }

    CLitActorCompass& GetCompass() { return *GetScene().GetCompass(); }
    QRect GetSquare() { return GetCompass().GetDrawCompass().GetSquare(*m_viewport); }

    void LookFromCorner() {
        CLitFrame frame;
        // The x axis is at right angles to z, as -1 + 1 + 0 = 0. The eye is sqrt(3 * 36) =
        // sqrt(108) from the target, a distance that the click test expects to find again.
        frame.SetFromXAndZAxes({6, 6, 6}, {-1, 1, 0}, {1, 1, 1});
        m_viewport->GetCamera()->SetFrame(frame);
        m_viewport->GetCamera()->SetTargetPosition({});
    }

    /// The middle one of the pixels that belong to a plane.
    QPoint FindPlane(CLitICompass::Handle handle) {
        // Hits are gathered row by row. The middle entry is itself a hit, which an average of the
        // positions might not be. Without hits the answer is QPoint(), that is (0, 0), and tests
        // compare with it to show that a plane can't be reached.
        std::vector<QPoint> found;
        for (int y = 0; y < HEIGHT; ++y)
            for (int x = 0; x < WIDTH; ++x)
                if (GetCompass().HitTest(QPoint(x, y), *m_viewport) == handle)
                    found.emplace_back(x, y);
        return found.empty() ? QPoint() : found[found.size() / 2];
    }

    template <class Property>
    void SetOnNavigator(QStringView key, const typename Property::ValueType& value) {
        const auto modifier =
            m_viewport->GetNavigator()->FindModifier(CLitPropIDServer::Instance().GetID(key), true);
        // The cast is unchecked, so Property must be the real type behind the key. The value goes
        // into the modifier's own property, which is then applied.
        static_cast<Property*>(modifier->GetProperty())->SetValue(value);
        modifier->Apply(modifier->GetProperty());
    }
};

} // namespace

TEST_F(LitActorCompassTest, ClickLooksAgainstTheAxisAndASecondOneAlongIt) {
    const std::pair<CLitICompass::Handle, sglVec3f> planes[] = {{CLitICompass::X_AXIS, {1, 0, 0}},
                                                                {CLitICompass::Y_AXIS, {0, 1, 0}},
                                                                {CLitICompass::Z_AXIS, {0, 0, 1}}};
    for (const auto& [handle, normal] : planes) {
        LookFromCorner();
        for (const float sign : {-1.0f, 1.0f}) {
            // Looked up anew for the second click, because the first one has turned the view and
            // the plane lies elsewhere on the screen.
            const QPoint point = FindPlane(handle);
            ASSERT_TRUE(GetSquare().contains(point)) << handle;
            m_viewport->OnLButtonDown({point, Qt::LeftButton});
            m_viewport->OnLButtonUp({point});
            const CLitCamera& camera = *m_viewport->GetCamera();
            EXPECT_TRUE(camera.GetViewDirection(true).equals(normal * sign, 1e-4))
                << handle << camera.GetViewDirection(true);
            // The click turns the camera about its target but keeps the distance that
            // LookFromCorner gave it.
            EXPECT_NEAR(std::sqrt(108.0f), camera.GetTargetDistance(), 1e-3);
        }
    }
}

TEST_F(LitActorCompassTest, IsHitWhereItIsDrawnAndHoverGoesWithThePointer) {
    LookFromCorner();
    const QImage plain = Redraw();
    int drawn = 0, missed = 0;
    for (int y = 0; y < HEIGHT; ++y)
        for (int x = 0; x < WIDTH; ++x) {
            // Pixels darker than gray 4 count as background. Of the others, fewer than a fifth may
            // miss: with 1000 drawn, at most 199.
            if (qGray(plain.pixel(x, y)) < 4) continue;
            ++drawn;
            missed += GetCompass().HitTest(QPoint(x, y), *m_viewport) == CLitICompass::NOTHING;
        }
    EXPECT_GT(drawn, 800);
    EXPECT_LT(missed, drawn / 5); // the outer ring

    m_viewport->OnMouseMove({FindPlane(CLitICompass::Z_AXIS)});
    // Whole pictures are compared: hovering has to change something, and leaving has to put every
    // pixel back.
    EXPECT_NE(plain, Grab());
    m_viewport->OnMouseLeave();
    EXPECT_EQ(plain, Grab());
}

TEST_F(LitActorCompassTest, NavigatorKeepsItsSettings) {
    EXPECT_EQ(QRect(120, 0, 80, 80), GetSquare());
    // Without the absolute size, the size is a share instead of a number of pixels: 0.25 gives a
    // square 50 wide.
    SetOnNavigator<CLitProp<bool>>(u"Navigator.Compass.AbsoluteSize", false);
    SetOnNavigator<CLitPropNumerical<float>>(u"Navigator.Compass.Size", 0.25f);
    SetOnNavigator<CLitProp<sglVec3f>>(u"Navigator.Compass.Translation", {-0.5f, 0.5f, 0});
    EXPECT_EQ(QRect(50, 50, 50, 50), GetSquare());

    SetOnNavigator<CLitProp<bool>>(u"Navigator.Compass.Visibility", false);
    // Hidden, it can neither be hit nor seen. The pixel (72, 78) lies within the square from (50,
    // 50) to (99, 99) that it filled before.
    EXPECT_EQ(QPoint(), FindPlane(CLitICompass::Z_AXIS));
    EXPECT_EQ(0, qGray(Redraw().pixel(72, 78)));

    const auto reset = LitMake<CLitPropAction>(u"Compass.Reset");
    reset->SetValue(true);
    GetCompass().Reset(reset.get());
    // The reset leads back to the corner, but not to the first size: 180 + 20 and 120 + 80 both
    // end at x = 200.
    EXPECT_EQ(QRect(180, 0, 20, 20), GetSquare());
}

TEST_F(LitActorCompassTest, StaysWholeInTheCornerThatALargerWindowGaveIt) {
    // This place is so near the edges that part of the square would stick out, so the whole square
    // is moved inwards.
    SetOnNavigator<CLitProp<sglVec3f>>(u"Navigator.Compass.Translation", {-0.95f, 0.92f, 0});
    EXPECT_EQ(QRect(0, 20, 80, 80), GetSquare());
}

TEST_F(LitActorCompassTest, TakesTheValuesThatAForeignDocumentHoldsForIt) {
    platform::XmlDocument document;
    document.parse(QByteArray(R"(<CLitActorCompass Ident="Compass"><Neutral>
        <Compass.AbsoluteSize Value="1"/><Compass.SizePixel Value="50"/>
        </Neutral></CLitActorCompass>)"));
    const auto server = LitMake<CLitAObjGlobalServer>();
    m_core->SetObjGlobalServer(server);
    // The stored width of 50 counts only when the source is read as a document. That case comes
    // last, as it changes the width of 80 that the other one expects to find. Neither creates an
    // object: the values are for the compass that is there already.
    for (const bool asDocument : {false, true}) {
        CLitLoadContext context;
        context.m_bAsDocument = asDocument;
        LitCreatedObjects created;
        EXPECT_TRUE(server->CreateObject(document.documentElement(), created, true, context));
        EXPECT_TRUE(created.empty());
        EXPECT_EQ(GetSquare().width(), asDocument ? 50 : 80);
    }
}

TEST_F(LitActorCompassTest, ItsHandleMovesItWithinTheViewport) {
    const PointerPreferences preferences;
    const auto view = m_core->GetViewManager()->CaptureView(*m_viewport, "Front", false);
    GetManager().GetViews().AddUnique(view);
    GetSelections().Select(&GetCompass());
    // The pointer ends up at the middle of the lower edge, so the corner is the pixel minus (40,
    // 80), held within 0 to 120 and 0 to 20. (190, -9) would give (150, -89) and becomes (120, 0).
    const std::pair<QPoint, QPoint> cases[] = {
        {{100, 90}, {60, 10}}, {{40, 90}, {0, 10}}, {{190, -9}, {120, 0}}, {{-50, 300}, {0, 20}}};
    for (const auto& [pixel, corner] : cases) {
        Redraw();
        const QRect before = GetSquare();
        // The center of a QRect is rounded down: for x from 120 to 199 it is 159, so the handle is
        // at 160. bottom() is the last row, 79, which gives 77.
        const QPoint handle(before.center().x() + 1, before.bottom() - 2);
        m_viewport->OnMouseMove({handle});
        m_viewport->OnLButtonDown({handle, Qt::LeftButton});
        m_viewport->OnMouseMove({pixel, Qt::LeftButton});
        m_viewport->OnLButtonUp({pixel});
        EXPECT_EQ(QRect(corner, QSize(80, 80)), GetSquare());
        // A whole drag is one step in the history. After Redo the compass stays where it was
        // dropped, and the next case starts from there.
        m_core->GetCommandManager()->Undo();
        EXPECT_EQ(before, GetSquare());
        m_core->GetCommandManager()->Redo();
        EXPECT_EQ(QRect(corner, QSize(80, 80)), GetSquare());
    }
    // The view was captured before the drags, so applying it could bring the old place back, which
    // it must not.
    const QRect place = GetSquare();
    CLitUICommands(m_viewport.get(), m_core.get()).ApplyView(*view);
    EXPECT_EQ(place, GetSquare());
}

TEST_F(LitActorCompassTest, GeometryFileReplacesThePlanesButDocumentsAreRefused) {
    const QTemporaryDir folder;
    ScriptedPrompts prompts;
    const auto model = sglMake<sglGroup>();
    model->addChild(MakeGeode({MakeLitTriangle()}).get());
    ASSERT_TRUE(CLitVRKLoader().Save({}, folder.filePath("arrow.vrkGeom"), model.get()));
    GetCompass().SetGeomPath(folder.filePath("arrow.vrkGeom"));
    EXPECT_TRUE(HasHue(Redraw().pixelColor(150, 50), 0));
    EXPECT_EQ(QPoint(), FindPlane(CLitICompass::Z_AXIS));

    GetCompass().SetGeomPath(folder.filePath("PRODUCT.vrkGeom"));
    // No such file is in the folder. That costs one prompt, the first in this test, and the arrow
    // loaded before stays.
    EXPECT_EQ(1, prompts.texts.size());
    EXPECT_TRUE(GetCompass().GetDrawCompass().m_pCustomGeometry);

    QFile document(folder.filePath("other.vrkXml"));
    ASSERT_TRUE(document.open(QIODevice::WriteOnly) && document.write("<DocumentVRK/>"));
    // Closing writes out what is still buffered, so the file is complete before its path is handed
    // over.
    document.close();
    GetCompass().SetGeomPath(document.fileName());
    // Unlike a missing file, a document also ends the use of the former geometry, and none of its
    // content gets into the scene.
    EXPECT_FALSE(GetCompass().GetDrawCompass().m_pCustomGeometry);
    EXPECT_FALSE(GetRoot().HasChildren());
}

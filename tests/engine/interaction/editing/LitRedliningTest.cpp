/*
 * Draws redlines with simulated mouse and keys in a viewport and checks the actors that result.
 * Tests build a small scene, render it with Look, switch the pen on through SetRedlineMode and
 * drag between scene points that At turns into pixels. What lies under the pen decides whether a
 * stroke belongs to a part, and with that whether it moves with the part and can be cut away with
 * it. Further tests cover how the pen interacts with playback, undo, other queries and selection.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/annotations/redlines/LitRedline.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/passes/sections/LitCuttingPlaneRenderer.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/LitUICommands.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/engine/annotations/TextFixture.h"

#include <QScopeGuard>
#include <QTimer>

namespace {

class LitRedliningTest : public TextFixture {
protected:
    // Takes a point in the plane z = 0, so tests can speak of scene units whatever the camera or
    // the size of the view.
    QPoint At(float x, float y) { return Project({x, y, 0}).toPoint(); }
    LitActorList GetRedlines() {
        LitActorList redlines;
        GetScene().GetActorsByClassName("CLitRedline", redlines);
        return redlines;
    }
    sglVec3f GetStart(const CLitActor& redline) {
        // The returned root is not used; the call is made for what it does on the way and has to
        // stay ahead of reading the world frame.
        GetScene().GetSceneRoot();
        return redline.GetWorldFrame().PointToGlobal(GetPolylineDrawable(redline)->m_vPoints[0]);
    }
    /// One unit upwards until frame 10.
    void Animate(CLitActor& part) {
        const auto keys = LitMake<CLitKeyMap>();
        // Two keys are enough: the part is lifted by 0 at frame 0 and by 1 at frame 10, which
        // makes 0.2 at frame 2.
        for (const int time : {0, 10}) {
            CLitLocation location;
            location.Translate({0, float(time) / 10, 0});
            const auto value = LitMake<CLitPropLocation>(u"Actor.Location");
            value->SetValue(location);
            keys->AddKeyValue(time, value);
        }
        const auto track = LitMake<CLitTrack>(part.MakeLocationModifier());
        track->SetKeyMap(keys);
        m_core->GetKeyframer()->AddTracks({track});
    }
    void GoTo(float time) {
        m_core->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
        m_core->GetKeyframer()->SetTimePos(time, nullptr, true);
        Look();
    }
};

} // namespace

TEST_F(LitRedliningTest, ALineOnAPartFollowsItAlsoAfterReopening) {
    Animate(*AddMesh("Plate", 0, -0.5f));
    GoTo(2);
    GetSelections().SetRedlineMode(true);
    // The stroke begins on the plate, which frame 2 has raised from -0.5 to -0.3, and ends beside
    // it. Its start decides that it belongs to the plate.
    Drag(At(-0.1f, -0.3f), At(0.6f, -0.2f));
    ASSERT_EQ(GetRedlines().size(), 1u);
    EXPECT_EQ(GetRedlines()[0]->GetDisplayName(), "Redlining 1");
    EXPECT_TRUE(GetStart(*GetRedlines()[0]).equals({-0.1f, -0.3f, 0}, 0.01));
    GoTo(10);
    // From frame 2 to 10 the plate rises by 1 - 0.2 = 0.8, which takes the start from -0.3 to 0.5.
    EXPECT_TRUE(GetStart(*GetRedlines()[0]).equals({-0.1f, 0.5f, 0}, 0.01));

    const QTemporaryDir folder;
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, folder.filePath("a.vrk"), {}));
    // A second document read from the file shows that the tie to the part was saved, not just the
    // points as they stood.
    const LitRef<CLitVornic> other = OpenDocument(folder.filePath("a.vrk"));
    other->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    other->GetKeyframer()->SetTimePos(10, nullptr, true);
    other->GetSceneManager()->GetSceneRoot();
    LitActorList saved;
    other->GetSceneManager()->GetActorsByClassName("CLitRedline", saved);
    ASSERT_EQ(saved.size(), 1u);
    EXPECT_EQ(saved[0]->GetDisplayName(), "Redlining 1");
    EXPECT_TRUE(GetStart(*saved[0]).equals({-0.1f, 0.5f, 0}, 0.01));
}

TEST_F(LitRedliningTest, PlaybackPausesUntilThePenIsPutAway) {
    CLitKeyframer::SetLooping(false);
    // Looping is a static setting shared with other tests, so it is put back even when an
    // assertion ends this one early.
    const auto restore = qScopeGuard([] { CLitKeyframer::SetLooping(true); });
    CLitKKeyframer& keyframer = *m_core->GetKeyframer();
    Animate(*AddMesh("Plate", 0, -0.5f));
    Look();
    // Play runs events until playback ends, so the timer fires in the middle of it. Taking up the
    // pen has to end playback before the last key at 10.
    QTimer::singleShot(0, [&] { GetSelections().SetRedlineMode(true); });
    keyframer.Play();
    EXPECT_LT(keyframer.GetTime(), 10);
    EXPECT_FALSE(keyframer.IsAutoPlayArmed());
    // Whoever plays all the same can still draw.
    QTimer::singleShot(0, [&] { Drag(At(0.5f, 0.5f), At(1, 0.5f)); });
    // Without looping this run comes to its end by itself; nothing in it stops playback, as the
    // pen is already out.
    keyframer.Play();
    EXPECT_EQ(GetRedlines().size(), 1u);
    EXPECT_FALSE(keyframer.IsAutoPlayArmed());

    CLitQueryManager& queries = *m_core->GetQueryManager();
    // Another query takes the place of the pen. Autoplay stays off while that query is active and
    // is armed again once it ends, without a call to SetRedlineMode(false).
    queries.PushQuery(LitMake<CLitQuery>());
    EXPECT_FALSE(keyframer.IsAutoPlayArmed());
    queries.EndActiveQuery();
    EXPECT_TRUE(keyframer.IsAutoPlayArmed());
    GetSelections().SetRedlineMode(true);
    EXPECT_FALSE(keyframer.IsAutoPlayArmed());
    GetSelections().SetRedlineMode(false);
    EXPECT_TRUE(keyframer.IsAutoPlayArmed());
}

TEST_F(LitRedliningTest, StrokesAreShownNumberedAndUndoneWhole) {
    AddMesh("Plate", 0, 0);
    Look();
    GetSelections().SetRedlineMode(true);
    // A press and release in one place makes no stroke and must leave no empty step in the
    // history.
    Click(At(0, 0));
    EXPECT_FALSE(GetHistory().CanUndo());

    const QPoint middle = At(0.8f, 0.5f);
    const QRgb background = Look().pixel(middle);
    Press(At(0.5f, 0.5f));
    MoveTo(At(0.7f, 0.5f));
    MoveTo(At(1, 0.5f));
    // The button is still down here, so the stroke has to show while it is being drawn. The pixel
    // at 0.8 lies between the last two pen positions, 0.7 and 1.
    EXPECT_LT(qGreen(Look().pixel(middle)), qGreen(background) - 30);
    Release(At(1, 0.5f));
    ASSERT_EQ(GetRedlines().size(), 1u);
    CLitActor& first = *GetRedlines()[0];
    EXPECT_FALSE(first.FindAnchor(0)->GetOwner());
    // The pen passed 0.5, 0.7 and 1 on one straight line; the point in between is dropped.
    EXPECT_EQ(GetPolylineDrawable(first)->m_vPoints.size(), 2u);

    // The next number follows the highest one in use, not the count of strokes: with one stroke
    // named 7, the new one is 8 and not 2.
    first.SetDisplayName("Redlining 7");
    Drag(At(0.5f, -0.5f), At(1, -0.5f));
    EXPECT_TRUE(m_core->GetObjGlobalServer()->FindByDisplayName("Redlining 8"));
    GetHistory().Undo();
    EXPECT_EQ(GetRedlines().size(), 1u);

    // Both ways give up the stroke under way and nothing more. Undo must not take back the
    // finished stroke, so one remains, and moving on with the button down must not start another.
    const std::function<void()> ends[] = {
        [this] { Type(Qt::Key_Escape); },
        [this] { CLitUICommands(m_viewport.get(), m_core.get()).Undo(); }};
    for (const auto& end : ends) {
        Press(At(0.5f, -0.5f));
        MoveTo(At(1, -0.5f));
        end();
        MoveTo(At(1, 0));
        Release(At(1, -0.5f));
        EXPECT_EQ(GetRedlines().size(), 1u);
        EXPECT_TRUE(GetSelections().IsRedlineMode());
    }
    // With no stroke under way, the same key puts the pen away.
    Type(Qt::Key_Escape);
    EXPECT_FALSE(GetSelections().IsRedlineMode());
}

TEST_F(LitRedliningTest, WithControlAStrokeKeepsToSurfaces) {
    const auto left = AddMesh("Left", -0.5f, 0), right = AddMesh("Right", 0.5f, 0);
    Look();
    GetSelections().SetRedlineMode(true);
    // The pen goes from the left plate across the gap at 0 to the right plate. Control breaks the
    // stroke there, leaving one piece on each plate.
    Press(At(-0.55f, 0), Qt::ControlModifier);
    for (const float x : {-0.45f, 0.0f, 0.45f})
        MoveTo(At(x, 0), Qt::ControlModifier);
    Release(At(0.55f, 0), Qt::ControlModifier);
    std::set<CLitDraw*> owners;
    for (CLitActor* const redline : GetRedlines()) {
        owners.insert(redline->FindAnchor(0)->GetOwner());
        // The pieces run from -0.55 to -0.45 and from 0.45 to 0.55, so each is 0.1 wide. One
        // stroke across the gap would measure 1.1.
        EXPECT_NEAR(redline->GetWorldBound().GetSize().x, 0.1, 0.02);
    }
    EXPECT_EQ(owners, (std::set<CLitDraw*>{left.get(), right.get()}));
}

TEST_F(LitRedliningTest, InASectionAStrokeIsSeenWhereItWasDrawn) {
    AddMesh("Plate", 0.5f, 0.5f);
    const auto plane = test::AddPlane(*m_core, {0.2f, 0, 0}, {1, 0, 0});
    Look();
    GetSelections().SetRedlineMode(true);
    Drag(At(0.5f, 0.5f), At(1, 0.5f));
    ASSERT_EQ(GetRedlines().size(), 1u);
    EXPECT_FALSE(IsHiddenByCuttingPlanes(*GetRedlines()[0], *m_viewport));
    CLitFrame other;
    // The plane stays at x = 0.2 and only its direction turns round. The stroke from 0.5 to 1 was
    // on the side that is kept and is now on the side cut away, together with its plate.
    other.SetFromOriginAndZAxis({0.2f, 0, 0}, {-1, 0, 0});
    plane->SetLocalFrame(other);
    EXPECT_TRUE(IsHiddenByCuttingPlanes(*GetRedlines()[0], *m_viewport));
    // In the air it is about no part that could have been cut away.
    Drag(At(1.5f, 1.5f), At(1.8f, 1.5f));
    // This stroke also lies beyond x = 0.2, on the side now cut away, yet it stays visible because
    // it belongs to no part.
    ASSERT_EQ(GetRedlines().size(), 2u);
    EXPECT_FALSE(IsHiddenByCuttingPlanes(*GetRedlines()[1], *m_viewport));
}

TEST_F(LitRedliningTest, ASelectedStrokeLeavesTheOriginToWhatIsThere) {
    const auto plate = AddMesh("Plate", 0, 0);
    Look();
    GetSelections().SetRedlineMode(true);
    Drag(At(0.5f, 0.8f), At(1, 0.8f));
    // The pen has to be put away first, or the clicks below would go to it and select nothing.
    GetSelections().SetRedlineMode(false);
    ASSERT_EQ(GetRedlines().size(), 1u);
    Click(At(0.7f, 0.8f));
    EXPECT_EQ(GetSelected(), (Objects{GetRedlines()[0]}));
    // The stroke is still selected at this point, and being selected must not make it catch a
    // click at the origin, far from its own line.
    Click(At(0, 0));
    EXPECT_EQ(GetSelected(), (Objects{plate.get()}));
}

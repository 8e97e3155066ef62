/*
 * Tests how anchors tie annotations and handles to parts, and how the handles are drawn and
 * picked. The first tests need no drawing: a Note observes the owner of its anchor and moves to
 * the anchor's world frame when changes are published through the root. The others draw through an
 * OpenGL context and read pixels back, or count hits in selection mode. They share the current
 * CLitDC and static settings of CLitRenderer, so a test that sets a viewport or a scene view there
 * takes it away at its end.
 */
#include "engine/scene/anchors/LitAnchor.h"

#include "engine/document/core/LitVornic.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/anchors/LitObservedGroups.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "tests/support/GlFixture.h"

#include <QWindow>

namespace {

CLitFrame At(float x, float y, float z = 0) {
    CLitFrame frame;
    frame.SetOrigin({x, y, z});
    return frame;
}

LitRef<CLitKAssyGroup> AddPart(CLitAssyGroup& parent) {
    const auto part = LitMake<CLitKAssyGroup>(nullptr);
    parent.AddChild(part.get());
    return part;
}

// The frame is relative to the parent group: a part at x = 1 in an assembly at x = 10 ends up at
// 11 in the world.
void Place(CLitKAssyGroup& group, const CLitFrame& frame) {
    CLitLocation location;
    location.SetFrame(frame, false);
    const auto property = LitMake<CLitPropLocation>(u"Actor.Location");
    property->SetValue(location);
    group.SetLocation(property.get());
}

/// Stands where its anchor 0 is.
struct Note : CLitKAssyGroup {
    Note() : CLitKAssyGroup(nullptr) {}
    // Counts destructions, so that a test can tell whether an anchor still holds a note. The count
    // is static and must be set to 0 by the test that reads it.
    ~Note() override { ++s_nGone; }
    void FollowAnchorOwner(CLitKAssyGroup& owner) override { m_observed.Observe(owner); }
    // Whichever observed group moved, the place is worked out again from the anchor, so the
    // arguments aren't needed.
    void OnLocationChanged(CLitKAssyGroup*, CLitPropLocation*) override { UpdateFromAnchors(); }
    void UpdateFromAnchors() override {
        ++m_nUpdates;
        if (const CLitAnchor* anchor = FindAnchor(0)) SetWorldFrame(anchor->GetWorldFrame());
    }
    void AttachTo(CLitKAssyGroup& part, const CLitFrame& place) {
        const auto anchor = LitMake<CLitAnchor3D>();
        anchor->m_nId = 0;
        anchor->SetOwner(&part);
        // The owner is set first so that the world place is taken relative to it. A part at (1, 0)
        // and a place of (1, 5) leave an offset of (0, 5), which the part then carries along.
        anchor->SetWorldFrame(place);
        // A sensor refuses a second anchor with the same id, so the former one has to go before
        // the new one is added.
        if (CLitAnchor* former = FindAnchor(0)) RemoveAnchor(former);
        AddAnchor(anchor.get());
        // Done last, when the anchors are in their final state: the owners they have now are
        // observed, and a part that no anchor is on any more is let go.
        m_observed.ObserveOwners(*this);
    }

    LitObservedGroups m_observed{*this};
    int m_nUpdates = 0;
    static inline int s_nGone = 0;
};

/// One unit is one pixel.
class LitAnchorDrawing : public GlFixture {
protected:
    void SetUp() override {
        GlFixture::SetUp();
        CLitPreferences::GetInstance().SetGizmosSize(120);
        glViewport(0, 0, kSize, kSize);
        Zoom(1);
    }
    static void Zoom(double factor) {
        glMatrixMode(GL_PROJECTION);
        glLoadIdentity();
        // The view is always centred on (50, 50), so a handle at that point stays in the middle at
        // any zoom.
        const double half = kSize / 2 / factor;
        glOrtho(50 - half, 50 + half, 50 - half, 50 + half, -1000, 1000);
        glMatrixMode(GL_MODELVIEW);
        glLoadIdentity();
    }
    /// Depth records of a pick around the point.
    template <class Function>
    static int Pick(int x, int y, const Function& draw) {
        GLuint buffer[64];
        // OpenGL wants the buffer before it enters selection mode. A name has to be on the stack
        // too, and a hit with one name takes 4 of the 64 entries.
        glSelectBuffer(64, buffer);
        glRenderMode(GL_SELECT);
        glInitNames();
        glPushName(1);
        glMatrixMode(GL_PROJECTION);
        glPushMatrix();
        glLoadIdentity();
        // Narrows the view to two units each way, so just what is drawn within one unit of the
        // point gives a hit.
        glOrtho(x - 1, x + 1, y - 1, y + 1, -1000, 1000);
        glMatrixMode(GL_MODELVIEW);
        draw();
        glMatrixMode(GL_PROJECTION);
        glPopMatrix();
        glMatrixMode(GL_MODELVIEW);
        // Leaving selection mode returns the number of hit records, or a negative number if the
        // buffer overflowed. The projection has been put back by then, so drawing can go on as
        // before.
        return glRenderMode(GL_RENDER);
    }
};

} // namespace

TEST(LitAnchor, annotations_follow_their_parts) {
    const auto root = LitMake<CLitKAssyRoot>(nullptr);
    const auto assembly = AddPart(*root), part = AddPart(*assembly), other = AddPart(*root);
    const auto note = LitMake<Note>();
    root->AddChild(note.get());
    Place(*part, At(1, 0));
    root->PublishChanges();
    note->AttachTo(*part, At(1, 5));
    note->UpdateFromAnchors();

    // It is the parent of the part that moves, not the part itself. The note must follow all the
    // same, to 10 + 1 = 11 in x.
    Place(*assembly, At(10, 0));
    root->PublishChanges();
    EXPECT_EQ(note->GetWorldFrame().GetOrigin(), (sglVec3f{11, 5, 0}));

    const int updates = note->m_nUpdates;
    Place(*other, At(3, 3));
    root->PublishChanges();
    EXPECT_EQ(note->m_nUpdates, updates) << "nothing is anchored there";

    note->AttachTo(*other, At(0, 0));
    // Attaching elsewhere must also end the observing of the former part, or its moves would go on
    // updating the note.
    EXPECT_TRUE(part->GetObservers().empty());
    EXPECT_EQ(other->GetObservers().size(), 1u);
}

TEST(LitAnchor, keeps_its_place_when_its_part_leaves_and_lets_everything_go) {
    Note::s_nGone = 0;
    const auto root = LitMake<CLitKAssyRoot>(nullptr);
    auto part = AddPart(*root);
    part->SetWorldFrame(At(4, 0));
    auto note = LitMake<Note>();
    note->AttachTo(*part, At(4, 2));
    root->RemoveChild(part.get());
    CLitKAssyGroup* const former = part.get();
    part.reset();
    // The root and the test have both let go of the part, yet the anchor still has it as its owner
    // and finds its place from it: the anchor holds the part.
    EXPECT_EQ(note->FindAnchor(0)->GetOwner(), former);
    EXPECT_EQ(note->FindAnchor(0)->GetWorldFrame().GetOrigin(), (sglVec3f{4, 2, 0}));

    // An anchor on the object itself doesn't keep it.
    const auto own = LitMake<CLitAnchor3D>();
    own->m_nId = 7;
    own->SetOwner(note.get());
    note->AddAnchor(own.get());
    note.reset();
    // If the anchor held its own sensor as it holds other owners, the two would keep each other
    // and the count would stay 0. The anchor outlives the note here, so both of its pointers must
    // be cleared.
    EXPECT_EQ(Note::s_nGone, 1);
    EXPECT_EQ(own->GetOwner(), nullptr);
    EXPECT_EQ(own->m_pSensor, nullptr);
}

TEST(LitAnchor, a_sensor_keeps_one_anchor_an_id) {
    const auto sensor = LitMake<CLitKAssyGroup>(nullptr);
    const auto first = LitMake<CLitAnchor3D>(), second = LitMake<CLitAnchor3D>();
    first->m_nId = second->m_nId = 3;
    EXPECT_FALSE(sensor->AddAnchor(nullptr));
    EXPECT_TRUE(sensor->AddAnchor(first.get()));
    EXPECT_FALSE(sensor->AddAnchor(second.get()));
    EXPECT_EQ(sensor->FindAnchor(3), first.get());
    // A refused anchor mustn't be left pointing to a sensor that doesn't have it.
    EXPECT_EQ(second->m_pSensor, nullptr);
    // The id tells which one goes.
    EXPECT_TRUE(sensor->RemoveAnchor(second.get()));
    // The second anchor was never added, but it has id 3, so it is the first one that goes.
    // Removing the first afterwards finds nothing.
    EXPECT_EQ(sensor->GetAnchorCount(), 0u);
    EXPECT_FALSE(sensor->RemoveAnchor(first.get()));
}

TEST_F(LitAnchorDrawing, handles_look_as_their_shape_says) {
    const struct {
        LitAnchorShape shape;
        // Two opposite corners are looked at because the quarters of one shape differ: 192 at the
        // upper right and 128 at the lower left.
        GlPixel upperRight, lowerLeft;
    } cases[] = {
        {LIT_ANCHOR_DISC, {207, 48, 48}, {207, 48, 48}},
        {LIT_ANCHOR_SQUARE, {128, 128, 128}, {128, 128, 128}},
        {LIT_ANCHOR_DIAMOND, {204, 196, 80}, {204, 196, 80}},
        {LIT_ANCHOR_QUARTERED_SQUARE, {192, 192, 192}, {128, 128, 128}},
        {LIT_ANCHOR_PICK_TARGET, {}, {}},
        {LIT_ANCHOR_TRIANGLE, {}, {}},
    };
    const auto anchor = LitMake<CLitAnchor3D>();
    anchor->SetOrigin({50, 50, 0});
    for (const auto& test : cases) {
        SCOPED_TRACE(int(test.shape));
        anchor->m_nShape = test.shape;
        // Off the centre, which the square marks with a point.
        const int reach = test.shape == LIT_ANCHOR_SQUARE ? 2 : 1;
        anchor->Draw(&CLitDC::GetCurrent());
        EXPECT_TRUE(pixel(50 + reach, 50 + reach).near(test.upperRight));
        EXPECT_TRUE(pixel(49 - reach, 49 - reach).near(test.lowerLeft));
        // The picture is emptied before the anchor is hidden, so that any pixel counted below must
        // come from the hidden anchor.
        clear();
        anchor->m_bVisible = false;
        anchor->Draw(&CLitDC::GetCurrent());
        anchor->DrawHighlight(&CLitDC::GetCurrent());
        EXPECT_EQ(drawnPixels(), 0);
        anchor->m_bVisible = true;
    }
}

TEST_F(LitAnchorDrawing, handles_move_with_their_owner_and_keep_their_size) {
    const auto part = LitMake<CLitKAssyGroup>(nullptr);
    const auto anchor = LitMake<CLitAnchor3D>();
    anchor->SetOwner(part.get());
    anchor->m_nShape = LIT_ANCHOR_SQUARE;
    anchor->SetOrigin({10, 0, 0});
    // Scaled and turned: the handle still faces the viewer, 11 pixels wide.
    CLitFrame frame;
    frame.SetMatrix(sglMatrixf::translation({50, 20, 0}) * MatrixFromAxisAngle({0, 0, 1}, M_PI_2) *
                    sglMatrixf{{3, 0, 0, 0, 0, 3, 0, 0, 0, 0, 3, 0, 0, 0, 0, 1}});
    // Scale first, then turn, then shift: (10, 0) becomes (30, 0), then (0, 30), then (50, 50).
    // That is the middle of the picture, where the handle is looked for at both zooms.
    part->SetWorldFrame(frame);
    for (const double zoom : {1.0, 4.0}) {
        clear();
        Zoom(zoom);
        anchor->Draw(&CLitDC::GetCurrent());
        // The area must be about 121 pixels at both zooms. If the handle took on the scale of 3 or
        // the zoom of 4, it would be far outside the tolerance of 30.
        EXPECT_NEAR(drawnPixels(), 11 * 11, 30) << zoom;
        EXPECT_TRUE(pixel(53, 53).near({128, 128, 128}));
    }
}

TEST_F(LitAnchorDrawing, a_pick_target_is_hit_near_its_point_only) {
    const auto view = LitMake<CLitMatRender>();
    // The view is captured while the projection still shows the whole picture, as Pick narrows it
    // to two units before it draws.
    view->Capture();
    CLitRenderer::SetSceneView(view);
    const auto anchor = LitMake<CLitAnchor3D>();
    anchor->m_nShape = LIT_ANCHOR_PICK_TARGET;
    anchor->SetOrigin({50, 50, 0});
    const auto draw = [&] { anchor->Draw(&CLitDC::GetCurrent()); };
    EXPECT_GT(Pick(58, 50, draw), 0);
    // The pick covers x from 64 to 66, out of reach of the target at 50. The one before covered 57
    // to 59 and had to touch it.
    EXPECT_EQ(Pick(65, 50, draw), 0);
    CLitRenderer::SetSceneView(nullptr);
}

TEST_F(LitAnchorDrawing, arrows_of_a_drag_show_where_it_may_go) {
    const auto anchor = LitMake<CLitAnchor3D>();
    CLitFrame frame;
    // Its X axis goes up to the right.
    frame.SetMatrix(sglMatrixf::translation({50, 50, 0}) *
                    MatrixFromAxisAngle({0, 0, 1}, M_PI / 4));
    anchor->SetWorldFrame(frame);
    anchor->m_nHighlightStyle = LIT_ARROWS_ALONG_X;
    anchor->DrawHighlight(&CLitDC::GetCurrent());
    EXPECT_GT(pixel(63, 63).red, 150);
    EXPECT_GT(pixel(36, 36).red, 150);
    // Lies as far from the centre as the two points above, but across the axis, so an arrow there
    // would mean a second direction.
    EXPECT_EQ(pixel(36, 63).red, 0);

    clear();
    anchor->m_nHighlightStyle = LIT_ARROWS_WHITE;
    anchor->DrawHighlight(&CLitDC::GetCurrent());
    // Three: to the left and to both sides on the right.
    EXPECT_GT(pixel(31, 50).red, 150);
    EXPECT_GT(pixel(59, 66).red, 100);
    EXPECT_EQ(pixel(69, 50).red, 0);
}

namespace {

/// Its anchors are given in parts of its rectangle, which covers the right half.
struct Panel : CLitKAssyGroup {
    using CLitKAssyGroup::CLitKAssyGroup;
    bool PlaceAnchor2D(sglVec3f& place, int width, int height) const override {
        // The place comes in as parts of the panel and goes out in pixels through the same
        // argument. In a view of 100 by 100, (0.5, 0.5) becomes 100 * 1.5 / 2 = 75 and 50.
        place = {float(width) * (1 + place.x) / 2, float(height) * place.y, 0};
        return true;
    }
};

} // namespace

TEST_F(LitAnchorDrawing, screen_handles_lie_where_their_owner_puts_them) {
    const auto core = LitMake<CLitVornic>();
    const auto viewport = LitMake<CLitViewport>();
    CLitDC::GetCurrent().SetViewport(viewport.get());

    const auto sensor = LitMake<CLitKAssyGroup>(core.get());
    const auto panel = LitMake<Panel>(core.get());
    const auto anchor = LitMake<CLitAnchor2D>();
    sensor->AddAnchor(anchor.get());
    const auto isDrawnAt = [&](int x, int yFromTop) {
        clear();
        anchor->Draw(&CLitDC::GetCurrent());
        // Screen handles count y from the top and OpenGL from the bottom, so the row is turned
        // over: with kSize at 100, row 30 is read at 69.
        return pixel(x, kSize - 1 - yFromTop).near({255, 255, 255});
    };
    anchor->SetOrigin({20, 30, 0});
    EXPECT_FALSE(isDrawnAt(20, 30)) << "not the current viewport";
    // Setting the viewport on the drawing context isn't enough. It must also be one of the
    // document that the sensor belongs to.
    ASSERT_TRUE(core->GetViewportManager()->AddViewport(viewport.get()));
    EXPECT_TRUE(isDrawnAt(20, 30));
    anchor->SetPercentMode(true);
    anchor->SetOrigin({80, 10, 0});
    EXPECT_TRUE(isDrawnAt(80, 10));
    anchor->SetPercentMode(false);
    anchor->SetOwner(panel.get());
    anchor->SetOrigin({0.5f, 0.5f, 0});
    EXPECT_TRUE(isDrawnAt(75, 50));

    // Grabbed within 8 pixels of the pointer.
    const auto draw = [&] { anchor->Draw(&CLitDC::GetCurrent()); };
    // The handle is at (75, 50), so the pointer is 5 and 3 pixels off here and 15 off in the
    // second pick. The two picks differ in nothing but SetPickPoint, so that is what decides.
    CLitRenderer::SetPickPoint({70, 53});
    EXPECT_GT(Pick(0, 0, draw), 0);
    CLitRenderer::SetPickPoint({60, 50});
    EXPECT_EQ(Pick(0, 0, draw), 0);

    // The drawing context is shared between tests, while the viewport goes away with this one.
    CLitDC::GetCurrent().SetViewport(nullptr);
}

TEST_F(LitAnchorDrawing, handles_grow_with_the_density_of_the_screen) {
    QWindow window;
    // Runs in a process of its own and never returns: its result is the exit code.
    const auto measure = [&] {
        const auto core = LitMake<CLitVornic>();
        const auto viewport = LitMake<CLitViewport>();
        core->GetViewportManager()->AddViewport(viewport.get());
        CLitDC& dc = CLitDC::GetCurrent();
        dc.SetViewport(viewport.get());
        const auto sensor = LitMake<CLitKAssyGroup>(core.get());
        const auto growth = [&](const auto& draw) {
            int areas[2];
            // The first round has no window and draws at normal density, the second takes the
            // density of the window. The bool serves as the index into areas.
            for (const bool dense : {false, true}) {
                viewport->SetRenderWindow(dense ? &window : nullptr);
                // Green is neither black nor white, so dark parts of a handle count as drawn just
                // as light ones do.
                clear(0, 1, 0);
                draw();
                areas[dense] = drawnPixels({0, 255, 0});
            }
            return double(areas[1]) / areas[0];
        };
        const LitRef<CLitAnchor> anchors[] = {LitMake<CLitAnchor3D>(), LitMake<CLitAnchor2D>()};
        for (const LitRef<CLitAnchor>& anchor : anchors) {
            // The comparison is true for the first anchor alone, which gives ids 1 and 0. With
            // equal ids the sensor would refuse the second.
            anchor->m_nId = &anchor == anchors;
            sensor->AddAnchor(anchor.get());
            anchor->SetOrigin({50, 50, 0});
            // Four times the area, but for the soft edges.
            for (const LitAnchorShape shape : {LIT_ANCHOR_DISC, LIT_ANCHOR_SQUARE}) {
                anchor->m_nShape = shape;
                EXPECT_NEAR(growth([&] { anchor->Draw(&dc); }), 3.6, 1) << int(shape);
            }
            anchor->m_nHighlightStyle = LIT_ARROWS_WHITE;
            EXPECT_NEAR(growth([&] { anchor->DrawHighlight(&dc); }), 3.6, 1);
        }
        // The last measurement left the dense window on the viewport, so the reach has grown too:
        // 18 pixels off is a hit here, where 15 was a miss at normal density.
        CLitRenderer::SetPickPoint({68, 50});
        EXPECT_GT(Pick(0, 0, [&] { anchors[1]->Draw(&dc); }), 0);

        const testing::TestResult& result =
            *testing::UnitTest::GetInstance()->current_test_info()->result();
        // Failed checks in this process aren't reported by the parent, which sees only the exit
        // code and the error output. They are therefore written there.
        for (int i = 0; i < result.total_part_count(); ++i)
            std::cerr << result.GetTestPartResult(i);
        // Ends the process at once, without running destructors or exit handlers. The code is 0
        // only if no check has failed, which is what EXPECT_EXIT waits for.
        std::_Exit(HasFailure());
    };
    // Only a program that starts anew can be given another screen.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    // Qt reads the factor when the application starts. It must be in the environment before
    // EXPECT_EXIT starts the program anew, and is taken out afterwards so that nothing started
    // later inherits it.
    qputenv("QT_SCALE_FACTOR", "2");
    EXPECT_EXIT(measure(), testing::ExitedWithCode(0), "");
    qunsetenv("QT_SCALE_FACTOR");
}

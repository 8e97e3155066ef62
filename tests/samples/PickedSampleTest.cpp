/*
 * Compares what the selection manager picks in a rendered viewport with a small software ray
 * tracer in the test. SetUp builds the motor and stores the world triangles of its visible parts
 * in m_parts; LookAtMotor places the camera, Project turns world points into pixels, and TraceRays
 * fills an image with the foremost part of each pixel. ExpectPicksAsTraced draws random points and
 * compares the two answers. The camera has to be set before tracing, since Project reads its
 * current state. The last test compares rectangle selection with the projected corners instead.
 */
#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitCamera.h"
#include "engine/views/navigation/LitNavigator.h"
#include "samples/sample/GearMotor.h"
#include "sgl/geosets/sglGeoMesh.h"
#include "tests/engine/interaction/PointerPreferences.h"
#include "tests/engine/viewport/ViewportFixture.h"

#include <QPolygonF>

#include <cstring>
#include <random>

namespace {

/// The gear motor in a viewport, and its triangles as the test itself projects them.
class PickedSampleTest : public ViewportFixture {
protected:
    struct Part {
        CLitActor* m_pActor;
        /// In the world, three a triangle.
        std::vector<sglVec3f> m_corners;
    };

    // The object server is set before the motor is built, and the corners are read after the scene
    // root was asked for, so that they are taken from finished parts.
    void SetUp() override {
        ViewportFixture::SetUp();
        m_core->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
        BuildGearMotor(*m_core);
        GetScene().GetSceneRoot();
        const LitActorList actors = GetScene().GetActors(LitActorCategory::LIT_GEOMETRY);
        GetManager().AddActorsToVisibilitySets(actors);
        for (CLitActor* const actor : actors)
            if (actor->IsVisible()) m_parts.push_back({actor, ListCorners(*actor)});
        m_window.resize(480, 360);
        Show();
        // The fixture's window counts in logical pixels.
        const QSize size = m_window.size() * m_window.devicePixelRatio();
        // With a device ratio of 2 the window of 480 by 360 makes a viewport of 960 by 720 pixels,
        // the same pixels in which Project and TraceRays count.
        m_viewport->OnSize(size.width(), size.height());
    }

    static std::vector<sglVec3f> ListCorners(const CLitActor& actor) {
        std::vector<sglVec3f> corners;
        for (const auto& drawable : actor.GetDrawables()) {
            const sglGeoMesh mesh(dynamic_cast<const sglGeoSet&>(*drawable), {}, false);
            for (const std::uint32_t index : mesh.indices) {
                float p[3];
                // The position is taken from the first three floats of a vertex; the index times
                // the size of the vertex format gives where that vertex starts.
                std::memcpy(p, &mesh.vertices[index * mesh.format.getSize()], sizeof(p));
                corners.push_back(actor.GetWorldFrame().PointToGlobal({p[0], p[1], p[2]}));
            }
        }
        return corners;
    }

    // Looks at the middle of the motor from one and a half diagonals away, with a horizontal x
    // axis, as the cross product with the world's z axis has no z part. The size is set in
    // parallel projection, and the wanted mode is switched on last, so that both modes start from
    // the same camera.
    void LookAtMotor(bool perspective) {
        const CLitBBox box = GetManager().ComputeSceneBox();
        const sglVec3f back = sglVec3f{1, -2, 1}.normalized();
        CLitFrame frame;
        frame.SetFromXAndZAxes(box.GetCenter() + back * 1.5f * box.GetDiagonal(),
                               sglVec3f{0, 0, 1}.cross(back), back);
        CLitCamera& camera = *m_viewport->GetCamera();
        camera.SetPerspectiveMode(false);
        camera.SetFrame(frame);
        camera.SetTargetPosition(box.GetCenter());
        camera.SetOrthoSize(0.6 * box.GetDiagonal());
        camera.SetPerspectiveMode(perspective);
        m_viewport->RedrawNow();
    }

    /// Pixels, and a depth that is linear in them.
    sglVec3d Project(const sglVec3f& point) const {
        // The camera looks along its negative z axis. With perspective a point is scaled onto the
        // near plane, where the frustum window is measured; y is flipped because pixels count
        // downwards. In both modes a smaller depth is nearer: at distances 10 and 20 it is -0.1
        // and -0.05 with perspective, 10 and 20 without.
        const CLitCamera& camera = *m_viewport->GetCamera();
        const sglVec3f eye = camera.GetFrame().PointToLocal(point);
        const double scale = camera.IsPerspective() ? camera.GetNear() / -eye.z : 1;
        const sglWindow& window = camera.GetFrustum();
        const QSize size = m_viewport->GetSize();
        return {(eye.x * scale - window.left) / (window.right - window.left) * size.width(),
                (window.top - eye.y * scale) / (window.top - window.bottom) * size.height(),
                camera.IsPerspective() ? 1.0 / eye.z : -eye.z};
    }

    /// Stands for faces of two parts that lie on each other, as is seen inside cut solids.
    CLitActor* GetTie() const { return m_tie.get(); }

    /// For each pixel the part whose triangle its ray meets first, of those beyond `keptFromY`.
    std::vector<CLitActor*> TraceRays(float keptFromY) const {
        const QSize size = m_viewport->GetSize();
        std::vector<CLitActor*> seen(std::size_t(size.width() * size.height()));
        std::vector<double> depths(seen.size(), 1e30);
        const bool perspective = m_viewport->GetCamera()->IsPerspective();
        for (const Part& part : m_parts)
            for (std::size_t i = 0; i < part.m_corners.size(); i += 3) {
                const sglVec3f* const world = &part.m_corners[i];
                const sglVec3d a = Project(world[0]), b = Project(world[1]), c = Project(world[2]);
                // Twice the signed area. Its sign cancels out in v and w, so triangles count
                // whichever way they face.
                const double area = (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y);
                const auto [left, right] = std::minmax({a.x, b.x, c.x});
                const auto [top, bottom] = std::minmax({a.y, b.y, c.y});
                for (int y = std::max(int(top), 0); y <= bottom && y < size.height(); ++y)
                    for (int x = std::max(int(left), 0); x <= right && x < size.width(); ++x) {
                        const double v = ((x - a.x) * (c.y - a.y) - (c.x - a.x) * (y - a.y)) / area;
                        const double w = ((b.x - a.x) * (y - a.y) - (x - a.x) * (b.y - a.y)) / area;
                        const double u = 1 - v - w;
                        // Written as a negation so that a triangle seen edge-on, whose zero area
                        // makes the weights infinite or not a number, is skipped too.
                        if (!(u >= 0 && v >= 0 && w >= 0)) continue;
                        const double depth = u * a.z + v * b.z + w * c.z;
                        // Pixel weights are not world weights under perspective. Halfway between
                        // corners at distances 10 and 20 the depth is -0.075, which gives the
                        // weights 2/3 and 1/3: the nearer corner counts for more.
                        const sglVec3d weights = perspective
                                                     ? sglVec3d{u * a.z, v * b.z, w * c.z} / depth
                                                     : sglVec3d{u, v, w};
                        const double worldY = weights.x * world[0].y + weights.y * world[1].y +
                                              weights.z * world[2].y;
                        const auto pixel = std::size_t(y * size.width() + x);
                        // Leaves before the depth is stored, so that a point which is cut away
                        // doesn't hide what lies behind it.
                        if (worldY < keptFromY) continue;
                        // The lead is relative to the depth. In parallel projection, a stored
                        // 100.0005 against a new 100 is a tie, while 100.01 gives 1e-4 and the new
                        // part wins. The first triangle always wins against the initial 1e30.
                        const double lead = (depths[pixel] - depth) / std::abs(depth);
                        if (std::abs(lead) < 1e-5 && seen[pixel] != part.m_pActor)
                            seen[pixel] = GetTie();
                        else if (lead >= 1e-5)
                            seen[pixel] = part.m_pActor;
                        depths[pixel] = std::min(depths[pixel], depth);
                    }
            }
        return seen;
    }

    void ExpectPicksAsTraced(int picks, float keptFromY = -1e30f) {
        CLitKSelectionManager& selections = *m_core->GetSelectionManager();
        const QSize size = m_viewport->GetSize();
        for (const bool perspective : {false, true}) {
            LookAtMotor(perspective);
            const std::vector<CLitActor*> seen = TraceRays(keptFromY);
            const auto at = [&](int x, int y) { return seen[std::size_t(y * size.width() + x)]; };
            // The fixed seed draws the same points in each run.
            std::mt19937 random(1);
            std::set<CLitActor*> found;
            for (int done = 0, tried = 0; done < picks; ++tried) {
                ASSERT_LT(tried, 100 * picks);
                // A margin of 10 pixels leaves room around the point for the pick area and the
                // ring that is read below, as `at` takes coordinates inside the image.
                const QPoint point(10 + int(random() % (size.width() - 20)),
                                   10 + int(random() % (size.height() - 20)));
                CLitActor* const expected = at(point.x(), point.y());
                const QRect area = selections.GetPickArea(point);
                // A point counts if the traced image is uniform around its pick area, since near
                // an edge rounding may decide for either part. Samples stand for the upper left
                // corners of pixels, so an area with the rows 100 to 104 is checked from 99 to
                // 106.
                bool isNearEdge = expected == GetTie();
                for (int y = area.top() - 1; y <= area.bottom() + 2; ++y)
                    for (int x = area.left() - 1; x <= area.right() + 2; ++x)
                        isNearEdge |= at(x, y) != expected;
                if (isNearEdge) continue;
                const auto* const picked =
                    dynamic_cast<CLitActor*>(selections.PickAt(area, false, true));
                EXPECT_EQ(picked, expected)
                    << point.x() << ", " << point.y()
                    << (perspective ? " with perspective: " : ": ")
                    << (picked ? qPrintable(picked->GetDisplayName()) : "nothing") << " for "
                    << (expected ? qPrintable(expected->GetDisplayName()) : "nothing");
                // Points over the background are compared as well but don't count towards the
                // wanted number; the limit on tries keeps the loop finite.
                done += expected != nullptr;
                found.insert(expected);
            }
            EXPECT_GT(found.size(), 6u);
        }
    }

    const PointerPreferences m_preferences;
    // A mere marker: it isn't among m_parts, so no traced triangle can bring it in by itself.
    const LitRef<PlainPart> m_tie = LitMake<PlainPart>(nullptr);
    std::vector<Part> m_parts;
};

} // namespace

TEST_F(PickedSampleTest, a_pick_gives_the_part_that_the_ray_meets_first) {
    ExpectPicksAsTraced(1000);
}

TEST_F(PickedSampleTest, so_it_does_on_a_dense_screen) {
    // Runs in the child process. The exit code carries the result to the parent: 0 if no
    // expectation failed, 1 otherwise.
    const auto pick = [this] {
        EXPECT_EQ(m_viewport->GetPixelRatio(), 2);
        ExpectPicksAsTraced(1000);
        std::_Exit(HasFailure());
    };
    // Only a program that starts anew can be given another screen.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    // Set before EXPECT_EXIT, because the child inherits the environment and runs SetUp again with
    // it. It is removed afterwards so that later children start without it.
    qputenv("QT_SCALE_FACTOR", "2");
    EXPECT_EXIT(pick(), testing::ExitedWithCode(0), "");
    qunsetenv("QT_SCALE_FACTOR");
}

TEST_F(PickedSampleTest, what_a_plane_cuts_away_is_not_picked) {
    const LitRef<CLitCuttingPlane> plane = CLitCuttingPlane::Create(*m_core);
    GetRoot().AddChild(plane.get());
    LitActorList taken;
    GetScene().TakeIn({plane.get()}, taken);
    CLitFrame frame;
    // The plane passes through y = 1 with its normal along the y axis, which matches the limit of
    // 1 given to the tracer below.
    frame.SetFromXAndZAxes({0, 1, 0}, {1, 0, 0}, {0, 1, 0});
    plane->SetLocalFrame(frame);
    GetManager().AddCuttingPlane(plane.get());
    ExpectPicksAsTraced(300, 1);
}

TEST_F(PickedSampleTest, a_band_agrees_with_the_projected_vertices) {
    const CLitKSelectionManager& selections = *m_core->GetSelectionManager();
    LookAtMotor(true);
    std::mt19937 random(1);
    std::size_t enclosedInAll = 0;
    for (int round = 0; round < 8; ++round) {
        // The largest band ends at x = 239 + 219 = 458 and y = 149 + 199 = 348, still inside the
        // window of 480 by 360.
        const QRect band(40 + int(random() % 200), 30 + int(random() % 120),
                         60 + int(random() % 160), 60 + int(random() % 140));
        const LitActorList touched = selections.CollectInRectangle(band);
        const LitActorList enclosed = selections.CollectInsideRectangle(band);
        enclosedInAll += enclosed.size();
        // The two rectangles leave a pixel of doubt on either side of the band's border, where
        // neither answer is demanded.
        const QRectF inner = QRectF(band).adjusted(1, 1, -1, -1);
        const QRectF outer = QRectF(band).adjusted(-1, -1, 1, 1);
        for (const Part& part : m_parts) {
            SCOPED_TRACE(qPrintable(part.m_pActor->GetDisplayName()));
            QPolygonF points;
            for (const sglVec3f& corner : part.m_corners)
                points << QPointF(Project(corner).x, Project(corner).y);
            const QRectF extent = points.boundingRect();
            const bool isTouched = std::ranges::count(touched, part.m_pActor);
            const bool isEnclosed = std::ranges::count(enclosed, part.m_pActor);
            const auto isInside = [&inner](const QPointF& point) { return inner.contains(point); };
            // The demands are one-sided on purpose. A corner inside the band requires a touch, but
            // a triangle can also cross the band without having a corner in it, so the reverse
            // asks merely that the extents meet.
            EXPECT_TRUE(isTouched || std::ranges::none_of(points, isInside));
            EXPECT_TRUE(!isTouched || outer.intersects(extent));
            EXPECT_TRUE(isEnclosed || !inner.contains(extent));
            EXPECT_TRUE(!isEnclosed || outer.contains(extent));
        }
    }
    // Guards against bands that enclose next to nothing, for which the checks above would say
    // little.
    EXPECT_GT(enclosedInAll, 10u);
}

/*
 * Runs hidden line removal on solids that a test puts before a camera. A test adds shapes, may
 * place the camera with LookFrom(), calls Remove() and then reads lines in pixels with GetLines()
 * or GetVisible(). ExpectAgreementWithRays() checks such a result by another way: it lists the
 * edges of each mesh, casts rays from points on them and compares what the rays meet with the
 * visible and hidden lines.
 */
#pragma once

#include "engine/geometry/outline/LitSilhouette.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/vectorize/hiddenlines/LitVectorizeHiddenLineRemoval.h"
#include "engine/viewport/LitIPaper.h"
#include "sgl/geosets/sglGeoMesh.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/engine/viewport/ViewportFixture.h"

#include <QLineF>

#include <cstring>
#include <set>

/// A window of 600 by 400 pixels. From the front a unit is 200 pixels.
class HiddenLinesFixture : public ViewportFixture {
protected:
    using Lines = std::vector<QLineF>;

    void SetUp() override {
        ViewportFixture::SetUp();
        m_window.resize(600, 400);
        Show();
        m_viewport->OnSize(600, 400);
        // Culling would take covered parts out before their hidden lines are found, so it is off
        // while those are asked for.
        GetSettings().m_bOcclusionCulling = false;
        GetSettings().m_bShowHiddenLines = true;
    }

    LitHLRSettings& GetSettings() { return m_remover->m_settings; }

    LitRef<CLitActorMesh> AddShape(const test::Corners& corners, const CLitFrame& place = {}) {
        return test::AddSolid(*m_core, corners, place);
    }
    // The cube reaches from -1 to 1, hence the scale by half the size: from 0 to 0.8 gives a scale
    // of 0.4 around 0.4.
    LitRef<CLitActorMesh> AddBlock(const sglVec3f& low, const sglVec3f& high) {
        return AddShape(test::MakeCubeCorners(),
                        test::MakeScaled((high - low) / 2, (high + low) / 2));
    }

    void LookFrom(const sglVec3f& eye, bool perspective, double size = 2) {
        CLitFrame frame;
        // The eye serves both as origin and as z axis, since the camera looks along -z at the
        // middle of the scene. It must not lie on the y axis, where the cross product vanishes.
        frame.SetFromXAndZAxes(eye, sglVec3f{0, 1, 0}.cross(eye), eye);
        CLitCamera& camera = *m_viewport->GetCamera();
        // The camera is parallel while its frame and size are set, and gets the wanted mode last.
        // The default size of 2 over 400 pixels gives the 200 pixels of a unit.
        camera.SetPerspectiveMode(false);
        camera.SetFrame(frame);
        camera.SetTargetPosition({0, 0, 0});
        camera.SetOrthoSize(size);
        camera.SetPerspectiveMode(perspective);
    }

    // Starts from the actors displayed now, so it has to run again after a change of scene, camera
    // or settings.
    void Remove() {
        m_objects.clear();
        GetManager().CollectDisplayedActors(m_objects);
        m_remover->SetObjects(m_objects);
        ASSERT_TRUE(m_remover->Execute(m_viewport.get()));
    }

    /// Of all actors for null.
    Lines GetLines(const CLitActor* actor, std::initializer_list<HlrLineKind> kinds) const {
        Lines lines;
        for (const HlrLineKind kind : kinds)
            for (const HlrStripSet& set : m_remover->GetResults(kind))
                if (!actor || set.m_pActor == actor)
                    ReadPolylines(*set.m_strips).ForEach([&](std::span<const sglVec3f> p) {
                        for (std::size_t i = 1; i < p.size(); ++i)
                            lines.emplace_back(p[i - 1].x, p[i - 1].y, p[i].x, p[i].y);
                    });
        return lines;
    }
    Lines GetVisible(const CLitActor* actor) const {
        return GetLines(actor, {HLR_EDGES, HLR_SILHOUETTES});
    }

    /// Where OpenGL draws the point.
    QPointF ToPixel(const sglVec3f& point) const {
        const sglVec3f p = m_viewport->GetRenderer().GetFrameMatrices().GetProjected(point, true);
        return {p.x, p.y};
    }

    static double GetLength(const Lines& lines) {
        double length = 0;
        for (const QLineF& line : lines)
            length += line.length();
        return length;
    }
    static double GetDistance(const Lines& lines, const QPointF& point) {
        double least = 1e9;
        for (const QLineF& line : lines) {
            const QPointF way = line.p2() - line.p1();
            // Where the point falls on the line, clamped to its ends below. For a line from (0, 0)
            // to (10, 0) and the point (13, 4) it is 1.3, so the distance is 5, from the end. The
            // small bound keeps a line of no length from dividing by zero.
            const double t = QPointF::dotProduct(point - line.p1(), way) /
                             std::max(QPointF::dotProduct(way, way), 1e-12);
            least = std::min(least, QLineF(point, line.pointAt(std::clamp(t, 0.0, 1.0))).length());
        }
        return least;
    }

    /// Compares the result with rays from points of the edges to the eye. The scene must lie on the
    /// paper.
    void ExpectAgreementWithRays(std::size_t samplesPerActor) {
        GetSettings().m_nRefinement = 100;
        // Runs with and without threads must give the same lines in the same order, as the lists
        // are compared element by element.
        m_remover->m_bWithThreads = false;
        Remove();
        const Lines alone = GetLines(nullptr, {HLR_EDGES, HLR_SILHOUETTES, HLR_HIDDEN});
        m_remover->m_bWithThreads = true;
        Remove();
        EXPECT_TRUE(alone == GetLines(nullptr, {HLR_EDGES, HLR_SILHOUETTES, HLR_HIDDEN}));

        std::erase_if(m_objects, [](CLitActor* actor) { return !actor->IsMesh(); });
        m_solids.clear();
        // Only opaque meshes can hide a point; the others still have their own edges checked.
        for (CLitActor* const actor : m_objects)
            if (CLitMaterial material; actor->GetMaterial(material).m_diffuse.m_nAlpha == 255)
                m_solids.push_back(ReadSolid(*actor));
        int seen = 0, unseen = 0;
        for (CLitActor* const actor : m_objects) {
            SCOPED_TRACE(actor->GetDisplayName().toStdString());
            const Lines visible = GetVisible(actor), hidden = GetLines(actor, {HLR_HIDDEN});
            const std::vector<Edge> edges = ListEdges(*actor);
            double length = 0;
            for (const auto& [a, b] : edges)
                length += QLineF(ToPixel(a), ToPixel(b)).length();
            EXPECT_NEAR(GetLength(visible) + GetLength(hidden), length, 0.005 * length);

            const double threshold = 1e-4 * actor->GetWorldBound().GetDiagonal();
            for (std::size_t i = 0; i < samplesPerActor && !edges.empty(); ++i) {
                // Spreads the samples evenly: 5 samples of 10 edges take 0, 2, 4, 6 and 8. The
                // place on an edge runs from 0.07 to 0.84 and so avoids its ends.
                const auto& [a, b] = edges[i * edges.size() / samplesPerActor];
                const sglVec3f point = a + (b - a) * (0.07f + 0.11f * float(i % 8));
                const double depth = CastRay(sglVec3d(point));
                // Depths around the threshold could go either way and are skipped. For a diagonal
                // of 2 the threshold is 0.0002, and the gap reaches from 0.000004 to 0.0004.
                if (depth > 0.02 * threshold && depth < 2 * threshold) continue;
                ++(depth < threshold ? seen : unseen);
                EXPECT_LT(GetDistance(depth < threshold ? visible : hidden, ToPixel(point)), 0.1)
                    << point << " lies behind a face by " << depth;
            }
        }
        EXPECT_GT(seen, 20);
        EXPECT_GT(unseen, 20);
    }

    LitRef<CLitVectorizeHiddenLineRemoval> m_remover = LitMake<CLitVectorizeHiddenLineRemoval>();
    std::vector<CLitActor*> m_objects;

private:
    using Edge = std::array<sglVec3f, 2>;
    struct Solid {
        CLitBBox m_box;
        std::vector<sglVec3d> m_corners;
    };

    static Solid ReadSolid(CLitActor& actor) {
        Solid solid{actor.GetWorldBound(), {}};
        for (const auto& drawable : actor.GetDrawables()) {
            const sglGeoMesh mesh(dynamic_cast<const sglGeoSet&>(*drawable), {}, false);
            for (const std::uint32_t index : mesh.indices) {
                float p[3];
                std::memcpy(p, &mesh.vertices[index * mesh.format.getSize()], sizeof(p));
                solid.m_corners.emplace_back(
                    actor.GetWorldFrame().PointToGlobal({p[0], p[1], p[2]}));
            }
        }
        return solid;
    }

    /// Outlines and silhouettes in the world, each edge once.
    std::vector<Edge> ListEdges(const CLitActor& actor) const {
        const CLitCamera& camera = *m_viewport->GetCamera();
        const CLitFrame& place = actor.GetWorldFrame();
        std::set<std::array<float, 6>> known;
        std::vector<Edge> edges;
        const auto add = [&](const sglVec3f& a, const sglVec3f& b) {
            // Enters both directions, so an edge of outline and silhouette counts once whichever
            // way it runs. An edge of no length fails the second insertion and drops out.
            if (known.insert({a.x, a.y, a.z, b.x, b.y, b.z}).second &&
                known.insert({b.x, b.y, b.z, a.x, a.y, a.z}).second)
                edges.push_back({a, b});
        };
        for (const auto& drawable : actor.SelectOutline(1))
            ReadPolylines(dynamic_cast<const sglLineStripSet&>(*drawable))
                .ForEach([&](std::span<const sglVec3f> p) {
                    for (std::size_t i = 1; i < p.size(); ++i)
                        add(place.PointToGlobal(p[i - 1]), place.PointToGlobal(p[i]));
                });
        // A perspective camera passes its eye, a parallel one its direction, and the flag tells
        // which. These points are in the world already, unlike those of the outline.
        const CLitSilhouette::Edges silhouette = CLitSilhouette::ExtractFromDrawables(
            actor.GetDrawables(),
            camera.IsPerspective() ? camera.GetFrame().GetOrigin() : -camera.GetFrame().GetZAxis(),
            !camera.IsPerspective(), &place);
        for (const auto& [a, b] : silhouette.m_edges)
            add(silhouette.m_points[a], silhouette.m_points[b]);
        return edges;
    }

    /// How far the point lies behind the planes of triangles that its ray meets, at most.
    double CastRay(const sglVec3d& point) const {
        const CLitCamera& camera = *m_viewport->GetCamera();
        const sglVec3d ray = camera.IsPerspective()
                                 ? sglVec3d(camera.GetFrame().GetOrigin()) - point
                                 : sglVec3d(camera.GetFrame().GetZAxis());
        double deepest = 0;
        for (const Solid& solid : m_solids) {
            const sglVec3d toCenter = sglVec3d(solid.m_box.GetCenter()) - point;
            // Skips a solid when the line of the ray misses the sphere around its box.
            if (toCenter.cross(ray.normalized()).length() > solid.m_box.GetDiagonal() / 2) continue;
            for (std::size_t i = 0; i < solid.m_corners.size(); i += 3) {
                const sglVec3d a = solid.m_corners[i] - point, b = solid.m_corners[i + 1] - point,
                               c = solid.m_corners[i + 2] - point;
                const double u = ray.dot(a.cross(b)), v = ray.dot(b.cross(c));
                // The line of the ray passes through the triangle where all three products have
                // the same sign; merely touching an edge does not count.
                if (u * v <= 0 || u * ray.dot(c.cross(a)) <= 0) continue;
                const sglVec3d normal = (b - a).cross(c - a).normalized();
                // The sign of u tells whether the normal points towards the eye. Turned that way,
                // it measures how far the plane lies before the point; planes behind it give
                // negative values and lose to 0.
                deepest = std::max(deepest, u > 0 ? normal.dot(a) : -normal.dot(a));
            }
        }
        return deepest;
    }

    std::vector<Solid> m_solids;
};

/*
 * Small boxes and triangles are drawn through a real viewport, and the tests judge the pixels that
 * come back from its frame buffers. AddBox and AddPart put a part into the scene, Draw makes a
 * full picture and reads one point of it, and Read looks at whatever picture is already there, so
 * something must have been drawn before it. Later tests deal with frames that are cut short and
 * the hurried way of drawing that follows. The preferences are shared by the whole process, which
 * is why the fixture keeps a copy and puts it back.
 */
#include "engine/render/renderer/LitRenderer.h"

#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/document/managers/LitKProcessManager.h"
#include "engine/geometry/math/LitFrameTex.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/renderer/LitFrameBudget.h"
#include "engine/render/renderer/LitIRenderPasses.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "sgl/base/LitUserData.h"
#include "sgl/draw/sglCullDrawablePool.h"
#include "tests/engine/scene/SlowMesh.h"
#include "tests/engine/viewport/ViewportFixture.h"

#include <QProcess>
#include <QScopedValueRollback>
#include <QTimer>

#include <chrono>
#include <functional>
#include <mutex>
#include <set>
#include <thread>

#include <GL/gl.h>

namespace {

/// The scene of the viewport as the renderer draws it, before anything lies over it, with the
/// settings that the player starts with.
class LitRendererTest : public ViewportFixture {
protected:
    // The member initialiser of m_formerPreferences has run before this body, so the copy holds
    // the values from before the player's defaults.
    LitRendererTest() { CLitPreferences::GetInstance().SetPlayerDefaults(); }
    ~LitRendererTest() override { CLitPreferences::GetInstance().CopyFrom(*m_formerPreferences); }

    void SetUp() override {
        ViewportFixture::SetUp();
        CLitRenderer::Background& background = GetRenderer().m_background;
        // One plain colour, because IsBackground compares exactly and several tests take the
        // amount of blue as the measure of how much shines through.
        background.m_bGradient = false;
        background.m_color = CLitColor(0, 0, 255);
        Show();
    }

    CLitRenderer& GetRenderer() { return m_viewport->GetRenderer(); }

    /// Of a colour, closed, with its front at z = 0; a unit is 50 pixels.
    LitRef<CLitActorMesh> AddBox(float left, float bottom, float right, float top,
                                 const CLitColor& color = CLitColor(200, 0, 0), float front = 0,
                                 float depth = 0.2f) {
        // The box reaches back from its front: with the default depth of 0.2 and front at 0, it
        // spans z = -0.2 to 0.
        const sglVec3f low{left, bottom, front - depth}, high{right, top, front};
        std::vector<sglVec3f> points, normals;
        // Three axes with two sides each give six faces of two triangles, so 36 points in all.
        // Corners aren't shared, as each face needs its own normal.
        for (int axis = 0; axis < 3; ++axis)
            for (const bool far : {false, true}) {
                // The coordinate along the axis is fixed by the side, and u and v run along the
                // next two axes in turn: y and z for axis 0, z and x for axis 1, x and y for axis
                // 2.
                const auto corner = [&](bool u, bool v) {
                    const bool upper[] = {axis == 0   ? far
                                          : axis == 1 ? v
                                                      : u,
                                          axis == 1   ? far
                                          : axis == 2 ? v
                                                      : u,
                                          axis == 2   ? far
                                          : axis == 0 ? v
                                                      : u};
                    return sglVec3f{upper[0] ? high.x : low.x, upper[1] ? high.y : low.y,
                                    upper[2] ? high.z : low.z};
                };
                const sglVec3f a = corner(false, false), b = corner(true, false),
                               c = corner(true, true), d = corner(false, true);
                sglVec3f normal{};
                (axis == 0 ? normal.x : axis == 1 ? normal.y : normal.z) = far ? 1.0f : -1.0f;
                // The cross product tells which way a, b, c wind. For axis 2 it points to +z,
                // which fits the upper side, while the lower side takes a, c, b instead. So each
                // face winds counterclockwise seen from outside, which back culling depends on.
                const bool ordered = (b - a).cross(c - a).dot(normal) > 0;
                for (const sglVec3f& point :
                     ordered ? std::array{a, b, c, a, c, d} : std::array{a, c, b, a, d, c}) {
                    points.push_back(point);
                    normals.push_back(normal);
                }
            }
        const auto faces = sglMake<sglTriangleSet>();
        // The count is in triangles, not points: 36 / 3 = 12 for a box.
        faces->setNumPrimitives(unsigned(points.size() / 3));
        faces->setVertices(MakeArray(points));
        faces->setNormals(SGL_PER_VERTEX, MakeArray(normals));
        const auto material = sglMake<sglMaterial>();
        material->setDiffuse(color.m_nRed / 255.0f, color.m_nGreen / 255.0f, color.m_nBlue / 255.0f,
                             GL_FRONT_AND_BACK);
        faces->setStatelets(0, {material});
        return AddPart(faces);
    }
    // The type can be chosen so that a test may put in a mesh of its own, such as SlowMesh, and
    // still have it entered in the node tree, the scene's actors and the visibility set.
    template <class Part = CLitActorMesh>
    LitRef<Part> AddPart(const sglRef<sglTriangleSet>& faces) {
        const auto part = LitMake<Part>(m_core.get());
        part->SetGeode(MakeGeode({faces}).get());
        GetRoot().AddChild(part.get());
        GetScene().AddActor(part.get());
        GetManager().AddActorToVisibilitySet(part.get());
        return part;
    }

    /// What stands at a point of the scene, with the present state of the renderer.
    QColor Draw(float x, float y) {
        // Changes to parts or modes made since the last picture show up here, and later calls of
        // Read look at this same picture.
        m_viewport->RedrawNow(LIT_REDRAW_FULL);
        return Read(x, y);
    }
    QColor Read(float x, float y, LitFrameBufferSlot buffer = LIT_BUFFER_SCENE) {
        const LitCurrentRC current(m_viewport->GetRenderContext());
        // If the read fails, the test is marked as failed and the colour stays black, which is
        // neither red, green nor background to the checks below.
        std::array<std::uint8_t, 4> pixel{};
        // Pixel rows count downwards, so y is subtracted: the point (0.3, 0.1) is 15 pixels right
        // of the middle and 5 above it.
        EXPECT_TRUE(m_viewport->GetRenderContext()->GetFrameBuffer(buffer)->ReadPixelRGBA(
            int(WIDTH / 2 + x * 50), int(HEIGHT / 2 - y * 50), pixel));
        return {pixel[0], pixel[1], pixel[2]};
    }
    // Blue is left out of the test, so red that is mixed with the blue background still counts as
    // long as it is above 60.
    static bool IsRed(const QColor& color) {
        return color.red() > 60 && color.red() > 2 * color.green();
    }
    static bool IsGreen(const QColor& color) {
        return color.green() > 60 && color.green() > 2 * color.red();
    }
    // Exact on purpose: a pixel with the slightest blend of a part in it is not background.
    static bool IsBackground(const QColor& color) { return color == QColor(0, 0, 255); }

private:
    // A clone, since the tests change the one shared instance in place.
    const LitRef<CLitPreferences> m_formerPreferences = LitClone(CLitPreferences::GetInstance());
};

/// A level ground that mirrors, and draws nothing.
struct Mirror : CLitIEnvironment {
    CLitActorGround* GetGround() const override { return nullptr; }
    CLitObject* GetGroundObject() const override { return nullptr; }
    bool IsGroundVisible() const override { return true; }
    CLitFrame GetGroundFrame() const override {
        CLitFrame frame;
        // The plane lies at y = -0.2 and faces up, so a point at height y has its image at -0.4 -
        // y.
        frame.SetFromOriginAndZAxis({0, -0.2f, 0}, {0, 1, 0});
        return frame;
    }
    bool FitGround(float, const sglVec3f&) override { return false; }
    // Counts the calls and leaves the picture alone, so what a test reads below the ground comes
    // from the renderer itself.
    void DrawGround() override { ++m_nDrawn; }
    bool IsGroundGridOn() const override { return true; }
    void SetGroundGrid(bool) override {}
    bool AreGroundShadowsOn() const override { return false; }
    void SetGroundShadows(bool) override {}
    std::uint32_t GetGroundShadowPasses() const override { return 1; }
    void SetGroundShadowPasses(std::uint32_t) override {}
    bool IsGroundReflectOn() const override { return true; }
    void SetGroundReflect(bool) override {}
    float GetGroundReflectOpacity() const override { return 1; }
    void SetGroundReflectOpacity(float) override {}
    bool IsGroundReflectBlurOn() const override { return false; }
    QString GetGroundTexture() const override { return {}; }
    void SetGroundTexture(const QString&) override {}
    float GetGroundAlpha() const override { return 1; }
    void SetGroundAlpha(float) override {}

    int m_nDrawn = 0;
};

/// Notes what it is asked for.
struct Overlays : LitIOverlays {
    // Layer 0 is noted as the front one, any other number as the back one.
    void DrawWidgetLayer(int layer) override { m_steps << (layer ? "back" : "front"); }
    void DrawStatsOverlay() override { m_steps << "overlay"; }
    QString GetMessage() const override { return {}; }
    void DrawSelectionHighlight(const std::vector<CLitObject*>&, bool) override {}
    void DrawSelectedObjects(const std::vector<CLitObject*>&, bool) override {}
    void DrawObjectHighlight(CLitObject*) override {}
    void DrawGlow(const LitHighlight&) override {}
    void DrawTextAnnotations() override {}
    void DrawPickingBuffer() override {}
    void DrawInterferences(sglView&, const std::vector<CLitActor*>&) override {}

    QStringList m_steps;
};

} // namespace

TEST_F(LitRendererTest, BackCullingLeavesOutTheFarWallOfSeeThroughParts) {
    AddBox(-0.5f, -0.5f, 0.5f, 0.5f)->UpdateRenderStates(CLitMaterial(CLitColor(200, 0, 0, 128)));
    // One more wall covers as much again of the blue behind.
    GetRenderer().SetBackCulling(false);
    // With alpha 128 a wall lets 127 / 255 of the blue through. Near and far wall together leave
    // 255 × 0.498 × 0.498, about 63; with the far wall culled, 127 remain.
    EXPECT_NEAR(Draw(0, 0).blue(), 64, 8);
    GetRenderer().SetBackCulling(true);
    EXPECT_NEAR(Draw(0, 0).blue(), 127, 8);
}

TEST_F(LitRendererTest, ANearlySolidPartCoversWhatLiesInIt) {
    // The colour is passed again because the new material replaces the whole of the old one. Alpha
    // 230 covers about 90 percent.
    const auto makeSeeThrough = [](const LitRef<CLitActorMesh>& part, const CLitColor& color) {
        part->UpdateRenderStates(
            CLitMaterial(CLitColor(color.m_nRed, color.m_nGreen, color.m_nBlue, 230)));
    };
    // The outer box spans z = -0.2 to 0 with its middle at -0.1; the inner one spans -0.15 to -0.1
    // with its middle at -0.125, and lies inside the outer in x and y as well.
    makeSeeThrough(AddBox(-0.8f, -0.8f, 3.0f, 0.8f), {200, 0, 0});
    // Its middle is farther from the viewer.
    makeSeeThrough(AddBox(-0.6f, -0.2f, 0.6f, 0.2f, CLitColor(0, 200, 0), -0.1f, 0.05f),
                   {0, 200, 0});
    for (const bool perPixel : {false, true}) {
        GetRenderer().m_effects.m_bPerPixelLighting = perPixel;
        for (const std::int32_t mode : {LIT_RENDER_SMOOTH, LIT_RENDER_TECHNICAL}) {
            GetRenderer().ApplyRenderMode(mode);
            // Both points are on the outer box, but y = 0.5 is above the inner one, which ends at
            // 0.2. The difference in green is therefore what the inner box adds.
            const QColor seen = Draw(0.1f, 0.1f), beside = Read(0.1f, 0.5f);
            EXPECT_TRUE(IsRed(seen)) << perPixel << ", " << mode;
            EXPECT_GT(seen.green(), beside.green() + 5) << "the inner one shines through";
        }
    }
}

TEST_F(LitRendererTest, APartWithColouredVerticesFadesLikeOthers) {
    const auto faces = MakeLitTriangle();
    // With this setting GL takes the diffuse colour, alpha included, from the vertices instead of
    // the material, so fading the material alone would not show.
    FindMaterial(*faces)->setColorMaterial(GL_FRONT_AND_BACK, GL_DIFFUSE);
    faces->setColors(SGL_PER_VERTEX, MakeArray(std::vector<sglVec4f>(3, {0, 1, 0, 1})));
    const auto part = AddPart(faces);
    const auto alpha = LitMake<CLitPropUChar>(u"Actor.Alpha");
    // Ends with 255 again to show that a part which was faded out entirely comes back solid.
    for (const int opacity : {255, 128, 0, 255}) {
        alpha->SetValue(std::uint8_t(opacity));
        part->FindModifier(alpha->GetID(), true)->Apply(alpha.get());
        // What the part doesn't cover is blue: an opacity of 128 leaves about 127.
        EXPECT_NEAR(Draw(0.3f, 0.3f).blue(), 255 - opacity, 20) << "the background behind it";
    }
}

TEST_F(LitRendererTest, WhatIsPlacedOnASeeThroughPartLandsOnItsNearSide) {
    const auto box = AddBox(-0.5f, -0.5f, 0.5f, 0.5f);
    box->UpdateRenderStates(CLitMaterial(CLitColor(200, 0, 0, 128)));
    GetRenderer().SetBackCulling(true);
    // A side of -1 mirrors the box in x and so reverses the winding of its triangles. If culling
    // didn't follow, the near wall would be left out and the point found would be on the far one,
    // at z = -0.2.
    for (const float side : {1.0f, -1.0f}) {
        CLitFrame frame;
        sglMatrixf matrix;
        matrix.setColumn(0, {side, 0, 0});
        frame.SetMatrix(matrix);
        box->SetWorldFrame(frame);
        // The new frame is published before drawing, and the point is read from the picture that
        // follows.
        GetRoot().PublishChanges();
        Draw(0, 0);
        sglVec3f point;
        ASSERT_TRUE(m_viewport->ReadPointAtPixel({WIDTH / 2, HEIGHT / 2}, point));
        EXPECT_NEAR(point.z, 0, 0.01) << side;
    }
}

TEST_F(LitRendererTest, OverlaysThatPlugInAreDrawnAroundTheScene) {
    // The maker is shared by all renderers, so the former one has to return even if the test ends
    // early.
    const QScopedValueRollback<LitIOverlays::Maker> maker(
        LitIOverlays::s_pMake, [](CLitRenderer&) -> std::unique_ptr<LitIOverlays> {
            return std::make_unique<Overlays>();
        });
    // Set again after the maker is swapped, as the cast below relies on the overlays being of the
    // type made here.
    GetRenderer().SetViewport(m_viewport.get());
    AddBox(-0.5f, -0.5f, 0.5f, 0.5f);
    Draw(0, 0);
    // The front layer is not among the steps of this redraw; the order of the two others matters.
    EXPECT_EQ((QStringList{"back", "overlay"}),
              static_cast<Overlays*>(GetRenderer().GetOverlays())->m_steps);
}

TEST_F(LitRendererTest, FinePicturesKeepTheirBackgroundTransparent) {
    AddBox(-0.5f, -0.5f, 0.5f, 0.5f);
    m_viewport->RedrawNow(LIT_REDRAW_HIGH_QUALITY);
    CLitGLFrameBuffer& picture = *m_viewport->GetRenderContext()->GetFrameBuffer(LIT_BUFFER_SCENE);
    std::array<std::uint8_t, 4> corner{}, middle{};
    ASSERT_TRUE(picture.ReadPixelRGBA(1, 1, corner));
    ASSERT_TRUE(picture.ReadPixelRGBA(WIDTH / 2, HEIGHT / 2, middle));
    // The background colour is solid blue, yet in the fine picture a pixel without any part has
    // alpha 0, while one on the box is fully opaque.
    EXPECT_EQ(0, corner[3]);
    EXPECT_EQ(255, middle[3]);
}

TEST_F(LitRendererTest, TheGroundMirrorsWhatStandsOnIt) {
    AddBox(-0.5f, -0.2f, 0.5f, 0.3f);
    const auto mirror = LitMake<Mirror>();
    GetScene().SetEnvironment(mirror);
    EXPECT_TRUE(IsRed(Draw(0.2f, 0.1f)));
    EXPECT_EQ(1, mirror->m_nDrawn);
    // The box stands from y = -0.2 to 0.3, so its image hangs from -0.2 down to -0.7. The point at
    // -0.5 is the image of 0.1; 0.1 itself is above the ground and -0.8 below the image, so both
    // are empty.
    EXPECT_TRUE(IsRed(Read(0.2f, -0.5f, LIT_BUFFER_REFLECTION)));
    EXPECT_TRUE(IsBackground(Read(0.2f, 0.1f, LIT_BUFFER_REFLECTION)));
    EXPECT_TRUE(IsBackground(Read(0.2f, -0.8f, LIT_BUFFER_REFLECTION)));
    // The picture itself is drawn as without a mirror.
    EXPECT_TRUE(IsBackground(Read(0.2f, -0.5f)));
}

TEST_F(LitRendererTest, TheMirrorShowsOutsidesInTheCustomModeToo) {
    AddBox(-0.5f, -0.2f, 0.5f, 0.3f);
    GetScene().SetEnvironment(LitMake<Mirror>());
    GetRenderer().SetBackCulling(true);
    Draw(0, 0);
    // Mirroring reverses the winding of triangles, so culling has to be turned round for this
    // buffer, or the inner walls would show. The colour from the starting mode is the exact
    // measure for the custom mode.
    const QColor outside = Read(0.2f, -0.5f, LIT_BUFFER_REFLECTION);
    EXPECT_TRUE(IsRed(outside));
    GetRenderer().ApplyRenderMode(LIT_RENDER_CUSTOM);
    Draw(0, 0);
    EXPECT_EQ(outside, Read(0.2f, -0.5f, LIT_BUFFER_REFLECTION));
}

TEST_F(LitRendererTest, EachModeDrawsSurfacesAndLinesInItsWay) {
    const auto box = AddBox(-0.8f, -0.6f, 0.8f, 0.6f);
    // PALE is a surface that is drawn but not in the red of the part: the checks below find it
    // neither background nor red.
    enum Look { RED, NOTHING, PALE };
    struct Case {
        std::int32_t mode;
        Look inside;
        bool blackEdge;
    };
    // All modes run on one box without a reset, and the smooth mode comes again at the end, so
    // that what a mode leaves behind would show in the next.
    for (const Case& c :
         {Case{LIT_RENDER_SMOOTH, RED, false}, Case{LIT_RENDER_SMOOTH_OUTLINE, RED, false},
          Case{LIT_RENDER_TECHNICAL, RED, true}, Case{LIT_RENDER_FLAT_TECHNICAL, RED, true},
          Case{LIT_RENDER_SILHOUETTE, NOTHING, true}, Case{LIT_RENDER_FLAT, RED, false},
          Case{LIT_RENDER_WIREFRAME, NOTHING, false}, Case{LIT_RENDER_POINTS, NOTHING, false},
          Case{LIT_RENDER_ILLUSTRATION, PALE, true},
          Case{LIT_RENDER_COLOR_ILLUSTRATION, PALE, true},
          Case{LIT_RENDER_PLAIN_ILLUSTRATION, PALE, false}, Case{LIT_RENDER_CUSTOM, RED, false},
          Case{LIT_RENDER_SMOOTH, RED, false}}) {
        SCOPED_TRACE(c.mode);
        GetRenderer().ApplyRenderMode(c.mode);
        const QColor inside = Draw(0.3f, 0.1f);
        EXPECT_EQ(c.inside == NOTHING, IsBackground(inside)) << inside.name().toStdString();
        EXPECT_EQ(c.inside == RED, IsRed(inside)) << inside.name().toStdString();
        bool black = false;
        // The upper edge is at y = 0.6. Steps of 0.02 are one pixel each, so this walks across ten
        // rows or so around it. A colour's value is its largest component, so red and blue pixels
        // don't pass for black.
        for (float y = 0.5f; y < 0.7f; y += 0.02f)
            black = black || Read(0.3f, y).value() < 30;
        EXPECT_EQ(c.blackEdge, black);
        EXPECT_TRUE(IsBackground(Read(0.3f, 0.8f)));
        EXPECT_EQ(c.mode, GetManager().GetRenderMode());
    }
}

// Passes for lines leave out what is covered, in documents where that is much.
TEST_F(LitRendererTest, ManyPartsBehindAWallChangeNothingUntilItGoes) {
    // The wall ends at x = 0.6 and the green box behind it at 0.9, so from the start there is a
    // part that is covered in some places and seen in others.
    const LitRef<CLitActorMesh> wall = AddBox(-0.8f, -0.6f, 0.6f, 0.6f);
    AddBox(0.2f, -0.4f, 0.9f, 0.4f, CLitColor(0, 200, 0), -0.5f);
    const auto drawModes = [&] {
        std::vector<std::vector<std::uint8_t>> pictures;
        for (const auto& [mode, redraw] : {std::pair{LIT_RENDER_SMOOTH_OUTLINE, LIT_REDRAW_FULL},
                                           {LIT_RENDER_TECHNICAL, LIT_REDRAW_FULL},
                                           {LIT_RENDER_ILLUSTRATION, LIT_REDRAW_FULL},
                                           {LIT_RENDER_SILHOUETTE, LIT_REDRAW_FULL},
                                           {LIT_RENDER_SMOOTH, LIT_REDRAW_HIGH_QUALITY},
                                           {LIT_RENDER_TECHNICAL, LIT_REDRAW_HIGH_QUALITY}}) {
            GetRenderer().ApplyRenderMode(mode);
            m_viewport->RedrawNow(redraw);
            const LitCurrentRC current(m_viewport->GetRenderContext());
            // Whole pictures are kept, so a single wrong line pixel anywhere makes the comparison
            // fail.
            pictures.push_back(m_viewport->GetRenderContext()
                                   ->GetFrameBuffer(LIT_BUFFER_SCENE)
                                   ->ReadPixels(LIT_ATTACH_COLOR, 4));
        }
        return pictures;
    };
    const auto alone = drawModes();
    // Thirty columns and twenty rows of tiny boxes, from -0.6 to -0.005 in x and -0.3 to 0.095 in
    // y. That is well inside the wall's outline, and at z = -0.5 they are all behind it, so no
    // picture may change.
    for (int part = 0; part < 600; ++part) {
        const float x = -0.6f + float(part % 30) * 0.02f, y = -0.3f + float(part / 30) * 0.02f;
        AddBox(x, y, x + 0.015f, y + 0.015f, CLitColor(0, 200, 0), -0.5f);
    }
    EXPECT_EQ(alone, drawModes());
    GetManager().SetActorVisibilityMode(wall.get(), LIT_MODE_HIDDEN);
    GetRenderer().ApplyRenderMode(LIT_RENDER_SMOOTH);
    // The picture before it still has the wall.
    m_viewport->RedrawNow(LIT_REDRAW_HIGH_QUALITY);
    // The point lies in the first tiny box, which reaches from (-0.6, -0.3) to (-0.585, -0.285).
    // It would be missing if what the wall covered in the last picture were still taken as
    // covered. The fine picture is tried first, then a full one.
    EXPECT_TRUE(IsGreen(Read(-0.59f, -0.29f)));
    EXPECT_TRUE(IsGreen(Draw(-0.59f, -0.29f)));
}

TEST_F(LitRendererTest, OnlyTheFlatModeShowsFacets) {
    const auto face = sglMake<sglTriangleSet>();
    face->setNumPrimitives(1);
    face->setVertices(MakeArray(std::vector<sglVec3f>{{-1, -1, 0}, {1, -1, 0}, {0, 1, 0}}));
    // The triangle is flat, but the normal of its right corner leans to the side, so smooth
    // shading differs from left to right where flat shading can't.
    face->setNormals(SGL_PER_VERTEX,
                     MakeArray(std::vector<sglVec3f>{{0, 0, 1}, {0.8f, 0, 0.6f}, {0, 0, 1}}));
    face->setStatelets(0, {sglMake<sglMaterial>()});
    AddPart(face);
    // Compares two points at the same height, left and right of the middle. The left one must be
    // on the triangle, or two background pixels would pass as a flat face.
    const auto isRound = [&](std::int32_t mode) {
        GetRenderer().ApplyRenderMode(mode);
        const QColor left = Draw(-0.5f, -0.7f);
        EXPECT_FALSE(IsBackground(left));
        return left != Read(0.5f, -0.7f);
    };
    for (const std::int32_t mode :
         {LIT_RENDER_SMOOTH, LIT_RENDER_TECHNICAL, LIT_RENDER_ILLUSTRATION, LIT_RENDER_CUSTOM}) {
        // The flat mode is applied before each of the others, so every one of them has to undo it.
        EXPECT_FALSE(isRound(LIT_RENDER_FLAT));
        EXPECT_TRUE(isRound(mode)) << mode;
    }
}

TEST_F(LitRendererTest, LinesAndPointsAreDrawnWhereTheGeometryIs) {
    AddBox(-0.8f, -0.6f, 0.8f, 0.6f);
    // Lines and points are thin and may fall on a neighbouring pixel, so about two pixels to each
    // side are searched.
    const auto isDrawnNear = [&](float x, float y) {
        for (float dx = -0.04f; dx < 0.05f; dx += 0.02f)
            for (float dy = -0.04f; dy < 0.05f; dy += 0.02f)
                if (!IsBackground(Read(x + dx, y + dy))) return true;
        return false;
    };
    GetRenderer().ApplyRenderMode(LIT_RENDER_WIREFRAME);
    Draw(0, 0);
    // This spot is on the upper edge but far from any corner: lines pass through it, points don't.
    // The corner at (0.8, 0.6) is where a point must be.
    EXPECT_TRUE(isDrawnNear(0.3f, 0.6f));
    GetRenderer().ApplyRenderMode(LIT_RENDER_POINTS);
    Draw(0, 0);
    EXPECT_FALSE(isDrawnNear(0.3f, 0.6f));
    EXPECT_TRUE(isDrawnNear(0.8f, 0.6f));
}

TEST_F(LitRendererTest, IllustrationsGiveTheColoursBack) {
    const auto box = AddBox(-0.8f, -0.6f, 0.8f, 0.6f);
    CLitMaterial before, after;
    box->GetMaterial(before);
    // From one illustration to the next the own colour is kept, not the paint.
    for (const int mode : {LIT_RENDER_ILLUSTRATION, LIT_RENDER_COLOR_ILLUSTRATION})
        GetRenderer().ApplyRenderMode(mode);
    box->GetMaterial(after);
    // The box is (200, 0, 0), so this much green proves that the material was repainted. Without
    // that, the last check would hold even if the modes never touched it.
    EXPECT_GT(after.m_diffuse.m_nGreen, 150);
    GetRenderer().ApplyRenderMode(LIT_RENDER_SMOOTH);
    EXPECT_EQ(before.m_diffuse, box->GetMaterial(after).m_diffuse);
}

TEST_F(LitRendererTest, TheMirrorShowsWhatShinesThrough) {
    const auto front = AddBox(-0.5f, -0.2f, 0.5f, 0.3f);
    const auto behind = AddBox(-0.5f, -0.2f, 0.5f, 0.3f, CLitColor(0, 200, 0), -1);
    GetScene().SetEnvironment(LitMake<Mirror>());
    GetRenderer().ApplyRenderMode(LIT_RENDER_CUSTOM);
    // The green box lies a whole unit farther back at the same place, so it can be seen there just
    // because of its higher priority and the rendering of the front one.
    behind->SetPriority(2);
    front->ApplyRendering(LIT_RENDERING_TECHNICAL);
    const QColor seen = Draw(0.2f, 0.1f);
    EXPECT_GT(seen.red(), 40);
    EXPECT_GT(seen.green(), 40);
    // The image of the point above: -0.4 - 0.1 = -0.5. Both colours must be mixed here as in the
    // picture itself.
    const QColor mirrored = Read(0.2f, -0.5f, LIT_BUFFER_REFLECTION);
    EXPECT_GT(mirrored.red(), 40);
    EXPECT_GT(mirrored.green(), 40);
}

TEST_F(LitRendererTest, EdgesAreFoundWhileOutlinesAreMade) {
    const auto part = AddPart<SlowMesh>(MakeTriangle());
    GetScene().UpdateScene();
    // Held to the end of the test, so that the thread that makes outlines is still at work when
    // the features are asked for. That call must therefore not wait for the thread.
    const std::unique_lock gate(SlowMesh::s_gate);
    GetRenderer().ApplyRenderMode(LIT_RENDER_SMOOTH_OUTLINE);
    ASSERT_TRUE(GetScene().GetOutlineThread());
    std::vector<LitRef<CLitObject>> edges;
    part->GetRecognizedFeatures(edges);
    EXPECT_FALSE(edges.empty());
}

TEST_F(LitRendererTest, OutlinesGoOnBeingMadeAfterAnEditOfSharedGeometry) {
    const auto box = AddBox(-0.8f, -0.6f, 0.8f, 0.6f);
    sglMaterial::TextureLayer& layer = FindMaterial(*box->GetDrawables().front())->textureLayers[0];
    layer.name = "wood.jpg";
    layer.mapping = 2;
    const auto shared = sglMake<CLitUserData>();
    shared->m_strIdent = "box";
    box->GetGeode()->setUserData(shared);
    // The two slow meshes keep the thread busy behind the gate, so the edit of the box falls into
    // the time when outlines are being made.
    const std::vector<LitRef<CLitActorMesh>> parts{box, AddPart<SlowMesh>(MakeTriangle()),
                                                   AddPart<SlowMesh>(MakeTriangle(1))};
    GetScene().UpdateScene();
    std::unique_lock gate(SlowMesh::s_gate);
    GetRenderer().ApplyRenderMode(LIT_RENDER_SMOOTH_OUTLINE);
    ASSERT_TRUE(GetScene().GetOutlineThread());

    const auto projection = LitMake<CLitPropEnum>(u"Texture.Projection.Mode");
    projection->SetValue(LIT_PROJECTION_PLANAR);
    box->SetTextureProjectionMode(projection.get());
    // A frame is drawn between the edit and the opening of the gate, while the thread has not
    // finished.
    m_viewport->RedrawNow(LIT_REDRAW_FULL);
    gate.unlock();
    EXPECT_TRUE(waitFor([&] { return !GetScene().GetOutlineThread(); }));
    // The edited box must get its outline as well as the parts that were waiting, after the thread
    // has ended.
    for (const LitRef<CLitActorMesh>& part : parts)
        EXPECT_TRUE(waitFor([&] { return part->IsOutlineAttached(); }));
}

TEST_F(LitRendererTest, WhatWasHiddenComesBackInThePresentMode) {
    const auto box = AddBox(-0.8f, -0.6f, 0.8f, 0.6f);
    GetScene().UpdateScene();
    box->ApplyRendering(LIT_RENDERING_SMOOTH_OUTLINE);
    CLitRenderer& renderer = GetRenderer();
    // Waits for the outline thread first, so that pictures are compared when no outlines are still
    // on their way.
    const auto draw = [&] {
        EXPECT_TRUE(waitFor([&] { return !GetScene().GetOutlineThread(); }));
        m_viewport->RedrawNow(LIT_REDRAW_FULL);
        const LitCurrentRC current(m_viewport->GetRenderContext());
        return m_viewport->GetRenderContext()
            ->GetFrameBuffer(LIT_BUFFER_SCENE)
            ->ReadPixels(LIT_ATTACH_COLOR, 4);
    };
    for (const std::int32_t mode :
         {LIT_RENDER_SMOOTH, LIT_RENDER_SMOOTH_OUTLINE, LIT_RENDER_TECHNICAL, LIT_RENDER_WIREFRAME,
          LIT_RENDER_ILLUSTRATION, LIT_RENDER_PLAIN_ILLUSTRATION, LIT_RENDER_CUSTOM}) {
        renderer.ApplyRenderMode(mode);
        draw(); // outlines come after the first picture
        // The picture of the mode with the box shown throughout, which each round below must
        // reproduce.
        const auto expected = draw();
        EXPECT_EQ(renderer.AreMeshOutlinesOn(), box->IsOutlineAttached()) << mode;
        for (const std::int32_t former : {LIT_RENDER_SMOOTH, LIT_RENDER_SMOOTH_OUTLINE,
                                          LIT_RENDER_ILLUSTRATION, LIT_RENDER_CUSTOM})
            for (const std::int32_t visibility : {LIT_MODE_HIDDEN, LIT_MODE_GHOSTED}) {
                SCOPED_TRACE(testing::Message() << former << " to " << mode << ", " << visibility);
                // The box is hidden or ghosted in the former mode, the mode changes while it is
                // so, and then it is shown again. It must come back in the new mode and not in the
                // one it was hidden in.
                renderer.ApplyRenderMode(former);
                draw();
                GetManager().SetActorVisibilityMode(box.get(), visibility);
                draw();
                renderer.ApplyRenderMode(mode);
                draw();
                GetManager().SetActorVisibilityMode(box.get(), LIT_MODE_SHOWN);
                draw();
                EXPECT_TRUE(expected == draw());
            }
    }
}

TEST_F(LitRendererTest, CustomModeDrawsByPriority) {
    const auto front = AddBox(-0.8f, -0.6f, 0.2f, 0.6f);
    const auto behind = AddBox(-0.2f, -0.6f, 0.8f, 0.6f, CLitColor(0, 200, 0), -1);
    // The boxes overlap from x = -0.2 to 0.2. By depth the red one wins at 0, as the green one is
    // a unit behind; in the custom mode the priority decides. At -0.5 there is just the red one.
    EXPECT_TRUE(IsRed(Draw(0, 0)));
    GetRenderer().ApplyRenderMode(LIT_RENDER_CUSTOM);
    behind->SetPriority(2);
    EXPECT_TRUE(IsGreen(Draw(0, 0)));
    EXPECT_TRUE(IsRed(Read(-0.5f, 0)));
    EXPECT_TRUE(front->GetGeometryGeode()->isCullEnabled());
}

TEST_F(LitRendererTest, FramesLeaveTheSceneAsItWas) {
    AddBox(-0.8f, -0.6f, 0.8f, 0.6f);
    sglTransform<float>& root = *GetScene().GetSceneRoot();
    // A first frame is drawn before anything is noted, so what is set up once and then kept
    // doesn't count as a change.
    m_viewport->RedrawNow(LIT_REDRAW_FULL);
    const std::size_t children = root.getNumChildren();
    const sglMatrixf camera = m_viewport->GetCamera()->GetNode().getMatrix();
    for (const int redraw : {LIT_REDRAW_FULL, LIT_REDRAW_HIGH_QUALITY}) {
        m_viewport->RedrawNow(redraw);
        EXPECT_EQ(children, root.getNumChildren());
        EXPECT_EQ(camera, m_viewport->GetCamera()->GetNode().getMatrix());
        // The camera's node must be without a parent between frames, so a frame may not leave it
        // hanging in the scene.
        EXPECT_EQ(nullptr, m_viewport->GetCamera()->GetNode().getParent(0));
    }
}

TEST_F(LitRendererTest, FinePicturesHaveSmoothEdges) {
    // Its upper edge runs through the middle of pixels, and rises by one along the box.
    const auto box = AddBox(-1, -0.6f, 1, 0.61f);
    CLitFrame frame;
    frame.RotateAround({}, {0, 0, 1}, 0.01f);
    box->SetWorldFrame(frame);
    GetRoot().PublishChanges();
    // Collects the different blues around the upper edge. Solid red and plain background account
    // for two of them, so what remains is the number of blended shades, 0 for a hard edge.
    const auto countBlends = [&] {
        std::set<int> blues;
        for (float x = -0.9f; x < 0.9f; x += 0.02f)
            for (float y = 0.5f; y < 0.7f; y += 0.02f)
                blues.insert(Read(x, y).blue());
        return int(blues.size()) - 2;
    };
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    // The list is built before the first round sets the preference to 0, so the second round still
    // gets the former number of samples.
    for (const std::uint32_t samples : {0u, preferences.GetHardwareSupportMSAA()}) {
        SCOPED_TRACE(samples);
        preferences.SetHardwareSupportMSAA(samples);
        m_viewport->RedrawNow(LIT_REDRAW_FULL);
        const int atRest = countBlends();
        EXPECT_EQ(samples == 0, atRest == 0);
        m_viewport->RedrawNow(LIT_REDRAW_HIGH_QUALITY);
        // The fine picture must have at least two more shades than the one at rest, whether or not
        // that had multisampling.
        EXPECT_GT(countBlends(), atRest + 1);
        EXPECT_TRUE(IsRed(Read(0, 0)));
        EXPECT_TRUE(IsBackground(Read(0, 0.9f)));
    }
}

TEST_F(LitRendererTest, OnlyWhatIsInFocusIsSharp) {
    CLitCamera& camera = *m_viewport->GetCamera();
    camera.SetPerspectiveMode(true);
    camera.SetFieldOfView(0.2, 1, 1, {});
    // The right wall is at x = 0, in the middle of the row that is read, so its edge stays in the
    // picture at either distance.
    const auto box = AddBox(-2, -2, 0, 2);
    GetRenderer().m_effects.m_bDepthOfField = true;
    GetRenderer().m_effects.m_fDepthOfFieldSize = 0.05f;
    const auto countBlurred = [&](float distance) {
        box->SetWorldFrame(At(0, 0, -distance));
        GetRoot().PublishChanges();
        m_viewport->RedrawNow(LIT_REDRAW_HIGH_QUALITY);
        int count = 0;
        for (float x = -1.5f; x < 1.5f; x += 0.02f) {
            const QColor color = Read(x, 0);
            // A pixel with both red and blue is a mix of box and background, so the count is the
            // width of the blurred edge.
            count += color.red() > 10 && color.blue() > 10;
        }
        return count;
    };
    EXPECT_LE(countBlurred(0), 3);
    EXPECT_GE(countBlurred(5), 8);

    // Picks and measurements find the box where it is.
    const auto countPixels = [&] {
        const LitCurrentRC current(m_viewport->GetRenderContext());
        const QSize size = m_viewport->GetSize();
        const auto depths = m_viewport->GetRenderContext()
                                ->GetFrameBuffer(LIT_BUFFER_SCENE)
                                ->ReadDepths({0, size.height() / 2, size.width(), 1});
        // A depth of 1 is where nothing was drawn. The blur may widen the edge in colour, but the
        // depths must cover the same pixels as in a sharp picture, give or take one.
        return std::ranges::count_if(depths, [](float depth) { return depth < 1; });
    };
    const auto blurred = countPixels();
    GetRenderer().m_effects.m_bDepthOfField = false;
    m_viewport->RedrawNow(LIT_REDRAW_FULL);
    EXPECT_NEAR(double(blurred), double(countPixels()), 1);
}

TEST_F(LitRendererTest, SlowFramesAreCutForTheUserAlone) {
    AddBox(-0.8f, -0.6f, 0.8f, 0.6f);
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    const std::uint32_t fps = preferences.GetCameraFpsMin();
    // Dates the start of the frame a second back, so its time is long over, and then asks every 2
    // ms whether the frame is to be cut. A patience of 100 is some 200 ms, and 5000 some ten
    // seconds, which ends as soon as the answer is yes.
    const auto isCut = [&](int patience = 100) {
        StartFrameBudget(GetRenderer());
        SetFrameBudgetStart(std::chrono::steady_clock::now() - std::chrono::seconds(1));
        // The server needs a moment to tell.
        for (int i = 0; i < patience; ++i) {
            if (CheckFrameInterrupt()) return true;
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
        return false;
    };
    // Moves the real pointer, so the events come by way of the window system. It runs on a thread
    // of its own because isCut keeps this one busy.
    const auto move = [] { QProcess::execute("xdotool", {"mousemove_relative", "3", "3"}); };

    preferences.SetCameraFpsMin(10);
    std::thread mover(move);
    EXPECT_FALSE(isCut()) << "the user only moves the mouse";
    mover.join();

    const LitMouse mouse{{50, 50}, Qt::LeftButton, {}};
    m_viewport->SetInteractionMode(LitViewportMode::LIT_NAVIGATE);
    m_viewport->GetNavigator()->SetMode(LIT_NAVIGATION_ROTATE);
    m_viewport->OnLButtonDown(mouse);
    // Time that has run out isn't enough: with the button held but no movement waiting, the frame
    // is finished.
    EXPECT_FALSE(isCut()) << "a drag that rests";
    mover = std::thread(move);
    EXPECT_TRUE(isCut(5000));
    mover.join();
    EXPECT_TRUE(WasFrameCut() && IsFrameInterrupted());
    EXPECT_FALSE(LitPassingFrame::IsTimeOver()) << "a picture that stays";
    {
        // The time counts for such a frame alone, and lasts while the object lives. Setting the
        // start anew gives it a fresh budget, where the old start was a second ago.
        const LitPassingFrame frame(true);
        EXPECT_TRUE(LitPassingFrame::IsTimeOver());
        SetFrameBudgetStart();
        EXPECT_FALSE(LitPassingFrame::IsTimeOver()) << "the selection has its own time";
    }

    // The cheaper way shows the parts too, until there is time for a whole frame.
    m_viewport->Draw();
    EXPECT_TRUE(IsFrameInterrupted());
    EXPECT_TRUE(IsRed(Read(0.3f, 0.1f)));
    m_viewport->OnLButtonUp(mouse);
    // A full redraw after the drag is what ends the interrupted state; the hurried draw above
    // leaves it on.
    m_viewport->RedrawNow(LIT_REDRAW_FULL);
    EXPECT_FALSE(IsFrameInterrupted());

    // Objects and sliders are dragged without the camera.
    m_viewport->SetInteractionMode(LitViewportMode::LIT_SELECT);
    // The pointer is placed on the screen, not in the window, so the middle is converted first.
    const QPoint middle = m_window.mapToGlobal(QPoint(WIDTH / 2, HEIGHT / 2));
    ASSERT_TRUE(sendAndHandle(
        {"mousemove", QString::number(middle.x()), QString::number(middle.y()), "mousedown", "1"}));
    {
        const LitPassingFrame frame(true);
        EXPECT_FALSE(isCut()) << "an object that rests in the hand";
        mover = std::thread(move);
        EXPECT_TRUE(isCut(5000));
        mover.join();
    }
    ASSERT_TRUE(sendAndHandle({"mouseup", "1"}));

    preferences.SetCameraFpsMin(0);
    StartFrameBudget(GetRenderer());
    // At 0 frames per second there is no limit, and then no test may be left installed in the
    // drawing library.
    EXPECT_EQ(nullptr, sgl::s_draw_interrupt_test);
    preferences.SetCameraFpsMin(fps);
}

TEST_F(LitRendererTest, HurriedFramesShowWhatLiesBehindAnEyeWithoutPerspective) {
    AddBox(-0.8f, -0.6f, 0.8f, 0.6f);
    const auto fps = CLitPreferences::GetInstance().GetCameraFpsMin();
    CLitPreferences::GetInstance().SetCameraFpsMin(10);
    // The box is at z = -0.2 to 0. An eye at 10 has it in front, while an eye at -5 has it behind.
    // Without perspective it must be seen all the same, in the whole frame and in the hurried one.
    for (const float eye : {10.0f, -5.0f}) {
        m_viewport->GetCamera()->SetFrame(At(0, 0, eye));
        m_viewport->RedrawNow(LIT_REDRAW_FULL);
        EXPECT_TRUE(IsRed(Read(0.3f, 0.1f))) << eye;
        SetInterruptedMode(GetRenderer(), true);
        m_viewport->Draw();
        EXPECT_TRUE(IsRed(Read(0.3f, 0.1f))) << eye;
        SetInterruptedMode(GetRenderer(), false);
    }
    CLitPreferences::GetInstance().SetCameraFpsMin(fps);
}

TEST_F(LitRendererTest, APictureForAFileIsWholeWhileTheModelTurns) {
    AddBox(-0.8f, -0.6f, 0.8f, 0.6f);
    // No frame is that quick.
    CLitPreferences::GetInstance().SetCameraFpsMin(1'000'000'000);
    m_viewport->GetNavigator()->StartInertia(false);
    m_viewport->Draw();
    EXPECT_TRUE(IsFrameInterrupted());
    // The viewport is in the interrupted state here, and the picture must still be drawn whole.
    ASSERT_TRUE(m_viewport->ReadPicture());
    EXPECT_TRUE(IsRed(Read(0.3f, 0.1f)));
    m_viewport->GetNavigator()->StopInertia();
}

TEST_F(LitRendererTest, NoPartIsMissingUntilTheWholePictureAfterAHurriedMoveIsDone) {
    AddBox(-0.8f, -0.6f, 0.8f, 0.6f);
    AddBox(1, 0, 1.4f, 0.4f);
    /// Looks into the window whenever a frame begins.
    struct Watch : CLitIProcessObject {
        // Marked as not done, so that the process manager goes on stepping it.
        explicit Watch(std::function<bool()> look) : m_look(std::move(look)) { SetDone(false); }
        void Step() override { m_seen.push_back(m_look()); }
        const std::function<bool()> m_look;
        std::vector<bool> m_seen;
    };
    // 60 pixels right and 10 up is the point (1.2, 0.2), the middle of the second box.
    Watch watch([this] { return IsRed(GetPixel(WIDTH / 2 + 60, HEIGHT / 2 - 10)); });
    // No frame is that quick.
    CLitPreferences::GetInstance().SetCameraFpsMin(1'000'000'000);
    m_viewport->GetNavigator()->StartInertia(false);
    m_viewport->Draw();
    m_viewport->Draw();
    m_viewport->GetNavigator()->StopInertia();
    // The manager gets the address of a local, so it is removed again before the test ends.
    m_core->GetProcessManager()->AddBack(&watch);
    m_viewport->RedrawNow(LIT_REDRAW_FULL);
    m_core->GetProcessManager()->Remove(&watch);
    // The redraw steps the watch twice. At first the window still holds the hurried picture, where
    // the second box is missing; by the second step it must be there.
    EXPECT_EQ(watch.m_seen, (std::vector{false, true}));
}

TEST_F(LitRendererTest, AnAnimationIsDrawnWholeAgainAfterAHurriedMove) {
    const auto box = AddBox(-0.8f, -0.6f, 0.8f, 0.6f);
    CLitKKeyframer& keyframer = *m_core->GetKeyframer();
    const auto keys = LitMake<CLitKeyMap>();
    for (const int time : {0, 1000}) {
        const auto alpha = LitMake<CLitPropUChar>(u"Actor.Alpha");
        alpha->SetValue(std::uint8_t(time ? 100 : 255));
        keys->AddKeyValue(time, alpha);
    }
    const auto track = LitMake<CLitTrack>(
        box->FindModifier(CLitPropIDServer::Instance().GetID(u"Actor.Alpha"), true));
    track->SetKeyMap(keys);
    keyframer.AddTrack(track);
    // As a turn of the camera leaves it.
    SetInterruptedMode(GetRenderer(), true);
    bool isWhole = false;
    int looks = 0;
    QTimer watch;
    // Looks every 10 ms, at most 200 times, for a moment when the animation runs and frames are
    // whole, and then stops it.
    QObject::connect(&watch, &QTimer::timeout, [&] {
        isWhole = keyframer.IsRunning() && !IsFrameInterrupted();
        if (!isWhole && ++looks < 200) return;
        // It may look once more before the animation ends.
        watch.stop();
        keyframer.Stop();
    });
    watch.start(10);
    // The check below needs this call to handle events until the animation stops; otherwise the
    // timer wouldn't have fired.
    keyframer.Play();
    EXPECT_TRUE(isWhole);
}

TEST_F(LitRendererTest, HurriedFramesShowMirroredAndUnlitPartsInTheirColours) {
    sglMatrixf mirror;
    // Turns x into -x, so the box from 0.2 to 0.8 appears from -0.8 to -0.2 and is read at -0.5.
    // Its triangles wind the other way there.
    mirror.setColumn(0, {-1, 0, 0});
    CLitFrame mirrored;
    mirrored.SetMatrix(mirror);
    AddBox(0.2f, -0.6f, 0.8f, 0.6f)->SetLocalFrame(mirrored);
    // As a sign or a curve, whose normals mean nothing.
    const auto sign = MakeTriangle();
    sign->setNormals(SGL_OVERALL, MakeArray<sglVec3f>({{1, 0, 0}}));
    ReplaceStatelet(*sign, LightingStatelet(false));
    AddPart(sign);
    GetRoot().PublishChanges();
    m_viewport->RedrawNow(LIT_REDRAW_FULL);
    for (const bool hurried : {false, true}) {
        SetInterruptedMode(GetRenderer(), hurried);
        m_viewport->Draw();
        EXPECT_TRUE(IsRed(Read(-0.5f, 0))) << hurried;
        EXPECT_TRUE(IsRed(Read(0.3f, 0.3f))) << hurried;
    }
}

TEST_F(LitRendererTest, UnlitPartsStaySoAfterTheCustomMode) {
    const auto sign = MakeTriangle();
    sign->setNormals(SGL_OVERALL, MakeArray<sglVec3f>({{1, 0, 0}}));
    ReplaceStatelet(*sign, LightingStatelet(false));
    const auto part = AddPart(sign);
    const QColor color = Draw(0.3f, 0.3f);
    // In each round the style is applied in the custom mode and then the smooth mode returns. The
    // colour from before must hold at all four reads, as no style may switch the light on for this
    // part.
    for (const std::int32_t style : {LIT_RENDERING_SMOOTH, LIT_RENDERING_FLAT_TECHNICAL}) {
        GetRenderer().ApplyRenderMode(LIT_RENDER_CUSTOM);
        part->ApplyRendering(style);
        EXPECT_EQ(Draw(0.3f, 0.3f), color) << style;
        GetRenderer().ApplyRenderMode(LIT_RENDER_SMOOTH);
        EXPECT_EQ(Draw(0.3f, 0.3f), color) << style;
    }
}

TEST_F(LitRendererTest, UnlitPartsShineThroughOthersUnlit) {
    AddBox(-0.5f, -0.5f, 0.9f, 0.9f, CLitColor(0, 0, 0), -1)->SetPriority(2);
    const auto sign = MakeTriangle();
    sign->setNormals(SGL_OVERALL, MakeArray<sglVec3f>({{1, 0, 0}}));
    const auto part = AddPart(sign);
    GetRenderer().ApplyRenderMode(LIT_RENDER_CUSTOM);
    part->ApplyRendering(LIT_RENDERING_TECHNICAL);
    // Still lit here, with a normal that points sideways, so hardly any red arrives. Once lighting
    // is off in the same geometry, the normal no longer counts and the red shows in full.
    EXPECT_LT(Draw(0.3f, 0.3f).red(), 30);
    ReplaceStatelet(*sign, LightingStatelet(false));
    EXPECT_GT(Draw(0.3f, 0.3f).red(), 100);
}

TEST_F(LitRendererTest, ScaledPartsAreLitAsOthersInHurriedFramesAndBehindThese) {
    AddBox(-0.3f, -0.3f, 0.3f, 0.3f, CLitColor(0, 0, 0), -1)->SetPriority(2);
    const auto part = AddBox(-0.8f, -0.6f, 0.8f, 0.6f);
    GetRenderer().ApplyRenderMode(LIT_RENDER_CUSTOM);
    part->ApplyRendering(LIT_RENDERING_TECHNICAL);
    // Gives the red at two places: over the black box in a whole frame, and beside it in a hurried
    // one. The black box ends at 0.3 and the part, scaled by 0.5, at 0.4, so 0.35 is on the part
    // at each scale. Scaled by 4 it reaches back to -0.8, still in front of the black box at -1.
    const auto draw = [&](float scale) {
        sglMatrixf matrix;
        matrix.setColumn(0, {scale, 0, 0});
        matrix.setColumn(1, {0, scale, 0});
        matrix.setColumn(2, {0, 0, scale});
        CLitFrame frame;
        frame.SetMatrix(matrix);
        part->SetLocalFrame(frame);
        SetInterruptedMode(GetRenderer(), false);
        const QColor behind = Draw(0, 0);
        SetInterruptedMode(GetRenderer(), true);
        m_viewport->Draw();
        return std::pair(behind.red(), Read(0.35f, 0).red());
    };
    const auto [behind, hurried] = draw(1);
    EXPECT_GT(behind, 30);
    EXPECT_GT(hurried, 100);
    // GL scales normals by the inverse of the matrix: 0.5 makes them twice as long and 4 a quarter
    // as long. Unless they are brought back to unit length, the parts get too bright or too dark.
    for (const float scale : {0.5f, 4.0f}) {
        const auto scaled = draw(scale);
        EXPECT_NEAR(scaled.first, behind, 3) << scale;
        EXPECT_NEAR(scaled.second, hurried, 3) << scale;
    }
}

TEST_F(LitRendererTest, CamerasKeepTheirHeightInAnyTarget) {
    CLitCamera& camera = *m_viewport->GetCamera();
    camera.SetOrthoWindow({-2, 2, -1, 1}, 1, 20);
    const LitCurrentRC current(m_viewport->GetRenderContext());
    // The window is 2 high, and the width follows the shape of the target: 400 by 100 gives 2 × 4
    // = 8. GL keeps 2 / width in element 0 and 2 / height, here 1, in element 5.
    for (const auto& [size, width] :
         {std::pair{QSize(800, 800), 2.0f}, {QSize(400, 100), 8.0f}, {QSize(400, 200), 4.0f}}) {
        ASSERT_TRUE(CLitRenderer::LoadCameraMatrices(&camera, size));
        sglMatrixf projection;
        glGetFloatv(GL_PROJECTION_MATRIX, projection.data());
        // Each successful load is paired with a pop, so the matrix stacks are as before in the
        // next round.
        CLitRenderer::PopProjectionAndModelView();
        EXPECT_FLOAT_EQ(2 / width, projection[0]) << size.width();
        EXPECT_FLOAT_EQ(1, projection[5]);
    }
    // A target without width has no shape to fit, so the load reports failure, and no pop follows.
    EXPECT_FALSE(CLitRenderer::LoadCameraMatrices(&camera, {0, 100}));
}

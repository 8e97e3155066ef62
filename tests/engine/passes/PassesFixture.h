/*
 * Sets up a viewport with a plain black background and gives its tests parts to draw and ways to
 * read the result from the screen. AddBox builds the geometry and passes it to AddMesh, which
 * enters a part in the scene; the part is on the window after Redraw, and Grab reads it back.
 */
#pragma once

#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "tests/engine/viewport/ViewportFixture.h"

/// Grey boxes before a black background, seen from the front: a unit is 50 pixels, and the origin
/// lies at pixel (100, 50).
class PassesFixture : public ViewportFixture {
protected:
    void SetUp() override {
        ViewportFixture::SetUp();
        CLitPreferences::GetInstance().SetHighLighting(true);
        GetRenderer().m_background.m_bGradient = false;
        GetRenderer().m_background.m_color = CLitColor(0, 0, 0);
        Show();
    }

    CLitRenderer& GetRenderer() { return m_viewport->GetRenderer(); }
    CLitKSelectionManager& GetSelections() { return *m_core->GetSelectionManager(); }

    LitRef<CLitActorMesh> AddBox(const sglVec3f& low, const sglVec3f& high) {
        std::vector<sglVec3f> points, normals;
        for (int axis = 0; axis < 3; ++axis)
            for (const bool upper : {false, true})
                for (const int corner : {0, 1, 3, 0, 3, 2}) {
                    // Swapping u and v for the lower faces keeps all triangles counterclockwise
                    // from outside, in agreement with the normals. Bit 0 of a corner picks the
                    // high u and bit 1 the high v: on the upper z face 0, 1, 3 are (low, low),
                    // (high, low), (high, high).
                    const int u = (axis + (upper ? 1 : 2)) % 3, v = (axis + (upper ? 2 : 1)) % 3;
                    sglVec3f& point = points.emplace_back();
                    point[axis] = (upper ? high : low)[axis];
                    point[u] = (corner & 1 ? high : low)[u];
                    point[v] = (corner & 2 ? high : low)[v];
                    normals.emplace_back()[axis] = upper ? 1 : -1;
                }
        const auto faces = sglMake<sglTriangleSet>();
        faces->setNumPrimitives(12);
        faces->setVertices(MakeArray(points));
        faces->setNormals(SGL_PER_VERTEX, MakeArray(normals));
        // A colour of the geometry's own, which overlays must overrule.
        faces->setColors(SGL_OVERALL, MakeArray<sglVec4f>({{0.4f, 0.4f, 0.4f, 1}}));
        const auto material = sglMake<sglMaterial>();
        material->setDiffuse(0.4f, 0.4f, 0.4f, GL_FRONT_AND_BACK);
        material->setSpecular(1, 1, 1, GL_FRONT_AND_BACK);
        faces->setStatelets(0, {material});
        return AddMesh(faces);
    }

    // A part needs all three entries: under the root, in the scene and in the visibility set. The
    // result lets a test change it later.
    LitRef<CLitActorMesh> AddMesh(const sglRef<sglDrawable>& drawable) {
        const auto mesh = LitMake<CLitActorMesh>(m_core.get());
        mesh->SetGeode(MakeGeode({drawable}).get());
        GetRoot().AddChild(mesh.get());
        GetScene().AddActor(mesh.get());
        GetManager().AddActorToVisibilitySet(mesh.get());
        return mesh;
    }

    /// The window once a whole frame is on it.
    QImage Redraw() {
        m_viewport->RedrawNow();
        return Grab();
    }
    // Copies the screen where the window lies, without drawing, so the window must not be covered.
    QImage Grab() {
        runEvents(20);
        const QPoint corner = m_window.mapToGlobal(QPoint());
        return m_window.screen()->grabWindow(0, corner.x(), corner.y(), WIDTH, HEIGHT).toImage();
    }

    static bool IsGrey(const QColor& color) { return color.hsvSaturation() < 30; }
    // Saturations from 30 to 70 count neither as grey nor as a hue. A colourless pixel has no
    // usable hue and fails by its saturation first.
    static bool HasHue(const QColor& color, int hue) {
        return color.hsvSaturation() > 70 && std::abs(color.hsvHue() - hue) < 12;
    }
};

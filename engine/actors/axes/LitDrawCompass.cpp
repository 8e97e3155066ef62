/*
 * Places the compass in a square of the viewport, draws it there and finds which plane is under a
 * point. GetSquare decides the square for drawing and hit testing alike, and CompassCamera
 * supplies both the GL matrices and the rays, so what is seen and what is hit agree. CompassView
 * must live while anything is drawn, as it holds the GL state and matrices and restores them at
 * its end. Custom geometry replaces the planes in the current viewport only, and can't be hit.
 */
#include "engine/actors/axes/LitDrawCompass.h"

#include "engine/actors/axes/LitCompassPlane.h"
#include "engine/geometry/math/LitBBox.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "sgl/geosets/sglTexCoordPtr.h"
#include "sgl/nodes/sglTransform.h"
#include "sgl/state/sglMaterial.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include <GL/glu.h>

namespace {

// The drawing order, and in HitTest the order of preference at equal depth.
constexpr CLitICompass::Handle COMPASS_PLANES[] = {CLitICompass::Z_AXIS, CLitICompass::Y_AXIS,
                                                   CLitICompass::X_AXIS};

bool IsCurrentViewport(const CLitViewport& viewport) {
    return viewport.GetManager() && viewport.GetManager()->IsCurrentViewport(&viewport);
}

/// A camera of the compass's own, turned like the viewport's, that looks at the figure's origin.
class CompassCamera {
public:
    explicit CompassCamera(const CLitCamera& camera)
        : m_eye(camera.GetFrame().CopyOrthonormalized()), m_bPerspective(camera.IsPerspective()) {
        // The camera looks along its negative z, so stepping back along z brings the figure's
        // origin to the middle. This has to wait for the body, because the distance depends on the
        // projection, which is initialized after the frame.
        m_eye.SetOrigin(m_eye.GetZAxis() * GetDistance());
    }

    sglVec3f GetViewDirection() const { return -m_eye.GetZAxis(); }
    /// Half of what the square shows at the origin.
    float GetReach() const { return m_bPerspective ? 2.5f : 2; }

    /// Through a point of the square, from -1 to 1 with y upwards; the direction has length 1.
    CLitViewport::Ray GetRay(float x, float y) const {
        const sglVec3f offset = (m_eye.GetXAxis() * x + m_eye.GetYAxis() * y) * GetReach();
        // Perspective rays all leave the eye through a point in the plane of the origin. Parallel
        // ones keep their direction and start from a shifted eye.
        if (m_bPerspective) return {m_eye.GetOrigin(), (offset - m_eye.GetOrigin()).normalized()};
        return {m_eye.GetOrigin() + offset, GetViewDirection()};
    }

    /// Pushes both matrices.
    void Load() const {
        constexpr double NEAR = 0.05, FAR = 10;
        glMatrixMode(GL_PROJECTION);
        glPushMatrix();
        glLoadIdentity();
        if (m_bPerspective)
            gluPerspective(FIELD_OF_VIEW, 1, NEAR, FAR);
        else
            glOrtho(-GetReach(), GetReach(), -GetReach(), GetReach(), NEAR, FAR);
        glMatrixMode(GL_MODELVIEW);
        glPushMatrix();
        // Leaves the modelview matrix selected, for the drawing that follows. CompassView's
        // destructor pops both.
        glLoadMatrixf(m_eye.GetInverseMatrix().data());
    }

private:
    /// In degrees.
    static constexpr float FIELD_OF_VIEW = 40;

    float GetDistance() const {
        // The distance at which half the field of view, 20 degrees, spans the reach: 2.5 / tan 20°
        // is about 6.87, within the near and far planes. Without perspective the distance only has
        // to keep the figure between them.
        return m_bPerspective
                   ? GetReach() / std::tan(FIELD_OF_VIEW / 360 * std::numbers::pi_v<float>)
                   : 5;
    }

    CLitFrame m_eye;
    bool m_bPerspective;
};

/// Drawing goes into the compass's square while it lives, unlit and over everything.
class CompassView {
public:
    CompassView(const CLitViewport& viewport, const QRect& square) {
        glPushAttrib(GL_ENABLE_BIT | GL_COLOR_BUFFER_BIT | GL_CURRENT_BIT | GL_DEPTH_BUFFER_BIT |
                     GL_LIGHTING_BIT | GL_LINE_BIT | GL_POLYGON_BIT | GL_SCISSOR_BIT |
                     GL_VIEWPORT_BIT);
        // The square is measured from the top, GL from the bottom. In a window 600 high, a square
        // of 100 at the top starts at 500.
        const int bottom = viewport.GetSize().height() - square.y() - square.height();
        glViewport(square.x(), bottom, square.width(), square.height());
        // The viewport doesn't limit glClear; the scissor does, and so keeps DrawCustomGeometry
        // from clearing the depth of the whole window.
        glScissor(square.x(), bottom, square.width(), square.height());
        for (const GLenum capability : {GL_LIGHTING, GL_DEPTH_TEST, GL_CULL_FACE, GL_TEXTURE_2D})
            glDisable(capability);
        CLitRenderer::DisableClipPlanes();
        glEnable(GL_SCISSOR_TEST);
        glEnable(GL_BLEND);
        glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
        glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
        glShadeModel(GL_SMOOTH);
        CLitRenderer::SmoothLines();
        CompassCamera(*viewport.GetCamera()).Load();
    }
    ~CompassView() {
        // Matrices aren't covered by glPushAttrib, so they need a pop of their own.
        CLitRenderer::PopProjectionAndModelView();
        glPopAttrib();
    }
    CompassView(const CompassView&) = delete;
    CompassView& operator=(const CompassView&) = delete;
};

// Made anew for each use, so that it follows the navigator's present vertical axis.
LitCompassPlane MakeCompassPlane(CLitICompass::Handle handle, const CLitViewport& viewport) {
    return {handle, viewport.GetNavigator()->GetVerticalAxisVector()};
}

void DrawCompassPlane(CLitICompass::Handle handle, const CLitViewport& viewport,
                      std::uint8_t alpha) {
    MakeCompassPlane(handle, viewport)
        .Draw(alpha, viewport.GetCamera()->GetViewDirection(true), float(viewport.GetPixelRatio()));
}

// Changes only state that CompassView saves, so it must be called while one lives.
void SetUpCompassLight() {
    constexpr float diffuse[] = {0.77f, 0.77f, 0.77f, 1}, ambient[] = {0.23f, 0.23f, 0.23f, 1};
    constexpr float specular[] = {0.27f, 0.27f, 0.27f, 1}, fromViewer[] = {0, 0, 1, 0};
    for (GLenum light = GL_LIGHT1; light <= GL_LIGHT7; ++light)
        glDisable(light);
    // Normalizing is needed because the geometry is scaled, which would otherwise change its
    // brightness. Colour material lets glColor set the diffuse and ambient parts.
    for (const GLenum capability : {GL_LIGHTING, GL_LIGHT0, GL_NORMALIZE, GL_COLOR_MATERIAL})
        glEnable(capability);
    glColorMaterial(GL_FRONT_AND_BACK, GL_AMBIENT_AND_DIFFUSE);
    glMaterialfv(GL_FRONT, GL_SPECULAR, specular);
    glMaterialf(GL_FRONT, GL_SHININESS, 89.6f);
    glLightfv(GL_LIGHT0, GL_DIFFUSE, diffuse);
    glLightfv(GL_LIGHT0, GL_AMBIENT, ambient);
    glLightf(GL_LIGHT0, GL_SPOT_CUTOFF, 180);
    glPushMatrix();
    // GL transforms a light's position by the modelview matrix of the moment. With the identity,
    // and a w of 0, the light comes from the viewer's direction however the compass is turned.
    glLoadIdentity();
    glLightfv(GL_LIGHT0, GL_POSITION, fromViewer);
    glPopMatrix();
}

/// Calls `visit` with each drawable below the node and the matrix that places it.
template <class Visit>
void ForCompassDrawables(sglNode& node, sglMatrixf matrix, const Visit& visit) {
    if (const auto* const transform = dynamic_cast<const sglTransform<float>*>(&node))
        matrix = matrix * transform->getMatrix();
    if (const auto* const group = dynamic_cast<const sglGroup*>(&node)) {
        for (std::size_t i = 0; i < group->getNumChildren(); ++i)
            ForCompassDrawables(*group->getChild(i), matrix, visit);
        return;
    }
    LitDrawableList drawables;
    CLitActor::CollectNodeDrawables(&node, drawables);
    for (const sglRef<sglDrawable>& drawable : drawables)
        visit(*drawable, matrix);
}

} // namespace

int CLitDrawCompass::GetPixelSize(const CLitViewport& viewport) const {
    const QSize size = viewport.GetSize();
    // The small addition makes up for shares that a float holds slightly too low: 0.7 of 1000
    // would be 699.99999 and be cut to 699.
    const double side = m_bAbsoluteSize ? m_nSizePixel * viewport.GetPixelRatio()
                                        : size.width() * double(m_fSize) + 1e-3;
    // Capped before the conversion to int. The limit is the longer side of the window, so the
    // square may still exceed the shorter one. Sizes of zero or less, and NaN, give 0.
    return side > 0 ? int(std::min<double>(side, std::max(size.width(), size.height()))) : 0;
}

QRect CLitDrawCompass::GetSquare(const CLitViewport& viewport) const {
    const QSize size = viewport.GetSize();
    // Other viewports get the default size in the top right corner, whatever has been set.
    if (!IsCurrentViewport(viewport)) {
        const int side = int(DEFAULT_PIXELS * viewport.GetPixelRatio());
        return {size.width() - side, 0, side, side};
    }
    const int side = GetPixelSize(viewport);
    // A corner of one window lies elsewhere in a smaller one, where the figure takes a larger
    // share.
    const auto place = [side](int start, float share, int length) {
        // Positions are shares of the window, counted from the top right corner. A share beyond 2
        // either way, or NaN, counts as no shift.
        const int way = std::abs(share) <= 2 ? int(std::lround(share * float(length))) : 0;
        // With width 1000 and side 100 the start is 900: a share of -0.5 gives 400, and 0.2 is
        // held at 900. A square that isn't smaller than the window isn't clamped, since std::clamp
        // needs its lower bound not to exceed the upper.
        return side < length ? std::clamp(start + way, 0, length - side) : start + way;
    };
    return {place(size.width() - side, m_vPosition.x, size.width()),
            place(0, m_vPosition.y, size.height()), side, side};
}

bool CLitDrawCompass::ShowsCustomGeometry(const CLitViewport& viewport) const {
    return m_pCustomGeometry && IsCurrentViewport(viewport);
}

void CLitDrawCompass::Draw(const CLitViewport& viewport) const {
    const QRect square = GetSquare(viewport);
    // Comes before the view is made, because CompassView dereferences the camera.
    if (square.isEmpty() || !viewport.GetCamera()) return;
    const CompassView view(viewport, square);
    if (ShowsCustomGeometry(viewport)) return DrawCustomGeometry();
    for (const CLitICompass::Handle handle : COMPASS_PLANES)
        DrawCompassPlane(handle, viewport, 150);
}

// Paints the one plane over what is already there, with a more opaque arrow; depth testing is off,
// so nothing hides it.
void CLitDrawCompass::DrawHighlight(const CLitViewport& viewport,
                                    CLitICompass::Handle plane) const {
    if (!viewport.GetCamera()) return;
    const CompassView view(viewport, GetSquare(viewport));
    DrawCompassPlane(plane, viewport, 200);
}

// Walks the geometry twice: first to measure it, then to draw it scaled and centred.
void CLitDrawCompass::DrawCustomGeometry() const {
    CLitBBox box;
    ForCompassDrawables(*m_pCustomGeometry, {},
                        [&](sglDrawable& drawable, const sglMatrixf& place) {
                            CLitBBox bound(drawable.getBound());
                            // An empty box has no corners worth transforming.
                            if (!bound.isEmpty()) bound.Transform(place);
                            box.Merge(bound);
                        });
    // Catches NaN as well as zero, before the division below.
    if (!(box.GetDiagonal() > 0)) return;

    SetUpCompassLight();
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_LESS);
    // glClear leaves the depth buffer alone while its mask is off, so the mask comes first.
    glDepthMask(GL_TRUE);
    glClear(GL_DEPTH_BUFFER_BIT);
    // A radius of 2, around the origin.
    const float scale = 4 / box.GetDiagonal();
    // The box was measured without the axes' frame, but the drawing starts from it, so the centre
    // has to be taken through it too.
    const sglVec3f center = m_frAxes.PointToGlobal(box.GetCenter());
    glScalef(scale, scale, scale);
    // Called after the scaling but applied to points before it, so the centre is given in unscaled
    // units.
    glTranslatef(-center.x, -center.y, -center.z);
    ForCompassDrawables(*m_pCustomGeometry, m_frAxes.GetMatrix(),
                        [](sglDrawable& drawable, const sglMatrixf& place) {
                            const sglMaterial* const material = FindMaterial(drawable);
                            const sglVec4f color = material ? material->getDiffuse(GL_FRONT)
                                                            : sglVec4f{0.77f, 0.77f, 0.77f, 1};
                            glColor4fv(color.data());
                            glPushMatrix();
                            glMultMatrixf(place.data());
                            drawable.draw({});
                            glPopMatrix();
                        });
}

CLitICompass::Handle CLitDrawCompass::HitTest(const QPoint& point,
                                              const CLitViewport& viewport) const {
    const QRect square = GetSquare(viewport);
    // A point inside the square also means that its width isn't 0, by which the lines below
    // divide.
    if (!m_bSensitive || !square.contains(point) || ShowsCustomGeometry(viewport) ||
        !viewport.GetCamera())
        return CLitICompass::NOTHING;
    const CompassCamera camera(*viewport.GetCamera());
    const float half = float(square.width()) / 2;
    // Takes the middle of the pixel. In a square of 100 the leftmost pixel gives -0.99 and the
    // rightmost 0.99; y is turned round to point upwards.
    const CLitViewport::Ray ray = camera.GetRay((float(point.x() - square.x()) + 0.5f) / half - 1,
                                                1 - (float(point.y() - square.y()) + 0.5f) / half);
    // Two logical pixels in the units of the figure: with a ratio of 1, a half side of 50 and a
    // reach of 2 this is 0.08.
    const float tolerance = 2 * float(viewport.GetPixelRatio()) * camera.GetReach() / half;

    CLitICompass::Handle nearest = CLitICompass::NOTHING;
    std::optional<float> least;
    for (const CLitICompass::Handle handle : COMPASS_PLANES) {
        const std::optional<float> depth =
            MakeCompassPlane(handle, viewport).Intersect(ray.m_origin, ray.m_direction, tolerance);
        // Only a strictly nearer plane replaces the one found so far.
        if (!depth || (least && *depth >= *least)) continue;
        least = depth;
        nearest = handle;
    }
    return nearest;
}

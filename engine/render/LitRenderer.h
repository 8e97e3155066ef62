#pragma once

#include "Fennix/LitRef.h"
#include "sgl/sglVec.h"

#include <QPoint>

class CLitMatRender;

/// Draws the frames of viewports.
class CLitRenderer {
public:
    /// The matrices with which the scene of the viewport that is being drawn, or picked from, was
    /// drawn: those of the current context may hold an object's place or a pick region. Null
    /// outside.
    /// @{
    static const CLitMatRender* GetSceneView();
    static void SetSceneView(const LitRef<CLitMatRender>& view);
    /// @}

    /// Brackets of OpenGL's state in the current context. Each has its partner; none checks for
    /// errors.
    /// @{

    /// One unit is one pixel of an area of that size; y is counted from its top or its bottom. The
    /// clip planes are off until somebody turns them on again. End2D ends them all.
    /// @{
    static void Begin2D(int width, int height, bool fromTop);
    /// Over the whole viewport.
    static void Begin2DInViewport(bool fromTop);
    /// The same for GL_SELECT: only what lies in the rectangle, given in pixels from the top left
    /// corner, is hit.
    static void Begin2DPick(const QPoint& corner1, const QPoint& corner2, bool fromTop);
    static void End2D();
    /// Inside of one of these.
    static bool Is2D() { return s_b2D; }
    /// What a 2D handle must be near to be picked, in pixels from the viewport's top left corner.
    /// Set by whoever picks.
    /// @{
    static const QPoint& GetPickPoint() { return s_pickPoint; }
    static void SetPickPoint(const QPoint& point) { s_pickPoint = point; }
    /// @}
    /// @}

    /// Coordinates that face the viewer, with their origin at the point and the world's scale.
    /// @{
    static void BeginViewAlignedAt(const sglVec3f& point);
    static void EndViewAligned();
    /// @}

    /// Of the cutting planes.
    static void DisableClipPlanes();
    /// @}

    /// The world's length of a hundredth of the gizmos' size (0.9 pixels by default) at the depth
    /// of the current origin: sizes that are multiples of it stay the same on the screen.
    static float GetMarkerScale();

    /// Call it after setting the line's width. Picks aren't smoothed.
    static void SmoothLines();

private:
    static inline bool s_b2D = false;
    static inline QPoint s_pickPoint;
};

#pragma once

#include "Fennix/object/LitRef.h"
#include "sgl/sglVec.h"

#include <vector>

class CLit2dWidgetPanel;
class CLitActor;
class CLitViewport;
struct LitMouse;

/// A freehand line while the button is down. It lies on the surfaces under the pointer, and beside
/// them on the plane through its last point; with Ctrl or Shift on surfaces only. One that begins
/// on a photo or another panel lies on that.
class LitRedlineStroke {
public:
    LitRedlineStroke();
    ~LitRedlineStroke();

    /// Adds the point under the mouse.
    void TrackRedlineStroke(CLitViewport& viewport, const LitMouse& mouse);
    /// Turns the points into a redline of the document, unless there are too few, and forgets them.
    void FinishRedlineStroke(CLitViewport& viewport);
    /// Over the finished picture.
    void Draw() const;

private:
    /// In the world; none on a panel.
    std::vector<sglVec3f> m_points;
    /// Where the picture, or the lens over it, shows each of them, in device pixels.
    std::vector<sglVec2f> m_pixels;
    /// What the redline will be attached to: at most one of these.
    /// @{
    LitRef<CLitActor> m_part;
    LitRef<CLit2dWidgetPanel> m_panel;
    /// @}
};

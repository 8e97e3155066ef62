#pragma once

#include "engine/geometry/math/LitFrame.h"

#include <QRectF>

class CLitViewport;

/// The viewer as a label sees it from its drawable's coordinates.
struct LitLabelView {
    /// Never null.
    const CLitViewport* m_pViewport;
    /// The camera's frame: x points to the right on the screen, y up.
    CLitFrame m_eye;
    /// The length of a device pixel at the label, measured in that frame.
    float m_fScale;
};

/// Where a label lies in one view. The label's own coordinates face the viewer and begin at the
/// lower left corner of its text; lengths are given in them.
struct LitLabelLayout {
    /// The room around the text.
    float GetMargin() const { return m_fLineHeight / 5; }
    /// The text with that room; top() is the lowest y.
    QRectF GetBox() const {
        const double margin = GetMargin();
        return {-margin, -margin, m_fWidth + 2 * margin, m_fHeight + 1.75 * margin};
    }

    /// The label's coordinates in those of its drawable.
    CLitFrame m_frame;
    /// The length of a device pixel.
    float m_fScale = 1;
    float m_fWidth = 0, m_fHeight = 0, m_fLineHeight = 0;
    /// Where the base line of the last line begins.
    sglVec2f m_textOrigin;
    /// 0 to 1
    float m_fAlpha = 1;
    /// The side of the link icon, which keeps out of the leader's way.
    bool m_bIconLeft = true;
};

/// A layout together with its place in the window.
struct LitWindowLabel : LitLabelLayout {
    /// From the label's coordinates to pixels from the window's top left corner.
    QRectF ToWindow(const QRectF& area) const {
        return {m_windowOrigin.x + area.left() / m_fScale,
                m_windowOrigin.y - area.bottom() / m_fScale, area.width() / m_fScale,
                area.height() / m_fScale};
    }

    LitLabelView m_view;
    sglVec2f m_windowOrigin;
};

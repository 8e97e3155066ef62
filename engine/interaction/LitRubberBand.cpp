/*
 * Brings the two ends of a drag into a rectangle, whichever way it was pulled, and draws this as a
 * two-coloured outline that carries a cross when the band takes what it touches.
 */
#include "engine/interaction/LitRubberBand.h"

#include <algorithm>

#include <GL/gl.h>

// From (50, 80) to (20, 80) the result starts at (20, 80) and is 30 wide and 1 high.
QRect LitRubberBand::GetRectangle() const {
    const QPoint way = m_end - m_start;
    return {std::min(m_start.x(), m_end.x()), std::min(m_start.y(), m_end.y()),
            std::max(std::abs(way.x()), 1), std::max(std::abs(way.y()), 1)};
}

void LitRubberBand::Draw(float pixelRatio) const {
    // Through the middle of pixels.
    const QRectF box = QRectF(GetRectangle()).translated(0.5, 0.5);
    const auto outline = [&box] {
        glBegin(GL_LINE_LOOP);
        for (const QPointF& corner :
             {box.topLeft(), box.bottomLeft(), box.bottomRight(), box.topRight()})
            glVertex2d(corner.x(), corner.y());
        glEnd();
    };
    glPushAttrib(GL_ENABLE_BIT | GL_CURRENT_BIT | GL_LINE_BIT);
    for (const GLenum state : {GL_LIGHTING, GL_DEPTH_TEST, GL_BLEND, GL_TEXTURE_2D, GL_LINE_SMOOTH})
        glDisable(state);
    glLineWidth(pixelRatio);
    // Dark between the dots, so that the band shows on any background.
    glColor3ub(0, 60, 70);
    outline();
    const double arm = 5 * pixelRatio;
    // At a ratio of 1 the cross is 10 pixels wide and needs a band of more than 12.5 on its
    // shorter side.
    if (TakesTouched() && std::min(box.width(), box.height()) > 2.5 * arm) {
        const QPointF center = box.center();
        glBegin(GL_LINES);
        for (const double slope : {arm, -arm}) {
            glVertex2d(center.x() - arm, center.y() - slope);
            glVertex2d(center.x() + arm, center.y() + slope);
        }
        glEnd();
    }
    glColor3ub(0, 250, 250);
    glEnable(GL_LINE_STIPPLE);
    // The pattern draws two units and skips two; the factor lengthens them on dense screens.
    glLineStipple(std::max(int(pixelRatio), 1), 0x3333);
    outline();
    glPopAttrib();
}

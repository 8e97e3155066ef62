/*
 * Paints a server and a folder at the two lower corners and, while the animation runs, a file
 * flying between them in an arc. Each step of m_flight asks for a repaint, and paintEvent turns
 * its value into a position.
 */
#include "gui/controls/transfers/LitCopyAnimation.h"

#include <QPainter>
#include <QStyle>

namespace {

constexpr int END_ICON_SIZE = 32;
constexpr int FLYING_ICON_SIZE = 22;
constexpr int FLIGHT_HEIGHT = 20;
constexpr int FLIGHT_MS = 1600;

} // namespace

CLitCopyAnimation::CLitCopyAnimation(QWidget* parent) : QWidget(parent) {
    setFixedHeight(END_ICON_SIZE + FLIGHT_HEIGHT);
    m_flight.setStartValue(0.0);
    m_flight.setEndValue(1.0);
    m_flight.setDuration(FLIGHT_MS);
    // Repeats until Stop is called.
    m_flight.setLoopCount(-1);
    connect(&m_flight, &QVariantAnimation::valueChanged, this, [this] { update(); });
}

void CLitCopyAnimation::Open() {
    m_bOpen = true;
    update();
}

void CLitCopyAnimation::paintEvent(QPaintEvent*) {
    if (!m_bOpen) return;
    QPainter painter(this);
    const auto draw = [&](QStyle::StandardPixmap icon, double along, int size) {
        // A parabola: 0 at both ends and the full FLIGHT_HEIGHT in the middle. With along at 0.5
        // the rise is 4 * 0.5 * 0.5 * 20 = 20, which puts the centre 16 pixels below the top of
        // the 52.
        const double rise = 4 * along * (1 - along) * FLIGHT_HEIGHT;
        const QPointF centre(END_ICON_SIZE / 2.0 + along * (width() - END_ICON_SIZE),
                             height() - END_ICON_SIZE / 2.0 - rise);
        const QPoint corner = centre.toPoint() - QPoint(size, size) / 2;
        style()->standardIcon(icon).paint(&painter, {corner, QSize(size, size)});
    };
    if (m_flight.state() == QAbstractAnimation::Running)
        draw(QStyle::SP_FileIcon, m_flight.currentValue().toDouble(), FLYING_ICON_SIZE);
    draw(QStyle::SP_DriveNetIcon, 0, END_ICON_SIZE);
    draw(QStyle::SP_DirIcon, 1, END_ICON_SIZE);
}

#pragma once

#include <QPoint>
#include <Qt>

#include <cstdint>

/// What the mouse and the keys beside it were doing when something happened. Whoever is handed
/// input in a viewport gets it so: viewport, navigator, selection manager, tools.
struct LitMouse {
    /// Device pixels from the upper left corner of the viewport's window.
    QPoint m_point;
    /// Buttons that are down after the event.
    Qt::MouseButtons m_buttons = Qt::NoButton;
    Qt::KeyboardModifiers m_keys = Qt::NoModifier;
    /// In milliseconds, by the window system's clock: a busy program hears of it later.
    std::uint32_t m_nTime = 0;
};

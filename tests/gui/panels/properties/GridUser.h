#pragma once

#include "gui/panels/properties/LitPropListCtrl.h"
#include "gui/panels/properties/rows/LitPropItem.h"
#include "tests/support/RealInput.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QSlider>

#include <gtest/gtest.h>

/// Works a property grid in an active window by key and mouse events.
class GridUser {
public:
    explicit GridUser(CLitPropListCtrl& grid) : m_grid(grid) {}

    /// The row's control or a part of it, after the row has been scrolled into view.
    template <class Control = QWidget>
    Control& Reach(const QString& key) {
        // What is to be shown comes a little later.
        const bool isShown =
            waitFor([&] { return !m_grid.IsUpdateWanted() && m_grid.FindItem(key); });
        if (!isShown) throw std::runtime_error("no row for " + key.toStdString());
        CLitPropItem* const item = m_grid.FindItem(key);
        m_grid.ExpandAll(true);
        m_grid.scrollTo(m_grid.FindRow(item));
        auto* const whole = dynamic_cast<Control*>(item->GetControl());
        return whole ? *whole : *item->GetControl()->findChild<Control*>();
    }

    /// Makes the row current, and types while the list has the focus.
    void Type(const QString& key, const QString& text, int lastKey = Qt::Key_Return) {
        Reach(key);
        m_grid.setFocus();
        m_grid.SetCurrentRow(m_grid.FindItem(key));
        for (const QChar character : text)
            Press(character == u' ' ? Qt::Key_Space : Qt::Key_unknown, character);
        if (lastKey) Press(lastKey);
    }

    static void Press(int key, const QString& text = {}) {
        for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            QKeyEvent event(type, key, Qt::NoModifier, text);
            QApplication::sendEvent(QApplication::focusWidget(), &event);
        }
    }

    static void SendMouse(QWidget& window, QEvent::Type type, const QPoint& point) {
        QMouseEvent event(type, point, window.mapToGlobal(point),
                          type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton,
                          type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, {});
        QApplication::sendEvent(&window, &event);
    }

    /// Moves the thumb to these shares of its way, and calls `between` at each.
    void Drag(const QString& key, std::initializer_list<double> shares,
              const std::function<void()>& between = {}) {
        auto& slider = Reach<QSlider>(key);
        slider.setSliderDown(true);
        for (const double share : shares) {
            slider.setSliderPosition(int(share * slider.maximum()));
            QApplication::processEvents();
            if (between) between();
        }
        slider.setSliderDown(false);
    }

private:
    CLitPropListCtrl& m_grid;
};

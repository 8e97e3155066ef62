#pragma once

#include <QDockWidget>

/// A pane that docks at the sides of a frame, can be resized, and holds one window.
class CLitSizingControlBar : public QDockWidget {
public:
    /// The name is that under which a frame keeps its place.
    CLitSizingControlBar(const QString& title, const QString& name, QWidget* parent = nullptr);

    /// Makes the content; false when there is none.
    bool Create();

protected:
    /// Null without content.
    virtual QWidget* CreateChild() { return nullptr; }
};

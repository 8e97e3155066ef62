#pragma once

#include <QDockWidget>

#include <functional>

/// A pane that docks at the sides of a frame, can be resized, and holds one window.
class CLitSizingControlBar : public QDockWidget {
public:
    /// The name is that under which a frame keeps its place.
    CLitSizingControlBar(const QString& title, const QString& name, QWidget* parent = nullptr);

    /// Makes the content; false when there is none.
    bool Create();

    /// Called when the user has closed the pane by its own button.
    void SetCloseHandler(std::function<void()> handler) { m_onClose = std::move(handler); }

protected:
    /// Null without content.
    virtual QWidget* CreateChild() { return nullptr; }

    void closeEvent(QCloseEvent* event) override;

private:
    std::function<void()> m_onClose;
};

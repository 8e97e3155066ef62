#pragma once

#include "Page.h"

#include <QWidget>

#include <functional>
#include <memory>

/// The place of one control on a page: what the control knows of its container. While the control
/// isn't active it has no window, and is drawn.
class ControlHolder : public QWidget, public platform::Site {
public:
    ControlHolder(const Page& page, const QUrl& base, const Page::Object& object);
    ~ControlHolder() override;

    /// Null when the class couldn't be created.
    const std::shared_ptr<platform::Control>& control() const { return m_control; }
    const QString& id() const { return m_object.id; }
    void setActive(bool active);
    bool isActive() const { return m_window != nullptr; }
    void setEventsFrozen(bool frozen) { m_frozen = frozen; }
    void setBackColor(const QColor& color);
    /// The element with the control's present settings.
    Page::Object save();
    /// Asks the control's window, which may ask the user. Where work waits for a window, it gets
    /// one.
    bool mayClose();
    /// What was saved in the control lies in the page alone.
    bool hasWorkForPage() const { return m_control && m_control->hasWorkForContainer(); }
    /// The control's pages, with what the user wants to change.
    void showPropertyPages();

    /// Called when the control has something new to save.
    std::function<void()> modified;

    QWidget* parentWidget() const override { return const_cast<ControlHolder*>(this); }
    std::optional<QColor> ambientBackColor() const override;
    QUrl baseAddress() const override { return m_base; }
    bool eventsFrozen() const override { return m_frozen; }
    void onModified() override;
    void onPictureChanged() override { update(); }
    void onUiActivated(bool active) override;

protected:
    void resizeEvent(QResizeEvent*) override;
    void paintEvent(QPaintEvent*) override;
    QSize sizeHint() const override;

private:
    QRect inside() const;

    Page::Object m_object;
    QColor m_color;
    QUrl m_base;
    std::shared_ptr<platform::Control> m_control;
    QWidget* m_window = nullptr;
    QString m_failure;
    bool m_frozen = false;
    bool m_uiActive = false;
};

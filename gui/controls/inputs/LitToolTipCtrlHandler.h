#pragma once

#include <QPoint>
#include <QString>

class QWidget;

/// A control that shows a label near the pointer while the user drags.
class CLitToolTipCtrlHandler {
public:
    virtual ~CLitToolTipCtrlHandler() = default;

    /// Whenever the label's text or place changes. The label stays on the screen.
    void ShowTrackToolTip(QWidget& owner);
    void HideTrackToolTip();

protected:
    /// Of the label's top left corner on the screen; above the pointer by default.
    virtual QPoint GetTrackToolTipPos() const;
    virtual QString GetTrackToolTipLabel() const = 0;

private:
    bool m_bShown = false;
};

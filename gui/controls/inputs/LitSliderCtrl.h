#pragma once

#include "gui/controls/frame/LitWidgetDrag.h"
#include "gui/controls/inputs/LitStateCtrlEx.h"
#include "gui/controls/inputs/LitToolTipCtrlHandler.h"

#include <QSlider>

#include <functional>

/// A slider for a number in any range, at first 0 to 100. It has no thumb while it is
/// indeterminate, which it is until it gets a value.
class CLitSliderCtrl : public QSlider,
                       public CLitToolTipCtrlHandler,
                       public CLitStateCtrlEx,
                       public LitIDraggedWidget {
public:
    explicit CLitSliderCtrl(QWidget* parent = nullptr);

    void SetValueRange(float minimum, float maximum);
    float GetMinimum() const { return m_fMin; }
    float GetMaximum() const { return m_fMax; }
    /// Values are whole numbers, as they are at first.
    void SetIntegerValues(bool on);
    float GetValue() const;
    /// Reports no change.
    void SetValue(float value);
    /// Of the thumb, for a value.
    int ToPosition(float value) const;
    void SetDeterminate(bool determinate) override;
    /// Shows the value above the thumb while it is dragged.
    void SetValueTip(bool on) { m_bValueTip = on; }
    char m_cDecimalSign = '.';

    /// Without it only the end of a drag is reported.
    bool m_bNotifyWhileTracking = true;
    /// The user has moved the thumb; `done` is false while it is still held.
    std::function<void(float value, bool done)> m_onChanged;
    /// The user has given up a drag, and the former value is shown again. Without it that value is
    /// reported like any other.
    std::function<void()> m_onTakenBack;

    bool IsDragged() const override { return isSliderDown(); }
    void TakeBackDrag() override;

    QString GetTrackToolTipLabel() const override;

protected:
    virtual void OnValueChanged(bool done);

    QPoint GetTrackToolTipPos() const override;
    void mousePressEvent(QMouseEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void OnMoved();
    void UpdateSteps();
    QRect GetThumbRect() const;

    float m_fMin = 0;
    float m_fMax = 100;
    bool m_bIntegerValues = true;
    bool m_bValueTip = false;
    bool m_bDragged = false; // the release ends an edit
    /// Before the press.
    struct {
        int m_nPosition = 0;
        bool m_bDeterminate = false;
    } m_former;
};

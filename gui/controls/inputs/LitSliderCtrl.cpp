/*
 * Maps a range of float values onto the integer positions of a QSlider and back. What the user
 * does arrives through the slider's signals in OnMoved, which reports the value as final or, while
 * the thumb is held, as preliminary. Changes made by the program block these signals, so they are
 * not reported. A press remembers the former state, from which TakeBackDrag restores it.
 */
#include "gui/controls/inputs/LitSliderCtrl.h"

#include <QAccessibleWidget>
#include <QMouseEvent>
#include <QSignalBlocker>
#include <QStyleOptionSlider>
#include <QStylePainter>
#include <QToolTip>

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr int SLIDER_STEPS = 1000;

/// Tells screen readers the value, not where the thumb is.
class SliderReader : public QAccessibleWidget, public QAccessibleValueInterface {
public:
    explicit SliderReader(CLitSliderCtrl& slider)
        : QAccessibleWidget(&slider, QAccessible::Slider), m_slider(slider) {}

    // Null for other objects lets Qt go on to its other factories.
    static QAccessibleInterface* Create(const QString&, QObject* object) {
        auto* const slider = dynamic_cast<CLitSliderCtrl*>(object);
        return slider ? new SliderReader(*slider) : nullptr;
    }

    void* interface_cast(QAccessible::InterfaceType type) override {
        // The cast picks the right base before the pointer becomes void*; with two bases their
        // addresses differ.
        return type == QAccessible::ValueInterface ? static_cast<QAccessibleValueInterface*>(this)
                                                   : QAccessibleWidget::interface_cast(type);
    }
    QString text(QAccessible::Text kind) const override {
        return kind == QAccessible::Value ? m_slider.GetTrackToolTipLabel()
                                          : QAccessibleWidget::text(kind);
    }
    QVariant currentValue() const override { return m_slider.GetValue(); }
    void setCurrentValue(const QVariant& value) override {
        // Signals stay on here, so a change by a screen reader is reported as a finished edit.
        m_slider.setValue(m_slider.ToPosition(value.toFloat()));
    }
    QVariant minimumValue() const override { return m_slider.GetMinimum(); }
    QVariant maximumValue() const override { return m_slider.GetMaximum(); }
    QVariant minimumStepSize() const override {
        // The value of one position: 1 for 0 to 100 in 100 steps, 0.001 for real numbers from 0 to
        // 1 in 1000.
        return (m_slider.GetMaximum() - m_slider.GetMinimum()) / float(m_slider.maximum());
    }

private:
    CLitSliderCtrl& m_slider;
};

/// After a key the tip stays until the pointer or the focus leaves.
bool IsTipShown(const CLitSliderCtrl& slider) {
    // The application has a single tip, so the text is compared to tell this slider's from
    // another's.
    return slider.hasFocus() && QToolTip::isVisible() &&
           QToolTip::text() == slider.GetTrackToolTipLabel();
}

} // namespace

CLitSliderCtrl::CLitSliderCtrl(QWidget* parent) : QSlider(Qt::Horizontal, parent) {
    QAccessible::installFactory(&SliderReader::Create); // once
    UpdateSteps();
    connect(this, &QSlider::valueChanged, this, [this] { OnMoved(); });
    connect(this, &QSlider::sliderPressed, this, [this] {
        if (m_bValueTip) ShowTrackToolTip(*this);
    });
    connect(this, &QSlider::sliderReleased, this, [this] {
        HideTrackToolTip();
        // A press that moves nothing is no edit.
        if (std::exchange(m_bDragged, false)) OnValueChanged(true);
    });
}

// Whole numbers have a position each, so that every press of a key changes the value.
void CLitSliderCtrl::UpdateSteps() {
    const float span = m_fMax - m_fMin;
    const bool few = m_bIntegerValues && span <= SLIDER_STEPS;
    // A new range may move the position, which must not pass for an edit.
    const QSignalBlocker quiet(this);
    // At least 1, because GetValue divides by the maximum. Whole numbers from 0 to 5000 exceed the
    // steps and lie 5 apart.
    setRange(0, few ? std::max(1, int(std::lround(span))) : SLIDER_STEPS);
    setSingleStep(few ? 1 : SLIDER_STEPS / 100);
    setPageStep(std::max(1, maximum() / 10));
}

void CLitSliderCtrl::SetValueRange(float minimum, float maximum) {
    m_fMin = minimum;
    m_fMax = maximum;
    UpdateSteps();
}

void CLitSliderCtrl::SetIntegerValues(bool on) {
    m_bIntegerValues = on;
    UpdateSteps();
}

float CLitSliderCtrl::GetValue() const {
    // In doubles, so that large limits lose little. Position 250 of 1000 in a range from 0 to 1
    // gives 0.25. Halves are rounded up, also below zero: -2.5 becomes -2.
    const double exact = m_fMin + (double(m_fMax) - m_fMin) * value() / maximum();
    return float(m_bIntegerValues ? std::floor(exact + 0.5) : exact);
}

int CLitSliderCtrl::ToPosition(float value) const {
    if (m_bIntegerValues) value = std::floor(value + 0.5f);
    // Whole numbers from 10 to 20 have 10 steps: 12.6 is rounded to 13, its share is 0.3 and its
    // position 3. Values outside the range end at the nearer limit, and the test for the maximum
    // also covers an empty range, where the share would be no use.
    const double share = value > m_fMin ? (double(value) - m_fMin) / (double(m_fMax) - m_fMin) : 0;
    return value >= m_fMax ? maximum() : int(std::lround(share * maximum()));
}

void CLitSliderCtrl::SetValue(float value) {
    // Asked before the value changes, since the tip is recognised by the label of the present
    // value.
    const bool hasTip = IsTipShown(*this);
    SetDeterminate(true);
    const QSignalBlocker quiet(this);
    setValue(ToPosition(value));
    if (hasTip) ShowTrackToolTip(*this);
}

void CLitSliderCtrl::SetDeterminate(bool determinate) {
    // This too must come before the position is reset, or the label would no longer match the tip.
    if (!determinate && IsTipShown(*this)) HideTrackToolTip();
    CLitStateCtrlEx::SetDeterminate(determinate);
    // Without this the reset would reach OnMoved, which makes the control determinate again.
    const QSignalBlocker quiet(this);
    if (!determinate) setValue(0);
    update();
}

void CLitSliderCtrl::OnMoved() {
    SetDeterminate(true);
    if (m_bValueTip) ShowTrackToolTip(*this);
    // Keys, the wheel and clicks beside the thumb don't hold it, so each of their changes is final
    // at once.
    if (!isSliderDown()) return OnValueChanged(true);
    m_bDragged = true;
    if (m_bNotifyWhileTracking) OnValueChanged(false);
}

void CLitSliderCtrl::OnValueChanged(bool done) {
    if (m_onChanged) m_onChanged(GetValue(), done);
}

QRect CLitSliderCtrl::GetThumbRect() const {
    QStyleOptionSlider option;
    initStyleOption(&option);
    return style()->subControlRect(QStyle::CC_Slider, &option, QStyle::SC_SliderHandle, this);
}

QString CLitSliderCtrl::GetTrackToolTipLabel() const {
    return QString::number(GetValue(), 'f', m_bIntegerValues ? 0 : 2)
        .replace(u'.', QLatin1Char(m_cDecimalSign));
}

QPoint CLitSliderCtrl::GetTrackToolTipPos() const {
    // The 8 pixels stand for the tip's borders. A text 30 wide makes a label of 38, which starts
    // 19 pixels left of the thumb's centre and ends at the control's top edge.
    const QSize label = fontMetrics().size(0, GetTrackToolTipLabel()) + QSize(8, 8);
    return mapToGlobal(QPoint(GetThumbRect().center().x() - label.width() / 2, -label.height()));
}

void CLitSliderCtrl::TakeBackDrag() {
    HideTrackToolTip();
    const bool moved = std::exchange(m_bDragged, false);
    {
        // Letting go of the thumb emits sliderReleased, and the old position valueChanged; either
        // would report the drag that is being given up.
        const QSignalBlocker quiet(this);
        setSliderDown(false);
        setValue(m_former.m_nPosition);
    }
    SetDeterminate(m_former.m_bDeterminate);
    if (!moved) return;
    if (m_onTakenBack)
        m_onTakenBack();
    else
        OnValueChanged(true);
}

void CLitSliderCtrl::mousePressEvent(QMouseEvent* event) {
    // A second button pressed during a drag must not replace the state from before it.
    if (!isSliderDown()) m_former = {value(), IsDeterminate()};
    if (!IsDeterminate() && event->button() == Qt::LeftButton) {
        // The thumb appears under the pointer, and the press takes hold of it.
        const int thumb = GetThumbRect().width();
        const QSignalBlocker quiet(this);
        // Half a thumb is taken off so that its centre lands under the pointer. With a width of
        // 210, a thumb of 10 and 100 steps, a press at 55 gives place 50 of 200, thus position 25.
        setValue(QStyle::sliderValueFromPosition(0, maximum(), event->pos().x() - thumb / 2,
                                                 width() - thumb, isRightToLeft()));
        SetDeterminate(true);
        // The press itself has set a value, so the release reports it even if the pointer hasn't
        // moved.
        m_bDragged = true;
    }
    QSlider::mousePressEvent(event);
}

void CLitSliderCtrl::paintEvent(QPaintEvent* event) {
    if (IsDeterminate()) return QSlider::paintEvent(event);
    QStyleOptionSlider option;
    initStyleOption(&option);
    option.subControls = QStyle::SC_SliderGroove;
    QStylePainter(this).drawComplexControl(QStyle::CC_Slider, option);
}

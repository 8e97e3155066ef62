/*
 * Ties a slider to the time of the document's animation, in both directions. Presses, moves and
 * releases of the thumb become BeginDrag, Drag and EndDrag: the first makes a command that
 * remembers the start, the second only sets the time, and the third records the command if it
 * changes anything. A turn of the wheel ends in EndDrag too, where further turns extend the step
 * in m_wheelStep. Changes from elsewhere arrive through the observer methods and move the thumb.
 */
#include "gui/player/LitTimelineDlg.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/object/LitObserve.h"
#include "gui/controls/frame/LitWidgetDrag.h"
#include "gui/player/LitPWFrameWnd.h"
#include "gui/player/LitTypingPause.h"
#include "platform/Texts.h"

#include <QMouseEvent>
#include <QScopedValueRollback>
#include <QSlider>
#include <QStyle>
#include <QStyleOptionSlider>

#include <algorithm>

namespace {

constexpr int TEXT_TIMELINE = 13933;
constexpr int MINIMUM_WIDTH = 200;

} // namespace

/// The thumb comes to where it is pressed, and the mouse has it at once.
class CLitTimelineDlg::Slider : public QSlider, public LitIDraggedWidget {
public:
    explicit Slider(CLitTimelineDlg& owner) : QSlider(Qt::Horizontal, &owner), m_owner(owner) {
        // Time runs that way in every language, as the arrows of playback do.
        setLayoutDirection(Qt::LeftToRight);
    }

    bool IsDragged() const override { return m_owner.IsDragging(); }
    void TakeBackDrag() override { m_owner.CancelDrag(); }
    bool IsWheelTurning() const { return m_bWheel; }

protected:
    void mousePressEvent(QMouseEvent* event) override {
        QStyleOptionSlider option;
        initStyleOption(&option);
        const QRect thumb =
            style()->subControlRect(QStyle::CC_Slider, &option, QStyle::SC_SliderHandle, this);
        if (event->button() != Qt::LeftButton || thumb.contains(event->position().toPoint()))
            return QSlider::mousePressEvent(event);
        // The thumb's left edge can travel the width less one thumb, and half a thumb is taken off
        // to centre it. With a width of 220, a thumb of 20 and a maximum of 100, a press at 110
        // gives x = 100 of 200 and the value 50.
        const int span = width() - thumb.width();
        const int x = int(event->position().x()) - thumb.width() / 2;
        const int value = QStyle::sliderValueFromPosition(minimum(), maximum(), x, span);
        // Emits sliderPressed, so BeginDrag runs before the position changes and the change
        // arrives as sliderMoved. The base class then finds the slider down already and emits no
        // second press.
        setSliderDown(true);
        setSliderPosition(value);
        // Now it is under the mouse.
        QSlider::mousePressEvent(event);
    }

    /// A short drag: the animation goes where the thumb goes.
    void wheelEvent(QWheelEvent* event) override {
        // The release below would end a drag of the mouse.
        if (isSliderDown()) return;
        // Stays set until sliderReleased has run EndDrag, which asks for it.
        const QScopedValueRollback turning(m_bWheel, true);
        setSliderDown(true);
        QSlider::wheelEvent(event);
        setSliderDown(false);
    }

private:
    CLitTimelineDlg& m_owner;
    bool m_bWheel = false;
};

CLitTimelineDlg::CLitTimelineDlg(CLitPWFrameWnd& frame)
    : CDialogBarEx(&frame), m_frame(frame), m_pSlider(new Slider(*this)) {
    setWindowTitle(platform::text(TEXT_TIMELINE));
    setObjectName(QStringLiteral("Timeline"));
    setAllowedAreas(Qt::TopToolBarArea | Qt::BottomToolBarArea);
    m_pSlider->setMinimumWidth(MINIMUM_WIDTH);
    m_pSlider->setFocusPolicy(Qt::NoFocus);
    m_pSlider->setEnabled(false);
    m_pSlider->setAccessibleName(windowTitle());
    addWidget(m_pSlider);
    connect(m_pSlider, &QSlider::sliderPressed, this, [this] { BeginDrag(); });
    connect(m_pSlider, &QSlider::sliderMoved, this, [this](int frame) { Drag(frame); });
    connect(m_pSlider, &QSlider::sliderReleased, this, [this] { EndDrag(); });
}

void CLitTimelineDlg::SetVornic(CLitVornic* core) {
    CLitVornicHandler::SetVornic(core);
    // Belongs to the former document, so it is dropped without being applied.
    m_drag = nullptr;
    Refresh();
}

void CLitTimelineDlg::Attach(CLitVornic& core, bool on) {
    LitObserve<CLitIObsCommands>(core.GetCommandManager(), this, on);
    LitObserve<CLitIObsKeyframer>(core.GetKeyframer(), this, on);
    LitObserve<CLitIObsSceneManager>(core.GetSceneManager(), this, on);
}

void CLitTimelineDlg::Refresh() {
    m_wheelStep = nullptr;
    const CLitKKeyframer* const keyframer = GetVornic() ? GetVornic()->GetKeyframer() : nullptr;
    const int end = keyframer ? keyframer->GetLastKeyTime() : 0;
    m_pSlider->setEnabled(end > 0);
    // Comes before the value, which QSlider keeps within the range: with an old maximum of 50, a
    // time of 80 would end up as 50.
    m_pSlider->setMaximum(end);
    m_pSlider->setValue(keyframer ? int(keyframer->GetTime()) : 0);
}

void CLitTimelineDlg::OnTimeChanged(CLitObject* sender, float time) {
    // Drag passes this same pointer as the sender. Handling its own change would drop m_wheelStep,
    // and further turns of the wheel would become separate steps.
    if (sender == static_cast<CLitIObsKeyframer*>(this)) return;
    m_wheelStep = nullptr;
    m_pSlider->setValue(std::max(int(time), 0));
}

void CLitTimelineDlg::OnTracksChanged(CLitObject*, const std::vector<CLitTrack*>&) {
    if (!m_bSuspended) Refresh();
}

void CLitTimelineDlg::OnUpdateEnd(CLitObject*, const std::vector<CLitActor*>&) {
    // Track changes since OnUpdateBegin were skipped; one Refresh makes up for them.
    m_bSuspended = false;
    Refresh();
}

// Dragging

void CLitTimelineDlg::BeginDrag() {
    CLitVornic* const core = GetVornic();
    // m_drag then stays null, and Drag and EndDrag do nothing.
    if (!core || !core->GetKeyframer() || !core->GetCurrentViewport()) return;
    // What is being typed belongs to the present time.
    const LitTypingPause typing(*m_frame.GetView());
    core->GetKeyframer()->Stop();
    m_drag = LitMake<CLitCmdChangeTimePos>(core->GetKeyframer());
    m_drag->SetStepping();
    // Precedes the change of mode and the first Drag, so it meets the document as it was.
    m_drag->CaptureEarly();
    core->ChangeMode(LitVornicMode::LIT_ANIMATION_MODE);
    Drag(m_pSlider->sliderPosition());
}

void CLitTimelineDlg::Drag(int frame) {
    if (!m_drag) return;
    CLitVornic& core = *GetVornic();
    const CLitNavigator::Stepping stepping(core);
    // Only the current viewport is drawn during a drag; the others follow with RedrawAll at its
    // end.
    core.GetViewportManager()->PushRedrawLockAll(true);
    core.GetKeyframer()->SetTimePos(float(frame), static_cast<CLitIObsKeyframer*>(this), true);
    core.GetViewportManager()->PopRedrawLockAll();
    if (CLitViewport* const viewport = core.GetCurrentViewport()) viewport->DrawSoon();
}

void CLitTimelineDlg::CancelDrag() {
    // Emptied first: setSliderDown(false) emits sliderReleased, and EndDrag would otherwise record
    // the drag that is being cancelled.
    const LitRef<CLitCmdChangeTimePos> command = std::exchange(m_drag, nullptr);
    if (!command) return;
    m_pSlider->setSliderDown(false);
    command->Swap();
    command->Apply();
    GetVornic()->RedrawAll();
}

void CLitTimelineDlg::EndDrag() {
    if (!m_drag) return;
    CLitVornic& core = *GetVornic();
    const LitRef<CLitCmdChangeTimePos> command = std::exchange(m_drag, nullptr);
    command->SetFrame(m_pSlider->value());
    command->SetSource(static_cast<CLitIObsKeyframer*>(this));
    // Turning from 10 to 12 records a step; turning on to 14 only gives that step the frame 14, so
    // one undo leads back to 10.
    if (m_pSlider->IsWheelTurning() && m_wheelStep) {
        m_wheelStep->SetFrame(command->GetFrame());
        // Back where it began.
        if (!m_wheelStep->ChangesAnything()) core.GetCommandManager()->TakeBack();
    } else if (command->ChangesAnything()) {
        core.GetCommandManager()->PushCommand(command);
        // Set after the push, since OnHistoryChanging clears m_wheelStep when the history reports
        // a change.
        if (m_pSlider->IsWheelTurning()) m_wheelStep = command;
    }
    core.RedrawAll();
}

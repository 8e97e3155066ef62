#include "engine/animation/LitKeyframer.h"

#include "engine/animation/LitMotions.h"
#include "engine/scene/tree/LitAssyGroup.h"
#include "platform/KeyNames.h"

#include <QApplication>
#include <QEventLoop>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QScopedValueRollback>
#include <QScreen>
#include <QTimer>
#include <QWidget>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <memory>
#include <utility>

using Clock = std::chrono::steady_clock;
using Seconds = std::chrono::duration<double>;

namespace {

/// As often as the screen can show a new picture.
Seconds GetPicturePeriod() {
    const QScreen* const screen = qGuiApp ? QGuiApplication::primaryScreen() : nullptr;
    const double rate = screen ? screen->refreshRate() : 0.0;
    return Seconds(1.0 / (rate >= 20.0 ? rate : 60.0));
}

enum class Interruption { NONE, PAUSE, STOP };

/// Keys that steer playback and the camera leave the animation running, and so do the system's:
/// whoever is asked on closing may stay.
Interruption GetInterruption(const QKeyEvent& event) {
    const Qt::KeyboardModifiers modifiers = event.modifiers();
    if (event.isAutoRepeat()) return Interruption::NONE;
    if (modifiers & Qt::AltModifier && !(modifiers & Qt::ControlModifier))
        return Interruption::NONE;
    switch (platform::commandKey(event)) {
    case 0:
    case Qt::Key_unknown:
    case Qt::Key_Control:
    case Qt::Key_Alt:
    case Qt::Key_AltGr:
    case Qt::Key_Shift:
    case Qt::Key_F10:
    case Qt::Key_Space:
    case Qt::Key_Up:
    case Qt::Key_Down:
    case Qt::Key_S:
        return Interruption::NONE;
    case Qt::Key_Escape:
        return Interruption::STOP;
    default:
        return Interruption::PAUSE;
    }
}

} // namespace

/// One playback: shows a picture after the other from a timer, by the clock, and watches what the
/// user does meanwhile.
class CLitKeyframer::Playback : public QObject, public std::enable_shared_from_this<Playback> {
public:
    explicit Playback(CLitKeyframer& keyframer) : m_keyframer(keyframer) {
        m_timer.setSingleShot(true);
        m_timer.setTimerType(Qt::PreciseTimer);
        connect(&m_timer, &QTimer::timeout, this, &Playback::Tick);
    }

    void StopAt(float target) {
        m_bStopsAtTarget = true;
        m_fTarget = target;
    }

    void Begin(float from, std::int32_t start, std::int32_t end) {
        m_nStart = start;
        m_nEnd = end;
        m_fBase = from;
        m_began = m_shown = m_due = Clock::now();
        m_timer.start(0);
        qApp->installEventFilter(this);
    }
    /// There is nothing to play. Who begins again when it ends does so from the event loop, too.
    void BeginEnd() {
        m_bHasPictures = false;
        m_timer.start(0);
    }

    std::int32_t GetTarget() const { return m_bStopsAtTarget ? std::int32_t(m_fTarget) : -1; }
    /// Goes off for each picture.
    const QTimer& GetTimer() const { return m_timer; }

    /// Whoever stops playback may have started another one.
    bool IsCurrent() const {
        return m_keyframer.m_bPlaying && m_keyframer.m_playback.get() == this;
    }

    bool eventFilter(QObject* receiver, QEvent* event) override {
        if (!IsCurrent()) return false;
        const Interruption interruption = Judge(*event);
        if (interruption == Interruption::NONE) return false;
        if (event->type() != QEvent::Quit &&
            (m_keyframer.IsInDialogOrMenu() ||
             (m_keyframer.m_inputTest && !m_keyframer.m_inputTest(*receiver, *event))))
            return false;
        const std::shared_ptr<Playback> held = shared_from_this();
        const LitRef<CLitKeyframer> keyframer(&m_keyframer);
        const bool isEscape = IsEscape(*event);
        if (isEscape && event->type() == QEvent::ShortcutOverride) {
            event->accept(); // no command takes the key, which comes next
            return true;
        }
        if (interruption == Interruption::PAUSE) {
            m_keyframer.Stop(true);
            m_keyframer.ArmAutoPlay();
        } else {
            m_keyframer.Interrupt();
        }
        m_timer.start(0);
        // Escape ends one thing; anything else does what it always does.
        return isEscape;
    }

private:
    static bool IsEscape(const QEvent& event) {
        const auto* const key = dynamic_cast<const QKeyEvent*>(&event);
        return key && key->key() == Qt::Key_Escape;
    }

    Interruption Judge(const QEvent& event) const {
        switch (event.type()) {
        // Comes before KeyPress, and instead of it for the keys of commands.
        case QEvent::ShortcutOverride:
        case QEvent::KeyPress:
            return GetInterruption(static_cast<const QKeyEvent&>(event));
        case QEvent::NonClientAreaMouseButtonPress:
        case QEvent::NonClientAreaMouseButtonDblClick:
            return Interruption::PAUSE;
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease: {
            const auto& click = static_cast<const QMouseEvent&>(event);
            const bool pauses = click.button() == Qt::LeftButton && m_keyframer.m_clickTest &&
                                m_keyframer.m_clickTest(click.globalPosition().toPoint(),
                                                        event.type() == QEvent::MouseButtonPress);
            return pauses ? Interruption::PAUSE : Interruption::NONE;
        }
        case QEvent::Quit:
            return Interruption::STOP;
        default:
            return Interruption::NONE;
        }
    }

    void Tick() {
        const std::shared_ptr<Playback> held = shared_from_this();
        const LitRef<CLitKeyframer> keyframer(&m_keyframer);
        const QScopedValueRollback telling(m_keyframer.m_bTelling, true);
        const Clock::time_point now = Clock::now();
        // Nor is the end told then: who hears of it may go elsewhere.
        if (m_keyframer.IsInDialogOrMenu()) {
            StandStill(now);
        } else if (!m_bHasPictures || !IsCurrent() || !ShowNext(now) || !IsCurrent()) {
            if (m_keyframer.m_playback == held) m_keyframer.EndPlayback();
            return;
        }
        Measure(now);
        m_due = std::max(m_due + std::chrono::duration_cast<Clock::duration>(m_period), now);
        const auto wait =
            std::chrono::duration_cast<std::chrono::milliseconds>(m_due - Clock::now());
        m_timer.start(std::max(wait, std::chrono::milliseconds(0)));
    }

    void StandStill(Clock::time_point now) {
        m_fBase = m_keyframer.m_fTime;
        m_began = now;
    }

    /// False when the animation has reached its end.
    bool ShowNext(Clock::time_point now) {
        CLitKeyframer& keyframer = m_keyframer;
        const bool isMoved = std::exchange(keyframer.m_bRebaseClock, false);
        if (std::exchange(m_bBeginsAgain, false) || isMoved) StandStill(now);
        // Who stops it later returns to where it was moved to, whatever was played since.
        if (isMoved) keyframer.m_fPlayStart = m_fBase;
        const float present = keyframer.m_fTime;
        const bool reverse = keyframer.m_bReverse;
        float next = LimitStep(present, GetTimeAt(now));

        if (m_bStopsAtTarget &&
            (reverse ? next <= m_fTarget || next > present : next >= m_fTarget || next < present)) {
            keyframer.SetTimePos(m_fTarget, &keyframer, true);
            return false;
        }
        bool goesOn = true;
        if (!reverse && (next < present || (!s_bLooping && next >= float(m_nEnd)))) {
            goesOn = s_bLooping;
            if (!goesOn) next = float(m_nEnd);
        } else if (reverse && next == float(m_nStart)) {
            // A pulse may pause at the first frame.
            goesOn = s_bLooping && keyframer.m_nPauseFrame == -1;
            if (goesOn) next = float(m_nEnd);
            m_bBeginsAgain |= goesOn;
        }

        keyframer.m_bInPlayStep = true;
        keyframer.SetTimePos(next, &keyframer, true);
        keyframer.m_bInPlayStep = false;
        return goesOn;
    }

    /// By the clock, beginning again behind the end.
    float GetTimeAt(Clock::time_point now) {
        const double passed = Seconds(now - m_began).count() * m_keyframer.m_nFPS;
        const double time =
            m_keyframer.m_bReverse ? m_fBase - passed : std::max(m_fBase + passed, 0.0);
        const auto next = float(std::fmod(time, m_nEnd + 1.0));
        if (next >= float(m_nStart)) return next;
        m_bBeginsAgain = true;
        return float(m_nStart);
    }

    /// A slow machine shows the animation slower rather than in leaps.
    float LimitStep(float present, float next) const {
        const auto start = float(m_nStart), end = float(m_nEnd);
        const auto limit = float(m_keyframer.m_nInterFramesMax);
        if (m_keyframer.m_bReverse) {
            const float step = next <= present ? present - next : end + present - next;
            if (step <= limit) return next;
            return present < limit ? end : present - limit;
        }
        if (present < start) return next;
        const float step = next >= present ? next - present : next - start + end - present;
        if (step <= limit) return next;
        return present + limit > end ? start : present + limit;
    }

    void Measure(Clock::time_point now) {
        const double passed = Seconds(now - m_shown).count();
        m_shown = now;
        CLitKeyframer& keyframer = m_keyframer;
        keyframer.m_fMeasuredFPS = passed > 0.001 ? float(1.0 / passed) : float(keyframer.m_nFPS);
    }

    CLitKeyframer& m_keyframer;
    std::int32_t m_nStart = 0;
    std::int32_t m_nEnd = 0;
    bool m_bHasPictures = true;
    bool m_bStopsAtTarget = false;
    float m_fTarget = 0.0f;

    // The clock: this frame was shown at that moment.
    float m_fBase = 0.0f;
    Clock::time_point m_began;
    // The next picture is the first of another round.
    bool m_bBeginsAgain = false;

    const Seconds m_period = GetPicturePeriod();
    Clock::time_point m_due;
    Clock::time_point m_shown;

    QTimer m_timer;
};

void CLitKeyframer::Start(bool stopAtMarker, bool reverse, std::int32_t startFrame,
                          std::int32_t endFrame) {
    if (m_bPlaying) return;
    const LitRef<CLitKeyframer> held(this);
    const QScopedValueRollback telling(m_bTelling, true);
    // One that was stopped a moment ago goes on as this one: nobody has heard of its end, and who
    // did now might start a third in place of what was asked for.
    const bool isNews = !m_playback;
    const auto playback = m_playback = std::make_shared<Playback>(*this);
    if (isNews) Send(&CLitIObsKeyframer::OnPlayBegin, this, m_fTime);
    // Who hears of it may have started another one.
    if (m_playback != playback) return;
    DisarmAutoPlay();
    m_nStopFrame = -1;
    // Backwards, the key at which a pulse pauses may still lie ahead.
    if (!reverse || m_fTime <= float(m_nPauseFrame)) m_nPauseFrame = -1;
    const std::int32_t last = GetLastKeyTime();
    if (last == 0) {
        // Nothing moves on the way there.
        if (!reverse && endFrame != -1) SetTimePos(float(endFrame), this, true);
        return playback->BeginEnd();
    }

    ReturnToAnimation();
    m_bPlaying = true;
    m_bReverse = reverse;
    m_fPlayStart = m_fTime;
    ResetKeyCaches(false);
    m_motions.reset();
    std::int32_t end = endFrame == -1 ? last : endFrame;
    std::int32_t target = reverse ? 0 : end;
    if (stopAtMarker && (reverse || endFrame == -1)) {
        const std::int32_t marker = reverse ? GetPreviousMarkerTime() : GetNextMarkerTime();
        if (marker != std::int32_t(m_fTime)) target = marker;
        // It may stand behind the last key.
        if (!reverse) end = std::max(end, target);
    }
    RestoreTouchedObjects();
    ApplyTimeChange(-1, m_fTime);

    if (m_playback != playback) return;
    const float base = reverse && m_fTime >= float(end) ? float(end) - 1 : m_fTime;
    if (!m_bPlaying || base >= float(end)) return playback->BeginEnd();
    if (stopAtMarker) playback->StopAt(float(target));
    m_bRebaseClock = false;
    playback->Begin(base, startFrame == -1 ? 0 : startFrame, end);
}

void CLitKeyframer::EndPlayback() {
    const std::shared_ptr<Playback> playback = m_playback;
    const bool isElsewhere = m_nStopFrame != -1 && m_fTime != float(m_nStopFrame);
    if (isElsewhere && !m_bRebaseClock && !m_bKeepPosition) StayAt(m_nStopFrame);
    // Who hears of that may have started the next one.
    if (m_playback != playback) return;
    if (std::exchange(m_bPlaying, false)) {
        // At its end, what is hidden or transparent gets the values of that moment, too.
        CLitModifiableSet resting;
        for (const LitRef<CLitModifiable>& object : m_animated) {
            const auto* const group = dynamic_cast<const CLitAssyGroup*>(object.get());
            if ((!object->IsShown() || (group && group->GetAlpha() == 0)) &&
                !m_touched.contains(object))
                resting.insert(object);
        }
        if (!resting.empty()) ApplyTimeChangeToSet(resting, -1, m_fTime);
    }
    m_playback = nullptr;
    Send(&CLitIObsKeyframer::OnPlayEnd, this, m_fTime);
}

void CLitKeyframer::Play(bool stopAtMarker, bool reverse, std::int32_t startFrame,
                         std::int32_t endFrame) {
    if (m_bPlaying) return;
    Start(stopAtMarker, reverse, startFrame, endFrame);
    WaitForEnd();
}

void CLitKeyframer::WaitForEnd(bool evenEndless) {
    const auto isInVain = [&] { return !evenEndless && IsEndless(); };
    if (!m_playback || m_bTelling || isInVain()) return;
    QEventLoop loop;
    QObject::connect(m_playback.get(), &QObject::destroyed, &loop, &QEventLoop::quit);
    // Looping may be switched on at any time.
    QObject::connect(&m_playback->GetTimer(), &QTimer::timeout, &loop, [&] {
        if (isInVain()) loop.quit();
    });
    loop.exec();
}

std::int32_t CLitKeyframer::GetPlaybackTarget() const {
    return m_bPlaying ? m_playback->GetTarget() : -1;
}

bool CLitKeyframer::IsEndless() const {
    return m_bPlaying && s_bLooping && GetPlaybackTarget() == -1;
}

bool CLitKeyframer::IsInPlayer(const QWidget* widget) const {
    return widget && (!m_inputTest || m_inputTest(*widget, QEvent(QEvent::None)));
}

bool CLitKeyframer::IsInDialog() const { return IsInPlayer(QApplication::activeModalWidget()); }

bool CLitKeyframer::IsInDialogOrMenu() const {
    return IsInDialog() || IsInPlayer(QApplication::activePopupWidget());
}

void CLitKeyframer::StayAt(std::int32_t time) {
    m_fTime = -1.0f;
    SetTimePos(float(time), this, true);
}

void CLitKeyframer::Interrupt() {
    if (!m_bPlaying) return;
    m_bPlaying = false;
    const auto time = std::int32_t(m_fTime);
    m_fPlayStart = float(time);
    StayAt(time);
}

void CLitKeyframer::Finish() {
    const LitRef<CLitKeyframer> held(this);
    const QScopedValueRollback telling(m_bTelling, true);
    Stop();
    if (m_playback) EndPlayback();
}

void CLitKeyframer::Stop(bool keepStopFrame) {
    DisarmAutoPlay();
    if (!keepStopFrame) m_nStopFrame = -1;
    if (!m_bPlaying) return;
    m_bPlaying = false;
    m_fPlayStart = m_fTime;
    m_nStopFrame = std::int32_t(m_fTime);
    StayAt(m_nStopFrame);
}

void CLitKeyframer::PauseAt(std::int32_t frame) {
    if (m_bPlaying && m_bInTimeChange) m_nPauseFrame = std::max({frame, m_nPauseFrame, 0});
}

void CLitKeyframer::StopAndRewind() {
    DisarmAutoPlay();
    ClearStopFrame();
    if (!m_bPlaying) return;
    m_bPlaying = false;
    SetTimePos(m_fPlayStart, this, true);
}

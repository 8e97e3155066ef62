#pragma once

#include "Fennix/object/LitObject.h"

#include <QPointer>
#include <QWidget>

#include <list>
#include <utility>

class QProgressBar;

/// Who shows the progress in place of a bar.
class CLitIProgressSink : public virtual CLitObject {
public:
    virtual void SetRange(std::int32_t minimum, std::int32_t maximum) = 0;
    virtual void SetPos(std::int32_t pos) = 0;
    /// By how much of the whole it went on.
    virtual void ReportChange(float /*change*/) {}
    virtual void SetMessage(const QString& text) = 0;
};

/// Shows how far long work on the user-interface thread is, in nested steps, and lets the user
/// cancel it with Escape: an operation that answers true says so. Without a window, position and
/// message stand in the registry for another program, which can cancel there.
class CLitProgressBar : public CLitObject {
public:
    /// The bar appears in the right two thirds of the window while there are steps.
    explicit CLitProgressBar(QWidget* parent = nullptr) : m_pParent(parent) {}
    CLitProgressBar(const CLitProgressBar&) = delete;
    ~CLitProgressBar() override;

    /// True also for a step without any work. Within an exclusive step the steps inside it show
    /// nothing. A null message stands for "Process...".
    bool BeginStep(double total, const QString& message = {}, bool isExclusive = false);
    /// Shown when it makes a visible difference, or by force.
    bool SetPos(double value, bool isForced = false);
    bool Advance(double amount);
    void SetMessage(const QString& text);
    void EndStep();
    /// Ends a step without moving the bar.
    void PopStep();

    virtual bool CreateControl();
    virtual bool HasControl() const;
    virtual void SetControlPos(std::int32_t pos);
    virtual void SetControlRange(std::int32_t minimum, std::int32_t maximum);
    virtual void DestroyControl();

    /// Shows the messages: a status bar, a label or a window's title.
    void SetMessageWindow(QWidget* window) { m_pMessageWindow = window; }
    /// Not owned; null for none. With a sink, events are only handled on demand.
    void SetSink(CLitIProgressSink* sink, bool handlesEvents = false) {
        m_pSink = sink;
        m_bEventsWithSink = handlesEvents;
    }
    /// Off, the bar still moves but nothing else happens meanwhile: for work that nothing may
    /// interrupt, such as a frame. It can't be cancelled then. On at first. Returns what was set.
    bool SetHandlesEvents(bool on) { return std::exchange(m_bHandlesEvents, on); }

protected:
    /// Milliseconds of a steady clock.
    virtual std::int64_t GetTime() const;

private:
    struct Step {
        double scale;
        double done = 0;
        double last = 0;
        bool isExclusive;
    };

    bool IsSuppressed() const;
    bool HandleEvents();

    QPointer<QWidget> m_pParent;
    QPointer<QWidget> m_pMessageWindow;
    QPointer<QProgressBar> m_pControl;
    CLitIProgressSink* m_pSink = nullptr;
    bool m_bEventsWithSink = false;
    bool m_bHandlesEvents = true;
    std::list<Step> m_Steps; // the innermost first
};

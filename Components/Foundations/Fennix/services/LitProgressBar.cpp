#include "Fennix/services/LitProgressBar.h"

#include "Fennix/property/LitCmp.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/services/LitDialogHelper.h"
#include "platform/Registry.h"
#include "platform/Texts.h"

#include <QApplication>
#include <QProgressBar>
#include <QStatusBar>

#include <algorithm>
#include <chrono>

namespace {

constexpr int kProcess = 10524;
constexpr std::int32_t kRange = 4096;
constexpr std::int64_t kBetweenUpdates = 200;
constexpr std::int64_t kBetweenEvents = 2000;

std::int64_t steadyTime() {
    using namespace std::chrono;
    return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

// Of all bars: what the user sees of one, he sees of the program.
std::int64_t g_lastUpdate = steadyTime();
std::int64_t g_lastEvents = steadyTime();

platform::RegistryKey preferencesKey() {
    return platform::RegistryKey::currentUser().subkey(
        QStringLiteral("Software\\Quillon Merquel\\KavroVornic\\Preferences"));
}

void publishPos(float pos) {
    CLitPropNumerical<float> property(u"ProgressBarPos");
    property.SetValue(pos);
    property.SaveToRegistry(preferencesKey());
}

bool isCancelledElsewhere() {
    CLitProp<bool> property(u"ProgressBarCancel");
    property.LoadFromRegistry(preferencesKey());
    return property.GetValue();
}

} // namespace

CLitProgressBar::~CLitProgressBar() { delete m_pControl; }

std::int64_t CLitProgressBar::GetTime() const { return steadyTime(); }

bool CLitProgressBar::IsSuppressed() const {
    return std::any_of(m_Steps.begin(), m_Steps.end(), [this](const Step& step) {
        return step.isExclusive && &step != &m_Steps.front();
    });
}

bool CLitProgressBar::BeginStep(double total, const QString& message, bool isExclusive) {
    if (m_pParent && !m_pSink) CreateControl();
    const bool isEmpty = CLitCmp<double>::Default().IsZero(total);
    m_Steps.push_front({.scale = isEmpty ? 0 : kRange / total, .isExclusive = isExclusive});
    if (IsSuppressed()) return isEmpty;

    g_lastUpdate = GetTime();
    if (m_pSink) {
        m_pSink->SetRange(0, kRange);
        m_pSink->SetPos(0);
    } else if (HasControl()) {
        SetControlRange(0, kRange);
        SetControlPos(0);
    } else {
        publishPos(0);
    }
    SetMessage(message.isNull() ? platform::text(kProcess) : message);
    return (!m_pSink || m_bEventsWithSink) && HandleEvents();
}

bool CLitProgressBar::SetPos(double value, bool isForced) {
    if (m_Steps.empty() || IsSuppressed()) return false;
    Step& step = m_Steps.front();
    const double exact = step.scale * value;
    const std::int32_t pos = exact < kRange ? std::int32_t(std::max(exact, 0.0) + 0.5) : kRange;
    float change = float(value - step.last);
    if (!isForced) {
        if (value == step.last) return false;
        if (pos < kRange && GetTime() - g_lastUpdate < kBetweenUpdates) return false;
        if (pos == kRange && step.last == 0) return false; // over before anybody saw it begin
        if (exact < kRange && change > 0) {
            change = float(change * step.scale / kRange);
            if (change < 0.01f) return false;
        }
    }

    step.last = value;
    bool isCancelled = false;
    if (m_pSink) {
        m_pSink->ReportChange(change);
        m_pSink->SetPos(pos);
        isCancelled = m_bEventsWithSink && HandleEvents();
    } else if (HasControl()) {
        SetControlPos(pos);
        isCancelled = HandleEvents();
    } else {
        publishPos(step.scale == 0 ? float(pos) : float(pos) / kRange);
        isCancelled = isCancelledElsewhere();
    }
    g_lastUpdate = GetTime();
    return isCancelled;
}

bool CLitProgressBar::Advance(double amount) {
    if (m_Steps.empty()) return false;
    return SetPos(m_Steps.front().done += amount);
}

void CLitProgressBar::SetMessage(const QString& text) {
    if (m_pSink) {
        m_pSink->SetMessage(text);
    } else if (auto* bar = qobject_cast<QStatusBar*>(m_pMessageWindow)) {
        bar->showMessage(text);
    } else if (m_pMessageWindow) {
        if (!m_pMessageWindow->setProperty("text", text)) m_pMessageWindow->setWindowTitle(text);
    } else {
        CLitPropString property(u"ProgressBarMessage");
        property.SetValue(text);
        property.SaveToRegistry(preferencesKey());
    }
}

void CLitProgressBar::EndStep() {
    SetPos(0, true);
    PopStep();
}

void CLitProgressBar::PopStep() {
    if (!IsSuppressed()) SetMessage(QLatin1String(""));
    if (!m_Steps.empty()) m_Steps.pop_front();
    if (m_Steps.empty() && HasControl()) DestroyControl();
}

bool CLitProgressBar::CreateControl() {
    if (m_pControl || !m_pParent) return true;
    m_pControl = new QProgressBar(m_pParent);
    m_pControl->setTextVisible(false);
    const QSize room = m_pParent->size();
    const int left = room.width() / 3;
    m_pControl->setGeometry(left, 0, room.width() - left, room.height());
    return true;
}

bool CLitProgressBar::HasControl() const { return m_pControl; }

void CLitProgressBar::SetControlPos(std::int32_t pos) {
    if (!m_pControl) return;
    m_pControl->show();
    m_pControl->setValue(pos);
    m_pControl->repaint(); // the work doesn't come back to the event loop soon
}

void CLitProgressBar::SetControlRange(std::int32_t minimum, std::int32_t maximum) {
    if (m_pControl) m_pControl->setRange(minimum, maximum);
}

void CLitProgressBar::DestroyControl() { delete m_pControl; }

// True when the user pressed Escape.
bool CLitProgressBar::HandleEvents() {
    if (!qApp || !m_bHandlesEvents || GetTime() - g_lastEvents <= kBetweenEvents) return false;
    g_lastEvents = GetTime();
    CLitDialogHelper modal;
    modal.BeginModal();
    QApplication::setOverrideCursor(Qt::WaitCursor);
    QCoreApplication::processEvents(QEventLoop::AllEvents, 50);
    QApplication::restoreOverrideCursor();
    return CLitDialogHelper::WasEscapePressed();
}

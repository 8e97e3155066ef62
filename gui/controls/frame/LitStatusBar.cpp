/*
 * Shows a prompt and three lock indicators as labels in a status bar. An event filter on the whole
 * application follows the keyboard, so the indicators change whichever window of the program has
 * the keys. Colours are kept for each pane apart from its label, and RefreshPane turns them into a
 * style sheet.
 */
#include "gui/controls/frame/LitStatusBar.h"

#include "platform/Texts.h"

#include <QCoreApplication>
#include <QKeyEvent>
#include <QLabel>

namespace {

// The values are indexes into both m_panes and TEXT_INDICATORS, so their order must match.
enum Pane { PROMPT_PANE, CAPS_LOCK, NUM_LOCK, SCROLL_LOCK };
constexpr int PROMPT_MARGIN = 2;
constexpr int TEXT_READY = 57345;
constexpr int TEXT_INDICATORS[] = {0, 59137, 59138, 59139};

// Of the window system's key events.
constexpr quint32 STATE_CAPS = 0x02;
constexpr quint32 STATE_NUM = 0x10;

} // namespace

CLitStatusBar::CLitStatusBar(QWidget* parent) : QStatusBar(parent) {
    for (int pane = PROMPT_PANE; pane <= SCROLL_LOCK; ++pane) {
        auto* const label = new QLabel(this);
        m_panes.push_back(label);
        if (pane == PROMPT_PANE) {
            label->setTextFormat(Qt::PlainText);
            label->setMargin(PROMPT_MARGIN);
            // The width of a long prompt is ignored, so that it can't force the frame to grow.
            label->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
            addWidget(label, 1);
        } else {
            label->setText(platform::text(TEXT_INDICATORS[pane]));
            label->setEnabled(false);
            label->setContentsMargins(0, 0, 4, 0);
            addPermanentWidget(label);
        }
    }
    SetPrompt({});
    qApp->installEventFilter(this);
}

CLitStatusBar::~CLitStatusBar() = default;

void CLitStatusBar::SetPrompt(const QString& text) {
    m_panes[PROMPT_PANE]->setText(text.isEmpty() ? platform::text(TEXT_READY) : text);
}

QString CLitStatusBar::GetPrompt() const { return m_panes[PROMPT_PANE]->text(); }

// The window system tells the locks with every key; a lock's own key tells how it was before.
bool CLitStatusBar::eventFilter(QObject* object, QEvent* event) {
    // A key press is delivered to the native window and then to widgets. Only the first counts;
    // otherwise one press could switch the Scroll Lock flag several times.
    if (event->type() == QEvent::KeyPress && object->isWindowType()) {
        const auto* const key = static_cast<QKeyEvent*>(event);
        const quint32 state = key->nativeModifiers();
        if (key->key() == Qt::Key_ScrollLock && !key->isAutoRepeat())
            m_bScrollLock = !m_bScrollLock;
        // For a lock's own key the old state is inverted: Caps Lock pressed with its bit clear
        // gives false != true, so it is on; with the bit set it is off. For other keys the bit is
        // taken as it is.
        ShowLocks(bool(state & STATE_CAPS) != (key->key() == Qt::Key_CapsLock),
                  bool(state & STATE_NUM) != (key->key() == Qt::Key_NumLock));
    }
    return QStatusBar::eventFilter(object, event);
}

void CLitStatusBar::ShowLocks(bool caps, bool num) {
    m_panes[CAPS_LOCK]->setEnabled(caps);
    m_panes[NUM_LOCK]->setEnabled(num);
    m_panes[SCROLL_LOCK]->setEnabled(m_bScrollLock);
}

void CLitStatusBar::SetPaneTextColour(int pane, const QColor& colour, bool redraw) {
    m_paneColours[pane].m_text = colour;
    if (redraw) RefreshPane(pane);
}

void CLitStatusBar::SetPaneFrameColour(int pane, const QColor& colour, bool redraw) {
    m_paneColours[pane].m_frame = colour;
    if (redraw) RefreshPane(pane);
}

void CLitStatusBar::SetPaneBackColour(int pane, const QColor& colour, bool redraw) {
    m_paneColours[pane].m_back = colour;
    if (redraw) RefreshPane(pane);
}

void CLitStatusBar::RefreshPane(int pane) {
    // Colours set for a pane that doesn't exist are stored but have no effect.
    if (pane < 0 || std::size_t(pane) >= m_panes.size()) return;
    const Colours& colours = m_paneColours[pane];
    QString style;
    const auto add = [&style](const char* property, const QColor& colour) {
        if (colour.isValid())
            style += QStringLiteral("%1 %2;").arg(QLatin1String(property), colour.name());
    };
    add("color:", colours.m_text);
    add("background:", colours.m_back);
    add("border: 1px solid", colours.m_frame);
    // The whole sheet is replaced, so a colour that has become invalid drops out. With a frame,
    // the prompt's margin goes from 2 to 1 to make room for the border of one pixel.
    m_panes[pane]->setStyleSheet(style);
    // The frame takes its room from the margin: a higher bar would resize the view above it.
    if (pane == PROMPT_PANE) m_panes[pane]->setMargin(PROMPT_MARGIN - colours.m_frame.isValid());
}

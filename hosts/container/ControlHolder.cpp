/*
 * Hosts one control as a child widget and as its site. The constructor creates the control by
 * class id and gives it its settings; activation trades the drawn picture for a live window that
 * follows the space inside the frame, and deactivation goes back to drawing. Whether it is active
 * follows from the window pointer alone. Where creation fails, the control stays null, the reason
 * is painted in its place, and each method that would use the control tests for that.
 */
#include "ControlHolder.h"

#include <QCloseEvent>
#include <QCoreApplication>
#include <QDialog>
#include <QDialogButtonBox>
#include <QPainter>
#include <QPointer>
#include <QPushButton>
#include <QTabWidget>
#include <QVBoxLayout>

namespace {

/// Around the control; coloured while the control has the keyboard.
constexpr int frameWidth = 2;

} // namespace

ControlHolder::ControlHolder(const Page& page, const QUrl& base, const Page::Object& object)
    : m_object(object), m_color(page.color), m_base(base) {
    platform::Status status = platform::Status::Ok;
    m_control = platform::createObject<platform::Control>(object.classId, &status);
    if (!m_control) {
        m_failure = QString("Can't create %1 (%2).").arg(object.classId).arg(int(status));
        return;
    }
    // The site comes before the settings, so that the control can already ask for colour and base
    // address while it resets or loads.
    m_control->setSite(this);
    if (object.settings.entries().empty())
        m_control->reset();
    else
        m_control->load(object.settings);
    // One missing side is enough: 800 by 0 counts as empty, and the control's own extent replaces
    // both.
    if (m_object.size.isEmpty()) m_object.size = m_control->extent();
}

// Others may share the control and keep it longer than this holder, so it must let go of its
// window and then of its site.
ControlHolder::~ControlHolder() {
    if (!m_control) return;
    setActive(false);
    m_control->setSite(nullptr);
}

// Where the control gives no window, the holder stays inactive, and a later call tries again.
void ControlHolder::setActive(bool active) {
    if (!m_control || active == isActive()) return;
    if (active) {
        m_window = m_control->activate();
        if (m_window) m_window->setGeometry(inside());
    } else {
        m_control->deactivate();
        m_window = nullptr;
    }
    update();
}

void ControlHolder::setBackColor(const QColor& color) {
    m_color = color;
    if (m_control) m_control->onAmbientChanged(platform::Control::ambientBackColorId);
}

// The bag is emptied first, so settings the control no longer writes disappear. Without a control,
// the element goes back as it was read, and saving the page loses nothing of it.
Page::Object ControlHolder::save() {
    if (!m_control) return m_object;
    m_object.settings = {};
    m_control->save(m_object.settings);
    return m_object;
}

// A close event starts out accepted, so a control without a window agrees. The event is sent, not
// posted: the answer is there when the call returns.
bool ControlHolder::mayClose() {
    if (m_control && m_control->hasWaitingWork()) setActive(true);
    QCloseEvent event;
    if (m_window) QCoreApplication::sendEvent(m_window, &event);
    return event.isAccepted();
}

void ControlHolder::showPropertyPages() {
    if (!m_control) return;
    // A script may remove the control meanwhile, and its dialog with it.
    auto* const dialog = new QDialog(this);
    const QPointer<QDialog> present(dialog);
    dialog->setWindowTitle(id());
    auto* const tabs = new QTabWidget;
    std::vector<std::shared_ptr<platform::PropertyPage>> pages;
    for (const QString& classId : m_control->propertyPages())
        if (auto page = platform::createObject<platform::PropertyPage>(classId)) {
            tabs->addTab(page->open(m_control, tabs), page->title());
            pages.push_back(std::move(page));
        }
    // Apply runs this while the dialog stays open, OK only after it has closed. The pages live in
    // this function, which outlasts the dialog's loop.
    const auto apply = [&pages] {
        for (const auto& page : pages)
            page->apply();
    };
    auto* const buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel |
                                               QDialogButtonBox::Apply);
    connect(buttons->button(QDialogButtonBox::Apply), &QPushButton::clicked, dialog, apply);
    connect(buttons, &QDialogButtonBox::accepted, dialog, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
    auto* const layout = new QVBoxLayout(dialog);
    layout->addWidget(tabs);
    layout->addWidget(buttons);
    const int answer = dialog->exec();
    // If the dialog is gone, this holder may be gone too, so no member may be touched from here
    // on.
    if (!present) return;
    if (answer == QDialog::Accepted) apply();
    delete dialog;
}

std::optional<QColor> ControlHolder::ambientBackColor() const {
    return m_color.isValid() ? std::optional(m_color) : std::nullopt;
}

void ControlHolder::onModified() {
    if (modified) modified();
}

void ControlHolder::onUiActivated(bool active) {
    m_uiActive = active;
    update();
}

// The counterpart of sizeHint: a control of 800 by 600 asks for 804 by 604, and gets 800 by 600 at
// (2, 2).
QRect ControlHolder::inside() const {
    return rect().adjusted(frameWidth, frameWidth, -frameWidth, -frameWidth);
}

QSize ControlHolder::sizeHint() const {
    return m_object.size + QSize(2 * frameWidth, 2 * frameWidth);
}

void ControlHolder::resizeEvent(QResizeEvent*) {
    if (m_window) m_window->setGeometry(inside());
}

void ControlHolder::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    // The whole area is filled, but the control's window or picture lies over the inside, which
    // leaves the frame coloured.
    if (m_uiActive) painter.fillRect(rect(), palette().highlight());
    if (!m_control)
        painter.drawText(rect(), Qt::AlignCenter | Qt::TextWordWrap, m_failure);
    else if (!isActive())
        m_control->draw(painter, inside());
}

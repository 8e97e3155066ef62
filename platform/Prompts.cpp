/*
 * Puts questions, file choices, passwords and printer settings to the user or to what stands in
 * for one. Questions, files, passwords and logins move to the window thread first; there an
 * unattended script may answer or refuse, else the registered responder does, and without one a
 * dialog opens. The script, the step that remembers answers and the delayed messages are found
 * through globals that scoped objects set and clear, so these must end in reverse order. Some
 * answers outlive their dialog: in the registry, in the step or in the set of chosen files.
 */
#include "platform/Prompts.h"

#include "platform/AskOnce.h"
#include "platform/Folders.h"
#include "platform/PlainPointer.h"
#include "platform/PrintPrompts.h"
#include "platform/Profile.h"
#include "platform/TellLater.h"
#include "platform/Texts.h"
#include "platform/TypedLine.h"
#include "platform/WindowHold.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QDir>
#include <QEventLoop>
#include <QFileDialog>
#include <QFileIconProvider>
#include <QFormLayout>
#include <QInputDialog>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QPageRanges>
#include <QPageSetupDialog>
#include <QPrintDialog>
#include <QPrinter>
#include <QRadioButton>
#include <QScopeGuard>
#include <QSet>
#include <QThread>
#include <QTimer>
#include <QValidator>

#include <algorithm>
#include <chrono>
#include <optional>
#include <utility>

namespace platform {
namespace {

constexpr int kDontShowAgain = 10138;
constexpr int kReplaceFile = 76004;
constexpr int kUserName = 77205;
constexpr int kPassword = 77206;
constexpr int kPasswordWidth = 360;

PromptResponder* g_responder = nullptr;
Unattended* g_unattended = nullptr;
AskOnce* g_askOnce = nullptr;
TellLater* g_tellLater = nullptr;

QSet<QString>& chosenFiles() {
    static QSet<QString> files;
    return files;
}

struct Button {
    PromptAnswer answer;
    QMessageBox::StandardButton button;
};

// Read in both directions by showMessage(): from answer to default button, and from pressed button
// to answer. A new answer needs a row here, or pressing its button would count as Cancel.
constexpr Button kButtons[] = {
    {PromptAnswer::Ok, QMessageBox::Ok},           {PromptAnswer::Cancel, QMessageBox::Cancel},
    {PromptAnswer::Abort, QMessageBox::Abort},     {PromptAnswer::Retry, QMessageBox::Retry},
    {PromptAnswer::Ignore, QMessageBox::Ignore},   {PromptAnswer::Yes, QMessageBox::Yes},
    {PromptAnswer::No, QMessageBox::No},           {PromptAnswer::Save, QMessageBox::Save},
    {PromptAnswer::Discard, QMessageBox::Discard},
};

QMessageBox::StandardButtons buttonsOf(PromptButtons buttons) {
    switch (buttons) {
    case PromptButtons::Ok:
        return QMessageBox::Ok;
    case PromptButtons::OkCancel:
        return QMessageBox::Ok | QMessageBox::Cancel;
    case PromptButtons::AbortRetryIgnore:
        return QMessageBox::Abort | QMessageBox::Retry | QMessageBox::Ignore;
    case PromptButtons::YesNoCancel:
        return QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel;
    case PromptButtons::YesNo:
        return QMessageBox::Yes | QMessageBox::No;
    case PromptButtons::RetryCancel:
        return QMessageBox::Retry | QMessageBox::Cancel;
    case PromptButtons::SaveDiscardCancel:
        return QMessageBox::Save | QMessageBox::Discard | QMessageBox::Cancel;
    case PromptButtons::SaveDiscard:
        return QMessageBox::Save | QMessageBox::Discard;
    }
    return QMessageBox::Ok;
}

QMessageBox::Icon iconOf(PromptIcon icon) {
    switch (icon) {
    case PromptIcon::None:
        return QMessageBox::NoIcon;
    case PromptIcon::Error:
        return QMessageBox::Critical;
    case PromptIcon::Question:
        return QMessageBox::Question;
    case PromptIcon::Warning:
        return QMessageBox::Warning;
    case PromptIcon::Information:
        return QMessageBox::Information;
    }
    return QMessageBox::NoIcon;
}

RegistryKey answersKey() { return applicationProfile().subkey(QStringLiteral("MessageBoxes")); }

QWidget* ownerOf(QWidget* owner) { return owner ? owner : QApplication::activeWindow(); }

QString titleOf(const QString& title) { return title.isEmpty() ? programTitle() : title; }

/// Whoever asks goes on with the answer.
int run(QDialog& dialog) {
    // Both last until exec() returns and go in reverse order, so the hourglass is back before the
    // hold on the parent ends.
    const WindowHold hold(dialog.parentWidget());
    const PlainPointer pointer;
    return dialog.exec();
}

PromptAnswer showMessage(const Prompt& prompt) {
    // Whoever cancels hasn't decided for good.
    constexpr auto cancelled = std::uint32_t(PromptAnswer::Cancel);
    // A missing entry reads as Cancel, so one comparison covers both and the box is shown. Any
    // other number is returned as the answer without a box, and isOptionChosen isn't written then.
    if (!prompt.rememberAs.isEmpty())
        if (const auto kept = answersKey().number(prompt.rememberAs).value_or(cancelled);
            kept != cancelled)
            return PromptAnswer(kept);

    QMessageBox box(iconOf(prompt.icon), titleOf(prompt.title), prompt.text,
                    buttonsOf(prompt.buttons), ownerOf(prompt.owner));
    // Left to itself the box would guess whether the text is markup, and a name in angle brackets
    // could vanish from it.
    box.setTextFormat(Qt::PlainText);
    for (const Button& button : kButtons)
        if (button.answer == prompt.onReturn) box.setDefaultButton(button.button);
    // There is one check box, and remembering takes it: the option is shown only when rememberAs
    // is empty. isOptionChosen reports the tick in either case.
    const bool isRemembered = !prompt.rememberAs.isEmpty();
    if (isRemembered || !prompt.option.isEmpty())
        box.setCheckBox(new QCheckBox(isRemembered ? text(kDontShowAgain) : prompt.option));

    const int pressed = run(box);
    PromptAnswer answer = PromptAnswer::Cancel;
    for (const Button& button : kButtons)
        if (button.button == pressed) answer = button.answer;
    const bool isTicked = box.checkBox() && box.checkBox()->isChecked();
    if (prompt.isOptionChosen) *prompt.isOptionChosen = isTicked;
    if (isRemembered && isTicked && answer != PromptAnswer::Cancel)
        answersKey().setValue(prompt.rememberAs, std::uint32_t(answer));
    return answer;
}

struct Filter {
    QString description;
    QString name;      // as the toolkit wants it: "Images (*.bmp *.jpg)"
    QString extension; // of its first pattern, empty for "*.*"
    QStringList patterns;
};

// Takes pairs of description and patterns, parted by NUL or a bar. "Images|*.bmp;*.jpg|All|*.*"
// gives "Images (*.bmp *.jpg)" with the extension bmp, then "All (*)" with none. Empty parts are
// skipped, so closing NULs add nothing, and a last description without patterns is dropped.
QList<Filter> filtersOf(QString text) {
    text.replace(QChar(0), u'|');
    const QStringList parts = text.split(u'|', Qt::SkipEmptyParts);
    QList<Filter> filters;
    for (qsizetype i = 0; i + 1 < parts.size(); i += 2) {
        QStringList patterns = parts[i + 1].split(u';', Qt::SkipEmptyParts);
        for (QString& pattern : patterns) {
            pattern = pattern.trimmed();
            if (pattern == QLatin1String("*.*")) pattern = QStringLiteral("*");
        }
        const QString extension = patterns.value(0).section(u'.', -1);
        filters.append({parts[i], parts[i] + QStringLiteral(" (") + patterns.join(u' ') + u')',
                        extension.contains(u'*') ? QString() : extension, patterns});
    }
    return filters;
}

/// Names the types of files as the filters do: the toolkit's names are in the language of the
/// system, whatever the program speaks.
class FileTypes : public QFileIconProvider {
public:
    explicit FileTypes(QList<Filter> filters) : m_filters(std::move(filters)) {}

    // Filters without an extension, such as "All (*)", would match everything and are passed over.
    // The description is cut at " (", so "Images (*.bmp)" gives Images. A file that no filter
    // names shows its suffix in capitals, and folders are left to the toolkit.
    QString type(const QFileInfo& file) const override {
        if (!file.isFile()) return QFileIconProvider::type(file);
        // One for several types stands before theirs.
        for (auto filter = m_filters.crbegin(); filter != m_filters.crend(); ++filter)
            if (!filter->extension.isEmpty() && QDir::match(filter->patterns, file.fileName()))
                return filter->description.section(QStringLiteral(" ("), 0, 0);
        return file.suffix().toUpper();
    }

private:
    const QList<Filter> m_filters;
};

// Adds the chosen filter's extension unless the name already ends in one that a filter or the
// others have. With bmp chosen and jpg in another filter, a.jpg stays, v1.2 becomes v1.2.bmp, and
// both "a" and "a." become a.bmp. An index out of range gives an empty Filter, and the path stays
// as it is.
QString withExtension(const QString& path, const QList<Filter>& filters, int chosen,
                      const QStringList& others) {
    const QString extension = filters.value(chosen).extension;
    const QString suffix = QFileInfo(path).suffix();
    if (extension.isEmpty() || others.contains(suffix, Qt::CaseInsensitive)) return path;
    const QString typed = QStringLiteral("*.") + suffix;
    for (const Filter& filter : filters)
        if (filter.patterns.contains(typed, Qt::CaseInsensitive)) return path;
    return path + (path.endsWith(u'.') ? extension : u'.' + extension);
}

// Guards existing files in place of the toolkit's own question, which showFileDialog() switches
// off. It runs after the extension has been added, so it asks about the name that will be handed
// back.
bool mayReplace(const QString& path, const FilePrompt& prompt, QWidget* owner) {
    const QFileInfo file(path);
    if (!file.exists()) return true;
    const QString question = prompt.askToReplace ? prompt.askToReplace(path) : QString();
    return ask({.text = question.isEmpty() ? text(kReplaceFile, {file.fileName()}) : question,
                .buttons = PromptButtons::YesNo,
                .onReturn = PromptAnswer::No,
                .title = owner->windowTitle(),
                .owner = owner}) == PromptAnswer::Yes;
}

// QPageRanges parts its ranges with commas, so "1;3-5" turns into "1,3-5" while it is typed. One
// character replaces one, which leaves the cursor where it was.
class SemicolonsToCommas : public QValidator {
public:
    using QValidator::QValidator;

    State validate(QString& text, int&) const override {
        text.replace(u';', u',');
        return Acceptable;
    }
};

class WithoutLineBreak : public QValidator {
public:
    using QValidator::QValidator;

    State validate(QString& text, int&) const override {
        text = withoutLineBreak(text);
        return Acceptable;
    }
};

/// People type Gear for the Gear.vrk or Gear.VRK that they see in the list.
QString withFoundExtension(const QString& name, const QDir& folder, const QStringList& patterns) {
    // An exact name wins, so a file without an extension can still be opened. Else Gear, with the
    // pattern *.vrk and a file Gear.VRK, compares ".VRK" with ".vrk" and gives Gear.VRK, in the
    // spelling of the disk. Only the extension is appended, so a folder typed before the name is
    // kept.
    if (name.isEmpty() || folder.exists(name)) return name;
    const QFileInfo typed(folder, name);
    // Of two that differ in their case alone, the one in small letters comes first.
    const QStringList files =
        typed.dir().entryList(QDir::Files | QDir::Hidden, QDir::Name | QDir::Reversed);
    for (const QString& pattern : patterns)
        for (const QString& file : files)
            if (const QString extension = file.mid(typed.fileName().size());
                file.startsWith(typed.fileName()) &&
                extension.compare(pattern.mid(1), Qt::CaseInsensitive) == 0)
                return name + extension;
    return name;
}

/// Stays open when its answer is refused.
class RefusingFileDialog : public QFileDialog {
public:
    using QFileDialog::QFileDialog;

    // Both must be set before the dialog runs: accept() and done() call them untested, and calling
    // an empty std::function throws.
    std::function<void()> completeName;
    std::function<bool()> isAccepted;

protected:
    void accept() override {
        // Comes first, since the toolkit's accept() reads the name line and turns away a file that
        // doesn't exist before done() is reached.
        completeName();
        // The list of matching names stays open when somebody presses Return in the line above it,
        // and takes the keyboard from the next window, be it a question or the one below.
        if (QWidget* const list = QApplication::activePopupWidget()) list->hide();
        QFileDialog::accept();
    }

    void done(int result) override {
        // Without the toolkit's done() the dialog and its loop go on, and the user can choose
        // again. Cancelling isn't put to isAccepted().
        if (result != Accepted || isAccepted()) QFileDialog::done(result);
    }
};

/// The file may take long to be read or written: a closed dialog is not to stand there meanwhile.
void paintUncovered(const QDialog& dialog) {
    constexpr std::chrono::milliseconds CLOSING_TIME{50};
    const WindowHold hold(dialog.parentWidget());
    // Gives the windows below 50 ms to repaint. User input is held back until a later loop, so no
    // click can start anything in between.
    QEventLoop loop;
    QTimer::singleShot(CLOSING_TIME, &loop, &QEventLoop::quit);
    loop.exec(QEventLoop::ExcludeUserInputEvents);
}

FileAnswer showFileDialog(const FilePrompt& prompt) {
    const QList<Filter> filters = filtersOf(prompt.filter);
    // Made before the dialog and so destroyed after it: the dialog uses the provider without
    // owning it.
    FileTypes types(filters);
    RefusingFileDialog dialog(ownerOf(prompt.owner), prompt.title);
    const bool isSaving = prompt.task == FileTask::Save;
    // The desktop's own dialog takes no controls, and has closed before it can be refused.
    dialog.setOption(QFileDialog::DontUseNativeDialog, isSaving || prompt.extend || prompt.confirm);
    dialog.setOption(QFileDialog::DontConfirmOverwrite);
    dialog.setAcceptMode(isSaving ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
    dialog.setFileMode(isSaving                                ? QFileDialog::AnyFile
                       : prompt.task == FileTask::ChooseFolder ? QFileDialog::Directory
                       : prompt.task == FileTask::OpenSeveral  ? QFileDialog::ExistingFiles
                                                               : QFileDialog::ExistingFile);
    dialog.setOption(QFileDialog::ShowDirsOnly, prompt.task == FileTask::ChooseFolder);
    dialog.setOption(QFileDialog::HideNameFilterDetails);
    dialog.setIconProvider(&types);

    QStringList names;
    for (const Filter& filter : filters)
        names.append(filter.name);
    if (!names.isEmpty()) {
        dialog.setNameFilters(names);
        // filterIndex counts from 1, as does the index in the answer: 2 selects the second filter,
        // while 0 or a number past the end selects the first.
        dialog.selectNameFilter(names.value(prompt.filterIndex - 1, names.first()));
    }
    // Gives 0 also when nothing matches. Where a Filter is fetched by this index, filters.value()
    // is used, so that an empty list gives an empty Filter.
    const auto chosen = [&] {
        // With or without its patterns, as the toolkit's version has it.
        const QString selected = dialog.selectedNameFilter();
        for (int i = 0; i < filters.size(); ++i)
            if (selected == filters[i].name || selected == filters[i].description) return i;
        return 0;
    };
    const auto followFilter = [&] {
        const QString extension = filters.value(chosen()).extension;
        dialog.setDefaultSuffix(extension.isEmpty() ? prompt.defaultExtension : extension);
    };
    if (!prompt.defaultExtension.isEmpty()) {
        followFilter();
        QObject::connect(&dialog, &QFileDialog::filterSelected, &dialog, followFilter);
    }

    // The folder in which the program was started tells its user nothing, unless they have chosen
    // it.
    static bool isCurrentChosen = false;
    if (QDir::isRelativePath(prompt.path) && dialog.directory() == QDir::current() &&
        !isCurrentChosen)
        dialog.setDirectory(documentsFolder());
    const QFileInfo start(dialog.directory(), prompt.path);
    if (start.isDir()) {
        dialog.setDirectory(start.filePath());
    } else {
        dialog.setDirectory(start.path());
        dialog.selectFile(start.fileName());
    }
    auto* const name = dialog.findChild<QLineEdit*>(QStringLiteral("fileNameEdit"));
    if (name) name->setValidator(new WithoutLineBreak(name));
    dialog.completeName = [&] {
        if (isSaving || !name) return;
        const QString file =
            withFoundExtension(name->text(), dialog.directory(), filters.value(chosen()).patterns);
        if (file != name->text()) name->setText(file);
    };
    // The toolkit marks each folder that a typed path goes through, and may still mean one of them
    // when the path is complete.
    if (auto* const list = dialog.findChild<QAbstractItemView*>(QStringLiteral("listView")))
        QObject::connect(dialog.findChild<QLineEdit*>(QStringLiteral("fileNameEdit")),
                         &QLineEdit::textChanged, list, [list](const QString& name) {
                             if (name.contains(u'/')) list->clearSelection();
                         });
    if (prompt.extend) prompt.extend(dialog);
    if (prompt.onFilterChosen)
        QObject::connect(&dialog, &QFileDialog::filterSelected, &dialog,
                         [&] { prompt.onFilterChosen(chosen() + 1); });

    FileAnswer answer;
    // Fills the answer at each attempt, so after a refusal it still holds the refused paths; that
    // is why a cancelled dialog returns an empty one instead. The extension comes first, then the
    // question about replacing, and confirm last, so that both judge the final path and confirm
    // isn't called for a file that the user wants to keep.
    dialog.isAccepted = [&] {
        answer = {dialog.selectedFiles(), chosen() + 1};
        for (QString& path : answer.paths)
            path = QDir::cleanPath(path);
        if (isSaving)
            answer.paths = QStringList(
                withExtension(answer.path(), filters, chosen(), prompt.otherExtensions));
        return (!isSaving || mayReplace(answer.path(), prompt, &dialog)) &&
               (!prompt.confirm || prompt.confirm(answer));
    };
    const bool accepted = run(dialog) == QDialog::Accepted;
    if (prompt.onClosed) prompt.onClosed();
    if (!accepted) return {};
    // The next one begins there, also when the path was typed.
    dialog.setDirectory(QFileInfo(answer.path()).path());
    isCurrentChosen = dialog.directory() == QDir::current();
    paintUncovered(dialog);
    return answer;
}

std::optional<QString> showPasswordDialog(const QString& text) {
    QInputDialog dialog(ownerOf(nullptr));
    dialog.setWindowTitle(titleOf(QString()));
    dialog.setLabelText(text);
    dialog.setTextEchoMode(QLineEdit::Password);
    if (auto* const label = dialog.findChild<QLabel*>()) label->setTextFormat(Qt::PlainText);
    dialog.resize(dialog.sizeHint().expandedTo({kPasswordWidth, 0}));
    return run(dialog) == QDialog::Accepted ? std::optional(dialog.textValue()) : std::nullopt;
}

std::optional<Login> showLoginDialog(const QString& question) {
    QDialog dialog(ownerOf(nullptr));
    dialog.setWindowTitle(titleOf(QString()));
    auto* const label = new QLabel(question);
    label->setTextFormat(Qt::PlainText);
    auto* const user = new QLineEdit;
    auto* const password = new QLineEdit;
    password->setEchoMode(QLineEdit::Password);
    auto* const buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    auto* const form = new QFormLayout(&dialog);
    form->addRow(label);
    form->addRow(text(kUserName), user);
    form->addRow(text(kPassword), password);
    form->addRow(buttons);
    if (run(dialog) != QDialog::Accepted) return {};
    return Login{withoutLineBreak(user->text()), asPassword(password->text())};
}

bool showPrinterDialog(QPrinter& printer, PrinterTask task, QWidget* owner, int pageCount,
                       const QString& file) {
    if (task == PrinterTask::SetUp) {
        QPageSetupDialog dialog(&printer, ownerOf(owner));
        return run(dialog) == QDialog::Accepted;
    }
    const bool isFile = printer.outputFormat() == QPrinter::PdfFormat;
    const QPageLayout page = printer.pageLayout();
    QPrintDialog dialog(&printer, ownerOf(owner));
    if (auto* const printers = dialog.findChild<QComboBox*>(QStringLiteral("printers"));
        printers && isFile) {
        // Each printer that is chosen on the way leaves a paper that it takes.
        QObject::connect(printers, &QComboBox::currentIndexChanged, &dialog, [&printer, page] {
            if (printer.outputFormat() == QPrinter::PdfFormat) printer.setPageLayout(page);
        });
        // The toolkit goes back to the usual printer, and adds the file to the list while it shows
        // it.
        QTimer::singleShot(0, printers,
                           [printers] { printers->setCurrentIndex(printers->count() - 1); });
    }
    auto* const name = dialog.findChild<QLineEdit*>(QStringLiteral("filename"));
    // The toolkit proposes one in the home folder while it shows the dialog.
    if (name && printer.outputFileName().isEmpty() && !file.isEmpty())
        QTimer::singleShot(0, name,
                           [name, file] { name->setText(QDir::toNativeSeparators(file)); });
    dialog.setMinMax(1, pageCount);
    dialog.setFromTo(1, pageCount);
    auto* const pages = dialog.findChild<QLineEdit*>(QStringLiteral("pagesLineEdit"));
    auto* const arePagesNamed = dialog.findChild<QRadioButton*>(QStringLiteral("pagesRadioButton"));
    if (pages) pages->setValidator(new SemicolonsToCommas(pages));
    if (run(dialog) != QDialog::Accepted) return false;
    // Text that can't be read gives empty ranges while the print range still says PageRange, so
    // the caller can tell it from all pages. "2;4-5", changed to "2,4-5" on the way, gives 2, 4
    // and 5.
    if (pages && arePagesNamed && arePagesNamed->isChecked()) {
        // The toolkit takes all pages when it can't read which are wanted.
        printer.setPageRanges(QPageRanges::fromString(pages->text()));
        printer.setPrintRange(QPrinter::PageRange);
    }
    return true;
}

// Prompts of worker threads are shown by the thread that has the windows.
template <class Function>
auto onWindowThread(const Function& function) {
    // On the window thread the call must be direct: a blocking queued one would wait for itself. A
    // worker sleeps until the answer is there, which lets the lambda use its locals by reference;
    // it must hold no lock that the window thread wants, or both wait for good.
    if (!qApp || QThread::currentThread() == qApp->thread()) return function();
    std::optional<decltype(function())> result;
    QMetaObject::invokeMethod(
        qApp, [&] { result = function(); }, Qt::BlockingQueuedConnection);
    return *result;
}

/// True for a script, which nobody answers what only the user can know.
bool isRefused(const QString& text) {
    return g_unattended && g_unattended->answer({.text = text, .buttons = PromptButtons::OkCancel});
}

} // namespace

Unattended::Unattended(std::function<void(const QString&)> log)
    : m_log(std::move(log)),
      m_loopLevel(QThread::currentThread()->loopLevel()),
      m_former(std::exchange(g_unattended, this)) {}

Unattended::~Unattended() { g_unattended = m_former; }

// Made at loop level 1, a script is off while a dialog's loop runs at level 2: what is asked from
// in there isn't answered by the script.
bool Unattended::isOn() const { return QThread::currentThread()->loopLevel() == m_loopLevel; }

// Can only switch on, and does so for the rest of the script; a call from an inner loop changes
// nothing.
void Unattended::attend() { m_isAttended |= isOn(); }

const Unattended* Unattended::getScript() {
    const bool isAtWork = g_unattended && g_unattended->isOn() && !g_unattended->m_isTypedWork;
    return isAtWork ? g_unattended : nullptr;
}

std::optional<PromptAnswer> Unattended::answer(const Prompt& prompt) const {
    // No value means that the user is to be asked. Otherwise the prompt's own default is taken,
    // and without one the choice that goes no further: No, Abort or Cancel, and Ok for a plain
    // message.
    if (!isOn() || m_isAttended) return {};
    m_log(prompt.text);
    if (prompt.onReturn) return prompt.onReturn;
    switch (prompt.buttons) {
    case PromptButtons::Ok:
        return PromptAnswer::Ok;
    case PromptButtons::AbortRetryIgnore:
        return PromptAnswer::Abort;
    case PromptButtons::YesNo:
        return PromptAnswer::No;
    default:
        return PromptAnswer::Cancel;
    }
}

// Keeps the flag's former value, so that these nest, and the script itself, so that the destructor
// finds it again; the script must live longer. getScript() heeds the flag, answer() doesn't.
TypedWork::TypedWork()
    : m_script(g_unattended), m_wasOn(m_script && std::exchange(m_script->m_isTypedWork, true)) {}

TypedWork::~TypedWork() {
    if (m_script) m_script->m_isTypedWork = m_wasOn;
}

// An inner one does nothing, and its questions are kept by the outermost. ask() clears the global
// while a dialog is open, so one made in there counts as outermost and leaves null behind, as it
// found it.
AskOnce::AskOnce() : m_isOutermost(!g_askOnce) {
    if (m_isOutermost) g_askOnce = this;
}

AskOnce::~AskOnce() {
    if (m_isOutermost) g_askOnce = nullptr;
}

PromptAnswer ask(const Prompt& prompt) {
    return onWindowThread([&] {
        if (g_unattended)
            if (const auto answer = g_unattended->answer(prompt)) return *answer;
        // What the user does in the dialog asks for itself.
        AskOnce* const step = std::exchange(g_askOnce, nullptr);
        const auto resume = qScopeGuard([step] { g_askOnce = step; });
        // Kept by text alone: in one step the same text gets the former answer, whatever its
        // buttons. A script's answers have returned above and aren't kept.
        if (step)
            if (const auto former = step->m_answers.constFind(prompt.text);
                former != step->m_answers.constEnd())
                return *former;
        const PromptAnswer answer = g_responder ? g_responder->ask(prompt) : showMessage(prompt);
        // Trying again may lead to the same question.
        if (step && answer != PromptAnswer::Retry) step->m_answers.insert(prompt.text, answer);
        return answer;
    });
}

bool askForPrinter(QPrinter& printer, PrinterTask task, QWidget* owner, int pageCount,
                   const QString& file) {
    // A responder without the printing part gives null here, which counts as cancelled, and no
    // dialog opens. Nothing moves this call to the window thread, so it must be made there.
    auto* const responder = dynamic_cast<PrintResponder*>(g_responder);
    const bool isAnswered = g_responder ? responder && responder->askForPrinter(printer, task)
                                        : showPrinterDialog(printer, task, owner, pageCount, file);
    // Whoever set up the printer is there, so the script's later questions go to them.
    if (isAnswered && g_unattended) g_unattended->attend();
    return isAnswered;
}

FileAnswer askForFile(const FilePrompt& prompt) {
    return onWindowThread([&] {
        if (isRefused(prompt.title)) return FileAnswer();
        const FileAnswer answer =
            g_responder ? g_responder->askForFile(prompt) : showFileDialog(prompt);
        // Saved files and folders aren't recorded. The canonical path makes a file that was
        // reached through a link equal to the file itself.
        if (prompt.task == FileTask::Open || prompt.task == FileTask::OpenSeveral)
            for (const QString& path : answer.paths)
                chosenFiles().insert(QFileInfo(path).canonicalFilePath());
        return answer;
    });
}

bool wasChosen(const QString& path) {
    // The path is compared as it is, so it must be canonical. An empty one is turned down first,
    // because canonicalFilePath() of a file that doesn't exist may have put an empty string into
    // the set.
    return !path.isEmpty() && onWindowThread([&] { return chosenFiles().contains(path); });
}

std::optional<QString> askForPassword(const QString& text) {
    return onWindowThread([&]() -> std::optional<QString> {
        if (isRefused(text)) return {};
        return g_responder ? g_responder->askForPassword(text) : showPasswordDialog(text);
    });
}

std::optional<Login> askForLogin(const QString& text) {
    return onWindowThread([&]() -> std::optional<Login> {
        if (isRefused(text)) return {};
        return g_responder ? g_responder->askForLogin(text) : showLoginDialog(text);
    });
}

void tell(const QString& text, PromptIcon icon) {
    const Prompt message{.text = text, .buttons = PromptButtons::Ok, .icon = icon};
    // Test and adding are one call on the window thread, so a TellLater of that thread can't end
    // between them. A message that waits returns at once, before anybody has seen it.
    const bool waits = onWindowThread([&message] {
        if (g_tellLater) g_tellLater->m_messages.push_back(message);
        return g_tellLater != nullptr;
    });
    if (!waits) ask(message);
}

TellLater::TellLater() : m_isOutermost(!g_tellLater) {
    if (m_isOutermost) g_tellLater = this;
}

TellLater::~TellLater() {
    if (!m_isOutermost) return;
    // Cleared before the messages are shown: a tell() from within one of the boxes would otherwise
    // add to the list in the middle of this loop. AskOnce shows equal texts once.
    g_tellLater = nullptr;
    const AskOnce each;
    for (const Prompt& message : m_messages)
        ask(message);
}

QWidget* tellBeside(QWidget& owner, const QString& text) {
    // With a responder or a script no window is made, and null is returned, as it is when an equal
    // box is open already.
    if (g_responder || Unattended::isScriptAtWork()) {
        tell(text);
        return nullptr;
    }
    // Another one would lie exactly upon it.
    const auto isSame = [&text](const QWidget* window) {
        const auto* const box = qobject_cast<const QMessageBox*>(window);
        return box && box->isVisible() && box->text() == text;
    };
    if (std::ranges::any_of(QApplication::topLevelWidgets(), isSame)) return nullptr;
    auto* const box =
        new QMessageBox(QMessageBox::Warning, programTitle(), text, QMessageBox::Ok, &owner);
    box->setTextFormat(Qt::PlainText);
    // The box deletes itself, so the pointer that is returned ends with its closing.
    box->setAttribute(Qt::WA_DeleteOnClose);
    // Whoever types somewhere goes on there.
    box->setAttribute(Qt::WA_ShowWithoutActivating);
    box->setModal(false);
    box->show();
    return box;
}

void forgetAnswers() { answersKey().remove(); }

// Returns the former responder so that the caller can put it back. Neither is deleted here.
PromptResponder* setPromptResponder(PromptResponder* responder) {
    return std::exchange(g_responder, responder);
}

} // namespace platform

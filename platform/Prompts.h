#pragma once

#include <QString>
#include <QStringList>

#include <functional>
#include <optional>

class QFileDialog;
class QWidget;

/// Message boxes and file dialogs. Everything that asks the user goes through here, so that a test
/// or a program without a user can answer.
namespace platform {

enum class PromptButtons {
    Ok,
    OkCancel,
    AbortRetryIgnore,
    YesNoCancel,
    YesNo,
    RetryCancel,
    SaveDiscardCancel,
    /// For what ends in any case: only a button closes the prompt.
    SaveDiscard
};
enum class PromptIcon { None, Error, Question, Warning, Information };
enum class PromptAnswer { Ok = 1, Cancel, Abort, Retry, Ignore, Yes, No, Save, Discard };

struct Prompt {
    QString text;
    PromptButtons buttons = PromptButtons::Ok;
    PromptIcon icon = PromptIcon::Warning;
    /// What Return answers; nothing for the first button. Never what loses data.
    std::optional<PromptAnswer> onReturn = {};
    /// Empty: the name of the application.
    QString title = {};
    /// Not empty: a check box offers not to show this message again, and the answer is kept under
    /// this name, unless it is Cancel.
    QString rememberAs = {};
    /// Not empty: the text of a check box for what is to be done besides.
    QString option = {};
    /// Gets whether that was ticked, also with No.
    bool* isOptionChosen = nullptr;
    /// Null: the active window.
    QWidget* owner = nullptr;
};

enum class FileTask { Open, OpenSeveral, Save, ChooseFolder };

struct FileAnswer;

/// A name to save under whose extension no filter lists gets that of the chosen filter; only then
/// is the user asked about replacing a file.
struct FilePrompt {
    FileTask task = FileTask::Open;
    /// Descriptions and patterns in turn, each closed by "|" or a NUL: "Images|*.bmp;*.jpg|".
    QString filter = {};
    /// From 1.
    int filterIndex = 1;
    QString title = {};
    /// The folder or the file that is selected at first.
    QString path = {};
    /// Without a dot, for a name that is typed without one; follows the chosen filter.
    QString defaultExtension = {};
    /// For saving, without a dot: they are kept when they are typed, though no filter has them.
    QStringList otherExtensions = {};
    QWidget* owner = nullptr;
    /// Adds to the dialog what this prompt has beyond others, such as a preview.
    std::function<void(QFileDialog&)> extend = {};
    /// Gets the index of a filter that the user chooses.
    std::function<void(int filterIndex)> onFilterChosen = {};
    /// The question before a file is replaced, where there is more to say than that it exists;
    /// empty for the usual one.
    std::function<QString(const QString& path)> askToReplace = {};
    /// The last word before the dialog closes with an answer; false keeps it open.
    std::function<bool(const FileAnswer&)> confirm = {};
    /// The dialog has closed and is about to be deleted, with what `extend` has added.
    std::function<void()> onClosed = {};
};

struct FileAnswer {
    /// Empty when the user cancelled.
    QStringList paths;
    int filterIndex = 1;

    QString path() const { return paths.value(0); }
};

struct Login {
    QString user;
    QString password;
};

/// Shows the prompt and waits for the answer. From any thread, while the user-interface thread runs
/// its event loop.
PromptAnswer ask(const Prompt& prompt);
FileAnswer askForFile(const FilePrompt& prompt);
/// The user has chosen this file, given without links, to be opened since the program began.
bool wasChosen(const QString& path);
/// Nothing when the user cancelled.
std::optional<QString> askForPassword(const QString& text);
std::optional<Login> askForLogin(const QString& text);

/// A message with an OK button.
void tell(const QString& text, PromptIcon icon = PromptIcon::Warning);
/// The same beside the owner's window, which goes on meanwhile, and takes the message along when it
/// goes. Null where nobody sees it.
QWidget* tellBeside(QWidget& owner, const QString& text);

/// Forgets which messages are not to be shown again.
void forgetAnswers();

/// While one lives, the program works for a script, and its questions wait for nobody: each gets
/// the answer that loses nothing. What the user does meanwhile, as in a dialog, asks as ever.
class Unattended {
public:
    /// Gets what would have been asked or told.
    explicit Unattended(std::function<void(const QString& text)> log);
    ~Unattended();
    Unattended(const Unattended&) = delete;
    Unattended& operator=(const Unattended&) = delete;

    std::optional<PromptAnswer> answer(const Prompt& prompt) const;
    /// The user has just answered in a dialog that the script has opened for him, and is also told
    /// what comes of it.
    void attend();
    /// What happens now is the work of this call of a script; null for the user's.
    static const Unattended* getScript();
    static bool isScriptAtWork() { return getScript(); }

private:
    friend class TypedWork;
    bool isOn() const;

    const std::function<void(const QString&)> m_log;
    const int m_loopLevel;
    Unattended* const m_former;
    bool m_isTypedWork = false;
    bool m_isAttended = false;
};

/// While one lives, what the user has been typing is stored: that is his work, also where a script
/// has ended the typing.
class TypedWork {
public:
    TypedWork();
    ~TypedWork();
    TypedWork(const TypedWork&) = delete;
    TypedWork& operator=(const TypedWork&) = delete;

private:
    Unattended* const m_script;
    const bool m_wasOn;
};

/// Who answers prompts in place of the user.
class PromptResponder {
public:
    virtual ~PromptResponder() = default;
    virtual PromptAnswer ask(const Prompt& prompt) = 0;
    virtual FileAnswer askForFile(const FilePrompt& prompt) = 0;
    virtual std::optional<QString> askForPassword(const QString& /*text*/) { return {}; }
    virtual std::optional<Login> askForLogin(const QString& /*text*/) { return {}; }
};

/// Not owned; null gives the prompts back to the user. Returns the one before.
PromptResponder* setPromptResponder(PromptResponder* responder);

} // namespace platform

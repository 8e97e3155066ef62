/*
 * Extends the dialog that platform::askForFile opens by a list of recent folders and a panel of
 * options. DoModal passes a copy of the prompt whose callbacks lead back here: extend builds the
 * additions, onFilterChosen follows the type, confirm applies the options and may refuse, and
 * onClosed deletes the panel. They also keep m_answer up to date, so derived dialogs can ask for
 * the filter index and the path before DoModal returns.
 */
#include "gui/controls/dialogs/LitFileDialog.h"

#include "gui/controls/dialogs/LitControlIds.h"
#include "gui/controls/inputs/LitComboBox.h"
#include "gui/controls/sheets/LitTreePropSheetCtrl.h"
#include "platform/Texts.h"

#include <QDialogButtonBox>
#include <QFileDialog>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QScreen>
#include <QSplitter>
#include <QTreeView>

namespace {

constexpr int TEXT_RECENT_FOLDERS = 12021;
constexpr int FILE_DIALOG_LEAST_WIDTH = 500;
constexpr QSize FILE_DIALOG_SIZE(820, 460);
/// What the desktop adds to the height of a window.
constexpr int FILE_DIALOG_FRAME = 40;
constexpr int FILE_PLACES_WIDTH = 140;
/// Name, size, type, date.
constexpr int FILE_COLUMN_WIDTHS[] = {210, 100, 160, 150};

void LoadRecentFolders(CLitHistoryCombo& list) {
    list.LoadHistory(QStringLiteral("GuiSettings\\HistoryFolder"),
                     QStringLiteral("FileDialogRecentFolder"));
}

// The combo is never shown and serves only for its history. The stored folders are loaded first,
// so that saving adds to them.
void RememberFolder(const QString& folder) {
    CLitHistoryCombo list;
    LoadRecentFolders(list);
    list.AddToHistory(folder);
    list.SaveHistory();
}

// Needs a dialog that Qt lays out itself in a grid; for another kind of layout the reference cast
// throws std::bad_cast.
QGridLayout& GetDialogGrid(QFileDialog& dialog) {
    return dynamic_cast<QGridLayout&>(*dialog.layout());
}

/// What has been typed stays.
void GoToFolder(QFileDialog& dialog, const QString& folder) {
    // A remembered folder may have been removed since.
    if (!QFileInfo(folder).isDir()) return;
    auto* const name = dialog.findChild<QLineEdit*>(QStringLiteral("fileNameEdit"));
    const QString typed = name ? name->text() : QString();
    dialog.setDirectory(folder);
    if (name) name->setText(typed);
}

} // namespace

CLitFileDialog::CLitFileDialog(platform::FilePrompt prompt) : m_prompt(std::move(prompt)) {}

// Defined here because the header only declares CLitTreePropSheetCtrl, and unique_ptr needs the
// complete type to delete it.
CLitFileDialog::~CLitFileDialog() = default;

void CLitFileDialog::SetTitle(int text) { m_prompt.title = platform::text(text); }

void CLitFileDialog::SetOptionsPanel(std::unique_ptr<CLitTreePropSheetCtrl> panel) {
    m_panel = std::move(panel);
}

QString CLitFileDialog::GetFolderPath() const {
    const QString path = GetPathName();
    // A chosen folder is the answer itself, whereas the file "/a/b.txt" gives "/a".
    return path.isEmpty() || m_prompt.task == platform::FileTask::ChooseFolder
               ? path
               : QFileInfo(path).path();
}

bool CLitFileDialog::DoModal() {
    // The callbacks go into a copy. In m_prompt itself, extend would call itself without end, as
    // it calls m_prompt.extend.
    platform::FilePrompt prompt = m_prompt;
    // Set before the dialog opens, since OnTypeChange already runs while it is being built and may
    // ask for the index.
    m_answer = {{}, prompt.filterIndex};
    prompt.extend = [this](QFileDialog& dialog) {
        OnInitDialog(dialog);
        if (m_prompt.extend) m_prompt.extend(dialog);
        OnTypeChange();
    };
    prompt.onFilterChosen = [this](int index) {
        m_answer.filterIndex = index;
        OnTypeChange();
    };
    prompt.confirm = [this](const platform::FileAnswer& answer) {
        // Stored first, so that OnFileNameOK can ask for the new path.
        m_answer = answer;
        return OnFileNameOK();
    };
    // The layout makes the panel a child of the dialog, though m_panel owns it. It has to go while
    // the dialog still exists, or both would delete it. Another DoModal needs a new panel.
    prompt.onClosed = [this] { m_panel.reset(); };
    m_answer = platform::askForFile(prompt);
    if (m_answer.paths.isEmpty()) return false;
    if (m_bShowRecentFolders) RememberFolder(GetFolderPath());
    return true;
}

void CLitFileDialog::OnInitDialog(QFileDialog& dialog) {
    if (m_bShowRecentFolders) AddRecentFolders(dialog);
    if (m_panel) AddOptionsPanel(dialog);
    if (auto* const splitter = dialog.findChild<QSplitter*>())
        splitter->setSizes({FILE_PLACES_WIDTH, FILE_DIALOG_SIZE.width() - FILE_PLACES_WIDTH});
    if (auto* const files = dialog.findChild<QTreeView*>(QStringLiteral("treeView")))
        for (int column = 0; const int width : FILE_COLUMN_WIDTHS)
            files->setColumnWidth(column++, width);
    dialog.setMinimumWidth(FILE_DIALOG_LEAST_WIDTH);
    const QSize size = FILE_DIALOG_SIZE + QSize(0, m_panel ? m_nOptionsHeight : 0);
    // With a panel of the default 230 the wanted height is 460 + 230 = 690; where the screen has
    // 700 available, it becomes 660.
    dialog.resize(size.boundedTo(dialog.screen()->availableSize() - QSize(0, FILE_DIALOG_FRAME)));
}

void CLitFileDialog::AddRecentFolders(QFileDialog& dialog) {
    auto* const list = NewControl<CLitHistoryCombo>(ID_RECENT_FOLDERS);
    // Otherwise a long path in the list would widen the whole dialog.
    list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    LoadRecentFolders(*list);
    list->setEnabled(list->count() > 0);
    // textActivated comes only when the user chooses, so loading the history doesn't change the
    // folder.
    QObject::connect(list, &QComboBox::textActivated, &dialog,
                     [&dialog](const QString& folder) { GoToFolder(dialog, folder); });
    QGridLayout& grid = GetDialogGrid(dialog);
    // Taken once, as adding the label raises rowCount and would put the list a row lower.
    const int row = grid.rowCount();
    auto* const label = new QLabel(platform::text(TEXT_RECENT_FOLDERS));
    label->setBuddy(list);
    grid.addWidget(label, row, 0);
    grid.addWidget(list, row, 1);
}

void CLitFileDialog::AddOptionsPanel(QFileDialog& dialog) {
    SetControlId(*m_panel, ID_OPTIONS);
    m_panel->m_canApplyOptions = [this] { return CanApplyOptions(); };
    m_panel->setFixedHeight(m_nOptionsHeight);
    QGridLayout& grid = GetDialogGrid(dialog);
    grid.addWidget(m_panel.get(), grid.rowCount(), 0, 1, grid.columnCount());
    m_panel->Create();
}

bool CLitFileDialog::OnFileNameOK() { return !m_panel || m_panel->Apply(); }

bool BrowseForFolder(QString& path, bool allowNewFolder, QWidget* owner) {
    platform::FilePrompt prompt{.task = platform::FileTask::ChooseFolder, .path = path};
    prompt.owner = owner;
    // ReadOnly turns off Qt's button for new folders, and renaming and deleting with it.
    if (!allowNewFolder)
        prompt.extend = [](QFileDialog& dialog) { dialog.setOption(QFileDialog::ReadOnly); };
    const QString chosen = platform::askForFile(prompt).path();
    if (!chosen.isEmpty()) path = chosen;
    return !chosen.isEmpty();
}

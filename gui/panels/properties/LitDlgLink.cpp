/*
 * Extends Qt's file dialog so that it can compose a link of any listed kind, not only to files.
 * The link lives in m_strKind and m_strTarget; the handlers for the kind, the file name and the
 * file lists change these two and then call ShowLink(), which writes them to the controls.
 * SetLink() has to come before DoModal(), which derives the starting place from the link, and
 * GetLink() joins both parts again. The strip's widgets exist only after AddStrip(), so ShowLink()
 * runs last in OnInitDialog().
 */
#include "gui/panels/properties/LitDlgLink.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewLinkNames.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitLinkTarget.h"
#include "engine/views/LitView.h"
#include "gui/controls/dialogs/LitDialog.h"
#include "gui/controls/inputs/LitComboBox.h"
#include "gui/controls/inputs/LitStatic.h"
#include "platform/DialogTexts.h"
#include "platform/Folders.h"

#include <QAbstractItemView>
#include <QFileDialog>
#include <QFileSystemModel>
#include <QGridLayout>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpression>

namespace {

constexpr int LINK_DIALOG = 13509;
constexpr int TEXT_SELECT_LINK = 13510;
constexpr int TEXT_LINK_OK = 13511;

const QString FILE_LINK = QStringLiteral("file://");
const QString VIEW_LINK = QStringLiteral("view://");
const QString MARKER_LINK = QStringLiteral("marker://");
const QStringList STEPPING_LINKS = {"previous://", "next://", "first://", "last://"};
const QStringList PLAYING_LINKS = {"play://", "playmarkersequence://"};

/// "ref:next" for "next://".
QString GetSteppingTarget(const QString& kind) {
    return QStringLiteral("ref:") + kind.section(u':', 0, 0);
}

/// A page's address may hold another one.
bool IsAddress(const QString& text) {
    // The two slashes are required except after "mailto:", so a path such as "C:/a" is no address.
    static const QRegularExpression address(QStringLiteral("^(mailto:|[a-z][a-z0-9+.-]*://)"),
                                            QRegularExpression::CaseInsensitiveOption);
    return address.match(text).hasMatch();
}

} // namespace

CLitDlgLink::CLitDlgLink(QWidget* owner) : CLitFileDialog({.owner = owner}) {
    SetTitle(TEXT_SELECT_LINK);
    CLitIO::GetAllFilesFilter(m_prompt.filter);
    m_bShowRecentFolders = false;
}

void CLitDlgLink::SetLink(const QString& link) {
    const QString separator = QStringLiteral("://");
    const qsizetype place = link.indexOf(separator);
    m_strKind = place < 0 ? QString() : link.left(place + separator.size());
    m_strTarget = link.mid(m_strKind.size());
    if (m_strKind == u"config://") m_strKind = VIEW_LINK;
}

bool CLitDlgLink::DoModal() {
    m_prompt.path = FindStart();
    return CLitFileDialog::DoModal();
}

QString CLitDlgLink::FindStart() const {
    const QString document = m_pVornic ? m_pVornic->GetDocumentPath() : QString();
    // What was downloaded, or unpacked with another document, lies among no others.
    const bool isAtHome = !document.isEmpty() && !CLitIO::FindWorkFolder(document) &&
                          document != m_pVornic->GetIOManager()->GetDownloadedPath();
    const QDir folder(isAtHome ? QFileInfo(document).path() : platform::documentsFolder());
    const bool isFile = m_strKind.isEmpty() || m_strKind == FILE_LINK;
    // A relative target is looked for beside the document; QDir leaves an absolute one as it is.
    const QString file = folder.filePath(m_strTarget);
    // An empty target has to be tested, since it would stand for the folder itself, which exists.
    return isFile && !m_strTarget.isEmpty() && QFileInfo::exists(file) ? file : folder.path();
}

QString CLitDlgLink::GetLink() const {
    return IsAddress(m_strTarget) ? m_strTarget : m_strKind + m_strTarget;
}

void CLitDlgLink::OnInitDialog(QFileDialog& dialog) {
    // Allows names of files that don't exist.
    dialog.setFileMode(QFileDialog::AnyFile);
    AddStrip(dialog);
    ReplaceOpenButton(dialog);
    CLitFileDialog::OnInitDialog(dialog);

    // This is the object name inside Qt's own dialog, as are the two list names below. If one
    // isn't found, that way of choosing is simply not connected.
    if (auto* const name = dialog.findChild<QLineEdit*>(QStringLiteral("fileNameEdit")))
        QObject::connect(name, &QLineEdit::textChanged, &dialog,
                         [this, &dialog](const QString& text) {
                             // While the dialog is being set up, its name field is filled by code.
                             // Taken as typing, that would replace the link passed to SetLink().
                             if (dialog.isVisible()) OnNameTyped(dialog.directory(), text);
                         });
    // The one whose name is there already may be meant, too.
    for (const char* const list : {"listView", "treeView"})
        if (const auto* const files = dialog.findChild<QAbstractItemView*>(list))
            QObject::connect(files, &QAbstractItemView::clicked, [this](const QModelIndex& index) {
                // Clicking the file that is already named leaves the name field unchanged, so no
                // textChanged() would report it. Folders are passed over.
                const QFileInfo file(index.data(QFileSystemModel::FilePathRole).toString());
                if (file.isFile()) OnFileChosen(file.absoluteFilePath());
            });
    ShowLink();
}

void CLitDlgLink::AddStrip(QFileDialog& dialog) {
    m_pKinds = NewControl<CLitComboBox>(ID_KIND);
    // The empty first entry stands for a link without a scheme.
    m_pKinds->addItems(QStringList{QString(), FILE_LINK, "http://", "ftp://", VIEW_LINK} +
                       STEPPING_LINKS + QStringList{MARKER_LINK} + PLAYING_LINKS);
    m_pKinds->setMaxVisibleItems(m_pKinds->count());
    // textActivated() comes only from the user, so setting the index in ShowLink() does not lead
    // back here.
    QObject::connect(m_pKinds, &QComboBox::textActivated,
                     [this](const QString& kind) { OnKindChosen(kind); });

    m_pTargets = NewControl<QComboBox>(ID_TARGET);
    m_pTargets->setEditable(true);
    // Enter must not add the typed target to the list of the document's views or markers.
    m_pTargets->setInsertPolicy(QComboBox::NoInsert);
    // The ignored width keeps a long target or link from widening the dialog. The retained size
    // keeps the strip in shape while ShowLink() hides the target for stepping links.
    QSizePolicy policy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    policy.setRetainSizeWhenHidden(true);
    m_pTargets->setSizePolicy(policy);
    // Uses m_pLink, which is created just below, so no target may be set before that.
    QObject::connect(m_pTargets, &QComboBox::editTextChanged, [this](const QString& target) {
        m_strTarget = target;
        m_pLink->setText(GetLink());
    });
    m_pLink = NewControl<CLitStatic>(ID_LINK);
    m_pLink->setSizePolicy(policy);

    auto* const strip = new QHBoxLayout;
    strip->addWidget(m_pKinds);
    strip->addWidget(m_pTargets, 1);
    // Throws if the dialog has no grid layout, so this depends on Qt's own dialog instead of the
    // platform's. The strip and the link go into two new rows at the bottom.
    auto& grid = dynamic_cast<QGridLayout&>(*dialog.layout());
    const int row = grid.rowCount();
    auto* const label = new QLabel(platform::text(platform::controlText(LINK_DIALOG, ID_LABEL)));
    label->setBuddy(m_pKinds);
    grid.addWidget(label, row, 0);
    grid.addLayout(strip, row, 1);
    grid.addWidget(m_pLink, row + 1, 1);
}

// The dialog's own button works only with the name of a file.
void CLitDlgLink::ReplaceOpenButton(QFileDialog& dialog) {
    auto* const box = dialog.findChild<QDialogButtonBox*>();
    QPushButton* const open = box ? box->button(QDialogButtonBox::Open) : nullptr;
    // Without an Open button the dialog keeps its buttons as they are.
    if (!open) return;
    QPushButton* const ok = box->addButton(platform::text(TEXT_LINK_OK), QDialogButtonBox::YesRole);
    SetControlId(*ok, LIT_ID_OK);
    open->setAutoDefault(false);
    open->hide();
    ok->setDefault(true);
    // A button with YesRole makes the box emit accepted() as well. Still connected, that would run
    // the file dialog's own check of the name.
    QObject::disconnect(box, &QDialogButtonBox::accepted, &dialog, nullptr);
    // Ends the dialog without QFileDialog::accept(). The cast is needed because done() is public
    // in QDialog but protected in QFileDialog.
    QObject::connect(ok, &QPushButton::clicked,
                     [&dialog] { static_cast<QDialog&>(dialog).done(QDialog::Accepted); });
}

QStringList CLitDlgLink::GetTargets() const {
    QStringList targets;
    if (!m_pVornic) return targets;
    // Views are offered only if they are listed and not filtered out.
    if (const CLitViewportManager* const viewports = m_pVornic->GetViewportManager();
        viewports && m_strKind == VIEW_LINK)
        for (const auto& [view, name] : LitListViewLinkNames(*viewports))
            if (view->IsListed() && !viewports->IsFilteredOut(*view)) targets << name;

    // Playing links offer the current position first and then the marker labels, marker links the
    // labels alone. The remaining kinds, except views, get an empty list.
    const bool plays = PLAYING_LINKS.contains(m_strKind);
    if (plays) targets << LIT_CURRENT_POSITION.toString();
    if (const CLitKKeyframer* const keyframer = m_pVornic->GetKeyframer();
        keyframer && (plays || m_strKind == MARKER_LINK))
        for (const auto& [time, marker] : keyframer->GetMarkers())
            targets << marker->GetLabel();
    return targets;
}

void CLitDlgLink::OnKindChosen(const QString& kind) {
    if (m_strTarget == GetSteppingTarget(m_strKind)) m_strTarget.clear();
    m_strKind = kind;
    if (STEPPING_LINKS.contains(kind)) m_strTarget = GetSteppingTarget(kind);
    ShowLink();
}

void CLitDlgLink::OnNameTyped(const QDir& folder, const QString& text) {
    if (GetLink() != m_typedLink) {
        m_linkBeforeTyping = GetLink();
        m_bChosenBeforeTyping = m_bFileChosen;
    }
    const QFileInfo file(folder, text);
    const QString address = text.trimmed();
    const bool isAddress =
        IsAddress(address) || (address.startsWith(u"www.", Qt::CaseInsensitive) && !file.exists());
    // An empty name or the name of a folder chooses no file, so the link and the flag from before
    // the typing return.
    if (isAddress || text.isEmpty() || file.isDir()) {
        SetLink(isAddress ? address : m_linkBeforeTyping);
        m_bFileChosen = !isAddress && m_bChosenBeforeTyping;
        ShowLink();
    } else {
        OnFileChosen(file.absoluteFilePath());
    }
    // Recorded last, so that the next letter can tell whether the link was changed in between.
    m_typedLink = GetLink();
}

void CLitDlgLink::OnFileChosen(const QString& path) {
    m_bFileChosen = true;
    m_strKind = FILE_LINK;
    m_strTarget = path;
    ShowLink();
}

void CLitDlgLink::ShowLink() {
    // Clearing and refilling the box changes its edit text; the handler in AddStrip() would then
    // overwrite m_strTarget with an empty one.
    const QSignalBlocker quiet(m_pTargets);
    // A scheme that isn't in the list leaves the box without a choice, but stays in m_strKind and
    // so in the link.
    m_pKinds->setCurrentIndex(m_pKinds->findText(m_strKind));
    m_pTargets->clear();
    m_pTargets->addItems(GetTargets());
    m_pTargets->setCurrentIndex(m_pTargets->findText(m_strTarget));
    // Follows the index, because a target that isn't listed gives index -1, which empties the edit
    // text.
    m_pTargets->setEditText(m_strTarget);
    m_pTargets->setHidden(STEPPING_LINKS.contains(m_strKind));
    m_pLink->setText(GetLink());
}

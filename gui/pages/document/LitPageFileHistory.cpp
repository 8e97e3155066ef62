/*
 * Shows a document's save history and prepares the entry for the next save: its version, number
 * and comment. LoadValues fills the page from the stored history, Validate insists on a rising
 * version, and SaveValues leaves a pending entry in the history. Cleaning works on copies, which
 * the page shows at once but SaveValues alone puts in place. A document in a project has two
 * histories, the project's and its own, and both are kept in step.
 */
#include "gui/pages/document/LitPageFileHistory.h"

#include "engine/document/core/LitVornic.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitProjectSet.h"
#include "engine/storage/package/LitLinkedPackages.h"
#include "Fennix/services/LitAppInfo.h"
#include "gui/pages/LitPageRegistrar.h"
#include "platform/Texts.h"

#include <QRegularExpression>

namespace {

constexpr int HISTORY_DIALOG = 13608, HISTORY_CAPTION = 13518, HISTORY_ICON = 13608;
constexpr int TEXT_SAVE_NUMBER = 13520, TEXT_VERSION_TOO_LOW = 13523;
constexpr int TEXT_HISTORY_CLEANED = 13739, TEXT_HISTORY_ALTERED = 10616;

constexpr QLatin1String STORED_LINE_BREAK("#@"), SHOWN_LINE_BREAK("\r\n");

// Returning null means no page: outside the context of a document there is no history to show.
CLitPageRegistrar::Page MakeHistoryPage(const LitPageRequest& request) {
    if (request.m_context != LitPageContext::Document) return nullptr;
    return CLitPageRegistrar::Make<CLitPageFileHistory, LIT_PAGES_SAVE>(request);
}

const CLitPageRegistrar s_historyPage(LitPropertiesPlace::History, LitPageKey::History,
                                      MakeHistoryPage);

/// Keeps the first and the last save and what the program itself has noted, and notes the cleaning.
LitRef<CLitVersionHistoryList> MakeCleanedCopy(const CLitVersionHistoryList& stored,
                                               const QDateTime& now) {
    // Works on a clone, so the stored history stays whole if the cleaning is never saved. Of five
    // entries by users, the first and the fifth remain, followed by the note of the cleaning; a
    // single entry is both first and last and is kept once.
    const LitRef<CLitVersionHistoryList> copy = LitClone(stored);
    CLitVersionHistoryList& history = *copy;
    std::vector<LitRef<CLitVersionHistory>> kept;
    bool warned = false;
    for (const LitRef<CLitVersionHistory>& entry : history.m_entries) {
        // A comment counts as a note just when the program is named as the user, so a person's
        // comment with the same words doesn't save an entry from removal.
        const QString note =
            CLitVersionHistory::IsProgram(entry->GetUserName()) ? entry->GetComment() : QString();
        // Entries are compared by address, which works because the loop variable is a reference
        // into the list. Of the warnings of alteration between the two ends, the first is kept.
        if (&entry == &history.m_entries.front() || &entry == &history.m_entries.back() ||
            note == platform::text(TEXT_HISTORY_CLEANED) ||
            (note == platform::text(TEXT_HISTORY_ALTERED) && !std::exchange(warned, true)))
            kept.push_back(entry);
    }
    const CLitAppInfo& program = CLitAppInfo::Instance();
    // The note gets the new version but still the old save number; the counter moves on at the
    // end.
    history.m_currentVersion = CLitVersionHistoryList::NextVersionNumber(history.m_currentVersion);
    kept.push_back(LitMake<CLitVersionHistory>(
        history.m_currentVersion, history.m_nSaveCounter, program.GetProductName(), now,
        program.GetFullProductName(), platform::text(TEXT_HISTORY_CLEANED)));
    // Taken from the uncleaned history, which still has all the entries.
    kept.back()->m_cleaned = LitMarkSaves(stored);
    history.m_entries = std::move(kept);
    history.m_pending = nullptr;
    history.m_nSaveCounter = history.GetNextSaveNumber();
    return copy;
}

// Fills the existing object instead of exchanging it, since it belongs to the project or the IO
// manager. The pending save isn't copied, as a cleaned copy has none.
void Replace(CLitVersionHistoryList& history, const CLitVersionHistoryList& cleaned) {
    history.Clear();
    history.m_entries = cleaned.m_entries;
    history.m_nSaveCounter = cleaned.m_nSaveCounter;
    history.m_currentVersion = cleaned.m_currentVersion;
}

/// Who saved and when is entered by the save itself.
void SetPendingSave(CLitVersionHistoryList& history, const QString& version, QString comment) {
    static const QRegularExpression trailingSpace(QStringLiteral("\\s+$"));
    // The number and the previous version are taken once per save. Applying the page again before
    // that save replaces the version and the comment but doesn't use up another number.
    if (!history.m_pending) {
        history.m_previousVersion = history.m_currentVersion;
        history.m_nSaveCounter = history.GetNextSaveNumber();
    }
    history.m_currentVersion = version;
    history.m_pending = LitMake<CLitVersionHistory>();
    history.m_pending->SetVersionNumber(version);
    history.m_pending->SetAutoSaveNumber(history.m_nSaveCounter);
    // Spaces go first: once a line break at the end had become "#@", the pattern would no longer
    // match it.
    history.m_pending->SetComment(
        comment.remove(trailingSpace).replace(SHOWN_LINE_BREAK, STORED_LINE_BREAK));
}

} // namespace

CLitPageFileHistory::CLitPageFileHistory() : CLitPageVornic(HISTORY_DIALOG, HISTORY_CAPTION) {
    SetPageIconId(HISTORY_ICON);
    // Asked whenever the rows are enabled, and false without a document.
    const auto maySave = [this] {
        return GetVornic() &&
               GetLoadSaveFlags(GetVornic()->GetIOManager()->m_record, 2) & LIT_RIGHT_SAVE;
    };
    AddRows({
        Row::Text(ID_VERSION).EnabledIf(maySave),
        Row::Label(ID_SAVE_NUMBER).Beside().EnabledIf(maySave),
        Row::Lines(ID_COMMENT).EnabledIf(maySave),
        Row::Lines(ID_HISTORY).Grows(4).ReadOnly(),
        Row::Button(ID_CLEAN, [this] { OnClean(); }).Beside().EnabledIf(maySave),
    });
}

CLitPageFileHistory::~CLitPageFileHistory() = default;

// No row here is bound to these keys. Naming them makes the grid of advanced settings treat them
// as another page's and not offer them for editing.
void CLitPageFileHistory::CollectEditedProperties(std::set<QString>& keys) const {
    keys.insert({QStringLiteral("Signature"), QStringLiteral("AgreementText")});
}

// The project's history takes precedence over the document's own. The result is a borrowed pointer
// and may be null.
CLitVersionHistoryList* CLitPageFileHistory::GetStoredHistory() const {
    if (!GetVornic()) return nullptr;
    CLitProjectSet* const project = GetVornic()->GetProjectSet();
    return project ? &project->GetVersionHistory()
                   : GetVornic()->GetIOManager()->GetVersionHistory();
}

// Null outside a project, where GetStoredHistory already returns the document's own history and a
// second pass would handle it twice.
CLitVersionHistoryList* CLitPageFileHistory::GetProductHistory() const {
    return GetVornic() && GetVornic()->GetProjectSet()
               ? GetVornic()->GetIOManager()->GetVersionHistory()
               : nullptr;
}

void CLitPageFileHistory::LoadValues() {
    // A cleaned copy that waits to be saved is shown in place of the stored history; with neither,
    // an empty one stands in.
    LitRef<CLitVersionHistoryList> history = m_cleaned ? m_cleaned.get() : GetStoredHistory();
    if (!history) history = LitMake<CLitVersionHistoryList>();
    const CLitVersionHistory* const pending = history->m_pending.get();
    // A pending save has already taken its number and moved the current version on, so both are
    // read back as they are. Otherwise the next number is worked out without storing it.
    m_nSaveNumber = pending ? history->m_nSaveCounter : history->GetNextSaveNumber();
    m_previousVersion = pending ? history->m_previousVersion : history->m_currentVersion;
    SetValue(ID_VERSION, history->GetOfferedVersion());
    SetValue(ID_SAVE_NUMBER, platform::text(TEXT_SAVE_NUMBER, {QString::number(m_nSaveNumber)}));
    SetValue(ID_COMMENT, pending
                             ? pending->GetComment().replace(STORED_LINE_BREAK, SHOWN_LINE_BREAK)
                             : QString());
    SetValue(ID_HISTORY, history->GetHistoryText());
}

bool CLitPageFileHistory::Validate(bool report) {
    if (CLitVersionHistoryList::IsVersionGreater(GetValue(ID_VERSION).toString(),
                                                 m_previousVersion))
        return true;
    // Without leave to report, a version that is too low simply fails. Otherwise the user can
    // accept the next number after the previous version, or cancel and stay with the invalid one.
    if (!report || platform::ask({.text = platform::text(TEXT_VERSION_TOO_LOW),
                                  .buttons = platform::PromptButtons::OkCancel,
                                  .owner = window()}) != platform::PromptAnswer::Ok)
        return false;
    SetValue(ID_VERSION, CLitVersionHistoryList::NextVersionNumber(m_previousVersion));
    return true;
}

void CLitPageFileHistory::SaveValues() {
    CLitVersionHistoryList* const history = GetStoredHistory();
    if (!history) return;
    // The cleaned copy goes in before the pending save is set, because Replace overwrites the
    // counter and the current version. The exchange empties the member, so one cleaning is applied
    // once.
    if (const LitRef<CLitVersionHistoryList> cleaned = std::exchange(m_cleaned, nullptr))
        Replace(*history, *cleaned);
    const QString version = GetValue(ID_VERSION).toString();
    const QString comment = GetValue(ID_COMMENT).toString();
    SetPendingSave(*history, version, comment);

    // A project may be saved as a package, which holds only the document's own history.
    CLitVersionHistoryList* const own = GetProductHistory();
    if (!own) return;
    if (const LitRef<CLitVersionHistoryList> cleaned = std::exchange(m_cleanedProduct, nullptr))
        Replace(*own, *cleaned);
    // Read after the replacement, so that it fits the cleaned list. The two histories may have
    // advanced differently: if the page says 3 and the document's own history offers 5, the latter
    // gets 5 and its versions never run backwards.
    const QString offered = own->GetOfferedVersion();
    SetPendingSave(*own,
                   CLitVersionHistoryList::IsVersionGreater(version, offered) ? version : offered,
                   comment);
}

void CLitPageFileHistory::OnClean() {
    const CLitVersionHistoryList* const stored = GetStoredHistory();
    if (!stored) return;
    // Of the same time, so that the next save doesn't take one of the two notes for a new save.
    const QDateTime now = QDateTime::currentDateTime();
    // Starts from the stored history and not from an earlier cleaned copy, so pressing the button
    // twice doesn't pile up notes.
    m_cleaned = MakeCleanedCopy(*stored, now);
    const CLitVersionHistoryList* const own = GetProductHistory();
    m_cleanedProduct = own ? MakeCleanedCopy(*own, now) : nullptr;
    // The cleaned copy has no pending save, so LoadValues would empty the comment the user has
    // typed. The version isn't kept: it is offered anew to follow the note of the cleaning.
    const QVariant comment = GetValue(ID_COMMENT);
    LoadValues();
    SetValue(ID_COMMENT, comment);
}

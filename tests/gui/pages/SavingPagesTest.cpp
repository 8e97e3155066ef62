/*
 * Lists the pages around saving, security, signature and animation for the PageTable tests, and
 * tests apart what a table row cannot express. The history tests drive a page without a dialog:
 * values are set, Apply validates and saves them into a pending entry, and EnsureCurrentEntry
 * stands in for the save that completes it. The last tests check how the password field takes
 * pasted text and when a signature counts as modified.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitProjectSet.h"
#include "gui/pages/document/LitPageAnimation.h"
#include "gui/pages/document/LitPageFileHistory.h"
#include "gui/pages/document/LitPageSecurity.h"
#include "gui/pages/document/LitPageSignature.h"
#include "gui/pages/LitPageMontage.h"
#include "gui/pages/output/LitPageOutputVRK.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/gui/pages/PageTable.h"
#include "tests/support/ScriptedPrompts.h"

#include <QApplication>
#include <QClipboard>
#include <QLineEdit>
#include <QPushButton>

namespace {

// Two pages hosted in one, so that a single OK has to store the edits of both.
std::unique_ptr<CLitPageVornic> MakeOutputMontage() {
    auto montage = std::make_unique<CLitPageMontageProperties>(13639, 13625);
    montage->AddHostedPage(std::make_unique<CLitPageOutputVRK>(), "First");
    montage->AddHostedPage(std::make_unique<CLitPageExportProduct>(), "Second");
    return montage;
}

// Gives version and comment in one text, such as "2.1 one#@two", and an empty one while no save is
// pending.
QVariant ReadPendingSave(CLitVornic& core) {
    const LitRef<CLitVersionHistory> save = core.GetIOManager()->GetVersionHistory()->m_pending;
    return save ? save->GetVersionNumber() + u' ' + save->GetComment() : QString();
}

// Stored values are given where they differ from the input: "0,025 cm" becomes 0.25, and 52
// becomes 1560, thirty times as much. Line breaks become "\r\n" in the agreement but "#@" in the
// history comment, where the one at the end is dropped. The version 2.1 has no key of its own,
// because it is checked together with the comment through ReadPendingSave.
const PageCase SAVING_PAGES[] = {
    {"Security",
     makePage<CLitPageSecurity>,
     {{14119, true, "IOReduceAccuracy"}, {14120, "0,025 cm", "IOReduceAccuracyValue", 0.25}},
     DOCUMENT_AND_DEFAULTS},
    {"SecurityOfExport",
     makePage<CLitPageSecurity, false>,
     {{13528, true},
      {13531,
       "gear",
       "Security.Password",
       {},
       [](CLitVornic& core) { return core.GetIOManager()->GetPassword(); }}}},
    {"Signature",
     makePage<CLitPageSignature>,
     {{13670, true, "Signature"}, {13665, "one\ntwo", "AgreementText", "one\r\ntwo"}},
     DOCUMENT_AND_DEFAULTS},
    {"Output",
     makePage<CLitPageOutputVRK>,
     {{13807, "High (low quality)", "IOCompressionBits", 8}, {13870, false, "IOWriteNormals"}},
     DOCUMENT_AND_DEFAULTS},
    {"Montage",
     MakeOutputMontage,
     {{13870, false, "IOWriteNormals"},
      {13765, false, "ExportOnlyVisible"},
      {13766, true, "ExportCollaborations"}},
     DOCUMENT_AND_DEFAULTS},
    {"Animation",
     makePage<CLitPageAnimation>,
     {{14068, 12, "Fps", {}, [](CLitVornic& core) { return core.GetKeyframer()->GetFPS(); }},
      {14067, 3, "InterFrames"},
      {14118, 52, "CameraSmoothTime", 1560},
      {14069, 77, "CameraSmoothThreshold"}},
     DOCUMENT_AND_DEFAULTS},
    {"History",
     makePage<CLitPageFileHistory>,
     {{13622, "2.1"}, {13623, "one\ntwo\n", "pending", "2.1 one#@two", ReadPendingSave}}},
};

class HistoryPageTest : public testing::Test {
protected:
    void SetUp() override {
        // Makes five entries, 1.0.0 to 1.0.4, so the page proposes 1.0.5 for the next save.
        for (int save = 0; save < 5; ++save)
            GetHistory().EnsureCurrentEntry();
        m_page.SetVornic(m_core.get());
        m_page.LoadValues();
    }
    CLitVersionHistoryList& GetHistory() { return *m_core->GetIOManager()->GetVersionHistory(); }
    QString GetVersion() { return m_page.GetValue(CLitPageFileHistory::ID_VERSION).toString(); }
    // Validation may show a prompt; if it refuses, nothing is saved and the pending entry stays as
    // it was.
    bool Apply() {
        if (!m_page.Validate(true)) return false;
        m_page.SaveValues();
        return true;
    }
    void Clean() {
        // The button exists only once the page has been created.
        m_page.Create();
        FindControl<QPushButton>(m_page, CLitPageFileHistory::ID_CLEAN)->click();
    }

    ScriptedPrompts m_prompts;
    // Declared before the page, which keeps a plain pointer to it and is therefore destroyed
    // first.
    const LitRef<CLitVornic> m_core = MakeDocument();
    CLitPageFileHistory m_page;
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Saving, PageTable, testing::ValuesIn(SAVING_PAGES), nameOfCase);

TEST_F(HistoryPageTest, a_version_that_is_not_greater_is_refused_or_corrected) {
    EXPECT_EQ(GetVersion(), "1.0.5");
    m_page.SetValue(CLitPageFileHistory::ID_VERSION, "1.0.4");
    // The last entry already has 1.0.4. The first answer refuses the save, the second accepts the
    // correction to 1.0.5.
    m_prompts.answers = {platform::PromptAnswer::Cancel, platform::PromptAnswer::Ok};
    EXPECT_FALSE(Apply());
    EXPECT_FALSE(GetHistory().m_pending);
    // Applied twice, it is still one save.
    EXPECT_TRUE(Apply() && Apply());
    // One prompt for the refused attempt and one for the corrected one; applying again asks
    // nothing, as the version is then valid.
    EXPECT_EQ(m_prompts.texts.size(), 2);
    EXPECT_EQ(GetHistory().m_currentVersion, "1.0.5");
    // Five entries from SetUp and one pending save; counting the second Apply would give 7.
    EXPECT_EQ(GetHistory().m_nSaveCounter, 6);
}

TEST_F(HistoryPageTest, a_failed_save_leaves_its_date_to_the_next_one) {
    m_page.SetValue(CLitPageFileHistory::ID_COMMENT, "typed");
    ASSERT_TRUE(Apply());
    // The folder does not exist, so the save fails after the pending entry was made. The entry has
    // to keep its comment and remain without a date.
    EXPECT_FALSE(m_core->GetIOManager()->SaveByExtension({}, "/missing/folder/a.vrk", {}));
    ASSERT_TRUE(GetHistory().m_pending);
    EXPECT_EQ(GetHistory().m_pending->GetComment(), "typed");
    EXPECT_FALSE(GetHistory().m_pending->GetDateTime().isValid());
}

TEST_F(HistoryPageTest, cleaning_keeps_the_ends_and_says_so_once_it_is_applied) {
    m_page.SetValue(CLitPageFileHistory::ID_COMMENT, "typed");
    Clean();
    // The button alone removes nothing. It only reserves 1.0.5 for the cleaning, which moves the
    // typed save on to 1.0.6.
    EXPECT_EQ(GetHistory().m_entries.size(), 5u);
    EXPECT_EQ(GetVersion(), "1.0.6");
    ASSERT_TRUE(Apply());
    // Turns the pending save into an entry, which also gives it its date.
    GetHistory().EnsureCurrentEntry();
    QStringList saves;
    for (const LitRef<CLitVersionHistory>& entry : GetHistory().m_entries)
        saves << entry->GetVersionNumber() + entry->GetComment().right(7);
    // The entries 1.0.1 to 1.0.3 are gone. The last seven letters of a comment are enough to
    // recognise "cleaned" and "typed".
    EXPECT_EQ(saves.join(u' ').toStdString(), "1.0.0 1.0.4 1.0.5cleaned 1.0.6typed");
    EXPECT_TRUE(GetHistory().m_entries.back()->GetDateTime().isValid());
}

TEST_F(HistoryPageTest, cleaning_a_project_cleans_what_its_packages_hold) {
    const auto project = LitMake<CLitProjectSet>();
    // The project gets a copy of the five entries, so its list and the document's can only both
    // shrink if each is cleaned.
    project->SetVersionHistory(LitClone(GetHistory()));
    m_core->SetProjectSet(project);
    Clean();
    ASSERT_TRUE(Apply());
    for (const CLitVersionHistoryList* const history :
         {&project->GetVersionHistory(), &GetHistory()})
        EXPECT_EQ(history->m_entries.size(), 3u);
}

TEST(SecurityPageTest, a_pasted_password_leaves_its_line_break_behind) {
    const LitRef<CLitVornic> core = MakeDocument();
    CLitPageSecurity page(false);
    page.SetVornic(core.get());
    page.LoadValues();
    page.Create();
    auto& password = *FindControl<QLineEdit>(page, CLitPageSecurity::ID_PASSWORD);
    QApplication::clipboard()->setText("gear\n");
    password.paste();
    EXPECT_EQ(page.GetValue(CLitPageSecurity::ID_PASSWORD), "gear");
    // Text typed afterwards has to follow directly on the pasted word.
    password.insert("1");
    EXPECT_EQ(page.GetValue(CLitPageSecurity::ID_PASSWORD), "gear1");
}

TEST(SignaturePageTest, only_a_change_marks_the_signature_as_modified) {
    const LitRef<CLitVornic> core = MakeDocument();
    LitDocumentRecord& record = core->GetIOManager()->m_record;
    // The loaded and the current signature start out equal, so a difference can only come from the
    // page.
    record.m_signature = record.m_loadedSignature = {true, "logo.bmp", "a#@b", 0, 4711};
    CLitPageSignature page;
    page.SetVornic(core.get());
    page.LoadValues();
    page.Create();
    // Saving untouched values must turn the agreement's line break back into "#@"; otherwise the
    // signature would already differ here.
    page.SaveValues();
    EXPECT_FALSE(record.m_bSignatureModified);

    page.SetValue(CLitPageSignature::ID_AGREEMENT, "a\r\nc");
    page.SaveValues();
    EXPECT_TRUE(record.m_bSignatureModified);
    // Only the agreement has changed; the other parts pass through the page unaltered.
    EXPECT_EQ(record.m_signature, (LitSignature{true, "logo.bmp", "a#@c", 0, 4711}));
}

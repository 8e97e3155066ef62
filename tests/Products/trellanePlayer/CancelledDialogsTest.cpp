/*
 * Checks that Cancel in the two settings dialogs takes back whatever was edited in them. The
 * fixture opens a sample and describes the state as named texts: preferences, defaults, data
 * paths, stored values and the document itself. The test takes that description and a picture
 * once, edits every page of each dialog, cancels, and compares again.
 */
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/settings/preferences/LitDataPathSet.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitProperty.h"
#include "gui/controls/sheets/LitPageData.h"
#include "gui/controls/sheets/LitTreePropSheet.h"
#include "platform/Registry.h"
#include "tests/Products/trellanePlayer/OpenPlayer.h"
#include "tests/support/Controls.h"

#include <QFile>
#include <QPointer>

#include <map>
#include <set>

namespace {

/// Changes one control of each kind.
int ChangePage(CLitPageData& page) {
    // The list is taken before the first edit, and a QPointer turns null when its widget is
    // destroyed, so replaced controls are skipped.
    QList<QPointer<QWidget>> controls;
    for (QWidget* const control : page.findChildren<QWidget*>())
        controls << control;
    std::set<std::string> kinds;
    // An edit may disable or replace others.
    for (const QPointer<QWidget>& control : controls) {
        // Controls that are hidden or scrolled out of sight have an empty visible region, so the
        // page must be on screen by now.
        if (!control || !control->isEnabled() || control->visibleRegion().isEmpty()) continue;
        const std::string kind = control->metaObject()->className();
        // A kind counts only once a change succeeded. If the first of three check boxes cannot be
        // changed, the second is tried, and after its success the third is left alone.
        if (!kinds.contains(kind) && changeControl(*control)) kinds.insert(kind);
    }
    return int(kinds.size());
}

class CancelledDialogsTest : public OpenPlayer {
protected:
    void SetUp() override {
        OpenPlayer::SetUp();
        WriteAndOpen("sample.vrk");
        // Waits until the thumbnails are done, so that their making does not overlap with the
        // snapshots.
        ASSERT_TRUE(waitFor([&] { return GetCore().GetViewportManager()->m_bThumbnailsValid; }));
    }

    CLitVornic& GetCore() { return *GetFrame().GetVornic(); }
    QImage ReadView() {
        CLitViewport& viewport = *GetFrame().GetView()->GetViewport();
        // The first frame of a document is a draft.
        viewport.RedrawNow();
        viewport.RedrawNow();
        return viewport.ReadPicture()->ToImage();
    }

    QByteArray Write(const CLitPropertySet& set) {
        // Not used by name; it has to live until the set has been written.
        const CLitProperty::SaveSwitch all(CLitProperty::SaveSwitch::ALL);
        return set.SaveToXmlFile(m_user.path("set.xml")) ? ReadFile("set.xml") : QByteArray();
    }
    // Gives an empty array if the file cannot be opened.
    QByteArray ReadFile(const QString& name) const {
        QFile file(m_user.path(name));
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    }
    /// What a dialog of settings could have changed.
    std::map<std::string, QByteArray> Describe() {
        const platform::RegistryKey key = CLitPreferences::GetRegistryKey();
        QByteArray stored;
        for (const QString& name : key.valueNames())
            stored += (name + '=' + key.value(name)->asText() + '\n').toUtf8();
        GetCore().GetIOManager()->SaveByExtension({}, m_user.path("state.vrkXml"), {});
        QByteArray document = ReadFile("state.vrkXml");
        // It lists every time of saving.
        const qsizetype history = document.indexOf("<VersionHistory");
        // Cuts from the opening tag up to the closing tag, which stays in the text on both sides
        // of the comparison.
        document.remove(history, document.indexOf("</VersionHistory>") - history);
        return {{"preferences", Write(CLitPreferences::GetInstance())},
                {"defaults", Write(CLitVornicPreferences::GetInstance())},
                {"data paths", Write(GetDataPathSet())},
                {"stored preferences", stored},
                {"document", document}};
    }

    /// Changes something on every page of the dialog, and closes it by Cancel.
    void ChangeEveryPageAndCancel(int command) {
        // Runs while the command is still inside its modal dialog, and has to close it, or the
        // command would not return.
        const auto use = [](QWidget& dialog) {
            CLitTreePropSheetCtrl& sheet = dynamic_cast<CLitTreePropSheet&>(dialog).GetPageCtrl();
            for (CLitPageData* const page : sheet.GetPages().GetDataPages()) {
                sheet.SelectPage(*page);
                // The selected page must really be shown before ChangePage looks for visible
                // controls.
                runEvents();
                EXPECT_GT(ChangePage(*page), 0) << qPrintable(page->GetPageTitle());
                savePicture(dialog, dialog.windowTitle() + u' ' + page->GetPageTitle());
            }
            clickOn(*FindControl(dialog, LIT_ID_CANCEL));
        };
        EXPECT_TRUE(useModalDialog([&] { Run(command); }, use));
    }
};

} // namespace

TEST_F(CancelledDialogsTest, nothing_remains_of_changes_on_every_page) {
    // Taken once for both dialogs, so what the first one left behind would also show after the
    // second.
    const auto before = Describe();
    const QImage picture = ReadView();
    for (const int command : {COMMAND_DOCUMENT_PROPERTIES, COMMAND_APPLICATION_PREFERENCES}) {
        ChangeEveryPageAndCancel(command);
        for (const auto& [what, text] : Describe())
            EXPECT_EQ(text.toStdString(), before.at(what).toStdString()) << command << ' ' << what;
        EXPECT_TRUE(ReadView() == picture) << command;
        // The sample was just opened, so any step in the history would come from a cancelled
        // dialog.
        EXPECT_FALSE(GetCore().GetCommandManager()->CanUndo());
    }
}

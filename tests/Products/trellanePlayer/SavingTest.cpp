/*
 * Works the player's Save and Save As through its window, then compares the files on disk, the
 * title and the questions that were asked. A typical test writes a document into the user's
 * folder, opens it, changes the document or the files behind the player's back, runs a command and
 * checks what came of it. Answers and file names are queued in the prompt object before the
 * command that uses them, and the texts it was asked pile up there until a test clears them. Where
 * the dialog itself matters, the scripted responder is taken away for a while and keys are pressed
 * in the real window.
 */
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/document/core/LitProjectPropSet.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/paper/images/LitDropFile.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitPresentState.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitLinkManager.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropLink.h"
#include "gui/controls/dialogs/LitFileDialog.h"
#include "gui/controls/sheets/LitTreePropSheet.h"
#include "gui/controls/sheets/LitTreePropSheetCtrl.h"
#include "gui/pages/document/LitPageFileHistory.h"
#include "gui/pages/document/LitPageProject.h"
#include "gui/pages/document/LitPageSecurity.h"
#include "gui/player/LitOGLWnd.h"
#include "platform/Folders.h"
#include "platform/SafeFile.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/engine/geometry/Solids.h"
#include "tests/Products/trellanePlayer/OpenPlayer.h"
#include "tests/support/Controls.h"
#include "tests/support/Photograph.h"
#include "tests/support/RealInput.h"
#include "tests/support/ScriptedPrompts.h"

#include <QAbstractButton>
#include <QAction>
#include <QMessageBox>
#include <QProcess>
#include <QScopeGuard>
#include <QStorageInfo>

#include <gtest/gtest.h>

#include <csignal>
#include <functional>
#include <sys/resource.h>
#include <utility>

namespace {

// Points TMPDIR into the user's folder for the length of one test. GoogleTest makes a new object
// per test, so the variable is set and given back around each of them.
class SavingTest : public OpenPlayer {
protected:
    // m_temporary already holds the old value here, because member initializers run before the
    // constructor's body. Reading it in the body after qputenv would save the new folder instead.
    SavingTest() {
        // The user's documents lie elsewhere.
        QDir().mkpath(m_user.path("temporary"));
        // The folder has to exist by now, since what creates temporary files does not create
        // TMPDIR itself.
        qputenv("TMPDIR", QFile::encodeName(m_user.path("temporary")));
    }
    ~SavingTest() override {
        // A variable that was not set is removed again. Setting it to an empty text would leave
        // the process in another state than before.
        m_temporary.isNull() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", m_temporary);
    }

    // Takes what follows the first " - " of the window title, so a file name that contains " - "
    // itself comes back whole. A title without the separator gives an empty text.
    std::string GetTitleName() { return GetFrame().windowTitle().section(" - ", 1).toStdString(); }

    // A file that is missing or cannot be read gives the same empty array as an empty file. Where
    // that difference counts, the tests ask QFile::exists instead.
    QByteArray Read(const QString& name) {
        QFile file(m_user.path(name));
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    }

    // Append opens the file for writing without emptying it, which WriteOnly would do. A failed
    // assertion leaves this function but not the test that called it.
    static void SetTime(const QString& path, const QDateTime& time) {
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::Append) &&
                    file.setFileTime(time, QFile::FileModificationTime));
    }

    /// In the real dialog. Returns the history that it showed.
    QString SaveAs(const QString& name, const QString& comment) {
        // Without a responder the command shows its real dialog. The former one is kept, because
        // the save that the dialog starts still needs it.
        platform::PromptResponder* const scripted = platform::setPromptResponder(nullptr);
        QString history;
        const auto use = [&](QWidget& dialog) {
            typeText(name);
            auto& options = *FindControl<CLitTreePropSheetCtrl>(dialog, CLitFileDialog::ID_OPTIONS);
            const CLitPageData& page = *options.FindPage(LitPageKey::History);
            pressKeys("ctrl+Next");
            enterInto(*FindControl(page, CLitPageFileHistory::ID_COMMENT), comment);
            // Read before the save is started, so the text lists the earlier saves and not the one
            // under way.
            history = page.GetValue(CLitPageFileHistory::ID_HISTORY).toString();
            EXPECT_EQ(findLayoutFaults(dialog).join(u'\n').toStdString(), "");
            savePicture(dialog, "SaveAs");
            // From here on messages are answered by the script again. If this came after alt+s, a
            // message raised by the save would open as a second real window that nothing here
            // answers.
            platform::setPromptResponder(scripted);
            pressKeys("alt+s");
            // The file is written while the dialog closes, so callers may look at the disk as soon
            // as SaveAs returns.
            waitFor([&] { return !dialog.isVisible(); });
        };
        EXPECT_TRUE(useModalDialog([this] { Run(COMMAND_SAVE_AS); }, use));
        return history;
    }

private:
    // A null array stands for a variable that was not set, which the destructor tells apart from
    // an empty one.
    const QByteArray m_temporary = qgetenv("TMPDIR");
};

/// Does something while the next message stands open.
class BusyPrompts : public ScriptedPrompts {
public:
    // Stands in for another program that acts at the worst moment. It has to be set again for each
    // message that it is to interrupt.
    std::function<void()> m_meanwhile;

    platform::PromptAnswer ask(const platform::Prompt& prompt) override {
        // The member is emptied before the action runs, so it runs once even if it leads to
        // another message. Tests also read an empty member as proof that a message did come up.
        // The action is over before the answer is given, so the player goes on with the changed
        // files.
        if (m_meanwhile) std::exchange(m_meanwhile, {})();
        return ScriptedPrompts::ask(prompt);
    }
};

} // namespace

// The name "a.b" has a dot but no known extension, so .vrk is added to it whole. A full "e.vrkXml"
// is kept and selects the XML format instead.
TEST_F(SavingTest, save_as_writes_a_package_with_its_comments) {
    WriteAndOpen("sample.vrk");
    const QByteArray original = Read("sample.vrk");
    SaveAs("a.b", "first comment");
    EXPECT_EQ(GetTitleName(), "a.b.vrk");
    EXPECT_EQ(Read("sample.vrk"), original);
    // With -t unzip checks the archive without unpacking it, and 0 means that it found no errors.
    // QProcess::execute gives a negative number if the program cannot be started, so a machine
    // without unzip fails here.
    EXPECT_EQ(QProcess::execute("unzip", {"-tqq", m_user.path("a.b.vrk")}), 0);
    // The entry for the recent file gets its text when the states are updated, so that has to come
    // before the text is read.
    GetFrame().GetCommands().UpdateStates();
    EXPECT_TRUE(
        GetFrame().GetCommands().GetAction(COMMAND_FIRST_RECENT_FILE)->text().endsWith("a.b.vrk"));

    SaveAs("c", "second comment");
    Open("c.vrk");
    // The newest save comes first. Behind c.vrk lie the writing of the sample, a.b and c, which
    // makes three lines: "second comment" is at 0, "first comment" at 1 and the sample's own at 2.
    // The save as "d" is not among them yet.
    const QStringList saves = SaveAs("d", {}).split("\r\n");
    ASSERT_EQ(saves.size(), 3);
    EXPECT_TRUE(saves[0].startsWith("1.0.2 (3) - 20") && saves[0].endsWith("second comment"));
    EXPECT_TRUE(saves[1].endsWith("first comment"));

    SaveAs("e.vrkXml", {});
    EXPECT_EQ(GetTitleName(), "e.vrkXml");
    EXPECT_TRUE(Read("e.vrkXml").startsWith("<?xml"));
}

// The same path is filled twice with different pictures, and a save lies between the two. The
// second must not take the place of the first, neither in the open document nor in the one that is
// read back.
TEST_F(SavingTest, a_saved_picture_stays_when_the_next_one_has_the_same_name) {
    // For the SVG the colour is in plan.css, and the text of plan.svg is the same both times. So
    // the two drawings can be told apart by the style sheet alone, and "file" is switched to that
    // for the time stamp below.
    const auto write = [&](const QString& path, const QColor& color, int day) {
        QString file = path;
        if (path.endsWith(".svg")) {
            file = m_user.path("plan.css");
            ASSERT_TRUE(platform::saveFile(file, "rect {fill: " + color.name().toLatin1() + "}"));
            ASSERT_TRUE(platform::saveFile(path,
                                           "<?xml-stylesheet type=\"text/css\" href=\"plan.css\"?>"
                                           "<svg><rect width='40' height='40'/></svg>"));
        } else {
            QImage picture(40, 40, QImage::Format_RGB32);
            picture.fill(color);
            ASSERT_TRUE(picture.save(path));
        }
        // The days are set by hand, as two files written shortly after one another might get the
        // same time. The first is from January 1 and the second from January 2.
        SetTime(file, QDateTime(QDate(2020, 1, day), QTime()));
    };
    for (const char* const name : {"shot.png", "plan.svg"}) {
        SCOPED_TRACE(name);
        WriteAndOpen("sample.vrk");
        const auto drop = [&](const QColor& color, int left, int day) {
            write(m_user.path(name), color, day);
            EXPECT_EQ(
                DropFiles(*GetFrame().GetView()->GetViewport(), {left, 200}, {m_user.path(name)}),
                QStringList());
        };
        // Samples one pixel at each drop point, x = 150 for the first picture and x = 450 for the
        // second, both at y = 200. The redraw comes first so that the pixels belong to the present
        // state.
        const auto expectBoth = [&] {
            CLitViewport& viewport = *GetFrame().GetView()->GetViewport();
            viewport.RedrawNow();
            const QImage seen = viewport.ReadPicture()->ToImage();
            EXPECT_EQ(seen.pixelColor(150, 200).name(), QColor(Qt::green).name());
            EXPECT_EQ(seen.pixelColor(450, 200).name(), QColor(Qt::blue).name());
        };
        drop(Qt::green, 150, 1);
        // This save puts the green picture into the package before the file of that name turns
        // blue.
        Run(COMMAND_SAVE);
        drop(Qt::blue, 450, 2);
        expectBoth();
        Run(COMMAND_SAVE);
        // Up to here the pictures might come from memory. Opening the file again shows that both
        // are stored in it.
        Open("sample.vrk");
        expectBoth();
    }
}

// Whether a document is a project depends on the format it was last saved in, but its level of
// detail goes along with it through each format. The level belongs to the document and must not
// find its way into the user's preferences.
TEST_F(SavingTest, a_project_that_is_saved_as_a_package_is_none_any_more) {
    WriteAndOpen("a.vrkProj");
    CLitVornic& core = *GetFrame().GetVornic();
    ASSERT_TRUE(core.GetProjectSet());
    core.GetProjectOptions().SetLevelOfDetail(3);
    // The first round turns the project into a package, copy.vrk. The second goes from that
    // package to copy.vrkXml, so it starts from a document that is no project any more and still
    // expects the 3.
    for (const char* const name : {"copy", "copy.vrkXml"}) {
        SaveAs(name, {});
        EXPECT_FALSE(core.GetProjectSet()) << name;
        EXPECT_EQ(core.GetProjectOptions().GetLevelOfDetail(), 3) << name;
        const auto look = [](QWidget& dialog) {
            CLitTreePropSheetCtrl& sheet = dynamic_cast<CLitTreePropSheet&>(dialog).GetPageCtrl();
            CLitPageData& page = *sheet.FindPage(LitPageKey::Project);
            sheet.SelectPage(page);
            EXPECT_FALSE(FindControl(page, CLitPageProject::ID_DETAIL)->isEnabled());
            // Escape leaves the properties without applying them, so looking at the page does not
            // change the level that the next round checks.
            pressKeys("Escape");
        };
        EXPECT_TRUE(useModalDialog([this] { Run(COMMAND_DOCUMENT_PROPERTIES); }, look));
    }
    // The 3 that was set above is the document's own. Had it been written to the preferences, each
    // document opened later would start with it.
    EXPECT_EQ(CLitVornicPreferences::GetInstance().GetLevelOfDetail(), 1);
    // The way back: saved as a project once more, the level goes into the file, and the document
    // that is opened from there has it again.
    SaveAs("b.vrkProj", {});
    Open("b.vrkProj");
    EXPECT_EQ(GetFrame().GetVornic()->GetProjectOptions().GetLevelOfDetail(), 3);

    // What was a model alone loads as all documents do.
    Open("copy.vrkGeom");
    SaveAs("c.vrkProj", {});
    GetFrame().GetVornic()->GetProjectOptions().SetLevelOfDetail(3);
    SaveAs("c.vrk", {});
    EXPECT_EQ(CLitVornicPreferences::GetInstance().GetLevelOfDetail(), 1);
}

// The file named in the dialog does not exist in either case, so looking for that name alone would
// find nothing to ask about. What would be lost is a companion that the format writes beside it.
TEST_F(SavingTest, save_as_asks_before_it_replaces_the_files_of_another_document) {
    WriteAndOpen("sample.vrk");
    m_user.write("parts.vrkGeom", "somebody else's");
    m_user.write("motor.vrkXml", "somebody else's");
    platform::PromptResponder* const scripted = platform::setPromptResponder(nullptr);
    // The first of each pair is what the user types, the second is the file that saving under that
    // name would replace as well. For parts.vrkXml that is the geometry, for motor.vrkProj the XML
    // document.
    for (const auto& [name, file] :
         {std::pair("parts.vrkXml", "parts.vrkGeom"), std::pair("motor.vrkProj", "motor.vrkXml")}) {
        SCOPED_TRACE(name);
        // Starts the save with alt+s and answers the question that follows with the given key. It
        // returns when the question is gone, while the file dialog may still be open.
        const auto answer = [&](const char* key) {
            // The button stays down for a moment.
            bool isAsked = false;
            const auto save = [&] {
                pressKeys("alt+s");
                // The key press returns before the question is up. Waiting for the flag keeps the
                // events running until the question has opened, so that useModalDialog finds a
                // window to work in.
                waitFor([&] { return isAsked; });
            };
            useModalDialog(save, [&](QWidget& question) {
                isAsked = true;
                EXPECT_TRUE(dynamic_cast<QMessageBox&>(question).text().startsWith(file));
                pressKeys(key);
                waitFor([&] { return !question.isVisible(); });
            });
        };
        const auto use = [&](QWidget& dialog) {
            typeText(name);
            // Return presses the default button, and that has to be the refusal: the foreign file
            // is still there afterwards and the dialog stays open for another name.
            answer("Return");
            EXPECT_EQ(Read(file), "somebody else's");
            // The dialog has to be the active window again, or the next keys would not reach it.
            ASSERT_TRUE(dialog.isVisible() && showActive(dialog));
            answer("alt+y");
            waitFor([&] { return !dialog.isVisible(); });
        };
        EXPECT_TRUE(useModalDialog([this] { Run(COMMAND_SAVE_AS); }, use));
        EXPECT_NE(Read(file), "somebody else's");
        EXPECT_EQ(GetTitleName(), name);
    }
    platform::setPromptResponder(scripted);
}

// An XML document may refer to a product by its file name, and a package may be saved back to such
// a document. As long as the product is where the link says, the link is written again and nothing
// is asked. With the product gone, the player has to ask first.
TEST_F(SavingTest, save_as_asks_before_copies_replace_links_to_products) {
    ASSERT_TRUE(WriteSample(m_user.path("gear.vrkXml")));
    m_user.write("machine.vrkXml",
                 R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable">)"
                 R"(<CLitAssyRoot Ident="-1"><CLitAssyGroup Ident="g" IsInstanceOf="gear.vrkXml"/>)"
                 R"(</CLitAssyRoot></Server></DocumentVRK>)");
    Open("machine.vrkXml");
    SaveAs("machine.vrk", {});
    // Saves under the XML name and counts the questions that name gear.vrkXml. The list is emptied
    // first, so each call counts its own save. Since the document goes by the XML name afterwards,
    // the package is opened anew before the next call.
    const auto countQuestions = [this] {
        m_prompts.texts.clear();
        SaveAs("machine.vrkXml", {});
        return m_prompts.texts.filter("is linked to these products:\n\ngear.vrkXml").size();
    };
    EXPECT_EQ(countQuestions(), 0);
    EXPECT_TRUE(Read("machine.vrkXml").contains("IsInstanceOf"));
    Open("machine.vrk");
    EXPECT_EQ(countQuestions(), 0);
    EXPECT_TRUE(Read("machine.vrkXml").contains("IsInstanceOf"));
    Open("machine.vrk");
    // The link now leads nowhere, which is why the same save that asked nothing twice asks once.
    QFile::rename(m_user.path("gear.vrkXml"), m_user.path("moved.vrkXml"));
    EXPECT_EQ(countQuestions(), 1);
}

// Each case is opened and saved, and the time stamp, the first bytes and the file dialogs show
// whether its own file was written. Where it was not, a new name has to be suggested and the
// foreign b.vrk has to survive.
TEST_F(SavingTest, save_replaces_only_a_writable_file_of_the_same_format) {
    m_user.write("b.vrk", "somebody else's");
    const struct {
        const char* m_name;
        bool m_bInPlace;
        bool m_bReadOnly = false;
    } cases[] = {{"a.VRK", true},     {"c.vrkXml", true},   {"d.xml", true},
                 {"e.vrkProj", true}, {"b.vrkGeom", false}, {"f.vrk", false, true}};
    for (const auto& [name, inPlace, readOnly] : cases) {
        SCOPED_TRACE(name);
        ASSERT_TRUE(WriteSample(m_user.path(name)));
        const QString path = m_user.path(name);
        // A date long past, so that a write happening now is sure to leave another time, however
        // fast the test runs.
        const QDateTime past = QDateTime::fromSecsSinceEpoch(1'000'000'000);
        SetTime(path, past);
        Open(name);
        if (readOnly) QFile::setPermissions(path, QFile::ReadOwner);
        // Two bytes are enough to tell a package, which starts with "PK", from a text that starts
        // with "<".
        const QByteArray format = Read(name).left(2);
        m_prompts.filePrompts.clear();

        ASSERT_TRUE(Run(COMMAND_SAVE));
        EXPECT_EQ(QFileInfo(path).lastModified() != past, inPlace);
        EXPECT_EQ(Read(name).left(2), format);
        ASSERT_EQ(m_prompts.filePrompts.size(), inPlace ? 0u : 1u);
        if (!inPlace) {
            // A write-protected f.vrk leads to "f 2.vrk" beside it. For b.vrkGeom the last
            // extension is cut off, which leaves ".../b" without one.
            EXPECT_EQ(m_prompts.filePrompts[0].path,
                      readOnly ? m_user.path("f 2.vrk") : path.section(u'.', 0, -2));
        }
        // Opening it once more shows that the file is still a readable document after the save.
        Open(name);
    }
    EXPECT_EQ(Read("b.vrk"), "somebody else's");
    // The texts are not cleared between the cases, so this covers the whole table: the read-only
    // file leads to the single message, and the model alone goes to the file dialog without one.
    ASSERT_EQ(m_prompts.texts.size(), 1);
    EXPECT_TRUE(m_prompts.texts[0].contains("f.vrk\" is write-protected"));
}

// Mail programs and archivers put files into temporary or cache folders, where the user's work
// would not last. For those Save suggests the documents folder, while a writable file directly in
// the temporary folder is saved in place.
TEST_F(SavingTest, what_others_have_unpacked_for_a_look_is_saved_among_the_documents) {
    ASSERT_TRUE(WriteSample(m_user.path("sample.vrk")));
    // m_user.path puts the user's folder in front, so the cache folder is needed relative to the
    // home folder. This holds as long as both start from the same place.
    const QString cache = QDir::home().relativeFilePath(
        QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation));
    const struct {
        QString m_name;
        bool m_bInPlace;
        bool m_bReadOnly = false;
        bool m_bGone = false;
    } cases[] = {{"temporary/a.vrk", true},
                 {"temporary/mail/b.vrk", false, true},
                 {"temporary/mail/f.vrk", false, true, true},
                 {"temporary/.archive/c.vrk", false},
                 {cache + "/mail/d.vrk", false},
                 {cache + "/.archive/e.vrk", false}};
    for (const auto& [name, inPlace, readOnly, gone] : cases) {
        SCOPED_TRACE(name.toStdString());
        const QString path = m_user.path(name);
        ASSERT_TRUE(QDir().mkpath(QFileInfo(path).path()));
        ASSERT_TRUE(QFile::copy(m_user.path("sample.vrk"), path));
        if (readOnly) QFile::setPermissions(path, QFile::ReadOwner);
        Open(name);
        // Removed after loading, so the document is open but its file cannot be looked at any
        // more.
        if (gone) QFile::remove(path);
        m_prompts.filePrompts.clear();
        EXPECT_TRUE(Run(COMMAND_SAVE));
        ASSERT_EQ(m_prompts.filePrompts.size(), inPlace ? 0u : 1u);
        if (!inPlace) {
            // baseName cuts at the first dot, so "temporary/mail/b.vrk" becomes "b" in the
            // documents folder, with no extension.
            EXPECT_EQ(m_prompts.filePrompts[0].path,
                      platform::documentsFolder() + u'/' + QFileInfo(path).baseName());
        }
    }
    EXPECT_EQ(m_prompts.texts, QStringList());
}

// One package holds a document that links to another, which links to a third. The linked files
// exist inside the packages alone, so they have no folder of their own to be saved in. The
// suggestion has to follow the place where the outermost document was saved last.
TEST_F(SavingTest, a_linked_document_from_a_package_is_saved_beside_that) {
    for (const char* const folder : {"mail", "work"})
        QDir(m_user.path("")).mkpath(folder);
    const auto makeLink = [this](const QString& name) {
        return CLitLink("file://" + m_user.path(name));
    };
    // Built from the end of the chain, because a linked file has to exist while the document that
    // takes it in is saved: three.vrk first, then two.vrk with a link to it, then mail/one.vrk
    // with a link to two.vrk.
    for (const auto& [name, linked] :
         {std::pair{"three.vrk", ""}, {"two.vrk", "three.vrk"}, {"mail/one.vrk", "two.vrk"}}) {
        const LitRef<CLitVornic> core = MakeDocument();
        core->GetSceneManager()->CreateScene();
        const auto part = test::AddSolid(*core, test::MakeCubeCorners());
        part->CaptureNeutralSet();
        if (*linked) {
            const auto link = LitMake<CLitProp<CLitLink>>(u"Link");
            link->SetValue(makeLink(linked));
            part->SetNeutralValue(link.get());
            core->GetIOManager()->GetFileOrigins().AddChosen(m_user.path(linked));
        }
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, m_user.path(name), {}));
        // Once it is packed, the original goes. From now on the link can be followed only through
        // the copy in the package.
        if (*linked) QFile::remove(m_user.path(linked));
    }
    // The first round saves one.vrk where it already was and expects mail/two and mail/three. The
    // second saves it to work and expects work/two and work/three.
    for (const char* const folder : {"mail/", "work/"}) {
        Open("mail/one.vrk");
        ASSERT_TRUE(GetFrame().GetView()->SaveDocumentAs(m_user.path(folder) + "one.vrk"));
        for (const char* const name : {"two", "three"}) {
            GetFrame().GetVornic()->GetLinkManager()->Activate(makeLink(name + QString(".vrk")));
            // The linked document opens some time after the click, so the path is watched until it
            // names the new one. The link to "three" is then followed from within "two".
            ASSERT_TRUE(waitFor([&] { return GetFrame().GetView()->GetPath().contains(name); }));
            m_prompts.filePrompts.clear();
            Run(COMMAND_SAVE);
            ASSERT_EQ(m_prompts.filePrompts.size(), 1u);
            EXPECT_EQ(m_prompts.filePrompts[0].path.toStdString(),
                      (m_user.path(folder) + name).toStdString());
        }
    }
}

// Opens the same chapter in both ways and compares the list of handbooks it was given. By the link
// the list holds the saved name, opened by the user it is empty.
TEST_F(SavingTest, only_a_document_that_a_link_opened_takes_over_what_the_handbook_holds) {
    const QString handbook = m_user.path("handbook.vrk"), chapter = m_user.path("chapter.vrk");
    const QString saved = m_user.path("saved.vrk");
    for (const QString& file : {handbook, chapter})
        ASSERT_TRUE(WriteSample(file));
    for (const bool byLink : {true, false}) {
        Open("handbook.vrk");
        // Links lead back to what it is called now.
        EXPECT_TRUE(GetFrame().GetView()->SaveDocumentAs(saved));
        if (byLink)
            GetFrame().GetVornic()->GetLinkManager()->Activate(CLitLink("file://" + chapter));
        else
            Open("chapter.vrk");
        ASSERT_TRUE(waitFor([&] { return GetFrame().GetView()->GetPath() == chapter; }));
        EXPECT_EQ(LitListHandbooks(*GetFrame().GetVornic()->GetIOManager()),
                  byLink ? QStringList(saved) : QStringList());
    }
}

// The first round takes away the right to write in the folder, the second deletes it. In both,
// Save has to name the folder in a message, suggest a place outside it and carry on with the file
// that is chosen there.
TEST_F(SavingTest, a_folder_that_is_protected_or_gone_leads_to_another_one) {
    const QString folder = m_user.path("disk");
    for (const bool isGone : {false, true}) {
        SCOPED_TRACE(isGone);
        ASSERT_TRUE(QDir().mkpath(folder));
        WriteAndOpen("disk/sample.vrk");
        const QFile::Permissions usual = QFile::permissions(folder);
        if (isGone)
            QDir(folder).removeRecursively();
        else
            QFile::setPermissions(folder, QFile::ReadOwner | QFile::ExeOwner);
        const QTemporaryDir other;
        m_prompts.texts.clear();
        m_prompts.files = {{{other.filePath("b.vrk")}}};
        EXPECT_TRUE(Run(COMMAND_SAVE));
        // Given back before the checks, as the next round writes into the folder again and the
        // user's folder has to be removable at the end.
        if (!isGone) QFile::setPermissions(folder, usual);
        EXPECT_TRUE(m_prompts.texts.value(0).contains(folder));
        EXPECT_FALSE(m_prompts.filePrompts.back().path.startsWith(folder));
        // The document has moved with the save and does not keep the path it can no longer be
        // written to.
        EXPECT_EQ(GetFrame().GetView()->GetPath(), other.filePath("b.vrk"));
        EXPECT_TRUE(QFile::exists(other.filePath("b.vrk")));
    }
}

// When a network share is not mounted, the folder it belongs in is still there on the local disk.
// A file written into it would disappear from sight as soon as the share came back. A link to a
// second file system plays the share here.
TEST_F(SavingTest, nothing_is_hidden_below_a_share_that_is_away) {
    // /dev/shm is kept in memory on Linux and so is usually another file system than the user's
    // folder. QTemporaryDir replaces the X's with a unique name.
    const QTemporaryDir share("/dev/shm/XXXXXX");
    if (!share.isValid() || QStorageInfo(share.path()) == QStorageInfo(m_user.path("")))
        GTEST_SKIP() << "needs a second file system";
    const QString folder = m_user.path("manuals"), path = folder + "/press.vrk";
    ASSERT_TRUE(QFile::link(share.path(), folder));
    WriteAndOpen("manuals/press.vrk");
    ASSERT_TRUE(QFile::remove(path));
    Run(COMMAND_SAVE);
    // The share is still there and just the document is missing, so Save writes it again without a
    // question.
    EXPECT_TRUE(QFile::exists(path));
    EXPECT_EQ(m_prompts.texts, QStringList()) << "only the document was deleted";

    // The folder on which it was mounted
    ASSERT_TRUE(QFile::remove(folder));
    m_user.write("manuals/notes.txt", "his own");
    const QString documents = platform::documentsFolder() + u'/';
    ASSERT_TRUE(QDir().mkpath(documents));
    // Work that is kept without asking the user has to avoid the bare folder too.
    EXPECT_TRUE(GetFrame().GetView()->KeepUnsavedWork().startsWith(documents));
    // Two file dialogs are prepared: the first is cancelled, the second gets the old path.
    m_prompts.files = {{}, {{path}}};
    Run(COMMAND_SAVE);
    EXPECT_TRUE(m_prompts.texts.value(0).contains(folder));
    EXPECT_EQ(m_prompts.filePrompts.back().path, documents + "press.vrk");
    // The cancelled dialog must not leave a file in the folder.
    EXPECT_FALSE(QFile::exists(path));
    Run(COMMAND_SAVE);
    EXPECT_TRUE(QFile::exists(path)) << "chosen all the same";
    Run(COMMAND_SAVE);
    // Once the user has chosen that path himself, further saves go there directly, so the count
    // stays at the two dialogs from before.
    EXPECT_EQ(m_prompts.filePrompts.size(), 2u);
}

// Before it writes, Save compares the file with what the player last read or wrote there. Cancel
// leaves the other's file alone, No leads to another name, and Yes replaces it.
TEST_F(SavingTest, what_others_have_saved_meanwhile_is_replaced_only_on_demand) {
    using enum platform::PromptAnswer;
    WriteAndOpen("sample.vrk");
    const QString path = m_user.path("sample.vrk");
    m_user.write("sample.vrk", "another player's");
    // One answer for each of the next three questions. Cancel ends the first save, No makes the
    // second go to other.vrk, and Yes lets the third replace what was written into other.vrk
    // meanwhile.
    m_prompts.answers = {Cancel, No, Yes};
    m_prompts.files = {{{m_user.path("other.vrk")}}};
    Run(COMMAND_SAVE);
    EXPECT_EQ(Read("sample.vrk"), "another player's");
    Run(COMMAND_SAVE); // under another name
    EXPECT_EQ(Read("sample.vrk"), "another player's");
    EXPECT_EQ(GetTitleName(), "other.vrk");
    m_user.write("other.vrk", "another player's");
    Run(COMMAND_SAVE);
    // A package is a ZIP archive and starts with "PK", so the foreign text is gone.
    EXPECT_EQ(Read("other.vrk").left(2), "PK");
    EXPECT_EQ(m_prompts.texts.size(), 3);
    Run(COMMAND_SAVE); // its own
    EXPECT_EQ(m_prompts.texts.size(), 3);
    const QByteArray own = Read("other.vrk");
    m_user.write("other.vrk", "another branch");
    m_user.write("other.vrk", own);
    // The content is back to what the player wrote, but the time is a minute ahead. As no question
    // follows, a newer time alone does not count as a change.
    SetTime(m_user.path("other.vrk"), QDateTime::currentDateTime().addSecs(60));
    Run(COMMAND_SAVE);
    EXPECT_EQ(m_prompts.texts.size(), 3);
    // So it is in Save As.
    const auto askToReplace = [this] {
        // An empty entry cancels the dialog. What is wanted is the prompt it leaves behind, whose
        // askToReplace can then be called directly. An empty text from it leaves the dialog to its
        // usual question.
        m_prompts.files = {{}};
        Run(COMMAND_SAVE_AS);
        return m_prompts.filePrompts.back().askToReplace(m_user.path("other.vrk"));
    };
    EXPECT_EQ(askToReplace(), "") << "the usual question";
    m_user.write("other.vrk", "another player's");
    EXPECT_TRUE(askToReplace().contains("was changed by another program"));

    // The document itself stays untouched in these cases. The foreign change is in a companion
    // file that the same save would replace, and it has to be noticed just as well.
    const struct {
        const char* m_document;
        const char* m_theirs;
    } cases[] = {{"a.vrkProj", "a.vrkXml"},
                 {"b.vrkProj", "b.vrkGeom"},
                 {"c.vrkXml", "c.vrkGeom"},
                 {"d.vrkXml", "d.vrkSce"},
                 {"e.vrkXml", "e.vrkView"}};
    for (const auto& [document, theirs] : cases) {
        SCOPED_TRACE(theirs);
        WriteAndOpen(document);
        m_prompts.texts.clear();
        Run(COMMAND_SAVE);
        EXPECT_EQ(m_prompts.texts, QStringList());
        m_user.write(theirs, "another player's");
        // The first save is cancelled. The second is answered with No and goes on to a file
        // dialog, which is cancelled by the empty entry below.
        m_prompts.answers = {Cancel, No};
        Run(COMMAND_SAVE);
        EXPECT_EQ(Read(theirs), "another player's");
        m_prompts.files = {{}};
        Run(COMMAND_SAVE);
        // Beside it, and of the same kind.
        EXPECT_EQ(m_prompts.filePrompts.back().path,
                  m_user.path(QString(document).replace(u'.', QStringLiteral(" 2."))));
        // The prepared answers are used up by now, and the script's own answer lets this save go
        // ahead. That makes three questions in all, and the save after it adds none.
        Run(COMMAND_SAVE);
        EXPECT_NE(Read(theirs), "another player's");
        EXPECT_EQ(m_prompts.texts.size(), 3);
        Run(COMMAND_SAVE);
        EXPECT_EQ(m_prompts.texts.size(), 3);
    }
}

// A document is opened while its geometry file is away, and the file returns before the save. What
// the player could not load then must be taken up now: the parts, the agreement text and the
// thumbnail.
TEST_F(SavingTest, geometry_that_has_only_come_back_is_saved_unasked_with_all_that_it_brings) {
    WriteAndOpen("a.vrkXml");
    const auto getSignature = [this] {
        return GetFrame().GetVornic()->GetIOManager()->GetAgreementText().toStdString();
    };
    GetFrame().GetVornic()->GetIOManager()->SetSignature(true, {}, "For our customers only.",
                                                         LitSignature::LIT_AGREEMENT_HIDE, 0);
    Run(COMMAND_SAVE);
    QDir folder(m_user.path(""));
    // The stored pictures would show the parts even without geometry. With them gone, the
    // thumbnail has to be made from what is loaded.
    for (const QString& picture : folder.entryList({"View*.jpg"}))
        folder.remove(picture);
    const QString geometry = m_user.path("a.vrkGeom"), away = m_user.path("away");
    ASSERT_TRUE(QFile::rename(geometry, away));
    Open("a.vrkXml");
    CLitViewportManager& viewports = *GetFrame().GetVornic()->GetViewportManager();
    // The thumbnail is made some time after loading, so it is waited for before it is copied.
    const auto photographView = [&viewports] {
        waitFor([&] { return viewports.GetFirstUserView()->GetThumbnail(); });
        return viewports.GetFirstUserView()->GetThumbnail()->ToImage();
    };
    const QImage empty = photographView();
    m_prompts.texts.clear();
    // No turns down the save, so the file on disk still refers to the geometry that is away.
    m_prompts.answers = {platform::PromptAnswer::No};
    Run(COMMAND_SAVE);
    EXPECT_EQ(m_prompts.texts.filter("could not be loaded").size(), 1);

    ASSERT_TRUE(QFile::rename(away, geometry));
    m_prompts.texts.clear();
    Run(COMMAND_SAVE);
    EXPECT_EQ(m_prompts.texts, QStringList());
    EXPECT_EQ(getSignature(), "For our customers only.");
    // The first picture was taken without parts. If more than 100 pixels differ, the parts are in
    // the thumbnail now.
    EXPECT_GT(test::CountDifferentPixels(photographView(), empty), 100);
    Open("a.vrkXml");
    EXPECT_EQ(getSignature(), "For our customers only.");
}

// Loading and saving can stop at a message, and the file may change while it is open. The player
// has to remember the state it has read or written itself. If it looked at the file after the
// message, the change would pass for its own.
TEST_F(SavingTest, what_others_save_while_a_message_is_open_is_replaced_only_on_demand) {
    BusyPrompts prompts;
    const auto change = [&](const QString& name) {
        // The file is read when the message comes up and not when this is set, so what is appended
        // goes behind the content of that moment. An XML comment keeps the document readable.
        prompts.m_meanwhile = [this, name] { m_user.write(name, Read(name) + "<!-- theirs -->"); };
    };
    const auto expectQuestion = [&] {
        // An empty function shows that a message did open and the change was made. Otherwise the
        // rest would test nothing.
        EXPECT_FALSE(prompts.m_meanwhile) << "no message";
        prompts.texts.clear();
        prompts.answers = {platform::PromptAnswer::Cancel};
        Run(COMMAND_SAVE);
        EXPECT_EQ(prompts.texts.filter("was changed by another program").size(), 1);
    };
    ASSERT_TRUE(WriteSample(m_user.path("gear.vrkXml")));
    // The link to gone.vrkXml has no file behind it, and that brings up the message that is needed
    // while the document loads.
    m_user.write("a.vrkXml",
                 R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable">)"
                 R"(<CLitAssyRoot Ident="-1"><CLitAssyGroup Ident="g" IsInstanceOf="gear.vrkXml"/>)"
                 R"(<CLitAssyGroup Ident="h" IsInstanceOf="gone.vrkXml"/>)"
                 R"(</CLitAssyRoot></Server></DocumentVRK>)");
    change("a.vrkXml");
    Open("a.vrkXml");
    expectQuestion();
    QDir().mkpath(m_user.path("copy"));
    change("copy/a.vrkXml");
    EXPECT_TRUE(GetFrame().GetView()->SaveDocumentAs(m_user.path("copy/a.vrkXml")));
    expectQuestion();
}

// The file changes after Save has begun, while the user is reading what will be removed. So
// checking before the first question is not enough, and the file has to be looked at again before
// it is replaced.
TEST_F(SavingTest, what_others_save_during_a_save_is_replaced_only_on_demand) {
    using enum platform::PromptAnswer;
    BusyPrompts prompts;
    ASSERT_TRUE(WriteSample(m_user.path("a.vrkXml")));
    // A server of an unknown type is something the player cannot write back, so each save of this
    // document first asks about removing it.
    m_user.write("a.vrkXml", Read("a.vrkXml")
                                 .replace("</DocumentVRK>", R"(<Server Type="Foo"><x/></Server>)"
                                                            "</DocumentVRK>"));
    Open("a.vrkXml");
    for (const QString name : {"b.vrk", "b.vrkXml", "b.vrkProj"}) {
        SCOPED_TRACE(name.toStdString());
        const auto save = [&](platform::PromptAnswer answer) {
            // While the user is told what the save will remove.
            prompts.m_meanwhile = [&] { m_user.write(name, Read(name) + "another player's"); };
            prompts.texts.clear();
            // Yes accepts the removal, and the second answer is for the question about the other
            // program. That one exists because the first let it write.
            prompts.answers = {Yes, answer};
            const bool isSaved = GetFrame().GetView()->SaveDocumentAs(m_user.path(name), true);
            EXPECT_EQ(prompts.texts.size(), 2);
            EXPECT_TRUE(prompts.texts.back().contains("was changed by another program"));
            return isSaved;
        };
        // At first there is no such file, so the other program creates it with just its own text.
        // Cancel leaves exactly that. The second save then goes through and ends with the player's
        // own content.
        EXPECT_FALSE(save(Cancel));
        EXPECT_EQ(Read(name), "another player's");
        EXPECT_TRUE(save(Yes));
        EXPECT_FALSE(Read(name).endsWith("another player's"));
        QFile::remove(m_user.path(name));
    }
}

// The same gap, opened by another question: a view that was changed makes the player ask about the
// views first. Save and Save As both pass through it.
TEST_F(SavingTest, what_others_save_while_views_are_asked_about_is_replaced_only_on_demand) {
    using enum platform::PromptAnswer;
    BusyPrompts prompts;
    for (const int command : {COMMAND_SAVE, COMMAND_SAVE_AS}) {
        SCOPED_TRACE(command);
        WriteAndOpen("sample.vrk");
        // Drawing the view as a wireframe is the change that leads to the question about views.
        ASSERT_TRUE(Run(COMMAND_GO_TO_NEXT_VIEW) && Run(COMMAND_RENDER_WIREFRAME));
        prompts.m_meanwhile = [this] { m_user.write("sample.vrk", "another player's"); };
        prompts.texts.clear();
        prompts.answers = {Yes, Cancel};
        // Save As is given the document's own path, so both commands aim at the file that was
        // changed. Save opens no file dialog here and leaves the entry unused.
        prompts.files = {{{m_user.path("sample.vrk")}}};
        Run(command);
        EXPECT_EQ(prompts.texts.size(), 2);
        EXPECT_TRUE(prompts.texts.back().contains("was changed by another program"));
        EXPECT_EQ(Read("sample.vrk"), "another player's");
    }
}

// The text formats cannot be protected by a password, so saving to one gives it up and has to be
// agreed to. Each name is refused once, then accepted, and two questions have to be enough for the
// four saves and the one that was refused.
TEST_F(SavingTest, a_password_is_given_up_only_on_demand) {
    using enum platform::PromptAnswer;
    WriteAndOpen("sample.vrk");
    CLitOGLWnd& view = *GetFrame().GetView();
    GetFrame().GetVornic()->GetIOManager()->SetPassword("gear");
    for (const char* name : {"a.vrkXml", "b.vrkProj"}) {
        SCOPED_TRACE(name);
        m_prompts.texts.clear();
        m_prompts.answers = {No, Yes};
        EXPECT_FALSE(view.SaveDocumentAs(m_user.path(name)));
        // Return alone must not give up the password.
        EXPECT_EQ(m_prompts.prompts.back().onReturn, No);
        EXPECT_FALSE(QFile::exists(m_user.path(name)));
        EXPECT_TRUE(view.SaveDocumentAs(m_user.path(name)));
        // The user knows now. What can be protected still is.
        EXPECT_TRUE(Run(COMMAND_SAVE));
        // Back in a package the password is in force again, without having been set anew.
        EXPECT_TRUE(view.SaveDocumentAs(m_user.path("sample.vrk")));
        EXPECT_EQ(m_prompts.texts.size(), 2);
        // -P hands over an empty password, so that unzip does not wait for one at the terminal.
        // Any result but 0 means that it could not read the content that way.
        EXPECT_NE(QProcess::execute("unzip", {"-tqq", "-P", "", m_user.path("sample.vrk")}), 0);
    }
}

// The document holds a link to a protected package. Saved as XML it writes the name alone, so
// nothing secret leaves the package and nothing is asked. Saved as a package it takes in the
// content and has to be protected as well.
TEST_F(SavingTest, a_document_needs_no_password_of_a_package_that_it_only_names) {
    WriteAndOpen("sample.vrk");
    GetFrame().GetVornic()->GetIOManager()->SetPassword("gear");
    ASSERT_TRUE(GetFrame().GetView()->SaveDocumentAs(m_user.path("gear.vrk")));
    m_user.write("machine.vrkXml",
                 R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable">)"
                 R"(<CLitAssyRoot Ident="-1"><CLitAssyGroup Ident="g" IsInstanceOf="gear.vrk"/>)"
                 R"(</CLitAssyRoot></Server></DocumentVRK>)");
    CLitVornicPreferences& preferences = CLitVornicPreferences::GetInstance();
    // The preferences are one object for the whole process, so the switch is turned back even if
    // an assertion ends the test early.
    const auto restore = qScopeGuard([&] { preferences.SetLoadProduct(true); });
    preferences.SetLoadProduct(false);
    Open("machine.vrkXml");
    CLitVornic& core = *GetFrame().GetVornic();
    // With products not loaded on opening, the content of gear.vrk is fetched here. So the save
    // below has it in memory and still must not ask.
    EXPECT_TRUE(core.GetLoadOnDemandManager()->LoadGroups({core.GetSceneManager()->GetAssyRoot()}));
    m_prompts.texts.clear();
    EXPECT_TRUE(Run(COMMAND_SAVE));
    EXPECT_EQ(m_prompts.texts, QStringList());
    // There it is among the content.
    EXPECT_TRUE(GetFrame().GetView()->SaveDocumentAs(m_user.path("all.vrk")));
    EXPECT_NE(QProcess::execute("unzip", {"-tqq", "-P", "", m_user.path("all.vrk")}), 0);
}

// Two reasons for a loss are tried: a server of an unknown type, and a file from a later version.
// Agreeing once is enough until the document is opened again.
TEST_F(SavingTest, what_a_save_removes_is_asked_about_once) {
    ASSERT_TRUE(WriteSample(m_user.path("a.vrkXml")));
    const QByteArray known = Read("a.vrkXml");
    for (const auto& [before, after] :
         {std::pair("</DocumentVRK>", R"(<Server Type="Foo"><x/></Server></DocumentVRK>)"),
          {R"(Version="6.900000")", R"(Version="7.000000")"}}) {
        SCOPED_TRACE(after);
        m_prompts.texts.clear();
        // Replaces in a copy, so each round starts from the text that the player wrote and has one
        // change in it.
        m_user.write("a.vrkXml", QByteArray(known).replace(before, after));
        Open("a.vrkXml");
        EXPECT_TRUE(Run(COMMAND_SAVE));
        // The second save has nothing left to ask about. Counted together, the two give one
        // question.
        EXPECT_TRUE(Run(COMMAND_SAVE));
        EXPECT_EQ(m_prompts.texts.filter("Saving will remove them").size(), 1);
    }
}

TEST_F(SavingTest, parts_keep_their_look_on_the_screen) {
    WriteAndOpen("sample.vrk");
    CLitOGLWnd& view = *GetFrame().GetView();
    // The camera jumps to the next view without gliding. Otherwise the two pictures could be taken
    // at different points of the way.
    view.GetVornic()->GetViewportManager()->SetCameraSmoothTime(0);
    ASSERT_TRUE(Run(COMMAND_GO_TO_NEXT_VIEW) && Run(COMMAND_GO_TO_NEXT_VIEW));
    ASSERT_TRUE(waitFor([&] { return view.GetViewport()->WasPainted(); }));
    const auto grab = [&view] {
        // The first frame after a change is a draft.
        view.GetViewport()->RedrawNow();
        view.GetViewport()->RedrawNow();
        return photograph(view);
    };
    const QImage before = grab();
    SaveAs("b", {});
    // The software driver rounds a pixel now and then.
    EXPECT_TRUE(waitFor([&] { return test::CountDifferentPixels(grab(), before) <= 10; }));
}

// The colour is changed through a command on the viewport while the document is in animation mode,
// saved and read back. The three names take it through the package, the XML and the project
// format.
TEST_F(SavingTest, a_background_that_was_changed_in_the_animation_is_there_again) {
    for (const char* name : {"a.vrk", "a.vrkXml", "a.vrkProj"}) {
        WriteAndOpen(name);
        // Asks for the viewport on each call, because opening the document again replaces the one
        // from before. The colour is returned by value and does not depend on the property.
        const auto getColor = [this] {
            const LitRef<CLitProperty> color =
                GetFrame().GetVornic()->GetCurrentViewport()->GetPropertyById(
                    CLitPropIDServer::Instance().GetID(u"Viewport.Bk.Color"));
            return dynamic_cast<CLitPropColor&>(*color).GetValue();
        };
        CLitVornic& core = *GetFrame().GetVornic();
        ASSERT_TRUE(core.IsAnimationMode());
        const auto color = LitMake<CLitPropColor>(u"Viewport.Bk.Color");
        color->SetValue({1, 2, 3});
        const auto command = LitMake<CLitCmdChangePropertyMap>(core.GetPropertyManager());
        command->GetMap().SetProperty(core.GetCurrentViewport(), color);
        core.GetCommandManager()->PushCommand(command);
        // Without this check a command that did nothing would show up only after the reopening, as
        // if the file had lost the colour.
        ASSERT_EQ(getColor(), color->GetValue());
        Run(COMMAND_SAVE);
        Open(name);
        EXPECT_EQ(getColor(), color->GetValue()) << name;
    }
}

// Both commands fail in the middle of writing. The old files must come through unharmed, even
// other.vrk, which was to be replaced, and the title must still name the document that was opened.
TEST_F(SavingTest, a_failed_write_says_so_and_keeps_file_and_title) {
    WriteAndOpen("sample.vrk");
    m_user.write("other.vrk", "old");
    const QByteArray original = Read("sample.vrk");
    {
        // As on a full disk, writing fails after the first bytes.
        rlimit usual;
        getrlimit(RLIMIT_FSIZE, &usual);
        // Files may grow to 4096 bytes from here on. The hard limit is kept as it was, since a
        // process without special rights cannot raise it again.
        const rlimit small = {4096, usual.rlim_max};
        // Exceeding the limit sends SIGXFSZ, which would end the process. While it is ignored, the
        // write returns an error instead, so this has to come before the limit is set and be
        // undone after it is lifted.
        const auto handler = std::signal(SIGXFSZ, SIG_IGN);
        setrlimit(RLIMIT_FSIZE, &small);
        m_prompts.files = {{{m_user.path("other.vrk")}}};
        const bool saved = GetFrame().GetView()->OnFileSave();
        const bool savedAs = GetFrame().GetView()->OnFileSaveAsDialog();
        setrlimit(RLIMIT_FSIZE, &usual);
        std::signal(SIGXFSZ, handler);
        // Checked after the limit is lifted, because a failing check writes output of its own that
        // might go to a file.
        EXPECT_FALSE(saved || savedAs);
    }
    EXPECT_EQ(m_prompts.texts.filter("could not be saved").size(), 2);
    EXPECT_FALSE(m_prompts.texts.contains(QString()));
    EXPECT_EQ(Read("sample.vrk"), original);
    EXPECT_EQ(Read("other.vrk"), "old");
    EXPECT_EQ(GetTitleName(), "sample.vrk");

    // What was typed in the dialog is in the document, but in no file.
    const CLitCommandManager& history = *GetFrame().GetVornic()->GetCommandManager();
    // No new file can be made in /proc, so both saves fail. An empty comment leaves the document
    // unmodified, while "typed" stays in it as a change that is yet to be saved.
    for (const QString comment : {"", "typed"}) {
        SaveAs("/proc/sample.vrk", comment);
        EXPECT_EQ(history.IsModified(), !comment.isEmpty());
    }
    // Two messages from the limited writes and two from /proc.
    EXPECT_EQ(m_prompts.texts.filter("could not be saved").size(), 4);
}

// Settings made in the Save As dialog are meant for the copy. If that cannot be written, the open
// document must have neither the reduced accuracy nor the cleaned history, and must not count as
// modified.
TEST_F(SavingTest, settings_for_a_copy_that_could_not_be_saved_leave_the_document_alone) {
    WriteAndOpen("sample.vrk");
    // Fills the history with several entries, so that cleaning it would change the text that is
    // compared at the end.
    for (int save = 0; save < 3; ++save)
        Run(COMMAND_SAVE);
    CLitVornic& core = *GetFrame().GetVornic();
    const QString history = core.GetIOManager()->GetVersionHistory()->GetHistoryText();
    platform::PromptResponder* const scripted = platform::setPromptResponder(nullptr);
    const auto use = [&](QWidget& dialog) {
        typeText("/proc/copy.vrk");
        auto& options = *FindControl<CLitTreePropSheetCtrl>(dialog, CLitFileDialog::ID_OPTIONS);
        // The two identifiers come from different enumerations. Turned into int, they give both
        // pairs the same type, which the list needs.
        for (const auto& [key, id] :
             {std::pair(LitPageKey::Security, int(CLitPageSecurity::ID_REDUCE_ACCURACY)),
              std::pair(LitPageKey::History, int(CLitPageFileHistory::ID_CLEAN))}) {
            const CLitPageData& page = *options.FindPage(key);
            options.SelectPage(page);
            FindControl<QAbstractButton>(page, id)->click();
        }
        // Has to be back before the save starts, so that the message about the failure reaches the
        // script and can be counted.
        platform::setPromptResponder(scripted);
        pressKeys("alt+s");
        waitFor([&] { return !dialog.isVisible(); });
    };
    EXPECT_TRUE(useModalDialog([this] { Run(COMMAND_SAVE_AS); }, use));
    EXPECT_EQ(m_prompts.texts.filter("could not be saved").size(), 1);
    EXPECT_FALSE(core.GetIOManager()->GetIOReduceAccuracy());
    EXPECT_EQ(core.GetIOManager()->GetVersionHistory()->GetHistoryText(), history);
    EXPECT_FALSE(core.GetCommandManager()->IsModified());
}

// Takes the right to save out of the default ones and leaves the others as they are. Neither
// command may run then, and Save As is no way around it.
TEST_F(SavingTest, without_the_right_nothing_is_saved) {
    WriteAndOpen("sample.vrk");
    LitDocumentRecord& record = GetFrame().GetVornic()->GetIOManager()->m_record;
    record.m_bHasRights = true;
    record.m_nRights = LIT_RIGHTS_DEFAULT & ~LIT_RIGHT_SAVE;
    EXPECT_FALSE(Run(COMMAND_SAVE));
    EXPECT_FALSE(Run(COMMAND_SAVE_AS));
}

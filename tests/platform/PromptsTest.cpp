/*
 * Answers real message boxes, file dialogs and print dialogs as a user would, and checks what the
 * prompt functions return. The prompts block until they are answered, so each test first arranges
 * with whenShown what to do in the dialog and then asks. The last test uses scripted answers
 * instead and asks from a worker thread.
 */
#include "platform/Prompts.h"
#include "platform/Folders.h"
#include "platform/PrintPrompts.h"
#include "platform/Profile.h"
#include "tests/support/RealInput.h"
#include "tests/support/ScriptedPrompts.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QCheckBox>
#include <QClipboard>
#include <QDir>
#include <QFile>
#include <QFileDialog>
#include <QLineEdit>
#include <QMessageBox>
#include <QPageRanges>
#include <QPrintDialog>
#include <QPrinter>
#include <QRadioButton>
#include <QTemporaryDir>
#include <QTimer>
#include <QTreeView>

#include <thread>

using namespace platform;

namespace {

/// Real message boxes and dialogs, answered at their buttons.
class PromptsTest : public ::testing::Test {
protected:
    // Without a responder the prompts show real dialogs. The earlier one is put back at the end,
    // for tests that rely on it.
    PromptsTest() : m_before(setPromptResponder(nullptr)) {}
    ~PromptsTest() override { setPromptResponder(m_before); }

    template <class Window>
    void whenShown(std::function<void(Window&)> then) {
        // Runs inside the loop of the blocking prompt and tries again until the active modal
        // widget is of the wanted type. The function is copied, since whenShown has long returned
        // by then.
        QTimer::singleShot(0, qApp, [this, then] {
            auto* window = qobject_cast<Window*>(QApplication::activeModalWidget());
            if (!window) return whenShown<Window>(then);
            then(*window);
        });
    }

private:
    PromptResponder* m_before;
};

TEST_F(PromptsTest, AnswersWithTheButtonPressed) {
    whenShown<QMessageBox>([](QMessageBox& box) {
        EXPECT_EQ(box.text().toStdString(), "<b>Replace</b> it?");
        // Plain text shows the tags as they were written instead of making the word bold.
        EXPECT_EQ(box.textFormat(), Qt::PlainText);
        box.button(QMessageBox::No)->click();
    });
    EXPECT_EQ(ask({.text = "<b>Replace</b> it?", .buttons = PromptButtons::YesNo}),
              PromptAnswer::No);
}

TEST_F(PromptsTest, PutsTheHourglassAsideUntilTheAnswer) {
    QApplication::setOverrideCursor(Qt::WaitCursor);
    whenShown<QMessageBox>([](QMessageBox& box) {
        EXPECT_FALSE(QApplication::overrideCursor());
        box.button(QMessageBox::Ok)->click();
    });
    tell("Full");
    EXPECT_TRUE(QApplication::overrideCursor());
    // One restore must be enough to leave no cursor, so the prompt may put the hourglass back only
    // once.
    QApplication::restoreOverrideCursor();
    EXPECT_FALSE(QApplication::overrideCursor());
}

TEST_F(PromptsTest, RemembersAnAnswerWhenAsked) {
    // An answer remembered earlier would keep the first box from appearing.
    forgetAnswers();
    const Prompt prompt{
        .text = "Slow", .buttons = PromptButtons::YesNo, .rememberAs = "SlowWarning"};
    whenShown<QMessageBox>([](QMessageBox& box) { box.button(QMessageBox::No)->click(); });
    // The box was not ticked, so this No is not kept and the next question shows a box again.
    EXPECT_EQ(ask(prompt), PromptAnswer::No);

    whenShown<QMessageBox>([](QMessageBox& box) {
        ASSERT_TRUE(box.checkBox());
        box.checkBox()->setChecked(true);
        box.button(QMessageBox::Yes)->click();
    });
    EXPECT_EQ(ask(prompt), PromptAnswer::Yes);
    // Nothing is arranged to press a button here, so the answer has to come from memory.
    EXPECT_EQ(ask(prompt), PromptAnswer::Yes) << "without a box";

    const Prompt other{
        .text = "Lost", .buttons = PromptButtons::OkCancel, .rememberAs = "LossWarning"};
    // Cancel comes first and is ticked too, but must not be remembered. Otherwise the second round
    // would get Cancel without a box and fail where Ok is expected.
    for (const auto button : {QMessageBox::Cancel, QMessageBox::Ok}) {
        whenShown<QMessageBox>([button](QMessageBox& box) {
            box.checkBox()->setChecked(true);
            box.button(button)->click();
        });
        EXPECT_EQ(ask(other) == PromptAnswer::Ok, button == QMessageBox::Ok);
    }
    forgetAnswers();
    EXPECT_FALSE(applicationProfile().subkey("MessageBoxes").exists());
}

TEST_F(PromptsTest, TellsWhetherAnOptionWasChosenAndAsksAgain) {
    for (const bool isChosen : {true, false}) {
        whenShown<QMessageBox>([isChosen](QMessageBox& box) {
            EXPECT_EQ(box.checkBox()->text(), "All");
            box.checkBox()->setChecked(isChosen);
            box.button(QMessageBox::Yes)->click();
        });
        // Starts as the opposite of what is expected, so that a prompt that never writes it is
        // noticed.
        bool isTold = !isChosen;
        const Prompt prompt{.text = "Copy?",
                            .buttons = PromptButtons::YesNo,
                            .option = "All",
                            .isOptionChosen = &isTold};
        EXPECT_EQ(ask(prompt), PromptAnswer::Yes);
        EXPECT_EQ(isTold, isChosen);
    }
}

TEST_F(PromptsTest, SavesWithTheExtensionOfTheChosenFilter) {
    QTemporaryDir folder;
    whenShown<QFileDialog>([](QFileDialog& dialog) {
        dialog.selectNameFilter("Targa (*.tga)");
        // Selecting a filter from code doesn't send the signal that a user's choice does.
        emit dialog.filterSelected("Targa (*.tga)");
        dialog.selectFile("picture");
        // Keeps a question about overwriting from opening above the dialog.
        dialog.setOption(QFileDialog::DontConfirmOverwrite);
        // Called by name because accept is protected in QFileDialog.
        QMetaObject::invokeMethod(&dialog, "accept");
    });
    const FileAnswer answer = askForFile({.task = FileTask::Save,
                                          .filter = "Bitmap|*.bmp|Targa|*.tga|",
                                          .path = folder.path(),
                                          .defaultExtension = "bmp",
                                          .extend = [](QFileDialog&) {}});
    // The name was given without an extension and gets that of the chosen filter, not the default
    // bmp.
    EXPECT_EQ(answer.path().toStdString(), (folder.path() + "/picture.tga").toStdString());
    // Filters count from 1, so the second pair gives 2.
    EXPECT_EQ(answer.filterIndex, 2);
}

TEST_F(PromptsTest, BeginsAmongTheDocumentsWithoutAPlace) {
    // Only a path with a folder sets the place. An empty path and a bare name both begin among the
    // documents.
    const std::pair<QString, QString> cases[] = {{QDir::currentPath(), QDir::currentPath()},
                                                 {"", documentsFolder()},
                                                 {"a", documentsFolder()}};
    for (const auto& [path, folder] : cases) {
        whenShown<QFileDialog>([&](QFileDialog& dialog) {
            EXPECT_EQ(dialog.directory().path().toStdString(), folder.toStdString());
            dialog.reject();
        });
        askForFile({.task = FileTask::Save, .path = path});
    }
}

TEST_F(PromptsTest, BeginsWhereTheLastAnswerLiesWithoutAPlace) {
    QTemporaryDir other;
    // Two folders in turn show that the latest answer counts and not just the first.
    for (const QString& folder : {QDir::currentPath(), other.path()}) {
        const QString typed = folder + "/not there yet.vrk";
        whenShown<QFileDialog>([&](QFileDialog& dialog) {
            // The file need not exist, since this is a name to save under.
            dialog.findChild<QLineEdit*>("fileNameEdit")->setText(typed);
            QMetaObject::invokeMethod(&dialog, "accept");
        });
        EXPECT_EQ(askForFile({.task = FileTask::Save, .path = "b.vrk"}).path(), typed);
        whenShown<QFileDialog>([&](QFileDialog& dialog) {
            EXPECT_EQ(dialog.directory().path().toStdString(), folder.toStdString());
            dialog.reject();
        });
        // A bare name again, so the dialog has to open in the folder of the answer just given.
        askForFile({.task = FileTask::Save, .path = "b.vrk"});
    }
}

TEST_F(PromptsTest, OpensAPathAsItIsTypedAlsoWithoutItsExtension) {
    QTemporaryDir folder;
    const QString path = folder.filePath("a.vrk"), old = folder.filePath("Old.VRK");
    ASSERT_TRUE(QFile(path).open(QFile::WriteOnly) && QFile(old).open(QFile::WriteOnly));
    // A bare name is completed from the filter, whatever the case of the extension: "a" finds
    // a.vrk and "Old" finds Old.VRK.
    const std::pair<QString, QString> cases[] = {
        {path, path}, {folder.filePath("a"), path}, {"a", path}, {"Old", old}};
    for (const auto& [typed, found] : cases) {
        whenShown<QFileDialog>([&](QFileDialog& dialog) {
            auto* const name = dialog.findChild<QLineEdit*>("fileNameEdit");
            // Grows by one character at a time, as in typing, so a full path passes through the
            // names of its parent folders on the way.
            for (int length = 1; length <= typed.size(); ++length)
                name->setText(typed.first(length));
            QMetaObject::invokeMethod(&dialog, "accept");
            // Where a folder was meant, the dialog is still there.
            if (dialog.isVisible()) dialog.reject();
        });
        const FileAnswer answer = askForFile({.filter = "Document|*.xan;*.vrk|",
                                              .path = folder.path(),
                                              .extend = [](QFileDialog&) {}});
        EXPECT_EQ(answer.path().toStdString(), found.toStdString());
    }
}

TEST_F(PromptsTest, ReturnBesideMatchingNamesGivesTheKeyboardBack) {
    const QTemporaryDir folder;
    ASSERT_TRUE(QFile(folder.filePath("a.vrk")).open(QFile::WriteOnly));
    QWidget window;
    ASSERT_TRUE(showActive(window));
    whenShown<QFileDialog>([](QFileDialog& dialog) {
        EXPECT_TRUE(waitFor([&] { return dialog.isActiveWindow(); }));
        EXPECT_TRUE(sendInput(dialog, {"type a.vrk"}));
        // The list of matching names has to be open before Return is sent, since that is the case
        // under test.
        EXPECT_TRUE(waitFor([] { return QApplication::activePopupWidget(); }));
        EXPECT_TRUE(sendInput(dialog, {"key Return"}));
    });
    const FileAnswer answer = askForFile({.filter = "Document|*.vrk|",
                                          .path = folder.path(),
                                          .owner = &window,
                                          .extend = [](QFileDialog&) {}});
    EXPECT_EQ(answer.path(), folder.filePath("a.vrk"));
    // With the list and the dialog both gone, the owner has to be active again.
    EXPECT_TRUE(waitFor([&] { return window.isActiveWindow(); }));
}

TEST_F(PromptsTest, APastedCellNamesAFileWithoutItsLineBreak) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.vrk");
    // Saving comes first, while the file doesn't exist yet. The end of that round creates it, so
    // that opening can find it.
    for (const FileTask task : {FileTask::Save, FileTask::Open}) {
        whenShown<QFileDialog>([&](QFileDialog& dialog) {
            QApplication::clipboard()->setText(path + "\r\n");
            auto* const name = dialog.findChild<QLineEdit*>("fileNameEdit");
            name->selectAll();
            name->paste();
            QMetaObject::invokeMethod(&dialog, "accept");
            // A dialog that refused the name is closed here, so the test fails instead of waiting
            // forever.
            if (dialog.isVisible()) dialog.reject();
        });
        const FileAnswer answer = askForFile({.task = task,
                                              .filter = "Document|*.vrk|",
                                              .path = folder.path(),
                                              .extend = [](QFileDialog&) {}});
        EXPECT_EQ(answer.path().toStdString(), path.toStdString());
        ASSERT_TRUE(QFile(path).open(QFile::WriteOnly));
    }
}

TEST_F(PromptsTest, TypesOfFilesAreInTheLanguageOfTheFilters) {
    QTemporaryDir folder;
    // The names come from the filters without the extension in brackets, so "Dokument (.vrk)"
    // gives "Dokument". "Alles" also matches a.VRK and b.bmp but must not be used, and c.png,
    // matched by "Jede" alone, is called after its extension.
    const std::map<QString, QString> types{
        {"a.VRK", "Dokument"}, {"b.bmp", "Bild"}, {"c.png", "PNG"}};
    for (const auto& [name, type] : types)
        EXPECT_TRUE(QFile(folder.filePath(name)).open(QFile::WriteOnly));
    whenShown<QFileDialog>([&](QFileDialog& dialog) {
        const auto& files = *dialog.findChild<QTreeView*>("treeView");
        const QModelIndex root = files.rootIndex();
        // The model reads the folder in the background, so the rows appear only after a while.
        ASSERT_TRUE(waitFor([&] { return files.model()->rowCount(root) == 3; }));
        // Rows are looked up by the name in column 0, so their order doesn't matter; column 2
        // holds the type.
        for (int row = 0; row < 3; ++row)
            EXPECT_EQ(files.model()->index(row, 2, root).data().toString(),
                      types.at(files.model()->index(row, 0, root).data().toString()));
        dialog.reject();
    });
    // The fourth filter, "Jede", lets all three files appear.
    askForFile({.filter = "Alles|*.vrk;*.bmp|Dokument (.vrk)|*.vrk|Bild|*.bmp|Jede|*.*|",
                .filterIndex = 4,
                .path = folder.path()});
}

TEST_F(PromptsTest, PrintsThePagesThatAreNamedAndNotAllWhenTheyCantBeRead) {
    // A semicolon separates pages like a comma. A backward range, a word and an empty field all
    // give no pages.
    const std::pair<const char*, const char*> cases[] = {
        {"2,4-5", "2,4-5"}, {"2;4", "2,4"}, {"82-3", ""}, {"two", ""}, {"", ""}};
    const QTemporaryDir folder;
    for (const auto& [typed, pages] : cases) {
        SCOPED_TRACE(typed);
        QPrinter printer;
        // Printing into a file needs no real printer.
        printer.setOutputFileName(folder.filePath("pages.pdf"));
        whenShown<QPrintDialog>([typed = typed](QPrintDialog& dialog) {
            dialog.findChild<QRadioButton*>("pagesRadioButton")->setChecked(true);
            dialog.findChild<QLineEdit*>("pagesLineEdit")->setText(typed);
            dialog.accept();
        });
        EXPECT_TRUE(askForPrinter(printer, PrinterTask::Print, nullptr, 8));
        // Stays a page range even when no page could be read, so the caller can tell this from a
        // wish for all pages.
        EXPECT_EQ(printer.printRange(), QPrinter::PageRange);
        EXPECT_EQ(printer.pageRanges().toString().toStdString(), pages);
    }
}

TEST(ScriptedPromptsTest, AnswersWorkerThreads) {
    ScriptedPrompts prompts;
    prompts.answers = {PromptAnswer::No};
    PromptAnswer answer{};
    bool done = false;
    std::thread worker([&] {
        answer = ask({.text = "Replace?", .buttons = PromptButtons::YesNo});
        // The flag is set on the main thread, so it needs no lock, and the queued call also wakes
        // the loop below from waiting.
        QMetaObject::invokeMethod(
            qApp, [&] { done = true; }, Qt::QueuedConnection);
    });
    while (!done)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    // After the join the worker is finished, so its answer can be read without a race.
    worker.join();
    EXPECT_EQ(answer, PromptAnswer::No);
    EXPECT_EQ(prompts.texts, QStringList("Replace?"));
}

} // namespace

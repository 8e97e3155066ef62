/*
 * Drives each row of the dialog table twice, left once by the confirming control and once by
 * Escape. Both tests go through one helper, which opens the dialog on a new document, enters the
 * row's edits by real input, lets the test leave the dialog and returns what the row's run
 * function made of it.
 */
#include "tests/gui/pages/DialogTable.h"

#include "tests/engine/storage/DocumentFixture.h"
#include "tests/gui/pages/OwnSettings.h"
#include "tests/support/Controls.h"
#include "tests/support/RealInput.h"
#include "tests/support/ScriptedPrompts.h"

namespace {

std::string RunDialogCase(const DialogCase& row, const std::function<void(QWidget&)>& leave) {
    const OwnSettings settings;
    const ScriptedPrompts prompts;
    const LitRef<CLitVornic> core = MakeDocument();
    core->GetSceneManager()->CreateScene();
    QString result;
    const auto use = [&](QWidget& dialog) {
        for (const auto& [id, input] : row.edits) {
            ASSERT_TRUE(FindControl(dialog, id)) << id;
            enterInto(*FindControl(dialog, id), input);
        }
        leave(dialog);
        // The dialog may close only after further events, so its end is awaited before control
        // goes back to useModalDialog.
        waitFor([&] { return !dialog.isVisible(); });
    };
    EXPECT_TRUE(useModalDialog([&] { result = row.run(*core); }, use));
    return result.toStdString();
}

} // namespace

TEST_P(DialogTable, confirming_hands_over_what_was_entered) {
    const DialogCase& row = GetParam();
    const auto confirm = [&](QWidget& dialog) {
        EXPECT_EQ(dialog.windowTitle().toStdString(), row.title);
        EXPECT_EQ(findLayoutFaults(dialog).join(u'\n').toStdString(), "");
        savePicture(dialog, row.name);
        clickOn(*FindControl(dialog, row.confirmingControl));
    };
    EXPECT_EQ(RunDialogCase(row, confirm), row.confirmed);
}

TEST_P(DialogTable, escape_cancels) {
    EXPECT_EQ(RunDialogCase(GetParam(), [](QWidget&) { pressKeys("Escape"); }),
              GetParam().cancelled);
}

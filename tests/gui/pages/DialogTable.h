#pragma once

#include "tests/gui/pages/PageTable.h"

/// Every modal dialog has a row in this table, in a file beside it:
///
///     INSTANTIATE_TEST_SUITE_P(Input, DialogTable, testing::Values(DialogCase{...}), nameOfCase);
///
/// It is opened as the program opens it, looked at, and left by real input in both ways.
struct DialogCase {
    const char* name = nullptr;
    /// Runs the dialog, on a document with an empty scene, and says what came of it.
    std::function<QString(CLitVornic&)> run;
    std::string title;
    /// Controls with what is entered there (see enterInto).
    std::vector<std::pair<int, QVariant>> edits;
    /// What `run` returns after the edits and the confirming control, and after them and Escape.
    std::string confirmed;
    std::string cancelled;
    int confirmingControl = LIT_ID_OK;
};

inline void PrintTo(const DialogCase& dialog, std::ostream* out) { *out << dialog.name; }

class DialogTable : public testing::TestWithParam<DialogCase> {};

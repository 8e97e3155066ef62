#pragma once

#include <QStringList>

class CLitVornic;

/// What users are told of files, by number of its text.
enum LitFileError : int {
    LIT_FILE_MISSING = 71120,
    LIT_FILE_UNREADABLE = 71121,
    LIT_FILE_WRONG_PASSWORD = 71122,
    /// Document, geometry file.
    LIT_FILE_WITHOUT_GEOMETRY = 71123,
    LIT_FILE_INCOMPLETE = 71124,
    LIT_FILE_UNKNOWN_KIND = 71125,
    LIT_FILE_NOT_SAVED = 71128,
    LIT_FILE_NO_WORK_FOLDER = 71130
};

/// Tells the document's error manager, and the log.
void LitReportFileError(CLitVornic* core, LitFileError error, const QStringList& arguments);

#pragma once

#include <QLockFile>
#include <QString>
#include <QStringList>

/// The files of a document that lie side by side, as one save replaces them: all of them or none.
/// They are written under other names first. Then a list of them is left beside the document, by
/// which the next opening brings a save to its end that was interrupted while it renamed them.
///
/// While it lives, other programs wait with saving the same document.
class LitFileSet {
public:
    /// Waits for another program that is saving it, so many milliseconds at most.
    explicit LitFileSet(const QString& document, int patience = 30000);
    /// Removes what was written but never took its place.
    ~LitFileSet();
    LitFileSet(const LitFileSet&) = delete;
    LitFileSet& operator=(const LitFileSet&) = delete;

    /// Where the new version of a file is to be written, by its own name beside the document, in
    /// any case; empty while another program saves it, and for a write-protected file.
    QString Add(const QString& fileName);
    /// False when the old files stand as they were.
    bool Commit();

    /// Before a document is read.
    static void FinishSave(const QString& document);

private:
    QString m_document;
    QLockFile m_lock;
    QStringList m_names;
};

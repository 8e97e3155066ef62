#pragma once

#include <QLockFile>
#include <QString>
#include <QStringList>

#include <functional>

/// The files of a document that lie side by side, as one save replaces them: all of them or none.
/// They are written under other names first. Then a list of them is left beside the document, by
/// which the next opening brings a save to its end that was interrupted while it renamed them.
///
/// While it lives, other programs wait with saving the same document. For a package, which is one
/// file, it is no more than that.
class LitFileSet {
public:
    static constexpr int PATIENCE = 30000;
    /// Waits for another program that is saving it, so many milliseconds at most.
    explicit LitFileSet(const QString& document, int patience = PATIENCE);
    /// Removes what was written but never took its place.
    ~LitFileSet();
    LitFileSet(const LitFileSet&) = delete;
    LitFileSet& operator=(const LitFileSet&) = delete;

    /// Where the new version of a file is to be written, by its own name beside the document, in
    /// any case; empty while another program saves it, and for a write-protected file.
    QString Add(const QString& fileName);
    /// LitAskMeanwhile
    bool AskMeanwhile(const std::function<bool()>& ask);
    /// False when the old files stand as they were.
    bool Commit();

    /// Before a document is read.
    static void FinishSave(const QString& document);

private:
    void Lock(int patience);
    /// Where the new version of the file is.
    QString GetWritten(const QString& name) const;

    QString m_document;
    QLockFile m_lock;
    QStringList m_names;
    /// Ends the names of the written files while others may write theirs.
    QString m_aside;
};

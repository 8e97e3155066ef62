#pragma once

#include <QString>
#include <QStringList>

/// The files of a document that lie side by side, as one save replaces them: all of them or none.
/// They are written under other names first. Then a list of them is left beside the document, by
/// which the next opening brings a save to its end that was interrupted while it renamed them.
class LitFileSet {
public:
    explicit LitFileSet(const QString& document) : m_document(document) { FinishSave(document); }
    /// Removes what was written but never took its place.
    ~LitFileSet();
    LitFileSet(const LitFileSet&) = delete;
    LitFileSet& operator=(const LitFileSet&) = delete;

    /// Where the new version of a file is to be written, by its own name beside the document.
    QString Add(const QString& fileName);
    /// False when the old files stand as they were.
    bool Commit();

    /// Before a document is read.
    static void FinishSave(const QString& document);

private:
    QString m_document;
    QStringList m_names;
};

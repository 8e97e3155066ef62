#pragma once

#include <QSet>
#include <QString>

class CLitVornic;

/// Hiding parts for a look is no work, but the file has it when the document is saved meanwhile.
/// Who then brings the parts back has something to save.
class LitSavedLook {
public:
    void OnOpened(const CLitVornic& core);
    void OnSaved(const CLitVornic& core);
    /// Everything rests as when the document was opened, and not so in the file, or something is
    /// shown again that the file has hidden since.
    bool IsGone(const CLitVornic& core) const;

private:
    /// The paths of what is hidden at rest, or a ghost.
    static QSet<QString> GetHidden(const CLitVornic& core);

    QSet<QString> m_atOpening;
    QSet<QString> m_inFile;
};

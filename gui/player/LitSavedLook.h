#pragma once

#include <QSet>
#include <QString>

#include <memory>

class CLitVornic;

/// Hiding parts for a look is no work, but the file has it when the document is saved meanwhile.
/// Who then brings the parts back has something to save.
class LitSavedLook {
public:
    void OnOpened() { *this = {}; }
    void OnSaved(const CLitVornic& core);
    /// Something of it was undone, or is shown again that the user had hidden.
    bool IsGone(const CLitVornic& core) const;

private:
    /// How many of the steps that the file has.
    std::shared_ptr<int> m_undone = std::make_shared<int>(0);
    /// Paths in the tree.
    QSet<QString> m_hidden;
};

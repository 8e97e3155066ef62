#pragma once

#include "Fennix/object/LitRef.h"
#include "gui/pages/LitPageVornic.h"

class CLitVersionHistoryList;

/// The earlier saves of the document, and the version and comment of the next one.
class CLitPageFileHistory : public CLitPageVornic {
public:
    enum Control {
        ID_VERSION = 13622,
        ID_SAVE_NUMBER = 13627,
        ID_COMMENT = 13623,
        ID_HISTORY = 13624,
        ID_CLEAN = 13961
    };

    CLitPageFileHistory();
    ~CLitPageFileHistory() override;

    void LoadValues() override;
    void SaveValues() override;
    /// The version must be greater than the one before; the user may have it corrected.
    bool Validate(bool report) override;
    void CollectEditedProperties(std::set<QString>& keys) const override;

private:
    /// The project's, else the document's own; null without either.
    CLitVersionHistoryList* GetStoredHistory() const;
    /// That of the document inside a project, which goes into packages; null without a project.
    CLitVersionHistoryList* GetProductHistory() const;
    void OnClean();

    /// What remains of both after "Clean", until it is applied; null before.
    /// @{
    LitRef<CLitVersionHistoryList> m_cleaned;
    LitRef<CLitVersionHistoryList> m_cleanedProduct;
    /// @}
    QString m_previousVersion;
    std::int32_t m_nSaveNumber = 1;
};

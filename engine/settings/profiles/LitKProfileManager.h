#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "engine/settings/preferences/LitDataPathSet.h"
#include "engine/settings/profiles/LitProfileManager.h"

/// A profile manager of a document: finds the files in the folders of the user, of the installation
/// and of the data paths. Derived classes construct CLitProfileManager themselves, with the title
/// and the extension of their kind.
class CLitKProfileManager : public virtual CLitProfileManager, public CLitVornicHandler {
public:
    /// The data paths that are searched.
    explicit CLitKProfileManager(LitDataPathKind kind) : m_eKind(kind) {}
    ~CLitKProfileManager() override;

    QString FindProfileFile(const QString& name) const override;
    void FillLinkedPropertyChoices(CLitPropertySet* set) override;

protected:
    QStringList ListProfileFiles() const override;

private:
    QStringList GetSearchFolders() const;

    LitDataPathKind m_eKind;
};

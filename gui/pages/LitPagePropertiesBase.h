#pragma once

#include "Fennix/object/LitRef.h"
#include "gui/pages/LitPageVornic.h"

#include <set>

class CLitVornicProperties;
class CLitVornicPropertiesBase;

/// A page of document properties. The defaults are a property set, which it edits; those of the
/// open document lie with many managers, and pass through such a set on their way in and out.
class CLitPagePropertiesBase : public CLitPageVornic {
public:
    explicit CLitPagePropertiesBase(int templateId, int captionId = 0);
    ~CLitPagePropertiesBase() override;

    void LoadValues() override;
    /// Leaves the document alone when no setting differs from what was loaded or last saved.
    void SaveValues() override;

    /// By default the rows.
    /// @{
    virtual void LoadFromProperties(const CLitVornicPropertiesBase& set);
    virtual void SaveToProperties(CLitVornicPropertiesBase& set);
    /// @}
    /// Only called with a core.
    /// @{
    virtual void ReadFromDocument(CLitVornicProperties& set) = 0;
    virtual void WriteToDocument(const CLitVornicProperties& set) = 0;
    /// @}

protected:
    /// In WriteToDocument: the user has changed this setting. What has effects beyond storing a
    /// value is done only then.
    bool IsChanged(const CLitVornicProperties& set, QStringView key) const;
    /// The user has named a file, which may have been corrected since the document took it in: the
    /// setting counts as changed, whatever it was before.
    void TakeFileAnew(const QString& key) { m_namedFiles.insert(key); }
    /// The settings of the rows, as far as both sets have them.
    void CopyEditedProperties(const CLitPropertySet& from, CLitPropertySet& to) const;
    /// After LoadValues: the rows say the same as the document, if in other words.
    void TakeRowsAsKnown();

private:
    /// The document's settings as the page knows them; null in other contexts.
    LitRef<CLitVornicProperties> m_known;
    std::set<QString> m_namedFiles;
};

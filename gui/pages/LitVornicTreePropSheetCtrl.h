#pragma once

#include "Fennix/object/LitRef.h"
#include "gui/pages/LitPageRegistrar.h"

class CLitVornicProperties;
class CLitVornicPropertiesBase;

/// The pages of document properties that a dialog asks for. Its core and its set of pages are given
/// before it is created.
class CLitVornicTreePropSheetCtrl : public CLitTreePropSheetCtrl, public CLitVornicHandler {
public:
    explicit CLitVornicTreePropSheetCtrl(LitPageContext context);
    ~CLitVornicTreePropSheetCtrl() override;

    /// Of LitPageSet; at first all.
    void SetPageSet(std::uint32_t sets) { m_nPageSet = sets; }
    /// Also stores the defaults and the preferences, and tells the core's observers.
    bool Apply() override;

    /// For the page that lists the settings of all others.
    /// @{
    CLitVornicProperties& GetWorkingProperties();
    void LoadPagesFromProperties(const CLitVornicPropertiesBase& set);
    void SavePagesToProperties(CLitVornicPropertiesBase& set);
    /// @}

protected:
    void AddPages() override;
    void OnPagesAdded() override;
    QString GetDisabledPageKeys() const override;

private:
    LitPageContext m_context;
    std::uint32_t m_nPageSet = LIT_PAGES_ALL;
    /// Made when it is first asked for.
    LitRef<CLitVornicProperties> m_pWorkingProperties;
};

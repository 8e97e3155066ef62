#pragma once

#include "gui/pages/LitPageRegistrar.h"

class CLitVornicPropertiesBase;

/// The pages of document properties that a dialog asks for. Its core and its set of pages are given
/// before it is created.
class CLitVornicTreePropSheetCtrl : public CLitTreePropSheetCtrl, public CLitVornicHandler {
public:
    explicit CLitVornicTreePropSheetCtrl(LitPageContext context);
    ~CLitVornicTreePropSheetCtrl() override;
    /// As a file dialog holds it: in a frame, without header and captions.
    static std::unique_ptr<CLitVornicTreePropSheetCtrl>
    MakeOptionsPanel(LitPageContext context, std::uint32_t sets, CLitVornic* core);

    /// Of LitPageSet; at first all.
    void SetPageSet(std::uint32_t sets) { m_nPageSet = sets; }
    /// Also stores the defaults and the preferences, and tells the core's observers.
    bool Apply() override;

    /// For the page that lists the settings of all others.
    void SavePagesToProperties(CLitVornicPropertiesBase& set);

protected:
    void AddPages() override;
    void OnPagesAdded() override;
    QString GetDisabledPageKeys() const override;

private:
    LitPageContext m_context;
    std::uint32_t m_nPageSet = LIT_PAGES_ALL;
};

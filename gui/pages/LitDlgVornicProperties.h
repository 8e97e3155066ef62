#pragma once

#include "gui/controls/sheets/LitTreePropSheet.h"
#include "gui/pages/LitPageVornic.h"

/// The dialog of all properties of the open document, or of those that new documents start with.
class CLitDlgVornicProperties : public CLitTreePropSheet {
public:
    /// The core may be null.
    CLitDlgVornicProperties(LitPageContext context, CLitVornic* core, QWidget* parent = nullptr);

    /// What it changes in the document is one step of the history.
    bool Apply() override;

private:
    CLitVornic* m_pEdited; // not owned; null unless its own properties are shown
};

#pragma once

#include "gui/controls/sheets/LitTreePropSheet.h"
#include "gui/pages/LitPageVornic.h"

/// The dialog of all properties of the open document, or of those that new documents start with.
class CLitDlgVornicProperties : public CLitTreePropSheet {
public:
    /// The core may be null.
    CLitDlgVornicProperties(LitPageContext context, CLitVornic* core, QWidget* parent = nullptr);
};

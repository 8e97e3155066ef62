#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "gui/controls/sheets/LitPageData.h"

class CLitTreePropSheetCtrl;

/// Settings that the document property pages edit.
enum class LitPageContext {
    /// Defaults for new documents
    Defaults = 0,
    Document = 1,
    /// The open document's, in a program that keeps it in step with another.
    Sync = 2,
    /// The defaults, in the dialog that opens a file.
    OpenDialog = 3
};

/// Base of the pages of preferences and of document properties. It gets its core, which may be
/// null, and its context before it loads its values.
class CLitPageVornic : public CLitPageData, public CLitVornicHandler {
public:
    using CLitPageData::CLitPageData;

    virtual void SetContext(LitPageContext context) { m_context = context; }
    LitPageContext GetContext() const { return m_context; }
    bool EditsDefaults() const {
        return m_context == LitPageContext::Defaults || m_context == LitPageContext::OpenDialog;
    }

    /// Unless the administrator has locked it, or the page that holds it, and unless the file
    /// dialog around it has no use for options.
    bool IsEditable() const override;
    std::uint32_t GetHelpId() const override;

protected:
    /// Null while the page lies in none.
    CLitTreePropSheetCtrl* FindSheet() const;

private:
    LitPageContext m_context = LitPageContext::Document;
};

#pragma once

#include "engine/bom/LitColumnTreeList.h"
#include "engine/document/core/LitVornicHandler.h"
#include "gui/controls/dialogs/LitDialog.h"

class CLitPropSelectListBox;
class QCheckBox;
class QComboBox;
class QLayout;

/// Chooses the properties that a tree shows as columns, and their order; keeps such layouts in
/// files. It edits a draft: the tree's layout changes only by OK and Apply.
///
/// The owner sets the document, the column list and the options before DoModal.
class CLitDlgTreeColumnsSelect : public CLitDialog, public CLitVornicHandler {
public:
    enum Control {
        ID_COMMON_ROOT = 13765,
        ID_AVAILABLE = 14101,
        ID_DISPLAYED = 14103,
        ID_ADD = 14104,
        ID_REMOVE = 14105,
        ID_CATEGORY = 14106,
        ID_AVAILABLE_LABEL = 14107,
        ID_DISPLAYED_LABEL = 14108,
        ID_MULTI_COLUMNS = 14109,
        ID_APPLY = 14110,
        ID_LOAD = 14111,
        ID_SAVE = 14112,
        ID_SET_DEFAULT = 14372
    };

    explicit CLitDlgTreeColumnsSelect(QWidget* parent = nullptr);

    void SetColumnList(const LitRef<CLitColumnTreeList>& list) { m_list = list; }

    /// For a table, which always has columns: "Display common root" replaces "Multi columns".
    bool m_bTableLayout = false;
    /// Columns can be given captions of their own.
    bool m_bCanRename = false;

protected:
    /// An object that holds what a file of this list holds.
    virtual LitRef<CLitColumnTreeList> CreateDraft() const { return LitMake<CLitColumnTreeList>(); }
    virtual bool IsMultiColumn(const CLitColumnTreeList& /*draft*/) const { return true; }
    virtual void SetMultiColumn(CLitColumnTreeList& /*draft*/, bool /*on*/) const {}

    void OnInitDialog() override;
    void OnOK() override;

private:
    QWidget* CreateLists();
    QLayout* CreateFileButtons();
    QWidget* CreateButton(int id, const std::function<void()>& run);
    void AddToolBarCommands();

    /// Of the parts' catalogue or the document's definitions; null for an unknown key.
    const CLitProperty* FindProperty(const QString& key) const;
    void ShowDraft();
    void FillAvailableList();
    /// Gives the draft the columns of the displayed list.
    void ApplyColumns();
    void MoveEntries(bool toDisplayed);
    void MoveColumn(int way);
    /// -1 unless exactly one displayed entry is selected.
    int GetSelectedColumn() const;

    void ShowCommonRoot();
    void OnCommonRootClicked();

    void OnApply();
    void OnLoad();
    void OnSave();
    void OnSetAsDefault();

    LitRef<CLitColumnTreeList> m_list;
    LitRef<CLitColumnTreeList> m_draft;
    // Children.
    QCheckBox* m_pMultiColumns = nullptr;
    QComboBox* m_pCategory = nullptr;
    CLitPropSelectListBox* m_pAvailable = nullptr;
    CLitPropSelectListBox* m_pDisplayed = nullptr;
    QCheckBox* m_pCommonRoot = nullptr;
};

/// For the assembly tree, whose list is the display-data manager.
class CLitDlgAssemblyTreeColumnsSelect : public CLitDlgTreeColumnsSelect {
public:
    CLitDlgAssemblyTreeColumnsSelect(CLitVornic& core, QWidget* parent);

protected:
    LitRef<CLitColumnTreeList> CreateDraft() const override;
    bool IsMultiColumn(const CLitColumnTreeList& draft) const override;
    void SetMultiColumn(CLitColumnTreeList& draft, bool on) const override;
};

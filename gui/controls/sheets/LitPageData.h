#pragma once

#include "gui/controls/dialogs/LitEnableDependencySupport.h"
#include "gui/controls/sheets/LitPageField.h"
#include "gui/controls/sheets/LitPropertyPage.h"

#include <deque>
#include <set>

/// A page that edits settings. It loads them when its dialog opens, shown or not, and saves them
/// when the dialog is applied; nothing else of it may touch them.
///
/// A derived page lists its controls in its constructor (AddRows). The rows hold the values, and
/// make, place, fill and enable their controls.
class CLitPageData : public CLitPropertyPage, public CLitEnableDependencySupport {
public:
    using CLitPropertyPage::CLitPropertyPage;
    ~CLitPageData() override;

    virtual void LoadValues() = 0;
    virtual void SaveValues() = 0;
    /// Of the values; with `report` the user is told what is wrong.
    virtual bool Validate(bool /*report*/) { return true; }
    /// For a page that lists the settings of all others: the dialog is about to apply them in their
    /// order. The active page hands its edits to the others; an inactive one takes theirs.
    virtual void PrepareApply(bool /*active*/) {}

    /// From the controls to the values, or back. Rows do that by themselves: for them it only
    /// returns false when a number can't be read.
    virtual bool UpdatePageData(bool save);
    virtual bool IsEditable() const { return true; }
    virtual void EnableControls(bool enable);
    /// Adds the keys of the settings that it edits.
    virtual void CollectEditedProperties(std::set<QString>& keys) const;

    /// Of a row, as it is shown.
    /// @{
    const QVariant& GetValue(int id) const;
    void SetValue(int id, const QVariant& value);
    /// @}

    /// The user has changed something on the page.
    std::function<void()> m_onEdited;

protected:
    using Row = LitPageRow;

    /// Before the page is shown.
    void AddRows(std::vector<Row> rows);
    void LoadRows(const CLitPropertySet& set);
    void SaveRows(CLitPropertySet& set) const;
    /// Rows call it; a page calls it for its custom controls.
    void OnEdited();

    void OnInitDialog() override;

private:
    std::deque<CLitPageField> m_fields;
};

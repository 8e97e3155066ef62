#pragma once

#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"

#include <QPointer>
#include <QWidget>

#include <vector>

class CLitPropRowView;
class QKeyEvent;

/// A row of a property list: a name and a control for the value, or a group of such rows. The
/// control is made when the row first comes into view.
class CLitPropRow : public CLitObject {
public:
    using Rows = std::vector<LitRef<CLitPropRow>>;

    explicit CLitPropRow(const QString& label = {}) : m_strLabel(label) {}

    const QString& GetLabel() const { return m_strLabel; }
    virtual bool IsGroup() const { return false; }
    /// Null until the row is added to a list, and after it was removed.
    CLitPropRowView* GetOwnerList() const { return m_pOwnerList; }
    /// Null for a row at the top level.
    CLitPropRow* GetParent() const { return m_pParent; }
    const Rows& GetSubRows() const { return m_subRows; }
    /// Of a group, before it is added to a list.
    void AddSubRow(const LitRef<CLitPropRow>& row);

    /// Null while the row hasn't been in view.
    QWidget* GetControl() const { return m_control; }
    /// Null for a group.
    QWidget* NeedControl();

    /// The value as the user reads it; empty where the control shows no text.
    virtual QString FormatValue() const { return {}; }
    virtual bool IsEnabled() const { return true; }
    /// In pixels; the list may make the row higher.
    virtual int GetLeastHeight() const { return 0; }

    /// Moves the keyboard focus into the control.
    void BeginEdit();
    /// A character was typed while the list had the focus.
    void OnEditorKey(const QKeyEvent& key);
    /// Opens the row's list, palette or dialog, if it has one.
    virtual void OnButtonClick() {}

    /// Of a group.
    bool m_bExpanded = true;

protected:
    virtual QWidget* CreateControl() { return nullptr; }
    /// Shows the value and the state in the control, which exists.
    virtual void UpdateControl() {}

    QString m_strLabel;

private:
    friend class CLitPropRowView;
    /// Also of the sub-rows. Leaving a list deletes the control.
    void SetOwnerList(CLitPropRowView* list);

    CLitPropRowView* m_pOwnerList = nullptr;
    CLitPropRow* m_pParent = nullptr;
    Rows m_subRows;
    QPointer<QWidget> m_control; // a child of the list
};

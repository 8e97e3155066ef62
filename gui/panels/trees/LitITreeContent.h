#pragma once

#include "engine/bom/LitBOMCell.h"
#include "gui/panels/trees/LitTreeRow.h"

#include <QIcon>

#include <optional>

/// What a document tree shows. Its model asks for the rows of a branch when that is first opened,
/// and for everything else whenever a row is painted.
class LitITreeContent {
public:
    /// The rows below the parent, or the top-level rows for null, in their own order.
    virtual LitTreeRows ListRows(const LitTreeRow* parent) const = 0;
    /// Whether ListRows would list any, without the cost of listing them.
    virtual bool HasRows(const LitTreeRow& parent) const = 0;
    /// Tells the row from its siblings, also after they have been listed anew.
    virtual QString GetRowKey(const LitTreeRow& row) const = 0;

    virtual QString GetItemText(const LitTreeRow& row) const = 0;
    virtual QIcon GetItemIcon(const LitTreeRow& row) const = 0;
    virtual bool IsItemBold(const LitTreeRow& row) const = 0;
    /// What is visible of the row's actors; empty for a row without a check box.
    virtual std::optional<Qt::CheckState> GetCheckState(const LitTreeRow& row) const = 0;
    /// The row is in the colour of the selection.
    virtual bool IsItemMarked(const QModelIndex& item) const = 0;

    /// The further columns, by their keys. The tree's own column has an empty key.
    /// @{
    virtual QString GetColumnCaption(const QString& key) const = 0;
    virtual CLitBOMCell GetCell(const LitTreeRow& row, const QString& key) const = 0;
    /// @}

    virtual bool CanEditLabel(const LitTreeRow& row) const = 0;
    /// Initial text of the editor.
    virtual QString GetEditText(const LitTreeRow& row) const { return GetItemText(row); }
    /// An emptied name gives the row back that of its object.
    virtual bool CanClearLabel(const LitTreeRow& /*row*/) const { return false; }
    /// The text isn't the present one, and empty only where CanClearLabel allows it.
    virtual void RenameItem(const LitTreeRow& row, const QString& text) = 0;

protected:
    ~LitITreeContent() = default;
};

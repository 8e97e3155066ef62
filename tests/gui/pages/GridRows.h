/*
 * Reads and changes the settings of a page as a user would see them: the helpers take the page's
 * tree view as its property grid, look a setting up by its key, and click real check boxes and
 * tool buttons. A value comes from the grid's property set, not from the cell.
 */
#pragma once

#include "engine/commands/LitCommandIds.h"
#include "gui/controls/frame/LitToolBar.h"
#include "gui/controls/frame/LitToolButton.h"
#include "gui/controls/sheets/LitPropertyValue.h"
#include "gui/pages/LitSettingsGrid.h"
#include "gui/panels/properties/LitPropListCtrl.h"
#include "gui/panels/properties/rows/LitPropItem.h"
#include "tests/support/Controls.h"
#include "tests/support/RealInput.h"

#include <QCheckBox>

#include <gtest/gtest.h>

/// The pages that list settings in a grid.

inline CLitPropListCtrl& GetGrid(const QWidget& page) {
    return dynamic_cast<CLitPropListCtrl&>(*page.findChild<QTreeView*>());
}

inline QVariant GetGridValue(const QWidget& page, const QString& key) {
    EXPECT_TRUE(GetGrid(page).FindItem(key)) << qPrintable(key);
    return GetPageValue(GetGrid(page).GetPropertySet()->FindPropertyByName(key));
}

/// Clicks the check box of a row.
inline void ToggleGridRow(const QWidget& page, const QString& key) {
    CLitPropListCtrl& grid = GetGrid(page);
    ASSERT_TRUE(grid.FindItem(key)) << qPrintable(key);
    const QModelIndex row = grid.FindRow(grid.FindItem(key));
    // Only a visible box can match below, so the row is scrolled into view and pending events run
    // first.
    grid.scrollTo(row);
    runEvents();
    // The centre of each visible box is mapped into the viewport, and the row found there, taken
    // at column 0, must be the wanted one.
    for (const QCheckBox* const box : grid.findChildren<QCheckBox*>())
        if (box->isVisible() &&
            grid.indexAt(box->mapTo(grid.viewport(), box->rect().center())).siblingAtColumn(0) ==
                row)
            return clickOn(*box);
    FAIL() << "no check box for " << qPrintable(key);
}

inline void ToggleAdvancedOnly(const QWidget& page) {
    clickOn(
        *dynamic_cast<CLitToolBar&>(*page.findChild<QToolBar*>()).GetButton(COMMAND_ADVANCED_ONLY));
    runEvents();
}

#pragma once

#include <vector>

/// Menus and toolbars as they lie in `resources/menus/<number>.txt` and
/// `resources/toolbars/<number>.txt`: a line a command, by number, "-" for a separator. Lines below
/// a text's number that are indented deeper are the submenu of that title. "#" begins a remark.
struct LitMenuItem {
    /// A command; the text of a submenu; 0 for a separator.
    int m_nId = 0;
    std::vector<LitMenuItem> m_items;

    bool operator==(const LitMenuItem&) const = default;
};
using LitMenuItems = std::vector<LitMenuItem>;

/// Empty when there is no such resource.
const LitMenuItems& GetMenuResource(int number);
const LitMenuItems& GetToolBarResource(int number);

/// Takes out separators that lie at the ends or beside another one.
void CleanSeparators(LitMenuItems& items);

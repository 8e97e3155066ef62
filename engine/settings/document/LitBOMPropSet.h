#pragma once

#include "engine/settings/preferences/LitSettings.h"
#include "Fennix/property/LitPropertySet.h"

/// Where the table of the bill of materials stands on the paper.
class CLitBOMPropSet : public virtual CLitPropertySet {
public:
    CLitBOMPropSet();

    /// In the default view of a document.
    LIT_DECLARE_SETTING(Flag, WidgetBOMVisible)
    /// 0 where it is put, or along the bottom (1), the top, the left or the right (4).
    LIT_DECLARE_SETTING(Choice, WidgetBOMPosition)
    /// Percent of the paper that a table along a side takes.
    LIT_DECLARE_SETTING(PercentNumber, WidgetBOMPercentage)
    /// Of a table that stands where it is put, in units of the paper.
    /// @{
    LIT_DECLARE_SETTING(Millimetres, WidgetBOMTop)
    LIT_DECLARE_SETTING(Millimetres, WidgetBOMLeft)
    LIT_DECLARE_SETTING(Millimetres, WidgetBOMWidth)
    LIT_DECLARE_SETTING(Millimetres, WidgetBOMHeight)
    /// @}
    /// Lists only what visible callouts point to.
    LIT_DECLARE_SETTING(Flag, WidgetBOMFilterOnVisibleCallouts)
};

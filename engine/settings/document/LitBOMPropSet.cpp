/*
 * Ties the settings of the table to their property keys and gives a new set its first values,
 * which aren't all the same as those read from a set without the property.
 */
#include "engine/settings/document/LitBOMPropSet.h"

#include "engine/settings/preferences/LitSetting.h"

#define LIT_BOM_SETTING(kind, name, key, missing, label)                                           \
    LIT_DEFINE_SETTING(CLitBOMPropSet, kind, name, key, 94, missing, label)

LIT_BOM_SETTING(Flag, WidgetBOMVisible, "Widget.BOM.Visible", true, 11627)
LIT_BOM_SETTING(Choice, WidgetBOMPosition, "Widget.BOM.Position", 1, 11617)
LIT_BOM_SETTING(PercentNumber, WidgetBOMPercentage, "Widget.BOM.Percentage", 25, 11623)
LIT_BOM_SETTING(Millimetres, WidgetBOMTop, "Widget.BOM.Top", 10, 11297)
LIT_BOM_SETTING(Millimetres, WidgetBOMLeft, "Widget.BOM.Left", 10, 11296)
LIT_BOM_SETTING(Millimetres, WidgetBOMWidth, "Widget.BOM.Width", 100, 11624)
LIT_BOM_SETTING(Millimetres, WidgetBOMHeight, "Widget.BOM.Height", 100, 11625)
LIT_BOM_SETTING(Flag, WidgetBOMFilterOnVisibleCallouts, "Widget.BOM.FilterOnVisibleCallouts", true,
                11635)

CLitBOMPropSet::CLitBOMPropSet() {
    // A new set hides the table, while a set without this property reads as visible.
    SetWidgetBOMVisible(false);
    SetWidgetBOMPosition(1);
    SetWidgetBOMPercentage(25);
    SetWidgetBOMTop(10);
    SetWidgetBOMLeft(10);
    // Here too the two differ: 200 in a new set, 100 where the property is missing.
    SetWidgetBOMWidth(200);
    SetWidgetBOMHeight(100);
    SetWidgetBOMFilterOnVisibleCallouts(true);
}

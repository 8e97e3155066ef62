/*
 * Gives the values of enumerated settings their readable labels. BuildEnumLabelTable collects them
 * by property id; GetEnumItems takes one row of that table for a list on a page, while the two
 * Apply functions put the labels into existing properties. The table holds finished texts, so one
 * that was kept doesn't follow a later change of language.
 */
#include "gui/pages/LitEnumLabels.h"

#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "platform/Texts.h"

#include <GL/gl.h>

namespace {

/// A value with the number of its text, or with a label that is the same in every language.
struct EnumLabelSource : LitEnumLabel {
    // The type of the second member chooses the constructor: {0, 13602} looks up a text by number,
    // {2, "64"} takes the label as it stands.
    EnumLabelSource(std::int32_t value, int text) : LitEnumLabel{value, platform::text(text)} {}
    EnumLabelSource(std::int32_t value, const char* label) : LitEnumLabel{value, label} {}
};

} // namespace

EnumLabelTable BuildEnumLabelTable() {
    EnumLabelTable table;
    // Labels stay in the order written here, which needn't be that of the values. Adding a key a
    // second time replaces its earlier labels.
    const auto add = [&](QStringView key, std::initializer_list<EnumLabelSource> labels) {
        table[CLitPropIDServer::Instance().GetID(key)].assign(labels.begin(), labels.end());
    };
    add(u"DataPath.ResolutionType", {{0, 13602}, {1, 13603}});
    // The value is an exponent, not the size: 16 << 2 is 64, and 16 << 7 is 2048. In the mirror
    // buffer's list, 0 stands outside this rule and has a text instead.
    add(u"HardwareSupport.ShadowBufferSize",
        {{2, "64"}, {3, "128"}, {4, "256"}, {5, "512"}, {6, "1024"}, {7, "2048"}});
    add(u"HardwareSupport.MirrorBufferSize",
        {{0, 11520}, {2, "64"}, {3, "128"}, {4, "256"}, {5, "512"}, {6, "1024"}});
    // Apart from 0, the values are OpenGL's own constants for internal formats, so they must not
    // be renumbered.
    add(u"HardwareSupport.DedicatedDepthBuffer",
        {{0, 13616}, {GL_R32F, "R32F"}, {GL_RGBA32F, "RGBA32F"}, {GL_RGBA8, "RGBA8"}});
    for (const char16_t* const effect :
         {u"PerPixelLighting", u"ShadowMap", u"AmbientOcclusion", u"DepthOfField"})
        add(QString::fromUtf16(effect) + QStringLiteral(".Control"),
            {{1, 13615}, {2, 13616}, {0, 13614}});
    add(u"PerPixelLighting.Action", {{0, 13617}, {1, 13618}, {2, 13619}});
    // Unlike the other effects, this one has a value 3, listed second.
    add(u"ShadowMap.Action", {{0, 13617}, {3, 14501}, {1, 13618}, {2, 13619}});
    add(u"AmbientOcclusion.Action", {{0, 13617}, {1, 13618}, {2, 13619}});
    add(u"DepthOfField.Action", {{1, 13618}, {2, 13619}});
    add(u"AntiAliasingType", {{1, 13607}, {0, 13608}});
    // Here the value is the plain number, 2 to 32, not an exponent as with the buffer sizes.
    for (const char16_t* const key : {u"HardwareSupport.MSAA", u"HardwareSupport.MSAAOnIdle"})
        add(key, {{0, 13616}, {2, 76110}, {4, 76111}, {8, 76112}, {16, 76113}, {32, 76114}});
    add(u"Vertical", {{0, 10579}, {1, 10581}, {2, 10583}, {3, 10580}, {4, 10582}, {5, 10584}});
    for (const QStringView key :
         {QStringView(u"Viewport.Bk.Image.FillMode"), QStringView(u"ViewportBkImageFillMode")})
        add(key, {{0, 11152}, {1, 11153}, {2, 11203}});
    add(u"AgreementMode", {{0, 13682}, {1, 13683}, {2, 13684}});
    add(u"LightingMode",
        {{0, 11334}, {1, 11335}, {2, 11336}, {3, 11337}, {4, 11338}, {5, 11339}, {6, 11421}});
    add(u"LaunchAction", {{0, 10628}, {1, 13609}});
    add(u"IORelativeRefinementFunction", {{0, 11299}, {1, 13586}});
    add(u"IOCompressionBits", {{8, 11588}, {16, 11589}, {32, 11590}});
    add(u"ViewportManager.HiResolutionAAType", {{0, 13608}, {1, 13607}});
    add(u"Widget.BOM.Position", {{0, 11618}, {1, 11620}, {2, 11619}, {3, 11621}, {4, 11622}});
    add(u"View.VisibleBehavior", {{0, 11694}, {2, 11696}, {1, 11695}, {3, 11697}});
    // clang-format off
    add(u"Profile.Family",
        {{102, 10729}, {0, 10529}, {4, 10527}, {9, 10528}, {11, 10533}, {10, 10562}, {12, 10577},
         {6, 10594}, {3, 10623}, {1, 10625}, {13, 10626}, {7, 10645}, {2, 10727}, {5, 10666},
         {8, 10712}, {101, 10552}});
    // clang-format on
    return table;
}

// The key must be one that BuildEnumLabelTable adds, since at() throws for an id without a row.
// The whole table is built for each call, so the labels are in the language of the moment.
LitPageRow::Items GetEnumItems(QStringView key) {
    const EnumLabelTable table = BuildEnumLabelTable();
    LitPageRow::Items items;
    for (const auto& [value, label] : table.at(CLitPropIDServer::Instance().GetID(key)))
        items.push_back({double(value), label});
    return items;
}

void ApplyEnumLabels(const EnumLabelTable& table, const CLitPropertySet& set) {
    // Goes through the table rather than the set: ids that the set doesn't have as an enumeration
    // are passed over, and its other properties aren't touched.
    for (const auto& [id, labels] : table)
        if (auto* const property = set.Find<CLitPropEnum>(id))
            ApplyEnumLabelsToProperty(table, *property);
}

bool ApplyEnumLabelsToProperty(const EnumLabelTable& table, CLitPropEnum& property) {
    const auto row = table.find(property.GetID());
    if (row == table.end()) return false;
    // The labels are gathered in a scratch property with the same id, value and base, and CopyEnum
    // then takes them over in one go. Whatever it copies besides the items thus matches what the
    // property already had.
    const auto labelled = LitMake<CLitPropEnum>(property.GetID());
    labelled->SetValue(property.GetValue());
    labelled->CopyBase(property);
    for (const auto& [value, label] : row->second)
        labelled->AddItem(std::uint32_t(value), label);
    property.CopyEnum(*labelled);
    return true;
}

/*
 * Builds three pages of import options from rows that are tied to property keys: what is brought
 * in, how finely surfaces are tessellated, and how updates and views behave. The constructors
 * declare the rows together with the conditions that enable them, and the shared base class saves
 * them. On the first page a profile can set the boxes as a group. The profile itself has no key;
 * only the boxes that it leaves behind are saved.
 */
#include "gui/pages/import/LitPageInputImport.h"

#include "engine/settings/preferences/LitVornicPreferences.h"
#include "platform/Texts.h"

#include <set>

namespace {

constexpr int IMPORT_DIALOG = 13747, IMPORT_CAPTION = 13641, IMPORT_ICON = 13620;
constexpr int REFINEMENT_DIALOG = 13876, REFINEMENT_CAPTION = 13642, REFINEMENT_ICON = 13628;
constexpr int UPDATE_DIALOG = 13749, UPDATE_CAPTION = 13643, UPDATE_ICON = 77256;
constexpr int ITEM_RELATIVE = 1, ITEM_ABSOLUTE = 13934;
constexpr int TEXT_CHORDAL_ERROR = 11299, TEXT_NORMAL_DEVIATION = 13586;
constexpr int TEXT_VISIBLE_ACTORS = 11694, TEXT_HIDDEN_ACTORS = 11695;
constexpr int TEXT_VISIBLE_ASSEMBLIES = 11696, TEXT_HIDDEN_ASSEMBLIES = 11697;

/// In "IOUseFlatMethod".
constexpr std::int32_t WITHOUT_HIERARCHY = 0x4;

// These are the numbers kept under "IORefinementType", 0 for relative and 1 for absolute, so they
// can't be reordered without changing the meaning of stored settings.
enum RefinementType { REFINE_RELATIVE, REFINE_ABSOLUTE };

// A ready-made choice of boxes, identified by its position in the list.
struct ImportProfile {
    int m_nTextId;
    /// The boxes that are checked; all others aren't.
    std::set<int> m_options;
};

/// The first, "Custom", leaves the boxes to the user.
std::vector<ImportProfile> ListImportProfiles() {
    using enum CLitPageInputImport::Control;
    // The position of an entry is its value in the profile row. "Custom" has to stay first,
    // because the boxes are enabled at value 0 only. Value 3, for example, is the entry with text
    // 77252 and checks ID_META, ID_PMI, ID_BODIES and ID_HIDDEN.
    return {{14527, {}},
            {77250, {ID_META, ID_TEXTURES, ID_PMI, ID_BODIES, ID_HIDDEN}},
            {77251, {ID_HIERARCHY, ID_FREE_FACES, ID_BODIES, ID_HIDDEN}},
            {77252, {ID_META, ID_PMI, ID_BODIES, ID_HIDDEN}},
            {77253, {ID_FREE_FACES, ID_BODIES, ID_HIDDEN}},
            {77254, {ID_BODIES, ID_HIDDEN}},
            {14525, {ID_MERGE, ID_META, ID_BODIES, ID_HIDDEN}},
            {14526, {ID_MERGE, ID_META, ID_FREE_FACES}},
            {77255, {ID_FREE_FACES, ID_BODIES, ID_HIDDEN}}};
}

// The box is the inverse of the bit: flags of 0x1 give a checked box, flags of 0x5 an unchecked
// one. The cast throws std::bad_cast for a set of another type.
QVariant ImportsHierarchy(const CLitPropertySet& set) {
    const std::int32_t flags = dynamic_cast<const CLitIOManagerPropSet&>(set).GetIOUseFlatMethod();
    return !(flags & WITHOUT_HIERARCHY);
}

// Changes this one bit and keeps the others: checking the box turns 0x5 into 0x1, and unchecking
// it turns 0x1 back into 0x5.
void SetImportsHierarchy(CLitPropertySet& set, const QVariant& on) {
    auto& options = dynamic_cast<CLitIOManagerPropSet&>(set);
    const std::int32_t flags = options.GetIOUseFlatMethod();
    options.SetIOUseFlatMethod(on.toBool() ? flags & ~WITHOUT_HIERARCHY
                                           : flags | WITHOUT_HIERARCHY);
}

} // namespace

void CLitPageImportOptions::SaveToProperties(CLitVornicPropertiesBase& set) {
    // In the dialog that opens a file, the given set stays untouched and the rows go to the
    // working copy of the preferences.
    SaveRows(GetContext() == LitPageContext::OpenDialog ? CLitVornicPreferences::GetWorkingCopy()
                                                        : set);
}

CLitPageInputImport::CLitPageInputImport() : CLitPageImportOptions(IMPORT_DIALOG, IMPORT_CAPTION) {
    SetPageIconId(IMPORT_ICON);
    Row::Items profiles;
    // The size is taken before the entry is added, so the nine profiles get the values 0.0 to 8.0,
    // which OnProfileChosen uses as indices.
    for (const ImportProfile& profile : ListImportProfiles())
        profiles.push_back({double(profiles.size()), platform::text(profile.m_nTextId)});
    // Makes a box that the user can change only under "Custom". The two colour rows don't use it:
    // they depend on ID_PMI and on the overwrite box.
    const auto option = [this](Control id, Row::Key key) -> Row {
        return Row::Check(id, key).EnabledIf([this] { return GetValue(ID_PROFILE).toInt() == 0; });
    };
    AddRows({
        Row::Choice(ID_PROFILE, {}, profiles).OnChange([this] { OnProfileChosen(); }),
        Row::Heading(ID_OPTIONS_HEADING),
        option(ID_MERGE, "IOMergeFileInOneActor"),
        option(ID_INSTANCE_NAMES, "IONodeInstanceName"),
        option(ID_META, "IOImportMetas"),
        option(ID_BODIES, "IOImportAsBodies"),
        option(ID_MASS, "IOImportMassProperties"),
        option(ID_POINTS, "IOImportPoints"),
        option(ID_CURVES, "IOImportCurves"),
        option(ID_FREE_FACES, "IOImportFreeFaces"),
        option(ID_HIDDEN, "IOImportNoShow"),
        option(ID_AXES, "IOImportCoordinateSystem"),
        option(ID_GRAPHIC_DATA, "IOImportGraphicData"),
        option(ID_HIERARCHY, "IOUseFlatMethod").Via(&ImportsHierarchy, &SetImportsHierarchy),
        option(ID_TEXTURES, "IOImportTextures"),
        option(ID_PMI, "IOImportPMIs"),
        Row::Check(ID_OVERWRITE_COLOR, "IOImportPMIsOverrideColor").Beside().EnabledBy(ID_PMI),
        Row::Colour(ID_COLOR, "IOImportPMIsOverriddenColor").Beside().EnabledBy(ID_OVERWRITE_COLOR),
    });
    // With an empty key, no property supplies the profile, so the page starts on "Custom" with the
    // boxes free.
    SetValue(ID_PROFILE, 0.0);
}

void CLitPageInputImport::OnProfileChosen() {
    const int chosen = GetValue(ID_PROFILE).toInt();
    // Going back to "Custom" keeps the boxes as the last profile set them, as a starting point for
    // the user's own choice.
    if (chosen <= 0) return;
    // This has to be a copy: the list is a temporary that is gone after this statement, and a
    // reference into it would dangle.
    const std::set<int> options = ListImportProfiles()[std::size_t(chosen)].m_options;
    // A box that is absent here would keep its old state when a profile is chosen.
    // ID_OVERWRITE_COLOR is listed although no profile contains it, so choosing a profile unchecks
    // it; the same goes for ID_MASS, ID_POINTS and ID_CURVES.
    for (const int id : {ID_MERGE, ID_INSTANCE_NAMES, ID_META, ID_BODIES, ID_MASS, ID_POINTS,
                         ID_CURVES, ID_FREE_FACES, ID_HIDDEN, ID_AXES, ID_GRAPHIC_DATA,
                         ID_HIERARCHY, ID_TEXTURES, ID_PMI, ID_OVERWRITE_COLOR})
        SetValue(id, options.contains(id));
}

CLitPageInputRefinement::CLitPageInputRefinement()
    : CLitPageImportOptions(REFINEMENT_DIALOG, REFINEMENT_CAPTION) {
    SetPageIconId(REFINEMENT_ICON);
    // The type opens one of two groups: function and quality for relative, the three limits for
    // absolute. Each limit's number field follows its own check box, and healing is open for both
    // types.
    const auto isRelative = [this] { return GetValue(ID_TYPE).toInt() == REFINE_RELATIVE; };
    const auto isAbsolute = [this] { return GetValue(ID_TYPE).toInt() == REFINE_ABSOLUTE; };
    AddRows({
        Row::Radios(
            ID_TYPE, "IORefinementType",
            {{REFINE_RELATIVE, GetText(ITEM_RELATIVE)}, {REFINE_ABSOLUTE, GetText(ITEM_ABSOLUTE)}}),
        Row::Choice(
            ID_FUNCTION, "IORelativeRefinementFunction",
            {{0, platform::text(TEXT_CHORDAL_ERROR)}, {1, platform::text(TEXT_NORMAL_DEVIATION)}})
            .EnabledIf(isRelative),
        Row::Slider(ID_QUALITY, "IORefinement", 0, 100).Scaled(100).EnabledIf(isRelative),
        Row::Check(ID_BY_CHORD, "IOSetChordalError").EnabledIf(isAbsolute),
        Row::Real(ID_CHORD, "IOChordalErrorValue").Beside().EnabledBy(ID_BY_CHORD),
        Row::Check(ID_BY_NORMAL, "IOSetNormalDeviation").EnabledIf(isAbsolute),
        Row::Real(ID_NORMAL, "IONormalDeviationValue").Beside().EnabledBy(ID_BY_NORMAL),
        Row::Check(ID_BY_EDGE, "IOSetEdgeLength").EnabledIf(isAbsolute),
        Row::Real(ID_EDGE, "IOEdgeLengthValue").Beside().EnabledBy(ID_BY_EDGE),
        Row::Check(ID_HEALING, "IOHealing"),
    });
}

CLitPageInputUpdate::CLitPageInputUpdate() : CLitPageImportOptions(UPDATE_DIALOG, UPDATE_CAPTION) {
    SetPageIconId(UPDATE_ICON);
    // None of these rows depends on another. The visibility row pairs each text with an explicit
    // number from 0 to 3, and that number is its value, whatever the order of the texts.
    AddRows({
        Row::Heading(ID_GEOMETRY_HEADING),
        Row::Check(ID_ADD, "UpdateAddNewObjects"),
        Row::Check(ID_DELETE, "UpdateRemoveOldObjects"),
        Row::Check(ID_MODIFY, "UpdateModifyGeometry"),
        Row::Check(ID_CHECK_ORIGIN, "UpdateCheckIssuedFrom"),
        Row::Check(ID_ALL_OCCURRENCES, "UpdateAllOccurences"),
        Row::Heading(ID_VIEWS_HEADING),
        Row::Choice(ID_VISIBILITY, "View.VisibleBehavior",
                    {{0, platform::text(TEXT_VISIBLE_ACTORS)},
                     {1, platform::text(TEXT_HIDDEN_ACTORS)},
                     {2, platform::text(TEXT_VISIBLE_ASSEMBLIES)},
                     {3, platform::text(TEXT_HIDDEN_ASSEMBLIES)}}),
    });
}

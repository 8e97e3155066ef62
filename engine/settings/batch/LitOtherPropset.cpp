/*
 * Fills the settings for a batch job's documents with the values the running program holds as
 * preferences. The constructors of the bases have run by then and set their built-in values, so
 * SetFromDocumentDefaults replaces those named in the key table and sets what this class adds. The
 * highlighting comes from CLitPreferences, the rest from CLitVornicPreferences. The copy
 * constructor passes through here too before it assigns the other set, so a copy first gets the
 * defaults.
 */
#include "engine/settings/batch/LitOtherPropset.h"

#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/preferences/LitSetting.h"
#include "engine/settings/preferences/LitVornicPreferences.h"

#include <cassert>

// The last argument is what the getter gives for a set without the property.
// SetFromDocumentDefaults sets all seven of these, so a newly constructed set doesn't fall back on
// it.
LIT_DEFINE_SETTING(CLitOtherPropset, Count, IOCompressionBits, "IOCompressionBits", 84, 0)
LIT_DEFINE_SETTING(CLitOtherPropset, Flag, IOWriteNormals, "IOWriteNormals", 84, false)
LIT_DEFINE_SETTING(CLitOtherPropset, Text, IOLanguage, "IOLanguage", 84, {})
LIT_DEFINE_SETTING(CLitOtherPropset, Flag, ExportOnlyVisible, "ExportOnlyVisible", 84, false)
LIT_DEFINE_SETTING(CLitOtherPropset, Flag, ExportCollaborations, "ExportCollaborations", 84, false)
LIT_DEFINE_SETTING(CLitOtherPropset, Choice, LaunchAction, "LaunchAction", LIT_NO_GROUP, 0)
LIT_DEFINE_SETTING(CLitOtherPropset, Flag, OutlineOnDemand, "OutlineOnDemand", LIT_NO_GROUP, false)

namespace {

/// The other keys of the bases keep their built-in values.
constexpr QStringView KEYS_FROM_DEFAULTS[] = {
    // Viewport
    u"OutlineAngle", u"OutlineColor", u"OutlineColorPerActor", u"BkLogo", u"BkLogoPath",
    u"ViewUser1", u"ViewUser2", u"ViewUser3", u"ViewUser4", u"PmiAutoFade", u"CameraSmoothTime",
    u"CameraSmoothThreshold", u"GhostAlpha",
    // Primitive
    u"PrimitiveOffset",
    // Viewport
    u"SelectionColor", u"SelectionAssyColor", u"HighLightColor", u"HighLightAssyColor",
    // Units
    u"Unit.Length", u"Unit.Angle", u"Unit.Area", u"Unit.Volume",
    // Callout
    u"CalloutMinSize", u"CalloutAutoSize", u"ShowCalloutExponentX1",
    // Ground
    u"Viewport.Render.GroundGrid", u"Viewport.Rennder.GroundTexture", u"Ground.Auto.Fit",
    u"Ground.Auto.Size", u"Ground.Auto.Center", u"Ground.Auto.Height", u"Ground.Diameter",
    u"Ground.Color", u"Viewport.Rennder.GroundAlpha", u"Ground.FallOff",
    u"Viewport.Render.GroundReflect", u"Viewport.Rennder.GroundReflect.Opacity",
    u"Viewport.Render.GroundShadows", u"Viewport.Render.GroundShadowsNbPass", u"Ground.Grid.Show",
    u"Ground.Grid.Color", u"Ground.Grid.Alpha", u"Ground.Grid.SizeRatio", u"Ground.Grid.Scale",
    u"Ground.Border.Show", u"Ground.Border.Color",
    // Paper
    u"Vectorize.Paper.Format", u"Vectorize.Paper.Width", u"Vectorize.Paper.Height",
    u"Vectorize.Paper.Landscape", u"PaperOutput.PointSize", u"PaperOutput.LineWidth",
    u"PaperOutput.ArrowSize", u"PaperOutput.FontSize", u"PaperOutput.CSSize",
    u"PaperOutput.QuotationRedLineWidth",
    // Project
    u"LODProduct", u"LODVisibleActorsOnly", u"LODScenario", u"LODViews",
    u"LODLevelOfDetailFunction", u"LODOneLevelOnly", u"LODOnVisibility",
    // Vectorization
    u"CGMMetafileName",
    // BOM table
    u"Widget.BOM.Visible", u"Widget.BOM.Position", u"Widget.BOM.Percentage", u"Widget.BOM.Top",
    u"Widget.BOM.Left", u"Widget.BOM.Width", u"Widget.BOM.Height",
    u"Widget.BOM.FilterOnVisibleCallouts",
    // BOM manager
    u"BOM.Filter",
    // Miscellaneous
    u"BackCulling", u"Vertical", u"ViewportBkColor", u"ViewportBkGradient", u"ViewportBkFootColor",
    u"ViewportBkDynamicGradient", u"ViewportBkImage", u"ViewportBkImagePath",
    u"ViewportBkImageFillMode", u"LightingMode", u"Fps", u"InterFrames"};

} // namespace

// A later call overwrites the highlighting, the listed keys and the seven own settings with the
// present preferences; other keys of the bases keep what they hold.
void CLitOtherPropset::SetFromDocumentDefaults() {
    const CLitVornicPreferences& defaults = CLitVornicPreferences::GetInstance();
    const CLitVornicPreferences& confirmed = CLitVornicPreferences::GetWorkingCopy();
    SetHighLighting(CLitPreferences::GetInstance().GetHighLighting());
    // Properties are found by name, so a key in the table must be spelled just as the preferences
    // spell it and must exist there.
    for (const QStringView key : KEYS_FROM_DEFAULTS) {
        const CLitProperty* const value = defaults.FindPropertyByName(key);
        assert(value);
        // The clone gives this set a property of its own. Widget.BOM.Width, for example, is 200
        // from the constructor of CLitBOMPropSet until the preferences' value takes its place
        // here.
        SetProperty(LitClone(*value));
    }
    // These two are read from the working copy, the five after them from the instance.
    SetIOCompressionBits(confirmed.GetIOCompressionBits());
    SetIOWriteNormals(confirmed.GetIOWriteNormals());
    // Stores the language already resolved, not an empty text that stands for the program's
    // language.
    SetIOLanguage(defaults.GetEffectiveLanguage());
    SetExportOnlyVisible(defaults.GetExportOnlyVisible());
    SetExportCollaborations(defaults.GetExportCollaborations());
    SetLaunchAction(defaults.GetLaunchAction());
    SetOutlineOnDemand(defaults.GetOutlineOnDemand());
}

/*
 * Builds the table that ties the ground's property keys to its settings and fields, and uses it
 * for editing, dragging and documents. The rows read and write through functions that take the
 * ground, so one table, built on first use, serves all grounds. Fitted values are kept apart: the
 * rows for place and size show what was given, and KeepFittedValues decides what stays when an
 * automatic switch goes off. SetHeightOnGeometry and OnMouseUp don't write the ground's values
 * themselves but put the new ones into a map of changes.
 */
#include "engine/actors/ground/LitActorGround.h"
#include "engine/actors/ground/LitGroundDrag.h"
#include "engine/annotations/lines/LitActorRows.h"
#include "engine/commands/edit/LitKCmdChangePropertyMap.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/render/gl/LitRC.h"
#include "engine/scene/drawn/LitPropertyTable.h"
#include "engine/storage/io/LitSaveContext.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/property/LitPropAction.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"

#include <QCursor>
#include <QGuiApplication>

#include <algorithm>
#include <cmath>

namespace {

enum GroundLabel : std::int32_t {
    GROUND_LABEL_OPACITY = 10710,
    GROUND_LABEL_COLOR = 10711,
    GROUND_LABEL_SHADOW = 11056,
    GROUND_LABEL_SOFTNESS = 11068,
    GROUND_LABEL_VISIBILITY = 11129,
    GROUND_LABEL_MIRROR = 11517,
    GROUND_LABEL_REFLECTION = 11549,
    GROUND_LABEL_TEXTURE = 11550,
    GROUND_LABEL_DIAMETER = 11730,
    GROUND_LABEL_AUTO_SIZE = 72610,
    GROUND_LABEL_AUTO_CENTER = 72611,
    GROUND_LABEL_AUTO_HEIGHT = 72612,
    GROUND_LABEL_AUTO_FIT = 72613,
    GROUND_LABEL_FALL_OFF = 72614,
    GROUND_LABEL_GRID = 72615,
    GROUND_LABEL_GRID_RATIO = 72616,
    GROUND_LABEL_GRID_STEP = 72617,
    GROUND_LABEL_BORDER = 72618,
    GROUND_LABEL_ON_GEOMETRY = 77300,
    GROUND_LABEL_SCALE = 77301,
    GROUND_LABEL_BLUR = 77302
};

enum GroundGroup : std::int32_t {
    GROUND_GROUP_TEXTURE = 52,
    GROUND_GROUP_MIRROR = 53,
    GROUND_GROUP_SHADOW = 54,
    GROUND_GROUP_GRID = 55,
    GROUND_GROUP_BORDER = 56
};

// Used both by the rows of AddPlaceRows and by the lookups for drags and commands; a key without a
// row would leave AddChange with no property to set.
constexpr QStringView GROUND_LOCATION = u"Ground.LocalLocation",
                      GROUND_DIAMETER = u"Ground.Diameter",
                      GROUND_AUTO_CENTER = u"Ground.Auto.Center",
                      GROUND_AUTO_HEIGHT = u"Ground.Auto.Height",
                      GROUND_AUTO_SIZE = u"Ground.Auto.Size";
constexpr int GROUND_STILL = LIT_PROP_ANIMATABLE;

using GroundTable = LitPropertyTable<CLitActorGround>;
using GroundSettings = CLitGroundPropertySet;
using GroundFlag = CLitProp<bool>;
using GroundReal = CLitPropNumerical<float>;

/// A row that shows a setting as it is.
template <class Property, class Get, class Set>
GroundTable::Rows AddGroundSetting(GroundTable& table, QStringView key, const LitPropertyLook& look,
                                   Get get, Set set) {
    return table.Add(
        MakePropertyPrototype<Property>(key, look),
        [get](CLitActorGround& ground) { return std::invoke(get, ground.GetSettings()); },
        [set](CLitActorGround& ground, const typename Property::ValueType& value) {
            std::invoke(set, ground.GetSettings(), value);
        });
}

/// A row that shows a setting times a factor, and keeps it within the property's limits.
template <class Property, class Get, class Set>
GroundTable::Rows AddScaledGroundSetting(GroundTable& table, const LitRef<Property>& prototype,
                                         float factor, Get get, Set set) {
    using Value = typename Property::ValueType;
    // Limits are applied when a value is set, not when it is read. The row of the grid's ratio,
    // with factor 100 and limits 1 and 300, shows 1.2 as 120; a value of 350 is cut to 300 and
    // stored as 3.
    return table.Add(
        prototype,
        [=](CLitActorGround& ground) {
            // For a byte the value is cut to the range from 0 to 255 before the conversion, which
            // drops the fraction: a setting of 0.5 gives 127.501 and is shown as 127. A setting of
            // 1.2 gives 255 and doesn't overflow.
            const float shown = float(std::invoke(get, ground.GetSettings())) * factor;
            // Without the allowance a byte could come back one less than it was set.
            return Value(std::is_integral_v<Value> ? std::clamp(shown + 0.001f, 0.0f, 255.0f)
                                                   : shown);
        },
        [=](CLitActorGround& ground, Value value) {
            // Comes before the limits, because NaN would pass through std::clamp unchanged. The
            // old setting is kept.
            if (!std::isfinite(float(value))) return;
            if (prototype->IsLimited())
                value = std::clamp(value, prototype->GetMinimum(), prototype->GetMaximum());
            std::invoke(set, ground.GetSettings(), value / factor);
        });
}

GroundTable::Condition IsGroundSettingOn(bool (GroundSettings::*get)() const) {
    return [get](CLitActorGround& ground) { return (ground.GetSettings().*get)(); };
}

bool CanGroundMirror(CLitActorGround& ground) {
    const CLitViewport* const viewport =
        ground.GetVornic() ? ground.GetVornic()->GetMainViewport() : nullptr;
    return viewport && viewport->GetRenderContext() &&
           viewport->GetRenderContext()->UsesFrameBuffers();
}

void AddGroundMirrorRows(GroundTable& table) {
    const std::size_t first = table.GetSize();
    AddGroundSetting<GroundFlag>(table, u"Viewport.Render.GroundReflect",
                                 {GROUND_LABEL_MIRROR, GROUND_GROUP_MIRROR, 41, GROUND_STILL},
                                 &GroundSettings::GetViewportRenderGroundReflect,
                                 &GroundSettings::SetViewportRenderGroundReflect);
    AddScaledGroundSetting(
        table,
        MakePropertyPrototype<CLitPropUChar>(u"Viewport.Rennder.GroundReflect.Opacity",
                                             {GROUND_LABEL_REFLECTION, GROUND_GROUP_MIRROR, 42}),
        255, &GroundSettings::GetViewportRenderGroundReflectOpacity,
        &GroundSettings::SetViewportRenderGroundReflectOpacity);
    AddGroundSetting<GroundFlag>(table, u"Viewport.Render.GroundReflect.Blur",
                                 {GROUND_LABEL_BLUR, GROUND_GROUP_MIRROR, 43, GROUND_STILL},
                                 &GroundSettings::GetViewportRenderGroundReflectBlur,
                                 &GroundSettings::SetViewportRenderGroundReflectBlur);
    // Positions in the table mark which rows a condition covers. Starting at first + 1 leaves out
    // the mirror switch, so it stays listed when it is off and can be turned on again; the opacity
    // and the blur depend on it and on the frame buffers. Without frame buffers the switch is
    // still there, but read-only.
    table.Since(first + 1)
        .When(&CanGroundMirror)
        .When(IsGroundSettingOn(&GroundSettings::GetViewportRenderGroundReflect));
    table.Since(first).Adjust([](CLitActorGround& ground, CLitProperty& property) {
        if (!CanGroundMirror(ground)) property.SetMarks(LIT_PROP_READ_ONLY);
    });
}

void AddGroundShadowRows(GroundTable& table) {
    AddGroundSetting<GroundFlag>(table, u"Viewport.Render.GroundShadows",
                                 {GROUND_LABEL_SHADOW, GROUND_GROUP_SHADOW, 51, GROUND_STILL},
                                 &GroundSettings::GetViewportRenderGroundShadows,
                                 &GroundSettings::SetViewportRenderGroundShadows);
    // The factor of 1 changes nothing; the row is of the scaled kind for its limits, so that 40 is
    // stored as 32 and 1 as 2.
    AddScaledGroundSetting(table,
                           MakePropertyPrototype<CLitPropUChar, LitPlainUnit::None>(
                               u"Viewport.Render.GroundShadowsNbPass",
                               {GROUND_LABEL_SOFTNESS, GROUND_GROUP_SHADOW, 52, GROUND_STILL}, 2,
                               32),
                           1, &GroundSettings::GetViewportRenderGroundShadowsNbPass,
                           &GroundSettings::SetViewportRenderGroundShadowsNbPass)
        .When(IsGroundSettingOn(&GroundSettings::GetViewportRenderGroundShadows));
}

void AddGroundGridRows(GroundTable& table) {
    const auto look = [](GroundLabel label, std::uint16_t order) {
        return LitPropertyLook{label, GROUND_GROUP_GRID, order, GROUND_STILL};
    };
    AddGroundSetting<GroundFlag>(table, u"Ground.Grid.Show", look(GROUND_LABEL_GRID, 61),
                                 &GroundSettings::GetGroundGridShow,
                                 &GroundSettings::SetGroundGridShow);
    const std::size_t details = table.GetSize();
    AddGroundSetting<CLitPropColor>(table, u"Ground.Grid.Color", look(GROUND_LABEL_COLOR, 62),
                                    &GroundSettings::GetGroundGridColor,
                                    &GroundSettings::SetGroundGridColor);
    // No limits are given here, so the setter has its own floor of 0.01, the same as DrawGrid
    // uses. NaN doesn't get this far.
    AddScaledGroundSetting(
        table, MakeLengthPrototype(u"Ground.Grid.Scale", look(GROUND_LABEL_GRID_STEP, 65)), 1,
        &GroundSettings::GetGroundGridScale, [](GroundSettings& settings, float step) {
            settings.SetGroundGridScale(std::max(step, 0.01f));
        });
    AddScaledGroundSetting(table,
                           MakePropertyPrototype<GroundReal, LitPlainUnit::Percent>(
                               u"Ground.Grid.SizeRatio", look(GROUND_LABEL_GRID_RATIO, 64), 1, 300),
                           100, &GroundSettings::GetGroundGridSizeRatio,
                           &GroundSettings::SetGroundGridSizeRatio);
    // Shown as a number from 0 to 255 but held as a float, so nothing is rounded: 51 is stored as
    // 0.2, which DrawGrid turns into an opacity of 20.4.
    AddScaledGroundSetting(table,
                           MakePropertyPrototype<GroundReal, LitPlainUnit::ByteShare>(
                               u"Ground.Grid.Alpha", look(GROUND_LABEL_OPACITY, 63), 0, 255),
                           255, &GroundSettings::GetGroundGridAlpha,
                           &GroundSettings::SetGroundGridAlpha);
    table.Since(details).When(IsGroundSettingOn(&GroundSettings::GetGroundGridShow));
}

void AddGroundBorderRows(GroundTable& table) {
    AddGroundSetting<GroundFlag>(
        table, u"Ground.Border.Show", {GROUND_LABEL_BORDER, GROUND_GROUP_BORDER, 71, GROUND_STILL},
        &GroundSettings::GetGroundBorderShow, &GroundSettings::SetGroundBorderShow);
    AddGroundSetting<CLitPropColor>(
        table, u"Ground.Border.Color", {GROUND_LABEL_COLOR, GROUND_GROUP_BORDER, 73, GROUND_STILL},
        &GroundSettings::GetGroundBorderColor, &GroundSettings::SetGroundBorderColor)
        .When(IsGroundSettingOn(&GroundSettings::GetGroundBorderShow));
}

CLitLocation MakeGroundLocation(const CLitFrame& frame) {
    CLitLocation location;
    location.SetFrame(frame, true);
    return location;
}

} // namespace

// The table

// While it is fitted, place and size are still the ones that somebody has given it.
void CLitActorGround::AddPlaceRows(LitPropertyTable<CLitActorGround>& table) {
    // With a given origin of (0, 0, 0) that is fitted to (3, 2, -1), the row still gives (0, 0,
    // 0), so that a reader of the property doesn't take a fitted place for a given one.
    table.Add(
        MakePropertyPrototype<CLitPropLocation>(GROUND_LOCATION, {.m_nOff = LIT_PROP_VISIBLE}),
        [](CLitActorGround& ground) {
            return MakeGroundLocation(ground.m_bFrameFitted ? ground.m_frmBeforeFit
                                                            : ground.m_frmGround);
        },
        [](CLitActorGround& ground, const CLitLocation& location) {
            // A given frame ends the fitted state; the next FitToBound then remembers this frame
            // as the one it replaces.
            ground.m_frmGround = location.GetFrame();
            ground.m_bFrameFitted = false;
        });
    const std::size_t switches = table.GetSize();
    AddGroundSetting<GroundFlag>(
        table, GROUND_AUTO_CENTER, {GROUND_LABEL_AUTO_CENTER, 0, 25, GROUND_STILL},
        &GroundSettings::GetGroundAutoCenter, &GroundSettings::SetGroundAutoCenter);
    AddGroundSetting<GroundFlag>(
        table, GROUND_AUTO_HEIGHT, {GROUND_LABEL_AUTO_HEIGHT, 0, 26, GROUND_STILL},
        &GroundSettings::GetGroundAutoHeight, &GroundSettings::SetGroundAutoHeight);
    AddGroundSetting<GroundFlag>(
        table, GROUND_AUTO_SIZE, {GROUND_LABEL_AUTO_SIZE, 0, 24, GROUND_STILL},
        &GroundSettings::GetGroundAutoSize, &GroundSettings::SetGroundAutoSize);
    // Has to come before the row of Ground.Auto.Fit is added: Since reaches to the end of the
    // table, and that row would then depend on its own value and vanish once it is off.
    table.Since(switches).When(&CLitActorGround::IsAutoFit);
    table.Add(MakePropertyPrototype<GroundFlag>(u"Ground.Auto.Fit",
                                                {GROUND_LABEL_AUTO_FIT, 0, 23, GROUND_STILL}),
              &CLitActorGround::IsAutoFit, &CLitActorGround::SetAutoFit);
    // Now the row of the main switch is included, while the button and the diameter, added later,
    // are not. So a change of one of the four switches settles the fitted values.
    table.Since(switches).Then(&CLitActorGround::KeepFittedValues);
    table.Add(
        MakePropertyPrototype<CLitPropAction>(
            u"Viewport.Render.GroundButton",
            {GROUND_LABEL_ON_GEOMETRY, 0, 27, GROUND_STILL | LIT_PROP_SAVE}),
        [](CLitActorGround&) { return false; },
        [](CLitActorGround& ground, bool pressed) {
            if (pressed) ground.SetHeightOnGeometry();
        });
    // While it is fitted, the diameter shown is the remembered one, without its sign. Setting -5
    // stores 5, and a value that isn't finite isn't stored. The flag falls so that the getter
    // shows the new diameter and the next fit remembers it.
    table
        .Add(
            MakeLengthPrototype(GROUND_DIAMETER, {GROUND_LABEL_DIAMETER, 0, 28}),
            [](CLitActorGround& ground) {
                return ground.m_bDiameterFitted ? std::abs(ground.m_fDiameterBeforeFit)
                                                : ground.GetPlace().m_fDiameter;
            },
            [](CLitActorGround& ground, float diameter) {
                if (std::isfinite(diameter))
                    ground.m_settings->SetGroundDiameter(std::abs(diameter));
                ground.m_bDiameterFitted = false;
            })
        .When([](CLitActorGround& ground) {
            return !ground.m_settings->GetGroundAutoFit() ||
                   !ground.m_settings->GetGroundAutoSize();
        });
}

void CLitActorGround::AddSurfaceRows(LitPropertyTable<CLitActorGround>& table) {
    AddGroundSetting<GroundFlag>(
        table, u"Viewport.Render.GroundGrid",
        {GROUND_LABEL_VISIBILITY, GROUND_GROUP_TEXTURE, 22, GROUND_STILL | LIT_PROP_VISIBLE},
        &GroundSettings::GetViewportRenderGroundGrid, &GroundSettings::SetViewportRenderGroundGrid);
    AddGroundSetting<CLitPropColor>(
        table, u"Ground.Color", {GROUND_LABEL_COLOR, GROUND_GROUP_TEXTURE, 31},
        &GroundSettings::GetGroundColor, &GroundSettings::SetGroundColor);
    // The switch and the colour lie before this mark, so they stay when the ground is switched off
    // and the rows after it go.
    const std::size_t details = table.GetSize();
    // Set through SetTexturePath and not in the settings directly, because the loaded texture has
    // to be dropped with its path.
    table.Add(
        MakePropertyPrototype<CLitPropPath>(u"Viewport.Rennder.GroundTexture",
                                            {GROUND_LABEL_TEXTURE, GROUND_GROUP_TEXTURE, 33}),
        [](CLitActorGround& ground) { return ground.m_settings->GetViewportRenderGroundTexture(); },
        &CLitActorGround::SetTexturePath);
    table.Add(MakePropertyPrototype<GroundReal>(
                  u"Texture.UV.Scale", {GROUND_LABEL_SCALE, GROUND_GROUP_TEXTURE, 34}, 0, 100),
              &CLitActorGround::m_fTextureSlider, [](CLitActorGround& ground, float slider) {
                  // Written so that NaN, for which the comparison is false, ends as 0 like a
                  // negative slider; 150 becomes 100. GetTextureScale relies on this range, as its
                  // result would fall below 0 past 100.
                  ground.m_fTextureSlider = slider > 0 ? std::min(slider, 100.0f) : 0;
              });
    // Stands in the border's group, with order 72 between its switch and its colour, but depends
    // on the ground's visibility like its neighbours here.
    AddScaledGroundSetting(
        table,
        MakePropertyPrototype<GroundReal, LitPlainUnit::Percent>(
            u"Ground.FallOff", {GROUND_LABEL_FALL_OFF, GROUND_GROUP_BORDER, 72}, 0, 100),
        100, &GroundSettings::GetGroundFallOff, &GroundSettings::SetGroundFallOff);
    AddScaledGroundSetting(
        table,
        MakePropertyPrototype<CLitPropUChar>(u"Viewport.Rennder.GroundAlpha",
                                             {GROUND_LABEL_OPACITY, GROUND_GROUP_TEXTURE, 32}),
        255, &GroundSettings::GetViewportRenderGroundAlpha,
        &GroundSettings::SetViewportRenderGroundAlpha);
    table.Since(details).When(IsGroundSettingOn(&GroundSettings::GetViewportRenderGroundGrid));
}

const LitPropertyTable<CLitActorGround>& CLitActorGround::GetProperties() {
    static const auto properties = [] {
        GroundTable table;
        table.AddMaker(u"Actor.Name",
                       [](CLitActorGround& ground) { return ground.MakeNameModifier(); });
        table.AddMaker(u"Actor.Location", &CLitActorGround::MakeLocationModifier);
        AddPlaceRows(table);
        AddSurfaceRows(table);
        AddGroundMirrorRows(table);
        AddGroundShadowRows(table);
        AddGroundGridRows(table);
        AddGroundBorderRows(table);
        return table;
    }();
    return properties;
}

void CLitActorGround::GetModifiers(CLitModifierList& list, bool all) {
    GetProperties().Append(*this, list, all);
}

LitRef<CLitIModifier> CLitActorGround::FindModifier(std::int32_t id, bool all) {
    return GetProperties().Find(*this, id, all);
}

// Automatic switches

bool CLitActorGround::IsAutoFit() const {
    // The stored switch may be on while this is false, namely with all three below it off;
    // FitToBound changes nothing in that case either.
    return m_settings->GetGroundAutoFit() &&
           (m_settings->GetGroundAutoCenter() || m_settings->GetGroundAutoHeight() ||
            m_settings->GetGroundAutoSize());
}

void CLitActorGround::SetAutoFit(bool on) {
    // Compared before the setting is written, as IsAutoFit reads it.
    const bool changes = on != IsAutoFit();
    m_settings->SetGroundAutoFit(on);
    // Undo and documents bring the values of the three themselves.
    if (!changes || !m_pVornic || !LitIsEditing(*m_pVornic)) return;
    // Without this, turning the main switch on with all three off would have no effect, since
    // IsAutoFit would stay false. Turning it off takes the three with it.
    for (const QStringView key : {GROUND_AUTO_CENTER, GROUND_AUTO_HEIGHT, GROUND_AUTO_SIZE}) {
        const auto value = LitMake<GroundFlag>(key);
        value->SetValue(on);
        ChangeProperty(value, false);
    }
}

// What is no longer fitted stays as it is. Undone, the fitting leaves what was there before.
void CLitActorGround::KeepFittedValues() {
    const CLitCommandManager* const history = m_pVornic ? m_pVornic->GetCommandManager() : nullptr;
    const bool isUndone = history && history->IsUndoing();
    const bool fits = m_settings->GetGroundAutoFit();
    // The order of the tests matters: the flag is cleared as soon as fitting no longer covers the
    // whole place, and isUndone, tested last, decides just about bringing back the old frame.
    // Centre and height share one flag, so losing either ends the fitted state; if the other is
    // still on, the next FitToBound remembers the frame anew.
    if ((!fits || !m_settings->GetGroundAutoCenter() || !m_settings->GetGroundAutoHeight()) &&
        std::exchange(m_bFrameFitted, false) && isUndone)
        m_frmGround = m_frmBeforeFit;
    // With 10 given and 14 fitted, switching the size off leaves 14, while undoing the step that
    // switched it on brings back 10.
    if ((!fits || !m_settings->GetGroundAutoSize()) && std::exchange(m_bDiameterFitted, false) &&
        isUndone)
        m_settings->SetGroundDiameter(m_fDiameterBeforeFit);
}

// Changes

template <class Property>
void CLitActorGround::AddChange(CLitPropertyMap& changes, QStringView key,
                                const typename Property::ValueType& value) {
    // Setting the value doesn't touch the ground; it just goes into the map. Property must be a
    // type that the row's property has, or the cast gives null. The reference is taken before the
    // modifier that Make returned is released.
    const LitRef<Property> property =
        dynamic_cast<Property*>(GetProperties().Make(*this, key)->GetProperty());
    assert(property);
    property->SetValue(value);
    changes.SetProperty(this, property);
}

void CLitActorGround::SetHeightOnGeometry() {
    if (!m_pVornic || !m_pVornic->GetCommandManager()) return;
    QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    CLitFrame frame = m_frmGround;
    // Works on a copy, so that the command carries the new place and the ground itself is still
    // unchanged. x and y are the present ones, fitted or not.
    frame.SetOrigin({frame.GetOrigin().x, frame.GetOrigin().y, GetLowestGeometryHeight()});
    QGuiApplication::restoreOverrideCursor();
    const auto command = LitMake<CLitKCmdChangePropertyMap>(m_pVornic);
    // The automatic height goes off in the same command, or the next fit would replace the new
    // height.
    AddChange<GroundFlag>(command->GetMap(), GROUND_AUTO_HEIGHT, false);
    AddChange<CLitPropLocation>(command->GetMap(), GROUND_LOCATION, MakeGroundLocation(frame));
    m_pVornic->GetCommandManager()->PushCommand(command);
}

// These five cover what OnMouseMove writes during a drag. A handle that changes another property
// needs its key here, so that the former value can be put back.
void CLitActorGround::AppendDragModifiers(CLitModifierList& list) {
    for (const QStringView key : {GROUND_LOCATION, GROUND_DIAMETER, GROUND_AUTO_CENTER,
                                  GROUND_AUTO_HEIGHT, GROUND_AUTO_SIZE})
        list.push_back(GetProperties().Make(*this, key));
}

void CLitActorGround::OnMouseUp(CLitViewport* viewport, const QPoint&, const QPoint& release,
                                CLitPropertyMap* changes) {
    // Taken out of the member, so no path through this method leaves a drag behind. An orbit ends
    // with the camera at the release point and adds no changes.
    const std::unique_ptr<LitGroundDrag> drag = std::move(m_drag);
    if (!drag || !viewport || !changes) return;
    if (drag->Orbits()) return drag->OrbitCamera(*viewport, release);
    const LitGroundPlace place = drag->GetPlace(*viewport, release);
    const LitGroundHandle handle = drag->GetHandle();
    // Resizing leaves the frame alone, so it returns without a location. The other handles add the
    // location, and the ring adds nothing else, since fitting doesn't replace the directions.
    if (handle == LIT_GROUND_HANDLE_SIZE) {
        AddChange<GroundFlag>(*changes, GROUND_AUTO_SIZE, false);
        return AddChange<GroundReal>(*changes, GROUND_DIAMETER, place.m_fDiameter);
    }
    if (handle == LIT_GROUND_HANDLE_HEIGHT)
        AddChange<GroundFlag>(*changes, GROUND_AUTO_HEIGHT, false);
    if (handle == LIT_GROUND_HANDLE_CENTER)
        AddChange<GroundFlag>(*changes, GROUND_AUTO_CENTER, false);
    AddChange<CLitPropLocation>(*changes, GROUND_LOCATION, MakeGroundLocation(place.m_frame));
}

// Documents

void CLitActorGround::LoadNeutral(const platform::XmlElement& element,
                                  const CLitPropertyContext& context) {
    // Comes first, since the getters would otherwise show values remembered from before the load.
    m_bFrameFitted = m_bDiameterFitted = false;
    CLitActor::LoadNeutral(element, context);
    // A document that has only the switch above the three means them all.
    static const std::int32_t s_nAutoFit = CLitPropIDServer::Instance().GetID(u"Ground.Auto.Fit");
    // Writes the settings directly, because SetAutoFit leaves the three alone outside of an edit.
    // If the neutral values lack this property, the three keep what was loaded.
    if (const auto* const fit = dynamic_cast<const GroundFlag*>(GetNeutralProperty(s_nAutoFit))) {
        m_settings->SetGroundAutoCenter(fit->GetValue());
        m_settings->SetGroundAutoHeight(fit->GetValue());
        m_settings->SetGroundAutoSize(fit->GetValue());
    }
}

void CLitActorGround::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    if (context && context->m_bModifiables) CLitActor::SaveXML(parent, context);
}

void CLitActorGround::CollectFileReferences(std::set<QString>& files) const {
    CLitActor::CollectFileReferences(files);
    const QString path = m_settings->GetViewportRenderGroundTexture();
    // The built-in picture and an empty path name no file, so neither is reported.
    if (!path.isEmpty() && path != GroundSettings::GROUND_TEXTURE) files.insert(path);
}

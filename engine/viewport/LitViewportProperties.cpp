/*
 * Turns the state of a viewport into a list of properties that a grid can show and change, and
 * carries changes back to whoever keeps the state. GetModifiers runs the Add methods one after
 * another; each reads current values from the renderer, navigator, scene or selection manager,
 * wraps them with Make and binds them to a setter through Listing. Setters write straight to the
 * owner, or go through a command where the ground or the coordinate system is concerned. Neutral
 * values come from the preferences, and SaveXML stores them before it writes neutral values and
 * tracks.
 */
#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitIEnvironment.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/renderer/LitIRenderPasses.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitSaveContext.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitGhostOpacity.h"
#include "engine/viewport/LitICoordinateSystem.h"
#include "engine/viewport/LitInspector.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/camera/LitUprightCamera.h"
#include "engine/views/navigation/LitNavigator.h"
#include "engine/views/navigation/LitPropVertical.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/services/LitAppInfo.h"
#include "platform/Texts.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>

namespace {

/// Texts of the string table.
enum Label : std::int32_t {
    // Stands for no text; the properties below that use it are hidden as well.
    LABEL_NONE = -1,
    LABEL_X_PLUS = 10579,
    LABEL_X_MINUS = 10580,
    LABEL_Y_PLUS = 10581,
    LABEL_Y_MINUS = 10582,
    LABEL_Z_PLUS = 10583,
    LABEL_Z_MINUS = 10584,
    LABEL_BACKGROUND = 11026,
    LABEL_FOOT = 11027,
    LABEL_BACKGROUND_OPACITY = 11028,
    LABEL_MOTION_BLUR = 11029,
    LABEL_DIFFUSE = 11030,
    LABEL_SPECULAR = 11031,
    LABEL_RENDER_MODE = 11044,
    LABEL_BACK_CULLING = 11055,
    LABEL_GROUND_SHADOW = 11056,
    LABEL_SOFT_SHADOW = 11068,
    LABEL_GROUND = 11129,
    LABEL_IMAGE = 11201,
    LABEL_IMAGE_FILL = 11202,
    LABEL_FILL_FIT = 11152,
    LABEL_FILL_STRETCH = 11153,
    LABEL_FILL_ENVIRONMENT = 11203,
    LABEL_VERTICAL = 11213,
    LABEL_LIGHTING = 11333,
    LABEL_CUSTOM = 11334,
    LABEL_STATIC_LIGHTING = 11340,
    LABEL_LOCK_ROTATION = 11355,
    LABEL_LOCK_PAN = 11356,
    LABEL_LOCK_ZOOM = 11357,
    LABEL_LOCK_SELECTION = 11358,
    LABEL_LOCK_HIGHLIGHTING = 11359,
    LABEL_LETTERBOX = 11466,
    LABEL_ASPECT = 11471,
    LABEL_FORMAT = 11472,
    LABEL_WORLD = 11474,
    LABEL_COORDINATE_SYSTEM = 11475,
    LABEL_MIRROR = 11517,
    LABEL_REFLECTION = 11549,
    LABEL_GROUND_TEXTURE = 11550,
    LABEL_GROUND_OPACITY = 11551,
    LABEL_SHADOWS = 11568,
    LABEL_DEPTH_OF_FIELD = 11654,
    LABEL_DEPTH_OF_FIELD_SIZE = 11655,
    LABEL_PASSES = 11656,
    LABEL_OCCLUSION = 11659,
    LABEL_PER_PIXEL = 11662,
    LABEL_GLOW = 11691,
    LABEL_GLOW_POWER = 11692,
    LABEL_OCCLUSION_POWER = 11693,
    LABEL_OCCLUSION_RADIUS = 11698,
    LABEL_CAMERA = 21036,
    LABEL_CURRENT_CS = 74105
};

/// Groups of the property grid.
enum Group : std::int32_t {
    // Order numbers start again in each group: the format group counts 0 to 2, the locks 0 to 4.
    GROUP_NONE = 0,
    GROUP_LOCKS = 43,
    GROUP_EFFECTS = 44,
    GROUP_FORMAT = 47,
    GROUP_DEPTH_OF_FIELD = 48,
    GROUP_GROUND = 52,
    GROUP_MIRROR = 53
};

// The largest 16-bit number, so a property without an order compares greater than one with an
// order, LAST included.
constexpr std::uint16_t NO_ORDER = 0xFFFF;
// Far above the orders given by hand, which end at 12, yet still below NO_ORDER.
constexpr std::uint16_t LAST = 10000;
/// Mark of what the driver can't do.
constexpr std::uint8_t DISABLED = 1;

/// Flags that a property lacks.
enum Lack : int {
    // The values are the library's own flag bits, so they can be combined with |, but with
    // reversed sense: a set bit takes the ability away. STILL | HIDDEN gives a property that is
    // neither animated nor visible, but still merges and is saved.
    COMPLETE = 0,
    STILL = LIT_PROP_ANIMATABLE,
    SINGLE = LIT_PROP_MERGEABLE,
    HIDDEN = LIT_PROP_VISIBLE,
    UNSAVED = LIT_PROP_SAVE
};

/// How the property grid shows a property.
struct Look {
    // Filled by position in braces, as in {LABEL_GLOW, GROUP_EFFECTS, 11, STILL, marks}, and
    // trailing members may be left out. A new member therefore belongs at the end; in the middle
    // it would shift the values of the lists below.
    std::int32_t m_nLabel = LABEL_NONE;
    std::int32_t m_nGroup = GROUP_NONE;
    std::uint16_t m_nOrder = NO_ORDER;
    int m_nLacks = COMPLETE;
    // Zero for a property without marks; effects and mirror put DISABLED here when the hardware
    // path they need is absent.
    std::uint8_t m_nMarks = 0;
};

// Makes a property that holds a snapshot of the current value. Later changes of the viewport don't
// reach it, so a new list has to be asked for to see them.
template <class Property>
LitRef<Property> Make(QStringView key, const typename Property::ValueType& value,
                      const Look& look) {
    const auto property = LitMake<Property>(key);
    property->SetValue(value);
    property->SetLabelId(look.m_nLabel);
    property->SetGroup(look.m_nGroup);
    property->SetOrder(look.m_nOrder);
    property->SetMarks(look.m_nMarks);
    // Saving is set either way, while the other three abilities are only taken away: a property
    // type that starts without one of them stays without it.
    property->SetSave(!(look.m_nLacks & UNSAVED));
    if (look.m_nLacks & STILL) property->SetAnimatable(false);
    if (look.m_nLacks & SINGLE) property->SetMergeable(false);
    if (look.m_nLacks & HIDDEN) property->SetVisible(false);
    return property;
}

using Float = CLitPropNumerical<float>;
using Count = CLitPropNumerical<std::uint32_t>;
using Flag = CLitProp<bool>;

// Hands back the property it was given, as In and Choose do, so that the calls nest around Make:
// In(Radian, Limit(Make(...), 0, 0.1f)). Make has already set the value when the range arrives.
template <class Property>
LitRef<Property> Limit(const LitRef<Property>& property, typename Property::ValueType minimum,
                       typename Property::ValueType maximum) {
    property->SetRange(minimum, maximum, true);
    return property;
}

// Tells in which unit the bare number is meant; the value itself isn't converted.
template <class Property>
LitRef<Property> In(LitPlainUnit unit, const LitRef<Property>& property) {
    property->SetPlainUnit(unit);
    return property;
}

// One choice of an enumeration: the number that the property holds and the text that stands for
// it.
struct Item {
    std::uint32_t m_nValue;
    std::int32_t m_nLabel;
};

// Adds the choices in the order written. A vertical axis property can be passed too: the converted
// reference points to the same object, so AddAxes may ignore the result.
LitRef<CLitPropEnum> Choose(const LitRef<CLitPropEnum>& property,
                            std::initializer_list<Item> items) {
    for (const Item& item : items)
        property->AddItemById(item.m_nValue, item.m_nLabel);
    return property;
}

// Clamps first, because converting a float outside the range of a byte is undefined, then adds a
// half so that the cut rounds to the nearest: 127.5 becomes 128, 300 becomes 255 and -3 becomes 0.
std::uint8_t ToByte(float value) { return std::uint8_t(std::clamp(value, 0.0f, 255.0f) + 0.5f); }

/// Diffuse light is kept in 128ths, specular light in 64ths.
constexpr float DIFFUSE_UNIT = 128, SPECULAR_UNIT = 64;

// Properties are compared by number, not by key text. Callers that run often keep the result in a
// static variable and look it up once.
std::int32_t GetId(QStringView key) { return CLitPropIDServer::Instance().GetID(key); }

// Setters of what others keep. Missing owners change nothing.

CLitSceneManager* GetSceneOf(CLitViewport& viewport) {
    // A viewport may be without a core. The result is then null, just as for a core without a
    // scene manager, so callers need one test for both.
    const CLitVornic* const core = viewport.GetVornic();
    return core ? core->GetSceneManager() : nullptr;
}

// Finds the part of the renderer that a member pointer belongs to. A type other than the two here
// ends up at the background and doesn't compile, so a new part needs a branch of its own.
template <class T>
T& GetPart(CLitRenderer& renderer) {
    if constexpr (std::is_same_v<T, CLitRenderer::Effects>)
        return renderer.m_effects;
    else
        return renderer.m_background;
}

// A ready-made setter for values that are plain members of the renderer's parts. The member
// pointer alone says everything: from &Effects::m_fGlowPower the lambda deduces both the part to
// write to and the type to convert to. Use it only where writing the member is all there is to do.
template <class Property, auto Member>
void Store(CLitViewport& viewport, Property* property) {
    const auto store = [&]<class Part, class Value>(Value Part::*member) {
        auto value = property->GetValue();
        // Files and scripts hold any number, which may be none at all.
        if constexpr (std::is_same_v<Property, Float>) {
            // Leaves the former value in place. This has to come before the clamp, which can't be
            // relied on for a value that compares neither below nor above a limit.
            if (std::isnan(value)) return;
            // Only a property that carries a range is clamped: an occlusion radius of 80 with the
            // range 1 to 50 is stored as 50, and without a range it stays 80.
            if (property->IsLimited())
                value = std::clamp(value, property->GetMinimum(), property->GetMaximum());
        }
        GetPart<Part>(viewport.GetRenderer()).*member = Value(value);
    };
    store(Member);
}

// Null when any link is missing: core, scene, environment or ground object, or when the ground
// can't be modified. The callers rely on this one test.
CLitModifiable* FindGround(CLitViewport& viewport) {
    CLitSceneManager* const scene = GetSceneOf(viewport);
    const CLitIEnvironment* const environment = scene ? scene->GetEnvironment() : nullptr;
    return environment ? dynamic_cast<CLitModifiable*>(environment->GetGroundObject()) : nullptr;
}

/// A hidden ground shows neither shadow nor mirror, but keeps its own for later: whoever hands back
/// what he has read doesn't switch them off.
LitRef<Flag> MakeGroundFlag(CLitViewport& viewport, QStringView key, const Look& look) {
    // Asks the ground for its own property of the same key instead of asking the scene what is
    // shown. Without a ground, or with a property of another type, the flag is false.
    const CLitModifiable* const ground = FindGround(viewport);
    const LitRef<CLitProperty> value = ground ? ground->GetPropertyById(GetId(key)) : nullptr;
    const auto* const flag = dynamic_cast<const Flag*>(value.get());
    return Make<Flag>(key, flag && flag->GetValue(), look);
}

// The ground has the same property, and keeps it: it changes there, in the same step.
template <class Property>
void SetGround(CLitViewport& viewport, Property* property) {
    CLitModifiable* const ground = FindGround(viewport);
    CLitVornic* const core = viewport.GetVornic();
    // The core needs no test of its own: a ground is found only by way of the core's scene, and
    // the test for the ground comes first.
    if (!ground || !core->GetCommandManager()) return;
    const auto command = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
    // The map gets a clone, so the command and the caller don't share one object. The clone keeps
    // its key, by which the ground finds its own property.
    command->GetMap().SetProperty(ground, LitClone(*property));
    core->GetCommandManager()->PushCommand(command);
}

// Whoever switches it gets an opacity that suits it. Files, views and animations bring their own.
void SetMotionBlur(CLitViewport& viewport, Flag* property) {
    static const std::int32_t opacity = GetId(u"Viewport.Bk.Alpha");
    CLitRenderer& renderer = viewport.GetRenderer();
    // Taken before the renderer switches, since the switch may put another opacity in its place.
    const std::uint8_t former = renderer.m_background.m_nAlpha;
    renderer.SetMotionBlur(property->GetValue());
    // The opacity goes back only if there is a core, nobody is editing and a neutral opacity is
    // known. In the other cases the one that came with the switch stays.
    const CLitVornic* const core = viewport.GetVornic();
    if (core && !LitIsEditing(*core) && viewport.HasNeutralProperty(opacity))
        renderer.m_background.m_nAlpha = former;
}

// Listing::Add takes its setter as a template argument, so the method that locks has to be one as
// well. One template thus serves rotation, pan and zoom, and without a navigator the call has no
// effect.
template <auto Set>
void LockNavigation(CLitViewport& viewport, Flag* property) {
    if (viewport.GetNavigator()) (viewport.GetNavigator()->*Set)(property->GetValue());
}

// The counterpart for selection and highlighting. The manager is looked up at the moment of the
// change, so it may have come or gone since the list was made.
template <auto Set>
void LockSelection(CLitViewport& viewport, Flag* property) {
    if (CLitKSelectionManager* const selections = viewport.GetSelectionManager())
        (selections->*Set)(property->GetValue());
}

} // namespace

// Lives only as long as one call of GetModifiers and holds references to the viewport and the
// caller's list. The Add methods share it, so they needn't pass on the list and the wish for
// everything separately.
struct CLitViewport::Listing {
    CLitViewport& m_viewport;
    CLitModifierList& m_list;
    // With true, the `listed` condition of a property no longer counts.
    bool m_bAll;

    /// `listed`: it means something at the moment.
    template <auto Setter, class Property>
    void Add(const LitRef<Property>& property, bool listed = true) {
        // The order of the calls is the order of the list. A property that isn't listed has been
        // made for nothing and simply goes away.
        if (m_bAll || listed) m_list.push_back(LitBind<Setter>(&m_viewport, property));
    }
};

namespace {

QString GetActiveCSIdent(CLitSceneManager* scene) {
    // Gives an empty text when no system is active. SetActiveCSByGuid takes an empty text as the
    // world, so the value can be written back as it was read.
    const auto* const system =
        scene ? dynamic_cast<CLitModifiable*>(scene->GetActiveCSObject()) : nullptr;
    return system ? system->GetIdent() : QString();
}

/// Those that can be seen, and the one in use.
LitActorList ListCoordinateSystems(const CLitSceneManager& scene) {
    LitActorList systems = scene.GetCoordinateSystems();
    auto* const active = dynamic_cast<CLitActor*>(scene.GetActiveCSObject());
    // Goes to the end, so that the numbers of the others don't shift. AddAxes numbers this list
    // and SetActiveCSByIndex looks numbers up in it, so both must get it from here.
    if (active && !std::ranges::count(systems, active)) systems.push_back(active);
    return systems;
}

} // namespace

// The properties in the order in which the grid has them. Without `all`, those that mean nothing at
// the moment are left out.
void CLitViewport::GetModifiers(CLitModifierList& list, bool all) {
    // A viewport without a navigator has nothing to show in a grid. Whoever asks for everything
    // still gets a list, which is why AddAxes and AddLocks test the navigator again.
    if (!all && !m_navigator) return;
    Listing properties{*this, list, all};
    AddCamera(properties);
    AddDepthOfField(properties);
    AddFormat(properties);
    AddBackground(properties);
    AddLights(properties);
    AddRendering(properties);
    AddGroundShadow(properties);
    AddEffects(properties);
    AddGround(properties);
    AddBackgroundImage(properties);
    AddAxes(properties);
    AddLighting(properties);
    AddLocks(properties);
    properties.Add<&CLitViewport::SetStyleProperty>(Make<CLitPropString>(
        u"Actor.Style", GetStyle(), {LABEL_NONE, GROUP_NONE, LAST, STILL | SINGLE | HIDDEN, 3}));
}

void CLitViewport::AddCamera(Listing& properties) {
    // Without a scene there are no cameras to choose from, and the property is missing even when
    // all are asked for.
    CLitSceneManager* const scene = GetSceneOf(*this);
    if (!scene) return;
    // A negative index means that no camera has been chosen yet. It is shown as 0, since -1 would
    // turn into 4294967295 as an unsigned number. Only the manager's first viewport may animate
    // the choice.
    const auto camera = Make<CLitPropEnum>(
        u"Viewport.CameraToSeeInterface", std::uint32_t(std::max(m_nCameraActor, 0)),
        {LABEL_CAMERA, GROUP_NONE, NO_ORDER,
         m_pManager->GetFirstViewport() == this ? COMPLETE : STILL});
    std::vector<CLitActor*> cameras;
    scene->GetCameraActors(cameras);
    // Actors that aren't a CLitCameraActor have no camera id and are passed over. The item's value
    // is that id, not the position in the list.
    for (CLitActor* const actor : cameras)
        if (const auto* const numbered = dynamic_cast<CLitCameraActor*>(actor))
            camera->AddItem(std::uint32_t(numbered->GetCameraId()), actor->GetDisplayName());
    // The choices come from the scene as it is now, not from a fixed set like those given to
    // Choose.
    camera->SetDynamicItems(true);
    properties.Add<&CLitViewport::SetCameraActorIndex>(camera);
}

void CLitViewport::AddDepthOfField(Listing& properties) {
    const CLitRenderer::Effects& effects = GetRenderer().m_effects;
    properties.Add<&Store<Flag, &CLitRenderer::Effects::m_bDepthOfField>>(
        Make<Flag>(u"Viewport.OnIdleDepthOfField", effects.m_bDepthOfField,
                   {LABEL_DEPTH_OF_FIELD, GROUP_DEPTH_OF_FIELD}));
    // The range is in radians: 0.1 is a little under 6 degrees.
    properties.Add<&Store<Float, &CLitRenderer::Effects::m_fDepthOfFieldSize>>(
        In(LitPlainUnit::Radian,
           Limit(Make<Float>(u"Viewport.OnIdleDepthOfField.Size", effects.m_fDepthOfFieldSize,
                             {LABEL_DEPTH_OF_FIELD_SIZE, GROUP_DEPTH_OF_FIELD}),
                 0, 0.1f)));
    // Each pass is a whole frame: a document doesn't get more of them than the grid offers.
    static constexpr std::int32_t FEWEST = 8, MOST = 64;
    // Not done with Store, which clamps only floats and only to the property's own range. Here the
    // limits hold for whatever arrives: 200 becomes 64 and 0 becomes 8. A number too large for a
    // signed integer turns negative in the conversion and becomes 8 too.
    properties.Add<[](CLitViewport& viewport, Count* property) {
        viewport.GetRenderer().m_effects.m_nDepthOfFieldPasses =
            std::clamp(std::int32_t(property->GetValue()), FEWEST, MOST);
    }>(Limit(Make<Count>(u"Viewport.OnIdleDepthOfField.Pass",
                         std::uint32_t(effects.m_nDepthOfFieldPasses),
                         {LABEL_PASSES, GROUP_DEPTH_OF_FIELD}),
             FEWEST, MOST));
}

void CLitViewport::AddFormat(Listing& properties) {
    // Not saved, because choosing a format does no more than set the ratio, and the ratio below is
    // saved.
    properties.Add<&CLitViewport::SetAspectFormat>(
        Choose(Make<CLitPropEnum>(u"Viewport.Publication.Format", std::uint32_t(GetAspectClass()),
                                  {LABEL_FORMAT, GROUP_FORMAT, 0, STILL | UNSAVED}),
               {{LIT_ASPECT_FREE, 11618},
                {LIT_ASPECT_OTHER, 11468},
                {LIT_ASPECT_16_9, 74103},
                {LIT_ASPECT_4_3, 74104}}));
    // For the free format SetAspectFormat writes a ratio of -1, so only a positive number is a
    // real ratio.
    const LitRef<Float> aspect = Make<Float>(u"Viewport.Publication.Aspect", m_fAspectRatio,
                                             {LABEL_ASPECT, GROUP_FORMAT, 1, STILL | SINGLE});
    // Editors show no value for a free format.
    aspect->SetChanged(m_fAspectRatio > 0);
    properties.Add<&CLitViewport::SetAspect>(aspect);
    // Without a fixed format the letterbox colour isn't listed.
    properties.Add<[](CLitViewport& viewport, CLitPropColor* property) {
        viewport.SetLetterboxColor(property->GetValue());
    }>(Make<CLitPropColor>(u"Viewport.Publication.Nc.Color", m_letterboxColor,
                           {LABEL_LETTERBOX, GROUP_FORMAT, 2, SINGLE}),
       GetAspectClass() != LIT_ASPECT_FREE);
}

void CLitViewport::AddBackground(Listing& properties) {
    const CLitRenderer::Background& background = GetRenderer().m_background;
    // An image lets the background opacity matter even without motion blur, hence the test here.
    const bool hasImage = !GetRenderer().GetBackgroundImagePath().isEmpty();
    properties.Add<&Store<CLitPropColor, &CLitRenderer::Background::m_color>>(Make<CLitPropColor>(
        u"Viewport.Bk.Color", background.m_color, {LABEL_BACKGROUND, GROUP_NONE, 2}));
    properties.Add<&Store<CLitPropColor, &CLitRenderer::Background::m_footColor>>(
        Make<CLitPropColor>(u"Viewport.BkFoot.Color", background.m_footColor,
                            {LABEL_FOOT, GROUP_NONE, 3}));
    // The two gradient switches stay out of the grid and can't be animated, but they are saved
    // with the rest of the background.
    properties.Add<&Store<Flag, &CLitRenderer::Background::m_bGradient>>(
        Make<Flag>(u"Viewport.BkGradient", background.m_bGradient,
                   {LABEL_NONE, GROUP_NONE, NO_ORDER, STILL | SINGLE | HIDDEN}));
    properties.Add<&Store<Flag, &CLitRenderer::Background::m_bDynamicGradient>>(
        Make<Flag>(u"Viewport.BkDynamicGradient", background.m_bDynamicGradient,
                   {LABEL_NONE, GROUP_NONE, NO_ORDER, STILL | SINGLE | HIDDEN}));
    // Stands before motion blur in the list. Values applied in list order thus set the opacity
    // first and the blur second, which is the case SetMotionBlur looks after when it restores the
    // former opacity.
    properties.Add<&Store<CLitPropUChar, &CLitRenderer::Background::m_nAlpha>>(
        Make<CLitPropUChar>(u"Viewport.Bk.Alpha", background.m_nAlpha,
                            {LABEL_BACKGROUND_OPACITY, GROUP_NONE, 5}),
        background.m_bMotionBlur || hasImage);
    properties.Add<&SetMotionBlur>(Make<Flag>(u"Viewport.MotionBlur", background.m_bMotionBlur,
                                              {LABEL_MOTION_BLUR, GROUP_NONE, 6}));
}

void CLitViewport::AddLights(Listing& properties) {
    const CLitRenderer& renderer = GetRenderer();
    // Mode 0 is the custom lighting. Both scales belong to the other modes and are listed only for
    // them.
    const bool preset = GetRenderer().GetLightingMode() != 0;
    // The grid shows a byte, the renderer keeps a factor: 128 stands for 1.0 and 192 for 1.5. The
    // most a byte can say is 255 / 128, just under 2, so a greater factor is shown as 255.
    properties.Add<[](CLitViewport& viewport, CLitPropUChar* property) {
        viewport.GetRenderer().SetDiffuseScale(property->GetValue() / DIFFUSE_UNIT);
    }>(Make<CLitPropUChar>(u"Viewport.Lights.Diffuse",
                           ToByte(renderer.GetDiffuseScale() * DIFFUSE_UNIT),
                           {LABEL_DIFFUSE, GROUP_EFFECTS, 2}),
       preset);
    // With 64 steps to the unit the byte reaches nearly 4, at the price of steps twice as coarse
    // as for diffuse light.
    properties.Add<[](CLitViewport& viewport, CLitPropUChar* property) {
        viewport.GetRenderer().SetSpecularScale(property->GetValue() / SPECULAR_UNIT);
    }>(Make<CLitPropUChar>(u"Viewport.Lights.Specular",
                           ToByte(renderer.GetSpecularScale() * SPECULAR_UNIT),
                           {LABEL_SPECULAR, GROUP_EFFECTS, 3}),
       preset);
}

void CLitViewport::AddRendering(Listing& properties) {
    const CLitRenderer& renderer = GetRenderer();
    const std::int32_t mode = renderer.GetRenderMode();
    // Four of the modes share the text 74101, so only the number tells them apart.
    // LIT_RENDER_CUSTOM, for which AddEffects tests, isn't offered as a choice. Without a manager
    // a change is ignored.
    properties.Add<[](CLitViewport& viewport, CLitPropEnum* property) {
        if (viewport.GetManager())
            viewport.GetRenderer().ApplyRenderMode(std::int32_t(property->GetValue()));
    }>(Choose(Make<CLitPropEnum>(u"Viewport.Render.Mode", std::uint32_t(mode),
                                 {LABEL_RENDER_MODE, GROUP_NONE, NO_ORDER, STILL | HIDDEN}),
              {{LIT_RENDER_SMOOTH, 21010},
               {LIT_RENDER_SMOOTH_OUTLINE, 74100},
               {LIT_RENDER_TECHNICAL, 74101},
               {LIT_RENDER_FLAT_TECHNICAL, 74102},
               {LIT_RENDER_SILHOUETTE, 74107},
               {LIT_RENDER_WIREFRAME, 74106},
               {LIT_RENDER_ILLUSTRATION, 74101},
               {LIT_RENDER_COLOR_ILLUSTRATION, 74101},
               {LIT_RENDER_PLAIN_ILLUSTRATION, 74101}}));
    // Depends on the product and not on the state of the viewport, so elsewhere it is missing even
    // from the full list.
    if (CLitAppInfo::Instance().IsAuthoringProduct())
        properties.Add<&CLitViewport::SetShowSharedEdges>(Make<CLitPropEnum>(
            u"Viewport.Render.ShowSharedEdges", std::uint32_t(renderer.GetSharedEdgesLevel()),
            {LABEL_NONE, GROUP_NONE, NO_ORDER, STILL | HIDDEN}));
    // The renderer counts the other way round: culling on means not two-sided, hence the negation
    // of the value read. The ghost opacity is updated after the switch, so that it is worked out
    // with the new state.
    properties.Add<[](CLitViewport& viewport, Flag* property) {
        viewport.GetRenderer().SetBackCulling(property->GetValue());
        if (viewport.GetManager()) LitUpdateGhostOpacity(*viewport.GetManager());
    }>(Make<Flag>(u"Viewport.Render.BackCulling", !renderer.IsTwoSided(),
                  {LABEL_BACK_CULLING, GROUP_NONE, 4, STILL}));
}

void CLitViewport::AddGroundShadow(Listing& properties) {
    CLitSceneManager* const scene = GetSceneOf(*this);
    // What the scene shows right now. It only decides whether the number of passes is listed; the
    // switch itself takes its value from the ground.
    const bool shadowsOn = scene && scene->AreGroundShadowsOn();
    // Not saved with the viewport, since the ground keeps the value and SetGround writes it there.
    properties.Add<&SetGround<Flag>>(
        MakeGroundFlag(*this, u"Viewport.Render.GroundShadows",
                       {LABEL_GROUND_SHADOW, GROUP_EFFECTS, NO_ORDER, STILL | HIDDEN | UNSAVED}));
    properties.Add<&SetGround<CLitPropUChar>>(
        In(LitPlainUnit::None,
           Limit(Make<CLitPropUChar>(u"Viewport.Render.GroundShadowsNbPass",
                                     std::uint8_t(scene ? scene->GetGroundShadowPasses() : 0),
                                     {LABEL_SOFT_SHADOW, GROUP_EFFECTS, 4, STILL | UNSAVED}),
                 2, 32)),
        shadowsOn);
}

void CLitViewport::AddEffects(Listing& properties) {
    const CLitRenderer::Effects& effects = GetRenderer().m_effects;
    // Without a render context, or with one that doesn't use frame buffers, the effects carry the
    // mark. They keep their values and stay in the list, so a document isn't changed by the
    // machine it is opened on.
    const std::uint8_t marks =
        m_renderContext && m_renderContext->UsesFrameBuffers() ? 0 : DISABLED;
    // In the custom render mode, lighting per pixel, shadows and occlusion are left out, while
    // glow stays.
    const bool custom = GetRenderer().GetRenderMode() == LIT_RENDER_CUSTOM;
    properties.Add<&Store<Flag, &CLitRenderer::Effects::m_bPerPixelLighting>>(
        Make<Flag>(u"Viewport.Render.PPL", effects.m_bPerPixelLighting,
                   {LABEL_PER_PIXEL, GROUP_EFFECTS, 6, STILL, marks}),
        !custom);
    // Needs lighting per pixel as well, and asks the renderer whether it wants it instead of
    // reading the switch above.
    properties.Add<&Store<Flag, &CLitRenderer::Effects::m_bShadowMap>>(
        Make<Flag>(u"Viewport.Render.ShadowMap", effects.m_bShadowMap,
                   {LABEL_SHADOWS, GROUP_EFFECTS, 7, STILL, marks}),
        !custom && GetRenderer().WantsPerPixelLighting());
    properties.Add<&Store<Flag, &CLitRenderer::Effects::m_bAmbientOcclusion>>(
        Make<Flag>(u"Viewport.Render.SSAO", effects.m_bAmbientOcclusion,
                   {LABEL_OCCLUSION, GROUP_EFFECTS, 8, STILL, marks}),
        !custom);
    // Listed only while occlusion is on. Unlike the switch, which is STILL, power and radius can
    // be animated.
    properties.Add<&Store<Float, &CLitRenderer::Effects::m_fAmbientOcclusionPower>>(
        Limit(Make<Float>(u"Viewport.Render.SSAO.Power", effects.m_fAmbientOcclusionPower,
                          {LABEL_OCCLUSION_POWER, GROUP_EFFECTS, 9, COMPLETE, marks}),
              1, 10),
        !custom && effects.m_bAmbientOcclusion);
    properties.Add<&Store<Float, &CLitRenderer::Effects::m_fAmbientOcclusionRadius>>(
        In(LitPlainUnit::Pixel,
           Limit(Make<Float>(u"Viewport.Render.SSAO.Radius", effects.m_fAmbientOcclusionRadius,
                             {LABEL_OCCLUSION_RADIUS, GROUP_EFFECTS, 10, COMPLETE, marks}),
                 1, 50)),
        !custom && effects.m_bAmbientOcclusion);
    // The only effect here that doesn't ask for the render mode; its power below depends on the
    // switch alone.
    properties.Add<&Store<Flag, &CLitRenderer::Effects::m_bGlow>>(Make<Flag>(
        u"Viewport.Render.HLGlow", effects.m_bGlow, {LABEL_GLOW, GROUP_EFFECTS, 11, STILL, marks}));
    properties.Add<&Store<Float, &CLitRenderer::Effects::m_fGlowPower>>(
        Limit(Make<Float>(u"Viewport.Render.HLGlow.Power", effects.m_fGlowPower,
                          {LABEL_GLOW_POWER, GROUP_EFFECTS, 12, COMPLETE, marks}),
              1, 10),
        effects.m_bGlow);
}

void CLitViewport::AddGround(Listing& properties) {
    CLitSceneManager* const scene = GetSceneOf(*this);
    // The mirror asks whether the renderer can draw to a texture, a different question from the
    // one about frame buffers in AddEffects. The two marks can therefore differ.
    const std::uint8_t mirrorMarks = GetRenderer().CanRenderToTexture() ? 0 : DISABLED;
    const bool groundOn = scene && scene->IsGroundGridOn();
    const bool mirrorOn = scene && scene->IsGroundReflectOn();
    // The ground keeps all of these values. The viewport only passes them on, so it neither saves
    // nor animates them, nor shows them in its grid.
    constexpr int GROUND = STILL | HIDDEN | UNSAVED;
    // Takes what the scene shows, so a hidden ground reads as off. Mirror and shadow go through
    // MakeGroundFlag instead and keep their value under a hidden ground.
    properties.Add<&SetGround<Flag>>(Make<Flag>(u"Viewport.Render.GroundGrid", groundOn,
                                                {LABEL_GROUND, GROUP_GROUND, 2, GROUND}));
    properties.Add<&SetGround<Flag>>(
        MakeGroundFlag(*this, u"Viewport.Render.GroundReflect",
                       {LABEL_MIRROR, GROUP_MIRROR, 0, GROUND, mirrorMarks}));
    // The scene keeps a factor, the property a byte: 0.5 gives 127.5 and is rounded to 128. The
    // key has to match the ground's own letter by letter, since SetGround passes the property on
    // under it; the same goes for texture and opacity below.
    properties.Add<&SetGround<CLitPropUChar>>(
        Make<CLitPropUChar>(u"Viewport.Rennder.GroundReflect.Opacity",
                            ToByte(scene ? scene->GetGroundReflectOpacity() * 255 : 0),
                            {LABEL_REFLECTION, GROUP_MIRROR, 1, GROUND, mirrorMarks}),
        mirrorOn && mirrorMarks == 0);
    properties.Add<&SetGround<CLitPropPath>>(
        Make<CLitPropPath>(u"Viewport.Rennder.GroundTexture",
                           scene ? scene->GetGroundTexture() : QString(),
                           {LABEL_GROUND_TEXTURE, GROUP_GROUND, 4, GROUND}),
        groundOn);
    properties.Add<&SetGround<CLitPropUChar>>(
        Make<CLitPropUChar>(u"Viewport.Rennder.GroundAlpha",
                            ToByte(scene ? scene->GetGroundAlpha() * 255 : 0),
                            {LABEL_GROUND_OPACITY, GROUP_GROUND, 3, GROUND}),
        groundOn);
}

void CLitViewport::AddBackgroundImage(Listing& properties) {
    const CLitRenderer& renderer = GetRenderer();
    const CLitRenderer::Background& background = GetRenderer().m_background;
    const bool hasImage = !GetRenderer().GetBackgroundImagePath().isEmpty();
    // Setting the path loads the picture at once, so the setter calls the renderer instead of
    // storing a member.
    properties.Add<[](CLitViewport& viewport, CLitPropPath* property) {
        viewport.GetRenderer().LoadBackgroundImage(property->GetValue());
    }>(Make<CLitPropPath>(u"Viewport.Bk.Image.Path", renderer.GetBackgroundImagePath(),
                          {LABEL_IMAGE, GROUP_NONE, 0}));
    // The numbers go unchanged into the renderer's fill mode and into documents, so a new choice
    // must not renumber the old ones.
    properties.Add<&Store<CLitPropEnum, &CLitRenderer::Background::m_nImageFillMode>>(
        Choose(Make<CLitPropEnum>(u"Viewport.Bk.Image.FillMode",
                                  std::uint32_t(background.m_nImageFillMode),
                                  {LABEL_IMAGE_FILL, GROUP_NONE, 1}),
               {{0, LABEL_FILL_FIT}, {1, LABEL_FILL_STRETCH}, {2, LABEL_FILL_ENVIRONMENT}}),
        hasImage);
}

void CLitViewport::AddAxes(Listing& properties) {
    CLitSceneManager* const scene = GetSceneOf(*this);
    if (m_navigator) {
        const auto vertical = Make<CLitPropVertical>(u"Navigator.Camera.Vertical",
                                                     std::uint32_t(m_navigator->GetVerticalMode()),
                                                     {LABEL_VERTICAL, GROUP_NONE, 8, STILL});
        // The property carries the navigator's own axes along with the number. SetVerticalAxis
        // takes them from it, so a custom vertical can be given back in full.
        vertical->SetAxes(m_navigator->GetOwnAxes());
        Choose(vertical, {{0, LABEL_X_PLUS},
                          {1, LABEL_Y_PLUS},
                          {2, LABEL_Z_PLUS},
                          {3, LABEL_X_MINUS},
                          {4, LABEL_Y_MINUS},
                          {5, LABEL_Z_MINUS}});
        // This choice and the next exist only while there is something behind them: an active
        // coordinate system here, axes of its own below.
        if (scene && scene->GetActiveCS())
            vertical->AddItemById(CLitPropVertical::OF_SYSTEM, LABEL_CURRENT_CS);
        if (vertical->GetAxes())
            vertical->AddItemById(CLitPropVertical::OWN, LABEL_CUSTOM, -1, false);
        vertical->SetDynamicItems(true);
        // Others may choose with a plain number.
        properties.Add<&CLitViewport::SetVerticalAxis>(LitRef<CLitPropEnum>(vertical));
    }
    // Starts with 0, the world, and keeps it if no system in the list turns out to be the active
    // one.
    const auto systems =
        Make<CLitPropEnum>(u"Quotation.Coordonnee.ListCS", 0,
                           {LABEL_COORDINATE_SYSTEM, GROUP_NONE, 7, STILL | UNSAVED});
    // Takes number 0, so the systems count from 1. With two systems of which the second is active,
    // the items are 0, 1 and 2, and the value is 2.
    systems->AddItemById(0, LABEL_WORLD);
    if (scene) {
        std::uint32_t index = 0;
        for (CLitActor* const actor : ListCoordinateSystems(*scene)) {
            systems->AddItem(++index, actor->GetDisplayName());
            // The active one is given as another base type; the cast brings both pointers to the
            // same type before they are compared.
            if (static_cast<CLitObject*>(actor) == scene->GetActiveCSObject())
                systems->SetValue(index);
        }
    }
    systems->SetDynamicItems(true);
    properties.Add<&CLitViewport::SetActiveCSByIndex>(systems);
    // This is the one that is saved. The number above depends on which systems the scene has at
    // the moment and is marked UNSAVED, while the ident names a system whatever its place in the
    // list.
    properties.Add<&CLitViewport::SetActiveCSByGuid>(
        Make<CLitPropString>(u"Quotation.Coordonnee.NetGUID", GetActiveCSIdent(scene),
                             {LABEL_COORDINATE_SYSTEM, GROUP_NONE, NO_ORDER, STILL | HIDDEN}));
}

void CLitViewport::AddLighting(Listing& properties) {
    const CLitRenderer& renderer = GetRenderer();
    const bool preset = GetRenderer().GetLightingMode() != 0;
    // The numbers are the renderer's modes and not a plain count: 7 isn't among the choices, so
    // the position of an item mustn't be taken for its value.
    properties.Add<[](CLitViewport& viewport, CLitPropEnum* property) {
        viewport.GetRenderer().SetLightingMode(std::int32_t(property->GetValue()));
    }>(Choose(Make<CLitPropEnum>(u"Viewport.Render.Lighting.Mode",
                                 std::uint32_t(renderer.GetLightingMode()),
                                 {LABEL_LIGHTING, GROUP_EFFECTS, 0, STILL}),
              {{0, LABEL_CUSTOM},
               {1, 11335},
               {2, 11336},
               {3, 11337},
               {4, 11338},
               {5, 11339},
               {6, 11421},
               {8, 11606}}));
    properties.Add<[](CLitViewport& viewport, Flag* property) {
        // The renderer is called only for a real change, so applying a whole list with the same
        // value doesn't set the lighting again.
        if (property->GetValue() != viewport.GetRenderer().IsStaticLighting())
            viewport.GetRenderer().SetStaticLighting(property->GetValue());
    }>(Make<Flag>(u"Viewport.Render.Lighting.Static", renderer.IsStaticLighting(),
                  {LABEL_STATIC_LIGHTING, GROUP_EFFECTS, 1, STILL}),
       preset);
}

void CLitViewport::AddLocks(Listing& properties) {
    // May be null although a manager is there. The locks then read as open, and LockSelection
    // ignores a change.
    const CLitKSelectionManager* const selections = GetSelectionManager();
    if (m_navigator) {
        properties.Add<&LockNavigation<&CLitNavigator::SetRotationLock>>(
            Make<Flag>(u"Viewport.Lock.Rotation", m_navigator->IsRotationLocked(),
                       {LABEL_LOCK_ROTATION, GROUP_LOCKS, 0, HIDDEN}));
        properties.Add<&LockNavigation<&CLitNavigator::SetPanLock>>(
            Make<Flag>(u"Viewport.Lock.Pan", m_navigator->IsPanLocked(),
                       {LABEL_LOCK_PAN, GROUP_LOCKS, 1, HIDDEN}));
        properties.Add<&LockNavigation<&CLitNavigator::SetZoomLock>>(
            Make<Flag>(u"Viewport.Lock.Zoom", m_navigator->IsZoomLocked(),
                       {LABEL_LOCK_ZOOM, GROUP_LOCKS, 2, HIDDEN}));
    }
    if (m_pManager) {
        properties.Add<&LockSelection<&CLitKSelectionManager::SetLockSelection>>(
            Make<Flag>(u"Viewport.Lock.Selection", selections && selections->IsSelectionLocked(),
                       {LABEL_LOCK_SELECTION, GROUP_LOCKS, 3, HIDDEN}));
        properties.Add<&LockSelection<&CLitKSelectionManager::SetLockHighlight>>(
            Make<Flag>(u"Viewport.Lock.Highlighting", selections && selections->IsHighlightLocked(),
                       {LABEL_LOCK_HIGHLIGHTING, GROUP_LOCKS, 4, HIDDEN}));
    }
}

// Setters

void CLitViewport::SetCameraActorIndex(CLitPropEnum* number) {
    const CLitVornic* const core = GetVornic();
    // Choosing the same camera again does nothing, so the view that the user has moved to in the
    // meantime isn't reset.
    if (!number || !core || std::int32_t(number->GetValue()) == m_nCameraActor) return;
    // GetCameraActor is asked once before the index changes and once after. The viewport must
    // leave the former actor first, or it would go on hearing from a camera that it no longer
    // shows.
    if (CLitCameraActor* const former = GetCameraActor()) former->RemoveObserver(this);
    // True when no camera was chosen before. Going from -1 to 2 only records the choice and starts
    // observing; going from 2 to 3 also moves the view, provided the camera is observed and the
    // navigator is shown.
    const bool first = std::exchange(m_nCameraActor, std::int32_t(number->GetValue())) < 0;
    CLitCameraActor* const actor = GetCameraActor();
    if (!actor || !m_navigator) return;
    actor->AddObserver(this);
    // Whoever chooses another camera wants to look through it.
    if (first || !m_bCameraObserved || !m_navigator->IsShown()) return;
    // Has to come before the property set is made, so that the set describes where the camera is
    // now.
    actor->UpdateLocation();
    const LitRef<CLitPropertySet> values = actor->CreatePropertySet();
    CLitModifierList modifiers;
    m_navigator->GetModifiers(modifiers, true);
    // Carries the camera's values over to the navigator by property number. What the camera has no
    // value for stays as the navigator has it.
    for (const LitRef<CLitIModifier>& modifier : modifiers)
        if (CLitProperty* const value = values->FindProperty(modifier->GetPropertyID()))
            modifier->Apply(value);
}

void CLitViewport::SetAspectFormat(CLitPropEnum* format) {
    if (!format || std::int32_t(format->GetValue()) == GetAspectClass()) return;
    // Starts with the present ratio. LIT_ASPECT_OTHER has no case below, so it leaves the ratio
    // alone and the method returns without a change.
    float ratio = m_fAspectRatio;
    switch (format->GetValue()) {
    case LIT_ASPECT_FREE:
        // No ratio at all; AddFormat marks such a value as unchanged.
        ratio = -1;
        break;
    case LIT_ASPECT_16_9:
        // The f makes this a division of floats, about 1.778; with whole numbers it would be 1.
        ratio = 16.0f / 9;
        break;
    case LIT_ASPECT_4_3:
        ratio = 4.0f / 3;
        break;
    }
    if (ratio == m_fAspectRatio) return;
    // The change is made through the ratio's property, so it takes the same way as a ratio that is
    // typed in and ends in SetAspect. The command is applied directly and isn't pushed to the
    // command manager.
    const auto aspect = LitMake<Float>(u"Viewport.Publication.Aspect");
    aspect->SetValue(ratio);
    const CLitVornic* const core = GetVornic();
    const auto command =
        LitMake<CLitCmdChangePropertyMap>(core ? core->GetPropertyManager() : nullptr);
    command->GetMap().SetProperty(this, aspect);
    command->Apply();
}

void CLitViewport::SetAspect(CLitPropNumerical<float>* ratio) {
    if (ratio && !(ratio->GetValue() == m_fAspectRatio)) SetAspectRatio(ratio->GetValue());
}

void CLitViewport::SetVerticalAxis(CLitPropEnum* axis) {
    if (!axis || !m_navigator) return;
    // Null for a plain enumeration, which has only the number; the navigator then gets no axes
    // with it.
    const auto* const vertical = dynamic_cast<const CLitPropVertical*>(axis);
    // Mode and axes are both remembered, because a custom vertical can get other axes while its
    // mode stays the same. Comparing the mode alone would miss that change.
    const std::int32_t former = m_navigator->GetVerticalMode();
    const std::optional<CLitFrame> formerAxes = m_navigator->GetOwnAxes();
    // The change is made inside LitTurnUpright, which receives it as a function and so has the
    // viewport at hand both before and after it.
    LitTurnUpright(*this, [&] {
        m_navigator->SetVerticalMode(std::int32_t(axis->GetValue()),
                                     vertical ? vertical->GetAxes() : std::nullopt);
    });
    if (m_navigator->GetVerticalMode() == former && m_navigator->GetOwnAxes() == formerAxes) return;
    m_navigator->AnnounceChange();
    // From here on only the ground shadow is concerned. It isn't invalidated during playback, nor
    // without a manager or a camera.
    if (!m_pManager || IsPlaying() || !GetCamera()) return;
    if (LitIGroundShadow* const shadow = m_renderer->GetGroundShadow())
        shadow->InvalidateGroundShadow();
}

void CLitViewport::SetActiveCSByIndex(CLitPropEnum* index) {
    CLitVornic* const core = GetVornic();
    CLitSceneManager* const scene = core ? core->GetSceneManager() : nullptr;
    if (!index || !scene || !core->GetCommandManager()) return;
    // Has to be the same list that AddAxes numbered, which is why both call ListCoordinateSystems.
    const LitActorList systems = ListCoordinateSystems(*scene);
    const std::size_t number = index->GetValue();
    const auto guid = LitMake<CLitPropString>(u"Quotation.Coordonnee.NetGUID");
    // Translates the number into an ident: with two systems, 2 gives the second, while 0 and 3
    // both give an empty text, the world. Testing for more than 0 first keeps number - 1 from
    // wrapping around.
    guid->SetValue(number > 0 && number <= systems.size() ? systems[number - 1]->GetIdent()
                                                          : QString());
    const auto command = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
    // The command holds the ident property, not the number, and SetActiveCSByGuid does the
    // switching. What is kept in the history thus doesn't depend on a place in the list.
    command->GetMap().SetProperty(this, guid);
    core->GetCommandManager()->PushCommand(command);
}

void CLitViewport::SetActiveCSByGuid(CLitPropString* guid) {
    CLitVornic* const core = GetVornic();
    CLitSceneManager* const scene = core ? core->GetSceneManager() : nullptr;
    if (!guid || !scene || !core->GetObjGlobalServer()) return;
    const CLitObjGlobalServer& server = *core->GetObjGlobalServer();
    // An ident that isn't found, or that belongs to something other than a coordinate system, also
    // gives null and so leads back to the world.
    auto* const system =
        guid->GetValue().isEmpty()
            ? nullptr
            : dynamic_cast<CLitICoordinateSystem*>(server.FindModifiable(guid->GetValue()));
    // Wrapped like the change in SetVerticalAxis, since the vertical axis may be that of the
    // active system and so change along with it.
    LitTurnUpright(*this, [&] {
        if (system)
            system->Activate();
        else
            scene->SetActiveCS(nullptr);
    });
}

void CLitViewport::SetShowSharedEdges(CLitPropEnum* level) {
    if (!level) return;
    m_renderer->SetSharedEdgesLevel(std::int32_t(level->GetValue()));
    // This setter asks for the new picture itself.
    Redraw();
}

void CLitViewport::SetStyleProperty(CLitPropString* style) {
    if (style) SetStyle(style->GetValue());
}

// Neutral values

namespace {

/// Where the document defaults say how a viewport looks at rest.
LitRef<CLitProperty> MakeDefault(const CLitProperty& property,
                                 const std::optional<CLitColor>& pageColor) {
    static const std::int32_t color = GetId(u"Viewport.Bk.Color");
    static const std::int32_t footColor = GetId(u"Viewport.BkFoot.Color");
    static const std::int32_t image = GetId(u"Viewport.Bk.Image.Path");
    static const std::int32_t fillMode = GetId(u"Viewport.Bk.Image.FillMode");
    static const std::int32_t renderMode = GetId(u"Viewport.Render.Mode");
    // Asked anew on each call, unlike the numbers above, which stay the same while the program
    // runs.
    const bool overridden = CLitViewportManager::IsRenderModeOverridden();

    const CLitVornicPreferences& defaults = CLitVornicPreferences::GetInstance();
    const std::int32_t id = property.GetID();
    // The first argument holds nothing and only names the type of property to make, as a lambda
    // can't easily be called with template arguments. The result gets the number of the property
    // asked about, so a modifier can take it.
    const auto make = [&]<class Property>(std::type_identity<Property>, const auto& value) {
        const auto made = LitMake<Property>(id);
        made->SetValue(value);
        return LitRef<CLitProperty>(made);
    };
    // A page's own colour goes before the one in the preferences.
    if (id == color)
        return make(std::type_identity<CLitPropColor>{},
                    pageColor.value_or(defaults.GetViewportBkColor()));
    if (id == footColor)
        return make(std::type_identity<CLitPropColor>{}, defaults.GetViewportBkFootColor());
    if (id == image)
        return make(std::type_identity<CLitPropPath>{}, defaults.GetShownBkImagePath());
    if (id == fillMode)
        return make(std::type_identity<CLitPropEnum>{}, defaults.GetViewportBkImageFillMode());
    // Without an override the render mode isn't answered here and falls through to null.
    if (id == renderMode && overridden)
        return make(std::type_identity<CLitPropEnum>{}, defaults.GetRenderMode());
    // Null means that the preferences have no say, and the caller then uses the general way.
    return nullptr;
}

} // namespace

void CLitViewport::ApplyNeutralValue(CLitIModifier* modifier) {
    if (!modifier || !modifier->GetProperty()) return;
    // The track gives the vertical axis; each change of it turns the camera.
    static const std::int32_t vertical = GetId(u"Navigator.Camera.Vertical");
    if (modifier->GetProperty()->GetID() == vertical && GetTrack(vertical)) return;
    // A value from the host goes before the preferences. With one, MakeDefault isn't asked, and
    // the base class takes care of the property, as it does for those that the preferences don't
    // cover.
    const LitRef<CLitProperty> value = GetHostValue(modifier->GetPropertyID())
                                           ? nullptr
                                           : MakeDefault(*modifier->GetProperty(), m_pageColor);
    if (value)
        modifier->Apply(value.get());
    else
        CLitModifiable::ApplyNeutralValue(modifier);
}

// Documents keep the vertical axis and the background, as new documents have it, at rest; what is
// shown stays as it is.
void CLitViewport::StoreNeutralLook() {
    // Needs a navigator, which SaveXML tests before the call.
    const CLitVornicPreferences& defaults = CLitVornicPreferences::GetInstance();
    // Sets only the neutral value and never applies the property, which is what leaves the picture
    // on the screen alone.
    const auto store = [&]<class Property>(std::type_identity<Property>, QStringView key,
                                           const auto& value) {
        const auto property = LitMake<Property>(key);
        property->SetValue(value);
        SetNeutralValue(property.get());
    };
    // A view that is shown may have another axis than the document.
    const std::int32_t vertical = GetId(u"Navigator.Camera.Vertical");
    // An axis that is already stored is kept. The background colours and the image below are
    // written again at each save unless they have a track.
    if (!GetTrack(vertical) && !GetNeutralProperty(vertical))
        store(std::type_identity<CLitPropEnum>{}, u"Navigator.Camera.Vertical",
              std::uint32_t(m_navigator->GetVerticalMode()));
    if (!GetTrack(GetId(u"Viewport.Bk.Color")))
        store(std::type_identity<CLitPropColor>{}, u"Viewport.Bk.Color",
              defaults.GetViewportBkColor());
    if (!GetTrack(GetId(u"Viewport.BkFoot.Color")))
        store(std::type_identity<CLitPropColor>{}, u"Viewport.BkFoot.Color",
              defaults.GetViewportBkFootColor());
    // A track for the path also keeps the fill mode from being stored, as the two belong together.
    if (GetTrack(GetId(u"Viewport.Bk.Image.Path"))) return;
    store(std::type_identity<CLitPropPath>{}, u"Viewport.Bk.Image.Path",
          defaults.GetShownBkImagePath());
    store(std::type_identity<CLitPropEnum>{}, u"Viewport.Bk.Image.FillMode",
          defaults.GetViewportBkImageFillMode());
}

void CLitViewport::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    // Has to run before SaveNeutral below, which would otherwise write the document without these
    // values.
    if (m_navigator) StoreNeutralLook();
    const platform::XmlElement element = XmlAppendElement(parent, GetClassName());
    XmlSetAttribute(element, "Ident", GetName());
    // Counted within the document: the program may have shown others before.
    const auto isBefore = [this](const auto& other) {
        return other->m_nSerialNumber < m_nSerialNumber;
    };
    // The number of viewports with a smaller serial number: among 4, 7 and 9 the one with 7 gets
    // 1. Without a manager it is 0.
    XmlSetAttribute(element, "IdentView",
                    m_pManager ? int(std::ranges::count_if(m_pManager->GetViewports(), isBefore))
                               : 0);
    if (m_navigator)
        XmlSetAttribute(element, "WorldVertical",
                        QString::number(m_navigator->GetWorldVerticalMode()));
    SaveNeutral(element, context);
    SaveTracks(element, context);
    if (m_navigator) m_navigator->SaveXML(element, context);
    // Where the views have a file of their own, it goes with the animation.
    if (m_pManager && context && (context->m_bViews || context->m_bTracks))
        m_pManager->SaveAnimationView(*this, element, context);
    GetDigger();
    // Saved only when the digger is an inspector, inside the viewport's own element.
    if (CLitInspector* const digger = GetDiggerAsInspector()) digger->SaveXML(element, context);
}

/*
 * Offers the actor's state as editable properties and takes edited values back. Each modifier is
 * made from a static prototype that all actors share: a copy gets the actor's present value and is
 * bound to the setter that will receive it. The setters ignore a null property, and several
 * compare first, so that an equal value changes nothing. Colour and opacity go further than
 * storage: they are written into a copy of the present material, which is handed to
 * UpdateRenderStates. The viewport's render mode decides whether a colour is shown as it is or as
 * an illustration shows it.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/scene/actor/LitActorExtras.h"
#include "engine/scene/actor/LitGivenLook.h"
#include "engine/scene/actor/LitIllustration.h"
#include "engine/scene/tree/LitPropertyPrototype.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropString.h"

#include <cmath>

namespace {

/// Texts of the string table.
enum Label : std::int32_t {
    LABEL_OPACITY = 10710,
    LABEL_COLOR = 10711,
    LABEL_LOCATION = 11021,
    LABEL_AREA = 11166,
    LABEL_VOLUME = 11167,
    LABEL_CHORDAL_ERROR = 11299,
    LABEL_BBOX_VOLUME = 11481,
    LABEL_TOOL_TIP = 70400,
    LABEL_TYPE = 70401,
    LABEL_ISSUED_FROM = 70402,
    LABEL_PRIORITY = 70403,
    LABEL_VISIBLE_LINES = 70404,
    LABEL_HIDDEN_LINES = 70405,
    // "Undefined" and the types after it.
    LABEL_FIRST_GEOMETRY_TYPE = 70410
};

/// Groups of the property grid.
enum Group : std::int32_t { GROUP_NONE = 0, GROUP_GEOMETRY = 15, GROUP_CUSTOM_RENDERING = 26 };

// The largest 16-bit value, for properties that take no numbered place among the others.
constexpr std::uint16_t NO_ORDER = 0xFFFF;
constexpr int STILL = LIT_PROP_ANIMATABLE;
constexpr int SINGLE = LIT_PROP_ANIMATABLE | LIT_PROP_MERGEABLE;

/// Render modes of a viewport.
enum RenderMode : std::int32_t {
    // IsIllustrated takes the whole range from 8 to 10, so 9 counts as an illustration although it
    // has no name here.
    SHADED_ILLUSTRATION = 8,
    ILLUSTRATION_WITHOUT_SILHOUETTE = 10,
    CUSTOM_RENDERING = 11
};

constexpr std::uint32_t LINE_STYLE_COUNT = 7;
// What the user sees as priority -2 is the item 0.
constexpr std::int32_t PRIORITY_OFFSET = 2;

// Answers -1 without a document or a viewport manager. The callers read that differently:
// IsCustomRenderingOn accepts it, while IsIllustrated refuses it because it lies below its range.
std::int32_t GetRenderMode(const CLitVornic* core) {
    const CLitViewportManager* const viewports = core ? core->GetViewportManager() : nullptr;
    return viewports ? viewports->GetModeOfParts() : -1;
}

// The unit type is set once, on the prototype, so the methods that copy it for an actor only
// supply the quantity.
LitRef<CLitPropNumerical<float>> MakeQuantity(QStringView key, std::int32_t label,
                                              std::uint16_t order, CLitUnit::Type unit) {
    const auto property = MakePropertyPrototype<CLitPropNumerical<float>>(
        key, {label, GROUP_GEOMETRY, order, SINGLE});
    property->SetUnitType(unit);
    return property;
}

/// Of a part whose geometry tells nothing it is negative; editors then show no value.
LitRef<CLitPropNumerical<float>> CopyWithQuantity(const LitRef<CLitPropNumerical<float>>& prototype,
                                                  float quantity) {
    const LitRef<CLitPropNumerical<float>> property = CopyWithValue(prototype, quantity);
    // A quantity of -1 leaves the copy marked as unchanged; 0 is a real measurement and counts as
    // changed.
    property->SetChanged(quantity >= 0);
    return property;
}

LitRef<CLitPropEnum> MakeLineStyles(QStringView key, std::int32_t label, std::uint16_t order) {
    const auto property =
        MakePropertyPrototype<CLitPropEnum>(key, {label, GROUP_CUSTOM_RENDERING, order, STILL});
    // The items are 0 to 6. They have no text, only their number as value and as last argument, so
    // the number stored in the actor is the item itself.
    for (std::uint32_t style = 0; style < LINE_STYLE_COUNT; ++style)
        property->AddItem(style, {}, std::int32_t(style));
    return property;
}

} // namespace

// These are fixed English words, not texts of the string table. A state without a name gives a
// null string.
QString VisibilityStateName(std::int32_t state) {
    switch (state) {
    case LIT_LIVING:
        return QStringLiteral("Living");
    case LIT_INVISIBLE:
        return QStringLiteral("Invisible");
    case LIT_GHOSTLY:
        return QStringLiteral("Ghostly");
    default:
        return {};
    }
}

// Without a document or viewport manager the mode is -1, which counts as on, so the answer is no
// only when another mode is known.
bool CLitActor::IsCustomRenderingOn() const {
    const std::int32_t mode = GetRenderMode(m_pVornic);
    return mode == -1 || mode == CUSTOM_RENDERING;
}

// While updates are disabled, only a search with the all flag reaches the base class; other
// searches find nothing.
LitRef<CLitIModifier> CLitActor::FindModifier(std::int32_t id, bool all) {
    return IsUpdateEnabled() || all ? CLitModifiable::FindModifier(id, all) : nullptr;
}

// The group's version runs only during playback, for an actor that has no children and is no
// cutting plane. In other cases the call goes straight to CLitModifiable and passes the group's
// version by. Without a document there is no keyframer, which counts as not playing.
void CLitActor::ApplyTimeChange(float from, float to) {
    const CLitKKeyframer* const keyframer = m_pVornic ? m_pVornic->GetKeyframer() : nullptr;
    const bool playing = keyframer && keyframer->IsRunning();
    // Playing, what isn't seen rests.
    if (playing && !HasChildren() && !IsCuttingPlane())
        CLitKAssyGroup::ApplyTimeChange(from, to);
    else
        CLitModifiable::ApplyTimeChange(from, to);
}

bool CLitActor::IsIllustrated() const {
    const std::int32_t mode = GetRenderMode(m_pVornic);
    return TakesIllustration(*this) && mode >= SHADED_ILLUSTRATION &&
           mode <= ILLUSTRATION_WITHOUT_SILHOUETTE;
}

// Keeps the colour aside for the other render modes, and answers what an illustration shows of it.
CLitColor CLitActor::Illustrate(const CLitColor& color) {
    // The colour needs a material of the actor's own to be kept in. If there is none, one is made
    // from the values that GetMaterial(shown) answers, so the other properties of the look stay as
    // they were.
    if (!GetMaterial()) {
        CLitMaterial shown;
        SetMaterial(LitMake<CLitMaterial>(GetMaterial(shown)));
    }
    CLitColor& kept = GetMaterial()->m_diffuse;
    kept = color;
    // The effective opacity is kept, whatever alpha the given colour carries.
    kept.m_nAlpha = GetEffectiveAlpha();
    // The alpha of this answer doesn't matter, because SetColor overwrites it with that of the
    // present material.
    return LitIsPale(*this) ? LitGetPaleColor(color) : CLitColor(255, 255, 255);
}

void CLitActor::SetColor(CLitPropColor* property) {
    if (!property) return;
    CLitColor color = property->GetValue();
    // The chosen colour is stored before Illustrate may exchange it for white or a pale one. In
    // the other order the actor's own colour would be lost to the illustration.
    SetOwnColor(color, false);
    if (IsIllustrated()) color = Illustrate(color);
    CLitMaterial material;
    GetMaterial(material);
    // Choosing a colour leaves the opacity alone: the alpha of the property is dropped for the one
    // that the material has now.
    color.m_nAlpha = material.m_diffuse.m_nAlpha;
    material.m_diffuse = color;
    UpdateRenderStates(material);
    SetDirty(LIT_NODE_APPEARANCE);
}

void CLitActor::SetAlpha(CLitPropUChar* property) {
    if (!property) return;
    // Storing comes before the test for ghosts, so a ghost keeps the new value although its render
    // states aren't touched.
    LitStoreAlpha(*this, property->GetValue());
    // An opacity taken from the parent goes through GetShownAlpha, with its reduction for glass;
    // an opacity of the actor's own is shown just as it was given.
    const std::uint8_t alpha = m_bAlphaFromParent ? GetShownAlpha() : property->GetValue();
    // Shown when it becomes an ordinary object again.
    if (GetVisibilityMode() == LIT_GHOSTLY) return;
    CLitMaterial material;
    GetMaterial(material);
    material.m_diffuse.m_nAlpha = alpha;
    UpdateRenderStates(material);
}

// Of glass a quarter is seen, of glassy plastic half.
std::uint8_t CLitActor::GetShownAlpha() const {
    const std::int32_t effect = GetEnvEffect();
    const int seen = effect == LIT_ENV_GLASS ? 64 : effect == LIT_ENV_GLASS_PLASTIC ? 128 : 255;
    // The product is an int, so it doesn't overflow a byte before the division. Opaque glass gives
    // 255 * 64 / 255 = 64, half opaque glassy plastic 128 * 128 / 255 = 64, rounded down. Without
    // these effects the factor is 255 and the opacity comes out unchanged.
    return std::uint8_t(GetEffectiveAlpha() * seen / 255);
}

// Measurements of the part hear of its size as they hear of its moves.

void CLitActor::SetArea(CLitPropNumerical<float>* property) {
    // An equal value ends here, so observers aren't told of a change that didn't happen.
    if (!property || property->GetValue() == GetArea()) return;
    StoreArea(property->GetValue());
    if (!GetObservers().empty()) SetDirty(LIT_NODE_LOCATION);
}

// Works like SetArea, with the same test before storing.
void CLitActor::SetVolume(CLitPropNumerical<float>* property) {
    if (!property || property->GetValue() == GetVolume()) return;
    StoreVolume(property->GetValue());
    if (!GetObservers().empty()) SetDirty(LIT_NODE_LOCATION);
}

void CLitActor::SetChordalError(CLitPropNumerical<float>* property) {
    if (property) m_fChordalError = property->GetValue();
}

const QString& CLitActor::GetIssuedFrom() const {
    // The reference that is returned needs a string that outlives the call, so actors without
    // extras share this empty one.
    static const QString none;
    return m_extras ? m_extras->m_issuedFrom : none;
}

void CLitActor::SetIssuedFrom(CLitPropString* property) {
    // Comparing with the getter means that an empty string, set on an actor without extras, asks
    // for no extras at all.
    if (property && property->GetValue() != GetIssuedFrom())
        NeedExtras().m_issuedFrom = property->GetValue();
}

// As with GetIssuedFrom, a shared default frame stands in where the actor has no extras.
const CLitFrame& CLitActor::GetInertiaAxes() const {
    static const CLitFrame none;
    return m_extras ? m_extras->m_inertiaAxes : none;
}

void CLitActor::SetInertiaAxes(CLitProp<CLitFrame>* property) {
    // Setting the default frame on an actor without extras leaves it without them.
    if (property && !(property->GetValue() == GetInertiaAxes()))
        NeedExtras().m_inertiaAxes = property->GetValue();
}

void CLitActor::SetPriorityProperty(CLitPropEnum* property) {
    if (!property) return;
    // The renderer has no pass for other priorities; -1 is the item of an actor without one.
    const auto item = std::int32_t(property->GetValue());
    // Items 0 to 4 become the priorities -2 to 2. Item 7 is clamped to 4 and gives 2; item -1
    // gives -3, the value that MakePriorityModifier turns into item -1 again.
    const std::int32_t priority = std::clamp(item, -1, 2 * PRIORITY_OFFSET) - PRIORITY_OFFSET;
    if (priority != m_nPriority) SetPriority(priority);
}

void CLitActor::SetVisibleLinesStipple(CLitPropEnum* property) {
    // The items of MakeLineStyles end at 6, so they fit into the byte.
    if (property) m_nVisibleLinesStipple = std::uint8_t(property->GetValue());
}

void CLitActor::SetHiddenLinesStipple(CLitPropEnum* property) {
    if (property) m_nHiddenLinesStipple = std::uint8_t(property->GetValue());
}

LitRef<CLitIModifier> CLitActor::MakeToolTipModifier() {
    // Made at the first call and then shared by all actors. What differs between actors, such as
    // the two settings below, has to be set on the copy.
    static const auto s_prototype =
        MakePropertyPrototype<CLitPropString>(u"Actor.ToolTip", {LABEL_TOOL_TIP, GROUP_NONE, 2});
    const auto property = CopyWithValue(s_prototype, GetLabelText());
    // Special actors get a tool tip of a single line without links.
    property->SetMultiLine(!IsSpecialActor());
    property->SetLinkedText(!IsSpecialActor());
    return LitBind<&CLitActor::SetToolTip>(this, property);
}

/// Hidden parts and ghosts keep their colour and opacity.
template <class Property>
static LitRef<Property> RestUnlessShown(const CLitActor& actor, LitRef<Property> property) {
    // The mark goes on the copy for this actor, so others made from the same prototype stay
    // editable.
    if (actor.GetVisibilityMode() != LIT_LIVING) property->SetMarks(LIT_PROP_READ_ONLY);
    return property;
}

LitRef<CLitIModifier> CLitActor::MakeColorModifier() {
    static const auto s_prototype =
        MakePropertyPrototype<CLitPropColor>(u"Actor.Color", {LABEL_COLOR, GROUP_NONE, 3});
    // The actor's own colour is offered, not what is drawn, which may be the white of an
    // illustration.
    return LitBind<&CLitAssyGroup::SetColor>(
        this, RestUnlessShown(*this, CopyWithValue(s_prototype, GetOwnColor())));
}

LitRef<CLitIModifier> CLitActor::MakeAlphaModifier() {
    static const auto s_prototype =
        MakePropertyPrototype<CLitPropUChar>(u"Actor.Alpha", {LABEL_OPACITY, GROUP_NONE, 4});
    // Offering GetShownAlpha instead would let the reduction for glass creep into the stored
    // value: 255 is shown as 64, and 64, once stored, would be shown as 16.
    return LitBind<&CLitAssyGroup::SetAlpha>(
        this, RestUnlessShown(*this, CopyWithValue(s_prototype, GetAlpha())));
}

LitRef<CLitIModifier> CLitActor::MakeAreaModifier() {
    static const auto s_prototype =
        MakeQuantity(u"Actor.Prop.Area", LABEL_AREA, 11, CLitUnit::LIT_UNIT_AREA);
    return LitBind<&CLitActor::SetArea>(this, CopyWithQuantity(s_prototype, GetArea()));
}

LitRef<CLitIModifier> CLitActor::MakeVolumeModifier() {
    static const auto s_prototype =
        MakeQuantity(u"Actor.Prop.Volume", LABEL_VOLUME, 12, CLitUnit::LIT_UNIT_VOLUME);
    return LitBind<&CLitActor::SetVolume>(this, CopyWithQuantity(s_prototype, GetVolume()));
}

// "24 cm3 = 2 x 3 x 4 cm"
QString CLitActor::GetBboxVolumeText(const CLitBBox& own) const {
    // The size is measured in the actor's own coordinates, so turning the actor doesn't inflate
    // the box. Only the stretch of the world frame is applied: 20 x 30 x 40 with an X axis of
    // length 2 becomes 40 x 30 x 40, with a volume of 48000.
    const sglVec3f size = own.GetSize();
    const CLitFrame& frame = GetWorldFrame();
    // Equal parts read the same however they are turned.
    const auto getStretch = [](const sglVec3f& axis) {
        constexpr double ROUNDING = 1e-5;
        const double length = axis.length();
        // Rotations leave small rounding errors in the length of an axis. A length of 1.000004
        // counts as 1, while 1.00002 is taken as a real stretch.
        return std::abs(length - 1) < ROUNDING ? 1 : length;
    };
    const double x = size.x * getStretch(frame.GetXAxis());
    const double y = size.y * getStretch(frame.GetYAxis());
    const double z = size.z * getStretch(frame.GetZAxis());

    // Without a document or unit manager, both units fall back to millimetres.
    const CLitUnitManager* const units = m_pVornic ? m_pVornic->GetUnitManager() : nullptr;
    const auto plain = [](CLitUnit::Type type) {
        return CLitUnit(type, CLitUnit::LIT_UNIT_MILLIMETER, 2, '.', CLitUnit::LIT_UNIT_SHORT_NAME,
                        CLitUnit::LIT_UNIT_MILLIMETER);
    };
    const CLitUnit length = units ? units->GetLengthUnit() : plain(CLitUnit::LIT_UNIT_LENGTH);
    const CLitUnit volume = units ? units->GetComputedUnit(CLitUnit::LIT_UNIT_VOLUME)
                                  : plain(CLitUnit::LIT_UNIT_VOLUME);
    // The flag is true for the volume and the last length only, which are the places where the
    // text has its unit. Passing the four texts in one call replaces the markers in one go, so
    // nothing in a formatted value can be taken for a marker.
    return QStringLiteral("%1 = %2 x %3 x %4")
        .arg(volume.FormatValue(x * y * z, true), length.FormatValue(x, false),
             length.FormatValue(y, false), length.FormatValue(z, true));
}

LitRef<CLitIModifier> CLitActor::MakeBboxVolumeModifier() {
    static const LitRef<CLitPropString> s_prototype = [] {
        const auto property = MakePropertyPrototype<CLitPropString>(
            u"Actor.Prop.BboxVolume", {LABEL_BBOX_VOLUME, GROUP_GEOMETRY, 13, SINGLE});
        // The text is derived from the bound, so it is neither saved nor open to editing.
        property->SetSave(false);
        property->SetMarks(LIT_PROP_READ_ONLY);
        return property;
    }();
    return LitBind<&CLitActor::SetBboxVolume>(
        this, CopyWithValue(s_prototype, GetBboxVolumeText(GetBound())));
}

void CLitActor::OfferBboxVolume(CLitProperty& text) {
    CLitBBox own = GetBound();
    // Merging into a local copy leaves the actor's bound as it is. The identity matrix asks for
    // the shape in the actor's own coordinates, which GetBboxVolumeText expects.
    own.Merge(GetShapeBound(sglIdentity<float>));
    // The cast is to a reference, so a property that is no string property throws std::bad_cast.
    dynamic_cast<CLitPropString&>(text).SetValue(GetBboxVolumeText(own));
}

LitRef<CLitIModifier> CLitActor::MakeGeometryTypeModifier() {
    static const LitRef<CLitPropEnum> s_prototype = [] {
        const auto property = MakePropertyPrototype<CLitPropEnum>(
            u"Actor.GeometryType", {LABEL_TYPE, GROUP_GEOMETRY, 14, STILL});
        // The label is found by adding the type to the first one, so the string table has to
        // follow the order of the enumeration: type 0 reads text 70410, type 1 text 70411.
        // LIT_GEOMETRY_CONSTRUCTION must stay the last type, or later ones get no item.
        for (std::int32_t type = 0; type <= LIT_GEOMETRY_CONSTRUCTION; ++type)
            property->AddItemById(std::uint32_t(type), LABEL_FIRST_GEOMETRY_TYPE + type, type);
        return property;
    }();
    return LitBind<&CLitActor::SetGeometryType>(
        this, CopyWithValue(s_prototype, std::uint32_t(m_nGeometryType)));
}

LitRef<CLitIModifier> CLitActor::MakeChordalErrorModifier() {
    static const auto s_prototype = MakePropertyPrototype<CLitPropNumerical<float>>(
        u"Actor.ChordalError",
        {LABEL_CHORDAL_ERROR, GROUP_GEOMETRY, NO_ORDER, SINGLE | LIT_PROP_VISIBLE});
    return LitBind<&CLitActor::SetChordalError>(this, CopyWithValue(s_prototype, m_fChordalError));
}

LitRef<CLitIModifier> CLitActor::MakeIssuedFromModifier() {
    static const auto s_prototype = MakePropertyPrototype<CLitPropString>(
        u"Actor.IssuedFrom", {LABEL_ISSUED_FROM, GROUP_NONE, NO_ORDER, SINGLE | LIT_PROP_VISIBLE});
    return LitBind<&CLitActor::SetIssuedFrom>(this, CopyWithValue(s_prototype, GetIssuedFrom()));
}

LitRef<CLitIModifier> CLitActor::MakeInertiaAxesModifier() {
    // Unlike the other properties with NO_ORDER, this one isn't given LIT_PROP_ANIMATABLE.
    static const auto s_prototype = MakePropertyPrototype<CLitPropFrame>(
        u"Actor.InertiaAxes",
        {LABEL_LOCATION, GROUP_NONE, NO_ORDER, LIT_PROP_MERGEABLE | LIT_PROP_VISIBLE});
    return LitBind<&CLitActor::SetInertiaAxes>(this, CopyWithValue(s_prototype, GetInertiaAxes()));
}

LitRef<CLitIModifier> CLitActor::MakePriorityModifier() {
    static const LitRef<CLitPropEnum> s_prototype = [] {
        const auto property = MakePropertyPrototype<CLitPropEnum>(
            u"Actor.Priority", {LABEL_PRIORITY, GROUP_CUSTOM_RENDERING, 0});
        // Five items, 0 to 4, that read -2 to 2.
        for (std::int32_t item = 0; item <= 2 * PRIORITY_OFFSET; ++item)
            property->AddItem(std::uint32_t(item), QString::number(item - PRIORITY_OFFSET));
        return property;
    }();
    // A priority of -3 becomes -1, as an unsigned number 4294967295, which matches none of the
    // items. SetPriorityProperty casts it back and arrives at -3 again.
    return LitBind<&CLitActor::SetPriorityProperty>(
        this, ForCustomRendering(
                  CopyWithValue(s_prototype, std::uint32_t(m_nPriority + PRIORITY_OFFSET))));
}

LitRef<CLitIModifier> CLitActor::MakeVectoVisibleLinesStippleModifier() {
    static const auto s_prototype =
        MakeLineStyles(u"Actor.VectoVisibleLinesStipple", LABEL_VISIBLE_LINES, 3);
    return LitBind<&CLitActor::SetVisibleLinesStipple>(
        this,
        ForCustomRendering(CopyWithValue(s_prototype, std::uint32_t(m_nVisibleLinesStipple))));
}

LitRef<CLitIModifier> CLitActor::MakeVectoHiddenLinesStippleModifier() {
    static const auto s_prototype =
        MakeLineStyles(u"Actor.VectoHiddenLinesStipple", LABEL_HIDDEN_LINES, 4);
    return LitBind<&CLitActor::SetHiddenLinesStipple>(
        this, ForCustomRendering(CopyWithValue(s_prototype, std::uint32_t(m_nHiddenLinesStipple))));
}

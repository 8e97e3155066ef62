/*
 * Takes back what setting properties alters besides the properties set: values that follow others,
 * shared pictures, surfaces, links, path centers, touched objects and values at rest. It is built
 * from the former and the new values before the change is applied. OnApplied comes after each
 * application and Undo before the next, since each leaves what the other needs: the first
 * OnApplied finds the values at rest that the change added, and Undo keeps the followers' values
 * for redoing. The lists of neutral ids are matched by position, so they depend on the order of
 * m_objects staying the same.
 */
#include "engine/commands/history/LitSideEffects.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/images/LitTexture.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/scene/kinematics/LitKineLink.h"
#include "engine/selection/LitPropertyManager.h"
#include "engine/selection/LitVisitModifiers.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/property/LitPropVect.h"

#include <unordered_set>

namespace {

std::int32_t Id(const QString& name) { return CLitPropIDServer::Instance().GetID(name); }

// Its location only passes values on to eye and target.
bool IsCamera(const CLitKAssyGroup& group) { return group.GetKinds() & LIT_KIND_CAMERA; }

bool HasScales(const CLitKAssyGroup& group) { return !IsCamera(group); }

// Without one it has no limits to lose.
bool HasLink(const CLitKAssyGroup& group) { return group.GetKineLink(); }

/// Properties that an object changes by itself when a certain one is set.
struct Followers {
    std::int32_t m_nId;
    std::vector<std::int32_t> m_ids; // ascending
    /// Null when all objects have them.
    bool (*m_pHasThem)(const CLitKAssyGroup& group) = nullptr;
};

// The table is built once, at the first call. Each entry names a property and those that change
// with it; setting Texture.UV.Scale, for instance, also alters Texture.UV.Ratio.
const std::vector<Followers>& GetFollowers() {
    static const std::vector<Followers> s_followers = [] {
        std::vector<Followers> list{
            {Id("Actor.Name"), {Id("Actor.ToolTip"), Id("Actor.LinkedToolTipPropertyName")}},
            {Id("Actor.ToolTip"), {Id("Actor.Name"), Id("Actor.LinkedToolTipPropertyName")}},
            {Id("Actor.LinkedToolTipProperty"),
             {Id("Actor.ToolTip"), Id("Actor.LinkedToolTipPropertyName")}},
            {Id("Texture.Activation"), {Id("Texture.Map.Path"), Id("Texture.Frame.Gen")}},
            {Id("Texture.Map.Path"), {Id("Texture.Frame.Gen")}},
            {Id("Texture.Projection.Mode"), {Id("Texture.Frame.Gen")}},
            {Id("Texture.UV.Scale"), {Id("Texture.UV.Ratio")}},
            {Id("Actor.Env.Effect"), {Id("Texture.Map.Path"), Id("Actor.Env.Map.Path")}},
            {Id("Actor.Location"), {Id("Anchor.1"), Id("Anchor.2")}, IsCamera},
            {Id("CuttingPlane.Depth"), {Id("Actor.Location")}},
            {Id("CuttingPlane.Axis"), {Id("Actor.Location")}},
            {Id("CuttingPlane.Offset"), {Id("Actor.Location")}},
            {Id("CoordinateSystem.RotateLambda"), {Id("Actor.Location")}},
            {Id("CoordinateSystem.RotateMu"), {Id("Actor.Location")}},
            {Id("CoordinateSystem.RotateNu"), {Id("Actor.Location")}},
            {Id("Domain1.DomainType"),
             {Id("Domain1.Height"), Id("Domain1.OuterRadius"), Id("Domain1.TopRadius"),
              Id("Cube.Depth"), Id("Cube.Width")}},
            {Id("Grid.PntMinX"), {Id("Grid.PntMaxX")}},
            {Id("Grid.PntMinY"), {Id("Grid.PntMaxY")}},
            {Id("Grid.PntMaxX"), {Id("Grid.PntMinX")}},
            {Id("Grid.PntMaxY"), {Id("Grid.PntMinY")}},
            {Id("Ground.Auto.Fit"),
             {Id("Ground.Auto.Center"), Id("Ground.Auto.Height"), Id("Ground.Auto.Size"),
              Id("Ground.LocalLocation"), Id("Ground.Diameter")}},
            {Id("Ground.Auto.Center"), {Id("Ground.LocalLocation")}},
            {Id("Ground.Auto.Height"), {Id("Ground.LocalLocation")}},
            {Id("Ground.Auto.Size"), {Id("Ground.Diameter")}},
            {Id("Actor.MiddleSymbol"), {Id("Text.MiddleString")}},
            {Id("Actor.PostSymbol"), {Id("Text.PostString")}},
            {Id("Projection.Axis"), {Id("Actor.Location")}},
            {Id("Quotation.CenterValue"), {Id("Text.CalloutAlignment"), Id("Text.Position")}},
            // Measures the rest of a circle.
            {Id("Unknown"), {Id("Actor.Attach2"), Id("Anchor.0"), Id("Length")}},
            {Id("Scale.X"), {Id("Actor.Location")}, HasScales},
            {Id("Scale.Y"), {Id("Actor.Location")}, HasScales},
            {Id("Scale.Z"), {Id("Actor.Location")}, HasScales},
            {Id("KinematicLink.Type"),
             {Id("KinematicLink.Axis"), Id("KinematicLink.BoundariesActivation")},
             HasLink}};
        // Adds a lower and an upper limit for each of six freedoms, from
        // KinematicLink.DOF0MinValue to KinematicLink.DOF5MaxValue, 12 ids in all. They go to the
        // last entry, so KinematicLink.Type has to stay at the end of the list.
        for (int freedom = 0; freedom < 6; ++freedom)
            for (const char* limit : {"KinematicLink.DOF%1MinValue", "KinematicLink.DOF%1MaxValue"})
                list.back().m_ids.push_back(Id(QString(limit).arg(freedom)));
        for (Followers& followers : list)
            std::ranges::sort(followers.m_ids);
        return list;
    }();
    return s_followers;
}

CLitKeyframer* FindKeyframerOf(const CLitKAssyGroup& group) {
    return group.GetVornic() ? group.GetVornic()->GetKeyframer() : nullptr;
}

bool IsAboutLink(const CLitPropertySet& values) {
    std::vector<CLitProperty*> properties;
    values.GetProperties(properties);
    return std::ranges::any_of(properties, [](const CLitProperty* value) {
        return value->GetName().startsWith(u"KinematicLink.");
    });
}

// Calls the function with the id of each value at rest, in the order of GetProperties, which
// AppendAddedNeutral needs to be ascending. An object without a neutral set causes no call.
template <class Function>
void VisitNeutral(const CLitModifiable& object, const Function& function) {
    const CLitPropertySet* const neutral = object.GetNeutralSet();
    if (!neutral) return;
    std::vector<CLitProperty*> properties;
    neutral->GetProperties(properties);
    for (const CLitProperty* property : properties)
        function(property->GetNameID());
}

// The map's objects and the actors that share a value with them: instances their outline angle, and
// any actor the picture that it mirrors.
std::vector<LitRef<CLitModifiable>> ListReached(const CLitPropertyMap& values) {
    static const std::int32_t s_nAngle = Id("Actor.Outline.Angle");
    static const std::int32_t s_nPicture = Id("Actor.Env.Map.Path");
    static const std::int32_t s_nEffect = Id("Actor.Env.Effect");
    std::vector<LitRef<CLitModifiable>> objects;
    std::unordered_set<CLitActor*> sharing;
    CLitSceneManager* scene = nullptr;
    for (const auto& [object, set] : values.GetObjectSets()) {
        objects.push_back(object);
        auto* const actor = set ? dynamic_cast<CLitActor*>(object.get()) : nullptr;
        if (!actor || !actor->GetVornic()) continue;
        if (set->HasProperty(s_nAngle) && !sharing.contains(actor))
            for (const LitRef<CLitActor>& instance : actor->GetGeometryInstances())
                sharing.insert(instance.get());
        if (set->HasProperty(s_nPicture) || set->HasProperty(s_nEffect))
            scene = actor->GetVornic()->GetSceneManager();
    }
    std::vector<CLitActor*> actors;
    if (scene) scene->GetAllActors(actors);
    // A track of the effect counts too, since the actor may have the effect at another time.
    for (CLitActor* actor : actors)
        if (actor->GetEnvEffect() || actor->GetTrack(s_nEffect)) sharing.insert(actor);
    for (CLitActor* actor : sharing)
        if (!values.FindObjectSet(actor)) objects.emplace_back(actor);
    return objects;
}

} // namespace

// Everything here is read from the objects as they are before the change; only the picture of an
// effect also needs the new values, to know which effect it concerns.
LitSideEffects::LitSideEffects(const CLitPropertyMap& former, const CLitPropertyMap& change)
    : m_objects(ListReached(former)) {
    static const std::int32_t s_nCenter = Id("Actor.PathCenter");
    for (const auto& [object, set] : former.GetObjectSets()) {
        if (!set) continue;
        CaptureFollowers(*object, *set);
        auto* const group = dynamic_cast<CLitKAssyGroup*>(object.get());
        // Values about a link can give the group one. The axis and the activation are noted, as
        // Undo sets them again before it takes the link off.
        if (group && !HasLink(*group) && IsAboutLink(*set))
            m_unlinked.push_back({group, group->GetLinkAxis(), group->AreBoundariesActive()});
        // Such a center follows the bound, so Undo computes it anew instead of relying on the
        // former value. A center that lies elsewhere isn't listed.
        if (group && set->HasProperty(s_nCenter) &&
            group->GetPathCenter() == group->GetBound().GetCenter())
            m_centered.push_back(group);
        auto* const actor = dynamic_cast<CLitActor*>(object.get());
        if (const CLitPropertySet* const values = actor ? change.FindObjectSet(actor) : nullptr)
            CaptureEffectPicture(*actor, *values);
    }
    for (const LitRef<CLitModifiable>& object : m_objects) {
        auto* const group = dynamic_cast<CLitKAssyGroup*>(object.get());
        const CLitKeyframer* const keyframer = group ? FindKeyframerOf(*group) : nullptr;
        if (keyframer && !keyframer->GetTouchedObjects().contains(object))
            m_untouched.push_back(group);
    }
    TakeOwnToolTips(*m_followers);
    CaptureSurfaces(former);
    m_neutralIds = ListNeutral();
}

LitSideEffects::~LitSideEffects() = default;

// Counts capacity instead of size, as that is what the lists occupy. The list[0] isn't evaluated
// inside sizeof, so a list may be empty.
std::size_t LitSideEffects::GetMemoryUsage() const {
    const auto sizeOf = [](const auto& list) { return list.capacity() * sizeof(list[0]); };
    std::size_t bytes = m_followers->GetMemoryUsage() + m_followed->GetMemoryUsage() +
                        sizeOf(m_objects) + sizeOf(m_untouched) + sizeOf(m_unlinked) +
                        m_effectPictures->GetMemoryUsage() + sizeOf(m_centered) +
                        sizeOf(m_neutralIds) + sizeOf(m_addedNeutral);
    for (const CLitActor::Surface& surface : m_surfaces)
        bytes += sizeof(surface) + surface.GetMemoryUsage();
    return bytes;
}

void LitSideEffects::TakeOwnToolTips(CLitPropertyMap& values) {
    static const std::int32_t s_nId = Id("Actor.ToolTip");
    for (const auto& [object, set] : values.GetObjectSets()) {
        auto* const text = set ? dynamic_cast<CLitPropString*>(set->FindProperty(s_nId)) : nullptr;
        if (!text || !text->IsChanged()) continue;
        if (const auto* const actor = dynamic_cast<const CLitActor*>(object.get()))
            text->SetValue(actor->GetToolTipText());
    }
}

// Takes down the followers' values while they are still the old ones. Where two set properties
// share a follower, as Scale.X and Scale.Y do with Actor.Location, the second reading replaces the
// first with the same value.
void LitSideEffects::CaptureFollowers(CLitModifiable& object, const CLitPropertySet& former) {
    for (const Followers& followers : GetFollowers()) {
        const CLitProperty* const value = former.FindProperty(followers.m_nId);
        if (!value || !value->IsChanged()) continue;
        if (followers.m_pHasThem) {
            const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&object);
            if (!group || !followers.m_pHasThem(*group)) continue;
        }
        LitVisitModifiers(object, followers.m_ids, true, [&](const CLitIModifier& modifier) {
            CLitProperty* const follower = modifier.GetProperty();
            if (!follower) return;
            follower->SetChanged(true);
            m_followers->SetProperty(&object, follower);
        });
    }
}

// The picture belongs to the effect, which the actor's former values know nothing about.
void LitSideEffects::CaptureEffectPicture(CLitActor& actor, const CLitPropertySet& change) {
    static const std::int32_t s_nPicture = Id("Actor.Env.Map.Path");
    static const std::int32_t s_nEffect = Id("Actor.Env.Effect");
    const auto* const effect = dynamic_cast<const CLitPropEnum*>(change.FindProperty(s_nEffect));
    const CLitProperty* const picture = change.FindProperty(s_nPicture);
    // Matters only when effect and picture change together. If the change selects effect 2 and
    // gives it picture B where it had A, the texture of effect 2 still answers A here, and Undo
    // puts A back before the actor returns to its former effect.
    if (!effect || !effect->IsChanged() || !picture || !picture->IsChanged()) return;
    CLitTextureManager* const textures =
        actor.GetVornic() ? actor.GetVornic()->GetTextureManager() : nullptr;
    const LitRef<CLitTexture> texture =
        textures ? textures->GetEffectTexture(std::int32_t(effect->GetValue())) : nullptr;
    if (!texture) return;
    const auto path = LitMake<CLitPropPath>(s_nPicture);
    path->SetValue(texture->GetImagePath());
    path->SetChanged(true);
    m_effectPictures->SetProperty(&actor, path);
    // Undoing the keys of the change may already have taken the effect off.
    m_effectPictures->SetProperty(&actor, LitClone(*effect));
}

void LitSideEffects::CaptureSurfaces(const CLitPropertyMap& former) {
    m_surfaces.clear();
    for (const auto& [object, set] : former.GetObjectSets()) {
        auto* const actor = dynamic_cast<CLitActor*>(object.get());
        if (actor && set && CLitActor::Surface::IsChangedBy(*set)) m_surfaces.emplace_back(*actor);
    }
}

void LitSideEffects::OnApplied() {
    // A first texture faces the viewer, who may have moved since.
    static const std::int32_t s_nProjection = Id("Texture.Frame.Gen");
    // Empty at the first application; after an Undo it holds what the followers were just before,
    // so redoing gives the same projection again.
    for (const auto& [object, set] : m_followed->GetObjectSets())
        if (CLitProperty* const projection = set->FindProperty(s_nProjection))
            if (const auto modifier = object->FindModifier(s_nProjection, true))
                modifier->Apply(projection);
    m_followed->RemoveAll();
    // Redoing adds the same.
    if (!m_neutralIds.empty()) AppendAddedNeutral(std::exchange(m_neutralIds, {}), m_addedNeutral);
}

void LitSideEffects::Undo(CLitPropertyManager& manager, CLitPropertyMap& former) {
    // Taken first, so that values at rest which the undoing itself adds can be told apart below.
    const std::vector<std::int32_t> ids = ListNeutral();
    // Assign brings the properties and CaptureValues replaces their values with the present ones,
    // which OnApplied uses when redoing.
    m_followed->Assign(*m_followers);
    m_followed->CaptureValues();
    // The order matters: the effect of the change gets its picture back first, then the former
    // values go in, then the followers, which setting the former values may have altered again.
    if (!m_effectPictures->IsEmpty()) manager.ApplyPropertyMap(*m_effectPictures);
    manager.ApplyPropertyMap(former);
    if (!m_followers->IsEmpty()) manager.ApplyPropertyMap(*m_followers);
    for (const CLitActor::Surface& surface : m_surfaces)
        surface.Restore();
    // A group that is linked by now is left alone. For the others the link is taken off last, so
    // that nothing the two setters do to it remains.
    for (const auto& [group, axis, boundaries] : m_unlinked) {
        if (group->IsLinked()) continue;
        const auto active = LitMake<CLitProp<bool>>(u"KinematicLink.BoundariesActivation");
        active->SetValue(boundaries);
        group->SetBoundariesActivation(active.get());
        group->StoreLinkAxis(axis);
        group->SetKineLink(nullptr);
    }
    // The bound may have been fitted anew since.
    for (CLitKAssyGroup* const group : m_centered) {
        const auto center = LitMake<CLitPropVect>(u"Actor.PathCenter");
        center->SetValue(group->GetBound().GetCenter());
        group->SetPathCenter(center.get());
    }
    // Comes after the values have been applied, as applying them may touch the objects again.
    for (CLitKAssyGroup* const group : m_untouched)
        if (CLitKeyframer* const keyframer = FindKeyframerOf(*group))
            keyframer->UntouchObject(group);

    // A copy, because the places that the change added are needed for every later Undo, while
    // those that this one adds belong to it alone.
    Places added = m_addedNeutral;
    AppendAddedNeutral(ids, added);
    for (const auto& [object, id] : added) {
        // What has been animated since returns to it.
        CLitPropertySet* const neutral = object->GetTrack(id) ? nullptr : object->GetNeutralSet();
        // Once its last value is gone the set is dropped. Further places of the same object then
        // find null and are skipped, which is why the set is fetched anew for each place.
        if (neutral && neutral->RemoveProperty(id) && neutral->GetCount() == 0)
            object->SetNeutralSet(nullptr);
    }
}

// An object with values 3 and 7 followed by one without any gives 3, 7, 0, 0. The 0 ends each
// object's run, so no property may have it as its id.
std::vector<std::int32_t> LitSideEffects::ListNeutral() const {
    std::vector<std::int32_t> ids;
    for (const LitRef<CLitModifiable>& object : m_objects) {
        VisitNeutral(*object, [&ids](std::int32_t id) { ids.push_back(id); });
        ids.push_back(0);
    }
    return ids;
}

// Walks both lists in step, which needs the same objects in the same order and ascending ids. With
// former 3, 7, 0, 0 and a first object that now has 3, 5, 7, the 3 matches, the 5 stops at 7 and
// is added, and the 7 matches. A second object with 4 meets its 0 at once, so 4 is added.
void LitSideEffects::AppendAddedNeutral(const std::vector<std::int32_t>& former,
                                        Places& added) const {
    auto known = former.begin();
    for (const LitRef<CLitModifiable>& object : m_objects) {
        VisitNeutral(*object, [&](std::int32_t id) {
            while (*known != 0 && *known < id)
                ++known;
            if (*known != id) added.emplace_back(object.get(), id);
        });
        // Skips what is left of this object's ids and steps past its 0, to the start of the next
        // object's.
        while (*known++ != 0) {
        }
    }
}

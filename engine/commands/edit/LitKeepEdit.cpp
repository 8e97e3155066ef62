#include "engine/commands/edit/LitKeepEdit.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/animation/scenario/LitOwnLook.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitCmdKeepValues.h"
#include "engine/commands/edit/LitRestAsLeft.h"
#include "engine/commands/edit/LitScaleChange.h"
#include "engine/commands/edit/LitTakeAlong.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdMoveKeys.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/group/LitLinkedDocuments.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/selection/LitPropertyWatcher.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitUprightCamera.h"
#include "engine/views/LitSamePlace.h"
#include "engine/views/LitUntakenChanges.h"
#include "engine/views/LitView.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropNumerical.h"
#include "platform/Prompts.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace {

bool s_bEditsSettings = false;

/// What some values mean, or whether they count, hangs on another one: they are kept together with
/// it.
constexpr struct {
    QStringView m_decider;
    QStringView m_dependent;
} DEPENDENCES[] = {
    {u"Text.CalloutAlignment", u"Text.Position"},
    {u"Text.CalloutAlignment", u"Text.Callout2D"},
    {u"Text.Callout2D", u"Text.Position"},
    {u"Billboard", u"Panel.Width"},
    {u"Billboard", u"Panel.Height"},
    {u"VectorImage.KeepAspectRatio", u"Panel.Width"},
    {u"VectorImage.KeepAspectRatio", u"Panel.Height"},
    {u"VectorImage.KeepAspectRatio", u"Widget.Width"},
    {u"VectorImage.KeepAspectRatio", u"Widget.Height"},
    {u"Widget.KeepAspectRatio", u"Widget.Width"},
    {u"Widget.KeepAspectRatio", u"Widget.Height"},
    {u"VectorImage.Filepath", u"VectorImage.Scale"},
    {u"VectorImage.Filepath", u"VectorImage.Scale.Line"},
    {u"VectorImage.Filepath", u"Widget.Width"},
    {u"VectorImage.Filepath", u"Widget.Height"},
    {u"Viewport.MotionBlur", u"Viewport.Bk.Alpha"},
    {u"Ground.Auto.Center", u"Ground.LocalLocation"},
    {u"Ground.Auto.Height", u"Ground.LocalLocation"},
    {u"Ground.Auto.Size", u"Ground.Diameter"},
};

bool IsDependent(const CLitProperty& value) {
    return std::ranges::any_of(DEPENDENCES, [&value](const auto& dependence) {
        return dependence.m_dependent == value.GetName();
    });
}

/// A file that can't be read isn't taken in the place of another one.
bool IsRefusable(const CLitProperty& value) {
    return value.GetName() == u"Texture.Map.Path" || value.GetName() == u"Actor.Env.Map.Path" ||
           value.GetName() == u"Navigator.Compass.GeomPath";
}

bool IsLink(const CLitProperty& value) { return dynamic_cast<const CLitProp<CLitLink>*>(&value); }

/// What the object has got: another change of the same edit may have overruled the value, or the
/// object has refused it. A link that names a view leads to that view, whatever it is called later.
LitRef<CLitProperty> GetTaken(const CLitModifiable& object, CLitProperty& value) {
    const LitRef<CLitProperty> present = IsDependent(value) || IsRefusable(value) || IsLink(value)
                                             ? object.GetPropertyById(value.GetNameID())
                                             : nullptr;
    return present ? present : LitRef(&value);
}

bool IsAnnotation(const CLitModifiable& object) {
    const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&object);
    return group && group->IsSpecialActor();
}

/// When the animation has faded the object in, or switched a cutting plane on; 0 if it is there
/// from the start.
std::int32_t GetAppearance(const CLitModifiable& object) {
    static const std::int32_t s_nAlpha = CLitPropIDServer::Instance().GetID(u"Actor.Alpha");
    static const std::int32_t s_nCuts = CLitPropIDServer::Instance().GetID(u"CuttingPlane.Enable");
    const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&object);
    const CLitTrack* const track =
        object.GetTrack(group && group->IsCuttingPlane() ? s_nCuts : s_nAlpha);
    if (!track || !track->GetKeyMap()) return 0;
    const auto isVisible = [](const auto& key) {
        const auto* const alpha = dynamic_cast<const CLitPropUChar*>(key.second->GetValue());
        const auto* const cuts = dynamic_cast<const CLitProp<bool>*>(key.second->GetValue());
        return (alpha && alpha->GetValue() > 0) || (cuts && cuts->GetValue());
    };
    const CLitKeyMap::Keys& keys = track->GetKeyMap()->GetKeys();
    const auto shown = std::ranges::find_if(keys, isVisible);
    return shown == keys.begin() || shown == keys.end() ? 0 : shown->first;
}

/// Sorts the values of one edit by where they are kept.
class EditKeeper {
public:
    EditKeeper(CLitVornic& core, const CLitPropertyMap& changes)
        : m_core(core),
          m_keyframer(*core.GetKeyframer()),
          m_changes(changes),
          m_view(core.GetCurrentView()) {
        m_keys->SetLeavingView(true);
    }

    void Add(CLitModifiable& object, const CLitPropertySet& changes) {
        const auto* const other = dynamic_cast<const CLitIKeyOwner*>(&object);
        if (other && other->GetKeyOwnerKind() == LIT_KEYS_OF_NAVIGATORS) {
            // The user looks around; only the compass and how the camera moves are edited.
            for (const QStringView name :
                 {u"Navigator.Camera.Interpolator", u"Navigator.Camera.Arcball"})
                if (CLitProperty* const value = changes.FindPropertyByName(name);
                    value && m_core.IsAnimationMode())
                    SetKey(object, *value);
            std::vector<CLitProperty*> values;
            changes.GetProperties(values);
            for (CLitProperty* const value : values)
                // Views say themselves what can be seen.
                if (value->GetName() == u"Navigator.Compass.Visibility")
                    m_values->SetAtRest(object, value);
                else if (value->GetName().startsWith(u"Navigator.Compass."))
                    KeepAtRest(object, *GetTaken(object, *value));
            return;
        }
        // Keys of older documents can still be changed.
        if (!object.AreTracksInSync() && !object.HasTracks()) return;
        m_pMovedGroup = LitFindMovedGroup(m_changes, object);
        std::vector<CLitProperty*> values;
        changes.GetProperties(values);
        for (CLitProperty* const value : values) {
            if (!value->ShouldSave()) continue;
            Add(object, *GetTaken(object, *value), value->IsAnimatable());
            AddDependent(object, *value, changes);
        }
        // A camera's location isn't stored, but eye and target, which it has moved.
        const auto* const camera = dynamic_cast<const CLitKAssyGroup*>(&object);
        if (!camera || !camera->IsCameraActor() || !changes.FindPropertyByName(u"Actor.Location"))
            return;
        for (const auto& [id, anchor] : camera->GetAnchorMap())
            if (const auto place = camera->GetPropertyById(CLitPropAnchor::GetIDOf(id)))
                Add(object, *place, true);
    }

    void Push(CLitCommandManager& history) {
        m_keys->SetKeys(0, *m_atStart);
        m_keys->SetKeysAt(*m_present, -1);
        if (!m_values->IsEmpty()) history.PushCommand(m_values);
        if (!m_keys->IsEmpty()) history.PushCommand(m_keys);
    }

private:
    void AddDependent(CLitModifiable& object, const CLitProperty& value,
                      const CLitPropertySet& changes) {
        for (const auto& [decider, dependent] : DEPENDENCES) {
            if (value.GetName() != decider || changes.FindPropertyByName(dependent)) continue;
            const std::int32_t id = CLitPropIDServer::Instance().GetID(dependent);
            if (const LitRef<CLitProperty> present = object.GetPropertyById(id))
                Add(object, *present, value.IsAnimatable());
        }
    }

    /// A value that the edit has given an object.
    struct Change {
        CLitModifiable& m_object;
        const CLitProperty& m_value;
    };

    void Add(CLitModifiable& object, CLitProperty& value, bool isAnimatable) {
        const Change cause = FindCause(object, value);
        const LitKeeper keeper = s_bEditsSettings
                                     ? LitKeeper::DOCUMENT
                                     : LitFindKeeper(m_core, cause.m_object, &cause.m_value);
        if (keeper == LitKeeper::DOCUMENT) return KeepAtRest(object, value);
        if (keeper == LitKeeper::UPDATED_VIEW) return;
        const bool isAnnotated = IsAnnotation(cause.m_object);
        // The view of the start keeps of parts what the animation does.
        const bool isTakenByView =
            keeper != LitKeeper::ANIMATION &&
            (isAnnotated || !isAnimatable || !m_core.IsAnimationMode() || m_keyframer.IsAutoKey());
        if (isTakenByView) m_values->SetInView(*m_view, object, &value);
        if (keeper == LitKeeper::VIEW) {
            if (isAnnotated && IsHiddenInAnimation(object)) RestAsLeft(object, value);
            return;
        }
        // Some views only say that they show it.
        if (isAnnotated && IsOfShownView(object, value)) return RestAsLeft(object, value);
        // An annotation that no view keeps is moved in the animation all the same.
        if (LitIsPlace(value) && (isTakenByView || !isAnnotated) && WasPlacedByView(cause)) return;
        if (!isAnimatable) return KeepAtRest(object, value, false);
        const bool isLasting = SetKey(object, value, isAnnotated ? GetAppearance(object) : 0);
        if ((KeepUntilSeen(cause, object, value) || isLasting) && isAnnotated)
            RestAsLeft(object, value);
    }

    /// An annotation that only appears later appears as it is made now, unless the animation
    /// changes it in between. True if it does.
    bool KeepUntilSeen(const Change& cause, CLitModifiable& object, const CLitProperty& value) {
        const auto now = std::int32_t(m_keyframer.GetTime());
        CLitTrack* const track = object.GetTrack(value.GetNameID());
        if (!m_core.IsAnimationMode() || !m_keyframer.IsAutoKey() || !IsAnnotation(object) ||
            !track || track->IsEmpty() || now >= GetAppearance(object))
            return false;
        // The group that takes it along may be elsewhere by then.
        const CLitTrack* const way = cause.m_object.GetTrack(cause.m_value.GetNameID());
        if (&cause.m_object != &object && way && way->GetLastKeyTime() > now) return false;
        std::vector<std::pair<std::int32_t, std::int32_t>> changes;
        track->AppendChanges(changes);
        if (std::ranges::any_of(changes, [now](const auto& span) { return span.second > now; }))
            return false;
        for (const auto& [time, key] : track->GetKeyMap()->GetKeys())
            SetKeyAt(time, object, value);
        return true;
    }

    /// The change that decides where the value is kept. The place of an annotation goes with the
    /// group that has taken it along, and what hangs on another value with that one.
    Change FindCause(CLitModifiable& object, const CLitProperty& value) const {
        if (m_pMovedGroup && LitIsPlace(value))
            return {*m_pMovedGroup,
                    *m_changes.FindObjectSet(m_pMovedGroup)->FindPropertyByName(u"Actor.Location")};
        const CLitPropertySet* const changes = m_changes.FindObjectSet(&object);
        for (const auto& [decider, dependent] : DEPENDENCES)
            if (value.GetName() == dependent)
                if (const CLitProperty* const changed = changes->FindPropertyByName(decider))
                    return {object, *changed};
        return {object, value};
    }

    /// In view mode nobody sees the time: what doesn't change with it, is changed at all times.
    /// True if the animation has the same value at all times then. What it doesn't change yet, it
    /// changes from `beginning` on.
    bool SetKey(CLitModifiable& object, CLitProperty& value, std::int32_t beginning = 0) {
        const bool isAnimationMode = m_core.IsAnimationMode();
        if (isAnimationMode && !m_keyframer.IsAutoKey()) return false;
        // While a view is shown, the animation waits with what it had before.
        if (CLitView* const animation = m_core.GetViewOfAnimation())
            m_values->SetInView(*animation, object, &value);
        CLitTrack* const track = object.GetTrack(value.GetNameID());
        const std::int32_t count = track ? track->GetKeyCount() : 0;
        std::vector<std::pair<std::int32_t, std::int32_t>> changes;
        if (count > 0) track->AppendChanges(changes);
        if (!isAnimationMode && changes.empty()) {
            m_atStart->SetProperty(&object, &value);
            if (count > 0)
                for (const auto& [time, key] : track->GetKeyMap()->GetKeys())
                    SetKeyAt(time, object, value);
            return true;
        }
        m_present->SetProperty(&object, &value);
        const auto now = std::int32_t(m_keyframer.GetTime());
        if (count == 0) {
            const std::int32_t start =
                std::max(beginning, FindStartOfChange(object, value).value_or(0));
            const CLitProperty* const rest = object.GetNeutralProperty(value.GetNameID());
            if (rest && 0 < start && start < now) SetKeyAt(start, object, *rest);
            return now <= beginning;
        }
        // Pages set the keys between which they want it to grow.
        const LitRef<CLitProperty> former =
            platform::Unattended::isScriptAtWork() ? nullptr : track->GetValueAt(float(now));
        const LitScaleChange scale(former.get(), value);
        if (scale) KeepScale(object, *track, scale);
        KeepOtherSteps(object, value, *track, changes, scale);
        return changes.empty() && count == 1 && track->GetFirstKeyTime() == now;
    }

    /// Markers begin the steps of an animation. What is changed in one doesn't change little by
    /// little through all steps before it: parts go where they are moved since the last marker,
    /// everything else changes at once. Pages set the keys between which they want it to change.
    std::optional<std::int32_t> FindStartOfChange(CLitModifiable& object,
                                                  const CLitProperty& value) const {
        if (platform::Unattended::isScriptAtWork()) return {};
        const CLitMarkerMap& markers = m_keyframer.GetMarkers();
        const auto& [changed, change] = FindCause(object, value);
        const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&changed);
        const bool isPart = group && !group->IsSpecialActor();
        const bool isLed = group ? group->IsCameraActor() : !LitIsLook(changed, change);
        if (markers.empty() || isLed) return {};
        const auto now = std::int32_t(m_keyframer.GetTime());
        if (!isPart || !LitIsPlace(change)) return now - 1;
        const auto next = markers.lower_bound(now);
        return next == markers.begin() ? 0 : std::prev(next)->first;
    }

    /// A part has its new size wherever the animation moves it, unless it has one of its own there.
    void KeepScale(CLitModifiable& object, const CLitTrack& track, const LitScaleChange& scale) {
        const auto keep = [&](std::int32_t time, CLitProperty& place) {
            const LitRef<CLitProperty> changed = scale.ApplyTo(place);
            if (changed != &place) SetKeyAt(time, object, *changed);
        };
        // It begins as it rests.
        CLitProperty* const rest = object.GetNeutralProperty(track.GetPropertyId());
        if (rest && track.GetFirstKeyTime() > 0) keep(0, *rest);
        for (const auto& [time, key] : track.GetKeyMap()->GetKeys())
            keep(time, *key->GetValue());
    }

    /// It stays as it was in the steps before, and as it is made now until it changes again.
    void KeepOtherSteps(CLitModifiable& object, const CLitProperty& value, CLitTrack& track,
                        const std::vector<std::pair<std::int32_t, std::int32_t>>& changes,
                        const LitScaleChange& scale) {
        const std::optional<std::int32_t> start = FindStartOfChange(object, value);
        if (!start) return;
        const auto now = std::int32_t(m_keyframer.GetTime());
        std::int32_t end = INT32_MAX;
        bool isChanging = false;
        for (const auto& [from, to] : changes) {
            if (from < now && now < to) return;
            isChanging |= now == to;
            if (now <= from) end = std::min(end, from);
        }
        const CLitKey* const former = track.GetKeyMap()->FindKeyAtOrBefore(now - 1);
        if (!isChanging && *start > 0 && (former->GetTime() >= now || former->GetTime() < *start))
            SetKeyAt(*start, object, *scale.ApplyTo(*track.GetValueAt(float(*start))));
        for (const auto& [time, key] : track.GetKeyMap()->GetKeys())
            if (now < time && time <= end) SetKeyAt(time, object, value);
    }

    void SetKeyAt(std::int32_t time, CLitModifiable& object, const CLitProperty& value) {
        const auto only = LitMake<CLitPropertyMap>();
        // Saving moves the places of keys one by one.
        only->SetProperty(&object, LitClone(value));
        m_keys->SetKeys(time, *only);
    }

    static bool IsHiddenInAnimation(const CLitModifiable& object) {
        const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&object);
        return group && group->GetVisibilityAtRest() == LIT_INVISIBLE;
    }

    bool IsOfShownView(const CLitModifiable& object, const CLitProperty& value) const {
        const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&object);
        return LitFindKeeperOfNew(m_core) == LitKeeper::VIEW && IsHiddenInAnimation(object) &&
               !object.GetTrack(value.GetNameID()) && !group->IsCameraActor() &&
               !LitIsInLinkedDocument(*group);
    }

    void RestAsLeft(CLitModifiable& object, CLitProperty& value) {
        if (auto* const annotation = dynamic_cast<CLitKAssyGroup*>(&object))
            LitRestAsLeft(*m_values, *annotation, value, m_view);
    }

    /// Views of linked products stay as they are: these would no longer follow their files.
    bool IsOwnView(const CLitView& view) const {
        const CLitAObjGlobalServer* const server = m_core.GetObjGlobalServer();
        return !server || !server->IsNameOfInstance(view.GetName());
    }

    void KeepAtRest(CLitModifiable& object, CLitProperty& value, bool isInViews = true) {
        const std::int32_t id = value.GetNameID();
        if (const auto* const changer = dynamic_cast<const LitIChangesInPart*>(&object);
            changer && changer->IsChangedInPart(value))
            if (const CLitProperty* const former = LitFindFormer(object, id))
                return KeepChanges(object, value, *former, *changer);
        const CLitTrack* const track = object.GetTrack(id);
        const CLitKeyMap* const keys = track ? track->GetKeyMap() : nullptr;
        const std::int32_t count = keys ? keys->GetCount() : 0;
        std::vector<std::pair<std::int32_t, std::int32_t>> changes;
        if (count > 1) track->AppendChanges(changes);
        if (!changes.empty() && m_core.IsAnimationMode()) return void(SetKey(object, value));
        // Steps of the animation that have their own value keep it.
        const CLitProperty* const usual =
            count > 0 ? keys->GetKeys().begin()->second->GetValue() : nullptr;
        if (usual)
            for (const auto& [time, key] : keys->GetKeys())
                if (key->GetValue()->IsEqual(usual)) SetKeyAt(time, object, value);
        // At rest, viewports look as in new documents.
        if (count == 0 && object.IsViewport() && value.IsAnimatable()) SetKeyAt(0, object, value);
        m_values->SetAtRest(object, &value);
        CLitView* const animation = m_core.GetViewOfAnimation();
        const LitRef<CLitProperty> waiting = animation ? animation->GetRecord(object, id) : nullptr;
        if (waiting && (count < 2 || waiting->IsEqual(usual)))
            KeepInView(*animation, object, value);
        if (!isInViews) return;
        if (m_view && IsOwnView(*m_view) && m_view->GetRecord(object, id))
            KeepInView(*m_view, object, value);
        const LitRef<CLitProperty> former(object.GetNeutralProperty(id));
        if (!former) return;
        for (const LitRef<CLitView>& view : m_core.GetViewportManager()->GetViews()) {
            if (view == m_view || !IsOwnView(*view)) continue;
            const LitRef<CLitProperty> record = view->GetRecord(object, id);
            // Views copy some values that nobody has given them. Such copies follow.
            if (record && record->IsEqual(former.get())) KeepInView(*view, object, value);
        }
    }

    void KeepInView(CLitView& view, CLitModifiable& object, CLitProperty& value) {
        if (auto* const viewport = dynamic_cast<CLitViewport*>(&object))
            for (const auto& turned : LitTurnCamera(view, *viewport, value))
                m_values->SetInView(view, *viewport->GetNavigator(), turned);
        m_values->SetInView(view, object, &value);
    }

    void KeepChanges(CLitModifiable& object, CLitProperty& value, const CLitProperty& former,
                     const LitIChangesInPart& changer) {
        const std::int32_t id = value.GetNameID();
        const CLitProperty* const rest = object.GetNeutralProperty(id);
        m_values->SetAtRest(object, rest ? changer.MakeChanged(*rest, former, value) : &value);
        const auto keepIn = [&](CLitView& view) {
            if (const LitRef<CLitProperty> kept = view.GetRecord(object, id))
                m_values->SetInView(view, object, changer.MakeChanged(*kept, former, value));
        };
        if (CLitView* const animation = m_core.GetViewOfAnimation()) keepIn(*animation);
        for (const LitRef<CLitView>& view : m_core.GetViewportManager()->GetViews())
            if (IsOwnView(*view)) keepIn(*view);
        const CLitTrack* const track = object.GetTrack(id);
        if (!track || !track->GetKeyMap()) return;
        for (const auto& [time, key] : track->GetKeyMap()->GetKeys()) {
            const auto changed = LitMake<CLitPropertyMap>();
            changed->SetProperty(&object, changer.MakeChanged(*key->GetValue(), former, value));
            m_keys->SetKeys(time, *changed);
        }
    }

    /// Before the edit, the object was elsewhere than in the animation.
    bool WasPlacedByView(const Change& change) const {
        const CLitView* const animation = m_core.GetViewOfAnimation();
        if (!animation) return false;
        CLitModifiable& object = change.m_object;
        const std::int32_t id = change.m_value.GetNameID();
        const auto getPlace = [&](const CLitView& view) -> LitRef<CLitProperty> {
            const LitRef<CLitProperty> record = view.GetRecord(object, id);
            return record ? record : object.GetNeutralProperty(id);
        };
        // Annotations also move by themselves, with what they are attached to; parts may still be
        // where another view than the shown one has put them.
        const LitRef<const CLitProperty> seen(IsAnnotation(object) ? getPlace(*m_view).get()
                                                                   : LitFindFormer(object, id));
        return seen && !LitIsSamePlace(object, *seen, getPlace(*animation).get());
    }

    CLitVornic& m_core;
    CLitKKeyframer& m_keyframer;
    const CLitPropertyMap& m_changes;
    /// The one that is shown, or null.
    CLitView* const m_view;
    /// The one that has taken the present object along, or null.
    CLitKAssyGroup* m_pMovedGroup = nullptr;
    const LitRef<CLitCmdKeepValues> m_values =
        LitMake<CLitCmdKeepValues>(m_core.GetPropertyManager());
    /// Keys at the beginning and at the present time.
    /// @{
    const LitRef<CLitPropertyMap> m_atStart = LitMake<CLitPropertyMap>();
    const LitRef<CLitPropertyMap> m_present = LitMake<CLitPropertyMap>();
    /// @}
    const LitRef<CLitKCmdMoveKeys> m_keys = LitMake<CLitKCmdMoveKeys>(&m_keyframer);
};

} // namespace

void LitKeepEdit(CLitVornic& core, const CLitPropertyMap& changes) {
    CLitCommandManager* const history = core.GetCommandManager();
    for (const auto& [object, set] : changes.GetObjectSets())
        LitNoteUserChange(core, *object, set.get());
    // What is undone or redone brings along where it was kept.
    if (!history || history->IsUndoing() || history->IsRedoing()) return;
    const bool isPaused = core.IsAnimationMode() && !core.GetKeyframer()->IsRunning();
    if (!isPaused && !history->IsExecuting()) return;
    EditKeeper keeper(core, changes);
    for (const auto& [object, set] : changes.GetObjectSets())
        if (set) keeper.Add(*object, *set);
    keeper.Push(*history);
}

bool LitStoresEdit(const CLitCommand& command) {
    return dynamic_cast<const CLitCmdKeepValues*>(&command) ||
           dynamic_cast<const CLitCmdMoveKeys*>(&command);
}

LitEditsSettings::LitEditsSettings() : m_bFormer(std::exchange(s_bEditsSettings, true)) {}

LitEditsSettings::~LitEditsSettings() { s_bEditsSettings = m_bFormer; }

bool LitEditsSettings::IsOn() { return s_bEditsSettings; }

bool LitIsEditing(const CLitVornic& core) {
    const CLitCommandManager* const history = core.GetCommandManager();
    const CLitKeyframer* const keyframer = core.GetKeyframer();
    return history && history->IsExecuting() && !history->IsRedoing() && keyframer &&
           !keyframer->IsPlaying() && !keyframer->IsChangingTime();
}

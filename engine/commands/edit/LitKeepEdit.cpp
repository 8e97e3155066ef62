#include "engine/commands/edit/LitKeepEdit.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitNoteEdited.h"
#include "engine/commands/edit/LitTakeAlong.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdMoveKeys.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitStartView.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/render/images/LitTexture.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/selection/LitPropertyWatcher.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitPlaceTolerance.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropString.h"

#include <algorithm>
#include <optional>
#include <set>
#include <utility>

namespace {

bool s_bEditsSettings = false;
bool s_bSparesViews = false;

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
};

bool IsDependent(const CLitProperty& value) {
    return std::ranges::any_of(DEPENDENCES, [&value](const auto& dependence) {
        return dependence.m_dependent == value.GetName();
    });
}

/// A file that can't be read isn't taken in the place of another one.
bool IsRefusable(const CLitProperty& value) {
    return value.GetName() == u"Texture.Map.Path" ||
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

bool IsPlace(const CLitProperty& value) {
    return dynamic_cast<const CLitPropLocation*>(&value) ||
           dynamic_cast<const CLitPropAnchor*>(&value) || value.GetName() == u"Text.Position" ||
           value.GetName() == u"Text.Callout2D";
}

bool IsAnnotation(const CLitModifiable& object) {
    const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&object);
    return group && group->IsSpecialActor();
}

/// What the object had before the edit; null if the edit hasn't set it by a command.
const CLitProperty* FindFormer(const CLitModifiable& object, std::int32_t id) {
    const auto* const watcher =
        dynamic_cast<const LitPropertyWatcher*>(CLitModifiable::GetWatcher());
    return watcher ? watcher->FindFormer(object, id) : nullptr;
}

/// What the object is or says, not how it is shown.
bool IsOwn(const CLitProperty& value) {
    // A label's signs belong to its strings.
    static const std::set<std::int32_t> s_ids = [] {
        std::set<std::int32_t> ids;
        for (const QStringView name :
             {u"Text.LinkedParentLevel", u"Quotation.Sector", u"Actor.DisplayValue",
              u"Actor.PreSymbol", u"Actor.MiddleSymbol", u"Actor.PostSymbol"})
            ids.insert(CLitPropIDServer::Instance().GetID(name));
        return ids;
    }();
    if (CLitModifiable::IsMetaPropertyName(value.GetName())) return true;
    if (dynamic_cast<const CLitPropPath*>(&value)) return false;
    return dynamic_cast<const CLitPropString*>(&value) || IsLink(value) ||
           s_ids.contains(value.GetNameID());
}

/// Gives objects other values at rest and in the record of a view.
class CLitCmdKeepValues : public CLitCommand {
public:
    explicit CLitCmdKeepValues(const CLitPropertyManager* manager) : m_manager(manager) {}

    void SetAtRest(CLitModifiable& object, const LitRef<CLitProperty>& value) {
        m_entries.push_back({&object, nullptr, value->GetNameID(), value, nullptr});
    }
    void SetInView(CLitView& view, CLitModifiable& object, const LitRef<CLitProperty>& value) {
        m_entries.push_back({&object, &view, value->GetNameID(), value, nullptr});
    }
    bool IsEmpty() const { return m_entries.empty(); }

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdKeepValues); }
    std::size_t GetMemoryUsage() const override { return m_entries.capacity() * sizeof(Entry); }

    bool Apply() override {
        for (const Entry& entry : m_entries) {
            if (entry.m_view)
                LitNoteEdited(entry.m_view->GetVornic(), entry.m_view->GetName());
            else
                LitNoteEdited(*entry.m_object);
            entry.Set(m_bSwapped ? entry.m_before : entry.m_value);
            // Compared in between, only the first of many objects are looked at closely.
            if (CLitModifiable::Watcher* const watcher = CLitModifiable::GetWatcher();
                watcher && m_manager && !m_manager->IsApplying())
                watcher->OnChanged();
        }
        return true;
    }
    bool Swap() override {
        m_bSwapped = !m_bSwapped;
        return true;
    }
    void Capture() override {
        for (Entry& entry : m_entries)
            entry.m_before = entry.m_view ? entry.m_view->GetRecord(*entry.m_object, entry.m_nId)
                                          : entry.m_object->GetNeutralProperty(entry.m_nId);
    }

private:
    struct Entry {
        void Set(const LitRef<CLitProperty>& value) const {
            if (m_view)
                m_view->SetRecord(*m_object, m_nId, value);
            else if (value)
                m_object->SetNeutralValue(value.get());
            else if (m_object->GetNeutralSet())
                m_object->GetNeutralSet()->RemoveProperty(m_nId);
        }

        LitRef<CLitModifiable> m_object;
        /// Null for the value at rest.
        LitRef<CLitView> m_view;
        std::int32_t m_nId;
        LitRef<CLitProperty> m_value;
        LitRef<CLitProperty> m_before;
    };

    LitRef<const CLitPropertyManager> m_manager;
    std::vector<Entry> m_entries;
    bool m_bSwapped = false;
};

/// Sorts the values of one edit by where they are kept.
class EditKeeper {
public:
    EditKeeper(CLitVornic& core, const CLitPropertyMap& changes)
        : m_core(core),
          m_keyframer(*core.GetKeyframer()),
          m_changes(changes),
          m_view(core.GetCurrentView()),
          m_bInStartView(core.IsAnimationMode() && m_view && LitIsStartView(*m_view)),
          m_bMovesPartsInView(std::ranges::any_of(changes.GetObjectSets(), [this](const auto& set) {
              const CLitProperty* const place =
                  set.second ? set.second->FindPropertyByName(u"Actor.Location") : nullptr;
              return place && !IsAnnotation(*set.first) &&
                     (WaitsForUpdate(*set.first, *place) || WasPlacedByView(*set.first, *place));
          })) {}

    void Add(CLitModifiable& object, const CLitPropertySet& changes) {
        const auto* const other = dynamic_cast<const CLitIKeyOwner*>(&object);
        if (other && other->GetKeyOwnerKind() == LIT_KEYS_OF_NAVIGATORS) {
            // The user looks around; only the compass and how the camera moves are edited.
            for (const QStringView name :
                 {u"Navigator.Camera.Interpolator", u"Navigator.Camera.Arcball"})
                if (CLitProperty* const value = changes.FindPropertyByName(name))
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
        if (!object.AreTracksInSync()) return;
        m_bGoesAlong = LitGoesAlong(m_changes, object);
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

    void Add(CLitModifiable& object, CLitProperty& value, bool isAnimatable) {
        if (s_bEditsSettings || IsOwn(value)) return KeepAtRest(object, value);
        const bool isInView = KeepInView(object, value, isAnimatable);
        if (IsKeptFromAnimation(object, value, isInView)) return;
        if (m_core.IsAnimationMode())
            return isAnimatable ? SetKey(object, value) : KeepAtRest(object, value);
        if (isInView) return;
        const CLitTrack* const track = object.GetTrack(value.GetNameID());
        if (track && !track->IsEmpty())
            AddKey(object, value);
        else
            KeepAtRest(object, value);
    }

    void SetKey(CLitModifiable& object, CLitProperty& value) {
        if (m_core.IsAnimationMode() && m_keyframer.IsAutoKey()) AddKey(object, value);
    }

    void AddKey(CLitModifiable& object, CLitProperty& value) {
        m_present->SetProperty(&object, &value);
        // While a view is shown, the animation waits with what it had before.
        if (CLitView* const animation = m_core.GetViewOfAnimation())
            m_values->SetInView(*animation, object, &value);
    }

    void KeepAtRest(CLitModifiable& object, CLitProperty& value) {
        const std::int32_t id = value.GetNameID();
        if (const auto* const changer = dynamic_cast<const LitIChangesInPart*>(&object))
            if (const CLitProperty* const former = FindFormer(object, id))
                return KeepChanges(object, value, *former, *changer);
        const CLitTrack* const track = object.GetTrack(id);
        const CLitKeyMap* const keys = track ? track->GetKeyMap() : nullptr;
        const std::int32_t count = keys ? keys->GetCount() : 0;
        if (count > 1 && m_core.IsAnimationMode()) return SetKey(object, value);
        // At rest, viewports look as in new documents.
        if (count == 1 || (count == 0 && object.IsViewport() && value.IsAnimatable())) {
            const auto only = LitMake<CLitPropertyMap>();
            only->SetProperty(&object, &value);
            m_keys->SetKeys(count == 1 ? keys->GetFirstTime() : 0, *only);
        }
        m_values->SetAtRest(object, &value);
        CLitView* const animation = m_core.GetViewOfAnimation();
        if (animation && animation->GetRecord(object, id))
            m_values->SetInView(*animation, object, &value);
        if (object.IsViewport() && !s_bEditsSettings) return;
        if (m_view && m_view->GetRecord(object, id)) m_values->SetInView(*m_view, object, &value);
        const LitRef<CLitProperty> former(object.GetNeutralProperty(id));
        if (!former) return;
        for (const LitRef<CLitView>& view : m_core.GetViewportManager()->GetViews()) {
            if (view == m_view) continue;
            const LitRef<CLitProperty> record = view->GetRecord(object, id);
            if (s_bSparesViews) {
                if (!record && IsShownIn(*view, object, id))
                    m_values->SetInView(*view, object, former);
            } else if (record && record->IsEqual(former.get())) {
                // Views copy some values that nobody has given them. Such copies follow.
                m_values->SetInView(*view, object, &value);
            }
        }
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
            keepIn(*view);
    }

    static bool IsShownIn(CLitView& view, CLitModifiable& object, std::int32_t id) {
        auto* const actor = dynamic_cast<CLitActor*>(&object);
        return actor && view.StateContains(LIT_MODE_SHOWN, actor) && view.IsRecording(object, id);
    }

    /// A moved group has taken the annotation along: its place is kept as that of the group is.
    bool GoesAlong(const CLitProperty& value) const { return m_bGoesAlong && IsPlace(value); }

    /// The shown view takes it in when it is updated, or it is a place that a view has given. An
    /// annotation that no view keeps is moved in the animation all the same.
    bool IsKeptFromAnimation(CLitModifiable& object, const CLitProperty& value,
                             bool isInView) const {
        if (GoesAlong(value)) return m_bMovesPartsInView;
        return WaitsForUpdate(object, value) ||
               (IsPlace(value) && (isInView || !IsAnnotation(object)) &&
                WasPlacedByView(object, FindDecider(object, value)));
    }

    /// Another value that is changed, too, and on which this one hangs: both go together.
    const CLitProperty& FindDecider(CLitModifiable& object, const CLitProperty& value) const {
        const CLitPropertySet* const changes = m_changes.FindObjectSet(&object);
        for (const auto& [decider, dependent] : DEPENDENCES)
            if (value.GetName() == dependent)
                if (const CLitProperty* const changed = changes->FindPropertyByName(decider))
                    return *changed;
        return value;
    }

    /// Before the edit, the object was elsewhere than in the animation.
    bool WasPlacedByView(CLitModifiable& object, const CLitProperty& value) const {
        const CLitView* const animation = m_core.GetViewOfAnimation();
        if (!animation) return false;
        const std::int32_t id = value.GetNameID();
        const auto getPlace = [&](const CLitView& view) -> LitRef<CLitProperty> {
            const LitRef<CLitProperty> record = view.GetRecord(object, id);
            return record ? record : object.GetNeutralProperty(id);
        };
        // Annotations also move by themselves, with what they are attached to; parts may still be
        // where another view than the shown one has put them.
        const LitRef<const CLitProperty> seen(IsAnnotation(object) ? getPlace(*m_view).get()
                                                                   : FindFormer(object, id));
        if (!seen) return false;
        const LitRef<CLitProperty> animated = getPlace(*animation);
        if (seen->IsEqual(animated.get())) return false;
        if (!m_tolerance) m_tolerance = LitGetPlaceTolerance(m_core);
        return !seen->IsEqual(animated.get(), *m_tolerance);
    }

    /// What the shown view is about, it takes in when it is updated.
    bool IsInShownView(CLitModifiable& object, std::int32_t id) const {
        if (!m_view) return false;
        if (object.IsViewport()) return m_view->HasSet(CLitView::LIT_VIEWPORT);
        if (dynamic_cast<const CLitIKeyOwner*>(&object)) return m_view->m_applied.m_bDigger;
        const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&object);
        if (group && group->IsCameraActor()) return !m_view->GetCameraMap().IsEmpty();
        return m_view->IsRecording(object, id);
    }

    /// Annotations are edited in the view itself. So is everything that the animation keeps right
    /// after opening, when nobody has chosen a view.
    bool KeepInView(CLitModifiable& object, CLitProperty& value, bool isAnimatable) {
        auto* const group = dynamic_cast<CLitKAssyGroup*>(&object);
        const bool isInTree = group && group->GetAssyRoot() && !group->IsCameraActor();
        const bool isAnnotation = isInTree && group->IsSpecialActor() && !GoesAlong(value);
        const bool isOfStart = m_bInStartView && (isInTree || object.IsViewport()) &&
                               (m_keyframer.IsAutoKey() || !isAnimatable);
        if (!(isAnnotation || isOfStart) || !IsInShownView(object, value.GetNameID())) return false;
        m_values->SetInView(*m_view, object, &value);
        return true;
    }

    /// In view mode a view takes its own settings, and the place and look of parts, when it is
    /// updated.
    bool WaitsForUpdate(CLitModifiable& object, const CLitProperty& value) const {
        if (m_core.IsAnimationMode() || !IsInShownView(object, value.GetNameID())) return false;
        if (object.IsViewport() || dynamic_cast<const CLitIKeyOwner*>(&object)) return true;
        const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&object);
        if (group && group->IsCameraActor()) return true;
        const bool isPart =
            group ? !group->IsSpecialActor() : dynamic_cast<const CLitTexture*>(&object) != nullptr;
        return isPart && (value.IsAnimatable() || CLitView::GetPropertyGroup(value.GetNameID()));
    }

    CLitVornic& m_core;
    CLitKKeyframer& m_keyframer;
    const CLitPropertyMap& m_changes;
    /// The one that is shown, or null.
    CLitView* const m_view;
    /// In animation mode.
    const bool m_bInStartView;
    /// Views leave out what is only rounded otherwise. Asked for only when something moves.
    mutable std::optional<double> m_tolerance;
    const bool m_bMovesPartsInView;
    /// Of the present object
    bool m_bGoesAlong = false;
    const LitRef<CLitCmdKeepValues> m_values =
        LitMake<CLitCmdKeepValues>(m_core.GetPropertyManager());
    /// Keys at the present time.
    const LitRef<CLitPropertyMap> m_present = LitMake<CLitPropertyMap>();
    const LitRef<CLitKCmdMoveKeys> m_keys = LitMake<CLitKCmdMoveKeys>(&m_keyframer);
};

} // namespace

void LitKeepEdit(CLitVornic& core, const CLitPropertyMap& changes) {
    CLitCommandManager* const history = core.GetCommandManager();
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
           dynamic_cast<const CLitKCmdMoveKeys*>(&command);
}

LitEditsSettings::LitEditsSettings() : m_bFormer(std::exchange(s_bEditsSettings, true)) {}

LitEditsSettings::~LitEditsSettings() { s_bEditsSettings = m_bFormer; }

LitSparesViews::LitSparesViews() : m_bFormer(std::exchange(s_bSparesViews, true)) {}

LitSparesViews::~LitSparesViews() { s_bSparesViews = m_bFormer; }

bool LitIsEditing(const CLitVornic& core) {
    const CLitCommandManager* const history = core.GetCommandManager();
    const CLitKeyframer* const keyframer = core.GetKeyframer();
    return history && history->IsExecuting() && !history->IsRedoing() && keyframer &&
           !keyframer->IsPlaying() && !keyframer->IsChangingTime();
}

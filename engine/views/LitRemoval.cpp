#include "engine/views/LitRemoval.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitCmdKeepValues.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/keys/LitCmdChangeMarkers.h"
#include "engine/commands/keys/LitCmdChangeTimePos.h"
#include "engine/commands/keys/LitCmdChangeTracks.h"
#include "engine/commands/views/LitCmdChangeListViews.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/anchors/LitAwaitedOwner.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitIUpdatableCapture.h"
#include "engine/views/LitView.h"
#include "engine/views/navigation/LitReturnToView.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"
#include "platform/Prompts.h"

#include <QSet>

#include <algorithm>

namespace {

/// What a removal does to the viewports that look through the removed cameras, now, at rest, in a
/// view or at some time of the animation: they get their own camera back.
class CameraLeaving {
public:
    CameraLeaving(const CLitVornic& core, const std::vector<CLitAssyNode*>& gone) : m_core(core) {
        for (const CLitAssyNode* const node : gone)
            if (const auto* const camera = dynamic_cast<const CLitCameraActor*>(node))
                m_cameras.insert(std::uint32_t(camera->GetCameraId()));
    }

    void AddCommandsTo(CLitCmdComposite& composite) const {
        if (m_cameras.empty()) return;
        const auto values = LitMake<CLitCmdChangePropertyMap>(m_core.GetPropertyManager());
        const auto kept = LitMake<CLitCmdKeepValues>(m_core.GetPropertyManager());
        const auto tracks = LitMake<CLitCmdChangeTracks>(m_core.GetKeyframer());
        for (const auto& viewport : m_core.GetViewportManager()->GetViewports()) {
            if (const CLitProperty* const rest = viewport->GetNeutralProperty(m_nId);
                NamesCamera(rest))
                kept->SetAtRest(*viewport, MakeOwnCamera(*rest));
            const auto keepIn = [&](CLitView& view) {
                if (const auto record = view.GetRecord(*viewport, m_nId); NamesCamera(record.get()))
                    kept->SetInView(view, *viewport, MakeOwnCamera(*record));
            };
            for (const LitRef<CLitView>& view : m_core.GetViewportManager()->GetViews())
                keepIn(*view);
            if (CLitView* const animation = m_core.GetViewOfAnimation()) keepIn(*animation);
            tracks->AddTrack(CopyWithoutCameras(viewport->GetTrack(m_nId)));
            if (const auto used = viewport->GetPropertyById(m_nId); NamesCamera(used.get()))
                values->GetMap().SetProperty(viewport.get(), MakeOwnCamera(*used));
        }
        if (!kept->IsEmpty()) composite.AddCommand(kept);
        if (!tracks->IsEmpty()) composite.AddCommand(tracks);
        if (!values->GetMap().IsEmpty()) composite.AddCommand(values);
    }

private:
    bool NamesCamera(const CLitProperty* value) const {
        const auto* const camera = dynamic_cast<const CLitPropEnum*>(value);
        return camera && m_cameras.contains(camera->GetValue());
    }

    static LitRef<CLitPropEnum> MakeOwnCamera(const CLitProperty& camera) {
        const LitRef<CLitPropEnum> own = LitClone(dynamic_cast<const CLitPropEnum&>(camera));
        own->SetValue(0);
        own->SetChanged(true);
        return own;
    }

    /// Null when no key names one of the cameras.
    LitRef<CLitTrack> CopyWithoutCameras(const CLitTrack* track) const {
        if (!track || !track->GetKeyMap()) return nullptr;
        const LitRef<CLitTrack> copy = LitClone(*track);
        for (const auto& [time, key] : track->GetKeyMap()->GetKeys())
            if (NamesCamera(key->GetValue())) copy->GetKeyMap()->RemoveKey(time);
        return copy->GetKeyCount() != track->GetKeyCount() ? copy : nullptr;
    }

    const CLitVornic& m_core;
    const std::int32_t m_nId = CLitPropIDServer::Instance().GetID(u"Viewport.CameraToSeeInterface");
    std::set<std::uint32_t> m_cameras;
};

/// How far above the part that it points at the group stands whose number the callout shows.
std::uint32_t GetNumberedLevel(CLitActor& callout) {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Text.LinkedParentLevel");
    const LitRef<CLitProperty> level = callout.GetPropertyById(s_nId);
    const auto* const value = dynamic_cast<const CLitPropEnum*>(level.get());
    return value ? value->GetValue() : 0;
}

/// The top of the tree for all levels beyond it.
const CLitKAssyGroup* FindGroupAbove(const CLitAssyNode* node, std::uint32_t levels) {
    for (; levels > 0 && node->GetParent(); --levels)
        node = node->GetParent();
    return dynamic_cast<const CLitKAssyGroup*>(node);
}

/// The number of what the callout is linked to, also once that was deleted. Empty when the callout
/// shows something else.
QString GetShownNumber(CLitActor& callout) {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Actor.BomId");
    CLitModifierList texts;
    callout.AppendTextModifiers(texts);
    const auto* const number =
        dynamic_cast<const CLitPropString*>(texts.empty() ? nullptr : texts.front()->GetProperty());
    return number && number->GetID() == s_nId ? number->GetValue() : QString();
}

/// Lines of the bill of materials, by their numbers.
struct Lines {
    QSet<QString> m_staying;
    /// Their last parts are deleted now.
    QSet<QString> m_leaving;
};

/// What the annotation points at. Null for what is no part, such as a view.
std::vector<const CLitKAssyGroup*> GetTargets(CLitKAssyGroup& annotation) {
    std::vector<const CLitAnchor*> points;
    for (const auto& [id, anchor] : annotation.GetAnchorMap()) {
        points.push_back(anchor.get());
        // A view or a key may attach it to something else at the moment.
        if (const auto* const rest = dynamic_cast<const CLitPropAnchor*>(
                annotation.GetNeutralProperty(CLitPropAnchor::GetIDOf(id))))
            points.push_back(&rest->GetValue());
    }
    std::vector<const CLitKAssyGroup*> targets;
    for (const CLitAnchor* const point : points) {
        const auto* const target = dynamic_cast<const CLitKAssyGroup*>(point->GetOwner());
        if (!IsFree(*point) && target != &annotation) targets.push_back(target);
    }
    return targets;
}

bool AreTakenOut(const std::vector<const CLitKAssyGroup*>& groups,
                 const CLitCmdChangeActors& removal) {
    return std::ranges::all_of(groups, [&removal](const CLitKAssyGroup* group) {
        return group && removal.IsTakenOut(group);
    });
}

/// All that the callout points at leaves the document, if it hasn't left before, and none of its
/// lines in the bill of materials stays: in the views its number would be that of nothing.
bool LosesItsParts(CLitActor& callout, const CLitCmdChangeActors& removal, const Lines& lines) {
    const std::vector<const CLitKAssyGroup*> targets = GetTargets(callout);
    // The other parts of the line still needed it.
    if (targets.empty()) return lines.m_leaving.contains(GetShownNumber(callout));
    if (!AreTakenOut(targets, removal)) return false;
    const std::uint32_t level = GetNumberedLevel(callout);
    return std::ranges::none_of(targets, [&](const CLitKAssyGroup* target) {
        const CLitKAssyGroup* const numbered = FindGroupAbove(target, level);
        return numbered && lines.m_staying.contains(numbered->GetBomId());
    });
}

std::vector<CLitAssyNode*> FindCalloutsOf(CLitVornic& core, const CLitCmdChangeActors& removal) {
    CLitSceneManager& scene = *core.GetSceneManager();
    // Sub-assemblies have lines, too.
    std::vector<CLitKAssyGroup*> groups;
    scene.ListAssyGroups(groups);
    Lines lines;
    for (const CLitKAssyGroup* const group : groups)
        if (!group->IsSpecialActor() && !group->GetBomId().isEmpty())
            (removal.IsTakenOut(group) ? lines.m_leaving : lines.m_staying)
                .insert(group->GetBomId());
    lines.m_leaving -= lines.m_staying;
    std::vector<CLitAssyNode*> callouts;
    for (CLitActor* const text : scene.GetActors(LitActorCategory::LIT_TEXTS))
        if (text->IsCallout() && LosesItsParts(*text, removal, lines)) callouts.push_back(text);
    return callouts;
}

/// The view says which parts alone are seen, and those are taken out.
bool LosesAllItShows(CLitView& view, const CLitCmdChangeActors& removal) {
    const auto& applied = view.m_applied;
    if (!applied.m_bObject || !applied.m_bVisibility || applied.m_bSelection) return false;
    bool hasShown = false;
    for (const LitVisibility state : {LIT_LIVING, LIT_GHOSTLY}) {
        const CLitView::State& shown = view.GetActorState(state, true);
        if (!shown.m_handles.empty()) return false;
        for (const auto& object : shown.m_objects.GetAll()) {
            if (object->IsSpecialActor()) continue;
            if (!removal.IsTakenOut(object.get())) return false;
            hasShown = true;
        }
    }
    return hasShown;
}

/// What is left may lie beside the picture.
class ShowRest final : public LitReturnToView {
public:
    ShowRest(CLitVornic& core, CLitNavigator& navigator)
        : LitReturnToView(navigator), m_core(core) {}

    std::size_t GetObjectSize() const override { return sizeof(ShowRest); }

private:
    void ChangeView() override {
        m_core.GetSceneManager()->GetSceneRoot();
        if (m_navigator->MissesScene()) m_navigator->ZoomAll(*m_navigator->GetCamera());
    }

    CLitVornic& m_core;
};

/// Views that came with linked products go with them. So do those that show nothing without the
/// assemblies that somebody deletes: a product may have become the document's own. What a seen one
/// had hidden is there again: the animation has its turn. True if somebody deletes assemblies, and
/// parts stay.
bool AddRemovalOfViews(CLitCmdComposite& step, const CLitVornic& core,
                       const CLitCmdChangeActors& removal) {
    std::vector<CLitKAssyGroup*> groups;
    core.GetSceneManager()->ListAssyGroups(groups);
    QSet<QString> brought;
    bool takesAssembly = false, leavesPart = false;
    for (const CLitKAssyGroup* const group : groups) {
        const bool isTakenOut = removal.IsTakenOut(group);
        if (isTakenOut) brought += group->GetInstanceContent();
        takesAssembly |= isTakenOut && !group->IsActor();
        leavesPart |= !isTakenOut && group->IsActor() && !group->IsSpecialActor();
    }
    // Whoever empties the document, as pages do part by part, fills it again.
    const bool cleansUp = takesAssembly && leavesPart && !platform::Unattended::isScriptAtWork();
    LitRef<CLitCmdChangeListViews> views;
    for (const LitRef<CLitView>& view : core.GetViewportManager()->GetViews()) {
        if (!brought.contains(view->GetName()) && !(cleansUp && LosesAllItShows(*view, removal)))
            continue;
        if (view.get() == core.GetCurrentView() && core.GetKeyframer()) {
            const auto leave =
                LitMake<CLitCmdChangeTimePos>(LitRef<CLitKeyframer>(core.GetKeyframer()));
            leave->SetFrame(std::int32_t(core.GetKeyframer()->GetTime()));
            step.AddCommand(leave);
        }
        if (!views) views = LitMake<CLitCmdChangeListViews>(core.GetViewportManager());
        views->RemoveView(view.get());
    }
    step.AddCommand(views);
    return cleansUp;
}

/// Nothing is left to play but labels of what is taken out: the animation's steps name nothing any
/// more.
void AddRemovalOfMarkers(CLitCmdComposite& step, const CLitVornic& core,
                         const CLitCmdChangeActors& removal) {
    CLitKKeyframer* const keyframer = core.GetKeyframer();
    if (!keyframer || keyframer->GetLastKeyTime() <= 0) return;
    const auto isLeft = [&removal](const LitRef<CLitModifiable>& object) {
        if (object->GetLastKeyTime() <= 0) return false;
        auto* const group = dynamic_cast<CLitKAssyGroup*>(object.get());
        if (!group || removal.IsTakenOut(group)) return !group;
        if (group->IsCameraActor()) return true; // its tour still plays
        const std::vector<const CLitKAssyGroup*> targets = GetTargets(*group);
        return targets.empty() || !AreTakenOut(targets, removal);
    };
    if (std::ranges::any_of(keyframer->GetAnimatedObjects(), isLeft)) return;
    const auto markers = LitMake<CLitCmdChangeMarkers>(LitRef<CLitKeyframer>(keyframer));
    for (const auto& [time, marker] : keyframer->GetMarkers())
        markers->RemoveMarker(marker.get());
    if (!markers->IsEmpty()) step.AddCommand(markers);
}

/// What is drawn on a panel is nowhere without it.
void RemoveMarks(CLitCmdChangeActors& removal, CLitSceneManager& scene) {
    std::vector<CLitAssyNode*> marks;
    for (CLitActor* const actor : scene.GetActors(LitActorCategory::LIT_SPECIAL)) {
        const CLitAnchor* const anchor =
            actor->IsPolylineKind() && actor->Is2dOverlay() ? actor->FindAnchor(0) : nullptr;
        const auto* const panel =
            anchor ? dynamic_cast<const CLitKAssyGroup*>(anchor->GetOwner()) : nullptr;
        if (panel && removal.IsTakenOut(panel)) marks.push_back(actor);
    }
    removal.RemoveActors(marks);
}

} // namespace

void LitAddRemoval(CLitCmdComposite& step, CLitVornic& core,
                   const std::vector<CLitAssyNode*>& objects) {
    const auto removal = LitMake<CLitCmdChangeActors>(&core);
    removal->RemoveActors(objects);
    if (removal->IsEmpty()) return;
    removal->RemoveActors(FindCalloutsOf(core, *removal));
    RemoveMarks(*removal, *core.GetSceneManager());
    // Not what has to stay.
    const std::vector<CLitActor*> actors = removal->GetRemoved();
    const std::vector<CLitAssyNode*> gone(actors.begin(), actors.end());
    CameraLeaving(core, gone).AddCommandsTo(step);
    const bool cleansUp = AddRemovalOfViews(step, core, *removal);
    // The removal then leads to where the shorter animation ends.
    if (cleansUp) AddRemovalOfMarkers(step, core, *removal);
    step.AddCommand(removal);
    CLitViewport* const viewport = core.GetCurrentViewport();
    if (cleansUp && viewport && viewport->GetCamera())
        step.AddCommand(LitMake<ShowRest>(core, *viewport->GetNavigator()));
    for (CLitAssyNode* const actor : gone)
        if (auto* const capture = dynamic_cast<CLitIUpdatableCapture*>(actor))
            capture->ReleaseView(step, gone);
}

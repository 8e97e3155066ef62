/*
 * Carries a document through its changes of state: switching between animation and view mode,
 * writing its managers to a file, and emptying it. SetMode records a history step and then calls
 * ChangeMode, which sets the mode, lets ApplyMode adapt the keyframer and the views, and tells
 * observers before and after. These paths share m_capturedView: while it is set, the animation's
 * own view is put aside, and ReturnToAnimation shows it again. Managers are fetched from their
 * slots at each use, since a slot can be replaced or left empty.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitRestingValues.h"
#include "engine/animation/LitUntrackedChange.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdChangeTimePos.h"
#include "engine/commands/views/LitCmdChangeView.h"
#include "engine/document/core/LitIBOM.h"
#include "engine/document/core/LitIMagnetAligner.h"
#include "engine/document/core/LitProjectPropSet.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/managers/LitSelectionHotSpotManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitIObsViewportManager.h"
#include "engine/viewport/LitKeptValues.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitViewManager.h"
#include "platform/Xml.h"

#include <set>

// A request for the present mode counts as no change, so it causes neither a history step nor a
// notification. ChangeMode relies on this check, because ApplyMode uses the viewport and scene
// managers without testing them.
bool CLitVornic::CanChangeMode(LitVornicMode mode) const {
    return mode != m_nMode && GetCurrentViewport() && GetSceneManager() &&
           GetSceneManager()->GetScene();
}

void CLitVornic::SetMode(LitVornicMode mode) {
    // Animation mode is on already, but a view is shown over it. CanChangeMode would refuse this
    // request, so the return is made as a time step to the present frame.
    if (mode == LitVornicMode::LIT_ANIMATION_MODE && IsViewInAnimation() && GetKeyframer()) {
        // It has its turn again, as when the time moves.
        const auto step = LitMake<CLitCmdChangeTimePos>(LitRef<CLitKeyframer>(GetKeyframer()));
        step->SetFrame(std::int32_t(GetKeyframer()->GetTime()));
        return step->Push();
    }
    if (!CanChangeMode(mode)) return;
    // The step only records the change, which ChangeMode makes below. Without a command manager
    // the mode still changes, but leaves no history step.
    if (CLitCommandManager* const commands = GetCommandManager()) {
        const auto step = LitMake<CLitCmdChangeView>(GetCurrentViewport());
        step->SetMode(mode);
        commands->PushCommand(step, false);
    }
    ChangeMode(mode);
}

void CLitVornic::ChangeMode(LitVornicMode mode, const LitForwardRef<CLitView>& animation) {
    // Tested again, since commands come here directly and not through SetMode.
    if (!CanChangeMode(mode)) return;
    m_nMode = mode;
    const LitVornicMode* const newMode = &m_nMode;
    Send(&CLitIObsVornic::OnModeChanged, this, newMode);
    // Has to precede ApplyMode: on the way to view mode a view set here keeps it from capturing
    // the present one, and on the way to animation mode this is the view that ReturnToAnimation
    // applies.
    if (animation) m_capturedView = animation;
    ApplyMode(false);
    // The aligner, the selection and the properties follow ApplyMode, so that they meet the scene
    // as the new mode shows it.
    if (auto* magnets = GetInterface<CLitIMagnetAligner>()) magnets->ResetAttachments();
    if (CLitKSelectionManager* selection = GetSelectionManager()) selection->RefreshSelection();
    if (CLitKPropertyManager* properties = GetPropertyManager()) properties->RefreshSelection();
    Send(&CLitIObsVornic::OnModeApplied, this, newMode);
}

// Expects m_nMode to hold the new mode already. With keepView, entering view mode captures
// nothing, which suits VisitAnimationMode, as it puts back the views that it saved itself.
void CLitVornic::ApplyMode(bool keepView) {
    CLitKKeyframer* const keyframer = GetKeyframer();
    if (m_nMode == LitVornicMode::LIT_VIEW_MODE) {
        if (keyframer) {
            // Read before it is overwritten. If the switch was false, false is kept here, true
            // holds during view mode, and the other branch sets false again.
            m_bAnimationKeepPosition = keyframer->IsKeepingPosition();
            keyframer->SetKeepPosition(true);
            keyframer->Stop();
        }
        // A view that is put aside already stays, because it is the animation's state, while the
        // viewport may be showing another view over it.
        if (!keepView && !m_capturedView) m_capturedView = GetViewportManager()->CaptureView();
    } else {
        // Works only because m_nMode is animation mode by now, which IsViewInAnimation asks for.
        // The view returns before the keyframer applies its time on top of it.
        ReturnToAnimation();
        if (keyframer) {
            keyframer->SetKeepPosition(m_bAnimationKeepPosition);
            // Not the camera through which the user has seen it last.
            const LitUntrackedChange untracked(keyframer, false);
            // The guard above lasts to the end of this block, so the camera's reset and the time
            // change both run under it.
            const CLitViewport* const viewport = GetCurrentViewport();
            if (CLitCameraActor* const camera = viewport ? viewport->GetCameraActor() : nullptr)
                for (const std::int32_t id : LitGetRestingIds(*camera))
                    camera->ResetToNeutral(id);
            keyframer->ApplyTimeChange(-1, keyframer->GetTime());
        }
    }
    // Where a part has stayed, nothing else tells its path of the other mode.
    for (CLitActor* const actor : GetSceneManager()->GetActors(LitActorCategory::LIT_SPECIAL))
        if (actor->HasKind(LIT_KIND_PATH)) actor->UpdateFromAnchors();
}

// A second call with true keeps the first capture, since by then the viewport may show the other
// view instead of the animation. False drops the capture without applying it.
void CLitVornic::SetViewInAnimation(bool on) {
    if (!IsAnimationMode() || on == bool(m_capturedView)) return;
    m_capturedView = on ? GetViewportManager()->CaptureView() : nullptr;
}

void CLitVornic::ReturnToAnimation() {
    if (!IsViewInAnimation()) return;
    // Emptied before the view is applied, so that a call arriving meanwhile finds nothing put
    // aside and returns at once.
    const LitForwardRef<CLitView> view = std::exchange(m_capturedView, nullptr);
    // As it rests, whatever the view over it has been, and whatever was undone since.
    GetSceneManager()->RecordVisibilityAtRest(*view);
    GetViewportManager()->ApplyView(view);
}

void CLitVornic::VisitAnimationMode(const std::function<void()>& work) {
    const bool isAnimationMode = IsAnimationMode();
    // If the animation is what is shown, or there is no viewport, the work runs directly, with
    // nothing to save or restore.
    if ((isAnimationMode && !m_capturedView) || !GetCurrentViewport()) return work();
    auto* const viewNews =
        dynamic_cast<CLitDispatcher<CLitIObsViewportManager>*>(GetObject<CLitViewportManager>());
    const LitKeptValues values(*this);
    if (viewNews) viewNews->Lock();
    // All three are taken before the first switch: ReturnToAnimation empties m_capturedView, and
    // the work may change m_currentView.
    const LitForwardRef<CLitView> shown = GetViewportManager()->CaptureView();
    const LitForwardRef<CLitView> current = m_currentView;
    const LitForwardRef<CLitView> putAside = m_capturedView;
    if (isAnimationMode) {
        ReturnToAnimation();
    } else {
        // Set directly instead of through ChangeMode, which would notify observers of a mode that
        // lasts only for this visit.
        m_nMode = LitVornicMode::LIT_ANIMATION_MODE;
        ApplyMode(false);
    }

    work();

    if (!isAnimationMode) {
        m_nMode = LitVornicMode::LIT_VIEW_MODE;
        ApplyMode(true);
    }
    GetViewportManager()->ApplyView(shown);
    // Written after ApplyMode and ApplyView, so that whatever those calls did to the two members
    // is overwritten.
    m_capturedView = putAside;
    m_currentView = current;
    if (viewNews) viewNews->Unlock();
}

/// The name of the manager's section in a document, whichever program writes it.
static QString GetSectionName(std::size_t place, const CLitObject& manager) {
    // These two slots have fixed names, whatever class fills them. For the others the name follows
    // the class of the object that is in the slot now.
    if (place == LitManagers::PLACE<CLitSceneManager>) return QStringLiteral("CLitSceneManager");
    if (place == LitManagers::PLACE<CLitKUnitManager>) return QStringLiteral("CLitUnitManager");
    return manager.GetClassName();
}

// Compares with the names that WriteManagers uses, so a section leads back to the manager that
// wrote it. If two managers share a name, the one built earlier is found.
CLitManager* CLitVornic::FindManager(const QString& section) const {
    for (std::size_t place = 0; place < m_managers.size(); ++place) {
        CLitObject* const object = m_managers[place].m_object.get();
        if (object && GetSectionName(place, *object) == section)
            return dynamic_cast<CLitManager*>(object);
    }
    return nullptr;
}

void CLitVornic::WriteManagers(const platform::XmlElement& element,
                               CLitSaveContext* context) const {
    // Starts with the sections that the element has and grows with each one written. So the two
    // managers written first are passed over when the loop below reaches their slots.
    std::set<QString> written;
    for (const platform::XmlElement& section : element.children("Server"))
        written.insert(section.attribute("Type"));
    const auto write = [&](std::size_t place) {
        auto* const manager = dynamic_cast<CLitManager*>(m_managers[place].m_object.get());
        if (!manager) return;
        const QString name = GetSectionName(place, *manager);
        if (!written.insert(name).second) return;
        const platform::XmlElement section = element.appendElement("Server");
        section.setAttribute("Type", name);
        // The manager is written as initialised even if it isn't, and gets its own state back
        // afterwards.
        const bool initialised = manager->IsInitialised();
        manager->SetInitialised(true);
        manager->WriteXml(section, context);
        manager->SetInitialised(initialised);
    };
    // The file and its units stand before what is told in them.
    write(LitManagers::PLACE<CLitIOManager>);
    write(LitManagers::PLACE<CLitKUnitManager>);
    for (std::size_t place = 0; place < m_managers.size(); ++place)
        write(place);
}

// Callers should ask each time instead of keeping the path: if the folder can't be restored, a new
// one is made and its path replaces the former.
QString CLitVornic::GetWorkFolder() {
    // Somebody may have deleted it. What lay there comes back before the document is saved.
    if (m_workFolder.isEmpty() || !CLitIO::RestoreWorkFolder(m_workFolder))
        m_workFolder = GetIOManager()->CreateWorkFolder(m_documentPath);
    return m_workFolder;
}

// The document's own set also serves when the project's object is no CLitProjectPropSet.
// SetProjectSet can change which set is meant, so the reference shouldn't be kept across it.
CLitProjectPropSet& CLitVornic::GetProjectOptions() {
    if (auto* project = dynamic_cast<CLitProjectPropSet*>(m_projectSet.GetObject().get()))
        return *project;
    return *m_projectOptions;
}

void CLitVornic::SetCurrentWidgetDepth(std::int32_t depth) {
    m_nWidgetDepth = depth;
    // Told after the depth is stored, since the call doesn't carry the value.
    if (auto* bom = GetInterface<CLitIBOM>()) bom->UpdateImageDepth();
}

// Removes the content but leaves the managers in their slots. Whatever refers to the content lets
// go first, then the tree is taken down, and the geometry is purged last.
void CLitVornic::EmptyDocument() {
    CLitKKeyframer* const keyframer = GetKeyframer();
    if (keyframer) keyframer->Interrupt();
    if (CLitCommandManager* commands = GetCommandManager()) commands->ClearHistory();
    if (CLitIOManager* const io = GetIOManager()) io->SetComplete(true);
    if (CLitLoadOnDemandManager* const loader = GetLoadOnDemandManager()) {
        loader->m_bKnowsProducts = true;
        loader->m_unseen.clear();
    }
    // The core's own references go before the scene does, so that they don't hold on to its views
    // and actors.
    m_capturedView = nullptr;
    m_currentView = nullptr;
    m_toggledActors.clear();
    if (CLitViewManager* const views = GetViewManager()) views->m_shownForLook = {};
    if (CLitKSelectionManager* selection = GetSelectionManager()) selection->ReleaseObjects();
    if (CLitSelectionHotSpotManager* hotSpots = GetHotSpotManager()) hotSpots->Clear();
    if (CLitViewportManager* const viewports = GetViewportManager())
        viewports->ReleaseViewsAndPlanes();
    if (keyframer) {
        keyframer->ClearTouchedObjects();
        keyframer->ClearAllTracks(false);
    }
    if (CLitKPropertyManager* properties = GetPropertyManager()) properties->Clear();

    CLitSceneManager* const scene = GetSceneManager();
    if (!scene) return;
    scene->ReleaseObjects();
    if (CLitViewportManager* const viewports = GetViewportManager())
        viewports->ClearVisibilitySets();
    // A child goes when it is out of the tree, and finds all managers still there.
    if (const LitRef<CLitKAssyRoot> root = scene->GetAssyRoot()) {
        // The first child is asked for anew each time, so the loop never steps on from a node that
        // is already removed. The reference holds the child until RemoveChild has returned.
        while (const LitRef<CLitAssyNode> child = root->GetFirstChild())
            root->RemoveChild(child.get());
        // The root keeps what has changed until it is told.
        root->PublishChanges();
    }
    // Comes after the tree is emptied, when the removed nodes no longer stand in it with their
    // geometry. A server of another class is left alone.
    if (auto* server = dynamic_cast<CLitObjGlobalServer*>(GetObject<CLitAObjGlobalServer>()))
        server->PurgeGeometry();
}

// Null without a viewport manager as well as without a current viewport, so callers need a single
// test for both.
CLitViewport* CLitVornic::GetCurrentViewport() const {
    CLitViewportManager* const viewports = GetViewportManager();
    return viewports ? viewports->GetCurrentViewport() : nullptr;
}

CLitViewport* CLitVornic::GetMainViewport() const {
    CLitViewportManager* const viewports = GetViewportManager();
    return viewports ? viewports->GetMainViewport() : nullptr;
}

CLitViewport* CLitVornic::GetFirstViewport() const {
    CLitViewportManager* const viewports = GetViewportManager();
    return viewports ? viewports->GetFirstViewport() : nullptr;
}

CLitViewport* CLitVornic::GetPointerViewport() const {
    CLitViewportManager* const viewports = GetViewportManager();
    return viewports ? viewports->GetPointerViewport() : nullptr;
}

CLitViewportPropSet* CLitVornic::GetViewportSettings() const {
    CLitViewportManager* const viewports = GetViewportManager();
    return viewports ? viewports->GetSettings() : nullptr;
}

void CLitVornic::RedrawAll() {
    if (CLitViewportManager* const viewports = GetViewportManager())
        viewports->RedrawAll(LIT_REDRAW_FULL);
}

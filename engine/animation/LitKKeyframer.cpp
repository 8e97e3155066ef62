/*
 * Ties the playback of the base timeline to a document's viewports, selection, history and marker
 * pictures. A time change runs through ApplyTimeChangeToSet, which lets the base class write the
 * track values while m_bEvaluating is set and then draws according to whether the timeline plays,
 * captures or rests. OnPropertiesChanged reads the same flag to tell those values from edits.
 * Marker pictures follow m_thumbnails: edits make them due again, and MakeMarkerThumbnails moves
 * the timeline to each marker and back. The timer repeats the course that Start has kept.
 */
#include "engine/animation/LitKKeyframer.h"

#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdMoveKeys.h"
#include "engine/document/core/LitManagerRegistrar.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/render/images/LitTexture.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/settings/profiles/LitVideoCameraManager.h"
#include "engine/viewport/LitGLProgressBar.h"
#include "engine/viewport/LitInspector.h"
#include "engine/viewport/LitKeptValues.h"
#include "engine/viewport/LitUnseen.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/viewport/LitViewTour.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/LitUntakenChanges.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewPicture.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitProp.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/services/LitAppInfo.h"
#include "platform/Input.h"
#include "platform/Prompts.h"
#include "platform/Timers.h"

#include <QGuiApplication>
#include <QScopedValueRollback>
#include <QScopeGuard>

#include <algorithm>
#include <optional>

namespace {

constexpr int AUTO_PLAY_DELAY = 2000; // ms
constexpr int THUMBNAIL_WIDTH = 128;
constexpr int THUMBNAIL_HEIGHT = 90;

const LitManagerRegistrar<CLitKKeyframer, CLitIObsKeyframer> s_keyframerRegistrar;

/// Whether the node or one above it is in the set.
bool IsBelow(CLitAssyNode* node, const std::set<CLitKAssyGroup*>& groups) {
    for (; node; node = node->GetParent())
        if (groups.count(node->AsKGroup())) return true;
    return false;
}

/// The pictures of markers follow a person's steps. Pages may change things all the time.
bool IsPersonAtWork(const CLitVornic* core) {
    const CLitCommandManager* const history = core ? core->GetCommandManager() : nullptr;
    return history && history->GetRunning() && !core->IsChangingView() &&
           !platform::Unattended::isScriptAtWork();
}

// An empty list has no parts: all_of holds for it, and the negation gives false.
bool HasParts(const std::vector<CLitActor*>& actors) {
    return !std::ranges::all_of(actors, &CLitActor::IsSpecialActor);
}

/// Annotations are hardly seen in a small picture, and people write many in a row.
bool ShowInPictures(const CLitPropertyMap& changes) {
    // An object that is neither a group nor a texture leaves the list of values empty, so it
    // counts only if it is a setting.
    return std::ranges::any_of(changes.GetObjectSets(), [](const auto& change) {
        const auto& [object, set] = change;
        const auto* const group = dynamic_cast<const CLitKAssyGroup*>(object.get());
        const bool isPart = group ? !group->IsSpecialActor()
                                  : dynamic_cast<const CLitTexture*>(object.get()) != nullptr;
        std::vector<CLitProperty*> values;
        if (isPart && set) set->GetProperties(values);
        return LitIsSetting(*object) ||
               std::ranges::any_of(values, [&object](const CLitProperty* value) {
                   return LitShowsInPicture(*object, *value);
               });
    });
}

/// Where nothing moves the camera, the user may look at a detail for the moment.
void LookFromStart(const CLitViewport& viewport) {
    CLitNavigator& navigator = *viewport.GetNavigator();
    if (CLitCameraActor* const camera = viewport.GetCameraActor())
        navigator.FollowCamera(*camera, dynamic_cast<CLitPropLocation*>(
                                            camera->MakeLocationModifier()->GetProperty()));
    // Comes after the camera has been followed, so that the scene is zoomed into view only if it
    // is still missed from there.
    if (navigator.MissesScene()) navigator.ZoomAll(*navigator.GetCamera());
}

// An object that doesn't say what kind of key owner it is counts as an ordinary one.
LitKeyOwnerKind GetKeyOwnerKind(const CLitModifiable& object) {
    const auto* const owner = dynamic_cast<const CLitIKeyOwner*>(&object);
    return owner ? owner->GetKeyOwnerKind() : LIT_KEYS_OF_OBJECTS;
}

bool HasKeyIn(const CLitModifiable& object, std::int32_t first, std::int32_t last,
              const std::set<std::int32_t>* propertyIds) {
    for (const auto& [id, track] : object.GetTracks()) {
        if (!track->GetKeyMap() || (propertyIds && !propertyIds->count(id))) continue;
        const CLitKeyMap::Keys& keys = track->GetKeyMap()->GetKeys();
        // The first key at or after the start decides, and both ends belong to the range. With
        // keys at 0 and 30 and a range from 10 to 20, the key found is 30, which is past the end,
        // so this track has none.
        const auto key = keys.lower_bound(first);
        if (key != keys.end() && key->first <= last) return true;
    }
    return false;
}

} // namespace

CLitKKeyframer::CLitKKeyframer()
    : m_timers(std::make_unique<platform::Timers>([this](int number) { OnTimer(number); })) {
    const CLitVornicPreferences& defaults = CLitVornicPreferences::GetInstance();
    SetFPS(defaults.GetFps());
    SetInterFramesMax(defaults.GetInterFrames());
}

CLitKKeyframer::~CLitKKeyframer() = default;

void CLitKKeyframer::Start(bool stopAtMarker, bool reverse, std::int32_t startFrame,
                           std::int32_t endFrame) {
    // A call during playback leaves the course alone, so the timer later repeats the playback that
    // was really begun.
    if (!IsRunning()) m_course = {stopAtMarker, reverse, startFrame, endFrame};
    CLitKeyframer::Start(stopAtMarker, reverse, startFrame, endFrame);
}

void CLitKKeyframer::EndPlayback() {
    // Who hears of it may close the document.
    const LitRef<CLitVornic> core = GetVornic();
    CLitKeyframer::EndPlayback();
    // Works on the held reference and asks no member for the document, which may be gone from here
    // by now.
    if (core) core->RedrawAll();
}

void CLitKKeyframer::StartAgain(bool stopAtMarker, bool reverse) {
    // With the last key at 100 and the next marker at 150, playback at frame 100 goes on to the
    // marker if it is to stop there; without that it begins anew. Reverse playback has nothing
    // left at frame 0 and jumps to the end first.
    const std::int32_t end = std::max(GetLastKeyTime(), stopAtMarker ? GetNextMarkerTime() : 0);
    if (!reverse && GetTime() >= float(end))
        GoToStart();
    else if (reverse && GetTime() <= 0)
        GoToEnd();
    Start(stopAtMarker, reverse);
}

void CLitKKeyframer::ApplyTimeChangeToSet(const CLitModifiableSet& objects, float oldTime,
                                          float newTime) {
    // An unchanged time evaluates nothing. A caller that needs the values written again at the
    // same frame has to pass another old time, as MoveUnseen does.
    if (oldTime == newTime) return;
    {
        // The flag goes back to its former value when this block ends, before the selection is
        // refreshed and anything is drawn, so changes from there on count as edits again.
        const QScopedValueRollback evaluating(m_bEvaluating, true);
        CLitKeyframer::ApplyTimeChangeToSet(objects, oldTime, newTime);
    }
    CLitVornic* const core = GetVornic();
    if (!core || IsPausing()) return;
    if (CLitKSelectionManager* selection = core->GetSelectionManager())
        selection->RefreshSelection();
    CLitViewportManager* const viewports = core->GetViewportManager();
    if (!viewports) return;
    // Running comes before capturing: the settings of the video camera are used only for time
    // changes made while the timeline isn't playing.
    if (IsRunning())
        viewports->DrawAll();
    else if (m_bCapturing)
        DrawForVideo();
    else
        viewports->RedrawCurrent(LIT_REDRAW_FULL);
}

// Needs a document with a viewport manager, which ApplyTimeChangeToSet has checked. Without a
// current video profile nothing is drawn.
void CLitKKeyframer::DrawForVideo() {
    CLitVideoCameraManager* const manager = GetVornic()->GetVideoCameraManager();
    const CLitVideoCameraProperties* const video = manager ? manager->GetCurrentProfile() : nullptr;
    if (!video) return;
    CLitViewportManager& viewports = *GetVornic()->GetViewportManager();
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    // The preferences are one shared instance, so what is changed for this picture is read first
    // and written back after drawing. A return added in between would leave the user with the
    // video's settings.
    const bool onIdle = preferences.GetAntiAliasingOnIdle();
    preferences.SetAntiAliasingOnIdle(false);
    if (!video->GetVideoCameraAA()) {
        viewports.RedrawCurrent(LIT_REDRAW_FULL);
    } else {
        const auto type = preferences.GetAntiAliasingType();
        const auto passes = preferences.GetAntiAliasingNbPass();
        const auto depth = preferences.GetAntiAliasingJitteringFactor();
        // Only type 1 brings its own number of passes and depth. With another type the picture is
        // still drawn in high quality, but with the user's own values.
        if (video->GetVideoCameraAAType() == 1) {
            preferences.SetAntiAliasingType(1);
            preferences.SetAntiAliasingNbPass(std::uint32_t(video->GetVideoCameraAAPassNumber()));
            preferences.SetAntiAliasingJitteringFactor(video->GetVideoCameraAADepth());
        }
        viewports.RedrawCurrent(LIT_REDRAW_HIGH_QUALITY);
        preferences.SetAntiAliasingType(type);
        preferences.SetAntiAliasingNbPass(passes);
        preferences.SetAntiAliasingJitteringFactor(depth);
    }
    preferences.SetAntiAliasingOnIdle(onIdle);
}

CLitModifiable* CLitKKeyframer::GetLastToApply() const {
    CLitSceneManager* const scene = GetVornic() ? GetVornic()->GetSceneManager() : nullptr;
    return scene ? scene->GetAssyRoot() : nullptr;
}

void CLitKKeyframer::ArmAutoPlay() {
    if (GetVornic() && GetVornic()->GetCurrentViewport())
        m_timers->start(s_nAutoPlayTimer, AUTO_PLAY_DELAY);
}

void CLitKKeyframer::DisarmAutoPlay() {
    m_timers->stop(s_nAutoPlayTimer);
    // The queries are told even if the timer wasn't running, so this also serves to end a playback
    // that has already begun.
    if (CLitQueryManager* const queries = GetVornic() ? GetVornic()->GetQueryManager() : nullptr)
        queries->LeavePlayback();
}

bool CLitKKeyframer::IsAutoPlayArmed() const { return m_timers->isRunning(s_nAutoPlayTimer); }

void CLitKKeyframer::OnTimer(int number) {
    // A busy user leaves the timer as it is. Otherwise it is stopped before Start, so that arming
    // it once begins one playback.
    if (number != s_nAutoPlayTimer || IsUserBusy()) return;
    DisarmAutoPlay();
    Start(m_course.m_bStopAtMarker, m_course.m_bReverse, m_course.m_nStart, m_course.m_nEnd);
}

bool CLitKKeyframer::IsUserBusy() const {
    const CLitKSelectionManager* const selection =
        GetVornic() ? GetVornic()->GetSelectionManager() : nullptr;
    // The left and right mouse buttons count as holding something, the middle one doesn't.
    return IsInDialogOrMenu() || IsInPlayer(platform::typedField()) ||
           (selection && selection->GetTextEditing()) ||
           QGuiApplication::mouseButtons() & (Qt::LeftButton | Qt::RightButton);
}

bool CLitKKeyframer::OnKey(int key) {
    // Outside embedded players, or at rest, the key is left to others.
    if (!CLitAppInfo::Instance().IsEmbeddedControl() || !IsRunning()) return false;
    // The listed keys neither stop the animation nor are taken. Escape isn't among them, so it
    // ends the playback and gives true.
    switch (key) {
    case Qt::Key_Control:
    case Qt::Key_Alt:
    case Qt::Key_Shift:
    case Qt::Key_Space:
    case Qt::Key_Up:
    case Qt::Key_S:
    // Their presses have started it.
    case Qt::Key_P:
    case Qt::Key_Return:
    case Qt::Key_Enter:
        return false;
    default:
        Stop(true);
        return true;
    }
}

// Switching it off leads to DUE_AS_OPENED rather than DUE. The kept state is dropped either way,
// so that KeepStateForThumbnails can take a fresh one.
void CLitKKeyframer::SetThumbnailsDone(bool on) {
    m_thumbnails = on ? DONE : DUE_AS_OPENED;
    m_thumbnailState = nullptr;
}

void CLitKKeyframer::DropMarkerThumbnails() {
    for (const auto& [time, marker] : GetMarkers())
        marker->SetThumbnail(nullptr);
    // Pictures that are still due as opened stay so: only finished ones become DUE, and for those
    // no state is kept, so they show the document as it is when they are made.
    if (m_thumbnails == DONE) m_thumbnails = DUE;
}

void CLitKKeyframer::KeepStateForThumbnails() {
    // The first state wins: later calls don't replace it, however much the document has changed
    // since. In the state DUE nothing is captured.
    if (m_thumbnails == DUE_AS_OPENED && !m_thumbnailState && !GetMarkers().empty())
        m_thumbnailState = GetVornic()->GetViewportManager()->CaptureView().get();
}

void CLitKKeyframer::MakeMarkerThumbnails(bool missingOnly) {
    CLitVornic* const core = GetVornic();
    CLitViewport* const viewport = core ? core->GetCurrentViewport() : nullptr;
    // Leaves before m_thumbnails is touched, so the pictures stay due until there is a viewport to
    // take them in.
    if (!viewport || !viewport->GetCamera() || !core->GetSceneManager()) return;
    // Holds references of its own, because observers are told and other windows are painted
    // between the pictures, and the timeline's markers may change meanwhile.
    std::vector<LitRef<CLitMarker>> markers;
    for (const auto& [time, marker] : GetMarkers())
        if (!missingOnly || !marker->GetThumbnail()) markers.push_back(marker);
    // Counts as done from the start. If something drops the pictures during the work,
    // DropMarkerThumbnails sets DUE, and a successful end doesn't write over it. An interrupted
    // one puts the former state back.
    const auto due = std::exchange(m_thumbnails, DONE);
    if (markers.empty()) return;

    if (IsRunning()) Stop(false);
    // The user may have turned away from where the animation has the camera.
    CLitNavigator& navigator = *viewport->GetNavigator();
    // The view is read once, before the first picture, and each call of photograph returns to it.
    const CLitNavigator::View view = navigator.GetView();
    CLitViewportManager& viewports = *core->GetViewportManager();
    const auto photograph = [&](const std::vector<LitRef<CLitMarker>>& some) {
        const LitUnseen unseen;
        bool done = false;
        viewport->SaveZoom();
        core->VisitAnimationMode([&] {
            // Declared inside the visit, so the tour is over before the user's view and zoom are
            // set back below. Missing pictures show the kept state or else the scene from its
            // camera; a full renewal takes the view as the user has it.
            std::optional<LitViewTour> tour;
            if (missingOnly && m_thumbnailState)
                tour.emplace(*core).Show(m_thumbnailState);
            else if (missingOnly)
                LookFromStart(*viewport);
            done = PhotographMarkers(some, missingOnly);
        });
        navigator.SetView(view);
        viewport->RestoreZoom();
        // A full renewal that was broken off has already given some markers new pictures, so
        // observers hear of it too. An interrupted quiet one has changed nothing.
        if (done || !missingOnly) Send(&CLitIObsKeyframer::OnMarkersChanged, this, GetMarkers());
        return done;
    };
    // One by one, so that the user can go on. Nothing that is painted in between tells of a marker.
    const auto photographUnlessNeeded = [&](const LitRef<CLitMarker>& marker) {
        if (!photograph({marker})) return false;
        viewports.PaintOtherWindows();
        return true;
    };
    // The quiet way ends at the first marker that fails. If the user acts before the third of
    // three, two keep their new pictures, everything is due again, and the next call with
    // missingOnly takes just the third.
    if (missingOnly ? std::ranges::all_of(markers, photographUnlessNeeded) : photograph(markers)) {
        m_thumbnailState = nullptr;
    } else {
        m_thumbnails = due;
        // Comes after the state is due again, since it looks at that, and before the user can go
        // on to change what the remaining pictures should show. A state that is already kept
        // stays.
        KeepStateForThumbnails();
    }
    // The bounds may have been worked out while the parts stood at the time of a marker.
    core->GetSceneManager()->InvalidateBounds();
    viewports.RedrawCurrent(LIT_REDRAW_FULL);
}

bool CLitKKeyframer::PhotographMarkers(const std::vector<LitRef<CLitMarker>>& markers,
                                       bool mayYield) {
    // Waiting input is looked at only here, not between markers. That is why the quiet way passes
    // a single marker per call, and why a false result then means that nothing has moved.
    if (mayYield && platform::actionWaiting()) return false;
    CLitVornic& core = *GetVornic();
    const LitKeptValues values(core, GetAnimatedObjects());
    // A look through the lens is no part of the animation, unless keys open it.
    CLitInspector* const lens = core.GetCurrentViewport()->GetInspector();
    const bool isLensOpen = lens && lens->IsEnabled() && !lens->HasTracks();
    if (isLensOpen) lens->SetEnabled(false);
    // A guard, so that the lens opens again on every way out, after the timeline has returned to
    // the present time.
    const auto reopenLens = qScopeGuard([&] {
        if (isLensOpen) lens->SetEnabled(true);
    });
    const float present = GetTime();
    CLitGLProgressBar progress(mayYield ? nullptr : core.GetCurrentViewport());
    float done = 0;
    bool isStopped = false;
    for (const LitRef<CLitMarker>& marker : markers) {
        // Only a full renewal listens for Escape. The markers not yet reached then keep the
        // pictures they had.
        isStopped = !mayYield && platform::escapeWaiting();
        if (isStopped) break;
        // Counts the marker that is about to be taken: of four markers, the first shows 0.25 and
        // the last 1.
        progress.Draw(++done / float(markers.size()), marker->GetLabel());
        MoveUnseen(float(marker->GetTime()));
        marker->SetThumbnail(
            core.GetViewportManager()->CapturePicture(THUMBNAIL_WIDTH, THUMBNAIL_HEIGHT));
    }
    // Also reached after Escape, so the timeline doesn't stay at a marker.
    MoveUnseen(present);
    return !isStopped;
}

void CLitKKeyframer::MoveUnseen(float time) {
    // Locks and unlocks must stay paired, so nothing may return in between. The lock is off again
    // before PhotographMarkers captures the picture.
    GetVornic()->GetViewportManager()->PushRedrawLockAll(true);
    if (time == GetTime()) {
        // The document may show something else.
        RestoreTouchedObjects();
        // With equal times ApplyTimeChangeToSet would do nothing, so -1 stands in as the old time
        // and the tracks are evaluated at this frame. The touched objects are put back first, so
        // that no edit remains in what the tracks don't cover.
        ApplyTimeChange(-1, time);
    }
    SetTimePos(time, this, true);
    GetVornic()->GetViewportManager()->PopRedrawLockAll();
}

bool CLitKKeyframer::ShowsPresentTime() const {
    return CLitKeyframer::ShowsPresentTime() && !(GetVornic() && GetVornic()->IsViewInAnimation());
}

bool CLitKKeyframer::ShowsAnimation() const {
    return !GetVornic() || !GetVornic()->GetViewOfAnimation();
}

void CLitKKeyframer::ReturnToAnimation() {
    if (GetVornic()) GetVornic()->ReturnToAnimation();
}

void CLitKKeyframer::RecordNeutral(const CLitModifiableSet& objects) {
    CLitCommandManager* const commands = GetVornic() ? GetVornic()->GetCommandManager() : nullptr;
    CLitKPropertyManager* const properties =
        GetVornic() ? GetVornic()->GetPropertyManager() : nullptr;
    // Without a history or a property manager nothing is recorded, and the caller isn't told.
    if (!commands || !properties) return;
    const auto command = LitMake<CLitCmdChangePropertyMap>(properties);
    command->SetFromObjects(objects);
    commands->PushCommand(command);
}

void CLitKKeyframer::TouchObjectsOfMap(const CLitPropertyMap& values) {
    for (const auto& [object, set] : values.GetObjectSets())
        TouchObject(object.get());
}

void CLitKKeyframer::OnPropertiesChanged(CLitObject*, CLitPropertyMap* changes) {
    if (!changes) return;
    // During playback a change can at most touch its objects. It neither drops the marker pictures
    // nor reaches LitKeepEdit.
    if (IsPlaying()) {
        if (IsTouchedWhileBusy()) TouchObjectsOfMap(*changes);
        return;
    }
    CLitVornic* const core = GetVornic();
    // In view mode, edits that the shown view isn't about change the animation.
    const bool isAnimationMode = !core || core->IsAnimationMode();
    const bool getsKeys = IsAutoKey() && !(core && LitIsViewApart(*core));
    // Touched objects are put back later, so those whose changes become keys are left out. This
    // comes before the test of m_bEvaluating: at rest, objects changed by the value of a track are
    // touched as well.
    if (!getsKeys && isAnimationMode && !IsRunning()) TouchObjectsOfMap(*changes);
    // What a track's value brings about in other properties is nobody's edit.
    if (!core || m_bEvaluating) return;
    if (IsPersonAtWork(core) && ShowInPictures(*changes)) DropMarkerThumbnails();
    LitKeepEdit(*core, *changes);
}

void CLitKKeyframer::OnActorsAdded(CLitObject*, const std::vector<CLitActor*>& actors) {
    if (IsPersonAtWork(GetVornic()) && HasParts(actors)) DropMarkerThumbnails();
}

void CLitKKeyframer::OnUpdateEnd(CLitObject*, const std::vector<CLitActor*>& loaded) {
    // Unlike the adding and removing of actors, loading counts whoever has caused it.
    if (HasParts(loaded)) DropMarkerThumbnails();
}

void CLitKKeyframer::OnActorsRemoved(CLitObject*, const std::vector<CLitActor*>& actors,
                                     const std::set<CLitKAssyGroup*>& groups) {
    if (IsPersonAtWork(GetVornic()) && HasParts(actors)) DropMarkerThumbnails();
    // Textures and the like are animated too, and hang on a group by its modifiers only.
    CLitModifiableSet removed, others;
    // Gathers first and removes at the end, because RemoveObject changes the animated objects that
    // are walked here.
    for (const LitRef<CLitModifiable>& object : GetAnimatedObjects()) {
        auto* const node = dynamic_cast<CLitAssyNode*>(object.get());
        if (!node)
            others.insert(object);
        else if (IsBelow(node, groups))
            removed.insert(object);
    }
    // The modifiers of the groups are collected only if something other than a node is animated. A
    // texture goes when a modifier found on a removed group names it as its owner.
    if (!others.empty()) {
        CLitModifierList modifiers;
        for (CLitKAssyGroup* group : groups)
            group->GetModifiers(modifiers, true);
        for (const LitRef<CLitIModifier>& modifier : modifiers)
            if (others.count(modifier->GetOwner())) removed.insert(modifier->GetOwner());
    }
    for (const LitRef<CLitModifiable>& object : removed)
        RemoveObject(object.get());
}

bool CLitKKeyframer::HasKeyAt(const CLitModifiable& object, std::int32_t time, LitKeyOwnerKind kind,
                              const std::set<std::int32_t>* propertyIds) {
    // The time is both ends of the range, so only a key at exactly this frame counts.
    return (kind == LIT_KEYS_OF_ALL || kind == GetKeyOwnerKind(object)) &&
           HasKeyIn(object, time, time, propertyIds);
}

CLitModifiableSet
CLitKKeyframer::GetObjectsWithKeysIn(std::int32_t first, std::int32_t last,
                                     const std::set<std::int32_t>* propertyIds) const {
    CLitModifiableSet objects;
    for (const LitRef<CLitModifiable>& object : GetAnimatedObjects()) {
        if (GetKeyOwnerKind(*object) != LIT_KEYS_OF_OBJECTS) continue;
        const auto* const sensor = dynamic_cast<const CLitSensor*>(object.get());
        // Only sensors have a visibility to test; other objects go straight on to their keys.
        if (sensor && sensor->GetVisibilityMode() != LIT_LIVING) continue;
        // The hint at the end makes each insertion cheap as long as the walk follows the set's own
        // order.
        if (HasKeyIn(*object, first, last, propertyIds)) objects.insert(objects.end(), object);
    }
    return objects;
}

/*
 * Turns the pointer's place on a face or an edge into a frame, and the frame into a new camera
 * view or a cutting plane. Hover and click use the same search, so the arrow shows the frame that
 * a click would take. A camera click acts on the viewport directly. A cutting plane is first set
 * up in full, then the commands that make room for it, create it, give it keys and select it are
 * gathered in one composite step and committed together.
 */
#include "engine/measurements/tools/LitQueryFaces.h"

#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/edit/LitCmdChangeSelection.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/keys/LitCmdMoveKeys.h"
#include "engine/commands/keys/LitCuttingTimes.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/commands/views/LitCmdRememberToggled.h"
#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/measurements/tools/LitPlacement.h"
#include "engine/selection/LitCompleteGroups.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitSelection.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitDrawArrow.h"
#include "engine/viewport/LitLensLook.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitUntakenChanges.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropNumerical.h"
#include "platform/Texts.h"

#include <QRandomGenerator>

#include <algorithm>

namespace {

/// At the point, with z against the direction: as a camera looks at a face, and as a cutting plane
/// keeps what lies behind it.
CLitFrame MakeInwardFrame(const sglVec3f& point, const sglVec3f& outward) {
    CLitFrame frame;
    frame.SetFromOriginAndZAxis(point, -outward);
    return frame;
}

/// Of a part or a coordinate system.
std::optional<CLitFrame> FindFaceFrame(const LitPick& pick) {
    // The pick must have an actor, which is read without a test.
    const CLitActor& actor = *pick.m_pActor;
    // Special actors are refused, except for coordinate systems that aren't grids.
    if (actor.IsSpecialActor() && (!actor.IsCoordinateSystem() || actor.IsGrid())) return {};
    // Serves as a test that the face is flat. The frame itself comes from the point and the normal
    // of the hit, so it lies where the user points and not at the origin of the plane found.
    const std::optional<LitReference> plane = LitReference::FindPlane(pick);
    if (!plane) return {};
    return MakeInwardFrame(pick.m_point, pick.m_hit.m_vNormal);
}

// An arc is tried before a line. Empty if the pick offers neither.
std::optional<CLitFrame> FindEdgeFrame(const LitPick& pick) {
    if (const std::optional<LitReference> arc = LitReference::FindArc(pick)) {
        const CLitFrame circle = arc->GetFrame();
        CLitFrame frame;
        // The circle's axis becomes y, so it lies in the plane, and the circle's y direction
        // becomes the normal. For a circle around the global z axis with its y along the global y,
        // the plane has the normal (0, 1, 0) and holds the z axis, which cuts a bore lengthwise.
        frame.SetFromYAndZAxes(circle.GetOrigin(), circle.GetZAxis(), circle.GetYAxis());
        return frame;
    }
    const std::optional<LitReference> line = LitReference::FindLine(pick);
    if (!line) return {};
    const CLitAxis axis(line->GetPoint(), line->GetFrame().GetXAxis());
    // Becomes the point of the edge's line that is closest to the line of sight through the
    // pointer, so the plane follows the mouse along the edge. It starts as the line's own point.
    sglVec3f nearest = axis.GetOrigin();
    axis.Distance(GetSeenAxis(pick.m_viewport, pick.m_mouse.m_point), &nearest);
    return MakeInwardFrame(nearest, axis.GetDirection());
}

/// Its tip touches the frame's origin and points along z. It keeps its size on the screen.
CLitQuery::Preview MakePreviewArrow(const LitPick& pick, const std::optional<CLitFrame>& frame) {
    const CLitCamera* const camera = pick.m_viewport.GetCamera();
    if (!frame || !camera) return nullptr;
    const auto arrow = LitMake<CLitDrawArrow>();
    // Taken from the camera's scale at that very point, which is what holds the size on the screen
    // steady when the camera moves nearer or away. The head follows from it: a length of 30 gives
    // a head 18 long with a radius of 10.
    arrow->m_fLength = camera->GetScaleAtPoint(frame->GetOrigin());
    arrow->m_fHeadLength = 0.6f * arrow->m_fLength;
    arrow->m_fHeadRadius = arrow->m_fLength / 3;
    // Turns z round a second time. For a face, whose frame looks inward, the arrow's own z is
    // therefore the outward normal again.
    arrow->SetWorldFrame(MakeInwardFrame(frame->GetOrigin(), frame->GetZAxis()));
    arrow->SetMaterial(LitMake<CLitMaterial>(CLitColor(128, 0, 0, 128)));
    return arrow;
}

/// Five hues in turn.
CLitColor MakePlaneColor() {
    // Counts on for the whole run of the program, over all documents.
    static int s_nPlanes = 0;
    constexpr int HUES = 5, HUE_STEP = 50, LIGHTNESS = 100;
    CLitColor color(0, 0, 0, 255);
    // The hues are 0, 50, 100, 150 and 200, then 0 again. The saturation is random from 128 to
    // 255, as the upper bound is excluded, so planes of the same hue can still differ.
    color.SetHLS(std::uint8_t(s_nPlanes++ % HUES * HUE_STEP), LIGHTNESS,
                 std::uint8_t(QRandomGenerator::global()->bounded(128, 256)));
    return color;
}

// Callers pass on the bare pointer of the returned reference, which lasts until the end of that
// statement; a setter that needs the property for longer has to hold it itself.
template <class Property, class Value>
LitRef<Property> MakePlaneValue(QStringView key, const Value& value) {
    const auto property = LitMake<Property>(key);
    property->SetValue(value);
    return property;
}

void ColorPlane(CLitCuttingPlane& plane) {
    constexpr std::uint8_t OPACITY = 32;
    // Made once and used for both, so the cut surface matches the plane and the hue moves on by
    // one step for each plane.
    const auto color = MakePlaneValue<CLitPropColor>(u"Actor.Color", MakePlaneColor());
    plane.SetColor(color.get());
    plane.SetCappingColor(color.get());
    plane.SetAlpha(MakePlaneValue<CLitPropUChar>(u"Actor.Alpha", OPACITY).get());
}

/// What one plane decides for all: the new one may be alone some day.
void CopySharedLook(CLitCuttingPlane& plane, const LitSectionSettings& settings) {
    using Flag = CLitProp<bool>;
    plane.SetCappingActorColor(
        MakePlaneValue<Flag>(u"CuttingPlane.Capping.ActorColor", settings.m_bCappingActorColor)
            .get());
    plane.SetCappingLight(
        MakePlaneValue<Flag>(u"CuttingPlane.Capping.Light", settings.m_bCappingLight).get());
    plane.SetSpaceFrontAlpha(
        MakePlaneValue<CLitPropUChar>(u"CuttingPlane.SpaceFrontAlpha", settings.m_nFrontAlpha)
            .get());
    plane.SetSpaceBackAlpha(
        MakePlaneValue<CLitPropUChar>(u"CuttingPlane.SpaceBackAlpha", settings.m_nBackAlpha).get());
}

/// The first one that was made for that frame, if others were tried there in its place.
CLitCuttingPlane& FindFirstAt(std::int32_t start, CLitCuttingPlane& plane) {
    // Follows the chain of replaced planes back while all of them began to cut exactly at `start`:
    // they go on there and didn't cut one tick before. If B replaced A at 50 and C replaced B at
    // 50, the search from C ends at A. The test for an empty list is needed, since all_of is true
    // for one and front() would then have nothing to return.
    const auto replaced = plane.GetReplaced();
    const bool hasFormer =
        !replaced.empty() && std::ranges::all_of(replaced, [start](const auto& former) {
            const LitCuttingTimes times(*former.m_pPlane);
            return former.m_bAtRest && times.GoesOnAt(start) && !times.CutsAt(start - 1);
        });
    return hasFormer
               ? FindFirstAt(start, dynamic_cast<CLitCuttingPlane&>(*replaced.front().m_pPlane))
               : plane;
}

/// The plane takes the place of those that cut now. In the animation they go on cutting at other
/// times: they end where the plane begins. It ends where the next one begins, by keys that need the
/// plane in the document, and from there on all is as it was.
void AppendReplacement(CLitCmdComposite& step, CLitViewportManager& viewports,
                       CLitCuttingPlane& plane, CLitCmdMoveKeys& keys) {
    CLitVornic& core = *viewports.GetVornic();
    // Outside the animation, or when a view keeps what is new, times play no part: each present
    // plane counts as cutting and is hidden.
    const bool isAnimated = core.IsAnimationMode() && LitFindKeeperOfNew(core) != LitKeeper::VIEW;
    const std::int32_t now = isAnimated ? std::int32_t(core.GetKeyframer()->GetTime()) : 0;
    // The earliest time after `now` at which a kept plane begins; `following` is that plane. Both
    // stay empty if none does, and the new plane then gets no end.
    std::optional<std::int32_t> end;
    CLitCuttingPlane* following = nullptr;
    std::vector<CLitCuttingPlane*> off;
    const auto hide = LitMake<CLitCmdChangeVisibility>(&viewports);
    std::vector<LitCuttingTimes> ending;
    // A copy, so that the planes switched off can be added without touching the manager's own
    // list.
    std::vector<LitForwardRef<CLitActor>> planes = viewports.GetCuttingPlanes();
    // Those that are only switched off for a look would cut again later.
    CLitCmdRememberToggled::Actors switchedOff = core.m_toggledActors;
    std::ranges::copy_if(switchedOff, std::back_inserter(planes), [](const auto& actor) {
        return actor->IsCuttingPlane() && !actor->IsVisible() && actor->GetAssyRoot();
    });
    for (const auto& present : planes) {
        auto& other = dynamic_cast<CLitCuttingPlane&>(*present);
        const LitCuttingTimes times(other);
        const bool cuts = !isAnimated || other.IsClipping() || times.CutsAt(now);
        // Kept are planes that don't cut now, and in the animation, with no current view, those
        // that cut before `now` as well; the latter get an end instead. A plane that cuts now but
        // not before would have no time left, so it is hidden.
        const bool isKept =
            !cuts || (isAnimated && !core.GetCurrentView() && times.CutsBefore(now));
        if (cuts) plane.AddReplaced(other, isAnimated && other.GetVisibilityState() == LIT_LIVING);
        if (cuts && isKept) ending.push_back(times);
        if (!isKept) {
            hide->SetActorVisibility(&other, LIT_MODE_HIDDEN);
            // Whatever is hidden for good leaves the list of toggled actors too, or it would come
            // back when they are switched on again.
            std::erase(switchedOff, present.get());
        }
        if (!cuts && !times.IsSwitched()) off.push_back(&other);
        // A plane that is ended now may begin again later, so it can set the end as well. With
        // `now` at 10 and beginnings at 40 and 25, the end becomes 25. Of two equal beginnings the
        // first found stays.
        const auto next = isKept ? times.FindBeginning(now) : std::nullopt;
        if (next && (!end || *next < *end)) {
            end = next;
            following = &other;
        }
    }
    // Can't be done in the loop above, because each end also needs `end`, which is settled when
    // all planes have been seen.
    const auto ends = LitMake<CLitCmdMoveKeys>(core.GetKeyframer());
    for (const LitCuttingTimes& times : ending)
        times.End(now, *ends, end);
    // One too many would hide them all.
    if (off.size() == CLitViewportManager::MOST_CUTTING_PLANES) {
        // The new plane would go beyond the limit, so one that isn't cutting and has no switching
        // times gives way, and is noted as replaced like the others.
        hide->SetActorVisibility(off.front(), LIT_MODE_HIDDEN);
        plane.AddReplaced(*off.front(), off.front()->GetVisibilityState() == LIT_LIVING);
    }
    if (following) {
        // These go into the caller's keys and not into `ends`, which enters the step ahead of the
        // plane's creation.
        LitCuttingTimes(plane).End(*end, keys);
        // Seen from the following plane, the new one is what it replaces. The note goes to the
        // first plane of the chain at that time, not to a later one tried in its place.
        FindFirstAt(*end, *following).AddReplaced(plane, true);
    }
    if (!hide->IsEmpty()) step.AddCommand(hide);
    // The copy has only had entries erased, so a smaller size is enough to tell that it changed.
    if (switchedOff.size() < core.m_toggledActors.size())
        step.AddCommand(LitMake<CLitCmdRememberToggled>(core, switchedOff));
    if (!ends->IsEmpty()) step.AddCommand(ends);
}

// Returns the command without running it, so that the selection becomes part of the caller's step.
// The selection holds this one actor and nothing else.
LitRef<CLitCommand> MakeSelectionOf(CLitVornic& core, CLitActor& actor) {
    const auto select =
        LitMake<CLitCmdChangeSelection>(core.GetSelectionManager(), core.GetObjGlobalServer());
    LitValue<CLitSelection> selection;
    selection->Add(&actor);
    select->SetSelection(*selection);
    return select;
}

} // namespace

// Camera

CLitQueryCameraAlignment::CLitQueryCameraAlignment() {
    m_strPrompt = platform::text(LIT_PROMPT_POINT_ON_MODEL);
}

// A view that is shown meanwhile may forbid it.
static bool MayTurnCamera(const LitPick& pick) {
    // Without a camera the navigator isn't asked.
    return pick.m_viewport.GetCamera() && !pick.m_viewport.GetNavigator()->IsRotationLocked();
}

// No arrow while turning is locked, since a click would be refused then too.
CLitQuery::Preview CLitQueryCameraAlignment::OnHoverAxis(const LitPick& pick) {
    return MayTurnCamera(pick) ? MakePreviewArrow(pick, FindFaceFrame(pick)) : nullptr;
}

bool CLitQueryCameraAlignment::OnClickAxis(const LitPick& pick) {
    const std::optional<CLitFrame> face = FindFaceFrame(pick);
    if (!face || !MayTurnCamera(pick)) return false;
    CLitCamera* const camera = pick.m_viewport.GetCamera();
    CLitNavigator& navigator = *pick.m_viewport.GetNavigator();
    const sglVec3f target = face->GetOrigin();
    // The inward normal, as long as the camera's present distance from the point, so it must be
    // read before the camera moves. With the point at the origin, the normal (0, 0, 1) and the
    // camera at (3, 0, 4), the distance is 5, the view (0, 0, -5) and the new position (0, 0, 5).
    const sglVec3f view = face->GetZAxis() * target.distance(camera->GetFrame().GetOrigin());
    // Lives until the method returns, so the turn and the new target both fall within one move.
    const CLitNavigator::Move move(navigator);
    navigator.OrientCameraDirection(target - view, view, 0);
    camera->SetTargetPosition(target);
    m_bStepDone = true;
    return true;
}

// Cutting plane

CLitQueryCuttingPlane::CLitQueryCuttingPlane(bool exclusive) : m_bExclusive(exclusive) {
    m_strPrompt = platform::text(LIT_PROMPT_CUTTING_PLANE);
}

// Has to agree with the tests for Alt in the two axis methods: with the key held, edges are sought
// and faces are left alone.
bool CLitQueryCuttingPlane::WantsCurve(const LitMouse& mouse) const {
    return mouse.m_keys & Qt::AltModifier;
}

bool CLitQueryCuttingPlane::OnClickAxis(const LitPick& pick) {
    return !IsAltHeld(pick) && CreatePlaneFromFrame(pick, FindFaceFrame(pick));
}

CLitQuery::Preview CLitQueryCuttingPlane::OnHoverAxis(const LitPick& pick) {
    return IsAltHeld(pick) ? nullptr : MakePreviewArrow(pick, FindFaceFrame(pick));
}

// Doesn't test for Alt itself; curves are asked for in WantsCurve while the key is down.
bool CLitQueryCuttingPlane::OnClickDrawable(const LitPick& pick) {
    return CreatePlaneFromFrame(pick, FindEdgeFrame(pick));
}

CLitQuery::Preview CLitQueryCuttingPlane::OnHoverDrawable(const LitPick& pick) {
    return MakePreviewArrow(pick, FindEdgeFrame(pick));
}

std::set<CLitActor*> CLitQueryCuttingPlane::CollectCutActors(const CLitVornic& core) {
    const std::set<CLitActor*> parts = core.GetSelectionManager()->CollectSelectedParts();
    // A second set, so that the loop runs over the parts alone and not over the texts it adds. A
    // text that observes two selected parts is entered once. Texts without a parent are left out.
    std::set<CLitActor*> actors = parts;
    for (const CLitActor* const part : parts)
        for (CLitIObsActor* const observer : part->CLitDispatcher<CLitIObsActor>::GetObservers())
            if (auto* const text = dynamic_cast<CLitText*>(observer); text && text->GetParent())
                actors.insert(text);
    return actors;
}

/// Those that the user has selected with all that is in them.
static std::vector<CLitKAssyGroup*> CollectWholeAssemblies(const CLitSelection& selection) {
    std::vector<CLitKAssyGroup*> assemblies;
    LitCompleteGroups complete;
    // Looks through the selected objects and those listed as missing, as a group may stand in
    // either. Groups that are actors themselves are passed over.
    for (const auto* const objects : {&selection.GetObjects(), &selection.GetMissing()})
        for (const LitRef<CLitModifiable>& object : *objects)
            if (auto* const group = dynamic_cast<CLitKAssyGroup*>(object.get());
                group && !group->IsActor() && complete.IsComplete(*group, selection))
                assemblies.push_back(group);
    return assemblies;
}

bool CLitQueryCuttingPlane::CreatePlaneFromFrame(const LitPick& pick,
                                                 const std::optional<CLitFrame>& frame) {
    // Leaves before anything is made, so a click that finds no face or edge changes nothing.
    if (!frame) return false;
    CLitVornic& core = *pick.m_viewport.GetVornic();
    CLitViewportManager& viewports = *core.GetViewportManager();
    const LitRef<CLitCuttingPlane> plane = CLitCuttingPlane::Create(core);
    const std::set<CLitActor*> cut = CollectCutActors(core);
    plane->SetActors({cut.begin(), cut.end()});
    // Parts may join them later.
    for (CLitKAssyGroup* const assembly :
         CollectWholeAssemblies(*core.GetSelectionManager()->GetSelection()))
        plane->AddGroup(*assembly);
    plane->SetDisplayName(viewports.MakeName(CLitViewportManager::NameWord::LIT_CUTTING_PLANE));
    // Its offset counts from the origin, as it will when the document is opened again.
    const auto place = LitMake<CLitPropLocation>(u"Actor.Location");
    CLitLocation location;
    location.SetFrame(*frame, true);
    place->SetValue(location);
    plane->SetLocation(place.get());
    ColorPlane(*plane);
    // An exclusive plane keeps its own defaults, since the others give way to it. Otherwise the
    // first present plane speaks for all.
    if (const auto& others = viewports.GetCuttingPlanes(); !m_bExclusive && !others.empty())
        CopySharedLook(*plane, dynamic_cast<CLitCuttingPlane&>(*others.front()).GetSettings());
    ApplyCurrentStyle(core, *plane);

    const LitRef<CLitCmdComposite> step = MakeCompositeStep(core);
    // Kept apart from the step at first: AppendReplacement fills them, but they can't join before
    // the creation, as they act on the new plane.
    const auto keys = LitMake<CLitCmdMoveKeys>(core.GetKeyframer());
    // Comes before the creation, so the commands that hide or end other planes stand ahead of the
    // new one in the step.
    if (m_bExclusive) AppendReplacement(*step, viewports, *plane, *keys);
    AppendCreation(*step, core, std::array<CLitActor*, 1>{plane.get()});
    if (!keys->IsEmpty()) step->AddCommand(keys);
    // Follows the creation because it selects the new plane. A locked selection stays as it is.
    if (!core.GetSelectionManager()->IsSelectionLocked())
        step->AddCommand(MakeSelectionOf(core, *plane));
    CommitStep(core, step);
    m_bStepDone = true;
    return true;
}

/*
 * Works out the way of anchor 0 through the world from the location track of the part that owns
 * it. Recompute drops the kept result and UpdateFromAnchors makes a new one through
 * ComputeRealPath, which finds the start, moves the curve's frame there and then takes an axis
 * route, a straight segment or samples of the track. The helpers below UpdateFromAnchors use the
 * part without a check, so they may only run after it has found one.
 */
#include "engine/annotations/curves/LitActorCurvePolylinePathAssociative.h"

#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/annotations/lines/LitActorRows.h"
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropVect.h"

#include <algorithm>

namespace {

constexpr std::int32_t REAL_PATH_LABEL = 11304, FULL_PATH_LABEL = 11316;

} // namespace

CLitActorCurvePolylinePathAssociative* CLitActorCurvePolylinePathAssociative::Clone() const {
    auto* const copy = new CLitActorCurvePolylinePathAssociative(GetVornic());
    copy->CopyFrom(*this);
    return copy;
}

void CLitActorCurvePolylinePathAssociative::CopyCurveFrom(const CLitActorCurve& source) {
    if (const auto* const path =
            dynamic_cast<const CLitActorCurvePolylinePathAssociative*>(&source)) {
        // Both flags must be in place before the base call, because that ends in Recompute, which
        // reads them.
        m_bFull = path->m_bFull;
        m_bFromNeutral = path->m_bFromNeutral;
    }
    CLitActorCurvePolylinePath::CopyCurveFrom(source);
}

void CLitActorCurvePolylinePathAssociative::Recompute() {
    // Without this, UpdateFromAnchors could take the old points for current ones and return.
    m_bComputed = false;
    UpdateFromAnchors();
}

void CLitActorCurvePolylinePathAssociative::UpdateFromAnchors() {
    // What grows with the animation changes with the mode, too.
    const bool stays = m_bFull || m_bFromNeutral || !m_pVornic || m_pVornic->IsAnimationMode();
    // Returning before m_bComputed is set lets a later call try again once there is a drawable and
    // a part.
    if ((m_bComputed && stays) || !GetPolyline() || !GetPart()) return;
    // A result that does not stay is never marked as computed, so the first call after entering
    // animation mode computes again.
    m_bComputed = stays;
    SetPoints(ComputeRealPath());
}

CLitKAssyGroup* CLitActorCurvePolylinePathAssociative::GetPart() const {
    const CLitAnchor* const anchor = FindAnchor(0);
    return anchor ? dynamic_cast<CLitKAssyGroup*>(anchor->GetOwner()) : nullptr;
}

std::optional<sglVec3f>
CLitActorCurvePolylinePathAssociative::GetPointAt(const CLitProperty* location) const {
    const auto* const place = dynamic_cast<const CLitPropLocation*>(location);
    if (!place) return std::nullopt;
    // The anchor's origin passes through the given location and not the part's present one, so
    // callers can ask for the point at other times.
    return GetPart()->PointToWorld(
        place->GetValue().GetFrame().PointToGlobal(FindAnchor(0)->GetOrigin()));
}

std::optional<sglVec3f> CLitActorCurvePolylinePathAssociative::GetStartPoint() const {
    const CLitProperty* start = GetPart()->GetNeutralProperty(GetLocationId());
    // The straight segment needs no track, so this comes before the track is asked for.
    if (m_bFromNeutral) return GetPointAt(start);
    const CLitTrack* const track = GetPart()->GetTrack(GetLocationId());
    if (!track) return std::nullopt;
    // Keys at 0 and 30 start the path at key 0. With a single key, or with the first at 30, it
    // starts at the neutral location.
    if (track->GetKeyCount() > 1 && track->GetKeyMap()->HasKey(0))
        start = track->GetKeyMap()->GetValueAt(0);
    return GetPointAt(start);
}

// Needs a track: GetStartPoint has already given up without one unless m_bFromNeutral is set, and
// in that case this is not called.
std::vector<sglVec3f> CLitActorCurvePolylinePathAssociative::SampleTrack() const {
    constexpr int STEPS = 15;
    CLitTrack& track = *GetPart()->GetTrack(GetLocationId());
    // Views look the same wherever the animation stands.
    const CLitKeyframer* const keyframer =
        m_pVornic && m_pVornic->IsAnimationMode() ? m_pVornic->GetKeyframer() : nullptr;
    const float now = keyframer ? keyframer->GetTime() : 0;
    std::vector<sglVec3f> points;
    // Up to frame 0 nothing has been travelled. Outside animation mode the time counts as 0, so
    // only the full path has points there.
    if (track.IsEmpty() || (!m_bFull && now == 0)) return points;

    // Asking for values may add the key of frame 0.
    std::vector<float> times;
    float previous = 0;
    for (const auto& [frame, key] : track.GetKeyMap()->GetKeys()) {
        // Each key after frame 0 adds 16 times, both ends included. Keys at 30 and 60 give 0, 2, 4
        // to 30 and then 30, 32 to 60; the point met twice at 30 is removed in ComputeRealPath.
        for (int i = 0; frame > 0 && i <= STEPS; ++i)
            times.push_back(previous + (float(frame) - previous) * float(i) / STEPS);
        previous = float(frame);
    }
    // The way ends exactly at the present time: with a key at 30 and now at 7, the times 0, 2, 4,
    // 6 and 7 remain. Past the last key nothing is erased, and the way ends at that key.
    if (!m_bFull && std::erase_if(times, [now](float time) { return time >= now; }))
        times.push_back(now);
    for (const float time : times)
        if (const std::optional<sglVec3f> point = GetPointAt(track.GetValueAt(time).get()))
            points.push_back(*point);
    return points;
}

std::vector<sglVec3f> CLitActorCurvePolylinePathAssociative::ComputeRealPath() {
    const std::optional<sglVec3f> start = GetStartPoint();
    if (!start) return {};
    CLitFrame frame = GetPart()->GetWorldFrame();
    frame.SetOrigin(*start);
    // This has to come before ComputeAxisRoute, which reads the curve's world frame for world
    // axes.
    if (frame != GetWorldFrame()) SetWorldFrame(frame);

    const sglVec3f present = FindAnchor(0)->GetWorldFrame().GetOrigin();
    // The frame's origin is the start, so the route begins at zero in the path's coordinates.
    if (GetMode() != LIT_PATH_FREE) return ComputeAxisRoute({}, frame.PointToLocal(present));
    std::vector<sglVec3f> points = m_bFromNeutral ? std::vector{*start, present} : SampleTrack();
    // Removes neighbours that are equal, as where two keys meet or while the part rests. A place
    // visited again later stays.
    points.erase(std::ranges::unique(points).begin(), points.end());
    for (sglVec3f& point : points)
        point = frame.PointToLocal(point);
    return points;
}

void CLitActorCurvePolylinePathAssociative::MoveAnchor(CLitPropAnchor* property) {
    CLitAnchor* const anchor = property ? FindAnchor(property->GetValue().m_nId) : nullptr;
    if (!anchor) return;
    // Compared before the assignment below, which overwrites the old origin.
    const bool moved = !anchor->GetOrigin().equals(property->GetValue().GetOrigin(), 1e-7);
    *anchor = property->GetValue();
    // The new value may have brought another owner, which must now be watched.
    m_observed.ObserveOwners(*this);
    auto* const part = dynamic_cast<CLitKAssyGroup*>(anchor->GetOwner());
    if (moved && part) {
        // It follows from the anchor, not from the animation, whatever the part has at rest.
        const auto center = LitMake<CLitPropVect>(u"Actor.PathCenter");
        center->SetValue(anchor->GetOrigin());
        if (const auto modifier = part->FindModifier(center->GetID(), true))
            modifier->Apply(center.get());
        // A neutral value is only brought up to date, not created for a part that has none.
        if (part->HasNeutralProperty(center->GetID())) part->SetNeutralValue(center.get());
    }
    // UpdateFromAnchors returns early without a part and would leave the old points in place.
    if (!GetPart()) SetPoints({});
    Recompute();
}

void CLitActorCurvePolylinePathAssociative::AppendAnchorModifiers(CLitModifierList& list) {
    AppendAnchorModifierList(list, false);
}

void CLitActorCurvePolylinePathAssociative::SaveXML(const platform::XmlElement& parent,
                                                    CLitSaveContext* context) {
    WriteAnnotationElement(parent, context);
}

std::int32_t CLitActorCurvePolylinePathAssociative::GetFreeModeLabel() const {
    return REAL_PATH_LABEL;
}

void CLitActorCurvePolylinePathAssociative::AppendPathModifiers(CLitModifierList& list, bool all) {
    using Path = CLitActorCurvePolylinePathAssociative;
    static const auto properties = [] {
        const auto self = [](Path& path) { return &path; };
        LitPropertyTable<Path> table;
        table
            .AddField(MakePropertyPrototype<CLitProp<bool>>(
                          u"ActorCurvePath.Full",
                          {.m_nLabel = FULL_PATH_LABEL, .m_nOff = LIT_PROP_ANIMATABLE}),
                      self, &Path::m_bFull)
            .When([](Path& path) { return path.GetMode() == LIT_PATH_FREE; });
        table.AddField(MakePropertyPrototype<CLitProp<bool>>(
                           u"ActorCurvePath.IsFromNeutral",
                           {.m_nOff = LIT_PROP_ANIMATABLE | LIT_PROP_VISIBLE}),
                       self, &Path::m_bFromNeutral);
        // The fields are written directly, so each row of this table needs this call to replace
        // the kept points.
        table.Since(0).Then(&Path::Recompute);
        return table;
    }();
    CLitActorCurvePolylinePath::AppendPathModifiers(list, all);
    properties.Append(*this, list, all);
}

/*
 * Turns an actor that consists of one pipe into a tube that can be bent along a Bezier path.
 * MakeFlexible derives the path from the pipe's rings or from existing anchors, RebuildTube
 * exchanges the drawable for one built along that path, and PlaceControlAnchors shows the control
 * points as draggable anchors. Movement comes back the other way: FollowAnchor writes an anchor's
 * place into the path, after which the tube has to be rebuilt. An anchor's id is the index of its
 * control point, and the path is kept in the actor's local coordinates while anchors are compared
 * in world ones.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/math/LitAxis.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/mesh/LitPipeRings.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/scene/actor/LitActorExtras.h"
#include "engine/scene/actor/LitActorOwnLook.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/property/LitPropEnum.h"
#include "sgl/geosets/sglMonoIndexedTriangleStripSet.h"
#include "sgl/nodes/sglGeode.h"

#include <algorithm>
#include <limits>
#include <span>
#include <vector>

namespace {

constexpr unsigned TUBE_SIDES = 16;

// The tube when the actor consists of one.
sglMonoIndexedGeoStripSet* GetTube(const LitDrawableList& drawables) {
    return drawables.size() == 1 ? dynamic_cast<sglMonoIndexedGeoStripSet*>(drawables.front().get())
                                 : nullptr;
}

/// A place between two points of a line: the second counts by the share, the first by the rest.
struct LinePlace {
    std::size_t m_nStart = 0, m_nEnd = 0;
    float m_fShare = 0;

    template <class Value>
    Value Mix(const Value& start, const Value& end) const {
        // With a share of 0.25, values 8 and 12 give 9.
        return start + (end - start) * m_fShare;
    }
};

// Projects the point onto each segment and keeps the closest; of equally close ones the first
// wins. A closed line also has the segment from its last point back to the first: five points make
// four segments when open and five when closed. An open line with fewer than two points has none,
// and the result is then index 0 with share 0.
LinePlace FindNearest(std::span<const sglVec3f> line, bool isClosed, const sglVec3f& point) {
    LinePlace nearest;
    float least = std::numeric_limits<float>::max();
    // The flag is added on the left because size() - 1 would wrap around for an empty line.
    for (std::size_t i = 0; i + !isClosed < line.size(); ++i) {
        LinePlace place{i, (i + 1) % line.size()};
        const sglVec3f start = line[place.m_nStart], edge = line[place.m_nEnd] - start;
        // Two coinciding points would cause a division by zero; the share stays 0 and the segment
        // counts as its start.
        if (const float square = edge.dot(edge); square > 0)
            place.m_fShare = std::clamp((point - start).dot(edge) / square, 0.0f, 1.0f);
        const float distance = (start + edge * place.m_fShare - point).length();
        if (distance >= least) continue;
        least = distance;
        nearest = place;
    }
    return nearest;
}

/// The vertices of a pipe, ring by ring.
struct RingVertices {
    explicit RingVertices(const sglMonoIndexedGeoStripSet& pipe) {
        m_points.resize(geoset::CountVertices(pipe));
        for (std::size_t i = 0; i < m_points.size(); ++i)
            m_points[i] = pipe.getVertices().getPoint<float>(i);
        // Each strip joins two neighbouring rings, so there is one ring more than there are
        // strips: 4 strips with 80 vertices are 5 rings of 16. This holds only if the vertices are
        // stored ring after ring.
        const std::size_t rings = std::size_t(pipe.getNumPrimitives()) + 1;
        m_nSides = m_points.size() / rings;
        for (std::size_t ring = 0; ring < rings; ++ring) {
            sglVec3f sum{0, 0, 0};
            for (const sglVec3f& point : GetRing(ring))
                sum = sum + point;
            m_centres.push_back(sum * (1 / float(m_nSides)));
        }
    }
    std::span<const sglVec3f> GetRing(std::size_t ring) const {
        return std::span(m_points).subspan(ring * m_nSides, m_nSides);
    }

    std::size_t m_nSides;
    std::vector<sglVec3f> m_points;
    std::vector<sglVec3f> m_centres;
};

/// Pictures stay where they are on the tube.
void TakeTexCoords(const sglMonoIndexedGeoStripSet& former, sglMonoIndexedGeoStripSet& tube) {
    const std::size_t count = geoset::CountVertices(tube);
    // It has been bent: the first tube along a path has more rings than what it is made from.
    if (count == geoset::CountVertices(former) &&
        tube.getNumPrimitives() == former.getNumPrimitives())
        return geoset::CopyTexCoords(former, tube, count, [](std::size_t i) { return i; });
    // The search below relies on vertices that lie in rings, so a former shape not recognised as
    // such passes on no coordinates.
    if (geoset::GetTexCoords(former).empty() || !LitPipeRings(&former)) return;

    const RingVertices source(former), target(tube);
    /// Between two rings, and on each of them.
    struct Place {
        LinePlace m_along, m_onStart, m_onEnd;
    };
    std::vector<Place> places;
    for (std::size_t ring = 0; ring < target.m_centres.size(); ++ring) {
        // One place along the centre line serves the whole ring. Each vertex is then sought on
        // both source rings around that place, since their vertices may be turned or spaced
        // differently from the new ones.
        const LinePlace along = FindNearest(source.m_centres, false, target.m_centres[ring]);
        for (const sglVec3f& point : target.GetRing(ring))
            places.push_back({along, FindNearest(source.GetRing(along.m_nStart), true, point),
                              FindNearest(source.GetRing(along.m_nEnd), true, point)});
    }
    sglTexCoordList list;
    for (const sglTexCoordPtr& unit : geoset::GetTexCoords(former)) {
        const auto onRing = [&](std::size_t ring, const LinePlace& place) {
            const std::size_t first = ring * source.m_nSides;
            return place.Mix(unit.getTexCoord(first + place.m_nStart),
                             unit.getTexCoord(first + place.m_nEnd));
        };
        // Mixes around each of the two source rings first, then between the rings.
        const auto pair = [&](std::size_t i) {
            const auto& [along, onStart, onEnd] = places[i];
            const sglVec4f texCoord =
                along.Mix(onRing(along.m_nStart, onStart), onRing(along.m_nEnd, onEnd));
            return sglVec2f{texCoord.x, texCoord.y};
        };
        // An unusable unit still gets an empty entry, which keeps the units after it at their
        // index.
        if (unit.isUsable())
            list.emplace_back(geoset::Fill<sglVec2f>(count, pair), SGL_FLOAT, 2);
        else
            list.emplace_back();
    }
    tube.setTexCoords(std::move(list));
}

} // namespace

bool& CLitActor::AreFlexiblePartsOn() {
    // The environment is read on the first call only; afterwards the value changes only through
    // the returned reference.
    static bool on = qEnvironmentVariable("Kavro_VORNIC_FLEXIBLES") == u"Enabled";
    return on;
}

CLitBezier* CLitActor::GetPath() const { return m_extras ? m_extras->m_path.get() : nullptr; }

void CLitActor::SetGeometryType(CLitPropEnum* property) {
    if (!property) return;
    const auto type = LitGeometryType(property->GetValue());
    // Only a change to the pipe type starts the conversion. Setting the same type again, or having
    // a path already, leaves the actor as it is.
    if (type == LIT_GEOMETRY_PIPE && m_nGeometryType != type && !GetPath() && AreFlexiblePartsOn())
        MakeFlexible();
    m_nGeometryType = type;
}

void CLitActor::MakeFlexible() {
    const std::vector<LitCircle> rings = LitPipeRings(GetTube(m_drawables)).FitCircles();
    // Up to the check of SetControlPoints below, a return leaves the actor rigid and unchanged.
    if (rings.empty() || rings.back().m_fRadius == 0 || !GetGeometryGeode()) return;

    std::vector<sglVec3f> points;
    for (const LitCircle& ring : rings)
        points.push_back(ring.m_center);
    const auto path = LitMake<CLitBezier>();
    const std::size_t handles = GetAnchorCount();
    if (handles && path->SetTessellation(points) && path->GetControlPoints().size() == handles) {
        // It was bent before. While a document is read, the handles aren't in their places yet.
        points = path->GetControlPoints();
    } else if (handles) {
        points.clear();
        // The order of the anchor map becomes the order of the control points.
        for (const auto& [id, anchor] : GetAnchorMap())
            points.push_back(GetWorldFrame().PointToLocal(anchor->GetWorldFrame().GetOrigin()));
    } else if (points.size() > 3) {
        // Every third point is a knot. Those that are missing lie on the way to the last one, so
        // that the end has one handle only.
        const std::size_t missing = 3 - (points.size() - 4) % 3;
        // Copies, not references, because the insertions may move the vector's storage.
        const sglVec3f end = points.back(), start = points[points.size() - 2];
        for (std::size_t i = 1; i <= missing; ++i)
            points.insert(points.end() - 1,
                          start + (end - start) * (float(i) / float(missing + 1)));
    }
    if (!path->SetControlPoints(std::move(points))) return;
    // The path, the observed groups and the radius all have to be set before RebuildTube, which
    // reads the path and radius without checking them. MoveAnchor likewise relies on the groups
    // being there whenever there is a path.
    NeedExtras().m_path = path;
    m_extras->m_attachedTo.emplace(*this).ObserveOwners(*this);
    StopBeingCarried();
    m_extras->m_fPathRadius = rings.back().m_fRadius;
    RebuildTube();
}

void CLitActor::RebuildTube() {
    sglGeode* const geode = GetGeometryGeode();
    sglMonoIndexedGeoStripSet* const former = GetTube(m_drawables);
    if (!geode || !former) return;
    // The outline may be built on another thread, which has to stop before the geometry is
    // exchanged.
    StopOutlineThread();
    if (const auto tube = GetPath()->BuildTube(m_extras->m_fPathRadius, TUBE_SIDES)) {
        // Remembered before the representation is cleared, so that the outline can be attached
        // again to the new tube.
        const bool outlined = m_bOutlineAttached;
        ClearRepresentation();
        RenameGeometry();
        // Statelets and texture coordinates are taken while the geode still holds the former tube;
        // removing it may release it.
        tube->setStatelets(0, GetStatelets(*former));
        TakeTexCoords(*former, *tube);
        geode->removeGeometry(former);
        geode->addGeometry(tube.get());
        // It came with the look of the former one.
        if (m_ownMaterials && !m_ownMaterials->m_entries.empty())
            m_ownMaterials->m_entries.front().m_pDrawable = tube.get();
        // The next rebuild finds its former tube through m_drawables, so these are gathered once
        // the geode holds the new one.
        CollectDrawables();
        RefreshTextures();
        if (outlined) AttachDrawables(true, m_nOutlineMode);
    }
    // Also done when no tube could be built, so that the handles still match the path.
    PlaceControlAnchors();
}

void CLitActor::PlaceControlAnchors() {
    if (!GetPath()) return;
    const std::vector<sglVec3f>& points = GetPath()->GetControlPoints();
    for (std::size_t i = 0; i < points.size(); ++i) {
        const auto id = std::int32_t(i);
        LitRef<CLitAnchor> anchor = FindAnchor(id);
        if (!anchor) {
            anchor = LitMake<CLitAnchor3D>();
            anchor->m_nId = id;
            AddAnchor(anchor.get());
        }
        // An attached anchor keeps its place, because there the path follows the anchor and not
        // the reverse.
        if (!anchor->GetOwner()) anchor->SetOrigin(GetWorldFrame().PointToGlobal(points[i]));
        anchor->m_bDraggable = true;
        // Knots, at indices 0, 3, 6 and so on, are red; the points between them that shape the
        // curve are blue.
        anchor->m_color = i % 3 ? CLitColor(0, 0, 255) : CLitColor(255, 0, 0);
    }
}

void CLitActor::MoveAnchor(CLitPropAnchor* property) {
    if (!property || !GetPath()) return;
    const CLitAnchor& moved = property->GetValue();
    CLitAnchor* const anchor = FindAnchor(moved.m_nId);
    // A property that changes neither place nor owner would cost a rebuild for nothing.
    if (!anchor || (anchor->IsNear(moved) && anchor->GetOwner() == moved.GetOwner())) return;
    anchor->SetOwnerHandle(moved.GetOwnerHandle());
    // Assigns the frame part only, so the anchor's other data, such as its id, is not overwritten.
    anchor->CLitFrame::operator=(moved);
    // The owner may have just changed, so the observed groups are brought up to date.
    m_extras->m_attachedTo->ObserveOwners(*this);
    FollowAnchor(*anchor);
    RebuildTube();
}

// With Alt, a handle goes to the surface under the pointer, and stays with that part.
void CLitActor::AttachToPart(CLitAnchor& anchor) {
    const CLitViewport* const viewport = m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr;
    CLitKSelectionManager* const selections =
        m_pVornic ? m_pVornic->GetSelectionManager() : nullptr;
    const auto pixel = viewport && viewport->IsAltDown() ? viewport->GetCursorPos() : std::nullopt;
    if (!pixel || !selections) return;
    CLitActor* const part = selections->PickPartBehind(*this, *pixel);
    const auto surface = part ? selections->GetSurfaceAxis(*part, *pixel) : std::nullopt;
    if (!surface) return;
    // The world frame is read before the owner changes and set again afterwards, so that the
    // handle ends up at the surface point whatever the new owner's own place. Only the origin is
    // replaced; the directions stay.
    CLitFrame place = anchor.GetWorldFrame();
    place.SetOrigin(surface->GetOrigin());
    anchor.SetOwner(part);
    anchor.SetWorldFrame(place);
}

// Changes the path alone. Callers rebuild the tube afterwards, which lets several anchors share
// one rebuild. The id must be the index of an existing control point.
void CLitActor::FollowAnchor(const CLitAnchor& anchor) {
    GetPath()->SetControlPoint(std::size_t(anchor.m_nId),
                               GetWorldFrame().PointToLocal(anchor.GetWorldFrame().GetOrigin()));
}

// Ends that are attached stay there when the tube moves, or what they are attached to.
void CLitActor::FollowAttachedAnchors() {
    bool attached = false;
    for (const auto& [id, anchor] : GetAnchorMap()) {
        if (!anchor->GetOwner()) continue;
        FollowAnchor(*anchor);
        attached = true;
    }
    // With nothing attached, the local path is still right after a move, and only the handles need
    // new world places. Otherwise the path has changed, and RebuildTube places the handles too.
    if (attached)
        RebuildTube();
    else
        PlaceControlAnchors();
}

void CLitActor::OnLocationChanged(CLitKAssyGroup*, CLitPropLocation* location) {
    // Rigid actors have no path and are left alone.
    if (location && GetPath()) FollowAttachedAnchors();
}

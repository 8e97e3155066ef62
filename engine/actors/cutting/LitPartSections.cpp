/*
 * Cuts parts with a plane and keeps the resulting segments, so that unchanged parts aren't cut
 * again. Update carries over the sections whose inputs are the same, collects the others as stale
 * and has CutParts share them out among workers. For each of these, CutPart gets segments from
 * MakeCut, settles which side of the plane counts, turns the segments to a common direction and
 * builds the fan. Contains later reads those segments, while GetSide reads a table that Update
 * fills last.
 */
#include "engine/actors/cutting/LitPartSections.h"

#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitPlane.h"
#include "engine/storage/geometryfile/LitWorkers.h"
#include "sgl/geosets/sglGeoSet.h"

#include <atomic>
#include <cmath>

namespace {

/// Fewer triangles are cut sooner than threads start.
constexpr std::size_t TRIANGLES_WORTH_THREADS = 20000;

// Tells when a drawable in the list was edited in place. The unsigned sum may wrap round, as it is
// only compared for equality.
std::uint32_t SumGeometryStamps(const LitDrawableList& drawables) {
    std::uint32_t sum = 0;
    for (const auto& drawable : drawables)
        sum += drawable->getGeometryStamp();
    return sum;
}

struct Cut {
    std::vector<sglVec3f> m_ends;
    bool m_bHasFaceInPlane = false;
    CLitBBox m_box;
    /// Of those that run the other way round, such as mirrored ones, it is negative.
    double m_dArea = 0;
};

Cut MakeCut(const LitPartSection& section, CLitPlane::Face face, double distance) {
    CLitFrame placement;
    placement.SetMatrix(section.m_placement);
    CLitPlane plane({}, face, distance);
    plane.SetGeometryFrame(placement);
    Cut cut;
    std::vector<sglVec3f>& ends = cut.m_ends;
    for (const auto& drawable : section.m_drawables)
        if (const auto* const set = dynamic_cast<const sglGeoSet*>(drawable.get()))
            cut.m_bHasFaceInPlane |= plane.AppendSection(*set, ends);
    for (sglVec3f& end : ends) {
        end.z = 0;
        cut.m_box.ExtendBy(end);
    }
    // For closed outlines any apex gives the same sum, which is twice the signed area. A
    // counter-clockwise unit square seen from its centre adds 0.5 for each of four segments, so 2.
    const sglVec3f apex = cut.m_box.GetCenter();
    for (std::size_t i = 0; i < ends.size(); i += 2)
        cut.m_dArea += (ends[i] - apex).cross(ends[i + 1] - apex).z;
    return cut;
}

// Reads the geometry only: any thread may call it.
void CutPart(LitPartSection& section, double distance) {
    Cut cut = MakeCut(section, CLitPlane::Face::LIT_ABOVE, distance);
    if (cut.m_bHasFaceInPlane) {
        // A screw is cut through its shank where its head lies on the plane, and a part that only
        // stands there isn't cut.
        Cut other = MakeCut(section, CLitPlane::Face::LIT_BELOW, distance);
        const double front = std::fabs(cut.m_dArea), back = std::fabs(other.m_dArea);
        section.m_nSide = back > front ? 1 : back < front ? -1 : 0;
        // The smaller section stays. With 10 above and 2 below, the side is -1 and the cut of 2 is
        // kept; with 10 and 0, no segments remain. If both are equal, the side is 0 and the first
        // cut stays.
        if (back < front) std::swap(cut, other);
    }
    section.m_box = cut.m_box;
    section.m_ends = std::move(cut.m_ends);
    // Reversing the whole list also swaps the ends of each segment: a, b, c, d becomes d, c, b, a.
    std::vector<sglVec3f>& ends = section.m_ends;

    // Else mirrored parts would cancel out those that they overlap.
    if (cut.m_dArea < 0) std::ranges::reverse(ends);
    const sglVec3f apex = section.m_box.GetCenter();
    section.m_fan.reserve(ends.size() / 2 * 3);
    for (std::size_t i = 0; i < ends.size(); i += 2)
        section.m_fan.insert(section.m_fan.end(), {apex, ends[i], ends[i + 1]});
}

void CutParts(const std::vector<LitPartSection*>& sections, double distance) {
    std::size_t triangles = 0;
    for (const LitPartSection* const section : sections)
        for (const auto& drawable : section->m_drawables)
            triangles += drawable->getNumTriangles();
    // Each worker takes the next index until none is left, so a section is written by one thread
    // alone and a large part doesn't hold up the others.
    std::atomic<std::size_t> next = 0;
    LitWorkers workers(triangles >= TRIANGLES_WORTH_THREADS);
    std::vector<std::future<void>> tasks;
    for (int i = 0; i < workers.GetCount(); ++i)
        tasks.push_back(workers.Run([&] {
            for (std::size_t k = next++; k < sections.size(); k = next++)
                CutPart(*sections[k], distance);
        }));
    // The tasks refer to local variables of this function, so it mustn't return before they end.
    for (const auto& task : tasks)
        task.wait();
}

} // namespace

bool LitPartSection::IsCapped() const {
    const std::int32_t type = m_part->GetGeometryType();
    CLitMaterial material;
    return (type == LIT_GEOMETRY_SOLID || type == LIT_GEOMETRY_PIPE) && !m_fan.empty() &&
           m_part->GetMaterial(material).m_diffuse.m_nAlpha;
}

// By the segments that a line from the point along x crosses.
bool LitPartSection::Contains(const sglVec3f& point) const {
    if (m_ends.empty() || point.x < m_box.min.x || point.x > m_box.max.x || point.y < m_box.min.y ||
        point.y > m_box.max.y)
        return false;
    int turns = 0;
    for (std::size_t i = 0; i < m_ends.size(); i += 2) {
        const sglVec3f &from = m_ends[i], &to = m_ends[i + 1];
        // A segment counts from its lower end up to, but not including, its upper end. So an end
        // that two segments share at the point's height isn't counted twice, and horizontal
        // segments drop out.
        const bool rises = from.y <= point.y;
        if (rises != (point.y < to.y)) continue;
        // Positive if the point lies to the left of the segment. For (0.5, 0.5) in a
        // counter-clockwise unit square, the right edge rises with 0.5 and adds a turn; the left
        // edge falls, also with 0.5, and adds none.
        const float side =
            (to.x - from.x) * (point.y - from.y) - (point.x - from.x) * (to.y - from.y);
        if (rises ? side > 0 : side < 0) turns += rises ? 1 : -1;
    }
    return turns != 0;
}

bool LitPartSections::Update(const CLitFrame& plane, const std::vector<CLitActor*>& parts) {
    // The map points into this list, which therefore mustn't change its size while the map is in
    // use.
    std::vector<LitPartSection> former = std::exchange(m_sections, {});
    std::unordered_map<const CLitActor*, LitPartSection*> known;
    for (LitPartSection& section : former)
        known.emplace(section.m_part.get(), &section);

    const CLitPlane inWorld(plane);
    std::vector<std::size_t> stale;
    for (CLitActor* const part : parts) {
        if (!inWorld.IntersectsBox(part->GetWorldBound())) continue;
        // Relative to the plane, so a part that moves along with the plane keeps its section.
        const sglMatrixf placement = plane.GetInverseMatrix() * part->GetWorldFrame().GetMatrix();
        const LitDrawableList& drawables = part->GetDrawables();
        const std::uint32_t stamps = SumGeometryStamps(drawables);
        const auto found = known.find(part);
        LitPartSection* const kept = found == known.end() ? nullptr : found->second;
        if (kept && kept->m_placement == placement && kept->m_drawables == drawables &&
            kept->m_nGeometryStamps == stamps) {
            m_sections.push_back(std::move(*kept));
            continue;
        }
        // An index rather than a pointer, since later insertions may move the sections in memory.
        stale.push_back(m_sections.size());
        // The values follow the order in which the struct declares its members.
        m_sections.push_back({part, {}, {}, CLitBBox(), 0, placement, drawables, stamps});
    }
    // Everything was carried over and nothing dropped out, so the table of sides still holds too.
    if (stale.empty() && m_sections.size() == former.size()) return false;

    std::vector<LitPartSection*> sections;
    for (const std::size_t index : stale)
        sections.push_back(&m_sections[index]);
    if (!sections.empty()) CutParts(sections, plane.GetOrigin().length());
    m_sides.clear();
    for (const LitPartSection& section : m_sections)
        if (section.m_nSide) m_sides.emplace(section.m_part.get(), section.m_nSide);
    return true;
}

int LitPartSections::GetSide(const CLitActor& part) const {
    const auto found = m_sides.find(&part);
    return found == m_sides.end() ? 0 : found->second;
}

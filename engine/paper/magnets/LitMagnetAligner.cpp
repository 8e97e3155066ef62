/*
 * Attaches magnets to the magnetic lines they come near and moves them onto those lines. Align
 * gathers lines and magnets, lets Attach link the free ones, then has MoveOntoLine place the
 * magnets of each line. The link is kept in the magnet itself, as its line, the id of the point it
 * is held by and its rank, so it lasts from one pass to the next. At rest one pass is enough until
 * Invalidate asks for another; during a drag each call works again.
 */
#include "engine/paper/magnets/LitMagnetAligner.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/paper/magnets/LitActorMagnetLine.h"
#include "engine/selection/LitKSelectionManager.h"

#include <algorithm>

namespace {

/// A magnet and the point that it is held by.
struct HeldMagnet {
    CLitIMagnet* m_pMagnet;
    // In the device pixels of the line's screen ends. It isn't updated by MoveTo, so each object
    // is good for one move.
    QPointF m_point;

    void MoveTo(const QPointF& target) const {
        sglMatrixf translation;
        // Elements 12 and 13 are the x and y of the translation. The magnet is moved by the way
        // from its held point to the target, not placed at the target.
        translation.data()[12] = float(target.x() - m_point.x());
        translation.data()[13] = float(target.y() - m_point.y());
        m_pMagnet->MoveByMagnet(translation);
    }
};

std::vector<CLitMagnetPoint> GetPointsOfMagnet(CLitIMagnet& magnet) {
    std::vector<CLitMagnetPoint> points;
    magnet.GetMagnetPoints(points);
    return points;
}

/// Without those that lack their point now.
std::vector<HeldMagnet> HoldMagnets(const std::vector<CLitIMagnet*>& magnets) {
    std::vector<HeldMagnet> held;
    for (CLitIMagnet* const magnet : magnets) {
        const std::vector<CLitMagnetPoint> points = GetPointsOfMagnet(*magnet);
        const auto point =
            std::ranges::find(points, std::max(magnet->m_nAttachedPointId, CLitMagnetPoint::MAIN),
                              &CLitMagnetPoint::m_nId);
        // A magnet left out here also takes no place in a uniform spacing.
        if (point != points.end()) held.push_back({magnet, ToPoint(point->m_position)});
    }
    return held;
}

/// By their distance from end A; a drag that none has joined or left keeps the order it had.
void OrderMagnets(std::vector<HeldMagnet>& magnets, const QPointF& start, bool keepRanks) {
    std::ranges::stable_sort(magnets, {}, [&](const HeldMagnet& held) {
        // During a drag the distances from end A change and could make magnets swap places, so the
        // ranks of the last pass decide. Otherwise distances of 30, 10 and 20 give the ranks 3, 1
        // and 2.
        return keepRanks ? held.m_pMagnet->m_nRank : QLineF(start, held.m_point).length();
    });
    std::int32_t rank = 0;
    for (const HeldMagnet& held : magnets)
        held.m_pMagnet->m_nRank = ++rank;
}

} // namespace

CLitMagnetAligner::Lines CLitMagnetAligner::GetLines() const {
    Lines lines;
    if (const CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr)
        for (CLitActor* const actor : scene->GetMagneticLines())
            if (auto* const line = dynamic_cast<CLitActorMagnetLine*>(actor);
                line && line->GetDrawMagnetLine())
                lines.push_back(line);
    return lines;
}

std::vector<CLitIMagnet*> CLitMagnetAligner::GetSnappableMagnets() const {
    std::vector<CLitIMagnet*> magnets;
    if (const CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr)
        for (CLitActor* const actor : scene->GetMagnets())
            if (actor->AsMagnet()->CanSnap()) magnets.push_back(actor->AsMagnet());
    return magnets;
}

std::vector<CLitIMagnet*> CLitMagnetAligner::GetMagnetsOf(const CLitActorMagnetLine& line) const {
    std::vector<CLitIMagnet*> magnets = GetSnappableMagnets();
    std::erase_if(magnets,
                  [&](const CLitIMagnet* magnet) { return magnet->m_pAttachedLine != &line; });
    return magnets;
}

void CLitMagnetAligner::CollectAlignmentProperties(const CLitActorMagnetLine& line,
                                                   CLitPropertyMap& map) const {
    for (CLitIMagnet* const magnet : GetMagnetsOf(line))
        magnet->AddAlignmentProperties(map);
}

void CLitMagnetAligner::ResetAttachments() {
    if (const CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr)
        for (CLitActor* const actor : scene->GetMagnets())
            actor->AsMagnet()->m_pAttachedLine = nullptr;
    Invalidate();
}

bool CLitMagnetAligner::SegmentNearPoint(const QLineF& segment, const QPointF& point,
                                         double radius) {
    const QPointF way = segment.p2() - segment.p1();
    const double squared = QPointF::dotProduct(way, way);
    // The share of the way at which the point's foot lies; without length, the first end is used.
    const double share = squared > 0 ? QPointF::dotProduct(point - segment.p1(), way) / squared : 0;
    // Clamping measures from the nearer end when the foot lies outside. For a segment from (0, 0)
    // to (100, 0) and a point at (130, 40), the share 1.3 becomes 1 and the distance is 50.
    return QLineF(segment.pointAt(std::clamp(share, 0.0, 1.0)), point).length() <= radius;
}

void CLitMagnetAligner::Align() {
    const Lines lines = GetLines();
    Lines catching = lines;
    std::erase_if(catching, [](const CLitActorMagnetLine* line) {
        return !line->HasMagnetism() || !line->IsVisible() || !line->IsShown();
    });
    // Leaves before m_bAligned is touched, so a pass that is due stays due. A line in the list
    // also proves that there is a document, so m_pVornic can be used from here on.
    if (catching.empty() || m_pVornic->IsChangingView()) return;

    const std::vector<CLitIMagnet*> magnets = GetSnappableMagnets();
    const bool dragging = std::ranges::any_of(catching, &CLitActorMagnetLine::IsActive) ||
                          std::ranges::any_of(magnets, &CLitIMagnet::m_bMoving);
    // A drag stores false and goes on; the first call at rest finds that false, does a last pass
    // and stores true; later calls at rest return here.
    if (std::exchange(m_bAligned, !dragging) && !dragging) return;

    // A line may have left the document.
    for (CLitIMagnet* const magnet : magnets)
        if (!std::ranges::count(lines, magnet->m_pAttachedLine)) magnet->m_pAttachedLine = nullptr;
    Attach(magnets, catching);
    // Goes through the lines that don't catch as well: magnets already attached to one stay on it,
    // though no new ones join.
    for (CLitActorMagnetLine* const line : lines)
        MoveOntoLine(*line, GetMagnetsOf(*line));
}

void CLitMagnetAligner::Attach(const std::vector<CLitIMagnet*>& magnets, const Lines& lines) const {
    for (CLitIMagnet* const magnet : magnets) {
        // An attached magnet keeps its line, even if another one is closer.
        if (magnet->m_pAttachedLine) continue;
        for (const CLitMagnetPoint& point : GetPointsOfMagnet(*magnet)) {
            const auto line = std::ranges::find_if(lines, [&](const CLitActorMagnetLine* each) {
                return SegmentNearPoint(each->GetScreenLine(), ToPoint(point.m_position),
                                        point.m_fRadius);
            });
            // The first point within its radius of a line decides, in the order the magnet lists
            // its points; the nearest isn't searched for.
            if (line == lines.end()) continue;
            magnet->m_pAttachedLine = *line;
            magnet->m_nAttachedPointId = point.m_nId;
            if (magnet->m_bMoving) AttachSelection(**line);
            break;
        }
    }
}

// Brings the rest of a moving selection onto the line, whether or not it is in reach, and even
// from another line. The magnet that was caught already has this line, so it is skipped and keeps
// the point it was caught by.
void CLitMagnetAligner::AttachSelection(CLitActorMagnetLine& line) const {
    const CLitKSelectionManager* const selections = m_pVornic->GetSelectionManager();
    if (!selections) return;
    for (CLitActor* const actor : selections->GetSelectedActors())
        if (CLitIMagnet* const magnet = actor->AsMagnet();
            magnet && magnet->CanSnap() && magnet->m_pAttachedLine != &line) {
            magnet->m_pAttachedLine = &line;
            magnet->m_nAttachedPointId = CLitMagnetPoint::MAIN;
        }
}

void CLitMagnetAligner::MoveOntoLine(CLitActorMagnetLine& line,
                                     const std::vector<CLitIMagnet*>& magnets) {
    // Has to be taken before AttachMagnet extends the list, or newcomers would go unnoticed and
    // the ranks would be kept wrongly.
    const bool sameMagnets = magnets.size() == line.GetAttachedMagnets().size();
    if (line.IsActive())
        for (CLitIMagnet* const magnet : magnets)
            line.AttachMagnet(*magnet);

    const QLineF ends = line.GetScreenLine();
    std::vector<HeldMagnet> held = HoldMagnets(magnets);
    if (line.GetAlignmentMode() == LIT_SPACING_UNIFORM) {
        OrderMagnets(held, ends.p1(), line.IsActive() && sameMagnets);
        // Divides the line into one part more than there are magnets, which leaves both ends free.
        // Three magnets on 400 pixels stand at 100, 200 and 300, a single one in the middle.
        for (std::size_t i = 0; i < held.size(); ++i)
            held[i].MoveTo(ends.pointAt(double(i + 1) / double(held.size() + 1)));
    } else if (line.GetAlignmentMode() == LIT_SPACING_CUSTOM) {
        const QPointF normal = CLitDrawMagnetLine::ComputeNormal(ends);
        // A crossing beyond the ends counts too, as any kind but none is nonzero: for a line from
        // (0, 0) to (100, 0), a magnet at (130, 20) goes to (130, 0). Without a crossing, as on a
        // line without length, the magnet stays.
        for (const HeldMagnet& magnet : held)
            if (QPointF foot; ends.intersects({magnet.m_point, magnet.m_point + normal}, &foot))
                magnet.MoveTo(foot);
    }
}

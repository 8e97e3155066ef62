/*
 * Makes the edge lines of an actor, shows them in its geode and recognises arcs and straight lines
 * from them. BuildRepresentation asks MakeOutline for a new set, which is copied from an equal
 * actor through KnownOutlines or computed from m_drawables, and publishes it in m_outline. A
 * worker may do that part; StyleOutline and AttachDrawables add colours, widths and the place in
 * the geode later. Because lines are found again through m_outline, they must leave the geode
 * before it is replaced. Recognised features stay in the extras until they are released or sought
 * again.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/geometry/optimize/LitOptimizer.h"
#include "engine/geometry/outline/LitCoarseBores.h"
#include "engine/geometry/outline/LitFiletDetector.h"
#include "engine/geometry/outline/LitOutline.h"
#include "engine/geometry/outline/LitReverseEngineering.h"
#include "engine/geometry/outline/LitRoundExtent.h"
#include "engine/scene/actor/LitActorExtras.h"
#include "engine/scene/actor/LitActorOwnLook.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitViewportPropSet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "sgl/base/LitUserData.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "sgl/geosets/sglMonoIndexedTriangleStripSet.h"
#include "sgl/nodes/sglGeode.h"

#include <QCoreApplication>
#include <QThread>

#include <map>
#include <mutex>
#include <tuple>

namespace {

bool IsOnMainThread() {
    // Without an application object any thread counts as the main one.
    return !QCoreApplication::instance() ||
           QThread::currentThread() == QCoreApplication::instance()->thread();
}

// New sets that read the arrays of the others, with the usual look of outlines.
LitDrawableList CopyLines(const LitDrawableList& source) {
    LitDrawableList copies;
    copies.reserve(source.size());
    for (const auto& drawable : source) {
        const auto* const lines = dynamic_cast<const sglLineStripSet*>(drawable.get());
        if (!lines) continue;
        const auto copy = sglMake<sglLineStripSet>();
        copy->setNumPrimitives(lines->getNumPrimitives());
        copy->setVertices(lines->getVertices().getHolder());
        copy->setStripLengths(lines->getStripLengths().getHolder());
        CLitOutline::ApplyLook(*copy);
        copies.push_back(copy);
    }
    return copies;
}

void SetLineWidth(const LitDrawableList& drawables, float width) {
    const sglRef<sglStatelet> statelet = LineWidthStatelet(width);
    for (const auto& drawable : drawables)
        ReplaceStatelet(*drawable, statelet);
}

void AppendLines(LitDrawableList& list, const sglRef<sglLineStripSet>& lines) {
    if (lines) list.push_back(lines);
}

// Each connected part of the strips is one face.
void AppendFillets(LitDrawableList& list, const sglMonoIndexedTriangleStripSet& strips) {
    std::vector<sglRef<sglGeoSet>> faces;
    CLitOptimizer::SplitConnectedStrips(&strips, faces);
    for (const sglRef<sglGeoSet>& face : faces)
        AppendLines(list, CLitFiletDetector::FindFiletLine(*face));
}

} // namespace

void CLitActor::Outline::Select(std::int32_t mode, LitDrawableList& list) const {
    // These lines belong to every selection. LIT_OUTLINE_ALL_EDGES adds the smooth edges,
    // LIT_OUTLINE_FILLETS the fillets and LIT_OUTLINE_EVERYTHING both; LIT_OUTLINE_SHARP gets
    // nothing more.
    list.insert(list.end(), m_lines.begin(), m_lines.end());
    if (mode == LIT_OUTLINE_ALL_EDGES || mode == LIT_OUTLINE_EVERYTHING)
        list.insert(list.end(), m_edges.begin(), m_edges.end());
    if (mode == LIT_OUTLINE_FILLETS || mode == LIT_OUTLINE_EVERYTHING)
        list.insert(list.end(), m_fillets.begin(), m_fillets.end());
}

/// The outlines that there are, by what they were made of, so that ten thousand equal bolts are
/// outlined once.
class CLitActor::KnownOutlines {
public:
    /// Document, vertices, geometry, angle, and whether smooth edges and fillets are wanted. Files
    /// number their geometry alike, but copies of one share their vertices.
    using Key = std::tuple<const void*, const void*, std::string, float, bool, bool>;

    static std::shared_ptr<Outline> Find(const Key& key) {
        const std::lock_guard lock(s_mutex);
        const auto entry = s_outlines.find(key);
        // Entries don't own outlines: one whose outline is gone locks to null and counts as
        // unknown.
        return entry == s_outlines.end() ? nullptr : entry->second.lock();
    }
    static void Add(const Key& key, const std::shared_ptr<Outline>& outline) {
        const std::lock_guard lock(s_mutex);
        s_outlines[key] = outline;
        // Expired entries are swept out when the map has grown enough, not at each call. The first
        // sweep comes at 64 entries; if 10 survive it, the next comes at 84, and if 64 do, at 192.
        if (s_outlines.size() < s_nNextSweep) return;
        std::erase_if(s_outlines, [](const auto& entry) { return entry.second.expired(); });
        s_nNextSweep = 2 * s_outlines.size() + 64;
    }

private:
    static inline std::mutex s_mutex; // guards both
    static inline std::map<Key, std::weak_ptr<Outline>> s_outlines;
    static inline std::size_t s_nNextSweep = 64;
};

bool CLitActor::NeedsRepresentation(std::int32_t mode) const {
    if (!m_geode) return false;
    // Read once, so that both flags below come from the same outline even if another thread stores
    // a new one meanwhile.
    const std::shared_ptr<Outline> outline = m_outline;
    if (!outline || mode >= LIT_OUTLINE_EVERYTHING) return true;
    // For LIT_OUTLINE_ALL_EDGES any outline will do. One made for LIT_OUTLINE_SHARP lacks fillets
    // and is built again when they are wanted, whereas one made for fillets serves both.
    return (mode != LIT_OUTLINE_ALL_EDGES && !outline->m_bEdgesBuilt) ||
           (mode == LIT_OUTLINE_FILLETS && !outline->m_bFilletsBuilt);
}

void CLitActor::BuildRepresentation(std::int32_t mode) {
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    if (!IsUpdateEnabled() || !scene || !NeedsRepresentation(mode)) return;

    // The worker gets actors whose outline isn't in the scene, and changes no node.
    const bool shown = IsOnMainThread() && m_bOutlineAttached;
    // Taken out while m_outline still leads to the old lines; once it is replaced, DetachOutline
    // would look for the new ones and the old would stay in the geode.
    if (shown) AttachDrawables(false, mode);
    m_outline = MakeOutline(mode);
    if (IsOnMainThread()) StyleOutline();
    // Attaching may find that m_nOutlineMode needs more than was just built, and then calls this
    // method again. That ends there, because m_bOutlineAttached is still false and the inner call
    // attaches nothing.
    if (shown) AttachDrawables(true, m_nOutlineMode);
}

std::shared_ptr<CLitActor::Outline> CLitActor::MakeOutline(std::int32_t mode) const {
    const auto outline = std::make_shared<Outline>();
    outline->m_bEdgesBuilt = mode == LIT_OUTLINE_SHARP || mode == LIT_OUTLINE_FILLETS;
    outline->m_bFilletsBuilt = mode == LIT_OUTLINE_FILLETS;

    const sglGeode* const geode = GetGeometryGeode();
    const auto* const record =
        geode ? dynamic_cast<const CLitUserData*>(geode->getUserData()) : nullptr;
    const std::string identifier = record ? record->GetName() : std::string();
    // The vertices of the first geometry set stand for the actor's mesh in the key. The outline
    // holds them, so that their address can't pass to another array while the entry still leads to
    // an outline.
    for (const auto& drawable : m_drawables)
        if (const auto* const set = dynamic_cast<const sglGeoSet*>(drawable.get());
            set && !outline->m_vertices)
            outline->m_vertices = set->getVertices().getHolder();
    const bool shareable = outline->m_vertices && !identifier.empty() && identifier != "-1";
    const KnownOutlines::Key key(m_pVornic, outline->m_vertices.get(), identifier, m_fOutlineAngle,
                                 outline->m_bEdgesBuilt, outline->m_bFilletsBuilt);
    const std::shared_ptr<Outline> donor = shareable ? KnownOutlines::Find(key) : nullptr;
    if (donor) {
        // The line arrays are shared, but the sets must be the actor's own: colour and width are
        // set on them, and their parent count tells whether they are attached.
        outline->m_lines = CopyLines(donor->m_lines);
        outline->m_edges = CopyLines(donor->m_edges);
        outline->m_fillets = CopyLines(donor->m_fillets);
    } else {
        const CLitOutline builder(m_fOutlineAngle);
        if (outline->m_bEdgesBuilt) {
            // Here the drawables are outlined together, with sharp and smooth edges kept apart;
            // otherwise the loop below outlines one set at a time, with no such division.
            const CLitOutline::Lines lines = builder.BuildGeodeOutline(m_drawables);
            AppendLines(outline->m_lines, lines.m_sharp);
            AppendLines(outline->m_edges, lines.m_smooth);
        }
        for (const auto& drawable : m_drawables) {
            const auto* const set = dynamic_cast<const sglGeoSet*>(drawable.get());
            if (set && !outline->m_bEdgesBuilt)
                AppendLines(outline->m_lines, builder.BuildGeoSetOutline(*set));
            const auto* const strips = dynamic_cast<const sglMonoIndexedTriangleStripSet*>(set);
            if (strips && outline->m_bFilletsBuilt) AppendFillets(outline->m_fillets, *strips);
        }
    }
    // Also done after copying: the entry then leads to the newest outline and can outlive the
    // donor.
    if (shareable) KnownOutlines::Add(key, outline);
    return outline;
}

void CLitActor::ClearRepresentation() {
    DetachOutline();
    m_bOutlineAttached = false;
    m_outline = std::shared_ptr<Outline>();
    ReleaseRecognizedFeatures();
}

bool CLitActor::IsOutlineBuilt() const { return m_outline.load() != nullptr; }

LitDrawableList CLitActor::SelectOutline(std::int32_t mode) const {
    LitDrawableList list;
    // The local pointer keeps the outline alive while its lists are copied.
    if (const std::shared_ptr<Outline> outline = m_outline) outline->Select(mode, list);
    return list;
}

bool CLitActor::IsOutlineDrawable(const sglDrawable* drawable) const {
    const LitDrawableList lines = SelectOutline(LIT_OUTLINE_EVERYTHING);
    return drawable && std::find(lines.begin(), lines.end(), drawable) != lines.end();
}

bool CLitActor::AttachDrawables(bool attach, std::int32_t mode) {
    sglGeode* const geode = GetGeometryGeode();
    if (!geode) return false;
    const CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    if (!attach) {
        DetachOutline();
    } else if (scene && scene->IsOutlineReady()) {
        // An outline that was wished for before may have come from the worker since.
        if (!m_bOutlineAttached && NeedsRepresentation(mode)) BuildRepresentation(mode);
        StyleOutline();
        // What is shown follows m_nOutlineMode; the argument just decides whether something has to
        // be built. Lines with a parent are skipped, so that a repeated call adds none twice.
        for (const auto& line : SelectOutline(m_nOutlineMode))
            if (!line->getNumParents()) geode->addGeometry(line.get());
    }
    // Records the wish even when the scene wasn't ready and nothing was added. CollectDrawables
    // and BuildRepresentation go by it.
    m_bOutlineAttached = attach;
    return true;
}

void CLitActor::DetachOutline() {
    sglGeode* const geode = GetGeometryGeode();
    if (!geode) return;
    for (const auto& line : SelectOutline(LIT_OUTLINE_EVERYTHING))
        if (line->getNumParents()) geode->removeGeometry(line.get());
}

void CLitActor::StyleOutline() {
    const std::shared_ptr<Outline> outline = m_outline;
    if (!outline || outline->m_bStyled) return;
    outline->m_bStyled = true;
    SetOutlineColor(CLitColor(m_outlineColor));
    // The lines of the geometry keep the widths that they came with.
    SetLineWidth(SelectOutline(LIT_OUTLINE_EVERYTHING), m_fOutlineWidth + 0.5f);
}

void CLitActor::SetOutlineColor(const CLitColor& color) {
    // Kept even without an outline; StyleOutline applies it once there is one.
    m_outlineColor = color;
    if (!IsOutlineBuilt()) return;

    constexpr std::uint8_t translucentAlpha = 32;
    const CLitViewportPropSet& settings = CLitViewportPropSet::Of(m_pVornic);
    CLitMaterial material;
    GetMaterial(material);
    const bool opaque = material.m_diffuse.m_nAlpha == 255;
    // An illustration shows other colours than the parts' own.
    const CLitMaterial* const kept = CLitDraw::GetMaterial();
    const CLitColor& own = kept ? kept->m_diffuse : material.m_diffuse;
    CLitColor shown = settings.GetOutlineColorPerActor() ? own : color;
    // The fainter of two opacities wins. With 255 in the colour and 200 in the settings, an opaque
    // actor gets 200, while a diffuse alpha of 128 makes it 32.
    shown.m_nAlpha =
        std::min(color.m_nAlpha, opaque ? settings.GetOutlineColor().m_nAlpha : translucentAlpha);
    for (const auto& line : SelectOutline(LIT_OUTLINE_EVERYTHING))
        if (auto* const set = dynamic_cast<sglGeoSet*>(line.get())) PaintLines(*set, shown);
}

void CLitActor::SetOutlineWidth(float width) {
    m_fOutlineWidth = width;
    SetLineWidth(SelectOutline(LIT_OUTLINE_EVERYTHING), width + 0.5f);
    OwnLook::ApplyOutlineWidth(*this);
}

void CLitActor::RecognizeFeatures() {
    ReleaseRecognizedFeatures();
    if (SelectOutline(LIT_OUTLINE_EVERYTHING).empty()) BuildRepresentation(0);
    const auto recognize = CLitPreferences::GetInstance().GetAdvancedCurvesDetection()
                               ? CLitReverseEngineering::RecognizeAdvanced
                               : CLitReverseEngineering::Recognize;
    // Passed in and out: recognition may change it, and the result is stored at the end if
    // m_fChordalError was still -1.
    double deviation = m_fChordalError;
    CLitReverseEngineering::Arcs arcs;
    CLitReverseEngineering::Lines lines;
    const LitDrawableList outline = SelectOutline(LIT_OUTLINE_EVERYTHING);
    recognize(outline, m_drawables, arcs, lines, deviation);
    // Gets the arcs and lines that the first pass has filled, so the order matters.
    RecognizeCoarseBores(outline, m_drawables, arcs, lines, deviation);
    NeedExtras().m_arcs.assign(arcs.begin(), arcs.end());
    m_extras->m_lines.assign(lines.begin(), lines.end());
    // A tolerance that the document gives stays.
    if (m_fChordalError == -1.0f) m_fChordalError = float(deviation);
}

void CLitActor::RecognizeStraightLines(sglLineStripSet& strips) {
    double deviation = m_fChordalError;
    CLitReverseEngineering::Arcs arcs;
    CLitReverseEngineering::Lines lines;
    CLitReverseEngineering::Recognize({&strips}, {}, arcs, lines, deviation);
    // Adds to the lines that are there, unlike RecognizeFeatures, which replaces them. Arcs found
    // on the way are dropped.
    std::ranges::copy(lines, std::back_inserter(NeedExtras().m_lines));
    if (m_fChordalError == -1.0f) m_fChordalError = float(deviation);
}

void CLitActor::GetRecognizedFeatures(std::vector<LitRef<CLitObject>>& list) {
    if (!IsOutlineBuilt()) BuildRepresentation(m_nOutlineMode);
    const auto isEmpty = [this] {
        return !m_extras || (m_extras->m_arcs.empty() && m_extras->m_lines.empty());
    };
    const auto getSearch = [this] {
        return std::pair(m_outline.load(),
                         CLitPreferences::GetInstance().GetAdvancedCurvesDetection());
    };
    // An actor without arcs and lines would be searched at each call, so a vain search is repeated
    // just when the outline or the setting has changed since.
    if (isEmpty() && (!IsOutlineBuilt() || !m_extras || m_extras->m_soughtInVain != getSearch())) {
        RecognizeFeatures();
        // Noted after RecognizeFeatures, which resets the mark when it starts. Without an outline
        // nothing is noted, and the next call tries again.
        if (isEmpty() && IsOutlineBuilt()) NeedExtras().m_soughtInVain = getSearch();
    }
    if (!m_extras) return;
    list.insert(list.end(), m_extras->m_arcs.begin(), m_extras->m_arcs.end());
    list.insert(list.end(), m_extras->m_lines.begin(), m_extras->m_lines.end());
}

CLitBBox CLitActor::GetShapeBound(const sglMatrixf& place, const CLitBBox& others) {
    // So much larger than the coarsest mesh may a round part be.
    constexpr float ROOM = 1.15f;
    CLitBBox bound = CLitOptimizer::GetListBound(m_drawables, place), room = bound;
    room.ScaleAboutCenter(ROOM);
    // Recognition can be spared when the box, with room added, lies inside the others: a side from
    // 0 to 100 is tested as -7.5 to 107.5.
    if (bound.isEmpty() || (others.Contains(room.min) && others.Contains(room.max))) return bound;
    std::vector<LitRef<CLitObject>> features;
    GetRecognizedFeatures(features);
    for (const LitRef<CLitObject>& feature : features)
        if (const auto* const arc = dynamic_cast<const CLitArc*>(feature.get()))
            bound.Merge(arc->GetExtent(place));
    // What was recognised at edges says nothing of other faces.
    static const std::int32_t s_nError = CLitPropIDServer::Instance().GetID(u"Actor.ChordalError");
    // Comes after GetRecognizedFeatures, which may have replaced an m_fChordalError of -1 with the
    // deviation it found.
    if (HasNeutralProperty(s_nError))
        bound.Merge(FindRoundExtent(m_drawables, place, m_fChordalError));
    return bound;
}

void CLitActor::ReleaseRecognizedFeatures() {
    if (!m_extras) return;
    m_extras->m_arcs.clear();
    m_extras->m_lines.clear();
    // Without this reset the next GetRecognizedFeatures could take the earlier vain search as
    // still valid and skip a new one.
    m_extras->m_soughtInVain = {};
}

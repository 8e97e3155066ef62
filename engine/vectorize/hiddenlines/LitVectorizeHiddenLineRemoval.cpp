/*
 * Computes which lines of a viewport's objects are visible and stores them as line strips, ellipse
 * arcs and annotation lines. Execute first draws a frame, may leave out objects that show no
 * pixel, and hands the rest to a Run. The Run reads the objects into parts and occluders,
 * classifies the edges of the parts in batches on worker threads, makes lines and arcs meet, and
 * converts the lines last. All objects must be read before the first edge is classified, since any
 * occluder may hide any part. A cancelled run leaves no results behind.
 */
#include "engine/vectorize/hiddenlines/LitVectorizeHiddenLineRemoval.h"

#include "engine/actors/shapes/LitActorCurveWire.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/paper/widgets/Lit2dWidgetPanel.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/storage/geometryfile/LitWorkers.h"
#include "engine/vectorize/hiddenlines/LitHlrAnnotations.h"
#include "engine/vectorize/hiddenlines/LitHlrCuts.h"
#include "engine/vectorize/hiddenlines/LitHlrPart.h"
#include "engine/vectorize/hiddenlines/LitHlrStyles.h"
#include "engine/vectorize/hiddenlines/LitOcclusion.h"
#include "engine/vectorize/hiddenlines/LitVectoTrimer.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/services/LitDialogHelper.h"
#include "Fennix/services/LitProgressBar.h"
#include "platform/Texts.h"
#include "sgl/nodes/sglGeode.h"

#include <QScopeGuard>

#include <atomic>
#include <set>

namespace {

constexpr int TEXT_HLR_INITIALIZATION = 11672;
constexpr int TEXT_HLR = 82705;

/// Parts whose edges are in memory at a time.
constexpr std::size_t PARTS_PER_BATCH = 2048;
constexpr std::size_t EDGES_PER_TASK = 256;
// Used in custom mode only, where parts take their priority as the layer.
constexpr std::int32_t PUBLICATION_LAYER = 100;
/// What is less opaque hides nothing.
constexpr std::uint8_t LEAST_HIDING_ALPHA = 250;

/// Equal for geometry that reads the same arrays in the same way.
using HlrMeshKey = std::vector<std::tuple<const void*, const void*, unsigned, unsigned>>;

// The key holds bare addresses, which identify the arrays only while these exist, so keys must not
// be kept beyond the reading of the objects. Drawables that are no geometry sets add nothing to
// it.
HlrMeshKey GetMeshKey(const LitDrawableList& drawables) {
    HlrMeshKey key;
    for (const auto& drawable : drawables)
        if (const auto* const set = dynamic_cast<const sglGeoSet*>(drawable.get())) {
            const sglIndexPtr* const indices = set->getTopology().vertexIndices;
            key.emplace_back(set->getVertices().getElements(),
                             indices ? indices->getElements() : nullptr, set->getNumPrimitives(),
                             set->getPrimitiveMode());
        }
    return key;
}

// Such an actor is handled as a part, not as an annotation. Its own geometry serves as its
// outline, and it gets no face mesh.
bool IsWire(const CLitActor& actor) {
    return actor.IsPublication() && dynamic_cast<const CLitActorCurveWire*>(&actor);
}

/// Not where parts are seen through cuts, or through the parts of other layers.
bool CanCullObjects(const std::vector<CLitActor*>& objects, const CLitViewport& viewport) {
    if (viewport.GetManager()->IsAnyCuttingPlaneEnabled()) return false;
    // In the other modes GetLayer puts everything on layer 0.
    if (viewport.GetRenderer().GetRenderMode() != LIT_RENDER_CUSTOM) return true;
    std::set<std::int32_t> layers;
    // Mesh priorities of 0, 0 and 3 make two layers and rule out culling; no mesh at all, or a
    // single priority, allows it.
    for (const CLitActor* const actor : objects)
        if (actor->IsMesh()) layers.insert(actor->GetPriority());
    return layers.size() <= 1;
}

/// The triangles of an annotation that stands in the scene like a part.
LitDrawableList BuildPublicationSolid(CLitPub& publication, CLitViewport& viewport) {
    // The first component that yields a solid is used. Without one the list stays empty, and
    // AddPart then adds nothing.
    for (const auto& drawable : publication.GetDrawables())
        if (auto* const component = dynamic_cast<CLitDrawComponent*>(drawable.get()))
            if (const auto solid =
                    component->CreateGeoSet(&viewport, publication.GetWorldFrame(), false))
                return {solid};
    return {};
}

} // namespace

/// The working state of one Execute.
class CLitVectorizeHiddenLineRemoval::Run {
public:
    Run(CLitVectorizeHiddenLineRemoval& owner, CLitViewport& viewport)
        : m_owner(owner),
          m_settings(owner.m_settings),
          m_viewport(viewport),
          m_view(viewport, owner.m_clipPanel.get()),
          m_cuts(viewport, m_view, m_settings.m_bShowCuttingLines),
          m_annotations(viewport, m_view, m_cuts, m_settings.m_fThicknessShadowsOfAttachs),
          m_bCustomMode(viewport.GetRenderer().GetRenderMode() == LIT_RENDER_CUSTOM),
          m_bEllipses(m_settings.m_bEllipses && !m_view.IsPerspective()),
          m_workers(owner.m_bWithThreads) {}

    bool Execute(const std::vector<CLitActor*>& objects) {
        if (!ReadObjects(objects) || !RemoveHiddenLines()) return false;
        // The arcs are gathered into one vector before trimming, because the trimmer keeps
        // pointers to its elements. Nothing may be added or removed while TrimLines runs.
        for (HlrPart& part : m_parts)
            std::ranges::copy(part.m_arcs, std::back_inserter(m_owner.m_arcs));
        PruneEllipseArcs(m_owner.m_arcs);
        if (m_bEllipses && !TrimLines()) return false;
        // Trimming has moved ends of arcs, so they are pruned once more. The trimmer with its
        // pointers is gone by now.
        PruneEllipseArcs(m_owner.m_arcs);
        BuildStripSets();
        return true;
    }

private:
    // Progress

    [[nodiscard]] auto BeginStep(std::size_t total, int text) {
        CLitProgressBar* const progress = m_owner.m_pProgress;
        if (progress) progress->BeginStep(double(total), platform::text(text));
        // Reset even without a progress bar, since RemoveHiddenLines uses the count as its
        // position in the parts.
        m_nDone = 0;
        // The caller must hold the guard for as long as the step lasts; dropping it would end the
        // step at once.
        return qScopeGuard([progress] {
            if (progress) progress->EndStep();
        });
    }

    /// Unless it is forced, a progress bar looks for Escape only when it moves.
    bool IsCancelled(bool forced = false) const {
        return m_owner.m_pProgress ? m_owner.m_pProgress->SetPos(double(m_nDone), forced)
                                   : CLitDialogHelper::WasEscapePressed();
    }

    /// Calls `work` with each number below `count`, on the workers. False when it was cancelled.
    template <class Work>
    bool ForEach(std::size_t count, const Work& work) {
        // The workers draw numbers from one shared counter, so a slow item doesn't hold up the
        // others. `work` runs on several threads at a time and may change only what belongs to its
        // number.
        std::atomic<std::size_t> next = 0;
        std::vector<std::future<void>> tasks;
        for (int i = 0; i < m_workers.GetCount(); ++i)
            tasks.push_back(m_workers.Run([&] {
                for (std::size_t number; (number = next++) < count;)
                    work(number);
            }));
        bool cancelled = false;
        // The tasks refer to local variables, so each must have ended before this returns, even
        // after a cancellation.
        for (std::future<void>& task : tasks)
            do {
                // Only the calling thread asks for a cancellation, about every 50 milliseconds. It
                // has to force the question, as the progress bar doesn't move during the wait.
                cancelled = cancelled || IsCancelled(true);
                // Makes the counter run out: the workers finish the items they have begun and take
                // no more.
                if (cancelled) next = count;
            } while (task.wait_for(std::chrono::milliseconds(50)) != std::future_status::ready);
        return !cancelled;
    }

    // Reading the document

    bool ReadObjects(const std::vector<CLitActor*>& objects) {
        const auto step = BeginStep(objects.size(), TEXT_HLR_INITIALIZATION);
        // Held until the method returns, also when it is cancelled, because GetOutlines builds
        // representations on this thread.
        const auto outlining = PauseOutlineThread();
        for (CLitActor* const actor : objects) {
            // Counted before the question, so that the bar moves with each object and looks for
            // Escape.
            ++m_nDone;
            if (IsCancelled()) return false;
            ReadObject(*actor);
        }
        // The parts share ownership of their meshes; the map only served to find equal geometry.
        m_meshes.clear();
        return true;
    }

    /// Outlines are built by one thread at a time.
    [[nodiscard]] QScopeGuard<std::function<void()>> PauseOutlineThread() {
        CLitSceneManager* const scene = m_viewport.GetVornic()->GetSceneManager();
        // Remembered so that a thread that wasn't running isn't started afterwards.
        const bool running = scene && scene->GetOutlineThread();
        if (running) scene->StopOutlineThread();
        // Runs on every way out of ReadObjects. The `std::function` gives the guard a type that
        // can be written as the return type.
        return qScopeGuard(std::function([this, scene, running] {
            if (!running) return;
            m_viewport.GetManager()->RefreshOutlines();
            scene->StartOutlineThread();
        }));
    }

    void ReadObject(CLitActor& actor) {
        CLitMaterial material;
        const std::uint8_t alpha = actor.GetMaterial(material).m_diffuse.m_nAlpha;
        // What is fully transparent gives no lines and hides nothing.
        if (!alpha || !actor.GetEffectiveAlpha()) return;
        // Decides only whether the actor hides others. With an alpha of 249 it still gets lines of
        // its own, but only from 250 on does it become an occluder.
        const bool opaque =
            alpha >= LEAST_HIDING_ALPHA && actor.GetVisibilityMode() == LIT_MODE_SHOWN;

        // The order of the cases matters. Annotations with a depth test become parts made of their
        // solid, the remaining ones except wires go to AddPublication, and wires join the ordinary
        // actors. Special actors that match neither of the first two cases are left out.
        auto* const publication = actor.IsPublication() ? dynamic_cast<CLitPub*>(&actor) : nullptr;
        if (publication && publication->IsDepthTested()) {
            AddPart(actor, BuildPublicationSolid(*publication, m_viewport), opaque);
        } else if (publication && !IsWire(actor)) {
            AddPublication(*publication);
        } else if (!actor.IsSpecialActor()) {
            AddPart(actor, actor.GetDrawables(), opaque);
        }
    }

    std::int32_t GetLayer(const CLitActor& actor) const {
        // With one common layer, the layers make no difference between actors.
        if (!m_bCustomMode) return 0;
        return actor.IsPublication() ? PUBLICATION_LAYER : actor.GetPriority();
    }

    HlrTest::Coverage GetCoverage() const {
        if (m_owner.m_nSilhouetteMode == LIT_SILHOUETTES_OF_ACTORS) return HlrTest::OWN_COVERAGE;
        return m_owner.m_nSilhouetteMode == LIT_SILHOUETTES_OF_MODEL ? HlrTest::ALL_COVERAGE
                                                                     : HlrTest::NO_COVERAGE;
    }

    LitDrawableList GetOutlines(CLitActor& actor, const LitDrawableList& geometry) const {
        if (IsWire(actor)) return geometry;
        const std::int32_t asked = m_settings.m_nConstructionEdges;
        // Any setting other than 1 or 2 counts as 0. Building and selecting must use the same
        // mode.
        const std::int32_t mode = asked == 1 || asked == 2 ? asked : 0;
        if (actor.IsMesh()) actor.BuildRepresentation(mode);
        return actor.SelectOutline(mode);
    }

    void AddPart(CLitActor& actor, const LitDrawableList& geometry, bool opaque) {
        HlrPart part;
        CLitBBox bound;
        // The bound covers all geometry sets, while the first one is kept for the material of the
        // finished lines.
        for (const auto& drawable : geometry)
            if (auto* const set = dynamic_cast<sglGeoSet*>(drawable.get())) {
                bound.Merge(set->getBound());
                if (!part.m_geoSet) part.m_geoSet = set;
            }
        // Without a geometry set there is nothing to outline, and BuildStripSets relies on one
        // being there.
        if (!part.m_geoSet) return;

        // Tolerances follow the size of the part in the world. A size of (3, 4, 0) at a scale of 2
        // has a diagonal of 10, which gives a threshold of 0.001 and a tolerance of 0.01 for
        // circles.
        const CLitFrame &place = actor.GetWorldFrame(), &eye = m_viewport.GetCamera()->GetFrame();
        const sglVec3f size = bound.GetSize(), scale = place.GetScale();
        const double diagonal =
            sglVec3f{size.x * scale.x, size.y * scale.y, size.z * scale.z}.length();
        part.m_pActor = &actor;
        part.m_outlines = GetOutlines(actor, geometry);
        // Takes local coordinates to the world first, then to the camera.
        part.m_toCamera = m_view.GetWorldToCamera() * sglMatrixd(place.GetMatrix());
        // In the part's own coordinates, so the mesh needs no transformation: a point in
        // perspective, otherwise a direction.
        part.m_eye = m_view.IsPerspective() ? place.PointToLocal(eye.GetOrigin())
                                            : place.VectorToLocal(-eye.GetZAxis());
        part.m_test = {.m_pOwner = &actor,
                       .m_dThreshold = 1e-4 * diagonal,
                       .m_nLayer = GetLayer(actor),
                       .m_coverage = GetCoverage()};
        part.m_sections = m_cuts.GetSections(actor);
        if (m_bEllipses && !actor.IsSpecialActor())
            part.m_circles = FindOutlineCircles(actor, part.m_toCamera, 1e-3 * diagonal);
        if (!IsWire(actor)) {
            part.m_uncut = m_cuts.GetUncut(actor);
            // Actors that show the same arrays share one mesh, whatever their placement. A new key
            // yields a null pointer here, which the next line fills.
            std::shared_ptr<HlrMesh>& mesh = m_meshes[GetMeshKey(geometry)];
            if (!mesh) mesh = std::make_shared<HlrMesh>(geometry);
            part.m_mesh = mesh;
        }
        // Copies from the part, so it must come before the part is moved away below.
        if (opaque)
            m_occluders.push_back({&actor,
                                   GetLayer(actor),
                                   !actor.IsSpecialActor(),
                                   geometry,
                                   part.m_toCamera,
                                   {},
                                   part.m_uncut});
        m_parts.push_back(std::move(part));
    }

    void AddPublication(CLitPub& publication) {
        // Collecting annotations needs the viewport's render context to be current.
        const LitCurrentRC current(m_viewport.GetRenderContext());
        HlrOccluder bands;
        // Collect fills the bands as well as returning the lines.
        std::optional<HlrPublication> lines = m_annotations.Collect(publication, bands.m_bands);
        if (!lines) return;
        m_owner.m_publications.push_back(std::move(*lines));
        bands.m_pOwner = static_cast<CLitActor*>(&publication);
        bands.m_nLayer = GetLayer(publication);
        // Annotations that aren't shown hide nothing, though their lines are still collected.
        if (m_settings.m_bShowAnnotations) m_occluders.push_back(std::move(bands));
    }

    // Visibility

    bool RemoveHiddenLines() {
        const auto step = BeginStep(m_parts.size(), TEXT_HLR);
        // Takes over the whole list, so no occluder can be added after this.
        const HlrOccluders occluders(m_view, std::move(m_occluders),
                                     m_settings.m_fThicknessShadows / 1000.0,
                                     m_settings.m_bBackCulling);
        // The count of finished parts is also the start of the next batch. 5000 parts make batches
        // of 2048, 2048 and 904.
        while (m_nDone < m_parts.size()) {
            const std::size_t count = std::min(PARTS_PER_BATCH, m_parts.size() - m_nDone);
            if (!ProcessBatch(std::span(m_parts).subspan(m_nDone, count), occluders)) return false;
            m_nDone += count;
        }
        for (HlrPublication& publication : m_owner.m_publications) {
            if (IsCancelled()) return false;
            m_annotations.Finish(publication, occluders);
        }
        return true;
    }

    bool ProcessBatch(std::span<HlrPart> parts, const HlrOccluders& occluders) {
        const auto collect = [&](std::size_t i) {
            parts[i].CollectEdges(m_view, m_settings.m_bMergeOutlineAndSilhouette);
        };
        const auto build = [&](std::size_t i) {
            // The edges are released as soon as they are classified, which bounds the memory to
            // one batch. BuildLines has to work without them.
            parts[i].m_edges.clear();
            parts[i].BuildLines(m_view, m_settings.m_nRefinement);
        };
        // Each stage ends for the whole batch before the next begins. Classification refers to the
        // collected edges by span, so they may not change or go before it is done.
        return ForEach(parts.size(), collect) && ClassifyEdges(parts, occluders) &&
               ForEach(parts.size(), build);
    }

    /// The edges of a large part are shared among the workers too.
    bool ClassifyEdges(std::span<HlrPart> parts, const HlrOccluders& occluders) {
        // One piece of work with a result of its own, so the workers share nothing that they
        // write. The pointer and the span stay valid because neither the parts nor their edges
        // change meanwhile.
        struct Task {
            HlrPart* m_pPart;
            HlrPieces::key_type m_key;
            std::span<const HlrSegment> m_edges;
            HlrPieces m_pieces;
        };
        std::vector<Task> tasks;
        for (HlrPart& part : parts)
            for (const auto& [key, edges] : part.m_edges)
                for (std::size_t first = 0; first < edges.size(); first += EDGES_PER_TASK) {
                    // 1000 edges under one key become tasks of 256, 256, 256 and 232.
                    const std::size_t count = std::min(EDGES_PER_TASK, edges.size() - first);
                    tasks.push_back({&part, key, std::span(edges).subspan(first, count), {}});
                }
        if (!ForEach(tasks.size(), [&](std::size_t i) {
                Task& task = tasks[i];
                task.m_pieces =
                    task.m_pPart->Classify(task.m_key, task.m_edges, occluders, m_bCustomMode);
            }))
            return false;
        // Merged on the calling thread and in the order of the tasks, so the result doesn't depend
        // on which worker finished first.
        for (const Task& task : tasks)
            for (const auto& [key, pieces] : task.m_pieces) {
                // Visible circles are given as arcs even where straight lines aren't wanted.
                const bool arc = key.second != HLR_NO_CIRCLE && key.first != HLR_HIDDEN;
                if (!arc && !IsWanted(key.first)) continue;
                HlrSegments& all = task.m_pPart->m_pieces[key];
                all.insert(all.end(), pieces.begin(), pieces.end());
            }
        return true;
    }

    // Output

    bool IsWanted(HlrLineKind kind) const {
        // Sections have a switch of their own; all kinds other than these and hidden lines follow
        // the one for visible lines.
        if (kind == HLR_SECTIONS) return m_settings.m_bShowCuttingLines;
        return kind == HLR_HIDDEN ? m_settings.m_bShowHiddenLines : m_settings.m_bShowVisibleLines;
    }

    bool TrimLines() {
        std::vector<LitPolylines*> visible;
        CLitBBox box(true);
        // Hidden lines and sections are not trimmed. The pointers into the parts hold because no
        // part is added any more.
        for (HlrPart& part : m_parts)
            for (const HlrLineKind kind : {HLR_EDGES, HLR_SILHOUETTES}) {
                visible.push_back(&part.m_lines[kind]);
                for (const sglVec3f& point : part.m_lines[kind].m_points)
                    box.ExtendBy(point);
            }
        for (const HlrArc& arc : m_owner.m_arcs)
            box.Merge(arc.m_ellipse.GetBound());
        // The trimmer must not be given an empty box, and there is nothing to trim.
        if (box.isEmpty()) return true;

        const auto step = BeginStep(1, TEXT_HLR);
        CLitVectoTrimer trimmer(box);
        for (const HlrArc& arc : m_owner.m_arcs)
            trimmer.AddArc(arc.m_ellipse);
        // Comes after the arcs are added, because it looks for them, and before the strips are,
        // because the trimmer copies their points and has to get the moved ones.
        if (!ForEach(visible.size(), [&](std::size_t i) { trimmer.SnapChordsToArcs(*visible[i]); }))
            return false;
        for (const LitPolylines* const strips : visible)
            trimmer.AddStripSet(*strips);
        AddKeepOuts(trimmer);
        // Runs on this thread alone, between the two parallel steps, since the trimmer reads these
        // same arcs through its pointers.
        for (HlrArc& arc : m_owner.m_arcs)
            trimmer.SnapArcEnds(arc.m_ellipse);
        // Each worker changes just its own strips and compares them with the trimmer's copies, so
        // the order of the work has no influence.
        return ForEach(visible.size(), [&](std::size_t i) { trimmer.SnapStripEnds(*visible[i]); });
    }

    /// The gaps around the lines of annotations stay open.
    void AddKeepOuts(CLitVectoTrimer& trimmer) const {
        for (const HlrPublication& publication : m_owner.m_publications)
            for (const HlrComponentEdges& component : publication.m_components) {
                // Components without a clearance leave no gap to protect. A clearance of 5 gives a
                // half width of 5.5, so ends slightly outside it are refused too.
                if (!component.m_clearance) continue;
                for (const auto& [number, lines] : component.m_segments)
                    for (const auto& [a, b] : lines.m_visible)
                        trimmer.AddKeepOut({sglVec3f(a), sglVec3f(b)},
                                           float(1.1 * *component.m_clearance));
            }
    }

    void BuildStripSets() {
        for (const HlrPart& part : m_parts)
            for (int number = 0; number < HLR_LINE_KINDS; ++number) {
                const auto kind = HlrLineKind(number);
                // Must be asked again here, as pieces of visible circles are kept even when
                // visible lines aren't wanted.
                if (!IsWanted(kind) || part.m_lines[kind].m_points.empty()) continue;
                const auto strips = MakeLineStripSet(part.m_lines[kind], {0, 0, 0, 1});
                ApplyStripSetMaterial(m_settings, *part.m_pActor, *part.m_geoSet, *strips, kind);
                m_owner.m_results[kind].push_back({part.m_pActor, strips});
            }
    }

    CLitVectorizeHiddenLineRemoval& m_owner;
    const LitHLRSettings& m_settings;
    CLitViewport& m_viewport;
    // Members are initialized in the order of their declaration. The view must stay ahead of the
    // cuts, the annotations and m_bEllipses, and the cuts ahead of the annotations, because each
    // is built from those before it.
    const HlrView m_view;
    const HlrCuts m_cuts;
    const HlrAnnotations m_annotations;
    const bool m_bCustomMode;
    const bool m_bEllipses;

    std::map<HlrMeshKey, std::shared_ptr<HlrMesh>> m_meshes;
    std::vector<HlrPart> m_parts;
    std::vector<HlrOccluder> m_occluders;
    /// Of the current progress step.
    std::size_t m_nDone = 0;
    // Declared last and so destroyed first, while everything that the work refers to still exists.
    LitWorkers m_workers;
};

void CLitVectorizeHiddenLineRemoval::SetClipPanel(CLit2dWidgetPanel* panel) {
    m_clipPanel = LitRef<CLit2dWidgetPanel>(panel);
}

void CLitVectorizeHiddenLineRemoval::ClearResults() {
    m_results = {};
    m_arcs.clear();
    m_publications.clear();
}

bool CLitVectorizeHiddenLineRemoval::Execute(CLitViewport* viewport) {
    ClearResults();
    if (!viewport || !viewport->GetManager() || !viewport->GetVornic() || !viewport->GetCamera() ||
        viewport->GetSize().isEmpty())
        return false;
    // A frame brings the scene up to date and gives annotations their sizes and places.
    viewport->Draw(false, false);
    viewport->Redraw();
    // Objects that are culled are never read, so their hidden lines are missing from the results
    // too.
    const bool culls = m_settings.m_bOcclusionCulling && CanCullObjects(m_objects, *viewport);
    if (Run(*this, *viewport)
            .Execute(culls ? CullOccludedObjects(m_objects, *viewport) : m_objects))
        return true;
    // A cancelled run may already have stored annotations and arcs; the caller gets either
    // everything or nothing.
    ClearResults();
    return false;
}

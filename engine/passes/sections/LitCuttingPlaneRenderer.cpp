/*
 * Draws a view whose actors are cut by planes, and decides which annotations these planes hide.
 * DrawCutScene collects the planes, finds for each displayed actor which of them cut it and on
 * which side it lies, and then runs passes that leave out the actors of other sides, with caps and
 * planes drawn in between and after. The lists of actors, sides and cutters run in parallel. Bit i
 * of a Cutters mask means m_cutters[i], which is also clip plane i. IsHiddenByCuttingPlanes needs
 * no renderer: it judges the places that an annotation is about.
 */
#include "engine/passes/sections/LitCuttingPlaneRenderer.h"

#include "engine/annotations/arrows/LitRLArrow.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/annotations/text/LitText.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitCurve.h"
#include "engine/measurements/base/LitDrawQuotation.h"
#include "engine/measurements/base/LitMeasurePainter.h"
#include "engine/measurements/base/LitQuotation.h"
#include "engine/passes/sections/LitSectionCaps.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/gl/LitShaderManager.h"
#include "engine/render/gl/LitTile.h"
#include "engine/render/renderer/LitIClipPlane.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/drawn/LitPub.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "sgl/draw/sglDepthSort.h"
#include "sgl/draw/sglView.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/state/sglBlending.h"
#include "sgl/state/sglColorMask.h"
#include "sgl/state/sglDepthMask.h"
#include "sgl/state/sglStateCache.h"
#include "sgl/state/sglTransparency.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <array>
#include <functional>
#include <map>
#include <span>

#include <GL/gl.h>

namespace {

// Exists for its initialiser, which sets the factory while the statics are initialised; the value
// itself isn't read.
[[maybe_unused]] const bool s_bSectionsPlugged =
    (LitISections::s_pMake = [](CLitRenderer& renderer) -> std::unique_ptr<LitISections> {
        return std::make_unique<CLitCuttingPlaneRenderer>(renderer);
    });

/// A point, a piece of a line, or a box that may lie askew, with the ways from its middle to its
/// sides.
struct Place {
    sglVec3f m_middle;
    std::array<sglVec3f, 3> m_ways{};
    /// Which cutting planes count is its part's matter; null where there is none.
    CLitActor* m_pPart = nullptr;
};

/// Null for one that stands free, or on a group or another annotation.
CLitActor* GetPart(const CLitAnchor& anchor) {
    auto* const owner = dynamic_cast<CLitActor*>(anchor.GetOwner());
    return owner && !owner->IsSpecialActor() ? owner : nullptr;
}

// The ways are turned but not moved, so a corner is the middle plus or minus each of them. A box
// of 4 by 2 by 2 has ways with lengths 2, 1 and 1.
Place GetPlace(const CLitBBox& box, const CLitFrame& frame) {
    const sglVec3f half = box.GetSize() / 2;
    return {frame.PointToGlobal(box.GetCenter()),
            {frame.VectorToGlobal({half.x, 0, 0}), frame.VectorToGlobal({0, half.y, 0}),
             frame.VectorToGlobal({0, 0, half.z})}};
}

/// Around what slants, its own box is closer than one along the world's axes. Groups have no own.
Place GetPlace(CLitDraw& part) {
    const auto* const actor = dynamic_cast<const CLitActor*>(&part);
    const CLitBBox own = actor ? actor->GetDrawablesBound() : CLitBBox();
    return own.isEmpty() ? GetPlace(part.GetWorldBound(), {}) : GetPlace(own, part.GetWorldFrame());
}

/// All of the arrow, for each part that it is attached to: most anchors are handles for its sizes,
/// and a free end goes with the part at the other one.
std::vector<Place> GetPlacesOfArrow(const CLitRLArrow& arrow) {
    // A straight one turns its width to the camera.
    const float length = arrow.GetLength();
    // With a length of 10 this is a box without width from 0 to 10 on the arrow's own x axis: its
    // middle is at 5, its first way is 5 long and the other two are zero.
    const CLitBBox box = length > 0 ? CLitBBox({}, {length, 0, 0}) : arrow.GetDrawablesBound();
    const Place drawn = GetPlace(box, arrow.GetWorldFrame());
    std::vector<Place> places;
    for (const auto& [id, anchor] : arrow.GetAnchorMap())
        if (CLitActor* const part = GetPart(*anchor))
            places.push_back({drawn.m_middle, drawn.m_ways, part});
    return places.empty() ? std::vector{drawn} : places;
}

/// In pieces: a line may cross a slice that none of its points lies in.
void AddLine(std::vector<Place>& places, std::span<const sglVec3f> points, const CLitFrame& frame,
             CLitActor* part) {
    // The first piece starts and ends at the first point, so that a line of a single point has a
    // place too. Each further point adds the piece that leads to it.
    for (std::size_t i = 0; i < points.size(); ++i) {
        const sglVec3f from = frame.PointToGlobal(points[i ? i - 1 : 0]),
                       to = frame.PointToGlobal(points[i]);
        places.push_back({(from + to) / 2, {(to - from) / 2}, part});
    }
}

/// What an annotation is about, in the world: the line or arrow that it draws, the edge that it
/// measures, the parts that a callout numbers, or else its anchors.
std::vector<Place> GetJudgedPlaces(const CLitActor& actor) {
    if (const auto* const arrow = dynamic_cast<const CLitRLArrow*>(&actor))
        return GetPlacesOfArrow(*arrow);
    const auto* const text = dynamic_cast<const CLitText*>(&actor);
    // Labels and redlines without a part stay where the user has put them.
    const bool isNote =
        text ? !text->IsMeasurement() : dynamic_cast<const CLitRedline*>(&actor) != nullptr;
    std::vector<Place> places;
    CLitActor* firstPart = nullptr;
    for (const auto& [id, anchor] : actor.GetAnchorMap()) {
        if (dynamic_cast<const CLitAnchor2D*>(anchor.get()) || (text && !text->IsPointAnchor(id)))
            continue;
        if (isNote && !anchor->GetOwnerHandle()) continue;
        CLitDraw* const part = actor.HasKind(LIT_KIND_CALLOUT) ? anchor->GetOwner() : nullptr;
        // A callout is judged by the whole box of its part, others by the anchor's point. A part
        // with an empty box falls back to the point.
        places.push_back(part && !part->GetWorldBound().isEmpty()
                             ? GetPlace(*part)
                             : Place{anchor->GetWorldFrame().GetOrigin()});
        places.back().m_pPart = GetPart(*anchor);
        // Pieces of a line have no anchor of their own. They take the first part that an anchor
        // gives, which then decides which planes count for them.
        if (!firstPart) firstPart = places.back().m_pPart;
    }
    // Without any place the caller leaves the note in view, unless both alphas are zero.
    if (isNote && places.empty()) return {};
    std::vector<Place> line;
    if (const auto* const drawn = actor.IsPolylineKind() ? GetPolylineDrawable(actor) : nullptr)
        for (const std::span<const sglVec3f> strip : drawn->SplitStrips())
            AddLine(line, strip, actor.GetWorldFrame(), firstPart);
    else if (const auto* const measurement =
                 text ? dynamic_cast<const CLitDrawQuotation*>(text->GetDrawText()) : nullptr)
        AddLine(line, measurement->GetEdgePoints(), actor.GetWorldFrame(), firstPart);
    return line.empty() ? places : line;
}

/// The rims of bores whose middles are measured: these lie in the air, and are seen with the rims.
std::vector<Place> GetRimsOfCentres(const CLitQuotation& measurement,
                                    const std::function<bool(const Place&)>& isSeen) {
    std::vector<Place> rims;
    for (const auto& [id, anchor] : measurement.GetAnchorMap()) {
        auto* const part = dynamic_cast<CLitActor*>(anchor->GetOwner());
        if (!part || part->IsSpecialActor() || !measurement.IsPointAnchor(id) ||
            !isSeen(GetPlace(*part)))
            continue;
        std::vector<LitRef<CLitObject>> features;
        part->GetRecognizedFeatures(features);
        for (const LitRef<CLitObject>& feature : features) {
            const auto* const arc = dynamic_cast<const CLitArc*>(feature.get());
            if (!arc) continue;
            // Files round the points of a part.
            const float radius = float(arc->GetRadius()), tolerance = radius / 50;
            // Compared in the part's own coordinates; AddLine takes the rim to the world. A radius
            // of 25 allows the anchor to be 0.5 away from the arc's middle.
            if (arc->GetFrame().GetOrigin().distance(anchor->GetOrigin()) > tolerance) continue;
            AddLine(rims, SampleArc<64>(arc->GetFrame(), radius, 0, float(arc->GetAngle())),
                    part->GetWorldFrame(), part);
        }
    }
    return rims;
}

} // namespace

/// One draw of the view with the actors of some sides that some of the planes cut. Of the clip
/// planes that are enabled when the pass is made, those that cut an actor clip it.
class CLitCuttingPlaneRenderer::Pass {
public:
    Pass(const CLitCuttingPlaneRenderer& owner, unsigned sides, Cutters cutters = 0)
        : m_owner(owner), m_clipPlanes(CLitRenderer::SaveClipPlaneStates()) {
        for (std::size_t i = 0; i < owner.m_actors.size(); ++i) {
            // An actor stays if its side is wanted and all of the wanted planes cut it. With
            // cutters 0b01, one that is cut by 0b11 stays and one that is cut by 0b10 is left out;
            // 0 asks for no plane.
            if (owner.m_sides[i] & sides && (owner.m_cuttersOf[i] & cutters) == cutters) continue;
            sglGeode* const geode = owner.m_actors[i]->GetGeometryGeode();
            // A geode that is switched off already isn't noted, as the destructor would switch it
            // on.
            if (!geode || !geode->isCullEnabled()) continue;
            geode->setCullEnabled(false);
            m_leftOut.push_back(geode);
        }
    }
    ~Pass() {
        for (sglGeode* const geode : m_leftOut)
            geode->setCullEnabled(true);
        // No clip plane is enabled after a pass, so LoadClipPlanes has to come before each pass
        // that is to be clipped, even if the planes are the same.
        CLitRenderer::DisableClipPlanes();
    }
    Pass(const Pass&) = delete;
    Pass& operator=(const Pass&) = delete;

    /// The screen effects work over what the main pass has drawn, and over what was there before.
    void DrawMain(sglView& view) {
        // The hooks are globals that get a pointer to this pass, so they must have their former
        // values back before it is gone.
        const QScopedValueRollback before(sgl::s_pre_draw_hook, &Pass::OnBeforeDrawable);
        const QScopedValueRollback<void*> beforeData(sgl::s_pre_draw_hook_data, this);
        const QScopedValueRollback after(sgl::s_post_draw_hook, &Pass::OnAfterDrawable);
        const QScopedValueRollback<void*> afterData(sgl::s_post_draw_hook_data, this);
        // Culled anew for each draw, because the geodes that are left out differ from pass to
        // pass.
        view.updateScene();
        view.cull();
        view.draw();
        if (sgl::s_surface_hook) CLitShaderProgram::UseNone();
    }

    void Draw(sglView& view, std::uint8_t alpha, sglScene::Statelets overrides = {}) {
        m_nAlpha = alpha;
        // The opacity comes from the blend colour that Prepare sets for each drawable, not from
        // the materials. Depth isn't written, so translucent parts don't hide each other, and they
        // are sorted from back to front for the blending to come out right.
        if (alpha < 255)
            overrides = {
                sglMake<sglTransparency>(false), sglMake<sglDepthMask>(false),
                sglMake<sglDepthSort>(sglDepthSort::eBACK_TO_FRONT),
                sglMake<sglBlending>(GL_CONSTANT_ALPHA, GL_ONE_MINUS_CONSTANT_ALPHA, true)};
        // The view's own overrides go behind those of the pass and are set alone again after the
        // draw.
        const sglScene::Statelets usual = view.getOverrideStatelets();
        overrides.insert(overrides.end(), usual.begin(), usual.end());
        view.setOverrideStatelets(std::move(overrides));
        const QScopedValueRollback noEffects(sgl::s_after_unsorted_hook, {});
        DrawMain(view);
        view.setOverrideStatelets(usual);
    }

private:
    // The cast is unchecked: the owner has to be an assembly group or null. Without an actor, all
    // planes that the pass found enabled clip the drawable.
    static void OnBeforeDrawable(void* pass, void* owner) {
        auto* const group = static_cast<CLitAssyGroup*>(owner);
        static_cast<Pass*>(pass)->Prepare(group ? group->AsActor() : nullptr);
    }
    static void OnAfterDrawable(void* pass, void*) {
        if (std::exchange(static_cast<Pass*>(pass)->m_bCullingSuspended, false))
            glEnable(GL_CULL_FACE);
    }

    void Prepare(CLitActor* actor) {
        const Cutters cutters = actor ? m_owner.FindCutters(*actor) : ALL_CUTTERS;
        const Cutters atFaces = actor ? m_owner.FindCuttersAtFaces(*actor) : 0;
        // Clip planes are touched when something differs from the drawable before. Turning to
        // other faces loads all planes again, which also enables those that don't cut this actor,
        // so the states must follow even if the cutters are the same.
        const bool isTurned = std::exchange(m_nAtFaces, atFaces) != atFaces;
        if (isTurned) m_owner.SetClipPlanes(atFaces);
        if (std::exchange(m_nCutters, cutters) != cutters || isTurned) {
            CLitRenderer::ClipPlanes planes{};
            // A plane clips if it cuts the actor and was enabled when the pass was made. Cutters
            // 0b101 with planes 0 and 1 enabled leave plane 0 alone.
            for (std::size_t i = 0; i < m_owner.m_cutters.size(); ++i)
                planes[i] = cutters >> i & 1 && m_clipPlanes[i];
            m_owner.m_renderer.ApplyClipPlaneStates(planes);
        }
        // An opened part shows its inside.
        if (actor && cutters && !m_owner.m_renderer.IsTwoSided() &&
            m_owner.ClassifyBox(actor->GetWorldBound(), cutters) == CUT) {
            // Noted as it was, so that OnAfterDrawable enables culling again just where it had
            // been enabled.
            m_bCullingSuspended = glIsEnabled(GL_CULL_FACE);
            glDisable(GL_CULL_FACE);
        }
        if (m_nAlpha == 255) return;
        CLitMaterial material;
        const int own = actor ? actor->GetMaterial(material).m_diffuse.m_nAlpha : 255;
        // The material's alpha times that of the pass: 128 and 128 give 16384 / 65025, about a
        // quarter.
        glBlendColor(0, 0, 0, float(own * m_nAlpha) / (255 * 255));
    }

    const CLitCuttingPlaneRenderer& m_owner;
    const CLitRenderer::ClipPlanes m_clipPlanes;
    std::vector<sglGeode*> m_leftOut;
    std::uint8_t m_nAlpha = 255;
    Cutters m_nCutters = ALL_CUTTERS;
    Cutters m_nAtFaces = 0;
    bool m_bCullingSuspended = false;
};

// Sides

bool CLitCuttingPlaneRenderer::FindPlanes() {
    m_cutters.clear();
    // m_pFlipped may still point into the old list. With a count of zero SetClipPlanes doesn't
    // compare with it.
    m_nLoaded = 0;
    for (LitIClipPlane* const clip : LitGetClipPlanes(*m_renderer.GetViewportManager())) {
        auto& plane = dynamic_cast<CLitCuttingPlane&>(*clip);
        m_cutters.push_back({&plane, plane.GetLocalFrame().GetOrigin(),
                             LitGetKeptNormal(plane, m_renderer.GetCamera())});
    }
    // The alphas of the first plane count for the whole picture, while capping and line thickness
    // are asked of each plane.
    m_pFirst = m_cutters.empty() ? nullptr : m_cutters.front().m_pPlane;
    return m_pFirst;
}

CLitCuttingPlaneRenderer::Cutters
CLitCuttingPlaneRenderer::FindCutters(const CLitActor& actor) const {
    // Planes 0 and 2 give 0b101.
    Cutters cutters = 0;
    for (std::size_t i = 0; i < m_cutters.size(); ++i)
        if (m_cutters[i].m_pPlane->Cuts(actor)) cutters |= 1u << i;
    return cutters;
}

CLitCuttingPlaneRenderer::Cutters
CLitCuttingPlaneRenderer::FindCuttersAtFaces(const CLitActor& actor) const {
    Cutters cutters = 0;
    for (std::size_t i = 0; i < m_cutters.size(); ++i)
        if (LitIsCutAtFace(*m_cutters[i].m_pPlane, actor, m_renderer.GetCamera()))
            cutters |= 1u << i;
    return cutters;
}

CLitCuttingPlaneRenderer::Side CLitCuttingPlaneRenderer::ClassifyBox(const CLitBBox& box,
                                                                     Cutters cutters) const {
    const sglVec3f half = box.GetSize() / 2;
    Side side = BACK;
    for (std::size_t i = 0; i < m_cutters.size(); ++i) {
        if (!(cutters >> i & 1)) continue;
        const sglVec3f& n = m_cutters[i].m_normal;
        // Distance of the box's middle from the plane, positive on the kept side, while reach is
        // how far the box extends along the normal. With the plane at z = 0 and the normal
        // upwards, a box from 1 to 5 has height 3 and reach 2 and stays BACK; one from -1 to 3 has
        // 1 and 2 and is CUT; one from -5 to -1 has -3 and 2 and is FRONT. A single plane is
        // enough for FRONT, whatever the others say.
        const float height = n.dot(box.GetCenter() - m_cutters[i].m_origin);
        const float reach = half.dot({std::fabs(n.x), std::fabs(n.y), std::fabs(n.z)});
        if (height + reach < 0) return FRONT;
        if (height - reach <= 0) side = CUT;
    }
    return side;
}

CLitCuttingPlaneRenderer::Side CLitCuttingPlaneRenderer::Classify(CLitActor& actor,
                                                                  Cutters cutters) const {
    // The planes come last, by themselves.
    if (actor.IsCuttingPlane()) return NOT_SEEN;
    if (cutters) return ClassifyBox(actor.GetWorldBound(), cutters);
    // Reached by actors that no plane cuts by itself, annotations among them, which are then
    // judged by their places.
    if (IsHiddenByCuttingPlanes(actor, *m_renderer.GetViewport())) return NOT_SEEN;
    const auto* const publication = dynamic_cast<const CLitPub*>(&actor);
    return publication && publication->IsStayOnTop() ? ON_TOP : UNCUT;
}

void CLitCuttingPlaneRenderer::LoadClipPlanes(std::size_t count, const Cutter* flipped) {
    CLitRenderer::DisableClipPlanes();
    // Remembered because Prepare loads the same planes again, with others of them at faces, while
    // the pass is drawing.
    m_nLoaded = count;
    m_pFlipped = flipped;
    SetClipPlanes(0);
}

void CLitCuttingPlaneRenderer::SetClipPlanes(Cutters atFaces) const {
    // OpenGL transforms a clip plane by the model-view matrix of the moment when it is specified,
    // so the camera and the reflection have to be in place here. Afterwards the matrices can go.
    if (!SetupProjection()) return;
    for (unsigned i = 0; i < m_nLoaded; ++i)
        m_renderer.EnableClipPlane(*m_cutters[i].m_pPlane, i, &m_cutters[i] == m_pFlipped,
                                   !(atFaces >> i & 1));
    CLitRenderer::PopProjectionAndModelView();
}

// The frame

bool CLitCuttingPlaneRenderer::SetupProjection() const {
    // After true the caller has to call PopProjectionAndModelView; after false the callers leave
    // the matrices alone.
    if (!m_renderer.SetupCameraProjection()) return false;
    if (m_reflection) glMultMatrixf(m_reflection->data());
    return true;
}

void CLitCuttingPlaneRenderer::DrawCutScene(sglView& view,
                                            const std::optional<sglMatrixf>& reflection) {
    if (!FindPlanes()) return;
    const QScopedValueRollback mirrored(m_reflection, reflection);
    m_actors.clear();
    m_sides.clear();
    m_cuttersOf.clear();
    m_renderer.GetViewportManager()->CollectDisplayedActors(m_actors);
    for (CLitActor* const actor : m_actors) {
        m_cuttersOf.push_back(FindCutters(*actor));
        m_sides.push_back(Classify(*actor, m_cuttersOf.back()));
    }

    if (m_bVectorizeCapture) {
        // Uncut actors fill just the depth buffer here, so that they hide the caps behind them
        // without leaving colours of their own.
        Pass(*this, UNCUT).Draw(view, 255, {sglMake<sglColorMask>(false, false, false, false)});
        return DrawCapsOfPlanes(false);
    }
    const std::uint8_t back = m_pFirst->GetSettings().m_nBackAlpha;
    const std::uint8_t front = m_pFirst->GetSettings().m_nFrontAlpha;
    // Fronts are backs in a mirror.
    glLightModeli(GL_LIGHT_MODEL_TWO_SIDE, !reflection);
    DrawCapsOfPlanes(false);
    // With both sides opaque nothing needs to be clipped away: no planes are loaded, and a single
    // pass draws the parts whole.
    if (back == 255 && front == 255) {
        Pass(*this, UNCUT | BACK | CUT | FRONT).DrawMain(view);
    } else {
        // What is opaque goes first.
        if (front == 255) DrawFrontSpace(view, front);
        LoadClipPlanes(m_cutters.size());
        // Runs even if the back is invisible or translucent, since the uncut actors belong to the
        // main pass.
        Pass(*this, back == 255 ? UNCUT | BACK | CUT : UNCUT).DrawMain(view);
        if (back > 0 && back < 255) {
            // The pass before has disabled the planes when it ended.
            LoadClipPlanes(m_cutters.size());
            Pass(*this, BACK | CUT).Draw(view, back);
        }
    }
    // Translucent caps blend with what is there already, so they wait for the opaque parts and the
    // back. A translucent front space comes after them.
    DrawCapsOfPlanes(true);
    if (front > 0 && front < 255) DrawFrontSpace(view, front);
    if (reflection) return;
    glLightModeli(GL_LIGHT_MODEL_TWO_SIDE, m_renderer.IsTwoSided());
    DrawPlanes();
    // Else cutting lines would strike texts through.
    if (std::ranges::count(m_sides, ON_TOP)) Pass(*this, ON_TOP).Draw(view, 255);
}

// In pieces that don't overlap: in front of one plane, and behind those before it.
void CLitCuttingPlaneRenderer::DrawFrontSpace(sglView& view, std::uint8_t alpha) {
    for (std::size_t i = 0; i < m_cutters.size(); ++i) {
        // For the second of three planes this loads the first as it is and the second flipped, and
        // leaves the third out: what is seen lies behind the first and in front of the second.
        // Just the actors that the flipped plane cuts are drawn, as the others have no front
        // there.
        LoadClipPlanes(i + 1, &m_cutters[i]);
        Pass(*this, CUT | FRONT, 1u << i).Draw(view, alpha);
    }
}

void CLitCuttingPlaneRenderer::DrawCaps() {
    if (!FindPlanes()) return;
    DrawCapsOfPlanes(false);
    DrawCapsOfPlanes(true);
}

float CLitCuttingPlaneRenderer::GetLineScale() const {
    const LitTile* const tile = LitTile::GetCurrent();
    return m_renderer.GetDC().GetPixelRatio() * (tile ? tile->m_fLineScale : 1);
}

void CLitCuttingPlaneRenderer::DrawCapsOfPlanes(bool translucent) const {
    const LitSectionSettings& first = m_pFirst->GetSettings();
    if (!first.m_nBackAlpha && !first.m_nFrontAlpha) return;
    if (!SetupProjection()) return;
    const bool advanced = m_renderer.GetRC() && m_renderer.GetRC()->UsesFrameBuffers();
    // A cap closes what is seen on either side of it.
    const std::uint8_t alpha =
        m_bVectorizeCapture ? 255 : std::max(first.m_nBackAlpha, first.m_nFrontAlpha);
    LitSectionCaps::Style style{.m_bActorColors = advanced && first.m_bCappingActorColor,
                                .m_bHatched = !m_bVectorizeCapture,
                                .m_bAdvanced = advanced,
                                .m_nAlpha = alpha,
                                .m_bTranslucent = translucent,
                                .m_fLineScale = GetLineScale()};
    const CLitBBox model = m_renderer.GetViewportManager()->ComputeMeshBox();
    CLitRenderer::ResetTextureUnits();
    for (const Cutter& cutter : m_cutters) {
        if (!cutter.m_pPlane->GetSettings().m_bCapping) continue;
        if (advanced && first.m_bCappingLight && !m_bVectorizeCapture) {
            // A quarter is ambient light; the rest comes from the viewer.
            const sglVec3f toViewer = m_renderer.GetCamera()->GetFrame().GetZAxis();
            // Either face of a cap may look at the viewer, hence the absolute value. A normal at
            // 60 degrees to the view gives 0.25 + 0.5 = 0.75, and from a product of 0.75 on the
            // cap has full brightness.
            style.m_fBrightness = std::min(0.25f + std::fabs(cutter.m_normal.dot(toViewer)), 1.0f);
        }
        const LitSectionCaps caps(*cutter.m_pPlane, model, style);
        // The other planes cut a cap as they cut its part.
        std::map<Cutters, LitSectionCaps::Sections> solids;
        for (const LitPartSection* const section : caps.FindSolids())
            solids[FindCutters(*section->m_part)].push_back(section);
        for (const auto& [cutters, sections] : solids) {
            // Each group starts from all planes, because the one before has switched some off.
            // Then those go that don't cut these parts, and the cap's own plane, in which the cap
            // lies. For a cap of plane 0 with cutters 0b011, plane 1 is left.
            m_renderer.EnableCuttingClipPlanes(false);
            for (std::size_t i = 0; i < m_cutters.size(); ++i)
                if (!(cutters >> i & 1) || &m_cutters[i] == &cutter)
                    glDisable(GLenum(GL_CLIP_PLANE0 + i));
            caps.Draw(sections);
        }
    }
    CLitRenderer::DisableClipPlanes();
    CLitRenderer::PopProjectionAndModelView();
}

void CLitCuttingPlaneRenderer::DrawPlanes() {
    if (m_cutters.empty() || !m_renderer.SetupCameraProjection()) return;
    CLitRenderer::ResetTextureUnits();
    // Covers what the loop changes, the enabled clip planes and the line width included, so
    // glPopAttrib is enough to clean up.
    glPushAttrib(GL_ENABLE_BIT | GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_LINE_BIT);
    glDisable(GL_LIGHTING);
    glDepthMask(GL_FALSE);
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    const LitSectionSettings& first = m_pFirst->GetSettings();
    for (std::size_t i = 0; i < m_cutters.size(); ++i) {
        // Cutting lines end where the model does.
        if (!first.m_nBackAlpha || !first.m_nFrontAlpha) m_renderer.EnableCuttingClipPlanes(false);
        // A plane would clip its own drawing. While one side is invisible, the next round enables
        // this one again for the planes that follow.
        glDisable(GLenum(GL_CLIP_PLANE0 + i));
        glLineWidth(m_cutters[i].m_pPlane->GetSettings().m_nLineThickness * GetLineScale());
        // Towards the viewer, where the parts end: they would cover a cutting line in the plane
        // itself, and caps one behind it.
        const sglVec3f& normal = m_cutters[i].m_normal;
        const CLitCamera* const camera = m_renderer.GetCamera();
        // The normal may point away from the viewer; the sign then turns the shift round, so that
        // it goes towards the viewer in both cases.
        const float side = camera->GetFrame().GetZAxis().dot(normal) > 0 ? 1 : -1;
        const sglVec3f way =
            normal * (side * float(LitGetClipMargin(m_cutters[i].m_origin, camera)));
        glPushMatrix();
        glTranslatef(way.x, way.y, way.z);
        m_cutters[i].m_pPlane->Draw(&m_renderer.GetDC());
        glPopMatrix();
    }
    glPopAttrib();
    CLitRenderer::PopProjectionAndModelView();
}

// Annotations

bool IsHiddenByCuttingPlanes(const CLitActor& actor, const CLitViewport& viewport) {
    const CLitViewportManager* const manager = viewport.GetManager();
    if (!manager || !CLitCuttingPlane::IsJudgedByAnchors(actor) ||
        actor.GetVisibilityMode() == LIT_MODE_GHOSTED || !manager->IsAnyCuttingPlaneEnabled())
        return false;
    std::vector<const CLitCuttingPlane*> planes;
    for (const LitIClipPlane* const plane : LitGetClipPlanes(*manager))
        planes.push_back(&dynamic_cast<const CLitCuttingPlane&>(*plane));
    // Taking the first plane needs a list that isn't empty, which is why IsAnyCuttingPlaneEnabled
    // is asked before.
    const LitSectionSettings& settings = planes.front()->GetSettings();
    // With both alphas zero, nothing of a cut actor is to be seen. An annotation without places
    // then gets an empty one, so that isSeen still asks whether a plane affects it; if so, it is
    // hidden.
    std::vector<Place> places = GetJudgedPlaces(actor);
    if (places.empty() && !settings.m_nBackAlpha && !settings.m_nFrontAlpha) places.emplace_back();

    // What lies on a cap belongs to the space that is seen; redlines float above it by a share of
    // their part.
    const float share = actor.IsPolylineKind() ? 0.006f : 0.001f;
    const auto isSeen = [&](const Place& place) {
        float tolerance = float(LitGetClipMargin(place.m_middle, viewport.GetCamera()));
        if (place.m_pPart) tolerance += share * place.m_pPart->GetWorldBound().GetDiagonal();
        // Moves the limit so that height 0, on the cap itself, counts as front if the front is
        // opaque and as back otherwise.
        const float border = settings.m_nFrontAlpha == 255 ? tolerance : -tolerance;
        bool isCut = false, reachesFront = false;
        // What all planes leave of the first way, to both sides of the middle.
        float from = -1, to = 1;
        for (const CLitCuttingPlane* const plane : planes) {
            if (!plane->AffectsActor(place.m_pPart ? place.m_pPart : &actor)) continue;
            isCut = true;
            const sglVec3f normal = LitGetKeptNormal(*plane, viewport.GetCamera());
            const float height = normal.dot(place.m_middle - plane->GetLocalFrame().GetOrigin());
            const float along = normal.dot(place.m_ways[0]);
            const float aside =
                std::fabs(normal.dot(place.m_ways[1])) + std::fabs(normal.dot(place.m_ways[2]));
            reachesFront |= height - std::fabs(along) - aside < border;
            // What is seen of the first way satisfies t * along >= missing, with t from -1 to 1.
            // Without tolerance, height 2 and along 4 give missing -2 and from -0.5. A second
            // plane with height 1 and along -4 gives to 0.25, so the piece from -0.5 to 0.25 is
            // left between them. If the way runs parallel to a plane and lies in front of it, -2
            // empties the range.
            const float missing = border - height - aside;
            if (along > 0)
                from = std::max(from, missing / along);
            else if (along < 0)
                to = std::min(to, missing / along);
            else if (missing > 0)
                to = -2;
        }
        // To be in front, one plane is enough; to be behind, a piece must be left that all planes
        // keep. Either counts only if its space isn't invisible, and a place that no plane affects
        // is seen.
        return !isCut || (reachesFront && settings.m_nFrontAlpha) ||
               (from <= to && settings.m_nBackAlpha);
    };
    // One place in view is enough to show the whole annotation, and one without places is shown as
    // well.
    if (places.empty() || std::ranges::any_of(places, isSeen)) return false;
    const auto* const measurement = dynamic_cast<const CLitQuotation*>(&actor);
    // The rims are looked for last, when none of the measurement's own places is seen. The test is
    // used twice: to pass over parts that are out of view, and then for the rims themselves.
    return !measurement || std::ranges::none_of(GetRimsOfCentres(*measurement, isSeen), isSeen);
}

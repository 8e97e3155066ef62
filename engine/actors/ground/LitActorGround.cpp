/*
 * Places, draws and picks the disc under the model. The disc's frame is kept relative to the
 * vertical frame of the pointer's viewport, and GetDiscFrame carries it into the world for drawing
 * and picking. FitToBound moves and resizes the disc and remembers what it replaced, so that the
 * properties can still show the given values. PickDepth stores the zone under the pointer, which
 * DrawContent then highlights. A drag starts in OnMouseDown, previews its values in OnMouseMove
 * and ends in OnMouseUp or OnClick, all sharing m_drag.
 */
#include "engine/actors/ground/LitActorGround.h"

#include "engine/actors/grid/LitDrawGrid.h"
#include "engine/actors/ground/LitGroundDrag.h"
#include "engine/actors/ground/LitGroundPainter.h"
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/math/LitAxis.h"
#include "engine/geometry/mesh/LitGeoSetCompaction.h"
#include "engine/interaction/gizmos/LitGizmo.h"
#include "engine/passes/overlays/LitOverlayPainter.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/images/LitTexture.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/render/renderer/LitFrameBudget.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/selection/LitBranches.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "engine/views/navigation/LitVerticalFrame.h"
#include "Fennix/property/LitPropIDServer.h"
#include "platform/Texts.h"
#include "sgl/geosets/sglGeoSet.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include <GL/gl.h>

namespace {

constexpr int TEXT_GROUND_NAME = 11565, GROUND_TEXTURE_IMAGE = 11553;

CLitViewport* GetGroundViewport(const CLitVornic* core) {
    const CLitViewportManager* const viewports = core ? core->GetViewportManager() : nullptr;
    return viewports ? viewports->GetPointerViewport() : nullptr;
}

/// The picture of the mirrored scene; null when the frame has none, as a hurried one.
CLitGLFrameBuffer* FindMirrorImage(const CLitRenderer& renderer) {
    const bool drawn = renderer.GetRC() && renderer.GetRC()->UsesFrameBuffers() &&
                       !renderer.m_switches.m_bBasicPass && !IsFrameInterrupted() &&
                       renderer.GetDrawnMode() != LIT_RENDER_SILHOUETTE;
    return drawn ? renderer.GetRC()->GetFrameBuffer(LIT_BUFFER_REFLECTION) : nullptr;
}

} // namespace

CLitActorGround::CLitActorGround(CLitVornic* core)
    : CLitActor(core), m_pGridDraw(sglMake<CLitDrawGrid>()) {
    SetName(QStringLiteral("CLitActorGroundId"));
    SetDisplayName(platform::text(TEXT_GROUND_NAME));
    m_nTreeFlags = 4;
    m_bPickWithoutBound = true;
    m_bInEffectPasses = false;
    m_pGridDraw->m_bDiscMode = true;
    m_pGridDraw->m_bAutoFit = false;

    const CLitGroundPropertySet& defaults = CLitVornicPreferences::GetInstance();
// The .def expands to a Set from a Get for its entries, so a setting listed there is copied
// without a change here. The blur switch is copied by its own line below.
#define LIT_GROUND_SETTING(kind, name, ...) m_settings->Set##name(defaults.Get##name());
#include "engine/settings/document/LitGroundPropertySet.def"
    m_settings->SetViewportRenderGroundReflectBlur(defaults.GetViewportRenderGroundReflectBlur());
    if (!defaults.GetViewportRenderGroundGrid()) CLitSensor::SetVisibilityMode(LIT_MODE_HIDDEN);
}

CLitActorGround::~CLitActorGround() = default;

void CLitActorGround::CollectVisibleActors(std::vector<CLitModifiable*>& actors) {
    if (m_settings->GetViewportRenderGroundGrid()) actors.push_back(this);
}

bool CLitActorGround::IsSelected() const {
    const CLitKSelectionManager* const selections =
        m_pVornic ? m_pVornic->GetSelectionManager() : nullptr;
    return selections && selections->GetSelection()->Contains(const_cast<CLitActorGround*>(this));
}

// Place

CLitFrame CLitActorGround::GetVerticalFrame() const {
    const CLitViewport* const viewport = GetGroundViewport(m_pVornic);
    return viewport && viewport->GetNavigator() ? ::GetVerticalFrame(*viewport->GetNavigator())
                                                : CLitFrame();
}

CLitFrame CLitActorGround::GetDiscFrame() const {
    // Starts as the frame within the vertical frame and is then carried into the world by that
    // frame's matrix. It is worked out on each call, because the pointer may have moved to a
    // viewport with another vertical.
    CLitFrame frame = m_frmGround;
    frame.ApplyMatrix(GetVerticalFrame().GetMatrix());
    return frame;
}

LitGroundPlace CLitActorGround::GetPlace() const {
    // The stored diameter may carry a sign, since FitToBound and OnMouseMove write it as they get
    // it; users of the place get its size.
    return {m_frmGround, std::abs(m_settings->GetGroundDiameter())};
}

const CLitBBox& CLitActorGround::GetWorldBound() {
    // A flat box around the disc: a diameter of 10 gives half sizes of 5, 5 and 0.05. It is built
    // in the vertical frame and then transformed into the world. The result lives in m_discBound,
    // so the next call overwrites what an earlier reference shows.
    const float radius = GetPlace().m_fDiameter / 2;
    const sglVec3f half{radius, radius, radius / 100};
    m_discBound = CLitBBox(m_frmGround.GetOrigin() - half, m_frmGround.GetOrigin() + half);
    m_discBound.Transform(GetVerticalFrame().GetMatrix());
    return m_discBound;
}

bool CLitActorGround::FitToBound(float diameter, const sglVec3f& base) {
    const bool fits = m_settings->GetGroundAutoFit();
    const bool center = fits && m_settings->GetGroundAutoCenter();
    const bool height = fits && m_settings->GetGroundAutoHeight();
    const bool size = fits && m_settings->GetGroundAutoSize();
    // The former values are taken while nothing is fitted yet, so repeated fits don't replace them
    // with fitted ones. A given diameter of 10 that is fitted to 14 and later to 18 is still
    // remembered as 10.
    if (!m_bFrameFitted) m_frmBeforeFit = m_frmGround;
    if (!m_bDiameterFitted) m_fDiameterBeforeFit = m_settings->GetGroundDiameter();
    const sglVec3f origin = m_frmGround.GetOrigin();
    // Moves the origin one coordinate at a time, as the switches say. The directions of the frame
    // stay, so a turn made with the ring survives fitting.
    m_frmGround.SetOrigin(
        {center ? base.x : origin.x, center ? base.y : origin.y, height ? base.z : origin.z});
    if (size) m_settings->SetGroundDiameter(diameter);
    m_bFrameFitted |= center || height;
    m_bDiameterFitted |= size;
    return center || height || size;
}

float CLitActorGround::GetLowestGeometryHeight() const {
    // A start value for the minimum; if it is still there at the end, nothing was measured and the
    // disc keeps its present height.
    constexpr double NONE = std::numeric_limits<double>::max();
    std::vector<CLitActor*> parts;
    if (m_pVornic && m_pVornic->GetViewportManager())
        m_pVornic->GetViewportManager()->CollectShownMeshActors(parts);
    KeepSeen(parts);
    const CLitFrame vertical = GetVerticalFrame();
    double lowest = NONE;
    for (const CLitActor* const part : parts)
        for (const sglRef<sglDrawable>& drawable : part->GetDrawables())
            lowest = std::min(lowest, GetLowestZInFrame(dynamic_cast<sglGeoSet*>(drawable.get()),
                                                        part->GetWorldFrame(), vertical));
    return lowest == NONE ? m_frmGround.GetOrigin().z : float(lowest);
}

// Texture

void CLitActorGround::SetTexturePath(const QString& path) {
    // The same path is skipped when its picture has been loaded. If it failed or hasn't been
    // tried, the call goes on and so works as a fresh attempt.
    if (path == m_settings->GetViewportRenderGroundTexture() && m_texture && *m_texture) return;
    m_settings->SetViewportRenderGroundTexture(path);
    m_texture.reset();
    CLitIOManager* const files = m_pVornic ? m_pVornic->GetIOManager() : nullptr;
    if (!files) return;
    static const std::int32_t s_nPath =
        CLitPropIDServer::Instance().GetID(u"Viewport.Rennder.GroundTexture");
    // Not while it is drawn.
    files->FetchResources({path});
    LitAwaitPicture(*files, path, *this, s_nPath);
}

CLitTexture* CLitActorGround::GetGroundTexture() {
    CLitTextureManager* const textures = m_pVornic ? m_pVornic->GetTextureManager() : nullptr;
    if (!textures) return nullptr;
    // m_texture tells three cases apart: empty means not tried, a null reference means that the
    // path gave no texture, and otherwise it holds the picture. The second case keeps a missing
    // picture from being looked for in each frame.
    if (!m_texture) {
        const QString path = m_settings->GetViewportRenderGroundTexture();
        LitRef<CLitImage> image;
        if (path == CLitGroundPropertySet::GROUND_TEXTURE)
            image = textures->GetJpgResourceImage(GROUND_TEXTURE_IMAGE);
        else if (!path.isEmpty())
            image = textures->GetImage(
                LitFindPicture(*m_pVornic->GetIOManager(), path, LIT_MISSING_IGNORED));
        m_texture = textures->CreateTexture(image);
    }
    return m_texture->get();
}

float CLitActorGround::GetTextureScale() const {
    // Both halves meet at 1 for a slider of 50. Below it the count rises fast, with 13.5 at 25 and
    // 26 at 0; above it the count falls to 0.5 at 75 and 0 at 100.
    return m_fTextureSlider <= 50 ? (50 - m_fTextureSlider) / 2 + 1 : 2 - m_fTextureSlider / 50;
}

// Drawing

void CLitActorGround::DrawGround() {
    CLitRenderer* const renderer = CLitDC::GetCurrent().GetRenderer();
    if (!renderer) return;
    const LitGroundLayer layer(LitGroundLayer::BEHIND_SCENE);
    const bool mirrors =
        GetVisibilityMode() == LIT_MODE_SHOWN && m_settings->GetViewportRenderGroundReflect();
    const LitGroundPainter painter(*m_settings);
    painter.DrawSurface(*renderer, GetGroundTexture(), GetTextureScale(),
                        mirrors ? FindMirrorImage(*renderer) : nullptr);
    DrawGrid(painter.GetFallOff());
}

void CLitActorGround::DrawGrid(float fallOff) {
    const CLitKSelectionManager* const selections = m_pVornic->GetSelectionManager();
    const CLitGizmo* const gizmo = selections ? selections->GetManipulator() : nullptr;
    if (!m_settings->GetGroundGridShow() || (gizmo && !gizmo->IsRotation())) return;
    constexpr float FULL_ALPHA = 102, LEAST_STEP = 0.01f;
    // A diameter of 10 with a ratio of 1.2 gives a grid from -6 to 6, so it can reach past the
    // disc.
    const float radius = GetPlace().m_fDiameter / 2 * m_settings->GetGroundGridSizeRatio();
    m_pGridDraw->m_rect = {{-radius, -radius}, {radius, radius}};
    m_pGridDraw->m_fFadeStart = fallOff * 0.99f;
    m_pGridDraw->m_dStepX = std::max(LEAST_STEP, m_settings->GetGroundGridScale());
    m_pGridDraw->m_color = WithOpacity(m_settings->GetGroundGridColor(),
                                       m_settings->GetGroundGridAlpha() * FULL_ALPHA);
    m_pGridDraw->DrawRectangular();
}

void CLitActorGround::DrawContent(CLitDC* dc) {
    const CLitRenderer* const renderer = dc ? dc->GetRenderer() : nullptr;
    // SetupCameraProjection comes last because PopProjectionAndModelView at the end has to match
    // it; a test after it could return without that. The viewport must be the pointer's, since
    // GetDiscFrame uses that one's vertical.
    if (!renderer || (dc->m_nPass != LIT_PASS_SELECTION && dc->m_nPass != LIT_PASS_HIGHLIGHT) ||
        dc->GetViewport() != GetGroundViewport(m_pVornic) || !renderer->IsGroundVisible() ||
        !renderer->SetupCameraProjection())
        return;
    GetDiscFrame().PushGLMatrix();
    {
        // The inner block ends the layer and the painter before the matrices are popped.
        const LitGroundLayer layer(LitGroundLayer::OVER_SCENE);
        const LitGroundPainter painter(*m_settings);
        const float alpha = (renderer->GetRC()->UsesFrameBuffers() ? 151 : 45) *
                            CLitPreferences::GetInstance().GetImageIntensityFactor();
        if (dc->m_nPass == LIT_PASS_SELECTION)
            painter.DrawHandles();
        else if (!IsSelected())
            painter.DrawRimHint();
        else
            painter.DrawHighlight(
                m_eHoverZone,
                WithOpacity(renderer->GetViewportManager()->GetHighLightColor(), alpha));
    }
    glPopMatrix();
    CLitRenderer::PopProjectionAndModelView();
}

// Picking

LitGroundHandle CLitActorGround::FindHandle(const CLitAxis& ray) const {
    const float diameter = GetPlace().m_fDiameter;
    const CLitAxis local = GetDiscFrame().AxisToLocal(ray);
    const bool selected = IsSelected(), border = m_settings->GetGroundBorderShow();
    // The spindle is tried first, as it stands up from the disc and can be hit by a ray that
    // doesn't look down. For a diameter of 10 the nearest point must lie within 0.1463 of the
    // middle in x and y and within 0.6829 in z. Without a selection it still ends the search, so
    // the rim behind it isn't taken.
    sglVec3f nearest;
    local.Distance(CLitAxis({}, {0, 0, 1}), &nearest);
    if (std::max(std::abs(nearest.x), std::abs(nearest.y)) < 0.01463f * diameter &&
        std::abs(nearest.z) < 0.06829f * diameter)
        return selected ? LIT_GROUND_HANDLE_HEIGHT : LIT_GROUND_HANDLE_NONE;

    // Over the horizon the ray meets the ground behind the eye.
    if (local.GetDirection().z >= 0) return LIT_GROUND_HANDLE_NONE;
    // In diameters from the centre; 0 for a ray that is parallel to the ground.
    const float distance = IntersectAxisWithCoordinatePlane(local, 2).length() / diameter;
    const auto within = [distance](float from, float to) {
        return from <= distance && distance < to;
    };
    // Tried before the ring, whose band may reach to 0.55: with a border and a selection, a hit at
    // 0.54 is the size handle, and the ring ends in effect at 0.53. This band answers without a
    // selection too; PickDepth then drops it.
    if (within(border ? 0.53f : 0.52f, 0.62f)) return LIT_GROUND_HANDLE_SIZE;
    if (selected ? within(0.45f, border ? 0.55f : 0.5f) : within(0.48f, border ? 0.52f : 0.5f))
        return LIT_GROUND_HANDLE_RING;
    // A distance of 0 has to be excluded here, or a parallel ray would pass the last test as the
    // height handle.
    if (!selected || distance == 0) return LIT_GROUND_HANDLE_NONE;
    if (within(0.028f, 0.078f)) return LIT_GROUND_HANDLE_CENTER;
    return distance < 0.0136f ? LIT_GROUND_HANDLE_HEIGHT : LIT_GROUND_HANDLE_NONE;
}

double CLitActorGround::PickDepth(CLitDC* dc, const std::uint32_t*, const CLitAxis* ray) {
    // Parts lie between 0 and 2.
    constexpr double BEFORE_EVERYTHING = 1e-6, BEHIND_EVERYTHING = 100000;
    // Stored even for a miss, so that an old highlight goes away. FindHandle wants the ray in the
    // world, so it is converted first.
    m_eHoverZone = ray && HitTest(dc, ray) ? FindHandle(GetWorldFrame().AxisToGlobal(*ray))
                                           : LIT_GROUND_HANDLE_NONE;
    // -1 is a miss. A selected ground has its handles win over parts in front of them; an
    // unselected one offers its ring at a depth beyond the parts, so that a part on the same ray
    // wins.
    if (IsSelected()) return m_eHoverZone == LIT_GROUND_HANDLE_NONE ? -1 : BEFORE_EVERYTHING;
    return m_eHoverZone == LIT_GROUND_HANDLE_RING ? BEHIND_EVERYTHING : -1;
}

// It counts as being wherever it is drawn at all.
bool CLitActorGround::HitTest(CLitDC*, const CLitAxis*) {
    // The ray isn't looked at; FindHandle decides where the ground is hit. An empty scene offers
    // no ground to pick.
    return IsInView() && m_settings->GetViewportRenderGroundGrid() &&
           !m_pVornic->GetViewportManager()->ComputeSceneBox().isEmpty();
}

// Dragging; the selection manager puts the former values back before each move and at the end.

bool CLitActorGround::OnMouseDown(CLitViewport* viewport, const QPoint& point) {
    m_drag.reset();
    if (!viewport || !viewport->GetCamera()) return true;
    const LitGroundHandle handle = FindHandle(viewport->GetPickAxis(point));
    const bool orbits = handle == LIT_GROUND_HANDLE_RING && !IsSelected() &&
                        !viewport->GetNavigator()->IsRotationLocked();
    if (handle != LIT_GROUND_HANDLE_NONE)
        m_drag = std::make_unique<LitGroundDrag>(*this, *viewport, point, handle, orbits);
    return true;
}

void CLitActorGround::OnMouseMove(CLitViewport* viewport, const QPoint&, const QPoint& current) {
    if (!m_drag || !viewport) return;
    if (m_drag->Orbits()) return m_drag->OrbitCamera(*viewport, current);
    const LitGroundPlace place = m_drag->GetPlace(*viewport, current);
    m_frmGround = place.m_frame;
    m_settings->SetGroundDiameter(place.m_fDiameter);
    // The switch of the dragged value goes off, or the next fit would overwrite it. The ring needs
    // none, because fitting leaves the directions alone.
    if (m_drag->GetHandle() == LIT_GROUND_HANDLE_HEIGHT) m_settings->SetGroundAutoHeight(false);
    if (m_drag->GetHandle() == LIT_GROUND_HANDLE_CENTER) m_settings->SetGroundAutoCenter(false);
    if (m_drag->GetHandle() == LIT_GROUND_HANDLE_SIZE) m_settings->SetGroundAutoSize(false);
}

// Also the end of a drag that is cancelled.
void CLitActorGround::OnClick(CLitViewport* viewport, const QPoint& press) {
    // Taken out of the member, so the drag is over however the method returns. An orbit is turned
    // back by going to the point of the press.
    const std::unique_ptr<LitGroundDrag> drag = std::move(m_drag);
    if (drag && viewport && drag->Orbits()) drag->OrbitCamera(*viewport, press);
}

/*
 * Gives a scene panel its behaviour as an actor: properties, size, turning towards the camera, and
 * moving and resizing with the mouse. The size and the billboard mode live in the drawable, which
 * points back here for its frame; SetGeode joins the two and the destructor parts them. Sizes from
 * the properties, the handle and the aspect ratio meet in SetSize, which lets the drawable derive
 * what follows and then refreshes the bounds. A drag restores the state at its start before each
 * step and commits at the end.
 */
#include "engine/paper/panels/LitPanelBase.h"

#include "engine/annotations/lines/LitActorRows.h"
#include "engine/annotations/lines/LitDraggedHandle.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/math/LitIntersect.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/paper/LitDraggedSize.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/drawn/LitFramedComponent.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitPointOnPlane.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/values/LitLink.h"
#include "Fennix/values/LitUnit.h"

#include <QFileInfo>

#include <cmath>

namespace {

using ScenePanelTable = LitPropertyTable<CLitPanelBase>;

constexpr std::int32_t PANEL_RESIZE_HANDLE = 0, PANEL_GROUP_SIZE = 17;

enum ScenePanelLabel : std::int32_t {
    SCENE_PANEL_BILLBOARD = 11122,
    SCENE_PANEL_NONE = 11157,
    SCENE_PANEL_XYZ = 11158,
    SCENE_PANEL_UP = 11159,
    SCENE_PANEL_WIDTH = 11178,
    SCENE_PANEL_HEIGHT = 11179,
    SCENE_PANEL_KEEP_ASPECT = 11298,
    SCENE_PANEL_SCREEN = 11433,
    SCENE_PANEL_CENTER_FRAME = 72954
};

// In the unit that governs the drawable, pixels or the actor's units; SetSize expects the same
// one.
QSizeF GetScenePanelSize(const CLitPanelBase& panel) {
    return panel.GetDrawPanel() ? panel.GetDrawPanel()->GetSize() : QSizeF(0, 0);
}

// Refuses zero, negative and infinite sizes, and NaN as well, since it doesn't compare greater
// than 0.
bool IsUsablePanelSize(double size) { return size > 0 && std::isfinite(size); }

void AddScenePanelGeometry(ScenePanelTable& table) {
    using Panel = CLitPanelBase;
    using Real = CLitPropNumerical<float>;
    table.Add(MakePropertyPrototype<CLitProp<bool>>(u"VectorImage.KeepAspectRatio",
                                                    {.m_nLabel = SCENE_PANEL_KEEP_ASPECT,
                                                     .m_nGroup = PANEL_GROUP_SIZE,
                                                     .m_nOff = LIT_PROP_ANIMATABLE}),
              &Panel::KeepsAspectRatio, &Panel::OnKeepAspectRatioChanged);
    // The choices stand in the order of LitBillboardMode, because the index is cast to it; a
    // larger index is ignored.
    table.Add(
        MakeChoicePrototype(
            u"Billboard", {SCENE_PANEL_BILLBOARD, 0, 3, LIT_PROP_ANIMATABLE},
            {SCENE_PANEL_NONE, SCENE_PANEL_XYZ, SCENE_PANEL_SCREEN, SCENE_PANEL_UP}),
        [](Panel& panel) {
            return panel.GetDrawPanel() ? panel.GetDrawPanel()->m_nBillboardMode
                                        : LIT_BILLBOARD_NONE;
        },
        [](Panel& panel, std::uint32_t mode) {
            if (mode <= LIT_BILLBOARD_UP) panel.SetBillboardMode(LitBillboardMode(mode));
        });
    const std::size_t sizes = table.GetSize();
    table.Add(
        MakePropertyPrototype<Real>(u"Panel.Width", {SCENE_PANEL_WIDTH, PANEL_GROUP_SIZE, 4}),
        [](Panel& panel) { return float(GetScenePanelSize(panel).width()); },
        &Panel::OnPanelWidthChanged);
    table.Add(
        MakePropertyPrototype<Real>(u"Panel.Height", {SCENE_PANEL_HEIGHT, PANEL_GROUP_SIZE, 5}),
        [](Panel& panel) { return float(GetScenePanelSize(panel).height()); },
        &Panel::OnPanelHeightChanged);
    // The cast holds for the width and the height, which are float properties. The boolean
    // Panel.CenterFrame is therefore added after this step.
    table.Since(sizes).Adjust([](Panel& panel, CLitProperty& size) {
        auto& length = static_cast<Real&>(size);
        if (panel.GetDrawPanel() && panel.GetDrawPanel()->IsSizedInPixels())
            length.SetPlainUnit(LitPlainUnit::Pixel);
        else
            length.SetUnitType(CLitUnit::LIT_UNIT_LENGTH);
    });
    table.Add(MakePropertyPrototype<CLitProp<bool>>(
                  u"Panel.CenterFrame", {.m_nLabel = SCENE_PANEL_CENTER_FRAME,
                                         .m_nOff = LIT_PROP_ANIMATABLE | LIT_PROP_VISIBLE}),
              &Panel::IsCenterFrame, &Panel::SetCenterFrame);
}

bool ScenePanelLinksToFile(CLitPanelBase& panel) {
    const CLitIOManager* const files =
        panel.GetVornic() ? panel.GetVornic()->GetIOManager() : nullptr;
    return files && panel.GetLink().IsDefined() &&
           QFileInfo(files->FindResourceFile(panel.GetLink().m_strValue)).isFile();
}

} // namespace

CLitPanelBase::~CLitPanelBase() {
    // The drawable may outlive the actor, and it treats a null panel as nothing to draw.
    if (CLitDrawPanelBase* const drawable = GetDrawPanel()) drawable->SetPanel(nullptr);
}

void CLitPanelBase::CopyFrom(const CLitModifiable& source) {
    if (const auto* const other = dynamic_cast<const CLitPanelBase*>(&source)) {
        // The size and the billboard mode aren't copied here, as they belong to the drawable.
        m_bKeepAspectRatio = other->m_bKeepAspectRatio;
        m_bCenterFrame = other->m_bCenterFrame;
    }
    CLitPub::CopyFrom(source);
}

// The panel must belong to a document. The style is applied first, so that the captured neutral
// set includes it.
void CLitPanelBase::CompleteNew() {
    if (CLitQueryManager* const queries = m_pVornic->GetManager<CLitQueryManager>())
        queries->ApplyCurrentStyle(this, true);
    CaptureNeutralSet();
}

// The drawable

CLitDrawPanelBase* CLitPanelBase::GetDrawPanel() const {
    return GetDrawables().empty() ? nullptr
                                  : dynamic_cast<CLitDrawPanelBase*>(GetDrawables().front().get());
}

void CLitPanelBase::SetGeode(sglNode* node) {
    // The former drawable is let go before the geode is replaced, while it can still be found.
    if (CLitDrawPanelBase* const former = GetDrawPanel()) former->SetPanel(nullptr);
    CLitPub::SetGeode(node);
    CLitDrawPanelBase* const drawable = GetDrawPanel();
    if (!drawable) return;
    drawable->SetPanel(this);
    drawable->SetVornic(m_pVornic);
    // An alpha of 255 makes GetOpacity give 1, so a new panel shows its picture undimmed.
    if (!GetFirstMaterial()) {
        CLitMaterial white;
        white.m_diffuse = {255, 255, 255, 255};
        white.SetOneColor(true);
        UpdateRenderStates(white);
    }
    const auto handle = LitMake<CLitAnchor3D>();
    handle->m_nId = PANEL_RESIZE_HANDLE;
    // Not saved, because its place follows from the size: the drawable puts it on the top right
    // corner at each draw.
    handle->m_bSaved = false;
    handle->m_bDraggable = true;
    handle->SetOwner(this, false);
    AddAnchor(handle.get());
}

void CLitPanelBase::GetFramedComponents(std::vector<FramedComponent>& list) {
    // The clone still points to this panel, from which it takes its frame and its opacity.
    if (const CLitDrawPanelBase* const drawable = GetDrawPanel())
        list.push_back({LitClone(*drawable), {}, -1});
}

void CLitPanelBase::OnExtentChanged() {
    // The drawable's bound goes first, then the actor's and those of its parents, which are
    // computed from it. Needed after a change of size, turning or centring, as all three move the
    // corners.
    if (CLitDrawPanelBase* const drawable = GetDrawPanel()) drawable->setDirty(SGL_DIRTY_BOUND);
    InvalidateBound();
    InvalidateBoundsAbove();
}

void CLitPanelBase::PlaceHandle(const sglVec3f& point) {
    if (CLitAnchor* const handle = FindAnchor(PANEL_RESIZE_HANDLE)) handle->SetOrigin(point);
}

// Geometry

bool CLitPanelBase::IsCentered() const {
    // Centring counts for billboards alone; a fixed panel keeps its bottom left corner at the
    // actor's origin. The caller makes sure that there is a drawable.
    return m_bCenterFrame && GetDrawPanel()->m_nBillboardMode != LIT_BILLBOARD_NONE;
}

// The result is in the actor's coordinates: the identity for a fixed panel. Without a viewport a
// billboard isn't turned, but still centred, which is what computeBound relies on.
CLitFrame CLitPanelBase::ComputePanelFrame(const CLitViewport* viewport) const {
    CLitFrame frame;
    const CLitDrawPanelBase* const drawable = GetDrawPanel();
    if (!drawable || drawable->m_nBillboardMode == LIT_BILLBOARD_NONE) return frame;
    if (viewport && viewport->GetCamera()) {
        const CLitFrame camera = viewport->GetCamera()->GetFrame();
        // The camera's axes are taken into the actor's coordinates, so that the actor's own
        // rotation cancels out and the panel faces the viewer however the actor is turned.
        const sglVec3f right = GetWorldFrame().VectorToLocal(camera.GetXAxis());
        sglVec3f up = GetWorldFrame().VectorToLocal(camera.GetYAxis());
        if (drawable->m_nBillboardMode == LIT_BILLBOARD_UP && viewport->GetNavigator()) {
            const sglVec3f vertical =
                GetWorldFrame().VectorToLocal(viewport->GetNavigator()->GetVerticalAxisVector());
            // A camera that lies on its side has no horizontal direction.
            if (right.normalized().cross(vertical.normalized()).length() > 1e-4f) up = vertical;
        }
        frame.SetFromYAndXAxes({0, 0, 0}, up, right);
    }
    // Has to follow the turning, because the shift runs along the turned axes: a panel of 4 by 2
    // moves by (-2, -1) in its own plane.
    if (IsCentered())
        frame.SetOrigin(frame.VectorToGlobal({float(drawable->m_worldSize.width() / -2),
                                              float(drawable->m_worldSize.height() / -2), 0}));
    return frame;
}

std::optional<sglVec3f> CLitPanelBase::FindPointOnRay(const CLitAxis& ray,
                                                      const CLitViewport& viewport,
                                                      CLitIntersectResult& result) const {
    const CLitDrawPanelBase* const drawable = GetDrawPanel();
    if (!drawable) return {};
    CLitFrame panel = ComputePanelFrame(&viewport);
    panel.ApplyMatrix(GetWorldFrame().GetMatrix());
    // The plane has no edges here, so a point beside the panel counts too.
    result.m_vSurfacePoint = FindPointOnPlane(viewport, ray, panel.GetOrigin(), panel.GetZAxis());
    const sglVec3f point = panel.PointToLocal(result.m_vSurfacePoint);
    const auto nearestEnd = [](float along, double length) {
        return along > length / 2 ? float(length) : 0;
    };
    // The corner nearest to the point, chosen for each side by its middle: on a panel of 4 by 2
    // the point (3, 0.5) gives (4, 0).
    result.m_vNearestVertex =
        panel.PointToGlobal({nearestEnd(point.x, drawable->m_worldSize.width()),
                             nearestEnd(point.y, drawable->m_worldSize.height()), 0});
    return result.m_vSurfacePoint;
}

void CLitPanelBase::SetSize(const QSizeF& size) {
    CLitDrawPanelBase* const drawable = GetDrawPanel();
    if (!drawable) return;
    // The size is in the unit that governs. Both members take it, and UpdateSizes then overwrites
    // the one that follows: at a pixel length of 0.5, a world size of 4 by 2 becomes 8 by 4
    // pixels. Without a usable viewport the two stay equal until a later draw.
    drawable->m_worldSize = drawable->m_pixelSize = size;
    drawable->UpdateSizes(m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr);
    drawable->InvalidateMaskTexture();
    OnExtentChanged();
}

void CLitPanelBase::OnPanelWidthChanged(float width) {
    if (!IsUsablePanelSize(width)) return;
    const QSizeF former = GetScenePanelSize(*this);
    SetSize({width, former.height()});
    // Compared as floats, because the property holds a float and the drawable a double; setting
    // the same width again leaves the height alone.
    if (float(former.width()) != width) KeepProportions(true);
}

void CLitPanelBase::OnPanelHeightChanged(float height) {
    if (!IsUsablePanelSize(height)) return;
    const QSizeF former = GetScenePanelSize(*this);
    SetSize({former.width(), height});
    if (float(former.height()) != height) KeepProportions(false);
}

void CLitPanelBase::KeepProportions(bool byWidth) {
    const CLitDrawPanelBase* const drawable = m_bKeepAspectRatio ? GetDrawPanel() : nullptr;
    const float aspect = drawable ? drawable->GetContentAspect() : 0;
    // Applies during an edit alone; at other times the width and the height are taken as they are
    // set. An aspect of 0 means that there is no content to keep in proportion.
    if (!(aspect > 0) || !m_pVornic || !LitIsEditing(*m_pVornic)) return;
    const QSizeF size = drawable->GetSize();
    const auto present = float(byWidth ? size.height() : size.width());
    // With an aspect of 0.5, a width changed from 4 to 6 asks for a height of 3. That change asks
    // in turn for a width of 3 / 0.5 = 6, which is already there, and the exchange ends.
    const auto wanted = float(byWidth ? size.width() * aspect : size.height() / aspect);
    // The change of the other side comes back here.
    if (qFuzzyCompare(present, wanted)) return;
    const auto other =
        LitMake<CLitPropNumerical<float>>(byWidth ? u"Panel.Height" : u"Panel.Width");
    // Goes through a property instead of SetSize, so that the other side is changed as part of the
    // edit.
    other->SetValue(wanted);
    ChangeProperty(other, false);
}

void CLitPanelBase::OnKeepAspectRatioChanged(bool on) {
    const CLitDrawPanelBase* const drawable = GetDrawPanel();
    // The flag is exchanged after the test for a drawable, so without one it stays as it was.
    if (!drawable || std::exchange(m_bKeepAspectRatio, on) == on) return;
    const double width = drawable->GetSize().width();
    // Switching on keeps the width and fits the height to the content; switching off leaves the
    // size alone.
    if (on && drawable->GetContentAspect() > 0)
        SetSize({width, width * drawable->GetContentAspect()});
}

void CLitPanelBase::SetBillboardMode(LitBillboardMode mode) {
    if (CLitDrawPanelBase* const drawable = GetDrawPanel()) drawable->m_nBillboardMode = mode;
    // A billboard's bound reaches equally far on the three axes, a fixed panel's is thin, so a new
    // mode changes it even at the same size.
    OnExtentChanged();
}

void CLitPanelBase::SetCenterFrame(bool on) {
    m_bCenterFrame = on;
    OnExtentChanged();
}

// Mouse

bool CLitPanelBase::OnMouseDown(CLitViewport* viewport, const QPoint& point) {
    if (!GetDrawPanel()) return false;
    CLitKAssyGroup::OnMouseDown(viewport, point);
    m_drag.Begin({u"Actor.Location"});
    return true;
}

void CLitPanelBase::OnMouseMove(CLitViewport* viewport, const QPoint& press,
                                const QPoint& current) {
    if (!viewport || !m_drag.IsActive()) return;
    // The base class is given the whole way from the press to the current point. Without going
    // back first, moves of 10 and then 15 pixels would add up to 25.
    m_drag.Restore();
    CLitKAssyGroup::OnMouseMove(viewport, press, current);
}

void CLitPanelBase::OnMouseUp(CLitViewport* viewport, const QPoint& press, const QPoint& release,
                              CLitPropertyMap* changes) {
    // The release counts as a last move. After it the drag ends in either case: the new location
    // goes into the changes, or is dropped if the caller wants none.
    OnMouseMove(viewport, press, release);
    changes ? m_drag.CommitTo(*changes) : m_drag.Cancel();
}

bool CLitPanelBase::OnAnchorDragStart(CLitAnchor* anchor) {
    if (!anchor || !GetDrawPanel()) return false;
    // The line scale is remembered too, so that Restore and Commit cover it if a resize changes
    // it.
    m_drag.Begin({u"Panel.Width", u"Panel.Height", u"VectorImage.Scale.Line"});
    return true;
}

void CLitPanelBase::OnAnchorDrag(CLitAnchor* anchor) {
    if (!anchor || !m_drag.IsActive()) return;
    // Serves when no pointer is found for the anchor, or when the panel is seen from the side.
    sglVec3f point = anchor->GetWorldFrame().GetOrigin();
    if (const auto pointer = LitDraggedHandle::Find(*this, anchor)) {
        const CLitCamera& camera = *pointer->m_viewport.GetCamera();
        CLitFrame panel = ComputePanelFrame(&pointer->m_viewport);
        panel.ApplyMatrix(GetWorldFrame().GetMatrix());
        // How steeply a direction meets the panel.
        const auto getSlope = [normal = panel.GetZAxis().normalized()](const sglVec3f& direction) {
            return direction.normalized().dot(normal);
        };
        const sglVec3f sight = pointer->m_ray.GetDirection();
        // In perspective the direction to the panel's origin is used instead of the pointer's ray,
        // as it tells from which side the camera sees the panel.
        const float seen = getSlope(
            camera.IsPerspective() ? panel.GetOrigin() - camera.GetFrame().GetOrigin() : sight);
        // Seen from the side, it has no point under the pointer.
        constexpr float EDGE_ON = 0.02f;
        // A slope of 0.02 is about 1.1 degrees off the panel's plane. Above that, a ray that
        // doesn't slope the same way as the view runs along the plane or away from it; the step is
        // then skipped and the last size stays.
        if (std::abs(seen) > EDGE_ON) {
            // Nor has it one beyond its horizon.
            if (std::copysign(1.0f, seen) * getSlope(sight) < EDGE_ON) return;
            point = panel.IntersectAxisWithPlane(pointer->m_ray, 2);
        }
    }
    // Comes after the point is found and before the resize, so that each step starts from the
    // sizes at the beginning of the drag.
    m_drag.Restore();
    Resize(GetWorldFrame().PointToLocal(point));
}

void CLitPanelBase::OnAnchorDragEnd(CLitAnchor* anchor) {
    OnAnchorDrag(anchor);
    m_drag.Commit();
}

void CLitPanelBase::MoveAnchor(CLitPropAnchor* property) {
    // Takes over whether the handle can be dragged, but not its position, which the next draw
    // would overwrite.
    if (CLitAnchor* const handle = property ? FindAnchor(property->GetValue().m_nId) : nullptr)
        handle->m_bDraggable = property->GetValue().m_bDraggable;
}

QSizeF CLitPanelBase::GetSizeForHandle(const QPointF& point, bool centered) const {
    constexpr float LEAST_PIXELS = 9;
    const CLitDrawPanelBase& drawable = *GetDrawPanel();
    const CLitViewport* const viewport = m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr;
    // The handle of a centred panel is half a side away from the origin, so (3, 2) means a size of
    // 6 by 4. An aspect of 0 leaves the two sides independent. The least size is 9 pixels, or 0 if
    // the viewport doesn't show the origin.
    return LitGetDraggedSize(QSizeF(point.x(), point.y()) * (centered ? 2 : 1),
                             m_bKeepAspectRatio ? drawable.GetContentAspect() : 0,
                             LEAST_PIXELS * drawable.GetPixelLength(viewport));
}

void CLitPanelBase::Resize(const sglVec3f& handle) {
    const CLitDrawPanelBase& drawable = *GetDrawPanel();
    const CLitViewport* const viewport = m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr;
    // Turned as a vector, not as a point, so that the shift of a centred frame is left out. The
    // coordinates then start at the actor's origin, as GetSizeForHandle expects.
    const sglVec3f point = ComputePanelFrame(viewport).VectorToLocal(handle);
    QSizeF size = GetSizeForHandle({point.x, point.y}, IsCentered());
    // SetSize wants pixels here. If the pixel length is 0, the result is infinite or NaN and the
    // next check refuses it.
    if (drawable.IsSizedInPixels()) size *= 1.0 / drawable.GetPixelLength(viewport);
    if (!IsUsablePanelSize(size.width()) || !IsUsablePanelSize(size.height())) return;
    SetSize(size);
    OnResized(viewport);
}

// Properties

void CLitPanelBase::AppendPanelModifiers(CLitModifierList& list, bool all,
                                         std::initializer_list<QStringView> keys) {
    using Panel = CLitPanelBase;
    static const auto s_properties = [] {
        ScenePanelTable table;
        AddScenePanelGeometry(table);
        LitActorRows<Panel>::AddName(table);
        table.AddMaker(u"Actor.Location", &Panel::MakeLocationModifier);
        table.AddMaker(u"Actor.Alpha", &Panel::MakeAlphaModifier);
        return table;
    }();
    // The order of the keys becomes the order in the list, so callers can put rows of their own
    // between two calls. A key that yields no modifier is passed over.
    for (const QStringView key : keys)
        if (auto modifier = s_properties.Find(*this, CLitPropIDServer::Instance().GetID(key), all))
            list.push_back(std::move(modifier));
}

void CLitPanelBase::AppendCommonModifiers(CLitModifierList& list, bool all) {
    using Panel = CLitPanelBase;
    static const auto s_properties = [] {
        ScenePanelTable table;
        LitActorRows<Panel>::AddCommon(table);
        table.AddMaker(u"Link", [](Panel& panel) { return panel.MakeLinkModifier(); });
        table.AddMaker(u"Actor.Pulse", &Panel::MakePulseModifier);
        // The colour is offered while a pulse mode is set, and the resource pack below while the
        // link leads to an existing file.
        table.AddMaker(u"Actor.Pulse.Color", &Panel::MakePulseColorModifier)
            .When(&Panel::GetPulseMode);
        table.AddMaker(u"Link.Resource.Pack", &Panel::MakeLinkResourcePackModifier)
            .When(ScenePanelLinksToFile);
        LitActorRows<Panel>::AddMetaProperties(table);
        return table;
    }();
    s_properties.Append(*this, list, all);
}

/*
 * Points one label at several anchors and keeps the class of an anchor in step with its owner: 2D
 * on a screen panel, 3D on a part. UpdateFromAnchors settles classes and owners first, then hands
 * the drawable the points, local to the text, and a box around the parts. Points on the screen
 * depend on the camera, so UpdateForView hands them over again. A press on the second icon can
 * start a new leader in m_points, and the end of the drag adds or discards it. An existing point
 * dropped on the icon is removed if m_points allows it.
 */
#include "engine/annotations/text/LitTextMultiplePoints.h"

#include "engine/annotations/labels/LitDrawTextToCofG.h"
#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/annotations/text/LitScreenAnchors.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/render/gl/LitTile.h"
#include "engine/render/images/LitTexture.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/scene/anchors/LitAwaitedOwner.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/drawn/LitPropertyTable.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/property/LitPropEnum.h"
#include "sgl/nodes/sglGeode.h"

#include <algorithm>

namespace {

const LitPropertyTable<CLitTextMultiplePoints>& GetPointsProperties() {
    // Built once and shared by all texts, so the conditions take the text as an argument and keep
    // nothing of it.
    static const auto s_table = [] {
        using Text = CLitTextMultiplePoints;
        constexpr std::int32_t ATTACH_LINES = 11387, BOUNDING_BOX = 11388, DRAW_STYLE = 11389,
                               SHOW_INERTIA_AXES = 11390;
        const auto style =
            MakePropertyPrototype<CLitPropEnum>(u"Text.DrawMPStyle", {DRAW_STYLE, 0, 13});
        style->AddItemById(LIT_POINTS_ATTACH_LINES, ATTACH_LINES);
        style->AddItemById(LIT_POINTS_BOUNDING_BOX, BOUNDING_BOX);
        const auto hasLeaders = [](Text& text) {
            const CLitDrawTextToCofG* const label = text.GetPointsDrawable();
            return label && label->m_nAttachKind != LIT_ATTACH_NONE;
        };
        LitPropertyTable<Text> table;
        table.AddField(style, &Text::GetPointsDrawable, &CLitDrawTextToCofG::m_nDrawStyle)
            .When(hasLeaders)
            .Then(&Text::UpdateFromAnchors);
        table
            .AddField(MakePropertyPrototype<CLitProp<bool>>(u"Text.ShowInertiaAxes",
                                                            {SHOW_INERTIA_AXES, 0, 14}),
                      &Text::GetPointsDrawable, &CLitDrawTextToCofG::m_bShowAxes)
            .When([hasLeaders](Text& text) {
                // hasLeaders must be tested first, because it also makes sure that the drawable
                // used in the second test exists.
                return hasLeaders(text) &&
                       text.GetPointsDrawable()->m_nDrawStyle == LIT_POINTS_ATTACH_LINES;
            });
        return table;
    }();
    return s_table;
}

} // namespace

CLitTextMultiplePoints::CLitTextMultiplePoints(CLitVornic* core) : CLitText(core) {}

CLitTextMultiplePoints* CLitTextMultiplePoints::Clone() const {
    auto* const copy = new CLitTextMultiplePoints(GetVornic());
    copy->CopyFrom(*this);
    return copy;
}

LitRef<CLitTextMultiplePoints>
CLitTextMultiplePoints::CreatePastedLabel(const CLitViewport* viewport, const QPoint& point,
                                          const QString& text, const QString& name) {
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(viewport);
    if (!projection || !viewport->GetVornic()) return nullptr;
    const auto drawable = sglMake<CLitDrawTextToCofG>();
    drawable->SetBkColor({255, 255, 160, 255});
    const auto label = LitMake<CLitTextMultiplePoints>(viewport->GetVornic());
    label->SetGeode(MakeAnnotationGeode(drawable.get()).get());
    label->SetDisplayName(name);
    label->SetString(text);
    label->ShowCrosshair();

    const auto anchor = LitMake<CLitAnchor3D>();
    anchor->m_nId = LIT_ANCHOR_TARGET;
    anchor->m_bDraggable = true;
    anchor->SetOrigin(
        projection->Unproject({float(point.x()), float(point.y())}, projection->FindSeenDepth({})));
    // The anchor must be in place before the update, which returns at once when there is no target
    // anchor.
    label->AddAnchor(anchor.get());
    label->UpdateFromAnchors();
    label->UpdateForView(*projection);
    label->SetCalloutAlignment(LIT_ALIGN_FREE_2D);
    return label;
}

void CLitTextMultiplePoints::ShowCrosshair() {
    constexpr int CROSSHAIR = 11477;
    CLitTextureManager* const textures = m_pVornic ? m_pVornic->GetTextureManager() : nullptr;
    if (CLitDrawTextToCofG* const label = GetPointsDrawable(); label && textures)
        label->SetSecondIcon(textures->GetBitmapResourceTexture(CROSSHAIR));
}

// The points

CLitDrawTextToCofG* CLitTextMultiplePoints::GetPointsDrawable() const {
    return dynamic_cast<CLitDrawTextToCofG*>(GetDrawText());
}

CLitAnchor* CLitTextMultiplePoints::FindFirstAnchor2D() const {
    for (const auto& [id, anchor] : GetAnchorMap())
        if (dynamic_cast<CLitAnchor2D*>(anchor.get())) return anchor.get();
    return nullptr;
}

bool CLitTextMultiplePoints::PlaceAnchor2D(sglVec3f& origin, int width, int height) const {
    // An origin of (0.25, 0.5) in a viewport of 800 by 600 becomes the pixel (200, 300).
    origin.x *= float(width);
    origin.y *= float(height);
    return true;
}

void CLitTextMultiplePoints::PutOnScreen(CLitAnchor& anchor, bool on) {
    if (on == bool(dynamic_cast<CLitAnchor2D*>(&anchor))) return;
    // An object can't change its class, so a new anchor takes over the values and replaces the old
    // one. Callers must not go on using the anchor they passed in, since the label no longer holds
    // it.
    const LitRef<CLitAnchor> converted(on ? static_cast<CLitAnchor*>(new CLitAnchor2D)
                                          : new CLitAnchor3D);
    // The assignment below copies the colour as well, so the one that the new class starts with is
    // kept aside and put back.
    const CLitColor color = converted->m_color;
    *converted = anchor;
    converted->m_color = color;
    // The replacement carries the same id, so the old anchor has to leave the map first.
    RemoveAnchor(&anchor);
    AddAnchor(converted.get());
}

// A drop or an undo gives an anchor another owner, but not the class that goes with it.
void CLitTextMultiplePoints::MatchAnchorsToOwners() {
    // PutOnScreen removes and adds anchors, which would upset a loop over the map itself, so the
    // pointers are collected beforehand.
    std::vector<CLitAnchor*> anchors;
    GetAnchors(anchors);
    for (CLitAnchor* const anchor : anchors)
        if (const auto* const owner = dynamic_cast<const CLitActor*>(anchor->GetOwner());
            owner && owner != this)
            PutOnScreen(*anchor, owner->Is2dOverlay());
}

void CLitTextMultiplePoints::MoveAnchor(CLitPropAnchor* property) {
    CLitAnchor* const anchor = property ? FindAnchor(property->GetValue().m_nId) : nullptr;
    // In empty space no owner tells whether the point lies there or on the screen.
    if (anchor && property->IsOnScreen() && !property->GetValue().GetOwnerHandle())
        PutOnScreen(*anchor, *property->IsOnScreen());
    // The anchor found above may have been replaced by now, so only the property is passed on.
    CLitText::MoveAnchor(property);
}

void CLitTextMultiplePoints::UpdateAnchorRoles() {
    MatchAnchorsToOwners();
    // Looked up only after the classes have been matched, since that may replace anchors and leave
    // an earlier pointer behind.
    const CLitAnchor* const onScreen = FindFirstAnchor2D();
    for (const auto& [id, anchor] : GetAnchorMap()) {
        anchor->m_bEmphasis = id == LIT_ANCHOR_TARGET && GetAnchorCount() > 1 && MarksMainPoint();
        // onScreen can't be null here: this anchor is a 2D one itself, so the search has found at
        // least one.
        if (!anchor->GetOwnerHandle() && dynamic_cast<CLitAnchor2D*>(anchor.get()))
            anchor->SetOwnerHandle(onScreen->GetOwnerHandle());
    }
}

void CLitTextMultiplePoints::UpdateFromAnchors() {
    if (!GetPointsDrawable() || !FindAnchor(LIT_ANCHOR_TARGET)) return;
    // Roles come before the base class and the points, because both should see the final classes
    // and owners.
    UpdateAnchorRoles();
    CLitText::UpdateFromAnchors();
    // A tile of a picture shows the points where the whole view has put them.
    const bool isPlaced = FindFirstAnchor2D() && !LitTile::GetCurrent();
    // Without 2D anchors no projection is needed and the points are handed over anyway. With them,
    // an empty projection inside a tile makes UpdatePoints leave the drawable as it was.
    UpdatePoints(isPlaced ? LitViewProjection::Of(GetViewport()) : std::nullopt);
}

void CLitTextMultiplePoints::UpdateForView(const LitViewProjection& projection) {
    // Anchors in space have the same frames in any view, so only a label with a 2D anchor hands
    // its points over again.
    if (GetPointsDrawable() && FindFirstAnchor2D()) UpdatePoints(projection);
    CLitText::UpdateForView(projection);
}

// Points on the screen lie as deep as the main one. Without a projection for them nothing changes.
void CLitTextMultiplePoints::UpdatePoints(const std::optional<LitViewProjection>& projection) {
    CLitDrawTextToCofG& label = *GetPointsDrawable();
    const CLitFrame& world = GetWorldFrame();
    std::vector<CLitFrame> points;
    CLitBBox box;
    for (const auto& [id, anchor] : GetAnchorMap()) {
        // Control anchors aren't points to aim at. Another anchor that lacks its owner is left
        // out, but the main one stays, so the label doesn't lose its first point.
        if (IsControlAnchor(id) || (id != LIT_ANCHOR_TARGET && LacksOwner(*anchor))) continue;
        // Where a part was that has gone, only the text itself still tells.
        CLitFrame point = LacksOwner(*anchor) ? world : anchor->GetWorldFrame();
        auto* const part = dynamic_cast<CLitKAssyGroup*>(anchor->GetOwner());
        // The main anchor counts as a pixel only when the text itself is a 2D overlay. Otherwise
        // its world frame is used, because the text stands in space there.
        if ((id != LIT_ANCHOR_TARGET || Is2dOverlay()) &&
            dynamic_cast<CLitAnchor2D*>(anchor.get())) {
            if (!projection) return;
            const sglVec2f pixel =
                GetAnchorPixel(*anchor, *this, projection->GetViewport().GetSize());
            point.SetOrigin(projection->Unproject(pixel, world.GetOrigin()));
        } else if (part && label.m_nDrawStyle != LIT_POINTS_ATTACH_LINES &&
                   !part->IsSpecialActor() && !IsInBranch(part, this)) {
            // Documents show labels that lie below their part without its box.
            box.Merge(part->GetWorldBound());
        }
        // The drawable works in the coordinates of the text. With an unrotated text at (10, 0, 0),
        // a point at (12, 0, 0) in the world becomes (2, 0, 0).
        point.ApplyMatrix(world.GetInverseMatrix());
        points.push_back(point);
    }
    // The parts are merged in world coordinates, so the box is made local only once, at the end.
    // An empty box has no corners to transform and is passed on as it is.
    if (!box.isEmpty()) box.Transform(world.GetInverseMatrix());
    label.SetAnchorFrames(std::move(points), box);
}

// Mouse

bool CLitTextMultiplePoints::OnMouseDown(CLitViewport* viewport, const QPoint& point) {
    CLitDrawTextToCofG* const label = GetPointsDrawable();
    if (!label) return false;
    if (!label->IsOverSecondIcon(viewport, point)) return CLitText::OnMouseDown(viewport, point);

    // A note that points at nothing yet, such as a pasted one, has a point of its own to be pulled.
    CLitAnchor* const target = FindAnchor(LIT_ANCHOR_TARGET);
    if (target && !target->GetOwnerHandle() && label->m_nAttachKind == LIT_ATTACH_NONE) {
        m_pVornic->GetSelectionManager()->StartAnchorDrag(*this, *target, point);
        // False, as below, because the press pulls a point and must not begin a drag of the label.
        return false;
    }
    // The new leader begins under the mouse.
    const auto anchor = LitMake<CLitAnchor3D>();
    // Where free anchors aren't allowed, the new one starts with the owner of the main point, so
    // it has one even before it is dropped.
    if (target && !AllowsFreeAnchors()) anchor->SetOwnerHandle(target->GetOwnerHandle());
    CLitFrame frame;
    // A pixel alone gives no depth, so the new point takes that of the text.
    frame.SetOrigin(LitViewProjection::Of(viewport)->Unproject(
        {float(point.x()), float(point.y())},
        GetWorldFrame().PointToGlobal(label->GetTextPosition())));
    anchor->SetWorldFrame(frame);
    // The anchor isn't in the label's map yet. It gets there in OnAnchorDragEnd, or is forgotten
    // when the drag is aborted.
    m_points.BeginAdding(anchor, point);
    return false;
}

// In one step with the new point.
void CLitTextMultiplePoints::ShowLeaders() {
    if (GetPointsDrawable()->m_nAttachKind != LIT_ATTACH_NONE) return;
    const auto kind = LitMake<CLitPropEnum>(u"Text.DrawAnchor");
    kind->SetValue(LIT_ATTACH_MODEL);
    kind->SetChanged(true);
    const auto command = LitMake<CLitCmdChangePropertyMap>(m_pVornic->GetPropertyManager());
    command->GetMap().SetProperty(this, kind);
    command->SetChained(true);
    m_pVornic->GetCommandManager()->PushCommand(command);
}

void CLitTextMultiplePoints::OnAnchorDragEnd(CLitAnchor* anchor) {
    CLitDrawTextToCofG* const label = GetPointsDrawable();
    if (!anchor || !label) return AbortAnchorDrag();
    const std::optional<QPoint> pixel = GetDraggedPixel(*anchor);
    // Asked before AbortAnchorDrag, which ends the adding and would make a new point look like an
    // existing one.
    const bool isNew = m_points.IsAdding();
    const bool onIcon = pixel && label->IsOverSecondIcon(GetViewport(), *pixel);
    // An ordinary drop goes to the base class. What remains is a new point, or an existing one
    // that was dropped on the icon and may be removed.
    if (!isNew && !(onIcon && m_points.CanRemove(anchor->m_nId)))
        return CLitText::OnAnchorDragEnd(anchor);

    if (!onIcon) AttachDroppedAnchor(*anchor);
    // Takes back the preview before the label is really changed, so that the former state isn't
    // restored over the change.
    AbortAnchorDrag();
    if (isNew && onIcon) return;
    if (isNew) {
        m_points.AddAttachPoint(*anchor);
        // Comes after the point has been added, because its command is chained to make one step of
        // both.
        ShowLeaders();
    } else {
        m_points.RemoveAttachPoint(anchor->m_nId);
    }
    // The set of targets changes only if no other anchor has the same owner. With two leaders on
    // one part, removing either leaves that part pointed at, and nothing is reported.
    const bool isPointedAtTwice = std::ranges::any_of(GetAnchorMap(), [anchor](const auto& entry) {
        return entry.first != anchor->m_nId && entry.second->GetOwner() == anchor->GetOwner();
    });
    if (!isPointedAtTwice) OnTargetsChanged();
}

void CLitTextMultiplePoints::AbortAnchorDrag() {
    CLitText::AbortAnchorDrag();
    m_points.CancelAdding();
}

// Properties

void CLitTextMultiplePoints::GetModifiers(CLitModifierList& list, bool all) {
    CLitText::GetModifiers(list, all);
    if (all || IsUpdateEnabled()) GetPointsProperties().Append(*this, list, all);
}

LitRef<CLitIModifier> CLitTextMultiplePoints::FindModifier(std::int32_t id, bool all) {
    // The label's own table is searched only when all properties are asked for. Any other request,
    // or an id that isn't in it, goes to the base class.
    const LitRef<CLitIModifier> own = all ? GetPointsProperties().Find(*this, id, true) : nullptr;
    return own ? own : CLitText::FindModifier(id, all);
}

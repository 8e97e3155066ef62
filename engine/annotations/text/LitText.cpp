/*
 * Keeps an annotation text in step with its drawable, its anchors and the view. The drawable holds
 * font, colours, position and alignment, so many methods fetch it first and give up without one.
 * When anchors or their owners change, the text observes the owners, links anew and lets
 * UpdateFromAnchors put its world frame on the target anchor. If the part of that anchor is gone,
 * the stored location at rest takes the place of the target. A text placed as a callout is taken
 * out of the scene's actors.
 */
#include "engine/annotations/text/LitText.h"

#include "engine/annotations/labels/LitDrawText.h"
#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/render/images/LitTexture.h"
#include "engine/scene/actor/LitGivenLook.h"
#include "engine/scene/anchors/LitAwaitedOwner.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/tree/LitUntold.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/LitLinkManager.h"
#include "engine/views/LitQueryManager.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropVect.h"
#include "Fennix/values/LitLink.h"

namespace {

bool IsToolAtWork(const CLitVornic* core) {
    const CLitQueryManager* const queries = core ? core->GetQueryManager() : nullptr;
    return queries && queries->HasActiveQuery();
}

/// A text whose part has gone stays where the document has it. Null for all others.
const CLitPropLocation* FindPlaceWithoutPart(const CLitText& text) {
    static const std::int32_t s_nLocation = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    const CLitAnchor* const target = text.FindAnchor(LIT_ANCHOR_TARGET);
    // Needs a target anchor whose owner is lacking and a stored location at rest; without either,
    // the text counts as an ordinary one.
    const CLitProperty* const rest =
        target && LacksOwner(*target) ? text.GetNeutralProperty(s_nLocation) : nullptr;
    return dynamic_cast<const CLitPropLocation*>(rest);
}

/// Where its part has been at rest; null when nobody knows it.
const CLitFrame* FindRestOfPart(const CLitText& text) {
    const auto* const rest = dynamic_cast<const CLitPropAnchor*>(
        text.GetNeutralProperty(CLitPropAnchor::GetIDOf(LIT_ANCHOR_TARGET)));
    return rest ? rest->GetValue().FindOwnerFrame() : nullptr;
}

/// Where a label stands that nobody aligns. Once it is aligned automatically, the next picture
/// moves it.
class FreePlace final : public LitUntold {
public:
    explicit FreePlace(CLitText& text)
        : m_text(text),
          m_position(text.GetDrawText()->GetTextPosition()),
          m_paperPosition(text.GetDrawText()->GetPaperPosition()) {}

    bool IsPresent() const override {
        const CLitDrawText* const label = m_text.GetDrawText();
        // Nothing needs restoring either when the label is gone or has come under automatic
        // placement. Exact comparison is right here, since unchanged values are the very ones that
        // were copied.
        return !label || (!m_text.IsPlacedAsCallout() && label->GetTextPosition() == m_position &&
                          label->GetPaperPosition() == m_paperPosition);
    }
    void Restore() override {
        // Goes through SetPosition so that the components of the leader move back with the text.
        m_text.SetPosition(m_position);
        if (CLitDrawText* const label = m_text.GetDrawText())
            label->SetPaperPosition(m_paperPosition);
    }
    std::size_t GetMemoryUsage() const override { return sizeof(FreePlace); }

private:
    CLitText& m_text;
    const sglVec3f m_position;
    const std::optional<sglVec3f> m_paperPosition;
};

} // namespace

CLitText::CLitText(CLitVornic* core)
    : CLitActorComposite(core), m_strLinkedPropertyName(LIT_OWN_TEXT.toString()) {
    m_bInEffectPasses = false;
    // The preference counts only while a query is active; a text made at another time starts with
    // this off.
    m_bRelative =
        IsToolAtWork(core) && CLitPreferences::GetInstance().GetAnnotationRelativePlayer();
}

CLitText::~CLitText() {
    // The scene graph or vector output may keep the drawable.
    if (CLitDrawText* const label = GetDrawText()) label->SetOwner(nullptr);
}

CLitText* CLitText::Clone() const {
    auto* const copy = new CLitText(GetVornic());
    copy->CopyFrom(*this);
    return copy;
}

void CLitText::CopyFrom(const CLitModifiable& source) {
    if (const auto* const text = dynamic_cast<const CLitText*>(&source)) {
        m_strText = text->m_strText;
        m_savedString = text->m_savedString;
        m_savedLinkedPropertyName = text->m_savedLinkedPropertyName;
        m_savedText = text->m_savedText;
        m_strLinkedPropertyName = text->m_strLinkedPropertyName;
        m_nLinkedParentLevel = text->m_nLinkedParentLevel;
        m_bLinkToAnchorPart = text->m_bLinkToAnchorPart;
        m_bAutoShow = text->m_bAutoShow;
        SetLocalLocation(text->GetLocalLocation());
    }
    CLitActorComposite::CopyFrom(source);
    // These follow the copying, as they work on the anchors and the drawable that the text has by
    // then. The last of them observes the owners and places the text.
    UpdateControlAnchors();
    UpdateSceneMembership();
    UpdateGeodeTransform();
    OnAnchorsChanged();
}

CLitViewport* CLitText::GetViewport() const {
    return m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr;
}

// The drawable

CLitDrawText* CLitText::GetDrawText() const {
    // The label is the first drawable; a drawable of another type there counts as no label.
    return GetDrawables().empty() ? nullptr
                                  : dynamic_cast<CLitDrawText*>(GetDrawables().front().get());
}

CLitDrawModifierAttach* CLitText::GetAttachDrawable() const { return GetDrawText(); }

void CLitText::SetGeode(sglNode* node) {
    // The former drawable may live on elsewhere, so it must let go of this text before it is
    // replaced.
    if (CLitDrawText* const former = GetDrawText()) former->SetOwner(nullptr);
    CLitActorComposite::SetGeode(node);
    CLitDrawText* const label = GetDrawText();
    if (!label) return;
    label->SetOwner(this);
    label->SetVornic(m_pVornic);
    const CLitPaperOutputManager* const paper =
        m_pVornic ? m_pVornic->GetPaperOutputManager() : nullptr;
    // The flag keeps a label that already has paper sizes from getting them a second time.
    if (paper && !label->m_bPaperSized) label->TakePaperSizes(*paper);
    // The linked object is kept in the drawable, so a new one has to be linked again.
    Relink();
}

// What it shows

void CLitText::SetFont(const CLitLogFont& font) {
    CLitDrawText* const label = GetDrawText();
    if (!label || font == label->GetFont()) return;
    label->SetFont(font);
    // A value of rest that is left from an earlier change of the size would undo this one.
    static const std::int32_t s_nHeight = CLitPropIDServer::Instance().GetID(u"Text.Height");
    if (HasNeutralProperty(s_nHeight)) AddNeutralProperty(s_nHeight);
}

// Names the group's version directly, so an override in the classes between isn't called.
void CLitText::SetDisplayName(const QString& name) { CLitKAssyGroup::SetDisplayName(name); }

void CLitText::SetLink(const CLitLink& link) {
    CLitActorComposite::SetLink(link);
    CLitLinkManager* const links = m_pVornic ? m_pVornic->GetLinkManager() : nullptr;
    if (!links) return;
    // A text that shows by itself is listed with the link manager even if the new link is
    // undefined.
    if (m_bAutoShow) SetAutoShow(true);
    if (CLitDrawText* const label = GetDrawText())
        label->SetLinkIcon(link.IsDefined() ? links->GetLinkIcon(GetLink()) : nullptr);
}

bool CLitText::IsLinkActive() const {
    CLitDrawText* const label = GetDrawText();
    const CLitViewport* const viewport = m_pVornic ? m_pVornic->GetPointerViewport() : nullptr;
    const std::optional<QPoint> cursor = viewport ? viewport->GetCursorPos() : std::nullopt;
    return label && cursor && GetLink().IsDefined() && label->IsOverLinkIcon(viewport, *cursor);
}

void CLitText::SetAutoShow(bool on) {
    m_bAutoShow = on;
    CLitLinkManager* const links = m_pVornic ? m_pVornic->GetLinkManager() : nullptr;
    // A tool's preview, or a copy for the clipboard, isn't part of the document.
    if (!links || (on && !GetParent())) return;
    // Switching off takes the text from the list only if it has no link, for which it would be
    // listed as well.
    if (on)
        links->Add(this);
    else if (!GetLink().IsDefined())
        links->Remove(this);
}

// Colours

void CLitText::SetColor(CLitPropColor* property) {
    CLitDrawText* const label = GetDrawText();
    if (!label || !property) return;
    // Starts from the present colour so that the alpha of the background survives; the property
    // supplies just the colour.
    CLitColor color = label->GetBkColor();
    color.SetColorRef(property->GetValue().GetColorRef());
    label->SetBkColor(color);
}

void CLitText::SetAlpha(CLitPropUChar* property) {
    CLitDrawText* const label = GetDrawText();
    if (!label || !property) return;
    // The value is stored in any visibility mode, but a ghostly text keeps the alpha that its
    // label shows now.
    LitStoreAlpha(*this, property->GetValue());
    if (GetVisibilityMode() != LIT_GHOSTLY) label->SetTextAlpha(property->GetValue());
}

CLitMaterial& CLitText::GetMaterial(CLitMaterial& material, bool) const {
    // The material joins the colour of the background with the alpha of the text.
    // UpdateRenderStates takes the two apart again in the same way.
    material = CLitMaterial();
    if (const CLitDrawText* const label = GetDrawText())
        material.m_diffuse = CLitColor(label->GetBkColor().GetColorRef(), label->GetTextAlpha());
    return material;
}

void CLitText::UpdateRenderStates(const CLitMaterial& material, unsigned) {
    CLitDrawText* const label = GetDrawText();
    if (!label) return;
    // The background keeps its own alpha; that of the material goes to the text.
    label->SetBkColor(CLitColor(material.m_diffuse.GetColorRef(), label->GetBkColor().m_nAlpha));
    label->SetTextAlpha(material.m_diffuse.m_nAlpha);
}

// Where it stands

std::int32_t CLitText::GetCalloutAlignment() const {
    const CLitDrawText* const label = GetDrawText();
    return label ? label->m_nAlignment : LIT_ALIGN_FREE_3D;
}

void CLitText::SetCalloutAlignment(std::int32_t alignment) {
    CLitDrawText* const label = GetDrawText();
    if (!label || alignment == label->m_nAlignment) return;
    label->m_nAlignment = alignment;
    // Whatever hid the label was decided for the former alignment and doesn't hold for the new
    // one.
    label->m_bPlacementHidden = false;
    UpdateSceneMembership();
    InvalidateBound();
}

void CLitText::AppendUntold(LitUntoldList& list) {
    CLitActorComposite::AppendUntold(list);
    if (GetDrawText() && !IsPlacedAsCallout()) list.push_back(std::make_unique<FreePlace>(*this));
}

void CLitText::UpdateSceneMembership() {
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    if (!scene) return;
    // The scene holds a reference meanwhile, and a copy may not have another one yet.
    AddRef(1);
    // A callout leaves the scene's actors. Any other text is added back only if the scene has it
    // registered, so this method doesn't bring in one that the scene doesn't know.
    if (IsPlacedAsCallout())
        scene->RemoveActor(this, true);
    else if (scene->IsRegistered(this))
        scene->AddActor(this);
    // Balances the reference taken above. A return between the two would keep the text alive for
    // good.
    ReleaseRef(1);
}

void CLitText::SetPosition(const sglVec3f& position) {
    CLitDrawText* const label = GetDrawText();
    if (!label || position == label->GetTextPosition()) return;
    // Has to be worked out before the label gets its new position. From x 1 to x 4, each component
    // moves by 3 as well.
    const sglVec3f shift = position - label->GetTextPosition();
    label->SetTextPosition(position);
    for (const LitRef<CLitDrawComponent>& component : GetComponents()) {
        CLitFrame frame = component->m_location.GetFrame();
        frame.Translate(shift);
        component->m_location.SetFrame(frame, true);
        component->SetReferencePoint(position);
        component->setDirty(SGL_DIRTY_BOUND);
    }
    UpdateFromAnchors();
    InvalidateBound();
    InvalidateBoundsAbove();
}

// Carries a stored value along when the place of the text is transformed by a matrix. Which rule
// applies depends on whether the value belongs to the leader, to an anchored text or to neither;
// the base class handles what is left.
bool CLitText::MoveStoredValue(CLitProperty& value, const sglMatrixf& place) const {
    static const std::int32_t s_nPosition = CLitPropIDServer::Instance().GetID(u"Text.Position"),
                              s_nMiddle =
                                  CLitPropIDServer::Instance().GetID(u"Text.Position.Middle"),
                              s_nCenter =
                                  CLitPropIDServer::Instance().GetID(u"Text.Position.Center");
    auto* const position = dynamic_cast<CLitPropVect*>(&value);
    const bool isOfLeader = value.GetID() == s_nMiddle || value.GetID() == s_nCenter;
    // Only the length of the matrix's first column counts. A place that doubles everything turns
    // (-3, 0, 0) into (-6, 0, 0), while turning or shifting leaves it alone.
    if (position && isOfLeader && !Is2dOverlay()) {
        // These are lengths in the world, along the viewer's axes.
        position->SetValue(position->GetValue() * place.column(0).length());
        return true;
    }
    const bool isAnchored =
        FindAnchor(LIT_ANCHOR_TARGET) && !Is2dOverlay() && !FindPlaceWithoutPart(*this);
    if (!isAnchored) return CLitActorComposite::MoveStoredValue(value, place);
    // The location of an anchored text follows from its target in UpdateFromAnchors, so the stored
    // one is left as it is.
    if (value.GetID() == GetLocationId()) return false;
    if (!position || value.GetID() != s_nPosition)
        return CLitActorComposite::MoveStoredValue(value, place);
    // The position is an offset in the axes of the text. It is taken into the world by the unmoved
    // axes, transformed as a vector, so that a shift in the matrix has no effect, and brought back
    // into the axes that the text has now.
    const sglVec3f offset = GetUnmovedAxes(place).VectorToGlobal(position->GetValue());
    position->SetValue(GetWorldFrame().VectorToLocal(CLitFrame::TransformVector(place, offset)));
    return true;
}

sglVec3f CLitText::GetCalloutPosition() const {
    const CLitDrawText* const label = GetDrawText();
    if (!label) return {};
    // A stored place on paper wins over the projection through the current viewport. Without
    // either the result is the zero vector.
    if (label->GetPaperPosition()) return *label->GetPaperPosition();
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(GetViewport());
    return projection ? label->ProjectToPaper(*projection) : sglVec3f();
}

void CLitText::SetCalloutPosition(const sglVec3f& position) {
    CLitDrawText* const label = GetDrawText();
    // The zero vector is what GetCalloutPosition returns when it knows no place, so it isn't
    // stored as one.
    if (label && position != sglVec3f()) label->SetPaperPosition(position);
}

void CLitText::UpdateForView(const LitViewProjection& projection) {
    CLitDrawText* const label = GetDrawText();
    if (!label) return;
    const sglVec3f former = label->GetTextPosition();
    label->UpdatePaperPosition(projection);
    // Followers are told only if the label has really moved, not at each picture.
    if (label->GetTextPosition() != former) OnLabelMoved();
}

void CLitText::PlaceAt(const CLitFrame& worldFrame) {
    // An equal frame sets nothing, so repeated calls from UpdateFromAnchors don't count as changes
    // of location.
    if (worldFrame.GetMatrix() == GetWorldFrame().GetMatrix()) return;
    CLitLocation location = GetWorldLocation();
    location.SetFrame(worldFrame, true);
    SetWorldLocation(location);
}

void CLitText::UpdateFromAnchors() {
    CLitAnchor* const target = FindAnchor(LIT_ANCHOR_TARGET);
    // A target that the text itself owns is left out, as the text would have to follow its own
    // movement.
    if (!target || !GetDrawText() || target->GetOwner() == this) return;
    if (const CLitPropLocation* const location = FindPlaceWithoutPart(*this)) {
        CLitFrame place = location->GetValue().GetFrame();
        const CLitFrame* const former = target->FindOwnerFrame();
        const CLitFrame* const rest = FindRestOfPart(*this);
        // The difference between where the target now has the lost part and where that was at rest
        // is applied to the place. With the part at x 10 at rest and at 15 now, a text stored at
        // 12 comes to 17.
        if (former && rest && *former != *rest) {
            // It has gone along with the document that it lies in.
            place.ApplyMatrix(rest->GetInverseMatrix());
            place.ApplyMatrix(former->GetMatrix());
        } else if (!former && !IsMeasurement() && dynamic_cast<CLitAnchor3D*>(target)) {
            // Older documents don't say where the part was. The handle is to be where the text is.
            const auto part = LitMake<CLitFrame>();
            // Chosen so that the frame of the part and the origin of the anchor add up to the
            // place: for a text at 7 and an anchor origin of 2 the part is put at 5.
            part->SetOrigin(place.GetOrigin() - target->GetOrigin());
            target->SetOwnerHandle(target->GetOwnerHandle(), part);
        }
        return PlaceAt(place);
    }
    CLitFrame frame = GetWorldFrame();
    // Takes just the origin from the target; the text keeps its own orientation.
    frame.SetOrigin(target->GetWorldFrame().GetOrigin());
    PlaceAt(frame);
}

void CLitText::SetLocation(CLitPropLocation* property) {
    // With a target anchor the given location is ignored, since the anchor decides where the text
    // is.
    if (FindAnchor(LIT_ANCHOR_TARGET))
        UpdateFromAnchors();
    else
        CLitActorComposite::SetLocation(property);
}

void CLitText::OnLocationChanged(CLitKAssyGroup* group, CLitPropLocation* location) {
    if (!group || !location || !m_pVornic) return;
    // Its part may have come into another group. The label of a part that is deleted stays as it
    // was.
    const CLitDrawText* const label = GetDrawText();
    // Compares first, so that a part that merely moves doesn't link the text anew each time.
    if (label && group->GetAssyRoot() && label->GetLinkedObject() != FindLinkedObject()) Relink();
    UpdateFromAnchors();
    InvalidateBound();
}

void CLitText::OnSceneEntered() { OnAnchorsChanged(); }

void CLitText::RefreshMarked() { OnAnchorsChanged(); }

CLitBBox CLitText::GetDrawablesBound() const {
    const CLitDrawText* const label = GetDrawText();
    if (!label || label->m_nAlignment == LIT_ALIGN_FREE_3D)
        return CLitActorComposite::GetDrawablesBound();
    // Its place follows the camera, which must not follow it in turn.
    CLitBBox bound({}, {});
    // Points in space whose owner is still there extend the bound, converted into the text's own
    // coordinates. Handles, 2D anchors and anchors of lost parts don't count.
    for (const auto& [id, anchor] : GetAnchorMap())
        if (IsPointAnchor(id) && !LacksOwner(*anchor) &&
            dynamic_cast<const CLitAnchor3D*>(anchor.get()))
            bound.ExtendBy(GetWorldFrame().PointToLocal(anchor->GetWorldFrame().GetOrigin()));
    return bound;
}

// Anchors

bool CLitText::AddAnchor(CLitAnchor* anchor) {
    if (!CLitActorComposite::AddAnchor(anchor)) return false;
    // Owners are observed before linking. Placing isn't done here; a caller that needs it uses
    // RefreshMarked or UpdateFromAnchors afterwards.
    m_observed.ObserveOwners(*this);
    Relink();
    return true;
}

bool CLitText::RemoveAnchor(CLitAnchor* anchor) {
    if (!CLitActorComposite::RemoveAnchor(anchor)) return false;
    m_observed.ObserveOwners(*this);
    Relink();
    return true;
}

void CLitText::FollowAnchorOwner(CLitKAssyGroup& owner) {
    // The handles of the leader have the text itself as their owner, and it isn't to observe
    // itself.
    if (&owner != this) m_observed.Observe(owner);
    Relink();
}

void CLitText::OnAnchorsChanged() {
    // The full round after a change of anchors: first whom to observe, then what to show, then
    // where to stand, and at last the bound, which depends on the place.
    m_observed.ObserveOwners(*this);
    Relink();
    UpdateFromAnchors();
    InvalidateBound();
}

void CLitText::AppendAnchorModifiers(CLitModifierList& list) {
    // The handles of the leader are left out, as their places are worked out by the drawable.
    for (const auto& [id, anchor] : GetAnchorMap())
        if (!IsControlAnchor(id)) list.push_back(MakeAnchorModifier(id, true));
}

void CLitText::MoveAnchor(CLitPropAnchor* property) {
    CLitAnchor* const anchor = property ? FindAnchor(property->GetValue().m_nId) : nullptr;
    if (!anchor) return;
    *anchor = property->GetValue();
    // The assignment replaces the whole anchor, perhaps with another owner, so observing and
    // linking are repeated along with the placing.
    OnAnchorsChanged();
}

void CLitText::SetDrawAnchor(CLitPropEnum* property) {
    CLitModifierAttach::SetDrawAnchor(property);
    UpdateControlAnchors();
    // A fresh label supplies the value that nobody has changed yet. A center that differs from it
    // has been set before and stays where it is.
    static const sglVec3f s_first = sglMake<CLitDrawText>()->m_positionCenter;
    CLitDrawText* const label = GetDrawText();
    if (!label || label->m_nAttachKind != LIT_ATTACH_USER || label->m_positionCenter != s_first ||
        Is2dOverlay() || !m_pVornic || !LitIsEditing(*m_pVornic))
        return;
    // Beside the text, and apart from the other one, however large the machine is.
    if (const std::optional<LitWindowLabel> layout = label->LayOutInWindow(GetViewport())) {
        const auto center = LitMake<CLitPropVect>(u"Text.Position.Center");
        // A line height of 12 puts the point 12 to the left of the text's reference, so the
        // distance follows the lettering and not the model.
        center->SetValue({-layout->m_fLineHeight, 0, 0});
        ChangeProperty(center, false);
    }
}

void CLitText::SetPositionMiddle(CLitPropVect* property) {
    CLitModifierAttach::SetPositionMiddle(property);
    InvalidateBound();
}

void CLitText::SetPositionCenter(CLitPropVect* property) {
    CLitModifierAttach::SetPositionCenter(property);
    InvalidateBound();
}

// The drawable moves the handles to where the camera shows their points.
void CLitText::UpdateControlAnchors() {
    CLitDrawText* const label = GetDrawText();
    if (!label) return;
    for (const std::int32_t id : {LIT_ANCHOR_ATTACH_MIDDLE, LIT_ANCHOR_ATTACH_CENTER}) {
        // The slot is the distance from the id of the middle handle, which itself has slot 0. The
        // label and the anchor map share the same object.
        LitRef<CLitAnchor>& handle =
            label->m_controlAnchors[std::size_t(id - LIT_ANCHOR_ATTACH_MIDDLE)];
        // With any other kind of attachment both references go, that of the label and that of the
        // text.
        if (label->m_nAttachKind != LIT_ATTACH_USER) {
            handle.reset();
            RemoveAnchor(FindAnchor(id));
            continue;
        }
        // A handle that the text already has is taken over, so repeated calls don't make a second
        // one.
        handle = FindAnchor(id);
        if (!handle) {
            handle = LitMake<CLitAnchor3D>();
            handle->m_nId = id;
            handle->SetOrigin(label->GetTextPosition());
            AddAnchor(handle.get());
        }
        handle->m_bDraggable = true;
        // Nothing is lost by not saving them, as this method makes them again when the kind of
        // attachment asks for them.
        handle->m_bSaved = false;
        handle->SetOwner(this, false);
    }
}

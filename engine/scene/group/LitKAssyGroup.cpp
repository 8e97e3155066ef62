/*
 * Covers a group's lifetime, the look it inherits, what counts as visible, and drawing. Colour and
 * opacity are looked up through the parents, passing over actors, so an actor nested in another
 * takes its look from the nearest group that isn't one. Visibility questions go down the children
 * until one says yes. Drawing goes down too, a group before its children, and a child that isn't a
 * CLitKAssyGroup is skipped with all it holds.
 */
#include "engine/scene/group/LitKAssyGroup.h"

#include "engine/document/core/LitVornic.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/actor/LitGivenLook.h"
#include "engine/scene/group/LitCarriedParts.h"
#include "engine/scene/kinematics/LitKineLink.h"
#include "engine/scene/kinematics/LitKinematicManager.h"
#include "engine/selection/LitBranches.h"
#include "Fennix/property/LitPropNumerical.h"

CLitKAssyGroup::CLitKAssyGroup(CLitVornic* core) {
    m_pVornic = core;
    SetDisplayName(QStringLiteral("Unknown"));
}

// The delegated constructor gives the copy its core before CopyFrom runs. Overrides of derived
// classes can't run yet, so a derived class has to copy its own part itself.
CLitKAssyGroup::CLitKAssyGroup(const CLitKAssyGroup& other) : CLitKAssyGroup(other.GetVornic()) {
    CLitKAssyGroup::CopyFrom(other);
}

CLitKAssyGroup::~CLitKAssyGroup() {
    if (!m_kineLink) return;
    // The link is counted and may outlive the group, so it forgets the group first, whether or not
    // there is a manager.
    m_kineLink->ClearGroup();
    if (CLitKinematicManager* manager = GetKinematicManager()) manager->RemoveLink(m_kineLink);
}

std::size_t CLitKAssyGroup::GetMemoryUsage() const {
    return CLitAssyGroup::GetMemoryUsage() + CLitSensor::GetMemoryUsage() +
           m_worldLocation.GetMemoryUsage() + (m_kineLink ? sizeof(CLitKineLink) : 0) +
           (m_carriedParts ? m_carriedParts->GetMemoryUsage() : 0);
}

bool CLitKAssyGroup::IsCopyPasteKind() const {
    const std::uint32_t kinds = GetKinds();
    // These can't be cloned.
    constexpr std::uint32_t never = LIT_KIND_AXIS | LIT_KIND_2D_AREA | LIT_KIND_BOM_VECTOR_IMAGE;
    constexpr std::uint32_t always = LIT_KIND_POLYLINE | LIT_KIND_PANEL | LIT_KIND_MEASUREMENT |
                                     LIT_KIND_CALLOUT | LIT_KIND_PMI | LIT_KIND_LIGHT |
                                     LIT_KIND_MAGNET_LINE | LIT_KIND_2D_OVERLAY;
    // An excluded kind wins over an included one. Annotation with coordinate system alone is
    // refused, but annotation with measurement passes by the measurement bit.
    return !(kinds & never) && ((kinds & always) || ((kinds & LIT_KIND_ANNOTATION) &&
                                                     !(kinds & LIT_KIND_COORDINATE_SYSTEM)));
}

void CLitKAssyGroup::RefreshAppearance() {
    if (GetParent()) SetEffectiveColor(LitGetSeenColor(*this));
    RefreshEffectiveAlpha();
}

void CLitKAssyGroup::RefreshEffectiveAlpha() { SetEffectiveAlpha(LitGetSeenAlpha(*this)); }

CLitColor CLitKAssyGroup::GetInheritedColor() const {
    CLitAssyGroup* const parent = GetParent();
    if (!parent) {
        CLitColor none(255, 255, 0, 1);
        none.m_bDefined = false;
        return none;
    }
    // Actors pass on what they inherit.
    if (parent->IsActor()) return parent->AsKGroup()->GetInheritedColor();
    // The walk up ends at the first parent that isn't an actor. With a red group over actor A over
    // actor B, B inherits red even if A itself is blue.
    return parent->GetEffectiveColor();
}

std::uint8_t CLitKAssyGroup::GetParentAlpha() const {
    const CLitAssyGroup* const parent = GetParent();
    return parent && parent->IsActor() ? parent->GetParentAlpha() : CLitAssyGroup::GetParentAlpha();
}

void CLitKAssyGroup::SetAlpha(CLitPropUChar* property) {
    if (GetVisibilityMode() != LIT_LIVING || !property || property->GetValue() == GetAlpha())
        return;
    CLitAssyGroup::SetAlpha(property);
}

void CLitKAssyGroup::PropagateVisibility(LitVisibility state) {
    if (IsActor()) SetVisibilityMode(state);
    CLitAssyGroup::PropagateVisibility(state);
}

void CLitKAssyGroup::CollectVisibleActors(std::vector<CLitModifiable*>& actors) {
    // A ground decides by its settings.
    if (IsActor() && !IsGround() && GetVisibilityState() == LIT_LIVING) actors.push_back(this);
    CLitAssyGroup::CollectVisibleActors(actors);
}

bool CLitKAssyGroup::IsVisible() const {
    // A plain group has no say of its own here: it is visible through its content, so an empty one
    // isn't.
    return IsActor() || IsCADView() ? CLitSensor::IsVisible() : IsAnyVisible();
}

// Lamps, axes, saved views and the like stay when the assembly around them is hidden.
bool CLitKAssyGroup::IsAnyVisible() const {
    if (IsActor() && CLitSensor::IsVisible()) return true;
    for (CLitAssyNode& child : GetChildren()) {
        const CLitKAssyGroup* const group = child.AsKGroup();
        const CLitActor* const actor = child.AsActor();
        // A child that fails these tests is skipped with everything below it: a visible part under
        // a CAD view doesn't make this group visible.
        if (group && !group->IsCADView() && (!actor || IsOfProduct(*actor)) &&
            group->IsAnyVisible())
            return true;
    }
    return false;
}

bool CLitKAssyGroup::HasShownDescendant() const {
    for (CLitAssyNode& child : GetChildren()) {
        const CLitKAssyGroup* const group = child.AsKGroup();
        if (group && (group->IsDisplayed() || group->HasShownDescendant())) return true;
    }
    return false;
}

void CLitKAssyGroup::DrawTree(CLitDC* dc) {
    // Only grids are tested here; other objects reach Draw even when IsVisible says no. The
    // children of a hidden grid are still drawn.
    if (!IsGrid() || IsVisible()) Draw(dc);
    DrawChildren(dc);
}

void CLitKAssyGroup::DrawChildren(CLitDC* dc) {
    for (CLitAssyNode& child : GetChildren())
        if (CLitKAssyGroup* group = child.AsKGroup()) group->DrawTree(dc);
}

void CLitKAssyGroup::DrawMeshChildren(CLitDC* dc) {
    for (CLitAssyNode& child : GetChildren())
        if (CLitKAssyGroup* group = child.AsKGroup(); group && group->IsMesh()) group->DrawTree(dc);
}

void CLitKAssyGroup::DrawAnchors(CLitDC* dc) {
    if (!m_pVornic) return;
    CLitSensor::DrawAnchors(dc);
    if (GetAnchorCount() && m_pVornic->IsAnimationMode()) AfterDrawAnchors();
}

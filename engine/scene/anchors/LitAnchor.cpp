/*
 * Places a frame relative to an owner: the local frame is stored, and the world frame is worked
 * out from the owner's whenever it is asked for. FindOwnerFrame gives the base for reading and
 * writing alike, and falls back to m_ownerPlace when the owner's handle leads to no CLitDraw.
 */
#include "engine/scene/anchors/LitAnchor.h"

#include "engine/scene/anchors/LitSensor.h"
#include "engine/scene/tree/LitModifiable.h"
#include "platform/Texts.h"

namespace {

constexpr int ANCHOR_LABEL = 11092;

} // namespace

CLitAnchor::CLitAnchor() = default;
CLitAnchor::~CLitAnchor() = default;

CLitAnchor::CLitAnchor(const CLitAnchor& other)
    : CLitFrame(other),
      LitAnchorData(other),
      m_owner(other.m_owner),
      m_ownerPlace(other.m_ownerPlace) {}

CLitAnchor& CLitAnchor::operator=(const CLitAnchor& other) {
    CLitFrame::operator=(other);
    LitAnchorData::operator=(other);
    m_owner = other.m_owner;
    m_ownerPlace = other.m_ownerPlace;
    return *this;
}

/// Handles are made anew with each reading.
static bool HaveSameTarget(const CLitHandle* a, const CLitHandle* b) {
    // Two handles without a target are told apart by name; where they share a target, names don't
    // count.
    return a == b || (a && b && a->GetTarget() == b->GetTarget() &&
                      (a->GetTarget() || a->GetName() == b->GetName()));
}

/// While its part is missing, an anchor may still go along with the document that both belong to.
static bool IsSamePlace(const CLitFrame* a, const CLitFrame* b) {
    // A missing frame on either side counts as a match.
    return a == b || !a || !b || a->IsNear(*b);
}

bool CLitAnchor::IsEqual(const CLitAnchor& other) const {
    return HaveSameTarget(m_owner.get(), other.m_owner.get()) &&
           IsSamePlace(FindOwnerFrame(), other.FindOwnerFrame()) && m_nId == other.m_nId &&
           m_color == other.m_color && m_bDraggable == other.m_bDraggable &&
           m_bSaved == other.m_bSaved && m_bVisible == other.m_bVisible &&
           m_bEmphasis == other.m_bEmphasis && CLitFrame::operator==(other);
}

CLitDraw* CLitAnchor::GetOwner() const {
    return m_owner ? dynamic_cast<CLitDraw*>(m_owner->GetTarget()) : nullptr;
}

void CLitAnchor::SetOwner(CLitModifiable* owner, bool counted) {
    // An object that its own anchor counts would never go.
    if (m_pSensor && dynamic_cast<CLitSensor*>(owner) == m_pSensor) counted = false;
    SetOwnerHandle(owner ? LitMake<CLitHandle>(owner, counted) : nullptr);
}

// The pointer leads to the owner's frame or to m_ownerPlace and is good no longer than these are.
// Null when there is neither, which makes local and world the same.
const CLitFrame* CLitAnchor::FindOwnerFrame() const {
    const CLitDraw* const owner = GetOwner();
    return owner ? &owner->GetWorldFrame() : m_ownerPlace.get();
}

CLitFrame CLitAnchor::GetWorldFrame() const {
    CLitFrame frame(*this);
    if (const CLitFrame* const owner = FindOwnerFrame()) frame.ApplyMatrix(owner->GetMatrix());
    return frame;
}

void CLitAnchor::SetWorldFrame(const CLitFrame& frame) {
    CLitFrame local(frame);
    // The inverse undoes what GetWorldFrame applies: with an owner moved by 10 along x, a world x
    // of 12 is stored as 2.
    if (const CLitFrame* const owner = FindOwnerFrame())
        local.ApplyMatrix(owner->GetInverseMatrix());
    CLitFrame::operator=(local);
}

QString CLitAnchor::GetCaption() const {
    return QStringLiteral("%1 (Anchor.%2)").arg(platform::text(ANCHOR_LABEL)).arg(m_nId);
}

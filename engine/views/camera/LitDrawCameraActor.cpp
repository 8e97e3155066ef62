/*
 * Gives a camera actor a fixed box as its bound and has the actor invalidate its own bound
 * whenever that box is computed.
 */
#include "engine/views/camera/LitDrawCameraActor.h"

#include "engine/views/camera/LitCameraActor.h"

CLitDrawCameraActor::CLitDrawCameraActor(CLitCameraActor* actor) : m_pActor(actor) {
    if (actor) SetVornic(actor->GetVornic());
}

CLitDrawCameraActor* CLitDrawCameraActor::Clone() const {
    // The copy belongs to no actor until SetOwner names one.
    auto* const copy = new CLitDrawCameraActor(nullptr);
    copy->CopyFrom(*this);
    return copy;
}

void CLitDrawCameraActor::computeBound() {
    m_bound = sglBoxBound();
    m_bound.expandByPoint({-10, -10, -100});
    m_bound.expandByPoint({10, 10, 10});
    clearBoundDirty();
    if (m_pActor) m_pActor->InvalidateBound();
}

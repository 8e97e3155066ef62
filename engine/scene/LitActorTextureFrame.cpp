#include "engine/geometry/LitPropFrameTex.h"
#include "engine/geometry/LitTextureProjection.h"
#include "engine/scene/LitActorTextures.h"

const CLitFrameTex& CLitActor::GetTextureFrame() const {
    static const CLitFrameTex s_none;
    return m_textures ? m_textures->m_frame : s_none;
}

void CLitActor::SetTextureFrameGen(CLitProp<CLitFrameTex>* property) {
    if (!property) return;
    // A frame that only lies elsewhere changes nothing: the origin follows from the bound.
    CLitFrameTex frame = property->GetValue();
    frame.SetOrigin(GetTextureFrame().GetOrigin());
    if (!(frame == GetTextureFrame())) ApplyTextureFrame(property);
}

void CLitActor::ApplyTextureFrame(CLitProp<CLitFrameTex>* property) {
    if (!property || property->GetValue().GetProjectionMode() == LIT_PROJECTION_NONE) return;
    CLitFrameTex frame = property->GetValue();
    frame.SetOrigin(GetTextureFrame().GetOrigin());
    PlaceTextureFrame(frame);
}

void CLitActor::PlaceTextureFrame(const CLitFrameTex& frame) {
    if (!m_textures) m_textures = std::make_unique<Textures>();
    CLitFrameTex placed = frame;
    m_textures->m_frame = placed;
    const std::int32_t mode = placed.GetProjectionMode();
    if (mode == LIT_PROJECTION_NONE) return;

    // The projection begins at a corner of the actor, in the middle of its foot or in its centre.
    CLitBBox box = GetBound();
    box.Transform(placed.GetInverseMatrix());
    sglVec3f origin = box.GetCenter();
    if (mode == LIT_PROJECTION_PLANAR || mode == LIT_PROJECTION_IMPORTED) origin = box.min;
    if (mode == LIT_PROJECTION_CYLINDRICAL) origin.z = box.min.z;
    if (!box.isEmpty()) placed.SetOrigin(placed.PointToGlobal(origin));
    if (mode != LIT_PROJECTION_IMPORTED) GenerateTextureCoordinates(GetGeode(), placed);
}

/*
 * Places the projection of an actor's texture on its bound and turns pointer drags into moves and
 * turns of the picture. A projection comes in as a property: SetTextureFrameGen drops one that
 * differs in nothing but its origin, ApplyTextureFrame checks the mode, and PlaceTextureFrame
 * stores the frame and generates the coordinates. During a drag OnMouseMove writes each computed
 * frame straight into the texture, while OnMouseUp puts the last one into the change map as a
 * property. Both need the pointer's previous place, since the texture's present frame already
 * holds the earlier steps.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/geometry/math/LitPropFrameTex.h"
#include "engine/geometry/mesh/LitTextureProjection.h"
#include "engine/scene/actor/LitActorTextures.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropertySet.h"

#include <QPoint>

#include <numbers>

namespace {

constexpr float PI = std::numbers::pi_v<float>;

// An actor can be flat along an axis; the value then stays undivided instead of becoming infinite
// or NaN.
float DivideByExtent(float value, float extent) { return extent > 0 ? value / extent : value; }

/// The way of a texture's picture while the pointer drags it over the surface.
struct TextureDrag {
    const CLitFrameTex& m_projection;
    const CLitTexture& m_texture;
    // Of the actor's bound, in the axes of the projection.
    sglVec3f m_size;

    bool IsPlanar() const {
        const std::int32_t mode = m_projection.GetProjectionMode();
        return mode == LIT_PROJECTION_PLANAR || mode == LIT_PROJECTION_IMPORTED;
    }
    // Heights round a cylinder are parts of it, round a sphere they are angles.
    float GetHeight(float z) const {
        // On a cylinder 4 high a z of 1 gives 0.25; in the other round modes a z of PI gives 0.5.
        return m_projection.GetProjectionMode() == LIT_PROJECTION_CYLINDRICAL
                   ? DivideByExtent(z, m_size.z)
                   : z / (2 * PI);
    }
    sglVec3f Scale(float u, float v) const {
        return {u * m_texture.GetScaleU(), v * m_texture.GetScaleV(), 0};
    }

    // Points are in the actor's coordinates.
    sglVec3f GetMove(const sglVec3f& from, const sglVec3f& to) const {
        // A way is turned into the projection's axes as a vector, so the projection's origin plays
        // no part, unlike in GetPivot.
        if (IsPlanar()) {
            const sglVec3f way = m_projection.VectorToLocal(to - from);
            return Scale(DivideByExtent(way.x, m_size.x), DivideByExtent(way.y, m_size.y));
        }
        const LitCylindrical start = ToCylindrical(m_projection.PointToLocal(from));
        const LitCylindrical end = ToCylindrical(m_projection.PointToLocal(to));
        float turn = end.theta - start.theta;
        if (turn > PI) turn = 2 * PI - turn;
        // The picture is mirrored on the other half.
        if (start.theta > PI) turn = -turn;
        // Half a round takes one picture width before scaling: a turn of PI / 2 with a U scale of
        // 2 gives 1.
        return Scale(turn / PI, GetHeight(end.z - start.z));
    }

    sglVec3f GetPivot(const sglVec3f& point) const {
        const sglVec3f place = m_projection.PointToLocal(point);
        if (IsPlanar())
            return Scale(DivideByExtent(place.x, m_size.x), DivideByExtent(place.y, m_size.y));
        const LitCylindrical round = ToCylindrical(place);
        // Folds the second half of the round back over the first, as the picture is mirrored
        // there: a theta of 1.5 PI counts as PI / 2, half a picture width before scaling.
        const float theta = round.theta > PI ? 2 * PI - round.theta : round.theta;
        return Scale(theta / PI, GetHeight(round.z));
    }
};

} // namespace

const CLitFrameTex& CLitActor::GetTextureFrame() const {
    static const CLitFrameTex s_none;
    // Reading must not create m_textures, so an actor without any gets a shared default frame.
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
    if (!property) return;
    CLitFrameTex frame = property->GetValue();
    // A texture that is shown needs a projection; without one, undo may take it back.
    if (frame.GetProjectionMode() == LIT_PROJECTION_NONE && GetShownTexture()) return;
    // The property's origin is dropped; PlaceTextureFrame works out the one for the coordinates on
    // its own copy.
    frame.SetOrigin(GetTextureFrame().GetOrigin());
    const auto isImported = [this] {
        return GetTextureFrame().GetProjectionMode() == LIT_PROJECTION_IMPORTED;
    };
    const bool wasImported = isImported();
    PlaceTextureFrame(frame);
    // Going into or out of the imported mode changes which textures lie on the drawables, so
    // ApplyTexture loads the layers of the geometry or takes them off. Between other modes new
    // coordinates are enough.
    if (isImported() != wasImported) ApplyTexture(GetShownTexture());
}

void CLitActor::PlaceTextureFrame(const CLitFrameTex& frame) {
    if (!m_textures) m_textures = std::make_unique<Textures>();
    CLitFrameTex placed = frame;
    m_textures->m_frame = placed;
    const std::int32_t mode = placed.GetProjectionMode();
    if (mode == LIT_PROJECTION_NONE) return;

    // The projection begins at a corner of the actor, in the middle of its foot or in its centre.
    CLitBBox box = GetBound();
    // Measured along the projection's axes; PointToGlobal brings the chosen corner or centre back
    // into the actor's coordinates. A cylinder over heights from -1 to 3 starts at -1, centred in
    // x and y.
    box.Transform(placed.GetInverseMatrix());
    sglVec3f origin = box.GetCenter();
    if (mode == LIT_PROJECTION_PLANAR || mode == LIT_PROJECTION_IMPORTED) origin = box.min;
    if (mode == LIT_PROJECTION_CYLINDRICAL) origin.z = box.min.z;
    if (!box.isEmpty()) placed.SetOrigin(placed.PointToGlobal(origin));
    // Imported layers use the coordinates that came with the geometry, which must not be
    // overwritten.
    if (mode != LIT_PROJECTION_IMPORTED) GenerateTextureCoordinates(GetGeode(), placed);
}

CLitFrame CLitActor::ComputeDraggedTextureFrame(const QPoint& from, const QPoint& to) {
    const CLitTexture* const texture = GetTexture(0);
    if (!texture) return {};
    CLitFrame frame = texture->GetFrame();
    const CLitKSelectionManager* const selections =
        m_pVornic ? m_pVornic->GetSelectionManager() : nullptr;
    if (!selections) return frame;

    const CLitFrameTex& projection = GetTextureFrame();
    CLitBBox box = GetBound();
    box.Transform(projection.GetInverseMatrix());
    const TextureDrag drag{projection, *texture, box.GetSize()};
    // The drag plane gives world points, but TextureDrag expects the actor's coordinates.
    const sglVec3f start = GetWorldFrame().PointToLocal(selections->UnprojectOnDragPlane(from));
    if (m_pVornic->GetInteractionMode() == LIT_INTERACTION_MOVE_TEXTURE) {
        const sglVec3f end = GetWorldFrame().PointToLocal(selections->UnprojectOnDragPlane(to));
        frame.Translate(drag.GetMove(start, end));
    } else if (m_pVornic->GetInteractionMode() == LIT_INTERACTION_TURN_TEXTURE) {
        // Once round over the whole width of the view.
        const int width =
            m_pVornic->GetViewportManager() ? m_pVornic->GetViewportManager()->GetWidth() : 0;
        // A pointer 200 to the right in a view 800 wide turns the picture by PI / 2; without a
        // width there is no turn.
        const float angle = width > 0 ? float(to.x() - from.x()) * 2 * PI / float(width) : 0;
        frame.RotateAround(drag.GetPivot(start), {0, 0, 1}, angle);
    }
    return frame;
}

// Dragged instead of the actor.
CLitTexture* CLitActor::GetDraggedTexture() const {
    const LitInteractionMode mode =
        m_pVornic ? m_pVornic->GetInteractionMode() : LIT_INTERACTION_NONE;
    return mode == LIT_INTERACTION_MOVE_TEXTURE || mode == LIT_INTERACTION_TURN_TEXTURE
               ? GetTexture(0)
               : nullptr;
}

void CLitActor::OnMouseMove(CLitViewport* viewport, const QPoint& previous, const QPoint& current) {
    CLitTexture* const texture = GetDraggedTexture();
    if (!texture) return CLitKAssyGroup::OnMouseMove(viewport, previous, current);
    texture->SetFrame(ComputeDraggedTextureFrame(previous, current));
    ApplyTexture(texture);
}

void CLitActor::OnMouseUp(CLitViewport* viewport, const QPoint& previous, const QPoint& release,
                          CLitPropertyMap* changes) {
    if (!GetDraggedTexture())
        return CLitKAssyGroup::OnMouseUp(viewport, previous, release, changes);
    if (!changes) return;
    const auto property = LitMake<CLitPropFrame>(u"Texture.Frame.2D");
    property->SetValue(ComputeDraggedTextureFrame(previous, release));
    changes->SetProperty(this, property);
}

void CLitActor::AppendDragModifiers(CLitModifierList& list) {
    CLitKAssyGroup::AppendDragModifiers(list);
    // Without a picture there is nothing to drag, even though a texture with settings may exist.
    if (GetDraggedTexture() && GetShownTexture()) list.push_back(MakeTextureFrame2DModifier());
}

#pragma once

#include "engine/annotations/leaders/LitDrawModifierAttach.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitAnchor.h"

#include <QPoint>

#include <optional>
#include <span>

struct LitPick;

/// A point, plane, line or arc that the user has picked. It keeps its actor alive and moves with
/// it.
class LitReference {
public:
    enum Shape { POINT, PLANE, LINE, ARC };

    /// The frame is given in the world; the actor may be null.
    LitReference(Shape shape, const CLitFrame& frame, CLitActor* actor);
    static LitReference MakePoint(const sglVec3f& point, CLitActor* actor,
                                  LitAttachKind kind = LIT_ATTACH_MODEL);
    /// Its origin as the actor's own shape has it, when that is known: far from the world's origin,
    /// the world's coordinates are coarser than what is measured.
    void SetOwnPoint(const std::optional<sglVec3f>& point) {
        if (point && GetAnchorOwner()) m_frame.SetOrigin(*point);
    }

    /// What the pointer offers
    /// @{
    /// Where the pointer meets the actor, for what points at it without measuring.
    static LitReference AtPointer(const LitPick& pick);
    /// The same for what measures it, or the place in space that the pointer stands for.
    static LitReference AtSurface(const LitPick& pick);
    /// The nearest vertex of the triangle that was hit, or the point of the surface when
    /// no vertex is seen.
    static LitReference AtVertex(const LitPick& pick);
    /// That vertex when it is seen within "MouseSensitivity", else the point of the surface.
    static LitReference AtSnappedPoint(const LitPick& pick);
    /// These are empty when the pointer offers no such thing.
    static std::optional<LitReference> FindPlane(const LitPick& pick);
    static std::optional<LitReference> FindLine(const LitPick& pick);
    static std::optional<LitReference> FindArc(const LitPick& pick);
    static std::optional<LitReference> FindArcCenter(const LitPick& pick);
    /// With Alt held over a curve of a part, the centre of an arc and nothing for a line; else
    /// `point`.
    static std::optional<LitReference> FindArcCenterOr(const LitPick& pick, LitReference point);
    /// @}

    Shape GetShape() const { return m_nShape; }
    /// In the world. A plane has its normal as z axis, an arc its axis; a line runs along x.
    CLitFrame GetFrame() const;
    sglVec3f GetPoint() const { return GetFrame().GetOrigin(); }
    /// In the coordinates of the anchor owner, if there is one.
    const CLitFrame& GetOwnFrame() const { return m_frame; }
    /// The way in the world from another point; if both are of one actor, as exact as its own
    /// coordinates.
    sglVec3f GetWayFrom(const LitReference& other) const;
    /// May be null.
    CLitActor* GetActor() const { return m_actor.get(); }
    /// The actor, if annotations can be anchored to it.
    CLitActor* GetAnchorOwner() const;
    /// The actor has been taken out of the document.
    bool IsLost() const;

    /// LIT_ATTACH_VERTEX for a vertex or the centre of an arc.
    LitAttachKind m_nKind = LIT_ATTACH_MODEL;
    /// A corner, centre or edge of the actor's own shape, which can change.
    bool m_bOfShape = false;
    /// The length of a line or the radius of an arc, in the world.
    float m_fSize = 0;
    /// Of an arc, in radians.
    float m_fSweep = 0;

    /// Where a picked widget was clicked, as the sheet lies in the window now. Only of widgets
    /// @{
    void SetPixel(const QPoint& pixel, const CLitViewport& viewport);
    QPoint GetPixel(const CLitViewport& viewport) const;
    /// @}

private:
    Shape m_nShape;
    LitRef<CLitActor> m_actor;
    LitRef<CLitAnchor> m_onWidget;
    CLitFrame m_frame;
};

using LitReferences = std::span<const LitReference>;

/// Halfway between the first two.
sglVec3f GetMiddle(LitReferences references);
bool IsAltHeld(const LitPick& pick);

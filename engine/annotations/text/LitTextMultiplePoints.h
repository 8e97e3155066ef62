#pragma once

#include "engine/annotations/text/LitAddMultipleAttach.h"
#include "engine/annotations/text/LitText.h"

class CLitDrawTextToCofG;

/// A label that points at all of its anchors. The user pulls a new leader out of the icon beside
/// it, and removes one by dropping its end there. Its drawable is a CLitDrawTextToCofG.
///
/// The text is a virtual base, so that callouts and measurements can have several points too.
class CLitTextMultiplePoints : public virtual CLitText {
public:
    explicit CLitTextMultiplePoints(CLitVornic* core);

    std::size_t GetObjectSize() const override { return sizeof(CLitTextMultiplePoints); }
    CLitTextMultiplePoints* Clone() const override;

    /// A free label with the crosshair icon that is seen at that pixel, on the plane through the
    /// world's origin. It has no place in the document yet. Null without a viewport that has one.
    static LitRef<CLitTextMultiplePoints> CreatePastedLabel(const CLitViewport* viewport,
                                                            const QPoint& point,
                                                            const QString& text,
                                                            const QString& name);
    /// Gives the label the icon that leaders are pulled out of.
    void ShowCrosshair();

    /// Null when the drawable is of another class.
    CLitDrawTextToCofG* GetPointsDrawable() const;
    /// Null when there is none.
    CLitAnchor* FindFirstAnchor2D() const;
    /// Also hands the points to the drawable.
    void UpdateFromAnchors() override;
    void UpdateForView(const LitViewProjection& projection) override;
    /// 2D anchors that belong to no panel are given in fractions of the viewport.
    bool PlaceAnchor2D(sglVec3f& origin, int width, int height) const override;
    void MoveAnchor(CLitPropAnchor* property) override;

    bool OnMouseDown(CLitViewport* viewport, const QPoint& point) override;
    void OnAnchorDragEnd(CLitAnchor* anchor) override;
    void AbortAnchorDrag() override;

    void GetModifiers(CLitModifierList& list, bool all) override;
    LitRef<CLitIModifier> FindModifier(std::int32_t id, bool all) override;

protected:
    /// The handle of the target anchor has a ring when there are other anchors.
    virtual bool MarksMainPoint() const { return true; }
    /// Marks the main point, and puts 2D anchors without an owner on the panel of the first one.
    /// Anchors on panels are 2D ones, and those on parts aren't.
    void UpdateAnchorRoles();

private:
    void ShowLeaders();
    /// Makes it a CLitAnchor2D, or a CLitAnchor3D.
    void PutOnScreen(CLitAnchor& anchor, bool on);
    void MatchAnchorsToOwners();
    void UpdatePoints(const std::optional<LitViewProjection>& projection);

    CLitAddMultipleAttach m_points{*this};
};

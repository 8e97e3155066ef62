#pragma once

#include "engine/annotations/redlines/LitRedline.h"
#include "engine/viewport/LitISizedInPixels.h"

class CLitDrawRLArrow;
struct LitArrowData;
struct LitDraggedHandle;
template <class Owner>
class LitPropertyTable;

/// Base of the redline arrows. All of their shape and look is in the drawable. Beside the anchors
/// that documents keep, an arrow has handles for its sizes: it places them after every change, and
/// reads them only while they are dragged.
class CLitRLArrow : public CLitRedline, public CLitISizedInPixels {
public:
    /// Handles that all kinds have; they show while the arrow is sized in world units. "Second" is
    /// the head of LIT_HEAD_END, "first" that of LIT_HEAD_START.
    enum Handle : std::int32_t {
        HANDLE_SECOND_BARB = 5,
        HANDLE_FIRST_BARB = 6,
        /// Where head and band meet; for circular arrows the tip.
        HANDLE_SECOND_HEAD = 7,
        HANDLE_FIRST_HEAD = 8,
        HANDLE_SIZE = 9
    };

    CLitRLArrow* Clone() const override = 0;
    void CopyFrom(const CLitModifiable& source) override;
    std::uint32_t GetKinds() const override {
        return CLitRedline::GetKinds() | LIT_KIND_REDLINE_ARROW;
    }

    /// May be null.
    CLitDrawRLArrow* GetArrowDrawable() const;
    /// The arrow is of the old style, whose head follows its thickness.
    bool IsArrowMarked() const override;
    bool IsWorldSized() const override;
    bool IsDepthTested() const override { return !IsStayOnTop(); }
    CLitBBox GetSeenBound(const CLitViewport& viewport) override;
    /// Of a straight arrow; 0 for the others.
    virtual float GetLength() const { return 0; }

    void UpdateFromAnchors() override;
    void DrawAnchors(CLitDC* dc) override;
    bool OnAnchorDragStart(CLitAnchor* anchor) override;

    CLitColor GetMarkColor() const override;
    void SetMarkColor(const CLitColor& color) override;
    void GetFramedComponents(std::vector<FramedComponent>& list) override;

    /// Setters depend on each other, so properties are applied in the order of the list.
    void GetModifiers(CLitModifierList& list, bool all) override;
    LitRef<CLitIModifier> FindModifier(std::int32_t id, bool all) override;

protected:
    using Table = LitPropertyTable<CLitRLArrow>;

    /// Group of the property grid for sizes.
    static constexpr std::int32_t SIZE_GROUP = 96;

    /// With handles of these ids beside the common ones.
    CLitRLArrow(CLitVornic* core, std::initializer_list<std::int32_t> handles);

    /// The properties that the kind adds.
    virtual const Table& GetKindProperties() const = 0;
    /// "Length" and the like: a length of the drawable, in the size group.
    static void AddLengthRow(Table& table, QStringView key, float LitArrowData::*field);

    /// Handles
    /// @{
    /// Takes location and size from the anchors; by default the frame of anchor 0.
    virtual void PlaceFromAnchors() { CLitRedline::UpdateFromAnchors(); }
    virtual void PlaceHandles(const CLitDrawRLArrow& arrow) = 0;
    /// At a point of a frame of the world, with its X axis turned by an angle in radians.
    void PlaceHandle(std::int32_t id, const CLitFrame& frame, const sglVec3f& point,
                     float turn = 0);
    /// Shows the common handles and that of the thickness as far as they apply.
    void ShowSizeHandles(const CLitDrawRLArrow& arrow, std::int32_t thicknessHandle);
    void OnShapeChanged() override;
    /// @}

    /// Drags
    /// @{
    void BeginDrag() override;
    void DragHandle(const CLitAnchor& handle, bool dropped) final;
    /// An anchor that documents keep has moved to where `anchor` says.
    virtual void DragPlacement(CLitAnchor& anchor, const LitDraggedHandle& pointer,
                               bool dropped) = 0;
    /// Changes the drawable's values; `ray` is the pointer's in the arrow's coordinates.
    virtual void DragSize(CLitDrawRLArrow& arrow, std::int32_t id, const CLitAxis& ray) = 0;
    /// Where that ray points in the arrow's XY plane. Seen edge on, the handle keeps its depth.
    sglVec3f FindPointInPlane(std::int32_t handle, const CLitAxis& ray) const;
    /// While a barb is dragged, the thickness keeps its proportion to the head unless Shift is
    /// held.
    void FollowBarb(CLitDrawRLArrow& arrow, float halfWidth) const;
    /// Attaches the anchor to the mesh, panel or point under the pixel, or frees it where there is
    /// nothing. With `snap` it takes the axis of a circle or a straight edge there as its Z axis.
    void PickAnchorTarget(CLitAnchor& anchor, const QPoint& pixel, bool snap);
    /// @}

private:
    /// A frame on the axis of the actor's edge near the pixel, in the world. Edges that the actor
    /// itself hides don't count.
    std::optional<CLitFrame> SnapAnchorToEdge(CLitActor& actor, const QPoint& pixel) const;
    static Table MakeProperties();
    static const Table& GetProperties();

    // Thickness by half width of the head when a barb was grabbed.
    float m_fBarbRatio = 1;
};

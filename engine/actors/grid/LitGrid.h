#pragma once

#include "engine/actors/axes/LitCS.h"
#include "engine/document/core/LitISnapGrid.h"

#include <optional>

class CLitDrawGrid;

/// A coordinate system with a reference grid in its XY plane, which points snap to. An aid for
/// authors: a player keeps and saves it, but doesn't show it.
class CLitGrid : public CLitCS, public CLitISnapGrid {
public:
    /// The id of the handle at the least corner; the other three follow counter-clockwise.
    static constexpr std::int32_t FIRST_CORNER_ANCHOR = 2000;

    using CLitCS::CLitCS;

    std::size_t GetObjectSize() const override { return sizeof(CLitGrid); }
    CLitGrid* Clone() const override;
    std::uint32_t GetKinds() const override { return CLitCS::GetKinds() | LIT_KIND_GRID; }
    bool IsInSceneBound() const override { return false; }

    /// Null without a geode, or when that holds something else.
    CLitDrawGrid* GetDrawGrid() const;
    bool IsStayOnTop() const;
    void ApplyPendingChanges() override;
    /// Behind everything, unless it stays on top.
    /// @{
    float GetPickBias() const override { return 11000; }
    float GetCurrentPickBias() const override { return IsStayOnTop() ? -GetPickBias() : 0; }
    /// @}
    void GetRecognizedFeatures(std::vector<LitRef<CLitObject>>&) override {}
    using CLitCS::GetMaterial;
    CLitMaterial& GetMaterial(CLitMaterial& material, bool force = false) const override;
    void UpdateRenderStates(const CLitMaterial& material, unsigned frontFace = 0) override;

    /// Snapping, to the lines that the last frame showed
    /// @{
    bool SnapCursorToNode(const QPoint& position, CLitIntersectResult& result,
                          CLitViewport* viewport) override;
    bool SnapPointToNode(const sglVec3f& point, CLitIntersectResult& result) override;
    void SetSnapReticule(bool on) override;
    void SetSnappedPoint(const sglVec3f& point) override;
    /// @}

    void GetModifiers(CLitModifierList& list, bool all) override;
    LitRef<CLitIModifier> FindModifier(std::int32_t id, bool all) override;

    /// Dragging a corner. Shift keeps the rectangle square, Ctrl keeps it around the origin.
    /// @{
    bool OnAnchorDragStart(CLitAnchor* anchor) override;
    void OnAnchorDrag(CLitAnchor* anchor) override;
    void OnAnchorDragEnd(CLitAnchor* anchor) override;
    void AbortAnchorDrag() override;
    /// @}

protected:
    void CreateOriginAnchor() override {}

private:
    static const LitPropertyTable<CLitGrid>& GetGridProperties();
    static void AddRectangleRows(LitPropertyTable<CLitGrid>& table);
    /// "CuttingPlane.Axis": 0 for any normal, 1 to 3 for X, Y, Z and 4 to 6 for their opposites.
    /// @{
    std::uint32_t GetAxis() const;
    void SetAxis(std::uint32_t axis);
    sglVec3f GetReferenceAxis(std::uint32_t axis) const;
    /// @}
    /// Where a ray of the world meets the plane, in the grid's coordinates. Seen edge on, beside
    /// that other point of the grid.
    sglVec3f ProjectOnPlane(const CLitViewport& viewport, const CLitAxis& ray,
                            const sglVec3f& beside) const;
    /// In the grid's coordinates.
    sglVec3f FindPointedPlace(const CLitViewport& viewport, const QPoint& pixel) const;
    void FitToPartUnder(const CLitAnchor& handle);
    void OnRectangleChanged();

    /// The normal before it was first turned onto an axis.
    std::optional<sglVec3f> m_savedNormal;
    /// "Grid.Custom", which only documents care about.
    bool m_bCustom = false;
};

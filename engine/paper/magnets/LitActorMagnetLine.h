#pragma once

#include "engine/paper/magnets/LitDrawMagnetLine.h"
#include "engine/paper/widgets/Lit2dWidget.h"
#include "engine/scene/drawn/LitDragTransaction.h"

class CLitMagnetAligner;

/// "ActorMagnetLine.AlignmentMode"
enum LitMagnetSpacing : std::int32_t {
    /// Each magnet goes to the nearest point of the line.
    LIT_SPACING_CUSTOM = 0,
    LIT_SPACING_UNIFORM = 1
};

/// The 2D anchors of a magnetic line, in device pixels of the current viewport.
enum LitMagnetLineHandle : std::int32_t {
    LIT_HANDLE_END_A = 1000,
    LIT_HANDLE_END_B = 1001,
    /// These move an end along the line.
    LIT_HANDLE_SLIDE_A = 1002,
    LIT_HANDLE_SLIDE_B = 1003
};

/// A guide on the sheet that CLitMagnetAligner keeps panels and texts on. It is an aid for authors:
/// the player loads, keeps and saves it, but doesn't draw it. Its drawable is a CLitDrawMagnetLine.
/// Each drag is one step to undo, together with the moves of its magnets.
class CLitActorMagnetLine : public CLit2dWidget, public CLitIAssistantTools {
public:
    explicit CLitActorMagnetLine(CLitVornic* core);
    ~CLitActorMagnetLine() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitActorMagnetLine); }
    CLitActorMagnetLine* Clone() const override;
    std::uint32_t GetKinds() const override {
        return CLit2dWidget::GetKinds() | LIT_KIND_MAGNET_LINE | LIT_KIND_ANNOTATION;
    }
    /// May be null.
    CLitDrawMagnetLine* GetDrawMagnetLine() const;
    /// Makes the handles.
    void SetGeode(sglNode* node) override;

    /// The ends
    /// @{
    /// In millimetres of the sheet
    /// @{
    sglVec3f GetPointA() const;
    sglVec3f GetPointB() const;
    void SetPointA(const sglVec3f& point);
    void SetPointB(const sglVec3f& point);
    float GetLineLength() const { return GetPointA().distance(GetPointB()); }
    /// Moves end B.
    void SetLineLength(float length);
    /// @}
    /// From A to B, in device pixels of the current viewport.
    QLineF GetScreenLine() const;
    /// Makes the line through a fixed end horizontal, vertical or diagonal when the moved end is
    /// within 5 mm of that.
    static QPointF SnapEnd(const QPointF& moved, const QPointF& fixed);
    /// @}

    /// Magnets
    /// @{
    bool HasMagnetism() const;
    void SetMagnetism(bool on);
    std::int32_t GetAlignmentMode() const { return m_nAlignmentMode; }
    void SetAlignmentMode(std::int32_t mode);
    /// While it is dragged in a document that has an aligner.
    bool IsActive() const;
    /// Magnets that the current drag has moved.
    const std::vector<CLitIMagnet*>& GetAttachedMagnets() const { return m_attached; }
    /// Before the drag moves it: the magnet saves where it is.
    void AttachMagnet(CLitIMagnet& magnet);
    /// @}

    void DrawContent(CLitDC* dc) override;
    void DrawAnchors(CLitDC* dc) override;
    void UpdateHandles() override;

    /// Mouse
    /// @{
    bool IntersectsScreenBox(const QRectF& box) const override;
    void AppendDragModifiers(CLitModifierList& list) override;
    bool OnMouseDown(CLitViewport* viewport, const QPoint& point) override;
    void OnMouseMove(CLitViewport* viewport, const QPoint& press, const QPoint& current) override;
    void OnMouseUp(CLitViewport* viewport, const QPoint& press, const QPoint& release,
                   CLitPropertyMap* changes) override;
    using CLit2dWidget::OnClick;
    void OnClick(CLitViewport*, const QPoint&) override { EndDrag(nullptr); }
    bool OnAnchorDragStart(CLitAnchor* anchor) override;
    void OnAnchorDrag(CLitAnchor* anchor) override;
    void OnAnchorDragEnd(CLitAnchor* anchor) override;
    void AbortAnchorDrag() override { EndDrag(nullptr); }
    /// @}

    bool HitTestTool(const QPoint& cursor, std::int32_t tool) override;
    bool OnToolClick(std::int32_t tool, CLitObject* target) override;
    CLitIDrawAssistantTools* GetDrawAssistantTools() override { return GetDrawMagnetLine(); }

    void GetModifiers(CLitModifierList& list, bool all) override;
    void AppendAnchorModifiers(CLitModifierList& list) override;
    /// The handles follow from the ends, whatever a document or an undo says of them.
    void MoveAnchor(CLitPropAnchor*) override {}

private:
    CLitMagnetAligner* GetAligner() const;
    void InvalidateAlignment() const;
    void BeginDrag();
    /// Puts the line and its magnets back, after adding where they are to the map, if there is one.
    void EndDrag(CLitPropertyMap* changes);
    /// What can't be aligned fades while the line is dragged.
    /// @{
    void DimActors();
    void RestoreDimmedActors();
    /// @}

    std::int32_t m_nAlignmentMode = LIT_SPACING_UNIFORM;
    LitDragTransaction m_drag{*this};
    std::vector<CLitIMagnet*> m_attached;
    /// With their own opacities.
    std::vector<std::pair<LitRef<CLitActor>, std::uint8_t>> m_dimmed;
};

#pragma once

#include "engine/annotations/labels/LitDrawTextToCofG.h"
#include "engine/annotations/text/LitTextMultiplePoints.h"
#include "engine/paper/widgets/LitDraw2dWidget.h"

/// The label of a 2D text. The widget layers draw it, in the order of the widgets; the scene graph
/// leaves it out.
class CLitDrawText2d : public CLitDrawTextToCofG {
public:
    CLitDrawText2d* Clone() const override;
    void computeBound() override;
    void drawImpl(const sglTexCoordList& texCoords) override;

    /// Its actor is drawing it.
    bool m_bDirectDraw = false;
};

/// A label that lives in the plane of the screen. Its first anchor is a 2D one, in fractions of the
/// panel that owns it or else of the viewport, and the label stands at an offset from there, in
/// pixels of an ordinary screen. Further anchors may lie on panels and on parts.
///
/// To be drawn like every other label, it places itself in the scene before each frame, halfway
/// between the camera's near and far planes. Its drawable is a CLitDrawText2d.
class CLitText2d : public CLitTextMultiplePoints {
public:
    explicit CLitText2d(CLitVornic* core);

    /// A label of the panel's kind that points at a pixel of it. It has no place in the document
    /// yet.
    static LitRef<CLitText2d> Create(CLit2dWidgetPanel& panel, const QPoint& pixel);

    std::size_t GetObjectSize() const override { return sizeof(CLitText2d); }
    CLitText2d* Clone() const override;
    void CopyFrom(const CLitModifiable& source) override;
    std::uint32_t GetKinds() const override { return CLitText::GetKinds() | LIT_KIND_2D_OVERLAY; }
    /// Also shows the icon that leaders are pulled out of.
    void SetGeode(sglNode* node) override;
    CLitIMagnet* AsMagnet() override { return nullptr; }

    /// Where it stands
    /// @{
    /// "Text.Position": from the first anchor to the start of the text's last base line.
    const sglVec3f& GetOffset() const { return m_offset; }
    void SetTextPosition(const sglVec3f& offset);
    /// Puts that start on a pixel of the current viewport.
    void MoveTextTo(const QPointF& pixel);
    /// That start in device pixels; empty without the first anchor.
    std::optional<QPointF> GetTextPixel(const CLitViewport& viewport) const;
    void UpdateFromAnchors() override;
    void UpdateForView(const LitViewProjection& projection) override;
    void SetLocation(CLitPropLocation*) override {}
    bool IsInSceneBound() const override { return false; }
    CLitBBox GetDrawablesBound() const override { return CLitBBox(); }
    /// @}

    /// Just above the panels that its anchors lie on, and in the background when they all are
    /// @{
    std::int32_t GetOverlayOrder() const override;
    bool IsBackground() const override;
    /// @}
    void Draw(CLitDC* dc) override;
    void DrawContent(CLitDC* dc) override;

    /// Mouse
    /// @{
    double GetScreenPickDepth(int x, int y) override;
    void AppendDragModifiers(CLitModifierList& list) override;
    void OnMouseMove(CLitViewport* viewport, const QPoint& press, const QPoint& current) override;
    void OnMouseUp(CLitViewport* viewport, const QPoint& press, const QPoint& release,
                   CLitPropertyMap* changes) override;
    /// @}

    /// Properties: those of a text in space, without the ones that place it there or link it to a
    /// part. The points of a user-shaped leader are offsets from the text: see GetLeaderMapping
    /// @{
    void GetModifiers(CLitModifierList& list, bool all) override;
    LitRef<CLitIModifier> FindModifier(std::int32_t id, bool all) override;
    LitRef<CLitIModifier> MakePositionMiddleModifier() override;
    LitRef<CLitIModifier> MakePositionCenterModifier() override;
    void SetPositionMiddle(CLitPropVect* property) override;
    void SetPositionCenter(CLitPropVect* property) override;
    /// @}

protected:
    virtual LitWidgetUnits GetOffsetUnits() const { return LitWidgetUnits::LIT_PIXELS; }
    void AttachDroppedAnchor(CLitAnchor& anchor) override;
    void MoveDraggedAnchor(const CLitAnchor& dragged) override;

private:
    std::optional<QPointF> GetTargetPixel(const CLitViewport& viewport) const;
    /// Device pixels in one unit of the offset.
    double GetOffsetScale(const CLitViewport& viewport) const;
    /// The same for the points of the leader.
    double GetLeaderScale(const CLitViewport& viewport) const;
    std::vector<const CLit2dWidgetPanel*> GetPanels() const;
    LitRef<CLitIModifier> MakeOffsetModifier();

    sglVec3f m_offset{0, 0, 0};
    sglVec3f m_leaderMiddle{0, 0, 0}, m_leaderCenter{-10, 0, 0};
    /// Counts while no anchor lies on a panel.
    std::int32_t m_nDepth = 0;
};

/// The same with its offset, and at first its font, in millimetres of the sheet.
class CLitText2dPaperSpace : public CLitText2d {
public:
    explicit CLitText2dPaperSpace(CLitVornic* core);
    CLitText2dPaperSpace* Clone() const override;

protected:
    LitWidgetUnits GetOffsetUnits() const override { return LitWidgetUnits::LIT_MILLIMETRES; }
};

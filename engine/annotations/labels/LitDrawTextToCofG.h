#pragma once

#include "engine/annotations/labels/LitDrawText.h"

/// "Text.DrawMPStyle"
enum LitMultiplePointStyle : std::int32_t {
    LIT_POINTS_ATTACH_LINES = 0,
    /// The box around the parts, and one leader to its middle.
    LIT_POINTS_BOUNDING_BOX = 1
};

/// A label that points at several places. Its second icon, shown while the label is selected or
/// under the mouse, is where the user pulls new leaders out and drops those that are to go.
class CLitDrawTextToCofG : public CLitDrawText {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitDrawTextToCofG); }
    CLitDrawTextToCofG* Clone() const override;
    void CopyFrom(const CLitModifiable& source) override;

    /// The places, and the box of the parts that they lie on, in the drawable's coordinates
    /// @{
    void SetAnchorFrames(std::vector<CLitFrame> frames, const CLitBBox& box = CLitBBox());
    const CLitBBox& GetBox() const { return m_box; }
    /// @}
    std::vector<sglVec3f> GetLeaderEnds() const override;

    /// Null for none.
    void SetSecondIcon(const LitRef<CLitTexture>& texture) { m_secondIcon.SetTexture(texture); }
    CLitTexture* GetSecondIcon() const { return m_secondIcon.GetTexture(); }
    /// The point is a pixel of the viewport. False without the icon.
    bool IsOverSecondIcon(const CLitViewport* viewport, const QPoint& point);

    /// LitMultiplePointStyle.
    std::int32_t m_nDrawStyle = LIT_POINTS_ATTACH_LINES;
    /// Each place shows the X axis of its frame.
    bool m_bShowAxes = false;
    /// Totals of a measurement of all parts; -1 until they are known.
    float m_fValue = -1;

protected:
    void DrawLeaders(const LitLabelView& view, const LitLabelLayout& layout) override;
    void DrawIcons(const LitLabelLayout& layout) override;
    float GetIconSize(const LitLabelLayout& layout, const CLitViewport* viewport) const override;
    QRectF GetBoxWithIcons(const LitLabelLayout& layout,
                           const CLitViewport* viewport) const override;

private:
    bool ShowsBox() const { return m_nDrawStyle != LIT_POINTS_ATTACH_LINES && !m_box.isEmpty(); }
    QRectF GetSecondIconArea(const LitLabelLayout& layout, const CLitViewport* viewport) const;
    void DrawBoxLeader(const LitLabelView& view, const LitLabelLayout& layout) const;
    void DrawAnchorMarks(const LitLabelLayout& layout) const;

    std::vector<CLitFrame> m_anchorFrames;
    CLitBBox m_box;
    LitLabelIcon m_secondIcon;
};

#pragma once

#include "engine/annotations/labels/LitDrawTextBase.h"
#include "engine/annotations/labels/LitTabStops.h"
#include "engine/paper/widgets/LitDraw2dWidgetPaperSpace.h"

class CLitVectorText;

/// "Text.Alignment"
enum LitLineAlignment : std::int32_t {
    LIT_LINES_LEFT = 0,
    LIT_LINES_CENTER = 1,
    LIT_LINES_RIGHT = 2
};

/// How a text widget shows its text.
struct LitTextPanelData {
    /// The panel is as large as the text.
    bool m_bAutofit = true;
    /// LitLineAlignment.
    std::int32_t m_nAlignment = LIT_LINES_LEFT;
    std::uint8_t m_nBackgroundOpacity = 255;
    /// The background fades from white at the top to the widget's colour.
    bool m_bGradient = false;
};

/// The drawable of a text panel on the sheet: lines of text over a background, clipped to it.
class CLitDraw2dWidgetTextPaperSpace : public CLitDraw2dWidgetPaperSpace,
                                       public CLitDrawTextBase,
                                       public LitTextPanelData {
public:
    /// The margin around the text, in lines.
    static constexpr float MARGIN = 0.2f;

    CLitDraw2dWidgetTextPaperSpace();
    ~CLitDraw2dWidgetTextPaperSpace() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitDraw2dWidgetTextPaperSpace); }
    CLitDraw2dWidgetTextPaperSpace* Clone() const override {
        return CloneAs<CLitDraw2dWidgetTextPaperSpace>();
    }
    void CopyFrom(const CLitModifiable& source) override;

    /// With autofit, those of the text in millimetres.
    /// @{
    float GetWidth() const override;
    float GetHeight() const override;
    /// @}
    QRectF GetPixelRect(const CLitViewport* viewport) const override;
    /// The start of a line's base line, in device pixels.
    QPointF GetLineStart(const CLitViewport& viewport, std::size_t line) const;
    /// A line of the text, or the beginning of one, as it is drawn.
    QString ExpandTabs(const QString& line) const { return GetLayout().m_tabs.Expand(line); }
    /// Without background and border, only the lines of the text are there.
    bool IsOpaqueAt(const QPointF& point) const override;

    /// The text is being edited in place: the panel has a blue frame and no highlight.
    bool m_bEditing = false;

protected:
    void DrawBody(const CLitViewport& viewport, const QRectF& rect,
                  const CLitColor& color) override;
    void DrawRect(const QRectF& rect) override;
    void DrawHighlight(const CLitDC& dc, const QRectF& rect, const CLitColor& color) override;

private:
    /// Lengths are in lines.
    struct Layout {
        struct Line {
            LitRef<CLitVectorText> m_glyphs;
            float m_fWidth;
        };

        QString m_text;
        LitLogFont m_font;
        LitTabStops m_tabs;
        std::vector<Line> m_lines;
        float m_fWidth = 0;
    };

    /// Kept until text or font change.
    const Layout& GetLayout() const;
    /// Of the text with its margins, in lines.
    QSizeF GetTextSize() const;
    /// Of a line, in millimetres.
    float GetFontHeight() const;
    void DrawBackground(const QRectF& rect, const CLitColor& color) const;
    void DrawLines(const CLitViewport& viewport, const QRectF& rect, float opacity) const;

    mutable Layout m_layout;
};

/// The same on the screen, where the panel has a size of its own at first.
class CLitDraw2dWidgetText : public CLitDraw2dWidgetTextPaperSpace {
public:
    CLitDraw2dWidgetText();
    CLitDraw2dWidgetText* Clone() const override { return CloneAs<CLitDraw2dWidgetText>(); }
    float GetFontScale(const CLitViewport* viewport) const override;
};

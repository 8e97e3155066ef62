#pragma once

#include "engine/annotations/labels/LitDrawTextBase.h"
#include "engine/annotations/labels/LitLabelIcon.h"
#include "engine/annotations/labels/LitLabelLayout.h"
#include "engine/annotations/labels/LitTextAlignment.h"
#include "engine/annotations/labels/LitTextBlock.h"
#include "engine/annotations/leaders/LitLeader.h"
#include "engine/scene/group/LitHandleT.h"

#include <array>
#include <optional>

class CLitAnchor;
class CLitDrawPolyline;
class CLitPaperProperties;
class LitViewProjection;
struct CLitTextBackgroundStyle;
struct LitTextStretch;

/// The linked property of a label that shows its own string. Documents hold the word.
inline constexpr QStringView LIT_OWN_TEXT = u"Text String";

/// "Text.Callout.ExponentQuantity": where a callout shows how often its part occurs.
enum LitQuantityCorner : std::int32_t {
    LIT_QUANTITY_NONE = 0,
    LIT_QUANTITY_TOP_RIGHT = 1,
    LIT_QUANTITY_BOTTOM_RIGHT = 2,
    LIT_QUANTITY_TOP_LEFT = 3,
    LIT_QUANTITY_BOTTOM_LEFT = 4
};

/// The places of the tolerance symbols in a measurement's label. Each is followed by a string; the
/// value stands behind the first string.
enum LitSymbolPlace : std::uint8_t { LIT_SYMBOL_PRE, LIT_SYMBOL_MIDDLE, LIT_SYMBOL_POST };

/// Labels that stand close together are drawn in two rounds, so that no line strikes through the
/// text of another label.
enum class LitLabelRound { LIT_ALL, LIT_LINES, LIT_TEXTS };

/// The plain settings of a label, which copies take over as they are.
struct LitLabelSettings {
    /// LitBackgroundShape.
    std::int32_t m_nBackground = LIT_BACKGROUND_RECTANGLE;
    /// Of the background: the line stroke is its outline, the border stroke its halo.
    LitValue<CLitDrawLineStyle> m_BorderStyle;
    /// LitTextAlignment. The text actor sets it.
    std::int32_t m_nAlignment = LIT_ALIGN_FREE_3D;
    /// An orange bar underlines the label in the selection and highlight passes.
    bool m_bSelectionBar = true;
    /// The automatic placement has found the anchor out of sight.
    bool m_bPlacementHidden = false;
    /// Lies on panels of the sheet that don't cover what it is about: it is drawn over them. Told
    /// before each frame.
    bool m_bOnPanels = false;
    /// Drawing leaves the handles of a user-shaped leader where they are.
    bool m_bKeepAttachFrames = false;
    /// Font and leader have been given the document's sizes.
    bool m_bPaperSized = false;

    /// A numbered callout: at least as wide as the document's settings say.
    bool m_bCallout = false;
    /// LitQuantityCorner.
    std::int32_t m_nQuantityCorner = LIT_QUANTITY_NONE;
    /// The quantity's font, in percent of the label's.
    float m_fQuantityScale = 100;

    /// Kept for measurements; the label itself doesn't read them.
    /// @{
    bool m_bShowAttachLine = false;
    bool m_bShowConstruction = true;
    bool m_bShowRedline = true;
    bool m_bShowText = true;
    bool m_bDisplayValue = true;
    /// @}
};

/// A label in the 3D view: lines of text on a background shape that face the viewer and keep their
/// size on the screen, with a leader to the origin of the drawable's coordinates, a link icon, a
/// callout's quantity and a measurement's symbols.
///
/// Measurements override DrawLeaders for their lines, and ComputeLayout when they centre the label
/// on its position. Picking, magnets and vector output follow that layout.
class CLitDrawText : public CLitDrawModifierAttach,
                     public CLitDrawTextBase,
                     public LitLabelSettings {
public:
    CLitDrawText();
    ~CLitDrawText() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitDrawText); }
    CLitDrawText* Clone() const override;
    /// Every setting, and the owner.
    void CopyFrom(const CLitModifiable& source) override;
    void GetModifiers(CLitModifierList& list, bool all) override;
    void SetStayOnTop(bool on) override;
    void SetFont(const CLitLogFont& font) override;
    /// The document's font size, line width and arrow size.
    void TakePaperSizes(const CLitPaperProperties& paper);

    /// What is shown
    /// @{
    /// The linked property's value, else the string of the owning CLitText or the drawable's own
    /// text with its placeholders expanded; a blank for nothing.
    virtual QString GetDisplayedText() const;
    /// Neither object is kept alive; both may be null.
    virtual void SetLinkedObject(CLitModifiable* object);
    CLitModifiable* GetLinkedObject() const;
    /// Object that placeholders refer to; the owner if null.
    void SetTextContext(CLitModifiable* object);
    CLitModifiable* GetTextContext() const;
    /// The label shows a property of the linked object, not a string.
    bool IsLinked() const { return GetLinkedObject() && m_strLinkedProperty != LIT_OWN_TEXT; }
    /// The text actor keeps it equal to its own.
    QString m_strLinkedProperty = LIT_OWN_TEXT.toString();
    /// Edited in place: black on white with a blue outline, and placeholders as they are typed.
    bool m_bEditing = false;

    /// Null for none.
    void SetLinkIcon(const LitRef<CLitTexture>& texture) { m_linkIcon.SetTexture(texture); }
    CLitTexture* GetLinkIcon() const { return m_linkIcon.GetTexture(); }
    /// "x3" for a linked part that occurs three times; empty when there is nothing to say.
    QString GetQuantityText() const;
    CLitLogFont MakeQuantityFont() const;
    /// @}

    /// Symbols and strings of measurements. The actor composes the text from them, with the column
    /// spacer where a symbol goes; the label draws each symbol there.
    /// @{
    std::int32_t GetSymbol(LitSymbolPlace place) const { return m_symbols[place].m_nCode; }
    /// A code of CreateSymbolDrawable; 0 for none.
    void SetSymbol(LitSymbolPlace place, std::int32_t code);
    const QString& GetSymbolString(LitSymbolPlace place) const { return m_symbols[place].m_string; }
    void SetSymbolString(LitSymbolPlace place, const QString& string);
    /// How the string stands in the text, where it is shortened there.
    void SetShownString(LitSymbolPlace place, const QString& string);
    /// The value as it stands in the text.
    const QString& GetValueString() const { return m_strValue; }
    void SetValueString(const QString& value);
    const QString& GetColumnSpacer();
    /// @}

    /// Where it stands
    /// @{
    /// The start of the last line's base line, in the drawable's coordinates.
    const sglVec3f& GetTextPosition() const { return m_vTextPosition; }
    /// The middle of that line stands there instead.
    virtual bool IsCentered() const { return false; }
    void SetTextPosition(const sglVec3f& position);
    /// The same point in fractions of the sheet; empty until it has been set or seen.
    const std::optional<sglVec3f>& GetPaperPosition() const { return m_vPaperPosition; }
    void SetPaperPosition(const std::optional<sglVec3f>& position) { m_vPaperPosition = position; }
    /// Where the text position is seen on the sheet now.
    sglVec3f ProjectToPaper(const LitViewProjection& projection) const;
    /// Before each frame: with LIT_ALIGN_FREE_2D the text position follows the paper position, at
    /// the depth of the annotated point; otherwise the paper position follows the text position.
    void UpdatePaperPosition(const LitViewProjection& projection);
    /// The drawable's coordinates in the world.
    CLitFrame GetWorldFrame() const;
    /// The handles on the two points of a user-shaped leader, which drawing moves; may be null.
    std::array<LitRef<CLitAnchor>, 2> m_controlAnchors;
    /// @}

    /// Layout
    /// @{
    /// In device pixels.
    struct Extent {
        float m_fWidth, m_fHeight;
        /// Of one line, and from one to the next.
        float m_fLineHeight, m_fLinePitch;
    };
    /// Of the displayed text; a callout's with its least width.
    Extent GetTextExtent(const CLitViewport& viewport);
    /// Where the characters between two positions of a line stand in the label, in device pixels.
    std::vector<LitTextStretch> FindStretches(const QString& line, int from, int to,
                                              const CLitViewport& viewport);
    /// The viewer at a point of OpenGL's current coordinates; empty without a viewport.
    static std::optional<LitLabelView> GetScreenScale(const sglVec3f& point);
    /// The same without OpenGL, for a point of a frame in the world.
    static LitLabelView GetScreenScale(const LitViewProjection& projection, const CLitFrame& frame,
                                       const sglVec3f& point);
    /// With the text beginning at the text position. Empty for a label that can't be seen.
    virtual std::optional<LitLabelLayout> ComputeLayout(const LitLabelView& view);
    /// With the text centred over a point, as dimensions have it.
    std::optional<LitLabelLayout> ComputeCenteredLayout(const LitLabelView& view,
                                                        const sglVec3f& point);
    /// ComputeLayout for the viewport's camera as it stands now. Needs no OpenGL.
    std::optional<LitWindowLabel> LayOutInWindow(const CLitViewport* viewport);
    /// In pixels; zero for a label whose text is in the window. Otherwise its icons come into it,
    /// too. When there isn't room for all, its end does, where the caret stands at first.
    sglVec2f GetWayIntoWindow(const LitWindowLabel& label) const;
    /// The annotated point, and all points that leaders lead to, in the drawable's coordinates.
    virtual sglVec3f GetMainPoint() const { return {}; }
    virtual std::vector<sglVec3f> GetLeaderEnds() const { return {GetMainPoint()}; }
    /// The leader to such a point, in the label's coordinates.
    LitLeader MakeLeader(const LitLabelView& view, const LitLabelLayout& layout,
                         const sglVec3f& point) const;
    /// The leader's style, with the label's halo when that is on.
    LitValue<CLitDrawLineStyle> GetLeaderStyle() const;
    /// The same without the halo.
    virtual LitValue<CLitDrawLineStyle> GetLineStyle() const { return m_lineStyle; }
    /// Where the quantity's base line begins, in the label's coordinates.
    sglVec2f GetQuantityOffset(const LitLabelLayout& layout);
    /// The quantity in the label's coordinates; null while there is none to show.
    QRectF GetQuantityArea(const LitLabelLayout& layout);
    /// The point is a pixel of the viewport.
    bool IsOverLinkIcon(const CLitViewport* viewport, const QPoint& point);
    /// @}

    void computeBound() override;
    /// Sets OpenGL up for labels (unlit, blended, without depth writes, and without the depth test
    /// while it stays on top), calls DrawContent and restores the state.
    void drawImpl(const sglTexCoordList& texCoords) override;
    /// The box of the text and the lines of the symbols, in the camera's coordinates.
    void Vectorize(Segments& segments, const CLitFrame& frame, CLitDC* dc) override;

    /// What all labels draw at present.
    static inline LitLabelRound s_eRound = LitLabelRound::LIT_ALL;

protected:
    /// Leaders and label, in the drawable's coordinates. The view is that at the text position.
    virtual void DrawContent(const LitLabelView& view);
    virtual void DrawLeaders(const LitLabelView& view, const LitLabelLayout& layout);
    /// In the label's coordinates
    /// @{
    virtual void DrawIcons(const LitLabelLayout& layout);
    virtual float GetIconSize(const LitLabelLayout& layout, const CLitViewport* viewport) const;
    virtual QRectF GetBoxWithIcons(const LitLabelLayout& layout,
                                   const CLitViewport* viewport) const;
    /// @}
    /// OpenGL is in GL_SELECT mode.
    static bool IsPicking();

private:
    struct Symbol {
        std::int32_t m_nCode = 0;
        QString m_string, m_shown;
        /// Laid out with the text: null for no symbol; its middle in line heights from the text's
        /// origin.
        LitRef<CLitDrawPolyline> m_drawable;
        sglVec2f m_center;
    };
    /// Measures that depend only on the font.
    struct FontMeasures {
        QString m_columnSpacer;
        float m_fDigitWidth;
    };

    const FontMeasures& GetFontMeasures();
    void UpdateTextBlock(const CLitViewport& viewport);
    void LayOutSymbols();
    CLitFrame GetSymbolFrame(const Symbol& symbol, const LitLabelLayout& layout) const;
    /// Null while there is no quantity to show.
    const LitTextBlock* GetQuantityBlock();
    float GetQuantityLineHeight(const LitLabelLayout& layout) const;
    float GetLeastCalloutWidth();

    /// Background, selection bar, icons, text, symbols and quantity, in the drawable's coordinates.
    void DrawLabel(const LitLabelLayout& layout);
    void DrawBackground(const CLitTextBackgroundStyle& style) const;
    void DrawLines(const LitLabelLayout& layout);
    void DrawSymbols(const LitLabelLayout& layout) const;
    void DrawQuantity(const LitLabelLayout& layout);

    sglVec3f m_vTextPosition;
    std::optional<sglVec3f> m_vPaperPosition;
    LitRef<CLitHandle> m_pLinkedObject, m_pTextContext;
    LitLabelIcon m_linkIcon;
    std::array<Symbol, 3> m_symbols;
    QString m_strValue;

    // Laid out anew when the strings that they show, or the font, change.
    LitTextBlock m_block, m_quantityBlock;
    QString m_blockText, m_quantityText;
    std::optional<FontMeasures> m_fontMeasures;
};

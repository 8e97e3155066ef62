#pragma once

#include "Fennix/values/LitColor.h"
#include "Fennix/values/LitLogFont.h"

class CLitActor;
class CLitViewport;

/// What every drawable that shows a text has: the text, its font and colours, and the actor that it
/// belongs to.
class CLitDrawTextBase {
public:
    static constexpr float MILLIMETRES_PER_POINT = 0.3527f;

    const QString& GetText() const { return m_strText; }
    void SetText(const QString& text);
    const CLitLogFont& GetFont() const { return m_font; }
    virtual void SetFont(const CLitLogFont& font);

    /// Its alpha is the opacity of the whole label.
    const CLitColor& GetTextColor() const { return m_textColor; }
    /// Keeps the alpha.
    void SetTextColor(const CLitColor& color) { m_textColor.SetColorRef(color.GetColorRef()); }
    std::uint8_t GetTextAlpha() const { return m_textColor.m_nAlpha; }
    void SetTextAlpha(std::uint8_t alpha) { m_textColor.m_nAlpha = alpha; }
    const CLitColor& GetBkColor() const { return m_bkColor; }
    void SetBkColor(const CLitColor& color) { m_bkColor = color; }

    /// Not owned; may be null.
    CLitActor* GetOwner() const { return m_pOwner; }
    void SetOwner(CLitActor* owner) { m_pOwner = owner; }

    /// Points on the sheet for one point of the font. 1 for a text that is sized in paper space,
    /// and without an owner or a viewport; other texts keep their size on the screen.
    virtual float GetFontScale(const CLitViewport* viewport) const;
    /// The font's size in points on the sheet, enlarged in the tiles of a large image.
    float GetFontPixelSize(const CLitViewport* viewport) const;
    /// The same in device pixels: the distance between two lines.
    float GetLineHeight(const CLitViewport* viewport) const;

    /// The font isn't enlarged in tiles.
    bool m_bPixelSize = false;

protected:
    CLitDrawTextBase() = default;
    CLitDrawTextBase(const CLitDrawTextBase&) = default;
    virtual ~CLitDrawTextBase() = default;

    void CopyFrom(const CLitDrawTextBase& source);

    /// Text or font have changed. The subclass clears it when it has laid the text out.
    bool m_bLayoutDirty = true;

private:
    QString m_strText;
    CLitColor m_textColor{0, 0, 0, 255};
    CLitLogFont m_font;
    CLitColor m_bkColor;
    CLitActor* m_pOwner = nullptr;
};

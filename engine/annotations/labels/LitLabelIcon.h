#pragma once

#include "Fennix/object/LitRef.h"

#include <QRectF>

class CLitDrawIcon;
class CLitTexture;
struct LitLabelLayout;

/// A small picture beside a label. A copy shows the same texture.
class LitLabelIcon {
public:
    LitLabelIcon();
    LitLabelIcon(const LitLabelIcon& other);
    LitLabelIcon& operator=(const LitLabelIcon& other);
    ~LitLabelIcon();

    /// Null hides the icon.
    void SetTexture(const LitRef<CLitTexture>& texture);
    CLitTexture* GetTexture() const { return m_texture.get(); }

    /// In the label's coordinates, for an icon of that width; null without a picture.
    QRectF GetArea(const LitLabelLayout& layout, bool left, float width) const;
    /// Into such an area.
    /// @{
    void DrawPicture(const QRectF& area, float alpha) const;
    /// In the current colour; the width is in pixels of an ordinary screen.
    static void DrawOutline(const QRectF& area, float lineWidth);
    /// @}

private:
    LitRef<CLitTexture> m_texture;
    LitRef<CLitDrawIcon> m_drawable;
};

/*
 * Draws single characters with the toolkit into small off-screen images and copies the pixels out,
 * bottom row first. One path packs hard-edged pixels into bits with their place relative to the
 * pen; the other gives a byte of coverage per pixel in a box one line high. Both start from the
 * same stored font.
 */
#include "platform/GlyphFont.h"

#include <QFont>
#include <QFontInfo>
#include <QFontMetrics>
#include <QImage>
#include <QPainter>

#include <algorithm>

namespace platform {

GlyphFont::GlyphFont(const QFont& font) : m_font(std::make_unique<QFont>(font)) {
    m_font->setStyleStrategy(QFont::StyleStrategy(font.styleStrategy() | QFont::NoAntialias));
}

// Defined here because the header only declares QFont, and unique_ptr needs the whole type to
// delete it.
GlyphFont::~GlyphFont() = default;

int GlyphFont::height() const { return QFontInfo(*m_font).pixelSize(); }

int GlyphFont::descent() const { return QFontMetrics(*m_font).descent(); }

GlyphFont::Glyph GlyphFont::glyph(char32_t character) const {
    Glyph glyph;
    const QString text = QString::fromUcs4(&character, 1);
    if (!text.at(0).isPrint()) return glyph;
    const QFontMetrics metrics(*m_font);
    // Set before the return for spaces, which move the pen but have no rows.
    glyph.advance = metrics.horizontalAdvance(text);
    if (text.at(0).isSpace()) return glyph;
    // Hinting may put pixels just outside of what the outline covers.
    const QRect box = metrics.tightBoundingRect(text).adjusted(-1, -1, 1, 1);

    QImage image(box.size(), QImage::Format_Grayscale8);
    image.fill(0);
    QPainter painter(&image);
    painter.setFont(*m_font);
    painter.setPen(Qt::white);
    // Shifts the pen so that the box starts at the image's corner: with left -1 and top -10 it
    // stands at (1, 10).
    painter.drawText(-box.topLeft(), text);
    painter.end();

    glyph.width = image.width();
    glyph.height = image.height();
    glyph.left = box.left();
    // The toolkit counts downwards and bottom() is the last row inside: top -10 and height 12 give
    // 1, so -2 here.
    glyph.bottom = -(box.bottom() + 1);
    // Rounded up: 10 pixels take 2 bytes, and pixel 9 is bit 0x40 of the second.
    const int rowBytes = (image.width() + 7) / 8;
    glyph.rows.resize(std::size_t(rowBytes) * image.height());
    for (int y = 0; y < image.height(); ++y) {
        const uchar* pixels = image.constScanLine(image.height() - 1 - y);
        for (int x = 0; x < image.width(); ++x)
            if (pixels[x] > 127) glyph.rows[std::size_t(y) * rowBytes + x / 8] |= 0x80 >> x % 8;
    }
    return glyph;
}

int GlyphFont::cellHeight() const { return QFontMetrics(*m_font).height(); }

std::vector<std::uint8_t> GlyphFont::cell(char32_t character, int& width) const {
    QFont font = *m_font;
    // Replaces the whole strategy, and with it the constructor's NoAntialias, on a copy so that
    // glyph() keeps its hard edges.
    font.setStyleStrategy(
        QFont::StyleStrategy(QFont::PreferAntialias | QFont::NoSubpixelAntialias));
    const QFontMetrics metrics(font);
    const QString text = QString::fromUcs4(&character, 1);
    const bool known = QChar::isPrint(character) && metrics.inFontUcs4(character);
    width = known ? std::max(metrics.horizontalAdvance(text), 0) : 0;
    if (!width) return {};

    QImage image(width, cellHeight(), QImage::Format_Alpha8);
    image.fill(0);
    QPainter painter(&image);
    painter.setFont(font);
    painter.drawText(0, metrics.ascent(), text);
    painter.end();
    std::vector<std::uint8_t> rows;
    // Copies just the width, as the image pads its lines to multiples of 4 bytes.
    for (int y = image.height(); y-- > 0;)
        rows.insert(rows.end(), image.constScanLine(y), image.constScanLine(y) + width);
    return rows;
}

} // namespace platform

/*
 * Supplies the icons of commands from numbered SVG files and draws them to suit the palette and
 * the state of the button. GetCommandIcon reads a file once and wraps its bytes in an engine,
 * which Qt then asks for pixmaps. The engine renders the SVG anew in paint, while pixmaps go
 * through the shared QPixmapCache.
 */
#include "gui/controls/LitCommandIcon.h"

#include "platform/Folders.h"

#include <QFile>
#include <QGuiApplication>
#include <QIconEngine>
#include <QPainter>
#include <QPalette>
#include <QPixmapCache>
#include <QSvgRenderer>

#include <map>

namespace {

/// Colour of lines in the files.
constexpr char LINE_COLOR[] = "#39424e";
constexpr double DISABLED_OPACITY = 0.35;

class SvgIconEngine : public QIconEngine {
public:
    SvgIconEngine(int command, QByteArray svg, bool dimmed)
        : m_nCommand(command), m_svg(std::move(svg)), m_bDimmed(dimmed) {}

    QIconEngine* clone() const override { return new SvgIconEngine(*this); }

    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State) override {
        QByteArray svg = m_svg;
        const QColor text = QGuiApplication::palette().color(QPalette::WindowText);
        // Light text means a dark background, on which the dark lines would be lost. With white
        // text, #39424e becomes #ffffff throughout the copy; m_svg keeps the colour of the file
        // for the next change of palette.
        if (text.lightness() > 128) svg.replace(LINE_COLOR, text.name().toLatin1());
        QSvgRenderer renderer(svg);
        painter->save();
        // The factor applies once, even to an icon that is both dimmed and disabled: full opacity
        // becomes 0.35, not 0.35 * 0.35.
        if (m_bDimmed || mode == QIcon::Disabled)
            painter->setOpacity(painter->opacity() * DISABLED_OPACITY);
        renderer.render(painter, rect);
        painter->restore();
    }

    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override {
        return scaledPixmap(size, mode, state, 1.0);
    }

    /// The size is in device pixels.
    QPixmap scaledPixmap(const QSize& size, QIcon::Mode mode, QIcon::State state,
                         qreal scale) override {
        const bool dark = QGuiApplication::palette().color(QPalette::WindowText).lightness() > 128;
        // The cache serves the whole program, hence the word in front. Whether the palette is dark
        // is part of the key, so a switch between light and dark finds no pixmap with the wrong
        // lines.
        const QString key = QStringLiteral("command %1 %2 %3 %4 %5")
                                .arg(m_nCommand)
                                .arg(size.width())
                                .arg(scale)
                                .arg(m_bDimmed || mode == QIcon::Disabled)
                                .arg(dark);
        QPixmap pixmap;
        if (QPixmapCache::find(key, &pixmap)) return pixmap;
        pixmap = QPixmap(size);
        // A new QPixmap has undefined contents, which would show through around the lines.
        pixmap.fill(Qt::transparent);
        QPainter painter(&pixmap);
        paint(&painter, QRect(QPoint(), size), mode, state);
        painter.end();
        QPixmapCache::insert(key, pixmap);
        return pixmap;
    }

private:
    int m_nCommand;
    QByteArray m_svg;
    bool m_bDimmed;
};

} // namespace

QIcon GetCommandIcon(int command, bool dimmed) {
    static std::map<std::pair<int, bool>, QIcon> s_icons;
    const std::pair key(command, dimmed);
    const auto place = s_icons.find(key);
    if (place != s_icons.end()) return place->second;
    QFile file(QStringLiteral("%1/icons/%2.svg").arg(platform::resourcesFolder()).arg(command));
    QIcon icon;
    if (file.open(QIODevice::ReadOnly))
        icon = QIcon(new SvgIconEngine(command, file.readAll(), dimmed));
    // An icon whose file can't be opened is kept as a null icon, so the file is not tried again.
    return s_icons[key] = icon;
}

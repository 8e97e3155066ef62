/*
 * Makes icons from the SVG files in the resources' icon folder. GetCommandIcon checks that a
 * command has a file, and GetNamedIcon keeps one QIcon for each pair of name and dimming. Its
 * SvgIconEngine reads the file only to draw; pixmaps are kept in QPixmapCache, while a direct
 * paint reads the file anew.
 */
#include "gui/controls/frame/LitCommandIcon.h"

#include "platform/Folders.h"

#include <QDir>
#include <QFile>
#include <QGuiApplication>
#include <QIconEngine>
#include <QPainter>
#include <QPalette>
#include <QPixmapCache>
#include <QSvgRenderer>

#include <map>
#include <set>

namespace {

/// Colour of lines in the files.
constexpr char LINE_COLOR[] = "#39424e";
constexpr double DISABLED_OPACITY = 0.35;

QString GetIconFolder() { return platform::resourcesFolder() + QStringLiteral("/icons/"); }

QByteArray ReadIcon(const QString& name) {
    QFile file(GetIconFolder() + name + QStringLiteral(".svg"));
    // A file that can't be opened gives empty data, and nothing is drawn.
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

bool HasIcon(int command) {
    // The folder is listed once, at the first call, so files added later aren't noticed. "120.svg"
    // stands for command 120.
    static const std::set<int> s_commands = [] {
        std::set<int> commands;
        for (const QString& name : QDir(GetIconFolder()).entryList(QDir::Files))
            commands.insert(name.section(u'.', 0, 0).toInt());
        return commands;
    }();
    return s_commands.count(command);
}

/// Reads its file when it is first painted.
class SvgIconEngine : public QIconEngine {
public:
    SvgIconEngine(const QString& name, bool dimmed) : m_name(name), m_bDimmed(dimmed) {}

    QIconEngine* clone() const override { return new SvgIconEngine(*this); }

    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State) override {
        QByteArray svg = ReadIcon(m_name);
        const QColor text = QGuiApplication::palette().color(QPalette::WindowText);
        // Light text means a dark palette, on which the dark lines would hardly show. The
        // replacement works on the bytes, so it finds the colour only where a file spells it
        // exactly like LINE_COLOR.
        if (text.lightness() > 128) svg.replace(LINE_COLOR, text.name().toLatin1());
        QSvgRenderer renderer(svg);
        painter->save();
        // Multiplied, so that an opacity the painter already has still counts: 0.5 becomes 0.175.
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
        // The last part keeps a switch between light and dark palettes from bringing back pictures
        // with the wrong lines.
        const QString key = QStringLiteral("icon %1 %2 %3 %4 %5")
                                .arg(m_name)
                                .arg(size.width())
                                .arg(scale)
                                .arg(m_bDimmed || mode == QIcon::Disabled)
                                .arg(dark);
        QPixmap pixmap;
        if (QPixmapCache::find(key, &pixmap)) return pixmap;
        pixmap = QPixmap(size);
        // A new pixmap has undefined content, which would show around the lines.
        pixmap.fill(Qt::transparent);
        QPainter painter(&pixmap);
        paint(&painter, QRect(QPoint(), size), mode, state);
        // The painter has to let go of the pixmap before the cache shares it.
        painter.end();
        QPixmapCache::insert(key, pixmap);
        return pixmap;
    }

private:
    QString m_name;
    bool m_bDimmed;
};

} // namespace

QIcon GetNamedIcon(const QString& name, bool dimmed) {
    static std::map<std::pair<QString, bool>, QIcon> s_icons;
    QIcon& icon = s_icons[{name, dimmed}];
    // The map has just put in an empty icon if the pair is new. The QIcon owns its engine.
    if (icon.isNull()) icon = QIcon(new SvgIconEngine(name, dimmed));
    return icon;
}

QIcon GetCommandIcon(int command, bool dimmed) {
    // Without the check, a command that has no file would get an icon that isn't null but paints
    // nothing.
    return HasIcon(command) ? GetNamedIcon(QString::number(command), dimmed) : QIcon();
}

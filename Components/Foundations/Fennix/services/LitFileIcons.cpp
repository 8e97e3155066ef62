#include "Fennix/services/LitFileIcons.h"

#include "Fennix/net/LitURI.h"

#include <QIcon>
#include <QMimeDatabase>
#include <QPainter>

CLitFileIcons& CLitFileIcons::Instance() {
    static CLitFileIcons icons;
    return icons;
}

int CLitFileIcons::GetIconIndex(const QString& path) {
    if (path.isEmpty() || (path.endsWith(u".com") && !PathExists(path))) return 0;
    // By the name alone: a document must not have files read just by linking to them.
    const QMimeType type = QMimeDatabase().mimeTypeForFile(path, QMimeDatabase::MatchExtension);
    if (type.isDefault()) return 0;
    for (const QString& name : {type.iconName(), type.genericIconName()}) {
        if (!m_names.contains(name) && QIcon::hasThemeIcon(name)) m_names << name;
        if (const qsizetype place = m_names.indexOf(name); place >= 0) return int(place) + 1;
    }
    return 0;
}

QImage CLitFileIcons::DrawIcon(const QString& path) {
    constexpr int LARGE_ICON = 32;
    const int index = GetIconIndex(path);
    if (index == 0) return {};
    QImage picture(LARGE_ICON, LARGE_ICON, QImage::Format_RGB32);
    picture.fill(Qt::white);
    QPainter painter(&picture);
    QIcon::fromTheme(m_names[index - 1]).paint(&painter, picture.rect());
    painter.end();
    return picture;
}

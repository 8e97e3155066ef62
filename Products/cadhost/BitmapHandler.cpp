/*
 * Draws a command icon by its number, writes it to a temporary bitmap file and returns the path.
 * The paths are remembered in a list, and Dispose deletes those files.
 */
#include "Products/cadhost/BitmapHandler.h"

#include "gui/controls/frame/LitCommandIcon.h"
#include "platform/Folders.h"

#include <QFile>
#include <QIcon>
#include <QImage>
#include <QPainter>
#include <QTemporaryFile>

#include <utility>

using platform::Outcome;
using platform::Status;

static const platform::MemberRegistrar<CBitmapHandler>
    bitmapHandlerMembers([](platform::DispatchTable<CBitmapHandler>& table) {
        using Handler = CBitmapHandler;
        table
            .method(1, "CreateBitmapFileFromResource", &Handler::CreateBitmapFileFromResource,
                    "resourceId")
            .help("method CreateBitmapFileFromResource");
        table.method(2, "Dispose", &Handler::Dispose).help("method Dispose");
    });

/// On white, since bitmap files have no transparency that every program reads.
static QImage DrawIcon(std::uint32_t resourceId) {
    constexpr int SIZE = 32;
    const QPixmap icon = GetCommandIcon(int(resourceId)).pixmap(SIZE, SIZE);
    if (icon.isNull()) return {};
    // Takes the size of the pixmap, since Qt may return a smaller one than was asked for.
    QImage picture(icon.size(), QImage::Format_RGB32);
    picture.fill(Qt::white);
    // The painter is a temporary, so painting has ended before the picture is returned.
    QPainter(&picture).drawPixmap(0, 0, icon);
    return picture;
}

Outcome<QString> CBitmapHandler::CreateBitmapFileFromResource(std::uint32_t resourceId) {
    const QImage picture = DrawIcon(resourceId);
    QTemporaryFile file(platform::temporaryFolder() + QStringLiteral("/bktXXXXXX.bmp"));
    // Any failure leaves with automatic removal still on, so no half-written file remains.
    if (picture.isNull() || !file.open() || !picture.save(&file, "BMP") || !file.flush())
        return {Status::Failed};
    // From here on the file is left to m_files and Dispose.
    file.setAutoRemove(false);
    m_files.append(file.fileName());
    return {Status::Ok, file.fileName()};
}

Status CBitmapHandler::Dispose() {
    // The list is emptied first, so a second Dispose finds nothing to delete.
    for (const QString& file : std::exchange(m_files, {}))
        QFile::remove(file);
    return Status::Ok;
}

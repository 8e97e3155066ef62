#pragma once

#include "platform/Automation.h"

#include <QColor>
#include <QSize>
#include <QString>
#include <QUrl>

#include <vector>

/// A page with controls, as a file holds it:
///
///     <page title="Player" color="#e0e0ff" base="http://server/folder/">
///       <object id="player" classid="QM.KavroPlayerActiveXCtrl" width="800" height="600">
///         <param name="FileName" value="sample.vrk"/>
///       </object>
///       <script>function player_ChangePos(frame) { print(frame) }</script>
///     </page>
struct Page {
    struct Object {
        QString id;
        /// A class's id or its ProgID.
        QString classId;
        /// Empty for the one that the control asks for.
        QSize size;
        platform::PropertyBag settings;
    };

    QString title;
    /// Behind the controls; invalid for the desktop's own.
    QColor color;
    /// What relative file names are seen from, if not the page itself.
    QUrl base;
    std::vector<Object> objects;
    QStringList scripts;

    /// Empty, or what is wrong with the file.
    QString load(const QString& path);
    /// Empty, or why the file can't be written.
    QString save(const QString& path) const;
};

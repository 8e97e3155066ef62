#pragma once

#include <QByteArray>
#include <QStringList>

#include <map>

/// The local style sheets that an SVG drawing names before its content, in their order, and then
/// its pictures. Those that don't exist are left out, and so are those of other files. A drawing
/// that travels with a document has them beside it, wherever they lay before.
QStringList LitListStyleSheets(const QString& drawing);
/// The file names of those that don't exist. A file of that name beside the drawing would be taken
/// for them.
QStringList LitListMissingStyleSheets(const QString& drawing);
/// The file of a picture that the drawing names. Empty unless it lies in the drawing's folder or
/// further down.
QString LitFindPictureOfDrawing(const QString& drawing, const QString& reference);
/// The drawings differ at most in what they call their style sheets.
bool LitIsSameDrawing(const QString& a, const QString& b);

/// The text of a drawing that calls style sheets by other names: from their paths to names as they
/// are seen from a copy of the drawing. Empty when it names none of them.
QByteArray LitRenameStyleSheets(const QString& drawing, const std::map<QString, QString>& names);

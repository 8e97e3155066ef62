#pragma once

#include "Fennix/object/LitRef.h"

#include <QStringList>

class CLitActor;
class CLitViewport;
class QPoint;
class QRectF;

/// A picture or a drawing that the user has chosen, within a place in pixels; it isn't in the
/// document yet. Null for a file that is no image or can't be read.
LitRef<CLitActor> LitMakePicture(CLitViewport& viewport, const QRectF& place, const QString& path,
                                 bool toPaperSpace);
/// Shows an image file in the viewport's document, within 100 by 80 pixels around the point: as a
/// widget on the sheet, or as a panel in the scene. One step to undo. Returns the new actor; null
/// for a file that is no image or can't be read.
CLitActor* DropFile(CLitViewport& viewport, const QPoint& point, const QString& path,
                    bool toPaperSpace);
/// The same for several, side by side on the sheet, in one step. Returns those that didn't come.
QStringList DropFiles(CLitViewport& viewport, const QPoint& point, const QStringList& paths);

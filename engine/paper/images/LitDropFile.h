#pragma once

class CLitActor;
class CLitViewport;
class QPoint;
class QString;

/// Shows an image file in the viewport's document, within 100 by 80 pixels around the point: as a
/// widget on the sheet, or as a panel in the scene. One step to undo. Returns the new actor; null
/// for a file that is no image or can't be read.
CLitActor* DropFile(CLitViewport& viewport, const QPoint& point, const QString& path,
                    bool toPaperSpace);

#pragma once

#include <QStringList>

#include <functional>

class CLitActor;
class CLitViewport;
class QPoint;

/// Shows an image file in the viewport's document, within 100 by 80 pixels around the point: as a
/// widget on the sheet, or as a panel in the scene. One step to undo. Returns the new actor; null
/// for a file that is no image or can't be read.
CLitActor* DropFile(CLitViewport& viewport, const QPoint& point, const QString& path,
                    bool toPaperSpace);
/// Puts pictures and drawings that the user drops or pastes onto the sheet, a quarter as high as it
/// is: side by side around the point, in one step to undo. `prepare` gets each before it comes into
/// the document. Returns the files that didn't come; what is wrong with an image has been told.
QStringList DropFiles(CLitViewport& viewport, const QPoint& point, const QStringList& paths,
                      const std::function<void(CLitActor&)>& prepare = {});

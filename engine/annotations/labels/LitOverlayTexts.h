#pragma once

#include "Fennix/object/LitRef.h"
#include "sgl/sglVec.h"

class CLitColor;
class CLitDrawText;
class CLitViewport;
class QString;

/// Draws a short text at a point of OpenGL's current coordinates, `height` pixels of an ordinary
/// screen high. Nothing without a viewport that has a window.
void DrawTextAt(const CLitViewport* viewport, const sglVec3f& point, const QString& text,
                const CLitColor& color, int height, bool italic, bool bold);

/// Halfway between the camera's near and far planes; the origin without a viewport or a camera.
sglVec3f PointUnderCursor(const CLitViewport* viewport);

/// Hints: bare black labels that follow the mouse
/// @{
/// Makes room for the cursor.
void PadHintText(QString& text);
LitRef<CLitDrawText> MakeHintText(const sglVec3f& point, const QString& text, bool italic,
                                  bool bold);
LitRef<CLitDrawText> CreateHintTextAtCursor(const CLitViewport* viewport, QString text);
/// @}

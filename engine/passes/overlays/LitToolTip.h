#pragma once

#include "Fennix/values/LitColor.h"

#include <QPoint>
#include <QRect>
#include <QString>

class CLitModifiable;
class CLitViewport;

/// A bubble of text in the 3D view with a pointer towards a pixel. Filled in, drawn once and
/// forgotten: the viewport's next picture doesn't have it.
class CLitToolTip {
public:
    CLitToolTip();
    explicit CLitToolTip(const QString& text) : m_text(text) {}

    /// Shows the viewport's picture and highlights with the bubble. `target` is in device pixels
    /// from the top. Nothing without a text.
    void Draw(CLitViewport& viewport, const QPoint& target) const;
    /// Only the bubble, for whoever is drawing the viewport's overlays.
    void Paint(const CLitViewport& viewport, const QPoint& target) const;

    /// Plain text; line feeds start new lines.
    QString m_text;
    CLitColor m_backgroundColor{255, 255, 225};
    CLitColor m_textColor{0, 0, 0};
    /// From the target to the bubble's upper left corner, in pixels of an ordinary screen. The
    /// bubble stays inside of the viewport.
    QPoint m_offset{20, -50};
    bool m_bPointer = true;
    /// Object whose properties replace the text's placeholders; null leaves them as they are.
    const CLitModifiable* m_pSource = nullptr;
};

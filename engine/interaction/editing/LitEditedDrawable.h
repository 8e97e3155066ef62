#pragma once

#include "engine/interaction/editing/LitIME.h"

#include <optional>

class CLitActor;
class CLitViewport;

/// Where a label or a text panel shows its text in a viewport. Valid until either changes.
struct LitEditedDrawable {
    /// False for actors whose text nobody types.
    static bool IsEditable(const CLitActor& actor);
    /// Empty while the text can't be seen.
    static std::optional<LitEditedDrawable> PlaceTextEditor(const CLitActor& actor,
                                                            const CLitViewport& viewport);
    /// How far, in device pixels, a label would have to be dragged to be in the window as a whole.
    /// Null for panels and measurements, and for labels that find their places themselves.
    static QPoint FindWayIntoWindow(const CLitActor& actor, const CLitViewport& viewport);
    /// The pixel shows the icon out of which new leaders are pulled.
    static bool IsOverIcon(const CLitActor& actor, const CLitViewport& viewport,
                           const QPoint& pixel);

    LitEditLayout m_layout;
    /// The text with its margins, in device pixels.
    QRectF m_box;
};

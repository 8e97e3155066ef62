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

    LitEditLayout m_layout;
    /// The text with its margins, in device pixels.
    QRectF m_box;
};

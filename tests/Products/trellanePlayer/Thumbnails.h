#pragma once

#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/viewport/LitViewportManager.h"

/// The player makes its thumbnails when no real button is held and no input waits, which would be
/// in the middle of a gesture that a test only simulates.
inline void MakeThumbnailsNow(CLitVornic& core) {
    core.GetViewportManager()->MakeViewThumbnails(true, true);
    core.GetKeyframer()->MakeMarkerThumbnails(true);
}

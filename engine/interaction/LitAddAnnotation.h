#pragma once

#include <QRectF>

#include <cstddef>
#include <vector>

class CLitActor;
class CLitViewport;

/// Puts a new actor into its document as one step of the history, or as a part of the last one. In
/// the animation it fades in at the current frame; its present values become those of rest.
void AddAnnotationWithFade(CLitActor& actor, bool joinsLastStep = false);

/// Places for things that come together, in rows around the place of a single one. Where the room
/// is too small for all, they overlap.
std::vector<QRectF> LitPlaceSideBySide(const QRectF& place, std::size_t count, const QRectF& room);

/// For things of this size: what lies beside the sheet isn't printed, and smaller windows cut it
/// off.
QRectF LitGetSeenRoom(const CLitViewport& viewport, const QSizeF& size);

#pragma once

class CLitActor;
class CLitKSelectionManager;
class QPoint;
class QRect;
struct LitPick;

/// The nearest object in the area besides labels, dimensions and the frames of image areas, which
/// only say something of what lies under them; null for none. Redlines are meant only where there
/// is nothing else.
CLitActor* PickUnderLabels(CLitKSelectionManager& selections, const QRect& area);

// The steps in which the query manager fills a pick in.

/// Sets actor, point and hit from the surface that the picture shows at the pixel, if there is one.
void FindSeenSurface(LitPick& pick, const QPoint& pixel);
/// The same for the ghost that is seen there. It is meant where no part stands in it or behind it.
void FindGhost(LitPick& pick);
/// The same for one actor, at the pointer.
void FindSurfaceOf(LitPick& pick, CLitActor& actor);
/// Sets actor, point and hit from what the pointer means. Labels, dimensions and cutting planes lie
/// over what the user wants to measure, so the pick looks through them; with `partsOnly` also
/// through axes, curves, lights and their like.
void FindPickedActor(LitPick& pick, bool partsOnly = false);
/// Where none is meant: the tolerance from CAD, or the like, that the pointer is on. Labels can
/// point at it, but there is nothing to measure.
void FindPickedNote(LitPick& pick);
/// Sets the curve of the picked actor that lies next to the pointer.
void FindPickedCurve(LitPick& pick);

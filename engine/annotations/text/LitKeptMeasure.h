#pragma once

class CLitText;

/// No part that it measures has been moved by a view or the animation.
bool MeasuresAtRest(const CLitText& measurement);
/// Whether a measurement shows now what it shows at rest: a document that is saved keeps that for
/// the day on which its parts are gone.
bool ShowsMeasureOfRest(CLitText& measurement);

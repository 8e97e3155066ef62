#pragma once

class CLitText;

/// Whether a measurement shows now what it shows at rest: a document that is saved keeps that for
/// the day on which its parts are gone.
bool ShowsMeasureOfRest(CLitText& measurement);

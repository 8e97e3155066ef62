#pragma once

#include <QStringList>

class CLitQuotation;
class CLitVornic;

/// Edges and points of parts are measured once, and keep their reading. Returns the document's
/// readings that belong to edges that have another size now, or to corners that have moved: their
/// parts come from files that change.
QStringList FindFormerSizes(CLitVornic& core);

/// Whether both features of a new measurement between features are those of parts as they are, so
/// that it can be told later that they have moved: a face of a cut isn't.
bool LiesOnItsParts(const CLitVornic& core, const CLitQuotation& measurement);

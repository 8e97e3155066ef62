#pragma once

#include <QStringList>

class CLitVornic;

/// Edges and points of parts are measured once, and keep their reading. Returns the document's
/// readings that belong to edges that have another size now, or to corners that have moved: their
/// parts come from files that change.
QStringList FindFormerSizes(CLitVornic& core);

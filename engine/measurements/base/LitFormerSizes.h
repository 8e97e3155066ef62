#pragma once

#include <QStringList>

class CLitQuotation;
class CLitVornic;

/// Edges and points of parts are measured once, and keep their reading. Returns the document's
/// readings that belong to edges that have another size now, or to corners that have moved: their
/// parts come from files that change.
QStringList FindFormerSizes(CLitVornic& core);

/// Which points of a measurement are corners, centres or faces of parts as they are, so that it can
/// be told later that they have moved. Older documents don't know: as long as the parts have them
/// there, it can be seen.
void NoteWhatWasMeasured(const CLitVornic& core, CLitQuotation& measurement);

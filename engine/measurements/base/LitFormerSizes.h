#pragma once

#include <QStringList>

#include <vector>

class CLitActor;
class CLitQuotation;
class CLitVornic;

/// Edges and points of parts are measured once, and keep their reading. Returns those of the
/// actors' readings that belong to edges that have another size now, or to corners that have moved:
/// their parts come from files that change.
QStringList FindFormerSizes(const CLitVornic& core, const std::vector<CLitActor*>& actors);

/// Whether the overall dimension is none of the box around what it hangs on: a part, or all parts
/// of a group or of the document at rest.
bool HasBoxAnotherSize(const CLitVornic& core, const CLitQuotation& dimension);

/// Which points of a measurement are corners, centres or faces of parts as they are, so that it can
/// be told later that they have moved. Older documents don't know: as long as the parts have them
/// there, it can be seen.
void NoteWhatWasMeasured(const CLitVornic& core, CLitQuotation& measurement);

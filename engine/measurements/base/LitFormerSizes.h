#pragma once

class CLitVornic;

/// Edges are measured once, and keep their reading. Tells the user which of the document's readings
/// belong to edges that have another size now: their parts come from files that change.
void TellOfFormerSizes(CLitVornic& core);

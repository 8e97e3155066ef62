#pragma once

class CLitVornic;

/// Edges and points of parts are measured once, and keep their reading. Tells the user which of the
/// document's readings belong to edges that have another size now, or to corners that have moved:
/// their parts come from files that change.
void TellOfFormerSizes(CLitVornic& core);

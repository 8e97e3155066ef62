#pragma once

class CLitAssyNode;

/// The node has been deleted; only the history, anchors and tools still hold it. The ground, the
/// compass and the BOM table stand in no tree, but never go.
bool HasLeftTheDocument(CLitAssyNode& node);

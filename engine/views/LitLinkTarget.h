#pragma once

class CLitLink;
class CLitVornic;

/// There is a view, a marker, a file or an address for the document's link to lead to.
bool LitHasTarget(const CLitVornic& core, const CLitLink& link);

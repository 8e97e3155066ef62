#pragma once

#include <QStringList>

class CLitVornic;

/// Edges and points of parts are measured once, and keep their reading. Tells the user which of the
/// document's readings belong to edges that have another size now, or to corners that have moved:
/// their parts come from files that change. Returns these readings; nothing is said when all of
/// them were `told` before.
QStringList TellOfFormerSizes(CLitVornic& core, const QStringList& told = {});

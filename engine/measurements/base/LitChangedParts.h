#pragma once

#include "engine/measurements/base/LitFormerSizes.h"

#include <QStringList>

#include <vector>

class CLitActor;
class CLitVornic;

/// What has become of parts that come from files that change.
struct LitChangedParts {
    /// Measurements whose readings they no longer have.
    LitToldSizes m_formerSizes;
    /// Identifiers of those that have gone, and left labels or measurements behind.
    QStringList m_lost;
};

/// What the user is told of such readings.
QString DescribeFormerSizes(const QStringList& readings);

/// Tells the user which of the document's labels and measurements no longer fit its parts. Returns
/// what is so now; nothing is said of what was `told` before.
LitChangedParts TellOfChangedParts(CLitVornic& core, const LitChangedParts& told = {});

/// The same of actors that have just been pasted. Some of these may have lost their parts on the
/// way.
void TellOfChangedParts(CLitVornic& core, const std::vector<CLitActor*>& pasted,
                        const QStringList& leftBehind);

#pragma once

#include "Fennix/values/LitColor.h"

#include <QString>

#include <optional>
#include <vector>

/// One cell of the bill of materials.
struct CLitBOMCell {
    bool operator==(const CLitBOMCell&) const = default;

    QString m_Text;
    /// Set when the column shows a colour on which all parts of the line agree.
    std::optional<CLitColor> m_Color;
    /// The column's key.
    QString m_Key;
};

using CLitListBOMCell = std::vector<CLitBOMCell>;

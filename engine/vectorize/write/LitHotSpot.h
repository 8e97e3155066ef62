#pragma once

#include "Fennix/object/LitObject.h"
#include "Fennix/values/LitColor.h"
#include "sgl/sglVec.h"

#include <QString>

#include <vector>

/// A region of a vector output that lights up under the mouse and follows a link when clicked.
class CLitHotSpot : public CLitObject {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitHotSpot); }

    QString m_link;
    QString m_hotSpotName;
    QString m_toolTip;
    /// The region when there is no outline.
    /// @{
    sglVec3f m_boxMin{0, 0, 0};
    sglVec3f m_boxMax{0, 0, 0};
    /// @}
    CLitColor m_color{255, 0, 0};
    /// Closed contours, filled by the even-odd rule.
    std::vector<std::vector<sglVec3f>> m_outline;
};

#pragma once

#include "engine/geometry/math/LitFrame.h"
#include "engine/paper/lens/LitDigWidgets.h"

#include <QString>

/// All that it takes to show a lens again. Lengths on the sheet are millimetres.
struct LitDiggerState {
    float m_fRadius = 50;
    /// In pixels of an ordinary screen.
    std::int32_t m_nRingWidth = 5;
    sglVec3f m_position{60, 60, 0};
    bool m_bInterestOn = false;
    sglVec3f m_interest{0, 0, 0};
    float m_fDepth = 0;
    float m_fSliderSpan = float(CLitDigWgtDepth::DEFAULT_SPAN);
    float m_fSliderStart = float(CLitDigWgtDepth::DEFAULT_START);
    bool m_bLightOn = false;
    sglVec3f m_lightPosition{0, 0, 0};
    /// Their identifiers, each followed by "#".
    QString m_lockedActors;
    /// The direction of the cutting plane.
    /// @{
    CLitFrame m_cameraFrame;
    double m_dFar = 0, m_dNear = 0;
    /// @}
    std::uint32_t m_nRenderer = 0;
};

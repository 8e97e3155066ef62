/*
 * Starts the camera's smooth time at the default viewport's setting, in units of 30 ms: 310 gives
 * 10.
 */
#include "Products/activex/LitIVornicAPI.h"

#include "engine/viewport/LitViewportPropSet.h"

CLitIVornicAPI::CLitIVornicAPI() : m_nCameraSmoothTime(GetDefaultSmoothTime()) {}

std::int16_t CLitIVornicAPI::GetDefaultSmoothTime() {
    return std::int16_t(CLitViewportPropSet::Of(nullptr).GetCameraSmoothTime() / s_nSmoothTimeUnit);
}

/*
 * Keeps the settings as given beside widths of at least 0.1: from 0.02 the member becomes 0.1,
 * while GetSettings() still answers 0.02.
 */
#include "engine/vectorize/write/LitVectorizeSave.h"

#include <algorithm>

void CLitVectorizeSave::SetSettings(const LitHLRSettings& settings) {
    constexpr float THINNEST = 0.1f;
    m_settings = settings;
    m_fThickness = std::max(settings.m_fThickness, THINNEST);
    m_fThicknessOutlines = std::max(settings.m_fThicknessOutlines, THINNEST);
    m_fThicknessSilhouettes = std::max(settings.m_fThicknessSilhouettes, THINNEST);
}

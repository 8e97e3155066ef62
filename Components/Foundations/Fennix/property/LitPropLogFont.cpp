/*
 * Holds the shared instantiation of the font property, its interpolators and the merge used when
 * texts with different fonts are edited together.
 */
#include "Fennix/property/LitPropLogFont.h"

#include "Fennix/forms/LitLogFontForm.h"
#include "Fennix/property/LitInterpolators.h"

template class CLitProp<CLitLogFont>;

CLitPropLogFont::~CLitPropLogFont() = default;

CLitInterpolator* CLitPropLogFont::CreateInterpolator(int type) const {
    return LitInterpolators<CLitPropLogFont>::Create(type);
}

// Runs once for each SetOffered, as the offer is dropped at the end. With 12 point, weight 400
// offered and weight 700 chosen, a text of 9 point, weight 400 becomes 9 point, weight 700.
void CLitPropLogFont::TakeRestFrom(const CLitLogFont& present) {
    if (!m_offered) return;
    CLitLogFont font = present;
    const auto takeChanged = [&](auto field) {
        const auto& chosen = GetValue().m_Font.*field;
        if (chosen != m_offered->m_Font.*field) font.m_Font.*field = chosen;
    };
    takeChanged(&LitLogFont::faceName);
    takeChanged(&LitLogFont::height);
    takeChanged(&LitLogFont::weight);
    takeChanged(&LitLogFont::italic);
    m_offered.reset();
    SetValue(font);
}

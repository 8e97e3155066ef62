/*
 * Sets the leader style that a new drawable starts with and copies leader settings between
 * drawables.
 */
#include "engine/annotations/leaders/LitDrawModifierAttach.h"

CLitDrawModifierAttach::CLitDrawModifierAttach() {
    m_lineStyle->m_pLineStroke->m_fWidth = 0.5f;
    m_lineStyle->m_pLineStroke->m_color = {0, 0, 0, 255};
    m_lineStyle->m_pBorderStroke->m_color = {255, 255, 255, 128};
    m_lineStyle->m_fShapeSize = 10;
}

void CLitDrawModifierAttach::CopyFrom(const CLitModifiable& source) {
    // A source of another type leaves the leader's settings untouched, but the base class still
    // copies its part.
    if (const auto* const other = dynamic_cast<const CLitDrawModifierAttach*>(&source)) {
        m_nAttachKind = other->m_nAttachKind;
        m_lineStyle = other->m_lineStyle;
        m_positionMiddle = other->m_positionMiddle;
        m_positionCenter = other->m_positionCenter;
    }
    CLitDrawComponent::CopyFrom(source);
}

/*
 * Copies a family together with its kind, and derives its display name from the kind.
 */
#include "engine/selection/LitFamily.h"

#include "engine/scene/group/LitHandleT.h"
#include "engine/scene/tree/LitModifiable.h"
#include "platform/Texts.h"

CLitFamily* CLitFamily::Clone() const {
    auto* const copy = new CLitFamily;
    copy->Assign(*this);
    return copy;
}

CLitFamily& CLitFamily::Assign(const CLitFamily& other) {
    CLitSelection::Assign(other);
    m_nKind = other.m_nKind;
    return *this;
}

void CLitFamily::SetKind(std::int32_t kind) {
    m_nKind = kind;
    SetDisplayName(GetKindLabel(kind));
}

QString CLitFamily::GetKindLabel(std::int32_t kind) {
    // Indexed by LitFamilyKind, so the order must follow the enum: kind 2, cameras, gives text
    // 10727. A kind added without an entry here would get text 0.
    constexpr int labels[LIT_FAMILY_COUNT] = {10529, 10625, 10727, 10623, 10527, 10666, 10594,
                                              10645, 10712, 10528, 10562, 10533, 10577, 10626};
    if (kind < 0 || kind >= LIT_FAMILY_COUNT) return QStringLiteral("Unknown");
    return platform::text(labels[kind]);
}

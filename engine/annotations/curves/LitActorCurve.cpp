/*
 * Gives line-drawing actors their copying and their switch between being hidden by the model and
 * showing through it. Cloning builds an empty actor and fills it through CopyFrom, which hands
 * curves to the virtual CopyCurveFrom, so a subclass extends the copy there. The style object
 * itself stays in place and only takes over values, because drawables may share it.
 */
#include "engine/annotations/curves/LitActorCurve.h"

#include "engine/annotations/lines/LitStrokeProperties.h"
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "sgl/state/sglDepthTest.h"

CLitActorCurve::CLitActorCurve(CLitVornic* core) : CLitPub(core) {
    if (const CLitPaperOutputManager* const paper = core ? core->GetPaperOutputManager() : nullptr)
        m_lineStyle->m_pLineStroke->m_fWidth = paper->GetLineWidth();
}

CLitActorCurve* CLitActorCurve::Clone() const {
    auto* const copy = new CLitActorCurve(GetVornic());
    copy->CopyFrom(*this);
    return copy;
}

void CLitActorCurve::CopyFrom(const CLitModifiable& source) {
    if (const auto* const curve = dynamic_cast<const CLitActorCurve*>(&source))
        CopyCurveFrom(*curve);
    else
        CLitPub::CopyFrom(source);
}

void CLitActorCurve::CopyCurveFrom(const CLitActorCurve& source) {
    m_lineStyle->CopyFrom(*source.m_lineStyle);
    m_bStayOnTop = source.m_bStayOnTop;
    SetLocalLocation(source.GetLocalLocation());
    CLitPub::CopyFrom(source);
    UpdateGeodeTransform();
}

// The early return also covers a value that is already set. Only drawables that already carry a
// depth test get another one; the rest keep their state.
void CLitActorCurve::SetStayOnTop(CLitProp<bool>* property) {
    if (!property || property->GetValue() == m_bStayOnTop || GetDrawables().empty()) return;
    // One depth test serves all curves, so it must not be changed for a single one.
    static const sglRef<sglStatelet> nearerWins = sglMake<sglDepthTest>(GL_LESS);
    m_bStayOnTop = property->GetValue();
    for (const auto& drawable : GetDrawables())
        if (FindStatelet<sglDepthTest>(*drawable))
            ReplaceStatelet(*drawable, m_bStayOnTop ? OnTopStatelet() : nearerWins);
}

LitRef<CLitIModifier> CLitActorCurve::MakeStayOnTopModifier() {
    static const auto prototype =
        MakePropertyPrototype<CLitProp<bool>>(u"Text.StayOnTop", {LIT_LABEL_STAY_ON_TOP, 0, 19});
    return LitBind<&CLitActorCurve::SetStayOnTop>(this, CopyWithValue(prototype, m_bStayOnTop));
}

void CLitActorCurve::GetModifiers(CLitModifierList& list, bool all) {
    if (all || IsUpdateEnabled()) list.push_back(MakeStayOnTopModifier());
}

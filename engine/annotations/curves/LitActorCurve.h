#pragma once

#include "engine/annotations/lines/LitDrawLineStyle.h"
#include "engine/scene/drawn/LitPub.h"

/// Base of the actors that draw a line through space: it holds their line style, which drawables
/// may share, and whether the line shows through the model.
class CLitActorCurve : public CLitPub {
public:
    /// The line is as wide as the document's paper settings say.
    explicit CLitActorCurve(CLitVornic* core);

    std::size_t GetObjectSize() const override { return sizeof(CLitActorCurve); }
    CLitActorCurve* Clone() const override;
    void CopyFrom(const CLitModifiable& source) override;
    /// Style, stay-on-top switch, geode, anchors and values.
    virtual void CopyCurveFrom(const CLitActorCurve& source);

    CLitDrawLineStyle& GetLineStyle() const { return *m_lineStyle; }
    /// Curves win picks over the surfaces that they lie on.
    float GetPickBias() const override { return -10000.0f; }

    bool IsStayOnTop() const override { return m_bStayOnTop; }
    /// Ignored while the actor has no drawables.
    virtual void SetStayOnTop(CLitProp<bool>* property);
    LitRef<CLitIModifier> MakeStayOnTopModifier();
    /// "Text.StayOnTop" alone; subclasses add the rest.
    void GetModifiers(CLitModifierList& list, bool all) override;

protected:
    const LitRef<CLitDrawLineStyle> m_lineStyle = LitMake<CLitDrawLineStyle>();
    bool m_bStayOnTop = false;
};

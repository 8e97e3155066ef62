#pragma once

#include "engine/scene/tree/LitModifiable.h"

class CLitDrawLineStyle;
class CLitDrawModifierAttach;
class CLitPropEnum;
class CLitPropVect;

/// Mix-in of the actors that have a leader: offers the settings of their CLitDrawModifierAttach as
/// properties. Without the drawable the properties have no values and the setters do nothing.
class CLitModifierAttach : public virtual CLitModifiable {
public:
    /// Their group in the property grid.
    static constexpr std::int32_t ATTACH_GROUP = 18;

    /// May be null.
    virtual CLitDrawModifierAttach* GetAttachDrawable() const { return nullptr; }
    virtual CLitDrawLineStyle* GetAttachLine() const;

    /// Those that apply to the kind of leader, each once; never "Text.Attach.Line.Alpha".
    void AppendAttachModifiers(CLitModifierList& list, bool all);
    /// "ActorCurve.Extremity.End", and its size unless there is no shape.
    void AppendExtremityModifiers(CLitModifierList& list, bool all);
    /// One of the properties that AppendAttachModifiers lists; null for other ids.
    LitRef<CLitIModifier> FindAttachModifier(std::int32_t id, bool all);

    /// For actors that compose their own list
    /// @{
    LitRef<CLitIModifier> MakeDrawAnchorModifier();
    LitRef<CLitIModifier> MakeLineWidthModifier();
    LitRef<CLitIModifier> MakeLineTypeModifier();
    LitRef<CLitIModifier> MakeLineColorModifier();
    LitRef<CLitIModifier> MakeLineAlphaModifier();
    LitRef<CLitIModifier> MakeLineCurvatureModifier();
    virtual LitRef<CLitIModifier> MakeExtremityEndModifier();
    virtual LitRef<CLitIModifier> MakeExtremitySizeModifier();
    virtual LitRef<CLitIModifier> MakePositionCenterModifier();
    virtual LitRef<CLitIModifier> MakePositionMiddleModifier();
    /// @}

    /// These store the value in the drawable and ignore null; actors add their handles and layout.
    /// @{
    virtual void SetDrawAnchor(CLitPropEnum* property);
    virtual void SetExtremityEnd(CLitPropEnum* property);
    virtual void SetPositionCenter(CLitPropVect* property);
    virtual void SetPositionMiddle(CLitPropVect* property);
    /// @}
    /// The leader's width or curvature was set.
    virtual void OnAttachLineResized() {}
};

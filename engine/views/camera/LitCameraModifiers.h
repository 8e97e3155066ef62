#pragma once

#include "engine/scene/tree/LitModifiable.h"

template <class T>
class CLitProp;
template <class T>
class CLitPropNumerical;

/// Mix-in of what has a camera as animatable properties: the navigator of a viewport and the camera
/// actor. It keeps the values; derived classes let their camera follow.
class CLitCameraModifiers : public virtual CLitModifiable {
public:
    CLitCameraModifiers() = default;

    /// These ignore null.
    /// @{
    virtual void SetPerspective(CLitProp<bool>* property);
    /// Of the view volume of a camera without perspective.
    virtual void SetHeight(CLitPropNumerical<float>* property);
    /// Radians.
    virtual void SetFov(CLitPropNumerical<float>* property);
    /// @}
    virtual bool IsPerspective() const { return m_bPerspective; }

    /// "Actor.Location" of the camera.
    virtual LitRef<CLitIModifier> MakeLocationModifier() = 0;
    /// These may answer null.
    /// @{
    virtual LitRef<CLitIModifier> MakePerspectiveModifier();
    virtual LitRef<CLitIModifier> MakeHeightModifier();
    virtual LitRef<CLitIModifier> MakeFovModifier();
    /// @}
    /// Location, what the kind of projection needs (`all`: field of view and height), and the kind.
    void AppendCameraModifiers(CLitModifierList& list, bool all);

protected:
    bool m_bPerspective = true;
    float m_fHeight = 1.0f;
    float m_fFov = 1.0f;
};

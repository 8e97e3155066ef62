#pragma once

#include "engine/scene/tree/LitModifiable.h"

#include <QString>

class CLitPropString;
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
    /// The window for which the picture was made, and the room that it gave to texts.
    virtual void SetRoom(CLitPropString* property);
    /// @}
    virtual bool IsPerspective() const { return m_bPerspective; }

    /// "Actor.Location" of the camera.
    virtual LitRef<CLitIModifier> MakeLocationModifier() = 0;
    /// These may answer null.
    /// @{
    virtual LitRef<CLitIModifier> MakePerspectiveModifier();
    virtual LitRef<CLitIModifier> MakeHeightModifier();
    virtual LitRef<CLitIModifier> MakeFovModifier();
    virtual LitRef<CLitIModifier> MakeRoomModifier();
    /// @}
    /// Location, what the kind of projection needs (`all`: field of view and height), the kind, and
    /// the room for texts.
    void AppendCameraModifiers(CLitModifierList& list, bool all);
    /// Of their properties.
    static constexpr QStringView NAMES[] = {
        u"Actor.Location", u"Navigator.Camera.Fov", u"Navigator.Camera.Height",
        u"Navigator.Camera.Proj.Persp", u"Navigator.Camera.Room"};

protected:
    bool m_bPerspective = true;
    /// Below 0 until there is one.
    /// @{
    float m_fHeight = -1;
    float m_fFov = -1;
    /// @}
    QString m_strRoom;
};

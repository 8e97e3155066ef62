#pragma once

#include "Fennix/object/LitObject.h"

class CLitActor;
class CLitPropLocation;
template <class T>
class CLitProp;
template <class T>
class CLitPropNumerical;

/// Hears where a camera actor stands and how it projects.
class CLitIObsCamera : public virtual CLitObject {
public:
    virtual void OnCameraLocationChanged(CLitActor* /*camera*/, CLitPropLocation* /*location*/) {}
    virtual void OnCameraProjectionChanged(CLitActor* /*camera*/, CLitProp<bool>* /*on*/) {}
    /// Of the view volume of a camera without perspective.
    virtual void OnCameraHeightChanged(CLitActor* /*camera*/,
                                       CLitPropNumerical<float>* /*height*/) {}
    virtual void OnCameraFovChanged(CLitActor* /*camera*/, CLitPropNumerical<float>* /*fov*/) {}
};

#pragma once

#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"

#include <map>
#include <vector>

class CLitMarker;
class CLitTrack;
/// By frame.
using CLitMarkerMap = std::map<std::int32_t, LitRef<CLitMarker>>;

/// Hears of time, tracks and markers. The sender is the object that caused the change.
class CLitIObsKeyframer : public virtual CLitObject {
public:
    /// Not while playing.
    virtual void OnTimeChanged(CLitObject* /*sender*/, float /*time*/) {}
    virtual void OnPlayTimeChanged(CLitObject* /*sender*/, float /*time*/) {}
    /// No tracks when all were cleared.
    virtual void OnTracksChanged(CLitObject* /*sender*/,
                                 const std::vector<CLitTrack*>& /*tracks*/) {}
    virtual void OnMarkersChanged(CLitObject* /*sender*/, const CLitMarkerMap& /*markers*/) {}
    virtual void OnPlayBegin(CLitObject* /*sender*/, float /*time*/) {}
    virtual void OnPlayEnd(CLitObject* /*sender*/, float /*time*/) {}
    /// The marker at or before the time; null when there is none. Not while playing.
    virtual void OnMarkerChanged(CLitObject* /*sender*/, const CLitMarker* /*marker*/) {}
    virtual void OnPlayMarkerChanged(CLitObject* /*sender*/, const CLitMarker* /*marker*/) {}
    virtual void OnFpsChanged(CLitObject* /*sender*/, std::uint32_t /*framesPerSecond*/) {}
    /// Animated objects have the values of a new time.
    virtual void OnObjectsUpdated(CLitObject* /*sender*/, float /*time*/) {}
};

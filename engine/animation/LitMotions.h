#pragma once

#include "engine/scene/tree/LitModifiable.h"

/// When the objects of an animation change, so that playback leaves those alone that rest.
class CLitMotions {
public:
    explicit CLitMotions(const CLitModifiableSet& objects);

    /// Appends the objects whose values may differ between two times, in either order.
    void GetMoving(float oldTime, float newTime, std::vector<LitRef<CLitModifiable>>& moving) const;

private:
    struct Motion {
        std::int32_t m_nFirst;
        std::int32_t m_nLast;
        CLitModifiable* m_pObject;
    };

    // Those of one object follow each other.
    std::vector<Motion> m_motions;
};

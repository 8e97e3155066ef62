#pragma once

#include "engine/animation/LitKeyMap.h"
#include "sgl/sglMatrix.h"

#include <map>

class CLitActor;
class CLitAssyGroup;
class CLitKAssyGroup;

/// How the animation of a document moves a group in it that stands for another document.
class LitProductMovement {
public:
    /// The animated document may itself be part of another one, by that group; null if it isn't.
    LitProductMovement(CLitKAssyGroup& product, const CLitAssyGroup* document);

    bool IsNone() const { return m_movements.empty(); }
    /// For a place of an annotation that goes along, by the keys or the value at rest that it has
    /// in the product. Null when the value isn't a place in space, or both are animated.
    LitRef<CLitKeyMap> Move(const CLitActor& annotation, const CLitKeyMap& keys) const;

private:
    /// By frame, from where the product rests.
    std::map<std::int32_t, sglMatrixf> m_movements;
};

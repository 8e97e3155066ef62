#pragma once

#include <cstdint>

/// Owners whose keys a query considers.
enum LitKeyOwnerKind : std::int32_t {
    /// All but the others.
    LIT_KEYS_OF_OBJECTS = 0,
    LIT_KEYS_OF_NAVIGATORS = 1,
    /// Inspection lenses and what draws in them.
    LIT_KEYS_OF_LENSES = 2,
    LIT_KEYS_OF_ALL = 3
};

/// Implemented by animated objects that aren't part of the scene.
class CLitIKeyOwner {
public:
    virtual LitKeyOwnerKind GetKeyOwnerKind() const = 0;

protected:
    ~CLitIKeyOwner() = default;
};

#pragma once

/// What encloses a node or a drawable.
class sglBound {
public:
    sglBound() = default;
    sglBound(const sglBound&) = default;
    sglBound& operator=(const sglBound&) = default;
    virtual ~sglBound() = default;

    /// Draws the bound as lines, in the current OpenGL matrix.
    virtual void draw() const = 0;
};

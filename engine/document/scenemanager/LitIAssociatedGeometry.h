#pragma once

class sglGeode;

/// An actor that refers to geometry which it doesn't show as its own. Documents store that, too.
class CLitIAssociatedGeometry {
public:
    /// May be null.
    virtual sglGeode* GetAssociatedGeometry() const = 0;

protected:
    ~CLitIAssociatedGeometry() = default;
};

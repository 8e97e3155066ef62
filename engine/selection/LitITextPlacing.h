#pragma once

/// A tool whose last click places a text that is then open for typing.
class LitITextPlacing {
public:
    /// The text hangs on the pointer, and looks as if one could type already.
    virtual bool IsPlacingText() const = 0;

protected:
    ~LitITextPlacing() = default;
};

#pragma once

/// A tool whose last click places a text that is then open for typing.
class LitITextPlacing {
public:
    /// The text hangs on the pointer, and looks as if one could type already.
    virtual bool IsPlacingText() const = 0;
    /// The placed text was ended with Return, or a command has made it go, since all of it was
    /// wiped. Until the next one, what people type is still meant for it.
    /// @{
    virtual void LoseText() = 0;
    virtual bool HasLostText() const = 0;
    /// @}

protected:
    ~LitITextPlacing() = default;
};

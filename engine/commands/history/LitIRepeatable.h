#pragma once

class CLitCommand;

/// A command that only gives things other values, or goes with one that does.
class LitIRepeatable {
public:
    /// Takes over what a later command of its kind has done, as if both had been one. That one
    /// isn't needed any more. False, and nothing changes, when it is something else.
    virtual bool Absorb(CLitCommand& later) = 0;

protected:
    ~LitIRepeatable() = default;
};

#pragma once

/// An actor whose text is laid out for the scale at which the paper is shown.
class CLitIPaperText {
public:
    /// The scale has changed. The caller updates the actor from its anchors, and its bound,
    /// afterwards.
    virtual void RefreshText() {}

protected:
    ~CLitIPaperText() = default;
};

#pragma once

class CLitViewport;

/// What viewports ask of the callout manager, which implements it.
class CLitICallouts {
public:
    /// Before a frame: the texts that stand on the paper follow the camera.
    virtual void PrepareTexts(CLitViewport& viewport) = 0;

protected:
    ~CLitICallouts() = default;
};

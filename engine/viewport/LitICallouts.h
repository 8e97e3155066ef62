#pragma once

class CLitViewport;

/// What viewports ask of the callout manager, which implements it.
class CLitICallouts {
public:
    /// Lays out the texts that keep clear of the model, before a frame on a zoomed or moved paper.
    virtual void PlaceCallouts(CLitViewport& viewport) = 0;

protected:
    ~CLitICallouts() = default;
};

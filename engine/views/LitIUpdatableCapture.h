#pragma once

class CLitCmdComposite;

/// An actor that shows a picture taken from a saved view.
class CLitIUpdatableCapture {
public:
    /// Takes the picture again; the viewport shows the same before and after. False when it
    /// couldn't be taken.
    virtual bool Update() = 0;
    /// The actor is being deleted by that step: a view that only feeds its picture goes with it.
    virtual void ReleaseView(CLitCmdComposite& step) = 0;

protected:
    ~CLitIUpdatableCapture() = default;
};

#pragma once

#include <vector>

class CLitAssyNode;
class CLitCmdComposite;

/// An actor that shows a picture taken from a saved view.
class CLitIUpdatableCapture {
public:
    /// Takes the picture again; the viewport shows the same before and after. False when it
    /// couldn't be taken.
    virtual bool Update() = 0;
    /// It lies on the sheet of the animation, and at the same place of all views to which such
    /// pictures lead.
    virtual bool LeadsOn() const = 0;
    /// That step deletes the actor and all the others: a view that only feeds their pictures goes
    /// with them.
    virtual void ReleaseView(CLitCmdComposite& step, const std::vector<CLitAssyNode*>& gone) = 0;

protected:
    ~CLitIUpdatableCapture() = default;
};

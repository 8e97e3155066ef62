#pragma once

/// What the document core tells the engine that aligns actors with magnets, which implements it.
class CLitIMagnetAligner {
public:
    /// Before each frame.
    virtual void Align() = 0;
    /// Something has appeared or gone: the next pass aligns again.
    virtual void Invalidate() = 0;
    /// Actors have been placed by something else.
    virtual void ResetAttachments() = 0;

protected:
    ~CLitIMagnetAligner() = default;
};

#pragma once

/// What the document core tells the engine that aligns actors with magnets, which implements it.
class CLitIMagnetAligner {
public:
    /// Actors have been placed by something else.
    virtual void ResetAttachments() = 0;

protected:
    ~CLitIMagnetAligner() = default;
};

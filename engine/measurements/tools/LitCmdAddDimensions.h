#pragma once

#include "engine/commands/history/LitCmdComposite.h"

class CLitActor;
class CLitBBox;
class CLitFrame;
class CLitVornic;

/// Adds the overall height, width and depth of some parts to the document, as one step.
class CLitCmdAddDimensions : public CLitCmdComposite {
public:
    explicit CLitCmdAddDimensions(CLitVornic& core);

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdAddDimensions); }

    /// One part is measured along its own axes, several together along the world's.
    void SetObjects(const std::vector<CLitActor*>& parts);
    /// There is nothing to measure.
    bool IsEmpty() const { return GetCommands().empty(); }

private:
    /// The box is given in the frame's coordinates. An extent of zero gets no dimension.
    std::vector<LitRef<CLitActor>> MakeBoxDimensions(const CLitBBox& box,
                                                     const CLitFrame& frame) const;

    CLitVornic& m_core;
};

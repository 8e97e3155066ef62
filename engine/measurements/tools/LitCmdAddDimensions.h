#pragma once

#include "engine/commands/history/LitCmdComposite.h"
#include "sgl/sglVec.h"

class CLitActor;
class CLitBBox;
class CLitFrame;
class CLitKAssyGroup;
class CLitVornic;

/// Adds the overall height, width and depth of some parts to the document, as one step.
class CLitCmdAddDimensions : public CLitCmdComposite {
public:
    explicit CLitCmdAddDimensions(CLitVornic& core);

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdAddDimensions); }

    /// One part is measured along its own axes, and the dimensions follow it; several together are
    /// measured along the world's, and the dimensions follow the group that holds them all.
    void SetObjects(const std::vector<CLitActor*>& parts);
    /// There is nothing to measure.
    bool IsEmpty() const { return GetCommands().empty(); }

private:
    /// From a corner of the box. Both are given in the frame, which has the origin of the owner
    /// that the dimensions follow. An extent of zero gets none.
    std::vector<LitRef<CLitActor>> MakeBoxDimensions(const CLitBBox& box, const sglVec3f& corner,
                                                     const CLitFrame& frame,
                                                     CLitKAssyGroup* owner) const;

    CLitVornic& m_core;
};

#pragma once

#include "sgl/base/sglFrustum.h"
#include "sgl/base/sglTimeStamp.h"
#include "sgl/nodes/sglGroup.h"
#include "sgl/state/sglStatelet.h"

#include <vector>

/// Root of a graph, with the state that everything has which no drawable asks otherwise for.
/// Build it after `sgl::initialize`.
class sglScene : public sglGroup {
public:
    using Statelets = std::vector<sglRef<sglStatelet>>;

    sglScene();
    ~sglScene() override;

    void print(std::ostream& stream, const std::string& indent) const override;
    sglScene* clone(unsigned mode) const override;
    void copyTo(sglScene& destination, unsigned mode) const;

    /// Brings everything below up to date for a frame, and frees what OpenGL holds in vain. The
    /// context that will draw is current.
    void update(const sglTimeStamp& time, int frameNumber);
    /// Updates to the next frame number, now.
    void nextFrame();

    using sglGroup::cull;
    /// Finds what lies in the frustum, given in the coordinates of the eye.
    template <typename T>
    void cull(sglCull<T>& traverser, const sglMatrix<T>& view, const sglFrustum<T>& frustum,
              const Statelets& overrides);

    const sglFrameStamp& getFrame() const { return m_frame; }

private:
    void createDefaultStatelets();

    Statelets m_defaultStatelets;
    sglFrameStamp m_frame;
};

#pragma once

#include "engine/paper/lens/LitDigRenderer.h"

/// Peels the nearest actors away: the depth is their share of all.
class CLitDigOnionSkin : public CLitDigRenderer {
public:
    using CLitDigRenderer::CLitDigRenderer;
    bool NeedsRayOrder() const override { return true; }

protected:
    void Render(CLitRenderer& renderer, sglView& view, const Actors& actors) override;
    std::size_t GetPeeledCount(std::size_t actors) const override;
};

/// Peels one actor more, and leaves ghosts of them: the nearer, the fainter.
class CLitDigXRay : public CLitDigOnionSkin {
public:
    using CLitDigOnionSkin::CLitDigOnionSkin;

protected:
    void Render(CLitRenderer& renderer, sglView& view, const Actors& actors) override;
    std::size_t GetPeeledCount(std::size_t actors) const override;
};

#pragma once

#include "sgl/draw/sglDepthSplit.h"

class CLitRC;

/// While this lives, surfaces that one can see through cover each other as they lie in the scene,
/// wherever that is drawn to a frame buffer. The context may be null.
class LitSeeThroughDepth : public sglDepthTarget {
public:
    explicit LitSeeThroughDepth(CLitRC* rc);
    ~LitSeeThroughDepth() override;
    LitSeeThroughDepth(const LitSeeThroughDepth&) = delete;
    LitSeeThroughDepth& operator=(const LitSeeThroughDepth&) = delete;

    bool begin() override;
    unsigned end() override;

private:
    CLitRC* const m_pRC;
    sglDepthTarget* const m_pOuter;
};

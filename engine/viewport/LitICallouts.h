#pragma once

#include <QRectF>

#include <vector>

class CLitActor;
class CLitViewport;

/// A text as a viewport shows it, in pixels.
struct LitSeenText {
    const CLitActor* m_pText;
    /// What moves and grows with the picture: a point, unless the sheet says how large the text is.
    QRectF m_anchor;
    QRectF m_box;
};

/// What viewports ask of the callout manager, which implements it.
class CLitICallouts {
public:
    /// Before a frame: the texts that stand on the paper follow the camera.
    virtual void PrepareTexts(CLitViewport& viewport) = 0;
    /// The texts that stay where they have been put.
    virtual std::vector<LitSeenText> FindFreeTexts(const CLitViewport& viewport) const = 0;

protected:
    ~CLitICallouts() = default;
};

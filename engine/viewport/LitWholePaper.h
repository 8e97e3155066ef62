#pragma once

#include "engine/viewport/LitViewport.h"

/// While it lives, whatever is placed on the viewport's sheet is where it is when the sheet fills
/// the window.
class LitWholePaper {
public:
    explicit LitWholePaper(CLitViewport& viewport)
        : m_viewport(viewport), m_shown(viewport.GetPaperRect()) {
        const auto [panX, panY] = viewport.GetSeenPan();
        QRectF whole({}, m_shown.size() / viewport.GetSeenZoom());
        whole.moveCenter(m_shown.center() - QPointF(panX, panY));
        viewport.SetPaperRect(whole);
    }
    ~LitWholePaper() { m_viewport.SetPaperRect(m_shown); }
    LitWholePaper(const LitWholePaper&) = delete;
    LitWholePaper& operator=(const LitWholePaper&) = delete;

private:
    CLitViewport& m_viewport;
    const QRectF m_shown;
};

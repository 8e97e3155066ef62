#pragma once

#include "Fennix/object/LitRef.h"
#include "Fennix/values/LitColor.h"

#include <QString>

#include <cstdint>

class CLitTexture;
class CLitViewport;
class QPointF;

/// Replaces a viewport's picture by a progress screen during work that the user waits for: logo,
/// bar, percentage, message and the product's notice. The viewport shows its scene again with its
/// next picture.
class CLitGLProgressBar {
public:
    /// Null shows nothing.
    explicit CLitGLProgressBar(CLitViewport* viewport);
    virtual ~CLitGLProgressBar();
    CLitGLProgressBar(const CLitGLProgressBar&) = delete;
    CLitGLProgressBar& operator=(const CLitGLProgressBar&) = delete;

    /// May be called as often as one likes: all bars together draw at most five times a second, and
    /// skip steps below 5 %, but always show the end of what they have begun. True when it drew.
    /// The fraction is 0 while nobody knows how much there is to do.
    /// An empty message stands for "Loading".
    bool Draw(float fraction, const QString& message = {});

    /// Of all bars; hosts may change them.
    /// @{
    static inline CLitColor s_backgroundColor{255, 255, 255};
    static inline CLitColor s_textColor{0, 0, 64};
    /// @}

protected:
    /// Milliseconds of a steady clock.
    virtual std::int64_t GetTime() const;

private:
    bool IsDue(float fraction);
    void Paint(const QString& message);
    void DrawLogo(const QPointF& bottomCenter);
    void DrawBar(const QPointF& center) const;

    /// Of all bars together: what moves goes on in the next bar.
    static inline unsigned s_nPicture = 0;

    const LitRef<CLitViewport> m_viewport;
    float m_fFraction = 0;
    bool m_bShown = false;
    LitRef<CLitTexture> m_logo;
};

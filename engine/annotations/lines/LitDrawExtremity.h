#pragma once

#include "engine/annotations/lines/LitLineEnd.h"
#include "engine/scene/drawn/LitDrawComponent.h"

/// A line end or motif as a component of its own: in a composite actor's geode, and in vector
/// output. To draw one in passing, LitLineEnd is enough.
class CLitDrawExtremity : public CLitDrawComponent, public LitLineEnd {
public:
    explicit CLitDrawExtremity(const LitLineEnd& end = {});

    std::size_t GetObjectSize() const override { return sizeof(CLitDrawExtremity); }
    CLitDrawExtremity* Clone() const override;
    void CopyFrom(const CLitModifiable& source) override;
    void GetModifiers(CLitModifierList& list, bool all) override;

    /// A fixed box: the real extent depends on the view.
    void computeBound() override;
    void drawImpl(const sglTexCoordList& texCoords) override;
    /// Replaces the segments by the outline, in the camera's coordinates.
    void Vectorize(Segments& segments, const CLitFrame& frame, CLitDC* dc) override;

    void SetAltShape(std::int32_t shape);

    /// Vector output leaves the shape in its frame's XY plane.
    bool m_bKeepFrame = false;
    /// Vector output shows it where it is in sight, and where geometry hides it.
    bool m_bShownVisible = true, m_bShownHidden = true;
    /// The second look, of a motif of a back line; its orientation then counts.
    /// @{
    bool m_bUseAltFacing = false;
    bool m_bAltFaceViewer = false;
    std::int32_t m_nAltShape = LIT_END_BOLD_ARROW;
    float m_fAltSize = 30.0f;
    CLitColor m_altColor{0, 0, 0, 255};
    /// @}

private:
    bool IsFacingViewer() const { return m_bUseAltFacing ? m_bAltFaceViewer : m_bFaceViewer; }
};

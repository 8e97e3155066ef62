#pragma once

#include "engine/annotations/leaders/LitLeader.h"

#include <optional>

class CLitPropEnum;

/// Carries one leader, or the bracket of a measurement, into vector output. It draws nothing on the
/// screen.
class CLitDrawAttach : public CLitDrawComponent {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitDrawAttach); }
    CLitDrawAttach* Clone() const override;
    void GetModifiers(CLitModifierList& list, bool all) override;
    LitRef<CLitIModifier> MakeAttachKindModifier();
    void SetAttachKind(CLitPropEnum* property);

    /// Of a leader in window coordinates only the end is a point of the component.
    void SetLeader(const LitLeader& leader, const CLitDrawLineStyle& style);
    /// Null before it has one.
    const LitLeader* GetLeader() const { return m_leader ? &*m_leader : nullptr; }
    const CLitDrawLineStyle& GetLineStyle() const { return *m_lineStyle; }

    void computeBound() override;
    /// In the camera's coordinates.
    void Vectorize(Segments& segments, const CLitFrame& frame, CLitDC* dc) override;

private:
    std::optional<LitLeader> m_leader;
    LitValue<CLitDrawLineStyle> m_lineStyle;
};

/// Moves a point along the line of sight. `eye` is the camera's frame in the point's coordinates.
sglVec3f MoveTowardViewer(const sglVec3f& point, const CLitFrame& eye, bool perspective,
                          float distance);

#pragma once

#include "engine/annotations/leaders/LitLeader.h"

#include <variant>

class CLitPropEnum;

/// Carries one leader, or the bracket of a measurement, into vector output. It draws nothing on the
/// screen.
class CLitDrawAttach : public CLitDrawComponent {
public:
    /// Lines lead from the first point to the second and third, and from the last two to the
    /// second.
    using Bracket = std::array<sglVec3f, 5>;

    std::size_t GetObjectSize() const override { return sizeof(CLitDrawAttach); }
    CLitDrawAttach* Clone() const override;
    void GetModifiers(CLitModifierList& list, bool all) override;
    LitRef<CLitIModifier> MakeAttachKindModifier();
    void SetAttachKind(CLitPropEnum* property);

    /// Of a leader in window coordinates only the end is a point of the component.
    void SetLeader(const LitLeader& leader, const CLitDrawLineStyle& style);
    void SetBracket(const Bracket& points, const CLitDrawLineStyle& style);
    /// Null while it carries something else.
    const LitLeader* GetLeader() const { return std::get_if<LitLeader>(&m_shape); }
    const CLitDrawLineStyle& GetLineStyle() const { return *m_lineStyle; }

    void computeBound() override;
    /// In the camera's coordinates.
    void Vectorize(Segments& segments, const CLitFrame& frame, CLitDC* dc) override;

private:
    std::variant<std::monostate, LitLeader, Bracket> m_shape;
    LitValue<CLitDrawLineStyle> m_lineStyle;
};

/// Moves a point along the line of sight. `eye` is the camera's frame in the point's coordinates.
sglVec3f MoveTowardViewer(const sglVec3f& point, const CLitFrame& eye, bool perspective,
                          float distance);

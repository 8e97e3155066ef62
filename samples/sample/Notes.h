#pragma once

#include "samples/sample/GearMotor.h"
#include "sgl/sglVec.h"

class CLitActor;
class CLitText;

/// Puts texts on parts as they lie now. Each is hidden until a view shows it.
class Notes {
public:
    explicit Notes(CLitVornic& core) : m_core(core) {}

    /// A numbered callout on the first of the parts for each line of the bill of materials, where
    /// it is seen from that side.
    std::vector<CLitActor*> AddCallouts(const std::vector<CLitActor*>& parts, const sglVec3f& side);
    /// On the point of the part that lies farthest towards `side`, and `offset` away from it. The
    /// text may name the part's properties.
    CLitActor* AddLabel(const GearMotor::Node& part, const QString& text, const sglVec3f& side,
                        const sglVec3f& offset);
    /// The sizes that a machine's builder needs: its length and diameter, and those of its shaft.
    std::vector<CLitActor*> AddMainDimensions(const GearMotor& motor);

private:
    void Attach(CLitText& text, CLitActor& part, const sglVec3f& side, const QString& name);
    void Enter(CLitText& text);

    CLitVornic& m_core;
    int m_nTexts = 0;
};

#pragma once

#include "engine/annotations/lines/LitDrawLineStyle.h"
#include "engine/scene/drawn/LitDrawComponent.h"

/// How a label is joined to the point that it annotates ("Text.DrawAnchor").
enum LitAttachKind : std::int32_t {
    LIT_ATTACH_NONE = 0,
    /// A line that ends in a yellow dot.
    LIT_ATTACH_MODEL = 1,
    /// A line that ends in a red dot.
    LIT_ATTACH_VERTEX = 2,
    /// A wedge that fades towards the label.
    LIT_ATTACH_GRADIENT_TOOLTIP = 3,
    LIT_ATTACH_TOOLTIP = 4,
    LIT_ATTACH_LINE = 5,
    /// A line through two points that the user places.
    LIT_ATTACH_USER = 6,
    /// One straight line from the label's outline.
    LIT_ATTACH_SIMPLE = 7,
    /// A curved tail.
    LIT_ATTACH_ARC_TOOLTIP = 8
};

/// Base of the drawables that have a leader: texts, measurements and 2D widgets. CLitModifierAttach
/// offers these members as properties of the actor.
class CLitDrawModifierAttach : public CLitDrawComponent {
public:
    CLitDrawModifierAttach();

    void CopyFrom(const CLitModifiable& source) override;

    /// The leader is a line whose end has a shape of the user's choice.
    bool HasLeaderShape() const {
        return m_nAttachKind == LIT_ATTACH_LINE || m_nAttachKind == LIT_ATTACH_USER ||
               m_nAttachKind == LIT_ATTACH_SIMPLE;
    }

    /// LitAttachKind.
    std::int32_t m_nAttachKind = LIT_ATTACH_NONE;
    /// Of the leader, with its end shape and curvature.
    LitValue<CLitDrawLineStyle> m_lineStyle;
    /// The two points of a LIT_ATTACH_USER leader ("Text.Position.Middle", "Text.Position.Center"),
    /// in the drawable's coordinates.
    sglVec3f m_positionMiddle{0, 0, 0};
    sglVec3f m_positionCenter{-10, 0, 0};
};

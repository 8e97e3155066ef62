#pragma once

#include "engine/selection/LitQuery.h"

#include <QPoint>

#include <array>

class CLitActorBBox;
class CLitVornic;

/// Draws boxes: between two clicked points, over a level rectangle and a height when the second
/// click is made with Alt, or around the part that is clicked with Alt.
class CLitQueryActorBBox : public CLitQuery {
public:
    using Corners = std::array<sglVec3f, 2>;

    CLitQueryActorBBox();

    /// Puts a numbered box into the document, as one step to undo.
    static LitRef<CLitActorBBox> AddBox(CLitVornic& core, const Corners& corners);

    void Reset() override;
    bool StepBack() override;
    void OnClickOther(const LitPick& pick) override;
    Preview OnHoverOther(const LitPick& pick) override;
    bool WantsCurve(const LitMouse&) const override { return false; }

private:
    enum Step { FIRST_CORNER, SECOND_CORNER, HEIGHT };

    void UpdatePrompt(bool isAltHeld);
    /// Moves the corner that is being placed.
    void Aim(const LitPick& pick);
    static sglVec3f FindHeight(const LitPick& pick, const Corners& base);

    Step m_nStep = FIRST_CORNER;
    /// The pixel of the last click.
    QPoint m_pressed;
    Corners m_corners;
    LitRef<CLitActorBBox> m_preview;
};

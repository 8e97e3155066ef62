#pragma once

#include "engine/measurements/tools/LitQueryCreation.h"
#include "engine/selection/LitITextPlacing.h"

class CLit2dWidgetPanel;
class CLitLink;

/// Contents of a label with one leader.
enum class LitLabelMode : std::int32_t { COORDINATES = 0, CURVE_LENGTH = 4, LABEL = 5, GDT = 6 };

/// Makes a label with two clicks: on what it points at, and where its text goes.
class CLitQueryText1Point : public CLitQueryCreation, public LitITextPlacing {
public:
    explicit CLitQueryText1Point(LitLabelMode mode);

    LitLabelMode GetMode() const { return m_nMode; }
    bool IsPlacingText() const override;
    void LoseText() override { m_bTextLost = true; }
    bool HasLostText() const override { return m_bTextLost && m_references.empty(); }
    static LitRef<CLitText> BuildLabel(const LitPlacement& placement, const LitReference& target,
                                       LitLabelMode mode);

    /// A 2D text that points at a pixel of the panel; in paper space when the panel is.
    static LitRef<CLitText> BuildPanelLabel(const LitPlacement& placement, CLit2dWidgetPanel& panel,
                                            const QPoint& target);

private:
    std::optional<LitReference> FindCandidate(const LitPick& pick) const override;
    bool TakesWidgets() const override { return m_nMode == LitLabelMode::LABEL; }
    LitRef<CLitActor> Build(const LitPlacement& placement, LitReferences references) const override;
    /// The text of a new label is only proposed: it is open for typing.
    void OnCommitted(const LitPick& pick, LitReferences references, CLitActor& label) override;

    LitLabelMode m_nMode;
    bool m_bTextLost = false;
};

/// A blue text at the pixel that carries the link and points at a point of the world; when
/// `anchored`, that point follows the actor, which may be null. The caller puts it into the
/// document. Null without a viewport that has one.
LitRef<CLitText> CreateLinkText(CLitViewport* viewport, CLitActor* actor, const QPoint& pixel,
                                const sglVec3f& point, const CLitLink& link, bool anchored);

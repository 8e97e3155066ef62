#pragma once

#include "engine/measurements/tools/LitQueryCreation.h"

// The tools that measure between points.

/// The distance of two points; with Alt held, centres of arcs are picked instead.
class CLitQueryQuotationBetweenPoints : public CLitQueryLinked {
public:
    CLitQueryQuotationBetweenPoints();

    static LitRef<CLitQuotation> BuildQuotation(const LitPlacement& placement,
                                                LitReferences points);

private:
    std::optional<LitReference> FindCandidate(const LitPick& pick) const override;
    bool Accepts(const LitReference& candidate) const override;
    LitRef<CLitActor> Build(const LitPlacement& placement, LitReferences points) const override;
    std::size_t GetChainedIndex() const override { return 1; }
};

/// The angle at the first of three points.
class CLitQueryQuotationAngle : public CLitQueryCreation {
public:
    CLitQueryQuotationAngle();

    static LitRef<CLitQuotation> BuildQuotation(const LitPlacement& placement,
                                                LitReferences points);

private:
    std::optional<LitReference> FindCandidate(const LitPick& pick) const override;
    bool Accepts(const LitReference& candidate) const override;
    LitRef<CLitActor> Build(const LitPlacement& placement, LitReferences points) const override;
};

/// The length of the arc from the first vertex to the second by way of the third; with Alt held,
/// that of a round edge.
class CLitQueryQuotationArc : public CLitQueryCreation {
public:
    CLitQueryQuotationArc();

    /// Of three points, or of the arc that comes last. Null for points on a line.
    static LitRef<CLitQuotation> BuildQuotation(const LitPlacement& placement,
                                                LitReferences references);

private:
    std::optional<LitReference> FindCandidate(const LitPick& pick) const override;
    bool IsComplete(LitReferences references) const override;
    LitRef<CLitActor> Build(const LitPlacement& placement, LitReferences references) const override;
    LitToolText GetPrompt(LitReferences fixed, const LitReference* candidate) const override;
};

/// The radius or the diameter of the circle through three vertices of one actor.
class CLitQueryQuotationRadius3Points : public CLitQueryCreation {
public:
    explicit CLitQueryQuotationRadius3Points(bool radiusMode);

    bool IsRadiusMode() const { return m_bRadiusMode; }
    /// The one that has the first point: the others have to lie on it, too.
    CLitActor* GetHighlightedActor(CLitActor* picked) const override;

private:
    std::optional<LitReference> FindCandidate(const LitPick& pick) const override;
    bool Accepts(const LitReference& candidate) const override { return candidate.GetActor(); }
    LitRef<CLitActor> Build(const LitPlacement& placement, LitReferences points) const override;
    QPoint GetPreviewPixel(const LitPick& pick, LitReferences points) const override;
    void PrepareStep(const LitPick& pick) override;

    bool m_bRadiusMode;
};

/// The snapped point of an actor; with Alt held, nothing but the centre of an arc or the origin of
/// a coordinate system.
std::optional<LitReference> FindPointOrCenter(const LitPick& pick);

/*
 * Tools that turn picked edges into a length, a diameter, a radius or the distance of a point from
 * a line. The tools for one edge share a base that seeks a line or an arc, as the derived
 * constructor tells it, and that places the preview's label; a derived tool adds how its
 * measurement is built. The tool for a line and a point stands on the linked base instead, so that
 * its line can carry over to the next measurement.
 */
#pragma once

#include "engine/measurements/tools/LitQueryCreation.h"

// The tools that measure recognised edges.

/// Base of the tools that measure one edge.
class CLitQueryQuotationEdge : public CLitQueryCreation {
public:
    // The edge itself is the reference here, so curves are needed without Alt too.
    bool WantsCurve(const LitMouse&) const override { return true; }
    bool UsesPreviewHighlight() const override { return true; }

protected:
    /// Of lines or of arcs.
    explicit CLitQueryQuotationEdge(LitReference::Shape shape);

private:
    std::optional<LitReference> FindCandidate(const LitPick& pick) const override;
    // Expects at least one reference, as it reads the first without a test.
    QPoint GetPreviewPixel(const LitPick& pick, LitReferences edge) const override;

    // Set once by the constructor; it has to agree with what BuildQuotation of the derived class
    // expects, a line or an arc.
    LitReference::Shape m_nShape;
};

class CLitQueryQuotationLinear : public CLitQueryQuotationEdge {
public:
    CLitQueryQuotationLinear() : CLitQueryQuotationEdge(LitReference::LINE) {}

    // Static, so that the tool for a line and a point can show the length without an object of
    // this class.
    static LitRef<CLitQuotation> BuildQuotation(const LitPlacement& placement,
                                                const LitReference& line);

private:
    // One reference is complete for this tool, so the first is all that is read.
    LitRef<CLitActor> Build(const LitPlacement& placement, LitReferences edge) const override {
        return BuildQuotation(placement, edge[0]);
    }
};

class CLitQueryQuotationDiameter : public CLitQueryQuotationEdge {
public:
    CLitQueryQuotationDiameter() : CLitQueryQuotationEdge(LitReference::ARC) {}

    static LitRef<CLitQuotation> BuildQuotation(const LitPlacement& placement,
                                                const LitReference& arc);

private:
    LitRef<CLitActor> Build(const LitPlacement& placement, LitReferences edge) const override {
        return BuildQuotation(placement, edge[0]);
    }
};

class CLitQueryQuotationRadius : public CLitQueryQuotationEdge {
public:
    CLitQueryQuotationRadius() : CLitQueryQuotationEdge(LitReference::ARC) {}

    static LitRef<CLitQuotation> BuildQuotation(const LitPlacement& placement,
                                                const LitReference& arc);

private:
    LitRef<CLitActor> Build(const LitPlacement& placement, LitReferences edge) const override {
        return BuildQuotation(placement, edge[0]);
    }
};

/// The distance of a point from a straight edge.
class CLitQueryQuotationLinePoint : public CLitQueryLinked {
public:
    CLitQueryQuotationLinePoint();

    /// Always: whether a line is sought may depend on keys that the tool hasn't seen yet.
    bool WantsCurve(const LitMouse&) const override { return true; }

private:
    // Seeks a line while nothing is fixed, and a point after that; this order sets the meaning of
    // the indices in Build.
    std::optional<LitReference> FindCandidate(const LitPick& pick) const override;
    // Expects the line at index 0 and the point at index 1.
    LitRef<CLitActor> Build(const LitPlacement& placement, LitReferences references) const override;
    LitRef<CLitActor> BuildPartial(const LitPick& pick, LitReferences line) const override;
};

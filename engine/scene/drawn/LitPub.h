#pragma once

#include "engine/scene/actor/LitActor.h"

struct FramedComponent;

/// Base of what is published over the product instead of being part of it: texts, measurements,
/// curves, marks, cameras, widgets. White, and drawn in the order in which it stands.
class CLitPub : public CLitActor {
public:
    explicit CLitPub(CLitVornic* core);
    CLitPub(const CLitPub& other);

    std::size_t GetObjectSize() const override { return sizeof(CLitPub); }
    CLitPub* Clone() const override { return new CLitPub(*this); }
    std::uint32_t GetKinds() const override { return LIT_KIND_PUBLICATION; }
    void CopyFrom(const CLitModifiable& source) override;

    /// A geode, drawables and anchors of its own, copied from the source's.
    virtual void BuildGeode(const CLitActor& source);
    /// Appends the drawable components with their places, for vector output.
    virtual void GetFramedComponents(std::vector<FramedComponent>&) {}
    /// Drawn over everything: a drawable ignores the depth.
    virtual bool IsStayOnTop() const;
    /// Vector output hides its lines behind geometry when one of these holds.
    /// @{
    virtual bool IsDepthTested() const { return false; }
    virtual bool HasDepthTestedLines() const { return false; }
    /// @}

    /// Measured in parts of the view, or of the paper.
    bool IsPublished() const override { return m_bRelative; }

protected:
    bool m_bRelative = true;
};

#pragma once

#include "engine/annotations/redlines/LitRedline.h"

class CLitDrawLineStyle;
class CLitDrawRLCircle;

/// A circle around a region of interest. Dragging it changes its radius; its centre, anchor 0, is
/// the handle that moves it. Its drawable keeps all values.
class CLitRLCircle : public CLitRedline {
public:
    using CLitRedline::CLitRedline;

    std::size_t GetObjectSize() const override { return sizeof(CLitRLCircle); }
    CLitRLCircle* Clone() const override;
    std::uint32_t GetKinds() const override {
        return CLitRedline::GetKinds() | LIT_KIND_REDLINE_CIRCLE;
    }

    /// These may be null.
    /// @{
    CLitDrawRLCircle* GetDrawable() const;
    CLitDrawLineStyle* GetLineStyle() const;
    /// @}
    /// The sign is dropped.
    void SetRadius(float radius);

    CLitColor GetMarkColor() const override;
    void SetMarkColor(const CLitColor& color) override;
    void GetFramedComponents(std::vector<FramedComponent>& list) override;
    void GetModifiers(CLitModifierList& list, bool all) override;
    LitRef<CLitIModifier> FindModifier(std::int32_t id, bool all) override;

protected:
    void BeginDrag() override { m_drag.Begin({u"Actor.Radius"}); }
    void DragBody(CLitViewport& viewport, const QPoint& press, const QPoint& current) override;
    void DragHandle(const CLitAnchor& handle, bool dropped) override;
};

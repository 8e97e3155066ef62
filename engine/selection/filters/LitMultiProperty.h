/*
 * Lets one property stand in for another by passing calls on to it. Getters answer from the
 * wrapped property or, while there is none, with a fixed default; setters go through Forward,
 * which then does nothing. What is set before SetWrapped is therefore lost, not kept for later.
 */
#pragma once

#include "Fennix/property/LitProperty.h"

/// A property that stands for another one, whose name, label and flags it shows as its own. Its id
/// stays the one it was built with.
class CLitMultiProperty : public CLitProperty {
public:
    using CLitProperty::CLitProperty;

    CLitProperty* GetWrapped() const { return m_wrapped.get(); }
    // Keeps a reference, not a copy: the setters below change the wrapped property itself, for
    // whoever else holds it. Null unwraps.
    void SetWrapped(const LitRef<CLitProperty>& property) { m_wrapped = property; }

    /// "Unknown" while it wraps nothing.
    const QString& GetName() const override;
    QString GetLabel() const override { return m_wrapped ? m_wrapped->GetLabel() : QString(); }
    // With nothing wrapped, this and the next three flags are true, while ShouldSave is false, so
    // an empty wrapper isn't marked for saving.
    bool IsChanged() const override { return !m_wrapped || m_wrapped->IsChanged(); }
    bool IsAnimatable() const override { return !m_wrapped || m_wrapped->IsAnimatable(); }
    bool IsMergeable() const override { return !m_wrapped || m_wrapped->IsMergeable(); }
    bool IsVisible() const override { return !m_wrapped || m_wrapped->IsVisible(); }
    bool ShouldSave() const override { return m_wrapped && m_wrapped->ShouldSave(); }
    std::uint16_t GetOrder() const override { return m_wrapped ? m_wrapped->GetOrder() : 0; }
    std::int32_t GetGroup() const override { return m_wrapped ? m_wrapped->GetGroup() : 0; }
    std::uint8_t GetMarks() const override { return m_wrapped ? m_wrapped->GetMarks() : 0; }

    void Dump() const override { Forward(&CLitProperty::Dump); }
    void SetLabelId(std::int32_t id) override { Forward(&CLitProperty::SetLabelId, id); }
    void SetLabel(const QString& text) override { Forward(&CLitProperty::SetLabel, text); }
    void SetChanged(bool on) override { Forward(&CLitProperty::SetChanged, on); }
    void SetAnimatable(bool on) override { Forward(&CLitProperty::SetAnimatable, on); }
    void SetMergeable(bool on) override { Forward(&CLitProperty::SetMergeable, on); }
    void SetVisible(bool on) override { Forward(&CLitProperty::SetVisible, on); }
    void SetSave(bool on) override { Forward(&CLitProperty::SetSave, on); }
    void SetOrder(std::uint16_t order) override { Forward(&CLitProperty::SetOrder, order); }
    void SetGroup(std::int32_t group) override { Forward(&CLitProperty::SetGroup, group); }
    void SetMarks(std::uint8_t marks) override { Forward(&CLitProperty::SetMarks, marks); }

private:
    // Calling through the member pointer still dispatches virtually, so an override in the wrapped
    // class runs. It is const so that Dump can use it; the setters may too, since the constness of
    // the wrapper doesn't extend to the property it refers to.
    template <class Method, class... Arguments>
    void Forward(Method method, const Arguments&... arguments) const {
        if (m_wrapped) (m_wrapped.get()->*method)(arguments...);
    }

    LitRef<CLitProperty> m_wrapped;
};

// GetName returns a reference, so the fallback must outlive the call; hence the static string.
inline const QString& CLitMultiProperty::GetName() const {
    static const QString s_unknown = QStringLiteral("Unknown");
    return m_wrapped ? m_wrapped->GetName() : s_unknown;
}

#pragma once

#include "Fennix/property/LitInterpolators.h"
#include "Fennix/property/LitProp.h"

/// A number with limits and a kind of quantity, for the property grid, which converts it into the
/// document's unit of that kind.
template <class T>
class CLitPropNumerical : public CLitProp<T> {
public:
    explicit CLitPropNumerical(QStringView name) : CLitProp<T>(name) {}
    explicit CLitPropNumerical(std::int32_t id) : CLitProp<T>(id) {}

    std::size_t GetObjectSize() const override { return sizeof(CLitPropNumerical); }
    CLitPropNumerical* Clone() const override { return new CLitPropNumerical(*this); }
    CLitInterpolator* CreateInterpolator(int type) const override {
        return LitInterpolators<CLitPropNumerical>::Create(type);
    }

    T GetMinimum() const { return T(this->GetTraits().m_dMinimum); }
    T GetMaximum() const { return T(this->GetTraits().m_dMaximum); }
    /// The limits apply. Values outside them are still accepted: they guide editors.
    bool IsLimited() const { return this->GetTraits().m_bLimited; }
    void SetRange(T minimum, T maximum, bool limited) {
        LitPropTraits traits = this->GetTraits();
        traits.m_dMinimum = double(minimum);
        traits.m_dMaximum = double(maximum);
        traits.m_bLimited = limited;
        this->SetTraits(traits);
    }

    /// Numbered as the kinds of CLitUnit; 5, a plain number, in a new property.
    std::int32_t GetUnitType() const { return this->GetTraits().m_nUnitType; }
    void SetUnitType(std::int32_t type) {
        LitPropTraits traits = this->GetTraits();
        traits.m_nUnitType = type;
        this->SetTraits(traits);
    }
    /// Tells what may be typed behind a plain number.
    LitPlainUnit GetPlainUnit() const { return this->GetTraits().m_plainUnit; }
    void SetPlainUnit(LitPlainUnit unit) {
        LitPropTraits traits = this->GetTraits();
        traits.m_plainUnit = unit;
        this->SetTraits(traits);
    }

    /// Like CopyFrom and IsSameValue, with the limits and the kind of quantity.
    void CopyNumerical(const CLitPropNumerical& source) {
        this->CopyFrom(source);
        this->SetTraits(source.GetTraits());
    }
    bool IsSameNumerical(const CLitPropNumerical& other) const {
        const LitPropTraits &a = this->GetTraits(), &b = other.GetTraits();
        return this->IsSameValue(other) && a.m_bLimited == b.m_bLimited &&
               a.m_dMinimum == b.m_dMinimum && a.m_dMaximum == b.m_dMaximum &&
               this->HasUnitOf(other);
    }
};

/// A byte, a share of 255 such as an opacity unless its owner says otherwise.
class CLitPropUChar : public CLitPropNumerical<std::uint8_t> {
public:
    explicit CLitPropUChar(QStringView name) : CLitPropNumerical(name) { BeShare(); }
    explicit CLitPropUChar(std::int32_t id) : CLitPropNumerical(id) { BeShare(); }

    std::size_t GetObjectSize() const override { return sizeof(CLitPropUChar); }
    CLitPropUChar* Clone() const override { return new CLitPropUChar(*this); }

private:
    void BeShare() {
        SetTraits({.m_bLimited = true, .m_plainUnit = LitPlainUnit::ByteShare, .m_dMaximum = 255});
    }
};

extern template class CLitPropNumerical<std::uint8_t>;
extern template class CLitPropNumerical<std::int32_t>;
extern template class CLitPropNumerical<std::uint32_t>;
extern template class CLitPropNumerical<CLitLong>;
extern template class CLitPropNumerical<CLitULong>;
extern template class CLitPropNumerical<float>;
extern template class CLitPropNumerical<double>;

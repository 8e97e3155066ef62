#pragma once

#include "engine/selection/filters/LitOperator.h"
#include "Fennix/meta/LitMetaPropertyDef.h"
#include "Fennix/property/LitCmp.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropDateTime.h"
#include "Fennix/property/LitPropLogFont.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <compare>

/// Whether a value that stands in this order to the reference passes a comparison of that kind.
/// What is unordered passes only the tests for difference.
inline bool LitPassesComparison(LitOperatorKind kind, std::partial_ordering order) {
    switch (kind) {
    case LIT_OPERATOR_EQUAL:
    case LIT_OPERATOR_STRICTEQUAL:
        return std::is_eq(order);
    case LIT_OPERATOR_DIFF:
    case LIT_OPERATOR_STRICTDIFF:
        return std::is_neq(order);
    case LIT_OPERATOR_SUP:
        return std::is_gt(order);
    case LIT_OPERATOR_SUPEQUAL:
        return std::is_gteq(order);
    case LIT_OPERATOR_INF:
        return std::is_lt(order);
    case LIT_OPERATOR_INFEQUAL:
        return std::is_lteq(order);
    default:
        assert(!"not a comparison");
        return false;
    }
}

/// Compares values of type T by their order or, where they have none, for equality.
template <class T>
class CLitOpValue final : public CLitOperator {
public:
    using CLitOperator::CLitOperator;

    CLitOpValue* Clone() const override { return new CLitOpValue(*this); }

    bool IsComplete() const override {
        return GetValued<CLitProp<T>>(LIT_REFERENCE) && GetValued<CLitProp<T>>(LIT_TESTED);
    }
    bool Test() const override {
        assert(IsComplete());
        return LitPassesComparison(GetKind(),
                                   Compare(GetValued<CLitProp<T>>(LIT_TESTED)->GetValue(),
                                           GetValued<CLitProp<T>>(LIT_REFERENCE)->GetValue()));
    }

private:
    // Rather than computed.
    bool IsEntered() const {
        return std::is_same_v<T, double> ||
               IsMetaPropertyName(GetOperand(LIT_REFERENCE)->GetName());
    }

    std::partial_ordering Compare(const T& value, const T& reference) const {
        using Order = std::partial_ordering;
        if constexpr (std::is_floating_point_v<T>) {
            // The single-precision number, for doubles too.
            T tolerance = 1e-5f;
            // People enter small numbers, too: 0.000002 is neither 0.000001 nor zero.
            if (IsEntered()) tolerance *= std::min(std::abs(reference), T(1));
            return CLitCmp<T>(tolerance).IsEqual(value, reference) ? Order::equivalent
                                                                   : value <=> reference;
        } else if constexpr (std::is_same_v<T, CLitColor>) {
            return value.IsEqualRGB(reference) ? Order::equivalent : Order::unordered;
        } else if constexpr (std::is_same_v<T, CLitLogFont>) {
            return value == reference ? Order::equivalent : Order::unordered;
        } else if constexpr (std::is_same_v<T, QDateTime>) {
            if (value.isValid() && reference.isValid()) return reference.msecsTo(value) <=> 0;
            return value.isNull() && reference.isNull() ? Order::equivalent : Order::unordered;
        } else {
            return std::int64_t(value) <=> std::int64_t(reference);
        }
    }
};

template <class T>
using CLitOpNumerical = CLitOpValue<T>;
using CLitOpBool = CLitOpValue<bool>;
/// Opacity isn't compared.
using CLitOpColor = CLitOpValue<CLitColor>;
using CLitOpLogFont = CLitOpValue<CLitLogFont>;
using CLitOpTime = CLitOpValue<QDateTime>;

/// Asks only whether the object has the property.
class CLitOpPropertyFound final : public CLitOperator {
public:
    using CLitOperator::CLitOperator;

    CLitOpPropertyFound* Clone() const override { return new CLitOpPropertyFound(*this); }

    bool IsComplete() const override { return GetValued<CLitProperty>(LIT_REFERENCE); }
    bool Test() const override { return GetOperand(LIT_TESTED); }
};

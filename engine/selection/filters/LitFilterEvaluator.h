#pragma once

#include "Fennix/object/LitRef.h"

#include <cstdint>
#include <vector>

class CLitModifiable;
class CLitOperator;
class CLitOperatorSet;

/// The name under which filters test an object's class.
inline constexpr char16_t LIT_CLASS_NAME_KEY[] = u"Modifiable.ClassName";

/// A filter made ready to test many objects: built once for a whole search. It works on copies of
/// the operators, so the filter stays as it is.
class LitFilterEvaluator {
public:
    explicit LitFilterEvaluator(const CLitOperatorSet& filter);
    ~LitFilterEvaluator();

    /// Nothing passes an empty filter.
    bool IsEmpty() const { return m_conditions.empty(); }
    /// A condition that can't be decided for the object counts as not met.
    bool Passes(const CLitModifiable& object);

private:
    struct Condition {
        std::int32_t m_nPropertyId;
        LitRef<CLitOperator> m_operator;
    };

    std::vector<Condition> m_conditions;
    std::int32_t m_nMode;
};

#pragma once

#include "engine/selection/filters/LitOperator.h"

#include <vector>

class CLitComboBox;

using LitOperatorKinds = std::vector<LitOperatorKind>;

/// Which comparisons the types of properties offer.
class CLitOperatorsByType {
public:
    /// In the order in which lists show them.
    static LitOperatorKinds GetOperators(const CLitProperty& property);
};

/// Lists the kinds under the captions "Operators" and "Functions", each with its kind as data.
/// Returns the index of `current`; 0, a caption, when that isn't among them.
int FillOperatorCombo(CLitComboBox& list, const LitOperatorKinds& kinds, std::int32_t current);

/*
 * Decides whether objects meet the conditions of a filter, working on operators cloned once in the
 * constructor. For each object, Passes puts the tested property into a clone, adds the document
 * where a file has to be looked for, and then runs the test. The clones are reused from object to
 * object, so whatever depends on the object must be set anew each time.
 */
#include "engine/selection/filters/LitFilterEvaluator.h"

#include "engine/document/core/LitPropertyText.h"
#include "engine/document/core/LitVornicHandler.h"
#include "engine/scene/tree/LitModifiable.h"
#include "engine/selection/filters/LitOperatorSet.h"
#include "engine/selection/filters/LitOpText.h"
#include "engine/selection/filters/LitPropOperator.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"

#include <algorithm>

/// As people see it. Null when the object has no such property.
static LitRef<CLitProperty> GetTestedValue(const CLitModifiable& object, std::int32_t id) {
    static const std::int32_t s_nClassName = CLitPropIDServer::Instance().GetID(LIT_CLASS_NAME_KEY);
    if (id != s_nClassName) return FindShownProperty(object, id);
    const auto className = LitMake<CLitPropString>(id);
    className->SetValue(object.GetClassName());
    return className;
}

LitFilterEvaluator::LitFilterEvaluator(const CLitOperatorSet& filter)
    : m_nMode(filter.GetFilterMode()) {
    // A condition without a property or an operator is dropped. If none is left, IsEmpty is true
    // and nothing passes.
    for (const CLitPropOperator* const condition : filter.GetConditions())
        if (condition->GetWrapped() && condition->GetOperation())
            m_conditions.push_back(
                {condition->GetWrapped()->GetID(), LitClone(*condition->GetOperation())});
}

LitFilterEvaluator::~LitFilterEvaluator() = default;

bool LitFilterEvaluator::Passes(const CLitModifiable& object) {
    const auto isMet = [&object](const Condition& condition) {
        CLitOperator& test = *condition.m_operator;
        // A null value also replaces that of the previous object, which would otherwise be tested
        // again.
        test.SetOperand(CLitOperator::LIT_TESTED, GetTestedValue(object, condition.m_nPropertyId));
        if (auto* const text = dynamic_cast<CLitOpText*>(&test); text && text->IsExistenceTest()) {
            // Null is assigned as well, so that the document of an earlier object doesn't linger.
            const auto* const member = dynamic_cast<const CLitVornicHandler*>(&object);
            text->m_pDocument = member ? member->GetVornic() : nullptr;
        }
        return test.IsComplete() && test.Test();
    };
    // all_of is true for an empty range, hence the extra check; any_of is false for one. A mode
    // other than these two lets nothing pass.
    if (m_nMode == LIT_FILTER_ALL) return !IsEmpty() && std::ranges::all_of(m_conditions, isMet);
    return m_nMode == LIT_FILTER_ANY && std::ranges::any_of(m_conditions, isMet);
}

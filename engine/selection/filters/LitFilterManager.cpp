/*
 * Keeps filters as profiles and applies them to selections. ApplyFilter builds one evaluator for
 * the whole run and reports through profile result codes, to which GetErrorText adds the text for
 * an empty filter. The set that NewSet creates gets its possible properties from
 * AddAvailableProperties, which the document's manager extends with the document's own definitions
 * and the class name.
 */
#include "engine/selection/filters/LitFilterManager.h"

#include "engine/document/core/LitManagerRegistrar.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/factories/LitPropertyCatalogue.h"
#include "engine/scene/tree/LitModifiable.h"
#include "engine/selection/filters/LitFilterEvaluator.h"
#include "engine/selection/LitSelection.h"
#include "Fennix/property/LitPropString.h"

#include "platform/Texts.h"

namespace {

constexpr int TEXT_FILTER_IS_EMPTY = 10586;
constexpr int TEXT_FILTER = 10596;
constexpr int TEXT_CLASS_NAME = 11448;

const LitManagerRegistrar<CLitKFilterManager> s_filterRegistrar;

} // namespace

CLitOperatorSet* CLitFilterManager::GetCurrentProfile(bool registerDefault, bool load) {
    // Null also when the current profile isn't an operator set.
    return dynamic_cast<CLitOperatorSet*>(
        CLitProfileManager::GetCurrentProfile(registerDefault, load));
}

QString CLitFilterManager::GetErrorText(int code, const QString& kind, const QString& name) const {
    return code == LIT_FILTER_EMPTY ? platform::text(TEXT_FILTER_IS_EMPTY, {kind, name})
                                    : CLitProfileManager::GetErrorText(code, kind, name);
}

void CLitFilterManager::AddAvailableProperties(CLitPropertySet* set) const {
    CLitPropertyCatalogue::GetInstance().CopyTo(set, true);
}

int CLitFilterManager::ApplyFilter(const CLitOperatorSet* filter, const CLitSelection& objects,
                                   CLitSelection& result) const {
    if (!filter) return LIT_PROFILE_NOT_LOADED;
    LitFilterEvaluator evaluator(*filter);
    // Told apart from a filter that no object passes, which returns LIT_PROFILE_DONE.
    if (evaluator.IsEmpty()) return LIT_FILTER_EMPTY;
    // Objects are only added: what the result held before the call stays in it.
    for (const LitRef<CLitModifiable>& object : objects.GetObjects())
        if (evaluator.Passes(*object)) result.Add(object.get());
    return LIT_PROFILE_DONE;
}

LitRef<CLitProfileProperties> CLitFilterManager::NewSet() const {
    return LitMake<CLitOperatorSet>();
}

// CLitProfileManager is a virtual base, so this most derived class has to construct it itself;
// arguments given by a class in between would be ignored.
CLitKFilterManager::CLitKFilterManager()
    : CLitProfileManager(TEXT_FILTER, QStringLiteral(".vrkFilterSet")),
      CLitKProfileManager(LIT_PATH_FILTER) {}

void CLitKFilterManager::AddAvailableProperties(CLitPropertySet* set) const {
    if (!set) return;
    CLitFilterManager::AddAvailableProperties(set);
    // Without a document or its property manager, the set still gets the catalogue and the class
    // name.
    if (const auto* const document = m_pVornic ? m_pVornic->GetPropertyManager() : nullptr)
        for (const auto& [name, definition] : document->GetDefinitions())
            set->AddProperty(definition->CreateProperty());
    // Must be the key that LitFilterEvaluator looks up: by its id it knows to ask GetClassName
    // instead of searching the object's properties.
    const auto className = LitMake<CLitPropString>(LIT_CLASS_NAME_KEY);
    className->SetLabelId(TEXT_CLASS_NAME);
    className->SetChanged(true);
    set->AddProperty(className);
}

/*
 * Finds the objects that pass a filter given by a script as XML text. The calls read the text,
 * gather actors or groups from the scene manager as candidates, and hand both to ApplyFilter,
 * which builds the operator set and tests one candidate after another. SelectOnFilter turns the
 * result into a selection by way of a command, while the other two return it as text.
 */
#include "Products/activex/scripting/LitVornicAPI.h"

#include "engine/commands/edit/LitCmdChangeSelection.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/filters/LitFilterEvaluator.h"
#include "engine/selection/filters/LitFilterManager.h"
#include "engine/selection/filters/LitPropOperator.h"
#include "engine/selection/LitKSelectionManager.h"
#include "platform/DispatchTable.h"
#include "Products/activex/scripting/LitScriptObjects.h"
#include "Products/activex/scripting/LitScriptTexts.h"
#include "Products/activex/scripting/LitScriptValues.h"

static const platform::MemberRegistrar<CLitVornicAPI> s_filterMembers([](auto& table) {
    using Api = CLitVornicAPI;
    table.method(154, "SelectOnFilter", &Api::SelectOnFilter, "strPropertySet", "bMatchValue");
    table.method(162, "GetAllActorsOnFilter", &Api::GetAllActorsOnFilter, "strPropertySet",
                 "bMatchValue");
    table.method(251, "GetOnFilter", &Api::GetOnFilter, "strPropertySet", "bMatchValue");
});

namespace {

/// Objects pass that have one of the properties, on demand with the value in the set.
LitRef<CLitOperatorSet> MakeFilter(const CLitPropertySet& values, bool matchValue) {
    const auto filter = LitMake<CLitOperatorSet>();
    filter->SetFilterMode(LIT_FILTER_ANY);
    std::vector<CLitProperty*> properties;
    values.GetProperties(properties);
    // With A=1 and B=2 in the set, matching values lets an object pass that has A=1, whatever its
    // B. Without matching, an object with A=5 passes too, because having the property is enough.
    for (CLitProperty* const property : properties)
        filter->AddProperty(CLitPropOperator::Create(
            property, matchValue ? LIT_OPERATOR_EQUAL : LIT_OPERATOR_PROPERTYFOUND));
    return filter;
}

LitRef<CLitOperatorSet> ReadFilter(CLitKFilterManager& filters,
                                   const platform::XmlElement& element) {
    const auto filter = LitMake<CLitOperatorSet>();
    // The available properties must be in the filter before the element is read, as reading also
    // prunes. Without an element nothing is pruned and they all stay.
    filters.AddAvailableProperties(filter.get());
    if (element) filter->ReadXmlAndPrune(element);
    return filter;
}

/// The candidates that pass, in their order. The document holds properties, or a saved filter.
template <class T>
LitRef<CLitSelection> ApplyFilter(CLitVornic& core, const std::vector<T*>& candidates,
                                  const platform::XmlDocument& document, bool matchValue) {
    // The name of the root element decides how the text is understood. Any root other than a
    // property set is read as a saved filter, which brings its own operators, so matchValue has no
    // effect on it.
    const platform::XmlElement element = document.documentElement();
    const LitRef<CLitOperatorSet> filter =
        element.rawName() == "CLitPropertySet"
            ? MakeFilter(*LitScriptValues(core, document).ReadForAny(candidates), matchValue)
            : ReadFilter(*core.GetFilterManager(), element);
    LitFilterEvaluator evaluator(*filter);
    const auto passed = LitMake<CLitSelection>(true);
    for (T* const candidate : candidates)
        if (evaluator.Passes(*candidate)) passed->Add(candidate);
    return passed;
}

} // namespace

bool CLitVornicAPI::SelectOnFilter(const QString& propertySet, bool matchValue) {
    if (!m_pVornic || !m_pVornic->GetFilterManager()) return false;
    const platform::XmlDocument document = ReadScriptText(*this, propertySet);
    LitActorList actors;
    m_pVornic->GetSceneManager()->GetAllActors(actors);
    const auto command = LitMake<CLitCmdChangeSelection>(m_pVornic->GetSelectionManager());
    // The result is set even if it is empty, so true tells that the filter was applied and not
    // that something was selected.
    command->SetSelection(*ApplyFilter(*m_pVornic, actors, document, matchValue));
    PushChange(*m_pVornic, command);
    return true;
}

QString CLitVornicAPI::GetAllActorsOnFilter(const QString& propertySet, bool matchValue) const {
    // Without a document or filter manager the text is empty. A search without hits goes on to
    // SelectionText with an empty selection instead.
    if (!m_pVornic || !m_pVornic->GetFilterManager()) return {};
    const platform::XmlDocument document = ReadScriptText(*this, propertySet);
    LitActorList actors;
    m_pVornic->GetSceneManager()->GetAllActors(actors);
    return SelectionText(*ApplyFilter(*m_pVornic, actors, document, matchValue));
}

QString CLitVornicAPI::GetOnFilter(const QString& propertySet, bool matchValue) const {
    if (!m_pVornic || !m_pVornic->GetFilterManager()) return {};
    const platform::XmlDocument document = ReadScriptText(*this, propertySet);
    // Groups are the candidates here instead of actors; the filter is built and applied in the
    // same way.
    std::vector<CLitKAssyGroup*> groups;
    m_pVornic->GetSceneManager()->ListAssyGroups(groups);
    return SelectionText(*ApplyFilter(*m_pVornic, groups, document, matchValue));
}

/*
 * Handles the properties that scripts define for a document, the values that objects have for
 * them, and the neutral values to which objects can return. Definitions are kept by the property
 * manager under names that begin with "Meta."; values are kept by the objects. A value at a
 * solid's part can stand for one that the solid lacks, so a call that names solids may change
 * their parts. Adding and removing work directly on the objects and then refresh the views,
 * whereas setting and restoring neutral values gather their changes and push one command.
 */
#include "Products/activex/scripting/LitVornicAPI.h"

#include "engine/bom/LitNumberedParts.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitNoteEdited.h"
#include "engine/commands/edit/LitTakeAlong.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdChangeNeutralProperties.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/group/LitCadPart.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "Fennix/property/LitPropIDServer.h"
#include "platform/DispatchTable.h"
#include "Products/activex/scripting/LitScriptObjects.h"
#include "Products/activex/scripting/LitScriptTexts.h"
#include "Products/activex/scripting/LitScriptValues.h"

#include <array>

static const platform::MemberRegistrar<CLitVornicAPI> s_metaPropertyMembers([](auto& table) {
    using Api = CLitVornicAPI;
    table.method(206, "AddMetaPropertyDefinition", &Api::AddMetaPropertyDefinition, "Name",
                 "MetaType", "MetaLabel", "StateFlags", "Unit", "Bounded", "MinValue", "MaxValue");
    table.method(207, "RemoveMetaPropertyDefinition", &Api::RemoveMetaPropertyDefinition, "Name");
    table.method(208, "AddMetaProperties", &Api::AddMetaProperties, "strSelection",
                 "strPropertySet");
    table.method(209, "RemoveMetaProperties", &Api::RemoveMetaProperties, "strPropertyMap");
    table.method(215, "SetNeutralProperties", &Api::SetNeutralProperties, "strSelection",
                 "strPropertySet");
    table.method(216, "RestoreNeutralProperties", &Api::RestoreNeutralProperties, "strSelection",
                 "strPropertySet");
    table.method(266, "GetAllMetaPropertyDefinitions", &Api::GetAllMetaPropertyDefinitions);
});

namespace {

// Lets scripts use the short or the full name: "Weight" becomes "Meta.Weight", and "Meta.Weight"
// stays. Case counts, so "meta.Weight" would get the prefix as well.
QString WithMetaPrefix(const QString& name) {
    const QString prefix = QStringLiteral("Meta.");
    return name.startsWith(prefix) ? name : prefix + name;
}

/// Empty for an index that has no name.
template <std::size_t size>
QString NameAt(const std::array<const char*, size>& names, std::int32_t index) {
    // The cast turns a negative index into a large one, -1 into 4294967295, so one comparison
    // covers both ends.
    return std::uint32_t(index) < size ? QString::fromLatin1(names[std::size_t(index)]) : QString();
}

/// With its value at rest, which documents would go on storing.
void RemoveValue(CLitModifiable& object, std::int32_t id) {
    // Has to precede the removal, since it asks whether there is a value to lose; an object
    // without one isn't noted as edited.
    if (object.GetMetaProperties().contains(id) || object.GetNeutralProperty(id))
        LitNoteEdited(object);
    object.RemoveMetaProperty(id);
    if (object.GetNeutralSet()) object.GetNeutralSet()->RemoveProperty(id);
}

/// What CAD says of a solid that people click stands at its part.
template <class Visit>
void VisitValuesOfPart(const CLitModifiable& solid, const Visit& visit) {
    CLitKAssyGroup* const part = LitFindPartOfSolid(solid);
    if (!part) return;
    // A value on the solid itself wins over the part's, so just those that the solid lacks are
    // visited.
    for (const auto& [id, present] : part->GetMetaProperties())
        if (!solid.GetMetaProperties().contains(id)) visit(*part, present);
}

/// Without a filter, all of it.
void AddRestOfPart(const CLitModifiable& solid, const CLitPropertySet* filter,
                   CLitPropertyMap& map) {
    VisitValuesOfPart(solid, [&](CLitKAssyGroup& part, const LitRef<CLitProperty>& present) {
        const std::int32_t id = present->GetNameID();
        const CLitProperty* const atRest = part.GetNeutralProperty(id);
        // A value without a neutral one has nothing to return to and is left out.
        if (!atRest || (filter && !filter->HasProperty(id))) return;
        // A copy, so that it can be marked as changed without touching the part's neutral value.
        const LitRef<CLitProperty> value = LitClone(*atRest);
        value->SetChanged(true);
        map.SetProperty(&part, value);
    });
}

} // namespace

// Definitions

bool CLitVornicAPI::AddMetaPropertyDefinition(const QString& name, std::int32_t type,
                                              const QString& label, std::int32_t stateFlags,
                                              std::int32_t unit, bool bounded, float minimum,
                                              float maximum) {
    // Scripts pass the position in these lists, so the order must stay and new names belong at the
    // end. Type 2 is "float" and unit 4 is "Length", while type 6 gives an empty name.
    static constexpr std::array TYPES{"bool", "int", "float", "string", "date", "color"};
    static constexpr std::array UNITS{"None",   "Acceleration", "Angle", "Area",
                                      "Length", "Speed",        "Time",  "Volume"};
    if (!m_pVornic) return false;
    const auto definition = LitMake<CLitMetaPropertyDef>(WithMetaPrefix(name));
    definition->SetType(NameAt(TYPES, type));
    definition->SetUnit(NameAt(UNITS, unit));
    definition->SetDefaultLabel(label);
    // Tested flag by flag, so bits of stateFlags outside these three are ignored.
    for (const LitPropertyFlag flag : {LIT_PROP_ANIMATABLE, LIT_PROP_MERGEABLE, LIT_PROP_VISIBLE})
        definition->SetFlag(flag, stateFlags & flag);
    definition->SetLimits(minimum, maximum, bounded);
    OnDocumentChanged();
    return m_pVornic->GetPropertyManager()->AddDefinition(definition);
}

bool CLitVornicAPI::RemoveMetaPropertyDefinition(const QString& name) {
    const QString full = WithMetaPrefix(name);
    const CLitMetaPropertyDef* const definition =
        m_pVornic ? m_pVornic->GetPropertyManager()->FindDefinition(full) : nullptr;
    if (!definition) return false;
    // The values go before the definition, whose id is needed to find them. RemoveValue doesn't
    // note groups without the value as edited, so the whole list can pass through it.
    std::vector<CLitKAssyGroup*> groups;
    m_pVornic->GetSceneManager()->ListAssyGroups(groups);
    for (CLitKAssyGroup* const group : groups)
        RemoveValue(*group, definition->GetID());
    OnDocumentChanged();
    const bool isRemoved = m_pVornic->GetPropertyManager()->RemoveDefinition(full);
    RefreshPropertyViews(*m_pVornic);
    return isRemoved;
}

QString CLitVornicAPI::GetAllMetaPropertyDefinitions() const {
    if (!m_pVornic) return {};
    const platform::XmlDocument document;
    m_pVornic->GetPropertyManager()->WriteDefinitionsXml(document.root());
    return document.toText();
}

// Properties of objects

bool CLitVornicAPI::AddMetaProperties(const QString& selection, const QString& propertySet) {
    if (!m_pVornic) return false;
    const platform::XmlDocument document = ReadScriptText(*this, propertySet);
    const auto values = LitMake<CLitPropertySet>();
    // Text without a root element leaves the set empty; nothing is added then, and the answer is
    // still true.
    if (const platform::XmlElement element = document.documentElement()) {
        m_pVornic->GetPropertyManager()->CollectObjectMetaProperties(element, *values);
        values->ReadXmlAndPrune(element);
    }
    std::vector<CLitProperty*> properties;
    values->GetProperties(properties);
    for (CLitModifiable* const object : SelectionFromText(selection, false)->GetList())
        for (const CLitProperty* const property : properties) {
            // What CAD says of a solid that people click stands at its part.
            const CLitKAssyGroup* const part = LitFindPartOfSolid(*object);
            if (part && part->GetMetaProperties().contains(property->GetID())) continue;
            LitNoteEdited(*object);
            // Each object gets a value of its own, and keeps one that it has.
            if (!object->GetMetaProperties().contains(property->GetID()))
                object->AddMetaProperty(LitClone(*property));
            // Done for a value that the object had before as well as for a new one.
            object->AddNeutralProperty(property->GetID());
        }
    RefreshPropertyViews(*m_pVornic);
    OnDocumentChanged();
    return true;
}

bool CLitVornicAPI::RemoveMetaProperties(const QString& propertyMap) {
    if (!m_pVornic) return false;
    // Only the names of the properties count, not their values.
    const platform::XmlDocument document = ReadScriptText(*this, propertyMap);
    // The text is a map: the root holds entries for objects, and an entry holds elements named
    // after properties. Entries whose object isn't found and properties that neither the object
    // nor its part has are passed over, and the answer is still true.
    for (const platform::XmlElement& element : document.documentElement()) {
        CLitModifiable* const object = FindEntryObject(*m_pVornic, element);
        if (!object) continue;
        for (const platform::XmlElement& value : element) {
            const std::int32_t id = CLitPropIDServer::Instance().GetID(value.baseName());
            // The object's own value comes first, and the part's is taken when the object has
            // none. If both have the value, one call removes the solid's and a second one the
            // part's.
            CLitModifiable* const owner =
                object->GetMetaProperties().contains(id) ? object : LitFindPartOfSolid(*object);
            if (owner && owner->GetMetaProperties().contains(id)) RemoveValue(*owner, id);
        }
    }
    RefreshPropertyViews(*m_pVornic);
    OnDocumentChanged();
    return true;
}

// Neutral values

bool CLitVornicAPI::SetNeutralProperties(const QString& selection, const QString& propertySet) {
    const LitRef<CLitSelection> named = SelectionFromText(selection, true);
    const CLitSelection::ObjectList objects = named->GetList();
    if (!m_pVornic || objects.empty()) return false;
    const auto values = LitMake<CLitPropertyMap>();
    // Without a property set, the present values become the neutral ones. The map then takes what
    // the solids lack and their parts have, while SetPresentValues below covers the named objects
    // themselves.
    if (!propertySet.isEmpty())
        LitScriptValues(*m_pVornic, ReadScriptText(*this, propertySet)).ReadFor(objects, *values);
    else
        for (const CLitModifiable* const object : objects)
            VisitValuesOfPart(*object, [&values](CLitKAssyGroup& part, const auto& present) {
                values->SetProperty(&part, present);
            });
    // Runs on the complete map, before its sets are handed to the command.
    LitNumberedParts::RenameAlike(*values);
    const auto command = LitMake<CLitCmdChangeNeutralProperties>();
    for (const auto& [object, own] : values->GetObjectSets())
        command->SetValues({object.get()}, own.get());
    if (propertySet.isEmpty()) command->SetPresentValues(objects);
    m_pVornic->GetCommandManager()->PushCommand(command);
    return true;
}

bool CLitVornicAPI::RestoreNeutralProperties(const QString& selection, const QString& propertySet) {
    const LitRef<CLitSelection> named = SelectionFromText(selection, true);
    if (!m_pVornic || named->IsEmpty()) return false;
    const auto command = LitMake<CLitCmdChangePropertyMap>(m_pVornic->GetPropertyManager());
    // Declared outside the branches because AddRestOfPart reads it later. It stays null when no
    // property set is given, which AddRestOfPart takes as no restriction.
    LitRef<CLitPropertySet> filter;
    if (propertySet.isEmpty()) {
        command->SetFromSelection(*named);
    } else {
        filter = LitScriptValues(*m_pVornic, ReadScriptText(*this, propertySet))
                     .ReadForAny(named->GetList());
        command->SetFromSelectionFiltered(*named, *filter);
    }
    // So far the command has been filled from the named objects; this adds the neutral values of
    // properties that they lack and their parts have.
    for (const CLitModifiable* const object : named->GetList())
        AddRestOfPart(*object, filter.get(), command->GetMap());
    PublishMoves(*m_pVornic);
    // Comes after the last addition above, so that it gets the map with the parts' values in it.
    LitTakeAlong(command->GetMap());
    PushChange(*m_pVornic, command);
    return true;
}

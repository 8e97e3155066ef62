/*
 * Builds one list with a property of each kind that sample objects have, and uses it to make sense
 * of values whose objects don't exist. Fill gathers the properties through the factories'
 * CreateSample; until it has run, CreateProperty finds nothing, and the functions for files pass
 * over every value. Those functions walk the elements, create a property by the element's name,
 * let it read its value and ask it for a file.
 */
#include "engine/factories/LitPropertyCatalogue.h"

#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/factories/LitFactoryRegistrar.h"
#include "engine/scene/tree/LitModifiable.h"
#include "engine/storage/io/LitIO.h"
#include "Fennix/forms/LitWrittenFiles.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "platform/Xml.h"

#include <algorithm>

/// What an object of the class has; nothing without a factory that makes such objects.
static LitRef<CLitPropertySet> GetSampleProperties(const CLitKObjGlobalServer& server,
                                                   const QString& className) {
    CLitKObjFactory* const factory = server.FindFactory(className);
    const LitRef<CLitModifiable> sample = factory ? factory->CreateSample() : nullptr;
    return sample ? sample->CreatePropertySet() : nullptr;
}

CLitPropertyCatalogue& CLitPropertyCatalogue::GetInstance() {
    // Made at the first call and shared from then on, so what one caller fills, all others see.
    static CLitPropertyCatalogue catalogue;
    return catalogue;
}

void CLitPropertyCatalogue::Fill(const CLitKObjGlobalServer& server) {
    // The list itself tells whether it was filled: a call that found no properties lets a later
    // one try again.
    if (!m_properties.empty()) return;
    const auto all = LitMake<CLitPropertySet>();
    for (const LitFactoryClass& factory : LitFactoryClass::GetAll())
        if (const auto set = GetSampleProperties(server, QLatin1String(factory.m_name)))
            all->CombineWith(*set);
    std::vector<CLitProperty*> properties;
    // Nothing sorts the list afterwards, so CreateProperty's binary search relies on the order in
    // which the set hands its properties out.
    all->GetProperties(properties);
    for (CLitProperty* property : properties) {
        property->CLitObject::SetName(CLitIO::NewIdString(8));
        // The list's own reference keeps the property alive when the combined set goes away at the
        // end.
        m_properties.emplace_back(property);
    }
}

LitRef<CLitProperty> CLitPropertyCatalogue::CreateProperty(QStringView name) const {
    const std::int32_t id = CLitPropIDServer::Instance().GetID(name);
    // The search gives the first id that isn't smaller, which needn't be the one asked for: with
    // ids 3, 7 and 9, a search for 5 stops at 7, and the comparison below turns that into null.
    const auto found = std::ranges::lower_bound(
        m_properties, id, {}, [](const auto& property) { return property->GetNameID(); });
    if (found == m_properties.end() || (*found)->GetNameID() != id) return {};
    // A copy, so that a caller can read a value into it without changing the catalogue.
    return LitClone(**found);
}

void CLitPropertyCatalogue::CopyTo(CLitPropertySet* set, bool clone) const {
    if (!set) return;
    for (const LitRef<CLitProperty>& property : m_properties) {
        // Without `clone` the set shares the catalogue's own objects, and a change made through
        // the set shows in the catalogue too.
        const LitRef<CLitProperty> added = clone ? LitClone(*property) : property;
        if (clone) added->CLitObject::SetName(CLitIO::NewIdString(8));
        set->AddProperty(added);
    }
}

// An element that names a known property is read and not searched further; others are only
// descended into. ReadXml receives the parent, not the child that holds the value.
template <class Function>
static void ForEachFileAlong(const platform::XmlElement& element, const Function& function) {
    for (const platform::XmlElement& child : element) {
        const LitRef<CLitProperty> value =
            CLitPropertyCatalogue::GetInstance().CreateProperty(child.baseName());
        if (!value)
            ForEachFileAlong(child, function);
        else if (value->ReadXml(element))
            if (const QString file = GetFileAlong(value.get()); !file.isEmpty())
                function(child, file);
    }
}

void LitCollectFilesAlong(const platform::XmlElement& element, std::set<QString>& files) {
    ForEachFileAlong(element, [&files](const platform::XmlElement&, const QString& file) {
        files.insert(file);
    });
}

void LitNameFilesAlong(const platform::XmlElement& element) {
    // Without names to write, the values stay as they are, and the walk is saved.
    if (!LitWrittenFiles::HasNames()) return;
    ForEachFileAlong(element, [](const platform::XmlElement& value, const QString& file) {
        // In a link, it stands behind "file://".
        const QString text = value.attribute("Value");
        if (text.endsWith(file))
            value.setAttribute("Value", text.chopped(file.size()) + LitWrittenFiles::Write(file));
    });
}

void FillActorPropertyCatalogue(CLitPropertySet* set, CLitVornic* core) {
    const CLitKObjGlobalServer* const server = core ? core->GetObjGlobalServer() : nullptr;
    if (!set || !server) return;
    // The last one's labels and flags hold: a path hides the name and the colour that parts show.
    for (const char* className :
         {"CLitActorCurvePolylinePath", "CLitActorCurveWire", "CLitActorPoint", "CLitActorMesh"})
        if (const auto properties = GetSampleProperties(*server, QLatin1String(className)))
            set->Merge(*properties);
}

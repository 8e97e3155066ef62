/*
 * Turns the elements of a document into objects in two passes. CreateObject finds the factory for
 * an element's key, lets it make the object and, if the factory has a second pass, leaves a record
 * in the context. ResolveObjects later takes these records in the order in which they were noted,
 * when the objects of the first pass exist. In between, ChooseName gives objects from
 * sub-assemblies' documents names that keep clear of the document's own, and notes in the context
 * what became of the names. An exception from a factory is logged and doesn't stop the elements
 * that follow.
 */
#include "engine/factories/LitAObjGlobalServer.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/factories/LitFactoryRegistrar.h"
#include "engine/factories/LitPropertyCatalogue.h"
#include "engine/geometry/LitNewId.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/services/LitXmlLog.h"

#include <exception>

using platform::XmlElement;

namespace {

/// No assembly is as deep, and deeper ones would take the stack.
constexpr int MAX_DEPTH = 512;

QString GetKey(const XmlElement& element) {
    return element.rawName() == "Server" ? XmlGetAttribute(element, "Type") : element.baseName();
}

/// Load on demand asks for some branches only.
bool IsWanted(const CLitVornic& core, const XmlElement& element, const CLitLoadContext& context) {
    const CLitLoadOnDemandManager* const demand = core.GetLoadOnDemandManager();
    if (!demand || (demand->m_prefixPaths.empty() && demand->m_neededPaths.empty())) return true;
    // Only nodes of the assembly tree are filtered; other elements are read whatever the demand
    // is.
    const bool isNode = element.rawName() == "CLitAssyGroup" ||
                        element.rawName().starts_with("CLitActor") ||
                        element.rawName() == "CLitDummy";
    if (!isNode) return true;
    QString path = XmlGetAttribute(element, "Ident");
    // Paths leave out the root: "Bolt" in a group whose identifier is "Car.Door" is asked for as
    // "Car.Door.Bolt", but directly below the root as plain "Bolt".
    if (context.m_pParentGroup && !context.m_pParentGroup->AsRoot())
        path = context.m_pParentGroup->GetIdent() + u'.' + path;
    return demand->IsPathNeeded(path);
}

/// For what the document of a group calls `ident`.
QString ChooseNameInside(const CLitKObjGlobalServer& server, CLitVornic& core, const QString& group,
                         const QString& ident, bool isTaken) {
    auto* const linked = dynamic_cast<CLitAssyGroup*>(server.FindModifiable(group));
    CLitLoadOnDemandManager* const demand = core.GetLoadOnDemandManager();
    LitContentNames* const names = linked && demand ? &demand->GetContentNames() : nullptr;
    // isTaken speaks of ident alone, so a longer or remembered name is held only against the
    // document's own names and the awaited ones. For "Front" in group "G7" the order is the
    // remembered name, "Front", "G7.Front", and a new identifier when none of these is free.
    const auto isFree = [&](const QString& name) {
        return !(isTaken && name == ident) && !server.IsOwnName(name) &&
               !(names && names->IsAwaited(name));
    };
    const QString known = names ? names->Take(*linked, ident) : QString();
    if (!known.isEmpty() && isFree(known)) return known;
    const QString longer = group + u'.' + ident;
    const QString chosen = isFree(ident) ? ident : isFree(longer) ? longer : NewIdString();
    if (names) names->Set(*linked, ident, chosen);
    return chosen;
}

} // namespace

CLitKObjGlobalServer::CLitKObjGlobalServer() {
    for (const LitFactoryClass& factory : LitFactoryClass::GetAll())
        RegisterFactory(QLatin1String(factory.m_name), factory.m_pCreate());
}

CLitKObjGlobalServer::~CLitKObjGlobalServer() = default;

void CLitKObjGlobalServer::SetVornic(CLitVornic* core) {
    CLitVornicHandler::SetVornic(core);
    // The constructor makes its factories while there is no core yet, so they get it here;
    // RegisterFactory passes it to those that come later.
    for (const auto& [key, factory] : m_factories)
        factory->SetVornic(core);
    if (core) CLitPropertyCatalogue::GetInstance().Fill(*this);
}

void CLitKObjGlobalServer::RegisterFactory(const QString& key,
                                           const LitRef<CLitKObjFactory>& factory) {
    if (factory) factory->SetVornic(m_pVornic);
    // A null factory keeps its key in the map, and FindFactory then returns null for that key
    // without trying the one for managers.
    m_factories[key] = factory;
}

CLitKObjFactory* CLitKObjGlobalServer::FindFactory(const QString& key) const {
    auto found = m_factories.find(key);
    // One factory serves the managers, whatever their names.
    if (found == m_factories.end() && m_pVornic && m_pVornic->FindManager(key))
        found = m_factories.find(QStringLiteral("CLitManager"));
    return found == m_factories.end() ? nullptr : found->second.get();
}

LitRef<CLitProperty> CLitKObjGlobalServer::CreatePropertyForKey(const QString& name) {
    if (!m_pVornic) return {};
    if (!name.startsWith(u"Anchor"))
        return CLitPropertyCatalogue::GetInstance().CreateProperty(name);
    const auto anchor = LitMake<CLitPropAnchor>(name);
    anchor->SetChanged(true);
    return anchor;
}

LitRef<CLitAssyRoot> CLitKObjGlobalServer::CreateRoot(const QString&) {
    return m_pVornic ? LitMake<CLitKAssyRoot>(m_pVornic) : nullptr;
}

bool CLitKObjGlobalServer::CreateObject(const XmlElement& element, LitCreatedObjects& created,
                                        bool attach, CLitLoadContext& context) {
    if (!m_pVornic) return false;
    const QString key = GetKey(element);
    CLitKObjFactory* const factory = FindFactory(key);
    if (!factory) {
        if (!m_unknownKeys.contains(key)) {
            m_unknownKeys.insert(key);
            CLitXmlLog::Instance().WriteMessage(QStringLiteral("No factory for '%1'").arg(key));
        }
        // Each program writes an empty section for managers of its own, of which nothing is lost.
        const bool isEmptySection = element.rawName() == "Server" && !element.firstChild();
        if (CLitIOManager* io = m_pVornic->GetIOManager(); io && attach && !isEmptySection)
            io->SetUnknownContent();
        return false;
    }
    if (!IsWanted(*m_pVornic, element, context)) return false;
    // Documents within documents make one tree.
    const int depth = context.m_pParentGroup ? context.m_pParentGroup->GetDepth() : 0;
    // The nested calls are counted as well as the groups, since elements can be nested without a
    // group between them. An element at depth 511 is still read; one at 512 is left out with all
    // below it, and the document counts as incomplete.
    if (std::max(depth, context.m_nDepth) >= MAX_DEPTH) {
        if (CLitIOManager* io = m_pVornic->GetIOManager()) io->SetIncomplete(true);
        return false;
    }

    ++m_nElementsRead;
    if (context.m_advance) context.m_advance();
    // Before what is below it.
    const std::size_t place = context.m_records.size();
    const bool isRecorded = factory->HasSecondPass();
    if (isRecorded) context.m_records.push_back({element, factory, {}});
    // An index and not a reference, as with the place of the record: Create reads the children
    // too, and what they append may move the contents of both vectors.
    const std::size_t known = created.size();
    bool isMade = false;
    CLitAssyGroup* const parent = context.m_pParentGroup;
    ++context.m_nDepth;
    try {
        isMade = factory->Create(element, created, attach, context);
    } catch (const std::exception& error) {
        // LoadChildren, for one, puts the former group back only when it returns normally. Without
        // this line the next siblings would end up in a group further down.
        context.m_pParentGroup = parent;
        if (CLitIOManager* io = m_pVornic->GetIOManager()) io->SetIncomplete(true);
        CLitXmlLog::Instance().WriteMessage(
            QStringLiteral("*** ERROR *** %1 '%2': %3")
                .arg(key, XmlGetAttribute(element, "Ident"), QString::fromUtf8(error.what())));
    }
    --context.m_nDepth;
    if (!isRecorded) return isMade;
    // The record can't be erased, because children may have noted theirs behind it, so it loses
    // its factory and ResolveObjects passes over it. Otherwise its object is the first new one:
    // with known = 4 and three objects made, created[4], which LoadObject appends before those of
    // the children.
    if (!isMade)
        context.m_records[place].m_pFactory = nullptr;
    else if (created.size() > known)
        context.m_records[place].m_object = created[known];
    return isMade;
}

QString CLitKObjGlobalServer::ChooseName(const QString& ident, bool isTaken,
                                         CLitLoadContext& context) {
    const QString& group = context.m_identifierPrefix;
    if (group.isEmpty()) return ident.isEmpty() || isTaken ? NewIdString() : ident;
    // That one stands for no name, and for the root of the assembly tree.
    const bool hasName = !ident.isEmpty() && ident != u"-1";
    const QString chosen =
        hasName ? ChooseNameInside(*this, *m_pVornic, group, ident, isTaken) : NewIdString();
    // Lets references in the sub-document be translated: "Front" may stand for "G7.Front". A
    // nameless object is entered under its new name, which stands for itself.
    context.m_names[hasName ? ident : chosen] = chosen;
    m_instanceNames.insert(chosen);
    return chosen;
}

void CLitKObjGlobalServer::ResolveObjects(CLitLoadContext& context) {
    // The records are taken out first, so a Resolve that notes new ones can't disturb this loop;
    // those wait in the context for another call.
    const std::vector<LitLoadRecord> records = std::exchange(context.m_records, {});
    for (const LitLoadRecord& record : records) {
        if (!record.m_pFactory) continue;
        // CLitKObjFactory::FindObject returns this object before it looks at any name, so an
        // object that was renamed in the first pass is still found. When it is null, the search
        // goes by "Ident".
        context.m_pCurrentObject = record.m_object.get();
        try {
            record.m_pFactory->Resolve(record.m_element, context);
            if (auto* const placed = dynamic_cast<CLitKAssyGroup*>(record.m_object.get());
                placed && context.m_place != sglIdentity<float>)
                placed->MoveStoredValues(context.m_place);
        } catch (const std::exception& error) {
            CLitXmlLog::Instance().WriteMessage(QStringLiteral("*** ERROR *** %1 '%2': %3")
                                                    .arg(GetKey(record.m_element),
                                                         XmlGetAttribute(record.m_element, "Ident"),
                                                         QString::fromUtf8(error.what())));
        }
    }
    context.m_pCurrentObject = nullptr;
}

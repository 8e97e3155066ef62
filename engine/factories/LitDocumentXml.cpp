#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/scenario/LitScenarioManager.h"
#include "engine/animation/scenario/LitScenarioTracks.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/factories/LitOtherUserValues.h"
#include "engine/geometry/LitNewId.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/group/LitProductUnit.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitFileProgress.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitPresentState.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "engine/storage/io/LitSaveContext.h"
#include "engine/storage/readers/LitDocumentVersion.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitShownForLook.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropUnit.h"
#include "Fennix/services/LitProgressBar.h"
#include "Fennix/services/LitXmlLog.h"
#include "platform/Texts.h"

#include <QScopedValueRollback>
#include <QScopeGuard>
#include <QWidget>

#include <algorithm>

using platform::XmlDocument;
using platform::XmlElement;

namespace {

constexpr const char* DOCUMENT_ROOT = "DocumentVRK";
constexpr const char* VIEWS_ROOT = "ViewsVRK";
/// Documents of the same format version differ in how their annotations rest: "1" if as they were
/// left, nothing if as they were first made.
constexpr const char* RESTS_AS_LEFT = "RestsAsLeft";
/// "1" if each product that was inserted says from which file it came.
constexpr const char* KNOWS_PRODUCTS = "KnowsProducts";
/// Extensions of the files beside the document without which it isn't whole.
constexpr const char* FILES_BESIDE = "FilesBeside";
/// CLitKObjGlobalServer::GetOrderOfViews
constexpr const char* ORDER_OF_VIEWS = "OrderOfViews";

/// What a section needs stands before it: user properties before the objects that have them, paper
/// size and units before the objects that are measured in them, objects before the views that list
/// them.
int GetRank(const XmlElement& section) {
    const QString type = XmlGetAttribute(section, "Type");
    if (type == u"PropertyDefinitions") return 0;
    if (type == u"CLitIOManager") return 1;
    if (type == u"CLitUnitManager") return 2;
    if (type == u"CLitServerModifiable") return 4;
    if (type == u"CLitKKeyframer" || type == u"CLitKeyframer") return 5;
    if (type == u"CLitList") return section.firstChild().rawName().ends_with("View") ? 6 : 7;
    return 3;
}

/// Nobody's documents have a type declaration; what comes with one wants to do something to us.
bool HasTypeDeclaration(const XmlDocument& document) {
    return std::any_of(document.root().begin(), document.root().end(), [](const XmlElement& node) {
        return node.type() == platform::XmlType::Doctype;
    });
}

bool Open(XmlDocument& document, const QString& path) {
    const platform::XmlResult result = document.load(path);
    if (result && !HasTypeDeclaration(document)) return true;
    CLitXmlLog::Instance().WriteMessage(
        QStringLiteral("*** ERROR *** loading %1: %2").arg(path, result.message()));
    return false;
}

/// Whether the whole product is a part or an assembly, as a value of "Assy.NodeType".
std::int32_t GetProductType(const XmlElement& root) {
    for (const XmlElement& section : XmlSelectNodes(root, "Server"))
        if (const XmlElement type =
                section.child("CLitAssyRoot").child("Neutral").child("Assy.NodeType"))
            return XmlGetIntAttribute(type, "Value");
    return 0;
}

/// What comes into a document keeps its real size: a new product, and what is merged, which gets a
/// group if it has another unit or is a single part, whose bodies stay together. What the document
/// names already has its place and size, but has its areas and volumes in units of its own, too.
void KeepRealSize(const XmlElement& root, CLitVornic& core, CLitLoadContext& context) {
    constexpr std::int32_t PART = 1;
    if (context.m_bAsDocument) return;
    const CLitLoadOnDemandManager* const loader = core.GetLoadOnDemandManager();
    CLitKAssyGroup* group = loader ? loader->m_pInserted : nullptr;
    CLitAssyRoot* const tree = core.GetSceneManager()->GetAssyRoot();
    const auto property = LitMake<CLitProp<CLitUnit>>(u"Unit.Length");
    for (const XmlElement& section : XmlSelectNodes(root, "Server")) {
        if (XmlGetAttribute(section, "Type") != u"CLitUnitManager" || !property->ReadXml(section))
            continue;
        CLitUnitManagerPropSet units(*core.GetUnitManager());
        units.ReadXml(section);
        context.m_quantities = {units, *core.GetUnitManager()};
        if (group != context.m_pParentGroup) return;
        const double unit = property->GetValue().GetFactorToSI();
        const std::int32_t type = GetProductType(root);
        if (!group && tree && (type == PART || unit != LitGetLengthUnit(*tree))) {
            const auto merged = LitMake<CLitKAssyGroup>(&core);
            merged->SetName(NewIdString());
            merged->StoreNodeType(type);
            tree->AddChild(merged.get());
            context.m_pParentGroup = group = merged.get();
            context.m_identifierPrefix = group->GetIdent();
        }
        if (!group) return;
        LitSetLengthUnit(*group, unit);
        context.m_place = group->GetWorldFrameAtRest().GetMatrix();
        return;
    }
}

/// Rate and steps of the animation, as the document or the scenario beside it has them; null when
/// neither does.
LitRef<CLitKeyframer> ReadTimeline(const XmlElement& root, const QString& path) {
    for (const XmlElement& section : XmlSelectNodes(root, "Server"))
        if (XmlGetAttribute(section, "Type").endsWith(u"Keyframer")) {
            const auto timeline = LitMake<CLitKeyframer>();
            timeline->ReadXml(section);
            return timeline;
        }
    XmlDocument scenario;
    const QString beside =
        path.isEmpty()
            ? path
            : LitFindBeside(CLitIO::RemoveExtension(path) + u'.' + GetScenarioExtension(false));
    return !beside.isEmpty() && scenario.load(ToSystemPath(beside))
               ? ReadTimeline(scenario.documentElement(), {})
               : nullptr;
}

/// The groups that stand for other documents play them as fast as before.
void ScaleLinkedAnimations(const XmlElement& root, double scale) {
    std::vector<XmlElement> elements{root};
    while (!elements.empty()) {
        const XmlElement element = elements.back();
        elements.pop_back();
        for (const XmlElement& child : element)
            if (child.rawName().starts_with("CLit") || child.rawName() == "Server")
                elements.push_back(child);
        if (!element.hasAttribute("IsInstanceOf")) continue;
        const auto value = LitMake<CLitPropNumerical<double>>(u"Assy.FrameScale");
        value->SetValue(1);
        const XmlElement known = element.child("Neutral");
        const XmlElement neutral = known ? known : element.appendElement("Neutral");
        value->ReadXml(neutral);
        value->SetValue(value->GetValue() * scale);
        neutral.child(value->GetName()).remove();
        value->WriteXml(neutral);
    }
}

/// Nor does its animation become slower or faster, and its steps come along, unless the document
/// has some for an animation of its own. What the document names already plays as it has been seen
/// since it came. Frames of the present document in one of the other.
double JoinTimeline(const XmlElement& root, CLitVornic& core, const CLitLoadContext& context) {
    if (context.m_bAsDocument) return 1;
    const CLitLoadOnDemandManager* const loader = core.GetLoadOnDemandManager();
    CLitKAssyGroup* const inserted = loader ? loader->m_pInserted : nullptr;
    const double known = context.m_pParentGroup ? LitGetFrameScale(*context.m_pParentGroup) : 1;
    CLitKKeyframer* const keyframer = core.GetKeyframer();
    if (!keyframer || inserted != context.m_pParentGroup) return known;
    const LitRef<CLitKeyframer> timeline = ReadTimeline(root, context.m_path);
    if (!timeline) return known;
    const double scale = double(keyframer->GetFPS()) / timeline->GetFPS();
    if (inserted)
        LitSetFrameScale(*inserted, scale / known);
    else if (scale != 1)
        ScaleLinkedAnimations(root, scale);
    // What is inserted begins at the present frame.
    const LitRetiming retiming{inserted ? std::int32_t(keyframer->GetTime()) : 0, scale};
    if (keyframer->GetMarkers().empty())
        for (const auto& [time, marker] : timeline->GetMarkers())
            keyframer->AddMarker(LitMake<CLitMarker>(retiming.GetFrame(time), marker->GetLabel()));
    return scale;
}

/// The names of the views, groups, hot spots and cameras.
QSet<QString> ListNamesBesideTree(const XmlElement& root) {
    QSet<QString> names;
    for (const XmlElement& section : XmlSelectNodes(root, "Server"))
        for (const XmlElement& object : section)
            if (const QString name = XmlGetAttribute(object, "Ident"); !name.isEmpty())
                names.insert(name);
    return names;
}

/// What the documents of sub-assemblies bring beside their parts stands there, like the parts.
/// Views that stood behind it remember their places.
void RemoveContentOfInstances(const XmlElement& root, CLitAssyGroup& tree) {
    std::vector<CLitAssyNode*> nodes;
    tree.CollectNodes(nodes);
    QSet<QString> names;
    for (CLitAssyNode* const node : nodes)
        if (const CLitAssyGroup* const group = node->AsGroup())
            names += group->GetInstanceContent();
    if (names.isEmpty()) return;
    for (const XmlElement& section : XmlSelectNodes(root, "Server")) {
        QString former;
        bool isBehind = false;
        for (XmlElement object = section.firstChild(), next; object; object = next) {
            next = object.nextSibling();
            const QString name = XmlGetAttribute(object, "Ident");
            const bool isBrought = names.contains(name);
            if (isBrought)
                object.remove();
            else if (isBehind && object.rawName().ends_with("View") &&
                     !object.hasAttribute("Follows"))
                object.setAttribute("Follows", former);
            isBehind |= isBrought;
            former = name;
        }
    }
}

/// The objects of the assembly tree below an element; what they hold (values, tracks) isn't
/// counted.
int CountObjects(const XmlElement& element, int depth = 0) {
    constexpr int tooDeep = 512;
    int count = 0;
    if (depth < tooDeep)
        for (const XmlElement& child : element)
            if (const std::string_view name = child.rawName();
                name.starts_with("CLit") || name == "Server")
                count += 1 + CountObjects(child, depth + 1);
    return count;
}

} // namespace

void CLitKObjGlobalServer::LoadSections(const XmlElement& root, LitCreatedObjects& created,
                                        CLitLoadContext& context) {
    // Sub-assemblies may come long after them.
    if (context.m_identifierPrefix.isEmpty()) m_ownNames += ListNamesBesideTree(root);
    std::vector<std::pair<int, XmlElement>> sections;
    for (const XmlElement& section : XmlSelectNodes(root, "Server"))
        sections.emplace_back(GetRank(section), section);
    std::ranges::stable_sort(sections, {}, [](const auto& section) { return section.first; });
    for (const auto& [rank, section] : sections) {
        if (!context.m_otherDefinitions.empty())
            LitTranslateUserValues(section, *m_pVornic, context);
        CreateObject(section, created, true, context);
    }
    ResolveObjects(context);
}

bool CLitKObjGlobalServer::Load(const QString& path, CLitLoadContext& context,
                                LitCreatedObjects* created) {
    XmlDocument document;
    if (!Open(document, path)) return false;
    const XmlElement root = document.documentElement();
    if (!m_pVornic || root.name() != QLatin1String(DOCUMENT_ROOT)) {
        CLitXmlLog::Instance().WriteMessage(
            QStringLiteral("*** ERROR *** loading %1: no document").arg(path));
        return false;
    }
    LitDocumentVersionScope version(root, m_pVornic);
    CLitIOManager* const io = m_pVornic->GetIOManager();
    if (m_pVornic->GetDocumentVersion() > LIT_DOCUMENT_VERSION) {
        CLitXmlLog::Instance().WriteMessage(QStringLiteral("%1 was written by a later version (%2)")
                                                .arg(path, XmlGetAttribute(root, "Version")));
        // Its objects may have values that are new.
        if (io) io->SetUndefinedValues();
    }
    if (context.m_path.isEmpty()) context.m_path = path;
    context.m_filesBeside = XmlGetAttribute(root, FILES_BESIDE).split(u' ');

    if (context.m_bAsDocument) {
        version.Keep();
        m_removedNodes = XmlDocument();
        m_removedNodes.root().appendCopy(root.child(LIT_REMOVED_NODES));
        if (io) {
            io->SetFileIdent(XmlGetAttribute(root, "FileIdent"));
            // The XML of a package lies where it was unpacked.
            const QString document = LitGetRealPath(io->GetDocumentPath());
            const bool isPackage =
                CLitIO::GetExtension(document).toLower() == GetPackageExtension();
            LitFindMovedChapters(root, isPackage ? document : path, *io);
        }
        if (CLitLoadOnDemandManager* const loader = m_pVornic->GetLoadOnDemandManager())
            loader->m_bKnowsProducts = XmlGetAttribute(root, KNOWS_PRODUCTS) == u"1";
        m_orderOfViews = XmlGetAttribute(root, ORDER_OF_VIEWS).split(u'#', Qt::SkipEmptyParts);
    }
    if (io) LitFindMovedFiles(root, path, *io, context.m_bAsDocument);
    const bool isLinked = context.m_pParentGroup;
    if (CLitLoadOnDemandManager* const loader = m_pVornic->GetLoadOnDemandManager();
        loader && isLinked)
        loader->GetEditedProducts().SetFileIdent(
            context.m_pParentGroup->GetAbsoluteInstanceOfPath(),
            XmlGetAttribute(root, "FileIdent"));
    const double frameScale = JoinTimeline(root, *m_pVornic, context);
    KeepRealSize(root, *m_pVornic, context);
    context.m_quantities.SetFrameScale(frameScale);
    const CLitIOManager::FolderScope folder(io, CLitURI(path));
    const bool isOlder = XmlGetAttribute(root, RESTS_AS_LEFT) != u"1";
    LitCreatedObjects own;
    LitCreatedObjects& objects = created ? *created : own;
    {
        LitFileProgress progress(*m_pVornic, LitFileProgress::LIT_LOADING);
        const int total = progress.IsActive() ? CountObjects(root) : 0;
        int done = 0;
        const QScopedValueRollback advancing(context.m_advance);
        if (total > 0) context.m_advance = [&] { progress.Set(double(++done) / total); };
        const QScopedValueRollback consuming(context.m_bConsumesElements, true);
        LoadSections(root, objects, context);
    }
    // What rests in a linked document is that document's.
    if (isOlder && !isLinked)
        for (const LitRef<CLitObject>& object : objects)
            if (const auto* const actor = dynamic_cast<const CLitActor*>(object.get());
                actor && actor->IsSpecialActor())
                m_olderAnnotations.insert(object);

    // Values of rest were given last; the animation shows those of its present time.
    CLitKKeyframer* const keyframer = m_pVornic->GetKeyframer();
    if (keyframer && m_pVornic->IsAnimationMode() && !keyframer->GetAnimatedObjects().empty())
        keyframer->ApplyTimeChange(-1, keyframer->GetTime());
    return true;
}

bool CLitKObjGlobalServer::Save(const QString& path, CLitSaveContext& context) {
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    if (!scene) return false;
    if (context.m_path.isEmpty()) context.m_path = path;
    CLitIOManager* const io = m_pVornic->GetIOManager();
    const LitWithoutLooks withoutLooks(*m_pVornic);
    // Measurements tell distances of where the parts were in the last frame until they follow.
    scene->GetSceneRoot();

    const LitRef<CLitVersionHistoryList> history = io ? io->CopyVersionHistory() : nullptr;
    if (io && io->GetVersionHistory()) io->GetVersionHistory()->EnsureCurrentEntry();

    scene->m_nObjectsToSave = std::int32_t(scene->GetActors(LitActorCategory::LIT_ALL).size());
    scene->m_nObjectsSaved = 0;
    const LitRef<CLitProgressBar> progress = m_pVornic->GetProgressBar();
    constexpr int writingText = 11207;
    // Parts may be as they are stored, not as they are shown, and threads may be writing them.
    const bool handledEvents = progress && progress->SetHandlesEvents(false);
    if (progress) progress->BeginStep(1.0, platform::text(writingText));
    const auto end = qScopeGuard([&] {
        if (progress) {
            progress->EndStep();
            progress->SetHandlesEvents(handledEvents);
        }
        scene->m_nObjectsToSave = 0;
    });

    XmlDocument document;
    const XmlElement root = LitMakeDocumentRoot(document, DOCUMENT_ROOT);
    if (io) root.setAttribute("FileIdent", io->GetFileIdent());
    root.setAttribute(RESTS_AS_LEFT, "1");
    if (!context.m_filesBeside.isEmpty())
        root.setAttribute(FILES_BESIDE, context.m_filesBeside.join(u' '));
    if (const CLitLoadOnDemandManager* const loader = m_pVornic->GetLoadOnDemandManager();
        loader && loader->m_bKnowsProducts)
        root.setAttribute(KNOWS_PRODUCTS, "1");
    if (!context.m_bEmbed && !m_orderOfViews.isEmpty())
        root.setAttribute(ORDER_OF_VIEWS, m_orderOfViews.join(u'#'));
    if (io) {
        std::vector<QString> references;
        scene->CollectFileReferences(references, false);
        LitWriteChapters(root, context.m_path, *io, references);
        LitWriteWaysToFiles(root, context.m_path, *io, references);
    }
    m_pVornic->WriteManagers(root, &context);
    if (const CLitKPropertyManager* definitions = m_pVornic->GetPropertyManager()) {
        const bool isAlone =
            context.m_bEmbed || LitIsPassingFile(definitions->GetExternalFilePath());
        definitions->WriteDefinitionsXml(root, isAlone ? QString() : context.m_path);
    }

    const XmlElement objects = XmlAppendElement(root, "Server");
    objects.setAttribute("Type", "CLitServerModifiable");
    const auto writeContent = [&] {
        if (CLitKAssyRoot* tree = scene->GetAssyRoot()) tree->SaveXML(objects, &context);
        CLitSaveContext registered = context;
        registered.m_bModifiables = true;
        SaveModifiables(objects, &registered);
        const CLitKKeyframer* const keyframer = m_pVornic->GetKeyframer();
        if (keyframer && context.m_bTracks) keyframer->WriteXml(root);
    };
    if (CLitScenarioManager* const scenarios = m_pVornic->GetScenarioManager();
        scenarios && context.m_bTracks)
        scenarios->WriteArranged(writeContent);
    else
        writeContent();
    if (const CLitViewportManager* viewports = m_pVornic->GetViewportManager())
        viewports->SaveViews(root, &context);
    if (const CLitKSelectionManager* selections = m_pVornic->GetSelectionManager()) {
        selections->GetGroups().SaveXml(root, &context);
        const XmlElement list = XmlSelectNodes(root, "Server").back();
        if (!list.firstChild()) list.remove();
    }
    if (!context.m_bEmbed) RemoveContentOfInstances(root, *scene->GetAssyRoot());
    root.appendCopy(m_removedNodes.documentElement());

    const platform::XmlResult result = document.save(path);
    if (!result) {
        if (io) io->SetVersionHistory(history);
        CLitXmlLog::Instance().WriteMessage(
            QStringLiteral("*** ERROR *** saving %1: %2").arg(path, result.message()));
    }
    return bool(result);
}

bool CLitKObjGlobalServer::SaveViews(const QString& path, const std::vector<CLitView*>* views) {
    const CLitViewportManager* const viewports =
        m_pVornic ? m_pVornic->GetViewportManager() : nullptr;
    if (!viewports) return false;
    const LitWithoutLooks withoutLooks(*m_pVornic);
    XmlDocument document;
    CLitSaveContext context;
    context.m_path = path;
    viewports->SaveViews(LitMakeDocumentRoot(document, VIEWS_ROOT), &context, views);
    return bool(document.save(path));
}

int CLitKObjGlobalServer::LoadViews(const QString& path, CLitLoadContext& context,
                                    LitCreatedObjects* created) {
    XmlDocument document;
    if (!m_pVornic || !Open(document, path) ||
        document.documentElement().name() != QLatin1String(VIEWS_ROOT))
        return -1;
    const LitDocumentVersionScope version(document.documentElement(), m_pVornic);
    LitCreatedObjects views;
    LoadSections(document.documentElement(), views, context);
    if (created) created->insert(created->end(), views.begin(), views.end());
    return int(views.size());
}

/*
 * Turns models that have geometry but no assembly into nodes of the document's tree. Two readers
 * are registered during static initialization, one for our own geometry extensions and one with an
 * empty list of extensions. Both read a scene graph and end in AddModel, which has TreeBuilder
 * make groups and actors below a new group, names them, hangs that group into the tree and appends
 * it to the load's branches. Null as a result means that nothing was added here, and a message
 * tells why, unless another reader took over.
 */
#include "engine/document/core/LitProjectPropSet.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitModelReaders.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/factories/LitObjFactory.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/group/LitProductUnit.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/geometryfile/LitGeometryFile.h"
#include "engine/storage/io/LitFileErrors.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitFileProgress.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/package/LitVRKLoader.h"
#include "engine/storage/package/LitVRKPackage.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"
#include "sgl/base/LitUserData.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "sgl/io/sglModelFile.h"
#include "sgl/io/sglTextModels.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglTransform.h"

#include <QScopedValueRollback>

#include <map>

using Result = std::unique_ptr<CLitDBRoot>;

namespace {

std::int32_t GetID(QStringView name) { return CLitPropIDServer::Instance().GetID(name); }

/// Makes an assembly out of a model that has only geometry: a part of each geode, a group of each
/// node with several children.
class TreeBuilder {
public:
    /// An empty source file stands for the document's own.
    TreeBuilder(CLitVornic& core, const QString& sourceFile)
        : m_core(core), m_sourceFile(sourceFile) {}

    // Recursive. The frame above gathers the transforms passed since the last group that was made.
    // A node that is neither a geode nor a group with children is dropped, so empty groups never
    // reach the tree.
    void Add(sglNode& node, CLitAssyGroup& parent, const CLitFrame& above = {}) {
        if (auto* const geode = dynamic_cast<sglGeode*>(&node)) {
            AddPart(*geode, parent, above);
            return;
        }
        auto* const group = dynamic_cast<sglGroup*>(&node);
        if (!group || group->getNumChildren() == 0) return;
        CLitFrame frame = above;
        if (const auto* const transform = dynamic_cast<const sglTransform<float>*>(&node))
            frame.SetMatrix(above.GetMatrix() * transform->getMatrix());
        // A single child needs no group of its own: the frame goes down to it, and this node's
        // name is lost. A transform A above a transform B above one geode gives one part with the
        // frame A * B.
        if (group->getNumChildren() == 1) {
            Add(*group->getChild(0), parent, frame);
            return;
        }
        const auto made = LitMake<CLitKAssyGroup>(&m_core);
        Place(*made, parent, QString::fromStdString(node.getName()), frame);
        // The children start from the identity again, as the new group has taken the frame.
        // Handing it on would apply it twice.
        for (std::size_t i = 0; i < group->getNumChildren(); ++i)
            Add(*group->getChild(i), *made);
    }

private:
    /// Geometry that has nothing but line strips is a wire.
    LitRef<CLitActor> MakeActor(const sglGeode& geode) {
        // A geode without geometries isn't a wire and gets a mesh actor; the loop ends at the
        // first geometry of another kind.
        bool isWire = geode.getNumGeometries() > 0;
        for (std::size_t i = 0; isWire && i < geode.getNumGeometries(); ++i)
            isWire = dynamic_cast<const sglLineStripSet*>(geode.getGeometry(i));
        const CLitAObjGlobalServer* const server = isWire ? m_core.GetObjGlobalServer() : nullptr;
        CLitKObjFactory* const wires =
            server ? server->FindFactory(QStringLiteral("CLitActorCurveWire")) : nullptr;
        // Reached for ordinary geometry, but also for wires when there is no global server or it
        // has no such factory.
        if (!wires) return LitMake<CLitActorMesh>(&m_core);
        return dynamic_cast<CLitActor*>(wires->CreateSample().get());
    }

    // Makes the actor for one geode. The geode has its record before the actor gets it, and the
    // actor is in the tree before its geometry type is set.
    void AddPart(sglGeode& shared, CLitAssyGroup& parent, const CLitFrame& frame) {
        // An actor moves the transform above its geode: one in several places stays where it is.
        const sglRef<sglGeode> geode =
            shared.getNumParents() > 1 ? LitCopyGeode(shared) : sglRef<sglGeode>(&shared);
        // GroupLayers later casts the user data of each part's geode without looking, so a geode
        // that has none of this type gets a record here.
        auto* record = dynamic_cast<CLitUserData*>(geode->getUserData());
        if (!record) {
            const auto made = sglMake<CLitUserData>();
            made->m_strIdent = CLitIO::NewIdString(8).toStdString();
            geode->setUserData(made);
            record = made.get();
        }
        const LitRef<CLitActor> actor = MakeActor(*geode);
        // The geode's own name serves only when the record has no description.
        const std::string& name =
            record->m_strDescription.empty() ? geode->getName() : record->m_strDescription;
        actor->SetGeode(geode.get());
        if (CLitAObjGlobalServer* server = m_core.GetObjGlobalServer())
            server->RegisterGeode(geode.get(), m_sourceFile);
        Place(*actor, parent, QString::fromStdString(name), frame);
        static const std::int32_t s_nKind = GetID(u"Actor.GeometryType");
        // Only a positive kind is taken over, so the cast to unsigned below can't turn a negative
        // one into a huge value. Otherwise the actor keeps the type that it was made with.
        if (record->m_nKind <= 0) return;
        const LitRef<CLitIModifier> modifier = actor->MakeGeometryTypeModifier();
        auto* const kind = dynamic_cast<CLitPropEnum*>(modifier->GetProperty());
        if (!kind) return;
        kind->SetValue(std::uint32_t(record->m_nKind));
        actor->SetGeometryType(kind);
        actor->AddNeutralProperty(s_nKind);
    }

    // Shared by parts and groups. Name and frame are set before they are marked as neutral.
    void Place(CLitKAssyGroup& node, CLitAssyGroup& parent, const QString& name,
               const CLitFrame& frame) {
        static const std::int32_t s_nName = GetID(u"Actor.Name");
        static const std::int32_t s_nLocation = GetID(u"Actor.Location");
        node.SetDisplayName(name);
        parent.AddChild(&node);
        node.SetLocalFrame(frame);
        // Documents hold the values of rest.
        node.AddNeutralProperty(s_nName);
        node.AddNeutralProperty(s_nLocation);
    }

    // Held by reference, so it has to outlive the builder.
    CLitVornic& m_core;
    const QString m_sourceFile;
};

/// New identifiers as the user wants those of imported models. What is read anew with each opening
/// always gets the same ones, by which views and links find it.
void NameNodes(CLitKAssyGroup& group, CLitAssyGroup& parent, bool isReadAnew) {
    const CLitIOManager* const io = group.GetVornic()->GetIOManager();
    const std::uint32_t type = CLitVornicPreferences::GetWorkingCopy().GetIOIdentifierType();
    // Type 0 gives each node a fresh identifier that differs with each import, which is why
    // content that is read anew doesn't take this way even then.
    if (type == 0 && !isReadAnew) {
        std::vector<CLitAssyNode*> nodes;
        group.CollectNodes(nodes);
        for (CLitAssyNode* node : nodes)
            node->SetName(CLitIO::NewIdString(8));
        return;
    }
    // The mode is shared state: it holds for the rest of this function and gets its old value back
    // on every way out. The type of the document's manager goes before the preference.
    const QScopedValueRollback mode(CLitIO::IdentifierMode(),
                                    std::int32_t(io ? io->GetIOIdentifierType() : type));
    // Begins with the names of the future siblings, so that the group doesn't get one of theirs.
    CLitIO::IdentifierTable used;
    for (const CLitAssyNode& other : parent.GetChildren())
        used.try_emplace(other.GetName(), 1);
    CLitSceneManager::AssignIdents(&group, true, used);
    CLitLoadOnDemandManager* const demand = group.GetVornic()->GetLoadOnDemandManager();
    if (isReadAnew && demand) demand->GetEditedProducts().NameContent(parent, group);
}

/// The parts of a layer join the selection group of its name. False without any layers.
bool GroupLayers(CLitKSelectionManager& selections, CLitKAssyGroup& model) {
    LitActorList parts;
    model.CollectActors(parts);
    // Remembers the group of each layer, so that it is looked up or made once. Parts in the layers
    // A, B and A cause two lookups, and the third part goes straight into the first group.
    std::map<std::string, CLitSelection*> layers;
    for (CLitActor* part : parts) {
        const auto& record = static_cast<const CLitUserData&>(*part->GetGeode()->getUserData());
        if (record.m_strLayerName.empty()) continue;
        CLitSelection*& layer = layers[record.m_strLayerName];
        const QString name = QString::fromStdString(record.m_strLayerName);
        if (!layer) layer = selections.FindGroupByName(name);
        if (!layer) {
            const auto made = LitMake<CLitSelection>();
            made->SetIdent(CLitIO::NewIdString(8));
            made->SetDisplayName(name);
            made->SetPersistent(true);
            selections.GetGroups().AddUnique(made);
            // The map has only plain pointers; the manager's list is what holds the new group
            // after this block.
            layer = made.get();
        }
        layer->Add(part);
    }
    // Also true when every layer found its group already there.
    return !layers.empty();
}

void AddModel(CLitSceneManager& scene, LitModelLoad& load, sglNode& model) {
    const auto group = LitMake<CLitKAssyGroup>(scene.GetVornic());
    group->SetDisplayName(CLitIO::GetFileTitle(load.m_model.m_path));
    group->AddNeutralProperty(GetID(u"Actor.Name"));
    // The parent is the one that the load gives, else the group at the path that the model names,
    // else the assembly root. A path that leads to a node which isn't a group ends at the root
    // too.
    CLitAssyGroup* parent = load.m_pParent;
    if (CLitAssyNode* named = parent ? nullptr : scene.FindNodeByPath(load.m_model.m_group))
        parent = named->AsGroup();
    if (!parent) parent = scene.GetAssyRoot();
    // Named before it is found by names.
    TreeBuilder builder(*scene.GetVornic(), load.m_bAsDocument ? QString() : load.m_model.m_path);
    // A plain group on top would only repeat the group made above, so its children go in directly.
    // The exact type is compared because a transform is a group as well, and its matrix would be
    // lost this way.
    if (auto* const tree = dynamic_cast<sglGroup*>(&model);
        tree && typeid(model) == typeid(sglGroup)) {
        for (std::size_t i = 0; i < tree->getNumChildren(); ++i)
            builder.Add(*tree->getChild(i), *group);
    } else {
        builder.Add(model, *group);
    }
    // Has to come before AddChild: NameNodes takes the names of the parent's children as used, and
    // the group mustn't meet itself among them. A parent given by the load counts as read anew.
    NameNodes(*group, *parent, load.m_pParent);
    parent->AddChild(group.get());
    load.m_branches.push_back(group.get());
    // Adds to the flag, so a model without layers doesn't clear what an earlier one has set.
    if (CLitKSelectionManager* const selections = scene.GetVornic()->GetSelectionManager())
        load.m_bSelectionGroups |= GroupLayers(*selections, *group);
}

/// A document measures in the unit of the geometry that it begins with. What comes into one keeps
/// its real size, but what the document names already has its place and size.
void TakeUnit(CLitVornic& core, const LitModelLoad& load, const CLitUnit& unit) {
    // Has to run after AddModel, since the second case below takes the last branch. A unit that
    // isn't a length changes nothing.
    if (unit.m_nType != CLitUnit::LIT_UNIT_LENGTH) return;
    CLitUnitManager& units = *core.GetUnitManager();
    const CLitLoadOnDemandManager* const loader = core.GetLoadOnDemandManager();
    if (load.m_bAsDocument) {
        // Works on a copy of the document's unit, of which only the range is replaced.
        CLitUnit own = units.GetLengthUnit();
        own.SetRangeLitToSI(unit.GetRangeLitToSI());
        units.SetLengthUnit(own);
    } else if (!load.m_pParent) {
        LitSetLengthUnit(*load.m_branches.back()->AsKGroup(), unit.GetFactorToSI());
    } else if (loader && load.m_pParent == loader->m_pInserted) {
        // Here the parent itself gets the unit, not the branch below it. Under any other parent
        // nothing is converted.
        LitSetLengthUnit(*load.m_pParent, unit.GetFactorToSI());
    }
}

Result ReadGeometry(CLitSceneManager& scene, LitModelLoad& load) {
    CLitVornic& core = *scene.GetVornic();
    CLitIOManager* const io = core.GetIOManager();
    const QString path = load.m_model.m_path;
    CLitVRKLoader loader;
    Result file;
    if (IsExistingFile(path)) {
        LitFileProgress progress(core, LitFileProgress::LIT_LOADING);
        // The callback refers to the progress object, which ends with this block, so Load may run
        // only inside it.
        loader.m_progress = [&progress](double share) { progress.Set(share); };
        loader.m_nLevelOfDetail = core.GetProjectOptions().GetLevelOfDetail();
        file = loader.Load(path);
    }
    if (!file || !file->GetRoot()) {
        // A missing file never reached the loader, so it can't count as one of unknown version.
        LitReportFileError(&core,
                           loader.HasUnknownVersion() ? LIT_FILE_UNKNOWN_VERSION
                           : IsExistingFile(path)     ? LIT_FILE_UNREADABLE
                                                      : LIT_FILE_MISSING,
                           {path});
        return nullptr;
    }
    // An incomplete file is no failure: what could be read is still added, and the manager is told
    // of the gap.
    if (loader.IsIncomplete()) {
        if (io) io->SetIncomplete(true);
        LitReportFileError(&core, LIT_FILE_INCOMPLETE, {path});
    }
    if (io && load.m_bAsDocument) {
        io->m_record = loader.m_record;
        io->SetGeometryFile(path);
    }
    // Goes through the tree while it is still as the loader left it, before AddModel gives its
    // geodes to actors.
    LitFindTextures(core, path, *file->GetRoot());
    AddModel(scene, load, *file->GetRoot());
    TakeUnit(core, load, loader.GetLengthUnit());
    // Geodes hang below their actors from here on.
    file->SetRoot(nullptr);
    // Looks for a document of the same name beside the geometry. Its path is passed on only if
    // that file is there.
    const QString document = CLitIO::RemoveExtension(path) + u'.' + GetDocumentXmlExtension(false);
    if (IsExistingFile(document)) file->m_strDocumentPath = document.toStdString();
    return file;
}

const LitModelReaderRegistrar s_geometry({GetGeometryExtension(), GetShortGeometryExtension()},
                                         &ReadGeometry);

/// Everything that isn't ours, through the plug-in for its extension.
Result ReadForeignModel(CLitSceneManager& scene, LitModelLoad& load) {
    CLitVornic& core = *scene.GetVornic();
    const QString path = load.m_model.m_path;
    const QString package = CLitIO::RemoveExtension(path, true) + u'.' + GetPackageExtension();
    // Tried before the check that the file exists. The load's path is changed to the package, and
    // the reader for packages does all the rest.
    if (CLitPreferences::GetInstance().GetIOOpenVRKFileIfExist() &&
        LitDoesPackageStandFor(package, path)) {
        load.m_model.m_path = package;
        return scene.OpenFileByType(load);
    }
    if (!IsExistingFile(path)) {
        LitReportFileError(&core, LIT_FILE_MISSING, {path});
        return nullptr;
    }
    const sglRef<sglNode> model = sglReadModelFile(ToSystemPath(path).toStdString());
    QStringList missed;
    for (const std::string& name : sglTakeMissedModels())
        missed << QString::fromStdString(name);
    // An empty name in the list means that the file itself was cut off. From "a", "" and "a" the
    // flag becomes true and "a" stays twice, which the message below reduces to one.
    const bool isCutOff = missed.removeAll(QString()) > 0;
    if (!model && !missed.isEmpty()) {
        missed.removeDuplicates();
        LitReportFileError(&core, LIT_FILE_LACKS_ALL, {path, LitListFiles(missed)});
        return nullptr;
    }
    // No file was named as missed here, so the fault lies with this one: unreadable if its
    // extension has a reader, else of an unknown kind.
    if (!model) {
        const std::string extension = CLitIO::GetExtension(path).toLower().toStdString();
        LitReportFileError(
            &core, sglFindModelReader(extension) ? LIT_FILE_UNREADABLE : LIT_FILE_UNKNOWN_KIND,
            {path});
        return nullptr;
    }
    const LitFileErrorScope errors(core);
    // A model that came in spite of missed files is kept, and each of them gets its own message.
    for (const QString& name : missed)
        LitReportMissedFile(core, path, name);
    if (isCutOff) {
        if (CLitIOManager* const io = core.GetIOManager()) io->SetIncomplete(true);
        LitReportFileError(&core, LIT_FILE_INCOMPLETE, {path});
    }
    AddModel(scene, load, *model);
    load.m_bForeignFormat = true;
    // Carries only the path, as the geometry already hangs in the scene.
    auto result = std::make_unique<CLitDBRoot>();
    result->m_strDocumentPath = path.toStdString();
    return result;
}

const LitModelReaderRegistrar s_others({}, &ReadForeignModel);

} // namespace

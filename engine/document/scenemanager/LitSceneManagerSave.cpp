/*
 * Prepares a document for saving, writes it as a package, a copy or a bare geometry file, exports
 * it, and shortens lists of objects to the groups that stand for them. SavePackage drives most of
 * it: PrepareSave loads what is missing or asks the user, the referenced files are collected and
 * confirmed, WriteGeometry compresses the parts while the XML is written, and the package is put
 * together last. Identifiers tie geometry to the parts that name it, so TellApart has to run
 * before either is written. Scope guards undo the temporary state whichever way a method returns.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitIAssociatedGeometry.h"
#include "engine/document/scenemanager/LitPublications.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitFileErrors.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitFileProgress.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitLinksOutside.h"
#include "engine/storage/io/LitPresentState.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "engine/storage/io/LitSaveContext.h"
#include "engine/storage/io/LitStyleSheets.h"
#include "engine/storage/package/LitVRKLoader.h"
#include "engine/storage/package/LitVRKPackage.h"
#include "engine/storage/readers/LitDocumentVersion.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/forms/LitWrittenFiles.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/values/LitUnitManager.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"
#include "sgl/base/LitUserData.h"
#include "sgl/geosets/sglGeoSet.h"
#include "sgl/io/sglModelFile.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglTransform.h"
#include "sgl/state/sglMaterial.h"

#include <QFileInfo>
#include <QScopedValueRollback>
#include <QScopeGuard>

#include <compare>
#include <limits>
#include <map>
#include <set>
#include <tuple>
#include <unordered_map>
#include <utility>

namespace {

/// What tells geometry apart: its arrays, which copies of it share, and the pictures on it, which
/// may have been changed on one of them.
struct Content {
    explicit Content(const LitDrawableList& drawables) {
        for (const sglRef<sglDrawable>& drawable : drawables) {
            const auto* const set = dynamic_cast<const sglGeoSet*>(drawable.get());
            // The first set that has vertices gives the address that stands for the whole shape.
            // Copies that share this array are equal, while two separate arrays with the same
            // numbers in them are not.
            if (!m_pArrays && set) m_pArrays = set->getVertices().getElements();
            const sglMaterial* const material = FindMaterial(*drawable);
            // A drawable without a material adds no layers. Colours aren't compared, so copies
            // that differ only in colour still count as the same geometry.
            const int layers = material ? material->getTextureCount() : 0;
            for (int i = 0; i < layers; ++i) {
                const sglMaterial::TextureLayer& layer = material->textureLayers[i];
                m_layers.emplace_back(layer.name, layer.mode, layer.wrap, layer.transparent);
            }
        }
    }
    // Equality decides in Visit whether two nodes may share an identifier. The order is needed
    // because the content is part of a map key.
    auto operator<=>(const Content&) const = default;

    const void* m_pArrays = nullptr;
    std::vector<std::tuple<std::string, int, int, bool>> m_layers;
};

// Null also when the node carries user data of another type. Callers take that as geometry without
// an identifier and pass over it.
CLitUserData* GetRecord(const sglNode* node) {
    return node ? dynamic_cast<CLitUserData*>(node->getUserData()) : nullptr;
}

sglGeode* GetAssociatedGeometry(CLitActor& actor) {
    const auto* const annotation = dynamic_cast<CLitIAssociatedGeometry*>(&actor);
    return annotation ? annotation->GetAssociatedGeometry() : nullptr;
}

/// It came with another document, which the saved one only names.
bool IsInInstance(const CLitActor& actor) {
    // The climb starts at the parent, so an instance path on the actor itself doesn't count, only
    // one on a group above it.
    for (const CLitAssyGroup* above = actor.GetParent(); above; above = above->GetParent())
        if (!above->GetInstanceOfPath().isEmpty()) return true;
    return false;
}

/// Geometry with the identifier that it had.
using FormerIdents = std::vector<std::pair<sglRef<sglNode>, std::string>>;

/// Gives different geometry different identifiers: a file holds one of each.
class IdentGiver {
public:
    explicit IdentGiver(CLitAObjGlobalServer* server) : m_server(server) {}

    /// Nothing gets it: a part names by it what isn't there.
    void Reserve(const QString& ident) {
        // The empty content has no array address, and Visit turns back before comparing such
        // content, so no geometry ever matches a reserved identifier. Reserving must come before
        // the visits, since try_emplace leaves an earlier owner in place.
        if (!ident.isEmpty()) m_owners.try_emplace(ident.toStdString(), LitDrawableList());
    }

    // The first geometry with an identifier keeps it, and copies with equal content share it. Take
    // three nodes named "5" with the contents A, B and B: the first stays "5", the second gets a
    // new identifier, and the third gets the same new one, because both look it up under "5" and
    // B.
    void Visit(sglNode* node, const LitDrawableList& drawables) {
        const CLitUserData* const record = GetRecord(node);
        if (!record) return;
        const Content content(drawables);
        if (!content.m_pArrays) return;
        const std::string ident = record->GetName();
        // "-1" counts as no identifier, so it is replaced even on the first geometry that has it.
        // The emplace does two jobs: it claims a free identifier, or yields the content of the
        // present owner for the comparison.
        if (ident != "-1" && m_owners.try_emplace(ident, content).first->second == content) return;
        std::string& other = m_renamed[{ident, content}];
        // The lookup above leaves an empty string for a new pair, so an identifier is made once
        // for each pair and reused for later copies.
        if (other.empty()) other = CLitIO::NewIdString(8).toStdString();
        Rename(m_server, node, other);
        m_former.emplace_back(node, ident);
    }

    static void Rename(CLitAObjGlobalServer* server, sglNode* node, const std::string& ident) {
        // The server is told while the record still holds the former identifier; the record
        // follows afterwards. Without a server only the record changes.
        if (auto* const geode = dynamic_cast<sglGeode*>(node); server && geode)
            server->ReregisterGeode(geode, QString::fromStdString(ident));
        // There is no check for a missing record here: nodes come from Visit, which has found one,
        // or from the list that Visit filled.
        GetRecord(node)->m_strIdent = ident;
    }

    // Empties the giver's list, so it is to be called once, after the last visit.
    FormerIdents TakeFormer() { return std::move(m_former); }

private:
    CLitAObjGlobalServer* const m_server;
    // In the order of the changes. The references keep the nodes alive until their identifiers are
    // given back, even if the scene drops them meanwhile.
    FormerIdents m_former;
    /// What has an identifier, and the new identifiers of others that had the same.
    std::unordered_map<std::string, Content> m_owners;
    std::map<std::pair<std::string, Content>, std::string> m_renamed;
};

/// The saved document only names the geometry's own file. `named`: those that even a document which
/// takes in its sources leaves where they are.
bool IsElsewhere(const CLitActor& actor, bool withSources, const QSet<QString>& named) {
    const QString& file = actor.GetSourceFile();
    // Without sources, a part with a source file or inside an instance stays out. With sources
    // only the named files count: a part from "a.vrk" is stored unless "a.vrk" is in the set, and
    // being in an instance no longer matters.
    if (!withSources) return !file.isEmpty() || IsInInstance(actor);
    return named.contains(file);
}

/// Not for geometry that stays elsewhere as its file names it.
FormerIdents TellApart(CLitAObjGlobalServer* server, const LitActorList& actors, bool withSources,
                       const QSet<QString>& named = {}) {
    IdentGiver giver(server);
    // A full pass of its own, because a part that only refers to missing geometry may come later
    // in the list than one whose geometry has the same identifier.
    for (const CLitActor* actor : actors)
        if (!actor->GetGeode() && actor->GetSourceFile().isEmpty())
            giver.Reserve(actor->GetExternalReference());
    for (CLitActor* actor : actors) {
        if (!IsElsewhere(*actor, withSources, named))
            giver.Visit(actor->GetGeode(), actor->GetDrawables());
        sglGeode* const faces = GetAssociatedGeometry(*actor);
        // The faces of an annotation are judged only by the instance they are in, not by the
        // actor's source file as its own geometry is above.
        if (!faces || (!withSources && IsInInstance(*actor))) continue;
        LitDrawableList drawables;
        CLitActor::CollectNodeDrawables(faces, drawables);
        giver.Visit(faces, drawables);
    }
    return giver.TakeFormer();
}

/// A group stands for a document that wasn't found.
bool HasLostInstance(CLitAssyGroup& top) {
    std::vector<CLitAssyNode*> nodes;
    top.CollectNodes(nodes);
    return std::ranges::any_of(nodes, [](CLitAssyNode* node) {
        const CLitAssyGroup* const group = node->AsGroup();
        return group && !group->HasChildren() && !group->GetInstanceOfPath().isEmpty() &&
               group->GetAbsoluteInstanceOfPath().isEmpty();
    });
}

} // namespace

// Returns true when nothing would be lost or when the user accepts the loss. False means that the
// caller must stop before it writes anything.
bool CLitSceneManager::PrepareSave(bool withInstances) {
    CLitIOManager* const io = m_pVornic->GetIOManager();
    if (io) io->RestoreFiles();
    // Their look is no part of the document.
    if (CLitKSelectionManager* const selections = m_pVornic->GetSelectionManager())
        selections->ClearGhosts();
    CLitLoadOnDemandManager* const demand = m_pVornic->GetLoadOnDemandManager();
    LitActorList own = GetActors(LitActorCategory::LIT_ALL);
    // What instances bring is left out here, so a save without them doesn't load their geometry.
    std::erase_if(own, [](const CLitActor* actor) { return IsInInstance(*actor); });
    if (demand && withInstances && m_root)
        demand->LoadUnseen({m_root.get()});
    else if (demand)
        demand->LoadForActors(own);

    // Asked only after the loading above, so that what could still be loaded isn't reported as
    // lost.
    const LitLosses losses = io ? io->GetLosses(withInstances) : LitLosses();
    const bool lacksActors =
        std::ranges::any_of(GetActors(LitActorCategory::LIT_ALL), [&](const CLitActor* actor) {
            // Such a part has neither geometry nor a source file, only a reference to geometry
            // that is still awaited. A part with a source file isn't counted, as the document can
            // go on naming that file.
            const bool waits = losses.m_bAwaitsGeometry && !actor->GetGeode() &&
                               !actor->GetExternalReference().isEmpty() &&
                               actor->GetSourceFile().isEmpty();
            return waits || (!actor->IsUpdateEnabled() && (withInstances || !IsInInstance(*actor)));
        });
    const bool lacksInstances =
        withInstances && m_root && (m_root->HasUnloadedContent() || HasLostInstance(*m_root));
    const CLitKPropertyManager* const definitions = m_pVornic->GetPropertyManager();
    // Undefined values don't raise the question when the property manager is told to lose them
    // unasked, as SaveCopy does for its run.
    const bool losesValues =
        losses.m_bUndefinedValues && !(definitions && definitions->m_bLosesUnasked);
    const bool areFilesIncomplete = losses.m_bIncomplete || losses.m_bUnknownContent;
    constexpr int incompleteText = 71127;
    if (!lacksActors && !lacksInstances && !areFilesIncomplete && !losesValues) return true;
    // The Return key answers No, so a hasty confirmation doesn't save an incomplete document.
    return platform::ask({.text = platform::text(incompleteText),
                          .buttons = platform::PromptButtons::YesNo,
                          .onReturn = platform::PromptAnswer::No}) == platform::PromptAnswer::Yes;
}

void CLitSceneManager::IdentifyGeometry() {
    // The list of former identifiers is dropped on purpose: the new ones stay in the document.
    // WriteGeometry, in contrast, gives back those that it changes.
    TellApart(m_pVornic->GetObjGlobalServer(), GetActors(LitActorCategory::LIT_ALL), false);
}

/// `meanwhile` runs once while the geometry is compressed, and may take parts out of it.
static bool WriteGeometry(CLitSceneManager& scene, const QString& documentPath, const QString& path,
                          bool withSources, const QSet<QString>& named = {},
                          const std::function<bool()>& meanwhile = {}) {
    CLitVornic* const core = scene.GetVornic();
    CLitIOManager* const io = core ? core->GetIOManager() : nullptr;
    if (!io) return false;
    CLitVRKLoader writer;
    writer.SetQuantisationBits(int(io->GetIOCompressionBits()));
    writer.m_bReduceAccuracy = io->GetIOReduceAccuracy();
    writer.m_dAccuracy = io->GetIOReduceAccuracyValue();
    writer.m_bWriteNormals = io->GetIOWriteNormals();
    if (const auto* const units =
            dynamic_cast<const CLitUnitManager*>(core->GetObject<CLitKUnitManager>()))
        writer.m_lengthUnit = units->GetLengthUnit();
    writer.m_fileIdent = io->GetFileIdent();
    writer.m_record = io->m_record;
    // Geometry that belongs to no actor counts as stored here. The test is the one that TellApart
    // uses, so geometry that keeps its place elsewhere isn't given a temporary identifier either.
    writer.m_isStoredElsewhere = [&](const sglGeode& geode) {
        CLitAssyGroup* const owner = CLitObjGlobalServer::FindObjectOfNode(&geode);
        const CLitActor* const actor = owner ? owner->AsActor() : nullptr;
        return actor && IsElsewhere(*actor, withSources, named);
    };

    // Files number their parts from 1: in one file they need other identifiers for a while.
    CLitAObjGlobalServer* const server = core->GetObjGlobalServer();
    // Only a file that takes in its sources mixes parts of several files, so only then can numbers
    // from 1 clash. Otherwise the list stays empty and the guard below has nothing to do.
    const FormerIdents former =
        withSources ? TellApart(server, scene.GetActors(LitActorCategory::LIT_ALL), true, named)
                    : FormerIdents();
    const auto giveBack = qScopeGuard([&] {
        for (const auto& [node, ident] : former)
            IdentGiver::Rename(server, node.get(), ident);
    });
    // Threads read the geometry: nothing is drawn meanwhile.
    CLitViewportManager* const viewports = core->GetViewportManager();
    if (viewports) viewports->PushRedrawLockAll(true);
    const auto unlock = qScopeGuard([viewports] {
        if (viewports) viewports->PopRedrawLockAll();
    });
    // Equal paths mean a bare geometry file. In a package the geometry is an entry with a path of
    // its own, and the XML carries the rest.
    const bool goesAlone = path == documentPath;
    // The document holds the rest as properties; geometry that goes alone is stored as it looks.
    writer.m_bOwnLooks = !goesAlone;
    // Hidden parts aren't in the scene, so the file gets a tree of its own.
    std::vector<sglRef<CLitUserData>> records;
    // The geodes are put into this tree as they are, not copied. Changes to them or their records
    // during the writing therefore concern the live scene.
    const auto tree = sglMake<sglGroup>();
    for (CLitActor* actor : scene.GetActors(LitActorCategory::LIT_ALL)) {
        if (sglGeode* const faces = GetAssociatedGeometry(*actor);
            faces && !goesAlone && (withSources || !IsInInstance(*actor)))
            tree->addChild(faces);
        CLitUserData* const record = GetRecord(actor->GetGeode());
        // Parts that aren't persistent are left out. The repeated run at the end relies on this to
        // drop what lost the mark during the first one.
        if (!record || !record->m_bPersistent) continue;
        // Kept to see after the writing whether each part that went in is still persistent.
        records.emplace_back(record);
        const auto place = sglMake<sglTransform<float>>();
        place->setName(actor->GetDisplayName().toStdString());
        // A file that goes alone shows the parts where they stand now; in a package they are
        // placed by their frame at rest.
        place->setMatrix(
            (goesAlone ? actor->GetWorldFrame() : actor->GetWorldFrameAtRest()).GetMatrix());
        place->addChild(actor->GetGeode());
        tree->addChild(place.get());
    }
    LitFileProgress progress(*core, LitFileProgress::LIT_WRITING_GEOMETRY);
    writer.m_progress = [&progress](double share) { progress.Set(share); };
    // The user has been told of another one, and isn't to hear of it at each save.
    const auto keepAccuracy = [&] {
        // The writer may have settled on another accuracy. It is compared as a float, the form
        // that the setting is handed over in, so rounding alone doesn't count as a change.
        if (const auto accuracy = float(writer.m_dAccuracy);
            accuracy != io->GetIOReduceAccuracyValue())
            io->SetIOReduceAccuracyValue(accuracy);
    };
    if (meanwhile)
        writer.m_meanwhile = [&] {
            // The setting is brought up to date first, so that the document written by the
            // callback already has the accuracy that was really used.
            keepAccuracy();
            return meanwhile();
        };
    if (!writer.Save(documentPath, path, tree.get())) return false;
    keepAccuracy();
    // If a part lost its mark during the writing, the file holds something that the document no
    // longer has, and it is written again. The callback isn't passed on, so it doesn't run twice.
    // The guards fire only on return, so the temporary identifiers that the XML was written with
    // still hold in the second run.
    return std::ranges::all_of(records, [](const auto& record) { return record->m_bPersistent; }) ||
           WriteGeometry(scene, documentPath, path, withSources, named);
}

bool CLitSceneManager::SaveGeometryFile(const QString& documentPath, const QString& path,
                                        bool withSources) {
    return WriteGeometry(*this, documentPath, path, withSources);
}

/// A document in the folder finds the file by the name that it has for it.
static bool LeadsTo(const QString& file, const QString& folder, const QString& reference) {
    // With the folder "C:/p", the reference "parts\a.vrk" becomes "C:/p/parts/a.vrk" and is
    // compared with the file by real path. An absolute reference is taken without the folder.
    const CLitURI path(QString(reference).replace(u'\\', u'/'));
    const QString place = path.IsRelative() ? folder + u'/' + path.ToString() : path.ToString();
    return LitGetRealPath(CLitIO::FindPath(place)) == LitGetRealPath(file);
}

// Returns true only when the package is written. A refusal by the user gives false without an
// error message, other failures after the packing was confirmed are reported.
bool CLitSceneManager::SavePackage(const QString& currentPath, const QString& target,
                                   const QString& password, bool deriveTarget,
                                   const QStringList& extraFiles, bool deleteSources) {
    CLitIOManager* const io = m_pVornic ? m_pVornic->GetIOManager() : nullptr;
    CLitAObjGlobalServer* const server = m_pVornic ? m_pVornic->GetObjGlobalServer() : nullptr;
    // PrepareSave stands last because it may load geometry and ask the user, which is pointless
    // when the target or a manager is missing.
    if (!io || !server || target.isEmpty() || !PrepareSave(true)) return false;
    const QString package =
        deriveTarget ? CLitIO::RemoveExtension(target) + u'.' + GetPackageExtension() : target;

    StopOutlineThread();
    const QString workFolder = m_pVornic->GetWorkFolder();
    const QString folder = workFolder + QStringLiteral("/save_") + CLitIO::NewIdString(8);
    const LitRef<CLitVersionHistoryList> history = io->CopyVersionHistory();
    bool isSaved = false;
    // Reads isSaved when the method ends, so each early return counts as a failure: the work files
    // go, the version history is put back and the outline thread starts again. The test of the
    // work folder keeps a path that starts at the root of the disk from being deleted.
    const auto end = qScopeGuard([&] {
        if ((deleteSources || !isSaved) && !workFolder.isEmpty())
            CLitIO::DeleteFolder(folder, true);
        if (!isSaved) io->SetVersionHistory(history);
        StartOutlineThread();
    });
    const QString xml = folder + u'/' + QString::fromUtf16(LIT_ENTRY_XML);
    const QString geometry = folder + u'/' + QString::fromUtf16(LIT_ENTRY_GEOMETRY);
    const QString picture = folder + u'/' + QString::fromUtf16(LIT_ENTRY_PICTURE);

    std::vector<QString> files(extraFiles.begin(), extraFiles.end());
    CLitViewportManager* const viewports = m_pVornic->GetViewportManager();
    if (viewports) viewports->IdentifyViews();
    CollectFileReferences(files);
    io->FetchResources(files);
    std::vector<LitPackageResource> resources;
    std::set<QString> found;
    /// Those that are named in full, as the package goes to another folder.
    std::map<QString, QString> originals;
    for (const QString& reference : files) {
        QString file = LitFindStateToPack(*io, package, reference,
                                          io->FindResourceFile(reference, LIT_MISSING_WARNING));
        // The link goes on leading to the original.
        if (LitIsLooseDocument(file) && !extraFiles.contains(reference)) {
            // An empty file keeps the reference in the list without anything to pack for it.
            resources.push_back({reference, {}});
            // The full name is needed only if the reference, read from the package's folder, would
            // no longer lead to the same file.
            if (!LitIsPassingFile(file) && !LeadsTo(file, CLitIO::GetFolder(package), reference))
                originals[reference] = file;
            continue;
        }
        // Only files found under the document's own reference are noted. A picture that turns up
        // in the folders below is packed too, but isn't added to the document's resources.
        if (!file.isEmpty()) found.insert(reference);
        // Pictures also come from the folders that people have named for them.
        if (file.isEmpty())
            if (const QString picture = LitFindPicture(*io, reference, LIT_MISSING_IGNORED);
                QFileInfo(picture).isFile())
                file = picture;
        resources.push_back({reference, file});
    }
    for (const QString& file : extraFiles)
        io->GetFileOrigins().AddChosen(io->FindResourceFile(file));
    CLitSaveContext context;
    context.m_path = package;
    // Geometry from these files stays there. The set goes to the confirmation, to WriteGeometry
    // and, within the context, to the writing of the XML, so that all three go by the same list.
    for (const CLitActor* const actor : GetActors(LitActorCategory::LIT_ALL))
        if (!actor->GetSourceFile().isEmpty())
            context.m_namedGeometry.insert(actor->GetSourceFile());
    if (!io->GetFileOrigins().ConfirmPacking(resources, context.m_namedGeometry)) return false;
    // What the user leaves out never becomes the document's own.
    std::map<QString, QString> own;
    std::set<QString> packed;
    for (const auto& [reference, file] : resources)
        if (found.erase(reference)) {
            // Each match is taken out of the set, so what remains was found but is no longer in
            // the list. With "a.png" and "b.png" found and only "a.png" still listed, "a.png"
            // becomes the document's own and "b.png" ends up in m_leftOut.
            own[reference] = file;
            packed.insert(reference);
        }
    io->AddResources(own, true);
    io->AddResources(originals, true);
    LitWrittenFiles written;
    written.m_leftOut = std::move(found);
    for (const auto& [reference, file] : originals)
        written.SetName(reference, file);
    LitLinksOutside links(*io, package, written, std::move(packed));

    // Only the package gets the pictures as they are shown: the document may stay the loose one.
    std::vector<LitPackageResource> styleSheets;
    for (auto& [reference, file] : resources) {
        // The resources were added to the document above with their original files, so the
        // pictures as shown reach only the package and the record of what was written into it.
        const QString former = std::exchange(file, io->FindAsShown(reference, file));
        if (file == former) continue;
        own[reference] = file;
        for (const QString& sheet : LitListStyleSheets(file))
            styleSheets.push_back({sheet, sheet});
    }
    resources.insert(resources.end(), styleSheets.begin(), styleSheets.end());

    isSaved = !workFolder.isEmpty() && CLitIO::CreateFolder(folder, true);
    if (isSaved && viewports)
        for (const QString& name : viewports->SaveViewThumbnails(folder))
            resources.push_back({name, folder + u'/' + name});

    // Lasting identifiers first, then WriteGeometry adds temporary ones for the parts that come
    // from other files.
    IdentifyGeometry();
    CLitVRKWriter writer;
    writer.SetPassword(password);
    writer.SetKnownPasswords(io->GetKnownPasswords());
    writer.SetDocument(m_pVornic->GetDocumentPath());
    writer.SetSaved(currentPath);
    writer.SetHandbooks(LitListHandbooks(*io));
    bool isRefused = false;
    writer.SetMayReplace([&](const LitAskMeanwhile& askMeanwhile) {
        // Remembered so that the user's own refusal isn't reported as an error at the end.
        isRefused = !io->MayReplace(askMeanwhile);
        return !isRefused;
    });
    // The XML is written from inside the geometry run, while the temporary identifiers are in
    // force. Written after it, the XML would name the former ones and not match the geometry.
    isSaved = isSaved && WriteGeometry(*this, package, geometry, true, context.m_namedGeometry,
                                       [&] { return server->Save(xml, context); });
    // Done after WriteGeometry has returned, when its lock on redrawing is released.
    if (isSaved && viewports && viewports->SaveDocumentPicture(picture)) writer.SetPicture(picture);
    resources.insert(resources.end(), links.GetStaying().begin(), links.GetStaying().end());
    // Only then the disk of the document itself is needed.
    const bool isPrepared = isSaved;
    isSaved = isSaved && writer.Write(package, geometry, xml, resources);
    if (isSaved) {
        std::map<QString, QString> copies;
        for (const auto& [reference, entry] : writer.GetEntries())
            copies[reference] = folder + u'/' + entry;
        io->GetPackedFiles().SetWritten(package, copies, own);
        io->AddKnownPassword(password);
        // Once is enough.
        for (auto [error, others] : {std::pair(LIT_FILE_HOLDS_FORMER, writer.GetOutdated()),
                                     {LIT_FILE_HOLDS_PARTED, writer.GetParted()}}) {
            others.removeIf([&](const QString& file) {
                // The insertion fails for a file that was reported before, and that file is
                // dropped from the list. Both kinds share the one set, so a file in both lists is
                // named only under the first.
                return !io->GetFileOrigins().m_answers.m_outdated.insert(file).second;
            });
            if (!others.isEmpty())
                LitReportFileError(m_pVornic, error, {package, LitListFiles(others)});
        }
        if (!writer.GetLeftOut().isEmpty())
            LitReportFileError(m_pVornic, LIT_FILE_LEFT_OUT,
                               {package, LitListFiles(writer.GetLeftOut())});
        if (const QStringList beside = links.Keep(); !beside.isEmpty())
            LitReportFileError(m_pVornic, LIT_FILE_NOT_PACKED, {package, LitListFiles(beside)});
    }
    // Names the folder that was being written to: the target's once everything was prepared and
    // there was room, the work folder otherwise. The sizes can still be read because the guard
    // deletes the work files only on return.
    if (!isSaved && !isRefused)
        LitReportNotSaved(m_pVornic, package,
                          isPrepared && writer.HasRoom()
                              ? CLitIO::GetFolder(package)
                              : CLitPreferences::GetInstance().GetPathFolderWork(),
                          // What was unpacked there is gone by now.
                          writer.HasRoom() ? QFileInfo(geometry).size() + QFileInfo(xml).size()
                                           : std::numeric_limits<qint64>::max());
    return isSaved;
}

bool CLitSceneManager::SaveCopy(const QString& package) {
    CLitIOManager* const io = m_pVornic ? m_pVornic->GetIOManager() : nullptr;
    if (!io) return false;
    // SavePackage restores the history only when it fails. A copy mustn't change the document's
    // history even when it succeeds, so it is put back here in any case.
    const LitRef<CLitVersionHistoryList> history = io->CopyVersionHistory();
    // What the user answers for the copy is forgotten afterwards, so the next real save asks and
    // reports anew.
    const QScopedValueRollback answers(io->GetFileOrigins().m_answers);
    // The file of the document keeps the values that nobody defines.
    const QScopedValueRollback unasked(m_pVornic->GetPropertyManager()->m_bLosesUnasked, true);
    const bool isSaved = SavePackage(QString(), package, QString());
    io->SetVersionHistory(history);
    return isSaved;
}

bool CLitSceneManager::ExportPublications(const QString& path, std::int32_t visibility) {
    if (!m_pVornic) return false;
    LitActorList actors = GetActors(LitActorCategory::LIT_SPECIAL);
    // -1 stands for every visibility; another value keeps only the actors with exactly that mode.
    if (visibility != -1)
        std::erase_if(actors, [visibility](const CLitActor* actor) {
            return actor->GetVisibilityMode() != visibility;
        });
    return LitWritePublications(*m_pVornic, path, actors);
}

// Saves a copy, opens it in a second, separate core and writes the scene of that one. The document
// at hand keeps its own scene, and the copy is deleted whether or not the export succeeds.
bool CLitSceneManager::ExportViaTemporaryDocument(const QString& path) {
    if (!m_pVornic) return false;
    const QString package = CLitIO::MakeTempFilePath(QStringLiteral("vrk"), GetPackageExtension());
    CLitIO::RegisterTemporaryFile(package);
    if (!SaveCopy(package)) return false;

    const auto core = LitMake<CLitVornic>();
    core->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
    bool isExported = core->GetIOManager()->OpenModel(package);
    if (isExported) {
        core->GetSceneManager()->UpdateScene();
        isExported = sglWriteModelFile(path.toStdString(), core->GetSceneManager()->GetSceneRoot());
    }
    CLitIO::DeleteFile(package);
    return isExported;
}

bool CLitSceneManager::HasNoLoadableSource() const {
    const QString path = m_pVornic ? m_pVornic->GetDocumentPath() : QString();
    // The slash at the end matters: with the work folder "C:/work", a document in "C:/work2" isn't
    // taken for one inside it.
    return path.isEmpty() || path == u"-1" ||
           path.startsWith(CLitPreferences::GetInstance().GetPathFolderWork() + u'/');
}

namespace {

/// Lists what stands for the objects of a branch: a group for all actors below it when they are
/// among them, an actor only for itself. Answers whether all are; a branch without actors says
/// nothing.
enum class Share { NONE, SOME, ALL, EMPTY };

// With both actors of a group G listed, the list first grows by the two and is then cut back to
// its former length, and G is added instead. With one of them listed, only that actor stays. A
// group in `objects` has no effect itself: only actors are looked up.
Share ReduceBranch(CLitAssyGroup& group, const std::set<CLitKAssyGroup*>& objects,
                   std::vector<CLitKAssyGroup*>& list) {
    CLitKAssyGroup* const self = group.AsKGroup();
    const bool isListed = self && objects.contains(self);
    const std::size_t begin = list.size();
    bool isAll = true;
    bool hasActors = false;
    if (group.AsActor()) {
        isAll = isListed;
        hasActors = true;
        if (isListed) list.push_back(self);
    }
    for (CLitAssyNode& child : group.GetChildren()) {
        if (!child.AsGroup()) continue;
        // Runs even when the answer is already known not to be ALL, since the listed actors
        // further on still have to be added.
        const Share share = ReduceBranch(*child.AsGroup(), objects, list);
        if (share == Share::EMPTY) continue;
        hasActors = true;
        isAll = isAll && share == Share::ALL;
    }
    if (!hasActors) return Share::EMPTY;
    if (!isAll) return list.size() > begin ? Share::SOME : Share::NONE;
    // An actor with groups below it doesn't replace them: it and what they added all stay in the
    // list.
    if (group.AsActor()) return Share::ALL;
    list.resize(begin);
    list.push_back(self);
    return Share::ALL;
}

} // namespace

// Adds to the list without clearing it. Without a root or a manager, or with a lower setting, the
// objects are passed on unreduced.
void CLitSceneManager::ReduceVisibilityList(const std::set<CLitKAssyGroup*>& objects,
                                            std::vector<CLitKAssyGroup*>& list) {
    const CLitIOManager* const io = m_pVornic ? m_pVornic->GetIOManager() : nullptr;
    constexpr std::uint32_t BY_ASSEMBLIES = 2;
    if (m_root && io && io->GetViewVisibleBehavior() >= BY_ASSEMBLIES)
        ReduceBranch(*m_root, objects, list);
    else
        list.insert(list.end(), objects.begin(), objects.end());
}

#include "engine/factories/LitActorFactory.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/animation/LitUntrackedChange.h"
#include "engine/document/core/LitProjectPropSet.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitModelReaders.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/factories/LitFactoryRegistrar.h"
#include "engine/geometry/optimize/LitOptimizer.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/selection/LitVisitModifiers.h"
#include "engine/settings/preferences/LitDataPathSet.h"
#include "engine/storage/geometryfile/LitGeometryFile.h"
#include "engine/storage/io/LitFileErrors.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "engine/storage/package/LitVRKPackage.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "sgl/base/LitUserData.h"
#include "sgl/io/LitDBRoot.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglGroup.h"

#include <QRegularExpression>

#include <optional>

static const LitFactoryRegistrar<CLitActorFactory> s_meshes{"CLitActor", "CLitActorMesh"};

namespace {

/// False when no such geometry has been read.
bool GiveGeometry(CLitObjGlobalServer& server, CLitActor& actor, const QString& identifier,
                  const QString& sourceFile, bool isOwn) {
    sglRef<sglGeode> geode = server.FindGeometryNode(identifier, &sourceFile);
    if (!geode) return false;
    if (CLitObjGlobalServer::FindObjectOfNode(geode.get())) geode = LitCopyGeode(*geode);
    actor.SetGeode(geode.get());
    actor.SetSourceFile(isOwn ? QString() : sourceFile);
    // Documents go on naming a file that they name themselves.
    if (SplitGeometryReference(actor.GetExternalReference()).m_file.isEmpty())
        actor.SetExternalReference(QString());
    server.RegisterGeode(geode.get(), sourceFile);
    return true;
}

/// In the numbers that the document has had for the product so far. Parts of the same geometry get
/// it from each other, and the arrays in files are shared.
void FitToNumbers(CLitActor& actor, double scale) {
    auto* const geode = dynamic_cast<sglGeode*>(actor.GetGeode());
    auto* const record = geode ? dynamic_cast<CLitUserData*>(geode->getUserData()) : nullptr;
    if (!record || record->m_dScale == 0 || record->m_dScale == scale) return;
    sglMatrixf matrix;
    matrix[0] = matrix[5] = matrix[10] = float(scale / std::exchange(record->m_dScale, scale));
    CLitOptimizer::TransformGeode(geode, matrix, true);
}

/// The geometry file that a reference to a document or a geometry file stands for. Where there is
/// none, the place that it would have.
QString FindGeometryFile(const CLitVornic& core, const QString& reference) {
    const CLitIOManager* const io = core.GetIOManager();
    const CLitURI file(reference);
    CLitURI place = file;
    if (io && !io->ResolveURI(file, LIT_PATH_GEOMETRY, place))
        io->ResolveURI(file, LIT_PATH_GEOMETRY, place, false, false);
    const QString path = place.ToString();
    const QString extension = CLitIO::GetExtension(path).toLower();
    if (extension == GetGeometryExtension() || extension == GetShortGeometryExtension())
        return path;
    if (extension == GetDocumentXmlExtension() || extension == u"xml") return LitFindGeometry(path);
    return CLitIO::GetFolder(path) + QStringLiteral("/geometry.geom");
}

/// The same for one that the document names. Each is looked for once.
CLitLoadContext::GeometryFile& NeedOtherFile(CLitVornic& core, const QString& reference,
                                             CLitLoadContext& context) {
    const auto [known, isNew] = context.m_otherGeometryFiles.try_emplace(reference);
    if (!isNew) return known->second;
    const QString path = FindGeometryFile(core, reference);
    known->second = {path, !IsExistingFile(path)};
    if (CLitIOManager* const io = core.GetIOManager())
        io->GetFileOrigins().AddReference(path, reference);
    return known->second;
}

/// The source is empty for the document's own geometry.
void ReadGeometry(CLitVornic& core, const QString& path, const QString& source,
                  const CLitVRKLoader::Identifiers* wanted = nullptr) {
    const CLitIOManager::OtherFilesScope others(core.GetIOManager(), source);
    LitReadGeometryFile(core, path, source, wanted);
}

/// The actor waits for its geometry. Later nobody knows in which document the reference stood, so
/// the file is the one that it has led to.
void AwaitGeometry(CLitActor& actor, const LitGeometryReference& reference, const QString& file) {
    actor.SetExternalReference(
        reference.m_file.isEmpty()
            ? reference.m_identifier
            : QStringLiteral("Ref:Ext:%1#%2").arg(file, reference.m_identifier));
    actor.SetSourceFile(file);
}

/// Everything in a geometry file as one piece, which it becomes when it is wanted first: under an
/// identifier that stands as long as the program runs. Empty when there is nothing.
QString NeedWholeFile(CLitVornic& core, const QString& path) {
    CLitObjGlobalServer& server = *core.GetObjGlobalServer();
    static std::map<QString, QString> identifiers;
    QString& identifier = identifiers[path];
    if (identifier.isEmpty()) identifier = CLitIO::NewIdString(8);
    if (server.FindGeometryNode(identifier, &path)) return identifier;

    CLitVRKLoader loader;
    loader.m_nLevelOfDetail = core.GetProjectOptions().GetLevelOfDetail();
    const std::unique_ptr<CLitDBRoot> file = loader.Load(path);
    if (file && file->GetRoot()) LitFindTextures(core, path, *file->GetRoot());
    const sglRef<sglGroup> merged =
        file ? CLitOptimizer().MergeSubtree(file->GetRoot(), QString()) : nullptr;
    if (!merged || merged->getNumChildren() == 0) return {};
    CLitIOManager* const io = core.GetIOManager();
    if (loader.IsIncomplete()) {
        const CLitIOManager::OtherFilesScope others(io, path);
        if (io) io->SetIncomplete(true);
        LitReportFileError(&core, LIT_FILE_INCOMPLETE, {path});
    }
    // Points come in geodes of their own.
    const auto whole = sglMake<sglGeode>();
    LitDrawableList drawables;
    CLitActor::CollectNodeDrawables(merged.get(), drawables);
    for (const sglRef<sglDrawable>& drawable : drawables)
        whole->addGeometry(drawable.get());
    const auto record = sglMake<CLitUserData>();
    record->m_strIdent = identifier.toStdString();
    record->m_bWholeFile = true;
    whole->setUserData(record);
    server.RegisterGeode(whole.get(), path);
    if (io) io->GetFileOrigins().AddContent(path);
    return identifier;
}

/// Where geometry of the file may be; the document's own also came with packages that it took in.
QStringList ListGeometryFiles(const CLitVornic& core, const QString& file) {
    QStringList paths;
    if (!file.isEmpty()) {
        paths << CLitIO::FindPath(file);
    } else if (const CLitIOManager* const io = core.GetIOManager()) {
        paths << io->GetGeometryFile();
        for (const QString& folder : io->CopyPathList())
            paths << folder + u'/' + QString::fromUtf16(LIT_ENTRY_GEOMETRY);
        paths.removeDuplicates();
    }
    paths.removeIf([](const QString& path) { return !IsExistingFile(path); });
    return paths;
}

/// Some values of an actor stand in its geometry: they are set again when it has come.
void ApplyLook(CLitActor& actor) {
    // What it looks like without its tracks is kept before these change it.
    if (actor.HasTracks()) actor.UpdateNow();
    const LitRef<CLitPropertySet> neutral = actor.GetNeutralSet();
    if (!neutral) return;
    static const std::int32_t s_location = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    std::vector<std::int32_t> ids;
    neutral->GetIDs(ids, 0xff);
    std::erase_if(
        ids, [&](std::int32_t id) { return id == s_location || actor.GetTrack(id) != nullptr; });
    LitVisitModifiers(actor, ids, true,
                      [&](CLitIModifier& modifier) { actor.ApplyNeutralValue(&modifier); });
    // Its pictures have had nothing to lie on.
    if (actor.HasTexturedGeometry()) actor.ApplyTexture(actor.GetShownTexture());
    actor.RefreshTextures();
    const CLitVornic& core = *actor.GetVornic();
    if (core.GetViewOfAnimation() || !core.GetKeyframer()) return;
    for (const auto& [id, track] : CLitTrackMap(actor.GetTracks()))
        if (id != s_location) track->Evaluate(-1, core.GetKeyframer()->GetTime());
}

/// Of actors whose geometry has waited, or has been unloaded.
void LoadMissingGeometry(const LitActorList& actors, LitActorList& completed) {
    if (actors.empty() || !actors.front()->GetVornic()) return;
    CLitVornic& core = *actors.front()->GetVornic();
    CLitAObjGlobalServer* const server = core.GetObjGlobalServer();
    if (!server) return;

    struct Wish {
        CLitActor* m_pActor;
        QString m_identifier;
        QString m_sourceFile;
    };
    std::vector<Wish> wishes;
    std::map<QString, QString> otherFiles;
    struct MissingGeometry {
        CLitVRKLoader::Identifiers m_identifiers;
        /// Some of it wasn't looked for before.
        bool m_bNew = false;
    };
    std::map<QString, MissingGeometry> missing;
    const CLitLoadOnDemandManager* const demand = core.GetLoadOnDemandManager();
    for (CLitActor* actor : actors) {
        const LitGeometryReference reference =
            SplitGeometryReference(actor->GetExternalReference());
        QString file = actor->GetSourceFile();
        if (!reference.m_file.isEmpty()) {
            const auto [known, isNew] = otherFiles.try_emplace(reference.m_file);
            if (isNew) known->second = FindGeometryFile(core, reference.m_file);
            file = known->second;
        }
        if (reference.m_identifier.isEmpty()) {
            if (const QString whole = NeedWholeFile(core, file); !whole.isEmpty())
                wishes.push_back({actor, whole, file});
            continue;
        }
        wishes.push_back({actor, reference.m_identifier, file});
        if (server->FindGeometryNode(reference.m_identifier, &file)) continue;
        MissingGeometry& wanted = missing[file];
        wanted.m_identifiers.insert(reference.m_identifier);
        wanted.m_bNew |=
            !demand || !demand->HasFailed(CLitLoadOnDemandManager::GetGeometryPlace(*actor));
    }
    // A file is read once, whatever it is asked for.
    for (const auto& [file, wanted] : missing) {
        // What a damaged file lacks is lost once, not again with each attempt.
        std::optional<CLitIOManager::InsertionScope> attempt;
        if (CLitIOManager* const io = core.GetIOManager(); io && !wanted.m_bNew)
            attempt.emplace(*io);
        for (const QString& path : ListGeometryFiles(core, file))
            ReadGeometry(core, path, file, &wanted.m_identifiers);
    }
    // What one value brings about in others is nobody's edit, also where a person shows the actor.
    const LitUntrackedChange noKeys(core.GetKeyframer(), false);
    for (const auto& [actor, identifier, sourceFile] : wishes) {
        if (!GiveGeometry(*server, *actor, identifier, sourceFile, false)) continue;
        FitToNumbers(*actor, LitGetNumberScale(*actor));
        actor->SetUpdateEnabled(true);
        ApplyLook(*actor);
        completed.push_back(actor);
    }
}

const LitGeometryLoaderRegistrar s_loader(&LoadMissingGeometry);

} // namespace

LitGeometryReference SplitGeometryReference(const QString& value) {
    constexpr qsizetype MARK_LENGTH = 8;
    if (!value.contains(u"Ref:Ext:")) return {value, {}};
    // Names of folders may hold the sign, too.
    static const QRegularExpression s_endOfFile(R"((?<=\.geom|\.vrkgeom|\.vrkxml|\.xml)(#|$))",
                                                QRegularExpression::CaseInsensitiveOption);
    qsizetype end = value.indexOf(s_endOfFile);
    if (end < 0) end = value.indexOf(u'#');
    if (end < 0) return {{}, value.mid(MARK_LENGTH)};
    return {value.mid(end + 1), value.mid(MARK_LENGTH, end - MARK_LENGTH)};
}

LitRef<CLitModifiable> CLitActorFactory::CreateSample() { return CreateActor(); }

LitRef<CLitModifiable> CLitActorFactory::CreateActor() { return LitMake<CLitActorMesh>(m_pVornic); }

bool CLitActorFactory::IsGeometryWanted(CLitVornic& core, const CLitLoadContext& context) {
    const CLitProjectPropSet& options = core.GetProjectOptions();
    return context.m_bLoadGeometry ||
           !(options.GetLoadVisibleActorsOnly() || options.GetLoadScenario());
}

bool CLitActorFactory::Create(const platform::XmlElement& element, LitCreatedObjects& created,
                              bool attach, CLitLoadContext& context) {
    const LitRef<CLitModifiable> object = CreateActor();
    CLitActor& actor = dynamic_cast<CLitActor&>(*object);
    actor.SetName(XmlGetAttribute(element, "Ident"));
    const QString geometry = XmlGetAttribute(element, "IdentGeom");
    if (!context.m_isGeometryWanted)
        context.m_isGeometryWanted = IsGeometryWanted(*m_pVornic, context);
    const bool isWanted = *context.m_isGeometryWanted;
    if (isWanted) {
        if (!geometry.isEmpty()) LoadGeometry(actor, geometry, context);
        FitToNumbers(actor, context.m_quantities.GetNumberScale());
    } else if (!geometry.isEmpty()) {
        const LitGeometryReference reference = SplitGeometryReference(geometry);
        AwaitGeometry(actor, reference,
                      reference.m_file.isEmpty()
                          ? context.m_geometryFile
                          : NeedOtherFile(*m_pVornic, reference.m_file, context).m_path);
    }
    actor.SetUpdateEnabled(isWanted);
    LoadObject(element, actor, created, attach, context);
    return true;
}

sglRef<sglGeode> CLitActorFactory::LoadLooseGeometry(CLitVornic& core, const QString& value,
                                                     CLitLoadContext& context) {
    const auto factory = LitMake<CLitActorFactory>();
    factory->SetVornic(&core);
    const auto carrier = LitMake<CLitActor>(&core);
    const bool isOwn =
        context.m_geometryFile.isEmpty() && SplitGeometryReference(value).m_file.isEmpty();
    // Nobody looks for it again.
    if (!factory->LoadGeometry(*carrier, value, context) && isOwn && core.GetIOManager())
        core.GetIOManager()->SetIncomplete(true);
    FitToNumbers(*carrier, 1);
    return carrier->GetGeometryGeode();
}

bool CLitActorFactory::LoadGeometry(CLitActor& actor, const QString& value,
                                    CLitLoadContext& context) {
    CLitAObjGlobalServer& server = *m_pVornic->GetObjGlobalServer();
    const LitGeometryReference reference = SplitGeometryReference(value);
    const bool isBeside = reference.m_file.isEmpty();
    QString identifier = reference.m_identifier;
    QString sourceFile = context.m_geometryFile;
    if (!isBeside) {
        auto& file = NeedOtherFile(*m_pVornic, reference.m_file, context);
        sourceFile = file.m_path;
        if (identifier.isEmpty())
            identifier = NeedWholeFile(*m_pVornic, sourceFile);
        else if (!server.FindGeometryNode(identifier, &sourceFile) &&
                 !std::exchange(file.m_bRead, true))
            ReadGeometry(*m_pVornic, sourceFile, sourceFile);
    }
    // Most parts of a document have their geometry at once, and needn't name it.
    if (!isBeside) AwaitGeometry(actor, reference, sourceFile);
    LitGeometryFile* const coming = isBeside ? context.m_pGeometry : nullptr;
    do {
        if (GiveGeometry(server, actor, identifier, sourceFile,
                         isBeside && context.m_bKeepGeometry))
            return true;
    } while (coming && coming->ReadMore());
    if (isBeside) AwaitGeometry(actor, reference, sourceFile);
    const bool isThere = IsExistingFile(sourceFile);
    if (CLitLoadOnDemandManager* const demand = m_pVornic->GetLoadOnDemandManager();
        demand && isThere)
        demand->NoteRead(CLitLoadOnDemandManager::GetGeometryPlace(actor), false);
    // A package that names a file which nobody has was saved without it before.
    const bool isLoss = isBeside ? !std::exchange(context.m_bGeometryMissed, true)
                                 : isThere || !context.m_bKeepGeometry;
    if (CLitIOManager* const io = m_pVornic->GetIOManager();
        io && isLoss && !sourceFile.isEmpty()) {
        if (LitIsPassingFile(sourceFile))
            io->SetIncomplete(true);
        else
            io->SetOtherIncomplete(sourceFile); // which the actor goes on naming
    }
    if (context.m_missedFile.isEmpty()) context.m_missedFile = reference.m_file;
    return false;
}

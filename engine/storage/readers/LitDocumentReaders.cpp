/*
 * Reads documents, packages, projects, scenarios and views into the scene, each kind through a
 * function that a static registrar ties to its extensions. Documents, packages and projects find
 * their files in their own ways and meet in ReadDocument, which loads objects, views and geometry.
 * LitModelLoad carries the request in and the outcome back: the group, the branches and the names
 * that a scenario needs, which is why scenarios are taken in after ReadDocument. A null result
 * means that nothing was opened; smaller losses are reported and the load goes on. Scenarios and
 * views opened by themselves need a document that is open already.
 */
#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitTrack.h"
#include "engine/animation/scenario/LitScenarioManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitModelReaders.h"
#include "engine/factories/LitActorFactory.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/selection/LitSelection.h"
#include "engine/settings/preferences/LitDataPathSet.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/geometryfile/LitGeometryFile.h"
#include "engine/storage/io/LitFileErrors.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitFileReplace.h"
#include "engine/storage/io/LitFileSet.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitProjectSet.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "engine/storage/package/LitLinkedPackages.h"
#include "engine/storage/package/LitVRKPackage.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "engine/views/LitView.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropString.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"
#include "platform/TypedLine.h"

using Result = std::unique_ptr<CLitDBRoot>;

namespace {

// The objects go into the scene while they are loaded. The result carries just the path, and not
// being null is what tells success.
Result MakeResult(const QString& documentPath) {
    auto result = std::make_unique<CLitDBRoot>();
    result->m_strDocumentPath = documentPath.toStdString();
    return result;
}

/// A document's files as they lie on the disk, and the name by which the user knows it.
struct DocumentFiles {
    // ReadXmlDocument, ReadPackage and ReadProject fill these fields by position, so a changed
    // order here has to be followed there. For a package or a project this is its own path, while
    // m_xml is the file inside it or the product it names.
    QString m_shownPath;
    QString m_xml;
    /// Need not be there.
    QString m_geometry;
    /// Empty when there are no views beside the document.
    QString m_views;
    /// The files go when the program ends.
    bool m_bUnpacked = false;
    /// They came out of a damaged package.
    bool m_bDamaged = false;
};

// A parent that was given wins over a group named by its path. Null stands for the top of the
// tree: no group was named, none was found, the node is no group, or it is the root.
CLitAssyGroup* GetTarget(CLitSceneManager& scene, const LitModelLoad& load) {
    if (load.m_pParent) return load.m_pParent;
    if (load.m_model.m_group.isEmpty()) return nullptr;
    CLitAssyNode* const node = scene.FindNodeByPath(load.m_model.m_group);
    CLitAssyGroup* const group = node ? node->AsGroup() : nullptr;
    return group && !group->AsRoot() ? group : nullptr;
}

/// The views that a document inside another one names are its own, whatever else has the same name.
void NameOwnViews(const LitCreatedObjects& created, const CLitLoadContext& context,
                  LitDocumentTerms& terms) {
    std::map<QString, QString>& links = terms.m_viewLinks;
    for (const auto& [name, chosen] : context.m_names)
        links[name] = "view://" + chosen;
    // Views are also known by their display names. They come second, so a display name wins where
    // it equals a recorded one.
    for (const LitRef<CLitObject>& object : created)
        if (const auto* const view = dynamic_cast<const CLitView*>(object.get()))
            links[view->GetDisplayName()] = "view://" + view->GetName();
    static const std::int32_t s_nLink = CLitPropIDServer::Instance().GetID(u"Link"),
                              s_nView = CLitPropIDServer::Instance().GetID(u"ViewGuid");
    // A second pass, because an object may link to a view that comes after it in created. All the
    // links have to be known first.
    for (const LitRef<CLitObject>& object : created) {
        if (auto* const view = dynamic_cast<CLitView*>(object.get()))
            for (const auto& [recorded, values] : view->GetPropertyMap().GetObjectSets())
                if (values) terms.LeadToOwnView(values->FindProperty(s_nLink));
        auto* const owner = dynamic_cast<CLitModifiable*>(object.get());
        if (!owner) continue;
        auto* const view = dynamic_cast<CLitPropString*>(owner->GetNeutralProperty(s_nView));
        const auto name = view ? context.m_names.find(view->GetValue()) : context.m_names.end();
        if (name != context.m_names.end()) {
            // m_names leads from the recorded name to the chosen one: with A to B in it, an object
            // that names view A now names B.
            view->SetValue(name->second);
            owner->ResetToNeutral(s_nView);
        }
        // An animated link has its targets in the keys of its track, so each key is led to the own
        // view, too.
        if (const CLitTrack* const track = owner->GetTrack(s_nLink); track && track->GetKeyMap())
            for (const auto& [time, key] : track->GetKeyMap()->GetKeys())
                terms.LeadToOwnView(key->GetValue());
        if (terms.LeadToOwnView(owner->GetNeutralProperty(s_nLink))) owner->ResetToNeutral(s_nLink);
    }
}

// Fills the context, lets the server make the objects while threads decode the geometry, reports
// what went wrong and hands the outcome to load. It works for a document that is opened as well as
// for one that goes into an open document, and may run again inside itself for documents that this
// one names. Returns null without a server or an IO manager, or when the XML can't be read.
Result ReadDocument(CLitSceneManager& scene, LitModelLoad& load, const DocumentFiles& files) {
    CLitVornic& core = *scene.GetVornic();
    CLitAObjGlobalServer* const server = core.GetObjGlobalServer();
    CLitIOManager* const io = core.GetIOManager();
    if (!server || !io) return nullptr;

    CLitLoadContext context;
    context.m_path = files.m_xml;
    context.m_pParentGroup = GetTarget(scene, load);
    context.m_bAsDocument = load.m_bAsDocument && !context.m_pParentGroup;
    context.m_bLoadGeometry = load.m_bLoadGeometry;
    if (server->IsResolutionForced()) context.m_nMatches |= LIT_MATCH_UNIQUE_SUFFIX;
    // What goes into a group takes its identifier as a prefix and its frame at rest as the place.
    if (context.m_pParentGroup) {
        context.m_identifierPrefix = context.m_pParentGroup->GetIdent();
        if (const CLitKAssyGroup* const group = context.m_pParentGroup->AsKGroup())
            context.m_place = group->GetWorldFrameAtRest().GetMatrix();
    }
    // Identifiers of other documents may be the same.
    if (!context.m_bAsDocument) context.m_geometryFile = files.m_geometry;
    context.m_bKeepGeometry = files.m_bUnpacked;

    // Options chosen ahead are for the document being opened; one that is taken into another
    // leaves the project's options alone.
    if (const CLitProjectSet* chosen = CLitProjectSet::Pending().get();
        chosen && context.m_bAsDocument)
        core.GetProjectOptions().CopyProjectOptions(*chosen);

    const LitFileErrorScope errors(core);
    // The flag belongs to the open document, but the messages below need it for this file alone.
    // So it is set anew here and joined with the old value at the end; otherwise a whole
    // sub-assembly would hide that the document around it is incomplete.
    const bool wasIncomplete = io->IsIncomplete();
    io->SetIncomplete(files.m_bDamaged);
    if (context.m_bAsDocument) io->SetGeometryFile(files.m_geometry);
    // Threads decode the geometry while the objects are made here. That of a sub-assembly may be
    // there from an earlier instance, so it waits until it is missed.
    LitGeometryFile geometry(core, files.m_geometry, context.m_geometryFile);
    bool hasGeometry = IsExistingFile(files.m_geometry);
    // Before the document brings settings of its own: they hold for what it loads later.
    context.m_isGeometryWanted = CLitActorFactory::IsGeometryWanted(core, context);
    if (hasGeometry && *context.m_isGeometryWanted) {
        context.m_pGeometry = &geometry;
        if (context.m_bAsDocument) geometry.Begin();
    } else if (hasGeometry && context.m_bAsDocument) {
        // The rights hold from the start.
        const CLitVRKLoader::Identifiers none;
        // The set of identifiers is empty, so no geometry is asked for. End comes before none goes
        // out of scope, since Begin has its address. hasGeometry stays true, so the record is
        // still taken from the file below.
        geometry.Begin(&none);
        geometry.End();
    }

    LitCreatedObjects created;
    const bool isRead = server->Load(files.m_xml, context, &created);
    // The document's own go back into that file.
    context.m_bAlwaysSave = !context.m_bAsDocument;
    // Views are extra: when they can't be read, the loss is reported and the document stays.
    if (isRead && !files.m_views.isEmpty() &&
        server->LoadViews(files.m_views, context, &created) < 0)
        LitReportMissedFile(core, files.m_shownPath, files.m_views);
    // Unlike &&, this calls End even when there is no geometry file. A file whose reading fails
    // counts as absent from here on.
    hasGeometry &= geometry.End();
    // Without geometry it has none: the user's own agreement is for new documents.
    if (isRead && context.m_bAsDocument)
        io->m_record = hasGeometry ? geometry.GetRecord() : LitDocumentRecord();
    // A document around this one hasn't taken all of its geometry yet.
    if (errors.IsOutermost()) server->PurgeGeometry();
    if (context.m_bAsDocument) io->SetAwaitsGeometry(context.m_bGeometryMissed);
    // At most one of these is reported, the gravest first. Missing geometry and incompleteness are
    // told only if nothing was reported before, so that one cause doesn't give two messages;
    // another missed file is named in either case.
    if (!isRead)
        LitReportFileError(&core, LIT_FILE_UNREADABLE, {files.m_shownPath});
    else if (!hasGeometry && context.m_bGeometryMissed && context.m_missedFile.isEmpty() &&
             errors.IsEmpty())
        LitReportFileError(&core, LIT_FILE_WITHOUT_GEOMETRY,
                           {files.m_shownPath, CLitIO::GetFileName(files.m_geometry)});
    else if (!context.m_missedFile.isEmpty())
        LitReportFileError(&core, LIT_FILE_LACKS_OTHER, {files.m_shownPath, context.m_missedFile});
    else if ((io->IsIncomplete() || context.m_bGeometryMissed) && errors.IsEmpty())
        LitReportFileError(&core, LIT_FILE_INCOMPLETE, {files.m_shownPath});
    // Restores what was known before this file, as a document once incomplete stays so.
    io->SetIncomplete(io->IsIncomplete() || wasIncomplete);
    if (!isRead) return nullptr;
    io->GetFileOrigins().AddContent(files.m_xml);
    if (context.m_bAsDocument) LitReportMissingPictures(core, files.m_shownPath);
    if (CLitLoadOnDemandManager* const demand = core.GetLoadOnDemandManager();
        demand && context.m_bAsDocument && scene.GetAssyRoot())
        demand->GetEditedProducts().FindCopies(*scene.GetAssyRoot(),
                                               files.m_bUnpacked ? files.m_shownPath : QString());

    // In another unit it has got a group, for its parts.
    CLitAssyGroup* const group = context.m_pParentGroup;
    // load.m_pParent is set only below, so GetTarget still gives the group from before the load. A
    // different one in the context was put there while loading.
    const bool isMerged = group != GetTarget(scene, load);
    if (isMerged && !group->HasChildren()) {
        // Such a group without children is taken out again. The pointer is cleared first, so that
        // the search for branches below doesn't use it.
        context.m_pParentGroup = nullptr;
        group->GetParent()->RemoveChild(group);
    } else if (isMerged) {
        // Otherwise the group gets the file's title and becomes the parent in load. From then on
        // the file is treated as an instance: its views are named as its own, and its scenario
        // goes into this group.
        group->SetDisplayName(CLitIO::GetFileTitle(files.m_shownPath));
        group->AddNeutralProperty(CLitPropIDServer::Instance().GetID(u"Actor.Name"));
        load.m_pParent = group->AsKGroup();
    }
    // For the callers: the names of nodes and the terms go to the scenario's import, and
    // m_filesBeside tells which files the document expects next to it.
    load.m_nodeNames = context.m_nodeNames;
    load.m_filesBeside = context.m_filesBeside;
    load.m_terms = {context.m_quantities, context.m_otherDefinitions};
    // created holds nodes of all depths, but only those directly below this target, or without a
    // parent, are branches.
    const CLitAssyGroup* const target =
        context.m_pParentGroup ? context.m_pParentGroup : scene.GetAssyRoot();
    for (const LitRef<CLitObject>& object : created) {
        auto* const node = dynamic_cast<CLitAssyNode*>(object.get());
        // Cameras stand beside the tree.
        if (node && (node->GetParent() == target || !node->GetParent()))
            load.m_branches.push_back(node);
        if (!node && dynamic_cast<CLitSelection*>(object.get())) load.m_bSelectionGroups = true;
    }
    // Has to follow the assignment of m_terms above, which would wipe the view links that this
    // adds.
    if (load.m_pParent || !context.m_names.empty()) NameOwnViews(created, context, load.m_terms);
    // An instance remembers its views by the names chosen here, not by those recorded in the file.
    if (load.m_pParent) {
        QSet<QString> content;
        for (const auto& [name, chosen] : context.m_names)
            content.insert(chosen);
        load.m_pParent->SetInstanceContent(content);
    }
    return MakeResult(files.m_shownPath);
}

/// At its place, else in the data paths of scenarios; empty when there is none.
QString FindScenario(const CLitIOManager& io, const QString& path) {
    if (const QString found = LitFindBeside(path); !found.isEmpty()) return found;
    const auto* const dataPaths = GetDataPathSet().GetList(LIT_PATH_SCENARIO);
    CLitURI resolved;
    bool isInDataPath = false;
    // What ResolvePath returns isn't looked at: a scenario that it finds outside the data paths
    // doesn't count, so isInDataPath decides.
    if (dataPaths && !dataPaths->GetValue().IsEmpty())
        io.ResolvePath(CLitURI(path), LIT_PATH_SCENARIO, resolved, isInDataPath);
    return isInDataPath ? resolved.ToString() : QString();
}

/// For what has come with the document that the scenario belongs to.
bool TakeInScenario(CLitScenarioManager& scenarios, const LitModelLoad& load, const QString& path) {
    // There are three ways in. With the document itself the scenario is loaded whole; below a
    // parent it is imported into that group; otherwise it is merged, and the branches and node
    // names tell which parts it means. The last two rely on what ReadDocument has put into load.
    if (load.m_bAsDocument) return scenarios.LoadWithDocument(path);
    if (load.m_pParent)
        return scenarios.ImportScenarioIntoGroup(path, load.m_pParent, load.m_terms);
    return scenarios.ImportMergedScenario(path, load.m_branches, load.m_nodeNames, load.m_terms);
}

// Called after ReadDocument has succeeded, which makes sure that there is an IO manager.
void ReadScenarioBeside(CLitSceneManager& scene, LitModelLoad& load, const QString& path) {
    CLitVornic& core = *scene.GetVornic();
    const CLitIOManager& io = *core.GetIOManager();
    // The document's name with another extension: for Plan.xml it is Plan with that of scenarios,
    // in the same folder.
    const QString place = CLitIO::RemoveExtension(path) + u'.' + GetScenarioExtension(false);
    CLitScenarioManager* const scenarios = core.GetScenarioManager();
    const QString scenario = FindScenario(io, place);
    // Documents from CAD have none.
    if (!scenarios ||
        (scenario.isEmpty() && !load.m_filesBeside.contains(GetScenarioExtension(false))))
        return;
    // Getting here without a scenario means that the document names one, so its absence is
    // reported with the place where it should have been. One that is found but can't be taken in
    // is reported with its own path.
    load.m_bAnimationRead = !scenario.isEmpty() && TakeInScenario(*scenarios, load, scenario);
    if (!load.m_bAnimationRead)
        LitReportMissedFile(core, path, scenario.isEmpty() ? place : scenario);
}

Result ReadXmlDocument(CLitSceneManager& scene, LitModelLoad& load) {
    const QString shownPath = load.m_model.m_path;
    // Its other files lie beside the document itself.
    const QString path = FollowLink(shownPath);
    // Comes before any look at the disk, so that the test below and the search for geometry and
    // views see the files as they are after it.
    LitFileSet::FinishSave(path);
    if (!IsExistingFile(path)) {
        LitReportFileError(scene.GetVornic(), LIT_FILE_MISSING, {shownPath});
        return nullptr;
    }
    const QString place = CLitIO::RemoveExtension(path) + u'.' + GetViewsExtension(false);
    const QString views = LitFindBeside(place);
    Result result = ReadDocument(scene, load, {shownPath, path, LitFindGeometry(path), views});
    if (!result) return result;
    // The scope in ReadDocument has ended. This one takes in the scenario and the views together.
    const LitFileErrorScope errors(*scene.GetVornic());
    ReadScenarioBeside(scene, load, path);
    // Missing views are no loss unless the document names a file of that kind.
    if (views.isEmpty() && load.m_filesBeside.contains(GetViewsExtension(false)))
        LitReportMissedFile(*scene.GetVornic(), path, place);
    return result;
}

// Made when the program starts, which registers the reader for both extensions. The registrars
// below do the same for their kinds.
const LitModelReaderRegistrar s_documents({GetDocumentXmlExtension(), QStringLiteral("xml")},
                                          &ReadXmlDocument);

/// Unless its password is known, asks for it until it is right, three times at most.
CLitVRKReader::Result Unpack(CLitIOManager& io, const LitModelLoad& load, const QString& folder,
                             CLitVRKReader::ResourceMap& resources, std::future<void>& geometry) {
    constexpr int passwordText = 71126;
    constexpr int wrongPasswordText = 71129;
    constexpr int attempts = 3;
    const QString package = load.m_model.m_path;
    QString password;
    // The first try has an empty password, which is enough for a package that isn't locked. The
    // known ones follow, and only then is the user asked.
    CLitVRKReader::Result result =
        CLitVRKReader::Unpack(package, folder, password, resources, &geometry);
    // Stops at the first result other than a wrong password, so password is left holding the one
    // that fitted. A damaged package ends the search as well.
    const auto tryEach = [&](const QStringList& passwords) {
        for (const QString& next : passwords) {
            if (result != CLitVRKReader::LIT_WRONG_PASSWORD) return;
            password = next;
            result = CLitVRKReader::Unpack(package, folder, password, resources, &geometry);
        }
    };
    tryEach(io.GetKnownPasswords());
    // One answer may stand for several passwords, yet counts as one attempt. The second and third
    // questions say that the last answer was wrong; a cancelled one leaves the result at
    // LIT_WRONG_PASSWORD.
    for (int i = 0; i < attempts && result == CLitVRKReader::LIT_WRONG_PASSWORD; ++i) {
        const std::optional<QString> answer = platform::askForPassword(platform::text(
            i == 0 ? passwordText : wrongPasswordText, {CLitIO::GetFileName(package)}));
        if (!answer) break;
        tryEach(platform::meantPasswords(*answer));
    }
    // A damaged package goes on from here as well, since its password was right and part of its
    // content may be usable.
    if (result != CLitVRKReader::LIT_UNPACKED && result != CLitVRKReader::LIT_DAMAGED)
        return result;
    // An open document that takes in locked content is locked with it, unless it is already.
    if (load.m_bAsDocument || io.GetPassword().isEmpty())
        io.SetPassword(password);
    else if (!password.isEmpty())
        io.KeepPassword();
    // Packages read later try it before the user is asked, as the search above does.
    io.AddKnownPassword(password);
    return result;
}

// Unpacks into a work folder, makes that folder and its resources known to the IO manager, and
// then reads the document in it or, without one, the bare geometry. Messages name the package and
// not the files in the folder, which the user never sees.
Result ReadPackage(CLitSceneManager& scene, LitModelLoad& load) {
    CLitVornic& core = *scene.GetVornic();
    CLitIOManager* const io = core.GetIOManager();
    const QString path = load.m_model.m_path;
    if (!io || !IsExistingFile(path)) {
        LitReportFileError(&core, LIT_FILE_MISSING, {path});
        return nullptr;
    }
    const QString folder = io->CreateWorkFolder(path);
    CLitVRKReader::ResourceMap resources;
    const QString workFolder = CLitPreferences::GetInstance().GetPathFolderWork();
    if (folder.isEmpty()) {
        LitReportFileError(&core, LIT_FILE_NO_WORK_FOLDER, {path, workFolder});
        return nullptr;
    }
    // Handed on to CLitVRKReader::Unpack for the geometry. It lives until this function returns,
    // and so through ReadDocument, which reads from the folder.
    std::future<void> unpacking;
    const CLitVRKReader::Result unpacked = Unpack(*io, load, folder, resources, unpacking);
    // Other programs may write the names in another case.
    const auto getPlace = [&folder](const char16_t* entry) {
        // If nothing is found, the exact name is kept, and the tests for existing files below then
        // fail on it.
        const QString place = folder + u'/' + QString::fromUtf16(entry);
        const QString found = CLitIO::FindPath(place);
        return found.isEmpty() ? place : found;
    };
    const QString xml = getPlace(LIT_ENTRY_XML);
    const QString geometry = getPlace(LIT_ENTRY_GEOMETRY);
    const bool hasXml = IsExistingFile(xml);
    // These results end the load. LIT_DAMAGED isn't among them: what came out is used and the
    // document is marked as incomplete. Any other failure shows in the absence of both document
    // and geometry.
    const std::map<CLitVRKReader::Result, LitFileError> refusals{
        {CLitVRKReader::LIT_WRONG_PASSWORD, LIT_FILE_WRONG_PASSWORD},
        {CLitVRKReader::LIT_UNKNOWN_METHOD, LIT_FILE_UNKNOWN_METHOD},
        {CLitVRKReader::LIT_TOO_LARGE, LIT_FILE_TOO_LARGE},
        {CLitVRKReader::LIT_NO_ROOM, LIT_FILE_NO_WORK_FOLDER}};
    const auto refusal = refusals.find(unpacked);
    if (refusal != refusals.end() || (!hasXml && !IsExistingFile(geometry))) {
        LitReportFileError(&core, refusal != refusals.end() ? refusal->second : LIT_FILE_UNREADABLE,
                           {path, workFolder});
        // Nothing refers to the folder yet. It is made known only below, so it can simply go.
        CLitIO::DeleteFolder(folder, true);
        return nullptr;
    }
    // All of this comes before ReadDocument, so that references in the document can be resolved to
    // the unpacked files.
    io->GetFileOrigins().AddUnpacked(folder);
    io->GetPackedFiles().AddUnpacked(path, folder);
    io->AddPath(folder);
    LitSetPackageOfFolder(folder, path);
    // What the package brings wins: try_emplace leaves an existing reference alone, and only a
    // file that was really taken from beside the package is noted as chosen.
    for (const auto& [reference, file] : LitListBeside(path, folder))
        if (resources.try_emplace(reference, file).second) io->GetFileOrigins().AddChosen(file);
    io->AddResources(resources, load.m_bAsDocument);
    // Nothing is looked for beside a package, so a whole one with a document counts as having its
    // animation. After damage that isn't certain, and the flag stays false.
    load.m_bAnimationRead = hasXml && unpacked == CLitVRKReader::LIT_UNPACKED;
    if (hasXml)
        return ReadDocument(
            scene, load, {path, xml, geometry, {}, true, unpacked != CLitVRKReader::LIT_UNPACKED});
    if (unpacked != CLitVRKReader::LIT_UNPACKED) {
        io->SetIncomplete(true);
        LitReportFileError(&core, LIT_FILE_INCOMPLETE, {path});
    }
    // A copy, so that load keeps the package's path while the reader for geometry gets the
    // unpacked file. Just the branches and the selection flag are taken back from it.
    LitModelLoad geometryOnly = load;
    geometryOnly.m_model.m_path = geometry;
    Result result = scene.OpenFileByType(geometryOnly);
    load.m_branches = geometryOnly.m_branches;
    load.m_bSelectionGroups = geometryOnly.m_bSelectionGroups;
    return result;
}

const LitModelReaderRegistrar s_packages({GetPackageExtension()}, &ReadPackage);

/// The project may be older than its product. Packages hold the document's history alone, and the
/// document may become a project again.
void AddEarlierSaves(const CLitVersionHistoryList& project, CLitVersionHistoryList& document) {
    std::vector<LitRef<CLitVersionHistory>> saves = project.m_entries;
    // The document's first save is taken as its oldest, and those of the project from that time on
    // are dropped. With project saves at 1, 2 and 3 o'clock and a document that starts at 2, only
    // the one at 1 is added. If that first time is invalid, nothing can be compared and none is
    // added; an empty history takes them all.
    if (!document.m_entries.empty()) {
        const QDateTime first = document.m_entries.front()->GetDateTime();
        std::erase_if(saves, [&first](const LitRef<CLitVersionHistory>& save) {
            return !first.isValid() || save->GetDateTime() >= first;
        });
    }
    if (saves.empty()) return;
    // Put in front, so that the list stays in the order of time. Counter and version take the
    // greater value and never go back.
    document.m_entries.insert(document.m_entries.begin(), saves.begin(), saves.end());
    document.m_nSaveCounter = std::max(document.m_nSaveCounter, project.m_nSaveCounter);
    if (CLitVersionHistoryList::IsVersionGreater(project.m_currentVersion,
                                                 document.m_currentVersion))
        document.m_currentVersion = project.m_currentVersion;
}

// The project names its product, views and scenario by reference. Without the product there is
// nothing to read; missing views or a missing scenario are reported, and the product is opened all
// the same.
Result ReadProject(CLitSceneManager& scene, LitModelLoad& load) {
    CLitVornic& core = *scene.GetVornic();
    CLitIOManager* const io = core.GetIOManager();
    const QString path = load.m_model.m_path;
    const auto project = LitMake<CLitProjectSet>();
    if (!io || !project->LoadFile(path)) {
        LitReportFileError(&core, IsExistingFile(path) ? LIT_FILE_UNREADABLE : LIT_FILE_MISSING,
                           {path});
        return nullptr;
    }
    if (load.m_bAsDocument) core.SetProjectSet(project);
    // Lives until the function returns, so it covers the lookups below as well as the reading of
    // the product.
    const CLitIOManager::FolderScope folder(io, CLitURI(path));
    CLitURI product;
    if (!io->ResolveURI(CLitURI(project->GetProductRoot()), LIT_PATH_PRODUCT, product)) {
        LitReportFileError(&core, LIT_FILE_MISSING, {project->GetProductRoot()});
        return nullptr;
    }
    LitProjectFiles places{path, product.ToString()};
    // One that isn't there has the place at which it will be written.
    const auto find = [&](const QString& reference, std::int32_t kind, QString& place) {
        CLitURI resolved;
        // Leaves place empty, which ReadDocument takes as no views at all.
        if (reference.isEmpty()) return false;
        const bool isFound = io->ResolveURI(CLitURI(reference), kind, resolved);
        place = isFound ? resolved.ToString() : CLitURI(path).Combine(CLitURI(reference));
        LitFileSet::FinishSave(place);
        return isFound;
    };
    LitFileSet::FinishSave(places.m_product);
    // The answer isn't needed: views that weren't found still pass their place to ReadDocument,
    // which reports them when they can't be loaded.
    find(project->GetViewRoot(), LIT_PATH_VIEW, places.m_views);
    const QString scenario = project->GetScenarioRoot();
    const bool hasScenario = find(scenario, LIT_PATH_SCENARIO, places.m_scenario);
    if (load.m_bAsDocument) io->SetProjectFiles(places);
    const DocumentFiles files{path, places.m_product, LitFindGeometry(places.m_product),
                              places.m_views};
    Result result = ReadDocument(scene, load, files);
    // Only after ReadDocument, because the history to be completed comes with the product.
    if (result && load.m_bAsDocument && io->GetVersionHistory())
        AddEarlierSaves(project->GetVersionHistory(), *io->GetVersionHistory());
    CLitScenarioManager* const scenarios = core.GetScenarioManager();
    if (!result || !scenarios || scenario.isEmpty()) return result;
    // The project names this scenario itself, so its absence is reported in any case, unlike that
    // of one that might lie beside a document.
    load.m_bAnimationRead = hasScenario && TakeInScenario(*scenarios, load, places.m_scenario);
    if (!load.m_bAnimationRead) LitReportMissedFile(core, path, scenario);
    return result;
}

const LitModelReaderRegistrar s_projects({GetProjectExtension()}, &ReadProject);

/// Scenarios and views go into the document that is open. Without one the user is told.
bool HasDocument(CLitVornic& core, const LitModelLoad& load) {
    if (load.m_bAsDocument)
        LitReportFileError(&core, LIT_FILE_NEEDS_DOCUMENT, {load.m_model.m_path});
    return !load.m_bAsDocument;
}

Result ReadScenario(CLitSceneManager& scene, LitModelLoad& load) {
    CLitVornic& core = *scene.GetVornic();
    if (!HasDocument(core, load)) return nullptr;
    CLitScenarioManager* const scenarios = core.GetScenarioManager();
    // Loads into the open document and touches neither branches nor terms in load. Without a
    // scenario manager the kind counts as unknown, not the file as unreadable.
    if (scenarios && scenarios->LoadScenario(load.m_model.m_path))
        return MakeResult(load.m_model.m_path);
    LitReportFileError(&core, scenarios ? LIT_FILE_UNREADABLE : LIT_FILE_UNKNOWN_KIND,
                       {load.m_model.m_path});
    return nullptr;
}

const LitModelReaderRegistrar s_scenarios({GetScenarioExtension()}, &ReadScenario);

Result ReadViews(CLitSceneManager& scene, LitModelLoad& load) {
    CLitVornic& core = *scene.GetVornic();
    if (!HasDocument(core, load)) return nullptr;
    const CLitAObjGlobalServer* const server = core.GetObjGlobalServer();
    CLitLoadContext context;
    context.m_bAlwaysSave = false;
    if (server && server->IsResolutionForced()) context.m_nMatches |= LIT_MATCH_UNIQUE_SUFFIX;
    // Only a negative value is a failure; 0 is a success like any other. No list of created
    // objects is asked for, since nothing here has to be renamed or joined to a scenario.
    if (core.GetObjGlobalServer() &&
        core.GetObjGlobalServer()->LoadViews(load.m_model.m_path, context) >= 0)
        return MakeResult(load.m_model.m_path);
    LitReportFileError(&core, LIT_FILE_UNREADABLE, {load.m_model.m_path});
    return nullptr;
}

const LitModelReaderRegistrar s_views({GetViewsExtension()}, &ReadViews);

} // namespace

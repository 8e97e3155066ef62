/*
 * Reads the animation of a scenario file and of the child files below it, and gathers the tracks
 * by the object that they move. Read puts a file on m_chain, goes through its children with
 * ReadChildren and ReadChild, which calls Read again, and then hands its sections to the factories
 * in ReadObjects. Those call back into LoadServerObject, AddTracks and ResolveInScope, which take
 * the current file from the back of m_chain. Tracks are merged upwards level by level. SetGroup
 * and SetTerms fill m_meaning, which ReadObjects copies, so they must come before the reading.
 */
#include "engine/animation/scenario/LitScenarioReader.h"

#include "engine/animation/LitTrack.h"
#include "engine/animation/scenario/LitScenarioManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/factories/LitOtherUserValues.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/group/LitMissingContent.h"
#include "engine/settings/preferences/LitDataPathSet.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "engine/storage/readers/LitDocumentVersion.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/services/LitXmlLog.h"
#include "platform/Texts.h"

#include <QFileInfo>

#include <algorithm>
#include <cassert>

namespace {

enum ScenarioMessage {
    // The others count on from here, up to 77224 for TEXT_SCENARIO_TOO_MANY. A new text belongs at
    // the end, or the ids after it shift.
    TEXT_SCENARIO_NOT_FOUND = 77220,
    TEXT_SCENARIO_LOOP,
    TEXT_SCENARIO_OLD_FORMAT,
    TEXT_SCENARIO_ERROR,
    TEXT_SCENARIO_TOO_MANY
};

// A few files that name each other several times would multiply without end.
constexpr std::size_t MAX_SCENARIO_DEPTH = 64;
// Counts readings, not different files. If each file names the next one three times, ten levels
// make 29524 readings, and eleven would make 88573.
constexpr std::size_t MAX_SCENARIO_FILES = 50000;
// Limits the list for the user, not the log. Once it is full, a further text is logged again
// whenever it recurs, since only listed texts are recognised as repeated.
constexpr qsizetype MAX_SCENARIO_MESSAGES = 4;

/// Of a child to its file.
QString GetReference(const platform::XmlElement& child) {
    const QString reference = child.attribute("IsInstanceOf");
    return reference.isEmpty() ? child.attribute("PathXml") : reference;
}

/// Whoever writes scenarios may call their root otherwise. Documents, views and publications, which
/// have sections of the same kinds, have roots of their own.
bool IsScenario(const platform::XmlElement& root) {
    // Must come first: ROOT itself ends in "VRK", which the next test takes for the mark of other
    // kinds of documents.
    if (root.name() == QLatin1String(LitScenarioReader::ROOT)) return true;
    return root && !root.name().endsWith(u"VRK") &&
           (root.child("ScenarioChilds") || root.child("Server"));
}

// The scopes look names up the other way round than the load context does, so the constructor
// gives them the reversed map.
LitNameScopes::Names Invert(const LitNameScopes::Names& names) {
    LitNameScopes::Names inverted;
    for (const auto& [key, value] : names)
        inverted.emplace(value, key);
    return inverted;
}

} // namespace

LitScenarioReader::LitScenarioReader(CLitVornic& core, Role role,
                                     std::vector<CLitKAssyGroup*> groups,
                                     const LitNameScopes::Names& nodeNames)
    : m_core(core), m_eRole(role), m_scopes(std::move(groups), Invert(nodeNames)) {
    m_meaning.m_nodeNames = nodeNames;
}

// The prefix counts for the outermost file alone, as ReadObjects clears it for children. The place
// stays for both.
void LitScenarioReader::SetGroup(const CLitKAssyGroup& group) {
    m_meaning.m_identifierPrefix = group.GetIdent();
    m_meaning.m_place = LitGetContentPlace(group);
}

// The frame scale in the quantities is applied once, at the end of ReadScenarioFile. Other
// definitions that aren't empty make ReadObjects translate every section that a factory reads.
void LitScenarioReader::SetTerms(const LitDocumentTerms& terms) {
    m_meaning.m_quantities = terms.m_quantities;
    m_meaning.m_otherDefinitions = terms.m_otherDefinitions;
}

// The flag is set before the test for repeated texts, so it holds even if nothing new is said.
// Passwords are hidden first because the text goes to the log and to the user, and may quote a
// URL.
void LitScenarioReader::Complain(int textId, const QStringList& arguments) {
    m_bIncomplete = true;
    const QString text = HidePasswords(platform::text(textId, arguments));
    if (m_messages.contains(text)) return;
    CLitXmlLog::Instance().WriteMessage(text);
    if (m_messages.size() < MAX_SCENARIO_MESSAGES) m_messages << text;
}

// Returns a pointer into m_files, or null on failure. Nodes of a std::map don't move, so the
// pointer holds while others are added, until ReadChildren erases the entry.
const LitScenarioReader::File* LitScenarioReader::Open(const QString& reference) {
    // The base is part of the key because the same relative reference can lead to different files
    // from different folders. While nothing is being read it is empty, so CanRead, SuitsDocument
    // and ReadScenarioFile share one entry for a path.
    const auto [known, isNew] =
        m_files.try_emplace({m_chain.empty() ? QString() : m_chain.back().m_base, reference});
    // An entry without a value is an earlier failure. It is neither tried nor reported a second
    // time.
    if (!isNew) return known->second ? &*known->second : nullptr;

    File file;
    CLitURI resolved;
    if (!m_core.GetIOManager()->ResolvePath(CLitURI(reference), LIT_PATH_SCENARIO, resolved,
                                            file.m_bInDataPath)) {
        Complain(TEXT_SCENARIO_NOT_FOUND, {reference});
        m_lostFiles << reference;
        return nullptr;
    }
    CLitURI local;
    // The order matters: the download fills in the local path that is then loaded. A failure here
    // sets the flag and the list of lost files, but adds no message of its own.
    if (!CLitIO::DownloadResource(resolved, local) ||
        !file.m_xml.load(ToSystemPath(local.ToString())) ||
        !IsScenario(file.m_xml.documentElement())) {
        m_bIncomplete = true;
        m_lostFiles << reference;
        return nullptr;
    }
    // The location is for showing and for messages; the file itself is reached by the local path.
    file.m_location = HidePasswords(resolved.ToString());
    file.m_localPath = local.ToString();
    file.m_realPath = GetRealPath(ToSystemPath(file.m_localPath));
    if (resolved.GetKind() == LIT_URI_URL) LitRemoteFolders::Instance().AddLast(file.m_localPath);
    return &known->second.emplace(std::move(file));
}

// The files of a scenario mostly lie in the same folder.
QString LitScenarioReader::GetRealPath(const QString& path) {
    const QFileInfo file(path);
    // A link to a file must be followed for itself. Otherwise only the folder can hold links, and
    // it is resolved once: if /a/link leads to /b, then /a/link/x.xml becomes /b/x.xml.
    if (file.isSymLink()) return file.canonicalFilePath();
    const auto [folder, isNew] = m_realFolders.try_emplace(file.path());
    if (isNew) folder->second = QFileInfo(folder->first).canonicalFilePath();
    return folder->second + u'/' + file.fileName();
}

// Only files still being read make a loop. A file that names the same child twice side by side may
// enter it both times, but A, B and then A again is refused. Needs a chain that isn't empty.
bool LitScenarioReader::MayEnter(const File& file) {
    const auto isThisFile = [&file](const Reading& reading) {
        return reading.m_pFile->m_realPath == file.m_realPath;
    };
    if (std::ranges::any_of(m_chain, isThisFile)) {
        Complain(TEXT_SCENARIO_LOOP, {m_chain.back().m_pFile->m_location, file.m_location});
        return false;
    }
    if (m_chain.size() < MAX_SCENARIO_DEPTH && m_nFilesRead < MAX_SCENARIO_FILES) return true;
    Complain(TEXT_SCENARIO_TOO_MANY, {m_chain.front().m_pScenario->m_strAbsoluteFilename});
    return false;
}

bool LitScenarioReader::ReadScenarioFile(const QString& path, CLitScenario& scenario,
                                         LitScenarioTracks& tracks) {
    // Open needs the one manager and ReadObjects the other, so both are tested before anything is
    // changed.
    const File* const file =
        m_core.GetIOManager() && m_core.GetObjGlobalServer() ? Open(path) : nullptr;
    if (!file) return false;
    m_document = file->m_xml;
    scenario.m_strRelativeFilename = path;
    scenario.m_strAbsoluteFilename = file->m_location;
    scenario.m_bFoundInDataPath = file->m_bInDataPath;
    // Collected apart, because the frame scale must reach the tracks of this file and its children
    // alike, and not those that the caller's map already holds.
    LitScenarioTracks own;
    Read(*file, scenario, own, file->m_localPath);
    MergeTracks(std::move(own), tracks, {.m_dScale = m_meaning.m_quantities.GetFrameScale()},
                LIT_APPLY_REPLACE);
    return true;
}

// One part that is found is enough. If parts are named but none is found, the file still suits
// when it lists children, since those may name others. Needs the managers of the core, and works
// before anything is read.
bool LitScenarioReader::SuitsDocument(const QString& path) {
    const File* const file = Open(path);
    if (!file) return false;
    const platform::XmlElement root = file->m_xml.documentElement();
    const CLitKAssyRoot* const parts = m_core.GetSceneManager()->GetAssyRoot();
    bool namesParts = false;
    for (const platform::XmlElement& section : root)
        for (const platform::XmlElement& element : section) {
            const QString identifier = element.attribute("NetGuid");
            if (identifier.isEmpty()) continue;
            if (!FindOfRoot(identifier).empty() || (parts && parts->FindOrAwait(identifier)))
                return true;
            namesParts = true;
        }
    return !namesParts || root.child("ScenarioChilds").firstChild();
}

// Doesn't set m_document and applies no frame scale, unlike ReadScenarioFile: the tracks go
// straight into the caller's map.
void LitScenarioReader::ReadScenario(const platform::XmlDocument& document, const QString& base,
                                     CLitScenario& scenario, LitScenarioTracks& tracks) {
    // The chain points to this local object only until Read returns.
    const File unwritten{.m_location = base, .m_localPath = base, .m_xml = document};
    Read(unwritten, scenario, tracks, base);
}

std::int32_t LitScenarioReader::Read(const File& file, CLitScenario& scenario,
                                     LitScenarioTracks& tracks, const QString& base) {
    const platform::XmlElement root = file.m_xml.documentElement();
    // References in the file are resolved from its own folder. The scope ends with this call, so
    // the parent's folder holds again for its next child.
    const CLitIOManager::FolderScope folder(m_core.GetIOManager(), CLitURI(base));
    const LitDocumentVersionScope version(root, &m_core);
    const bool narrows = !scenario.m_strNetGuid.isEmpty();
    // From here on identifiers are sought below this part. The push must be matched by the pop at
    // the end, or later siblings would be looked up in the wrong part.
    if (narrows) m_scopes.PushScope(scenario.m_strNetGuid, IsAwaited(scenario.m_strNetGuid));
    // This may move the elements of m_chain, so no reference to a Reading may be kept across a
    // nested Read. The file and the scenario behind its pointers stay where they are.
    m_chain.push_back({&file, &scenario, base});
    ++m_nFilesRead;

    // Its own tracks come last, and so replace those of its children.
    std::int32_t duration = 0;
    // If the list of children is refused, the file's own objects are skipped too. Tracks of
    // children that were read before that remain.
    if (ReadChildren(root, tracks, duration))
        duration = std::max(duration, ReadObjects(root, tracks));

    m_chain.pop_back();
    if (narrows) m_scopes.PopScope();
    return duration;
}

// Goes from the lowest priority to the highest, so with LIT_APPLY_REPLACE the later child wins.
// Priorities 2, 1, 1 are read as the two ones in file order, then the two.
bool LitScenarioReader::ReadChildren(const platform::XmlElement& root, LitScenarioTracks& tracks,
                                     std::int32_t& duration) {
    // Those of one priority stay as they stand in the file.
    std::multimap<std::int32_t, platform::XmlElement> byPriority;
    for (const platform::XmlElement& element : root.child("ScenarioChilds").children("Child"))
        byPriority.emplace(XmlGetIntAttribute(element, "Priority"), element);

    // The root's children are read once, and then make room for the next.
    const bool isRoot = m_chain.size() == 1;
    // How many of the root's children still need each file. One that three of them name is kept
    // until the third has been read.
    std::map<QString, int> uses;
    for (const auto& [priority, element] : byPriority)
        if (isRoot) ++uses[GetReference(element)];

    CLitScenario& parent = *m_chain.back().m_pScenario;
    // A copy from which reused children are taken out; what is left at the end is no longer in
    // use.
    std::vector<LitRef<CLitScenario>> former = parent.GetChildren();
    for (const auto& [priority, element] : byPriority) {
        const QString name = element.attribute("Ident");
        // One child without a name condemns the whole list, not just itself.
        if (name.isEmpty()) {
            Complain(TEXT_SCENARIO_OLD_FORMAT);
            Complain(TEXT_SCENARIO_ERROR);
            return false;
        }
        const QString reference = GetReference(element);
        const File* const file = Open(reference);
        if (!file || !MayEnter(*file)) continue;

        LitRef<CLitScenario> child;
        const auto known = std::ranges::find(former, name, &CLitObject::GetName);
        // Taken out once used, so that two children of one name get two scenarios. The reference
        // is copied first, to keep the object alive.
        if (known != former.end()) {
            child = *known;
            former.erase(known);
        } else {
            child = LitMake<CLitScenario>();
            child->SetName(name);
        }
        child->m_strRelativeFilename = reference;
        duration = std::max(duration, ReadChild(element, *child, *file, tracks));
        parent.AddChild(child);
        // Only after ReadChild, which still uses the file. The chain is back at the root by now,
        // so the base gives the same key as in Open.
        if (isRoot && --uses[reference] == 0) m_files.erase({m_chain.back().m_base, reference});
    }
    // The document's own come back with what was deleted, or with their files.
    if (isRoot) return true;
    // Children whose files couldn't be opened or entered are still in this list, and go as well.
    for (const LitRef<CLitScenario>& gone : former)
        parent.RemoveChild(gone.get());
    return true;
}

std::int32_t LitScenarioReader::ReadChild(const platform::XmlElement& element, CLitScenario& child,
                                          const File& file, LitScenarioTracks& tracks) {
    child.m_strAbsoluteFilename = file.m_location;
    child.m_bFoundInDataPath = file.m_bInDataPath;
    // This and the next must be set before Read: it narrows the scope by the NetGuid, and Match
    // asks for the forced resolution.
    child.m_strNetGuid = element.attribute("NetGuid");
    child.m_bForceResolution = element.attribute("ForceResolution") == u"1";
    child.m_eApplyMode =
        element.attribute("Operator").toLower() == u"merge" ? LIT_APPLY_MERGE : LIT_APPLY_REPLACE;
    const QString endText = element.attribute("TimeEnd");
    const std::int32_t start = child.m_nStartTime = XmlGetIntAttribute(element, "TimeStart");
    const std::int32_t end = child.m_nEndTime =
        endText.isEmpty() ? CLitScenario::NO_END : ParseInteger(endText);

    LitScenarioTracks own;
    const std::int32_t length = Read(file, child, own, file.m_localPath);
    // Stretches the child to fill its span: 50 frames from start 10 to end 110 give (110 - 10) /
    // 50 = 2. A child without length keeps the scale 1, which avoids dividing by zero.
    const float scale =
        child.IsStretched() && length != 0 ? (float(end) - float(start)) / float(length) : 1;
    MergeTracks(std::move(own), tracks, {start, scale}, child.m_eApplyMode);
    // An end before the start must not make the length shorter than the start.
    if (child.IsStretched()) return std::max(start, end);
    // Added in 64 bits and capped, as start and length together may exceed 32: 2147483000 + 1000
    // gives 2147483647.
    return std::int32_t(std::min<std::int64_t>(std::int64_t(start) + length, INT32_MAX));
}

std::int32_t LitScenarioReader::ReadObjects(const platform::XmlElement& root,
                                            LitScenarioTracks& tracks) {
    // A copy for each file, since what is changed below must not reach m_meaning, which FindByPath
    // and IsAwaited go on using.
    CLitLoadContext context = m_meaning;
    context.m_path = m_chain.back().m_pFile->m_localPath;
    context.m_pScenario = this;
    // The keys are moved when those of all files are together.
    context.m_quantities.SetFrameScale(1);
    if (m_chain.size() > 1) {
        // It may apply to any part of the assembly.
        context.m_identifierPrefix.clear();
        context.m_nodeNames.clear();
    }
    // The file may be read again.
    const platform::XmlDocument translated;
    for (platform::XmlElement section : root) {
        CLitKObjFactory* const factory =
            m_core.GetObjGlobalServer()->FindFactory(section.attribute("Type"));
        if (!factory) continue;
        if (!context.m_otherDefinitions.empty()) {
            // Translation works on a copy, because the cached file would otherwise be translated
            // again at its next reading. From here on section is the copy.
            section = translated.root().appendCopy(section);
            LitTranslateUserValues(section, m_core, context);
        }
        factory->LoadScenario(section, context);
        if (m_chain.size() == 1)
            m_takenAlong.ReadLeftBehind(
                section, [this](const QString& identifier) { return FindObjects(identifier); });
    }
    // The file's own tracks stay apart until now, so HasTracksOf tells what this file has said and
    // not what its children have.
    return MergeTracks(std::move(m_chain.back().m_ownTracks), tracks, {}, LIT_APPLY_REPLACE);
}

// Tells apart elements that lead to the same object. The first takes it if the display name fits;
// a later one finds tracks there and goes to a namesake that has none and that the file doesn't
// name by itself. Among those the display name decides, then the order. With none left, the object
// itself is returned.
CLitModifiable& LitScenarioReader::ChooseNamesake(CLitModifiable& object,
                                                  const QString& displayName) {
    if (!HasTracksOf(object) && object.GetDisplayName() == displayName) return object;
    std::vector<CLitModifiable*> others = m_namesakes.List(object);
    if (others.size() == 1) return object;
    std::erase_if(others, [&](CLitModifiable* other) {
        return HasTracksOf(*other) || (other != &object && IsNamed(*other));
    });
    if (others.empty()) return object;
    // Not all of them need be animated.
    const auto meant = std::ranges::find(others, displayName, &CLitModifiable::GetDisplayName);
    return meant == others.end() ? *others.front() : **meant;
}

// For a merged document this gives one group at most, sought in the scopes first and then by path.
// For the other roles it may give several objects.
std::vector<CLitModifiable*> LitScenarioReader::FindOfRoot(const QString& identifier) {
    std::vector<CLitModifiable*> named;
    if (m_eRole == MERGED) {
        CLitKAssyGroup* const object = m_scopes.Find(identifier);
        if (CLitKAssyGroup* const group = object ? object : FindByPath(identifier))
            named.push_back(group);
        return named;
    }
    const CLitObjGlobalServer& server = *m_core.GetObjGlobalServer();
    server.CollectModifiables(identifier, named);
    // Or by the path that it had when the animation was made.
    const CLitLoadContext context;
    // The context is a fresh one, so the prefix and the node names in m_meaning play no part in
    // this search.
    if (named.empty()) server.CollectNamed(identifier, LIT_MATCH_IDENTIFIER, &context, named);
    return named;
}

CLitKAssyGroup* LitScenarioReader::FindByPath(const QString& identifier) const {
    const QString path = m_meaning.GetFullPath(identifier);
    // What lies in no group, such as the camera, is the document's own.
    if (m_chain.size() > 1 || !path.contains(u'.')) return nullptr;
    // Gives null both when nothing has this path and when what has it is not a group.
    auto* const group =
        dynamic_cast<CLitKAssyGroup*>(m_core.GetObjGlobalServer()->FindModifiable(path));
    // A part of the document that it is merged with may have the same path.
    return group && m_scopes.Holds(*group) ? group : nullptr;
}

bool LitScenarioReader::IsAwaited(const QString& identifier) const {
    const CLitKAssyRoot* const parts = m_core.GetSceneManager()->GetAssyRoot();
    CLitAssyNode* const node =
        parts ? parts->FindOrAwait(m_meaning.GetFullPath(identifier)) : nullptr;
    const CLitAssyGroup* const group = node ? node->AsGroup() : nullptr;
    return group && LitLacksContent(*group);
}

// The path is a second try that only the outermost file gets, as FindByPath returns null for
// children.
std::vector<CLitKAssyGroup*> LitScenarioReader::Match(const QString& identifier) {
    std::vector<CLitKAssyGroup*> groups =
        m_scopes.Match(identifier, m_chain.back().m_pScenario->m_bForceResolution);
    if (groups.empty())
        if (CLitKAssyGroup* const group = FindByPath(identifier)) groups.push_back(group);
    return groups;
}

std::vector<CLitModifiable*> LitScenarioReader::FindObjects(const QString& identifier) {
    if (IsReadingRoot()) return FindOfRoot(identifier);
    const std::vector<CLitKAssyGroup*> groups = Match(identifier);
    return {groups.begin(), groups.end()};
}

// Looks up every identifier in the file, so the result is kept in the Reading. The reference to it
// holds meanwhile, because FindObjects doesn't change the chain.
bool LitScenarioReader::IsNamed(const CLitModifiable& object) {
    Reading& reading = m_chain.back();
    if (!reading.m_named) {
        reading.m_named.emplace();
        for (const platform::XmlElement& section : reading.m_pFile->m_xml.documentElement())
            for (const platform::XmlElement& element : section)
                if (const QString identifier = element.attribute("NetGuid"); !identifier.isEmpty())
                    for (const CLitModifiable* const named : FindObjects(identifier))
                        reading.m_named->insert(named);
    }
    return reading.m_named->contains(&object);
}

// Called back by a factory while ReadObjects runs. An empty identifier is ignored, and one without
// objects is noted as missed for the outermost file alone.
void LitScenarioReader::LoadServerObject(const QString& identifier, CLitKObjFactory& factory,
                                         const platform::XmlElement& element,
                                         CLitLoadContext& context) {
    assert(!m_chain.empty());
    if (identifier.isEmpty()) return;
    const std::vector<CLitModifiable*> objects = FindObjects(identifier);
    if (objects.empty() && m_chain.size() == 1) m_missed.insert(identifier);
    for (CLitModifiable* const object : objects) {
        CLitModifiable& meant = ChooseNamesake(*object, element.attribute("Name"));
        if (!factory.LoadScenarioTracks(element, context, meant)) continue;
        // The lookup creates an entry if there is none. From then on HasTracksOf is true for the
        // object, even if its map is empty, and a later element counts it as taken.
        factory.CompleteTracks(meant, m_chain.back().m_ownTracks[LitRef(&meant)], context);
        // Must follow CompleteTracks, so that tracks which that adds can be removed too.
        LeaveToProduct(element, meant);
        // Other files may be older than what this one says.
        if (m_chain.size() == 1) m_takenAlong.ReadPlaces(element, meant);
    }
}

// Removes the tracks of the listed properties, names separated by spaces, while a product animates
// the object. Without such animation the file's tracks stay.
void LitScenarioReader::LeaveToProduct(const platform::XmlElement& element,
                                       CLitModifiable& object) {
    const QString names = element.attribute(OF_PRODUCT);
    if (names.isEmpty() || !m_core.GetScenarioManager()->IsAnimatedByProduct(object)) return;
    CLitTrackMap& tracks = m_chain.back().m_ownTracks[LitRef(&object)];
    for (const QString& name : names.split(u' '))
        tracks.erase(CLitPropIDServer::Instance().GetID(name));
}

bool LitScenarioReader::HasTracksOf(CLitModifiable& object) const {
    return m_chain.back().m_ownTracks.contains(LitRef(&object));
}

// In the document's own roles, tracks from a child file are marked with that child's scenario.
// Those of the outermost file get no origin here.
void LitScenarioReader::AddTracks(CLitModifiable& object, CLitTrackMap tracks) {
    // What a product or another document brings becomes the document's own.
    if (m_eRole != PRODUCT && m_eRole != MERGED && m_chain.size() > 1)
        for (const auto& [id, track] : tracks)
            track->SetOrigin(m_chain.back().m_pScenario);
    // An object that already has an entry keeps it, and the new tracks are dropped.
    m_chain.back().m_ownTracks.emplace(&object, std::move(tracks));
}

std::vector<CLitModifiable*> LitScenarioReader::ResolveInScope(const QString& identifier) {
    // "Wheel" must not be taken for "Spare.Wheel" where the whole identifier is meant.
    std::vector<CLitModifiable*> named;
    if (IsReadingRoot()) named = FindOfRoot(identifier);
    if (!named.empty()) return named;
    // Takes just the first match, whereas the whole identifier above may stand for several
    // objects. The result is empty when neither finds anything.
    if (const auto groups = Match(identifier); !groups.empty()) named.push_back(groups.front());
    return named;
}

/*
 * Keeps what belongs to the files of one open document: recorded losses, signature, paths and
 * history. Opening a model goes from the user's path through FindModel and the download to the
 * scene's queue, and the first model also gives the document its path. That path is held by the
 * core, so without one it reads as empty and setting it has no effect. Losses gather in the
 * document's own record and in one by file name, from which GetLosses tells what a save would drop
 * until SetComplete clears them.
 */
#include "engine/storage/io/LitIOManager.h"

#include "engine/document/core/LitManagerRegistrar.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/settings/preferences/LitDataPathSet.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitFileErrors.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/services/FennixGUIServices.h"
#include "Fennix/services/LitProgressBar.h"

#include <QDir>
#include <QWidget>

static const LitManagerRegistrar<CLitIOManager, CLitIObsIOManager> s_ioManagerRegistrar;

/// Once a process: files of the installation are found whatever asks for them.
static void SearchProgramFolder() {
    static bool s_bDone = false;
    // The flag is set before the folder is checked, so an empty folder isn't tried again by later
    // managers.
    if (std::exchange(s_bDone, true)) return;
    const QString folder = CLitPreferences::GetInstance().GetPathFolderBin();
    if (folder.isEmpty()) return;
    QStringList folders = GetDataPathSet().GetExtraFolders();
    folders << QDir::cleanPath(QDir::fromNativeSeparators(folder));
    GetDataPathSet().SetExtraFolders(folders);
}

CLitIOManager::CLitIOManager()
    : m_fileIdent(CLitIO::NewIdString(8)), m_history(LitMake<CLitVersionHistoryList>()) {
    const CLitVornicPreferences& defaults = CLitVornicPreferences::GetInstance();
    // A key that the preferences lack leaves the document's property as it was constructed.
    for (const QStringView key :
         {u"IOFilterFeatures", u"IOFeaturesFilter", u"IOFeaturesFilterPath"})
        if (const CLitProperty* value = defaults.FindPropertyByName(key))
            SetProperty(LitClone(*value));
    SetSignature(defaults.GetSignature(), defaults.GetSignaturePicturePath(),
                 defaults.GetAgreementText(), std::uint32_t(defaults.GetAgreementMode()), 0);
    // The first value is in millimetres, the setting in the unit that a new document shows.
    const CLitUnit shown = defaults.GetLengthUnit();
    // Only the range of the copy changes; whatever else the unit holds stays as shown.
    CLitUnit millimetres = shown;
    millimetres.m_nRange = CLitUnit::LIT_UNIT_MILLIMETER;
    // Back from millimetres to the base value, then on to the shown unit: with centimetres shown,
    // 0.1 becomes 0.01. A second run would scale the value again.
    const double accuracy = millimetres.ConvertBack(GetIOReduceAccuracyValue());
    SetIOReduceAccuracyValue(float(shown.ConvertValue(accuracy)));
    SearchProgramFolder();
}

CLitIOManager::~CLitIOManager() = default;

LitLosses CLitIOManager::GetLosses(bool withOthers) const {
    LitLosses losses = m_losses;
    const auto add = [&](const QString& file) {
        // Looked up with find, because a file without recorded losses must not gain an entry.
        // Meeting a file twice does no harm, as Add only sets flags.
        if (const auto lost = m_lossesOfOthers.find(file); lost != m_lossesOfOthers.end())
            losses.Add(lost->second);
    };
    // These count even without the others, since their content is saved in the document itself. A
    // group without a root is passed over, though its entry stays.
    for (const auto& [group, file] : m_takenIn)
        if (group->GetAssyRoot()) add(file);
    // The document may not name all of them any more.
    std::vector<CLitAssyNode*> nodes;
    CLitKAssyRoot* const root = m_pVornic->GetSceneManager()->GetAssyRoot();
    if (withOthers && !m_lossesOfOthers.empty() && root) root->CollectNodes(nodes);
    for (CLitAssyNode* const node : nodes) {
        if (const CLitAssyGroup* const group = node->AsGroup())
            add(group->GetAbsoluteInstanceOfPath());
        if (const CLitActor* const actor = node->AsActor()) add(actor->GetSourceFile());
    }
    return losses;
}

void CLitIOManager::SetTakenIn(CLitAssyGroup& group, const QString& file) {
    if (file.isEmpty())
        m_takenIn.erase(&group);
    else
        m_takenIn[&group] = file;
}

QString CLitIOManager::GetTakenIn(CLitAssyGroup& group) const {
    const auto known = m_takenIn.find(&group);
    return known == m_takenIn.end() ? QString() : known->second;
}

// Without the others, their losses stay recorded: those files were not written, and a later save
// that packs them must still count them.
void CLitIOManager::SetComplete(bool withOthers) {
    m_losses = {};
    m_takenIn.clear();
    m_packedFiles.SetOwn(withOthers);
    if (withOthers) m_lossesOfOthers.clear();
}

bool CLitIOManager::FindModel(const QString& path, CLitURI& place) const {
    // Users name files as seen from where they are.
    const CLitURI reference(IsExistingFile(path) ? QFileInfo(ToSystemPath(path)).absoluteFilePath()
                                                 : path);
    // An address is passed on unverified, which ResolvePath accepts at once; a local path has to
    // be found.
    if (ResolveURI(reference, LIT_PATH_PRODUCT, place, reference.GetKind() != LIT_URI_URL))
        return true;
    LitReportFileError(m_pVornic, LIT_FILE_MISSING, {path});
    return false;
}

bool CLitIOManager::OpenModel(const QString& path) {
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    CLitURI resolved;
    // The scene is tested first, so without a core no missing file is reported.
    if (!scene || !FindModel(path, resolved)) return false;
    LitRemoteFolders::Instance().ForgetAnswers();
    const bool isRemote = CLitURI(path).GetKind() == LIT_URI_URL;
    CLitURI local;
    if (!CLitIO::DownloadResource(resolved, local)) {
        LitReportNotFetched(m_pVornic, path);
        return false;
    }
    if (isRemote) LitRemoteFolders::Instance().AddLast(local.ToString());
    // Must be asked before queueing. Queued models aren't in the scene yet, so both are checked:
    // of two opened in a row, only the first names the document.
    const bool isFirst = scene->GetQueuedModels().empty() && !scene->GetAssyRoot()->HasChildren();
    if (isFirst) {
        SetDocumentPath(local.ToString());
        if (isRemote) SetDownloadedPath(local.ToString());
    }
    scene->QueueModel(local.ToString());
    return true;
}

QString CLitIOManager::GetDocumentPath() const {
    return m_pVornic ? m_pVornic->GetDocumentPath() : QString();
}
void CLitIOManager::SetDocumentPath(const QString& path) {
    if (m_pVornic) m_pVornic->SetDocumentPath(path);
}

QString CLitIOManager::GetNamingPath() const {
    return m_projectFiles.m_product.isEmpty() ? GetDocumentPath() : m_projectFiles.m_product;
}

void CLitIOManager::SetFileIdent(const QString& ident) {
    m_fileIdent = ident.isEmpty() ? CLitIO::NewIdString(8) : ident;
}

void CLitIOManager::SetSignature(bool on, const QString& picturePath, QString text,
                                 std::uint32_t mode, std::uint32_t check) {
    // The pair has to go first: otherwise "a\r\nb" would become "a#@#@b" instead of "a#@b".
    for (const QStringView lineBreak : {u"\r\n", u"\r", u"\n"})
        text.replace(lineBreak.toString(), QStringLiteral("#@"));
    m_record.m_signature = {on, picturePath, text, mode, check};
}

QString CLitIOManager::GetAgreementText() const {
    // Replaces in a copy, so the record keeps its marks. Text that came in as "a\nb" goes out as
    // "a\r\nb".
    return QString(m_record.m_signature.m_text)
        .replace(QStringLiteral("#@"), QStringLiteral("\r\n"));
}

QString CLitIOManager::GetSignaturePicturePath() const {
    return LitFindPicture(*this, m_record.m_signature.m_picturePath, LIT_MISSING_IGNORED);
}

void CLitIOManager::ShowPrompt(const QString& text) {
    if (m_statusWindow) m_statusWindow(text);
}

void CLitIOManager::WriteXml(const platform::XmlElement& element, CLitSaveContext*) const {
    CLitManager::WriteXml(element);
    const auto source = LitMake<CLitPropString>(u"CADSourceFile");
    source->SetValue(m_cadSourceFile);
    source->WriteXml(element);
    if (m_history) m_history->WriteXml(element);
}

void CLitIOManager::ReadXml(const platform::XmlElement& element) {
    CLitManager::ReadXml(element);
    const auto source = LitMake<CLitPropString>(u"CADSourceFile");
    // An element without this property leaves the present value alone.
    if (source->ReadXml(element)) m_cadSourceFile = source->GetValue();
    // SetVersionHistory may have left none, and reading needs an object to fill.
    if (!m_history) m_history = LitMake<CLitVersionHistoryList>();
    m_history->ReadXml(element);
}

/*
 * Keeps the profiles of one kind in a map from key to property set. The key is a file path, or a
 * plain name for the default profile and for those in memory. An entry without a set is known but
 * not read yet, and FindProfile reads it when it is first needed. Until Initialise has listed the
 * files, the default profile counts as the current one. Changes stay in memory until SaveProfile
 * writes them, and observers hear of profiles that are added, removed, renamed or selected.
 */
#include "engine/settings/profiles/LitProfileManager.h"

#include "engine/storage/io/LitIO.h"
#include "engine/storage/readers/LitDocumentVersion.h"
#include "Fennix/forms/LitReadingState.h"
#include "Fennix/net/LitURI.h"

#include "platform/Texts.h"

#include <QFile>
#include <QFileInfo>
#include <QScopedValueRollback>

#include <utility>

namespace {

bool IsFile(const QString& path) { return QFileInfo(path).isFile(); }

int TextOf(int code) {
    switch (code) {
    case LIT_PROFILE_DONE:
        return 10570;
    case LIT_PROFILE_NONE_AVAILABLE:
        return 10600;
    case LIT_PROFILE_NOT_COPIED:
        return 10569;
    case LIT_PROFILE_NO_NAME:
        return 10568;
    case LIT_PROFILE_UNKNOWN:
        return 10571;
    case LIT_PROFILE_EXISTS:
        return 10564;
    case LIT_PROFILE_NOT_FOUND:
        return 10566;
    case LIT_PROFILE_NOT_DELETED:
        return 10565;
    case LIT_PROFILE_NOT_RENAMED:
        return 10567;
    case LIT_PROFILE_NOT_SAVED:
        return 10574;
    case LIT_PROFILE_NOT_LOADED:
        return 10572;
    case LIT_PROFILE_READ_ONLY:
        return 10573;
    default:
        return 72600; // "Unknown profile error"
    }
}

} // namespace

CLitProfileManager::CLitProfileManager(int titleId, const QString& extension)
    : m_strExtension(extension), m_strTitle(platform::text(titleId)) {}

CLitProfileManager::~CLitProfileManager() {
    // Others may still hold them.
    for (const auto& [key, set] : m_profiles)
        if (set) set->SetOwner(nullptr);
}

// Works once; later calls return at once. The extra folder is stored before the files are listed,
// since the listing may search it. The list is marked complete before a profile is selected,
// because GetCurrentProfileName answers with the default name until then, also to observers that
// ask during the notification.
void CLitProfileManager::Initialise(const QString& preferredName, const QString& extraFolder) {
    if (m_bListed) return;
    m_strExtraFolder = extraFolder;
    const QStringList files = ListProfileFiles();
    Send(&CLitIObsProfile::OnProfilesReloading, this);
    RegisterProfileNames(files);
    Send(&CLitIObsProfile::OnProfilesReloaded, this);
    m_bListed = true;

    // A preferred profile that wasn't found gives way to the first one. If there is none at all,
    // the name stays empty and nothing is selected.
    QString name = preferredName;
    if (!IsKnownProfile(name)) {
        QStringList keys;
        for (const auto& [key, set] : m_profiles)
            keys.append(key);
        name = GetFirstProfileName(keys);
    }
    if (!name.isEmpty()) SetCurrentProfile(name);
}

// Builds the map afresh from the files. Profiles in memory have no file that could bring them
// back, so they are carried over. Other loaded sets are let go, together with changes that weren't
// saved, and are read again when next asked for.
void CLitProfileManager::RescanProfiles() {
    const Profiles old = std::exchange(m_profiles, {});
    const QStringList files = ListProfileFiles();
    Lock();
    RegisterProfileNames(files);
    Unlock();
    for (const auto& [key, set] : old) {
        if (!set) continue;
        if (set->IsInMemory())
            m_profiles[key] = set;
        else
            set->SetOwner(nullptr);
    }
}

void CLitProfileManager::RegisterProfileNames(QStringList keys) {
    if (HasDefaultProfile()) keys.append(GetDefaultProfileName());
    for (const QString& key : std::as_const(keys)) {
        // The default profile may have been changed before the files were listed.
        if (!IsLoadedProfile(key)) Store(key, nullptr);
        // The default profile is shown under its key, the others under the title of their file.
        Send(&CLitIObsProfile::OnProfileAdded, this,
             key == GetDefaultProfileName() ? key : CLitIO::GetFileTitle(key), key);
    }
}

void CLitProfileManager::Store(const QString& key, const LitRef<CLitProfileProperties>& set) {
    LitRef<CLitProfileProperties>& place = m_profiles[key];
    // Storing the same set again must not cost it its owner, hence the comparison. A set that is
    // replaced may live on elsewhere and mustn't point back to this manager.
    if (place && place != set) place->SetOwner(nullptr);
    place = set;
}

QString CLitProfileManager::GetDefaultProfileName() const {
    return QStringLiteral("Default ") + m_strTitle;
}

bool CLitProfileManager::IsLoadedProfile(const QString& key) const {
    const auto found = m_profiles.find(key);
    return found != m_profiles.end() && found->second;
}

// Returns null for an unknown key once the files are listed. Before that, registerDefault lets the
// default profile be registered early and other keys be tried as files. Without load, a profile
// that is known but unread gives null as well.
CLitProfileProperties* CLitProfileManager::FindProfile(const QString& key, bool registerDefault,
                                                       bool load) {
    if (key.isEmpty()) return nullptr;
    if (!IsKnownProfile(key)) {
        if (!registerDefault || m_bListed) return nullptr;
        if (key == GetDefaultProfileName()) Store(key, nullptr);
    }
    if (load && !IsLoadedProfile(key)) return LoadProfile(key, true).get();
    const auto found = m_profiles.find(key);
    return found == m_profiles.end() ? nullptr : found->second.get();
}

// The default profile comes straight from CreateSet and is never read from a file. A key that is
// no existing file is taken for an address and handed to DownloadProfile.
LitRef<CLitProfileProperties> CLitProfileManager::LoadProfile(const QString& key, bool addToMap) {
    const bool isDefault = key == GetDefaultProfileName();
    if (!isDefault && !IsFile(key)) return DownloadProfile(key);

    const LitRef<CLitProfileProperties> set = CreateSet();
    if (!isDefault) {
        PrepareSet(*set);
        const CLitProperty::SaveSwitch all(CLitProperty::SaveSwitch::ALL);
        ReadProfileFile(*set, key);
    }
    set->SetAssociatedFile(key);
    // The default profile can't be changed; one from a file keeps the flag it has after reading.
    set->SetModifiable(!isDefault && set->IsModifiable());
    // The default profile is stored even if the caller didn't ask for it.
    if (addToMap || isDefault) Store(key, set);
    return set;
}

/// The copy of a profile from elsewhere takes its place, becomes the current one and can't be
/// changed.
LitRef<CLitProfileProperties> CLitProfileManager::DownloadProfile(const QString& key) {
    CLitURI local;
    if (!CLitIO::DownloadResource(CLitURI(key), local)) return nullptr;
    const QString path = local.ToString();
    if (!IsFile(path)) return nullptr;
    // The path was just checked to be a file, so this call reads it and doesn't come back here to
    // download.
    const LitRef<CLitProfileProperties> set = LoadProfile(path, false);
    if (!set) return nullptr;
    set->SetModifiable(false);
    QString newKey;
    // It replaces an earlier copy.
    if (AddProfile(CLitIO::GetFileTitle(path), newKey, set) != LIT_PROFILE_DONE) Store(newKey, set);
    // Observers hear of a removal only if the address had been registered as a key.
    if (m_profiles.erase(key) > 0) Send(&CLitIObsProfile::OnProfileRemoved, this, key);
    SetCurrentProfile(newKey);
    return set;
}

// The document version for loading is shared state. The rollback restores it on return, so a
// document that is being read meanwhile goes on with its own.
void CLitProfileManager::ReadProfileFile(CLitProfileProperties& set, const QString& path) {
    // Old ones hold widths as old documents do.
    const QScopedValueRollback version(LoadingDocumentVersion(), LIT_DOCUMENT_VERSION);
    set.LoadFromXmlFile(path, m_bPruneOnRead);
}

// After a download the copy is already current under its own key. The returned pointer isn't owned
// by the caller; the map keeps the set alive.
CLitProfileProperties* CLitProfileManager::LoadAndSelectProfile(const QString& key) {
    const LitRef<CLitProfileProperties> set = LoadProfile(key, true);
    if (set) SetCurrentProfile(key);
    return set.get();
}

QString CLitProfileManager::GetCurrentProfileName() const {
    return m_bListed ? m_strCurrent : GetDefaultProfileName();
}

CLitProfileProperties* CLitProfileManager::GetCurrentProfile(bool registerDefault, bool load) {
    return FindProfile(GetCurrentProfileName(), registerDefault, load);
}

// A profile needn't be loaded to become current, only known. The empty key is accepted only while
// there are no profiles, and selecting the current one again notifies nobody.
int CLitProfileManager::SetCurrentProfile(const QString& key) {
    if (key.isEmpty() && !m_profiles.empty()) return LIT_PROFILE_NO_NAME;
    if (key == m_strCurrent) return LIT_PROFILE_DONE;
    if (!key.isEmpty() && !IsKnownProfile(key)) return LIT_PROFILE_UNKNOWN;
    m_strCurrent = key;
    Send(&CLitIObsProfile::OnCurrentProfileChanged, this, key);
    return LIT_PROFILE_DONE;
}

QString CLitProfileManager::GetFirstProfileName(const QStringList& keys) const {
    return HasDefaultProfile() ? GetDefaultProfileName() : keys.value(0);
}

// Changes the set in memory only; SaveProfile has to follow for the file to get the values.
bool CLitProfileManager::StoreInCurrentProfile(const CLitPropertySet* properties) {
    CLitProfileProperties* const profile = GetCurrentProfile();
    if (!properties || !profile) return false;
    profile->Merge(*properties);
    return true;
}

bool CLitProfileManager::RemoveFromCurrentProfile(const CLitPropertySet* properties) {
    CLitProfileProperties* const profile = GetCurrentProfile();
    if (!properties || !profile) return false;
    std::vector<CLitProperty*> list;
    properties->GetProperties(list);
    // Only the name IDs matter here: a property goes even if its value in the profile differs from
    // the one passed in.
    for (const CLitProperty* property : list)
        profile->RemoveProperty(property->GetNameID());
    return true;
}

// The result ends in a slash, which GetProfilePath relies on: "D:/sets" becomes "D:/sets/". If the
// folder can't be created, the user's special folder is used instead.
QString CLitProfileManager::GetProfilesFolder(const QString& folder) const {
    const QString user = CLitIO::GetSpecialFolder();
    QString result = folder.isEmpty() ? user + QStringLiteral("Profiles") : folder;
    if (!CLitIO::FolderExists(result) && !CLitIO::CreateFolder(result, true)) result = user;
    return result.endsWith('/') ? result : result + '/';
}

QString CLitProfileManager::GetProfilePath(const QString& name) const {
    return GetProfilesFolder() + name + m_strExtension;
}

// Registers a profile without writing a file. The key is filled in before the check for
// duplicates, because DownloadProfile uses it to replace an existing entry. A profile in memory
// has its bare name as key and can't be changed, yet DeleteProfile lets it go.
int CLitProfileManager::AddProfile(const QString& name, QString& key,
                                   const LitRef<CLitProfileProperties>& set, bool inMemory) {
    if (name.isEmpty()) return LIT_PROFILE_NO_NAME;
    key = inMemory ? name : GetProfilePath(name);
    if (IsKnownProfile(key) || IsFile(key)) return LIT_PROFILE_EXISTS;
    const LitRef<CLitProfileProperties> profile = set ? set : CreateSet();
    Store(key, profile);
    profile->SetAssociatedFile(key);
    if (inMemory) {
        profile->SetModifiable(false);
        profile->SetInMemory(true);
    }
    Send(&CLitIObsProfile::OnProfileAdded, this, name, key);
    return LIT_PROFILE_DONE;
}

// Loads the source if necessary. The copy exists only in memory until it is saved under its new
// key.
int CLitProfileManager::CopyProfile(const QString& key, const QString& newKey) {
    if (key.isEmpty() || newKey.isEmpty()) return LIT_PROFILE_NO_NAME;
    if (IsKnownProfile(newKey)) return LIT_PROFILE_EXISTS;
    const CLitProfileProperties* const source = FindProfile(key);
    if (!source) return LIT_PROFILE_NOT_LOADED;
    const LitRef<CLitProfileProperties> copy = source->Duplicate();
    copy->SetAssociatedFile(newKey);
    Store(newKey, copy);
    Send(&CLitIObsProfile::OnProfileAdded, this, CLitIO::GetFileTitle(newKey), newKey);
    return LIT_PROFILE_DONE;
}

int CLitProfileManager::RenameProfile(const QString& key, const QString& newKey) {
    if (key.isEmpty() || newKey.isEmpty()) return LIT_PROFILE_NO_NAME;
    if (!IsKnownProfile(key)) return LIT_PROFILE_UNKNOWN;
    // The set is loaded while the file is still at its old path, and this reference keeps it alive
    // when its entry is erased.
    const LitRef<CLitProfileProperties> profile(FindProfile(key));
    if (!profile) return LIT_PROFILE_NOT_LOADED;
    if (!profile->IsModifiable()) return LIT_PROFILE_READ_ONLY;
    if (IsKnownProfile(newKey) || IsFile(newKey)) return LIT_PROFILE_EXISTS;
    // The file moves before the map changes, so a failure leaves the profile registered as it was.
    // A profile that was never saved has no file to move.
    if (IsFile(key) && !CLitIO::MoveFile(key, newKey)) return LIT_PROFILE_NOT_RENAMED;
    profile->SetAssociatedFile(newKey);
    m_profiles.erase(key);
    m_profiles[newKey] = profile;
    // The same profile stays current, so observers get only the renaming and no change of
    // selection.
    if (m_strCurrent == key) m_strCurrent = newKey;
    Send(&CLitIObsProfile::OnProfileRenamed, this, key, newKey);
    return LIT_PROFILE_DONE;
}

int CLitProfileManager::DeleteProfile(const QString& key) {
    if (!IsKnownProfile(key)) return LIT_PROFILE_UNKNOWN;
    const LitRef<CLitProfileProperties> profile(FindProfile(key));
    if (!profile) return LIT_PROFILE_NOT_LOADED;
    // Profiles in memory are marked unmodifiable, so they must bypass that check; they have no
    // file to delete either.
    if (!profile->IsInMemory()) {
        if (!profile->IsModifiable()) return LIT_PROFILE_READ_ONLY;
        if (IsFile(key) && !CLitIO::DeleteFile(key)) return LIT_PROFILE_NOT_DELETED;
    }
    profile->SetOwner(nullptr);
    m_profiles.erase(key);
    Send(&CLitIObsProfile::OnProfileRemoved, this, key);
    return LIT_PROFILE_DONE;
}

// Loads the profile first if it hasn't been read yet. An unknown key, a profile that can't be
// changed and a read-only file all give false without an attempt to write.
bool CLitProfileManager::SaveProfile(const QString& key) {
    const CLitProfileProperties* const profile = FindProfile(key, false);
    if (!profile || !profile->IsModifiable() || CLitIO::IsReadOnlyFile(key)) return false;
    bool isSaved;
    {
        // The block ends the switch before OnProfileSaved is called.
        const CLitProperty::SaveSwitch all(CLitProperty::SaveSwitch::ALL);
        isSaved = profile->SaveToXmlFile(key);
    }
    if (isSaved) OnProfileSaved(key);
    return isSaved;
}

QString CLitProfileManager::GetErrorText(int code, const QString& kind, const QString& name) const {
    return platform::text(TextOf(code), {kind, name});
}

// The owner is a plain pointer back to this manager, so it is cleared wherever a set leaves the
// map and in the destructor.
LitRef<CLitProfileProperties> CLitProfileManager::CreateSet() {
    const LitRef<CLitProfileProperties> set = NewSet();
    set->SetOwner(this);
    return set;
}

// Chosen by the current extension: ".vrkHighResSet" gives ".hiresSet" and ".hset", and one that
// isn't listed gives an empty list.
QStringList CLitProfileManager::GetLegacyExtensions() const {
    static const std::map<QString, QStringList> extensions = {
        {QStringLiteral(".vrkVectoSet"), {QStringLiteral(".vset")}},
        {QStringLiteral(".vrkStyleSet"), {QStringLiteral(".sset")}},
        {QStringLiteral(".vrkFilterSet"), {QStringLiteral(".fset")}},
        {QStringLiteral(".vrkHighResSet"), {QStringLiteral(".hiresSet"), QStringLiteral(".hset")}},
        {QStringLiteral(".vrkClashStaticSet"), {QStringLiteral(".csset")}},
        {QStringLiteral(".vrkClashRTSet"), {QStringLiteral(".crtset")}},
    };
    const auto found = extensions.find(m_strExtension);
    return found == extensions.end() ? QStringList() : found->second;
}

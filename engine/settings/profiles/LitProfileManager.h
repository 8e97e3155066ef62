#pragma once

#include "engine/settings/profiles/LitIObsProfile.h"
#include "engine/settings/profiles/LitProfileProperties.h"
#include "Fennix/meta/LitMetaPropertyManager.h"
#include "Fennix/object/LitDispatcher.h"

#include <map>
#include <vector>

/// How an operation on a profile went.
enum LitProfileResult : int {
    LIT_PROFILE_DONE = 0,
    LIT_PROFILE_NONE_AVAILABLE = 1,
    LIT_PROFILE_NOT_COPIED = 2,
    LIT_PROFILE_NO_NAME = 3,
    LIT_PROFILE_UNKNOWN = 4,
    /// The name or the file.
    LIT_PROFILE_EXISTS = 5,
    LIT_PROFILE_NOT_FOUND = 6,
    LIT_PROFILE_NOT_DELETED = 7,
    LIT_PROFILE_NOT_RENAMED = 8,
    LIT_PROFILE_NOT_SAVED = 9,
    LIT_PROFILE_NOT_LOADED = 10,
    LIT_PROFILE_READ_ONLY = 11,
};

/// Keeps settings of one kind under names, each in a file of its own that is read when it is first
/// asked for, and knows which of them holds now. The key of a profile is the path of its file, or
/// its name where it has none.
class CLitProfileManager : public CLitMetaPropertyManager, public CLitDispatcher<CLitIObsProfile> {
public:
    using CLitDispatcher<CLitIObsProfile>::AddObserver;
    using CLitDispatcher<CLitIObsProfile>::RemoveObserver;
    using CLitDispatcher<CLitIObsProfile>::Lock;
    using CLitDispatcher<CLitIObsProfile>::Unlock;
    using CLitDispatcher<CLitIObsProfile>::Send;

    /// Number of the text that says what the profiles are, and extension of their files.
    explicit CLitProfileManager(int titleId = 10591,
                                const QString& extension = QStringLiteral(".vrkProfileSet"));
    ~CLitProfileManager() override;

    /// Lists the profiles and chooses the current one, by that name if there is such a profile.
    /// Only the first call counts.
    virtual void Initialise(const QString& preferredName = {}, const QString& extraFolder = {});
    /// Lists the files anew. Profiles without a file stay, others are read again; nobody is told.
    void RescanProfiles();

    /// The built-in settings, as a profile without a file: "Default Profile".
    virtual bool HasDefaultProfile() const { return true; }
    QString GetDefaultProfileName() const;
    const QString& GetExtension() const { return m_strExtension; }

    using Profiles = std::map<QString, LitRef<CLitProfileProperties>>;
    /// By key; null until they have been loaded.
    const Profiles& GetProfiles() const { return m_profiles; }
    bool IsKnownProfile(const QString& key) const { return m_profiles.contains(key); }
    bool IsLoadedProfile(const QString& key) const;
    /// Null when there is none, or when it hasn't been loaded and isn't to be. Until the manager is
    /// initialised, `registerDefault` finds the default profile and files by their paths.
    CLitProfileProperties* FindProfile(const QString& key, bool registerDefault = true,
                                       bool load = true);
    /// Reads a profile anew, also from an address on the internet.
    virtual LitRef<CLitProfileProperties> LoadProfile(const QString& key, bool addToMap);
    virtual CLitProfileProperties* LoadAndSelectProfile(const QString& key);

    QString GetCurrentProfileName() const;
    virtual CLitProfileProperties* GetCurrentProfile(bool registerDefault = true, bool load = true);
    virtual int SetCurrentProfile(const QString& key);
    /// Default settings of a manager.
    virtual QString GetFirstProfileName(const QStringList& keys) const;
    /// These put properties into the current profile, which then shares them, and take them out.
    /// @{
    virtual bool StoreInCurrentProfile(const CLitPropertySet* properties);
    bool RemoveFromCurrentProfile(const CLitPropertySet* properties);
    /// @}

    /// Answers the new profile's key. Its file is made when it is saved.
    virtual int AddProfile(const QString& name, QString& key,
                           const LitRef<CLitProfileProperties>& set = {}, bool inMemory = false);
    virtual int CopyProfile(const QString& key, const QString& newKey);
    virtual int RenameProfile(const QString& key, const QString& newKey);
    virtual int DeleteProfile(const QString& key);
    virtual bool SaveProfile(const QString& key);

    /// Where new profiles go: that folder or, without one, the user's; made when missing. Ends with
    /// a slash.
    virtual QString GetProfilesFolder(const QString& folder = {}) const;
    /// The file of a profile that is known by its bare name; empty when there is none.
    virtual QString FindProfileFile(const QString& name) const = 0;

    /// What went wrong with that profile; the kind as the caller calls it ("style").
    virtual QString GetErrorText(int code, const QString& kind, const QString& name) const;

    /// A new set that belongs to this manager, with its defaults.
    virtual LitRef<CLitProfileProperties> CreateSet();
    /// Gives the set's choices of linked texts what the document has now.
    virtual void FillLinkedPropertyChoices(CLitPropertySet* /*set*/) {}

protected:
    virtual LitRef<CLitProfileProperties> NewSet() const = 0;
    /// The files of this kind, each once.
    virtual QStringList ListProfileFiles() const = 0;
    /// Before the set reads its file.
    virtual void PrepareSet(CLitProfileProperties& /*set*/) {}
    virtual void ReadProfileFile(CLitProfileProperties& set, const QString& path);
    virtual void OnProfileSaved(const QString& /*key*/) {}

    /// Extensions that such files had before, in the order in which they are tried.
    QStringList GetLegacyExtensions() const;
    const QString& GetExtraFolder() const { return m_strExtraFolder; }
    /// Properties that a profile's file lacks are dropped.
    void SetPruneOnRead(bool on) { m_bPruneOnRead = on; }

private:
    void RegisterProfileNames(QStringList keys);
    LitRef<CLitProfileProperties> DownloadProfile(const QString& key);
    void Store(const QString& key, const LitRef<CLitProfileProperties>& set);
    QString GetProfilePath(const QString& name) const;

    QString m_strExtension;
    QString m_strTitle;
    QString m_strCurrent;
    QString m_strExtraFolder;
    Profiles m_profiles;
    bool m_bListed = false;
    bool m_bPruneOnRead = true;
};

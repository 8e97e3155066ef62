#pragma once

#include "engine/settings/preferences/LitSettings.h"
#include "Fennix/property/LitPropertySet.h"

#include <QDateTime>

#include <vector>

/// One save of a document: who, when and why. Line breaks of the comment are "#@".
class CLitVersionHistory : public CLitPropertySet {
public:
    CLitVersionHistory();
    CLitVersionHistory(const QString& version, std::int32_t saveNumber, const QString& user,
                       const QDateTime& date, const QString& product, const QString& comment);

    CLitVersionHistory* Clone() const override { return new CLitVersionHistory(*this); }

    /// Notes, such as that the history was cleaned, have this name instead of a user's.
    static bool IsProgram(const QString& user);

    LIT_DECLARE_SETTING(Text, VersionNumber)
    LIT_DECLARE_SETTING(Number, AutoSaveNumber)
    LIT_DECLARE_SETTING(Text, UserName)
    LIT_DECLARE_SETTING(Text, Product)
    LIT_DECLARE_SETTING(Text, Comment)
    QDateTime GetDateTime() const;
    void SetDateTime(const QDateTime& date);

    /// Of the note that the history was cleaned, what tells whether the document has had a save.
    QString m_cleaned;
};

/// The saves of a document, the oldest first.
class CLitVersionHistoryList : public CLitObject {
public:
    CLitVersionHistoryList() = default;
    /// Shares the entries.
    CLitVersionHistoryList(const CLitVersionHistoryList&) = default;
    CLitVersionHistoryList& operator=(const CLitVersionHistoryList&) = delete;

    CLitVersionHistoryList* Clone() const override { return new CLitVersionHistoryList(*this); }

    /// The newest first, a line each.
    QString GetHistoryText() const;
    /// Of the save in progress, or of the next one as long as nobody gives it another.
    QString GetOfferedVersion() const;
    /// Of the save after the last one that has a number.
    std::int32_t GetNextSaveNumber() const;
    /// Enters the save in progress, which is made up unless somebody has filled m_pending.
    void EnsureCurrentEntry();
    void Clear();

    /// Of numbers joined by dots.
    static bool IsVersionGreater(const QString& a, const QString& b);
    static QString NextVersionNumber(const QString& version);

    /// A child "VersionHistory".
    /// @{
    void WriteXml(const platform::XmlElement& parent) const;
    void ReadXml(const platform::XmlElement& parent);
    /// @}

    std::vector<LitRef<CLitVersionHistory>> m_entries;
    /// The save in progress; null for none.
    LitRef<CLitVersionHistory> m_pending;
    std::int32_t m_nSaveCounter = 0;
    QString m_currentVersion;
    QString m_previousVersion;
};

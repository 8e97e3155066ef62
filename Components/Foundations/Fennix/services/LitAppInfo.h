#pragma once

#include <QString>

#include <cstdint>

/// Which program runs, in which version. Each program fills it when it starts; everybody reads it
/// afterwards, to name the program and to behave as it needs.
class CLitAppInfo {
public:
    enum Kind : std::int32_t {
        LIT_APP_BATCH = 1,
        LIT_APP_CONVERTER = 2,
        LIT_APP_PLAYER_CONTROL = 3,
        LIT_APP_PLAYER_ACTIVEX = 4,
        LIT_APP_PLAYER = 5,
        LIT_APP_VIEWER = 6,
        LIT_APP_CHECKER = 7,
        LIT_APP_AUTHORING = 8,
        LIT_APP_SYNC = 9,
        LIT_APP_SYNC_SERVER = 10,
        LIT_APP_CAD_HOST = 11,
        LIT_APP_ACROBAT = 12,
        LIT_APP_READER = 13,
    };

    static CLitAppInfo& Instance();

    /// 0 until the program says.
    std::int32_t GetKind() const { return m_nKind; }
    void SetKind(std::int32_t kind) { m_nKind = kind; }
    /// "6.11.0.2227": major, minor, release, build. At start that of the product.
    QString GetVersion() const { return m_strVersion; }
    void SetVersion(const QString& version) { m_strVersion = version; }
    /// "Sep 19 2012", as the compiler writes a date.
    void SetBuildDate(const QString& date) { m_strBuildDate = date; }

    bool IsEmbeddedControl() const;
    /// The player program and the controls that hold it.
    bool IsPlayerProgram() const;
    bool IsAuthoringProduct() const { return m_nKind == LIT_APP_AUTHORING; }
    /// LIT_APP_SYNC or LIT_APP_SYNC_SERVER.
    bool IsKind9Or10() const;

    /// "Vornic Player" or "Kavro Vornic Player"; empty for a kind that has no name.
    static QString GetKindText(std::int32_t kind, bool withFamily);
    QString GetProductName() const { return GetKindText(m_nKind, true); }
    /// The product's name and its release: "Kavro Vornic Player V6.11".
    QString GetFullProductName() const { return GetFullKindText(m_nKind); }
    /// The same for a part of the program that has a name of its own.
    static QString GetFullKindText(std::int32_t kind);

    /// "6.11.0 (build 2227)"
    static QString FormatVersionWithBuild(const QString& version);
    /// "6.11"
    static QString GetMajorMinor(const QString& version);
    /// "x64 Edition - Build 6.11.0.2227 (09/19/2012)"
    QString GetBuildText() const;
    QString GetFullVersionText() const;
    static QString GetNoticeText();
    QString GetAboutTitle() const;

private:
    CLitAppInfo();

    std::int32_t m_nKind = 0;
    QString m_strVersion;
    QString m_strBuildDate;
};

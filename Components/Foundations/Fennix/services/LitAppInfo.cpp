/*
 * Holds the kind, version and build date of the running program in one shared object, and builds
 * from them the texts that name it. GetKindText turns a kind into a name, to which the longer
 * texts add release, build or notice. Version and date start with compiled-in values and can be
 * replaced. The release in the names is taken from the compiled-in product version, so SetVersion
 * shows in GetBuildText but not in GetFullProductName.
 */
#include "Fennix/services/LitAppInfo.h"

#include "platform/Texts.h"
#include "ProductVersion.h"

#include <QDate>
#include <QLocale>

namespace {

const QString kFamily = QStringLiteral("Kavro");

// "6.11.0.2227" gives "6.11.0". Text without a dot, or whose only dot comes first, is returned
// whole.
QString cutLastNumber(const QString& version) {
    const qsizetype dot = version.lastIndexOf(u'.');
    return dot > 0 ? version.left(dot) : version;
}

/// "V6.11"
QString getRelease() {
    return u'V' + CLitAppInfo::GetMajorMinor(QStringLiteral(LIT_PRODUCT_VERSION));
}

} // namespace

CLitAppInfo& CLitAppInfo::Instance() {
    static CLitAppInfo info;
    return info;
}

// __DATE__ is the day on which this source was compiled, and holds until SetBuildDate replaces it.
CLitAppInfo::CLitAppInfo()
    : m_strVersion(QStringLiteral(LIT_PRODUCT_VERSION)), m_strBuildDate(QStringLiteral(__DATE__)) {}

bool CLitAppInfo::IsEmbeddedControl() const {
    return m_nKind == LIT_APP_PLAYER_CONTROL || m_nKind == LIT_APP_PLAYER_ACTIVEX;
}

bool CLitAppInfo::IsPlayerProgram() const {
    return IsEmbeddedControl() || m_nKind == LIT_APP_PLAYER;
}

bool CLitAppInfo::IsKind9Or10() const {
    return m_nKind == LIT_APP_SYNC || m_nKind == LIT_APP_SYNC_SERVER;
}

QString CLitAppInfo::GetKindText(std::int32_t kind, bool withFamily) {
    const char* name = nullptr;
    switch (kind) {
    case LIT_APP_BATCH:
        name = "Vornic Batch";
        break;
    case LIT_APP_CONVERTER:
        name = "Vornic Converter";
        break;
    case LIT_APP_PLAYER_CONTROL:
        name = "Vornic Player Control";
        break;
    case LIT_APP_PLAYER_ACTIVEX:
        name = "Vornic Player ActiveX";
        break;
    case LIT_APP_PLAYER:
        name = "Vornic Player";
        break;
    case LIT_APP_VIEWER:
        name = "Vornic Viewer";
        break;
    case LIT_APP_CHECKER:
        name = "Vornic Checker";
        break;
    case LIT_APP_AUTHORING:
        name = "Vornic";
        break;
    case LIT_APP_SYNC:
        name = "Vornic Sync";
        break;
    case LIT_APP_SYNC_SERVER:
        name = "Vornic Sync Server";
        break;
    case LIT_APP_CAD_HOST:
        name = "Blockara plug-in";
        break;
    case LIT_APP_ACROBAT:
        name = "Vornic Player plug-in for Adobe Acrobat";
        break;
    case LIT_APP_READER:
        name = "Vornic Player plug-in for Adobe Reader";
        break;
    default:
        // Leaves before the family name is put in front, so an unnamed kind gives an empty text
        // and never the family alone.
        return {};
    }
    return (withFamily ? kFamily + u' ' : QString()) + QLatin1String(name);
}

QString CLitAppInfo::GetFullKindText(std::int32_t kind) {
    return GetKindText(kind, true) + u' ' + getRelease();
}

QString CLitAppInfo::FormatVersionWithBuild(const QString& version) {
    const QString release = cutLastNumber(version);
    // Nothing was cut off, so there is no build number to show.
    if (release.size() == version.size()) return version;
    // The 1 skips the dot: in "6.11.0.2227" the release has 6 characters, and the build starts at
    // 7.
    return release + QStringLiteral(" (build ") + version.mid(release.size() + 1) + u')';
}

QString CLitAppInfo::GetMajorMinor(const QString& version) {
    // Cuts from the end, so it counts on all four numbers: "6.11.0.2227" gives "6.11", but
    // "6.11.0" would give "6".
    return cutLastNumber(cutLastNumber(version));
}

QString CLitAppInfo::GetBuildText() const {
    // English month names, whatever the user speaks; the compiler pads the day with a blank.
    const QDate date =
        QLocale::c().toDate(m_strBuildDate.simplified(), QStringLiteral("MMM d yyyy"));
    return QStringLiteral("x64 Edition - Build ") + m_strVersion + QStringLiteral(" (") +
           date.toString(QStringLiteral("MM/dd/yyyy")) + u')';
}

QString CLitAppInfo::GetFullVersionText() const {
    return GetFullProductName() + u' ' + GetBuildText();
}

QString CLitAppInfo::GetNoticeText() {
    return platform::text(10100) + u' ' + platform::text(10101);
}

QString CLitAppInfo::GetAboutTitle() const {
    // The family stands here already, with its sign, so GetKindText is asked for the name without
    // it.
    return kFamily + QStringLiteral(" ® ") + GetKindText(m_nKind, false) + u' ' + getRelease() +
           u' ' + GetNoticeText();
}

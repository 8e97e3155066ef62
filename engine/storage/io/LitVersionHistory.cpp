/*
 * Numbers the saves of a document, enters them in a list and keeps that list as XML. While a save
 * is in progress its entry waits in m_pending; EnsureCurrentEntry makes one if there is none,
 * completes it and moves it to the end of m_entries. The counter and the current and previous
 * version belong to the list, not to an entry, and advance as soon as an entry is made. What is
 * still pending isn't written, so it has to be entered before WriteXml.
 */
#include "engine/storage/io/LitVersionHistory.h"

#include "engine/settings/preferences/LitSetting.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitPropDateTime.h"
#include "Fennix/services/LitAppInfo.h"
#include "platform/UserName.h"

// The C++ name also becomes the text name of the setting. LitReadSaves looks for AutoSaveNumber by
// that text, so renaming it here alone would part the two.
#define LIT_HISTORY_SETTING(kind, name)                                                            \
    LIT_DEFINE_SETTING(CLitVersionHistory, kind, name, #name, LIT_NO_GROUP, {})
LIT_HISTORY_SETTING(Text, VersionNumber)
LIT_HISTORY_SETTING(Number, AutoSaveNumber)
LIT_HISTORY_SETTING(Text, UserName)
LIT_HISTORY_SETTING(Text, Product)
LIT_HISTORY_SETTING(Text, Comment)

static const LitSetting<CLitProp<QDateTime>>& DateTimeSetting() {
    static const LitSetting<CLitProp<QDateTime>> setting(u"DateTime", LIT_NO_GROUP);
    return setting;
}
QDateTime CLitVersionHistory::GetDateTime() const { return DateTimeSetting().Get(*this); }
void CLitVersionHistory::SetDateTime(const QDateTime& date) { DateTimeSetting().Set(*this, date); }

CLitVersionHistory::CLitVersionHistory()
    : CLitVersionHistory(QStringLiteral("1.0.0"), 0, {}, {}, {}, {}) {}

CLitVersionHistory::CLitVersionHistory(const QString& version, std::int32_t saveNumber,
                                       const QString& user, const QDateTime& date,
                                       const QString& product, const QString& comment) {
    SetVersionNumber(version);
    SetAutoSaveNumber(saveNumber);
    SetUserName(user);
    SetDateTime(date);
    SetProduct(product);
    SetComment(comment);
}

// The space at the end belongs to the match: a longer word that merely begins the same way doesn't
// count, nor does the bare name. Case matters.
bool CLitVersionHistory::IsProgram(const QString& user) {
    return user.startsWith(u"trellane ") || user.startsWith(u"kavro ") ||
           user.startsWith(u"Kavro Vornic ");
}

QString CLitVersionHistoryList::GetHistoryText() const {
    QStringList lines;
    for (auto entry = m_entries.rbegin(); entry != m_entries.rend(); ++entry) {
        const CLitVersionHistory& save = **entry;
        // All texts are given to one arg call, so a "%1" that a user typed into a comment stays as
        // it is. Breaks in the comment become spaces to keep each save on one line.
        lines << QStringLiteral("%1 (%2) - %3 - %4 - %5 : %6")
                     .arg(save.GetVersionNumber(), QString::number(save.GetAutoSaveNumber()),
                          save.GetDateTime().toString(u"yyyy-MM-dd HH:mm"), save.GetUserName(),
                          save.GetProduct(),
                          save.GetComment().replace(QStringLiteral("#@"), QStringLiteral(" ")));
    }
    return lines.join(u"\r\n");
}

QString CLitVersionHistoryList::GetOfferedVersion() const {
    // With a save in progress m_currentVersion is already its number. Whoever fills m_pending must
    // therefore set m_currentVersion and m_nSaveCounter, too: EnsureCurrentEntry leaves them alone
    // then.
    return m_pending ? m_currentVersion : NextVersionNumber(m_currentVersion);
}

std::int32_t CLitVersionHistoryList::GetNextSaveNumber() const {
    // Limited before adding, so the counter can't overflow: 41 gives 42, and INT32_MAX gives
    // INT32_MAX again.
    return std::min(m_nSaveCounter, INT32_MAX - 1) + 1;
}

void CLitVersionHistoryList::EnsureCurrentEntry() {
    if (m_pending) {
        // The copy of the list that a failed save puts back has it, too.
        m_pending = LitClone(*m_pending);
    } else {
        m_pending = LitMake<CLitVersionHistory>();
        m_pending->SetVersionNumber(NextVersionNumber(m_currentVersion));
        m_pending->SetAutoSaveNumber(GetNextSaveNumber());
        // Has to come before the next line, which overwrites the version that is remembered here.
        m_previousVersion = m_currentVersion;
        m_currentVersion = m_pending->GetVersionNumber();
        m_nSaveCounter = m_pending->GetAutoSaveNumber();
    }
    // A valid date marks an entry whose origin is known, and its user and product stay. Without
    // one all three are set together, also over a name that was there.
    if (!m_pending->GetDateTime().isValid()) {
        m_pending->SetUserName(platform::userName());
        m_pending->SetDateTime(QDateTime::currentDateTime());
        m_pending->SetProduct(CLitAppInfo::Instance().GetFullProductName());
    }
    // Leaves m_pending null, so that GetOfferedVersion goes on to the version after this one.
    m_entries.push_back(std::exchange(m_pending, nullptr));
}

void CLitVersionHistoryList::Clear() {
    m_entries.clear();
    m_pending = nullptr;
    m_nSaveCounter = 0;
    m_currentVersion.clear();
    m_previousVersion.clear();
}

// Compares part by part as numbers, not as text: "1.10" is greater than "1.9", because 10 - 9 is
// positive. Equal versions give false.
bool CLitVersionHistoryList::IsVersionGreater(const QString& a, const QString& b) {
    const QStringList left = a.split(u'.');
    const QStringList right = b.split(u'.');
    for (qsizetype i = 0; i < left.size() && i < right.size(); ++i) {
        // Widened before subtracting, as the difference of two 32-bit numbers may not fit into 32
        // bits.
        const std::int64_t difference =
            std::int64_t(ParseInteger(left[i])) - ParseInteger(right[i]);
        if (difference != 0) return difference > 0;
    }
    // All common parts are equal here, so the longer one wins: "1.2.0" is greater than "1.2".
    return left.size() > right.size();
}

// Raises the last part and keeps what is before it: "1.0.9" becomes "1.0.10" and "3" becomes "4".
// A name without a point or number gets a part to count with: "draft" becomes "draft.1", then
// "draft.2".
QString CLitVersionHistoryList::NextVersionNumber(const QString& version) {
    if (version.isEmpty()) return QStringLiteral("1.0.0");
    const qsizetype point = version.lastIndexOf(u'.');
    bool isNumber = false;
    version.mid(point + 1).toLongLong(&isNumber);
    if (point < 0 && !isNumber) return version + QStringLiteral(".1");
    return version.left(point + 1) +
           QString::number(std::int64_t(ParseInteger(version.mid(point + 1))) + 1);
}

void CLitVersionHistoryList::WriteXml(const platform::XmlElement& parent) const {
    const platform::XmlElement element = XmlAppendElement(parent, "VersionHistory");
    XmlSetAttribute(element, "Counter", m_nSaveCounter);
    XmlSetAttribute(element, "Current", m_currentVersion);
    XmlSetAttribute(element, "Previous", m_previousVersion);
    for (const LitRef<CLitVersionHistory>& entry : m_entries) {
        const platform::XmlElement child = XmlAppendElement(element, "CLitVersionHistory");
        // Numbers and marks of saves in turn, separated by spaces; LitReadSaves takes them apart
        // again.
        if (!entry->m_cleaned.isEmpty()) XmlSetAttribute(child, "Cleaned", entry->m_cleaned);
        entry->WriteXml(child);
    }
}

void CLitVersionHistoryList::ReadXml(const platform::XmlElement& parent) {
    const platform::XmlElement element = XmlSelectNode(parent, "VersionHistory");
    if (!element) return;
    // Only after the element was found: a document without a history leaves the list as it was. A
    // pending save is dropped, too.
    Clear();
    m_nSaveCounter = XmlGetIntAttribute(element, "Counter");
    m_currentVersion = XmlGetAttribute(element, "Current");
    m_previousVersion = XmlGetAttribute(element, "Previous");
    for (const platform::XmlElement& child : XmlSelectNodes(element, "CLitVersionHistory")) {
        m_entries.push_back(LitMake<CLitVersionHistory>());
        m_entries.back()->ReadXml(child);
        m_entries.back()->m_cleaned = XmlGetAttribute(child, "Cleaned");
    }
}

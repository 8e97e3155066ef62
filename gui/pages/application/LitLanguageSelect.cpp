/*
 * Fills a combo box with the languages found on disk and those built into the program, each under
 * its own name and with its code as item data. Folders whose texts give no language name are left
 * out. A sorted map both orders the entries and drops duplicates.
 */
#include "gui/pages/application/LitLanguageSelect.h"

#include "gui/controls/frame/LitCommandIcon.h"
#include "gui/pages/application/LitLanguages.h"
#include "platform/Languages.h"
#include "platform/Texts.h"

#include <QCoreApplication>
#include <QFileInfo>

#include <map>

namespace {

/// Both its text and its picture.
constexpr int LANGUAGE_NAME = 15000;
constexpr int TEXT_SAME_AS_APPLICATION = 14147;
constexpr QLatin1StringView ENGLISH_CODE("ENU");

QIcon GetLanguagePicture(const QString& folder) {
    if (GetLanguageOfFolder(folder) == ENGLISH_CODE) return GetCommandIcon(LANGUAGE_NAME);
    // If the folder holds no such file, the pixmap is null and the entry simply has no picture.
    return QPixmap(QStringLiteral("%1/%2.png").arg(folder).arg(LANGUAGE_NAME));
}

} // namespace

QString GetLanguageSortKey(const QString& name) {
    if (!name.contains(u'[')) return name;
    // For example, "Abc [Def] x" gives "§Def". The sign comes after the ASCII letters in QString's
    // order, which moves such names behind those that begin with one.
    return u'§' + name.section(u'[', 1).section(u']', 0, 0);
}

CLitLanguageSelect::CLitLanguageSelect(bool sameAsApplication, QWidget* parent)
    : CLitComboBox(parent) {
    setSizeAdjustPolicy(AdjustToContents);
    if (sameAsApplication) {
        addItem(platform::text(TEXT_SAME_AS_APPLICATION), QStringLiteral(""));
        AddCaption({});
    }
    FillLanguages();
}

void CLitLanguageSelect::FillLanguages() {
    QStringList folders;
    FindLanguageLibraries(QFileInfo(QCoreApplication::applicationFilePath()).completeBaseName(),
                          folders, {});
    for (const QString& code : platform::textLanguages())
        folders << platform::builtInTextsFolder(code);

    struct Language {
        QString m_name, m_folder;
    };
    // try_emplace() keeps the first entry for a key. The installed folders were collected first,
    // so one of them wins over built-in texts of the same name.
    std::map<QString, Language> sorted;
    for (const QString& folder : folders)
        if (const QString name = platform::textOf(folder, LANGUAGE_NAME); !name.isEmpty())
            sorted.try_emplace(GetLanguageSortKey(name), Language{name, folder});
    for (const auto& [key, language] : sorted)
        addItem(GetLanguagePicture(language.m_folder), language.m_name,
                GetLanguageOfFolder(language.m_folder));
}

void CLitLanguageSelect::SelectLanguage(const QString& code) {
    if (!SelectByItemData(code)) SelectByItemData(QString(ENGLISH_CODE));
}

/*
 * Loads the toolkit's translation for the language of the texts and sets the layout direction from
 * the same locale, replacing what an earlier call installed.
 */
#include "platform/Languages.h"

#include "platform/Texts.h"

#include <QGuiApplication>
#include <QLibraryInfo>
#include <QLocale>
#include <QPointer>
#include <QTranslator>

namespace platform {
namespace {

/// A code is that of ISO 639 ("JPN"), or begins with the two letters of the language ("ESP").
QLocale localeOf(const QString& code) {
    if (code == u"CHS") return {QLocale::Chinese, QLocale::China};
    if (code == u"CHT") return {QLocale::Chinese, QLocale::Taiwan};
    if (code == u"PTB") return {QLocale::Portuguese, QLocale::Brazil};
    // The whole code goes first: "JPN" is found by it, while "JP" isn't the two-letter code of
    // Japanese.
    for (const QString& name : {code, code.left(2)})
        if (const auto language = QLocale::codeToLanguage(name); language != QLocale::AnyLanguage)
            return QLocale(language);
    return QLocale::c();
}

} // namespace

void translateToolkit() {
    static QPointer<QTranslator> translator;
    // Deleting a translator also uninstalls it; the pointer is null on the first call.
    delete translator;
    translator = new QTranslator(qApp);
    const QLocale locale = localeOf(textLanguage());
    // Without a matching translation nothing is installed, but the direction is set all the same.
    if (translator->load(locale, QStringLiteral("qtbase"), QStringLiteral("_"),
                         QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        QCoreApplication::installTranslator(translator);
    QGuiApplication::setLayoutDirection(locale.textDirection());
}

} // namespace platform

/*
 * Looks up the texts shown to the user by number and fills in their arguments. The first look-up
 * reads the English files; useTextsOf() adds the table of another language, which find() asks
 * before the English one. readFile() turns a line into a number and an unescaped text. Both tables
 * lie in one static object without a lock, so a change of language must not run beside a look-up.
 */
#include "platform/Texts.h"

#include "platform/DialogTexts.h"
#include "platform/Folders.h"
#include "platform/Languages.h"

#include <QDir>
#include <QFile>
#include <QHash>

namespace platform {
namespace {

using Table = QHash<int, QString>;

const QString kEnglish = QStringLiteral("ENU");

QDir textsFolder() { return QDir(resourcesFolder() + QStringLiteral("/texts")); }

QString unescaped(QStringView line) {
    QString text;
    text.reserve(line.size());
    for (qsizetype i = 0; i < line.size(); ++i) {
        // A backslash at the very end has nothing to escape and stays as it is.
        if (line[i] != u'\\' || i + 1 == line.size()) {
            text += line[i];
            continue;
        }
        const QChar escape = line[++i];
        if (escape == u'n')
            text += u'\n';
        else if (escape == u't')
            text += u'\t';
        else if (escape == u's')
            text += u' ';
        else
            text += escape;
    }
    return text;
}

void readFile(const QString& path, Table& table) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) return;
    const QString content = QString::fromUtf8(file.readAll());
    for (QStringView line : QStringView(content).split(u'\n')) {
        // This also drops the carriage return of a Windows line end. Blanks at the ends go too,
        // hence the escape for them.
        line = line.trimmed();
        const qsizetype blank = line.indexOf(u' ');
        if (blank < 0 || line.startsWith(u'#')) continue;
        bool isNumber = false;
        const QStringView key = line.first(blank);
        // A key with a dot stands for the text of a control: 12.34 calls controlText(12, 34), and
        // the text is stored under the number that this returns.
        const qsizetype dot = key.indexOf(u'.');
        const int number = dot < 0 ? key.toInt(&isNumber)
                                   : controlText(key.first(dot).toShort(),
                                                 key.sliced(dot + 1).toUShort(&isNumber));
        // A number read before is overwritten, so of two files with the same number the later one
        // by name wins.
        if (isNumber) table.insert(number, unescaped(line.sliced(blank + 1).trimmed()));
    }
}

Table readFolder(const QDir& folder) {
    Table table;
    for (const QString& name : folder.entryList({QStringLiteral("*.txt")}, QDir::Files, QDir::Name))
        readFile(folder.filePath(name), table);
    return table;
}

struct Texts {
    QString language = kEnglish;
    Table english = readFolder(builtInTextsFolder(kEnglish));
    Table translated;

    const QString* find(int number) const {
        for (const Table* table : {&translated, &english})
            if (const auto found = table->constFind(number); found != table->constEnd())
                return &*found;
        return nullptr;
    }
};

Texts& texts() {
    static Texts texts;
    return texts;
}

} // namespace

QString text(int number) {
    const QString* found = texts().find(number);
    return found ? *found : QString();
}

QString text(int number, const QStringList& arguments) { return fillText(text(number), arguments); }

// Places by position don't move `next`: "%s: %ld of %1" with the arguments "a" and "7" gives "a: 7
// of a". A place without an argument becomes empty.
QString fillText(const QString& text, const QStringList& arguments) {
    QString filled;
    qsizetype next = 0;
    for (qsizetype i = 0; i < text.size(); ++i) {
        // A percent sign at the very end pairs with a null character, fits no case below and is
        // copied.
        const QChar sign = text[i] == u'%' && i + 1 < text.size() ? text[i + 1] : QChar();
        if (sign >= u'1' && sign <= u'9') {
            filled += arguments.value(sign.unicode() - u'1');
        } else if (sign == u's' || sign == u'd' || sign == u'i' || sign == u'u') {
            filled += arguments.value(next++);
        } else if (sign == u'l' && i + 2 < text.size() &&
                   (text[i + 2] == u'd' || text[i + 2] == u'u')) {
            filled += arguments.value(next++);
            ++i;
        } else if (sign == u'%') {
            filled += u'%';
        } else {
            filled += text[i];
            continue;
        }
        ++i;
    }
    return filled;
}

bool hasText(int number) { return texts().find(number); }

QString textLine(int number, int line) { return text(number).section(u'\n', line, line); }

QString textLanguage() { return texts().language; }

bool setTextLanguage(const QString& code) {
    if (!textLanguages().contains(code)) return false;
    useTextsOf(builtInTextsFolder(code), code);
    return true;
}

QString builtInTextsFolder(const QString& code) { return textsFolder().filePath(code); }

void useTextsOf(const QString& folder, const QString& code) {
    Texts& all = texts();
    all.language = code;
    // English needs no second table: with an empty one find() goes on to the English texts.
    all.translated = code == kEnglish ? Table() : readFolder(folder);
}

QString textOf(const QString& folder, int number) { return readFolder(folder).value(number); }

QStringList textLanguages() {
    QStringList codes = textsFolder().entryList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name);
    codes.removeAll(kEnglish);
    codes.prepend(kEnglish);
    return codes;
}

} // namespace platform

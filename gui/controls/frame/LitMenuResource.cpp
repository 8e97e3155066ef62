/*
 * Turns the numbered text files of menus and toolbars into trees of items. ReadLines reduces a
 * file to indents and numbers, ReadItems nests these by indent, and GetResource keeps each result
 * by path for as long as the program runs. A missing file is remembered too, as an empty list, so
 * its warning comes once.
 */
#include "gui/controls/frame/LitMenuResource.h"

#include "platform/Folders.h"

#include <QDebug>
#include <QFile>

#include <map>

namespace {

struct Line {
    qsizetype m_nIndent;
    int m_nId;
};

std::vector<Line> ReadLines(const QString& path) {
    std::vector<Line> lines;
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) {
        qWarning() << "No menu in" << path;
        return lines;
    }
    for (const QByteArray& raw : file.readAll().split('\n')) {
        const QByteArray text = raw.left(raw.indexOf('#') < 0 ? raw.size() : raw.indexOf('#'));
        const QByteArray word = text.trimmed();
        if (word.isEmpty()) continue;
        // The position of the word is the indent; a tab counts as one character, like a blank.
        lines.push_back({text.indexOf(word), word == "-" ? 0 : word.toInt()});
    }
    return lines;
}

// Reads items until a line is indented less than its level. Indents 0, 4, 4, 0 give two items, the
// first with two of its own. The position is shared by reference, so the caller goes on where the
// inner call stopped. A deeper line with no item before it is taken as an item of this level.
LitMenuItems ReadItems(const std::vector<Line>& lines, std::size_t& at, qsizetype indent) {
    LitMenuItems items;
    while (at < lines.size() && lines[at].m_nIndent >= indent) {
        if (lines[at].m_nIndent > indent && !items.empty())
            items.back().m_items = ReadItems(lines, at, lines[at].m_nIndent);
        else
            items.push_back({lines[at++].m_nId, {}});
    }
    return items;
}

const LitMenuItems& GetResource(const char* folder, int number) {
    static std::map<QString, LitMenuItems> s_resources;
    const QString path =
        QStringLiteral("%1/%2/%3.txt")
            .arg(platform::resourcesFolder(), QString::fromLatin1(folder), QString::number(number));
    const auto place = s_resources.find(path);
    if (place != s_resources.end()) return place->second;
    std::size_t at = 0;
    // References handed out earlier stay valid, as a std::map doesn't move its elements when
    // others are added.
    return s_resources[path] = ReadItems(ReadLines(path), at, 0);
}

} // namespace

const LitMenuItems& GetMenuResource(int number) { return GetResource("menus", number); }

const LitMenuItems& GetToolBarResource(int number) { return GetResource("toolbars", number); }

void CleanSeparators(LitMenuItems& items) {
    LitMenuItems clean;
    for (LitMenuItem& item : items) {
        // Drops separators at the beginning and after another one; the loop below removes the one
        // that may be left at the end. So 0, 5, 0, 0, 7, 0 becomes 5, 0, 7.
        if (item.m_nId == 0 && (clean.empty() || clean.back().m_nId == 0)) continue;
        clean.push_back(std::move(item));
    }
    while (!clean.empty() && clean.back().m_nId == 0)
        clean.pop_back();
    items = std::move(clean);
}

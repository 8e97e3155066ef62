/*
 * Decides, while a document is saved, under which name each link to an outside file is written.
 * The constructor hooks a callback into LitWrittenFiles, ChooseName answers it, and PutBeside
 * copies files out of work folders when the name needs a file beside the document. Keep has to be
 * called once the save has succeeded: it hands the links to the IO manager and gives up the
 * copies, which the destructor would otherwise delete.
 */
#include "engine/storage/io/LitLinksOutside.h"

#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitPresentState.h"
#include "engine/storage/package/LitLinkedPackages.h"
#include "Fennix/net/LitURI.h"

#include <utility>

LitLinksOutside::LitLinksOutside(CLitIOManager& io, const QString& document,
                                 LitWrittenFiles& written, std::set<QString> packed)
    : m_io(io),
      m_written(written),
      m_folder(CLitIO::GetFolder(document)),
      m_bCopy(LitGetRealPath(CLitIO::GetFolder(io.GetNamingPath())) != LitGetRealPath(m_folder)),
      m_bPassing(LitIsPassingFile(document)),
      m_packed(std::move(packed)) {
    // Each reference is decided once and remembered, so asking again neither changes the name nor
    // makes a second copy.
    m_written.m_nameOutside = [this](const QString& reference) {
        const auto [name, isNew] = m_names.try_emplace(reference);
        if (isNew) name->second = ChooseName(reference);
        return name->second;
    };
}

LitLinksOutside::~LitLinksOutside() {
    m_written.m_nameOutside = nullptr;
    for (const QString& copy : m_copies)
        CLitIO::DeleteFile(copy);
}

QString LitLinksOutside::ChooseName(const QString& reference) {
    const QString file = m_io.FindResourceFile(reference);
    if (file.isEmpty() || m_packed.contains(reference)) return reference;
    // With the folder "D:/out", "tex\a.png" is looked for as "D:/out/tex/a.png"; an absolute path
    // is taken without the folder.
    const CLitURI path(QString(reference).replace(u'\\', u'/'));
    const QString there =
        CLitIO::FindPath(path.IsRelative() ? m_folder + u'/' + path.ToString() : path.ToString());
    if (LitGetRealPath(there) == LitGetRealPath(file)) return reference;
    // A copy of a project has copies of its files: they go on together.
    if (!there.isEmpty() && LitHaveSameContent(there, file)) {
        m_files[reference] = there;
        return reference;
    }
    if (CLitIO::FindWorkFolder(file)) return PutBeside(reference, file);
    // Downloads go soon. What is looked for and found is found again.
    if (LitIsPassingFile(file) || (!m_bCopy && !m_io.HasResource(reference))) return reference;
    m_files[reference] = file;
    // Nobody knows where a document goes that only passes here.
    const bool isNear = !m_bPassing && (path.IsRelative() || LitIsInFolder(file, m_folder));
    return isNear ? LitGetWay(m_folder, file) : file;
}

QString LitLinksOutside::PutBeside(const QString& reference, const QString& file) {
    QString name = LitGetVisibleName(file);
    const QString title = CLitIO::GetFileTitle(name), extension = CLitIO::GetExtension(name);
    const auto isTaken = [&] {
        const QString present = CLitIO::FindPath(m_folder + u'/' + name);
        return !present.isEmpty() && !LitHaveSameContent(present, file);
    };
    // If "a.png" is taken by other content, "a_1.png" and then "a_2.png" are tried; a file of the
    // same content counts as free and is used again.
    for (int number = 1; isTaken(); ++number)
        name = QStringLiteral("%1_%2.%3").arg(title, QString::number(number), extension);
    const QString place = m_folder + u'/' + name;
    if (!CLitIO::PathExists(place)) {
        const QString whole = LitMakeWhole(file, m_io.GetKnownPasswords());
        if (m_bPassing || whole.isEmpty() || !CLitIO::CopyFile(whole, place)) {
            m_staying.push_back({reference, file});
            return reference;
        }
        CLitIO::CopyDownloadMark(file, place);
        // Only copies made here are listed, so the destructor never deletes a file that was there
        // before.
        m_copies << place;
    }
    m_files[reference] = place;
    // It came with the document, which may take it in again.
    m_io.GetFileOrigins().AddChosen(place);
    return name;
}

QStringList LitLinksOutside::Keep() {
    m_io.m_savedLinks = std::move(m_files);
    return std::exchange(m_copies, {});
}

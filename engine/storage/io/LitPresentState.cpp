#include "engine/storage/io/LitPresentState.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "engine/storage/package/LitEntryName.h"
#include "engine/storage/package/LitLinkedPackages.h"
#include "engine/storage/package/LitVRKPackage.h"
#include "Fennix/forms/LitWrittenFiles.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/services/LitCrc32.h"
#include "platform/Xml.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QXmlStreamReader>

#include <algorithm>
#include <set>

namespace {

using Saves = LitLinkedPackages::Saves;

bool IsPackage(const QString& file) {
    return CLitIO::GetExtension(file).toLower() == GetPackageExtension();
}

/// Empty for what isn't a document, and for a package that none of the passwords opens.
Saves ReadSaves(const QString& document, const QStringList& passwords) {
    if (IsPackage(document)) return LitReadPackageSaves(document, passwords);
    QFile xml(document);
    return LitReadSaves(xml.open(QFile::ReadOnly) ? xml.read(LIT_START_OF_DOCUMENT) : QByteArray());
}

/// None of the passwords opens the package, so nobody can tell yet which document it is.
bool IsLocked(const QString& document, const QStringList& passwords) {
    const QString entry = QString::fromUtf16(LIT_ENTRY_XML);
    return IsPackage(document) && CLitVRKReader::IsEncrypted(document) &&
           std::ranges::all_of(passwords, [&](const QString& password) {
               return CLitVRKReader::ReadStart(document, entry, password, 1).isEmpty();
           });
}

/// What a locked package tells without its password: the size and the checksum of its geometry.
bool HaveSameGeometry(const QString& package, const QString& other) {
    const QString entry = QString::fromUtf16(LIT_ENTRY_GEOMETRY).toLower();
    const auto own = CLitVRKReader::ListContents(package),
               others = CLitVRKReader::ListContents(other);
    const auto geometry = own.find(entry), same = others.find(entry);
    return geometry != own.end() && same != others.end() && geometry->second == same->second;
}

/// Tells files of one name apart. The start is enough: films are long.
QString GetContentMark(const QString& path) {
    constexpr qint64 length = 1 << 20;
    QFile file(path);
    if (!IsExistingFile(path) || !file.open(QFile::ReadOnly)) return {};
    const QByteArray start = file.read(length);
    return QStringLiteral("%1-%2")
        .arg(file.size())
        .arg(Crc32Compute(start.constData(), std::size_t(start.size())));
}

/// The document that leads to the chapter is an edition of one that has gone on since, near the
/// chapter, and has it, too.
bool IsEdition(const QString& document, const QString& chapter, const QStringList& passwords) {
    const QString entry = CLitIO::GetFileName(chapter).toLower();
    for (QString folder = CLitIO::GetFolder(chapter); folder.size() > 1;
         folder = CLitIO::GetFolder(folder)) {
        const QString other = folder + u'/' + CLitIO::GetFileName(document);
        if (other == document) return false;
        if (CLitVRKReader::ListContents(other).contains(entry)) {
            const Saves own = ReadSaves(document, passwords), saves = ReadSaves(other, passwords);
            return !own.m_ident.isEmpty() && own.m_ident == saves.m_ident && !own.HasState(saves);
        }
        if (document.startsWith(folder + u'/')) break;
    }
    return false;
}

/// Where the file may lie, seen from the document: in its folder, and where its author has chosen
/// it, or on the same way after both were moved or copied together. The document may lie there as
/// loose files, too.
QStringList ListPlaces(const QString& document, const QString& reference, const QString& moved,
                       bool isOpened) {
    const QString folder = CLitIO::GetFolder(document) + u'/';
    const QString path = QString(reference).replace(u'\\', u'/');
    const QString chosen = QDir::cleanPath(CLitURI(path).IsRelative() ? folder + path : path);
    QStringList places{chosen.startsWith(folder) ? chosen : folder + CLitIO::GetFileName(path)};
    if (isOpened)
        places << CLitIO::RemoveExtension(places[0]) + u'.' + GetDocumentXmlExtension(false);
    places << (moved.isEmpty() ? chosen : moved);
    places.removeDuplicates();
    return places;
}

/// `moved` is where the file lies on the way that its holder notes, if it does. What is found
/// becomes the holder's own in `origins`, if there are any.
QString FindPresentState(const QString& holder, const QString& reference, const QString& moved,
                         const QString& file, const QStringList& passwords, bool isOpened,
                         LitFileOrigins* origins) {
    // Former packages hold loose documents without the files beside them.
    const bool isPacked = IsPackage(file) || (isOpened && LitIsLooseDocument(file));
    // Whoever changes what is inside a package saves it beside that.
    const QString document = CLitIO::FindUnpackedDocument(holder);
    if (!isPacked || !LitIsPassingFile(file) || QFileInfo(document).isRelative() ||
        LitIsPassingFile(document))
        return file;
    const QString named = LitGetPlace(holder, reference);
    const QStringList places =
        document == holder
            ? ListPlaces(document, reference, moved, isOpened)
            : ListPlaces(document, CLitIO::GetFileName(QString(reference).replace(u'\\', u'/')), {},
                         isOpened);
    const Saves packed = ReadSaves(file, passwords);
    // Whoever opens it is asked for its password, rather than for a former one or shown what it was
    // before.
    const bool isPackedLocked = isOpened && packed.m_all.empty() && IsLocked(file, passwords);
    QString locked;
    for (const QString& sought : places) {
        const QString place = CLitIO::FindPath(sought);
        if (!IsExistingFile(place) || LitGetRealPath(place) == LitGetRealPath(document)) continue;
        const Saves present = ReadSaves(place, passwords);
        const bool isLocked = isPackedLocked
                                  ? CLitVRKReader::IsEncrypted(place)
                                  : present.m_all.empty() && isOpened && IsLocked(place, passwords);
        const bool isBeside =
            LitIsInFolder(LitGetRealPath(place), LitGetRealPath(CLitIO::GetFolder(document)));
        const bool isMeant =
            isLocked ||
            (isPackedLocked ? HaveSameGeometry(place, file)
                            : present.SharesSave(packed) &&
                                  (present.HasState(packed) ||
                                   (place == named && isBeside && present.HasPartedFrom(packed))));
        // A stranger who has a locked copy may name the document, wherever it lies, to get it as it
        // is now.
        const bool isNear = isOpened || !packed.HasMarksAlone() || isBeside;
        if (!isMeant || !isNear || IsEdition(document, place, passwords)) continue;
        if (isLocked) {
            if (locked.isEmpty()) locked = place;
            continue;
        }
        // Unpacked there by hand, it lacks what it has in common with others.
        if (packed.HasState(present) &&
            QFileInfo::exists(CLitIO::GetFolder(place) + u'/' + LIT_ENTRY_LINKED))
            continue;
        if (origins) origins->AddChosen(place);
        return place;
    }
    return locked.isEmpty() ? file : locked;
}

/// What lies on that way from the document; empty for nothing, and for what the reference leads to.
QString FindMoved(const QString& document, const QString& reference, const QString& way) {
    const QString folder = CLitIO::GetFolder(LitGetRealPath(document));
    const QString place = CLitIO::FindPath(QDir::cleanPath(folder + u'/' + way));
    const QString former = CLitIO::FindPath(QString(reference).replace(u'\\', u'/'));
    const bool isMoved = IsExistingFile(place) && LitGetRealPath(place) != LitGetRealPath(former);
    return isMoved ? place : QString();
}

QString FindPresentState(CLitIOManager& io, const QString& holder, const QString& reference,
                         const QString& file, bool isOpened) {
    const auto moved = io.m_movedChapters.find(reference);
    return FindPresentState(holder, reference,
                            moved == io.m_movedChapters.end() ? QString() : moved->second, file,
                            io.GetKnownPasswords(), isOpened, &io.GetFileOrigins());
}

/// The file, or what a handbook that led here holds of the same document, if somebody has gone on
/// with it there.
QString FindLater(CLitIOManager& io, const QString& reference, const QString& file) {
    if (!IsPackage(file)) return file;
    LitPackedDocuments packed(io.GetDocumentPath(), LitListHandbooks(io), io.GetKnownPasswords());
    const LitPackedDocuments::Document* const later =
        packed.Find(LitGetPlace(io.GetDocumentPath(), reference),
                    ReadSaves(file, io.GetKnownPasswords()), false);
    if (!later) return file;
    io.KeepWorkFolder(later->m_file);
    return later->m_file;
}

} // namespace

QStringList LitListHandbooks(const CLitIOManager& io) {
    const QString document = CLitIO::FindUnpackedDocument(io.GetDocumentPath());
    QStringList handbooks = io.m_shownBefore;
    handbooks.removeIf([&](const QString& shown) {
        return shown == document || !IsPackage(shown) || !IsExistingFile(shown) ||
               LitIsPassingFile(shown);
    });
    return handbooks;
}

QString LitFindPresentState(CLitIOManager& io, const QString& reference, const QString& file) {
    return FindPresentState(io, io.GetDocumentPath(), reference, file, false);
}

QString LitFindStateToPack(CLitIOManager& io, const QString& package, const QString& reference,
                           const QString& file) {
    const QString present = LitFindPresentState(io, reference, file);
    return FindPresentState(io, package, reference, present, false);
}

QString LitFindLinkedFile(CLitIOManager& io, const QString& reference, const QString& file) {
    const QString folder = CLitIO::GetFolder(io.GetNamingPath());
    const auto moved = io.m_movedChapters.find(reference);
    // It is fetched when it is opened.
    if (moved != io.m_movedChapters.end() &&
        LitRemoteFolders::Instance().Has(folder, moved->second))
        return moved->second;
    const QString found =
        FindLater(io, reference, FindPresentState(io, io.GetDocumentPath(), reference, file, true));
    if (found != file || !LitIsPassingFile(file) || LitIsPassingFile(io.GetDocumentPath()))
        return found;
    // The handbook that led here may have got another name since the chapter was linked.
    const auto handbook = std::ranges::find_if(io.m_shownBefore, [&](const QString& document) {
        return LitIsLedBackTo(document, reference, io.GetKnownPasswords()) &&
               LitHasStateOf(document, file, io);
    });
    return handbook == io.m_shownBefore.end() ? file : *handbook;
}

QString LitFindPresentState(const QString& document, const QString& reference,
                            const std::map<QString, QString>& ways, const QString& file,
                            const QStringList& passwords) {
    const auto way = ways.find(reference);
    const QString moved =
        way == ways.end() ? QString() : FindMoved(document, reference, way->second);
    return FindPresentState(document, reference, moved, file, passwords, false, nullptr);
}

bool LitHaveSameContent(const QString& a, const QString& b) {
    if (a == b) return true;
    // What is inside a package may lie beside the other one.
    if (const QString state = LitGetPackageState(a);
        !state.isEmpty() && state == LitGetPackageState(b))
        return true;
    QFile one(a), other(b);
    return one.open(QFile::ReadOnly) && other.open(QFile::ReadOnly) && one.size() == other.size() &&
           one.readAll() == other.readAll();
}

bool LitHasStateOf(const QString& file, const QString& packed, const CLitIOManager& io) {
    const QStringList& passwords = io.GetKnownPasswords();
    const Saves saves = ReadSaves(file, passwords), other = ReadSaves(packed, passwords);
    return saves.SharesSave(other) && saves.HasState(other);
}

QString LitReadFileIdent(const QString& document, const CLitIOManager& io) {
    return ReadSaves(document, io.GetKnownPasswords()).m_ident;
}

bool LitIsLooseDocument(const QString& file) {
    const QString extension = CLitIO::GetExtension(file).toLower();
    return extension == GetDocumentXmlExtension() || extension == GetProjectExtension();
}

void LitWriteChapters(const platform::XmlElement& root, const QString& document, CLitIOManager& io,
                      const std::vector<QString>& references) {
    platform::XmlElement list;
    for (const QString& reference : references) {
        const QString name = LitWrittenFiles::GetName(reference);
        const QString path = LitFindPresentState(io, reference, io.FindResourceFile(reference));
        const bool isDocument = IsPackage(path) || LitIsLooseDocument(path);
        const QString way = isDocument ? LitFindWayToProduct(document, path) : QString();
        if (way.isEmpty() || CLitURI(QString(name).replace(u'\\', u'/')).IsRelative()) continue;
        if (!list) list = root.appendElement("Chapters");
        const platform::XmlElement chapter = list.appendElement("Chapter");
        chapter.setAttribute("Reference", name);
        chapter.setAttribute("Way", way);
    }
}

std::map<QString, QString> LitReadWaysToChapters(const QByteArray& xml) {
    QXmlStreamReader reader(xml);
    std::map<QString, QString> ways;
    // They come before everything else.
    if (!reader.readNextStartElement() || !reader.readNextStartElement() ||
        reader.name() != u"Chapters")
        return ways;
    while (reader.readNextStartElement()) {
        const QXmlStreamAttributes chapter = reader.attributes();
        ways[chapter.value(QLatin1String("Reference")).toString()] =
            chapter.value(QLatin1String("Way")).toString();
        reader.skipCurrentElement();
    }
    return ways;
}

void LitFindMovedChapters(const platform::XmlElement& root, const QString& document,
                          CLitIOManager& io) {
    const bool isRemote =
        LitRemoteFolders::Instance().Contains(CLitIO::GetFolder(io.GetDocumentPath()));
    for (const platform::XmlElement& list : root.children("Chapters"))
        for (const platform::XmlElement& chapter : list.children("Chapter")) {
            const QString reference = chapter.attribute("Reference");
            const QString way = chapter.attribute("Way");
            const QString place = isRemote ? way : FindMoved(document, reference, way);
            if (place.isEmpty()) continue;
            // With a copy inside, the document means only that one and its later states.
            const bool isPacked = LitIsPassingFile(io.FindResourceFile(reference));
            if (isPacked && isRemote) continue;
            if (isPacked || isRemote)
                io.m_movedChapters[reference] = place;
            else
                io.SetResource(reference, place);
        }
}

void LitWriteWaysToFiles(const platform::XmlElement& root, const QString& document,
                         const CLitIOManager& io, const std::vector<QString>& references) {
    // A package holds them.
    if (IsPackage(document)) return;
    const QString folder = CLitIO::GetFolder(LitGetRealPath(document));
    platform::XmlElement list;
    std::set<QString> ways;
    for (const QString& reference : references) {
        const QString way = LitWrittenFiles::GetName(reference);
        if (!way.startsWith(u"../")) continue;
        const QString path = io.FindResourceFile(reference);
        if (IsPackage(path) || LitIsLooseDocument(path)) continue;
        const auto lost = io.m_lostFiles.find(reference);
        const CLitIOManager::LostFile noted =
            path.isEmpty() && lost != io.m_lostFiles.end()
                ? lost->second
                : CLitIOManager::LostFile{QDir::cleanPath(folder + u'/' + way),
                                          GetContentMark(path)};
        if (noted.m_content.isEmpty() || !ways.insert(way).second) continue;
        if (!list) list = root.appendElement("OutsideFiles");
        const platform::XmlElement element = list.appendElement("File");
        element.setAttribute("Way", way);
        element.setAttribute("Path", noted.m_path);
        element.setAttribute("Content", noted.m_content);
    }
}

void LitFindMovedFiles(const platform::XmlElement& root, const QString& document, CLitIOManager& io,
                       bool isOwn) {
    const platform::XmlElement list = root.child("OutsideFiles");
    // What was downloaded or unpacked lies beside nothing that its author had there.
    if (!list || LitIsPassingFile(document)) return;
    const QString folder = CLitIO::GetFolder(LitGetRealPath(document));
    for (const platform::XmlElement& element : list.children("File")) {
        const QString way = element.attribute("Way"), path = element.attribute("Path");
        const QString content = element.attribute("Content");
        const QString place = QDir::cleanPath(folder + u'/' + way);
        QString file = CLitIO::FindPath(place);
        if (file.isEmpty()) {
            // The document went without it, or people put it beside the document, where another one
            // may have its name.
            file = isOwn ? io.FindResourceFile(path) : io.FindOwnFile(document, path);
            if (!IsExistingFile(path) && GetContentMark(file) != content) {
                file = place;
                io.m_lostFiles[place] = {path, content};
                if (isOwn) io.m_lostFiles[way] = {path, content};
            }
        }
        io.SetOwnFile(document, way, file);
        if (isOwn && LitGetRealPath(io.FindResourceFile(way)) != LitGetRealPath(file))
            io.SetResource(way, file);
    }
}

QString LitFindWayToProduct(const QString& document, const QString& reference) {
    const QString path = QString(reference).replace(u'\\', u'/');
    const CLitURI address(path);
    if (document.isEmpty() || address.GetKind() == LIT_URI_URL || address.IsRelative()) return {};
    const QString file = LitGetRealPath(path);
    if (QFileInfo(file).isRelative() || LitIsPassingFile(file)) return {};
    const QString folder = CLitIO::GetFolder(LitGetRealPath(document)) + u'/';
    // Links between the folder that holds both and the product may lead elsewhere later.
    qsizetype common = path.lastIndexOf(u'/');
    while (common > 0 && !folder.startsWith(LitGetRealPath(path.left(common)) + u'/'))
        common = path.lastIndexOf(u'/', common - 1);
    return QDir(folder).relativeFilePath(LitGetRealPath(path.left(common)) + path.mid(common));
}

QString LitFindMovedProduct(const QString& document, const QString& reference, const QString& way) {
    if (way.isEmpty() || document.isEmpty()) return reference;
    // Where the document came from a server, that has it.
    if (!LitRemoteFolders::Instance().Fetch(CLitIO::GetFolder(document), way).isEmpty()) return way;
    const QString place = FindMoved(document, reference, way);
    return place.isEmpty() ? reference : place;
}

static void CollectCutLinks(CLitAssyRoot& root, const platform::XmlElement& parent,
                            const std::map<CLitAssyGroup*, QString>& linkedAgain,
                            QStringList& products) {
    for (const platform::XmlElement& element : parent) {
        const QString product = QDir::cleanPath(element.attribute("IsInstanceOf"));
        CLitAssyNode* const node =
            product.isEmpty() ? nullptr : root.FindByName(element.attribute("Ident"));
        CLitKAssyGroup* const group = node ? node->AsKGroup() : nullptr;
        if (group && group->HasChildren() && group->GetInstanceOfPath().isEmpty() &&
            !linkedAgain.contains(group) && !products.contains(product))
            products << product;
        CollectCutLinks(root, element, linkedAgain, products);
    }
}

QStringList LitListCutLinks(const CLitVornic& core, const QString& replaced) {
    QStringList products;
    CLitAssyRoot* const root = core.GetSceneManager()->GetAssyRoot();
    platform::XmlDocument document;
    if (root && !IsPackage(replaced) && IsExistingFile(replaced) && document.load(replaced))
        CollectCutLinks(*root, document.documentElement(),
                        core.GetLoadOnDemandManager()->GetEditedProducts().FindProducts(
                            replaced, *core.GetIOManager()),
                        products);
    return products;
}

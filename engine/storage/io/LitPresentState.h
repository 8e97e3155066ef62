#pragma once

#include <QStringList>

#include <map>
#include <vector>

class CLitIOManager;
class CLitVornic;
namespace platform {
class XmlElement;
}

/// Linked documents come along in a package, while their author goes on working on them outside.
/// `file` is what the document has for the reference. Returns what it means: a packed copy gives
/// way to the file beside the document, or where the author has chosen it, that holds the same
/// state of the same document or a later one. Any other file is what it is.
QString LitFindPresentState(CLitIOManager& io, const QString& reference, const QString& file);
/// The same for a package that the document is about to be saved as: its links lead to what lies
/// beside it from then on.
QString LitFindStateToPack(CLitIOManager& io, const QString& package, const QString& reference,
                           const QString& file);
/// The same for whoever opens it: the document beside this one may also be loose files, which no
/// package can take along, or be locked, and tell what it is only with its password.
QString LitFindLinkedFile(CLitIOManager& io, const QString& reference, const QString& file);

/// Packages from which one came to the document. A colleague may have gone on with what it links.
QStringList LitListHandbooks(const CLitIOManager& io);

/// The same for a document that isn't open, and notes these ways to its chapters. Nothing becomes
/// its own.
QString LitFindPresentState(const QString& document, const QString& reference,
                            const std::map<QString, QString>& ways, const QString& file,
                            const QStringList& passwords);

/// Also of packages whose linked documents lie beside them instead of inside.
bool LitHaveSameContent(const QString& a, const QString& b);

/// The document in that file has been in the state of the packed one.
bool LitHasStateOf(const QString& file, const QString& packed, const CLitIOManager& io);

/// Documents keep it when they are saved under another name; empty for those that lack one.
QString LitReadFileIdent(const QString& document, const CLitIOManager& io);

/// The document is a file that refers to others beside it. Alone, as in a package, it would open
/// without its geometry and products.
bool LitIsLooseDocument(const QString& file);

/// Documents go on naming their chapters in the former folder when all are moved or copied
/// together. So each document notes on which way from it they lie, and in which state as far as it
/// has no copy inside.
/// @{
void LitWriteChapters(const platform::XmlElement& root, const QString& document, CLitIOManager& io,
                      const std::vector<QString>& references);
/// From now on the document means those that went with it.
void LitFindMovedChapters(const platform::XmlElement& root, const QString& document,
                          CLitIOManager& io);
/// By references, from the beginning of a document that isn't open.
std::map<QString, QString> LitReadWaysToChapters(const QByteArray& xml);
/// @}

/// Pictures and linked files outside the folder are named by their ways from it. For a document
/// that goes without them, it also notes where they lay.
/// @{
void LitWriteWaysToFiles(const platform::XmlElement& root, const QString& document,
                         const CLitIOManager& io, const std::vector<QString>& references);
/// From now on the document means these files. One that is gone is no other file of its name. The
/// document is the open one itself, or one inside it.
void LitFindMovedFiles(const platform::XmlElement& root, const QString& document, CLitIOManager& io,
                       bool isOwn);
/// @}

/// The same for products that the document refers to by their full paths.
/// @{
/// Empty for what can't be moved with it.
QString LitFindWayToProduct(const QString& document, const QString& reference);
/// What the reference means, now that the document lies there: what lies on that way from it,
/// whichever edition or product it is, and the full path only if nothing does.
QString LitFindMovedProduct(const QString& document, const QString& reference, const QString& way);
/// @}

/// The products that the loose document in this file refers to, while the open one, which is about
/// to replace it, holds copies of them.
QStringList LitListCutLinks(const CLitVornic& core, const QString& replaced);

/*
 * Keeps a PDF file in two forms: qpdf holds the objects that are changed and saved, and Poppler
 * draws the pages from content that lacks the annotations plug-ins draw. Document::open builds
 * both and ties each page to its picture and, where other annotations lie on a plug-in's, to two
 * extra pages that show just those. A page is painted in three steps: Page::draw, the plug-ins'
 * annotations, then drawUpperAnnotations. Edits touch only the qpdf objects and set isChanged
 * until save writes them. Pages are matched by index, so the extra ones must stand behind the real
 * ones.
 */
#include "hosts/reader/Document.h"

#include "hosts/reader/PlugIns.h"
#include "hosts/reader/Signatures.h"

#include <qpdf/Buffer.hh>
#include <qpdf/QPDFWriter.hh>
#include <qpdf/QUtil.hh>

#include <QCryptographicHash>
#include <QFile>
#include <QSaveFile>
#include <QUuid>

#include <algorithm>
#include <map>
#include <optional>

namespace platform::pdf {
namespace {

// A point is 1/72 inch, so a scale of 1 pixel a point means 72 dots per inch, and a scale of 2
// means 144.
constexpr double kPointsPerInch = 72;

void setHints(Poppler::Document& document) {
    document.setRenderHint(Poppler::Document::Antialiasing);
    document.setRenderHint(Poppler::Document::TextAntialiasing);
}

// A direct object has the number 0, so two of them would look the same here. That is why
// numberAnnotations has to run before annotations are identified.
Annotation annotationOf(const QPDFObjectHandle& dictionary) {
    return {std::uint32_t(dictionary.getObjectID()), std::uint32_t(dictionary.getGeneration())};
}

/// Annotations are known by their objects' numbers, so each must be an object of its own.
void numberAnnotations(QPDF& objects, QPDFPageObjectHelper page) {
    QPDFObjectHandle annotations = page.getObjectHandle().getKey("/Annots");
    if (!annotations.isArray()) return;
    for (int i = 0; i < annotations.getArrayNItems(); ++i) {
        QPDFObjectHandle item = annotations.getArrayItem(i);
        // Replaced in its own place, because the order in the array is the order of painting.
        if (!item.isIndirect()) annotations.setArrayItem(i, objects.makeIndirectObject(item));
    }
}

QImage drawPart(const Poppler::Page& page, double scale, const QRect& part) {
    const double resolution = scale * kPointsPerInch;
    return page.renderToImage(resolution, resolution, part.x(), part.y(), part.width(),
                              part.height());
}

QByteArray checksumOf(const QByteArray& content) {
    return QCryptographicHash::hash(content, QCryptographicHash::Sha256);
}

QRectF toRect(const QPDFObjectHandle::Rectangle& box) {
    return QRectF(QPointF(box.llx, box.lly), QPointF(box.urx, box.ury)).normalized();
}

// Writes the complete file anew into memory. The result is a copy, since the writer's buffer
// doesn't outlive this function.
QByteArray writeWhole(QPDF& objects) {
    QPDFWriter writer(objects);
    writer.setOutputMemory();
    // Embedded documents are packed already.
    writer.setStreamDataMode(qpdf_s_preserve);
    writer.write();
    const std::shared_ptr<Buffer> buffer = writer.getBufferSharedPointer();
    return {reinterpret_cast<const char*>(buffer->getBuffer()), qsizetype(buffer->getSize())};
}

/// Takes the annotations that plug-ins draw from the page, and returns those that lie on them. None
/// when the page has nothing for plug-ins.
std::optional<std::vector<QPDFObjectHandle>> takeUpperAnnotations(QPDFObjectHandle page) {
    std::vector<QPDFObjectHandle> upper;
    std::vector<QPDFObjectHandle> others;
    std::vector<QRectF> covered;
    for (QPDFObjectHandle item : page.getKey("/Annots").aitems()) {
        // An item without a usable rectangle gets an empty one, which intersects nothing, so it
        // never counts as lying on another.
        const QRectF rect =
            item.isDictionary() ? toRect(item.getKey("/Rect").getArrayAsRectangle()) : QRectF();
        const auto isBelow = [&rect](const QRectF& each) { return each.intersects(rect); };
        // Later items are painted over earlier ones, so an item is compared only with the plug-in
        // annotations before it. After a plug-in's at 0 to 100, an item at 50 to 150 that overlaps
        // it goes to upper, and one at 200 to 300 stays with the others.
        if (PlugIns::instance().handlerOf(item))
            covered.push_back(rect);
        else
            (std::ranges::any_of(covered, isBelow) ? upper : others).push_back(item);
    }
    // Null means that the page was left alone. An empty list means that plug-in annotations were
    // taken out but nothing lay on them.
    if (covered.empty()) return std::nullopt;
    page.replaceKey("/Annots", QPDFObjectHandle::newArray(others));
    return upper;
}

/// Without the annotations that plug-ins draw. What lies on them stands behind the other pages on
/// two of its own, a black one and a white one. The black one's number comes with the number of the
/// page that they belong to.
QByteArray contentToDraw(const QByteArray& content, std::map<int, int>& upperPages) {
    QPDF objects;
    objects.setSuppressWarnings(true);
    objects.processMemoryFile("", content.constData(), std::size_t(content.size()));
    // Copies of a page have no parent to take its size and rotation from.
    objects.pushInheritedAttributesToPage();
    // A copy of the list, so that the pages added below aren't visited themselves.
    const std::vector<QPDFObjectHandle> pages = objects.getAllPages();
    bool isWhole = true;
    for (std::size_t i = 0; i < pages.size(); ++i) {
        QPDFObjectHandle page = pages[i];
        const auto upper = takeUpperAnnotations(page);
        isWhole = isWhole && !upper;
        if (!upper || upper->empty()) continue;
        // The count before adding is the index of the black page, and the white one follows it. In
        // a file of 3 pages where the first and second need them, the first gets 3 and 4 and the
        // second 5 and 6.
        upperPages[int(i)] = int(objects.getAllPages().size());
        for (const std::string ground : {"0 g", "1 g"}) {
            // The copy has a dictionary of its own, so replacing its contents and annotations
            // leaves the real page as it is.
            QPDFObjectHandle above = QPDFPageObjectHelper(page).shallowCopyPage().getObjectHandle();
            // Fills a square from -30000 to 30000 both ways, which covers the page wherever its
            // box lies within that.
            above.replaceKey("/Contents",
                             objects.newStream(ground + " -30000 -30000 60000 60000 re f"));
            above.replaceKey("/Annots", QPDFObjectHandle::newArray(*upper));
            objects.addPage(above, false);
        }
    }
    // With no plug-in annotations in the file, its own bytes serve and needn't be written anew.
    if (isWhole) return content;
    return writeWhole(objects);
}

} // namespace

// The rotation may be inherited from the page tree, so it is read with getAttribute and not from
// the page's own dictionary. Without an integer there the page isn't turned.
int Page::turn() const {
    QPDFObjectHandle rotation = QPDFPageObjectHelper(object).getAttribute("/Rotate", false);
    return rotation.isInteger() ? rotation.getIntValueAsInt() : 0;
}

// The last operation added to a QTransform applies first: y is flipped, as PDF counts it upwards,
// then the page is turned, then the box is moved to the origin. On an unturned page of 612 by 792
// points, (100, 700) becomes (100, -700), the box's top is at -792, and the result is (100, 92).
QTransform Page::toView() const {
    QPDFPageObjectHelper page = object;
    const QRectF paper = toRect(page.getMediaBox().getArrayAsRectangle());
    // The crop box may reach beyond the paper, and only what lies on both is seen.
    const QRectF box = toRect(page.getCropBox().getArrayAsRectangle()) & paper;
    QTransform transform;
    transform.rotate(turn());
    transform.scale(1, -1);
    const QRectF seen = transform.mapRect(box);
    return transform * QTransform::fromTranslate(-seen.left(), -seen.top());
}

QImage Page::draw(double scale, const QRect& part) const { return drawPart(*picture, scale, part); }

void Page::drawUpperAnnotations(QPainter& painter, double scale, const QRect& part) const {
    if (!upperOnBlack || !upperOnWhite) return;
    // Some cover what lies below, others let it shine through, and highlights are multiplied with
    // it. What any colour turns into lies in proportion between what black and white turn into.
    const QImage onBlack = drawPart(*upperOnBlack, scale, part);
    QImage range = drawPart(*upperOnWhite, scale, part);
    QPainter difference(&range);
    difference.setCompositionMode(QPainter::CompositionMode_Difference);
    difference.drawImage(0, 0, onBlack);
    // The painter must be done with the image before the image is drawn elsewhere.
    difference.end();
    painter.save();
    // Multiplying has to come before adding, or the annotations' own colour would be multiplied
    // too.
    painter.setCompositionMode(QPainter::CompositionMode_Multiply);
    painter.drawImage(part.topLeft(), range);
    painter.setCompositionMode(QPainter::CompositionMode_Plus);
    painter.drawImage(part.topLeft(), onBlack);
    painter.restore();
}

// In the order of painting, the lowest first. Items that aren't dictionaries are left out.
std::vector<Annotation> Page::annotations() const {
    std::vector<Annotation> found;
    QPDFObjectHandle page = QPDFPageObjectHelper(object).getObjectHandle();
    for (QPDFObjectHandle item : page.getKey("/Annots").aitems())
        if (item.isDictionary()) found.push_back(annotationOf(item));
    return found;
}

int Page::indexOf(Annotation annotation) const {
    const std::vector<Annotation> all = annotations();
    const auto found = std::ranges::find(all, annotation);
    return found == all.end() ? -1 : int(found - all.begin());
}

// The rectangle is in the file's coordinates. The new annotation goes to the end of the array and
// so lies on top of the others. It has no appearance yet; the caller adds further keys through
// Document::dictionaryOf.
Annotation Page::add(const std::string& subtype, const PageRect& rect) {
    QPDFObjectHandle page = object.getObjectHandle();
    if (!page.getKey("/Annots").isArray()) page.replaceKey("/Annots", QPDFObjectHandle::newArray());
    // It must be an indirect object, because its number is what the returned Annotation consists
    // of.
    QPDFObjectHandle dictionary =
        document->objects.makeIndirectObject(QPDFObjectHandle::newDictionary());
    dictionary.replaceKey("/Type", QPDFObjectHandle::newName("/Annot"));
    dictionary.replaceKey("/Subtype", QPDFObjectHandle::newName('/' + subtype));
    dictionary.replaceKey("/Rect", QPDFObjectHandle::newFromRectangle(
                                       {rect.left, rect.bottom, rect.right, rect.top}));
    dictionary.replaceKey("/P", page);
    // The annotation's name has to be unique on its page, which a fresh UUID ensures.
    const std::string name = QUuid::createUuid().toString(QUuid::WithoutBraces).toStdString();
    dictionary.replaceKey("/NM", QPDFObjectHandle::newString(QUtil::utf8_to_utf16(name)));
    page.getKey("/Annots").appendItem(dictionary);
    document->isChanged = true;
    return annotationOf(dictionary);
}

// Takes only the entry out of the page's array. The object itself stays in the document under its
// number, and that is what lets putBack restore it.
bool Page::remove(Annotation annotation) {
    QPDFObjectHandle items = object.getObjectHandle().getKey("/Annots");
    for (int i = 0; items.isArray() && i < items.getArrayNItems(); ++i) {
        if (annotationOf(items.getArrayItem(i)) != annotation) continue;
        items.eraseItem(i);
        document->isChanged = true;
        return true;
    }
    return false;
}

// Refuses an annotation that is still on the page, so that it can't be listed twice. The index is
// clamped: with 4 items, 9 becomes 4, which appends, and -1 becomes 0.
bool Page::putBack(Annotation annotation, int index) {
    QPDFObjectHandle items = object.getObjectHandle().getKey("/Annots");
    QPDFObjectHandle dictionary = document->dictionaryOf(annotation);
    if (!items.isArray() || !dictionary.isDictionary() || indexOf(annotation) >= 0) return false;
    items.insertItem(std::clamp(index, 0, items.getArrayNItems()), dictionary);
    document->isChanged = true;
    return true;
}

// Errors found here and exceptions from qpdf end in the same handler, which gives the reason and
// drops the half-built document.
std::unique_ptr<Document> Document::open(const QString& path, QString& reason) {
    auto document = std::make_unique<Document>();
    document->path = path;
    try {
        QFile file(path);
        if (!file.open(QIODevice::ReadOnly))
            throw std::runtime_error(file.errorString().toStdString());
        document->content = file.readAll();
        document->checksum = checksumOf(document->content);
        document->objects.setSuppressWarnings(true);
        // qpdf reads from this buffer without copying it, so content must stay unchanged for as
        // long as objects is in use. The path serves only as a name in messages.
        document->objects.processMemoryFile(QFile::encodeName(path), document->content.constData(),
                                            std::size_t(document->content.size()));
        std::map<int, int> upperPages;
        // Fills upperPages as well, which the loop below needs.
        document->pictures =
            Poppler::Document::loadFromData(contentToDraw(document->content, upperPages));
        if (!document->pictures) throw std::runtime_error("it has no pages that can be drawn");
        setHints(*document->pictures);
        for (const QPDFObjectHandle& page : document->objects.getAllPages()) {
            const int number = int(document->pages.size());
            // Valid for both libraries, since the extra pages come after all the real ones.
            auto picture = document->pictures->page(number);
            if (!picture) throw std::runtime_error("a page can't be drawn");
            numberAnnotations(document->objects, page);
            // The page keeps a plain pointer to the document, which stays valid because the
            // document lives on the heap. The deque doesn't move earlier pages as it grows, so
            // pointers to them hold.
            document->pages.push_back({document.get(), page, std::move(picture), {}, {}});
            if (const auto upper = upperPages.find(number); upper != upperPages.end()) {
                document->pages.back().upperOnBlack = document->pictures->page(upper->second);
                document->pages.back().upperOnWhite = document->pictures->page(upper->second + 1);
            }
        }
        if (document->pages.empty()) throw std::runtime_error("it has no pages");
    } catch (const std::exception& error) {
        reason = QString::fromUtf8(error.what());
        return nullptr;
    }
    return document;
}

// Compares contents and not times, so a file rewritten with the same bytes counts as unchanged. So
// does one that can't be read.
bool Document::isFileChanged() const {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) && checksumOf(file.readAll()) != checksum;
}

bool Document::save(QString& reason) {
    try {
        // A signature covers bytes of the file, so a signed file isn't written anew: its changes
        // are appended to the content as it was opened. That content isn't replaced after saving,
        // so each later save starts from it again.
        const QByteArray written =
            isSigned(objects) ? appendChanges(content, objects) : writeWhole(objects);
        // Writes to a temporary file that takes the old one's place only on commit. A failure
        // before that leaves the old file whole.
        QSaveFile file(path);
        if (file.open(QIODevice::WriteOnly) && file.write(written) == written.size() &&
            file.commit()) {
            // Without this, isFileChanged would take our own save for somebody else's.
            checksum = checksumOf(written);
            isChanged = false;
            return true;
        }
        reason = file.errorString();
    } catch (const std::exception& error) {
        reason = QString::fromUtf8(error.what());
    }
    return false;
}

// Finds removed annotations too, as their objects remain. Anything that isn't a dictionary becomes
// null, so callers need to test only for a dictionary.
QPDFObjectHandle Document::dictionaryOf(Annotation annotation) {
    QPDFObjectHandle found =
        objects.getObjectByID(int(annotation.number), int(annotation.generation));
    return found.isDictionary() ? found : QPDFObjectHandle::newNull();
}

PageRect Document::rectOf(Annotation annotation) {
    QPDFObjectHandle dictionary = dictionaryOf(annotation);
    if (!dictionary.isDictionary()) return {};
    const QPDFObjectHandle::Rectangle rect = dictionary.getKey("/Rect").getArrayAsRectangle();
    return {rect.llx, rect.lly, rect.urx, rect.ury};
}

// Goes from the annotation's own flag to the rules of the whole file, and the first obstacle gives
// the reason.
QString Document::reasonToKeep(Annotation annotation) {
    constexpr int locked = 128;
    QPDFObjectHandle flags = dictionaryOf(annotation).getKeyIfDict("/F");
    if (flags.isInteger() && (flags.getIntValueAsInt() & locked))
        return QObject::tr("Its author has locked this annotation.");
    // Opening the file with the owner's password lifts its restrictions.
    if (!objects.allowModifyAnnotation() && !objects.ownerPasswordMatched())
        return QObject::tr("The author of this file lets nobody change its annotations.");
    if (!doesCertificateAllowAnnotations(objects))
        return QObject::tr("This file is certified: its annotations must stay as they are.");
    if (isSigned(objects) && objects.isEncrypted())
        return QObject::tr("This file is signed and encrypted: a change would end its signatures.");
    return {};
}

// Builds a PDF file of one page in memory that shows just the form, and lets Poppler draw it. The
// form must be an indirect object, as streams are, because copyForeignObject takes no other. An
// empty part, a box without area or a file that can't be loaded gives a null image.
QImage drawForm(QPDFObjectHandle form, int turn, const QSize& seen, const QRect& part) {
    // A page of that size with nothing else on it.
    const QSize size = turn % 180 == 0 ? seen : seen.transposed();
    QPDF scratch;
    scratch.emptyPDF();
    QPDFObjectHandle copy = scratch.copyForeignObject(form);
    QPDFObjectHandle own = copy.getDict().getKey("/Matrix");
    const QPDFMatrix matrix = own.isMatrix() ? QPDFMatrix(own.getArrayAsMatrix()) : QPDFMatrix();
    // Drawing a form applies its matrix first, so what has to fit the page is the box after that
    // matrix.
    const QPDFObjectHandle::Rectangle box =
        matrix.transformRectangle(copy.getDict().getKey("/BBox").getArrayAsRectangle());
    const double width = box.urx - box.llx;
    const double height = box.ury - box.lly;
    // Must come before the divisions below.
    if (width <= 0 || height <= 0 || part.isEmpty()) return {};
    // Scales the box to the page and moves its lower left corner to the origin. For a box from 10
    // to 60 on a page 100 wide, the factor is 2 and the shift -20, so 10 lands on 0 and 60 on 100.
    const QString place = QStringLiteral("%1 0 0 %2 %3 %4 cm /Form Do")
                              .arg(size.width() / width)
                              .arg(size.height() / height)
                              .arg(-box.llx * size.width() / width)
                              .arg(-box.lly * size.height() / height);
    QPDFObjectHandle page =
        QPDFObjectHandle::parse("<< /Type /Page /Resources << /XObject << >> >> >>");
    page.getKey("/Resources").getKey("/XObject").replaceKey("/Form", copy);
    page.replaceKey("/MediaBox", QPDFObjectHandle::newFromRectangle(
                                     {0, 0, double(size.width()), double(size.height())}));
    page.replaceKey("/Rotate", QPDFObjectHandle::newInteger(turn));
    page.replaceKey("/Contents", QPDFObjectHandle::newStream(&scratch, place.toStdString()));
    scratch.addPage(scratch.makeIndirectObject(page), false);

    QPDFWriter writer(scratch);
    writer.setOutputMemory();
    writer.write();
    const std::shared_ptr<Buffer> content = writer.getBufferSharedPointer();
    const auto picture = Poppler::Document::loadFromData(QByteArray(
        reinterpret_cast<const char*>(content->getBuffer()), qsizetype(content->getSize())));
    if (!picture) return {};
    setHints(*picture);
    // Keeps the ground transparent, so that the page below shows through.
    picture->setRenderHint(Poppler::Document::IgnorePaperColor);
    // At this resolution a point is a pixel, so the page comes out in exactly the size that was
    // asked for.
    return picture->page(0)->renderToImage(kPointsPerInch, kPointsPerInch, part.x(), part.y(),
                                           part.width(), part.height());
}

} // namespace platform::pdf

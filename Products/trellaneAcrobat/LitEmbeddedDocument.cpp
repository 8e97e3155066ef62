#include "Products/trellaneAcrobat/LitEmbeddedDocument.h"

#include "platform/Prompts.h"
#include "platform/SafeFile.h"
#include "platform/Texts.h"
#include "Products/trellaneAcrobat/LitHostTables.h"

#include <QDir>
#include <QFile>
#include <QScopeGuard>
#include <QStandardPaths>

#include <array>
#include <cstring>

namespace pdf = platform::pdf;

namespace {

constexpr int kDocumentFilter = 79100;
constexpr char kDocumentKey[] = "QMKavroPlayerF";
constexpr char kAppearance[] = "BT /TRELLANET 16 Tf 10 40 TD ( Trellane)Tj ET "
                               "q 10 w 0.5 0.5 0.5 RG 1 1 99 99 re S Q";

QString BrowseForDocument() {
    return platform::askForFile({.filter = platform::text(kDocumentFilter)}).path();
}

void PutName(pdf::Object* dictionary, const char* key, const char* name) {
    Host().cos->put(dictionary, key, Host().cos->newName(name));
}

void PutInteger(pdf::Object* dictionary, const char* key, std::size_t value) {
    Host().cos->put(dictionary, key, Host().cos->newInteger(std::int64_t(value)));
}

pdf::Object* NewStream(pdf::Document* document, pdf::Stream* data) {
    pdf::Object* attributes = Host().cos->newDictionary();
    PutInteger(attributes, "Length", Host().support->sizeOf(data));
    return Host().cos->newStream(document, data, attributes);
}

bool WriteEmbeddedDocument(pdf::Document* document, pdf::Object* annotation, const QString& path) {
    const CLitHostTables& host = Host();
    PutName(annotation, "Version", "1.0");

    pdf::Stream* file = host.support->openFile(path.toUtf8());
    if (!file) return false;
    const auto close = qScopeGuard([&] { host.support->close(file); });
    pdf::Object* stream = NewStream(document, file);
    if (!stream) return false;

    // Only the file's own name: its folders are nobody's business.
    const QString name = path.mid(std::max(path.lastIndexOf(u'/'), path.lastIndexOf(u'\\')) + 1);
    const qsizetype dot = name.lastIndexOf(u'.');
    const QString extension = dot < 0 ? QString() : name.mid(dot + 1).toUpper();
    PutName(stream, "Type", "EmbeddedFile");
    PutName(stream, "Filename", name.left(dot).toUtf8());
    PutName(stream, "Subtype", extension.toUtf8());
    pdf::Object* parameters = host.cos->newDictionary();
    PutInteger(parameters, "Size", host.support->sizeOf(file));
    host.cos->put(stream, "Params", parameters);
    return host.cos->put(annotation, kDocumentKey, stream);
}

pdf::Object* NewArray(std::initializer_list<pdf::Object*> values) {
    pdf::Object* array = Host().cos->newArray();
    for (pdf::Object* value : values)
        Host().cos->append(array, value);
    return array;
}

/// A grey frame with a label.
pdf::Object* NewAppearance(pdf::Document* document) {
    const CLitHostTables& host = Host();
    const pdf::Cos& cos = *host.cos;
    pdf::Stream* content = host.support->openMemory(kAppearance, std::strlen(kAppearance));
    pdf::Object* form = NewStream(document, content);
    host.support->close(content);
    PutName(form, "Type", "XObject");
    PutName(form, "Subtype", "Form");
    PutInteger(form, "FormType", 1);
    cos.put(
        form, "BBox",
        NewArray({cos.newInteger(0), cos.newInteger(0), cos.newInteger(100), cos.newInteger(100)}));

    pdf::Object* font = cos.newDictionary();
    PutName(font, "Type", "Font");
    PutName(font, "Subtype", "Type1");
    PutName(font, "Name", "TRELLANET");
    PutName(font, "BaseFont", "Helvetica");
    pdf::Object* fonts = cos.newDictionary();
    cos.put(fonts, "TRELLANET", cos.share(document, font));
    pdf::Object* resources = cos.newDictionary();
    cos.put(resources, "Font", cos.share(document, fonts));
    cos.put(resources, "ProcSet", NewArray({cos.newName("PDF"), cos.newName("Text")}));
    cos.put(form, "Resources", resources);
    return form;
}

QByteArray ReadAll(pdf::Stream* stream) {
    QByteArray content;
    std::array<char, 4096> block;
    while (const std::size_t size = Host().support->read(stream, block.data(), block.size()))
        content.append(block.data(), qsizetype(size));
    return content;
}

/// Nobody else can put a file or a link there.
QString DocumentsFolder() {
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation) +
                           QStringLiteral("/KavroVornic/reader");
    const bool isOurs =
        QDir().mkpath(folder) &&
        QFile::setPermissions(folder, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    return isOurs ? folder : QString();
}

/// What is left of a text from the PDF file names a file, and no folder.
QString CleanName(const QString& text) {
    constexpr qsizetype maxLength = 60;
    QString name;
    for (const QChar character : text.left(maxLength))
        name += character.isLetterOrNumber() || character == u'-' ? character : QChar(u'_');
    return name;
}

} // namespace

pdf::Annotation WriteAnnotAppearance(pdf::PageView* view, pdf::Page* page, pdf::PageRect rect) {
    if (rect.left == rect.right || rect.bottom == rect.top) return {};
    const QString path = BrowseForDocument();
    if (path.isEmpty()) return {};

    const CLitHostTables& host = Host();
    std::array<char, 512> error;
    host.core->takeError(error.data(), error.size());
    const pdf::Annotation annotation =
        host.model->add(page, host.core->atomOf(kPlayerAnnotation), rect);
    pdf::Document* document = host.model->documentOf(page);
    pdf::Object* dictionary = host.model->dictionaryOf(document, annotation);
    PutInteger(dictionary, "F", 4);
    if (WriteEmbeddedDocument(document, dictionary, path)) {
        pdf::Object* appearances = host.cos->newDictionary();
        host.cos->put(appearances, "N", NewAppearance(document));
        host.cos->put(dictionary, "AP", appearances);
    }
    if (host.core->takeError(error.data(), error.size())) host.view->showNote(error.data());
    if (host.view->pageOf(view) == page) host.view->invalidate(view, host.view->toView(view, rect));
    return annotation;
}

QString ExtractEmbeddedDocument(pdf::Document* document, pdf::Annotation annotation) {
    const pdf::Cos& cos = *Host().cos;
    pdf::Object* dictionary = Host().model->dictionaryOf(document, annotation);
    pdf::Object* embedded = cos.get(dictionary, kDocumentKey);
    if (cos.kindOf(embedded) != pdf::ObjectKind::Stream) return {};
    const QString folder = DocumentsFolder();
    pdf::Stream* data = folder.isEmpty() ? nullptr : cos.openData(embedded);
    if (!data) return {};
    const QByteArray content = ReadAll(data);
    Host().support->close(data);

    QString name = CleanName(QString::fromUtf8(cos.textOf(cos.get(dictionary, "NM"))));
    if (name.isEmpty()) name = QString::number(annotation.number);
    const char* subtype = Host().core->textOf(cos.nameOf(cos.get(embedded, "Subtype")));
    QString extension = CleanName(QString::fromUtf8(subtype)).toLower();
    if (extension.isEmpty()) extension = QStringLiteral("vrk");
    const QString path = folder + u'/' + name + u'.' + extension;
    return platform::saveFile(path, content) ? path : QString();
}

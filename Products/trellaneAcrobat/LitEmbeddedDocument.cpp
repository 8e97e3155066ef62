/*
 * Puts documents of the player into PDF annotations and gets them out again. WriteAnnotAppearance
 * asks for a file, embeds it as a stream in a new annotation and adds a picture; RestoreAnnotation
 * brings a removed one back. ExtractEmbeddedDocument takes the opposite way: it reads the stream,
 * makes up a file name that is unique on the page and saves the content in a work folder. All of
 * them find the document under the same key of the annotation's dictionary.
 */
#include "Products/trellaneAcrobat/LitEmbeddedDocument.h"

#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitFileErrors.h"
#include "engine/storage/io/LitIO.h"
#include "platform/Prompts.h"
#include "platform/SafeFile.h"
#include "platform/Texts.h"
#include "Products/trellaneAcrobat/LitHostTables.h"
#include "Products/trellaneAcrobat/LitPDDocManager.h"
#include "Products/trellaneControl/KavroPlayerControl.h"

#include <QScopeGuard>

#include <array>
#include <cstring>

namespace pdf = platform::pdf;

namespace {

constexpr int kDocumentFilter = 79100;
constexpr int kNameWithPage = 70029;
// Writing, restoring and extracting all rely on this key. With another one, the documents in
// existing PDF files wouldn't be found.
constexpr char kDocumentKey[] = "QMKavroPlayerF";
// The content is drawn in the box of 100 by 100 units that NewAppearance sets. Its font name must
// be the one in the resources there, or the label has no font.
constexpr char kAppearance[] = "BT /TRELLANET 16 Tf 10 40 TD ( Trellane)Tj ET "
                               "q 10 w 0.5 0.5 0.5 RG 1 1 99 99 re S Q";

/// The work folder, the language and whatever else the user prefers is read for the first player,
/// which may come only later: one for no window isn't made, but prepared for.
void ReadPreferences() { vrkCreateGUI(0, nullptr); }

QString BrowseForDocument() {
    // The language has to be known before the dialog's filter gets its text.
    ReadPreferences();
    return platform::askForFile({.filter = platform::text(kDocumentFilter)}).path();
}

void PutName(pdf::Object* dictionary, const char* key, const char* name) {
    Host().cos->put(dictionary, key, Host().cos->newName(name));
}

void PutInteger(pdf::Object* dictionary, const char* key, std::size_t value) {
    Host().cos->put(dictionary, key, Host().cos->newInteger(std::int64_t(value)));
}

// The length comes from the data as it is now, so the data must be complete. The callers close it
// themselves, after the stream is made.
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
    // From here on the file is closed on each way out, also if no stream can be made.
    const auto close = qScopeGuard([&] { host.support->close(file); });
    pdf::Object* stream = NewStream(document, file);
    if (!stream) return false;

    // Only the file's own name: its folders are nobody's business.
    const QString name = path.mid(std::max(path.lastIndexOf(u'/'), path.lastIndexOf(u'\\')) + 1);
    // The last dot parts name and extension: "C:\work\Pump.v2.vrk" is stored as "Pump.v2" and
    // "VRK". Without a dot, left(-1) returns the whole name and the extension is empty, for which
    // NameOfDocument later puts in "vrk".
    const qsizetype dot = name.lastIndexOf(u'.');
    const QString extension = dot < 0 ? QString() : name.mid(dot + 1).toUpper();
    PutName(stream, "Type", "EmbeddedFile");
    PutName(stream, "Filename", name.left(dot).toUtf8());
    PutName(stream, "Subtype", extension.toUtf8());
    pdf::Object* parameters = host.cos->newDictionary();
    PutInteger(parameters, "Size", host.support->sizeOf(file));
    host.cos->put(stream, "Params", parameters);
    // The document is attached last, when its stream has all entries, and the result tells whether
    // that worked.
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
    // The box belongs to the coordinates in kAppearance. Readers fit it to the rectangle of the
    // annotation, so the picture is stretched with it.
    cos.put(
        form, "BBox",
        NewArray({cos.newInteger(0), cos.newInteger(0), cos.newInteger(100), cos.newInteger(100)}));

    pdf::Object* font = cos.newDictionary();
    PutName(font, "Type", "Font");
    PutName(font, "Subtype", "Type1");
    PutName(font, "Name", "TRELLANET");
    PutName(font, "BaseFont", "Helvetica");
    pdf::Object* fonts = cos.newDictionary();
    // This is the name by which the content selects its font.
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
    // A read of 0 bytes ends the loop; a shorter block before that is added with its real size.
    while (const std::size_t size = Host().support->read(stream, block.data(), block.size()))
        content.append(block.data(), qsizetype(size));
    return content;
}

/// What is left of a text from the PDF file names a file, and no folder.
QString CleanName(const QString& text) {
    constexpr qsizetype maxLength = 60;
    QString name;
    // Letters and digits of any script stay, and everything else becomes an underscore, dots and
    // slashes included: "../a b.vrk" gives "___a_b_vrk". The result is therefore empty only for an
    // empty text.
    for (const QChar character : text.left(maxLength))
        name += character.isLetterOrNumber() || character == u'-' ? character : QChar(u'_');
    return name;
}

void Invalidate(pdf::PageView* view, pdf::Page* page, pdf::PageRect rect) {
    const pdf::AcroView& host = *Host().view;
    // A view that has moved on to another page has nothing to redraw.
    if (host.pageOf(view) == page) host.invalidate(view, host.toView(view, rect));
}

/// The dictionary gets its entries from the function.
template <class Fill>
pdf::Annotation AddAnnotation(pdf::PageView* view, pdf::Page* page, pdf::PageRect rect,
                              const Fill& fill) {
    const CLitHostTables& host = Host();
    std::array<char, 512> error;
    // This takes away an error from before, so that the one asked for at the end comes from this
    // annotation.
    host.core->takeError(error.data(), error.size());
    const pdf::Annotation annotation =
        host.model->add(page, host.core->atomOf(kPlayerAnnotation), rect);
    pdf::Document* document = host.model->documentOf(page);
    pdf::Object* dictionary = host.model->dictionaryOf(document, annotation);
    // In PDF this flag lets the annotation be printed, too.
    PutInteger(dictionary, "F", 4);
    fill(document, dictionary);
    // An error is shown, but doesn't take the annotation back: it is returned in either case.
    if (host.core->takeError(error.data(), error.size())) host.view->showNote(error.data());
    Invalidate(view, page, rect);
    return annotation;
}

// Two documents count as having the same name if title and extension agree. The number isn't part
// of it, but is found by counting such equals.
struct DocumentName {
    QString title;
    QString extension;

    bool operator==(const DocumentName&) const = default;
    /// The second and further ones of that name have a number.
    QString ToFileName(int number) const {
        // The first one is "Pump.vrk", the second "Pump (2).vrk".
        const QString suffix = number > 1 ? QStringLiteral(" (%1)").arg(number) : QString();
        return title + suffix + u'.' + extension;
    }
};

/// Empty without a document.
DocumentName NameOfDocument(pdf::Page* page, pdf::Annotation annotation) {
    const pdf::Cos& cos = *Host().cos;
    const pdf::PDModel& model = *Host().model;
    pdf::Object* dictionary = model.dictionaryOf(model.documentOf(page), annotation);
    pdf::Object* embedded = cos.get(dictionary, kDocumentKey);
    if (cos.kindOf(embedded) != pdf::ObjectKind::Stream) return {};
    // People find it again by its own name: readers make up numbers for annotations.
    const char* fileName = Host().core->textOf(cos.nameOf(cos.get(embedded, "Filename")));
    QString title = CleanName(QString::fromUtf8(fileName));
    // The file's name is preferred, then the annotation's own, and at last its number, so the
    // title is never empty.
    if (title.isEmpty())
        title = CleanName(QString::fromUtf8(cos.textOf(cos.get(dictionary, "NM"))));
    if (title.isEmpty()) title = QString::number(annotation.number);
    // With the page number in it, the same file on two pages gets different names, which suits a
    // count that covers one page only.
    if (model.version >= pdf::PDModel::kWithPageNumbers)
        title = platform::text(kNameWithPage, {title, QString::number(model.numberOf(page))});
    const char* subtype = Host().core->textOf(cos.nameOf(cos.get(embedded, "Subtype")));
    const QString extension = CleanName(QString::fromUtf8(subtype)).toLower();
    return {title, extension.isEmpty() ? QStringLiteral("vrk") : extension};
}

} // namespace

pdf::Annotation WriteAnnotAppearance(pdf::PageView* view, pdf::Page* page, pdf::PageRect rect) {
    // A rectangle without area is refused before the user is asked for a file. A cancelled dialog
    // ends the same way, with nothing added to the page.
    if (rect.left == rect.right || rect.bottom == rect.top) return {};
    const QString path = BrowseForDocument();
    if (path.isEmpty()) return {};
    return AddAnnotation(view, page, rect, [&](pdf::Document* document, pdf::Object* dictionary) {
        if (!WriteEmbeddedDocument(document, dictionary, path)) return;
        pdf::Object* appearances = Host().cos->newDictionary();
        Host().cos->put(appearances, "N", NewAppearance(document));
        Host().cos->put(dictionary, "AP", appearances);
    });
}

// There are three ways back. If the removed annotation holds no document, the user is asked for
// one as for a new annotation. A reader that can put annotations back returns the same one to its
// old index. For others a new annotation takes over the entries, so the caller must go on with the
// one returned and not with `removed`.
pdf::Annotation RestoreAnnotation(pdf::PageView* view, pdf::Page* page, pdf::PageRect rect,
                                  pdf::Annotation removed, std::int32_t index) {
    const pdf::Cos& cos = *Host().cos;
    const pdf::PDModel& model = *Host().model;
    pdf::Object* former = model.dictionaryOf(model.documentOf(page), removed);
    if (cos.kindOf(cos.get(former, kDocumentKey)) != pdf::ObjectKind::Stream)
        return WriteAnnotAppearance(view, page, rect);
    if (model.version >= pdf::PDModel::kWithReturn) {
        if (!model.putBack(page, removed, index)) return {};
        Invalidate(view, page, rect);
        return removed;
    }
    return AddAnnotation(view, page, rect, [&](pdf::Document*, pdf::Object* dictionary) {
        // The stream itself is handed on, without being written anew. Entries that the former
        // annotation lacks are left out.
        for (const char* key : {"Version", kDocumentKey, "AP", "AS", "NM"})
            if (pdf::Object* value = cos.get(former, key)) cos.put(dictionary, key, value);
    });
}

// An empty result stands for every failure, and the caller then opens no player. The user is told
// only if the file can't be saved.
LitExtractedDocument ExtractEmbeddedDocument(pdf::Page* page, pdf::Annotation annotation) {
    const pdf::Cos& cos = *Host().cos;
    const pdf::PDModel& model = *Host().model;
    pdf::Object* dictionary = model.dictionaryOf(model.documentOf(page), annotation);
    pdf::Object* embedded = cos.get(dictionary, kDocumentKey);
    if (cos.kindOf(embedded) != pdf::ObjectKind::Stream) return {};
    pdf::Stream* data = cos.openData(embedded);
    if (!data) return {};
    const QByteArray content = ReadAll(data);
    Host().support->close(data);

    // This has to come before the work folder is made and before any text is fetched, as both
    // depend on the preferences.
    ReadPreferences();
    const DocumentName own = NameOfDocument(page, annotation);
    int number = 1;
    // The number is the same whichever player is opened first.
    const std::int32_t index =
        model.version >= pdf::PDModel::kWithAnnotations ? model.indexOf(page, annotation) : 0;
    // Each earlier annotation of the page with an equal name raises the number by one: after two
    // of "Pump.vrk" this one is "Pump (3).vrk". Annotations without a document give an empty name,
    // which equals none, because a real one has an extension.
    for (std::int32_t i = 0; i < index; ++i)
        number += NameOfDocument(page, model.annotationAt(page, i)) == own;
    const CLitPDPage* players = CLitPDDocManager::Instance().FindPage(page);
    // Names of open players are passed over as well. This also keeps names apart where the reader
    // can't tell the index and the count above stays at 1.
    while (players && players->HasDocument(own.ToFileName(number)))
        ++number;
    const QString name = own.ToFileName(number);
    const CLitIO::WorkFolder folder = CLitIO::CreateWorkFolder(name);
    // The folder goes back together with the path, so that the caller can keep it for as long as
    // the player needs the file.
    if (folder && platform::saveFile(*folder + u'/' + name, content))
        return {*folder + u'/' + name, folder};
    // A folder that can't be made and a file that can't be written lead to the same message, with
    // the name and the folder from the preferences.
    platform::tell(platform::text(LIT_FILE_NO_WORK_FOLDER,
                                  {name, CLitPreferences::GetInstance().GetPathFolderWork()}));
    return {};
}

/*
 * Answers the PDF reader's calls about player annotations through a table of functions that
 * RegisterAnnotHandler hands over. Drawing shows the annotation's stored picture and moves the
 * open players along with the page. A click extracts the embedded document to a file and opens it
 * in a window over the annotation. Windows belong to the page records of CLitPDDocManager, through
 * which drawing, clicking and deleting find the same players.
 */
#include "Products/trellaneAcrobat/LitAnnotHandler.h"

#include "Products/trellaneAcrobat/LitEmbeddedDocument.h"
#include "Products/trellaneAcrobat/LitHostTables.h"
#include "Products/trellaneAcrobat/LitPDDocManager.h"
#include "Products/trellaneAcrobat/LitPlayerUndo.h"
#include "Products/trellaneControl/KavroPlayerControl.h"

namespace pdf = platform::pdf;

namespace {

pdf::Document* DocumentOf(pdf::PageView* view) {
    return Host().model->documentOf(Host().view->pageOf(view));
}

// This must be the atom under which annotations are added, or the reader won't bring them to this
// handler.
pdf::Atom AnnotHandlerGetType(const pdf::AnnotationHandler*) {
    Trace("AVAnnotHandlerGetTypeProc");
    return Host().core->atomOf(kPlayerAnnotation);
}

const char* AnnotHandlerGetName(const pdf::AnnotationHandler*) { return kPlayerAnnotation; }

double AnnotHandlerGetLayer(const pdf::AnnotationHandler*, pdf::PageView*, pdf::Annotation) {
    Trace("AVAnnotHandlerGetLayerProc");
    return 1.0;
}

pdf::ViewRect AnnotHandlerGetAnnotViewBBox(const pdf::AnnotationHandler*, pdf::PageView* view,
                                           pdf::Annotation annotation) {
    Trace("AVAnnotHandlerGetAnnotViewBBoxProc");
    return Host().view->toView(view, Host().model->rectOf(DocumentOf(view), annotation));
}

/// The appearance that the annotation's state chooses; null when it has none.
pdf::Object* GetAnnotAppearance(pdf::Object* annotation) {
    const CLitHostTables& host = Host();
    const pdf::Cos& cos = *host.cos;
    // The normal appearance is either the picture itself or a dictionary with one picture for each
    // state. If the state is "On", the entry "On" of that dictionary is drawn; without a state
    // name the entry "N" is returned as it is.
    pdf::Object* normal = cos.get(cos.get(annotation, "AP"), "N");
    pdf::Object* state = cos.get(annotation, "AS");
    if (cos.kindOf(normal) != pdf::ObjectKind::Dictionary ||
        cos.kindOf(state) != pdf::ObjectKind::Name)
        return normal;
    return cos.get(normal, host.core->textOf(cos.nameOf(state)));
}

void AnnotHandlerDraw(const pdf::AnnotationHandler* handler, pdf::PageView* view,
                      pdf::Annotation annotation) {
    Trace("AVAnnotHandlerDrawProc");
    const CLitHostTables& host = Host();
    pdf::Object* appearance =
        GetAnnotAppearance(host.model->dictionaryOf(DocumentOf(view), annotation));
    host.view->drawAppearance(view, appearance,
                              AnnotHandlerGetAnnotViewBBox(handler, view, annotation));
    // The reader draws again after scrolling and zooming, so this is where the players' windows
    // follow. A page without a record has none to move.
    if (CLitPDPage* page = CLitPDDocManager::Instance().FindPage(host.view->pageOf(view)))
        page->UpdatePlayerWindows(view);
}

// Every path returns true, also those on which no player opens.
bool AnnotHandlerDoClick(const pdf::AnnotationHandler*, pdf::PageView* view,
                         pdf::Annotation annotation, std::int32_t, std::int32_t, std::uint32_t,
                         std::int32_t count) {
    Trace("AVAnnotHandlerDoClickProc");
    // The second click of a double click must not start anything more.
    if (count != 1) return true;
    const CLitHostTables& host = Host();
    CLitPDDoc* players = CLitPDDocManager::Instance().FindDoc(DocumentOf(view));
    QWidget* parent = QWidget::find(host.view->windowOf(view));
    if (!players || !parent) return true;
    CLitPDPage& page = players->AddPage(host.view->pageOf(view));
    // An annotation has one player at most. The question comes before the extraction, so that a
    // further click writes no second file.
    if (page.HasPlayerWindow(annotation)) return true;
    const LitExtractedDocument extracted =
        ExtractEmbeddedDocument(host.view->pageOf(view), annotation);
    if (extracted.path.isEmpty()) return true;

    // The order counts. The window has to be native before its ID goes to the player, and it is
    // placed on the page before the player is made in it. The page also takes the work folder,
    // which belongs to the file that is played.
    auto* window = new QWidget(parent);
    window->setAttribute(Qt::WA_NativeWindow);
    window->setAutoFillBackground(true);
    page.AddPlayerWindow(annotation, window, extracted.folder);
    page.UpdatePlayerWindows(view);
    vrkCreateGUI(window->winId(), nullptr);
    // After a wrong password, too, the picture is there again, and the next click asks again.
    const auto giveUp = [](const wchar_t*, void* host) {
        auto* const empty = static_cast<QWidget*>(host);
        vrkDeleteGUI(empty->winId());
        empty->deleteLater();
        return true;
    };
    vrkRegisterCallback(window->winId(), VRK_NOT_OPENED, giveUp, window);
    page.UpdatePlayerWindows(view); // a player of a large window doesn't fill it
    // The file comes last: only now is the callback in place that hears of a failure to open it.
    vrkSetFileName(window->winId(), extracted.path.toStdWString().c_str());
    return true;
}

bool AnnotHandlerAdjustCursor(const pdf::AnnotationHandler*, pdf::PageView* view, pdf::Annotation) {
    Trace("AVAnnotHandlerAdjustCursorProc");
    Host().view->setDefaultCursor(view);
    return true;
}

// An annotation that has left its page has an index below 0 and no place to draw. The box doesn't
// depend on the handler, so none is passed.
void Redraw(pdf::PageView* view, pdf::Annotation annotation) {
    const CLitHostTables& host = Host();
    if (host.model->indexOf(host.view->pageOf(view), annotation) < 0) return;
    host.view->invalidate(view, AnnotHandlerGetAnnotViewBBox(nullptr, view, annotation));
}

void AnnotHandlerNotifyAddedToSelection(const pdf::AnnotationHandler*, pdf::PageView* view,
                                        pdf::Annotation annotation) {
    Trace("AVAnnotHandlerNotifyAnnotAddedToSelectionProc");
    Redraw(view, annotation);
}

void AnnotHandlerNotifyRemovedFromSelection(const pdf::AnnotationHandler*, pdf::PageView* view,
                                            pdf::Annotation annotation) {
    Trace("AVAnnotHandlerNotifyAnnotRemovedFromSelectionProc");
    Redraw(view, annotation);
}

/// Leaves the deletion to the reader.
bool AnnotHandlerRecordDeletion(const pdf::AnnotationHandler*, pdf::PageView* view,
                                pdf::Annotation annotation, pdf::Operation operation) {
    // The record for undo is made before false goes back, that is, while the annotation still
    // exists. The player over it is closed here, since its window wouldn't go with the annotation.
    // Other operations leave no trace.
    if (operation != pdf::Operation::Delete) return false;
    RecordDeletion(view, annotation);
    if (CLitPDPage* page = CLitPDDocManager::Instance().FindPage(Host().view->pageOf(view)))
        page->DeletePlayer(annotation);
    return false;
}

} // namespace

void RegisterAnnotHandler() {
    // The table is static because the reader gets its address and calls through it long after this
    // function has returned.
    static constexpr pdf::AnnotationHandler handler = {
        .getType = AnnotHandlerGetType,
        .getName = AnnotHandlerGetName,
        .getLayer = AnnotHandlerGetLayer,
        .getViewBox = AnnotHandlerGetAnnotViewBBox,
        .draw = AnnotHandlerDraw,
        .click = AnnotHandlerDoClick,
        .adjustCursor = AnnotHandlerAdjustCursor,
        .addedToSelection = AnnotHandlerNotifyAddedToSelection,
        .removedFromSelection = AnnotHandlerNotifyRemovedFromSelection,
        .operate = AnnotHandlerRecordDeletion,
    };
    Host().view->registerHandler(&handler);
}

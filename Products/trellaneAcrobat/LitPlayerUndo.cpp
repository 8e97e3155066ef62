/*
 * Lets the reader undo and redo the deletion of a player's annotation. RecordDeletion hands the
 * reader a Deletion record with a table of callbacks, and the reader passes that record back with
 * each call. Undoing may produce a different annotation, so the record is updated and the next
 * redo works on the one that is really there. The record lives until the reader calls the free
 * callback.
 */
#include "Products/trellaneAcrobat/LitPlayerUndo.h"

#include "platform/Texts.h"
#include "Products/trellaneAcrobat/LitEmbeddedDocument.h"
#include "Products/trellaneAcrobat/LitHostTables.h"
#include "Products/trellaneAcrobat/LitPDDocManager.h"

namespace pdf = platform::pdf;

namespace {

constexpr int kUndoDeletion = 79101;
constexpr int kRedoDeletion = 79102;

struct Deletion {
    /// The deleted one; once that is undone, the one in its place.
    pdf::Annotation annotation;
    pdf::PageView* view;
    pdf::Page* page;
    pdf::PageRect rect;
    /// On its page.
    std::int32_t index;
};

Deletion& DeletionOf(void* record) { return *static_cast<Deletion*>(record); }

// Serves both directions, since the record names the deleted annotation before an undo and the
// restored one before a redo.
bool IsAnnotationValid(void* record) {
    const Deletion& deletion = DeletionOf(record);
    return Host().model->isValid(Host().model->documentOf(deletion.page), deletion.annotation);
}

bool PlayerUndoUndo(void* record) {
    Deletion& deletion = DeletionOf(record);
    const pdf::Annotation restored = RestoreAnnotation(deletion.view, deletion.page, deletion.rect,
                                                       deletion.annotation, deletion.index);
    // A default annotation means that nothing was restored. The record then keeps its old
    // annotation.
    if (restored == pdf::Annotation()) return false;
    deletion.annotation = restored;
    return true;
}

bool PlayerUndoRedo(void* record) {
    const CLitHostTables& host = Host();
    const Deletion& deletion = DeletionOf(record);
    // The player's window goes before its annotation, by which it is looked up. The page is null
    // if it never had a player.
    if (CLitPDPage* page = CLitPDDocManager::Instance().FindPage(deletion.page))
        page->DeletePlayer(deletion.annotation);
    if (!host.model->remove(deletion.page, deletion.annotation)) return false;
    // The view may have moved on to another page since the deletion; the rectangle means something
    // only on its own page.
    if (host.view->pageOf(deletion.view) == deletion.page)
        host.view->invalidate(deletion.view, host.view->toView(deletion.view, deletion.rect));
    return true;
}

void PlayerUndoGetUndoTitle(void*, pdf::Text* title) {
    Host().extra->setText(title, platform::text(kUndoDeletion).toUtf8());
}

void PlayerUndoGetRedoTitle(void*, pdf::Text* title) {
    Host().extra->setText(title, platform::text(kRedoDeletion).toUtf8());
}

// Counterpart of the `new` in RecordDeletion; the cast back to Deletion makes the delete use the
// right type.
void PlayerUndoFree(void* record) { delete &DeletionOf(record); }

constexpr pdf::UndoHandler PlayerUndoHandler = {
    .name = "Trellane Undo Handler",
    .canUndo = IsAnnotationValid,
    .undo = PlayerUndoUndo,
    .canRedo = IsAnnotationValid,
    .redo = PlayerUndoRedo,
    .getUndoTitle = PlayerUndoGetUndoTitle,
    .getRedoTitle = PlayerUndoGetRedoTitle,
    .free = PlayerUndoFree,
};

} // namespace

// Has to be called while the annotation is still on its page, because its rectangle and index are
// read here for a later undo.
void RecordDeletion(pdf::PageView* view, pdf::Annotation annotation) {
    const CLitHostTables& host = Host();
    pdf::Page* page = host.view->pageOf(view);
    pdf::Document* document = host.model->documentOf(page);
    host.view->addUndoStep(document, &PlayerUndoHandler,
                           new Deletion{annotation, view, page,
                                        host.model->rectOf(document, annotation),
                                        host.model->indexOf(page, annotation)});
}

/*
 * Turns each kind of drop in the view list into its effect: between rows a new order, onto a row a
 * merged view in its place, into the 3D view the view itself or, with Ctrl, a link or pictures.
 * Row numbers come in ascending order and become views through GetRowView. Whether a drop into the
 * 3D view may happen is asked by CanDropOutside and again by DropOutside, as Ctrl can change in
 * between. A pushed command can refill the list through the observer methods, so views that are
 * needed later are held before.
 */
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeListViews.h"
#include "engine/commands/views/LitCmdChangeView.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/paper/captures/Lit2dWidgetImagePaperSpaceFromCropArea.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/property/LitPropLink.h"
#include "gui/controls/frame/LitFrameWnd.h"
#include "gui/controls/frame/LitViewportContainer.h"
#include "gui/panels/LitViewListCtrl.h"
#include "platform/TellLater.h"

#include <QApplication>

#include <algorithm>

// Views that are dragged.

namespace {

// Added to the one pixel under the mouse, this makes a square of 5 by 5 in which an actor is
// looked for.
constexpr QMargins VIEW_DROP_REACH(2, 2, 2, 2);
/// From the picture of one dropped view to the next.
constexpr QPoint VIEW_PICTURE_STEP(10, 10);

/// Null when no 3D view of the list's own window lies at that point of the screen.
const CLitViewportContainer* FindViewportContainer(const QWidget& list, const QPoint& point) {
    // The widget at the point is the innermost one, so its parents are climbed. The first
    // container decides: in another frame it counts as none.
    for (QWidget* window = QApplication::widgetAt(point); window; window = window->parentWidget())
        if (const auto* const container = dynamic_cast<CLitViewportContainer*>(window))
            return CLitFrameWnd::FindAbove(window) == CLitFrameWnd::FindAbove(&list) ? container
                                                                                     : nullptr;
    return nullptr;
}

/// Views dropped with Ctrl become pictures or links, which are the author's to grant.
bool MayDropIntoView(const CLitVornic& core) {
    // Without Ctrl the view is only shown, which needs no right. With Ctrl, a document that has no
    // IO manager is refused.
    const CLitIOManager* const io = core.GetIOManager();
    return !QGuiApplication::keyboardModifiers().testFlag(Qt::ControlModifier) ||
           (io && GetLoadSaveFlags(io->m_record, 2) & LIT_RIGHT_ANNOTATIONS);
}

} // namespace

// Needs at least one row, in ascending order, for the search by halves and for reading both ends.
void CLitViewListCtrl::OnReorderDrop(int before, const std::vector<int>& rows) {
    const auto isDragged = [&rows](int row) { return std::ranges::binary_search(rows, row); };
    // The views go before a row that stays, so dragged rows are passed over: rows 2 and 3 dropped
    // before 2 give 4.
    int next = before < 0 ? count() : before;
    while (isDragged(next))
        ++next;
    // True for an unbroken block that ends just before next: with next 4, rows 2 and 3 are in
    // place, rows 1 and 3 aren't.
    const bool inPlace = rows.back() == next - 1 && rows.front() == next - int(rows.size());
    if (inPlace) return;

    // Each view goes before the same one, in the order of the list, so they keep their order among
    // themselves.
    const auto command = LitMake<CLitCmdChangeViewsOrder>(GetVornic()->GetViewportManager());
    for (const int row : rows)
        command->MoveViewBefore(GetRowView(row), next < count() ? GetRowView(next) : nullptr);
    GetVornic()->GetCommandManager()->PushCommand(command);
}

void CLitViewListCtrl::OnDropOnItem(int target, const std::vector<int>& rows) {
    CLitVornic& core = *GetVornic();
    CLitViewport* const viewport = core.GetCurrentViewport();
    const LitRef<CLitView> former = GetRowView(target);
    if (!viewport || !former) return;

    const LitRef<CLitView> merged = LitClone(*former);
    QStringList names;
    // A target without content gives no name: B and C dropped on it make "B + C", on A they make
    // "A + B + C".
    if (!former->IsEmpty()) names << former->GetDisplayName();
    // The target may be among the dragged rows and isn't merged with itself. The other dragged
    // views stay in the list.
    for (const int row : rows) {
        if (row == target) continue;
        merged->Merge(*GetRowView(row));
        names << GetRowView(row)->GetDisplayName();
    }
    merged->SetDisplayName(names.join(QStringLiteral(" + ")));
    // LinkActorsToView writes this name into links, so those to the former view fit the merged one
    // too.
    merged->SetName(former->GetName());
    merged->m_leftChanges = former->m_leftChanges;

    const auto show = LitMake<CLitCmdChangeView>(viewport);
    show->SetView(merged);
    show->SetSmooth(false);
    show->SetMode(LitVornicMode::LIT_VIEW_MODE);
    // Only a view of the list can be the one that is shown.
    const auto replace = LitMake<CLitCmdChangeListViews>(core.GetViewportManager());
    replace->ReplaceView(former.get(), merged.get());
    core.GetCommandManager()->PushCommand(replace);
    show->SetChained(true);
    core.GetCommandManager()->PushCommand(show);
    core.GetViewManager()->MakeThumbnail(*viewport, *merged);
    OnViewThumbnailChanged(this, *merged);
    setCurrentRow(target, QItemSelectionModel::ClearAndSelect);
}

bool CLitViewListCtrl::CanDropOutside(const QPoint& point) {
    return CLitThumbnailListCtrl::CanDropOutside(point) ||
           (FindViewportContainer(*this, point) && MayDropIntoView(*GetVornic()));
}

void CLitViewListCtrl::DropOutside(const QPoint& point, const std::vector<int>& rows) {
    // A drop target comes before the 3D view, and gets the dragged row's view alone, however many
    // are selected.
    if (auto* const target = dynamic_cast<CLitDropTarget*>(CLitDropTarget::FindWindowAt(point)))
        return target->Drop(point, *LitMake<CLitDataSource>(GetRowView(GetDraggedRow())));
    const CLitViewportContainer* const container = FindViewportContainer(*this, point);
    if (!container || !GetVornic()->GetCurrentViewport() || !MayDropIntoView(*GetVornic())) return;
    if (!QGuiApplication::keyboardModifiers().testFlag(Qt::ControlModifier))
        return OnChosen(GetDraggedRow());

    // Held before the first command, as a refilled list would give the row numbers another
    // meaning.
    std::vector<LitRef<CLitView>> views;
    for (const int row : rows)
        views.push_back(GetRowView(row));
    CLitViewport& viewport = *GetVornic()->GetCurrentViewport();
    QPoint pixel = container->ScreenToPixel(point);
    const platform::TellLater messages;
    for (const LitRef<CLitView>& view : views) {
        if (view != views.front() || !LinkActorsToView(pixel, *view))
            CreateViewImagePanel(viewport, pixel, *view);
        // The step is scaled to the viewport's pixels. With a ratio of 2 and a drop at (100, 100)
        // on an actor, the first view becomes its link and the next two are pictures at (120, 120)
        // and (140, 140).
        pixel += VIEW_PICTURE_STEP * viewport.GetPixelRatio();
    }
}

bool CLitViewListCtrl::LinkActorsToView(const QPoint& pixel, const CLitView& view) {
    CLitKSelectionManager& selecting = *GetVornic()->GetSelectionManager();
    auto* const actor =
        dynamic_cast<CLitActor*>(selecting.PickAt(QRect(pixel, pixel) + VIEW_DROP_REACH));
    // The caller then makes a picture of this view as well.
    if (!actor) return false;
    const CLitSelection& selection = *selecting.GetSelection();
    const CLitSelection::ObjectList objects =
        selection.Contains(actor) ? selection.GetList() : CLitSelection::ObjectList{actor};

    const auto command = LitMake<CLitCmdChangePropertyMap>(GetVornic()->GetPropertyManager());
    for (CLitModifiable* const object : objects) {
        // The selection can hold groups too; they get no link.
        if (!dynamic_cast<CLitActor*>(object)) continue;
        const auto link = LitMake<CLitProp<CLitLink>>(u"Link");
        link->SetValue(CLitLink(QStringLiteral("view://") + view.GetName()));
        command->GetMap().SetProperty(object, link);
    }
    GetVornic()->GetCommandManager()->PushCommand(command);
    return true;
}

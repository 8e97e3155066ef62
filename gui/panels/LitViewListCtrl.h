#pragma once

#include "engine/viewport/LitIObsViewportManager.h"
#include "gui/controls/frame/LitIObsUIEvent.h"
#include "gui/controls/lists/LitThumbnailListCtrl.h"

#include <QTimer>

#include <memory>

/// The document's views; a click selects one, a double-click shows it. They can be renamed, and
/// dragged: between others to reorder them, onto another to merge them into it, into the 3D view to
/// show one, or with Ctrl to make an actor a link to it.
class CLitViewListCtrl : public CLitThumbnailListCtrl,
                         public CLitIObsUIEvent,
                         public CLitIObsViewportManager {
public:
    explicit CLitViewListCtrl(QWidget* parent = nullptr);
    ~CLitViewListCtrl() override;

    void SetVornic(CLitVornic* core) override;
    void Fill();
    /// Observes the core's views, or no longer.
    void Attach(CLitVornic& core, bool on);

    /// Behind the last view comes the first. False then, and with fewer than two.
    /// @{
    bool GoToNextView() { return Step(+1); }
    bool GoToPreviousView() { return Step(-1); }
    /// @}
    /// Shows the following views for so many milliseconds each, and ends with the first; returns at
    /// once. Escape stops it.
    /// @{
    void PlayViews(int rest = 1000);
    void StopViews();
    bool IsPlayingViews() const { return m_bPlaying; }
    /// @}
    /// They take what the viewport shows now, as far as they keep that.
    void UpdateSelectedViews();
    /// Removes the selected views from the document, as one step of the history.
    void DeleteSelection() override;

    QSize sizeHint() const override { return {250, 400}; }

    void OnViewsChanged(CLitObject*, const CLitFList<CLitView>&, bool) override { Fill(); }
    void OnViewsReordered(CLitObject*, const CLitFList<CLitView>&) override { Fill(); }
    void OnViewThumbnailChanged(CLitObject*, const CLitView& view) override;
    void OnViewApplied(CLitObject* sender, const CLitView& view) override;
    void OnSelectViews(CLitObject* sender, const CLitFList<CLitView>& views) override;
    void OnScrollToView(CLitObject* sender, const CLitView& view) override;

protected:
    /// The value is the view's row.
    void OnChosen(int row) override;
    void OnDoubleClicked(int row) override;
    QString OnRenamed(int row, const QString& name) override;
    bool CanDropOutside(const QPoint& point) override;
    void DropOutside(const QPoint& point, const std::vector<int>& rows) override;
    void OnReorderDrop(int before, const std::vector<int>& rows) override;
    void OnDropOnItem(int target, const std::vector<int>& rows) override;
    void keyReleaseEvent(QKeyEvent* event) override;

private:
    class EscapeWatch;

    bool Step(int way);
    void PlayNext();
    /// The user has the pen or another tool out, or types a label. Escape ends that first.
    bool HasWorkInView() const;
    /// Null when there is none any more: while a name is typed, the rows stay as they are.
    CLitView* GetRowView(int row) const;
    /// -1 when the list doesn't show the view with that identifier.
    int FindRow(const QString& ident) const;
    void MarkView(const QString& ident);
    /// In the status bar: which view the parts were changed in that are as before now.
    void TellOfLeftChanges() const;
    /// -1 when none is selected.
    int GetFirstSelectedRow() const;
    /// Makes the actor at the pixel a link to the view; if it is selected, all selected ones.
    /// False when no actor is there.
    bool LinkActorsToView(const QPoint& pixel, const CLitView& view);

    QTimer m_rest;
    std::unique_ptr<EscapeWatch> m_escape;
    bool m_bPlaying = false;
};

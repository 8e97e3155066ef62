/*
 * Brings views up to date in two ways. LitUpdateViewsUnasked does it for good, with one ViewUpdate
 * command per view that the history can take back. LitViewForCopy does it only for its own
 * lifetime: the constructor keeps a copy of each view and assigns the new state, and the
 * destructor puts the old one back.
 */
#include "engine/views/LitUnaskedChanges.h"

#include "engine/commands/edit/LitNoteEdited.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewPicture.h"

#include <functional>

namespace {

LitRef<CLitView> CopyWithPicture(const CLitView& view) {
    LitRef<CLitView> copy = LitClone(view);
    copy->TakeThumbnail(view);
    return copy;
}

/// The view stays the same one, as what was undone may be about it.
class ViewUpdate : public CLitCommand {
public:
    // Both objects are held by reference, not copied, so the updated view belongs to the command
    // from here on and Apply writes a picture into it.
    ViewUpdate(CLitView& view, CLitView& updated) : m_view(&view), m_target(&updated) {}

    std::size_t GetObjectSize() const override { return sizeof(ViewUpdate); }

    bool Apply() override {
        const CLitVornic& core = *m_view->GetVornic();
        LitNoteEdited(&core, m_view->GetName());
        // Assign would overwrite the view's own m_changes with those of the target, so they are
        // kept aside and put back.
        const LitChangesInView changes = m_view->m_changes;
        m_view->Assign(*m_target);
        m_view->m_changes = changes;
        m_view->TakeThumbnail(*m_target);
        CLitViewportManager& views = *core.GetViewportManager();
        views.MakeViewThumbnails(false, true);
        // The target gets the resulting picture too, so that it is there when this state is
        // applied again.
        m_target->TakeThumbnail(*m_view);
        views.Send(&CLitIObsViewportManager::OnViewThumbnailChanged, &views, std::cref(*m_view));
        return true;
    }
    bool Swap() override {
        // Turns the command round for the next Apply. Going from state A to B, Capture has stored
        // A; after the swap A is the target and B the former state, and another swap reverses
        // that.
        m_target.swap(m_former);
        return true;
    }
    void Capture() override { m_former = CopyWithPicture(*m_view); }
    bool KeepsRedo() const override { return true; }
    bool IsIndependent() const override { return false; }

private:
    LitRef<CLitView> m_view;
    LitRef<CLitView> m_target;
    LitRef<CLitView> m_former;
};

} // namespace

void LitUpdateViewsUnasked(const CLitVornic& core, const LitViewUpdates& updates) {
    for (const LitViewUpdate& update : updates) {
        // Its camera isn't that of the moment.
        LitDropViewPicture(*update.m_updated);
        core.GetCommandManager()->PushWithNewestStep(
            LitMake<ViewUpdate>(*update.m_view, *update.m_updated));
    }
}

LitViewForCopy::LitViewForCopy(const LitViewUpdates& updates) {
    for (const LitViewUpdate& update : updates) {
        // The copy has to be made before Assign, which overwrites the state the destructor needs.
        m_views.push_back({update.m_view, CopyWithPicture(*update.m_view)});
        update.m_view->Assign(*update.m_updated);
        // Whoever opens the copy gets one of what the view shows there.
        LitDropViewPicture(*update.m_view);
    }
}

LitViewForCopy::~LitViewForCopy() {
    for (const auto& [view, former] : m_views) {
        view->Assign(*former);
        view->TakeThumbnail(*former);
    }
}

/*
 * Adds and removes single anchors of a text as commands of the document's history. A new point
 * begins as a provisional anchor, which goes straight into the text, without a command, so that
 * the selection manager can drag it. CancelAdding takes it off again, and AddAttachPoint records a
 * copy of an anchor as a command. Adding and removing share one command class, which holds a
 * direction and whatever the last removal took off.
 */
#include "engine/annotations/text/LitAddMultipleAttach.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/annotations/text/LitText.h"
#include "engine/commands/edit/LitNoteEdited.h"
#include "engine/commands/history/LitCommand.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitPropertySet.h"

#include <limits>
#include <utility>
#include <vector>

namespace {

/// Gives a text an anchor, or takes one away together with its value of rest, its track and what
/// views record of it: the next anchor may get the same number.
class CLitCmdChangeAttachPoint : public CLitCommand {
public:
    CLitCmdChangeAttachPoint(CLitActor& text, const LitRef<CLitAnchor>& anchor, bool present)
        : m_text(&text), m_anchor(anchor), m_bPresent(present) {}

    // Marks the content as edited before the change. RefreshMarked follows it, since
    // CLitText::AddAnchor and RemoveAnchor link the text anew but don't place it.
    bool Apply() override {
        LitNoteEditedContent(*m_text);
        m_bPresent ? Add() : Remove();
        m_text->RefreshMarked();
        m_text->GetVornic()->RedrawAll();
        return true;
    }
    // Turns the direction round without touching the text; the next Apply then does the opposite.
    bool Swap() override {
        m_bPresent = !m_bPresent;
        return true;
    }
    void Capture() override {}

private:
    std::int32_t GetPropertyId() const { return CLitPropAnchor::GetIDOf(m_anchor->m_nId); }

    void Add() {
        if (!m_text->AddAnchor(m_anchor.get())) return;
        // A removal has left the former value of rest here. A point that is new has none and gets
        // one made.
        if (m_neutral)
            m_text->SetNeutralValue(m_neutral.get());
        else
            m_text->AddNeutralProperty(GetPropertyId());
        CLitKKeyframer* const keyframer = m_text->GetVornic()->GetKeyframer();
        if (m_track && keyframer) keyframer->AttachTracks({m_track});
        for (const auto& [view, record] : m_records)
            view->SetRecord(*m_text, GetPropertyId(), record);
    }

    void Remove() {
        // Value and track are fetched while the anchor is still there, and the references keep
        // them alive for Add to put back.
        m_neutral = m_text->GetNeutralProperty(GetPropertyId());
        m_track = m_text->GetTrack(GetPropertyId());
        // Before its track, without which it would go to its place at rest.
        m_text->RemoveAnchor(m_anchor.get());
        CLitKKeyframer* const keyframer = m_text->GetVornic()->GetKeyframer();
        if (m_track && keyframer) keyframer->RemoveTrack(m_text.get(), GetPropertyId());
        if (m_neutral) m_text->GetNeutralSet()->RemoveProperty(GetPropertyId());
        RemoveRecords();
    }

    void RemoveRecords() {
        // When a removal is done again, the pairs of the previous one would otherwise be put back
        // as well.
        m_records.clear();
        const CLitVornic* const core = m_text->GetVornic();
        const auto removeFrom = [&](CLitView* view) {
            const auto record = view ? view->GetRecord(*m_text, GetPropertyId()) : nullptr;
            if (!record) return;
            m_records.emplace_back(view, record);
            view->SetRecord(*m_text, GetPropertyId(), nullptr);
        };
        for (const LitRef<CLitView>& view : core->GetViewportManager()->GetViews())
            removeFrom(view.get());
        removeFrom(core->GetViewOfAnimation());
    }

    /// Values in views.
    std::vector<std::pair<LitRef<CLitView>, LitRef<CLitProperty>>> m_records;
    LitRef<CLitActor> m_text;
    LitRef<CLitAnchor> m_anchor;
    LitRef<CLitProperty> m_neutral;
    LitRef<CLitTrack> m_track;
    bool m_bPresent;
};

// Does nothing without a document or for a null anchor, which covers an id that the text doesn't
// have.
void PushAttachPointChange(CLitActor& text, const LitRef<CLitAnchor>& anchor, bool present) {
    const CLitVornic* const core = text.GetVornic();
    if (CLitCommandManager* const history = core && anchor ? core->GetCommandManager() : nullptr)
        history->PushCommand(LitMake<CLitCmdChangeAttachPoint>(text, anchor, present));
}

} // namespace

CLitAddMultipleAttach::CLitAddMultipleAttach(CLitActor& text) : m_text(text) {}

CLitAddMultipleAttach::~CLitAddMultipleAttach() = default;

void CLitAddMultipleAttach::BeginAdding(const LitRef<CLitAnchor>& anchor, const QPoint& pixel) {
    const CLitVornic* const core = m_text.GetVornic();
    CLitKSelectionManager* const selection = core ? core->GetSelectionManager() : nullptr;
    const auto& anchors = m_text.GetAnchorMap();
    // The map is sorted by id, so its last key is the highest. With ids 1, 2 and 5 the next is 6,
    // and gaps stay open. An empty map or negative ids give 0 here, thus 1 for the new anchor. At
    // the greatest integer nothing is added, since one more would overflow.
    const std::int32_t last = anchors.empty() ? 0 : std::max(anchors.rbegin()->first, 0);
    if (!selection || IsAdding() || last == std::numeric_limits<std::int32_t>::max()) return;
    // Ids of the leader's handles are skipped: CLitText::UpdateControlAnchors would take the point
    // for a handle, or remove it.
    anchor->m_nId = IsControlAnchor(last + 1) ? LIT_ANCHOR_ATTACH_CENTER + 1 : last + 1;
    anchor->m_bDraggable = true;
    m_provisional = anchor;
    m_text.AddAnchor(anchor.get());
    m_text.UpdateFromAnchors();
    selection->StartAnchorDrag(m_text, *anchor, pixel);
}

void CLitAddMultipleAttach::CancelAdding() {
    // The exchange clears the member first, so IsAdding is already false during the removal, while
    // its result keeps the anchor alive until the statement ends.
    if (m_text.RemoveAnchor(std::exchange(m_provisional, nullptr).get())) m_text.RefreshMarked();
}

void CLitAddMultipleAttach::AddAttachPoint(const CLitAnchor& anchor) {
    // The command holds a copy, so later changes to the caller's anchor don't reach the history.
    PushAttachPointChange(m_text, LitClone(anchor), true);
}

bool CLitAddMultipleAttach::CanRemove(std::int32_t id) {
    return id != LIT_ANCHOR_TARGET && !IsControlAnchor(id);
}

void CLitAddMultipleAttach::RemoveAttachPoint(std::int32_t id) {
    if (CanRemove(id)) PushAttachPointChange(m_text, m_text.FindAnchor(id), false);
}

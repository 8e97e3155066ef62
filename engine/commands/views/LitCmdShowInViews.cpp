/*
 * Gathers changes of whether actors are shown and writes them on Apply, either to a view's list of
 * shown objects or to the actor's own visibility state. The two setters compare with the present
 * state and record only differences, so all recording has to come before Apply. Swap writes
 * nothing itself; the next Apply does.
 */
#include "engine/commands/views/LitCmdShowInViews.h"

#include "engine/commands/edit/LitNoteEdited.h"
#include "engine/document/core/LitVornic.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"

CLitCmdShowInViews::CLitCmdShowInViews(CLitVornic& core) : m_core(core) {}

CLitCmdShowInViews::~CLitCmdShowInViews() = default;

void CLitCmdShowInViews::SetShown(CLitActor& actor, CLitView& view, bool on) {
    if (view.StateContains(LIT_MODE_SHOWN, &actor) != on) m_entries.push_back({&actor, &view, on});
}

void CLitCmdShowInViews::SetShownAtRest(CLitActor& actor, bool on) {
    if ((actor.GetVisibilityState() == LIT_LIVING) != on)
        m_entries.push_back({&actor, nullptr, on});
    // The animation's view keeps its own list, so it is compared and recorded separately; one call
    // can add two entries, one or none.
    if (CLitView* const animation = m_core.GetViewOfAnimation()) SetShown(actor, *animation, on);
}

bool CLitCmdShowInViews::Apply() {
    for (const auto& [actor, view, shown] : m_entries) {
        if (!view) {
            actor->SetVisibilityState(shown ? LIT_LIVING : LIT_INVISIBLE, false);
            continue;
        }
        LitNoteEdited(&m_core, view->GetName());
        if (shown)
            view->AddToState(LIT_MODE_SHOWN, actor.get());
        else
            view->GetActorState(LIT_MODE_SHOWN).m_objects.Remove(actor.get());
    }
    return true;
}

bool CLitCmdShowInViews::Swap() {
    // Entries exist only where the state differed, so the opposite flag is the former state: an
    // actor recorded with true was hidden, and false hides it again.
    for (Entry& entry : m_entries)
        entry.m_bShown = !entry.m_bShown;
    return true;
}

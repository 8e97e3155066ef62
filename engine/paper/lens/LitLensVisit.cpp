/*
 * Two history commands that work only while the lens is where they left it. Apply acts in the
 * present direction and Swap turns to the other one, or gives up when the lens lies over a
 * different picture. A command that gives up chains itself and returns false.
 */
#include "engine/paper/lens/LitLensVisit.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitUntrackedChange.h"
#include "engine/document/core/LitVornic.h"
#include "engine/paper/lens/Lit2dWidgetImageFromDigger.h"
#include "engine/viewport/LitViewport.h"

LitLensVisit::LitLensVisit(CLitDigger& lens, CLitActor& picture)
    : m_lens(&lens), m_picture(&picture) {}

LitLensVisit::~LitLensVisit() = default;

bool LitLensVisit::Apply() {
    if (m_bPast || !m_lens->GetViewport()) return false;
    if (!m_bLeaves) return m_lens->Reopen(*m_picture);
    m_lens->GetViewport()->SetInspector(nullptr);
    return true;
}

bool LitLensVisit::Swap() {
    // Checked only when the next step is to leave. Once m_bPast is set nothing clears it, so Apply
    // refuses from then on.
    if (!m_bLeaves && m_lens->GetSourceWidget() != m_picture.get()) {
        m_bPast = true;
        SetChained(true);
        return false;
    }
    m_bLeaves = !m_bLeaves;
    return true;
}

LitLensVisitChange::LitLensVisitChange(CLitDigger& lens, CLitPropertyManager* manager)
    : CLitCmdChangePropertyMap(manager), m_lens(&lens), m_picture(lens.GetSourceWidget()) {
    SetEdit(false);
}

LitLensVisitChange::~LitLensVisitChange() = default;

bool LitLensVisitChange::Apply() {
    if (m_lens->GetSourceWidget() != m_picture.get()) return false;
    // Has to live until the inherited Apply returns, so that it covers the change of values.
    const LitUntrackedChange untracked(m_lens->GetViewport()->GetVornic()->GetKeyframer(), false);
    return CLitCmdChangePropertyMap::Apply();
}

bool LitLensVisitChange::Swap() {
    if (m_lens->GetSourceWidget() == m_picture.get()) return CLitCmdChangePropertyMap::Swap();
    SetChained(true);
    return false;
}

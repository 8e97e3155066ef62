/*
 * Lets scripts read and set the selection and the highlighted object, and ask for all actors
 * outside a selection or for the family of a group. Objects come and go as text, which is turned
 * into a selection and back. Selecting goes through the command manager, while highlighting acts
 * on the selection manager at once. Without a document the getters give an empty text or zero and
 * the setters do nothing.
 */
#include "Products/activex/scripting/LitVornicAPI.h"

#include "engine/commands/edit/LitKCmdChangeSelection.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitFamily.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "platform/DispatchTable.h"
#include "Products/activex/scripting/LitScriptObjects.h"

static const platform::MemberRegistrar<CLitVornicAPI> s_selectionMembers([](auto& table) {
    using Api = CLitVornicAPI;
    table.property(133, "Selection", &Api::GetSelection, &Api::SetSelection);
    table.property(138, "HighlightedObject", &Api::GetHighlightedObject,
                   &Api::SetHighlightedObject);
    table.method(220, "GetInvertedSelection", &Api::GetInvertedSelection, "strSelection");
    table.method(273, "GetFamily", &Api::GetFamily, "strSelection");
});

QString CLitVornicAPI::GetSelection() const {
    return m_pVornic ? SelectionText(*m_pVornic->GetSelectionManager()->GetSelection()) : QString();
}

// Marks the document modified on each call, even if the same objects were selected before.
void CLitVornicAPI::SetSelection(const QString& selection) {
    if (!m_pVornic) return;
    const auto command = LitMake<CLitKCmdChangeSelection>(m_pVornic->GetSelectionManager());
    command->IgnoreKeys();
    command->SetSelection(*SelectionFromText(selection, true));
    m_pVornic->GetCommandManager()->PushCommand(command);
    SetModified(true);
}

QString CLitVornicAPI::GetHighlightedObject() const {
    return m_pVornic && m_pVornic->GetCurrentViewport()
               ? ActorText(m_pVornic->GetSelectionManager()->GetHighlightedActor())
               : QString();
}

void CLitVornicAPI::SetHighlightedObject(const QString& object) {
    if (!m_pVornic) return;
    CLitSelection::ObjectList named;
    const bool isSelection =
        object.contains(u"<CLitSelection") && object.contains(u"</CLitSelection>");
    // Text that holds a whole selection, or any text while GUIDs are in use, is read as a
    // selection. Otherwise it is tried as the identifier of one object, and then as a display
    // name, which several objects may share.
    if (GetUseGUID() || isSelection) {
        named = SelectionFromText(object, true)->GetList();
    } else {
        const CLitObjGlobalServer& server = *m_pVornic->GetObjGlobalServer();
        if (CLitModifiable* const target = server.FindModifiable(object))
            named.push_back(target);
        else
            server.CollectByDisplayName(object, named);
        // A name that fits nothing leaves the highlight as it is. An empty list from the branch
        // above goes on instead.
        if (named.empty()) return;
    }
    auto* const actor = GetFirst<CLitActor>(named);
    CLitKSelectionManager& selections = *m_pVornic->GetSelectionManager();
    // Scripts may name the same actor again and again; the views are redrawn only when it is
    // another one.
    if (actor != selections.GetHighlightedActor()) {
        selections.SetHoveredSensor(actor);
        m_pVornic->GetViewportManager()->RedrawAll(LIT_REDRAW_REPAINT);
    }
    SetModified(true);
}

QString CLitVornicAPI::GetInvertedSelection(const QString& selection) const {
    if (!m_pVornic) return {};
    // An empty text stands for the present selection, which is copied here.
    const LitRef<CLitSelection> excluded =
        selection.isEmpty()
            ? LitMake<CLitSelection>(*m_pVornic->GetSelectionManager()->GetSelection())
            : SelectionFromText(selection, true);
    LitActorList others;
    m_pVornic->GetSceneManager()->GetAllActors(others);
    std::erase_if(others, [&](CLitActor* actor) { return excluded->Contains(actor); });
    return SelectionText(*MakeSelection(others));
}

std::int32_t CLitVornicAPI::GetFamily(const QString& selection) const {
    // Zero means none, so the kinds are told one higher: kind 0 gives 1, kind 2 gives 3. Only the
    // first group of the selection is looked at, and it has to be a special actor. If several
    // families hold it, the lowest kind wins.
    constexpr std::int32_t NO_FAMILY = 0, FIRST_FAMILY = 1;
    if (!m_pVornic) return NO_FAMILY;
    auto* const group = FirstMemberOf<CLitKAssyGroup>(*SelectionFromText(selection, true));
    if (!group || !group->IsSpecialActor()) return NO_FAMILY;
    for (std::int32_t kind = 0; kind < LIT_FAMILY_COUNT; ++kind)
        if (const CLitFamily* const family = m_pVornic->GetSelectionManager()->FindFamily(kind);
            family && family->Contains(group))
            return FIRST_FAMILY + kind;
    return NO_FAMILY;
}

/*
 * Lets scripts link objects to a target and ask which objects are linked. Objects come in as
 * selection text, and the answers go out as such text too: they name linked objects, not the
 * targets of the links. Both questions go to the document's link manager, while a new link goes
 * through one command for all the named objects.
 */
#include "Products/activex/scripting/LitVornicAPI.h"

#include "engine/document/core/LitVornic.h"
#include "engine/measurements/tools/LitCmdChangeLinks.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/views/LitLinkManager.h"
#include "Fennix/values/LitLink.h"
#include "platform/DispatchTable.h"
#include "Products/activex/scripting/LitScriptObjects.h"

static const platform::MemberRegistrar<CLitVornicAPI> s_linkMembers([](auto& table) {
    using Api = CLitVornicAPI;
    table.method(134, "AddLink", &Api::AddLink, "strSelection", "strLink", "bAutoLink");
    table.method(156, "GetLinks", &Api::GetLinks, "strSelection");
    table.method(159, "GetAllLinks", &Api::GetAllLinks);
});

bool CLitVornicAPI::AddLink(const QString& selection, const QString& link, bool autoLink) {
    const LitRef<CLitSelection> parts = SelectionFromText(selection, true);
    if (!m_pVornic || parts->IsEmpty()) return false;
    PublishMoves(*m_pVornic);
    const auto command = LitMake<CLitCmdChangeLinks>(*m_pVornic);
    command->AddLinks(*parts, CLitLink(link, autoLink));
    PushChange(*m_pVornic, command);
    return true;
}

QString CLitVornicAPI::GetLinks(const QString& selection) const {
    const LitRef<CLitSelection> parts = SelectionFromText(selection, true);
    if (!m_pVornic || parts->IsEmpty()) return {};
    std::vector<CLitActor*> texts;
    // The answer names the texts that the link manager finds for the named actors; when it finds
    // none, an empty selection is written.
    m_pVornic->GetLinkManager()->GetLinkTextsOf(MembersOf<CLitActor>(*parts), texts);
    return SelectionText(*MakeSelection(texts));
}

QString CLitVornicAPI::GetAllLinks() const {
    if (!m_pVornic) return {};
    const auto linked = LitMake<CLitSelection>();
    for (const LitRef<CLitActor>& actor : m_pVornic->GetLinkManager()->GetLinkedActors())
        linked->Add(actor.get());
    return SelectionText(*linked);
}

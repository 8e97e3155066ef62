/*
 * Keeps what a plane is limited to and which planes it has replaced. Actors named one by one are
 * in m_cutActors, those still to be found wait as handles, and groups are looked up through an
 * actor's parents; m_bLimited tells an empty list from none. AffectsActor brings these together.
 * Replaced planes form chains, which CollectReplaced follows and AddReplaced keeps free of
 * circles. SaveXML writes both the limit and the replaced planes.
 */
#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "engine/storage/io/LitSaveContext.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/forms/LitXml.h"

#include <QStringList>

void CLitCuttingPlane::AddActor(CLitActor* actor) {
    // Tested before the limit is set: otherwise a null would turn a plane that cuts all into one
    // that cuts nothing.
    if (!actor || actor->IsCuttingPlane()) return;
    LimitToActors();
    if (m_cutActors.emplace(actor).second) MarkSectionsDirty();
}

void CLitCuttingPlane::AddActorHandle(const LitRef<CLitHandle>& handle) {
    if (!handle) return;
    LimitToActors();
    if (m_pendingActors.insert(handle).second) MarkSectionsDirty();
}

void CLitCuttingPlane::AddGroup(CLitAssyGroup& group) {
    LimitToActors();
    // A group that is gone may have left its address to this one. Assigning replaces its dead
    // handle, where a plain insert would keep it.
    m_cutGroups.insert_or_assign(&group, LitMake<CLitHandle>(&group));
    MarkSectionsDirty();
}

void CLitCuttingPlane::LimitToActors() {
    if (!std::exchange(m_bLimited, true)) MarkSectionsDirty();
}

// An empty list lifts the limit, as ClearActors does, so the plane then cuts all.
void CLitCuttingPlane::SetActors(const std::vector<CLitActor*>& actors) {
    ClearActors();
    for (CLitActor* const actor : actors)
        AddActor(actor);
}

void CLitCuttingPlane::ClearActors() {
    m_pendingActors.clear();
    m_cutActors.clear();
    m_cutGroups.clear();
    m_bLimited = false;
    MarkSectionsDirty();
}

// Gives false for an actor that is cut only through its group. The limit stays, so a plane that
// loses its last entry cuts nothing rather than all.
bool CLitCuttingPlane::RemoveActor(CLitActor* actor) {
    if (!actor || !GetActorSet().contains(LitRef(actor))) return false;
    const CLitLoadOnDemandManager* const loader =
        m_pVornic ? m_pVornic->GetLoadOnDemandManager() : nullptr;
    CLitObjGlobalServer* const server = GetObjectServer();
    if (server && loader && loader->IsActive())
        AddActorHandle(server->GetHandle(loader->GetObjectIdent(actor)));
    m_cutActors.erase(LitRef(actor));
    MarkSectionsDirty();
    return true;
}

const CLitCuttingPlane::ActorSet& CLitCuttingPlane::GetActorSet() const {
    if (m_pendingActors.empty()) return m_cutActors;
    std::vector<CLitActor*> loaded;
    CLitObjGlobalServer::ResolveHandles(m_pendingActors, loaded);
    // Only now does it show that a handle led to a cutting plane, which AddActor would have
    // refused.
    for (CLitActor* const actor : loaded)
        if (!actor->IsCuttingPlane()) m_cutActors.emplace(actor);
    return m_cutActors;
}

bool CLitCuttingPlane::ContainsActor(const CLitActor* actor) const {
    if (!actor) return false;
    if (GetActorSet().contains(LitRef(const_cast<CLitActor*>(actor)))) return true;
    if (m_cutGroups.empty() || actor->IsSpecialActor()) return false;
    // Parts of subgroups count too. The entry needs a live target, as the address of a group that
    // is gone may be in use again.
    for (const CLitAssyGroup* above = actor->GetParent(); above; above = above->GetParent())
        if (const auto group = m_cutGroups.find(above);
            group != m_cutGroups.end() && group->second->GetTarget())
            return true;
    return false;
}

bool CLitCuttingPlane::AffectsActor(const CLitActor* actor) const {
    return !actor || !m_bLimited || ContainsActor(actor);
}

std::vector<CLitCuttingPlane::Former> CLitCuttingPlane::CollectReplaced(bool all) const {
    std::vector<Former> planes = m_replaced;
    std::set<LitRef<CLitCuttingPlane>> known;
    for (const Former& former : planes)
        known.insert(former.m_plane);
    // The list grows while it is walked, hence the index and the copy of the entry, which
    // push_back may move. Known planes aren't added again, so the walk ends.
    for (std::size_t i = 0; i < planes.size(); ++i) {
        const Former former = planes[i];
        if (!all && former.m_plane->GetAssyRoot()) continue;
        // At rest only if each step on the way was: if A replaced B at rest and B replaced C
        // otherwise, A gets C as not at rest.
        for (const auto& [plane, atRest] : former.m_plane->m_replaced)
            if (known.insert(plane).second) planes.push_back({plane, atRest && former.m_bAtRest});
    }
    return planes;
}

std::vector<LitIClipPlane::Replaced> CLitCuttingPlane::GetReplaced() const {
    std::vector<Replaced> planes;
    for (const auto& [plane, atRest] : CollectReplaced(false))
        if (plane->GetAssyRoot()) planes.push_back({plane.get(), atRest});
    return planes;
}

void CLitCuttingPlane::AddReplaced(CLitCuttingPlane& plane, bool atRest) {
    // Refuses a plane that has itself replaced this one, directly or through others, as that would
    // close a circle.
    const std::vector<Former> before = plane.CollectReplaced(true);
    const bool isBefore = std::ranges::any_of(
        before, [this](const Former& former) { return former.m_plane.get() == this; });
    if (&plane != this && !isBefore) m_replaced.push_back({&plane, atRest});
}

// The same document gives the same file, wherever its objects lie in memory.
static void WriteIdentifiers(const platform::XmlElement& element, const char* name,
                             QStringList identifiers) {
    identifiers.sort();
    QString text;
    for (const QString& identifier : identifiers)
        text += identifier + u'#';
    XmlSetNodeText(XmlAppendElement(element, name), text);
}

void CLitCuttingPlane::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    if (!IsUpdateEnabled() || (context && !context->m_bAnnotations)) return;
    const platform::XmlElement element = WriteElement(parent, context);
    if (!element) return;
    QStringList identifiers;
    for (const LitRef<CLitActor>& actor : GetActorSet())
        identifiers += actor->GetIdent();
    // GetActorSet has just moved the loaded ones over. A handle without a target is saved by its
    // name, so the entry isn't lost while its actor is missing.
    for (const LitRef<CLitHandle>& handle : m_pendingActors)
        identifiers += handle->GetTarget() ? handle->GetTarget()->GetIdent() : handle->GetName();
    for (const auto& [address, group] : m_cutGroups)
        if (group->GetTarget()) identifiers += group->GetTarget()->GetIdent();
    // An empty list is written too: it tells a plane that cuts nothing from one without limits.
    if (m_bLimited) WriteIdentifiers(element, "ListActors", identifiers);
    QStringList replaced, replacedAtRest;
    for (const auto& [plane, atRest] : GetReplaced())
        (atRest ? replacedAtRest : replaced) += plane->GetIdent();
    if (!replaced.isEmpty()) WriteIdentifiers(element, "ListReplaced", replaced);
    if (!replacedAtRest.isEmpty()) WriteIdentifiers(element, "ListReplacedAtRest", replacedAtRest);
}

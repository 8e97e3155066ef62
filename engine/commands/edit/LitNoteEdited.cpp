/*
 * Notes edits made below or in groups for which LitEditedProducts::IsProduct holds, in one of two
 * ways. A change to a node hands that node to KeepFormer; a change to the content, or to something
 * that such a group has brought, runs a command that cuts the reference to the other document.
 * Both walk up the tree, and both get their LitEditedProducts from FindEditedProducts, whose null,
 * as while an undo runs, makes them do nothing.
 */
#include "engine/commands/edit/LitNoteEdited.h"

#include "engine/commands/edit/LitCmdChangeSelectionGroups.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitEditedProducts.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/storage/io/LitIOManager.h"

namespace {

/// Groups that stand for another document, or hold a copy that may be linked to it again, are
/// stored in full. Undone together with the edit that has made the difference.
class CLitCmdStoreInFull : public CLitCommand {
public:
    // Reads reference, path and content at once, since Apply clears the reference: the command
    // must be made before anything else changes them.
    CLitCmdStoreInFull(CLitVornic& core, const std::vector<CLitAssyGroup*>& groups) : m_core(core) {
        for (CLitAssyGroup* const group : groups)
            m_entries.push_back({group, group->GetInstanceOfPath(),
                                 group->GetAbsoluteInstanceOfPath(), group->IsInstanceResolved(),
                                 group->GetInstanceContent()});
    }

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdStoreInFull); }

    bool Apply() override {
        CLitIOManager* const io = m_core.GetIOManager();
        for (const auto& [group, reference, path, isResolved, content] : m_entries) {
            m_core.GetLoadOnDemandManager()->GetEditedProducts().SetCopyChanged(*group,
                                                                                !m_bSwapped);
            // A copy without a reference has only its mark to switch; there is no link to cut or
            // to put back.
            if (reference.isEmpty()) continue;
            if (m_bSwapped) {
                group->SetInstance(reference, path, isResolved, true);
                group->SetInstanceContent(content);
            } else {
                group->SetInstance(QString(), QString(), false, true);
            }
            if (io) io->SetTakenIn(*group, m_bSwapped ? QString() : path);
        }
        return true;
    }
    // Only turns the direction, the next Apply does the work: the first one cuts the references,
    // after one Swap they are put back, after two they are cut again.
    bool Swap() override {
        m_bSwapped = !m_bSwapped;
        return true;
    }
    void Capture() override {}

private:
    struct Entry {
        LitRef<CLitAssyGroup> m_group;
        QString m_reference;
        QString m_path;
        bool m_bResolved;
        QSet<QString> m_content;
    };

    CLitVornic& m_core;
    std::vector<Entry> m_entries;
    bool m_bSwapped = false;
};

/// An undo changes by itself how they are stored.
LitEditedProducts* FindEditedProducts(const CLitVornic* core) {
    const CLitCommandManager* const history = core ? core->GetCommandManager() : nullptr;
    CLitLoadOnDemandManager* const demand = core ? core->GetLoadOnDemandManager() : nullptr;
    return demand && history && !history->IsUndoing() ? &demand->GetEditedProducts() : nullptr;
}

} // namespace

void LitNoteEditing(CLitModifiable& object, const std::vector<std::int32_t>& ids) {
    auto* const node = dynamic_cast<CLitAssyNode*>(&object);
    const auto* const owned = dynamic_cast<const CLitVornicHandler*>(&object);
    LitEditedProducts* const products =
        node && owned ? FindEditedProducts(owned->GetVornic()) : nullptr;
    if (!products) return;
    bool isInProduct = false;
    // Begins with the parent, as a change to a product's own values concerns the products around
    // it, not itself.
    for (const CLitAssyGroup* above = node->GetParent(); above; above = above->GetParent()) {
        // Its content is just coming.
        if (!above->IsInstanceLoaded()) return;
        isInProduct |= products->IsProduct(*above);
    }
    if (isInProduct) products->KeepFormer(*node, ids);
}

// Nodes are judged by where they lie in the tree; all else has no place there and is looked for by
// name.
void LitNoteEdited(CLitModifiable& object) {
    if (dynamic_cast<const CLitAssyNode*>(&object)) return LitNoteEditing(object);
    if (const auto* const owned = dynamic_cast<const CLitVornicHandler*>(&object))
        LitNoteEdited(owned->GetVornic(), object.CLitObject::GetName());
}

void LitNoteEditedContent(CLitAssyGroup& group) {
    const CLitKAssyGroup* const owner = group.AsKGroup();
    CLitVornic* const core = owner ? owner->GetVornic() : nullptr;
    LitEditedProducts* const products = FindEditedProducts(core);
    if (!products) return;
    std::vector<CLitAssyGroup*> changed;
    // Begins with the group itself and doesn't stop at the first product: if P lies in Q, a new
    // child in P makes both differ from their documents, so one command stores both in full.
    for (CLitAssyGroup* above = &group; above; above = above->GetParent()) {
        if (!products->IsProduct(*above)) continue;
        // Its content is just coming.
        if (!above->IsInstanceLoaded()) return;
        changed.push_back(above);
    }
    if (!changed.empty()) LitChainOrApply(*core, LitMake<CLitCmdStoreInFull>(*core, changed));
}

void LitNoteEdited(const CLitVornic* core, const QString& name) {
    const CLitAObjGlobalServer* const server = core ? core->GetObjGlobalServer() : nullptr;
    const LitEditedProducts* const products = FindEditedProducts(core);
    if (!server || !products || !core->GetSceneManager()) return;
    // Saves the walk through the whole tree for names that no other document has brought.
    if (!server->IsNameOfInstance(name) && !products->IsNameOfCopy(name)) return;
    std::vector<CLitAssyNode*> nodes;
    core->GetSceneManager()->GetAssyRoot()->CollectNodes(nodes);
    // The first group that has brought the name is enough, since LitNoteEditedContent goes on to
    // the products above it.
    for (CLitAssyNode* const node : nodes)
        if (CLitAssyGroup* const group = node->AsGroup();
            group && products->HasBrought(*group, name))
            return LitNoteEditedContent(*group);
}

#include "engine/commands/edit/LitNoteEdited.h"

#include "engine/commands/edit/LitCmdChangeSelectionGroups.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/history/LitIRepeatable.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitEditedProducts.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/storage/io/LitIOManager.h"

#include <algorithm>

namespace {

/// How groups that stand for another document are stored. Undone together with the edit that has
/// made the difference.
class CLitCmdStoreProducts : public CLitCommand, public LitIRepeatable {
public:
    enum class Way {
        BY_REFERENCE,
        /// In full, unless the objects in it get their former values again.
        WHILE_EDITED,
        IN_FULL
    };

    CLitCmdStoreProducts(CLitVornic& core, LitEditedProducts& products,
                         const std::vector<CLitAssyGroup*>& groups, Way way)
        : m_core(core), m_products(products) {
        for (CLitAssyGroup* const group : groups) {
            const LitInstanceReference* const former = products.FindReference(*group);
            m_entries.push_back({group, former ? *former : LitInstanceReference(*group), way,
                                 former ? Way::WHILE_EDITED : Way::BY_REFERENCE});
        }
    }

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdStoreProducts); }

    bool Apply() override {
        CLitIOManager* const io = m_core.GetIOManager();
        for (const auto& [group, reference, way, former] : m_entries) {
            m_products.SetReference(*group, way == Way::WHILE_EDITED ? &reference : nullptr);
            const bool refers = way == Way::BY_REFERENCE;
            if (!refers && former != Way::BY_REFERENCE) continue;
            if (refers)
                reference.Apply(*group);
            else
                group->SetInstance(QString(), QString(), false, true);
            if (io) io->SetTakenIn(*group, refers ? QString() : reference.m_resolvedPath);
        }
        return true;
    }
    bool Swap() override {
        for (Entry& entry : m_entries)
            std::swap(entry.m_way, entry.m_former);
        return true;
    }
    void Capture() override {}
    bool Absorb(CLitCommand& later) override {
        const auto* const other = dynamic_cast<const CLitCmdStoreProducts*>(&later);
        if (!other) return false;
        for (const Entry& entry : other->m_entries) {
            const auto own = std::ranges::find(m_entries, entry.m_group, &Entry::m_group);
            if (own == m_entries.end())
                m_entries.push_back(entry);
            else
                own->m_way = entry.m_way;
        }
        return true;
    }

private:
    struct Entry {
        LitRef<CLitAssyGroup> m_group;
        LitInstanceReference m_reference;
        Way m_way;
        Way m_former;
    };

    CLitVornic& m_core;
    LitEditedProducts& m_products;
    std::vector<Entry> m_entries;
};

using Way = CLitCmdStoreProducts::Way;

LitEditedProducts* FindEditedProducts(const CLitVornic* core) {
    // An undo changes by itself how they are stored.
    const CLitCommandManager* const history = core ? core->GetCommandManager() : nullptr;
    CLitLoadOnDemandManager* const demand = core ? core->GetLoadOnDemandManager() : nullptr;
    return demand && history && !history->IsUndoing() ? &demand->GetEditedProducts() : nullptr;
}

void StoreInFull(CLitAssyGroup& group, Way way) {
    const CLitKAssyGroup* const owner = group.AsKGroup();
    CLitVornic* const core = owner ? owner->GetVornic() : nullptr;
    LitEditedProducts* const products = FindEditedProducts(core);
    if (!products) return;
    std::vector<CLitAssyGroup*> changed;
    for (CLitAssyGroup* above = &group; above; above = above->GetParent()) {
        const bool isMoreEdited = way == Way::IN_FULL && products->FindReference(*above);
        if (above->GetInstanceOfPath().isEmpty() && !isMoreEdited) continue;
        // Its content is just coming.
        if (!above->IsInstanceLoaded()) return;
        changed.push_back(above);
    }
    if (!changed.empty())
        LitChainOrApply(*core, LitMake<CLitCmdStoreProducts>(*core, *products, changed, way));
}

} // namespace

void LitNoteEditing(CLitModifiable& object, const std::vector<std::int32_t>& ids) {
    auto* const node = dynamic_cast<CLitAssyNode*>(&object);
    const auto* const owned = dynamic_cast<const CLitVornicHandler*>(&object);
    LitEditedProducts* const products =
        node && owned ? FindEditedProducts(owned->GetVornic()) : nullptr;
    if (!products) return;
    bool isInProduct = false;
    for (CLitAssyGroup* above = node->GetParent(); above; above = above->GetParent()) {
        if (!above->IsInstanceLoaded()) return;
        isInProduct |= !above->GetInstanceOfPath().isEmpty() || products->FindReference(*above);
    }
    if (isInProduct) products->KeepFormer(*node, ids);
}

void LitNoteEditedContent(CLitAssyGroup& group) { StoreInFull(group, Way::IN_FULL); }

void LitNoteEdited(CLitModifiable& object) {
    auto* const node = dynamic_cast<CLitAssyNode*>(&object);
    const auto* const owned = dynamic_cast<const CLitVornicHandler*>(&object);
    if (!node && owned) LitNoteEdited(owned->GetVornic(), object.CLitObject::GetName());
    if (!node || !node->GetParent()) return;
    const LitEditedProducts* const products =
        owned ? FindEditedProducts(owned->GetVornic()) : nullptr;
    const bool canComeBack = products && products->HasFormer(*node);
    StoreInFull(*node->GetParent(), canComeBack ? Way::WHILE_EDITED : Way::IN_FULL);
}

void LitNoteRestored(CLitVornic* core) {
    LitEditedProducts* const products = FindEditedProducts(core);
    if (!products) return;
    if (const std::vector<CLitAssyGroup*> groups = products->ListUnchanged(); !groups.empty())
        LitChainOrApply(*core,
                        LitMake<CLitCmdStoreProducts>(*core, *products, groups, Way::BY_REFERENCE));
}

void LitNoteRestored(const CLitModifiable& object) {
    if (const auto* const owned = dynamic_cast<const CLitVornicHandler*>(&object))
        LitNoteRestored(owned->GetVornic());
}

void LitNoteEdited(const CLitVornic* core, const QString& name) {
    const CLitAObjGlobalServer* const server = core ? core->GetObjGlobalServer() : nullptr;
    if (!server || !server->IsNameOfInstance(name) || !core->GetSceneManager()) return;
    const LitEditedProducts* const products = FindEditedProducts(core);
    if (!products) return;
    const auto hasBrought = [&](const CLitAssyGroup& group) {
        const LitInstanceReference* const former = products->FindReference(group);
        return (former ? former->m_content : group.GetInstanceContent()).contains(name);
    };
    std::vector<CLitAssyNode*> nodes;
    core->GetSceneManager()->GetAssyRoot()->CollectNodes(nodes);
    for (CLitAssyNode* const node : nodes)
        if (CLitAssyGroup* const group = node->AsGroup(); group && hasBrought(*group))
            return LitNoteEditedContent(*group);
}

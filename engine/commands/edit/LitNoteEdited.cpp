#include "engine/commands/edit/LitNoteEdited.h"

#include "engine/commands/edit/LitCmdChangeSelectionGroups.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/storage/io/LitIOManager.h"

namespace {

/// Undone together with the edit that has made the difference.
class CLitCmdStoreInFull : public CLitCommand {
public:
    CLitCmdStoreInFull(CLitVornic* core, const std::vector<CLitAssyGroup*>& groups)
        : m_pVornic(core) {
        for (CLitAssyGroup* const group : groups)
            m_references.push_back({group, group->GetInstanceOfPath(),
                                    group->GetAbsoluteInstanceOfPath(), group->IsInstanceResolved(),
                                    group->GetInstanceContent()});
    }

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdStoreInFull); }

    bool Apply() override {
        for (const Reference& reference : m_references) {
            if (m_bSwapped) {
                reference.m_group->SetInstance(reference.m_reference, reference.m_resolvedPath,
                                               reference.m_bResolved, true);
                reference.m_group->SetInstanceContent(reference.m_content);
            } else {
                reference.m_group->SetInstance(QString(), QString(), false, true);
            }
            if (CLitIOManager* const io = m_pVornic->GetIOManager())
                io->SetTakenIn(*reference.m_group,
                               m_bSwapped ? QString() : reference.m_resolvedPath);
        }
        return true;
    }
    bool Swap() override {
        m_bSwapped = !m_bSwapped;
        return true;
    }
    void Capture() override {}

private:
    struct Reference {
        LitRef<CLitAssyGroup> m_group;
        QString m_reference;
        QString m_resolvedPath;
        bool m_bResolved;
        QSet<QString> m_content;
    };

    CLitVornic* m_pVornic; // not owned
    std::vector<Reference> m_references;
    bool m_bSwapped = false;
};

} // namespace

void LitNoteEditedContent(CLitAssyGroup& group) {
    std::vector<CLitAssyGroup*> changed;
    for (CLitAssyGroup* above = &group; above; above = above->GetParent()) {
        if (above->GetInstanceOfPath().isEmpty()) continue;
        // Its content is just coming.
        if (!above->IsInstanceLoaded()) return;
        changed.push_back(above);
    }
    const CLitKAssyGroup* const document = changed.empty() ? nullptr : changed.back()->AsKGroup();
    CLitVornic* const core = document ? document->GetVornic() : nullptr;
    // An undo brings the references back, too.
    if (!core || !core->GetCommandManager() || core->GetCommandManager()->IsUndoing()) return;
    LitChainOrApply(*core, LitMake<CLitCmdStoreInFull>(core, changed));
}

void LitNoteEdited(const CLitModifiable& object) {
    const auto* const node = dynamic_cast<const CLitAssyNode*>(&object);
    if (node && node->GetParent()) LitNoteEditedContent(*node->GetParent());
    const auto* const owned = dynamic_cast<const CLitVornicHandler*>(&object);
    if (!node && owned) LitNoteEdited(owned->GetVornic(), object.CLitObject::GetName());
}

void LitNoteEdited(const CLitVornic* core, const QString& name) {
    const CLitAObjGlobalServer* const server = core ? core->GetObjGlobalServer() : nullptr;
    if (!server || !server->IsNameOfInstance(name) || !core->GetSceneManager()) return;
    std::vector<CLitAssyNode*> nodes;
    core->GetSceneManager()->GetAssyRoot()->CollectNodes(nodes);
    for (CLitAssyNode* const node : nodes)
        if (CLitAssyGroup* const group = node->AsGroup();
            group && group->GetInstanceContent().contains(name))
            return LitNoteEditedContent(*group);
}

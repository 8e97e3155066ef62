#include "Products/activex/scripting/LitVornicAPI.h"

#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitKCmdChangeAssy.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/scene/group/LitDummy.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitRemoval.h"
#include "platform/DispatchTable.h"
#include "Products/activex/scripting/LitScriptObjects.h"

#include <QFileInfo>

static const platform::MemberRegistrar<CLitVornicAPI> s_treeEditMembers([](auto& table) {
    using Api = CLitVornicAPI;
    table.method(152, "Remove", &Api::Remove, "strSelection");
    table.method(196, "AddProductIn", &Api::AddProductIn, "strFilename", "strNetGuid");
    table.method(232, "AddProductIn2", &Api::AddProductIn2, "strFilename", "strNetGuidToAttach",
                 "strInstanceGuid");
    table.method(233, "RemoveProductNodes", &Api::RemoveProductNodes, "strSelection");
    table.method(252, "CreateAssyGroup", &Api::CreateAssyGroup, "strSelection");
    table.method(253, "CreateDummyObject", &Api::CreateDummyObject, "strSelection");
    table.method(254, "ChangeParent", &Api::ChangeParent, "strSelection", "strSelectionNewParent");
    table.method(255, "ReplaceGeometry", &Api::ReplaceGeometry, "strFilename", "strNetGUIDSource",
                 "strSelectionDest");
});

namespace {

constexpr QStringView ROOT = u"-1";

/// The first member if it is of that class, else null.
template <class T>
T* GetFirst(const CLitSelection& selection) {
    const CLitSelection::ObjectList objects = selection.GetList();
    return objects.empty() ? nullptr : dynamic_cast<T*>(objects.front());
}

/// Null when nothing is named that can hold nodes.
CLitAssyGroup* FindParentOfNew(const CLitVornicAPI& api, const QString& selection) {
    if (!api.GetVornic()) return nullptr;
    if (selection == ROOT) return api.GetVornic()->GetSceneManager()->GetAssyRoot();
    return GetFirst<CLitAssyGroup>(*api.SelectionFromText(selection, true));
}

/// The actor at that path in another document, which is loaded without being shown.
LitRef<CLitActorMesh> LoadMesh(CLitVornic& other, const QString& file, const QString& path,
                               const QStringList& passwords) {
    other.SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
    for (const QString& password : passwords)
        other.GetIOManager()->AddKnownPassword(password);
    CLitSceneManager& scene = *other.GetSceneManager();
    scene.QueueModel(file);
    scene.UpdateScene();
    if (!scene.GetAssyRoot() || !scene.GetAssyRoot()->HasChildren()) return nullptr;
    return dynamic_cast<CLitActorMesh*>(scene.FindNodeByPath(path));
}

} // namespace

bool CLitVornicAPI::Remove(const QString& selection) {
    const LitRef<CLitSelection> named = SelectionFromText(selection, true);
    if (!m_pVornic || named->IsEmpty()) return false;
    const auto command = LitMake<CLitCmdComposite>();
    LitAddRemoval(*command, *m_pVornic, MembersOf<CLitAssyNode>(*named));
    if (!command->GetCommands().empty()) PushChange(*m_pVornic, command);
    return true;
}

bool CLitVornicAPI::RemoveProductNodes(const QString& selection) { return Remove(selection); }

QString CLitVornicAPI::CreateAssyGroup(const QString& selection) {
    CLitAssyGroup* const parent = FindParentOfNew(*this, selection);
    if (!parent) return {};
    const auto group = LitMake<CLitKAssyGroup>(m_pVornic);
    const LitRef<CLitSelection> created = MakeSelection(std::vector{group.get()});
    const auto command = LitMake<CLitKCmdChangeAssy>(m_pVornic);
    command->MoveActors(*created, parent);
    if (!command->HasMoves()) return {};
    PushChange(*m_pVornic, command);
    group->CaptureNeutralSet();
    return SelectionText(*created);
}

QString CLitVornicAPI::CreateDummyObject(const QString& selection) {
    static int s_nNext = 0;
    CLitAssyGroup* const parent = FindParentOfNew(*this, selection);
    if (!parent) return {};
    const auto dummy = LitMake<CLitDummy>(m_pVornic);
    dummy->SetDisplayName(QStringLiteral("_Dummy %1").arg(s_nNext++));
    dummy->CaptureNeutralSet();
    const auto command = LitMake<CLitCmdChangeActors>(m_pVornic);
    if (command->AddActor(dummy.get(), parent) != CLitCmdChangeActors::LIT_DONE) return {};
    PushChange(*m_pVornic, command);
    return ActorText(dummy.get());
}

bool CLitVornicAPI::ChangeParent(const QString& selection, const QString& newParent) {
    CLitAssyGroup* const parent = GetFirst<CLitAssyGroup>(*SelectionFromText(newParent, true));
    const LitRef<CLitSelection> moved = SelectionFromText(selection, true);
    if (!m_pVornic || !parent || moved->IsEmpty()) return false;
    PublishMoves(*m_pVornic);
    const auto command = LitMake<CLitKCmdChangeAssy>(m_pVornic);
    command->MoveActors(*moved, parent);
    PushChange(*m_pVornic, command);
    return true;
}

bool CLitVornicAPI::ReplaceGeometry(const QString& name, const QString& sourceNetGuid,
                                    const QString& destination) {
    const QString path = FetchFile(name);
    auto* const replaced = GetFirst<CLitActorMesh>(*SelectionFromText(destination, true));
    if (!m_pVornic || !replaced || !QFileInfo(path).isFile()) return false;
    const auto other = LitMake<CLitVornic>();
    const LitRef<CLitActorMesh> source =
        LoadMesh(*other, path, sourceNetGuid, m_pVornic->GetIOManager()->GetKnownPasswords());
    if (!CLitSceneManager::SwapMeshGeometry(replaced, source.get())) return false;
    OnDocumentChanged();
    // The part's outline went with its former shape, and the worker that makes outlines has
    // stopped.
    if (m_pVornic->GetCurrentViewport()) m_pVornic->GetViewportManager()->RefreshOutlines();
    return true;
}

bool CLitVornicAPI::AddProductIn(const QString& name, const QString& netGuid) {
    return AddProductIn2(name, netGuid, QString());
}

bool CLitVornicAPI::AddProductIn2(const QString& name, const QString& parentNetGuid,
                                  const QString& instanceGuid) {
    const QString path = FetchFile(name);
    if (!m_pVornic || !QFileInfo(path).isFile()) return false;
    CLitSceneManager& scene = *m_pVornic->GetSceneManager();
    CLitAssyNode* const node =
        parentNetGuid == ROOT ? scene.GetAssyRoot() : scene.FindNodeByPath(parentNetGuid);
    CLitAssyGroup* const parent = node ? node->AsGroup() : nullptr;
    if (!parent || !scene.InsertProduct(path, parent, instanceGuid, true)) return false;
    m_pVornic->GetIOManager()->GetFileOrigins().AddChosen(path);
    return true;
}

/*
 * Loads the files that groups of the assembly, or the objects shown in a view, refer to. A change
 * is a list to load and a list to unload. Capture derives the opposite change and has to run
 * before Apply, while it can still be told what is missing. Swap only exchanges the two changes;
 * the next Apply carries out the one that is then in force. With a view set, Apply also collects
 * the paths that the view shows and loads in passes, since a file read in one pass can reveal what
 * the next has to read.
 */
#include "engine/commands/edit/LitCmdLoadOnDemand.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/group/LitMissingContent.h"
#include "engine/storage/io/LitFileErrors.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"

namespace {

std::vector<CLitKAssyGroup*> List(const std::vector<LitRef<CLitKAssyGroup>>& groups) {
    std::vector<CLitKAssyGroup*> list;
    for (const LitRef<CLitKAssyGroup>& group : groups)
        list.push_back(group.get());
    return list;
}

bool IsMissing(CLitKAssyGroup& group) {
    const CLitActor* const actor = group.AsActor();
    return !group.IsInstanceLoaded() ||
           (actor && !actor->GetGeode() && !actor->GetExternalReference().isEmpty());
}

/// Appends the groups on the way to a path that stand for files that haven't been read, or found.
void CollectUnread(const CLitLoadOnDemandManager& manager, const CLitAssyGroup& root,
                   const QString& path, std::set<CLitKAssyGroup*>& groups) {
    // The walk goes on to the top, so unread files above the node are found as well. Groups for
    // which loading has failed are left out.
    for (CLitAssyNode* node = root.FindOrAwait(path); node; node = node->GetParent()) {
        CLitKAssyGroup* const group = node->AsKGroup();
        if (group && !group->GetInstanceOfPath().isEmpty() &&
            (!group->IsInstanceLoaded() || LitLacksContent(*group)) && !manager.HasFailed(*group))
            groups.insert(group);
    }
}

/// How the manager loads for a view, which shows the parts itself.
class ViewLoad {
public:
    // Each exchange returns the former setting, which the destructor puts back however LoadForView
    // is left.
    explicit ViewLoad(CLitLoadOnDemandManager& manager)
        : m_manager(manager),
          m_bHeadOnly(std::exchange(manager.m_bHeadOnly, true)),
          m_bShowLoaded(std::exchange(manager.m_bShowLoaded, false)) {}
    ViewLoad(const ViewLoad&) = delete;
    ViewLoad& operator=(const ViewLoad&) = delete;
    ~ViewLoad() {
        m_manager.m_bHeadOnly = m_bHeadOnly;
        m_manager.m_bShowLoaded = m_bShowLoaded;
        m_manager.m_prefixPaths.clear();
        m_manager.m_neededPaths.clear();
    }

    void Need(const QString& path) {
        m_manager.m_neededPaths.insert(path);
        // Enters the path and each shorter one that ends before a dot: "1.2.3" gives "1.2.3",
        // "1.2" and "1", after which lastIndexOf returns -1 and the loop ends. A prefix that is
        // there already was entered together with its own shorter ones, so the rest can be
        // skipped.
        for (qsizetype end = path.size(); end > 0; end = path.lastIndexOf(u'.', end - 1))
            if (!m_manager.m_prefixPaths.insert(path.left(end)).second) return;
    }

private:
    CLitLoadOnDemandManager& m_manager;
    bool m_bHeadOnly;
    bool m_bShowLoaded;
};

} // namespace

CLitCmdLoadOnDemand::CLitCmdLoadOnDemand(CLitLoadOnDemandManager* manager) : m_pManager(manager) {}

CLitCmdLoadOnDemand::~CLitCmdLoadOnDemand() = default;

std::size_t CLitCmdLoadOnDemand::GetMemoryUsage() const {
    std::size_t count = 0;
    for (const Change* const change : {&m_target, &m_before})
        count += change->m_load.capacity() + change->m_unload.capacity();
    return count * sizeof(Groups::value_type);
}

void CLitCmdLoadOnDemand::AddGroupToLoad(CLitKAssyGroup* group) {
    if (group) m_target.m_load.emplace_back(group);
}

void CLitCmdLoadOnDemand::AddGroupsToLoad(const std::set<LitRef<CLitModifiable>>& objects) {
    for (const LitRef<CLitModifiable>& object : objects)
        AddGroupToLoad(dynamic_cast<CLitKAssyGroup*>(object.get()));
}

bool CLitCmdLoadOnDemand::Apply() {
    if (!m_pManager || !m_pManager->GetVornic()) return false;
    if (!m_target.m_load.empty()) m_pManager->LoadGroups(List(m_target.m_load));
    if (!m_target.m_unload.empty()) m_pManager->UnloadGroups(List(m_target.m_unload), false);
    if (m_view) LoadForView();
    return true;
}

void CLitCmdLoadOnDemand::LoadForView() {
    CLitSceneManager* const scene = m_pManager->GetVornic()->GetSceneManager();
    CLitKAssyRoot* const root = scene ? scene->GetAssyRoot() : nullptr;
    if (!root) return;
    m_pManager->ForgetChangedFailures();
    std::vector<QString> paths;
    LitActorList actors;
    for (const std::int32_t state : {LIT_MODE_SHOWN, LIT_MODE_GHOSTED}) {
        const CLitView::State& shown = m_view->GetActorState(state, true);
        // A handle without a target has only its name to tell which path it stands for.
        for (const LitRef<CLitHandle>& handle : shown.m_handles)
            paths.push_back(handle->GetTarget() ? handle->GetTarget()->GetIdent()
                                                : handle->GetName());
        for (const LitRef<CLitKAssyGroup>& group : shown.m_objects.GetAll()) {
            if (!IsMissing(*group) && !group->HasUnloadedContent()) continue;
            paths.push_back(group->GetIdent());
            group->CollectActors(actors);
        }
    }
    if (paths.empty()) return;

    const LitFileErrorScope errors(*m_pManager->GetVornic());
    ViewLoad load(*m_pManager);
    // What a file refers to is known when it has been read.
    std::set<CLitKAssyGroup*> tried;
    for (;;) {
        std::set<CLitKAssyGroup*> groups;
        for (const QString& path : paths)
            CollectUnread(*m_pManager, *root, path, groups);
        // Each group is tried once, whether its file could be read or not, and this is what ends
        // the loop. If the first pass tries A and B and the second finds A and C, only C is
        // loaded; a third pass that finds A and C again is left with nothing and stops.
        std::erase_if(groups, [&](CLitKAssyGroup* group) { return !tried.insert(group).second; });
        if (groups.empty()) break;
        // A file is read once: the next view may show what this one doesn't.
        for (const CLitKAssyGroup* const group : groups)
            load.Need(group->GetIdent());
        m_pManager->LoadGroups({groups.begin(), groups.end()});
    }
    m_pManager->LoadForView(actors);
    scene->UpdateActors(root);
    scene->RefreshScene();
}

bool CLitCmdLoadOnDemand::Swap() {
    std::swap(m_target, m_before);
    return true;
}

void CLitCmdLoadOnDemand::Capture() {
    // What is to be unloaded now is to be loaded again later, so it moves to the first list.
    m_before = {m_target.m_unload, {}};
    // Only what is missing at this moment goes on the list to unload. Parts below the groups that
    // are loaded already stay out of it, so undoing leaves them alone.
    std::vector<CLitAssyNode*> nodes;
    for (const LitRef<CLitKAssyGroup>& group : m_target.m_load)
        group->CollectNodes(nodes);
    for (CLitAssyNode* const node : nodes)
        if (CLitKAssyGroup* const group = node->AsKGroup(); group && IsMissing(*group))
            m_before.m_unload.emplace_back(group);
}

// Select All and hiding all of 100,000 parts, with the assembly tree shown and with its pane
// closed.

#include "benchmarks/engine/GeneratedDocument.h"
#include "benchmarks/engine/GzipFloor.h"
#include "benchmarks/support/Bench.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitUICommands.h"
#include "gui/panels/trees/LitAssemblyTreeCtrl.h"
#include "gui/player/LitDiapoBar.h"
#include "gui/player/LitPWFrameWnd.h"

#include <QCoreApplication>

namespace {

/// The pane on a document without geometry and without a 3D view, so that no drawing hides what the
/// tree costs.
class TreePane {
public:
    TreePane() {
        constexpr int GROUPS = 2'000, PARTS_A_GROUP = 50;
        std::vector<CLitAssyNode*> branches;
        for (int i = 0; i < GROUPS; ++i) {
            const auto group = LitMake<CLitKAssyGroup>(m_core.get());
            Add(*group, *m_core->GetSceneManager()->GetAssyRoot(), i);
            for (int part = 0; part < PARTS_A_GROUP; ++part)
                Add(*LitMake<CLitActorMesh>(m_core.get()), *group, i * PARTS_A_GROUP + part);
            branches.push_back(group.get());
        }
        LitActorList actors;
        m_core->GetSceneManager()->TakeIn(branches, actors);
        m_pane.Create();
        m_pane.ActivateTab(CLitPWFrameWnd::LIT_TAB_ASSEMBLY);
        m_pane.resize(300, 900);
    }

    /// Everything is visible, nothing selected, and the closed pane hasn't listed anything yet.
    void Prepare() {
        m_pane.hide();
        CLitCommandManager& history = *m_core->GetCommandManager();
        while (history.CanUndo())
            history.Undo();
        history.ClearHistory();
        m_pane.SetTreesVornic(m_core.get());
        QCoreApplication::processEvents();
    }

    void SelectAndHide(bool withPane) {
        m_pane.setVisible(withPane);
        Paint();
        m_core->GetSelectionManager()->SelectAll();
        Paint();
        CLitUICommands(nullptr, m_core.get()).SetSelectionVisibility(LIT_MODE_HIDDEN);
        Paint();
        bench::require(m_core->GetViewportManager()->GetVisibilityCount(LIT_MODE_HIDDEN) >= 100'000,
                       "the parts weren't hidden");
    }

private:
    static void Add(CLitKAssyGroup& node, CLitAssyGroup& parent, int number) {
        const QString name = QStringLiteral("Node %1").arg(number);
        node.SetName(name);
        node.SetDisplayName(name);
        parent.AddChild(&node);
    }

    // Without waiting for the window manager to map the window.
    void Paint() {
        QCoreApplication::processEvents();
        if (m_pane.isVisible()) m_pane.grab();
    }

    const LitRef<CLitVornic> m_core = bench::makeCore();
    CLitDiapoBar m_pane;
};

const bench::Benchmark s_treeSelect("tree.select", 1.5, [] {
    // Its window can't outlive the application, so it is left to the end of the process.
    static TreePane* const pane = new TreePane;
    return bench::Comparison{[] { pane->SelectAndHide(true); }, [] { pane->SelectAndHide(false); },
                             [] { pane->Prepare(); }};
});

} // namespace

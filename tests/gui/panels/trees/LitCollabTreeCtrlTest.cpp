/*
 * Checks the tree that lists annotations by family. Each test puts an annotation on a part through
 * the undo history, selects it, then acts on the tree as a user would and reads back its rows, the
 * selection or what is visible. The first test also builds an assembly tree over the same document
 * to show that the annotation stays out of it.
 */
#include "gui/panels/trees/LitCollabTreeCtrl.h"

#include "engine/annotations/text/LitText.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/drawn/LitPub.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "gui/panels/trees/LitAssemblyTreeCtrl.h"
#include "tests/gui/panels/trees/DocumentTreeFixture.h"

namespace {

// Reports both kinds at once, so the tree has an annotation to list while the test needs no
// concrete annotation class.
class TreeTestNote : public CLitPub {
public:
    using CLitPub::CLitPub;
    std::uint32_t GetKinds() const override { return LIT_KIND_PUBLICATION | LIT_KIND_ANNOTATION; }
};

using LitCollabTreeCtrlTest = DocumentTreeTest<CLitCollabTreeCtrl>;

TEST_F(LitCollabTreeCtrlTest, an_annotation_is_listed_in_its_family_and_not_in_the_assembly) {
    const auto note = LitMake<TreeTestNote>(m_core.get());
    note->SetName(QStringLiteral("Note"));
    note->SetDisplayName("Note");
    const auto add = LitMake<CLitCmdChangeActors>(m_core.get());
    add->AddActor(note.get(), &Node("Lid"));
    History().PushCommand(add);
    Selecting().Select(note.get());
    EXPECT_EQ(Below("Annotations"), "Note*");
    EXPECT_EQ(m_tree.currentIndex(), Find("Note"));

    Click(Find("Annotations"), {}, Part::CHECK_BOX);
    EXPECT_FALSE(note->IsVisible());

    // The part that carries the hidden note is neither a branch nor partly hidden.
    CLitAssemblyTreeCtrl assembly;
    assembly.SetVornic(m_core.get());
    assembly.Update(0);
    const QModelIndex lid = assembly.FindFirstItem(&Node("Lid"));
    EXPECT_FALSE(assembly.model()->hasChildren(lid));
    EXPECT_EQ(lid.data(Qt::CheckStateRole), Qt::Checked);
    // The undoing below changes the document while this local tree still exists, so the tree is
    // detached first.
    assembly.SetVornic(nullptr);

    // The loop makes the test independent of how many commands the click on the check box added.
    while (History().CanUndo())
        History().Undo();
    EXPECT_EQ(Below("Annotations"), "");
}

TEST_F(LitCollabTreeCtrlTest, what_any_of_the_keys_cuts_can_be_pasted) {
    const auto viewport = LitMake<CLitViewport>();
    m_core->GetViewportManager()->AddViewport(viewport.get());
    m_core->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
    // A platform may bind several keys to cutting. Each gets an annotation named after it, which
    // tells the rows of the rounds apart.
    for (const QKeySequence& keys : QKeySequence::keyBindings(QKeySequence::Cut)) {
        const QString name = keys.toString();
        const auto note = LitMake<CLitText>(m_core.get());
        note->SetDisplayName(name);
        const auto add = LitMake<CLitCmdChangeActors>(m_core.get());
        add->AddActor(note.get(), &Node("Lid"));
        History().PushCommand(add);
        Selecting().Select(note.get());
        Click(Find(name));
        Press(keys[0].key(), keys[0].keyboardModifiers());
        // The selection has to be empty here, otherwise the name found after pasting could be that
        // of the old note.
        EXPECT_EQ(Selected(), "") << name.toStdString();
        Selecting().Paste();
        EXPECT_EQ(Selected(), name.toStdString());
    }
}

} // namespace

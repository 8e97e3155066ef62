/*
 * Checks what the player reports to its host: which changes it mentions, how it names the objects
 * in them, and what it says about links and about actors that come and go. The fixture saves a
 * small document and opens it in the player; the tests then act on the document and read the
 * record in m_api.m_events. That record goes on growing, so it is emptied before a step whose
 * events are compared as a whole.
 */
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitSelection.h"
#include "engine/views/LitLinkManager.h"
#include "engine/views/LitUICommands.h"
#include "Fennix/values/LitLink.h"
#include "tests/Products/activex/scripting/ScriptedDocument.h"

namespace {

/// Two parts below a group.
class ScriptedEvents : public ScriptedDocument {
protected:
    // The document is built in a core of its own and reaches the player through a file. The events
    // of opening it are dropped, so that the tests start with an empty record.
    void SetUp() override {
        ScriptedDocument::SetUp();
        const LitRef<CLitVornic> core = MakeDocument();
        core->GetSceneManager()->CreateScene();
        const auto group = LitMake<CLitKAssyGroup>(core.get());
        group->SetName("G1");
        core->GetSceneManager()->GetAssyRoot()->AddChild(group.get());
        AddPart(*core, *group, "P1", "Cover", 1);
        AddPart(*core, *group, "P2", "Shaft", 2);
        TakeInEverything(*core);
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, m_user.path("parts.vrk"), {}));
        Open("parts.vrk");
        m_api.m_events.clear();
    }

    // Gives null when the object of that name is no actor.
    CLitActor* FindPart(const QString& name) {
        return dynamic_cast<CLitActor*>(GetCore().GetObjGlobalServer()->FindObject(name));
    }
    void Select(CLitModifiable* object) {
        const auto selection = LitMake<CLitSelection>();
        selection->Add(object);
        GetCore().GetSelectionManager()->SetSelection(*selection);
    }
};

} // namespace

TEST_F(ScriptedEvents, costly_events_come_only_when_asked_for) {
    // The mask is a sum of bits: 1 for visibility, 2 for the selection, 4 for properties. The
    // events of 7 stand in the order in which the loop causes them, not in the order of the bits.
    const struct {
        int m_nMask;
        QStringList m_events;
    } cases[] = {{0, {}},
                 {1, {"ChangeVisibility"}},
                 {2, {"ChangeSelection"}},
                 {4, {"ChangeProperties"}},
                 {7, {"ChangeSelection", "ChangeVisibility", "ChangeProperties"}}};
    for (const auto& [mask, events] : cases) {
        SCOPED_TRACE(mask);
        m_api.SetEventsMask(mask);
        m_api.m_events.clear();
        // The selection has to differ from the one before wherever it is listened to. Mask 2
        // selects P2 after mask 1 has selected P1, and mask 7 goes from P2 back to P1.
        Select(FindPart(mask % 2 ? "P1" : "P2"));
        CLitUICommands(&GetViewport(), &GetCore()).InvertVisibility(false);
        m_api.SetViewport(
            R"(<CLitPropertySet><Viewport.Render.Mode Value="2"/></CLitPropertySet>)");
        QStringList heard;
        for (const QString& event : m_api.m_events)
            if (event.startsWith("Change")) heard << event.section(u' ', 0, 0);
        // One change may be reported several times. The first mention of each event stays, so the
        // order can still be compared.
        heard.removeDuplicates();
        EXPECT_EQ(heard, events) << heard.join(u' ').toStdString();
    }
}

TEST_F(ScriptedEvents, objects_are_named_as_the_host_wishes) {
    Select(FindPart("P1"));
    EXPECT_TRUE(m_api.Heard("ChangeSelection").last().contains(R"(<CLitModifiable Name="Cover")"));
    // From here on an object is named by its path with "#" behind it, "G1.P2#", where the first
    // form gave the shown name "Cover".
    m_api.m_bUseGUID = true;
    Select(FindPart("P2"));
    EXPECT_TRUE(m_api.Heard("ChangeSelection").last().contains(">G1.P2#<"));
    // Either form is understood.
    for (const char* const text :
         {R"(<CLitSelection><CLitModifiable Name="Cover"/></CLitSelection>)",
          "<CLitSelection>G1.P1#</CLitSelection>",
          "<CLitSelection>G1.P1#Nothing#</CLitSelection>"}) {
        SCOPED_TRACE(text);
        const LitRef<CLitSelection> selection = m_api.SelectionFromText(text, true);
        // In the third text the path "G1.P1#Nothing#" leads to one known object and an unknown
        // one; the unknown one is passed over, so the count stays 1.
        ASSERT_EQ(selection->GetCount(), 1u);
        EXPECT_TRUE(selection->Contains(FindPart("P1")));
    }
    // Text that can't be understood gives an empty selection, never null, as the result is used at
    // once.
    for (const char* const text : {"", "G1.P1", "<CLitSelection>"})
        EXPECT_TRUE(m_api.SelectionFromText(text, true)->IsEmpty()) << text;
}

TEST_F(ScriptedEvents, links_to_documents_open_them_first) {
    m_user.write("other.vrk", "");
    const QString file = "file://" + m_user.path("other.vrk");
    const auto follow = [this](const QString& target, bool automatic) {
        m_api.m_events.clear();
        m_api.OnLinkActivated(nullptr, CLitLink(target, automatic));
        return m_api.m_events;
    };
    // An automatic link to a document first reports the opening, with the plain path, and then the
    // link itself. The same link without the flag is only reported, and so is an automatic one
    // that leads to a view.
    EXPECT_EQ(follow(file, true),
              QStringList({"OpenDocument " + m_user.path("other.vrk"), "AutoLink " + file}));
    EXPECT_EQ(follow(file, false), QStringList("Link " + file));
    EXPECT_EQ(follow("view://Inside", true), QStringList("AutoLink view://Inside"));
}

TEST_F(ScriptedEvents, actors_are_named_when_they_come_and_go) {
    m_api.m_bUseGUID = true;
    // The reference keeps the part alive while the command takes it out of the scene.
    const LitRef<CLitActor> part(FindPart("P2"));
    const auto command = LitMake<CLitCmdChangeActors>(&GetCore());
    command->RemoveActor(part.get());
    GetCore().GetCommandManager()->PushCommand(command);
    ASSERT_EQ(m_api.Heard("RemoveActors").size(), 1);
    EXPECT_TRUE(m_api.Heard("RemoveActors").last().contains(">G1.P2#<"));
    Call("Undo");
    ASSERT_EQ(m_api.Heard("AddActors").size(), 1);
    EXPECT_TRUE(m_api.Heard("AddActors").last().contains(">G1.P2#<"));
    // Removing a group reports the parts below it, "G1.P1#G1.P2#", and not the group.
    Call("Remove", "<CLitSelection>G1#</CLitSelection>");
    EXPECT_TRUE(m_api.Heard("RemoveActors").last().contains(">G1.P1#G1.P2#<"));
    Call("Undo");

    // The undo above has left a removal to redo. It still takes place in the document, but a
    // player that was detached from it must not report it.
    m_api.SetVornic(nullptr);
    m_api.m_events.clear();
    GetCore().GetCommandManager()->Redo();
    EXPECT_EQ(m_api.m_events, QStringList());
}

/*
 * Builds a small document in memory, saves it as parts.vrk and opens that file through the
 * control, so that tests start from a document that has been written and read back. SetUp of the
 * base class runs before anything is built. The static helpers make nodes and cubes and turn
 * identifiers into selection texts and back, while the others look into the opened document
 * through GetCore. Tests compare what these return: sorted lists of members, strings of mode
 * digits and counts of undo steps.
 */
#pragma once

#include "engine/annotations/text/LitText.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitViewport.h"
#include "platform/Xml.h"
#include "tests/engine/interaction/PointerPreferences.h"
#include "tests/Products/activex/scripting/ScriptedDocument.h"

/// A document of four cubes with edges of 10. By identifiers and, in brackets, names:
///
///     G1 (Gearbox), a quarter turn about the z axis and 100 to the right
///         P1 (Gear) at (0, 0, 0), P2 (Bolt) at (30, 0, 0)
///     G2 (Cover)
///         P3 (Bolt) at (0, 0, 50)
///     P4 (Shaft) at (0, 0, 0)
class ScriptedParts : public ScriptedDocument {
protected:
    void SetUp() override {
        ScriptedDocument::SetUp();
        OpenParts();
    }

    void OpenParts() {
        const LitRef<CLitVornic> core = MakeDocument();
        core->GetSceneManager()->CreateScene();
        CLitKAssyRoot& root = *core->GetSceneManager()->GetAssyRoot();
        // The reference that LitMake returns ends with the statement, so from then on the group
        // lives through the parent that AddNode put it under. Its x axis points along y and its y
        // axis along -x: P2, at (30, 0, 0) in the group, lies at (100, 30, 0) in the world.
        CLitKAssyGroup& gearbox = AddNode(root, *LitMake<CLitKAssyGroup>(core.get()), "G1",
                                          "Gearbox", CLitFrame({100, 0, 0}, {0, 1, 0}, {-1, 0, 0}));
        CLitKAssyGroup& cover =
            AddNode(root, *LitMake<CLitKAssyGroup>(core.get()), "G2", "Cover", {});
        AddCube(*core, gearbox, "P1", "Gear", {0, 0, 0});
        AddCube(*core, gearbox, "P2", "Bolt", {30, 0, 0});
        AddCube(*core, cover, "P3", "Bolt", {0, 0, 50});
        AddCube(*core, root, "P4", "Shaft", {0, 0, 0});
        TakeInEverything(*core);
        // A failed save leaves only this method, but as a fatal failure during SetUp it also keeps
        // the body of the test from running.
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, m_user.path("parts.vrk"), {}));
        Open("parts.vrk");
        GetCore().GetSelectionManager()->SetSelectionMode(false, false);
        // With true, texts hold identifiers such as G1.P2. With false they hold display names, and
        // Bolt then stands for two parts.
        m_api.m_bUseGUID = true;
    }

    // Each identifier must bring its own # at the end, as in "P2#P3#". Nothing is escaped.
    static QString Named(const QString& idents) {
        return "<CLitSelection>" + idents + "</CLitSelection>";
    }
    /// What a selection text holds, sorted: identifiers or names.
    static std::string MembersIn(const QString& text) {
        platform::XmlDocument document;
        // The text is returned as well, so that a failed comparison shows what came instead of a
        // selection.
        if (!document.parse(text)) return "unreadable: " + text.toStdString();
        QStringList members;
        for (const platform::XmlElement& child : document.documentElement())
            if (child.isElement()) members << child.attribute("Name");
        // Without child elements the members are a list in the text of the root. Empty entries are
        // skipped, so the # at the end of "G1.P2#P4#" adds no third member.
        if (members.isEmpty())
            members = document.documentElement().text().trimmed().split('#', Qt::SkipEmptyParts);
        // Sorting makes the result independent of the order of selection. Duplicates stay: two
        // bolts give "Bolt Bolt".
        members.sort();
        return members.join(' ').toStdString();
    }
    CLitActor& GetPart(const QString& ident) {
        auto* const part =
            dynamic_cast<CLitActor*>(GetCore().GetObjGlobalServer()->FindModifiable(ident));
        EXPECT_TRUE(part) << ident.toStdString();
        return *part;
    }
    /// Points at (1, 2, 3) of the world. It comes in one step with the actors.
    LitRef<CLitText> AddNote(const QString& group, const std::vector<CLitActor*>& others = {}) {
        auto& parent =
            dynamic_cast<CLitKAssyGroup&>(*GetCore().GetObjGlobalServer()->FindModifiable(group));
        const auto note = LitMake<CLitText>(&GetCore());
        const auto command = LitMake<CLitCmdChangeActors>(&GetCore());
        for (CLitActor* const other : others)
            command->AddActor(other, &parent);
        command->AddActor(note.get(), &parent);
        GetCore().GetCommandManager()->PushCommand(command);
        const auto end = LitMake<CLitAnchor3D>();
        end->m_nId = LIT_ANCHOR_TARGET;
        end->SetOrigin({1, 2, 3});
        note->AddAnchor(end.get());
        // Captured last, when the anchor already has its place.
        note->CaptureNeutralSet();
        return note;
    }
    /// Of the actors, a digit each: LitVisibilityMode.
    std::string GetModes(const QStringList& idents) {
        std::string modes;
        for (const QString& ident : idents)
            modes += std::to_string(GetPart(ident).GetVisibilityMode());
        return modes;
    }
    /// How often "Undo" would find something.
    std::ptrdiff_t CountSteps() {
        // Commands behind the done count have been undone and are left out, and chained ones go
        // with another command. Five commands, of which the last is undone and one of the others
        // is chained, make three steps.
        const CLitCommandManager& commands = *GetCore().GetCommandManager();
        const auto& history = commands.GetHistory();
        return std::count_if(
            history.begin(), history.begin() + std::ptrdiff_t(commands.GetDoneCount()),
            [](const LitRef<CLitCommand>& command) { return !command->IsChained(); });
    }

private:
    const PointerPreferences m_pointer;

    static CLitKAssyGroup& AddNode(CLitAssyGroup& parent, CLitKAssyGroup& node,
                                   const QString& ident, const QString& name,
                                   const CLitFrame& frame) {
        node.SetName(ident);
        node.SetDisplayName(name);
        parent.AddChild(&node);
        node.SetLocalFrame(frame);
        node.CaptureNeutralSet();
        return node;
    }
    static void AddCube(CLitVornic& core, CLitAssyGroup& parent, const QString& ident,
                        const QString& name, const sglVec3f& origin) {
        // The bits of a corner's number are its x, y and z: 5 is 101 in binary and gives (10, 0,
        // 10). Each face lists its corners counterclockwise as seen from outside, so the triangles
        // face outwards.
        constexpr int FACES[][4] = {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4},
                                    {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}};
        const auto corner = [](int index) {
            return sglVec3f{float(index & 1), float(index >> 1 & 1), float(index >> 2)} * 10.0f;
        };
        // Each face is split along the diagonal from its first to its third corner, which makes 12
        // triangles with 36 corners. The cube reaches from its origin to (10, 10, 10) and is not
        // centred on it.
        std::vector<sglVec3f> corners;
        for (const auto& face : FACES)
            for (const int index : {0, 1, 2, 0, 2, 3})
                corners.push_back(corner(face[index]));
        const auto geode = sglMake<sglGeode>();
        geode->addGeometry(test::MakeTriangles(corners).get());
        geode->setUserData(sglMake<CLitUserData>().get());
        const auto part = LitMake<CLitActorMesh>(&core);
        part->SetGeode(geode.get());
        CLitFrame frame;
        frame.SetOrigin(origin);
        AddNode(parent, *part, ident, name, frame);
    }
};

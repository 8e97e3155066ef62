/*
 * Plays random chains of commands and compares every point of their history with a document built
 * anew by just that many steps. Workshop sets up an assembly, draws commands from a seeded
 * generator, pushes them and describes the result as text. The comparison rests on repeatability:
 * names are counted within the workshop and each choice comes from m_random, so the same seed and
 * number of steps must give the same text.
 */
#include "tests/engine/scene/ActorFixture.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitCmdChangeSelection.h"
#include "engine/commands/edit/LitKCmdChangeAssy.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "platform/Xml.h"

#include <random>

namespace {

template <class Property, class Value>
LitRef<Property> Make(QStringView name, const Value& value) {
    const auto property = LitMake<Property>(name);
    property->SetValue(value);
    return property;
}

/// An assembly of three levels, and somebody who works on it. The same seed does the same.
class Workshop : ActorTools {
public:
    explicit Workshop(unsigned seed) : m_random(seed) {
        CreateScene();
        m_core->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
        std::vector<CLitAssyGroup*> groups{&GetRoot()};
        for (int i = 0; i < 5; ++i) {
            const auto group = Named(LitMake<CLitKAssyGroup>(m_core.get()));
            // The index i / 2 gives the root two groups, the first of these two more, and the
            // second one more. With three parts in each of the five groups, 20 names are used up
            // before the work begins.
            groups[i / 2]->AddChild(group.get());
            groups.push_back(group.get());
            for (int part = 0; part < 3; ++part)
                group->AddChild(MakeMesh().get());
        }
        LitActorList actors;
        GetScene().TakeIn({groups[1], groups[2]}, actors);
        GetScene().GetSceneRoot();
        GetHistory().SetUndoLimit(1000);
    }

    CLitCommandManager& GetHistory() { return *m_core->GetCommandManager(); }

    void Work(int steps) {
        for (int step = 0; step < steps; ++step) {
            // Commands are drawn from the document as it stands, so each has to be pushed before
            // the next one is drawn. Drawing several ahead would lead to another chain.
            GetHistory().PushCommand(DrawCommand());
            GetScene().GetSceneRoot();
        }
    }

    /// All that a person can see or store of the document.
    std::string Describe() {
        GetScene().GetSceneRoot();
        const CLitProperty::SaveSwitch all(CLitProperty::SaveSwitch::ALL);
        QStringList lines;
        for (const CLitModifiable* object :
             m_core->GetSelectionManager()->GetSelection()->GetList())
            lines << object->GetIdent() + " is selected";
        // The order in which objects were selected doesn't count, only which ones are.
        lines.sort();
        for (CLitKAssyGroup* group : GetNodes([](const auto&) { return true; })) {
            const sglVec3f place = group->GetWorldFrame().GetOrigin();
            // Only a part that is shown is asked for its material. For the others the line holds
            // the values of a new material, so that it stays the same from one description to the
            // next.
            CLitMaterial material;
            if (CLitActor* part = group->AsActor();
                part && part->GetVisibilityMode() == LIT_MODE_SHOWN)
                part->GetMaterial(material);
            lines << QStringLiteral("%1 '%2' at %3 %4, mode %5, in the scene %6, shows %7 %8")
                         .arg(group->GetIdent(), group->GetDisplayName())
                         .arg(place.x)
                         .arg(place.y)
                         .arg(group->GetVisibilityMode())
                         .arg(GetScene().IsRegistered(group->AsActor()))
                         .arg(material.m_diffuse.m_nGreen)
                         .arg(material.m_diffuse.m_nAlpha);
            platform::XmlDocument stored;
            const platform::XmlElement element = stored.root().appendElement("Node");
            group->SaveNeutral(element, nullptr);
            group->SaveTracks(element, nullptr);
            // Line breaks and indents of the XML shrink to single spaces, so each node keeps its
            // stored values on one line.
            lines << group->GetName() + stored.toText().simplified();
        }
        return lines.join(u'\n').toStdString();
    }

private:
    // Gives 0 to count - 1. The count is the divisor, so it must not be 0.
    int Draw(std::size_t count) { return int(m_random() % count); }

    template <class Node>
    LitRef<Node> Named(const LitRef<Node>& node) {
        // The counter goes on through the whole life of the workshop and undoing doesn't turn it
        // back, so no name is given twice.
        node->SetName(QStringLiteral("N%1").arg(++m_nNodes));
        node->SetDisplayName(node->GetName());
        return node;
    }

    LitRef<CLitActorMesh> MakeMesh() {
        const auto mesh = Named(LitMake<CLitActorMesh>(m_core.get()));
        mesh->SetGeode(MakeGeode({MakeTriangle()}).get());
        return mesh;
    }

    template <class Test>
    std::vector<CLitKAssyGroup*> GetNodes(Test test) {
        std::vector<CLitKAssyGroup*> nodes;
        GetScene().ListAssyGroups(nodes);
        std::erase_if(nodes, [&](CLitKAssyGroup* node) { return node->AsRoot() || !test(*node); });
        return nodes;
    }

    CLitKAssyGroup* DrawNode(bool part) {
        const auto nodes = GetNodes([part](auto& node) { return node.IsActor() == part; });
        return nodes[Draw(nodes.size())];
    }

    LitRef<CLitProperty> DrawValue() {
        // Between 50 and 249. It is drawn in a statement of its own, which fixes the order of the
        // draws; two draws among the arguments of one call could come in either order.
        const auto byte = std::uint8_t(Draw(200) + 50);
        CLitLocation location;
        location.SetFrame(At(byte, float(Draw(9))), false);
        const LitRef<CLitProperty> values[] = {
            Make<CLitPropLocation>(u"Actor.Location", location),
            Make<CLitPropColor>(u"Actor.Color", CLitColor(0, byte, 0, 255)),
            Make<CLitPropUChar>(u"Actor.Alpha", byte),
            Make<CLitPropString>(u"Actor.Name", QString::number(byte))};
        values[3]->SetAnimatable(false);
        // All four values are made first and one is picked last, so this method uses up three
        // random numbers whichever it returns.
        return values[Draw(4)];
    }

    LitRef<CLitCommand> DrawCommand() {
        // Drawn ahead of the kind of command and even for those that don't use it. One to three
        // draws are made, and the same node may come up again.
        LitValue<CLitSelection> some;
        for (int count = 1 + Draw(3); count > 0; --count)
            some->Add(DrawNode(Draw(2)));
        // The numbers 0 to 3 pick a special command each, while 4 to 7 fall to the default, so
        // about half of all commands change a property.
        switch (Draw(8)) {
        case 0: {
            const auto select = LitMake<CLitCmdChangeSelection>(m_core->GetSelectionManager());
            select->SetSelection(*some);
            return select;
        }
        case 1: {
            const auto show = LitMake<CLitCmdChangeVisibility>(m_core->GetViewportManager());
            show->SetBranchVisibility(*some, Draw(3), true);
            return show;
        }
        case 2: {
            const auto regroup = LitMake<CLitKCmdChangeAssy>(m_core.get());
            // The target is drawn without regard to the selection, so it may itself be among the
            // nodes that are to move, or lie below one of them.
            regroup->MoveActors(*some, DrawNode(false));
            return regroup;
        }
        case 3: {
            const auto exchange = LitMake<CLitCmdChangeActors>(m_core.get());
            exchange->RemoveActor(DrawNode(true));
            // One part comes for the one that goes, so there are still parts to draw in later
            // steps. MakeMesh uses no random numbers, so it doesn't matter which of the two
            // arguments is evaluated first.
            exchange->AddActor(MakeMesh().get(), DrawNode(false));
            return exchange;
        }
        default:
            const auto change = LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager());
            const LitRef<CLitProperty> value = DrawValue();
            for (CLitModifiable* object : some->GetList())
                change->GetMap().SetProperty(object, value);
            return change;
        }
    }

    std::mt19937 m_random;
    int m_nNodes = 0;
};

// Starts from nothing each time and never undoes, so the result owes nothing to the history.
std::string DescribeFresh(unsigned seed, int steps) {
    Workshop fresh(seed);
    fresh.Work(steps);
    return fresh.Describe();
}

TEST(LitCommandChain, UndoneAndRedoneItIsWhatAFreshBuildIs) {
    constexpr int STEPS = 30;
    // Among them: a part renamed twice, painted while it is hidden or a ghost, and given keys
    // between two changes of its group.
    for (const unsigned seed : {0, 1, 2, 3, 4, 5, 6, 7, 10, 107, 603, 2477}) {
        // fresh[n] describes the document after n steps, from 0 to 30, each built from the
        // beginning.
        std::vector<std::string> fresh;
        for (int steps = 0; steps <= STEPS; ++steps)
            fresh.push_back(DescribeFresh(seed, steps));
        Workshop workshop(seed);
        workshop.Work(STEPS);
        // Makes sure that the chain itself repeats before anything is undone; otherwise the
        // comparisons below would blame the history.
        ASSERT_EQ(workshop.Describe(), fresh.back());
        for (int round = 0; round < 2; ++round) {
            // After the first Undo 29 steps are left, after the last none. The assertions end the
            // test at the first mismatch, since the states after it would most likely differ as
            // well.
            for (int left = STEPS - 1; left >= 0; --left) {
                ASSERT_TRUE(workshop.GetHistory().Undo());
                ASSERT_EQ(workshop.Describe(), fresh[left]) << seed << ": back at " << left;
            }
            for (int done = 1; done <= STEPS; ++done) {
                ASSERT_TRUE(workshop.GetHistory().Redo());
                ASSERT_EQ(workshop.Describe(), fresh[done]) << seed << ": on to " << done;
            }
        }
    }
}

} // namespace

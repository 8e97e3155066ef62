/*
 * Checks that commands which change properties, selections and neutral values take effect and can
 * be undone and redone. The fixture builds a small nested document, and GetState turns that
 * document into lines of text, so a test compares two moments as lists and Difference names the
 * lines that differ. Commands pushed through m_commands land in the history, while a few are
 * applied directly and can't be undone here. ChangeValue supplies another value for whatever kind
 * of property a modifier offers.
 */
#include "tests/engine/scene/ActorFixture.h"

#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitCmdChangeSelection.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdChangeNeutralProperties.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "engine/selection/LitKSelectionManager.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/property/LitPropVect.h"
#include "platform/Xml.h"

namespace {

/// Gives a property another value of its type; false for a type that it doesn't know.
bool ChangeValue(CLitProperty& property) {
    // The first argument serves only to name T. The cast finds out whether the property holds a T,
    // and since the || chain below stops at the first type that fits, a property gets at most one
    // new value.
    const auto change = [&property]<class T>(const T&, const auto& changed) {
        auto* const typed = dynamic_cast<CLitProp<T>*>(&property);
        if (typed) typed->SetValue(changed(typed->GetValue()));
        return typed != nullptr;
    };
    // The type of value + 0 is that of the sum after promotion, so one lambda serves int32, float
    // and double, and a float stays a float: 0.5f becomes 1.5f.
    const auto next = [](const auto& value) { return decltype(value + 0)(value + 1); };
    return change(bool(), [](bool value) { return !value; }) ||
           change(std::uint8_t(), [](std::uint8_t value) { return std::uint8_t(value ^ 64); }) ||
           change(std::int32_t(), next) ||
           change(std::uint32_t(), [](std::uint32_t value) { return value ? 0u : 1u; }) ||
           change(float(), next) || change(double(), next) ||
           change(QString(), [](const QString& value) { return value + u'!'; }) ||
           change(sglVec3f(),
                  [](const sglVec3f& v) {
                      return v + sglVec3f{1, 2, 3};
                  }) ||
           change(CLitColor(),
                  [](CLitColor value) {
                      // Flipping one bit always gives another value and can't leave the range of a
                      // byte: 255 becomes 191, and 0 becomes 64.
                      value.m_nGreen ^= 64;
                      return value;
                  }) ||
           change(CLitFrame(), [](const CLitFrame&) { return CLitFrame(); }) ||
           change(CLitLink(),
                  [](CLitLink value) {
                      value.m_strValue += "view://Front";
                      return value;
                  }) ||
           change(CLitLocation(), [](CLitLocation value) {
               CLitFrame frame = value.GetFrame();
               frame.SetOrigin(frame.GetOrigin() + sglVec3f{3, 2, 1});
               value.SetFrame(frame, true);
               return value;
           });
}

/// A document with groups in groups and a part in each.
class LitPropertyCommandsTest : public ActorFixture {
protected:
    // The order follows the tree, since each object needs its parent first: Outer, then Inner,
    // then the part and the mesh in Inner. All this goes around the command history, so undoing
    // everything leads back to this document and not to an empty one.
    void SetUp() override {
        ActorFixture::SetUp();
        m_outer = AddGroup(GetRoot(), "Outer");
        m_inner = AddGroup(*m_outer, "Inner");
        m_part = MakePart(MakeGeode({MakeTriangle()}), m_inner.get());
        m_mesh = LitMake<CLitActorMesh>(m_core.get());
        m_mesh->SetName("Mesh");
        m_mesh->SetToolTipText("A mesh");
        m_mesh->SetGeode(MakeGeode({MakeTriangle()}, "mesh").get());
        m_inner->AddChild(m_mesh.get());
        // The tree and the scene are told of the mesh separately; AddChild above only gives it its
        // place below Inner.
        GetScene().AddActor(m_mesh.get());
        m_inner->AddMetaProperty(Make<CLitPropString>(u"meta.supplier", QString("A")));
        // A hinge about z that turns as far as 2.
        m_inner->SetLinkType(Make<CLitPropEnum>(u"KinematicLink.Type", 1u).get());
        m_inner->SetLinkAxis(Make<CLitPropEnum>(u"KinematicLink.Axis", 2u).get());
        m_inner->SetBoundariesActivation(
            Make<CLitProp<bool>>(u"KinematicLink.BoundariesActivation", true).get());
        m_inner->SetDofLimit(5, true, Make<CLitPropNumerical<float>>(u"Limit", 2.0f).get());
        GetRoot().PublishChanges();
    }

    // Property has to be named by the caller, while Value is deduced from the argument. The
    // literal must therefore suit SetValue, which is why enum values are written as 1u and limits
    // as 2.0f.
    template <class Property, class Value>
    static LitRef<Property> Make(QStringView name, const Value& value) {
        const auto property = LitMake<Property>(name);
        property->SetValue(value);
        return property;
    }

    LitRef<CLitKAssyGroup> AddGroup(CLitAssyGroup& parent, const char* name) {
        const auto group = LitMake<CLitKAssyGroup>(m_core.get());
        // Only the name is set here, not the display name. That is why the tests read "Unknown"
        // from GetDisplayName until a command has changed Actor.Name.
        group->SetName(QString::fromLatin1(name));
        parent.AddChild(group.get());
        return group;
    }

    /// All that a person can see or store of the document.
    QStringList GetState() {
        GetRoot().PublishChanges();
        // Held in a named variable so that it lasts until the function returns and spans each
        // WriteXml below. A temporary would end with its own statement.
        const CLitProperty::SaveSwitch all(CLitProperty::SaveSwitch::ALL);
        QStringList state;
        for (const CLitModifiable* object :
             m_core->GetSelectionManager()->GetSelection()->GetList())
            state << object->GetIdent() + " selected";
        std::vector<CLitAssyGroup*> groups{&GetRoot()};
        // Walks the tree level by level, with the vector as its queue. The loop counts with an
        // index because push_back at its end may move the storage, which would invalidate
        // iterators; the reference to the group survives, as it refers to the object and not to
        // the vector's element.
        for (std::size_t i = 0; i < groups.size(); ++i) {
            CLitAssyGroup& group = *groups[i];
            const QString name = group.GetIdent() + u' ';
            // Each property becomes one entry that starts with the ident of its group and the kind
            // of value, so a failing comparison shows at once where the difference lies.
            const auto addValue = [&](const QString& kind, const CLitProperty* property) {
                platform::XmlDocument document;
                property->WriteXml(document.root());
                state << name + kind + document.toText();
            };
            const auto add = [&](const QString& kind, const CLitPropertySet* set) {
                // GetNeutralSet gives null for a group without neutral values, which then simply
                // adds no lines.
                if (!set) return;
                std::vector<CLitProperty*> properties;
                set->GetProperties(properties);
                for (const CLitProperty* property : properties)
                    addValue(kind, property);
            };
            // The temporary set lives until the end of this statement, long enough for add to read
            // it. A raw pointer kept beyond that would need another owner.
            add("", group.CreatePropertySet().get());
            add("neutral ", group.GetNeutralSet());
            // Each key is an entry of its own with its time in front, so a key that was added,
            // lost or moved in time shows up even if the current value is the same.
            for (const auto& [id, track] : group.GetTracks())
                for (const auto& [time, key] : track->GetKeyMap()->GetKeys())
                    addValue(QStringLiteral("at %1 ").arg(time), key->GetValue());
            const CLitColor& color = group.GetEffectiveColor();
            state << name + QStringLiteral("%1 %2 %3 %4")
                                .arg(color.m_nRed)
                                .arg(color.m_nGreen)
                                .arg(color.m_nBlue)
                                .arg(color.m_nAlpha);
            // Groups for which AsKGroup gives null have no frame to write. For the others the four
            // matrix columns follow, three numbers each, so a turn or scaling shows up as well as
            // a shift.
            if (const CLitKAssyGroup* placed = group.AsKGroup())
                for (int column = 0; column < 4; ++column) {
                    const auto axis = placed->GetWorldFrame().GetMatrix().column(column);
                    state << name +
                                 QStringLiteral("%1 %2 %3").arg(axis[0]).arg(axis[1]).arg(axis[2]);
                }
            for (CLitAssyNode& child : group.GetChildren())
                if (CLitAssyGroup* below = child.AsGroup()) groups.push_back(below);
        }
        return state;
    }

    LitRef<CLitCmdChangePropertyMap> MakeCommand() {
        return LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager());
    }

    /// What one state has and the other one lacks.
    static std::string Difference(const QStringList& state, const QStringList& other) {
        // Lines are compared as a set: neither their order nor the number of equal lines counts.
        // What only the first list has gets a minus, what only the second has gets a plus, and an
        // empty result means that no line is peculiar to either.
        QStringList lines;
        for (const QString& line : state)
            if (!other.contains(line)) lines << "- " + line;
        for (const QString& line : other)
            if (!state.contains(line)) lines << "+ " + line;
        return lines.join(u'\n').toStdString();
    }

    // Initialised while the fixture is constructed, which is before SetUp, so m_core must already
    // point to a core by then.
    CLitCommandManager* const m_commands = m_core->GetCommandManager();
    LitRef<CLitKAssyGroup> m_outer, m_inner;
    LitRef<PlainPart> m_part;
    LitRef<CLitActorMesh> m_mesh;
};

} // namespace

// Selects four objects in turn and changes each property that they offer, one command at a time.
// states[n] is the document after n commands, so there is one state more than there are commands,
// and the history can be checked against the list at every step.
TEST_F(LitPropertyCommandsTest, EveryChangeComesBackExactly) {
    // The test goes all the way back to states[0], so no command may drop out of the history.
    m_commands->SetUndoLimit(1000);
    std::vector<QStringList> states{GetState()};
    for (CLitModifiable* object : std::initializer_list<CLitModifiable*>{
             m_outer.get(), m_inner.get(), m_part.get(), m_mesh.get()}) {
        LitValue<CLitSelection> selection;
        selection->Add(object);
        const auto select = LitMake<CLitCmdChangeSelection>(m_core->GetSelectionManager());
        select->SetSelection(*selection);
        m_commands->PushCommand(select);
        states.push_back(GetState());

        CLitModifierList offered;
        object->GetModifiers(offered, false);
        for (const LitRef<CLitIModifier>& earlier : offered) {
            // The list was made before the first change, and a change of one property can take
            // away another. Each modifier is therefore looked up again by its ID.
            const auto modifier = object->FindModifier(earlier->GetPropertyID(), false);
            // A group that was freed has no joint any more.
            if (!modifier) continue;
            // The property that the modifier hands out gets the new value and then goes into the
            // command's map, so its type fits the object without further ado.
            CLitProperty* const property = modifier->GetProperty();
            ASSERT_TRUE(ChangeValue(*property)) << qPrintable(property->GetName());
            const auto command = MakeCommand();
            command->GetMap().SetProperty(object, property);
            m_commands->PushCommand(command);
            states.push_back(GetState());
        }
    }
    // Without this the test would also pass if the objects offered next to nothing to change.
    EXPECT_GT(states.size(), 40u);

    const auto check = [&](std::size_t done) {
        EXPECT_EQ(Difference(states[done], GetState()), "") << "after " << done << " changes";
    };
    for (int round = 0; round < 2; ++round) {
        // The condition lowers done before the body runs, and the check comes after the Undo. With
        // three states done starts at 2: undo and check 1, undo and check 0, then the loop ends.
        for (std::size_t done = states.size() - 1; done-- > 0; check(done))
            m_commands->Undo();
        // Here ++done comes before the check in the same expression, hence done - 1. With three
        // states: redo and check 1, redo and check 2.
        for (std::size_t done = 1; done < states.size(); ++done, check(done - 1))
            m_commands->Redo();
    }
}

TEST_F(LitPropertyCommandsTest, ManyObjectsChangeAtOnce) {
    std::vector<LitRef<CLitKAssyGroup>> groups;
    for (int i = 0; i < 100; ++i)
        groups.push_back(AddGroup(*m_outer, "Bolt"));
    // Taken only now because the groups didn't come through the history, so Undo leaves them in
    // place.
    const QStringList fresh = GetState();
    const auto command = MakeCommand();
    const auto red = Make<CLitPropColor>(u"Actor.Color", CLitColor(255, 0, 0, 255));
    const auto name = Make<CLitPropString>(u"Actor.Name", QString("Bolt"));
    // Recorded, but not to be applied.
    name->SetChanged(false);
    // All hundred groups share the same two property objects, so the command must not depend on
    // having one of its own for each object.
    for (const auto& group : groups) {
        command->GetMap().SetProperty(group.get(), red);
        command->GetMap().SetProperty(group.get(), name);
    }
    m_commands->PushCommand(command);
    for (const auto& group : groups) {
        EXPECT_EQ(group->GetEffectiveColor().m_nRed, 255);
        EXPECT_EQ(group->GetDisplayName(), "Unknown");
    }
    m_commands->Undo();
    EXPECT_EQ(Difference(fresh, GetState()), "");
}

TEST_F(LitPropertyCommandsTest, TakeTheirValuesFromSetsAndNeutralValues) {
    const auto select = LitMake<CLitCmdChangeSelection>(m_core->GetSelectionManager());
    LitValue<CLitSelection> selection;
    *selection += CLitSelection::ObjectList{m_outer.get(), m_inner.get()};
    select->SetSelection(*selection);
    m_commands->PushCommand(select);

    const auto values = LitMake<CLitPropertySet>();
    values->SetProperty(Make<CLitPropColor>(u"Actor.Color", CLitColor(9, 0, 0, 255)));
    // Names belong to one object.
    values->SetProperty(Make<CLitPropString>(u"Actor.Name", QString("Both")));
    // This command is given no objects. It finds them through the current selection, so the
    // selection has to be pushed before Apply.
    const auto all = LitMake<CLitCmdChangePropertySet>(m_core->GetPropertyManager());
    all->SetFromPropertySet(*values);
    all->Apply();
    EXPECT_EQ(m_outer->GetEffectiveColor().m_nRed, 9);
    EXPECT_EQ(m_inner->GetEffectiveColor().m_nRed, 9);
    EXPECT_EQ(m_inner->GetDisplayName(), "Unknown");

    const auto back = MakeCommand();
    back->SetFromSelectionFiltered(*selection, *values);
    back->Apply();
    // A new group shows what the colour is when nobody has set one, so the test needs no number
    // for it.
    EXPECT_EQ(m_inner->GetEffectiveColor().m_nRed,
              LitMake<CLitKAssyGroup>(nullptr)->GetEffectiveColor().m_nRed);
}

TEST_F(LitPropertyCommandsTest, ComeBackFromXml) {
    const auto server = LitMake<CLitObjGlobalServer>();
    // The command that is read has no link to m_inner except through this server, so the server
    // must know the root before LoadXml.
    server->PushRoot(&GetRoot());
    const auto written = MakeCommand(), read = MakeCommand();
    written->GetMap().SetProperty(m_inner.get(),
                                  Make<CLitPropString>(u"Actor.Name", QString("Renamed")));
    platform::XmlDocument document;
    written->SaveXml(document.root());
    read->LoadXml(document.documentElement(), server.get());
    m_commands->PushCommand(read);
    EXPECT_EQ(m_inner->GetDisplayName(), "Renamed");
    m_commands->Undo();
    EXPECT_EQ(m_inner->GetDisplayName(), "Unknown");
}

TEST_F(LitPropertyCommandsTest, NeutralValuesChangeAlone) {
    const QStringList fresh = GetState();
    m_inner->CaptureNeutralSet();
    const QStringList captured = GetState();
    const auto values = LitMake<CLitPropertySet>();
    values->SetProperty(Make<CLitPropString>(u"Actor.Name", QString("Renamed")));
    // Groups have none.
    values->SetProperty(Make<CLitPropString>(u"Actor.ToolTip", QString("Tip")));
    const auto command = LitMake<CLitCmdChangeNeutralProperties>();
    command->SetValues({m_outer.get(), m_inner.get()}, values.get());
    m_commands->PushCommand(command);
    EXPECT_EQ(m_inner->GetDisplayName(), "Unknown");
    // Exactly one line goes and one comes. Outer was given to the command too but has no neutral
    // values, so it stays as it is, and the tooltip leaves no trace.
    EXPECT_EQ(Difference(captured, GetState()),
              "- Outer.Inner neutral <Actor.Name Value=\"Unknown\"/>\n"
              "+ Outer.Inner neutral <Actor.Name Value=\"Renamed\"/>");
    // This happens outside of the history, between the change and its undoing. Undo must still
    // bring back the captured value.
    m_inner->AddNeutralProperty(CLitPropIDServer::Instance().GetID(u"Actor.Name"));
    m_commands->Undo();
    EXPECT_EQ(Difference(captured, GetState()), "");
    m_commands->Redo();
    EXPECT_NE(Difference(captured, GetState()), "");
}

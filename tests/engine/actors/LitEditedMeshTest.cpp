/*
 * Tests edits of mesh parts by comparing text snapshots of the document before and after. The
 * fixture builds a small scene, and Change, Undo and Redo run edits through the command history,
 * then fetch the scene root. Describe turns the bolt, its twin and the lamp into lines of text,
 * and ListDifferences compares such a snapshot with the present state, so a side effect on a part
 * that was not edited shows up too. Reopen saves the document and loads it as a second one beside
 * the first, where Find looks up the counterpart of a part by its ident.
 */
#include "engine/commands/LitCmdChangePropertyMap.h"
#include "engine/commands/LitCommandManager.h"
#include "engine/document/LitKPropertyManager.h"
#include "engine/document/LitLoadOnDemandManager.h"
#include "engine/geometry/LitPropFrame.h"
#include "engine/render/LitTextureManager.h"
#include "engine/storage/LitGeometryFile.h"
#include "engine/viewport/LitMaterial.h"
#include "Fennix/LitModifier.h"
#include "Fennix/LitPropColor.h"
#include "Fennix/LitPropEnum.h"
#include "Fennix/LitPropLink.h"
#include "Fennix/LitPropString.h"
#include "platform/Xml.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/engine/storage/SameDocument.h"

#include <QElapsedTimer>

#include <random>

namespace {

const CLitColor BLACK(0, 0, 0), BLUE(0, 0, 255);

// The property type has to be named by the caller, while the value type is deduced, as in
// Make<CLitPropUChar>(u"Actor.Alpha", 90).
template <class Property, class Value>
LitRef<CLitProperty> Make(QStringView name, const Value& value) {
    const auto property = LitMake<Property>(name);
    property->SetValue(value);
    return property;
}

// Gives one line of text for a property, used both to compare states and to name a change in test
// output. Floats are rounded to three decimals, so 0.5 becomes "0.500" and smaller deviations do
// not count as differences.
QString ToText(const CLitProperty& property) {
    if (const auto* const number = dynamic_cast<const CLitProp<float>*>(&property))
        return property.GetName() + ' ' + QString::number(number->GetValue(), 'f', 3);
    // Works on a clone because the save flag is set for writing, and the property handed in must
    // stay as it is.
    const auto copy = LitClone(property);
    copy->SetSave(true);
    platform::XmlDocument document;
    // WriteXml needs an element to write into, so an otherwise empty one is parsed first.
    document.parse(QByteArray("<Value/>"));
    copy->WriteXml(document.documentElement());
    return document.toText().simplified();
}

/// A group with two bolts that share their geometry, and a lamp whose faces all look different.
class LitEditedMeshTest : public testing::Test {
protected:
    // Builds the group, the two bolts and the lamp. The first bolt gets its look and ident before
    // its geode is copied for the twin, so the copy is taken from the finished geometry.
    void SetUp() override {
        m_core->GetSceneManager()->CreateScene();
        m_group = LitMake<CLitKAssyGroup>(m_core.get());
        m_group->SetName("Group");
        m_core->GetSceneManager()->GetAssyRoot()->AddChild(m_group.get());
        m_bolt = AddPart(*m_core, *m_group, "Bolt", "Bolt", 0);
        GiveFace(*m_bolt->GetDrawables().front(), {200, 100, 0}, 40, 0.25f);
        static_cast<CLitUserData*>(m_bolt->GetGeode()->getUserData())->m_strIdent = "bolt";
        m_twin = AddPart(*m_core, *m_group, "Twin", "Twin", 0);
        m_twin->SetGeode(LitCopyGeode(*m_bolt->GetGeometryGeode()).get());
        for (CLitActor* bolt : {m_bolt.get(), m_twin.get()})
            m_core->GetObjGlobalServer()->RegisterGeode(bolt->GetGeometryGeode());

        m_lamp = AddPart(*m_core, *m_group, "Lamp", "Lamp", 1);
        m_lamp->GetGeometryGeode()->addGeometry(
            test::MakeTriangles({{0, 0, 2}, {1, 0, 2}, {0, 1, 2}}).get());
        // The second face was added to the geode by hand, so the drawables are collected again
        // before index 1 is used below.
        m_lamp->CollectDrawables();
        GiveFace(*m_lamp->GetDrawables()[0], {50, 50, 50}, 20, 0);
        GiveFace(*m_lamp->GetDrawables()[1], {255, 255, 0, 100}, 90, 0.5f);
        TakeInEverything(*m_core);
        m_core->GetSceneManager()->UpdateScene();
    }

    // Replaces the look of one face. A colour with an alpha below 255 also needs the transparency
    // statelet, as for the lamp's second face with its alpha of 100.
    static void GiveFace(sglDrawable& face, const CLitColor& color, float shine, float emission) {
        CLitMaterial look(color);
        look.m_fShininess = shine;
        look.m_fEmission = emission;
        const auto material = sglMake<sglMaterial>();
        look.ApplyTo(*material);
        face.setStatelets(0, {material});
        if (color.m_nAlpha < 255) ReplaceStatelet(face, TransparencyStatelet());
    }

    // Makes one undoable step of one value. The value is cloned first, so the caller can hand the
    // same property to several objects and the changed flag never reaches the original.
    void Change(CLitModifiable& object, const LitRef<CLitProperty>& value) {
        const auto command = LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager());
        const auto copy = LitClone(*value);
        copy->SetChanged(true);
        command->GetMap().SetProperty(&object, copy);
        m_core->GetCommandManager()->PushCommand(command);
        // The result is dropped; the call is made for its effect on the scene, so that what is
        // described next includes the change.
        m_core->GetSceneManager()->GetSceneRoot();
    }
    void Undo() {
        m_core->GetCommandManager()->Undo();
        m_core->GetSceneManager()->GetSceneRoot();
    }
    void Redo() {
        m_core->GetCommandManager()->Redo();
        m_core->GetSceneManager()->GetSceneRoot();
    }

    /// Other values for what a mesh offers.
    std::vector<LitRef<CLitProperty>> ListChanges() {
        std::vector<LitRef<CLitProperty>> changes;
        // Property is deduced from the pointer that the casts below yield, so SetValue is called
        // on the concrete type. The modifier's own property is left alone, as the value goes into
        // a clone.
        const auto add = [&]<class Property>(const Property* property, const auto& value) {
            const auto copy = LitClone(*property);
            copy->SetValue(value);
            changes.push_back(copy);
        };
        CLitFrame moved;
        moved.SetOrigin({0.5f, 0.25f, 0});
        CLitLink link;
        link.m_strValue = "next://";
        CLitModifierList modifiers;
        m_bolt->GetModifiers(modifiers, true);
        for (const auto& modifier : modifiers) {
            const CLitProperty* const any = modifier->GetProperty();
            const QString& name = any->GetName();
            // The first two tests skip whole families of names by their prefix, the last one a
            // single name.
            if (name.startsWith(u"KinematicLink") || name.startsWith(u"Scale") ||
                name == u"Actor.LinkedToolTipPropertyName")
                continue;
            if (auto* choice = dynamic_cast<const CLitPropEnum*>(any)) {
                // Every item of a choice becomes a change of its own, except for the linked tool
                // tip, where items other than 0 and 3 are left out.
                for (const std::uint32_t item : choice->GetItems().keys())
                    if (name != u"Actor.LinkedToolTipProperty" || item == 0 || item == 3)
                        add(choice, item);
            } else if (auto* path = dynamic_cast<const CLitPropPath*>(any)) {
                add(path, CLitTextureManager::GetMapPath("Gold.jpg"));
            } else if (auto* text = dynamic_cast<const CLitPropString*>(any)) {
                // Two different values are listed here, and likewise for colours, flags and
                // floats, so at least one of them differs from whatever the part has now.
                add(text, QStringLiteral("One"));
                add(text, QStringLiteral("Two"));
            } else if (auto* color = dynamic_cast<const CLitPropColor*>(any)) {
                add(color, BLACK);
                add(color, BLUE);
            } else if (auto* flag = dynamic_cast<const CLitProp<bool>*>(any)) {
                add(flag, true);
                add(flag, false);
            } else if (auto* number = dynamic_cast<const CLitPropNumerical<float>*>(any)) {
                add(number, 1.0f);
                add(number, name.startsWith(u"Texture") ? 100.0f : 0.5f);
            } else if (auto* byte = dynamic_cast<const CLitPropUChar*>(any)) {
                add(byte, std::uint8_t(7));
            } else if (auto* frame = dynamic_cast<const CLitPropFrame*>(any)) {
                add(frame, moved);
            } else if (auto* target = dynamic_cast<const CLitProp<CLitLink>*>(any)) {
                add(target, link);
            }
        }
        return changes;
    }

    /// What the faces look like.
    static std::string DescribeLook(const CLitActor& part) {
        QStringList lines;
        for (const auto& face : part.GetDrawables()) {
            // Each face must have a material, since the result is dereferenced unchecked.
            const CLitMaterial look(*FindMaterial(*face));
            // Counts instead of answering yes or no, so a statelet that was added twice prints 2
            // and differs from the expected 1.
            const auto has = [&](int type) {
                return std::ranges::count(GetStatelets(*face), type, &sglStatelet::getType);
            };
            lines << QString("%1 shine %2 glow %3 line %4 %5 textures %6 %7 transparent %8")
                         .arg(look.m_diffuse.ToText())
                         .arg(look.m_fShininess)
                         .arg(look.m_fEmission, 0, 'f', 3)
                         .arg(look.m_lineColor.GetColorRef())
                         .arg(look.m_fLineWidth)
                         .arg(look.m_textures.m_bTexture0)
                         .arg(look.m_textures.m_bTexture1)
                         .arg(has(sglStateletType::Transparency));
        }
        return lines.join("; ").toStdString();
    }

    /// A line for everything that can be seen or asked of the parts.
    QStringList Describe() {
        QStringList lines;
        for (const CLitActor* part : {m_bolt.get(), m_twin.get(), m_lamp.get()}) {
            lines << part->GetName() + " says " + part->GetToolTipText()
                  << DescribeLook(*part).c_str();
            std::vector<CLitProperty*> values;
            // The reference keeps the set alive while the plain pointers taken from it are read.
            const LitRef<CLitPropertySet> set = part->CreatePropertySet();
            set->GetProperties(values);
            for (const CLitProperty* value : values)
                lines << ToText(*value) + (part->GetTrack(value->GetID()) ? " animated" : "");
        }
        return lines;
    }
    /// Empty when all is as described.
    std::string ListDifferences(const QStringList& expected) {
        const QStringList lines = Describe();
        QString differences;
        // Runs to the end of the longer list. QStringList::value gives an empty string past the
        // end, so a surplus or lost line is reported as well. Lines are matched by position, so
        // one inserted line makes those after it differ too.
        for (qsizetype i = 0; i < std::max(lines.size(), expected.size()); ++i)
            if (lines.value(i) != expected.value(i))
                differences += lines.value(i) + " instead of " + expected.value(i) + '\n';
        return differences.toStdString();
    }

    // The first document stays open, so both can be compared. The caller has to hold the returned
    // reference for as long as it uses parts found in it.
    LitRef<CLitVornic> Reopen() {
        const QString path = m_folder.filePath("parts.vrk");
        EXPECT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));
        const LitRef<CLitVornic> core = OpenDocument(path);
        core->GetSceneManager()->GetSceneRoot();
        return core;
    }
    // Idents must survive saving for this to work. A counterpart that is no actor makes the cast
    // throw std::bad_cast.
    static CLitActor& Find(const CLitVornic& core, const CLitActor& part) {
        return dynamic_cast<CLitActor&>(
            *core.GetObjGlobalServer()->FindModifiable(part.GetIdent()));
    }

    // Declared first and so destroyed last: the parts are released before the document, and the
    // folder with the saved file is deleted after both.
    QTemporaryDir m_folder;
    LitRef<CLitVornic> m_core = MakeDocument();
    LitRef<CLitKAssyGroup> m_group;
    LitRef<CLitActorMesh> m_bolt, m_twin, m_lamp;
};

// Tries every change alone on the bolt and on the lamp. The final Undo restores the start, so the
// next change begins from the same state.
TEST_F(LitEditedMeshTest, EveryChangeComesBackByUndo) {
    for (const auto& change : ListChanges())
        for (CLitActor* part : {m_bolt.get(), m_lamp.get()}) {
            SCOPED_TRACE(qPrintable(ToText(*change)));
            const QStringList start = Describe();
            Change(*part, change);
            const QStringList changed = Describe();
            Undo();
            EXPECT_EQ(ListDifferences(start), "");
            Redo();
            EXPECT_EQ(ListDifferences(changed), "");
            Undo();
        }
}

TEST_F(LitEditedMeshTest, ChainsOfChangesAreUndoneAndRedoneStepByStep) {
    const std::vector<LitRef<CLitProperty>> changes = ListChanges();
    const std::vector<LitRef<CLitProperty>> ofGroups{Make<CLitPropColor>(u"Actor.Color", BLACK),
                                                     Make<CLitPropUChar>(u"Actor.Alpha", 90)};
    // LIT_ROUNDS can only raise the number: unset reads as 0 and gives 48, 10 gives 48 as well,
    // and 200 gives 200.
    const int rounds = std::max(qEnvironmentVariableIntValue("LIT_ROUNDS"), 48);
    // With a fixed seed and plain remainders, the same steps are drawn on every run as long as the
    // list of changes is the same.
    std::mt19937 random(1);
    for (int round = 0; round < rounds; ++round) {
        // Odd rounds record with automatic keys. Together with the choice of part below, rounds 0
        // and 1 edit the bolt and 2 and 3 the lamp, so four rounds cover each part in both modes.
        m_core->GetKeyframer()->SetAutoKey(round % 2);
        std::vector<QStringList> states{Describe()};
        QString steps;
        // Fewer than the history keeps.
        for (int step = 0; step < 8; ++step) {
            // About one step in twelve paints the group instead, which mixes its colour and alpha
            // with those of the parts below it.
            const bool ofGroup = random() % 12 == 0;
            const auto& change =
                ofGroup ? ofGroups[random() % 2] : changes[random() % changes.size()];
            CLitKAssyGroup& object = ofGroup ? *m_group : round % 4 < 2 ? *m_bolt : *m_lamp;
            steps += object.GetName() + ' ' + ToText(*change) + '\n';
            Change(object, change);
            states.push_back(Describe());
        }
        SCOPED_TRACE(qPrintable(steps));
        // Goes all the way back, forth and back again. Ending with undo returns to the first
        // state, from which the next round starts.
        for (const bool forth : {false, true, false})
            for (std::size_t i = 1; i < states.size(); ++i) {
                forth ? Redo() : Undo();
                // Eight steps give nine states. Undoing leads from index 7 (9 - 1 - 1) down to 0,
                // redoing from 1 up to 8.
                const std::size_t now = forth ? i : states.size() - 1 - i;
                // Stops the test at the first mismatch, as every later step would build on a wrong
                // state.
                ASSERT_EQ(ListDifferences(states[now]), "")
                    << now << (forth ? " redone" : " undone");
            }
    }
}

// The tool tip is set before the renaming, and only the renaming is undone and redone, so the text
// must outlast both. The lamp is renamed twice in a row, and the later name has to be the one in
// the saved file.
TEST_F(LitEditedMeshTest, ToolTipsFollowTheNameAndKeepTheirOwnText) {
    Change(*m_bolt, Make<CLitPropString>(u"Actor.ToolTip", "Tighten by hand"));
    Change(*m_bolt, Make<CLitPropString>(u"Actor.Name", "Screw"));
    Undo();
    Redo();
    EXPECT_EQ(m_bolt->GetLabelText(), "Screw");
    EXPECT_EQ(m_bolt->GetToolTipText(), "Tighten by hand");

    for (const char* name : {"Light", "Torch"})
        Change(*m_lamp, Make<CLitPropString>(u"Actor.Name", name));
    EXPECT_EQ(Find(*Reopen(), *m_lamp).GetLabelText(), "Torch");
}

TEST_F(LitEditedMeshTest, ToolTipChoicesAreThoseOfTheMoment) {
    const auto choose = [&](QStringView start) {
        // Fetched anew for each choice, because the items depend on the group's name and the meta
        // properties, which change between the calls below.
        const auto choices = m_bolt->GetPropertyById(IdOf(u"Actor.LinkedToolTipProperty"));
        auto& list = dynamic_cast<CLitPropEnum&>(*choices);
        for (const std::uint32_t item : list.GetItems().keys())
            if (list.GetItems()[item].label.contains(start)) list.SetValue(item);
        Change(*m_bolt, choices);
        return m_bolt->GetLabelText();
    };
    EXPECT_EQ(choose(u"Actor.Name"), "Bolt");
    m_group->SetDisplayName("Cover");
    m_bolt->AddMetaProperty(Make<CLitPropString>(u"Meta.Part number", "4711"));
    EXPECT_EQ(choose(u"Cover"), "Cover");
    EXPECT_EQ(choose(u"Part number"), "4711");
}

// Colours set on the bolt and the group must not end up in the stored looks of the faces. The
// looks of twin and lamp are noted before painting, to be compared once the paint is gone.
TEST_F(LitEditedMeshTest, WhatIsPaintedOnGeometryIsNoPartOfIt) {
    const std::string twin = DescribeLook(*m_twin), lamp = DescribeLook(*m_lamp);
    Change(*m_bolt, Make<CLitPropColor>(u"Actor.Color", BLUE));
    Change(*m_group, Make<CLitPropUChar>(u"Actor.Alpha", 128));
    Change(*m_group, Make<CLitPropColor>(u"Actor.Color", CLitColor(0, 255, 0)));
    const QStringList before = Describe();
    const LitRef<CLitVornic> core = Reopen();
    EXPECT_EQ(ListDifferences(before), "") << "saving changes nothing";
    for (const CLitActor* part : {m_bolt.get(), m_twin.get(), m_lamp.get()})
        EXPECT_EQ(DescribeLook(Find(*core, *part)), DescribeLook(*part));

    // The group gives its colours up.
    CLitAssyGroup& group = *Find(*core, *m_bolt).GetParent();
    // Done in the reopened document, so the looks that appear beneath must have come from the file
    // and not from memory.
    group.RemoveTrack(IdOf(u"Actor.Color"), true);
    group.RemoveTrack(IdOf(u"Actor.Alpha"), true);
    core->GetSceneManager()->GetSceneRoot();
    EXPECT_EQ(Find(*core, *m_bolt).GetOwnColor(), BLUE);
    EXPECT_EQ(DescribeLook(Find(*core, *m_twin)), twin);
    EXPECT_EQ(DescribeLook(Find(*core, *m_lamp)), lamp);
}

// The colours are already set when the geometry is unloaded and loaded again, and must be applied
// to the faces that arrive. Fetching the root in between brings the scene up to date while the
// groups are unloaded.
TEST_F(LitEditedMeshTest, GeometryThatComesLateLooksAsIfItHadBeenThere) {
    Change(*m_bolt, Make<CLitPropColor>(u"Actor.Color", BLUE));
    Change(*m_group, Make<CLitPropUChar>(u"Actor.Alpha", 128));
    const LitRef<CLitVornic> core = Reopen();
    CLitKAssyRoot* const root = core->GetSceneManager()->GetAssyRoot();
    core->GetLoadOnDemandManager()->UnloadGroups({root}, false);
    core->GetSceneManager()->GetSceneRoot();
    core->GetLoadOnDemandManager()->LoadGroups({root});
    core->GetSceneManager()->GetSceneRoot();
    for (const CLitActor* part : {m_bolt.get(), m_twin.get(), m_lamp.get()})
        EXPECT_EQ(DescribeLook(Find(*core, *part)), DescribeLook(*part));
}

// The loop gives up after 20 seconds, so a cost that grows with the number of instances shows as
// fewer than 10,000 bolts.
TEST_F(LitEditedMeshTest, ManyInstancesTakeTheirOutlineAngleOneByOneInNoTime) {
    const auto angle = Make<CLitPropNumerical<float>>(u"Actor.Outline.Angle", 1.0f);
    QElapsedTimer clock;
    clock.start();
    std::vector<LitRef<CLitActorMesh>> bolts;
    // As while a document is read.
    while (bolts.size() < 10'000 && clock.elapsed() < 20'000) {
        bolts.push_back(LitMake<CLitActorMesh>(m_core.get()));
        bolts.back()->SetGeode(LitCopyGeode(*m_bolt->GetGeometryGeode()).get());
        m_core->GetObjGlobalServer()->RegisterGeode(bolts.back()->GetGeometryGeode());
        // Applied directly and not through Change, so neither the history nor a scene update for
        // each bolt adds to the time.
        bolts.back()->FindModifier(angle->GetID(), true)->Apply(angle.get());
    }
    EXPECT_EQ(bolts.size(), 10'000u);
    // The twin was never given an angle itself; it has the value because the angle belongs to the
    // geometry it shares with the copies.
    EXPECT_EQ(m_twin->GetOutlineAngle(), 1);
}

// The lamp is cloned while the group paints it blue, and the clone is hung under the root, outside
// that group. It must then show the faces' own colours, not the blue.
TEST_F(LitEditedMeshTest, CopiesRememberTheColoursUnderThePaint) {
    const std::string lamp = DescribeLook(*m_lamp);
    Change(*m_group, Make<CLitPropColor>(u"Actor.Color", BLUE));
    const auto copy = LitClone(*m_lamp);
    m_core->GetSceneManager()->GetAssyRoot()->AddChild(copy.get());
    m_core->GetSceneManager()->GetSceneRoot();
    EXPECT_EQ(DescribeLook(*copy), lamp);
}

} // namespace

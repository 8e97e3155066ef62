/*
 * Builds small scenes in which text labels point at a part and show something of it: its name, its
 * number, CAD data or a group above it. A label gets its text either from a linked property, set
 * by name, or from a $(...) placeholder inside its own string. The tests then rename, move,
 * renumber, delete or reload what is pointed at and compare the displayed text, often again after
 * Undo and Redo. Where a label refers into another product file, the documents are written as XML
 * into a temporary folder, and the labels are looked up anew once a document has been opened.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/annotations/text/LitPlaceholders.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitKCmdChangeAssy.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropString.h"
#include "platform/SafeFile.h"
#include "tests/engine/annotations/TextFixture.h"

namespace {

/// Labels that show something of the part that they point at.
class PartLabels : public TextFixture {
protected:
    // Returns the text as drawn, with links and placeholders resolved. GetTextString() gives the
    // stored string instead, so a label can hold "A $(Actor.Name)!" and show "A Plate!".
    static std::string Shown(const CLitText& text) {
        return text.GetDrawText()->GetDisplayedText().toStdString();
    }
};

// A linked label follows its part until somebody types a text that differs from the shown one.
// Cancelling, or confirming without a change, must leave the link in place.
TEST_F(PartLabels, OnlyANewTextEndsTheLink) {
    const auto part = AddMesh("Plate", 0, 0);
    const auto text = AddText("unused", part.get(), {});
    text->SetLinkedPropertyName("Actor.Name");
    // Edits the label as a user does: F2 opens the editor with the shown text, typing appends to
    // it, and the given key ends the edit. The part must be called "Plate" when this runs, since
    // the check in the middle expects that name plus the typed letters.
    const auto edit = [&](const QString& typed, int end) {
        GetSelections().Select(text.get());
        Look();
        Type(Qt::Key_F2);
        m_viewport->OnChar(typed);
        EXPECT_EQ(Shown(*text), "Plate" + typed.toStdString());
        Type(end);
    };
    // Both edits together may add one step, made by selecting the label the first time. The
    // cancelled edit, the unchanged one and the second selection of the same label add none.
    const std::size_t steps = GetHistory().GetDoneCount();
    edit("s", Qt::Key_Escape);
    edit("", Qt::Key_Return);
    EXPECT_EQ(GetHistory().GetDoneCount(), steps + 1) << "the selection";
    part->SetDisplayName("Lid");
    EXPECT_EQ(Shown(*text), "Lid");

    // The name goes back to "Plate" because edit() counts on it. This time "Plates" is confirmed,
    // so the later renaming to "Lid" no longer reaches the label.
    part->SetDisplayName("Plate");
    edit("s", Qt::Key_Return);
    part->SetDisplayName("Lid");
    EXPECT_EQ(Shown(*text), "Plates");
    // Undo brings back the link and not the old wording: the label shows "Lid", the present name,
    // although it said "Plate" when the edit began.
    GetHistory().Undo();
    EXPECT_EQ(Shown(*text), "Lid");
    GetHistory().Redo();
    EXPECT_EQ(Shown(*text), "Plates");
}

// Level 1 is the group that directly holds the part and level 2 the group above that. At first the
// plate is in Door, which is in House, so the two labels read "Door of House".
TEST_F(PartLabels, ShowTheGroupIntoWhichTheirPartHasCome) {
    const auto house = AddGroup("House"), garage = AddGroup("Garage");
    const auto door = AddGroup("Door", house.get()), frame = AddGroup("Frame", house.get());
    for (const auto& group : {house, garage, door, frame})
        group->SetDisplayName(group->GetName());
    const auto part = AddMesh("Plate", 0, 0, door.get());
    const auto inner = AddText("", part.get(), {}), outer = AddText("", part.get(), {0.5f, 0, 0});
    inner->SetLinkedPropertyName("Level 1");
    outer->SetLinkedPropertyName("Level 2");
    Look();
    // Moves a node under another parent and checks both labels after the move, after Undo and
    // after Redo. The move stays done at the end, so the next call starts from its result; that is
    // why the former text is read here and not passed in.
    const auto expectMoved = [&](CLitAssyNode& node, CLitAssyGroup& parent, const char* moved) {
        const auto show = [&] {
            Look();
            return Shown(*inner) + " of " + Shown(*outer);
        };
        const std::string former = show();
        const auto move = LitMake<CLitKCmdChangeAssy>(m_core.get());
        move->SetParent(&node, &parent);
        GetHistory().PushCommand(move);
        EXPECT_EQ(show(), moved);
        GetHistory().Undo();
        EXPECT_EQ(show(), former);
        GetHistory().Redo();
        EXPECT_EQ(show(), moved);
    };
    // The part changes its group within House, so only level 1 changes.
    expectMoved(*part, *frame, "Frame of House");
    // Now the group itself moves and the part stays in it. Level 1 keeps its text and level 2 must
    // change, although the part's own parent is the same as before.
    expectMoved(*frame, *garage, "Frame of Garage");
}

// The number shown is the nearest one that is not empty, going from the part up to its component
// and on to the assembly. A number typed into the callout must land on the component, where the
// shown one came from.
TEST_F(PartLabels, ShowAndChangeTheNumberThatTheirPartsComponentHas) {
    constexpr std::int32_t CAD_PART = 1;
    const auto assembly = AddGroup("Assembly"), component = AddGroup("Base", assembly.get());
    // The node type goes to the group and not to the mesh of the same name below it. The last part
    // of the test relies on this when it expects the typed number on the group.
    component->StoreNodeType(CAD_PART);
    const auto part = AddMesh("Base", 0, 0, component.get());
    const auto callout = AddText<CLitCallout>("", part.get(), {});
    const auto label = AddText("", part.get(), {});
    for (CLitText* const text : {static_cast<CLitText*>(callout.get()), label.get()})
        text->SetLinkedPropertyName("Actor.BomId");
    const auto quoting = AddText("Pos.$(0#Actor.BomId)", part.get(), {});
    // The rows build on each other, so their order counts. With 5 on the assembly, a 1 on the
    // component wins; clearing it brings back 5; a 3 on the part wins and clearing it brings back
    // 5 again. Clearing the assembly leaves no number at all. The last row puts 1 on the component
    // for the edit that follows.
    const std::tuple<CLitModifiable*, const char*, const char*> changes[] = {
        {assembly.get(), "5", "5"}, {component.get(), "1", "1"}, {component.get(), "", "5"},
        {part.get(), "3", "3"},     {part.get(), "", "5"},       {assembly.get(), "", " "},
        {component.get(), "1", "1"}};
    for (const auto& [object, number, shown] : changes) {
        Look();
        Change<CLitPropString>(*object, u"Actor.BomId", QString(number));
        Look();
        EXPECT_EQ(Shown(*callout), shown);
        EXPECT_EQ(Shown(*label), shown);
        // Without a number a linked label shows a single space, while the placeholder adds nothing
        // to its sentence. Trimming turns " " into "", so "Pos." is expected there.
        EXPECT_EQ(Shown(*quoting), "Pos." + QString(shown).trimmed().toStdString());
    }

    // The callout shows the component's "1", and typing "2" behind it makes "12". The part had no
    // number of its own and must not get one from this.
    GetSelections().Select(callout.get());
    Look();
    Type(Qt::Key_F2);
    m_viewport->OnChar("2");
    Type(Qt::Key_Return);
    EXPECT_EQ(Shown(*callout), "12");
    EXPECT_EQ(component->GetBomId(), "12");
    EXPECT_EQ(part->GetBomId(), "");
    const QString name = callout->GetIdent();
    SaveAndReopen();
    EXPECT_EQ(Shown(dynamic_cast<CLitText&>(*m_core->GetObjGlobalServer()->FindModifiable(name))),
              "12");
}

// The material is stored on the component group while label and selection refer to the mesh below
// it. Both the label and the property manager must find it there.
TEST_F(PartLabels, ShowWhatCadSaysOfTheirPartAsItsPropertiesDo) {
    constexpr std::int32_t CAD_PART = 1;
    const auto component = AddGroup("Base");
    component->StoreNodeType(CAD_PART);
    const auto part = AddMesh("Base", 0, 0, component.get());
    const auto material = LitMake<CLitPropString>(u"Meta.Material");
    material->SetValue("Steel");
    component->AddMetaProperty(material);
    const auto label = AddText("", part.get(), {});
    label->SetLinkedPropertyName("Meta.Material");
    Look();
    EXPECT_EQ(Shown(*label), "Steel");

    GetSelections().Select(part.get());
    CLitPropertyManager& manager = *m_core->GetPropertyManager();
    const auto* const shown = manager.GetShownProperties().Find<CLitPropString>(u"Meta.Material");
    ASSERT_TRUE(shown);
    EXPECT_EQ(shown->GetValue(), "Steel");
    // The property shown for the selected part must name the component as its object, so that an
    // edit goes to the node that stores the value and not to the mesh.
    EXPECT_EQ(manager.GetObjectsOf(material->GetID()),
              CLitSelection::ObjectSet{LitRef<CLitModifiable>(component.get())});
    Change<CLitPropString>(*component, u"Meta.Material", QStringLiteral("Brass"));
    Look();
    EXPECT_EQ(Shown(*label), "Brass");
}

// A link to a level that the new part lacks falls back to one that exists, but only for as long as
// the label points there. Plate has Door and House above it before the root; Lid has just the
// root.
TEST_F(PartLabels, ShowTheSameGroupAgainOnceTheyPointBackAtTheirPart) {
    const auto house = AddGroup("House"), door = AddGroup("Door", house.get());
    const auto plate = AddMesh("Plate", -0.6f, 0, door.get());
    AddMesh("Lid", 0.6f, 0);
    for (CLitAssyNode* const group : std::initializer_list<CLitAssyNode*>{&GetRoot(), &*house})
        group->SetDisplayName(group == &GetRoot() ? "Product" : "House");
    const auto text = AddText("", plate.get(), {});
    text->SetLinkedPropertyName("Level 2");
    // The state at rest holds the anchor on Plate and the link to level 2. The drag at time 1 must
    // leave both untouched.
    text->CaptureNeutralSet();

    m_core->GetKeyframer()->SetTimePos(1, nullptr, true);
    GetSelections().Select(text.get());
    Look();
    // The drop lands on Lid. Level 2 is out of reach there, so the label shows the root, and its
    // level property reads "Product (level 1)".
    Drag(Seen(text->FindAnchor(LIT_ANCHOR_TARGET)), {430, 200});
    EXPECT_EQ(Shown(*text), "Product");
    const LitRef<CLitProperty> level = text->GetPropertyById(IdOf(u"Text.LinkedParentLevel"));
    EXPECT_EQ(dynamic_cast<CLitPropEnum&>(*level).GetValueDisplayText(), "Product (level 1)");
    // Back at time 0 the anchor is on Plate again, and the label must be at level 2 again too, not
    // stuck at the level 1 that it had on Lid.
    m_core->GetKeyframer()->SetTimePos(0, nullptr, true);
    EXPECT_EQ(Shown(*text), "House");
}

// A placeholder may name a part other than the one pointed at, by its ident. Label and tool tip
// must go on finding that part after the group around it has moved, after Undo and after
// reopening.
TEST_F(PartLabels, ShowTheSamePartOnceItStandsElsewhere) {
    const auto door = AddGroup("Door"), frame = AddGroup("Frame");
    const auto plate = AddMesh("Plate", 0, 0), quoted = AddMesh("Bolt", 1, 0, door.get());
    // The two numbers differ so that a reference resolved to the wrong part shows: "1" would mean
    // that the plate was read instead of the bolt.
    Set<CLitPropString>(*plate, u"Actor.BomId", QStringLiteral("1"));
    Set<CLitPropString>(*quoted, u"Actor.BomId", QStringLiteral("2"));
    const QString reference = "$(" + quoted->GetIdent() + "#Actor.BomId)";
    Set<CLitPropString>(*plate, u"Actor.LinkedToolTipPropertyName", QStringLiteral("Label String"));
    Set<CLitPropString>(*plate, u"Actor.ToolTip", reference);
    const auto text = AddText("No. " + reference, plate.get(), {});
    // The document is saved at rest further down, so the strings and numbers set here have to be
    // part of that state.
    for (CLitModifiable* const object :
         std::initializer_list<CLitModifiable*>{plate.get(), quoted.get(), text.get()})
        object->CaptureNeutralSet();
    const auto expectQuoted = [this](const CLitActor& part, const CLitText& label,
                                     const char* when) {
        EXPECT_EQ(Shown(label), "No. 2") << when;
        EXPECT_EQ(ExpandPlaceholders(m_core.get(), &part, part.GetToolTipText()), "2") << when;
    };

    const auto move = LitMake<CLitKCmdChangeAssy>(m_core.get());
    move->SetParent(door.get(), frame.get());
    GetHistory().PushCommand(move);
    expectQuoted(*plate, *text, "moved");
    GetHistory().Undo();
    expectQuoted(*plate, *text, "undone");
    // The stored string must be exactly the old one after Undo. A check of the shown number alone
    // would not notice a reference left in another form.
    EXPECT_EQ(text->GetTextString(), "No. " + reference);
    GetHistory().Redo();
    const QString plateName = plate->GetIdent(), textName = text->GetIdent();
    SaveAtRestAndReopen();
    const CLitObjGlobalServer& server = *m_core->GetObjGlobalServer();
    expectQuoted(dynamic_cast<CLitActor&>(*server.FindModifiable(plateName)),
                 dynamic_cast<CLitText&>(*server.FindModifiable(textName)), "opened");
}

// Once its part is deleted, a label goes on showing the last text it had, and that text must
// survive saving and opening.
TEST_F(PartLabels, KeepWhatTheyShowedOfADeletedPart) {
    const auto part = AddMesh("Plate", 0, 0, AddGroup("Door").get());
    Set<CLitPropString>(*part, u"Actor.BomId", QStringLiteral("7"));
    // One label per way to get a text: a placeholder in the label's own string, the part's name,
    // the part's number, and the group that holds it. The x values set the labels side by side.
    const struct {
        const char *string, *linked;
        float x;
    } cases[] = {{"A $(Actor.Name)!", "Text String", -0.5f},
                 {"", "Actor.Name", 0},
                 {"", "Actor.BomId", 0.5f},
                 {"", "Level 1", 1}};
    // Keyed by ident, because the labels are met in the scene's order after reopening, which need
    // not be the order of creation.
    std::map<QString, std::string> shown;
    for (const auto& [string, linked, x] : cases) {
        const auto text = AddText(string, part.get(), {}, {x, 0.4f, 0});
        text->SetLinkedPropertyName(linked);
        shown[text->GetIdent()] = Shown(*text);
    }
    const auto command = LitMake<CLitCmdChangeActors>(m_core.get());
    command->RemoveActor(part.get());
    GetHistory().PushCommand(command);
    SaveAndReopen();
    std::size_t found = 0;
    for (CLitActor* const actor : GetScene().GetActors(LitActorCategory::LIT_TEXTS)) {
        ++found;
        EXPECT_EQ(Shown(dynamic_cast<CLitText&>(*actor)), shown[actor->GetIdent()]);
    }
    // Without this count the test would also pass if no label had come back from the file.
    EXPECT_EQ(found, std::size(cases));
}

// What a label points at during the animation must not leak into the saved state. One label has no
// part at rest and is pulled onto one; the other has a part at rest and loses it.
TEST_F(PartLabels, AreSavedAsTheyAreAtRestWhateverTheyPointAtMeanwhile) {
    const auto part = AddMesh("Plate", 0, 0), lost = AddMesh("Lid", 0.8f, 0);
    const auto pulled = AddText("$(Actor.Name)", nullptr, {-0.6f, -0.6f, 0});
    const auto freed = AddText("", lost.get(), {0.8f, 0, 0});
    freed->SetLinkedPropertyName("Actor.Name");
    for (const auto& text : {pulled, freed})
        text->CaptureNeutralSet();

    // A drop becomes a key.
    GetSelections().Select(pulled.get());
    Look();
    Drag(Seen(pulled->FindAnchor(LIT_ANCHOR_TARGET)), {300, 200});
    EXPECT_EQ(Shown(*pulled), "Plate");
    const auto command = LitMake<CLitCmdChangeActors>(m_core.get());
    command->RemoveActor(lost.get());
    GetHistory().PushCommand(command);
    // An anchor without an owner. It carries the id of the target so that it takes the place of
    // the label's own target anchor.
    const auto nowhere = LitMake<CLitAnchor3D>();
    nowhere->m_nId = LIT_ANCHOR_TARGET;
    freed->MoveAnchor(LitMake<CLitPropAnchor>(*nowhere).get());

    const QString pulledName = pulled->GetIdent(), freedName = freed->GetIdent();
    SaveAtRestAndReopen();
    const auto find = [&](const QString& name) {
        return dynamic_cast<CLitText*>(m_core->GetObjGlobalServer()->FindObject(name));
    };
    ASSERT_TRUE(find(pulledName) && find(freedName));
    // The label pulled onto Plate had no part at rest, so its placeholder is saved as it was
    // written. The other pointed at Lid at rest and still says so, although Lid is deleted by now.
    EXPECT_EQ(find(pulledName)->GetTextString(), "$(Actor.Name)");
    EXPECT_EQ(Shown(*find(freedName)), "Lid");
}

// A label in an outer document points into a product file that is exchanged for one without the
// part. It must keep its words meanwhile, remain editable, and find the part again if that
// returns.
TEST_F(PartLabels, GoOnSayingWhatTheySaidOfAPartThatItsProductLacksSince) {
    const auto plate = AddMesh("Plate", 0, 0);
    // The labels attach to "unit.Plate", which is the group's ident followed by this name.
    plate->SetName("Plate");
    AddMesh("Bolt", 0.5f, 0);
    const QTemporaryDir folder;
    const auto save = [&](const QString& name) {
        EXPECT_TRUE(m_core->GetIOManager()->SaveByExtension({}, folder.filePath(name), {}));
    };
    // The order of these steps makes the two products: the first file is written with the plate,
    // the second after its removal.
    save("whole.vrk");
    GetRoot().RemoveChild(plate.get());
    save("corrected.vrk");
    const QString outer = folder.filePath("outer.vrkXml");
    // The arguments are the label's ident, its own string and the property it is linked to. The
    // target anchor is attached to the plate inside the product.
    constexpr char LABEL[] =
        R"(<CLitText Ident="%1"><Dynamic><Anchor>0#</Anchor></Dynamic><Neutral>)"
        R"(<Text.String Value="%2"/><Text.LinkedPropertyName Value="%3"/>)"
        R"(<Anchor.0 AnchorId="0" AttachId="unit.Plate"><Frame/></Anchor.0></Neutral></CLitText>)";
    const QString label = QString::fromLatin1(LABEL);
    ASSERT_TRUE(platform::saveFile(
        outer,
        (R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable">)"
         R"(<CLitAssyRoot Ident="-1"><CLitAssyGroup Ident="unit" IsInstanceOf="unit.vrk"/>)" +
         label.arg("Linked", "first", "Actor.Name") +
         label.arg("Typed", "A $(Actor.Name)!", "Text String") +
         "</CLitAssyRoot></Server></DocumentVRK>")
            .toUtf8()));
    // Looks the label up on each call. Opening a document replaces the objects, so a reference
    // kept from before would no longer be valid.
    const auto find = [this](const char* name) -> CLitText& {
        return dynamic_cast<CLitText&>(*m_core->GetObjGlobalServer()->FindModifiable(name));
    };
    const auto openWith = [&](const char* product) {
        // QFile::copy does not overwrite, so the former product has to go first.
        QFile::remove(folder.filePath("unit.vrk"));
        QFile::copy(folder.filePath(product), folder.filePath("unit.vrk"));
        ShowDocument(outer);
        return Shown(find("Linked")) + ", " + Shown(find("Typed"));
    };
    // The first round lets the labels read the plate and saves what they said. The second
    // "corrected" round opens a file that was saved while the plate was already gone, so the words
    // must have been handed on. The last one brings the plate back.
    for (const char* const product : {"whole.vrk", "corrected.vrk", "corrected.vrk", "whole.vrk"}) {
        EXPECT_EQ(openWith(product), "Plate, A Plate!") << product;
        EXPECT_EQ(find("Typed").GetTextString(), "A $(Actor.Name)!");
        save("outer.vrkXml");
    }

    openWith("corrected.vrk");
    const auto isListed = [&](QStringView key) {
        return find("Linked").FindModifier(IdOf(key), false) != nullptr;
    };
    // Even without its part the label counts as linked: the link is offered for editing and its
    // own string is not. Linking it to "Text String" shows the stored "first" and swaps that.
    EXPECT_TRUE(isListed(u"Text.LinkedProperty"));
    EXPECT_FALSE(isListed(u"Text.String"));
    Change<CLitPropString>(find("Linked"), u"Text.LinkedPropertyName", "Text String");
    EXPECT_EQ(Shown(find("Linked")), "first");
    EXPECT_TRUE(isListed(u"Text.String"));
    GetHistory().Undo();
    EXPECT_EQ(Shown(find("Linked")), "Plate");
    // The first edit erases the five letters of "Plate" and types "first", which is the very
    // string already stored in the label; it must end the link all the same. The second only
    // appends an "s".
    const struct {
        std::size_t nErased;
        const char* typed;
        const char* shown;
    } edits[] = {{5, "first", "first"}, {0, "s", "Plates"}};
    for (const auto& [nErased, typed, shown] : edits) {
        GetSelections().Select(&find("Linked"));
        Look();
        Type(Qt::Key_F2);
        for (std::size_t i = 0; i < nErased; ++i)
            Type(Qt::Key_Backspace);
        m_viewport->OnChar(typed);
        Type(Qt::Key_Return);
        EXPECT_EQ(Shown(find("Linked")), shown);
        GetHistory().Undo();
        EXPECT_EQ(Shown(find("Linked")), "Plate");
    }
    // The loop ended with Undo, so this restores "Plates". Being typed, it must stay even when the
    // product with the plate is opened again.
    GetHistory().Redo();
    save("outer.vrkXml");
    EXPECT_EQ(openWith("whole.vrk"), "Plates, A Plate!");
}

// A label on a part that is not loaded yet has no place to be drawn at. It must appear once the
// part is loaded and then move along with it.
TEST_F(PartLabels, WaitUnseenUntilTheirPartIsLoaded) {
    AddMesh("Plate", 0, 0)->SetName("Plate");
    const QTemporaryDir folder;
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, folder.filePath("unit.vrkXml"), {}));
    QFile outer(folder.filePath("outer.vrkXml"));
    ASSERT_TRUE(outer.open(QIODevice::WriteOnly));
    outer.write(R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable">)"
                R"(<CLitAssyRoot Ident="-1"><CLitAssyGroup Ident="unit" )"
                R"(IsInstanceOf="unit.vrkXml"/><CLitText Ident="Text"><Dynamic><Anchor>0#</Anchor>)"
                R"(</Dynamic><Neutral><Text.Foreground.Color R="0" G="0" B="255"/>)"
                R"(<Text.LinkedPropertyName Value="Actor.Name"/><Text.Position X="0.4" Y="0.4"/>)"
                R"(<Anchor.0 AnchorId="0" AttachId="unit.Plate"><Frame/></Anchor.0></Neutral>)"
                R"(</CLitText></CLitAssyRoot></Server></DocumentVRK>)");
    outer.close();

    // The preference belongs to a shared instance, so it is switched off only while the document
    // opens and back on at once, before anything else depends on it.
    CLitVornicPreferences::GetInstance().SetLoadProduct(false);
    ShowDocument(outer.fileName());
    CLitVornicPreferences::GetInstance().SetLoadProduct(true);
    EXPECT_TRUE(FindInk(Look()).isNull());
    m_core->GetLoadOnDemandManager()->LoadGroups({GetScene().GetAssyRoot()});
    LookFromFront(); // the first parts were fitted into the view
    const QRect there = FindInk(Look());
    EXPECT_FALSE(there.isNull());
    auto& text = dynamic_cast<CLitText&>(*m_core->GetObjGlobalServer()->FindModifiable("Text"));
    EXPECT_EQ(Shown(text), "Plate");
    auto& plate =
        dynamic_cast<CLitActor&>(*m_core->GetObjGlobalServer()->FindModifiable("unit.Plate"));
    // Moving the plate by half a unit to the left must carry the label along by about 100 pixels.
    plate.SetLocalFrame(At(-0.5f));
    EXPECT_NEAR(FindInk(Look()).left(), there.left() - 100, 2);
}

// The product no longer has a "Plate", but its bodies list former paths. Labels must settle on the
// right body whether the product is loaded with the document or later.
TEST_F(PartLabels, FindTheBodyThatTheirPartHasBecomeWheneverThatIsLoaded) {
    AddMesh("Rest", 0, 0)->SetName("Rest");
    AddMesh("Whole", 0.5f, 0)->SetName("Whole");
    const QTemporaryDir folder;
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, folder.filePath("saved.vrkXml"), {}));
    // The XML written for each case below is a changed copy of saved.vrkXml under the name of
    // unit, so the geometry file is needed under that name as well.
    ASSERT_TRUE(QFile::copy(folder.filePath("saved.vrkGeom"), folder.filePath("unit.vrkGeom")));
    QFile saved(folder.filePath("saved.vrkXml"));
    ASSERT_TRUE(saved.open(QIODevice::ReadOnly));
    const QByteArray unit = saved.readAll();
    // This label stands before the group in the document and a second one behind it, so one is
    // read before its part can exist. Their anchors are at x = 0.5, where Whole is, and at x = 0,
    // where Rest is.
    const QByteArray label =
        R"(<CLitText Ident="Before"><Dynamic><Anchor>0#</Anchor></Dynamic><Neutral>)"
        R"(<Text.LinkedPropertyName Value="Actor.Name"/>)"
        R"(<Anchor.0 AnchorId="0" AttachId="unit.Plate"><Frame><Origin X="0.5"/></Frame></Anchor.0>)"
        R"(</Neutral></CLitText>)";
    ASSERT_TRUE(platform::saveFile(
        folder.filePath("outer.vrkXml"),
        R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable"><CLitAssyRoot Ident="-1">)" +
            label + R"(<CLitAssyGroup Ident="unit" IsInstanceOf="unit.vrkXml"/>)" +
            QByteArray(label).replace("Before", "Behind").replace("0.5", "0") +
            "</CLitAssyRoot></Server></DocumentVRK>"));

    // A path ending in a slash draws both labels to Whole, even if Rest lists "Plate" too. With
    // plain "Plate" on both bodies the place decides: the label at 0.5 goes to Whole and the one
    // at 0 to Rest.
    const struct {
        const char* what;
        const char* formerPathsOfRest;
        const char* formerPathsOfWhole;
        const char* behind;
    } cases[] = {{"united", "", "Plate/", "Whole"},
                 {"divided, with one that keeps the labels", "Plate", "Plate#Plate/", "Whole"},
                 {"divided", "Plate", "Plate", "Rest"}};
    for (const auto& [what, formerPathsOfRest, formerPathsOfWhole, behind] : cases) {
        const auto name = [](const char* ident, const char* paths) {
            return QByteArray("Ident=\"") + ident + "\" FormerPaths=\"" + paths + '"';
        };
        ASSERT_TRUE(
            platform::saveFile(folder.filePath("unit.vrkXml"),
                               QByteArray(unit)
                                   .replace("Ident=\"Rest\"", name("Rest", formerPathsOfRest))
                                   .replace("Ident=\"Whole\"", name("Whole", formerPathsOfWhole))));
        for (const bool late : {false, true}) {
            SCOPED_TRACE(std::string(what) + (late ? ", loaded late" : ""));
            CLitVornicPreferences::GetInstance().SetLoadProduct(!late);
            ShowDocument(folder.filePath("outer.vrkXml"));
            CLitVornicPreferences::GetInstance().SetLoadProduct(true);
            m_core->GetLoadOnDemandManager()->LoadGroups({GetScene().GetAssyRoot()});
            Look();
            for (const auto& [name, body] :
                 {std::pair("Before", "Whole"), std::pair("Behind", behind)}) {
                auto& text =
                    dynamic_cast<CLitText&>(*m_core->GetObjGlobalServer()->FindModifiable(name));
                EXPECT_EQ(Shown(text), body) << name;
                // The state at rest must name the same body as the shown anchor. Otherwise the
                // label would change its part on going back to rest.
                const CLitProperty* const rest = text.GetNeutralProperty(IdOf(u"Anchor.0"));
                const CLitDraw* const owner =
                    dynamic_cast<const CLitPropAnchor&>(*rest).GetValue().GetOwner();
                EXPECT_EQ(owner, text.FindAnchor(0)->GetOwner()) << name;
            }
        }
    }
}

} // namespace

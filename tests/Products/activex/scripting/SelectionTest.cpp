/*
 * Checks how scripts name objects and what they can do with those they named: select, highlight,
 * show, hide and ghost them, and ask about them. The calls go through Put, Get and Call as a page
 * would make them, and the results are read from the returned texts, from the core and from the
 * number of undo steps. Where a test runs through a table, the rows share one document, so a row
 * often starts from what the row before left. Several tests switch m_bUseGUID midway, which
 * changes what the following texts contain.
 */
#include "engine/actors/lights/LitLight.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/scene/drawn/LitPub.h"
#include "engine/viewport/LitViewportPropSet.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitViewManager.h"
#include "tests/Products/activex/scripting/ScriptedParts.h"

namespace {

using ScriptedSelection = ScriptedParts;

} // namespace

TEST_F(ScriptedSelection, texts_with_identifiers_and_with_names_select_alike) {
    // The property takes the path of a file in place of the text itself, which the fourth case
    // tries.
    m_user.write("bolts.xml", Named("P2#P3#").toUtf8());
    const QString bolts = R"(<CLitSelection><CLitModifiable Name="Bolt"/></CLitSelection>)";
    const struct {
        QString text;
        std::string selected;
    } cases[] = {{Named("G1.P1#"), "G1.P1"},
                 {Named("P2#P4#"), "G1.P2 P4"}, // the end of a path is enough
                 {bolts, "G1.P2 G2.P3"},        // both bear the name
                 {m_user.path("bolts.xml"), "G1.P2 G2.P3"},
                 {Named("Nobody#"), ""},
                 {"<CLitSelection", ""}};
    // Even a text that finds nobody or cannot be parsed is carried out: it empties the selection,
    // counts as one step and marks the document as modified.
    for (const auto& [text, selected] : cases) {
        SCOPED_TRACE(text.toStdString());
        const auto steps = CountSteps();
        m_api.m_bModified = false;
        Put("Selection", text);
        EXPECT_EQ(MembersIn(Get("Selection").toString()), selected);
        EXPECT_EQ(CountSteps(), steps + 1);
        EXPECT_TRUE(m_api.m_bModified);
    }
    // The two steps taken back are the broken text and the one with Nobody, so the selection from
    // the file returns.
    Call("Undo");
    Call("Undo");
    EXPECT_EQ(MembersIn(Get("Selection").toString()), "G1.P2 G2.P3");
    m_api.m_bUseGUID = false;
    EXPECT_EQ(MembersIn(Get("Selection").toString()), "Bolt Bolt");
}

TEST_F(ScriptedSelection, what_an_event_says_of_a_part_means_no_other_of_its_name) {
    // Drops the first word of the first entry and keeps all that follows, spaces included.
    const auto lastOf = [this](const char* event) {
        return m_api.Heard(event).value(0).section(u' ', 1);
    };
    m_api.m_bUseGUID = false;
    m_api.SetEventsMask(CLitVornicAPI::LIT_EVENT_PROPERTIES);
    m_api.OnClick(nullptr, &GetPart("G2.P3"));
    const QString bolt = lastOf("Click");
    // Read as a list, the text holds just the name that both bolts bear. The calls below show that
    // it still leads to G2.P3 alone.
    EXPECT_EQ(MembersIn(bolt), "Bolt");
    const auto namesOfBolts = [this] {
        return GetPart("G1.P2").GetDisplayName() + ' ' + GetPart("G2.P3").GetDisplayName();
    };
    Call("SetPropertySet", bolt, R"(<CLitPropertySet><Actor.Name Value="Nut"/></CLitPropertySet>)");
    EXPECT_EQ(namesOfBolts(), "Bolt Nut");
    // The event's text is kept from before the undo and then replayed as a property map. It has to
    // rename the same bolt again and leave G1.P2 as it is.
    const QString change = lastOf("ChangeProperties");
    Call("Undo");
    Call("SetPropertyMap", change);
    EXPECT_EQ(namesOfBolts(), "Bolt Nut");
    // Gives the part its old name back before the text of the click is used once more.
    Call("Undo");

    EXPECT_TRUE(Call("Remove", bolt).toBool());
    // By name the list could not tell which of the two bolts is left.
    m_api.m_bUseGUID = true;
    EXPECT_EQ(MembersIn(Call("GetAllActorsByType", "CLitActorMesh").toString()), "G1.P1 G1.P2 P4");
}

TEST_F(ScriptedSelection, a_script_moves_the_highlight) {
    EXPECT_EQ(Get("HighlightedObject").toString(), "");
    Put("HighlightedObject", Named("G1.P1#G2.P3#"));
    // Two parts were named, but only the first is highlighted.
    EXPECT_EQ(MembersIn(Get("HighlightedObject").toString()), "G1.P1");
    Put("HighlightedObject", "P4"); // no selection: nothing is highlighted
    EXPECT_EQ(Get("HighlightedObject").toString(), "");

    // Where objects go by name, a plain one will do, and an identifier too.
    m_api.m_bUseGUID = false;
    // The answers are display names in this mode, so the identifier P4 comes back as Shaft.
    for (const auto& [name, part] : {std::pair("Gear", "Gear"), {"P4", "Shaft"}}) {
        Put("HighlightedObject", name);
        EXPECT_EQ(MembersIn(Get("HighlightedObject").toString()), part);
    }
    m_api.m_bModified = false;
    // With names in use, a text that finds nobody leaves the highlight where it was and the
    // document unmodified. With identifiers, the unsuitable text above cleared it.
    Put("HighlightedObject", "Nobody");
    EXPECT_EQ(MembersIn(Get("HighlightedObject").toString()), "Shaft");
    EXPECT_FALSE(m_api.m_bModified);
}

TEST_F(ScriptedSelection, the_others_are_all_actors_that_are_not_named) {
    // Keeps only identifiers with a capital P, which drops the groups and leaves the cubes to
    // compare.
    const auto othersOf = [this](const QString& text) {
        QStringList parts;
        for (const QString& ident :
             QString::fromStdString(MembersIn(Call("GetInvertedSelection", text).toString()))
                 .split(' '))
            if (ident.contains('P')) parts << ident;
        return parts.join(' ').toStdString();
    };
    EXPECT_EQ(othersOf(Named("G1.P1#P4#")), "G1.P2 G2.P3");
    EXPECT_EQ(othersOf(Named("G1#")), "G1.P1 G1.P2 G2.P3 P4"); // a group isn't its parts
    // An empty text stands for the current selection, here P4, so P4 is missing from the others. A
    // selection text without members names nobody, and all four parts are others. Neither question
    // changes the selection.
    Put("Selection", Named("P4#"));
    EXPECT_EQ(othersOf(""), "G1.P1 G1.P2 G2.P3");
    EXPECT_EQ(othersOf(Named("")), "G1.P1 G1.P2 G2.P3 P4");
    EXPECT_EQ(MembersIn(Get("Selection").toString()), "P4");
}

TEST_F(ScriptedSelection, annotations_belong_to_families) {
    constexpr int NONE = 0, MEASUREMENT = 11;
    const QString box = Call("CreateBBox", 0, 0, 0, 1, 2, 3).toString();
    EXPECT_EQ(Call("GetFamily", box).toInt(), MEASUREMENT);
    EXPECT_EQ(Call("GetFamily", Named("P4#")).toInt(), NONE);
    EXPECT_EQ(Call("GetFamily", "").toInt(), NONE);
}

TEST_F(ScriptedSelection, visibility_changes_of_the_named_and_of_all_others) {
    const QStringList parts{"G1.P1", "G1.P2", "G2.P3", "P4"};
    // The script's numbers are one above the modes: 1 shows (mode 0), 2 hides (mode 1) and 3
    // ghosts (mode 2), while 0 leaves things as they are. In the first row G1 stands for P1 and
    // P2, which are shown, and the others are hidden: "0011". The second row then changes only P4,
    // which gives "0012".
    const struct {
        QString named;
        int visibility, ofOthers;
        std::string modes;
    } cases[] = {{Named("G1#"), 1, 2, "0011"}, // a group stands for what is below it
                 {Named("P4#"), 3, 0, "0012"},
                 {Named("P4#"), 0, 1, "0002"},
                 {Named("P4#"), 4, -1, "0002"}, // no such visibility
                 {"", 1, 3, "2222"}};
    for (const auto& [named, visibility, ofOthers, modes] : cases) {
        const auto steps = CountSteps();
        Call("SetVisibility", named, visibility, ofOthers);
        EXPECT_EQ(GetModes(parts), modes) << named.toStdString() << visibility << ofOthers;
        // The row with impossible numbers changes no mode but is still a step. The loop below can
        // therefore undo once for each row.
        EXPECT_EQ(CountSteps(), steps + 1);
    }
    for (std::size_t step = 0; step < std::size(cases); ++step)
        Call("Undo");
    EXPECT_EQ(GetModes(parts), "0000");
}

TEST_F(ScriptedSelection, of_several_parts_that_are_hidden_at_once_only_the_first_fades) {
    // Reads the newest command of the history, which has to be a visibility command, or the cast
    // throws.
    const auto fades = [this](const char* part) {
        Call("SetVisibility", Named(part), 2, 0);
        const auto& last = *GetCore().GetCommandManager()->GetHistory().back();
        return !dynamic_cast<const CLitCmdChangeVisibility&>(last).m_bAtOnce;
    };
    // Hides nothing, and so does not use up the fade: the next call still gets it.
    Call("SetVisibility", Named(""), 0, 1); // as they are
    EXPECT_TRUE(fades("G1.P1#"));
    EXPECT_FALSE(fades("G1.P2#"));
    EXPECT_FALSE(fades("G2.P3#"));
    // After a while hiding fades again. The condition carries out the call itself, so each try
    // adds another command.
    EXPECT_TRUE(waitFor([&] { return fades("P4#"); }));
}

TEST_F(ScriptedSelection, a_part_that_is_shown_alone_keeps_the_light_of_the_document) {
    const auto light = LitMake<CLitLight>(&GetCore());
    light->CLitObject::SetName("Lamp");
    light->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawLight>().get()).get());
    GetCore().GetSceneManager()->GetAssyRoot()->AddChild(light.get());
    LitActorList taken;
    GetCore().GetSceneManager()->TakeIn({light.get()}, taken);
    // A light is left alone when it is merely among the others, whether these are hidden or
    // ghosted. It goes out only when it is named, as in the third row, and the last row brings it
    // back.
    const struct {
        const char* named;
        int visibility, ofOthers;
        bool shines;
    } cases[] = {
        {"P4#", 1, 2, true}, {"P4#", 1, 3, true}, {"Lamp#", 2, 0, false}, {"", 0, 1, true}};
    for (const auto& [named, visibility, ofOthers, shines] : cases) {
        Call("SetVisibility", Named(named), visibility, ofOthers);
        EXPECT_EQ(light->IsVisible(), shines) << named << visibility << ofOthers;
    }
    Call("InvertVisibility", false);
    EXPECT_TRUE(light->IsVisible());
    Call("ShowNoShowCollaboration");
    EXPECT_TRUE(light->IsVisible());
    // Both are hidden by name, but ShowAll brings back only the part. The light stays off.
    Call("SetVisibility", Named("Lamp#P4#"), 2, 0);
    CLitUICommands(GetCore().GetCurrentViewport(), &GetCore()).ShowAll();
    EXPECT_TRUE(GetPart("P4").IsVisible());
    EXPECT_FALSE(light->IsVisible());
}

TEST_F(ScriptedSelection, what_is_not_loaded_yet_is_hidden_with_the_others) {
    // This group has no parts yet that could carry a mode, so the view manager keeps one under the
    // group's identifier.
    const auto later = LitMake<CLitKAssyGroup>(&GetCore());
    later->SetName("Later");
    later->SetInstance("later.vrkXml", {}, false, true);
    GetCore().GetSceneManager()->GetAssyRoot()->AddChild(later.get());
    // The rows build on each other: in the third the group is named with 0 and keeps the mode from
    // the second, although the others become ghosts.
    const struct {
        const char* named;
        int visibility, ofOthers;
        std::int32_t mode;
    } cases[] = {{"P4#", 1, 2, LIT_MODE_HIDDEN},
                 {"Later#", 1, 2, LIT_MODE_SHOWN},
                 {"Later#", 0, 3, LIT_MODE_SHOWN},
                 {"Later#", 3, 0, LIT_MODE_GHOSTED}};
    for (const auto& [named, visibility, ofOthers, mode] : cases) {
        Call("SetVisibility", Named(named), visibility, ofOthers);
        EXPECT_EQ(GetCore().GetViewManager()->m_missingContent[later->GetIdent()], mode)
            << named << visibility << ofOthers;
    }
}

TEST_F(ScriptedSelection, visibility_is_told_when_all_named_actors_share_it) {
    Call("SetVisibility", Named("G1.P1#"), 2, 0);
    Call("SetVisibility", Named("G1.P2#"), 3, 0);
    // The answer is 0 when the named actors differ, as the hidden P1 and the shown P4 do, or when
    // nothing is named. A group answers for itself: G1 counts as shown although one of its parts
    // is hidden and the other is a ghost.
    const struct {
        QString named;
        int visibility;
    } cases[] = {{Named("P4#G2.P3#"), 1}, {Named("G1.P1#"), 2}, {Named("G1.P2#"), 3},
                 {Named("G1.P1#P4#"), 0}, {Named("G1#P4#"), 1}, {"", 0}};
    for (const auto& [named, visibility] : cases)
        EXPECT_EQ(Call("GetVisibility", named).toInt(), visibility) << named.toStdString();

    const QStringList parts{"G1.P1", "G1.P2", "P4"};
    // Before this call the modes are "120". What is shown becomes hidden, and both hidden and
    // ghosted parts are shown: "001". With true, what is shown becomes a ghost instead, which
    // gives "220".
    Call("InvertVisibility", false);
    EXPECT_EQ(GetModes(parts), "001");
    Call("InvertVisibility", true);
    EXPECT_EQ(GetModes(parts), "220");
}

TEST_F(ScriptedSelection, annotations_are_hidden_together_and_shown_again) {
    const QString box = Call("CreateBBox", 0, 0, 0, 1, 2, 3).toString();
    // Each call turns the state of all annotations over, beginning with hiding them. The part
    // keeps its own visibility.
    for (const int visibility : {2, 1, 2}) {
        Call("ShowNoShowCollaboration");
        EXPECT_EQ(Call("GetVisibility", box).toInt(), visibility);
        EXPECT_EQ(Call("GetVisibility", Named("P4#")).toInt(), 1);
    }
}

TEST_F(ScriptedSelection, scripts_choose_the_colours_of_selections) {
    CLitCommandManager& commands = *GetCore().GetCommandManager();
    // The second round sets the colour that is already there. The call succeeds again but leaves
    // the document unmodified, which shows only because SetSaved clears the state first.
    for (const bool isNew : {true, false}) {
        commands.SetSaved();
        EXPECT_TRUE(Call("SetColor", 2, 10, 20, 30).toBool());
        EXPECT_EQ(GetCore().GetViewportSettings()->GetHighLightColor(), CLitColor(10, 20, 30));
        EXPECT_EQ(commands.IsModified(), isNew);
    }
    for (const int layer : {-1, 4})
        EXPECT_FALSE(Call("SetColor", layer, 1, 2, 3).toBool());
}

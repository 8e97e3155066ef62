/*
 * Runs the scripting calls that list, show, filter, export, import and update views, and checks
 * each outcome by view names. A test drives the document with Call, then compares what comes back:
 * the names in a selection text, the rows of the view list in the frame, or the events that m_api
 * has recorded. ScriptedViews opens the sample for every test, so its tests start from the eight
 * names in VIEWS and count on their order. ViewsOfParts captures its own views instead, for cases
 * where the set of parts changes between capture and import. State that a script changes stays in
 * the document, so the calls within a test depend on the ones before them.
 */
#include "engine/annotations/text/LitText.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/commands/views/LitCmdChangeListViews.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitITextEditing.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitCADView.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropIDServer.h"
#include "gui/panels/LitViewListCtrl.h"
#include "platform/SafeFile.h"
#include "platform/Xml.h"
#include "tests/Products/activex/scripting/ScriptedParts.h"

#include <QTimer>

namespace {

// Fixture whose document is the opened sample. Several tests reach a view by its index, where 1 is
// "Inside", so a change in the sample's order of views breaks them as well as VIEWS.
class ScriptedViews : public ScriptedDocument {
protected:
    void SetUp() override {
        ScriptedDocument::SetUp();
        OpenSample();
    }

    /// The names that a selection text holds.
    static QStringList NamesIn(const QString& text) {
        // A text that can't be parsed is reported with its content, but the test goes on with
        // whatever names were found. Nodes that aren't elements, such as white space between the
        // tags, are passed over.
        platform::XmlDocument document;
        EXPECT_TRUE(document.parse(text)) << text.toStdString();
        QStringList names;
        for (const platform::XmlElement& child : document.documentElement())
            if (child.isElement()) names << child.attribute("Name");
        return names;
    }
    // The inverse of NamesIn. Names go into the attribute as they are, without escaping, so they
    // must hold no quotes, ampersands or angle brackets.
    static QString Selection(const QStringList& names) {
        QString text = "<CLitSelection>";
        for (const QString& name : names)
            text += QStringLiteral("<CLitModifiable Name=\"%1\"/>").arg(name);
        return text + "</CLitSelection>";
    }
    CLitViewportManager& GetViewports() { return *GetCore().GetViewportManager(); }
    /// Puts a view of that kind into the document.
    LitRef<CLitView> AddView(CLitView::Type kind, const QString& name) {
        // A layer has to come from the view manager, which gets the viewport for it, whereas CAD
        // views and captures are constructed directly with their kind.
        LitRef<CLitView> view;
        if (kind == CLitView::LIT_LAYER)
            view = GetCore().GetViewManager()->NewLayerView(GetViewport(), name);
        else
            view = LitMake<CLitCADView>(&GetCore(), kind);
        // The identifier is made to differ from the display name, so a test can tell which of the
        // two a call uses: "Front" gets the identifier "FrontId".
        view->SetName(name + "Id");
        view->SetDisplayName(name);
        // The kind also selects the collection, so views of different kinds lie apart, and
        // GetViews()[1] is still "Inside" after some have been added.
        GetViewports().GetViews(kind).AddUnique(view);
        return view;
    }
    // Reads the widget that the user sees, not the document, so a test also notices when the list
    // hasn't followed a change. The names come in row order, whatever the order of selecting, and
    // the frame must already contain the list.
    QStringList NamesInList(bool selectedOnly = false) {
        QStringList names;
        const auto* const list = m_frame.findChild<CLitViewListCtrl*>();
        for (int row = 0; row < list->count(); ++row)
            if (!selectedOnly || list->item(row)->isSelected()) names << list->item(row)->text();
        return names;
    }
};

/// A document without annotations.
class ViewsOfParts : public ScriptedParts {
protected:
    // Adds the view straight to the collection without a command, so an Undo in the test reverts
    // what was pushed before and not the capture.
    void Capture(const QString& name) {
        GetCore().GetViewportManager()->GetViews().AddUnique(
            GetCore().GetViewManager()->CaptureView(GetViewport(), name, false));
    }
    // Takes the names from the document, as this fixture's tests don't look at the list widget,
    // and leaves out those that report themselves as not listed. One joined string keeps the
    // expectation and a failure message readable.
    std::string ListViews() {
        QStringList names;
        for (const LitRef<CLitView>& view : GetCore().GetViewportManager()->GetViews())
            if (view->IsListed()) names << view->GetDisplayName();
        return names.join(", ").toStdString();
    }
};

// The sample's views in the order of the document. Tests take indexes from here, so a new view in
// the sample belongs at its proper place in this list.
const QStringList VIEWS{"Whole machine", "Inside",    "Gear train", "Planet stage",
                        "Terminal box",  "All parts", "Section",    "Dimensions"};

} // namespace

TEST_F(ScriptedViews, lists_name_what_there_is) {
    AddView(CLitView::LIT_LAYER, "Screws");
    AddView(CLitView::LIT_CAD_VIEW, "Front");
    AddView(CLitView::LIT_CAD_PMI_VIEW, "Tolerances");
    // Flags "Inside". From here on the lists must leave it out, although it is still in the
    // document, which is why index 1 is removed from the expected names.
    GetViewports().GetViews()[1]->m_bUsedByUpdatableCapture = true;
    QStringList shown = VIEWS;
    shown.removeAt(1);
    EXPECT_EQ(NamesIn(Call("GetAllConfigurations").toString()), shown);
    // All views are the configurations followed by the CAD view and the capture. The layer
    // "Screws" is not among them and is found only through GetAllLayers below.
    EXPECT_EQ(NamesIn(Call("GetAllViews").toString()),
              shown + QStringList({"Front", "Tolerances"}));
    EXPECT_EQ(NamesIn(Call("GetCADViews").toString()), QStringList("Front"));
    EXPECT_EQ(NamesIn(Call("GetCADCaptures").toString()), QStringList("Tolerances"));
    EXPECT_EQ(NamesIn(Call("GetAllMarkers").toString()).size(), 11);
    EXPECT_EQ(NamesIn(Call("GetAllMarkers").toString()).first(), "The gears at work");

    // From here on the texts also carry identifiers, each followed by a number sign, as in
    // "FrontId#". The Name attribute still holds the display name, as the check of the layer
    // shows.
    m_api.m_bUseGUID = true;
    EXPECT_EQ(NamesIn(Call("GetAllLayers").toString()), QStringList("Screws"));
    EXPECT_TRUE(Call("GetAllConfigurations")
                    .toString()
                    .contains(GetViewports().GetViews()[0]->GetName() + u'#'));
    EXPECT_TRUE(Call("GetCADViews").toString().contains("FrontId#"));
}

TEST_F(ScriptedViews, views_are_shown_by_any_of_their_names) {
    AddView(CLitView::LIT_LAYER, "Screws");
    AddView(CLitView::LIT_CAD_VIEW, "Front");
    AddView(CLitView::LIT_CAD_PMI_VIEW, "Tolerances");
    const QString inside = GetViewports().GetViews()[1]->GetName();
    // Each row gives a call, its argument and the one event expected. A row without an event
    // expects the call to return false and nothing to be shown. The rows build on each other:
    // "ref:next" gives "Gear train" only because the row before it has shown "Inside".
    const struct {
        const char* m_method;
        QString m_name;
        QString m_event;
    } cases[] = {{"GoToConfiguration", "Inside", "ChangeConfiguration Inside"},
                 {"GoToConfiguration", inside, "ChangeConfiguration Inside"},
                 {"GoToView", "ref:next", "ChangeConfiguration Gear train"},
                 {"GoToView", "Front", "ChangeConfiguration Front"},
                 {"GoToView", "Tolerances", "ChangeConfiguration Tolerances"},
                 {"GoToConfiguration", "Front", {}},
                 {"GoToView", "Screws", {}},
                 {"GoToLayer", "Screws", "ChangeLayer Screws"},
                 {"GoToLayer", "screws", {}}};
    for (const auto& [method, name, event] : cases) {
        SCOPED_TRACE(method + (u' ' + name).toStdString());
        // Events of the former row must go, or the comparison below would find them too.
        m_api.m_events.clear();
        EXPECT_EQ(Call(method, name).toBool(), !event.isEmpty());
        // Only changes of views and layers count, and other events that a call causes are ignored.
        // Adding both lists together also catches a call that raises the wrong kind, for example a
        // layer event for GoToView.
        EXPECT_EQ(m_api.m_events.filter("ChangeConfiguration") +
                      m_api.m_events.filter("ChangeLayer"),
                  event.isEmpty() ? QStringList() : QStringList(event));
    }
    const QStringList children = NamesIn(Call("GetChildrenView", "Planet stage").toString());
    EXPECT_TRUE(children.contains("Carrier plate")) << children.join(u',').toStdString();
    // An unknown view still gives a text that can be parsed, just one without names in it.
    EXPECT_TRUE(NamesIn(Call("GetChildrenView", "nothing").toString()).isEmpty());
}

TEST_F(ScriptedViews, a_filter_concerns_lists_alone) {
    const QStringList some{"Inside", "Section"};
    // The answer is false because "nothing" doesn't exist, yet the filter holds for the two names
    // that do. They come out in the document's order, "Inside" before "Section", not in the order
    // asked for.
    EXPECT_FALSE(Call("FilterViews", Selection({"Section", "nothing", "Inside"})).toBool());
    EXPECT_EQ(NamesIn(Call("GetAllConfigurations").toString()), some);
    EXPECT_EQ(NamesInList(), some);
    // "Gear train" is filtered out at this point, and a script can show it all the same.
    EXPECT_TRUE(Call("GoToConfiguration", "Gear train").toBool());

    // Neither a change of the views nor a save loses the others.
    EXPECT_TRUE(Call("RemoveViews", "Section").toBool());
    // The filter outlasts the removal, so one name is left of the two, and the Undo brings back
    // these two and not all eight.
    EXPECT_EQ(NamesInList(), QStringList("Inside"));
    Call("Undo");
    EXPECT_EQ(NamesInList(), some);
    EXPECT_TRUE(Call("SaveVRK", m_user.path("filtered.vrk"), "").toBool());

    // A filter in which no name is known hides nothing: the list is back to all eight views
    // instead of being empty.
    EXPECT_FALSE(Call("FilterViews", Selection({"nothing"})).toBool());
    EXPECT_EQ(NamesInList(), VIEWS);
    // This file was saved while the filter was on. That it opens with all eight shows that the
    // filter belongs to the session and not to the document.
    Open("filtered.vrk");
    EXPECT_EQ(NamesIn(Call("GetAllConfigurations").toString()), VIEWS);
}

TEST_F(ScriptedViews, the_list_of_views_follows_scripts) {
    EXPECT_TRUE(Call("SelectViews", Selection({"Section", "Inside"})).toBool());
    EXPECT_EQ(NamesInList(true), QStringList({"Inside", "Section"}));
    EXPECT_TRUE(Call("SelectViews", "").toBool());
    EXPECT_TRUE(NamesInList(true).isEmpty());

    // A low window, so that the list can't show all its rows and has to scroll. The events must
    // run first, because the positions of the rows depend on the finished layout.
    m_frame.resize(900, 300);
    runEvents();
    const auto* const list = m_frame.findChild<CLitViewListCtrl*>();
    // Row 5 comes before row 2, so the second call has to scroll back up. A row counts as being at
    // the top when it starts within the first 20 pixels of the visible area.
    for (const int row : {5, 2}) {
        Call("ScrollViewToTop", VIEWS[row]);
        const int top = list->visualItemRect(list->item(row)).top();
        EXPECT_TRUE(top >= 0 && top < 20) << top;
    }
}

TEST_F(ScriptedViews, views_are_exported_and_imported_at_their_place) {
    const QString file = m_user.path("views.xml");
    // An unknown view must not leave an empty file behind, hence the look at the disk as well as
    // at the answer.
    EXPECT_FALSE(Call("ExportViews", "nothing", file).toBool());
    EXPECT_FALSE(QFile::exists(file));
    EXPECT_TRUE(Call("ExportViews", "Section", file).toBool());
    EXPECT_FALSE(Call("ExportViews", "Section", m_user.path("no/folder.xml")).toBool());
    EXPECT_TRUE(Call("ExportAllViews", m_user.path("all.xml")).toBool());

    EXPECT_TRUE(Call("RemoveViews", "Section").toBool());
    QStringList without = VIEWS;
    without.removeAll("Section");
    // Both refusals, an unknown view to insert after and a file that doesn't exist, must leave the
    // list as it was.
    EXPECT_FALSE(Call("ImportViewsData", file, "nothing").toBool());
    EXPECT_FALSE(Call("ImportViewsData", m_user.path("none.xml"), "").toBool());
    EXPECT_EQ(NamesInList(), without);

    QStringList expected = without;
    // The view goes right behind the named one: "Inside" is at index 1, so "Section" gets index 2,
    // although it stood at index 6 before it was removed.
    expected.insert(2, "Section");
    m_api.m_events.clear();
    EXPECT_TRUE(Call("ImportViewsData", file, "Inside").toBool());
    EXPECT_EQ(NamesInList(), expected);
    EXPECT_EQ(m_api.Heard("ChangeViews").size(), VIEWS.size());
    // A single Undo takes the whole import back.
    Call("Undo");
    EXPECT_EQ(NamesInList(), without);

    for (const char* const name : {"Gear train", "Dimensions"})
        Call("RemoveViews", name);
    // "Gear train", "Section" and "Dimensions" are all gone by now. They return at the head of the
    // list, in the order that they had in VIEWS when the file was written.
    EXPECT_TRUE(Call("ImportViewsData2", m_user.path("all.xml"), "", false, false).toBool());
    EXPECT_EQ(NamesInList().first(3), QStringList({"Gear train", "Section", "Dimensions"}));
    EXPECT_TRUE(Call("GoToView", "Section").toBool());
}

TEST_F(ScriptedViews, views_that_a_file_has_otherwise_come_beside_those_of_the_document) {
    const QString file = m_user.path("views.xml");
    EXPECT_TRUE(Call("ExportAllViews", file).toBool());
    // The file is written before this note exists. The note is added while "Inside" is shown, so
    // the document's "Inside" now has something that the file's doesn't, which makes the two
    // differ.
    const auto note = LitMake<CLitText>(&GetCore());
    Call("GoToView", "Inside");
    const auto command = LitMake<CLitCmdChangeActors>(&GetCore());
    command->AddActor(note.get());
    GetCore().GetCommandManager()->PushCommand(command);
    Call("GoToView", "Section");
    // The look before and after zooming is kept, to tell the two versions of "Section" apart at
    // the end: the file has the former one, and the update gives the document the later one.
    const std::string former = GetLook();
    Call("ZoomOut");
    const std::string look = GetLook();
    Call("UpdateView", "Section");
    Call("RemoveViews", "Dimensions");

    QStringList expected = VIEWS;
    // Views that differ are added with a number right behind their namesakes, so each index is
    // looked up after the insertion before it: "Section" has moved from 6 to 7, and "Section 2"
    // gets 8. "Dimensions" was removed and simply returns at its old place, the last.
    expected.insert(expected.indexOf("Inside") + 1, "Inside 2");
    expected.insert(expected.indexOf("Section") + 1, "Section 2");
    // The second import must add nothing, neither an "Inside 3" nor another "Dimensions", because
    // the file's versions are all there already.
    for (const char* const when : {"first", "again"}) {
        EXPECT_TRUE(Call("ImportViewsData", file, "Section").toBool());
        EXPECT_EQ(NamesInList(), expected) << when;
    }
    // The note shows in the document's own "Inside" alone. "Inside 2" comes from the file, which
    // was written before there was a note.
    for (const QString& name : expected) {
        Call("GoToView", name);
        EXPECT_EQ(note->IsVisible(), name == "Inside") << name.toStdString();
    }
    Call("GoToView", "Section");
    EXPECT_EQ(GetLook(), look);
    Call("GoToView", "Section 2");
    EXPECT_EQ(GetLook(), former);
}

TEST_F(ScriptedViews, a_file_brings_no_view_again_that_nobody_has_changed) {
    const QString file = m_user.path("views.xml");
    Call("GoToView", "Inside");
    const auto note = LitMake<CLitText>(&GetCore());
    const auto command = LitMake<CLitCmdChangeActors>(&GetCore());
    command->AddActor(note.get());
    GetCore().GetCommandManager()->PushCommand(command);
    Call("UpdateView", "Inside");
    EXPECT_TRUE(Call("ExportAllViews", file).toBool());
    // With an empty history, CanUndo tells whether the import has pushed a command. It succeeds
    // without one, as every view in the file matches its counterpart.
    GetCore().GetCommandManager()->ClearHistory();
    EXPECT_TRUE(Call("ImportViewsData", file, "").toBool());
    EXPECT_FALSE(GetCore().GetCommandManager()->CanUndo());
    // Nor when something that it shows has been deleted since.
    const auto deletion = LitMake<CLitCmdChangeActors>(&GetCore());
    deletion->RemoveActor(note.get());
    GetCore().GetCommandManager()->PushCommand(deletion);
    EXPECT_TRUE(Call("ImportViewsData", file, "").toBool());
    EXPECT_EQ(NamesInList(), VIEWS);
    // Nor when the document has got parts, labels and lines of its bill of materials since.
    Call("Merge", m_user.path("sample.vrk"));
    // Merging brings further views, so the names are taken after it, and the import is compared
    // with these and not with VIEWS.
    const QStringList names = NamesInList();
    EXPECT_TRUE(Call("ImportViewsData", file, "").toBool());
    EXPECT_EQ(NamesInList(), names);
}

TEST_F(ViewsOfParts, of_everything_dont_take_in_what_was_made_for_another_one) {
    const QString file = m_user.path("views.xml");
    CLitCommandManager& history = *GetCore().GetCommandManager();
    // Undoing that brings a part that the views don't know.
    const auto deletion = LitMake<CLitCmdChangeActors>(&GetCore());
    // The part is deleted before the views are captured and exported, and the Undo after the
    // export brings it back. The file's views have therefore been made without "G1.P2", while the
    // document has it again.
    deletion->RemoveActor(&GetPart("G1.P2"));
    history.PushCommand(deletion);
    for (const char* const name : {"Front", "Back", "Left"})
        Capture(name);
    ASSERT_TRUE(Call("ExportAllViews", file).toBool());
    history.Undo();

    const auto note = LitMake<CLitText>(&GetCore());
    const auto command = LitMake<CLitCmdChangeActors>(&GetCore());
    command->AddActor(note.get());
    history.PushCommand(command);
    // Only "Front" takes in the note, so only "Front" gets a second version. "Back" and "Left"
    // count as unchanged, though the document now has a part and a note that the file says nothing
    // of.
    ASSERT_TRUE(Call("UpdateView", "Front").toBool());
    EXPECT_TRUE(Call("ImportViewsData", file, "").toBool());
    EXPECT_EQ(ListViews(), "Front, Front 2, Back, Left");

    Call("RemoveViews", "Back");
    EXPECT_TRUE(Call("ImportViewsData", file, "").toBool());
    EXPECT_TRUE(Call("GoToView", "Back").toBool());
    // "Back" comes from the file this time, so it leaves the later note hidden. The part "G1.P2",
    // which it doesn't know either, gets the same mode as the other parts.
    EXPECT_FALSE(note->IsShown());
    EXPECT_EQ(GetModes({"G1.P1", "G1.P2", "G2.P3", "P4"}), "0000");
}

TEST_F(ScriptedViews, the_shown_view_stays_selected_whatever_comes_or_goes_beside_it) {
    Call("Merge", m_user.path("sample.vrk"));
    EXPECT_EQ(NamesInList(true), QStringList()) << "the animation is shown";
    Call("GoToView", "Gear train");
    Call("Merge", m_user.path("sample.vrk"));
    // The sample was opened once and merged twice, which makes 24 rows. Still only one of them may
    // be selected.
    EXPECT_EQ(NamesInList().size(), 3 * VIEWS.size());
    EXPECT_EQ(NamesInList(true), QStringList("Gear train"));
    // In VIEWS, "Inside" stands ahead of "Gear train", so its removal shifts rows. The selection
    // has to follow the view and not the row number.
    Call("RemoveViews", "Inside");
    EXPECT_EQ(NamesInList(true), QStringList("Gear train"));
}

TEST_F(ScriptedViews, an_updated_view_keeps_its_name_and_place) {
    CLitView* const former = GetViewports().GetViews()[1];
    // Copied before the update, because the view is looked up by this identifier afterwards and
    // has to be found under it.
    const QString ident = former->GetName();
    Call("GoToView", "Section");
    Call("ZoomOut");
    const std::string look = GetLook();
    EXPECT_TRUE(Call("UpdateView", "Inside").toBool());
    EXPECT_EQ(NamesInList(), VIEWS);
    // Another view is shown in between, so the look compared below comes from the updated view and
    // isn't merely left over from zooming.
    Call("GoToView", "Whole machine");
    EXPECT_TRUE(Call("GoToView", ident).toBool());
    EXPECT_EQ(GetLook(), look);
    EXPECT_FALSE(Call("UpdateView", "nothing").toBool());

    // Nor does one appear that only feeds a picture.
    GetViewports().GetViews()[1]->m_bUsedByUpdatableCapture = true;
    // Index 1 is read anew after the first update. The flag set on that view has to survive this
    // second one, or "Inside" would turn up in the list.
    EXPECT_TRUE(Call("UpdateView", ident).toBool());
    EXPECT_FALSE(NamesInList().contains("Inside"));
}

TEST_F(ScriptedViews, an_updated_view_lacks_the_annotations_that_the_script_has_hidden) {
    const auto countLabels = [this] {
        return std::ranges::count_if(
            GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_TEXTS),
            [](const auto& actor) { return actor->IsShown(); });
    };
    Call("GoToView", "Gear train");
    EXPECT_GT(countLabels(), 0);
    Call("ShowNoShowCollaboration");
    EXPECT_TRUE(Call("UpdateView", "Gear train").toBool());
    // Leaving the view and coming back applies what the update has stored. Without the detour the
    // count would only show that the labels are still hidden.
    Call("GoToView", "Inside");
    Call("GoToView", "Gear train");
    EXPECT_EQ(countLabels(), 0);
}

TEST_F(ScriptedViews, an_updated_view_keeps_the_edits_of_annotations_that_it_hides) {
    Call("GoToView", "Inside");
    auto* const length =
        dynamic_cast<CLitActor*>(GetCore().GetObjGlobalServer()->FindModifiable("Measurement1"));
    // The case needs an annotation that "Inside" hides, so the test stops here if the sample no
    // longer has one.
    ASSERT_TRUE(length && !length->IsShown());
    Call("SetPropertySet", "<CLitSelection>Measurement1#</CLitSelection>",
         R"(<CLitPropertySet><Actor.Color R="255" G="0" B="0"/></CLitPropertySet>)");
    const std::int32_t color = CLitPropIDServer::Instance().GetID(u"Actor.Color");
    // The view is fetched on each call, so the second check looks at whatever stands at index 1
    // after the update.
    const auto isRecorded = [&] {
        return bool(GetViewports().GetViews()[1]->GetRecord(*length, color));
    };
    ASSERT_TRUE(isRecorded());
    EXPECT_TRUE(Call("UpdateView", "Inside").toBool());
    EXPECT_TRUE(isRecorded());
}

TEST_F(ScriptedViews, what_a_page_does_when_it_hears_of_a_view_belongs_to_that_view) {
    const QString housing = Selection({"Motor housing"});
    auto& part = dynamic_cast<CLitActor&>(
        *GetCore().GetObjGlobalServer()->FindByDisplayName("Motor housing"));
    const auto getColor = [&part] {
        CLitMaterial look;
        part.GetMaterial(look);
        return look.m_diffuse.GetColorRef();
    };
    const auto color = getColor();
    // Plays the page that reacts to events. It runs while GoToView is still at work, so its calls
    // are nested in the change of view: once it edits a part, once it goes on to another view.
    m_api.m_handler = [&](const QString& event) {
        if (event == "ChangeConfiguration Whole machine") {
            Call("SetPropertySet", housing,
                 R"(<CLitPropertySet><Actor.Color R="250" G="0" B="250"/></CLitPropertySet>)");
            Call("SetVisibility", housing, 2, 0);
        } else if (event == "ChangeConfiguration Gear train") {
            Call("GoToView", "Section");
        }
    };
    Call("GoToView", "Whole machine");
    EXPECT_NE(getColor(), color);
    EXPECT_EQ(part.GetVisibilityMode(), LIT_MODE_HIDDEN);
    // Leaving the view takes back the colour and the visibility, which shows that both edits were
    // recorded for "Whole machine" and not for the document as a whole.
    Put("Pos", 0);
    EXPECT_EQ(getColor(), color);
    EXPECT_EQ(part.GetVisibilityMode(), LIT_MODE_SHOWN);

    Call("GoToView", "Gear train");
    EXPECT_EQ(GetCore().GetCurrentView()->GetDisplayName(), "Section");
    EXPECT_EQ(NamesInList(true), QStringList("Section"));
    // "Gear train" and the "Section" that the handler asked for are undone in one step, back to
    // the state in which no view was shown.
    Call("Undo");
    EXPECT_FALSE(GetCore().GetCurrentView());
}

TEST_F(ScriptedViews, captures_come_once_with_each_document_that_is_added) {
    // They stand in the tree and in the list.
    const QByteArray capture = R"(<CLitCADView Ident="front" Name="Front" Type="4"/>)";
    const QString path = m_user.path("part.vrkXml");
    // The file holds the same capture twice, once under the root of the tree and once in the list.
    // Adding it as "Left" and "Right" must give two captures, one for each product, and not four,
    // even though all have the same identifier.
    ASSERT_TRUE(platform::saveFile(
        path, R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable">)"
              R"(<CLitAssyRoot Ident="-1">)" +
                  capture + R"(</CLitAssyRoot></Server><Server Type="CLitList">)" + capture +
                  "</Server></DocumentVRK>"));
    for (const char* const name : {"Left", "Right"})
        EXPECT_TRUE(Call("AddProductIn2", path, "-1", name).toBool());
    EXPECT_EQ(NamesIn(Call("GetCADCaptures").toString()), QStringList({"Front", "Front"}));
}

TEST_F(ScriptedViews, one_that_a_page_shows_while_a_label_is_typed_leaves_no_keys_to_the_model) {
    const CLitPreferences& preferences = CLitPreferences::GetInstance();
    const bool showsStats = preferences.GetStatsDisplay();
    const CLitKSelectionManager& selections = *GetCore().GetSelectionManager();
    // An assertion that fails in here ends this lambda alone, and the test itself goes on.
    const auto act = [this](const QStringList& actions) {
        for (const QString& action : actions)
            ASSERT_TRUE(sendAndHandle(toCommands(m_frame, {action})));
    };
    const auto at = [this](const QPoint& place) {
        // The actions are addressed to the frame, so a place in the view has to be converted to
        // the frame's coordinates first.
        const QPoint point = m_frame.GetView()->mapTo(&m_frame, place);
        return QStringLiteral("at %1,%2").arg(point.x()).arg(point.y());
    };
    // Typing goes on unless the label can't be seen any more.
    const std::pair<std::function<void()>, bool> interruptions[] = {
        {[this] { Put("Selection", ""); }, true}, {[this] { Call("GoToView", "Inside"); }, false}};
    // Each round types a new label, interrupts it and types on. Clearing the selection lets the
    // editing go on. Going to "Inside" ends it, as the new label isn't shown there.
    for (const auto& [interrupt, goesOn] : interruptions) {
        m_frame.GetView()->TakeFocus();
        m_frame.GetCommands().Run(COMMAND_LABEL);
        act({at(m_frame.GetView()->rect().center()), "click 1", at({50, 50}), "click 1",
             "type Checked"});
        CLitITextEditing* const text = selections.GetTextEditing();
        ASSERT_TRUE(text);
        // The reference keeps the label at hand for the final check, when it may no longer be
        // selected or edited.
        const LitRef<CLitText> label = dynamic_cast<CLitText*>(selections.GetSingleSelectedGroup());
        text->PauseTextEdit(); // as for a save
        text->ResumeTextEdit();
        act({"type Twice"});
        bool isDone = false;
        // The interruption comes from the event loop, as a page's call would, and not in the
        // middle of the test's own actions. The lambda refers to locals of this round, so the
        // round has to wait for isDone before it ends.
        QTimer::singleShot(1, [&] {
            const platform::Unattended script([](const QString&) {});
            interrupt();
            isDone = true;
        });
        ASSERT_TRUE(waitFor([&] { return isDone && bool(selections.GetTextEditing()) == goesOn; }));
        act({"type s"});
        EXPECT_EQ(preferences.GetStatsDisplay(), showsStats);
        if (CLitITextEditing* const open = selections.GetTextEditing()) open->ValidateTextEdit();
        // Where editing goes on, the last key joins the text: "Checked", "Twice" and "s" give
        // "CheckedTwices". Otherwise it must go nowhere, neither into the label nor, by the check
        // above, to the display of statistics.
        EXPECT_EQ(label->GetTextString(), goesOn ? "CheckedTwices" : "CheckedTwice");
        act({"key Escape"});
    }
}

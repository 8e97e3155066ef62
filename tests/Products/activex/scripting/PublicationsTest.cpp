/*
 * Runs script calls that export annotations and views as XML, import them again and compare the
 * scene with what it was. ScriptedPublications works on the sample document and also copies
 * resource files; MovedPublications works on parts in groups and adds its own annotations, views
 * and tracks. Scripts go through Call, while much of the setting up and checking reaches the core
 * directly. The order of steps matters: Undo takes back the latest command, so what was pushed
 * last decides what an import finds in the document.
 */
#include "engine/actors/axes/LitCS.h"
#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/actors/lights/LitLight.h"
#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/annotations/text/LitText.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/views/LitCmdChangeListViews.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/values/LitLink.h"
#include "platform/Xml.h"
#include "tests/Products/activex/scripting/ScriptedParts.h"

#include <QImage>

#include <algorithm>

namespace {

class ScriptedPublications : public ScriptedDocument {
protected:
    void SetUp() override {
        ScriptedDocument::SetUp();
        OpenSample();
    }

    /// How many annotations, by what is shown of them; -1 for all.
    int CountNotes(int visibility = -1) {
        LitActorList actors;
        GetCore().GetSceneManager()->GetSpecialActors(actors);
        // The default of -1 skips the comparison, so hidden annotations are counted too. The scene
        // is asked on each call, and the result follows an import or an Undo.
        return int(std::ranges::count_if(actors, [&](const CLitActor* actor) {
            return visibility == -1 || actor->GetVisibilityMode() == visibility;
        }));
    }
    QStringList GetShownNotes() {
        LitActorList actors;
        GetCore().GetSceneManager()->GetSpecialActors(actors);
        QStringList names;
        for (const CLitActor* const actor : actors)
            if (actor->GetVisibilityMode() == LIT_MODE_SHOWN) names << actor->GetName();
        return names;
    }
    // Looks at the direct children of Server/CLitAssyRoot below the document element, adding 1
    // where isElement holds and 0 otherwise. A file that can't be loaded fails the test without
    // ending it, as EXPECT only reports.
    int CountInFile(const QString& name) {
        platform::XmlDocument document;
        EXPECT_TRUE(document.load(m_user.path(name)));
        int count = 0;
        for (const platform::XmlElement& element :
             document.documentElement().child("Server").child("CLitAssyRoot"))
            count += element.isElement();
        return count;
    }
};

/// Annotations in a group that doesn't stand in the origin.
class MovedPublications : public ScriptedParts {
protected:
    // Sorting makes the result independent of the order of actors: a plane and two texts give
    // "plane text text" however they were added. Hidden actors and other kinds leave no trace, so
    // nothing visible gives an empty string.
    std::string GetShownKinds() {
        LitActorList actors;
        GetCore().GetSceneManager()->GetSpecialActors(actors);
        QStringList kinds;
        for (const CLitActor* const actor : actors)
            if (actor->IsVisible() && (actor->IsCuttingPlane() || actor->IsTextActor()))
                kinds << (actor->IsCuttingPlane() ? "plane" : "text");
        kinds.sort();
        return kinds.join(' ').toStdString();
    }
    /// Of the coordinate systems and free corners, in the world.
    std::vector<std::string> ListPlaces() {
        LitActorList actors;
        GetCore().GetSceneManager()->GetSpecialActors(actors);
        std::vector<std::string> places;
        const auto add = [&places](const CLitFrame& frame) {
            const sglVec3f at = frame.GetOrigin();
            places.push_back(QString::asprintf("%.2f %.2f %.2f", at.x, at.y, at.z).toStdString());
        };
        for (CLitActor* const actor : actors) {
            // Brought up to date before its frames are read, since a command or a view may just
            // have moved the actor.
            actor->UpdateNow();
            if (actor->HasKind(LIT_KIND_COORDINATE_SYSTEM)) add(actor->GetWorldFrame());
            // A text adds one place for each of its anchors; a coordinate system has added its own
            // frame and stops here.
            if (!dynamic_cast<const CLitText*>(actor)) continue;
            for (const auto& [id, anchor] : actor->GetAnchorMap())
                add(anchor->GetWorldFrame());
        }
        // Sorted as text, not by number: "1.00 2.00 3.00" precedes "100.00 0.00 0.00" because a
        // full stop sorts before a zero. Expected lists have to be written in that order.
        std::ranges::sort(places);
        return places;
    }
};

} // namespace

TEST_F(ScriptedPublications, annotations_are_exported_by_what_is_shown_of_them) {
    Call("GoToView", "Dimensions");
    for (const int visibility : {0, 1, 2, 3}) {
        SCOPED_TRACE(visibility);
        EXPECT_TRUE(Call("ExportAllPubs", m_user.path("some.xml"), visibility).toBool());
        // The script's argument lies one above the visibility mode: 0 becomes -1 and means all
        // annotations, 1 becomes mode 0, 2 mode 1 and 3 mode 2. Each round writes the same file,
        // so earlier content must be replaced.
        EXPECT_EQ(CountInFile("some.xml"), CountNotes(visibility - 1));
    }
    // A missing folder has to show in the result alone; a status other than Ok would fail the test
    // in Invoke.
    EXPECT_FALSE(Call("ExportAllPubs", m_user.path("no/folder.xml"), 0).toBool());
}

TEST_F(ScriptedPublications, a_view_comes_back_with_its_annotations) {
    EXPECT_FALSE(Call("ExportViewsPubs", "nothing", m_user.path("view.xml")).toBool());
    EXPECT_TRUE(Call("ExportViewsPubs", "Dimensions", m_user.path("view.xml")).toBool());
    const int before = CountNotes(), exported = CountInFile("view.xml");
    // With nothing exported, the sums below would hold even if the import brought no annotations.
    ASSERT_GT(exported, 0);

    EXPECT_FALSE(Call("ImportPubs", m_user.path("none.xml")).toBool());
    EXPECT_TRUE(Call("ImportPubs", m_user.path("view.xml")).toBool());
    const CLitFList<CLitView>& views = GetCore().GetViewportManager()->GetViews();
    ASSERT_EQ(views.GetCount(), 9u);
    EXPECT_EQ(views[8]->GetDisplayName(), "Dimensions");
    // The import appends its view behind the sample's 8. The display name is kept, but the
    // internal name must be new, as GoToView is given that name below to tell the two views apart.
    EXPECT_NE(views[8]->GetName(), views[7]->GetName());
    EXPECT_EQ(CountNotes(), before + exported);
    // One Undo has to take back the view and its annotations together.
    Call("Undo");
    EXPECT_EQ(CountNotes(), before);
    EXPECT_EQ(views.GetCount(), 8u);
    Call("Redo");

    // Each shows its own.
    Call("GoToView", "Whole machine");
    const QStringList none = GetShownNotes();
    Call("GoToView", views[7]->GetName());
    const QStringList former = GetShownNotes();
    Call("GoToView", views[8]->GetName());
    const QStringList imported = GetShownNotes();
    EXPECT_EQ(former.size(), none.size() + exported);
    EXPECT_EQ(imported.size(), former.size());
    // What the imported view shows is either an annotation that all three views show or a copy
    // that neither of the others shows. An original belonging to the former view would be in
    // former but not in none, and fail here.
    for (const QString& name : imported)
        EXPECT_EQ(former.contains(name), none.contains(name)) << name.toStdString();
}

TEST_F(MovedPublications, are_seen_in_the_view_that_comes_with_them_alone) {
    CLitVornic& core = GetCore();
    CLitFList<CLitView>& views = core.GetViewportManager()->GetViews();
    const auto addView = [&](const QString& name) {
        views.AddUnique(core.GetViewManager()->CaptureView(GetViewport(), name, false));
    };
    // Captured before the annotations exist, so this view knows nothing of them.
    addView("Overview");
    const auto everywhere = LitMake<CLitText>(&core), here = LitMake<CLitText>(&core);
    const auto plane = LitMake<CLitCuttingPlane>(&core);
    const auto actors = LitMake<CLitCmdChangeActors>(&core);
    for (CLitActor* const actor :
         std::initializer_list<CLitActor*>{everywhere.get(), here.get(), plane.get()})
        actors->AddActor(actor);
    // One command holds all three actors, so the single Undo after the export removes them
    // together.
    core.GetCommandManager()->PushCommand(actors);
    // Taken while all three are visible; two are hidden right afterwards. The export thus has two
    // states to carry: the view's, with the plane and both texts, and the actors' own, with one
    // text.
    addView("Review");
    here->SetVisibilityState(LIT_INVISIBLE, false);
    plane->SetVisibilityState(LIT_INVISIBLE, false);
    ASSERT_TRUE(Call("ExportViewsPubs", "Review", m_user.path("view.xml")).toBool());
    core.GetCommandManager()->Undo();

    Call("GoToView", "Overview");
    ASSERT_EQ(GetShownKinds(), "");
    ASSERT_TRUE(Call("ImportPubs", m_user.path("view.xml")).toBool());
    EXPECT_EQ(GetShownKinds(), "");
    Call("GoToView", views[views.GetCount() - 1]->GetName());
    EXPECT_EQ(GetShownKinds(), "plane text text");
    Call("GoToView", "Overview");
    EXPECT_EQ(GetShownKinds(), "");
    // Outside the views the actors' own states count again, and there only one text was visible at
    // the time of the export.
    core.SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    EXPECT_EQ(GetShownKinds(), "text");

    // A second import that is undone must leave the first one's annotations with their states, so
    // again one text is visible.
    Call("GoToView", "Overview");
    ASSERT_TRUE(Call("ImportPubs", m_user.path("view.xml")).toBool());
    core.GetCommandManager()->Undo();
    core.SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    EXPECT_EQ(GetShownKinds(), "text");
}

TEST_F(MovedPublications, are_saved_as_they_are_seen_once_they_came_alone) {
    const auto note = LitMake<CLitText>(&GetCore());
    const auto command = LitMake<CLitCmdChangeActors>(&GetCore());
    command->AddActor(note.get());
    GetCore().GetCommandManager()->PushCommand(command);
    // Hidden, yet exported, since 0 takes annotations of any visibility. As no view comes along
    // that could show the note, it is expected to be visible after the import.
    note->SetVisibilityState(LIT_INVISIBLE, true);
    ASSERT_TRUE(Call("ExportAllPubs", m_user.path("all.xml"), 0).toBool());
    GetCore().GetCommandManager()->Undo();
    ASSERT_TRUE(Call("ImportPubs", m_user.path("all.xml")).toBool());
    EXPECT_EQ(GetShownKinds(), "text");
    // Reading the document back shows that this visibility is saved and not just a state of the
    // running scene.
    ASSERT_TRUE(Call("SaveVRK", m_user.path("seen.vrk"), "").toBool());
    Open("seen.vrk");
    EXPECT_EQ(GetShownKinds(), "text");
}

TEST_F(MovedPublications, light_and_cut_nothing_a_second_time) {
    CLitVornic& core = GetCore();
    const auto countEffects = [&core] {
        LitActorList actors;
        core.GetSceneManager()->GetSpecialActors(actors);
        return std::ranges::count_if(actors, [](const CLitActor* actor) {
            return actor->IsVisible() && (actor->IsLight() || actor->IsCuttingPlane());
        });
    };
    const auto plane = LitMake<CLitCuttingPlane>(&core);
    const auto light = LitMake<CLitLight>(&core);
    const auto actors = LitMake<CLitCmdChangeActors>(&core);
    actors->AddActor(plane.get());
    actors->AddActor(light.get());
    core.GetCommandManager()->PushCommand(actors);
    CLitFList<CLitView>& views = core.GetViewportManager()->GetViews();
    views.AddUnique(core.GetViewManager()->CaptureView(GetViewport(), "Lit", false));
    ASSERT_TRUE(Call("ExportAllPubs", m_user.path("all.xml"), 0).toBool());
    ASSERT_TRUE(Call("ExportViewsPubs", "Lit", m_user.path("view.xml")).toBool());
    ASSERT_TRUE(Call("SaveVRK", m_user.path("version.vrk"), "").toBool());
    // The originals stay in the document here. If the copies were visible as well, the count would
    // be 4 after the first file and 6 after the second.
    for (const char* const file : {"all.xml", "view.xml"}) {
        SCOPED_TRACE(file);
        ASSERT_TRUE(Call("ImportPubs", m_user.path(file)).toBool());
        EXPECT_EQ(countEffects(), 2);
    }
    Call("Merge", m_user.path("version.vrk"));
    EXPECT_EQ(countEffects(), 2);
    // The views bring their own, which may stand elsewhere.
    for (const int fromLast : {1, 2}) {
        Call("GoToView", views[views.GetCount() - fromLast]->GetName());
        EXPECT_EQ(countEffects(), 2);
        // The count alone can't tell copies from originals; the hidden original shows that the
        // view has switched to a plane of its own.
        EXPECT_FALSE(plane->IsVisible());
    }
}

TEST_F(MovedPublications, come_back_to_their_places) {
    // The temporary reference ends with this statement, so the coordinate system lives on only
    // through references taken during the call. The single Undo below is expected to remove it
    // together with the note.
    AddNote("G1", {LitMake<CLitCS>(&GetCore()).get()});

    const std::vector<std::string> before = ListPlaces();
    EXPECT_EQ(before, (std::vector<std::string>{"1.00 2.00 3.00", "100.00 0.00 0.00"}));
    ASSERT_TRUE(Call("ExportAllPubs", m_user.path("all.xml"), 0).toBool());
    EXPECT_EQ(ListPlaces(), before);
    GetCore().GetCommandManager()->Undo();
    EXPECT_EQ(ListPlaces(), std::vector<std::string>());
    ASSERT_TRUE(Call("ImportPubs", m_user.path("all.xml")).toBool());
    EXPECT_EQ(ListPlaces(), before);
}

TEST_F(MovedPublications, come_back_as_they_are_at_the_present_time) {
    const auto note = LitMake<CLitText>(&GetCore());
    const auto command = LitMake<CLitCmdChangeActors>(&GetCore());
    command->AddActor(note.get());
    GetCore().GetCommandManager()->PushCommand(command);
    // Captured before the track exists, so blue is no part of the neutral state and reaches the
    // note through the track's key alone.
    note->CaptureNeutralSet();
    const auto blue = LitMake<CLitPropColor>(u"Actor.Color");
    blue->SetValue(CLitColor(0, 0, 255));
    // This ID ties the steps together: it finds the note's modifier that the track drives, and
    // later the property that getColor reads.
    const std::int32_t id = blue->GetNameID();
    const auto track = LitMake<CLitTrack>(note->FindModifier(id, true));
    track->SetKeyMap(LitMake<CLitKeyMap>());
    track->GetKeyMap()->AddKeyValue(0, blue);
    GetCore().GetKeyframer()->AddTrack(track);
    const auto getColor = [id](const CLitActor& actor) {
        return dynamic_cast<const CLitPropColor&>(*actor.GetPropertyById(id)).GetValue();
    };

    ASSERT_TRUE(Call("ExportAllPubs", m_user.path("all.xml"), 0).toBool());
    GetCore().GetCommandManager()->Undo();
    ASSERT_TRUE(Call("ImportPubs", m_user.path("all.xml")).toBool());
    LitActorList actors;
    GetCore().GetSceneManager()->GetSpecialActors(actors);
    const auto isNote = [](const CLitActor* actor) { return actor->IsTextActor(); };
    const auto found = std::ranges::find_if(actors, isNote);
    ASSERT_NE(found, actors.end());
    // The imported note must look as the key at time 0 makes it, not as in its neutral state.
    EXPECT_TRUE(getColor(**found).IsEqualRGB(blue->GetValue()));
}

TEST_F(MovedPublications, come_back_to_where_a_view_places_them) {
    CLitCommandManager& history = *GetCore().GetCommandManager();
    const auto axes = LitMake<CLitCS>(&GetCore());
    const auto actors = LitMake<CLitCmdChangeActors>(&GetCore());
    actors->AddActor(axes.get(), dynamic_cast<CLitKAssyGroup*>(
                                     GetCore().GetObjGlobalServer()->FindModifiable("G1")));
    history.PushCommand(actors);
    const LitRef<CLitView> view =
        GetCore().GetViewManager()->CaptureView(GetViewport(), "Moved", false);
    CLitLocation location;
    // The group stands at 100 0 0 with its x axis along the world's y, so 5 along x comes out as
    // 100 5 0 below, not as 105 0 0.
    location.SetFrame(CLitFrame({5, 0, 0}, {1, 0, 0}, {0, 1, 0}), true);
    const auto place = LitMake<CLitPropLocation>(u"Actor.Location");
    place->SetValue(location);
    // The new place is stored in the view only; the actor stays at the group's origin until the
    // view is applied.
    view->GetPropertyMap().SetProperty(axes.get(), place);
    const auto views = LitMake<CLitCmdChangeListViews>(GetCore().GetViewportManager());
    views->AddView(view.get());
    history.PushCommand(views);

    ASSERT_TRUE(Call("ExportViewsPubs", "Moved", m_user.path("view.xml")).toBool());
    GetCore().GetViewportManager()->ApplyView(view);
    const std::vector<std::string> before = ListPlaces();
    EXPECT_EQ(before, (std::vector<std::string>{"100.00 5.00 0.00"}));
    // Two steps, latest first: the list of views, then the coordinate system. The import starts
    // with neither.
    history.Undo();
    history.Undo();
    ASSERT_TRUE(Call("ImportPubs", m_user.path("view.xml")).toBool());
    EXPECT_EQ(ListPlaces(), (std::vector<std::string>{"100.00 0.00 0.00"}));
    // With the former view undone, the imported one is the first in the list, and applying it
    // brings back the 5.
    GetCore().GetViewportManager()->ApplyView(GetCore().GetViewportManager()->GetViews()[0]);
    EXPECT_EQ(ListPlaces(), before);
}

TEST_F(MovedPublications, come_with_a_view_that_shows_what_the_document_has_got_since) {
    CLitCommandManager& history = *GetCore().GetCommandManager();
    // Undoing that brings a part that the view doesn't know.
    const auto deletion = LitMake<CLitCmdChangeActors>(&GetCore());
    deletion->RemoveActor(&GetPart("P4"));
    history.PushCommand(deletion);
    const auto note = LitMake<CLitText>(&GetCore());
    const auto addition = LitMake<CLitCmdChangeActors>(&GetCore());
    addition->AddActor(note.get());
    // Applied without being pushed, so that the Undo further down takes back the deletion of P4
    // and not this addition.
    addition->Apply();
    GetCore().GetViewportManager()->SetActorVisibilityMode(note.get(), LIT_MODE_HIDDEN);
    CLitFList<CLitView>& views = GetCore().GetViewportManager()->GetViews();
    views.AddUnique(GetCore().GetViewManager()->CaptureView(GetViewport(), "Inside", false));
    ASSERT_TRUE(Call("ExportViewsPubs", "Inside", m_user.path("view.xml")).toBool());
    history.Undo();
    ASSERT_TRUE(Call("ImportPubs", m_user.path("view.xml")).toBool());
    GetCore().GetViewportManager()->ApplyView(views[views.GetCount() - 1]);
    // One digit for each name: P4, which was missing when the view was captured, must have the
    // same mode as the other three.
    EXPECT_EQ(GetModes({"G1.P1", "G1.P2", "G2.P3", "P4"}), "0000");
}

TEST_F(MovedPublications, lead_to_the_view_that_comes_with_them_and_measure_there_as_before) {
    const auto axes = LitMake<CLitCS>(&GetCore());
    const auto note = LitMake<CLitText>(&GetCore());
    const auto actors = LitMake<CLitCmdChangeActors>(&GetCore());
    actors->AddActor(axes.get());
    actors->AddActor(note.get());
    GetCore().GetCommandManager()->PushCommand(actors);
    // Activated before the capture, so that the view can record which coordinate system is in use.
    axes->Activate();
    const LitRef<CLitView> view =
        GetCore().GetViewManager()->CaptureView(GetViewport(), "Measured", false);
    CLitFList<CLitView>& views = GetCore().GetViewportManager()->GetViews();
    views.AddUnique(view);
    CLitLink link;
    // The link needs the view's internal name and can therefore be set only after the capture.
    link.m_strValue = "View://" + view->GetName();
    note->SetLink(link);
    note->CaptureNeutralSet();

    ASSERT_TRUE(Call("ExportViewsPubs", "Measured", m_user.path("view.xml")).toBool());
    ASSERT_TRUE(Call("ImportPubs", m_user.path("view.xml")).toBool());
    const CLitView& imported = *views[views.GetCount() - 1];
    ASSERT_NE(&imported, view.get());
    LitActorList found;
    GetCore().GetSceneManager()->GetSpecialActors(found);
    QStringList links;
    for (const CLitActor* const actor : found)
        if (dynamic_cast<const CLitText*>(actor)) links << actor->GetLink().m_strValue;
    // The original's link stays as it was, while the copy's leads to the imported view by its new
    // name. Scene order counts here, with the original first, and the rewritten link starts with a
    // small "view".
    EXPECT_EQ(links, QStringList({link.m_strValue, "view://" + imported.GetName()}));
    GetCore().GetViewportManager()->ApplyView(views[views.GetCount() - 1]);
    EXPECT_TRUE(GetCore().GetSceneManager()->GetActiveCSObject());
    EXPECT_NE(GetCore().GetSceneManager()->GetActiveCSObject(), axes.get());
}

TEST_F(MovedPublications, quote_what_comes_with_them) {
    const LitRef<CLitText> size = AddNote("G1"), label = AddNote("G2");
    size->SetString("10 mm");
    // The label quotes the other note by its ident. The originals stay in the document, so the
    // copies need idents of their own and the quotation has to follow.
    label->SetString("Gap\n$(" + size->GetIdent() + "#Text.String)");
    for (const LitRef<CLitText>& note : {size, label})
        note->CaptureNeutralSet();
    ASSERT_TRUE(Call("ExportAllPubs", m_user.path("notes.xml"), 0).toBool());
    ASSERT_TRUE(Call("ImportPubs", m_user.path("notes.xml")).toBool());

    LitActorList found;
    GetCore().GetSceneManager()->GetSpecialActors(found);
    QString quoted, text;
    for (const CLitActor* const actor : found) {
        const auto* const note = dynamic_cast<const CLitText*>(actor);
        // The originals are skipped by address. Of the two copies, the one that reads "10 mm" is
        // the quoted note and the other is the label.
        if (!note || note == size.get() || note == label.get()) continue;
        if (note->GetTextString() == size->GetTextString())
            quoted = note->GetIdent();
        else
            text = note->GetTextString();
    }
    EXPECT_EQ(text, "Gap\n$(" + quoted + "#Text.String)");
}

TEST_F(MovedPublications, bring_the_definitions_of_their_user_properties) {
    AddNote("G1");
    Call("AddMetaPropertyDefinition", "Status", 3, "Status", 255, 0, false, 0, 0);
    Call("AddMetaProperties", Call("GetAllTexts"),
         R"(<CLitPropertySet><Meta.Status Value="open"/></CLitPropertySet>)");
    ASSERT_TRUE(Call("ExportAllPubs", m_user.path("notes.xml"), 0).toBool());
    Call("Undo");
    // With the definition gone, the import has to supply it from the file, or the value "open"
    // would have nothing to belong to.
    Call("RemoveMetaPropertyDefinition", "Status");
    ASSERT_TRUE(Call("ImportPubs", m_user.path("notes.xml")).toBool());
    const auto isThere = [this] {
        return Call("GetActorsProperties", Call("GetAllTexts")).toString().contains("open");
    };
    EXPECT_TRUE(isThere());
    // The definition belongs to the same step as the imported annotations: one Undo removes it and
    // one Redo restores the value.
    Call("Undo");
    EXPECT_FALSE(Call("GetAllMetaPropertyDefinitions").toString().contains("Status"));
    Call("Redo");
    EXPECT_TRUE(isThere());
}

TEST_F(ScriptedPublications, resources_are_copied_into_a_folder) {
    const QString picture = m_user.path("floor.png"), copy = m_user.path("out/floor.png");
    QImage image(2, 2, QImage::Format_RGB32);
    image.fill(Qt::red);
    ASSERT_TRUE(image.save(picture));
    QFile::setPermissions(picture, QFile::ReadOwner);
    const auto ground = R"(<CLitPropertySet><Viewport.Rennder.GroundTexture Value="%1"/>)"
                        "</CLitPropertySet>";
    EXPECT_TRUE(Call("SetGround", QString(ground).arg(picture)).toBool());

    // The export doesn't create a missing folder. Writing a file into it does, and the same call
    // then succeeds.
    EXPECT_FALSE(Call("ExportResources", m_user.path("out")).toBool());
    m_user.write("out/other.txt", "");
    // The second round meets the copy of the first, which can be replaced because its owner may
    // write it, although the source is read-only.
    for (int time = 0; time < 2; ++time) {
        EXPECT_TRUE(Call("ExportResources", m_user.path("out")).toBool());
        EXPECT_EQ(QImage(copy), image);
        EXPECT_TRUE(QFile::permissions(copy) & QFile::WriteOwner);
    }
    // Nothing is copied onto itself.
    EXPECT_TRUE(Call("ExportResources", m_user.path("")).toBool());
    // Had the picture been replaced by a writable copy, its owner could write it now.
    EXPECT_FALSE(QFile::permissions(picture) & QFile::WriteOwner);

    // Files of equal names keep each its own copy.
    m_user.write("other/floor.png", "other");
    // The new folder gets floor.png from the ground texture and other/floor.png from this link, so
    // neither overwrites the other.
    EXPECT_TRUE(
        Call("AddLink", Call("GetAllActors", 1), m_user.path("other/floor.png"), false).toBool());
    m_user.write("new/other.txt", "");
    EXPECT_TRUE(Call("ExportResources", m_user.path("new")).toBool());
    // Documents in that folder find the same ones, once the originals are gone.
    const auto reader = LitMake<CLitVornic>();
    // Setting the path is enough, without reading a document: its folder is where the copies are
    // looked for.
    reader->SetDocumentPath(m_user.path("new/a.vrkXml"));
    for (const char* const name : {"floor.png", "other/floor.png"}) {
        QFile::remove(m_user.path(name));
        EXPECT_EQ(reader->GetIOManager()->FindResourceFile(m_user.path(name)),
                  m_user.path("new/") + name);
    }
}

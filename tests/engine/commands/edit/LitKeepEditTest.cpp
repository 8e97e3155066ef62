/*
 * Checks where an edit is kept after it has been made: in the object's value at rest, in a view,
 * in a key of the animation, or in none of these. The fixture holds a document with a cutting
 * plane and two captured views. A test typically chooses a mode, a time and a view, changes a
 * property through the command history, and asks FindKept for the places that hold the new value.
 * Many tests also undo and redo, so the number of steps that an action leaves in the history
 * matters.
 */
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/actors/axes/LitCS.h"
#include "engine/actors/axes/LitDrawCS.h"
#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/actors/ground/LitActorGround.h"
#include "engine/animation/LitMarker.h"
#include "engine/animation/LitTrack.h"
#include "engine/annotations/labels/LitDrawTextToCofG.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/annotations/redlines/LitRedline.h"
#include "engine/annotations/text/LitTextMultiplePoints.h"
#include "engine/bom/LitBOMInfo.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/bom/table/LitVectorImageBOM.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitCmdTransform.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/history/LitEditRecord.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/geometry/math/LitFrameTex.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/measurements/distances/LitQuotationLinear.h"
#include "engine/measurements/tools/LitPlacement.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/scene/drawn/LitPub.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitFList.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/services/LitAppInfo.h"
#include "platform/Prompts.h"
#include "platform/SafeFile.h"
#include "tests/engine/scene/drawn/EditedDocument.h"
#include "tests/sgl/SceneFixture.h"
#include "tests/support/ScriptedPrompts.h"

#include <QFile>
#include <QImage>
#include <QScopeGuard>
#include <QTemporaryDir>

#include <algorithm>
#include <array>
#include <functional>

namespace {

using namespace edited;

class LitKeepEditTest : public SceneFixture {
protected:
    // The plane is added and its values at rest are captured before the views are made, so both
    // views are taken of a document that has the plane. First is at place 0 and Second at place 1,
    // which the tests rely on when they call GetView.
    LitKeepEditTest() {
        m_plane = CLitCuttingPlane::Create(*m_document.m_core);
        m_plane->SetName("Plane");
        Push<CLitCmdChangeActors>([this](auto& add) { add.AddActor(m_plane.get()); });
        m_plane->CaptureNeutralSet();
        const auto views = GetCore().GetViewportManager();
        for (const char* const name : {"First", "Second"})
            views->GetViews().AddUnique(
                GetCore().GetViewManager()->CaptureView(*m_document.m_viewport, name, false));
    }

    CLitVornic& GetCore() { return *m_document.m_core; }
    CLitView& GetView(std::size_t place) {
        return *GetCore().GetViewportManager()->GetViews()[place];
    }
    // Showing a view this way is a step in the history and has to be counted when a test undoes
    // its edits.
    void Show(CLitView& view) {
        CLitUICommands(m_document.m_viewport.get(), &GetCore()).ApplyView(view);
    }

    /// As a person makes it, at the present time.
    LitRef<CLitCuttingPlane> MakeNote() {
        const LitRef<CLitCuttingPlane> note = CLitCuttingPlane::Create(GetCore());
        // Creation goes into a composite step, so a single undo takes the note away with whatever
        // belongs to its creation.
        const LitRef<CLitCmdComposite> step = MakeCompositeStep(GetCore());
        AppendCreation(*step, GetCore(), std::array<CLitActor*, 1>{note.get()});
        m_document.Push(step);
        return note;
    }

    template <class Command, class Fill>
    void Push(const Fill& fill) {
        m_document.Push<Command>(fill);
    }

    /// Documents used not to say how annotations rest.
    LitRef<CLitVornic> SaveAndOpen(bool isOlder) {
        const QTemporaryDir folder;
        const QString path = folder.filePath("saved.vrkXml");
        EXPECT_TRUE(GetCore().GetIOManager()->SaveByExtension({}, path, {}));
        if (isOlder) {
            // An older document is imitated by cutting the attribute out of the saved text. The
            // new text is shorter, so the file is emptied and rewound before writing; else the end
            // of the former text would remain. Leaving the block closes the file before it is
            // opened as a document.
            QFile file(path);
            EXPECT_TRUE(file.open(QFile::ReadWrite));
            const QByteArray text = file.readAll().replace(" RestsAsLeft=\"1\"", "");
            EXPECT_TRUE(file.resize(0) && file.seek(0) && file.write(text) == text.size());
        }
        return OpenDocument(path);
    }

    /// Everything that keeps the value.
    std::string FindKept(CLitModifiable& object, const CLitProperty& value) {
        // Values are compared as text. The result lists the places in a fixed order, for example
        // "rest, view, key 0". An empty text means that neither the rest, the first two views nor
        // a key has the value, though the object may still show it. Further views aren't searched.
        const std::int32_t id = value.GetNameID();
        const auto isKept = [&](const CLitProperty* kept) {
            return kept && ToText(*kept) == ToText(value);
        };
        QStringList places;
        if (isKept(object.GetNeutralProperty(id))) places << "rest";
        if (isKept(GetView(0).GetRecord(object, id).get())) places << "view";
        if (isKept(GetView(1).GetRecord(object, id).get())) places << "other view";
        if (const CLitTrack* const track = object.GetTrack(id))
            for (const auto& [time, key] : track->GetKeyMap()->GetKeys())
                if (isKept(key->GetValue())) places << QString("key %1").arg(time);
        return places.join(", ").toStdString();
    }

    Document m_document;
    LitRef<CLitCuttingPlane> m_plane;
};

TEST_F(LitKeepEditTest, PicturesOfMarkersFollowBackgroundGroundAndParts) {
    const auto marker = LitMake<CLitMarker>(0, "Start");
    GetCore().GetKeyframer()->AddMarker(marker);
    // Gives the marker a new picture before the act, so the answer is about this act alone, even
    // if the one before has dropped the picture.
    const auto dropsPicture = [&](const auto& act) {
        marker->SetThumbnail(LitMake<CLitBufferColor>(QSize(1, 1)));
        act();
        return !marker->GetThumbnail();
    };
    EXPECT_TRUE(dropsPicture([&] {
        m_document.Change(*m_document.m_viewport, Make<CLitPropColor>(u"Viewport.Bk.Color", BLUE));
    }));
    EXPECT_TRUE(dropsPicture([&] { m_document.Undo(); }));
    EXPECT_TRUE(dropsPicture([&] { m_document.Redo(); }));
    EXPECT_TRUE(dropsPicture(
        [&] { CLitUICommands(m_document.m_viewport.get(), &GetCore()).ToggleGround(); }));
    CLitModifiable& bolt = *m_document.m_bolt;
    EXPECT_TRUE(
        dropsPicture([&] { m_document.Change(bolt, Make<CLitPropColor>(u"Actor.Color", BLUE)); }));
    EXPECT_TRUE(dropsPicture([&] { m_document.Undo(); }));
    EXPECT_FALSE(
        dropsPicture([&] { m_document.Change(bolt, Make<CLitPropString>(u"Actor.BomId", "12")); }));
    EXPECT_FALSE(dropsPicture([&] { Show(GetView(0)); })) << "It has the former ones";
    EXPECT_TRUE(dropsPicture([&] {
        CLitUICommands(m_document.m_viewport.get(), &GetCore())
            .DeleteActors({m_document.m_bolt.get()});
    }));
    EXPECT_TRUE(dropsPicture([&] { m_document.Undo(); }));
}

// Runs the same edits in five situations and compares the places that keep them. Names, numbers
// and the settings of the measurement go to the rest in each situation, whereas color and location
// depend on the mode, the shown view and whether keys are set.
TEST_F(LitKeepEditTest, EveryEditLastsWhereItBelongs) {
    CLitLocation place;
    place.SetFrame(Document::MakeFrame({4, 5, 6}, 1, 1), false);
    const auto name = Make<CLitPropString>(u"Actor.Name", "Other");
    const auto number = Make<CLitPropString>(u"Actor.BomId", "12");
    const auto use = Make<CLitPropString>(u"Meta.Use", "Lever");
    const auto color = Make<CLitPropColor>(u"Actor.Color", BLUE);
    const auto moved = Make<CLitPropLocation>(u"Actor.Location", place);
    const auto sign = Make<CLitPropEnum>(u"Actor.MiddleSymbol", LIT_SYMBOL_PLUS_MINUS);
    const auto tolerance = Make<CLitPropString>(u"Text.MiddleString", "0.1 mm");
    const auto valueShown = Make<CLitProp<bool>>(u"Actor.DisplayValue", false);
    const auto distance = CreateMeasurement<CLitQuotationBetweenPoints>(&GetCore());
    Push<CLitCmdChangeActors>([&](auto& add) { add.AddActor(distance.get()); });
    distance->CaptureNeutralSet();
    CLitModifiable &plane = *m_plane, &bolt = *m_document.m_bolt, &dummy = *m_document.m_dummy;
    // The four texts are what FindKept must give in a view, at the marker time 50, with automatic
    // keys off, and in view mode with no view or one of the camera alone. For the color of the
    // plane these are "view", "key 50", nothing and "rest, key 0". The bolt's color isn't recorded
    // in the shown view, so its first text is empty.
    const struct {
        CLitModifiable& m_object;
        LitRef<CLitProperty> m_value;
        const char *m_inView, *m_atMarker, *m_withoutKeys, *m_withoutView;
    } cases[] = {
        {plane, name, "rest", "rest", "rest", "rest"},
        {plane, color, "view", "key 50", "", "rest, key 0"},
        {plane, moved, "view", "key 50", "", "rest, key 0"},
        {*distance, sign, "rest", "rest", "rest", "rest"},
        {*distance, tolerance, "rest", "rest", "rest", "rest"},
        {*distance, valueShown, "rest", "rest", "rest", "rest"},
        {bolt, name, "rest", "rest", "rest", "rest"},
        {bolt, number, "rest", "rest", "rest", "rest"},
        {bolt, color, "", "key 50", "", "key 0"},
        {bolt, moved, "", "key 50", "", "key 0"},
        {dummy, use, "rest", "rest", "rest", "rest"},
    };
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    // An edit is made, undone, redone and undone again, so the next one starts from the same
    // document. The member pointer chooses the column of the table for the situation.
    const auto check = [&](const char* situation, auto expected) {
        for (const auto& edit : cases) {
            SCOPED_TRACE(situation + (" " + edit.m_value->GetName() + " of ").toStdString() +
                         edit.m_object.GetName().toStdString());
            const QStringList before = m_document.Describe();
            m_document.Change(edit.m_object, edit.m_value);
            EXPECT_EQ(FindKept(edit.m_object, *edit.m_value), edit.*expected);
            m_document.Undo();
            EXPECT_EQ(FindKept(edit.m_object, *edit.m_value), "");
            EXPECT_EQ(m_document.Describe(), before);
            m_document.Redo();
            EXPECT_EQ(FindKept(edit.m_object, *edit.m_value), edit.*expected);
            m_document.Undo();
        }
    };
    using Case = std::remove_cvref_t<decltype(cases[0])>;
    keyframer.SetTimePos(50, nullptr, true);
    check("at a marker", &Case::m_atMarker);
    keyframer.SetAutoKey(false);
    check("without keys", &Case::m_withoutKeys);
    keyframer.SetAutoKey(true);
    keyframer.SetTimePos(40, nullptr, true);
    GetCore().SetMode(LitVornicMode::LIT_VIEW_MODE);
    check("in view mode without a view", &Case::m_withoutView);
    // From here on the second view says nothing of the objects, so edits are kept as if no view
    // were shown.
    GetView(1).m_applied.m_bObject = false;
    Show(GetView(1));
    check("in a view of the camera alone", &Case::m_withoutView);
    Show(GetView(0));
    check("in a view", &Case::m_inView);
}

// An empty origin serves where just the id of the location property is needed.
LitRef<CLitProperty> MakePlace(const sglVec3f& origin) {
    CLitLocation place;
    place.SetFrame(Document::MakeFrame(origin, 0, 1), false);
    return Make<CLitPropLocation>(u"Actor.Location", place);
}

// The bolt is moved in view 0 without a record there, and the view is shown again before that of
// the camera. Moves made then count as moves in the animation and get key 0.
TEST_F(LitKeepEditTest, InAViewOfTheCameraAPartIsMovedForGoodUnlessAnotherViewHasPlacedIt) {
    CLitModifiable& bolt = *m_document.m_bolt;
    const LitRef<CLitProperty> apart = MakePlace({0, 0, 9}), moved = MakePlace({1, 0, 9});
    bolt.AddNeutralProperty(moved->GetNameID());
    GetView(1).m_applied.m_bObject = false;
    Show(GetView(0));
    m_document.Change(bolt, apart);
    Show(GetView(0));
    Show(GetView(1));
    for (const LitRef<CLitProperty>& place : {apart, moved}) {
        m_document.Change(bolt, place);
        EXPECT_EQ(FindKept(bolt, *place), "key 0");
    }
    m_document.Undo();
    m_document.Undo();
    // With this record it is view 0 that has placed the bolt, and the view of the camera leaves it
    // so. A key would carry the place of a view into the animation.
    GetView(0).SetRecord(bolt, apart->GetNameID(), apart);
    Show(GetView(0));
    Show(GetView(1));
    m_document.Change(bolt, moved);
    EXPECT_EQ(FindKept(bolt, *moved), "");
}

// Wherever the note is made and changed, its values at rest must become the last ones. The inner
// loop shows up to one view before the hiding one, and showing the note again has to give the
// moved place and the color, not what the view before had.
TEST_F(LitKeepEditTest, AnAnnotationComesBackAsItWasLastMadeWhateverViewWasShownBefore) {
    constexpr auto ANIMATION = LitVornicMode::LIT_ANIMATION_MODE,
                   VIEW = LitVornicMode::LIT_VIEW_MODE;
    const LitRef<CLitProperty> moved = MakePlace({1, 0, 9}), apart = MakePlace({5, 0, 9}),
                               color = Make<CLitPropColor>(u"Actor.Color", BLUE);
    const std::int32_t id = moved->GetNameID();
    const auto capture = [this](const char* name) {
        const LitRef<CLitView> view =
            GetCore().GetViewManager()->CaptureView(*m_document.m_viewport, name, false);
        GetCore().GetViewportManager()->GetViews().AddUnique(view);
        return view;
    };
    // A null view means that none is shown. With a view in the animation mode, GoToView shows it
    // over the animation; in the view mode, Show does.
    const struct {
        const char* m_made;
        LitVornicMode m_mode;
        float m_time;
        CLitView* m_view;
    } cases[] = {{"in the animation", ANIMATION, 0, nullptr},
                 {"at a marker", ANIMATION, 50, nullptr},
                 {"while no view is shown", VIEW, 50, nullptr},
                 {"in a view", VIEW, 0, &GetView(0)},
                 {"in a view over the animation", ANIMATION, 50, &GetView(0)}};
    for (const auto& [made, mode, time, view] : cases) {
        SCOPED_TRACE(made);
        GetCore().SetMode(ANIMATION);
        GetCore().GetKeyframer()->SetTimePos(time, nullptr, true);
        GetCore().SetMode(mode);
        if (view && mode == VIEW) Show(*view);
        if (view && mode == ANIMATION)
            CLitUICommands(m_document.m_viewport.get(), &GetCore()).GoToView(0);
        const LitRef<CLitCuttingPlane> note = MakeNote();
        // What hides it may still say something of it.
        const auto alpha = Make<CLitPropUChar>(u"CuttingPlane.SpaceFrontAlpha", std::uint8_t(77));
        GetView(1).SetRecord(*note, alpha->GetNameID(), alpha);
        const QString first = ToText(*note->GetPropertyById(id));
        // Earlier is captured before the change and still has the first place. Other is captured
        // after it and gets a record with a third place, so a value from the wrong source is
        // noticed.
        const LitRef<CLitView> earlier = capture("Earlier");
        m_document.Change({note.get()}, {moved, color});
        for (const LitRef<CLitProperty>& value : {moved, color})
            EXPECT_EQ(ToText(*note->GetNeutralProperty(value->GetNameID())), ToText(*value));
        const LitRef<CLitView> other = capture("Other");
        other->SetRecord(*note, id, apart);
        for (CLitView* const before : {view, earlier.get(), other.get()}) {
            if (before) Show(*before);
            if (before == earlier) {
                EXPECT_EQ(ToText(*note->GetPropertyById(id)), first);
            }
            // The second view hides the note and has no place or color to offer, so showing it
            // there must fall back on the values at rest, whichever view came before.
            Show(GetView(1));
            Push<CLitCmdChangeVisibility>(
                [&](auto& command) { command.SetActorVisibility(note.get(), LIT_MODE_SHOWN); });
            EXPECT_EQ(ToText(*note->GetPropertyById(id)), ToText(*moved));
            EXPECT_EQ(ToText(*note->GetPropertyById(color->GetNameID())), ToText(*color));
        }
    }
}

// Opens a document without the mark that annotations rest as they were left. Both planes must then
// rest at the moved place, although the file is written with the first one as their rest.
TEST_F(LitKeepEditTest, AnnotationsOfOlderDocumentsRestAsTheyWereLeft) {
    Show(GetView(0));
    const LitRef<CLitCuttingPlane> note = MakeNote();
    note->SetName("Note");
    const LitRef<CLitProperty> moved = MakePlace({1, 0, 9});
    const std::int32_t id = moved->GetNameID();
    const LitRef<CLitProperty> first(m_plane->GetNeutralProperty(id));
    m_document.Change(*note, moved);
    GetCore().SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    m_document.Change(*m_plane, moved);
    // They used to rest as they were first made.
    for (CLitCuttingPlane* const plane : {m_plane.get(), note.get()})
        plane->SetNeutralValue(first.get());
    for (const std::size_t view : {0, 1})
        GetView(view).SetRecord(*m_plane, id, nullptr);
    const LitRef<CLitVornic> opened = SaveAndOpen(true);
    for (const char* const name : {"Plane", "Note"}) {
        CLitModifiable* const plane = opened->GetObjGlobalServer()->FindModifiable(name);
        ASSERT_TRUE(plane) << name;
        EXPECT_EQ(ToText(*plane->GetNeutralProperty(id)), ToText(*moved)) << name;
        // For the plane, which existed before the views, opening must leave the former rest as a
        // record in each view. The note was made later, in one view, and is not checked for this.
        if (plane->GetName() == u"Note") continue;
        for (const LitRef<CLitView>& view : opened->GetViewportManager()->GetViews())
            EXPECT_EQ(ToText(*view->GetRecord(*plane, id)), ToText(*first));
    }
}

// The view applies no properties, since its m_nProperties is 0, and doesn't take the new place as
// a record. The place goes to the rest without a key, and the note must still be there at time 0.
TEST_F(LitKeepEditTest, AnAnnotationRestsAsItWasLeftInAViewThatOnlyShowsIt) {
    GetView(0).m_applied.m_nProperties = 0;
    GetCore().GetKeyframer()->SetTimePos(50, nullptr, true);
    CLitUICommands(m_document.m_viewport.get(), &GetCore()).GoToView(0);
    const LitRef<CLitCuttingPlane> note = MakeNote();
    const LitRef<CLitProperty> moved = MakePlace({1, 0, 9});
    m_document.Change(*note, moved);
    EXPECT_EQ(FindKept(*note, *moved), "rest");
    GetCore().GetKeyframer()->SetTimePos(0, nullptr, true);
    EXPECT_EQ(ToText(*note->GetPropertyById(moved->GetNameID())), ToText(*moved));
}

// The note is moved to one place in the first view and to another in the second, which is then
// removed. The last move wins: after saving and opening, the rest is the place from the view that
// no longer exists.
TEST_F(LitKeepEditTest, AHiddenAnnotationStaysAsItWasLeftInAViewThatIsGone) {
    Show(GetView(0));
    const LitRef<CLitCuttingPlane> note = MakeNote();
    note->SetName("Note");
    const LitRef<CLitProperty> apart = MakePlace({5, 0, 9}), moved = MakePlace({1, 0, 9});
    m_document.Change(*note, apart);
    Show(GetView(1));
    Push<CLitCmdChangeVisibility>(
        [&](auto& command) { command.SetActorVisibility(note.get(), LIT_MODE_SHOWN); });
    m_document.Change(*note, moved);
    GetCore().SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    GetCore().GetViewportManager()->GetViews().Remove(&GetView(1));
    const LitRef<CLitVornic> opened = SaveAndOpen(false);
    CLitModifiable* const plane = opened->GetObjGlobalServer()->FindModifiable("Note");
    ASSERT_TRUE(plane);
    EXPECT_EQ(ToText(*plane->GetNeutralProperty(moved->GetNameID())), ToText(*moved));
}

// The depth also decides the plane's location, so the test compares the location as text. It must
// be the same at rest, in the animation after the plane is shown, and in the opened document.
TEST_F(LitKeepEditTest, AHiddenCuttingPlaneStaysAtTheDepthThatItWasGivenInAView) {
    const auto setVisibility = [this](std::int32_t mode) {
        Push<CLitCmdChangeVisibility>(
            [&](auto& command) { command.SetActorVisibility(m_plane.get(), mode); });
    };
    setVisibility(LIT_MODE_HIDDEN);
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    const std::int32_t id = MakePlace({})->GetNameID();
    // Raised by 20 in each round, so the edit is a real change both times: 30 at time 0, then 50
    // at time 50.
    std::uint8_t depth = 10;
    for (const float time : {0.0f, 50.0f}) {
        SCOPED_TRACE(time);
        keyframer.SetTimePos(time, nullptr, true);
        Show(GetView(0));
        m_document.Change(*m_plane, Make<CLitPropUChar>(u"CuttingPlane.Depth", depth += 20));
        const QString left = ToText(*m_plane->GetPropertyById(id));
        EXPECT_EQ(m_plane->GetDepth(), depth);
        EXPECT_EQ(ToText(*m_plane->GetNeutralProperty(id)), left);
        // The time is moved before and after the change of mode, so the location has to come from
        // what was kept and not from what happened to be shown last.
        keyframer.SetTimePos(20, nullptr, true);
        GetCore().SetMode(LitVornicMode::LIT_ANIMATION_MODE);
        keyframer.SetTimePos(30, nullptr, true);
        setVisibility(LIT_MODE_SHOWN);
        EXPECT_EQ(ToText(*m_plane->GetPropertyById(id)), left);
        setVisibility(LIT_MODE_HIDDEN);
        const LitRef<CLitVornic> opened = SaveAndOpen(false);
        CLitModifiable* const plane = opened->GetObjGlobalServer()->FindModifiable("Plane");
        ASSERT_TRUE(plane);
        EXPECT_EQ(ToText(*plane->GetPropertyById(id)), left);
    }
}

// The first change at time 50 must preserve the former place for the start, and the two
// corrections must not overwrite it with 1 or 2. At time 0 the note is therefore where it was
// before.
TEST_F(LitKeepEditTest, AnAnnotationCorrectedTwiceAtAMarkerBeginsAsItWas) {
    // Like a pasted one, it has no key.
    GetCore().SetMode(LitVornicMode::LIT_VIEW_MODE);
    const LitRef<CLitCuttingPlane> note = MakeNote();
    GetCore().SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    const std::int32_t id = MakePlace({})->GetNameID();
    const QString before = ToText(*note->GetPropertyById(id));
    GetCore().GetKeyframer()->SetTimePos(50, nullptr, true);
    for (const float x : {1.0f, 2.0f, 3.0f})
        m_document.Change(*note, MakePlace({x, 0, 9}));
    GetCore().GetKeyframer()->SetTimePos(0, nullptr, true);
    EXPECT_EQ(ToText(*note->GetPropertyById(id)), before);
}

// The note belongs to a group that is linked to a document of its own. Moving it writes key 0 and
// leaves the link in place in both modes; a lost path would mean that the group's content had been
// taken into this document.
TEST_F(LitKeepEditTest, AnAnnotationOfALinkedDocumentIsMovedWithoutTakingThatDocumentIn) {
    const LitRef<CLitCuttingPlane> note = MakeNote();
    CLitKAssyGroup& linked = *m_document.m_group;
    linked.AddChild(note.get());
    linked.SetInstance("unit.vrkXml", "/unit.vrkXml", true, true);
    for (const LitVornicMode mode :
         {LitVornicMode::LIT_ANIMATION_MODE, LitVornicMode::LIT_VIEW_MODE}) {
        GetCore().SetMode(mode);
        // Another x for each mode, so FindKept can't be satisfied by a place from the round
        // before.
        const LitRef<CLitProperty> moved = MakePlace({float(int(mode) + 1), 0, 9});
        m_document.Change(*note, moved);
        EXPECT_EQ(FindKept(*note, *moved), "key 0");
        EXPECT_EQ(linked.GetInstanceOfPath(), "unit.vrkXml");
    }
}

// A copy of the document, views included, is saved and inserted as a linked product. Changes that
// concern the whole document must not turn the product's path empty, which would mean that it is
// no longer linked. The changes add up, and the link is checked after each one.
TEST_F(LitKeepEditTest, WhatCountsInTheWholeDocumentLeavesProductsWithViewsLinked) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("pump.vrkXml");
    ASSERT_TRUE(GetCore().GetIOManager()->SaveByExtension({}, path, {}));
    CLitSceneManager& scene = *GetCore().GetSceneManager();
    ASSERT_TRUE(scene.InsertProduct(path, nullptr, "pump", true));
    const auto system = LitMake<CLitCS>(&GetCore());
    system->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawCS>().get()).get());
    Push<CLitCmdChangeActors>([&](auto& add) { add.AddActor(system.get()); });
    CLitModifiable& viewport = *m_document.m_viewport;
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"coordinate system",
         [&] {
             m_document.Change(viewport, Make<CLitPropString>(u"Quotation.Coordonnee.NetGUID",
                                                              system->GetIdent()));
         }},
        {"background of the document",
         [&] {
             // While this object exists, edits count as made in the settings of the document. It
             // has to live until Change returns.
             const LitEditsSettings settings;
             m_document.Change(viewport, Make<CLitPropColor>(u"Viewport.Bk.Color", BLUE));
         }},
        {"line of the table", [&] { GetCore().GetBOMManager()->RenameItem("7", "Fan"); }}};
    for (const auto& [name, change] : changes) {
        change();
        EXPECT_NE(scene.FindNodeByPath("pump")->AsGroup()->GetInstanceOfPath(), "") << name;
    }
}

// The note is made at 50 but moved at time 0 in a view of the camera. The new place has to hold at
// 20, 50 and 90, so nothing left from the creation at 50 may bring the old place back.
TEST_F(LitKeepEditTest, WhatWasMadeAtAMarkerAndMovedInAViewOfTheCameraStaysThereWhenPlayed) {
    GetView(1).m_applied.m_bObject = false;
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    keyframer.SetTimePos(50, nullptr, true);
    const LitRef<CLitCuttingPlane> note = MakeNote();
    keyframer.SetTimePos(0, nullptr, true);
    Show(GetView(1));
    const LitRef<CLitProperty> moved = MakePlace({1, 0, 9});
    m_document.Change(*note, moved);
    GetCore().SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    for (const float time : {20, 50, 90}) {
        keyframer.SetTimePos(time, nullptr, true);
        EXPECT_EQ(ToText(*note->GetPropertyById(moved->GetNameID())), ToText(*moved)) << time;
    }
}

// Same start as in the test before, but the edits are made in the animation at time 0, for place
// and color and with two different places. Nothing kept from the creation at 50 may interrupt the
// new value.
TEST_F(LitKeepEditTest, WhatWasMadeAtAMarkerAppearsThereAsItIsMadeAtTheStart) {
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    keyframer.SetTimePos(50, nullptr, true);
    const LitRef<CLitCuttingPlane> note = MakeNote();
    keyframer.SetTimePos(0, nullptr, true);
    for (const sglVec3f& place : {sglVec3f(1, 0, 9), sglVec3f(4, 0, 9)})
        for (const LitRef<CLitProperty>& value :
             {MakePlace(place), Make<CLitPropColor>(u"Actor.Color", BLUE)}) {
            m_document.Change(*note, value);
            // 0 comes last because the next edit has to be made at that time.
            for (const float time : {20, 50, 90, 0}) {
                keyframer.SetTimePos(time, nullptr, true);
                EXPECT_EQ(ToText(*note->GetPropertyById(value->GetNameID())), ToText(*value))
                    << time;
            }
        }
}

// An opacity set at a marker holds from there to the next marker that has its own, without fading.
// After 90 at 100 and 40 at 50 the bolt has 255 at 30, 40 at 50 and 80, and 90 from 100 on.
TEST_F(LitKeepEditTest, WhatIsMadeSeeThroughInAStepIsSoUntilItChangesAgain) {
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    for (const int time : {0, 50, 100, 150})
        keyframer.AddMarker(LitMake<CLitMarker>(time, "Step"));
    const auto getOpacity = [&] {
        QStringList numbers;
        for (const float time : {0, 30, 50, 80, 100, 130, 150, 170, 180}) {
            keyframer.SetTimePos(time, nullptr, true);
            numbers << QString::number(m_document.m_bolt->GetAlpha());
        }
        return numbers.join(' ').toStdString();
    };
    // Each row adds its edit to those above. The edit at 0 with 70 changes the numbers at 0 and 30
    // alone, because 50 has its own value by then. The last one is made at 180, which is no
    // marker, and it changes nothing before.
    const struct {
        float m_fTime;
        std::uint8_t m_nAlpha;
        const char* m_expected;
    } edits[] = {
        {100, 90, "255 255 255 255 90 90 90 90 90"},   {50, 40, "255 255 40 40 90 90 90 90 90"},
        {150, 255, "255 255 40 40 90 90 255 255 255"}, {0, 70, "70 70 40 40 90 90 255 255 255"},
        {100, 20, "70 70 40 40 20 20 255 255 255"},    {180, 60, "70 70 40 40 20 20 255 255 60"},
    };
    for (const auto& [time, alpha, expected] : edits) {
        keyframer.SetTimePos(time, nullptr, true);
        m_document.Change(*m_document.m_bolt, Make<CLitPropUChar>(u"Actor.Alpha", alpha));
        EXPECT_EQ(getOpacity(), expected);
    }
    for (int i = 0; i < 5; ++i)
        m_document.Undo();
    EXPECT_EQ(getOpacity(), edits[0].m_expected);

    // Also while no view, or one of the camera alone, is shown.
    m_document.Redo();
    // Two edits are back, those of 40 at 50 and of 255 at 150. In view mode the new value 20 must
    // land at the step at 100, the time that is chosen next, and end at 150.
    m_document.Redo();
    keyframer.SetTimePos(100, nullptr, true);
    GetCore().SetMode(LitVornicMode::LIT_VIEW_MODE);
    m_document.Change(*m_document.m_bolt, Make<CLitPropUChar>(u"Actor.Alpha", std::uint8_t(20)));
    GetCore().SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    EXPECT_EQ(getOpacity(), "255 255 40 40 20 20 255 255 255");
}

// The bolt is corrected at 50 from 1 to 5 and gets 3 at the start. At 100, a step without an edit,
// it must still be at 5, although it goes to 2 by 150 and its path is smooth.
TEST_F(LitKeepEditTest, APartWithASmoothPathRestsWhereItWasCorrectedUntilItsNextStep) {
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    for (const int time : {0, 50, 100, 150})
        keyframer.AddMarker(LitMake<CLitMarker>(time, "Step"));
    CLitActor& bolt = *m_document.m_bolt;
    m_document.Change(bolt, Make<CLitPropEnum>(u"Actor.Interpolator.Location", 4));
    for (const auto& [time, x] : {std::pair(50, 1.0f), {150, 2.0f}, {50, 5.0f}, {0, 3.0f}}) {
        keyframer.SetTimePos(float(time), nullptr, true);
        m_document.Change(bolt, MakePlace({x, 0, 9}));
    }
    for (const auto& [time, x] : {std::pair(0, 3.0f), {50, 5.0f}, {100, 5.0f}, {150, 2.0f}}) {
        keyframer.SetTimePos(float(time), nullptr, true);
        EXPECT_FLOAT_EQ(bolt.GetLocalFrame().GetOrigin().x, x) << time;
    }
}

// Unlike the edits of opacity in the test above, those made while an Unattended object exists fade
// from marker to marker. Between 200 at 50 and 0 at 100 the bolt has 100 at 75, which is halfway.
TEST_F(LitKeepEditTest, PagesFadeWhatTheyChangeFromMarkerToMarker) {
    const platform::Unattended script([](const QString&) {});
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    for (const int time : {0, 50, 100})
        keyframer.AddMarker(LitMake<CLitMarker>(time, "Step"));
    for (const auto& [time, alpha] : {std::pair(50, std::uint8_t(200)), {100, std::uint8_t(0)}}) {
        keyframer.SetTimePos(float(time), nullptr, true);
        m_document.Change(*m_document.m_bolt, Make<CLitPropUChar>(u"Actor.Alpha", alpha));
    }
    for (const auto& [time, alpha] : {std::pair(50, 200), {75, 100}, {100, 0}}) {
        keyframer.SetTimePos(float(time), nullptr, true);
        EXPECT_EQ(m_document.m_bolt->GetAlpha(), alpha) << time;
    }
}

// One step, at 100, has a background of its own. The color chosen in the settings must show in the
// steps before it and in the view, but not replace that one.
TEST_F(LitKeepEditTest, TheDocumentsBackgroundIsThatOfTheStepsWithoutTheirOwn) {
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    for (const int time : {0, 50, 100})
        keyframer.AddMarker(LitMake<CLitMarker>(time, "Step"));
    CLitViewport& viewport = *m_document.m_viewport;
    const auto own = Make<CLitPropColor>(u"Viewport.Bk.Color", CLitColor(255, 0, 0));
    const auto chosen = Make<CLitPropColor>(u"Viewport.Bk.Color", BLUE);
    keyframer.SetTimePos(100, nullptr, true);
    m_document.Change(viewport, own);
    // The step's own color is seen in the animation from 100 on. In a view the chosen one counts,
    // even if the time is 100.
    const auto expectSeen = [&] {
        const float time = keyframer.GetTime();
        const bool isOwn = GetCore().IsAnimationMode() && time >= 100;
        EXPECT_EQ(ToText(*viewport.GetPropertyById(own->GetNameID())).toStdString(),
                  ToText(isOwn ? *own : *chosen).toStdString())
            << time;
    };
    for (const float shown : {30, 100}) {
        GetCore().SetMode(LitVornicMode::LIT_ANIMATION_MODE);
        keyframer.SetTimePos(shown, nullptr, true);
        Show(GetView(0));
        {
            const LitEditsSettings settings;
            m_document.Change(viewport, chosen);
        }
        expectSeen();
        GetCore().SetMode(LitVornicMode::LIT_ANIMATION_MODE);
        expectSeen();
        for (const float time : {0, 50, 80, 100, 120}) {
            keyframer.SetTimePos(time, nullptr, true);
            expectSeen();
        }
        // Undoes as many steps as it takes until the chosen color is gone, so the second round
        // begins with the step's own color alone.
        while (FindKept(viewport, *chosen) != "")
            m_document.Undo();
    }
}

// The note jumps to its new place at the step, whereas the bolt travels there from the marker
// before. On the way from 1 at 50 to 5 at 100 the bolt is at 1 + 4 * 30 / 50 = 3.4 at time 80,
// while the note is still at 1.
TEST_F(LitKeepEditTest, WhatIsMovedInAStepStaysWhereItWasInTheStepsBefore) {
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    for (const int time : {0, 50, 100})
        keyframer.AddMarker(LitMake<CLitMarker>(time, "Step"));
    const LitRef<CLitCuttingPlane> note = MakeNote();
    // Parts go there since the marker before.
    for (const auto& [object, before, after] :
         {std::tuple<CLitKAssyGroup*, float, float>(note.get(), 1, 1),
          {m_document.m_bolt.get(), 3.4f, 1.8f}}) {
        SCOPED_TRACE(object->GetName().toStdString());
        const auto expectAt = [&](std::initializer_list<std::pair<int, float>> places) {
            for (const auto& [time, x] : places) {
                keyframer.SetTimePos(float(time), nullptr, true);
                EXPECT_FLOAT_EQ(object->GetLocalFrame().GetOrigin().x, x) << time;
            }
        };
        keyframer.SetTimePos(0, nullptr, true);
        m_document.Change(*object, MakePlace({1, 0, 9}));
        keyframer.SetTimePos(100, nullptr, true);
        m_document.Change(*object, MakePlace({5, 0, 9}));
        // The last entry sets the time back to 50, and that is where the next change is made. The
        // bolt is then at 1 + 2 * 20 / 50 = 1.8 at time 20, and the step at 100 keeps its 5.
        expectAt({{0, 1}, {30, 1}, {50, 1}, {80, before}, {100, 5}, {120, 5}, {50, 1}});
        m_document.Change(*object, MakePlace({3, 0, 9}));
        expectAt({{0, 1}, {20, after}, {50, 3}, {100, 5}});
    }
}

// A new size also goes to the neighboring steps that have had the same size, and stops at one with
// another size. The places of the steps are left alone.
TEST_F(LitKeepEditTest, APartKeepsItsNewSizeWhileItMoves) {
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    CLitActor& bolt = *m_document.m_bolt;
    for (const int time : {0, 50, 100, 150})
        keyframer.AddMarker(LitMake<CLitMarker>(time, "Step"));
    const auto resize = [&](float time, float scale) {
        keyframer.SetTimePos(time, nullptr, true);
        m_document.Change(bolt, Make<CLitPropNumerical<float>>(u"Scale.X", scale));
    };
    // It grows in the last step.
    resize(150, 2);
    // These moves come after the growth at 150, whose location still has x 0. That is why the
    // descriptions end with a place of 0.
    for (const float time : {50, 100}) {
        keyframer.SetTimePos(time, nullptr, true);
        m_document.Change(bolt, MakePlace({time, 0, 9}));
    }
    const auto describe = [&] {
        QStringList texts;
        for (const int time : {0, 50, 100, 150}) {
            keyframer.SetTimePos(float(time), nullptr, true);
            const sglVec3f scale = bolt.GetLocalLocation().GetSignedScale();
            texts << QString("%1 at %2").arg(scale.x).arg(bolt.GetLocalFrame().GetOrigin().x);
        }
        return texts.join(", ").toStdString();
    };
    const std::string former = describe();
    // Setting 3 at 100 also reaches 0 and 50, which had the same size, but not 150 with its 2.
    // After the fourth edit the four steps are equal at -4, so the fifth one, made at 50, changes
    // them together to 2.
    const struct {
        float m_fTime, m_fScale;
        const char* m_expected;
    } edits[] = {
        {100, 3, "3 at 0, 3 at 50, 3 at 100, 2 at 0"},
        {0, -4, "-4 at 0, -4 at 50, -4 at 100, 2 at 0"},
        {150, 5, "-4 at 0, -4 at 50, -4 at 100, 5 at 0"},
        {150, -4, "-4 at 0, -4 at 50, -4 at 100, -4 at 0"},
        {50, 2, "2 at 0, 2 at 50, 2 at 100, 2 at 0"},
    };
    for (const auto& [time, scale, expected] : edits) {
        resize(time, scale);
        EXPECT_EQ(describe(), expected);
    }
    for (std::size_t i = 0; i < std::size(edits); ++i)
        m_document.Undo();
    EXPECT_EQ(describe(), former);
}

// In both modes a change of the ground while a view is shown is kept neither at rest, nor in the
// records of the two views, nor as a key. A value is undone before the next one is set, so they
// are tested one at a time.
TEST_F(LitKeepEditTest, TheGroundIsChangedInTheShownViewAlone) {
    CLitActorGround& ground = *GetCore().GetSceneManager()->GetEnvironmentActor();
    CLitLocation height;
    height.SetFrame(Document::MakeFrame({0, 0, -7}, 0, 1), true);
    for (const LitVornicMode mode :
         {LitVornicMode::LIT_VIEW_MODE, LitVornicMode::LIT_ANIMATION_MODE}) {
        GetCore().SetMode(mode);
        GetCore().GetViewportManager()->ApplyView(&GetView(0));
        for (const LitRef<CLitProperty>& value :
             {Make<CLitPropColor>(u"Ground.Color", BLUE),
              Make<CLitPropUChar>(u"Viewport.Rennder.GroundAlpha", 51),
              Make<CLitPropNumerical<float>>(u"Ground.Diameter", 12),
              Make<CLitPropLocation>(u"Ground.LocalLocation", height)}) {
            m_document.Change(ground, value);
            EXPECT_EQ(FindKept(ground, *value), "") << value->GetName().toStdString();
            m_document.Undo();
        }
    }
}

// Drags the bolt three times by 1 in a view of the camera, with and without keys of its own and in
// both modes. Going back to the animation must not move it, so the drags have to be kept there.
TEST_F(LitKeepEditTest, APartThatIsDraggedAgainAndAgainInAViewOfTheCameraStaysThere) {
    CLitKAssyGroup& bolt = *m_document.m_bolt;
    const LitRef<CLitProperty> moved = MakePlace({1, 0, 9});
    GetView(1).m_applied.m_bObject = false;
    // Adds the track past the history, so the undoing at the end of a round leaves the bolt
    // animated. The time 50 lies between its keys at 0 and 90, where it is on its way.
    const auto animate = [&] {
        const auto keys = LitMake<CLitKeyMap>();
        keys->AddKeyValue(0, bolt.GetPropertyById(moved->GetNameID()));
        keys->AddKeyValue(90, moved);
        const auto track = LitMake<CLitTrack>(bolt.FindModifier(moved->GetNameID(), true).get());
        track->SetKeyMap(keys);
        GetCore().GetKeyframer()->AddTrack(track);
        GetCore().GetKeyframer()->SetTimePos(50, nullptr, true);
    };
    for (const bool isAnimated : {false, true}) {
        if (isAnimated) animate();
        for (const bool isViewMode : {true, false}) {
            SCOPED_TRACE(testing::Message() << isAnimated << isViewMode);
            if (isViewMode)
                Show(GetView(1));
            else
                GetCore().GetViewportManager()->ApplyView(&GetView(1));
            const CLitFrame pivot = Document::MakeFrame({3, 3, 3}, 0, 1);
            for (int step = 0; step < 3; ++step)
                Push<CLitCmdTransform>([&](auto& move) {
                    move.SetFromWorldMatrix({&bolt}, sglMatrixf::translation({1, 0, 0}),
                                            {.m_pPivot = &pivot, .m_nFlag = step == 1});
                });
            const sglVec3f place = bolt.GetLocalFrame().GetOrigin();
            GetCore().SetMode(LitVornicMode::LIT_ANIMATION_MODE);
            EXPECT_NEAR(bolt.GetLocalFrame().GetOrigin().distance(place), 0, 1e-4);
            // Setting the same time again lets the keys decide the place, so a position that was
            // merely left over would be noticed.
            GetCore().GetKeyframer()->SetTimePos(GetCore().GetKeyframer()->GetTime(), nullptr,
                                                 true);
            EXPECT_NEAR(bolt.GetLocalFrame().GetOrigin().distance(place), 0, 1e-4);
            // Three drags and the change of mode make four steps; Show adds a fifth, which
            // ApplyView of the viewport manager doesn't.
            for (int step = 0; step < (isViewMode ? 5 : 4); ++step)
                m_document.Undo();
        }
    }
}

// The lamp at 20000 makes the machine large, and against that the bolt's offset of 0.005 is
// rounding. It must not be taken for a place from a view, so the move in the view of the camera is
// written as key 0.
TEST_F(LitKeepEditTest, RoundingInALargeMachineIsNoPlaceThatAViewHasGiven) {
    CLitKAssyGroup& bolt = *m_document.m_bolt;
    m_document.Change(*m_document.m_lamp, MakePlace({20000, 0, 0}));
    m_document.Change(bolt, MakePlace({0.005f, 0, 0}));
    GetView(1).m_applied.m_bObject = false;
    GetCore().GetViewportManager()->ApplyView(&GetView(1));
    const LitRef<CLitProperty> moved = MakePlace({1, 0, 9});
    m_document.Change(bolt, moved);
    EXPECT_EQ(FindKept(bolt, *moved), "key 0");
}

// The counterpart of the test before: a shift of 0.01 or a turn of 0.02 is small too, next to a
// lamp at 50000, but it was made in the view and has to be recorded by it.
TEST_F(LitKeepEditTest, APartThatAViewHasTurnedOrMovedALittleStaysThereInALargeMachine) {
    CLitKAssyGroup& bolt = *m_document.m_bolt;
    m_document.Change(*m_document.m_lamp, MakePlace({50000, 0, 0}));
    bolt.AddNeutralProperty(MakePlace({})->GetNameID());
    CLitLocation turned;
    turned.SetFrame(Document::MakeFrame({}, 0.02f, 1), false);
    Show(GetView(0));
    const auto place = Make<CLitPropLocation>(u"Actor.Location", turned);
    for (const LitRef<CLitProperty>& different : {MakePlace({0.01f, 0, 0}), LitRef(place)}) {
        m_document.Change(bolt, different);
        GetView(0).CaptureProperties({&bolt}, LIT_VIEW_LOCATION);
        EXPECT_TRUE(GetView(0).GetRecord(bolt, place->GetNameID()));
    }
    GetCore().SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    // The view now places the bolt by its record, the turned one from the end of the loop, so the
    // move stays with the view and gets no key.
    GetCore().GetViewportManager()->ApplyView(&GetView(0));
    const LitRef<CLitProperty> moved = MakePlace({1, 0, 9});
    m_document.Change(bolt, moved);
    EXPECT_EQ(FindKept(bolt, *moved), "") << "a place in the view, not in the animation";
}

// Goes through the modes and views for a bolt that stands still and for one that moves, with and
// without a place of its own in view 0. The edit is made at time 40, so "key 40" means the present
// time and "key 0" the start.
TEST_F(LitKeepEditTest, APartsPlaceAndColorAreKeptByTheAnimationUnlessTheShownViewSaysThem) {
    constexpr auto ANIMATION = LitVornicMode::LIT_ANIMATION_MODE,
                   VIEW = LitVornicMode::LIT_VIEW_MODE;
    // In view mode without a view, a still part gets its place at the start, while a moving one
    // gets a key at 40, since a key at 0 would alter the beginning of its way instead. View 0
    // keeps the edits out of the animation in both modes.
    const struct {
        LitVornicMode m_mode;
        /// Null for none; the second one is about the camera alone.
        CLitView* m_view;
        /// Of a part that stands still, also in a view that has it elsewhere; of a moving one
        const char *m_place, *m_placeOfView, *m_movingPlace, *m_color;
    } cases[] = {
        {ANIMATION, nullptr, "key 40", "key 40", "key 40", "key 40"},
        {ANIMATION, &GetView(0), "", "", "", ""},
        {ANIMATION, &GetView(1), "key 40", "key 40", "key 40", "key 40"},
        {VIEW, nullptr, "key 0", "key 0", "key 40", "key 0"},
        {VIEW, &GetView(0), "", "", "", ""},
        {VIEW, &GetView(1), "key 0", "key 0", "key 40", "key 0"},
    };
    GetView(1).m_applied.m_bObject = false;
    CLitActor& bolt = *m_document.m_bolt;
    const auto color = Make<CLitPropColor>(u"Actor.Color", BLUE);
    const LitRef<CLitProperty> apart = MakePlace({0, 0, 9}), moved = MakePlace({1, 0, 9});
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    for (const bool isAnimated : {false, true}) {
        for (const float time : {0, 90}) {
            keyframer.SetTimePos(time, nullptr, true);
            if (isAnimated) m_document.Change(bolt, MakePlace({0, time, 0}));
        }
        for (const auto& [mode, view, place, placeOfView, movingPlace, expectedColor] : cases)
            for (const bool hasPlace : {false, true}) {
                SCOPED_TRACE(testing::Message()
                             << (isAnimated ? "animated, " : "") << "mode " << int(mode)
                             << (view ? ", view " + view->GetDisplayName().toStdString() : "")
                             << (hasPlace ? " with a place" : ""));
                GetView(0).SetRecord(bolt, apart->GetNameID(), hasPlace ? apart : nullptr);
                keyframer.SetTimePos(40, nullptr, true);
                GetCore().SetMode(mode);
                if (view) GetCore().GetViewportManager()->ApplyView(view);
                m_document.Change(bolt, moved);
                EXPECT_EQ(FindKept(bolt, *moved), isAnimated ? movingPlace
                                                  : hasPlace ? placeOfView
                                                             : place);
                m_document.Undo();
                m_document.Change(bolt, color);
                EXPECT_EQ(FindKept(bolt, *color), expectedColor);
                m_document.Undo();
                EXPECT_EQ(FindKept(bolt, *moved) + FindKept(bolt, *color), "");
                // The next round sets the time before it chooses its mode, and it does so from the
                // animation.
                GetCore().SetMode(ANIMATION);
            }
    }
}

// The cover is the one thing that moves, up to 250. When it is deleted, no way is left and the
// last key is at 0, so the color belongs to the start, not to the former time 250.
TEST_F(LitKeepEditTest, WithoutAnythingThatMovesWhatIsAddedIsThereFromTheStart) {
    CLitActor &cover = *m_document.m_lamp, &bolt = *m_document.m_bolt;
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    const auto color = Make<CLitPropColor>(u"Actor.Color", BLUE);
    for (const float time : {0, 250}) {
        keyframer.SetTimePos(time, nullptr, true);
        m_document.Change(cover, MakePlace({0, time, 0}));
    }
    CLitUICommands(m_document.m_viewport.get(), &GetCore()).DeleteActors({&cover});
    const LitRef<CLitCuttingPlane> note = MakeNote();
    m_document.Change(bolt, color);
    EXPECT_EQ(keyframer.GetLastKeyTime(), 0);
    EXPECT_EQ(FindKept(bolt, *color), "key 0");
    // Color, note and deletion are three steps. Undoing them brings back the keys of the cover as
    // well as the time 250 at which it was deleted.
    for (int step = 0; step < 3; ++step)
        m_document.Undo();
    EXPECT_EQ(keyframer.GetTime(), 250);
    EXPECT_NEAR(cover.GetWorldFrame().GetOrigin().y, 250, 1e-4);
}

// Here the marker at 200 is still in the animation when the note goes, so deleting the note must
// not change the time.
TEST_F(LitKeepEditTest, WhoDeletesAnAnnotationStaysAtTheChosenStep) {
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    keyframer.AddMarker(LitMake<CLitMarker>(200, "Step"));
    keyframer.SetTimePos(200, nullptr, true);
    CLitUICommands(m_document.m_viewport.get(), &GetCore()).DeleteActors({MakeNote().get()});
    EXPECT_EQ(keyframer.GetTime(), 200);
}

// Bolt and group are moved together, and the note lies in the group. If the shown view places the
// group, the note's place stays with the view; if it places just the bolt, the note's place also
// goes to key 0.
TEST_F(LitKeepEditTest, WhatLiesInAMovedGroupIsKeptAsTheGroupIs) {
    CLitKAssyGroup& bolt = *m_document.m_bolt;
    const auto group = LitMake<CLitKAssyGroup>(&GetCore());
    group->SetName("Other");
    GetCore().GetSceneManager()->GetAssyRoot()->AddChild(group.get());
    const LitRef<CLitCuttingPlane> note = CLitCuttingPlane::Create(GetCore());
    Push<CLitCmdChangeActors>([&](auto& add) { add.AddActor(note.get(), group.get()); });
    note->CaptureNeutralSet();
    const std::int32_t id = MakePlace({})->GetNameID();
    for (CLitKAssyGroup* const object : {&bolt, group.get()})
        object->AddNeutralProperty(id);
    for (CLitKAssyGroup* const placed : {&bolt, group.get()}) {
        GetView(0).SetRecord(*placed, id, MakePlace({0, 0, 9}));
        GetCore().GetSceneManager()->ApplyStartView({});
        Push<CLitCmdTransform>([&](auto& move) {
            move.SetFromWorldMatrix({&bolt, group.get()}, sglMatrixf::translation({5, 0, 0}), {});
        });
        const LitRef<CLitProperty> place = note->GetPropertyById(id);
        EXPECT_NEAR(note->GetWorldFrame().GetOrigin().x, 5, 1e-4);
        EXPECT_EQ(FindKept(*note, *place), placed == &bolt ? "view, key 0" : "view");
        m_document.Undo();
        GetView(0).SetRecord(*placed, id, nullptr);
        GetCore().GetKeyframer()->SetTimePos(0, nullptr, true);
    }
}

// View 1 gets an empty camera map, so it doesn't say where the camera is. Moving the camera there,
// or while no view is shown, must then last in the animation, and so must the new Fov.
TEST_F(LitKeepEditTest, ACameraThatIsMovedWhileNoViewSaysWhereItIsStaysThere) {
    const auto camera = LitMake<CLitCameraActor>(&GetCore());
    camera->SetName("CameraActorId1");
    camera->CreateDefaultAnchors();
    camera->UpdateLocation();
    camera->SetVisibilityMode(LIT_MODE_HIDDEN);
    Push<CLitCmdChangeActors>([&](auto& add) { add.AddActor(camera.get()); });
    camera->CaptureNeutralSet();
    GetView(1).SetCameraMap(CLitPropertyMap());
    const auto fov = Make<CLitPropNumerical<float>>(u"Navigator.Camera.Fov", 0.3f);
    const auto isWide = [&] {
        return ToText(*camera->GetPropertyById(fov->GetNameID())) == ToText(*fov);
    };
    for (const bool isInView : {false, true}) {
        SCOPED_TRACE(isInView);
        if (isInView)
            Show(GetView(1));
        else
            GetCore().SetMode(LitVornicMode::LIT_VIEW_MODE);
        Push<CLitCmdTransform>([&](auto& move) {
            move.SetFromWorldMatrix({camera.get()}, sglMatrixf::translation({5, 0, 0}), {});
        });
        m_document.Change(*camera, fov);
        const sglVec3f place = camera->GetLocalFrame().GetOrigin();
        GetCore().SetMode(LitVornicMode::LIT_ANIMATION_MODE);
        EXPECT_NEAR(camera->GetLocalFrame().GetOrigin().distance(place), 0, 1e-4);
        EXPECT_TRUE(isWide());
        // The four steps are the change to the view mode or the view, the move, the Fov and the
        // return to the animation. After undoing them the camera is 5 away from where the move had
        // put it, so it is back at its start.
        for (int step = 0; step < 4; ++step)
            m_document.Undo();
        EXPECT_NEAR(camera->GetLocalFrame().GetOrigin().distance(place), 5, 1e-4);
        EXPECT_FALSE(isWide());
        EXPECT_TRUE(GetCore().IsAnimationMode());
    }
}

// A view that somebody has applied keeps the bolt's move to itself. In the view that the document
// starts with, a part without a record gets its place in the view and at key 0, but one that the
// view has placed differently is recorded in the view alone.
TEST_F(LitKeepEditTest, APlaceThatAViewHasGivenDoesNotBecomeAKey) {
    CLitModifiable& bolt = *m_document.m_bolt;
    const LitRef<CLitProperty> apart = MakePlace({0, 0, 9}), moved = MakePlace({1, 0, 9});
    bolt.AddNeutralProperty(apart->GetNameID());
    GetView(0).SetRecord(bolt, apart->GetNameID(), apart);
    GetView(0).SetRecord(*m_plane, apart->GetNameID(), apart);
    GetCore().GetViewportManager()->ApplyView(&GetView(0));
    m_document.Change(bolt, moved);
    EXPECT_EQ(FindKept(bolt, *moved), "");
    m_document.Change(*m_plane, moved);
    EXPECT_EQ(FindKept(*m_plane, *moved), "view");
    GetCore().GetSceneManager()->ApplyStartView({});
    m_document.Change(bolt, moved);
    EXPECT_EQ(FindKept(bolt, *moved), "view");
    for (const LitRef<CLitProperty>& place : {apart, moved}) {
        m_document.Change(*m_document.m_twin, place);
        EXPECT_EQ(FindKept(*m_document.m_twin, *place), "view, key 0");
    }
    const auto color = Make<CLitPropColor>(u"Actor.Color", BLUE);
    // What counts is the property, not the object: the view says the bolt's place but not its
    // color, so the color still becomes a key.
    m_document.Change(bolt, color);
    EXPECT_EQ(FindKept(bolt, *color), "view, key 0");
}

// If the keys and the rest have the same text, a new one replaces it in the three places, at time
// 0 as at 60 and even with automatic keys off. If the key at 60 differs, an edit at 60 changes
// that key alone.
TEST_F(LitKeepEditTest, ATextWithEqualKeysIsNewAtAllOfThem) {
    const auto label = LitMake<CLitTextMultiplePoints>(&GetCore());
    label->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawTextToCofG>().get()).get());
    Push<CLitCmdChangeActors>([&](auto& add) { add.AddActor(label.get()); });
    const auto former = Make<CLitPropString>(u"Text.String", "Remove"),
               next = Make<CLitPropString>(u"Text.String", "Open"),
               typed = Make<CLitPropString>(u"Text.String", "Lift");
    m_document.Change(*label, former);
    label->CaptureNeutralSet();
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    const auto setKeys = [&](const LitRef<CLitProperty>& last) {
        const auto keys = LitMake<CLitKeyMap>();
        keys->AddKeyValue(30, LitClone(*former));
        keys->AddKeyValue(60, LitClone(*last));
        const auto track = LitMake<CLitTrack>(label->FindModifier(last->GetNameID(), true).get());
        track->SetKeyMap(keys);
        keyframer.AddTrack(track);
    };
    const struct {
        LitRef<CLitProperty> m_last;
        float m_fTime;
        bool m_bAutoKey;
        const char* m_kept;
    } cases[] = {
        {former, 0, true, "rest, key 30, key 60"},
        {former, 60, true, "rest, key 30, key 60"},
        {former, 60, false, "rest, key 30, key 60"},
        {next, 60, true, "key 60"},
    };
    for (const auto& [last, time, autoKey, kept] : cases) {
        setKeys(last);
        keyframer.SetTimePos(time, nullptr, true);
        keyframer.SetAutoKey(autoKey);
        m_document.Change(*label, typed);
        EXPECT_EQ(FindKept(*label, *typed), kept) << time << ' ' << autoKey;
        m_document.Undo();
        EXPECT_EQ(FindKept(*label, *typed), "");
    }
}

// Follows a label while the first view has no place of its own for it, then one in space, then one
// on the sheet. Edits are common to rest, view and key 0 until the view has its own place; then
// they stay in the view.
TEST_F(LitKeepEditTest, ALabelThatAViewHasElsewhereIsMovedInThatViewAlone) {
    const auto label = LitMake<CLitTextMultiplePoints>(&GetCore());
    label->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawTextToCofG>().get()).get());
    Push<CLitCmdChangeActors>([&](auto& add) { add.AddActor(label.get()); });
    label->CaptureNeutralSet();
    const auto makePlace = [](float x) {
        return Make<CLitPropVect>(u"Text.Position", sglVec3f{x, 0, 0});
    };
    const LitRef<CLitProperty> first = makePlace(1), second = makePlace(2);
    GetCore().GetSceneManager()->ApplyStartView({});
    for (const LitRef<CLitProperty>& place : {first, second}) {
        m_document.Change(*label, place);
        EXPECT_EQ(FindKept(*label, *place), "rest, view, key 0");
    }
    m_document.Undo();
    m_document.Undo();
    GetView(0).SetRecord(*label, first->GetNameID(), first);
    GetCore().GetSceneManager()->ApplyStartView({});
    m_document.Change(*label, second);
    EXPECT_EQ(FindKept(*label, *second), "view");
    m_document.Undo();
    // What the place means is another thing then, in the animation, too.
    const auto alignment =
        Make<CLitPropEnum>(u"Text.CalloutAlignment", std::uint32_t(LIT_ALIGN_FREE_2D));
    // Place and alignment change in one step. The same place that went to the view alone a moment
    // ago must now go to the rest and key 0 as well.
    m_document.Change({label.get()}, {second, alignment});
    EXPECT_EQ(FindKept(*label, *second), "rest, view, key 0");
    // On the sheet, its place there counts, from which the other one follows.
    const auto makePaperPlace = [](float x) {
        return Make<CLitPropVect>(u"Text.Callout2D", sglVec3f{x, 0.5f, 0});
    };
    const LitRef<CLitProperty> common = makePaperPlace(0.3f), own = makePaperPlace(0.5f),
                               dragged = makePaperPlace(0.7f), third = makePlace(3);
    m_document.Change(*label, common);
    EXPECT_EQ(FindKept(*label, *common), "rest, view, key 0");
    // The record of 0.5 differs from the common 0.3, so from here on the view has its own place on
    // the sheet. The place in space that is changed along with it has to stay in the view as well.
    GetView(0).SetRecord(*label, own->GetNameID(), own);
    GetCore().GetSceneManager()->ApplyStartView({});
    m_document.Change({label.get()}, {third, dragged});
    EXPECT_EQ(FindKept(*label, *dragged), "view");
    EXPECT_EQ(FindKept(*label, *third), "view");
}

// The first view says nothing of objects or the viewport; the second is about a selection, whose
// states are emptied. In both cases a change to the bolt doesn't concern the view and has to
// appear in the animation.
TEST_F(LitKeepEditTest, WhatTheShownViewIsNotAboutChangesInTheAnimation) {
    CLitView::Applied &camera = GetView(0).m_applied, &others = GetView(1).m_applied;
    camera.m_bObject = false;
    GetView(0).SetSet(CLitView::LIT_VIEWPORT, CLitPropertySet());
    others.m_bSelection = true;
    for (std::int32_t state = 0; state < CLitView::STATE_COUNT; ++state)
        GetView(1).ClearState(state);
    const auto color = Make<CLitPropColor>(u"Actor.Color", BLUE);
    const auto background = Make<CLitPropColor>(u"Viewport.Bk.Color", BLUE);
    CLitActor& bolt = *m_document.m_bolt;
    const auto isChanged = [](CLitModifiable& object, const CLitProperty& value) {
        return ToText(*object.GetPropertyById(value.GetNameID())) == ToText(value);
    };
    for (const std::size_t view : {0, 1}) {
        SCOPED_TRACE(view);
        Show(GetView(view));
        m_document.Change(bolt, color);
        if (view == 0) m_document.Change(*m_document.m_viewport, background);
        Push<CLitCmdChangeVisibility>(
            [&](auto& command) { command.SetActorVisibility(&bolt, LIT_MODE_GHOSTED); });
        GetCore().SetMode(LitVornicMode::LIT_ANIMATION_MODE);
        EXPECT_EQ(bolt.GetVisibilityMode(), LIT_MODE_GHOSTED);
        EXPECT_EQ(bolt.GetVisibilityState(), LIT_GHOSTLY);
        EXPECT_EQ(FindKept(bolt, *color), "key 0");
        EXPECT_EQ(isChanged(*m_document.m_viewport, *background), view == 0);
        // Of five steps, or four for the second view, the first one is left, which showed the
        // view. That is why the mode has to be set again below before the animation is checked.
        for (int step = 0; step < (view == 0 ? 4 : 3); ++step)
            m_document.Undo();
        EXPECT_FALSE(isChanged(bolt, *color));
        EXPECT_EQ(bolt.GetVisibilityMode(), LIT_MODE_SHOWN);
        EXPECT_EQ(bolt.GetVisibilityState(), LIT_LIVING);
        GetCore().SetMode(LitVornicMode::LIT_ANIMATION_MODE);
        EXPECT_FALSE(isChanged(bolt, *color));
        EXPECT_FALSE(isChanged(*m_document.m_viewport, *background));
        EXPECT_EQ(bolt.GetVisibilityMode(), LIT_MODE_SHOWN);
    }
}

// A name belongs to the rest, but a view with its own name would go on showing that one, so its
// record is replaced too.
TEST_F(LitKeepEditTest, AViewThatHasItsOwnTextGetsTheNewOneToo) {
    const auto name = Make<CLitPropString>(u"Actor.Name", "Other");
    GetView(0).SetRecord(*m_plane, name->GetNameID(), Make<CLitPropString>(u"Actor.Name", "Own"));
    Show(GetView(0));
    m_document.Change(*m_plane, name);
    EXPECT_EQ(FindKept(*m_plane, *name), "rest, view");
}

// The view has its own number for the bolt, so the edit changes the view's record. This must not
// cost the view its picture, nor must the new name of the line, for which the view gets a record
// as well.
TEST_F(LitKeepEditTest, LittlePicturesOfViewsStayWhenAPartGetsANumber) {
    CLitModifiable& bolt = *m_document.m_bolt;
    const auto number = Make<CLitPropString>(u"Actor.BomId", "12");
    CLitView& view = GetView(0);
    view.SetRecord(bolt, number->GetNameID(), Make<CLitPropString>(u"Actor.BomId", "7"));
    view.SetThumbnail(LitMake<CLitBufferColor>(QSize(1, 1)), false);
    Show(view);
    m_document.Change(bolt, number);
    EXPECT_EQ(FindKept(bolt, *number), "rest, view");
    EXPECT_TRUE(view.GetThumbnail());
    CLitKBOMManager& bom = *GetCore().GetBOMManager();
    const auto names = bom.GetBOMInfo().MakeGroupInfoModifier();
    view.SetRecord(bom.GetBOMInfo(), names->GetPropertyID(), names->GetProperty());
    ASSERT_TRUE(bom.RenameItem("12", "Screw"));
    EXPECT_TRUE(view.GetThumbnail()) << "Its line has got a name";
}

// While the plane is hidden, the front alpha is changed on another plane. When shown again, it
// takes over this 77, but the view must still show it with 0, and after undoing there may be no
// record of it in the view.
TEST_F(LitKeepEditTest, APlaneThatIsShownAgainDecidesNothingAnewAndViewsShowItAsBefore) {
    const LitRef<CLitCuttingPlane> other = CLitCuttingPlane::Create(GetCore());
    Push<CLitCmdChangeActors>([&](auto& add) { add.AddActor(other.get()); });
    other->CaptureNeutralSet();
    const auto show = [this](std::int32_t mode) {
        Push<CLitCmdChangeVisibility>(
            [&](auto& command) { command.SetActorVisibility(m_plane.get(), mode); });
    };
    const auto alpha = Make<CLitPropUChar>(u"CuttingPlane.SpaceFrontAlpha", std::uint8_t(77));
    for (const auto mode : {LitVornicMode::LIT_ANIMATION_MODE, LitVornicMode::LIT_VIEW_MODE}) {
        SCOPED_TRACE(int(mode));
        GetCore().SetMode(mode);
        show(LIT_MODE_HIDDEN);
        m_document.Change(*other, alpha);
        show(LIT_MODE_SHOWN);
        EXPECT_EQ(m_plane->GetSettings().m_nFrontAlpha, 77);
        Show(GetView(0));
        EXPECT_EQ(m_plane->GetSettings().m_nFrontAlpha, 0);
        // Hiding the plane, the change, showing the plane and showing the view are four steps. The
        // change to the view mode before them is not undone.
        for (int step = 0; step < 4; ++step)
            m_document.Undo();
        EXPECT_EQ(m_plane->GetSettings().m_nFrontAlpha, 0);
        EXPECT_FALSE(GetView(0).GetRecord(*m_plane, alpha->GetNameID()));
    }
}

// The modulo makes the three axes different: with own 0, the view has 1 and the chosen one is 2.
// FindKept must find a choice made in the view nowhere, one from the settings at rest, in both
// views and at key 0, and one made in the animation at rest and at key 0.
TEST_F(LitKeepEditTest, TheAnimationKeepsItsVerticalAxisWhateverIsChosenInAView) {
    CLitViewport& viewport = *m_document.m_viewport;
    const auto makeAxis = [](std::uint32_t axis) {
        return Make<CLitPropEnum>(u"Navigator.Camera.Vertical", axis);
    };
    const std::uint32_t own = std::uint32_t(viewport.GetNavigator()->GetVerticalMode());
    const LitRef<CLitProperty> ofView = makeAxis((own + 1) % 3), chosen = makeAxis((own + 2) % 3);
    const std::int32_t id = ofView->GetNameID();
    const auto keys = LitMake<CLitKeyMap>();
    keys->AddKeyValue(0, makeAxis(own));
    const auto track = LitMake<CLitTrack>(viewport.FindModifier(id, true).get());
    track->SetKeyMap(keys);
    GetCore().GetKeyframer()->AddTrack(track);
    GetView(0).SetRecord(viewport, id, ofView);
    Show(GetView(0));
    m_document.Change(viewport, chosen);
    EXPECT_EQ(FindKept(viewport, *chosen), "");
    m_document.Undo();
    {
        // The document's own axis, from its settings.
        const LitEditsSettings settings;
        m_document.Change(viewport, chosen);
    }
    EXPECT_EQ(FindKept(viewport, *chosen), "rest, view, other view, key 0");
    m_document.Undo();
    EXPECT_EQ(FindKept(viewport, *chosen), "");
    // This undoes the showing of the view, so the next change is made in the animation and leaves
    // the views alone.
    m_document.Undo();
    EXPECT_EQ(std::uint32_t(viewport.GetNavigator()->GetVerticalMode()), own);
    m_document.Change(viewport, chosen);
    EXPECT_EQ(FindKept(viewport, *chosen), "rest, key 0");
}

// A layer is put over the shown view and doesn't take its place. Edits are therefore still those
// of the first view, and after the return to the animation neither the color nor the hiding is
// left.
TEST_F(LitKeepEditTest, ALayerLeavesTheViewShownThatItChanges) {
    CLitActor& bolt = *m_document.m_bolt;
    const auto color = Make<CLitPropColor>(u"Actor.Color", BLUE);
    const auto layer = GetCore().GetViewManager()->NewLayerView(*m_document.m_viewport, "Layer");
    Show(GetView(0));
    CLitUICommands(m_document.m_viewport.get(), &GetCore()).ActivateView(*layer);
    EXPECT_EQ(GetCore().GetCurrentView(), &GetView(0));
    m_document.Change(bolt, color);
    Push<CLitCmdChangeVisibility>(
        [&](auto& command) { command.SetActorVisibility(&bolt, LIT_MODE_HIDDEN); });
    GetCore().SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    EXPECT_FALSE(GetCore().GetCurrentView());
    EXPECT_TRUE(bolt.IsVisible());
    EXPECT_EQ(bolt.GetVisibilityState(), LIT_LIVING);
    EXPECT_EQ(FindKept(bolt, *color), "");
}

// Made like the layer above, but the type makes the difference: activating it ends the first view,
// and GetCurrentView gives null from then on.
TEST_F(LitKeepEditTest, AViewFromCadDataTakesThePlaceOfTheFormerOne) {
    const auto view = GetCore().GetViewManager()->NewLayerView(*m_document.m_viewport, "Front");
    view->SetType(CLitView::LIT_CAD_VIEW);
    Show(GetView(0));
    CLitUICommands(m_document.m_viewport.get(), &GetCore()).ActivateView(*view);
    // Or labels made now would be seen in that one alone.
    EXPECT_FALSE(GetCore().GetCurrentView());
}

// The link is made with the name First while the first view bears it. Then the second view takes
// over this display name. The link must hold what GetName gives for the first view, or it would
// lead to the wrong one.
TEST_F(LitKeepEditTest, ALinkLeadsToTheSameViewWhenThatHasAnotherName) {
    CLitActor& bolt = *m_document.m_bolt;
    m_document.Change(bolt, Make<CLitProp<CLitLink>>(u"Link", CLitLink("view://First")));
    GetView(0).SetDisplayName("Other");
    GetView(1).SetDisplayName("First");
    Show(GetView(1));
    EXPECT_EQ(bolt.GetLink().m_strValue, "view://" + GetView(0).GetName());
}

// Three files are chosen in turn: a picture, a path where there is no file, and a file that holds
// text. The last two must not be kept, and the path of the first must still be there after them.
TEST_F(LitKeepEditTest, APictureThatAPartDoesntTakeIsntStored) {
    const QTemporaryDir folder;
    const QString taken = folder.filePath("a.png"), broken = folder.filePath("b.png");
    ASSERT_TRUE(QImage(8, 8, QImage::Format_RGB32).save(taken));
    ASSERT_TRUE(platform::saveFile(broken, "no picture"));
    CLitActor& part = *m_document.m_twin;
    for (const QString& chosen : {taken, folder.filePath("missing.png"), broken}) {
        const auto path = Make<CLitPropPath>(u"Texture.Map.Path", chosen);
        m_document.Change(part, path);
        EXPECT_EQ(FindKept(part, *path).empty(), chosen != taken) << qPrintable(chosen);
    }
    EXPECT_NE(FindKept(part, *Make<CLitPropPath>(u"Texture.Map.Path", taken)), "");
}

// Two signs are changed by one edit, and one question must do for both. Cancel comes first, so the
// mode is still unset when Ok is tried.
TEST_F(LitKeepEditTest, AnEditOfManyPartsAsksOnce) {
    CLitAppInfo::Instance().SetKind(CLitAppInfo::LIT_APP_PLAYER);
    // The kind belongs to a single object for the whole program, so it is set to 0 again even if
    // the test ends early.
    const auto restore = qScopeGuard([] { CLitAppInfo::Instance().SetKind(0); });
    const std::vector<CLitModifiable*> signs{m_document.m_sign.get(), m_document.m_otherSign.get()};
    const auto mode =
        Make<CLitPropEnum>(u"Texture.Projection.Mode", std::uint32_t(LIT_PROJECTION_PLANAR));
    for (const auto answer : {platform::PromptAnswer::Cancel, platform::PromptAnswer::Ok}) {
        ScriptedPrompts prompts;
        prompts.answers = {answer};
        m_document.Change(signs, {mode});
        EXPECT_EQ(prompts.texts.size(), 1u);
        for (CLitModifiable* const sign : signs)
            EXPECT_EQ(ToText(*sign->GetPropertyById(mode->GetNameID())) == ToText(*mode),
                      answer == platform::PromptAnswer::Ok);
    }
}

// The number lies above twice LitEditRecord::MANY, so the edit goes well beyond that limit. Each
// label has its index as text, so after an undo a text that went to the wrong label is noticed.
TEST_F(LitKeepEditTest, HundredsOfLabelsKeepTheirTextsAtRestAndGetThemBack) {
    constexpr int COUNT = 2 * int(LitEditRecord::MANY) + 10;
    std::vector<CLitModifiable*> labels;
    Push<CLitCmdChangeActors>([&](auto& add) {
        for (int i = 0; i < COUNT; ++i) {
            const auto label = LitMake<CLitTextMultiplePoints>(&GetCore());
            label->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawTextToCofG>().get()).get());
            label->SetName(QStringLiteral("Label%1").arg(i));
            label->SetString(QString::number(i));
            label->CaptureNeutralSet();
            add.AddActor(label.get());
            labels.push_back(label.get());
        }
    });
    const auto check = [&](bool changed) {
        // Counts the right labels and compares once, so a failure gives one message instead of
        // hundreds. FindKept must give "rest" alone: a key or a view with the text counts as
        // wrong.
        int right = 0;
        for (int i = 0; i < COUNT; ++i) {
            const QString expected = changed ? QString("new") : QString::number(i);
            const auto text = Make<CLitPropString>(u"Text.String", expected);
            CLitModifiable& label = *labels[std::size_t(i)];
            const LitRef<CLitProperty> shown = label.GetPropertyById(text->GetNameID());
            right += FindKept(label, *text) == "rest" && ToText(*shown) == ToText(*text);
        }
        EXPECT_EQ(right, COUNT);
    };
    m_document.Change(labels, {Make<CLitPropString>(u"Text.String", QString("new"))});
    check(true);
    for (int round = 0; round < 2; ++round) {
        m_document.Undo();
        check(false);
        m_document.Redo();
        check(true);
    }
}

// One part among MANY + 2 has a picture, and it is the one whose value is set last. An undo that
// judged the parts by the first ones would miss the picture.
TEST_F(LitKeepEditTest, TheOnlyPictureAmongHundredsOfPartsComesBackWhenTheirEffectGoes) {
    std::vector<CLitModifiable*> parts;
    for (std::size_t i = 0; i <= LitEditRecord::MANY + 1; ++i)
        parts.push_back(
            AddPart(GetCore(), *m_document.m_group, QString("Part%1").arg(i), "Part", 0).get());
    // Values are set in the order of the objects' addresses.
    CLitModifiable& last = **std::ranges::max_element(parts, std::less());
    const auto picture =
        Make<CLitPropPath>(u"Texture.Map.Path", CLitTextureManager::GetMapPath("Gold.jpg"));
    GetCore().SetMode(LitVornicMode::LIT_VIEW_MODE);
    Show(GetView(0));
    m_document.Change(last, picture);
    const auto getPicture = [&] {
        return ToText(*last.GetPropertyById(picture->GetNameID())).toStdString();
    };
    const std::string before = getPicture();
    m_document.Change(parts,
                      {Make<CLitPropEnum>(u"Actor.Env.Effect", std::uint32_t(LIT_ENV_CHROMIC))});
    const std::string after = getPicture();
    // The effect must really change the picture, otherwise the undo below would prove nothing.
    ASSERT_NE(after, before);
    for (int round = 0; round < 2; ++round) {
        m_document.Undo();
        EXPECT_EQ(getPicture(), before);
        m_document.Redo();
        EXPECT_EQ(getPicture(), after);
    }
}

TEST_F(LitKeepEditTest, ALineOfTheBomHasTheSameNameInAllViews) {
    CLitKBOMManager& bom = *GetCore().GetBOMManager();
    CLitBOMInfo& lines = bom.GetBOMInfo();
    const std::int32_t id = lines.MakeGroupInfoModifier()->GetPropertyID();
    ASSERT_TRUE(bom.RenameItem("8", "Screw"));
    // This one is older than the screw.
    GetView(0).SetRecord(lines, id, lines.MakeChangedValue({{"8", {}}}));
    const auto getNames = [&lines] {
        return (lines.GetGroup("7").m_name + ' ' + lines.GetGroup("8").m_name).toStdString();
    };
    // Showing a view and changing the mode are undone at once, so the history ends with the
    // renaming again and the undos below meet that.
    const auto expectEverywhere = [&](const char* name) {
        for (const std::size_t view : {0, 1}) {
            Show(GetView(view));
            EXPECT_EQ(getNames(), name + std::string(view == 0 ? " " : " Screw"));
            m_document.Undo();
        }
        GetCore().SetMode(LitVornicMode::LIT_ANIMATION_MODE);
        EXPECT_EQ(getNames(), name + std::string(" Screw"));
        m_document.Undo();
    };
    for (const std::size_t view : {0, 1}) {
        Show(GetView(view));
        for (const char* const name : {"Fan", "Rotor"}) {
            ASSERT_TRUE(bom.RenameItem("7", name));
            expectEverywhere(name);
        }
        // The first undo takes Rotor back to Fan, the second takes Fan back to no name, in the
        // views and the animation alike.
        m_document.Undo();
        expectEverywhere("Fan");
        m_document.Undo();
        expectEverywhere("");
    }
}

// Compares the same view in two roles. Applied by somebody, it keeps edits to itself; applied as
// the start view, it shares them with the animation. This ends when somebody goes to the view or
// the time is moved.
TEST_F(LitKeepEditTest, TheViewThatADocumentBeginsWithTakesEditsUntilTheAnimationMoves) {
    GetCore().GetViewportManager()->ApplyView(&GetView(0));
    const auto color = Make<CLitPropColor>(u"Actor.Color", BLUE);
    m_document.Change(*m_plane, color);
    EXPECT_EQ(FindKept(*m_plane, *color), "view") << "a view that somebody has chosen";
    const LitRef<CLitCuttingPlane> note = CLitCuttingPlane::Create(GetCore());
    Push<CLitCmdChangeActors>([&](auto& add) { add.AddActor(note.get()); });
    EXPECT_TRUE(GetView(0).IsReferenced(note.get()));
    EXPECT_EQ(note->GetVisibilityState(), LIT_INVISIBLE) << "a view that somebody has chosen";
    m_document.Undo();
    m_document.Undo();
    CLitActor& bolt = *m_document.m_bolt;
    m_document.Change(bolt, color);
    EXPECT_EQ(FindKept(bolt, *color), "") << "a view that somebody has chosen";
    m_document.Undo();
    GetCore().GetSceneManager()->ApplyStartView({});
    GetCore().GetKeyframer()->SetAutoKey(false);
    m_document.Change(bolt, color);
    EXPECT_EQ(FindKept(bolt, *color), "") << "the animation doesn't keep it either";
    m_document.Undo();
    GetCore().GetKeyframer()->SetAutoKey(true);
    m_document.Change(bolt, color);
    EXPECT_EQ(FindKept(bolt, *color), "view, key 0");
    // In the start view a mode is written to the part's state in the animation and to the view's
    // sets together.
    for (const auto mode : {LIT_MODE_GHOSTED, LIT_MODE_HIDDEN, LIT_MODE_SHOWN}) {
        Push<CLitCmdChangeVisibility>(
            [&](auto& command) { command.SetActorVisibility(&bolt, mode); });
        EXPECT_EQ(std::int32_t(bolt.GetVisibilityState()), mode);
        EXPECT_EQ(GetView(0).StateContains(LIT_MODE_SHOWN, &bolt), mode == LIT_MODE_SHOWN);
        EXPECT_EQ(GetView(0).StateContains(LIT_MODE_GHOSTED, &bolt), mode == LIT_MODE_GHOSTED);
    }
    // The first undo leads from shown to hidden, the second to ghosted, the third to the start,
    // and the last one takes the color back.
    m_document.Undo();
    m_document.Undo();
    EXPECT_TRUE(GetView(0).StateContains(LIT_MODE_GHOSTED, &bolt));
    m_document.Undo();
    EXPECT_TRUE(GetView(0).StateContains(LIT_MODE_SHOWN, &bolt));
    m_document.Undo();

    CLitUICommands(m_document.m_viewport.get(), &GetCore()).GoToView(0);
    m_document.Change(bolt, color);
    EXPECT_EQ(FindKept(bolt, *color), "") << "now somebody has chosen it";
    m_document.Undo();
    // The second undo takes back GoToView, and the view is the start view again, as the next
    // change shows.
    m_document.Undo();
    m_document.Change(bolt, color);
    EXPECT_EQ(FindKept(bolt, *color), "view, key 0");

    // Moving the time leaves the start view, so the edit gets a key at the present time and no
    // record in the view.
    GetCore().GetKeyframer()->SetTimePos(50, nullptr, true);
    m_document.Change(*m_plane, color);
    EXPECT_EQ(FindKept(*m_plane, *color), "key 50");
}

// Hiding a part and adding a note in the start view concern the animation too. This must survive
// the showing of another view in between, which has its own idea of what is visible.
TEST_F(LitKeepEditTest, WhatIsHiddenAndMadeInTheFirstViewIsSoInTheAnimationAlsoAfterAnotherView) {
    CLitActor& bolt = *m_document.m_bolt;
    for (const bool isOtherShown : {false, true}) {
        SCOPED_TRACE(isOtherShown);
        GetCore().GetSceneManager()->ApplyStartView({});
        Push<CLitCmdChangeVisibility>(
            [&](auto& command) { command.SetActorVisibility(&bolt, LIT_MODE_HIDDEN); });
        const LitRef<CLitCuttingPlane> note = CLitCuttingPlane::Create(GetCore());
        Push<CLitCmdChangeActors>([&](auto& add) { add.AddActor(note.get()); });
        if (isOtherShown) Show(GetView(1));
        GetCore().SetMode(LitVornicMode::LIT_ANIMATION_MODE);
        EXPECT_FALSE(bolt.IsVisible());
        EXPECT_TRUE(note->IsVisible());
        // Empties the history, so the second round starts without the hidden bolt and the note.
        while (GetCore().GetCommandManager()->CanUndo())
            m_document.Undo();
    }
}

// View 0 has an alpha of 100 for the bolt and doesn't show the cover, both unlike the animation.
// Edits of these stay in the view, even after one has made them equal to the animation for a
// while.
TEST_F(LitKeepEditTest, WhatTheFirstViewHasOtherwiseThanTheAnimationStaysItsOwn) {
    CLitActor &bolt = *m_document.m_bolt, &cover = *m_document.m_lamp;
    const auto makeAlpha = [](std::uint8_t alpha) {
        return Make<CLitPropUChar>(u"Actor.Alpha", alpha);
    };
    bolt.AddNeutralProperty(makeAlpha(0)->GetNameID());
    GetView(0).SetRecord(bolt, makeAlpha(0)->GetNameID(), makeAlpha(100));
    GetView(0).GetActorState(LIT_MODE_SHOWN).m_objects.Remove(&cover);
    GetCore().GetSceneManager()->ApplyStartView({});
    // In between, they are as in the animation.
    for (const std::uint8_t alpha : {255, 150}) {
        m_document.Change(bolt, makeAlpha(alpha));
        // At 255 the text includes the rest because the bolt rests at 255 anyway, not because the
        // edit has gone there; 150 is found in the view alone.
        EXPECT_EQ(FindKept(bolt, *makeAlpha(alpha)), alpha == 255 ? "rest, view" : "view");
    }
    for (const auto mode : {LIT_MODE_SHOWN, LIT_MODE_GHOSTED, LIT_MODE_HIDDEN}) {
        Push<CLitCmdChangeVisibility>(
            [&](auto& command) { command.SetActorVisibility(&cover, mode); });
        EXPECT_EQ(GetView(0).StateContains(LIT_MODE_SHOWN, &cover), mode == LIT_MODE_SHOWN);
        EXPECT_EQ(GetView(0).StateContains(LIT_MODE_GHOSTED, &cover), mode == LIT_MODE_GHOSTED);
        EXPECT_EQ(cover.GetVisibilityState(), LIT_LIVING);
    }
    GetCore().SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    EXPECT_TRUE(cover.IsVisible());
}

// The note is visible in the view in which it was added, although its state for the animation is
// invisible. Of four steps three are undone, down to the first showing of the view, which must
// then no longer refer to the note.
TEST_F(LitKeepEditTest, WhatIsNotedInAViewIsSeenInThatViewAlone) {
    Show(GetView(0));
    const LitRef<CLitCuttingPlane> note = CLitCuttingPlane::Create(GetCore());
    Push<CLitCmdChangeActors>([&](auto& add) { add.AddActor(note.get()); });
    Show(GetView(1));
    EXPECT_FALSE(note->IsVisible());
    Show(GetView(0));
    EXPECT_TRUE(note->IsVisible());
    EXPECT_EQ(note->GetVisibilityState(), LIT_INVISIBLE);
    for (int step = 0; step < 3; ++step)
        m_document.Undo();
    EXPECT_FALSE(GetView(0).IsReferenced(note.get()));
}

// The mark is a child of the group and follows it when the group is moved by 5 in the view.
// Showing a view puts the group back to 0, and the mark has to come along, even in the second
// view, which doesn't show it.
TEST_F(LitKeepEditTest, AMarkComesBackWithTheGroupThatTookItAlong) {
    Show(GetView(0));
    const auto mark = LitMake<CLitRedline>(&GetCore());
    mark->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawPolyline>().get()).get());
    const auto anchor = LitMake<CLitAnchor3D>();
    anchor->m_nId = 0;
    mark->AddAnchor(anchor.get());
    mark->CaptureNeutralSet();
    CLitKAssyGroup& group = *m_document.m_group;
    Push<CLitCmdChangeActors>([&](auto& add) { add.AddActor(mark.get(), &group); });
    Push<CLitCmdTransform>([&](auto& move) {
        move.SetFromWorldMatrix({&group}, sglMatrixf::translation({5, 0, 0}), {});
    });
    EXPECT_NEAR(mark->GetWorldFrame().GetOrigin().x, 5, 1e-4);
    // Also while the view hides it.
    for (const std::size_t view : {1, 0}) {
        Show(GetView(view));
        EXPECT_NEAR(group.GetWorldFrame().GetOrigin().x, 0, 1e-4);
        EXPECT_NEAR(mark->GetWorldFrame().GetOrigin().x, 0, 1e-4);
    }
}

// Without a view there is nothing else the note could belong to, so it has to be visible in the
// animation, unlike the one made in a view above.
TEST_F(LitKeepEditTest, WhatIsNotedWhileNoViewIsShownIsSeenInTheAnimation) {
    GetCore().SetMode(LitVornicMode::LIT_VIEW_MODE);
    ASSERT_FALSE(GetCore().GetCurrentView());
    const LitRef<CLitCuttingPlane> note = CLitCuttingPlane::Create(GetCore());
    Push<CLitCmdChangeActors>([&](auto& add) { add.AddActor(note.get()); });
    GetCore().SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    EXPECT_TRUE(note->IsVisible());
}

// Undoing takes back the mode together with the view and leaves the time at 50, so the next edit
// gets a key there. Redo has to bring back the view as well as its mode.
TEST_F(LitKeepEditTest, UndoingTheFirstViewReturnsToTheAnimation) {
    GetCore().GetKeyframer()->SetTimePos(50, nullptr, true);
    Show(GetView(0));
    m_document.Undo();
    EXPECT_TRUE(GetCore().IsAnimationMode());
    EXPECT_FALSE(GetCore().GetCurrentView());
    EXPECT_EQ(GetCore().GetKeyframer()->GetTime(), 50);
    m_document.Redo();
    EXPECT_FALSE(GetCore().IsAnimationMode());
    EXPECT_EQ(GetCore().GetCurrentView(), &GetView(0));
    m_document.Undo();
    const auto color = Make<CLitPropColor>(u"Actor.Color", BLUE);
    m_document.Change(*m_plane, color);
    EXPECT_EQ(FindKept(*m_plane, *color), "key 50");
}

// The whole group is hidden. To show the bolt alone, the group itself must become visible and the
// lamp, which was hidden through it, must be hidden on its own. Undoing has to reverse both: group
// hidden, lamp not.
TEST_F(LitKeepEditTest, WhatIsHiddenInTheAnimationStaysHidden) {
    m_document.m_group->SetVisibilityState(LIT_INVISIBLE, true);
    const auto change = [this](CLitActor& actor, std::int32_t mode) {
        Push<CLitCmdChangeVisibility>(
            [&](auto& command) { command.SetActorVisibility(&actor, mode); });
    };
    // Alone of its group.
    change(*m_document.m_bolt, LIT_MODE_SHOWN);
    change(*m_document.m_sign, LIT_MODE_GHOSTED);
    EXPECT_EQ(m_document.m_group->GetVisibilityState(), LIT_LIVING);
    EXPECT_EQ(m_document.m_bolt->GetVisibilityState(), LIT_LIVING);
    EXPECT_EQ(m_document.m_lamp->GetVisibilityState(), LIT_INVISIBLE);
    EXPECT_EQ(m_document.m_sign->GetVisibilityState(), LIT_GHOSTLY);
    EXPECT_EQ(m_document.m_otherSign->GetVisibilityState(), LIT_INVISIBLE);
    m_document.Undo();
    m_document.Undo();
    EXPECT_EQ(m_document.m_group->GetVisibilityState(), LIT_INVISIBLE);
    EXPECT_EQ(m_document.m_lamp->GetVisibilityState(), LIT_LIVING);

    Show(GetView(0));
    change(*m_document.m_lamp, LIT_MODE_HIDDEN);
    EXPECT_EQ(m_document.m_lamp->GetVisibilityState(), LIT_LIVING);
}

// Three parts lie one below the other, and each gets a mode of its own. The parts in the document
// and those in the saved and opened file must rest as they are shown, whatever mode the part above
// has.
TEST_F(LitKeepEditTest, PartsBelowPartsRestAsTheyAreShown) {
    const LitRef<CLitActor> housing =
        AddPart(GetCore(), *GetCore().GetSceneManager()->GetAssyRoot(), "Housing", "Part", 0);
    const LitRef<CLitActor> screw = AddPart(GetCore(), *housing, "Screw", "Part", 0);
    const LitRef<CLitActor> washer = AddPart(GetCore(), *screw, "Washer", "Part", 0);
    const std::vector<CLitActor*> parts{housing.get(), screw.get(), washer.get()};
    const QTemporaryDir folder;
    const QString path = folder.filePath("parts.vrk");
    constexpr auto S = LIT_MODE_SHOWN, H = LIT_MODE_HIDDEN, G = LIT_MODE_GHOSTED;
    const auto change = [&](const std::vector<std::int32_t>& modes) {
        SCOPED_TRACE(testing::PrintToString(modes));
        Push<CLitCmdChangeVisibility>([&](auto& command) {
            // Just the parts whose mode differs are put into the command, so a list of modes
            // starts from the one before, and the order of the lists matters.
            for (std::size_t i = 0; i < parts.size(); ++i)
                if (parts[i]->GetVisibilityMode() != modes[i])
                    command.SetActorVisibility(parts[i], modes[i]);
        });
        GetCore().GetViewManager()->m_shownForLook.Keep(GetCore());
        ASSERT_TRUE(GetCore().GetIOManager()->SaveByExtension({}, path, {}));
        const LitRef<CLitVornic> opened = OpenDocument(path);
        CLitAssyNode* node = opened->GetSceneManager()->GetAssyRoot();
        for (std::size_t i = 0; i < parts.size(); ++i) {
            node = node->AsGroup()->FindChild(parts[i]->GetName());
            ASSERT_TRUE(node);
            EXPECT_EQ(std::int32_t(parts[i]->GetVisibilityAtRest()), modes[i]) << i;
            EXPECT_EQ(node->AsActor()->GetVisibilityMode(), modes[i]) << i;
        }
    };
    // The housing, the screw in it and the washer on that.
    for (const std::vector<std::int32_t>& modes : {std::vector<std::int32_t>{H, S, S},
                                                   {H, H, S},
                                                   {S, H, G},
                                                   {G, S, H},
                                                   {G, G, S},
                                                   {H, G, S},
                                                   {H, H, H},
                                                   {S, H, H},
                                                   {S, S, S},
                                                   {G, H, S},
                                                   {S, S, S}})
        change(modes);
    // The lower ones are ghosts, or hidden, with the housing only.
    for (const LitVisibility state : {LIT_GHOSTLY, LIT_INVISIBLE}) {
        // Set without a command, as the situation from which the following changes start.
        housing->SetVisibilityState(state, true);
        for (const std::vector<std::int32_t>& modes : {std::vector<std::int32_t>{state, state, S},
                                                       {state, H, state},
                                                       {state, S, state},
                                                       {S, H, state},
                                                       {S, S, S}})
            change(modes);
    }
}

// View 0 shows the housing but not the screw in it, and the view of the camera leaves it so. When
// the housing is hidden there, it is hidden at rest, but the screw, hidden merely by view 0, must
// still rest as visible.
TEST_F(LitKeepEditTest, WhatAViewHasHiddenBelowAPartIsNotHiddenForGoodWithThePart) {
    const LitRef<CLitActor> housing =
        AddPart(GetCore(), *GetCore().GetSceneManager()->GetAssyRoot(), "Housing", "Part", 0);
    const LitRef<CLitActor> screw = AddPart(GetCore(), *housing, "Screw", "Part", 0);
    GetView(0).AddToState(LIT_MODE_SHOWN, housing.get());
    GetView(1).m_applied.m_bObject = false;
    Show(GetView(0));
    Show(GetView(1));
    ASSERT_FALSE(screw->IsVisible());
    Push<CLitCmdChangeVisibility>(
        [&](auto& command) { command.SetActorVisibility(housing.get(), LIT_MODE_HIDDEN); });
    EXPECT_EQ(housing->GetVisibilityAtRest(), LIT_INVISIBLE);
    EXPECT_EQ(screw->GetVisibilityAtRest(), LIT_LIVING);
}

// The preference has one value when the document is made and another when it is opened. If the
// document says nothing, the later one decides; if a command has shown or hidden the table, that
// wins. In the second row the table is visible although the preference is false by then.
TEST_F(LitKeepEditTest, TheBomTableIsShownAsTheDocumentSaysElseAsTheUserLikes) {
    CLitVornicPreferences& defaults = CLitVornicPreferences::GetInstance();
    const QTemporaryDir folder;
    const QString path = folder.filePath("table.vrk");
    const struct {
        bool m_before;
        std::optional<LitVisibilityMode> m_change;
        bool m_after, m_expected;
    } cases[] = {{false, {}, true, true},
                 {false, LIT_MODE_SHOWN, false, true},
                 {true, {}, false, false},
                 {true, LIT_MODE_HIDDEN, true, false}};
    for (const auto& [before, change, after, expected] : cases) {
        SCOPED_TRACE(testing::Message()
                     << "defaults " << before << after << " change " << change.has_value());
        defaults.SetWidgetBOMVisible(before);
        Document document;
        CLitActor& table = *FindBomTable(document.m_core.get());
        if (change) {
            const auto command =
                LitMake<CLitCmdChangeVisibility>(document.m_core->GetViewportManager());
            command->SetActorVisibility(&table, *change);
            document.Push(command);
        }
        ASSERT_TRUE(document.m_core->GetIOManager()->SaveByExtension({}, path, {}));
        defaults.SetWidgetBOMVisible(after);
        EXPECT_EQ(FindBomTable(OpenDocument(path).get())->IsVisible(), expected);
    }
    // The preferences are shared by the whole program, so they are not left as the last case set
    // them.
    defaults.SetWidgetBOMVisible(false);
}

} // namespace

/*
 * Checks that a document held by another one as the group "unit" stands, moves, scales and loads
 * in one piece. The usual path is to save a document as unit file, let WriteOuterDocument write a
 * file around it, open both, and have ExpectPlaced compare them. The unit opened alone gives the
 * reference points, which ListPoints names and a frame carries to where they should be. MoveUnit
 * shifts the group by a command, so moves can be undone and add up. Further tests cover other
 * units of length, animation, views, lenses and a changed unit file.
 */
#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/annotations/curves/LitActorCurvePolylinePathAssociative.h"
#include "engine/annotations/labels/LitDrawTextToCofG.h"
#include "engine/annotations/text/LitTextMultiplePoints.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitCmdTransform.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/geometry/math/LitFrameForm.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/measurements/distances/LitActorBBox.h"
#include "engine/measurements/distances/LitQuotationProjected.h"
#include "engine/measurements/tools/LitPlacement.h"
#include "engine/paper/lens/Lit2dWidgetImageFromDigger.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/anchors/LitAwaitedOwner.h"
#include "engine/selection/LitSelection.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "engine/views/navigation/LitPropVertical.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropNumerical.h"
#include "platform/Xml.h"
#include "samples/showcase/Showcase.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/samples/SampleDocument.h"

#include <QFile>
#include <QRegularExpression>

// A document that holds the showcase in a group that is moved, turned and scaled: every point of
// every object has to stand where the group puts it.

namespace {

/// Turned, moved and half as large again.
CLitFrame GetPlaceOfUnit() {
    // The same factor goes to the nine entries that hold the axes, while the translation is left
    // alone. An offset of 10 inside the unit thus becomes 15 in the world, measured from (100,
    // 400, 50), and angles are kept.
    CLitFrame place({100, 400, 50}, {2, 1, 3}, {-1, 4, 1});
    sglMatrixf matrix = place.GetMatrix();
    for (const int i : {0, 1, 2, 4, 5, 6, 8, 9, 10})
        matrix[i] *= 1.5f;
    place.SetMatrix(matrix);
    return place;
}

// Gives the points of an object in the world, each under a name that says what it is. The names
// depend on the kind of the object and the ids of its anchors, so that the same object in two
// documents can be compared point by point.
std::map<QString, sglVec3f> ListPoints(CLitKAssyGroup& object) {
    // Handles of lights and arrows lie as the camera likes it, settings of chains nowhere.
    const bool hasPlaces = !object.IsLight() && !object.IsRedlineArrow() &&
                           !dynamic_cast<const CLitQuotationProjected*>(&object);
    const CLitFrame& frame = object.GetWorldFrame();
    std::map<QString, sglVec3f> points;
    // Without a viewport, eye and target don't place a camera.
    if (!object.IsCameraActor()) points["origin"] = frame.GetOrigin();
    // The origin alone wouldn't show a wrong turn or scale. The ends of the axes do: with axes
    // scaled by 1.5 they lie 15 instead of 10 away.
    if (hasPlaces && object.IsPolylineKind())
        for (const int axis : {0, 1, 2})
            points[QStringLiteral("axis %1").arg(axis)] =
                frame.GetOrigin() + frame.GetMatrix().column(axis) * 10;
    // Leaves out control anchors, those that have lost their owner and those that are not
    // three-dimensional, so that what remains has a place to compare.
    for (const auto& [id, anchor] : object.GetAnchorMap())
        if (hasPlaces && !IsControlAnchor(id) && !LacksOwner(*anchor) &&
            dynamic_cast<const CLitAnchor3D*>(anchor.get()))
            points[QStringLiteral("anchor %1").arg(id)] = anchor->GetWorldFrame().GetOrigin();
    const auto* const text = dynamic_cast<const CLitText*>(&object);
    // Both are stored in the label's own frame. Of the leader ends the first one is taken, which
    // asks for a text with at least one.
    if (hasPlaces && text && text->GetDrawText()) {
        points["label"] = frame.PointToGlobal(text->GetDrawText()->GetTextPosition());
        points["leader"] = frame.PointToGlobal(text->GetDrawText()->GetLeaderEnds().front());
    }
    return points;
}

/// A document that holds the other one in a group, which stands there or in the origin.
bool WriteOuterDocument(const QString& path, const QString& unit, const CLitFrame* place) {
    // Writes the smallest tree in which a group refers to another file. The unit is named by its
    // bare file name, as both files lie in the same folder. Returns whether the file could be
    // saved, which callers have to check.
    const platform::XmlDocument document;
    const platform::XmlElement group = document.root()
                                           .appendElement("DocumentVRK")
                                           .appendElement("Server")
                                           .appendElement("CLitAssyRoot")
                                           .appendElement("CLitAssyGroup");
    // Two steps up from the group is the "Server" element, as the chain above returns the
    // innermost one.
    group.parent().parent().setAttribute("Type", "CLitServerModifiable");
    group.setAttribute("Ident", "unit");
    group.setAttribute("IsInstanceOf", unit);
    // Without a frame the element is left out altogether, and the group stands in the origin.
    if (place)
        WriteXmlFrame(group.appendElement("Neutral").appendElement("Actor.Location"), *place,
                      "Frame");
    return bool(document.save(path));
}

/// Each of the actors stands in the group as it stood in a document of its own.
void ExpectPlaced(const CLitVornic& outer, const LitActorList& actors, const CLitFrame& place) {
    // Takes the actors of the unit opened alone, finds each in the outer document and compares
    // their points, which have to lie within 0.1 of the expected places. A missing actor is
    // reported and the loop goes on, so one run shows what else is wrong.
    for (CLitActor* const actor : actors) {
        if (actor->HasKind(LIT_KIND_GROUND | LIT_KIND_COMPASS | LIT_KIND_2D_OVERLAY)) continue;
        // Its axes stay those of the world.
        if (dynamic_cast<const CLitActorBBox*>(actor)) continue;
        // Objects of the unit are found under the group's ident, a dot and their own ident, so the
        // group has to be called "unit" as WriteOuterDocument names it.
        const QString name = "unit." + actor->GetIdent();
        auto* const placed =
            dynamic_cast<CLitKAssyGroup*>(outer.GetObjGlobalServer()->FindModifiable(name));
        if (!placed) {
            ADD_FAILURE() << "missing: " << qPrintable(name);
            continue;
        }
        const auto points = ListPoints(*placed);
        // Goes through the points of the reference. A name that is missing on the placed side
        // fails and is printed with a distance of -1, while points that exist there in addition
        // are not looked at.
        for (const auto& [what, point] : ListPoints(*actor)) {
            const sglVec3f expected = place.PointToGlobal(point);
            const auto found = points.find(what);
            EXPECT_TRUE(found != points.end() && found->second.distance(expected) < 0.1f)
                << qPrintable(name + ' ' + actor->GetClassName() + ": " + what) << ' '
                << (found != points.end() ? found->second.distance(expected) : -1);
        }
    }
}

// Shifts the group in world coordinates through a pushed command, so that it can be undone. Calls
// add up: (100, 0, 0), then (0, 400, 0), then (0, 0, 50) leave the group at (100, 400, 50). The
// scene root is asked for at the end, before anyone reads the new places.
void MoveUnit(const LitRef<CLitVornic>& outer, const sglVec3f& way) {
    const auto move = LitMake<CLitCmdTransform>(outer.get());
    move->SetFromWorldMatrix(
        {dynamic_cast<CLitKAssyGroup*>(
            outer->GetObjGlobalServer()->FindModifiable(QStringLiteral("unit")))},
        sglMatrixf::translation(way), {});
    outer->GetCommandManager()->PushCommand(move);
    outer->GetSceneManager()->GetSceneRoot();
}

} // namespace

TEST(PlacedUnitTest, everything_in_it_stands_where_its_group_stands) {
    const QTemporaryDir folder;
    const auto makeShowcase = [&] {
        const LitRef<CLitVornic> core = MakeDocument();
        MakeShowcase(*core, folder.path());
        return core;
    };
    // Both documents go through the same folder and file names; the second pass writes over the
    // files of the first.
    for (const LitRef<CLitVornic>& core : {MakeSample(), makeShowcase()}) {
        const QString path = folder.filePath("unit.vrk");
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, path, {}));
        const CLitFrame place = GetPlaceOfUnit();
        ASSERT_TRUE(WriteOuterDocument(folder.filePath("outer.vrkXml"), "unit.vrk", &place));

        const LitRef<CLitVornic> alone = OpenDocument(path);
        LitActorList actors;
        alone->GetSceneManager()->GetAllActors(actors);
        const LitRef<CLitVornic> first = OpenDocument(folder.filePath("outer.vrkXml"));
        // Saving from the opened outer document tests writing as well as reading, in both formats.
        for (const char* const copy : {"copy.vrkXml", "copy.vrk"})
            ASSERT_TRUE(first->GetIOManager()->SaveByExtension({}, folder.filePath(copy), {}));
        for (const char* const name : {"outer.vrkXml", "copy.vrkXml", "copy.vrk"}) {
            SCOPED_TRACE(name);
            const LitRef<CLitVornic> outer = OpenDocument(folder.filePath(name));
            ExpectPlaced(*outer, actors, place);
            // It stays a document of its own, but for the package, which holds everything.
            const auto* const unit = dynamic_cast<CLitKAssyGroup*>(
                outer->GetObjGlobalServer()->FindModifiable(QStringLiteral("unit")));
            ASSERT_TRUE(unit);
            // The path has to be empty exactly for "copy.vrk": the names of the two other files
            // end in "vrkXml", so endsWith gives false for them.
            EXPECT_EQ(unit->GetInstanceOfPath().isEmpty(), QByteArray(name).endsWith("vrk"));
        }

        // The setting belongs to the whole program, so it is switched off for this one opening and
        // back on at once; later documents would otherwise open without their products too.
        CLitVornicPreferences::GetInstance().SetLoadProduct(false);
        const LitRef<CLitVornic> late = OpenDocument(folder.filePath("outer.vrkXml"));
        CLitVornicPreferences::GetInstance().SetLoadProduct(true);
        // Loads now what was left out before. The parts have to come to the same places as those
        // which were loaded with the document.
        late->GetLoadOnDemandManager()->LoadGroups({late->GetSceneManager()->GetAssyRoot()});
        late->GetSceneManager()->GetSceneRoot();
        ExpectPlaced(*late, actors, place);
    }
}

TEST(PlacedUnitTest, a_lens_opens_over_its_picture_where_its_group_stands) {
    const QTemporaryDir folder;
    const LitRef<CLitVornic> core = MakeDocument();
    MakeShowcase(*core, folder.path());
    // Dereferences the search result directly, so the document must have a captured lens among its
    // widgets, as the showcase does.
    const auto findPicture = [](const CLitVornic& document) {
        const auto widgets = document.GetSceneManager()->Get2dWidgets();
        return *std::ranges::find_if(
            widgets, [](CLitActor* widget) { return dynamic_cast<LitCapturedLens*>(widget); });
    };
    CLitActor* const picture = findPicture(*core);
    // A reference into the widget itself: the values set below change the showcase's lens before
    // it is saved, and later serve as the reference.
    LitDiggerState& own = dynamic_cast<LitCapturedLens&>(*picture).m_lens;
    own.m_interest = {10, 20, 30};
    own.m_cameraFrame.SetOrigin({0, 0, 200});
    own.m_dFar = 150;
    picture->CaptureNeutralSet();
    // A view has a lens that is locked there, too.
    LitValue<CLitPropertySet> lock;
    const auto camera = LitMake<CLitPropFrame>(u"Panel2d.Digger.CameraFrame");
    camera->SetValue(own.m_cameraFrame);
    lock->SetProperty(camera);
    const auto view = LitMake<CLitView>(core.get(), CLitView::LIT_VIEW);
    // Both sets of the view get the same lock, so the camera frame is there whichever of them is
    // read.
    for (const CLitView::Part part : {CLitView::LIT_DIGGER, CLitView::LIT_DIG_CLIP_PLANE})
        view->SetSet(part, *lock);
    core->GetViewportManager()->GetViews().AddUnique(view);
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, folder.filePath("unit.vrk"), {}));
    const CLitFrame place = GetPlaceOfUnit();
    ASSERT_TRUE(WriteOuterDocument(folder.filePath("outer.vrkXml"), "unit.vrk", &place));

    const LitRef<CLitVornic> outer = OpenDocument(folder.filePath("outer.vrkXml"));
    const LitDiggerState& lens = dynamic_cast<LitCapturedLens&>(*findPicture(*outer)).m_lens;
    // The far point joins the frame and the far distance in one place. It comes out right whether
    // the factor of 1.5 is kept in the axes of the frame or in the distance, so the test doesn't
    // prescribe which. With world axes, the lens set above has it at 200 - 150 = 50 on the z axis.
    const auto getFarPoint = [](const LitDiggerState& state) {
        return state.m_cameraFrame.PointToGlobal({0, 0, -float(state.m_dFar)});
    };
    EXPECT_TRUE(lens.m_interest.equals(place.PointToGlobal(own.m_interest), 0.01f));
    EXPECT_TRUE(getFarPoint(lens).equals(place.PointToGlobal(getFarPoint(own)), 0.01f));
    // The view that came with the unit is looked for at the end of the list.
    const CLitFList<CLitView>& views = outer->GetViewportManager()->GetViews();
    const auto* const moved = views[views.GetCount() - 1]
                                  ->GetSet(CLitView::LIT_DIG_CLIP_PLANE)
                                  ->Find<CLitPropFrame>(u"Panel2d.Digger.CameraFrame");
    ASSERT_TRUE(moved);
    // The lens was compared with the group's place above, so agreeing with it shows that the view
    // was moved by the same frame.
    EXPECT_TRUE(moved->GetValue().GetOrigin().equals(lens.m_cameraFrame.GetOrigin(), 0.01f));
}

TEST(PlacedUnitTest, the_ground_of_its_views_lies_as_its_group_does) {
    constexpr std::uint32_t Y_UP = 1;
    const QTemporaryDir folder;
    const LitRef<CLitVornic> core = MakeDocument();
    // The setting is stored in a view of the unit, not in the outer document, so it has to be
    // translated into the group's directions on loading.
    const auto vertical = LitMake<CLitPropVertical>(u"Navigator.Camera.Vertical");
    vertical->SetValue(Y_UP);
    LitValue<CLitPropertySet> settings;
    settings->SetProperty(vertical);
    const auto view = LitMake<CLitView>(core.get(), CLitView::LIT_VIEW);
    view->SetSet(CLitView::LIT_VIEWPORT, *settings);
    core->GetViewportManager()->GetViews().AddUnique(view);
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, folder.filePath("unit.vrk"), {}));
    const CLitFrame place = GetPlaceOfUnit();
    ASSERT_TRUE(WriteOuterDocument(folder.filePath("outer.vrkXml"), "unit.vrk", &place));

    const LitRef<CLitVornic> outer = OpenDocument(folder.filePath("outer.vrkXml"));
    const CLitFList<CLitView>& views = outer->GetViewportManager()->GetViews();
    const auto* const turned = views[views.GetCount() - 1]
                                   ->GetSet(CLitView::LIT_VIEWPORT)
                                   ->Find<CLitPropVertical>(vertical->GetID());
    // The y axis of the unit points up there, so in the world the up direction is what the group's
    // frame makes of (0, 1, 0). That vector is 1.5 long because of the scale and has to be
    // normalised before it can be compared with an axis.
    ASSERT_TRUE(turned && turned->GetAxes());
    EXPECT_TRUE(
        turned->GetAxes()->GetZAxis().equals(place.VectorToGlobal({0, 1, 0}).normalized(), 1e-5f));
}

TEST(PlacedUnitTest, what_comes_in_another_unit_keeps_its_real_size) {
    const QTemporaryDir folder;
    const LitRef<CLitVornic> core = MakeDocument();
    MakeShowcase(*core, folder.path());
    // A group with a limited linear link, to see that lengths kept in settings are converted like
    // those of the geometry.
    const auto slide = LitMake<CLitKAssyGroup>(core.get());
    slide->SetName("slide");
    core->GetSceneManager()->GetAssyRoot()->AddChild(slide.get());
    // Writes the value to the neutral set and then resets the current value to it, so that both
    // agree when the document is saved.
    const auto set = [&slide](const auto& property, auto value) {
        property->SetValue(value);
        slide->SetNeutralValue(property.get());
        slide->ResetToNeutral(property->GetID());
    };
    constexpr std::uint32_t LINEAR = 3;
    set(LitMake<CLitPropEnum>(u"KinematicLink.Type"), LINEAR);
    set(LitMake<CLitProp<bool>>(u"KinematicLink.BoundariesActivation"), true);
    set(LitMake<CLitPropNumerical<float>>(u"KinematicLink.DOF0MaxValue"), 20.0f);
    // Switched after everything was built: the numbers stay as they are and now count as
    // centimetres. One of them makes ten in the outer document, from which the factor 10 below
    // comes.
    CLitUnit centimetres = core->GetUnitManager()->GetLengthUnit();
    centimetres.SetRangeLitToSI(CLitUnit::LIT_UNIT_CENTIMETER);
    core->GetUnitManager()->SetLengthUnit(centimetres);
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, folder.filePath("unit.vrk"), {}));
    const LitRef<CLitVornic> alone = OpenDocument(folder.filePath("unit.vrk"));
    LitActorList actors;
    alone->GetSceneManager()->GetAllActors(actors);
    // The others are as large as the screen or the sheet wants them.
    std::erase_if(actors, [](CLitActor* actor) {
        // Besides those kinds, actors with an empty bound are dropped, as they have no size to
        // multiply.
        return actor->HasKind(LIT_KIND_GROUND | LIT_KIND_COMPASS | LIT_KIND_2D_OVERLAY |
                              LIT_KIND_LIGHT | LIT_KIND_POINT | LIT_KIND_CUTTING_PLANE) ||
               actor->GetWorldBound().isEmpty();
    });

    const LitRef<CLitVornic> outer = MakeDocument();
    outer->GetSceneManager()->CreateScene();
    ASSERT_TRUE(outer->GetSceneManager()->InsertProduct(folder.filePath("unit.vrk"), nullptr,
                                                        "unit", true));
    ASSERT_TRUE(outer->GetIOManager()->SaveByExtension({}, folder.filePath("copy.vrkXml"), {}));
    // The package is made from the saved copy and not from the document in memory, so a conversion
    // applied twice along the way would show up in its sizes.
    ASSERT_TRUE(OpenDocument(folder.filePath("copy.vrkXml"))
                    ->GetIOManager()
                    ->SaveByExtension({}, folder.filePath("copy.vrk"), {}));
    // The empty name stands for the document in memory, the two others are read back from their
    // files.
    for (const char* const name : {"", "copy.vrkXml", "copy.vrk"}) {
        SCOPED_TRACE(name);
        const LitRef<CLitVornic> opened = *name ? OpenDocument(folder.filePath(name)) : outer;
        opened->GetSceneManager()->GetSceneRoot();
        const auto find = [&opened](const QString& ident) {
            return dynamic_cast<CLitKAssyGroup*>(
                opened->GetObjGlobalServer()->FindModifiable("unit." + ident));
        };
        for (CLitActor* const actor : actors) {
            CLitKAssyGroup* const placed = find(actor->GetIdent());
            ASSERT_TRUE(placed);
            // The length of the box diagonal serves as size. The tolerance is relative, so an
            // object of 500 may be off by 0.5.
            const float size = actor->GetWorldBound().GetSize().length() * 10;
            EXPECT_NEAR(placed->GetWorldBound().GetSize().length(), size, size * 1e-3f)
                << qPrintable(actor->GetIdent() + ' ' + actor->GetClassName());
        }
        // The upper limit was set to 20 above and must read 200. The lower one was not set, so the
        // value it has by default is converted as well: -1500 is what -150 gives.
        for (const auto& [key, limit] : {std::pair(u"KinematicLink.DOF0MaxValue", 200),
                                         std::pair(u"KinematicLink.DOF0MinValue", -1500)})
            EXPECT_FLOAT_EQ(
                dynamic_cast<CLitPropNumerical<float>&>(*find("slide")->GetPropertyById(IdOf(key)))
                    .GetValue(),
                limit);
    }
}

TEST(PlacedUnitTest, lengths_are_read_and_typed_as_they_are_seen_in_another_unit) {
    const QTemporaryDir folder;
    const LitRef<CLitVornic> core = MakeDocument();
    MakeShowcase(*core, folder.path());
    // The unit switches to centimetres while the outer document keeps the one it was made with, so
    // what the panel shows differs by a factor of ten from what the unit's file holds.
    CLitUnit centimetres = core->GetUnitManager()->GetLengthUnit();
    centimetres.SetRangeLitToSI(CLitUnit::LIT_UNIT_CENTIMETER);
    core->GetUnitManager()->SetLengthUnit(centimetres);
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, folder.filePath("unit.vrk"), {}));
    const LitRef<CLitVornic> outer = MakeDocument();
    outer->GetSceneManager()->CreateScene();
    ASSERT_TRUE(outer->GetSceneManager()->InsertProduct(folder.filePath("unit.vrk"), nullptr,
                                                        "unit", true));
    outer->GetSceneManager()->GetSceneRoot();
    // One length for each of several classes, as a person reads it in the outer document: a radius
    // shown as 100 is a 10 in the unit.
    const struct {
        QStringView kind, key;
        float shown;
    } cases[] = {{u"CLitRLCircle", u"Actor.Radius", 100},
                 {u"CLitRLArrowLinear", u"Actor.Thickness2", 50},
                 {u"CLitRLArrowCorner", u"Actor.Length2", 450},
                 {u"CLitGrid", u"Grid.PntMaxX", 200},
                 {u"CLitPanel", u"Panel.Width", 240},
                 {u"CLitActorPrim", u"Cube.Depth", 500},
                 {u"CLitQuotationLinear", u"Length", 1400},
                 {u"CLitQuotationDiameter", u"Actor.Radius", 320}};
    LitActorList actors;
    outer->GetSceneManager()->GetAllActors(actors);
    CLitPropertyManager& properties = *outer->GetPropertyManager();
    for (const auto& [kind, key, shown] : cases) {
        SCOPED_TRACE(testing::Message() << qPrintable(kind.toString()));
        // Takes the first actor of the class; its class name is compared with the whole name, so
        // derived classes don't match.
        const auto actor = std::ranges::find(actors, kind, &CLitActor::GetClassName);
        ASSERT_TRUE(actor != actors.end());
        LitValue<CLitSelection> selection;
        selection->Add(*actor);
        // The shown properties are those of the current selection, so the manager has to be told
        // of it before anything is read.
        properties.OnSelectionChanged(nullptr, &*selection);
        // Some lengths are kept as double, others as float. The double is tried first, and the
        // cast to a reference throws if the value is neither.
        const auto read = [&] {
            const CLitProperty* const value =
                properties.GetShownProperties().FindProperty(IdOf(key));
            const auto* const exact = dynamic_cast<const CLitPropNumerical<double>*>(value);
            return exact ? float(exact->GetValue())
                         : dynamic_cast<const CLitPropNumerical<float>&>(*value).GetValue();
        };
        EXPECT_FLOAT_EQ(read(), shown);
        // What was read and is typed again changes nothing.
        const float size = (*actor)->GetWorldBound().GetSize().length();
        const auto values = LitMake<CLitPropertySet>();
        // The shown value is cloned, so that the command works with a property of its own and not
        // with the one on display.
        values->AddProperty(LitClone(*properties.GetShownProperties().FindProperty(IdOf(key))));
        const auto command = LitMake<CLitCmdChangePropertySet>(&properties);
        command->SetFromPropertySet(*values);
        outer->GetCommandManager()->PushCommand(command);
        outer->GetSceneManager()->GetSceneRoot();
        // A value has to be converted back when it is typed. If it weren't, the 10 behind a shown
        // 100 would become 100 and then be shown as 1000, and the actor would grow with it.
        EXPECT_FLOAT_EQ(read(), shown);
        EXPECT_FLOAT_EQ((*actor)->GetWorldBound().GetSize().length(), size);
    }
}

TEST(PlacedUnitTest, a_label_whose_part_has_gone_stands_where_its_group_stands) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("unit.vrkXml");
    ASSERT_TRUE(MakeSample()->GetIOManager()->SaveByExtension({}, path, {}));
    // A person has moved another one while the parts were there.
    const QString moved = folder.filePath("moved.vrkXml");
    ASSERT_TRUE(WriteOuterDocument(moved, "unit.vrkXml", nullptr));
    CLitFrame way;
    way.SetOrigin({100, 400, 50});
    const LitRef<CLitVornic> former = OpenDocument(moved);
    MoveUnit(former, way.GetOrigin());
    // The second move is made at 100, so the group has one place at the start and another, 40
    // higher, at that time.
    former->GetKeyframer()->SetTimePos(100, nullptr, true);
    MoveUnit(former, {0, 0, 40});
    ASSERT_TRUE(former->GetIOManager()->SaveByExtension({}, moved, {}));

    const CLitFrame place = GetPlaceOfUnit();
    ASSERT_TRUE(WriteOuterDocument(folder.filePath("outer.vrkXml"), "unit.vrkXml", &place));
    // The first group runs from a label's tag, across line breaks, to the nearest AttachId, and
    // the second from the closing quote to the end of that tag. What lies between them is the
    // ident to be replaced.
    static const QRegularExpression attached("(<CLitText\\w* [^§]*? AttachId=\")[^\"]+(\"[^>]*>)");
    // Older documents don't say where the part was.
    for (const char* const placeOfPart : {"", "<GlobalFrame/>"}) {
        SCOPED_TRACE(placeOfPart);
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::ReadWrite));
        QString text = QString::fromUtf8(file.readAll());
        // Points the labels at a part that doesn't exist and puts the place of the part, if there
        // is one, right behind the tag. The second pass reads the file as the first has left it;
        // "gone" matches the pattern again, so the frame is still added.
        text.replace(attached, QStringLiteral("\\1gone\\2") + placeOfPart);
        // The old text is cut off first, as the new one can be shorter and would leave a rest
        // behind it.
        file.resize(0);
        file.write(text.toUtf8());
        file.close();

        const LitRef<CLitVornic> alone = OpenDocument(path);
        LitActorList actors;
        alone->GetSceneManager()->GetAllActors(actors);
        // Keeps the texts whose target has lost its owner, which are the ones this test is about.
        std::erase_if(actors, [](CLitActor* actor) {
            const CLitAnchor* const target = actor->FindAnchor(LIT_ANCHOR_TARGET);
            return !actor->IsTextActor() || !target || !LacksOwner(*target);
        });
        // If the pattern had matched nothing, no label would be left here and the comparisons
        // below would pass without checking anything.
        ASSERT_FALSE(actors.empty());
        // The outer file was written once, but it refers to the unit's file, so opening it again
        // brings in the text that was just changed.
        ExpectPlaced(*OpenDocument(folder.filePath("outer.vrkXml")), actors, place);
        // The document that was moved by hand is compared just in the pass in which the file says
        // where the part was.
        if (!*placeOfPart) continue;
        const LitRef<CLitVornic> next = OpenDocument(moved);
        for (const float time : {0.f, 25.f, 100.f}) {
            SCOPED_TRACE(time);
            next->GetKeyframer()->SetTimePos(time, nullptr, true);
            next->GetSceneManager()->GetSceneRoot();
            CLitFrame now = way;
            // The height grows evenly between the two times: 0 at the start, 10 at 25 and 40 at
            // 100, on top of the first move.
            now.Translate({0, 0, 0.4f * time});
            ExpectPlaced(*next, actors, now);
        }
        // Its own views have it where it rests.
        const auto viewport = LitMake<CLitViewport>();
        // A view is applied through a viewport, so the document needs one before the call below.
        next->GetViewportManager()->AddViewport(viewport.get());
        ASSERT_FALSE(next->GetViewportManager()->GetViews().IsEmpty());
        next->GetViewportManager()->ApplyView(next->GetViewportManager()->GetViews()[0]);
        next->GetSceneManager()->GetSceneRoot();
        ExpectPlaced(*next, actors, {});
    }
}

TEST(PlacedUnitTest, a_group_is_stretched_and_linked_in_one_piece) {
    const QTemporaryDir folder;
    const LitRef<CLitVornic> showcase = MakeDocument();
    MakeShowcase(*showcase, folder.path());
    // The group itself is selected, or all of its parts are.
    for (const auto& [core, selectsGroup] :
         {std::pair(showcase, true), std::pair(MakeSample(), false)}) {
        SCOPED_TRACE(selectsGroup);
        // Written anew in each pass, first with the showcase and then with the sample, under the
        // same names.
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, folder.filePath("unit.vrk"), {}));
        ASSERT_TRUE(WriteOuterDocument(folder.filePath("outer.vrkXml"), "unit.vrk", nullptr));
        const LitRef<CLitVornic> alone = OpenDocument(folder.filePath("unit.vrk"));
        LitActorList actors;
        alone->GetSceneManager()->GetAllActors(actors);
        // Labels keep their distance.
        std::erase_if(actors, [](const CLitActor* actor) {
            return actor->IsTextActor() || actor->IsMeasurement();
        });

        const LitRef<CLitVornic> outer = OpenDocument(folder.filePath("outer.vrkXml"));
        LitValue<CLitSelection> selection;
        if (selectsGroup)
            selection->Add(outer->GetObjGlobalServer()->FindModifiable(QStringLiteral("unit")));
        else
            for (CLitActor* const part :
                 outer->GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY))
                selection->Add(part);
        CLitPropertyManager& properties = *outer->GetPropertyManager();
        properties.OnSelectionChanged(nullptr, &*selection);
        // Whether the group or its parts are selected, scaling has to act on one object. Several
        // would be stretched each about its own origin, and the unit would come apart.
        const std::set<LitRef<CLitModifiable>> edited = properties.GetObjectsOf(IdOf(u"Scale.X"));
        ASSERT_EQ(edited.size(), 1u);
        const auto& group = dynamic_cast<CLitKAssyGroup&>(**edited.begin());
        // A copy, since the group's own frame changes with the command below and the old one is
        // needed to work out the difference.
        const CLitFrame before(group.GetWorldFrame());

        // Does what typing a value in the panel does: wraps the property in a set, hands it to a
        // command for the selected objects and pushes that, so that it can be undone as one step.
        const auto change = [&](const auto& property, auto value) {
            property->SetValue(value);
            const auto values = LitMake<CLitPropertySet>();
            values->SetProperty(property);
            const auto command = LitMake<CLitCmdChangePropertySet>(&properties);
            command->SetFromPropertySet(*values);
            outer->GetCommandManager()->PushCommand(command);
            outer->GetSceneManager()->GetSceneRoot();
        };
        change(LitMake<CLitPropNumerical<float>>(u"Scale.X"), 1.5f);
        const auto getShown = [&properties] {
            return properties.GetShownProperties()
                .Find<CLitPropNumerical<float>>(u"Scale.X")
                ->GetValue();
        };
        EXPECT_EQ(getShown(), 1.5f);
        CLitFrame place;
        // What the change did in the world: the new matrix times the inverse of the old one.
        // Applied to a point as it was before, it gives where the point should be now, whatever
        // place the group started from.
        place.SetMatrix(group.GetWorldFrame().GetMatrix() * before.GetInverseMatrix());
        ExpectPlaced(*outer, actors, place);

        // One undo has to take back both the value on display and the places of the parts.
        outer->GetCommandManager()->Undo();
        outer->GetSceneManager()->GetSceneRoot();
        EXPECT_EQ(getShown(), 1);
        ExpectPlaced(*outer, actors, {});

        constexpr std::uint32_t LINEAR = 3;
        // A link set on the same selection has to land on the group too.
        change(LitMake<CLitPropEnum>(u"KinematicLink.Type"), LINEAR);
        EXPECT_TRUE(group.IsLinked());
        EXPECT_TRUE(properties.GetShownProperties().HasProperty(IdOf(u"KinematicLink.Axis")));
        // If the parts were linked themselves, each would move on its own instead of with the
        // group.
        for (const CLitActor* const part :
             outer->GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY))
            EXPECT_FALSE(part->IsLinked());
    }
}

TEST(PlacedUnitTest, everything_in_it_goes_where_a_person_moves_it) {
    const QTemporaryDir folder;
    const LitRef<CLitVornic> core = MakeDocument();
    MakeShowcase(*core, folder.path());
    // The showcase gets a camera of its own, registered under its name so that it is saved with
    // the unit and can be found again by that name.
    const auto camera = LitMake<CLitCameraActor>(core.get());
    camera->SetName(QStringLiteral("CameraActorId2"));
    camera->CreateDefaultAnchors();
    camera->CaptureNeutralSet();
    core->GetObjGlobalServer()->RegisterObject({}, camera.get());
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, folder.filePath("unit.vrk"), {}));
    ASSERT_TRUE(WriteOuterDocument(folder.filePath("outer.vrkXml"), "unit.vrk", nullptr));
    const LitRef<CLitVornic> alone = OpenDocument(folder.filePath("unit.vrk"));
    LitActorList actors;
    alone->GetSceneManager()->GetAllActors(actors);
    // Saved with its unit, it becomes a camera of the document around that.
    const LitActorList cameras{
        dynamic_cast<CLitActor*>(alone->GetObjGlobalServer()->FindModifiable(camera->GetName()))};
    ASSERT_TRUE(cameras.front());
    // Chains keep the plane in which they measure.
    std::erase_if(actors, [](const CLitActor* actor) {
        return dynamic_cast<const CLitQuotationProjected*>(actor);
    });

    const LitRef<CLitVornic> outer = OpenDocument(folder.filePath("outer.vrkXml"));
    CLitFrame place;
    place.SetOrigin({100, 400, 50});
    CLitCommandManager& history = *outer->GetCommandManager();
    // The section is hidden at first.
    MoveUnit(outer, {100, 0, 0});
    MoveUnit(outer, {0, 400, 0});
    // Shown between the second and the third move, so that it has to catch up with two moves it
    // took part in while hidden and then follow one while visible.
    auto* const section = dynamic_cast<CLitActor*>(
        outer->GetObjGlobalServer()->FindModifiable(QStringLiteral("unit.CuttingPlane1")));
    ASSERT_TRUE(section && !section->IsVisible());
    const auto show = LitMake<CLitCmdChangeVisibility>(outer->GetViewportManager());
    show->SetActorVisibility(section, LIT_MODE_SHOWN);
    history.PushCommand(show);
    MoveUnit(outer, {0, 0, 50});
    ExpectPlaced(*outer, actors, place);
    ExpectPlaced(*outer, cameras, place);
    // Saved after three separate moves, the documents must open with their sum, not with the last
    // one alone.
    for (const char* const name : {"copy.vrkXml", "copy.vrk"}) {
        SCOPED_TRACE(name);
        ASSERT_TRUE(outer->GetIOManager()->SaveByExtension({}, folder.filePath(name), {}));
        ExpectPlaced(*OpenDocument(folder.filePath(name)), actors, place);
    }
    // Takes back the moves and the change of visibility alike, until the history is empty; then
    // everything has to stand as in the unit opened alone.
    while (history.CanUndo())
        history.Undo();
    outer->GetSceneManager()->GetSceneRoot();
    ExpectPlaced(*outer, actors, {});
    ExpectPlaced(*outer, cameras, {});
}

TEST(PlacedUnitTest, a_section_of_a_later_step_goes_where_a_person_moves_it) {
    const QTemporaryDir folder;
    const LitRef<CLitVornic> core = MakeDocument();
    MakeShowcase(*core, folder.path());
    // The time is set before the plane is created, so that its creation belongs to the step at 50.
    core->GetKeyframer()->SetTimePos(50, nullptr, true);
    const LitRef<CLitCuttingPlane> made = CLitCuttingPlane::Create(*core);
    const LitRef<CLitCmdComposite> step = MakeCompositeStep(*core);
    AppendCreation(*step, *core, std::array<CLitActor*, 1>{made.get()});
    // The creation is pushed as part of one composite command, as a step made by hand would be.
    core->GetCommandManager()->PushCommand(step);
    // Back to the start before saving, so the file doesn't open in the middle of the animation.
    core->GetKeyframer()->SetTimePos(0, nullptr, true);
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, folder.filePath("unit.vrk"), {}));
    ASSERT_TRUE(WriteOuterDocument(folder.filePath("outer.vrkXml"), "unit.vrk", nullptr));

    const LitRef<CLitVornic> outer = OpenDocument(folder.filePath("outer.vrkXml"));
    // The two moves add up to (100, 400, 50), the place that is expected at each of the times
    // below.
    MoveUnit(outer, {100, 0, 0});
    MoveUnit(outer, {0, 400, 50});
    ASSERT_TRUE(outer->GetIOManager()->SaveByExtension({}, folder.filePath("copy.vrkXml"), {}));
    for (const LitRef<CLitVornic>& document : {outer, OpenDocument(folder.filePath("copy.vrkXml"))})
        for (const float time : {0, 50, 90}) {
            // The times lie before, at and after the step that creates the plane. A key written by
            // that step must not put the plane back to where it stood before the group was moved.
            document->GetKeyframer()->SetTimePos(time, nullptr, true);
            const auto* const section = dynamic_cast<CLitActor*>(
                document->GetObjGlobalServer()->FindModifiable("unit." + made->GetIdent()));
            ASSERT_TRUE(section);
            const sglVec3f place = section->GetWorldFrame().GetOrigin();
            // The plane was made in the origin of the unit, so its place in the world equals the
            // way the group has gone.
            EXPECT_LT(place.distance({100, 400, 50}), 0.1f) << time << ": " << place.x;
        }
}

TEST(PlacedUnitTest, a_label_of_a_later_step_is_saved_where_it_was_moved_in_view_mode) {
    const QTemporaryDir folder;
    const LitRef<CLitVornic> core = MakeDocument();
    MakeShowcase(*core, folder.path());
    core->GetKeyframer()->SetTimePos(50, nullptr, true);
    const auto made = LitMake<CLitTextMultiplePoints>(core.get());
    made->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawTextToCofG>().get()).get());
    // An anchor without an owner: the label points at a free place in the unit, not at a part that
    // would carry it along.
    const auto target = LitMake<CLitAnchor3D>();
    target->m_nId = LIT_ANCHOR_TARGET;
    made->AddAnchor(target.get());
    const LitRef<CLitCmdComposite> step = MakeCompositeStep(*core);
    AppendCreation(*step, *core, std::array<CLitActor*, 1>{made.get()});
    core->GetCommandManager()->PushCommand(step);
    core->GetKeyframer()->SetTimePos(0, nullptr, true);
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, folder.filePath("unit.vrk"), {}));
    CLitFrame place;
    // The first 100 come from the place written into the file and the rest from the move below, so
    // both have to be kept for the sum to be right.
    place.SetOrigin({100, 0, 0});
    ASSERT_TRUE(WriteOuterDocument(folder.filePath("outer.vrkXml"), "unit.vrk", &place));

    const LitRef<CLitVornic> outer = OpenDocument(folder.filePath("outer.vrkXml"));
    const auto viewport = LitMake<CLitViewport>();
    outer->GetViewportManager()->AddViewport(viewport.get());
    // The move and the saving both happen in view mode. The animation mode is set again
    // afterwards, before the times are gone through.
    outer->SetMode(LitVornicMode::LIT_VIEW_MODE);
    MoveUnit(outer, {0, 400, 50});
    ASSERT_TRUE(outer->GetIOManager()->SaveByExtension({}, folder.filePath("copy.vrk"), {}));
    outer->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    for (const LitRef<CLitVornic>& document : {outer, OpenDocument(folder.filePath("copy.vrk"))})
        for (const float time : {0, 50, 90}) {
            document->GetKeyframer()->SetTimePos(time, nullptr, true);
            const auto* const label = dynamic_cast<CLitActor*>(
                document->GetObjGlobalServer()->FindModifiable("unit." + made->GetIdent()));
            ASSERT_TRUE(label);
            // The place of the target is checked instead of the label's text, as it is the point
            // that the label is about.
            const sglVec3f point =
                label->FindAnchor(LIT_ANCHOR_TARGET)->GetWorldFrame().GetOrigin();
            EXPECT_LT(point.distance({100, 400, 50}), 0.1f) << time << ": " << point.x;
        }
}

TEST(PlacedUnitTest, its_next_version_stands_where_a_person_has_moved_it) {
    const QTemporaryDir folder;
    const LitRef<CLitVornic> core = MakeDocument();
    MakeShowcase(*core, folder.path());
    // Special actors without cameras, overlays and chains; the same list is used for removing
    // them, for bringing them back and for correcting them.
    LitActorList marks;
    core->GetSceneManager()->GetAllActors(marks);
    std::erase_if(marks, [](const CLitActor* actor) {
        return !actor->IsSpecialActor() || actor->IsCameraActor() ||
               actor->HasKind(LIT_KIND_GROUND | LIT_KIND_COMPASS | LIT_KIND_2D_OVERLAY) ||
               dynamic_cast<const CLitQuotationProjected*>(actor);
    });
    // Half of them come later.
    const auto remove = LitMake<CLitCmdChangeActors>(core.get());
    // Takes out every second one, so that the first saved version of the unit has old marks and
    // lacks others: of five marks the numbers 0, 2 and 4 are missing.
    for (std::size_t i = 0; i < marks.size(); i += 2)
        remove->RemoveActor(marks[i]);
    core->GetCommandManager()->PushCommand(remove);
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, folder.filePath("unit.vrk"), {}));
    ASSERT_TRUE(WriteOuterDocument(folder.filePath("outer.vrkXml"), "unit.vrk", nullptr));
    const LitRef<CLitVornic> outer = OpenDocument(folder.filePath("outer.vrkXml"));
    CLitFrame place;
    place.SetOrigin({100, 400, 50});
    MoveUnit(outer, place.GetOrigin());
    // Returns the reference so that the caller decides how long the viewport lives.
    const auto addViewport = [](const CLitVornic& document) {
        const auto viewport = LitMake<CLitViewport>();
        document.GetViewportManager()->AddViewport(viewport.get());
        return viewport;
    };
    // The view is captured after the move, so it holds the places of the marks known by then and
    // nothing about those that come later.
    outer->GetViewportManager()->GetViews().AddUnique(
        outer->GetViewManager()->CaptureView(*addViewport(*outer), "Moved", false));
    ASSERT_TRUE(outer->GetIOManager()->SaveByExtension({}, folder.filePath("copy.vrkXml"), {}));

    // Brings the removed marks back before the correction, so that the old and the new ones are
    // shifted by the same 7 upwards.
    core->GetCommandManager()->Undo();
    const auto correct = LitMake<CLitCmdTransform>(core.get());
    correct->SetFromWorldMatrix({marks.begin(), marks.end()}, sglMatrixf::translation({0, 0, 7}),
                                {});
    core->GetCommandManager()->PushCommand(correct);
    // Writes over the first version under the same name. The outer copy was saved before and
    // refers to this file, so it gets the new version the next time it is opened.
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, folder.filePath("unit.vrk"), {}));
    const LitRef<CLitVornic> alone = OpenDocument(folder.filePath("unit.vrk"));
    LitActorList actors;
    alone->GetSceneManager()->GetAllActors(actors);
    std::erase_if(actors, [](const CLitActor* actor) {
        return dynamic_cast<const CLitQuotationProjected*>(actor);
    });
    // The first pass meets the new version with what was saved for the old one. It saves the
    // result over the copy, and the second pass checks that this didn't add the move once more.
    for (int i = 0; i < 2; ++i) {
        const LitRef<CLitVornic> next = OpenDocument(folder.filePath("copy.vrkXml"));
        ExpectPlaced(*next, actors, place);
        const auto viewport = addViewport(*next);
        // Applying the view must neither take the marks back to their uncorrected places nor lose
        // those that it doesn't know.
        for (const LitRef<CLitView>& view : next->GetViewportManager()->GetViews())
            if (view->GetDisplayName() == u"Moved") next->GetViewportManager()->ApplyView(view);
        next->GetSceneManager()->GetSceneRoot();
        ExpectPlaced(*next, actors, place);
        ASSERT_TRUE(next->GetIOManager()->SaveByExtension({}, folder.filePath("copy.vrkXml"), {}));
    }
}

TEST(PlacedUnitTest, marks_go_with_it_also_when_their_parts_are_deleted) {
    const QTemporaryDir folder;
    const LitRef<CLitVornic> core = MakeDocument();
    MakeShowcase(*core, folder.path());
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, folder.filePath("unit.vrk"), {}));
    ASSERT_TRUE(WriteOuterDocument(folder.filePath("outer.vrkXml"), "unit.vrk", nullptr));
    // The unit opened alone keeps its parts and so gives the places that the marks have while they
    // are attached.
    const LitRef<CLitVornic> alone = OpenDocument(folder.filePath("unit.vrk"));
    LitActorList marks;
    alone->GetSceneManager()->GetAllActors(marks);
    std::erase_if(marks, [](const CLitActor* actor) {
        // Without its part, the path of a part has no points.
        return !actor->IsSpecialActor() ||
               dynamic_cast<const CLitActorCurvePolylinePathAssociative*>(actor) ||
               dynamic_cast<const CLitQuotationProjected*>(actor);
    });

    const LitRef<CLitVornic> outer = OpenDocument(folder.filePath("outer.vrkXml"));
    const auto remove = LitMake<CLitCmdChangeActors>(outer.get());
    // The parts go in one command before the group is moved, so the marks have to follow the group
    // without an owner to lead them.
    for (CLitActor* const part :
         outer->GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY))
        remove->RemoveActor(part);
    outer->GetCommandManager()->PushCommand(remove);
    CLitFrame place;
    place.SetOrigin({100, 400, 50});
    MoveUnit(outer, place.GetOrigin());
    ExpectPlaced(*outer, marks, place);
    ASSERT_TRUE(outer->GetIOManager()->SaveByExtension({}, folder.filePath("copy.vrk"), {}));
    // The saved package has to hold the places too, as there are no parts in it from which they
    // could be worked out again.
    ExpectPlaced(*OpenDocument(folder.filePath("copy.vrk")), marks, place);
    // Undoing the move and the removal attaches the marks to their parts again, and they have to
    // be back where they began.
    while (outer->GetCommandManager()->CanUndo())
        outer->GetCommandManager()->Undo();
    outer->GetSceneManager()->GetSceneRoot();
    ExpectPlaced(*outer, marks, {});
}

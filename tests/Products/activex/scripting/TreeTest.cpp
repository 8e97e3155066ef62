/*
 * Checks what scripts can do with the tree of a document: walk it, ask for places, move, create
 * and remove nodes, give them other parents, and bring in products, geometry or whole documents
 * from files. Most tests start from the four cubes and compare lists of identifiers or matrices;
 * some use the sample, which has more to show. Many repeat their checks after undoing or after
 * saving and opening again, because a change has to hold in the core, in the history and in the
 * file alike. Matrices are written with the parent's on the left, so products read from the world
 * down to the part.
 */
#include "engine/actors/shapes/LitActorPrim.h"
#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/annotations/curves/LitActorCurvePolylinePathAssociative.h"
#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/commands/keys/LitCmdMoveKeys.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitCADView.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "platform/SafeFile.h"
#include "sgl/state/sglMaterial.h"
#include "tests/Products/activex/scripting/ScriptedParts.h"

#include <QImage>

#include <map>
#include <string_view>

namespace {

class ScriptedTree : public ScriptedParts {
protected:
    // Adds the last # itself, so several identifiers are passed as "G1#G2".
    std::string Children(const QString& ident) {
        return MembersIn(Call("GetAssyChild", Named(ident + "#")).toString());
    }
    // Loads the text into a set that holds nothing but a location. The count shows that the text
    // brought no other property with it.
    static sglMatrixf MatrixIn(const QString& text) {
        const auto location = LitMake<CLitPropLocation>(u"Actor.Location");
        const auto set = LitMake<CLitPropertySet>();
        set->AddProperty(location);
        set->LoadFromXmlFile(text, true);
        EXPECT_EQ(set->GetCount(), 1u) << text.toStdString();
        return location->GetValue().GetFrame().GetMatrix();
    }
    void ExpectMatrix(const char* method, const QString& ident, const sglMatrixf& expected) {
        const sglMatrixf matrix = MatrixIn(Call(method, Named(ident + "#")).toString());
        // Elements 12 to 14 hold the translation, which tells most about a failure.
        EXPECT_TRUE(Matrix4x4IsNear(matrix, expected, 1e-4))
            << method << " of " << ident.toStdString() << " at " << matrix[12] << ' ' << matrix[13]
            << ' ' << matrix[14];
    }
};

// A quarter turn in radians.
constexpr float QUARTER = 1.5707963f;

// The right factor of a product acts first: GEARBOX turns (30, 0, 0) to (0, 30, 0) and then moves
// it to (100, 30, 0).
sglMatrixf Move(float x, float y, float z) { return sglMatrixf::translation({x, y, z}); }
sglMatrixf TurnZ(float angle) { return MatrixFromAxisAngle({0, 0, 1}, angle); }
// Of G1 in the world.
const sglMatrixf GEARBOX = Move(100, 0, 0) * TurnZ(QUARTER);

} // namespace

TEST_F(ScriptedTree, the_tree_is_walked_down_and_up) {
    EXPECT_EQ(MembersIn(Call("GetAssyRoot").toString()), "G1 G2 P4");
    EXPECT_EQ(Children("G1"), "G1.P1 G1.P2");
    EXPECT_EQ(Children("G1#G2"), "G2.P3"); // of the last one
    EXPECT_EQ(Children("P4"), "");
    EXPECT_EQ(Call("GetAssyChild", Named("Nobody#")).toString(), "");
    // P1 and P2 share a parent, and it is listed once.
    EXPECT_EQ(MembersIn(Call("GetAssyParents", Named("P1#P2#P3#")).toString()), "G1 G2");
    // The root comes back as a text that can be passed on like any other, and its children are
    // those of GetAssyRoot.
    const QVariant root = Call("GetAssyParents", Named("G1#"));
    EXPECT_EQ(MembersIn(Call("GetAssyChild", root).toString()), "G1 G2 P4");

    // Where P4 and G1 are named together, HasChilds agrees although P4 has no children, but
    // IsPureAssy disagrees because P4 is no group.
    const struct {
        QString named;
        bool hasChildren, isPure;
    } cases[] = {{Named("G1#"), true, true},
                 {Named("P4#"), false, false},
                 {Named("P4#G1#"), true, false},
                 {"", false, false}};
    for (const auto& [named, hasChildren, isPure] : cases) {
        EXPECT_EQ(Call("HasChilds", named).toBool(), hasChildren) << named.toStdString();
        EXPECT_EQ(Call("IsPureAssy", named).toBool(), isPure) << named.toStdString();
    }
    // The number is a mask of what to list. With 0 nothing is asked for, and with 1 the named
    // nodes themselves come back, not the parts below G1.
    EXPECT_EQ(Call("GetChildren", Named("G1#"), 0).toString(), "");
    EXPECT_EQ(MembersIn(Call("GetChildren", Named("G1#P4#"), 1).toString()), "G1 P4");
}

TEST_F(ScriptedTree, views_from_cad_data_tell_what_they_show) {
    // Bits of the mask. Together they make 7, which lists both views and the part that each of
    // them shows.
    constexpr int GROUPS = 1, VIEWS_OF_PARTS = 2, CAPTURES = 4;
    for (const auto& [ident, type, shown] :
         {std::tuple("View", CLitView::LIT_CAD_VIEW, "G1.P1"),
          std::tuple("Capture", CLitView::LIT_CAD_PMI_VIEW, "G2.P3")}) {
        const auto view = LitMake<CLitCADView>(&GetCore(), type);
        view->CLitAssyNode::SetName(ident);
        // Each view shows a single part, and a different one, so the answer tells which of the two
        // views was asked.
        view->GetActorState(LIT_MODE_SHOWN).m_objects.Insert(&GetPart(shown));
        GetCore().GetSceneManager()->GetAssyRoot()->AddChild(view.get());
    }
    const auto ask = [this](int mask) {
        return MembersIn(Call("GetChildren", Named("View#Capture#"), mask).toString());
    };
    EXPECT_EQ(ask(VIEWS_OF_PARTS), "G1.P1");
    EXPECT_EQ(ask(CAPTURES), "G2.P3");
    EXPECT_EQ(ask(GROUPS | VIEWS_OF_PARTS | CAPTURES), "Capture G1.P1 G2.P3 View");
}

TEST_F(ScriptedTree, a_page_may_ask_for_exact_identifiers) {
    // G2 becomes G1.G2 by this, so that "G2" is now only the end of a path.
    Call("ChangeParent", Named("G2#"), Named("G1#"));
    const auto ask = [this] { return MembersIn(Call("GetAssyChild", Named("G2#")).toString()); };
    EXPECT_EQ(ask(), "G1.G2.P3");
    // Read while the program runs: with "1" the end of a path no longer finds the node, and the
    // full identifier is needed. The value "true" does not switch this on.
    qputenv("QM_KVNC_GETASSYCHILD_USING_NETGUID_ONLY", "1");
    EXPECT_EQ(Call("GetAssyChild", Named("G2#")).toString(), "");
    EXPECT_EQ(MembersIn(Call("GetAssyChild", Named("G1.G2#")).toString()), "G1.G2.P3");
    qputenv("QM_KVNC_GETASSYCHILD_USING_NETGUID_ONLY", "true");
    EXPECT_EQ(ask(), "G1.G2.P3");
    // The environment belongs to the process, so the variable would otherwise still be set for
    // tests that run later.
    qunsetenv("QM_KVNC_GETASSYCHILD_USING_NETGUID_ONLY");
}

TEST_F(ScriptedTree, actors_are_listed_by_what_they_are) {
    // GetAllActors counts as SetVisibility does: 2 lists what is hidden. With 0 the hidden part is
    // listed too, and numbers outside the range list nothing.
    Call("SetVisibility", Named("P4#"), 2, 0);
    EXPECT_EQ(MembersIn(Call("GetAllActors", 2).toString()), "P4");
    EXPECT_TRUE(Call("GetAllActors", 0).toString().contains("P4"));
    for (const int visibility : {5, -1})
        EXPECT_EQ(MembersIn(Call("GetAllActors", visibility).toString()), "");
    EXPECT_EQ(MembersIn(Call("GetAllActorsByType", "CLitActorMesh").toString()),
              "G1.P1 G1.P2 G2.P3 P4");
    // Names of classes are compared with regard to case.
    EXPECT_EQ(MembersIn(Call("GetAllActorsByType", "clitactormesh").toString()), "");
    EXPECT_EQ(Call("GetActorsClassName", Named("P4#G1#")).toString(), "CLitActorMesh");

    const QString box = Call("CreateBBox", 0, 0, 0, 1, 2, 3).toString();
    // The box gets its identifier from the document, so the test takes it from the returned text
    // and looks for it in the lists, which may hold more.
    const std::string ident = MembersIn(box);
    EXPECT_NE(MembersIn(Call("GetAllTexts").toString()).find(ident), std::string::npos);
    EXPECT_NE(MembersIn(Call("GetAllCollaborations").toString()).find(ident), std::string::npos);
    EXPECT_TRUE(Call("IsCollaboration", box).toBool());
    EXPECT_FALSE(Call("IsCollaboration", Named("P4#")).toBool());
    EXPECT_FALSE(Call("IsCollaboration", "").toBool());
}

TEST_F(ScriptedTree, locations_are_told_in_the_world_in_the_parent_and_in_a_part) {
    ExpectMatrix("GetLocationInWorld", "P2", GEARBOX * Move(30, 0, 0));
    ExpectMatrix("GetLocationInParent", "P2", Move(30, 0, 0));
    // The first text names the part to locate and the second the part whose system is used. The
    // expected matrix is the inverse of P2's place times that of P3: the origin of P3 goes from
    // (-100, 0, 50) through (0, 100, 50) to (-30, 100, 50).
    EXPECT_TRUE(
        Matrix4x4IsNear(MatrixIn(Call("GetLocationInPart", Named("P3#"), Named("P2#")).toString()),
                        Move(-30, 0, 0) * TurnZ(-QUARTER) * Move(-100, 0, 50), 1e-4));
    EXPECT_TRUE(
        Matrix4x4IsNear(MatrixIn(Call("GetLocationInPart", Named("P2#"), Named("P2#")).toString()),
                        sglMatrixf(), 1e-4));
    EXPECT_EQ(Call("GetLocationInWorld", Named("Nobody#")).toString(), "");
}

TEST_F(ScriptedTree, parts_turn_and_move_in_three_systems) {
    const sglMatrixf before = GEARBOX * Move(30, 0, 0);
    // A turn about an axis through (5, 0, 0): move that point to the origin, turn, and move back.
    // The calls below pass an axis of length 2, which must turn no further than one of length 1.
    const sglMatrixf turn = Move(5, 0, 0) * TurnZ(QUARTER) * Move(-5, 0, 0);
    const sglMatrixf move = Move(1, 2, 3);
    const QString part = Named("P2#");
    // The system decides where the change goes in the product: before everything for the world,
    // between group and part for the parent, and at the end for the part itself. Moving P2 by (1,
    // 2, 3) takes it from (100, 30, 0) to (101, 32, 3) in the world, but to (98, 31, 3) in its
    // parent, whose axes are turned.
    const struct {
        const char* method;
        bool isTurn;
        sglMatrixf after;
    } cases[] = {{"RotateInWCS", true, turn * before},
                 {"RotateInParent", true, GEARBOX * turn * Move(30, 0, 0)},
                 {"RotateInLCS", true, before * turn},
                 {"TranslateInWCS", false, move * before},
                 {"TranslateInParent", false, GEARBOX * move * Move(30, 0, 0)},
                 {"TranslateInLCS", false, before * move}};
    for (const auto& [method, isTurn, after] : cases) {
        SCOPED_TRACE(method);
        EXPECT_TRUE(
            (isTurn ? Call(method, part, 5, 0, 0, 0, 0, 2, QUARTER) : Call(method, part, 1, 2, 3))
                .toBool());
        ExpectMatrix("GetLocationInWorld", "P2", after);
        Call("Undo");
        ExpectMatrix("GetLocationInWorld", "P2", before);
        // A part that is named with its group goes with it.
        const QString both = Named("G1#P2#");
        isTurn ? Call(method, both, 5, 0, 0, 0, 0, 2, QUARTER) : Call(method, both, 1, 2, 3);
        // The place within the group has to stay the same. If the part were moved once with the
        // group and once by itself, it would differ here.
        ExpectMatrix("GetLocationInParent", "P2", Move(30, 0, 0));
        Call("Undo");
    }
    // Nothing is selected and nothing is named, so there is nothing to move.
    EXPECT_FALSE(Call("TranslateInWCS", "", 1, 2, 3).toBool());
}

TEST_F(ScriptedTree, what_cannot_be_moved_says_so) {
    const auto way = LitMake<CLitActorCurvePolylinePathAssociative>(&GetCore());
    way->SetName("Way");
    GetCore().GetSceneManager()->GetAssyRoot()->AddChild(way.get());
    const QString box = Call("CreateBBox", 0, 0, 0, 1, 2, 3).toString();
    // Counted after the box was created, since that is a step, too.
    const auto steps = CountSteps();
    // Rotations take a point, an axis and an angle, translations just three numbers.
    const auto move = [this](const char* method, const QString& objects) {
        return (QByteArray(method).startsWith("Rotate")
                    ? Call(method, objects, 0, 0, 0, 0, 0, 1, QUARTER)
                    : Call(method, objects, 1, 0, 0))
            .toBool();
    };
    for (const char* const method : {"TranslateInWCS", "TranslateInParent", "TranslateInLCS",
                                     "RotateInWCS", "RotateInParent", "RotateInLCS"}) {
        for (const QString& held : {box, Named("Way#")})
            EXPECT_FALSE(move(method, held)) << method;
        // A refusal must leave nothing to undo.
        EXPECT_EQ(CountSteps(), steps) << method;
    }
    EXPECT_TRUE(move("TranslateInWCS", Named("P4#")));
    // Moving by nothing is no refusal: the call succeeds and counts as a step, which makes two
    // together with the one before.
    EXPECT_TRUE(Call("TranslateInWCS", Named("P4#"), 0, 0, 0).toBool());
    EXPECT_EQ(CountSteps(), steps + 2);
}

TEST_F(ScriptedTree, a_mirrored_part_turns_and_moves_in_its_own_axes) {
    // The x axis points backwards and the others are as usual, which makes a left-handed system
    // that no rotation can produce.
    const QString axes = R"(<Origin X="0" Y="0" Z="0"/><VX X="-1" Y="0" Z="0"/>
                            <VY X="0" Y="1" Z="0"/><VZ X="0" Y="0" Z="1"/>)";
    const QString part = Named("P4#");
    Call("SetPropertySet", part,
         QString("<CLitPropertySet><Actor.Location><Frame>%1</Frame><Pivot>%1</Pivot>"
                 "</Actor.Location></CLitPropertySet>")
             .arg(axes));
    // A new matrix is the identity, so a -1 in the first element mirrors x. A move by (1, 2, 3)
    // along the part's own axes therefore leads to (-1, 2, 3) in the world.
    sglMatrixf place;
    place[0] = -1;
    ExpectMatrix("GetLocationInWorld", "P4", place);
    Call("TranslateInLCS", part, 1, 2, 3);
    ExpectMatrix("GetLocationInWorld", "P4", place * Move(1, 2, 3));
    Call("RotateInLCS", part, 0, 0, 0, 0, 0, 1, QUARTER);
    ExpectMatrix("GetLocationInWorld", "P4", place * Move(1, 2, 3) * TurnZ(QUARTER));
}

TEST_F(ScriptedTree, the_whole_tree_moves_in_front_of_the_camera) {
    const auto steps = CountSteps();
    // A viewport can be named like a part but cannot be moved, and no step may come of it.
    Call("TranslateInWCS", Named(GetViewport().GetName() + u'#'), 1, 0, 0); // has no place
    EXPECT_EQ(CountSteps(), steps);

    const QImage before = GrabPicture();
    // A lone # reaches the root. P4 right below it and P2 inside the gearbox both rise by 60, P2
    // to (100, 30, 60).
    EXPECT_TRUE(Call("TranslateInWCS", Named("#"), 0, 0, 60).toBool());
    ExpectMatrix("GetLocationInWorld", "P4", Move(0, 0, 60));
    ExpectMatrix("GetLocationInWorld", "P2", Move(0, 0, 60) * GEARBOX * Move(30, 0, 0));
    EXPECT_TRUE(waitFor([&] { return !ShowsLike(before); }));
}

TEST_F(ScriptedTree, a_section_goes_as_far_as_its_product) {
    ASSERT_TRUE(WriteSample(m_user.path("sample.vrk")));
    ASSERT_TRUE(Call("AddProductIn2", m_user.path("sample.vrk"), "-1", "copy").toBool());
    const auto locate = [this](const QString& ident) {
        return MatrixIn(Call("GetLocationInWorld", Named(ident + "#")).toString());
    };
    // Both places are remembered before anything moves, since all later ones are expected relative
    // to them.
    const sglMatrixf product = locate("copy"), section = locate("copy.CuttingPlane1");
    // Repeated so that errors add up: a section that followed twice at each step would be 60 away
    // in the end, not 30.
    for (int step = 0; step < 3; ++step)
        EXPECT_TRUE(Call("TranslateInParent", Named("copy#"), 10, 0, 0).toBool());
    ExpectMatrix("GetLocationInWorld", "copy", Move(30, 0, 0) * product);
    ExpectMatrix("GetLocationInWorld", "copy.CuttingPlane1", Move(30, 0, 0) * section);

    // A script that puts the product somewhere takes it along, too.
    const QString place = R"(<Actor.Location><Frame><Origin X="0" Y="%1" Z="0"/><VX X="1" Y="0"
        Z="0"/><VY X="0" Y="1" Z="0"/><VZ X="0" Y="0" Z="1"/></Frame></Actor.Location>)";
    // The text gives an absolute place. The section is expected 50 along y from where it was at
    // first, without the 30 along x from the earlier moves.
    Call("SetPropertySet", Named("copy#"),
         "<CLitPropertySet>" + place.arg(50) + "</CLitPropertySet>");
    ExpectMatrix("GetLocationInWorld", "copy.CuttingPlane1", Move(0, 50, 0) * section);
    // The same through a property map, which finds the product by its identifier: 70 along y from
    // the first place, not from the last.
    Call("SetPropertyMap", R"(<CLitPropertyMap><CLitModifiable Ident="copy">)" + place.arg(70) +
                               "</CLitModifiable></CLitPropertyMap>");
    ExpectMatrix("GetLocationInWorld", "copy.CuttingPlane1", Move(0, 70, 0) * section);
    // Restoring takes the product back to where it came in, and the section has to return with it.
    Call("RestoreNeutralProperties", Named("copy#"), "");
    ExpectMatrix("GetLocationInWorld", "copy.CuttingPlane1", section);
}

TEST_F(ScriptedTree, what_has_just_moved_is_fitted) {
    Put("Selection", Named("P4#"));
    for (const char* const method : {"ZoomFitAll", "ZoomSelection", "ZoomAll"}) {
        SCOPED_TRACE(method);
        // The moves add up, so each method has to find the part at a new place: in the third round
        // it is at (1500, -900, 600). Nothing waits for a picture between moving and fitting.
        Call("TranslateInWCS", Named("P4#"), 500, -300, 200);
        Call(method);
        const auto projection = LitViewProjection::Of(&GetViewport());
        ASSERT_TRUE(projection);
        const sglVec3f middle = GetPart("P4").GetWorldBound().GetCenter();
        const sglVec2f seen = projection->Project(middle);
        // Needed besides the check of the rectangle, because a point behind the camera can be
        // projected into the picture as well.
        EXPECT_TRUE(projection->IsInFront(middle));
        EXPECT_TRUE(QRectF({}, GetViewport().GetSize()).contains(seen.x, seen.y));
    }
}

TEST_F(ScriptedTree, undo_restores_the_picture) {
    const QImage before = GrabPicture();
    Call("TranslateInWCS", Named("P4#"), 0, 0, 30);
    Call("ChangeParent", Named("P4#"), Named("G2#"));
    EXPECT_TRUE(waitFor([&] { return !ShowsLike(before); }));
    // One undo for the new parent and one for the move.
    Call("Undo");
    Call("Undo");
    EXPECT_TRUE(waitFor([&] { return ShowsLike(before); }));
}

TEST_F(ScriptedTree, a_node_under_another_parent_stays_where_it_is) {
    Call("TranslateInParent", Named("P4#"), 0, 0, 7);
    ASSERT_TRUE(Call("ChangeParent", Named("P4#"), Named("G1#")).toBool());
    EXPECT_EQ(Children("G1"), "G1.P1 G1.P2 G1.P4");
    ExpectMatrix("GetLocationInWorld", "P4", Move(0, 0, 7));
    // To stay in place, the node gets the inverse of the gearbox's matrix in front of its own. Its
    // origin goes from (-100, 0, 7) to (0, 100, 7) in the group, which is (0, 0, 7) in the world.
    ExpectMatrix("GetLocationInParent", "P4", TurnZ(-QUARTER) * Move(-100, 0, 7));
    // Now it goes with its new parent.
    Call("TranslateInWCS", Named("G1#"), 1, 0, 0);
    ExpectMatrix("GetLocationInWorld", "P4", Move(1, 0, 7));
    // Takes back the move of the group, the change of parent and the first move, in this order. P4
    // is then at the origin again.
    for (int step = 0; step < 3; ++step)
        Call("Undo");
    EXPECT_EQ(Children("G1"), "G1.P1 G1.P2");
    ExpectMatrix("GetLocationInWorld", "P4", sglMatrixf());

    // Neither an annotation nor a view holds parts.
    const auto view = LitMake<CLitCADView>(&GetCore(), CLitView::LIT_CAD_PMI_VIEW);
    view->CLitAssyNode::SetName("View");
    GetCore().GetSceneManager()->GetAssyRoot()->AddChild(view.get());
    const QString box = Call("CreateBBox", 0, 0, 0, 1, 2, 3).toString();
    for (const QString& parent : {box, Named("View#")}) {
        // The call succeeds although the given parent can hold no parts: P4 is found below the
        // root afterwards.
        EXPECT_TRUE(Call("ChangeParent", Named("P4#"), parent).toBool());
        EXPECT_NE(MembersIn(Call("GetAssyRoot").toString()).find("P4"), std::string::npos);
    }
    EXPECT_FALSE(Call("ChangeParent", Named("P4#"), Named("Nobody#")).toBool());
}

TEST_F(ScriptedTree, nodes_are_made_and_removed) {
    // "-1" stands for the root.
    const QString group = Call("CreateAssyGroup", "-1").toString();
    const QString dummy = Call("CreateDummyObject", group).toString();
    EXPECT_EQ(MembersIn(Call("GetAssyChild", group).toString()), MembersIn(dummy));
    EXPECT_EQ(Call("GetActorsClassName", dummy).toString(), "CLitDummy");
    m_api.m_bUseGUID = false;
    EXPECT_TRUE(MembersIn(Call("GetAssyRoot").toString()).find("_Assy ") != std::string::npos);
    m_api.m_bUseGUID = true;
    const CLitCommandManager& commands = *GetCore().GetCommandManager();
    const QString box = Call("CreateBBox", 0, 0, 0, 1, 2, 3).toString();
    // This count includes chained commands, so it also notices one that a refused call left behind
    // without making a step of its own.
    const std::size_t steps = commands.GetDoneCount();
    for (const QString& parent : {Named("Nobody#"), box})
        EXPECT_EQ(Call("CreateAssyGroup", parent).toString(), "");
    CLitAssyGroup& cover = *GetCore().GetSceneManager()->FindNodeByPath("G2")->AsGroup();
    // For the time being G2 stands for a file of its own and takes no new nodes: both methods
    // return an empty text. The second call to SetInstance ends this state before the rest of the
    // test.
    cover.SetInstance("cover.vrk", {}, true, false);
    for (const char* const method : {"CreateAssyGroup", "CreateDummyObject"})
        EXPECT_EQ(Call(method, Named("G2#")).toString(), "") << method;
    EXPECT_EQ(commands.GetDoneCount(), steps);
    cover.SetInstance({}, {}, true, true);

    // Parts go with their group and come back with it in one undo.
    EXPECT_TRUE(Call("Remove", Named("G1#")).toBool());
    EXPECT_EQ(MembersIn(Call("GetAllActorsByType", "CLitActorMesh").toString()), "G2.P3 P4");
    Call("Undo");
    EXPECT_EQ(Children("G1"), "G1.P1 G1.P2");
    EXPECT_FALSE(Call("RemoveProductNodes", Named("Nobody#")).toBool());
}

TEST_F(ScriptedTree, a_viewport_does_not_look_through_a_removed_camera) {
    const auto camera = LitMake<CLitCameraActor>(&GetCore());
    camera->SetName(CLitCameraActor::NAME.toString() + '2');
    GetCore().GetSceneManager()->GetAssyRoot()->AddChild(camera.get());
    const QString viewport = Named(GetViewport().GetName() + u'#');
    // The property refers to the camera by the number at the end of its name, here 2.
    Call("SetPropertySet", viewport,
         R"(<CLitPropertySet><Viewport.CameraToSeeInterface Value="2"/></CLitPropertySet>)");
    ASSERT_EQ(GetViewport().GetCameraActor(), camera.get());
    // Where something isn't loaded, it stays.
    camera->SetInstance("late.vrk", {}, true, false);
    // Named together with a part that can be removed: P4 goes while the camera stays, and the
    // viewport keeps looking through it.
    Call("Remove", Named(camera->GetIdent() + "#P4#"));
    EXPECT_FALSE(GetCore().GetSceneManager()->FindNodeByPath("P4"));
    EXPECT_EQ(GetViewport().GetCameraActor(), camera.get());
    camera->SetInstance({}, {}, true, true);
    EXPECT_TRUE(Call("Remove", Named(camera->GetIdent() + "#")).toBool());
    // The viewport falls back to another camera and is not left without one.
    EXPECT_TRUE(GetViewport().GetCameraActor());
    EXPECT_NE(GetViewport().GetCameraActor(), camera.get());
    // One undo brings back the camera and the viewport's use of it.
    Call("Undo");
    EXPECT_EQ(GetViewport().GetCameraActor(), camera.get());
}

TEST_F(ScriptedTree, views_of_a_merged_document_show_its_own_parts) {
    const auto capture = [this](const char* name) {
        GetCore().GetViewportManager()->GetViews().AddUnique(
            GetCore().GetViewManager()->CaptureView(GetViewport(), name, false));
    };
    capture("Overview");
    Call("SetVisibility", Named("P1#P4#"), 2, 0);
    capture("Without shaft");
    // Shown again before saving, so that only the view still knows which parts were hidden.
    Call("SetVisibility", Named("P1#P4#"), 1, 0);
    ASSERT_TRUE(Call("SaveVRK", m_user.path("other.vrk"), "").toBool());
    // The document is opened without the two views. They come with the merged one and must not
    // mistake the parts of the same name for their own.
    Open("parts.vrk");
    Call("Merge", m_user.path("other.vrk"));

    std::vector<CLitAssyNode*> nodes;
    GetCore().GetSceneManager()->GetAssyRoot()->CollectNodes(nodes);
    // Writes a character for each mesh in the order of the tree: h for hidden and a dot for shown.
    // The first four belong to the opened document and the last four to the merged one.
    const auto listHidden = [&] {
        std::string hidden;
        for (CLitAssyNode* const node : nodes)
            if (CLitActor* const actor = node->AsActor(); actor && actor->IsMesh())
                hidden += actor->IsShown() ? '.' : 'h';
        return hidden;
    };
    ASSERT_EQ(listHidden(), "........");
    EXPECT_TRUE(Call("GoToView", "name:Without shaft").toBool());
    // The merged parts appear as captured, with P1 and P4 hidden. The four parts that the view
    // does not know are hidden altogether, as they are with the other view.
    EXPECT_EQ(listHidden(), "hhhhh..h");
    EXPECT_TRUE(Call("GoToView", "name:Overview").toBool());
    EXPECT_EQ(listHidden(), "hhhh....");
}

TEST_F(ScriptedTree, merged_documents_keep_the_colours_that_they_have_as_a_whole) {
    const auto listColors = [this] {
        GetCore().GetSceneManager()->GetSceneRoot();
        std::vector<CLitAssyNode*> nodes;
        GetCore().GetSceneManager()->GetAssyRoot()->CollectNodes(nodes);
        std::string colors;
        for (CLitAssyNode* const node : nodes)
            if (const CLitActor* const part = node->AsActor(); part && part->IsMesh()) {
                CLitMaterial look;
                part->GetMaterial(look);
                // A blank follows each number, so the lists of two documents can simply be joined
                // to give the expected list of the merged one.
                colors += std::to_string(look.m_diffuse.GetColorRef()) + ' ';
            }
        return colors;
    };
    // The keys only refer to their characters, which is enough here because the names are
    // literals.
    std::map<std::string_view, std::string> colors{{"parts.vrk", listColors()}};
    for (const auto& [name, green] : {std::pair("green.vrk", "255"), {"dark.vrk", "99"}}) {
        const QString color =
            QStringLiteral(R"(<CLitPropertySet><Actor.Color R="0" G="%1" B="0" Defined="1"/>
                              </CLitPropertySet>)")
                .arg(green);
        // The colour is given to the root, both as its present and as its neutral property, so the
        // document is coloured as a whole and not part by part.
        for (const char* const method : {"SetPropertySet", "SetNeutralProperties"})
            Call(method, Named("-1#"), color);
        ASSERT_TRUE(Call("SaveVRK", m_user.path(name), "").toBool());
        Open(name);
        colors[name] = listColors();
    }
    // A coloured document takes in a plain one, a plain one takes in a coloured one, and one
    // colour meets another. Neither side may pass its colour on to the other.
    for (const auto& [first, second] : {std::pair("green.vrk", "parts.vrk"),
                                        {"parts.vrk", "green.vrk"},
                                        {"green.vrk", "dark.vrk"}}) {
        SCOPED_TRACE(testing::Message() << first << " with " << second);
        ASSERT_NE(colors[first], colors[second]);
        Open(first);
        Call("Merge", m_user.path(second));
        EXPECT_EQ(listColors(), colors[first] + colors[second]);
        ASSERT_TRUE(Call("SaveVRK", m_user.path("both.vrk"), "").toBool());
        Open("both.vrk");
        // The colours must also be told apart in the file, so they are compared again after
        // reading it.
        EXPECT_EQ(listColors(), colors[first] + colors[second]);
    }
}

TEST_F(ScriptedTree, cameras_of_a_merged_document_stand_beside_those_that_are_there) {
    const auto camera = LitMake<CLitCameraActor>(&GetCore());
    camera->SetName("CameraActorId1");
    camera->CreateDefaultAnchors();
    GetCore().GetObjGlobalServer()->RegisterObject({}, camera.get());
    // Stores the height of the eye in two ways, as the present place and as a key at time 0, so
    // that both can be checked after merging.
    const auto save = [&](float height, const char* name) {
        camera->FindAnchor(CLitCameraActor::LIT_EYE)->SetOrigin({0, 0, height});
        camera->CaptureNeutralSet();
        const auto keys = LitMake<CLitCmdMoveKeys>(GetCore().GetKeyframer());
        keys->KeyObjects(0, {camera.get()});
        GetCore().GetCommandManager()->PushCommand(keys);
        EXPECT_TRUE(Call("SaveVRK", m_user.path(name), "").toBool());
    };
    // Returns -1 if there is no track or no key, which none of the cameras has as its height.
    const auto getEyeKey = [](const CLitModifiable& object) {
        const CLitTrack* const track =
            object.GetTrack(CLitPropAnchor::GetIDOf(CLitCameraActor::LIT_EYE));
        const auto* const key =
            track ? dynamic_cast<const CLitPropAnchor*>(track->GetKeyMap()->GetValueAt(0))
                  : nullptr;
        return key ? key->GetValue().GetOrigin().z : -1;
    };
    save(1, "own.vrk");
    // From here on the viewport looks through camera 1, and the view captured next refers to it.
    // own.vrk is already written, so only the other files contain this view.
    Call("SetPropertySet", Named(GetViewport().GetName() + u'#'),
         R"(<CLitPropertySet><Viewport.CameraToSeeInterface Value="1"/></CLitPropertySet>)");
    GetCore().GetViewportManager()->GetViews().AddUnique(
        GetCore().GetViewManager()->CaptureView(GetViewport(), "From above", false));
    // The same camera, now at height 2, is saved in both formats under the identifier that it also
    // has in own.vrk.
    for (const char* const other : {"other.vrk", "other.vrkXml"})
        save(2, other);
    for (const char* const other : {"other.vrk", "other.vrkXml"}) {
        SCOPED_TRACE(other);
        Open("own.vrk");
        Call("Merge", m_user.path(other));
        ASSERT_TRUE(Call("SaveVRK", m_user.path("both.vrk"), "").toBool());
        for (const bool again : {false, true}) {
            SCOPED_TRACE(again);
            if (again) Open("both.vrk");
            // The number is also the expected height: the camera that was there keeps its name and
            // stays at 1, while the one that came with the same name becomes number 2 and stays at
            // 2.
            for (const int number : {1, 2}) {
                const auto* const found = dynamic_cast<const CLitCameraActor*>(
                    GetCore().GetObjGlobalServer()->FindModifiable(
                        QStringLiteral("CameraActorId%1").arg(number)));
                ASSERT_TRUE(found) << number;
                EXPECT_EQ(found->FindAnchor(CLitCameraActor::LIT_EYE)->GetOrigin().z, number);
                EXPECT_EQ(getEyeKey(*found), number);
            }
            EXPECT_TRUE(Call("GoToView", "name:From above").toBool());
            ASSERT_TRUE(GetViewport().GetCameraActor());
            // The view was made with a camera called CameraActorId1 and has to follow it to its
            // new name.
            EXPECT_EQ(GetViewport().GetCameraActor()->GetName(), "CameraActorId2");
        }
    }
}

TEST_F(ScriptedTree, products_and_geometry_come_from_files) {
    const QString file = m_user.path("parts.vrk");
    // Takes the file, the parent and the name under which the product appears there.
    EXPECT_TRUE(Call("AddProductIn2", file, "G2", "New").toBool());
    EXPECT_EQ(MembersIn(Call("GetAssyChild", Named("G2.New#")).toString()),
              "G2.New.G1 G2.New.G2 G2.New.P4");
    // Also under the name of a group of the document, which is another one.
    EXPECT_TRUE(Call("AddProductIn2", file, "G2", "G1").toBool());
    EXPECT_EQ(MembersIn(Call("GetAssyChild", Named("G2.G1#")).toString()),
              "G2.G1.G1 G2.G1.G2 G2.G1.P4");
    // It comes as it was changed here since.
    Call("Remove", Named("G2.G1.P4#"));
    // The copy below P4 lacks the part that was removed from G2.G1. A product that is already here
    // under this name is used again and not read from the file anew.
    EXPECT_TRUE(Call("AddProductIn2", file, "P4", "G1").toBool());
    EXPECT_EQ(MembersIn(Call("GetAssyChild", Named("P4.G1#")).toString()), "P4.G1.G1 P4.G1.G2");
    EXPECT_TRUE(Call("AddProductIn", file, "-1").toBool());
    EXPECT_FALSE(Call("AddProductIn", m_user.path("none.vrk"), "-1").toBool());
    EXPECT_FALSE(Call("AddProductIn", file, "Nobody").toBool());
    // The name is spelled with other capitals than the file has.
    EXPECT_TRUE(Call("AddProductIn", m_user.path("Parts.VRK"), "-1").toBool());

    const auto former = GetPart("P4").GetDrawables();
    EXPECT_TRUE(Call("ReplaceGeometry", file, "G1.P1", Named("P4#")).toBool());
    EXPECT_NE(GetPart("P4").GetDrawables(), former);
    EXPECT_EQ(GetPart("P4").GetWorldBound().GetSize().x, 10);
    const auto replaced = GetPart("P4").GetDrawables();
    // Refused are a group as source, an unknown source and a group as destination. The geometry
    // from before has to survive all three.
    for (const auto& [source, destination] :
         {std::pair("G1", "P4#"), std::pair("Nobody", "P4#"), std::pair("G1.P1", "G1#")})
        EXPECT_FALSE(Call("ReplaceGeometry", file, source, Named(destination)).toBool());
    EXPECT_EQ(GetPart("P4").GetDrawables(), replaced);
    // The shape of a primitive follows from its dimensions, which documents keep.
    const auto ball = LitMake<CLitActorPrim>(&GetCore());
    ball->SetName("Ball");
    ball->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawDomainPoint>().get()).get());
    GetCore().GetSceneManager()->GetAssyRoot()->AddChild(ball.get());
    EXPECT_FALSE(Call("ReplaceGeometry", file, "G1.P1", Named("Ball#")).toBool());

    // Nobody is asked for a password that the document knows.
    const QString locked = m_user.path("locked.vrk");
    // The last argument is the password. The call below has to open the file with it without a
    // prompt.
    ASSERT_TRUE(Call("SaveVRK", locked, "gear").toBool());
    EXPECT_TRUE(Call("ReplaceGeometry", locked, "G1.P1", Named("P4#")).toBool());
    EXPECT_EQ(m_prompts.texts, QStringList());
}

TEST_F(ScriptedTree, products_leave_and_return_with_the_group_that_they_came_into) {
    const CLitSceneManager& scene = *GetCore().GetSceneManager();
    for (const char* const method : {"CreateAssyGroup", "CreateDummyObject"}) {
        SCOPED_TRACE(method);
        const QString group = Call(method, "-1").toString();
        const QString name = QString::fromStdString(MembersIn(group));
        ASSERT_TRUE(Call("AddProductIn2", m_user.path("parts.vrk"), name, "New").toBool());
        // Holding a reference keeps the part alive while it is out of the scene, so that it can be
        // asked for after the undo.
        const LitRef<CLitActor> part(&GetPart(name + ".New.P4"));
        EXPECT_TRUE(scene.IsRegistered(part.get()));
        LitValue<CLitSelection> selection;
        selection->Add(scene.FindNodeByPath(name));
        GetCore().GetSelectionManager()->SetSelection(*selection);
        for (int i = 0; i < 2; ++i) {
            Call("Undo");
            // One undo takes away the group together with the product, although the product came
            // with a later call.
            EXPECT_FALSE(scene.IsRegistered(part.get()) || scene.FindNodeByPath(name));
            // The same part has to return, not an equal one, and the selection of the group with
            // it. The second round shows that this can be repeated.
            Call("Redo");
            EXPECT_TRUE(scene.IsRegistered(part.get()));
            EXPECT_TRUE(GetCore().GetSelectionManager()->GetSelection()->IsEqual(*selection));
        }
    }
}

TEST_F(ScriptedTree, products_are_found_by_any_name_that_they_were_given) {
    const QString file = m_user.path("parts.vrk");
    // A dot also separates the steps of a path, so "4711.02" could be mistaken for a node 02 below
    // 4711.
    for (const char* const name : {"4711", "4711.02"})
        EXPECT_TRUE(Call("AddProductIn2", file, "-1", name).toBool());
    EXPECT_FALSE(Call("AddProductIn2", file, "-1", "4711#2").toBool()) << "no list could hold it";
    EXPECT_EQ(MembersIn(Call("GetAssyChild", Named("4711.02#")).toString()),
              "4711.02.G1 4711.02.G2 4711.02.P4");
    Call("SetVisibility", Named("4711.02.P4#"), 2, 0);
    GetCore().GetViewportManager()->GetViews().AddUnique(
        GetCore().GetViewManager()->CaptureView(*GetCore().GetCurrentViewport(), "Without", false));
    // Saved while both products are there and the view already exists. The removal that follows
    // affects only the open document.
    ASSERT_TRUE(Call("SaveVRK", m_user.path("other.vrk"), "").toBool());

    EXPECT_TRUE(Call("Remove", Named("4711.02#")).toBool());
    EXPECT_FALSE(GetCore().GetObjGlobalServer()->FindModifiable("4711.02"));
    EXPECT_TRUE(GetCore().GetObjGlobalServer()->FindModifiable("4711"));
    Open("other.vrk");
    // Shown first, so that the hidden part in the last check can only come from the view.
    Call("SetVisibility", Named("4711.02.P4#"), 1, 0);
    EXPECT_EQ(GetModes({"4711.02.P4", "4711.P4"}), "00");
    EXPECT_TRUE(Call("GoToView", "Without").toBool());
    // The view hides P4 of the product 4711.02 and leaves P4 of 4711 as it is.
    EXPECT_EQ(GetModes({"4711.02.P4", "4711.P4"}), "10");
}

TEST_F(ScriptedTree, geometry_and_products_from_files_bring_their_pictures) {
    const auto getLayer = [this](const char* part) -> sglMaterial::TextureLayer& {
        return FindMaterial(*GetPart(part).GetDrawables()[0])->textureLayers[0];
    };
    for (const char* const source : {"packed/painted.vrk", "loose/painted.vrkXml"}) {
        SCOPED_TRACE(source);
        const QString file = m_user.path(source), picture = m_user.path("skin.png");
        QDir().mkpath(QFileInfo(file).path());
        Open("parts.vrk");
        // The content is no real picture. Only its bytes are compared later.
        ASSERT_TRUE(platform::saveFile(picture, "skin"));
        getLayer("G1.P1").name = picture.toStdString();
        getLayer("G1.P1").mapping = 2;
        GetCore().GetIOManager()->GetFileOrigins().AddChosen(picture);
        ASSERT_TRUE(Call("SaveVRK", file, "").toBool());
        // Equal materials are one, also in the next document.
        getLayer("G1.P1") = {};
        // With the picture gone, it can only be found through the saved document.
        ASSERT_TRUE(QFile::remove(picture));

        // Two ways to bring in the geometry: P4 takes over the shape of G1.P1, or the whole file
        // is added as a product named new.
        for (const char* const part : {"P4", "new.G1.P1"}) {
            Open("parts.vrk");
            EXPECT_TRUE(part == std::string("P4")
                            ? Call("ReplaceGeometry", file, "G1.P1", Named("P4#")).toBool()
                            : Call("AddProductIn2", file, "-1", "new").toBool());
            ASSERT_TRUE(Call("SaveVRK", m_user.path("replaced.vrk"), "").toBool());
            // The empty name stands for the document as it is. Then the saved one is opened and
            // has to find the picture as well.
            for (const char* const document : {"", "replaced.vrk"}) {
                if (*document) Open(document);
                QFile found(GetCore().GetIOManager()->FindResourceFile(
                    QString::fromStdString(getLayer(part).name)));
                EXPECT_TRUE(found.open(QFile::ReadOnly)) << part << ' ' << document;
                EXPECT_EQ(found.readAll(), "skin") << part << ' ' << document;
            }
        }
    }
    EXPECT_EQ(m_prompts.texts, QStringList());
}

TEST_F(ScriptedTree, pictures_of_replaced_geometry_are_packed_once_each) {
    const QString picture = m_user.path("skin.png");
    // Cuts out what stands between the first two quotation marks of the returned element, which is
    // the path.
    const auto getPicture = [this](const char* part) {
        return Call("GetPropertyValue", Named(QString(part) + "#"), "Texture.Map.Path")
            .toString()
            .section('"', 1, 1);
    };
    const auto getColor = [&](const char* part) {
        return QImage(GetCore().GetIOManager()->FindResourceFile(getPicture(part))).pixel(0, 0);
    };
    // Both files contain a picture of the same path but of another colour. It is deleted after
    // each round, so that the documents have to provide it.
    for (const auto& [file, color] : {std::pair("red.vrk", Qt::red), {"blue.vrk", Qt::blue}}) {
        Open("parts.vrk");
        QImage image(2, 2, QImage::Format_RGB888);
        image.fill(color);
        ASSERT_TRUE(image.save(picture));
        Call("SetPropertySet", Named("G1.P1#"),
             "<CLitPropertySet><Texture.Map.Path Value=\"" + picture + "\"/></CLitPropertySet>");
        ASSERT_TRUE(Call("SaveVRK", m_user.path(file), "").toBool());
        ASSERT_TRUE(QFile::remove(picture));
    }
    Open("parts.vrk");
    // Each file is used twice, in turns. The red picture comes first and keeps its name, the blue
    // one has to give way and becomes skin_1.png, and the last two parts share what is already
    // there.
    for (const auto& [file, part] : {std::pair("red.vrk", "G1.P1"),
                                     {"blue.vrk", "G1.P2"},
                                     {"red.vrk", "P3"},
                                     {"blue.vrk", "P4"}})
        EXPECT_TRUE(Call("ReplaceGeometry", m_user.path(file), "G1.P1", Named(QString(part) + "#"))
                        .toBool());
    ASSERT_TRUE(Call("SaveVRK", m_user.path("replaced.vrk"), "").toBool());
    for (const char* const document : {"", "replaced.vrk"}) {
        SCOPED_TRACE(document);
        if (*document) Open(document);
        EXPECT_EQ(getPicture("G1.P1"), picture);
        EXPECT_EQ(getPicture("P3"), picture);
        // The pixel shows that the right picture is behind the path, which the names alone do not
        // prove.
        EXPECT_EQ(getColor("P3"), QColor(Qt::red).rgb());
        EXPECT_EQ(getPicture("G1.P2"), m_user.path("skin_1.png"));
        EXPECT_EQ(getPicture("P4"), m_user.path("skin_1.png"));
        EXPECT_EQ(getColor("P4"), QColor(Qt::blue).rgb());
    }
}

TEST_F(ScriptedTree, what_is_known_of_a_shape_goes_with_it) {
    // Stores the volume and also lists it among the neutral properties of the part.
    const auto know = [this](const char* name, float volume) {
        GetPart(name).StoreVolume(volume);
        GetPart(name).AddNeutralProperty(CLitPropIDServer::Instance().GetID(u"Actor.Prop.Volume"));
    };
    const auto getListed = [this] {
        return GetCore()
            .GetPropertyManager()
            ->GetShownProperties()
            .Find<CLitPropNumerical<float>>(u"Actor.Prop.Volume")
            ->GetValue();
    };
    know("G1.P1", 8);
    ASSERT_TRUE(Call("SaveVRK", m_user.path("known.vrk"), "").toBool());
    Open("parts.vrk");
    know("P4", 27);
    // The first source has a volume of 8. The second has none, and P4 must then answer -1 and not
    // keep the number of its former shape.
    for (const auto& [source, volume] : {std::pair("G1.P1", 8), std::pair("G1.P2", -1)}) {
        m_api.SetSelection(Named("P4#"));
        // The value is dropped. It is read once before the replacement, so that a list that was
        // not brought up to date would show the old volume afterwards.
        getListed();
        EXPECT_TRUE(
            Call("ReplaceGeometry", m_user.path("known.vrk"), source, Named("P4#")).toBool());
        EXPECT_EQ(GetPart("P4").GetVolume(), volume);
        EXPECT_EQ(getListed(), volume);
        ASSERT_TRUE(Call("SaveVRK", m_user.path("replaced.vrk"), "").toBool());
        // The second round goes on from this document, where P4 has a volume of 8 that must
        // disappear.
        Open("replaced.vrk");
        EXPECT_EQ(GetPart("P4").GetVolume(), volume);
    }
}

TEST_F(ScriptedTree, replaced_geometry_shows_what_is_saved) {
    OpenSample();
    const QString picture = m_user.path("skin.png"), packed = m_user.path("packed.png");
    for (const QString& file : {picture, packed})
        QImage(2, 2, QImage::Format_RGB888).save(file);
    const QString motor = "IPlanetary gear motor.IMotor.",
                  lid = motor + "ITerminal box.ATerminal lid",
                  screw = motor + "AEnd shield screw 1", fan = motor + "AFan cover",
                  clear = "IPlanetary gear motor.IGearbox.IOutput side.AClear cover";
    const auto give = [this](const QString& part, const char* name, const QString& value) {
        Call("SetPropertySet", Named(part + "#"),
             QString("<CLitPropertySet><%1 Value=\"%2\"/></CLitPropertySet>").arg(name, value));
    };
    give(fan, "Texture.Map.Path", packed);
    give(fan, "Texture.UV.Scale", "30");
    give(screw, "Actor.Env.Effect", "5");
    ASSERT_TRUE(Call("SaveVRK", m_user.path("given.vrk"), "").toBool());
    // From here on the picture exists only in given.vrk, whereas skin.png stays on the disk.
    ASSERT_TRUE(QFile::remove(packed));
    // Holds both the opacity that the part states and the one that is drawn. They can differ:
    // glass has 255 of its own but is drawn with 64.
    struct Look {
        int opacity, shown, effect;
        QString picture;
        bool operator==(const Look&) const = default;
    };
    const auto getLook = [this](const QString& ident) {
        GetCore().GetSceneManager()->GetSceneRoot();
        const CLitActor& part = GetPart(ident);
        const QString value =
            Call("GetPropertyValue", Named(ident + "#"), "Texture.Map.Path").toString();
        CLitMaterial look;
        // A path alone does not count: without a texture that is shown, the picture is "none".
        return Look{part.GetAlpha(), part.GetMaterial(look).m_diffuse.m_nAlpha, part.GetEnvEffect(),
                    part.GetShownTexture() ? value.section('"', 1, 1) : "none"};
    };
    // A row may first give the destination a property of its own or an earlier shape. What belongs
    // to the part wins: an opacity of 200 stays although the source has 71, and a picture of its
    // own keeps the glass of the screw away. What came with an earlier shape goes with it.
    const struct {
        const char* name;
        QString source;
        /// Of the part before.
        const char* given;
        QString value;
        Look look;
        /// Of the shape that the part showed before.
        QString former = {};
    } cases[] = {
        {"see-through", clear, nullptr, {}, {71, 71, 0, "none"}},
        {"with a picture", fan, nullptr, {}, {255, 255, 0, packed}},
        {"of glass", screw, nullptr, {}, {255, 64, 5, "none"}},
        {"with an opacity of its own", clear, "Actor.Alpha", "200", {200, 200, 0, "none"}},
        {"with a picture of its own", screw, "Texture.Map.Path", picture, {255, 255, 0, picture}},
        {"after one of glass", motor + "AFan", nullptr, {}, {255, 255, 0, "none"}, screw},
        {"of glass after one with a picture", screw, nullptr, {}, {255, 64, 5, "none"}, fan},
        {"after one with a picture, with another of its own",
         screw,
         "Texture.Map.Path",
         picture,
         {255, 255, 0, picture},
         fan},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // Each case starts from the untouched sample.
        Open("sample.vrk");
        // What was taken back is no picture of its own.
        give(lid, "Texture.Map.Path", picture);
        Call("Undo");
        const auto replace = [&](const QString& source) {
            EXPECT_TRUE(Call("ReplaceGeometry", m_user.path("given.vrk"), source, Named(lid + "#"))
                            .toBool());
        };
        if (!c.former.isEmpty()) {
            // The earlier shape goes through a file, so what belongs to it and what belongs to the
            // part must be told apart from the saved document.
            replace(c.former);
            ASSERT_TRUE(Call("SaveVRK", m_user.path("former.vrk"), "").toBool());
            Open("former.vrk");
        }
        if (c.given) give(lid, c.given, c.value);
        replace(c.source);
        EXPECT_EQ(getLook(lid), c.look);
        ASSERT_TRUE(Call("SaveVRK", m_user.path("replaced.vrk"), "").toBool());
        Open("replaced.vrk");
        // The look has to be the same after reading, not just right after the replacement.
        EXPECT_EQ(getLook(lid), c.look);
    }

    Open("sample.vrk");
    // A ghost has to be drawn as faintly with its new shape as before, although the fan cover
    // itself is opaque.
    GetCore().GetViewportManager()->SetActorVisibilityMode(&GetPart(lid), LIT_MODE_GHOSTED);
    const Look ghost = getLook(lid);
    Call("ReplaceGeometry", m_user.path("given.vrk"), fan, Named(lid + "#"));
    EXPECT_EQ(getLook(lid).shown, ghost.shown);
}

TEST_F(ScriptedTree, replaced_geometry_brings_its_look_and_gets_outlines) {
    OpenSample();
    const QString ring = "IPlanetary gear motor.IGearbox.ARing gear z54",
                  screw = "IPlanetary gear motor.IMotor.AEnd shield screw 1";
    const auto getLook = [this](const QString& ident) {
        GetCore().GetSceneManager()->GetSceneRoot();
        CLitMaterial look;
        GetPart(ident).GetMaterial(look);
        return std::pair(look.m_diffuse.GetColorRef(), look.m_fShininess);
    };
    const auto look = getLook(ring);
    // Two parts that looked alike could not show that the look came along.
    ASSERT_NE(getLook(screw), look);
    GetCore().GetViewportManager()->SetRenderMode(LIT_RENDER_SMOOTH_OUTLINE);
    // Outlines may come some time after the mode is set. The old shape must have its own first, so
    // that the check after the replacement is about the new one.
    ASSERT_TRUE(waitFor([&] { return GetPart(screw).IsOutlineAttached(); }));

    EXPECT_TRUE(
        Call("ReplaceGeometry", m_user.path("sample.vrk"), ring, Named(screw + "#")).toBool());
    // Colour and shininess come from the ring gear, although the screw had its own before.
    EXPECT_EQ(getLook(screw), look);
    EXPECT_TRUE(waitFor([&] { return GetPart(screw).IsOutlineAttached(); }));
    ASSERT_TRUE(Call("SaveVRK", m_user.path("replaced.vrk"), "").toBool());
    Open("replaced.vrk");
    EXPECT_EQ(getLook(screw), look);
}

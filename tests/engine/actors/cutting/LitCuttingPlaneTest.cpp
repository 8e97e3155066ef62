/*
 * Checks what a cutting plane does to a small document, mostly by adding up the length of the line
 * it draws on the parts it cuts. A plain cube contributes 8, so 8, 16 or 0 tells how many cubes
 * were reached. Helpers find the scene and the viewport through the fixture's document, so a test
 * can put a reopened document in its place and go on with the same helpers. Changes that must be
 * undoable go through properties or pushed commands, and the tests then walk the history back and
 * forth.
 */
#include "tests/engine/actors/cutting/CuttingTools.h"

#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitKCmdChangeAssy.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/geometry/outline/LitPolylines.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropAction.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropNumerical.h"
#include "sgl/geosets/sglLineSet.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "tests/engine/storage/DocumentFixture.h"

namespace {

using namespace test;

class LitCuttingPlaneTest : public testing::Test {
protected:
    void SetUp() override { GetScene().CreateScene(); }

    // Goes through m_core at each call, so the answer changes as soon as a test assigns another
    // document. References taken earlier still belong to the former one.
    CLitSceneManager& GetScene() { return *m_core->GetSceneManager(); }
    CLitViewportManager& GetManager() { return *m_core->GetViewportManager(); }
    // The solid is two units wide, and the tests keep neighbours at least 3 apart so that they
    // never touch. A plane at z = 0 cuts it in a square of side 2, hence the 8 in the
    // expectations.
    LitRef<CLitActorMesh> AddCube(float x) {
        return AddSolid(*m_core, MakeCubeCorners(), MakeScaled({1, 1, 1}, {x, 0, 0}));
    }

    /// As the next frame would draw it.
    float MeasureLine(const CLitCuttingPlane& plane) {
        // Called only for its effect on the scene, as the result is dropped. It has to come before
        // the line is fetched.
        GetScene().GetSceneRoot();
        const sglLineSet* const line = plane.GetCuttingLine();
        float length = 0;
        // The line set holds separate segments: number i runs from point 2i to point 2i + 1. A
        // plane without a line gives a null pointer and so measures 0.
        for (unsigned i = 0; line && i < line->getNumPrimitives(); ++i)
            length += line->getVertices().getPoint<float>(2 * i).distance(
                line->getVertices().getPoint<float>(2 * i + 1));
        return length;
    }

    // The answer depends on the selection and on whether the plane is on, so it must be asked
    // again after either changes.
    static bool Offers(CLitCuttingPlane& plane, QStringView key) {
        return plane.FindModifier(IdOf(key), false) != nullptr;
    }

    LitRef<CLitVornic> m_core = MakeDocument();
};

// Nested, turned and mirrored frames may change the line only by their scale. The group scales by
// 2, the tube by -3 and 3 across its axis, so a section square to that axis grows by 6.
TEST_F(LitCuttingPlaneTest, TheLineOfAPlacedTubeIsItsTwoPolygons) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    GetScene().GetAssyRoot()->AddChild(group.get());
    CLitFrame turned = MakeScaled({2, 2, 2}, {50, -20, 7});
    turned.RotateAround({}, sglVec3f{1, 1, 0}.normalized(), 0.8f);
    group->SetLocalFrame(turned);
    const auto tube =
        AddSolid(*m_core, MakeTubeCorners(2, 1, 4), MakeScaled({-3, 3, 1}, {1, 2, 3}), group.get());
    GetScene().GetSceneRoot();
    const CLitFrame world = tube->GetWorldFrame();
    // A regular polygon with 48 corners and radius r measures 2 * 48 * r * sin(pi / 48), about
    // 6.279 * r. The radii 2 and 1 add up to 3 and the scale is 2 * 3 = 6, which makes about
    // 113.0.
    const float expected = 2 * 48 * std::sin(std::numbers::pi_v<float> / 48) * (2 + 1) * 6;

    // Between two rings of vertices, and through one.
    for (const float z : {0.7f, 0.0f}) {
        const auto plane = AddPlane(*m_core, world.PointToGlobal({0, 0, z}), world.GetZAxis());
        EXPECT_NEAR(MeasureLine(*plane), expected, expected / 1000) << z;
        const CLitCuttingPlane::SectionOutlines outlines = plane->BuildSectionOutlines(false, true);
        // One entry for the one part that is cut. The test has to stop here otherwise, because
        // begin() is dereferenced next.
        ASSERT_EQ(outlines.size(), 1u);
        const LitPolylines rings = ReadPolylines(*outlines.begin()->second);
        EXPECT_EQ(rings.m_lengths.size(), 2u) << z;
        EXPECT_NEAR(world.PointToLocal(rings.m_points.front()).z, z, 1e-3);
    }
}

// Runs through one growing state: nothing is reset between the checks except the visibility inside
// the loop, so each expected length builds on the lines before it.
TEST_F(LitCuttingPlaneTest, TheLineFollowsWhatHappensToTheParts) {
    const auto near = AddCube(0), far = AddCube(5);
    const auto plane = AddPlane(*m_core, {}, {0, 0, 1});
    EXPECT_FLOAT_EQ(MeasureLine(*plane), 16);
    for (const std::int32_t mode : {LIT_MODE_HIDDEN, LIT_MODE_GHOSTED}) {
        GetManager().SetActorVisibilityMode(far.get(), mode);
        EXPECT_FLOAT_EQ(MeasureLine(*plane), 8) << mode;
        GetManager().SetActorVisibilityMode(far.get(), LIT_MODE_SHOWN);
        EXPECT_FLOAT_EQ(MeasureLine(*plane), 16) << mode;
    }
    // Twice as large and one unit higher, the cube reaches from z = -1 to 3 and is still cut: 8
    // for the near cube and 4 * 4 = 16 for this one.
    far->SetLocalFrame(MakeScaled({2, 2, 2}, {5, 0, 1}));
    EXPECT_FLOAT_EQ(MeasureLine(*plane), 24);
    // At alpha 0 the part is passed over and its 16 are gone, until CutAlpha0 brings them back.
    ChangeValue<CLitPropUChar>(*far, u"Actor.Alpha", 0);
    EXPECT_FLOAT_EQ(MeasureLine(*plane), 8);
    ChangeValue<CLitProp<bool>>(*plane, u"CuttingPlane.CutAlpha0", true);
    EXPECT_FLOAT_EQ(MeasureLine(*plane), 24);
    // With a list, the near cube drops out because it isn't named. The plane names itself as well,
    // which must add nothing.
    plane->SetActors({far.get(), plane.get()});
    EXPECT_FLOAT_EQ(MeasureLine(*plane), 16);
    ChangeValue<CLitProp<bool>>(*plane, u"CuttingPlane.CuttingLineShow", false);
    EXPECT_EQ(MeasureLine(*plane), 0);
}

TEST_F(LitCuttingPlaneTest, DepthAxisAndOffsetPlaceItAndUndoExactly) {
    AddCube(0);
    const auto plane = AddPlane(*m_core, {0, 0, 0.123f}, sglVec3f{0, 0.1f, 1}.normalized());
    const CLitFrame start = plane->GetLocalFrame();
    ChangeValue<CLitPropEnum>(*plane, u"CuttingPlane.Axis", 6u);
    EXPECT_TRUE(plane->GetLocalFrame().GetZAxis().equals({0, 0, 1}, 1e-6));
    EXPECT_EQ(plane->GetAxis(), 6u);
    // A quarter of the way through the cube, which reaches from -1 to 1: -1 + 0.25 * 2 = -0.5.
    ChangeValue<CLitPropUChar>(*plane, u"CuttingPlane.Depth", 25);
    EXPECT_NEAR(plane->GetLocalFrame().GetOrigin().z, -0.5f, 1e-5);
    // From where it stood at first; beyond the model.
    ChangeValue<CLitPropNumerical<float>>(*plane, u"CuttingPlane.Offset", -3.0f);
    // The offset counts from the original 0.123 and not from the -0.5 that the depth gave, so z is
    // -2.877. That is below the cube's bottom, where the depth stops at 0.
    EXPECT_NEAR(plane->GetLocalFrame().GetOrigin().z, 0.123f - 3, 1e-5);
    EXPECT_EQ(plane->GetDepth(), 0);
    ChangeValue<CLitPropEnum>(*plane, u"CuttingPlane.Axis", 0u);
    EXPECT_TRUE(plane->GetLocalFrame().GetZAxis().equals(start.GetZAxis(), 1e-6));

    // One step for each of the four property changes above. The comparison that follows is exact,
    // so a frame that is merely close would fail.
    for (int step = 0; step < 4; ++step)
        m_core->GetCommandManager()->Undo();
    EXPECT_EQ(plane->GetLocalFrame(), start);

    // Turned by hand between two choices.
    ChangeValue<CLitPropEnum>(*plane, u"CuttingPlane.Axis", 4u);
    const sglVec3f slant = sglVec3f{0.3f, 0.2f, 1}.normalized();
    CLitFrame turned;
    turned.SetFromOriginAndZAxis({}, slant);
    // Set directly, without a command. Axis 0 must lead back to this slant and not to the
    // direction from the start of the test, even though another axis is chosen in between.
    plane->SetLocalFrame(turned);
    ChangeValue<CLitPropEnum>(*plane, u"CuttingPlane.Axis", 5u);
    ChangeValue<CLitPropEnum>(*plane, u"CuttingPlane.Axis", 0u);
    EXPECT_TRUE(plane->GetLocalFrame().GetZAxis().equals(slant, 1e-6));
}

// The pane shows where the plane crosses the axis, while the plane's own property of the same key
// counts along its normal. This normal points to -z, so the two run in opposite directions.
TEST_F(LitCuttingPlaneTest, ThePropertiesPaneHasTheCoordinateWhereAPlaneCutsAcrossAnAxis) {
    using Number = CLitPropNumerical<float>;
    AddCube(0);
    const auto plane = AddPlane(*m_core, {0, 0, 0.5f}, {0, 0, -1});
    m_core->GetSelectionManager()->Select(plane.get());
    CLitPropertyManager& manager = *m_core->GetPropertyManager();
    // Refreshes first, since the shown properties are those of the last refresh, and holds a
    // reference to what it returns.
    const auto getShown = [&] {
        manager.RefreshSelection();
        return LitRef(manager.GetShownProperties().Find<Number>(u"CuttingPlane.Offset"));
    };
    const auto getPlain = [&] {
        return dynamic_cast<const Number&>(*plane->GetPropertyById(IdOf(u"CuttingPlane.Offset")))
            .GetValue();
    };
    // Works on a clone, so the shown property stays as it is until the command has gone through
    // the manager, as one step of the history.
    const auto type = [&](float value) {
        const auto values = LitMake<CLitPropertySet>();
        values->AddProperty(LitClone(*getShown()));
        values->Find<Number>(u"CuttingPlane.Offset")->SetValue(value);
        const auto command = LitMake<CLitCmdChangePropertySet>(&manager);
        command->SetFromPropertySet(*values);
        m_core->GetCommandManager()->PushCommand(command);
    };
    EXPECT_EQ(getShown()->GetValue(), 0.5f);
    const float former = getPlain();
    type(0.25f);
    EXPECT_TRUE(plane->GetLocalFrame().GetOrigin().equals({0, 0, 0.25f}, 1e-6));
    EXPECT_TRUE(plane->GetLocalFrame().GetZAxis().equals({0, 0, -1}, 1e-6));
    EXPECT_EQ(getShown()->GetValue(), 0.25f);
    // From 0.5 down to 0.25 is a quarter forwards along a normal of -z, so the plain offset rises
    // where the shown one falls.
    EXPECT_NEAR(getPlain(), former + 0.25f, 1e-6);
    m_core->GetCommandManager()->Undo();
    EXPECT_EQ(getShown()->GetValue(), 0.5f);
    m_core->GetCommandManager()->Redo();
    EXPECT_EQ(getShown()->GetValue(), 0.25f);
}

TEST_F(LitCuttingPlaneTest, WhatHoldsForAllPlanesIsOfferedWhenAllAreSelected) {
    const auto first = AddPlane(*m_core, {}, {0, 0, 1}), second = AddPlane(*m_core, {}, {1, 0, 0});
    LitValue<CLitSelection> selection;
    // The first pass has one plane selected and the second has both, so the shared settings are
    // offered only in the second.
    for (const auto& plane : {first, second}) {
        selection->Add(plane.get());
        m_core->GetSelectionManager()->SetSelection(*selection);
        EXPECT_EQ(Offers(*first, u"CuttingPlane.SpaceFrontAlpha"), plane == second);
        EXPECT_EQ(Offers(*first, u"CuttingPlane.Capping.Color"), plane == second);
    }
    ChangeValue<CLitProp<bool>>(*first, u"CuttingPlane.Enable", false);
    EXPECT_TRUE(Offers(*first, u"CuttingPlane.Enable"));
    EXPECT_FALSE(Offers(*first, u"CuttingPlane.Depth"));
    // With the first plane switched off, selecting the second alone is enough to be offered the
    // shared settings.
    m_core->GetSelectionManager()->Select(second.get());
    EXPECT_TRUE(Offers(*second, u"CuttingPlane.SpaceFrontAlpha")) << "the only one that cuts";

    // Reaches the first plane too, although that one is off, so both still agree after the undo.
    ChangeValue<CLitPropUChar>(*second, u"CuttingPlane.SpaceFrontAlpha", 77);
    EXPECT_EQ(first->GetSettings().m_nFrontAlpha, 77) << "decides again once it is on";
    m_core->GetCommandManager()->Undo();
    EXPECT_EQ(first->GetSettings().m_nFrontAlpha, second->GetSettings().m_nFrontAlpha);

    const CLitColor former = first->GetSettings().m_cappingColor;
    ChangeValue<CLitPropColor>(*second, u"CuttingPlane.Capping.Color", CLitColor(0, 255, 0));
    EXPECT_EQ(first->GetSettings().m_cappingColor, former) << "each plane has its own";
}

TEST_F(LitCuttingPlaneTest, APlaneThatIsShownAgainDecidesNothingAnew) {
    const auto first = AddPlane(*m_core, {}, {0, 0, 1}), second = AddPlane(*m_core, {}, {1, 0, 0});
    const auto show = [&](std::int32_t mode) {
        const auto command = LitMake<CLitCmdChangeVisibility>(&GetManager());
        command->SetActorVisibility(first.get(), mode);
        m_core->GetCommandManager()->PushCommand(command);
    };
    // While hidden, the first plane keeps its own values, and the changes to the second pass it
    // by. Being shown makes it take over 77 and the light in the same step, so a single undo both
    // hides it and returns its alpha to 0.
    show(LIT_MODE_HIDDEN);
    ChangeValue<CLitPropUChar>(*second, u"CuttingPlane.SpaceFrontAlpha", 77);
    ChangeValue<CLitProp<bool>>(*second, u"CuttingPlane.Capping.Light", true);
    EXPECT_EQ(first->GetSettings().m_nFrontAlpha, 0);
    show(LIT_MODE_SHOWN);
    EXPECT_EQ(first->GetSettings().m_nFrontAlpha, 77);
    EXPECT_TRUE(first->GetSettings().m_bCappingLight);
    m_core->GetCommandManager()->Undo();
    EXPECT_EQ(first->GetSettings().m_nFrontAlpha, 0);
    EXPECT_FALSE(first->IsVisible());
    m_core->GetCommandManager()->Redo();
    EXPECT_EQ(first->GetSettings().m_nFrontAlpha, 77);
    EXPECT_TRUE(first->IsVisible());
}

// The hidden cube proves that only visible meshes are given a hatching: its plane stays at 1, the
// value that undo restores for the shown one.
TEST_F(LitCuttingPlaneTest, InitialHatchingReachesVisibleMeshesInOneStep) {
    const auto shown = AddCube(0), hidden = AddCube(9);
    AddCube(3);
    GetManager().SetActorVisibilityMode(hidden.get(), LIT_MODE_HIDDEN);
    const auto plane = AddPlane(*m_core, {}, {0, 0, 1});
    ChangeValue<CLitPropAction>(*plane, u"CuttingPlane.HatchInit", true);
    EXPECT_GE(shown->GetHatchPlane(), 3u);
    EXPECT_EQ(hidden->GetHatchPlane(), 1u);
    m_core->GetCommandManager()->Undo();
    EXPECT_EQ(shown->GetHatchPlane(), 1u);

    ChangeValue<CLitPropNumerical<std::uint32_t>>(*plane, u"CuttingPlane.HatchAngleInit", 2u);
    // 360 * sqrt(12 / 33) is about 217.09 and is cut to 217; times 2 that makes 434, and modulo
    // 360 it leaves 74.
    EXPECT_EQ(shown->GetHatchAngle(), std::uint32_t(360 * std::sqrt(12.0 / 33)) * 2 % 360);
    const std::uint32_t angle = shown->GetHatchAngle();
    m_core->GetCommandManager()->Undo();
    EXPECT_EQ(shown->GetHatchAngle(), 0u);
    m_core->GetCommandManager()->Redo();
    EXPECT_EQ(shown->GetHatchAngle(), angle);

    // A look at a view is no edit.
    const auto look = LitMake<CLitKCmdChangePropertyMap>(m_core.get());
    const auto other = LitMake<CLitPropNumerical<std::uint32_t>>(u"CuttingPlane.HatchAngleInit");
    other->SetValue(5);
    other->SetChanged(true);
    look->GetMap().SetProperty(plane.get(), other);
    const std::size_t steps = m_core->GetCommandManager()->GetDoneCount();
    // Applied directly and not pushed, so the count of done steps stays. By the formula above, 5
    // would give 217 * 5 % 360 = 5, so an angle of still 74 proves that the meshes weren't
    // touched.
    look->Apply();
    EXPECT_EQ(m_core->GetCommandManager()->GetDoneCount(), steps);
    EXPECT_EQ(shown->GetHatchAngle(), angle);
}

TEST_F(LitCuttingPlaneTest, ARemovedPartLeavesTheListAndReturnsWithUndo) {
    const auto kept = AddCube(0), removed = AddCube(3);
    const auto plane = AddPlane(*m_core, {}, {0, 0, 1});
    plane->SetActors({kept.get(), removed.get()});
    const auto command = LitMake<CLitCmdChangeActors>(m_core.get());
    command->RemoveActor(removed.get());
    m_core->GetCommandManager()->PushCommand(command);
    EXPECT_FALSE(plane->ContainsActor(removed.get()));
    EXPECT_FLOAT_EQ(MeasureLine(*plane), 8);
    m_core->GetCommandManager()->Undo();
    EXPECT_FLOAT_EQ(MeasureLine(*plane), 16);
}

// Once its only part is removed, the plane's list names nothing that exists. That must not be
// taken for a plane without a list, which would cut the cube at 3.
TEST_F(LitCuttingPlaneTest, APlaneForOnePartNeverCutsOthers) {
    const auto part = AddCube(0);
    AddCube(3);
    const auto plane = AddPlane(*m_core, {}, {0, 0, 1});
    plane->SetActors({part.get()});
    plane->CaptureNeutralSet();
    const auto command = LitMake<CLitCmdChangeActors>(m_core.get());
    command->RemoveActor(part.get());
    m_core->GetCommandManager()->PushCommand(command);
    EXPECT_EQ(MeasureLine(*plane), 0);

    const QTemporaryDir folder;
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, folder.filePath("plane.vrk"), {}));
    // The former document is kept alive, as its plane and its history are needed again below,
    // while the helpers already look at the opened one.
    const LitRef<CLitVornic> former =
        std::exchange(m_core, OpenDocument(folder.filePath("plane.vrk")));
    ASSERT_EQ(GetManager().GetCuttingPlanes().size(), 1u);
    EXPECT_EQ(MeasureLine(
                  dynamic_cast<CLitCuttingPlane&>(*GetManager().GetCuttingPlanes().front().get())),
              0);

    // Bringing the part back gives the plane in the former document something to cut again.
    former->GetCommandManager()->Undo();
    former->GetSceneManager()->GetSceneRoot();
    EXPECT_TRUE(plane->GetCuttingLine());
}

TEST_F(LitCuttingPlaneTest,
       TheThreeThatMadeRoomForAFourthComeBackWithUndoAndTheFileShowsWhatWasSeen) {
    AddCube(0);
    std::vector<CLitActor*> planes;
    for (int i = 0; i < 4; ++i) {
        const auto plane = AddPlane(*m_core, {0, 0, 0.1f * float(i)}, {0, 0, 1});
        plane->SetDisplayName(QString::number(i));
        plane->CaptureNeutralSet();
        // Raw pointers, which rely on the scene to keep the planes, because each returned
        // reference ends with its pass of the loop.
        planes.push_back(plane.get());
    }
    const auto getShown = [&] {
        QStringList names;
        for (const auto& plane : GetManager().GetCuttingPlanes())
            names << plane->GetDisplayName();
        return names.join(u' ').toStdString();
    };
    const auto show = [&](int plane, std::int32_t mode) {
        const auto command = LitMake<CLitCmdChangeVisibility>(&GetManager());
        command->SetActorVisibility(planes[std::size_t(plane)], mode);
        m_core->GetCommandManager()->PushCommand(command);
    };
    // Pushed commands bring planes 0 to 2 to the front of the test: three shown together is the
    // state that a fourth has to displace.
    show(3, LIT_MODE_HIDDEN);
    for (const int plane : {0, 1, 2})
        show(plane, LIT_MODE_SHOWN);
    ASSERT_EQ(getShown(), "0 1 2");
    show(3, LIT_MODE_SHOWN);
    // The fourth takes the place of all three and not just of one. This is one step, so one undo
    // brings the three back.
    EXPECT_EQ(getShown(), "3");
    m_core->GetCommandManager()->Undo();
    EXPECT_EQ(getShown(), "0 1 2");
    m_core->GetCommandManager()->Redo();
    EXPECT_EQ(getShown(), "3");
    show(0, LIT_MODE_SHOWN);
    // Listed in the order of the tree and not in the order of showing, as 3 was there first.
    EXPECT_EQ(getShown(), "0 3");

    // Not for a look alone.
    m_core->GetViewManager()->m_shownForLook.Keep(*m_core);
    const QTemporaryDir folder;
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, folder.filePath("planes.vrk"), {}));
    m_core = OpenDocument(folder.filePath("planes.vrk"));
    EXPECT_EQ(getShown(), "0 3");
}

// The group was added before the planes, so whatever moves into it comes earlier in the tree. That
// puts the second plane in front without any change of visibility.
TEST_F(LitCuttingPlaneTest, ShownOnesKeepTheOrderOfTheTreeWhenTheyAreMovedThere) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    GetScene().GetAssyRoot()->AddChild(group.get());
    const auto first = AddPlane(*m_core, {}, {0, 0, 1}), second = AddPlane(*m_core, {}, {0, 1, 0});
    const auto expectInFront = [this](const LitRef<CLitCuttingPlane>& plane) {
        ASSERT_EQ(GetManager().GetCuttingPlanes().size(), 2u);
        EXPECT_EQ(GetManager().GetCuttingPlanes().front().get(), plane.get());
    };
    expectInFront(first);
    const auto move = LitMake<CLitKCmdChangeAssy>(m_core.get());
    move->SetParent(second.get(), group.get());
    m_core->GetCommandManager()->PushCommand(move);
    expectInFront(second);
    m_core->GetCommandManager()->Undo();
    expectInFront(first);
}

// Showing all parts leaves planes hidden, since a plane that came back would cut into what was
// just asked for.
TEST_F(LitCuttingPlaneTest, ShowAllCutsNothingAway) {
    const auto part = AddCube(0);
    const auto plane = AddPlane(*m_core, {}, {0, 0, 1});
    GetManager().SetActorsVisibilityMode({part.get(), plane.get()}, LIT_MODE_HIDDEN);
    CLitUICommands(nullptr, m_core.get()).ShowAll();
    EXPECT_TRUE(part->IsVisible());
    EXPECT_FALSE(plane->IsVisible());
}

TEST_F(LitCuttingPlaneTest, ComesBackFromAFileWithItsListAlsoWhereThatNamesNothingYet) {
    const auto listed = AddCube(0);
    AddCube(3);
    const auto plane = AddPlane(*m_core, {0, 0, 0.5f}, {0, 0, 1});
    plane->SetActors({listed.get()});
    // A handle for a name that no part has yet. It has to survive in the list until such a part is
    // added at the end.
    plane->AddActorHandle(m_core->GetObjGlobalServer()->GetHandle("Late"));
    ChangeValue<CLitPropNumerical<std::uint32_t>>(*plane, u"CuttingPlane.Hatch", 33u);
    plane->CaptureNeutralSet();

    const QTemporaryDir folder;
    // The second file is written from the document read from the first, so anything lost in
    // loading or in saving again would show.
    for (const char* name : {"once.vrk", "twice.vrk"}) {
        ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, folder.filePath(name), {}));
        m_core = OpenDocument(folder.filePath(name));
    }
    EXPECT_EQ(ErrorsOf(*m_core), "");
    ASSERT_EQ(GetManager().GetCuttingPlanes().size(), 1u);
    auto& again = dynamic_cast<CLitCuttingPlane&>(*GetManager().GetCuttingPlanes().front().get());
    EXPECT_EQ(again.GetSettings().m_nHatch, 33u);
    EXPECT_EQ(again.GetLocalFrame().GetOrigin().z, 0.5f);
    EXPECT_NEAR(MeasureLine(again), 8, 1e-3);

    const auto late = AddPart(*m_core, *GetScene().GetAssyRoot(), "Late", "Late", 0);
    EXPECT_TRUE(again.ContainsActor(late.get()));
}

// The plane lists the root of its own document, and after merging that must not grow to mean the
// root of the receiving one. Its two cubes give 16; with the cube at 6 it would be 24.
TEST_F(LitCuttingPlaneTest, ThePlaneOfAWholeDocumentCutsNoneOfThoseThatThisOneIsMergedWith) {
    AddCube(0);
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    GetScene().GetAssyRoot()->AddChild(group.get());
    AddSolid(*m_core, MakeCubeCorners(), MakeScaled({1, 1, 1}, {3, 0, 0}), group.get());
    AddPlane(*m_core, {}, {0, 0, 1})->AddGroup(*GetScene().GetAssyRoot());
    const QTemporaryDir folder;
    const QString path = folder.filePath("cut.vrk");
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));

    m_core = MakeDocument();
    GetScene().CreateScene();
    AddCube(6);
    m_core->GetIOManager()->OpenModel(path);
    GetScene().UpdateScene();
    ASSERT_EQ(GetManager().GetCuttingPlanes().size(), 1u);
    EXPECT_FLOAT_EQ(
        MeasureLine(dynamic_cast<CLitCuttingPlane&>(*GetManager().GetCuttingPlanes()[0])), 16);
}

} // namespace

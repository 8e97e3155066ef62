/*
 * Checks where the target object of a scene is, what moves it and what it is attached to. It is
 * made by the first GetTargetObject, while Find only looks for it. The tests place it by an
 * automatic point, by an anchor that may be owned by a part, by picking a pivot or by applying a
 * view, and then compare its world position. Most publish the changes of the scene first. The last
 * test saves a product, refers to it from a second document and checks that the target object does
 * not come along.
 */
#include "engine/views/camera/LitTargetObject.h"

#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitProp.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/engine/viewport/ViewportFixture.h"

#include <QCursor>

namespace {

class LitTargetObjectTest : public ActorFixture {
protected:
    // Publishes before reading, so that a change of the target or of the part that owns it has
    // reached the world frame.
    sglVec3f GetPlace() {
        GetRoot().PublishChanges();
        return GetScene().GetTargetObject()->GetWorldFrame().GetOrigin();
    }
};

TEST_F(LitTargetObjectTest, FollowsThePointsThatTheUserTurnsAround) {
    // Find returns null here because nothing has asked for the target yet; the next line makes it,
    // and later calls return the same object.
    EXPECT_EQ(CLitTargetObject::Find(*m_core), nullptr);
    CLitTargetObject& target = *GetScene().GetTargetObject();
    EXPECT_EQ(CLitTargetObject::Find(*m_core), &target);
    EXPECT_EQ(GetScene().GetTargetObject(), &target);

    const sglVec3f point{1, 2, 3};
    target.SetTargetPointAuto(point);
    EXPECT_EQ(GetPlace(), point);
    // An author may have fixed it.
    const auto automatic = LitMake<CLitProp<bool>>(u"TargetDOF.AutoMode");
    // From here on the automatic point is ignored: the default point passed next must leave the
    // target at (1, 2, 3).
    target.SetAutoMode(automatic.get());
    target.SetTargetPointAuto({});
    EXPECT_EQ(GetPlace(), point);
    // The property that would be saved has to hold the same point as the scene shows.
    const CLitProperty* const saved =
        target.GetNeutralProperty(CLitPropAnchor::GetIDOf(CLitTargetObject::ANCHOR));
    EXPECT_EQ(dynamic_cast<const CLitPropAnchor&>(*saved).GetValue().GetOrigin(), point);
    // To look around is no edit.
    EXPECT_FALSE(m_core->GetCommandManager()->IsModified());
    EXPECT_FALSE(m_core->GetCommandManager()->CanUndo());
}

TEST_F(LitTargetObjectTest, RidesOnParts) {
    CLitTargetObject& target = *GetScene().GetTargetObject();
    const auto part = MakePart(MakeGeode({MakeTriangle()}));
    part->SetLocalFrame(At(10));
    GetRoot().PublishChanges();
    CLitAnchor3D handle;
    handle.m_nId = CLitTargetObject::ANCHOR;
    // Relative to the part that becomes the owner below: with the part at x = 10, (0, 0, 1) is
    // (10, 0, 1) in the world.
    handle.SetOrigin({0, 0, 1});
    handle.SetOwner(part.get());
    target.MoveAnchor(LitMake<CLitPropAnchor>(handle).get());
    EXPECT_EQ(GetPlace(), (sglVec3f{10, 0, 1}));
    part->SetLocalFrame(At(20));
    // Marks the part's location as changed before publishing. The target's anchor is not touched,
    // yet it has to arrive at (20, 0, 1).
    part->SetDirty(LIT_NODE_LOCATION);
    GetRoot().PublishChanges();
    EXPECT_EQ(GetPlace(), (sglVec3f{20, 0, 1}));
}

using LitTargetObjectDragTest = ViewportFixture;

TEST_F(LitTargetObjectDragTest, LeavesAMovedPartWithoutAJumpWhenAltIsHeld) {
    Show();
    const auto part = MakePart(MakeGeode({MakeTriangle()}));
    part->SetLocalFrame(At(10));
    GetRoot().PublishChanges();
    const auto handle = LitMake<CLitAnchor3D>();
    handle->m_nId = CLitTargetObject::ANCHOR;
    handle->SetOwner(part.get());
    handle->SetOrigin({0, 0, 1});
    CLitTargetObject& target = *GetScene().GetTargetObject();
    // OnAnchorDragEnd takes only the handle, so the viewport has to learn from a mouse event that
    // Alt is held.
    m_viewport->OnMouseMove({QPoint(), {}, Qt::AltModifier});
    target.OnAnchorDragEnd(handle.get());
    GetRoot().PublishChanges();
    const sglVec3f place = target.GetWorldFrame().GetOrigin();
    // The handle's (0, 0, 1) is relative to the part at x = 10. Dropping the owner without
    // converting the point would make the target jump to (0, 0, 1).
    EXPECT_TRUE(place.equals({10, 0, 1}, 1e-4)) << place;
}

TEST_F(LitTargetObjectDragTest, BeginsWhereTheUserHasTakenHoldOfTheModel) {
    const auto part = MakePart(MakeGeode({MakeTriangle()}));
    LitActorList taken;
    GetScene().TakeIn({part.get()}, taken);
    Show();
    CLitNavigator& navigator = *m_viewport->GetNavigator();
    navigator.PickPivot({WIDTH / 2 + 15, HEIGHT / 2 - 15});
    const std::optional<sglVec3f> pivot = navigator.GetLastPivot();
    // The pivot is dereferenced below, so a pick that hits nothing has to end the test here.
    ASSERT_TRUE(pivot);
    // In the middle of a picture nothing else tells it where it is.
    EXPECT_EQ(GetScene().GetTargetObject()->GetWorldFrame().GetOrigin(), *pivot);
}

TEST_F(LitTargetObjectDragTest, IsWhereItWasInEachViewThatShowsIt) {
    Show();
    CLitTargetObject& target = *GetScene().GetTargetObject();
    m_viewport->GetRenderer().m_effects.m_bDepthOfField = true;
    const CLitViewManager& views = *m_core->GetViewManager();
    std::vector<std::pair<LitRef<CLitView>, sglVec3f>> cases;
    for (const sglVec3f& point : {sglVec3f{1, 2, 3}, {4, 5, 6}}) {
        target.SetTargetPointAuto(point);
        // Each view is captured while the target is at its point, and the pair keeps both for the
        // comparison below.
        cases.emplace_back(views.CaptureView(*m_viewport, "View", false), point);
    }
    for (const auto& [view, point] : cases) {
        // The target was last at (4, 5, 6), so the first view has to take it back to (1, 2, 3) and
        // the second forward again.
        m_viewport->GetManager()->ApplyView(view.get());
        GetRoot().PublishChanges();
        EXPECT_EQ(target.GetWorldFrame().GetOrigin(), point);
    }
}

TEST_F(LitTargetObjectDragTest, AttachesToThePartUnderThePointerBesideACamera) {
    const auto part = MakePart(MakeGeode({MakeTriangle()}));
    const auto camera = LitMake<CLitCameraActor>(m_core.get());
    camera->SetVisibilityState(LIT_LIVING, false);
    GetRoot().AddChild(camera.get());
    LitActorList taken;
    GetScene().TakeIn({part.get(), camera.get()}, taken);
    Show();
    // The real pointer is moved, in screen coordinates, since the end of the drag is told no mouse
    // position. The handle starts without an owner, so the one found below comes from what lies
    // under the pointer.
    QCursor::setPos(m_window.mapToGlobal(QPoint(WIDTH / 2 + 15, HEIGHT / 2 - 15)));
    const auto handle = LitMake<CLitAnchor3D>();
    handle->m_nId = CLitTargetObject::ANCHOR;
    CLitTargetObject& target = *GetScene().GetTargetObject();
    target.OnAnchorDragEnd(handle.get());
    EXPECT_EQ(target.FindAnchor(CLitTargetObject::ANCHOR)->GetOwner(), part.get());
}

TEST(LitTargetObjectFileTest, AProductBringsNoneIntoAnotherDocument) {
    // Declared first and so destroyed last: the folder is deleted only after the file and the
    // documents declared below it are gone.
    const QTemporaryDir folder;
    const LitRef<CLitVornic> product = MakeDocument();
    product->GetSceneManager()->CreateScene();
    AddPart(*product, *product->GetSceneManager()->GetAssyRoot(), "gear", "Gear", 5);
    TakeInEverything(*product);
    // Called only for its effect, to make a target object that is saved with the product.
    product->GetSceneManager()->GetTargetObject();
    const QString path = folder.filePath("product.vrkXml");
    ASSERT_TRUE(product->GetIOManager()->SaveByExtension({}, path, {}));
    // Proves that the target is in the product's file; otherwise its absence from the handbook
    // would show nothing.
    EXPECT_TRUE(CLitTargetObject::Find(*OpenDocument(path)));

    QFile file(folder.filePath("handbook.vrkXml"));
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    // A group "g" that is an instance of the product, named relative to the folder that both files
    // share.
    file.write(R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable">)"
               R"(<CLitAssyRoot Ident="-1"><CLitAssyGroup Ident="g" )"
               R"(IsInstanceOf="product.vrkXml"/></CLitAssyRoot></Server></DocumentVRK>)");
    // Closing writes out what is still buffered, before the document is read through another
    // handle.
    file.close();
    const LitRef<CLitVornic> handbook = OpenDocument(file.fileName());
    // The gear shows that the product's content was really loaded under "g", so the missing target
    // is not due to a failed reference.
    ASSERT_TRUE(handbook->GetSceneManager()->FindNodeByPath("g.gear"));
    EXPECT_EQ(CLitTargetObject::Find(*handbook), nullptr);
    const auto removal = LitMake<CLitCmdChangeActors>(handbook.get());
    removal->RemoveActor(handbook->GetSceneManager()->FindNodeByPath("g"));
    EXPECT_TRUE(removal->HasMoves());
}

} // namespace

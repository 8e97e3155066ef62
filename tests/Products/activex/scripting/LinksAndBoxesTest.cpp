/*
 * Drives link labels and measuring boxes through script calls and real mouse input, then checks
 * the scene the calls leave behind. The fixture supplies what the script results don't tell: the
 * boxes found in the scene, the prompt of the active query, and clicks at the pixel where a point
 * in space is seen. Drawing a box is a dialogue with one query, so launches, clicks and aborts
 * must come in order. A query left active would be ended by the next launch instead of a new one
 * starting.
 */
#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/annotations/text/LitText.h"
#include "engine/measurements/distances/LitActorBBox.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/values/LitLink.h"
#include "tests/Products/activex/scripting/ScriptedParts.h"

#include <QApplication>
#include <QScopeGuard>

namespace {

class ScriptedAnnotations : public ScriptedParts {
protected:
    // Boxes keep the order in which the scene lists its actors. The tests take the last one for
    // the newest.
    std::vector<CLitActorBBox*> GetBoxes() {
        LitActorList actors;
        GetCore().GetSceneManager()->GetAllActors(actors);
        std::vector<CLitActorBBox*> boxes;
        for (CLitActor* const actor : actors)
            if (auto* const box = dynamic_cast<CLitActorBBox*>(actor)) boxes.push_back(box);
        return boxes;
    }
    // There must be a box already, since back() of an empty vector is undefined.
    sglVec3f GetSizeOfLast() { return GetBoxes().back()->GetWorldBound().GetSize(); }
    /// Moves the pointer to where the point is seen, and clicks.
    void ClickOn(const sglVec3f& point, const QString& key = {}) {
        // The projected point is rounded to a whole pixel, so a click can miss the exact point a
        // little. That is why drawn sizes are compared with a tolerance of 0.5.
        const sglVec2f seen = LitViewProjection::Of(&GetViewport())->Project(point);
        const QPoint pixel = QPointF(seen.x, seen.y).toPoint();
        const QPoint place = GetViewport().GetWindow()->mapToGlobal(pixel);
        QStringList actions{
            QStringLiteral("mousemove %1 %2 click 1").arg(place.x()).arg(place.y())};
        // The old click is read by front() before the new list replaces it, so the key is down
        // throughout the click.
        if (!key.isEmpty()) actions = {"keydown " + key, actions.front(), "keyup " + key};
        sendInput(m_frame, actions);
        // Input arrives through the event loop. Without this wait a test could go on before the
        // viewport has had the press.
        EXPECT_TRUE(waitFor([&] { return GetViewport().GetPressPoint() == pixel; }));
    }
    std::string GetPrompt() {
        const CLitQuery* const query = GetCore().GetQueryManager()->GetActiveQuery();
        return query ? query->m_strPrompt.toStdString() : "none";
    }
};

} // namespace

TEST_F(ScriptedAnnotations, links_come_as_texts_beside_their_parts) {
    const QString link = "view://Overview of all";
    const auto steps = CountSteps();
    EXPECT_TRUE(Call("AddLink", Named("P1#P4#"), link, true).toBool());
    EXPECT_EQ(CountSteps(), steps + 1);
    const std::string ofShaft = MembersIn(Call("GetLinks", Named("P4#")).toString());
    ASSERT_FALSE(ofShaft.empty());
    // A cast to a reference throws if the object is no text, so no null test is needed.
    const auto& text = dynamic_cast<CLitText&>(GetPart(QString::fromStdString(ofShaft)));
    EXPECT_EQ(text.GetTextString(), "Link Overview...");
    EXPECT_EQ(text.GetLink().m_strValue, link);
    ASSERT_EQ(text.GetAnchorCount(), 1u);
    const sglVec3f place = text.GetAnchorMap().begin()->second->GetWorldFrame().GetOrigin();
    EXPECT_LT((place - sglVec3f{5, 5, 5}).length(), 0.01f);
    // Names are separated by blanks, so a first blank right behind the shaft's label means that
    // another label follows, the one for P1.
    EXPECT_EQ(MembersIn(Call("GetAllLinks").toString()).find(' '), ofShaft.size());

    Call("Undo");
    EXPECT_EQ(MembersIn(Call("GetAllLinks").toString()), "");
    Call("Redo");
    EXPECT_EQ(MembersIn(Call("GetLinks", Named("P4#")).toString()), ofShaft);

    EXPECT_TRUE(Call("AddLink", Named(QString::fromStdString(ofShaft)), link, true).toBool());
    // An empty address is accepted but leaves no label, whereas an unknown part makes the call
    // fail.
    EXPECT_TRUE(Call("AddLink", Named("P3#"), "", true).toBool());
    EXPECT_EQ(MembersIn(Call("GetLinks", Named("P3#")).toString()), "");
    EXPECT_EQ(Call("GetLinks", Named("Nobody#")).toString(), "");
    EXPECT_FALSE(Call("AddLink", Named("Nobody#"), link, true).toBool());

    const auto view = GetCore().GetViewManager()->CaptureView(GetViewport(), "Top", false);
    GetCore().GetViewportManager()->GetViews().AddUnique(view);
    EXPECT_TRUE(Call("AddLink", Named("P3#"), "view://Top", true).toBool());
    view->SetDisplayName("Above");
    const CLitLink& toView =
        GetPart(QString::fromStdString(MembersIn(Call("GetLinks", Named("P3#")).toString())))
            .GetLink();
    EXPECT_EQ(GetCore().GetViewportManager()->LinkToViewName(toView).m_strValue, "view://Above");
}

TEST_F(ScriptedAnnotations, boxes_are_numbered_and_can_be_undone) {
    // The six numbers are two corners. Here they coincide, so no box is made and the result names
    // nothing.
    EXPECT_EQ(MembersIn(Call("CreateBBox", 1, 2, 3, 1, 2, 3).toString()), "");
    EXPECT_TRUE(GetBoxes().empty());
    m_api.m_bUseGUID = false;
    // Whatever other documents have had before.
    for (const char* const name : {"Box 1", "Box 2"})
        EXPECT_EQ(MembersIn(Call("CreateBBox", 0, 0, 0, 1, 2, 3).toString()), name);
    EXPECT_EQ(GetBoxes().front()->GetWorldBound().GetSize().z, 3);
    Call("Undo");
    EXPECT_EQ(GetBoxes().size(), 1u);
}

TEST_F(ScriptedAnnotations, the_user_draws_boxes) {
    // A double-click would move the camera.
    const int interval = QApplication::doubleClickInterval();
    // The interval belongs to the whole application. The guard puts it back even when an ASSERT
    // leaves the test early.
    const auto restore = qScopeGuard([=] { QApplication::setDoubleClickInterval(interval); });
    QApplication::setDoubleClickInterval(0);

    EXPECT_TRUE(Call("LaunchQueryBBox").toBool());
    EXPECT_EQ(GetPrompt(), "Pick a point");
    // A second launch while the query waits for a point ends the query.
    EXPECT_TRUE(Call("LaunchQueryBBox").toBool());
    EXPECT_EQ(GetPrompt(), "none");

    // Around a part
    Call("LaunchQueryBBox");
    const sglVec3f middle = GetPart("P4").GetWorldBound().GetCenter();
    ClickOn(middle, "alt");
    ASSERT_EQ(GetBoxes().size(), 1u);
    EXPECT_LT((GetBoxes().front()->GetWorldBound().max - sglVec3f{10, 10, 10}).length(), 0.1f);
    EXPECT_EQ(GetPrompt(), "none");

    // Between two points
    Call("LaunchQueryBBox");
    ClickOn({10, 5, 2});
    EXPECT_EQ(GetBoxes().size(), 1u);
    ClickOn({5, 5, 10});
    ASSERT_EQ(GetBoxes().size(), 2u);
    // From 10,5,2 to 5,5,10 the sides are 5, 0 and 8. A flat box is allowed, and just two equal
    // points are refused.
    EXPECT_LT((GetSizeOfLast() - sglVec3f{5, 0, 8}).length(), 0.5f);

    // Of no size
    Call("LaunchQueryBBox");
    ClickOn({10, 5, 2});
    ClickOn({10, 5, 2});
    EXPECT_EQ(GetBoxes().size(), 2u);
    EXPECT_EQ(GetPrompt(), "Pick a point");
    // The refused pair leaves the query waiting for a first point. Without the abort, the next
    // launch would switch it off.
    Call("AbortQueries");

    // Over a level rectangle, which Alt keeps level beside the part and in front of it
    const sglVec3f start{10, 5, 2};
    for (const sglVec3f& size : {sglVec3f{6, 4, 4}, {1, 2, 3}}) {
        Call("LaunchQueryBBox");
        ClickOn(start);
        // Both corners have the same height, so a third click is needed. With the size 6,4,4 the
        // clicks go to 10,5,2, then 16,9,2, then 16,9,6.
        ClickOn(start + sglVec3f{size.x, size.y, 0}, "alt");
        EXPECT_EQ(GetPrompt(), "Specify height");
        ClickOn(start + size);
        EXPECT_LT((GetSizeOfLast() - size).length(), 0.5f);
    }
    ASSERT_EQ(GetBoxes().size(), 4u);

    Call("LaunchQueryBBox");
    EXPECT_TRUE(Call("AbortQueries").toBool());
    EXPECT_EQ(GetPrompt(), "none");
    EXPECT_EQ(GetBoxes().size(), 4u);
}

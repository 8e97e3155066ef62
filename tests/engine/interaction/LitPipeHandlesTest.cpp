/*
 * Checks how the end of a flexible pipe is dragged by its handle: with Alt it is attached to the
 * part under the pointer and follows it, without Alt it stays free. The fixture builds the pipe
 * from a curve and gives each control point an anchor with the same number. The last test draws
 * outlines in the background and makes sure that a long drag doesn't keep other parts from getting
 * theirs.
 */
#include "engine/geometry/math/LitBezier.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "Fennix/property/LitPropEnum.h"
#include "sgl/geosets/sglMonoIndexedTriangleStripSet.h"
#include "tests/engine/interaction/SelectingFixture.h"
#include "tests/engine/scene/SlowMesh.h"

#include <QCursor>

#include <algorithm>
#include <array>
#include <mutex>

namespace {

/// A pipe from (-1.5, 0, 0) to (0, 0, 0), and a plate behind it to the right.
class PipeHandlesTest : public SelectingFixture {
protected:
    // The id of the last handle; ids run from 0 and are also the indices of the four control
    // points.
    static constexpr std::int32_t END = 3;

    void SetUp() override {
        SelectingFixture::SetUp();
        // A switch shared by the whole program, so TearDown has to turn it off again or it would
        // reach into later tests.
        CLitActor::AreFlexiblePartsOn() = true;
        CLitBezier line;
        line.SetControlPoints({{-1.5f, 0, 0}, {-1, 0, 0}, {-0.5f, 0, 0}, {0, 0, 0}});
        m_pipe = AddPart<CLitActorMesh>({line.BuildTube(0.1f, 8)});
        for (int id = 0; id <= END; ++id) {
            const auto handle = LitMake<CLitAnchor3D>();
            handle->m_nId = id;
            handle->SetOrigin(line.GetControlPoints()[std::size_t(id)]);
            m_pipe->AddAnchor(handle.get());
        }
        const auto type = LitMake<CLitPropEnum>(u"Actor.GeometryType");
        type->SetValue(std::uint32_t(LIT_GEOMETRY_PIPE));
        m_pipe->SetGeometryType(type.get());
        m_plate = AddPlate<CLitActorMesh>(1, 0.5f, -1);
        Show();
    }
    void TearDown() override {
        CLitActor::AreFlexiblePartsOn() = false;
        SelectingFixture::TearDown();
    }

    void DragEndTo(const QPoint& point, Qt::KeyboardModifiers keys) {
        Press(Pixel(0, 0));
        for (const QPoint& step : {(Pixel(0, 0) + point) / 2, point}) {
            // The real cursor is moved along with the event, so that both name the same place.
            QCursor::setPos(m_window.mapToGlobal(step));
            MoveTo(step, keys);
            m_viewport->RedrawNow();
        }
        Release(point, keys);
    }
    void MovePlate(float z) {
        // The plate's shape lies at a height of -1 in its own frame, so it ends up at z - 1.
        m_plate->SetLocalFrame(At(0, 0, z));
        GetRoot().PublishChanges();
    }
    sglVec3f GetEnd() const { return m_pipe->FindAnchor(END)->GetWorldFrame().GetOrigin(); }

    LitRef<CLitActorMesh> m_pipe;
    LitRef<CLitActorMesh> m_plate;
};

TEST_F(PipeHandlesTest, WithAltAnEndIsAttachedToAPartAndFollowsIt) {
    Click(Pixel(-1, 0));
    ASSERT_EQ(GetSelected(), Objects{m_pipe.get()});
    DragEndTo(Pixel(1, 0.5), Qt::AltModifier);
    EXPECT_EQ(m_pipe->FindAnchor(END)->GetOwner(), m_plate.get());
    EXPECT_TRUE(GetEnd().equals({1, 0.5f, -1}, 0.03)) << "on the plate, not on the pipe before it";
    // The shape of the pipe, not only its handle, has to reach down to the plate.
    EXPECT_LT(m_pipe->GetWorldBound().min.z, -0.95);

    MovePlate(-2);
    // Nobody drags here: the plate has gone to -2 - 1 = -3, and the attached end went with it.
    EXPECT_NEAR(GetEnd().z, -3, 1e-3);
    EXPECT_LT(m_pipe->GetWorldBound().min.z, -2.95);

    GetHistory().Undo();
    EXPECT_FALSE(m_pipe->FindAnchor(END)->GetOwner());
    EXPECT_TRUE(GetEnd().equals({0, 0, 0}, 1e-4));
    // The plate is again at -1; a pipe still attached would reach down there, while a detached one
    // stays near 0.
    MovePlate(0);
    EXPECT_GT(m_pipe->GetWorldBound().min.z, -0.2);
}

TEST_F(PipeHandlesTest, WithoutAltAnEndStaysFree) {
    Click(Pixel(-1, 0));
    DragEndTo(Pixel(1, 0.5), {});
    EXPECT_FALSE(m_pipe->FindAnchor(END)->GetOwner());
    EXPECT_TRUE(GetEnd().equals({1, 0.5f, 0}, 0.03));
}

TEST_F(PipeHandlesTest, OtherPartsGetTheirOutlinesDuringADrag) {
    const std::array parts{AddPlate<SlowMesh>(1, -0.5f, -1), AddPlate<SlowMesh>(1, 0, -1)};
    GetScene().UpdateScene();
    Click(Pixel(-1, 0));
    // Taken before outlines are asked for, so that the slow plates can't finish theirs until the
    // drag is under way.
    std::unique_lock gate(SlowMesh::s_gate);
    m_viewport->GetRenderer().ApplyRenderMode(LIT_RENDER_SMOOTH_OUTLINE);
    ASSERT_TRUE(GetScene().GetOutlineThread());

    Press(Pixel(0, 0));
    float y = 0;
    const auto drag = [&] {
        // Switches between 0.5 and 0, so that every call is a real move.
        MoveTo(Pixel(0.5, y = 0.5f - y));
        m_viewport->RedrawNow();
    };
    const auto isOutlined = [](const LitRef<SlowMesh>& part) {
        return part->IsOutlineBuilt() && part->IsOutlineAttached();
    };
    drag();
    EXPECT_TRUE(GetScene().GetOutlineThread());
    gate.unlock();
    // The drag goes on while waiting; otherwise the outlines could come in a pause and the test
    // would show nothing.
    EXPECT_TRUE(waitFor([&] {
        drag();
        return std::ranges::all_of(parts, isOutlined);
    }));
    // Each move takes the pipe's own outline away: it comes when the hand rests.
    EXPECT_TRUE(waitFor([&] { return m_pipe->IsOutlineBuilt(); }));
    Release(Pixel(0.5, y));
}

} // namespace

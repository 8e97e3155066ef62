/*
 * Times the life of a scene with 100000 parts, from making and naming to removal and destruction,
 * once in a single group and once in 500 nested ones. The time for making the parts is the unit
 * for the later steps, so it is measured first. The steps share one scene and build on each other:
 * names, registrations and places set in one are what the next ones look up or measure, so their
 * order can't be changed.
 */
#include "tests/engine/scene/ActorFixture.h"

#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/viewport/LitViewportManager.h"

#include <ctime>

namespace {

constexpr int PARTS = 100000;

/// The parameter is the number of groups, each within the one before, that share the parts.
class LitLargeTreeTest : public testing::TestWithParam<int>, protected ActorTools {
protected:
    /// The processor's time, which other programs take nothing from.
    template <class Work>
    static double Measure(Work work) {
        const std::clock_t start = std::clock();
        work();
        return double(std::clock() - start) / CLOCKS_PER_SEC;
    }

    /// Steps are measured by the time that it took to make the parts, whatever machine and build.
    /// One that grows with their square takes hundreds of that.
    template <class Work>
    void Expect(const char* step, double atMost, Work work) {
        // A ratio, not seconds: if the making took 2 s and a step 10 s, the result is 5.
        const double ratio = Measure(work) / m_fMaking;
        RecordProperty(step, std::to_string(ratio));
        EXPECT_LT(ratio, atMost) << step;
    }

    static void Place(CLitKAssyGroup& group, float x) {
        CLitLocation location;
        location.SetFrame(At(x), false);
        const auto property = LitMake<CLitPropLocation>(u"Actor.Location");
        property->SetValue(location);
        group.SetLocation(property.get());
    }

    /// What comes before a picture.
    CLitBBox Update() {
        GetScene().GetSceneRoot()->getBound();
        return m_core->GetViewportManager()->GetVisibleBox();
    }

    void BuildTree() {
        for (int i = 0; i < PARTS; ++i) {
            // With 500 groups a new one begins at every 200th part and goes into the one before;
            // with one group this happens just at part 0. The parameter has to divide PARTS, or
            // the remainder would open an extra group.
            if (i % (PARTS / GetParam()) == 0) {
                const auto group = LitMake<CLitKAssyGroup>(m_core.get());
                group->SetName(QStringLiteral("G"));
                (m_groups.empty() ? &GetRoot() : m_groups.back().get())->AddChild(group.get());
                m_groups.push_back(group);
            }
            m_groups.back()->AddChild(m_parts[i].get());
        }
    }

    // From the outermost to the innermost.
    std::vector<LitRef<CLitKAssyGroup>> m_groups;
    std::vector<LitRef<CLitActorMesh>> m_parts;
    // Zero until the making has been timed, and Expect divides by it.
    double m_fMaking = 0;
};

TEST_P(LitLargeTreeTest, NothingGrowsWithTheSquareAndWhatRestsCostsNothing) {
    CreateScene();
    m_core->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
    CLitObjGlobalServer& server = *GetRoot().GetServer();
    m_fMaking = Measure([&] {
        for (int i = 0; i < PARTS; ++i) {
            m_parts.push_back(LitMake<CLitActorMesh>(m_core.get()));
            m_parts.back()->SetGeode(MakeGeode({MakeTriangle()}).get());
        }
    });

    Expect("adding", 25, [&] { BuildTree(); });
    Expect("naming", 15, [&] {
        for (int i = 0; i < PARTS; ++i) {
            const QString name = QString::number(i);
            // Look-ups and renames alternate, so a table of names built anew for each look-up
            // would already cost the square. A failed ASSERT leaves just this lambda, and the
            // steps after it still run.
            ASSERT_FALSE(m_parts[i]->GetParent()->FindChild(name));
            m_parts[i]->SetName(name);
            m_parts[i]->SetDisplayName(name);
        }
    });
    Expect("registration", 15, [&] {
        for (const auto& part : m_parts) {
            server.RegisterObject({}, part.get());
            server.RegisterGeode(part->GetGeometryGeode());
        }
        LitActorList actors;
        GetScene().TakeIn({m_groups.front().get()}, actors);
    });
    Expect("notifications", 8, [&] { Update(); });
    Expect("look-up", 40, [&] {
        for (const auto& part : m_parts) {
            ASSERT_EQ(server.FindModifiable(part->GetIdent()), part.get());
            ASSERT_EQ(server.FindObject(part->GetName()), part.get());
            ASSERT_EQ(server.FindByDisplayName(part->GetName()), part.get());
            // No group is called "Elsewhere", so the part must be found by the end of the path
            // alone.
            ASSERT_EQ(server.FindBySuffix("Elsewhere.G." + part->GetName()), part.get());
        }
    });
    Expect("marks", 25, [&] {
        // Marking runs from the parts up to the outermost group, so each group meets a branch that
        // is already marked. Going through it again each time would, with 500 groups, visit 200 *
        // (1 + ... + 500), about 25 million parts.
        for (int i = PARTS; i-- > 0;)
            Place(*m_parts[i], float(i % 100));
        for (auto group = m_groups.rbegin(); group != m_groups.rend(); ++group)
            Place(**group, 1);
        // Each group shifts its content by 1, the farthest part stands at 99 and its triangle
        // reaches 1 further: 500 + 99 + 1 = 600, or 101 with one group.
        EXPECT_EQ(Update().max.x, float(GetParam() + 100));
    });
    Expect("bounds", 3, [&] {
        // The bound of an outer group includes the innermost, so the same limit holds at each
        // level.
        for (const auto& group : m_groups)
            ASSERT_EQ(group->GetWorldBound().max.x, float(GetParam() + 100));
    });

    // Were each part looked at in each frame, these would take forty times as long as the making.
    Expect("resting", 0.1, [&] {
        for (int frame = 0; frame < 2000; ++frame)
            Update();
    });
    Expect("one_part_moving", 15, [&] {
        for (int frame = 0; frame < 2000; ++frame) {
            // The highest index is 1999 * 47 = 93953, so the parts are within range and no part
            // moves twice.
            Place(*m_parts[frame * 47], -float(frame));
            Update();
        }
    });

    Expect("removal", 25, [&] {
        // Each name twice, far apart.
        for (int i = PARTS / 2; i < PARTS; ++i)
            m_parts[i]->SetName(m_parts[i - PARTS / 2]->GetName());
        // m_parts still holds the removed parts, which keeps their destruction out of this
        // measurement.
        for (int i = 0; i < PARTS / 2; ++i) {
            CLitActorMesh* const part = m_parts[i].get();
            GetScene().RemoveActor(part);
            m_core->GetViewportManager()->RemoveActorFromVisibilitySets(part);
            server.UnregisterGeode(part->GetGeometryGeode());
            part->GetParent()->RemoveChild(part);
        }
        Update();
    });
    Expect("destruction", 15, [&] {
        // Clearing the vectors gives up the test's own references, but the groups and the second
        // half of the parts are still in the tree. The core goes last, as the scene is reached
        // through it.
        m_parts.clear();
        m_groups.clear();
        m_core.reset();
    });
}

// Documents hold no more than 512 levels.
INSTANTIATE_TEST_SUITE_P(Levels, LitLargeTreeTest, testing::Values(1, 500),
                         testing::PrintToStringParamName());

} // namespace

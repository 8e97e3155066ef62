#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "gui/player/LitOGLWnd.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/samples/ChangedValues.h"
#include "tests/support/RealInput.h"

namespace {

/// Parts that are opaque, translucent, textured and, with the parameter, cut open, on a ground that
/// mirrors them, in a window of the player with its default settings.
class ViewportPicturesTest : public testing::TestWithParam<bool> {
protected:
    using Picture = std::vector<std::uint8_t>;
    struct Change {
        std::string name;
        LitRef<CLitProperty> own, other;
    };

    void SetUp() override {
        m_core = MakeDocument();
        m_core->GetSceneManager()->CreateScene();
        m_window.SetVornic(m_core.get());
        ASSERT_TRUE(m_window.Create());
        m_window.resize(200, 150);
        m_window.show();
        const auto add = [this](const sglVec3f& place, float size = 10) {
            return test::AddSolid(*m_core, test::MakeCubeCorners(),
                                  test::MakeScaled({size, size, size}, place));
        };
        m_part = add({});
        test::ChangeValue<CLitPropUChar>(*add({15, -15, 0}), u"Actor.Alpha", 100);
        test::ChangeValue<CLitPropPath>(*add({-25, 0, 0}), u"Texture.Map.Path",
                                        m_folder.filePath("Other.png"));
        const auto opened = add({25, 10, 0});
        if (GetParam()) test::AddPlane(*m_core, {25, 5, 0}, {1, 1, 0})->SetActors({opened.get()});
        m_core->GetSceneManager()->GetEnvironment()->SetGroundReflect(true);
        m_core->GetSceneManager()->UpdateScene();
        m_window.ShowDocument();
        m_window.GetViewport()->GetNavigator()->ZoomAll(*m_window.GetViewport()->GetCamera());
        m_window.GetViewport()->GetRenderer().m_switches.m_bCompassAllowed = false;
    }

    void Set(const LitRef<CLitProperty>& value) {
        const auto modifier = m_window.GetViewport()->FindModifier(value->GetID(), true);
        ASSERT_TRUE(modifier);
        modifier->Apply(LitClone(*value).get());
    }
    /// They are computed when they are first wanted.
    void ShowOutlines() {
        CLitRenderer& renderer = m_window.GetViewport()->GetRenderer();
        renderer.ApplyRenderMode(LIT_RENDER_SMOOTH_OUTLINE);
        EXPECT_TRUE(waitFor([&] {
            m_window.GetViewport()->RedrawNow(LIT_REDRAW_FULL);
            return m_part->IsOutlineAttached() && !m_core->GetSceneManager()->GetOutlineThread();
        }));
        renderer.ApplyRenderMode(LIT_RENDER_SMOOTH);
    }
    Picture Look() {
        CLitViewport& viewport = *m_window.GetViewport();
        viewport.RedrawNow(LIT_REDRAW_FULL);
        // Outlines may come after the first picture.
        if (m_core->GetSceneManager()->GetOutlineThread()) {
            EXPECT_TRUE(waitFor([&] { return !m_core->GetSceneManager()->GetOutlineThread(); }));
            viewport.RedrawNow(LIT_REDRAW_FULL);
        }
        const LitCurrentRC current(viewport.GetRenderContext());
        return viewport.GetRenderContext()
            ->GetFrameBuffer(LIT_BUFFER_SCENE)
            ->ReadPixels(LIT_ATTACH_COLOR, 3);
    }
    static int CountDifferences(const Picture& a, const Picture& b) {
        constexpr int NOISE = 12;
        if (a.size() != b.size()) return int(std::max(a.size(), b.size()));
        int count = 0;
        for (std::size_t i = 0; i < a.size(); ++i)
            count += std::abs(a[i] - b[i]) > NOISE;
        return count;
    }

    /// Each property that shows in the picture with another value, and each other render mode.
    std::vector<Change> ListChanges() {
        std::vector<Change> changes;
        std::vector<CLitProperty*> values;
        const LitRef<CLitPropertySet> present = m_window.GetViewport()->CreatePropertySet();
        present->GetProperties(values);
        for (CLitProperty* const value : values) {
            // It fades in over many frames.
            if (value->GetName() == u"Viewport.MotionBlur") continue;
            const std::string name = value->GetName().toStdString();
            if (const auto* const mode = dynamic_cast<const CLitPropEnum*>(value);
                mode && name == "Viewport.Render.Mode") {
                for (const std::int32_t other : MODES) {
                    const LitRef<CLitPropEnum> changed = LitClone(*mode);
                    changed->SetValue(std::uint32_t(other));
                    changes.push_back({name + ' ' + std::to_string(other), value, changed});
                }
            } else if (const LitRef<CLitProperty> other = m_others.MakeOther(*value)) {
                changes.push_back({name, value, other});
            }
        }
        return changes;
    }

    static constexpr std::int32_t MODES[] = {
        LIT_RENDER_SMOOTH_OUTLINE,     LIT_RENDER_TECHNICAL,          LIT_RENDER_FLAT_TECHNICAL,
        LIT_RENDER_SILHOUETTE,         LIT_RENDER_WIREFRAME,          LIT_RENDER_ILLUSTRATION,
        LIT_RENDER_COLOR_ILLUSTRATION, LIT_RENDER_PLAIN_ILLUSTRATION, LIT_RENDER_CUSTOM};
    const QTemporaryDir m_folder;
    const ChangedValues m_others{m_folder.path()};
    LitRef<CLitVornic> m_core;
    LitRef<CLitActorMesh> m_part;
    CLitOGLWnd m_window;
};

} // namespace

// Whatever was shown before, the same values give the same picture.
TEST_P(ViewportPicturesTest, depend_only_on_what_is_set) {
    ShowOutlines();
    const Picture plain = Look();
    std::vector<Change> changes = ListChanges();
    std::vector<Picture> alone;
    for (const Change& change : changes) {
        SCOPED_TRACE(change.name);
        Set(change.other);
        alone.push_back(Look());
        EXPECT_LT(CountDifferences(alone.back(), Look()), 10) << "the next frame differs";
        Set(change.own);
        EXPECT_LT(CountDifferences(plain, Look()), 10) << "it doesn't go";
    }
    // Two by two; all of them take minutes.
    const std::size_t step = qEnvironmentVariableIsSet("LIT_TEST_LONG") ? 1 : 31;
    CLitViewportManager& manager = *m_core->GetViewportManager();
    for (std::size_t i = 0; i < changes.size(); ++i)
        for (std::size_t j = i + 1; j < changes.size(); ++j) {
            const Change &first = changes[i], &second = changes[j];
            if (first.own == second.own || (i + j) % step) continue;
            SCOPED_TRACE(first.name + ", " + second.name);
            Set(first.other);
            Look();
            Set(second.other);
            const Picture both = Look();
            manager.SetActorVisibilityMode(m_part.get(), LIT_MODE_HIDDEN);
            EXPECT_GT(CountDifferences(both, Look()), 100) << "a part isn't seen";
            manager.SetActorVisibilityMode(m_part.get(), LIT_MODE_SHOWN);
            EXPECT_LT(CountDifferences(both, Look()), 10) << "a part that comes back differs";
            Set(first.own);
            EXPECT_LT(CountDifferences(alone[j], Look()), 10) << "the first leaves something";
            Set(first.other);
            EXPECT_LT(CountDifferences(both, Look()), 10) << "the order matters";
            Set(second.own);
            EXPECT_LT(CountDifferences(alone[i], Look()), 10) << "the second leaves something";
            Set(first.own);
            EXPECT_LT(CountDifferences(plain, Look()), 10) << "both leave something";
        }
}

INSTANTIATE_TEST_SUITE_P(WholeAndCutOpen, ViewportPicturesTest, testing::Bool());

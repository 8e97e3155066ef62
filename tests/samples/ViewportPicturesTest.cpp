/*
 * Checks that a picture of a document depends on the values set in its viewport and not on how
 * they came to be set. A helper type builds a small scene or opens a saved one in a player window,
 * waits for the outline worker and reads the pixels of the scene buffer. The parameterized test
 * changes viewport properties singly and in pairs and compares the result with earlier pictures,
 * fresh documents and reopened files. Two more tests cover parts that are unloaded and loaded
 * again, and the place of outlines on the edges of a part.
 */
#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "gui/player/LitOGLWnd.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/samples/ChangedValues.h"
#include "tests/support/RealInput.h"

namespace {

using Picture = std::vector<std::uint8_t>;

/// Parts that are opaque, translucent, textured, mirrored, hidden, behind others and, if it's asked
/// for, cut open, on a ground that mirrors them, in a window of the player with its default
/// settings.
class PicturedDocument {
public:
    /// The viewport has the start values before it shows anything.
    PicturedDocument(const QString& texture, bool cut,
                     std::initializer_list<LitRef<CLitProperty>> start = {}) {
        m_core->GetSceneManager()->CreateScene();
        m_window.SetVornic(m_core.get());
        EXPECT_TRUE(m_window.Create());
        m_window.resize(200, 150);
        const auto add = [this](const sglVec3f& place, const sglVec3f& size = {10, 10, 10}) {
            return test::AddSolid(*m_core, test::MakeCubeCorners(), test::MakeScaled(size, place));
        };
        m_part = add({});
        test::ChangeValue<CLitPropUChar>(*add({15, -15, 0}), u"Actor.Alpha", 100);
        test::ChangeValue<CLitPropPath>(*add({-25, 0, 0}), u"Texture.Map.Path", texture);
        // The negative X size turns the cube inside out, which makes this the mirrored part.
        add({0, 0, 18}, {-5, 5, 3});
        const auto opened = add({25, 10, 0});
        if (cut) test::AddPlane(*m_core, {25, 5, 0}, {1, 1, 0})->SetActors({opened.get()});
        GetManager().SetActorVisibilityMode(add({0, -25, 0}).get(), LIT_MODE_HIDDEN);
        m_core->GetSceneManager()->GetEnvironment()->SetGroundReflect(true);
        m_core->GetSceneManager()->UpdateScene();
        // Values are applied before the first paint. A picture from here can thus be compared with
        // one where the same values came after others had been drawn.
        for (const LitRef<CLitProperty>& value : start)
            Set(value);
        Show();
        CLitCamera& camera = *GetViewport().GetCamera();
        // The camera's Z axis points to the viewer, so this small cube lies behind m_part. The
        // corners of m_part are at most 17.3 from the origin, and those of this cube at most 3.5
        // from its own centre, so at a distance of 22 the two can't touch.
        m_covered = add(camera.GetFrame().GetZAxis().normalized() * -22.0f, {2, 2, 2});
        GetViewport().GetNavigator()->ZoomAll(camera);
    }
    /// One that was saved.
    explicit PicturedDocument(const QString& path) {
        // Here m_part and m_covered stay null. ShowOutlines reads m_part, so it needs a document
        // that was built by the other constructor.
        m_window.SetVornic(m_core.get());
        EXPECT_TRUE(m_window.Create());
        m_window.resize(200, 150);
        m_core->GetIOManager()->OpenModel(path);
        m_core->GetSceneManager()->UpdateScene();
        Show();
        GetViewport().GetNavigator()->ZoomAll(*GetViewport().GetCamera());
    }

    CLitViewport& GetViewport() { return *m_window.GetViewport(); }
    CLitViewportManager& GetManager() { return *m_core->GetViewportManager(); }

    void Set(const LitRef<CLitProperty>& value) {
        // The modifier gets a clone, so the caller's property can be used again for the next
        // picture or for another document. A failed ASSERT leaves only this function: the test
        // goes on, with the failure recorded.
        const auto modifier = GetViewport().FindModifier(value->GetID(), true);
        ASSERT_TRUE(modifier);
        modifier->Apply(LitClone(*value).get());
    }
    /// They are computed when they are first wanted.
    void ShowOutlines() {
        CLitRenderer& renderer = GetViewport().GetRenderer();
        // Drawing in an outline mode is what asks for the outlines, so the loop redraws until
        // m_part has its own and no worker is left. Then the renderer goes back to smooth, which
        // is the state the tests take as plain.
        renderer.ApplyRenderMode(LIT_RENDER_SMOOTH_OUTLINE);
        EXPECT_TRUE(waitFor([&] {
            GetViewport().RedrawNow(LIT_REDRAW_FULL);
            return m_part->IsOutlineAttached() && !m_core->GetSceneManager()->GetOutlineThread();
        }));
        renderer.ApplyRenderMode(LIT_RENDER_SMOOTH);
    }
    Picture Look() {
        GetViewport().RedrawNow(LIT_REDRAW_FULL);
        // Outlines may come after the first picture.
        if (m_core->GetSceneManager()->GetOutlineThread()) {
            // The first redraw may have started the worker. Once it has finished, a second redraw
            // is needed to bring its result into the buffer that is read below.
            WaitForOutlines();
            GetViewport().RedrawNow(LIT_REDRAW_FULL);
        }
        // Reading the frame buffer needs the viewport's context to be current, so this guard has
        // to live until ReadPixels has returned. The result has three bytes for a pixel.
        const LitCurrentRC current(GetViewport().GetRenderContext());
        return GetViewport()
            .GetRenderContext()
            ->GetFrameBuffer(LIT_BUFFER_SCENE)
            ->ReadPixels(LIT_ATTACH_COLOR, 3);
    }
    void WaitForOutlines() {
        EXPECT_TRUE(waitFor([&] { return !m_core->GetSceneManager()->GetOutlineThread(); }));
        runEvents(1); // The worker hands them over.
    }
    /// In a picture, whose rows begin at the bottom.
    std::size_t GetPlaceOf(const QPoint& pixel, const Picture& picture) {
        // The row length comes from the size of the picture, so padding at the end of rows would
        // be counted too. In a view of 200 by 150 without padding a row has 600 bytes, and the
        // pixel (10, 20) begins at (149 - 20) * 600 + 30 = 77430.
        const int height = GetViewport().GetSize().height();
        const std::size_t row = picture.size() / std::size_t(height);
        return std::size_t(height - 1 - pixel.y()) * row + 3 * std::size_t(pixel.x());
    }
    /// The middle of the part in front, where another one lies behind it.
    Picture LookAtMiddle() {
        const Picture whole = Look();
        // The origin is the centre of m_part. The loops copy the 10 by 10 pixels around it, 300
        // bytes in all, and there is no check of the bounds: the point must lie at least five
        // pixels inside the view.
        const sglVec2f middle = LitViewProjection::Of(&GetViewport())->Project({});
        Picture area;
        for (int y = -5; y < 5; ++y)
            for (int x = -5; x < 5; ++x) {
                const auto pixel =
                    whole.begin() +
                    std::ptrdiff_t(GetPlaceOf({int(middle.x) + x, int(middle.y) + y}, whole));
                area.insert(area.end(), pixel, pixel + 3);
            }
        return area;
    }

    // Members go in reverse order, so the window and the parts are released before this reference
    // to the document.
    const LitRef<CLitVornic> m_core = MakeDocument();
    LitRef<CLitActorMesh> m_part, m_covered;
    CLitOGLWnd m_window;

private:
    void Show() {
        m_window.show();
        m_window.ShowDocument();
        // The renderer's switches are touched and pictures are taken only after a first paint has
        // happened.
        EXPECT_TRUE(waitFor([&] { return GetViewport().WasPainted(); }));
        GetViewport().GetRenderer().m_switches.m_bCompassAllowed = false;
    }
};

/// Whether the document is cut open, and which share of the pairs is compared.
class ViewportPicturesTest : public testing::TestWithParam<std::tuple<bool, std::size_t>> {
public:
    // The work is dealt out by number modulo 12, so that the cases can run side by side. A case
    // with share 3 takes the numbers 3, 15, 27 and so on.
    static constexpr std::size_t SHARES = 12;

protected:
    // Setting other makes the change and setting own takes it back. Changes of the same property
    // share one own, by which the pair loop knows them.
    struct Change {
        std::string name;
        LitRef<CLitProperty> own, other;
    };

    static int CountDifferences(const Picture& a, const Picture& b) {
        // Counts colour bytes, not pixels: a pixel that changes in all three channels counts three
        // times. The bytes are widened to int before the subtraction, so it can't wrap. A pair of
        // 100 and 112 passes as noise, 100 and 113 counts.
        constexpr int NOISE = 12;
        // Pictures of unequal size count as wholly different.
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
        // The vector below holds bare pointers into this set. Each Change takes a reference of its
        // own, so its properties outlive the set.
        const LitRef<CLitPropertySet> present = m_document.GetViewport().CreatePropertySet();
        present->GetProperties(values);
        for (CLitProperty* const value : values) {
            // It fades in over many frames.
            if (value->GetName() == u"Viewport.MotionBlur") continue;
            const std::string name = value->GetName().toStdString();
            if (const auto* const mode = dynamic_cast<const CLitPropEnum*>(value);
                mode && name == "Viewport.Render.Mode") {
                // The mode gets one change for each entry of MODES, with the number in its name to
                // tell them apart in a failure. Other properties get one change, or none if
                // MakeOther finds no other value.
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

    // LIT_RENDER_SMOOTH is left out because the document is already in it when the changes are
    // listed, so it would be no change.
    static constexpr std::int32_t MODES[] = {LIT_RENDER_SMOOTH_OUTLINE,
                                             LIT_RENDER_TECHNICAL,
                                             LIT_RENDER_FLAT_TECHNICAL,
                                             LIT_RENDER_SILHOUETTE,
                                             LIT_RENDER_FLAT,
                                             LIT_RENDER_WIREFRAME,
                                             LIT_RENDER_POINTS,
                                             LIT_RENDER_ILLUSTRATION,
                                             LIT_RENDER_COLOR_ILLUSTRATION,
                                             LIT_RENDER_PLAIN_ILLUSTRATION,
                                             LIT_RENDER_CUSTOM};
    /// False where one looks through the faces.
    static bool IsFilled(const Change& change) {
        // A change of another property counts as filled, since the document then stays in smooth
        // mode. Of the modes, the three in LINES count as not filled.
        const auto* const mode = dynamic_cast<const CLitPropEnum*>(change.other.get());
        if (!mode || mode->GetName() != u"Viewport.Render.Mode") return true;
        constexpr std::int32_t LINES[] = {LIT_RENDER_SILHOUETTE, LIT_RENDER_WIREFRAME,
                                          LIT_RENDER_POINTS};
        return std::ranges::find(LINES, std::int32_t(mode->GetValue())) == std::end(LINES);
    }
    void Set(const LitRef<CLitProperty>& value) { m_document.Set(value); }
    Picture Look() { return m_document.Look(); }
    /// Of the document that was saved with one value and shows another.
    Picture LookAfterOpening(const LitRef<CLitProperty>& saved, const LitRef<CLitProperty>& shown) {
        constexpr const char* NAMES[] = {"Saved.vrk", "Saved.vrkXml", "Saved.vrkProj"};
        // The shares take turns with the file formats: 0, 3, 6 and 9 write the first, 1, 4, 7 and
        // 10 the second, the rest the third.
        const QString path = m_folder.filePath(NAMES[m_nShare % std::size(NAMES)]);
        CLitViewport& viewport = m_document.GetViewport();
        for (CLitActor* const part :
             m_document.m_core->GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY))
            part->CaptureNeutralSet();
        // The value to be saved is put in as the neutral one just for the time of saving. Then the
        // former one returns, so that m_document can be used for the next comparison.
        const LitRef<CLitProperty> former = viewport.GetNeutralProperty(saved->GetID());
        viewport.SetNeutralValue(saved.get());
        EXPECT_TRUE(m_document.m_core->GetIOManager()->SaveByExtension({}, path, {}));
        if (former) viewport.SetNeutralValue(former.get());
        PicturedDocument opened(path);
        // The shown value is set after opening and has to win over the one from the file. Two
        // files that differ only in the saved value must therefore give the same picture.
        opened.Set(shown);
        opened.WaitForOutlines();
        return opened.Look();
    }
    Picture LookFromStart(std::initializer_list<LitRef<CLitProperty>> start) {
        // Texture and cut are those of m_document, which leaves the start values as the only
        // intended difference.
        PicturedDocument fresh(m_folder.filePath("Other.png"), m_bCut, start);
        fresh.WaitForOutlines();
        return fresh.Look();
    }

    // The order of these members matters, as they are initialized from top to bottom: m_others and
    // m_document take paths inside m_folder, and m_document also reads m_bCut.
    const bool m_bCut = std::get<0>(GetParam());
    const std::size_t m_nShare = std::get<1>(GetParam());
    const QTemporaryDir m_folder;
    const ChangedValues m_others{m_folder.path()};
    PicturedDocument m_document{m_folder.filePath("Other.png"), m_bCut};
};

} // namespace

// Whatever was shown before, the same values give the same picture.
TEST_P(ViewportPicturesTest, depend_only_on_what_is_set) {
    // With the outlines computed beforehand, none can arrive between the plain picture and the
    // later ones that are compared with it.
    m_document.ShowOutlines();
    const Picture plain = Look();
    const std::vector<Change> changes = ListChanges();
    const auto isOurs = [this](std::size_t number) { return number % SHARES == m_nShare; };
    std::vector<Picture> alone(changes.size());
    const auto lookAt = [&](std::size_t i) {
        // An empty picture means that this change hasn't been looked at yet. The pair loop asks
        // for the same index many times, and only the first call draws anything.
        if (!alone[i].empty()) return;
        SCOPED_TRACE(changes[i].name);
        Set(changes[i].other);
        alone[i] = Look();
        // The same state is drawn a second time, which finds effects that build up from frame to
        // frame.
        EXPECT_LT(CountDifferences(alone[i], Look()), 10) << "the next frame differs";
        Set(changes[i].own);
        EXPECT_LT(CountDifferences(plain, Look()), 10) << "it doesn't go";
        // A pair may need a change that belongs to another share. Its picture is taken then, but
        // the slow checks with fresh documents are left to the case that owns it.
        if (!isOurs(i)) return;
        EXPECT_LT(CountDifferences(alone[i], LookFromStart({changes[i].other})), 10)
            << "it differs from the start";
        if (changes[i].own->GetName() != u"Viewport.Render.Mode") return;
        // Both values are shown from both files. For a mode this opens four documents: own and
        // other as the saved value, each with own and other as the shown one.
        for (const auto& shown : {changes[i].own, changes[i].other})
            EXPECT_LT(CountDifferences(LookAfterOpening(changes[i].own, shown),
                                       LookAfterOpening(changes[i].other, shown)),
                      10)
                << "it depends on what was saved";
    };
    for (std::size_t i = 0; i < changes.size(); ++i)
        if (isOurs(i)) lookAt(i);
    // Two by two; all of them take an hour.
    const std::size_t step = qEnvironmentVariableIsSet("LIT_TEST_LONG") ? 1 : 31;
    std::size_t pair = 0;
    CLitViewportManager& manager = m_document.GetManager();
    CLitActor* const part = m_document.m_part.get();
    CLitActor* const covered = m_document.m_covered.get();
    for (std::size_t i = 0; i < changes.size(); ++i)
        for (std::size_t j = i + 1; j < changes.size(); ++j) {
            const Change &first = changes[i], &second = changes[j];
            // Changes with the same own set the same property and can't hold together. The
            // conditions are tested from left to right, so pair counts only those that passed the
            // first two, which deals the chosen pairs evenly to the shares.
            if (first.own == second.own || (i + j) % step || !isOurs(++pair)) continue;
            lookAt(i);
            lookAt(j);
            SCOPED_TRACE(first.name + ", " + second.name);
            Set(first.other);
            // The first change has to be drawn before the second is set. Otherwise nothing of it
            // could be left behind for the comparison with a fresh document to find.
            Look();
            Set(second.other);
            const Picture both = Look();
            // Thin lines show the last digits of the camera's place, which turning it leaves.
            if (first.name != "Navigator.Camera.Vertical" || IsFilled(second)) {
                const Picture started = LookFromStart({first.other, second.other});
                EXPECT_LT(CountDifferences(both, started), 10) << "they differ from the start";
            }
            const Picture front = m_document.LookAtMiddle();
            // If the part in front hides what is behind it, taking the covered cube away changes
            // nothing in the middle. Modes that show only lines or points are exempt.
            manager.SetActorVisibilityMode(covered, LIT_MODE_HIDDEN);
            const Picture uncovered = m_document.LookAtMiddle();
            EXPECT_TRUE(!IsFilled(first) || !IsFilled(second) ||
                        CountDifferences(front, uncovered) < 10)
                << "what is behind shows";
            // The covered cube has to be back before the next whole picture is compared with both.
            manager.SetActorVisibilityMode(covered, LIT_MODE_SHOWN);
            manager.SetActorVisibilityMode(part, LIT_MODE_HIDDEN);
            // Of a part's points there are eight.
            EXPECT_GT(CountDifferences(both, Look()), 3) << "a part isn't seen";
            manager.SetActorVisibilityMode(part, LIT_MODE_SHOWN);
            EXPECT_LT(CountDifferences(both, Look()), 10) << "a part that comes back differs";
            // From here the two changes are taken back and set again crosswise. Without the first,
            // the picture must be that of the second alone. Setting the first again gives the
            // reverse order, second before first. Without the second, the first alone remains, and
            // at last the plain picture, from which the next pair starts.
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

// Two documents times twelve shares make 24 cases. The end of the range is exclusive, so the
// shares run from 0 to 11.
INSTANTIATE_TEST_SUITE_P(WholeAndCutOpen, ViewportPicturesTest,
                         testing::Combine(testing::Bool(), testing::Range<std::size_t>(
                                                               0, ViewportPicturesTest::SHARES)));

TEST(LatePicture, parts_that_are_loaded_again_look_as_before) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("parts.vrk");
    {
        // The inner block releases this document before its file is opened again below.
        const PicturedDocument made({}, false);
        for (CLitActor* const part :
             made.m_core->GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY))
            part->CaptureNeutralSet();
        ASSERT_TRUE(made.m_core->GetIOManager()->SaveByExtension({}, path, {}));
    }
    PicturedDocument document(path);
    CLitSceneManager& scene = *document.m_core->GetSceneManager();
    std::uint32_t style = 0;
    // The loop runs over a list of its own while the parts are being changed. The styles start at
    // 0 and begin again after LIT_RENDERING_SILHOUETTE, so the parts are drawn in different ways
    // at once.
    for (CLitActor* const part : LitActorList(scene.GetActors(LitActorCategory::LIT_GEOMETRY)))
        test::ChangeValue<CLitPropEnum>(*part, u"Actor.Rendering",
                                        style++ % (LIT_RENDERING_SILHOUETTE + 1));
    for (const std::int32_t mode :
         {LIT_RENDER_SMOOTH_OUTLINE, LIT_RENDER_COLOR_ILLUSTRATION, LIT_RENDER_CUSTOM}) {
        document.GetViewport().GetRenderer().ApplyRenderMode(mode);
        const auto look = [&document] {
            // The first picture makes the new mode ask for its outlines. Only the second one,
            // taken after the worker is done, is returned.
            document.Look();
            document.WaitForOutlines();
            return document.Look();
        };
        const Picture before = look();
        CLitLoadOnDemandManager& loader = *document.m_core->GetLoadOnDemandManager();
        loader.UnloadGroups({scene.GetAssyRoot()}, false);
        // Shows that unloading really took something out of the picture; without this the
        // comparison below could pass with nothing done.
        EXPECT_NE(before, look());
        loader.LoadGroups({scene.GetAssyRoot()});
        // Compared byte for byte, without the tolerance of CountDifferences.
        EXPECT_EQ(before, look()) << mode;
    }
}

TEST(OutlinedPicture, has_lines_on_the_edges_of_parts) {
    PicturedDocument document({}, false);
    // Without the mirroring ground there are no reflected edges that could be taken for lines at
    // the places tested below.
    document.m_core->GetSceneManager()->GetEnvironment()->SetGroundReflect(false);
    document.ShowOutlines();
    const Picture plain = document.Look();
    document.GetViewport().GetRenderer().ApplyRenderMode(LIT_RENDER_SMOOTH_OUTLINE);
    const Picture outlined = document.Look();
    const auto isLine = [&](const QPoint& pixel) {
        // Only the first colour byte of the pixel is compared, between the smooth picture and the
        // outlined one.
        const std::size_t at = document.GetPlaceOf(pixel, plain);
        return std::abs(plain[at] - outlined[at]) > 30;
    };
    // Of the part in front, the corner that is nearest to the viewer.
    const sglVec3f eye = document.GetViewport().GetCamera()->GetFrame().GetZAxis();
    // This is where the constructor puts its fifth part, which isn't cut open here.
    const sglVec3f middle{25, 10, 0};
    // The signs of X and Y follow the direction to the viewer. Z is fixed at the top, so the
    // camera has to look from above.
    const sglVec3f corner{std::copysign(10.0f, eye.x), std::copysign(10.0f, eye.y), 10};
    const auto project = [&](const sglVec3f& point) {
        const sglVec2f seen =
            LitViewProjection::Of(&document.GetViewport())->Project(middle + point);
        return QPointF(seen.x, seen.y);
    };
    for (int axis = 0; axis < 3; ++axis) {
        // Turning the sign of one coordinate leads along an edge to its other end: from (10, -10,
        // 10), axis 0 gives (-10, -10, 10). The three edges that meet in the near corner are thus
        // visited in turn.
        sglVec3f end = corner;
        end[axis] = -end[axis];
        const QPointF from = project(corner), way = project(end) - from;
        // One pixel long and square to the edge on the screen. An edge that runs by (30, 40) gives
        // (0.8, -0.6).
        const QPointF aside = QPointF(way.y(), -way.x()) / std::hypot(way.x(), way.y());
        for (const double share : {0.2, 0.35, 0.5}) {
            const QPointF on = from + way * share;
            // The line may be one pixel off to either side, as the projected point is rounded to
            // whole pixels.
            EXPECT_TRUE(isLine(on.toPoint()) || isLine((on + aside).toPoint()) ||
                        isLine((on - aside).toPoint()))
                << axis << ", " << share;
            // Four pixels away on both sides there must be no line, so a change of the whole face
            // can't pass for an outline.
            for (const int side : {-4, 4})
                EXPECT_FALSE(isLine((on + aside * side).toPoint())) << axis << ", " << share;
        }
    }
}

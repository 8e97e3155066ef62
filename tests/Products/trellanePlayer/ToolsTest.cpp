/*
 * Runs the player on a small known block and compares what its tools make with sizes worked out
 * from the block's own coordinates. The fixture writes the block to a file, opens it, sets the
 * camera and remembers the actors already there; whatever the scene holds beyond those counts as
 * made by a tool. Points are written in block coordinates and pass through the block's frame into
 * the world, then through the current camera to a pixel, so a camera change must come before the
 * clicks. Clicks go either through the real mouse or straight to the viewport's handlers, and a
 * measurement ends with a click on empty space that places its label.
 */
#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/annotations/curves/LitActorCurvePolyline.h"
#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/annotations/redlines/LitDrawRLCircle.h"
#include "engine/annotations/redlines/LitRLCircle.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/measurements/base/LitQuotation.h"
#include "engine/measurements/tools/LitQueryCreation.h"
#include "engine/paper/panels/LitPanel.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "gui/player/LitOGLWnd.h"
#include "Products/trellanePlayer/MainFrame.h"
#include "Products/trellanePlayer/TrellanePlayerApp.h"
#include "samples/sample/Workshop.h"
#include "tests/engine/settings/UserFolder.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/Products/trellanePlayer/RealUser.h"
#include "tests/support/RealInput.h"

#include <QAction>
#include <QApplication>
#include <QRegularExpression>
#include <QWindow>

#include <gtest/gtest.h>

namespace {

/// A place of the block that the user clicks on.
struct Aim {
    // In block coordinates, unscaled; FindPixel takes it to the screen.
    sglVec3f m_point;
    // Name of a key held down from before the click until the viewport has seen the press, such as
    // "alt"; null for none.
    const char* m_key = nullptr;
    bool m_bDoubleClick = false;
};

/// The block is 120 by 80 by 40 and stands on its origin. Its bore has the radius 15, and the
/// upright edge at the front right is chamfered by 20.
namespace block {
// Corners of the top face. B and C are the two ends of the chamfer, so they lie 20 * sqrt(2) =
// 28.28 apart, and from C to D it is 60 straight along Y.
const sglVec3f A{-60, -40, 40}, B{40, -40, 40}, C{60, -20, 40}, D{60, 40, 40};
const sglVec3f TOP{-35, 0, 40}, FRONT{-20, -40, 20}, CHAMFER{50, -30, 20}, FRONT_EDGE{-10, -40, 40};
// Behind and above the block as the fixture's camera sees it, so a click there meets no geometry.
// The tests use it to place labels and to click on nothing.
const sglVec3f BESIDE{-20, 70, 70};
// A point on the upper rim of the bore, with 0 degrees along X. The tests use multiples of 15
// degrees, the step between the 24 points of the circle in WriteBlock if these are spread evenly,
// so that a click meets a corner of the mesh and not the middle of a chord.
sglVec3f OnBore(float degrees) {
    return {15 * std::cos(degrees * PI / 180), 15 * std::sin(degrees * PI / 180), 40};
}
/// Two wires, 50 and 30 long.
const std::vector<sglVec3f> WIRES[] = {{{-50, -70, 0}, {-20, -70, 0}, {-20, -90, 0}},
                                       {{20, -70, 0}, {50, -70, 0}}};
} // namespace block

/// The parameter scales the block, which then is also turned and stands in a moved group.
class ToolsTest : public testing::TestWithParam<float> {
protected:
    // WriteBlock comes first for two reasons: the player opens its file, and it sets m_block,
    // which the camera lines below need.
    void SetUp() override {
        ASSERT_TRUE(WriteBlock(m_folder.filePath("block.vrk")));
        ASSERT_TRUE(m_player.InitInstance({m_folder.filePath("block.vrk")}));
        ASSERT_TRUE(showActive(GetFrame()));
        ASSERT_TRUE(waitFor([this] { return GetFrame().GetView() && GetViewport().WasPainted(); }));
        // The camera must not still be gliding when FindPixel projects through it.
        GetCore().GetViewportManager()->SetCameraSmoothTime(0);
        const sglVec3f target = m_block.PointToGlobal({0, -10, 20});
        // The eye stands at target - view and looks along view, from the front, the right and
        // above. As the vector is scaled with the block, the block fills the same part of the
        // window for both parameters. The up direction is the block's Z axis made perpendicular to
        // the view by the two cross products.
        const sglVec3f view = m_block.VectorToGlobal({-110, 200, -200});
        GetViewport().GetNavigator()->OrientCamera(target - view, view,
                                                   view.cross(m_block.GetZAxis()).cross(view), 1);
        // Taken last, when the document is loaded, or the block and the wires would count as made
        // by the tools.
        m_original = GetActors();
    }
    void TearDown() override {
        // The mode is static and outlives the player, so a test that ends in chain mode would
        // otherwise change the measurements of the next one.
        CLitQueryLinked::s_nGlobalMode = MeasurementMode::Off;
        // Lets go of the actors before the program that they belong to ends.
        m_original.clear();
        m_player.ExitInstance();
    }

    // Builds the document in a core of its own, separate from the player's, and returns whether it
    // could be saved. On the way it sets m_block to the frame of the part within its group.
    bool WriteBlock(const QString& path) {
        const LitRef<CLitVornic> core = MakeDocument();
        CLitSceneManager& scene = *core->GetSceneManager();
        scene.CreateScene();
        CLitFrame group, part;
        // With the parameter 1 both frames keep their defaults, so that block and world
        // coordinates agree. Otherwise the part's X and Y axes, which are perpendicular and of
        // length one before the factor, carry the scale.
        if (GetParam() != 1) {
            group.SetOrigin({30, -20, 10});
            part.SetFromXAndYAxes({}, sglVec3f{0.8f, 0.6f, 0} * GetParam(),
                                  sglVec3f{-0.48f, 0.64f, 0.6f} * GetParam(), false);
            sglMatrixf matrix = part.GetMatrix();
            // Gives the Z axis the same length as X and Y, whatever length it had, so that the
            // scale is uniform and a single factor turns block lengths into world lengths. The
            // matrix is a copy, so the frame being read doesn't change during the loop.
            for (int i = 0; i < 3; ++i)
                matrix[8 + i] = part.GetZAxis().normalized()[i] * GetParam();
            part.SetMatrix(matrix);
        }
        // Must be set before AddWire, which puts its points into the world with it.
        m_block.SetMoved(part, group.GetMatrix());
        Workshop workshop(*core);
        const auto assembly = workshop.AddGroup(*scene.GetAssyRoot(), "Group", group.GetMatrix());
        const Mesh mesh = Extrude({{-60, -40}, {40, -40}, {60, -20}, {60, 40}, {-60, 40}},
                                  {MakeCircle(15, 24)}, 0, 40);
        workshop.AddPart(*assembly, "Bearing block",
                         workshop.MakeShape("Block", mesh, {0.7f, 0.7f, 0.8f, 0.4f}, {}),
                         part.GetMatrix());
        LitActorList taken;
        scene.TakeIn({assembly.get()}, taken);
        for (const auto& points : block::WIRES)
            AddWire(*core, points);
        core->GetIOManager()->SetIOCompressionBits(32); // keeps the vertices exact
        return core->GetIOManager()->SaveByExtension({}, path, {});
    }
    // The wire hangs directly under the root and not in the block's group. Its anchors therefore
    // get world coordinates, with the block's turn and scale already worked in.
    void AddWire(CLitVornic& core, const std::vector<sglVec3f>& points) {
        const auto wire = LitMake<CLitActorCurvePolyline>(&core);
        wire->SetName(QStringLiteral("Wire%1").arg(points.size()));
        GiveDrawable(*wire, *LitMake<CLitDrawPolyline>());
        core.GetSceneManager()->GetAssyRoot()->AddChild(wire.get());
        for (const sglVec3f& point : points) {
            const auto anchor = LitMake<CLitAnchor3D>();
            // The count before adding, so the anchors are numbered 0, 1, 2 in the order of the
            // points.
            anchor->m_nId = std::int32_t(wire->GetAnchorCount());
            anchor->SetOrigin(m_block.PointToGlobal(point));
            wire->AddAnchor(anchor.get());
        }
        // Needs all anchors in place, as the curve is made from them.
        wire->UpdateFromAnchors();
        wire->CaptureNeutralSet();
        LitActorList taken;
        core.GetSceneManager()->TakeIn({wire.get()}, taken);
    }

    CMainFrame& GetFrame() { return *m_player.GetMainFrame(); }
    CLitVornic& GetCore() { return *GetFrame().GetVornic(); }
    CLitViewport& GetViewport() { return *GetFrame().GetView()->GetViewport(); }
    // Null when no tool is active; many tests check just that.
    CLitQuery* GetTool() { return GetCore().GetQueryManager()->GetActiveQuery(); }
    // Running the command of an active tool or mode again switches it off, which the tests use to
    // clean up. A failed ASSERT_TRUE leaves only this method, and the calling test goes on.
    void Run(int command) { ASSERT_TRUE(GetFrame().GetCommands().Run(command)) << command; }
    // Refreshes the action first, since its check mark is otherwise only as new as the last
    // update.
    bool IsChecked(int command) {
        QAction& action = *GetFrame().GetCommands().GetAction(command);
        GetFrame().GetCommands().UpdateState(action);
        return action.isChecked();
    }

    // Returns owning references, so an actor in m_original stays alive even when it is deleted
    // from the scene, and its address can't be taken by a new actor that GetMade would then
    // overlook.
    std::vector<LitRef<CLitActor>> GetActors() {
        std::vector<LitRef<CLitActor>> actors;
        std::vector<CLitAssyNode*> nodes;
        GetCore().GetSceneManager()->GetAssyRoot()->CollectNodes(nodes);
        for (CLitAssyNode* const node : nodes)
            if (node->AsActor()) actors.emplace_back(node->AsActor());
        return actors;
    }
    /// What the tools have made, in that order.
    template <class Actor = CLitActor>
    std::vector<Actor*> GetMade() {
        // An actor is new if m_original doesn't hold the same pointer; those of another type than
        // Actor are left out. The pointers returned don't own anything, so ask again after an undo
        // or a deletion.
        std::vector<Actor*> made;
        for (const LitRef<CLitActor>& actor : GetActors())
            if (std::ranges::find(m_original, actor) == m_original.end())
                if (auto* const wanted = dynamic_cast<Actor*>(actor.get())) made.push_back(wanted);
        return made;
    }
    /// The numbers that a label shows.
    static std::vector<double> Read(const CLitText& text) {
        // Takes only numbers with a decimal point: "Total length = 80.00" gives 80, while a text
        // with whole numbers alone gives an empty list.
        static const QRegularExpression s_number(R"(-?\d+\.\d+)");
        std::vector<double> numbers;
        for (const auto& match : s_number.globalMatch(text.GetDrawText()->GetDisplayedText()))
            numbers.push_back(match.captured().toDouble());
        return numbers;
    }
    // Five decimals round by at most 0.000005, which leaves room for checking against a tolerance
    // of 1e-4.
    void ShowFiveDecimals() {
        CLitKUnitManager& units = *GetCore().GetUnitManager();
        CLitUnit length = units.GetLengthUnit(), angle = units.GetAngleUnit();
        length.m_nPrecision = angle.m_nPrecision = 5;
        units.SetLengthUnit(length);
        units.SetAngleUnit(angle);
    }

    QPoint FindPixel(const sglVec3f& point) {
        // Uses the camera as it is now. The result is moved by one pixel to the right and one up
        // and then rounded: a point seen at 100.4, 50.6 becomes the pixel 101, 50. A tool that
        // doesn't snap to a corner or an edge therefore measures slightly beside the point.
        const sglVec2f seen =
            LitViewProjection::Of(&GetViewport())->Project(m_block.PointToGlobal(point));
        // Nobody hits a point exactly.
        return QPointF(seen.x + 1, seen.y - 1).toPoint();
    }
    /// With the real mouse; returns when the program has seen the click.
    void Click(RealUser& user, const Aim& aim) {
        // Keeps two positions: the one on the screen steers the mouse, the one in the view is
        // later compared with the press that the viewport reports.
        const auto [pixel, place] = user.See([&] {
            const QPoint inView = FindPixel(aim.m_point);
            return std::pair(inView, GetViewport().GetWindow()->mapToGlobal(inView));
        });
        if (aim.m_key) user.Do({QStringLiteral("keydown %1").arg(aim.m_key)});
        // Goes to the pixel on the left and then one step to the right, so that the pointer really
        // moves even if it was already on the target.
        user.Do({QStringLiteral("mousemove %1 %2").arg(place.x() - 1).arg(place.y()),
                 "mousemove_relative 1 0"});
        user.TakePicture("preview");
        // However long a busy machine takes.
        user.See([&] {
            // With 60 seconds, two clicks 60 ms apart count as a double click even if the program
            // stalls between them. A single click gets the usual interval back, or it could be
            // joined with the click before it.
            QApplication::setDoubleClickInterval(aim.m_bDoubleClick ? 60'000 : m_nClickInterval);
        });
        user.Do({aim.m_bDoubleClick ? "click --repeat 2 --delay 60 1" : "click 1"});
        EXPECT_TRUE(user.WaitUntil([&] { return GetViewport().GetPressPoint() == pixel; }));
        // Released only after the wait, so that the key is still down when the program handles the
        // press.
        if (aim.m_key) user.Do({QStringLiteral("keyup %1").arg(aim.m_key)});
    }
    /// Without a move before it.
    void Press(const sglVec3f& point, Qt::KeyboardModifiers keys = {}) {
        // Calls the handlers directly, so everything has happened on return and no waiting is
        // needed. The buttons are those still held: the left one on the press, none on the
        // release.
        GetViewport().OnLButtonDown({FindPixel(point), Qt::LeftButton, keys});
        GetViewport().OnLButtonUp({FindPixel(point), Qt::NoButton, keys});
    }
    void ExpectNear(const sglVec3f& seen, const sglVec3f& wanted, float tolerance = 1e-3f) {
        EXPECT_LT(seen.distance(wanted), tolerance) << seen.x << ' ' << seen.y << ' ' << seen.z;
    }

    // Read before a Click can change the interval.
    const int m_nClickInterval = QApplication::doubleClickInterval();
    // Declared before m_player, like the folder below it: members are destroyed in reverse order,
    // so both outlive the program that uses them.
    UserFolder m_user;
    QTemporaryDir m_folder;
    CtrellanePlayerApp m_player;
    // The block's frame in the world, including its scale. PointToGlobal takes the coordinates
    // used in the tests to the place where the block stands.
    CLitFrame m_block;
    // What the document held before the tools were used. A test that adds something itself must
    // take this list anew, as the one with the panel does.
    std::vector<LitRef<CLitActor>> m_original;
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Scales, ToolsTest, testing::Values(1.0f, 1.5f));

// Works through the menu with real mouse and keys. A case starts from an empty list of made actors
// and must be gone after a single Ctrl+Z, however many clicks it took.
TEST_P(ToolsTest, MeasureWithTheMouseAndUndoEachWithOneKey) {
    using namespace block;
    // A circle recognised from the mesh may be off by a thousandth of its radius: 0.015 at scale 1
    // and 0.0225 at 1.5. The error doubles for a diameter and grows by 2 * PI for a circumference,
    // hence the factors in the table.
    const double s = GetParam(), exact = 1e-4, recognised = 1e-3 * 15 * s;
    // The coordinates tool shows the place in the world, so the expected values have to take in
    // the block's turn and shift.
    const sglVec3f corner = m_block.PointToGlobal(C);
    const struct {
        const char* caption;
        // The clicks in order, without the last one that places the label. For an arc, the first
        // two are its ends and the third tells the side: 0, 90 and 45 degrees give the quarter of
        // 7.5 * PI, but 0, 90 and 180 the other three quarters, 22.5 * PI. For an angle, the first
        // is the vertex: at C, the directions to B and D enclose 135 degrees. Alt on the bore
        // stands for the whole circle or its centre, so from there to D it is hypot(60, 40) =
        // 72.11.
        std::vector<Aim> aims;
        const char* name;
        // The numbers with decimals in the label, in reading order. Lengths grow with the scale,
        // angles don't. An empty list means that no such number may appear.
        std::vector<double> values;
        double tolerance;
    } cases[] = {
        {"Label", {{TOP}}, "Label Bearing ...", {}, 0},
        {"GDT", {{A}}, "GDT", {}, 0},
        {"Coordinates", {{C}}, "Label 1", {corner.x, corner.y, corner.z}, exact},
        {"Linear Length", {{FRONT_EDGE}}, "Length 1", {100 * s}, exact},
        {"Curve Length", {{{-35, -70, 0}}}, "Label 1", {50 * s}, exact},
        {"Arc Length", {{OnBore(0)}, {OnBore(90)}, {OnBore(45)}}, "Length 1", {7.5 * PI * s}, 1e-3},
        {"Arc Length",
         {{OnBore(0)}, {OnBore(90)}, {OnBore(180)}},
         "Length 1",
         {22.5 * PI * s},
         1e-3},
        {"Arc Length", {{OnBore(120), "alt"}}, "Length 1", {30 * PI * s}, 2 * PI * recognised},
        {"Diameter", {{OnBore(120)}}, "Diameter 1", {30 * s}, 2 * recognised},
        {"Radius", {{OnBore(120)}}, "Radius 1", {15 * s}, recognised},
        {"Diameter from 3 Points",
         {{OnBore(0)}, {OnBore(90)}, {OnBore(180)}},
         "Diameter 1",
         {30 * s},
         exact},
        {"Radius from 3 Points",
         {{OnBore(0)}, {OnBore(90)}, {OnBore(180)}},
         "Radius 1",
         {15 * s},
         exact},
        {"Distance Between 2 Points", {{B}, {C}}, "Linear 1", {20 * std::sqrt(2) * s}, exact},
        {"Distance Between 2 Points",
         {{OnBore(120), "alt"}, {D}},
         "Linear 1",
         {std::hypot(60, 40) * s},
         recognised},
        {"Distance Between Line and Point", {{FRONT_EDGE}, {D}}, "Line-Point 1", {80 * s}, exact},
        {"Distance Between Plane and Point", {{FRONT}, {C}}, "Plane-Point 1", {20 * s}, exact},
        {"Distance Between Plane and Point",
         {{FRONT, nullptr, true}, {C}},
         "Plane-Point 1",
         {20 * s},
         exact},
        {"Distance/Angle Between 2 Planes", {{FRONT}, {CHAMFER}}, "Angle 1", {135}, exact},
        {"Distance/Angle Between 2 Planes", {{TOP}, {{35, 10, 40}}}, "Linear 1", {0}, exact},
        {"Angle", {{C}, {B}, {D}}, "Angle 1", {135}, exact},
    };
    ShowFiveDecimals();
    RealUser::Run([&](RealUser& user) {
        for (const auto& c : cases) {
            SCOPED_TRACE(c.caption);
            // The submenu follows from the row's index: the first three rows are annotations, the
            // others measurements. A new annotation must go in front and the 3 must grow with it.
            ASSERT_TRUE(
                user.Choose({"Tools", &c - cases < 3 ? "Annotation" : "Measurement", c.caption}));
            ASSERT_TRUE(user.WaitUntil([&] { return GetTool(); }));
            for (const Aim& aim : c.aims)
                Click(user, aim);
            Click(user, {BESIDE});
            user.See([&] {
                // Set again because gtest keeps its traces per thread, and the outer one would be
                // lacking if this runs in another.
                SCOPED_TRACE(c.caption);
                const std::vector<CLitText*> made = GetMade<CLitText>();
                ASSERT_EQ(made.size(), 1u);
                EXPECT_EQ(made[0]->GetDisplayName(), c.name);
                // The first anchor must be tied to an actor and not just lie in space.
                EXPECT_TRUE(made[0]->FindAnchor(0)->GetOwner());
                const std::vector<double> values = Read(*made[0]);
                ASSERT_EQ(values.size(), c.values.size());
                for (std::size_t i = 0; i < values.size(); ++i)
                    EXPECT_NEAR(values[i], c.values[i], c.tolerance);
            });
            user.Do({"key Escape"});
            // The tool must have ended before Ctrl+Z, so that the key takes back the finished
            // label.
            ASSERT_TRUE(user.WaitUntil([&] { return !GetTool(); }));
            user.TakePicture("made");
            user.Do({"key ctrl+z"});
            // Waits for the empty scene, on which the next case relies for its single label and
            // for names that begin again at 1.
            ASSERT_TRUE(user.WaitUntil([&] { return GetMade().empty(); }));
        }
    });
}

// Hovers after the one click that picks the curve. The preview must already carry the length of
// 50, times the scale, though nothing has been placed.
TEST_P(ToolsTest, TheLengthOfACurveIsReadBeforeItsLabelIsPlaced) {
    Run(COMMAND_CURVE_LENGTH);
    Press({-35, -70, 0});
    const LitPick pick{{FindPixel(block::BESIDE), Qt::NoButton, {}},
                       GetViewport(),
                       GetViewport().GetRenderer().GetDC()};
    // Must stay in scope as long as label is used, which points into it.
    const CLitQuery::Preview preview = GetTool()->OnHover(pick);
    const auto* const label = dynamic_cast<const CLitText*>(preview.get());
    ASSERT_TRUE(label);
    const std::vector<double> values = Read(*label);
    ASSERT_EQ(values.size(), 1u) << label->GetTextString().toStdString();
    EXPECT_NEAR(values[0], 50 * GetParam(), 0.01);
}

TEST_P(ToolsTest, ChainsAndFansGoOnFromTheLastMeasurement) {
    using namespace block;
    const struct {
        int mode;
        Qt::KeyboardModifiers keys;
        // Where the second measurement must begin, or empty if the click on C has to be a fresh
        // first point. Ctrl chains and Shift fans while no mode is on; with the chain mode already
        // on, Ctrl suspends it.
        std::optional<sglVec3f> start;
    } cases[] = {{COMMAND_CHAIN_MODE, {}, B},
                 {COMMAND_FAN_MODE, {}, A},
                 {0, Qt::ControlModifier, B},
                 {0, Qt::ShiftModifier, A},
                 {COMMAND_CHAIN_MODE, Qt::ControlModifier, {}},
                 {0, {}, {}}};
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        if (c.mode) Run(c.mode);
        Run(COMMAND_BETWEEN_POINTS);
        // A is clicked twice, and the repeated click must not count as the second point, or the
        // distance would not run to B.
        for (const sglVec3f& point : {A, A, B, BESIDE})
            Press(point);
        // A point that was only taken over goes with the key.
        GetViewport().OnMouseMove({FindPixel(D), Qt::NoButton, Qt::ShiftModifier});
        Press(C, c.keys);
        Press(BESIDE);
        const std::vector<CLitText*> made = GetMade<CLitText>();
        // Without a start, C is only the first point and the click beside the block doesn't finish
        // a measurement, so the first distance remains alone.
        ASSERT_EQ(made.size(), c.start ? 2u : 1u);
        if (c.start) {
            EXPECT_NEAR(Read(*made[1]).at(0), c.start->distance(C) * GetParam(), 0.01);
        }
        // A click that hasn't made anything yet is taken back first.
        while (!GetMade().empty())
            Run(COMMAND_UNDO);
        // Leaves the mode, or else stops the tool by repeating its command. In both cases no tool
        // may remain, and the next case starts without a mode.
        Run(c.mode ? c.mode : COMMAND_BETWEEN_POINTS);
        EXPECT_FALSE(GetTool());
    }

    // A point that was clicked stays, whatever keys are pressed after it.
    Run(COMMAND_BETWEEN_POINTS);
    // Here C is clicked without a key and so becomes the start itself. The key changes that follow
    // must not replace it by A or B: the distance to D has to be 60, not 144.22 or 82.46.
    for (const sglVec3f& point : {A, B, BESIDE, C})
        Press(point);
    for (const Qt::KeyboardModifiers keys : {Qt::ControlModifier, Qt::NoModifier})
        GetViewport().OnMouseMove({FindPixel(D), Qt::NoButton, keys});
    Press(D, Qt::ShiftModifier);
    Press(BESIDE);
    const std::vector<CLitText*> distances = GetMade<CLitText>();
    ASSERT_EQ(distances.size(), 2u);
    EXPECT_NEAR(Read(*distances[1]).at(0), C.distance(D) * GetParam(), 0.01);
    for (std::size_t i = 0; i < distances.size(); ++i)
        Run(COMMAND_UNDO);
    // Repeats the command to stop the tool, before the same is tried with a plane.
    Run(COMMAND_BETWEEN_POINTS);

    Run(COMMAND_CHAIN_MODE);
    Run(COMMAND_PLANE_TO_POINT);
    // In a chain the plane is kept and only the point is picked anew. The second label is thus
    // from the front at y = -40 to D at y = 40, which makes 80, and the tool then asks for a point
    // and not for a plane.
    for (const sglVec3f& point : {FRONT, C, BESIDE, D, BESIDE})
        Press(point);
    EXPECT_NEAR(Read(*GetMade<CLitText>().at(1)).at(0), 80 * GetParam(), 0.01);
    EXPECT_EQ(GetTool()->m_strPrompt, "Pick a point");
}

TEST_P(ToolsTest, CurvesAndPanelsMeasureTheSameFromEverySide) {
    const auto panel = LitMake<CLitPanel>(&GetCore());
    panel->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawPanel>().get()).get());
    GetCore().GetSceneManager()->GetAssyRoot()->AddChild(panel.get());
    CLitFrame place({-60, -60, 50}, {1, 0, 0}, {0, 0, 1});
    place.ApplyMatrix(m_block.GetMatrix());
    // The frame loses the block's scale here, so the width and height below are multiplied by it
    // instead. The panel then reaches from {-60, -60, 50} to {60, -60, 110} in block coordinates.
    panel->SetLocalFrame(place.CopyWithoutScale());
    panel->OnPanelWidthChanged(120 * GetParam());
    panel->OnPanelHeightChanged(60 * GetParam());
    LitActorList taken;
    GetCore().GetSceneManager()->TakeIn({panel.get()}, taken);
    // Taken anew so that the panel isn't counted as made by a tool.
    m_original = GetActors();

    const struct {
        sglVec3f from, to;
        // Before scaling. The last case picks inside the panel, where no corner catches the
        // pointer, so the pixel's shift from FindPixel goes into the result and 2 are allowed
        // instead of 0.01.
        float tolerance;
    } cases[] = {// Curves catch the pointer at their points, panels at their corners.
                 {{-50, -70, 0}, {-20, -90, 0}, 0.01f},
                 {{20, -70, 0}, {50, -70, 0}, 0.01f},
                 {{-60, -60, 50}, {60, -60, 110}, 0.01f},
                 {{-50, -60, 60}, {50, -60, 90}, 2}};
    // Directions of view in block coordinates: from the front, from the right and from the left,
    // and from above in all three.
    for (const sglVec3f& view : {sglVec3f{-20, 200, -80}, {-200, 120, -120}, {180, 120, -60}}) {
        const sglVec3f direction = m_block.VectorToGlobal(view);
        GetViewport().GetNavigator()->OrientCamera(
            m_block.PointToGlobal({0, -60, 30}) - direction * 1.5f, direction,
            direction.cross(m_block.GetZAxis()).cross(direction), 1);
        GetViewport().RedrawNow();
        for (const auto& c : cases) {
            SCOPED_TRACE(testing::Message() << view.x << ", case " << &c - cases);
            Run(COMMAND_BETWEEN_POINTS);
            for (const sglVec3f& point : {c.from, c.to, block::BESIDE})
                Press(point);
            const std::vector<CLitText*> made = GetMade<CLitText>();
            ASSERT_EQ(made.size(), 1u);
            EXPECT_NEAR(Read(*made[0]).at(0), c.from.distance(c.to) * GetParam(),
                        c.tolerance * GetParam());
            // Removes the label, then stops the tool by running its command again, so that the
            // next case starts it afresh.
            Run(COMMAND_UNDO);
            Run(COMMAND_BETWEEN_POINTS);
        }
    }
}

// A click on nothing keeps the tool active and puts the wanted kind of edge into its prompt.
TEST_P(ToolsTest, AClickBesideTheEdgesSaysWhatIsWanted) {
    const std::pair<int, const char*> tools[] = {{COMMAND_LINEAR_LENGTH, "straight edge"},
                                                 {COMMAND_LINE_TO_POINT, "straight edge"},
                                                 {COMMAND_RADIUS, "round edge"}};
    for (const auto& [command, wanted] : tools) {
        Run(command);
        Press(block::BESIDE);
        EXPECT_TRUE(GetTool()->m_strPrompt.contains(wanted)) << qPrintable(GetTool()->m_strPrompt);
    }
    // The radius tool from the last round is still active, and the failed click before must not
    // keep it from taking the bore.
    Press(block::OnBore(120));
    EXPECT_EQ(GetTool()->m_strPrompt, "Position your text");
}

// The steps build on one another: a command starts its tool in place of the one before, and the
// same command again stops it. A checked value of 0 means that none of the commands listed is
// checked.
TEST_P(ToolsTest, CommandsStartReplaceAndStopTheirTools) {
    const struct {
        int command, checked;
    } steps[] = {{COMMAND_LABEL, COMMAND_LABEL},
                 {COMMAND_COORDINATES, COMMAND_COORDINATES},
                 {COMMAND_COORDINATES, 0},
                 {COMMAND_DIAMETER_FROM_3_POINTS, COMMAND_DIAMETER_FROM_3_POINTS},
                 {COMMAND_RADIUS_FROM_3_POINTS, COMMAND_RADIUS_FROM_3_POINTS},
                 {COMMAND_RADIUS_FROM_3_POINTS, 0},
                 {COMMAND_FAN_MODE, COMMAND_FAN_MODE},
                 {COMMAND_FAN_MODE, 0}};
    const QSize size = GetViewport().GetSize();
    for (const auto& step : steps) {
        Run(step.command);
        // Lets pending layout changes happen, or a prompt that resizes the view would go
        // unnoticed.
        runEvents();
        EXPECT_EQ(GetViewport().GetSize(), size) << "the prompt has moved the view";
        for (const auto& other : steps)
            EXPECT_EQ(IsChecked(other.command), other.command == step.checked) << &step - steps;
    }
}

TEST_P(ToolsTest, AToolEndsWhenClicksSelectInstead) {
    for (const int command : {COMMAND_SELECT, COMMAND_SELECT_GEOMETRY}) {
        Run(COMMAND_LABEL);
        Run(command);
        EXPECT_FALSE(GetTool()) << command;
        EXPECT_FALSE(IsChecked(COMMAND_LABEL)) << command;
        EXPECT_EQ(GetViewport().GetInteractionMode(), LitViewportMode::LIT_SELECT) << command;
    }
    // The lens leaves the tool at work, and what it has begun.
    Run(COMMAND_COORDINATES); // a label would take the key for its text
    // The first point of the coordinates label. It must survive the lens being switched on with X,
    // so that the click beside the block still completes one label.
    Press(block::TOP);
    GetViewport().OnKeyDown(Qt::Key_X);
    GetViewport().OnKeyUp(Qt::Key_X);
    EXPECT_TRUE(GetViewport().IsInspectorActive());
    Run(COMMAND_DIGGER); // which may lie over the next point
    Press(block::BESIDE);
    EXPECT_EQ(GetMade().size(), 1u);
}

// Two clicks make a circle, the centre and a point on it: B with C, then the empty place with A.
// The second circle's centre meets no actor, so its anchor has no owner.
TEST_P(ToolsTest, CirclesAreNumberedAndPassThroughThePointer) {
    Run(COMMAND_CIRCLE);
    for (const sglVec3f& point : {block::B, block::C, block::BESIDE, block::A})
        Press(point);
    const std::vector<CLitRLCircle*> circles = GetMade<CLitRLCircle>();
    ASSERT_EQ(circles.size(), 2u);
    EXPECT_EQ(circles[1]->GetDisplayName(), "Circle 2");
    EXPECT_FALSE(circles[1]->FindAnchor(0)->GetOwner());
    const sglVec3f center = circles[0]->GetWorldFrame().GetOrigin();
    ExpectNear(center, m_block.PointToGlobal(block::B));
    // Divides the radius by the world length of a pixel at the centre. That gives the radius on
    // the screen, which must match the distance between the two clicked pixels.
    const double pixels = circles[0]->GetDrawable()->m_fRadius /
                          LitViewProjection::Of(&GetViewport())->GetPixelLength(center);
    EXPECT_NEAR(pixels, QLineF(FindPixel(block::B), FindPixel(block::C)).length(), 2.5);
}

TEST_P(ToolsTest, DimensionsAndTotalLengthsAreOneStepEach) {
    Run(COMMAND_DIMENSIONS);
    std::vector<double> sizes;
    for (const CLitText* const dimension : GetMade<CLitText>())
        sizes.push_back(std::round(Read(*dimension).at(0) / GetParam()));
    EXPECT_EQ(sizes, (std::vector<double>{40, 120, 80}));
    Run(COMMAND_UNDO);
    EXPECT_TRUE(GetMade().empty());

    LitValue<CLitSelection> wires;
    for (const LitRef<CLitActor>& actor : m_original)
        if (actor->IsPolylineKind()) wires->Add(actor.get());
    // With curves already selected, the command needs no picks: the one click places the label
    // with the sum, 50 + 30 = 80, and the tool ends by itself.
    GetCore().GetSelectionManager()->Select(*wires);
    Run(COMMAND_CURVE_LENGTH);
    Press(block::BESIDE);
    EXPECT_FALSE(GetTool());
    const CLitText& total = *GetMade<CLitText>().at(0);
    EXPECT_TRUE(total.GetTextString().startsWith("Total length = "));
    EXPECT_NEAR(Read(total).at(0), 80 * GetParam(), 0.01);
    EXPECT_EQ(total.GetAnchorCount(), 2u);
}

TEST_P(ToolsTest, ANewCuttingPlaneHidesTheOldOneUntilItIsUndone) {
    // Makes a plane with a single click, after which the tool must have ended by itself. The
    // reference stays usable while the plane is in the scene.
    const auto cut = [this](const sglVec3f& point, Qt::KeyboardModifiers keys) -> CLitActor& {
        Run(COMMAND_CREATE_CUTTING_PLANE);
        Press(point, keys);
        EXPECT_FALSE(GetTool());
        // The index counts everything made but is used on the cutting planes, so it fits only
        // while nothing else has been made. Otherwise at() throws.
        return *GetMade<CLitCuttingPlane>().at(GetMade().size() - 1);
    };
    // In block coordinates, and normalized because the way back from the world also takes out the
    // scale.
    const auto getNormal = [this](const CLitActor& plane) {
        return m_block.VectorToLocal(plane.GetWorldFrame().GetZAxis()).normalized();
    };
    const CLitActor& first = cut(block::FRONT, {});
    // The plane's Z axis points into the block, against the outward side of the front face.
    ExpectNear(getNormal(first), {0, 1, 0});
    EXPECT_NEAR(m_block.PointToLocal(first.GetWorldFrame().GetOrigin()).y, -40, 1e-3);
    // As it will be in the saved document.
    const CLitFrame& frame = first.GetWorldFrame();
    const LitRef<CLitProperty> offset =
        first.GetPropertyById(CLitPropIDServer::Instance().GetID(u"CuttingPlane.Offset"));
    // The stored offset must agree with the plane's frame: its origin measured along its own Z
    // axis. For the unscaled block that is -40, with an axis of length one.
    EXPECT_NEAR(dynamic_cast<const CLitPropNumerical<float>&>(*offset).GetValue(),
                frame.GetOrigin().dot(frame.GetZAxis()), 1e-3);

    // With Alt the bore gives a plane through its centre that contains its axis, so the normal has
    // no Z part. The new plane is selected, and the first is hidden and no longer among the
    // cutting planes of the viewports.
    CLitActor& second = cut(block::OnBore(120), Qt::AltModifier);
    ExpectNear(second.GetWorldFrame().GetOrigin(), m_block.PointToGlobal({0, 0, 40}), 0.02f);
    EXPECT_NEAR(getNormal(second).z, 0, 1e-3);
    EXPECT_EQ(second.GetDisplayName(), "Cutting plane 2");
    EXPECT_EQ(GetCore().GetSelectionManager()->GetSingleSelectedGroup(), &second);
    EXPECT_FALSE(first.IsVisible());
    EXPECT_EQ(GetCore().GetViewportManager()->GetCuttingPlanes().size(), 1u);

    // One step both removes the second plane and shows the first again.
    Run(COMMAND_UNDO);
    EXPECT_EQ(GetMade().size(), 1u);
    EXPECT_TRUE(first.IsVisible());
    Run(COMMAND_UNDO);
    EXPECT_TRUE(GetCore().GetViewportManager()->GetCuttingPlanes().empty());

    // With Alt a straight edge is cut across at the clicked place. The normal may point either way
    // along the edge, and the origin may be off by about the pixel's shift.
    const CLitActor& across = cut(block::FRONT_EDGE, Qt::AltModifier);
    EXPECT_NEAR(std::abs(getNormal(across).x), 1, 1e-3);
    ExpectNear(m_block.PointToLocal(across.GetWorldFrame().GetOrigin()), block::FRONT_EDGE, 1);
}

TEST_P(ToolsTest, TheCornersOfACutFaceCatchThePointer) {
    Run(COMMAND_CREATE_CUTTING_PLANE);
    Press(block::FRONT_EDGE, Qt::AltModifier);
    const CLitActor& plane = *GetMade<CLitCuttingPlane>().at(0);
    // Takes the selection off the new plane and draws the cut before its corners are picked.
    GetCore().GetSelectionManager()->Select(nullptr);
    GetViewport().RedrawNow();
    // Read from the plane and not taken as -10, since the click lands a pixel beside the intended
    // point. The two corners lie diagonally across the cut, 80 by 40, so they are 89.44 apart.
    const float x = m_block.PointToLocal(plane.GetWorldFrame().GetOrigin()).x;
    Run(COMMAND_BETWEEN_POINTS);
    for (const sglVec3f& point : {sglVec3f{x, -40, 0}, sglVec3f{x, 40, 40}, block::BESIDE})
        Press(point);
    const std::vector<CLitText*> made = GetMade<CLitText>();
    ASSERT_EQ(made.size(), 1u);
    EXPECT_NEAR(Read(*made[0]).at(0), std::hypot(80, 40) * GetParam(), 0.01);
}

TEST_P(ToolsTest, TheCameraFacesAFaceFromTheSameDistance) {
    // A reference, so it shows later changes, whereas the distance and direction below are copies
    // from before the clicks.
    const CLitCamera& camera = *GetViewport().GetCamera();
    const sglVec3f point = m_block.PointToGlobal(block::CHAMFER);
    const float distance = camera.GetFrame().GetOrigin().distance(point);
    const sglVec3f direction = camera.GetViewDirection();
    Run(COMMAND_ALIGN_CAMERA_ON_FACE);
    // While rotation is locked, the click must leave the direction of view as it was. The same
    // click without the lock turns the camera straight against the chamfer, whose outward side is
    // {1, -1, 0}.
    GetViewport().GetNavigator()->SetRotationLock(true);
    Press(block::CHAMFER);
    ExpectNear(camera.GetViewDirection(), direction);
    GetViewport().GetNavigator()->SetRotationLock(false);
    Press(block::CHAMFER);
    ExpectNear(camera.GetViewDirection().normalized(),
               m_block.VectorToGlobal({-1, 1, 0}).normalized());
    ExpectNear(camera.GetTargetPosition(), point, 2);
    EXPECT_NEAR(camera.GetTargetDistance(), distance, 2);
    EXPECT_TRUE(GetTool());
}

// Makes one label with each tool listed, then checks that they survive saving and loading and that
// they move along with the part.
TEST_P(ToolsTest, WhatIsMadeFollowsItsPartAndIsSaved) {
    using namespace block;
    const std::pair<int, std::vector<sglVec3f>> jobs[] = {
        {COMMAND_LABEL, {TOP}},
        {COMMAND_GDT, {FRONT}},
        {COMMAND_COORDINATES, {C}},
        {COMMAND_LINEAR_LENGTH, {FRONT_EDGE}},
        {COMMAND_RADIUS, {OnBore(120)}},
        {COMMAND_DIAMETER, {OnBore(120)}},
        {COMMAND_ARC_LENGTH, {OnBore(0), OnBore(90), OnBore(45)}},
        {COMMAND_LINE_TO_POINT, {FRONT_EDGE, D}},
        {COMMAND_BETWEEN_PLANES, {FRONT, CHAMFER}},
        {COMMAND_ANGLE, {C, B, D}}};
    for (const auto& [command, points] : jobs) {
        Run(command);
        for (const sglVec3f& point : points)
            Press(point);
        Press(BESIDE);
    }
    // The angle tool is the last one still active, and its own command stops it before the
    // document is saved.
    Run(COMMAND_ANGLE);
    const auto describe = [](CLitVornic& core) {
        // A multiset, so the order of the actors in the loaded document doesn't matter, while two
        // equal labels still count twice. Places are compared to one decimal, which leaves room
        // for rounding in the file.
        std::multiset<std::string> texts;
        LitActorList actors;
        core.GetSceneManager()->GetAllActors(actors);
        for (CLitActor* const actor : actors)
            if (const auto* const text = dynamic_cast<CLitText*>(actor)) {
                const sglVec3f place =
                    text->GetWorldFrame().PointToGlobal(text->GetDrawText()->GetTextPosition());
                texts.insert(QString::asprintf("%s at %.1f %.1f %.1f",
                                               qPrintable(text->GetTextString()), place.x, place.y,
                                               place.z)
                                 .toStdString());
            }
        return texts;
    };
    // Makes sure that there is one text per job; the comparison after loading would also hold if
    // both were empty.
    ASSERT_EQ(describe(GetCore()).size(), std::size(jobs));
    const QString path = m_folder.filePath("measured.vrk");
    ASSERT_TRUE(GetFrame().GetView()->SaveDocumentAs(path));
    EXPECT_EQ(describe(*OpenDocument(path)), describe(GetCore()));

    std::vector<sglVec3f> places;
    for (const CLitActor* const made : GetMade())
        places.push_back(made->GetWorldFrame().GetOrigin());
    CLitActor& part =
        **std::ranges::find_if(m_original, [](auto& actor) { return actor->IsMesh(); });
    const auto moved = LitMake<CLitPropLocation>(u"Actor.Location");
    CLitLocation location = part.GetLocalLocation();
    // The location is relative to the group, which is shifted but not turned. A step of 7 along
    // its Z axis is therefore also 7 along the world's, even at 1.5, where the part itself is
    // turned and scaled.
    location.Translate({0, 0, 7});
    moved->SetValue(location);
    part.MakeLocationModifier()->Apply(moved.get());
    GetViewport().RedrawNow();
    // Relies on GetMade listing the actors in the same order as before the move.
    for (std::size_t i = 0; i < places.size(); ++i)
        ExpectNear(GetMade()[i]->GetWorldFrame().GetOrigin(), places[i] + sglVec3f{0, 0, 7});
}

// Both points of a distance are picked, then their part is deleted before the label is placed. The
// last click must not make a label from points whose part is gone.
TEST_P(ToolsTest, APartThatLeavesTakesItsPickedPointsAlong) {
    Run(COMMAND_BETWEEN_POINTS);
    Press(block::A);
    Press(block::B);
    CLitUICommands(&GetViewport(), &GetCore())
        .DeleteActors(
            {std::ranges::find_if(m_original, [](auto& a) { return a->IsMesh(); })->get()});
    Press(block::BESIDE);
    EXPECT_TRUE(GetMade().empty());
}

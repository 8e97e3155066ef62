/*
 * Checks which measurements are reported as outdated after a part has got other geometry. A test
 * builds solids from triangle corners, takes measurements with simulated clicks, saves and reopens
 * the document, and then calls TellOfOtherPart, which swaps in a changed mesh and collects the
 * messages. Saving comes before the swap, so what is known of the former part has to come from the
 * file. Reports are to follow real changes of shape under a measurement, and not another mesh of
 * the same shape, rounding in the file or a part moved as a whole. Readings are recognised by
 * their names in the messages.
 */
#include "engine/measurements/base/LitChangedParts.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/document/core/LitPropertyText.h"
#include "engine/measurements/base/LitDrawQuotation.h"
#include "engine/measurements/tools/LitCmdAddDimensions.h"
#include "engine/measurements/tools/LitPlacement.h"
#include "engine/measurements/tools/LitQueryEdges.h"
#include "engine/measurements/tools/LitQueryPlanes.h"
#include "engine/measurements/tools/LitQueryPoints.h"
#include "engine/measurements/tools/LitQueryText1Point.h"
#include "engine/measurements/tools/LitUIQueryCommands.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/engine/annotations/TextFixture.h"

#include <QFile>
#include <QRegularExpression>

#include <cmath>

namespace {

/// On a part with a block and a piece of a disc.
class LitFormerSizesTest : public TextFixture {
protected:
    // The part reaches from -FRONT to FRONT in z, and the clicks from above hit this face.
    static constexpr float FRONT = 0.2f;
    // The width and height belong to the block, the rest to the piece of the disc. Cases name just
    // the values that differ from these.
    struct Sizes {
        float width = 0.6f, height = 0.4f, radius = 0.8f, angle = 1.5f;
        int sides = 16;
    };

    // A point on the rim, where the share runs from 0 to 1 along the arc around (-1, -0.6). With
    // the default sizes, half the arc is 0.75 radians, which gives about (-0.41, -0.05).
    static sglVec3f GetRim(const Sizes& sizes, float share, float z = FRONT) {
        const float angle = sizes.angle * share;
        return {sizes.radius * std::cos(angle) - 1, sizes.radius * std::sin(angle) - 0.6f, z};
    }
    // Lists the triangles three corners at a time. The block keeps its left side at x = 0.3, so
    // another width moves just the right one: 0.3 + 0.6 = 0.9. Another height moves the upper and
    // lower sides by half the difference.
    static test::Corners MakePart(const Sizes& sizes) {
        test::Corners corners;
        for (const sglVec3f& corner : test::MakeCubeCorners())
            corners.push_back({0.3f + (corner.x + 1) * sizes.width / 2, corner.y * sizes.height / 2,
                               corner.z * FRONT});
        const sglVec3f above{-1, -0.6f, FRONT}, below{-1, -0.6f, -FRONT};
        const auto at = [&](int side, float z) {
            return GetRim(sizes, float(side) / float(sizes.sides), z);
        };
        // Each step adds a triangle in front, one at the back in the opposite order so that it
        // faces away, and a strip of the rim.
        for (int i = 0; i < sizes.sides; ++i) {
            corners.insert(corners.end(), {above, at(i, FRONT), at(i + 1, FRONT)});
            corners.insert(corners.end(), {below, at(i + 1, -FRONT), at(i, -FRONT)});
            test::AddQuad(corners, at(i, -FRONT), at(i + 1, -FRONT), at(i + 1, FRONT),
                          at(i, FRONT));
        }
        // The two flat sides, from the centre to the start and to the end of the arc, close the
        // solid.
        test::AddQuad(corners, below, at(0, -FRONT), at(0, FRONT), above);
        test::AddQuad(corners, at(sizes.sides, -FRONT), below, above, at(sizes.sides, FRONT));
        return corners;
    }

    // Clicks the points with a new tool and returns the name of the measurement that is selected
    // afterwards, or an empty string if there is none. The points must be visible from the present
    // camera, as they are projected to pixels.
    template <class Tool, class... Arguments>
    QString Measure(const std::vector<sglVec3f>& points, Qt::KeyboardModifiers keys = {},
                    Arguments... arguments) {
        m_viewport->RedrawNow();
        CLitUIQueryCommands(m_viewport.get(), m_core.get()).StartTool(LitMake<Tool>(arguments...));
        for (const sglVec3f& point : points)
            Click(Project(point).toPoint(), keys);
        // The last click is in a corner of the view, away from the part.
        Click({590, 10});
        auto* const measurement =
            dynamic_cast<CLitActor*>(GetSelections().GetSingleSelectedGroup());
        return measurement ? measurement->GetDisplayName() : QString();
    }

    void AddOverallDimensions(CLitAssyGroup* parent) {
        // The small tube lies within the bounds of the large part, so it adds a second object
        // without changing the overall sizes.
        const auto part = test::AddSolid(*m_core, MakePart({}), {}, parent);
        const auto inside =
            test::AddSolid(*m_core, test::MakeTubeCorners(0.05f, 0.02f, 0.1f, 8), {}, parent);
        const auto overall = LitMake<CLitCmdAddDimensions>(*m_core);
        overall->SetObjects({part.get(), inside.get()});
        GetHistory().PushCommand(overall);
    }

    /// Opens the document as older versions have saved it: they don't tell which of the points were
    /// corners or centres of parts.
    void ReopenAsOlderDocument() {
        // The folder is deleted at the end of this method, so the document has to be opened before
        // that.
        const QTemporaryDir folder;
        const QString path = folder.filePath("older.vrkXml");
        // A failed ASSERT leaves just this method, and the calling test goes on.
        ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));
        for (const QString& name : {path, folder.filePath("older.vrkSce")}) {
            QFile file(name);
            ASSERT_TRUE(file.open(QFile::ReadWrite));
            QString text = QString::fromUtf8(file.readAll());
            // The space in the pattern spares Quotation.Corners, which remains in the file and is
            // set to 0 by the next line.
            text.remove(QRegularExpression("<Quotation.(Corner|Radii|Shape) [^>]*>"));
            text.replace("<Quotation.Corners Value=\"1\"/>", "<Quotation.Corners Value=\"0\"/>");
            // The new text is no longer than the old one, so without this the old ending could
            // remain behind it.
            file.resize(0);
            file.write(text.toUtf8());
        }
        ShowDocument(path);
        TellOfChangedParts(*m_core);
    }

    /// What is told while the part of the document has other geometry, which may be so far off.
    std::string TellOfOtherPart(const test::Corners& corners, float chordalError = -1) {
        // Replaces the geometry of the first mesh in the scene, tells, and puts the former
        // geometry back. What has been told is not reset by this, so the order of calls within a
        // test matters.
        LitActorList actors;
        GetScene().GetAllActors(actors);
        // Needs a mesh in the scene. Tests with several parts change the one that this finds
        // first.
        CLitActor* const part = *std::ranges::find_if(actors, &CLitActor::IsMesh);
        const auto other = test::AddSolid(*m_core, corners);
        const auto error = LitMake<CLitPropNumerical<float>>(u"Actor.ChordalError");
        error->SetValue(chordalError);
        other->SetChordalError(error.get());
        EXPECT_TRUE(CLitSceneManager::SwapMeshGeometry(part, other.get()));
        // After the swap this object holds the former geometry. It leaves the scene so that it
        // doesn't count as a part, while the reference keeps it alive for the swap back.
        GetRoot().RemoveChild(other.get());
        // Drops earlier messages, so that the result holds just those of this change.
        m_core->GetErrorManager()->RemoveAllErrors();
        TellOfChangedParts(*m_core);
        EXPECT_TRUE(CLitSceneManager::SwapMeshGeometry(part, other.get()));
        return ErrorsOf(*m_core);
    }

    // Shared by two tests, for documents saved as they are now and as older ones.
    void CheckBoresAndAngles(bool isOlder);
};

} // namespace

TEST_F(LitFormerSizesTest, OfPointsAndArcsAreToldOnceThePartHasOthers) {
    const Sizes sizes;
    const auto part = test::AddSolid(*m_core, MakePart(sizes));
    // Two upper corners of the block, and a point inside its front face.
    const sglVec3f left{0.3f, 0.2f, FRONT}, right{0.9f, 0.2f, FRONT}, face{0.62f, 0.03f, FRONT};
    using Distance = CLitQueryQuotationBetweenPoints;
    const QString width = Measure<Distance>({left, right});
    const QString toFace = Measure<Distance>({left, face});
    // To a corner that only the mesh has.
    const QString radius = Measure<Distance>({{-1, -0.6f, FRONT}, GetRim(sizes, 0.5f)});
    // With Alt one click on the rim is enough for the arc.
    const QString arc = Measure<CLitQueryQuotationArc>({GetRim(sizes, 0.5f)}, Qt::AltModifier);
    // Both ends come first, then a point between them. With 16 sides these are corners 4, 12 and 8
    // of the mesh.
    const QString piece = Measure<CLitQueryQuotationArc>(
        {GetRim(sizes, 0.25f), GetRim(sizes, 0.75f), GetRim(sizes, 0.5f)});
    // On edges, where no corner ever was.
    const sglVec3f onEdges[] = {{0.5f, 0.2f, FRONT}, {0.91f, 0.05f, FRONT}, {-0.7f, -0.6f, FRONT}};
    // These names aren't kept. The measurements just have to stay silent while the part is
    // unchanged.
    for (const sglVec3f& point : onEdges)
        EXPECT_NE(Measure<Distance>({left, point}), "");
    // From the block's left edge to its upper right corner.
    const QString toEdge = Measure<CLitQueryQuotationLinePoint>({{0.3f, 0.05f, FRONT}, right});
    const QString corner = Measure<CLitQueryText1Point>({right}, {}, LitLabelMode::COORDINATES);
    // From the right.
    m_viewport->GetCamera()->SetFrame({{7, 0, 7}, {1, 0, -1}, {0, 1, 0}});
    // From the block's right side, which the first camera sees edge-on.
    const QString toSide = Measure<CLitQueryQuotationPlanePoint>({{0.9f, 0.03f, 0}, left});
    // The command below creates these two, and they are the first linear ones in the document,
    // hence the numbers 1 and 2.
    const QString length = MakeMeasurementName(*m_core, LIT_WORD_LINEAR, 1),
                  height = MakeMeasurementName(*m_core, LIT_WORD_LINEAR, 2);
    const auto overall = LitMake<CLitCmdAddDimensions>(*m_core);
    overall->SetObjects({part.get()});
    GetHistory().PushCommand(overall);
    SaveAtRestAndReopen();
    TellOfChangedParts(*m_core);
    // Saving and opening alone must not count as a change.
    EXPECT_EQ(ErrorsOf(*m_core), "");
    // The overall sizes depend on both bodies. A radius of 0.9 lifts the arc's top to 0.9 *
    // sin(1.5) - 0.6 = 0.30, above the block's 0.2, so the height is told. An angle of 1.7 carries
    // the arc to x = -1.10, left of the centre at -1, so the length is told instead.
    const struct {
        const char* change;
        Sizes sizes;
        QStringList told;
    } cases[] = {{"wider", {.width = 0.7f}, {width, toEdge, toSide, corner, length}},
                 {"narrower", {.width = 0.5f}, {width, toEdge, toSide, corner, length}},
                 {"higher", {.height = 0.5f}, {width, toFace, toEdge, toSide, corner, height}},
                 {"larger",
                  {.width = 0.7f, .height = 0.5f},
                  {width, toFace, toEdge, toSide, corner, length, height}},
                 {"other mesh", {.sides = 18}, {}},
                 {"larger arc", {.radius = 0.9f}, {radius, arc, piece, height}},
                 {"longer arc", {.angle = 1.7f}, {arc, length}}};
    for (const auto& [change, present, told] : cases) {
        SCOPED_TRACE(change);
        const QString message = QString::fromStdString(TellOfOtherPart(MakePart(present)));
        // Every reading is checked both ways: those listed have to be told and the others not. The
        // colon keeps a name from matching a longer one that begins alike.
        for (const QString& reading :
             {width, toFace, radius, arc, piece, toEdge, toSide, corner, length, height})
            EXPECT_EQ(message.contains(reading + u':'), told.contains(reading))
                << reading.toStdString() << " in " << message.toStdString();
    }
}

TEST_F(LitFormerSizesTest, AreToldOnceForEachChangeOfAPart) {
    // Moves the vertices themselves and leaves the frame of the part alone, so this is a change of
    // geometry.
    const auto makePart = [](const CLitFrame& place) {
        test::Corners corners = MakePart({});
        for (sglVec3f& corner : corners)
            corner = place.PointToGlobal(corner);
        return corners;
    };
    test::AddSolid(*m_core, makePart({}));
    const sglVec3f left{0.3f, 0.2f, FRONT}, right{0.9f, 0.2f, FRONT}, below{0.9f, -0.2f, FRONT};
    EXPECT_NE(Measure<CLitQueryQuotationBetweenPoints>({left, below}), "");
    EXPECT_NE(Measure<CLitQueryQuotationAngle>({left, right, below}), "");
    EXPECT_NE(Measure<CLitQueryQuotationLinear>({{0.6f, 0.2f, FRONT}}), "");
    EXPECT_NE(Measure<CLitQueryText1Point>({right}, {}, LitLabelMode::COORDINATES), "");
    SaveAtRestAndReopen();
    CLitFrame moved;
    moved.SetOrigin({3, 0.1f, 0.2f});
    // Mirrored at x = 0, so the block's corners come to lie on the other side.
    const CLitFrame mirrored = test::MakeScaled({-1, 1, 1});
    // The same change is told once, so the second "moved" gives nothing. The former place agrees
    // with the measurements and gives nothing either, but after it or after another change "moved"
    // is told anew.
    const struct {
        CLitFrame place;
        int told;
    } cases[] = {{{}, 0}, {moved, 4}, {moved, 0}, {mirrored, 4}, {moved, 4}, {{}, 0}, {moved, 4}};
    for (const auto& [place, told] : cases)
        EXPECT_EQ(std::ranges::count(TellOfOtherPart(makePart(place)), ':'), told ? told + 1 : 0);
}

TEST_F(LitFormerSizesTest, OfAPartThatWasMovedInTheAssemblyAreNotTold) {
    const auto part = test::AddSolid(*m_core, MakePart({}));
    const sglVec3f right{0.9f, 0.2f, FRONT}, below{0.9f, -0.2f, FRONT};
    EXPECT_NE(Measure<CLitQueryQuotationBetweenPoints>({right, below}), "");
    EXPECT_NE(Measure<CLitQueryText1Point>({right}, {}, LitLabelMode::COORDINATES), "");
    // An oblique turn about a point off the origin, so that all the coordinates change in the
    // world.
    CLitFrame turned;
    turned.RotateAround({1, 0, 0}, {1, 2, 3}, 0.7f);
    // Turns the frame and leaves the vertices. Within the part the measured corners are where they
    // were.
    part->SetLocalFrame(turned);
    part->CaptureNeutralSet();
    SaveAtRestAndReopen();
    TellOfChangedParts(*m_core);
    EXPECT_EQ(ErrorsOf(*m_core), "");
}

TEST_F(LitFormerSizesTest, OfAnArcOverSeveralPartsAreNotToldWhileTheseStay) {
    test::AddSolid(*m_core, MakePart({}));
    // A small block around the origin, whose corner at (-0.1, 0.1) is the second point of the arc.
    // The other two points are corners of the first part.
    test::AddSolid(*m_core, test::MakeCubeCorners(), test::MakeScaled({0.1f, 0.1f, FRONT}));
    EXPECT_NE(Measure<CLitQueryQuotationArc>(
                  {{0.3f, 0.2f, FRONT}, {-0.1f, 0.1f, FRONT}, {0.3f, -0.2f, FRONT}}),
              "");
    SaveAtRestAndReopen();
    TellOfChangedParts(*m_core);
    EXPECT_EQ(ErrorsOf(*m_core), "");
}

TEST_F(LitFormerSizesTest, FarFromTheOriginAreToldOnlyOnceThePartHasChanged) {
    // Floats near 3000 are about 0.00024 apart, so sums and saved points are rounded much more
    // than near the origin.
    constexpr sglVec3f PLACE{3000.1f, 1500.2f, 0.3f};
    CLitFrame place;
    place.SetOrigin(PLACE);
    const Sizes sizes;
    test::AddSolid(*m_core, MakePart(sizes), place);
    // The camera moves along with the part and looks at it from 10 units above.
    m_viewport->GetCamera()->SetFrame({PLACE + sglVec3f{0, 0, 10}, {1, 0, 0}, {0, 1, 0}});
    m_viewport->GetCamera()->SetTargetPosition(PLACE);
    const auto at = [&](float share) { return PLACE + GetRim(sizes, share); };
    const sglVec3f left = PLACE + sglVec3f{0.3f, 0.2f, FRONT},
                   right = PLACE + sglVec3f{0.9f, 0.2f, FRONT},
                   below = PLACE + sglVec3f{0.9f, -0.2f, FRONT};
    // Six measurements: two on the rim of the disc, and four on corners or edges of the block.
    EXPECT_NE(Measure<CLitQueryQuotationArc>({at(0.25f), at(0.75f), at(0.5f)}), "");
    EXPECT_NE(Measure<CLitQueryQuotationArc>({left, below, right}), "");
    EXPECT_NE(Measure<CLitQueryQuotationArc>({at(0.5f)}, Qt::AltModifier), "");
    EXPECT_NE(Measure<CLitQueryQuotationRadius3Points>({left, below, right}, {}, true), "");
    EXPECT_NE(Measure<CLitQueryQuotationAngle>({left, right, below}), "");
    EXPECT_NE(Measure<CLitQueryQuotationLinear>({PLACE + sglVec3f{0.6f, 0.2f, FRONT}}), "");
    SaveAtRestAndReopen();
    TellOfChangedParts(*m_core);
    EXPECT_EQ(ErrorsOf(*m_core), "");
    // The part's frame still holds the far place, so the geometry is given near the origin. A rim
    // that is larger by 0.01 concerns the two arcs on it; the message has one more colon.
    EXPECT_EQ(std::ranges::count(TellOfOtherPart(MakePart({.radius = 0.81f})), ':'), 2 + 1);
    // A block that is wider by 0.01 concerns the other four.
    EXPECT_EQ(std::ranges::count(TellOfOtherPart(MakePart({.width = 0.61f})), ':'), 4 + 1);
}

TEST_F(LitFormerSizesTest, AreToldWhenLittleHasChangedInALargePart) {
    // A thousand tiny cubes, 40 to a row, in 25 rows behind the part. They stretch it to about 39
    // units, beside which the change of the block is minute.
    const auto makePart = [](float width) {
        test::Corners corners = MakePart({.width = width});
        for (int i = 0; i < 1000; ++i)
            for (const sglVec3f& corner : test::MakeCubeCorners())
                corners.push_back(corner * 0.01f + sglVec3f{float(i % 40), float(i / 40), -10});
        return corners;
    };
    test::AddSolid(*m_core, makePart(0.6f));
    EXPECT_NE(Measure<CLitQueryQuotationBetweenPoints>({{0.3f, 0.2f, FRONT}, {0.9f, 0.2f, FRONT}}),
              "");
    SaveAtRestAndReopen();
    EXPECT_EQ(TellOfOtherPart(makePart(0.6f)), "");
    // The right side has moved by just 0.002.
    EXPECT_NE(TellOfOtherPart(makePart(0.602f)), "");
}

TEST_F(LitFormerSizesTest, AreToldUntilTheDocumentIsSaved) {
    const auto part = test::AddSolid(*m_core, MakePart({.width = 0.7f}));
    // The right corner of the wider block, at 0.3 + 0.7.
    const sglVec3f left{0.3f, 0.2f, FRONT}, right{1, 0.2f, FRONT};
    EXPECT_NE(Measure<CLitQueryQuotationBetweenPoints>({left, right}), "");
    const auto other = test::AddSolid(*m_core, MakePart({}));
    // The block now is 0.6 wide while the measurement still ends at x = 1, and nothing has been
    // told before the file is saved.
    EXPECT_TRUE(CLitSceneManager::SwapMeshGeometry(part.get(), other.get()));
    GetRoot().RemoveChild(other.get());
    m_core->GetIOManager()->SetIOCompressionBits(16);
    // The first opening tells of the change. The document saved after that counts as up to date,
    // and the rounding of the vertices at each saving must not bring the message back.
    for (const bool isTold : {true, false, false}) {
        SaveAtRestAndReopen();
        TellOfChangedParts(*m_core);
        EXPECT_EQ(ErrorsOf(*m_core) != "", isTold);
    }
}

TEST_F(LitFormerSizesTest, OnRoundFacesAreNotToldBecauseTheirMeshWasRounded) {
    // A solid shaft, as its bore is 0, turned below to run along x.
    test::Corners corners = test::MakeTubeCorners(0.3f, 0, 1.6f);
    for (sglVec3f& corner : corners)
        corner = {corner.z, corner.x, corner.y};
    // The larger the part, the coarser.
    for (const sglVec3f& corner : test::MakeCubeCorners())
        corners.push_back(corner * 0.1f - sglVec3f{3, 3, 3});
    test::AddSolid(*m_core, corners);
    // Both points are on the round surface, about 0.3 from the axis: the root of 0.13² + 0.27² is
    // 0.2997.
    for (const sglVec3f& point : {sglVec3f{0.3f, 0.13f, 0.27f}, sglVec3f{-0.41f, -0.21f, 0.21f}})
        EXPECT_NE(Measure<CLitQueryText1Point>({point}, {}, LitLabelMode::COORDINATES), "");
    // With so few bits the saved vertices are clearly off the original surface. That alone must
    // not be taken for a changed part.
    m_core->GetIOManager()->SetIOCompressionBits(8);
    SaveAtRestAndReopen();
    TellOfChangedParts(*m_core);
    EXPECT_EQ(ErrorsOf(*m_core), "");
}

TEST_F(LitFormerSizesTest, OfSomePartsAreToldOnceOneOfThemHasGrown) {
    // A box that starts at the given left end and grows to the right.
    const auto makePart = [](float left, float width) {
        test::Corners corners = test::MakeCubeCorners();
        for (sglVec3f& corner : corners)
            corner = {left + (corner.x + 1) * width / 2, corner.y * 0.3f, corner.z * 0.3f};
        return corners;
    };
    const auto first = test::AddSolid(*m_core, makePart(-1, 0.4f)),
               second = test::AddSolid(*m_core, makePart(-0.4f, 0.5f)),
               third = test::AddSolid(*m_core, makePart(0.3f, 0.5f));
    const auto overall = LitMake<CLitCmdAddDimensions>(*m_core);
    // The overall size covers the first two boxes, from -1 to 0.1. The third is left out.
    overall->SetObjects({first.get(), second.get()});
    GetHistory().PushCommand(overall);
    SaveAtRestAndReopen();
    // The first box now ends at -0.5 instead of -0.6, still inside the overall size.
    EXPECT_EQ(TellOfOtherPart(makePart(-1, 0.5f)), "");
    // Here it starts at -1.1, so the overall length grows by 0.1.
    EXPECT_NE(TellOfOtherPart(makePart(-1.1f, 0.5f)), "");
}

TEST_F(LitFormerSizesTest, OfAllPartsAreToldOnceOneOfThemHasGrown) {
    AddOverallDimensions(nullptr);
    SaveAtRestAndReopen();
    TellOfChangedParts(*m_core);
    EXPECT_EQ(ErrorsOf(*m_core), "");
    // The block's right side is the end of the whole, and goes from 0.9 to 1.
    EXPECT_NE(TellOfOtherPart(MakePart({.width = 0.7f})), "");
}

TEST_F(LitFormerSizesTest, OfAGroupThatWasTurnedAreToldOnceAPartHasGrown) {
    const auto group = AddGroup("Group");
    AddOverallDimensions(group.get());
    CLitFrame turned;
    turned.RotateAround({}, {0, 0, 1}, 0.5f);
    // The dimensions were made before the turn. The parts turn with their group, so nothing has
    // changed between them.
    group->SetLocalFrame(turned);
    group->CaptureNeutralSet();
    SaveAtRestAndReopen();
    TellOfChangedParts(*m_core);
    EXPECT_EQ(ErrorsOf(*m_core), "");
    EXPECT_NE(TellOfOtherPart(MakePart({.width = 0.7f})), "");
}

TEST_F(LitFormerSizesTest, OfEdgesAreToldOnceThePartHasNoneLikeThemThere) {
    // The place shifts the whole part, the bore is a radius, and the number of bushes can be 0.
    struct Shape {
        sglVec3f place;
        float bore = 0.2f, width = 0.6f;
        int bores = 3;
    };
    // Three bushes and a block.
    const auto makePart = [](const Shape& shape) {
        test::Corners corners;
        // The bushes stand at x = -1, -0.3 and 0.4, the middle one 0.2 higher, so that their
        // centres lie on a circle and not on a line.
        for (int i = 0; i < shape.bores; ++i)
            for (const sglVec3f& corner : test::MakeTubeCorners(0.3f, shape.bore, 0.4f))
                corners.push_back(corner + shape.place +
                                  sglVec3f{0.7f * float(i) - 1, i == 1 ? 0.5f : 0.3f, 0});
        for (const sglVec3f& corner : test::MakeCubeCorners())
            corners.push_back(shape.place + sglVec3f{corner.x * shape.width / 2,
                                                     corner.y * 0.15f - 0.5f, corner.z * FRONT});
        return corners;
    };
    test::AddSolid(*m_core, makePart({}));
    // The diameter of the first bore, the length of the block's upper edge, and the radius through
    // the centres of three bores, which Alt takes instead of the points on their rims.
    const QStringList readings{
        Measure<CLitQueryQuotationDiameter>({{-0.8f, 0.3f, FRONT}}),
        Measure<CLitQueryQuotationLinear>({{0.03f, -0.35f, FRONT}}),
        Measure<CLitQueryQuotationRadius3Points>(
            {{-0.8f, 0.3f, FRONT}, {-0.1f, 0.5f, FRONT}, {0.6f, 0.3f, FRONT}}, Qt::AltModifier,
            true)};
    SaveAtRestAndReopen();
    constexpr sglVec3f ASIDE{0.05f, 0.07f, 0.06f};
    // The flags follow the order of the readings. A wider bore keeps its centre, so just the
    // diameter is told. In the third case the shift and the larger radius cancel on the left, -1 +
    // 0.0006 - 0.2006 = -1.2, so the new bore touches the former one there and still counts as
    // another.
    const struct {
        const char* change;
        Shape shape;
        std::array<bool, 3> told;
    } cases[] = {{"moved", {ASIDE}, {true, true, true}},
                 {"other bores", {{}, 0.25f}, {true, false, false}},
                 {"bores that touch the former", {{6e-4f, 0, 0}, 0.2006f}, {true, true, true}},
                 {"longer block", {{}, 0.2f, 0.7f}, {false, true, false}},
                 {"no bores", {{}, 0.2f, 0.6f, 0}, {true, false, true}}};
    for (const auto& [change, shape, told] : cases) {
        const std::string message = TellOfOtherPart(makePart(shape));
        for (std::size_t i = 0; i < told.size(); ++i)
            EXPECT_EQ(message.find(readings[int(i)].toStdString() + ':') != message.npos, told[i])
                << readings[int(i)].toStdString() << " in " << message << ", " << change;
    }
}

TEST_F(LitFormerSizesTest, OfPointsOnFacesAreToldOnceTheFaceHasMoved) {
    // The heights of two blocks side by side, and the right end of the second one.
    struct Steps {
        float low = 0, high = FRONT, right = 0.8f;
    };
    const auto makePart = [](const Steps& steps) {
        // Both blocks start at z = -0.5. The first spans x from -0.8 to -0.1, the second from 0.1
        // to its right end.
        test::Corners corners;
        for (const auto& [left, right, top] :
             {std::array{-0.8f, -0.1f, steps.low}, std::array{0.1f, steps.right, steps.high}})
            for (const sglVec3f& corner : test::MakeCubeCorners())
                corners.push_back(
                    {corner.x < 0 ? left : right, corner.y * 0.3f, corner.z < 0 ? -0.5f : top});
        return corners;
    };
    test::AddSolid(*m_core, makePart({}));
    const sglVec3f low{-0.45f, 0.05f, 0};
    // From the top of the lower block to a point on the top of the higher one, away from edges and
    // corners.
    const QString height = Measure<CLitQueryQuotationPlanePoint>({low, {0.45f, 0.03f, FRONT}});
    // From the right.
    m_viewport->GetCamera()->SetFrame({{7, 0, 7}, {1, 0, -1}, {0, 1, 0}});
    // From the same plane to a point on the right wall, which isn't visible from above.
    const QString toWall = Measure<CLitQueryQuotationPlanePoint>({low, {0.8f, 0.03f, -0.1f}});
    SaveAtRestAndReopen();
    // In "both higher" the difference in height remains 0.2, yet both faces have moved and it is
    // told. In "narrower" the block ends at 0.4, so the point at x = 0.45 has no face below it any
    // more.
    const struct {
        const char* change;
        Steps steps;
        bool isHeight, isToWall;
    } cases[] = {{"none", {}, false, false},
                 {"higher", {.high = 0.3f}, true, false},
                 {"lower", {.high = 0.1f}, true, false},
                 {"both higher", {.low = 0.1f, .high = 0.3f}, true, true},
                 {"wider", {.right = 0.9f}, false, true},
                 {"narrower", {.right = 0.4f}, true, true}};
    for (const auto& [change, steps, isHeight, isToWall] : cases) {
        const std::string message = TellOfOtherPart(makePart(steps));
        EXPECT_EQ(message.find(height.toStdString() + ':') != message.npos, isHeight) << change;
        EXPECT_EQ(message.find(toWall.toStdString() + ':') != message.npos, isToWall) << change;
    }
}

TEST_F(LitFormerSizesTest, OfOlderDocumentsAreToldIfTheFormerPartsWereSeen) {
    const sglVec3f left{0.3f, 0.2f, FRONT}, right{0.9f, 0.2f, FRONT}, face{0.62f, 0.03f, FRONT};
    test::AddSolid(*m_core, MakePart({}));
    const QString width = Measure<CLitQueryQuotationBetweenPoints>({left, right}),
                  toFace = Measure<CLitQueryQuotationBetweenPoints>({left, face}),
                  toEdge = Measure<CLitQueryQuotationLinePoint>({{0.3f, 0.05f, FRONT}, right});
    // Labels have keys also for what nobody changes.
    LitActorList actors;
    GetScene().GetSpecialActors(actors);
    const std::int32_t id = CLitPropIDServer::Instance().GetID(u"Quotation.Corners");
    // Gives each object that has this property a track with a key at 0 that holds the present
    // value, so that the file contains the property in keys too.
    for (CLitActor* const actor : actors)
        if (const LitRef<CLitProperty> value = actor->GetPropertyById(id)) {
            const auto track = LitMake<CLitTrack>(actor->FindModifier(id, true));
            track->SetKeyMap(LitMake<CLitKeyMap>());
            track->GetKeyMap()->AddKeyValue(0, value);
            m_core->GetKeyframer()->AddTrack(track);
        }
    ReopenAsOlderDocument();
    // Saved once more in the present form, so what opening the older document has found out must
    // last through this.
    SaveAtRestAndReopen();
    const QString message = QString::fromStdString(TellOfOtherPart(MakePart({.width = 0.7f})));
    for (const QString& reading : {width, toFace, toEdge})
        EXPECT_EQ(message.contains(reading + u':'), reading != toFace)
            << reading.toStdString() << " in " << message.toStdString();
}

TEST_F(LitFormerSizesTest, AtTheOriginOfAPartAreToldOnceItsCornerHasMoved) {
    // The box has a corner exactly at the origin when its left side is at 0: y runs from 0 to 0.5
    // and z from -0.5 to 0.
    const auto makePart = [](float left) {
        test::Corners corners = test::MakeCubeCorners();
        for (sglVec3f& corner : corners)
            corner = {corner.x < 0 ? left : 0.7f, (corner.y + 1) / 4, (corner.z - 1) / 4};
        return corners;
    };
    test::AddSolid(*m_core, makePart(0));
    // The measured point is (0, 0, 0). It counts as a real corner, although its coordinates are
    // those of an empty vector.
    EXPECT_NE(Measure<CLitQueryText1Point>({{}}, {}, LitLabelMode::COORDINATES), "");
    SaveAtRestAndReopen();
    EXPECT_NE(TellOfOtherPart(makePart(-0.1f)), "");
}

TEST_F(LitFormerSizesTest, OfOlderDocumentsAreToldIfTheirCornersWereNoted) {
    const sglVec3f left{0.3f, 0.2f, FRONT}, right{0.9f, 0.2f, FRONT};
    test::AddSolid(*m_core, MakePart({}));
    const QStringList readings{
        Measure<CLitQueryQuotationBetweenPoints>({left, right}),
        Measure<CLitQueryText1Point>({right}, {}, LitLabelMode::COORDINATES)};
    // Brings the measurements in memory into the state of an older document, without a file: no
    // radii, but a note that they run between corners. The cast throws if a text isn't a
    // measurement.
    for (CLitActor* const actor : GetScene().GetActors(LitActorCategory::LIT_TEXTS)) {
        auto& measurement = dynamic_cast<CLitQuotation&>(*actor);
        measurement.m_radii = {};
        // Skips objects that have another kind of drawable, which carry no such note.
        if (auto* const drawable = measurement.GetDrawableAs<CLitDrawQuotation>())
            drawable->m_bBetweenCorners = true;
    }
    const QString message = QString::fromStdString(TellOfOtherPart(MakePart({.width = 0.7f})));
    for (const QString& reading : readings)
        EXPECT_TRUE(message.contains(reading + u':')) << message.toStdString();
}

void LitFormerSizesTest::CheckBoresAndAngles(bool isOlder) {
    // The centres of the two rings, their thickness, and for the block the length of its flat
    // half, the slope of the other half and how far its front end juts out.
    struct Shape {
        sglVec2f first{-1, 0.4f}, second{-0.4f, 0.4f};
        float thickness = 0.4f, length = 0.3f, slope = 0.3f, overhang = 0;
        int sides = 48;
    };
    // Two rings, and a block whose front leans back in its right half.
    const auto makePart = [](const Shape& shape) {
        test::Corners corners;
        for (const sglVec2f& centre : {shape.first, shape.second})
            for (const sglVec3f& corner :
                 test::MakeTubeCorners(0.25f, 0.12f, shape.thickness, shape.sides))
                corners.push_back(corner + sglVec3f{centre.x, centre.y, 0});
        // The block consists of two boxes: the flat half from 0.3 to 0.6, and the leaning half,
        // 0.3 long, behind it to the right.
        for (const bool leans : {false, true})
            for (const sglVec3f& corner : test::MakeCubeCorners()) {
                // The distance from the left side of this half. Another length stretches the flat
                // half and shifts the leaning one.
                float x = corner.x < 0 ? 0 : leans ? 0.3f : shape.length;
                // Moves just the front edge of the right end, so that the end is no longer
                // upright.
                if (leans && corner.x > 0 && corner.z > 0) x += shape.overhang;
                // The front falls back in proportion to x: at the right end by 0.3 * 0.3 = 0.09,
                // so z is 0.2 - 0.09 = 0.11 there.
                const float back = leans && corner.z > 0 ? x * shape.slope : 0;
                corners.push_back({0.3f + x + (leans ? shape.length : 0), corner.y * 0.2f,
                                   corner.z * FRONT - back});
            }
        return corners;
    };
    const Shape former;
    // Points on the rims of the bores, 0.12 to the right of their centres. With Alt the centres
    // are measured.
    const sglVec3f firstRim{-0.88f, 0.4f, FRONT}, secondRim{-0.28f, 0.4f, FRONT};
    const sglVec3f left{0.3f, 0.2f, FRONT}, middle{0.6f, 0.2f, FRONT}, right{0.9f, 0.2f, 0.11f};
    // Even 8 sides still count as the same bore. When both bores move, their distance remains 0.6
    // but is told, as its ends have gone. The second ring moved by 0.05 still has its face under
    // the clicked point, so the end's angle isn't told. Moved far away it hasn't, and that angle
    // is told.
    const struct {
        const char* change;
        Shape shape;
        /// The distance, the place of the second bore, the angles of corners, of the front and of
        /// the block's end.
        std::array<bool, 5> told;
    } cases[] = {
        {"finer", {.sides = 64}, {}},
        {"coarser", {.sides = 20}, {}},
        {"no longer round", {.sides = 8}, {}},
        {"second bore", {.second = {-0.35f, 0.4f}}, {true, true, false, false, false}},
        {"far away", {.second = {-0.4f, -0.5f}}, {true, true, false, false, true}},
        {"first bore", {.first = {-1, 0.3f}}, {true, false, false, true, false}},
        {"both bores", {{-0.6f, 0.4f}, {0, 0.4f}}, {true, true, false, true, true}},
        {"thicker", {.thickness = 0.9f}, {true, true, false, true, true}},
        {"longer", {.length = 0.7f}, {false, false, true, true, true}},
        {"shorter", {.length = 0.2f}, {false, false, true, true, true}},
        {"steeper", {.slope = 0.5f}, {false, false, true, true, false}},
        {"longer, steeper", {.length = 0.7f, .slope = 0.5f}, {false, false, true, true, true}},
        {"turned end", {.overhang = 0.1f}, {false, false, true, false, true}},
    };
    test::AddSolid(*m_core, makePart(former));
    QStringList readings{
        Measure<CLitQueryQuotationBetweenPoints>({firstRim, secondRim}, Qt::AltModifier),
        Measure<CLitQueryText1Point>({secondRim}, Qt::AltModifier, LitLabelMode::COORDINATES),
        Measure<CLitQueryQuotationAngle>({middle, left, right}),
        Measure<CLitQueryQuotationBetweenPlanes>({{-1, 0.59f, FRONT}, {0.75f, 0.03f, 0.155f}})};
    const sglVec3f ring{-0.4f, 0.59f, FRONT}, end{0.9f, 0.03f, -0.05f};
    // The right end of the block can be clicked only from the side. It is measured against the
    // second ring's face.
    m_viewport->GetCamera()->SetFrame({{7, 0, 7}, {1, 0, -1}, {0, 1, 0}});
    readings << Measure<CLitQueryQuotationBetweenPlanes>({ring, end});
    // Comes after all the clicks and before the common saving, so both variants go through the
    // same checks.
    if (isOlder) ReopenAsOlderDocument();
    // The file holds the part's vertices less exactly than the anchors.
    m_core->GetIOManager()->SetIOCompressionBits(16);
    SaveAtRestAndReopen();
    TellOfChangedParts(*m_core);
    EXPECT_EQ(ErrorsOf(*m_core), "");
    for (const auto& [change, shape, told] : cases) {
        SCOPED_TRACE(change);
        const std::string message = TellOfOtherPart(makePart(shape));
        for (std::size_t i = 0; i < told.size(); ++i)
            EXPECT_EQ(message.find(readings[i].toStdString() + ':') != message.npos, told[i])
                << readings[i].toStdString() << " in " << message;
    }
}

TEST_F(LitFormerSizesTest, OfBoresAndAnglesAreTold) { CheckBoresAndAngles(false); }

TEST_F(LitFormerSizesTest, OfBoresAndAnglesInOlderDocumentsAreTold) { CheckBoresAndAngles(true); }

TEST_F(LitFormerSizesTest, AcrossAShaftAreToldOnceItIsThicker) {
    // Along x. The cut through its axis has corners where the mesh has them.
    const auto makePart = [](float radius, float length, int sides = 48) {
        test::Corners corners = test::MakeTubeCorners(radius, 0, length, sides);
        for (sglVec3f& corner : corners)
            corner = {corner.z, corner.x, corner.y};
        return corners;
    };
    test::AddSolid(*m_core, makePart(0.3f, 1.6f));
    // Cuts the shaft along its axis, so that the view from above shows a flat section.
    test::AddPlane(*m_core, {}, {0, 0, -1});
    const QString across =
        Measure<CLitQueryQuotationBetweenPoints>({{0, 0.295f, 0}, {0, -0.295f, 0}});
    EXPECT_NE(across, "");
    SaveAtRestAndReopen();
    // A finer mesh and a longer shaft leave the thickness as it was; just the larger radius below
    // changes it.
    EXPECT_EQ(TellOfOtherPart(makePart(0.3f, 1.6f, 64)), "");
    EXPECT_EQ(TellOfOtherPart(makePart(0.3f, 1.8f)), "");
    EXPECT_NE(TellOfOtherPart(makePart(0.35f, 1.6f)), "");
}

TEST_F(LitFormerSizesTest, OverallDimensionsOfAShaftAreItsDiameterWhateverItsMesh) {
    const auto makePart = [](float radius, int sides) {
        return test::MakeTubeCorners(radius, 0, 1, sides);
    };
    // 46 isn't a multiple of 4, so the mesh can't have corners on both axes, and its box is
    // slightly narrower than the diameter in one direction.
    const auto part = test::AddSolid(*m_core, makePart(0.3f, 46));
    const LitRef<CLitProperty> volume =
        FindShownProperty(*part, CLitPropIDServer::Instance().GetID(u"Actor.Prop.BboxVolume"));
    // The volume shown for the part has to give the diameter of 0.60 both ways, like the
    // dimensions below.
    EXPECT_TRUE(dynamic_cast<const CLitPropString&>(*volume).GetValue().endsWith(
        u"= 0.60 x 0.60 x 1.00 mm"));
    const auto overall = LitMake<CLitCmdAddDimensions>(*m_core);
    overall->SetObjects({part.get()});
    GetHistory().PushCommand(overall);
    SaveAtRestAndReopen();
    EXPECT_EQ(TellOfOtherPart(makePart(0.3f, 50)), "");
    // The diameter differs by 0.0004, well within the chordal error of 0.01 that the new mesh
    // admits.
    EXPECT_EQ(TellOfOtherPart(makePart(0.3002f, 46), 0.01f), "");
    const std::string message = TellOfOtherPart(makePart(0.303f, 46));
    // The message quotes the former diameter, since the new one is 0.606. The length is the same
    // and must not be mentioned.
    EXPECT_NE(message.find(": 0.60 mm"), message.npos) << message;
    EXPECT_EQ(message.find(": 1.00 mm"), message.npos) << message;
}

TEST_F(LitFormerSizesTest, CornersOfACutLieOnEdgesOfThePart) {
    const Sizes sizes;
    const auto makePart = [&](const Sizes& present) {
        test::Corners corners = MakePart(present);
        // The block's upper edges end before the lower ones.
        for (sglVec3f& corner : corners)
            if (corner.x > 0 && corner.y > 0 && corner.z > 0) corner.z = 0;
        return corners;
    };
    test::AddSolid(*m_core, makePart(sizes));
    // The cut lies at a height where both the upper and the lower edges of the block still exist.
    // The share is 0.66 * 16 = 10.56 steps, so the second cut meets the rim between two corners of
    // the mesh.
    constexpr float CUT = -0.1f, SHARE = 0.66f;
    const auto across = test::AddPlane(*m_core, {0, 0, CUT}, {0, 0, -1});
    // Between two corners of the section, which lie on the block's left edges along z.
    const QString height =
        Measure<CLitQueryQuotationBetweenPoints>({{0.3f, 0.2f, CUT}, {0.3f, -0.2f, CUT}});
    EXPECT_NE(Measure<CLitQueryQuotationPlanePoint>({{0.6f, 0, CUT}, {0.8f, 0.1f, CUT}}), "");
    // The first cut would hide the front of the part that is clicked next.
    GetManager().SetActorVisibilityMode(across.get(), LIT_MODE_HIDDEN);
    // Through the axis of the disc.
    const sglVec3f end = GetRim(sizes, SHARE), way = end - sglVec3f{-1, -0.6f, FRONT};
    // The normal is at right angles to the way from the centre to the rim: way.x * way.y - way.y *
    // way.x = 0. The cut therefore contains the disc's axis.
    test::AddPlane(*m_core, end, {way.y, -way.x, 0});
    // Start, end and a point between them. The end is a corner of the cut and lies on a side of
    // the mesh, up to 0.0009 inside the true circle.
    const std::vector<sglVec3f> rim{GetRim(sizes, 0), end, GetRim(sizes, 0.25f)};
    EXPECT_NE(Measure<CLitQueryQuotationArc>(rim), "");
    const QString radius = Measure<CLitQueryQuotationBetweenPoints>({{-1, -0.6f, FRONT}, end});
    EXPECT_NE(Measure<CLitQueryQuotationRadius3Points>(rim, {}, true), "");
    SaveAtRestAndReopen();
    TellOfChangedParts(*m_core);
    EXPECT_EQ(ErrorsOf(*m_core), "");
    // A wider block changes neither reading, because the section was measured on its left side at
    // x = 0.3.
    const struct {
        Sizes present;
        QStringList told;
    } cases[] = {{{.height = 0.5f}, {height}}, {{.width = 0.7f}, {}}, {{.radius = 0.9f}, {radius}}};
    for (const auto& [present, told] : cases) {
        const QString message = QString::fromStdString(TellOfOtherPart(makePart(present)));
        for (const QString& reading : {height, radius})
            EXPECT_EQ(message.contains(reading + u':'), told.contains(reading))
                << message.toStdString();
    }
}

#include "engine/measurements/base/LitChangedParts.h"

#include "engine/measurements/tools/LitCmdAddDimensions.h"
#include "engine/measurements/tools/LitPlacement.h"
#include "engine/measurements/tools/LitQueryEdges.h"
#include "engine/measurements/tools/LitQueryPlanes.h"
#include "engine/measurements/tools/LitQueryPoints.h"
#include "engine/measurements/tools/LitQueryText1Point.h"
#include "engine/measurements/tools/LitUIQueryCommands.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/engine/annotations/TextFixture.h"

#include <QFile>
#include <QRegularExpression>

#include <cmath>

namespace {

/// On a part with a block and a piece of a disc.
class LitFormerSizesTest : public TextFixture {
protected:
    static constexpr float FRONT = 0.2f;
    struct Sizes {
        float width = 0.6f, height = 0.4f, radius = 0.8f, angle = 1.5f;
    };

    static sglVec3f GetRim(const Sizes& sizes, float share, float z = FRONT) {
        const float angle = sizes.angle * share;
        return {sizes.radius * std::cos(angle) - 1, sizes.radius * std::sin(angle) - 0.6f, z};
    }
    static test::Corners MakePart(const Sizes& sizes) {
        test::Corners corners;
        for (const sglVec3f& corner : test::MakeCubeCorners())
            corners.push_back({0.3f + (corner.x + 1) * sizes.width / 2, corner.y * sizes.height / 2,
                               corner.z * FRONT});
        constexpr int SIDES = 16;
        const sglVec3f above{-1, -0.6f, FRONT}, below{-1, -0.6f, -FRONT};
        const auto at = [&](int side, float z) { return GetRim(sizes, float(side) / SIDES, z); };
        for (int i = 0; i < SIDES; ++i) {
            corners.insert(corners.end(), {above, at(i, FRONT), at(i + 1, FRONT)});
            corners.insert(corners.end(), {below, at(i + 1, -FRONT), at(i, -FRONT)});
            test::AddQuad(corners, at(i, -FRONT), at(i + 1, -FRONT), at(i + 1, FRONT),
                          at(i, FRONT));
        }
        test::AddQuad(corners, below, at(0, -FRONT), at(0, FRONT), above);
        test::AddQuad(corners, at(SIDES, -FRONT), below, above, at(SIDES, FRONT));
        return corners;
    }

    template <class Tool, class... Arguments>
    QString Measure(const std::vector<sglVec3f>& points, Qt::KeyboardModifiers keys = {},
                    Arguments... arguments) {
        m_viewport->RedrawNow();
        CLitUIQueryCommands(m_viewport.get(), m_core.get()).StartTool(LitMake<Tool>(arguments...));
        for (const sglVec3f& point : points)
            Click(Project(point).toPoint(), keys);
        Click({590, 10});
        auto* const measurement =
            dynamic_cast<CLitActor*>(GetSelections().GetSingleSelectedGroup());
        return measurement ? measurement->GetDisplayName() : QString();
    }
};

} // namespace

TEST_F(LitFormerSizesTest, OfPointsAndArcsAreToldOnceThePartHasOthers) {
    const Sizes sizes;
    LitRef<CLitActor> part = test::AddSolid(*m_core, MakePart(sizes));
    const sglVec3f left{0.3f, 0.2f, FRONT}, right{0.9f, 0.2f, FRONT}, face{0.62f, 0.03f, FRONT};
    using Distance = CLitQueryQuotationBetweenPoints;
    const QString width = Measure<Distance>({left, right});
    const QString toFace = Measure<Distance>({left, face});
    const QString arc = Measure<CLitQueryQuotationArc>({GetRim(sizes, 0.5f)}, Qt::AltModifier);
    // On edges, where no corner ever was.
    const sglVec3f onEdges[] = {{0.5f, 0.2f, FRONT}, {0.91f, 0.05f, FRONT}, {-0.7f, -0.6f, FRONT}};
    for (const sglVec3f& point : onEdges)
        EXPECT_NE(Measure<Distance>({left, point}), "");
    const QString toEdge = Measure<CLitQueryQuotationLinePoint>({{0.3f, 0.05f, FRONT}, right});
    const QString corner = Measure<CLitQueryText1Point>({right}, {}, LitLabelMode::COORDINATES);
    // From the right.
    m_viewport->GetCamera()->SetFrame({{7, 0, 7}, {1, 0, -1}, {0, 1, 0}});
    const QString toSide = Measure<CLitQueryQuotationPlanePoint>({{0.9f, 0.03f, 0}, left});
    const QString length = MakeMeasurementName(*m_core, LIT_WORD_LINEAR, 1),
                  height = MakeMeasurementName(*m_core, LIT_WORD_LINEAR, 2);
    const auto overall = LitMake<CLitCmdAddDimensions>(*m_core);
    overall->SetObjects({part.get()});
    GetHistory().PushCommand(overall);
    SaveAtRestAndReopen();
    TellOfChangedParts(*m_core);
    EXPECT_EQ(ErrorsOf(*m_core), "");
    LitActorList actors;
    GetScene().GetAllActors(actors);
    part = *std::ranges::find_if(actors, &CLitActor::IsMesh);
    const struct {
        const char* change;
        Sizes sizes;
        QStringList told;
    } cases[] = {{"wider", {.width = 0.7f}, {width, toEdge, toSide, corner, length}},
                 {"narrower", {.width = 0.5f}, {width, toEdge, toSide, corner, length}},
                 {"higher", {.height = 0.5f}, {corner, height}},
                 {"larger arc", {.radius = 0.9f}, {arc, height}},
                 {"longer arc", {.angle = 1.7f}, {arc, length}}};
    for (const auto& [change, present, told] : cases) {
        SCOPED_TRACE(change);
        const auto other = test::AddSolid(*m_core, MakePart(present));
        ASSERT_TRUE(CLitSceneManager::SwapMeshGeometry(part.get(), other.get()));
        m_core->GetErrorManager()->RemoveAllErrors();
        TellOfChangedParts(*m_core);
        const QString message = QString::fromStdString(ErrorsOf(*m_core));
        for (const QString& reading : {width, toFace, arc, toEdge, toSide, corner, length, height})
            EXPECT_EQ(message.contains(reading + u':'), told.contains(reading))
                << reading.toStdString() << " in " << message.toStdString();
        ASSERT_TRUE(CLitSceneManager::SwapMeshGeometry(part.get(), other.get()));
        GetManager().SetActorVisibilityMode(other.get(), LIT_MODE_HIDDEN);
    }
}

TEST_F(LitFormerSizesTest, OfOlderDocumentsAreToldIfTheFormerPartsWereSeen) {
    const sglVec3f left{0.3f, 0.2f, FRONT}, right{0.9f, 0.2f, FRONT}, face{0.62f, 0.03f, FRONT};
    LitRef<CLitActor> part = test::AddSolid(*m_core, MakePart({}));
    const QString width = Measure<CLitQueryQuotationBetweenPoints>({left, right}),
                  toFace = Measure<CLitQueryQuotationBetweenPoints>({left, face}),
                  toEdge = Measure<CLitQueryQuotationLinePoint>({{0.3f, 0.05f, FRONT}, right});
    const QTemporaryDir folder;
    const QString path = folder.filePath("older.vrkXml");
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));
    // They know nothing of corners.
    for (const QString& name : {path, folder.filePath("older.vrkSce")}) {
        QFile file(name);
        ASSERT_TRUE(file.open(QFile::ReadWrite));
        QString text = QString::fromUtf8(file.readAll());
        text.remove(QRegularExpression("<Quotation.Corners [^>]*>"));
        file.resize(0);
        file.write(text.toUtf8());
    }
    ShowDocument(path);
    TellOfChangedParts(*m_core);
    SaveAtRestAndReopen();
    LitActorList actors;
    GetScene().GetAllActors(actors);
    part = *std::ranges::find_if(actors, &CLitActor::IsMesh);
    const auto other = test::AddSolid(*m_core, MakePart({.width = 0.7f}));
    ASSERT_TRUE(CLitSceneManager::SwapMeshGeometry(part.get(), other.get()));
    TellOfChangedParts(*m_core);
    const QString message = QString::fromStdString(ErrorsOf(*m_core));
    for (const QString& reading : {width, toFace, toEdge})
        EXPECT_EQ(message.contains(reading + u':'), reading != toFace)
            << reading.toStdString() << " in " << message.toStdString();
}

TEST_F(LitFormerSizesTest, CornersOfACutWereNeverCornersOfThePart) {
    const Sizes sizes;
    test::Corners corners = MakePart(sizes);
    // The block's upper edges end before the lower ones.
    for (sglVec3f& corner : corners)
        if (corner.x > 0 && corner.y > 0 && corner.z > 0) corner.z = 0;
    test::AddSolid(*m_core, corners);
    constexpr float CUT = -0.1f, SHARE = 0.66f;
    const auto across = test::AddPlane(*m_core, {0, 0, CUT}, {0, 0, -1});
    EXPECT_NE(Measure<CLitQueryQuotationBetweenPoints>({{0.3f, 0.2f, CUT}, {0.3f, -0.2f, CUT}}),
              "");
    EXPECT_NE(Measure<CLitQueryQuotationPlanePoint>({{0.6f, 0, CUT}, {0.8f, 0.1f, CUT}}), "");
    GetManager().SetActorVisibilityMode(across.get(), LIT_MODE_HIDDEN);
    // Through the axis of the disc.
    const sglVec3f end = GetRim(sizes, SHARE), way = end - sglVec3f{-1, -0.6f, FRONT};
    test::AddPlane(*m_core, end, {way.y, -way.x, 0});
    const std::vector<sglVec3f> rim{GetRim(sizes, 0), end, GetRim(sizes, 0.25f)};
    EXPECT_NE(Measure<CLitQueryQuotationArc>(rim), "");
    EXPECT_NE(Measure<CLitQueryQuotationRadius3Points>(rim, {}, true), "");
    SaveAtRestAndReopen();
    TellOfChangedParts(*m_core);
    EXPECT_EQ(ErrorsOf(*m_core), "");
}

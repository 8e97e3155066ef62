/*
 * Checks vector export mainly through the record that it leaves in the manager: hidden lines, hot
 * spots, caps, shadows and traced regions. Tests build a small scene, run an export and compare
 * the record with sizes worked out from the scale of 200 pixels for a unit. States taken before
 * and after show whether the screen or the undo history was touched. WriteExport() replays the
 * record where the written drawing itself matters.
 */
#include "engine/vectorize/export/LitVectorizeManager.h"

#include "engine/annotations/arrows/LitDrawRLArrowKinds.h"
#include "engine/annotations/arrows/LitRLArrowLinear.h"
#include "engine/commands/views/LitCmdChangeListViews.h"
#include "engine/paper/captures/LitVectorImageFromDetailView.h"
#include "engine/paper/images/LitDropFile.h"
#include "engine/paper/lens/LitDigger.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/paper/widgets/Lit2dWidgetArea.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/vectorize/hiddenlines/LitOcclusion.h"
#include "engine/vectorize/write/LitVectoWriterSVG.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/services/LitProgressBar.h"
#include "Fennix/values/LitLink.h"
#include "platform/Registry.h"
#include "platform/SafeFile.h"
#include "tests/engine/annotations/MarkFixture.h"
#include "tests/engine/vectorize/export/ExportedDrawing.h"
#include "tests/engine/vectorize/hiddenlines/HiddenLinesFixture.h"
#include "tests/support/ScriptedPrompts.h"

#include <QImage>
#include <QPixmap>
#include <QPolygonF>
#include <QTemporaryDir>
#include <QXmlStreamReader>

namespace {

// Remove() runs the fixture's own m_remover, while Export() runs the manager of the core. Each has
// its own settings: GetSettings() changes those of the first, GetVectorizer() leads to those of
// the second.
class VectorExport : public HiddenLinesFixture {
protected:
    CLitVectorizeManager& GetVectorizer() { return *m_core->GetVectorizeManager(); }
    QString GetPath() const { return m_folder.filePath(QStringLiteral("view.svg")); }

    // Returns the manager's own record and no copy, so read what is needed of it before the next
    // export. A failure is noted, and the test goes on.
    const CLitVectorizeSave& Export() {
        EXPECT_TRUE(GetVectorizer().Export(GetPath()));
        return *GetVectorizer().GetWriter();
    }

    static QRectF GetBounds(const std::vector<std::vector<sglVec3f>>& paths) {
        QPolygonF all;
        for (const auto& path : paths)
            for (const sglVec3f& point : path)
                all << QPointF(point.x, point.y);
        return all.boundingRect();
    }
    static QRectF GetBounds(const CLitRasterToVector& traced) {
        std::vector<CLitRasterToVector::Path> paths;
        traced.GetPaths(paths);
        return GetBounds(paths);
    }
    QPointF ToMillimetres(const QPointF& pixel) const {
        const sglVec2f point = CLitPaperOutputManager::ScreenToPaper(
            m_viewport.get(), {float(pixel.x()), float(pixel.y())});
        return {point.x, point.y};
    }
    // Leaves one step undone, so that the counts of done and of recorded steps differ. A run that
    // adds a step or drops the undone one then shows in GetState().
    void LeaveUndoneStep(CLitActor& actor) {
        test::ChangeValue<CLitPropUChar>(actor, u"Actor.Alpha", std::uint8_t(100));
        m_core->GetCommandManager()->Undo();
    }

    /// What an export must leave alone.
    struct State {
        bool operator==(const State&) const = default;
        std::vector<std::uint8_t> m_screen;
        std::size_t m_nDone, m_nRecorded;
    };
    State GetState() {
        const auto picture = m_viewport->ReadPicture();
        const CLitCommandManager& history = *m_core->GetCommandManager();
        return {{picture->GetPixels(),
                 picture->GetPixels() + picture->GetStride() * picture->GetHeight()},
                history.GetDoneCount(),
                history.GetHistory().size()};
    }

    QTemporaryDir m_folder;
};

TEST_F(VectorExport, CullingLeavesOutWhatIsWhollyCovered) {
    // The front view looks down the z axis, so the cover at z = 1 lies before the two blocks at z
    // = 0. The peeping one ends at x = 0.52, which leaves 0.02 units or 4 pixels in sight.
    const auto cover = AddBlock({-0.5f, -0.5f, 1}, {0.5f, 0.5f, 1.1f});
    const auto covered = AddBlock({-0.2f, -0.2f, 0}, {0.2f, 0.2f, 0.1f});
    const auto peeping = AddBlock({0.3f, -0.2f, 0}, {0.52f, 0.2f, 0.1f});
    GetSettings().m_bOcclusionCulling = true;
    Remove();
    // The fixture asks for hidden lines, so a block that was merely found to be covered would have
    // some here. None at all means that culling took it out beforehand.
    EXPECT_TRUE(GetLines(covered.get(), {HLR_HIDDEN}).empty());
    EXPECT_FALSE(GetVisible(peeping.get()).empty());
    test::ChangeValue<CLitPropUChar>(*cover, u"Actor.Alpha", std::uint8_t(100));
    Remove();
    EXPECT_FALSE(GetVisible(covered.get()).empty());
}

TEST_F(VectorExport, OtherViewsAndEyesAroundTheSceneFindWhatTheCameraMisses) {
    const auto housing = AddBlock({-0.5f, -0.5f, 0}, {0.5f, 0.5f, 1});
    const auto inside = AddBlock({-0.2f, -0.2f, 0.3f}, {0.2f, 0.2f, 0.6f});
    const auto behind = AddBlock({-0.2f, -0.2f, -0.5f}, {0.2f, 0.2f, -0.1f});
    // The view is captured from behind, where the housing does not cover the block at negative z,
    // before the camera goes to the front.
    LookFrom({1, 1, -10}, false);
    const LitRef<CLitView> back = m_core->GetViewManager()->CaptureView(*m_viewport, "Back", false);
    LookFrom({0, 0, 10}, false);
    const State before = GetState();

    using Set = std::set<CLitActor*>;
    CLitOcclusion occlusion(*m_viewport, {housing.get(), inside.get(), behind.get()});
    occlusion.m_views = {back.get()};
    EXPECT_EQ(occlusion.FindOccluded(CLitOcclusion::ANIMATION), (Set{inside.get(), behind.get()}));
    // The captured view sees the block behind the housing, so only the enclosed one stays hidden.
    // Below, eyes around the scene reach the same result from the current camera.
    EXPECT_EQ(occlusion.FindOccluded(CLitOcclusion::VIEWS), Set{inside.get()});
    occlusion.m_bSampleAroundScene = occlusion.m_bCoarseSampling = true;
    EXPECT_EQ(occlusion.FindOccluded(CLitOcclusion::CURRENT_CAMERA), Set{inside.get()});
    EXPECT_TRUE(GetState() == before);
}

TEST_F(VectorExport, TheLinesLieOnThoseOfTheTechnicalPicture) {
    // A shaft of two bodies, steep at its sides, in front of a block.
    test::Corners shaft = test::MakeTubeCorners(0.3f, 0, 1);
    for (const sglVec3f& corner : test::MakeTubeCorners(0.3f, 0, 1))
        shaft.push_back(corner + sglVec3f{0, 0, 1});
    CLitFrame place = At(-0.6f, -0.1f, 0);
    place.RotateAround(place.GetOrigin(), sglVec3f{-0.2f, 1, 0}.normalized(), 1.2f);
    const auto front = AddShape(shaft, place);
    const auto behind = AddBlock({-0.9f, -0.8f, -2}, {0.5f, 0.1f, -1.5f});
    for (const auto& part : {front, behind})
        test::ChangeValue<CLitPropColor>(*part, u"Actor.Color", CLitColor(255, 255, 255));
    GetScene().UpdateScene();
    // Outlines are computed after the mode is chosen and before the redraw, so that the grabbed
    // picture shows those of its own mode.
    const auto look = [this](std::int32_t mode) {
        m_viewport->GetRenderer().ApplyRenderMode(mode);
        GetScene().ComputeOutlines();
        m_viewport->RedrawNow();
        return m_window.screen()->grabWindow(m_window.winId()).toImage();
    };
    // The pictures are taken in this order, which leaves the renderer in technical mode for the
    // hidden line run below.
    const QImage plain = look(LIT_RENDER_SMOOTH), outlined = look(LIT_RENDER_SMOOTH_OUTLINE),
                 technical = look(LIT_RENDER_TECHNICAL);
    // A line is where green differs by more than 20 from the plain picture: 230 against 200
    // counts, 230 against 215 does not. Pixels outside of the picture never count, as the search
    // below may reach beyond its border.
    const auto isLine = [&](const QImage& picture, const QPoint& pixel) {
        return plain.valid(pixel) &&
               std::abs(qGreen(plain.pixel(pixel)) - qGreen(picture.pixel(pixel))) > 20;
    };
    Remove();
    const Lines lines = GetVisible(nullptr);
    for (const QImage& picture : {outlined, technical}) {
        // One way round: drawn pixels that are far from the computed lines. Adding a half takes
        // the centre of the pixel.
        int stray = 0;
        for (int y = 0; y < plain.height(); ++y)
            for (int x = 0; x < plain.width(); ++x)
                stray += isLine(picture, {x, y}) && GetDistance(lines, {x + 0.5, y + 0.5}) > 2;
        // The wall between the bodies may show a pixel or two where an edge of its triangles ends.
        EXPECT_LE(stray, 3);
    }
    // The other way round: each computed line is walked in steps of a pixel, and something must be
    // drawn within two pixels of it. A line of no length takes no step, so nothing is divided by
    // zero.
    int missing = 0;
    for (const QLineF& line : lines)
        for (double at = 0; at < line.length(); ++at) {
            const QPoint pixel = line.pointAt(at / line.length()).toPoint();
            bool near = false;
            for (int i = 0; i < 25; ++i)
                near = near || isLine(technical, pixel + QPoint(i % 5 - 2, i / 5 - 2));
            missing += !near;
        }
    EXPECT_EQ(missing, 0);
}

TEST_F(VectorExport, HotSpotsAreWhatIsSeenOfPartsWithOutsideLinksAndMakeSoundSvg) {
    const auto linked = AddBlock({0, 0.1f, 0}, {0.8f, 0.5f, 0.1f});
    linked->SetLink(CLitLink(QStringLiteral("https://example.org/?a=1&b=\"2\"")));
    linked->SetDisplayName(QStringLiteral("Plate"));
    linked->SetToolTipText(QStringLiteral("$(0#Actor.Name), left"));
    const auto ownTip = LitMake<CLitPropString>(u"Actor.LinkedToolTipPropertyName");
    ownTip->SetValue(QStringLiteral("Label String"));
    linked->SetLinkedToolTipPropertyName(ownTip.get());
    // Lies in front and covers the linked block from x = 0.6 on. Its own link leads to a view and
    // yields no hot spot.
    AddBlock({0.6f, 0, 1}, {0.9f, 0.6f, 1.1f})->SetLink(CLitLink(QStringLiteral("VIEW://first")));
    AddShape(test::MakeTubeCorners(0.3f, 0.1f, 0.2f), At(-0.5f, 0, 0));
    GetVectorizer().GetSettings().SetVectorizeOutputHotSpots(true);
    GetVectorizer().m_hlr.m_bEllipses = true;
    const CLitVectorizeSave& save = Export();
    ASSERT_EQ(save.m_hotSpots.size(), 1u);
    EXPECT_EQ(save.m_hotSpots[0]->m_toolTip, "Plate, left");
    // The outline ends at 0.6 instead of 0.8, where the front block begins. Pixels count
    // downwards, so the top left corner has the greater y of 0.5.
    const QRectF bounds = GetBounds(save.m_hotSpots[0]->m_outline);
    EXPECT_LT(QLineF(bounds.topLeft(), ToMillimetres(ToPixel({0, 0.5f, 0}))).length(), 1.5);
    EXPECT_LT(QLineF(bounds.bottomRight(), ToMillimetres(ToPixel({0.6f, 0.1f, 0}))).length(), 1.5);

    const QLocale former;
    // German writes decimals with a comma, and the writer has to cope with such a default. Only
    // EXPECT checks stand between here and the line that restores the former locale, so no early
    // return can skip it.
    QLocale::setDefault(QLocale(QLocale::German));
    CLitVectoWriterSVG writer;
    writer.Begin(GetPath(), save.m_size, nullptr);
    EXPECT_EQ(save.m_hiddenLines->GetArcs().size(), 2u);
    WriteExport(save, *m_viewport, writer);
    writer.WriteHotSpot(*save.m_hotSpots[0]);
    EXPECT_TRUE(writer.End());
    QLocale::setDefault(former);
    QFile file(GetPath());
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    QXmlStreamReader reader(&file);
    // The loop ends at the first error as well, which hasError() then reports.
    while (!reader.atEnd())
        reader.readNext();
    EXPECT_FALSE(reader.hasError());
}

TEST_F(VectorExport, CapsAndColoursAreTracedAndEverythingStaysAsItWas) {
    const auto block = AddBlock({-0.4f, -0.2f, -0.5f}, {0.4f, 0.2f, 0.5f});
    // Cuts the block at its middle. The cap measures 0.8 by 0.4 units, thus 160 by 80 pixels, and
    // the zoom of 2 must not change that.
    const auto plane = test::AddPlane(*m_core, {0, 0, 0}, {0, 0, -1});
    // One byte lies in the target beforehand, so its size at the end tells whether an export wrote
    // there.
    QFile file(GetPath());
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.putChar('x') && file.flush());
    m_viewport->SetZoom(2, false);
    LeaveUndoneStep(*block);
    const State before = GetState();

    GetVectorizer().GetSettings().SetVectorizeShadowsEnable(true);
    GetVectorizer().m_region.m_nDetails = 10;
    GetVectorizer().m_region.m_nColors = 4;
    // Without regions, with regions of the whole picture, and with those of single actors.
    // Settings outlast a pass, so each sets both flags.
    for (const auto& [regions, perActor] : {std::pair{false, false}, {true, false}, {true, true}}) {
        GetVectorizer().m_region.m_bEnable = regions;
        GetVectorizer().m_region.m_bPerActor = perActor;
        const CLitVectorizeSave& save = Export();
        ASSERT_EQ(save.m_overlayResults.size(), 1u);
        const QRectF cap = GetBounds(*save.m_overlayResults.at({block.get(), plane.get()}));
        EXPECT_NEAR(cap.width(), 160, 2);
        EXPECT_NEAR(cap.height(), 80, 2);
        // The shadow has a result of its own only while no regions are traced.
        EXPECT_EQ(bool(save.m_shadow), !regions);
        // Regions of the whole picture are filed under null, those of single actors under the
        // actor.
        EXPECT_EQ(save.m_regionResults.count(perActor ? block.get() : nullptr), regions ? 1u : 0u);
        if (regions && !perActor) {
            EXPECT_NEAR(GetBounds(*save.m_regionResults.at(nullptr)).width(), 160, 3);
        }
        EXPECT_TRUE(GetState() == before);
    }
    EXPECT_EQ(QFileInfo(GetPath()).size(), 1);
    EXPECT_FALSE(GetVectorizer().Export(m_folder.filePath(QStringLiteral("missing/view.svg"))));
}

TEST_F(VectorExport, HatchingAndPlanesLeaveTheRegionsOfCutPartsWhole) {
    const auto cut = AddBlock({-0.8f, -0.2f, -0.5f}, {-0.1f, 0.2f, 0.5f});
    AddBlock({0.1f, -0.3f, 0}, {0.8f, 0.3f, 0.1f});
    // Above the middle it lies in front of the other block.
    const auto plane = test::AddPlane(*m_core, {0, 0, 0}, {0, 1, -1});
    // Only the left block is given to the plane, so the right one stays uncut.
    plane->SetActors({cut.get()});
    plane->UpdateRenderStates(CLitMaterial(CLitColor(0, 255, 0, 200)));
    test::ChangeValue<CLitProp<bool>>(*plane, u"CuttingPlane.CuttingLineShow", false);
    GetVectorizer().m_region = {
        .m_bLight = false, .m_bEnable = true, .m_nColors = 8, .m_nDetails = 0};
    std::vector<CLitRasterToVector::Path> paths;
    Export().m_regionResults.at(nullptr)->GetPaths(paths);
    // One path for each block. The green of the plane or the lines of the hatching would add more.
    EXPECT_EQ(paths.size(), 2u);
}

TEST_F(VectorExport, AnOpenLensIsNoPartOfTheRegions) {
    const auto cover = AddBlock({-0.8f, -0.5f, 0}, {0.8f, 0.5f, 0.1f});
    const auto covered = AddBlock({-0.2f, -0.2f, -0.5f}, {0.2f, 0.2f, -0.4f});
    // Green sets the covered block apart, so it would add a region if the lens let it into the
    // traced picture.
    test::ChangeValue<CLitPropColor>(*covered, u"Actor.Color", CLitColor(0, 255, 0));
    GetVectorizer().m_region = {
        .m_bLight = false, .m_bEnable = true, .m_nColors = 4, .m_nDetails = 0};
    const auto trace = [&] {
        std::vector<CLitRasterToVector::Path> paths;
        Export().m_regionResults.at(nullptr)->GetPaths(paths);
        return paths.size();
    };
    ASSERT_EQ(trace(), 1u);

    const QPointF middle = ToMillimetres({300, 200});
    CLitDigger& lens = *m_viewport->GetDigger();
    LitDiggerState state;
    state.m_fRadius = float(middle.x() / 4);
    state.m_position = {float(middle.x()), float(middle.y()), 0};
    state.m_fDepth = 0.5f;
    state.m_nRenderer = LIT_BUTTON_ONION_SKIN;
    lens.RestoreState(state);
    const State without = GetState();
    m_viewport->SetInspector(&lens);
    const State with = GetState();
    // Shows that the open lens does change the screen; otherwise the unchanged count below would
    // prove nothing.
    EXPECT_FALSE(with.m_screen == without.m_screen);
    EXPECT_EQ(trace(), 1u);
    EXPECT_TRUE(GetState() == with);
}

TEST_F(VectorExport, ImagesOnTheSheetAndInTheSceneAreWrittenWithTheLines) {
    // Keeps the boxes of filled polygons without red, which fits the green of the dropped square
    // but no white shape.
    struct GreenShapes : CLitVectoWriter {
        void WritePolygon(std::span<const sglVec3f> points, const LitVectoPaint& paint) override {
            if (paint.m_fill && paint.m_fill->m_nRed == 0)
                m_places << GetBounds({{points.begin(), points.end()}});
        }
        QList<QRectF> m_places;
    } writer;
    const QString path = m_folder.filePath(QStringLiteral("square.svg"));
    platform::saveFile(path, "<svg xmlns='http://www.w3.org/2000/svg'>"
                             "<path d='M0 0h9v9h-9z' fill='#00ff00'/></svg>");
    ASSERT_TRUE(DropFile(*m_viewport, {150, 200}, path, true));
    ASSERT_TRUE(DropFile(*m_viewport, {450, 200}, path, false));
    auto* const outOfView =
        dynamic_cast<CLit2dWidgetPanel*>(DropFile(*m_viewport, {150, 200}, path, true));
    ASSERT_TRUE(outOfView);
    // Starts at the place of the first image and is moved out of view, so the count of two below
    // must not include it.
    outOfView->MoveBy({0, -500}, m_viewport.get());
    WriteExport(Export(), *m_viewport, writer);
    ASSERT_EQ(writer.m_places.size(), 2);
    for (const int x : {150, 450})
        EXPECT_TRUE(std::ranges::any_of(
            writer.m_places, [x](const QRectF& place) { return place.contains(x, 200); }));
}

TEST_F(VectorExport, ACancelledExportKeepsTheViewAndTheFormerRecord) {
    const auto block = AddBlock({-0.4f, -0.2f, -0.5f}, {0.4f, 0.2f, 0.5f});
    m_viewport->SetZoom(2, false);
    LeaveUndoneStep(*block);
    const CLitVectorizeSave* const former = &Export();
    const State before = GetState();

    // A progress bar without a window is cancelled through the registry.
    const auto progress = LitMake<CLitProgressBar>();
    GetVectorizer().m_pProgress = progress.get();
    const platform::RegistryKey key = platform::RegistryKey::currentUser().subkey(
        "Software\\Quillon Merquel\\KavroVornic\\Preferences");
    key.setValue("ProgressBarCancel", 1u);
    EXPECT_FALSE(GetVectorizer().Export(GetPath()));
    // The value lies in the registry of the user and would outlast the test, cancelling later
    // exports too, so it goes at once.
    key.removeValue("ProgressBarCancel");
    EXPECT_EQ(GetVectorizer().GetWriter(), former);
    EXPECT_TRUE(GetState() == before);
    // The first export had the same path, so this shows that a finished one creates no file
    // either.
    EXPECT_FALSE(QFile::exists(GetPath()));
}

TEST_F(VectorExport, ADetailViewKeepsItsDrawingWhenItIsRefreshed) {
    AddBlock({-0.4f, -0.2f, -0.5f}, {0.4f, 0.2f, 0.5f});
    QFile file(GetPath());
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("<svg xmlns='http://www.w3.org/2000/svg'><rect width='4' height='3'/></svg>");
    file.close();
    const auto detail = LitMake<CLitVectorImageFromDetailView>(m_core.get());
    detail->InitNew(*m_viewport, {10, 10, 100, 100}, GetPath());
    test::AddToScene(*detail, nullptr);
    const LitRef<CLitView> view =
        m_core->GetViewManager()->CaptureView(*m_viewport, "Detail", false);
    const auto add = LitMake<CLitCmdChangeListViews>(&GetManager());
    add->AddView(view.get());
    add->Apply();
    detail->SetView(*view, true);

    m_core->GetSelectionManager()->Select(detail.get());
    // Counted after the setup, so that only steps of the updates and the refresh would show.
    const std::size_t steps = m_core->GetCommandManager()->GetDoneCount();
    // Without hidden line removal the update fails. With it the update succeeds, and the view
    // keeps its path.
    GetVectorizer().GetSettings().SetVectorizeHLREnable(false);
    EXPECT_FALSE(detail->Update());
    GetVectorizer().GetSettings().SetVectorizeHLREnable(true);
    EXPECT_TRUE(detail->Update());
    EXPECT_TRUE(detail->GetImage());
    EXPECT_EQ(detail->GetFilePath(), GetPath());

    ScriptedPrompts user;
    CLitUICommands(m_viewport.get(), m_core.get()).RefreshCaptures();
    ASSERT_EQ(user.texts.size(), 1);
    EXPECT_TRUE(user.texts[0].contains(detail->GetDisplayName()));
    EXPECT_EQ(m_core->GetCommandManager()->GetDoneCount(), steps);
    EXPECT_FALSE(FindOrCreateWidgetArea(*m_core, LIT_AREA_DETAIL_VIEW, false));
}

using VectorExportOfMarks = MarkFixture;

TEST_F(VectorExportOfMarks, AnArrowInTheSceneIsFilledOnBothSidesOfThePartThatItPierces) {
    // The cube reaches from -0.4 to 0.4 and the arrow from -1 to 1, so the middle is inside of the
    // cube and an end sticks out on either side.
    test::AddSolid(*m_core, test::MakeCubeCorners(), test::MakeScaled({0.4f, 0.4f, 0.4f}));
    const auto arrow = AddMark<CLitRLArrowLinear, CLitDrawRLArrowLinear>({{-1, 0, 0}, {1, 0, 0}});
    Set<CLitProp<bool>>(*arrow, u"Text.StayOnTop", false);
    const QTemporaryDir folder;
    CLitVectorizeManager& vectorizer = *m_core->GetVectorizeManager();
    ASSERT_TRUE(vectorizer.Export(folder.filePath(QStringLiteral("view.svg"))));
    std::vector<CLitRasterToVector::Path> paths;
    // Regions were not switched on here, yet the arrow has an entry of its own.
    vectorizer.GetWriter()->m_regionResults.at(arrow.get())->GetPaths(paths);
    ASSERT_EQ(paths.size(), 2u);
}

} // namespace

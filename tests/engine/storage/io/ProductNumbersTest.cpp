/*
 * Checks that places and sizes seen in a document stay the same when a linked product is replaced
 * by one in another length unit. WritePump builds and saves the product, WritePlant a document
 * that links it, so the pump must be written first. Two tests insert one of them, note the text
 * from Describe at time 0 and at time 10, save, write the linked file anew and open the saved
 * document, where both texts must come out equal. The others look at the shape of a leader and at
 * the heights of points and axes.
 */
#include "engine/actors/axes/LitCS.h"
#include "engine/actors/axes/LitDrawCS.h"
#include "engine/actors/shapes/LitActorAxis.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/annotations/arrows/LitDrawRLArrowKinds.h"
#include "engine/annotations/arrows/LitRLArrowLinear.h"
#include "engine/annotations/labels/LitDrawText.h"
#include "engine/annotations/text/LitText.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/optimize/LitOptimizer.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "sgl/base/LitUserData.h"
#include "sgl/geosets/sglPointSet.h"
#include "sgl/nodes/sglGeode.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/support/ScriptedPrompts.h"

#include <QRegularExpression>
#include <QScopeGuard>

namespace {

/// A manual that links a pump, whose shaft lies in a group.
class ProductNumbersTest : public testing::Test {
protected:
    // The preference belongs to one shared instance and some tests turn it off. Setting it before
    // and after keeps a test that ended early from changing the next.
    void SetUp() override { CLitVornicPreferences::GetInstance().SetLoadProduct(true); }
    void TearDown() override { CLitVornicPreferences::GetInstance().SetLoadProduct(true); }

    QString At(const QString& name) const { return m_folder.filePath(name); }
    bool Save(const CLitVornic& core, const QString& name) const {
        return core.GetIOManager()->SaveByExtension(core.GetDocumentPath(), At(name), {});
    }
    static void SetUnit(const CLitVornic& core, std::int32_t unit) {
        CLitUnit length = core.GetUnitManager()->GetLengthUnit();
        length.SetRangeLitToSI(unit);
        core.GetUnitManager()->SetLengthUnit(length);
    }
    static CLitLocation MakeLocation(const sglVec3f& origin) {
        CLitFrame frame;
        frame.SetOrigin(origin);
        CLitLocation location;
        location.SetFrame(frame, false);
        return location;
    }
    // Renames the property wherever it occurs, so the file reads as one that does not have it. The
    // check before ensures that there was something to forget. The file is emptied first because
    // the new text is shorter and would leave the old end behind.
    void Forget(const char* name, const QByteArray& property) const {
        QFile file(At(name));
        ASSERT_TRUE(file.open(QFile::ReadWrite));
        const QByteArray content = file.readAll();
        ASSERT_TRUE(content.contains(property));
        file.resize(0);
        file.write(QByteArray(content).replace(property, "Unknown"));
    }
    /// At the shaft's corner.
    static void AddArrow(CLitVornic& core, CLitActor& shaft, const char* name, float scale) {
        // The anchors 0 and 1 of the arrow are replaced by ones that belong to the shaft, so the
        // arrow follows it. With scale 25.4 anchor 1 lies at (25.4, 0, 50.8), where scale 1 gives
        // (1, 0, 2).
        const auto arrow = LitMake<CLitRLArrowLinear>(&core);
        arrow->CLitObject::SetName(name);
        arrow->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawRLArrowLinear>().get()).get());
        core.GetSceneManager()->GetAssyRoot()->AddChild(arrow.get());
        for (const std::int32_t id : {0, 1}) {
            const auto anchor = LitMake<CLitAnchor3D>();
            anchor->m_nId = id;
            anchor->SetOwner(&shaft);
            anchor->SetOrigin(sglVec3f(float(id), 0, 2) * scale);
            arrow->RemoveAnchor(arrow->FindAnchor(id));
            arrow->AddAnchor(anchor.get());
        }
        arrow->CaptureNeutralSet();
    }
    // Goes to the given time, changes the location there through a command and returns to 0, so
    // callers go on at rest. The origin is the new place and not an offset. The time has to be set
    // first, since the command is to act there.
    static void Move(CLitVornic& core, CLitActor& part, int time, const sglVec3f& origin) {
        core.GetKeyframer()->SetTimePos(float(time), nullptr, true);
        const auto place = LitMake<CLitPropLocation>(IdOf(u"Actor.Location"));
        place->SetValue(MakeLocation(origin));
        const auto move = LitMake<CLitCmdChangePropertyMap>(core.GetPropertyManager());
        move->GetMap().SetProperty(&part, place);
        core.GetCommandManager()->PushCommand(move);
        core.GetKeyframer()->SetTimePos(0, nullptr, true);
    }
    // Two points, at heights 0 and scale, in a cloud that stands 3 * scale above its parent. In
    // the drive of the pump, itself at 5 * scale, they come to 8 and 9 for scale 1.
    static void AddCloud(CLitVornic& core, CLitAssyGroup& parent, float scale) {
        const auto set = sglMake<sglPointSet>();
        set->setNumPrimitives(2);
        set->setVertices(geoset::Fill<sglVec3f>(2, [&](std::size_t i) {
            return sglVec3f{0, 0, float(i)} * scale;
        }));
        const auto geode = sglMake<sglGeode>();
        geode->addGeometry(set.get());
        geode->setUserData(sglMake<CLitUserData>().get());
        const auto cloud = LitMake<CLitActorMesh>(&core);
        cloud->CLitObject::SetName("cloud");
        cloud->SetGeode(geode.get());
        parent.AddChild(cloud.get());
        cloud->SetLocalLocation(MakeLocation({0, 0, 3 * scale}));
        cloud->AddNeutralProperty(IdOf(u"Actor.Location"));
    }
    /// Converters write clouds so.
    void TurnIntoPoints(const char* name) const {
        // Renames both ends of the cloud's element; group 1 keeps attributes and content. The
        // match is not greedy, so it stops at the first closing tag and leaves later meshes alone.
        // The dot has to match line ends, since the element may run over several lines.
        QFile file(At(name));
        ASSERT_TRUE(file.open(QFile::ReadWrite));
        QString text = file.readAll();
        static const QRegularExpression s_cloud(
            R"(<CLitActorMesh( Ident="cloud".*?</)CLitActorMesh>)",
            QRegularExpression::DotMatchesEverythingOption);
        ASSERT_TRUE(text.contains(s_cloud));
        file.resize(0);
        file.write(text.replace(s_cloud, R"(<CLitActorPoint\1CLitActorPoint>)").toUtf8());
    }
    /// With lengths that many times as large.
    void WritePump(std::int32_t unit, float scale, const char* file) const {
        // Geometry, places, anchors and the axis are multiplied by the same scale. A pump in
        // inches with scale 1 and one in millimetres with 25.4 are thus equally large, while one
        // in millimetres with scale 1 has the same numbers but is 25.4 times smaller.
        const LitRef<CLitVornic> core = MakeDocument();
        core->GetSceneManager()->CreateScene();
        SetUnit(*core, unit);
        const auto drive = LitMake<CLitKAssyGroup>(core.get());
        drive->SetName("drive");
        core->GetSceneManager()->GetAssyRoot()->AddChild(drive.get());
        const LitRef<CLitActorMesh> shaft = AddPart(*core, *drive, "shaft", "Shaft", 2),
                                    lid = AddPart(*core, *drive, "lid", "Lid", 0);
        sglMatrixf matrix;
        // The entries 0, 5 and 10 on the diagonal get the same factor, so x, y and z grow alike.
        // It goes into the geometry and not into the places of the parts; the drive gets its
        // scaled place below.
        matrix[0] = matrix[5] = matrix[10] = scale;
        for (const LitRef<CLitActorMesh>& part : {shaft, lid})
            CLitOptimizer::TransformGeode(part->GetGeometryGeode(), matrix, true);
        drive->SetLocalLocation(MakeLocation({0, 0, 5 * scale}));
        drive->AddNeutralProperty(IdOf(u"Actor.Location"));
        AddArrow(*core, *shaft, "own", scale);
        const auto axes = LitMake<CLitCS>(core.get());
        axes->CLitObject::SetName("axes");
        axes->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawCS>().get()).get());
        drive->AddChild(axes.get());
        axes->SetLocalLocation(MakeLocation({0, 0, 3 * scale}));
        axes->AddNeutralProperty(IdOf(u"Actor.Location"));
        const auto axis = LitMake<CLitActorAxis>(core.get());
        axis->CLitObject::SetName("axis");
        axis->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawAxis>().get()).get());
        drive->AddChild(axis.get());
        axis->SetLength(6 * scale);
        axis->AddNeutralProperty(IdOf(u"Axis.Lenght"));
        AddCloud(*core, *drive, scale);
        TakeInEverything(*core);
        Move(*core, *lid, 10, {0, 4 * scale, 0});
        ASSERT_TRUE(Save(*core, file));
    }
    /// That links the pump, points at its shaft and moves its lid.
    void WritePlant(std::int32_t unit) const {
        // The pump must already be on disk as pump.vrkXml. Mark and lid get the same numbers
        // whatever the unit, so a second plant in another unit is not converted beforehand, as
        // WritePump can do with its scale.
        const LitRef<CLitVornic> core = MakeDocument();
        core->GetSceneManager()->CreateScene();
        SetUnit(*core, unit);
        ASSERT_TRUE(
            core->GetSceneManager()->InsertProduct(At("pump.vrkXml"), nullptr, "pump", true));
        AddArrow(*core, GetShaft(*core), "mark", 1);
        Move(*core, *core->GetSceneManager()->FindNodeByPath("pump.drive.lid")->AsActor(), 10,
             {0, 8, 0});
        ASSERT_TRUE(Save(*core, "plant.vrkXml"));
    }
    // The plant is a prefix with its dot: "plant." gives plant.pump.drive.shaft. The product has
    // to be loaded, for the result is used without a check.
    static CLitActor& GetShaft(const CLitVornic& core, const QString& plant = {}) {
        return *core.GetSceneManager()->FindNodeByPath(plant + "pump.drive.shaft")->AsActor();
    }
    /// What is seen of the shaft, and of an arrow that points at its corner.
    static std::string Describe(const CLitVornic& core, const QString& plant = {}) {
        // The order is fixed: the box of the shaft, one anchor of each arrow, then lid and axes,
        // 18 numbers or 21 with a plant. The node called arrow is looked up without the prefix, so
        // a test must add it to the outer document before.
        core.GetSceneManager()->GetSceneRoot();
        QStringList places;
        // Rounding to hundredths absorbs what is lost between units: 50.7999 becomes 5079.99, then
        // 5080, then 50.8.
        const auto add = [&places](const sglVec3f& point) {
            for (const float value : {point.x, point.y, point.z})
                places << QString::number(std::round(value * 100) / 100);
        };
        const CLitBBox bound = GetShaft(core, plant).GetWorldBound();
        add(bound.min);
        add(bound.max);
        const auto find = [&](const char* name) {
            return core.GetSceneManager()->FindNodeByPath(plant + name)->AsActor();
        };
        std::vector<CLitActor*> arrows{core.GetSceneManager()->FindNodeByPath("arrow")->AsActor(),
                                       find("pump.own")};
        if (!plant.isEmpty()) arrows.push_back(find("mark"));
        for (const CLitActor* const arrow : arrows)
            add(arrow->FindAnchor(1)->GetWorldFrame().GetOrigin());
        for (const char* const part : {"pump.drive.lid", "pump.drive.axes"})
            add(find(part)->GetWorldFrame().GetOrigin());
        return places.join(u' ').toStdString();
    }

    QTemporaryDir m_folder;
    ScriptedPrompts m_user;
};

} // namespace

TEST_F(ProductNumbersTest, a_leader_that_a_user_has_shaped_keeps_its_shape_in_another_unit) {
    {
        const LitRef<CLitVornic> core = MakeDocument();
        core->GetSceneManager()->CreateScene();
        SetUnit(*core, CLitUnit::LIT_UNIT_METER);
        CLitKAssyRoot& root = *core->GetSceneManager()->GetAssyRoot();
        const LitRef<CLitActorMesh> shaft = AddPart(*core, root, "shaft", "Shaft", 2);
        const auto label = LitMake<CLitText>(core.get());
        label->CLitObject::SetName("label");
        label->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawText>().get()).get());
        // The points of the leader are set by hand in metres. A millimetre document must show them
        // with a thousand times the number: 0.25 becomes 250 and -0.5 becomes -500.
        label->GetDrawText()->m_nAttachKind = LIT_ATTACH_USER;
        label->GetDrawText()->m_positionMiddle = {0, 0.25f, 0};
        label->GetDrawText()->m_positionCenter = {-0.5f, 0, 0};
        root.AddChild(label.get());
        const auto target = LitMake<CLitAnchor3D>();
        target->m_nId = LIT_ANCHOR_TARGET;
        target->SetOwner(shaft.get());
        label->AddAnchor(target.get());
        label->CaptureNeutralSet();
        TakeInEverything(*core);
        ASSERT_TRUE(Save(*core, "pump.vrkXml"));
    }
    const LitRef<CLitVornic> plant = MakeDocument();
    plant->GetSceneManager()->CreateScene();
    SetUnit(*plant, CLitUnit::LIT_UNIT_MILLIMETER);
    ASSERT_TRUE(plant->GetSceneManager()->InsertProduct(At("pump.vrkXml"), nullptr, "pump", true));
    const auto* const label =
        dynamic_cast<CLitText*>(plant->GetSceneManager()->FindNodeByPath("pump.label"));
    ASSERT_TRUE(label);
    EXPECT_EQ(label->GetDrawText()->m_positionMiddle, sglVec3f(0, 250, 0));
    EXPECT_EQ(label->GetDrawText()->m_positionCenter, sglVec3f(-500, 0, 0));
}

TEST_F(ProductNumbersTest, a_next_version_in_another_unit_is_as_large_as_the_former_one) {
    constexpr std::int32_t MM = CLitUnit::LIT_UNIT_MILLIMETER, INCH = CLitUnit::LIT_UNIT_INCH;
    // A case names the unit of the pump when it is inserted, that of its next version and the
    // factor between their numbers. In the first, 1 inch becomes 25.4 millimetres. In the last two
    // the numbers stay and just the unit changes, yet the manual must show the pump as before.
    constexpr struct {
        std::int32_t m_former, m_next;
        float m_scale;
        const char* m_file;
        /// The manual was saved before it knew these numbers.
        bool m_isOlder = false;
    } CASES[] = {
        {INCH, MM, 25.4f, "pump.vrkXml"},
        {INCH, MM, 25.4f, "pump.vrkXml", true},
        {INCH, MM, 25.4f, "pump.vrk"},
        {MM, INCH, 1 / 25.4f, "pump.vrkXml"},
        // Only the name of the unit was wrong.
        {INCH, MM, 1, "pump.vrkXml"},
        {MM, INCH, 1, "pump.vrk"},
    };
    for (const auto& [former, next, scale, file, isOlder] : CASES)
        for (const bool isLoaded : {true, false}) {
            SCOPED_TRACE(testing::Message() << former << ' ' << scale << ' ' << file << isLoaded);
            WritePump(former, 1, file);
            const LitRef<CLitVornic> core = MakeDocument();
            core->GetSceneManager()->CreateScene();
            SetUnit(*core, MM);
            ASSERT_TRUE(core->GetSceneManager()->InsertProduct(At(file), nullptr, "pump", true));
            CLitActor& shaft = GetShaft(*core);
            AddArrow(*core, shaft, "arrow", 1);
            const std::string atRest = Describe(*core);
            Move(*core, shaft, 10, {3, 0, 0});
            core->GetKeyframer()->SetTimePos(10, nullptr, true);
            const std::string moved = Describe(*core);
            // Without a visible move the comparisons at time 10 would say no more than those at
            // rest.
            EXPECT_NE(moved, atRest);
            core->GetKeyframer()->SetTimePos(0, nullptr, true);
            ASSERT_TRUE(Save(*core, "a.vrkXml"));

            if (isOlder) Forget("a.vrkXml", "Assy.Numbers");
            // Replaces the pump under the same file name after the manual was saved, so the manual
            // meets the new numbers when it is opened.
            WritePump(next, scale, file);
            CLitVornicPreferences::GetInstance().SetLoadProduct(isLoaded);
            // A chain: a.vrkXml is opened first and saved as b.vrkXml and c.vrk, which the next
            // rounds open in turn. A factor applied again at a save or an opening would show
            // there.
            for (const char* const name : {"a.vrkXml", "b.vrkXml", "c.vrk"}) {
                SCOPED_TRACE(name);
                const LitRef<CLitVornic> opened = OpenDocument(At(name));
                CLitKAssyGroup& root = *opened->GetSceneManager()->GetAssyRoot();
                CLitLoadOnDemandManager& loader = *opened->GetLoadOnDemandManager();
                // With loading off the shaft does not exist until this call, and Describe uses it
                // without a check.
                loader.LoadGroups({&root});
                EXPECT_EQ(Describe(*opened), atRest);
                // Loading a second time must start from the file again and not multiply what was
                // multiplied before.
                loader.UnloadGroups({&root}, true);
                loader.LoadGroups({&root});
                EXPECT_EQ(Describe(*opened), atRest) << "unloaded meanwhile";
                opened->GetKeyframer()->SetTimePos(10, nullptr, true);
                EXPECT_EQ(Describe(*opened), moved);
                opened->GetKeyframer()->SetTimePos(0, nullptr, true);
                ASSERT_TRUE(Save(*opened, "b.vrkXml"));
                ASSERT_TRUE(Save(*opened, "c.vrk"));
            }
            // The next round inserts a product and reaches into it at once, so loading must be on
            // again.
            CLitVornicPreferences::GetInstance().SetLoadProduct(true);
        }
}

TEST_F(ProductNumbersTest, what_a_product_links_stays_as_large_when_it_comes_in_another_unit) {
    constexpr std::int32_t MM = CLitUnit::LIT_UNIT_MILLIMETER, INCH = CLitUnit::LIT_UNIT_INCH;
    for (const std::int32_t pump : {MM, INCH})
        for (const auto& [former, next] : {std::pair(INCH, MM), std::pair(MM, INCH)}) {
            SCOPED_TRACE(testing::Message() << pump << ' ' << former << ' ' << next);
            WritePump(pump, 1, "pump.vrkXml");
            WritePlant(former);
            const LitRef<CLitVornic> core = MakeDocument();
            core->GetSceneManager()->CreateScene();
            SetUnit(*core, MM);
            ASSERT_TRUE(
                core->GetSceneManager()->InsertProduct(At("plant.vrkXml"), nullptr, "plant", true));
            CLitActor& shaft = GetShaft(*core, "plant.");
            AddArrow(*core, shaft, "arrow", 1);
            const std::string atRest = Describe(*core, "plant.");
            Move(*core, shaft, 10, {3, 0, 0});
            core->GetKeyframer()->SetTimePos(10, nullptr, true);
            const std::string moved = Describe(*core, "plant.");
            core->GetKeyframer()->SetTimePos(0, nullptr, true);
            ASSERT_TRUE(Save(*core, "a.vrkXml"));

            WritePlant(next);
            // The first round opens with loading on, the others with it off. The third opens what
            // the second has saved, so a size that grew with each save would show.
            for (const char* const name : {"a.vrkXml", "b.vrkXml", "b.vrkXml"}) {
                SCOPED_TRACE(name);
                const LitRef<CLitVornic> opened = OpenDocument(At(name));
                opened->GetLoadOnDemandManager()->LoadGroups(
                    {opened->GetSceneManager()->GetAssyRoot()});
                EXPECT_EQ(Describe(*opened, "plant."), atRest);
                opened->GetKeyframer()->SetTimePos(10, nullptr, true);
                EXPECT_EQ(Describe(*opened, "plant."), moved);
                opened->GetKeyframer()->SetTimePos(0, nullptr, true);
                ASSERT_TRUE(Save(*opened, "b.vrkXml"));
                // From now on they come when somebody asks for them.
                CLitVornicPreferences::GetInstance().SetLoadProduct(false);
            }
            CLitVornicPreferences::GetInstance().SetLoadProduct(true);
        }
}

TEST_F(ProductNumbersTest, points_and_axes_stay_where_they_are_in_another_unit) {
    const auto writePump = [this](std::int32_t unit, float scale) {
        WritePump(unit, scale, "pump.vrkXml");
        TurnIntoPoints("pump.vrkXml");
    };
    /// The heights of a point and of the ends of the axis.
    const auto getHeights = [](const CLitVornic& core) {
        core.GetSceneManager()->GetSceneRoot();
        const auto getBox = [&](const char* name) {
            return core.GetSceneManager()->FindNodeByPath(name)->AsKGroup()->GetWorldBound();
        };
        const CLitBBox axis = getBox("pump.drive.axis");
        return sglVec3f{getBox("pump.drive.cloud~2").GetCenter().z, axis.min.z, axis.max.z};
    };
    writePump(CLitUnit::LIT_UNIT_INCH, 1);
    const LitRef<CLitVornic> core = MakeDocument();
    core->GetSceneManager()->CreateScene();
    ASSERT_TRUE(core->GetSceneManager()->InsertProduct(At("pump.vrkXml"), nullptr, "pump", true));
    const sglVec3f heights = getHeights(*core);
    ASSERT_TRUE(Save(*core, "a.vrkXml"));
    writePump(CLitUnit::LIT_UNIT_MILLIMETER, 25.4f);
    // Three heights are compared as one vector, and the difference may have a length just under a
    // hundredth, since 25.4 is not exact as a float.
    EXPECT_LT((getHeights(*OpenDocument(At("a.vrkXml"))) - heights).length(), 0.01f);
}

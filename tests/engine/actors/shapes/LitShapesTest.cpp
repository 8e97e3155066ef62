/*
 * Takes primitives, wires, points, axes, PMI texts, surfaces, hot spots and CAD views through a
 * test document and checks their size, look and picking after edits, undo, copying, animation and
 * saving. Set makes an edit that GetHistory can undo and that may leave animation keys, while
 * setters called on an actor directly are used where no keys are wanted. What has to survive a
 * save is first put into the neutral state, then the document is reopened and the actor found
 * again with FindTwin. Many tests colour their object red and search the rendered picture with
 * FindRed, so nothing else in such a scene may be red.
 */
#include "engine/actors/pmi/LitActorCompositeKinds.h"
#include "engine/actors/pmi/LitDrawSurface.h"
#include "engine/actors/pmi/LitDrawText3DTexture.h"
#include "engine/actors/shapes/LitActorAxis.h"
#include "engine/actors/shapes/LitActorCurveWire.h"
#include "engine/actors/shapes/LitActorPoint.h"
#include "engine/actors/shapes/LitActorPrim.h"
#include "engine/actors/shapes/LitDrawPoint.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitHandDownLook.h"
#include "engine/commands/edit/LitKCmdChangeAssy.h"
#include "engine/document/core/LitPropertyText.h"
#include "engine/geometry/math/LitCurve.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/geometry/mesh/LitToColor.h"
#include "engine/render/images/LitTexture.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/selection/LitSelectionHotSpot.h"
#include "engine/storage/io/LitProjectSet.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitCADView.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"
#include "sgl/base/LitUserData.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "sgl/geosets/sglPointSet.h"
#include "sgl/state/sglLineStipple.h"
#include "sgl/state/sglLineWidth.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/engine/annotations/MarkFixture.h"
#include "tests/engine/storage/DocumentFixture.h"

#include <QFile>
#include <QImage>
#include <QTemporaryDir>

#include <algorithm>
#include <tuple>

namespace {

class LitShapesTest : public MarkFixture {
protected:
    // The type is given as an edit and so takes one step in the history, before any steps that a
    // test adds.
    LitRef<CLitActorPrim> AddPrimitive(LitDomainType type) {
        const auto actor = AddMark<CLitActorPrim, CLitDrawDomainPoint>({});
        Set<CLitPropEnum>(*actor, u"Domain1.DomainType", type);
        return actor;
    }

    /// Red, with its lower left corner at (-1, 0).
    LitRef<CLitActorCompositePmi> AddPmiText(const QString& string) {
        const auto pmi = AddMark<CLitActorCompositePmi, CLitDrawText3DTexture>({});
        auto& text = dynamic_cast<CLitDrawText3DTexture&>(*pmi->GetDrawables()[0]);
        text.m_bEnabled = true;
        text.m_location.Translate({-1, 0, 0});
        text.SetText(string);
        text.SetSize(0.5f);
        // Comes after the text and its size are set, so that both belong to what is captured.
        text.CaptureNeutralSet();
        pmi->AddComponent(&text);
        Set<CLitPropColor>(*pmi, u"Actor.Color", CLitColor(255, 0, 0));
        return pmi;
    }

    /// A red one, for as long as the test runs.
    QString SavePicture() const {
        const QString path = m_folder.filePath("picture.jpg");
        QImage picture(8, 8, QImage::Format_RGB888);
        picture.fill(Qt::red);
        EXPECT_TRUE(picture.save(path));
        return path;
    }

    // Measures what is drawn and not the property values, so a size that fits also proves that the
    // geometry was rebuilt.
    static sglVec3f SizeOf(const CLitActor& actor) { return actor.GetDrawablesBound().GetSize(); }
};

TEST_F(LitShapesTest, ANewTypeDerivesItsDimensionsAndUndoBringsTheOldOnesBack) {
    const auto actor = AddPrimitive(LIT_DOMAIN_CUBE);
    Set<Real>(*actor, u"Cube.Width", 2);
    Set<Real>(*actor, u"Domain1.Height", 4);
    Set<CLitPropColor>(*actor, u"Actor.Color", CLitColor(200, 0, 0));
    // Each shape is derived from the one before it. The sphere takes its diameter of 4 from the
    // height of the cube, not from the width of 2, and the later shapes carry the 4 on, even
    // through the line, which has only a length.
    const std::pair<LitDomainType, sglVec3f> steps[] = {{LIT_DOMAIN_SPHERE, {4, 4, 4}},
                                                        {LIT_DOMAIN_SQUARE, {4, 4, 0}},
                                                        {LIT_DOMAIN_CYLINDER, {4, 4, 4}},
                                                        {LIT_DOMAIN_LINE, {0, 0, 4}},
                                                        {LIT_DOMAIN_DISC, {4, 4, 0}}};
    for (const auto& [type, size] : steps) {
        Set<CLitPropEnum>(*actor, u"Domain1.DomainType", type);
        EXPECT_TRUE(AreNear({SizeOf(*actor)}, {size}, 0.01)) << type;
        CLitMaterial material;
        // The colour has to pass to the drawable of every new type.
        EXPECT_EQ(actor->GetMaterial(material).m_diffuse.m_nRed, 200) << type;
    }
    // As many undos as there were type edits, so the dimensions and the colour given before them
    // stay.
    for (std::size_t i = 0; i < std::size(steps); ++i)
        GetHistory().Undo();
    // The cube must have its own dimensions back, not 4 on every side: width 2 and height 4 as
    // set, and the depth of 10 that it had without being told.
    EXPECT_TRUE(AreNear({SizeOf(*actor)}, {{2, 10, 4}}));
    // Redo has to arrive at the same derived sizes as the first time.
    for (const auto& [type, size] : steps) {
        GetHistory().Redo();
        EXPECT_TRUE(AreNear({SizeOf(*actor)}, {size}, 0.01)) << "again " << type;
    }
}

TEST_F(LitShapesTest, APictureStaysOnAShapeThatIsResized) {
    const QString path = SavePicture();
    for (const LitDomainType type : {LIT_DOMAIN_CUBE, LIT_DOMAIN_CYLINDER}) {
        const auto actor = AddPrimitive(type);
        // A shape whose size changes gets new geometry. If the picture were not laid on it again,
        // there would be no texture coordinates.
        const auto isPlaced = [&] {
            return !actor->GetDrawables()[0]->getStateSet(0)->getTexCoords().empty();
        };
        Set<CLitPropPath>(*actor, u"Texture.Map.Path", path);
        EXPECT_TRUE(isPlaced());
        Set<Real>(*actor, u"Domain1.Height", 4);
        EXPECT_TRUE(isPlaced());
        // One that lies below reflections, too.
        Set<CLitPropEnum>(*actor, u"Actor.Env.Effect", LIT_ENV_CHROMIC);
        Set<CLitPropPath>(*actor, u"Texture.Map.Path", path);
        Set<Real>(*actor, u"Domain1.Height", 5);
        // The path was given after the effect, so the picture must count as shown, also once the
        // resize has rebuilt the shape.
        EXPECT_TRUE(actor->GetShownTexture());
    }
}

TEST_F(LitShapesTest, APrimitiveAndItsCopyComeBackWithTheirShape) {
    const auto actor = AddPrimitive(LIT_DOMAIN_SPHERE);
    Set<Real>(*actor, u"Domain1.OuterRadius", 3);
    Set<CLitPropEnum>(*actor, u"Domain1.DomainType", LIT_DOMAIN_CUBE);
    Set<Real>(*actor, u"Cube.Depth", 1);
    // Only the type and the depth are named for storing. The width and height of 6, derived from
    // the sphere's radius of 3, must come back all the same, giving 6 by 1 by 6.
    for (const QStringView key : {u"Domain1.DomainType", u"Cube.Depth"})
        actor->AddNeutralProperty(IdOf(key));
    // Cloned after the neutral properties were added, so that the copy has to bring them along.
    const auto copy = LitClone(*actor);
    copy->SetName("Copy");
    GetRoot().AddChild(copy.get());

    const LitRef<CLitVornic> other = Reopen();
    for (const auto& primitive : {actor, copy}) {
        const CLitActorPrim* const twin = FindTwin(*other, *primitive);
        ASSERT_TRUE(twin);
        EXPECT_TRUE(AreNear({SizeOf(*twin)}, {{6, 1, 6}}));
    }
}

TEST_F(LitShapesTest, AnAnimatedTypeComesBackWithItsDerivedDimensions) {
    const std::pair<LitDomainType, sglVec3f> types[] = {{LIT_DOMAIN_LINE, {0, 0, 6}},
                                                        {LIT_DOMAIN_CUBE, {6, 6, 6}},
                                                        {LIT_DOMAIN_CYLINDER, {6, 6, 6}}};
    const auto actor = AddPrimitive(LIT_DOMAIN_SPHERE);
    Set<Real>(*actor, u"Domain1.OuterRadius", 3);
    // The neutral state is taken while the actor is still a sphere. The types that follow are
    // edits, so after reopening they have to come from the animation, together with the sizes
    // derived from the radius of 3.
    for (const QStringView key : {u"Domain1.DomainType", u"Domain1.OuterRadius"})
        actor->AddNeutralProperty(IdOf(key));
    for (const auto& [type, size] : types) {
        Set<CLitPropEnum>(*actor, u"Domain1.DomainType", type);
        EXPECT_TRUE(AreNear({SizeOf(*actor)}, {size}, 0.05)) << type;
        const LitRef<CLitVornic> other = Reopen();
        EXPECT_TRUE(AreNear({SizeOf(*FindTwin(*other, *actor))}, {size}, 0.05)) << type;
    }
}

TEST_F(LitShapesTest, ABoxKeepsItsDimensionsWhileItIsSomethingElseForATime) {
    CLitKKeyframer& keyframer = *m_core->GetKeyframer();
    const auto addBox = [&] {
        // Not as edits, which would make keys.
        const auto box = AddMark<CLitActorPrim, CLitDrawDomainPoint>({});
        box->SetDomainType(LIT_DOMAIN_CUBE);
        box->SetDimension(&CLitDomain::m_fWidth, 5);
        box->SetDimension(&CLitDomain::m_fDepth, 3);
        box->SetDimension(&CLitDomain::m_fHeight, 2);
        box->CaptureNeutralSet();
        return box;
    };
    const std::pair<LitDomainType, sglVec3f> types[] = {{LIT_DOMAIN_SPHERE, {2, 2, 2}},
                                                        {LIT_DOMAIN_SQUARE, {2, 2, 0}}};
    for (const auto& [type, size] : types) {
        const auto box = addBox();
        // The edit of the type below is made at time 50, so its key lies there and the box at time
        // 0 must stay as it is.
        keyframer.SetTimePos(50, nullptr, true);
        Set<CLitPropEnum>(*box, u"Domain1.DomainType", type);
        // Goes back and forth twice, because a box that took over the derived size would show it
        // only after the first return. At 50 the sphere measures 2, from the height of 2; at 0 the
        // box must be 5 by 3 by 2 again.
        for (const bool isBox : {false, true, false, true}) {
            keyframer.SetTimePos(isBox ? 0 : 50, nullptr, true);
            EXPECT_TRUE(AreNear({SizeOf(*box)}, {isBox ? sglVec3f{5, 3, 2} : size}, 0.02)) << type;
        }
        // The last pass ended at time 0, so the saved document shows the box, and the next box is
        // made at that time too.
        const LitRef<CLitVornic> other = Reopen();
        EXPECT_TRUE(AreNear({SizeOf(*FindTwin(*other, *box))}, {{5, 3, 2}})) << type;
    }

    // Other programs write keys for the type alone.
    const auto box = addBox();
    // There are no keys for the dimensions here, so the sphere's size has to be derived during
    // playback and the box's size kept for the return.
    const auto keys = LitMake<CLitKeyMap>();
    for (const auto& [time, type] : {std::pair(0, LIT_DOMAIN_CUBE), {50, LIT_DOMAIN_SPHERE}}) {
        const auto value = LitMake<CLitPropEnum>(u"Domain1.DomainType");
        value->SetValue(type);
        keys->AddKey(LitMake<CLitKey>(time, value));
    }
    // The track is tied to the modifier of the type, which is how its keys reach the box.
    const auto track = LitMake<CLitTrack>(box->FindModifier(IdOf(u"Domain1.DomainType"), true));
    track->SetKeyMap(keys);
    keyframer.AddTracks({track});
    for (const bool isBox : {false, true}) {
        keyframer.SetTimePos(isBox ? 0 : 50, nullptr, true);
        EXPECT_TRUE(AreNear({SizeOf(*box)}, {isBox ? sglVec3f{5, 3, 2} : sglVec3f{2, 2, 2}}, 0.02));
    }
}

TEST_F(LitShapesTest, APictureIsBackWhereTheAnimationHasNoReflections) {
    const QString path = SavePicture();
    const auto part = AddPart(0);
    const auto map = LitMake<CLitPropPath>(u"Texture.Map.Path");
    map->SetValue(path);
    part->SetTextureMapPath(map.get());
    // The picture belongs to the neutral state and has no keys; only the effect is animated.
    part->CaptureNeutralSet();
    const auto keys = LitMake<CLitKeyMap>();
    for (const auto& [time, effect] :
         {std::pair(0, LIT_ENV_NONE), {20, LIT_ENV_CHROMIC}, {40, LIT_ENV_NONE}}) {
        const auto value = LitMake<CLitPropEnum>(u"Actor.Env.Effect");
        value->SetValue(std::uint32_t(effect));
        keys->AddKey(LitMake<CLitKey>(time, value));
    }
    const auto track = LitMake<CLitTrack>(part->FindModifier(IdOf(u"Actor.Env.Effect"), true));
    track->SetKeyMap(keys);
    CLitKKeyframer& keyframer = *m_core->GetKeyframer();
    keyframer.AddTracks({track});
    // Visits the reflections first and then the time before them, since the point is that the
    // picture returns once it has been replaced.
    for (const int time : {20, 0}) {
        keyframer.SetTimePos(float(time), nullptr, true);
        // The picture must be shown at time 0 and hidden at 20.
        EXPECT_EQ(!time, bool(part->GetShownTexture())) << time;
    }
    // Without looping, playback ends at the last key, and the high frame rate keeps that short.
    // The setting is static and shared by all keyframers, so it is put back right after Play.
    CLitKeyframer::SetLooping(false);
    keyframer.SetFPS(200);
    keyframer.Play();
    CLitKeyframer::SetLooping(true);
    EXPECT_EQ(keyframer.GetTime(), 40);
    // Reached by playing through the reflections, not by a jump, the last key must bring the
    // picture back too.
    EXPECT_TRUE(part->GetShownTexture());
}

TEST_F(LitShapesTest, AWireMeasuresItsStripsAndItsCopyKeepsItsLook) {
    const auto lines = sglMake<sglLineStripSet>();
    lines->setNumPrimitives(2);
    lines->setVertices(geoset::Copy(std::vector<sglVec3f>{{}, {3, 0, 0}, {10, 0, 0}, {10, 4, 0}}));
    lines->setStripLengths(geoset::Copy(std::vector<std::uint32_t>{2, 2}));
    PaintLines(*lines, {0, 200, 0});
    const auto wire = LitMake<CLitActorCurveWire>(m_core.get());
    wire->SetGeode(MakeGeode({lines}).get());
    GetRoot().AddChild(wire.get());
    GetScene().GetSceneRoot();
    // The strips are 3 and 4 long. The gap from x = 3 to x = 10 between them does not count.
    EXPECT_FLOAT_EQ(wire->GetCurveLength(), 7);
    sglVec3f middle;
    ASSERT_TRUE(wire->GetCurveMidPoint(middle));
    // Half of 7 is 3.5: the first strip uses up 3, and the remaining 0.5 goes up the second from
    // (10, 0, 0).
    EXPECT_TRUE(AreNear({middle}, {{10, 0.5f, 0}}));

    Set<Real>(*wire, u"ActorCurve.Width", 3);
    Set<CLitPropNumerical<std::uint32_t>>(*wire, u"DrawPolyline.Pattern", 0x00FFu);
    const auto copy = LitClone(*wire);
    // Changed after cloning. If both wires shared their line state, the copy would now be 5 wide
    // instead of 3.
    Set<Real>(*wire, u"ActorCurve.Width", 5);
    const sglDrawable& copied = *copy->GetDrawables().at(0);
    EXPECT_EQ(FindStatelet<sglLineWidth>(copied)->getWidth(), 3);
    EXPECT_EQ(FindStatelet<sglLineStipple>(copied)->getPattern(), 0x00FF);
    CLitMaterial material;
    EXPECT_EQ(copy->GetMaterial(material).m_diffuse.m_nGreen, 200);
}

TEST_F(LitShapesTest, WiresOfTheSameGeometryKeepWidthsOfTheirOwn) {
    const auto lines = sglMake<sglLineStripSet>();
    lines->setNumPrimitives(1);
    lines->setVertices(MakeArray<sglVec3f>({{}, {3, 0, 0}}));
    lines->setStripLengths(MakeArray<std::uint32_t>({2}));
    const auto geode = MakeGeode({lines});
    const auto record = sglMake<CLitUserData>();
    record->m_strIdent = "Rope";
    geode->setUserData(record);
    const auto wire = LitMake<CLitActorCurveWire>(m_core.get());
    wire->SetGeode(geode.get());
    // Both wires draw the same geode, so a width written to the geometry itself would show on
    // both, here or after reopening.
    const auto twin = LitClone(*wire);
    for (CLitActor* const each : {wire.get(), twin.get()})
        test::AddToScene(*each, nullptr);
    for (const auto& changed : {wire, twin}) {
        Set<Real>(*changed, u"ActorCurve.Width", 4);
        // The edit may have left a track. Without it the width can only be stored as a neutral
        // value, which is what this test is about.
        changed->RemoveTrack(IdOf(u"ActorCurve.Width"), false);
        changed->AddNeutralProperty(IdOf(u"ActorCurve.Width"));
        const LitRef<CLitVornic> opened = Reopen();
        for (const auto& each : {wire, twin}) {
            CLitActorCurveWire* const found = FindTwin(*opened, *each);
            ASSERT_TRUE(found);
            const auto width = found->GetPropertyById(IdOf(u"ActorCurve.Width"));
            // The changed wire must read 4, and the other one the width of 1 that it had from the
            // start.
            EXPECT_EQ(dynamic_cast<Real&>(*width).GetValue(), each == changed ? 4 : 1);
        }
        // Takes the width back, so that in the second pass the first wire has to read 1 again.
        GetHistory().Undo();
    }
}

TEST_F(LitShapesTest, APointShowsThroughAPartOnlyWhenItStaysOnTop) {
    const auto point = AddMark<CLitActorPoint, CLitDrawPoint>({});
    // Half a unit behind the plane of the part that is added below, so that part will cover it.
    point->SetLocalFrame(CLitFrame({0.3f, 0.3f, -0.5f}, {1, 0, 0}, {0, 1, 0}));
    Set<CLitPropColor>(*point, u"Actor.Color", CLitColor(255, 0, 0));
    EXPECT_TRUE(FindRed(Photograph()).contains(Pixel({0.3f, 0.3f, 0})));
    AddPart(0);
    EXPECT_TRUE(FindRed(Photograph()).isEmpty());
    Set<CLitProp<bool>>(*point, u"Text.StayOnTop", true);
    EXPECT_FALSE(FindRed(Photograph()).isEmpty());
    // What is seen on top must also be what the pointer finds, although the part is nearer to the
    // viewer.
    EXPECT_EQ(m_core->GetSelectionManager()->PickAt(QRect(Pixel({0.3f, 0.3f, 0}), QSize(3, 3))),
              point.get());
    EXPECT_EQ(Describe(*LitClone(*point)), Describe(*point));
    // Fully transparent, the point must no longer catch the pointer, even though it stays on top.
    Set<CLitPropUChar>(*point, u"Actor.Alpha", 0);
    EXPECT_NE(m_core->GetSelectionManager()->PickAt(QRect(Pixel({0.3f, 0.3f, 0}), QSize(3, 3))),
              point.get())
        << "nobody sees it";
}

TEST_F(LitShapesTest, AnAxisFitsItsPartAndIsLeftOutOfCopies) {
    const auto part = AddPart(0);
    const auto axis = AddMark<CLitActorAxis, CLitDrawAxis>({}, nullptr, part.get());
    // No length was given, so the axis takes the diagonal of its part, which is the square root of
    // 2 for a bound of 1 by 1, and lies along z.
    EXPECT_TRUE(AreNear({SizeOf(*axis)}, {{0, 0, std::sqrt(2.0f)}}));
    EXPECT_FALSE(LitClone(*part)->HasChildren());
}

TEST_F(LitShapesTest, AnAxisPutBackByUndoIsAsLongAsItWas) {
    const auto part = AddPart(0);
    const auto axis = AddMark<CLitActorAxis, CLitDrawAxis>({}, nullptr, part.get());
    // A length that differs from the fitted one. Undo adds the axis to its part again, and fitting
    // it on that occasion would lose the 5.
    axis->SetLength(5);
    const auto removal = LitMake<CLitCmdChangeActors>(m_core.get());
    removal->RemoveActors({axis.get()});
    GetHistory().PushCommand(removal);
    GetHistory().Undo();
    EXPECT_EQ(axis->GetParent(), part.get());
    EXPECT_FLOAT_EQ(axis->GetDrawAxis()->m_fHalfLength, 5);
}

TEST_F(LitShapesTest, AnAxisMovedToAnotherPartFitsThatInWhateverUnit) {
    const auto inMetres = LitMake<CLitKAssyGroup>(m_core.get());
    CLitFrame frame;
    // Scales by 1000, so what is one unit long inside the group is 1000 long in the world.
    frame.SetMatrix({{1000, 0, 0, 0, 0, 1000, 0, 0, 0, 0, 1000, 0, 0, 0, 0, 1}});
    inMetres->SetLocalFrame(frame);
    GetRoot().AddChild(inMetres.get());
    const auto part = AddPart(0), other = AddPart(0);
    inMetres->AddChild(other.get());
    GetScene().UpdateScene();
    const auto axis = AddMark<CLitActorAxis, CLitDrawAxis>({}, nullptr, other.get());
    // Measures in world units, and updates the scene first so that the bound belongs to the
    // present parent.
    const auto getLength = [&] {
        GetScene().UpdateScene();
        return axis->GetWorldBound().GetDiagonal();
    };
    // A length of its own, so the first undo has to restore something that fitting would not give.
    axis->SetLength(5);
    const float diagonal = std::sqrt(2.0f);
    // First out of the scaled group, where the fitting length is the plain diagonal, then back
    // into it, where it is 1000 times that.
    for (const auto& [parent, fitting] :
         {std::pair(part, diagonal), std::pair(other, 1000 * diagonal)}) {
        const float former = getLength();
        // Whether the length was stored is part of the state to restore: undo must neither leave a
        // stored length behind nor lose one.
        const bool wasStored = axis->HasNeutralProperty(IdOf(u"Axis.Lenght"));
        const auto move = LitMake<CLitKCmdChangeAssy>(m_core.get());
        move->SetParent(axis.get(), parent.get());
        GetHistory().PushCommand(move);
        EXPECT_FLOAT_EQ(getLength(), fitting);
        GetHistory().Undo();
        EXPECT_FLOAT_EQ(getLength(), former);
        EXPECT_EQ(axis->HasNeutralProperty(IdOf(u"Axis.Lenght")), wasStored);
        // Leaves the axis at its new parent, which is where the next pass starts.
        GetHistory().Redo();
        EXPECT_FLOAT_EQ(getLength(), fitting);
    }
}

TEST_F(LitShapesTest, AnAxisMovedToATurnedPartGoesOnFittingItself) {
    const auto axis = AddMark<CLitActorAxis, CLitDrawAxis>({}, nullptr, AddPart(0).get());
    // Turned frames bring rounding into the fitted length. Such small differences must not pass
    // for a length given by hand, as that would be stored and the axis would stop fitting itself.
    // Several angles are tried because rounding differs from one to the next.
    for (const float angle : {0.2f, 0.3f, 0.4f}) {
        const auto turned = AddPart(0);
        turned->SetLocalFrame(CLitFrame({}, {std::cos(angle), 0, -std::sin(angle)}, {0, 1, 0}));
        const auto move = LitMake<CLitKCmdChangeAssy>(m_core.get());
        move->SetParent(axis.get(), turned.get());
        GetHistory().PushCommand(move);
        EXPECT_EQ(axis->GetParent(), turned.get());
        EXPECT_FALSE(axis->HasNeutralProperty(IdOf(u"Axis.Lenght"))) << angle;
        GetHistory().Undo();
    }
}

TEST_F(LitShapesTest, AnAxisIsStoredAsLongAsItsPartHasMadeIt) {
    const auto axis = AddMark<CLitActorAxis, CLitDrawAxis>({});
    // Set while the axis has no part to fit, and far longer than the part below would make it.
    Set<CLitPropNumerical<float>>(*axis, u"Axis.Lenght", 40);
    const std::int32_t id = CLitPropIDServer::Instance().GetID(u"Axis.Lenght");
    axis->AddNeutralProperty(id);
    AddPart(0)->AddChild(axis.get());
    ASSERT_LT(axis->GetDrawAxis()->m_fHalfLength, 40);
    const auto& stored =
        dynamic_cast<const CLitPropNumerical<float>&>(*axis->GetNeutralProperty(id));
    // The part shortens the axis, so the stored value must follow; a leftover 40 would come back
    // from the file.
    EXPECT_EQ(stored.GetValue(), axis->GetDrawAxis()->m_fHalfLength);
}

TEST_F(LitShapesTest, PmiTextsShowInTheFirstFrameWithAllTheirCharacters) {
    const auto pmi = AddPmiText(QStringLiteral("Ø"));
    // The very first picture is searched, so the character has to be ready without a second frame.
    // It lies outside ASCII, which shows that such characters are drawn as well.
    const QRect letter = FindRed(Photograph());
    // A dot in its place would be a few pixels high.
    EXPECT_GT(letter.height(), UNIT / 4);
    EXPECT_NEAR(letter.left(), Pixel({-1, 0, 0}).x(), 8);

    const auto copy = LitClone(*pmi);
    // Colouring the copy must not reach the material of the original.
    Set<CLitPropColor>(*copy, u"Actor.Color", CLitColor(0, 0, 255));
    CLitMaterial material;
    EXPECT_EQ(pmi->GetMaterial(material).m_diffuse.m_nRed, 255);

    pmi->AddNeutralProperty(IdOf(u"Actor.Color"));
    // From here on the pictures show the reopened document, and the letter must fill exactly the
    // same rectangle.
    SwitchTo(Reopen());
    EXPECT_EQ(FindRed(Photograph()), letter);
}

TEST_F(LitShapesTest, APmiTextCanBeReadInAMirroredGroup) {
    const auto pmi = AddPmiText("L");
    // The second pass mirrors the text in x through its own frame.
    for (const float side : {1.0f, -1.0f}) {
        CLitFrame frame;
        frame.SetMatrix({{side, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}});
        pmi->SetLocalFrame(frame);
        const QImage picture = Photograph();
        const QRect letter = FindRed(picture);
        // In the upper half an L is only its upright stroke. Cut out, that half has its own
        // coordinates, so red that ends left of its middle means the stroke is on the left and the
        // letter is not reversed.
        const QRect top(letter.topLeft(), QSize(letter.width(), letter.height() / 2));
        EXPECT_LT(FindRed(picture.copy(top)).right(), letter.width() / 2) << side;
    }
}

TEST_F(LitShapesTest, TextsAndMarksStayFilledWherePartsAreWires) {
    AddPmiText("Text");
    const auto point = AddMark<CLitActorPoint, CLitDrawPoint>({{1, 0, 0}});
    Set<Real>(*point, u"ActorPoint.Width", 20.0f);
    // Only the text and the point are in the scene, so a render mode that reached them would
    // change the picture somewhere.
    const QImage filled = Photograph();
    for (const LitRenderMode mode : {LIT_RENDER_WIREFRAME, LIT_RENDER_POINTS}) {
        m_viewport->GetRenderer().ApplyRenderMode(mode);
        EXPECT_EQ(filled, Photograph()) << mode;
    }
}

TEST_F(LitShapesTest, AnAxisIsPickedByItsHalvesAndNeverCopied) {
    const auto axis = AddMark<CLitActorAxis, CLitDrawAxis>({});
    axis->SetLength(1.5f);
    CLitFrame frame;
    // Lays the axis along x, across the view, so that the point (1, 0, 0) hits one of its halves.
    frame.SetFromOriginAndZAxis({}, {1, 0, 0});
    axis->SetLocalFrame(frame);
    CLitKSelectionManager& selections = *m_core->GetSelectionManager();
    const auto half = selections.PickDrawable(*axis, selections.GetPickArea(Pixel({1, 0, 0})));
    ASSERT_TRUE(half);
    // The axis is drawn as two lines, and the pick returns the one that was hit, which is as long
    // as the length given above.
    EXPECT_FLOAT_EQ(dynamic_cast<const CLitLine&>(*half).GetLength(), 1.5f);

    selections.Select(axis.get());
    // Cut is only tried when Copy has refused, so the line passes only if both refuse. The parent
    // below shows that the refused cut has left the axis in place.
    EXPECT_FALSE(selections.Copy() || selections.Cut());
    EXPECT_TRUE(axis->GetParent());
}

TEST_F(LitShapesTest, APmiFadesAsItTurnsAwayFromTheViewer) {
    AddPmiText(QStringLiteral("M"));
    // Moves the camera on a circle of radius 10 around the y axis, so only the angle of view
    // changes and not the distance.
    const auto seenFrom = [this](float turn) {
        CLitFrame eye = At(0, 0, 10);
        eye.RotateAround({}, {0, 1, 0}, turn);
        m_viewport->GetCamera()->SetFrame(eye);
        return !FindRed(Photograph()).isEmpty();
    };
    // At 1.1 radians, about 63 degrees, the text is still visible as such, so its absence further
    // down comes from the fading alone.
    EXPECT_TRUE(seenFrom(1.1f));
    GetManager().SetPmiAutoFade(true);
    EXPECT_FALSE(seenFrom(1.1f));
    EXPECT_TRUE(seenFrom(0));
}

TEST_F(LitShapesTest, AGhostlyPointIsFaintAndKeepsItsOpacity) {
    const auto point = AddMark<CLitActorPoint, CLitDrawPoint>({});
    Set<CLitPropColor>(*point, u"Actor.Color", CLitColor(255, 0, 0));
    // Ends with the shown mode, as the point must be fully red again afterwards. The opacity reads
    // 255 throughout, so the faintness may not be written into the property.
    for (const std::int32_t mode : {LIT_MODE_SHOWN, LIT_MODE_GHOSTED, LIT_MODE_SHOWN}) {
        GetManager().SetActorVisibilityMode(point.get(), mode);
        EXPECT_EQ(FindRed(Photograph()).isEmpty(), mode == LIT_MODE_GHOSTED);
        const auto opacity = point->GetPropertyById(IdOf(u"Actor.Alpha"));
        EXPECT_EQ(dynamic_cast<const CLitPropUChar&>(*opacity).GetValue(), 255);
    }
    // The pointer reaches through it.
    m_core->GetSelectionManager()->AddGhost(point.get(), true);
    EXPECT_TRUE(FindRed(Photograph()).isEmpty());
}

TEST_F(LitShapesTest, APointHasItsOwnLookInAColoredAssembly) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    GetRoot().AddChild(group.get());
    const auto color = LitMake<CLitPropColor>(u"Actor.Color");
    // Gives the group a neutral colour of its own before the edit turns it red.
    group->SetNeutralValue(color.get());
    Set<CLitPropColor>(*group, u"Actor.Color", CLitColor(255, 0, 0));
    const auto point = AddMark<CLitActorPoint, CLitDrawPoint>({}, nullptr, group.get());
    const auto beside = AddMark<CLitActorPoint, CLitDrawPoint>({}, nullptr, group.get());
    const auto part = LitMake<CLitActorMesh>(m_core.get());
    group->AddChild(part.get());

    // White and, further down, an opacity of 255 are tried too: plain values that were set on the
    // point must win over the group just as striking ones do.
    for (const CLitColor& given : {CLitColor(0, 255, 0), CLitColor(255, 255, 255)}) {
        Set<CLitPropColor>(*point, u"Actor.Color", given);
        const auto shown = FindShownProperty(*point, IdOf(u"Actor.Color"));
        EXPECT_TRUE(dynamic_cast<const CLitPropColor&>(*shown).GetValue().IsEqualRGB(given));
    }
    for (const int given : {60, 255}) {
        Set<CLitPropUChar>(*point, u"Actor.Alpha", std::uint8_t(given));
        const auto shown = FindShownProperty(*point, IdOf(u"Actor.Alpha"));
        EXPECT_EQ(dynamic_cast<const CLitPropUChar&>(*shown).GetValue(), given);
    }

    const auto map = LitMake<CLitPropertyMap>();
    map->SetProperty(part.get(), color);
    // The map starts with a colour for the part alone. Handling it must bring in the group, while
    // the neighbouring point, which has its own look, stays out.
    LitHandDownLook(*map);
    EXPECT_TRUE(map->FindObjectSet(group.get()));
    EXPECT_FALSE(map->FindObjectSet(beside.get()));
}

TEST_F(LitShapesTest, TheFacesOfAPmiLightUpWithIt) {
    const auto pmi = AddPmiText(QStringLiteral("M"));
    pmi->SetAssociatedGeometry(MakeGeode({MakeTriangle(0, 0)}).get());
    const QPoint face = Pixel({0.3f, 0.3f, 0});
    const QColor before = Photograph().pixelColor(face);
    // Points at the text, well to the left of the triangle, so any change of the face must come
    // from its link to the text.
    MoveTo(Pixel({-0.85f, 0.25f, 0}));
    const QColor lit = Photograph().pixelColor(face);
    // Compares the lead of green over red before and after, so a face that merely gets brighter in
    // grey does not pass.
    EXPECT_GT(lit.green() - lit.red(), before.green() - before.red() + 40);
}

TEST_F(LitShapesTest, TheFacesOfAPmiSurviveASaveWhileGeometryWaits) {
    const auto part = test::AddSolid(*m_core, test::MakeCubeCorners());
    // Hidden, so that a document which loads only what is visible leaves the geometry of this part
    // waiting.
    part->SetVisibilityState(LIT_INVISIBLE, true);
    std::vector<LitRef<CLitActorCompositePmi>> annotations;
    for (const char* const name : {"First", "Second"}) {
        // The first number sets the depth of the triangle: the faces of the first text lie at z =
        // 0, those of the second at z = 1.
        const auto faces = MakeGeode({MakeTriangle(float(annotations.size()), 0)});
        const auto record = sglMake<CLitUserData>();
        record->m_strIdent = name;
        faces->setUserData(record);
        annotations.push_back(AddPmiText(QString::fromLatin1(name)));
        annotations.back()->SetAssociatedGeometry(faces.get());
    }
    const QTemporaryDir folder;
    // Saves under the given name, whose extension decides the format, and opens the file in a new
    // document. The scene is updated before it is returned. A document with waiting geometry must
    // not count as incomplete.
    const auto saveAndOpen = [&](CLitVornic& core, const QString& name) {
        EXPECT_TRUE(core.GetIOManager()->SaveByExtension({}, folder.filePath(name), {}));
        const auto other = LitMake<CLitVornic>();
        other->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
        other->GetIOManager()->OpenModel(folder.filePath(name));
        other->GetSceneManager()->UpdateScene();
        EXPECT_FALSE(other->GetIOManager()->IsIncomplete());
        return other;
    };

    for (const auto& [name, byScenario] :
         {std::pair("a.vrk", false), std::pair("b.vrkXml", false), std::pair("c.vrk", true)}) {
        SCOPED_TRACE(name);
        // Pending gives access to shared settings for loading, so a fresh set has to be in place
        // before the next document is opened.
        CLitProjectSet::Pending() = LitMake<CLitProjectSet>();
        CLitProjectSet::Pending()->SetLoadVisibleActorsOnly(!byScenario);
        CLitProjectSet::Pending()->SetLoadScenario(byScenario);
        const LitRef<CLitVornic> late = saveAndOpen(*m_core, name);
        ASSERT_TRUE(FindTwin(*late, *part));
        // Makes sure that the case is real: the part exists, but nothing has been loaded for it.
        EXPECT_TRUE(FindTwin(*late, *part)->GetDrawables().empty());

        // Saves the document while that geometry is still waiting, which is when the faces of the
        // texts could get lost.
        const LitRef<CLitVornic> again = saveAndOpen(*late, QStringLiteral("again-") + name);
        for (std::size_t i = 0; i < annotations.size(); ++i) {
            const CLitActorCompositePmi* const twin = FindTwin(*again, *annotations[i]);
            ASSERT_TRUE(twin && twin->GetAssociatedGeometry());
            const CLitBBox box = twin->GetAssociatedGeometry()->getGeometry(0)->getBound();
            // The z of the centre is the number of the text, so faces that were swapped or merged
            // fail here, not just missing ones.
            EXPECT_TRUE(AreNear({box.GetCenter()}, {{0.5f, 0.5f, float(i)}}, 0.01));
        }
    }
}

TEST_F(LitShapesTest, ASetOfPointsGivesOneActorEach) {
    const auto set = sglMake<sglPointSet>();
    set->setNumPrimitives(2);
    set->setVertices(MakeArray<sglVec3f>({{1, 0, 0}, {0, 2, 0}}));
    const auto geode = MakeGeode({set});
    const auto record = sglMake<CLitUserData>();
    record->m_strIdent = "Cloud";
    geode->setUserData(record);
    const auto cloud = LitMake<CLitActorMesh>(m_core.get());
    cloud->SetGeode(geode.get());
    cloud->SetLocalFrame(At(0, 0, 3));
    // The place has to be stored too, as the points are expected at z = 3 afterwards.
    cloud->AddNeutralProperty(IdOf(u"Actor.Location"));
    test::AddToScene(*cloud, nullptr);

    // Converters write points so.
    const QTemporaryDir folder;
    QString path = folder.filePath("cloud.vrkXml");
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    QByteArray text = file.readAll();
    // The geometry must be referred to just once, so that the two points come from a single entry.
    ASSERT_EQ(text.count("IdentGeom=\"Cloud"), 1);
    text.replace("CLitActorMesh", "CLitActorPoint");
    // Emptying the file also moves the position back to its start, since it was at the end after
    // reading. The new text therefore replaces the old one.
    file.resize(0);
    file.write(text);
    file.close();

    const QString first = cloud->GetIdent();
    // The first round reads the edited file and saves what came of it; the second reads that
    // result. Points that are already split must not be split or renamed again.
    for (const char* const next : {"again.vrk", "last.vrk"}) {
        const LitRef<CLitVornic> opened = OpenDocument(path);
        std::map<QString, sglVec3f> points;
        for (const CLitActor* const actor :
             opened->GetSceneManager()->GetActors(LitActorCategory::LIT_ALL))
            if (dynamic_cast<const CLitActorPoint*>(actor))
                points[actor->GetIdent()] = actor->GetWorldFrame().GetOrigin();
        ASSERT_EQ(points.size(), 2u);
        // Documents that link this one know them by these names.
        EXPECT_TRUE(AreNear({points[first], points[first + "~2"]}, {{1, 0, 3}, {0, 2, 3}}, 0.01))
            << next;
        path = folder.filePath(next);
        EXPECT_TRUE(opened->GetIOManager()->SaveByExtension({}, path, {}));
    }
}

TEST_F(LitShapesTest, LinesOfAGeometryFileBecomeWiresAndLookAsTheyDoThere) {
    struct Look {
        CLitColor m_color;
        float m_fWidth;
        std::uint16_t m_nPattern;
        bool operator==(const Look&) const = default;
    };
    // Different in colour, width and pattern, so that a look spread from one line to the other
    // would be noticed.
    const std::vector<Look> looks{{{0, 200, 0}, 4, 0x0F0F}, {{200, 0, 0}, 2, 0xFFFF}};
    LitDrawableList drawables;
    for (const Look& look : looks) {
        const auto lines = sglMake<sglLineStripSet>();
        lines->setNumPrimitives(1);
        lines->setStripLengths(MakeArray<std::uint32_t>({3}));
        const float y = float(drawables.size());
        // Each strip runs 3 along x and 4 along y, which makes 7, and the second one lies 1
        // higher.
        lines->setVertices(MakeArray<sglVec3f>({{0, y, 0}, {3, y, 0}, {3, y + 4, 0}}));
        lines->setStatelets(
            0, {LineWidthStatelet(look.m_fWidth), sglMake<sglLineStipple>(look.m_nPattern, 2)});
        PaintLines(*lines, look.m_color);
        drawables.push_back(lines);
    }
    const auto geode = MakeGeode(drawables);
    geode->setUserData(sglMake<CLitUserData>().get());
    const auto part = LitMake<CLitActorMesh>(m_core.get());
    part->SetGeode(geode.get());
    test::AddToScene(*part, nullptr);
    const QTemporaryDir folder;
    const QString path = folder.filePath("wires.vrkGeom");
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));

    const LitRef<CLitVornic> opened = OpenDocument(path);
    const LitActorList actors = opened->GetSceneManager()->GetActors(LitActorCategory::LIT_ALL);
    const auto found = std::ranges::find_if(actors, [](const CLitActor* actor) {
        return dynamic_cast<const CLitActorCurveWire*>(actor);
    });
    ASSERT_NE(found, actors.end());
    auto& wire = dynamic_cast<CLitActorCurveWire&>(**found);
    // Both strips, 7 and 7, have to end up in one wire.
    EXPECT_NEAR(wire.GetCurveLength(), 14, 0.01);
    const auto getLooks = [&] {
        std::vector<Look> shown;
        for (const auto& lines : wire.GetDrawables())
            shown.push_back({LitToColor(dynamic_cast<sglGeoSet&>(*lines).getColors().getColor(0)),
                             FindStatelet<sglLineWidth>(*lines)->getWidth(),
                             std::uint16_t(FindStatelet<sglLineStipple>(*lines)->getPattern())});
        return shown;
    };
    EXPECT_EQ(getLooks(), looks);
    // Applies the value through the modifier, without a command in the history.
    const auto setWidth = [&](float width) {
        const LitRef<CLitIModifier> modifier = wire.FindModifier(IdOf(u"ActorCurve.Width"), true);
        dynamic_cast<Real&>(*modifier->GetProperty()).SetValue(width);
        modifier->Apply(modifier->GetProperty());
    };
    setWidth(3);
    // One width goes to both lines, while their colours and patterns stay.
    EXPECT_EQ(getLooks(), (std::vector<Look>{{{0, 200, 0}, 3, 0x0F0F}, {{200, 0, 0}, 3, 0xFFFF}}));
    // 4 is the width that the first line came with. Setting it again must give the second line its
    // own 2 back and not make it 4 as well.
    setWidth(4);
    EXPECT_EQ(getLooks(), looks) << "as undo does it";
}

TEST_F(LitShapesTest, ASurfaceHasTheOutlineOfItsTrianglesAndRefusesWrongIndices) {
    const std::vector<sglVec3f> points{{}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    // The strip makes two triangles that share an edge, which leaves 4 of their 5 edges as
    // outline. Four indices read as triangles make one, with 3 edges, and the index left over is
    // ignored. The fan around point 0 and the triangle 1, 2, 3 close a tetrahedron: every edge
    // belongs to two triangles, so nothing is left.
    const std::pair<LitSurfaceData, std::size_t> cases[] = {
        {{points, {4}, {0, 1, 2, 3}, {LIT_SURFACE_STRIP}}, 4},
        {{points, {4}, {0, 1, 2, 3}, {LIT_SURFACE_TRIANGLES}}, 3},
        {{points, {5, 3}, {0, 1, 2, 3, 1, 1, 2, 3}, {LIT_SURFACE_FAN, LIT_SURFACE_TRIANGLES}}, 0},
        {{points, {3}, {0, 1, 4}, {LIT_SURFACE_FAN}}, 0},
        {{points, {4}, {0, 1, 2}, {LIT_SURFACE_FAN}}, 0},
        {{points, {3}, {0, 1, 2}, {}}, 0}};
    for (const auto& [data, edges] : cases) {
        const auto surface = LitMake<CLitDrawSurface>();
        // The last three cases are refused and give no edges: index 4 with only four points, a
        // length of 4 with three indices, and a length without a kind.
        surface->SetData(data);
        CLitDrawComponent::Segments segments;
        surface->Vectorize(segments, {}, nullptr);
        EXPECT_EQ(segments[0].size(), edges);
    }
}

TEST_F(LitShapesTest, AHotSpotLightsAllItsMembersUnlessItIsOff) {
    const auto near = AddPart(0), far = AddPart(0);
    far->SetLocalFrame(CLitFrame({-1.5f, 0, 0}, {1, 0, 0}, {0, 1, 0}));
    const auto hotSpot = LitMake<CLitSelectionHotSpot>(m_core.get());
    hotSpot->SetIdent("Spot");
    hotSpot->Add(near.get());
    hotSpot->Add(far.get());
    m_core->GetSelectionManager()->OnSelectionGroupAdded(hotSpot.get());
    Set<CLitPropColor>(*hotSpot, u"HotSpot.Color", CLitColor(255, 0, 0));
    for (const bool on : {true, false}) {
        Set<CLitProp<bool>>(*hotSpot, u"HotSpot.Show", on);
        m_viewport->RedrawNow();
        // Leaves the parts first. In the second pass the pointer still rests on the near one, and
        // only moving onto it again makes the hot spot respond to the new setting.
        MoveTo(Pixel({1.5f, -0.5f, 0}));
        MoveTo(Pixel({0.3f, 0.3f, 0}));
        // Looks at the far part, which the pointer does not touch: its point (0.3, 0.3) is shifted
        // by -1.5 to x = -1.2.
        EXPECT_EQ(IsReddish(Photograph().pixelColor(Pixel({-1.2f, 0.3f, 0}))), on);
    }
}

TEST_F(LitShapesTest, ACADViewHidesOnlyWhatItsKindReaches) {
    const auto part = AddPart(0);
    const auto listed = AddPmiText(QStringLiteral("A")), other = AddPmiText(QStringLiteral("B"));
    const auto plane = test::AddPlane(*m_core, {}, {1, 0, 0});
    const auto listedPlane = test::AddPlane(*m_core, {}, {0, 1, 0});
    const auto isShown = [](const auto& actor) { return actor->GetVisibilityMode() == LIT_LIVING; };
    // The unlisted text goes in every case. A plain CAD view for PMI only leaves the part and the
    // plane alone, a PMI view also takes the plane, and one that is not limited to PMI hides the
    // part as well.
    for (const auto& [type, pmiOnly, partStays, planeStays] :
         {std::tuple(CLitView::LIT_CAD_VIEW, true, true, true),
          std::tuple(CLitView::LIT_CAD_PMI_VIEW, true, true, false),
          std::tuple(CLitView::LIT_CAD_PMI_VIEW, false, false, false)}) {
        SCOPED_TRACE(testing::Message() << type << ' ' << pmiOnly);
        // The case before has hidden some of these, so they are shown again; otherwise the next
        // view would prove nothing.
        GetManager().SetActorsVisibilityMode(
            {part.get(), other.get(), plane.get(), listedPlane.get()}, LIT_MODE_SHOWN);
        // Starts hidden, so that only the view can have made it visible.
        GetManager().SetActorVisibilityMode(listed.get(), LIT_MODE_HIDDEN);
        const auto view = LitMake<CLitCADView>(m_core.get(), type);
        const auto flag = LitMake<CLitProp<bool>>(u"CADView.AppliedToPMIOnly");
        flag->SetValue(pmiOnly);
        view->SetAppliedToPMIOnly(flag.get());
        view->AddToState(LIT_MODE_SHOWN, listed.get());
        view->AddToState(LIT_MODE_SHOWN, listedPlane.get());

        GetManager().ApplyView(LitRef<CLitView>(view.get()));
        EXPECT_TRUE(isShown(listed));
        EXPECT_TRUE(isShown(listedPlane));
        EXPECT_FALSE(isShown(other));
        EXPECT_EQ(isShown(part), partStays);
        EXPECT_EQ(isShown(plane), planeStays);
    }
}

TEST_F(LitShapesTest, ACADViewComesBackUnderItsPartAndLeavesWithIt) {
    const auto part = AddPart(0);
    const auto view = LitMake<CLitCADView>(m_core.get(), CLitView::LIT_CAD_PMI_VIEW);
    part->AddChild(view.get());
    // A reference to the live list, so the checks below see it change with the removal and its
    // undo.
    const auto& list = GetManager().GetViews(view->GetType());
    GetManager().GetViews(view->GetType()).AddUnique(view);
    Set<CLitProp<bool>>(*view, u"CADView.AppliedToPMIOnly", false);

    const LitRef<CLitVornic> other = Reopen();
    const CLitCADView* const twin = FindTwin(*other, *view);
    ASSERT_TRUE(twin);
    EXPECT_FALSE(twin->GetAppliedToPMIOnly());
    // The view is both a child of the part and an entry in the list. Reading it back must not
    // enter it twice.
    EXPECT_EQ(std::ranges::distance(other->GetViewportManager()->GetViews(view->GetType())), 1);

    const auto removal = LitMake<CLitCmdChangeActors>(m_core.get());
    // Only the part is named, so the view has to leave the list along with its parent, and undo
    // has to enter it again.
    removal->RemoveActor(part.get());
    GetHistory().PushCommand(removal);
    EXPECT_FALSE(list.Contains(view.get()));
    GetHistory().Undo();
    EXPECT_TRUE(list.Contains(view.get()));
}

} // namespace

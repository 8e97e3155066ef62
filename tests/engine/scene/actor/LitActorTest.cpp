/*
 * Exercises how actors in a scene tree hold, place, colour, outline, label and save what they
 * draw. A test builds a small tree under the root, changes a frame, a property or a visibility,
 * and reads the result back from the actor or from the graph nodes that draw it. What is changed
 * on a group reaches the drawables and transforms below it through PublishChanges, so that call
 * stands between such a change and a look at the graph. The colour tests paint through properties
 * and read materials back; the document tests save one actor to XML and examine the element.
 */
#include "tests/engine/scene/ActorFixture.h"

#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitTrack.h"
#include "engine/geometry/mesh/LitGeoSetCopy.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/geometry/optimize/LitOptimizer.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "engine/storage/io/LitSaveContext.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "platform/Xml.h"
#include "sgl/geosets/sglPointSet.h"
#include "sgl/state/sglFrontFace.h"
#include "sgl/state/sglLighting.h"
#include "sgl/state/sglLineWidth.h"
#include "sgl/state/sglTransparency.h"

namespace {

using LitActorTest = ActorFixture;

// Looks only at the first parent of the geode. The result is null if that parent is some other
// kind of node, and the actor must already have a geode.
sglTransform<float>* GetTransform(const CLitActor& actor) {
    return dynamic_cast<sglTransform<float>*>(actor.GetGeode()->getParent(0));
}

// The returned reference owns the property. Callers that pass MakeProperty(...).get() rely on the
// temporary living until the end of the full expression, which covers the call it is passed to.
template <class Property, class Value>
LitRef<Property> MakeProperty(QStringView key, const Value& value) {
    const auto property = LitMake<Property>(key);
    property->SetValue(value);
    return property;
}

/// Stands among parts without being one, if it has a kind.
struct Thing : PlainPart {
    using PlainPart::PlainPart;
    std::uint32_t GetKinds() const override { return m_nKinds; }
    // Written after MakePart has returned, so whatever MakePart does with the new actor still sees
    // zero. The bounds are asked for later, when the kind is in place.
    std::uint32_t m_nKinds = 0;
};

} // namespace

TEST_F(LitActorTest, PartsAreAsLargeAsWhatTheyDrawAndGroupsAsTheirParts) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    GetRoot().AddChild(group.get());
    const auto part = MakePart(MakeGeode({MakeTriangle()}), group.get());
    // Things from earlier rounds stay in the tree, so a later round checks its own kind together
    // with those before it. The first failing value of kinds, which is printed, is the one to look
    // at.
    for (const std::uint32_t kinds :
         {LIT_KIND_LIGHT, LIT_KIND_CAMERA, LIT_KIND_COORDINATE_SYSTEM, LIT_KIND_AXIS,
          LIT_KIND_POINT, LIT_KIND_ANNOTATION, LIT_KIND_MEASUREMENT}) {
        // A Thing goes below the group and another below the part itself, because both have a
        // bound that a child might enlarge. The cast gives the two pointers one type for the list.
        for (CLitKAssyGroup* const parent : {group.get(), static_cast<CLitKAssyGroup*>(part.get())})
            MakePart<Thing>(MakeGeode({MakeTriangle(900)}), parent)->m_nKinds = kinds;
        // The triangle of a Thing lies at z = 900, so a maximum with z = 0 shows that it was left
        // out.
        EXPECT_EQ(part->GetBound().max, (sglVec3f{1, 1, 0})) << kinds;
        EXPECT_EQ(group->GetWorldBound().max, (sglVec3f{1, 1, 0})) << kinds;
    }
    // An ordinary part below a part separates the two rules: the upper part still reports only its
    // own triangle at z = 0, while the group takes in the child and reaches z = 5.
    MakePart(MakeGeode({MakeTriangle(5)}), part.get());
    EXPECT_EQ(part->GetWorldBound().max, (sglVec3f{1, 1, 0}));
    EXPECT_EQ(group->GetBound().max, (sglVec3f{1, 1, 5}));
}

TEST_F(LitActorTest, ItsNodeStandsInTheWorldWhereverItsGroupsAre) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    GetRoot().AddChild(group.get());
    const auto part = MakePart(MakeGeode({MakeTriangle()}), group.get());
    // The two offsets differ so that the sum tells which of them arrived: 1 for the part alone, 10
    // for the group alone, 11 for both.
    part->SetLocalFrame(At(1));
    group->SetLocalFrame(At(10));
    // It is the group that has moved, but the matrix examined below belongs to the part. The mark
    // and PublishChanges therefore come before the checks.
    group->SetDirty(LIT_NODE_LOCATION);
    GetRoot().PublishChanges();

    ASSERT_TRUE(GetTransform(*part));
    // The transform hangs directly below the geometries node and not below a node of the group.
    // Its matrix must therefore hold the whole chain of frames, here 10 + 1 = 11 along x.
    EXPECT_EQ(GetTransform(*part)->getParent(0), GetScene().GetGeometriesNode());
    EXPECT_EQ(GetTransform(*part)->getMatrix().column(3), (sglVec3f{11, 0, 0}));
    // GetBound leaves the frames out and stays at x = 1; GetWorldBound adds them, 1 + 11 = 12.
    EXPECT_EQ(part->GetBound().max, (sglVec3f{1, 1, 0}));
    EXPECT_TRUE(part->GetWorldBound().max.equals({12, 1, 0}, 1e-6));
    EXPECT_TRUE(group->GetWorldBound().max.equals({12, 1, 0}, 1e-6));
    // The vertex comes back in world coordinates: the part's corner at the origin has moved to x =
    // 11.
    EXPECT_EQ(part->GetNearestVertexToCenter(), (sglVec3f{11, 0, 0}));
}

TEST_F(LitActorTest, ANodeThatSharesATransformGetsOneOfItsOwn) {
    const auto geode = MakeGeode({MakeTriangle()});
    // The geode starts directly below the node that holds the geometries of the whole scene.
    // Moving that parent would move other actors too, so the part has to put a transform of its
    // own in between.
    GetScene().GetGeometriesNode()->addChild(geode.get());
    const auto part = LitMake<PlainPart>(m_core.get());
    part->SetGeode(geode.get());
    part->SetLocalFrame(At(5));
    sglTransform<float>* const own = GetTransform(*part);
    EXPECT_EQ(own->getParent(0), GetScene().GetGeometriesNode());
    part->SetLocalFrame(At(6));
    // A second move reuses the transform of the first instead of nesting another one. Its matrix
    // is replaced and not added to, hence 6 and not 5 + 6 = 11.
    EXPECT_EQ(GetTransform(*part), own);
    EXPECT_EQ(own->getMatrix().column(3), (sglVec3f{6, 0, 0}));
}

TEST_F(LitActorTest, CopiesShowTheSameGeometryInColoursOfTheirOwn) {
    const auto lines = sglMake<sglLineStripSet>();
    lines->setNumPrimitives(1);
    lines->setVertices(MakeArray<sglVec3f>({{0, 0, 0}, {3, 0, 0}}));
    lines->setStripLengths(MakeArray<std::uint32_t>({2}));
    // The width of 3 is what the copy is asked for at the end, to show that render state is taken
    // over along with the vertices.
    lines->setStatelets(0, {LineWidthStatelet(3), LightingStatelet(true)});
    const auto points = sglMake<sglPointSet>();
    points->setNumPrimitives(1);
    points->setVertices(MakeArray<sglVec3f>({{0, 0, 9}}));
    const auto part = MakePart(MakeGeode({MakeTriangle(0, 1, 0.5f), lines, points}));

    const LitRef<PlainPart> copy = LitClone(*part);
    ASSERT_EQ(copy->GetDrawables().size(), 3u);
    EXPECT_EQ(copy->GetGeometryId(), QStringLiteral("part"));
    // One value proves that three geosets arrived: x = 3 comes from the line, y = 1 from the
    // triangle and z = 9 from the point.
    EXPECT_EQ(copy->GetBound().max, (sglVec3f{3, 1, 9}));
    // Index 1 is the line set, so this also relies on the copy keeping the order of the drawables.
    EXPECT_EQ(FindStatelet<sglLineWidth>(*copy->GetDrawables()[1])->getWidth(), 3);
}

TEST_F(LitActorTest, GeometryThatIsSharedCanBecomeAPartsOwn) {
    const auto server = LitMake<CLitObjGlobalServer>();
    // PushRoot is paired with PopRoot at the end of the test. A check added in between must not
    // leave the test early, or the root stays pushed.
    server->PushRoot(&GetRoot());
    const auto part = MakePart(MakeGeode({MakeTriangle()}));
    server->RegisterGeode(part->GetGeometryGeode());
    EXPECT_TRUE(part->IsGeometryUnique());
    // The part is the only user of its geometry, so this call has nothing to separate and the
    // identifier stays "part".
    part->MakeGeometryUnique();
    EXPECT_EQ(part->GetGeometryId(), QStringLiteral("part"));

    const LitRef<PlainPart> copy = LitClone(*part);
    EXPECT_FALSE(part->IsGeometryUnique());
    EXPECT_EQ(part->GetGeometryInstances().size(), 2u);
    // Gives the vertex elements of the first drawable, which must be a sglGeoSet, since the cast
    // to a reference throws std::bad_cast otherwise. Equal results stand for shared geometry in
    // the checks below.
    const auto getVertices = [](const CLitActor& actor) {
        return dynamic_cast<const sglGeoSet&>(*actor.GetDrawables().front())
            .getVertices()
            .getElements();
    };
    EXPECT_EQ(getVertices(*copy), getVertices(*part));

    copy->MakeGeometryUnique();
    // Separating the copy gives it a new identifier and leaves the old one with the part.
    // Afterwards both are unique, because the part has lost its only partner.
    EXPECT_NE(copy->GetGeometryId(), part->GetGeometryId());
    EXPECT_TRUE(copy->IsGeometryUnique());
    EXPECT_TRUE(part->IsGeometryUnique());
    EXPECT_EQ(copy->GetBound().max, part->GetBound().max);
    // Moves the vertices of the copy by 5 along z. Had the two still shared them, the bound of the
    // part would have moved from z = 0 as well.
    CLitOptimizer::TransformGeode(copy->GetGeometryGeode(), sglMatrixf::translation({0, 0, 5}),
                                  true);
    EXPECT_NE(getVertices(*copy), getVertices(*part));
    EXPECT_EQ(part->GetBound().max.z, 0);

    // The way back: the copy gives up its separate, shifted geometry and counts as an instance of
    // the part's geometry again.
    copy->ShareGeometryOf(part.get(), true);
    EXPECT_EQ(copy->GetGeometryInstances().size(), 2u);
    EXPECT_EQ(getVertices(*copy), getVertices(*part));
    server->PopRoot();
}

TEST_F(LitActorTest, CopiesFromFilesThatNumberAlikeHaveNothingInCommon) {
    const auto server = LitMake<CLitObjGlobalServer>();
    server->PushRoot(&GetRoot());
    std::vector<LitRef<PlainPart>> parts;
    // Both geometries have the identifier "1", so only the file name given to RegisterGeode can
    // keep them apart.
    for (const QString& file : {QStringLiteral("pump.geom"), QStringLiteral("motor.geom")}) {
        parts.push_back(MakePart(MakeGeode({MakeTriangle()}, "1")));
        server->RegisterGeode(parts.back()->GetGeometryGeode(), file);
        parts.push_back(LitClone(*parts.back()));
    }
    // The list holds pump, its copy, motor, its copy. Integer division finds the start of a pair:
    // for i = 3, 3 / 2 * 2 = 2, so parts 2 and 3 are expected, in that order.
    for (std::size_t i = 0; i < parts.size(); ++i)
        EXPECT_EQ(parts[i]->GetGeometryInstances(),
                  (std::vector<LitRef<CLitActor>>{parts[i / 2 * 2], parts[i / 2 * 2 + 1]}));
    server->PopRoot();
}

TEST_F(LitActorTest, EqualPartsAreOutlinedOnce) {
    const auto triangle = MakeTriangle();
    std::vector<LitRef<PlainPart>> bolts;
    // The bolts have separate copies of the triangle under the same identifier, so a shared
    // outline can't come from a shared geoset.
    for (int i = 0; i < 5; ++i)
        bolts.push_back(MakePart(MakeGeode({CopyGeoSet(triangle.get())}, "bolt")));
    // Returns the holder of the outline's points, so that comparing two results tells whether two
    // parts use one array. An outline must have been built, because front() needs a list that
    // isn't empty.
    const auto getPoints = [](const CLitActor& part) {
        return dynamic_cast<sglGeoSet&>(*part.SelectOutline(1).front()).getVertices().getHolder();
    };
    for (const auto& bolt : bolts) {
        // A later bolt still reports a need although an equal outline exists already.
        // BuildRepresentation must run for it too, and it then ends up with the points of the
        // first bolt.
        EXPECT_TRUE(bolt->NeedsRepresentation(1));
        bolt->BuildRepresentation(1);
        EXPECT_FALSE(bolt->NeedsRepresentation(1));
        EXPECT_EQ(bolt->SelectOutline(1).size(), 1u);
        EXPECT_EQ(getPoints(*bolt), getPoints(*bolts[0]));
    }
    EXPECT_TRUE(bolts[0]->NeedsRepresentation(0));
    // Building with another mode gives this bolt points of its own; the others keep the shared
    // ones. Mode 3 stays unbuilt, as one representation doesn't answer for each mode.
    bolts[0]->BuildRepresentation(0);
    EXPECT_NE(getPoints(*bolts[0]), getPoints(*bolts[1]));
    EXPECT_TRUE(bolts[0]->NeedsRepresentation(3));
}

TEST_F(LitActorTest, SmoothBordersBelongToOneModeAndEdgesAreRecognized) {
    const auto other = MakeTriangle();
    // Completes the unit square: together with the first triangle it shares the diagonal from (1,
    // 0, 0) to (0, 1, 0). Both lie in one plane, so the border between them is smooth.
    other->setVertices(MakeArray<sglVec3f>({{1, 0, 0}, {1, 1, 0}, {0, 1, 0}}));
    const auto square = MakePart(MakeGeode({MakeTriangle(), other}));
    square->BuildRepresentation(0);
    // One build serves both selections. Mode 1 yields two drawables and mode 2 only one, the
    // difference being the set with the smooth border.
    EXPECT_EQ(square->SelectOutline(1).size(), 2u);
    EXPECT_EQ(square->SelectOutline(2).size(), 1u);
    std::vector<LitRef<CLitObject>> features;
    square->GetRecognizedFeatures(features);
    // Four sides of the square and the diagonal make five.
    EXPECT_EQ(features.size(), 5u);
}

TEST_F(LitActorTest, OutlinesJoinTheSceneWhenItIsReadyAndAreNoGeometry) {
    const auto geode = MakeGeode({MakeTriangle(), MakeTriangle(1)});
    const auto part = MakePart(geode);
    // The call reports success before the scene is ready for outlines, but the geode still has
    // just its two triangles. The request is withdrawn so that the second half starts afresh.
    EXPECT_TRUE(part->AttachDrawables(true, 1));
    EXPECT_EQ(geode->getNumGeometries(), 2u);
    part->AttachDrawables(false, 1);

    GetScene().UpdateScene();
    ASSERT_TRUE(GetScene().IsOutlineReady());
    part->AttachDrawables(true, 1);
    // Two triangles and an outline for each make four.
    EXPECT_EQ(geode->getNumGeometries(), 4u);
    // Collects the drawables anew while the outlines hang in the geode. They must be passed over,
    // or they would be treated as geometry and the count would be 4.
    part->CollectDrawables();
    EXPECT_EQ(part->GetDrawables().size(), 2u);
    part->ClearRepresentation();
    EXPECT_EQ(geode->getNumGeometries(), 2u);
}

TEST_F(LitActorTest, ToolTipsShowAPropertyOfTheActorOrANameAbove) {
    const auto outer = LitMake<CLitKAssyGroup>(m_core.get());
    const auto inner = LitMake<CLitKAssyGroup>(m_core.get());
    outer->SetDisplayName(QStringLiteral("Gearbox (left)"));
    inner->SetDisplayName(QStringLiteral("Cover"));
    GetRoot().AddChild(outer.get());
    outer->AddChild(inner.get());
    const auto part = MakePart(MakeGeode({MakeTriangle()}), inner.get());
    part->SetDisplayName(QStringLiteral("Bolt"));
    // With neither a text nor a linked property set, the label falls back to the name of the part.
    EXPECT_EQ(part->GetLabelText(), QStringLiteral("Bolt"));

    // Levels count upwards from the part: 1 is the inner group, 2 the outer one, 3 the root. A
    // level beyond the root, such as 9, stops at the root. The last two rows take the part's own
    // name and its own text.
    const struct {
        const char* linkedName;
        const char* text;
    } cases[] = {{"level 1", "Cover"}, {"level 2", "Gearbox (left)"}, {"level 3", "Root"},
                 {"level 9", "Root"},  {"Actor.Name", "Bolt"},        {"Label String", "M6 x 20"}};
    part->SetToolTipText(QStringLiteral("M6 x 20"));
    for (const auto& c : cases) {
        part->SetLinkedToolTipPropertyName(
            MakeProperty<CLitPropString>(u"Actor.LinkedToolTipPropertyName",
                                         QString::fromLatin1(c.linkedName))
                .get());
        EXPECT_EQ(part->GetLabelText(), QString::fromLatin1(c.text)) << c.linkedName;
    }
}

TEST_F(LitActorTest, ToolTipChoicesNameEveryGroupAbove) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    group->SetDisplayName(QStringLiteral("Gearbox (left)"));
    GetRoot().AddChild(group.get());
    const auto part = MakePart(MakeGeode({MakeTriangle()}), group.get());
    const auto modifier = part->MakeLinkedToolTipPropertyModifier();
    const auto* const choices = dynamic_cast<const CLitPropEnum*>(modifier->GetProperty());
    ASSERT_TRUE(choices);
    QStringList items;
    // Entries that can't be chosen get a leading "- ", so one string checks the order, the labels
    // and which entries are mere headings.
    for (const CLitPropEnum::Item& item : choices->GetItems())
        items += (item.isSelectable ? QString() : QStringLiteral("- ")) + item.label;
    // The group's name has brackets of its own. The level is therefore in the last pair, and code
    // that looks for it must not stop at "(left)".
    EXPECT_EQ(items.join(u'|').toStdString(),
              "Label String|- Properties|Name (Actor.Name)|Opacity (Actor.Alpha)|"
              "- Meta-Properties|- (None)|- Parent names|Gearbox (left) (level 1)|Root (level 2)");
    EXPECT_EQ(choices->GetValueLabelText(), QStringLiteral("Name (Actor.Name)"));

    // Documents have the words of the language in which they were written.
    for (const char* const written : {"level 1", "Ebene 1", "nivel superior 1"}) {
        part->SetLinkedToolTipPropertyName(
            MakeProperty<CLitPropString>(u"Actor.LinkedToolTipPropertyName",
                                         QString::fromLatin1(written))
                .get());
        EXPECT_EQ(part->GetLabelText(), QStringLiteral("Gearbox (left)")) << written;
        // The modifier is made again after the change, because the current choice is read from the
        // property it holds. An old spelling must select the entry in the present wording.
        const auto shown = part->MakeLinkedToolTipPropertyModifier();
        EXPECT_EQ(dynamic_cast<const CLitPropEnum&>(*shown->GetProperty()).GetValueLabelText(),
                  QStringLiteral("Gearbox (left) (level 1)"))
            << written;
    }
}

TEST_F(LitActorTest, TheNameIsTheToolTipTooUntilThatHasATextOfItsOwn) {
    const auto actor = LitMake<PlainPart>(m_core.get());
    const auto name = MakeProperty<CLitPropString>(u"Actor.Name", QStringLiteral("Bolt"));
    actor->SetName(name.get());
    EXPECT_EQ(actor->GetToolTipText(), QStringLiteral("Bolt"));
    EXPECT_TRUE(actor->HasNeutralProperty(name->GetID()));
    const auto other = MakeProperty<CLitPropString>(u"Actor.Name", QStringLiteral("Nut"));
    // The text still equals the old name, Bolt, and so follows to Nut. Once it is M6 it differs
    // from the name, and the next change of name leaves it alone.
    actor->SetName(other.get());
    EXPECT_EQ(actor->GetToolTipText(), QStringLiteral("Nut"));
    actor->SetToolTipText(QStringLiteral("M6"));
    actor->SetName(name.get());
    EXPECT_EQ(actor->GetToolTipText(), QStringLiteral("M6"));
}

TEST_F(LitActorTest, AToolTipThatRepeatsTheNameDoesSoInTheAnimationToo) {
    const auto part = MakePart(MakeGeode({MakeTriangle()}));
    part->SetDisplayName("Bolt");
    part->SetToolTipText("Bolt");
    // The neutral set is captured while name and text are both Bolt, and before the modifier of
    // the text gets its track.
    part->CaptureNeutralSet();
    const std::int32_t id = CLitPropIDServer::Instance().GetID(u"Actor.ToolTip");
    const auto track = LitMake<CLitTrack>(part->FindModifier(id, true));
    track->SetKeyMap(LitMake<CLitKeyMap>());
    part->SetTrack(track);
    // The second key has a former name. Annotations have their first key where they were made.
    for (const auto& [time, written] : {std::pair{0, "Bolt"}, {0, "Screw"}, {450, "Bolt"}}) {
        CLitKeyMap& keys = *track->GetKeyMap();
        // Leaves the key that follows as the only one, and so the first, of the track.
        keys.Clear();
        keys.AddKeyValue(time, MakeProperty<CLitPropString>(u"Actor.ToolTip", written));
        part->SetToolTipText(written);
        part->SetName(MakeProperty<CLitPropString>(u"Actor.Name", "Nut").get());
        const auto* const key = dynamic_cast<const CLitPropString*>(keys.GetValueAt(time));
        ASSERT_TRUE(key);
        EXPECT_EQ(key->GetValue(), "Nut") << written << " at " << time;
        // Sets the name back to Bolt, which is where the next round has to start.
        part->SetName(MakeProperty<CLitPropString>(u"Actor.Name", "Bolt").get());
    }
    // A text of its own, which comes later, stays.
    CLitKeyMap& keys = *track->GetKeyMap();
    // This key is neither the first of the track nor equal to the name, so renaming must pass it
    // by.
    keys.AddKeyValue(900, MakeProperty<CLitPropString>(u"Actor.ToolTip", "M6"));
    part->SetName(MakeProperty<CLitPropString>(u"Actor.Name", "Nut").get());
    const auto* const last = dynamic_cast<const CLitPropString*>(keys.GetValueAt(900));
    ASSERT_TRUE(last);
    EXPECT_EQ(last->GetValue(), "M6");
}

TEST_F(LitActorTest, TheVolumeOfTheBoundingBoxIsTheOneThatIsSeen) {
    const auto part = MakePart(MakeGeode({MakeTriangle(), MakeTriangle(2)}));
    CLitFrame large;
    sglMatrixf matrix;
    // Scales the three axes by 10. The triangles at z = 0 and z = 2 span 1 x 1 x 2, which the
    // frame turns into 10 x 10 x 20 mm, or 2000 cubic millimetres = 2 cubic centimetres.
    for (int axis = 0; axis < 3; ++axis)
        matrix.setColumn(axis, matrix.column(axis) * 10.0f);
    large.SetMatrix(matrix);
    part->SetLocalFrame(large);
    const auto modifier = part->MakeBboxVolumeModifier();
    const auto* const text = dynamic_cast<const CLitPropString*>(modifier->GetProperty());
    // The two escaped bytes are the UTF-8 form of the raised three, which is why the text is
    // compared as a std::string.
    EXPECT_EQ(text->GetValue().toStdString(), "2.00 cm\xC2\xB3 = 10.00 x 10.00 x 20.00 mm");
}

/// Colours. A part has two triangles, one dark red and one red, or both alike.
class LitActorColorTest : public ActorFixture {
protected:
    // The numbers are the red shares of the two triangles, from 0 to 1; 0.2 later reads as 0.2 *
    // 255 = 51. The triangles lie at z = 0 and z = 1.
    LitRef<PlainPart> MakeColored(float first, float second, CLitAssyGroup* parent = nullptr) {
        return MakePart(MakeGeode({MakeTriangle(0, first), MakeTriangle(1, second)}), parent);
    }
    // Rounds to the nearest step instead of cutting off, so that a float just below 51 still reads
    // as 51. The drawable must have a material.
    static int GetRed(const CLitActor& part, std::size_t drawable) {
        const auto* const material = FindStatelet<sglMaterial>(*part.GetDrawables()[drawable]);
        return int(std::lround(material->getDiffuse().x * 255));
    }
    static void Paint(CLitAssyGroup& group, const CLitColor& color) {
        group.SetColor(MakeProperty<CLitPropColor>(u"Actor.Color", color).get());
    }
    static void SetAlpha(CLitAssyGroup& group, std::uint8_t alpha) {
        group.SetAlpha(MakeProperty<CLitPropUChar>(u"Actor.Alpha", alpha).get());
    }
    // The opacity as drawn, with that of the groups above multiplied in, whereas GetAlpha gives
    // only the part's own.
    static std::uint8_t GetShownAlpha(const CLitActor& part) {
        CLitMaterial material;
        return part.GetMaterial(material).m_diffuse.m_nAlpha;
    }
    // Tests whether the first drawable has a transparency statelet, not what that statelet says.
    static bool IsTransparent(const CLitActor& part) {
        return FindStatelet<sglTransparency>(*part.GetDrawables().front());
    }
};

TEST_F(LitActorColorTest, ColoursOfAGroupCoverThoseOfItsPartsUntilTheyGo) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    GetRoot().AddChild(group.get());
    const auto part = MakeColored(0.2f, 1, group.get());
    GetRoot().PublishChanges();
    EXPECT_EQ(GetRed(*part, 0), 51);
    EXPECT_EQ(GetRed(*part, 1), 255);

    Paint(*group, {100, 0, 0});
    GetRoot().PublishChanges();
    EXPECT_EQ(GetRed(*part, 0), 100);
    EXPECT_EQ(GetRed(*part, 1), 100);

    // An undefined colour takes the paint off. The two triangles must then differ again, 51 and
    // 255, so painting may not overwrite the only record of their own colours.
    CLitColor none;
    none.m_bDefined = false;
    Paint(*group, none);
    GetRoot().PublishChanges();
    EXPECT_EQ(GetRed(*part, 0), 51);
    EXPECT_EQ(GetRed(*part, 1), 255);
}

TEST_F(LitActorColorTest, ANewColourHoldsInTheShadeAndMatteSurfacesStayMatte) {
    const auto material = sglMake<sglMaterial>();
    material->setDiffuse(0.8f, 0, 0, GL_FRONT_AND_BACK);
    // The ambient part is a fifth of the diffuse one, 0.16 = 0.2 * 0.8. A new colour must keep
    // this share: blue 100 gives 0.2 * 100 / 255, about 0.078.
    material->setAmbient(0.16f, 0, 0, GL_FRONT_AND_BACK);
    const auto triangle = MakeTriangle();
    triangle->setStatelets(0, {material});
    const auto part = MakePart(MakeGeode({triangle}));
    CLitColor none;
    none.m_bDefined = false;
    // Runs from no paint to blue and back, so the last round shows that the first state returns.
    for (const CLitColor& color : {none, CLitColor(0, 0, 100), none}) {
        Paint(*part, color);
        GetRoot().PublishChanges();
        const auto* const shown = FindStatelet<sglMaterial>(*part->GetDrawables().front());
        const sglVec3f shade =
            color.m_bDefined ? sglVec3f{0, 0, 0.2f * 100 / 255} : sglVec3f{0.16f, 0, 0};
        EXPECT_TRUE(shown->getAmbient().xyz().equals(shade, 1e-3f)) << shown->getAmbient();
        EXPECT_EQ(shown->getSpecular().xyz(), sglVec3f());
    }
}

TEST_F(LitActorColorTest, LinesKeepTheirColoursUntilThePartIsPainted) {
    const std::vector<sglVec4f> colors{{0, 0, 0, 1}, {0, 1, 0, 1}};
    // Colours may be bound to the whole set or to single vertices, and both kinds must survive
    // painting.
    for (const sglBinding binding : {SGL_OVERALL, SGL_PER_VERTEX}) {
        const auto lines = sglMake<sglLineStripSet>();
        lines->setNumPrimitives(1);
        lines->setVertices(MakeArray<sglVec3f>({{0, 0, 0}, {3, 0, 0}}));
        lines->setStripLengths(MakeArray<std::uint32_t>({2}));
        lines->setColors(binding, MakeArray(colors));
        const auto part = MakePart(MakeGeode({MakeTriangle(), lines}));
        GetRoot().PublishChanges();
        // Checks the binding as well as the first colour, since painting may replace either of
        // them.
        const auto hasOwnColors = [&] {
            return lines->getColorBinding() == binding &&
                   lines->getColors().getColor(0) == colors[0];
        };
        EXPECT_TRUE(hasOwnColors());
        // Else light would give all of them the material's one colour.
        EXPECT_EQ(FindMaterial(*lines)->getColorMaterialMode() != 0, binding == SGL_PER_VERTEX);
        Paint(*part, {0, 0, 100});
        GetRoot().PublishChanges();
        EXPECT_FALSE(hasOwnColors());
        EXPECT_TRUE(FindStatelet<sglLighting>(*part->GetDrawables().front()));
        // Taking the paint off must bring back the binding and the colours, not just the material.
        CLitColor none;
        none.m_bDefined = false;
        Paint(*part, none);
        GetRoot().PublishChanges();
        EXPECT_TRUE(hasOwnColors());
    }
}

TEST_F(LitActorColorTest, OpacitiesMultiplyDownTheTree) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    GetRoot().AddChild(group.get());
    const auto part = MakeColored(1, 1, group.get());
    GetRoot().PublishChanges();
    EXPECT_FALSE(IsTransparent(*part));
    SetAlpha(*group, 128);
    GetRoot().PublishChanges();
    EXPECT_EQ(GetShownAlpha(*part), 128);
    EXPECT_TRUE(IsTransparent(*part));
    // Half of half: 128 * 128 / 255 is about 64. The part's own value stays 128, so the product
    // must not be written back into it.
    SetAlpha(*part, 128);
    EXPECT_EQ(GetShownAlpha(*part), 64);
    EXPECT_EQ(part->GetAlpha(), 128);
    SetAlpha(*group, 255);
    SetAlpha(*part, 255);
    GetRoot().PublishChanges();
    EXPECT_FALSE(IsTransparent(*part));
}

TEST_F(LitActorColorTest, APaneFadesWithItsFrameAndKeepsItsShine) {
    // The pane starts with an alpha of 0.25 against 1 for the frame, and this ratio has to be
    // kept.
    const auto frame = MakeTriangle(), pane = MakeTriangle(1, 0.5f, 0.25f);
    FindMaterial(*frame)->setShininess(30, GL_FRONT_AND_BACK);
    FindMaterial(*pane)->setShininess(90, GL_FRONT_AND_BACK);
    const auto part = MakePart<CLitActorMesh>(MakeGeode({frame, pane}));
    GetRoot().PublishChanges();
    const auto expect = [&](float frameAlpha, float paneAlpha, float paneShininess) {
        EXPECT_NEAR(FindMaterial(*frame)->getAlpha(), frameAlpha, 0.01f);
        EXPECT_NEAR(FindMaterial(*pane)->getAlpha(), paneAlpha, 0.01f);
        EXPECT_FLOAT_EQ(FindMaterial(*pane)->getShininess(), paneShininess);
    };
    // At 128 the frame has about 0.5 and the pane a quarter of that, 0.125. Zero comes before the
    // last 255 because the ratio can't be recovered from two alphas that are both 0.
    for (const int alpha : {255, 254, 128, 0, 255}) {
        SCOPED_TRACE(alpha);
        SetAlpha(*part, std::uint8_t(alpha));
        expect(float(alpha) / 255, float(alpha) / 255 / 4, 90);
    }
    // A value of 31 applies to both triangles. Going back to 30, the frame's original shininess,
    // gives the pane its own 90 again.
    for (const float shininess : {31.0f, 30.0f}) {
        part->SetShininess(
            MakeProperty<CLitPropNumerical<float>>(u"Actor.Shininess", shininess).get());
        expect(1, 0.25f, shininess == 30 ? 90 : shininess);
    }
    part->SetVisibilityMode(LIT_GHOSTLY);
    CLitMaterial ghost;
    // Changes the material through the returned reference and then passes ghost on, so both must
    // be the same object. In a ghost the ratio is dropped: frame and pane both get 51 / 255 = 0.2.
    part->GetMaterial(ghost).m_diffuse.m_nAlpha = 51;
    part->UpdateRenderStates(ghost);
    expect(0.2f, 0.2f, 90);
}

TEST_F(LitActorColorTest, HiddenPartsAndGhostsTakeColoursButGhostsStayFaint) {
    for (const std::int32_t mode : {LIT_INVISIBLE, LIT_GHOSTLY}) {
        const auto part = MakeColored(1, 1);
        part->SetVisibilityMode(mode);
        Paint(*part, {10, 0, 0});
        SetAlpha(*part, 5);
        EXPECT_EQ(GetRed(*part, 0), 10) << mode;
        EXPECT_EQ(part->GetAlpha(), 5) << mode;
        // The ghost accepts the alpha of 5 as its own, yet its material reports 255. A hidden part
        // simply shows the 5.
        EXPECT_EQ(GetShownAlpha(*part), mode == LIT_GHOSTLY ? 255 : 5) << mode;
    }
}

TEST_F(LitActorColorTest, HidingAGroupHidesItsPartsInTheLists) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    GetRoot().AddChild(group.get());
    MakeColored(1, 1, group.get());
    const auto other = MakeColored(1, 1);
    // Only the two parts are counted, not the group that holds one of them.
    EXPECT_EQ(GetScene().GetActors(LitActorCategory::LIT_VISIBLE).size(), 2u);
    group->SetVisibilityState(LIT_INVISIBLE, true);
    EXPECT_EQ(GetScene().GetActors(LitActorCategory::LIT_VISIBLE), LitActorList{other.get()});
    group->SetVisibilityState(LIT_LIVING, true);
    EXPECT_EQ(GetScene().GetActors(LitActorCategory::LIT_VISIBLE).size(), 2u);
}

TEST_F(LitActorColorTest, PartsPaintedAlikeShareTheirState) {
    const sglRef<sglTriangleSet> triangle = MakeTriangle();
    const auto first = MakePart(MakeGeode({triangle}));
    const LitRef<PlainPart> second = LitClone(*first);
    for (const auto& part : {first, second})
        Paint(*part, {0, 80, 0});
    // Compares addresses: the parts are painted one after the other with separate properties, and
    // still end up with one list of statelets.
    EXPECT_EQ(&GetStatelets(*first->GetDrawables().front()),
              &GetStatelets(*second->GetDrawables().front()));
}

TEST_F(LitActorColorTest, AMirroredPartTurnsItsFaces) {
    const auto part = MakeColored(1, 1);
    const auto isTurned = [&] {
        return FindStatelet<sglFrontFace>(*part->GetDrawables().front()) != nullptr;
    };
    sglMatrixf matrix;
    // Turning one axis round makes the determinant negative. That reverses the order of the
    // corners as seen, so front and back of the faces swap.
    matrix.setColumn(0, {-1, 0, 0});
    CLitFrame mirrored;
    mirrored.SetMatrix(matrix);
    part->SetLocalFrame(mirrored);
    GetRoot().PublishChanges();
    EXPECT_TRUE(isTurned());
    // Takes the geometry away and publishes, then gives the part a new one. The mirrored frame
    // isn't set again, so the statelet must be derived from the frame the part still has.
    part->SetGeode(nullptr);
    GetRoot().PublishChanges();
    part->SetGeode(MakeGeode({MakeTriangle()}).get());
    GetRoot().PublishChanges();
    EXPECT_TRUE(isTurned()) << "its geometry has come late";
    part->SetLocalFrame({});
    GetRoot().PublishChanges();
    EXPECT_FALSE(isTurned());
}

TEST_F(LitActorColorTest, OutlinesFadeWithTheirPart) {
    const auto part = MakeColored(1, 1);
    // The outline fades faster than the part: half the opacity, 128, leaves 32, a quarter of 128.
    // Near the lower end this no longer holds, as 8 gives 17 and 4 gives 0.
    for (const auto& [alpha, outline] :
         std::vector<std::pair<int, int>>{{255, 128}, {8, 17}, {4, 0}, {128, 32}}) {
        SetAlpha(*part, std::uint8_t(alpha));
        EXPECT_EQ(part->GetOutlineColor().m_nAlpha, outline) << alpha;
    }
}

/// Actors in documents
class LitActorXmlTest : public ActorFixture {
protected:
    // Takes the options by value, so the change to m_bEmbed doesn't reach the caller. The result
    // is a null element if the actor wrote nothing. A further call replaces the document, so use
    // an element before writing again.
    platform::XmlElement Write(CLitActor& actor, CLitSaveContext options = {}) {
        options.m_bEmbed = false;
        m_document = platform::XmlDocument();
        const platform::XmlElement root = m_document.root().appendElement("CLitAssyRoot");
        actor.SaveXML(root, &options);
        return root.firstChild();
    }
    platform::XmlDocument m_document;
};

TEST_F(LitActorXmlTest, NamesItsGeometryAndTheFileItComesFrom) {
    const auto part = MakePart(MakeGeode({MakeTriangle()}, "g1"));
    EXPECT_EQ(Write(*part).attribute("Ident"), QStringLiteral("P1"));
    EXPECT_EQ(Write(*part).attribute("IdentGeom"), QStringLiteral("g1"));
    // With a source file the identifier becomes a reference, file and geometry separated by "#".
    // m_bPlainGeometry suppresses this and leaves the bare "g1".
    part->SetSourceFile(QStringLiteral("parts/bolt.vrkXml"));
    EXPECT_EQ(Write(*part).attribute("IdentGeom"), QStringLiteral("Ref:Ext:parts/bolt.vrkXml#g1"));
    CLitSaveContext plain;
    plain.m_bPlainGeometry = true;
    EXPECT_EQ(Write(*part, plain).attribute("IdentGeom"), QStringLiteral("g1"));

    // With no geometry and no source file, only the stored reference can name the geometry. It is
    // written unchanged, so saving doesn't lose a part whose file couldn't be found.
    part->SetGeode(nullptr);
    part->SetSourceFile({});
    part->SetExternalReference(QStringLiteral("Ref:Ext:missing.vrkXml#g2"));
    EXPECT_EQ(Write(*part).attribute("IdentGeom"), QStringLiteral("Ref:Ext:missing.vrkXml#g2"));
}

TEST_F(LitActorXmlTest, HiddenPartsStayAsGroupsForWhatIsSeenBelowThem) {
    const auto part = MakePart(MakeGeode({MakeTriangle()}));
    const auto child = MakePart(MakeGeode({MakeTriangle()}), part.get());
    part->SetVisibilityMode(LIT_INVISIBLE);
    CLitSaveContext visibleOnly;
    visibleOnly.m_bVisibleOnly = true;
    // The hidden part is written as a bare group because its visible child, P2, needs a place in
    // the tree. Once the child is hidden too, nothing is written.
    EXPECT_EQ(Write(*part, visibleOnly).name(), QStringLiteral("CLitAssyGroup"));
    EXPECT_EQ(Write(*part, visibleOnly).child("PlainPart").attribute("Ident"),
              QStringLiteral("P2"));
    child->SetVisibilityMode(LIT_INVISIBLE);
    EXPECT_FALSE(Write(*part, visibleOnly));
    EXPECT_EQ(Write(*part).name(), QStringLiteral("PlainPart"));
}

TEST_F(LitActorXmlTest, ListsTheAnchorsThatAreSaved) {
    const auto part = MakePart(MakeGeode({MakeTriangle()}));
    const auto addAnchor = [&](const LitRef<CLitAnchor>& anchor, int id, bool valid) {
        anchor->m_nId = id;
        anchor->m_bSaved = valid;
        part->AddAnchor(anchor.get());
    };
    addAnchor(LitMake<CLitAnchor3D>(), 12, true);
    addAnchor(LitMake<CLitAnchor3D>(), 2, true);
    addAnchor(LitMake<CLitAnchor3D>(), 5, false);
    addAnchor(LitMake<CLitAnchor2D>(), 3, true);
    const platform::XmlElement dynamic = Write(*part).child("Dynamic");
    // Sorted as numbers, not in the order added and not as text, where 12 would come before 2. A
    // "#" follows each number, the last included. Number 5 is left out because it isn't marked as
    // saved.
    EXPECT_EQ(dynamic.child("Anchor").text(), QStringLiteral("2#12#"));
    EXPECT_EQ(dynamic.child("Anchor2D").text(), QStringLiteral("3#"));
}

TEST_F(LitActorXmlTest, PartsWithoutANameCanGetOne) {
    const auto part = MakePart(MakeGeode({MakeTriangle()}));
    part->CLitActor::SetName(QString());
    part->SetDisplayName(QStringLiteral("Bolt M6.20#2|left "));
    EXPECT_EQ(Write(*part).attribute("Ident"), QString());
    CLitSaveContext named;
    named.m_nIdentifierMode = 1;
    // The identifier is made from the display name: a leading P, "_" for the point and the "#",
    // and nothing from the "|" onwards. The space inside stays.
    EXPECT_EQ(Write(*part, named).attribute("Ident"), QStringLiteral("PBolt M6_20_2"));
}

/*
 * Checks how an actor places its node in the scene graph, copies its geometry, gets its outlines
 * and chooses its label. Tests build parts with the tools of ActorFixture, change them through
 * properties or frames, and then read the result from the graph or the actor. Outlines come from a
 * process-wide tools object, so FakeOutlines swaps its functions for counting ones and puts
 * defaults back when a test ends.
 */
#include "ActorFixture.h"

#include "engine/scene/LitOutlineTools.h"
#include "engine/scene/LitStatelets.h"
#include "Fennix/LitModifier.h"
#include "Fennix/LitPropEnum.h"
#include "Fennix/LitPropIDServer.h"
#include "Fennix/LitPropString.h"
#include "sgl/sglLighting.h"
#include "sgl/sglLineWidth.h"
#include "sgl/sglPointSet.h"
#include "sgl/sglTransparency.h"

namespace {

using LitActorTest = ActorFixture;

// Looks at the first parent alone, so the geode must have one. The result is null when that parent
// is no transform.
sglTransform<float>* GetTransform(const CLitActor& actor) {
    return dynamic_cast<sglTransform<float>*>(actor.GetGeode()->getParent(0));
}

// The caller holds the reference. The setters take a bare pointer, so the reference has to live at
// least until the call is over.
template <class Property, class Value>
LitRef<Property> MakeProperty(QStringView key, const Value& value) {
    const auto property = LitMake<Property>(key);
    property->SetValue(value);
    return property;
}

/// Counts the outlines that are made; each is a line along the first edge of a set.
class FakeOutlines {
public:
    // The replacements capture this object, so it must be made before anything is outlined and
    // must outlive that work.
    FakeOutlines() {
        LitOutlineTools& tools = LitOutlineTools::Instance();
        tools.m_outlineSet = [this](sglGeoSet& set, float) {
            ++m_nMade;
            return MakeLine(set);
        };
        tools.m_outlineAll = [this](const LitDrawableList& sets, float, LitDrawableList& sharp,
                                    LitDrawableList& smooth) {
            // Counts calls, not lines: one call for a whole list adds 1 although it yields a sharp
            // and a smooth line. The list must not be empty, since its first set is read.
            ++m_nMade;
            sharp.push_back(MakeLine(dynamic_cast<sglGeoSet&>(*sets.front())));
            smooth.push_back(MakeLine(dynamic_cast<sglGeoSet&>(*sets.front())));
        };
    }
    // Assigning a fresh value drops the functions that point to this object; otherwise a later
    // test would call into a dead one.
    ~FakeOutlines() { LitOutlineTools::Instance() = {}; }

    int m_nMade = 0;

private:
    static sglRef<sglDrawable> MakeLine(const sglGeoSet& set) {
        const auto line = sglMake<sglLineStripSet>();
        line->setNumPrimitives(1);
        // The line shares the vertex data of the set instead of copying it. With a strip length of
        // 2 it uses the first two vertices, for MakeTriangle (0, 0, z) and (1, 0, z).
        line->setVertices(set.getVertices().getHolder());
        line->setStripLengths(
            sglMake<sglDeleteableDataPtr<std::uint32_t>>(new std::uint32_t[1]{2}));
        return line;
    }
};

} // namespace

// The part stands at 1 in a group at 10, so its matrix must say 11, and its box, which ends at 1,
// ends at 12 in the world.
TEST_F(LitActorTest, ItsNodeStandsInTheWorldWhereverItsGroupsAre) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    GetRoot().AddChild(group.get());
    const auto part = MakePart(MakeGeode({MakeTriangle()}), group.get());
    part->SetLocalFrame(At(1));
    group->SetLocalFrame(At(10));
    // The group has moved after the part was placed, so its location is marked as changed before
    // the changes are published.
    group->SetDirty(LIT_NODE_LOCATION);
    GetRoot().PublishChanges();

    ASSERT_TRUE(GetTransform(*part));
    // The transform hangs directly below the geometries node, not below a node of the group. Its
    // matrix therefore has to hold the sum of the whole path.
    EXPECT_EQ(GetTransform(*part)->getParent(0), GetScene().GetGeometriesNode());
    EXPECT_EQ(GetTransform(*part)->getMatrix().column(3), (sglVec3f{11, 0, 0}));
    EXPECT_EQ(part->GetBound().max, (sglVec3f{1, 1, 0}));
    EXPECT_EQ(part->GetWorldBound().max, (sglVec3f{12, 1, 0}));
    EXPECT_EQ(group->GetWorldBound().max, (sglVec3f{12, 1, 0}));
    EXPECT_EQ(part->GetNearestVertexToCenter(), (sglVec3f{11, 0, 0}));
}

// The geode starts directly below the geometries node, which other nodes share. The first move
// must put a transform between the two, and the second must reuse it rather than stack another:
// the origin ends at 6, not at 11.
TEST_F(LitActorTest, ANodeThatSharesATransformGetsOneOfItsOwn) {
    const auto geode = MakeGeode({MakeTriangle()});
    GetScene().GetGeometriesNode()->addChild(geode.get());
    const auto part = LitMake<CLitActor>(m_core.get());
    part->SetGeode(geode.get());
    part->SetLocalFrame(At(5));
    sglTransform<float>* const own = GetTransform(*part);
    EXPECT_EQ(own->getParent(0), GetScene().GetGeometriesNode());
    part->SetLocalFrame(At(6));
    EXPECT_EQ(GetTransform(*part), own);
    EXPECT_EQ(own->getMatrix().column(3), (sglVec3f{6, 0, 0}));
}

// The source holds a half transparent triangle, a lit line of width 3 and a point at z = 9.
TEST_F(LitActorTest, CopiesShowTheSameGeometryInColoursOfTheirOwn) {
    const auto lines = sglMake<sglLineStripSet>();
    lines->setNumPrimitives(1);
    lines->setVertices(MakeArray<sglVec3f>({{0, 0, 0}, {3, 0, 0}}));
    lines->setStripLengths(MakeArray<std::uint32_t>({2}));
    // Lighting is switched on here so that the copy can be seen to switch it off for lines.
    lines->setStatelets(0, {LineWidthStatelet(3), LightingStatelet(true)});
    const auto points = sglMake<sglPointSet>();
    points->setNumPrimitives(1);
    points->setVertices(MakeArray<sglVec3f>({{0, 0, 9}}));
    const auto part = MakePart(MakeGeode({MakeTriangle(0, 1, 0.5f), lines, points}));

    const LitRef<CLitActor> copy = LitClone(*part);
    // Two of the three sets remain: the points are left out.
    ASSERT_EQ(copy->GetDrawables().size(), 2u);
    EXPECT_EQ(copy->GetGeometryId(), QStringLiteral("part"));
    // The 3 comes from the line and the 1 from the triangle. A depth of 0 shows that the point at
    // 9 no longer counts.
    EXPECT_EQ(copy->GetBound().max, (sglVec3f{3, 1, 0}));
    for (const auto& drawable : copy->GetDrawables()) {
        const bool line = drawable->getPrimitiveClass() == SGL_LINES;
        EXPECT_EQ(FindStatelet<sglLighting>(*drawable)->isOn(), !line);
        EXPECT_EQ(FindStatelet<sglTransparency>(*drawable)->isOn(), !line);
        if (line) {
            EXPECT_EQ(FindStatelet<sglLineWidth>(*drawable)->getWidth(), 3);
        }
    }
}

// The five parts have geodes and vertices of their own and share just the identifier "bolt". That
// must be enough for them to share one outline.
TEST_F(LitActorTest, EqualPartsAreOutlinedOnce) {
    FakeOutlines outlines;
    std::vector<LitRef<CLitActor>> bolts;
    for (int i = 0; i < 5; ++i)
        bolts.push_back(MakePart(MakeGeode({MakeTriangle()}, "bolt")));
    for (const auto& bolt : bolts) {
        // The need is kept per actor: later bolts still ask for the mode although the first has
        // had the outline made. Building then finds it without another call to the tools.
        EXPECT_TRUE(bolt->NeedsRepresentation(1));
        bolt->BuildRepresentation(1);
        EXPECT_FALSE(bolt->NeedsRepresentation(1));
        EXPECT_EQ(bolt->SelectOutline(1).size(), 1u);
    }
    EXPECT_EQ(outlines.m_nMade, 1);
    EXPECT_TRUE(bolts[0]->NeedsRepresentation(0));
    bolts[0]->BuildRepresentation(0);
    // Another mode is another outline, so the count rises once more.
    EXPECT_EQ(outlines.m_nMade, 2);
    // The choice depends on what has been built: the same call gave one drawable before mode 0 was
    // there.
    EXPECT_EQ(bolts[0]->SelectOutline(1).size(), 2u);
    EXPECT_EQ(bolts[0]->SelectOutline(2).size(), 1u);
    EXPECT_TRUE(bolts[0]->NeedsRepresentation(3));
}

TEST_F(LitActorTest, OutlinesJoinTheSceneWhenItIsReadyAndAreNoGeometry) {
    FakeOutlines outlines;
    const auto geode = MakeGeode({MakeTriangle(), MakeTriangle(1)});
    const auto part = MakePart(geode);
    // The call succeeds before the scene is ready, yet the geode still has just its two triangles.
    EXPECT_TRUE(part->AttachDrawables(true, 1));
    EXPECT_EQ(geode->getNumGeometries(), 2u);
    part->AttachDrawables(false, 1);

    // After this update the same request does add drawables: two triangles and two outlines make
    // 4.
    GetScene().UpdateScene();
    ASSERT_TRUE(GetScene().IsOutlineReady());
    part->AttachDrawables(true, 1);
    EXPECT_EQ(geode->getNumGeometries(), 4u);
    // Collecting again while the outlines hang in the geode must not take them for geometry, or
    // they would be outlined and copied as well.
    part->CollectDrawables();
    EXPECT_EQ(part->GetDrawables().size(), 2u);
    part->ClearRepresentation();
    EXPECT_EQ(geode->getNumGeometries(), 2u);
}

// Without a link the label is the part's own name.
TEST_F(LitActorTest, ToolTipsShowAPropertyOfTheActorOrANameAbove) {
    const auto outer = LitMake<CLitKAssyGroup>(m_core.get());
    const auto inner = LitMake<CLitKAssyGroup>(m_core.get());
    outer->SetDisplayName(QStringLiteral("Gearbox (left)"));
    inner->SetDisplayName(QStringLiteral("Cover"));
    GetRoot().AddChild(outer.get());
    outer->AddChild(inner.get());
    const auto part = MakePart(MakeGeode({MakeTriangle()}), inner.get());
    part->SetDisplayName(QStringLiteral("Bolt"));
    EXPECT_EQ(part->GetLabelText(), QStringLiteral("Bolt"));

    // Levels count upwards from the nearest group: 1 is Cover, 2 the gearbox, 3 the root. A level
    // beyond the top, such as 9, ends at the root. The last two cases read the actor itself.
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

// The brackets in the group's name are there on purpose: the level is added behind them, as in
// "Gearbox (left) (level 1)".
TEST_F(LitActorTest, ToolTipChoicesNameEveryGroupAbove) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    group->SetDisplayName(QStringLiteral("Gearbox (left)"));
    GetRoot().AddChild(group.get());
    const auto part = MakePart(MakeGeode({MakeTriangle()}), group.get());
    const auto modifier = part->MakeLinkedToolTipPropertyModifier();
    const auto* const choices = dynamic_cast<const CLitPropEnum*>(modifier->GetProperty());
    ASSERT_TRUE(choices);
    // Entries that can't be chosen, such as headings, get a "- " in front, so one string shows
    // order, labels and state together.
    QStringList items;
    for (const CLitPropEnum::Item& item : choices->GetItems())
        items += (item.isSelectable ? QString() : QStringLiteral("- ")) + item.label;
    EXPECT_EQ(items.join(u'|').toStdString(),
              "Label String|- Properties|Name (Actor.Name)|Opacity (Actor.Alpha)|"
              "- Meta-Properties|- (None)|- Parent names|Gearbox (left) (level 1)|Root (level 2)");
    // Nothing has been linked yet, so the part's name is the choice shown.
    EXPECT_EQ(choices->GetValueLabelText(), QStringLiteral("Name (Actor.Name)"));
}

// A tool tip is filled from a name just while it has none: "Bolt" fills it, and "Nut" then changes
// the name but not the tip.
TEST_F(LitActorTest, TheFirstNameIsTheToolTipToo) {
    const auto actor = LitMake<CLitActor>(m_core.get());
    const auto name = MakeProperty<CLitPropString>(u"Actor.Name", QStringLiteral("Bolt"));
    actor->SetName(name.get());
    EXPECT_EQ(actor->GetToolTipText(), QStringLiteral("Bolt"));
    EXPECT_TRUE(actor->HasNeutralProperty(name->GetID()));
    const auto other = MakeProperty<CLitPropString>(u"Actor.Name", QStringLiteral("Nut"));
    actor->SetName(other.get());
    EXPECT_EQ(actor->GetToolTipText(), QStringLiteral("Bolt"));
}

TEST_F(LitActorTest, TheBoundingBoxIsToldInTheDocumentsUnits) {
    const auto part = MakePart(MakeGeode({MakeTriangle(), MakeTriangle(2)}));
    m_core = nullptr;
    const auto* const text =
        dynamic_cast<const CLitPropString*>(part->MakeBboxVolumeModifier()->GetProperty());
    EXPECT_EQ(text->GetValue().toStdString(), "x");
}

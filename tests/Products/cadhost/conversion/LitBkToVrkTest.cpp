/*
 * Converts models built in memory and checks geometry, colours, places, names, properties,
 * identifiers and tolerances in what comes out. Lengths go in as metres and come out in
 * thousandths, so 0.01 becomes 10, and a volume grows by 1e9. Assemblies are put together in
 * m_model from documents and components, options are set in m_task, and after Convert the nodes
 * are found by name or the meshes collected from the root. Where a test converts several times,
 * model and options carry over from round to round, so each round sets whatever it needs to
 * differ.
 */
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitPropDateTime.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "sgl/base/LitUserData.h"
#include "sgl/state/sglMaterial.h"
#include "tests/Products/cadhost/conversion/ConvertedModel.h"

#include <QLocale>
#include <QScopeGuard>

#include <set>

namespace {

/// Colours of the mesh's triangles, as "rrggbb".
std::set<QString> GetColors(const CLitActorMesh& mesh) {
    // A set, so neither the order of the drawables nor how many share a colour matters to the
    // tests.
    std::set<QString> colors;
    for (const auto& drawable : mesh.GetDrawables()) {
        const CLitColor color = CLitMaterial(*FindMaterial(*drawable)).m_diffuse;
        colors.insert(QStringLiteral("%1%2%3")
                          .arg(color.m_nRed, 2, 16, QChar('0'))
                          .arg(color.m_nGreen, 2, 16, QChar('0'))
                          .arg(color.m_nBlue, 2, 16, QChar('0')));
    }
    return colors;
}

// Turns properties of several types into text, so that tests can compare them with plain strings.
// A missing property fails every cast and ends up as "(none)", as does one of a type that isn't
// handled. The text "2.5" and the number 2.5 look the same here; a test that must tell them apart
// has to look at the type itself.
QString GetValue(CLitModifiable& object, QStringView name) {
    const auto property = object.GetPropertyById(CLitPropIDServer::Instance().GetID(name));
    if (const auto* text = dynamic_cast<const CLitPropString*>(property.get()))
        return text->GetValue();
    // The shortest digits that read back as the same number, so 2.5 gives "2.5" without a tail of
    // rounding.
    if (const auto* number = dynamic_cast<const CLitPropNumerical<double>*>(property.get()))
        return QString::number(number->GetValue(), 'g', QLocale::FloatingPointShortest);
    if (const auto* flag = dynamic_cast<const CLitProp<bool>*>(property.get()))
        return flag->GetValue() ? QStringLiteral("yes") : QStringLiteral("no");
    if (const auto* time = dynamic_cast<const CLitProp<QDateTime>*>(property.get()))
        return time->GetValue().toString(QStringLiteral("yyyy-MM-dd"));
    return QStringLiteral("(none)");
}

class LitBkToVrkTest : public ConversionTest {
protected:
    ModelDocument& AddPart(const QString& name) {
        return m_model.addDocument(DocumentType::Part, QStringLiteral("/cad/%1.blkprt").arg(name));
    }
    /// The identifiers of the parts. Equal ones are told apart by their places.
    std::map<std::pair<float, float>, QString> ListByPlace() {
        std::map<std::pair<float, float>, QString> identifiers;
        for (const CLitActorMesh* const mesh : GetMeshes(GetRoot())) {
            const sglVec3f at = mesh->GetWorldFrame().GetOrigin();
            // Meshes with the same x and y, such as the two bodies of one part, have their
            // identifiers joined into one text, each followed by a blank.
            identifiers[{at.x, at.y}] += mesh->GetIdent() + u' ';
        }
        return identifiers;
    }

    ModelDocument m_model{DocumentType::Assembly, QStringLiteral("/cad/Pump.blkasm")};
};

TEST_F(LitBkToVrkTest, AHundredBoltsAreStoredOnce) {
    ModelDocument& bolt = AddPart("Bolt");
    addBlock(bolt, 0.001, 0.001, 0.02);
    for (int i = 0; i < 100; ++i)
        m_model.top().add(bolt, QStringLiteral("Bolt-%1").arg(i + 1), translation(i * 0.01, 0, 0));
    // Another document of the same shape, in a colour of its own.
    ModelDocument& pin = AddPart("Pin");
    addBlock(pin, 0.001, 0.001, 0.02).m_material = paint(1, 0, 0);
    m_model.top().add(pin, "Pin-1", translation(0, 1, 0));
    ASSERT_TRUE(Convert(m_model));

    const auto meshes = GetMeshes(GetRoot());
    ASSERT_EQ(meshes.size(), 101u);
    // The pin counts as well: its shape equals the bolt's, so all 101 meshes share one geometry
    // although they come from two documents.
    EXPECT_EQ(meshes.front()->GetGeometryInstances().size(), 101u);
    // The hundredth bolt stands at 99 * 0.01 m, which is 990.
    EXPECT_EQ(meshes[99]->GetWorldFrame().GetOrigin(), (sglVec3f{990, 0, 0}));
    EXPECT_EQ(GetColors(*meshes[99]), std::set<QString>{"ffffff"});
    // Sharing the geometry must not pass the pin's red on to the bolts, nor their white to the
    // pin.
    EXPECT_EQ(GetColors(*meshes[100]), std::set<QString>{"ff0000"});
}

TEST_F(LitBkToVrkTest, EqualBlocksKeepTheColoursOfTheirFaces) {
    // Face 0 is the side at x = 0, face 3 the far side in y. The blocks are otherwise alike, and a
    // comparison of shape and set of colours alone would take them for the same.
    for (const int painted : {0, 3}) {
        const QString name = QStringLiteral("Block%1").arg(painted);
        ModelDocument& part = AddPart(name);
        ModelBody& block = addBlock(part, 0.01, 0.01, 0.01);
        block.m_material = paint(0, 0, 1);
        block.m_faces[std::size_t(painted)]->m_material = paint(1, 0, 0);
        m_model.top().add(part, name + "-1", translation(0, 0, 0));
    }
    ASSERT_TRUE(Convert(m_model));
    const auto meshes = GetMeshes(GetRoot());
    ASSERT_EQ(meshes.size(), 2u);
    // Colours of single faces belong to the geometry, so these two can't share one.
    EXPECT_NE(meshes[0]->GetGeometryId(), meshes[1]->GetGeometryId());
    // The red face lies on another side.
    const auto getRedBound = [](const CLitActorMesh& mesh) {
        // Gives the middle of the red drawable. The body's blue has no red in it, so a red value
        // of 1 picks out the painted face.
        for (const auto& drawable : mesh.GetDrawables())
            if (FindMaterial(*drawable)->getDiffuse().x == 1)
                return (drawable->getBound().min + drawable->getBound().max) * 0.5f;
        return sglVec3f();
    };
    // The side at x = 0 of a cube of 10 has its middle at (0, 5, 5), the far side in y at (5, 10,
    // 5).
    EXPECT_EQ(getRedBound(*meshes[0]), (sglVec3f{0, 5, 5}));
    EXPECT_EQ(getRedBound(*meshes[1]), (sglVec3f{5, 10, 5}));
}

// The colour of the nearest that has one: face, feature, body, part.
TEST_F(LitBkToVrkTest, FacesTakeTheNearestColour) {
    ModelDocument part(DocumentType::Part, "/cad/Block.blkprt");
    ModelFeature fillet;
    fillet.m_material = paint(0, 1, 0);
    part.m_material = paint(1, 1, 0);
    addBlock(part, 0.01, 0.01, 0.01);
    ModelBody& body = addBlock(part, 0.01, 0.01, 0.02);
    body.m_material = paint(0, 0, 1);
    body.m_material->transparency = 0.25;
    body.m_faces[0]->m_material = paint(1, 0, 0);
    // Face 0 has both a colour and a feature with one; its own has to win.
    body.m_faces[0]->m_feature = &fillet;
    // This face has no colour of its own, so it takes the feature's green.
    body.m_faces[1]->m_feature = &fillet;
    ASSERT_TRUE(Convert(part));
    const auto meshes = GetMeshes(GetRoot());
    ASSERT_EQ(meshes.size(), 2u);
    // Nothing in the first body has a colour, which leaves the part's yellow.
    EXPECT_EQ(GetColors(*meshes[0]), std::set<QString>{"ffff00"});
    // Red for face 0, green for face 1 and the body's blue for the other four. The part's yellow
    // is nowhere to be seen, and the body's transparency doesn't change the blue.
    EXPECT_EQ(GetColors(*meshes[1]), (std::set<QString>{"0000ff", "00ff00", "ff0000"}));
}

TEST_F(LitBkToVrkTest, ThePartModeDecidesWhatBecomesAnActor) {
    ModelDocument& part = AddPart("Bracket");
    addBlock(part, 0.01, 0.01, 0.01).m_name = "Plate";
    addBlock(part, 0.01, 0.01, 0.02);
    m_model.top().add(part, "Bracket-1", translation(0.1, 0, 0));
    // Merged, both bodies make one mesh and the component itself is the actor. As bodies they make
    // two, and otherwise every face makes one, 2 * 6 = 12; the actors then lie one level below the
    // component. The second body has no name, so it is called after its part and its number.
    const struct {
        bool merge, bodies;
        std::size_t meshes;
        QStringList last;
    } cases[] = {{true, true, 1, {"Bracket-1"}},
                 {false, true, 2, {"Bracket-1", "Bracket-body-2"}},
                 {false, false, 12, {"Bracket-1", "Bracket-body-2_5"}}};
    for (const auto& expected : cases) {
        m_task.m_options.m_bMergeFileInOneActor = expected.merge;
        m_task.m_options.m_bImportAsBodies = expected.bodies;
        ASSERT_TRUE(Convert(m_model));
        EXPECT_EQ(GetMeshes(GetRoot()).size(), expected.meshes);
        CLitKAssyGroup* const last = Find(expected.last);
        ASSERT_TRUE(last) << qPrintable(expected.last.join('/'));
        EXPECT_TRUE(last->IsActor());
        // Actors below the component stand where it does, at 0.1 m along x.
        EXPECT_EQ(last->GetWorldFrame().GetOrigin(), (sglVec3f{100, 0, 0}));
    }
}

TEST_F(LitBkToVrkTest, ASolidIsSeenWhateverIsMergedWithIt) {
    using platform::cad::Body;
    ModelDocument& part = AddPart("Bracket");
    // 10 high with a volume of 1000; the other one is 20 high with 2000. Height and volume
    // together tell which of them went into the mesh.
    ModelBody& first = addBlock(part, 0.01, 0.01, 0.01);
    ModelBody& other = addBlock(part, 0.01, 0.01, 0.02);
    m_model.top().add(part, "Bracket-1", translation(0, 0, 0));
    m_task.m_options.m_bMergeFileInOneActor = true;
    // Hidden ones would cover it, so they come along only where nothing else is there.
    const struct {
        bool firstVisible;
        Body::Kind kind;
        bool visible, importHidden;
        float height, volume;
    } cases[] = {
        {true, Body::Sheet, false, false, 10, 1000}, {true, Body::Sheet, true, false, 10, 1000},
        {true, Body::Solid, false, false, 10, 1000}, {true, Body::Solid, false, true, 10, 1000},
        {false, Body::Solid, true, true, 20, 2000},  {false, Body::Solid, false, true, 20, 3000}};
    // With a visible solid first, the other stays out, be it a sheet or hidden, even when hidden
    // ones are wanted: 10 and 1000. With the first hidden and the other visible, only the other is
    // taken: 20 and 2000. With both hidden both are taken, as nothing else is there: height 20 and
    // volume 1000 + 2000 = 3000.
    for (const auto& [firstVisible, kind, visible, importHidden, height, volume] : cases) {
        // Names the case in the message, as all of them fail on the same lines.
        SCOPED_TRACE(testing::Message() << firstVisible << kind << visible << importHidden);
        first.m_visible = firstVisible;
        other.m_kind = kind;
        other.m_visible = visible;
        m_task.m_options.m_bImportNoShow = importHidden;
        ASSERT_TRUE(Convert(m_model));
        const auto meshes = GetMeshes(GetRoot());
        ASSERT_EQ(meshes.size(), 1u);
        // Made only of hidden bodies, the mesh is there but hidden.
        EXPECT_EQ(meshes[0]->IsVisible(), firstVisible || visible);
        EXPECT_EQ(meshes[0]->GetGeometryType(), LIT_GEOMETRY_SOLID);
        EXPECT_NEAR(meshes[0]->GetWorldBound().GetSize().z, height, 1e-3);
        EXPECT_FLOAT_EQ(meshes[0]->GetVolume(), volume);
    }
}

// Half the size, turned from x to y, in an assembly that is moved.
TEST_F(LitBkToVrkTest, ComponentsStandWhereTheCadProgramHasThem) {
    ModelDocument& part = AddPart("Rod");
    addBlock(part, 0.1, 0.01, 0.01);
    ModelComponent& frame =
        m_model.top().add(m_model.addDocument(DocumentType::Assembly, "/cad/Frame.blkasm"),
                          "Frame-1", translation(0, 0, 1));
    // The first nine numbers say where the axes go, x to y and y to -x; then come the shift and
    // the scale. The rod of 0.1 by 0.01 by 0.01 shrinks to half, so it reaches 0.05 along y and
    // from 0.5 back to 0.495 along x. The frame lifts it by 1, which gives the corners (495, 0,
    // 1000) and (500, 50, 1005).
    frame.add(part, "Rod-1", {0, 1, 0, -1, 0, 0, 0, 0, 1, 0.5, 0, 0, 0.5});
    ASSERT_TRUE(Convert(m_model));
    CLitKAssyGroup* const rod = Find({"Frame-1", "Rod-1"});
    ASSERT_TRUE(rod);
    EXPECT_EQ(rod->GetNodeType(), 1);
    EXPECT_EQ(Find({"Frame-1"})->GetNodeType(), 2);
    const CLitBBox bound = rod->GetWorldBound();
    EXPECT_NEAR(bound.min.distance({495, 0, 1000}), 0, 1e-3);
    EXPECT_NEAR(bound.max.distance({500, 50, 1005}), 0, 1e-3);
}

TEST_F(LitBkToVrkTest, NamesMayHoldSlashes) {
    ModelDocument& part = AddPart("Bolt");
    addBlock(part, 0.01, 0.01, 0.01);
    // add returns the new component, so the second call puts the bolt inside the pump instead of
    // beside it.
    m_model.top()
        .add(m_model.addDocument(DocumentType::Assembly, "/cad/Pump.blkasm"), "Pump 3/4-1",
             translation(0, 0, 0))
        .add(part, "Bolt 1/4-20-1", translation(0, 0, 0));
    ASSERT_TRUE(Convert(m_model));
    CLitKAssyGroup* const bolt = Find({"Pump 3/4-1", "Bolt 1/4-20-1"});
    ASSERT_TRUE(bolt);
    // Only the last number, that of the instance, is cut off; the "-20" before it belongs to the
    // name.
    EXPECT_EQ(GetValue(*bolt, u"Meta.BKComponentName"), u"Bolt 1/4-20");
}

TEST_F(LitBkToVrkTest, TheExplodedViewMovesTheRightParts) {
    ModelDocument& part = AddPart("Cap");
    addBlock(part, 0.01, 0.01, 0.01);
    ModelComponent& group =
        m_model.top().add(m_model.addDocument(DocumentType::Assembly, "/cad/Head.blkasm"), "Head-1",
                          translation(0, 0, 0));
    // Has no exploded place of its own and has to follow Head-1.
    group.add(part, "Cap-1", translation(0.1, 0, 0));
    m_model.top().add(part, "Cap-2", translation(0.2, 0, 0)).m_explodedPlace =
        translation(0.2, 0, 0.5);
    group.m_explodedPlace = translation(0, 0, 0.3);
    // Stands askew, so that places in it can't be computed exactly.
    platform::cad::Transform place{2. / 3, -1. / 3, 2. / 3, 2. / 3, 2. / 3, -1. / 3, -1. / 3,
                                   2. / 3, 2. / 3,  0,      0,      0,      1};
    ModelComponent& arm = m_model.top().add(
        m_model.addDocument(DocumentType::Assembly, "/cad/Arm.blkasm"), "Arm-1", place);
    // Places computed through the askew assembly come out slightly rounded. Three caps at
    // different distances check that such differences aren't taken for movements of their own.
    for (const double y : {0.05, 0.07, 0.11})
        arm.add(part, "Cap-1", translation(0, y, 0));
    // Element 9 is the shift along x, so the arm moves by 0.3 and keeps its rotation.
    place[9] = 0.3;
    arm.m_explodedPlace = place;
    ASSERT_TRUE(Convert(m_model));
    // The conversion has to leave the user's model unexploded, as it was.
    EXPECT_FALSE(m_model.isExploded());

    CLitViewportManager& viewports = *m_core->GetViewportManager();
    CLitView* exploded = nullptr;
    for (const auto& view : viewports.GetViews())
        if (view->GetDisplayName() == u"Exploded view") exploded = view.get();
    ASSERT_TRUE(exploded);
    // A part that moves with its assembly has no place of its own.
    EXPECT_EQ(exploded->GetPropertyMap(true).GetObjectSets().size(), 3u);
    // Without a smooth transition the view takes effect at once, so the places can be read right
    // after it.
    viewports.SetCameraSmoothTime(0);
    viewports.ApplyView(exploded);
    GetRoot().PublishChanges();
    // The cap's own 100 along x and the 300 along z of the assembly that carries it.
    EXPECT_EQ(Find({"Head-1", "Cap-1"})->GetWorldFrame().GetOrigin(), (sglVec3f{100, 0, 300}));
    EXPECT_EQ(Find({"Cap-2"})->GetWorldFrame().GetOrigin(), (sglVec3f{200, 0, 500}));
}

TEST_F(LitBkToVrkTest, HiddenAndSuppressedComponentsStayOut) {
    ModelDocument& part = AddPart("Cap");
    addBlock(part, 0.01, 0.01, 0.01);
    part.m_material = paint(0, 1, 0);
    const auto add = [&](const QString& name) -> ModelComponent& {
        return m_model.top().add(part, name, translation(0, 0, 0));
    };
    add("Hidden-1").m_hidden = true;
    add("Suppressed-1").m_state = Component::Suppressed;
    add("Light-1").m_state = Component::Lightweight;
    // The state can't be had here, nor the place in the next one. Neither is a reason to leave a
    // component out.
    add("Failing-1").m_state.reset();
    add("Lost-1").m_place.reset();
    ASSERT_TRUE(Convert(m_model));
    EXPECT_FALSE(Find({"Hidden-1"}));
    EXPECT_FALSE(Find({"Suppressed-1"}));
    ASSERT_TRUE(Find({"Light-1"}));
    // The suppressed one keeps its place, the hidden one has none.
    EXPECT_EQ(Find({"Light-1"})->GetTreeOrder(), 1u);
    for (const char* name : {"Light-1", "Failing-1", "Lost-1"}) {
        ASSERT_TRUE(Find({name})) << name;
        // The part's colour reaches all three, whatever is unknown about the component.
        EXPECT_EQ(GetColors(*GetMeshes(*Find({name})).at(0)), std::set<QString>{"00ff00"}) << name;
    }

    m_task.m_options.m_bImportNoShow = true;
    // Names now come without the number of the instance, so "Hidden-1" is found as "Hidden".
    m_task.m_options.m_bNodeInstanceName = false;
    ASSERT_TRUE(Convert(m_model));
    ASSERT_TRUE(Find({"Hidden"}));
    // Hidden components come along when asked for, but stay hidden.
    EXPECT_FALSE(Find({"Hidden"})->IsVisible());
    EXPECT_TRUE(Find({"Light"})->IsVisible());
}

TEST_F(LitBkToVrkTest, CustomPropertiesCome) {
    using platform::cad::CustomProperty;
    ModelDocument& part = AddPart("Cap");
    part.m_configuration = "Long";
    const auto property = [](const QString& name, std::int32_t type, const QString& value,
                             const QString& stored = {}, const QString& result = {}) {
        return ModelProperty{{name, type, value}, stored, result};
    };
    // The empty key holds the properties of the document as a whole, "Long" those of the
    // configuration in use. Both have a "Part No.", which must not replace one another.
    part.m_properties[{}] = {
        property("Part No.", CustomProperty::Text, "7"),
        property("Weight", CustomProperty::Number, "\"Mass@Cap\"", "Mass@Cap", "2.5"),
        property("Bought", CustomProperty::YesOrNo, "Yes"),
        property("Checked", CustomProperty::Date, "no date")};
    part.m_properties["Long"] = {property("Part No.", CustomProperty::Text, "8")};
    m_model.top()
        .add(m_model.addDocument(DocumentType::Assembly, "/cad/Sub.blkasm"), "Sub-1",
             translation(0, 0, 0))
        .add(part, "Cap-2", translation(0, 0, 0));
    for (const int revision : {18, 14}) {
        m_task.m_nHostMajorRevision = revision;
        ASSERT_TRUE(Convert(m_model));
        CLitKAssyGroup* const cap = Find({"Sub-1", "Cap-2"});
        ASSERT_TRUE(cap);
        // The space in the name is written as its code, 0020. The value of the configuration has a
        // name of its own that ends in "_cfg".
        EXPECT_EQ(GetValue(*cap, u"Meta.Part0020No."), u"7");
        EXPECT_EQ(GetValue(*cap, u"Meta.Part0020No._cfg"), u"8");
        // Older programs answer the formula.
        EXPECT_EQ(GetValue(*cap, u"Meta.Weight"), QString(revision == 18 ? "2.5" : "\"Mass@Cap\""));
        EXPECT_EQ(GetValue(*cap, u"Meta.Bought"), u"yes");
        // What can't be read as a date is kept as text and not dropped.
        EXPECT_EQ(GetValue(*cap, u"Meta.Checked"), u"no date");
        EXPECT_EQ(GetValue(*cap, u"Meta.BKConfig"), u"Long");
        // The instance is "Cap-2"; the component's name is the part before the number.
        EXPECT_EQ(GetValue(*cap, u"Meta.BKComponentName"), u"Cap");
        EXPECT_EQ(GetValue(*cap, u"Meta.BKInstanceName"), u"Cap-2");
    }
}

TEST_F(LitBkToVrkTest, NumbersAndDatesAreReadAsPeopleWriteThem) {
    using platform::cad::CustomProperty;
    const QLocale user;
    // Puts the default language back even when an assertion leaves the test early; the tests after
    // this one depend on it.
    const auto restore = qScopeGuard([&] { QLocale::setDefault(user); });
    // Has no body: properties are read from the component's node, which is there without any
    // geometry.
    ModelDocument& part = AddPart("Cap");
    m_model.top().add(part, "Cap-1", translation(0, 0, 0));
    const struct {
        QLocale::Language language;
        CustomProperty::Type type;
        QString written, expected;
    } cases[] = {{QLocale::English, CustomProperty::Number, "2.5 kg", "2.5 kg"},
                 {QLocale::English, CustomProperty::Number, " -1,250.5", "-1250.5"},
                 {QLocale::English, CustomProperty::Number, "100234567", "100234567"},
                 {QLocale::English, CustomProperty::Number, "3/4", "3/4"},
                 {QLocale::English, CustomProperty::Number, "7.85 g/cm3", "7.85 g/cm3"},
                 {QLocale::English, CustomProperty::Number, "to be weighed", "to be weighed"},
                 {QLocale::French, CustomProperty::Number, "1 250,5", "1250.5"},
                 {QLocale::French, CustomProperty::Number, "1\u00A0250,5", "1250.5"},
                 {QLocale::German, CustomProperty::Number, "2,5", "2.5"},
                 {QLocale::German, CustomProperty::Number, "2.5", "2.5"},
                 {QLocale::English, CustomProperty::Date, "9/19/12", "2012-09-19"},
                 {QLocale::English, CustomProperty::Date, "9/19/1998", "1998-09-19"},
                 {QLocale::German, CustomProperty::Date, "19.09.98", "1998-09-19"},
                 {QLocale::German, CustomProperty::Date, "29.2.00", "2000-02-29"}};
    // Separators follow the language: "1,250.5" in English and "1 250,5" in French are both
    // 1250.5, the latter with a plain or a no-break space. German text with a point, "2.5", still
    // counts as a number. Anything with a unit or other words around the digits stays text. Years
    // of two digits get their century: "98" is 1998 and "12" is 2012. "29.2.00" must be read as
    // 2000 from the start, since 1900 had no 29 February.
    for (const auto& [language, type, written, expected] : cases) {
        QLocale::setDefault(language);
        part.m_properties[{}] = {ModelProperty{{"Value", type, written}, {}, {}}};
        ASSERT_TRUE(Convert(m_model));
        ASSERT_TRUE(Find({"Cap-1"}));
        EXPECT_EQ(GetValue(*Find({"Cap-1"}), u"Meta.Value"), expected) << qPrintable(written);
    }
}

TEST_F(LitBkToVrkTest, PropertiesThatArentOfOneTypeInAllPartsAreKeptAsWritten) {
    using platform::cad::CustomProperty;
    // Only the first part has the special type; the other two have texts. As one property has one
    // type across the document, all three have to stay text, or "B" would be lost and "007" would
    // turn into 7.
    const struct {
        CustomProperty::Type type;
        QString first, second, third;
    } cases[] = {{CustomProperty::Number, "3", "B", "007"},
                 {CustomProperty::YesOrNo, "Yes", "Bosch", "no"},
                 {CustomProperty::Date, "9/19/12", "never", "1"}};
    ModelDocument& first = AddPart("First");
    ModelDocument& second = AddPart("Second");
    ModelDocument& third = AddPart("Third");
    m_model.top().add(first, "First-1", translation(0, 0, 0));
    m_model.top().add(second, "Second-1", translation(0, 0, 0));
    m_model.top().add(third, "Third-1", translation(0, 0, 0));
    const auto set = [](ModelDocument& part, CustomProperty::Type type, const QString& value) {
        part.m_properties[{}] = {ModelProperty{{"Value", type, value}, {}, {}}};
    };
    for (const auto& [type, one, two, three] : cases) {
        set(first, type, one);
        set(second, CustomProperty::Text, two);
        set(third, CustomProperty::Text, three);
        ASSERT_TRUE(Convert(m_model));
        ASSERT_TRUE(Find({"First-1"}) && Find({"Second-1"}) && Find({"Third-1"}));
        // The first value is expected as it was typed, so "Yes" doesn't become "yes", nor
        // "9/19/12" a date.
        EXPECT_EQ(GetValue(*Find({"First-1"}), u"Meta.Value"), one);
        EXPECT_EQ(GetValue(*Find({"Second-1"}), u"Meta.Value"), two);
        EXPECT_EQ(GetValue(*Find({"Third-1"}), u"Meta.Value"), three);
    }
    // A template's empty text doesn't make texts of numbers.
    set(first, CustomProperty::Text, {});
    set(second, CustomProperty::Number, " 2.5");
    set(third, CustomProperty::Number, " ");
    // The first part has an empty text and the third a mere blank; neither counts when the type is
    // chosen.
    ASSERT_TRUE(Convert(m_model));
    ASSERT_TRUE(Find({"First-1"}) && Find({"Second-1"}));
    // An empty text leaves no property behind.
    EXPECT_EQ(GetValue(*Find({"First-1"}), u"Meta.Value"), u"(none)");
    // The blank before " 2.5" is gone, which shows that it was read as a number; kept as text it
    // would still be there.
    EXPECT_EQ(GetValue(*Find({"Second-1"}), u"Meta.Value"), u"2.5");
}

TEST_F(LitBkToVrkTest, NumbersThatMeanMoreThanTheirValueAreKeptAsWritten) {
    using platform::cad::CustomProperty;
    // One value that would lose something keeps both as text. A unit would go, "1.10" would become
    // 1.1, "0815" would lose its zero and "12.50" its last digit. Values that are all whole, like
    // 4711 and 4712, are more likely numbers of things than amounts and are kept too. "12.5" with
    // "3.75", "1,250" with "900.5" and "0" with "0.5" do become numbers.
    const struct {
        QString first, second;
        bool isKept;
    } cases[] = {{"2.5 kg", "500 g", true}, {"2.5 kg", "500", true}, {"1.9", "1.10", true},
                 {"0815", "4711", true},    {"1.10", "1.10", true},  {"4711", "4712", true},
                 {"2.5 kg", "20 kg", true}, {"12.50", "3.75", true}, {"12.5", "3.75", false},
                 {"1,250", "900.5", false}, {"0", "0.5", false}};
    ModelDocument& first = AddPart("First");
    ModelDocument& second = AddPart("Second");
    m_model.top().add(first, "First-1", translation(0, 0, 0));
    m_model.top().add(second, "Second-1", translation(0, 0, 0));
    for (const auto& [one, two, isKept] : cases) {
        first.m_properties[{}] = {ModelProperty{{"Value", CustomProperty::Number, one}, {}, {}}};
        second.m_properties[{}] = {ModelProperty{{"Value", CustomProperty::Number, two}, {}, {}}};
        ASSERT_TRUE(Convert(m_model));
        for (const auto& [name, written] : {std::pair("First-1", one), {"Second-1", two}}) {
            CLitKAssyGroup* const part = Find({name});
            ASSERT_TRUE(part);
            const auto value =
                part->GetPropertyById(CLitPropIDServer::Instance().GetID(u"Meta.Value"));
            // Looks at the type, since GetValue gives the same text for "12.5" and the number
            // 12.5.
            EXPECT_EQ(bool(dynamic_cast<const CLitPropString*>(value.get())), isKept)
                << qPrintable(written);
            // The written form only has to survive where the text is kept; "1,250" loses its
            // separator as a number.
            EXPECT_TRUE(!isKept || GetValue(*part, u"Meta.Value") == written)
                << qPrintable(written);
        }
    }
}

TEST_F(LitBkToVrkTest, LightweightPartsDontHaveTheNumberOfTheAssembly) {
    using platform::cad::CustomProperty;
    const auto number = [](const QString& value) {
        return std::vector{ModelProperty{{"Number", CustomProperty::Text, value}, {}, {}}};
    };
    ModelDocument& part = AddPart("Cap");
    // The assembly and the part both have a property of this name. For a lightweight component
    // neither value may appear: not the assembly's "A1", which isn't its own, nor the part's "7".
    m_model.m_properties[{}] = number("A1");
    part.m_properties[{}] = number("7");
    m_model.top().add(part, "Cap-1", translation(0, 0, 0));
    m_model.top().add(part, "Cap-2", translation(0, 0, 0)).m_state = Component::Lightweight;
    ASSERT_TRUE(Convert(m_model));
    ASSERT_TRUE(Find({"Cap-1"}) && Find({"Cap-2"}));
    EXPECT_EQ(GetValue(*Find({"Cap-1"}), u"Meta.Number"), u"7");
    EXPECT_EQ(GetValue(*Find({"Cap-2"}), u"Meta.Number"), u"(none)");
    // What the component itself tells is there even when its document isn't loaded.
    EXPECT_EQ(GetValue(*Find({"Cap-2"}), u"Meta.BKConfig"), u"Default");
    EXPECT_EQ(GetValue(*Find({"Cap-2"}), u"Meta.BKComponentName"), u"Cap");
}

TEST_F(LitBkToVrkTest, NodesHaveTheColourOfTheInstanceBeforeThatOfTheAssembly) {
    ModelDocument& part = AddPart("Cap");
    addBlock(part, 0.01, 0.01, 0.01).m_faces[0]->m_material = paint(1, 0, 0);
    ModelDocument& sub = m_model.addDocument(DocumentType::Assembly, "/cad/Sub.blkasm");
    // Belongs to the document, so it holds for each instance of it that has no colour of its own,
    // here Sub-1 but not Sub-2.
    sub.m_material = paint(0, 0, 1);
    m_model.top().add(sub, "Sub-1", translation(0, 0, 0)).add(part, "Cap-1", translation(0, 0, 0));
    ModelComponent& second = m_model.top().add(sub, "Sub-2", translation(0, 0, 0));
    second.m_material = paint(0.5, 0.5, 0.5);
    second.m_material->transparency = 0.2;
    second.add(part, "Cap-1", translation(0, 0, 0));
    m_model.top().add(part, "Cap-1", translation(0, 0, 0));
    ASSERT_TRUE(Convert(m_model));
    ASSERT_TRUE(Find({"Sub-1"}) && Find({"Sub-2"}) && Find({"Cap-1"}));
    EXPECT_EQ(Find({"Sub-1"})->GetOwnColor().GetColorRef(), CLitColor(0, 0, 255).GetColorRef());
    // 0.5 * 255 is 127.5, which is cut off to 127.
    EXPECT_EQ(Find({"Sub-2"})->GetOwnColor().GetColorRef(), CLitColor(127, 127, 127).GetColorRef());
    // A transparency of 0.2 leaves an opacity of 0.8, and 0.8 * 255 is 204.
    EXPECT_EQ(Find({"Sub-2"})->GetAlpha(), 204);
    // The colour of the assembly covers the whole part, its red face included.
    EXPECT_EQ(GetColors(*GetMeshes(*Find({"Sub-1"})).at(0)), std::set<QString>{"0000ff"});
    // The part itself is as it was, wherever nothing above it has a colour.
    EXPECT_EQ(GetColors(*GetMeshes(*Find({"Cap-1"})).at(0)),
              (std::set<QString>{"ff0000", "ffffff"}));
    const CLitActorMesh& faded = *GetMeshes(*Find({"Sub-2"})).at(0);
    // The instance's transparency has to reach the parts below it, too.
    EXPECT_NEAR(FindMaterial(*faded.GetDrawables().at(0))->getAlpha(), 0.8, 0.01);
}

TEST_F(LitBkToVrkTest, MassPropertiesAreSummedForEachActor) {
    ModelDocument part(DocumentType::Part, "/cad/Cubes.blkprt");
    addBlock(part, 0.01, 0.01, 0.01);
    // Only the centre of mass is moved; the cube itself still lies on the first one. The sums thus
    // have to come from the given mass properties and not from the triangles.
    addBlock(part, 0.01, 0.01, 0.01).m_mass->centre = {0.105, 0.005, 0.005};
    m_task.m_options.m_bMergeFileInOneActor = true;
    ASSERT_TRUE(Convert(part));
    const auto meshes = GetMeshes(GetRoot());
    ASSERT_EQ(meshes.size(), 1u);
    // Two cubes of 10 * 10 * 10 give 2000, and their areas 2 * 600 = 1200. With equal masses the
    // common centre lies halfway between x = 5 and x = 105, at 55.
    EXPECT_FLOAT_EQ(meshes[0]->GetVolume(), 2000);
    EXPECT_FLOAT_EQ(meshes[0]->GetArea(), 1200);
    EXPECT_NEAR(meshes[0]->GetInertiaAxes().GetOrigin().distance({55, 5, 5}), 0, 1e-3);
}

TEST_F(LitBkToVrkTest, ShatteredComponentsAreReferences) {
    m_task.m_options.m_bFullyShattered = true;
    m_task.m_location = "/cad/Pump.blkasm";
    addBlock(AddPart("Cap"), 0.01, 0.01, 0.01);
    m_model.top().add(AddPart("bracket"), "bracket-1", translation(0, 0, 0));
    // Calls the converter directly instead of Convert, because the written XML itself is to be
    // read here, not a document that was opened from it.
    m_task.m_pDocument = &m_model;
    const auto converter = LitMake<CLitBkToVrk>("Pump");
    converter->m_task = m_task;
    ASSERT_TRUE(converter->ExportAssembly(m_folder.filePath("a.vrkXml"), &m_model));
    QFile written(m_folder.filePath("a.vrkXml"));
    ASSERT_TRUE(written.open(QFile::ReadOnly));
    // The reference is made from the file name with its ending, so bracket.blkprt becomes
    // bracket_blkprt.vrkXml, in the same lower case. The quotation mark makes sure that nothing
    // follows it.
    EXPECT_TRUE(written.readAll().contains("/bracket_blkprt.vrkXml\""));
}

TEST_F(LitBkToVrkTest, IdentifiersMadeFromNamesAreTheSameInEveryExport) {
    ModelDocument& part = AddPart("Cap");
    addBlock(part, 0.01, 0.01, 0.01);
    // The same name at the same place three times, so the name alone can't tell them apart.
    for (int i = 0; i < 3; ++i)
        m_model.top().add(part, "Cap", translation(0, 0, 0));
    m_task.m_options.m_nIdentifierType = 1;
    std::set<QString> identifiers[2];
    for (std::set<QString>& found : identifiers) {
        ASSERT_TRUE(Convert(m_model));
        std::vector<CLitAssyNode*> nodes;
        GetRoot().CollectNodes(nodes);
        for (const CLitAssyNode* const node : nodes)
            found.insert(node->GetName());
        // As many different identifiers as nodes, so none occurs twice within one export.
        EXPECT_EQ(found.size(), nodes.size());
    }
    EXPECT_EQ(identifiers[0], identifiers[1]);
}

// What views and keys are stored for by the identifiers of one export, they find in the next.
TEST_F(LitBkToVrkTest, PartsKeepTheirIdentifiersWhateverComesAndGoesElsewhere) {
    ModelDocument& screw = AddPart("Screw");
    // Two bodies for each screw, so the text for a place holds two identifiers and both are
    // compared.
    addBlock(screw, 0.01, 0.01, 0.01);
    addBlock(screw, 0.01, 0.01, 0.02);
    m_task.m_options.m_nIdentifierType = 1;
    m_task.m_options.m_bNodeInstanceName = false;
    // Takes the numbers of the screws in each group, where the empty name stands for the top
    // level. A screw's number becomes its x and the group's turn its y, so the same place means
    // the same screw in both exports. The groups are sorted by name and are the same in both
    // calls, so their y doesn't change.
    const auto convert = [&](const std::map<QString, std::vector<int>>& screws) {
        ModelDocument model(DocumentType::Assembly, "/cad/Machine.blkasm");
        std::map<QString, ModelComponent*> groups{{"", &model.top()}};
        double place = 0;
        for (const auto& [name, numbers] : screws) {
            if (!name.isEmpty())
                groups[name] =
                    &model.top().add(model.addDocument(DocumentType::Assembly, "/cad/Unit.blkasm"),
                                     name, translation(0, 0, 0));
            for (const int number : numbers)
                groups[name]->add(screw, QStringLiteral("Screw-%1").arg(number),
                                  translation(number, place, 0));
            ++place;
        }
        EXPECT_TRUE(Convert(model));
        return ListByPlace();
    };
    // Eight screws at first. Then the first one at the top level and the first in Gearbox-1 go,
    // while Drive-1 gets a fourth, which leaves 1 + 4 + 2 = 7.
    const auto before = convert({{"", {1, 2}}, {"Drive-1", {1, 2, 3}}, {"Gearbox-1", {1, 2, 3}}});
    const auto after = convert({{"", {2}}, {"Drive-1", {1, 2, 3, 4}}, {"Gearbox-1", {2, 3}}});
    EXPECT_EQ(before.size(), 8u);
    EXPECT_EQ(after.size(), 7u);
    // Screw-4 in Drive-1 is new and has nothing to be compared with; all others must have what
    // they had before.
    for (const auto& [place, identifier] : after)
        if (const auto former = before.find(place); former != before.end()) {
            EXPECT_EQ(identifier, former->second);
        }
    // The one that has gone isn't taken for its namesake in another group.
    const QString gone = before.begin()->second.section(u'.', 0, 0);
    EXPECT_EQ(gone, u"IScrew-1");
    // Searches the document of the second export, where Drive-1 still has a Screw-1. An identifier
    // that led there would attach what was stored for the lost screw to the wrong one.
    EXPECT_FALSE(m_core->GetObjGlobalServer()->FindNamed(gone, nullptr));
}

TEST_F(LitBkToVrkTest, EqualPartsKeepTheirIdentifiersWhenTheCadProgramCountsThemAnew) {
    ModelDocument& screw = AddPart("Screw");
    addBlock(screw, 0.01, 0.01, 0.01);
    m_task.m_options.m_nIdentifierType = 1;
    // Takes places along x and numbers the screws anew from 1 in that order, as if the CAD program
    // had counted again. The number therefore says nothing about which screw it is; its place
    // does. The same screws go into the unit as well, shifted along y to keep the two groups
    // apart.
    const auto convert = [&](const std::vector<int>& screws) {
        ModelDocument model(DocumentType::Assembly, "/cad/Machine.blkasm");
        ModelComponent& unit =
            model.top().add(model.addDocument(DocumentType::Assembly, "/cad/Unit.blkasm"), "Unit-1",
                            translation(0, 1, 0));
        for (ModelComponent* const group : {&model.top(), &unit}) {
            int number = 0;
            for (const int place : screws)
                group->add(screw, QStringLiteral("Screw-%1").arg(++number),
                           translation(place, 0, 0));
        }
        EXPECT_TRUE(Convert(model));
        return ListByPlace();
    };
    auto before = convert({1, 2, 3, 4});
    EXPECT_EQ(before.size(), 8u);
    // The first screw goes, then a new one comes before all others, then only two are left in
    // reverse order. Each time Screw-1 is a different one than before.
    for (const std::vector<int>& screws : {std::vector{2, 3, 4}, {5, 2, 3, 4}, {4, 2}}) {
        const auto after = convert(screws);
        EXPECT_EQ(after.size(), 2 * screws.size());
        for (const auto& [place, identifier] : after)
            EXPECT_EQ(before.try_emplace(place, identifier).first->second, identifier);
    }
    std::set<QString> identifiers;
    for (const auto& [place, identifier] : before)
        identifiers.insert(identifier);
    // Five places, 1 to 5, in two groups make ten. A smaller number would mean that the new screw
    // at 5 had taken over the identifier of another.
    EXPECT_EQ(identifiers.size(), 10u);
}

TEST_F(LitBkToVrkTest, NothingToConvertIsAFailure) {
    const auto converter = LitMake<CLitBkToVrk>("Nothing");
    const QString path = m_folder.filePath("nothing.vrk");
    // A missing model is reported by the result, and no file may be left behind that looks like a
    // conversion.
    EXPECT_FALSE(converter->ExportPart(path, nullptr));
    EXPECT_FALSE(converter->ExportAssembly(path, nullptr));
    EXPECT_FALSE(QFile::exists(path));
}

TEST(LitBkToVrkTolerances, FollowTheOptions) {
    const auto converter = LitMake<CLitBkToVrk>("Model");
    LitBkOptions& options = converter->m_task.m_options;
    // Computes the tolerances for the same size, 1000, from the options as they stand. The angle
    // is compared with pi as 3.1415: at 20 degrees the exact value would differ by about 1e-5,
    // more than the 1e-6 allowed here.
    const auto expect = [&](double chord, double degrees) {
        converter->SetTolerances(1000);
        EXPECT_NEAR(converter->GetChordTolerance(), chord, 1e-6);
        EXPECT_NEAR(converter->GetAngleTolerance(), degrees * 3.1415 / 180, 1e-6);
    };
    expect(0.3, 20);
    // The options add up from here on; each step changes a few and keeps the rest, so the order of
    // the steps matters.
    options.m_nRelativeRefinementFunction = 1;
    expect(100, 15);
    options.m_fRefinement = 1;
    expect(100, 5);
    options.m_nRefinementType = 1;
    options.m_fChordalErrorValue = 0.25f;
    expect(0.25, 20);
    options.m_bSetNormalDeviation = true;
    options.m_fNormalDeviationValue = 7;
    // Without a chordal error of its own the tolerance stays at 0.25, while the angle follows the
    // 7 degrees.
    options.m_bSetChordalError = false;
    expect(0.25, 7);
    // The options are written to as well: the value set to 0.25 above reads 100 after the
    // tolerances were computed without it.
    EXPECT_EQ(options.m_fChordalErrorValue, 100);
}

} // namespace

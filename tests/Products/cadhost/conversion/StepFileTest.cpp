/*
 * Writes small CAD models to STEP files, reads them back, converts them and checks the resulting
 * assembly tree, placements, colors, visibility and measures. The helpers build an XCAF document
 * or a single shape and write it to a path in the fixture's folder; readStep turns that file into
 * a model, which Convert then takes with the options set in m_task. Find and GetMeshes look at the
 * outcome of the latest conversion, so they have to be called again after each one. Expected
 * volumes, areas and sizes come from the exact shapes, not from their triangles.
 */
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"
#include "hosts/cad/StepReader.h"
#include "sgl/geosets/sglTriangleWalk.h"
#include "sgl/state/sglMaterial.h"
#include "tests/Products/cadhost/conversion/ConvertedModel.h"

#include <BRepAlgoAPI_Common.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeTorus.hxx>
#include <Quantity_Color.hxx>
#include <STEPCAFControl_Writer.hxx>
#include <TDataStd_Name.hxx>
#include <TDocStd_Document.hxx>
#include <TopExp_Explorer.hxx>
#include <XCAFDoc_ColorTool.hxx>
#include <XCAFDoc_DocumentTool.hxx>
#include <XCAFDoc_GraphNode.hxx>
#include <XCAFDoc_LayerTool.hxx>
#include <XCAFDoc_ShapeTool.hxx>

#include <cmath>
#include <numbers>
#include <set>
#include <string_view>

namespace {

/// A bushing, a hidden one and, in a group that is turned about z and moved by 100 along it, two
/// plates with one red face. In a second such group, one of them is green.
bool writeStep(const QString& path) {
    Handle(TDocStd_Document) document = new TDocStd_Document("XmlXCAF");
    const auto shapes = XCAFDoc_DocumentTool::ShapeTool(document->Main());
    const auto colors = XCAFDoc_DocumentTool::ColorTool(document->Main());
    const auto name = [](const TDF_Label& label, const char* text) {
        TDataStd_Name::Set(label, text);
        return label;
    };
    const auto place = [](const gp_Trsf& placement) { return TopLoc_Location(placement); };
    const auto move = [](double x, double y, double z) {
        gp_Trsf placement;
        placement.SetTranslation({x, y, z});
        return placement;
    };

    const TopoDS_Shape box = BRepPrimAPI_MakeBox(10, 20, 30).Shape();
    const TDF_Label plate = name(shapes->AddShape(box, false), "Plate");
    colors->SetColor(plate, Quantity_Color(0, 0, 1, Quantity_TOC_sRGB), XCAFDoc_ColorSurf);
    const TopExp_Explorer face(box, TopAbs_FACE);
    // The face has to come from the very box that was added as the plate, since a subshape is
    // looked up within its parent.
    colors->SetColor(shapes->AddSubShape(plate, face.Current()),
                     Quantity_Color(1, 0.5, 0, Quantity_TOC_sRGB), XCAFDoc_ColorSurf);
    const TDF_Label bushing =
        name(shapes->AddShape(BRepPrimAPI_MakeCylinder(5, 20).Shape(), false), "Bushing");

    const TDF_Label group = name(shapes->NewShape(), "Group");
    shapes->AddComponent(group, plate, place(move(0, 0, 0)));
    const TDF_Label second = shapes->AddComponent(group, plate, place(move(50, 0, 0)));
    const TDF_Label top = name(shapes->NewShape(), "Top");
    gp_Trsf turned;
    turned.SetRotation(gp::OZ(), std::numbers::pi / 2);
    // The product applies its right side first: the group turns about the origin and is then
    // lifted by 100.
    shapes->AddComponent(top, group, place(move(0, 0, 100) * turned));
    // Both groups refer to the same Group label, so a color on second itself would show in both.
    // The path from the group's component to the plate's names just one occurrence.
    TDF_LabelSequence way;
    way.Append(shapes->AddComponent(top, group, place(move(0, 0, 200))));
    way.Append(second);
    name(shapes->AddComponent(top, bushing, place(move(1, 2, 3))), "Bushing:7");
    const TDF_Label hidden = shapes->AddComponent(top, bushing, place(move(50, 2, 3)));
    colors->SetColor(hidden, Quantity_Color(0, 1, 0, Quantity_TOC_sRGB), XCAFDoc_ColorSurf);
    colors->SetVisibility(hidden, false);
    // Rebuilds the compounds of the assemblies, which do not follow by themselves when components
    // are added.
    shapes->UpdateAssemblies();
    Handle(XCAFDoc_GraphNode) single;
    shapes->SetSHUO(way, single);
    colors->SetColor(single->Label(), Quantity_Color(0, 1, 0, Quantity_TOC_sRGB),
                     XCAFDoc_ColorSurf);

    STEPCAFControl_Writer writer;
    writer.SetColorMode(true);
    writer.SetNameMode(true);
    // Writing is tried only after a successful transfer, and success means that both worked.
    return writer.Transfer(document) && writer.Write(qPrintable(path)) == IFSelect_RetDone;
}

std::unique_ptr<ModelDocument> writeAndRead(const TopoDS_Shape& shape, const QString& path) {
    Handle(TDocStd_Document) document = new TDocStd_Document("XmlXCAF");
    XCAFDoc_DocumentTool::ShapeTool(document->Main())->AddShape(shape, false);
    STEPCAFControl_Writer writer;
    const bool isWritten =
        writer.Transfer(document) && writer.Write(qPrintable(path)) == IFSelect_RetDone;
    // A failed write gives null just as a failed read does, so callers need only one check.
    return isWritten ? readStep(path) : nullptr;
}

/// With thirty sides, a corner on the x-axis and one end chamfered as those of nuts are.
TopoDS_Shape makeNut(double radius, double height) {
    BRepBuilderAPI_MakePolygon outline;
    for (int i = 0; i < 30; ++i) {
        // Steps of 12 degrees put corners at 0 and 180 degrees but none at 90, so the nut is 2 *
        // radius wide along x and a little less along y.
        const double angle = std::numbers::pi / 15 * i;
        outline.Add(gp_Pnt(radius * std::cos(angle), radius * std::sin(angle), 0));
    }
    outline.Close();
    const TopoDS_Shape prism =
        BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, height));
    // The cone's radius grows by 2 for each unit of height. For radius 30 and height 20 it goes
    // from 28.5 to 68.5 and passes the corners at a height of 0.75, so only the lower end is cut.
    const double narrow = radius * 0.95, wide = narrow + 2 * height;
    return BRepAlgoAPI_Common(prism, BRepPrimAPI_MakeCone(narrow, wide, height).Shape());
}

/// What the mesh's triangles enclose.
double GetEnclosedVolume(const CLitActorMesh& mesh) {
    // Adds up signed tetrahedra between the origin and each triangle. For a closed surface wound
    // outwards, the parts outside cancel wherever the origin lies. All drawables must go into one
    // sum, as a part with several colors is closed only by all of them together.
    double volume = 0;
    for (const auto& drawable : mesh.GetDrawables()) {
        const auto& set = dynamic_cast<const sglGeoSet&>(*drawable);
        const sglGeoTopology topology = set.getTopology();
        const auto point = [&](std::size_t corner) {
            // A visited corner is a position in the index list, not yet a vertex.
            return set.getVertices().getPoint<double>((*topology.vertexIndices)[corner]);
        };
        sglVisitTriangles(set.getPrimitiveMode(), set.getNumPrimitives(), topology.lengths,
                          [&](std::size_t a, std::size_t b, std::size_t c) {
                              volume += point(a).dot(point(b).cross(point(c))) / 6;
                          });
    }
    return volume;
}

TEST_F(ConversionTest, StepFilesBecomeDocuments) {
    const QString path = m_folder.filePath(QStringLiteral("Top.step"));
    ASSERT_TRUE(writeStep(path));
    const auto model = readStep(path);
    ASSERT_TRUE(model);
    CLitPropIDServer& ids = CLitPropIDServer::Instance();
    // Converts the same model twice, with and without graphic data, and expects the same tree and
    // the same exact measures both times.
    for (const bool drawnTriangles : {true, false}) {
        m_task.m_options.m_bImportGraphicData = drawnTriangles;
        m_task.m_options.m_nRefinementType = 1;
        m_task.m_options.m_fChordalErrorValue = 0.05f;
        ASSERT_TRUE(Convert(*model));

        // Components without a name of their own go by their part's name and a number, so this is
        // the plate moved by 50. The bushing has its own name, and the part's name is kept as a
        // property.
        CLitKAssyGroup* const plate = Find({"Group-1", "Plate-2"});
        CLitKAssyGroup* const bushing = Find({"Bushing:7-1"});
        ASSERT_TRUE(plate && bushing);
        const auto* const component = dynamic_cast<const CLitPropString*>(
            bushing->GetNeutralProperty(ids.GetID(u"Meta.BKComponentName")));
        EXPECT_EQ(component ? component->GetValue() : QString(), u"Bushing");
        EXPECT_FALSE(Find({"Bushing-1"}));
        // The plate's x runs along the model's y.
        const CLitBBox bound = plate->GetWorldBound();
        // In the group the plate spans 50 to 60 in x and 0 to 20 in y. A quarter turn takes (x, y)
        // to (-y, x), giving -20 to 0 and 50 to 60, and the lift puts z at 100 to 130.
        EXPECT_NEAR(bound.min.distance({-20, 50, 100}), 0, 1e-3);
        EXPECT_NEAR(bound.max.distance({0, 60, 130}), 0, 1e-3);

        const auto plates = GetMeshes(*plate), bushings = GetMeshes(*bushing);
        ASSERT_EQ(plates.size(), 1u);
        ASSERT_EQ(bushings.size(), 1u);
        const CLitActorMesh& cylinder = *bushings.front();
        // Radius 5 and height 20 give a volume of 25 * 20 pi and an area of 50 pi for the ends
        // plus 200 pi for the side. The tolerance is far tighter than the mesh comparison below,
        // so these values cannot be measured on the triangles.
        EXPECT_NEAR(cylinder.GetVolume(), 500 * std::numbers::pi, 1e-2);
        EXPECT_NEAR(cylinder.GetArea(), 250 * std::numbers::pi, 1e-2);
        // The center is in the part's own coordinates; the component's move by (1, 2, 3) does not
        // show in it.
        EXPECT_NEAR(cylinder.GetInertiaAxes().GetOrigin().distance({0, 0, 10}), 0, 1e-3);
        EXPECT_NEAR(plates.front()->GetVolume(), 6000, 1e-2);
        EXPECT_NEAR(GetEnclosedVolume(*plates.front()), 6000, 0.5);
        // A mesh that strays from the surface by at most some distance can miss about that
        // distance times the area. Here this is the chordal error of 0.05, and twice as much with
        // graphic data.
        EXPECT_LT(std::abs(GetEnclosedVolume(cylinder) - cylinder.GetVolume()),
                  cylinder.GetArea() * (drawnTriangles ? 0.1 : 0.05));

        // A multiset also counts repeats, so the plate must have exactly one drawable for each
        // color. The face's 0.5 becomes 128.
        std::multiset<std::uint32_t> colors;
        for (const auto& drawable : plates.front()->GetDrawables())
            colors.insert(CLitMaterial(*FindMaterial(*drawable)).m_diffuse.GetColorRef());
        EXPECT_EQ(colors, (std::multiset<std::uint32_t>{CLitColor(0, 0, 255).GetColorRef(),
                                                        CLitColor(255, 128, 0).GetColorRef()}));
        CLitKAssyGroup* const single = Find({"Group-2", "Plate-2"});
        ASSERT_TRUE(single);
        EXPECT_TRUE(single->GetOwnColor().m_bDefined);
        EXPECT_GT(single->GetOwnColor().m_nGreen, 250);
        // The color given to one occurrence must not reach the same plate in the other group.
        EXPECT_FALSE(plate->GetOwnColor().m_bDefined);
    }
    EXPECT_FALSE(readStep(m_folder.filePath(QStringLiteral("missing.step"))));
}

TEST_F(ConversionTest, HiddenLayersOfStepFilesHideWhatLiesOnThem) {
    Handle(TDocStd_Document) document = new TDocStd_Document("XmlXCAF");
    const auto shapes = XCAFDoc_DocumentTool::ShapeTool(document->Main());
    const auto layers = XCAFDoc_DocumentTool::LayerTool(document->Main());
    const TDF_Label top = shapes->NewShape();
    for (const char* const name : {"Shown", "Hidden"}) {
        const TDF_Label part = shapes->AddShape(BRepPrimAPI_MakeBox(10, 20, 30).Shape(), false);
        TDataStd_Name::Set(part, name);
        const TDF_Label layer = layers->AddLayer(name);
        // Compares the text; comparing two char pointers would depend on where the literals are
        // stored.
        layers->SetVisibility(layer, name == std::string_view("Shown"));
        layers->SetLayer(part, layer);
        shapes->AddComponent(top, part, TopLoc_Location());
    }
    shapes->UpdateAssemblies();
    const QString path = m_folder.filePath(QStringLiteral("Layers.step"));
    STEPCAFControl_Writer writer;
    writer.SetLayerMode(true);
    ASSERT_TRUE(writer.Transfer(document) && writer.Write(qPrintable(path)) == IFSelect_RetDone);
    const auto model = readStep(path);
    ASSERT_TRUE(model && Convert(*model));
    EXPECT_TRUE(Find({"Shown-1"}));
    EXPECT_FALSE(Find({"Hidden-1"}));
}

TEST_F(ConversionTest, SurfacesHaveAnAreaButNoVolume) {
    const TopoDS_Shape pipe = BRepPrimAPI_MakeCylinder(5, 20).Shape();
    // The first face found is the curved side, whose area is 2 pi * 5 * 20 = 200 pi.
    const auto model = writeAndRead(TopExp_Explorer(pipe, TopAbs_FACE).Current(),
                                    m_folder.filePath(QStringLiteral("Pipe.step")));
    ASSERT_TRUE(model);
    m_task.m_options.m_bImportFreeFaces = true;
    ASSERT_TRUE(Convert(*model));
    const auto meshes = GetMeshes(GetRoot());
    ASSERT_EQ(meshes.size(), 1u);
    EXPECT_NEAR(meshes[0]->GetArea(), 200 * std::numbers::pi, 1e-2);
    // A lone face encloses nothing, so a volume of zero or less is expected.
    EXPECT_LE(meshes[0]->GetVolume(), 0);
    // The origin stays at its default rather than at the middle of the face, which would be at z =
    // 10.
    EXPECT_EQ(meshes[0]->GetInertiaAxes().GetOrigin(), sglVec3f());
}

TEST_F(ConversionTest, RoundPartsAreAsLargeAsInCadWhateverTheirMesh) {
    // The sizes follow from the shapes: the torus is 2 * (42 + 4) wide and 2 * 4 high. The nut's
    // highest corners along y are at 84 and 96 degrees, hence 2 * 30 * sin(84) = 59.671.
    const struct {
        TopoDS_Shape shape;
        sglVec3f size;
    } parts[] = {{BRepPrimAPI_MakeSphere(22).Shape(), {44, 44, 44}},
                 {BRepPrimAPI_MakeTorus(42, 4).Shape(), {92, 92, 8}},
                 {BRepPrimAPI_MakeCylinder(15, 60).Shape(), {30, 30, 60}},
                 {makeNut(30, 20), {60, 59.671f, 20}}};
    m_task.m_options.m_nRefinementType = 1;
    for (const auto& [shape, size] : parts) {
        const auto model = writeAndRead(shape, m_folder.filePath(QStringLiteral("Round.step")));
        ASSERT_TRUE(model);
        // The coarsest error is larger than the torus's tube radius of 4, yet the size must still
        // be right to within 0.005.
        for (const float error : {0.01f, 0.1f, 5.0f}) {
            m_task.m_options.m_fChordalErrorValue = error;
            ASSERT_TRUE(Convert(*model));
            const auto meshes = GetMeshes(GetRoot());
            ASSERT_EQ(meshes.size(), 1u);
            const sglVec3f found = meshes[0]->GetShapeBound(sglIdentity<float>).GetSize();
            EXPECT_TRUE(found.equals(size, 0.005)) << found << " with " << error;
        }
    }
}

} // namespace

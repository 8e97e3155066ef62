/*
 * Reads a STEP file with Open CASCADE and turns its shapes, names, colours, layers and placements
 * into a ModelDocument. One Reader serves one file: it transfers the file, makes the model, then
 * for an assembly goes down the tree, where addComponents and addComponent call each other and
 * getDocument fills each part once for all its instances. Each body is measured, tessellated and
 * cut into strips at once, and keeps a function that tessellates it again at other tolerances.
 * Lengths change from millimetres to metres on the way. A failure of the kernel comes out as a
 * null model.
 */
#include "hosts/cad/StepReader.h"

#include <Bnd_Box.hxx>
#include <BRep_Tool.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepBndLib.hxx>
#include <BRepGProp.hxx>
#include <BRepLProp_SLProps.hxx>
#include <BRepMesh_IncrementalMesh.hxx>
#include <BRepTools.hxx>
#include <GProp_GProps.hxx>
#include <NCollection_DataMap.hxx>
#include <Poly_Triangulation.hxx>
#include <Quantity_ColorRGBA.hxx>
#include <Standard_Failure.hxx>
#include <STEPCAFControl_Reader.hxx>
#include <TDataStd_Name.hxx>
#include <TDF_Tool.hxx>
#include <TDocStd_Document.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopTools_ShapeMapHasher.hxx>
#include <XCAFDoc_ColorTool.hxx>
#include <XCAFDoc_DocumentTool.hxx>
#include <XCAFDoc_GraphNode.hxx>
#include <XCAFDoc_LayerTool.hxx>
#include <XCAFDoc_ShapeTool.hxx>

#include <QFileInfo>
#include <QRegularExpression>

#include <algorithm>
#include <numbers>

using namespace platform::cad;

namespace {

// The kernel measures in millimetres.
constexpr double metres = 0.001;

Transform toTransform(const TopLoc_Location& location) {
    const gp_Trsf placement = location.Transformation();
    const gp_Mat rotation = placement.HVectorialPart();
    Transform transform;
    // The kernel multiplies a matrix by a column, the model a row by a matrix, so the rotation is
    // transposed: transform[1] is Value(2, 1). HVectorialPart() leaves out the scale, which goes
    // into the last number.
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            transform[3 * row + column] = rotation.Value(column + 1, row + 1);
    for (int axis = 0; axis < 3; ++axis)
        transform[9 + axis] = placement.TranslationPart().Coord(axis + 1) * metres;
    transform[12] = placement.ScaleFactor();
    return transform;
}

Material toMaterial(const Quantity_ColorRGBA& color) {
    Material material;
    color.GetRGB().Values(material.red, material.green, material.blue, Quantity_TOC_sRGB);
    material.transparency = 1 - double(color.Alpha());
    return material;
}

void addFace(const TopoDS_Face& face, Tessellation& tessellation) {
    // Added even for a face without a mesh, so that faces[i] stays the i-th face of the shape;
    // addBody() relies on that.
    std::vector<Tessellation::Triangle>& triangles = tessellation.faces.emplace_back();
    TopLoc_Location location;
    const Handle(Poly_Triangulation) mesh = BRep_Tool::Triangulation(face, location);
    if (mesh.IsNull()) return;
    const bool isReversed = face.Orientation() == TopAbs_REVERSED;
    const auto first = std::uint32_t(tessellation.vertices.size());
    if (!mesh->HasNormals()) mesh->ComputeNormals();
    // This surface already includes the face's location, so exact normals aren't transformed
    // again, unlike those of the mesh.
    const BRepAdaptor_Surface surface(face, false);
    for (int i = 1; i <= mesh->NbNodes(); ++i) {
        const gp_Pnt point = mesh->Node(i).Transformed(location);
        gp_Dir normal = mesh->Normal(i).Transformed(location);
        if (mesh->HasUVNodes()) {
            const gp_Pnt2d place = mesh->UVNode(i);
            BRepLProp_SLProps exact(surface, place.X(), place.Y(), 1, 1e-7);
            // Where the surface has no normal, as at the tip of a cone, that of the mesh stays.
            if (exact.IsNormalDefined()) normal = exact.Normal();
        }
        if (isReversed) normal.Reverse();
        tessellation.vertices.push_back(
            {{point.X() * metres, point.Y() * metres, point.Z() * metres},
             {normal.X(), normal.Y(), normal.Z()}});
    }
    for (int i = 1; i <= mesh->NbTriangles(); ++i) {
        int a, b, c;
        mesh->Triangle(i).Get(a, b, c);
        // Turned together with the normals, so that the winding still agrees with them. Nodes
        // count from 1 in each face: with 100 vertices before it, node 1 becomes index 100.
        if (isReversed) std::swap(b, c);
        triangles.push_back({first + std::uint32_t(a) - 1, first + std::uint32_t(b) - 1,
                             first + std::uint32_t(c) - 1});
    }
}

/// Tolerances in metres and radians.
std::optional<Tessellation> tessellate(const TopoDS_Shape& shape, double chord, double angle) {
    // Triangles are stored in the shape, which its copies share. Old ones are removed since the
    // mesher could otherwise keep them when they are fine enough, and each call replaces the
    // result of the last.
    BRepTools::Clean(shape);
    // A chord of 0.0001 m is passed on as 0.1 mm; false makes it an absolute distance, not one
    // relative to the size of the edges.
    const BRepMesh_IncrementalMesh mesher(shape, chord / metres, false, angle);
    if (!mesher.IsDone()) return std::nullopt;
    Tessellation tessellation;
    for (TopExp_Explorer face(shape, TopAbs_FACE); face.More(); face.Next())
        addFace(TopoDS::Face(face.Current()), tessellation);
    return tessellation;
}

/// A sheet has an area alone, though the kernel also answers what lies between it and its middle.
MassProperties measure(const TopoDS_Shape& shape, Body::Kind kind) {
    MassProperties properties{};
    GProp_GProps surface;
    BRepGProp::SurfaceProperties(shape, surface);
    // Areas take the factor twice, volumes three times: 1,000,000 square millimetres are 1 square
    // metre.
    properties.area = surface.Mass() * metres * metres;
    if (kind == Body::Sheet) return properties;
    GProp_GProps volume;
    BRepGProp::VolumeProperties(shape, volume);
    const gp_Pnt centre = volume.CentreOfMass();
    properties.centre = {centre.X() * metres, centre.Y() * metres, centre.Z() * metres};
    properties.volume = volume.Mass() * metres * metres * metres;
    properties.mass = properties.volume;
    return properties;
}

class Reader {
public:
    explicit Reader(const QString& path) : m_path(path) {}

    std::unique_ptr<ModelDocument> read() {
        STEPCAFControl_Reader reader;
        // Set before reading, since they decide what is transferred. The SHUO mode supplies what
        // readLook() looks up with FindSHUO().
        reader.SetNameMode(true);
        reader.SetColorMode(true);
        reader.SetLayerMode(true);
        reader.SetSHUOMode(true);
        Handle(TDocStd_Document) document = new TDocStd_Document("XmlXCAF");
        if (reader.ReadFile(qPrintable(m_path)) != IFSelect_RetDone || !reader.Transfer(document))
            return nullptr;
        m_shapes = XCAFDoc_DocumentTool::ShapeTool(document->Main());
        m_colors = XCAFDoc_DocumentTool::ColorTool(document->Main());
        m_layers = XCAFDoc_DocumentTool::LayerTool(document->Main());
        TDF_LabelSequence shapes;
        m_shapes->GetFreeShapes(shapes);
        if (shapes.IsEmpty()) return nullptr;

        const bool isPart = shapes.Size() == 1 && !XCAFDoc_ShapeTool::IsAssembly(shapes.First());
        // A lone assembly with a name is called after it, a part or several shapes after the file:
        // an assembly "Pump" in /a/x.stp becomes /a/Pump.blkasm.
        const QString name = isPart || shapes.Size() > 1 ? QString() : getName(shapes.First());
        auto model = std::make_unique<ModelDocument>(
            isPart ? DocumentType::Part : DocumentType::Assembly,
            getModelPath(name.isEmpty() ? m_path : getPathBeside(name), isPart));
        // getDocument() adds to m_model, so it must be set before any component is made.
        m_model = model.get();
        if (isPart)
            fillPart(shapes.First(), *model);
        else if (shapes.Size() == 1)
            addComponents(shapes.First(), model->top());
        else
            for (const TDF_Label& label : shapes)
                addComponent(label, {}, TopLoc_Location(), model->top());
        // Of the triangles, which are there now: of thousands of curved faces it takes minutes.
        Bnd_Box bounds;
        // Comes after the filling, as addBody() leaves the triangles in the shapes. The last
        // argument keeps the shapes' tolerances out of the box.
        for (const TDF_Label& label : shapes)
            BRepBndLib::AddOptimal(XCAFDoc_ShapeTool::GetShape(label), bounds, true, false);
        model->m_box = toBox(bounds);
        return model;
    }

private:
    static QString getModelPath(const QString& path, bool isPart) {
        const QFileInfo file(path);
        return file.absolutePath() + u'/' + file.completeBaseName() +
               (isPart ? QStringLiteral(".blkprt") : QStringLiteral(".blkasm"));
    }

    /// Of a file called so, whatever dots are in the name. For a slash it has a sign that looks so.
    QString getPathBeside(const QString& name) const {
        // The dot at the end is what completeBaseName() takes off again: "Pump 1.5." gives "Pump
        // 1.5", where "Pump 1.5" would give "Pump 1".
        constexpr QChar divisionSlash(0x2215);
        return QFileInfo(m_path).absolutePath() + u'/' +
               QString(name).replace(u'/', divisionSlash) + u'.';
    }

    static Box toBox(const Bnd_Box& bounds) {
        Box box{};
        // Get() throws on a void box, so a model without extent gets six zeros.
        if (!bounds.IsVoid()) bounds.Get(box[0], box[1], box[2], box[3], box[4], box[5]);
        for (double& coordinate : box)
            coordinate *= metres;
        return box;
    }

    static QString getName(const TDF_Label& label) {
        Handle(TDataStd_Name) name;
        if (!label.FindAttribute(TDataStd_Name::GetID(), name)) return {};
        return QString::fromUtf16(name->Get().ToExtString());
    }

    /// A hidden layer hides what lies on it.
    bool isVisible(const TDF_Label& label) const {
        TDF_LabelSequence layers;
        m_layers->GetLayers(label, layers);
        return m_colors->IsVisible(label) &&
               std::ranges::all_of(
                   layers, [this](const TDF_Label& layer) { return m_layers->IsVisible(layer); });
    }

    std::optional<Material> getColor(const TDF_Label& label) const {
        Quantity_ColorRGBA color;
        // A surface colour goes before a general one; a colour for curves isn't asked for.
        for (const XCAFDoc_ColorType type : {XCAFDoc_ColorSurf, XCAFDoc_ColorGen})
            if (m_colors->GetColor(label, type, color)) return toMaterial(color);
        return std::nullopt;
    }

    /// Of a part and of the solids and faces in it. Looking one up in the whole model takes as long
    /// as the model has parts.
    using Colors = NCollection_DataMap<TopoDS_Shape, Material, TopTools_ShapeMapHasher>;
    Colors getColors(const TDF_Label& part) const {
        TDF_LabelSequence labels;
        XCAFDoc_ShapeTool::GetSubShapes(part, labels);
        // GetSubShapes() leaves out the part itself, whose own colour must be found as well when
        // the part is a single solid.
        labels.Prepend(part);
        Colors colors;
        for (const TDF_Label& label : labels)
            if (const auto color = getColor(label))
                colors.Bind(XCAFDoc_ShapeTool::GetShape(label), *color);
        return colors;
    }
    static std::optional<Material> findColor(const Colors& colors, const TopoDS_Shape& shape) {
        // The hasher compares shape and location but not orientation, so a face is found even if
        // the explorer gives it reversed.
        const Material* const color = colors.Seek(shape);
        return color ? std::optional(*color) : std::nullopt;
    }

    void addComponents(const TDF_Label& assembly, ModelComponent& parent) {
        TDF_LabelSequence components;
        XCAFDoc_ShapeTool::GetComponents(assembly, components);
        for (const TDF_Label& component : components) {
            TDF_Label shape;
            if (!XCAFDoc_ShapeTool::GetReferredShape(component, shape)) continue;
            // On the way while its whole subtree is read, so that readLook() sees all instances
            // above a part.
            m_way.Append(component);
            ModelComponent& instance =
                addComponent(shape, getInstanceName(component),
                             XCAFDoc_ShapeTool::GetLocation(component), parent);
            // Only now, as addComponent() assigns m_hidden, and the look is added to it.
            readLook(instance);
            m_way.Remove(m_way.Size());
        }
    }

    /// An assembly may also say how a part of one of its sub-assemblies looks there, unlike in the
    /// other instances of that sub-assembly.
    void readLook(ModelComponent& instance) const {
        TDF_LabelSequence way;
        // From the inside out: for A, B, C on the way it asks about C, then B-C, then A-B-C. A
        // colour from further out replaces the one before; hiding adds up, so an outer level can't
        // show again what an inner one hides.
        for (int i = m_way.Size(); i > 0; --i) {
            way.Prepend(m_way(i));
            TDF_Label label = m_way(i);
            if (way.Size() > 1) {
                Handle(XCAFDoc_GraphNode) usage;
                if (!XCAFDoc_ShapeTool::FindSHUO(way, usage)) continue;
                label = usage->Label();
            }
            if (const auto color = getColor(label)) instance.m_material = color;
            instance.m_hidden |= !isVisible(label);
        }
    }

    /// Empty when nobody has given one: then programs write a number of theirs.
    static QString getInstanceName(const TDF_Label& component) {
        // "NAUO12", "=>[0:1:1:2]" and "12" count as such numbers; "Bolt 12" is a name.
        static const QRegularExpression number(QStringLiteral("^(NAUO\\d+|=>\\[.*\\]|\\d+)$"));
        const QString name = getName(component);
        return number.match(name).hasMatch() ? QString() : name;
    }

    /// Without a name it has that of its shape.
    ModelComponent& addComponent(const TDF_Label& shape, const QString& instanceName,
                                 const TopLoc_Location& location, ModelComponent& parent) {
        ModelDocument& document = getDocument(shape);
        const QString name = instanceName.isEmpty() ? getName(shape) : instanceName;
        // Counted from 1 for each parent and name: two "Bolt" under one parent become "Bolt-1" and
        // "Bolt-2", and under the next parent it starts again.
        const int instance = ++m_instances[{&parent, name}];
        ModelComponent& component = parent.add(
            document, QStringLiteral("%1-%2").arg(name).arg(instance), toTransform(location));
        component.m_commonName = getName(shape);
        component.m_hidden = !isVisible(shape);
        addComponents(shape, component);
        return component;
    }

    // One for all instances of a shape.
    ModelDocument& getDocument(const TDF_Label& shape) {
        TCollection_AsciiString entry;
        TDF_Tool::Entry(shape, entry);
        // The entry is the label's path in the document's tree and thus unique. A new slot in the
        // map holds null, which tells the first visit.
        ModelDocument*& document = m_documents[entry.ToCString()];
        if (document) return *document;
        const bool isPart = !XCAFDoc_ShapeTool::IsAssembly(shape);
        document = &m_model->addDocument(isPart ? DocumentType::Part : DocumentType::Assembly,
                                         getModelPath(getPathBeside(getName(shape)), isPart));
        if (isPart) fillPart(shape, *document);
        return *document;
    }

    void fillPart(const TDF_Label& label, ModelDocument& part) const {
        const TopoDS_Shape shape = XCAFDoc_ShapeTool::GetShape(label);
        const Colors colors = getColors(label);
        part.m_material = getColor(label);
        TDF_LabelSequence subShapes;
        XCAFDoc_ShapeTool::GetSubShapes(label, subShapes);
        TopTools_MapOfShape hidden;
        for (const TDF_Label& subShape : subShapes)
            if (!isVisible(subShape)) hidden.Add(XCAFDoc_ShapeTool::GetShape(subShape));
        for (TopExp_Explorer solid(shape, TopAbs_SOLID); solid.More(); solid.Next())
            addBody(solid.Current(), Body::Solid, colors, part).m_visible =
                !hidden.Contains(solid.Current());
        // Shells inside solids are skipped; otherwise the outside of every solid would come back
        // as a sheet.
        for (TopExp_Explorer sheet(shape, TopAbs_SHELL, TopAbs_SOLID); sheet.More(); sheet.Next())
            addBody(sheet.Current(), Body::Sheet, colors, part).m_visible =
                !hidden.Contains(sheet.Current());
        part.m_commonName = getName(label);
        // Several would need numbers.
        if (part.m_bodies.size() == 1) part.m_bodies.front()->m_name = part.m_commonName;
    }

    static ModelBody& addBody(const TopoDS_Shape& shape, Body::Kind kind, const Colors& colors,
                              ModelDocument& part) {
        ModelBody& body = *part.m_bodies.emplace_back(std::make_unique<ModelBody>());
        body.m_kind = kind;
        body.m_material = findColor(colors, shape);
        body.m_mass = measure(shape, kind);
        // Holds the shape by value, which keeps its geometry alive after the reader is gone.
        body.m_tessellate = [shape](double chord, double angle) {
            return tessellate(shape, chord, angle);
        };
        // What a program would draw at first.
        constexpr double chord = 0.1 * metres;
        const auto drawn = tessellate(shape, chord, 12 * std::numbers::pi / 180);
        // Counts in step with tessellate(), which explores the same shape in the same order. If
        // drawing failed, the faces are there without strips.
        std::size_t index = 0;
        for (TopExp_Explorer face(shape, TopAbs_FACE); face.More(); face.Next(), ++index) {
            ModelFace& added = *body.m_faces.emplace_back(std::make_unique<ModelFace>());
            added.m_material = findColor(colors, face.Current());
            if (drawn) added.m_strips = makeStrips(*drawn, index);
        }
        return body;
    }

    const QString m_path;
    Handle(XCAFDoc_ShapeTool) m_shapes;
    Handle(XCAFDoc_ColorTool) m_colors;
    Handle(XCAFDoc_LayerTool) m_layers;
    ModelDocument* m_model = nullptr;
    /// The instances around the one that is read, and itself.
    TDF_LabelSequence m_way;
    std::map<std::string, ModelDocument*> m_documents;
    std::map<std::pair<const ModelComponent*, QString>, int> m_instances;
};

} // namespace

// Kernel exceptions end here as null, the same answer as for a file that can't be read or has no
// shapes; others pass through.
std::unique_ptr<ModelDocument> readStep(const QString& path) try {
    return Reader(path).read();
} catch (const Standard_Failure&) {
    return nullptr;
}

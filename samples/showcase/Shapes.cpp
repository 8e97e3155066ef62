/*
 * Fills a group with simple solids, wires, points and a dimension with its tolerance, and
 * separately adds a stored view and a hidden cutting plane to the document. Shelf does the
 * repeated work: its Add methods build an actor around a geode, and Place names it, hangs it under
 * its parent and moves it. AddShapes hands the whole group to the scene manager once it is filled,
 * so the helpers don't do this themselves. Geometry for the document's geometry file has to go
 * through Stored; annotation drawables go into geodes that aren't registered.
 */
#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/actors/pmi/LitActorCompositeKinds.h"
#include "engine/actors/pmi/LitDrawSurface.h"
#include "engine/actors/pmi/LitDrawText3DTexture.h"
#include "engine/actors/shapes/LitActorAxis.h"
#include "engine/actors/shapes/LitActorCurveWire.h"
#include "engine/actors/shapes/LitActorPoint.h"
#include "engine/actors/shapes/LitActorPrim.h"
#include "engine/actors/shapes/LitDrawPoint.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitCADView.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropNumerical.h"
#include "samples/sample/HotSpots.h"
#include "samples/sample/Workshop.h"
#include "samples/showcase/Showcase.h"
#include "sgl/base/LitUserData.h"
#include "sgl/geosets/sglLineStripSet.h"

namespace {

/// Where the shapes stand, and the size of the cube among them.
constexpr sglVec3f SHAPES_PLACE{-300, 0, 0};
constexpr float CUBE_SIDE = 50;

/// Puts actors into a group, at places relative to that of all shapes.
class Shelf {
public:
    // Keeps references, so the core and the group must outlive the shelf.
    Shelf(CLitVornic& core, CLitKAssyGroup& group) : m_core(core), m_group(group) {}

    // Without a parent, the place is counted from SHAPES_PLACE and the actor goes into the group:
    // the cone's (70, 0, 0) becomes (-230, 0, 0). With a parent, the place is used as it stands,
    // because it is relative to that parent.
    template <class Actor>
    LitRef<Actor> Add(const QString& name, const sglRef<sglGeode>& geode, const sglVec3f& place,
                      CLitAssyGroup* parent = nullptr) {
        const auto actor = LitMake<Actor>(&m_core);
        actor->SetGeode(geode.get());
        Place(*actor, name, parent ? place : SHAPES_PLACE + place, parent ? *parent : m_group);
        return actor;
    }

    // The type is set before the sizes. Which size keys apply depends on the type: the cube uses
    // Cube.Width and Cube.Depth, the round shapes Domain1.OuterRadius.
    LitRef<CLitActorPrim> AddPrimitive(const QString& name, LitDomainType type,
                                       const sglVec3f& place, const CLitColor& color,
                                       std::initializer_list<std::pair<QStringView, float>> sizes) {
        const auto actor = Add<CLitActorPrim>(name, Holding<CLitDrawDomainPoint>(), place);
        SetValue<CLitPropEnum>(*actor, u"Domain1.DomainType", type);
        for (const auto& [key, size] : sizes)
            SetValue<CLitPropNumerical<float>>(*actor, key, size);
        SetValue<CLitPropColor>(*actor, u"Actor.Color", color);
        return actor;
    }

    // The clone is held by a temporary that ends with this statement, so it lives on through the
    // parent that Place adds it to.
    void AddCopy(const CLitActor& source, const QString& name, const sglVec3f& place) {
        Place(*LitClone(source), name, SHAPES_PLACE + place, m_group);
    }

    // Makes one line strip from all the points, so the single strip length equals their number.
    // The points are relative to SHAPES_PLACE, since the actor is added with a zero place. The
    // name serves both the actor and the stored geometry.
    template <class Wire>
    LitRef<Wire> AddWire(const QString& name, const std::vector<sglVec3f>& points,
                         const CLitColor& color) {
        const auto lines = sglMake<sglLineStripSet>();
        lines->setNumPrimitives(1);
        lines->setVertices(geoset::Copy(points));
        lines->setStripLengths(geoset::Copy(std::vector{std::uint32_t(points.size())}));
        PaintLines(*lines, color);
        const auto wire = Add<Wire>(name, Stored(name, *lines), {});
        SetValue<CLitPropNumerical<float>>(*wire, u"ActorCurve.Width", 2.0f);
        return wire;
    }

    // The components are entered twice: in the geode, which draws them, and in the composite,
    // which manages them as its parts. They are switched on before their neutral set is captured.
    template <class Composite>
    LitRef<Composite> AddComposite(const QString& name,
                                   const std::vector<LitRef<CLitDrawComponent>>& components,
                                   const CLitColor& color) {
        const sglRef<sglGeode> geode = MakeAnnotationGeode(nullptr);
        for (const LitRef<CLitDrawComponent>& component : components) {
            component->m_bEnabled = true;
            component->CaptureNeutralSet();
            geode->addGeometry(component.get());
        }
        const auto composite = Add<Composite>(name, geode, {});
        for (const LitRef<CLitDrawComponent>& component : components)
            composite->AddComponent(component.get());
        SetValue<CLitPropColor>(*composite, u"Actor.Color", color);
        return composite;
    }

    // Wraps a new drawable in an annotation geode, without the name record and registration that
    // Stored adds.
    template <class Drawable>
    static sglRef<sglGeode> Holding() {
        return MakeAnnotationGeode(sglMake<Drawable>().get());
    }

    /// Geometry that goes into the document's geometry file.
    sglRef<sglGeode> Stored(const QString& name, sglDrawable& drawable) {
        const auto geode = sglMake<sglGeode>();
        geode->addGeometry(&drawable);
        const auto record = sglMake<CLitUserData>();
        // The name has to be in the record before the geode is registered below.
        record->m_strIdent = name.toStdString();
        geode->setUserData(record);
        m_core.GetObjGlobalServer()->RegisterGeode(geode.get());
        return geode;
    }

private:
    // The object name loses its spaces, as in "Pointat50", while Actor.Name keeps them. The
    // location is a pure shift, with no turn or scale.
    void Place(CLitActor& actor, const QString& name, const sglVec3f& place,
               CLitAssyGroup& parent) {
        actor.SetName(QString(name).remove(u' '));
        parent.AddChild(&actor);
        CLitLocation location;
        location.Translate(place);
        SetValue<CLitPropString>(actor, u"Actor.Name", name);
        SetValue<CLitPropLocation>(actor, u"Actor.Location", location);
    }

    CLitVornic& m_core;
    CLitKAssyGroup& m_group;
};

// All strips go into one drawable and so share one line style.
LitRef<CLitDrawPolyline> MakeStrokes(const CLitDrawPolyline::Strips& strips) {
    const auto lines = LitMake<CLitDrawPolyline>();
    lines->m_pLineStyle->m_pLineStroke->m_fWidth = 0.3f;
    for (const std::vector<sglVec3f>& strip : strips)
        lines->AddStrip(strip);
    return lines;
}

/// The width of the cube, written in front of it; the cube's top lights up with it.
void AddToleratedWidth(Shelf& shelf) {
    // With a side of 50, HALF is 25 and LINE is -47: the dimension line runs 22 in front of the
    // cube, at height 0.
    constexpr float HALF = CUBE_SIDE / 2, LINE = -HALF - 22;
    // Two triangles with tips at x = -25 and 25, 6 long and 3 wide. The second lists its base
    // corners the other way round so that both wind counter-clockwise and face up. The 6 is the
    // number of indices in the single set of triangles.
    const auto heads = LitMake<CLitDrawSurface>();
    heads->SetData({{{-HALF, LINE, 0},
                     {-HALF + 6, LINE - 1.5f, 0},
                     {-HALF + 6, LINE + 1.5f, 0},
                     {HALF, LINE, 0},
                     {HALF - 6, LINE + 1.5f, 0},
                     {HALF - 6, LINE - 1.5f, 0}},
                    {6},
                    {0, 1, 2, 3, 4, 5},
                    {LIT_SURFACE_TRIANGLES}});
    const auto text = LitMake<CLitDrawText3DTexture>();
    // Fixed text: it doesn't follow CUBE_SIDE and has to be changed along with it.
    text->SetText(QStringLiteral("□50 ±0.1"));
    text->SetSize(9);
    text->m_location.Translate({-19, LINE + 1, 0});
    // The two short strokes run from the cube's front, y = -25, to y = -50, which is 3 beyond the
    // dimension line.
    const auto pmi = shelf.AddComposite<CLitActorCompositePmi>(
        "Width of the cube",
        {MakeStrokes({{{-HALF, -HALF, 0}, {-HALF, LINE - 3, 0}},
                      {{HALF, -HALF, 0}, {HALF, LINE - 3, 0}},
                      {{-HALF, LINE, 0}, {HALF, LINE, 0}}}),
         heads, text},
        CLitColor(20, 40, 120));
    constexpr std::uint32_t DIMENSION = 4;
    SetValue<CLitPropEnum>(*pmi, u"ActorComposite.PmiType", DIMENSION);
    const sglRef<sglGeoSet> top = CLitDomain::MakeSquare(CUBE_SIDE, CUBE_SIDE, 200);
    // The square is real geometry, so it goes through Stored, apart from the strokes, heads and
    // text of the composite.
    pmi->SetAssociatedGeometry(shelf.Stored("Top of the cube", *top).get());
}

// Takes 48 steps per turn and includes the last point, so 5 turns give 241 points. A pitch of 10
// then raises the end by 50. With pitch 0 and one turn the result is a closed circle, its last
// point back at the first.
std::vector<sglVec3f> MakeCoil(const sglVec3f& center, float radius, float pitch, int turns) {
    constexpr int STEPS = 48;
    std::vector<sglVec3f> points;
    for (int i = 0; i <= turns * STEPS; ++i) {
        const float turn = float(i) / STEPS;
        points.push_back(center + sglVec3f{radius * std::cos(2 * PI * turn),
                                           radius * std::sin(2 * PI * turn), pitch * turn});
    }
    return points;
}

void AddWiresAndPoints(Shelf& shelf) {
    shelf.AddWire<CLitActorCurveWire>("Coil", MakeCoil({-75, 0, 0}, 16, 10, 5), {190, 90, 20});
    const auto trace = shelf.AddWire<CLitCuttingLine>(
        "Cutting line 1", {{-105, -62, 0}, {105, -62, 0}}, {200, 30, 30});
    SetValue<CLitPropNumerical<std::uint32_t>>(*trace, u"DrawPolyline.Pattern", 0x18FFu);
    SetValue<CLitPropNumerical<std::uint32_t>>(*trace, u"DrawPolyline.PatternRatio", 2u);

    // Places three points at x = 50, 70 and 90, a different style on each. The styles come from
    // different enums, so they are cast to one type for the list and to unsigned for the property.
    float x = 50;
    for (const std::int32_t style :
         {LitPointLook::SQUARE, std::int32_t(LIT_END_ROUND), std::int32_t(LIT_END_STAR)}) {
        const auto point = shelf.Add<CLitActorPoint>(QStringLiteral("Point at %1").arg(x),
                                                     Shelf::Holding<CLitDrawPoint>(), {x, -45, 0});
        SetValue<CLitPropEnum>(*point, u"ActorPoint.Style", std::uint32_t(style));
        SetValue<CLitPropNumerical<float>>(*point, u"ActorPoint.Width", 4.0f);
        SetValue<CLitProp<bool>>(*point, u"Text.StayOnTop", true);
        x += 20;
    }
}

} // namespace

// The cone must exist before its axis and the ball before its copy, and both before the hot spot
// that refers to them. The returned pointer stays valid through the scene's tree, which holds the
// group.
CLitKAssyGroup* AddShapes(CLitVornic& core, Workshop& workshop) {
    const auto group = workshop.AddGroup(*core.GetSceneManager()->GetAssyRoot(), "Shapes");
    Shelf shelf(core, *group);
    shelf.AddPrimitive(
        "Cube", LIT_DOMAIN_CUBE, {}, {200, 205, 215},
        {{u"Cube.Width", CUBE_SIDE}, {u"Cube.Depth", CUBE_SIDE}, {u"Domain1.Height", CUBE_SIDE}});
    // A cylinder whose top radius, 10, is smaller than its bottom radius, 22, which makes a cone
    // with its tip cut off.
    const auto cone = shelf.AddPrimitive(
        "Cone", LIT_DOMAIN_CYLINDER, {70, 0, 0}, {90, 160, 110},
        {{u"Domain1.OuterRadius", 22}, {u"Domain1.TopRadius", 10}, {u"Domain1.Height", 45}});
    const auto ball = shelf.AddPrimitive("Ball", LIT_DOMAIN_SPHERE, {-40, 65, 0}, {80, 120, 200},
                                         {{u"Domain1.OuterRadius", 16}});
    shelf.AddCopy(*ball, "Copy of the ball", {40, 65, 0});
    // The axis is a child of the cone and moves with it; its place is 30 above the cone's own
    // origin.
    const auto axis =
        shelf.Add<CLitActorAxis>("Axis", Shelf::Holding<CLitDrawAxis>(), {0, 0, 30}, cone.get());
    SetValue<CLitPropNumerical<float>>(*axis, u"Axis.Lenght", 40.0f);
    // A circle made as a coil with no rise. Its centre and radius repeat the cone's place and
    // outer radius, so they must change together.
    shelf.AddComposite<CLitActorCompositeIntersect>(
        "Foot of the cone", {MakeStrokes({MakeCoil({70, 0, 0}, 22, 0, 1)})}, {200, 30, 160});
    AddWiresAndPoints(shelf);
    AddToleratedWidth(shelf);
    // The link holds the name of the first view taken in AddMeasuredPlates.
    AddHotSpot(core, "Round things", "Back to the block", "view://Curves and marks",
               {cone.get(), ball.get()});
    LitActorList taken;
    // Comes last, so that one call covers all the actors put into the group.
    core.GetSceneManager()->TakeIn({group.get()}, taken);
    return group.get();
}

// The view and the plane become children of the root. The lid that the plane refers to must be
// known to the object server before this is called.
void AddStoredItems(CLitVornic& core) {
    CLitKAssyRoot& root = *core.GetSceneManager()->GetAssyRoot();
    CLitViewportManager& viewports = *core.GetViewportManager();
    const auto view = LitMake<CLitCADView>(&core, CLitView::LIT_CAD_PMI_VIEW);
    view->SetDisplayName("Without tolerances");
    root.AddChild(view.get());
    // The view is entered in the viewport manager's list for its type as well as in the tree.
    viewports.GetViews(view->GetType()).AddUnique(view);

    const LitRef<CLitCuttingPlane> plane = CLitCuttingPlane::Create(core);
    plane->SetName("CuttingPlane1");
    root.AddChild(plane.get());
    SetValue<CLitPropString>(*plane, u"Actor.Name", "Cutting plane 1");
    // The lid is found by its name, so renaming that actor means changing this text too.
    plane->AddActorHandle(core.GetObjGlobalServer()->GetHandle("Cover.Lid"));
    plane->SetVisibilityState(LIT_INVISIBLE, false);
    LitActorList taken;
    core.GetSceneManager()->TakeIn({plane.get()}, taken);
    // Set after the plane has been taken in, in addition to the invisible state on the actor
    // itself.
    viewports.SetActorVisibilityMode(plane.get(), LIT_MODE_HIDDEN);
}

/*
 * Chooses the icon for an object, an assembly node or a selection group. The tables map class
 * names, kinds and property values to icons, and the functions try them from the most particular
 * to the most general. GetAssemblyNodeIcon puts the state of a node first, such as its file, its
 * links or a lock, and falls back on GetObjectIcon for what the object is. The order of the tests
 * is the order of precedence, so moving one changes which icon is shown when several apply.
 */
#include "gui/panels/trees/LitTreeIcons.h"

#include "engine/commands/LitCommandIds.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitDummy.h"
#include "engine/selection/LitFamily.h"
#include "engine/viewport/LitIHotSpot.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"
#include "gui/controls/frame/LitCommandIcon.h"

#include <span>

namespace {

/// Values of "Assy.NodeType".
constexpr std::int32_t NODE_TYPE_PART = 1;
constexpr std::int32_t NODE_TYPE_PRODUCT = 2;

/// An icon of the trees, or that of the command which creates such objects.
class TreeIconName {
public:
    // Neither constructor is explicit, so that the tables can mix names and command ids freely.
    constexpr TreeIconName(const char* name) : m_pName(name) {}
    constexpr TreeIconName(int command) : m_nCommand(command) {}

    QIcon Get() const { return m_pName ? GetTreeIcon(m_pName) : GetCommandIcon(m_nCommand); }

private:
    // Null means that the icon is the command's; otherwise the name wins.
    const char* m_pName = nullptr;
    int m_nCommand = 0;
};

/// Classes that their kinds don't tell from their relatives.
constexpr std::pair<QStringView, TreeIconName> CLASS_ICONS[] = {
    {u"CLitActorCurvePolylinePathAssociative", "path-associative"},
    {u"CLitRLArrowLinear", "arrow"},
    {u"CLitRLArrowCircular", "arrow-circular"},
    {u"CLitRLArrowCorner", "arrow-corner"},
    {u"CLitActorCurvePolyline", "polyline"},
    {u"CLitText", COMMAND_LABEL},
    {u"CLitTextMultiplePoints", COMMAND_LABEL},
    {u"CLitText2d", COMMAND_LABEL},
    {u"CLitText2dPaperSpace", COMMAND_LABEL},
    {u"CLitQuotationCoord", COMMAND_COORDINATES},
    {u"CLitQuotationBetweenPoints", COMMAND_BETWEEN_POINTS},
    {u"CLitQuotationPipeLength", COMMAND_CURVE_LENGTH},
    {u"CLitQuotationPipeLengthMultiplePoints", COMMAND_CURVE_LENGTH},
    {u"CLitQuotationLinear", COMMAND_LINEAR_LENGTH},
    {u"CLitQuotationArc", COMMAND_ARC_LENGTH},
    {u"CLitQuotationDiameter", COMMAND_DIAMETER},
    {u"CLitQuotationRadius", COMMAND_RADIUS},
    {u"CLitQuotationBetweenAxis", "between-axes"},
    {u"CLitQuotationBetweenLines", "between-lines"},
    {u"CLitQuotationBetweenCentres", "between-centres"},
    {u"CLitQuotationAngle", COMMAND_ANGLE},
    {u"CLitQuotationBetweenPlanes", COMMAND_BETWEEN_PLANES},
    {u"CLitQuotationPlanePoint", COMMAND_PLANE_TO_POINT},
    {u"CLitQuotationLinePoint", COMMAND_LINE_TO_POINT},
    {u"CLitQuotationBetweenObjects", "between-objects"},
    {u"CLitQuotationGDT", COMMAND_GDT},
    {u"CLitActorBBox", COMMAND_DIMENSIONS},
    {u"CLitVectorImage3D", "vector-image-3d"},
    {u"CLitVectorImage", "vector-image"},
    {u"CLitVectorImageFromDetailView", "vector-image"},
};

/// The first kind that an actor has decides.
constexpr std::pair<std::uint32_t, TreeIconName> KIND_ICONS[] = {
    {LIT_KIND_COMPOSITE_INTERSECT, "intersection"},
    {LIT_KIND_AXIS, "axis"},
    {LIT_KIND_TARGET | LIT_KIND_COMPASS, "target"},
    {LIT_KIND_COORDINATE_SYSTEM, "coordinate-system"},
    {LIT_KIND_MAGNET_LINE, "magnet"},
    {LIT_KIND_CAMERA, "camera"},
    {LIT_KIND_GROUND, "ground"},
    {LIT_KIND_PATH, "path"},
    {LIT_KIND_PRIMITIVE, "primitive"},
    {LIT_KIND_REDLINE_CIRCLE, COMMAND_CIRCLE},
    {LIT_KIND_POLYLINE, COMMAND_REDLINING},
    {LIT_KIND_CALLOUT, "callout"},
    {LIT_KIND_MEASUREMENT, "measurements"},
    {LIT_KIND_ANNOTATION, "annotations"},
    {LIT_KIND_CUTTING_PLANE, COMMAND_CREATE_CUTTING_PLANE},
    {LIT_KIND_PANEL, "panel"},
    {LIT_KIND_BOM_VECTOR_IMAGE, COMMAND_BOM_TREE},
    {LIT_KIND_2D_OVERLAY, "widget"},
    {LIT_KIND_POINT, "point"},
};

/// By "Light.Type".
constexpr TreeIconName LIGHT_ICONS[] = {"light-spot", "light", "light-directional"};

/// By "ActorComposite.PmiType".
constexpr TreeIconName PMI_ICONS[] = {"pmi",
                                      "coordinate-system",
                                      "pmi-datum",
                                      "pmi-datum-target",
                                      COMMAND_LINEAR_LENGTH,
                                      COMMAND_GDT,
                                      "pmi-line-weld",
                                      "pmi-locator",
                                      "pmi-measurement-point",
                                      "pmi-note",
                                      "pmi-reference",
                                      "pmi-spot-weld",
                                      "pmi-surface-finish",
                                      "pmi-wire"};

/// By LitFamilyKind.
constexpr TreeIconName FAMILY_ICONS[LIT_FAMILY_COUNT] = {"annotations",
                                                         "callout",
                                                         "camera",
                                                         "coordinate-system",
                                                         COMMAND_CREATE_CUTTING_PLANE,
                                                         "environment",
                                                         "intersection",
                                                         "light",
                                                         "magnet",
                                                         COMMAND_REDLINING,
                                                         "measurements",
                                                         "panel",
                                                         "path",
                                                         "pmi"};

/// The first icon for a value that has none.
QIcon GetIconOfChoice(const CLitActor& actor, QStringView key,
                      std::span<const TreeIconName> icons) {
    const LitRef<CLitProperty> property =
        actor.GetPropertyById(CLitPropIDServer::Instance().GetID(key));
    const auto* const choice = dynamic_cast<CLitPropEnum*>(property.get());
    // The value is used as an index only after it has been compared with the table's length.
    // LIGHT_ICONS has three entries: 2 gives "light-directional", while 3, or a property that is
    // absent or no enumeration, gives "light-spot".
    return icons[choice && choice->GetValue() < icons.size() ? choice->GetValue() : 0].Get();
}

bool HasItsGeometry(const CLitActor& actor) {
    // Without a geode there is something left to load only if the actor refers to an external
    // file. An actor with neither counts as complete.
    return actor.GetGeode() ? actor.IsGeometryLoaded() : actor.GetExternalReference().isEmpty();
}

QIcon GetPartIcon(const CLitActor& actor) {
    const bool loaded = HasItsGeometry(actor);
    switch (actor.GetGeometryType()) {
    case LIT_GEOMETRY_FACE:
        return GetTreeIcon("face", loaded);
    case LIT_GEOMETRY_PIPE:
        return GetTreeIcon("pipe", loaded);
    case LIT_GEOMETRY_POINT:
        // Points look the same whether their geometry is loaded or not.
        return GetTreeIcon("point");
    case LIT_GEOMETRY_CURVE:
        return GetTreeIcon("curve", loaded);
    default:
        // A wire is told by its class here, as its geometry type hasn't led to one of the cases
        // above.
        return GetTreeIcon(actor.GetClassName() == u"CLitActorCurveWire" ? "curve" : "part",
                           loaded);
    }
}

bool HasViewerFile(CLitKAssyGroup& group) {
    const LitRef<CLitIModifier> modifier = group.MakePvsModifier();
    // There may be no modifier, and its property may not be a string. Both count as having no
    // file.
    const auto* const path =
        modifier ? dynamic_cast<CLitPropString*>(modifier->GetProperty()) : nullptr;
    return path && !path->GetValue().isEmpty();
}

} // namespace

QIcon GetTreeIcon(const char* name, bool loaded) {
    // GetNamedIcon takes the opposite flag, true for what isn't loaded.
    return GetNamedIcon(QStringLiteral("tree/") + QLatin1String(name), !loaded);
}

QIcon GetObjectIcon(CLitKAssyGroup& group) {
    // Comes before the test for an actor, so that a dummy gets its own icon whatever else it is.
    if (dynamic_cast<CLitDummy*>(&group)) return GetTreeIcon("dummy");
    const CLitActor* const actor = group.AsActor();
    if (!actor) return GetTreeIcon("assembly");
    // A lock hides what the actor is: a locked light shows "part-locked", not a light.
    if (!actor->IsUpdateEnabled()) return GetTreeIcon("part-locked");
    if (actor->IsLight()) return GetIconOfChoice(*actor, u"Light.Type", LIGHT_ICONS);
    if (actor->IsPmi()) return GetIconOfChoice(*actor, u"ActorComposite.PmiType", PMI_ICONS);
    if (actor->IsSpecialActor()) {
        const QString className = actor->GetClassName();
        // The names must match in full, so a derived class needs an entry of its own. Without a
        // match the search goes on with the kinds.
        for (const auto& [name, icon] : CLASS_ICONS)
            if (className == name) return icon.Get();
    }
    // The place in the table decides between several kinds. An actor that is both a path and a
    // polyline gets "path", which comes first.
    for (const auto& [kinds, icon] : KIND_ICONS)
        if (actor->HasKind(kinds)) return icon.Get();
    return GetPartIcon(*actor);
}

bool IsCADPartOrProduct(const CLitKAssyGroup& group) {
    return group.GetNodeType() == NODE_TYPE_PART || group.GetNodeType() == NODE_TYPE_PRODUCT;
}

QIcon GetNodeTypeIcon(const CLitKAssyGroup& group) {
    switch (group.GetNodeType()) {
    case NODE_TYPE_PART:
        return GetTreeIcon("cad-part");
    case NODE_TYPE_PRODUCT:
        return GetTreeIcon("cad-product");
    // Node types other than part and product are shown as plain assemblies.
    default:
        return GetTreeIcon("assembly");
    }
}

QIcon GetAssemblyNodeIcon(CLitKAssyGroup& group) {
    // Tested before the viewer file, so dummies and axes don't turn into "external" when they have
    // one.
    if (dynamic_cast<CLitDummy*>(&group) || group.IsAxis()) return GetObjectIcon(group);
    // Takes precedence over the icons for actors, the root and views below.
    if (HasViewerFile(group)) return GetTreeIcon("external");
    if (const CLitActor* const actor = group.AsActor()) {
        // A locked actor, or one with neither children nor a link, has nothing to show about its
        // structure, so its own icon is used.
        if (!actor->IsUpdateEnabled() || (!actor->HasChildren() && !actor->IsLinked()))
            return GetObjectIcon(group);
        const char* const linked = actor->HasChildren() ? "parts-linked" : "part-linked";
        // With children and a link this gives "parts-linked", with a link alone "part-linked", and
        // with children alone "parts".
        return GetTreeIcon(actor->IsLinked() ? linked : "parts", HasItsGeometry(*actor));
    }
    if (group.AsRoot()) return GetTreeIcon("root");
    if (group.IsCADView()) return GetTreeIcon("view");

    const bool hasFile = !group.GetInstanceOfPath().isEmpty();
    // Every type but a part takes the product's icon, including types that are neither.
    const char* const file = group.GetNodeType() == NODE_TYPE_PART ? "part-file" : "product-file";
    // A file that isn't loaded outweighs a link. A linked product gets "product-file" in its
    // unloaded form until the file has come, and "assembly-linked" afterwards.
    if (hasFile && !group.IsInstanceLoaded()) return GetTreeIcon(file, false);
    // The lock is shown only for nodes without a file.
    if (!hasFile && !group.IsUpdateEnabled()) return GetTreeIcon("assembly-locked");
    if (group.IsLinked()) return GetTreeIcon("assembly-linked");
    return hasFile ? GetTreeIcon(file) : GetNodeTypeIcon(group);
}

QIcon GetSelectionGroupIcon(const CLitSelection& group) {
    // Hot spots are recognised first, so they don't end up with the icon for ordinary sets.
    if (dynamic_cast<const CLitIHotSpot*>(&group)) return GetTreeIcon("hot-spot");
    const auto* const family = dynamic_cast<const CLitFamily*>(&group);
    // The kind is an index into FAMILY_ICONS, so it is used only if it is known. The table must
    // follow the order of LitFamilyKind: too few entries won't compile, as TreeIconName has no
    // default constructor, but two entries in the wrong order go unnoticed.
    return family && family->HasKnownKind() ? FAMILY_ICONS[family->GetKind()].Get()
                                            : GetTreeIcon("selection-set");
}

/*
 * Builds a document from a part or an assembly of the CAD program and writes it. The exports first
 * fill the tree under the scene's root: they take the tolerances from the model's box, convert the
 * bodies and note which node each component became. Then the nodes are named after the export that
 * is about to be replaced, so that references to them still hold, and only then are the files
 * written. The task carries options, box and exploded view from step to step, and the list of
 * converted components must last until the naming is done.
 */
#include "Products/cadhost/conversion/LitBkToVrk.h"

#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/geometry/LitNewId.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/storage/io/LitIO.h"
#include "engine/views/LitView.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/services/LitDigest.h"
#include "platform/Texts.h"
#include "platform/Xml.h"
#include "Products/cadhost/conversion/LitBodyConverter.h"
#include "Products/cadhost/conversion/LitFormerExport.h"
#include "Products/cadhost/conversion/LitMassProperties.h"
#include "Products/cadhost/conversion/LitNodeProperties.h"
#include "Products/cadhost/conversion/LitTrellanePart.h"
#include "Products/cadhost/LitSmartVornic.h"
#include "sgl/io/LitDBRoot.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <cmath>
#include <set>
#include <utility>

using namespace platform::cad;

namespace {

enum ExportText : int { TEXT_EXPORTING = 77700, TEXT_EXPLODED_VIEW = 77701 };

// As the tolerances have always been computed, with a short pi.
double ToRadians(double degrees) { return degrees * 3.1415 / 180; }

constexpr std::int32_t PART = 1, PRODUCT = 2;
// Sets the type and then stores it as a property of the node. Components that are neither part nor
// assembly files get 0, and so do bodies count as nodes of type 0 when new ones are named.
void StoreNodeType(CLitKAssyGroup& node, std::int32_t type) {
    node.StoreNodeType(type);
    StoreProperty(node, u"Assy.NodeType");
}

// Goes down the tree and ends at nodes that aren't groups of this kind.
void StoreLocations(CLitAssyNode& node) {
    CLitKAssyGroup* const group = node.AsKGroup();
    if (!group) return;
    StoreProperty(*group, u"Actor.Location");
    for (CLitAssyNode& child : group->GetChildren())
        StoreLocations(child);
}

/// Other documents know a node by the names on the way to it, which differ when it has been moved
/// to another group.
void StoreFormerPaths(const std::vector<CLitAssyNode*>& nodes, const LitFormerNodes& known,
                      CLitObjGlobalServer& server) {
    for (CLitAssyNode* const node : nodes) {
        const auto same = known.find(node);
        if (same == known.end()) continue;
        const QString& path = same->second.m_path;
        // The former paths are kept as one text with # between them.
        QStringList paths = same->second.m_formerPaths.split(u'#', Qt::SkipEmptyParts);
        // What led to its group leads on to the node.
        const auto group = known.find(node->GetParent());
        const QString way =
            group == known.end() ? node->GetIdent() : group->second.m_path + u'.' + node->GetName();
        // If the group was known as A.B and the node is now called C, the way is A.B.C. A node
        // once known as A.X.C gets that path put in front, while one known as A.B.C needs no
        // entry, as its group's paths lead to it.
        if (path != way) paths.prepend(path);
        // The present identifier is no former one. Of duplicates the first stays, so a path put in
        // front keeps its place.
        paths.removeAll(node->GetIdent());
        paths.removeDuplicates();
        server.AddFormerPaths(*node, paths);
    }
}

/// Of equal names in several groups each has a mark of its group, which no other part changes.
QString MarkName(const QString& name, const CLitAssyGroup& group) {
    constexpr qsizetype MARK_LENGTH = 8;
    // The first eight hexadecimal digits of the digest depend on the group's identifier alone, so
    // the next export gives the same mark as long as the group keeps it.
    return name + u'_' + MD5HexString(group.GetIdent()).left(MARK_LENGTH);
}

sglMatrixd ToMatrix(const Transform& t) {
    const double scale = t[12];
    // The nine numbers of the rotation are multiplied by the scale, the shift in 9 to 11 is not.
    // The matrix is stored by columns, with the shift in elements 12 to 14.
    return {{t[0] * scale, t[1] * scale, t[2] * scale, 0, t[3] * scale, t[4] * scale, t[5] * scale,
             0, t[6] * scale, t[7] * scale, t[8] * scale, 0, t[9], t[10], t[11], 1}};
}

// Of a matrix whose last row is that of the identity; itself without an inverse.
sglMatrixd InvertPlacement(const sglMatrixd& matrix) {
    const sglVec3d x = matrix.column(0), y = matrix.column(1), z = matrix.column(2);
    const double determinant = x.dot(y.cross(z));
    if (determinant == 0) return matrix;
    // The rows of the inverse are cross products of the columns over the determinant. With a plain
    // scale of 2 the determinant is 8, y cross z is (4, 0, 0), and the first row becomes (0.5, 0,
    // 0).
    const sglVec3d rows[] = {y.cross(z) / determinant, z.cross(x) / determinant,
                             x.cross(y) / determinant};
    sglMatrixd inverse;
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column)
            inverse[4 * column + row] = rows[row][column];
        // Undoes the shift after the rotation: the inverse's shift is the negative of its rows
        // applied to the old one.
        inverse[12 + row] = -rows[row].dot(matrix.column(3));
    }
    return inverse;
}

// In the coordinates of the component above, in millimetres.
CLitFrame GetLocalFrame(const Component& component) {
    CLitFrame frame;
    const auto placement = component.transform();
    if (!placement) return frame;
    sglMatrixd matrix = ToMatrix(*placement);
    const Component* const parent = component.parent();
    // Both placements are in the same outer coordinates, so the inverse of the parent's takes its
    // share away. A parent at x = 1 m and a component at 1.5 m leave 0.5 m, which becomes 500 mm
    // below. Without a placement of the parent the component's own is used as it is.
    if (const auto above = parent ? parent->transform() : std::nullopt)
        matrix = InvertPlacement(ToMatrix(*above)) * matrix;
    // Only the shift is a length; rotation and scale have no unit.
    matrix.setColumn(3, matrix.column(3) * MILLIMETRES_PER_METRE);
    frame.SetMatrix(sglMatrixf(matrix));
    return frame;
}

LitPartMode GetPartMode(const LitBkOptions& options) {
    // One actor for the whole part wins over the choice between bodies and faces.
    if (options.m_bMergeFileInOneActor) return LitPartMode::ONE_ACTOR;
    return options.m_bImportAsBodies ? LitPartMode::ACTOR_PER_BODY : LitPartMode::ACTOR_PER_FACE;
}

} // namespace

CLitBkToVrk::CLitBkToVrk(const QString& documentName)
    : m_core(new CLitSmartVornic), m_documentName(documentName) {
    m_task.m_location = documentName;
    m_core->PrepareHeadless();
    m_geometry = std::make_unique<LitSharedGeometry>(*m_core);
}

// Members are destroyed in reverse order of declaration, so m_task outlives m_core. Its view has
// to be let go here, while the core still exists.
CLitBkToVrk::~CLitBkToVrk() {
    m_task.ShowStatus({});
    // Before the core, which it knows.
    m_task.m_explodedView = nullptr;
}

bool CLitBkToVrk::ExportPart(const QString& path, const Part* part) {
    CLitKAssyRoot* const root = m_core->GetSceneManager()->GetAssyRoot();
    // Each step runs only if the one before it succeeded, so a tree that can't be built never
    // reaches the writer.
    return part && root && BuildPartTree(*part, *root) && Write(path, *root);
}

bool CLitBkToVrk::ExportAssembly(const QString& path, const Configuration* configuration) {
    CLitKAssyRoot* const root = m_core->GetSceneManager()->GetAssyRoot();
    return configuration && root && BuildAssemblyTree(*configuration, *root) && Write(path, *root);
}

bool CLitBkToVrk::Write(const QString& path, CLitKAssyRoot& root) {
    // Has to come before the writing, because it reads the former export at the target that
    // WriteFiles then replaces.
    const platform::XmlDocument removed = FinishTree(root, path);
    CLitBkDocumentWriter writer(*m_core, m_task);
    const std::unique_ptr<CLitDBRoot> document = writer.WriteDocument(root);
    if (removed.documentElement().firstChild())
        document->m_pDocument->documentElement().appendCopy(removed.documentElement());
    return writer.WriteFiles(path, *document);
}

// Works in passes over the whole tree: names from the CAD program first, then the match with the
// former export, then identifiers, and last the former paths, which are put together from the
// finished names.
platform::XmlDocument CLitBkToVrk::Identify(CLitKAssyRoot& root, const LitFormerExport& former) {
    std::vector<CLitAssyNode*> nodes;
    root.CollectNodes(nodes);
    nodes.erase(nodes.begin()); // the root itself
    for (CLitAssyNode* const node : nodes)
        node->SetName(node->GetDisplayName());
    // The number of an instance stays with it, whatever else comes and goes in the assembly.
    for (const auto& [component, node] : m_converted)
        node->SetName(component->ownName());

    const std::int32_t type = m_task.m_options.m_nIdentifierType;
    // The mode is shared by all users of CLitIO, so the former value is put back on every return.
    const QScopedValueRollback mode(CLitIO::IdentifierMode(), type);
    const LitFoundNodes found = former.FindNodes(root);
    const LitFormerNodes& known = found.m_nodes;
    CLitIO::IdentifierTable used = found.ListIdentifiers();
    // Nodes of several groups may have had one, and be in one group now.
    std::set<std::pair<const CLitAssyGroup*, QString>> taken;
    for (CLitAssyNode* const node : nodes) {
        // The pair is entered only when the first two conditions hold, so a divided node claims
        // nothing. If two nodes now in one group were both known as Bolt, the first keeps the
        // identifier and the second is named like a new node. In different groups both may keep
        // it.
        if (const auto same = known.find(node);
            same != known.end() && !same->second.m_bDivided &&
            taken.emplace(node->GetParent(), same->second.m_identifier).second) {
            node->SetName(same->second.m_identifier);
            continue;
        }
        // Identifiers without documents in mind are simply new ones and need no table of those in
        // use.
        if (type == 0) {
            node->SetName(NewIdString());
            continue;
        }
        // A view finds what stood at the top by its name alone: no other node may have that.
        const CLitAssyGroup* const group = node->GetParent();
        if (group != &root) node->SetName(MarkName(node->GetName(), *group));
        // The table starts with the identifiers of the former export and goes on to NameNewBodies,
        // so new names are chosen with the old ones in view.
        CLitSceneManager::AssignIdents(node, false, used);
    }
    StoreFormerPaths(nodes, known, *m_core->GetObjGlobalServer());
    if (type == 0) return found.NameGroups();
    // A node without a parent was the top group, whose place the root has taken.
    for (const auto& [component, node] : m_converted)
        if (node->GetParent()) NameNewBodies(*node, component->commonName(), found, used);
    // A part exported by itself has no converted components; its bodies may stand directly under
    // the root.
    if (const Part* const part = m_task.m_pDocument ? m_task.m_pDocument->asPart() : nullptr)
        NameNewBodies(root, part->commonName(), found, used);
    return found.NameGroups();
}

void CLitBkToVrk::NameNewBodies(CLitAssyGroup& part, const QString& name,
                                const LitFoundNodes& found, CLitIO::IdentifierTable& used) const {
    std::vector<CLitAssyNode*> added;
    const LitFormerNode* former = nullptr;
    int count = 0;
    for (CLitAssyNode& child : part.GetChildren()) {
        // Actors of another type are components of their own, not bodies of this part.
        if (!child.IsActor() || child.AsKGroup()->GetNodeType() != 0) continue;
        ++count;
        const auto same = found.m_nodes.find(&child);
        if (same == found.m_nodes.end())
            added.push_back(&child);
        else if (!former)
            former = &same->second;
    }
    // With one body, or none that is new, there is nothing to hand on.
    if (count < 2 || added.empty()) return;
    QStringList paths;
    // If a part with one known body gets a second, the new one takes over the former paths of the
    // first, except those for annotations. If no body is known, the new ones get the path that an
    // only body would have had: directly the part's name at the root, else the part's identifier,
    // a dot and the marked name.
    if (former) {
        paths = former->m_formerPaths.split(u'#', Qt::SkipEmptyParts);
        paths.removeIf([](const QString& path) { return path.endsWith(LIT_FOR_ANNOTATIONS); });
    } else if (!name.isEmpty()) {
        // An only one is called after the part.
        paths << (part.AsRoot() ? QString() : part.GetIdent() + u'.') +
                     CLitIO::BuildNodeIdentifier(part.AsRoot() ? name : MarkName(name, part), used,
                                                 CLitIO::LIT_IDENT_ACTOR);
    }
    for (CLitAssyNode* const body : added)
        m_core->GetObjGlobalServer()->AddFormerPaths(*body, paths);
}

// The order matters: identifying needs the converted components, and the locations are stored once
// the changes of the whole tree have been published.
platform::XmlDocument CLitBkToVrk::FinishTree(CLitKAssyRoot& root, const QString& path) {
    const LitFormerExport former(CLitBkDocumentWriter::GetTarget(path), m_task.m_password);
    former.TakeHistory(*m_core->GetIOManager());
    const platform::XmlDocument removed = Identify(root, former);
    // A view that the former export had under the same display name hands on its name.
    if (CLitView* const exploded = m_task.m_explodedView.get())
        if (const QString known = former.FindView(exploded->GetDisplayName()); !known.isEmpty())
            exploded->SetName(known);
    // Not before this point, as the exploded view and the naming both go through the list.
    m_converted.clear();
    root.SetDirty(LIT_NODE_ALL);
    root.PublishChanges();
    StoreLocations(root);
    return removed;
}

void CLitBkToVrk::UseBox(const std::optional<Box>& box) {
    // Without an answer the box that the task already holds is used.
    if (box) m_task.m_box = *box;
    const Box& b = m_task.m_box;
    // The first three numbers are one corner and the last three the opposite one, in metres. Sides
    // of 0.3, 0.4 and 0 give a diagonal of 0.5 m, passed on as 500 mm.
    SetTolerances(std::hypot(b[3] - b[0], b[4] - b[1], b[5] - b[2]) * MILLIMETRES_PER_METRE);
    // Made after the tolerances, which it is given. No body can be converted before this.
    m_bodies =
        std::make_unique<LitBodyConverter>(m_task.m_options, m_fChordTolerance, m_fAngleTolerance);
}

void CLitBkToVrk::SetTolerances(double diagonal) {
    LitBkOptions& options = m_task.m_options;
    constexpr double USUAL_ANGLE = 20;
    if (options.m_nRefinementType != 0) {
        // Without a usable chordal error the chord tolerance keeps its value, 0.1 at the start,
        // and the option in the task itself is changed to 100.
        if (options.m_bSetChordalError && options.m_fChordalErrorValue > 0)
            m_fChordTolerance = options.m_fChordalErrorValue;
        else
            options.m_fChordalErrorValue = 100;
        // An angle that is switched off or not above 0 gives way to the usual 20 degrees, about
        // 0.349 radians.
        const bool byAngle = options.m_bSetNormalDeviation && options.m_fNormalDeviationValue > 0;
        m_fAngleTolerance = ToRadians(byAngle ? options.m_fNormalDeviationValue : USUAL_ANGLE);
        return;
    }
    const double coarseness = 1 - double(options.m_fRefinement);
    if (options.m_nRelativeRefinementFunction == 0) {
        // At a refinement of 0.5 the factor is 0.004 * 0.0625 + 0.00005 = 0.0003, so a diagonal of
        // 500 mm gives 0.15 mm. The constant keeps the tolerance above 0 at the finest setting,
        // where it is 0.025 mm.
        m_fChordTolerance = (0.004 * std::pow(coarseness, 4) + 0.00005) * diagonal;
        m_fAngleTolerance = ToRadians(USUAL_ANGLE);
    } else {
        // The chord is allowed a tenth of the diagonal, which leaves the accuracy mainly to the
        // angle. A refinement of 0.5 gives 60 * 0.25 = 15 degrees; from about 0.71 upwards the
        // limit of 5 degrees holds.
        m_fChordTolerance = diagonal / 10;
        m_fAngleTolerance = ToRadians(std::max(float(60 * coarseness * coarseness), 5.0f));
    }
}

bool CLitBkToVrk::BuildPartTree(const Part& part, CLitKAssyRoot& root) {
    const auto bodies = part.bodies(!m_task.m_options.m_bImportNoShow);
    // No answer ends the export. An empty list doesn't: the document may then be written without a
    // node for the part.
    if (!bodies) return false;
    UseBox(part.box());
    Document* const document = m_task.m_pDocument;
    const Material material =
        GetKnownMaterial(document ? document->material() : std::nullopt).value_or(Material());
    LitRef<CLitKAssyGroup> node = BuildBodies(*bodies, material, m_documentName);
    if (node) {
        AddMetaProperties(nullptr, *node);
        // The node that stands for the part must be a group, so a single actor gets one of the
        // same name around it. The custom properties were added before and stay with the actor.
        if (node->IsActor()) {
            const auto group = LitMake<CLitKAssyGroup>(m_core.get());
            NameNode(*group, node->GetDisplayName());
            group->AddChild(node.get());
            node = group;
        }
        StoreNodeType(*node, PART);
        root.AddChild(node.get());
    }
    CreateMetaProperties();
    CLitSceneManager::CollapseSingleTopGroup(&root);
    return true;
}

bool CLitBkToVrk::BuildAssemblyTree(const Configuration& configuration, CLitKAssyRoot& root) {
    const Component* const top = configuration.rootComponent();
    if (!top) return false;
    Assembly* const assembly = m_task.m_pDocument ? m_task.m_pDocument->asAssembly() : nullptr;
    // Placements and box are to be those of the assembled state, so this comes before either is
    // asked for.
    if (assembly) assembly->showExploded(false);
    UseBox(assembly ? assembly->box() : std::nullopt);
    TraverseComponent(*top, root, 0);
    CreateMetaProperties();
    CLitSceneManager::CollapseSingleTopGroup(&root);
    // Comes after the collapse, because the view has to refer to the root where that has replaced
    // the top group. The assembly is left unexploded again.
    if (assembly && assembly->showExploded(true)) {
        CreateExplodedView(root);
        assembly->showExploded(false);
    }
    return true;
}

void CLitBkToVrk::CreateExplodedView(CLitKAssyRoot& root) {
    const auto view = LitMake<CLitView>(m_core.get(), CLitView::LIT_VIEW);
    view->SetDisplayName(platform::text(TEXT_EXPLODED_VIEW));
    // The view moves nodes and fits the picture to them, but leaves their visibility alone.
    view->m_applied.m_bVisibility = false;
    view->m_applied.m_nProperties = 2;
    view->m_applied.m_bLocation = true;
    view->m_applied.m_bZoomFitAll = true;
    for (const auto& [component, converted] : m_converted) {
        // The root has taken the place of the top component.
        CLitKAssyGroup& node = converted->GetParent() ? *converted : root;
        // The program now shows the exploded state, so the same function answers the new place.
        // Nodes that haven't moved get no entry in the view.
        const CLitFrame exploded = GetLocalFrame(*component);
        if (exploded.IsNear(node.GetLocalLocation().GetFrame())) continue;
        CLitLocation location;
        location.SetFrame(exploded, false);
        const auto property = LitMake<CLitPropLocation>(u"Actor.Location");
        property->SetValue(location);
        view->GetPropertyMap().SetProperty(&node, property);
    }
    m_task.m_explodedView = view.get();
}

bool CLitBkToVrk::IsOrdinary(const Component& component) const {
    constexpr int FIRST_WITH_INTERNAL_COMPONENTS = 16;
    // Older revisions are never asked, and a component that gives no answer counts as ordinary.
    return m_task.m_nHostMajorRevision < FIRST_WITH_INTERNAL_COMPONENTS ||
           !component.isInternal().value_or(false);
}

void CLitBkToVrk::TraverseComponent(const Component& component, CLitAssyGroup& parent,
                                    std::uint32_t index) {
    // A component that doesn't tell its state is treated as resolved. A suppressed one gets no
    // node, though the caller has already used up its index.
    const std::int32_t state = component.state().value_or(Component::Resolved);
    if (state == Component::Suppressed) return;
    const LitBkOptions& options = m_task.m_options;
    const bool isTop = parent.AsRoot();
    const bool isOrdinary = !isTop && IsOrdinary(component);
    // The top component is never ordinary, so it is always converted and can't become a reference.
    const bool isShattered = options.m_bFullyShattered && isOrdinary;
    const QString modelPath = component.modelPath();
    const QString instance = isTop ? m_documentName : component.ownName();
    // Only ordinary ones are numbered.
    const QString unnumbered = isOrdinary ? CutInstanceNumber(instance) : instance;
    const QString& name = options.m_bNodeInstanceName ? instance : unnumbered;
    m_task.ShowStatus(platform::text(TEXT_EXPORTING, {isTop ? name : component.name()}));

    LitRef<CLitKAssyGroup> node;
    // The bodies are named without the number of the instance, whatever the option says about the
    // node. A component that yields no bodies still gets an empty group for its children.
    if (!isShattered) node = BuildPart(component, state, unnumbered);
    if (!node) node = LitMake<CLitKAssyGroup>(m_core.get());
    if (isShattered) SetShatteredReference(modelPath, *node);
    NameNode(*node, name);
    node->SetLocalFrame(GetLocalFrame(component));
    parent.AddChild(node.get());
    // The pointer must stay valid until FinishTree clears the list.
    m_converted.push_back({&component, node});

    AddMetaProperties(isTop ? nullptr : &component, *node);
    SetNodeColors(component, isTop, *node);
    const QString extension = CLitIO::GetExtension(modelPath).toLower();
    StoreNodeType(*node, extension == u"blkasm" ? PRODUCT : extension == u"blkprt" ? PART : 0);
    SetTreeOrder(*node, index);
    // Any answer but 1 makes the node invisible.
    if (component.visibility() != 1) node->SetVisibilityState(LIT_INVISIBLE, false);
    // The children of a reference belong to the document that it names.
    if (!isShattered) TraverseChildren(component, isTop, *node);
}

void CLitBkToVrk::TraverseChildren(const Component& component, bool isTop, CLitAssyGroup& node) {
    std::vector<const Feature*> features = component.features();
    // The top component may list no features of its own; those of the exported document then stand
    // in.
    if (features.empty() && isTop && m_task.m_pDocument) features = m_task.m_pDocument->features();
    std::uint32_t index = 0;
    for (const Feature* const feature : features) {
        const Component* const child = feature->component();
        // The index counts the children that are passed on, in the order of the features. Hidden
        // ones that are left out take none.
        if (child && (m_task.m_options.m_bImportNoShow || !child->isHidden()))
            TraverseComponent(*child, node, index++);
    }
}

LitRef<CLitKAssyGroup> CLitBkToVrk::BuildPart(const Component& component, std::int32_t state,
                                              const QString& name) {
    const auto bodies = component.bodies();
    if (!bodies) return {};
    Material material;
    // Lightweight components take their material from the component and don't ask for a model
    // document. Each step keeps the material before it if it finds none, so that of the part wins
    // over the component's, and a default one remains if both are unknown.
    if (state == Component::Lightweight || state == Component::FullyLightweight) {
        if (bodies->empty()) return {};
        material = GetKnownMaterial(component.material()).value_or(material);
        material =
            GetKnownMaterial(component.material(MaterialOption::Part, {})).value_or(material);
    } else {
        const Document* const document = component.modelDocument();
        if (!document) return {};
        material = GetKnownMaterial(document->material()).value_or(material);
    }
    return BuildBodies(*bodies, material, name);
}

LitRef<CLitKAssyGroup> CLitBkToVrk::BuildBodies(const std::vector<const Body*>& bodies,
                                                const Material& material, const QString& name) {
    CLitTrellanePart part(GetPartMode(m_task.m_options), name);
    // The position in the list goes along as the number of the body.
    for (std::size_t i = 0; i < bodies.size(); ++i)
        part.AddBody(std::uint32_t(i), *bodies[i], m_bodies->Convert(*bodies[i], material));
    return part.BuildNode(*m_core, *m_geometry);
}

void CLitBkToVrk::SetShatteredReference(const QString& modelPath, CLitAssyGroup& group) const {
    if (modelPath.isEmpty()) return;
    QString reference;
    if (m_task.m_options.m_bSaveInSameFolder) {
        reference = CLitURI(modelPath).MakeRelative(CLitURI(m_task.m_location));
        // Where no relative path can be made, the full one is used.
        if (reference.isEmpty()) reference = modelPath;
    } else {
        reference = CLitIO::GetFileName(modelPath);
    }
    // The extension becomes part of the name: gear.blkprt leads to gear_blkprt.vrkXml, so a part
    // and an assembly of the same name refer to different documents.
    if (const qsizetype dot = reference.lastIndexOf(u'.'); dot >= 0) reference[dot] = u'_';
    group.SetInstance(reference + QStringLiteral(".vrkXml"), {}, false, false);
}

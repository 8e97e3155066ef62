/*
 * Builds a tree of about 100,000 nodes, moves its last product further along x at each run, and
 * then asks for the bounds and the place of a part as a picture would. The floor does the bare
 * arithmetic for the nodes collected from that product: one matrix product and two box extensions
 * each. It reads the place that the last move set, so both sides work towards the same position.
 */
#include "benchmarks/support/Bench.h"

#include "benchmarks/engine/GeneratedDocument.h"

#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/viewport/LitViewportManager.h"
#include "sgl/geosets/sglTriangleSet.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglTransform.h"

#include <cstdio>
#include <cstdlib>
#include <memory>

namespace {

// Each call makes a new geode, so no two parts share geometry. The corner at (0, 1, 1) tilts the
// triangle, which gives its box an extent along all three axes.
sglRef<sglGeode> makeGeode() {
    const auto triangle = sglMake<sglTriangleSet>();
    triangle->setNumPrimitives(1);
    triangle->setVertices(
        sglMake<sglDeleteableDataPtr<sglVec3f>>(new sglVec3f[3]{{0, 0, 0}, {1, 0, 0}, {0, 1, 1}}));
    const auto geode = sglMake<sglGeode>();
    geode->addGeometry(triangle.get());
    return geode;
}

/// A document of 100,000 nodes: ten products, each of a hundred assemblies of 99 parts.
struct Document {
    Document() {
        std::vector<CLitAssyNode*> products;
        for (int product = 0; product < 10; ++product) {
            // Overwritten in each round, so the last product is the one that moves.
            m_product = add<CLitKAssyGroup>(*m_scene.GetAssyRoot(), product);
            products.push_back(m_product);
            for (int group = 0; group < 100; ++group) {
                CLitKAssyGroup* const assembly = add<CLitKAssyGroup>(*m_product, group);
                for (int part = 0; part < 99; ++part)
                    add<CLitActorMesh>(*assembly, part)->SetGeode(makeGeode().get());
            }
        }
        LitActorList actors;
        m_scene.TakeIn(products, actors);
        // The check in look needs this part to lie below m_product, which is why both are the last
        // of their kind.
        m_lastPart = actors.back();
    }

    template <class Group>
    Group* add(CLitAssyGroup& parent, int number) {
        const auto group = LitMake<Group>(m_core.get());
        group->SetName(QString::number(number));
        parent.AddChild(group.get());
        // The two axes are perpendicular and of unit length: 0.36 + 0.64 = 1 and -0.48 + 0.48 = 0.
        // Each level thus adds a real rotation to its offset, and the matrices down the tree
        // aren't mere translations.
        group->SetLocalFrame(CLitFrame({float(number), 1, 2}, {0.6f, 0.8f, 0}, {-0.8f, 0.6f, 0}));
        // The local reference ends here, so the pointer is good as long as the parent keeps its
        // child.
        return group.get();
    }

    void move() {
        CLitFrame frame;
        // The place grows from run to run, 1000, 2000 and so on, so that each move changes
        // something and a result left from the run before can be told apart.
        frame.SetOrigin({m_fPlace += 1000, 0, 0});
        CLitLocation location;
        location.SetFrame(frame, true);
        const auto property = LitMake<CLitPropLocation>(u"Actor.Location");
        property->SetValue(location);
        m_product->SetLocation(property.get());
        // The update that comes before each picture.
        m_scene.GetSceneRoot();
    }

    /// Asks what a picture asks.
    void look() {
        const sglSphereBound<float> sphere = m_scene.GetSceneRoot()->getBound();
        const CLitBBox box = m_core->GetViewportManager()->GetVisibleBox();
        const sglVec3f part = m_lastPart->GetWorldFrame().GetOrigin();
        // A part lies less than 200 from its product's origin: at most about 99 to its assembly
        // and 98 from there. After a move to 2000 its x is therefore above 1500, while a part left
        // behind at 1000 would stay below that and end the program. The box and the sphere must
        // enclose the part as well.
        if (part.x > m_fPlace - 500 && box.Contains(part) &&
            sphere.center.distance(part) <= sphere.radius)
            return;
        std::fputs("the parts haven't followed their product\n", stderr);
        std::exit(1);
    }

    LitRef<CLitVornic> m_core = bench::makeCore();
    // Must stay below m_core, from which it is initialized.
    CLitSceneManager& m_scene = *m_core->GetSceneManager();
    CLitKAssyGroup* m_product = nullptr;
    CLitActor* m_lastPart = nullptr;
    float m_fPlace = 0;
};

/// One product moves, and everything in it follows: in the tree, in the scene graph, for the
/// document's observers, and in the box around the scene, which the next picture asks for.
const bench::Benchmark move("assembly.move", 10, [] {
    struct Data {
        Document m_document;
        std::vector<sglMatrixf> m_local, m_world;
        std::vector<CLitBBox> m_boxes; // in the product
        CLitBBox m_box;
    };
    const auto data = std::make_shared<Data>();
    std::vector<CLitAssyNode*> nodes;
    data->m_document.m_product->CollectNodes(nodes);
    // Read before the first move. Taking this origin out of the world boxes leaves offsets that
    // the floor can put anywhere by adding the new place.
    const sglVec3f product = data->m_document.m_product->GetWorldFrame().GetOrigin();
    for (CLitAssyNode* node : nodes) {
        data->m_local.push_back(node->AsKGroup()->GetLocalFrame().GetMatrix());
        const CLitBBox box = node->AsKGroup()->GetWorldBound();
        data->m_boxes.emplace_back(box.min - product, box.max - product);
    }
    // Gives the array its full size, so that the floor overwrites matrices and doesn't allocate.
    data->m_world = data->m_local;

    return bench::Comparison{[data] {
                                 data->m_document.move();
                                 data->m_document.look();
                             },
                             [data] {
                                 const sglVec3f place(data->m_document.m_fPlace, 0, 0);
                                 const auto above = sglMatrixf::translation(place);
                                 // Starts from an empty box; otherwise it would go on enclosing
                                 // the places of earlier runs.
                                 data->m_box = CLitBBox();
                                 for (std::size_t i = 0; i < data->m_local.size(); ++i) {
                                     data->m_world[i] = above * data->m_local[i];
                                     data->m_box.ExtendBy(data->m_boxes[i].min + place);
                                     data->m_box.ExtendBy(data->m_boxes[i].max + place);
                                 }
                             }};
});

} // namespace

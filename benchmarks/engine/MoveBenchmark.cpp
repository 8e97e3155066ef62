#include "benchmarks/support/Bench.h"

#include <QStringList>

#include "engine/geometry/LitPropFrame.h"
#include "engine/scene/LitActor.h"
#include "sgl/sglGeode.h"
#include "sgl/sglTransform.h"
#include "tests/engine/scene/TreeFixture.h"

#include <memory>

namespace {

template <class Group, class... Args>
LitRef<Group> AddPlaced(CLitAssyGroup& parent, float x, Args... args) {
    const auto group = LitMake<Group>(args...);
    parent.AddChild(group.get());
    group->SetLocalFrame(CLitFrame({x, 1, 2}, {0.6f, 0.8f, 0}, {-0.8f, 0.6f, 0}));
    return group;
}

/// 100,000 nodes in ten products; one product moves, and everything in it follows, in the scene
/// graph too.
const bench::Benchmark move("assembly.move", 10, [] {
    struct Data {
        LitRef<PlainRoot> m_root = LitMake<PlainRoot>();
        sglRef<sglTransform<float>> m_scene = sglMake<sglTransform<float>>();
        LitRef<CLitKAssyGroup> m_product;
        float m_fPlace = 0;
        std::vector<sglMatrixf> m_local, m_world;
    };
    const auto data = std::make_shared<Data>();
    for (int product = 0; product < 10; ++product) {
        data->m_product = AddPlaced<CLitKAssyGroup>(*data->m_root, float(product), nullptr);
        for (int group = 0; group < 100; ++group) {
            const auto assembly =
                AddPlaced<CLitKAssyGroup>(*data->m_product, float(group), nullptr);
            for (int part = 0; part < 99; ++part) {
                const auto actor = AddPlaced<CLitActor>(*assembly, float(part), nullptr);
                const auto place = sglMake<sglTransform<float>>();
                const auto geode = sglMake<sglGeode>();
                place->addChild(geode.get());
                data->m_scene->addChild(place.get());
                actor->SetGeode(geode.get());
            }
        }
    }
    data->m_root->PublishChanges();
    data->m_scene->getBound();
    std::vector<CLitAssyNode*> nodes;
    data->m_product->CollectNodes(nodes);
    for (CLitAssyNode* node : nodes)
        data->m_local.push_back(node->AsKGroup()->GetLocalFrame().GetMatrix());
    data->m_world = data->m_local;

    return bench::Comparison{[data] {
                                 CLitLocation location;
                                 CLitFrame frame;
                                 frame.SetOrigin({data->m_fPlace += 1, 0, 0});
                                 location.SetFrame(frame, true);
                                 const auto property = LitMake<CLitPropLocation>(u"Actor.Location");
                                 property->SetValue(location);
                                 data->m_product->SetLocation(property.get());
                                 data->m_root->PublishChanges();
                             },
                             [data] {
                                 const auto above = sglMatrixf::translation({data->m_fPlace, 0, 0});
                                 for (std::size_t i = 0; i < data->m_local.size(); ++i)
                                     data->m_world[i] = above * data->m_local[i];
                             }};
});

} // namespace

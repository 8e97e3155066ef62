#include "benchmarks/support/Bench.h"

#include <QStringList>

#include "engine/geometry/LitPropFrame.h"
#include "engine/scene/LitKAssyGroup.h"
#include "tests/engine/scene/TreeFixture.h"

#include <memory>

namespace {

LitRef<CLitKAssyGroup> AddPlaced(CLitAssyGroup& parent, float x) {
    const auto group = LitMake<CLitKAssyGroup>(nullptr);
    parent.AddChild(group.get());
    group->SetLocalFrame(CLitFrame({x, 1, 2}, {0.6f, 0.8f, 0}, {-0.8f, 0.6f, 0}));
    return group;
}

/// 100,000 nodes in ten products; one product moves, and everything in it follows.
const bench::Benchmark move("assembly.move", 10, [] {
    struct Data {
        LitRef<PlainRoot> m_root = LitMake<PlainRoot>();
        LitRef<CLitKAssyGroup> m_product;
        float m_fPlace = 0;
        std::vector<sglMatrixf> m_local, m_world;
    };
    const auto data = std::make_shared<Data>();
    for (int product = 0; product < 10; ++product) {
        data->m_product = AddPlaced(*data->m_root, float(product));
        for (int group = 0; group < 100; ++group) {
            const auto assembly = AddPlaced(*data->m_product, float(group));
            for (int part = 0; part < 99; ++part)
                AddPlaced(*assembly, float(part));
        }
    }
    data->m_root->PublishChanges();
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

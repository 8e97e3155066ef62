/*
 * Times identifier look-ups in the global server of a large tree against the same look-ups in a
 * plain hash map. Assembly builds the tree and registers it, and the benchmark collects its nodes,
 * fills the map and fixes the order of the queries. Both sides then run through the same
 * identifiers and must find each of them.
 */
#include "benchmarks/support/Bench.h"

#include "engine/scene/tree/LitObjGlobalServer.h"
#include "tests/engine/scene/TreeFixture.h"

#include <QHash>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <random>
#include <unordered_map>

namespace {

/// 100,000 nodes: ten products of 10,000, each in a hundred assemblies.
struct Assembly {
    Assembly() {
        // The fixed seed gives the same identifiers in each run: 64 random bits as 16 hexadecimal
        // digits, padded with zeros.
        std::mt19937_64 random(1);
        const auto name = [&random] {
            return QStringLiteral("%1").arg(random(), 16, 16, QLatin1Char('0'));
        };
        for (int product = 0; product < 10; ++product) {
            const auto top = AddGroup(*m_root, name());
            m_products.push_back(top);
            for (int group = 0; group < 100; ++group) {
                const auto assembly = AddGroup(*top, name());
                // With its 99 parts an assembly makes 100 nodes, so a hundred of them make 10,000
                // below each product.
                for (int part = 0; part < 99; ++part)
                    AddGroup(*assembly, name());
            }
        }
        m_server->PushRoot(m_root.get());
        m_root->PublishChanges();
    }

    // Declared before the server, so that it is destroyed after it: the server was given a plain
    // pointer to this root.
    LitRef<PlainRoot> m_root = LitMake<PlainRoot>();
    LitRef<CLitObjGlobalServer> m_server = LitMake<CLitObjGlobalServer>();
    std::vector<LitRef<PlainGroup>> m_products;
};

void require(bool condition) {
    if (condition) return;
    std::fputs("the benchmark found something else than it put there\n", stderr);
    std::exit(1);
}

/// 100,000 look-ups by identifier, in no particular order.
const bench::Benchmark find("assembly.find", 2, [] {
    struct Data {
        Assembly m_assembly;
        std::vector<QString> m_idents;
        std::unordered_map<QString, CLitModifiable*> m_map;
    };
    const auto data = std::make_shared<Data>();
    std::vector<CLitAssyNode*> nodes;
    for (const auto& product : data->m_assembly.m_products)
        product->CollectNodes(nodes);
    // Filling the map in one random order and asking in another keeps the floor from walking its
    // entries in the order they were allocated.
    std::shuffle(nodes.begin(), nodes.end(), std::mt19937(2));
    for (CLitAssyNode* node : nodes)
        data->m_map.emplace(node->GetIdent(), node);
    std::shuffle(nodes.begin(), nodes.end(), std::mt19937(3));
    for (CLitAssyNode* node : nodes)
        data->m_idents.push_back(node->GetIdent());

    return bench::Comparison{[data] {
                                 std::size_t found = 0;
                                 // Summing the hits and checking them also keeps the loop from
                                 // being optimised away.
                                 for (const QString& ident : data->m_idents)
                                     found += data->m_assembly.m_server->FindModifiable(ident) !=
                                              nullptr;
                                 require(found == data->m_idents.size());
                             },
                             [data] {
                                 std::size_t found = 0;
                                 for (const QString& ident : data->m_idents)
                                     found += data->m_map.find(ident) != data->m_map.end();
                                 require(found == data->m_idents.size());
                             }};
});

} // namespace

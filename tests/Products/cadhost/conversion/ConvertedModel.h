/*
 * Builds small CAD models in memory, converts them and opens the written document for a test to
 * look at. A test fills a ModelDocument, for instance with addBlock, sets options in m_task and
 * calls Convert; GetRoot, Find and GetMeshes then read from the core that Convert has loaded. They
 * need a successful Convert before them, and every further successful one puts a new core in
 * place, so nodes and meshes have to be looked up again after it.
 */
#pragma once

#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "hosts/cad/Model.h"
#include "Products/cadhost/conversion/LitBkToVrk.h"
#include "Products/cadhost/LitSmartVornic.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

using platform::cad::Component;
using platform::cad::DocumentType;
using platform::cad::Material;

/// With an opacity of 1.
inline Material paint(double red, double green, double blue) {
    return {.red = red, .green = green, .blue = blue};
}

/// Adds a block that stands on the origin, in metres.
inline ModelBody& addBlock(ModelDocument& part, double x, double y, double z) {
    using platform::cad::Tessellation;
    // The part holds its bodies by pointer, so the returned reference stays valid when more blocks
    // are added.
    ModelBody& body = *part.m_bodies.emplace_back(std::make_unique<ModelBody>());
    const double size[] = {x, y, z};
    Tessellation block;
    // Faces come in pairs for x, y and z, the one at 0 first, so a face has the index 2 * axis +
    // side: 0 is the side at x = 0, and 3 the one at the far end of y. Tests that paint single
    // faces count on this order.
    for (int axis = 0; axis < 3; ++axis)
        for (const int side : {0, 1}) {
            // Each face has four vertices of its own, 24 in all, since the normals differ where
            // faces meet.
            const auto first = std::uint32_t(block.vertices.size());
            for (const int corner : {0, 1, 2, 3}) {
                Tessellation::Vertex vertex{};
                // The next two axes in turn, so that u, v and axis are right-handed. The corners 0
                // to 3 then run (0,0), (1,0), (1,1), (0,1), anticlockwise when seen from the far
                // end of the axis.
                const int u = (axis + 1) % 3, v = (axis + 2) % 3;
                vertex.position[axis] = side * size[axis];
                vertex.position[u] = (corner == 1 || corner == 2) * size[u];
                vertex.position[v] = (corner >= 2) * size[v];
                vertex.normal[axis] = side ? 1 : -1;
                block.vertices.push_back(vertex);
            }
            // At 0 the outside is seen from the other direction, so the triangles there run the
            // other way round to agree with the normal.
            if (side)
                block.faces.push_back(
                    {{first, first + 1, first + 2}, {first, first + 2, first + 3}});
            else
                block.faces.push_back(
                    {{first, first + 2, first + 1}, {first, first + 3, first + 2}});
        }
    // Gives the body one face for each of the block's, with the same index.
    for (std::size_t face = 0; face < block.faces.size(); ++face) {
        auto& added = body.m_faces.emplace_back(std::make_unique<ModelFace>());
        added->m_strips = makeStrips(block, face);
    }
    // Mass and volume are the same number, as with a density of 1. A cube of 0.01 has the volume
    // 1e-6 and the area 6e-4.
    body.m_mass = {{x / 2, y / 2, z / 2}, x * y * z, 2 * (x * y + y * z + z * x), x * y * z};
    // Holds a copy, because the function outlives this call. Both tolerances are ignored: a block
    // has no curves to refine.
    body.m_tessellate = [block](double, double) { return block; };
    return body;
}

/// Converts models, and opens what was written.
class ConversionTest : public ::testing::Test {
protected:
    /// False when nothing was written.
    bool Convert(ModelDocument& model) {
        const QString path = m_folder.filePath(QStringLiteral("converted.vrk"));
        const auto converter = LitMake<CLitBkToVrk>(QStringLiteral("Converted"));
        converter->m_task = m_task;
        // Set in the converter's copy only; m_task keeps the test's options for the next call.
        converter->m_task.m_pDocument = &model;
        const bool isWritten = model.asPart() ? converter->ExportPart(path, &model)
                                              : converter->ExportAssembly(path, &model);
        if (!isWritten) return false;
        m_core = LitMake<CLitSmartVornic>();
        m_core->PrepareHeadless();
        m_core->GetSceneManager()->QueueModel(path);
        m_core->GetSceneManager()->UpdateScene();
        return true;
    }

    CLitKAssyRoot& GetRoot() { return *m_core->GetSceneManager()->GetAssyRoot(); }

    /// By display names from the root down; null when there is none.
    CLitKAssyGroup* Find(const QStringList& names) {
        // Goes down one level for each name and takes the first group of that name among the
        // children. An empty list gives the root.
        CLitAssyGroup* group = &GetRoot();
        for (const QString& name : names) {
            CLitAssyGroup* found = nullptr;
            for (CLitAssyNode& child : group->GetChildren())
                if (!found && child.GetDisplayName() == name) found = child.AsGroup();
            if (!found) return nullptr;
            group = found;
        }
        return group->AsKGroup();
    }

    std::vector<CLitActorMesh*> GetMeshes(CLitAssyGroup& group) {
        std::vector<CLitActor*> actors;
        group.CollectActors(actors);
        std::vector<CLitActorMesh*> meshes;
        for (CLitActor* const actor : actors)
            if (auto* const mesh = dynamic_cast<CLitActorMesh*>(actor)) meshes.push_back(mesh);
        return meshes;
    }

    LitBkExport m_task = [] {
        LitBkExport task;
        task.m_nHostMajorRevision = 18;
        task.m_hostRevision = QStringLiteral("18.0.0");
        return task;
    }();
    QTemporaryDir m_folder;
    LitRef<CLitSmartVornic> m_core;
};

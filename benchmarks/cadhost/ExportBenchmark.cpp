/*
 * Times the export of an assembly of 10,000 instances against a floor that does only the
 * unavoidable reading and saving. makeAssembly builds the document in memory from the parts that
 * fillPart shapes, and exportAssembly wraps it in two closures. One export runs up front, because
 * the floor saves a document loaded from the exported file. Both closures share the assembly and
 * the path, and a failure in either aborts the process.
 */
#include "benchmarks/support/Bench.h"

#include "engine/document/scenemanager/LitSceneManager.h"
#include "hosts/cad/Model.h"
#include "Products/cadhost/conversion/LitBkToVrk.h"
#include "Products/cadhost/LitSmartVornic.h"

#include <QTemporaryDir>

#include <cmath>
#include <cstdlib>

using platform::cad::Body;
using platform::cad::DocumentType;
using platform::cad::Face;
using platform::cad::Tessellation;

namespace {

constexpr int partCount = 100;
constexpr int instanceCount = 10000;
constexpr std::uint32_t facesOfPart = 10;
constexpr std::uint32_t sideOfFace = 15;

/// Waves, one above the other, that differ from part to part.
void fillPart(ModelDocument& part, int number) {
    ModelBody& body = *part.m_bodies.emplace_back(std::make_unique<ModelBody>());
    body.m_mass = {{}, 1e-6, 1e-4, 1e-6};
    for (std::uint32_t face = 0; face < facesOfPart; ++face) {
        Tessellation waves;
        auto& triangles = waves.faces.emplace_back();
        for (std::uint32_t i = 0; i < sideOfFace * sideOfFace; ++i) {
            const std::uint32_t column = i % sideOfFace, row = i / sideOfFace;
            // Sheets lie 0.01 apart and swing by 0.001 at most, so they don't cross. The part's
            // number shifts the phase of the wave.
            const double height = 0.01 * face + 0.001 * std::sin(0.3 * column + number);
            waves.vertices.push_back({{0.001 * column, 0.001 * row, height}, {0, 0, 1}});
            // The last column and row close cells but start none. That leaves 14 * 14 cells, so
            // 392 triangles over 225 vertices for a face.
            if (column + 1 == sideOfFace || row + 1 == sideOfFace) continue;
            // Vertex 0 gives (0, 1, 15) and (1, 16, 15), both counter-clockwise seen from +z,
            // which agrees with the normal.
            triangles.push_back({i, i + 1, i + sideOfFace});
            triangles.push_back({i + 1, i + sideOfFace + 1, i + sideOfFace});
        }
        body.m_faces.push_back(std::make_unique<ModelFace>());
        body.m_faces.back()->m_strips = makeStrips(waves, 0);
    }
}

std::shared_ptr<ModelDocument> makeAssembly() {
    const auto assembly = std::make_shared<ModelDocument>(DocumentType::Assembly, "/Bench.blkasm");
    std::vector<ModelDocument*> parts;
    for (int i = 0; i < partCount; ++i) {
        const QString path = QStringLiteral("/Part%1.blkprt").arg(i);
        parts.push_back(&assembly->addDocument(DocumentType::Part, path));
        fillPart(*parts.back(), i);
    }
    // Instance i shows part i % 100, so the first hundred features cover each part once. The floor
    // relies on this order when it reads the bodies.
    for (int i = 0; i < instanceCount; ++i)
        assembly->top().add(*parts[std::size_t(i % partCount)], QStringLiteral("Part-%1").arg(i),
                            translation(0.1 * (i % 100), 0.1 * (i / 100), 0));
    return assembly;
}

/// Against reading each body once and saving the same document.
bench::Comparison exportAssembly() {
    const auto folder = std::make_shared<QTemporaryDir>();
    const std::shared_ptr<ModelDocument> assembly = makeAssembly();
    const QString path = folder->filePath("exported.vrk");
    // Of the two closures, floor alone captures the folder, and so it keeps alive the directory
    // into which this one writes.
    const auto work = [=] {
        const auto converter = LitMake<CLitBkToVrk>(QStringLiteral("Bench"));
        converter->m_task.m_pDocument = assembly.get();
        if (!converter->ExportAssembly(path, assembly.get())) std::abort();
    };
    // Has to come before QueueModel, which needs the file at this path.
    work();
    const auto document = LitMake<CLitSmartVornic>();
    document->PrepareHeadless();
    document->GetSceneManager()->QueueModel(path);
    document->GetSceneManager()->UpdateScene();
    const auto floor = [=] {
        std::size_t read = 0;
        for (int i = 0; i < partCount; ++i) {
            const auto bodies = assembly->top().features()[std::size_t(i)]->component()->bodies();
            for (const Body* const body : *bodies) {
                const auto faces = body->faces();
                for (const Face* const face : *faces)
                    read += face->strips()->positions.size();
            }
        }
        // A count of zero means that no strip was read. The copy goes to a second file, so the
        // exported one stays as it is.
        if (!read || !document->GetSceneManager()->SavePackage(path, folder->filePath("saved.vrk"),
                                                               QString()))
            std::abort();
    };
    return {.work = work, .floor = floor};
}

const bench::Benchmark registered("cad.export", 3, exportAssembly);

} // namespace

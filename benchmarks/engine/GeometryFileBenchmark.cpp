/*
 * Times reading and writing a geometry file of generated parts through CLitVRKLoader, each against
 * zlib alone working on the same bytes. Constructing a GeometryFile saves its scene into a
 * temporary folder, so both benchmarks start from a file that is on disk. The closures of a
 * comparison hold their data through shared pointers, which keeps the folder and the file there as
 * long as a closure lives.
 */
#include "benchmarks/engine/GeneratedParts.h"
#include "benchmarks/engine/GzipFloor.h"

#include "benchmarks/support/Bench.h"
#include "engine/storage/package/LitVRKLoader.h"
#include "sgl/io/LitDBRoot.h"

#include <QTemporaryDir>

#include <memory>

namespace {

constexpr int parts = 10'000;

/// A geometry file of generated parts.
struct GeometryFile {
    explicit GeometryFile(bench::MeshForm form) : scene(bench::makeParts(parts, form)) {
        CLitVRKLoader loader;
        bench::require(loader.Save({}, path, scene.get()), "the file can't be written");
    }

    // Must stay above path, whose initializer calls filePath on it. Its destructor removes the
    // folder together with the file.
    QTemporaryDir folder;
    const QString path = folder.filePath("product.vrkGeom");
    sglRef<sglGroup> scene;
};

bench::Comparison openFile(bench::MeshForm form) {
    const auto file = std::make_shared<GeometryFile>(form);
    // Opening needs just the file on disk, so the scene it was written from is let go.
    file->scene.reset();
    // The holder is shared because work fills it and prepare empties it, while each closure has
    // its own const copy of the outer pointer.
    const auto loaded = std::make_shared<std::unique_ptr<CLitDBRoot>>();
    return {.work =
                [=] {
                    CLitVRKLoader loader;
                    *loaded = loader.Load(file->path);
                    bench::require(*loaded && !loader.IsIncomplete(), "the file can't be read");
                },
            .floor = [=] { bench::inflateFile(file->path); },
            .prepare = [=] { loaded->reset(); }};
}

// The geometry's share of opening and saving a document.
const bench::Benchmark openStrips("geometry.open", 1,
                                  [] { return openFile(bench::MeshForm::Strips); });
const bench::Benchmark openTriangles("geometry.open.triangles", 1,
                                     [] { return openFile(bench::MeshForm::Triangles); });

const bench::Benchmark save("geometry.save", 0.4, [] {
    const auto file = std::make_shared<GeometryFile>(bench::MeshForm::Strips);
    const auto content = std::make_shared<std::vector<char>>();
    // Inflated once up front, so that the floor compresses the very bytes that the loader wrote.
    bench::inflateFile(file->path, content.get());
    return bench::Comparison{.work =
                                 [=] {
                                     CLitVRKLoader loader;
                                     bench::require(loader.Save({}, file->path, file->scene.get()),
                                                    "the file can't be written");
                                 },
                             .floor = [=] { bench::deflateToFile(file->path + ".gz", *content); }};
});

} // namespace

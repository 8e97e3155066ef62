#include "GeneratedParts.h"

#include "../support/Bench.h"
#include "engine/storage/LitVRKLoader.h"
#include "sgl/LitDBRoot.h"

#include <QFile>
#include <QTemporaryDir>

#include <cstdlib>
#include <memory>
#include <stdexcept>
#include <vector>

#include <zlib.h>

namespace {

constexpr int parts = 10'000;

void require(bool condition, const char* what) {
    if (!condition) throw std::runtime_error(what);
}

/// A geometry file of generated parts.
struct GeometryFile {
    explicit GeometryFile(bench::MeshForm form) : scene(bench::makeParts(parts, form)) {
        CLitVRKLoader loader;
        require(loader.Save({}, path, scene.get()), "the file can't be written");
    }

    QTemporaryDir folder;
    const QString path = folder.filePath("product.vrkGeom");
    sglRef<sglGroup> scene;
};

/// What any program has to do to read the file: inflate it.
std::size_t inflateFile(const QString& path, std::vector<char>* content = nullptr) {
    std::vector<char> buffer(1 << 20);
    std::size_t size = 0;
    const gzFile file = gzopen(QFile::encodeName(path), "rb");
    gzbuffer(file, 1 << 17);
    while (const int count = gzread(file, buffer.data(), unsigned(buffer.size()))) {
        require(count > 0, "the file can't be inflated");
        if (content) content->insert(content->end(), buffer.data(), buffer.data() + count);
        size += std::size_t(count);
    }
    gzclose(file);
    return size;
}

bench::Comparison openFile(bench::MeshForm form) {
    const auto file = std::make_shared<GeometryFile>(form);
    file->scene.reset();
    const auto loaded = std::make_shared<std::unique_ptr<CLitDBRoot>>();
    return {.work =
                [=] {
                    CLitVRKLoader loader;
                    *loaded = loader.Load(file->path);
                    require(*loaded && !loader.IsIncomplete(), "the file can't be read");
                },
            .floor = [=] { inflateFile(file->path); },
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
    inflateFile(file->path, content.get());
    return bench::Comparison{
        .work =
            [=] {
                CLitVRKLoader loader;
                require(loader.Save({}, file->path, file->scene.get()),
                        "the file can't be written");
            },
        .floor =
            [=] {
                const gzFile out = gzopen(QFile::encodeName(file->path + ".gz"), "wb9");
                gzbuffer(out, 1 << 17);
                const int written = gzwrite(out, content->data(), unsigned(content->size()));
                gzclose(out);
                require(written == int(content->size()), "the stream can't be deflated");
            }};
});

} // namespace

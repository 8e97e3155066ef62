/*
 * Reads three text formats into scene nodes. The two geometry formats share a path: a
 * TextModelFile yields the numbers, the loader gathers them in vectors while it checks counts, and
 * the vectors are copied into arrays for a geometry set, which goes into a new geode with its
 * material. The list format instead looks up names and passes the files it finds to
 * sglReadModelFile, which may come back here for a nested list. Two thread-local lists tie such
 * nested reads together: the lists now open, which stops cycles, and the names missed, which stay
 * until sglTakeMissedModels fetches them.
 */
#include "sgl/io/sglTextModels.h"

#include "platform/CodePage.h"
#include "sgl/base/sglOStream.h"
#include "sgl/geosets/sglDataPtr.h"
#include "sgl/geosets/sglIndexedPolygonSet.h"
#include "sgl/geosets/sglTriangleStripSet.h"
#include "sgl/io/sglModelFile.h"
#include "sgl/io/sglPluginRegistry.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglGroup.h"
#include "sgl/state/sglLighting.h"
#include "sgl/state/sglMaterial.h"
#include "sgl/state/sglTransparency.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <numeric>

namespace {

using ModelIndices = std::vector<std::uint32_t>;

/// A file of numbers. Arrays grow as their values are read, so a wrong count allocates nothing.
class TextModelFile : public std::ifstream {
public:
    TextModelFile(const char* path, const char* reader) : std::ifstream(path), m_reader(reader) {
        // Makes the point the decimal sign whatever the global locale says, so it has to come
        // before the first read.
        imbue(std::locale::classic());
        if (!is_open())
            sglOStream(SGL_WARNING)
                << reader << ": Error unable to open data file: " << path << std::endl;
    }

    // Gives zero once the stream has failed, so a loader can read several values in a row and test
    // the stream afterwards.
    template <typename T>
    T next() {
        T value{};
        *this >> value;
        return value;
    }
    // Braces evaluate from left to right, so x, y and z are taken in the file's order; the
    // arguments of a plain call would have no fixed order.
    sglVec3f nextVector() { return {next<float>(), next<float>(), next<float>()}; }

    sglStateletList::Statelets nextLook() {
        const auto material = sglMake<sglMaterial>();
        const sglVec3f emission = nextVector(), ambient = nextVector(), diffuse = nextVector(),
                       specular = nextVector();
        material->setEmission(emission.x, emission.y, emission.z, GL_FRONT_AND_BACK);
        material->setAmbient(ambient.x, ambient.y, ambient.z, GL_FRONT_AND_BACK);
        material->setDiffuse(diffuse.x, diffuse.y, diffuse.z, GL_FRONT_AND_BACK);
        material->setSpecular(specular.x, specular.y, specular.z, GL_FRONT_AND_BACK);
        material->setShininess(next<float>(), GL_FRONT_AND_BACK);
        const auto alpha = next<float>();
        material->setAlpha(alpha, GL_FRONT_AND_BACK);
        return {sglMake<sglTransparency>(alpha < 1), material, sglMake<sglLighting>(true)};
    }

    /// Of a face of `count` corners, which `corner(i)` gives.
    template <typename Corner>
    sglVec3f getNormal(std::uint32_t count, Corner corner) const {
        // The first three corners decide: (0,0,0), (1,0,0), (0,1,0) give (0,0,1). With fewer,
        // `corner` isn't called, since it would reach past the face.
        if (count >= 3) return (corner(1) - corner(0)).cross(corner(2) - corner(0)).normalized();
        sglOStream(SGL_WARNING) << m_reader << "() error: too few vertices in face" << std::endl;
        return {0, 0, 1};
    }

private:
    const char* m_reader;
};

// Copies, because a vector can't give up its buffer and the data pointer takes over an array made
// with new[].
template <typename T>
sglRef<sglDataPtr> holdModelArray(const std::vector<T>& values) {
    auto array = std::make_unique<T[]>(values.size());
    std::ranges::copy(values, array.get());
    return sglMake<sglDeleteableDataPtr<T>>(std::move(array));
}

// The geode's own reference, taken in addGeometry, keeps the set alive when the loader's sglRef
// goes.
sglNode* makeModelGeode(sglGeoSet& set, sglStateletList::Statelets look) {
    set.setStatelets(0, std::move(look));
    auto* const geode = new sglGeode;
    geode->addGeometry(&set);
    return geode;
}

thread_local std::vector<std::string> s_missedModels;

} // namespace

std::vector<std::string> sglTakeMissedModels() { return std::exchange(s_missedModels, {}); }

sglNode* sglLoadFile_cmb(const char* path, unsigned options) {
    namespace fs = std::filesystem;
    // The lists that are being read: one that names any of them would never end.
    thread_local std::vector<fs::path> open;
    std::error_code ignored;
    const fs::path own = fs::weakly_canonical(path, ignored);
    TextModelFile file(path, "sglLoadFile_cmb");

    open.push_back(own);
    std::vector<sglRef<sglNode>> models;
    std::string name;
    // Zero for a file that didn't open, so the loop is skipped and the result is null.
    auto count = file.next<std::uint32_t>();
    // The first getline drops everything up to the opening quote, the second takes the name up to
    // the closing one. A name cut off by the end of the file still counts as read, but sets eof,
    // and so is refused. `count` then stays above zero.
    for (;
         count > 0 && std::getline(file, name, '"') && std::getline(file, name, '"') && !file.eof();
         --count) {
        if (name.empty()) continue;
        // Some code pages have the backslash in their letters.
        name = platform::toUtf8(name);
        std::ranges::replace(name, '\\', '/');
        // Lists come with their files, whatever folder the author had them in.
        const std::string folder = own.parent_path().string();
        std::string found;
        // A file beside the list goes before one of the same name in the current folder. An
        // absolute name replaces the folder in the join and is tried as it stands.
        const bool isFound = sglFindDataFile((own.parent_path() / name).string(), folder, found) ||
                             sglFindDataFile(name, folder, found);
        // Only lists still being read are skipped, and they don't count as missed: if a names b
        // and b names a, the inner a is left out. A model named twice in one list is loaded twice.
        if (isFound && std::ranges::count(open, fs::weakly_canonical(found, ignored))) continue;
        if (auto model = isFound ? sglReadModelFile(found, options) : nullptr)
            models.push_back(std::move(model));
        else
            s_missedModels.push_back(name);
    }
    // Must come before the next line, where an empty `open` tells that this was the outermost
    // list.
    open.pop_back();
    // Some entries weren't reached: with a count of 3 and two names, 1 is left over.
    if (count > 0) s_missedModels.push_back(open.empty() ? "" : own.filename().string());

    if (models.empty()) return nullptr;
    auto* const group = new sglGroup;
    for (const sglRef<sglNode>& model : models)
        group->addChild(model.get());
    return group;
}

sglNode* sglLoadFile_xan(const char* path, unsigned) {
    TextModelFile file(path, "sglLoadFile_xan");
    sglStateletList::Statelets look = file.nextLook();
    const sglVec3f scale = file.nextVector();
    const auto vertexCount = file.next<std::uint32_t>(), faceCount = file.next<std::uint32_t>();
    std::vector<sglVec3f> vertices, normals;
    ModelIndices sizes, indices;
    while (file && vertices.size() < vertexCount) {
        const sglVec3f point = file.nextVector();
        vertices.push_back({point.x * scale.x, point.y * scale.y, point.z * scale.z});
    }
    while (file && sizes.size() < faceCount)
        sizes.push_back(file.next<std::uint32_t>());
    // From here on both vectors have exactly the sizes that the file announced, so comparing an
    // index with vertexCount is enough to keep it inside `vertices`.
    if (!file) return nullptr;

    for (const std::uint32_t size : sizes) {
        const std::size_t first = indices.size();
        for (std::uint32_t i = 0; i < size; ++i) {
            indices.push_back(file.next<std::uint32_t>());
            // Has to precede getNormal, which uses the indices to reach into `vertices`.
            if (!file || indices.back() >= vertexCount) return nullptr;
        }
        // The file's faces turn the other way round.
        std::reverse(indices.begin() + std::ptrdiff_t(first), indices.end());
        // Taken after the reversal, so the normal fits the new direction. Faces with fewer than
        // three corners get one too, which keeps normals and sizes in step.
        normals.push_back(
            file.getNormal(size, [&](std::size_t i) { return vertices[indices[first + i]]; }));
    }
    // Face i uses normal i.
    ModelIndices normalIndices(faceCount);
    std::iota(normalIndices.begin(), normalIndices.end(), 0u);

    const auto set = sglMake<sglIndexedPolygonSet>();
    set->setNumPrimitives(faceCount);
    set->setStripLengths(holdModelArray(sizes));
    set->setVertices(holdModelArray(vertices));
    set->setVertexIndices(holdModelArray(indices));
    set->setNormals(SGL_PER_PRIMITIVE, holdModelArray(normals));
    set->setNormalIndices(holdModelArray(normalIndices));
    return makeModelGeode(*set, std::move(look));
}

sglNode* sglLoadFile_scm(const char* path, unsigned) {
    TextModelFile file(path, "sglLoadFile_scm");
    sglStateletList::Statelets look = file.nextLook();
    const auto stripCount = file.next<std::uint32_t>(), vertexCount = file.next<std::uint32_t>();
    std::vector<sglVec3f> vertices, normals;
    ModelIndices lengths;
    while (file && lengths.size() < stripCount) {
        const std::size_t first = vertices.size();
        const auto length = file.next<std::uint32_t>();
        while (file && vertices.size() < first + length)
            vertices.push_back(file.nextVector());
        // The announced count limits the sum of all strips: with 10 announced, strips of 4 and 7
        // vertices are refused at 11.
        if (!file || vertices.size() > vertexCount) return nullptr;
        lengths.push_back(length);
        // The strip's first triangle gives the normal for the whole strip.
        normals.push_back(
            file.getNormal(length, [&](std::size_t i) { return vertices[first + i]; }));
    }
    // Catches a file whose header couldn't be read, for which the loop never ran.
    if (!file) return nullptr;

    const auto set = sglMake<sglTriangleStripSet>();
    set->setNumPrimitives(stripCount);
    set->setStripLengths(holdModelArray(lengths));
    set->setVertices(holdModelArray(vertices));
    set->setNormals(SGL_PER_PRIMITIVE, holdModelArray(normals));
    return makeModelGeode(*set, std::move(look));
}

/*
 * Measures opening and saving a document of 10,000 generated parts, in time and in memory. Files
 * writes the document in both forms, open loads one and checks that it is complete, and the floors
 * do just the compression and XML work on the same data. The memory figure uses child processes,
 * so that making the document doesn't count towards the peak of opening it.
 */
#include "benchmarks/engine/ChildProcess.h"
#include "benchmarks/engine/GeneratedDocument.h"
#include "benchmarks/engine/GeneratedParts.h"
#include "benchmarks/engine/GzipFloor.h"

#include "benchmarks/support/Bench.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/storage/io/LitIOManager.h"
#include "platform/Xml.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglTransform.h"

#include <QTemporaryDir>

#include <sys/resource.h>

namespace {

constexpr int PARTS = 10'000;

/// The document as files side by side, whose streams the floor reads, and as a package.
struct Files {
    // Runs after the members below are initialised, so the paths are known. The geometry path
    // isn't passed to a save: that file comes about beside the .vrkXml.
    Files() {
        const LitRef<CLitVornic> core = bench::makeDocument(PARTS);
        for (const QString& path : {document, package})
            bench::require(core->GetIOManager()->SaveByExtension({}, path, {}),
                           "the document can't be written");
    }

    QTemporaryDir folder;
    const QString document = folder.filePath("parts.vrkXml");
    const QString geometry = folder.filePath("parts.vrkGeom");
    const QString package = folder.filePath("parts.vrk");
};

LitRef<CLitVornic> open(const QString& path) {
    const LitRef<CLitVornic> core = bench::makeCore();
    bench::require(core->GetIOManager()->OpenModel(path), "the document isn't there");
    core->GetSceneManager()->UpdateScene();
    // Counted after UpdateScene, so that an opening that loses parts fails instead of looking
    // fast.
    bench::require(core->GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY).size() ==
                       PARTS,
                   "parts are missing");
    return core;
}

// Both forms are held against the same floor: inflating the geometry and parsing the XML of the
// files side by side.
bench::Comparison compareOpening(bool package) {
    const auto files = std::make_shared<Files>();
    const auto core = std::make_shared<LitRef<CLitVornic>>();
    return {.work = [=] { *core = open(package ? files->package : files->document); },
            .floor =
                [=] {
                    bench::inflateFile(files->geometry);
                    platform::XmlDocument document;
                    bench::require(bool(document.load(files->document)), "the XML can't be parsed");
                },
            .prepare = [=] { *core = nullptr; }};
}

const bench::Benchmark s_open("document.open", 2, [] { return compareOpening(true); });
const bench::Benchmark s_openFiles("document.open.files", 2, [] { return compareOpening(false); });

const bench::Benchmark s_save("document.save", 0.4, [] {
    const auto files = std::make_shared<Files>();
    const auto core = std::make_shared<LitRef<CLitVornic>>(bench::makeDocument(PARTS));
    const auto content = std::make_shared<std::vector<char>>();
    // Inflated once beforehand, so that the floor pays for compressing and writing alone.
    bench::inflateFile(files->geometry, content.get());
    return bench::Comparison{
        .work =
            [=] {
                bench::require((*core)->GetIOManager()->SaveByExtension({}, files->package, {}),
                               "the document can't be written");
            },
        .floor = [=] { bench::deflateToFile(files->geometry + ".gz", *content); }};
});

/// In bytes, since the process began.
double getPeakMemory() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    // Linux reports the peak in units of 1024 bytes: 2048 becomes 2,097,152.
    return double(usage.ru_maxrss) * 1024;
}

const bench::Figure s_memory("document.memory", 1.6, [] {
    QTemporaryDir folder;
    const QString path = folder.filePath("parts.vrk");
    // This child also writes the file that the next one opens. It leaves through _exit, which
    // skips the destructor of its copy of folder, so the directory is still there afterwards.
    const double arrays = bench::inChild([&] {
        const LitRef<CLitVornic> core = bench::makeDocument(PARTS);
        bench::require(core->GetIOManager()->SaveByExtension({}, path, {}),
                       "the document can't be written");
        return double(bench::measureArrays(*core->GetSceneManager()->GetSceneRoot()));
    });
    // A peak doesn't fall again, hence the fresh process. A peak of 150 MB over arrays of 100 MB
    // gives 1.5.
    const double peak = bench::inChild([&] {
        const LitRef<CLitVornic> core = open(path);
        return getPeakMemory();
    });
    return peak / arrays;
});

} // namespace

#include "GeneratedParts.h"
#include "GzipFloor.h"

#include "../support/Bench.h"
#include "engine/actors/LitActorMesh.h"
#include "engine/document/LitSceneManager.h"
#include "engine/document/LitVornic.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/LitKAssyRoot.h"
#include "engine/storage/LitIOManager.h"
#include "Fennix/LitPropIDServer.h"
#include "platform/Xml.h"
#include "sgl/sglGeode.h"
#include "sgl/sglTransform.h"

#include <QTemporaryDir>

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

constexpr int PARTS = 10'000;
constexpr int GROUP_SIZE = 50;

LitRef<CLitVornic> makeCore() {
    const auto core = LitMake<CLitVornic>();
    core->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
    core->GetSceneManager()->CreateScene();
    return core;
}

/// The parts in groups of fifty, with names, places and colours.
LitRef<CLitVornic> makeDocument() {
    const LitRef<CLitVornic> core = makeCore();
    const std::int32_t name = CLitPropIDServer::Instance().GetID(u"Actor.Name");
    const std::int32_t location = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    const sglRef<sglGroup> scene = bench::makeParts(PARTS, bench::MeshForm::Strips);
    CLitKAssyRoot& root = *core->GetSceneManager()->GetAssyRoot();
    LitRef<CLitKAssyGroup> group;
    for (int i = 0; i < PARTS; ++i) {
        if (i % GROUP_SIZE == 0) {
            group = LitMake<CLitKAssyGroup>(core.get());
            group->SetName(QStringLiteral("G%1").arg(i / GROUP_SIZE));
            group->SetDisplayName(QStringLiteral("Assembly %1").arg(i / GROUP_SIZE));
            root.AddChild(group.get());
            group->AddNeutralProperty(name);
            group->AddNeutralProperty(location);
        }
        auto& place = dynamic_cast<sglTransform<float>&>(*scene->getChild(std::size_t(i)));
        const sglRef<sglNode> geode = place.getChild(0);
        place.removeChild(geode.get());
        const auto part = LitMake<CLitActorMesh>(core.get());
        part->SetName(QStringLiteral("P%1").arg(i));
        part->SetDisplayName(QStringLiteral("Part %1").arg(i));
        part->SetGeode(geode.get());
        group->AddChild(part.get());
        part->SetLocalFrame(CLitFrame(place));
        part->AddNeutralProperty(name);
        part->AddNeutralProperty(location);
    }
    LitActorList actors;
    std::vector<CLitAssyNode*> branches;
    for (CLitAssyNode& child : root.GetChildren())
        branches.push_back(&child);
    core->GetSceneManager()->TakeIn(branches, actors);
    core->GetSceneManager()->GetSceneRoot();
    return core;
}

/// The document as files side by side, whose streams the floor reads, and as a package.
struct Files {
    Files() {
        const LitRef<CLitVornic> core = makeDocument();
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
    const LitRef<CLitVornic> core = makeCore();
    bench::require(core->GetIOManager()->OpenModel(path), "the document isn't there");
    core->GetSceneManager()->UpdateScene();
    bench::require(core->GetSceneManager()->GetActors(LitActorCategory::LIT_ALL).size() == PARTS,
                   "parts are missing");
    return core;
}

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
    const auto core = std::make_shared<LitRef<CLitVornic>>(makeDocument());
    const auto content = std::make_shared<std::vector<char>>();
    bench::inflateFile(files->geometry, content.get());
    return bench::Comparison{
        .work =
            [=] {
                bench::require((*core)->GetIOManager()->SaveByExtension({}, files->package, {}),
                               "the document can't be written");
            },
        .floor = [=] { bench::deflateToFile(files->geometry + ".gz", *content); }};
});

/// Runs in a process of its own, which answers with a number: what was there before doesn't count.
double inChild(const std::function<double()>& run) {
    int channel[2];
    bench::require(pipe(channel) == 0, "no pipe");
    const pid_t child = fork();
    if (child == 0) {
        const double answer = run();
        _exit(write(channel[1], &answer, sizeof answer) == sizeof answer ? 0 : 1);
    }
    double answer = 0;
    close(channel[1]);
    bench::require(read(channel[0], &answer, sizeof answer) == sizeof answer, "a process failed");
    close(channel[0]);
    waitpid(child, nullptr, 0);
    return answer;
}

/// In bytes, since the process began.
double getPeakMemory() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return double(usage.ru_maxrss) * 1024;
}

const bench::Figure s_memory("document.memory", 1.6, [] {
    QTemporaryDir folder;
    const QString path = folder.filePath("parts.vrk");
    const double arrays = inChild([&] {
        const LitRef<CLitVornic> core = makeDocument();
        bench::require(core->GetIOManager()->SaveByExtension({}, path, {}),
                       "the document can't be written");
        return double(bench::measureArrays(*core->GetSceneManager()->GetSceneRoot()));
    });
    const double peak = inChild([&] {
        const LitRef<CLitVornic> core = open(path);
        return getPeakMemory();
    });
    return peak / arrays;
});

} // namespace

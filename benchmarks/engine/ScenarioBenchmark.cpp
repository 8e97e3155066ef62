/*
 * Times opening a document of 10,000 parts whose moves come from 1,000 child scenarios, against
 * opening a document into which the same animation has been saved. AnimatedFiles prepares both in
 * a temporary folder: it saves a document, writes the scenarios beside it, opens the result and
 * saves that as the second document. Those steps depend on each other and have to stay in this
 * order.
 */
#include "benchmarks/engine/GeneratedDocument.h"
#include "benchmarks/engine/GzipFloor.h"

#include "benchmarks/support/Bench.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitSaveContext.h"
#include "tests/engine/animation/scenario/ScenarioFiles.h"

#include <QFile>
#include <QTemporaryDir>

namespace {

constexpr int ANIMATED_PARTS = 10'000;
constexpr int PARTS_A_CHILD = 10;

LitRef<CLitVornic> openAnimated(const QString& path) {
    const LitRef<CLitVornic> core = bench::makeCore();
    core->GetIOManager()->OpenModel(path);
    core->GetSceneManager()->UpdateScene();
    // A scenario that isn't found or read would make opening look fast, so each run checks that
    // all parts have become animated.
    bench::require(core->GetKeyframer()->GetAnimatedObjects().size() == ANIMATED_PARTS,
                   "tracks are missing");
    return core;
}

/// The same animation through child scenarios, each with a file of its own, and in the document.
struct AnimatedFiles {
    AnimatedFiles() {
        const LitRef<CLitVornic> core = bench::makeDocument(ANIMATED_PARTS);
        bench::require(core->GetIOManager()->SaveByExtension({}, withScenario, {}), "no document");
        QByteArray children, objects;
        int parts = 0;
        for (const CLitActor* part :
             core->GetSceneManager()->GetActors(LitActorCategory::LIT_ALL)) {
            objects += scenario::Moves(part->GetName(), {{0, 0}, {25, 4}, {50, 10}});
            // Moves are gathered until ten parts are together; the tenth closes a child, so the
            // first file is 10.vrkSce and the last 10000.vrkSce. The number of parts must be a
            // multiple of ten, or the last moves would stay unwritten.
            if (++parts % PARTS_A_CHILD != 0) continue;
            const QByteArray number = QByteArray::number(parts);
            // The exchange hands over the gathered moves and leaves objects empty for the next
            // child.
            write(number + ".vrkSce", scenario::File({}, std::exchange(objects, {})));
            children += scenario::Child(parts, number + ".vrkSce",
                                        "TimeStart='" + number + "' NetGuid='" +
                                            part->GetParent()->GetIdent().toUtf8() + "'");
        }
        // Comes after the loop because it lists all the children.
        write("a.vrkSce", scenario::File(children));

        CLitSaveContext context;
        // Opening reads the scenarios written above, and saving turns them into the second
        // document. The geometry is copied under that document's name, so both sides load the same
        // shapes.
        bench::require(
            openAnimated(withScenario)->GetObjGlobalServer()->Save(withTracks, context) &&
                CLitIO::CopyFile(folder.filePath("a.vrkGeom"), folder.filePath("b.vrkGeom")),
            "no second document");
    }
    void write(const QString& name, const QByteArray& text) const {
        QFile file(folder.filePath(name));
        // A short write counts as a failure too. The file is closed when the function returns.
        bench::require(file.open(QFile::WriteOnly) && file.write(text) == text.size(),
                       "no scenario");
    }

    // Declared before the two paths, which are built from it.
    QTemporaryDir folder;
    const QString withScenario = folder.filePath("a.vrkXml");
    const QString withTracks = folder.filePath("b.vrkXml");
};

const bench::Benchmark s_scenarioOpen("scenario.open", 1.5, [] {
    const auto files = std::make_shared<AnimatedFiles>();
    // Shared by all three closures. Emptying it in prepare drops the document opened before, so
    // the next assignment has none to release.
    const auto core = std::make_shared<LitRef<CLitVornic>>();
    return bench::Comparison{.work = [=] { *core = openAnimated(files->withScenario); },
                             .floor = [=] { *core = openAnimated(files->withTracks); },
                             .prepare = [=] { *core = nullptr; }};
});

} // namespace

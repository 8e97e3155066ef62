#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitDocumentSetUp.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/storage/io/LitIOManager.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/services/LitAppInfo.h"
#include "samples/sample/Workshop.h"
#include "samples/showcase/Showcase.h"

#include <QApplication>
#include <QTemporaryDir>

#include <cstdio>

namespace {

/// Straight up, then aside.
void LiftPin(CLitVornic& core, CLitActor& pin) {
    const auto keys = LitMake<CLitKeyMap>();
    const std::pair<std::int32_t, sglVec3f> stations[] = {
        {0, {}}, {40, {0, 0, 50}}, {80, {45, 0, 50}}};
    for (const auto& [time, place] : stations) {
        CLitLocation location;
        location.Translate(place);
        const auto value = LitMake<CLitPropLocation>(u"Actor.Location");
        value->SetValue(location);
        keys->AddKeyValue(time, value);
    }
    const auto track = LitMake<CLitTrack>(pin.MakeLocationModifier());
    track->SetKeyMap(keys);
    core.GetKeyframer()->AddTracks({track});
}

Showcase BuildShowcase(CLitVornic& core, Workshop& workshop) {
    constexpr Finish ALUMINIUM{0.72f, 0.74f, 0.78f, 0.4f}, BRASS{0.8f, 0.65f, 0.3f, 0.7f};
    constexpr float RADIUS = Showcase::BORE_RADIUS, HEIGHT = Showcase::HEIGHT;
    const auto assembly =
        workshop.AddGroup(*core.GetSceneManager()->GetAssyRoot(), QStringLiteral("Bearing block"));
    const Mesh block = Extrude(MakeRectangle(Showcase::LENGTH, Showcase::DEPTH, 4),
                               {MakeCircle(RADIUS, 72)}, 0, HEIGHT);
    const Mesh pin = Extrude(MakeCircle(RADIUS, 72), {}, 0, HEIGHT + 10);
    const Showcase showcase{
        workshop.AddPart(*assembly, QStringLiteral("Block"),
                         workshop.MakeShape("Block", block, ALUMINIUM, {"SC-1", "Aluminium"})),
        workshop.AddPart(*assembly, QStringLiteral("Pin"),
                         workshop.MakeShape("Pin", pin, BRASS, {"SC-2", "Brass"}))};
    LitActorList actors;
    core.GetSceneManager()->TakeIn({assembly.get()}, actors);
    LiftPin(core, *showcase.m_pin);
    return showcase;
}

} // namespace

/// Writes the second sample document: a simple block with one annotation of every kind.
int main(int argc, char* argv[]) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    if (argc != 2) {
        std::fputs("usage: showcase FILE.vrk\n", stderr);
        return 2;
    }
    CLitAppInfo::Instance().SetVersion(QStringLiteral("6.11.0.2227"));

    const auto core = LitMake<CLitVornic>();
    core->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
    core->GetSceneManager()->CreateScene();
    LitSetUpDocument(*core);
    Workshop workshop(*core);
    const Showcase showcase = BuildShowcase(*core, workshop);
    AddMarks(*core, showcase);
    AddStage(*core);
    const QTemporaryDir pictures;
    AddWidgets(*core, showcase, pictures.path());
    AddMeasuredPlates(*core, workshop);
    const QString path = QString::fromLocal8Bit(argv[1]);
    if (core->GetIOManager()->SaveByExtension(QString(), path, QString())) return 0;
    std::fprintf(stderr, "showcase: %s couldn't be written\n", argv[1]);
    return 1;
}

/*
 * Builds the sample document, starting from an empty scene. The block and the pin are extruded
 * from flat outlines and put into one group, and the pin gets a keyframed lift. BuildShowcase
 * returns both actors, and the marks and widgets are then attached with their help. CreateScene
 * comes first because everything after it hangs below the scene manager's assembly root.
 */
#include "samples/showcase/Showcase.h"
#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitDocumentSetUp.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "Fennix/property/LitModifier.h"
#include "samples/sample/Workshop.h"

namespace {

/// Straight up, then aside.
void LiftPin(CLitVornic& core, CLitActor& pin) {
    const auto keys = LitMake<CLitKeyMap>();
    // Times and offsets from the place where the pin was modelled. Its foot is at 0 and the block
    // is 40 high, so a lift of 50 leaves 10 of clearance before the pin moves 45 aside.
    const std::pair<std::int32_t, sglVec3f> stations[] = {
        {0, {}}, {40, {0, 0, 50}}, {80, {45, 0, 50}}};
    for (const auto& [time, place] : stations) {
        CLitLocation location;
        location.Translate(place);
        // Made anew for each station, so no two keys share one value object.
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
    // The bore and the pin use the same circle, so their faces coincide; change the arguments of
    // both together.
    const Mesh block = Extrude(MakeRectangle(Showcase::LENGTH, Showcase::DEPTH, 4),
                               {MakeCircle(RADIUS, 72)}, 0, HEIGHT);
    // From 0 to 50, so the seated pin stands 10 proud of the block.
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

void MakeShowcase(CLitVornic& core, const QString& folder) {
    core.GetSceneManager()->CreateScene();
    LitSetUpDocument(core);
    Workshop workshop(core);
    const Showcase showcase = BuildShowcase(core, workshop);
    AddMarks(core, showcase);
    AddStage(core);
    AddWidgets(core, showcase, folder);
    // AddShapes runs before AddMeasuredPlates begins, and the group it returns is the one that is
    // kept for the last view.
    AddMeasuredPlates(core, workshop, AddShapes(core, workshop));
    AddStoredItems(core);
}

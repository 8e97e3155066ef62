/*
 * Adds the surroundings of the block: a coordinate system, a grid, two lights, and shadows and
 * reflections on the ground. AddToStage creates, names and registers an actor, and AddLight builds
 * on it with a type and two anchors. The ground isn't created here but taken from the scene
 * manager, so the scene must exist before AddStage runs.
 */
#include "engine/actors/axes/LitDrawCS.h"
#include "engine/actors/grid/LitDrawGrid.h"
#include "engine/actors/grid/LitGrid.h"
#include "engine/actors/ground/LitActorGround.h"
#include "engine/actors/lights/LitLight.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/drawn/LitPub.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropString.h"
#include "samples/sample/Values.h"
#include "samples/showcase/Showcase.h"
#include "sgl/nodes/sglGeode.h"

namespace {

template <class Actor, class Drawable>
LitRef<Actor> AddToStage(CLitVornic& core, const QString& name) {
    const auto actor = LitMake<Actor>(&core);
    // The object's own name drops the spaces, so \"Work plane\" becomes \"Workplane\", while the
    // property Actor.Name keeps the text as given.
    actor->CLitObject::SetName(QString(name).remove(u' '));
    actor->SetGeode(MakeAnnotationGeode(sglMake<Drawable>().get()).get());
    core.GetSceneManager()->GetAssyRoot()->AddChild(actor.get());
    SetValue<CLitPropString>(*actor, u"Actor.Name", name);
    LitActorList taken;
    // Comes last, when the actor has its geode, its parent and its name.
    core.GetSceneManager()->TakeIn({actor.get()}, taken);
    return actor;
}

/// It looks at the origin.
LitRef<CLitLight> AddLight(CLitVornic& core, const QString& name, LitLightKind type,
                           const sglVec3f& source) {
    const auto light = AddToStage<CLitLight, CLitDrawLight>(core, name);
    SetValue<CLitPropEnum>(*light, u"Light.Type", type);
    for (const CLitLight::Handle id : {CLitLight::SOURCE, CLitLight::TARGET}) {
        light->FindAnchor(id)->SetOrigin(id == CLitLight::SOURCE ? source : sglVec3f());
        light->AddNeutralProperty(CLitPropAnchor::GetIDOf(id));
    }
    // Carries the anchors over into the light, so it has to follow the loop that places both of
    // them.
    light->UpdateFromAnchors();
    return light;
}

} // namespace

void AddStage(CLitVornic& core) {
    CLitLocation corner;
    // Half of 120 and half of 80 give (60, -40, 0), a bottom corner of the block.
    corner.Translate({Showcase::LENGTH / 2, -Showcase::DEPTH / 2, 0});
    const auto datum = AddToStage<CLitCS, CLitDrawCS>(core, "Datum");
    SetValue<CLitPropLocation>(*datum, u"Actor.Location", corner);
    SetValue<CLitPropNumerical<float>>(*datum, u"CoordinateSystem.FactorSize", 0.7f);
    AddToStage<CLitGrid, CLitDrawGrid>(core, "Work plane");

    AddLight(core, "Daylight", LIT_LIGHT_DIRECTIONAL, {60, 100, 120});
    // The reference that AddLight returns lives until the end of this statement, long enough to be
    // dereferenced here.
    SetValue<CLitProp<bool>>(*AddLight(core, "Work lamp", LIT_LIGHT_SPOT, {-40, 60, 130}),
                             u"Light.OnOff", false);

    CLitActorGround& ground = *core.GetSceneManager()->GetEnvironmentActor();
    SetValue<CLitProp<bool>>(ground, u"Viewport.Render.GroundShadows", true);
    SetValue<CLitProp<bool>>(ground, u"Viewport.Render.GroundReflect", true);
}

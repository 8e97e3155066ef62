#pragma once

#include "samples/sample/GearMotor.h"
#include "tests/engine/storage/DocumentFixture.h"

/// The document that comes with the player.
inline LitRef<CLitVornic> MakeSample() {
    LitRef<CLitVornic> core = MakeDocument();
    core->GetSceneManager()->CreateScene();
    const GearMotor motor = BuildGearMotor(*core);
    AnimateGearMotor(*core, motor);
    AddViews(*core, motor);
    core->GetSceneManager()->GetSceneRoot(); // brings everything up to date
    return core;
}

/// False when that fails.
inline bool WriteSample(const QString& path, const QString& password = {}) {
    return MakeSample()->GetIOManager()->SaveByExtension({}, path, password);
}

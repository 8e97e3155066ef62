#pragma once

#include "samples/sample/GearMotor.h"
#include "tests/engine/storage/DocumentFixture.h"

/// Writes the document that comes with the player; false when that fails.
inline bool WriteSample(const QString& path, const QString& password = {}) {
    const LitRef<CLitVornic> core = MakeDocument();
    core->GetSceneManager()->CreateScene();
    const GearMotor motor = BuildGearMotor(*core);
    AnimateGearMotor(*core, motor);
    AddViews(*core, motor);
    core->GetSceneManager()->GetSceneRoot();
    return core->GetIOManager()->SaveByExtension({}, path, password);
}

#pragma once

#include "samples/sample/GearMotor.h"
#include "samples/sample/HotSpots.h"
#include "tests/engine/storage/DocumentFixture.h"

/// The gear motor with its animation. A click on its housing follows the link, if there is one;
/// only a motor without a link has a "Clear cover".
inline bool WriteMotor(const QString& path, const QString& link = {}) {
    const LitRef<CLitVornic> core = MakeDocument();
    core->GetSceneManager()->CreateScene();
    const GearMotor motor = BuildGearMotor(*core);
    AnimateGearMotor(*core, motor);
    if (!link.isEmpty()) {
        AddHotSpot(*core, QStringLiteral("Way on"), {}, link,
                   {motor.m_outputHousing.get(), motor.m_clearCover.get()});
        motor.m_clearCover->SetDisplayName("Cover with a link");
    }
    core->GetSceneManager()->GetSceneRoot();
    return core->GetIOManager()->SaveByExtension({}, path, {});
}

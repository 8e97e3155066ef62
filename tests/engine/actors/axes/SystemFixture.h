/*
 * Drives coordinate systems through the property command and the mouse handler that the
 * application itself uses, so that a choice from a list is one step in the document's undo
 * history.
 */
#pragma once

#include "engine/actors/axes/LitCS.h"
#include "engine/actors/axes/LitDrawCS.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/views/LitUICommands.h"
#include "Fennix/property/LitPropEnum.h"
#include "tests/engine/actors/StageFixture.h"

/// Somebody uses coordinate systems: by double-clicks, and by the lists in Properties.
class SystemFixture : public StageFixture {
protected:
    LitRef<CLitCS> AddSystem() { return AddActor<CLitCS, CLitDrawCS>(); }
    void Choose(QStringView key, std::uint32_t value) {
        const auto choice = LitMake<CLitPropEnum>(key);
        choice->SetValue(value);
        const auto command = LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager());
        command->GetMap().SetProperty(m_viewport.get(), choice);
        GetHistory().PushCommand(command);
    }
    void DoubleClick(CLitCS& system) {
        // The handler is not told which object was hit, so the system has to be the hovered one
        // before the button event is sent.
        m_core->GetSelectionManager()->SetHoveredSensor(&system);
        CLitUICommands(m_viewport.get(), m_core.get()).OnLButtonUp(true, {});
    }
};

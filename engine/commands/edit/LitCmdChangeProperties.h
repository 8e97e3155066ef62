#pragma once

#include "engine/commands/history/LitCommand.h"
#include "engine/selection/LitPropertyManager.h"

/// Base of the commands that give objects other values, which go through the property manager.
class CLitCmdChangeProperties : public CLitCommand {
public:
    CLitPropertyManager* GetPropertyManager() const { return m_manager.get(); }
    void SetPropertyManager(const LitRef<CLitPropertyManager>& manager) { m_manager = manager; }

private:
    LitRef<CLitPropertyManager> m_manager;
};

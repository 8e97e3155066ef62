/*
 * Registers the process manager through a static object at program start.
 */
#include "engine/document/managers/LitKProcessManager.h"

#include "engine/document/core/LitManagerRegistrar.h"

static const LitManagerRegistrar<CLitKProcessManager> s_processManagerRegistrar;

/*
 * A static registrar registers CLitKProcessManager as a manager during static initialisation.
 */
#include "engine/document/LitKProcessManager.h"

#include "engine/document/LitManagerRegistrar.h"

static const LitManagerRegistrar<CLitKProcessManager> s_registrar;

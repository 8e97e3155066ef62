/*
 * Registers CLitKUnitManager, together with CLitIObsUnit, during static initialisation.
 */
#include "engine/document/LitKUnitManager.h"

#include "engine/document/LitManagerRegistrar.h"

static const LitManagerRegistrar<CLitKUnitManager, CLitIObsUnit> s_registrar;

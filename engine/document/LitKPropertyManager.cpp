/*
 * Registers CLitKPropertyManager, together with CLitIObsProperties, during static initialisation.
 */
#include "engine/document/LitKPropertyManager.h"

#include "engine/document/LitManagerRegistrar.h"

static const LitManagerRegistrar<CLitKPropertyManager, CLitIObsProperties> s_registrar;

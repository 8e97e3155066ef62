/*
 * A static registrar registers CLit2DManager as a manager during static initialisation.
 */
#include "engine/document/Lit2DManager.h"

#include "engine/document/LitManagerRegistrar.h"

static const LitManagerRegistrar<CLit2DManager> s_registrar;

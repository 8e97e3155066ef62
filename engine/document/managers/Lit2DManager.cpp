/*
 * Registers CLit2DManager through a static object, so the core needn't include its header.
 */
#include "engine/document/managers/Lit2DManager.h"

#include "engine/document/core/LitManagerRegistrar.h"

static const LitManagerRegistrar<CLit2DManager> s_2DManagerRegistrar;

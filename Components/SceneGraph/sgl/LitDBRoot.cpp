/*
 * Defines the constructor and destructor of CLitDBRoot, both with default behaviour.
 */
#include "sgl/LitDBRoot.h"

CLitDBRoot::CLitDBRoot() = default;
CLitDBRoot::~CLitDBRoot() = default;

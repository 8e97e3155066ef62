/*
 * Keeps the defaulted constructor and destructor out of the header.
 */
#include "sgl/io/LitDBRoot.h"

CLitDBRoot::CLitDBRoot() = default;
CLitDBRoot::~CLitDBRoot() = default;

/*
 * Holds the button property's destructor, its first non-inline virtual function.
 */
#include "Fennix/property/LitPropAction.h"

CLitPropAction::~CLitPropAction() = default;

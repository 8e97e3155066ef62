/*
 * Defines the modifier base's constructor and destructor outside the header.
 */
#include "Fennix/property/LitModifier.h"

CLitIModifier::CLitIModifier() = default;

CLitIModifier::~CLitIModifier() = default;

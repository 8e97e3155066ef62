#include "Fennix/LitModifier.h"

CLitIModifier::CLitIModifier() = default;

CLitIModifier::~CLitIModifier() = default;

#pragma once

#include "engine/scene/tree/LitModifiable.h"

/// A hidden property of that name: a note about the object that documents keep at rest, and nothing
/// else does. Empty until somebody gives it a value.
LitRef<CLitIModifier> LitMakeRestingText(CLitModifiable& object, QStringView key);

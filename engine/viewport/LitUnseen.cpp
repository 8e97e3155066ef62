/*
 * Counts living LitUnseen objects, so nested ones keep IsOn true.
 */
#include "engine/viewport/LitUnseen.h"

static int s_nUnseen = 0;

LitUnseen::LitUnseen() { ++s_nUnseen; }

LitUnseen::~LitUnseen() { --s_nUnseen; }

bool LitUnseen::IsOn() { return s_nUnseen > 0; }

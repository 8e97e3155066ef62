#pragma once

#include "engine/scene/group/LitHandleT.h"

class CLitAssyGroup;

/// Of groups that stand for documents which haven't been read yet, or weren't found.
/// @{
bool LitLacksContent(const CLitAssyGroup& group);
/// One of them is here or below.
bool LitHasMissingContent(CLitAssyGroup& top);
/// Names the group in the place of what will be below it.
LitRef<CLitHandle> LitMakeContentHandle(CLitAssyGroup& group);
/// @}

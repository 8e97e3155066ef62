#pragma once

#include "engine/scene/tree/LitModifiable.h"

class CLitKAssyGroup;

/// A part from CAD is a group of its solids. People click these, while the group has what CAD says
/// of the part, such as its number, material and supplier.
bool LitIsCadPart(const CLitKAssyGroup& group);
/// In which the solid lies, or null. Others may have joined a part in its document.
CLitKAssyGroup* LitFindCadPart(const CLitKAssyGroup& solid);
/// The same for any object: null as well for what is no solid.
CLitKAssyGroup* LitFindPartOfSolid(const CLitModifiable& object);
/// The user properties of an object, and for a solid those of its part that it lacks.
CLitPropertyIdMap LitGetMetaProperties(const CLitModifiable& object);

#pragma once

#include "Fennix/object/LitRef.h"

class CLitProperty;
class CLitPropItem;

/// Makes an empty row of one kind.
using LitPropRowBuilder = LitRef<CLitPropItem> (*)();

/// The builder of the rows that edit such a property; null for a type that the grid can't show.
LitPropRowBuilder FindRowBuilder(const CLitProperty& property);

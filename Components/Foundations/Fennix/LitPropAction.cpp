#include "Fennix/LitPropAction.h"

CLitPropAction::~CLitPropAction() = default;

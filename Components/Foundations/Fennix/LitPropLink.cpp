#include "Fennix/LitPropLink.h"

#include "Fennix/LitLinkForm.h"

template class CLitProp<CLitLink>;

/*
 * Instantiates the link property's template once, with its form included.
 */
#include "Fennix/property/LitPropLink.h"

#include "Fennix/forms/LitLinkForm.h"

template class CLitProp<CLitLink>;

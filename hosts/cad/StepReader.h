#pragma once

#include "hosts/cad/Model.h"

/// The part or assembly of a STEP file; null when it can't be read.
std::unique_ptr<ModelDocument> readStep(const QString& path);

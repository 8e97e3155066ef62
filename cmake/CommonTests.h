// Precompiled for the tests.
#include "cmake/CommonWidgets.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

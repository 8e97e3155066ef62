#pragma once

#include <QStringList>

/// The local style sheets that an SVG drawing names before its content, in their order. Those that
/// don't exist are left out, and so are those of other files. A drawing that travels with a
/// document has them beside it, wherever they lay before.
QStringList LitListStyleSheets(const QString& drawing);

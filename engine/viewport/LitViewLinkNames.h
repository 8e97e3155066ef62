#pragma once

#include <QString>

#include <utility>
#include <vector>

class CLitView;
class CLitViewportManager;

/// The user's views, in their order, and what people read in links to them: their names, the second
/// "Front" being "Front (2)".
std::vector<std::pair<CLitView*, QString>> LitListViewLinkNames(const CLitViewportManager& manager);

/// What stands behind "view://" or "config://", however these are spelled; a null text for other
/// links.
QString LitGetLinkedView(const QString& link);

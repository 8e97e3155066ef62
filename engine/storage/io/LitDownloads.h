#pragma once

#include <QString>

/// Copies of what lies on servers are kept for the next time, in a folder for each place.

/// Makes the folder of a copy that is about to be used.
void LitUseDownloadFolder(const QString& folder);
/// Takes away those that nobody has used for longest when they fill much room. To be called when
/// this program shows nothing, or only what was fetched or asked for again a moment ago.
void LitDeleteOldDownloads();
/// A server may send a package under a name that doesn't say what it is, such as "get.php". The
/// copy then gets a package's extension. Answers its path, which is the given one for all others.
QString LitNameAsPackage(const QString& path);

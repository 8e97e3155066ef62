#pragma once

class QString;

/// People and programs that tidy up may take files out of a work folder. What has been remembered
/// there comes back from the document's package before it is saved.
void LitRememberWorkFiles(const QString& folder);

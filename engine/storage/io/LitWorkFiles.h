#pragma once

class QString;

/// Notes which files lie in a work folder. People and programs that tidy up may take some out: what
/// was noted comes back from the document's package before it is saved.
void LitRememberWorkFiles(const QString& folder);

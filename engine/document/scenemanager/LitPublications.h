#pragma once

#include <QString>

#include <vector>

class CLitActor;
class CLitView;
class CLitVornic;

// Files of annotations, measurements and the like, with the views that show them.

/// False when the file can't be written; the user is told.
bool LitWritePublications(CLitVornic& core, const QString& path,
                          const std::vector<CLitActor*>& actors,
                          const std::vector<CLitView*>& views = {});

/// Adds what the file holds, as one step of the history. What has a name that is taken gets another
/// one, by which the file's views know it. False when the file can't be read.
bool LitReadPublications(CLitVornic& core, const QString& path);

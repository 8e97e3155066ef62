#pragma once

#include <QString>

class CLitIOManager;

/// Linked documents come along in a package, while their author goes on working on them beside it.
/// `file` is what the document has for the reference. Returns what it means: a packed copy gives
/// way to the file beside the document, or below its folder, that holds the same state of the same
/// document or a later one. Any other file is what it is.
QString LitFindPresentState(CLitIOManager& io, const QString& reference, const QString& file);

#pragma once

#include <QString>

#include <set>

inline constexpr char LIT_ENTRY_RESOURCES[] = "resources.xml";

/// Whether an entry of a package may become a file: the name of one file in one folder, on every
/// system on which documents are opened.
bool IsEntryName(const QString& name);

/// Names with a meaning of their own, in lower case.
std::set<QString> GetReservedEntryNames();

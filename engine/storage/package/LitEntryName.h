#pragma once

#include <QString>

#include <set>

inline constexpr char LIT_ENTRY_RESOURCES[] = "resources.xml";
/// See LitLinkedPackages.
inline constexpr char LIT_ENTRY_LINKED[] = "linked-packages.xml";

/// Whether an entry of a package may become a file: the name of one file in one folder, on every
/// system on which documents are opened.
bool IsEntryName(const QString& name);

/// The name of the file, or one like it that no entry has yet and that readers accept. `used` has
/// those of the others in lower case.
QString MakeEntryName(const QString& path, std::set<QString>& used);

/// Names with a meaning of their own, in lower case.
std::set<QString> GetReservedEntryNames();

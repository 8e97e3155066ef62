#pragma once

class CLitPropertySet;
class CLitVornic;

/// Adds read-only properties that tell a developer what is selected: classes, identifiers, paths.
void AddInformationRows(CLitVornic& core, CLitPropertySet& target);

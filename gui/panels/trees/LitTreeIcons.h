#pragma once

#include <QIcon>

class CLitKAssyGroup;
class CLitSelection;

/// `resources/icons/tree/<name>.svg`. What isn't loaded is shown dimmed.
QIcon GetTreeIcon(const char* name, bool loaded = true);

/// By the kind of the object.
QIcon GetObjectIcon(CLitKAssyGroup& group);
/// The same, but it also shows kinematic links, children and referenced files.
QIcon GetAssemblyNodeIcon(CLitKAssyGroup& group);
/// The group stands for a part or a product of a CAD system.
bool IsCADPartOrProduct(const CLitKAssyGroup& group);
/// Of a group that has no file of its own: a part, a product or a plain assembly.
QIcon GetNodeTypeIcon(const CLitKAssyGroup& group);
/// Of a family, a hot spot or a selection set.
QIcon GetSelectionGroupIcon(const CLitSelection& group);

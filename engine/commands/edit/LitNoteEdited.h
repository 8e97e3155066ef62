#pragma once

#include <QString>

class CLitAssyGroup;
class CLitModifiable;
class CLitVornic;

/// Every edit tells here what it has changed for good: groups that stand for another document, and
/// no longer hold what that one does, are then stored with their content, not by reference.
/// @{
/// The group has other children than before.
void LitNoteEditedContent(CLitAssyGroup& group);
/// The object has other values, or has gone.
void LitNoteEdited(const CLitModifiable& object);
/// A view, a selection group or a hot spot, by its name (CLitObject::GetName).
void LitNoteEdited(const CLitVornic* core, const QString& name);
/// @}

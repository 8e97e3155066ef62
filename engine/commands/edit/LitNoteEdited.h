#pragma once

#include <QString>

#include <cstdint>
#include <vector>

class CLitAssyGroup;
class CLitModifiable;
class CLitVornic;

/// Every edit tells here what it changes for good: groups that stand for another document, and no
/// longer hold what that one does, are then stored with their content, not by reference.
/// @{
/// Before anything of the object changes. The ids are those of properties that will be set.
void LitNoteEditing(CLitModifiable& object, const std::vector<std::int32_t>& ids = {});
/// The group has other children than before.
void LitNoteEditedContent(CLitAssyGroup& group);
/// The object has other values at rest, or another visibility.
void LitNoteEdited(CLitModifiable& object);
/// A view, a selection group or a hot spot, by its name (CLitObject::GetName).
void LitNoteEdited(const CLitVornic* core, const QString& name);
/// @}

/// After such changes: groups in which everything rests again as the other document has it are
/// stored by reference after all.
/// @{
void LitNoteRestored(CLitVornic* core);
/// The document of the object is meant.
void LitNoteRestored(const CLitModifiable& object);
/// @}

#pragma once

#include <QString>

#include <cstdint>
#include <vector>

class CLitAssyGroup;
class CLitModifiable;
class CLitVornic;

/// Every edit tells here what it changes for good in groups that stand for another document. How
/// objects rest is stored beside the reference to that document. After all else the groups no
/// longer hold what it does, and are stored with their content.
/// @{
/// Before anything of the object changes. The ids are those of properties that will be set.
void LitNoteEditing(CLitModifiable& object, const std::vector<std::int32_t>& ids = {});
/// The object is about to get other values at rest, or another visibility.
void LitNoteEdited(CLitModifiable& object);
/// The group has other children than before, or is made up otherwise.
void LitNoteEditedContent(CLitAssyGroup& group);
/// A view, a selection group or a hot spot, by its name (CLitObject::GetName).
void LitNoteEdited(const CLitVornic* core, const QString& name);
/// @}

#pragma once

class CLitKAssyGroup;
class CLitModifiable;
class CLitPropertyMap;
class CLitView;

/// Annotations stand in the coordinates of the world. Those that lie in a group, such as one that
/// stands for another document, belong to it and go where it goes; what they are attached to takes
/// them along, all others are moved with the group.
/// @{
/// For a map that is about to move groups: adds the places of what goes along. An annotation that
/// the map moves together with what it is attached to isn't moved twice.
void LitTakeAlong(CLitPropertyMap& map);
/// The group that the map moves and in which such an annotation lies; null for all else.
CLitKAssyGroup* LitFindMovedGroup(const CLitPropertyMap& map, const CLitModifiable& object);
/// The view has groups at other places than its former state: it gets the present places of what
/// has gone along with them.
void LitKeepTakenAlong(const CLitView& former, CLitView& view);
/// @}

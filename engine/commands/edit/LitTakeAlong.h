#pragma once

class CLitModifiable;
class CLitPropertyMap;

/// Annotations stand in the coordinates of the world. Those that lie in a group, such as one that
/// stands for another document, belong to it and go where it goes; what they are attached to takes
/// them along, all others are moved with the group.
/// @{
/// For a map that is about to move groups: adds the places of what goes along. An annotation that
/// the map moves together with what it is attached to isn't moved twice.
void LitTakeAlong(CLitPropertyMap& map);
/// The object is such an annotation, and the map moves a group in which it lies.
bool LitGoesAlong(const CLitPropertyMap& map, const CLitModifiable& object);
/// @}

#pragma once

#include "Fennix/object/LitRef.h"
#include "sgl/sglMatrix.h"

#include <cstdint>
#include <functional>
#include <vector>

class CLitActor;
class CLitKAssyGroup;
class CLitModifiable;
class CLitProperty;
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
/// The properties that say where such an annotation is; none for all else.
std::vector<std::int32_t> LitListPlacesTakenAlong(const CLitActor& actor);
/// The value at rest of one of them.
LitRef<CLitProperty> LitGetPlaceAtRest(const CLitActor& annotation, std::int32_t id);
/// How far the group stands from where it rests, in the world. `getPlace` says where it and the
/// groups above are in their own groups, and is null for those at rest.
sglMatrixf
LitGetMovementFromRest(CLitKAssyGroup& group,
                       const std::function<LitRef<CLitProperty>(CLitKAssyGroup&)>& getPlace);
/// The view has groups at other places than its former state: it gets the present places of what
/// has gone along with them.
void LitKeepTakenAlong(const CLitView& former, CLitView& view);
/// @}

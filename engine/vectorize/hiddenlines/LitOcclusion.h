#pragma once

#include <vector>

class CLitActor;
class CLitViewport;

/// The objects, in their order, without the opaque meshes of which the viewport shows no pixel.
/// Nothing is left out when its picture can't be made.
std::vector<CLitActor*> CullOccludedObjects(const std::vector<CLitActor*>& objects,
                                            CLitViewport& viewport);

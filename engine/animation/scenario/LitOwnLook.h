#pragma once

#include "Fennix/object/LitRef.h"

#include <vector>

class CLitKeyframer;
class CLitModifiable;
class CLitProperty;
class CLitTrack;

/// The value or the track says how its object looks, not where it is. Places are the animation
/// itself, and cameras go with it.
/// @{
bool LitIsLook(const CLitModifiable& object, const CLitProperty& value);
bool LitIsLook(const CLitTrack& track);
/// @}

/// Colours, opacity and places that people have given to what doesn't move. Documents keep them as
/// keys, but they belong to no animation, and stay when another one is opened.
/// @{
/// Attribute of the elements of such tracks, and of those of LitListAppearances: "1". Documents
/// that don't tell have all from their animation.
inline constexpr char LIT_OWN_LOOK[] = "OwnLook";
bool LitIsOwnLook(CLitTrack& track);
std::vector<LitRef<CLitTrack>> LitListOwnLook(const CLitKeyframer& keyframer);
/// What the new animation says itself of an object holds, and will go with it.
void LitReturnOwnLook(CLitKeyframer& keyframer, std::vector<LitRef<CLitTrack>> look);
/// @}

/// When labels, measurements and the like are seen, and sections cut, and what gets another colour
/// or opacity at some time and keeps it. People make them for a step, and find them there also in
/// another animation.
/// @{
std::vector<LitRef<CLitTrack>> LitListAppearances(const CLitKeyframer& keyframer);
/// What the new animation says itself holds. They keep their seconds if it has another frame rate.
/// As it doesn't get longer, what would come later comes at its end.
void LitReturnAppearances(CLitKeyframer& keyframer, std::vector<LitRef<CLitTrack>> appearances,
                          std::uint32_t formerRate);
/// @}

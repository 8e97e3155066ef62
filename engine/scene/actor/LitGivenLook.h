#pragma once

#include "Fennix/object/LitRef.h"

#include <QStringView>

#include <cstdint>
#include <vector>

class CLitAssyGroup;
class CLitColor;
class CLitIModifier;
class CLitKAssyGroup;
class CLitModifiable;
class CLitProperty;
class CLitPropertyMap;

enum class LitLook : std::uint8_t { COLOR, OPACITY };

/// Groups may have a colour, which covers those of all that lies in them, and an opacity, by which
/// theirs are multiplied: CAD gives them to single instances. A part or a group whose colour or
/// opacity somebody has given doesn't take that of the groups above at rest, only what they have
/// been given since, such as a fade.
///
/// A hidden property says so for each of the two: 1, and 0 for what takes everything. On the way
/// from key to key it goes from one look to the other.
/// @{
constexpr QStringView LIT_COLOR_GIVEN = u"Actor.Color.Given";
constexpr QStringView LIT_ALPHA_GIVEN = u"Actor.Alpha.Given";
constexpr QStringView LIT_COLOR_GIVEN_OVER = u"Actor.Color.GivenOver";
constexpr QStringView LIT_ALPHA_GIVEN_OVER = u"Actor.Alpha.GivenOver";
LitRef<CLitIModifier> LitMakeGivenModifier(CLitKAssyGroup& object, LitLook look);
LitRef<CLitIModifier> LitMakeGivenOverModifier(CLitKAssyGroup& object, LitLook look);
/// None before somebody has given a value.
void LitAppendGivenModifiers(CLitKAssyGroup& object, std::vector<LitRef<CLitIModifier>>& list);

/// Says so of all to which the map is about to give a colour or an opacity.
void LitNoteGiven(CLitPropertyMap& map);

/// For pages, which colour and fade assemblies for a while: what the objects are given is also seen
/// over what their groups have now, until a page gives a group another look, or the same again. A
/// second hidden property says what that was; 0 is what the groups have at rest.
void LitNoteGivenOver(CLitPropertyMap& map);

/// Groups have no say in the look of points, whose markers have their own, nor of annotations.
bool LitTakesLook(const CLitAssyGroup& object);

/// What such an object shows is up to itself, not to this group above it. Groups around a linked
/// document always count: in a machine of glass, a handbook's parts are of glass.
bool LitIsOverruled(const CLitAssyGroup& group, const CLitAssyGroup& object, LitLook look);

/// To be called when the object has got another value at rest for the property: what it shows may
/// be up to that.
void LitUpdateLookFromRest(CLitModifiable& object, std::int32_t id);

/// What is seen of the object when all above it is up to date
/// @{
/// With any opacity.
CLitColor LitGetSeenColor(const CLitKAssyGroup& object);
std::uint8_t LitGetSeenAlpha(const CLitKAssyGroup& object);
/// The value as people read it: the colour that is seen, and the opacity that would be seen if no
/// group had been faded. The given one where both are the same.
LitRef<CLitProperty> LitToSeenLook(const CLitModifiable& object, const LitRef<CLitProperty>& value);
/// @}

/// Gives the object an opacity of its own; what is seen of it follows at once.
void LitStoreAlpha(CLitKAssyGroup& object, std::uint8_t alpha);
/// @}

/*
 * Registers the property rows that model objects share, and stores a geometry type on an actor.
 * AddModelRows expects the actor class to supply the maker methods it names; the rows for given
 * color and opacity come from free functions instead, wrapped in lambdas that fix the look they
 * concern.
 */
#pragma once

#include "engine/annotations/lines/LitActorRows.h"
#include "engine/scene/actor/LitGivenLook.h"

/// The properties that wires and points have as objects of the model.
template <class Actor>
void AddModelRows(LitPropertyTable<Actor>& table) {
    table.AddMaker(u"Actor.GeometryType", &Actor::MakeGeometryTypeModifier);
    table.AddMaker(u"Actor.IssuedFrom", &Actor::MakeIssuedFromModifier);
    LitActorRows<Actor>::AddCommon(table);
    table.AddMaker(u"Actor.BomId", &Actor::MakeBomIdModifier);
    table.AddMaker(u"Assy.TreeOrder", &Actor::MakeTreeOrderModifier);
    table.AddMaker(LIT_COLOR_GIVEN,
                   [](Actor& actor) { return LitMakeGivenModifier(actor, LitLook::COLOR); });
    table.AddMaker(LIT_ALPHA_GIVEN,
                   [](Actor& actor) { return LitMakeGivenModifier(actor, LitLook::OPACITY); });
    table.AddMaker(LIT_COLOR_GIVEN_OVER,
                   [](Actor& actor) { return LitMakeGivenOverModifier(actor, LitLook::COLOR); });
    table.AddMaker(LIT_ALPHA_GIVEN_OVER,
                   [](Actor& actor) { return LitMakeGivenOverModifier(actor, LitLook::OPACITY); });
    LitActorRows<Actor>::AddMetaProperties(table);
}

inline void StoreGeometryType(CLitActor& actor, LitGeometryType type) {
    const auto property = LitMake<CLitPropEnum>(u"Actor.GeometryType");
    property->SetValue(type);
    // The qualified name calls the base version directly and bypasses any override in the actor's
    // own class. The local reference keeps the property alive during the call.
    actor.CLitActor::SetGeometryType(property.get());
}

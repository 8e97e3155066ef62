/*
 * Checks that LitSortAsListed brings property ids into one fixed order for a mesh: they go in
 * reversed and have to come out as listed, effect before map path and map path before frame
 * generation.
 */
#include "engine/selection/LitVisitModifiers.h"

#include "engine/scene/drawn/LitActorMesh.h"
#include "Fennix/property/LitPropIDServer.h"

#include <gtest/gtest.h>

TEST(LitVisitModifiersTest, WhatChangesOtherValuesIsSetBeforeThem) {
    const auto getId = [](QStringView name) { return CLitPropIDServer::Instance().GetID(name); };
    const std::vector<std::int32_t> ids{getId(u"Actor.Env.Effect"), getId(u"Actor.Env.Map.Path"),
                                        getId(u"Texture.Map.Path"), getId(u"Texture.Frame.Gen")};
    const auto part = LitMake<CLitActorMesh>(nullptr);
    // Whichever name was the first to be asked for.
    EXPECT_EQ(LitSortAsListed(*part, {ids.rbegin(), ids.rend()}), ids);
}

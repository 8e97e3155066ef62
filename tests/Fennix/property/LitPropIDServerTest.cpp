/*
 * Checks how names are turned into small numbers and back. The string server numbers each new
 * string on first request and repeats that number afterwards. The property server starts with
 * built-in names, so new ones continue behind them, and it also keeps a label for an id and reads
 * the number in an anchor's name.
 */
#include "Fennix/property/LitPropIDServer.h"

#include <gtest/gtest.h>

TEST(LitStringIDServer, numbers_strings_in_the_order_they_are_first_asked_for) {
    CLitStringIDServer server;
    EXPECT_FALSE(server.HasString(u""));
    EXPECT_EQ(server.GetID(u"one"), 1);
    EXPECT_EQ(server.GetID(u"One"), 2);
    EXPECT_EQ(server.GetID(u"one"), 1);
    EXPECT_EQ(server.GetID(u""), 3);
    EXPECT_TRUE(server.HasString(u""));
    EXPECT_EQ(server.GetString(2), "One");
    EXPECT_TRUE(server.IsValidID(0));
    // Three strings were numbered, so 4 is the first id past the end. Id 0 counts as valid
    // although no request returns it.
    for (const std::int32_t id : {0, 4, -1, INT32_MAX})
        EXPECT_EQ(server.GetString(id), "") << id;
}

TEST(LitPropIDServer, knows_the_built_in_names) {
    CLitPropIDServer server;
    const std::pair<const char16_t*, int> names[] = {
        {u"Actor.Alpha", 1},   {u"Actor.Location", 23},  {u"Texture.Transparency", 310},
        {u"Widget.Left", 361}, {u"MergeKeepDraws", 371}, {u"A.New.Name", 372},
        {u"Unknown", 373},
    };
    // The order matters: 371 is the last built-in id, so the first new name gets 372 and the next
    // 373. "Unknown" is the text of id 0, yet asking for it as a name makes a new id.
    for (const auto& [name, id] : names)
        EXPECT_EQ(server.GetID(name), id);
    EXPECT_EQ(server.GetString(0), "Unknown");
    EXPECT_EQ(server.GetString(374), "");
}

TEST(LitPropIDServer, keeps_one_label_an_id) {
    CLitPropIDServer server;
    server.SetLabel(1, "Opacity");
    server.SetLabel(0, "none");
    // Id 372 isn't handed out yet, so the label is dropped and doesn't turn up on the name that
    // gets this id later.
    server.SetLabel(372, "too early");
    EXPECT_EQ(server.GetLabel(1), "Opacity");
    EXPECT_EQ(server.GetLabel(0), "");
    EXPECT_FALSE(server.HasLabel(0));
    EXPECT_EQ(server.GetLabel(server.GetID(u"A.New.Name")), "");
}

TEST(LitPropIDServer, reads_anchor_numbers_out_of_names) {
    CLitPropIDServer server;
    // The number is read from behind "Anchor." up to the first character that doesn't fit, so "5b"
    // gives 5. Blanks and a sign may lead it; a number too large for 32 bits gives none.
    const std::pair<const char16_t*, std::optional<std::int32_t>> names[] = {
        {u"Anchor.12", 12},
        {u"Anchor.-3", -3},
        {u"Anchor. 7", 7},
        {u"Anchor.5b", 5},
        {u"Anchor.", std::nullopt},
        {u"Anchor.b5", std::nullopt},
        {u"Anchor", std::nullopt},
        {u"anchor.1", std::nullopt},
        {u"Anchor2D.1", std::nullopt},
        {u"Anchor.+4", 4},
        {u"Anchor.99999999999", std::nullopt},
    };
    for (const auto& [name, number] : names)
        EXPECT_EQ(server.GetAnchorIndex(server.GetID(name)), number)
            << QStringView(name).toUtf8().toStdString();
    EXPECT_EQ(server.GetAnchorIndex(-1), std::nullopt);
}

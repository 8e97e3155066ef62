#include "Fennix/object/LitSet.h"

#include <gtest/gtest.h>

TEST(LitSetTest, HoldsEachMemberOnce) {
    struct Member : CLitObject {
        explicit Member(int& alive) : m_nAlive(++alive) {}
        ~Member() override { --m_nAlive; }
        int& m_nAlive;
    };
    int alive = 0;
    auto set = LitMake<CLitSet<Member>>();
    Member* const first = new Member(alive);
    EXPECT_TRUE(set->Add(first));
    EXPECT_FALSE(set->Add(first));
    EXPECT_FALSE(set->Add(nullptr));
    set->Add(new Member(alive));

    const LitRef<Member> other = LitMake<Member>(alive);
    EXPECT_TRUE(set->Remove(other.get()));
    EXPECT_FALSE(set->Remove(nullptr));
    EXPECT_EQ(alive, 3);
    EXPECT_TRUE(set->Remove(first));
    EXPECT_EQ(alive, 2);
    set.reset();
    EXPECT_EQ(alive, 1);
}

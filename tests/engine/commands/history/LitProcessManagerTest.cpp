/*
 * Queues processes at given positions and steps the pending ones, with a shared log showing who
 * ran and in what order.
 */
#include "engine/commands/history/LitProcessManager.h"

#include "Fennix/object/LitRef.h"

#include <gtest/gtest.h>

namespace {

struct Process : CLitIProcessObject {
    Process(char name, std::string& log) : m_name(name), m_log(log) { SetDone(false); }
    void Step() override {
        m_log += m_name;
        SetDone(true);
    }
    char m_name;
    std::string& m_log;
};

TEST(LitProcessManagerTest, PendingProcessesWorkOnceInTheirOrder) {
    LitValue<CLitProcessManager> manager;
    EXPECT_TRUE(manager->AllDone());
    std::string log;
    Process a('a', log), b('b', log), c('c', log), d('d', log), e('e', log);
    EXPECT_EQ(manager->AddBack(&a), 0u);
    EXPECT_EQ(manager->AddFront(&b), 0u);
    EXPECT_EQ(manager->InsertAfter(&c, &b), 1u);
    EXPECT_EQ(manager->InsertBefore(&d, &a), 2u);
    // Without a neighbour it goes to the end. The order is now b, c, d, a, e.
    EXPECT_EQ(manager->InsertAfter(&e, nullptr), 4u);
    manager->AddBack(&d);
    // Removes d altogether, although it was added twice.
    manager->Remove(&d);

    EXPECT_FALSE(manager->AllDone());
    manager->StepPending();
    manager->StepPending();
    EXPECT_EQ(log, "bcae");
    // Makes c pending again, so it alone runs in the next pass.
    c.SetDone(false);
    manager->StepPending();
    EXPECT_EQ(log, "bcaec");
    EXPECT_TRUE(manager->AllDone());
}

} // namespace

#include "Fennix/services/LitOpenDocuments.h"

#include <gtest/gtest.h>

#include <string>

TEST(OpenDocumentsTest, RedrawsTheOldestFirst) {
    struct Core : CLitIOpenDocument {
        Core(std::string& log, char name) : log(log), name(name) {}
        void RedrawAll() override { log += name; }
        std::string& log;
        const char name;
    };
    std::string log;
    Core a(log, 'a'), b(log, 'b');
    CLitOpenDocuments documents;
    documents.RedrawVornics();
    for (Core* core : {&b, &a, &b})
        documents.AddVornic(core);
    documents.AddVornic(nullptr);
    documents.RedrawVornics();
    EXPECT_EQ(log, "bab");
    documents.RemoveVornic(&b);
    documents.RedrawVornics();
    EXPECT_EQ(log, "babab");
    documents.RemoveVornic(&b);
    documents.RemoveVornic(&b);
    documents.RedrawVornics();
    EXPECT_EQ(log, "bababa");
}

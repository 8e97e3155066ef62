#include "platform/ReaderInterface.h"
#include "Products/trellaneAcrobat/LitPDPage.h"

#include <gtest/gtest.h>

#include <QRect>

#include <map>
#include <string>
#include <vector>

namespace pdf = platform::pdf;

extern "C" bool PlugInMain(std::uint32_t offered, std::uint32_t* version, pdf::SetUp* setUp);

namespace {

std::vector<std::string> g_atoms;
std::map<std::string, std::uint32_t> g_tables;

pdf::Atom AtomOf(const char* text) {
    g_atoms.push_back(text);
    return pdf::Atom(g_atoms.size() - 1);
}

const void* FindTable(pdf::Atom name, std::uint32_t version);

constexpr pdf::Core kCore = {
    .version = 0, .atomOf = AtomOf, .textOf = {}, .findTable = FindTable, .takeError = {}};

/// Only the very version counts, as with the oldest readers.
const void* FindTable(pdf::Atom name, std::uint32_t version) {
    const auto found = g_tables.find(g_atoms.at(name));
    return found != g_tables.end() && found->second == version ? &kCore : nullptr;
}

TEST(PlugInMain, loads_only_into_a_reader_that_has_what_it_needs) {
    const std::map<std::string, std::uint32_t> complete = {
        {"AcroSupport", 0x60000}, {"Core", 0x50000},    {"Cos", 0x60000},    {"PDModel", 0x60000},
        {"AcroView", 0x60000},    {"PDSRead", 0x60000}, {"ASExtra", 0x60000}};
    const struct {
        const char* name;
        std::uint32_t offered;
        std::map<std::string, std::uint32_t> others;
        std::uint32_t version;
        bool isLoaded;
    } cases[] = {
        {"the reader that it was made for", 0x20000, {}, 0x20000, true},
        {"a later handshake", 0x30000, {}, 0x20000, true},
        {"an earlier handshake", 0x10000, {}, 0x10000, false},
        {"a newer table within the range", 0x20000, {{"Core", 0x50001}}, 0x20000, true},
        {"a table that is too old", 0x20000, {{"AcroSupport", 0x50001}}, 0x20000, false},
        {"no table", 0x20000, {{"ASExtra", 0}}, 0x20000, false},
    };
    for (const auto& [name, offered, others, expected, isLoaded] : cases) {
        g_tables = others;
        g_tables.insert(complete.begin(), complete.end());
        std::uint32_t version = 0;
        pdf::SetUp setUp = nullptr;
        ASSERT_TRUE(PlugInMain(offered, &version, &setUp));
        EXPECT_EQ(version, expected) << name;
        pdf::Handshake handshake = {version, &kCore, nullptr};
        EXPECT_EQ(setUp(version, &handshake), isLoaded) << name;
        EXPECT_EQ(handshake.introduce != nullptr, isLoaded) << name;
    }
}

TEST(PlaceOfPlayer, stays_in_the_middle_of_a_large_window) {
    EXPECT_EQ(PlaceOfPlayer({400, 300}, 1), QRect(0, 0, 400, 300));
    EXPECT_EQ(PlaceOfPlayer({2000, 900}, 1), QRect(360, 0, 1280, 900));
    EXPECT_EQ(PlaceOfPlayer({900, 1301}, 1), QRect(0, 10, 900, 1281));
    EXPECT_EQ(PlaceOfPlayer({2000, 2700}, 2), QRect(0, 70, 2000, 2560)) << "finer pixels";
}

} // namespace

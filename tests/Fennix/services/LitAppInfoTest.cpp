#include "Fennix/services/LitAppInfo.h"

#include <gtest/gtest.h>

namespace {

TEST(AppInfoTest, NamesTheRunningProgram) {
    CLitAppInfo& info = CLitAppInfo::Instance();
    const std::int32_t kind = info.GetKind();
    info.SetKind(CLitAppInfo::LIT_APP_PLAYER);
    info.SetVersion("6.11.0.2227");
    info.SetBuildDate("Sep  9 2012");
    EXPECT_EQ(info.GetProductName().toStdString(), "Kavro Vornic Player");
    EXPECT_EQ(info.GetBuildText().toStdString(), "x64 Edition - Build 6.11.0.2227 (09/09/2012)");
    EXPECT_EQ(info.GetAboutTitle().toStdString(),
              "Kavro ® Vornic Player V6.11 © Quillon Merquel. All rights reserved.");
    EXPECT_TRUE(info.IsPlayerProgram());
    EXPECT_FALSE(info.IsEmbeddedControl());
    EXPECT_EQ(CLitAppInfo::GetKindText(0, true).toStdString(), "");
    info.SetKind(kind);
}

TEST(AppInfoTest, CutsVersions) {
    const struct {
        const char *version, *withBuild, *majorMinor;
    } cases[] = {{"6.11.0.2227", "6.11.0 (build 2227)", "6.11"},
                 {"6.11", "6 (build 11)", "6"},
                 {"6", "6", "6"},
                 {".6", ".6", ".6"}};
    for (const auto& c : cases) {
        EXPECT_EQ(CLitAppInfo::FormatVersionWithBuild(c.version).toStdString(), c.withBuild);
        EXPECT_EQ(CLitAppInfo::GetMajorMinor(c.version).toStdString(), c.majorMinor);
    }
}

} // namespace

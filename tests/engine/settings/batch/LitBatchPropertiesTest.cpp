/*
 * Checks the settings of a batch job: they start from the program's preferences, are saved to an
 * XML file together with cameras and input files, and are read back and compared. The tests that
 * touch files first set up a temporary home folder. Loading is expected to replace just what the
 * file contains, and a failed load to return false with a message.
 */
#include "engine/settings/batch/LitKBatchProperties.h"

#include "engine/settings/preferences/LitVornicPreferences.h"
#include "platform/Xml.h"
#include "tests/engine/settings/UserFolder.h"
#include "tests/support/ScriptedPrompts.h"

#include <QScopeGuard>

#include <gtest/gtest.h>

TEST(LitBatchPropertiesTest, AJobComesBackFromItsFileWithItsCameras) {
    const UserFolder user;
    CLitKBatchProperties job;
    job.SetDefaults();
    job.SetIOCompressionBits(9);
    job.Set3DOutputFormat(7);
    job.SetUpdateGeometryComponentName("gear");
    job.SetImageAntiAliasing(true);
    job.GetOtherProperties().SetIOCompressionBits(12);
    job.m_files = {"b.stp", "a.stp", "b.stp"};
    const auto camera = LitMake<CLitCamera>(nullptr, false);
    camera->SetFrame(MakeLookAlongFrame({1, 2, 3}, {0, 0, -1}));
    job.AddCamera(camera);
    ASSERT_TRUE(job.Save(user.path("job"), true));

    platform::XmlDocument file;
    file.load(user.path("job"));
    QStringList sections;
    for (const platform::XmlElement& section : file.documentElement())
        sections << section.name();
    // Joining keeps the sequence, so the order of the sections in the file is checked too.
    EXPECT_EQ(sections.join(u' '),
              "Properties Translate Update Miscellaneous GenerateImage ListFiles");
    EXPECT_EQ(
        file.documentElement().child("Translate").child("Batch.3DOutputFormat").attribute("Value"),
        "7");

    CLitKBatchProperties loaded;
    ASSERT_TRUE(loaded.Load(user.path("job")));
    EXPECT_TRUE(loaded.IsEqualTo(job));
    // The 9 set above comes back as 16, while the 12 in the other properties is kept.
    EXPECT_EQ(loaded.GetIOCompressionBits(), 16u);
    EXPECT_EQ(loaded.GetOtherProperties().GetIOCompressionBits(), 12u);
    // The test added one camera; the job holds another ahead of it.
    ASSERT_EQ(loaded.GetCameras().size(), 2u);
    EXPECT_NEAR(loaded.GetCameras()[0]->GetFrame().GetXAxis().z, -2 / std::sqrt(6.0), 1e-5);
    EXPECT_EQ(loaded.GetCameras()[1]->GetFrame().GetYAxis().y, -1);

    loaded.GetCameras()[1]->SetPerspectiveMode(true);
    EXPECT_FALSE(loaded.IsEqualTo(job));
    // Undoes the change of perspective, so AssignFrom has to cover the cameras as well as the
    // plain settings.
    loaded.AssignFrom(job);
    EXPECT_TRUE(loaded.IsEqualTo(job));
    loaded.GetOtherProperties().SetOutlineOnDemand(false);
    EXPECT_FALSE(loaded.IsEqualTo(job));
}

TEST(LitBatchPropertiesTest, WhatAFileLacksStays) {
    const UserFolder user;
    ScriptedPrompts prompts;
    CLitBatchProperties job;
    job.m_files = {"a.stp"};
    job.SetUpdateGeometry(true);
    EXPECT_FALSE(job.Load(user.path("missing")));
    EXPECT_EQ(prompts.texts, QStringList("Error MSXML during load"));

    user.write(
        "old",
        "<Any VersionTrellanePublish='5'><Properties><Batch.Pid Value='9'/></Properties></Any>");
    // A root named Any is accepted. Version and Pid come from the file, while the geometry setting
    // and the file list made before the load stay.
    ASSERT_TRUE(job.Load(user.path("old")));
    EXPECT_EQ(job.GetVersion(), "5");
    EXPECT_EQ(job.GetPid(), 9);
    EXPECT_TRUE(job.GetUpdateGeometry() && job.GetSaveInSameFolder());
    EXPECT_EQ(job.m_files.size(), 1);
}

TEST(LitBatchPropertiesTest, ThePlayersJobStartsFromTheProgramsSettings) {
    CLitVornicPreferences& defaults = CLitVornicPreferences::GetInstance();
    // The preferences are shared beyond this test, so the former value is copied now and put back
    // on any way out of the scope.
    const auto restore =
        qScopeGuard([&, former = defaults.GetIOHealing()] { defaults.SetIOHealing(former); });
    defaults.SetIOHealing(true);
    CLitKBatchProperties job;
    // Construction does not take over the healing preference; SetDefaults does.
    EXPECT_FALSE(job.GetHealing());
    job.SetDefaults();
    EXPECT_TRUE(job.GetHealing() && job.GetIOCheckTesselation());
    EXPECT_EQ(job.GetIOProfileHighRes(), "Default Profile");
}

/*
 * Checks how profiles are found, changed and stored as files, and how a document's image profile
 * is used and saved. Images is a small manager for one kind of profile, and Listener records what
 * it reports as short marks that tests compare in order. A profile read from a file is known by
 * its full path, the default one by its name. The manager searches folders taken from the shared
 * preferences, so the fixture sets these before any Initialise and clears them afterwards.
 */
#include "engine/settings/profiles/LitKProfileManager.h"

#include "engine/document/core/LitVornic.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/profiles/LitImageManager.h"
#include "platform/Xml.h"
#include "tests/engine/settings/UserFolder.h"

#include <gtest/gtest.h>

namespace {

class Images : public CLitKProfileManager {
public:
    // CLitProfileManager is a virtual base, so the most derived class has to construct it, even
    // though it is no direct parent.
    Images()
        : CLitProfileManager(10591, ".vrkHighResSet"),
          CLitKProfileManager(LIT_PATH_HIGH_RESOLUTION) {}

protected:
    // Supplies the empty set for this kind of profile. WidthOf relies on the type made here.
    LitRef<CLitProfileProperties> NewSet() const override { return LitMake<CLitImageProperties>(); }
};

class Listener : public CLitIObsProfile {
public:
    // Marks: + is added, - removed, = renamed and ! made current. The last two come with a key,
    // which is cut down to the bare file name, so "/a/Wall.vrkHighResSet" is noted as "=Wall".
    void OnProfileAdded(CLitObject*, const QString& name, const QString&) override {
        m_news.append("+" + name);
    }
    void OnProfileRemoved(CLitObject*, const QString&) override { m_news.append("-"); }
    void OnProfileRenamed(CLitObject*, const QString&, const QString& key) override {
        m_news.append("=" + QFileInfo(key).completeBaseName());
    }
    void OnCurrentProfileChanged(CLitObject*, const QString& key) override {
        m_news.append("!" + QFileInfo(key).completeBaseName());
    }

    // Empties the record as well, so the next check sees only what has happened since.
    QStringList Take() { return std::exchange(m_news, {}); }

private:
    QStringList m_news;
};

class LitProfileManagerTest : public ::testing::Test {
protected:
    LitProfileManagerTest() {
        CLitPreferences& preferences = CLitPreferences::GetInstance();
        preferences.SetPathFolderUser(m_user.path("user"));
        preferences.SetPathFolderInstall(m_user.path("program"));
        // Comes after the two folders are set, so that the search lists can be made from them.
        GetDataPathSet().Reset();
        m_manager->AddObserver(&m_listener);
    }
    ~LitProfileManagerTest() override {
        // One test replaces the manager, so this may run on a manager that the listener was never
        // added to.
        m_manager->RemoveObserver(&m_listener);
        CLitPreferences::GetInstance().RemoveAll();
    }

    int WidthOf(const QString& key) {
        // 0 stands for an unknown key or another type of profile. It can't be mistaken for the
        // default width of 1280.
        const auto* image = dynamic_cast<CLitImageProperties*>(m_manager->FindProfile(key));
        return image ? image->GetHiResolutionSizeX() : 0;
    }

    UserFolder m_user;
    Listener m_listener;
    LitRef<Images> m_manager = LitMake<Images>();
};

TEST_F(LitProfileManagerTest, profiles_are_files_in_the_folders_of_the_user_and_the_program) {
    m_user.write("user/Profiles/Large.vrkHighResSet",
                 R"(<X><ViewportManager.HiResolutionSizeX Value="9000"/></X>)");
    m_user.write("program/Profiles/Old.hset",
                 R"(<X><ViewportManager.HiResolutionSizeX Value="70"/></X>)");
    m_user.write("program/Profiles/Other.vset", "<X/>");
    // A name that isn't found leaves the default profile as the current one.
    m_manager->Initialise("no such profile");
    // The program's folder comes before the user's, and the default profile is last. Files ending
    // in .hset are taken too, while Other.vset belongs to another kind and is passed over.
    EXPECT_EQ(m_listener.Take(),
              QStringList({"+Old", "+Large", "+Default Profile", "!Default Profile"}));
    EXPECT_EQ(WidthOf(m_user.path("user/Profiles/Large.vrkHighResSet")), 9000);
    EXPECT_EQ(WidthOf(m_user.path("program/Profiles/Old.hset")), 70);
    EXPECT_EQ(WidthOf("Default Profile"), 1280);
    // "Large" is a name and no key, so nothing is found. FindProfileFile is the way from a name to
    // its file.
    EXPECT_EQ(WidthOf("Large"), 0);
    EXPECT_EQ(m_manager->FindProfileFile("Old"), m_user.path("program/Profiles/Old.hset"));
    EXPECT_EQ(m_manager->FindProfileFile("None"), "");
}

TEST_F(LitProfileManagerTest, a_new_profile_is_saved_renamed_and_deleted) {
    m_manager->Initialise();
    m_listener.Take();
    QString key;
    ASSERT_EQ(m_manager->AddProfile("Poster", key), LIT_PROFILE_DONE);
    EXPECT_EQ(m_manager->AddProfile("Poster", key), LIT_PROFILE_EXISTS);
    // AddProfile fills in the key, which is the future path, but the file appears only with
    // SaveProfile.
    EXPECT_FALSE(QFileInfo::exists(key));
    dynamic_cast<CLitImageProperties&>(*m_manager->FindProfile(key)).SetHiResolutionSizeX(5000);
    ASSERT_TRUE(m_manager->SaveProfile(key));
    // Drops the loaded object but still knows the profile. The rename below thus works on the file
    // alone, and the width of 5000 has to be read from it under the new name.
    m_manager->RescanProfiles();
    EXPECT_FALSE(m_manager->IsLoadedProfile(key));

    ASSERT_TRUE(m_manager->IsKnownProfile(key));
    const QString renamed = QFileInfo(key).path() + "/Wall.vrkHighResSet";
    ASSERT_EQ(m_manager->RenameProfile(key, renamed), LIT_PROFILE_DONE);
    EXPECT_FALSE(QFileInfo::exists(key));
    EXPECT_EQ(WidthOf(renamed), 5000);
    ASSERT_EQ(m_manager->DeleteProfile(renamed), LIT_PROFILE_DONE);
    EXPECT_FALSE(QFileInfo::exists(renamed));
    // Neither the refused second AddProfile nor the rescan leaves a mark.
    EXPECT_EQ(m_listener.Take(), QStringList({"+Poster", "=Wall", "-"}));
}

TEST_F(LitProfileManagerTest, the_default_profile_can_only_be_copied) {
    m_manager->Initialise();
    const QString name = m_manager->GetDefaultProfileName();
    EXPECT_EQ(m_manager->RenameProfile(name, "x"), LIT_PROFILE_READ_ONLY);
    EXPECT_EQ(m_manager->DeleteProfile(name), LIT_PROFILE_READ_ONLY);
    EXPECT_FALSE(m_manager->SaveProfile(name));
    EXPECT_EQ(m_manager->SetCurrentProfile("unknown"), LIT_PROFILE_UNKNOWN);
    EXPECT_EQ(m_manager->SetCurrentProfile(""), LIT_PROFILE_NO_NAME);
    // The copy has a path for its key and is no longer the default, so it can be saved where the
    // default can't.
    const QString copy = m_user.path("copy.vrkHighResSet");
    ASSERT_EQ(m_manager->CopyProfile(name, copy), LIT_PROFILE_DONE);
    EXPECT_TRUE(m_manager->SaveProfile(copy));
    EXPECT_EQ(m_manager->GetErrorText(LIT_PROFILE_READ_ONLY, "style", "A"),
              "The style 'A' is not modifiable");
}

TEST_F(LitProfileManagerTest, a_damaged_file_gives_the_defaults) {
    // The text breaks off inside an attribute. The profile is still listed and has the default
    // width of 1280 instead of being refused.
    m_user.write("user/Profiles/Cut.vrkHighResSet", "<X><ViewportManager.HiResolutionSizeX Val");
    m_manager->Initialise();
    EXPECT_EQ(WidthOf(m_user.path("user/Profiles/Cut.vrkHighResSet")), 1280);
}

TEST_F(LitProfileManagerTest, a_profile_outlives_its_manager) {
    m_manager->Initialise();
    // This reference keeps the profile alive when its manager goes. The owner has to be null by
    // then, or it would point to a destroyed manager.
    const LitRef<CLitProfileProperties> profile(m_manager->GetCurrentProfile());
    ASSERT_TRUE(profile);
    m_manager->RemoveObserver(&m_listener);
    m_manager = LitMake<Images>();
    EXPECT_EQ(profile->GetOwner(), nullptr);
}

TEST(LitImageManagerTest, stamps_images_with_what_the_profile_says) {
    const LitRef<CLitVornic> core = LitMake<CLitVornic>();
    CLitImageManager* const images = core->GetImageManager();
    ASSERT_TRUE(images);
    CLitImageProperties* const profile = images->GetCurrentProfile();
    ASSERT_TRUE(profile);
    // The user name alone has no effect: the text stays empty until the inlay as a whole is
    // switched on.
    profile->SetHiResolutionInlayUserName(true);
    EXPECT_EQ(images->GetInlayText(), "");
    profile->SetHiResolutionInlay(true);
    const QString name = images->GetInlayText();
    EXPECT_FALSE(name.isEmpty());
    profile->SetHiResolutionInlayDate(true);
    profile->SetHiResolutionInlayHour(true);
    // The parts come in a fixed order, name, date and hour, joined by " / ".
    const QStringList parts = images->GetInlayText().split(" / ");
    ASSERT_EQ(parts.size(), 3);
    EXPECT_EQ(parts[0], name);
    EXPECT_TRUE(parts[1].contains(QString::number(QDate::currentDate().year())));
}

TEST(LitImageManagerTest, documents_keep_how_their_images_are_smoothed) {
    platform::XmlDocument document;
    const platform::XmlElement section = document.root().appendElement("Server");
    const auto images = LitMake<CLitImageManager>();
    images->GetCurrentProfile()->SetHiResolutionAA(true);
    images->GetCurrentProfile()->SetHiResolutionAAType(0);
    // Far more passes than are allowed. The number comes back as 8, while the blur of 6 is within
    // its range and stays.
    images->GetCurrentProfile()->SetHiResolutionAAPassNumber(1000000);
    images->GetCurrentProfile()->SetHiResolutionAADepthFieldBlur(6);
    images->WriteXml(section, nullptr);

    const auto read = LitMake<CLitImageManager>();
    // Initialise runs after this and must not put the defaults or a profile file over what the
    // document has brought.
    read->ReadXml(section);
    // As the dialogs do.
    read->Initialise(read->GetCurrentProfileName());
    const CLitImageProperties& profile = *read->GetCurrentProfile();
    EXPECT_TRUE(profile.GetHiResolutionAA());
    EXPECT_EQ(profile.GetHiResolutionAAType(), 0);
    EXPECT_EQ(profile.GetHiResolutionAAPassNumber(), 8); // no picture takes forever
    EXPECT_EQ(profile.GetHiResolutionAADepthFieldBlur(), 6);
}

} // namespace

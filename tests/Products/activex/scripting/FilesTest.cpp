#include "tests/Products/activex/scripting/ScriptedDocument.h"

#include <QImage>
#include <QProcess>

namespace {

class ScriptedFiles : public ScriptedDocument {
protected:
    std::size_t CountActors() {
        LitActorList actors;
        GetCore().GetSceneManager()->GetAllActors(actors);
        return actors.size();
    }
};

} // namespace

TEST_F(ScriptedFiles, a_saved_document_opens_with_its_password_only) {
    EXPECT_FALSE(Call("SaveVRK", m_user.path("none.vrk"), "").toBool());
    OpenSample();
    const std::size_t actors = CountActors();
    m_api.m_bModified = true;
    EXPECT_TRUE(Call("SaveVRK", m_user.path("locked.vrk"), "gear").toBool());
    EXPECT_FALSE(m_api.m_bModified);
    EXPECT_NE(QProcess::execute("unzip", {"-tqq", "-P", "wrong", m_user.path("locked.vrk")}), 0);

    m_prompts.passwords = {"wrong", "gear"};
    Open("locked.vrk");
    EXPECT_TRUE(m_prompts.passwords.empty());
    EXPECT_EQ(CountActors(), actors);
    EXPECT_EQ(Get("Password").toString(), "gear");

    EXPECT_FALSE(Call("SaveVRK", m_user.path("no/such/folder.vrk"), "").toBool());
    Put("Password", "other");
    EXPECT_EQ(Get("Password").toString(), "other");
    EXPECT_TRUE(m_api.m_bModified);
}

TEST_F(ScriptedFiles, a_saved_document_is_of_the_kind_that_its_name_says) {
    OpenSample();
    const std::size_t actors = CountActors();
    for (const char* const name : {"copy.vrk", "copy.vrkXml", "other.vrkProj"}) {
        SCOPED_TRACE(name);
        EXPECT_TRUE(Call("SaveVRK", m_user.path(name), "").toBool());
        Open(name);
        EXPECT_EQ(CountActors(), actors);
    }
    // Only packages are encrypted.
    EXPECT_FALSE(Call("SaveVRK", m_user.path("locked.vrkXml"), "gear").toBool());
    EXPECT_FALSE(QFile::exists(m_user.path("locked.vrkXml")));
}

TEST_F(ScriptedFiles, a_document_without_the_right_is_not_saved) {
    OpenSample();
    LitDocumentRecord& record = GetCore().GetIOManager()->m_record;
    record.m_nRights &= ~std::uint32_t(LIT_RIGHT_SAVE);
    EXPECT_FALSE(Call("SaveVRK", m_user.path("copy.vrk"), "").toBool());
    EXPECT_FALSE(QFile::exists(m_user.path("copy.vrk")));
}

TEST_F(ScriptedFiles, images_show_the_viewport) {
    OpenSample();
    for (const char* const method : {"SaveImage", "SaveImageFullViewport"}) {
        SCOPED_TRACE(method);
        const QString path = m_user.path(method) + ".bmp";
        EXPECT_TRUE(Call(method, path).toBool());
        const QImage image(path);
        ASSERT_FALSE(image.isNull());
        EXPECT_NE(image.pixelColor(image.rect().center()), image.pixelColor(3, 3));
        EXPECT_FALSE(Call(method, m_user.path("no/such/folder/a.bmp")).toBool());
    }
}

TEST_F(ScriptedFiles, a_merged_file_joins_the_document) {
    OpenSample();
    const LitRef<CLitVornic> core = MakeDocument();
    core->GetSceneManager()->CreateScene();
    AddPart(*core, *core->GetSceneManager()->GetAssyRoot(), "Wedge", "Wedge", 5);
    TakeInEverything(*core);
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, m_user.path("wedge.vrk"), {}));

    const std::size_t actors = CountActors();
    m_api.m_events.clear();
    m_api.m_bModified = false;
    Call("Merge", m_user.path("wedge.vrk"));
    EXPECT_EQ(CountActors(), actors + 1);
    EXPECT_TRUE(m_api.m_bModified);
    EXPECT_EQ(m_api.Heard("BeginLoadModel").size(), 1);
    EXPECT_TRUE(m_api.Heard("EndLoadModel").join(u' ').contains("Wedge"));
}

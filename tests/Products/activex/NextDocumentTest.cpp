/*
 * Drives the control as a page would, mostly through its scripting names, and checks what becomes
 * of the shown document when another is asked for. The fixture is both the control's site and its
 * event sink, and SetUp leaves a sample document shown in a real window, from which the tests
 * start. A put of FileName or a followed link may finish after the call returns, so the tests wait
 * for the document's path or for a message in m_prompts. Answers to expected questions are laid
 * into m_prompts beforehand.
 */
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/storage/io/LitIOManager.h"
#include "Fennix/values/LitLink.h"
#include "gui/player/LitOGLWnd.h"
#include "gui/player/LitPWFrameWnd.h"
#include "Products/activex/LitPackedDocument.h"
#include "Products/activex/TrellaneEmbeddedCtrl.h"
#include "tests/engine/settings/UserFolder.h"
#include "tests/Fennix/net/TestServers.h"
#include "tests/Products/activex/MadeControl.h"
#include "tests/samples/SampleDocument.h"
#include "tests/support/RealInput.h"
#include "tests/support/ScriptedPrompts.h"

#include <gtest/gtest.h>

#include <QDateTime>
#include <QFileInfo>

#include <functional>

namespace {

/// A page that goes on to the next document while its user has work in the present one.
class NextDocumentTest : public testing::Test, public platform::Site, public platform::EventSink {
protected:
    void SetUp() override {
        m_control = test::MakeControl();
        ASSERT_TRUE(m_control);
        m_control->setSite(this);
        m_control->events().subscribe(*this);
        m_control->reset();
        m_page.resize(700, 500);
        QWidget* const frame = m_control->activate();
        ASSERT_TRUE(frame);
        frame->setGeometry(m_page.rect());
        ASSERT_TRUE(showActive(m_page));
        ASSERT_TRUE(WriteSample(m_former));
        Put("FileName", m_former);
        ASSERT_TRUE(WaitForDocument(m_former));
    }
    // The site is this fixture, so the control is deactivated and parted from it while the fixture
    // and its page still exist.
    void TearDown() override {
        m_control->deactivate();
        m_control->setSite(nullptr);
        m_control = nullptr;
    }

    void Put(const char* name, const QString& value) {
        m_control->invokeByName(name, platform::InvokeKind::Put, {value});
    }
    QString GetPassword() {
        return m_control->invokeByName("Password", platform::InvokeKind::Get).value.toString();
    }
    // Without a password the second argument is empty, which keeps the lock the shown document
    // has: a later save of this kind still yields "own".
    void Save(const QString& path, const QString& password = {}) {
        const QVariantList arguments{path, password};
        EXPECT_TRUE(m_control->invokeByName("SaveVRK", platform::InvokeKind::Call, arguments)
                        .value.toBool());
    }
    bool WaitForDocument(const QString& path) {
        return waitFor([&] { return m_control->GetDocumentPath() == path; });
    }
    // 350,250 is the middle of the 700 by 500 page.
    void Click() { EXPECT_TRUE(sendAndHandle(toCommands(m_page, {"at 350,250", "click 2"}))); }
    void Work() {
        Click();
        m_control->GetVornic()->GetCommandManager()->SetModified();
    }

    QWidget* parentWidget() const override { return const_cast<QWidget*>(&m_page); }
    void onEvent(std::int32_t id, QVariantList&) override {
        constexpr int link = 102;
        if (id == link && m_onLink) m_onLink();
    }

    // Declared first because the two paths below are built from it in their initialisers.
    const UserFolder m_user;
    const QString m_former = m_user.path("former.vrk"), m_next = m_user.path("next.vrk");
    ScriptedPrompts m_prompts;
    QWidget m_page;
    std::shared_ptr<CtrellaneEmbeddedCtrl> m_control;
    std::function<void()> m_onLink;
};

} // namespace

TEST_F(NextDocumentTest, APasswordForItLocksNoOther) {
    Save(m_next, "gear");
    // Changes the former document, leaves it, has it saved on the way, then comes back and yields
    // the password it is locked with. If the password meant for m_next slipped into that save,
    // "gear" would come out here.
    const auto saveAndReturn = [this](const std::function<void()>& leave) {
        m_prompts.answers = {platform::PromptAnswer::Save};
        Work();
        leave();
        EXPECT_TRUE(WaitForDocument(m_next));
        // The one answer must be used up, which shows that the question was really asked.
        EXPECT_TRUE(m_prompts.answers.empty());
        // No password is put for the way back, so a file locked with "own" has to open without the
        // page giving it again.
        Put("FileName", m_former);
        EXPECT_TRUE(WaitForDocument(m_former));
        return GetPassword();
    };
    for (const char* const own : {"", "own"}) {
        Save(m_former, own);
        EXPECT_EQ(saveAndReturn([this] {
                      Put("Password", "gear");
                      Put("FileName", m_next);
                  }),
                  own);
        EXPECT_EQ(saveAndReturn([this] {
                      // The password comes after the link was followed here, yet it still belongs
                      // to the link's target.
                      m_control->OnLinkActivated(nullptr, CLitLink(m_next, true));
                      Put("Password", "gear");
                  }),
                  own);
    }
    // The last round left the former document locked with "own". Putting another password does not
    // change that lock on saving, whereas putting an empty one, as below, takes it off.
    Put("Password", "gear");
    Save(m_former);
    EXPECT_EQ(GetPassword(), "own");
    Put("Password", "");
    Save(m_former);
    EXPECT_EQ(GetPassword(), "");

    // What was locked stays so where it was merged.
    Put("Password", "gear");
    // The former document is unlocked until it takes in m_next, which is locked with "gear". It
    // must then keep that lock through saving and reopening.
    m_control->invokeByName("Merge", platform::InvokeKind::Call, {m_next});
    EXPECT_EQ(saveAndReturn([this] { Put("FileName", m_next); }), "gear");
}

TEST_F(NextDocumentTest, APasswordForALinkDoesNotLockWhatIsShownUntilThen) {
    // Keeps requests to this machine away from a proxy set in the environment, so that the address
    // itself fails.
    const servers::Variable direct("no_proxy", "127.0.0.1");
    // The password is put from within the link event, before it is known whether the target can be
    // had.
    m_onLink = [this] { Put("Password", "gear"); };
    const auto expectUnlocked = [this] {
        EXPECT_TRUE(dynamic_cast<CLitPWFrameWnd&>(*m_control->activate()).GetView()->OnFileSave());
        EXPECT_EQ(GetPassword(), "");
    };
    for (const QString& target : {QStringLiteral("view://Inside"), m_user.path("missing.vrk"),
                                  QStringLiteral("http://127.0.0.1:1/far.vrk")}) {
        SCOPED_TRACE(target.toStdString());
        m_control->OnLinkActivated(nullptr, CLitLink(target, true));
        expectUnlocked();
    }
    // Two of the three targets name documents that cannot be loaded, so the check is repeated once
    // two messages have come.
    EXPECT_TRUE(waitFor([this] { return m_prompts.texts.size() > 1; })) << "it isn't there";
    expectUnlocked();
    // The password has locked nothing, but it is not lost: it stays among those tried for
    // documents.
    EXPECT_TRUE(m_control->GetVornic()->GetIOManager()->GetKnownPasswords().contains("gear"));
}

TEST_F(NextDocumentTest, LeavesTheFormerOneAsItWasWhenItCannotBeHad) {
    const servers::Variable direct("no_proxy", "127.0.0.1");
    const QString far = "http://127.0.0.1:1/far.vrk";
    const auto savePage = [this] {
        platform::PropertyBag page;
        m_control->save(page);
        return page;
    };
    // The page keeps the address it asked for, even while the former document is still the one
    // shown.
    const auto expectFar = [&] {
        EXPECT_EQ(savePage().read("FileName", platform::ValueType::Text), far);
    };
    const auto waitForFailure = [this] {
        EXPECT_TRUE(waitFor([this] { return !m_prompts.texts.isEmpty(); }));
        // Cleared so that the next wait cannot be met by an old message.
        m_prompts.texts.clear();
        EXPECT_TRUE(m_control->isModified());
    };
    const auto saveAs = [this](const char* name) {
        auto& frame = dynamic_cast<CLitPWFrameWnd&>(*m_control->activate());
        EXPECT_TRUE(frame.GetView()->SaveDocumentAs(m_user.path(name)));
    };
    const auto fail = [&] {
        Put("FileName", far);
        waitForFailure();
        // After the failure the shown document can still be saved, both as a copy and under its
        // own path.
        Save(m_next);
        Save(m_control->GetDocumentPath());
    };
    fail();
    saveAs("after.vrk");
    expectFar();
    Put("FileName", far);
    // Saved under a new name between the request and its failure, which must not undo the new
    // name's use.
    saveAs("meanwhile.vrk");
    waitForFailure();
    Save(m_control->GetDocumentPath());
    expectFar();

    // What lies in the page stays there, also while a link's document is shown.
    Put("FileName", m_former);
    EXPECT_TRUE(WaitForDocument(m_former));
    m_control->invokeByName("Zelvic3DPack", platform::InvokeKind::Put, {true});
    const platform::PropertyBag page = savePage();
    m_control->load(page);
    const auto expectPacked = [&](const QString& path) {
        // A missing or unreadable value ends as an empty path, so the comparison below fails
        // instead of reading an empty optional.
        const QVariant text =
            savePage().read("Zelvic3DString", platform::ValueType::Text).value_or(QVariant());
        const auto document = LitPackedDocument::FromText(text.toString());
        EXPECT_EQ(document ? document->m_path : QString(), path);
    };
    // Loading the page unpacks the document into a file of its own, hence a path other than
    // m_former.
    const QString packed = m_control->GetDocumentPath();
    EXPECT_NE(packed, m_former);
    m_user.write("damaged.vrk", "PK");
    // Holding the reference keeps the object alive, so an equal pointer later means the same
    // document and not a new one at a reused address.
    const LitRef<CLitVornic> core(m_control->GetVornic());
    // A drawing is read within the call.
    for (const char* const property : {"FileName", "DrawingName"})
        for (const QString& next : {far, m_user.path("missing.vrk"), m_user.path("damaged.vrk")}) {
            SCOPED_TRACE(property + next.toStdString());
            Put(property, next);
            // Saves the page before the failure is awaited, since a page may be saved while a
            // request is still running.
            savePage();
            waitForFailure();
            expectPacked(packed);
            EXPECT_EQ(m_control->GetVornic(), core);
        }
    // The link's document is now shown, but the page must go on saving the one packed in it.
    m_control->OnLinkActivated(nullptr, CLitLink(m_former, true));
    EXPECT_TRUE(WaitForDocument(m_former));
    fail();
    expectPacked(packed);

    // Also if it was never shown.
    m_control->deactivate();
    m_control->setSite(nullptr);
    m_control = test::MakeControl();
    m_control->setSite(this);
    m_control->load(page);
    // Asked for before the first activation, so the failure has to bring up the packed document,
    // which has not been on screen in this control.
    Put("FileName", far);
    m_control->activate();
    waitForFailure();
    EXPECT_TRUE(waitFor([this] { return !m_control->GetDocumentPath().isEmpty(); }));
    // Compared with the control's present path, as this control need not unpack to the same file
    // as the one before.
    expectPacked(m_control->GetDocumentPath());
}

TEST_F(NextDocumentTest, WhoGoesOnInACopyWithAllOfHisWorkIsAskedNothing) {
    const QDateTime time = QFileInfo(m_former).lastModified();
    for (const bool worksOn : {false, true}) {
        Work();
        Save(m_next);
        if (worksOn) Click();
        // Needed in the second round alone, where a click follows the copy. The first round leaves
        // it unused, and the assignment replaces it.
        m_prompts.answers = {platform::PromptAnswer::Discard};
        Put("FileName", m_next);
        EXPECT_TRUE(WaitForDocument(m_next));
        // The flag counts as 0 or 1: no message while the copy holds all the work, one in total
        // after the extra click.
        EXPECT_EQ(m_prompts.texts.size(), worksOn);
        Put("FileName", m_former);
        EXPECT_TRUE(WaitForDocument(m_former));
    }
    // Neither going on unasked nor discarding may write to the former file.
    EXPECT_EQ(QFileInfo(m_former).lastModified(), time);
}

#pragma once

#include "gui/player/LitOGLWnd.h"
#include "Products/trellanePlayer/MainFrame.h"
#include "Products/trellanePlayer/TrellanePlayerApp.h"
#include "tests/engine/settings/UserFolder.h"
#include "tests/samples/SampleDocument.h"
#include "tests/support/RealInput.h"
#include "tests/support/ScriptedPrompts.h"

#include <gtest/gtest.h>

/// The player of a new user, on the screen.
class OpenPlayer : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(m_player.InitInstance({}));
        ASSERT_TRUE(showActive(GetFrame()));
    }
    void TearDown() override { m_player.ExitInstance(); }

    CMainFrame& GetFrame() { return *m_player.GetMainFrame(); }
    bool Run(int command) { return GetFrame().GetCommands().Run(command); }

    void Open(const QString& name) {
        GetFrame().GetVornic()->SetName("before");
        GetFrame().OpenDocument(m_user.path(name), false);
        ASSERT_TRUE(waitFor([&] { return GetFrame().GetVornic()->GetName() != "before"; }));
        ASSERT_EQ(GetFrame().GetView()->GetPath(), m_user.path(name));
    }
    void WriteAndOpen(const QString& name) {
        ASSERT_TRUE(WriteSample(m_user.path(name)));
        Open(name);
    }

    UserFolder m_user;
    ScriptedPrompts m_prompts;
    CtrellanePlayerApp m_player;
};

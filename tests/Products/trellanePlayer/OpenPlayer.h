#pragma once

#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/document/core/LitVornic.h"
#include "gui/controls/frame/LitGUISettings.h"
#include "gui/player/LitOGLWnd.h"
#include "Products/trellanePlayer/MainFrame.h"
#include "Products/trellanePlayer/TrellanePlayerApp.h"
#include "tests/engine/settings/UserFolder.h"
#include "tests/samples/SampleDocument.h"
#include "tests/support/RealInput.h"
#include "tests/support/ScriptedPrompts.h"

#include <gtest/gtest.h>

#include <stdexcept>

/// The player of a new user, on the screen.
class OpenPlayer : public testing::Test {
protected:
    void SetUp() override {
        // What panes and dialogs remember, such as an order of rows, outlives the last test's user.
        CLitGUISettings::Instance().SetDefaults();
        ASSERT_TRUE(m_player.InitInstance({}));
        ASSERT_TRUE(showActive(GetFrame()));
    }
    void TearDown() override { m_player.ExitInstance(); }

    CMainFrame& GetFrame() { return *m_player.GetMainFrame(); }
    /// To the end of the playback that it begins.
    bool Run(int command) {
        const bool runs = GetFrame().GetCommands().Run(command);
        const CLitVornic* const core = GetFrame().GetVornic();
        if (core && (command == COMMAND_PLAY || command == COMMAND_PLAY_REVERSE))
            core->GetKeyframer()->WaitForEnd();
        return runs;
    }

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

    /// Whether the player asks anything when it is closed. It stays open.
    bool AsksOnClosing() {
        m_prompts.texts.clear();
        m_prompts.answers = {platform::PromptAnswer::Cancel};
        // What still moves ends first.
        GetFrame().close();
        EXPECT_TRUE(
            waitFor([this] { return GetFrame().isHidden() || !m_prompts.texts.isEmpty(); }));
        EXPECT_EQ(GetFrame().isHidden(), m_prompts.texts.isEmpty());
        GetFrame().show();
        m_prompts.answers.clear();
        return !m_prompts.texts.isEmpty();
    }

    /// The only widget of its class.
    template <class Widget>
    Widget& FindPane() {
        for (QWidget* const widget : GetFrame().findChildren<QWidget*>())
            if (auto* const pane = dynamic_cast<Widget*>(widget)) return *pane;
        throw std::runtime_error("no such pane");
    }

    /// Actions of sendInput; each arrives before the next is sent.
    void Do(const QStringList& actions) {
        for (const QString& action : actions)
            ASSERT_TRUE(sendAndHandle(toCommands(GetFrame(), {action})));
    }
    /// The action that moves the pointer to a place in a widget of the window.
    QString At(const QWidget& widget, const QPoint& place) {
        const QPoint point = widget.mapTo(&GetFrame(), place);
        return QStringLiteral("at %1,%2").arg(point.x()).arg(point.y());
    }

    UserFolder m_user;
    ScriptedPrompts m_prompts;
    CtrellanePlayerApp m_player;
};

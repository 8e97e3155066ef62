/*
 * Puts a player window on the screen and lets tests call the scripting interface by member name,
 * as a script would. SetUp shows the frame, Open loads a document and binds the interface to its
 * core, and Call, Get and Put all go through Invoke to the dispatch table. What the core reports
 * in return is collected as lines of text in ScriptedApi. Open has to come before any script call,
 * because until then the interface has no core.
 */
#pragma once

#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/services/LitAppInfo.h"
#include "gui/player/LitOGLWnd.h"
#include "gui/player/LitPWFrameWnd.h"
#include "platform/DispatchTable.h"
#include "Products/activex/scripting/LitVornicAPI.h"
#include "tests/engine/settings/UserFolder.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/samples/SampleDocument.h"
#include "tests/support/RealInput.h"
#include "tests/support/ScriptedPrompts.h"

#include <QImage>
#include <QPixmap>
#include <QScreen>
#include <QWindow>

#include <cstdlib>
#include <functional>

/// The player's frame as a host uses it.
class ScriptedFrame : public CLitPWFrameWnd {
public:
    // Success is judged by the assembly root having children, whatever OpenModel returns, so a
    // model without parts counts as not opened. The scene is updated before the window gets the
    // path.
    bool Open(const QString& path) {
        PrepareNewDocument();
        GetVornic()->GetIOManager()->OpenModel(path);
        GetVornic()->GetSceneManager()->UpdateScene();
        if (GetView()) GetView()->SetPath(path, CLitOGLWnd::GetFileStates(path));
        UpdateAfterLoad();
        return GetVornic()->GetSceneManager()->GetAssyRoot()->HasChildren();
    }
};

/// Notes what a script would hear, a line each: "ChangePos 12".
class ScriptedApi : public CLitVornicAPI {
public:
    bool m_bUseGUID = false;
    bool m_bModified = false;
    QStringList m_events;
    /// Called for every event.
    std::function<void(const QString& event)> m_handler;

    /// The events of that name.
    QStringList Heard(const QString& name) const { return m_events.filter(name + u' '); }

    bool GetUseGUID() const override { return m_bUseGUID; }
    QString GetDocumentPath() const override {
        return GetViewWindow() ? GetViewWindow()->GetPath() : QString();
    }
    void SetModified(bool modified) override { m_bModified = modified; }
    // The request is only noted; no document is opened.
    void OpenDocument(const QString& path) override { Note("OpenDocument", path); }

    void NotifyChangeSelection(const QString& text) override { Note("ChangeSelection", text); }
    void NotifyGetHighlight(const QString& text) override { Note("GetHighlight", text); }
    void NotifyLooseHighlight(const QString& text) override { Note("LooseHighlight", text); }
    void NotifyClick(const QString& text) override { Note("Click", text); }
    void NotifyChangeViews(const QString& text) override { Note("ChangeViews", text); }
    void NotifyLink(const QString& text, bool autoLink) override {
        Note(autoLink ? "AutoLink" : "Link", text);
    }
    void NotifyChangeProperties(const QString& text) override { Note("ChangeProperties", text); }
    // Numbers are written with up to six significant digits: 12 gives "12" and 12.34567 gives
    // "12.3457".
    void NotifyChangePos(float time) override { Note("ChangePos", QString::number(time)); }
    void NotifyPlayChangePos(float time) override { Note("PlayChangePos", QString::number(time)); }
    void NotifyPlayBegin(float time) override { Note("PlayBegin", QString::number(time)); }
    void NotifyPlayEnd(float time) override { Note("PlayEnd", QString::number(time)); }
    void NotifyChangeMarker(const QString& text) override { Note("ChangeMarker", text); }
    void NotifyPlayChangeMarker(const QString& text) override { Note("PlayChangeMarker", text); }
    void NotifyChangeConfiguration(const QString& text) override {
        Note("ChangeConfiguration", text);
    }
    void NotifyChangeLayer(const QString& text) override { Note("ChangeLayer", text); }
    void NotifyAddActors(const QString& text) override { Note("AddActors", text); }
    void NotifyRemoveActors(const QString& text) override { Note("RemoveActors", text); }
    // With no text to add, the line is the name and a trailing space, which Heard relies on to
    // find it.
    void NotifyBeginLoadModel() override { Note("BeginLoadModel", {}); }
    void NotifyEndLoadModel(const QString& text) override { Note("EndLoadModel", text); }
    void NotifyChangeVisibility(const QString& text) override { Note("ChangeVisibility", text); }

private:
    // The line is stored before the handler runs, so a handler finds its own event already in
    // m_events.
    void Note(const char* name, const QString& text) {
        m_events << QString(name) + u' ' + text;
        if (m_handler) m_handler(m_events.back());
    }
};

/// A document on the screen, in the hands of a script that calls members by name.
class ScriptedDocument : public testing::Test {
protected:
    void SetUp() override {
        // The kind is set on a shared instance before the frame is created, so the frame is built
        // as the ActiveX player.
        CLitAppInfo::Instance().SetKind(CLitAppInfo::LIT_APP_PLAYER_ACTIVEX);
        m_frame.Create();
        m_frame.resize(900, 600);
        ASSERT_TRUE(showActive(m_frame));
    }
    void TearDown() override { m_api.SetVornic(nullptr); }

    void Open(const QString& name) {
        // The interface lets go of the old core before the frame loads another document, and takes
        // the pointer afresh afterwards. A failed ASSERT leaves this method only; the calling test
        // goes on.
        m_api.SetVornic(nullptr);
        ASSERT_TRUE(m_frame.Open(m_user.path(name)));
        m_api.SetVornic(m_frame.GetVornic());
        m_api.ObserveCore(true);
        // Without smoothing, a camera move has no transition that a test would have to wait for.
        GetCore().GetViewportManager()->SetCameraSmoothTime(0);
        // Waits for the first painting, so that a grabbed picture has content.
        ASSERT_TRUE(waitFor([this] { return m_frame.GetView()->GetViewport()->WasPainted(); }));
    }
    /// A gear motor with an animation, markers, annotations and views.
    void OpenSample() {
        ASSERT_TRUE(WriteSample(m_user.path("sample.vrk")));
        Open("sample.vrk");
    }

    CLitVornic& GetCore() { return *m_frame.GetVornic(); }
    CLitViewport& GetViewport() { return *m_frame.GetView()->GetViewport(); }

    /// Where the camera stands and how much it sees, in the precision of texts.
    std::string GetLook() {
        const CLitNavigator::View view = GetViewport().GetNavigator()->GetView();
        const sglVec3f eye = view.m_location.GetFrame().GetOrigin();
        return QString::asprintf("%.2f %.2f %.2f, %.4f", eye.x, eye.y, eye.z, view.m_dFieldOfView)
            .toStdString();
    }

    QImage GrabPicture() {
        QWindow& window = *GetViewport().GetWindow();
        // Taken from the screen, not rendered anew, so the window has to be visible and uncovered.
        return window.screen()->grabWindow(window.winId()).toImage();
    }
    /// But for the pixels that change while edges become smoother.
    bool ShowsLike(const QImage& other) {
        // Compares the green channel only and counts pixels that differ by more than 60. Fewer
        // than one in 500 may do so: at 900 x 600 that is 540000 / 500 = 1080, so 1079 still pass.
        // The other picture must be at least as large, since it is read at the same coordinates.
        const QImage picture = GrabPicture();
        int count = 0;
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x)
                count += std::abs(qGreen(picture.pixel(x, y)) - qGreen(other.pixel(x, y))) > 60;
        return count < picture.width() * picture.height() / 500;
    }

    // An unknown name fails the test and gives an invalid QVariant. Another status than Ok is
    // reported too, but the value is still returned. EXPECT is used because ASSERT can't stand in
    // a method that returns a value.
    QVariant Invoke(const QString& name, platform::InvokeKind kind, const QVariantList& arguments) {
        const auto& table = platform::DispatchTable<CLitVornicAPI>::registered();
        const auto id = table.idOfName(name);
        EXPECT_TRUE(id) << name.toStdString();
        if (!id) return {};
        const platform::InvokeResult result = table.invoke(m_api, *id, kind, arguments);
        EXPECT_EQ(result.status, platform::Status::Ok) << name.toStdString();
        return result.value;
    }
    template <class... Arguments>
    QVariant Call(const QString& name, const Arguments&... arguments) {
        // Each argument becomes one QVariant, in order. A QVariant is copied and not nested, so
        // the result of one Call can be an argument of another.
        return Invoke(name, platform::InvokeKind::Call, {QVariant(arguments)...});
    }
    QVariant Get(const QString& name) { return Invoke(name, platform::InvokeKind::Get, {}); }
    void Put(const QString& name, const QVariant& value) {
        Invoke(name, platform::InvokeKind::Put, {value});
    }

    // Members are destroyed in reverse order: the interface first, then the frame, and the folder
    // last, so its files outlast the window that uses them.
    UserFolder m_user;
    ScriptedPrompts m_prompts;
    ScriptedFrame m_frame;
    ScriptedApi m_api;
};

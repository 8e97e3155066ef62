/*
 * Drives an embedded control the way a host page does: by name with Get, Put and Call, by its C++
 * methods, and by simulated clicks, keys and commands. The fixture plays the host itself, as the
 * control's site and as the sink of its events. A typical test opens a sample document, changes it
 * as script or as user, saves it to a file or a PropertyBag, loads that again and compares.
 * Opening may finish later, so many checks wait in waitFor(), while prompts are answered from a
 * prepared list. Events are recorded and can be handed to a callback, which lets a test call back
 * into the control in the middle of its work.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/annotations/text/LitText.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitCmdTransform.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/document/core/LitProjectPropSet.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitGLProgressBar.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/viewport/LitViewportPropSet.h"
#include "engine/views/LitLinkManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitUntakenChanges.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/values/LitLink.h"
#include "gui/controls/dialogs/LitControlIds.h"
#include "gui/pages/document/LitPageProject.h"
#include "gui/player/LitOGLWnd.h"
#include "gui/player/LitPWFrameWnd.h"
#include "Products/activex/LitPackedDocument.h"
#include "Products/activex/TrellaneEmbeddedApp.h"
#include "Products/activex/TrellaneEmbeddedCtrl.h"
#include "tests/engine/settings/UserFolder.h"
#include "tests/Fennix/net/TestServers.h"
#include "tests/Products/activex/MadeControl.h"
#include "tests/samples/SampleDocument.h"
#include "tests/support/Controls.h"
#include "tests/support/RealInput.h"
#include "tests/support/ScriptedPrompts.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QCheckBox>
#include <QCloseEvent>
#include <QComboBox>
#include <QDateTime>
#include <QDockWidget>
#include <QEventLoop>
#include <QFile>
#include <QFileInfo>
#include <QPainter>
#include <QPushButton>
#include <QScreen>
#include <QTimer>
#include <QWindow>

#include <algorithm>
#include <functional>

using platform::InvokeKind;
using platform::PropertyBag;

namespace {

/// A page with one control.
class ControlTest : public testing::Test, public platform::Site, public platform::EventSink {
protected:
    // The site and the event sink are attached before reset() gives the properties their starting
    // values, so the control has its host from the first step. One test also calls this directly
    // to get a fresh control within the same fixture, so nothing here may rely on being run once.
    void SetUp() override {
        m_control = test::MakeControl();
        ASSERT_TRUE(m_control);
        m_control->setSite(this);
        m_control->events().subscribe(*this);
        m_control->reset();
        m_page.resize(700, 500);
    }
    // Deactivates while the site is still attached, then detaches it, and drops the fixture's
    // reference last. A test that calls this itself has to call SetUp() afterwards, because this
    // runs again at the end and uses m_control.
    void TearDown() override {
        m_control->deactivate();
        m_control->setSite(nullptr);
        m_control = nullptr;
    }

    // Hands back the value and drops the status, so a property that can't be read shows up in the
    // comparison of the caller and not here.
    QVariant Get(const char* name) { return m_control->invokeByName(name, InvokeKind::Get).value; }
    // Checks that the control accepted the value, not that it took effect. A document named this
    // way may still be on its way when this returns.
    void Put(const char* name, const QVariant& value) {
        EXPECT_EQ(m_control->invokeByName(name, InvokeKind::Put, {value}).status,
                  platform::Status::Ok)
            << name;
    }

    /// Shows the sample document.
    void Open() {
        // A failed ASSERT leaves just this function, and the calling test goes on. The sample is
        // written anew at each call, so a test that opens twice starts from the original content
        // again.
        ASSERT_TRUE(WriteSample(m_user.path("sample.vrk")));
        // The window belongs to the control. It outlives deactivate(): many tests activate again
        // and expect this very pointer back.
        m_frame = dynamic_cast<CLitPWFrameWnd*>(m_control->activate());
        ASSERT_TRUE(m_frame);
        m_frame->setGeometry(m_page.rect());
        ASSERT_TRUE(showActive(m_page));
        // A document put in DrawingName is expected to be open when Put() returns, as the next
        // line checks. Most tests that go through FileName wait for the path instead, since that
        // way may involve a question or a download.
        Put("DrawingName", m_user.path("sample.vrk"));
        ASSERT_EQ(m_control->GetDocumentPath(), m_user.path("sample.vrk"));
    }

    /// By script, in the document that is shown.
    /// @{
    QVariant AddGroup() {
        // Returns what the script gets as the name of its new group. Tests keep it across saving
        // and loading and hand it to IsThere(), so it has to stay the same in the file.
        return m_control->invokeByName("CreateAssyGroup", InvokeKind::Call, {QStringLiteral("-1")})
            .value;
    }
    bool IsThere(const QVariant& group) {
        // A group counts as present when the control names parents for it. An empty answer means
        // that the document that scripts reach at the moment doesn't have it.
        return m_control->invokeByName("GetAssyParents", InvokeKind::Call, {group}).value != "";
    }
    /// @}

    void Save(const QString& path) {
        // The second argument is the place of a password, which another test fills in. A refused
        // save is reported here but doesn't stop the test.
        EXPECT_TRUE(
            m_control->invokeByName("SaveVRK", InvokeKind::Call, {path, QString()}).value.toBool());
    }

    /// By the user.
    void MovePart(float distance) {
        // Goes through the command manager, so the move lands in the undo history and counts as
        // work of the user, unlike the changes that scripts make by name. The translation is added
        // to where the part is: two calls with 3 leave it 6 further along x.
        const auto move = LitMake<CLitCmdTransform>(m_control->GetVornic());
        move->SetFromWorldMatrix({FindPart()}, sglMatrixf::translation({distance, 0, 0}), {});
        m_control->GetVornic()->GetCommandManager()->PushCommand(move);
    }
    // Sets one property of one object as an undoable step, by the same way through the command
    // manager as MovePart().
    void Give(CLitModifiable& object, const LitRef<CLitProperty>& value) {
        CLitVornic& core = *m_control->GetVornic();
        const auto command = LitMake<CLitCmdChangePropertyMap>(core.GetPropertyManager());
        command->GetMap().SetProperty(&object, value);
        core.GetCommandManager()->PushCommand(command);
    }
    // Looks in the document that is current now, so the result must not be kept across the opening
    // of another one.
    CLitActor* FindPart(const QString& name = QStringLiteral("Cable gland")) {
        const LitActorList parts =
            m_control->GetVornic()->GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY);
        // The part has to exist, as the result of the search is dereferenced at once. Of several
        // parts with the same name the first one is taken.
        return *std::ranges::find(parts, name, &CLitActor::GetDisplayName);
    }
    /// As scripts name it.
    QString Name(const char* part) {
        // Builds the selection text from the ident of the part, which is looked up at the time of
        // the call.
        return QStringLiteral("<CLitSelection><CLitModifiable Ident=\"%1\"/></CLitSelection>")
            .arg(FindPart(part)->GetIdent());
    }
    /// In a view that is shown anew.
    float GetPlaceInView() {
        // Passes through another view first, so that "Inside" is applied afresh even if it was
        // current already. What comes back is therefore the place that the view holds: a move that
        // the view hasn't taken over is gone afterwards.
        for (const char* const view : {"Dimensions", "Inside"})
            EXPECT_TRUE(m_control->GoToView(view));
        return FindPart()->GetWorldFrame().GetOrigin().x;
    }

    // Starts from an empty bag each time, so a value found in it was written by this very save.
    PropertyBag SavePage() {
        PropertyBag page;
        m_control->save(page);
        return page;
    }
    // A name that is missing and a name with an empty text both give an empty string. Tests that
    // must tell them apart read the bag directly.
    static QString ReadText(const PropertyBag& page, const char* name) {
        return page.read(name, platform::ValueType::Text).value_or(QVariant()).toString();
    }

    // The interface asks for a changeable widget from a const method, hence the cast. The page
    // itself isn't const.
    QWidget* parentWidget() const override { return const_cast<QWidget*>(&m_page); }
    std::optional<QColor> ambientBackColor() const override { return m_color; }
    // The flag is set here and cleared nowhere, so it tells that the picture was reported as
    // changed at least once since the fixture was made.
    void onPictureChanged() override { m_bPictureDue = true; }
    // Records the event before the callback runs, so m_events has the outer event ahead of those
    // that the callback sets off.
    void onEvent(std::int32_t id, QVariantList& arguments) override {
        m_events.emplace_back(id, arguments);
        // Runs inside the control's own call. Tests use this to add groups, save, play or even
        // deactivate the control halfway through an operation.
        if (m_onEvent) m_onEvent(id);
    }

    // Declared ahead of the other members and so destroyed after them, which keeps the folder
    // there as long as anything in the fixture might use its files.
    const UserFolder m_user;
    // Tests put the coming answers in "answers" and "files" and then count "texts", which gathers
    // what was asked or reported. The count proves that the user was bothered exactly as often as
    // expected.
    ScriptedPrompts m_prompts;
    QWidget m_page;
    // What the site reports as the colour of the page. The control asks for it, so after a change
    // a test has to call onAmbientChanged().
    QColor m_color = Qt::cyan;
    bool m_bPictureDue = false;
    std::shared_ptr<CtrellaneEmbeddedCtrl> m_control;
    // Null until Open() has run. It isn't owned here and can go away after TearDown() has been
    // called, which one test waits for.
    CLitPWFrameWnd* m_frame = nullptr;
    // Pairs of event number and arguments in the order of arrival, including those that arise
    // while a document is opened. Tests that count clear it first or search for one number.
    std::vector<std::pair<std::int32_t, QVariantList>> m_events;
    // Empty unless a test sets it. A callback that changes the document may raise further events,
    // so the tests let it act once, or limit how deep it may nest.
    std::function<void(std::int32_t)> m_onEvent;
};

} // namespace

TEST_F(ControlTest, LongTextsComeInPieces) {
    // The longest text that still goes out in a single event: 262144 characters. One character
    // more has to be cut up.
    const QString longest(262144, u'x');
    m_control->NotifyChangeSelection(longest);
    ASSERT_EQ(m_events.size(), 1u);
    EXPECT_EQ(m_events[0].second.value(0).toString(), longest);

    m_events.clear();
    m_control->NotifyChangeSelection(longest + u'y');
    // 262145 characters make four events: an opening tag with the full size, a piece of 262144, a
    // piece of 1, and the closing tag. All have the number 101, so a page can put the text
    // together again.
    ASSERT_EQ(m_events.size(), 4u);
    const QString pieces[] = {"<LongString Size=\"262145\">", longest, "y", "</LongString>"};
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(m_events[i].first, 101);
        EXPECT_EQ(m_events[i].second.value(0).toString(), pieces[i]);
    }
    m_events.clear();
    // Text of the same excessive length goes out uncut here: three events in all are one for the
    // views and two for the positions.
    m_control->NotifyChangeViews(longest + u'y');
    m_control->NotifyChangePos(12.9f);
    m_control->NotifyChangePos(-0.5f);
    ASSERT_EQ(m_events.size(), 3u);
    // Positions lose their fraction towards zero: 12.9 arrives as 12 and not as 13, and -0.5 as 0
    // and not as -1.
    EXPECT_EQ(m_events[1].second.value(0).toInt(), 12);
    EXPECT_EQ(m_events[2].second.value(0).toInt(), 0);
}

// Whether anybody is asked depends on two things together: the user has clicked in the document,
// and it has changes that count as his. The test takes away one of the two at a time, and the
// number of prompts then has to stay at 1.
TEST_F(ControlTest, WhoeverHasChangedADocumentIsOfferedToSaveItBeforeAScriptOpensTheNextOne) {
    Open();
    const QString former = m_user.path("sample.vrk"), next = m_user.path("next.vrk");
    ASSERT_TRUE(QFile::copy(former, next));
    const QDateTime time = QFileInfo(former).lastModified();
    m_prompts.answers = {platform::PromptAnswer::Save};
    // The click shows the control that somebody is there to answer. Without it the same
    // SetModified() leads to no question further down.
    ASSERT_TRUE(sendAndHandle(toCommands(m_page, {"at 350,250", "click 2"})));
    m_frame->GetVornic()->GetCommandManager()->SetModified();
    Put("FileName", next);
    // Put() has returned before the question is asked, so the script isn't held up. The question
    // comes once events are handled in waitFor().
    EXPECT_TRUE(m_prompts.texts.isEmpty()) << "a script waits for nobody";
    EXPECT_TRUE(waitFor([&] { return m_control->GetDocumentPath() == next; }));
    EXPECT_EQ(m_prompts.texts.size(), 1);
    // The file time is the proof that the answer was carried out: the former document was written
    // before the next one took its place.
    EXPECT_NE(QFileInfo(former).lastModified(), time);
    EXPECT_EQ(Get("FileName"), next);

    // Nobody would answer for what only scripts have changed.
    m_frame->GetVornic()->GetCommandManager()->SetModified();
    // The click was made in the former document and doesn't count for this one. With nobody to
    // ask, the document is expected to be open as soon as Put() returns.
    Put("FileName", former);
    EXPECT_EQ(m_control->GetDocumentPath(), former);
    EXPECT_EQ(m_prompts.texts.size(), 1);
    ASSERT_TRUE(sendAndHandle(toCommands(m_page, {"at 350,250", "click 2"})));
    // Here it is the other way round: the user has clicked, but the only change comes from a
    // script, so it is given up without a question.
    AddGroup();
    Put("FileName", next);
    EXPECT_TRUE(waitFor([&] { return m_control->GetDocumentPath() == next; }));
    EXPECT_EQ(m_prompts.texts.size(), 1) << "he has only clicked";
    ASSERT_TRUE(sendAndHandle(toCommands(m_page, {"at 350,250", "click 2"})));
    // The click belongs to the document before the empty one. What the script then builds in the
    // empty one has no user behind it and gives way at once.
    Put("FileName", "");
    AddGroup();
    Put("FileName", next);
    EXPECT_EQ(m_control->GetDocumentPath(), next);
    EXPECT_EQ(m_prompts.texts.size(), 1);

    AddGroup();
    m_control->deactivate();
    // Changes made by scripts alone are nothing that the host has to wait for when the control
    // goes.
    EXPECT_FALSE(m_control->hasWaitingWork());
}

TEST_F(ControlTest, PanesStepAsideInASmallPage) {
    Open();
    // Resizes the window, lets the layout settle, and counts the panes that are still visible. On
    // the way it checks that the view keeps 240 pixels, or the whole width of a page that is
    // narrower than that.
    const auto countPanes = [this](const QSize& page) {
        m_frame->resize(page);
        runEvents(50);
        EXPECT_GE(m_frame->GetView()->width(), std::min(page.width(), 240));
        const auto panes = m_frame->findChildren<QDockWidget*>();
        return std::ranges::count_if(panes, &QWidget::isVisible);
    };
    const auto all = countPanes({700, 500});
    EXPECT_GT(all, 0);
    // At a width of 280 the view's 240 leave 40 pixels, and no pane is to remain. The panes must
    // come back by themselves at the former size.
    EXPECT_EQ(countPanes({280, 260}), 0);
    EXPECT_EQ(countPanes({700, 500}), all);
}

TEST_F(ControlTest, SettingsOfEveryVersionAreRead) {
    // Each case stores "true" under one name and says what the property reads afterwards, so false
    // means that the stored name doesn't count in that version. At 0x10006 the value is taken from
    // ShowRedlineBar, at 0x10007 from ShowRedlineToolBar. A bag without a version is read like a
    // recent one, as BorderMask shows.
    const struct {
        std::optional<std::uint32_t> version;
        const char* stored;
        const char* property;
        bool value;
    } cases[] = {
        {0x10003, "ShowRenderToolBar", "ShowRenderToolBar", false},
        {0x10003, "UseGUID", "UseGUID", false},
        {0x10006, "ShowRedlineBar", "ShowRedlineToolBar", true},
        {0x10006, "ShowRedlineToolBar", "ShowRedlineToolBar", false},
        {0x10007, "ShowRedlineToolBar", "ShowRedlineToolBar", true},
        {0x10007, "ShowRedlineBar", "ShowRedlineToolBar", false},
        {0x20000, "BorderMask", "BorderMask", false},
        {0x20001, "BorderMask", "BorderMask", true},
        {{}, "BorderMask", "BorderMask", true},
    };
    for (const auto& test : cases) {
        PropertyBag bag;
        bag.version = test.version;
        bag.write(test.stored, "true");
        // The same control reads all the bags in turn, so a load must not leave anything of the
        // one before: the true from 0x10007 has to be gone when the next bag has just the name
        // that doesn't count.
        m_control->load(bag);
        EXPECT_EQ(Get(test.property).toBool(), test.value)
            << test.stored << " in " << std::hex << test.version.value_or(0);
    }

    // One value under two names.
    Put("ShowDiapoBar", false);
    EXPECT_FALSE(Get("ShowViewBar").toBool());
    PropertyBag saved;
    m_control->save(saved);
    EXPECT_EQ(saved.version, 0x40012u);
    // Puts the value back to true first. Otherwise the last check would pass on what was left in
    // the control, without anything having been saved or read.
    m_control->reset();
    EXPECT_TRUE(Get("ShowViewBar").toBool());
    m_control->load(saved);
    EXPECT_FALSE(Get("ShowDiapoBar").toBool());
}

TEST_F(ControlTest, APageKeepsTheNameOfADocumentThatCannotBePacked) {
    Put("Zelvic3DPack", true);
    // No such file exists, so there is nothing to pack. The name has to stay in the page, or the
    // page would lose its document for good.
    Put("FileName", m_user.path("missing.vrk"));
    PropertyBag bag;
    m_control->save(bag);
    EXPECT_EQ(bag.read("FileName", platform::ValueType::Text), m_user.path("missing.vrk"));
    // The comparison needs a value that is there and empty. A name missing from the bag would not
    // be equal to an empty text.
    EXPECT_EQ(bag.read("Zelvic3DString", platform::ValueType::Text), QString());
}

TEST_F(ControlTest, ProgressColoursAreReadAsPagesWriteThem) {
    // The cases build on each other. "40" and "" leave the colour of the case before. Two numbers
    // are enough, and the third becomes 0. In "--300./2 ; x" the signs and letters merely
    // separate, and 300 is cut to a byte: 300 - 256 = 44.
    const struct {
        const char* text;
        CLitColor color;
    } cases[] = {{"10;20;30", {10, 20, 30}},   {"40", {10, 20, 30}}, {"10, 20", {10, 20, 0}},
                 {"--300./2 ; x", {44, 2, 0}}, {"", {44, 2, 0}},     {"0,0,64", {0, 0, 64}}};
    for (const auto& [text, color] : cases) {
        Put("ProgressFrontColor", text);
        EXPECT_EQ(CLitGLProgressBar::s_textColor, color) << text;
    }
}

TEST_F(ControlTest, AProfileIsKnownByItsNumber) {
    // The numbers 2, 3 and 4 read back as they were written, while 1 and 9 both read back as 4.
    const struct { int written, read; } profiles[] = {{2, 2}, {4, 4}, {1, 4}, {9, 4}, {3, 3}};
    for (const auto& [written, read] : profiles) {
        Put("ApplicationProfile", written);
        EXPECT_EQ(Get("ApplicationProfile").toInt(), read) << written;
    }
}

TEST_F(ControlTest, BarsAndTheirPropertiesAgree) {
    // Set before there is a window, so the value has to be remembered and applied when the window
    // is made.
    Put("ShowTimelineBar", false);
    Open();
    const auto isShown = [&](int command) {
        const QAction* const action = m_frame->GetCommands().GetAction(command);
        // The check mark of an action is brought up to date here, so this has to run before
        // isChecked() is read.
        m_frame->GetCommands().UpdateStates();
        return action->isChecked();
    };
    EXPECT_FALSE(isShown(COMMAND_TIMELINE));
    EXPECT_TRUE(isShown(COMMAND_COLLABORATION_TOOLBAR));
    const struct {
        const char* property;
        int command;
    } bars[] = {{"ShowTimelineBar", COMMAND_TIMELINE},
                {"ShowAssemblyTreeBar", COMMAND_ASSEMBLY_TREE},
                {"ShowMeasurementToolBar", COMMAND_MEASUREMENT_TOOLBAR},
                {"ShowPropertyBar", COMMAND_PROPERTIES_PANE}};
    // Checks both directions for each bar: the property switches the bar on, then the user's
    // command switches it off and the property has to follow.
    for (const auto& [property, command] : bars) {
        Put(property, true);
        EXPECT_TRUE(isShown(command)) << property;
        m_frame->GetCommands().Run(command);
        EXPECT_FALSE(Get(property).toBool()) << property;
    }

    Put("ShowMeasurementToolBar", true);
    Put("RemoveMeasurementCommands", true);
    // Removing the commands hides the bar without forgetting that it was asked for. Once they are
    // allowed again, the bar is back without a further Put().
    EXPECT_FALSE(isShown(COMMAND_MEASUREMENT_TOOLBAR));
    Put("RemoveMeasurementCommands", false);
    EXPECT_TRUE(isShown(COMMAND_MEASUREMENT_TOOLBAR));

    // Whichever of its names a page uses.
    PropertyBag page;
    page.write("ShowGeometryToolBar", "true");
    // Reads under one name and writes under the other, so both have to lead to the same value, in
    // a stored page as well as by script.
    m_control->load(page);
    EXPECT_TRUE(Get("ShowMeasurementToolBar").toBool());
    Put("ShowMeasurementToolBar", false);
    EXPECT_FALSE(Get("ShowGeometryToolBar").toBool());
}

TEST_F(ControlTest, ThePageSaysHowTheDocumentIsShown) {
    // Given before the document is opened, so it has to be applied to a viewport that doesn't
    // exist yet.
    Put("RenderMode", 6);
    Open();
    CLitVornic& core = *m_control->GetVornic();
    CLitViewport& viewport = *core.GetCurrentViewport();
    EXPECT_EQ(core.GetViewportManager()->GetRenderMode(), 6);
    // This is cyan, the colour that the site of the fixture reports. The sample doesn't insist on
    // one of its own.
    EXPECT_EQ(viewport.GetRenderer().GetBackgroundColor(), CLitColor(0, 255, 255));
    m_color = Qt::yellow;
    // The control fetches the colour from the site, so it has to be told that a new one is there.
    m_control->onAmbientChanged(platform::Control::ambientBackColorId);
    EXPECT_EQ(viewport.GetRenderer().GetBackgroundColor(), CLitColor(255, 255, 0));

    // It darkens the edges of the view.
    const auto hasBorder = [&] {
        const QWidget& view = *m_frame->GetView();
        const QPoint row = view.mapToGlobal(QPoint(1, view.height() / 2));
        const QImage pixels =
            view.screen()->grabWindow(0, row.x(), row.y(), view.width() / 8, 1).toImage();
        return pixels.pixel(0, 0) != pixels.pixel(pixels.width() - 1, 0);
    };
    // Waits for the first painting as well, since an unpainted view has equal pixels too and would
    // pass as one without a border.
    EXPECT_TRUE(waitFor([&] { return viewport.WasPainted() && !hasBorder(); }));
    Put("BorderMask", true);
    EXPECT_TRUE(waitFor(hasBorder));
    Put("BorderMask", false);
    EXPECT_TRUE(waitFor([&] { return !hasBorder(); }));
}

TEST_F(ControlTest, APageWithoutHighlightingIsSoInAllViews) {
    Put("NoHighlight", true);
    Open();
    const CLitKSelectionManager& selection = *m_control->GetVornic()->GetSelectionManager();
    EXPECT_FALSE(selection.IsHighlightEnabled());
    // Going to another view applies that view's own state, which must not bring the highlighting
    // back against the wish of the page.
    m_frame->GetCommands().Run(COMMAND_GO_TO_NEXT_VIEW);
    EXPECT_TRUE(m_control->GetVornic()->GetCurrentView());
    EXPECT_FALSE(selection.IsHighlightEnabled());
    Put("NoHighlight", false);
    EXPECT_TRUE(selection.IsHighlightEnabled());
}

TEST_F(ControlTest, AGroundThatIsHiddenIsShownForThePage) {
    Open();
    CLitVornic& core = *m_control->GetVornic();
    CLitViewport& viewport = *core.GetCurrentViewport();
    CLitUICommands commands(&viewport, &core);
    // Toggles at least once and then until the ground is hidden. So it ends hidden by a command
    // whichever state it was in at first.
    do
        commands.ToggleGround();
    while (viewport.GetRenderer().IsGroundVisible());
    // The wish of the page has to win over what was switched off by hand in the same viewport.
    Put("GroundGrid", true);
    EXPECT_TRUE(viewport.GetRenderer().IsGroundVisible());
}

TEST_F(ControlTest, AnAnimatedBackgroundIsShownFromTheBeginning) {
    Open();
    CLitVornic& core = *m_control->GetVornic();
    // A colour that is set by a command becomes part of the document and is saved with it. After
    // loading it has to hold against the cyan of the page.
    const auto color = LitMake<CLitPropColor>(u"Viewport.Bk.Color");
    color->SetValue({1, 2, 3});
    const auto command = LitMake<CLitCmdChangePropertyMap>(core.GetPropertyManager());
    command->GetMap().SetProperty(core.GetCurrentViewport(), color);
    core.GetCommandManager()->PushCommand(command);
    const QString path = m_user.path("colored.vrk");
    ASSERT_TRUE(m_control->invokeByName("SaveVRK", InvokeKind::Call, {path, ""}).value.toBool());
    Put("DrawingName", path);
    ASSERT_EQ(m_control->GetDocumentPath(), path);
    // Fetched after the second opening, because the document and its viewport are others by then.
    const CLitRenderer& renderer = m_control->GetVornic()->GetCurrentViewport()->GetRenderer();
    EXPECT_EQ(renderer.GetBackgroundColor(), color->GetValue());
    // Even when the page reports its colour anew, the one that the document brings has to stay.
    m_control->onAmbientChanged(platform::Control::ambientBackColorId);
    EXPECT_EQ(renderer.GetBackgroundColor(), color->GetValue());
}

TEST_F(ControlTest, SettingsThatAPageKeepsAreAtWorkWhenItIsOpened) {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    // The preferences are shared by the whole process, so the value is kept here and put back as
    // soon as it has been checked. Otherwise it would carry over into other tests.
    const bool before = preferences.GetAntiAliasingOnIdle();
    PropertyBag page;
    page.write("CameraSmoothTime", "0");
    page.write("AntiAliasingOnIdle", "true");
    m_control->load(page);
    // This setting works without a window and has to hold as soon as the page is read. The smooth
    // time belongs to a document and can be checked after Open() at the earliest.
    EXPECT_TRUE(preferences.GetAntiAliasingOnIdle());
    preferences.SetAntiAliasingOnIdle(before);
    Open();
    EXPECT_EQ(m_control->GetVornic()->GetViewportSettings()->GetCameraSmoothTime(), 0u);
}

TEST_F(ControlTest, APageThatIsReadReplacesTheFileThatWaitsForTheWindow) {
    const QString former = m_user.path("former.vrk"), next = m_user.path("next.vrk");
    ASSERT_TRUE(WriteSample(former) && QFile::copy(former, next));
    // No window exists yet, so the name is merely remembered. The page is saved with "next", then
    // "former" is named, and reading the page has to replace it again.
    Put("FileName", next);
    const PropertyBag page = SavePage();
    Put("FileName", former);
    m_control->load(page);
    ASSERT_TRUE(m_control->activate());
    // Waits for whichever document comes, and compares afterwards. Thus a wrong one is reported by
    // its name and not just as a wait that ran out.
    EXPECT_TRUE(waitFor([&] { return !m_control->GetDocumentPath().isEmpty(); }));
    EXPECT_EQ(m_control->GetDocumentPath(), next);
    EXPECT_EQ(Get("FileName").toString(), next);
}

TEST_F(ControlTest, ADocumentKeepsItsOwnRenderMode) {
    const QString own = m_user.path("own.vrk"), saved = m_user.path("saved.vrk");
    const auto getMode = [this] {
        return m_control->GetVornic()->GetViewportManager()->GetRenderMode();
    };
    Open();
    // The document is saved with the technical mode as its own. The rest of the test checks that
    // this survives while the page shows it in another mode.
    m_frame->GetCommands().Run(COMMAND_RENDER_TECHNICAL);
    EXPECT_TRUE(m_control->SaveVRK(own, {}));

    Put("RenderMode", 6);
    Put("DrawingName", own);
    // The mode 6 of the page is the wireframe mode and covers the one in the file. It isn't a step
    // of the user, so there must be nothing to undo.
    EXPECT_EQ(getMode(), LIT_RENDER_WIREFRAME);
    EXPECT_FALSE(m_control->GetVornic()->GetCommandManager()->CanUndo());
    m_frame->GetCommands().Run(COMMAND_RENDER_FLAT);
    EXPECT_EQ(getMode(), LIT_RENDER_FLAT);
    // Undoing the flat mode has to lead back to what the page wants and not to what the file says.
    // Changing the view and the position afterwards must not uncover the file's mode either.
    m_control->GetVornic()->GetCommandManager()->Undo();
    m_control->GoToView("first");
    m_control->SetPos(1);
    EXPECT_EQ(getMode(), LIT_RENDER_WIREFRAME);
    EXPECT_TRUE(m_control->SaveVRK(saved, {}));

    // Switches the covering off. The file that was saved while wireframe was shown then turns out
    // to have kept the technical mode.
    Put("OverloadedDocProperties", 0);
    Put("DrawingName", saved);
    EXPECT_EQ(getMode(), LIT_RENDER_TECHNICAL);
}

TEST_F(ControlTest, APageHoldsTheDocumentThatIsShown) {
    Open();
    const QString sample = m_user.path("sample.vrk"), parts = m_user.path("parts.vrkXml");
    ASSERT_TRUE(m_control->SaveVRK(parts, {}));
    // A value that nobody defines any more is no reason to ask.
    QFile file(parts);
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    // The text is read completely before the file of the same name is written. The added property
    // is one that the program doesn't know.
    m_user.write("parts.vrkXml",
                 file.readAll().replace("<Neutral>", R"(<Neutral><Meta.Lost Value="1"/>)"));
    // The switch decides what goes into the bag: the document itself, or the name of its file. It
    // stays set in the control afterwards.
    const auto savePage = [this](bool packs) {
        Put("Zelvic3DPack", packs);
        return SavePage();
    };
    const auto countActors = [this] {
        return m_control->GetVornic()
            ->GetSceneManager()
            ->GetActors(LitActorCategory::LIT_ALL)
            .size();
    };
    for (const QString& name : {sample, parts}) {
        SCOPED_TRACE(name.toStdString());
        Put("DrawingName", name);
        const std::size_t actors = countActors();
        // Packed, the page has the content and no file name, and the property is emptied too.
        // Switching back has to bring the name of the file again, so the control must not have
        // forgotten it.
        const PropertyBag packed = savePage(true);
        EXPECT_EQ(ReadText(packed, "FileName"), "");
        EXPECT_EQ(m_prompts.texts.filter("Saving will remove them").size(), 0);
        EXPECT_EQ(Get("FileName"), "");
        const PropertyBag unpacked = savePage(false);
        EXPECT_EQ(ReadText(unpacked, "FileName"), name);
        EXPECT_EQ(ReadText(unpacked, "Zelvic3DString"), "");

        // What lies in the page alone stays there, until the user saves it elsewhere.
        m_control->load(packed);
        // The document from the page is unpacked to a place of its own, with the base name kept.
        // The original file isn't opened.
        EXPECT_NE(m_control->GetDocumentPath(), name);
        EXPECT_EQ(countActors(), actors);
        EXPECT_EQ(QFileInfo(m_control->GetDocumentPath()).baseName(), QFileInfo(name).baseName());
        // Packing is off, yet the content is still written, because the page is the only place
        // that holds this document. Once it has been saved elsewhere, the name of that file is
        // enough.
        EXPECT_NE(ReadText(savePage(false), "Zelvic3DString"), "");
        const QString saved = m_user.path("saved.vrk");
        EXPECT_TRUE(m_frame->GetView()->SaveDocumentAs(saved));
        EXPECT_EQ(ReadText(savePage(false), "FileName"), saved);
    }
}

TEST_F(ControlTest, APageKeepsWhatItHoldsWhenThereIsNothingNewer) {
    Open();
    Put("Zelvic3DPack", true);
    const PropertyBag packed = SavePage();
    PropertyBag foreign = packed;
    // The same page with a document of a kind that the control doesn't open. The page must not
    // lose it for that.
    foreign.write("Zelvic3DString", LitPackedDocument{"/a.other", "content"}.ToText());
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    const QString usual = preferences.GetPathFolderWork();
    const struct {
        const char* name;
        const PropertyBag& page;
        bool isFull;
        bool isShown;
    } cases[] = {{"emptied folder", packed, false, true},
                 {"full folder", packed, true, false},
                 {"kind that isn't opened", foreign, false, false}};
    for (const auto& [name, page, isFull, isShown] : cases) {
        SCOPED_TRACE(name);
        m_prompts.texts.clear();
        // For the full folder the work folder is set to the path of an existing file, so nothing
        // can be unpacked there. The preference is shared by the process, so it is put back right
        // after load().
        preferences.SetPathFolderWork(isFull ? m_user.path("sample.vrk") : usual);
        m_control->load(page);
        preferences.SetPathFolderWork(usual);
        // Returns at once when the document is expected to be shown, as load() has finished with
        // it by then. In the other cases it waits for the complaint.
        EXPECT_TRUE(waitFor([&] { return isShown || !m_prompts.texts.isEmpty(); }));
        EXPECT_EQ(m_prompts.texts.size(), isShown ? 0 : 1);
        if (isShown) {
            // With the unpacked file gone, the text that is saved next can't be taken from it. It
            // has to be the one that the page brought.
            EXPECT_TRUE(QFile::remove(m_control->GetDocumentPath()));
        }
        // The text has to be the same to the letter whether the document was shown, couldn't be
        // unpacked or isn't of a kind that is opened.
        EXPECT_EQ(ReadText(SavePage(), "Zelvic3DString"), ReadText(page, "Zelvic3DString"));
    }
    // Once there is room, the next window shows it.
    m_control->deactivate();
    m_control->load(packed);
    m_frame = dynamic_cast<CLitPWFrameWnd*>(m_control->activate());
    ASSERT_TRUE(m_frame);
    m_frame->setGeometry(m_page.rect());
    EXPECT_TRUE(waitFor([&] { return !m_control->GetDocumentPath().isEmpty(); }));
}

TEST_F(ControlTest, APageHoldsTheDocumentThatItShowsWhateverHasBecomeOfItsFile) {
    Open();
    Put("Zelvic3DPack", true);
    const QString file = m_control->GetDocumentPath();
    const auto countActors = [this] {
        return m_control->GetVornic()
            ->GetSceneManager()
            ->GetActors(LitActorCategory::LIT_ALL)
            .size();
    };
    const std::size_t actors = countActors();
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"replaced", [&] { m_user.write("sample.vrk", "<DocumentVRK/>"); }},
        {"removed", [&] { QFile::remove(file); }}};
    for (const auto& [name, change] : cases) {
        SCOPED_TRACE(name);
        // Written anew for each case, because the case before has spoiled the file. The change
        // comes after the opening, so that the document shown and the file on the disk differ.
        ASSERT_TRUE(WriteSample(file));
        Put("DrawingName", file);
        change();
        // Packing has to take the document that is open. Reading its file again would give an
        // empty document in one case and nothing at all in the other.
        m_control->load(SavePage());
        EXPECT_EQ(countActors(), actors);
    }
}

TEST_F(ControlTest, APageHoldsItsDocumentAsItWasChanged) {
    Open();
    Put("Zelvic3DPack", true);
    // The document has a file of its own, then it lies in the page alone.
    const QVariant first = AddGroup();
    PropertyBag page = SavePage();
    m_control->load(page);
    EXPECT_TRUE(IsThere(first));
    // The group was added before the page was saved, so the page that has just been read is
    // complete and there is nothing to report as changed.
    EXPECT_FALSE(m_control->isModified());

    m_frame->GetVornic()->GetCommandManager()->SetModified();
    EXPECT_TRUE(m_control->isModified());
    const QVariant second = AddGroup();
    m_control->deactivate();
    // Saved after the window has gone: the control has to hold the changes beyond that. Once they
    // are in the page, nothing waits any more.
    page = SavePage();
    EXPECT_FALSE(m_control->isModified() || m_control->hasWaitingWork());
    ASSERT_TRUE(m_control->activate());
    m_control->load(page);
    EXPECT_TRUE(IsThere(first) && IsThere(second));

    // A script's answer to what somebody selects is a change, too.
    QVariant third;
    // Adds a group in the middle of the event that the new selection raises, and does so once. The
    // change must be noticed although a selection alone is none.
    m_onEvent = [&](std::int32_t) {
        m_onEvent = nullptr;
        third = AddGroup();
    };
    Put("Selection", first);
    m_control->load(SavePage());
    EXPECT_TRUE(IsThere(third));

    ASSERT_TRUE(m_control->GoToView("Dimensions"));
    m_frame->GetCommands().Run(COMMAND_RENDER_WIREFRAME);
    // The user's render mode hasn't been saved when the window goes, so the control reports
    // waiting work. The save that follows without a window has to include it.
    m_control->deactivate();
    EXPECT_TRUE(m_control->hasWaitingWork());
    m_control->load(SavePage());
    ASSERT_TRUE(m_control->activate());
    ASSERT_TRUE(m_control->GoToView("Dimensions"));
    EXPECT_EQ(m_control->GetVornic()->GetViewportManager()->GetRenderMode(), LIT_RENDER_WIREFRAME);
    EXPECT_EQ(m_prompts.texts, QStringList());
}

TEST_F(ControlTest, APageHoldsWhatItHasHiddenItselfAndNotWhatItsUserHas) {
    Open();
    Put("Zelvic3DPack", true);
    const QString gland = Name("Cable gland"), housing = Name("Motor housing");
    // The document has a file of its own, then it lies in the page alone.
    for (const int visibility : {2, 1}) {
        m_control->invokeByName("SetVisibility", InvokeKind::Call, {gland, visibility, 0});
        Put("Selection", housing);
        m_frame->GetCommands().Run(COMMAND_HIDE_SELECTION);
        // The user's hiding reads as 2, too, so it looks the same as that of the script until the
        // page is saved. After loading, the script's value stays and the user's has turned back to
        // 1.
        EXPECT_EQ(m_control->GetVisibility(housing), 2);
        m_control->load(SavePage());
        EXPECT_EQ(m_control->GetVisibility(gland), visibility);
        EXPECT_EQ(m_control->GetVisibility(housing), 1);
    }
    EXPECT_EQ(m_prompts.texts, QStringList());
}

TEST_F(ControlTest, WhateverTheHostSavesHasWhatTheUserHasMovedInAShownView) {
    Open();
    Put("Zelvic3DPack", true);
    const QString copy = m_user.path("copy.vrk"), loose = m_user.path("loose.vrkXml");
    const auto open = [this](const QString& path) { Put("DrawingName", path); };
    // The order matters. The round with another animation copies a file that the loose copy has
    // left. The last two rounds do the same thing, but the first of them starts with a document
    // that has a file and leaves one that lies in the page alone.
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"copy", [&] { Save(copy), open(copy); }},
        {"loose copy", [&] { Save(loose), open(loose); }},
        {"another animation",
         [&] {
             const QString animation = m_user.path("other.vrkSce");
             ASSERT_TRUE(QFile::copy(m_user.path("loose.vrkSce"), animation));
             Put("FileName", animation);
             const CLitCommandManager& history = *m_control->GetVornic()->GetCommandManager();
             // MovePart() has left a step that can be undone. An empty history shows that the
             // animation has been read.
             ASSERT_TRUE(waitFor([&] { return !history.CanUndo(); }));
         }},
        {"own file", [&] { Save(loose), open(loose); }},
        {"page with a document that has a file", [&] { m_control->load(SavePage()); }},
        {"page with the document", [&] { m_control->load(SavePage()); }}};
    for (const auto& [name, saveAndOpen] : ways) {
        SCOPED_TRACE(name);
        // Taken anew in each round, because the moves add up: each round has to find the part 3
        // further than the one before left it.
        const float place = GetPlaceInView();
        MovePart(3);
        saveAndOpen();
        EXPECT_NEAR(GetPlaceInView(), place + 3, 1e-3);
    }
    EXPECT_EQ(m_prompts.texts, QStringList());
}

TEST_F(ControlTest, OnlyASaveInItsOwnFileChangesTheViewOfTheOpenDocument) {
    Open();
    const float place = GetPlaceInView();
    MovePart(3);
    Save(m_user.path("copy.vrk"));
    // The copy gets the new place, but the open document's view doesn't: going to the view again
    // brings the part back to where it was. Saving in its own file is what changes the view.
    EXPECT_NEAR(GetPlaceInView(), place, 1e-3);

    // A page may save whenever something changes.
    Put("EventsMask", 4);
    int depth = 0;
    const auto save = [&](std::int32_t) {
        // Saving might raise an event that saves again. The limit turns an endless nesting into a
        // failure: a fifth level isn't reached in a sound run.
        ASSERT_LT(++depth, 5);
        Save(m_user.path("sample.vrk"));
        --depth;
    };
    m_onEvent = save;
    for (const int step : {1, 2}) {
        MovePart(3);
        // The event saves while the move is under way. The part has to end at +3 and then at +6,
        // so the save may neither take the move back nor count it twice.
        EXPECT_NEAR(FindPart()->GetWorldFrame().GetOrigin().x, place + 3.f * float(step), 1e-3);
    }
    m_onEvent = nullptr;
    m_frame->GetCommands().Run(COMMAND_UNDO);
    EXPECT_NEAR(FindPart()->GetWorldFrame().GetOrigin().x, place + 3, 1e-3);
    // The last save was made at +6 and the undo to +3 came after it without being saved. So the
    // file, opened again, has +6.
    Put("DrawingName", m_user.path("sample.vrk"));
    EXPECT_NEAR(GetPlaceInView(), place + 6, 1e-3);

    // No callback is set during this move, so it is still unsaved and the explicit Save() has to
    // put it in the view. With the callback back in place, showing other views may save again
    // meanwhile, and the result must still be 6 + 3 = 9.
    MovePart(3);
    m_onEvent = save;
    Save(m_user.path("sample.vrk"));
    EXPECT_NEAR(GetPlaceInView(), place + 9, 1e-3) << "another view was shown meanwhile";
    m_onEvent = nullptr;
}

TEST_F(ControlTest, TheUserUndoesAndRedoesHisStepsAroundASaveOfThePage) {
    const auto getPlace = [this] {
        // The frames of the parts are up to date after this call. Without it the place could be
        // read from before the undo or redo.
        m_control->GetVornic()->GetSceneManager()->UpdateScene();
        return FindPart()->GetWorldFrame().GetOrigin().x;
    };
    // The second round lets the page colour all parts between the undo and the save. That must not
    // cost the user the step that he can still redo.
    for (const bool isBlinking : {false, true}) {
        SCOPED_TRACE(isBlinking ? "the page has coloured something since" : "");
        Open();
        const float place = GetPlaceInView();
        for (const int step : {1, 2}) {
            MovePart(3);
            EXPECT_NEAR(getPlace(), place + 3.f * float(step), 1e-3);
        }
        m_frame->GetCommands().Run(COMMAND_UNDO);
        if (isBlinking)
            m_control->invokeByName(
                "SetPropertySet", InvokeKind::Call,
                {m_control->invokeByName("GetAllActors", InvokeKind::Call, {1}).value,
                 QStringLiteral("<CLitPropertySet><Actor.Color R=\"1\" G=\"2\" "
                                "B=\"3\"/></CLitPropertySet>")});
        Save(m_user.path("sample.vrk"));
        // The save falls between two moves of 3, with one undone. From +3, redo leads to +6, then
        // undo to +3 and to 0, which is before the save.
        const std::pair<int, float> steps[] = {
            {COMMAND_REDO, 6}, {COMMAND_UNDO, 3}, {COMMAND_UNDO, 0}};
        for (const auto& [command, distance] : steps) {
            m_frame->GetCommands().Run(command);
            EXPECT_NEAR(getPlace(), place + distance, 1e-3);
        }
        // The save had put +3 in the view. Undoing past it has to take that back too, or going to
        // the view would move the part again.
        EXPECT_NEAR(GetPlaceInView(), place, 1e-3) << "the view has its former place again";
    }
}

TEST_F(ControlTest, AChangeIsUnsavedWhenThePageHasSavedBeforeItWasComplete) {
    Open();
    const QString own = m_user.path("sample.vrk");
    const CLitCommandManager& history = *m_control->GetVornic()->GetCommandManager();
    // Carries out a step and saves once in the first event that it raises. The check at the end
    // makes sure that there was such an event, since otherwise the step would have been tested
    // without any save in between.
    const auto actAndSaveMeanwhile = [&](const std::function<void()>& act) {
        m_onEvent = [&](std::int32_t) {
            m_onEvent = nullptr;
            Save(own);
        };
        act();
        EXPECT_FALSE(m_onEvent);
    };
    Put("EventsMask", 4);
    actAndSaveMeanwhile([this] { MovePart(3); });
    // The save came while the change was still being made, so the history must not take it for the
    // saved state. A save after the change clears the mark.
    EXPECT_TRUE(history.IsModifiedByUser());
    Save(own);
    EXPECT_FALSE(history.IsModified());

    actAndSaveMeanwhile([this] { m_frame->GetCommands().Run(COMMAND_GO_TO_NEXT_VIEW); });
    EXPECT_FALSE(history.IsModifiedByUser()) << "another view is no edit";
}

TEST_F(ControlTest, WhatTheHostSavesHasNeitherALookOfTheUserNorOneOfThePage) {
    Open();
    const QString own = m_user.path("sample.vrk"), copy = m_user.path("copy.vrk");
    // Reads two values from the viewport's description: the first is set by the page below, the
    // second by the user through a command. Their different fate when saving is what the test is
    // about.
    const auto getLook = [this] {
        platform::XmlDocument look;
        look.parse(m_control->GetViewport());
        const auto get = [&look](const char* name, const char* value) {
            return look.documentElement().child(name).attribute(value);
        };
        return std::pair(get("Viewport.BkFoot.Color", "R"),
                         get("Viewport.Lights.Diffuse", "Value"));
    };
    const auto countVisible = [this] {
        return std::ranges::count_if(
            m_control->GetVornic()->GetSceneManager()->GetActors(LitActorCategory::LIT_ALL),
            &CLitActor::IsVisible);
    };
    const float place = GetPlaceInView();
    const auto visible = countVisible();
    const QString background = getLook().first;
    CLitVornic& core = *m_control->GetVornic();
    core.GetSelectionManager()->Select(FindPart());
    // Isolating hides the other parts just for the user's look at them. It must not get into
    // either of the files.
    m_frame->GetCommands().Run(COMMAND_ISOLATE_SELECTION);
    EXPECT_LT(countVisible(), visible);
    m_control->invokeByName("SetViewport", InvokeKind::Call,
                            {QStringLiteral("<CLitPropertySet><Viewport.BkFoot.Color R=\"1\" "
                                            "G=\"2\" B=\"3\"/></CLitPropertySet>")});
    const auto light = LitMake<CLitPropUChar>(u"Viewport.Lights.Diffuse");
    light->SetValue(201);
    // Set by a command, so this is an edit of the document and has to be in both files, unlike the
    // background that comes from the script.
    Give(*core.GetCurrentViewport(), light);
    MovePart(3);
    EXPECT_EQ(getLook(), std::pair(QStringLiteral("1"), QStringLiteral("201")));
    Save(copy);
    Save(own);
    // The user declines to have the hidden parts taken into the view. OnFileSave() still succeeds
    // and leaves the rest of the work in the file.
    m_prompts.answers = {platform::PromptAnswer::No};
    EXPECT_TRUE(m_frame->GetView()->OnFileSave());
    EXPECT_EQ(m_prompts.texts.size(), 1) << "whether the view hides the other parts";
    // Both files have to agree: the move and the light are there, all parts are visible and the
    // background is the old one. The copy was written first, before the save in the own file could
    // change the open document.
    for (const QString& file : {copy, own}) {
        SCOPED_TRACE(file.toStdString());
        Put("DrawingName", file);
        EXPECT_NEAR(GetPlaceInView(), place + 3, 1e-3);
        EXPECT_EQ(countVisible(), visible);
        EXPECT_EQ(getLook(), std::pair(background, QStringLiteral("201")));
    }
}

TEST_F(ControlTest, WhatTheHostSavesLacksWhatTheUserHasLeftOutAndHasWhatThePageHasCovered) {
    Open();
    const QString own = m_user.path("sample.vrk");
    const float place = GetPlaceInView();
    MovePart(3);
    // Declined: the file is saved, but the view keeps the old place. The later Save() by the host
    // has to respect this answer and must not bring the move in after all.
    m_prompts.answers = {platform::PromptAnswer::No};
    EXPECT_TRUE(m_frame->GetView()->OnFileSave());
    EXPECT_EQ(m_prompts.texts.size(), 1) << "whether the view takes the new place";
    const auto color = LitMake<CLitPropColor>(u"Actor.Color");
    color->SetValue(CLitColor(10, 20, 30));
    // The user's colour lies beneath the one that the page puts on all parts right after it. The
    // file has to get the covered colour.
    Give(*FindPart(), color);
    m_control->invokeByName("SetPropertySet", InvokeKind::Call,
                            {m_control->invokeByName("GetAllActors", InvokeKind::Call, {1}).value,
                             QStringLiteral("<CLitPropertySet><Actor.Color R=\"200\" G=\"200\" "
                                            "B=\"0\"/></CLitPropertySet>")});
    Save(own);
    // What the user has declined no longer counts as work that is left over, so no second question
    // follows.
    EXPECT_FALSE(LitFindUntakenWork(*m_control->GetVornic())) << "closing doesn't ask again";
    Put("DrawingName", own);
    EXPECT_NEAR(GetPlaceInView(), place, 1e-3);
    // Looked up again in the document that was opened from the file. FindPart() therefore gives
    // another object than the one that was coloured above.
    const LitRef<CLitProperty> kept = FindPart()->GetPropertyById(color->GetNameID());
    EXPECT_EQ(dynamic_cast<const CLitPropColor&>(*kept).GetValue(), color->GetValue());
}

TEST_F(ControlTest, SavingPutsADocumentOfThePageBackThere) {
    Open();
    Put("Zelvic3DPack", true);
    // From here on the document lies in the page and has no file that the user knows of.
    m_control->load(SavePage());
    const QVariant first = AddGroup();
    EXPECT_TRUE(m_frame->GetView()->OnFileSave());
    // Saving succeeds without asking for a file, but the page hasn't stored anything yet. The
    // control therefore says that its container has something to fetch.
    EXPECT_TRUE(m_control->isModified() && m_control->hasWorkForContainer());
    const QVariant second = AddGroup();
    m_frame->GetVornic()->GetCommandManager()->SetModified();
    // The link leads away from unsaved work, so there is one question. The answer puts the
    // document back in the page, and no second question asks for a file.
    m_prompts.answers = {platform::PromptAnswer::Save};
    const QString other = m_user.path("other.vrk");
    ASSERT_TRUE(QFile::copy(m_user.path("sample.vrk"), other));
    m_control->OnLinkActivated(nullptr, CLitLink(other, true));
    EXPECT_TRUE(waitFor([&] { return m_control->GetDocumentPath() == other; }));
    EXPECT_EQ(m_prompts.texts.size(), 1) << "whether to save, not where";
    // The window shows the linked document, yet the page is saved with its own, including the
    // group that was saved because of the answer.
    m_control->load(SavePage());
    EXPECT_TRUE(IsThere(first) && IsThere(second));
    m_prompts.files = {{{m_user.path("copy.vrk")}}};
    EXPECT_TRUE(m_frame->GetView()->OnFileSaveAsDialog());
    EXPECT_EQ(m_prompts.filePrompts.size(), 1u);
    // The document now has a file, so the content needn't be fetched any more. The page is still
    // modified, because it has to remember that file.
    EXPECT_TRUE(m_control->isModified() && !m_control->hasWorkForContainer());
}

TEST_F(ControlTest, AScriptSavesNoDocumentThatIsntThere) {
    // Keeps requests to the local address away from a proxy that might be set in the environment.
    const servers::Variable direct("no_proxy", "127.0.0.1");
    Open();
    const QString copy = m_user.path("copy.vrk");
    const auto save = [this](const QString& path) {
        return m_control->invokeByName("SaveVRK", InvokeKind::Call, {path, QString()})
            .value.toBool();
    };
    const QString next = m_user.path("next.vrk"), broken = m_user.path("broken.vrk");
    const QString withoutParts = m_user.path("template.vrk");
    Put("DrawingName", "");
    // Makes a document without parts that nonetheless has a file of its own. It has to count as
    // open later on, although there is nothing in it.
    ASSERT_TRUE(save(withoutParts));
    Put("DrawingName", m_user.path("sample.vrk"));
    ASSERT_TRUE(QFile::copy(m_user.path("sample.vrk"), next));
    m_user.write("broken.vrk", "PK");
    // One document that opens, one that can't be fetched, one that is damaged, and one without
    // parts. For each, saving is tried while it is on its way and again when its fate is known.
    for (const QString& name :
         {next, QStringLiteral("http://127.0.0.1:1/far.vrk"), broken, withoutParts}) {
        SCOPED_TRACE(name.toStdString());
        const QByteArray content = servers::readFile(name);
        m_prompts.texts.clear();
        Put("FileName", name);
        // On its way, and at the end of it.
        for (int i = 0; i < 2; ++i) {
            const bool isOpen = m_control->GetDocumentPath() == name;
            // The former one is back when the next can't be fetched.
            const bool isAnyOpen = !m_control->GetDocumentPath().isEmpty();
            // A save elsewhere works exactly when some document is open, whichever that is. A
            // refused save must not leave a file behind either.
            EXPECT_EQ(save(copy), isAnyOpen);
            EXPECT_EQ(QFile::exists(copy), isAnyOpen);
            // Removed so that the second pass can't mistake the first copy for its own.
            QFile::remove(copy);
            // Saving under the requested name is allowed just for the document that was read from
            // there. Otherwise the former or an empty document would overwrite a file that nobody
            // has seen yet.
            EXPECT_EQ(save(name), isOpen);
            if (!isOpen) {
                EXPECT_EQ(servers::readFile(name), content);
            }
            // Ends the first pass: the document is there or a complaint has come. In the second
            // pass the condition is met already.
            EXPECT_TRUE(waitFor([&] {
                return m_control->GetDocumentPath() == name || !m_prompts.texts.isEmpty();
            }));
        }
        EXPECT_EQ(m_control->GetDocumentPath() == name, name == next || name == withoutParts);
        EXPECT_EQ(m_control->GetVornic(), m_frame->GetVornic()) << "scripts reach what is shown";
    }
}

TEST_F(ControlTest, AScriptGoesOnSavingWhenAProductHasntComeWhole) {
    Open();
    m_user.write("broken.vrk", "PK");
    const QString bare = m_user.path("bare.vrkXml");
    ASSERT_TRUE(WriteSample(bare));
    // A product in loose files keeps its geometry apart. One copy loses that file, and another is
    // cut to half of it, so both can be read but not completely.
    ASSERT_TRUE(QFile::remove(m_user.path("bare.vrkGeom")));
    const QString cut = m_user.path("cut.vrkXml");
    ASSERT_TRUE(WriteSample(cut));
    QFile geometry(m_user.path("cut.vrkGeom"));
    ASSERT_TRUE(geometry.resize(geometry.size() / 2));
    for (const QString& product : {m_user.path("broken.vrk"), bare, cut})
        for (const auto& [method, arguments] :
             {std::pair("AddProductIn", QVariantList{product, "-1"}), {"Merge", {product}}}) {
            SCOPED_TRACE(method + product.toStdString());
            // Adding such a product reports no failure to the script. The point is the save after
            // it, which has to succeed for each product with both methods.
            EXPECT_EQ(m_control->invokeByName(method, InvokeKind::Call, arguments).status,
                      platform::Status::Ok);
            Save(m_user.path("copy.vrk"));
        }
}

TEST_F(ControlTest, ADocumentWithAProductWhoseGeometryIsMissingIsSavedAgain) {
    Open();
    const QString bare = m_user.path("bare.vrkXml");
    const QString geometry = m_user.path("bare.vrkGeom"), away = m_user.path("away");
    ASSERT_TRUE(WriteSample(bare));
    // Moved aside and not deleted, because the file has to come back later in the test.
    ASSERT_TRUE(QFile::rename(geometry, away));
    m_control->invokeByName("Merge", InvokeKind::Call, {bare});
    // Counts the parts that have no geometry at hand. They are still in the document and have to
    // stay there through each save.
    const auto countBare = [this] {
        return std::ranges::count_if(
            m_control->GetVornic()->GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY),
            [](const CLitActor* part) { return !part->GetGeode(); });
    };
    // Each file is made from the document that was read from the one before, so anything lost in a
    // single save would show by the third.
    for (const char* const name : {"first.vrk", "second.vrk", "third.vrk"}) {
        SCOPED_TRACE(name);
        EXPECT_GT(countBare(), 0);
        Save(m_user.path(name));
        Put("DrawingName", m_user.path(name));
        ASSERT_EQ(m_control->GetDocumentPath(), m_user.path(name));
    }
    // The file is found when it is there again. Nobody agrees that its content is packed.
    ASSERT_TRUE(QFile::rename(away, geometry));
    // The second file was saved while the geometry was away. That it is found now proves that the
    // reference to it went through two saves.
    Put("DrawingName", m_user.path("second.vrk"));
    EXPECT_EQ(countBare(), 0);
    Save(m_user.path("fourth.vrk"));
    // The first pass finds the geometry, then moves it away for the second, which has to miss it.
    // This shows that the fourth file refers to the geometry and has no copy of its content.
    // Another document is opened in between, so that the fourth is read again.
    for (const bool isMissing : {false, true}) {
        Put("DrawingName", m_user.path("fourth.vrk"));
        EXPECT_EQ(countBare() > 0, isMissing);
        QFile::rename(geometry, away);
        Put("DrawingName", m_user.path("first.vrk"));
    }
}

TEST_F(ControlTest, ARemoteDocumentThatWasSavedHereStaysHere) {
    const servers::Variable direct("no_proxy", "127.0.0.1");
    const servers::WebServer server;
    Open();
    server.write("remote.vrk", servers::readFile(m_user.path("sample.vrk")));
    const QString saved = m_user.path("saved.vrk");
    // Waits until there is a view, nothing is being opened and the file name fits. The name is
    // searched for a part only, as a fetched document may lie under another path than its address.
    const auto isShown = [&](const QString& name) {
        return waitFor([&] {
            return m_frame->GetView() && !m_frame->IsOpening() &&
                   QFileInfo(m_frame->GetView()->GetPath()).fileName().contains(name);
        });
    };
    Put("FileName", server.url("remote.vrk"));
    ASSERT_TRUE(isShown("remote"));
    ASSERT_TRUE(m_frame->GetView()->SaveDocumentAs(saved));
    m_control->deactivate();
    m_frame = dynamic_cast<CLitPWFrameWnd*>(m_control->activate());
    ASSERT_TRUE(m_frame);
    m_frame->setGeometry(m_page.rect());
    // The next window has to show the saved file. Fetching the address again would bring back the
    // document without what was saved here.
    ASSERT_TRUE(isShown("saved"));
    m_prompts.files.clear();
    // No file is offered for a dialog, so this succeeds when the save goes straight to the file
    // that the user has chosen before.
    EXPECT_TRUE(m_frame->GetView()->OnFileSave());
    EXPECT_EQ(m_frame->GetView()->GetPath(), saved);
}

TEST_F(ControlTest, APageHoldsADocumentOfSeveralFilesThatNoWindowShows) {
    const QString parts = m_user.path("parts.vrkXml"), packed = m_user.path("packed.vrk");
    ASSERT_TRUE(WriteSample(parts));
    // No window is ever activated here. The control has to read the loose files and pack them just
    // for the save.
    Put("FileName", parts);
    Put("Zelvic3DPack", true);
    PropertyBag page;
    m_control->save(page);
    const QVariant text =
        page.read("Zelvic3DString", platform::ValueType::Text).value_or(QVariant());
    const auto document = LitPackedDocument::FromText(text.toString());
    ASSERT_TRUE(document);
    // The content from the page is written to a single file and opened on its own. The same number
    // of actors as in the loose files shows that nothing depends on them any more.
    m_user.write("packed.vrk", document->m_content);
    const auto countActors = [](const QString& path) {
        const LitRef<CLitVornic> core = OpenDocument(path);
        return core->GetSceneManager()->GetActors(LitActorCategory::LIT_ALL).size();
    };
    EXPECT_EQ(countActors(packed), countActors(parts));
}

TEST_F(ControlTest, SwitchesOfAScriptHoldForTheNextDocument) {
    Open();
    for (const char* const name : {"KinematicActivated", "AssySelectionMode", "AutoKeyMode"}) {
        Put(name, true);
        // Going to a view and opening a document both bring in a state of their own. Neither may
        // switch off what the script has switched on.
        m_control->invokeByName("GoToView", InvokeKind::Call, {QStringLiteral("Inside")});
        Put("DrawingName", m_user.path("sample.vrk"));
        EXPECT_TRUE(Get(name).toBool()) << name;
    }
}

TEST_F(ControlTest, ALinkLeavesTheDocumentUnlessItLeadsToAnother) {
    Open();
    const QString sample = m_user.path("sample.vrk");
    m_user.write("damaged.vrk", "PK");
    ASSERT_TRUE(QFile::copy(sample, m_user.path("other.vrk")));
    // Holding a reference keeps the former document alive, so its address can't be given to a new
    // one and the comparison below is reliable.
    const LitRef<CLitVornic> core(m_control->GetVornic());
    // The link that works comes last, because it replaces the document that all the cases before
    // need to find unchanged.
    const struct {
        const char* name;
        qsizetype complaints;
        bool opens;
        bool losesWindow;
    } cases[] = {{"missing.vrk", 1, false, false},
                 {"damaged.vrk", 1, false, false},
                 {"damaged.vrk", 1, false, true},
                 {"other.vrk", 0, true, false}};
    for (const auto& [name, complaints, opens, losesWindow] : cases) {
        m_prompts.texts.clear();
        m_control->OnLinkActivated(nullptr, CLitLink(m_user.path(name), true));
        // The window goes and comes back while the link is being followed. The complaint must
        // still come, once, and the document must stay.
        if (losesWindow) {
            m_control->deactivate();
            ASSERT_EQ(m_control->activate(), m_frame);
        }
        // Waits for at least the expected number of complaints, for the end of the opening and for
        // the right document. The exact number is compared afterwards, so that a surplus is
        // noticed.
        EXPECT_TRUE(waitFor([&] {
            return m_prompts.texts.size() >= complaints && !m_frame->IsOpening() &&
                   (m_control->GetDocumentPath() != sample) == opens;
        })) << name;
        EXPECT_EQ(m_prompts.texts.size(), complaints) << name;
        EXPECT_EQ(m_control->GetVornic() == core, !opens) << name;
        EXPECT_EQ(Get("FileName").toString(), opens ? m_user.path(name) : sample);
        EXPECT_TRUE(m_frame->GetView()->isVisible()) << name;
    }
}

TEST_F(ControlTest, ALinkThatLeadsNowhereLeavesWhatAScriptHasBuilt) {
    Open();
    m_user.write("damaged.vrk", "PK");
    const QString tour = m_user.path("tour.vrkView");
    ASSERT_TRUE(m_control->ExportAllViews(tour));
    // Starts an empty document, so that the group is all there is and lies in no file.
    Put("FileName", "");
    const QVariant group = AddGroup();
    const LitRef<CLitVornic> core(m_control->GetVornic());
    // The click and the modified mark together make the control ask before it leaves this
    // document.
    ASSERT_TRUE(sendAndHandle(toCommands(m_page, {"at 350,250", "click 2"})));
    core->GetCommandManager()->SetModified();
    m_prompts.answers = {platform::PromptAnswer::Discard, platform::PromptAnswer::Discard};
    m_control->OnLinkActivated(nullptr, CLitLink(m_user.path("damaged.vrk"), true));
    // More than one text means the question about the changes and then the complaint about the
    // damaged file. Discarding is allowed for a document that is left, and as the link fails, the
    // group has to survive the answer.
    EXPECT_TRUE(waitFor([&] { return m_prompts.texts.size() > 1 && !m_frame->IsOpening(); }));
    EXPECT_EQ(m_control->GetVornic(), core);
    EXPECT_TRUE(IsThere(group));
    EXPECT_EQ(Get("FileName"), "");

    const auto countViews = [&core] { return core->GetViewportManager()->GetViews().GetCount(); };
    const std::size_t views = countViews();
    // A file of views is added to the document and doesn't replace it. So the document is the same
    // object afterwards, and its group is still there.
    Put("FileName", tour);
    EXPECT_TRUE(waitFor([&] { return countViews() > views; }));
    EXPECT_EQ(m_control->GetVornic(), core);
    EXPECT_TRUE(IsThere(group));

    m_prompts.texts.clear();
    const QString sample = m_user.path("sample.vrk");
    Put("FileName", sample);
    EXPECT_TRUE(waitFor([&] { return m_control->GetDocumentPath() == sample; }));
    // The failed link and the added views must not have used up the user's work: going on to
    // another document asks once more.
    EXPECT_EQ(m_prompts.texts.size(), 1) << "the user has work in it";
}

TEST_F(ControlTest, ALinkTakesNoDocumentOutOfThePage) {
    Open();
    Put("Zelvic3DPack", true);
    PropertyBag page;
    m_control->save(page);
    m_control->load(page);
    const QString packed = m_control->GetDocumentPath();
    // After the load the document comes from the page, as its path is no longer that of the
    // sample.
    ASSERT_NE(packed, m_user.path("sample.vrk"));
    const QString other = m_user.path("other.vrk");
    ASSERT_TRUE(QFile::copy(packed, other));
    m_control->OnLinkActivated(nullptr, CLitLink(other, true));
    EXPECT_TRUE(waitFor([&] { return m_control->GetDocumentPath() == other; }));
    // Emptied so that nothing from the first save can stand in for what the second one writes.
    page = {};
    m_control->save(page);
    const QVariant text =
        page.read("Zelvic3DString", platform::ValueType::Text).value_or(QVariant());
    const auto document = LitPackedDocument::FromText(text.toString());
    ASSERT_TRUE(document);
    // The window shows the linked file, but the page has to be saved with the document that it
    // held before.
    EXPECT_EQ(document->m_path, packed);
}

TEST_F(ControlTest, ALinkChangesNothingInThePage) {
    Open();
    const QString sample = m_user.path("sample.vrk"), other = m_user.path("other.vrk");
    ASSERT_TRUE(QFile::copy(sample, other));
    PropertyBag page;
    m_control->save(page);
    m_control->OnLinkActivated(nullptr, CLitLink(other, true));
    EXPECT_TRUE(waitFor([&] { return m_control->GetDocumentPath() == other; }));
    // Gives anything that follows the opening a chance to arrive, so a late change of the modified
    // state would still be caught.
    runEvents();
    EXPECT_FALSE(m_control->isModified());
    page = {};
    m_control->save(page);
    // A link moves the visitor on, not the page: the saved name stays that of the sample. The same
    // file named by script through FileName does change the page, as the rest shows.
    EXPECT_EQ(page.read("FileName", platform::ValueType::Text), sample);
    Put("FileName", other);
    EXPECT_TRUE(m_control->isModified());
    page = {};
    m_control->save(page);
    EXPECT_EQ(page.read("FileName", platform::ValueType::Text), other);
}

TEST_F(ControlTest, APlainDocumentIsNotLockedWithThePasswordOfTheOneBefore) {
    Open();
    EXPECT_TRUE(m_control
                    ->invokeByName("SaveVRK", InvokeKind::Call,
                                   {m_user.path("locked.vrk"), QStringLiteral("gear")})
                    .value.toBool());
    EXPECT_EQ(Get("Password").toString(), "") << "only the copy is locked";
    // Nobody is asked for it: the page has given it.
    for (const auto& [name, password] :
         {std::pair("locked.vrk", "gear"), std::pair("sample.vrk", ""),
          std::pair("locked.vrk", "gear")}) {
        Put("DrawingName", m_user.path(name));
        EXPECT_EQ(m_control->GetDocumentPath(), m_user.path(name));
        EXPECT_EQ(Get("Password").toString(), password);
    }
}

TEST_F(ControlTest, WithoutAWindowTheControlIsDrawn) {
    // Draws on magenta, a colour that the checks use to recognise pixels that the control has left
    // alone.
    const auto draw = [&] {
        QImage image(200, 200, QImage::Format_RGB32);
        image.fill(Qt::magenta);
        QPainter painter(&image);
        m_control->draw(painter, image.rect());
        return image;
    };
    const QImage empty = draw();
    // Without a document there is a black edge, and the middle isn't touched.
    EXPECT_EQ(empty.pixelColor(0, 100), QColor(Qt::black));
    EXPECT_EQ(empty.pixelColor(100, 100), QColor(Qt::magenta));

    Open();
    EXPECT_TRUE(waitFor([&] { return m_frame->GetView()->GetViewport()->WasPainted(); }));
    // A page is printed while it plays.
    m_frame->GetCommands().Run(COMMAND_PLAY);
    EXPECT_NE(draw().pixelColor(100, 100), QColor(Qt::magenta));
    m_control->Stop();
    EXPECT_TRUE(waitFor([&] { return !m_frame->GetVornic()->GetKeyframer()->HasPlayback(); }));
    m_control->deactivate();
    // The square is 200 by 200 and the view is wider than high. A view of 700 by 500, for
    // instance, would become 200 by about 143, covering rows 29 to 171 or so. Columns 1 and 198
    // are therefore painted, while rows 2 and 197 stay magenta.
    const QImage picture = draw();
    // Wider than high: fills the width, and lies in the middle.
    EXPECT_EQ(picture.pixelColor(100, 2), QColor(Qt::magenta));
    EXPECT_EQ(picture.pixelColor(100, 197), QColor(Qt::magenta));
    EXPECT_NE(picture.pixelColor(1, 100), QColor(Qt::magenta));
    EXPECT_NE(picture.pixelColor(198, 100), QColor(Qt::magenta));

    const auto getSize = [this] { return m_frame->GetView()->GetViewport()->GetSize(); };
    const QSize size = getSize();
    const LitRef<CLitVornic> other = MakeDocument();
    other->GetSceneManager()->CreateScene();
    AddPart(*other, *other->GetSceneManager()->GetAssyRoot(), "part", "Part", 0);
    ASSERT_TRUE(other->GetIOManager()->SaveByExtension({}, m_user.path("other.vrk"), {}));
    // A new document without a window needs a new picture. It is made in the size that the view
    // had, and the site is told of it.
    Put("FileName", m_user.path("other.vrk"));
    EXPECT_EQ(getSize(), size);
    EXPECT_TRUE(m_bPictureDue);
    const QImage otherPicture = draw();
    EXPECT_NE(otherPicture, picture);
    Put("FileName", "");
    EXPECT_NE(draw(), otherPicture);
}

TEST_F(ControlTest, ItsPictureLeavesOutWhatThePointerShows) {
    Open();
    EXPECT_TRUE(waitFor([&] { return m_frame->GetView()->GetViewport()->WasPainted(); }));
    const CLitVornic& core = *m_control->GetVornic();
    auto* const text = dynamic_cast<CLitText*>(core.GetObjGlobalServer()->FindModifiable("Text3"));
    ASSERT_TRUE(text);
    // Makes the text one that appears with the pointer. The call after it shows it as if the
    // pointer were over the ring gear.
    text->SetAutoShow(true);
    core.GetLinkManager()->OnToolTip(nullptr, FindPart("Ring gear z54"));
    ASSERT_TRUE(text->IsVisible());
    m_control->deactivate();
    // The picture that stands in for the window mustn't have it, as no pointer is there any more.
    // So it is hidden when the window goes.
    EXPECT_FALSE(text->IsVisible());
}

TEST_F(ControlTest, AnAgreementIsShownWithItsDocument) {
    Open();
    const QString locked = m_user.path("agreement.vrk");
    m_control->GetVornic()->GetIOManager()->SetSignature(true, {}, "Confidential", 0, 0);
    ASSERT_TRUE(m_control->SaveVRK(locked, {}));
    m_control->deactivate();
    Put("FileName", locked);
    // Looks for a modal window of any kind. During this test the agreement is the one that is
    // expected.
    const auto isShown = [] { return QApplication::activeModalWidget() != nullptr; };
    // Two rounds, because the window goes while the agreement is still unanswered. It has to
    // disappear with the window and to be shown again with the next one.
    for (int i = 0; i < 2; ++i) {
        runEvents(50);
        EXPECT_FALSE(isShown());
        ASSERT_EQ(m_control->activate(), m_frame);
        EXPECT_TRUE(waitFor(isShown));
        m_control->deactivate();
    }
    ASSERT_EQ(m_control->activate(), m_frame);
    ASSERT_TRUE(waitFor(isShown));
    // Now it is answered by closing it. From then on another window shows the document without
    // asking again.
    QApplication::activeModalWidget()->close();
    m_control->deactivate();
    ASSERT_EQ(m_control->activate(), m_frame);
    runEvents(50);
    EXPECT_FALSE(isShown());
}

TEST_F(ControlTest, UnsavedChangesAreThereAgainWithTheNextWindow) {
    Open();
    const QVariant group =
        m_control->invokeByName("CreateAssyGroup", InvokeKind::Call, {QStringLiteral("-1")}).value;
    const auto isThere = [&] {
        return m_control->invokeByName("GetAssyParents", InvokeKind::Call, {group}).value != "";
    };
    ASSERT_TRUE(isThere());
    Put("ShowPropertyBar", true);
    auto* const pane = m_frame->findChild<QDockWidget*>("Properties");
    // A floating pane is a window of its own and wouldn't vanish with its parent by itself. This
    // is the case that needs care when the control is deactivated.
    pane->setFloating(true);
    for (int i = 0; i < 2; ++i) {
        m_control->deactivate();
        runEvents(50);
        // The pane has to be hidden together with the frame, while the property still says that it
        // is shown. That difference is what lets the next activation bring it back, still
        // floating.
        EXPECT_FALSE(m_frame->isVisible() || pane->windowHandle()->isVisible());
        EXPECT_TRUE(Get("ShowPropertyBar").toBool());
        ASSERT_EQ(m_control->activate(), m_frame);
        EXPECT_TRUE(pane->windowHandle()->isVisible() && pane->isFloating());
        EXPECT_TRUE(isThere());
    }
    // A document that is asked for meanwhile comes with the window.
    const QString other = m_user.path("other.vrk");
    ASSERT_TRUE(QFile::copy(m_user.path("sample.vrk"), other));
    m_control->deactivate();
    // A product can be added while no window is there, and doing so must not bring the floating
    // pane up.
    EXPECT_TRUE(m_control->AddProductIn2(other, "-1", "second"));
    EXPECT_FALSE(pane->windowHandle()->isVisible());
    Put("FileName", other);
    ASSERT_EQ(m_control->activate(), m_frame);
    EXPECT_TRUE(waitFor([&] { return m_control->GetDocumentPath() == other; }));
}

TEST_F(ControlTest, AScriptGoesOnWithTheDocumentWithoutAWindow) {
    Open();
    m_control->deactivate();
    const QVariant group = AddGroup();
    EXPECT_TRUE(m_control->SaveVRK(m_user.path("copy.vrk"), {}));
    // These two settings have no window to act on yet. They are checked after the activation
    // below.
    Put("ShowMarkerBar", false);
    Put("RemoveMeasurementCommands", true);
    // Nobody could stop it.
    m_control->Play();
    // Nor sees it: the page may go on at once.
    EXPECT_FALSE(m_control->GetVornic()->GetViewportManager()->CanDrawCurrent());
    // The sequence is asked for while nothing can be drawn. Its end is awaited by event, and up to
    // then exactly one beginning may have been reported.
    EXPECT_TRUE(m_control->PlayMarkerSequence("first"));
    constexpr int playBegin = 117, playEnd = 118;
    const auto count = [this](int id) {
        return std::ranges::count(m_events, id, [](const auto& event) { return event.first; });
    };
    EXPECT_TRUE(waitFor([&] { return count(playEnd) > 0; }));
    EXPECT_EQ(count(playBegin), 1);
    const auto countParts = [this] {
        LitActorList actors;
        m_control->GetVornic()->GetSceneManager()->GetAllActors(actors);
        return actors.size();
    };
    const auto parts = countParts();
    const servers::Variable direct("no_proxy", "127.0.0.1");
    const servers::WebServer server;
    server.write("copy.vrk", servers::readFile(m_user.path("copy.vrk")));
    // From a server the product arrives later and has to be awaited. The one from the disk is in
    // the document when Merge() returns.
    m_control->Merge(server.url("copy.vrk"));
    EXPECT_TRUE(waitFor([&] { return countParts() > parts; }));
    const auto more = countParts();
    m_control->Merge(m_user.path("copy.vrk"));
    EXPECT_GT(countParts(), more);
    ASSERT_EQ(m_control->activate(), m_frame);
    EXPECT_TRUE(IsThere(group));
    EXPECT_FALSE(m_frame->IsMarkerBarShown());
    EXPECT_TRUE(m_frame->AreMeasurementsLocked());

    m_control->deactivate();
    // Emptying the name without a window has to reach the window too: it must not show the former
    // document when it comes back.
    Put("FileName", "");
    ASSERT_EQ(m_control->activate(), m_frame);
    EXPECT_TRUE(waitFor([&] { return m_control->GetDocumentPath().isEmpty(); }));
}

TEST_F(ControlTest, WhatAPageAsksForComesWhileItsDocumentPlays) {
    // The page plays its show as soon as it is there, and again whenever that ends.
    bool isNew = true, repeats = true;
    int playing = 0;
    m_onEvent = [&](std::int32_t id) {
        constexpr int endLoadModel = 113, click = 115, playBegin = 117, playEnd = 118;
        // Rises by one with each beginning and falls by one with each end, so 0 means that no
        // playback is left open.
        playing += (id == playBegin) - (id == playEnd);
        // After a load or a click it plays if isNew was still set, and clears the flag by reading
        // it, so it does so once. At the end of a playback it plays again as long as repeats is
        // set, which keeps the document playing without a pause.
        if (id == endLoadModel || id == click ? std::exchange(isNew, false)
                                              : repeats && id == playEnd)
            m_control->invokeByName("Play", InvokeKind::Call);
    };
    Open();
    const auto isPlaying = [this] { return m_frame->GetVornic()->GetKeyframer()->IsRunning(); };
    ASSERT_TRUE(isPlaying());

    const QString sample = m_user.path("sample.vrk"), tour = m_user.path("tour.vrkView");
    const servers::Variable direct("no_proxy", "127.0.0.1");
    const servers::WebServer server;
    for (const char* const name : {"part.vrk", "next.vrk", "last.vrk"})
        server.write(name, servers::readFile(sample));
    const auto countViews = [this] {
        return m_control->GetVornic()->GetViewportManager()->GetViews().GetCount();
    };
    // The tour is written with all views before one is removed. Reading it again therefore has at
    // least that view to add, which makes the arrival visible.
    ASSERT_TRUE(m_control->ExportAllViews(tour) && m_control->RemoveViews("Inside"));
    const auto views = countViews();
    Put("FileName", tour);
    EXPECT_TRUE(waitFor([&] { return countViews() > views; }));
    const auto countParts = [this] {
        LitActorList actors;
        m_control->GetVornic()->GetSceneManager()->GetAllActors(actors);
        return actors.size();
    };
    const auto parts = countParts();
    // The product comes from a server while the animation goes on. It has to get in, and the
    // playback has to be running afterwards.
    m_control->Merge(server.url("part.vrk"));
    EXPECT_TRUE(waitFor([&] { return countParts() > parts; }));
    EXPECT_TRUE(isPlaying());
    // Cleared before the stop, since the end that the stop reports would start the next playback
    // at once.
    repeats = false;
    m_control->Stop();
    ASSERT_TRUE(waitFor([&] { return playing == 0; }));
    repeats = isNew = true; // now by a click
    const auto twice = countParts();
    m_control->NotifyClick("part");
    ASSERT_TRUE(isPlaying());
    m_control->Merge(server.url("next.vrk"));
    EXPECT_TRUE(waitFor([&] { return countParts() > twice; }));

    const auto shows = [this](const char* name) {
        return m_control->GetDocumentPath().endsWith(QLatin1String(name));
    };
    const auto play = [this] { m_frame->GetCommands().Run(COMMAND_PLAY); };
    m_control->Stop();
    Put("FileName", server.url("next.vrk"));
    // Scripts are in the next document already, and the visitor still sees the former one.
    play();
    ASSERT_TRUE(isPlaying());
    EXPECT_TRUE(waitFor([&] { return shows("next.vrk"); }));
    // Played before and after the link is activated, so that the opening has to cope both with a
    // running playback and with one that starts while the file is fetched.
    play();
    m_control->OnLinkActivated(nullptr, CLitLink(server.url("last.vrk"), true));
    play();
    EXPECT_TRUE(waitFor([&] { return shows("last.vrk"); }));
    repeats = false;
    m_control->Stop();
    EXPECT_TRUE(waitFor([&] { return playing == 0; })) << playing;
}

TEST_F(ControlTest, WhatAScriptAddsToADocumentThatItNamesWithoutAWindowStaysThere) {
    Open();
    const QString other = m_user.path("other.vrk");
    ASSERT_TRUE(QFile::copy(m_user.path("sample.vrk"), other));
    m_control->deactivate();
    Put("FileName", other);
    // Without a window a named document is read at once, so the script's next call already works
    // in it.
    EXPECT_EQ(m_control->GetDocumentPath(), other);
    const QVariant group = AddGroup();
    EXPECT_TRUE(m_control->SaveVRK(other, {}));
    ASSERT_EQ(m_control->activate(), m_frame);
    // Waits for whatever is opened.
    const auto countBranches = [this] {
        return m_control->GetVornic()->GetSceneManager()->GetAssyRoot()->GetChildCount();
    };
    const auto branches = countBranches();
    // Merging takes its place behind anything that is still being opened. If the activation had
    // asked for the file again, that would have happened by the time the branch appears, and the
    // group of this document would be checked too early otherwise.
    m_control->Merge(other);
    EXPECT_TRUE(waitFor([&] { return countBranches() > branches; }));
    EXPECT_TRUE(IsThere(group));
}

TEST_F(ControlTest, ADocumentPlaysByItselfOnceAndAViewStaysWithTheNextWindow) {
    int playbacks = 0;
    m_onEvent = [&](std::int32_t id) {
        constexpr int playChangePos = 111, playEnd = 118;
        // Pauses at the first change of position, which brings the playback to an end without
        // playing all of it.
        if (id == playChangePos) m_control->Pause();
        if (id == playEnd) ++playbacks;
    };
    Put("AutoPlay", true);
    Open();
    ASSERT_TRUE(waitFor([&] { return playbacks > 0; }));
    ASSERT_TRUE(m_control->GoToView("Gear train"));
    const QVariant look = m_control->invokeByName("GetViewport", InvokeKind::Call).value;
    m_control->deactivate();
    ASSERT_EQ(m_control->activate(), m_frame);
    runEvents(50);
    // The new window must not start the document's own playback again, nor lead away from the view
    // that was chosen after it.
    EXPECT_EQ(playbacks, 1);
    EXPECT_FALSE(m_control->GetVornic()->IsAnimationMode());
    EXPECT_EQ(m_control->invokeByName("GetViewport", InvokeKind::Call).value, look);
}

TEST_F(ControlTest, ADocumentThatCouldntBeReadIsAskedForAgainUnlessAScriptHasMadeAnother) {
    Open();
    const QString later = m_user.path("later.vrk");
    // Says what the script builds after the failure and whether it does so before the window goes
    // or after it is back. In the last case it builds nothing.
    const struct {
        std::string_view built;
        bool isWindowBack;
    } cases[] = {{"group", false}, {"product", false}, {"group", true}, {"", false}};
    for (const auto& [built, isWindowBack] : cases) {
        SCOPED_TRACE(std::string(built) + (isWindowBack ? ", with the next window" : ""));
        m_prompts.texts.clear();
        Put("FileName", later);
        // The file doesn't exist yet, so the first attempt ends with a complaint. It is put there
        // after the window has gone, and the next window would find it.
        EXPECT_TRUE(waitFor([&] { return !m_prompts.texts.isEmpty(); }));
        QVariant group;
        if (built == "group" && !isWindowBack) group = AddGroup();
        if (built == "product") m_control->Merge(m_user.path("sample.vrk"));
        m_control->deactivate();
        ASSERT_TRUE(QFile::copy(m_user.path("sample.vrk"), later));
        ASSERT_EQ(m_control->activate(), m_frame);
        // Built right after the activation, when the file may already have been asked for again.
        // The script's document has to win even then.
        if (isWindowBack) group = AddGroup();
        // Waits for whatever is opened.
        m_control->Merge(m_user.path("sample.vrk"));
        EXPECT_TRUE(waitFor([&] {
            return m_control->GetVornic()->GetSceneManager()->GetAssyRoot()->GetChildCount() > 1;
        }));
        // With nothing built, the file is asked for again and opened. Otherwise the script's
        // document stays, and it has no path.
        EXPECT_EQ(m_control->GetDocumentPath(), built.empty() ? later : QString());
        EXPECT_TRUE(built != "group" || IsThere(group));
        EXPECT_TRUE(m_control->SaveVRK(m_user.path("copy.vrk"), {}));
        // Only a document that was read from this file may be written to it. The one that the
        // script has built is saved elsewhere, as the line before shows.
        EXPECT_EQ(m_control->SaveVRK(later, {}), built.empty()) << "that file has something else";
        ASSERT_TRUE(QFile::remove(later));
    }
    // Nothing is lost where there is no file.
    Put("FileName", later);
    AddGroup();
    // The first save makes the file, and the second has to recognise it as the document's own and
    // write it again.
    for (int i = 0; i < 2; ++i)
        EXPECT_TRUE(m_control->SaveVRK(later, {}));
    EXPECT_EQ(m_control->GetDocumentPath(), later);
}

TEST_F(ControlTest, WhatAScriptBuildsIsPartOfTheDocumentThatItHasNamedLast) {
    const servers::Variable direct("no_proxy", "127.0.0.1");
    Open();
    const QString sample = m_user.path("sample.vrk"), other = m_user.path("other.vrk");
    ASSERT_TRUE(QFile::copy(sample, other));
    const auto countBranches = [this] {
        return m_control->GetVornic()->GetSceneManager()->GetAssyRoot()->GetChildCount();
    };
    const auto branches = countBranches();
    Put("DrawingName", "");
    // Each case names a document and builds a group in it straight away. They differ in whether a
    // window is there, whether the user has to be asked first, which document is named (none by
    // default) and whether this happens inside an event.
    const struct {
        const char* name;
        bool hasWindow;
        bool isSaved;
        QString next = {};
        bool isInEvent = false;
    } cases[] = {{"The user saves the document", true, true},
                 {"The user saves it with the next window", false, true},
                 {"With a window", true, false},
                 {"Without a window", false, false},
                 {"In an event", true, true, {}, true},
                 {"Another document", true, true, other},
                 {"Another document, with the next window", false, true, other},
                 {"Another document, in an event", true, false, other, true},
                 {"One that can't be had", true, true, "http://127.0.0.1:1/far.vrk"}};
    for (const auto& [name, hasWindow, isSaved, next, isInEvent] : cases) {
        SCOPED_TRACE(name);
        // Brings each case back to the same start, and the number of branches proves that nothing
        // of the case before was saved in the sample.
        Put("FileName", sample);
        ASSERT_TRUE(waitFor([&] { return m_control->GetDocumentPath() == sample; }));
        EXPECT_EQ(countBranches(), branches);
        if (isSaved) {
            m_prompts.answers = {platform::PromptAnswer::Save};
            ASSERT_TRUE(sendAndHandle(toCommands(m_page, {"at 350,250", "click 2"})));
            m_frame->GetVornic()->GetCommandManager()->SetModified();
        }
        if (!hasWindow) m_control->deactivate();
        QVariant group;
        const auto build = [&] {
            Put("FileName", next);
            group = AddGroup();
        };
        m_onEvent = [&](std::int32_t id) {
            constexpr int click = 115;
            if (id == click) build();
        };
        if (isInEvent)
            m_control->NotifyClick({});
        else
            build();
        m_onEvent = nullptr;
        // The script already works in a document of its own that has just its group, even if the
        // user is still to be asked or the named file hasn't been read.
        EXPECT_EQ(countBranches(), 1u);
        ASSERT_EQ(m_control->activate(), m_frame);
        // Waits for whatever is opened.
        m_control->Merge(sample);
        // With the other file, its own branches and the group make branches + 1, and the merged
        // sample has to come on top. Without it there is the group alone, so more than 1 is
        // enough.
        EXPECT_TRUE(waitFor([&] { return countBranches() > (next == other ? branches + 1 : 1); }));
        EXPECT_TRUE(IsThere(group));
        // In the end scripts and window must be at the same document again, after they were apart
        // for a while.
        EXPECT_EQ(m_control->GetVornic(), m_frame->GetVornic());
    }
}

TEST_F(ControlTest, ThePagesSettingsHoldForADocumentThatIsReadWhileTheWindowGoes) {
    Open();
    Put("RenderMode", 6);
    m_onEvent = [this](std::int32_t id) {
        constexpr int beginLoadModel = 112;
        // Takes the window away just as the document begins to be read. The render mode of the
        // page must not get lost in between.
        if (id == beginLoadModel) m_control->deactivate();
    };
    Put("DrawingName", m_user.path("sample.vrk"));
    m_onEvent = nullptr;
    ASSERT_EQ(m_control->activate(), m_frame);
    EXPECT_EQ(m_control->GetVornic()->GetViewportManager()->GetRenderMode(), LIT_RENDER_WIREFRAME);
}

TEST_F(ControlTest, UnsavedChangesStayUntilARemoteDocumentHasAWindow) {
    const servers::Variable direct("no_proxy", "127.0.0.1");
    const servers::WebServer server;
    Open();
    server.write("remote.vrk", servers::readFile(m_user.path("sample.vrk")));
    for (const bool isAskedBefore : {true, false}) {
        SCOPED_TRACE(isAskedBefore ? "asked for before" : "asked for without a window");
        const QString former = m_control->GetDocumentPath();
        // Keeps the former document alive for the comparison of addresses below, as the window
        // will let go of it.
        const LitRef<CLitVornic> core(m_frame->GetVornic());
        m_prompts.answers = {platform::PromptAnswer::Discard};
        ASSERT_TRUE(sendAndHandle(toCommands(m_page, {"at 350,250", "click 2"})));
        m_frame->GetVornic()->GetCommandManager()->SetModified();
        if (isAskedBefore) Put("FileName", server.url("remote.vrk"));
        m_control->deactivate();
        EXPECT_TRUE(m_control->hasWaitingWork());
        if (!isAskedBefore) Put("FileName", server.url("remote.vrk"));
        // Leaves time for the download to arrive without a window. The user's changes must still
        // be there afterwards, since nobody could be asked about them.
        runEvents(200);
        ASSERT_EQ(m_control->activate(), m_frame);
        // The former document comes back first. It is replaced when there is a window in which the
        // question can be put and answered.
        EXPECT_EQ(m_frame->GetVornic(), core);
        EXPECT_TRUE(waitFor([&] { return m_frame->GetVornic() != core; }));
        EXPECT_NE(m_control->GetDocumentPath(), former);
    }
}

TEST_F(ControlTest, APageThatRemovesTheControlLeavesItsUserTheChoiceToSave) {
    for (const bool isAskedBefore : {false, true}) {
        Open();
        ASSERT_TRUE(sendAndHandle(toCommands(m_page, {"at 350,250", "click 2"})));
        m_frame->GetVornic()->GetCommandManager()->SetModified();
        m_prompts.texts.clear();
        QEventLoop loop;
        // Removes the control from within a running event loop, as a page would do it. In the
        // second round the window is asked to close just before, which must not lead to a second
        // question.
        QTimer::singleShot(0, &loop, [&] {
            QCloseEvent close;
            if (isAskedBefore) QCoreApplication::sendEvent(m_frame, &close);
            TearDown();
        });
        // The window outlives the control until the user has answered. Its destruction is what
        // ends the loop, so a window that stays for good would hang the test here.
        QObject::connect(m_frame, &QObject::destroyed, &loop, &QEventLoop::quit);
        loop.exec();
        EXPECT_EQ(m_prompts.texts.size(), 1) << isAskedBefore;
        // The next round, and the fixture at the end, need a control again.
        SetUp();
    }
}

TEST_F(ControlTest, AScriptSavesTheShownDocumentUntilALinkHasLedOn) {
    Open();
    const QString sample = m_user.path("sample.vrk"), other = m_user.path("other.vrk");
    ASSERT_TRUE(QFile::copy(sample, other));
    const QByteArray content = servers::readFile(other);
    AddGroup();
    const auto save = [this] { return m_control->SaveVRK(Get("FileName").toString(), {}); };
    m_control->OnLinkActivated(nullptr, CLitLink(other, true));
    // The linked file is still on its way, so FileName has to name the sample, and the save goes
    // there. If the name had changed too soon, the shown document would have been written over the
    // other file.
    EXPECT_TRUE(save());
    EXPECT_EQ(servers::readFile(other), content);
    EXPECT_NE(servers::readFile(sample), content);

    QString loaded;
    m_onEvent = [&](std::int32_t id) {
        // By the time the page is told that the document is loaded, the name has to be the new
        // one, because a page is likely to ask for it in just that event.
        if (id == 113) loaded = Get("FileName").toString();
    };
    EXPECT_TRUE(waitFor([&] { return m_control->GetDocumentPath() == other; }));
    EXPECT_EQ(loaded, other);
}

TEST_F(ControlTest, WhatIsBeingTypedIsThereAgainWithTheNextWindow) {
    Open();
    CLitVornic& core = *m_frame->GetVornic();
    // Looks the label up at each call, in the same document: the reference to it is used across
    // the change of windows, so that has to leave the document in place.
    const auto findLabel = [&core]() -> CLitText& {
        LitActorList actors;
        core.GetSceneManager()->GetAllActors(actors);
        return dynamic_cast<CLitText&>(**std::ranges::find(
            actors, QStringLiteral("Label Planet gear z18"), &CLitActor::GetDisplayName));
    };
    m_frame->GetCommands().Run(COMMAND_FIRST_VIEW + 2);
    core.GetSelectionManager()->Select(&findLabel());
    // The keys go to the view, where F2 starts the typing in the selected label.
    m_frame->GetView()->TakeFocus();
    // Nothing is modified so far. The waiting work that is reported later can therefore come from
    // the typing alone.
    ASSERT_FALSE(core.GetCommandManager()->IsModified());
    for (const char* const action : {"key F2", "type b"})
        ASSERT_TRUE(sendAndHandle(toCommands(*m_frame, {action})));
    // Read while the typing is still going on and hasn't been confirmed by anything.
    const QString typed = findLabel().GetTextString();
    m_control->deactivate();
    EXPECT_TRUE(m_control->hasWaitingWork());
    ASSERT_EQ(m_control->activate(), m_frame);
    // With the window back, the text is in the user's hands again and the host has nothing to wait
    // for.
    EXPECT_FALSE(m_control->hasWaitingWork());
    EXPECT_EQ(findLabel().GetTextString(), typed);
}

// Gets the page of properties by its class number from the module, as a host would, and gives back
// null if the object made isn't such a page. Each call makes a new one.
static std::shared_ptr<platform::PropertyPage> MakeGeneralPage() {
    const platform::ClassFactory* factory = nullptr;
    CtrellaneEmbeddedApp::GetModule().getClassObject(CtrellaneEmbeddedApp::s_generalPageId,
                                                     &factory);
    return std::dynamic_pointer_cast<platform::PropertyPage>(factory->create());
}

TEST_F(ControlTest, APageOfPropertiesWritesWhatTheUserChanges) {
    Open();
    m_events.clear();
    const auto page = MakeGeneralPage();
    QWidget sheet;
    QWidget* const fields = page->open(m_control, &sheet);
    EXPECT_EQ(page->title(), "General");
    fields->findChild<QCheckBox*>("GroundGrid")->click();
    auto* const modes = fields->findChild<QComboBox*>("RenderMode");
    modes->setCurrentText("Line");
    // The fields have been changed, but the control must not see it before apply().
    EXPECT_FALSE(Get("GroundGrid").toBool());
    EXPECT_EQ(page->apply(), platform::Status::Ok);
    EXPECT_TRUE(Get("GroundGrid").toBool());
    // "Line" in the list stands for the mode 6 that scripts use.
    EXPECT_EQ(Get("RenderMode").toInt(), 6);
    // The document wasn't opened again.
    runEvents(100);
    // Leaves time for a late opening and then looks for the event that tells of a loaded document.
    // The events were cleared after Open(), so any that is found would come from apply().
    EXPECT_EQ(std::ranges::count(m_events, 113, [](const auto& event) { return event.first; }), 0);
}

TEST_F(ControlTest, LoadOptionsFromAPageHoldForTheDocumentThatWasChosenThere) {
    Open();
    ASSERT_TRUE(WriteSample(m_user.path("a.vrkXml")) && WriteSample(m_user.path("b.vrkXml")));
    const auto page = MakeGeneralPage();
    QWidget sheet;
    const QWidget* const fields = page->open(m_control, &sheet);
    // Takes the scripted answers away, so that a real file dialog opens and can be operated. The
    // former responder is put back as soon as the dialog is closed.
    platform::PromptResponder* const scripted = platform::setPromptResponder(nullptr);
    EXPECT_TRUE(useModalDialog([&] { fields->findChild<QPushButton*>("Browse")->click(); },
                               [](QWidget& dialog) {
                                   pressKeys("ctrl+a");
                                   typeText("b.vrkXml");
                                   // A list of suggestions may have opened while the name was
                                   // typed. It is closed first, since it would take the click that
                                   // is meant for the option.
                                   if (QApplication::activePopupWidget()) pressKeys("Escape");
                                   clickOn(*FindControl(dialog, CLitPageProject::ID_VISIBLE_ONLY));
                                   pressKeys("alt+o");
                               }));
    platform::setPromptResponder(scripted);
    const auto isReduced = [this] {
        return m_frame->GetVornic()->GetProjectOptions().GetLoadVisibleActorsOnly();
    };
    Put("DrawingName", m_user.path("a.vrkXml"));
    // The option was set for the file that was chosen in the dialog. Another document that is
    // opened before apply() must not be reduced by it.
    EXPECT_FALSE(isReduced());
    EXPECT_EQ(page->apply(), platform::Status::Ok);
    EXPECT_TRUE(waitFor([&] { return m_control->GetDocumentPath() == m_user.path("b.vrkXml"); }));
    // The chosen file is opened because of apply(), and the option from the dialog has to hold for
    // this document.
    EXPECT_TRUE(waitFor(isReduced));
}

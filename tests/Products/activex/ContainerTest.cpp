/*
 * Drives the separate program "container" from outside: a test writes a page with one or more
 * player controls and a script into its own folder, starts the program on it, and compares the
 * lines it prints. Standard output also carries requests. When a script prints a word such as
 * "select" or "end", Run() moves the real pointer, presses keys or changes files, and the effects
 * come back to the script as events of the control. A script therefore mostly goes on in event
 * handlers, and has to finish with page.quit() or ask for "end", because Run() waits without a
 * time limit. SetUp() has to register the control's library before a page can create a player.
 */
#include "platform/Folders.h"
#include "tests/engine/settings/UserFolder.h"
#include "tests/Fennix/net/TestServers.h"
#include "tests/samples/SampleDocument.h"
#include "tests/support/RealInput.h"

#include <gtest/gtest.h>

#include <QDateTime>
#include <QDir>
#include <QImage>
#include <QProcess>
#include <QScopeGuard>

namespace {

// What "replace" writes over the page under test. The file is compared with this text at the end,
// so a page saved over it by the program would be noticed.
constexpr const char* OTHER_PAGE = "<page title=\"other\"/>";

/// The example program shows pages with the control from its own library.
class ContainerTest : public testing::Test {
protected:
    // GoogleTest makes a new fixture for each test, so m_user exists before this runs and the
    // registration is done anew each time. A registration that prints a line fails here, and the
    // fatal assertion keeps the test body from starting.
    void SetUp() override {
        ASSERT_EQ(Run({"--register", platform::programFolder() + "/libKavroPlayerActiveX.so"}),
                  QStringList());
    }

    /// The lines that the program prints; at "point", the pointer goes to work on the page, and at
    /// "select" and "delete", the user takes a part away; at "search", he closes the search again;
    /// at "confirm", he does what a question proposes; at "replace", another program saves the
    /// page; at "touch", it gets a new time alone; at "end", the page's folder goes, and the system
    /// ends the program. Its errors fail the test.
    static QStringList Run(const QStringList& arguments) {
        QProcess program;
        program.start(platform::programFolder() + "/container", arguments);
        QStringList lines;
        // Blocks until there is output, and gives false once the program has ended, which ends the
        // loop. The inner loop is needed because one delivery may hold several lines or half of
        // one; half a line stays in the buffer until its line break arrives.
        while (program.waitForReadyRead(-1))
            while (program.canReadLine()) {
                // Requests stay in the list like other lines, so the expected lists of the tests
                // contain words such as "select" and "delete" too.
                lines << QString::fromUtf8(program.readLine()).trimmed();
                // A request has to be the whole line. Lines are answered strictly in turn, and the
                // next one is looked at when the desktop action has returned: a single print of
                // "search\ndelete" opens and closes the search first and presses Delete
                // afterwards. The program itself goes on meanwhile, so scripts wait for an event
                // or a timer, not for the answer.
                if (lines.last() == "point") UsePointer();
                // Positions count from the top left corner of the page's window, which is found by
                // its title "page". With two players of height 400 on a page, 190 falls on the
                // upper one and 594, which is 404 further down, on the lower one.
                if (lines.last() == "select")
                    UseDesktop("search --name ^page mousemove --window %1 420 190 sleep 0.5 "
                               "click 1");
                if (lines.last() == "select below")
                    UseDesktop("search --name ^page mousemove --window %1 420 594 sleep 0.5 "
                               "click 1");
                // No window is searched for here: the key goes to whatever has the keyboard, so a
                // click or a closed search must have given it to the right player before.
                if (lines.last() == "delete") UseDesktop("key Delete");
                if (lines.last() == "search") OpenAndCloseSearch();
                if (lines.last() == "confirm") UseDesktop("key Return");
                // WriteOnly empties the file first, so nothing of the old page remains. The file
                // is closed at the end of this block, before the next line is handled. Like
                // "touch" and "end", this needs the page's path as the first argument.
                if (lines.last() == "replace") {
                    QFile page(arguments[0]);
                    EXPECT_TRUE(page.open(QFile::WriteOnly) && page.write(OTHER_PAGE) > 0);
                }
                // ReadWrite keeps the contents, so the time is the single difference. It lies 60
                // seconds ahead, which can't be mistaken for the time at which the test wrote the
                // page.
                if (lines.last() == "touch") {
                    QFile page(arguments[0]);
                    EXPECT_TRUE(page.open(QFile::ReadWrite) &&
                                page.setFileTime(QDateTime::currentDateTime().addSecs(60),
                                                 QFile::FileModificationTime));
                }
                // The folder goes first, so that the program finds no place beside its page when
                // it is told to end. The whole folder of the page is deleted, so such a page needs
                // one of its own, like "pages". The program still has to end normally with code 0,
                // as checked below.
                if (lines.last() == "end") {
                    EXPECT_TRUE(QFileInfo(arguments[0]).dir().removeRecursively());
                    program.terminate();
                }
            }
        program.waitForFinished(-1);
        // These are EXPECT and not ASSERT because a fatal assertion can't be used in a function
        // that returns a value. The caller still gets the lines and can show how far the script
        // came.
        EXPECT_EQ(program.exitStatus(), QProcess::NormalExit);
        EXPECT_EQ(program.exitCode(), 0) << program.readAllStandardError().toStdString();
        return lines;
    }
    /// Points at the middle of the page and beside it, clicks there, and clicks twice. The page may
    /// have heard enough and be gone.
    static void UsePointer() {
        // The pauses of half a second let the player notice the pointer where it rests. The full
        // second after the single click keeps it apart from the following two, which are 50 ms
        // apart and count as a double click. Together the pauses take 2.5 seconds.
        UseDesktop("search --name ^page mousemove --window %1 320 300 sleep 0.5 "
                   "mousemove --window %1 40 380 sleep 0.5 "
                   "mousemove --window %1 320 300 sleep 0.5 click 1 sleep 1 "
                   "click --repeat 2 --delay 50 1");
    }
    /// Keys are for the page again when this returns.
    static void OpenAndCloseSearch() {
        // Asks for the title of the active window again and again until it is the wanted one.
        // There is no limit on the tries, but the loop also ends when xdotool can't be run, as
        // waitForFinished() then gives false.
        const auto waitForActive = [](const QString& title) {
            QProcess window;
            do
                window.start("xdotool", {"getactivewindow", "getwindowname"});
            while (window.waitForFinished(-1) && window.readAllStandardOutput().trimmed() != title);
        };
        // Each key waits for the effect of the one before: Escape sent too early would reach the
        // page and not the search, and a Delete that follows this call would go to the search
        // window if the page weren't active again.
        UseDesktop("key ctrl+f");
        waitForActive("Search");
        UseDesktop("key Escape");
        waitForActive("page");
    }
    // The actions are split at single spaces, so no argument in them may contain one.
    static void UseDesktop(const QString& actions) {
        // Until then the page may move, and not have the keyboard.
        waitForWindowManager(3);
        // The exit code is ignored on purpose of the callers: a window that has already gone makes
        // xdotool fail, and that alone is no failure of the test.
        QProcess::execute("xdotool", actions.split(u' '));
    }

    /// A page with the control "player". Its script ends the program by `page.quit()`.
    QStringList RunPage(const QString& settings, const QString& script,
                        const QString& attributes = {}) const {
        // The three texts are put in by one call of arg(), so a "%1" inside a script or a setting
        // is not taken for a place of this template. The settings are inserted as they are, just
        // before the closing tag of the object: a test gets a second player by closing the first
        // object in them and opening another. CDATA lets scripts use "<" and "&&" unescaped, but a
        // script must not contain the end mark of such a section.
        m_user.write("page.xml", QStringLiteral(R"(<page title="page" %1>
            <object id="player" classid="QM.KavroPlayerActiveXCtrl" width="600" height="400">%2
            </object><script><![CDATA[%3]]></script></page>)")
                                     .arg(attributes, settings, script)
                                     .toUtf8());
        return Run({m_user.path("page.xml")});
    }
    // A fatal assertion leaves just this helper. The test is marked as failed, but its body goes
    // on.
    void WriteSampleDocument(const QString& name) const {
        ASSERT_TRUE(WriteSample(m_user.path(name)));
    }

    // The pages, documents and results of one test lie here. Relative names in a page without a
    // base are looked up beside the page, so the documents are written into the same folder.
    const UserFolder m_user;
};

/// Every member of the control, with the types of a method's parameters: t text, b truth value, i
/// whole number, f fraction.
constexpr const char* members = R"(
    -552 AboutBox(), 1 DrawingName, 2 ShowRedLining, 3 RedLineTools, 4 RedrawScene(),
    5 ZoomAll(), 6 ZoomIn(), 7 ZoomOut(), 8 PrintDrawing(b), 9 Rotate(i), 101 Play(), 102 Stop(),
    104 RenderGroundShadow, 105 RenderMode, 106 Antialiasing(), 107 CameraPlayMode,
    109 ZoomFitAll(), 110 ZoomSelection(), 111 Undo(), 112 Redo(), 113 FileName,
    114 AntiAliasingOnIdle, 115 CameraInertia, 116 GroundGrid, 117 AutoPlay, 118 ShowDiapoBar,
    119 ShowMarkerBar, 120 ShowStandardToolBar, 121 ShowRenderToolBar, 122 ShowCameraToolBar,
    123 ShowTimelineBar, 124 ShowStatusBar, 125 ShowRedlineToolBar, 126 ShowAnnotationToolBar,
    127 ShowCuttingPlaneToolBar, 128 ShowCollabToolBar, 129 GoToConfiguration(t),
    130 GoToMarker(t), 131 PlayMarkerSequence(t), 132 GoToLayer(t), 133 Selection,
    134 AddLink(ttb), 135 SetPropertyMap(t), 136 RefreshScene(i), 137 SetPropertySet(tt),
    138 HighlightedObject, 139 SetVisibility(tii), 140 InvertVisibility(b),
    141 ShowNoShowCollaboration(), 142 Merge(t), 144 ShowGeometryToolBar, 145 ShowMain3DToolBar,
    146 ShowCameraViewToolBar, 147 ShowVisibilityToolBar, 148 SaveVRK(tt), 149 Password,
    150 SaveImage(t), 151 Zelvic3DPack, 152 Remove(t), 153 Pos, 154 SelectOnFilter(tb),
    156 GetLinks(t), 157 BorderMask, 158 GetAllActors(i), 159 GetAllLinks(), 160 GetAllTexts(),
    161 GetAllCollaborations(), 162 GetAllActorsOnFilter(tb), 163 GetAllConfigurations(),
    164 GetAllMarkers(), 165 ShowPropertyBar, 166 GetVisibility(t), 167 GetProperties(tbb),
    168 GetAllLayers(), 169 Pause(), 170 CameraSmoothTime, 171 UseGUID,
    172 RotateInWCS(tfffffff), 173 RotateInParent(tfffffff), 174 TranslateInWCS(tfff),
    175 TranslateInParent(tfff), 176 TranslateInLCS(tfff), 177 RotateInLCS(tfffffff),
    178 ShowMeasurementToolBar, 179 SetCamera(t), 180 GetCamera(), 181 NoHighlight,
    182 AssySelectionMode, 183 GetAssyRoot(), 184 GetAssyChild(t), 185 GetAssyParents(t),
    186 IsPureAssy(t), 187 HasChilds(t), 188 ShowTreesBar, 189 SetViewport(t), 190 GetViewport(),
    191 SetDigger(t), 192 GetDigger(), 193 KinematicActivated, 194 ProgressFrontColor,
    195 ProgressBackColor, 196 AddProductIn(tt), 197 WarningIfLessThan32Bits,
    200 StopIfLessThan32Bits, 201 LaunchCommandMessage(t), 202 PrintPreview(), 203 Print(),
    204 PrintSetup(), 205 StartupView, 206 AddMetaPropertyDefinition(titiibff),
    207 RemoveMetaPropertyDefinition(t), 208 AddMetaProperties(tt), 209 RemoveMetaProperties(t),
    210 ShowViewBar, 211 ShowBOMTreeBar, 212 ShowAssemblyTreeBar, 213 ShowCollabTreeBar,
    215 SetNeutralProperties(tt), 216 RestoreNeutralProperties(tt), 217 GetPropertyValue(tt),
    218 SetDiggerRenderer(i), 219 GetDiggerRenderer(), 220 GetInvertedSelection(t),
    221 SetColor(iiii), 222 LaunchQueryBBox(), 223 GetAllActorsByType(t), 224 ExportAllViews(t),
    225 ExportViews(tt), 226 ExportViewsPubs(tt), 227 ExportAllPubs(ti), 228 ImportViewsData(tt),
    229 ImportPubs(t), 230 RemoveViews(t), 231 UpdateView(t), 232 AddProductIn2(ttt),
    233 RemoveProductNodes(t), 234 AbortQueries(), 235 EventsMask, 240 RenderMirror,
    242 AutoKeyMode, 243 IsCollaboration(t), 244 GetCADCaptures(), 245 GetCADViews(),
    246 GetAllViews(), 247 GetChildren(ti), 248 GoToView(t), 249 GetChildrenView(t),
    250 CreateBBox(ffffff), 251 GetOnFilter(tb), 252 CreateAssyGroup(t),
    253 CreateDummyObject(t), 254 ChangeParent(tt), 255 ReplaceGeometry(ttt),
    256 ExportResources(t), 257 GetLocationInWorld(t), 258 GetLocationInParent(t),
    259 GetLocationInPart(tt), 260 ShowPaper, 261 AssySelectionModeViewportIndicator,
    262 SetCompass(t), 263 GetCompass(), 264 SetGround(t), 265 GetGround(),
    266 GetAllMetaPropertyDefinitions(), 267 SetMouseNavigationMode(i),
    268 SaveImageFullViewport(t), 269 GetTempFolder(), 270 LoopPlay, 271 ScrollViewToTop(t),
    272 SelectViews(t), 273 GetFamily(t), 274 GetActorsClassName(t), 275 ImportViewsData2(ttbb),
    276 ApplicationProfile, 278 GetVersion(), 279 GetFileVersion(),
    280 RemoveMeasurementCommands, 281 GetMeasurementPersistency(),
    282 SetMeasurementPersistency(b), 283 FilterViews(t), 285 GetActorsProperties(t),
    286 OverloadedDocProperties)";

} // namespace

// The script walks through the table above. An entry without brackets is a property: it is read by
// name and by number, both must give the same value, and the value is written back. An entry with
// brackets is a method, called with one plain value per letter: "134 AddLink(ttb)" becomes
// AddLink("", "", false), and "101 Play()" a call without arguments, since an empty list is still
// a list and not undefined.
TEST_F(ContainerTest, AScriptReachesEveryMemberByNameAndByNumber) {
    WriteSampleDocument("sample.vrk");
    // The flag "walked" is needed because the walk itself writes FileName and calls Merge(), which
    // may announce a loaded document again. closeDialogs() starts before the walk and renews
    // itself each 50 ms, so that it also works while one of the calls is waiting.
    const QStringList lines =
        RunPage(R"(<param name="FileName" value="sample.vrk"/>)", QStringLiteral(R"(
            const values = {t: "", b: false, i: 0, f: 0};
            // What waits for the user, or for the end of the animation.
            const closeDialogs = () => {
                page.closeDialog();
                player.Stop();
                page.after(50, closeDialogs);
            };
            function player_EndLoadModel() { page.after(100, walk) }
            let walked = false;
            function walk() {
                if (walked) return;
                walked = true;
                closeDialogs();
                for (const member of `%1`.split(",")) {
                    const [, id, name, parameters] =
                        member.trim().match(/^(-?\d+) (\w+)(?:\((\w*)\))?$/);
                    if (parameters === undefined) {
                        const value = player[name];
                        if (value !== player.invoke(+id)) throw Error(name + " isn't " + id);
                        player[name] = value;
                    } else {
                        player[name](...[...parameters].map(type => values[type]));
                    }
                }
                print("walked");
                page.quit();
            })")
                                                                      .arg(members));
    // Just the last line counts, so other output before it does no harm. It is missing when a
    // member is unknown or name and number disagree, because the error leaves the loop before the
    // print. value() gives an empty text for an empty list instead of reading outside it.
    EXPECT_EQ(lines.value(lines.size() - 1), "walked") << lines.join('\n').toStdString();
}

// The script keeps a set of the events it has yet to hear, and each handler takes its own name
// out. act() causes what a script can cause by calls; what is still in the set after that is left
// to the real pointer. The handler of EndLoadModel replaces the one from the loop, and as delete()
// is true just once, act() runs once however often a document is loaded.
TEST_F(ContainerTest, AScriptHearsOfWhatHappensInTheDocument) {
    WriteSampleDocument("sample.vrk");
    // The pointer is asked for up to 20 times, 4 seconds apart, which leaves room for the 2.5
    // seconds of pauses in UsePointer(). It stops earlier as soon as the set is empty.
    const QStringList heard = RunPage(
        R"(<param name="FileName" value="sample.vrk"/><param name="EventsMask" value="7"/>
           <param name="ShowViewBar" value="false"/><param name="ShowMarkerBar" value="false"/>)",
        R"(
            const scope = this;
            const awaited = new Set(("ChangeSelection GetHighlight LooseHighlight "
                + "ChangeProperties ChangePos ChangeConfiguration AddActors RemoveActors "
                + "PlayChangePos BeginLoadModel EndLoadModel ChangeVisibility Click DblClick "
                + "PlayBegin PlayEnd ChangeMarker PlayChangeMarker ChangeViews "
                + "ReadyStateChange").split(" "));
            for (const name of awaited)
                scope["player_" + name] = () => { awaited.delete(name) };
            scope.player_EndLoadModel = () => {
                if (awaited.delete("EndLoadModel")) page.after(100, act);
            };
            function act() {
                const actors = player.GetAllActors(1);
                player.Remove(player.CreateDummyObject(player.GetAssyRoot()));
                player.Selection = actors;
                player.SetVisibility(actors, 3, 0);
                player.SetVisibility(actors, 1, 0);
                player.TranslateInWCS(actors, 1, 0, 0);
                player.Selection = "";
                player.Pos = 5;
                player.PlayMarkerSequence("Open the housing");
                player.GoToView("Gear train");
                player.UpdateView("first");
                page.after(1000, usePointer);
            }
            // Again while the view turns or the machine is busy.
            let attempts = 20;
            function usePointer() {
                if (awaited.size && attempts--) {
                    print("point");
                    page.after(4000, usePointer);
                } else {
                    print("missing:", ...awaited);
                    page.quit();
                }
            })");
    // With an empty set the last line is the bare word. An event that never came would follow it,
    // as in "missing: DblClick", so the failure names it. The lines before are requests for the
    // pointer.
    EXPECT_EQ(heard.value(heard.size() - 1), "missing:");
}

// Playback starts 30 before the marker "last", so a position below 100 can come only from a jump
// back to the beginning. This holds while that marker of the sample lies at 130 or later. Play()
// has to return after the playback, as "looped" is read right behind it; in a loop, Stop() in the
// handler lets it return.
TEST_F(ContainerTest, APlaybackEndsWhereThePageWantsNoLoop) {
    WriteSampleDocument("sample.vrk");
    const QStringList lines = RunPage(R"(<param name="FileName" value="sample.vrk"/>)", R"(
        let began = false, looped = false;
        function player_PlayChangePos(frame) {
            if (frame < 100) { looped = true; player.Stop(); }
        }
        function player_EndLoadModel() {
            if (!began) page.after(100, () => {
                player.LoopPlay = false;
                player.GoToMarker("last");
                player.Pos -= 30;
                player.Play();
                print(looped ? "looped" : "ended");
                page.quit();
            });
            began = true;
        })");
    EXPECT_EQ(lines, QStringList("ended"));
}

// Here LoopPlay keeps its first value, and Play() must return although the playback has no end. If
// it waited, Stop() in the same function would not be reached. "playing" before "ended" shows that
// PlayEnd came from Stop() and not from within Play().
TEST_F(ContainerTest, APageGoesOnWhileAPlayerPlaysForEver) {
    WriteSampleDocument("sample.vrk");
    const QStringList lines = RunPage(R"(<param name="FileName" value="sample.vrk"/>)", R"(
        let began = false;
        function player_PlayEnd() { print("ended"); page.quit() }
        function player_EndLoadModel() {
            if (!began) page.after(100, () => { player.Play(); print("playing"); player.Stop() });
            began = true;
        })");
    EXPECT_EQ(lines, QStringList({"playing", "ended"}));
}

// Play() first waits, since LoopPlay is false. The timer set before it fires 100 ms later during
// that wait and turns the loop on, and from then on Play() must not wait any longer. Were it to
// wait for the end, "ended" would be printed before "playing" and the list would differ.
TEST_F(ContainerTest, APageGoesOnAsSoonAsTheReaderLetsThePlayerLoop) {
    WriteSampleDocument("sample.vrk");
    const QStringList lines = RunPage(R"(<param name="FileName" value="sample.vrk"/>)", R"(
        let began = false;
        function player_PlayEnd() { print("ended"); page.quit() }
        function player_EndLoadModel() {
            if (!began) page.after(100, () => {
                player.LoopPlay = false;
                page.after(100, () => { player.LoopPlay = true });
                player.Play();
                print("playing");
                player.Stop();
            });
            began = true;
        })");
    EXPECT_EQ(lines, QStringList({"playing", "ended"}));
}

// The settings close the first object and open a second one, "other"; the template closes that
// one. select() is called for both players and acts at the second call, when both documents are
// there.
TEST_F(ContainerTest, TheNextDocumentOfAPlayerWaitsForNoOtherThatPlaysForEver) {
    WriteSampleDocument("sample.vrk");
    WriteSampleDocument("next.vrk");
    // Both timers are set before PlayMarkerSequence(), so that they can fire while the handler is
    // still in that call. "other" then plays in its loop, and after 500 ms "player" gets its next
    // document. It has to arrive although "other" doesn't stop; otherwise nothing quits the page.
    const QStringList lines = RunPage(R"(<param name="FileName" value="sample.vrk"/></object>
            <object id="other" classid="QM.KavroPlayerActiveXCtrl" width="300" height="200">
            <param name="FileName" value="sample.vrk"/>)",
                                      R"(
        let opened = 0, selected = false;
        function player_EndLoadModel() {
            if (player.FileName === "next.vrk") { print("next"); page.quit() } else select();
        }
        function other_EndLoadModel() { select() }
        function select() {
            if (++opened === 2)
                page.after(100, () => { player.Selection = player.GetAllActors(1) });
        }
        function player_ChangeSelection() {
            if (selected) return;
            selected = true;
            page.after(0, () => other.Play());
            page.after(500, () => { player.FileName = "next.vrk" });
            player.PlayMarkerSequence("first");
        })");
    EXPECT_EQ(lines, QStringList("next"));
}

// The steps are driven by how many are left. Both documents loaded: "select" is taken out, 2
// remain. The selection in the upper player matches 2 and takes out "select below", 1 remains. The
// selection in the lower player matches 1 and takes out the last step. Steps are removed at once
// and printed 100 ms later, so a repeated event of the same player doesn't advance twice.
TEST_F(ContainerTest, AfterASearchKeysAreForThePlayerThatWasSearched) {
    WriteSampleDocument("sample.vrk");
    const QStringList lines = RunPage(R"(<param name="FileName" value="sample.vrk"/></object>
            <object id="other" classid="QM.KavroPlayerActiveXCtrl" width="600" height="400">
            <param name="FileName" value="sample.vrk"/>)",
                                      R"(
        // Keys typed before a click has done its work would be for the player of the click before.
        let opened = 0;
        const steps = ["select", "select below", "search\ndelete"];
        const goOn = () => { const step = steps.shift(); page.after(100, () => print(step)) };
        const open = () => { if (++opened === 2) goOn() };
        const select = player => { if (steps.length === player) goOn() };
        function player_EndLoadModel() { open() }
        function other_EndLoadModel() { open() }
        function player_ChangeSelection() { select(2) }
        function other_ChangeSelection() { select(1) }
        function player_RemoveActors() { print("wrong"); page.quit() }
        function other_RemoveActors() { print("right"); page.quit() })");
    // The last step is one print but two lines. The lower player was clicked last, so the Delete
    // after the search must remove its parts: "right" comes from its handler, "wrong" would come
    // from the upper one.
    EXPECT_EQ(lines, QStringList({"select", "select below", "search", "delete", "right"}));
}

// With Zelvic3DPack set, FileName is empty once the document is loaded, and the saved page carries
// the document itself. The second run proves this without the original file.
TEST_F(ContainerTest, AnOldPageIsReadAndANewOneHoldsItsDocument) {
    WriteSampleDocument("sample.vrk");
    const QString saved = m_user.path("saved.xml");
    const QStringList lines = RunPage(
        R"(<param name="FileName" value="sample.vrk"/><param name="Zelvic3DPack" value="true"/>)",
        QStringLiteral(R"(
            function player_EndLoadModel() {
                page.after(0, () => { print(page.save("%1"), player.FileName === ""); page.quit() })
            })")
            .arg(saved));
    EXPECT_EQ(lines, QStringList("true true"));
    // Without this, the second run could still read the document from the file beside the page.
    ASSERT_TRUE(QFile::remove(m_user.path("sample.vrk")));

    QFile page(saved);
    ASSERT_TRUE(page.open(QFile::ReadOnly));
    QString text = page.readAll();
    // The script spans several lines, so the dot has to match line breaks too. The new script
    // stands outside CDATA, which works as long as it has no "<" or "&"; a ">" is allowed in XML
    // text.
    text.replace(
        QRegularExpression("<script>.*</script>", QRegularExpression::DotMatchesEverythingOption),
        R"(<script>function player_EndLoadModel() {
                        print(player.GetAllActors(0).length > 1000); page.quit() }</script>)");
    m_user.write("again.xml", text.toUtf8());
    EXPECT_EQ(Run({m_user.path("again.xml")}), QStringList("true"));
}

// The second name is given after 1.5 seconds, while the first document is still on its way. Three
// seconds after a document has loaded, the count must still be 1; then a missing name checks that
// the error event comes as well.
TEST_F(ContainerTest, OnlyTheLastOfTwoRemoteDocumentsIsShown) {
    // Keeps requests to the test server on this computer from going through a proxy set in the
    // environment.
    const servers::Variable direct("no_proxy", "127.0.0.1");
    const servers::WebServer server;
    WriteSampleDocument("sample.vrk");
    const QByteArray sample = servers::readFile(m_user.path("sample.vrk"));
    // The zeros behind the document make it about 3 MB longer, so that it takes longer to arrive
    // than the second one.
    server.write("slow/first.vrk", sample + QByteArray(3'000'000, '\0'));
    server.write("second.vrk", sample);
    const QStringList lines = RunPage(R"(<param name="FileName" value="slow/first.vrk"/>)", R"(
            let loaded = 0;
            function player_EndLoadModel() {
                // The first document would have time to arrive too.
                if (++loaded === 1) page.after(3000, openMissing);
            }
            function player_ReadyStateChange(state) { print("state", state) }
            function player_Error(number, description) {
                print("error", description);
                page.quit();
                return true;
            }
            function openMissing() {
                print(loaded, player.GetFileVersion() > 0);
                player.FileName = "missing.vrk";
            }
            page.after(1500, () => { player.FileName = "second.vrk" }))",
                                      QStringLiteral("base=\"%1\"").arg(server.url("page.xml")));
    // One line of state and then the count: had the first document been shown as well, a further
    // state line would stand at index 1, or the count would be 2. The text of the error is left
    // open, and just its beginning is compared.
    EXPECT_EQ(lines.value(0), "state 4");
    EXPECT_EQ(lines.value(1), "1 true");
    EXPECT_TRUE(lines.value(2).startsWith("error ")) << lines.join('\n').toStdString();
}

// The same script runs twice, first on the local document and then on its loose files from the
// server. Both runs print the list of meshes, so equal output means that the files beside the
// remote document have arrived too.
TEST_F(ContainerTest, ARemoteDocumentBringsTheFilesBesideIt) {
    const servers::Variable direct("no_proxy", "127.0.0.1");
    const servers::WebServer server;
    WriteSampleDocument("sample.vrk");
    const QString page = QStringLiteral(R"(
            function player_EndLoadModel() {
                page.after(0, () => {
                    print(player.SaveVRK("%1", ""), player.GetAllActorsByType("CLitActorMesh"));
                    page.quit();
                });
            })")
                             .arg(m_user.path("site/sample.vrkXml"));
    ASSERT_TRUE(QDir().mkpath(m_user.path("site")));
    const QStringList here = RunPage(R"(<param name="FileName" value="sample.vrk"/>)", page);
    // Checked before the comparison below, because two runs that both fail to save would print the
    // same as well.
    ASSERT_TRUE(here.value(0).startsWith("true ")) << here.join('\n').toStdString();
    // This happens between the runs, since the second one saves to the same place again. Just the
    // files directly in the folder are taken, and they go to the root of the server under their
    // plain names, beside page.xml of the base address.
    for (const QFileInfo& file : QDir(m_user.path("site")).entryInfoList(QDir::Files))
        server.write(file.fileName(), servers::readFile(file.filePath()));
    // A copy of another one, which nobody has used for long, and which leaves no room.
    const QString former = ".cache/KavroVornic/KavroVornicCache/" + QString(24, u'a');
    m_user.write(former + "/former.vrk", {});
    // Three times 2 to the power of 30 is 3221225472 bytes, which a 32-bit number can't hold,
    // hence qint64. Resizing sets the length without writing the contents.
    ASSERT_TRUE(QFile::resize(m_user.path(former + "/former.vrk"), qint64(3) << 30));
    // The date is set last, because creating the file has just renewed the time of its folder. The
    // folder is dated back, not the file in it.
    EXPECT_EQ(QProcess::execute("touch", {"-d", "2020-01-01", m_user.path(former)}), 0);
    const QStringList there = RunPage(R"(<param name="FileName" value="sample.vrkXml"/>)", page,
                                      QStringLiteral("base=\"%1\"").arg(server.url("page.xml")));
    EXPECT_EQ(there, here);
    // The second run needed room for its own copy and must have cleared the old one away.
    EXPECT_FALSE(QFile::exists(m_user.path(former)));
}

// The page's address lies in "folder", but the document at the root of the server, so a name with
// a leading slash must not be joined to the page's folder. The script then names a file address,
// which must be read here and not from the server.
TEST_F(ContainerTest, ANameFromTheRootMeansTheServerOfThePageAndAFileAddressThisComputer) {
    const servers::Variable direct("no_proxy", "127.0.0.1");
    const servers::WebServer server;
    WriteSampleDocument("sample.vrk");
    server.write("there.vrk", servers::readFile(m_user.path("sample.vrk")));
    // The old value of "loaded" decides: 0 at the first load, so the local document is opened
    // next, and 1 at the second, so the page quits. Both loads print one line and save to the same
    // local file.
    const QStringList lines =
        RunPage(R"(<param name="FileName" value="/there.vrk"/>)",
                QStringLiteral(R"(
            let loaded = 0;
            function player_EndLoadModel() {
                page.after(0, () => {
                    print(player.GetFileVersion() > 0, player.SaveVRK("file://%1", ""));
                    if (loaded++) return page.quit();
                    player.FileName = "file://%2";
                });
            })")
                    .arg(m_user.path("saved.vrk"), m_user.path("sample.vrk")),
                QStringLiteral("base=\"%1\"").arg(server.url("folder/page.xml")));
    EXPECT_EQ(lines, QStringList({"true true", "true true"}));
    EXPECT_TRUE(QFile::exists(m_user.path("saved.vrk")));
}

// The page has no base here, so relative names mean its own folder, for reading as for writing.
// Each pair writes a file and then reads it under the same name; "copy.vrk" has to be saved before
// AddProductIn2() can take it.
TEST_F(ContainerTest, AScriptFindsFilesBesideThePage) {
    WriteSampleDocument("sample.vrk");
    // The same text is used as a file and directly in the script, where both must filter the same
    // actors. It contains double quotes, so the script puts it in single ones, and it must stay on
    // one line.
    const char* const values = R"(<CLitPropertySet><Actor.BomId Value="9"/></CLitPropertySet>)";
    m_user.write("values.xml", values);
    const QStringList lines =
        RunPage(R"(<param name="FileName" value="sample.vrk"/>)", QStringLiteral(R"(
            let loaded = 0;
            function player_EndLoadModel() {
                if (loaded++ === 0) page.after(0, () => {
                    print(player.SetPropertySet(player.GetAllActors(1), "values.xml"),
                          player.GetAllActorsOnFilter("values.xml", true) ===
                              player.GetAllActorsOnFilter('%1', true));
                    print(player.ExportAllViews("a.vrkView"), player.ImportViewsData("a.vrkView", ""));
                    print(player.ExportAllPubs("a.vrkPubs", 0), player.ImportPubs("a.vrkPubs"));
                    print(player.SaveVRK("copy.vrk", ""), player.SaveImage("picture.png"));
                    print(player.AddProductIn2("copy.vrk", "-1", "second"));
                    page.quit();
                });
            })")
                                                                      .arg(values));
    EXPECT_EQ(lines, QStringList({"true true", "true true", "true true", "true true", "true"}));
    EXPECT_TRUE(QFile::exists(m_user.path("picture.png")));
}

// Relative names of a web page have two places here: the script's own exports lie in the current
// folder, while "there.vrkView" and "values.xml" are on the server alone. Names found in neither
// place must give false and not stop the script.
TEST_F(ContainerTest, AScriptOfAWebPageReadsWhatItHasWrittenAndWhatTheServerHas) {
    const servers::Variable direct("no_proxy", "127.0.0.1");
    const servers::WebServer server;
    WriteSampleDocument("sample.vrk");
    server.write("sample.vrk", servers::readFile(m_user.path("sample.vrk")));
    // The view "New" exists in this file and is looked for in the list of views afterwards, so a
    // true from ImportViewsData() without any effect would not be enough.
    server.write("there.vrkView", R"(<ViewsVRK Version="6.9"><Server Type="CLitList">)"
                                  R"(<CLitView Ident="new" Name="New"/></Server></ViewsVRK>)");
    const char* const values = R"(<CLitPropertySet><Actor.BomId Value="9"/></CLitPropertySet>)";
    server.write("values.xml", values);
    // Where the script writes.
    const auto end = qScopeGuard([former = QDir::currentPath()] { QDir::setCurrent(former); });
    // The program inherits the current folder when it starts, so this has to come before
    // RunPage(). The guard above restores the former folder on every way out of the test.
    QDir::setCurrent(m_user.path({}));
    const QStringList lines = RunPage(R"(<param name="FileName" value="sample.vrk"/>)",
                                      QStringLiteral(R"(
            let loaded = 0;
            function player_EndLoadModel() {
                if (loaded++ === 0) page.after(0, () => {
                    print(player.ExportAllViews("a.vrkView"), player.ImportViewsData("a.vrkView", ""));
                    print(player.ExportAllPubs("a.vrkPubs", 0), player.ImportPubs("a.vrkPubs"));
                    print(player.ImportViewsData("there.vrkView", ""),
                          player.GetAllViews().includes("New"));
                    print(player.ImportViewsData("missing.vrkView", ""));
                    print(player.SetPropertySet(player.GetAllActors(1), "values.xml"),
                          player.GetAllActorsOnFilter("values.xml", true) ===
                              player.GetAllActorsOnFilter('%1', true),
                          player.SetPropertySet(player.GetAllActors(1), "missing.xml"));
                    page.quit();
                });
            })")
                                          .arg(values),
                                      QStringLiteral("base=\"%1\"").arg(server.url("page.xml")));
    // The fourth line is the missing view file. In the fifth, the two successes are followed by
    // false for the missing property set.
    EXPECT_EQ(lines,
              QStringList({"true true", "true true", "true true", "false", "true true false"}));
}

// "offer.vrk" is saved by the script and isn't put on the server, so both Merge() and FileName
// have to find the local file. Each finished load starts the next of the three steps, by a timer
// and thus outside the handler of the event.
TEST_F(ContainerTest, AWebPageOpensAndMergesWhatItsScriptHasSaved) {
    const servers::Variable direct("no_proxy", "127.0.0.1");
    const servers::WebServer server;
    WriteSampleDocument("sample.vrk");
    server.write("sample.vrk", servers::readFile(m_user.path("sample.vrk")));
    const auto end = qScopeGuard([former = QDir::currentPath()] { QDir::setCurrent(former); });
    QDir::setCurrent(m_user.path({}));
    // count() is the number of pieces less one: two occurrences cut the text into three pieces.
    // The file was saved before the merge, so the merged document has about twice the first count,
    // hence the rounding, and the file opened afterwards has exactly the first count again. The
    // last SaveVRK() writes over the file that is open.
    const QStringList lines = RunPage(R"(<param name="FileName" value="sample.vrk"/>)", R"(
            const count = () => player.GetAllActors(0).split("<CLitModifiable").length - 1;
            let loaded = 0, first;
            const steps = [
                () => {
                    first = count();
                    print(player.SaveVRK("offer.vrk", ""));
                    player.Merge("offer.vrk");
                },
                () => {
                    print(Math.round(count() / first));
                    player.FileName = "offer.vrk";
                },
                () => {
                    print(count() === first, player.FileName, player.SaveVRK("offer.vrk", ""));
                    page.quit();
                }];
            function player_EndLoadModel() { page.after(0, steps[loaded++]) }
            function player_Error(number, description) { print(description); page.quit() })",
                                      QStringLiteral("base=\"%1\"").arg(server.url("page.xml")));
    // The name stays as the script gave it, without the path at which the file was found.
    EXPECT_EQ(lines, QStringList({"true", "2", "true offer.vrk true"}));
}

// Naming a file of views as FileName must add them to the open document and not replace it. The
// script exports the views, removes them and brings them back: then the views and parts count as
// before, and FileName still names the document. The counts are one too high, as pieces are
// counted, but they are just compared with each other.
TEST_F(ContainerTest, ViewsGoIntoTheDocumentOfThePage) {
    WriteSampleDocument("sample.vrk");
    const QStringList lines = RunPage(R"(<param name="FileName" value="sample.vrk"/>)", R"(
            let loaded = 0;
            function player_EndLoadModel() { page.after(0, steps[loaded++]) }
            const count = () =>
                [player.GetAllViews(), player.GetAllActors(1)].map(text => text.split("Name").length);
            let before;
            const steps = [
                () => {
                    before = count();
                    player.ExportAllViews("tour.vrkView");
                    player.RemoveViews(player.GetAllViews());
                    player.FileName = "tour.vrkView";
                },
                () => {
                    const [views, parts] = count();
                    print(views === before[0], parts === before[1], player.FileName);
                    page.quit();
                }];)");
    EXPECT_EQ(lines, QStringList("true true sample.vrk"));
}

// The script names the document and both merges at once, without waiting for an event. The load of
// an empty document is passed over by the test for a count of 0. Of the following loads the first
// gives the measure, and the third must find three times as much, both for local files and for
// those of a server.
TEST_F(ContainerTest, MergedFilesWaitForTheDocumentAndForEachOther) {
    const servers::Variable direct("no_proxy", "127.0.0.1");
    const servers::WebServer server;
    WriteSampleDocument("sample.vrk");
    server.write("sample.vrk", servers::readFile(m_user.path("sample.vrk")));
    for (const QString& base :
         {QString(), QStringLiteral("base=\"%1\"").arg(server.url("page.xml"))})
        EXPECT_EQ(RunPage({}, R"(
            const count = () => player.GetAllActors(0).split("<CLitModifiable").length - 1;
            let loaded = 0, first;
            function player_EndLoadModel() {
                if (!count()) return;
                if (++loaded === 1) first = count();
                if (loaded === 3) { print(Math.round(count() / first)); page.quit() }
            }
            player.FileName = "sample.vrk";
            player.Merge("sample.vrk");
            player.Merge("sample.vrk"))",
                          base),
                  QStringList("3"))
            << base.toStdString();
}

// The first run makes a file locked with a password, the second tries to add and to merge it.
// Nobody answers a question here, as the script asks for no key, so both calls must come back by
// themselves.
TEST_F(ContainerTest, AScriptWaitsForNoPassword) {
    WriteSampleDocument("sample.vrk");
    const char* const settings = R"(<param name="FileName" value="sample.vrk"/>)";
    // The same template serves both runs; arg() returns a new text and leaves this one with its
    // open place.
    const QString script = QStringLiteral(R"(
            let loaded = 0;
            function player_Error(number, description) {
                print(description.includes("without its password"));
                return true;
            }
            function player_EndLoadModel() {
                if (loaded++ === 0) page.after(0, () => { %1; page.quit() });
            })");
    EXPECT_EQ(RunPage(settings, script.arg(R"(print(player.SaveVRK("locked.vrk", "gear")))")),
              QStringList("true"));
    // AddProductIn2() reports by its return value, printed as "false". The "true" after it comes
    // from the error handler, which checks that the description speaks of the missing password.
    EXPECT_EQ(RunPage(settings, script.arg(R"(print(player.AddProductIn2("locked.vrk", "-1", "x"));
                                              player.Merge("locked.vrk"))")),
              QStringList({"false", "true"}));
}

// A click and the Delete key make a real change by the user, then the page is closed twice, the
// second time after switchActive(). The timer that cancels is set before each attempt, since
// page.close() is still waiting in its question when it fires: "cancelled" therefore comes before
// the "false" of the same attempt.
TEST_F(ContainerTest, WhoClosesAPageIsOfferedToSaveTheDocumentInIt) {
    WriteSampleDocument("sample.vrk");
    // "selected" takes the value of "opened", so a selection event during loading doesn't use up
    // the single request for the Delete key.
    const QStringList lines = RunPage(R"(<param name="FileName" value="sample.vrk"/>)", R"(
            let opened = false, selected = false, removed = false;
            function player_EndLoadModel() {
                if (!opened) page.after(100, () => print("select"));
                opened = true;
            }
            function player_ChangeSelection() {
                if (opened && !selected) page.after(100, () => print("delete"));
                selected = opened;
            }
            function player_RemoveActors() {
                if (!removed) page.after(100, () => {
                    const closeWithout = () => {
                        // Nothing is lost with the window alone.
                        page.switchActive("player");
                        return page.close();
                    };
                    for (const leave of [() => page.close(), closeWithout]) {
                        page.after(500, () => { print("cancelled"); page.closeDialog() });
                        print(leave());
                    }
                    page.quit();
                });
                removed = true;
            })");
    EXPECT_EQ(lines, QStringList({"select", "delete", "cancelled", "false", "cancelled", "false"}));
    // page.quit() doesn't ask, and the changed document must then lie beside the original under
    // this name.
    EXPECT_TRUE(QFile::exists(m_user.path("sample (not saved).vrk"))) << "the page ended unasked";
}

// The kept document refers to parts of another product. It is therefore opened again in a second
// run, which must count as many meshes as there were before the end, wherever the file was put.
TEST_F(ContainerTest, UnsavedWorkIsKeptWhereThePageHasPutProductsTogether) {
    WriteSampleDocument("sample.vrk");
    for (const char* const folder : {"lib", "products"})
        ASSERT_TRUE(QDir().mkpath(m_user.path(folder)));
    WriteSampleDocument("lib/pump.vrkXml");
    // The machine consists of one reference, relative to its own folder "products". The player's
    // document lies one folder higher, so the reference can't be kept as it stands.
    m_user.write("products/machine.vrkXml",
                 R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable">)"
                 R"(<CLitAssyRoot Ident="-1"><CLitAssyGroup Ident="g" )"
                 R"(IsInstanceOf="../lib/pump.vrkXml"/></CLitAssyRoot></Server></DocumentVRK>)");
    // One script for both runs: with %1 as false it deletes a part, adds the machine, prints its
    // count and quits with unsaved work; with true it opens the kept file and prints the count
    // alone. There, the password is set before FileName, because opening the file needs it.
    const QString script = R"(
            let opened = false, selected = false, removed = false;
            const count = () => player.GetAllActorsByType("CLitActorMesh").split("Name").length;
            function player_EndLoadModel() {
                if (!opened) page.after(100, () => {
                    if (!%1) return print("select");
                    print(count());
                    page.quit();
                });
                opened = true;
            }
            function player_ChangeSelection() {
                if (opened && !selected) page.after(100, () => print("delete"));
                selected = opened;
            }
            function player_RemoveActors() {
                if (!removed) page.after(100, () => {
                    const own = count();
                    print(player.AddProductIn("products/machine.vrkXml", "-1"), count() > own);
                    print(count());
                    player.Password = "%2";
                    page.quit();
                });
                removed = true;
            }
            if (%1) {
                player.Password = "%2";
                player.FileName = "%3";
            })";
    // Loose files would have no password, and the folder may be one that others read.
    for (const auto& [password, kept] :
         {std::pair("", m_user.path("sample (not saved).vrkXml")),
          std::pair("gear", platform::documentsFolder() + "/sample (not saved).vrk")}) {
        SCOPED_TRACE(password);
        const QStringList lines = RunPage(R"(<param name="FileName" value="sample.vrk"/>)",
                                          script.arg("false", password, ""));
        // Fatal, as the lines are then read by index: "select", "delete", the result of adding,
        // and the count that the second run has to repeat.
        ASSERT_EQ(lines.size(), 4) << lines.join('\n').toStdString();
        EXPECT_EQ(lines[2], "true true");
        // Fatal as well: without the file the next run would wait for a document that can't load.
        ASSERT_TRUE(QFile::exists(kept));
        EXPECT_EQ(RunPage({}, script.arg("true", password, kept)), QStringList(lines[3]));
    }
    // "unzip -t" tests the archive with an empty password. It must fail, as the contents are
    // locked with "gear".
    EXPECT_NE(QProcess::execute("unzip", {"-tqq", "-P", "",
                                          platform::documentsFolder() + "/sample (not saved).vrk"}),
              0);
}

// The document belongs to the page here, so a copy saved elsewhere by SaveVRK() doesn't replace
// saving the page: close() must still ask. That it did is seen from "cancelled", printed by the
// timer while close() was waiting, before its "false".
TEST_F(ContainerTest, WhoClosesAPageIsOfferedToSaveItWhenItsDocumentWasSavedBefore) {
    WriteSampleDocument("sample.vrk");
    const QStringList lines = RunPage(
        R"(<param name="FileName" value="sample.vrk"/><param name="Zelvic3DPack" value="true"/>)",
        R"(
            let opened = false;
            function player_EndLoadModel() {
                if (!opened) page.after(100, () => {
                    print(player.SaveVRK("sample.vrk", ""));
                    page.after(500, () => { print("cancelled"); page.closeDialog() });
                    print(page.close());
                    page.quit();
                });
                opened = true;
            })");
    EXPECT_EQ(lines, QStringList({"true", "cancelled", "false"}));
}

TEST_F(ContainerTest, WhoSavesAPageThatCannotBeWrittenIsTold) {
    // While it is written, a file has a longer name, which is too long here.
    const QString page = m_user.path(QString(250, u'p') + ".xml");
    // The Return key at 500 ms accepts to save, which fails. If close() then returned silently,
    // "false" would come before "told"; printed after it, it shows that a message was still open
    // at 3 seconds, until closeDialogs() took it away.
    m_user.write(QFileInfo(page).fileName(), R"(<page title="page"><script><![CDATA[
            const closeDialogs = () => { page.closeDialog(); page.after(200, closeDialogs) };
            page.after(0, () => {
                page.windowModified = true;
                page.after(500, () => print("confirm"));
                page.after(3000, () => { print("told"); closeDialogs() });
                print(page.close());
                page.quit();
            });
        ]]></script></page>)");
    EXPECT_EQ(Run({page}), QStringList({"confirm", "told", "false"}));
}

// A new time with the same contents must not hinder saving, so close() gives true; other contents
// bring a further question, whose proposal leaves the file alone, so close() gives false.
// RunPage() writes the page anew for each turn.
TEST_F(ContainerTest, WhatOthersHaveSavedInAPageIsNotReplacedUnasked) {
    // He saves the page, and leaves the other one as the next question proposes.
    for (const auto& [event, isSaved] : {std::pair("touch", "true"), {"replace", "false"}}) {
        // The event is printed 500 ms before the first "confirm", and Run() handles lines in turn,
        // so the file is already changed when the Return key comes. Confirming goes on every 500
        // ms for as many questions as there are.
        const QStringList lines = RunPage({}, QStringLiteral(R"(
            const confirm = () => { print("confirm"); page.after(500, confirm) };
            page.after(0, () => {
                page.windowModified = true;
                print("%1");
                page.after(500, confirm);
                print(page.close());
                page.quit();
            });)")
                                                  .arg(event));
        // The number of "confirm" lines depends on the timing, so the result is looked for
        // anywhere in the list.
        EXPECT_TRUE(lines.contains(isSaved)) << event;
    }
    // "replace" was the last turn, so the file must still hold exactly the other program's text.
    EXPECT_EQ(servers::readFile(m_user.path("page.xml")), OTHER_PAGE);
}

// The first run makes a page that holds its document, the second changes that document, then loses
// its folder and is ended. The page can't be kept beside its old place, so it must turn up in the
// documents folder.
TEST_F(ContainerTest, WhatWasSavedInAPageThatIsGoneIsKeptWhenTheProgramIsEnded) {
    WriteSampleDocument("sample.vrk");
    ASSERT_TRUE(QDir().mkpath(m_user.path("pages")));
    const QString page = m_user.path("pages/pump.xml");
    // The script is saved with the page and runs again in it, so it tells the runs apart by
    // FileName: it is "sample.vrk" at first, and empty when the document comes from the page
    // itself. Changing RenderMirror makes the unsaved work.
    RunPage(
        R"(<param name="FileName" value="sample.vrk"/><param name="Zelvic3DPack" value="true"/>)",
        QStringLiteral(R"(
            let opened = false;
            function player_EndLoadModel() {
                if (!opened) page.after(100, () => {
                    if (!player.FileName) {
                        player.RenderMirror = !player.RenderMirror;
                        return print("end");
                    }
                    page.save("%1");
                    page.quit();
                });
                opened = true;
            })")
            .arg(page));
    EXPECT_EQ(Run({page}), QStringList("end"));
    EXPECT_TRUE(QFile::exists(platform::documentsFolder() + "/pump (not saved).xml"));
}

// As in the test before, but the program is ended while page.close() is waiting for an answer
// about the other player's document. The page's own unsaved work, in "packed", must be kept all
// the same.
TEST_F(ContainerTest, WhatWasSavedInAPageIsKeptWhenTheProgramIsEndedWhileAPlayerAsks) {
    WriteSampleDocument("sample.vrk");
    ASSERT_TRUE(QDir().mkpath(m_user.path("pages")));
    const QString page = m_user.path("pages/pump.xml");
    // In the second run "packed" is changed by the script and "player" by click and key. The timer
    // for "end" is set before page.close(), so that it fires during the question. Selections count
    // once both documents are loaded, when "opened" is above 1.
    m_user.write("page.xml", QStringLiteral(R"(<page title="page">
            <object id="player" classid="QM.KavroPlayerActiveXCtrl" width="600" height="400">
            <param name="FileName" value="sample.vrk"/></object>
            <object id="packed" classid="QM.KavroPlayerActiveXCtrl" width="300" height="200">
            <param name="FileName" value="sample.vrk"/><param name="Zelvic3DPack" value="true"/>
            </object><script><![CDATA[
            let opened = 0, selected = false, removed = false;
            const open = () => {
                if (++opened === 2) page.after(500, () => {
                    if (!packed.FileName) {
                        packed.RenderMirror = !packed.RenderMirror;
                        return print("select");
                    }
                    page.save("%1");
                    page.quit();
                });
            };
            function player_EndLoadModel() { open() }
            function packed_EndLoadModel() { open() }
            function player_ChangeSelection() {
                if (opened > 1 && !selected) page.after(100, () => print("delete"));
                selected = opened > 1;
            }
            function player_RemoveActors() {
                if (!removed) page.after(100, () => {
                    page.after(500, () => print("end"));
                    page.close();
                });
                removed = true;
            }
            ]]></script></page>)")
                                 .arg(page)
                                 .toUtf8());
    EXPECT_EQ(Run({m_user.path("page.xml")}), QStringList());
    // Nothing may follow "end": the program has to leave the open question by itself.
    EXPECT_EQ(Run({page}), QStringList({"select", "delete", "end"}));
    EXPECT_TRUE(QFile::exists(platform::documentsFolder() + "/pump (not saved).xml"));
}

// Loading a document, and the half second after it, must not mark the page as changed, or closing
// it would ask for no reason.
TEST_F(ContainerTest, WhoOnlyLooksAtAPageHasNothingToSave) {
    WriteSampleDocument("sample.vrk");
    const QStringList lines = RunPage(R"(<param name="FileName" value="sample.vrk"/>)", R"(
            function player_EndLoadModel() {
                page.after(500, () => { print(page.windowModified); page.quit() });
            })");
    EXPECT_EQ(lines, QStringList("false"));
}

// show() prints grid and shadows as two digits; the dot in its pattern stands for the quotation
// mark before the digit. GoToView() and Pos come between the setting and the first print, so the
// page's choice must outlast a change of view and position.
TEST_F(ContainerTest, APageShowsTheGroundAsItLikesAndLeavesTheDocumentsOwn) {
    WriteSampleDocument("sample.vrk");
    const QStringList lines = RunPage(R"(<param name="FileName" value="sample.vrk"/>)",
                                      QStringLiteral(R"(
            const show = () => {
                const ground = player.GetGround();
                print(["Grid", "Shadows"].map((setting) =>
                    ground.match("Viewport.Render.Ground" + setting + ' Value=.([01])')[1]));
            };
            let opened = false;
            function player_EndLoadModel() {
                if (opened) return page.after(0, () => { show(); page.quit() });
                opened = true;
                page.after(0, () => {
                    player.RenderGroundShadow = true;
                    player.GoToView("first");
                    player.Pos = 1;
                    show();
                    player.SaveVRK("%1", "");
                    player.OverloadedDocProperties = 0;
                    player.FileName = "%1";
                });
            })")
                                          .arg(m_user.path("saved.vrk")));
    // "0,1" is the page's choice: no grid, but shadows. After the document has been saved and
    // opened again with OverloadedDocProperties at 0, "1,0" shows that the file has kept its own
    // values.
    EXPECT_EQ(lines, QStringList({"0,1", "1,0"}));
}

// The product is added either by the script itself or by a timer after it. In both cases the
// camera has to turn to the product without being told.
TEST_F(ContainerTest, TheFirstProductOfAnEmptyPlayerIsSeenWhole) {
    WriteSampleDocument("sample.vrk");
    for (const QString hasWindow : {"true", "false"}) {
        SCOPED_TRACE(hasWindow.toStdString());
        const QString path = m_user.path("seen" + hasWindow + ".png");
        // Exactly one of the two calls happens: with "true" the one inside the timer, with "false"
        // the one before it. The picture is taken after either.
        RunPage({}, QStringLiteral(R"(
            const add = () => player.AddProductIn2("sample.vrk", "-1", "first");
            if (!%1) add();
            page.after(0, () => {
                if (%1) add();
                player.SaveImage("%2");
                page.quit();
            }))")
                        .arg(hasWindow, path));
        const QImage picture(path);
        ASSERT_FALSE(picture.isNull());
        const QRect bounds = picture.rect();
        const QRgb background = picture.pixel(bounds.topLeft());
        // The top left corner serves as background. A middle of another colour means that the
        // product is in view, and the three other corners in the background colour that it doesn't
        // fill the picture beyond its edges. This needs a background of one colour. The corners of
        // a QRect lie inside it, so they are valid pixels.
        EXPECT_NE(picture.pixel(bounds.center()), background);
        for (const QPoint& corner : {bounds.topRight(), bounds.bottomLeft(), bounds.bottomRight()})
            EXPECT_EQ(picture.pixel(corner), background);
    }
}

// The script gets a plain false, the reason stands in the log. The log is read after the program
// has ended. It is XML, so the quotation marks in the message appear as entities.
TEST_F(ContainerTest, TheLogTellsWhyAScriptCouldNotSave) {
    WriteSampleDocument("sample.vrk");
    const QStringList lines = RunPage(R"(<param name="FileName" value="sample.vrk"/>)", R"(
            function player_EndLoadModel() {
                page.after(0, () => { print(player.SaveVRK("/none/a.vrk", "")); page.quit() });
            })");
    EXPECT_EQ(lines, QStringList({"false"}));
    const QByteArray log =
        servers::readFile(m_user.path(".local/share/KavroVornic/containerLog.xml"));
    EXPECT_TRUE(log.contains("There is no folder &quot;/none&quot;")) << log.toStdString();
}

// The first load sets another document from within its own event. In the second, Play() waits with
// LoopPlay off, and the handler of the third frame removes the control whose Play() is still
// running. "played" after "removed" shows that this call returned to the script; the 300 ms before
// quitting give it time for that.
TEST_F(ContainerTest, AnEventMayReplaceTheDocumentOrRemoveTheControl) {
    WriteSampleDocument("sample.vrk");
    const QStringList lines = RunPage(R"(<param name="FileName" value="sample.vrk"/>)", R"(
            let loaded = 0;
            function player_EndLoadModel() {
                if (++loaded === 1) { player.DrawingName = "sample.vrk"; print("again") }
                else if (loaded === 2) page.after(0, () => {
                    player.LoopPlay = false;
                    player.Play();
                    print("played");
                });
            }
            let frames = 0;
            function player_PlayChangePos() {
                if (++frames !== 3) return;
                page.remove("player");
                print("removed");
                page.after(300, () => page.quit());
            })");
    EXPECT_EQ(lines, QStringList({"again", "removed", "played"}));
}

// Four copies of the sample in four colours are opened in turn, 20 times. Each load saves a
// picture named by its number and colour: number 6 gives 6 % 4 = 2, so "6,0,0,250.png". "opened"
// is -1 while painting and 0 during the first load, so the events caused there are not reported;
// from 1 on, each one of the listed events prints a line and fails the test.
TEST_F(ContainerTest, TwentyDocumentsInTurnGiveTheirPicturesAndNoOtherNews) {
    WriteSampleDocument("sample.vrk");
    // After the loads that bring the count to 5, 10, 15 and 20, the page rests for 4 seconds
    // instead of 50 ms, so the pictures made at rest get their turn and must not cause events
    // either. At 20 it quits.
    const QStringList heard = RunPage(
        R"(<param name="FileName" value="sample.vrk"/><param name="EventsMask" value="7"/>)",
        QStringLiteral(R"(
            const colors = ["250,0,0", "0,250,0", "0,0,250", "250,250,0"];
            let opened = -1;
            for (const name of ("ChangeSelection GetHighlight LooseHighlight ChangeProperties "
                    + "ChangePos ChangeConfiguration ChangeLayer AddActors RemoveActors "
                    + "PlayChangePos ChangeVisibility PlayBegin PlayEnd ChangeMarker "
                    + "PlayChangeMarker").split(" "))
                this["player_" + name] = () => { if (opened > 0) print("heard", name) };
            function paint() {
                for (const color of colors) {
                    const [r, g, b] = color.split(",");
                    player.SetPropertySet(player.GetAllActors(1), `<CLitPropertySet>
                        <Actor.Color R="${r}" G="${g}" B="${b}"/></CLitPropertySet>`);
                    if (!player.SaveVRK("%1/" + color + ".vrk", "")) print("not saved");
                }
                opened = 0;
                open();
            }
            function open() { player.FileName = colors[opened % 4] + ".vrk" }
            function player_EndLoadModel() {
                if (opened < 0) return page.after(0, paint);
                const name = opened + "," + colors[opened % 4] + ".png";
                if (!player.SaveImage("%1/" + name)) print("no picture", opened);
                // At rest, the player makes pictures of the document's views and markers.
                page.after(++opened % 5 ? 50 : 4000, opened < 20 ? open : () => page.quit());
            })")
            .arg(m_user.path({})));
    EXPECT_EQ(heard, QStringList());
    const QStringList pictures = QDir(m_user.path({})).entryList({"*.png"});
    EXPECT_EQ(pictures.size(), 20);
    // Index 0 of the split name is the number of the load; the colour follows at 1 to 3.
    for (const QString& name : pictures) {
        const QStringList color = QFileInfo(name).completeBaseName().split(',');
        const QImage picture(m_user.path(name));
        // In the middle of the housing.
        const QColor seen = picture.pixelColor(picture.rect().center());
        const QColor painted(color[1].toInt(), color[2].toInt(), color[3].toInt());
        // Light and shade change the brightness but hardly the hue, so the hue is compared. Red
        // lies where the circle of hues closes: 358 seen against 0 painted would differ by 358,
        // but moved by 180 they are 178 and 180. The other hues, 60, 120 and 240, stay clear of
        // the seam after the move.
        EXPECT_NEAR((seen.hue() + 180) % 360, (painted.hue() + 180) % 360, 5) << name.toStdString();
        // Grey has the hue -1, which becomes 179 above and would pass for red. A minimum of
        // saturation rules that out.
        EXPECT_GT(seen.saturation(), 100) << name.toStdString();
    }
}

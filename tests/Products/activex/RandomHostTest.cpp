/*
 * Runs the container program with a page whose script calls the player at drawn moments, and
 * checks that the process ends by itself with code 0 and that the packages it saved can be
 * unpacked. Each step of the script starts a piece of work and lets two calls fall into it, while
 * a repeating timer closes dialogs and stops playing. The script prints what it does; the test
 * reads these lines, answers "drag" with real mouse input and shows the last ones when something
 * fails.
 */
#include "engine/storage/package/LitVRKPackage.h"
#include "platform/Folders.h"
#include "tests/engine/settings/UserFolder.h"
#include "tests/samples/SampleDocument.h"

#include <gtest/gtest.h>

#include <QProcess>

namespace {

/// What a page may do at any time with a player, whatever the player is just doing. Draws from the
/// same seed in the same order.
constexpr const char* randomPage = R"js(
    let seed = %1, steps = %2, loaded = 0;
    const draw = count => (seed = seed * 16807 % 2147483647) % count;
    const choose = list => list[draw(list.length)];
    const documents = ["sample.vrk", "other.vrk", "damaged.vrk", "missing.vrk", ""];

    // These wait for the user, for an end, or for nobody.
    const work = {
        saveAs: () => player.LaunchCommandMessage("57604"),
        documentProperties: () => player.LaunchCommandMessage("53277"),
        preferences: () => player.LaunchCommandMessage("53233"),
        printAll: () => player.LaunchCommandMessage("53325"),
        viewMenu: () => player.LaunchCommandMessage("53032"),
        saveImage: () => player.LaunchCommandMessage("53257"),
        preview: () => player.PrintPreview(),
        print: () => player.Print(),
        setup: () => player.PrintSetup(),
        about: () => player.AboutBox(),
        pages: () => page.showProperties("player"),
        play: () => player.Play(),
        sequence: () => player.PlayMarkerSequence("first"),
        load: () => { player.FileName = choose(documents) },
        drag: () => print("drag"),
    };
    const calls = {
        open: () => { player.FileName = choose(documents) },
        openNow: () => { player.DrawingName = choose(documents); player.DrawingName = "" },
        merge: () => player.Merge("other.vrk"),
        save: () => player.SaveVRK("%3/saved" + draw(3) + ".vrk", ""),
        image: () => player.SaveImage("%3/picture.png"),
        savePage: () => page.save("%3/saved.xml"),
        print: () => player.Print(),
        view: () => player.GoToView(choose(["first", "next", "last"])),
        edit: () => { player.Selection = player.GetAllActors(1); player.Undo(); },
        remove: () => {
            page.setActive("player", false);
            page.after(draw(300), () => page.setActive("player", true));
        },
    };

    function act(kind, table) {
        const name = choose(Object.keys(table));
        print(steps, kind, name);
        table[name]();
    }
    function step() {
        if (steps-- <= 0) return page.quit();
        page.after(draw(250), () => act("call", calls));
        page.after(draw(250), () => act("call", calls));
        page.after(500 + draw(200), step);
        act("work", work);
    }
    function leaveDialogs() {
        page.after(400, leaveDialogs);
        page.closeDialog();
        player.Stop();
    }
    function player_EndLoadModel() {
        if (loaded++ === 0) { page.after(400, leaveDialogs); page.after(0, step); }
    }
)js";

/// The parameter is the seed.
class RandomHostTest : public testing::TestWithParam<int> {};

/// Presses the button on the scene, or on the panes beside it, and moves.
void Drag(int number) {
    // An odd number presses at x 320, an even one at x 60. The window is found by its name, which
    // has to begin with the title that the page gets below.
    const QString actions = "search --name ^page mousemove --window %1 " +
                            QString(number % 2 ? "320 300" : "60 300") +
                            " mousedown 1 mousemove_relative 30 20 sleep 0.3 "
                            "mousemove_relative 30 20 sleep 0.3 mouseup 1";
    // The words are split at blanks, so no argument may hold one. Started detached, because the
    // drag sleeps for 0.6 seconds and the output has to be read on meanwhile.
    QProcess::startDetached("xdotool", actions.split(u' '));
}

} // namespace

// The end of the range is left out, so the seeds are 1, 2 and 3.
INSTANTIATE_TEST_SUITE_P(Seeds, RandomHostTest, testing::Range(1, 4));

TEST_P(RandomHostTest, APageMayDoAnythingAtAnyTime) {
    const UserFolder user;
    ASSERT_TRUE(WriteSample(user.path("sample.vrk")));
    ASSERT_TRUE(QFile::copy(user.path("sample.vrk"), user.path("other.vrk")));
    ASSERT_TRUE(QFile::copy(user.path("sample.vrk"), user.path("damaged.vrk")));
    // Only the beginning of the package is kept. This needs a sample of more than 30,000 bytes, as
    // a shorter file would be lengthened instead.
    ASSERT_TRUE(QFile::resize(user.path("damaged.vrk"), 30'000));
    // A variable that is unset or no number counts as 0, which gives the 25 steps.
    const int wanted = qEnvironmentVariableIntValue("LIT_STEPS"), steps = wanted > 0 ? wanted : 25;
    // The script gets its seed, steps and folder first and is then put into the page as a whole.
    // LIT_SEED moves all seeds: with 3, the parameters 1 to 3 give 4 to 6. The script's modulo
    // signs need the blank behind them, since "%21" would be taken for a place to fill in. CDATA
    // lets the script use "<" and "&" freely.
    user.write("page.xml", QStringLiteral(R"(<page title="page">
                   <object id="player" classid="QM.KavroPlayerActiveXCtrl" width="600" height="400">
                   <param name="FileName" value="sample.vrk"/></object>
                   <script><![CDATA[%1]]></script></page>)")
                               .arg(QString(randomPage)
                                        .arg(GetParam() + qEnvironmentVariableIntValue("LIT_SEED"))
                                        .arg(steps)
                                        .arg(user.path({})))
                               .toUtf8());

    // The page names the control by its class, so the library is registered before the page is
    // opened.
    const QString folder = platform::programFolder();
    ASSERT_EQ(QProcess::execute(folder + "/container",
                                {"--register", folder + "/libKavroPlayerActiveX.so"}),
              0);
    QProcess program;
    // Error output comes in between the printed actions, which shows what the player was doing at
    // the time.
    program.setProcessChannelMode(QProcess::MergedChannels);
    program.start(folder + "/container", {user.path("page.xml")});
    QStringList lines;
    // The wait ends when the process does, or after two minutes without output, so a player that
    // hangs can't hold the test forever.
    while (program.waitForReadyRead(120'000))
        while (program.canReadLine()) {
            lines << QString::fromUtf8(program.readLine()).trimmed();
            // The number of lines so far decides where the drag begins.
            if (lines.last() == "drag") Drag(int(lines.size()));
        }
    // The state is asked first, because waiting for a process that has already ended answers
    // false.
    EXPECT_TRUE(program.state() == QProcess::NotRunning || program.waitForFinished(10'000));
    EXPECT_EQ(program.exitStatus(), QProcess::NormalExit);
    EXPECT_EQ(program.exitCode(), 0);
    // With fewer than 40 lines the start is negative, and the whole list is shown.
    if (HasFailure()) ADD_FAILURE() << lines.mid(lines.size() - 40).join('\n').toStdString();
    if (program.state() != QProcess::NotRunning) program.kill();

    // What was saved is whole, and nothing else is left.
    for (const QString& name : QDir(user.path({})).entryList({"saved*"}, QDir::Files)) {
        // This one is the page that savePage has written, not a package. Any other name must end
        // in ".vrk", so a temporary file left beside a package is noticed.
        if (name == "saved.xml") continue;
        EXPECT_TRUE(name.endsWith(".vrk")) << name.toStdString();
        const QTemporaryDir unpacked;
        CLitVRKReader::ResourceMap resources;
        EXPECT_EQ(CLitVRKReader::Unpack(user.path(name), unpacked.path(), {}, resources),
                  CLitVRKReader::LIT_UNPACKED)
            << name.toStdString();
    }
}

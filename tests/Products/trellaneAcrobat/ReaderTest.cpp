#include "tests/support/RealInput.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QDir>
#include <QDirIterator>
#include <QFile>
#include <QImage>
#include <QProcess>
#include <QScreen>
#include <QSet>
#include <QTemporaryDir>

#include <algorithm>

namespace {

/// The reader program with the sample PDF, and somebody at its mouse and keys who watches the
/// screen.
class ReaderTest : public ::testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(m_folder.isValid());
        const QDir build(QCoreApplication::applicationDirPath());
        QFile sample(build.filePath("sample.pdf"));
        ASSERT_TRUE(sample.open(QIODevice::ReadOnly));
        WriteFile(PdfPath(), sample.readAll());
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("HOME", HomePath());
        environment.remove("XDG_CACHE_HOME");
        m_reader.setProcessEnvironment(environment);
        m_reader.setProcessChannelMode(QProcess::ForwardedChannels);
    }
    void TearDown() override {
        if (m_reader.state() != QProcess::NotRunning) m_reader.kill();
        m_reader.waitForFinished();
    }

    QString PdfPath() const { return m_folder.filePath("manual.pdf"); }
    QString HomePath() const { return m_folder.filePath("home"); }

    static void WriteFile(const QString& path, const QByteArray& content) {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
    }
    static QByteArray ReadFile(const QString& path) {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

    /// Until the first page's annotation shows its grey frame.
    void Start() {
        // The screen may still show a reader that has just ended.
        ASSERT_TRUE(WaitUntil([] { return FindFrame(See()).isEmpty(); }));
        m_reader.start(QCoreApplication::applicationDirPath() + "/reader", {PdfPath()});
        ASSERT_TRUE(WaitUntil([this] {
            m_frame = FindFrame(See());
            return !m_frame.isEmpty();
        }));
    }

    /// Software drivers on a busy machine need their time.
    static bool WaitUntil(const std::function<bool()>& condition) {
        for (int attempt = 0; attempt < 6; ++attempt)
            if (waitFor(condition)) return true;
        return false;
    }
    static void Do(const QStringList& commands) {
        for (const QString& command : commands)
            EXPECT_EQ(QProcess::execute("xdotool", command.split(u' ')), 0) << qPrintable(command);
    }
    static void Click(QPoint place) {
        Do({QString("mousemove %1 %2").arg(place.x()).arg(place.y()), "click 1"});
    }
    static QImage See() {
        return QGuiApplication::primaryScreen()->grabWindow().toImage().convertToFormat(
            QImage::Format_RGB32);
    }

    /// Where the picture of an annotation without a player is: a frame of half grey.
    static QRect FindFrame(const QImage& screen) {
        QRect frame;
        for (int y = 0; y < screen.height(); ++y) {
            const auto* line = reinterpret_cast<const QRgb*>(screen.constScanLine(y));
            const auto* end = line + screen.width();
            constexpr int width = 10;
            const auto first = std::search_n(line, end, width, qRgb(128, 128, 128));
            if (first == end) continue;
            const auto last = std::find_end(first, end, first, first + width);
            frame |= QRect(QPoint(int(first - line), y), QPoint(int(last - line) + width - 1, y));
        }
        return frame;
    }
    /// A shaded scene has many colours, a page and the parts of a window few.
    static bool IsScene(const QImage& picture) {
        QSet<QRgb> colors;
        for (int y = 0; y < picture.height(); y += 2)
            for (int x = 0; x < picture.width(); x += 2)
                colors.insert(picture.pixel(x, y));
        constexpr int many = 300;
        return colors.size() > many;
    }
    bool IsPageEmpty() const {
        const QImage page = See().copy(m_frame);
        QImage white(page.size(), page.format());
        white.fill(Qt::white);
        return page == white;
    }

    /// A band from beside the annotation, which a player may cover.
    void SelectAnnotation() {
        const QPoint corner = m_frame.topLeft();
        Do({"key F4", QString("mousemove %1 %2").arg(corner.x() - 20).arg(corner.y() + 30),
            "mousedown 1", QString("mousemove %1 %2").arg(corner.x() + 30).arg(corner.y() + 60),
            "mouseup 1"});
    }

    /// Whose annotation has another size.
    void TurnToNextPage() {
        Do({"key ctrl+Next"});
        ASSERT_TRUE(WaitUntil([this] {
            const QRect frame = FindFrame(See());
            return !frame.isEmpty() && frame != m_frame;
        }));
    }

    QTemporaryDir m_folder;
    QProcess m_reader;
    QRect m_frame;
};

TEST_F(ReaderTest, PlayerFollowsThePageAndGoesWithItsAnnotation) {
    Start();
    Click(m_frame.center());
    ASSERT_TRUE(WaitUntil([this] { return IsScene(See().copy(m_frame)); }));

    // The page moves up: the player leaves its lower edge to the page, and gains at the upper one.
    const QPoint beside = m_frame.topLeft() - QPoint(20, 20);
    Do({QString("mousemove %1 %2").arg(beside.x()).arg(beside.y()), "click 5"});
    QRect left = m_frame;
    left.setTop(m_frame.bottom() - 20);
    ASSERT_TRUE(WaitUntil([&] {
        const QImage screen = See();
        const QImage edge = screen.copy(left);
        QImage white(edge.size(), edge.format());
        white.fill(Qt::white);
        return edge == white && IsScene(screen.copy(m_frame));
    }));
    Do({"click 4"});

    // On the next page there is another annotation, without a player.
    Do({"key ctrl+Next"});
    ASSERT_TRUE(WaitUntil([this] { return !FindFrame(See()).isEmpty(); }));
    Do({"key ctrl+Prior"});
    ASSERT_TRUE(WaitUntil([this] { return IsScene(See().copy(m_frame)); }));

    SelectAnnotation();
    Do({"key Delete"});
    EXPECT_TRUE(WaitUntil([this] { return IsPageEmpty(); }));
}

TEST_F(ReaderTest, DeletedAnnotationComesBackWithItsDocument) {
    const QByteArray description = "/Contents (A) ";
    WriteFile(PdfPath(), ReadFile(PdfPath()).replace("/Version /1.0 ", description));
    Start();
    SelectAnnotation();
    Do({"key Delete"});
    ASSERT_TRUE(WaitUntil([this] { return IsPageEmpty(); }));
    Do({"key ctrl+z"});
    ASSERT_TRUE(WaitUntil([this] { return FindFrame(See()) == m_frame; }));
    const QByteArray before = ReadFile(PdfPath());
    Do({"key ctrl+s"});
    ASSERT_TRUE(WaitUntil([&] { return ReadFile(PdfPath()) != before; }));
    EXPECT_TRUE(ReadFile(PdfPath()).contains("(gear motor, overview)")) << "its identifier";
    EXPECT_EQ(ReadFile(PdfPath()).count(description), 2) << "on both pages";
    EXPECT_EQ(QProcess::execute("qpdf", {"--check", PdfPath()}), 0);
    Do({"key ctrl+q"});
    ASSERT_TRUE(m_reader.waitForFinished());

    Start();
    Click(m_frame.center());
    EXPECT_TRUE(WaitUntil([this] { return IsScene(See().copy(m_frame)); }));
}

TEST_F(ReaderTest, UndoAndRedoTurnToThePageThatTheyChange) {
    Start();
    SelectAnnotation();
    Do({"key Delete"});
    ASSERT_TRUE(WaitUntil([this] { return IsPageEmpty(); }));
    TurnToNextPage();
    Do({"key ctrl+z"});
    ASSERT_TRUE(WaitUntil([this] { return FindFrame(See()) == m_frame; }));
    TurnToNextPage();
    Do({"key ctrl+shift+z"});
    EXPECT_TRUE(WaitUntil([this] { return IsPageEmpty(); }));
}

TEST_F(ReaderTest, PlayersStayWhereTheirAuthorForbidsChanges) {
    const QByteArray pdf = ReadFile(PdfPath());
    const QString open = m_folder.filePath("open.pdf");
    WriteFile(open, pdf);
    const auto protect = [&](const QString& rights) {
        EXPECT_EQ(QProcess::execute("qpdf", {"--encrypt", "", "owner", "256", "--modify=" + rights,
                                             "--", open, PdfPath()}),
                  0);
    };
    const auto certify = [&](const QByteArray& allowed) {
        WriteFile(PdfPath(),
                  QByteArray(pdf).replace("/Type /Catalog ",
                                          "/Type /Catalog /Perms << /DocMDP << /Reference [<< "
                                          "/TransformMethod /DocMDP /TransformParams << /P " +
                                              allowed + " >> >>] >> >> "));
    };
    const struct {
        const char* name;
        std::function<void()> prepare;
        bool mayDelete;
    } cases[] = {
        {"locked", [&] { WriteFile(PdfPath(), QByteArray(pdf).replace("/F 4 ", "/F 132 ")); },
         false},
        {"a file that nobody may change", [&] { protect("none"); }, false},
        {"a file for comments", [&] { protect("annotate"); }, true},
        {"certified, with forms to fill in", [&] { certify("2"); }, false},
        {"certified, with forms and comments", [&] { certify("3"); }, true},
    };
    for (const auto& [name, prepare, mayDelete] : cases) {
        prepare();
        Start();
        SelectAnnotation();
        Do({"key Delete"});
        TurnToNextPage();
        Do({"key ctrl+Prior"});
        EXPECT_TRUE(WaitUntil([&] {
            return mayDelete ? IsPageEmpty() : FindFrame(See()) == m_frame;
        })) << name;
        m_reader.kill();
        m_reader.waitForFinished();
    }
}

TEST_F(ReaderTest, WhatWasSignedStaysInTheFileByteForByte) {
    const QString unpacked = m_folder.filePath("unpacked.pdf");
    WriteFile(unpacked,
              ReadFile(PdfPath()).replace(
                  "/Type /Catalog ", "/Type /Catalog /AcroForm << /SigFlags 3 /Fields [] >> "));
    for (const char* objects : {"--object-streams=disable", "--object-streams=generate"}) {
        ASSERT_EQ(QProcess::execute("qpdf", {"--warning-exit-0", objects, unpacked, PdfPath()}), 0);
        const QByteArray before = ReadFile(PdfPath());
        Start();
        SelectAnnotation();
        Do({"key Delete"});
        ASSERT_TRUE(WaitUntil([this] { return IsPageEmpty(); }));
        Do({"key ctrl+s"});
        ASSERT_TRUE(WaitUntil([&] { return ReadFile(PdfPath()) != before; }));
        EXPECT_TRUE(ReadFile(PdfPath()).startsWith(before)) << objects;
        EXPECT_EQ(QProcess::execute("qpdf", {"--check", PdfPath()}), 0) << objects;
        Do({"key ctrl+q"});
        ASSERT_TRUE(m_reader.waitForFinished());

        m_reader.start(QCoreApplication::applicationDirPath() + "/reader", {PdfPath()});
        EXPECT_TRUE(WaitUntil([this] { return IsPageEmpty(); })) << objects;
        m_reader.kill();
        m_reader.waitForFinished();
    }
}

TEST_F(ReaderTest, CommentsAreShownBesideAndOnPlayers) {
    const QByteArray comment = " << /Type /Annot /Subtype /Square /Rect [50 %1 550 %2] /F 4 "
                               "/C [0 0 1] /IC [0 0 1] /BS << /W 9 >> >>";
    const QByteArray beside = QByteArray(comment).replace("%1", "750").replace("%2", "800");
    const QByteArray onFrame = QByteArray(comment).replace("%1", "680").replace("%2", "710");
    // The page takes its size from the tree of pages.
    WriteFile(PdfPath(),
              ReadFile(PdfPath())
                  .replace("/MediaBox [0 0 595 842]", "")
                  .replace("/Type /Pages", "/Type /Pages /MediaBox [0 0 595 842]")
                  .replace("/Annots [7 0 R]", "/Annots [7 0 R" + beside + onFrame + "]"));
    Start();
    const QImage screen = See();
    const auto countBlue = [&screen](const QRect& part) {
        int count = 0;
        for (int y = part.top(); y <= part.bottom(); ++y)
            for (int x = part.left(); x <= part.right(); ++x)
                count += screen.pixel(x, y) == qRgb(0, 0, 255);
        return count;
    };
    // The comment hides the frame's upper edge.
    constexpr int line = 25;
    const QRect edge(m_frame.left(), m_frame.top() - line, m_frame.width(), line);
    EXPECT_EQ(countBlue(edge), edge.width() * edge.height());
    EXPECT_GT(countBlue(edge.translated(0, -m_frame.height() / 5)), 0);
}

TEST_F(ReaderTest, HighlightsLetPicturesOfPlayersShineThrough) {
    WriteFile(PdfPath(),
              ReadFile(PdfPath()).replace("/Annots [7 0 R]",
                                          "/Annots [7 0 R << /Type /Annot /Subtype /Highlight /F 4 "
                                          "/C [1 1 0] /Rect [100 290 500 350] "
                                          "/QuadPoints [100 350 500 350 100 290 500 290] >>]"));
    Start();
    const QPoint onLowerEdge(m_frame.center().x(), m_frame.bottom() - 10);
    EXPECT_EQ(See().pixelColor(onLowerEdge), QColor(128, 128, 0));
}

TEST_F(ReaderTest, HiddenAnnotationsStayHidden) {
    Start();
    Do({"key ctrl+q"});
    ASSERT_TRUE(m_reader.waitForFinished());
    const QByteArray pdf =
        ReadFile(PdfPath())
            .replace("/Type /Catalog ",
                     "/Type /Catalog /OCProperties << /OCGs [20 0 R] /D << /OFF [20 0 R] >> >> ")
            .replace("9 0 obj\n", "20 0 obj\n<< /Type /OCG /Name (3D) >>\nendobj\n9 0 obj\n");
    for (const char* flags : {"/F 2 ", "/F 32 ", "/F 4 /OC 20 0 R ",
                              "/F 4 /OC << /Type /OCMD /OCGs [20 0 R] /P /AllOn >> "}) {
        // The next page has another one, which isn't hidden.
        QByteArray changed = pdf;
        WriteFile(PdfPath(), changed.replace(pdf.indexOf("/F 4 "), 5, flags));
        m_reader.start(QCoreApplication::applicationDirPath() + "/reader", {PdfPath()});
        ASSERT_TRUE(WaitUntil([this] { return IsPageEmpty(); })) << flags;
        Do({"key ctrl+Next"});
        ASSERT_TRUE(WaitUntil([] { return !FindFrame(See()).isEmpty(); })) << flags;
        Do({"key ctrl+q"});
        ASSERT_TRUE(m_reader.waitForFinished());
    }
}

TEST_F(ReaderTest, PlayersKeepTheirPlaceWhereMoreIsToBeSeenThanThePaper) {
    Start();
    const QRect frame = m_frame;
    Do({"key ctrl+q"});
    ASSERT_TRUE(m_reader.waitForFinished());
    WriteFile(PdfPath(),
              ReadFile(PdfPath()).replace("/MediaBox ", "/CropBox [-99 -99 900 900] /MediaBox "));
    Start();
    EXPECT_EQ(m_frame, frame);
}

TEST_F(ReaderTest, PictureIsTurnedWithItsPageAndFillsItsPlace) {
    WriteFile(PdfPath(), ReadFile(PdfPath())
                             .replace("/Type /Page ", "/Type /Page /Rotate 90 ")
                             .replace("/BBox", "/Matrix [1 0 0 1 300 0] /BBox"));
    Start();
    const QImage picture = See().copy(m_frame);
    QRect label;
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            if (picture.pixel(x, y) == qRgb(0, 0, 0)) label |= QRect(x, y, 1, 1);
    EXPECT_GT(label.height(), 2 * label.width());
}

TEST_F(ReaderTest, AFileThatSomebodyElseHasWrittenIsReplacedOnlyWhenWanted) {
    Start();
    SelectAnnotation();
    Do({"key Delete"});
    ASSERT_TRUE(WaitUntil([this] { return IsPageEmpty(); }));
    // Into the same file, not in its place.
    const QByteArray newer(ReadFile(PdfPath()).size(), 'x');
    WriteFile(PdfPath(), newer);

    const auto save = [this] {
        Do({"key ctrl+s"});
        ASSERT_TRUE(WaitUntil([this] { return !IsPageEmpty(); })) << "a question is over the page";
    };
    save();
    Do({"key Return"});
    ASSERT_TRUE(WaitUntil([this] { return IsPageEmpty(); }));
    EXPECT_EQ(ReadFile(PdfPath()), newer);

    save();
    Do({"key alt+y"});
    ASSERT_TRUE(WaitUntil([&] { return ReadFile(PdfPath()) != newer; }));
    EXPECT_EQ(QProcess::execute("qpdf", {"--check", PdfPath()}), 0) << "what was opened is whole";
}

TEST_F(ReaderTest, DeletedAnnotationWithoutADocumentComesBackWithTheChosenOne) {
    QByteArray pdf = ReadFile(PdfPath());
    WriteFile(PdfPath(), pdf.replace("/QMKavroPlayerF", "/QMKavroPlayerX"));
    const QString document = m_folder.filePath("Pump.v2.vrk");
    QByteArray content;
    for (unsigned i = 0; i < 100000; ++i)
        content += char(i * i >> 3);
    WriteFile(document, content);

    Start();
    const QByteArray before = ReadFile(PdfPath());
    SelectAnnotation();
    Do({"key Delete"});
    ASSERT_TRUE(WaitUntil([this] { return IsPageEmpty(); }));
    const auto undo = [&] {
        Do({"key ctrl+z"});
        ASSERT_TRUE(WaitUntil([this] { return !IsPageEmpty(); }));
        Do({"type " + document, "key Return"});
        ASSERT_TRUE(WaitUntil([this] { return FindFrame(See()) == m_frame; }));
    };
    undo();
    Do({"key ctrl+shift+z"});
    ASSERT_TRUE(WaitUntil([this] { return IsPageEmpty(); })) << "redo deletes again";
    undo();

    Do({"key ctrl+s"});
    ASSERT_TRUE(WaitUntil([&] { return ReadFile(PdfPath()) != before; }));
    const QByteArray saved = ReadFile(PdfPath());
    EXPECT_EQ(saved.count(content), 1);
    EXPECT_TRUE(saved.contains("/Filename /Pump.v2")) << "without the author's folders";
    EXPECT_EQ(QProcess::execute("qpdf", {"--check", PdfPath()}), 0);
    const QString picture = m_folder.filePath("page");
    EXPECT_EQ(QProcess::execute("pdftoppm", {"-png", "-singlefile", PdfPath(), picture}), 0);
    EXPECT_FALSE(FindFrame(QImage(picture + ".png").convertToFormat(QImage::Format_RGB32)).isNull())
        << "other readers show the frame";

    Do({"key ctrl+q"});
    ASSERT_TRUE(m_reader.waitForFinished());
    EXPECT_EQ(m_reader.exitCode(), 0);
}

TEST_F(ReaderTest, WhatIsSavedInThePlayerStaysWithTheUser) {
    Start();
    Click(m_frame.center());
    ASSERT_TRUE(WaitUntil([this] { return IsScene(See().copy(m_frame)); }));
    // The keyboard comes with the click, and the dialog with the key, when the programs have time.
    ASSERT_TRUE(WaitUntil([this] {
        Click(m_frame.center());
        QProcess::execute("xdotool", {"key", "ctrl+s"});
        runEvents(1000);
        return QProcess::execute("xdotool", {"search", "--onlyvisible", "--name", "Save As"}) == 0;
    }));
    Do({"key Return"});
    const QDir documents(HomePath() + "/Documents");
    EXPECT_TRUE(WaitUntil([&] { return documents.exists("Gear_motor, page 1.vrk"); }));
}

TEST_F(ReaderTest, ADocumentThatCantBeOpenedCanBeTriedAgain) {
    // Neither its beginning nor its end says any more what it is.
    WriteFile(PdfPath(), ReadFile(PdfPath()).replace("PK\3\4", "....").replace("PK\5\6", "...."));
    Start();
    const auto isToldOfError = [] {
        return QProcess::execute("xdotool",
                                 {"search", "--onlyvisible", "--name", "Loading error"}) == 0;
    };
    for (int attempt = 0; attempt < 2; ++attempt) {
        // A click does nothing as long as the former player is still there.
        ASSERT_TRUE(WaitUntil([&] {
            Click(m_frame.center());
            runEvents(1000);
            return isToldOfError();
        }));
        ASSERT_TRUE(WaitUntil([&] {
            QProcess::execute("xdotool", {"key", "Return"});
            runEvents(1000);
            return !isToldOfError();
        }));
        ASSERT_TRUE(WaitUntil([this] { return FindFrame(See()) == m_frame; }));
    }
}

TEST_F(ReaderTest, NamesInThePdfFileLeadToNoOtherFolder) {
    QByteArray pdf = ReadFile(PdfPath());
    const QByteArray name = "/Gear#20motor";
    ASSERT_EQ(pdf.count(name), 1);
    WriteFile(PdfPath(), pdf.replace(name, "/..#2fescaped"));

    Start();
    Click(m_frame.center());
    QString found;
    ASSERT_TRUE(WaitUntil([&] {
        QDirIterator files(m_folder.path(), {"*escaped*.vrk"}, QDir::Files | QDir::Hidden,
                           QDirIterator::Subdirectories);
        // The reader's home also has hidden folders.
        return files.hasNext() && !(found = files.next()).isEmpty();
    }));
    EXPECT_TRUE(found.startsWith(HomePath() + "/.cache/KavroVornic/")) << found.toStdString();
}

TEST_F(ReaderTest, DocumentsOfOnePageHaveNamesOfTheirOwnInTheOrderOfThePage) {
    // The second page's frame, which also has the motor, below the first one's.
    WriteFile(PdfPath(), ReadFile(PdfPath())
                             .replace("[7 0 R]", "[7 0 R 8 0 R]")
                             .replace("/Rect [57 300 538 700]", "/Rect [57 560 538 700]")
                             .replace("/Rect [57 400 457 700]", "/Rect [57 400 538 540]"));
    Start();
    const QPoint fromMiddle(0, m_frame.height() / 4);
    QSet<QString> names;
    const auto open = [&](QPoint place) {
        Click(place);
        const QRect around(place - fromMiddle / 2, place + fromMiddle / 2 + QPoint(200, 0));
        ASSERT_TRUE(WaitUntil([&] { return IsScene(See().copy(around)); }));
        QDirIterator files(HomePath(), {"Gear_motor, page 1*.vrk"}, QDir::Files | QDir::Hidden,
                           QDirIterator::Subdirectories);
        while (files.hasNext())
            names.insert(files.nextFileInfo().fileName());
    };
    open(m_frame.center() + fromMiddle);
    EXPECT_EQ(names, QSet<QString>{"Gear_motor, page 1 (2).vrk"});
    open(m_frame.center() - fromMiddle);
    EXPECT_EQ(names.size(), 2);
    EXPECT_TRUE(names.contains("Gear_motor, page 1.vrk"));
}

TEST_F(ReaderTest, TheFirstDocumentIsUnpackedWhereTheUserWantsIt) {
    const QString work = m_folder.filePath("work");
    const QString preferences =
        HomePath() + "/.config/KavroVornic/Software/Quillon Merquel/KavroVornic/Preferences";
    ASSERT_TRUE(QDir().mkpath(work) && QDir().mkpath(preferences));
    WriteFile(preferences + "/@values", "PathFolderWork=text:" + work.toUtf8() + "\n");
    Start();
    Click(m_frame.center());
    EXPECT_TRUE(WaitUntil([&] {
        return QDirIterator(work, {"*.vrk"}, QDir::Files | QDir::Hidden,
                            QDirIterator::Subdirectories)
            .hasNext();
    }));
}

} // namespace

/*
 * Prints a small document of five pages into PDF files and to a print server that runs in a thread
 * of the test, and checks paper, orientation, colour, page order, proposed names and messages.
 * ChosenSettings answers in place of the print dialog: it notes the proposed file, sets the one to
 * print to and lets the test change the printer. Some choices outlast the job and the printer
 * object that made them, so tests and the jobs within them depend on their order.
 */
#include "gui/player/printing/LitPrinter.h"

#include "platform/PrintPrompts.h"
#include "tests/Fennix/net/TestServers.h"
#include "tests/support/ScriptedPrompts.h"

#include <QApplication>
#include <QComboBox>
#include <QDir>
#include <QFile>
#include <QLibrary>
#include <QPageRanges>
#include <QPainter>
#include <QPicture>
#include <QPrintDialog>
#include <QPrinter>
#include <QProcess>
#include <QScopeGuard>
#include <QTemporaryDir>
#include <QTimer>

#include <gtest/gtest.h>

#include <atomic>
#include <csignal>
#include <functional>
#include <sys/resource.h>
#include <thread>

namespace {

/// Five pages that show their numbers.
class NumberedPages : public CLitPrinter {
public:
    explicit NumberedPages(const QString& document = "Numbers", QWidget* window = nullptr,
                           const QString& folder = {})
        : CLitPrinter(document, window, folder) {}
    // The limit lies one past the last page: 6 gives the pages 1 to 5.
    int GetPageLimit() const override { return 6; }
    void DrawPage(QPainter& painter, const QRectF& pageRect, bool, int page) override {
        painter.drawText(pageRect, Qt::AlignCenter, QString::number(page));
    }
    QPageLayout::Orientation GetOrientation() const override { return m_orientation; }
    QSizeF GetSheetSize() const override { return m_sheet; }

    QPageLayout::Orientation m_orientation = QPageLayout::Portrait;
    // In millimetres. Left unset, it names no sheet, and the paper is the usual one.
    QSizeF m_sheet;
};

// Answers every question for a printer with yes. With an empty m_path Qt sends the job to a
// printer instead of a file. The function m_choose is called each time, so it must be set before
// anything is printed, and it runs after the file name is set, so it sees the printer as the job
// will use it.
struct ChosenSettings : ScriptedPrompts, platform::PrintResponder {
    bool askForPrinter(QPrinter& printer, platform::PrinterTask) override {
        m_proposedPath = printer.outputFileName();
        printer.setOutputFileName(m_path);
        m_choose(printer);
        return true;
    }

    QString m_path, m_proposedPath;
    std::function<void(QPrinter&)> m_choose;
};

/// A print server whose only printer, "Laser", is black and white.
class PrintServer {
public:
    // Members are ready before this body runs, so the server already listens when the print system
    // is pointed at it.
    PrintServer() { Choose("127.0.0.1:" + QByteArray::number(m_listener.port)); }
    ~PrintServer() {
        // The order matters. The usual server is named again first, so no new request is directed
        // here; the shutdown makes the waiting accept fail, which ends the loop in Serve; only
        // then can the join return.
        Choose({});
        shutdown(m_listener.file, SHUT_RDWR);
        m_thread.join();
    }

    // Set by the test while the server's thread reads it, hence atomic.
    std::atomic<bool> m_takesJobs = true;

private:
    /// An empty name stands for the usual server.
    static void Choose(const QByteArray& server) {
        using Function = void (*)(const char*);
        // Resolved at run time, so the test needs neither the header nor the import library of
        // CUPS.
        reinterpret_cast<Function>(QLibrary::resolve("cups", 2, "cupsSetServer"))(
            server.isEmpty() ? nullptr : server.constData());
    }

    // Builds one IPP attribute: type, length of the name in two bytes, name, length of the value
    // in two bytes, value. The high byte of both lengths is fixed at zero, so names and values
    // must stay below 256 bytes. The name "job-id" gives the length bytes 0 and 6, its value of
    // four bytes gives 0 and 4.
    static QByteArray Describe(char type, const QByteArray& name, const QByteArray& value) {
        return type + QByteArray{"\0", 1} + char(name.size()) + name + '\0' + char(value.size()) +
               value;
    }

    QByteArray Answer(const QByteArray& request) const {
        // The tests rely on two things said here: the device has no colour, and A4 is its only
        // paper.
        if (request.startsWith("GET")) // the printer's description
            return "*PPD-Adobe: \"4.3\"\n*LanguageEncoding: ISOLatin1\n"
                   "*ColorDevice: False\n*OpenUI *PageSize: PickOne\n"
                   "*DefaultPageSize: A4\n*PageSize A4: \"\"\n*CloseUI: *PageSize\n"
                   "*ImageableArea A4: \"9 9 586 833\"\n*PaperDimension A4: \"595 842\"\n";
        // Only requests that carry a job name are refused, so the printer can still be found and
        // described while jobs are turned down.
        const bool isRefused = request.contains("job-name") && !m_takesJobs;
        // One answer serves all IPP requests, as it holds both the number of a job and the name
        // and address of the printer. Refused and accepted requests differ only in the status, the
        // third and fourth byte.
        return QByteArray(isRefused ? "\2\0\5\6" : "\2\0\0\0", 4) + QByteArray("\0\0\0\1\1", 5) +
               Describe('\x47', "attributes-charset", "utf-8") +
               Describe('\x48', "attributes-natural-language", "en") + '\2' +
               Describe('\x21', "job-id", {"\0\0\0\1", 4}) + '\4' +
               Describe('\x42', "printer-name", "Laser") +
               Describe('\x45', "printer-uri-supported",
                        "ipp://127.0.0.1:" + QByteArray::number(m_listener.port) +
                            "/printers/Laser") +
               '\3';
    }

    // Tells when to stop reading: the client keeps the connection open while it waits for the
    // answer, so another read would block. A GET ends with its blank line, a chunked body with the
    // chunk of size 0, and other requests with the tag 3 that closes IPP attributes.
    static bool IsWhole(const QByteArray& request) {
        if (request.startsWith("GET")) return request.endsWith("\r\n\r\n");
        const bool isInChunks = request.contains("Transfer-Encoding: chunked\r\n");
        return request.endsWith(isInChunks ? "\r\n0\r\n\r\n" : "\3");
    }

    void Serve() const {
        // Closing stands in the loop's header, so it also happens when a request is skipped with
        // continue. A failing accept ends the loop.
        for (int peer; (peer = accept(m_listener.file, nullptr, nullptr)) >= 0; close(peer)) {
            QByteArray request;
            char bytes[4096];
            for (ssize_t size; !IsWhole(request) && (size = read(peer, bytes, sizeof bytes)) > 0;)
                request.append(bytes, size);
            // The client hung up or reading failed before the end came, so there is nothing to
            // answer.
            if (!IsWhole(request)) continue;
            const QByteArray body = Answer(request);
            const QByteArray answer = "HTTP/1.1 200 OK\r\nConnection: close\r\n"
                                      "Content-Type: application/ipp\r\nContent-Length: " +
                                      QByteArray::number(body.size()) + "\r\n\r\n" + body;
            // Without the flag, a client that has already hung up would raise SIGPIPE and end the
            // whole test program.
            send(peer, answer.constData(), std::size_t(answer.size()), MSG_NOSIGNAL);
        }
    }

    servers::Listener m_listener;
    // Has to stay the last member: the thread starts as soon as it is initialised and uses the
    // listener and m_takesJobs at once.
    std::thread m_thread{[this] { Serve(); }};
};

} // namespace

// It comes first: what is chosen lasts.
TEST(LitPrinterTest, files_have_the_size_of_the_sheet_until_a_paper_is_chosen) {
    const QTemporaryDir folder;
    ChosenSettings settings;
    settings.m_path = folder.filePath("numbers.pdf");
    settings.m_choose = [](QPrinter&) {};
    NumberedPages pages;
    const auto getPrinted = [&](const QSizeF& sheet) {
        pages.m_sheet = sheet;
        EXPECT_TRUE(pages.Print(false, false));
        // Turns the paper's size from dots into points, of which 72 make an inch, and looks up the
        // standard size. At 96 dots an inch a width of 560 becomes 560 * 72 / 96 = 420, that of an
        // upright A5.
        return QPageSize::id((pages.GetPaperSize() * 72 / QPicture().logicalDpiX()).toSize());
    };
    const QPageSize::PageSizeId usual = getPrinted({});
    EXPECT_EQ(getPrinted({420, 297}), QPageSize::A3);
    EXPECT_EQ(getPrinted({148, 210}), QPageSize::A5);
    // Without a sheet the usual paper must be back, so a size taken from a sheet isn't kept as if
    // it had been chosen.
    EXPECT_EQ(getPrinted({}), usual);
    // From here on the paper is the user's choice, and the same sheet that gave A3 above comes out
    // as A6.
    settings.m_choose = [](QPrinter& printer) { printer.setPageSize(QPageSize(QPageSize::A6)); };
    ASSERT_TRUE(pages.PrintSetupCommand(nullptr));
    settings.m_choose = [](QPrinter&) {};
    EXPECT_EQ(getPrinted({420, 297}), QPageSize::A6);
}

TEST(LitPrinterTest, files_hold_what_the_print_dialog_asks_for) {
    // Each row runs after the one before, so its text also shows what was not carried over: after
    // "2 3 5" the reversed job has all five pages again, and the one after that starts with page
    // 1.
    const struct {
        std::function<void(QPrinter&)> choose;
        const char* pages;
    } cases[] = {
        {[](QPrinter&) {}, "1 2 3 4 5"},
        {[](QPrinter& printer) {
             printer.setPrintRange(QPrinter::PageRange);
             printer.setFromTo(2, 4);
         },
         "2 3 4"},
        {[](QPrinter& printer) {
             printer.setPrintRange(QPrinter::PageRange);
             printer.setPageRanges(QPageRanges::fromString("2-3,5"));
         },
         "2 3 5"},
        // The range and the order of one job aren't those of the next.
        {[](QPrinter& printer) { printer.setPageOrder(QPrinter::LastPageFirst); }, "5 4 3 2 1"},
        {[](QPrinter& printer) { printer.setCopyCount(2); }, "1 2 3 4 5 1 2 3 4 5"},
        {[](QPrinter& printer) {
             // Uncollated, each page comes twice before the next one. The row above has the same
             // two copies as whole sets.
             printer.setCollateCopies(false);
             printer.setCopyCount(2);
         },
         "1 1 2 2 3 3 4 4 5 5"},
    };
    const QTemporaryDir folder;
    ChosenSettings settings;
    settings.m_path = folder.filePath("numbers.pdf");
    for (const auto& [choose, pages] : cases) {
        settings.m_choose = choose;
        ASSERT_TRUE(NumberedPages().Print(false, true)) << pages;
        QProcess reader;
        reader.start("pdftotext", {settings.m_path, "-"});
        ASSERT_TRUE(reader.waitForFinished(-1));
        // The text of each page is only its number. Folding line ends and page breaks into single
        // spaces leaves the numbers in the order of printing.
        EXPECT_EQ(QString(reader.readAllStandardOutput()).simplified().toStdString(), pages);
    }
}

TEST(LitPrinterTest, file_and_paper_last_but_not_what_was_chosen_for_one_job) {
    const QTemporaryDir folder;
    ChosenSettings settings;
    settings.m_path = folder.filePath("numbers.pdf");
    // Colour mode and duplex are set to values other than those the second job expects, so
    // anything carried over would show.
    settings.m_choose = [](QPrinter& printer) {
        printer.setPageSize(QPageSize(QPageSize::A5));
        printer.setColorMode(QPrinter::GrayScale);
        printer.setDuplex(QPrinter::DuplexLongSide);
    };
    ASSERT_TRUE(NumberedPages().Print(false, false));
    settings.m_choose = [](QPrinter& printer) {
        EXPECT_EQ(printer.pageLayout().pageSize().id(), QPageSize::A5);
        EXPECT_EQ(printer.colorMode(), QPrinter::Color);
        EXPECT_EQ(printer.duplex(), QPrinter::DuplexNone);
    };
    ASSERT_TRUE(NumberedPages().Print(false, false));
    // The proposal is noted before the path is set again, so this is the file that the first job
    // left behind.
    EXPECT_EQ(settings.m_proposedPath, settings.m_path);
}

TEST(LitPrinterTest, files_are_proposed_beside_their_documents_until_another_folder_is_chosen) {
    const QTemporaryDir gear, pump, chosen;
    ChosenSettings settings;
    settings.m_choose = [](QPrinter&) {};
    const auto print = [&](const char* document, const QTemporaryDir& folder, const QString& path) {
        settings.m_path = path;
        ASSERT_TRUE(NumberedPages(document, nullptr, folder.path()).Print(false, false));
    };
    // This file goes where its document lies, so no other folder counts as chosen yet, and Pump is
    // proposed in its own folder with pdf as its ending.
    print("Gear.vrk", gear, gear.filePath("Gear.pdf"));
    print("Pump.vrk", pump, chosen.filePath("Pump 2.pdf"));
    EXPECT_EQ(settings.m_proposedPath, pump.filePath("Pump.pdf"));
    // Pump was last saved as "Pump 2.pdf" in another folder. The same document is now offered that
    // very path, changed name included.
    print("Pump.vrk", pump, chosen.filePath("Pump 2.pdf"));
    EXPECT_EQ(settings.m_proposedPath, settings.m_path);
    // For a different document only the chosen folder is kept; the name comes from the document
    // again.
    print("Gear.vrk", gear, chosen.filePath("Gear.pdf"));
    EXPECT_EQ(settings.m_proposedPath, settings.m_path);
}

TEST(LitPrinterTest, pages_lie_as_their_sheet_until_the_user_turns_them) {
    constexpr auto UPRIGHT = QPageLayout::Portrait, ACROSS = QPageLayout::Landscape;
    const QTemporaryDir folder;
    ChosenSettings settings;
    settings.m_path = folder.filePath("numbers.pdf");
    std::optional<QPageLayout::Orientation> chosen;
    settings.m_choose = [&](QPrinter& printer) {
        if (chosen) printer.setPageOrientation(*chosen);
    };
    QWidget window, other;
    NumberedPages pages("Numbers", &window);
    const auto isAcross = [&] {
        return pages.GetPaperSize().width() > pages.GetPaperSize().height();
    };
    // The sheet turns before each job while the dialog's answer leaves the orientation alone.
    // Printing by itself must not fix the orientation, or the next sheet would come out wrong.
    for (const auto sheet : {ACROSS, UPRIGHT, ACROSS}) {
        pages.m_orientation = sheet;
        EXPECT_EQ(isAcross(), sheet == ACROSS);
        ASSERT_TRUE(pages.Print(false, false));
        EXPECT_EQ(isAcross(), sheet == ACROSS);
    }
    for (const auto turned : {UPRIGHT, ACROSS}) {
        // The sheet lies the other way from the coming choice, so the setup really turns the page.
        pages.m_orientation = turned == UPRIGHT ? ACROSS : UPRIGHT;
        chosen = turned;
        ASSERT_TRUE(pages.PrintSetupCommand(nullptr));
        // Once turned by the user, the pages keep that orientation whichever way the sheet lies.
        for (const auto sheet : {ACROSS, UPRIGHT}) {
            pages.m_orientation = sheet;
            EXPECT_EQ(isAcross(), turned == ACROSS);
        }
    }
    // It was saved under another name.
    NumberedPages renamed("Letters", &window);
    // The last choice was across. It belongs to the window and not to the document's name, so this
    // upright sheet still lies across.
    renamed.m_orientation = UPRIGHT;
    EXPECT_GT(renamed.GetPaperSize().width(), renamed.GetPaperSize().height());
    // Those of the next document haven't been turned.
    NumberedPages next("Letters", &other);
    for (const auto sheet : {ACROSS, UPRIGHT}) {
        next.m_orientation = sheet;
        EXPECT_EQ(next.GetPaperSize().width() > next.GetPaperSize().height(), sheet == ACROSS);
    }
}

TEST(LitPrinterTest, a_file_that_finds_no_room_is_told_and_the_former_one_stays) {
    const QTemporaryDir folder;
    ChosenSettings settings;
    settings.m_path = folder.filePath("numbers.pdf");
    settings.m_choose = [](QPrinter&) {};
    ASSERT_TRUE(NumberedPages().Print(false, false));
    const auto read = [&] {
        QFile file(settings.m_path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    };
    const QByteArray former = read();

    // As on a full disk, writing fails after the first bytes.
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    // Only the soft limit is lowered, to 1024 bytes. A hard limit, once lowered, can't be raised
    // again without privileges.
    const rlimit small = {1024, usual.rlim_max};
    // Going past the limit raises SIGXFSZ, which by default ends the program. Ignored, it leaves
    // the write to fail with an ordinary error, which is what the printer has to notice.
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    bool isPrinted = NumberedPages().Print(false, true);
    {
        // Here the user has answered, too.
        const platform::Unattended script([](const QString&) {});
        isPrinted |= NumberedPages().Print(false, true);
    }
    // The limit holds for every file this process writes, so it is lifted before the results are
    // checked and reported.
    setrlimit(RLIMIT_FSIZE, &usual);
    std::signal(SIGXFSZ, handler);

    EXPECT_FALSE(isPrinted);
    // One message for each of the two failed jobs.
    EXPECT_EQ(settings.texts.size(), 2);
    EXPECT_EQ(read(), former);
    // No half-written file may remain beside the former one either.
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList("numbers.pdf"));
}

TEST(LitPrinterTest, a_job_that_the_server_refuses_is_told) {
    PrintServer server;
    ChosenSettings settings;
    settings.m_choose = [](QPrinter& printer) { EXPECT_EQ(printer.printerName(), "Laser"); };
    // The refused job leaves one message. The count is still 1 after the accepted one, so that
    // adds none.
    for (const bool isTaken : {false, true}) {
        server.m_takesJobs = isTaken;
        EXPECT_EQ(NumberedPages().Print(false, false), isTaken);
        EXPECT_EQ(settings.texts.size(), 1);
    }
}

TEST(LitPrinterTest, files_are_coloured_also_after_black_and_white_printers) {
    const QTemporaryDir folder;
    const PrintServer server;
    ChosenSettings settings;
    // Jobs on this printer begin in grey, also in the second round, after Color was set for it in
    // the first. The file that follows each of them has to begin in colour, even right after
    // GrayScale was set.
    for (const auto former : {QPrinter::Color, QPrinter::GrayScale}) {
        settings.m_path.clear();
        settings.m_choose = [&](QPrinter& printer) {
            EXPECT_EQ(printer.colorMode(), QPrinter::GrayScale);
            printer.setColorMode(former);
        };
        ASSERT_TRUE(NumberedPages().Print(false, false));
        settings.m_path = folder.filePath("numbers.pdf");
        settings.m_choose = [](QPrinter& printer) {
            EXPECT_EQ(printer.colorMode(), QPrinter::Color);
        };
        ASSERT_TRUE(NumberedPages().Print(false, false));
    }
}

TEST(LitPrinterTest, the_next_page_goes_into_a_file_too) {
    const QTemporaryDir folder, besideDocument;
    const PrintServer server;
    // The first round prints on the printer, the second into a file. The next dialog is expected
    // to open on whichever was used last.
    for (const bool isFile : {false, true}) {
        {
            ChosenSettings settings;
            if (isFile) settings.m_path = folder.filePath("numbers.pdf");
            settings.m_choose = [](QPrinter& printer) {
                printer.setPageSize(QPageSize(QPageSize::A3)); // the printer takes only A4
            };
            ASSERT_TRUE(NumberedPages().Print(false, false));
        }
        // Kept to show at the end that a dialog which was turned down leaves the paper as it was.
        const QSizeF paper = NumberedPages().GetPaperSize();
        // This time the dialog itself is asked.
        platform::PromptResponder* const usual = platform::setPromptResponder(nullptr);
        const auto restore = qScopeGuard([usual] { platform::setPromptResponder(usual); });
        QString proposed, file;
        QTimer look;
        // Print waits in the dialog's own event loop, so a timer has to work the dialog. Ticks
        // before it is visible do nothing.
        QObject::connect(&look, &QTimer::timeout, [&] {
            auto* const dialog = qobject_cast<QPrintDialog*>(QApplication::activeModalWidget());
            if (!dialog || !dialog->isVisible()) return;
            auto& printers = *dialog->findChild<QComboBox*>("printers");
            const auto getPaper = [&] { return dialog->printer()->pageLayout().pageSize().name(); };
            proposed = printers.currentText() + u' ' + getPaper();
            file = dialog->findChild<QLineEdit*>("filename")->text();
            // The user looks at the other one.
            const int chosen = printers.currentIndex();
            // The test counts on two entries, Laser and the PDF file, so 1 - chosen is the other
            // one: 0 gives 1 and 1 gives 0. Coming back must restore the paper of the first
            // choice, A3 for the file and A4 for the printer.
            printers.setCurrentIndex(1 - chosen);
            printers.setCurrentIndex(chosen);
            EXPECT_EQ(getPaper(), isFile ? "A3" : "A4");
            // The dialog is left on the other entry, so the rejection has a change to discard.
            printers.setCurrentIndex(1 - chosen);
            dialog->reject();
        });
        look.start(100);
        EXPECT_FALSE(NumberedPages("Numbers", nullptr, besideDocument.path()).Print(false, false));
        // After a file job its folder is offered again, otherwise that of the document. The name
        // comes from the document in both rounds, so "numbers.pdf" isn't repeated.
        EXPECT_EQ(file, (isFile ? folder : besideDocument).filePath("Numbers.pdf"));
        EXPECT_EQ(proposed, isFile ? "Print to File (PDF) A3" : "Laser A4");
        EXPECT_EQ(NumberedPages().GetPaperSize(), paper);
    }
}

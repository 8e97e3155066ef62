#include "gui/player/printing/LitPrinter.h"

#include "platform/PrintPrompts.h"
#include "tests/support/ScriptedPrompts.h"

#include <QDir>
#include <QFile>
#include <QPageRanges>
#include <QPainter>
#include <QPrinter>
#include <QProcess>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <csignal>
#include <functional>
#include <sys/resource.h>

namespace {

/// Five pages that show their numbers.
class NumberedPages : public CLitPrinter {
public:
    explicit NumberedPages(const QString& document = "Numbers", QWidget* window = nullptr)
        : CLitPrinter(document, window) {}
    int GetPageLimit() const override { return 6; }
    void DrawPage(QPainter& painter, const QRectF& pageRect, bool, int page) override {
        painter.drawText(pageRect, Qt::AlignCenter, QString::number(page));
    }
    QPageLayout::Orientation GetOrientation() const override { return m_orientation; }

    QPageLayout::Orientation m_orientation = QPageLayout::Portrait;
};

struct ChosenSettings : ScriptedPrompts, platform::PrintResponder {
    bool askForPrinter(QPrinter& printer, platform::PrinterTask) override {
        printer.setOutputFileName(m_path);
        m_choose(printer);
        return true;
    }

    QString m_path;
    std::function<void(QPrinter&)> m_choose;
};

} // namespace

TEST(LitPrinterTest, files_hold_what_the_print_dialog_asks_for) {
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
        EXPECT_EQ(QString(reader.readAllStandardOutput()).simplified().toStdString(), pages);
    }
}

TEST(LitPrinterTest, the_paper_lasts_but_not_what_was_chosen_for_one_job) {
    const QTemporaryDir folder;
    ChosenSettings settings;
    settings.m_path = folder.filePath("numbers.pdf");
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
    for (const auto sheet : {ACROSS, UPRIGHT, ACROSS}) {
        pages.m_orientation = sheet;
        EXPECT_EQ(isAcross(), sheet == ACROSS);
        ASSERT_TRUE(pages.Print(false, false));
        EXPECT_EQ(isAcross(), sheet == ACROSS);
    }
    for (const auto turned : {UPRIGHT, ACROSS}) {
        pages.m_orientation = turned == UPRIGHT ? ACROSS : UPRIGHT;
        chosen = turned;
        ASSERT_TRUE(pages.PrintSetupCommand(nullptr));
        for (const auto sheet : {ACROSS, UPRIGHT}) {
            pages.m_orientation = sheet;
            EXPECT_EQ(isAcross(), turned == ACROSS);
        }
    }
    // It was saved under another name.
    NumberedPages renamed("Letters", &window);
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
    const rlimit small = {1024, usual.rlim_max};
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    bool isPrinted = NumberedPages().Print(false, true);
    {
        // Here the user has answered, too.
        const platform::Unattended script([](const QString&) {});
        isPrinted |= NumberedPages().Print(false, true);
    }
    setrlimit(RLIMIT_FSIZE, &usual);
    std::signal(SIGXFSZ, handler);

    EXPECT_FALSE(isPrinted);
    EXPECT_EQ(settings.texts.size(), 2);
    EXPECT_EQ(read(), former);
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList("numbers.pdf"));
}

#include "Fennix/net/LitURI.h"
#include "Fennix/object/LitNaturalLess.h"
#include "Fennix/object/LitNavigationMap.h"
#include "Fennix/object/LitRangeMerger.h"
#include "Fennix/services/FennixGUIServices.h"
#include "Fennix/services/LitClipboard.h"
#include "Fennix/services/LitCrc32.h"
#include "Fennix/services/LitErrorManager.h"
#include "tests/support/RealInput.h"
#include "tests/support/ScriptedPrompts.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QClipboard>
#include <QFile>
#include <QMimeData>
#include <QProgressBar>
#include <QTemporaryDir>
#include <QUrl>

#include <algorithm>

namespace {

TEST(Crc32Test, ChecksBytesAndFiles) {
    EXPECT_EQ(Crc32Compute("123456789", 9), 0xCBF43926u);
    EXPECT_EQ(Crc32Compute(nullptr, 5), 0u);

    QTemporaryDir folder;
    QFile file(folder.filePath("data"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    const QByteArray data(250000, 'x');
    file.write(data);
    file.close();
    EXPECT_EQ(Crc32ComputeFile(file.fileName()), Crc32Compute(data.constData(), 250000));
    EXPECT_EQ(Crc32ComputeFile(folder.path()), 0u);
    EXPECT_EQ(Crc32ComputeFile(folder.filePath("missing")), 0u);

    QProgressBar bar;
    std::vector<int> shown;
    QObject::connect(&bar, &QProgressBar::valueChanged, [&](int value) { shown.push_back(value); });
    std::vector<std::uint32_t> crcs;
    const auto done = [&](std::uint32_t crc) { crcs.push_back(crc); };
    EXPECT_TRUE(Crc32ComputeLater(data, &bar, done));
    EXPECT_TRUE(waitFor([&] { return crcs.size() == 1; }));
    EXPECT_EQ(shown, (std::vector{0, 40, 81}));
    EXPECT_TRUE(Crc32ComputeFileLater(file.fileName(), &bar, done));
    EXPECT_TRUE(waitFor([&] { return crcs.size() == 2; }));
    EXPECT_EQ(bar.value(), 100);
    EXPECT_EQ(crcs, std::vector(2, Crc32Compute(data.constData(), 250000)));
    EXPECT_FALSE(Crc32ComputeFileLater(folder.path(), &bar, done));
}

TEST(NaturalLessTest, OrdersByTheFirstNumber) {
    EXPECT_TRUE(NaturalLess(u"A2B10", u"A2B9"));
    EXPECT_FALSE(NaturalLess(u"part9", u"PART9") || NaturalLess(u"PART9", u"part9"));
    EXPECT_TRUE(NaturalLess(u"x99999999999999999999", u"x100000000000000000000"));

    // Every pair in the same order: what sorting relies on.
    const QStringList sorted = {"",      "7",        "10",     "a",     "a-3",   "a01",
                                "A1",    "a1b",      "A2",     "a10",   "a10 x", "a_",
                                "Part9", "part010x", "PART10", "part11"};
    for (qsizetype i = 0; i < sorted.size(); ++i)
        for (qsizetype j = 0; j < sorted.size(); ++j)
            EXPECT_EQ(NaturalLess(sorted[i], sorted[j]), i < j)
                << qPrintable(sorted[i] + " < " + sorted[j]);
}

TEST(RangeMergerTest, MergesWhatMeetsOnTheCircle) {
    using Ranges = std::vector<CLitRangeMerger::Range>;
    const struct {
        Ranges added, merged;
    } cases[] = {
        {{{350, 10}}, {{350, 10}}},
        {{{1, 2}, {3, 4}}, {{1, 2}, {3, 4}}},
        {{{1, 2}, {3, 4}, {1.5, 3.5}}, {{1, 4}}},
        {{{1, 2}, {5, 6}, {2, 3}}, {{5, 6}, {1, 3}}},
        {{{1, 3}, {3, 1}}, {{0, 360}}},
        {{{10, 20}, {5, 30}}, {{5, 30}}},
        {{{5, 30}, {10, 20}}, {{5, 30}}},
        {{{350, 10}, {5, 20}, {340, 355}}, {{340, 20}}},
        {{{90, 10}, {5, 100}}, {{0, 360}}},
    };
    for (const auto& c : cases) {
        CLitRangeMerger merger(0, 360);
        for (const auto& [first, second] : c.added)
            merger.AddRange(first, second);
        EXPECT_EQ(merger.GetRanges(), c.merged);
    }
    CLitRangeMerger open;
    open.AddRange(1, 2);
    open.AddRange(3, 4);
    open.AddRange(-5, 1);
    EXPECT_EQ(open.GetRanges(), (Ranges{{3, 4}, {-5, 2}}));
}

TEST(ClipboardTest, OnlyCellsOfASpreadsheetComeWithoutItsQuotesAndItsLastLineBreak) {
    const struct {
        QString text, html, read;
    } CASES[] = {{"a\tb\r\nc\td\r\n", "<td>a</td>", "a\tb\nc\td"},
                 {"\"two\nlines\"\t3\"\n\"4\"\t\"a \"\"b\"\"\"\n", "<TD>two",
                  "two lines\t3\"\n\"4\"\ta \"b\""},
                 {"a\t\"b\"\n", {}, "a\t\"b\"\n"},
                 {"a\vb\u2028c\u2029d\re", {}, "a\nb\nc\nd\ne"},
                 {"\"two\nlines\"\n", "<table><td>two<br>lines</td></table>", "two\nlines"},
                 {"\"a\"\nb\n", {}, "\"a\"\nb\n"}};
    for (const auto& [text, html, read] : CASES) {
        auto* const data = new QMimeData;
        data->setText(text);
        if (!html.isEmpty()) data->setHtml(html);
        QGuiApplication::clipboard()->setMimeData(data);
        EXPECT_EQ(GetClipboardText().value_or("").toStdString(), read.toStdString());
    }
}

TEST(ClipboardTest, CarriesTextsFilesAndPictures) {
    const QString format = "QMKavroVornicObjectTextFormat";
    SetClipboardPrivateText("<Objects name=\"ä\"/>", format);
    EXPECT_EQ(GetClipboardPrivateText(format).value_or("").toStdString(), "<Objects name=\"ä\"/>");
    // Other programs get it with a closing zero.
    const QMimeData& shared = *QGuiApplication::clipboard()->mimeData();
    ASSERT_EQ(shared.formats().size(), 1);
    const QByteArray bytes = shared.data(shared.formats().front());
    EXPECT_EQ(QString::fromUtf16(reinterpret_cast<const char16_t*>(bytes.constData())),
              QStringLiteral("<Objects name=\"ä\"/>"));
    EXPECT_EQ(bytes.size(), 40);
    EXPECT_FALSE(GetClipboardText());
    SetClipboardText("abc");
    EXPECT_EQ(GetClipboardText().value_or("").toStdString(), "abc");
    EXPECT_TRUE(HasClipboardData("text/plain"));
    EXPECT_FALSE(GetClipboardPrivateText(format));
    EXPECT_FALSE(GetClipboardFileList());

    auto* files = new QMimeData;
    files->setUrls(
        {QUrl::fromLocalFile("/a b/c.vrk"), QUrl("http://x/y"), QUrl::fromLocalFile("/d")});
    QGuiApplication::clipboard()->setMimeData(files);
    EXPECT_EQ(GetClipboardFileList().value_or(QStringList()), QStringList({"/a b/c.vrk", "/d"}));

    QImage picture(3, 2, QImage::Format_ARGB32);
    picture.fill(QColor(10, 20, 30, 128));
    picture.setPixelColor(0, 0, Qt::transparent);
    QGuiApplication::clipboard()->setImage(picture);
    const auto pasted = GetClipboardImage();
    ASSERT_TRUE(pasted);
    EXPECT_EQ(pasted->pixelColor(2, 1).alpha(), 255);
    EXPECT_EQ(pasted->pixelColor(0, 0), QColor(Qt::white));
    QTemporaryDir folder;
    EXPECT_TRUE(WriteClipboardImage(*pasted, folder.filePath("a.bmp")));
    EXPECT_EQ(QImage(folder.filePath("a.bmp")).pixelColor(2, 1), pasted->pixelColor(2, 1));
    EXPECT_FALSE(WriteClipboardImage(*pasted, folder.filePath("missing/a.bmp")));

    EmptyClipboardData();
    EXPECT_FALSE(GetClipboardImage());
}

TEST(NavigationMapTest, ReadsAndWritesItsText) {
    const struct {
        const char *text, *result;
        bool isWhole;
    } cases[] = {
        {"(none,ZOOM)( shift , zoompaper )", "(None,Zoom)(Shift,ZoomPaper)(Ctrl,PanPaper)(Alt,Pan)",
         true},
        {"(Ctrl,Spin)(Alt,RotateRoll)", "(None,Pan)(Shift,Pan)(Ctrl,PanPaper)(Alt,RotateRoll)",
         true},
        {"(Ctrl)(Alt,None)", "(None,Pan)(Shift,Pan)(Ctrl,PanPaper)(Alt,None)", true},
        {"(None,Zoom)(Ctrl,Pan", "(None,Zoom)(Shift,Pan)(Ctrl,PanPaper)(Alt,Pan)", false},
        {"Pan", "(None,Pan)(Shift,Pan)(Ctrl,PanPaper)(Alt,Pan)", true},
    };
    for (const auto& c : cases) {
        CLitNavigationMap map;
        map.SetPanPreset();
        EXPECT_EQ(map.FromText(c.text), c.isWhole) << c.text;
        EXPECT_EQ(map.ToText().toStdString(), c.result);
    }
    CLitNavigationMap empty;
    EXPECT_EQ(empty.GetCurrentAction(), CLitNavigationMap::LIT_NAVIGATE_NONE);
    EXPECT_EQ(empty.ToText().toStdString(), "(None,None)");
    EXPECT_EQ(CLitNavigationMap::GetActionDisplayName(9).toStdString(), "Rotate view point");
    EXPECT_EQ(CLitNavigationMap::GetModifierDisplayName(17).toStdString(), "Ctrl");
    EXPECT_EQ(CLitNavigationMap::GetActionText(3).toStdString(), "");
}

TEST(ErrorManagerTest, KeepsErrorsOrTellsThem) {
    const auto error = LitMake<CLitError>(0);
    {
        const auto manager = LitMake<CLitErrorManager>();
        manager->OnError(nullptr, error.get());
        manager->OnError(nullptr, error.get());
        manager->OnError(nullptr, nullptr);
        EXPECT_EQ(manager->GetErrors().size(), 2u);
        EXPECT_EQ(error->AddRef(0), 3);
    }
    EXPECT_EQ(error->AddRef(0), 1);

    ScriptedPrompts prompts;
    const auto player = LitMake<CLitSErrorManager>();
    player->OnError(nullptr, error.get());
    player->OnError(nullptr, LitMake<CLitError>(1).get());
    EXPECT_EQ(prompts.texts.size(), 1);
    EXPECT_TRUE(player->GetErrors().empty());
}

TEST(GUIServicesTest, LastWindowTakesThemAway) {
    CFennixGUIServices services;
    CLitURI local;
    EXPECT_FALSE(services.DownloadToLocal(CLitURI("http://host/a.vrk"), local));
    EXPECT_TRUE(services.DownloadToLocal(CLitURI("/a.vrk"), local));
    EXPECT_EQ(local.GetFileName().toStdString(), "a.vrk");

    CFennixGUIServices::SetInstance(std::make_unique<CFennixGUIServices>());
    CFennixGUIServices::SetInstance(std::make_unique<CFennixGUIServices>());
    CFennixGUIServices::SetInstance(nullptr);
    EXPECT_TRUE(CFennixGUIServices::Instance());
    CFennixGUIServices::SetInstance(nullptr);
    EXPECT_FALSE(CFennixGUIServices::Instance());
}

} // namespace

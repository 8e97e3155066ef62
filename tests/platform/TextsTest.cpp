#include "platform/Texts.h"
#include "platform/Folders.h"
#include "platform/Languages.h"

#include <gtest/gtest.h>

#include <QDialogButtonBox>
#include <QDir>
#include <QFile>
#include <QGuiApplication>
#include <QPushButton>
#include <QTextStream>

using namespace platform;

namespace {

TEST(TextsTest, FillsPlacesByPositionAndByOrder) {
    const struct {
        const char* text;
        QStringList arguments;
        const char* filled;
    } cases[] = {
        {"%2 of %1", {"a", "b"}, "b of a"},
        {"%1 and %1", {"%2", "b"}, "%2 and %2"},
        {"'%s' has %d of %ld", {"x", "3", "4"}, "'x' has 3 of 4"},
        {"%1% of 100%%", {"5"}, "5% of 100%"},
        {"%1 is missing%", {}, " is missing%"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(fillText(c.text, c.arguments).toStdString(), c.filled);
}

TEST(TextsTest, AnotherLanguageReplacesWhatItHas) {
    const QDir language(resourcesFolder() + "/texts/XXX");
    ASSERT_TRUE(QDir().mkpath(language.path()));
    QFile file(language.filePath("test.txt"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("# one text\n10524   V\xC3\xBDpo\xC4\x8D"
               "et:\\s\\n\\ttip \\\\\n");
    file.close();

    EXPECT_EQ(text(10524).toStdString(), "Process...");
    EXPECT_FALSE(setTextLanguage("YYY"));
    EXPECT_TRUE(setTextLanguage("XXX"));
    EXPECT_EQ(text(10524).toStdString(), "Výpočet: \n\ttip \\");
    EXPECT_EQ(textLine(10524, 1).toStdString(), "\ttip \\");
    EXPECT_EQ(text(10138).toStdString(), "Don't display this message again.");
    EXPECT_TRUE(text(99999).isNull());
    EXPECT_TRUE(textLanguages().contains("XXX"));
    EXPECT_TRUE(setTextLanguage("ENU"));
    QDir(language).removeRecursively();
    EXPECT_EQ(text(10524).toStdString(), "Process...");
}

TEST(TextsTest, TheToolkitSpeaksTheLanguageOfTheTexts) {
    const struct {
        const char* code;
        const char* cancel;
        Qt::LayoutDirection direction;
    } cases[] = {{"ESP", "Cancelar", Qt::LeftToRight},
                 {"HEB", "ביטול", Qt::RightToLeft},
                 {"CHS", "取消", Qt::LeftToRight},
                 {"ENU", "Cancel", Qt::LeftToRight}};
    for (const auto& c : cases) {
        useTextsOf({}, c.code);
        translateToolkit();
        const QDialogButtonBox box(QDialogButtonBox::Cancel);
        EXPECT_EQ(box.button(QDialogButtonBox::Cancel)->text().remove('&').toStdString(), c.cancel);
        EXPECT_EQ(QGuiApplication::layoutDirection(), c.direction) << c.code;
    }
}

// Two folders may show the same text; a number means one text everywhere.
TEST(TextsTest, NoNumberHasTwoTexts) {
    const QDir english(resourcesFolder() + "/texts/ENU");
    QHash<QString, QString> texts;
    for (const QString& name : english.entryList({"*.txt"}, QDir::Files)) {
        QFile file(english.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        for (const QString& line : QString::fromUtf8(file.readAll()).split('\n')) {
            if (line.isEmpty() || line.startsWith('#')) continue;
            const QString number = line.section(' ', 0, 0), text = line.section(' ', 1);
            EXPECT_TRUE(number.toDouble() > 0 && !text.isEmpty()) << qPrintable(name + ": " + line);
            EXPECT_EQ(texts.value(number, text).toStdString(), text.toStdString())
                << qPrintable(name + ", " + number);
            texts.insert(number, text);
        }
    }
}

} // namespace

#include "Fennix/services/LitXmlLog.h"

#include "platform/Registry.h"
#include "platform/Xml.h"

#include <gtest/gtest.h>

#include <QRegularExpression>
#include <QTemporaryDir>

namespace {

// The file's content, with T for every time.
QString Read(const QString& path) {
    QFile file(path);
    EXPECT_TRUE(file.open(QFile::ReadOnly));
    static const QRegularExpression s_time(R"(\d\d/\d\d/\d{4}-\d\d:\d\d:\d\d)");
    return QString::fromUtf8(file.readAll()).replace(s_time, "T");
}

const QString s_start =
    "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?><TrellaneLog>";

} // namespace

TEST(LitXmlLog, writes_blocks_and_messages_as_they_come) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("Log.xml");
    CLitXmlLog log;
    log.WriteMessage("nowhere");
    log.Open(path);
    log.WriteMessage("");
    log.OpenBlock("New CLitViewport", ".\\LitViewport", 148);
    log.WriteMessage("a < b & c\n");
    log.OpenBlock("", "", 7, "Inner");
    log.WriteMessage("<Warning timeResolution=\"1\"/>", true);
    log.CloseBlock("done", 9);
    const QString before =
        s_start + "<Block File=\".\\LitViewport\" Line=\"148\" Time=\"T\">New CLitViewport"
                  "<Message>a &lt; b &amp; c\r\n</Message><Inner Line=\"7\" Time=\"T\">"
                  "<Warning timeResolution=\"1\"/><End Line=\"9\" Time=\"T\">done</End></Inner>";
    EXPECT_EQ(Read(path), before) << "in the file before it is closed";

    log.Close();
    log.CloseBlock("late", 1);
    EXPECT_EQ(Read(path),
              before +
                  "<Message>*** CLOSE OK ***</Message><End Time=\"T\" /></Block></TrellaneLog>");
    EXPECT_TRUE(platform::XmlDocument().load(path));
}

TEST(LitXmlLog, goes_on_after_an_interruption) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("Log.xml");
    CLitXmlLog log;
    log.Open(path);
    log.OpenBlock("before", "", 1);
    log.Close(false);
    EXPECT_FALSE(log.IsOpen());
    log.Open(path, true);
    log.CloseBlock("", 2);
    log.Close();
    EXPECT_EQ(Read(path), s_start + "<Block Line=\"1\" Time=\"T\">before</Block>"
                                    "<Message>*** CLOSE OK ***</Message><End Time=\"T\" />"
                                    "</TrellaneLog>");
}

TEST(LitXmlLog, leaves_the_file_of_another_program_alone) {
    const QTemporaryDir folder;
    CLitXmlLog logs[3];
    for (CLitXmlLog& log : logs)
        log.Open(folder.filePath("Log.xml"));
    for (CLitXmlLog& log : logs)
        log.WriteMessage("a");
    for (const char* const name : {"Log.xml", "Log2.xml", "Log3.xml"})
        EXPECT_EQ(Read(folder.filePath(name)), s_start + "<Message>a</Message>") << name;
    logs[0].Close();
    logs[0].Open(folder.filePath("Log.xml"));
    EXPECT_EQ(Read(folder.filePath("Log.xml")), s_start);
}

TEST(LitXmlLog, stays_silent_when_its_file_cannot_be_opened) {
    CLitXmlLog log;
    log.Open("/no/such/folder/Log.xml");
    log.OpenBlock("a", "", 1);
    log.WriteMessage("b");
    log.Close();
    EXPECT_FALSE(log.IsOpen());
}

TEST(LitXmlLog, says_when_settings_are_damaged) {
    const QTemporaryDir folder;
    const QByteArray before = qgetenv("XDG_CONFIG_DIRS");
    qputenv("XDG_CONFIG_DIRS", QFile::encodeName(folder.path()));
    const auto key = platform::RegistryKey::localMachine().subkey("Key");
    EXPECT_TRUE(key.create());
    QFile values(folder.filePath("KavroVornic/Key/@values"));
    ASSERT_TRUE(values.open(QFile::WriteOnly));
    values.write("half a li");
    values.close();

    CLitXmlLog::Instance().Open(folder.filePath("Log.xml"));
    EXPECT_TRUE(key.valueNames().isEmpty());
    CLitXmlLog::Instance().Close();
    EXPECT_TRUE(Read(folder.filePath("Log.xml")).contains("damaged settings left out: 1"));
    qputenv("XDG_CONFIG_DIRS", before);
}

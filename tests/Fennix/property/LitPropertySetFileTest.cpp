/*
 * Saves a small set of lamp settings to XML files and loads it back, through good, broken and
 * unreachable files. Loading takes a path or the XML text itself, and an optional second argument
 * drops the members the source doesn't hold. A source that can't be read leaves the set as it was.
 * Failed loads are silent or go to the log, while a failed save prompts the user.
 */
#include "tests/Fennix/property/LampSettings.h"

#include "Fennix/services/LitXmlLog.h"

#include "platform/Xml.h"
#include "tests/support/ScriptedPrompts.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

TEST(LitPropertySetFile, comes_back_from_its_file) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("lamp.xml");
    LampSettings written;
    written.SetPower(60);
    // The markup characters must be escaped and the others must survive the encoding, or the name
    // would come back altered.
    written.SetText(u"Lamp.Name", QString::fromUtf8("<Gr\u00fcn & \u20ac>"));
    written.SetText(u"Lamp.Secret", "hidden");
    written.SaveToXmlFile(path);

    platform::XmlDocument document;
    ASSERT_TRUE(document.load(path));
    EXPECT_EQ(document.documentElement().name(), "LampSettings");

    LampSettings read;
    read.LoadFromXmlFile(path);
    EXPECT_EQ(read.GetPower(), 60);
    EXPECT_EQ(read.GetText(u"Lamp.Name"), written.GetText(u"Lamp.Name"));
    EXPECT_EQ(read.GetText(u"Lamp.Secret"), "default");
    // The secret isn't written, so loading with true removes it and three of the four members
    // remain. The load before kept it at its default.
    read.LoadFromXmlFile(path, true);
    EXPECT_EQ(read.GetCount(), 3u);

    // A second pass changes nothing.
    const auto bytes = [](const QString& file) {
        QFile opened(file);
        EXPECT_TRUE(opened.open(QFile::ReadOnly));
        return opened.readAll();
    };
    const QByteArray first = bytes(path);
    read.SaveToXmlFile(path);
    EXPECT_EQ(bytes(path), first);
}

TEST(LitPropertySetFile, reads_a_text_where_there_is_no_file) {
    const ScriptedPrompts prompts;
    LampSettings lamp;
    // The name of the root element doesn't matter, and the unknown element is passed over.
    lamp.LoadFromXmlFile("<Any><Lamp.Power Value='7'/><Else/></Any>");
    EXPECT_EQ(lamp.GetPower(), 7);
    // The last text lacks its closing tag, so its 8 must not be taken. Passing true would also
    // remove members if any of these counted as a source.
    for (const char* useless : {"", "/no/such/file.xml", "<Any><Lamp.Power Value='8'/>"})
        lamp.LoadFromXmlFile(useless, true);
    EXPECT_EQ(lamp.GetPower(), 7);
    EXPECT_EQ(lamp.GetCount(), 4u);
    EXPECT_TRUE(prompts.texts.isEmpty());
}

TEST(LitPropertySetFile, keeps_its_defaults_when_the_file_is_broken) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("lamp.xml");
    LampSettings lamp;
    lamp.SetPower(60);
    lamp.SaveToXmlFile(path);
    QFile file(path);
    // Half of the file has no closing root tag, so parsing fails and the saved 60 must not get
    // through to the settings, which stay at 40.
    ASSERT_TRUE(file.resize(file.size() / 2));

    CLitXmlLog::Instance().Open(folder.filePath("Log.xml"));
    LampSettings read;
    read.LoadFromXmlFile(path, true);
    EXPECT_EQ(read.GetPower(), 40);
    EXPECT_EQ(read.GetCount(), 4u);
    // The log is closed before it is read back, and so that later tests don't write into the
    // temporary folder.
    CLitXmlLog::Instance().Close();
    QFile log(folder.filePath("Log.xml"));
    ASSERT_TRUE(log.open(QFile::ReadOnly));
    EXPECT_TRUE(log.readAll().contains("*** ERROR *** loading " + path.toUtf8()));
}

TEST(LitPropertySetFile, tells_the_user_when_it_cannot_be_saved) {
    const ScriptedPrompts prompts;
    LampSettings().SaveToXmlFile("/no/such/folder/lamp.xml");
    EXPECT_EQ(prompts.texts, QStringList("Error: Save property set! : /no/such/folder/lamp.xml"));
}

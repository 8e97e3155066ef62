#include "platform/Xml.h"
#include "platform/XmlOutput.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

using platform::XmlDocument;
using platform::XmlElement;
using platform::XmlName;
using platform::XmlType;

namespace {

XmlDocument parsed(const char* text) {
    XmlDocument document;
    const auto result = document.parse(QByteArray(text));
    EXPECT_TRUE(result) << qPrintable(result.message());
    return document;
}

TEST(XmlDocumentTest, WritesWhatItReads) {
    const char* const cases[] = {
        R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?><Root a="1"><B/>text</Root>)",
        R"(<?xml-stylesheet href="a.css"?><svg><![CDATA[a<b]]></svg>)",
        "<A t=\"a&amp;b&lt;&quot;&#10;c\"/>",
        "<A>\xc3\xa9\xe6\xbc\xa2</A>",
    };
    for (const char* text : cases)
        EXPECT_EQ(parsed(text).toUtf8(), text);

    for (const QByteArray name : {"ISO-8859-1", "windows-1252"})
        EXPECT_EQ(parsed("<?xml version=\"1.0\" encoding=\"" + name + "\"?><A t=\"M\xfcller\"/>")
                      .toUtf8(),
                  "<?xml version=\"1.0\" encoding=\"UTF-8\"?><A t=\"M\xc3\xbcller\"/>");
}

TEST(XmlDocumentTest, WritesWhatWasAppendedAsTextLikeItsElements) {
    const char* const text = "<B t=\"a&amp;b&lt;&quot;&#09;'>c\"><C>&lt;&amp;\"&gt;</C></B>";
    XmlDocument document = parsed("<A/>");
    XmlDocument other = parsed(text);
    document.documentElement().appendElement("Before");
    platform::appendAsText(document.documentElement(), other);
    EXPECT_EQ(other.toUtf8(), "");
    document.documentElement().appendElement("After");
    EXPECT_EQ(document.toUtf8(), QByteArray("<A><Before/>") + text + "<After/></A>");
}

TEST(XmlDocumentTest, SaysWhereATextIsWrong) {
    XmlDocument document = parsed("<Old/>");
    const auto result = document.parse(QByteArray("<A>\n  <B></C>\n</A>"));
    EXPECT_FALSE(result);
    EXPECT_EQ(result.line, 2);
    EXPECT_GT(result.column, 3);
    EXPECT_FALSE(result.reason.isEmpty());
    EXPECT_FALSE(document.documentElement());
    EXPECT_FALSE(document.parse(QByteArray()));
    const auto missing = document.load("/no/such/file.xml");
    EXPECT_FALSE(missing);
    EXPECT_EQ(missing.line, 0);
}

TEST(XmlDocumentTest, SavesWholeOrNotAtAll) {
    QTemporaryDir folder;
    const QString path = folder.filePath(QString::fromUtf8("é.xml"));
    XmlDocument document = parsed("<A/>");
    EXPECT_TRUE(document.save(path));
    document.documentElement().setAttribute("Value", QString::fromUtf8("ü\x01"));
    EXPECT_TRUE(document.save(path));
    XmlDocument again;
    EXPECT_TRUE(again.load(path));
    EXPECT_EQ(again.documentElement().attribute("Value"), QString::fromUtf8("ü"));
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files | QDir::Hidden).size(), 1);

    const auto failed = document.save(folder.filePath("missing/a.xml"));
    EXPECT_FALSE(failed);
    EXPECT_FALSE(failed.reason.isEmpty());
}

TEST(XmlElementTest, FindsTheFirstChildOfANameThroughEveryChange) {
    XmlDocument document = parsed("<Root/>");
    const XmlElement root = document.documentElement();
    for (int i = 0; i < 500; ++i) {
        const XmlElement child = root.appendElement(QString("Name.%1").arg(i % 250));
        child.setAttribute("Value", QString::number(i));
        // The look-up between two changes must not see an old state.
        EXPECT_EQ(root.child(QString("Name.%1").arg(i % 250)).attribute("Value"),
                  QString::number(i % 250));
    }
    EXPECT_FALSE(root.child("Name.250"));
    const XmlElement seven = root.child(XmlName("Name.7"));
    seven.remove();
    EXPECT_EQ(root.child("Name.7").attribute("Value"), "257");
    EXPECT_EQ(root.children("Name.8").size(), 2u);
    // The place of a removed element may be taken by another one with other children.
    for (int round = 0; round < 3; ++round) {
        const XmlElement parent = root.appendElement("Parent");
        for (int i = 0; i < 20; ++i)
            parent.appendElement(QString("C%1.%2").arg(round).arg(i));
        EXPECT_TRUE(parent.child(QString("C%1.19").arg(round)));
        EXPECT_FALSE(parent.child(QString("C%1.19").arg(round - 1)));
        parent.remove();
    }
}

TEST(XmlElementTest, RefusesNamesThatWouldSpoilTheDocument) {
    XmlDocument document = parsed("<Root/>");
    const XmlElement root = document.documentElement();
    for (const char* name : {"", "1a", "a b", "a<b", "-a", "a\xc3\x97", "\xff"}) {
        const XmlElement child = root.appendElement(name);
        EXPECT_FALSE(child) << name;
        child.setAttribute("Value", "1");
        child.appendElement("Below");
        root.setAttribute(name, "1");
    }
    EXPECT_TRUE(root.appendElement("Temp\xc3\xa9rature.1"));
    EXPECT_EQ(document.toUtf8(), "<Root><Temp\xc3\xa9rature.1/></Root>");
}

TEST(XmlElementTest, DeclaresANameSpaceOnlyWhereItChanges) {
    XmlDocument document;
    const XmlElement svg = document.root().appendElement("svg", "http://svg");
    svg.appendElement("g", "http://svg").appendElement("path");
    svg.appendElement("x:link", "http://link").appendElement("plain");
    EXPECT_EQ(document.toUtf8(), "<svg xmlns=\"http://svg\"><g><path/></g>"
                                 "<x:link xmlns:x=\"http://link\"><plain xmlns=\"http://link\"/>"
                                 "</x:link></svg>");
}

TEST(XmlElementTest, KeepsItsTreeThroughTheDocumentAndCopiesBetweenTrees) {
    XmlDocument kept;
    {
        const XmlDocument source = parsed("<A><B x=\"1\">a<C>b</C><![CDATA[c]]></B></A>");
        kept = source.documentElement().document();
    }
    EXPECT_EQ(kept.documentElement().text(), "abc");
    XmlDocument other = parsed("<Root/>");
    other.documentElement().appendCopy(kept.documentElement().child("B"));
    EXPECT_EQ(other.toUtf8(), "<Root><B x=\"1\">a<C>b</C><![CDATA[c]]></B></Root>");
    const XmlElement copy = other.documentElement().appendCopy(kept.documentElement());
    EXPECT_TRUE(copy.child("B"));
    copy.setText("a<b");
    EXPECT_FALSE(copy.child("B"));
    EXPECT_TRUE(other.toText().endsWith("<A>a&lt;b</A></Root>"));
    std::vector<XmlType> types;
    for (const XmlElement& node : other.documentElement().firstChild())
        types.push_back(node.type());
    EXPECT_EQ(types, (std::vector{XmlType::Text, XmlType::Element, XmlType::CData}));
}

} // namespace

/*
 * Checks how numbers, flags, texts and dates are written to XML and the registry, and what comes
 * of short, foreign or old input. The functions written and read pass a property through an
 * element R, and expectRoundTrip uses them to compare the text, the value read back and the text
 * written again. How a value is read also depends on LoadingDocumentVersion, which is shared by
 * all tests, so each test that changes it does so through an object that restores it. The registry
 * tests have a fixture with its own key and its own expectRoundTrip.
 */
#include "Fennix/forms/LitScalarForms.h"

#include "Fennix/forms/LitReadingState.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/services/LitCrypto.h"
#include "platform/Registry.h"

#include <gtest/gtest.h>

#include <QLocale>
#include <QScopedValueRollback>
#include <QScopeGuard>

#include <clocale>
#include <limits>
#include <unistd.h>

namespace {

QString written(const CLitProperty& property) {
    platform::XmlDocument document;
    const auto root = document.root().appendElement("R");
    property.WriteXml(root);
    // The text begins with the three characters of the opening R tag and ends with the four of the
    // closing one; what is left is the property's element.
    return document.toText().mid(3).chopped(4);
}

/// Reads `<R>xml</R>` into the property.
bool read(CLitProperty& property, const QString& xml) {
    platform::XmlDocument document;
    EXPECT_TRUE(document.parse("<R>" + xml + "</R>"));
    return property.ReadXml(document.documentElement());
}

// Sets the document version for the length of a scope. The old version is saved in the
// initialiser, before the body overwrites it, and comes back even if a test returns early. It has
// to be a named local: a temporary would restore the version at once.
class DocumentVersion {
public:
    explicit DocumentVersion(double version) : m_before(LoadingDocumentVersion()) {
        LoadingDocumentVersion() = version;
    }
    ~DocumentVersion() { LoadingDocumentVersion() = m_before; }

private:
    double m_before;
};

/// Writes the value, compares the text, reads it into another property and writes that one again.
template <class Property, class Value>
void expectRoundTrip(const Value& value, const QString& text, const Value& readBack) {
    // The second property starts out empty, so what it holds later can only come from the text.
    Property property(u"Test.Value"), other(u"Test.Value");
    property.SetValue(value);
    EXPECT_EQ(written(property), "<Test.Value Value=\"" + text + "\"/>");
    EXPECT_TRUE(read(other, written(property)));
    EXPECT_EQ(other.GetValue(), readBack);
    // Writing the copy again catches anything that the comparison of values would miss.
    EXPECT_EQ(written(other), written(property));
}

TEST(LitScalarFormsTest, NumbersComeBackFromXml) {
    // The argument's type picks the property's type, which is why the calls below spell out types
    // such as std::uint8_t.
    const auto same = [](auto value, const char* text) {
        expectRoundTrip<CLitProp<decltype(value)>>(value, text, value);
    };
    same(true, "1");
    same(false, "0");
    same(std::uint8_t(255), "255");
    same(std::numeric_limits<std::int32_t>::min(), "-2147483648");
    // Unsigned numbers are written as signed ones of the same 32 bits: 4294967295 becomes -1, and
    // 2147483648 becomes -2147483648. Reading has to turn them back.
    same(std::uint32_t(4294967295u), "-1");
    same(CLitLong(-7), "-7");
    same(CLitULong(2147483648u), "-2147483648");
    // A float gets as many digits as it needs to come back exactly, without a tail such as
    // 0.100000001.
    same(0.1f, "0.1");
    same(1e-20f, "1e-20");
    same(-1234567.0f, "-1234567");
    same(100000.01f, "100000.01");
    same(7.038531e-26f, "7.038531e-26");
    // Doubles are written in another way: 0.5 is filled up to six decimals, while the next two
    // values need more and keep their digits or their exponent.
    same(0.5, "0.500000");
    same(0.1234567891, "0.1234567891");
    same(1.18e-07, "1.18e-07");
}

TEST(LitScalarFormsTest, NumbersAreReadAsFarAsTheyGo) {
    // The property is passed by value, so each case starts with a fresh one.
    const auto value = [](auto property, const char* text) {
        EXPECT_TRUE(read(property, QString("<V Value=\"%1\"/>").arg(text)));
        return property.GetValue();
    };
    EXPECT_TRUE(value(CLitProp<bool>(u"V"), "True"));
    EXPECT_FALSE(value(CLitProp<bool>(u"V"), "false"));
    // Reading skips the blank and the plus sign and stops at the first character that doesn't
    // belong to a number. An empty text gives 0, and numbers out of range end at the nearest
    // limit.
    EXPECT_EQ(value(CLitProp<std::int32_t>(u"V"), " +12abc"), 12);
    EXPECT_EQ(value(CLitProp<std::int32_t>(u"V"), ""), 0);
    EXPECT_EQ(value(CLitProp<std::int32_t>(u"V"), "99999999999999999999"), 2147483647);
    EXPECT_EQ(value(CLitProp<std::int32_t>(u"V"), "-99999999999"), std::int32_t(-2147483647 - 1));
    // A byte is limited in the same way: 300 becomes 255 and -1 becomes 0.
    EXPECT_EQ(value(CLitProp<std::uint8_t>(u"V"), "300"), 255);
    EXPECT_EQ(value(CLitProp<std::uint8_t>(u"V"), "-1"), 0);
    {
        // A document of version 6.9 follows other rules: -1 wraps round to 255, and the word
        // \"true\" isn't understood. The block ends the old version before the floats are tried.
        const QScopedValueRollback document(LoadingDocumentVersion(), 6.9);
        EXPECT_EQ(value(CLitProp<std::uint8_t>(u"V"), "-1"), 255);
        EXPECT_FALSE(value(CLitProp<bool>(u"V"), "true"));
    }
    // A comma serves as decimal point, and a unit after the number is ignored.
    EXPECT_EQ(value(CLitProp<float>(u"V"), " 1,5mm"), 1.5f);
    EXPECT_EQ(value(CLitProp<float>(u"V"), "x"), 0.0f);
    // Too large gives infinity and too small gives 0, where the integers above stop at their
    // limits.
    EXPECT_EQ(value(CLitProp<float>(u"V"), "1e999"), std::numeric_limits<float>::infinity());
    EXPECT_EQ(value(CLitProp<float>(u"V"), "1e-999"), 0.0f);
}

TEST(LitScalarFormsTest, TheUsersLocaleChangesNoFile) {
    // Copied into a string because a later call of setlocale may overwrite the text behind the
    // pointer.
    const std::string before = std::setlocale(LC_ALL, nullptr);
    const QLocale user;
    for (const char* name : {"de_DE.UTF-8", "fr_FR.UTF-8", "C"}) {
        // German and French write a decimal comma, so a conversion that follows the C or the Qt
        // locale would fail here. If a locale isn't installed, setlocale changes nothing and only
        // the Qt half is tested.
        std::setlocale(LC_ALL, name);
        QLocale::setDefault(QLocale(QString(name)));
        expectRoundTrip<CLitProp<float>>(1.5f, "1.5", 1.5f);
        expectRoundTrip<CLitProp<double>>(-1.5, "-1.500000", -1.5);
    }
    // Both locales belong to the whole process, so they are put back for the tests that follow.
    std::setlocale(LC_ALL, before.c_str());
    QLocale::setDefault(user);
}

TEST(LitScalarFormsTest, WhatIsMissingLeavesTheValue) {
    CLitProp<std::int32_t> number(u"V");
    number.SetValue(5);
    // There are two kinds of missing: without the element the read fails, and without the
    // attribute it succeeds and the number stays.
    EXPECT_FALSE(read(number, "<W Value=\"1\"/>"));
    EXPECT_TRUE(read(number, "<V/>"));
    EXPECT_EQ(number.GetValue(), 5);
    // The byte property and the text differ from the number above: an element without a value
    // resets them to 0 and to the empty text.
    CLitPropUChar byte(u"V");
    byte.SetValue(5);
    EXPECT_TRUE(read(byte, "<V/>"));
    EXPECT_EQ(byte.GetValue(), 0);
    CLitPropString text(u"V");
    text.SetValue("a");
    EXPECT_FALSE(read(text, ""));
    EXPECT_EQ(text.GetValue(), "a");
    EXPECT_TRUE(read(text, "<V/>"));
    EXPECT_EQ(text.GetValue(), "");
}

TEST(LitScalarFormsTest, WidthsOfOldDocumentsBecomeMillimetres) {
    // The factor applies to a value without a unit mark in a document of version 6: a Line.Width
    // of 2 becomes 0.7425, and a Digger.Radius of 2 becomes 594. The field marked tells whether
    // the property writes Unit=\"1\" at all. The two are independent, since ActorCurve.Width has
    // the mark and still isn't converted.
    const struct {
        const char16_t* name;
        float factor;
        bool marked = true;
    } cases[] = {{u"Line.Width", 0.37125f},
                 {u"ActorCurve.Border.Width", 0.7425f},
                 {u"Digger.Radius", 297},
                 // Of a wire: pixels then and now.
                 {u"ActorCurve.Width", 1},
                 {u"Actor.Angle", 1, false}};
    for (const auto& [name, factor, marked] : cases) {
        CLitPropNumerical<float> width(name);
        width.SetValue(2);
        const QString xml = written(width);
        EXPECT_EQ(xml.contains("Unit=\"1\""), marked);
        EXPECT_TRUE(read(width, xml));
        EXPECT_EQ(width.GetValue(), 2);
        // Taking the mark away gives the text of an old document. Actor.Angle has none, so its
        // text stays the same.
        const QString old = QString(xml).remove(" Unit=\"1\"");
        EXPECT_TRUE(read(width, old));
        EXPECT_EQ(width.GetValue(), 2) << "What a script says is no document";
        // The same text is read again, now as part of an old document. The object goes at the end
        // of each pass, so the next case begins with the usual version.
        const DocumentVersion reading(6);
        EXPECT_TRUE(read(width, old));
        EXPECT_FLOAT_EQ(width.GetValue(), 2 * factor);
    }
}

TEST(LitScalarFormsTest, TextsComeBackFromXml) {
    // These are hard for an attribute: markup, quotes, outer blanks, a character beyond 16 bits,
    // and line breaks at the end. An XML parser turns a raw tab or line break in an attribute into
    // a blank, so they have to be written in another form.
    const QString texts[] = {"",       " a<b>&\"'\t ", QString::fromUtf8("é漢🙂"),
                             "a\nb\n", "\r\n",         "\n"};
    for (const bool multiLine : {false, true})
        for (const bool encrypted : {false, true})
            for (const QString& text : texts) {
                CLitPropString property(u"V"), other(u"V");
                property.SetMultiLine(multiLine);
                other.SetMultiLine(multiLine);
                // Set on the writing property alone. The copy learns of the encryption from the
                // element, as its own text further down shows; multi-line has to be set on both.
                property.SetFlag(LIT_PROP_ENCRYPTED, encrypted);
                property.SetValue(text);
                const QString xml = written(property);
                EXPECT_TRUE(read(other, xml));
                EXPECT_EQ(other.GetValue(), text) << qPrintable(xml);
                EXPECT_EQ(written(other), xml);
                EXPECT_EQ(xml.contains("Crypted=\"1\""), encrypted);
            }
    CLitPropString lines(u"V");
    lines.SetMultiLine(true);
    lines.SetValue("a\nb");
    EXPECT_EQ(written(lines), "<V><Line Value=\"a\"/><Line Value=\"b\"/></V>");
    // The lines read replace the old ones and aren't added to them.
    EXPECT_TRUE(read(lines, "<V><Line Value=\"c\"/></V>"));
    EXPECT_EQ(lines.GetValue(), "c");
}

TEST(LitScalarFormsTest, TextsOfOldDocuments) {
    CLitPropString text(u"V");
    text.SetMultiLine(true);
    const QString section = QString::fromUtf8("<V Value=\"a§b\"/>");
    // At versions 0 and 6.3 the section sign stands for a line break; at 6.4, and at -1, it is an
    // ordinary character.
    const struct {
        double version;
        const char* expected;
    } cases[] = {{-1, "a§b"}, {0, "a\nb"}, {6.3, "a\nb"}, {6.4, "a§b"}};
    for (const auto& [version, expected] : cases) {
        const DocumentVersion reading(version);
        EXPECT_TRUE(read(text, section));
        EXPECT_EQ(text.GetValue(), QString::fromUtf8(expected)) << version;
    }
    // One scrambled byte a character, up to 6.7.
    const QString stored = CryptString("ab");
    // Decoded, \"ab\" has two bytes for each character, four in all. Bytes 0 and 2 are the lower
    // ones, and the narrow form consists of just these.
    const QByteArray wide = QByteArray::fromBase64(stored.toLatin1());
    const QString narrow = QString::fromLatin1((wide.left(1) + wide.mid(2, 1)).toBase64());
    // Version 0 takes the wide form like 6.7, so a test for anything below 6.7 would be wrong for
    // it.
    for (const auto& [version, form] : {std::pair{6.5, narrow}, {6.7, stored}, {0.0, stored}}) {
        const DocumentVersion reading(version);
        EXPECT_TRUE(read(text, "<V Crypted=\"1\" Value=\"" + form + "\"/>"));
        EXPECT_EQ(text.GetValue(), "ab") << version;
    }
}

TEST(LitScalarFormsTest, ProtectedTextsOfOldDocumentsAreInTheCodePageOfTheUsersLanguage) {
    const QLocale user;
    // Restores the locale however the test ends.
    const auto restore = qScopeGuard([&] { QLocale::setDefault(user); });
    // The bytes are the expected text in the Windows code page of the language. The Japanese word
    // takes six bytes for three characters. The Polish literal is split because the c after the
    // escape would be read as another hex digit.
    const struct {
        QLocale::Language language;
        QByteArray bytes;
        const char* expected;
    } cases[] = {{QLocale::Russian, "\xCD\xE0\xF1\xEE\xF1", "Насос"},
                 {QLocale::Polish,
                  "\xA3\xB9"
                  "cznik",
                  "Łącznik"},
                 {QLocale::Japanese, "\x83\x7C\x83\x93\x83\x76", "ポンプ"},
                 {QLocale::German, "Geh\xE4use", "Gehäuse"}};
    const DocumentVersion reading(6.5);
    for (const auto& [language, bytes, expected] : cases) {
        // The default locale is what selects the code page, so it has to be set before the text is
        // read.
        QLocale::setDefault(language);
        // Each byte is scrambled as the lower one of a character.
        const QByteArray wide =
            QByteArray::fromBase64(CryptString(QString::fromLatin1(bytes)).toLatin1());
        // Keeps bytes 0, 2, 4 and so on, the lower halves, which gives the narrow form that
        // version 6.5 expects.
        QByteArray narrow;
        for (qsizetype i = 0; i < wide.size(); i += 2)
            narrow += wide[i];
        CLitPropString text(u"V");
        EXPECT_TRUE(read(text, "<V Crypted=\"1\" Value=\"" +
                                   QString::fromLatin1(narrow.toBase64()) + "\"/>"));
        EXPECT_EQ(text.GetValue(), QString::fromUtf8(expected));
    }
}

TEST(LitScalarFormsTest, ATextReadsItsOwnElementOnDemand) {
    CLitPropString text(u"V");
    text.SetFlag(LIT_PROP_OWN_ELEMENT, true);
    platform::XmlDocument document;
    ASSERT_TRUE(document.parse(QString("<Any Value=\"a\"><V Value=\"b\"/></Any>")));
    EXPECT_TRUE(text.ReadXml(document.documentElement()));
    // With the flag set, the element passed in is the text's own, whatever its name. Looking for a
    // child named V would have given \"b\".
    EXPECT_EQ(text.GetValue(), "a");
}

TEST(LitScalarFormsTest, Dates) {
    CLitProp<QDateTime> date(u"V"), other(u"V");
    // An hour that many time zones skip.
    date.SetValue(QDateTime(QDate(2024, 3, 31), QTime(2, 30, 5), Qt::UTC));
    const QString xml = written(date);
    EXPECT_EQ(xml, "<V Year=\"2024\" Month=\"3\" Day=\"31\" Hour=\"2\" Min=\"30\" Sec=\"5\"/>");
    EXPECT_TRUE(read(other, xml));
    EXPECT_TRUE(LitValueForm<QDateTime>::IsEqual(date.GetValue(), other.GetValue()));
    other.SetValue(QDateTime());
    // An invalid date is written with the year -1, and reading it succeeds and gives an invalid
    // date again.
    EXPECT_TRUE(written(other).contains("Year=\"-1\""));
    EXPECT_TRUE(read(date, written(other)));
    EXPECT_FALSE(date.GetValue().isValid());
    // 2023 is no leap year, so this day doesn't exist and the read fails.
    EXPECT_FALSE(read(date, "<V Year=\"2023\" Month=\"2\" Day=\"29\"/>"));
}

class LitRegistryFormsTest : public ::testing::Test {
protected:
    ~LitRegistryFormsTest() override { m_key.remove(); }

    // Within the fixture this hides the function of the same name above, so the registry tests
    // come here. It saves, compares the stored form, loads, deletes and tries to load again.
    template <class Property, class Value>
    void expectRoundTrip(const Value& value, const platform::RegistryValue& stored,
                         const Value& readBack) {
        Property property(u"Test.Value"), other(u"Test.Value");
        property.SetValue(value);
        property.SaveToRegistry(m_key);
        EXPECT_EQ(m_key.value("Test.Value"), stored);
        EXPECT_TRUE(other.LoadFromRegistry(m_key));
        EXPECT_EQ(other.GetValue(), readBack);
        EXPECT_TRUE(other.DeleteRegistryValue(m_key));
        EXPECT_FALSE(other.LoadFromRegistry(m_key));
        // The failed load after the deletion leaves the value as it was.
        EXPECT_EQ(other.GetValue(), readBack);
    }

    const platform::RegistryKey m_key = platform::RegistryKey::currentUser().subkey(
        QString("Registry forms test %1").arg(getpid()));
};

TEST_F(LitRegistryFormsTest, ValuesComeBackFromTheRegistry) {
    // The second argument shows the kind of storage: flags and unsigned numbers are stored as
    // numbers, while signed ones, reals, texts and dates are stored as text.
    const auto same = [this](auto value, const platform::RegistryValue& stored) {
        expectRoundTrip<CLitProp<decltype(value)>>(value, stored, value);
    };
    same(true, 1u);
    same(std::uint8_t(200), 200u);
    same(std::uint32_t(4294967295u), 4294967295u);
    same(CLitULong(7), 7u);
    same(std::int32_t(-5), QString("-5"));
    same(CLitLong(-5), QString("-5"));
    same(0.25f, QString("0.25"));
    same(QString("a\nb=c"), QString("a\nb=c"));
    same(QString(), QString());
    same(0.123456789, QString("0.123456789"));
    const QDateTime date(QDate(2024, 3, 1), QTime(12, 0, 9), Qt::UTC);
    same(date, QString("2024-03-01-12-00-09"));
}

TEST_F(LitRegistryFormsTest, ValuesOfAnotherKind) {
    CLitProp<bool> flag(u"V");
    // Any number but 0 is true for a flag. The signed property accepts this number as well, though
    // it stores its own values as text.
    m_key.setValue("V", 7u);
    EXPECT_TRUE(flag.LoadFromRegistry(m_key));
    EXPECT_TRUE(flag.GetValue());
    CLitProp<std::int32_t> number(u"V");
    EXPECT_TRUE(number.LoadFromRegistry(m_key));
    // The flag doesn't accept text, not even \"0\": the load fails and the flag stays true.
    m_key.setValue("V", QString("0"));
    EXPECT_FALSE(flag.LoadFromRegistry(m_key));
    EXPECT_TRUE(flag.GetValue());
    CLitProp<float> real(u"V");
    real.SetValue(3);
    // An empty text is a valid string but no number, so the load fails and the 3 stays.
    m_key.setValue("V", QString());
    EXPECT_FALSE(real.LoadFromRegistry(m_key));
    EXPECT_EQ(real.GetValue(), 3);
}

} // namespace

/*
 * Checks how colours, links, units, fonts and vectors are written to XML and the registry and read
 * back. The XML tests use writtenValue and readInto, which wrap a value in a property inside an
 * element R. Since readInto begins with a value of the caller's choice, it shows which parts a
 * missing attribute keeps and which it resets. The registry tests share a fixture whose key is
 * removed after each test.
 */
#include "Fennix/forms/LitColorForm.h"
#include "Fennix/forms/LitLinkForm.h"
#include "Fennix/forms/LitLogFontForm.h"
#include "Fennix/forms/LitReadingState.h"
#include "Fennix/forms/LitUnitForm.h"
#include "Fennix/forms/LitVectorForm.h"
#include "Fennix/property/LitProp.h"
#include "platform/Registry.h"
#include "platform/Xml.h"

#include <gtest/gtest.h>

#include <QScopedValueRollback>

#include <unistd.h>

namespace {

template <class T>
QString writtenValue(const T& value, QStringView name = u"V") {
    CLitProp<T> property(name);
    property.SetValue(value);
    platform::XmlDocument document;
    property.WriteXml(document.root().appendElement("R"));
    // Cuts off the three characters of the opening R tag and the four of the closing one, leaving
    // the property's own element.
    return document.toText().mid(3).chopped(4);
}

/// What the value becomes when it reads `<R>xml</R>`.
template <class T>
T readInto(const T& value, const QString& xml, QStringView name = u"V") {
    CLitProp<T> property(name);
    property.SetValue(value);
    platform::XmlDocument document;
    // Expectations don't stop the helper, so after a failure it still returns whatever the
    // property holds.
    EXPECT_TRUE(document.parse("<R>" + xml + "</R>"));
    EXPECT_TRUE(property.ReadXml(document.documentElement()));
    return property.GetValue();
}

TEST(LitCompoundFormsTest, Colours) {
    const CLitColor color(10, 20, 30, 128);
    EXPECT_EQ(writtenValue(color), "<V R=\"10\" G=\"20\" B=\"30\"/>");
    // Alpha isn't written. The reader keeps its own: 255 from the default colour here, and 128 in
    // the next case, where 300 is also cut to 255 and the missing G and B stay.
    EXPECT_EQ(readInto(CLitColor(), writtenValue(color)), CLitColor(10, 20, 30, 255));
    EXPECT_EQ(readInto(color, "<V R=\"300\"/>"), CLitColor(255, 20, 30, 128));
    CLitColor none;
    none.m_bDefined = false;
    EXPECT_TRUE(writtenValue(none).endsWith("Defined=\"0\"/>"));
    EXPECT_FALSE(readInto(color, writtenValue(none)).m_bDefined);
    // The word \"no\" doesn't count as 0 here: the colour comes out defined.
    EXPECT_TRUE(readInto(none, "<V Defined=\"no\"/>").m_bDefined);
}

TEST(LitCompoundFormsTest, Links) {
    CLitLink link("view://A & B", false);
    EXPECT_EQ(writtenValue(link),
              "<V Value=\"view://A &amp; B\" AutoLink=\"0\" ResourcePack=\"1\"/>");
    EXPECT_EQ(readInto(CLitLink(), writtenValue(link)), link);
    // Attributes that are missing switch both flags off.
    const CLitLink bare = readInto(CLitLink(), "<V Value=\"a\"/>");
    EXPECT_FALSE(bare.m_bAutoLink || bare.m_bResourcePack);
}

TEST(LitCompoundFormsTest, Units) {
    const CLitUnit unit(CLitUnit::LIT_UNIT_LENGTH, CLitUnit::LIT_UNIT_INCH, 3, ',',
                        CLitUnit::LIT_UNIT_LONG_NAME, CLitUnit::LIT_UNIT_METER);
    // Enumerators are written as their numbers, and the separator as its character code: 44 is the
    // comma.
    EXPECT_EQ(writtenValue(unit), "<V Type=\"0\" Range=\"5\" Precision=\"3\" Separator=\"44\" "
                                  "ShowName=\"1\" RangeLitToSI=\"4\"/>");
    const CLitUnit again = readInto(CLitUnit(), writtenValue(unit));
    EXPECT_EQ(again, unit);
    EXPECT_EQ(again.GetFactor(), unit.GetFactor());
    // A missing RangeLitToSI is read as 1, not kept at the metre that the unit had.
    EXPECT_EQ(readInto(unit, "<V/>").GetRangeLitToSI(), 1);
    // A separator that is missing or 0 still formats with a point.
    for (const char* separator : {"", "Separator=\"0\""})
        EXPECT_EQ(
            readInto(unit, QStringLiteral("<V Range=\"1\" Precision=\"2\" %1/>").arg(separator))
                .FormatValue(12.34, true),
            "12.34 mm");
}

TEST(LitCompoundFormsTest, Fonts) {
    LitLogFont font;
    font.height = -13;
    font.weight = 700;
    font.italic = 1;
    font.charSet = 238;
    font.faceName = "Arial";
    const QString xml = writtenValue(CLitLogFont(font));
    EXPECT_TRUE(xml.startsWith("<V CharSet=\"238\" ClipPrecision=\"0\" Escapement=\"0\" "
                               "FaceName=\"Arial\" Height=\"-13\" Italic=\"1\""));
    EXPECT_EQ(readInto(CLitLogFont(), xml), CLitLogFont(font));
    const LitLogFont bare =
        readInto(CLitLogFont(font), "<V Height=\"5\" FaceName=\"" + QString(40, 'x') + "\"/>")
            .m_Font;
    // A missing weight becomes 0 instead of keeping 700, and the name of 40 letters is cut to 31.
    EXPECT_EQ(bare.weight, 0);
    EXPECT_EQ(bare.faceName, QString(31, 'x'));
}

TEST(LitCompoundFormsTest, Vectors) {
    const sglVec3f vector{0.5f, 0.5f, 1};
    EXPECT_EQ(writtenValue(vector), "<V X=\"0.5\" Y=\"0.5\" Z=\"1\"/>");
    // A decimal comma is accepted, and the missing X and Z keep their values.
    EXPECT_EQ(readInto(vector, "<V Y=\"2,5\"/>"), (sglVec3f{0.5f, 2.5f, 1}));

    // The property's name matters: a position under this name is written with a unit mark.
    const QStringView position = u"Digger.Position";
    const QString xml = writtenValue(vector, position);
    EXPECT_EQ(readInto(sglVec3f(), xml, position), vector);
    const QString bare = QString(xml).remove(" Unit=\"1\"");
    EXPECT_EQ(readInto(sglVec3f(), bare, position), vector);
    const QScopedValueRollback document(LoadingDocumentVersion(), 6.9);
    // Without the mark, a document of version 6.9 holds fractions of a sheet of 297 by 210: 0.5
    // becomes 148.5 and 105, while z stays 1.
    EXPECT_EQ(readInto(sglVec3f(), bare, position), (sglVec3f{148.5f, 105, 1}));
}

class LitCompoundRegistryTest : public ::testing::Test {
protected:
    ~LitCompoundRegistryTest() override { m_key.remove(); }

    template <class T>
    bool load(T& value) {
        CLitProp<T> property(u"V");
        property.SetValue(value);
        const bool loaded = property.LoadFromRegistry(m_key);
        // Copied back even when loading fails, so that a test can see what a partial load has
        // changed.
        value = property.GetValue();
        return loaded;
    }
    template <class T>
    void save(const T& value) {
        CLitProp<T> property(u"V");
        property.SetValue(value);
        property.SaveToRegistry(m_key);
    }

    // The process id keeps test runs that go on at the same time out of each other's key.
    const platform::RegistryKey m_key = platform::RegistryKey::currentUser().subkey(
        QString("Compound forms test %1").arg(getpid()));
};

TEST_F(LitCompoundRegistryTest, ColoursKeepTheirAlpha) {
    save(CLitColor(255, 128, 0, 50));
    // Red is in the lowest byte: 255 + 128 * 256 + 0 * 65536 = 33023. Alpha has no place in the
    // number, so the loading colour keeps its 200 below.
    EXPECT_EQ(m_key.number("V"), 33023u);
    CLitColor color(1, 2, 3, 200);
    EXPECT_TRUE(load(color));
    EXPECT_EQ(color, CLitColor(255, 128, 0, 200));
}

TEST_F(LitCompoundRegistryTest, LinksAndUnitsHaveNamesOfTheirOwn) {
    CLitLink link;
    CLitUnit angle(CLitUnit::LIT_UNIT_ANGLE, 1, 2, ',', 0, 1);
    EXPECT_TRUE(load(link) && load(angle)); // a key that isn't there
    CLitLink saved(QString(200, 'x'), true);
    saved.m_bResourcePack = false;
    save(saved);
    link.m_bAutoLink = false;
    EXPECT_TRUE(load(link));
    EXPECT_EQ(link.m_strValue, saved.m_strValue);
    // AutoLink was stored and comes back as true. The saved false of ResourcePack doesn't come
    // back, and the link keeps its own true.
    EXPECT_TRUE(link.m_bAutoLink && link.m_bResourcePack);

    save(angle);
    save(CLitUnit(CLitUnit::LIT_UNIT_LENGTH, 5, 1, '.', 1, 1));
    save(CLitUnit(CLitUnit::LIT_UNIT_TIME, 1, 1, '.', 1, 1));
    // The value's name is built from the kind of unit, not from the property's name V. It must
    // match the stored spelling letter for letter.
    EXPECT_EQ(m_key.number("Unit.Lenght.Range"), 5u);
    EXPECT_EQ(m_key.valueNames().size(), 12);
    m_key.removeValue("Unit.Angle.Precision");
    CLitUnit other(CLitUnit::LIT_UNIT_ANGLE, 0, 7, '.', 2, 0);
    // One missing value makes the load report failure, yet the others are still taken over: the
    // precision stays 7 while range, separator and the rest come from the saved angle.
    EXPECT_FALSE(load(other));
    EXPECT_EQ(other, CLitUnit(CLitUnit::LIT_UNIT_ANGLE, 1, 7, ',', 0, 1));
    CLitProp<CLitUnit> property(u"V");
    EXPECT_FALSE(property.DeleteRegistryValue(m_key));
}

} // namespace

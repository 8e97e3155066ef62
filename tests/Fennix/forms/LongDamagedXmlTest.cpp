/*
 * Damages the bytes of a well-formed property document at random, 50000 times over, and feeds
 * whatever still parses back to the same property set and definition. After each such read the set
 * is written into a new document, which must parse again. Neither object is reset between rounds,
 * so a round starts from what the earlier damage left in them.
 */
#include "Fennix/meta/LitMetaPropertyDef.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropDateTime.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/property/LitPropUnit.h"
#include "Fennix/property/LitPropVect.h"
#include "platform/Xml.h"

#include <gtest/gtest.h>

#include <random>

namespace {

/// Whatever happens to a file, reading it ends, and what was read can be written and read again.
TEST(LongDamagedXmlTest, PropertySetsReadAnything) {
    const auto text = LitMake<CLitPropString>(u"Damaged.Text");
    text->SetMultiLine(true);
    text->SetFlag(LIT_PROP_ENCRYPTED, true);
    text->SetValue("one\ntwo");
    const auto date = LitMake<CLitProp<QDateTime>>(u"Damaged.Date");
    date->SetValue(QDateTime(QDate(2024, 2, 29), QTime(1, 2, 3), Qt::UTC));
    const auto definition = LitMake<CLitMetaPropertyDef>(u"Damaged.Definition");
    definition->SetType("float");
    definition->SetEntry("a", {"First", {{"ENU", "First"}}});

    CLitPropertySet set;
    set.AddRef();
    for (const LitRef<CLitProperty>& property : std::initializer_list<LitRef<CLitProperty>>{
             text, date, LitMake<CLitPropNumerical<float>>(u"Line.Width"),
             LitMake<CLitPropNumerical<double>>(u"Damaged.Double"),
             LitMake<CLitPropNumerical<std::int32_t>>(u"Damaged.Int"),
             LitMake<CLitPropColor>(u"Damaged.Color"), LitMake<CLitProp<CLitUnit>>(u"Damaged.Unit"),
             LitMake<CLitPropVect>(u"Digger.Position")})
        EXPECT_TRUE(set.AddProperty(property));
    const platform::XmlDocument whole;
    const auto root = whole.root().appendElement("Set");
    set.WriteXml(root);
    definition->WriteXml(root);
    const QByteArray good = whole.toUtf8();

    // The fixed seed makes each run damage the same bytes, so a failing round can be repeated.
    std::mt19937 random(1);
    int readable = 0;
    for (int round = 0; round < 50000; ++round) {
        QByteArray bytes = good;
        for (unsigned change = random() % 4 + 1; change > 0; --change) {
            const qsizetype at = qsizetype(random() % std::size_t(bytes.size()));
            // One change in three cuts out 0 to 19 bytes, fewer near the end; the others overwrite
            // a single byte.
            if (random() % 3 == 0)
                bytes.remove(at, qsizetype(random() % 20));
            else
                bytes[at] = char(random());
            // A cut can take all that is left, and the next change would then compute a remainder
            // by zero.
            if (bytes.isEmpty()) bytes = " ";
        }
        platform::XmlDocument document;
        if (!document.parse(bytes)) continue;
        ++readable;
        set.ReadXml(document.documentElement());
        definition->ReadXml(document.documentElement().child("Meta"));
        const platform::XmlDocument again;
        set.WriteXml(again.root().appendElement("Set"));
        EXPECT_TRUE(platform::XmlDocument().parse(again.toUtf8()));
    }
    // Without this the test would also pass if hardly any damaged text got past the parser.
    EXPECT_GT(readable, 1000);
}

} // namespace

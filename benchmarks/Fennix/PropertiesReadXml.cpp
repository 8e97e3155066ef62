/*
 * Compares reading property sets from XML with a floor, which is pugixml parsing the same bytes
 * and doing nothing with them. The XML is made from one run of sets, and the sets read into are
 * built with the same property names but values shifted by one set. Preparation happens before the
 * two lambdas are returned, so neither contains it.
 */
#include "benchmarks/support/Bench.h"

#include "Fennix/forms/LitColorForm.h"
#include "Fennix/forms/LitVectorForm.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "platform/Xml.h"

#include <pugixml.hpp>

#include <cstdio>
#include <cstdlib>

namespace {

constexpr int setCount = 2000;
constexpr int propertyCount = 50;

template <class Property, class Value>
LitRef<CLitProperty> make(int number, const Value& value) {
    // The name depends on the number alone, 17 giving Bench.Group3.Value17, so properties of
    // different sets match by name.
    const auto property =
        LitMake<Property>(QString("Bench.Group%1.Value%2").arg(number % 7).arg(number));
    property->SetValue(value);
    return property;
}

/// Ten kinds in turn, with values that differ from set to set.
LitRef<CLitProperty> makeProperty(int set, int number) {
    // Unique for each pair, as number stays below propertyCount: set 2 and number 13 give 113.
    const int value = set * propertyCount + number;
    switch (number % 10) {
    case 0:
        return make<CLitProp<bool>>(number, value % 3 == 0);
    case 1:
        return make<CLitPropNumerical<std::int32_t>>(number, value - 5000);
    case 2:
        return make<CLitPropNumerical<std::uint32_t>>(number, std::uint32_t(value % 12));
    case 3:
        return make<CLitPropNumerical<float>>(number, float(value) / 7);
    case 4:
        return make<CLitPropNumerical<double>>(number, value / 11.0);
    case 5:
        return make<CLitPropString>(number, QString("Part number %1").arg(value));
    case 6:
        return make<CLitProp<CLitColor>>(
            number, CLitColor(std::uint8_t(value), std::uint8_t(set), std::uint8_t(number)));
    case 7:
        return make<CLitProp<sglVec3f>>(number, sglVec3f{float(set), value * 0.5f, 0.25f});
    case 8:
        // Uses only the number, so this kind has the same value in each set.
        return make<CLitPropNumerical<float>>(number, float(number));
    default:
        return make<CLitPropUChar>(number, std::uint8_t(value));
    }
}

std::vector<LitRef<CLitPropertySet>> makeSets(int firstSet) {
    std::vector<LitRef<CLitPropertySet>> sets;
    for (int i = 0; i < setCount; ++i) {
        sets.push_back(LitMake<CLitPropertySet>());
        for (int number = 0; number < propertyCount; ++number)
            sets.back()->AddProperty(makeProperty(firstSet + i, number));
    }
    return sets;
}

bench::Comparison readXml() {
    const platform::XmlDocument document;
    const platform::XmlElement root = document.root().appendElement("Sets");
    for (const auto& set : makeSets(0))
        set->WriteXml(root.appendElement("Set"));
    const QByteArray bytes = document.toUtf8();

    // Set i here has the values of set i + 1 in the XML, so the first pass has values to change.
    const auto sets = makeSets(1);
    // The lambdas keep their own copies, as they outlive these locals. Copying sets copies
    // references, so repeated runs read into the same objects.
    return {.work =
                [bytes, sets] {
                    platform::XmlDocument read;
                    if (!read.parse(bytes)) std::abort();
                    // Advances in step with the elements without a check; both sides have setCount
                    // entries in the same order.
                    auto set = sets.begin();
                    for (const platform::XmlElement& element : read.documentElement())
                        (*set++)->ReadXml(element);
                },
            .floor =
                [bytes] {
                    pugi::xml_document read;
                    if (!read.load_buffer(bytes.constData(), std::size_t(bytes.size())))
                        std::abort();
                }};
}

const bench::Benchmark registered("properties.readxml", 4, readXml);

} // namespace

/*
 * Checks the operators that filters are built from. An operator is created by type name, or for a
 * property and a kind, gets a tested and a reference operand, reports whether it is complete and
 * then gives a result. Three tests feed tables of operands and expected results to one helper; the
 * others cover operands that do not fit and the range of operators. Case sensitivity is a global
 * switch, so a test that sets it has to put it back.
 */
#include "engine/selection/filters/LitOperator.h"

#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropDateTime.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropLogFont.h"
#include "Fennix/property/LitPropString.h"

#include <QScopedValueRollback>
#include <QTemporaryFile>

#include <gtest/gtest.h>

#include <cmath>
#include <set>

namespace {

// Sets a value even when the caller gives none, so a default operand differs from a property
// without a value. Property cannot be deduced from its ValueType, so callers have to name it.
template <class Property>
LitRef<CLitProperty> Operand(const typename Property::ValueType& value = {}) {
    const auto property = LitMake<Property>(u"Test.Operand");
    property->SetValue(value);
    return property;
}

struct OperatorCase {
    const char* m_type;
    // Null where the operator gets no such operand; it still has to report itself complete.
    LitRef<CLitProperty> m_tested;
    LitRef<CLitProperty> m_reference;
    bool m_bPasses;
};

void CheckOperators(std::initializer_list<OperatorCase> cases) {
    int row = 0;
    for (const OperatorCase& test : cases) {
        // Adds the row to the message of a failure. A failed ASSERT leaves the helper, so the rows
        // after it are not run.
        SCOPED_TRACE(testing::Message() << "row " << row++ << ", " << test.m_type);
        const auto operation = CLitOperator::CreateByType(QString(test.m_type));
        ASSERT_TRUE(operation);
        operation->SetOperand(CLitOperator::LIT_REFERENCE, test.m_reference);
        operation->SetOperand(CLitOperator::LIT_TESTED, test.m_tested);
        ASSERT_TRUE(operation->IsComplete());
        // Tests a clone, so the operands have to survive the copy as well.
        EXPECT_EQ(LitClone(*operation)->Test(), test.m_bPasses);
    }
}

TEST(LitOperatorTest, texts_are_compared_without_case_unless_asked) {
    // A function pointer has no default arguments, so each call passes a value.
    const auto text = Operand<CLitPropString>;
    // Under this id the sections between the dots are compared one by one: 3.10 comes after 3.9,
    // where the decimal number 3.10 would come before.
    const auto item = [](const char* value) -> LitRef<CLitProperty> {
        const auto property = LitMake<CLitPropString>(u"Actor.BomId");
        property->SetValue(value);
        return property;
    };
    // Order goes by value where both texts are numbers, with comma or point as decimal mark and a
    // unit allowed: 950 kg is below 1.000,5kg, read as 1000.5. Dates and 12E5-001 are not taken
    // for one number, and M20 sorts before M3 by characters. StringEqual keeps to the text, so 07
    // differs from 7. An empty text is not below 3. Full-width letters equal plain ones except for
    // StringStrictEqual. A joker pattern has to cover the whole text, and its dot fits the x in
    // mx2. A broken regular expression matches nothing, not even itself.
    CheckOperators({
        {"StringSup", text("3"), text("20"), false},
        {"StringInf", text("2.25"), text("2.5"), true},
        {"StringSup", text("10,5"), text("2,5"), true},
        {"StringSup", text("1.250,50"), text("100"), true},
        {"StringEqual", text("07"), text("7"), false},
        {"StringSup", text("12.5 kg"), text("9"), true},
        {"StringSup", text("950 kg"), text("1.000,5kg"), false},
        {"StringInfEqual", text("12,5 kg"), text("12.5"), true},
        {"StringInf", text("2024-05-31"), text("2024-11-01"), true},
        {"StringInf", text("12E5-001"), text("13"), true},
        {"StringSup", text("1.2e3 kg"), text("13"), true},
        {"StringInf", text("M20"), text("M3"), true},
        {"StringInf", text(""), text("3"), false},
        {"StringSupEqual", item("3.10"), item("3.9"), true},
        {"StringInf", item("3"), item("3.1"), true},
        {"StringSup", item("10A"), item("9"), true},
        {"StringSup", item("10A"), item("10"), true},
        {"StringEqual", text("Bolt"), text("BOLT"), true},
        {"StringStrictEqual", text("Bolt"), text("BOLT"), false},
        {"StringStrictDiff", text("Bolt"), text("BOLT"), true},
        {"StringSup", text("C"), text("b"), true},
        {"StringSup", text("B"), text("b"), false},
        {"StringInfEqual", text("b"), text("Ba"), true},
        {"StringContain", text("Hex BOLT M6"), text("bolt"), true},
        {"StringContain", text(""), text(""), true},
        // As input methods type them, in old lists, and from file names of other systems.
        {"StringContain", text("Bolt M12"), text("ｍ１２"), true},
        {"StringEqual", text("ﾎﾟﾝﾌﾟ"), text("ポンプ"), true},
        {"StringEqual", text("Pie\u0300ce"), text("Pièce"), true},
        {"StringSup", text("１０"), text("9"), true},
        {"StringStrictEqual", text("M12"), text("Ｍ１２"), false},
        {"StringJokerMatch", text("M12"), text("m*2"), true},
        {"StringJokerMatch", text("m12x"), text("m*2"), false},
        {"StringJokerMatch", text("M12"), text("ｍ＊"), true},
        {"StringJokerMatch", text("mx2"), text("m.2"), true},
        {"StringJokerMatch", text(""), text("*"), true},
        {"StringJokerMatch", text("a"), text(""), false},
        {"StringMatch", text("BOLT"), text("^b\\D+$"), true},
        {"StringMatch", text("b12"), text("^b\\D+$"), false},
        {"StringMatch", text("("), text("("), false},
        {"LinkEqual", Operand<CLitProp<CLitLink>>(CLitLink("a", true)),
         Operand<CLitProp<CLitLink>>(CLitLink("A", false)), true},
    });
    // Restores the global on leaving the scope, even after a failure, so later tests are not
    // affected. While it is set, StringEqual, StringContain and StringMatch mind case too.
    const QScopedValueRollback matchCase(g_bFilterCaseSensitive, true);
    CheckOperators({
        {"StringEqual", text("Bolt"), text("BOLT"), false},
        {"StringContain", text("Hex BOLT"), text("bolt"), false},
        {"StringMatch", text("BOLT"), text("b"), false},
    });
}

TEST(LitOperatorTest, numbers_colours_and_dates) {
    const auto real = Operand<CLitPropNumerical<float>>;
    const auto precise = Operand<CLitPropNumerical<double>>;
    // Under this id small floats stay apart: 2e-6 is above 1e-6, although under Test.Operand even
    // 1e-5 equals 0.
    const auto entered = [](float value) -> LitRef<CLitProperty> {
        const auto property = LitMake<CLitPropNumerical<float>>(u"Meta.Gap");
        property->SetValue(value);
        return property;
    };
    const auto whole = Operand<CLitPropNumerical<std::int32_t>>;
    const auto count = Operand<CLitPropNumerical<std::uint32_t>>;
    const auto color = Operand<CLitPropColor>;
    const auto time = Operand<CLitProp<QDateTime>>;
    const QDateTime morning({1899, 12, 29}, {6, 0}), evening({1899, 12, 29}, {18, 0});
    // Floats under Test.Operand count as equal up to about 1e-5 apart, and the ordering operators
    // follow: 1.000005 is not above 1, while 0.99998 is below it. Doubles have such a margin near
    // 1, but near 0 they tell 2e-6 from 0. NaN equals nothing, so FloatInfEqual fails and
    // FloatDiff passes. 0xffffffff has to stay unsigned, as 0 would be above -1. ColorEqual
    // ignores the fourth component. Two empty times are equal, but an empty one is not earlier
    // than a real one.
    CheckOperators({
        {"IntSup", whole(0), whole(-1), true},
        {"UIntSup", count(0), count(0xffffffff), false},
        {"FloatEqual", real(1e-5f), real(0), true},
        {"FloatEqual", real(2e-5f), real(0), false},
        {"DoubleEqual", precise(1.000009), precise(1), true},
        {"DoubleEqual", precise(2e-6), precise(0), false},
        {"DoubleSup", precise(2e-6), precise(1e-6), true},
        {"FloatSup", entered(2e-6f), entered(1e-6f), true},
        {"FloatSup", real(1.000005f), real(1), false},
        {"FloatSupEqual", real(0.999995f), real(1), true},
        {"FloatInf", real(0.99998f), real(1), true},
        {"FloatInfEqual", real(NAN), real(1), false},
        {"FloatDiff", real(NAN), real(1), true},
        {"ColorEqual", color({1, 2, 3, 4}), color({1, 2, 3, 5}), true},
        {"ColorDiff", color({1, 2, 3}), color({1, 2, 4}), true},
        {"TimeSup", time(evening), time(morning), true},
        {"TimeInfEqual", time({}), time({}), true},
        {"TimeInf", time({}), time(morning), false},
        {"PropertyFound", nullptr, real(0), false},
    });
}

TEST(LitOperatorTest, an_empty_path_neither_exists_nor_is_missing) {
    QTemporaryFile file;
    // Opening creates the file on disk and settles the name that fileName returns.
    ASSERT_TRUE(file.open());
    const auto path = Operand<CLitPropPath>;
    // A folder does not count as an existing file. The empty path fails both operators, so neither
    // is the plain negation of the other.
    CheckOperators({
        {"PathExist", path(file.fileName()), nullptr, true},
        {"PathExist", path("/"), nullptr, false},
        {"PathExist", path(""), nullptr, false},
        {"PathNotExist", path(""), nullptr, false},
        {"PathNotExist", path(file.fileName() + "x"), nullptr, true},
    });
}

// A file may pair any operator with any property.
TEST(LitOperatorTest, operands_of_another_type_or_without_a_value_leave_it_incomplete) {
    const auto operation = CLitOperator::CreateByType(u"stringequal");
    operation->SetOperand(CLitOperator::LIT_REFERENCE, Operand<CLitPropString>());
    operation->SetOperand(CLitOperator::LIT_TESTED, Operand<CLitPropColor>());
    EXPECT_FALSE(operation->IsComplete());
    // Made without SetValue, so it has no value, unlike the empty text from Operand.
    operation->SetOperand(CLitOperator::LIT_TESTED, LitMake<CLitPropString>(u"Test.Operand"));
    EXPECT_FALSE(operation->IsComplete());
    EXPECT_FALSE(operation->SetOperand(2, Operand<CLitPropString>()));
}

TEST(LitOperatorTest, every_operator_made_for_a_property_is_found_again_by_its_type) {
    const LitRef<CLitProperty> properties[] = {Operand<CLitPropEnum>(),
                                               Operand<CLitPropNumerical<CLitLong>>(),
                                               Operand<CLitPropNumerical<CLitULong>>(),
                                               Operand<CLitPropNumerical<std::int32_t>>(),
                                               Operand<CLitPropNumerical<std::uint32_t>>(),
                                               Operand<CLitPropUChar>(),
                                               Operand<CLitPropNumerical<float>>(),
                                               Operand<CLitPropNumerical<double>>(),
                                               Operand<CLitPropColor>(),
                                               Operand<CLitPropLogFont>(),
                                               Operand<CLitPropPath>(),
                                               Operand<CLitProp<CLitLink>>(),
                                               Operand<CLitProp<bool>>(),
                                               Operand<CLitProp<QDateTime>>()};
    std::set<QString> types;
    for (const LitRef<CLitProperty>& property : properties)
        for (int kind = -1; kind < 40; ++kind) {
            // Kinds that do not suit the property give null and are skipped.
            const auto made = CLitOperator::CreateForProperty(property.get(), kind);
            if (!made) continue;
            const auto found = CLitOperator::CreateByType(made->GetTypeName().toUpper());
            ASSERT_TRUE(found);
            EXPECT_EQ(found->GetTypeName(), made->GetTypeName());
            // One property serves as both operands: an operator has to accept the type it was made
            // for.
            found->SetOperand(CLitOperator::LIT_REFERENCE, property);
            found->SetOperand(CLitOperator::LIT_TESTED, property);
            EXPECT_TRUE(found->IsComplete()) << made->GetTypeName().toStdString();
            types.insert(made->GetTypeName());
        }
    // A type made for several properties counts once in the set. Another operator type for one of
    // these properties changes this number.
    EXPECT_EQ(types.size(), 82u);
    EXPECT_FALSE(CLitOperator::CreateForProperty(properties[0].get(), LIT_OPERATOR_SUP));
    EXPECT_FALSE(
        CLitOperator::CreateForProperty(Operand<CLitPropString>().get(), LIT_OPERATOR_EXIST));
    for (const char* unknown : {"", "LinkJokerMatch", "EnumSup", "StringExist", "Equal"})
        EXPECT_FALSE(CLitOperator::CreateByType(QString(unknown))) << unknown;
}

} // namespace

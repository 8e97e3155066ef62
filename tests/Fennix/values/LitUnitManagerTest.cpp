#include "Fennix/values/LitUnitManager.h"
#include "Fennix/property/LitPropNumerical.h"

#include <gtest/gtest.h>

#include <QLocale>

namespace {

class UnitManagerTest : public ::testing::Test {
protected:
    UnitManagerTest() { QLocale::setDefault(QLocale(QLocale::German)); }
    ~UnitManagerTest() override { QLocale::setDefault(QLocale::c()); }
};

TEST_F(UnitManagerTest, StartsAsTheLocaleWritesNumbers) {
    const auto manager = LitMake<CLitUnitManager>();
    EXPECT_EQ(manager->GetUnit(CLitUnit::LIT_UNIT_LENGTH).FormatValue(1234, true).toStdString(),
              "1234,00 mm");
    for (const auto& [value, text] : {std::pair(-0.001, "0,00 mm"), {-0.01, "-0,01 mm"}})
        EXPECT_EQ(manager->GetLengthUnit().FormatValue(value, true).toStdString(), text);
    EXPECT_EQ(manager->GetUnit(CLitUnit::LIT_UNIT_TIME).FormatValue(2, true).toStdString(),
              "2,000000");

    CLitPropNumerical<float> volume(u"Actor.Volume");
    volume.SetUnitType(CLitUnit::LIT_UNIT_VOLUME);
    volume.SetValue(2500);
    EXPECT_EQ(manager->FormatFloatProperty(&volume, true).toStdString(), "2,50 cm³");
    EXPECT_EQ(manager->FormatFloatProperty(nullptr, true).toStdString(), "");
}

TEST_F(UnitManagerTest, ComputedAreasAndVolumesGoByTheUnitOfLengthsStoredOnesByTheirOwn) {
    const struct {
        std::int32_t modelUnit;
        std::string length, area, volume;
    } cases[] = {{CLitUnit::LIT_UNIT_MILLIMETER, "10,00 mm", "6,00 cm²", "1,00 cm³"},
                 {CLitUnit::LIT_UNIT_CENTIMETER, "100,00 mm", "600,00 cm²", "1000,00 cm³"},
                 {CLitUnit::LIT_UNIT_INCH, "254,00 mm", "3870,96 cm²", "16387,06 cm³"}};
    for (const auto& c : cases) {
        const auto manager = LitMake<CLitUnitManager>();
        CLitUnit length = manager->GetLengthUnit();
        length.SetRangeLitToSI(c.modelUnit);
        manager->SetLengthUnit(length);
        const auto compute = [&manager](CLitUnit::Type type, double value) {
            return manager->GetComputedUnit(type).FormatValue(value, true).toStdString();
        };
        EXPECT_EQ(manager->GetLengthUnit().FormatValue(10, true).toStdString(), c.length);
        EXPECT_EQ(compute(CLitUnit::LIT_UNIT_AREA, 600), c.area);
        EXPECT_EQ(compute(CLitUnit::LIT_UNIT_VOLUME, 1000), c.volume);
        EXPECT_EQ(manager->GetVolumeUnit().FormatValue(1000, true).toStdString(), "1,00 cm³");
    }
}

TEST_F(UnitManagerTest, KeepsOnePropertyAUnit) {
    const auto manager = LitMake<CLitUnitManager>();
    const CLitProperty* length = manager->FindPropertyByName(u"Unit.Length");
    const CLitUnit inches(CLitUnit::LIT_UNIT_LENGTH, CLitUnit::LIT_UNIT_INCH, 3, '.', 1, 1);
    manager->SetLengthUnit(inches);
    EXPECT_EQ(manager->FindPropertyByName(u"Unit.Length"), length);
    EXPECT_TRUE(manager->GetLengthUnit() == inches);

    manager->SetProperty(LitMake<CLitPropNumerical<float>>(u"Unit.Area"));
    EXPECT_TRUE(manager->GetAreaUnit() == CLitUnit());
    manager->RemoveAll();
    EXPECT_TRUE(manager->GetLengthUnit() == CLitUnit());
    manager->SetLengthUnit(inches);
    EXPECT_EQ(manager->GetCount(), 1u);
}

TEST_F(UnitManagerTest, TellsItsObservers) {
    struct Observer : CLitIObsUnit {
        void OnUnitChanged(CLitObject*, CLitUnit* unit) override { type = unit->m_nType; }
        std::int32_t type = -1;
    } observer;
    observer.AddRef();
    const auto manager = LitMake<CLitUnitManager>();
    manager->AddObserver(&observer);
    CLitUnit unit = manager->GetAreaUnit();
    manager->Send(&CLitIObsUnit::OnUnitChanged, manager.get(), &unit);
    EXPECT_EQ(observer.type, CLitUnit::LIT_UNIT_AREA);
}

} // namespace

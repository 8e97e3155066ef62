#include "gui/controls/dialogs/LitControlIds.h"
#include "gui/pages/application/LitPageCamerasSettings.h"
#include "gui/pages/LitPreferencesCtrl.h"
#include "gui/pages/LitPropSheetPreferences.h"
#include "tests/gui/pages/OwnSettings.h"

#include <QAccessible>

#include <gtest/gtest.h>

TEST(PageLabelsTest, screen_readers_call_fields_and_lists_by_their_labels) {
    const OwnSettings settings;
    CLitPropSheetPreferences sheet(nullptr);
    sheet.Create();
    CLitPageData* const page = sheet.GetPageCtrl().FindPage(LitPageKey::Camera);
    sheet.GetPageCtrl().SelectPage(*page);
    const std::pair<int, const char*> cases[] = {
        {CLitPageCamerasSettings::ID_LEAST_FPS, "Minimum FPS"},
        {CLitTreePropSheetCtrl::ID_PROFILES, "Profile"}};
    for (const auto& [id, label] : cases) {
        QWidget* const control = FindControl(sheet, id);
        ASSERT_TRUE(control) << label;
        const auto labels =
            QAccessible::queryAccessibleInterface(control)->relations(QAccessible::Label);
        ASSERT_EQ(labels.size(), 1) << label;
        EXPECT_EQ(labels[0].first->text(QAccessible::Name), label);
    }
}

/*
 * Opens the preferences sheet without a document, selects a page and compares the name that
 * assistive technology gets for a control with the expected text. GetLabel asks Qt's accessibility
 * interface for it, so the tests cover the relation between control and label, not just the
 * visible text. Each test holds an OwnSettings first, which outlives the sheet.
 */
#include "gui/controls/dialogs/LitControlIds.h"
#include "gui/pages/application/LitPageCamerasSettings.h"
#include "gui/pages/application/LitPageDataPathsSettings.h"
#include "gui/pages/application/LitPageDeviceAcceleratorSettings.h"
#include "gui/pages/application/LitPagePathsSettings.h"
#include "gui/pages/application/LitPageViewportsSettings.h"
#include "gui/pages/LitPreferencesCtrl.h"
#include "gui/pages/LitPropSheetPreferences.h"
#include "tests/gui/pages/OwnSettings.h"

#include <QAccessible>

#include <gtest/gtest.h>

namespace {

/// What screen readers call the control; empty unless it has one label.
std::string GetLabel(QWidget& control) {
    // The relations come as pairs of an interface and its role; the name of the first pair's
    // interface is the label text.
    const auto labels =
        QAccessible::queryAccessibleInterface(&control)->relations(QAccessible::Label);
    return labels.size() == 1 ? labels[0].first->text(QAccessible::Name).toStdString() : "";
}

} // namespace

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
        // The search starts at the sheet because one id is declared by the camera page and the
        // other by the sheet control around it.
        QWidget* const control = FindControl(sheet, id);
        ASSERT_TRUE(control) << label;
        EXPECT_EQ(GetLabel(*control), label);
    }
}

TEST(PageLabelsTest, screen_readers_call_fields_without_a_label_by_what_stands_before_or_above) {
    const OwnSettings settings;
    CLitPropSheetPreferences sheet(nullptr);
    sheet.Create();
    // Data Paths has two rows, since one of its controls goes by the page's title and the other by
    // a text of its own.
    const struct {
        LitPageKey m_page;
        int m_nControl;
        const char* m_name;
    } cases[] = {
        {LitPageKey::Viewports, CLitPageViewportsSettings::ID_SHADOWS_ACTION, "Shadows"},
        {LitPageKey::DataPaths, CLitPageDataPathsSettings::ID_FILE, "Data Paths"},
        {LitPageKey::DataPaths, CLitPageDataPathsSettings::ID_RESOLUTION,
         "Resolve relative references on save"},
        {LitPageKey::ApplicationPaths, CLitPagePathsSettings::ID_SEARCH_PATH, "Application Paths"},
        {LitPageKey::Navigation, CLitPageDeviceAcceleratorSettings::ID_MIDDLE_EXTENDED,
         "Middle mouse button (Extended action)"},
    };
    for (const auto& [key, id, name] : cases) {
        CLitPageData* const page = sheet.GetPageCtrl().FindPage(key);
        ASSERT_TRUE(page) << name;
        sheet.GetPageCtrl().SelectPage(*page);
        // Here the search is limited to the page of this row, so a control of another page cannot
        // answer for it.
        QWidget* const control = FindControl(*page, id);
        ASSERT_TRUE(control) << name;
        EXPECT_EQ(GetLabel(*control), name);
    }
}

/*
 * Moves values between a page's rows and the application's preferences. LoadValues and SaveValues
 * supply the shared instance, and the two virtual functions do the transfer, so a derived page can
 * extend them and a caller can pass another set.
 */
#include "gui/pages/LitPagePreferences.h"

#include "engine/settings/preferences/LitPreferences.h"
#include "platform/Texts.h"
#include "platform/Xml.h"

namespace {

constexpr int TEXT_NOT_LOADED = 10518;

} // namespace

void CLitPagePreferences::LoadValues() { LoadFromPreferences(CLitPreferences::GetInstance()); }

void CLitPagePreferences::SaveValues() { SaveToPreferences(CLitPreferences::GetInstance()); }

void CLitPagePreferences::LoadFromPreferences(const CLitPreferences& preferences) {
    LoadRows(preferences);
}

void CLitPagePreferences::SaveToPreferences(CLitPreferences& preferences) { SaveRows(preferences); }

bool CLitPagePreferences::CheckSettingsFile(const QString& path, bool report) {
    platform::XmlDocument document;
    // Loading alone isn't enough: a document without a root element is refused as well.
    if (document.load(path) && document.documentElement()) return true;
    if (report) platform::tell(platform::text(TEXT_NOT_LOADED));
    return false;
}

// Any answer but Yes gives false. The question belongs to the window that holds the page.
bool CLitPagePreferences::Confirm(int text, const QString& argument) {
    return platform::ask({.text = platform::text(text, {argument}),
                          .buttons = platform::PromptButtons::YesNo,
                          .icon = platform::PromptIcon::Question,
                          .owner = window()}) == platform::PromptAnswer::Yes;
}

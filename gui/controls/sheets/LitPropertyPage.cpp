/*
 * Takes a page's title, icon and texts from the resources, and makes its controls once, at the
 * first Create().
 */
#include "gui/controls/sheets/LitPropertyPage.h"

#include "gui/controls/frame/LitCommandIcon.h"
#include "platform/DialogTexts.h"

#include <utility>

CLitPropertyPage::CLitPropertyPage(int templateId, int captionId) : m_nTemplateId(templateId) {
    SetPageTitle(captionId ? platform::text(captionId) : GetText(0));
}

void CLitPropertyPage::SetPageTitleId(int text) { SetPageTitle(platform::text(text)); }

void CLitPropertyPage::SetPageIconId(int picture) { m_icon = GetCommandIcon(picture); }

QString CLitPropertyPage::GetText(int control) const {
    return platform::text(platform::controlText(m_nTemplateId, control));
}

void CLitPropertyPage::Create() {
    // The flag is set before OnInitDialog() runs, so HasControls() is already true there and a
    // nested Create() does nothing.
    if (!std::exchange(m_bCreated, true)) OnInitDialog();
}

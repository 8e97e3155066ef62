/*
 * Offers the HTML publishing profiles as a list of pictures, with a check box for 64 bits. The
 * list is filled when its row creates the widget: the profiles are rescanned, put in order and
 * added with their preview images. Saving makes the selected profile the document's current one
 * and remembers it in the GUI settings, from where the next listing initialises the manager.
 */
#include "gui/pages/output/LitPageOutputHtml.h"

#include "engine/document/core/LitVornic.h"
#include "engine/settings/profiles/LitPublishHtmlManager.h"
#include "engine/settings/profiles/LitPublishHtmlProperties.h"
#include "engine/storage/io/LitIO.h"
#include "gui/controls/frame/LitGUISettings.h"
#include "gui/controls/lists/LitImageListCtrl.h"
#include "gui/pages/LitPageRegistrar.h"

#include <algorithm>

namespace {

constexpr int HTML_DIALOG = 14312, HTML_CAPTION = 13647, HTML_ICON = 13625;

// A request for all pages gets none from here, so this page appears only where its own kind is
// asked for.
CLitPageRegistrar::Page MakeHtmlPage(const LitPageRequest& request) {
    if (request.IsAll()) return nullptr;
    return CLitPageRegistrar::Make<CLitPageOutputHtml, LIT_PAGES_HTML>(request);
}

const CLitPageRegistrar s_htmlPage(LitPropertiesPlace::HtmlOutput, LitPageKey::Output,
                                   MakeHtmlPage);

/// The simple one first.
QStringList ListHtmlProfiles(CLitProfileManager& profiles) {
    // The manager starts from the profile used last, so that CreateList can find it as the current
    // one and select it.
    profiles.Initialise(CLitGUISettings::Instance().GetPublishHTMLLastProfile());
    profiles.RescanProfiles();
    QStringList keys;
    // Keys A, Simple, B come out as Simple, A, B: the others keep the manager's order.
    for (const auto& [key, profile] : profiles.GetProfiles())
        if (CLitIO::GetFileName(key) == u"Simple.vrkPublishHtmlSet")
            keys.prepend(key);
        else
            keys.append(key);
    return keys;
}

// A profile without a Meta.Name property is titled after its file.
QString GetProfileTitle(const CLitPropertySet& profile, const QString& key) {
    const CLitProperty* const name = profile.FindPropertyByName(u"Meta.Name");
    return name ? name->GetLabel() : CLitIO::GetFileTitle(key);
}

} // namespace

CLitPageOutputHtml::CLitPageOutputHtml() : CLitPageVornic(HTML_DIALOG, HTML_CAPTION) {
    SetPageIconId(HTML_ICON);
    AddRows({
        Row::Label(ID_PROMPT),
        Row::Custom(ID_PROFILES, [this] { return CreateList(); }).Grows(),
        Row::Check(ID_64_BIT),
    });
}

CLitProfileManager* CLitPageOutputHtml::GetProfiles() const {
    return GetVornic() ? GetVornic()->GetPublishHtmlManager() : nullptr;
}

QWidget* CLitPageOutputHtml::CreateList() {
    m_pList = new CLitImageListCtrl;
    if (CLitProfileManager* const profiles = GetProfiles())
        for (const QString& key : ListHtmlProfiles(*profiles)) {
            const auto* const profile =
                dynamic_cast<CLitPublishHtmlProperties*>(profiles->FindProfile(key));
            // The cast gives null for a missing profile as well as for one of another type;
            // neither gets a row.
            if (!profile) continue;
            const QString picture = CLitIO::GetFolder(key) + u'/' + profile->GetPreviewImage();
            // Only a row that was really added may be selected, as count() - 1 would otherwise
            // point to the profile before it.
            if (m_pList->AddImageFile(GetProfileTitle(*profile, key), picture, key) &&
                key == profiles->GetCurrentProfileName())
                m_pList->setCurrentRow(m_pList->count() - 1);
        }
    // Connected after the filling, so that selecting the current profile above does not count as
    // an edit.
    connect(m_pList, &QListWidget::itemSelectionChanged, this, [this] { OnEdited(); });
    return m_pList;
}

void CLitPageOutputHtml::LoadValues() {
    // This comes from the GUI settings and not from the document, so it loads without one.
    SetValue(ID_64_BIT, CLitGUISettings::Instance().GetPublishHTML64bit());
}

void CLitPageOutputHtml::SaveValues() {
    CLitGUISettings& settings = CLitGUISettings::Instance();
    settings.SetPublishHTML64bit(GetValue(ID_64_BIT).toBool());
    // The check box is saved by now even if the list was never created or nothing is selected in
    // it; the current profile then stays.
    if (!m_pList || m_pList->selectedItems().isEmpty() || !GetProfiles()) return;
    const QString key = m_pList->GetDataPath(m_pList->row(m_pList->selectedItems().first()));
    GetProfiles()->SetCurrentProfile(key);
    settings.SetPublishHTMLLastProfile(key);
}

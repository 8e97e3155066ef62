/*
 * Reads the background from the current viewport's renderer, or from the stored settings when
 * there is no viewport, and writes back what the user has changed. Changes of colour, gradient and
 * image are gathered in one LitViewportChange and pushed together, whereas the logo goes straight
 * into the viewport settings. A new image or logo counts only once LitTakesPicture has accepted
 * it; otherwise the former one stays.
 */
#include "gui/pages/document/LitPageViewportsBk.h"

#include "engine/document/core/LitVornic.h"
#include "engine/render/images/LitChosenPicture.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/settings/document/LitVornicProperties.h"
#include "engine/settings/preferences/LitSetting.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "engine/viewport/LitViewport.h"
#include "gui/pages/document/LitViewportChange.h"
#include "gui/pages/LitEnumLabels.h"
#include "gui/pages/LitPageRegistrar.h"
#include "platform/Prompts.h"

namespace {

constexpr int BACKGROUND_DIALOG = 13750, BACKGROUND_ICON = 13626;

const CLitPageRegistrar s_backgroundPage(
    LitPropertiesPlace::ViewportBackground, LitPageKey::ViewportsBackground,
    CLitPageRegistrar::Make<CLitPageViewportsBk, LIT_PAGES_DOCUMENT | LIT_PAGES_DEFAULTS>);

} // namespace

CLitPageViewportsBk::CLitPageViewportsBk() : CLitPagePropertiesBase(BACKGROUND_DIALOG) {
    SetPageIconId(BACKGROUND_ICON);
    platform::FilePrompt images;
    // Filled before the rows are made, because the image and the logo are both given this prompt.
    CLitIO::GetImageFilter(images.filter);
    // The heading checks for gradient, image and logo open and lock the rows that name them in
    // EnabledBy. The plain colour depends on none of them and can be edited at any time.
    AddRows({
        Row::Colour(ID_COLOR, "ViewportBkColor"),
        Row::CheckHeading(ID_GRADIENT, "ViewportBkGradient"),
        Row::Colour(ID_FOOT_COLOR, "ViewportBkFootColor").EnabledBy(ID_GRADIENT),
        Row::Check(ID_DYNAMIC, "ViewportBkDynamicGradient").EnabledBy(ID_GRADIENT),
        Row::CheckHeading(ID_IMAGE, "ViewportBkImage"),
        Row::Path(ID_IMAGE_PATH, "ViewportBkImagePath", ID_BROWSE_IMAGE, images)
            .EnabledBy(ID_IMAGE)
            .OnChange([this] { TakeFileAnew(QStringLiteral("ViewportBkImagePath")); }),
        Row::Choice(ID_FILL_MODE, "ViewportBkImageFillMode",
                    GetEnumItems(u"ViewportBkImageFillMode"))
            .EnabledBy(ID_IMAGE),
        Row::CheckHeading(ID_LOGO, "BkLogo"),
        Row::Path(ID_LOGO_PATH, "BkLogoPath", ID_BROWSE_LOGO, images)
            .EnabledBy(ID_LOGO)
            .OnChange([this] { TakeFileAnew(QStringLiteral("BkLogoPath")); }),
    });
}

void CLitPageViewportsBk::ReadFromDocument(CLitVornicProperties& set) {
    // Besides being the fallback, this supplies the logo, which isn't read from the renderer
    // below.
    CopyEditedProperties(*GetVornic()->GetViewportSettings(), set);
    const CLitViewport* const viewport = GetVornic()->GetCurrentViewport();
    if (!viewport) return;
    const CLitRenderer::Background& background = viewport->GetRenderer().m_background;
    set.SetViewportBkColor(background.m_color);
    set.SetViewportBkFootColor(background.m_footColor);
    set.SetViewportBkGradient(background.m_bGradient);
    set.SetViewportBkDynamicGradient(background.m_bDynamicGradient);
    set.SetViewportBkImagePath(viewport->GetRenderer().GetBackgroundImagePath());
    // Derived from the path that the line above has just set, so the order matters. An empty path
    // reads as no image.
    set.SetViewportBkImage(!set.GetViewportBkImagePath().isEmpty());
    set.SetViewportBkImageFillMode(std::uint32_t(background.m_nImageFillMode));
}

void CLitPageViewportsBk::WriteToDocument(const CLitVornicProperties& set) {
    using Kind = LitSettingProperty;
    LitViewportChange change;
    if (IsChanged(set, u"ViewportBkColor"))
        change.Set<Kind::Color>(u"Viewport.Bk.Color", set.GetViewportBkColor());
    if (IsChanged(set, u"ViewportBkFootColor"))
        change.Set<Kind::Color>(u"Viewport.BkFoot.Color", set.GetViewportBkFootColor());
    if (IsChanged(set, u"ViewportBkGradient"))
        change.Set<Kind::Flag>(u"Viewport.BkGradient", set.GetViewportBkGradient());
    if (IsChanged(set, u"ViewportBkDynamicGradient"))
        change.Set<Kind::Flag>(u"Viewport.BkDynamicGradient", set.GetViewportBkDynamicGradient());
    // Switching the image off is expressed by an empty path, matching how ReadFromDocument derives
    // the check. With the check off, "a.png" becomes an empty text; ticking it again sends
    // "a.png".
    QString image = set.GetViewportBkImage() ? set.GetViewportBkImagePath() : QString();
    // Check and path both go into this one value, so a change of either sends it.
    if ((IsChanged(set, u"ViewportBkImage") || IsChanged(set, u"ViewportBkImagePath")) &&
        LitTakesPicture(*GetVornic(), image))
        change.Set<Kind::Path>(u"Viewport.Bk.Image.Path", image);
    // The same file may have been written anew.
    GetVornic()->GetTextureManager()->RefreshImage(
        LitFindPicture(*GetVornic()->GetIOManager(), image, LIT_MISSING_IGNORED));
    if (IsChanged(set, u"ViewportBkImageFillMode"))
        change.Set<Kind::Choice>(u"Viewport.Bk.Image.FillMode", set.GetViewportBkImageFillMode());
    // Pushed even if only the logo was edited; the change is then empty.
    change.Push(*GetVornic());

    CLitViewportPropSet& settings = *GetVornic()->GetViewportSettings();
    // Has to be fetched before the copy below, which may put the page's path into the settings.
    const QString former = settings.GetBkLogoPath();
    CopyEditedProperties(set, settings);
    // The document may call the file otherwise than the page.
    QString logo = set.GetBkLogoPath();
    const bool isTaken = IsChanged(set, u"BkLogoPath") && LitTakesPicture(*GetVornic(), logo);
    // An unchanged or refused logo gets its former path back, undoing what the copy has written.
    // The other logo settings keep their new values.
    settings.SetBkLogoPath(isTaken ? logo : former);
    GetVornic()->RedrawAll();
}

/*
 * Builds the pages for anti-aliasing, inlay and resolution of saved images and registers makers
 * for image output and resolution. Values travel between the document's current image profile and
 * a property set, which the rows load from and save to. FindImageProfile is the way to that
 * profile in both directions; if it finds none, nothing is copied. The feature pages add a main
 * switch that also decides whether they can be edited.
 */
#include "gui/pages/output/LitPageImageOutput.h"

#include "engine/document/core/LitVornic.h"
#include "engine/settings/document/LitVornicProperties.h"
#include "engine/settings/profiles/LitImageManager.h"
#include "gui/pages/LitPageMontage.h"
#include "gui/pages/LitPageRegistrar.h"

namespace {

constexpr int AA_DIALOG = 13745, AA_CAPTION = 13636, IMAGE_FEATURE_ICON = 13611;
constexpr int INLAY_DIALOG = 13748, INLAY_CAPTION = 13637;
constexpr int RESOLUTION_DIALOG = 14234, RESOLUTION_CAPTION = 14250;
constexpr int IMAGE_OUTPUT_CAPTION = 13640, IMAGE_OUTPUT_ICON = 13627;
constexpr int ITEM_MULTISAMPLE = 13661, ITEM_JITTERING = 13662;
constexpr int ITEM_NORMAL_SIZE = 14201, ITEM_DOUBLE_SIZE = 14202, ITEM_FOURFOLD_SIZE = 14203;

CLitPageRegistrar::Page MakeImageOutputPage(const LitPageRequest& request) {
    // A request for all pages gets a montage that hosts the anti-aliasing page; otherwise that
    // page is made on its own, for images and videos.
    if (!request.IsAll())
        return CLitPageRegistrar::Make<CLitPageImageAA, LIT_PAGES_IMAGE | LIT_PAGES_VIDEO>(request);
    auto montage =
        std::make_unique<CLitPageMontageProperties>(IMAGE_OUTPUT_CAPTION, IMAGE_OUTPUT_ICON);
    montage->AddHostedPage(std::make_unique<CLitPageImageAA>());
    return montage;
}

const CLitPageRegistrar s_imageOutputPage(LitPropertiesPlace::ImageOutput, LitPageKey::ImageOutput,
                                          MakeImageOutputPage);

/// Only where an image is about to be saved.
CLitPageRegistrar::Page MakeResolutionPage(const LitPageRequest& request) {
    return request.IsAll()
               ? nullptr
               : CLitPageRegistrar::Make<CLitPageOutputResolution, LIT_PAGES_IMAGE>(request);
}

const CLitPageRegistrar s_resolutionPage(LitPropertiesPlace::ImageResolution,
                                         LitPageKey::ImageOutput, MakeResolutionPage);

// Null if the document has no image manager. The callers check the result, which also covers a
// manager without a current profile. The profile can be changed even though the document is const
// here, and WriteToDocument relies on that.
CLitImageProperties* FindImageProfile(const CLitVornic& core) {
    CLitImageManager* const images = core.GetImageManager();
    if (!images) return nullptr;
    // The current profile is initialised by its name before it is fetched.
    images->Initialise(images->GetCurrentProfileName());
    return images->GetCurrentProfile();
}

} // namespace

void CLitPageImageSettings::ReadFromDocument(CLitVornicProperties& set) {
    // The source comes first: here the profile is copied into the set, in WriteToDocument the set
    // into the profile.
    if (const auto* const profile = FindImageProfile(*GetVornic()))
        CopyEditedProperties(*profile, set);
}

void CLitPageImageSettings::WriteToDocument(const CLitVornicProperties& set) {
    if (auto* const profile = FindImageProfile(*GetVornic())) CopyEditedProperties(set, *profile);
}

CLitPageImageFeature::CLitPageImageFeature(int templateId, int captionId, int switchId)
    : CLitPageImageSettings(templateId, captionId), m_nSwitchId(switchId) {
    SetPageIconId(IMAGE_FEATURE_ICON);
}

void CLitPageImageFeature::LoadFromProperties(const CLitVornicPropertiesBase& set) {
    // For the defaults, nothing is taken from the set, and SaveToProperties likewise writes
    // nothing to it.
    if (GetContext() != LitPageContext::Defaults) CLitPageImageSettings::LoadFromProperties(set);
}

void CLitPageImageFeature::SaveToProperties(CLitVornicPropertiesBase& set) {
    if (GetContext() != LitPageContext::Defaults) CLitPageImageSettings::SaveToProperties(set);
}

bool CLitPageImageFeature::IsEditable() const {
    // In a document the page can be edited even with the switch off, so that the feature can be
    // turned on there. In the other contexts an unchecked switch locks the page.
    return CLitPageImageSettings::IsEditable() &&
           (GetContext() == LitPageContext::Document || GetValue(m_nSwitchId).toBool());
}

void CLitPageImageFeature::OnInitDialog() {
    CLitPageImageSettings::OnInitDialog();
    // The switch is hidden, not removed: IsEditable still reads its value in this context.
    if (GetContext() == LitPageContext::Sync) FindControl(*this, m_nSwitchId)->hide();
}

// ID_ON has two roles: the base class asks it whether the page can be edited, and the rows below
// are enabled by it. Passes range from 1 to 8, the blur from 2 to 10.
CLitPageImageAA::CLitPageImageAA() : CLitPageImageFeature(AA_DIALOG, AA_CAPTION, ID_ON) {
    AddRows({
        Row::CheckHeading(ID_ON, "ViewportManager.HiResolutionAA"),
        Row::Radios(ID_METHOD, "ViewportManager.HiResolutionAAType",
                    {{0, GetText(ITEM_MULTISAMPLE)}, {1, GetText(ITEM_JITTERING)}})
            .EnabledBy(ID_ON),
        Row::Slider(ID_PASSES, "ViewportManager.HiResolutionAAPassNumber", 1, 8).EnabledBy(ID_ON),
        Row::Slider(ID_RADIUS, "ViewportManager.HiResolutionAADepthFieldBlur", 2, 10)
            .EnabledBy(ID_ON),
    });
}

CLitPageImageInlay::CLitPageImageInlay()
    : CLitPageImageFeature(INLAY_DIALOG, INLAY_CAPTION, ID_ON) {
    // Date, user name and hour each depend on the heading's box but not on one another, so they
    // can be combined freely.
    AddRows({
        Row::CheckHeading(ID_ON, "HiResolution.Inlay"),
        Row::Check(ID_DATE, "HiResolution.InlayDate").EnabledBy(ID_ON),
        Row::Check(ID_USER_NAME, "HiResolution.InlayUserName").EnabledBy(ID_ON),
        Row::Check(ID_HOUR, "HiResolution.InlayHour").EnabledBy(ID_ON),
    });
}

// Derives from the settings page directly, so it has no main switch and also loads and saves for
// the defaults. The values 0, 1 and 2 are choices, not factors: 2 means the fourfold size.
CLitPageOutputResolution::CLitPageOutputResolution()
    : CLitPageImageSettings(RESOLUTION_DIALOG, RESOLUTION_CAPTION) {
    SetPageIconId(IMAGE_OUTPUT_ICON);
    AddRows({
        Row::Heading(ID_HEADING),
        Row::Radios(ID_FACTOR, "ImageResolution.Type",
                    {{0, GetText(ITEM_NORMAL_SIZE)},
                     {1, GetText(ITEM_DOUBLE_SIZE)},
                     {2, GetText(ITEM_FOURFOLD_SIZE)}}),
    });
}

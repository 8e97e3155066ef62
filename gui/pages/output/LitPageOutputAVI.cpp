/*
 * Edits the size and the range of AVI videos as rows bound to properties of a video camera
 * profile. Loading and saving each look the profile up anew through FindProfile and copy the rows
 * from or to it; without a profile both leave everything as it is.
 */
#include "gui/pages/output/LitPageOutputAVI.h"

#include "engine/document/core/LitVornic.h"
#include "engine/settings/profiles/LitVideoCameraManager.h"

namespace {

constexpr int AVI_DIALOG = 13746, AVI_CAPTION = 13644, AVI_ICON = 13627;
constexpr int ITEM_WHOLE_RANGE = 1, ITEM_SELECTED_RANGE = 13754, ITEM_RANGE_IN_SECONDS = 13755;

// These numbers are the values of the radio buttons. RANGE_ALL has to stay 0, because the
// constructor starts the range row at 0.
enum VideoRange { RANGE_ALL, RANGE_SELECTION, RANGE_SECONDS };

} // namespace

CLitPageOutputAVI::CLitPageOutputAVI() : CLitPageVornic(AVI_DIALOG, AVI_CAPTION) {
    SetPageIconId(AVI_ICON);
    // Reads the row's value at each call, so the two fields in seconds follow the radio button
    // that is chosen at the time.
    const auto isInSeconds = [this] { return GetValue(ID_RANGE).toInt() == RANGE_SECONDS; };
    const QString pixels = QStringLiteral("px"), seconds = QStringLiteral("s");
    AddRows({
        Row::CheckHeading(ID_OWN_SIZE, "VideoCamera.AviOutput"),
        Row::Unsigned(ID_WIDTH, "VideoCamera.AviOutput.Width").Unit(pixels).EnabledBy(ID_OWN_SIZE),
        Row::Unsigned(ID_HEIGHT, "VideoCamera.AviOutput.Height")
            .Unit(pixels)
            .Beside()
            .EnabledBy(ID_OWN_SIZE),
        Row::Heading(ID_RANGE_HEADING),
        Row::Radios(ID_RANGE, "VideoCamera.AviOutput.RangeAll",
                    {{RANGE_ALL, GetText(ITEM_WHOLE_RANGE)},
                     {RANGE_SELECTION, GetText(ITEM_SELECTED_RANGE)},
                     {RANGE_SECONDS, GetText(ITEM_RANGE_IN_SECONDS)}}),
        Row::Real(ID_FROM, "VideoCamera.AviOutput.RangeSelection")
            .Unit(seconds)
            .EnabledIf(isInSeconds),
        Row::Real(ID_TO, "VideoCamera.AviOutput.RangeSeconds")
            .Unit(seconds)
            .Beside()
            .EnabledIf(isInSeconds),
    });
    // Starting values for a page that finds no profile to load. The 0.0 of ID_RANGE reads as 0,
    // which is RANGE_ALL, so both fields in seconds start disabled.
    SetValue(ID_OWN_SIZE, false);
    for (const int number : {ID_WIDTH, ID_HEIGHT, ID_RANGE, ID_FROM, ID_TO})
        SetValue(number, 0.0);
}

CLitPropertySet* CLitPageOutputAVI::FindProfile() const {
    CLitVideoCameraManager* const videos =
        GetVornic() && !EditsDefaults() ? GetVornic()->GetVideoCameraManager() : nullptr;
    if (!videos) return nullptr;
    // Initialise comes before the profile is fetched, and is given the name that is current
    // already, so the lookup asks for no other profile.
    videos->Initialise(videos->GetCurrentProfileName());
    return videos->GetCurrentProfile();
}

void CLitPageOutputAVI::LoadValues() {
    if (const CLitPropertySet* const profile = FindProfile()) LoadRows(*profile);
}

void CLitPageOutputAVI::SaveValues() {
    if (CLitPropertySet* const profile = FindProfile()) SaveRows(*profile);
}

/*
 * Provides the pages for settings that live in the document's IO manager, and registers the
 * factories that create them. The shared base class copies the edited properties from the manager
 * into the page's set and back. The derived pages only declare rows, each bound to a property by
 * name, so a new setting needs a row and no copying code.
 */
#include "gui/pages/output/LitPageOutputVRK.h"

#include "engine/document/core/LitVornic.h"
#include "engine/settings/document/LitVornicProperties.h"
#include "engine/storage/io/LitIOManager.h"
#include "gui/pages/LitPageMontage.h"
#include "gui/pages/LitPageRegistrar.h"
#include "platform/Texts.h"

namespace {

constexpr int VRK_DIALOG = 13875, VRK_CAPTION = 13645, VRK_HEADING = 14416;
constexpr int EXPORT_DIALOG = 14067, EXPORT_CAPTION = 13557;
constexpr int OUTPUT_CAPTION = 13639, OUTPUT_ICON = 13625;
constexpr int TEXT_LOW_COMPRESSION = 14478, TEXT_MEDIUM_COMPRESSION = 13578;
constexpr int TEXT_HIGH_COMPRESSION = 14479;

// A request for all pages gets the output page hosted under a heading inside a montage page, which
// brings its own caption and icon. Other requests go to Make with the save and export kinds.
CLitPageRegistrar::Page MakeOutputPage(const LitPageRequest& request) {
    if (!request.IsAll())
        return CLitPageRegistrar::Make<CLitPageOutputVRK, LIT_PAGES_SAVE | LIT_PAGES_EXPORT>(
            request);
    auto montage = std::make_unique<CLitPageMontageProperties>(OUTPUT_CAPTION, OUTPUT_ICON);
    montage->AddHostedPage(std::make_unique<CLitPageOutputVRK>(), platform::text(VRK_HEADING));
    return montage;
}

CLitPageRegistrar::Page MakeExportPage(const LitPageRequest& request) {
    // The export page has no place among all pages; it is made for exports alone.
    if (request.IsAll()) return nullptr;
    return CLitPageRegistrar::Make<CLitPageExportProduct, LIT_PAGES_EXPORT>(request);
}

// Constructing these two objects during static initialisation is what enters the factories; no
// other code here refers to them.
const CLitPageRegistrar s_outputPage(LitPropertiesPlace::Output, LitPageKey::Output,
                                     MakeOutputPage);
const CLitPageRegistrar s_exportPage(LitPropertiesPlace::ProductExport, LitPageKey::None,
                                     MakeExportPage);

} // namespace

void CLitPageIOSettings::ReadFromDocument(CLitVornicProperties& set) {
    // Source first, target second: here the manager is read, and in WriteToDocument the two change
    // places. Both need an open document, since the manager is reached through it.
    CopyEditedProperties(*GetVornic()->GetIOManager(), set);
}

void CLitPageIOSettings::WriteToDocument(const CLitVornicProperties& set) {
    CopyEditedProperties(set, *GetVornic()->GetIOManager());
}

CLitPageOutputVRK::CLitPageOutputVRK() : CLitPageIOSettings(VRK_DIALOG, VRK_CAPTION) {
    SetPageIconId(OUTPUT_ICON);
    // The choice stores a number of bits, so the smaller number is the stronger compression: 32 is
    // the low one and 8 the high one.
    AddRows({
        Row::Choice(ID_COMPRESSION, "IOCompressionBits",
                    {{32, platform::text(TEXT_LOW_COMPRESSION)},
                     {16, platform::text(TEXT_MEDIUM_COMPRESSION)},
                     {8, platform::text(TEXT_HIGH_COMPRESSION)}}),
        Row::Check(ID_NORMALS, "IOWriteNormals"),
    });
}

CLitPageExportProduct::CLitPageExportProduct() : CLitPageIOSettings(EXPORT_DIALOG, EXPORT_CAPTION) {
    SetPageIconId(OUTPUT_ICON);
    AddRows({
        Row::Check(ID_ONLY_VISIBLE, "ExportOnlyVisible"),
        Row::Check(ID_COLLABORATIONS, "ExportCollaborations"),
    });
}

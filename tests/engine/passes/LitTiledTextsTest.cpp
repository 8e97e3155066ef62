/*
 * Compares a callout on the screen with the same one in a much larger captured image, for two
 * alignments. Both outlines are brought to screen pixels measured from the corner of the sheet, so
 * they can be compared directly.
 */
#include "engine/passes/images/LitImageRequest.h"
#include "engine/settings/profiles/LitImageProperties.h"
#include "engine/viewport/LitIPaper.h"
#include "tests/engine/annotations/TextFixture.h"

using LitTiledTextsTest = TextFixture;

TEST_F(LitTiledTextsTest, LabelsKeepTheirPlaceAndProportionsAcrossTiles) {
    const auto part = AddMesh("Plate", 0, 0);
    const auto label = AddText<CLitCallout>("Housing half", part.get(), {});
    const QRectF sheet = m_viewport->GetPaper()->GetPaperExtent(*m_viewport);
    LitValue<CLitImageProperties> settings;
    settings->SetHiResolutionSizeX(4000);
    for (const std::int32_t layout :
         {std::int32_t(LIT_ALIGN_LAYOUT_COUNT), std::int32_t(LIT_ALIGN_CIRCLE)}) {
        label->SetCalloutAlignment(layout);
        const QRectF seen = QRectF(FindInk(Look())).translated(-sheet.topLeft());
        const QImage image = m_viewport->CaptureImage({.m_pSettings = &*settings})->ToImage();
        const QRectF ink = FindInk(image);
        // Were the sheet 200 wide, a 4000 wide image would give 20, and ink at 1000 would count as
        // 50.
        const double scale = image.width() / sheet.width();
        EXPECT_NEAR(seen.left(), ink.left() / scale, 3) << layout;
        EXPECT_NEAR(seen.right(), ink.right() / scale, 3) << layout;
        EXPECT_NEAR(seen.top(), ink.top() / scale, 3) << layout;
    }
}

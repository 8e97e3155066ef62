/*
 * Checks that a label with a bounding box overlaps another label in the same way before and after
 * saving and reopening.
 */
#include "Fennix/property/LitPropEnum.h"
#include "tests/engine/annotations/TextFixture.h"

namespace {

using LitTextMultiplePointsTest = TextFixture;

TEST_F(LitTextMultiplePointsTest, LabelsWithABoxCoverOthersAsTheyDoOnceTheyAreSaved) {
    const auto front = AddMesh("Front", 0, 0), back = AddMesh("Back", 0.4f, 0);
    back->SetLocalFrame(At(0, 0, -1));
    back->CaptureNeutralSet();
    const auto both = AddText<CLitTextMultiplePoints>("Both parts", front.get(), {});
    AddTextAnchor(*both, LIT_ANCHOR_TARGET + 1, back.get(), {});
    const auto other = AddText<CLitTextMultiplePoints>("Another label", front.get(), {0, 0, -0.35f},
                                                       {0.45f, 0.45f, 0});
    Look();
    Change<CLitPropEnum>(*both, u"Text.DrawMPStyle", std::uint32_t(LIT_POINTS_BOUNDING_BOX));
    const QImage picture = Look();
    SaveAndReopen();
    // The picture taken before saving is the measure. Fewer than 50 differing pixels are
    // tolerated, too few for one label to cover the other differently.
    EXPECT_LT(CountDifferences(Look(), picture), 50);
}

} // namespace

/*
 * Changes the paper size through the output page and checks that what stands on the sheet moves
 * and scales with it. The fixture places a photo, a hidden text and a lens, and records other
 * positions of the photo in a view and in two animation keys. SetSheet makes the change as one
 * undoable step, and ExpectSheet compares all those places with a FormatCase. Further tests cover
 * linked products, annotation labels and a frame around the page, with the 300 by 200 sheet of
 * FORMER as the starting point.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/keys/LitCmdMoveKeys.h"
#include "engine/interaction/LitAddAnnotation.h"
#include "engine/paper/images/LitDropFile.h"
#include "engine/paper/lens/LitDigger.h"
#include "engine/paper/text/LitText2d.h"
#include "engine/settings/document/LitPaperServer.h"
#include "engine/storage/io/LitFList.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/property/LitPropVect.h"
#include "gui/pages/document/LitPagePaperOutput.h"
#include "gui/pages/document/LitSettingsStep.h"
#include "platform/SafeFile.h"
#include "tests/engine/paper/WidgetFixture.h"
#include "tests/gui/pages/OwnSettings.h"

#include <cmath>

namespace {

// What ExpectSheet should find for one sheet size, all in the units of the sheet except the font's
// point size.
struct FormatCase {
    const char* m_pName;
    QSize m_sheet;
    // Width and height of the photo; its position is in m_left and m_fTop.
    QSizeF m_photo;
    /// Of the photo at rest, in a view, and at two times of the animation.
    std::vector<float> m_left;
    // One value is enough here, because neither the view nor the keys of the fixture change the
    // top.
    float m_fTop;
    int m_nPoints;
    sglVec3f m_lens;
    float m_fLensRadius;
};

class PaperFormatTest : public WidgetFixture, public testing::WithParamInterface<FormatCase> {
protected:
    void SetUp() override {
        WidgetFixture::SetUp();
        // In the lower right corner.
        m_photo = AddImage({480, 300, 120, 100});
        m_text = AddPanel({0, 0, 100, 40}, "Grease");
        // Hidden.
        GetScene().RemoveActor(m_text.get());
        CLitDigger& lens = *m_viewport->GetDigger();
        Set<Real>(lens, u"Digger.Radius", 20);
        Set<CLitPropVect>(lens, u"Digger.Position", sglVec3f{60, 100, 0});
        lens.SetEnabled(true);
        // Captured after the lens is set up, so that the view has a record of its position. The
        // photo's left edge is then overwritten with 20, which differs from its resting place at
        // 240 and makes it visible which of the two is shown.
        m_view = m_core->GetViewManager()->CaptureView(*m_viewport, "View", false);
        GetManager().GetViews().AddUnique(m_view);
        m_view->SetRecord(*m_photo, IdOf(u"Widget.Left"), MakeLeft(20));
        const auto keys = LitMake<CLitCmdMoveKeys>(m_core->GetKeyframer());
        // The key at time 0 equals the resting place, the one at time 10 has the photo at 100.
        for (const auto& [time, left] : {std::pair{0, 240.0f}, {10, 100.0f}}) {
            const auto values = LitMake<CLitPropertyMap>();
            values->SetProperty(m_photo.get(), MakeLeft(left));
            keys->SetKeys(time, *values);
        }
        keys->Apply();
    }

    // Makes a new property on each call, so the view and the keys do not share one object.
    static LitRef<Real> MakeLeft(float left) {
        const auto property = LitMake<Real>(u"Widget.Left");
        property->SetValue(left);
        return property;
    }

    void SetSheet(const QSize& sheet) {
        // Lives until the end of the function and so spans SaveValues; the tests take the whole
        // change back with a single Undo.
        const LitSettingsStep step(*m_core);
        CLitPagePaperOutput page;
        page.SetVornic(m_core.get());
        page.LoadValues();
        page.Create();
        page.SetValue(CLitPagePaperOutput::ID_WIDTH, sheet.width());
        page.SetValue(CLitPagePaperOutput::ID_HEIGHT, sheet.height());
        // The orientation has to agree with the size: 300 by 200 gives true, 200 by 300 gives
        // false.
        page.SetValue(CLitPagePaperOutput::ID_ORIENTATION, sheet.width() > sheet.height());
        page.SaveValues();
    }

    bool IsOnSheet(const CLitText& label) {
        // Look comes first because the extent of the paper and the box of the label are both read
        // from the window as it is now. The box may stand out by one unit on each side, which
        // leaves room for rounding.
        Look();
        const QRectF sheet = m_core->GetPaperOutputManager()->GetPaperExtent(*m_viewport);
        return sheet.adjusted(-1, -1, 1, 1).contains(GetBox(label));
    }

    /// The photo is where it rests, or where the view has it.
    void ExpectSheet(const FormatCase& expected, bool isViewShown = false) {
        EXPECT_EQ(m_core->GetPaperOutputManager()->GetPaperSize(), QSizeF(expected.m_sheet));
        EXPECT_NEAR(m_photo->GetWidth(), expected.m_photo.width(), 0.01);
        EXPECT_NEAR(m_photo->GetHeight(), expected.m_photo.height(), 0.01);
        // The flag serves as index: 0 is the place at rest, 1 the place in the view.
        EXPECT_NEAR(m_photo->GetLeft(), expected.m_left[isViewShown], 0.01);
        EXPECT_NEAR(m_photo->GetTop(), expected.m_fTop, 0.01);
        const std::int32_t left = IdOf(u"Widget.Left");
        const CLitKeyMap& keys = *m_photo->GetTrack(left)->GetKeyMap();
        const LitRef<CLitProperty> inView = m_view->GetRecord(*m_photo, left);
        // In the same order as m_left: at rest, in the view, at time 0 and at time 10. The loop
        // checks all four whatever is shown, so a change that reached only the visible value would
        // be noticed.
        const CLitProperty* const values[] = {m_photo->GetNeutralProperty(left), inView.get(),
                                              keys.GetValueAt(0), keys.GetValueAt(10)};
        for (std::size_t i = 0; i < std::size(values); ++i)
            EXPECT_NEAR(dynamic_cast<const Real&>(*values[i]).GetValue(), expected.m_left[i], 0.01)
                << i;
        // The keys are changed in place; a new format must not add any.
        EXPECT_EQ(keys.GetCount(), 2);
        // The text was removed from the scene in SetUp, so this shows that hidden widgets are
        // scaled too.
        EXPECT_EQ(m_text->GetTextDrawable()->GetFont().GetPointSize(), expected.m_nPoints);
        CLitDigger& lens = *m_viewport->GetDigger();
        // The lens has to be right both in the viewport and in the view's record.
        const LitRef<CLitProperty> positions[] = {
            lens.GetPropertyById(IdOf(u"Digger.Position")),
            m_view->GetRecord(lens, IdOf(u"Digger.Position"))};
        for (const LitRef<CLitProperty>& position : positions)
            EXPECT_LT(
                dynamic_cast<const CLitPropVect&>(*position).GetValue().distance(expected.m_lens),
                0.01f);
        EXPECT_NEAR(lens.GetRadius(), expected.m_fLensRadius, 0.01);
    }

    const OwnSettings m_settings;
    LitRef<CLit2dWidgetImagePaperSpace> m_photo;
    LitRef<CLit2dWidgetTextPaperSpace> m_text;
    LitRef<CLitView> m_view;
};

// The image that SetUp adds at 480, 300 with 120 by 100 measures half of that on the sheet: 240,
// 150 with 60 by 50. Its right and lower edges thus lie on those of the sheet, 240 + 60 = 300 and
// 150 + 50 = 200.
const FormatCase FORMER{"Former", {300, 200}, {60, 50},     {240, 20, 240, 100},
                        150,      11,         {60, 100, 0}, 20};

// Sizes follow the square root of the area: four times the area doubles 60 to 120 and the font
// from 11 to 22, a quarter halves them, with 5.5 rounded to 6. Turning keeps the area and so the
// sizes. Places of the photo follow the free space beside it: turned, this shrinks from 300 - 60 =
// 240 to 200 - 60 = 140, so 20 becomes 20 * 140 / 240 = 11.667. The lens keeps its share of the
// sheet, from 60 of 300 to 40 of 200.
const FormatCase FORMAT_CASES[] = {
    {"Larger", {600, 400}, {120, 100}, {480, 40, 480, 200}, 300, 22, {120, 200, 0}, 40},
    {"Smaller", {150, 100}, {30, 25}, {120, 10, 120, 50}, 75, 6, {30, 50, 0}, 10},
    // It stays in its corner.
    {"Turned", {200, 300}, {60, 50}, {140, 11.667f, 140, 58.333f}, 250, 11, {40, 150, 0}, 20},
};

} // namespace

TEST_P(PaperFormatTest, what_stands_on_the_sheet_keeps_its_share_of_it_until_the_step_is_undone) {
    ExpectSheet(FORMER);
    SetSheet(GetParam().m_sheet);
    ExpectSheet(GetParam());
    GetHistory().Undo();
    ExpectSheet(FORMER);
    GetHistory().Redo();
    ExpectSheet(GetParam());
}

TEST_P(PaperFormatTest, what_a_shown_view_has_elsewhere_than_the_animation_stays_there) {
    // From here on the photo stands at 20 instead of 240, and the format is changed in that state.
    CLitUICommands(m_viewport.get(), m_core.get()).ApplyView(*m_view);
    ExpectSheet(FORMER, true);
    SetSheet(GetParam().m_sheet);
    ExpectSheet(GetParam(), true);
    GetHistory().Undo();
    ExpectSheet(FORMER, true);
    GetHistory().Redo();
    ExpectSheet(GetParam(), true);
    // Leaving the view brings the photo back to its resting place, which must have been adapted as
    // well although it was not shown.
    m_core->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    ExpectSheet(GetParam());
}

TEST_P(PaperFormatTest, photos_and_texts_of_a_linked_product_keep_their_share_and_it_stays_linked) {
    const QTemporaryDir folder;
    const QString product = folder.filePath("pump.vrkXml"), book = folder.filePath("book.vrkXml");
    // The document is saved as a product and then inserted into its own scene, so the same widgets
    // exist once directly and once below the linked node "pump".
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, product, {}));
    ASSERT_TRUE(GetScene().InsertProduct(product, nullptr, "pump", true));
    const auto expectSheet = [](const CLitVornic& core, const FormatCase& expected) {
        const auto& pump = *core.GetSceneManager()->FindNodeByPath("pump")->AsGroup();
        // A path here means that the node is still an instance of the product file; adapting its
        // widgets must not cut that link.
        EXPECT_FALSE(pump.GetInstanceOfPath().isEmpty());
        const auto& photo = dynamic_cast<CLit2dWidgetPanel&>(*pump.FindByPath(u"Widget1"));
        EXPECT_NEAR(photo.GetLeft(), expected.m_left[0], 0.01);
        EXPECT_NEAR(photo.GetTop(), expected.m_fTop, 0.01);
        EXPECT_NEAR(photo.GetWidth(), expected.m_photo.width(), 0.01);
        const auto& text = dynamic_cast<CLit2dWidgetTextPaperSpace&>(*pump.FindByPath(u"Widget2"));
        EXPECT_EQ(text.GetTextDrawable()->GetFont().GetPointSize(), expected.m_nPoints);
    };
    // Checks the open document, then saves it, opens the copy and checks that too, so the adapted
    // values of the linked widgets must survive the file.
    const auto expectSaved = [&](const FormatCase& expected) {
        expectSheet(*m_core, expected);
        ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, book, {}));
        const LitRef<CLitVornic> saved = OpenDocument(book);
        EXPECT_EQ(ErrorsOf(*saved), "");
        expectSheet(*saved, expected);
    };
    expectSaved(FORMER);
    SetSheet(GetParam().m_sheet);
    expectSaved(GetParam());
    GetHistory().Undo();
    expectSaved(FORMER);
    GetHistory().Redo();
    // Also while one of its own views is shown.
    for (const LitRef<CLitView>& view : GetManager().GetViews())
        if (m_core->GetObjGlobalServer()->IsNameOfInstance(view->GetName()))
            CLitUICommands(m_viewport.get(), m_core.get()).ApplyView(*view);
    // Makes sure the loop found a view of the instance; without one the rest would not test what
    // it is meant to.
    ASSERT_NE(m_core->GetCurrentView(), nullptr);
    // The Redo above left the sheet at the new size, so it goes back to the former one first; this
    // way both changes happen while the view is shown.
    SetSheet(FORMER.m_sheet);
    SetSheet(GetParam().m_sheet);
    // The expected values are those at rest, so the view has to be left before they are compared.
    m_core->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    expectSaved(GetParam());
}

TEST_P(PaperFormatTest, labels_that_keep_their_place_in_the_window_stay_on_the_sheet) {
    // Placed near the lower right corner of the window, where a label leaves the sheet first when
    // the proportions change.
    const auto label = CLitTextMultiplePoints::CreatePastedLabel(
        m_viewport.get(), {SIZE.width() - 190, SIZE.height() - 10}, "Grease the bearings", "Note");
    AddAnnotationWithFade(*label);
    ASSERT_TRUE(IsOnSheet(*label));
    const QRectF former = GetBox(*label);
    SetSheet(GetParam().m_sheet);
    EXPECT_TRUE(IsOnSheet(*label)) << GetBox(*label).left() << " to " << GetBox(*label).right();
    // Going there and back must not shift the label.
    SetSheet(FORMER.m_sheet);
    Look();
    EXPECT_TRUE(IsNear(GetBox(*label), former));
    // Without a place, or beside the sheet.
    for (const sglVec3f& place : {sglVec3f{0, 0, 0}, {1.1f, 0.5f, 0}}) {
        const auto stored = LitMake<CLitPropVect>(u"Text.Callout2D");
        stored->SetValue(place);
        m_view->SetRecord(*label, IdOf(u"Text.Callout2D"), stored);
        SetSheet(GetParam().m_sheet);
        // Compared exactly: such a place is left as it is, not scaled and rounded.
        const LitRef<CLitProperty> kept = m_view->GetRecord(*label, IdOf(u"Text.Callout2D"));
        EXPECT_EQ(dynamic_cast<const CLitPropVect&>(*kept).GetValue(), place);
        // Restores the format, so that the next place also meets a real change of size.
        SetSheet(FORMER.m_sheet);
    }
}

TEST_P(PaperFormatTest, labels_of_photos_stay_on_the_sheet) {
    const LitRef<CLitText2d> label = CLitText2d::Create(*m_photo, {500, 320});
    Set<CLitPropString>(*label, u"Text.String", "Crack, 3 mm deep");
    // The text goes to the lower left of the window, far from its photo on the right, so its
    // offset is large in relation to the photo.
    label->MoveTextTo({10, 380});
    AddAnnotationWithFade(*label);
    ASSERT_TRUE(IsOnSheet(*label));
    const sglVec3f former = label->GetOffset();
    SetSheet(GetParam().m_sheet);
    EXPECT_TRUE(IsOnSheet(*label)) << GetBox(*label).left() << " to " << GetBox(*label).right();
    GetHistory().Undo();
    // Undo has to bring back the very same offset, not one calculated back from the new size.
    EXPECT_EQ(label->GetOffset(), former);
    // The view has the photo at the left edge.
    CLitUICommands(m_viewport.get(), m_core.get()).ApplyView(*m_view);
    // With the photo now at the left, the text is put at the same spot again, which gives a
    // different offset from before.
    label->MoveTextTo({10, 380});
    SetSheet(GetParam().m_sheet);
    EXPECT_TRUE(IsOnSheet(*label)) << GetBox(*label).left() << " to " << GetBox(*label).right();
}

TEST_P(PaperFormatTest, a_frame_around_the_page_keeps_its_margins) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("frame.svg");
    platform::saveFile(path, R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 30 20">
<rect width="30" height="20" fill="none" stroke="black"/></svg>)");
    auto* const frame =
        dynamic_cast<CLit2dWidgetPanel*>(DropFile(*m_viewport, {300, 200}, path, true));
    ASSERT_TRUE(frame);
    // With a fixed aspect ratio, width and height could not be set independently below.
    Change<CLitProp<bool>>(*frame, u"VectorImage.KeepAspectRatio", false);
    // Leaves a margin of 5 on all four sides of the 300 by 200 sheet: 5 + 290 + 5 and 5 + 190 + 5.
    for (const auto& [key, length] : {std::pair(u"Widget.Left", 5.0f),
                                      {u"Widget.Top", 5},
                                      {u"Widget.Width", 290},
                                      {u"Widget.Height", 190}})
        Change<Real>(*frame, key, length);
    const auto getRect = [frame] {
        return QRectF(frame->GetLeft(), frame->GetTop(), frame->GetWidth(), frame->GetHeight());
    };
    SetSheet(GetParam().m_sheet);
    const QSizeF sheet = GetParam().m_sheet;
    // The margin grows with the square root of the area: 5 * 2 = 10 on 600 by 400, 2.5 on 150 by
    // 100, and still 5 on 200 by 300, where the frame becomes 190 by 290.
    const double margin = 5 * std::sqrt(sheet.width() * sheet.height() / (300 * 200));
    EXPECT_TRUE(
        IsNear(getRect(), QRectF({}, sheet).adjusted(margin, margin, -margin, -margin), 0.1));
    SetSheet(FORMER.m_sheet);
    EXPECT_TRUE(IsNear(getRect(), {5, 5, 290, 190}, 0.1));
}

INSTANTIATE_TEST_SUITE_P(Formats, PaperFormatTest, testing::ValuesIn(FORMAT_CASES),
                         [](const auto& info) { return info.param.m_pName; });

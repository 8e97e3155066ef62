/*
 * Tests texts that are attached to parts of a scene: what they show from properties, where and how
 * large they are drawn, and what survives undo, copying and saving. A typical test adds a part and
 * a text through the fixture, draws a reference picture with Look, changes something, draws again
 * and compares ink, boxes or differing pixels. The tests of displayed strings ask the draw text
 * directly and need no picture. Camera, window size and history belong to the shared viewport and
 * document, so references have to be taken before these are changed.
 */
#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/annotations/lines/LitDrawExtremity.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/annotations/text/LitPlaceholders.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitCmdTransform.h"
#include "engine/commands/views/LitCmdChangeView.h"
#include "engine/document/core/LitPropertyText.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/measurements/base/LitQuotation.h"
#include "engine/passes/images/LitImageRequest.h"
#include "engine/scene/drawn/LitFramedComponent.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/profiles/LitImageProperties.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropDateTime.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropEnumString.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropVect.h"
#include "Fennix/values/LitLink.h"
#include "tests/engine/annotations/TextFixture.h"

namespace {

class LitTextTest : public TextFixture {
protected:
    // The eye keeps its distance of 10 and only slides sideways. A greater height shows more of
    // the model, so distances in the model shrink on the screen, while texts are expected to keep
    // their size in pixels.
    void MoveCamera(float x, float height) {
        m_viewport->GetCamera()->SetFrame(At(x, 0, 10));
        m_viewport->GetCamera()->SetOrthoSizeAndApply(height, 1, 20);
    }
    // Takes the way of image capture instead of Look, at a width of 1700 pixels. Smoothing is off,
    // so edges stay hard and two captures of an unchanged scene can be compared with a limit of
    // zero differences.
    QImage TakeLargeImage() {
        const auto settings = LitMake<CLitImageProperties>();
        settings->SetHiResolution(true);
        settings->SetHiResolutionAA(false);
        settings->SetHiResolutionSlaveParameter(1);
        settings->SetHiResolutionKARY(true);
        settings->SetHiResolutionSizeX(1700);
        return m_viewport->CaptureImage({settings.get(), 24})->ToImage();
    }
};

TEST_F(LitTextTest, TheSignOfALinkIsOnTheScreenAlone) {
    const auto text = AddText("Manual", nullptr, {});
    // Both references are taken before the link is set. Afterwards the window must differ by more
    // than 50 pixels, while the captured image must not differ at all.
    const QImage screen = Look(), picture = TakeLargeImage();
    text->SetLink(CLitLink("view://Top"));
    EXPECT_GT(CountDifferences(screen, Look()), 50);
    EXPECT_EQ(CountDifferences(picture, TakeLargeImage()), 0);
}

TEST_F(LitTextTest, AGhostGetsItsOwnOpacityBack) {
    const auto text = AddText("Hinge", nullptr, {});
    Set<CLitPropUChar>(*text, u"Actor.Alpha", 200);
    // A ghost can be left in two ways: straight to shown, or by way of hidden. The second round
    // would catch an opacity that is restored on one of these ways and lost on the other.
    for (const std::int32_t next : {LIT_MODE_SHOWN, LIT_MODE_HIDDEN}) {
        GetManager().SetActorVisibilityMode(text.get(), LIT_MODE_GHOSTED);
        EXPECT_LT(text->GetDrawText()->GetTextAlpha(), 200);
        GetManager().SetActorVisibilityMode(text.get(), next);
        // In the first round this repeats the mode just set, which must not disturb the opacity.
        // In the second it brings the hidden text back, so that both rounds end shown with 200.
        GetManager().SetActorVisibilityMode(text.get(), LIT_MODE_SHOWN);
        EXPECT_EQ(text->GetDrawText()->GetTextAlpha(), 200);
    }
}

TEST_F(LitTextTest, LabelsAndColumnsLeaveAnUnknownAreaBlank) {
    const auto part = AddMesh("Plate", 0, 0);
    const auto text = AddText("Hinge", part.get(), {});
    text->GetDrawText()->SetLinkedObject(part.get());
    text->GetDrawText()->m_strLinkedProperty = "Actor.Prop.Area";
    // Formats the same property the way a column does, and looks it up anew on each call, so the
    // text after StoreArea comes from the value stored by then.
    const auto getColumn = [&] {
        return GetPropertyDisplayText(part->GetPropertyById(IdOf(u"Actor.Prop.Area")).get(),
                                      m_core->GetUnitManager());
    };
    // An unknown area gives a single space in the label but an empty string in the column. Neither
    // may show a number such as zero.
    EXPECT_EQ(text->GetDrawText()->GetDisplayedText(), " ");
    EXPECT_EQ(getColumn(), "");
    part->StoreArea(250);
    // 250 mm² divided by 100 is 2.50 cm², written with two decimals in both places.
    EXPECT_EQ(text->GetDrawText()->GetDisplayedText(), "2.50 cm²");
    EXPECT_EQ(getColumn(), "2.50 cm²");
}

TEST_F(LitTextTest, ALabelShowsAUserPropertyOfAnyType) {
    const auto part = AddMesh("Plate", 0, 0);
    const auto text = AddText("Hinge", part.get(), {});
    text->GetDrawText()->SetLinkedObject(part.get());
    const QDate day(2026, 3, 9);
    // Sets the value, hands the property to the part and points the label at it by name. The value
    // has to be set first, because the displayed text is read right after the link is made.
    const auto expectShown = [&]<class Property>(const LitRef<Property>& property,
                                                 const auto& value, const QString& shown) {
        property->SetValue(value);
        part->AddMetaProperty(property);
        text->GetDrawText()->m_strLinkedProperty = property->GetName();
        EXPECT_EQ(text->GetDrawText()->GetDisplayedText(), shown);
    };
    expectShown(LitMake<CLitPropString>(u"Meta.Supplier"), "Smith", "Smith");
    expectShown(LitMake<CLitProp<bool>>(u"Meta.Tested"), true, "true");
    // The time of 8:00 is dropped: the label is compared with the day alone, in the short format
    // of the user's locale rather than a fixed one.
    expectShown(LitMake<CLitProp<QDateTime>>(u"Meta.Released"), QDateTime(day, QTime(8, 0)),
                QLocale().toString(day, QLocale::ShortFormat));
    // The stored value is the key "2", and the label must show the item's text "Steel" instead.
    // The item is added before the value is set. A quoted placeholder has to give the same answer
    // as the linked property.
    const auto material = LitMake<CLitPropEnumString>(u"Meta.Material");
    material->AddItem("2", "Steel");
    expectShown(material, "2", "Steel");
    EXPECT_EQ(AddText("$(Meta.Material)", part.get(), {})->GetDrawText()->GetDisplayedText(),
              "Steel");
    expectShown(LitMake<CLitProp<CLitLink>>(u"Meta.Sheet"), CLitLink("http://a.b"), "http://a.b");
}

TEST_F(LitTextTest, ALabelQuotesNumbersOfAnyType) {
    const auto part = AddMesh("Plate", 0, 0);
    // The properties share the name Meta.Count, so a later one must take the place of the earlier
    // one when the placeholder is resolved. A new text is made for each number and its display is
    // read at once.
    const auto expectQuoted = [&]<class Number>(Number value, const char* shown) {
        const auto property = LitMake<CLitPropNumerical<Number>>(u"Meta.Count");
        property->SetValue(value);
        part->AddMetaProperty(property);
        EXPECT_EQ(AddText("$(Meta.Count)", part.get(), {})->GetDrawText()->GetDisplayedText(),
                  shown);
    };
    expectQuoted(std::int32_t(-3), "-3");
    // 3000000000 is above 2147483647, the largest signed 32 bit number, so it would turn negative
    // if it passed through a signed type of that size.
    expectQuoted(std::uint32_t(3000000000), "3000000000");
    expectQuoted(CLitLong(-3), "-3");
    expectQuoted(CLitULong(3000000000), "3000000000");
    // A float of ordinary size gets six decimals. The small double in the next case would become
    // 0.000000 that way, so it must appear with an exponent.
    expectQuoted(23.7f, "23.700000");
    expectQuoted(1.18e-07, "1.18e-07");

    CLitUnit unit = m_core->GetUnitManager()->GetLengthUnit();
    // The unit was copied, so the comma takes effect only when it is set again on the manager.
    // Meta.Count has no unit type here, yet its decimal point must follow the separator of the
    // length unit.
    unit.m_cSeparator = ',';
    m_core->GetUnitManager()->SetLengthUnit(unit);
    expectQuoted(23.7f, "23,700000");
}

TEST_F(LitTextTest, ALabelShowsTheValuesThatAToolTipNames) {
    const auto part = AddMesh("Plate", 0, 0);
    const auto text = AddText("Hinge", part.get(), {});
    // The tool tip is itself a string with a placeholder, so the label has to resolve two levels:
    // first the link to Actor.ToolTip, then the name of the part inside it.
    Set<CLitPropString>(*part, u"Actor.LinkedToolTipPropertyName", "Label String");
    Set<CLitPropString>(*part, u"Actor.ToolTip", "$(0#Actor.Name), left");
    text->GetDrawText()->SetLinkedObject(part.get());
    text->GetDrawText()->m_strLinkedProperty = "Actor.ToolTip";
    EXPECT_EQ(text->GetDrawText()->GetDisplayedText(), "Plate, left");

    const auto typed = AddText("A $(0#Actor.ToolTip), $(Actor.ToolTip)", part.get(), {});
    EXPECT_EQ(typed->GetDrawText()->GetDisplayedText(), "A Plate, left, Plate, left");
    // One that names itself comes to an end.
    Set<CLitPropString>(*part, u"Actor.ToolTip", "B $(0#Actor.ToolTip)");
    // The tool tip is put in twice and its inner placeholder then stays as typed. From "A
    // $(0#Actor.ToolTip)" comes "A B $(0#Actor.ToolTip)", then "A B B $(0#Actor.ToolTip)", and
    // there it stops. Both spellings in the typed text must end alike.
    EXPECT_EQ(typed->GetDrawText()->GetDisplayedText(),
              "A B B $(0#Actor.ToolTip), B B $(0#Actor.ToolTip)");
}

TEST_F(LitTextTest, FillsItsBoxAndKeepsItsSizeWhileTheCameraZooms) {
    const auto text = AddText("Hinge\nPin", AddMesh("Plate", 0, 0).get(), {});
    const QRect ink = FindInk(Look());
    const QRectF box = GetBox(*text);
    // The ink has to lie inside the box and also fill most of it, so a box that is merely too
    // large fails as well.
    EXPECT_TRUE(box.contains(ink));
    EXPECT_GT(ink.width(), box.width() * 0.7);
    EXPECT_GT(ink.height(), box.height() * 0.6);

    MoveCamera(0, 7);
    const QRect far = FindInk(Look());
    EXPECT_EQ(far.size(), ink.size());
    // The text is placed to the right of the middle. Zooming out shrinks that distance, so the ink
    // moves left although its size in pixels stays the same.
    EXPECT_LT(far.left(), ink.left());
    m_viewport->GetCamera()->SetPerspectiveMode(true);
    EXPECT_EQ(FindInk(Look()).size(), ink.size());
}

TEST_F(LitTextTest, IsWholeInAWindowOfAnySize) {
    CLitPreferences::GetInstance().SetShowPaper(false);
    const auto part = AddMesh("Plate", 0, 0);
    // The first two texts must be whole in the first window, as the assertion below checks. The
    // third lies near the right edge and is left out of that check and of the loop, but it still
    // counts in the picture comparison at the end.
    const auto right = AddText("Hinge of the lid", part.get(), {}, {0.6f, -0.3f, 0}),
               top = AddText("Lid", part.get(), {}, {-0.5f, 0.75f, 0}),
               cut = AddText("Pin", part.get(), {}, {1.4f, 0, 0});
    for (const bool perspective : {false, true}) {
        m_viewport->GetCamera()->SetPerspectiveMode(perspective);
        const QImage before = Look();
        const QRectF boxes[] = {GetBox(*right), GetBox(*top), GetBox(*cut)};
        ASSERT_TRUE(QRectF({}, SIZE).contains(boxes[0] | boxes[1]));
        // The sizes include a tall, a small and a very wide window. The last one is the size at
        // the start, so the picture after the loop can be compared with the first one pixel by
        // pixel. The boxes may stick out by one pixel on each side.
        for (const QSize& size : {QSize(300, 400), QSize(250, 180), QSize(900, 300), SIZE}) {
            m_viewport->OnSize(size.width(), size.height());
            for (const auto& text : {right, top})
                EXPECT_TRUE(
                    QRectF(-1, -1, size.width() + 2, size.height() + 2).contains(GetBox(*text)))
                    << perspective << size.width() << " " << size.height();
        }
        EXPECT_EQ(CountDifferences(Look(), before), 0);
    }
}

TEST_F(LitTextTest, HasItsRoomUntilAnotherPictureComes) {
    CLitPreferences::GetInstance().SetShowPaper(false);
    // The seen zoom is read straight after undo and redo, so camera moves must not be spread over
    // time.
    GetManager().SetCameraSmoothTime(0);
    const auto text = AddText("Hinge of the lid", AddMesh("Plate", 0, 0).get(), {}, {0.6f, 0, 0});
    Look();
    CLitNavigator& navigator = *m_viewport->GetNavigator();
    const auto resize = [&](const QSize& size) {
        m_viewport->OnSize(size.width(), size.height());
        Look();
    };
    const QSize narrow(250, 180);
    resize(narrow);
    const float room = m_viewport->GetSeenZoom();
    ASSERT_GT(room, 1);
    // Turning the view and recording the move keeps the room that the resize has made. Undo must
    // keep it too, since the window is still the same.
    navigator.Orbit(0.1f, 0);
    navigator.RecordMove();
    EXPECT_EQ(m_viewport->GetSeenZoom(), room);
    GetHistory().Undo();
    EXPECT_EQ(m_viewport->GetSeenZoom(), room);
    GetHistory().Redo();
    // The window becomes narrower between redo and undo. The room after undo must then be greater
    // than before, so it has to suit the present window and cannot be a number remembered with the
    // camera.
    resize({190, 180});
    GetHistory().Undo();
    EXPECT_GT(m_viewport->GetSeenZoom(), room);
    // The same holds the other way round: in the full window no extra room is needed, so redo must
    // bring the zoom back to 1.
    resize(SIZE);
    GetHistory().Redo();
    EXPECT_EQ(m_viewport->GetSeenZoom(), 1);

    resize(SIZE);
    resize(narrow);
    // The target is a copy of the present camera, so nothing about the position changes. Being
    // moved to a given camera is enough to end the extra room.
    navigator.MoveTo(*LitRef<CLitCamera>(m_viewport->GetCamera()->Clone()));
    EXPECT_EQ(m_viewport->GetSeenZoom(), 1);
}

TEST_F(LitTextTest, IsWholeInAViewThatWasMadeInAnyWindow) {
    CLitPreferences::GetInstance().SetShowPaper(false);
    const auto part = AddMesh("Plate", 0, 0);
    // The texts lie at depths 2 and -1, in front of and behind the part. In perspective they
    // therefore shift by different amounts when the camera changes, which makes fitting them
    // harder than on one plane.
    const auto near = AddText("Hinge of the lid", part.get(), {}, {0.6f, 0, 2}),
               far = AddText("Lid", part.get(), {}, {-0.5f, 0.7f, -1});
    const QSize sizes[] = {SIZE, {250, 180}, {300, 400}};
    for (const bool perspective : {false, true})
        for (const QSize& made : sizes) {
            // Window, camera and projection are reset for each combination, because the loop below
            // leaves behind the last size and an applied view.
            m_viewport->OnSize(SIZE.width(), SIZE.height());
            LookFromFront();
            m_viewport->GetCamera()->SetPerspectiveMode(perspective);
            Look();
            m_viewport->OnSize(made.width(), made.height());
            const QImage before = Look();
            const LitForwardRef<CLitView> view = GetManager().CaptureView();
            for (const QSize& size : sizes) {
                m_viewport->OnSize(size.width(), size.height());
                // The camera is taken away on purpose, so the texts can be whole only if ApplyView
                // brings it back and fits it to the present window.
                MoveCamera(3, 2);
                GetManager().ApplyView(view);
                const QImage after = Look();
                for (const auto& text : {near, far})
                    EXPECT_TRUE(
                        QRectF(-1, -1, size.width() + 2, size.height() + 2).contains(GetBox(*text)))
                        << perspective << made.width() << " " << size.width();
                // The picture has to be identical only when the window has the size in which the
                // view was made. Other sizes are held to the boxes alone.
                EXPECT_TRUE(size != made || CountDifferences(after, before) == 0);
            }
        }
}

TEST_F(LitTextTest, HasItsRoomWhenItAppearsInAView) {
    // Notes the seen zoom at the moment visibility changes, which cannot be read from outside
    // while the command runs. The start value 0 makes the later comparison with 1.1 fail if no
    // notice arrives.
    struct Witness : CLitIObsViewportManager {
        explicit Witness(const CLitViewport& viewport) : m_viewport(viewport) {}
        void OnVisibilityChanged(CLitObject*, const std::vector<CLitActor*>&) override {
            m_fZoom = m_viewport.GetSeenZoom();
        }
        const CLitViewport& m_viewport;
        float m_fZoom = 0;
    };
    CLitPreferences::GetInstance().SetShowPaper(false);
    const auto text = AddText("Hinge of the lid", AddMesh("Plate", 0, 0).get(), {}, {0.6f, 0, 0});
    Look();
    const LitForwardRef<CLitView> view = GetManager().CaptureView();
    // The view was captured with the text shown. Hiding it now makes the view bring it back, and
    // this change of visibility is what the witness waits for.
    GetManager().SetActorVisibilityMode(text.get(), LIT_MODE_HIDDEN);
    MoveCamera(3, 2);
    m_viewport->OnSize(250, 180);
    Look();
    // With a smooth time above zero, a zoom that grew gradually would still be too small when the
    // text appears. The witness must already see the final value.
    GetManager().SetCameraSmoothTime(2);
    LitValue<Witness> witness(*m_viewport);
    GetManager().AddObserver(&*witness);
    const auto command = LitMake<CLitCmdChangeView>(m_viewport.get());
    command->SetView(view);
    command->Apply();
    // The observer is a local object that refers to the viewport, so it is taken off the manager
    // before it goes out of scope.
    GetManager().RemoveObserver(&*witness);
    EXPECT_GT(witness->m_fZoom, 1.1f);
    EXPECT_TRUE(QRectF(-1, -1, 252, 182).contains(GetBox(*text)));
    Look();
    EXPECT_EQ(m_viewport->GetSeenZoom(), witness->m_fZoom);
}

TEST_F(LitTextTest, IsSeenAgainWithAllTheRest) {
    CLitPreferences::GetInstance().SetShowPaper(false);
    AddMesh("Box", -1, 0);
    const auto text = AddText("Hinge of the lid", AddMesh("Lid", 1, 0).get(), {}, {1.4f, 0.3f, 0});
    const QRectF window({}, SIZE);
    Look();
    const QRectF before = GetBox(*text);
    // The test needs a text that is cut off at first. Otherwise the fit would have nothing to
    // correct.
    EXPECT_FALSE(window.contains(before));
    GetManager().SetCameraSmoothTime(0);
    CLitUICommands(m_viewport.get(), m_core.get()).ZoomFitAll();
    EXPECT_TRUE(window.adjusted(-1, -1, 1, 1).contains(GetBox(*text)));
    EXPECT_EQ(m_viewport->GetSeenZoom(), 1); // whoever keeps the camera keeps the picture
    GetHistory().Undo();
    // Undo has to restore the earlier camera, so the text is cut off again just as before.
    // Rounding to whole pixels absorbs small errors of calculation.
    EXPECT_EQ(GetBox(*text).toRect(), before.toRect());

    // Also from far away, where it was whole.
    const auto remote = AddText("Pin", nullptr, {}, {-12, 0, 0});
    // At this height the distant text is whole already, so being cut off cannot be the reason for
    // counting it. The fit must still include it along with the first text.
    MoveCamera(0, 20);
    Look();
    ASSERT_TRUE(window.contains(GetBox(*remote)));
    CLitUICommands(m_viewport.get(), m_core.get()).ZoomFitAll();
    EXPECT_TRUE(window.adjusted(-1, -1, 1, 1).contains(GetBox(*text) | GetBox(*remote)));
}

TEST_F(LitTextTest, LeavesTheModelItsRoom) {
    CLitPreferences::GetInstance().SetShowPaper(false);
    GetManager().SetCameraSmoothTime(0);
    const auto part = AddMesh("Plate", 0, 0);
    const auto text = AddText("Lid", part.get(), {}, {0, 3, 0});
    // The fit is done in a square window and checked in another shape, so room for the high label
    // must not be gained by pushing the part out.
    m_viewport->OnSize(400, 400);
    MoveCamera(0, 8);
    Look();
    CLitUICommands(m_viewport.get(), m_core.get()).ZoomFitAll();
    Look();
    m_viewport->OnSize(SIZE.width(), SIZE.height());
    Look();
    const CLitBBox box = part->GetWorldBound();
    const auto projection = LitViewProjection::Of(m_viewport.get());
    // Screen y grows downwards, so the upper corner of the box has the smaller y. The rectangle
    // therefore starts at high.y and its height is low.y - high.y.
    const sglVec2f low = projection->Project(box.min), high = projection->Project(box.max);
    EXPECT_TRUE(
        QRectF(-1, -1, SIZE.width() + 2, SIZE.height() + 2)
            .contains(GetBox(*text) | QRectF(low.x, high.y, high.x - low.x, low.y - high.y)));
}

TEST_F(LitTextTest, LinesKeepClearOfEachOther) {
    // The first line has letters that reach below the base line and the second has tall capitals,
    // so lines set too closely would touch.
    const auto text = AddText("gypq\nHHHH", nullptr, {});
    const QImage picture = Look();
    // Three pixels are taken off on each side so that the edge of the box is not counted as ink.
    const QRect box = GetBox(*text).toAlignedRect().adjusted(3, 3, -3, -3);
    int lines = 0;
    bool wasInked = false;
    for (int y = box.top(); y <= box.bottom(); ++y) {
        bool isInked = false;
        for (int x = box.left(); x <= box.right(); ++x)
            isInked |= qGray(picture.pixel(x, y)) < 100;
        // Counts changes from a blank row to an inked one. For rows blank, ink, ink, blank, ink
        // the result is 2. Lines that touch would form one run and give 1.
        lines += isInked && !wasInked;
        wasInked = isInked;
    }
    EXPECT_EQ(lines, 2);
}

// Texts that appear together share a texture. Once there are too many textures, all get a new one.
TEST_F(LitTextTest, LabelsThatCameOneByOneKeepTheirLooks) {
    constexpr int COLUMNS = 8;
    for (int i = 0; i < 70; ++i) {
        // Fills rows of eight from the bottom up. Label 9 is in column 1 and row 1, at x = 0.35 -
        // 1.4 = -1.05 and y = 0.2 - 1 = -0.8.
        const sglVec3f place{float(i % COLUMNS) * 0.35f - 1.4f, float(i / COLUMNS) * 0.2f - 1, 0};
        AddText(QString::number(i), nullptr, place, {});
        // Drawing after each label keeps them from appearing together. From label 60 on, a second
        // drawing with nothing changed must give the same pixels.
        const QImage before = Look();
        if (i >= 60) {
            EXPECT_EQ(CountDifferences(before, Look()), 0) << i;
        }
    }
}

TEST_F(LitTextTest, FollowsItsPartUnlessItIsOnThePaper) {
    const auto group = AddGroup("Door");
    const auto part = AddMesh("Plate", 0, 0, group.get());
    const auto move = [&](CLitKAssyGroup& moved, const CLitFrame& frame) {
        CLitLocation location;
        location.SetFrame(frame, true);
        Set<CLitPropLocation>(moved, u"Actor.Location", location);
    };
    // Parts that nobody observes are moved in a quicker way.
    for (const float x : {0.2f, 0.1f, 0.0f})
        move(*group, At(x)), Look();
    const auto text = AddText("Hinge", part.get(), {});
    const QRect start = FindInk(Look());
    move(*group, At(-0.5f));
    // Half a unit to the left is 100 pixels, so one unit covers 200 pixels in this view.
    EXPECT_EQ(FindInk(Look()), start.translated(-100, 0));

    text->SetCalloutAlignment(LIT_ALIGN_FREE_2D);
    move(*part, At(0, -0.5f));
    MoveCamera(0.3f, 3);
    // Once fixed to the paper, the ink ignores both the moved part and the moved camera. The frame
    // in the world still follows: -0.5 in x comes from the group and -0.5 in y from the part.
    EXPECT_EQ(FindInk(Look()), start.translated(-100, 0));
    EXPECT_TRUE(text->GetWorldFrame().GetOrigin().equals({-0.5f, -0.5f, 0}, 1e-5));
}

TEST_F(LitTextTest, WhatIsFixedToTheSheetStaysWhenTheEyeHasPassedItsPart) {
    const auto text = AddText("Hinge", AddMesh("Plate", 0, 0).get(), {});
    // Without an attachment the ink is the label alone, so no leader changes its extent as the eye
    // moves.
    text->GetDrawText()->m_nAttachKind = LIT_ATTACH_NONE;
    AddPlate<CLitActorMesh>(0, 0, -20, nullptr);
    const QRect ink = FindInk(Look());
    text->SetCalloutAlignment(LIT_ALIGN_FREE_2D);
    m_viewport->GetCamera()->SetPerspectiveMode(true);
    // The eye goes from in front of the part to its very place, then past it and back again. The
    // plate at -20 stays ahead throughout, so picking must prefer the label to what lies behind
    // it.
    for (const float z : {3.0f, 0.0f, -5.0f, 3.0f}) {
        SCOPED_TRACE(z);
        m_viewport->GetCamera()->SetFrame({{0, 0, z}, {1, 0, 0}, {0, 1, 0}});
        EXPECT_EQ(FindInk(Look()), ink);
        EXPECT_EQ(GetSelections().PickAt(GetSelections().GetPickArea(ink.center())), text.get());
    }
}

TEST_F(LitTextTest, WhereItIsFixedItIsInTheSavedDocument) {
    AddText("Hinge", AddMesh("Plate", 0, 0).get(), {})->CaptureNeutralSet();
    const QTemporaryDir folder;
    for (const int alignment : {LIT_ALIGN_FREE_2D, LIT_ALIGN_FREE_3D}) {
        SCOPED_TRACE(alignment);
        // The text is fetched anew in each round, because the round before has replaced the
        // document with the reopened one.
        const LitActorList texts = GetScene().GetActors(LitActorCategory::LIT_TEXTS);
        ASSERT_EQ(texts.size(), 1u);
        MoveCamera(0.3f, 3);
        // The text first goes to a corner and is drawn there, then it is fixed. What must be saved
        // is thus the place where it was last seen, not the one where it was created.
        for (const int choice : {int(LIT_ALIGN_BOTTOM_LEFT), alignment}) {
            Look();
            const auto value = LitMake<CLitPropEnum>(u"Text.CalloutAlignment");
            value->SetValue(std::uint32_t(choice));
            value->SetChanged(true);
            const auto command = LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager());
            command->GetMap().SetProperty(texts.front(), value);
            GetHistory().PushCommand(command);
        }
        const QRect ink = FindInk(Look());
        const QString path = folder.filePath("fixed.vrk");
        ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));
        ShowDocument(path);
        // The ink can be compared only under the same camera as before saving.
        MoveCamera(0.3f, 3);
        EXPECT_EQ(FindInk(Look()), ink);
    }
}

TEST_F(LitTextTest, ShowsPropertiesOfItsPart) {
    const auto group = AddGroup("G");
    group->SetDisplayName("Door");
    const auto part = AddMesh("Plate", 0, 0, group.get());
    const auto text = AddText("", part.get(), {});
    part->StoreArea(250);
    AddGroup("Pin #3 (2)")->SetDisplayName("Pin");
    const auto weight = LitMake<CLitPropString>(u"Meta.Weight (kg)");
    weight->SetValue("7");
    part->AddMetaProperty(weight);
    const auto length = LitMake<CLitPropNumerical<float>>(u"Meta.Length");
    length->SetUnitType(CLitUnit::LIT_UNIT_LENGTH);
    length->SetValue(1200);
    part->AddMetaProperty(length);
    const auto angle = LitMake<CLitPropNumerical<float>>(u"Meta.Slope");
    angle->SetUnitType(CLitUnit::LIT_UNIT_ANGLE);
    angle->SetValue(0.6f);
    part->AddMetaProperty(angle);
    // The quoted unit begins with two spaces. These two spaces tell a number that is to be
    // converted from one that merely has some text after it.
    EXPECT_EQ(MakeQuotedUnit(*angle, *m_core->GetUnitManager()), "  Deg");
    const auto height = LitMake<CLitPropNumerical<std::int32_t>>(u"Meta.Height");
    height->SetUnitType(CLitUnit::LIT_UNIT_LENGTH);
    height->SetValue(15);
    part->AddMetaProperty(height);
    // With one space before mm² the raw 250.000000 stays, with two it becomes 2.50 cm². "  max."
    // is no unit and changes nothing. The slope gives 0.6 * 180 / pi = 34.38 degrees, and a whole
    // number keeps no decimals. Level 1 is the group above the part. Names may hold hashes and
    // brackets, so the first of these does not end a placeholder. An unknown object gives ERROR,
    // and an unclosed placeholder stays as typed.
    const struct {
        const char *string, *linked, *shown;
    } cases[] = {{"A $(Actor.Name)!", "Text String", "A Plate!"},
                 {"$(Actor.Prop.Area)", "Text String", "250.000000"},
                 {"$(0#Actor.Prop.Area) mm²", "Text String", "250.000000 mm²"},
                 {"$(0#Actor.Prop.Area)  mm²!", "Text String", "2.50 cm²!"},
                 {"$(0#Meta.Length)  mm, $(0#Meta.Length)  max.", "Text String",
                  "1200.00 mm, 1200.000000  max."},
                 {"$(0#Meta.Slope)  Deg", "Text String", "34.38 Deg"},
                 {"$(0#Meta.Height)  mm, $(0#Meta.Height)", "Text String", "15 mm, 15"},
                 {"$(1#Actor.Name) (see #2)", "Text String", "Door (see #2)"},
                 {"$(Pin #3 (2)#Actor.Name)!", "Text String", "Pin!"},
                 {"$(Meta.Weight (kg)) or $(0#Meta.Weight (kg))!", "Text String", "7 or 7!"},
                 {"$(1c07.Bolt (2)#Actor.Name)!", "Text String", "ERROR!"},
                 {"$(Actor.Name", "Text String", "$(Actor.Name"},
                 {"", "Text String", " "},
                 {"unused", "Actor.Name", "Plate"},
                 {"unused", "Level 1", "Door"}};
    for (const auto& [string, linked, shown] : cases) {
        text->SetString(string);
        text->SetLinkedPropertyName(linked);
        EXPECT_EQ(text->GetDrawText()->GetDisplayedText().toStdString(), shown);
    }

    CLitUnit unnamed = m_core->GetUnitManager()->GetAreaUnit();
    // The area unit is set to show no name, but the quoted unit in the text asks for one, so cm²
    // must still appear.
    unnamed.m_nShowName = CLitUnit::LIT_UNIT_NO_NAME;
    m_core->GetUnitManager()->SetAreaUnit(unnamed);
    text->SetLinkedPropertyName("Text String");
    text->SetString("$(0#Actor.Prop.Area)  mm²");
    EXPECT_EQ(text->GetDrawText()->GetDisplayedText().toStdString(), "2.50 cm²");
}

TEST_F(LitTextTest, EveryKindLooksTheSameAsACopyAndAfterReopening) {
    const auto left = AddMesh("Left", -0.6f, 0), right = AddMesh("Right", 0.6f, 0);
    std::vector<LitRef<CLitText>> texts;
    // Background, line end and height vary with the kind, so the kinds do not share one look. Kind
    // 3 gets background 3, end 0 and the greater height of 0.6.
    for (int kind = LIT_ATTACH_NONE; kind <= LIT_ATTACH_ARC_TOOLTIP; ++kind) {
        const float x = float(kind) / 4 - 1.3f;
        const auto text = AddText(QString::number(kind) + "g", left.get(), {x, 0.1f, 0},
                                  {0.1f, 0.4f + 0.2f * float(kind % 2), 0});
        Set<CLitPropEnum>(*text, u"Text.DrawAnchor", kind);
        Set<CLitPropEnum>(*text, u"Text.Bk", kind % 6);
        Set<CLitPropVect>(*text, u"Text.Position.Center", sglVec3f{-0.1f, 0, 0});
        Set<CLitPropEnum>(*text, u"ActorCurve.Extremity.End", kind % 3);
        texts.push_back(text);
    }
    const auto several = AddText<CLitTextMultiplePoints>("$(Actor.Name)\nand more", left.get(),
                                                         {-0.6f, -0.1f, 0}, {0.3f, -0.5f, 0});
    AddTextAnchor(*several, 1, right.get(), {0.5f, -0.1f, 0});
    Set<CLitPropNumerical<std::uint32_t>>(*several, u"Text.Height", 20);
    Set<CLitProp<bool>>(*several, u"Text.Halo", true);
    const auto callout = AddText<CLitCallout>("7", right.get(), {0.7f, 0, 0});
    callout->SetCalloutAlignment(LIT_ALIGN_RIGHT);
    const auto callouts =
        AddText<CLitCalloutMP>("8", right.get(), {0.7f, -0.1f, 0}, {0.2f, -0.6f, 0});
    AddTextAnchor(*callouts, 1, right.get(), {0.6f, -0.15f, 0});
    // The callout has to be drawn once in its automatic place before it is fixed to the paper
    // there.
    Look();
    callouts->SetCalloutAlignment(LIT_ALIGN_FREE_2D);
    texts.insert(texts.end(), {several, callout, callouts});
    const QImage picture = Look();
    ASSERT_FALSE(FindInk(picture).isEmpty());

    for (const LitRef<CLitText>& text : texts) {
        const LitRef<CLitText> copy = LitClone(*text);
        copy->SetName(text->GetName() + "Copy");
        GetRoot().AddChild(copy.get());
        LitActorList taken;
        GetScene().TakeIn({copy.get()}, taken);
        // The original is hidden after its copy has joined the scene. Left visible, it would cover
        // up a copy that is drawn wrongly or not at all.
        GetManager().SetActorVisibilityMode(text.get(), LIT_MODE_HIDDEN);
        text->SetVisibilityState(LIT_INVISIBLE, false);
    }
    EXPECT_TRUE(Look() == picture) << "copies";
    SaveAndReopen();
    // Copies must match exactly, while a reopened document may differ in fewer than 50 pixels.
    EXPECT_LT(CountDifferences(Look(), picture), 50) << "reopened";
}

TEST_F(LitTextTest, WhatItsAuthorDrewBesideItStaysThereInTheFile) {
    const auto text = AddText("Hinge", AddMesh("Plate", 0, 0).get(), {});
    const auto underline = LitMake<CLitDrawPolyline>();
    underline->m_bEnabled = true;
    underline->SetPoints({{0.4f, 0.3f, 0}, {0.8f, 0.3f, 0}});
    text->GetGeometryGeode()->addGeometry(underline.get());
    text->CollectDrawables();
    text->AddComponent(underline.get());
    // The state at rest is recorded for the line as well as for the text, before either is moved.
    for (CLitModifiable* const object : std::initializer_list<CLitModifiable*>{&*text, &*underline})
        object->CaptureNeutralSet();
    const QImage atRest = Look();
    // As a view does it.
    Set<CLitPropVect>(*text, u"Text.Position", sglVec3f{-0.9f, 0.5f, 0});
    // Makes sure that the move really shows. Without this the comparison after reopening could
    // pass with a text that never left its place.
    EXPECT_GT(CountDifferences(Look(), atRest), 500);
    SaveAtRestAndReopen();
    EXPECT_LT(CountDifferences(Look(), atRest), 50);
}

TEST_F(LitTextTest, FramedComponentsLieWhereItIsDrawn) {
    const auto text = AddText("Hinge", AddMesh("Plate", 0, 0).get(), {0.1f, 0.1f, 0});
    const QRect ink = FindInk(Look());
    std::vector<FramedComponent> components;
    text->GetFramedComponents(components);
    ASSERT_EQ(components.size(), 3u);
    const sglVec3f tip = text->GetWorldFrame().PointToGlobal(components[1].m_frame.GetOrigin());
    // The tip is attached at 0.1 to the right and 0.1 up. At 200 pixels per unit that is 20 pixels
    // each way from (300, 200), which gives (320, 180).
    EXPECT_LE((Project(tip) - QPointF(320, 180)).manhattanLength(), 2);
    const auto& label = dynamic_cast<const CLitDrawText&>(*components[2].m_pComponent);
    const QPointF baseLine = Project(text->GetWorldFrame().PointToGlobal(label.GetTextPosition()));
    EXPECT_NEAR(baseLine.x(), ink.left(), 2);
    EXPECT_EQ(label.GetDisplayedText(), "Hinge");
}

TEST_F(LitTextTest, ALargeImageShowsItWhereTheWindowDoes) {
    const auto text = AddText("Hinge", AddMesh("Plate", 0, 0).get(), {});
    for (const int alignment : {LIT_ALIGN_FREE_3D, LIT_ALIGN_FREE_2D, LIT_ALIGN_BOTTOM_LEFT}) {
        SCOPED_TRACE(alignment);
        text->SetCalloutAlignment(alignment);
        const QRectF ink = FindInk(Look());
        const QRectF sheet = LitViewProjection::Of(m_viewport.get())->GetPaperExtent();
        const QImage image = TakeLargeImage();
        const QRectF large = FindInk(image);
        // Pixels of the image for one pixel of the sheet. Dividing by it and adding the sheet's
        // corner turns a place in the image into a place in the window, where the two inks may
        // differ by two pixels.
        const double scale = image.width() / sheet.width();
        EXPECT_GT(scale, 2);
        EXPECT_NEAR(large.width() / scale, ink.width(), 2);
        EXPECT_LE((large.center() / scale + sheet.topLeft() - ink.center()).manhattanLength(), 2);
        // Taking the image must leave the window as it was, whatever the alignment.
        EXPECT_EQ(FindInk(Look()), ink);
    }
}

TEST_F(LitTextTest, SymbolsOfALargeImageHaveThinLines) {
    // The text is a blank, so the ink found in the image is the symbol alone.
    const auto text = AddText(" ", AddMesh("Plate", 0, 0).get(), {});
    text->GetDrawText()->SetSymbol(LIT_SYMBOL_PRE, LIT_SYMBOL_DIAMETER);
    const QImage image = TakeLargeImage();
    const QRect symbol = FindInk(image);
    EXPECT_GT(symbol.width(), 20);
    int inked = 0;
    // Counts strongly blue pixels inside the symbol's rectangle. A drawing enlarged with thick
    // strokes would fill a third of it or more.
    for (int y = symbol.top(); y <= symbol.bottom(); ++y)
        for (int x = symbol.left(); x <= symbol.right(); ++x)
            inked += qBlue(image.pixel(x, y)) > 240 && qRed(image.pixel(x, y)) < 128;
    EXPECT_LT(inked, symbol.width() * symbol.height() / 3);
}

TEST_F(LitTextTest, LeadersCrossThePictureBetweenEndsThatLieOutside) {
    // The part lies beyond the right edge and the text beyond the left one. What differs from the
    // empty picture is therefore the leader, which must cross at least half of the window's width.
    const auto part = AddMesh("Plate", 4, 0);
    const QImage empty = Look();
    const auto text = AddText("Hinge", part.get(), {}, {-8, 0.2f, 0});
    for (int kind = LIT_ATTACH_MODEL; kind <= LIT_ATTACH_ARC_TOOLTIP; ++kind) {
        text->GetDrawText()->m_nAttachKind = kind;
        EXPECT_GT(CountDifferences(Look(), empty), SIZE.width() / 2) << kind;
    }
}

TEST_F(LitTextTest, ItsEndIsSeenWhenItsBeginningHasLeftTheWindow) {
    AddText("Hinge of the left door", AddMesh("Plate", 0, 0).get(), {}, {0.1f, 0.1f, 0});
    const int whole = FindInk(Look()).width();
    // Moving the eye by 1.8 shifts the picture 360 pixels to the left at 200 pixels per unit, so
    // the beginning is lost but a good part of the end remains.
    m_viewport->GetCamera()->SetFrame(At(1.8f, 0, 10));
    const int rest = FindInk(Look()).width();
    EXPECT_GT(rest, whole / 4);
    EXPECT_LT(rest, whole);
}

TEST_F(LitTextTest, AnEndOnTheScreenStaysThereWhenItsGroupIsMoved) {
    const auto text = AddText<CLitTextMultiplePoints>("Both", nullptr, {});
    const auto end = LitMake<CLitAnchor2D>();
    end->m_nId = 1;
    end->SetOrigin({0.25f, 0.75f, 0});
    text->AddAnchor(end.get());
    const auto group = AddGroup("G");
    // The text leaves the root before it joins the group, so it has one parent when the group is
    // moved.
    GetRoot().RemoveChild(text.get());
    group->AddChild(text.get());
    const auto move = LitMake<CLitCmdTransform>(m_core.get());
    move->SetFromWorldMatrix({group.get()}, sglMatrixf::translation({2, 3, 0}), {});
    GetHistory().PushCommand(move);
    // The target lies in the model and takes on the translation. The second end is given on the
    // screen and must keep its numbers exactly.
    EXPECT_EQ(text->FindAnchor(LIT_ANCHOR_TARGET)->GetOrigin(), sglVec3f(2, 3, 0));
    EXPECT_EQ(text->FindAnchor(1)->GetOrigin(), sglVec3f(0.25f, 0.75f, 0));
}

TEST_F(LitTextTest, AMagneticLineMovesItOnThePaper) {
    const auto text = AddText("Hinge", AddMesh("Plate", 0, 0).get(), {});
    const QRect ink = FindInk(Look());
    std::vector<CLitMagnetPoint> before, after;
    text->GetMagnetPoints(before);
    // The translation is in pixels with y downwards, so the ink moves 30 to the left and 20 down.
    // A text moved like this becomes fixed to the paper.
    text->MoveByMagnet(sglMatrixf::translation({-30, 20, 0}));
    text->GetMagnetPoints(after);
    ASSERT_EQ(after.size(), 5u);
    EXPECT_TRUE(after[0].m_position.equals(before[0].m_position + sglVec3f{-30, 20, 0}, 0.01));
    EXPECT_EQ(FindInk(Look()), ink.translated(-30, 20));
    EXPECT_EQ(text->GetCalloutAlignment(), LIT_ALIGN_FREE_2D);
}

TEST_F(LitTextTest, AbsurdValuesOfAFileAreDrawnWithoutHarm) {
    const auto part = AddMesh("Plate", 0, 0);
    const auto first = AddText("$(Text.String)", part.get(), {}),
               second = AddText("B", &*first, {});
    // Closes a circle: the second text hangs on the first, and the first now gets its target from
    // the second. Its string also quotes itself, and the next text is its own owner.
    first->FindAnchor(LIT_ANCHOR_TARGET)->SetOwner(second.get(), false);
    const auto own = AddText("$(Text.String)", part.get(), {});
    own->FindAnchor(LIT_ANCHOR_TARGET)->SetOwner(own.get(), false);
    for (const int height : {0, -1, -2000000000, 2000000000}) {
        const auto text = AddText<CLitCallout>(QString(3000, u'W'), part.get(), {});
        CLitLogFont font = text->GetDrawText()->GetFont();
        // Half the absolute height gives point sizes of 0, 0.5 and a thousand million, on a label
        // of 3000 wide letters.
        font.SetPointSize(std::abs(double(height)) / 2);
        text->SetFont(font);
        text->SetCalloutAlignment(height < 0 ? LIT_ALIGN_PERIMETRIC : LIT_ALIGN_CIRCLE);
    }
    const auto odd = AddText("C", part.get(), {}, {1e30f, -1e30f, 1e30f});
    odd->GetDrawText()->m_nAttachKind = odd->GetDrawText()->m_nBackground = 77;
    odd->SetCalloutAlignment(-5);
    odd->SetLinkedParentLevel(1000000);
    // The values have to pass through writing, reading, drawing and picking. Getting through these
    // steps with a picture of the right size is the result.
    SaveAndReopen();
    EXPECT_EQ(Look().size(), SIZE);
    Click({300, 200});
}

} // namespace

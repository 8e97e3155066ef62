/*
 * Puts one light into a test document and checks what it does to rendered pixels, and how its
 * state and anchors come through undo, views, saving and dragging. Every test starts with the
 * source at (0, 0, 4) and the target at the origin, so the light first aims along (0, 0, -1).
 * Changes made with test::ChangeValue can be taken back through GetHistory, and several tests rely
 * on that to return to an earlier state. Tests that save call CaptureNeutralSet beforehand and
 * then look the light up in the reopened document with FindTwin.
 */
#include "engine/actors/lights/LitLight.h"

#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/selection/LitSelection.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/property/LitPropColor.h"
#include "sgl/nodes/sglLight.h"
#include "tests/engine/actors/StageFixture.h"

namespace {

class LightTest : public StageFixture {
protected:
    void SetUp() override {
        StageFixture::SetUp();
        m_light = AddActor<CLitLight, CLitDrawLight>();
        Place(CLitLight::SOURCE, {0, 0, 4});
        Place(CLitLight::TARGET, {0, 0, 0});
    }
    // Sends a fresh anchor as an edit of the property "Anchor.<id>", so one Undo takes one
    // placement back. The point is in world coordinates. With an owner the anchor rides on that
    // actor; without one it stands free.
    void Place(CLitLight::Handle id, const sglVec3f& point, CLitActor* owner = nullptr) {
        CLitAnchor3D handle;
        handle.m_nId = id;
        handle.SetOwner(owner);
        handle.SetWorldFrame(At(point.x, point.y, point.z));
        test::ChangeValue<CLitPropAnchor>(*m_light, QStringLiteral("Anchor.%1").arg(id), handle);
    }
    // The view is also entered in the viewport manager's list, so the document knows it and not
    // just the test.
    LitRef<CLitView> CaptureView(const QString& name) {
        const auto view = m_core->GetViewManager()->CaptureView(*m_viewport, name, false);
        m_core->GetViewportManager()->GetViews().AddUnique(view);
        return view;
    }
    // The cast to a reference throws std::bad_cast unless the scene light is a spot, so this works
    // only in tests that leave the type a spot light.
    static sglVec3f GetAim(const CLitLight& light) {
        return dynamic_cast<sglSpotLight&>(*light.GetSceneLight()).getDirection();
    }

    LitRef<CLitLight> m_light;
};

TEST_F(LightTest, EachTypeLightsTheSceneFromItsSource) {
    // The top face lies at z = 0 and looks towards the light at z = 4. A source at z = -4 is
    // behind the block and leaves that face dark.
    AddBlock({-1, -1, -1}, {1, 1, 0}, {255, 255, 255});
    test::ChangeValue<CLitPropColor>(*m_light, u"Light.ColorDiffuse", CLitColor(0, 255, 0));
    // Without a highlight the green diffuse light alone decides the colour of the white block.
    test::ChangeValue<CLitPropColor>(*m_light, u"Light.SpecularColor", CLitColor(0, 0, 0));
    GetRenderer().SetLightingMode(0);
    // Renders anew on each call. Under white light the block would have as much red as green, so a
    // lead of 100 can only come from the green light.
    const auto isGreen = [&] {
        Photograph();
        return ColorAt({}).green() > ColorAt({}).red() + 100;
    };
    for (const LitLightKind type : {LIT_LIGHT_POSITIONAL, LIT_LIGHT_DIRECTIONAL, LIT_LIGHT_SPOT}) {
        test::ChangeValue<CLitPropEnum>(*m_light, u"Light.Type", type);
        EXPECT_TRUE(isGreen()) << type;
        Place(CLitLight::SOURCE, {0, 0, -4});
        EXPECT_FALSE(isGreen()) << type;
        // Takes back the move of the source alone; the type stays, and the next type starts with
        // the light in front again.
        GetHistory().Undo();
    }
    test::ChangeValue<Flag>(*m_light, u"Light.OnOff", false);
    EXPECT_FALSE(isGreen());
    GetHistory().Undo();
    EXPECT_TRUE(isGreen());
}

TEST_F(LightTest, PartsThatAreSelectedWithItKeepTheirProperties) {
    const auto a = AddBlock({-1, -1, -1}, {0, 1, 0}), b = AddBlock({0, -1, -1}, {1, 1, 0});
    LitValue<CLitSelection> selection;
    *selection += CLitSelection::ObjectList{m_light.get(), a.get(), b.get()};
    CLitPropertyManager& manager = *m_core->GetPropertyManager();
    manager.OnSelectionChanged(nullptr, &*selection);
    const std::int32_t color = IdOf(u"Actor.Color");
    EXPECT_TRUE(manager.GetShownProperties().HasProperty(color));
    // The light has no such property. That must neither hide the colour of the blocks nor put the
    // light among the objects it applies to.
    EXPECT_EQ(manager.GetObjectsOf(color), (CLitSelection::ObjectSet{a, b}));
}

TEST_F(LightTest, SwitchedOnAgainItShinesAlsoAfterSaving) {
    // While the light is off its intensity reads 0 and is read-only, so the 0.6 has to be
    // remembered apart from the shown value, in this document and in the file.
    m_light->SetIntensity(0.6f);
    m_light->SetOn(false);
    const auto seen = m_light->FindModifier(IdOf(u"Light.Intensity"), false);
    EXPECT_EQ(0, dynamic_cast<Real&>(*seen->GetProperty()).GetValue());
    EXPECT_TRUE(seen->GetProperty()->GetMarks() & LIT_PROP_READ_ONLY);
    m_light->CaptureNeutralSet();
    const LitRef<CLitVornic> opened = SaveAndOpen();
    CLitLight* const twin = FindTwin(*opened, *m_light);
    ASSERT_TRUE(twin);
    EXPECT_FALSE(twin->GetSceneLight()->isOn());
    // The direction has to be restored from the anchors even though the light is off.
    EXPECT_TRUE(IsNearPoint({0, 0, -1}, GetAim(*twin)));
    for (CLitLight* const light : {m_light.get(), twin}) {
        test::ChangeValue<Flag>(*light, u"Light.OnOff", true);
        EXPECT_EQ(0.6f, ValueOf<Real>(*light, u"Light.Intensity"));
    }
}

TEST_F(LightTest, SwitchedOnInAViewThatWasMadeInTheDarkItShinesThereAsBefore) {
    m_light->SetIntensity(0.4f);
    m_light->CaptureNeutralSet();
    CLitViewportManager& manager = *m_core->GetViewportManager();
    const LitRef<CLitView> bright = CaptureView("Bright");
    m_light->SetOn(false);
    const LitRef<CLitView> dark = CaptureView("Dark");
    manager.ApplyView(dark);
    test::ChangeValue<Flag>(*m_light, u"Light.OnOff", true);
    // The light was switched on while the dark view was applied, so from then on that view must
    // show it lit as well. Coming back to it after the bright one proves that neither view spoils
    // the other.
    for (const LitRef<CLitView>& view : {dark, bright, dark}) {
        manager.ApplyView(view);
        EXPECT_TRUE(m_light->GetSceneLight()->isOn());
        EXPECT_EQ(0.4f, ValueOf<Real>(*m_light, u"Light.Intensity"));
    }
}

// Older documents have no other intensity for lights that are off.
TEST_F(LightTest, OffWithoutIntensityItShinesOnceItIsSwitchedOn) {
    // With 0 set before switching off there is no earlier brightness to return to, so switching on
    // must fall back to 1.
    m_light->SetIntensity(0);
    m_light->SetOn(false);
    m_light->CaptureNeutralSet();
    const LitRef<CLitVornic> opened = SaveAndOpen();
    CLitLight* const twin = FindTwin(*opened, *m_light);
    ASSERT_TRUE(twin);
    twin->SetOn(true); // as an animation does
    EXPECT_EQ(1, ValueOf<Real>(*twin, u"Light.Intensity"));

    const LitRef<CLitView> dark = CaptureView("Dark");
    m_core->GetViewportManager()->ApplyView(dark);
    test::ChangeValue<Flag>(*m_light, u"Light.OnOff", true);
    EXPECT_EQ(1, ValueOf<Real>(*m_light, u"Light.Intensity"));
    // The passes run on, undone, redone. The view is applied again in each, which shows that undo
    // and redo also reach the state that the view holds: 1 when on, 0 when off.
    for (const bool isOn : {true, false, true}) {
        m_core->GetViewportManager()->ApplyView(dark);
        EXPECT_EQ(isOn, m_light->GetSceneLight()->isOn());
        EXPECT_EQ(isOn ? 1 : 0, ValueOf<Real>(*m_light, u"Light.Intensity"));
        isOn ? GetHistory().Undo() : GetHistory().Redo();
    }
}

TEST_F(LightTest, FadedOutItIsDarkAgainAfterUndoAndInItsView) {
    m_light->CaptureNeutralSet();
    // A light faded to 0 is still on, unlike one that is switched off. Undoing the switch must
    // therefore give 0 back and not the fallback of 1.
    test::ChangeValue<Real>(*m_light, u"Light.Intensity", 0);
    const LitRef<CLitView> faded = CaptureView("Faded");
    test::ChangeValue<Flag>(*m_light, u"Light.OnOff", false);
    GetHistory().Undo();
    EXPECT_EQ(0, ValueOf<Real>(*m_light, u"Light.Intensity"));
    // Leaves 0.4 as the remembered intensity, which must not leak into the faded view when that
    // switches the light on again.
    m_light->SetIntensity(0.4f);
    m_light->SetOn(false);
    m_core->GetViewportManager()->ApplyView(faded);
    EXPECT_TRUE(m_light->GetSceneLight()->isOn());
    EXPECT_EQ(0, ValueOf<Real>(*m_light, u"Light.Intensity"));
}

TEST_F(LightTest, ItFollowsThePartThatItsTargetIsDroppedOn) {
    const auto part = AddBlock({0.5f, -0.5f, -1}, {1.5f, 0.5f, 0});
    Photograph();
    // The drag works on a clone of the anchor, so the light changes only through the drag calls.
    const LitRef<CLitAnchor> target = LitClone(*m_light->FindAnchor(CLitLight::TARGET));
    m_light->OnAnchorDragStart(target.get());
    // The drop point hangs 2 above the part. The expected aim (1, 0, -4) leads from (0, 0, 4) to
    // (1, 0, 0), so the target must have landed on the top face; left at z = 2 it would give (1,
    // 0, -2).
    target->SetOrigin({1, 0, 2});
    m_light->OnAnchorDragEnd(target.get());
    EXPECT_TRUE(IsNearPoint(sglVec3f{1, 0, -4}.normalized(), GetAim(*m_light), 0.01f));

    // Cloned after the drop, so the copy has to follow the same part. Moved by 3, the target is at
    // (4, 0, 0), and (4, 0, -4) normalized is the direction expected below.
    const LitRef<CLitLight> copy = LitClone(*m_light);
    CLitLocation moved = part->GetLocalLocation();
    moved.Translate({3, 0, 0});
    test::ChangeValue<CLitPropLocation>(*part, u"Actor.Location", moved);
    GetScene().GetSceneRoot();
    for (const CLitLight* const light : {m_light.get(), copy.get()})
        EXPECT_TRUE(IsNearPoint(sglVec3f{1, 0, -1}.normalized(), GetAim(*light), 0.01f));
}

TEST_F(LightTest, ItStaysInItsPlaceOnceThePartThatItRidesOnIsGoneForGood) {
    const auto part = AddBlock({0.5f, -0.5f, -1}, {1.5f, 0.5f, 0});
    part->CaptureNeutralSet();
    // The part comes first in the file.
    GetRoot().RemoveChild(m_light.get());
    // Adding the light again puts it behind the part among the children of the root.
    GetRoot().AddChild(m_light.get());
    Place(CLitLight::SOURCE, {1, 0, 4}, part.get());
    m_light->CaptureNeutralSet();
    const LitRef<CLitVornic> opened = SaveAndOpen();
    CLitLight* const light = FindTwin(*opened, *m_light);
    ASSERT_TRUE(light);
    CLitUICommands(nullptr, opened.get()).DeleteActors({FindTwin(*opened, *part)});
    // With the history cleared, no undo can bring the part back.
    opened->GetCommandManager()->ClearHistory();
    // Changing the light after the loss must not disturb it or its anchor.
    light->SetCutOff(0.2f);
    EXPECT_TRUE(light->GetSceneLight()->isOn());
    const QString path = m_folder.filePath("without.vrk");
    ASSERT_TRUE(opened->GetIOManager()->SaveByExtension({}, path, {}));
    const LitRef<CLitVornic> again = OpenDocument(path);
    for (const CLitLight* const one : {light, FindTwin(*again, *m_light)}) {
        ASSERT_TRUE(one);
        EXPECT_TRUE(IsNearPoint({1, 0, 4},
                                one->FindAnchor(CLitLight::SOURCE)->GetWorldFrame().GetOrigin()));
    }
}

TEST_F(LightTest, AGroupTakesItAlongAndIntoTheFile) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    group->SetName("Group");
    GetRoot().AddChild(group.get());
    GetRoot().RemoveChild(m_light.get());
    group->AddChild(m_light.get());
    m_light->CaptureNeutralSet();
    GetScene().GetSceneRoot();
    const LitRef<CLitView> atRest = CaptureView("at rest");
    CLitLocation moved;
    moved.Translate({3, 0, 0});
    test::ChangeValue<CLitPropLocation>(*group, u"Actor.Location", moved);
    GetScene().GetSceneRoot();
    const LitRef<CLitView> aside = CaptureView("aside");
    // Both anchors must ride with the group: x is 0 at rest and 3 aside. The view applied last is
    // "aside", so the light is saved in the moved place.
    for (const auto& [view, x] : {std::pair(atRest, 0.f), std::pair(aside, 3.f)}) {
        m_core->GetViewportManager()->ApplyView(view);
        GetScene().GetSceneRoot();
        for (const CLitLight::Handle id : {CLitLight::SOURCE, CLitLight::TARGET})
            EXPECT_EQ(m_light->FindAnchor(id)->GetWorldFrame().GetOrigin().x, x);
    }
    const LitRef<CLitVornic> opened = SaveAndOpen();
    opened->GetSceneManager()->GetSceneRoot();
    for (const CLitLight* const light : {m_light.get(), FindTwin(*opened, *m_light)}) {
        ASSERT_TRUE(light);
        EXPECT_TRUE(IsNearPoint({3, 0, 4}, light->GetWorldFrame().GetOrigin()));
        EXPECT_TRUE(IsNearPoint({0, 0, -1}, GetAim(*light)));
    }
}

TEST_F(LightTest, ItsTargetStaysWhereItIsHoweverOftenItsSourceMoves) {
    const sglVec3f target{-0.7f, 123.4f, 5.67f};
    Place(CLitLight::TARGET, target);
    // If the target were worked out anew from the source on each move, rounding would add up over
    // 50 steps. The odd coordinates bring such drift out, and the comparison below is exact, even
    // after saving.
    for (int step = 0; step < 50; ++step) {
        Place(CLitLight::SOURCE, {12.3f, -45.6f + float(step) / 7, 78.9f});
        GetScene().GetSceneRoot();
    }
    m_light->CaptureNeutralSet();
    const LitRef<CLitVornic> opened = SaveAndOpen();
    opened->GetSceneManager()->GetSceneRoot();
    for (const CLitLight* const light : {m_light.get(), FindTwin(*opened, *m_light)})
        EXPECT_EQ(light->FindAnchor(CLitLight::TARGET)->GetWorldFrame().GetOrigin(), target);
}

TEST_F(LightTest, TheCutOffHandleStopsAt45DegreesAndIsUndone) {
    test::ChangeValue<Real>(*m_light, u"Light.Spot.CutOff", 0.1f);
    // The handle is dragged beside the target, 4 away from the source. A radius of 2 gives atan(2
    // / 4) = 0.4636; 9 would give about 1.15 and is held at the maximum.
    for (const auto& [radius, angle] : {std::pair(2.0f, 0.4636f), {9.0f, CLitLight::MAX_CUT_OFF}}) {
        const LitRef<CLitAnchor> handle = LitClone(*m_light->FindAnchor(CLitLight::CUT_OFF));
        m_light->OnAnchorDragStart(handle.get());
        handle->SetOrigin({0, radius, 0});
        m_light->OnAnchorDragEnd(handle.get());
        EXPECT_NEAR(angle, ValueOf<Real>(*m_light, u"Light.Spot.CutOff"), 1e-4);
        // A single step must undo the whole drag.
        GetHistory().Undo();
        EXPECT_EQ(0.1f, ValueOf<Real>(*m_light, u"Light.Spot.CutOff"));
    }
}

TEST_F(LightTest, APlayerHidesItsSymbolWhoseIconShowsWhetherItIsOn) {
    test::ChangeValue<CLitPropEnum>(*m_light, u"Light.Type", LIT_LIGHT_POSITIONAL);
    Photograph();
    // The light stands in front of the middle of the picture, so a symbol drawn there would change
    // this pixel.
    EXPECT_EQ(QColor(0, 0, 160), ColorAt({}));
    for (const bool on : {true, false}) {
        m_light->SetOn(on);
        LookFromFront();
        // Draws the symbol directly, since the normal picture leaves it out. A lit bulb has little
        // blue beside its red; an unlit one has more.
        ShowInWorld([&] { m_light->GetDrawLight()->DrawSymbol(); });
        const QColor bulb = GetPixel(WIDTH / 2, HEIGHT / 2 - 3);
        EXPECT_GT(bulb.red(), 150);
        EXPECT_EQ(on, bulb.blue() < 100);
    }
}

} // namespace

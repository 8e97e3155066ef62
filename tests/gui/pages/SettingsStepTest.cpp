/*
 * Checks that changes of scene and viewport settings can be undone and redone as far as existing
 * shapes, outlines and property lists show it. Each test hands ExpectUndone a change and a way to
 * look at its effect, so the comparison is made on what is drawn or listed and not on the setting
 * itself.
 */
#include "engine/actors/shapes/LitActorPrim.h"
#include "engine/geometry/mesh/LitToColor.h"
#include "engine/geometry/optimize/LitOptimizer.h"
#include "engine/viewport/LitViewportManager.h"
#include "gui/pages/document/LitSettingsStep.h"
#include "tests/engine/paper/WidgetFixture.h"

namespace {

class SettingsStepTest : public WidgetFixture {
protected:
    /// As one step, which is taken back and done again; `describe` tells what is seen of it.
    template <class Change, class Describe>
    void ExpectUndone(Change change, Describe describe) {
        const auto before = describe();
        {
            // Lives only inside this block, so the step is over before the result is read and
            // before Undo is asked for.
            const LitSettingsStep step(*m_core);
            change();
        }
        const auto after = describe();
        // Without a visible difference the checks below would hold even if Undo and Redo did
        // nothing.
        EXPECT_NE(after, before);
        GetHistory().Undo();
        EXPECT_EQ(describe(), before);
        GetHistory().Redo();
        EXPECT_EQ(describe(), after);
    }
};

} // namespace

TEST_F(SettingsStepTest, FlatShapesMoveWithTheirOffset) {
    const auto disc = AddWidget<CLitActorPrim, CLitDrawDomainPoint>();
    Set<CLitPropEnum>(*disc, u"Domain1.DomainType", LIT_DOMAIN_DISC);
    ExpectUndone([&] { m_core->GetViewportManager()->SetPrimitiveOffset(50); },
                 [&] { return CLitOptimizer::GetListBound(disc->GetDrawables(), {}).max.z; });
}

TEST_F(SettingsStepTest, PartsKeepTheirOwnOutlineColours) {
    const CLitColor red(255, 0, 0), green(0, 255, 0);
    std::vector<LitRef<CLitActorMesh>> parts;
    for (int i = 0; i < 2; ++i) {
        parts.push_back(AddPart<CLitActorMesh>({MakeLitTriangle()}));
        parts.back()->BuildRepresentation(parts.back()->GetOutlineMode());
    }
    Set<CLitPropColor>(*parts[1], u"Actor.Outline.Color", red);
    parts[1]->AddNeutralProperty(IdOf(u"Actor.Outline.Color"));
    // Takes the first colour of the first line set of each part, as plain integer triples that the
    // test macros can compare and print.
    const auto getSeen = [&] {
        std::vector<std::array<int, 3>> colors;
        for (const LitRef<CLitActorMesh>& part : parts) {
            const LitDrawableList lines = part->SelectOutline(part->GetOutlineMode());
            const auto& set = dynamic_cast<const sglGeoSet&>(*lines.front());
            const CLitColor color = LitToColor(set.getColors().getColor(0));
            colors.push_back({color.m_nRed, color.m_nGreen, color.m_nBlue});
        }
        return colors;
    };
    CLitViewportManager& settings = *m_core->GetViewportManager();
    ExpectUndone(
        [&] {
            GetScene().SetOutlineColor(green);
            settings.SetOutlineColor(green);
        },
        getSeen);
    EXPECT_EQ(getSeen(), (std::vector<std::array<int, 3>>{{0, 255, 0}, {255, 0, 0}}));
    // The material's colour, which is neither.
    ExpectUndone(
        [&] {
            // The scene is already green after the redo above, so the difference that ExpectUndone
            // asks for has to come with the switch to a colour per actor.
            settings.SetOutlineColorPerActor(true);
            GetScene().SetOutlineColor(green);
        },
        getSeen);
}

TEST_F(SettingsStepTest, PropertiesOfTheSelectionAreShownAsTheyHaveBecome) {
    GetSelections().Select(AddPart<CLitActorMesh>({MakeLitTriangle()}).get());
    // Looks the property up again at each call, so that a set rebuilt by Undo or Redo is read and
    // no old reference is kept.
    const auto getShown = [&] {
        const CLitPropertySet& properties = m_core->GetPropertyManager()->GetShownProperties();
        return properties.Find<CLitPropColor>(u"Actor.Outline.Color")->GetValue().GetColorRef();
    };
    ExpectUndone([&] { GetScene().SetOutlineColor({0, 255, 0}); }, getShown);
}

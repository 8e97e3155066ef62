#include "gui/panels/properties/LitPropList.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropNumerical.h"
#include "tests/engine/annotations/TextFixture.h"
#include "tests/gui/panels/properties/GridUser.h"

#include <QFontDialog>
#include <QTimer>

namespace {

class LitPropListTest : public TextFixture {
protected:
    void SetUp() override {
        TextFixture::SetUp();
        m_grid.SetVornic(m_core.get());
        ASSERT_TRUE(showActive(m_grid));
    }
    void TearDown() override {
        m_grid.SetVornic(nullptr);
        TextFixture::TearDown();
    }

    CLitPropList m_grid;
    GridUser m_user{m_grid};
};

TEST_F(LitPropListTest, labels_with_different_fonts_keep_what_isnt_changed_for_all) {
    const auto part = AddMesh("Plate", 0, 0);
    LitRef<CLitText> labels[2];
    LitValue<CLitSelection> selection;
    for (const bool isTitle : {false, true}) {
        CLitLogFont font;
        font.m_Font.faceName = isTitle ? "One" : "Other";
        font.SetBold(isTitle);
        font.SetPointSize(isTitle ? 24 : 10);
        labels[isTitle] = AddText("Label", part.get(), {});
        labels[isTitle]->SetFont(font);
        selection->Add(labels[isTitle].get());
    }
    GetSelections().Select(*selection);
    m_user.Reach("Text.Font");
    m_grid.SetCurrentRow(m_grid.FindItem("Text.Font"));
    m_grid.setFocus();
    QTimer::singleShot(0, &m_grid, [] {
        auto& dialog = dynamic_cast<QFontDialog&>(*QApplication::activeModalWidget());
        QFont font = dialog.currentFont();
        font.setPointSize(18);
        dialog.setCurrentFont(font);
        dialog.accept();
    });
    GridUser::Press(Qt::Key_F4);
    for (const bool isTitle : {false, true}) {
        const CLitLogFont& font = labels[isTitle]->GetDrawText()->GetFont();
        EXPECT_EQ(font.GetPointSize(), 18);
        EXPECT_EQ(font.m_Font.faceName, isTitle ? "One" : "Other");
        EXPECT_EQ(font.m_Font.weight, isTitle ? 700 : 400);
    }
}

TEST_F(LitPropListTest, a_label_that_is_called_after_its_text_goes_on_so) {
    const auto part = AddMesh("Plate", 0, 0);
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"Label Warning", "Achtung", "Label Achtung"},
        {"Label Warning", "$(Actor.Name)", "Label Warning"},
        {"Left one", "Achtung", "Left one"}};
    for (const auto& [name, text, after] : cases) {
        const auto label = AddText("Warning", part.get(), {});
        label->SetDisplayName(name);
        GetSelections().Select(label.get());
        m_user.Type("Text.String", text);
        EXPECT_EQ(label->GetTextString(), text);
        EXPECT_EQ(label->GetDisplayName(), after);
    }
}

TEST_F(LitPropListTest, parts_show_what_they_are_given_also_in_a_coloured_and_translucent_group) {
    const auto outer = AddGroup("Outer"), inner = AddGroup("Inner", outer.get());
    const std::string green = "Color R:0 G:128 B:0 A:128";
    const LitRef<CLitActorMesh> part = AddMesh("Part", 0, 0, inner.get());
    AddMesh("Neighbour", 1, 0, inner.get());
    AddMesh("Other", 0, 1, outer.get());
    Set<CLitPropColor>(*outer, u"Actor.Color", CLitColor(0, 128, 0));
    Set<CLitPropUChar>(*outer, u"Actor.Alpha", std::uint8_t(128));
    outer->CaptureNeutralSet();
    // The part, its neighbour and the other one.
    const auto describe = [this] {
        GetRoot().PublishChanges();
        std::vector<CLitActor*> actors;
        GetRoot().FindChild(u"Outer")->AsGroup()->CollectActors(actors);
        std::vector<std::string> looks;
        for (const CLitActor* const actor : actors) {
            CLitMaterial material;
            looks.push_back(actor->GetMaterial(material).m_diffuse.ToText().toStdString());
        }
        return looks;
    };
    using Looks = std::vector<std::string>;
    const Looks original{green, green, green};
    ASSERT_EQ(describe(), original);

    GetSelections().Select(part.get());
    const auto values = LitMake<CLitPropertySet>();
    const auto blue = LitMake<CLitPropColor>(u"Actor.Color");
    blue->SetValue({0, 0, 255});
    values->SetProperty(blue);
    const auto command = LitMake<CLitCmdChangePropertySet>(m_core->GetPropertyManager());
    command->SetFromPropertySet(*values);
    GetHistory().PushCommand(command);
    EXPECT_EQ(describe(), (Looks{"Color R:0 G:0 B:255 A:128", green, green}));

    m_user.Drag("Actor.Alpha", {0.5, 0.9});
    const int opacity = part->GetAlpha();
    EXPECT_GT(opacity, 200);
    const Looks changed{"Color R:0 G:0 B:255 A:" + std::to_string(opacity), green, green};
    EXPECT_EQ(describe(), changed);
    GetHistory().Undo();
    GetHistory().Undo();
    EXPECT_EQ(describe(), original);
    GetHistory().Redo();
    GetHistory().Redo();
    m_grid.SetVornic(nullptr);
    SaveAtRestAndReopen();
    EXPECT_EQ(describe(), changed);
}

} // namespace

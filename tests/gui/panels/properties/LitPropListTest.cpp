#include "gui/panels/properties/LitPropList.h"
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

} // namespace

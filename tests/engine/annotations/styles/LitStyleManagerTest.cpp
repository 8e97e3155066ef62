/*
 * Checks that a style saved by one manager can be found and applied by another, which default
 * style a family gets, and how line widths are read from two kinds of style file. Family defaults
 * live in the shared preferences, so each test sets what it needs and the fixture clears it
 * afterwards. Styles go through files in a user folder, and the results are read from a text they
 * were applied to.
 */
#include "engine/annotations/styles/LitStyleManager.h"
#include "engine/selection/LitFamily.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "Fennix/property/LitPropEnum.h"
#include "tests/engine/annotations/TextFixture.h"
#include "tests/engine/settings/UserFolder.h"

namespace {

class LitStyleManagerTest : public TextFixture {
protected:
    // The preferences are a single instance that outlives the test, so the defaults are emptied
    // here to keep them from reaching later tests.
    ~LitStyleManagerTest() override { Prefer({}); }
    // Replaces the whole list instead of adding to it, so an empty argument clears it. The order
    // of the pairs matters when a family occurs twice.
    static void Prefer(std::initializer_list<std::pair<std::int32_t, QString>> styles) {
        CLitFamilyStyleList list;
        for (const auto& [family, name] : styles)
            list.AddUnique(LitMake<CLitPairFamilyGroupType>(family, name));
        CLitPreferences::GetInstance().SetFamiliesDefaultStyle(list);
    }

    const UserFolder m_user;
};

TEST_F(LitStyleManagerTest, AFamilyTakesItsLastStyleOrThatOfAllFamilies) {
    QString round;
    {
        // This manager lives only in the inner block. The one made after it has to find the style
        // through what was saved.
        const auto author = LitMake<CLitKStyleManager>();
        const LitRef<CLitProfileProperties> style = author->CreateSet();
        dynamic_cast<CLitPropEnum&>(*style->FindPropertyByName(u"Text.Bk"))
            .SetValue(LIT_BACKGROUND_CIRCLE);
        // Fills in the identifier of the new style, which is needed for saving it and for naming
        // it in the preferences.
        ASSERT_EQ(author->AddProfile("Round", round, style), LIT_PROFILE_DONE);
        ASSERT_TRUE(author->SaveProfile(round));
    }
    const auto styles = LitMake<CLitKStyleManager>();
    QString name = "untouched";
    // With no default set, the lookup fails and leaves the caller's string as it was.
    EXPECT_FALSE(styles->FindFamilyDefaultStyle(LIT_FAMILY_CALLOUTS, name));
    EXPECT_EQ(name, "untouched");

    // Callouts occur twice and the later pair wins: the name comes back as "Missing", yet the
    // result is false as no such style exists. Applying the default still gives the text the saved
    // style, named in the other pairs.
    Prefer({{LIT_FAMILY_CALLOUTS, round}, {102, round}, {LIT_FAMILY_CALLOUTS, "Missing"}});
    EXPECT_FALSE(styles->FindFamilyDefaultStyle(LIT_FAMILY_CALLOUTS, name));
    EXPECT_EQ(name, "Missing");
    const auto text = AddText("Hinge", AddMesh("Plate", 0, 0).get(), {});
    styles->ApplyFamilyDefaultStyle(*text, 0);
    EXPECT_EQ(text->GetDrawText()->m_nBackground, LIT_BACKGROUND_CIRCLE);
    EXPECT_EQ(text->GetStyle(), round);
    // A style changes the look only; the wording and the position of the text must come through
    // unchanged.
    EXPECT_EQ(text->GetTextString(), "Hinge");
    EXPECT_EQ(text->GetDrawText()->GetTextPosition(), sglVec3f(0.4f, 0.4f, 0));
}

// A width of 2 without a unit is converted to 0.7425, a factor of 0.37125, while one that carries
// a unit is taken as it stands.
TEST_F(LitStyleManagerTest, StylesOfOldVersionsGiveLinesTheirWidthInMillimetres) {
    const struct {
        const char *file, *line;
        float width;
    } cases[] = {{"Old.sset", R"(<Text.LineWidth Value="2"/>)", 0.7425f},
                 {"New.vrkStyleSet", R"(<Text.LineWidth Value="2" Unit="1"/>)", 2}};
    CLitPreferences::GetInstance().SetPathFolderUser(m_user.path("user"));
    for (const auto& [file, line, width] : cases)
        m_user.write(QStringLiteral("user/Profiles/%1").arg(file),
                     QByteArray("<X>") + line + "</X>");
    const auto styles = LitMake<CLitKStyleManager>();
    // The user folder is set and both files are written before this call, so that the manager can
    // find them when it starts.
    styles->Initialise();
    for (const auto& [file, line, width] : cases) {
        const auto text = AddText("Hinge", AddMesh("Plate", 0, 0).get(), {});
        const auto* const style = dynamic_cast<const CLitStyleProperties*>(
            styles->FindProfile(m_user.path(QStringLiteral("user/Profiles/%1").arg(file))));
        ASSERT_TRUE(style) << file;
        style->ApplyTo(*text);
        // Reads the width back from the text itself, which shows that the value was converted and
        // also applied.
        const LitRef<CLitIModifier> modifier = text->FindModifier(IdOf(u"Text.LineWidth"), true);
        ASSERT_TRUE(modifier);
        EXPECT_FLOAT_EQ(dynamic_cast<const CLitProp<float>&>(*modifier->GetProperty()).GetValue(),
                        width)
            << file;
    }
}

} // namespace

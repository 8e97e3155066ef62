/*
 * Drives the property list as a user would, by keys, mouse and dialogs, and checks what reaches
 * the selected objects of a document. Each test builds meshes, labels or groups through the
 * fixture, selects some of them, edits a row found by its key such as "Text.Font", and reads the
 * result from the objects rather than from the editor. Several tests change the selection while an
 * editor, popup or dialog is still open, because a late entry must go to the object it was begun
 * for. Updates of the list may come later than the change that causes them, so these tests wait
 * for them before they go on.
 */
#include "gui/panels/properties/LitPropList.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeListViews.h"
#include "engine/document/core/LitPropertyText.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropDateTime.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropLogFont.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/values/LitLink.h"
#include "gui/controls/inputs/LitColorButton.h"
#include "tests/engine/annotations/TextFixture.h"
#include "tests/gui/panels/properties/GridUser.h"
#include "tests/support/Controls.h"

#include <QColorDialog>
#include <QFontDialog>
#include <QLineEdit>
#include <QMenu>
#include <QTimer>

#include <functional>

namespace {

class LitPropListTest : public TextFixture {
protected:
    void SetUp() override {
        TextFixture::SetUp();
        // The base class has to be set up first, since m_core is read here.
        m_grid.SetVornic(m_core.get());
        // A fatal failure in SetUp keeps the test body from running, so no test sends keys to a
        // list that isn't active.
        ASSERT_TRUE(showActive(m_grid));
    }
    void TearDown() override {
        // The list is a member and outlives TearDown, so it has to let go of the core before the
        // base class clears up.
        m_grid.SetVornic(nullptr);
        TextFixture::TearDown();
    }

    CLitPropList m_grid;
    // Declared after the list because members are initialised in this order and this one is given
    // the list.
    GridUser m_user{m_grid};
};

// Two labels differ in face, weight and size, and only the size is changed for both. A list that
// wrote back the whole font of the dialog would give both labels one face and one weight.
TEST_F(LitPropListTest, labels_with_different_fonts_keep_what_isnt_changed_for_all) {
    const auto part = AddMesh("Plate", 0, 0);
    LitRef<CLitText> labels[2];
    LitValue<CLitSelection> selection;
    // The flag is also the index: false fills labels[0] with "Other", 10 points, and true fills
    // labels[1] with bold "One", 24 points.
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
    // Queued before the key is pressed, because the modal dialog runs its own event loop and the
    // press may not return until the dialog is closed.
    QTimer::singleShot(0, &m_grid, [] {
        auto& dialog = dynamic_cast<QFontDialog&>(*QApplication::activeModalWidget());
        // Starting from the font the dialog already shows leaves the size as the only difference.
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
    // Name, text typed first, name expected after it, and name expected after "Hot" is typed.
    // "Label Warning" ends with the label's text "Warning", so that part is replaced. A blank text
    // leaves "Label", yet the next text is appended again. "Left one" doesn't contain the text and
    // stays as it is.
    const std::tuple<const char*, const char*, const char*, const char*> cases[] = {
        {"Label Warning", "Achtung", "Label Achtung", "Label Hot"},
        {"Label Warning", "$(Actor.Name)", "Label Plate", "Label Hot"},
        {"Label Warning", " ", "Label", "Label Hot"},
        {"Left one", "Achtung", "Left one", "Left one"}};
    for (const auto& [name, text, after, last] : cases) {
        const auto label = AddText("Warning", part.get(), {});
        label->SetDisplayName(name);
        GetSelections().Select(label.get());
        m_user.Type("Text.String", text);
        // The label keeps the raw text, here "$(Actor.Name)", while its display name takes what
        // this reads as, "Plate".
        EXPECT_EQ(label->GetTextString(), text);
        EXPECT_EQ(label->GetDisplayName(), after);
        // What the label quotes may read otherwise by now.
        part->SetDisplayName("Lid");
        // In the second case the name still says "Label Plate" while the text now reads "Lid", and
        // still it has to become "Label Hot".
        m_user.Type("Text.String", "Hot");
        EXPECT_EQ(label->GetDisplayName(), last);
        // The cases share the part, and one of them expects to read "Plate".
        part->SetDisplayName("Plate");
    }
    const auto label = AddText("Warning", part.get(), {});
    label->SetDisplayName("Label Warning");
    GetSelections().Select(label.get());
    m_user.Type("Text.LinkedProperty", "N", 0); // the part's name
    EXPECT_EQ(label->GetDisplayName(), "Label Plate");
    // The parent gets a name of its own so that the next step can tell it from the part: "Plate"
    // must give way to "Machine".
    part->GetParent()->SetDisplayName("Machine");
    m_user.Type("Text.LinkedParentLevel", "M", 0);
    EXPECT_EQ(label->GetDisplayName(), "Label Machine");
    m_user.Type("Text.LinkedProperty", "S", 0); // a text of its own
    EXPECT_EQ(label->GetDisplayName(), "Label Warning");
    // Parts from CAD have their number at the group of their solids.
    const auto number = LitMake<CLitPropString>(u"Actor.BomId");
    number->SetValue("12");
    part->GetParent()->AsKGroup()->SetBomId(number.get());
    // Back to the part itself, although the number was set at its parent group. "Label 12"
    // therefore needs a lookup that goes on to the group.
    label->SetLinkedParentLevel(0);
    m_user.Type("Text.LinkedProperty", "B", 0);
    EXPECT_EQ(label->GetDisplayName(), "Label 12");
}

// The link holds the view's name "v", but the field shows the display name "Inside". Renaming the
// view must change the shown text without the selection being touched.
TEST_F(LitPropListTest, a_link_shows_the_new_name_of_its_view) {
    const auto view = LitMake<CLitView>(m_core.get(), CLitView::LIT_VIEW);
    view->SetName("v");
    view->SetDisplayName("Inside");
    // Else the pane follows when its picture is taken.
    view->SetThumbnail(LitMake<CLitBufferColor>(), false);
    m_core->GetViewportManager()->GetViews().AddUnique(view);
    const auto part = AddMesh("Plate", 0, 0);
    part->SetLink(CLitLink("view://v"));
    GetSelections().Select(part.get());
    // The same editor is watched before and after the rename, so it has to be refreshed in place.
    auto& field = m_user.Reach<QLineEdit>("Link");
    EXPECT_EQ(field.text(), "view://Inside");
    const auto rename = LitMake<CLitCmdChangeListViews>(m_core->GetViewportManager());
    rename->RenameView(view.get(), "Core");
    m_core->GetCommandManager()->PushCommand(rename);
    EXPECT_TRUE(waitFor([&] { return field.text() == "view://Core"; }));
}

TEST_F(LitPropListTest, what_is_typed_is_for_the_object_that_was_selected_then) {
    const auto part = AddMesh("Plate", 0, 0), other = AddMesh("Other", 1, 0);
    CLitModifiable* const view = m_core->GetMainViewport();
    // Reads a value as display text from the object itself, so the result doesn't depend on what
    // the list shows.
    const auto read = [](const CLitModifiable& object, const char* key) {
        const std::int32_t id = CLitPropIDServer::Instance().GetID(QString(key));
        return GetPropertyDisplayText(FindShownProperty(object, id).get(), nullptr).toStdString();
    };
    for (const LitRef<CLitActorMesh>& owner : {part, other})
        owner->AddMetaProperty(LitMake<CLitProp<QDateTime>>(u"Meta.Due"));
    // The names differ, the opacity doesn't, and the view has neither.
    const std::tuple<CLitModifiable*, CLitModifiable*, const char*, const char*> cases[] = {
        {part.get(), other.get(), "Actor.Name", "7"},
        {part.get(), other.get(), "Actor.Alpha", "7"},
        {part.get(), other.get(), "Meta.Due", "12 Dec 202"},
        {other.get(), view, "Actor.Alpha", "7"},
        {view, part.get(), "Viewport.Lights.Diffuse", "7"}};
    // Each case runs twice. An entry given up with Escape after the selection has changed must
    // leave the first object as it was, and one finished with Return must reach the first object
    // and not the next.
    for (const auto& [first, next, key, beginning] : cases) {
        const std::string kept = read(*first, key);
        GetSelections().Select(first);
        m_user.Type(key, beginning, 0);
        GetSelections().Select(next);
        GridUser::Press(Qt::Key_Escape);
        ASSERT_TRUE(waitFor([this] { return !m_grid.IsUpdateWanted(); })) << key;
        EXPECT_EQ(read(*first, key), kept) << key;

        GetSelections().Select(first);
        // The entry is left open, as the keys pressed after the change of selection still belong
        // to it. "7" and a later "2" make "72", and "12 Dec 202" becomes a full date only with the
        // last digit.
        m_user.Type(key, beginning, 0);
        const std::string former = read(*next, key);
        GetSelections().Select(next);
        GridUser::Press(Qt::Key_unknown, "2");
        GridUser::Press(Qt::Key_Return);
        ASSERT_TRUE(waitFor([this] { return !m_grid.IsUpdateWanted(); }));
        EXPECT_EQ(read(*first, key), beginning + std::string("2")) << key;
        EXPECT_EQ(read(*next, key), former) << key;
    }
}

TEST_F(LitPropListTest, what_is_chosen_in_a_dialog_is_for_the_object_that_was_selected_then) {
    const auto part = AddMesh("Plate", 0, 0), other = AddMesh("Other", 1, 0);
    const auto label = AddText("Label", part.get(), {}), next = AddText("Next", part.get(), {});
    // Gives the point size of a font or the text of a colour. Anything else, also an object
    // without the property, gives an empty string, so the comparison before and after works for
    // those too.
    const auto read = [](const CLitModifiable& object, const char* key) {
        const auto value =
            FindShownProperty(object, CLitPropIDServer::Instance().GetID(QString(key)));
        const auto* const font = dynamic_cast<const CLitPropLogFont*>(value.get());
        const auto* const color = dynamic_cast<const CLitPropColor*>(value.get());
        return font    ? QString::number(font->GetValue().GetPointSize()).toStdString()
               : color ? color->GetValue().ToText().toStdString()
                       : "";
    };
    // The type is spelled out because the table below takes it by decltype, and both this lambda
    // and the one for colours have to fit in.
    const std::function<void(QWidget&)> chooseFont = [](QWidget& window) {
        auto& dialog = dynamic_cast<QFontDialog&>(window);
        QFont font = dialog.currentFont();
        font.setPointSize(18);
        dialog.setCurrentFont(font);
        dialog.accept();
    };
    const auto chooseColor = [](QWidget& window) {
        auto& dialog = dynamic_cast<QColorDialog&>(window);
        dialog.setCurrentColor(QColor(1, 2, 3));
        dialog.accept();
    };
    const std::tuple<CLitModifiable*, CLitModifiable*, const char*, decltype(chooseFont)> cases[] =
        {{label.get(), next.get(), "Text.Font", chooseFont},
         {next.get(), part.get(), "Text.Font", chooseFont},
         {part.get(), other.get(), "Actor.Color", chooseColor},
         {other.get(), m_core->GetMainViewport(), "Actor.Color", chooseColor}};
    for (const auto& [first, second, key, choose] : cases) {
        SCOPED_TRACE(key);
        GetSelections().Select(first);
        m_user.Reach(key);
        const std::string before = read(*first, key), former = read(*second, key);
        // The key is captured by a copy of its own because a structured binding can't be captured
        // plainly in C++17. A colour has a menu instead of a plain button: the menu isn't shown
        // here, so its signal is sent by hand before the last entry is triggered, which has to
        // lead to the colour dialog.
        const auto open = [&, key = key] {
            auto* const color = dynamic_cast<CLitColorButton*>(m_grid.FindItem(key)->GetControl());
            if (!color) return m_grid.FindItem(key)->OnButtonClick();
            emit color->menu()->aboutToShow();
            color->menu()->actions().last()->trigger();
        };
        const auto use = [&, second = second, &choose = choose](QWidget& dialog) {
            GetSelections().Select(second);
            bool isLater = false;
            // Gives the list time to follow the new selection while the dialog is still open.
            // Without the pause the choice could be made before the row has changed, and the test
            // would prove little.
            QTimer::singleShot(200, &dialog, [&] { isLater = true; });
            waitFor([&] { return isLater; });
            choose(dialog);
        };
        EXPECT_TRUE(useModalDialog(open, use));
        EXPECT_NE(read(*first, key), before);
        EXPECT_EQ(read(*second, key), former);
        EXPECT_TRUE(waitFor([this] { return !m_grid.IsUpdateWanted(); }));
    }
}

TEST_F(LitPropListTest, lists_and_palettes_close_when_another_object_is_selected) {
    const auto part = AddMesh("Plate", 0, 0);
    const auto label = AddText("Label", part.get(), {}), next = AddText("Next", part.get(), {});
    for (const char* key : {"Actor.Color", "Text.CalloutAlignment"}) {
        SCOPED_TRACE(key);
        GetSelections().Select(label.get());
        m_user.Reach(key);
        bool wasOpen = false, isClosed = false, isOver = false;
        // The palette runs an event loop.
        QTimer::singleShot(0, &m_grid, [&] {
            wasOpen = QApplication::activePopupWidget();
            GetSelections().Select(next.get());
            isClosed = waitFor([] { return !QApplication::activePopupWidget(); });
            // A popup that stayed open is closed here, so that a palette's event loop can end and
            // the test fails instead of hanging.
            if (!isClosed) QApplication::activePopupWidget()->close();
            isOver = true;
        });
        m_grid.FindItem(key)->OnButtonClick();
        // Waiting comes first: if the click returns before the timer has fired, the flags aren't
        // set yet, and the timer's lambda still refers to these local variables.
        EXPECT_TRUE(waitFor([&] { return isOver; }) && wasOpen && isClosed);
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
        // Changes are published first, and the group is looked up by name on each call, so this
        // also works after the document has been reopened.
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
    // The part takes its own blue but keeps the group's opacity of 128, and the two others stay
    // green.
    EXPECT_EQ(describe(), (Looks{"Color R:0 G:0 B:255 A:128", green, green}));

    m_user.Drag("Actor.Alpha", {0.5, 0.9});
    // Where the drag ends depends on the slider's pixels, so the value is read back. The part's
    // own opacity replaces that of the group: about 229 must stay 229, whereas multiplied by
    // 128/255 it would be about 115.
    const int opacity = part->GetAlpha();
    EXPECT_GT(opacity, 200);
    const Looks changed{"Color R:0 G:0 B:255 A:" + std::to_string(opacity), green, green};
    EXPECT_EQ(describe(), changed);
    // One step for the drag and one for the colour, so the whole drag has to count as a single
    // command.
    GetHistory().Undo();
    GetHistory().Undo();
    EXPECT_EQ(describe(), original);
    GetHistory().Redo();
    GetHistory().Redo();
    // The list must not hold on to the document while it is saved and opened again.
    m_grid.SetVornic(nullptr);
    SaveAtRestAndReopen();
    EXPECT_EQ(describe(), changed);
}

} // namespace

#include "engine/annotations/text/LitText.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/interaction/editing/LitEditedDrawable.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "tests/Products/trellanePlayer/OpenPlayer.h"

namespace {

class TypedLabelTest : public OpenPlayer {};

// The window manager gives the keyboard to the window at each click.
TEST_F(TypedLabelTest, a_click_places_the_caret_and_one_elsewhere_ends_the_edit) {
    WriteAndOpen("sample.vrk");
    CLitVornic& core = *GetFrame().GetVornic();
    core.GetViewportManager()->SetCameraSmoothTime(0);
    ASSERT_TRUE(Run(COMMAND_FIRST_VIEW + 2));
    CLitKSelectionManager& selections = *core.GetSelectionManager();
    auto& label = dynamic_cast<CLitText&>(
        **std::ranges::find(core.GetSceneManager()->GetActors(LitActorCategory::LIT_ALL),
                            QStringLiteral("Label Planet gear z18"), &CLitActor::GetDisplayName));
    selections.Select(&label);
    GetFrame().GetView()->TakeFocus();
    const auto send = [this](const QStringList& actions) {
        for (const QString& action : actions)
            ASSERT_TRUE(sendAndHandle(toCommands(GetFrame(), {action})));
    };
    send({"key F2", "type b"});
    ASSERT_TRUE(selections.GetTextEditing());
    const QString text = label.GetTextString();

    const QWidget& view = *GetFrame().GetView();
    const auto at = [&](const QPointF& pixel) {
        const QPoint place = view.mapTo(&GetFrame(), (pixel / view.devicePixelRatio()).toPoint());
        return QStringLiteral("at %1,%2").arg(place.x()).arg(place.y());
    };
    const auto place = LitEditedDrawable::PlaceTextEditor(label, *core.GetCurrentViewport());
    ASSERT_TRUE(place);
    const QPointF start = QRectF(place->m_box).topLeft() + QPointF(3, 8);
    send({at({200, 600}), at(start), "click 1", "type a"});
    EXPECT_EQ(label.GetTextString(), "a" + text);
    send({at({200, 600}), "click 1"});
    EXPECT_FALSE(selections.GetTextEditing());
}

} // namespace

/*
 * Checks where a change ends up when it is made while a stored view is shown: in the whole
 * document, in the animation, in that view, or nowhere. The fixture adds a label, a section, a
 * coordinate system and a camera to the sample and captures two equal views, "Changed" and
 * "Other". The main test makes one change at a time in the first, saves with scripted answers, and
 * then looks at the animation and both views. The other tests follow pasted copies, the vertical
 * axis and the lock of the lens through the same saving and showing. The order matters throughout,
 * since a change belongs to what is shown at that moment.
 */
#include "engine/actors/axes/LitCS.h"
#include "engine/actors/axes/LitDrawCS.h"
#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/actors/ground/LitActorGround.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitCmdTransform.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeListViews.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/measurements/tools/LitPlacement.h"
#include "engine/measurements/tools/LitQueryText1Point.h"
#include "engine/paper/lens/LitDigger.h"
#include "engine/scene/drawn/LitPub.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropString.h"
#include "tests/Products/trellanePlayer/OpenPlayer.h"

using enum platform::PromptAnswer;

namespace {

/// Who has what was changed in a shown view.
enum class Keeper {
    /// The animation and all views
    DOCUMENT,
    /// That view, and the animation
    ANIMATION,
    // That view alone, without a question on saving
    VIEW,
    /// That view, if who saves wants it
    UPDATED_VIEW,
    // No one: neither saving nor closing asks, and the view comes back without it
    NOBODY
};

/// The sample with two views that show the animation as it begins.
class ChangesInViewsTest : public OpenPlayer {
protected:
    void SetUp() override {
        OpenPlayer::SetUp();
        WriteAndOpen("sample.vrk");
        // Without smoothing the camera is at its goal at once, and the tests can compare right
        // after showing a view.
        GetViewports().SetCameraSmoothTime(0);
        // Both views are captured from the start of the animation, so they agree with it until a
        // test changes something.
        Run(COMMAND_REWIND);
        m_label = CLitQueryText1Point::BuildLabel(
            {GetViewport(), QPoint(300, 200), LitPlacement::DOCUMENT},
            LitReference::MakePoint({}, nullptr), LitLabelMode::LABEL);
        m_section = CLitCuttingPlane::Create(GetCore());
        m_system = LitMake<CLitCS>(&GetCore());
        m_system->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawCS>().get()).get());
        // The system and the camera come in by a plain change of actors, the label and the section
        // by a creation step as one composite.
        const auto add = LitMake<CLitCmdChangeActors>(&GetCore());
        m_camera = LitMake<CLitCameraActor>(&GetCore());
        m_camera->SetName("CameraActorId1");
        m_camera->CreateDefaultAnchors();
        m_camera->UpdateLocation();
        m_camera->CaptureNeutralSet();
        add->AddActor(m_system.get());
        add->AddActor(m_camera.get());
        GetHistory().PushCommand(add);
        const LitRef<CLitCmdComposite> step = MakeCompositeStep(GetCore());
        AppendCreation(*step, GetCore(), std::array<CLitActor*, 2>{m_label.get(), m_section.get()});
        CommitStep(GetCore(), step);
        // The sample may have views of its own, so the tests count from the end: "Other" is the
        // last view and "Changed" the one before it.
        for (const char* const name : {"Changed", "Other"}) {
            const auto list = LitMake<CLitCmdChangeListViews>(&GetViewports());
            list->AddView(
                GetCore().GetViewManager()->CaptureView(GetViewport(), name, false).get());
            GetHistory().PushCommand(list);
        }
    }

    CLitVornic& GetCore() { return *GetFrame().GetVornic(); }
    CLitViewport& GetViewport() { return *GetCore().GetCurrentViewport(); }
    CLitViewportManager& GetViewports() { return *GetCore().GetViewportManager(); }
    CLitCommandManager& GetHistory() { return *GetCore().GetCommandManager(); }
    // Throws if the sample has no such part, so callers can use the reference unchecked.
    CLitActor& GetPart() {
        for (CLitActor* const actor :
             GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_ALL))
            if (actor->GetDisplayName() == u"Cable gland") return *actor;
        throw std::runtime_error("no part");
    }

    // Goes through a command, not straight to the object, so the change enters the history and can
    // be undone.
    void Set(CLitModifiable& object, const LitRef<CLitProperty>& value) {
        const auto command = LitMake<CLitCmdChangePropertyMap>(GetCore().GetPropertyManager());
        command->GetMap().SetProperty(&object, value);
        GetHistory().PushCommand(command);
    }
    template <class Property, class Value>
    void Set(CLitModifiable& object, QStringView name, const Value& value) {
        // The property type is named by the caller, as in Set<CLitPropColor>, because the name
        // alone does not tell it.
        const auto property = LitMake<Property>(name);
        property->SetValue(value);
        Set(object, property);
    }
    // The shift is 3 along x, the coordinate that getPlace reads.
    void Move(CLitActor& actor) {
        const auto move = LitMake<CLitCmdTransform>(&GetCore());
        move->SetFromWorldMatrix({&actor}, sglMatrixf::translation({3, 0, 0}), {});
        GetHistory().PushCommand(move);
    }
    // The command works on the selection, so the actor is selected first and stays selected.
    void Hide(CLitActor& actor) {
        GetCore().GetSelectionManager()->Select(&actor);
        Run(COMMAND_HIDE_SELECTION);
    }

    // The number of questions must equal the number of answers. Save({}) therefore also checks
    // that nothing was asked, and Save({No}) that there was exactly one question.
    void Save(const std::deque<platform::PromptAnswer>& answers) {
        // Questions from earlier steps must not count here.
        m_prompts.texts.clear();
        m_prompts.answers = answers;
        EXPECT_TRUE(GetFrame().GetView()->OnFileSave());
        EXPECT_EQ(m_prompts.texts.size(), answers.size())
            << m_prompts.texts.join(u' ').toStdString();
    }

    LitRef<CLitText> m_label;
    LitRef<CLitCuttingPlane> m_section;
    LitRef<CLitCS> m_system;
    LitRef<CLitCameraActor> m_camera;
};

} // namespace

TEST_F(ChangesInViewsTest, stay_where_they_belong_however_the_view_was_shown) {
    CLitActor& part = GetPart();
    CLitViewport& viewport = GetViewport();
    const auto& ground =
        dynamic_cast<CLitActorGround&>(*GetCore().GetSceneManager()->GetEnvironmentActor());
    // Asking for the scene root brings the scene up to date; its result is not needed, but without
    // the call the frame could still be the old one.
    const auto getPlace = [this](const CLitActor& actor) {
        GetCore().GetSceneManager()->GetSceneRoot(); // with all that follows
        return double(actor.GetWorldFrame().GetOrigin().x);
    };
    // One channel is enough: the cases set green to 77, and the test only asks whether the number
    // differs from before.
    const auto getColor = [](CLitModifiable& object, const QString& name) {
        const auto color = object.GetPropertyById(CLitPropIDServer::Instance().GetID(name));
        return double(dynamic_cast<CLitPropColor&>(*color).GetValue().m_nGreen);
    };
    // Each case has a change, a way to see it and its expected keeper. Flags, modes, colours and
    // places are all read as a double, so one comparison serves them all.
    const struct {
        const char* m_name;
        std::function<void()> m_change;
        std::function<double()> m_see;
        Keeper m_keeper;
    } cases[] = {
        {"part moved", [&] { Move(part); }, [&] { return getPlace(part); }, Keeper::UPDATED_VIEW},
        {"part hidden", [&] { Hide(part); }, [&] { return part.IsVisible(); },
         Keeper::UPDATED_VIEW},
        {"section moved", [&] { Move(*m_section); }, [&] { return getPlace(*m_section); },
         Keeper::VIEW},
        {"label coloured",
         [&] { Set<CLitPropColor>(*m_label, u"Actor.Color", CLitColor(1, 77, 3)); },
         [&] { return getColor(*m_label, "Actor.Color"); }, Keeper::VIEW},
        {"label hidden", [&] { Hide(*m_label); }, [&] { return m_label->IsVisible(); },
         Keeper::UPDATED_VIEW},
        {"all annotations hidden", [&] { Run(COMMAND_TOGGLE_COLLABORATION); },
         [&] { return m_label->IsVisible(); }, Keeper::NOBODY},
        {"section hidden", [&] { Hide(*m_section); }, [&] { return m_section->IsVisible(); },
         Keeper::UPDATED_VIEW},
        {"background",
         [&] { Set<CLitPropColor>(viewport, u"Viewport.Bk.Color", CLitColor(1, 77, 3)); },
         [&] { return getColor(viewport, "Viewport.Bk.Color"); }, Keeper::UPDATED_VIEW},
        {"render mode", [&] { Run(COMMAND_RENDER_ILLUSTRATION); },
         [&] { return GetViewports().GetRenderMode(); }, Keeper::UPDATED_VIEW},
        {"ground", [&] { Run(COMMAND_GROUND); }, [&] { return ground.IsShown(); },
         Keeper::UPDATED_VIEW},
        {"mirror", [&] { Run(COMMAND_MIRROR); },
         [&] { return GetCore().GetSceneManager()->IsGroundReflectOn(); }, Keeper::UPDATED_VIEW},
        {"shadow", [&] { Run(COMMAND_SHADOW); },
         [&] { return GetCore().GetSceneManager()->AreGroundShadowsOn(); }, Keeper::UPDATED_VIEW},
        {"grid", [&] { Run(COMMAND_TOGGLE_GROUND_GRID); },
         [&] { return ground.GetSettings().GetGroundGridShow(); }, Keeper::UPDATED_VIEW},
        {"vertical axis",
         [&] { Set<CLitPropEnum>(viewport, u"Navigator.Camera.Vertical", std::uint32_t(0)); },
         [&] { return viewport.GetNavigator()->GetVerticalMode(); }, Keeper::UPDATED_VIEW},
        {"coordinate system",
         [&] {
             // Selects the system that SetUp added. This is the one case that must be seen in the
             // animation and in both views.
             Set<CLitPropString>(viewport, u"Quotation.Coordonnee.NetGUID", m_system->GetIdent());
         },
         [&] { return GetCore().GetSceneManager()->GetActiveCSObject() == m_system.get(); },
         Keeper::DOCUMENT},
        {"camera moved", [&] { Move(*m_camera); }, [&] { return getPlace(*m_camera); },
         Keeper::ANIMATION},
        {"lock", [&] { Set<CLitProp<bool>>(viewport, u"Viewport.Lock.Rotation", true); },
         [&] { return viewport.GetNavigator()->IsRotationLocked(); }, Keeper::UPDATED_VIEW},
        {"look through the lens", [&] { Run(COMMAND_DIGGER); },
         [&] { return viewport.IsInspectorActive(); }, Keeper::NOBODY},
        {"camera turned", [&] { Run(COMMAND_FRONT_BACK); },
         [&] { return viewport.GetCamera()->GetFrame().GetZAxis().x; }, Keeper::NOBODY}};
    // The length of the history after SetUp, to which each round returns.
    const std::size_t steps = GetHistory().GetDoneCount();
    for (const auto& [name, change, see, keeper] : cases)
        for (const bool fromToolbar : {true, false}) {
            SCOPED_TRACE(std::string(name) +
                         (fromToolbar ? ", from the toolbar" : ", from the pane"));
            // Counts from the end: with five views, show(2) takes index 3, "Changed", and show(1)
            // index 4, "Other". The toolbar goes by index and the pane by the view itself, and
            // both must lead to the same result.
            const auto show = [&](std::size_t fromEnd) {
                const CLitFList<CLitView>& views = GetViewports().GetViews();
                const std::size_t place = views.GetCount() - fromEnd;
                CLitUICommands commands(&viewport, &GetCore());
                if (fromToolbar)
                    commands.GoToView(std::int32_t(place));
                else
                    commands.ApplyView(*views[place]);
            };
            const auto showChanged = [&] { show(2); };
            const auto showOther = [&] { show(1); };
            // Marked before the view is shown, so the check on closing also covers that showing a
            // view alone is no reason to ask.
            GetHistory().SetSaved();
            showChanged();
            // Also the measure for the animation and the other view, as all three start out equal.
            const double before = see();
            change();
            // A change without effect would make the comparisons below meaningless.
            EXPECT_NE(see(), before);
            // People hide things for a look.
            EXPECT_EQ(AsksOnClosing(),
                      keeper != Keeper::NOBODY && !QLatin1String(name).endsWith(u"hidden"));
            // Saving and closing differ here: "part hidden" raises no question on closing, but
            // saving asks whether to update the view.
            const bool isAsked = keeper == Keeper::UPDATED_VIEW;
            Save(isAsked ? std::deque{No} : std::deque<platform::PromptAnswer>());
            // Looks at the animation, the other view and the changed one, in that order. It ends
            // in the changed view, where the second change below has to take place.
            const auto expect = [&](bool isInView) {
                Run(COMMAND_REWIND);
                EXPECT_EQ(see() != before,
                          keeper == Keeper::DOCUMENT || keeper == Keeper::ANIMATION)
                    << "in the animation";
                showOther();
                EXPECT_EQ(see() != before, keeper == Keeper::DOCUMENT) << "in the other view";
                showChanged();
                EXPECT_EQ(see() != before, isInView) << "in the view";
            };
            // After the answer No the view must have lost the change. Without a question it must
            // have kept it, unless nobody keeps it.
            expect(!isAsked && keeper != Keeper::NOBODY);
            if (isAsked) {
                // The view was just shown without the change, so a command that toggles goes the
                // same way as the first time. Now the answer is Yes, and the view must keep it.
                change();
                Save({Yes});
                expect(true);
            }
            // Takes back the change and what saving added, so the next round finds the same
            // document.
            while (GetHistory().GetDoneCount() > steps)
                Run(COMMAND_UNDO);
        }
}

TEST_F(ChangesInViewsTest, what_is_copied_there_belongs_to_where_it_is_pasted) {
    const CLitFList<CLitView>& views = GetViewports().GetViews();
    CLitUICommands commands(&GetViewport(), &GetCore());
    const auto showChanged = [&] { commands.GoToView(std::int32_t(views.GetCount() - 2)); };
    const auto showOther = [&] { commands.GoToView(std::int32_t(views.GetCount() - 1)); };
    // The label is created while "Changed" is shown, so the original belongs to that view.
    showChanged();
    const LitRef<CLitText> label =
        CLitQueryText1Point::BuildLabel({GetViewport(), QPoint(200, 300), LitPlacement::DOCUMENT},
                                        LitReference::MakePoint({}, nullptr), LitLabelMode::LABEL);
    const LitRef<CLitCmdComposite> step = MakeCompositeStep(GetCore());
    AppendCreation(*step, GetCore(), std::array<CLitActor*, 1>{label.get()});
    CommitStep(GetCore(), step);
    GetCore().GetSelectionManager()->Select(label.get());
    // Copied once; both rounds paste the same content, the first into the animation and the second
    // into "Other".
    ASSERT_TRUE(Run(COMMAND_COPY));
    for (const bool isInAnimation : {true, false}) {
        SCOPED_TRACE(isInAnimation ? "in the animation" : "in another view");
        Run(COMMAND_REWIND);
        if (!isInAnimation) showOther();
        ASSERT_TRUE(Run(COMMAND_PASTE));
        // Pasting leaves the copy selected, which is how the test gets hold of it.
        const LitRef<CLitKAssyGroup> copy(
            GetCore().GetSelectionManager()->GetSingleSelectedGroup());
        // The original was selected before, so finding it here would mean that nothing new was
        // pasted.
        ASSERT_TRUE(copy && copy.get() != label.get());
        EXPECT_TRUE(copy->IsShown());
        // The copy must not follow its original into "Changed". After the first round it shows in
        // the animation and not in "Other"; after the second it is the other way round.
        showChanged();
        EXPECT_FALSE(copy->IsShown());
        Run(COMMAND_REWIND);
        EXPECT_EQ(copy->IsShown(), isInAnimation);
        showOther();
        EXPECT_EQ(copy->IsShown(), !isInAnimation);
    }
}

TEST_F(ChangesInViewsTest, an_updated_view_stands_upright_on_its_new_vertical_axis) {
    const CLitFList<CLitView>& views = GetViewports().GetViews();
    const auto place = std::int32_t(views.GetCount() - 1);
    CLitUICommands commands(&GetViewport(), &GetCore());
    commands.GoToView(place);
    Set<CLitPropEnum>(GetViewport(), u"Navigator.Camera.Vertical", std::uint32_t(0));
    // A copy, taken after the axis has changed the camera; this is what the updated view has to
    // bring back.
    const CLitFrame camera = GetViewport().GetCamera()->GetFrame();
    Save({Yes});
    commands.GoToView(place - 1);
    // The camera must have moved away in between, or the last check would pass without the view
    // doing anything.
    EXPECT_FALSE(GetViewport().GetCamera()->GetFrame().IsNear(camera));
    commands.GoToView(place);
    EXPECT_TRUE(GetViewport().GetCamera()->GetFrame().IsNear(camera));
}

TEST_F(ChangesInViewsTest, a_locked_lens_belongs_to_the_view_if_the_user_wants_that) {
    CLitViewport& viewport = GetViewport();
    const CLitDigger& lens = *viewport.GetDigger();
    // The release carries no button, as the button is already up by then.
    const auto click = [&viewport](const QPoint& place) {
        viewport.OnMouseMove({place, Qt::NoButton, {}});
        viewport.OnLButtonDown({place, Qt::LeftButton, {}});
        viewport.OnLButtonUp({place, Qt::NoButton, {}});
    };
    const auto press = [&](LitLensButton button) {
        // The centre is asked for at each press, as the buttons need not stay in one place.
        click(lens.GetButton(button).GetCenter().toPoint());
    };
    const auto open = [&] {
        Run(COMMAND_DIGGER);
        click(QRect({}, viewport.GetSize()).center());
        viewport.RedrawNow();
        // Pressed only while the tools are folded, with a spread of 0, so tools that are already
        // open are left as they are.
        if (lens.GetToolsSpread() == 0) press(LIT_BUTTON_TOOLS);
    };
    const std::size_t count = GetViewports().GetViews().GetCount();
    for (const bool fromToolbar : {true, false}) {
        SCOPED_TRACE(fromToolbar ? "from the toolbar" : "from the pane");
        const auto show = [&](std::size_t place) {
            CLitUICommands commands(&viewport, &GetCore());
            if (fromToolbar)
                commands.GoToView(std::int32_t(place));
            else
                commands.ApplyView(*GetViewports().GetViews()[place]);
        };
        // The flag counts as 1 or 0: with five views the toolbar round uses index 3 and the pane
        // round index 4. Each round thus gets a view that the other has not updated.
        const std::size_t place = count - 1 - fromToolbar;
        // One that was locked elsewhere, and is opened again for a look.
        show(0);
        open();
        if (!lens.IsButtonActive(LIT_BUTTON_LOCK)) press(LIT_BUTTON_LOCK);
        // Set directly and not through Save, which would insist on the exact number of questions.
        m_prompts.answers = {No};
        EXPECT_TRUE(GetFrame().GetView()->OnFileSave());
        show(place);
        open();
        Save({});
        // The lock has come along from the first view, and that alone was no reason to ask.
        ASSERT_TRUE(lens.IsButtonActive(LIT_BUTTON_LOCK));
        press(LIT_BUTTON_LOCK);
        Save({});
        press(LIT_BUTTON_LOCK);
        // Locking here by hand asks once. After No, saving again stays quiet, and so does
        // unlocking.
        Save({No});
        Save({});
        press(LIT_BUTTON_LOCK);
        Save({});
        // The answer was for what was shown then.
        show(0);
        show(place);
        open();
        // The view was shown anew, so the same lock raises the question again; this time the view
        // takes the lens.
        press(LIT_BUTTON_LOCK);
        Save({Yes});
        Save({});
        Run(COMMAND_REWIND);
        // The lens now belongs to the view, not to the animation: rewinding closes it, and showing
        // the view brings it back locked.
        EXPECT_FALSE(viewport.IsInspectorActive());
        show(place);
        EXPECT_TRUE(viewport.IsInspectorActive());
        EXPECT_TRUE(lens.IsButtonActive(LIT_BUTTON_LOCK));
        // A lens that came with the view is not a change, so nothing is asked.
        Save({});
    }
}

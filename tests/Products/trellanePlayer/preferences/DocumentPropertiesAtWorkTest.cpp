/*
 * Changes the document's settings through the properties dialog, one control at a time, and
 * demands that something perceptible differs afterwards. A table pairs each control with a Notice;
 * See turns that Notice into bytes (a picture, camera numbers, texts or a saved file), Change
 * works the dialog, and the test compares the bytes from before and after. Changes stay in the
 * open document, so the cases build on each other and their order matters. A second table names
 * controls that are left out with a reason, and the test fails if the dialog shows a control that
 * neither table knows.
 */
#include "engine/annotations/leaders/LitDrawModifierAttach.h"
#include "engine/annotations/lines/LitLineEnd.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/passes/images/LitImageRequest.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropEnum.h"
#include "gui/controls/frame/LitTabWnd.h"
#include "gui/controls/sheets/LitPageData.h"
#include "gui/controls/sheets/LitTreePropSheet.h"
#include "gui/pages/document/LitPageAdvancedProperties.h"
#include "gui/pages/document/LitPageAnimation.h"
#include "gui/pages/document/LitPageFileHistory.h"
#include "gui/pages/document/LitPageImageQuality.h"
#include "gui/pages/document/LitPagePaperOutput.h"
#include "gui/pages/document/LitPageProject.h"
#include "gui/pages/document/LitPageSecurity.h"
#include "gui/pages/document/LitPageSelection.h"
#include "gui/pages/document/LitPageSignature.h"
#include "gui/pages/document/LitPageUnits.h"
#include "gui/pages/document/LitPageViewports.h"
#include "gui/pages/document/LitPageViewportsBk.h"
#include "gui/pages/output/LitPageImageOutput.h"
#include "gui/pages/output/LitPageOutputVRK.h"
#include "tests/gui/pages/GridRows.h"
#include "tests/Products/trellanePlayer/OpenPlayer.h"
#include "tests/samples/ChangedValues.h"
#include "tests/support/Controls.h"
#include "tests/support/Photograph.h"

#include <QAction>
#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QSlider>

// Changes each property of the document as a person does, and looks for what follows.

namespace {

/// What a person does to notice a property. The last one saves and opens the document before.
enum class Notice {
    // The picture of the 3D view as it stands, with the pointer away from the parts.
    VIEW,
    POINTED_PART,
    // The group kinds differ from the part kinds in SeePart only by the assembly selection mode
    // that is on meanwhile.
    POINTED_GROUP,
    SELECTED_PART,
    SELECTED_GROUP,
    // Needs a selected part first, so SeePart handles it together with the selection kinds.
    GHOST,
    OUTLINES,
    CALLOUTS,
    NEW_LABEL,
    ROTATION,
    // Not used in the table below; the test adds these cases itself from the list of view
    // controls.
    CUSTOM_VIEWS,
    MEASUREMENTS,
    SAVED_IMAGE,
    SAVED_GEOMETRY,
    // Replaces the open document, so whatever is looked at afterwards belongs to the one opened
    // again.
    OPENING
};

// One change to make in the dialog and the way to notice it. Neighbours with the same Notice share
// an observation, so keeping them together saves time.
struct PropertyCase {
    LitPageKey m_page;
    // The object name of the control, written as a number. Several widgets on a page may bear the
    // same one; the test then goes through them one after the other.
    int m_nControl;
    Notice m_notice;
    /// Null for any other value.
    const char* m_pInput = nullptr;
    /// A check box that is ticked before.
    int m_nSwitch = 0;
};

using Quality = CLitPageImageQuality;
using Paper = CLitPagePaperOutput;
using Back = CLitPageViewportsBk;
using Views = CLitPageViewports;

/// In this order, so that none hides what a later one shows.
constexpr PropertyCase PROPERTY_CASES[] = {
    {LitPageKey::Output, CLitPageOutputVRK::ID_NORMALS, Notice::SAVED_GEOMETRY},
    {LitPageKey::Output, CLitPageOutputVRK::ID_COMPRESSION, Notice::SAVED_GEOMETRY},
    {LitPageKey::Security, CLitPageSecurity::ID_REDUCE_ACCURACY, Notice::SAVED_GEOMETRY},
    {LitPageKey::Security, CLitPageSecurity::ID_ACCURACY, Notice::SAVED_GEOMETRY},
    {LitPageKey::ImageOutput, CLitPageImageAA::ID_ON, Notice::SAVED_IMAGE},
    {LitPageKey::ImageOutput, CLitPageImageAA::ID_PASSES, Notice::SAVED_IMAGE},
    {LitPageKey::ImageOutput, CLitPageImageAA::ID_RADIUS, Notice::SAVED_IMAGE},
    {LitPageKey::ImageOutput, CLitPageImageAA::ID_METHOD, Notice::SAVED_IMAGE},
    {LitPageKey::Selection, CLitPageSelection::ID_SELECTION, Notice::SELECTED_PART},
    {LitPageKey::Selection, CLitPageSelection::ID_SELECTED_ASSEMBLY, Notice::SELECTED_GROUP},
    {LitPageKey::Selection, CLitPageSelection::ID_HIGHLIGHT, Notice::POINTED_PART},
    {LitPageKey::Selection, CLitPageSelection::ID_HIGHLIGHTED_ASSEMBLY, Notice::POINTED_GROUP},
    {LitPageKey::PaperOutput, Paper::ID_ARROW_SIZE, Notice::NEW_LABEL},
    {LitPageKey::PaperOutput, Paper::ID_LINE_WIDTH, Notice::NEW_LABEL, "3"},
    {LitPageKey::PaperOutput, Paper::ID_FONT_SIZE, Notice::NEW_LABEL},
    {LitPageKey::ImageQuality, Quality::ID_CALLOUT_WIDTH, Notice::CALLOUTS},
    {LitPageKey::ImageQuality, Quality::ID_LEAST_CHARACTERS, Notice::CALLOUTS, "7"},
    {LitPageKey::ImageQuality, Quality::ID_SOFTNESS, Notice::VIEW, nullptr, Quality::ID_SHADOW},
    {LitPageKey::ImageQuality, Quality::ID_SHADOW, Notice::VIEW},
    {LitPageKey::ImageQuality, Quality::ID_LIGHTING, Notice::VIEW},
    {LitPageKey::Viewports, Views::ID_GHOST_OPACITY, Notice::GHOST},
    {LitPageKey::Viewports, Views::ID_OUTLINE_ANGLE, Notice::OUTLINES},
    {LitPageKey::Viewports, Views::ID_ONE_OUTLINE_COLOR, Notice::OUTLINES},
    {LitPageKey::Viewports, Views::ID_OUTLINE_COLOR, Notice::OUTLINES, nullptr,
     Views::ID_ONE_OUTLINE_COLOR},
    {LitPageKey::Viewports, Views::ID_BACK_CULLING, Notice::VIEW},
    {LitPageKey::Viewports, Views::ID_TEXTURE, Notice::VIEW, "Other.png"},
    {LitPageKey::Viewports, Views::ID_GROUND, Notice::VIEW},
    {LitPageKey::Viewports, Views::ID_BOM_TABLE, Notice::VIEW},
    {LitPageKey::PaperOutput, Paper::ID_ORIENTATION, Notice::VIEW},
    {LitPageKey::PaperOutput, Paper::ID_FORMAT, Notice::VIEW, "Custom"},
    {LitPageKey::PaperOutput, Paper::ID_WIDTH, Notice::VIEW},
    {LitPageKey::PaperOutput, Paper::ID_HEIGHT, Notice::VIEW},
    {LitPageKey::ViewportsBackground, Back::ID_FOOT_COLOR, Notice::VIEW},
    {LitPageKey::ViewportsBackground, Back::ID_DYNAMIC, Notice::VIEW},
    {LitPageKey::ViewportsBackground, Back::ID_GRADIENT, Notice::VIEW},
    {LitPageKey::ViewportsBackground, Back::ID_COLOR, Notice::VIEW},
    {LitPageKey::ViewportsBackground, Back::ID_IMAGE_PATH, Notice::VIEW, "Other.png",
     Back::ID_IMAGE},
    {LitPageKey::ViewportsBackground, Back::ID_FILL_MODE, Notice::VIEW},
    {LitPageKey::ViewportsBackground, Back::ID_IMAGE, Notice::VIEW},
    {LitPageKey::ViewportsBackground, Back::ID_LOGO_PATH, Notice::VIEW, "Other.png", Back::ID_LOGO},
    {LitPageKey::ViewportsBackground, Back::ID_LOGO, Notice::VIEW},
    {LitPageKey::Units, CLitPageUnits::ID_DECIMALS, Notice::MEASUREMENTS},
    {LitPageKey::Units, CLitPageUnits::ID_SEPARATOR, Notice::MEASUREMENTS},
    {LitPageKey::Units, CLitPageUnits::ID_SHOW_NAME, Notice::MEASUREMENTS},
    {LitPageKey::Units, CLitPageUnits::ID_UNIT, Notice::MEASUREMENTS},
    {LitPageKey::Units, CLitPageUnits::ID_MODEL_UNIT, Notice::MEASUREMENTS},
    {LitPageKey::Project, CLitPageProject::ID_VIEW_MODE, Notice::OPENING},
    {LitPageKey::Viewports, Views::ID_VERTICAL, Notice::ROTATION},
};

/// What the table above doesn't show.
constexpr struct {
    LitPageKey m_page;
    int m_nControl;
    // For the reader only: the test takes just the page and the control from an entry.
    const char* m_pReason;
} UNNOTICED[] = {
    {LitPageKey::Signature, CLitPageSignature::ID_SIGNED, "asks when opening: see DialogsTest"},
    {LitPageKey::Signature, CLitPageSignature::ID_PICTURE_PATH, "stands beside that question"},
    {LitPageKey::Signature, CLitPageSignature::ID_AGREEMENT, "stands in that question"},
    {LitPageKey::Signature, CLitPageSignature::ID_MODE, "is a way to ask it"},
    {LitPageKey::Security, CLitPageSecurity::ID_HAS_PASSWORD, "is chosen when saving"},
    {LitPageKey::Security, CLitPageSecurity::ID_PASSWORD, "is chosen when saving"},
    {LitPageKey::ImageQuality, Quality::ID_AUTO_FADE, "matters to notes from CAD programs"},
    {LitPageKey::Animation, CLitPageAnimation::ID_FPS, "is the pace of the playback"},
    {LitPageKey::Animation, CLitPageAnimation::ID_TRANSITION, "is the time between two views"},
    {LitPageKey::Animation, CLitPageAnimation::ID_MAX_OBJECTS, "is a limit for that time"},
    {LitPageKey::Animation, CLitPageAnimation::ID_INTER_FRAMES, "matters to slow computers"},
    {LitPageKey::History, CLitPageFileHistory::ID_VERSION, "stands there the next time"},
    {LitPageKey::History, CLitPageFileHistory::ID_COMMENT, "stands there the next time"},
    {LitPageKey::History, CLitPageFileHistory::ID_HISTORY, "can only be read"},
    {LitPageKey::History, CLitPageFileHistory::ID_CLEAN, "shortens the list beside it"},
    {LitPageKey::Project, CLitPageProject::ID_LOAD, "matters to projects"},
    {LitPageKey::Project, CLitPageProject::ID_VISIBLE_ONLY, "matters to projects"},
    {LitPageKey::Project, CLitPageProject::ID_ON_VISIBILITY, "matters to projects"},
    {LitPageKey::Project, CLitPageProject::ID_DETAIL, "matters to projects"},
    {LitPageKey::Project, CLitPageProject::ID_OUTLINES, "decides when outlines are computed"},
    {LitPageKey::PaperOutput, Paper::ID_POINT_SIZE, "matters to dots"},
    {LitPageKey::PaperOutput, Paper::ID_AXES_SIZE, "matters to coordinate systems"},
    {LitPageKey::PaperOutput, Paper::ID_REDLINE_WIDTH, "matters while one measures"},
    {LitPageKey::Advanced, CLitPageAdvancedProperties::ID_GRID, "has a test of its own"},
};

// The helpers fall into two groups: those whose names begin with See, Read or Open observe the
// document, while ListControls and Change work the dialog. An observation has to leave the
// document as it found it, or the next comparison would report its traces instead of the property.
class LongDocumentPropertiesTest : public OpenPlayer {
protected:
    // Each step relies on the one before: the window gets its size before the view is painted, and
    // the view manager is used only once the document is open.
    void SetUp() override {
        OpenPlayer::SetUp();
        // Small pictures are quick.
        GetFrame().resize(720, 560);
        WriteAndOpen("sample.vrk");
        // Waits for the thumbnails as well as for the first painting, so that neither is still
        // under way when the first picture is taken.
        ASSERT_TRUE(waitFor([&] {
            return GetViewport().WasPainted() && GetCore().GetViewportManager()->m_bThumbnailsValid;
        }));
        // Without a smooth time the camera arrives at once; otherwise a picture could catch it on
        // its way between two views.
        GetCore().GetViewportManager()->SetCameraSmoothTime(0);
        Show("Whole machine");
    }
    CLitVornic& GetCore() { return *GetFrame().GetVornic(); }
    CLitViewport& GetViewport() { return *GetFrame().GetView()->GetViewport(); }

    /// In the 3D view, from its middle.
    QString At(const QPoint& offset) {
        // Actions are sent to the main window, so the place is converted from the view's
        // coordinates to those of the frame.
        const QWidget& view = *GetFrame().GetView();
        const QPoint place = view.mapTo(&GetFrame(), view.rect().center() + offset);
        return QStringLiteral("at %1,%2").arg(place.x()).arg(place.y());
    }
    /// Beside all parts.
    QString AtSky() {
        // The offset counts from the middle, so half the size is taken off to reach the upper left
        // corner. In a view of 401 by 301 the middle is 200,150 and the offset -185,-135, which
        // gives 15,15.
        const QSize size = GetFrame().GetView()->size();
        return At(QPoint(15 - size.width() / 2, 15 - size.height() / 2));
    }
    void Do(const QStringList& actions) {
        // A failure here leaves only this method; the caller goes on with its next step.
        ASSERT_TRUE(sendAndHandle(toCommands(GetFrame(), actions)));
    }
    /// As it is on the screen.
    QByteArray Photograph() {
        // Two pictures are compared byte for byte, so a single differing pixel counts as a change.
        // That is why the view has to be finished before it is photographed.
        GetCore().RedrawAll();
        // The first frame of a view is a draft.
        GetViewport().RedrawNow();
        GetViewport().RedrawNow();
        QApplication::processEvents();
        const QImage image = photograph(*GetFrame().GetView());
        // The constructor copies the pixels, which is needed because the image ends with this
        // method.
        return {reinterpret_cast<const char*>(image.constBits()), image.sizeInBytes()};
    }
    // Gives the camera as text: p or o for the projection, then the origin and two axes as whole
    // numbers. Rounding keeps tiny differences in the calculation from passing for a change.
    QByteArray ReadCamera() {
        const CLitFrame now = GetViewport().GetCamera()->GetFrame();
        QString text(GetViewport().GetCamera()->IsPerspective() ? u'p' : u'o');
        // The factor keeps two decimals of an axis through the rounding: 0.707 becomes 71, where
        // it would be a mere 1 without it.
        for (const sglVec3f& v : {now.GetOrigin(), now.GetXAxis() * 100, now.GetZAxis() * 100})
            text += QStringLiteral(" %1 %2 %3").arg(qRound(v.x)).arg(qRound(v.y)).arg(qRound(v.z));
        return text.toUtf8();
    }
    // Gives nothing if the file can't be opened. Two such results are equal, so a file that is
    // missing both times makes the test fail rather than pass.
    QByteArray ReadFile(const QString& name) const {
        QFile file(m_user.path(name));
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    }
    // Goes by the name that the user sees. If no view has it, the camera stays where it is.
    void Show(const QString& view) {
        for (const LitRef<CLitView>& known : GetCore().GetViewportManager()->GetViews())
            if (known->GetDisplayName() == view)
                GetCore().GetViewportManager()->ApplyView(known.get());
        // Asked after the view has been applied, so the state that comes with the view is what
        // counts. The command runs only while the ground is invisible.
        if (!GetViewport().GetRenderer().IsGroundVisible()) Run(COMMAND_GROUND);
    }

    // `end` has to take back what `command` did, since the next observation starts from that
    // state.
    QByteArray SeeDuring(int command, int end) {
        Run(command);
        const QByteArray seen = Photograph();
        Run(end);
        return seen;
    }
    // Expects a part in the middle of the view. For the pointed kinds the pointer rests on it
    // during the picture; for the others it is clicked and the pointer moves away, so that the
    // highlight doesn't cover the selection.
    QByteArray SeePart(Notice notice) {
        constexpr QPoint PART(0, 0);
        const bool isGroup = notice == Notice::POINTED_GROUP || notice == Notice::SELECTED_GROUP;
        const bool isPointed = notice == Notice::POINTED_PART || notice == Notice::POINTED_GROUP;
        // The same command runs again at the end and switches the mode back. Without that, the
        // next look at a single part would find its whole group.
        if (isGroup) Run(COMMAND_ASSEMBLY_SELECTION_MODE);
        Do({At(PART)});
        if (!isPointed) Do({"click 1", AtSky()});
        const QByteArray seen = notice == Notice::GHOST
                                    ? SeeDuring(COMMAND_GHOST_SELECTION, COMMAND_SHOW_ALL)
                                    : Photograph();
        // The click beside the parts clears the selection, which would otherwise be visible in
        // every later picture.
        Do({AtSky(), "click 1"});
        if (isGroup) Run(COMMAND_ASSEMBLY_SELECTION_MODE);
        return seen;
    }
    // Makes a label with the settings of the moment, takes its picture and undoes it. The label
    // has to be new, because the sizes in question are noticed on one made after the change.
    QByteArray SeeNewLabel() {
        CLitCommandManager& history = *GetCore().GetCommandManager();
        // The history also holds commands that have been undone, so the newest is found by the
        // number of those done: with five commands of which three are done, it is the one at index
        // 2. Null if there is nothing to undo.
        const auto getNewest = [&history]() -> LitRef<CLitCommand> {
            if (!history.CanUndo()) return nullptr;
            return history.GetHistory()[history.GetDoneCount() - 1];
        };
        // Marks how far to undo later. Making the label and its arrow may take several commands,
        // so they are not counted; the undoing stops when this one is the newest again, or when
        // nothing is left if it is null.
        const LitRef<CLitCommand> former = getNewest();
        Run(COMMAND_LABEL);
        // The first click attaches the label to the part in the middle, the second places its text
        // 60 pixels to the left and above.
        Do({At({0, 0}), "click 1", At({-60, -60}), "click 1", "type a"});
        // Ends the label command. The new label must still be selected then, because the next step
        // fetches it as the single selected group.
        Run(COMMAND_SELECT);
        // An arrow shows its size.
        CLitKAssyGroup& label = *GetCore().GetSelectionManager()->GetSingleSelectedGroup();
        for (const auto& [key, value] : std::initializer_list<std::pair<const char16_t*, int>>{
                 {u"Text.DrawAnchor", LIT_ATTACH_SIMPLE},
                 {u"ActorCurve.Extremity.End", LIT_END_BOLD_ARROW}}) {
            const LitRef<CLitIModifier> modifier = label.FindModifier(IdOf(key), true);
            dynamic_cast<CLitPropEnum&>(*modifier->GetProperty()).SetValue(std::uint32_t(value));
            modifier->Apply(modifier->GetProperty());
        }
        // Takes the selection off the label, so that the picture shows its own lines and text.
        Do({AtSky(), "click 1"});
        const QByteArray seen = Photograph();
        // What the dialog has changed before stays.
        while (history.CanUndo() && getNewest() != former)
            history.Undo();
        return seen;
    }
    // Joins the menu text and the camera of all four views. A new name shows in the text, new
    // angles in the axes and another projection in the first letter, so one observation serves all
    // the controls of these views.
    QByteArray SeeCustomViews() {
        QByteArray seen;
        for (const int command : {COMMAND_CUSTOM_VIEW_1, COMMAND_CUSTOM_VIEW_2,
                                  COMMAND_CUSTOM_VIEW_3, COMMAND_CUSTOM_VIEW_4}) {
            Run(command);
            QAction& action = *GetFrame().GetCommands().GetAction(command);
            // Brings the text of the action up to date before it is read, as a changed name would
            // be missed otherwise.
            GetFrame().GetCommands().UpdateState(action);
            seen += action.text().toUtf8() + ReadCamera();
        }
        return seen;
    }
    // Compares the texts themselves and needs no picture. Actors without such a text are passed
    // over, and a line break keeps neighbouring texts apart.
    QByteArray ReadMeasurements() {
        QByteArray seen;
        for (CLitActor* const actor :
             GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_ALL))
            if (const LitRef<CLitProperty> text = actor->GetPropertyById(IdOf(u"Text.String")))
                seen += dynamic_cast<CLitProp<QString>&>(*text).GetValue().toUtf8() + '\n';
        return seen;
    }
    // Saves the document under another name and opens that file, for settings that take effect
    // only on opening.
    QByteArray OpenAgain() {
        EXPECT_TRUE(GetFrame().GetView()->SaveDocumentAs(m_user.path("again.vrk"), true));
        // With another document opened in between, what is seen afterwards comes from the saved
        // file and not from the document still in memory.
        Open("sample.vrk");
        // Drops the questions and messages of the first opening, so that only those of the second
        // are compared.
        m_prompts.texts.clear();
        Open("again.vrk");
        EXPECT_TRUE(waitFor([&] { return GetViewport().WasPainted(); }));
        // Set again as in SetUp, for the document that has just been opened.
        GetCore().GetViewportManager()->SetCameraSmoothTime(0);
        // The messages are joined with bars and the name of the view follows directly: A and B
        // with the view C give A|BC.
        return (m_prompts.texts.join(u'|') + GetCore().GetViewportManager()->GetCurrentViewName())
            .toUtf8();
    }

    // Observes one kind of property and puts the camera back afterwards, so that two calls differ
    // only by what the dialog changed in between.
    QByteArray See(Notice notice) {
        const LitRef<CLitCamera> camera = LitClone(*GetViewport().GetCamera());
        // The pointer may still be over a part from the step before, whose highlight would get
        // into the picture.
        Do({AtSky()});
        QByteArray seen;
        switch (notice) {
        case Notice::VIEW:
            seen = Photograph();
            break;
        case Notice::POINTED_PART:
        case Notice::POINTED_GROUP:
        case Notice::SELECTED_PART:
        case Notice::SELECTED_GROUP:
        case Notice::GHOST:
            seen = SeePart(notice);
            break;
        case Notice::OUTLINES:
            seen = SeeDuring(COMMAND_RENDER_SMOOTH_WITH_OUTLINE, COMMAND_RENDER_SMOOTH);
            break;
        case Notice::CALLOUTS:
            // The callouts are looked at in this view, and the usual one is applied again for the
            // cases that follow.
            Show("All parts");
            seen = Photograph();
            Show("Whole machine");
            break;
        case Notice::NEW_LABEL:
            seen = SeeNewLabel();
            break;
        case Notice::ROTATION:
            // Drags with the third button from the middle. The way is the same each time, so a
            // different camera at the end means a different kind of rotation.
            Do({At({0, 0}), "mousedown 3", At({60, 40}), "mouseup 3"});
            seen = ReadCamera();
            break;
        case Notice::CUSTOM_VIEWS:
            seen = SeeCustomViews();
            break;
        case Notice::MEASUREMENTS:
            seen = ReadMeasurements();
            break;
        case Notice::SAVED_IMAGE:
            EXPECT_TRUE(GetViewport().SaveImage(m_user.path("image.png"), {}));
            seen = ReadFile("image.png");
            break;
        case Notice::SAVED_GEOMETRY:
            EXPECT_TRUE(
                GetCore().GetIOManager()->SaveByExtension({}, m_user.path("state.vrkXml"), {}));
            // Saving the XML writes the geometry to a file of its own beside it, and only that one
            // is compared.
            seen = ReadFile("state.vrkGeom");
            break;
        case Notice::OPENING:
            // Returns at once, because the camera kept above belongs to the document that was open
            // before.
            return OpenAgain();
        }
        GetViewport().GetCamera()->CopyFrom(*camera);
        return seen;
    }

    /// The pages of one kind lie on tabs.
    static void BringToFront(const QWidget& control) {
        // Climbs to the top and selects the right tab at each level, so tabs within tabs work too.
        // A control that lies on no tab is left as it is.
        for (QWidget* above = control.parentWidget(); above; above = above->parentWidget())
            if (auto* const tabs = dynamic_cast<CLitTabWnd*>(above))
                for (int id = 0; id < tabs->GetTabCount(); ++id)
                    if (tabs->GetPage(id)->isAncestorOf(&control)) tabs->SelectTab(id);
        runEvents();
    }
    // Chooses by what there is: a given text is typed, with picture names turned into paths in the
    // user's folder; a group of radio buttons gets a click; anything else is left to changeControl
    // to alter.
    void Enter(QWidget& control, const char* text) {
        const QString input = QString::fromLatin1(text);
        // The index below comes from whether the first button is checked: if so it is 1 and the
        // second is clicked, otherwise 0 and the first is clicked. Either way the choice changes.
        // A group whose first button is checked must have a second one.
        const QList<QRadioButton*> radios = control.findChildren<QRadioButton*>();
        if (text)
            enterInto(control, input.endsWith(".png") ? m_user.path(input) : input);
        else if (radios.isEmpty())
            EXPECT_TRUE(changeControl(control));
        else
            clickOn(*radios[radios.first()->isChecked()]);
    }
    /// All that show a setting.
    std::set<std::pair<LitPageKey, int>> ListControls() {
        // A set, because the buttons of one radio group or several controls with one number count
        // once.
        std::set<std::pair<LitPageKey, int>> found;
        const auto use = [&](QWidget& dialog) {
            CLitTreePropSheetCtrl& sheet = dynamic_cast<CLitTreePropSheet&>(dialog).GetPageCtrl();
            // Relies on Advanced being the last page key; a key added after it would not be
            // visited. Keys without a page in this dialog are skipped.
            for (int number = 0; number <= int(LitPageKey::Advanced); ++number) {
                const auto key = LitPageKey(number);
                CLitPageData* const page = sheet.FindPage(key);
                if (!page) continue;
                sheet.SelectPage(*page);
                runEvents();
                for (QWidget* const control : page->findChildren<QWidget*>()) {
                    // A push button counts only if it has a menu, since it then offers a choice;
                    // the others just do something.
                    const auto* const button = qobject_cast<QPushButton*>(control);
                    if (!(button && button->menu()) && !qobject_cast<QCheckBox*>(control) &&
                        !qobject_cast<QRadioButton*>(control) &&
                        !qobject_cast<QLineEdit*>(control) && !qobject_cast<QSlider*>(control) &&
                        !qobject_cast<QComboBox*>(control))
                        continue;
                    // Those of a list or a group belong to that.
                    QWidget* named = control;
                    // Climbs to the nearest widget whose name is a number. Other names convert to
                    // 0, so a nameless line edit inside a combo box named 41 is listed as 41, and
                    // 0 itself can't be a control's number.
                    while (named != page && !named->objectName().toInt())
                        named = named->parentWidget();
                    // Reaching the page means that no number was found on the way, and the control
                    // is left out.
                    if (named != page) found.emplace(key, named->objectName().toInt());
                }
            }
            // Cancels, so that looking through the pages changes nothing in the document.
            clickOn(*FindControl(dialog, LIT_ID_CANCEL));
        };
        // The command doesn't return while the modal dialog is open, so the work is done in `use`,
        // which has to close the dialog by its last click.
        EXPECT_TRUE(useModalDialog([&] { Run(COMMAND_DOCUMENT_PROPERTIES); }, use));
        return found;
    }
    /// Opens the dialog, enters something and confirms. `number` is among the controls of the same
    /// number, whose count is returned.
    int Change(const PropertyCase& test, int number) {
        // Filled in while the dialog is open and read after it has closed. It stays 0 if the
        // dialog never appears, which ends the caller's loop for this case.
        int count = 0;
        const auto use = [&](QWidget& dialog) {
            CLitTreePropSheetCtrl& sheet = dynamic_cast<CLitTreePropSheet&>(dialog).GetPageCtrl();
            // The page has to exist in the dialog, and `number` has to be below the count of
            // controls found there.
            CLitPageData& page = *sheet.FindPage(test.m_page);
            sheet.SelectPage(page);
            runEvents();
            const QList<QWidget*> controls =
                page.findChildren<QWidget*>(QString::number(test.m_nControl));
            count = int(controls.size());
            // The search also finds controls on hidden tabs, which can't be clicked until their
            // tab is in front.
            BringToFront(*controls[number]);
            // Comes before the question whether the control is enabled, because some controls are
            // disabled until their check box is ticked. The tick is confirmed along with the value
            // and stays for later cases.
            if (test.m_nSwitch) enterInto(*FindControl(page, test.m_nSwitch), true);
            if (controls[number]->isEnabled()) Enter(*controls[number], test.m_pInput);
            clickOn(*FindControl(dialog, LIT_ID_OK));
        };
        EXPECT_TRUE(useModalDialog([&] { Run(COMMAND_DOCUMENT_PROPERTIES); }, use));
        return count;
    }

    // Initialised after the base class, so the user's folder is already known here, and in place
    // before SetUp opens the document.
    const ChangedValues m_others{m_user.path({})};
};

} // namespace

TEST_F(LongDocumentPropertiesTest, every_control_changes_something) {
    // Copied into a vector so that the controls of the custom views can be added, four for each
    // view.
    std::vector<PropertyCase> cases(std::begin(PROPERTY_CASES), std::end(PROPERTY_CASES));
    for (const auto& [name, theta, phi, ortho] : Views::VIEW_CONTROLS)
        for (const int control : {name, theta, phi, ortho})
            cases.push_back({LitPageKey::Viewports, control, Notice::CUSTOM_VIEWS});
    std::set<std::pair<LitPageKey, int>> known;
    for (const PropertyCase& test : cases)
        known.emplace(test.m_page, test.m_nControl);
    for (const auto& [page, control, reason] : UNNOTICED)
        known.emplace(page, control);
    // Finds controls that somebody adds to the dialog without an entry in either table. The other
    // direction isn't checked: an entry whose control isn't listed passes here.
    for (const auto& [page, control] : ListControls())
        EXPECT_TRUE(known.contains({page, control})) << int(page) << ' ' << control;

    // Empty at first, so that the first case makes an observation of its own before anything is
    // changed.
    std::optional<Notice> notice;
    QByteArray seen;
    for (const PropertyCase& test : cases)
        for (int number = 0, count = 1; number < count; ++number) {
            // The last look at one case serves as the first look at the next if both use the same
            // Notice. Four such cases in a row with one control each need five observations
            // instead of eight.
            if (notice != test.m_notice) seen = See(test.m_notice);
            notice = test.m_notice;
            // The number of controls is known only once the dialog has been open, so the loop
            // starts with 1 and corrects itself here: if three share the number, it opens the
            // dialog three times.
            count = Change(test, number);
            // See runs before the exchange, so `before` gets the old bytes and `seen` the new
            // ones, ready for the next round.
            const QByteArray before = std::exchange(seen, See(test.m_notice));
            EXPECT_TRUE(seen != before)
                << int(test.m_page) << ' ' << test.m_nControl << ' ' << number;
        }
}

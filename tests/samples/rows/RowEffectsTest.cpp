/*
 * Finds out whether editing a row of the properties pane has a visible effect. The fixture saves a
 * sample document, opens it in a player window and connects the pane to it. For one object of each
 * class it edits the rows one after another through the pane, compares texts and pictures from
 * before and after, and takes the edit back through the undo history. Rows that change nothing in
 * any of several ways of looking are reported by name, unless a table of exceptions matches them.
 */
#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropAction.h"
#include "gui/panels/properties/LitPropList.h"
#include "gui/panels/properties/rows/LitPropItem.h"
#include "gui/player/LitOGLWnd.h"
#include "samples/showcase/Showcase.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/engine/storage/SameDocument.h"
#include "tests/samples/ChangedValues.h"
#include "tests/support/RealInput.h"

#include <QRegularExpression>

// Changes each row of the properties pane, for every kind of object, and looks for what follows.

namespace {

/// Rows whose effect none of the pictures below shows, as "class property".
constexpr struct {
    // Looked for anywhere in the string. A pattern that begins with a space fits the property in
    // each class, while one that begins with ^ is tied to the start of the class name.
    const char* m_pPattern;
    const char* m_pReason;
} UNSEEN[] = {
    {" Link$", "a click follows it"},
    {" Meta\\.| Actor.Prop.(Area|Volume)$", "stands in texts and columns that refer to it"},
    {" (KinematicLink.Type|Widget.Freeze|\\w+.KeepAspectRatio)$", "matters to whoever drags it"},
    {" Text.AutoShow$", "shows a hidden text while its part is pointed at"},
    {" Actor.GeometryType$", "closes the part where it is cut, and has a picture in the tree"},
    {" Widget.EnableClippingForTechnicalIllustration$", "matters to written drawings"},
    {" Widget.Depth$", "decides between widgets that overlap"},
    {" Widget.Relative$", "matters when the window gets another size"},
    {"^CLit(Grid|ActorMagnetLine) ", "only authoring programs draw it"},
    {" Quotation.CenterValue$", "the value stands there already"},
    {"^CLitKAssyGroup Actor.(LinkedToolTipProperty|BomId)$", "of its parts"},
    {"^CLit(ActorCurveWire|ActorPoint|CuttingLine) Text.StayOnTop$", "nothing stands before it"},
    {"^CLitActorPrim Actor.Time.Func$", "it doesn't move"},
    {"^CLitCuttingLine Scale.Z$", "is flat"},
    {"^CLitCuttingPlane CuttingPlane.Axis$", "the next choice leaves it to the user"},
    {"^CLitCuttingPlane CuttingPlane.CutAlpha0$", "no part has no opacity"},
    {"^CLitVectorImage3D Billboard$", "matters when the view is turned"},
    {"^CLitLight Light.DisplayInAnimation$", "only authoring programs draw it"},
    {"^CLitViewport Viewport.MotionBlur$", "shows while the picture moves"},
    {"^CLitViewport Viewport.OnIdleDepthOfField(.Size|.Pass)?$", "shows in high-quality pictures"},
    {"^CLitViewport Viewport.Publication.(Format|Aspect)$", "borders the window, not the picture"},
    {" Actor.Interpolator.Location$", "is stored while a view is shown, and moves the part later"},
    {" Actor.Outline.Angle$", "none of its edges lies between the two angles"},
    {"^CLitPanel (Panel.Height|Texture.Image.Fill.Mode)$", "keeps the ratio of its picture"},
    {"^CLit2dWidgetText (Actor.Color|Actor.Gradient|Widget.Height)$",
     "fits its text, and has no background"},
    {"^CLit2dWidgetTextPaperSpace (Text.DrawAnchor|Widget.Autofit)$", "fits, and has no leader"},
    {"^CLitQuotation\\w+ (Text.(Attach.Line.Show|DrawAnchor|ShowConstruction)|Attach.Border|"
     "ActorCurve.Extremity.(Leader|Size))$",
     "the value stands on its line"},
};

/// The showcase in a window of the player, and the properties pane.
class RowEffectsTest : public testing::Test {
protected:
    void SetUp() override {
        // The sample is built in a document of its own, which ends with this function. The tests
        // work on m_core, which reads it from the file, so the rows are those of an opened
        // document.
        const LitRef<CLitVornic> core = MakeDocument();
        MakeShowcase(*core, m_folder.path());
        AddCut(*core);
        core->GetSceneManager()->GetSceneRoot();
        const QString path = m_folder.filePath("showcase.vrk");
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, path, {}));
        m_core->GetSceneManager()->CreateScene();
        m_window.SetVornic(m_core.get());
        ASSERT_TRUE(m_window.Create());
        m_core->GetIOManager()->OpenModel(path);
        m_core->GetSceneManager()->UpdateScene();
        m_window.ShowDocument();
        m_window.resize(480, 360);
        m_window.show();
        QApplication::processEvents();
        // The tests go back by undoing until an earlier count of commands is reached, so the
        // history must be long enough to keep all commands since then.
        m_core->GetCommandManager()->SetUndoLimit(1000);
        // Camera moves have to be finished at once; a picture taken halfway would differ without
        // any edit.
        m_core->GetViewportManager()->SetCameraSmoothTime(0);
        m_grid.SetVornic(m_core.get());
        m_grid.show();
        // Approach starts from this view for each object, wherever the last one left the camera.
        m_camera = LitClone(*GetViewport().GetCamera());
    }
    // The pane lets go of the document while the window and the core still exist.
    void TearDown() override { m_grid.SetVornic(nullptr); }

    /// Through the parts.
    static void AddCut(CLitVornic& core) {
        const LitRef<CLitCuttingPlane> plane = CLitCuttingPlane::Create(core);
        plane->SetName("Cut");
        core.GetSceneManager()->GetAssyRoot()->AddChild(plane.get());
        CLitFrame frame = plane->GetLocalFrame();
        // Half the height of the showcase puts the plane through the middle of the parts.
        frame.Translate({0, 0, Showcase::HEIGHT / 2});
        plane->SetLocalFrame(frame);
        plane->AddNeutralProperty(IdOf(u"Actor.Location"));
        plane->SetVisibilityState(LIT_INVISIBLE, false);
        LitActorList taken;
        core.GetSceneManager()->TakeIn({plane.get()}, taken);
        // Hidden, the plane stays out of the pictures of other objects. Approach shows it when it
        // is the selected one.
        core.GetViewportManager()->SetActorVisibilityMode(plane.get(), LIT_MODE_HIDDEN);
    }

    CLitViewport& GetViewport() const { return *m_window.GetViewport(); }
    CLitUICommands MakeCommands() const { return {&GetViewport(), m_core.get()}; }

    /// One of each class that can be selected, and the view itself.
    std::vector<CLitModifiable*> ListKinds() const {
        // The map is ordered by class name, so the objects come in the same order in each run.
        std::map<QString, CLitModifiable*> kinds;
        for (CLitAssyNode* const node : same::ListNodes(*m_core)) {
            // A reference into the map, null when the class is met for the first time. The node
            // called Cut replaces an earlier plane, and a node with a track for its location
            // replaces one without.
            CLitModifiable*& kind = kinds[node->GetClassName()];
            // Some rows tell how an object moves.
            if (!kind || node->GetIdent() == u"Cut" ||
                (!kind->GetTrack(IdOf(u"Actor.Location")) &&
                 node->GetTrack(IdOf(u"Actor.Location"))))
                kind = node;
        }
        kinds["viewport"] = &GetViewport();
        std::vector<CLitModifiable*> list;
        for (const auto& [name, kind] : kinds)
            list.push_back(kind);
        return list;
    }

    /// Selects the object alone, and goes near to it. Returns the rows that can be edited.
    std::vector<LitRef<CLitProperty>> Approach(CLitModifiable& object) {
        const QString& kind = object.GetClassName();
        // Starting from the same view, the zoom below gives the same place whatever was looked at
        // before.
        GetViewport().GetCamera()->CopyFrom(*m_camera);
        m_core->GetSelectionManager()->Select(&object);
        MakeCommands().SetSelectionVisibility(LIT_MODE_SHOWN);
        // The view itself can't be zoomed to, and the cutting plane is looked at from the common
        // view, with the parts it cuts.
        if (kind != u"CLitViewport" && kind != u"CLitCuttingPlane") MakeCommands().ZoomSelection();
        // Others don't shine while the view brings its own lights.
        if (kind == u"CLitLight") SetViewport(u"Viewport.Render.Lighting.Mode", 0);
        m_grid.Refresh(true);
        std::vector<LitRef<CLitProperty>> values;
        // The pane must have been refreshed for the new selection before its rows are read. The
        // values are cloned, so they keep the state from before the edits that follow.
        for (CLitPropRow* const row : m_grid.GetShownRows())
            if (const auto* const item = dynamic_cast<CLitPropItem*>(row);
                item && item->IsEditable())
                values.push_back(LitClone(item->GetProperty()));
        return values;
    }
    void SetViewport(QStringView key, std::uint32_t value) const {
        const LitRef<CLitProperty> property = GetViewport().GetPropertyById(IdOf(key));
        // The cast to a reference throws if the key belongs to a property of another type, so a
        // wrong key can't go unnoticed.
        dynamic_cast<CLitPropEnum&>(*property).SetValue(value);
        LitValue<CLitPropertyMap> map;
        map->SetProperty(&GetViewport(), property);
        ChangedValues::Edit(*m_core, *map);
    }

    QImage TakePicture() const {
        // Redrawn first, so that the picture read back has the latest edit in it.
        m_core->RedrawAll();
        return GetViewport().ReadPicture()->ToImage();
    }

    /// Ways to look at the document, the most likely first. SWITCHED turns every other switch of
    /// the object, as some rows matter only with another one.
    enum Look { PLAIN, FROM_BEHIND, OUTLINED, CUSTOM, SWITCHED, LATER, LOOKS };
    QImage See(Look look, CLitModifiable& object,
               const std::vector<LitRef<CLitProperty>>& switches) const {
        CLitCommandManager& history = *m_core->GetCommandManager();
        CLitKeyframer& keyframer = *m_core->GetKeyframer();
        // Marks where the history stands on entry. Undoing stops here and not at the beginning,
        // because the caller may have edited a row just before, and that edit must stay.
        const std::size_t done = history.GetDoneCount();
        CLitCamera& camera = *GetViewport().GetCamera();
        // The camera is put back from this copy at the end, apart from the undoing, since it is
        // turned directly through the navigator.
        const LitRef<CLitCamera> present = LitClone(camera);
        if (look == FROM_BEHIND)
            GetViewport().GetNavigator()->OrientCameraDirection(camera.GetFrame().GetOrigin(),
                                                                -camera.GetViewDirection(true), 1);
        if (look == OUTLINED) MakeCommands().SetRenderMode(LIT_RENDER_SMOOTH_OUTLINE);
        if (look == CUSTOM) MakeCommands().SetRenderMode(LIT_RENDER_CUSTOM);
        if (look == LATER) keyframer.SetTimePos(20, nullptr, true);
        if (look == SWITCHED) {
            LitValue<CLitPropertyMap> map;
            for (const LitRef<CLitProperty>& other : switches)
                map->SetProperty(&object, other);
            ChangedValues::Edit(*m_core, *map);
        }
        // Outlines are made aside.
        EXPECT_TRUE(waitFor([&] { return !m_core->GetSceneManager()->GetOutlineThread(); }));
        QApplication::processEvents();
        const QImage picture = TakePicture();
        // Time goes back to 0 before the commands are undone, so the next look starts from the
        // same moment.
        if (look == LATER) keyframer.SetTimePos(0, nullptr, true);
        while (history.GetDoneCount() > done)
            history.Undo();
        camera.CopyFrom(*present);
        return picture;
    }
    QStringList ReadTexts(CLitModifiable& object) const {
        QStringList texts;
        // Some rows change a name, a label or a number without changing the picture. For an object
        // that is neither a node nor an actor, such as the viewport, the list stays empty and only
        // pictures decide.
        if (const auto* const node = dynamic_cast<const CLitAssyNode*>(&object))
            texts << node->GetDisplayName();
        if (auto* const actor = dynamic_cast<CLitActor*>(&object))
            texts << actor->GetLabelText() << actor->GetBomId();
        return texts;
    }

    /// Null where there is no other value.
    LitRef<CLitProperty> MakeOther(const CLitProperty& value) const {
        const auto* const button = dynamic_cast<const CLitPropAction*>(&value);
        if (!button) return m_others.MakeOther(value);
        // A button has no other value to choose; its effect comes from setting it to true, as a
        // press would.
        const LitRef<CLitPropAction> pressed = LitClone(*button);
        pressed->SetValue(true);
        return pressed;
    }
    /// Changes each row of the object and takes it back. Returns those after which everything looks
    /// as before.
    QStringList ListRowsWithoutEffect(CLitModifiable& object) {
        QStringList without;
        CLitCommandManager& history = *m_core->GetCommandManager();
        const std::size_t start = history.GetDoneCount();
        const std::vector<LitRef<CLitProperty>> values = Approach(object);
        // Pictures of the unedited object, taken when a look is first needed and then shared by
        // the rows. A row that already shows in the plain view costs none of the others.
        std::map<Look, QImage> before;
        for (const LitRef<CLitProperty>& value : values) {
            const LitRef<CLitProperty> other = MakeOther(*value);
            const QString what = object.GetClassName() + u' ' + value->GetName();
            if (!other || std::ranges::any_of(UNSEEN, [&](const auto& row) {
                    return what.contains(QRegularExpression(QLatin1String(row.m_pPattern)));
                }))
                continue;
            std::vector<LitRef<CLitProperty>> switches;
            // Gathers the other values of all the switches except the row under test, which would
            // hide its own effect, and except buttons, which would set off their actions.
            for (const LitRef<CLitProperty>& one : values)
                if (one != value && dynamic_cast<CLitProp<bool>*>(one.get()) &&
                    !dynamic_cast<CLitPropAction*>(one.get()))
                    switches.push_back(m_others.MakeOther(*one));
            // The set of switches differs from row to row, so this picture can't be shared like
            // the others.
            before.erase(SWITCHED);
            const QStringList texts = ReadTexts(object);
            const std::size_t done = history.GetDoneCount();
            const auto isSeen = [&](Look look) {
                // Must come before the edit below, as the picture has to show the object as it
                // was.
                if (!before.contains(look)) before[look] = See(look, object, switches);
                m_grid.OnPropertyEdited(other, false);
                // Texts are compared first; if they differ, no second picture is taken.
                const bool differs =
                    ReadTexts(object) != texts || See(look, object, switches) != before[look];
                // Takes the edit back, so that the next look, and the next row, begin with the
                // unedited object.
                while (history.GetDoneCount() > done)
                    history.Undo();
                return differs;
            };
            int look = PLAIN;
            // Stops at the first look that shows a difference. A row that shows only from behind
            // fails with PLAIN and ends the loop at FROM_BEHIND; reaching LOOKS means that all six
            // ways were tried in vain.
            while (look < LOOKS && !isSeen(Look(look)))
                ++look;
            if (look == LOOKS) without << what;
        }
        // Also undoes the commands that Approach left in the history, back to where it stood
        // before this object.
        while (history.GetDoneCount() > start)
            history.Undo();
        return without;
    }

    QTemporaryDir m_folder;
    // Declared after m_folder, whose path it needs when it is initialized.
    const ChangedValues m_others{m_folder.path()};
    const LitRef<CLitVornic> m_core = MakeDocument();
    CLitOGLWnd m_window;
    CLitPropList m_grid;
    LitRef<CLitCamera> m_camera;
};

// The same fixture under another suite name, by which a test filter can choose or leave out the
// long run.
class LongRowEffectsTest : public RowEffectsTest {};

} // namespace

TEST_F(RowEffectsTest, every_row_of_a_part_shows) {
    for (CLitModifiable* const object : ListKinds()) {
        // ListKinds gives at most one object for a class, so the rows are gone through once here.
        if (object->GetClassName() != u"CLitActorMesh") continue;
        // The names of the rows without effect are joined by line breaks and compared with an
        // empty string, so a failure lists all of them at once.
        EXPECT_EQ(ListRowsWithoutEffect(*object).join(u'\n').toStdString(), "");
    }
}

TEST_F(LongRowEffectsTest, every_row_of_every_kind_of_object_shows) {
    // This includes the viewport, whose rows are tested like those of any object in the document.
    for (CLitModifiable* const object : ListKinds())
        EXPECT_EQ(ListRowsWithoutEffect(*object).join(u'\n').toStdString(), "");
}

/*
 * Checks that views bring back visibility, places, colours and camera, and that applying,
 * updating, listing, saving and deleting them can be undone or read again. The fixture sets up
 * three parts in a row; a test changes them directly, captures views, and goes to these by their
 * place in the manager's list. Describe turns the eye and the parts into one text, and equal texts
 * before and after mean that the state has come back. Many tests run once with a smooth time of 0
 * and once with 60, since both ways must end in the same state. The later tests cover what happens
 * to views, layers, markers and time when objects are deleted.
 */
#include "engine/views/LitView.h"
#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/annotations/text/LitText.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeActorView.h"
#include "engine/commands/views/LitCmdChangeListViews.h"
#include "engine/commands/views/LitCmdChangeView.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/scene/group/LitMissingContent.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitSaveContext.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitViewManager.h"
#include "engine/views/LitViewPicture.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/values/LitLink.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/engine/viewport/ViewportFixture.h"
#include "tests/support/ScriptedPrompts.h"

namespace {

class LitViewTest : public ViewportFixture {
protected:
    // Each neutral set is captured after the part got its place, so -1, 0 and 1 are the places at
    // rest from which views tell a moved part. The smooth time of 0 lets views appear at once,
    // unless a test sets another.
    void SetUp() override {
        ViewportFixture::SetUp();
        m_core->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
        for (const float x : {-1.0f, 0.0f, 1.0f}) {
            m_parts.push_back(MakePart(MakeGeode({MakeLitTriangle()})));
            m_parts.back()->SetLocalFrame(At(x));
            m_parts.back()->CaptureNeutralSet();
        }
        GetRoot().PublishChanges();
        GetManager().AddActorsToVisibilitySets(
            {m_parts[0].get(), m_parts[1].get(), m_parts[2].get()});
        GetManager().SetCameraSmoothTime(0);
        Show();
    }

    // The view goes to the end of the list, so the order of the calls gives the numbers for
    // GoToView: the first capture is 0.
    LitRef<CLitView> Capture(const QString& name) {
        const LitRef<CLitView> view =
            m_core->GetViewManager()->CaptureView(*m_viewport, name, false);
        GetManager().GetViews().AddUnique(view);
        return view;
    }
    // Goes to the manager without a command, so Undo doesn't reach it. In the tests an Undo
    // therefore takes back the last command, such as a change of view, and not this.
    void SetMode(int part, std::int32_t mode) {
        GetManager().SetActorVisibilityMode(m_parts[std::size_t(part)].get(), mode);
    }
    void MovePart(int part, float x) {
        m_parts[std::size_t(part)]->SetLocalFrame(At(x));
        // World frames are read later, and they follow a new local frame only once the changes are
        // published.
        GetRoot().PublishChanges();
    }
    // Eye and target get the same x, so the camera looks straight along z and is merely shifted
    // sideways.
    void LookFrom(float x) {
        m_viewport->GetCamera()->SetFrame(At(x, 0, 10));
        m_viewport->GetCamera()->SetTargetPosition({x, 0, 0});
    }
    /// Everything that a view is to bring back.
    std::string Describe() {
        // Published first, or the places in the text could be those from before the last change.
        // Only x is written, for the eye as well as for the parts, because the tests move things
        // along that axis.
        GetRoot().PublishChanges();
        std::ostringstream text;
        text << "eye " << m_viewport->GetCamera()->GetFrame().GetOrigin().x;
        for (const auto& part : m_parts)
            text << " | " << part->GetVisibilityMode() << " at "
                 << part->GetWorldFrame().GetOrigin().x;
        return text.str();
    }

    // Tests append parts of their own, and Describe then covers these too.
    std::vector<LitRef<PlainPart>> m_parts;
};

QByteArray ReadFile(const QString& path) {
    QFile file(path);
    // A file that can't be opened gives the same empty array as an empty file.
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

} // namespace

TEST_F(LitViewTest, BringsBackWhatItHasSeenAndCanBeUndone) {
    const std::string first = Describe();
    const auto whole = Capture(QStringLiteral("Whole"));
    SetMode(0, LIT_MODE_HIDDEN);
    SetMode(1, LIT_MODE_GHOSTED);
    MovePart(2, 3);
    LookFrom(2);
    const std::string second = Describe();
    ASSERT_NE(second, first);
    const auto apart = Capture(QStringLiteral("Apart"));

    // View 0 has the parts in their row, view 1 has one hidden, one ghosted and one at 3, with the
    // eye at 2. The text is compared right after each GoToView, also with a smooth time of 60. One
    // Undo takes back only the second change of view and so has to give the first state, not the
    // one before both.
    for (const std::uint32_t smoothTime : {0u, 60u}) {
        GetManager().SetCameraSmoothTime(smoothTime);
        CLitUICommands commands(m_viewport.get(), m_core.get());
        commands.GoToView(0);
        EXPECT_EQ(Describe(), first);
        EXPECT_EQ(m_core->GetCurrentView(), whole.get());
        EXPECT_EQ(GetManager().FindViewByReference("ref:next"), apart.get());
        commands.GoToView(1);
        EXPECT_EQ(Describe(), second);
        m_core->GetCommandManager()->Undo();
        EXPECT_EQ(Describe(), first);
        m_core->GetCommandManager()->Redo();
        EXPECT_EQ(Describe(), second);
    }
}

TEST_F(LitViewTest, JoinedWithAnotherOneItHidesOnlyWhatOneOfThemHides) {
    // The three flags say what a view decides about. A ghosted part 0 is entered only where a view
    // deals with objects and with visibility; part 1 is named by none of them.
    const auto make = [this](bool objects, bool visibility, bool selection) {
        const auto view = LitMake<CLitView>(m_core.get(), CLitView::LIT_VIEW);
        view->m_applied.m_bObject = objects;
        view->m_applied.m_bVisibility = visibility;
        view->m_applied.m_bSelection = selection;
        if (objects && visibility) view->AddToState(LIT_MODE_GHOSTED, m_parts[0].get());
        return view;
    };
    const auto camera = make(false, true, false), some = make(true, true, true),
               values = make(true, false, false), all = make(true, true, false);
    // Part 0 is a ghost wherever one of the two names it. Part 1 is hidden in the last row alone:
    // there one view decides about visibility for everything and not just for a selection, so what
    // it doesn't name is hidden. The camera view has the visibility flag as well but no objects,
    // and so it must not hide anything.
    const struct {
        const CLitView &m_first, &m_second;
        std::int32_t m_named, m_other;
    } cases[] = {{*some, *camera, LIT_MODE_GHOSTED, LIT_MODE_SHOWN},
                 {*values, *camera, LIT_MODE_SHOWN, LIT_MODE_SHOWN},
                 {*some, *values, LIT_MODE_GHOSTED, LIT_MODE_SHOWN},
                 {*some, *all, LIT_MODE_GHOSTED, LIT_MODE_HIDDEN}};
    int number = 0;
    for (const auto& [first, second, named, other] : cases) {
        ++number;
        for (const bool reverse : {false, true}) {
            SCOPED_TRACE(testing::Message() << "case " << number << (reverse ? ", reversed" : ""));
            // Works on a copy, so that the same two views can be joined again the other way round
            // with the same result.
            const auto joined = LitMake<CLitView>(reverse ? second : first);
            joined->Merge(reverse ? first : second);
            GetManager().GetViews().Clear();
            GetManager().GetViews().AddUnique(joined);
            // Both parts are shown beforehand, so a hidden or ghosted one is the work of the
            // joined view.
            SetMode(0, LIT_MODE_SHOWN);
            SetMode(1, LIT_MODE_SHOWN);
            CLitUICommands(m_viewport.get(), m_core.get()).GoToView(0);
            EXPECT_EQ(m_parts[0]->GetVisibilityMode(), named);
            EXPECT_EQ(m_parts[1]->GetVisibilityMode(), other);
        }
    }
}

TEST_F(LitViewTest, GhostsHaveTheColoursOfTheirView) {
    const CLitColor red(255, 0, 0), blue(0, 0, 255);
    PlainPart& part = *m_parts[0];
    const auto paint = [&part](const CLitColor& color) {
        const auto value = LitMake<CLitPropColor>(u"Actor.Color");
        value->SetValue(color);
        part.SetColor(value.get());
    };
    // The part is painted while it is shown and only then gets its mode. That gives four views: 0
    // a red ghost, 1 blue and shown, 2 a blue ghost, 3 red and hidden.
    const auto capture = [&](const CLitColor& color, std::int32_t mode) {
        SetMode(0, LIT_MODE_SHOWN);
        paint(color);
        SetMode(0, mode);
        Capture(QStringLiteral("View"));
    };
    capture(red, LIT_MODE_GHOSTED);
    capture(blue, LIT_MODE_SHOWN);
    capture(blue, LIT_MODE_GHOSTED);
    capture(red, LIT_MODE_HIDDEN);
    for (const std::uint32_t smoothTime : {0u, 60u}) {
        GetManager().SetCameraSmoothTime(smoothTime);
        // The order leads from the red ghost to a shown part, to a ghost of the other colour and
        // to a hidden part, and from the hidden one straight to a ghost. A colour left over from
        // the view before would show in one of these steps.
        for (const std::size_t view : {0u, 1u, 0u, 2u, 0u, 3u, 2u, 1u}) {
            CLitUICommands(m_viewport.get(), m_core.get()).GoToView(std::int32_t(view));
            // A hidden part isn't drawn, so there is no colour to compare; the view is visited for
            // the step that follows it.
            if (view == 3) continue;
            CLitMaterial material;
            part.GetMaterial(material, true);
            const CLitColor& expected = view == 0 ? red : blue;
            EXPECT_EQ(material.m_diffuse.m_nRed, expected.m_nRed) << view;
            EXPECT_EQ(material.m_diffuse.m_nBlue, expected.m_nBlue) << view;
        }
    }
}

TEST_F(LitViewTest, PartsBelowAHiddenOneStandWhereItHasCarriedThem) {
    // Builds a chain: part 3 hangs below part 0, and part 4 below part 3. Moving part 0 therefore
    // carries both along, though their own frames stay as they are.
    m_parts.push_back(MakePart(MakeGeode({MakeLitTriangle()}), m_parts[0].get()));
    m_parts.push_back(MakePart(MakeGeode({MakeLitTriangle()}), m_parts[3].get()));
    GetManager().AddActorsToVisibilitySets({m_parts[3].get(), m_parts[4].get()});
    const std::string before = Describe();
    Capture(QStringLiteral("Whole"));
    MovePart(0, 3);
    const auto selection = LitMake<CLitSelection>();
    selection->Add(m_parts[0].get());
    selection->Add(m_parts[3].get());
    m_core->GetSelectionManager()->SetSelection(*selection);
    CLitUICommands commands(m_viewport.get(), m_core.get());
    commands.SetSelectionVisibility(LIT_MODE_HIDDEN);
    EXPECT_EQ(m_parts[4]->GetVisibilityMode(), LIT_MODE_SHOWN);
    CLitView& whole = *GetManager().GetViews()[0];
    // Parts 0 and 3 are hidden by now and part 4 is not. The updated view has to keep the place of
    // the hidden part 0 all the same, since part 4 would otherwise fall back to where the row at
    // rest puts it.
    GetManager().GetViews().AddUnique(m_core->GetViewManager()->RecaptureView(whole, *m_viewport));
    const float place = m_parts[4]->GetWorldFrame().GetOrigin().x;
    commands.GoToView(0);
    EXPECT_EQ(Describe(), before);
    commands.GoToView(1);
    EXPECT_EQ(m_parts[4]->GetWorldFrame().GetOrigin().x, place);
}

TEST_F(LitViewTest, AnUpdatedViewKeepsTheirPlacesForPartsThatAreHiddenJustThen) {
    Capture(QStringLiteral("Whole"));
    MovePart(0, 3);
    const float place = m_parts[0]->GetWorldFrame().GetOrigin().x;
    const auto apart = Capture(QStringLiteral("Apart"));
    m_core->GetSelectionManager()->Select(m_parts[0].get());
    CLitUICommands commands(m_viewport.get(), m_core.get());
    commands.SetSelectionVisibility(LIT_MODE_HIDDEN);
    // The list now has Whole, Apart and, at 2, Apart updated while part 0 is hidden at 3. Going to
    // view 0 takes the part back to its row, so when ShowAll finds it at 3 again, the place was
    // kept in the updated view.
    GetManager().GetViews().AddUnique(m_core->GetViewManager()->RecaptureView(*apart, *m_viewport));
    commands.GoToView(0);
    EXPECT_NE(m_parts[0]->GetWorldFrame().GetOrigin().x, place);
    commands.GoToView(2);
    EXPECT_FALSE(m_parts[0]->IsVisible());
    commands.ShowAll();
    EXPECT_EQ(m_parts[0]->GetWorldFrame().GetOrigin().x, place);
}

TEST_F(LitViewTest, AnAssemblyIsHiddenWithAllInItAPartAlone) {
    const auto assembly = LitMake<CLitKAssyGroup>(m_core.get());
    GetRoot().AddChild(assembly.get());
    const LitRef<PlainPart> housing = MakePart(MakeGeode({MakeLitTriangle()}), assembly.get());
    const LitRef<PlainPart> screw = MakePart(MakeGeode({MakeLitTriangle()}), housing.get());
    GetManager().AddActorsToVisibilitySets({housing.get(), screw.get()});
    // Hides by way of the selection, as a user would. For the housing, a part with a screw below
    // it, this stops at the housing; for the assembly it goes down to the screw.
    const auto hide = [&](CLitKAssyGroup& object) {
        const auto selection = LitMake<CLitSelection>();
        selection->Add(&object);
        m_core->GetSelectionManager()->SetSelection(*selection);
        CLitUICommands(m_viewport.get(), m_core.get()).SetSelectionVisibility(LIT_MODE_HIDDEN);
    };
    hide(*housing);
    EXPECT_EQ(housing->GetVisibilityMode(), LIT_MODE_HIDDEN);
    EXPECT_EQ(screw->GetVisibilityMode(), LIT_MODE_SHOWN);
    hide(*assembly);
    EXPECT_EQ(screw->GetVisibilityMode(), LIT_MODE_HIDDEN);
}

TEST_F(LitViewTest, HiddenPartsAreWhereShownAnnotationsLeadTo) {
    const auto anchor = LitMake<CLitAnchor3D>();
    // Part 0 owns the anchor but part 1 carries it, so something that is shown depends on where
    // the hidden part 0 is. Its place must then come back with the view even though nobody sees
    // the part itself.
    anchor->SetOwner(m_parts[0].get());
    m_parts[1]->AddAnchor(anchor.get());
    std::vector<std::string> states;
    for (const float place : {-1.0f, 3.0f}) {
        MovePart(0, place);
        SetMode(0, LIT_MODE_HIDDEN);
        Capture(QStringLiteral("Hidden"));
        states.push_back(Describe());
        SetMode(0, LIT_MODE_SHOWN);
    }
    // 5 is in neither view, so the -1 and the 3 that are compared below must come from the views.
    MovePart(0, 5);
    for (const std::uint32_t smoothTime : {0u, 60u}) {
        GetManager().SetCameraSmoothTime(smoothTime);
        for (const std::size_t view : {0u, 1u, 0u}) {
            CLitUICommands(m_viewport.get(), m_core.get()).GoToView(std::int32_t(view));
            EXPECT_EQ(Describe(), states[view]);
        }
    }
}

TEST_F(LitViewTest, UndoBringsBackWhereHiddenPartsWere) {
    const auto whole = Capture(QStringLiteral("Whole"));
    // Moved and hidden without a command. The view puts the part back in its row, and Undo must
    // find the 3 again although the part was hidden when the view was applied.
    MovePart(0, 3);
    SetMode(0, LIT_MODE_HIDDEN);
    const std::string before = Describe();
    for (const std::uint32_t smoothTime : {0u, 60u}) {
        GetManager().SetCameraSmoothTime(smoothTime);
        CLitUICommands(m_viewport.get(), m_core.get()).GoToView(0);
        ASSERT_NE(Describe(), before);
        m_core->GetCommandManager()->Undo();
        EXPECT_EQ(Describe(), before);
    }
}

TEST_F(LitViewTest, WhatItHidesIsAtRestWhenItIsShownAgain) {
    CLitView& whole = *Capture(QStringLiteral("Whole"));
    SetMode(0, LIT_MODE_HIDDEN);
    // This second view is taken with part 0 hidden and in its row, the third with it shown at 3.
    // Going from the third to the second must hide the part and also take it back to -1; if it
    // stayed at 3, it would turn up there as soon as it is shown again. The undo puts it at 3 once
    // more.
    GetManager().GetViews().AddUnique(m_core->GetViewManager()->RecaptureView(whole, *m_viewport));
    const std::string hidden = Describe();
    SetMode(0, LIT_MODE_SHOWN);
    MovePart(0, 3);
    Capture(QStringLiteral("Apart"));
    const std::string apart = Describe();
    for (const std::uint32_t smoothTime : {0u, 60u}) {
        GetManager().SetCameraSmoothTime(smoothTime);
        CLitUICommands commands(m_viewport.get(), m_core.get());
        commands.GoToView(2);
        ASSERT_EQ(Describe(), apart);
        commands.GoToView(1);
        EXPECT_EQ(Describe(), hidden);
        m_core->GetCommandManager()->Undo();
        EXPECT_EQ(Describe(), apart);
        m_core->GetCommandManager()->Redo();
        EXPECT_EQ(Describe(), hidden);
    }
}

TEST_F(LitViewTest, ACameraInTheTreeIsLeftWhereItWasMoved) {
    const auto camera = LitMake<CLitCameraActor>(m_core.get());
    camera->SetName(QStringLiteral("CameraActorId1"));
    camera->CreateDefaultAnchors();
    camera->SetVisibilityMode(LIT_MODE_HIDDEN);
    GetRoot().AddChild(camera.get());
    camera->CaptureNeutralSet();
    CLitAnchor3D eye;
    eye.m_nId = CLitCameraActor::LIT_EYE;
    eye.SetOrigin({5, 0, 0});
    // The eye is moved after the neutral set was captured, so its place differs from the one at
    // rest. Neither the view nor the undo of it may put the eye back.
    camera->MoveAnchor(LitMake<CLitPropAnchor>(eye).get());

    Capture(QStringLiteral("Moved"));
    CLitUICommands(m_viewport.get(), m_core.get()).GoToView(0);
    EXPECT_EQ(camera->FindAnchor(CLitCameraActor::LIT_EYE)->GetOrigin(), (sglVec3f{5, 0, 0}));
    m_core->GetCommandManager()->Undo();
    EXPECT_EQ(camera->FindAnchor(CLitCameraActor::LIT_EYE)->GetOrigin(), (sglVec3f{5, 0, 0}));
}

TEST_F(LitViewTest, ComesBackFromItsXmlWhateverTheListsName) {
    for (const std::int32_t mode : {LIT_MODE_HIDDEN, LIT_MODE_SHOWN})
        GetManager().SetActorVisibilityMode(dynamic_cast<CLitActor*>(GetScene().GetCompassObject()),
                                            mode);
    m_parts.push_back(MakePart(MakeGeode({MakeLitTriangle()}), m_parts[2].get()));
    GetManager().AddActorToVisibilitySet(m_parts[3].get());
    SetMode(0, LIT_MODE_HIDDEN);
    SetMode(1, LIT_MODE_GHOSTED);
    MovePart(2, 3);
    const auto view = Capture(QStringLiteral("Apart"));
    ASSERT_TRUE(view->IsFullView());
    const std::string seen = Describe();
    // Even values write the list of living parts and odd ones leave it out, so the view must be
    // readable with that list and without it.
    for (const std::uint32_t behaviour : {0u, 1u, 2u, 3u}) {
        m_core->GetIOManager()->SetViewVisibleBehavior(behaviour);
        platform::XmlDocument document;
        const platform::XmlElement root = document.root().appendElement("ViewsVRK");
        CLitSaveContext saving;
        const platform::XmlElement element = view->SaveXML(root, &saving);
        ASSERT_TRUE(element);
        EXPECT_EQ(bool(XmlSelectNode(element, "Living")), behaviour % 2 == 0);

        GetManager().GetViews().Clear();
        CLitLoadContext loading;
        LitCreatedObjects created;
        // Creating the object also puts the view into the emptied list of the manager, where it is
        // the only one.
        ASSERT_TRUE(m_core->GetObjGlobalServer()->CreateObject(element, created, true, loading));
        ASSERT_EQ(GetManager().GetViews().GetCount(), 1u);
        const CLitView& read = *GetManager().GetViews()[0];
        EXPECT_EQ(read.GetName(), view->GetName());
        EXPECT_EQ(read.GetDisplayName(), view->GetDisplayName());
        // Everything that Describe looks at is disturbed first, so the text can be right only if
        // the read view sets it all.
        SetMode(0, LIT_MODE_SHOWN);
        SetMode(1, LIT_MODE_SHOWN);
        SetMode(3, LIT_MODE_HIDDEN);
        MovePart(2, 0);
        LookFrom(1);
        // The first index gives the pointer from the list and the second the view it points to,
        // whose address is taken again.
        GetManager().ApplyView(&GetManager().GetViews()[0][0]);
        EXPECT_EQ(Describe(), seen) << behaviour;
    }
}

TEST_F(LitViewTest, KeepsWhatIsHiddenWhenItNamesObjectsThatAreGone) {
    SetMode(0, LIT_MODE_HIDDEN);
    const auto view = Capture(QStringLiteral("Apart"));
    // The handle stands for an object that isn't in the document. With behaviour 3 the shown parts
    // aren't listed, so what is shown has to follow from what is hidden, and a name without an
    // object must not spoil that for part 0.
    view->AddHandleToState(LIT_MODE_HIDDEN, m_core->GetObjGlobalServer()->GetHandle("Gone"));
    m_core->GetIOManager()->SetViewVisibleBehavior(3);
    platform::XmlDocument document;
    const platform::XmlElement element =
        view->SaveXML(document.root().appendElement("ViewsVRK"), nullptr);
    GetManager().GetViews().Clear();
    CLitLoadContext loading;
    LitCreatedObjects created;
    ASSERT_TRUE(m_core->GetObjGlobalServer()->CreateObject(element, created, true, loading));
    CLitView& read = *GetManager().GetViews()[0];
    EXPECT_FALSE(read.StateContains(LIT_MODE_SHOWN, m_parts[0].get()));
    EXPECT_TRUE(read.StateContains(LIT_MODE_SHOWN, m_parts[1].get()));
}

TEST_F(LitViewTest, NewPartsOfALinkedProductDoAsMostOfWhatAViewKnowsBesideThem) {
    const QTemporaryDir folder;
    const auto save = [&folder](const CLitVornic& core, const QString& name) {
        EXPECT_TRUE(core.GetIOManager()->SaveByExtension({}, folder.filePath(name), {}));
    };
    // Each part as "group.part", and maybe "<" and where it was before, the latest first; capital
    // letters begin the names of groups that CAD has hidden, and "note" that of a label.
    bool hidesGroups = true;
    // Writes pump.vrkXml anew from a list with spaces between the parts. For
    // "pin<valve.pin<gear.pin" the path is "pin", which puts the part directly below the root, and
    // the two others are registered as its former paths. For "gear.key" the group is "gear" and
    // the part "key".
    const auto savePump = [&](const QString& parts) {
        const LitRef<CLitVornic> core = MakeDocument();
        core->GetSceneManager()->CreateScene();
        std::map<QString, LitRef<CLitKAssyGroup>> groups;
        for (const QString& part : parts.split(u' ')) {
            const QString path = part.section(u'<', 0, 0), name = path.section(u'.', 0, 0);
            CLitKAssyGroup* parent = core->GetSceneManager()->GetAssyRoot();
            if (path.contains(u'.')) {
                // The first part of a group makes an empty entry here, which is filled below;
                // later ones find the group and are added to it.
                LitRef<CLitKAssyGroup>& group = groups[name];
                if (!group) {
                    group = LitMake<CLitKAssyGroup>(core.get());
                    group->SetName(name);
                    if (name[0].isUpper() && hidesGroups)
                        group->SetVisibilityState(LIT_INVISIBLE, false);
                    parent->AddChild(group.get());
                }
                parent = group.get();
            }
            if (path == u"note") {
                const auto note = LitMake<CLitText>(core.get());
                note->SetName(path);
                parent->AddChild(note.get());
                continue;
            }
            const auto added = AddPart(*core, *parent, path.section(u'.', -1), path, 1);
            if (part != path)
                core->GetObjGlobalServer()->AddFormerPaths(*added, part.split(u'<').sliced(1));
        }
        TakeInEverything(*core);
        save(*core, "pump.vrkXml");
    };
    // Opens the file again and lists what its views show of the pump, without built-in views. The
    // names are sorted by character codes, so capitals come first, and "Gauge.pin" stands before
    // "base" in the expected texts.
    const auto listShown = [&folder](const QString& name) {
        const LitRef<CLitVornic> core = OpenDocument(folder.filePath(name));
        QStringList names;
        for (const LitRef<CLitView>& view : core->GetViewportManager()->GetViews())
            for (const auto& part : view->GetActorState(LIT_MODE_SHOWN).m_objects.GetAll())
                if (!view->m_bBuiltIn && part->GetIdent().startsWith(u"pump."))
                    names << part->GetIdent().sliced(5); // without "pump."
        names.sort();
        return names.join(u' ').toStdString();
    };

    // A row has the parts of the pump, those the view shows, the parts after the pump was changed,
    // and those it must show then. In the first row three of four parts at the top are shown, so
    // the new ring and frame.bar are shown too. kit.rag stays hidden, because its neighbour
    // kit.key is, and Gauge.pin because its group is hidden in CAD. In the second row only one of
    // five is shown, and so the new parts stay hidden.
    const struct {
        const char *m_parts, *m_shown, *m_next, *m_expected;
    } cases[] = {
        {"cover base housing motor kit.key", "base housing motor",
         "cover base casing motor ring frame.bar kit.key kit.rag Gauge.pin",
         "base casing frame.bar motor ring"},
        {"key cover base housing motor", "key", "key cover base housing motor ring frame.bar",
         "key"},
        {"gear.key gear.cover gear.base", "gear.key", "gear.key gear.cover gear.base frame.bar",
         "gear.key"},
        {"cover base housing motor", "base housing motor", "lid base housing motor",
         "base housing motor"},
        {"base motor", "base motor", "base motor ring note", "base motor ring"},
        {"base motor note", "base motor note", "base motor note", "base motor note"},
        {"base Gauge.pin", "Gauge.pin base", "base ring Gauge.pin", "Gauge.pin base ring"},
        {"base motor gear.key gear.pin", "base motor", "base motor pin<gear.pin gear.key",
         "base motor"},
        {"base motor ring gear.key gear.pin", "gear.key gear.pin",
         "base motor ring pin<gear.pin gear.key", "gear.key pin"},
        {"base gear.key valve.lid", "base valve.lid",
         "base pin<valve.pin<gear.pin gear.key valve.lid", "base pin valve.lid"},
        {"base motor", "base motor", "base motor ring Gauge.pin", "base motor ring"},
    };
    const std::size_t count = std::size(cases);
    // Goes through the rows twice, first with the other parts also hidden in the animation and
    // then without that.
    for (std::size_t i = 0; i < 2 * count; ++i) {
        const auto& [parts, shown, next, expected] = cases[i % count];
        // What the view doesn't show may be hidden in the animation, too.
        const bool isIsolated = i < count;
        SCOPED_TRACE(testing::Message() << next << ' ' << isIsolated);
        savePump(parts);
        // "base motor" becomes "pump.base#pump.motor#", the form in which the file below lists its
        // shown parts.
        QByteArray list;
        for (const QByteArray& name : QByteArray(shown).split(' '))
            list += "pump." + name + '#';
        QFile file(folder.filePath("older.vrkXml"));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        // Written by hand, because this file must name only what is shown, with nothing about the
        // parts it hides.
        file.write(R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable">)"
                   R"(<CLitAssyRoot Ident="-1"><CLitAssyGroup Ident="pump" )"
                   R"(IsInstanceOf="pump.vrkXml"/></CLitAssyRoot></Server>)"
                   R"(<Server Type="CLitList"><CLitView Ident="v" Name="Inside"><Navigator>)"
                   R"(<Navigator.Camera.Fov Value="0.7"/></Navigator><Camera>)"
                   R"(<CLitModifiable Ident="CameraActorId"><Navigator.Camera.Fov Value="0.7"/>)"
                   R"(</CLitModifiable></Camera><Viewport><Viewport.Bk.Color R="9" G="9" B="9"/>)"
                   R"(</Viewport><Living>)" +
                   list + "</Living></CLitView></Server></DocumentVRK>");
        file.close();
        const LitRef<CLitVornic> present = OpenDocument(folder.filePath("older.vrkXml"));
        // In the first half of the rounds this hides whatever the list doesn't name. The number
        // sign is added to the name before the search, so that a part isn't taken as listed
        // because its name begins like a longer one. In the second half the command has no actors.
        const auto isolate = LitMake<CLitCmdChangeVisibility>(present->GetViewportManager());
        for (CLitActor* const part :
             present->GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY))
            if (isIsolated && !list.contains(part->GetIdent().toUtf8() + '#'))
                isolate->SetActorVisibility(part, LIT_MODE_HIDDEN);
        present->GetCommandManager()->PushCommand(isolate);
        save(*present, "present.vrkXml");
        // Opening and saving alone must not change what is shown. Only after this is the pump
        // replaced, so a difference in the next check comes from the new parts.
        EXPECT_EQ(listShown("present.vrkXml"), shown);
        savePump(next);
        EXPECT_EQ(listShown("present.vrkXml"), expected);
        // Nobody knows what that one has hidden.
        EXPECT_EQ(listShown("older.vrkXml").find("frame"), std::string::npos);
    }

    // CAD shows again what it has hidden for a while.
    save(*OpenDocument(folder.filePath("present.vrkXml")), "present.vrkXml");
    // The files are still those of the last row, where Gauge.pin was hidden because of its group.
    // The document has been saved since with that part in it, and still the part must appear once
    // its group is no longer hidden in CAD.
    hidesGroups = false;
    savePump("base motor ring Gauge.pin");
    EXPECT_EQ(listShown("present.vrkXml"), "Gauge.pin base motor ring");
}

TEST_F(LitViewTest, KeepsTheNameOfABackgroundThatIsMissing) {
    m_viewport->GetRenderer().LoadBackgroundImage("pics/sky.jpg");
    const auto view = Capture(QStringLiteral("Outside"));
    // Read from the captured set and not from the renderer, since it is the view that has to carry
    // the name on into a file.
    const auto* const path =
        view->GetSet(CLitView::LIT_VIEWPORT)->Find<CLitPropPath>(u"Viewport.Bk.Image.Path");
    ASSERT_TRUE(path);
    EXPECT_EQ(path->GetValue(), "pics/sky.jpg");
}

TEST_F(LitViewTest, LayersLeaveTheCameraAlone) {
    // The layer is made while the three parts are shown. Applied later it shows part 0 again, but
    // as it has no viewport set, the eye stays at 2.
    const auto layer = m_core->GetViewManager()->NewLayerView(*m_viewport, QStringLiteral("All"));
    EXPECT_FALSE(layer->HasSet(CLitView::LIT_VIEWPORT));
    SetMode(0, LIT_MODE_HIDDEN);
    LookFrom(2);
    GetManager().ApplyView(layer);
    EXPECT_EQ(m_parts[0]->GetVisibilityMode(), LIT_MODE_SHOWN);
    EXPECT_FLOAT_EQ(m_viewport->GetCamera()->GetFrame().GetOrigin().x, 2);
}

TEST_F(LitViewTest, AViewWithoutACameraLeavesItWhereItIs) {
    for (const bool hasCompass : {true, false}) {
        // Makes a view without a camera in two kinds, one with the compass and one with the
        // viewport. Both touch settings that lie close to the camera, and neither may move the
        // eye.
        const auto properties = LitMake<CLitViewProperties>();
        properties->SetCamera(false);
        properties->SetCompass(hasCompass);
        properties->SetViewport(!hasCompass);
        const auto view = m_core->GetViewManager()->CreateViewWithProperties(
            *properties, *m_viewport, QStringLiteral("View"), false);
        platform::XmlDocument document;
        const platform::XmlElement element =
            view->SaveXML(document.root().appendElement("ViewsVRK"), nullptr);
        CLitLoadContext loading;
        LitCreatedObjects created;
        ASSERT_TRUE(m_core->GetObjGlobalServer()->CreateObject(element, created, true, loading));

        const auto vertical = LitMake<CLitPropEnum>(u"Navigator.Camera.Vertical");
        vertical->SetValue(hasCompass ? 0 : 1);
        m_viewport->FindModifier(vertical->GetNameID(), true)->Apply(vertical.get());
        LookFrom(2);
        const std::string seen = Describe();
        // Reading the view has put it at the end of the list, and the second round adds another
        // one, so the last place is the right one in both.
        CLitUICommands(m_viewport.get(), m_core.get())
            .GoToView(std::int32_t(GetManager().GetViews().GetCount()) - 1);
        EXPECT_EQ(Describe(), seen) << hasCompass;

        // Nor does it once it has been updated.
        auto& read = dynamic_cast<CLitView&>(*created.front());
        EXPECT_FALSE(read.m_applied.m_bHotSpotProperties);
        // The eye is at 5 while the view is updated and back at 2 when it is applied. If updating
        // had added a camera to the view, the eye would jump to 5.
        LookFrom(5);
        const LitRef<CLitView> updated = m_core->GetViewManager()->RecaptureView(read, *m_viewport);
        LookFrom(2);
        GetManager().ApplyView(updated);
        EXPECT_EQ(Describe(), seen) << hasCompass;
    }
}

TEST_F(LitViewTest, TheVerticalAxisOfAViewIsNotThatOfTheAnimation) {
    const auto vertical = LitMake<CLitPropEnum>(u"Navigator.Camera.Vertical");
    // The same property object is changed on each call, and the view must not share it: captured
    // with 1, it still has to give 1 after the object was set to 0.
    const auto set = [&](std::uint32_t axis) {
        vertical->SetValue(axis);
        m_viewport->FindModifier(vertical->GetNameID(), true)->Apply(vertical.get());
    };
    set(1);
    const auto view = Capture(QStringLiteral("Lying"));
    set(0);
    const auto keys = LitMake<CLitKeyMap>();
    keys->AddKeyValue(0, vertical);
    const auto track =
        LitMake<CLitTrack>(m_viewport->FindModifier(vertical->GetNameID(), true).get());
    track->SetKeyMap(keys);
    m_viewport->SetTrack(track);
    GetManager().ApplyView(view);
    EXPECT_EQ(m_viewport->GetNavigator()->GetVerticalMode(), 1);
    // The key holds the property with 0, and the track belongs to the same modifier that the view
    // sets to 1. Applying the view must change the viewport without writing into the key, or the
    // animation would get the axis of the view.
    const LitRef<CLitProperty> kept = keys->GetKeys().at(0)->GetValue();
    EXPECT_EQ(dynamic_cast<const CLitPropEnum&>(*kept).GetValue(), 0u);
}

TEST_F(LitViewTest, AViewOfSomePartsStaysOneOfThese) {
    const auto view = LitMake<CLitView>(m_core.get(), CLitView::LIT_VIEW);
    const auto properties = LitMake<CLitViewProperties>();
    properties->SetVisibility(true);
    const auto selectPart = [this](int part) {
        const auto selection = LitMake<CLitSelection>();
        selection->Add(m_parts[std::size_t(part)].get());
        m_core->GetSelectionManager()->SetSelection(*selection);
    };
    selectPart(1);
    // The view takes in what is selected at this moment, which is part 1 alone.
    ASSERT_TRUE(m_core->GetViewManager()->UpdateView(*properties, *m_viewport, *view));

    // Made again from what it is, whatever is selected now.
    LitRef<CLitView> again = view;
    // Each round updates the view that the former round has made, so an error would carry over.
    // Part 2 is selected by then but must not get in, and part 1 has another mode and another
    // place each time, as its place depends on the mode.
    for (const std::int32_t mode : {LIT_MODE_GHOSTED, LIT_MODE_HIDDEN, LIT_MODE_SHOWN}) {
        selectPart(2);
        SetMode(1, mode);
        MovePart(1, float(mode) + 5);
        const std::string seen = Describe();
        again = m_core->GetViewManager()->RecaptureView(*again, *m_viewport);
        ASSERT_TRUE(again);
        SetMode(1, LIT_MODE_SHOWN);
        MovePart(1, 0);
        GetManager().ApplyView(again);
        EXPECT_EQ(Describe(), seen);
        EXPECT_FALSE(again->IsReferenced(m_parts[2].get()));
    }
}

TEST_F(LitViewTest, UpdatingAViewKeepsWhatItSaysOfObjectsThatArentLoaded) {
    const LitRef<CLitHandle> later = m_core->GetObjGlobalServer()->GetHandle("later");
    const auto colours = LitMake<CLitPropertySet>();
    colours->SetProperty(LitMake<CLitPropColor>(u"Actor.Color"));
    const auto view = Capture(QStringLiteral("View"));
    view->AddHandleToState(LIT_MODE_SHOWN, later);
    view->GetPropertyMap().SetNamedObjectSet(later.get(), colours);
    const auto other = Capture(QStringLiteral("Other"));

    CLitUICommands commands(m_viewport.get(), m_core.get());
    // In the other one it can't be seen.
    for (const int shown : {-1, 0, 1}) {
        if (shown >= 0) commands.GoToView(shown);
        // Updated before any view was applied and after View itself, the new one keeps the state
        // and the colour of the unknown object. After Other was applied, which doesn't have that
        // object, both must be gone.
        const auto again = m_core->GetViewManager()->RecaptureView(*view, *m_viewport);
        EXPECT_EQ(again->GetActorState(LIT_MODE_SHOWN).m_handles.contains(later), shown != 1);
        EXPECT_EQ(again->GetPropertyMap().GetNamedSets().contains(later), shown != 1);
    }
}

TEST_F(LitViewTest, WhatItSaysOfAPartHoldsForAllBodiesWithWhichThatIsLoaded) {
    CLitObjGlobalServer& server = *m_core->GetObjGlobalServer();
    const LitRef<CLitHandle> later = server.GetHandle("later");
    const auto colours = LitMake<CLitPropertySet>();
    colours->SetProperty(LitMake<CLitPropColor>(u"Actor.Color"));
    const auto view = Capture(QStringLiteral("View"));
    view->AddHandleToState(LIT_MODE_GHOSTED, later);
    view->GetPropertyMap().SetNamedObjectSet(later.get(), colours);
    // One handle will stand for two bodies, as when a part that the view knows by one name is
    // loaded in pieces.
    const auto bodies = {MakePart(MakeGeode({MakeTriangle()})),
                         MakePart(MakeGeode({MakeTriangle()}))};
    for (const auto& body : bodies) {
        // The former path has to be there when the body is registered, since that is how the
        // waiting handle finds it. The second body must get the same as the first, although the
        // handle already has an object by then.
        server.AddFormerPaths(*body, {"later"});
        server.RegisterObject({}, body.get());
    }
    for (const auto& body : bodies) {
        EXPECT_TRUE(view->StateContains(LIT_MODE_GHOSTED, body.get()));
        const CLitPropertySet* const own = view->GetPropertyMap(true).FindObjectSet(body.get());
        EXPECT_TRUE(own && own->Find<CLitPropColor>(u"Actor.Color"));
    }
}

TEST_F(LitViewTest, AnUpdatedViewHidesMissingContentThatWasHiddenWithTheRest) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    group->SetName("sub");
    group->SetInstance("gone.vrkXml", {}, false, true);
    GetRoot().AddChild(group.get());
    const auto view = Capture(QStringLiteral("View"));
    // The group's content can't be loaded, so a handle stands in the view for whatever would be in
    // it. Its state has to follow the commands as if the parts were there.
    view->AddHandleToState(LIT_MODE_SHOWN, LitMakeContentHandle(*group));
    Capture(QStringLiteral("Other"))
        ->AddHandleToState(LIT_MODE_SHOWN, LitMakeContentHandle(*group));

    CLitUICommands commands(m_viewport.get(), m_core.get());
    // Updates the first view without storing the result and gives the state under which the handle
    // is listed, or -1 if it is in none.
    const auto getState = [&] {
        const auto again =
            m_core->GetViewManager()->RecaptureView(*GetManager().GetViews()[0], *m_viewport);
        for (std::int32_t state = 0; state < CLitView::STATE_COUNT; ++state)
            if (!again->GetActorState(state).m_handles.empty()) return state;
        return -1;
    };
    const auto select = [&](CLitModifiable* object) {
        const auto selection = LitMake<CLitSelection>();
        selection->Add(object);
        m_core->GetSelectionManager()->SetSelection(*selection);
    };
    const auto isolate = [&](CLitModifiable* object, bool ghost) {
        select(object);
        commands.IsolateSelection(ghost);
    };
    commands.GoToView(0);
    EXPECT_EQ(getState(), LIT_MODE_SHOWN);
    isolate(m_parts[1].get(), false);
    EXPECT_EQ(getState(), LIT_MODE_HIDDEN);
    // Another view has it again, until one comes back.
    commands.GoToView(1);
    EXPECT_EQ(getState(), LIT_MODE_SHOWN);
    commands.Undo();
    EXPECT_EQ(getState(), LIT_MODE_HIDDEN);
    commands.ShowAll();
    EXPECT_EQ(getState(), LIT_MODE_SHOWN);
    // From shown, the first inversion hides the content and the second shows it. The third is
    // asked for ghosts and so makes a ghost of what was shown.
    for (const std::int32_t mode : {LIT_MODE_HIDDEN, LIT_MODE_SHOWN, LIT_MODE_GHOSTED}) {
        commands.InvertVisibility(mode == LIT_MODE_GHOSTED);
        EXPECT_EQ(getState(), mode);
    }
    commands.ShowAll();
    isolate(m_parts[1].get(), true);
    EXPECT_EQ(getState(), LIT_MODE_GHOSTED);
    commands.Unghost();
    EXPECT_EQ(getState(), LIT_MODE_SHOWN);
    commands.Undo();
    EXPECT_EQ(getState(), LIT_MODE_GHOSTED);
    commands.Undo();
    EXPECT_EQ(getState(), LIT_MODE_SHOWN);
    // What is isolated stays.
    isolate(&GetRoot(), false);
    EXPECT_EQ(getState(), LIT_MODE_SHOWN);
    for (const std::int32_t mode : {LIT_MODE_HIDDEN, LIT_MODE_SHOWN, LIT_MODE_GHOSTED}) {
        // The missing content lies below the root, so a mode given to the root must reach it too.
        select(&GetRoot());
        commands.SetSelectionVisibility(mode);
        EXPECT_EQ(getState(), mode);
    }
    commands.ShowAll();

    // The same when each updated view takes the place of the former one, also when that is shown
    // anew in between.
    commands.GoToView(0);
    for (const bool again : {false, true}) {
        for (const std::int32_t state :
             {LIT_MODE_HIDDEN, LIT_MODE_SHOWN, LIT_MODE_HIDDEN, LIT_MODE_SHOWN}) {
            // To get it shown again, the first pass inverts and the second uses ShowAll. The
            // updated view replaces the former one by a command each time, so the next round
            // starts from a view that already says hidden or shown. The change has to be seen
            // against that view and not against the first one.
            if (state == LIT_MODE_SHOWN && again)
                commands.ShowAll();
            else
                commands.InvertVisibility(false);
            EXPECT_EQ(getState(), state) << again;
            CLitView* const former = GetManager().GetViews()[0];
            const auto update = LitMake<CLitCmdChangeListViews>(&GetManager());
            update->ReplaceView(
                former, m_core->GetViewManager()->RecaptureView(*former, *m_viewport).get());
            m_core->GetCommandManager()->PushCommand(update);
            if (again) commands.GoToView(0);
        }
    }
    // With nothing hidden, ShowAll must not add an empty step to the undo history.
    const auto steps = m_core->GetCommandManager()->GetDoneCount();
    commands.ShowAll();
    EXPECT_EQ(m_core->GetCommandManager()->GetDoneCount(), steps) << "everything is shown";
}

TEST_F(LitViewTest, AGhostInAViewFollowsTheColourThatThePartHasAtRest) {
    // Sets the colour and makes it the one at rest as well, so the view finds the part without a
    // colour of its own to keep.
    const auto paint = [this](std::uint8_t red) {
        const auto colour = LitMake<CLitPropColor>(u"Actor.Color");
        colour->SetValue({red, 0, 0, 255});
        m_parts[0]->SetColor(colour.get());
        m_parts[0]->CaptureNeutralSet();
    };
    paint(100);
    SetMode(0, LIT_MODE_GHOSTED);
    const auto view = Capture(QStringLiteral("View"));
    SetMode(0, LIT_MODE_SHOWN);
    paint(200);
    CLitUICommands(m_viewport.get(), m_core.get()).GoToView(0);
    EXPECT_EQ(m_parts[0]->GetVisibilityMode(), LIT_MODE_GHOSTED);
    SetMode(0, LIT_MODE_SHOWN);
    // The view was taken while the part was red 100. Applied after the colour at rest became 200,
    // it must still make a ghost but must not bring the 100 back.
    EXPECT_EQ(m_parts[0]->GetOwnColor().m_nRed, 200);
}

TEST_F(LitViewTest, ReferencesFindViewsByEveryName) {
    // What an animation begins with is read first, and seen by nobody.
    const auto start = Capture(QStringLiteral("Start"));
    start->m_bBuiltIn = true;
    const auto a = Capture(QStringLiteral("Front"));
    const auto b = Capture(QStringLiteral("Back"));
    const auto hidden = Capture(QStringLiteral("Picture"));
    hidden->m_bUsedByUpdatableCapture = true;
    a->SetName(QStringLiteral("17"));
    b->SetName(QStringLiteral("18"));
    // An identifier counts more than a name.
    b->SetDisplayName(QStringLiteral("17"));
    GetManager().SetCurrentViewName(QStringLiteral("18"));
    // a has the identifier 17 and the name Front, b has 18 and the name 17, and 18 is the current
    // one. So "17" finds a, but "ref:name:17" finds b. Numbers begin at 1 and leave out the
    // built-in view and the one for the picture, which makes b number 2. From b, the last, the
    // next one is a again. "REF:GUID:18" works in capitals, while "ref:Next" finds nothing.
    const struct {
        const char* reference;
        CLitView* view;
    } cases[] = {{"17", a.get()},          {"ref:name:17", b.get()},  {"REF:GUID:18", b.get()},
                 {"ref:index:2", b.get()}, {"ref:index:0", nullptr},  {"Front", a.get()},
                 {"ref:next", a.get()},    {"ref:previous", a.get()}, {"ref:first", a.get()},
                 {"ref:last", b.get()},    {"ref:Next", nullptr},     {"nothing", nullptr},
                 {"2 - Back", nullptr},    {"Detail B 1:2", nullptr}, {"Step:1", nullptr},
                 {"index:2", b.get()},     {"next", a.get()}};
    for (const auto& c : cases)
        EXPECT_EQ(GetManager().FindViewByReference(QString::fromLatin1(c.reference)), c.view)
            << c.reference;
    EXPECT_EQ(GetManager().GetFirstUserView(), a.get());
    std::vector<CLitView*> printed;
    GetManager().CollectUserViews(printed);
    EXPECT_EQ(printed, (std::vector<CLitView*>{a.get(), b.get()}));

    // With just b let through, the next view after b is b itself, and the printed list has only b.
    // The empty filter further down lets everything through again.
    GetManager().FilterViews({b.get()});
    EXPECT_EQ(GetManager().FindViewByReference("ref:next"), b.get());
    printed.clear();
    GetManager().CollectUserViews(printed);
    EXPECT_EQ(printed, std::vector<CLitView*>{b.get()});
    GetManager().FilterViews({});

    // A link is stored with the identifier, so that it survives a new name, and shown with the
    // name: "Front" becomes "17" and then "Front" again.
    const CLitLink stored =
        GetManager().LinkToViewIdent(CLitLink(QStringLiteral("config://Front")));
    EXPECT_EQ(stored.m_strValue, u"view://17");
    EXPECT_EQ(GetManager().LinkToViewName(stored).m_strValue, u"view://Front");

    const auto other = Capture(QStringLiteral("Front"));
    other->SetName(QStringLiteral("19"));
    const CLitLink second(QStringLiteral("view://19"));
    const CLitLink shown = GetManager().LinkToViewName(second);
    EXPECT_NE(shown.m_strValue, u"view://Front");
    EXPECT_EQ(GetManager().LinkToViewIdent(shown).m_strValue, second.m_strValue);
}

TEST_F(LitViewTest, PicturesAreMadeUnseen) {
    const auto view = Capture(QStringLiteral("All"));
    SetMode(0, LIT_MODE_HIDDEN);
    LookFrom(1);
    // Part, eye and pan are all changed after the capture. Making the picture has to display the
    // view for a moment, and afterwards the three must be as they were.
    m_viewport->SetPan({200, 0});
    const std::string before = Describe();
    GetManager().MakeViewThumbnails(false, false);
    ASSERT_TRUE(view->GetThumbnail());
    EXPECT_EQ(view->GetThumbnail()->GetSize(), QSize(128, 90)); // the whole sheet
    EXPECT_EQ(m_viewport->GetPan()[0], 200);
    EXPECT_EQ(Describe(), before);
    EXPECT_TRUE(GetManager().m_bThumbnailsValid);
}

TEST_F(LitViewTest, APictureIsMadeAnewOnceTheViewShowsOtherObjects) {
    const auto view = Capture(QStringLiteral("All"));
    GetManager().MakeViewThumbnails(false, false);
    const QString state = view->m_pictureState;
    const auto change = LitMake<CLitCmdChangeActorView>(&GetManager());
    // The command is applied directly, without the history. Taking a part out of the view makes
    // its picture outdated, so the picture goes and the manager's flag for valid pictures with it.
    change->SetShown(*m_parts[0], *view, false);
    change->Apply();
    EXPECT_FALSE(view->GetThumbnail());
    EXPECT_NE(view->m_pictureState, state) << "the file has the former one";
    EXPECT_FALSE(GetManager().m_bThumbnailsValid);
}

TEST_F(LitViewTest, PicturesTravelWithTheDocument) {
    const auto view = Capture(QStringLiteral("All"));
    GetManager().MakeViewThumbnails(false, false);
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("views.vrk"));
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension(QString(), path, QString()));

    const LitRef<CLitVornic> opened = OpenDocument(path);
    const CLitViewportManager& manager = *opened->GetViewportManager();
    ASSERT_EQ(manager.GetViews().GetCount(), 1u) << ErrorsOf(*opened);
    CLitView& read = *manager.GetViews()[0];
    EXPECT_EQ(read.GetName(), view->GetName());
    EXPECT_TRUE(read.IsFullView());
    // The picture is looked for where the opened document's manager says it is, and it is accepted
    // only if it belongs to the view that was read.
    EXPECT_TRUE(LitReadViewPicture(read, manager.GetViewThumbnailPath(read)));
}

TEST_F(LitViewTest, PicturesLieBesideTheDocumentAndLeaveOthersAlone) {
    const auto view = Capture(QStringLiteral("All"));
    GetManager().MakeViewThumbnails(false, false);
    const QTemporaryDir first, second;
    const QString document = QStringLiteral("views.vrkXml");
    // The file is named after the identifier of the view, so documents in one folder that have
    // this view write to the same name.
    const QString picture = QStringLiteral("View%1.jpg").arg(view->GetName());
    ASSERT_TRUE(
        m_core->GetIOManager()->SaveByExtension(QString(), first.filePath(document), QString()));

    const LitRef<CLitVornic> opened = OpenDocument(first.filePath(document));
    ASSERT_EQ(opened->GetViewportManager()->GetViews().GetCount(), 1u) << ErrorsOf(*opened);
    CLitView& read = *opened->GetViewportManager()->GetViews()[0];
    EXPECT_TRUE(LitReadViewPicture(read, first.filePath(picture)));
    // A variant in the same folder saves its own under the same name.
    GetManager().MakeViewThumbnails(false, false);
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension(
        QString(), first.filePath(QStringLiteral("variant.vrkXml")), QString()));
    // The variant has overwritten the file with its own picture. The document opened before must
    // notice that this isn't the picture of its view any more, and refuse it.
    EXPECT_FALSE(LitReadViewPicture(read, first.filePath(picture)));
    const QByteArray ofVariant = ReadFile(first.filePath(picture));
    // The parts of this test have no factory.
    const ScriptedPrompts prompts;
    // Its own picture is 64 wide, which tells it apart from those made above. Saving into the
    // second folder has to write this one there and leave the file in the first folder as it is.
    read.SetThumbnail(GetManager().CapturePicture(64, 50).get(), true);
    ASSERT_TRUE(
        opened->GetIOManager()->SaveByExtension(QString(), second.filePath(document), QString()));
    EXPECT_EQ(ReadFile(first.filePath(picture)), ofVariant);
    EXPECT_EQ(QImage(second.filePath(picture)).width(), 64);
}

TEST_F(LitViewTest, VisibilityFadesAndComesBack) {
    for (const bool smooth : {false, true}) {
        GetManager().SetCameraSmoothTime(smooth ? 60 : 0);
        const auto command = LitMake<CLitCmdChangeVisibility>(&GetManager());
        command->m_bSmooth = smooth;
        command->SetActorVisibility(m_parts[0].get(), LIT_MODE_GHOSTED);
        // The same part is given twice in one command, and the later mode counts: it ends hidden
        // and not as a ghost.
        command->SetActorVisibility(m_parts[0].get(), LIT_MODE_HIDDEN);
        command->SetActorVisibility(m_parts[1].get(), LIT_MODE_GHOSTED);
        m_core->GetCommandManager()->PushCommand(command);
        EXPECT_EQ(m_parts[0]->GetVisibilityMode(), LIT_MODE_HIDDEN);
        EXPECT_EQ(m_parts[1]->GetVisibilityMode(), LIT_MODE_GHOSTED);
        m_core->GetCommandManager()->Undo();
        // The undo may leave work for the event loop, and the colours below are read from the
        // picture.
        runEvents();
        for (int i = 0; i < 3; ++i) {
            EXPECT_EQ(m_parts[std::size_t(i)]->GetVisibilityMode(), LIT_MODE_SHOWN);
            // The parts at -1, 0 and 1 are looked for at pixels 60, 110 and 160.
            EXPECT_TRUE(IsRed(60 + 50 * i, 40)) << i;
        }
    }
}

TEST_F(LitViewTest, ACuttingPlaneThatFadesInDecidesNothingAnew) {
    GetManager().SetCameraSmoothTime(60);
    const auto first = CLitCuttingPlane::Create(*m_core),
               second = CLitCuttingPlane::Create(*m_core);
    const auto step = LitMake<CLitCmdChangeActors>(m_core.get());
    step->AddActor(first.get());
    step->AddActor(second.get());
    m_core->GetCommandManager()->PushCommand(step);
    const auto show = [&](std::int32_t mode, std::int32_t modeOfSecond) {
        const auto command = LitMake<CLitCmdChangeVisibility>(&GetManager());
        command->m_bSmooth = true;
        command->SetActorVisibility(first.get(), mode);
        command->SetActorVisibility(second.get(), modeOfSecond);
        m_core->GetCommandManager()->PushCommand(command);
    };
    // Leaves the second plane as the shown one, and it then gets 77. When the two change places in
    // one smooth command, the first keeps its 0, since it comes in for the other. In the last
    // command the second is already shown and stays so, and then the first has to take over its
    // 77.
    show(LIT_MODE_HIDDEN, LIT_MODE_SHOWN);
    const auto alpha = LitMake<CLitPropUChar>(u"CuttingPlane.SpaceFrontAlpha");
    alpha->SetValue(77);
    second->SetSpaceFrontAlpha(alpha.get());
    show(LIT_MODE_SHOWN, LIT_MODE_HIDDEN);
    EXPECT_EQ(first->GetSettings().m_nFrontAlpha, 0) << "in the place of the other";
    show(LIT_MODE_HIDDEN, LIT_MODE_SHOWN);
    show(LIT_MODE_SHOWN, LIT_MODE_SHOWN);
    EXPECT_EQ(first->GetSettings().m_nFrontAlpha, 77);
}

TEST_F(LitViewTest, AVisibilityChangeIsStoredWithItsActors) {
    const LitRef<PlainPart> below = MakePart(MakeGeode({MakeLitTriangle()}), m_parts[0].get());
    below->SetDisplayName(QStringLiteral("Bolt"));
    below->CaptureNeutralSet();
    // The actor lies below part 0 and has a neutral set, which must be written along with it. The
    // three steps down from the root element lead to that actor.
    const auto written = LitMake<CLitCmdChangeVisibility>(&GetManager());
    written->SetActorVisibility(below.get(), LIT_MODE_HIDDEN);
    platform::XmlDocument document;
    written->SaveXml(document.root());
    const platform::XmlElement element = document.documentElement();
    const platform::XmlElement actor = element.firstChild().firstChild().firstChild();
    EXPECT_TRUE(actor.child("Neutral"));

    const auto read = LitMake<CLitCmdChangeVisibility>(&GetManager());
    read->LoadXml(element, m_core->GetObjGlobalServer());
    // The second command knows its actor only from the XML and the server. It must hide the child
    // and leave its parent shown.
    EXPECT_TRUE(read->Apply());
    EXPECT_FALSE(below->IsVisible());
    EXPECT_TRUE(m_parts[0]->IsVisible());
}

TEST_F(LitViewTest, ClicksAreToldAndDoubleClicksZoomToWhatTheyHit) {
    struct Noted : CLitIObsSelection {
        void OnClick(CLitObject*, CLitModifiable* object) override { m_pClicked = object; }
        void OnDoubleClick(CLitObject*, CLitModifiable* object) override { m_pTwice = object; }
        CLitModifiable* m_pClicked = nullptr;
        CLitModifiable* m_pTwice = nullptr;
    };
    LitValue<Noted> noted;
    // The manager is used as its dispatcher base here, since the observer is added and removed
    // there.
    CLitDispatcher<CLitIObsSelection>& selection = *m_core->GetSelectionManager();
    selection.AddObserver(&*noted);
    m_parts[2]->SetLocalFrame(At(1, 0, 1));
    const std::string before = Describe();
    m_viewport->RedrawNow();
    // A single click at (5, 5) meets no part and is reported with the viewport as its object. The
    // double click at (165, 40) meets part 2 and also zooms to it, which moves the eye and is one
    // step to undo.
    for (const auto& [twice, pixel] : {std::pair{false, QPoint(5, 5)}, {true, QPoint(165, 40)}}) {
        m_viewport->OnLButtonDown({pixel, Qt::LeftButton, Qt::NoModifier});
        CLitUICommands(m_viewport.get(), m_core.get())
            .OnLButtonUp(twice, {pixel, Qt::NoButton, Qt::NoModifier});
    }
    // The observer is a local object, so it has to be taken off before the test ends.
    selection.RemoveObserver(&*noted);
    EXPECT_EQ(noted->m_pClicked, m_viewport.get());
    EXPECT_EQ(noted->m_pTwice, m_parts[2].get());
    EXPECT_NE(Describe(), before);
    m_core->GetCommandManager()->Undo();
    EXPECT_EQ(Describe(), before);
}

TEST_F(LitViewTest, ListsChangeAndComeBack) {
    const auto first = Capture(QStringLiteral("First"));
    const auto second = Capture(QStringLiteral("Second"));
    const auto third = Capture(QStringLiteral("Third"));
    const auto describe = [this] {
        QStringList names;
        for (const LitRef<CLitView>& view : GetManager().GetViews())
            names += view->GetDisplayName();
        return names.join(u' ').toStdString();
    };
    // Second is made the current view because it is the one that is removed: after that there is
    // no current view, and the undo has to make it current again.
    CLitUICommands(m_viewport.get(), m_core.get()).GoToView(1);
    const auto lists = LitMake<CLitCmdChangeListViews>(&GetManager());
    lists->RenameView(first.get(), QStringLiteral("Front"));
    lists->RemoveView(second.get());
    m_core->GetCommandManager()->PushCommand(lists);
    EXPECT_EQ(describe(), "Front Third");
    EXPECT_FALSE(m_core->GetCurrentView());
    // Renaming changes what is displayed. The identifier stays, or links to the view would break.
    EXPECT_EQ(GetManager().GetViews()[0]->GetName(), first->GetName());
    const auto order = LitMake<CLitCmdChangeViewsOrder>(&GetManager());
    order->MoveViewBefore(third.get(), GetManager().GetViews()[0]);
    m_core->GetCommandManager()->PushCommand(order);
    EXPECT_EQ(describe(), "Third Front");
    m_core->GetCommandManager()->Undo();
    m_core->GetCommandManager()->Undo();
    EXPECT_EQ(describe(), "First Second Third");
    EXPECT_EQ(m_core->GetCurrentView(), second.get());
}

TEST_F(LitViewTest, ViewsThatWereLoadedSinceStayWhenTheirOrderIsTakenBack) {
    const auto first = Capture(QStringLiteral("First"));
    const auto second = Capture(QStringLiteral("Second"));
    const auto order = LitMake<CLitCmdChangeViewsOrder>(&GetManager());
    order->MoveViewBefore(second.get(), first.get());
    m_core->GetCommandManager()->PushCommand(order);
    // Comes into the list after the order was changed, so the command knows nothing of it. An undo
    // that put back the remembered list as a whole would lose this view; it has to stay at the
    // end, and the redo must leave it there too.
    const auto loaded = Capture(QStringLiteral("Loaded"));
    using Views = std::vector<LitRef<CLitView>>;
    const CLitFList<CLitView>& list = GetManager().GetViews();
    m_core->GetCommandManager()->Undo();
    EXPECT_EQ(Views(list.begin(), list.end()), (Views{first, second, loaded}));
    m_core->GetCommandManager()->Redo();
    EXPECT_EQ(Views(list.begin(), list.end()), (Views{second, first, loaded}));
}

TEST_F(LitViewTest, TheShownViewIsSoAgainWhenItsRemovalIsUndone) {
    const auto view = Capture(QStringLiteral("View"));
    CLitUICommands(m_viewport.get(), m_core.get()).GoToView(0);
    ASSERT_EQ(m_core->GetCurrentView(), view.get());
    const auto removal = LitMake<CLitCmdChangeListViews>(&GetManager());
    removal->RemoveView(view.get());
    m_core->GetCommandManager()->PushCommand(removal);
    // The second round checks that the redo lets go of the current view again just as the first
    // removal did.
    for (int round = 0; round < 2; ++round) {
        EXPECT_FALSE(m_core->GetCurrentView());
        m_core->GetCommandManager()->Undo();
        EXPECT_EQ(m_core->GetCurrentView(), view.get());
        m_core->GetCommandManager()->Redo();
    }
}

TEST_F(LitViewTest, ForgetsActorsThatGo) {
    // Moved away from rest, so that the view has a property set for the part besides its
    // visibility. Removal has to clear both, and the undo to bring both back.
    MovePart(2, 3);
    const auto view = Capture(QStringLiteral("View"));
    ASSERT_TRUE(view->IsReferenced(m_parts[2].get()));
    const auto command = LitMake<CLitCmdChangeActorView>(&GetManager());
    command->RemoveObjectsFromViews({m_parts[2].get()});
    m_core->GetCommandManager()->PushCommand(command);
    EXPECT_FALSE(view->IsReferenced(m_parts[2].get()));
    m_core->GetCommandManager()->Undo();
    EXPECT_TRUE(view->StateContains(LIT_MODE_SHOWN, m_parts[2].get()));
    EXPECT_TRUE(view->GetPropertyMap().FindObjectSet(m_parts[2].get()));
}

TEST_F(LitViewTest, ForgetsDeletedGroupsUntilTheyComeBack) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    group->SetName(QStringLiteral("Group"));
    GetRoot().AddChild(group.get());
    group->CaptureNeutralSet();
    // The group has no visibility of its own in the view. It is referenced because it was moved
    // after its neutral set was captured.
    group->SetLocalFrame(At(3));
    const auto view = Capture(QStringLiteral("View"));
    ASSERT_TRUE(view->IsReferenced(group.get()));
    const auto removal = LitMake<CLitCmdChangeActors>(m_core.get());
    removal->RemoveActor(group.get());
    m_core->GetCommandManager()->PushCommand(removal);
    EXPECT_FALSE(view->IsReferenced(group.get()));
    m_core->GetCommandManager()->Undo();
    EXPECT_TRUE(view->IsReferenced(group.get()));
}

TEST_F(LitViewTest, ADeletionTakesAwayTheLayersThatItEmptiesAndNoOthers) {
    CLitFList<CLitView>& layers = GetManager().GetViews(CLitView::LIT_LAYER);
    // Layers stand in a list of their own, apart from the views.
    const auto add = [&] {
        const auto layer = LitMake<CLitView>(m_core.get(), CLitView::LIT_LAYER);
        layers.AddUnique(layer);
        return layer;
    };
    // Four layers are made: one with just part 2, one with the three parts, one with an object
    // that isn't loaded, and one that shows nothing from the start. Deleting part 2 may take away
    // only the first. The last is empty too, but the deletion didn't empty it. Comparing whole
    // lists after the undo checks the places as well.
    const auto emptied = add();
    emptied->AddToState(LIT_MODE_SHOWN, m_parts[2].get());
    const auto rest = add();
    for (const auto& part : m_parts)
        rest->AddToState(LIT_MODE_GHOSTED, part.get());
    add()->AddHandleToState(LIT_MODE_SHOWN, m_core->GetObjGlobalServer()->GetHandle("not loaded"));
    add(); // with nothing but hidden parts
    const std::vector before(layers.begin(), layers.end());
    CLitUICommands(nullptr, m_core.get()).DeleteActors({m_parts[2].get()});
    EXPECT_FALSE(layers.Contains(emptied.get()));
    EXPECT_EQ(layers.GetCount(), before.size() - 1);
    m_core->GetCommandManager()->Undo();
    EXPECT_EQ(std::vector(layers.begin(), layers.end()), before);
    EXPECT_TRUE(emptied->StateContains(LIT_MODE_SHOWN, m_parts[2].get()));
}

TEST_F(LitViewTest, ViewsOfALinkedProductGoWithItAndComeBackInTheirPlaces) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    m_core->GetSceneManager()->GetAssyRoot()->AddChild(group.get());
    group->SetInstance("pump.vrkXml", "/pump.vrkXml", true, true);
    CLitFList<CLitView>& views = GetManager().GetViews();
    const auto brought = Capture(QStringLiteral("Pump")), own = Capture(QStringLiteral("Whole"));
    for (const auto& view : {brought, own})
        views.AddUnique(view);
    // This tells the group which view has come with the product it links to. Only that one goes
    // with the group, while the document's own view stays, and after the undo the list is in its
    // old order.
    group->SetInstanceContent({brought->GetName()});
    const std::vector before(views.begin(), views.end());
    CLitUICommands(nullptr, m_core.get()).DeleteActors({group.get()});
    EXPECT_FALSE(views.Contains(brought.get()));
    EXPECT_EQ(views.GetCount(), before.size() - 1);
    m_core->GetCommandManager()->Undo();
    EXPECT_EQ(std::vector(views.begin(), views.end()), before);
}

TEST_F(LitViewTest, ViewsThatShowNothingWithoutADeletedAssemblyGoWithIt) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    GetRoot().AddChild(group.get());
    const auto part = MakePart(MakeGeode({MakeLitTriangle()}), group.get());
    const auto note = LitMake<CLitText>(m_core.get());
    GetRoot().AddChild(note.get());
    GetScene().AddActor(note.get());
    GetManager().AddActorsToVisibilitySets({part.get(), note.get()});
    const auto whole = Capture(QStringLiteral("Whole"));
    SetMode(0, LIT_MODE_HIDDEN);
    SetMode(1, LIT_MODE_HIDDEN);
    const auto some = Capture(QStringLiteral("Some"));
    SetMode(2, LIT_MODE_HIDDEN);
    const auto alone = Capture(QStringLiteral("Alone"));
    // Gives the views that were left while the objects were gone, and has brought the objects back
    // by the time it returns.
    const auto deleteAndUndo = [&](const std::vector<CLitKAssyGroup*>& objects) {
        CLitUICommands(nullptr, m_core.get()).DeleteActors(objects);
        const auto& views = GetManager().GetViews();
        const std::vector left(views.begin(), views.end());
        m_core->GetCommandManager()->Undo();
        return left;
    };
    const std::vector all{whole, some, alone};
    // Alone shows just the part of the group and the note. Without the group only the note would
    // be left, which isn't enough to keep the view. Some still has part 2.
    EXPECT_EQ(deleteAndUndo({group.get()}), std::vector({whole, some}));
    // A part is replaced more often, and so is all that there is.
    EXPECT_EQ(deleteAndUndo({part.get()}), all);
    EXPECT_EQ(deleteAndUndo({group.get(), m_parts[0].get(), m_parts[1].get(), m_parts[2].get()}),
              all);

    // What it had hidden is there again without it.
    for (const int each : {0, 1, 2})
        SetMode(each, LIT_MODE_SHOWN);
    const std::string animation = Describe();
    CLitUICommands commands(m_viewport.get(), m_core.get());
    // The deletion takes away the view that is shown at the time. The three parts it had hidden
    // must then be as in the animation, and the undo has to bring back both the view and what it
    // hid.
    ASSERT_TRUE(commands.ApplyView(*alone));
    const std::string seen = Describe();
    ASSERT_NE(seen, animation);
    commands.DeleteActors({group.get()});
    EXPECT_EQ(Describe(), animation);
    m_core->GetCommandManager()->Undo();
    EXPECT_EQ(Describe(), seen);
    EXPECT_EQ(m_core->GetCurrentView(), alone.get());
}

TEST_F(LitViewTest, MarkersGoWithTheAssemblyThatTakesTheLastMoveAlong) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    GetRoot().AddChild(group.get());
    const auto part = MakePart(MakeGeode({MakeLitTriangle()}), group.get());
    const auto free = LitMake<CLitText>(m_core.get()), label = LitMake<CLitText>(m_core.get());
    GetRoot().AddChild(free.get());
    GetRoot().AddChild(label.get());
    const auto anchor = LitMake<CLitAnchor3D>();
    // Ties the label to the part, and further down the camera's target as well. Where the group
    // goes, these two lose what they follow.
    anchor->SetOwner(part.get(), false);
    label->AddAnchor(anchor.get());
    const auto camera = LitMake<CLitCameraActor>(m_core.get());
    GetRoot().AddChild(camera.get());
    camera->CreateDefaultAnchors();
    camera->FindAnchor(CLitCameraActor::LIT_TARGET)->SetOwner(part.get(), false);
    CLitKKeyframer& keyframer = *m_core->GetKeyframer();
    keyframer.AddMarker(LitMake<CLitMarker>(10, "End"));
    // Two keys with the same value are enough: what counts is that the object has a track, not
    // that it really gets anywhere.
    const auto animate = [&](const LitRef<CLitIModifier>& place) {
        const auto keys = LitMake<CLitKeyMap>();
        keys->AddKeyValue(0, place->GetProperty());
        keys->AddKeyValue(10, place->GetProperty());
        const auto track = LitMake<CLitTrack>(place);
        track->SetKeyMap(keys);
        keyframer.AddTrack(track);
    };
    // Deletes the object, looks whether a marker is left, and undoes the deletion. The markers
    // must then be there again, so that the calls can follow one another.
    const auto hasMarkersWithout = [&](CLitKAssyGroup& object) {
        CLitUICommands(nullptr, m_core.get()).DeleteActors({&object});
        const bool has = !keyframer.GetMarkers().empty();
        m_core->GetCommandManager()->Undo();
        EXPECT_FALSE(keyframer.GetMarkers().empty());
        return has;
    };
    EXPECT_TRUE(hasMarkersWithout(*group)) << "They were mere times before";
    // Now the part and the label have the only tracks. Deleting the group takes the part and with
    // it what the label hangs on, so no move is left and the markers go.
    animate(part->MakeLocationModifier());
    animate(label->MakeLocationModifier());
    EXPECT_FALSE(hasMarkersWithout(*group));
    EXPECT_TRUE(hasMarkersWithout(*part)) << "Another one gets its moves";
    for (const LitRef<CLitIModifier>& left :
         {free->MakeLocationModifier(), m_parts[0]->MakeLocationModifier(),
          camera->FindModifier(CLitPropAnchor::GetIDOf(CLitCameraActor::LIT_EYE), true)}) {
        // Any one of these is a move that doesn't depend on the group: a free text, another part,
        // or the eye of the camera, even though its target follows the part. With it the markers
        // stay. Its track is removed again before the next one is tried.
        animate(left);
        EXPECT_TRUE(hasMarkersWithout(*group));
        keyframer.RemoveObject(left->GetOwner());
    }
}

TEST_F(LitViewTest, WhoDeletesTheOnlyMovingPartStaysAtTheChosenStepUnlessThatGoesToo) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    GetRoot().AddChild(group.get());
    const auto part = MakePart(MakeGeode({MakeLitTriangle()}), group.get());
    const auto keys = LitMake<CLitKeyMap>();
    const auto track = LitMake<CLitTrack>(part->MakeLocationModifier());
    // The moves end at 10, but the chosen step lies at 30, beyond the last key.
    for (const int time : {0, 10})
        keys->AddKeyValue(time, part->MakeLocationModifier()->GetProperty());
    track->SetKeyMap(keys);
    CLitKKeyframer& keyframer = *m_core->GetKeyframer();
    keyframer.AddTrack(track);
    keyframer.AddMarker(LitMake<CLitMarker>(30, "Step"));
    keyframer.SetTimePos(30, nullptr, true);
    // Without the part the marker stays, and with it the time 30, although nothing moves any more.
    // The group takes the marker along, so the time goes back to 0. After either undo it must be
    // 30 again.
    for (const auto& [object, time] : {std::pair<CLitKAssyGroup*, int>(part.get(), 30),
                                       std::pair<CLitKAssyGroup*, int>(group.get(), 0)}) {
        CLitUICommands(nullptr, m_core.get()).DeleteActors({object});
        EXPECT_EQ(keyframer.GetTime(), time);
        m_core->GetCommandManager()->Undo();
        EXPECT_EQ(keyframer.GetTime(), 30);
    }
}

TEST_F(LitViewTest, WhatIsLeftAfterADeletionComesIntoSight) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    GetRoot().AddChild(group.get());
    const auto make = [this](float x, CLitKAssyGroup* parent) {
        const auto part = MakePart<CLitActorMesh>(MakeGeode({MakeLitTriangle()}), parent);
        part->SetLocalFrame(At(x));
        GetManager().AddActorsToVisibilitySets({part.get()});
        return part;
    };
    // This part is so far away that a camera zoomed to it has none of the others in sight.
    const auto gone = make(1000, group.get());
    const auto left = make(0, nullptr);
    CLitUICommands commands(m_viewport.get(), m_core.get());
    CLitNavigator& navigator = *m_viewport->GetNavigator();
    // The bound is taken in world coordinates, so the new frames have to be published before it is
    // read.
    GetRoot().PublishChanges();
    navigator.ZoomToBox(*m_viewport->GetCamera(), gone->GetWorldBound());
    const CLitNavigator::View before = navigator.GetView();
    commands.DeleteActors({group.get()});
    EXPECT_FALSE(navigator.MissesScene());
    // The deletion has to move the camera to what is left, and its undo must also bring back the
    // view that was there before.
    EXPECT_FALSE(navigator.GetView().LooksLike(before));
    m_core->GetCommandManager()->Undo();
    EXPECT_TRUE(navigator.GetView().LooksLike(before));
}

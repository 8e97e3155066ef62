/*
 * Checks that edits to the parts of a small document survive saving and reopening, and that they
 * reach just the parts they are meant for. Typically a test edits the inherited document through
 * Change(), calls Reopen() to write the file and load it as a second document, and finds the same
 * part there by its ident with Find(). It then compares labels, properties or descriptions of the
 * drawn surfaces. Some tests vary the way in, with geometry that loads late or lies in another
 * file.
 */
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/render/images/LitTexture.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/geometryfile/LitGeometryFile.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "sgl/state/sglLighting.h"
#include "tests/engine/scene/drawn/EditedDocument.h"

#include <QFileInfo>

namespace {

using namespace edited;

class LitEditedMeshTest : public testing::Test, protected Document {
protected:
    // Opens the saved file as a second document, so m_core stays as edited and the two can be
    // compared. Each call overwrites the same file. EXPECT_TRUE is used because ASSERT_TRUE does
    // not compile in a function that returns a value.
    LitRef<CLitVornic> Reopen() {
        const QString path = m_folder.filePath("parts.vrk");
        EXPECT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));
        const LitRef<CLitVornic> core = OpenDocument(path);
        core->GetSceneManager()->GetSceneRoot();
        return core;
    }
    // Idents survive saving, so a part of the edited document leads to its counterpart. The ident
    // must exist in core, and an object that is no actor makes the cast throw std::bad_cast. The
    // reference keeps nothing alive, so the caller must hold core.
    static CLitActor& Find(const CLitVornic& core, const CLitActor& part) {
        return dynamic_cast<CLitActor&>(
            *core.GetObjGlobalServer()->FindModifiable(part.GetIdent()));
    }
    static LitRef<CLitProperty> Reflect(LitEnvEffect effect) {
        return Make<CLitPropEnum>(u"Actor.Env.Effect", effect);
    }

    QTemporaryDir m_folder;
};

// A label that was never set follows the name, while a text of its own, even an empty one, stays
// through renaming, undo, saving and insertion as a unit.
TEST_F(LitEditedMeshTest, ToolTipsFollowTheNameAndKeepTheirOwnText) {
    Change(*m_bolt, Make<CLitPropString>(u"Actor.ToolTip", "Tighten by hand"));
    Change(*m_bolt, Make<CLitPropString>(u"Actor.Name", "Screw"));
    Undo();
    Redo();
    EXPECT_EQ(m_bolt->GetDisplayName(), "Screw");
    EXPECT_EQ(m_bolt->GetLabelText(), "Tighten by hand");

    Change(*m_bolt, Make<CLitPropString>(u"Actor.ToolTip", ""));
    Change(*m_bolt, Make<CLitPropString>(u"Actor.Name", "Nut"));
    EXPECT_EQ(m_bolt->GetLabelText(), "");
    // Takes back "Nut" and then the empty text, so the file saved below holds "Tighten by hand"
    // again, which the inserted unit must show.
    Undo();
    Undo();

    for (const char* name : {"Light", "Torch"})
        Change(*m_lamp, Make<CLitPropString>(u"Actor.Name", name));
    const LitRef<CLitVornic> core = Reopen();
    EXPECT_EQ(Find(*core, *m_lamp).GetLabelText(), "Torch");

    // Also in a document that others join.
    CLitSceneManager& scene = *core->GetSceneManager();
    ASSERT_TRUE(
        scene.InsertProduct(m_folder.filePath("parts.vrk"), scene.GetAssyRoot(), "Unit", true));
    auto* const bolt = dynamic_cast<CLitActor*>(
        core->GetObjGlobalServer()->FindModifiable("Unit." + m_bolt->GetIdent()));
    ASSERT_TRUE(bolt);
    EXPECT_EQ(bolt->GetLabelText(), "Tighten by hand");
}

TEST_F(LitEditedMeshTest, ToolTipChoicesAreThoseOfTheMoment) {
    // Fetches the list anew on each call, since it offers the names and meta properties of that
    // moment, and picks an item whose label contains the text. If several match, the last one
    // visited wins; if none does, the old choice stays and the expectation fails.
    const auto choose = [&](QStringView start) {
        const auto choices = m_bolt->GetPropertyById(IdOf(u"Actor.LinkedToolTipProperty"));
        auto& list = dynamic_cast<CLitPropEnum&>(*choices);
        for (const std::uint32_t item : list.GetItems().keys())
            if (list.GetItems()[item].label.contains(start)) list.SetValue(item);
        Change(*m_bolt, choices);
        return m_bolt->GetLabelText();
    };
    EXPECT_EQ(choose(u"Actor.Name"), "Bolt");
    m_group->SetDisplayName("Cover");
    m_bolt->AddMetaProperty(Make<CLitPropString>(u"Meta.Part number", "4711"));
    EXPECT_EQ(choose(u"Cover"), "Cover");
    EXPECT_EQ(choose(u"Part number"), "4711");
}

TEST_F(LitEditedMeshTest, WhatIsPaintedOnGeometryIsNoPartOfIt) {
    // Taken before any paint, as the looks that the twin and the lamp must return to once the
    // group's colours are gone.
    const std::string twin = DescribeLook(*m_twin), lamp = DescribeLook(*m_lamp);
    Change(*m_bolt, Make<CLitPropColor>(u"Actor.Color", BLUE));
    Change(*m_group, Make<CLitPropUChar>(u"Actor.Alpha", 128));
    Change(*m_group, Make<CLitPropColor>(u"Actor.Color", CLitColor(0, 255, 0)));
    const QStringList before = Describe();
    const LitRef<CLitVornic> core = Reopen();
    EXPECT_EQ(ListDifferences(before), "") << "saving changes nothing";
    for (const CLitActor* part : {m_bolt.get(), m_twin.get(), m_lamp.get()})
        EXPECT_EQ(DescribeLook(Find(*core, *part)), DescribeLook(*part));

    // The group gives its colours up.
    CLitAssyGroup& group = *Find(*core, *m_bolt).GetParent();
    // With the group's tracks gone, only what was stored under the paint can show: blue on the
    // bolt, the first looks on the others. Had the file taken the painted colours for the parts'
    // own, they would stay green here.
    group.RemoveTrack(IdOf(u"Actor.Color"), true);
    group.RemoveTrack(IdOf(u"Actor.Alpha"), true);
    core->GetSceneManager()->GetSceneRoot();
    EXPECT_EQ(Find(*core, *m_bolt).GetOwnColor(), BLUE);
    EXPECT_EQ(DescribeLook(Find(*core, *m_twin)), twin);
    EXPECT_EQ(DescribeLook(Find(*core, *m_lamp)), lamp);
}

TEST_F(LitEditedMeshTest, GeometryThatComesLateLooksAsIfItHadBeenThere) {
    Change(*m_bolt, Make<CLitPropColor>(u"Actor.Color", BLUE));
    Change(*m_group, Make<CLitPropUChar>(u"Actor.Alpha", 128));
    const LitRef<CLitVornic> core = Reopen();
    CLitKAssyRoot* const root = core->GetSceneManager()->GetAssyRoot();
    // Drops the geometry of the reopened document and loads it again; the fresh geometry must get
    // the bolt's blue and the group's fade once more.
    core->GetLoadOnDemandManager()->UnloadGroups({root}, false);
    core->GetSceneManager()->GetSceneRoot();
    core->GetLoadOnDemandManager()->LoadGroups({root});
    core->GetSceneManager()->GetSceneRoot();
    for (const CLitActor* part : {m_bolt.get(), m_twin.get(), m_lamp.get()})
        EXPECT_EQ(DescribeLook(Find(*core, *part)), DescribeLook(*part));
}

// Opens the same file twice, once in the usual way and once with the geometry of hidden parts left
// out, shows the parts in both documents and compares their labels, properties and surfaces.
TEST_F(LitEditedMeshTest, PartsThatAreLoadedWhenTheyAreShownAreAsIfTheyHadBeenThere) {
    const auto picture = [](const char* name) { return CLitTextureManager::GetMapPath(name); };
    Change(*m_lamp, Make<CLitPropPath>(u"Texture.Map.Path", picture("TexCheck.bmp")));
    Change(*m_lamp, Make<CLitProp<bool>>(u"Texture.Transparency", true));
    Change(*m_lamp, Make<CLitPropUChar>(u"Actor.LayerOpacity", 77));
    Change(*m_bolt, Make<CLitPropEnum>(u"Actor.Env.Effect", LIT_ENV_CHROMIC));
    Change(*m_bolt, Make<CLitPropPath>(u"Actor.Env.Map.Path", picture("Satin.jpg")));
    Change(*m_twin, Make<CLitPropString>(u"Actor.ToolTip", "Tighten by hand"));
    Change(*m_lamp, Make<CLitPropString>(u"Actor.ToolTip", "Torch"));
    Change(*m_lamp, Make<CLitPropString>(u"Actor.LinkedToolTipPropertyName", "Actor.Name"));
    const auto setMode = [](const CLitVornic& core, std::int32_t mode) {
        const auto command = LitMake<CLitCmdChangeVisibility>(core.GetViewportManager());
        command->SetActorsVisibility(
            core.GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY), mode);
        core.GetCommandManager()->PushCommand(command);
        core.GetSceneManager()->GetSceneRoot();
    };
    setMode(*m_core, LIT_MODE_HIDDEN);
    // Not for a look alone.
    m_core->GetViewManager()->m_shownForLook.Keep(*m_core);

    const LitRef<CLitVornic> direct = Reopen();
    CLitVornicPreferences::GetInstance().SetLoadVisibleActorsOnly(true);
    const LitRef<CLitVornic> late = Reopen();
    // The preference belongs to one shared instance, so it is set back at once and does not reach
    // into other tests. The missing geode below then proves that loading was really put off;
    // without that, the comparison would say nothing.
    CLitVornicPreferences::GetInstance().SetLoadVisibleActorsOnly(false);
    EXPECT_FALSE(Find(*late, *m_lamp).GetGeode());
    for (const LitRef<CLitVornic>& core : {direct, late})
        setMode(*core, LIT_MODE_SHOWN);
    for (const CLitActor* const part : {m_bolt.get(), m_twin.get(), m_lamp.get(), m_sign.get()}) {
        const auto describe = [part](const CLitVornic& core) {
            CLitActor& found = Find(core, *part);
            QStringList lines{"says " + found.GetLabelText()};
            std::vector<CLitProperty*> values;
            const LitRef<CLitPropertySet> set = found.CreatePropertySet();
            set->GetProperties(values);
            // Each document has the pictures in a folder of its own.
            for (const CLitProperty* const value : values)
                if (const auto* const path = dynamic_cast<const CLitPropPath*>(value))
                    lines << path->GetName() + ' ' + QFileInfo(path->GetValue()).fileName();
                else
                    lines << ToText(*value);
            for (const auto& face : found.GetDrawables())
                lines << DescribeSurface(*face);
            return lines.join('\n').toStdString();
        };
        EXPECT_EQ(describe(*late), describe(*direct));
    }
}

TEST_F(LitEditedMeshTest, ManyInstancesTakeTheirOutlineAngleWithoutASearchForEach) {
    struct WatchedMesh : CLitActorMesh {
        using CLitActorMesh::CLitActorMesh;
        // Counts how often a mesh is asked for as an actor, as a measure of how many objects a
        // search visits. The counter is attached after construction, so the pointer is null until
        // then.
        CLitActor* AsActor() override {
            if (m_pLooks) ++*m_pLooks;
            return this;
        }
        std::size_t* m_pLooks = nullptr;
    };
    const auto angle = Make<CLitPropNumerical<float>>(u"Actor.Outline.Angle", 1.0f);
    // Declared before bolts, so that it outlives the meshes held there, which count into it.
    std::size_t looks = 0;
    std::vector<LitRef<WatchedMesh>> bolts;
    // As while a document is read.
    for (int i = 0; i < 10'000; ++i) {
        bolts.push_back(LitMake<WatchedMesh>(m_core.get()));
        bolts.back()->m_pLooks = &looks;
        bolts.back()->SetGeode(LitCopyGeode(*m_bolt->GetGeometryGeode()).get());
        m_core->GetObjGlobalServer()->RegisterGeode(bolts.back()->GetGeometryGeode());
        bolts.back()->FindModifier(angle->GetID(), true)->Apply(angle.get());
        // A search through the meshes already made would cost i looks for mesh i, about i * i / 2
        // in all, and pass the limit near i = 1,414. The limit allows 100 looks for each of the
        // 10,000 meshes. Checking inside the loop ends a slow run early.
        ASSERT_LT(looks, 1'000'000u) << i;
    }
    // The twin itself was not changed. Instances of the same geometry share their outline angle,
    // so setting it on copies of the bolt must reach the twin too.
    EXPECT_EQ(m_twin->GetOutlineAngle(), 1);
}

TEST_F(LitEditedMeshTest, TheOutlineAngleOfInstancesIsReadAsItWasSaved) {
    const auto angle = Make<CLitPropNumerical<float>>(u"Actor.Outline.Angle", 1.0f);
    Change(*m_bolt, angle);
    const LitRef<CLitVornic> core = Reopen();
    for (const CLitActor* part : {m_bolt.get(), m_twin.get()}) {
        CLitActor& found = Find(*core, *part);
        EXPECT_EQ(found.GetOutlineAngle(), 1);
        const CLitProperty* const rest = found.GetNeutralProperty(angle->GetID());
        ASSERT_TRUE(rest);
        EXPECT_EQ(dynamic_cast<const CLitPropNumerical<float>&>(*rest).GetValue(), 1);
    }
}

TEST_F(LitEditedMeshTest, WidthsAndLightingOfAPartStayItsOwn) {
    const auto width = [](float value) {
        return Make<CLitPropNumerical<float>>(u"Actor.Outline.Width", value);
    };
    Change({m_bolt.get(), m_sign.get()}, {width(4)});
    m_bolt->SetLightingEnabled(false);
    LitRef<CLitVornic> core = Reopen();
    for (const CLitActor* part : {m_bolt.get(), m_twin.get(), m_sign.get(), m_otherSign.get()}) {
        const CLitActor& found = Find(*core, *part);
        for (std::size_t i = 0; i < part->GetDrawables().size(); ++i)
            EXPECT_EQ(DescribeSurface(*found.GetDrawables()[i]),
                      DescribeSurface(*part->GetDrawables()[i]));
        EXPECT_TRUE(FindStatelet<sglLighting>(*found.GetDrawables()[0])->isOn());
    }
    Find(*core, *m_bolt).FindModifier(width(1)->GetID(), true)->Apply(width(1).get());
    // A width of 1 is expressed by having no line width statelet at all, so the one for width 4
    // must be taken off and not just overwritten.
    EXPECT_FALSE(FindStatelet<sglLineWidth>(*Find(*core, *m_bolt).GetDrawables()[0]));
}

TEST_F(LitEditedMeshTest, AnotherPictureOnOneOfEqualPartsIsOnThatAlone) {
    const auto getPicture = [](const CLitActor& part) {
        return QFileInfo(FindMaterial(*part.GetDrawables()[1])->textureLayers[0].name.c_str())
            .fileName()
            .toStdString();
    };
    // Each sign has its turn as the edited one, in a fresh document, so that the first round's
    // picture does not linger and both roles are covered.
    for (CLitActor* const edited : {m_sign.get(), m_otherSign.get()}) {
        Document document;
        CLitActor& part = edited == m_sign ? *document.m_sign : *document.m_otherSign;
        CLitActor& other = edited == m_sign ? *document.m_otherSign : *document.m_sign;
        for (const char* const name : {"Gold.jpg", "Satin.jpg"})
            document.Change(part, Make<CLitPropPath>(u"Texture.Map.Path",
                                                     CLitTextureManager::GetMapPath(name)));
        const QString path = m_folder.filePath("signs.vrk");
        ASSERT_TRUE(document.m_core->GetIOManager()->SaveByExtension({}, path, {}));
        const LitRef<CLitVornic> core = OpenDocument(path);
        core->GetSceneManager()->GetSceneRoot();
        EXPECT_EQ(getPicture(Find(*core, part)), "Satin.jpg");
        EXPECT_EQ(getPicture(Find(*core, other)), "TexCheck.bmp");
    }
}

TEST_F(LitEditedMeshTest, AnotherPictureStaysOnGeometryThatAnotherFileHolds) {
    const QString unit = m_folder.filePath("unit.vrkXml"), path = m_folder.filePath("outer.vrkXml");
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, unit, {}));
    QFile source(unit), outer(path);
    ASSERT_TRUE(source.open(QFile::ReadOnly) && outer.open(QFile::WriteOnly));
    // Turns the copy into a document whose geometry lies in the unit's file: IdentGeom="a" becomes
    // IdentGeom="Ref:Ext:unit.vrkGeom#a". The reference has no folder in it, and both documents
    // are in m_folder.
    outer.write(source.readAll().replace("IdentGeom=\"", "IdentGeom=\"Ref:Ext:unit.vrkGeom#"));
    outer.close();
    LitRef<CLitVornic> core = OpenDocument(path);
    // Captures core by reference, so after the reassignment below it searches the document opened
    // last.
    const auto find = [&]() -> CLitActor& { return Find(*core, *m_sign); };
    const auto command = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
    const auto picture =
        Make<CLitPropPath>(u"Texture.Map.Path", CLitTextureManager::GetMapPath("Gold.jpg"));
    picture->SetChanged(true);
    command->GetMap().SetProperty(&find(), picture);
    core->GetCommandManager()->PushCommand(command);
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, path, {}));
    core = OpenDocument(path);
    core->GetSceneManager()->GetSceneRoot();
    // Shows that the geometry still comes from another file after saving and was not simply taken
    // into this one.
    EXPECT_FALSE(find().GetSourceFile().isEmpty());
    for (int face : {0, 1})
        EXPECT_EQ(
            QFileInfo(FindMaterial(*find().GetDrawables()[face])->textureLayers[0].name.c_str())
                .fileName(),
            "Gold.jpg");
}

TEST_F(LitEditedMeshTest, PicturesThatTheShownViewHasNotTakenAreNotSaved) {
    const auto describe = [](const CLitActor& part) {
        std::string text;
        for (const auto& face : part.GetDrawables())
            text += DescribeSurface(*face).toStdString() + '\n';
        return text;
    };
    const auto picture = [](const char* name) {
        return Make<CLitPropPath>(u"Texture.Map.Path", CLitTextureManager::GetMapPath(name));
    };
    m_core->SetMode(LitVornicMode::LIT_VIEW_MODE);
    Change(*m_sign, picture("TexCheck.bmp"));
    // The reopened document lives until the end of the full expression, which is long enough
    // because describe() returns a string of its own.
    const std::string saved = describe(Find(*Reopen(), *m_sign));
    m_core->SetCurrentView(LitMake<CLitView>(m_core.get(), CLitView::LIT_VIEW));
    // Changed under the new view, these must not get into the file, and saving must not take them
    // off the part on screen either.
    Change(*m_sign, picture("Gold.jpg"));
    Change(*m_sign, Make<CLitProp<bool>>(u"Texture.Border.Mode", false));
    const std::string shown = describe(*m_sign);
    EXPECT_NE(shown, saved);
    EXPECT_EQ(describe(Find(*Reopen(), *m_sign)), saved);
    EXPECT_EQ(describe(*m_sign), shown);
}

TEST_F(LitEditedMeshTest, AReflectionThatComesWhileTheAnimationPlaysHasItsPicture) {
    m_core->GetKeyframer()->SetTimePos(60, nullptr, true);
    Change(*m_bolt, Make<CLitPropEnum>(u"Actor.Env.Effect", LIT_ENV_CHROMIC));
    Change(*m_bolt,
           Make<CLitPropPath>(u"Actor.Env.Map.Path", CLitTextureManager::GetMapPath("Satin.jpg")));
    const LitRef<CLitVornic> core = Reopen();
    core->GetKeyframer()->Start();
    // The reflection was set at position 60, so the reopened document is moved there, with the
    // keyframer started, before its texture is asked for. Texture 1 is the reflection.
    core->GetKeyframer()->SetTimePos(60, nullptr, true);
    const CLitTexture* const reflection = Find(*core, *m_bolt).GetTexture(1);
    ASSERT_TRUE(reflection);
    EXPECT_EQ(QFileInfo(reflection->GetImagePath()).fileName(), "Satin.jpg");
    core->GetKeyframer()->Stop();
}

TEST_F(LitEditedMeshTest, ScalesAreReadAsTheyWereTypedHoweverThePartIsTurned) {
    constexpr const char16_t* const axes[] = {u"Scale.X", u"Scale.Y", u"Scale.Z"};
    // A matrix does not tell all of these apart: (-1, -1, 1) equals half a turn about Z, and (-1,
    // 1, 1) and (1, -1, 1) differ by just such a turn. The typed signs can therefore not be won
    // back by taking a matrix apart.
    const sglVec3f cases[] = {{-1, 1, 1}, {1, -1, 1}, {2, 1, -3}, {-1, -1, 1}, {-1, -2, -1}};
    for (const float turn : {0.0f, 1.0f, 3.0f}) {
        for (const sglVec3f& typed : cases) {
            for (int i = 0; i < 3; ++i)
                Change(*m_bolt, Make<CLitPropNumerical<float>>(axes[i], typed[i]));
            CLitLocation location = m_bolt->GetLocalLocation();
            location.RotateAround({}, {1, 2, 1}, turn);
            Change(*m_bolt, Make<CLitPropLocation>(u"Actor.Location", location));
            const LitRef<CLitVornic> core = Reopen();
            for (int i = 0; i < 3; ++i) {
                const auto scale = Find(*core, *m_bolt).GetPropertyById(IdOf(axes[i]));
                EXPECT_NEAR(dynamic_cast<CLitPropNumerical<float>&>(*scale).GetValue(), typed[i],
                            1e-4);
            }
            // Back to no scale and no turn, as the next case edits the same bolt and starts from
            // its present location.
            for (int i = 0; i < 3; ++i)
                Change(*m_bolt, Make<CLitPropNumerical<float>>(axes[i], 1.0f));
            location.SetFrame({}, false);
            Change(*m_bolt, Make<CLitPropLocation>(u"Actor.Location", location));
        }
    }
}

TEST_F(LitEditedMeshTest, CopiesRememberTheColoursUnderThePaint) {
    const std::string lamp = DescribeLook(*m_lamp);
    Change(*m_group, Make<CLitPropColor>(u"Actor.Color", BLUE));
    // Cloned while painted and then hung under the root, outside the painted group, so it must
    // show the lamp's first look.
    const auto copy = LitClone(*m_lamp);
    m_core->GetSceneManager()->GetAssyRoot()->AddChild(copy.get());
    m_core->GetSceneManager()->GetSceneRoot();
    EXPECT_EQ(DescribeLook(*copy), lamp);
}

TEST_F(LitEditedMeshTest, PicturesThatAreHiddenForAWhileComeBackAfterSaving) {
    const auto show = [](bool on) { return Make<CLitProp<bool>>(u"Texture.Activation", on); };
    const auto picture =
        Make<CLitPropPath>(u"Texture.Map.Path", CLitTextureManager::GetMapPath("Gold.jpg"));
    Change({m_lamp.get(), m_bolt.get()}, {picture});
    Change(*m_lamp, show(false));
    // Hides the bolt's picture under a reflection, whereas the lamp's was switched off. Later the
    // bolt's stays hidden when the reflection goes, and returns like the lamp's when it is
    // activated.
    Change(*m_bolt, Reflect(LIT_ENV_CHROMIC));
    const LitRef<CLitVornic> core = Reopen();
    const auto changeThere = [&](const CLitActor& part, const LitRef<CLitProperty>& value) {
        const auto command = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
        value->SetChanged(true);
        command->GetMap().SetProperty(&Find(*core, part), value);
        core->GetCommandManager()->PushCommand(command);
    };
    changeThere(*m_bolt, Reflect(LIT_ENV_NONE));
    for (const CLitActor* const part : {m_lamp.get(), m_bolt.get()}) {
        CLitActor& found = Find(*core, *part);
        EXPECT_FALSE(found.GetShownTexture());
        changeThere(*part, show(true));
        ASSERT_TRUE(found.GetShownTexture());
        EXPECT_EQ(QFileInfo(found.GetShownTexture()->GetImagePath()).fileName(), "Gold.jpg");
    }
}

TEST_F(LitEditedMeshTest, ReflectionsAreSavedAsTheyAreSeen) {
    const auto mirror = [](const QString& path) {
        return Make<CLitPropPath>(u"Actor.Env.Map.Path", path);
    };
    // Checks the reflection on both the edited part and its reopened counterpart. std::as_const()
    // gives the two list entries the same pointer type, without which the braced list would not
    // compile.
    const auto expect = [&](const char* name) {
        const LitRef<CLitVornic> core = Reopen();
        for (const CLitActor* const part : {m_lamp.get(), m_twin.get()})
            for (const CLitActor* const seen : {part, &std::as_const(Find(*core, *part))}) {
                ASSERT_TRUE(seen->GetTexture(1));
                EXPECT_EQ(QFileInfo(seen->GetTexture(1)->GetImagePath()).fileName(), name);
            }
    };
    Change(*m_bolt, Reflect(LIT_ENV_CHROMIC));
    Change(*m_bolt, mirror(CLitTextureManager::GetMapPath("Satin.jpg")));
    // They mirror what the bolt does, also without it.
    Change({m_lamp.get(), m_twin.get()}, {Reflect(LIT_ENV_CHROMIC)});
    Change(*m_bolt, Reflect(LIT_ENV_NONE));
    expect("Satin.jpg");
    // A picture that cannot be found leaves the one in use, whereas an empty path, set next,
    // brings Refl.jpg.
    Change(*m_lamp, mirror("Missing.jpg"));
    expect("Satin.jpg");
    Change(*m_lamp, mirror({}));
    expect("Refl.jpg");
    Undo();
    expect("Satin.jpg");
    Redo();
    expect("Refl.jpg");
}

} // namespace

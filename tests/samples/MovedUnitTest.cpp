/*
 * Builds small units with cutting planes, links them from hand-written XML and checks where the
 * planes stand after saving and opening again. A linked unit is moved by 100 along x, and
 * LeaveBehind then takes the place of one plane out of both the animation and a view, so that it
 * stands at 0. Later the unit file changes, and planes that went along are expected 100 away from
 * their place in the unit, while the one left behind stays. ListPlaces reads the result from the
 * animation or through the view.
 */
#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitCmdTransform.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "tests/engine/storage/DocumentFixture.h"

#include <QDir>
#include <QFile>
#include <QRegularExpression>

// A document that links another one, whose sections it has moved with it or left where they were.

namespace {

using Places = std::map<QString, float>;

CLitKAssyGroup& Find(const CLitVornic& core, const QString& name) {
    return dynamic_cast<CLitKAssyGroup&>(*core.GetObjGlobalServer()->FindModifiable(name));
}

void Move(CLitVornic& core, const QString& name, float way) {
    const auto move = LitMake<CLitCmdTransform>(&core);
    move->SetFromWorldMatrix({&Find(core, name)}, sglMatrixf::translation({way, 0, 0}), {});
    core.GetCommandManager()->PushCommand(move);
    core.GetSceneManager()->GetSceneRoot();
}

LitRef<CLitViewport> AddViewport(const CLitVornic& core) {
    const auto viewport = LitMake<CLitViewport>();
    core.GetViewportManager()->AddViewport(viewport.get());
    return viewport;
}

// Null when no view is named Moved; LeaveBehind dereferences the result, so AddView has to come
// first.
LitRef<CLitView> FindView(const CLitVornic& core) {
    for (const LitRef<CLitView>& view : core.GetViewportManager()->GetViews())
        if (view->GetDisplayName() == u"Moved") return view;
    return {};
}

void AddView(const CLitVornic& core) {
    const LitRef<CLitViewport> viewport = AddViewport(core);
    core.GetViewportManager()->GetViews().AddUnique(
        core.GetViewManager()->CaptureView(*viewport, "Moved", false));
}

/// In the animation and in the view.
void LeaveBehind(const CLitVornic& core, const QString& name) {
    static const std::int32_t s_nPlace = IdOf(u"Actor.Location");
    CLitKAssyGroup& plane = Find(core, name);
    FindView(core)->SetRecord(plane, s_nPlace, nullptr);
    plane.RemoveTrack(s_nPlace, true);
}

/// Along the way on which the unit was moved, in the animation or in the view.
Places ListPlaces(const CLitVornic& core, bool inView, const QString& unit = "unit") {
    if (inView) {
        // Applying the view before the places are read makes them those of the view; the viewport
        // is there for just this step.
        const LitRef<CLitViewport> viewport = AddViewport(core);
        core.GetViewportManager()->ApplyView(FindView(core));
    }
    core.GetSceneManager()->GetSceneRoot();
    LitActorList planes;
    Find(core, unit).CollectActors(planes);
    Places places;
    // Rounding lets floats be compared exactly, so 99.99999 counts as 100. Planes that share a
    // name would share an entry.
    for (CLitActor* const plane : planes)
        places[plane->GetName()] = std::round(plane->GetWorldFrame().GetOrigin().x);
    return places;
}

void AddPlane(CLitVornic& core, const QString& name) {
    const LitRef<CLitCuttingPlane> plane = CLitCuttingPlane::Create(core);
    plane->SetName(name);
    const auto add = LitMake<CLitCmdChangeActors>(&core);
    add->AddActor(plane.get());
    core.GetCommandManager()->PushCommand(add);
}

} // namespace

TEST(MovedUnitTest, its_sections_stay_where_the_document_has_left_them) {
    const QTemporaryDir folder;
    const LitRef<CLitVornic> unit = MakeDocument();
    unit->GetSceneManager()->CreateScene();
    AddPlane(*unit, "along");
    AddPlane(*unit, "left");
    const auto save = [&](const CLitVornic& core, const char* name) {
        EXPECT_TRUE(core.GetIOManager()->SaveByExtension({}, folder.filePath(name), {}));
    };
    save(*unit, "unit.vrk");
    // The first file links the unit directly. The second links the copy that is saved further
    // down, so it reaches the unit over two levels; that copy needn't exist yet, as the file is
    // opened later.
    for (const auto& [name, linked] :
         {std::pair("outer.vrkXml", "unit.vrk"), std::pair("around.vrkXml", "copy.vrkXml")}) {
        QFile file(folder.filePath(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(R"(<DocumentVRK><Server Type="CLitServerModifiable"><CLitAssyRoot>)"
                   R"(<CLitAssyGroup Ident="unit" IsInstanceOf=")" +
                   QByteArray(linked) + R"("/></CLitAssyRoot></Server></DocumentVRK>)");
    }

    const LitRef<CLitVornic> outer = OpenDocument(folder.filePath("outer.vrkXml"));
    // The order matters: the view captures the unit at its new place, and LeaveBehind needs that
    // view to exist.
    Move(*outer, "unit", 100);
    AddView(*outer);
    LeaveBehind(*outer, "unit.left");
    for (const char* const name : {"copy.vrkXml", "copy.vrk"})
        save(*outer, name);
    for (const bool inView : {false, true})
        for (const char* const name : {"copy.vrkXml", "copy.vrk", "around.vrkXml"})
            EXPECT_EQ(ListPlaces(*OpenDocument(folder.filePath(name)), inView),
                      (Places{{"along", 100}, {"left", 0}}))
                << name << ' ' << inView;

    // In the unit, along now stands at 7 and new at 0. Moved by 100 they are expected at 107 and
    // 100, while left keeps 0.
    Move(*unit, "along", 7);
    AddPlane(*unit, "new");
    save(*unit, "unit.vrk");
    // The second round reads what the first one saved, so a document that is opened and saved
    // again must not lose which planes were left behind.
    for (int i = 0; i < 2; ++i) {
        for (const bool inView : {false, true})
            EXPECT_EQ(ListPlaces(*OpenDocument(folder.filePath("copy.vrkXml")), inView),
                      (Places{{"along", 107}, {"left", 0}, {"new", 100}}))
                << i << ' ' << inView;
        save(*OpenDocument(folder.filePath("copy.vrkXml")), "copy.vrkXml");
    }

    // Older files don't say what they knew.
    save(*outer, "copy.vrkXml");
    static const QRegularExpression known(" LeftBehind=\"[^\"]*\"");
    int count = 0;
    for (const QFileInfo& entry : QDir(folder.path()).entryInfoList({"copy*"}, QDir::Files)) {
        QFile file(entry.filePath());
        ASSERT_TRUE(file.open(QFile::ReadWrite));
        // Latin-1 maps each byte to one character and back, so the bytes of the package copy
        // survive the round trip too.
        QString text = QString::fromLatin1(file.readAll());
        count += int(text.count(known));
        file.resize(0);
        file.write(text.remove(known).toLatin1());
    }
    EXPECT_EQ(count, 2);
    // Without the attribute, a plane that was unknown at the save can't be told from one left
    // behind: new is expected at 0 instead of 100.
    for (const bool inView : {false, true})
        EXPECT_EQ(ListPlaces(*OpenDocument(folder.filePath("copy.vrkXml")), inView),
                  (Places{{"along", 107}, {"left", 0}, {"new", 0}}))
            << inView;
}

TEST(MovedUnitTest, its_new_sections_go_along_also_when_units_were_missing_at_a_save) {
    // In the first run other.vrk is away while the document is opened and saved; in the second
    // both files are there, but the document is opened with the loading of units switched off.
    for (const bool isGone : {true, false}) {
        SCOPED_TRACE(isGone);
        const QTemporaryDir folder;
        const auto save = [&](const CLitVornic& core, const QString& name) {
            EXPECT_TRUE(core.GetIOManager()->SaveByExtension({}, folder.filePath(name), {}));
        };
        const auto open = [&](bool withUnits) {
            // The preference is shared by the whole process, so it is set back to true before
            // anything else opens a document.
            CLitVornicPreferences::GetInstance().SetLoadProduct(withUnits);
            const LitRef<CLitVornic> core = OpenDocument(folder.filePath("copy.vrkXml"));
            CLitVornicPreferences::GetInstance().SetLoadProduct(true);
            return core;
        };
        const LitRef<CLitVornic> unit = MakeDocument();
        unit->GetSceneManager()->CreateScene();
        AddPlane(*unit, "along");
        AddPlane(*unit, "left");
        for (const char* const name : {"unit.vrk", "other.vrk"})
            save(*unit, name);
        QFile file(folder.filePath("copy.vrkXml"));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(R"(<DocumentVRK><Server Type="CLitServerModifiable"><CLitAssyRoot>)"
                   R"(<CLitAssyGroup Ident="unit" IsInstanceOf="unit.vrk"/>)"
                   R"(<CLitAssyGroup Ident="other" IsInstanceOf="other.vrk"/>)"
                   R"(</CLitAssyRoot></Server></DocumentVRK>)");
        // Closed by hand, as the file is read next while this QFile is still in scope.
        file.close();
        const LitRef<CLitVornic> book = open(true);
        for (const char* const name : {"unit", "other"})
            Move(*book, name, 100);
        AddView(*book);
        for (const char* const name : {"unit.left", "other.left"})
            LeaveBehind(*book, name);
        save(*book, "copy.vrkXml");

        if (isGone) QFile::rename(folder.filePath("other.vrk"), folder.filePath("away"));
        save(*open(isGone), "copy.vrkXml");
        if (isGone) QFile::rename(folder.filePath("away"), folder.filePath("other.vrk"));

        Move(*unit, "along", 7);
        AddPlane(*unit, "new");
        for (const char* const name : {"unit.vrk", "other.vrk"})
            save(*unit, name);
        // Each round saves what it opened, so the last one, with units, reads a file that was
        // saved from a document opened without them.
        for (const bool withUnits : {true, false, true}) {
            SCOPED_TRACE(withUnits);
            const LitRef<CLitVornic> core = open(withUnits);
            // Needed for the round without units, where the planes can't be listed until the
            // linked groups are loaded.
            core->GetLoadOnDemandManager()->LoadGroups({core->GetSceneManager()->GetAssyRoot()});
            for (const char* const name : {"unit", "other"})
                EXPECT_EQ(ListPlaces(*core, false, name),
                          (Places{{"along", 107}, {"left", 0}, {"new", 100}}))
                    << name;
            if (isGone) {
                EXPECT_EQ(ListPlaces(*core, true, "unit"),
                          (Places{{"along", 107}, {"left", 0}, {"new", 100}}));
            }
            save(*core, "copy.vrkXml");
        }
    }
}

/*
 * Checks that someone who opens a document is told when a measured size no longer fits its part,
 * or when the part of a label is gone, and that the same news isn't repeated without need. The
 * tests save documents to the user folder, change the geometry behind a measurement or label, open
 * the result in the player and search the collected prompt texts for the name in question. What
 * was told outlasts an opened document, so the order of opening, saving and rewriting is part of
 * the expectations.
 */
#include "engine/annotations/text/LitTextMultiplePoints.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/measurements/arcs/LitQuotationDiameter.h"
#include "engine/measurements/tools/LitCmdAddDimensions.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/views/LitLinkManager.h"
#include "Fennix/values/LitLink.h"
#include "platform/Profile.h"
#include "platform/Registry.h"
#include "platform/Timers.h"
#include "samples/sample/Surveyor.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/engine/geometry/Solids.h"
#include "tests/Products/trellanePlayer/OpenPlayer.h"

#include <QScopeGuard>

// The radius is set to 0.1 whatever the bore of the part is. On a tube made with 0.12 the number
// is therefore out of date from the start, which gives the callers a former size without editing a
// document.
static void MeasureBore(CLitVornic& core, const char* name, CLitActor* part) {
    Surveyor(core).Add<CLitQuotationDiameter>(
        name, {Surveyor::Face(part, {0, 0, 0.2f}, {0, 0, 1})}, {1, 1, 0},
        [](CLitQuotationCircle& diameter) { diameter.SetRadius(0.1f); });
}

/// A tube on which a bore with a radius of 0.1 was measured.
static LitRef<CLitVornic> MakeMeasuredTube(const char* measured, float bore) {
    const LitRef<CLitVornic> core = MakeDocument();
    core->GetSceneManager()->CreateScene();
    const auto part = test::AddSolid(*core, test::MakeTubeCorners(0.3f, bore, 0.4f, 64));
    MeasureBore(*core, measured, part.get());
    return core;
}

// The cases build on each other, since each one overwrites pump.vrk and what was told for the one
// before still counts. 0.12 is told once and not again; 0.14 is told a second time because 0.1,
// which fits the measured radius, came in between. Reordering the rows changes the results.
TEST_F(OpenPlayer, former_sizes_are_told_to_whoever_reads_them) {
    const struct {
        const char* m_measured;
        float m_bore;
        bool m_isTold;
    } cases[] = {{"Bore", 0.1f, false},    {"Bore", 0.12f, true}, {"Bore", 0.12f, false},
                 {"Bore", 0.14f, true},    {"Bore", 0.1f, false}, {"Bore", 0.14f, true},
                 {"New bore", 0.12f, true}};
    for (const auto& [name, bore, isTold] : cases) {
        const LitRef<CLitVornic> core = MakeMeasuredTube(name, bore);
        // Whoever can't save the document reads the numbers all the same.
        core->GetIOManager()->m_record.m_bHasRights = true;
        core->GetIOManager()->m_record.m_nRights = LIT_RIGHTS_DEFAULT & ~LIT_RIGHT_SAVE;
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, m_user.path("pump.vrk"), {}));
        m_prompts.texts.clear();
        Open("pump.vrk");
        EXPECT_EQ(m_prompts.texts.join(u' ').contains(name), isTold) << name << ' ' << bore;
    }

    ASSERT_TRUE(WriteSample(m_user.path("other.vrk")));
    // A link is followed from within the open document, and the path of the view tells when the
    // new one has arrived. The last case of the loop has already told of New bore, so a link to
    // pump.vrk leaves it at that, whereas opening the file after another document tells it again.
    const auto isToldIn = [this](const QString& name, bool byLink) {
        m_prompts.texts.clear();
        if (byLink) {
            GetFrame().GetVornic()->GetLinkManager()->Activate(CLitLink(m_user.path(name)));
            EXPECT_TRUE(
                waitFor([&] { return GetFrame().GetView()->GetPath() == m_user.path(name); }));
        } else {
            Open(name);
        }
        return m_prompts.texts.join(u' ').contains("New bore");
    };
    // Chapters of a handbook.
    EXPECT_FALSE(isToldIn("other.vrk", true));
    EXPECT_FALSE(isToldIn("pump.vrk", true));
    // Somebody else comes after another document.
    EXPECT_FALSE(isToldIn("other.vrk", false));
    EXPECT_TRUE(isToldIn("pump.vrk", false));
}

TEST_F(OpenPlayer, former_sizes_are_told_also_after_somebody_else_was_told_and_has_saved) {
    ASSERT_TRUE(WriteSample(m_user.path("other.vrk")));
    const auto write = [this](const char* name, float bore) {
        ASSERT_TRUE(MakeMeasuredTube("Bore", bore)
                        ->GetIOManager()
                        ->SaveByExtension({}, m_user.path(name), {}));
    };
    const auto isTold = [this](const char* name) {
        // Opening another document in between would make a former size news again, as for a new
        // reader. So where false is expected below, it is due to the save before it.
        Open("other.vrk");
        m_prompts.texts.clear();
        Open(name);
        return m_prompts.texts.join(u' ').contains("Bore");
    };
    write("pump.vrk", 0.12f);
    EXPECT_TRUE(isTold("pump.vrk"));
    EXPECT_TRUE(GetFrame().GetView()->OnFileSave());
    EXPECT_FALSE(isTold("pump.vrk"));
    // Of the next version, somebody else is told first.
    write("next.vrk", 0.14f);
    EXPECT_TRUE(isTold("next.vrk"));
    EXPECT_TRUE(GetFrame().GetView()->OnFileSave());
    // Leaves next.vrk before its file is moved. Its 0.14 was told and saved under the other name,
    // yet pump.vrk has to tell it anew: what was settled for one path doesn't count for another.
    Open("other.vrk");
    ASSERT_TRUE(QFile::remove(m_user.path("pump.vrk")));
    ASSERT_TRUE(QFile::rename(m_user.path("next.vrk"), m_user.path("pump.vrk")));
    EXPECT_TRUE(isTold("pump.vrk"));
    EXPECT_TRUE(GetFrame().GetView()->OnFileSave());
    EXPECT_FALSE(isTold("pump.vrk"));
    // What was settled by saving is remembered in the application's profile and not in the
    // document, so without the profile the same file is news again.
    platform::applicationProfile().remove();
    EXPECT_TRUE(isTold("pump.vrk"));
}

TEST_F(OpenPlayer, former_sizes_are_told_when_the_product_is_loaded_later) {
    const QString product = m_user.path("pump.vrkXml");
    const LitRef<CLitVornic> pump = MakeDocument();
    pump->GetSceneManager()->CreateScene();
    const auto tube = test::AddSolid(*pump, test::MakeTubeCorners(0.3f, 0.1f, 0.4f, 64));
    ASSERT_TRUE(pump->GetIOManager()->SaveByExtension({}, product, {}));
    const LitRef<CLitVornic> book = MakeDocument();
    ASSERT_TRUE(book->GetSceneManager()->InsertProduct(product, nullptr, "Pump", true));
    CLitActor* const part =
        book->GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY).front();
    // At this point the measured 0.1 is the real bore of the tube. The book is saved with a
    // fitting number and becomes out of date through the new version of the product.
    MeasureBore(*book, "Bore", part);
    const auto overall = LitMake<CLitCmdAddDimensions>(*book);
    overall->SetObjects({part});
    book->GetCommandManager()->PushCommand(overall);
    ASSERT_TRUE(book->GetIOManager()->SaveByExtension({}, m_user.path("book.vrkXml"), {}));

    // The new shape is swapped into the existing actor and the helper is taken out again. The
    // product thus keeps the same part, now made with 0.12 for 0.1 and 0.5 for 0.4, so that the
    // measurements in the book still have something to refer to.
    const auto other = test::AddSolid(*pump, test::MakeTubeCorners(0.3f, 0.12f, 0.5f, 64));
    ASSERT_TRUE(CLitSceneManager::SwapMeshGeometry(tube.get(), other.get()));
    pump->GetSceneManager()->GetAssyRoot()->RemoveChild(other.get());
    ASSERT_TRUE(pump->GetIOManager()->SaveByExtension({}, product, {}));
    CLitVornicPreferences& preferences = CLitVornicPreferences::GetInstance();
    // The preferences are one instance for the whole process, so the guard switches loading on
    // again even when an ASSERT leaves the test early.
    const auto restore = qScopeGuard([&] { preferences.SetLoadProduct(true); });
    preferences.SetLoadProduct(false);
    ASSERT_TRUE(WriteSample(m_user.path("other.vrk")));
    const auto getNews = [this] {
        Open("other.vrk");
        m_prompts.texts.clear();
        Open("book.vrkXml");
        EXPECT_FALSE(m_prompts.texts.join(u' ').contains("Bore"));
        CLitVornic& core = *GetFrame().GetVornic();
        EXPECT_TRUE(
            core.GetLoadOnDemandManager()->LoadGroups({core.GetSceneManager()->GetAssyRoot()}));
        bool isLater = false;
        // Lets the event loop run after the groups are loaded, so that texts which come from there
        // are collected before they are read.
        platform::callLater(&GetFrame(), [&isLater] { isLater = true; });
        EXPECT_TRUE(waitFor([&isLater] { return isLater; }));
        return m_prompts.texts.join(u' ');
    };
    const QString news = getNews();
    EXPECT_TRUE(news.contains("Bore") && news.contains("Linear 1")) << qPrintable(news);
    EXPECT_TRUE(GetFrame().GetView()->OnFileSave());
    EXPECT_EQ(getNews(), "");
}

static void Remove(CLitVornic& core, const QString& name) {
    const auto removal = LitMake<CLitCmdChangeActors>(&core);
    for (CLitActor* const part : core.GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY))
        if (part->GetDisplayName() == name) removal->RemoveActor(part);
    core.GetCommandManager()->PushCommand(removal);
}

TEST_F(OpenPlayer, labels_of_parts_that_a_new_version_of_a_product_lacks_are_told_once) {
    const QString product = m_user.path("pump.vrkXml");
    const LitRef<CLitVornic> pump = MakeDocument();
    pump->GetSceneManager()->CreateScene();
    for (const char* const name : {"Base", "Cover", "Screw"}) {
        const auto part = test::AddSolid(*pump, test::MakeCubeCorners());
        part->SetDisplayName(name);
        part->CaptureNeutralSet();
    }
    ASSERT_TRUE(pump->GetIOManager()->SaveByExtension({}, product, {}));

    const LitRef<CLitVornic> book = MakeDocument();
    ASSERT_TRUE(book->GetSceneManager()->InsertProduct(product, nullptr, "Pump", true));
    Surveyor surveyor(*book);
    for (CLitActor* const part :
         LitActorList(book->GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY))) {
        const auto label = LitMake<CLitTextMultiplePoints>(book.get());
        const auto anchor = LitMake<CLitAnchor3D>();
        anchor->m_nId = 0;
        anchor->SetOwner(part);
        label->AddAnchor(anchor.get());
        surveyor.Enter(*label, part->GetDisplayName() + " label");
    }
    ASSERT_TRUE(book->GetIOManager()->SaveByExtension({}, m_user.path("book.vrkXml"), {}));

    // Parts stay removed from one version to the next, so m_told grows: once Screw is gone, the
    // book names the labels of both Cover and Screw, although Cover was told before. Within a
    // version only the first opening tells; the second doesn't, without a save in between.
    const struct {
        const char* m_removed;
        QStringList m_told;
    } versions[] = {{"", {}}, {"Cover", {"Cover"}}, {"Screw", {"Cover", "Screw"}}};
    for (const auto& [removed, told] : versions) {
        SCOPED_TRACE(removed);
        Remove(*pump, removed);
        ASSERT_TRUE(pump->GetIOManager()->SaveByExtension({}, product, {}));
        for (const bool isNew : {true, false}) {
            m_prompts.texts.clear();
            Open("book.vrkXml");
            const QString message = m_prompts.texts.join(u' ');
            for (const char* const name : {"Base", "Cover", "Screw"})
                EXPECT_EQ(message.contains(name + QStringLiteral(" label")),
                          isNew && told.contains(name))
                    << name << " in " << qPrintable(message);
        }
    }

    // Whoever deletes a part here sees its label.
    Remove(*GetFrame().GetVornic(), "Base");
    ASSERT_TRUE(
        GetFrame().GetVornic()->GetIOManager()->SaveByExtension({}, m_user.path("own.vrkXml"), {}));
    m_prompts.texts.clear();
    Open("own.vrkXml");
    EXPECT_FALSE(m_prompts.texts.join(u' ').contains("Base label"));
}

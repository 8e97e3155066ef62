/*
 * Spoils the XML of the showcase document in a way that a seed decides, opens it in one window,
 * acts on it as a user would and saves it. Sort first puts the XML in a fixed order, so that a
 * seed meets the same input in each run. Open then replaces document and viewport, and LookAround
 * draws, clicks, activates a view and moves the time. If a document opened without errors and
 * could be saved, its copy must open without errors too and hold as many actors.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/storage/package/LitVRKPackage.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/navigation/LitNavigator.h"
#include "samples/showcase/Showcase.h"
#include "tests/engine/interaction/SelectingFixture.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/samples/DocumentSpoiler.h"
#include "tests/support/ScriptedPrompts.h"

#include <QFile>

#include <algorithm>

namespace {

/// Shows one document after the other in the same window.
class LongHostileShowcaseTest : public SelectingFixture {
protected:
    LongHostileShowcaseTest() { m_core = MakeDocument(); }

    void SetUp() override {
        SelectingFixture::SetUp();
        Show();
        const LitRef<CLitVornic> showcase = MakeDocument();
        MakeShowcase(*showcase, m_folder.path());
        const QString package = m_folder.filePath("showcase.vrk");
        ASSERT_TRUE(showcase->GetIOManager()->SaveByExtension({}, package, {}));
        // Unpacked, it still has its animation in the same file.
        CLitVRKReader::ResourceMap resources;
        CLitVRKReader::Unpack(package, m_folder.path(), {}, resources);
        QFile file(m_path);
        ASSERT_TRUE(file.open(QFile::ReadOnly));
        m_xml = Sort(file.readAll());
    }

    /// Objects are written in the order of their identifiers, of which some are new each time: a
    /// seed is to do the same in each run.
    static QByteArray Sort(const QByteArray& xml) {
        platform::XmlDocument document;
        document.parse(xml);
        for (const platform::XmlElement& section : document.documentElement()) {
            if (!section.child("CLitViewport")) continue;
            // Held in a vector because the loop below changes the section while going through
            // them. Each copy goes to the end and its original is taken out: b, a becomes b, a'
            // and then a', b'. Objects with equal keys keep their order.
            std::vector<platform::XmlElement> objects(section.begin(), section.end());
            std::ranges::stable_sort(objects, {}, [](const platform::XmlElement& object) {
                return std::pair{object.name(), object.attribute("Name")};
            });
            for (const platform::XmlElement& object : objects) {
                section.appendCopy(object);
                object.remove();
            }
        }
        return document.toUtf8();
    }

    void Open(const QString& path) {
        // The old viewport is told first, while m_core still holds its document; the next line
        // lets go of that.
        m_viewport->OnDestroy();
        m_core = OpenDocument(path);
        m_viewport = m_window.m_viewport = LitMake<CLitViewport>();
        m_viewport->SetRenderWindow(&m_window);
        GetManager().AddViewport(m_viewport.get());
        m_viewport->OnSize(WIDTH, HEIGHT);
        m_viewport->OnPaint();
    }

    /// But for the compass, which each viewport has.
    static std::ptrdiff_t CountActors(CLitVornic& core) {
        LitActorList actors;
        core.GetSceneManager()->GetAllActors(actors);
        return std::ranges::count_if(
            actors, [](const CLitActor* actor) { return !(actor->GetKinds() & LIT_KIND_COMPASS); });
    }

    /// What a user does first.
    void LookAround(std::mt19937& random) {
        const auto click = [&] {
            // Braces evaluate from left to right, so x is drawn before y and a seed gives the same
            // point.
            Click({int(random() % WIDTH), int(random() % HEIGHT)});
            runEvents(1);
        };
        m_viewport->RedrawNow();
        m_viewport->GetNavigator()->ZoomAllNoAbort();
        m_viewport->RedrawNow();
        click();
        std::vector<CLitView*> views;
        GetManager().CollectUserViews(views);
        if (!views.empty())
            CLitUICommands(m_viewport.get(), m_core.get())
                .ActivateView(*views[random() % views.size()]);
        m_viewport->RedrawNow();
        click();
        m_core->GetKeyframer()->SetTimePos(float(random() % 100), nullptr, true);
        GetSelections().SelectAll();
        m_viewport->RedrawNow();
        click();
    }

    QTemporaryDir m_folder;
    // Must stay below m_folder, as members are initialised in the order of their declaration.
    const QString m_path = m_folder.filePath("product.vrkXml");
    QByteArray m_xml;
};

} // namespace

TEST_F(LongHostileShowcaseTest, is_opened_drawn_picked_at_and_saved) {
    // An unset variable reads as 0, so by default seeds 0 to 299 run; LIT_SEED=42 with
    // LIT_DOCUMENTS=1 repeats just seed 42.
    const int wanted = qEnvironmentVariableIntValue("LIT_DOCUMENTS");
    const int first = qEnvironmentVariableIntValue("LIT_SEED");
    for (int seed = first; seed < first + (wanted ? wanted : 300); ++seed) {
        // The last one is at fault when the program ends here.
        std::fprintf(stderr, "document %d\n", seed);
        SCOPED_TRACE(seed);
        {
            // The block closes the file, and so writes out its buffer, before Open reads it.
            QFile file(m_path);
            ASSERT_TRUE(file.open(QFile::WriteOnly));
            file.write(DocumentSpoiler(unsigned(seed)).Spoil(m_xml));
        }
        ScriptedPrompts user;
        Open(m_path);
        const bool wasIncomplete = m_core->GetErrorManager()->GetErrors().size();
        GetManager().SetCameraSmoothTime(0); // at once
        // The pictures of all views and markers take longer than all the rest.
        const bool hasPictures = seed % 4;
        // Marked as done for seeds that 4 doesn't divide; seeds 0, 4, 8 and so on have their
        // pictures made.
        GetManager().m_bThumbnailsValid = hasPictures;
        m_core->GetKeyframer()->SetThumbnailsDone(hasPictures);
        std::mt19937 random{unsigned(seed)};
        LookAround(random);

        const QString copy = m_folder.filePath("copy.vrk");
        const bool isSaved = m_core->GetIOManager()->SaveByExtension({}, copy, {});
        // A save may fail, but not silently: the prompts must have recorded a text.
        EXPECT_TRUE(isSaved || !user.texts.isEmpty()) << ErrorsOf(*m_core);
        // Errors at opening were noted before LookAround; a document that had some needs only to
        // get through the steps above, without a comparison of its copy.
        if (!isSaved || wasIncomplete) continue;
        const LitRef<CLitVornic> again = OpenDocument(copy);
        EXPECT_EQ(ErrorsOf(*again), "");
        EXPECT_EQ(CountActors(*again), CountActors(*m_core));
    }
}

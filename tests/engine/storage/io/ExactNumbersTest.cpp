/*
 * Checks that numbers survive saving and opening unchanged. A hundred parts get random corners,
 * placements and shininess; the properties go in through one command, pushed once the parts have
 * been taken into the document. The document is then written once per file format and opened
 * again, and the parts of the two documents are compared pairwise by their order. The comparisons
 * are exact, so a writer that rounds even the last digit fails.
 */
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "Fennix/property/LitPropNumerical.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/engine/storage/SameDocument.h"

#include <random>

namespace {

/// Numbers of every size that a model has.
class AnyNumbers {
public:
    // The source keeps its default seed, so a run draws the same numbers as the last one and a
    // failure can be repeated.
    float Next(float most) { return std::uniform_real_distribution<float>(-most, most)(m_source); }
    sglVec3f NextPoint(float most) { return {Next(most), Next(most), Next(most)}; }
    /// Turned in any way and up to 100 m away; every other one is a little larger than life.
    CLitLocation NextPlace() {
        CLitFrame frame;
        frame.RotateAround({}, NextPoint(1).normalized(), Next(3));
        if (Next(1) > 0) {
            sglMatrixf matrix;
            for (int axis = 0; axis < 3; ++axis)
                matrix.setColumn(axis, frame.GetMatrix().column(axis) * 1.00003f);
            frame.SetMatrix(matrix);
        }
        // SetMatrix above replaces the whole matrix, and only its three axis columns were filled
        // from the frame, so the translation has to come last.
        frame.Translate(NextPoint(1e5f));
        CLitLocation place;
        place.SetFrame(frame, false);
        return place;
    }

private:
    std::mt19937 m_source;
};

template <class Property, class T>
LitRef<CLitProperty> Make(QStringView name, const T& value) {
    const auto property = LitMake<Property>(name);
    property->SetValue(value);
    return property;
}

std::vector<sglVec3f> CornersOf(const CLitActor& part) {
    return same::ListCorners(dynamic_cast<const sglGeoSet&>(*part.GetDrawables().at(0)));
}

} // namespace

TEST(ExactNumbersTest, what_is_saved_reads_back_equal) {
    constexpr int PARTS = 100;
    const LitRef<CLitVornic> core = MakeDocument();
    core->GetSceneManager()->CreateScene();
    AnyNumbers any;
    const auto edit = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
    for (int i = 0; i < PARTS; ++i) {
        const LitRef<CLitActorMesh> part =
            AddPart(*core, *core->GetSceneManager()->GetAssyRoot(), QString::number(i), "Part", 1);
        const auto geode = sglMake<sglGeode>();
        // One triangle mixes corners in the thousands, around one and in the hundredths, so a
        // format with a fixed number of decimals would lose the small ones.
        geode->addGeometry(
            test::MakeTriangles({any.NextPoint(6e3f), any.NextPoint(1), any.NextPoint(1e-2f)})
                .get());
        geode->setUserData(sglMake<CLitUserData>().get());
        part->SetGeode(geode.get());
        // The shininess lies between 0 and 100: a draw of -20 gives 30.
        const LitRef<CLitProperty> values[] = {
            Make<CLitPropLocation>(u"Actor.Location", any.NextPlace()),
            Make<CLitPropNumerical<float>>(u"Actor.Shininess", any.Next(50) + 50)};
        for (const LitRef<CLitProperty>& value : values) {
            part->AddNeutralProperty(value->GetID());
            edit->GetMap().SetProperty(part.get(), value);
        }
    }
    TakeInEverything(*core);
    core->GetCommandManager()->PushCommand(edit);
    core->GetSceneManager()->GetSceneRoot();

    const QTemporaryDir folder;
    for (const char* const name : {"a.vrk", "a.vrkXml", "a.vrkProj"}) {
        SCOPED_TRACE(name);
        const QString path = folder.filePath(name);
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, path, {}));
        const LitRef<CLitVornic> opened = OpenDocument(path);
        for (int i = 0; i < PARTS; ++i) {
            // Part i stands at i + 1, because the list has one node ahead of the parts.
            CLitActor* const part = same::ListNodes(*core)[i + 1]->AsActor();
            CLitActor* const twin = same::ListNodes(*opened)[i + 1]->AsActor();
            EXPECT_EQ(part->GetWorldFrame().GetMatrix(), twin->GetWorldFrame().GetMatrix());
            EXPECT_EQ(CornersOf(*part), CornersOf(*twin));
            for (const QStringView key : {u"Actor.Location", u"Actor.Shininess"})
                EXPECT_TRUE(part->GetNeutralSet()->FindProperty(IdOf(key))->IsEqual(
                    twin->GetNeutralSet()->FindProperty(IdOf(key))));
        }
    }
}

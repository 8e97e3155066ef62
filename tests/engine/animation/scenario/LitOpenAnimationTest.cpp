/*
 * Checks what a document keeps when LitOpenAnimation replaces its animation: edits of the user
 * stay, what the former animation has set goes, and the present time is held within the new
 * length. Open writes the given moves to a file and loads it into the fixture's document, so each
 * further call in a test replaces the animation before it. Change plays the part of the user in
 * between.
 */
#include "engine/animation/scenario/LitOpenAnimation.h"

#include "engine/geometry/math/LitPropFrame.h"
#include "tests/engine/animation/scenario/ScenarioFiles.h"
#include "tests/engine/scene/drawn/EditedDocument.h"

#include <QFile>

using namespace edited;

namespace {

class LitOpenAnimationTest : public testing::Test {
protected:
    using Keys = std::vector<std::pair<int, float>>;

    CLitVornic& GetCore() { return *m_document.m_core; }
    // A failing ASSERT leaves only this method, so the test itself goes on.
    void Open(const QByteArray& objects) {
        const QString path = m_folder.filePath("other.vrkSce");
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(scenario::File({}, objects));
        file.close();
        EXPECT_TRUE(LitOpenAnimation(GetCore(), path));
        GetCore().GetSceneManager()->GetSceneRoot();
    }
    static LitRef<CLitProperty> MakePlace(float x) {
        CLitLocation place;
        place.SetFrame(Document::MakeFrame({x, 0, 0}, 0, 1), false);
        return Make<CLitPropLocation>(u"Actor.Location", place);
    }
    static float GetPlace(const CLitKAssyGroup& part) { return part.GetWorldFrame().GetOrigin().x; }
    // Text lets a failing comparison print readable values. The object must have the property,
    // since the pointer is not tested.
    static std::string GetText(const CLitModifiable& object, const CLitProperty& like) {
        return ToText(*object.GetPropertyById(like.GetNameID())).toStdString();
    }

    QTemporaryDir m_folder;
    Document m_document;
};

} // namespace

TEST_F(LitOpenAnimationTest, WhatDoesNotMoveStaysAsItsUserHasMadeIt) {
    CLitActor &bolt = *m_document.m_bolt, &lamp = *m_document.m_lamp;
    const auto color = Make<CLitPropColor>(u"Actor.Color", BLUE);
    const auto alpha = Make<CLitPropUChar>(u"Actor.Alpha", std::uint8_t(100));
    const auto background = Make<CLitPropColor>(u"Viewport.Bk.Color", BLUE);
    m_document.Change({&bolt, &lamp}, {color, alpha, MakePlace(4)});
    m_document.Change(*m_document.m_viewport, background);
    for (const int length : {50, 20}) {
        SCOPED_TRACE(length);
        Open(scenario::Moves("Group.Lamp", {{0, 0}, {length, 10}}));
        // The new animation moves the lamp, so its place follows the track from 0 and not the
        // user's 4. The bolt has no track there and keeps its 4.
        EXPECT_EQ(GetPlace(lamp), 0);
        for (const float time : {length, 0}) {
            GetCore().GetKeyframer()->SetTimePos(time, nullptr, true);
            for (const CLitActor* const part : {&bolt, &lamp}) {
                EXPECT_EQ(GetText(*part, *color), ToText(*color).toStdString());
                EXPECT_EQ(GetText(*part, *alpha), ToText(*alpha).toStdString());
            }
            EXPECT_EQ(GetPlace(bolt), 4);
            EXPECT_EQ(GetText(*m_document.m_viewport, *background),
                      ToText(*background).toStdString());
        }
    }
}

TEST_F(LitOpenAnimationTest, WhatAnAnimationHasBroughtGoesWithIt) {
    CLitActor &bolt = *m_document.m_bolt, &twin = *m_document.m_twin;
    Open(scenario::Moves("Group.Bolt", {{0, 3}}) + scenario::Moves("Group.Twin", {{0, 3}}));
    EXPECT_EQ(GetPlace(twin), 3);
    m_document.Change(bolt, MakePlace(4));
    Open(scenario::Moves("Group.Lamp", {{0, 0}, {50, 10}}));
    // Both parts stood at 3 through the animation. The twin falls back to 0, while the later edit
    // of the bolt outlives it.
    EXPECT_EQ(GetPlace(twin), 0);
    EXPECT_EQ(GetPlace(bolt), 4);
}

TEST_F(LitOpenAnimationTest, EditsAreKeptWithinTheNewAnimation) {
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    Open(scenario::Moves("Group.Lamp", {{0, 0}, {250, 10}}));
    for (const auto& [before, after] : {std::pair(250, 100), std::pair(40, 40)}) {
        // From 250 the time is pulled back to the new end, so the edit lands at 100, while 40 lies
        // within and stays. In the second round the bolt's key at 100 from the first must be gone,
        // or 40 would not be its last.
        keyframer.SetTimePos(float(before), nullptr, true);
        Open(scenario::Moves("Group.Lamp", {{0, 0}, {100, 10}}));
        m_document.Change(*m_document.m_bolt, MakePlace(4));
        EXPECT_EQ(m_document.m_bolt->GetLastKeyTime(), after);
        EXPECT_EQ(keyframer.GetLastKeyTime(), 100);
    }
}

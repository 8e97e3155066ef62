/*
 * Checks what an actor does with its link and its pulse, including a pulse driven by keyframes.
 * Links run through the document's link manager, which NotedLinks replaces to record calls. Pulses
 * are read back from the document's selection manager, where the blinking actors share one period.
 * The helpers SetLink and SetPulse act on whatever m_part holds at the time, so a test can switch
 * parts by replacing it.
 */
#include "tests/engine/scene/ActorFixture.h"

#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/views/LitLinkManager.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/values/LitLink.h"

#include <QFile>
#include <QTemporaryDir>

#include <set>
#include <utility>

/// Notes what it is asked to do.
class NotedLinks : public CLitLinkManager {
public:
    // Records the link and opens nothing.
    void Activate(const CLitLink& link) override { m_followed += link.m_strValue; }
    CLitLink ResolveLink(const CLitLink& link) const override {
        // One known view gets another address, which shows that the resolved link is stored;
        // others come back unchanged.
        return link.m_strValue == u"view://Front" ? CLitLink(QStringLiteral("view://17")) : link;
    }
    void Add(CLitActor* actor) override { m_linked.insert(actor); }
    void Remove(CLitActor* actor) override { m_linked.erase(actor); }

    QStringList m_followed;
    std::set<CLitActor*> m_linked;
};

namespace {

class LitActorLinkTest : public ActorFixture {
protected:
    void SetLink(const QString& text) {
        const auto property = LitMake<CLitProp<CLitLink>>(u"Link");
        property->SetValue(CLitLink(text));
        m_part->SetLinkProperty(property.get());
    }
    void SetPulse(std::uint32_t mode) {
        const auto property = LitMake<CLitPropEnum>(u"Actor.Pulse");
        property->SetValue(mode);
        m_part->SetPulse(property.get());
    }
    LitPulsingActors& GetPulsing() { return m_core->GetSelectionManager()->GetPulsingActors(); }

    LitRef<PlainPart> m_part = MakePart(MakeGeode({MakeTriangle()}));
};

TEST_F(LitActorLinkTest, LinksAreResolvedAndFollowed) {
    // A part without a link has nothing to follow, even before a link manager is set.
    EXPECT_FALSE(m_part->FollowLink());
    const auto links = LitMake<NotedLinks>();
    // Has to be in place before the first SetLink, as the link is resolved when it is set.
    m_core->SetManager<CLitLinkManager>(links);
    const QTemporaryDir folder;
    const QString manual = folder.filePath(QStringLiteral("manual.txt"));
    // Copying /dev/null makes an empty file. That it exists is enough.
    ASSERT_TRUE(QFile::copy(QStringLiteral("/dev/null"), manual));
    // Gives the document a folder, in which lost files are looked for by name.
    // "C:\Texts\Manual.txt" finds manual.txt there, so the old folder and the case of letters
    // don't matter.
    m_core->SetDocumentPath(folder.filePath(QStringLiteral("a.vrk")));
    const std::pair<QString, QString> cases[] = {
        {"view://Front", "view://17"},
        {"C:\\Texts\\Manual.txt", manual},
        {"file://far/manual.txt", manual},
        // A file of the same name lies beside the document.
        {"https://example.org/manual.txt", "https://example.org/manual.txt"},
        {"marker://manual.txt", "marker://manual.txt"}};
    for (const auto& [link, stored] : cases) {
        SetLink(link);
        EXPECT_EQ(m_part->GetLink().m_strValue, stored);
        EXPECT_TRUE(m_part->FollowLink());
        EXPECT_EQ(links->m_followed.back(), stored);
    }
    // Entered by hand so that the removal by the empty link below can be seen.
    links->Add(m_part.get());
    SetLink(QString());
    EXPECT_TRUE(links->m_linked.empty());
    EXPECT_FALSE(m_part->FollowLink());
}

TEST_F(LitActorLinkTest, AllBlinkAsTheLastOneDoes) {
    SetPulse(1);
    EXPECT_EQ(GetPulsing().GetPeriod(), 200);
    // The new part is made first, then takes the place of the old one, which lives on in first.
    // The next SetPulse thus reaches the second part while the first still blinks.
    const LitRef<PlainPart> first = std::exchange(m_part, MakePart(MakeGeode({MakeTriangle()})));
    SetPulse(3);
    EXPECT_EQ(GetPulsing().GetActors().size(), 2u);
    // Mode 1 gave 200 and mode 3 gives 800, now for both parts.
    EXPECT_EQ(GetPulsing().GetPeriod(), 800);
    // Both parts must be switched off, one after the other, before the period falls to 0.
    SetPulse(0);
    m_part = first;
    SetPulse(0);
    EXPECT_EQ(GetPulsing().GetPeriod(), 0);
}

// The keys say mode 0 at time 0 and mode 2 at time 40.
TEST_F(LitActorLinkTest, AnAnimatedPulseBlinksWhereItHasAKey) {
    const auto keys = LitMake<CLitKeyMap>();
    for (const int time : {0, 40}) {
        const auto value = LitMake<CLitPropEnum>(u"Actor.Pulse");
        value->SetValue(time ? 2 : 0);
        keys->AddKey(LitMake<CLitKey>(time, value));
    }
    const auto track = LitMake<CLitTrack>();
    track->SetModifier(m_part->MakePulseModifier());
    track->SetKeyMap(keys);
    CLitKKeyframer* const keyframer = m_core->GetKeyframer();
    keyframer->AddTracks({track});
    keyframer->SetTimePos(50, keyframer, true);
    // Past the last key the mode keeps its value of 2, but the part doesn't blink. Mode and
    // blinking are therefore checked apart.
    EXPECT_EQ(m_part->GetPulseMode(), 2);
    EXPECT_EQ(GetPulsing().GetPeriod(), 0);
    // From behind as from before.
    for (const float from : {50.0f, 0.0f}) {
        keyframer->SetTimePos(from, keyframer, true);
        EXPECT_EQ(GetPulsing().GetPeriod(), 0);
        keyframer->SetTimePos(40, keyframer, true);
        // Exactly on the key, mode 2 blinks with a period of 400, whether time came back from 50
        // or on from 0.
        EXPECT_EQ(GetPulsing().GetPeriod(), 400);
    }
}

// The keys lie at 40 and 100, so the times tried are one on a key and one between two keys.
// Starting must not move the time in either case.
TEST_F(LitActorLinkTest, PlaybackGoesOnWhereItWasAfterALookAtAViewBehindAnAnimatedPulse) {
    const auto part = MakePart<CLitActorMesh>(MakeGeode({MakeTriangle()}));
    part->CaptureNeutralSet();
    CLitKKeyframer* const keyframer = m_core->GetKeyframer();
    const auto pulse = LitMake<CLitPropEnum>(u"Actor.Pulse");
    pulse->SetValue(2);
    const auto track = LitMake<CLitTrack>(part->MakePulseModifier());
    track->SetKeyMap(LitMake<CLitKeyMap>());
    for (const int time : {40, 100})
        track->GetKeyMap()->AddKeyValue(time, pulse);
    keyframer->AddTrack(track);
    for (const float time : {40.0f, 60.0f}) {
        keyframer->SetTimePos(time, keyframer, true);
        keyframer->TouchObject(part.get());
        keyframer->Start();
        EXPECT_TRUE(keyframer->IsRunning());
        EXPECT_EQ(keyframer->GetTime(), time);
        // Ends playback so that the next round starts from a keyframer at rest.
        keyframer->Finish();
    }
}

} // namespace

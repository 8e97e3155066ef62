/*
 * Checks how an anchor property goes to XML and back, finds the object it is attached to, counts
 * references and is interpolated between keys. The fixture builds a small tree, root over pump
 * over bolt, with a note that owns what is read. Write and Read share one element: Write fills it
 * and Read changes only its AttachId, so a test has to write before it can read. The interpolation
 * tests put properties straight into a key map.
 */
#include "engine/scene/anchors/LitPropAnchor.h"

#include "engine/animation/LitKeyMap.h"
#include "engine/geometry/math/LitFrameForm.h"
#include "engine/scene/anchors/LitInterpolAnchor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "platform/Xml.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

// Owns the properties that are read and remembers the object it was told to follow. The pointer is
// only compared and holds no reference.
struct Annotation : CLitKAssyGroup {
    Annotation() : CLitKAssyGroup(nullptr) {}
    std::uint32_t GetKinds() const override { return m_nKinds; }
    void FollowAnchorOwner(CLitKAssyGroup& owner) override { m_pFollowed = &owner; }
    std::uint32_t m_nKinds = 0;
    CLitKAssyGroup* m_pFollowed = nullptr;
};

class LitPropAnchorTest : public ::testing::Test {
protected:
    LitPropAnchorTest() {
        m_server->PushRoot(m_root.get());
        m_pump = Add(*m_root, "Pump");
        m_bolt = Add(*m_pump, "Bolt");
        m_root->AddChild(m_note.get());
        m_context.m_pServer = m_server.get();
        m_context.m_pOwner = m_note.get();
    }
    static LitRef<CLitKAssyGroup> Add(CLitAssyGroup& parent, const QString& name) {
        const auto group = LitMake<CLitKAssyGroup>(nullptr);
        group->SetName(name);
        parent.AddChild(group.get());
        return group;
    }
    static LitRef<CLitPropAnchor> MakeProperty(CLitModifiable* owner, const sglVec3f& origin = {}) {
        CLitAnchor3D anchor;
        // The id makes the element name: 3 is written as Anchor.3, which Write and Read look for.
        anchor.m_nId = 3;
        anchor.SetOwner(owner);
        anchor.SetOrigin(origin);
        return LitMake<CLitPropAnchor>(anchor);
    }
    platform::XmlElement Write(const CLitPropAnchor& property) {
        // A new element for each call keeps earlier results out. The child that comes back is
        // false when the property wrote nothing.
        m_element = m_document.root().appendElement("Neutral");
        property.WriteXml(m_element);
        return m_element.child("Anchor.3");
    }
    LitRef<CLitPropAnchor> Read(const char* attachId) {
        // Changes the element of the last Write in place. A failed read gives null, but an object
        // that isn't found is no failure: it gives a property without an owner.
        m_element.child("Anchor.3").setAttribute("AttachId", attachId);
        auto property = LitMake<CLitPropAnchor>(u"Anchor.3");
        return property->ReadXml(m_element, m_context) ? property : nullptr;
    }

    const LitRef<CLitObjGlobalServer> m_server = LitMake<CLitObjGlobalServer>();
    const LitRef<CLitKAssyRoot> m_root = LitMake<CLitKAssyRoot>(nullptr);
    const LitRef<Annotation> m_note = LitMake<Annotation>();
    LitRef<CLitKAssyGroup> m_pump, m_bolt;
    platform::XmlDocument m_document;
    platform::XmlElement m_element;
    CLitPropertyContext m_context;
};

TEST_F(LitPropAnchorTest, IsWrittenWithTheObjectItIsAttachedTo) {
    const auto property = MakeProperty(m_bolt.get(), {1, 2, 3});
    const platform::XmlElement element = Write(*property);
    EXPECT_EQ(element.attribute("AnchorId"), u"3");
    EXPECT_EQ(element.attribute("AttachId"), u"Pump.Bolt");
    EXPECT_EQ(element.attribute("DragAble"), u"0");
    EXPECT_TRUE(element.child("Frame"));
    EXPECT_FALSE(element.child("GlobalFrame"));

    auto copy = LitMake<CLitPropAnchor>(u"Anchor.3");
    ASSERT_TRUE(copy->ReadXml(m_element, m_context));
    EXPECT_EQ(copy->GetValue().GetOwner(), m_bolt.get());
    EXPECT_EQ(copy->GetValue().GetOrigin(), (sglVec3f{1, 2, 3}));
    EXPECT_EQ(m_note->m_pFollowed, m_bolt.get());
    EXPECT_FALSE(copy->ReadXml(m_element, {})) << "nobody finds the object";

    // A static switch that stays on for later tests unless it is put back below. The check above
    // for no GlobalFrame counts on it being off.
    CLitPropAnchor::s_bWriteGlobalFrame = true;
    CLitFrame place, written;
    place.SetOrigin({5, 0, 0});
    // Pump and bolt each stand 5 along x from their parent, which puts the bolt at 10 in the
    // world. The anchor's own origin (1, 2, 3) is left out, or the frame would stand at (11, 2,
    // 3).
    m_pump->SetLocalFrame(place);
    m_bolt->SetLocalFrame(place);
    ReadXmlFrame(Write(*property).child("GlobalFrame"), written);
    EXPECT_EQ(written.GetOrigin(), (sglVec3f{10, 0, 0}));
    CLitPropAnchor::s_bWriteGlobalFrame = false;

    CLitAnchor3D unsaved = property->GetValue();
    unsaved.m_bSaved = false;
    property->SetValue(unsaved);
    EXPECT_FALSE(property->ShouldSave());
    EXPECT_FALSE(Write(*property));
}

TEST_F(LitPropAnchorTest, FindsItsOwnerOrWaitsForIt) {
    Write(*MakeProperty(nullptr));
    CLitLoadContext load;
    // A path counts as a whole: Engine names nothing in the tree, so the last case finds no bolt
    // although the rest fits.
    const struct {
        const char* attachId;
        CLitDraw* owner;
    } cases[] = {
        {"", nullptr},
        {"Pump", m_pump.get()},
        {"Bolt", m_bolt.get()}, // a name alone is found at any depth
        {"Engine.Pump.Bolt", nullptr},
    };
    m_server->SetResolutionForced(true);
    for (const auto& test : cases) {
        m_context.m_pLoad = &load;
        const auto property = Read(test.attachId);
        ASSERT_TRUE(property) << test.attachId;
        EXPECT_EQ(property->GetValue().GetOwner(), test.owner) << test.attachId;
    }

    // The prefix goes before the identifier that is read, so Gasket.Left becomes Pump.Gasket.Left.
    // Until such an object exists, the property keeps that path and writes it.
    load.m_identifierPrefix = QStringLiteral("Pump");
    const auto waiting = Read("Gasket.Left");
    EXPECT_EQ(waiting->GetValue().GetOwner(), nullptr);
    EXPECT_EQ(Write(*waiting).attribute("AttachId"), u"Pump.Gasket.Left");
    const auto left = Add(*Add(*m_pump, "Gasket"), "Left");
    EXPECT_EQ(waiting->GetValue().GetOwner(), left.get());
}

TEST_F(LitPropAnchorTest, KeepsNoObjectThatHoldsIt) {
    m_note->SetName("Note");
    Write(*MakeProperty(nullptr));
    // Adding 0 returns the count and leaves it as it is. It is taken after the Write, so that only
    // the reads below can change it.
    const std::int32_t references = m_note->AddRef(0), boltReferences = m_bolt->AddRef(0);
    auto property = Read("Note");
    EXPECT_EQ(property->GetValue().GetOwner(), m_note.get());
    // The note holds the property, and a counted reference back would keep both alive for good.
    EXPECT_EQ(m_note->AddRef(0), references);
    property = Read("Pump.Bolt");
    EXPECT_EQ(m_bolt->AddRef(0), boltReferences + 1) << "others are kept";
}

TEST_F(LitPropAnchorTest, GoesFromKeyToKeyThroughTheWorld) {
    CLitFrame turned;
    turned.SetMatrix(sglMatrixf::translation({10, 0, 0}) *
                     MatrixFromAxisAngle({0, 0, 1}, std::numbers::pi / 2));
    m_pump->SetWorldFrame(turned);
    m_bolt->SetWorldFrame(CLitFrame());
    // In the world: (10, 0, 0), then (0, 4, 0).
    const auto keys = LitMake<CLitKeyMap>();
    keys->AddKeyValue(0, MakeProperty(m_pump.get()));
    keys->AddKeyValue(10, MakeProperty(m_bolt.get(), {0, 4, 0}));
    for (const int type : {LIT_INTERPOLATE_LINEAR, LIT_INTERPOLATE_BEZIER, LIT_INTERPOLATE_CUBIC}) {
        const LitRef<CLitInterpolator> interpolator(keys->GetValueAt(0)->CreateInterpolator(type));
        EXPECT_EQ(interpolator->GetType(), type);
        interpolator->SetKeyMap(keys);
        const LitRef<CLitProperty> value = interpolator->Interpolate(5);
        const auto* const between = dynamic_cast<CLitPropAnchor*>(value.get());
        ASSERT_TRUE(between);
        // The result belongs to the owner of the first key, but lies halfway in the world: (10, 0,
        // 0) and (0, 4, 0) give (5, 2, 0). Mixing the local origins would give (0, 2, 0) on the
        // pump, which its quarter turn puts at (8, 0, 0).
        EXPECT_EQ(between->GetValue().GetOwner(), m_pump.get());
        EXPECT_TRUE(between->GetValue().GetWorldFrame().GetOrigin().equals({5, 2, 0}, 1e-4))
            << between->GetValue().GetWorldFrame().GetOrigin();
    }
}

TEST_F(LitPropAnchorTest, GoesAlongWithThePlaceOfAMissingPart) {
    const auto keys = LitMake<CLitKeyMap>();
    for (const std::int32_t time : {0, 10}) {
        const auto place = LitMake<CLitFrame>();
        place->SetOrigin({float(time), 0, 0});
        CLitAnchor3D anchor;
        // Nothing in the tree is called Gone, so the place given with the handle serves as the
        // owner's frame. It moves from x = 0 to x = 10 while the origin on it stays.
        anchor.SetOwnerHandle(m_server->GetHandle("Gone"), place);
        anchor.SetOrigin({0, 4, 0});
        keys->AddKeyValue(time, LitMake<CLitPropAnchor>(anchor));
    }
    for (const int type : {LIT_INTERPOLATE_LINEAR, LIT_INTERPOLATE_BEZIER, LIT_INTERPOLATE_CUBIC}) {
        SCOPED_TRACE(type);
        const LitRef<CLitInterpolator> interpolator(keys->GetValueAt(0)->CreateInterpolator(type));
        interpolator->SetKeyMap(keys);
        const LitRef<CLitProperty> value = interpolator->Interpolate(5);
        // The reference points into value, which has to live as long. Halfway, the place is at (5,
        // 0, 0) and the anchor on it at (5, 4, 0).
        const CLitAnchor3D& between = dynamic_cast<CLitPropAnchor&>(*value).GetValue();
        EXPECT_TRUE(between.FindOwnerFrame()->GetOrigin().equals({5, 0, 0}, 1e-4));
        EXPECT_TRUE(between.GetWorldFrame().GetOrigin().equals({5, 4, 0}, 1e-4));
    }
}

} // namespace

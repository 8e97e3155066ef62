/*
 * Checks how an object's properties are kept, animated, copied and stored, using a small Lamp
 * whose values are reached through modifiers. A modifier pairs a property holding the present
 * value with the setter that takes a new one. Beside the live value an object can keep a neutral
 * one, its value at rest, which comes back when a track is removed. The later tests write these
 * neutral values and tracks to XML, read them back, also from damaged or old input, and finish
 * with handles that must notice when their object dies.
 */
#include "engine/scene/tree/LitModifiable.h"
#include "engine/animation/LitKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/group/LitHandleT.h"
#include "engine/storage/io/LitSaveContext.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"

#include <gtest/gtest.h>

namespace {

using Power = CLitPropNumerical<float>;

std::int32_t Id(QStringView name) { return CLitPropIDServer::Instance().GetID(name); }

class Lamp : public CLitModifiable {
public:
    // The copy begins with the defaults of a new Lamp and gets the rest through CopyFrom. A secret
    // of 5 in the source therefore stays 1 in the copy, which a plain copy of the members would
    // not show. The caller takes over the new object.
    Lamp* Clone() const override {
        auto* const copy = new Lamp;
        copy->CopyFrom(*this);
        return copy;
    }
    // The properties are made anew at each call and hold the values of that moment. Changing one
    // of them doesn't touch the lamp until its modifier is applied and calls the setter.
    void GetModifiers(CLitModifierList& list, bool) override {
        const auto power = LitMake<Power>(u"Lamp.Power");
        power->SetValue(m_fPower);
        list.push_back(LitBind<&Lamp::SetPower>(this, power));
        const auto secret = LitMake<Power>(u"Lamp.Secret");
        secret->SetValue(m_fSecret);
        // Keeps the value out of both files and copies, and the tests use it to tell saved
        // properties from unsaved ones.
        secret->SetSave(false);
        list.push_back(LitBind<&Lamp::SetSecret>(this, secret));
        const auto location = LitMake<CLitPropLocation>(u"Actor.Location");
        location->SetValue(m_location);
        list.push_back(LitBind<&Lamp::SetLocation>(this, location));
        // Without this FindModifier would not find meta properties, since they are not among the
        // fixed ones above.
        AppendMetaPropertyModifiers(list);
    }
    // The context may be null, which writes neutral values and tracks alike. Tests compare the
    // text, so the order of the two sections matters.
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override {
        const platform::XmlElement element = XmlAppendElement(parent, "Lamp");
        SaveNeutral(element, context);
        SaveTracks(element, context, true);
    }
    void SetPower(Power* property) { m_fPower = property->GetValue(); }
    void SetSecret(Power* property) { m_fSecret = property->GetValue(); }
    void SetLocation(CLitPropLocation* property) { m_location = property->GetValue(); }

    // The tests count on these defaults: 60 is the value at rest and 1 means that no secret was
    // copied.
    float m_fPower = 60;
    float m_fSecret = 1;
    CLitLocation m_location;
};

// The track is made from the lamp's own modifier but isn't attached; that takes SetTrack. An empty
// list gives a track without keys.
LitRef<CLitTrack> MakeTrack(Lamp& lamp, std::initializer_list<std::pair<int, float>> keys) {
    const auto track = LitMake<CLitTrack>(lamp.FindModifier(Id(u"Lamp.Power"), true));
    const auto map = LitMake<CLitKeyMap>();
    for (const auto& [time, power] : keys) {
        const auto value = LitMake<Power>(u"Lamp.Power");
        value->SetValue(power);
        map->AddKeyValue(time, value);
    }
    track->SetKeyMap(map);
    return track;
}

LitRef<CLitPropString> MakeMeta(const QString& name, const QString& text) {
    const auto property = LitMake<CLitPropString>(name);
    property->SetValue(text);
    return property;
}

// Gives -1 both when there is no neutral value and when it has another type, as dynamic_cast turns
// either into null.
float NeutralPower(const CLitModifiable& object) {
    const auto* value = dynamic_cast<Power*>(object.GetNeutralProperty(Id(u"Lamp.Power")));
    return value ? value->GetValue() : -1;
}

} // namespace

TEST(LitModifiable, a_track_keeps_the_value_of_rest_and_gives_it_back) {
    const auto lamp = LitMake<Lamp>();
    EXPECT_EQ(lamp->GetFirstKeyTime(), 0);
    const auto track = MakeTrack(*lamp, {{10, 100}, {20, 200}});
    // Attaching the track stores the present power, 60, as the neutral value. The animation may
    // then overwrite the live value without losing it.
    lamp->SetTrack(track);
    EXPECT_EQ(NeutralPower(*lamp), 60);
    lamp->ApplyTime(20);
    EXPECT_EQ(lamp->m_fPower, 200);
    // Both times are the same, so nothing is evaluated and the 200 from time 20 stays.
    lamp->ApplyTimeChange(5, 5);
    EXPECT_EQ(lamp->m_fPower, 200);
    EXPECT_EQ(lamp->GetFirstKeyTime(), 10);
    EXPECT_EQ(lamp->GetLastKeyTime(), 20);

    // A different track for the same property is not the one attached, so it is refused and the
    // real one stays. Removing by the property's ID then works once and sets the power back to 60.
    EXPECT_FALSE(lamp->RemoveTrackObject(MakeTrack(*lamp, {}).get(), true));
    EXPECT_TRUE(lamp->RemoveTrack(Id(u"Lamp.Power"), true));
    EXPECT_EQ(lamp->m_fPower, 60);
    EXPECT_FALSE(lamp->RemoveTrack(Id(u"Lamp.Power"), true));
}

TEST(LitModifiable, copies_get_tracks_of_their_own) {
    CLitKeyframer keyframer;
    // The keyframer lives on the stack. This extra reference keeps its count from falling to zero
    // when the lamps let go of it, which would delete it.
    keyframer.AddRef();
    const auto source = LitMake<Lamp>(), copy = LitMake<Lamp>(), still = LitMake<Lamp>();
    source->SetTrack(MakeTrack(*source, {{0, 100}, {10, 200}}));
    // The keyframer has to be there before the copying, as it supplies the present time. The
    // source was never animated and still has a power of 60, so the 100 can come just from
    // evaluating the copied track at time 0.
    copy->SetKeyframer(&keyframer);
    copy->CopyFrom(*source);
    const CLitTrack* const track = copy->GetTrack(Id(u"Lamp.Power"));
    ASSERT_TRUE(track);
    EXPECT_EQ(track->GetOwner(), copy.get());
    EXPECT_EQ(source->GetTrack(Id(u"Lamp.Power"))->GetOwner(), source.get());
    EXPECT_EQ(copy->m_fPower, 100) << "the value at the present time";

    CLitModifiable::s_bCopyTracks = false;
    still->SetKeyframer(&keyframer);
    still->CopyFrom(*source);
    // The switch is static, so it is set back at once; otherwise copies in later tests would lack
    // their tracks.
    CLitModifiable::s_bCopyTracks = true;
    EXPECT_FALSE(still->HasTracks());
}

TEST(LitModifiable, a_track_that_outlives_its_object_does_nothing) {
    auto lamp = LitMake<Lamp>();
    const auto track = MakeTrack(*lamp, {{10, 100}});
    lamp->SetTrack(track);
    // This was the lamp's last reference, so the object is gone while the track lives on. The
    // track came from a modifier bound to that lamp, so Evaluate must notice the missing owner
    // before it sets anything.
    lamp.reset();
    EXPECT_EQ(track->GetOwner(), nullptr);
    track->Evaluate(-1, 10);
}

TEST(LitModifiable, copies_values_that_are_saved) {
    const auto source = LitMake<Lamp>();
    source->SetName("lamp");
    source->m_fPower = 75;
    source->m_fSecret = 5;
    source->SetNeutralValue(source->GetPropertyById(Id(u"Lamp.Power")).get());
    source->AddMetaProperty(MakeMeta("META.Colour", "red"));

    const auto copy = LitClone(*source);
    EXPECT_EQ(copy->GetName(), "lamp");
    EXPECT_EQ(copy->m_fPower, 75);
    EXPECT_EQ(copy->m_fSecret, 1);
    EXPECT_EQ(NeutralPower(*copy), 75);
    ASSERT_EQ(copy->GetMetaProperties().size(), 1u);
    // The two references are compared, not the texts: a shared property would let a change in the
    // copy show up in the source.
    EXPECT_NE(copy->GetMetaProperties().begin()->second,
              source->GetMetaProperties().begin()->second)
        << "a value of its own";

    // What has a neutral value already stays, unless it's to be overwritten.
    const auto kept = LitMake<Lamp>();
    kept->AddNeutralProperty(Id(u"Lamp.Power"));
    // The last argument decides about values that are there already. With false the neutral 60
    // protects the live value as well; with true both are open to the 75 of the source.
    kept->CopyPropertiesFrom(*source, true, true, false, true, false);
    EXPECT_EQ(kept->m_fPower, 60);
    EXPECT_EQ(NeutralPower(*kept), 60);
    kept->CopyPropertiesFrom(*source, true, true, false, true, true);
    EXPECT_EQ(kept->m_fPower, 75);
    const CLitProperty* const marked = kept->GetNeutralProperty(Id(u"Lamp.Power"));
    EXPECT_TRUE(marked->GetMarks() & LIT_PROP_DISABLED);
    EXPECT_FALSE(marked->ShouldSave());
    EXPECT_TRUE(marked->GetFlags() & LIT_PROP_SAVE_WITH_NEUTRAL);
}

TEST(LitModifiable, meta_properties_are_made_by_the_object_alone) {
    const auto lamp = LitMake<Lamp>();
    // The prefix has to end with the dot, so "Metadata." doesn't count, while upper and lower case
    // make no difference: "META." is accepted in the test above.
    EXPECT_FALSE(lamp->AddMetaProperty(MakeMeta("Metadata.Colour", "red")));
    // Setting changes a meta property that exists but never creates one, so the list stays empty
    // until AddMetaProperty is called.
    lamp->SetMetaProperty(MakeMeta("Meta.Colour", "red").get());
    EXPECT_TRUE(lamp->GetMetaProperties().empty());
    EXPECT_TRUE(lamp->AddMetaProperty(MakeMeta("Meta.Colour", "red")));
    const auto modifier = lamp->FindModifier(Id(u"Meta.Colour"), true);
    ASSERT_TRUE(modifier);
    modifier->Apply(MakeMeta("Meta.Colour", "blue").get());
    // The property is fetched again after Apply, so the check holds whether the old object was
    // changed or replaced.
    const auto* now =
        dynamic_cast<CLitPropString*>(lamp->GetMetaProperties().at(Id(u"Meta.Colour")).get());
    EXPECT_EQ(now->GetValue(), "blue");
}

TEST(LitModifiable, names_the_files_it_refers_to) {
    const auto lamp = LitMake<Lamp>();
    const auto path = LitMake<CLitPropPath>(u"Lamp.Image");
    path->SetValue("image.bmp");
    const auto packed = LitMake<CLitProp<CLitLink>>(u"Lamp.Link");
    packed->SetValue(CLitLink("file://manual.pdf"));
    const auto loose = LitMake<CLitProp<CLitLink>>(u"Lamp.Other");
    CLitLink link("file://other.pdf");
    link.m_bResourcePack = false;
    loose->SetValue(link);
    for (const CLitProperty* property :
         {(CLitProperty*)path.get(), (CLitProperty*)packed.get(), (CLitProperty*)loose.get()})
        lamp->SetNeutralValue(property);
    std::set<QString> files;
    lamp->CollectFileReferences(files);
    EXPECT_EQ(files, (std::set<QString>{"image.bmp", "manual.pdf"}));
}

TEST(LitModifiable, writes_and_reads_neutral_values_and_tracks) {
    const auto lamp = LitMake<Lamp>();
    platform::XmlDocument document;
    lamp->SaveXML(document.root(), nullptr);
    EXPECT_EQ(document.toUtf8(), "<Lamp><Neutral/><Tracks/></Lamp>");

    // The secret gets a neutral value too, but it isn't to be saved and so must be missing from
    // the element. The neutral power that is read back later was put there by SetTrack.
    lamp->AddNeutralProperty(Id(u"Lamp.Secret"));
    const auto track = MakeTrack(*lamp, {{10, 100}, {20, 200}});
    lamp->SetTrack(track);
    // SaveXML appends to what it is given, so each comparison needs an empty document.
    document = {};
    lamp->SaveXML(document.root(), nullptr);
    const platform::XmlElement element = document.documentElement();
    EXPECT_FALSE(XmlSelectNode(XmlSelectNode(element, "Neutral"), "Lamp.Secret"));
    platform::XmlDocument file;
    CLitSaveContext saving;
    saving.m_path = "lamp.vrkXml";
    lamp->SaveXML(file.root(), &saving);
    EXPECT_EQ(file.toUtf8(), document.toUtf8());

    const auto read = LitMake<Lamp>();
    read->LoadNeutral(element, {});
    EXPECT_EQ(NeutralPower(*read), 60);
    CLitTrackMap tracks;
    // Given a map, LoadTracks puts the tracks there and doesn't attach them, although they already
    // name the reading lamp as their owner.
    read->LoadTracks(element, {}, nullptr, nullptr, &tracks);
    EXPECT_FALSE(read->HasTracks());
    ASSERT_EQ(tracks.size(), 1u);
    const CLitTrack& readTrack = *tracks.begin()->second;
    EXPECT_EQ(readTrack.GetOwner(), read.get());
    EXPECT_EQ(readTrack.GetKeyCount(), 2);
    EXPECT_TRUE(readTrack.GetKeyMap()->GetValueAt(20)->IsEqual(track->GetKeyMap()->GetValueAt(20)));
    // Names in this set are skipped on reading, and as the power is the only animated property,
    // nothing is left.
    const std::set<QString> excluded{"Lamp.Power"};
    tracks.clear();
    read->LoadTracks(element, {}, nullptr, &excluded, &tracks);
    EXPECT_TRUE(tracks.empty());

    CLitSaveContext none;
    none.m_bTracks = none.m_bNeutralValues = false;
    document = {};
    lamp->SaveXML(document.root(), &none);
    EXPECT_EQ(document.toUtf8(), "<Lamp/>");
}

TEST(LitModifiable, reads_what_it_can_of_damaged_tracks) {
    platform::XmlDocument document;
    ASSERT_TRUE(document.parse(QByteArray(R"(<Lamp><Tracks>
        <Track><Key Time="1"/><Key Time="2"><Lamp.Power Value="5"/></Key></Track>
        <Track/>
        <Track><Key><Lamp.Power Value="1"/></Key><Key Time="-3"><Lamp.Power Value="2"/></Key>
          <Key Time="7"><Other Value="2"/></Key><Key Time="9"><Lamp.Power Value="3"/></Key>
          <Key Time="9"><Lamp.Power Value="4"/></Key></Track>
        <Track><Key Time="1"><Unknown Value="5"/></Key></Track>
        </Tracks></Lamp>)")));
    const auto lamp = LitMake<Lamp>();
    CLitTrackMap tracks;
    lamp->LoadTracks(document.documentElement(), {}, nullptr, nullptr, &tracks);
    // Four tracks come down to one, and its five keys to two, at 0 and 9. Nothing is kept at -3,
    // nor at 7, where the value belongs to another property. Of the two keys at 9 the later wins,
    // so the value is 4 and not 3.
    ASSERT_EQ(tracks.size(), 1u);
    const CLitKeyMap& keys = *tracks.begin()->second->GetKeyMap();
    EXPECT_EQ(keys.GetCount(), 2);
    EXPECT_TRUE(keys.HasKey(0));
    EXPECT_EQ(dynamic_cast<Power*>(keys.GetValueAt(9))->GetValue(), 4);
}

TEST(LitModifiable, reads_the_locations_of_old_cameras) {
    // Lamp has no property of this name. LoadNeutral must store the value under "Actor.Location"
    // instead, or the look-up below would give null.
    const auto old = LitMake<CLitPropLocation>(u"Navigator.Camera.Location");
    CLitLocation location;
    location.Translate({1, 2, 3});
    old->SetValue(location);
    platform::XmlDocument document;
    const platform::XmlElement element = XmlAppendElement(document.root(), "Lamp");
    old->WriteXml(XmlAppendElement(element, "Neutral"));
    const auto lamp = LitMake<Lamp>();
    lamp->LoadNeutral(element, {});
    const auto* read =
        dynamic_cast<CLitPropLocation*>(lamp->GetNeutralProperty(Id(u"Actor.Location")));
    ASSERT_TRUE(read);
    // Compared with a tolerance, since the numbers have been through text.
    EXPECT_TRUE(read->GetValue().IsNearTol(location, 1e-5));
}

TEST(LitModifiable, keeps_the_values_of_a_prototype_that_the_document_lacks) {
    const auto prototype = LitMake<Lamp>(), lamp = LitMake<Lamp>();
    prototype->AddNeutralProperty(Id(u"Lamp.Power"));
    // The power's neutral value comes from the prototype, while the secret's is the lamp's own.
    // Loading a document that has neither keeps the first and drops the second, so reading
    // replaces the lamp's own neutral values instead of adding to them.
    lamp->CopyPropertiesFrom(*prototype, true, false, false, true, true);
    lamp->AddNeutralProperty(Id(u"Lamp.Secret"));
    platform::XmlDocument document;
    ASSERT_TRUE(document.parse(QByteArray("<Lamp><Neutral><Unknown/></Neutral></Lamp>")));
    lamp->LoadNeutral(document.documentElement(), {});
    EXPECT_EQ(NeutralPower(*lamp), 60);
    EXPECT_FALSE(lamp->HasNeutralProperty(Id(u"Lamp.Secret")));
}

TEST(LitHandle, an_uncounted_handle_forgets_an_object_that_goes) {
    auto lamp = LitMake<Lamp>();
    const auto kept = LitMake<CLitHandle>(lamp.get());
    const auto moved = LitMake<CLitHandle>(lamp.get());
    auto dropped = LitMake<CLitHandle>(lamp.get());
    const auto other = LitMake<Lamp>();
    // After this the handle must follow other and no longer lamp, or the end of lamp would empty
    // it. The dropped handle dies before its target, which must then not try to reach it.
    moved->SetTarget(other.get(), false);
    dropped.reset();
    EXPECT_EQ(kept->GetTarget(), lamp.get());
    lamp.reset();
    EXPECT_EQ(kept->GetTarget(), nullptr);
    EXPECT_EQ(moved->GetTarget(), other.get());

    auto held = LitMake<Lamp>();
    const auto counted = LitMake<CLitHandle>(held.get(), true);
    held.reset();
    EXPECT_TRUE(counted->GetTarget());
    // The same target is set again, now uncounted, which gives up the last reference and destroys
    // the lamp during the call. The handle has to be known to the lamp by then, or it would keep a
    // dangling pointer.
    counted->SetTarget(counted->GetTarget(), false);
    EXPECT_FALSE(counted->GetTarget()) << "nobody holds it any more";
}

/*
 * Reads and writes properties of parts, assemblies and annotations through script calls, passing
 * them as XML sets or maps, and checks what is then told, seen, saved and undone. Values often
 * pass from an assembly to its parts, so many tests hand back a text just as it was read and
 * expect nothing to change. Others mix steps of the user with steps of a page: direct calls act
 * for the user, ByItself runs calls from a timer, and ByClick runs them from a button. Who made a
 * step decides which undo takes it back.
 */
#include "engine/actors/axes/LitCS.h"
#include "engine/actors/axes/LitDrawCS.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/annotations/text/LitText.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/commands/keys/LitCmdMoveKeys.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/measurements/tools/LitPlacement.h"
#include "engine/scene/drawn/LitPub.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/meta/LitMetaPropertyManager.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Products/activex/scripting/LitScriptObjects.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/Products/activex/scripting/ScriptedParts.h"

#include <QFile>
#include <QPushButton>
#include <QTimer>

#include <array>

namespace {

class ScriptedProperties : public ScriptedParts {
protected:
    // The placeholders of the values survive the wrapping, so callers can still apply arg() to the
    // result.
    static QString Set(const QString& values) {
        return "<CLitPropertySet>" + values + "</CLitPropertySet>";
    }
    /// The attribute of a value in a property set; "none" when the set lacks it.
    static std::string ValueIn(const QString& text, const QString& key) {
        platform::XmlDocument document;
        // A text that can't be parsed is reported, but the test goes on and sees "none".
        EXPECT_TRUE(document.parse(text)) << text.toStdString();
        const platform::XmlElement element = document.documentElement().child(key);
        return element ? element.attribute("Value").toStdString() : "none";
    }
    std::string ValueOf(const QString& ident, const QString& key) {
        return ValueIn(Call("GetProperties", Named(ident), false, false).toString(), key);
    }
    // Objects are looked up by ident and not by display name, so this works after a rename, too.
    // The names come in the order of the idents.
    std::string NamesOf(const QStringList& idents) {
        QStringList names;
        for (const QString& ident : idents)
            names << GetPart(ident).GetDisplayName();
        return names.join(' ').toStdString();
    }
    /// As scripts of a page call them: from a timer, or from a button that the user clicks.
    /// @{
    void ByItself(const std::function<void()>& calls) { ASSERT_TRUE(Run(calls, false)); }
    void ByClick(const std::function<void()>& calls) { ASSERT_TRUE(Run(calls, true)); }
    /// @}
    void Rename(const QString& parts, const QString& name) {
        Call("SetPropertySet", Named(parts), Set(R"(<Actor.Name Value="%1"/>)").arg(name));
    }

private:
    // Waits until the calls are finished, as the lambda refers to local variables of this method.
    // isDone is set last, so it also tells that no call is still under way.
    bool Run(const std::function<void()>& calls, bool isClicked) {
        bool isDone = false;
        const auto run = [&] {
            // The calls count as unattended while this object lives, and its empty handler drops
            // the text it is given.
            const platform::Unattended script([](const QString&) {});
            calls();
            isDone = true;
        };
        if (!isClicked) {
            QTimer::singleShot(1, run);
            return waitFor([&] { return isDone; });
        }
        QPushButton button("Page");
        QObject::connect(&button, &QPushButton::clicked, run);
        // The button must be visible and active before input is sent to it. The real click makes
        // the calls an answer to the user and not something the page does by itself.
        return showActive(button) && sendInput(button, {"at 5,5", "click 1"}) &&
               waitFor([&] { return isDone; });
    }
};

// Two parts of different assemblies that are both called "Bolt".
const QString BOLTS = "P2#P3#";

} // namespace

TEST_F(ScriptedProperties, several_objects_are_told_together) {
    const auto read = [this](const QString& idents, bool intersect, bool match, const char* key) {
        return ValueIn(Call("GetProperties", Named(idents), intersect, match).toString(), key);
    };
    // Without matching, the value of the first object stands for all. With matching, a value that
    // differs is left out, so "Gear" and "Bolt" give none while the two bolts give "Bolt".
    EXPECT_EQ(read("P1#P2#", true, false, "Actor.Name"), "Gear");
    EXPECT_EQ(read("P1#P2#", true, true, "Actor.Name"), "none"); // they differ
    EXPECT_EQ(read(BOLTS, true, true, "Actor.Name"), "Bolt");
    // Only parts have a type of geometry.
    EXPECT_EQ(read("G1#P1#", true, false, "Actor.GeometryType"), "none");
    // Without intersection, a property that just one of the objects has is told as well.
    EXPECT_NE(read("G1#P1#", false, false, "Actor.GeometryType"), "none");
    EXPECT_EQ(read("G1#P1#", false, false, "Actor.Name"), "Gearbox");
    EXPECT_EQ(Call("GetProperties", "", false, false).toString(), "");
}

TEST_F(ScriptedProperties, one_value_comes_without_its_set) {
    const QString value = Call("GetPropertyValue", Named("P1#"), "Actor.Name").toString();
    EXPECT_TRUE(value.contains(R"(<Actor.Name Value="Gear")")) << value.toStdString();
    EXPECT_FALSE(value.contains("CLitPropertySet"));
    // For an unknown property the whole set comes back instead of one value, so a caller has to
    // tell the two apart. For several objects the result is empty, even if they agree.
    EXPECT_TRUE(
        Call("GetPropertyValue", Named("P1#"), "No.Such").toString().contains("<CLitPropertySet"));
    EXPECT_EQ(Call("GetPropertyValue", Named(BOLTS), "Actor.Name").toString(), "");
}

TEST_F(ScriptedProperties, a_part_from_cad_and_its_only_solid_are_one_thing_by_their_name) {
    constexpr std::int32_t CAD_PART = 1;
    auto& part =
        dynamic_cast<CLitKAssyGroup&>(*GetCore().GetObjGlobalServer()->FindModifiable("G2"));
    // The node type makes the group a part from CAD. Together with the equal names it lets group
    // and solid be addressed as one thing.
    part.StoreNodeType(CAD_PART);
    part.SetDisplayName("Lid");
    GetPart("G2.P3").SetDisplayName("Lid");
    // The name fits both the group and its solid, yet a value set through it must be applied once.
    const QString lid = R"(<CLitSelection><CLitModifiable Name="Lid"/></CLitSelection>)";
    EXPECT_TRUE(Call("SetPropertySet", lid, Set(R"(<Scale.X Value="2"/>)")).toBool());
    // Only the group is scaled. If both took the 2, the solid would be seen at 4 times its size.
    EXPECT_EQ(ValueOf("G2", "Scale.X") + ' ' + ValueOf("G2.P3", "Scale.X"), "2 1");
    // Also at rest.
    for (const char* const method : {"SetNeutralProperties", "RestoreNeutralProperties"})
        EXPECT_TRUE(Call(method, lid, Set(R"(<Scale.X Value="3"/>)")).toBool());
    EXPECT_EQ(ValueOf("G2", "Scale.X") + ' ' + ValueOf("G2.P3", "Scale.X"), "3 1");
    // What users do to the solid counts, too.
    Call("SetPropertySet", Named("G2.P3#"), Set(R"(<Scale.X Value="2"/>)"));
    Call("TranslateInParent", Named("G2.P3#"), 1, 2, 3);
    const auto getFrame = [&](const char* method, const QString& object) {
        // Only the text before the pivot is kept, so pivots don't take part in the comparison.
        return Call(method, object).toString().section("<Pivot>", 0, 0).toStdString();
    };
    const auto getPlaces = [&] {
        return std::array{getFrame("GetLocationInWorld", Named("G2.P3#")),
                          getFrame("GetLocationInWorld", lid),
                          getFrame("GetLocationInParent", lid)};
    };
    const auto places = getPlaces();
    EXPECT_EQ(places[0], places[1]);
    for (const char* const key : {"Scale.X", "Actor.Location"}) {
        // Reading gives the scale of both together, 3 times 2, which is 6. Writing that 6 back
        // must not move or enlarge anything, so it can't simply become the scale of the group,
        // which would make 12 in all.
        Call("SetPropertySet", lid, Set(Call("GetPropertyValue", lid, key).toString()));
        EXPECT_EQ(getPlaces(), places) << key;
    }
    for (const auto& [key, value] : {std::pair("Scale.X", "6"), {"Actor.Shininess", "30"}})
        EXPECT_EQ(ValueIn(Set(Call("GetPropertyValue", lid, key).toString()), key), value);
    // What CAD says of the part can be changed at the solid, which people click.
    Call("AddMetaPropertyDefinition", "Supplier", 3, "Supplier", 8, 0, false, 0, 0);
    Call("AddMetaProperties", Named("G2#"), Set(R"(<Meta.Supplier Value="ACME"/>)"));
    EXPECT_EQ(ValueOf("G2.P3#", "Meta.Supplier"), "ACME");
    // The solid shows a property that its part holds, and a change at the solid goes to that part.
    // Both therefore tell "Lee".
    EXPECT_TRUE(
        Call("SetPropertySet", Named("G2.P3#"), Set(R"(<Meta.Supplier Value="Lee"/>)")).toBool());
    EXPECT_EQ(ValueOf("G2.P3#", "Meta.Supplier") + ' ' + ValueOf("G2#", "Meta.Supplier"),
              "Lee Lee");
    // Who has the property keeps its value.
    Call("AddMetaProperties", Named("G2.P3#"), Set(R"(<Meta.Supplier Value="X"/>)"));
    EXPECT_EQ(ValueOf("G2.P3#", "Meta.Supplier"), "Lee");
    // The second call restores what the first has stored. Its own value "any" is ignored, as just
    // the name of the property counts there.
    for (const auto& [method, value] :
         {std::pair("SetNeutralProperties", "Kim"), {"RestoreNeutralProperties", "any"}})
        EXPECT_TRUE(Call(method, Named("G2.P3#"),
                         Set(QStringLiteral(R"(<Meta.Supplier Value="%1"/>)").arg(value)))
                        .toBool());
    EXPECT_EQ(ValueOf("G2.P3#", "Meta.Supplier"), "Kim");
    EXPECT_EQ(
        MembersIn(
            Call("GetAllActorsOnFilter", Set(R"(<Meta.Supplier Value="Kim"/>)"), true).toString()),
        "G2.P3");
    // A call without a list means these values, too.
    const QString supplier = Set(R"(<Meta.Supplier Value="Max"/>)");
    // In the first round "Max" is stored, then an empty list stores the present "Kim" over it, so
    // restoring gives "Kim". In the second round "Max" stays stored, and restoring with an empty
    // list brings it out.
    for (const auto& [isPresentKept, value] : {std::pair(true, "Kim"), {false, "Max"}}) {
        Call("SetNeutralProperties", Named("G2.P3#"), supplier);
        if (isPresentKept) Call("SetNeutralProperties", Named("G2.P3#"), "");
        Call("RestoreNeutralProperties", Named("G2.P3#"), isPresentKept ? supplier : QString());
        EXPECT_EQ(ValueOf("G2.P3#", "Meta.Supplier"), value);
    }
    Put("HighlightedObject", lid);
    // Highlighting by the common name picks the solid, whereas the change of parent below moves
    // the group with the solid in it.
    EXPECT_EQ(MembersIn(Get("HighlightedObject").toString()), "G2.P3");
    EXPECT_TRUE(Call("ChangeParent", lid, Named("G1#")).toBool());
    EXPECT_EQ(MembersIn(Call("GetAllActorsByType", "CLitActorMesh").toString()),
              "G1.G2.P3 G1.P1 G1.P2 P4");
}

TEST_F(ScriptedProperties, a_part_from_cad_and_its_only_solid_keep_their_name_in_common) {
    constexpr std::int32_t CAD_PART = 1;
    auto& part =
        dynamic_cast<CLitKAssyGroup&>(*GetCore().GetObjGlobalServer()->FindModifiable("G2"));
    part.StoreNodeType(CAD_PART);
    part.SetDisplayName("Bolt");
    const auto getNames = [&] {
        return (part.GetDisplayName() + u' ' + GetPart("G2.P3").GetDisplayName()).toStdString();
    };
    // The name is changed once at the group and once at the solid, by each kind of call. The other
    // of the two must follow each time.
    for (const char* const ident : {"G2", "G2.P3"}) {
        Call("SetPropertySet", Named(ident), Set(R"(<Actor.Name Value="Cap"/>)"));
        EXPECT_EQ(getNames(), "Cap Cap") << ident;
        Call("SetPropertyMap", QStringLiteral(R"(<CLitPropertyMap><CLitModifiable Ident="%1">)"
                                              R"(<Actor.Name Value="Lid"/></CLitModifiable>)"
                                              "</CLitPropertyMap>")
                                   .arg(ident));
        EXPECT_EQ(getNames(), "Lid Lid") << ident;
        Call("SetNeutralProperties", Named(ident), Set(R"(<Actor.Name Value="Cap"/>)"));
        // The neutral name was stored at one of the two, but both are restored. Each must return
        // to "Cap", so the stored name has to be shared as well.
        Call("RestoreNeutralProperties", Named("G2#G2.P3#"), Set("<Actor.Name/>"));
        EXPECT_EQ(getNames(), "Cap Cap") << ident;
    }
}

TEST_F(ScriptedProperties, a_table_of_solids_has_what_cad_says_of_their_part_and_changes_it) {
    constexpr std::int32_t CAD_PART = 1;
    // This part from CAD has two solids, so a property of it appears in two lines of the table.
    dynamic_cast<CLitKAssyGroup&>(*GetPart("G1.P1").GetParent()).StoreNodeType(CAD_PART);
    Call("AddMetaPropertyDefinition", "Supplier", 3, "Supplier", 8, 0, false, 0, 0);
    Call("AddMetaProperties", Named("G1#"), Set(R"(<Meta.Supplier Value="ACME"/>)"));
    const auto read = [this] { return Call("GetActorsProperties", Named("P1#P2#")).toString(); };
    const QString value = R"(Meta.Supplier Value="%1")";
    ASSERT_EQ(read().count(value.arg("ACME")), 2);
    // Somebody has changed one of the two lines.
    for (const bool isLast : {false, true}) {
        const QString typed = isLast ? "Lee" : "Kim";
        QString changed = read();
        const auto place =
            isLast ? changed.lastIndexOf("Meta.Supplier") : changed.indexOf("Meta.Supplier");
        // Finds the first quote behind the key and replaces the text up to the next one. In
        // Meta.Supplier Value="ACME" the four letters of ACME give way to "Kim" or "Lee".
        const auto text = changed.indexOf('"', place) + 1;
        changed.replace(text, changed.indexOf('"', text) - text, typed);
        // The other line still carries the old value. The changed one must win whether it comes
        // first or last, so the map can't just be applied line by line.
        Call("SetPropertyMap", changed);
        EXPECT_EQ(read().count(value.arg(typed)), 2);
        EXPECT_EQ(ValueOf("G1#", "Meta.Supplier"), typed.toStdString());
    }
    // The solids show the property without holding it. Writing the table must not have given them
    // copies of their own.
    for (const char* const ident : {"G1.P1", "G1.P2"})
        EXPECT_TRUE(GetPart(ident).GetMetaProperties().empty());
    // Taking the property away at one solid takes it from the part that holds it.
    Call("RemoveMetaProperties",
         R"(<CLitPropertyMap><CLitModifiable Ident="G1.P1"><Meta.Supplier/></CLitModifiable>)"
         "</CLitPropertyMap>");
    EXPECT_EQ(ValueOf("G1#", "Meta.Supplier"), "none");
}

TEST_F(ScriptedProperties, a_size_follows_its_scale_at_once) {
    const std::string before = ValueOf("P1#", "Actor.Prop.BboxVolume");
    Call("SetPropertySet", Named("P1#"), Set(R"(<Scale.X Value="2"/>)"));
    // The new volume is told without publishing the change first.
    EXPECT_NE(ValueOf("P1#", "Actor.Prop.BboxVolume"), before);
}

TEST_F(ScriptedProperties, colours_and_opacities_of_coloured_groups_are_told_as_they_are_seen) {
    const auto group = GetPart("G1.P1").GetParent();
    const auto orange = LitMake<CLitPropColor>(u"Actor.Color");
    orange->SetValue({200, 100, 0});
    const auto glass = LitMake<CLitPropUChar>(u"Actor.Alpha");
    glass->SetValue(102);
    for (const LitRef<CLitProperty>& rest :
         {LitRef<CLitProperty>(orange), LitRef<CLitProperty>(glass)}) {
        // The value is stored as neutral and then made the present one, so the group is orange and
        // translucent both at rest and now. No undo step comes from this.
        group->SetNeutralValue(rest.get());
        group->ResetToNeutral(rest->GetID());
    }
    const auto read = [this](const char* key) {
        return Call("GetPropertyValue", Named("P1#"), key).toString();
    };
    const auto describe = [this] {
        // Effective colours are worked out from the group, so pending changes are published before
        // one is read.
        PublishMoves(GetCore());
        return GetPart("G1.P1").GetEffectiveColor().ToText().toStdString();
    };
    const QString color = read("Actor.Color"), opacity = read("Actor.Alpha");
    EXPECT_TRUE(color.contains(R"(R="200" G="100" B="0")")) << color.toStdString();
    EXPECT_TRUE(opacity.contains(R"(Value="102")")) << opacity.toStdString();

    Call("SetPropertySet", Named("P1#"), Set(color + opacity));
    // The part merely shows the values of its group. Storing them as its own would make a step and
    // cut it off from later changes of the group.
    EXPECT_EQ(CountSteps(), 0) << "handed back as it was read";
    const QString mark = Set(R"(<Actor.Color R="0" G="0" B="255"/><Actor.Alpha Value="250"/>)");
    Call("SetPropertySet", Named("P1#"), mark);
    // Restoring takes away the part's own blue and 250, so the orange and 102 of the group are
    // seen again.
    Call("RestoreNeutralProperties", Named("P1#"), Set("<Actor.Color/><Actor.Alpha/>"));
    EXPECT_EQ(describe(), "Color R:200 G:100 B:0 A:102") << "as its group again";
    Call("SetPropertySet", Named("P1#"), mark);
    EXPECT_EQ(describe(), "Color R:0 G:0 B:255 A:250");
    EXPECT_TRUE(read("Actor.Color").contains(R"(R="0" G="0" B="255")"));
    EXPECT_TRUE(read("Actor.Alpha").contains(R"(Value="250")"));
    // Giving the part the very values of its group ends its own look. The green given to the group
    // below is therefore seen in it.
    Call("SetPropertySet", Named("P1#"), Set(color + opacity));
    EXPECT_EQ(describe(), "Color R:200 G:100 B:0 A:102");

    // What the group is given later, its parts show, too.
    Call("SetPropertySet", Named("G1#"), Set(R"(<Actor.Color R="0" G="255" B="0"/>)"));
    EXPECT_EQ(describe(), "Color R:0 G:255 B:0 A:102");
    Call("SetPropertySet", Named("G1#"), Set(color));
    Call("SetPropertySet", Named("G1#"), Set(R"(<Actor.Alpha Value="51"/>)"));
    EXPECT_EQ(describe(), "Color R:200 G:100 B:0 A:51");
    glass->SetValue(0);
    group->SetNeutralValue(glass.get());
    Call("SetPropertySet", Named("G1#"), Set(R"(<Actor.Alpha Value="128"/>)"));
    // With 0 as the neutral opacity of the group, its 128 weakens the part's 102 instead of
    // replacing it: 102 times 128 / 255 is about 51. Reading the property still tells 102.
    EXPECT_EQ(describe(), "Color R:200 G:100 B:0 A:51") << "on its way from nothing";
    EXPECT_TRUE(read("Actor.Alpha").contains(R"(Value="102")"));
}

TEST_F(ScriptedProperties, annotations_are_scaled_once_with_their_group) {
    const LitRef<CLitText> note = AddNote("G2");
    Call("SetPropertySet", Named("G2#"),
         Set(R"(<Scale.X Value="2"/><Scale.Y Value="2"/><Scale.Z Value="2"/>)"));
    const sglVec3f at = note->GetAnchorMap().begin()->second->GetWorldFrame().GetOrigin();
    // The anchor must get the scale of the group a single time. If the scaling by 2 were applied
    // twice, it would lie at 4, 8, 12.
    EXPECT_TRUE(at.equals({2, 4, 6}, 1e-4)) << at.x << ' ' << at.y << ' ' << at.z;
}

TEST_F(ScriptedProperties, what_is_coloured_last_is_seen_in_a_part_and_its_assembly) {
    const auto describe = [this] {
        PublishMoves(GetCore());
        QStringList looks;
        for (const char* const ident : {"G1.P1", "G1.P2"}) {
            // One colour channel and the opacity are enough to tell the steps apart. A text such
            // as "255 50, 255 204" has red and opacity of the first part, then of the second.
            const CLitColor& color = GetPart(ident).GetEffectiveColor();
            looks << QString::number(color.m_nRed) + ' ' + QString::number(color.m_nAlpha);
        }
        return looks.join(", ").toStdString();
    };
    const std::string original = describe();
    ASSERT_EQ(original, "255 255, 255 255");
    // Each row builds on the look left by the rows before it, so their order matters. After G1
    // gets 50, P1 alone can be made opaque again. An opaque G1 leaves the 204 that P2 was given.
    // The row with Defined="0" takes the colour from the group, and both parts show 255 again.
    const struct {
        const char* m_ident;
        const char* m_value;
        const char* m_seen;
    } steps[] = {{"G1#", R"(<Actor.Alpha Value="50"/>)", "255 50, 255 50"},
                 {"P1#", R"(<Actor.Alpha Value="255"/>)", "255 255, 255 50"},
                 {"G1#", R"(<Actor.Alpha Value="255"/>)", "255 255, 255 255"},
                 {"G1#", R"(<Actor.Alpha Value="50"/>)", "255 50, 255 50"},
                 {"P2#", R"(<Actor.Alpha Value="204"/>)", "255 50, 255 204"},
                 {"G1#", R"(<Actor.Alpha Value="255"/>)", "255 255, 255 204"},
                 {"P2#", R"(<Actor.Alpha Value="255"/>)", "255 255, 255 255"},
                 {"G1#", R"(<Actor.Color R="99" G="99" B="99"/>)", "99 255, 99 255"},
                 {"P1#", R"(<Actor.Color R="200" G="0" B="0"/>)", "200 255, 99 255"},
                 {"G1#", R"(<Actor.Color R="30" G="99" B="99"/>)", "30 255, 30 255"},
                 {"P1#", R"(<Actor.Color R="255" G="0" B="0"/>)", "255 255, 30 255"},
                 {"G1#", R"(<Actor.Color R="0" G="0" B="0" Defined="0"/>)", "255 255, 255 255"},
                 {"G1#", R"(<Actor.Color R="30" G="99" B="99"/>)", "30 255, 30 255"}};
    GetCore().GetViewportManager()->GetViews().AddUnique(
        GetCore().GetViewManager()->CaptureView(GetViewport(), "Seen", false));
    for (const bool isViewShown : {false, true}) {
        SCOPED_TRACE(isViewShown);
        if (isViewShown) Call("GoToView", "Seen");
        for (const auto& [ident, value, seen] : steps) {
            Call("SetPropertySet", Named(ident), Set(value));
            EXPECT_EQ(describe(), seen) << ident << value;
        }
        // Everything is taken back so that the second round, with a view shown, starts from the
        // same look.
        while (CountSteps() > 0)
            Call("Undo");
        EXPECT_EQ(describe(), original);
    }
}

TEST_F(ScriptedProperties, coloured_assemblies_in_each_other_look_the_same_when_they_are_redone) {
    // The bolt now lies in G2, which lies in G1. Both can colour it, and the one that was coloured
    // last must win.
    Call("ChangeParent", Named("G2#"), Named("G1#"));
    const CLitActor& bolt = GetPart("G1.G2.P3");
    const auto getRed = [&] {
        PublishMoves(GetCore());
        return int(bolt.GetEffectiveColor().m_nRed);
    };
    const struct {
        const char* m_ident;
        int m_nRed;
    } steps[] = {{"G1#", 30}, {"G2#", 60}, {"G1#", 90}};
    for (const auto& [ident, red] : steps) {
        Call("SetPropertySet", Named(ident),
             Set(QStringLiteral(R"(<Actor.Color R="%1" G="0" B="0"/>)").arg(red)));
        EXPECT_EQ(getRed(), red);
    }
    for (const char* const time : {"once", "twice"}) {
        SCOPED_TRACE(time);
        // Three colours were given, so the first undo shows the second one, 60, and the next shows
        // 30. The way back shows 60 and 90. A second pass finds out whether a redo has restored
        // everything that the next undo needs.
        for (const int left : {1, 0}) {
            Call("Undo");
            EXPECT_EQ(getRed(), steps[left].m_nRed);
        }
        for (const int next : {1, 2}) {
            Call("Redo");
            EXPECT_EQ(getRed(), steps[next].m_nRed);
        }
    }
}

TEST_F(ScriptedProperties, parts_that_get_back_all_that_was_told_of_them_look_as_their_group) {
    const auto describe = [this] {
        PublishMoves(GetCore());
        const CLitColor& color = GetPart("G1.P1").GetEffectiveColor();
        return (color.m_bDefined ? std::to_string(color.m_nGreen) : "its own") + ' ' +
               std::to_string(color.m_nAlpha);
    };
    // Taken before anything is changed, to give the group its first look back at the end of each
    // round.
    const QString group = Call("GetProperties", Named("G1#"), false, false).toString();
    for (const char* const look :
         {R"(<Actor.Alpha Value="50"/>)", R"(<Actor.Color R="9" G="9" B="9"/>)",
          R"(<Actor.Alpha Value="50"/><Actor.Color R="9" G="9" B="9"/>)"}) {
        SCOPED_TRACE(look);
        Call("SetPropertySet", Named("G1#"), Set(look));
        const std::string covered = describe();
        const QString told = Call("GetProperties", Named("P1#"), false, false).toString();
        // The text also holds the values that come from the group. Taking them in must not turn
        // them into values of the part.
        Call("SetPropertySet", Named("P1#"), told);
        EXPECT_EQ(describe(), covered);
        Call("SetPropertySet", Named("P1#"),
             Set(R"(<Actor.Color R="200" G="0" B="0"/><Actor.Alpha Value="255"/>)"));
        EXPECT_EQ(describe(), "0 255");
        Call("SetPropertySet", Named("P1#"), told);
        EXPECT_EQ(describe(), covered);
        Call("SetPropertySet", Named("G1#"), group);
        // Shows that the part has followed its group all along. Had it kept what it was told as
        // its own, 9 or 50 would remain here.
        EXPECT_EQ(describe(), "its own 255");
    }
}

TEST_F(ScriptedProperties, areas_and_volumes_are_told_as_people_read_them) {
    CLitActor& gear = GetPart("G1.P1");
    gear.StoreArea(600);
    gear.StoreVolume(1000);
    Call("SetPropertySet", Named("G1#"),
         Set(R"(<Scale.X Value="2"/><Scale.Y Value="2"/><Scale.Z Value="2"/>)"));
    const auto getSizes = [this] {
        const QString one = Call("GetPropertyValue", Named("P1#"), "Actor.Prop.Volume").toString();
        return ValueOf("P1#", "Actor.Prop.Area") + ' ' + ValueOf("P1#", "Actor.Prop.Volume") + ' ' +
               ValueIn(Set(one), "Actor.Prop.Volume");
    };
    // With a scale of 2 in all directions areas grow 4 times and volumes 8 times: 600 becomes 2400
    // and 1000 becomes 8000. The whole set and the single value must agree on this.
    EXPECT_EQ(getSizes(), "2400 8000 8000");
    EXPECT_EQ(ValueIn(Call("GetProperties", Named("P1#P2#"), true, false).toString(),
                      "Actor.Prop.Volume"),
              "8000");

    // A page hands back what it has read.
    const auto steps = CountSteps();
    // The value is the one already told, so nothing changes, the call returns false and no step is
    // made.
    EXPECT_FALSE(
        Call("SetPropertySet", Named("P1#"), Set(R"(<Actor.Prop.Volume Value="8000"/>)")).toBool());
    EXPECT_EQ(CountSteps(), steps);
    EXPECT_TRUE(Call("SetPropertySet", Named("P1#"),
                     Call("GetProperties", Named("P1#"), false, false).toString())
                    .toBool());
    EXPECT_TRUE(
        Call("SetPropertyMap", Call("GetActorsProperties", Named("P1#")).toString()).toBool());
    // Had the 8000 been stored as a volume before scaling, 64000 would be told now.
    EXPECT_EQ(getSizes(), "2400 8000 8000");

    Call("SetPropertySet", Named("P4#"), Set(R"(<Actor.Prop.Volume Value="27"/>)"));
    EXPECT_EQ(ValueOf("P4#", "Actor.Prop.Volume"), "27");
}

TEST_F(ScriptedProperties, lengths_in_a_scaled_group_are_told_and_taken_as_people_read_them) {
    CLitKAssyGroup& gearbox = *GetPart("G1.P1").GetParent()->AsKGroup();
    // Lengths inside the group appear doubled in the world. An origin told as 50 is therefore at
    // 25 in the group.
    gearbox.SetLocalFrame(test::MakeScaled({2, 2, 2}));
    const auto system = LitMake<CLitCS>(&GetCore());
    system->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawCS>().get()).get());
    test::AddToScene(*system, &gearbox);
    const QString name = system->GetName() + '#', key = "CoordinateSystem.Ox";
    const auto expectOrigin = [&](float x) {
        // The told value and the real place in the world are compared with the same number, so an
        // error in reading can't hide one in writing.
        EXPECT_EQ(ValueOf(name, key), std::to_string(int(x)));
        EXPECT_FLOAT_EQ(system->GetWorldFrame().GetOrigin().x, x);
    };
    Call("SetPropertySet", Named(name), Set(R"(<CoordinateSystem.Ox Value="50"/>)"));
    expectOrigin(50);
    // Both texts are read while the origin is at 50. The map is handed back after the change to 30
    // and must bring 50 back.
    const QString one = Call("GetPropertyValue", Named(name), key).toString(),
                  all = Call("GetActorsProperties", Named(name)).toString();
    EXPECT_EQ(ValueIn(Set(one), key), "50");
    Call("SetPropertySet", Named(name), Set(R"(<CoordinateSystem.Ox Value="30"/>)"));
    expectOrigin(30);
    Call("SetPropertyMap", all);
    expectOrigin(50);
}

TEST_F(ScriptedProperties, a_set_changes_what_it_names_of_all_objects_in_one_step) {
    const auto steps = CountSteps();
    EXPECT_TRUE(
        Call("SetPropertySet", Named("P1#" + BOLTS), Set(R"(<Actor.Name Value="New"/>)")).toBool());
    EXPECT_EQ(NamesOf({"G1.P1", "G1.P2", "G2.P3", "P4"}), "New New New Shaft");
    // Three objects are renamed, but one undo is enough to take it all back.
    EXPECT_EQ(CountSteps(), steps + 1);
    Call("Undo");
    EXPECT_EQ(NamesOf({"G1.P1", "G1.P2", "G2.P3"}), "Gear Bolt Bolt");
    // An unknown property, an empty set and a broken text are all refused and leave no step
    // behind.
    for (const QString& text :
         {Set(R"(<No.Such.Thing Value="1"/>)"), Set(""), QString("<CLitPropertySet")})
        EXPECT_FALSE(Call("SetPropertySet", Named("P1#"), text).toBool());
    EXPECT_EQ(CountSteps(), steps);
}

TEST_F(ScriptedProperties, the_user_undoes_and_redoes_his_steps_beside_what_a_page_does_by_itself) {
    // Counts on through all rounds, so that a change made by the page gets a new value or switches
    // to the other state instead of repeating what is there.
    int value = 0;
    const std::function<void()> changes[] = {
        [&] {
            Call("SetPropertySet", Named("P1#"), Set(R"(<Actor.Alpha Value="%1"/>)").arg(value));
        },
        [&] { Call("SetVisibility", Named("P1#"), 1 + value % 2, 0); }, [&] { Put("Pos", value); },
        [&] { Call("ZoomIn"); }, [&] { Put("Selection", Named(value % 2 ? "P1#" : "P2#")); }};
    const CLitCommandManager& history = *GetCore().GetCommandManager();
    for (const std::function<void()>& change : changes) {
        SCOPED_TRACE(&change - changes);
        const auto changeByItself = [&](int rounds) {
            for (const int end = value + rounds; value < end; ++value)
                ByItself(change);
        };
        const auto step = [&](const char* method, bool isClicked = false) {
            // The page changes something twice before each undo or redo of the user. These changes
            // must neither be taken back in place of his step nor cut off his redo.
            changeByItself(2);
            const auto call = [&] { Call(method); };
            isClicked ? ByClick(call) : call();
            return NamesOf({"P4"});
        };
        changeByItself(1);
        // What the page does by itself isn't offered to the user as his newest step.
        EXPECT_FALSE(history.GetNewestStep());
        Rename("P4#", "One");
        // A long run of changes by the page must not push the user's first rename out of the
        // history.
        changeByItself(100);
        Rename("P4#", "Two");
        // The first round calls directly and the second from a button of the page, and both count
        // as the user's doing.
        for (const bool isClicked : {false, true}) {
            SCOPED_TRACE(isClicked ? "with a button of the page" : "");
            EXPECT_EQ(step("Undo", isClicked), "One");
            EXPECT_EQ(step("Undo", isClicked), "Shaft");
            EXPECT_EQ(step("Redo", isClicked), "One");
            EXPECT_EQ(step("Redo", isClicked), "Two");
        }
        // Takes the part back to "Shaft", which the next kind of change starts from.
        EXPECT_EQ(step("Undo"), "One");
        EXPECT_EQ(step("Undo"), "Shaft");
    }
    // He has moved the view, and hasn't let go yet.
    Rename("P4#", "One");
    const CLitNavigator& navigator = *GetViewport().GetNavigator();
    const CLitNavigator::View look = navigator.GetView();
    const QPoint middle = m_frame.GetView()->mapTo(&m_frame, m_frame.GetView()->rect().center());
    const auto act = [&](const QPoint& place, const char* action) {
        const QString at = QStringLiteral("at %1,%2").arg(place.x()).arg(place.y());
        ASSERT_TRUE(sendAndHandle(toCommands(m_frame, {at, action})));
    };
    act(middle, "mousedown 2");
    act(middle + QPoint(60, 40), "mousemove_relative 5 5");
    // The page acts while the mouse button is still down. The movement must nevertheless become
    // one step of the user, which the undo takes back without touching the rename before it.
    ByItself(changes[0]);
    act(middle + QPoint(60, 40), "mouseup 2");
    EXPECT_FALSE(navigator.GetView().LooksLike(look));
    Call("Undo");
    EXPECT_TRUE(navigator.GetView().LooksLike(look));
    EXPECT_EQ(NamesOf({"P4"}), "One");
}

TEST_F(ScriptedProperties, a_script_takes_back_its_own_steps_one_by_one) {
    Rename("P4#", "Axle");
    ByItself([&] {
        for (int name = 0; name < 30; ++name)
            Rename("P1#", QString::number(name));
        // Starts a query in the midst of the script's steps. The undos that follow must leave it
        // active.
        m_frame.GetCommands().Run(COMMAND_LABEL);
    });
    ByItself([&] {
        Call("Undo");
        // The names ran from 0 to 29, so one undo leaves 28. The 29 undos below take back the
        // others, and the user's "Axle" stays.
        EXPECT_EQ(NamesOf({"G1.P1"}), "28");
        for (int step = 1; step < 30; ++step)
            Call("Undo");
    });
    EXPECT_EQ(NamesOf({"G1.P1", "P4"}), "Gear Axle");
    EXPECT_TRUE(GetCore().GetQueryManager()->HasActiveQuery());
}

TEST_F(ScriptedProperties, a_part_blinks_on_whatever_the_user_does_and_undoes_meanwhile) {
    const std::string own = ValueOf("P1#", "Actor.Alpha");
    const auto fadeByItself = [this] {
        ByItself(
            [this] { Call("SetPropertySet", Named("P1#"), Set(R"(<Actor.Alpha Value="50"/>)")); });
    };
    const auto undoByItself = [this] { ByItself([this] { Call("Undo"); }); };
    fadeByItself();
    // The command of the user finds nothing to undo, because the only step belongs to the page.
    // The same holds for the redo below.
    EXPECT_FALSE(m_frame.GetCommands().Run(COMMAND_UNDO));
    undoByItself();
    EXPECT_FALSE(m_frame.GetCommands().Run(COMMAND_REDO));
    const std::pair<std::function<void()>, const char*> steps[] = {
        {[this] { Rename("P1#", "One"); }, "One"},
        {[this] { Rename("P1#", "Two"); }, "Two"},
        {[this] { Call("Undo"); }, "One"},
        {[this] { Call("Undo"); }, "Gear"},
        {[this] { Call("Redo"); }, "One"},
        {[this] { Call("Redo"); }, "Two"},
        {[this] { Rename("P1#", "Three"); }, "Three"}};
    for (const auto& [act, name] : steps) {
        SCOPED_TRACE(name);
        // The part fades, the user acts, and the page takes back its fading. Its undo must find
        // its own step beneath the newer one, restore the opacity and leave the name alone.
        fadeByItself();
        EXPECT_NE(ValueOf("P1#", "Actor.Alpha"), own);
        act();
        undoByItself();
        EXPECT_EQ(ValueOf("P1#", "Actor.Alpha"), own);
        EXPECT_EQ(NamesOf({"G1.P1"}), name);
    }
    // Nothing of its own is left.
    undoByItself();
    // The user's undo goes from "Three" to "Two". The redo by the page must not bring "Three"
    // back, since that step isn't its own.
    Call("Undo");
    ByItself([this] { Call("Redo"); });
    EXPECT_EQ(NamesOf({"G1.P1"}), "Two");
}

TEST_F(ScriptedProperties, a_part_that_a_page_lets_blink_keeps_what_the_user_gives_it) {
    const auto give = [this](int alpha) {
        Call("SetPropertySet", Named("P1#"), Set(R"(<Actor.Alpha Value="%1"/>)").arg(alpha));
    };
    const std::map<char, std::function<void()>> actions = {
        {'p', [&] { ByItself([&] { give(50); }); }},
        {'o', [&] { ByItself([&] { Call("Undo"); }); }},
        {'a', [&] { give(100); }},
        {'b', [&] { give(200); }},
        {'c', [&] { give(50); }},
        {'u', [&] { Call("Undo"); }},
        {'r', [&] { Call("Redo"); }}};
    // Each letter is one action from the map above, and the number is the opacity at the end. In
    // "pau" the user's undo leads back to the page's 50, which is still in force. In "paou" the
    // page has taken that back meanwhile, so the undo leads to 255. In "pco" the user gives the
    // same 50 that the page shows, and it stays when the page withdraws its own.
    const std::pair<const char*, const char*> cases[] = {
        {"pa", "100"},     {"pao", "100"},    {"paou", "255"},    {"pau", "50"},
        {"pauo", "255"},   {"pauor", "100"},  {"pauoru", "255"},  {"pauro", "100"},
        {"paurou", "255"}, {"ap", "50"},      {"apo", "100"},     {"apuo", "255"},
        {"apuor", "100"},  {"apuro", "100"},  {"apurou", "255"},  {"pabo", "200"},
        {"pabou", "100"},  {"pabouu", "255"}, {"papbouo", "100"}, {"paopbouo", "100"},
        {"pco", "50"},     {"pcou", "255"}};
    for (const bool isAnimated : {false, true}) {
        if (isAnimated) {
            // In the second round the part has keys at 0 and 30, so the results must also hold for
            // a part that is animated.
            const auto keys = LitMake<CLitCmdMoveKeys>(GetCore().GetKeyframer());
            for (const int time : {0, 30})
                keys->KeyObjects(time, {&GetPart("G1.P1")});
            GetCore().GetCommandManager()->PushCommand(keys);
        }
        for (const auto& [steps, alpha] : cases) {
            SCOPED_TRACE(steps);
            give(255);
            // The first opacity must not be a step itself, or an undo could go back beyond 255.
            GetCore().GetCommandManager()->ClearHistory();
            for (const char* step = steps; *step; ++step)
                actions.at (*step)();
            EXPECT_EQ(ValueOf("P1#", "Actor.Alpha"), alpha);
            // It is kept, too.
            Put("Pos", 10);
            // Going to another time and back would reveal a value that was merely shown and not
            // stored.
            Put("Pos", 0);
            EXPECT_EQ(ValueOf("P1#", "Actor.Alpha"), alpha);
        }
    }
}

TEST_F(ScriptedProperties, undo_gets_past_a_view_that_a_page_leaves_again_and_again) {
    CLitViewportManager& viewports = *GetCore().GetViewportManager();
    viewports.GetViews().AddUnique(
        GetCore().GetViewManager()->CaptureView(GetViewport(), "Front", false));
    CLitCommandManager& history = *GetCore().GetCommandManager();
    int time = 0;
    bool isClicked = false;
    const auto act = [&](const char* method) {
        const auto call = [&] { Call(method); };
        isClicked ? ByClick(call) : call();
        // Noted before the page moves the time, since that leaves the view again.
        const bool isInView = GetCore().GetCurrentView();
        ByItself([&] { Put("Pos", ++time); });
        EXPECT_FALSE(GetCore().GetCurrentView());
        return isInView;
    };
    for (const char* const way : {"with a key", "with a button of the page"}) {
        SCOPED_TRACE(way);
        Rename("P4#", "Axle");
        Call("GoToView", "Front");
        ByItself([&] { Put("Pos", ++time); });
        // The newest step of the user is the way into the view. Undoing it changes no name, and
        // the second undo takes back the rename. The second redo enters the view once more, so
        // act() tells true there.
        EXPECT_FALSE(act("Undo"));
        EXPECT_EQ(NamesOf({"P4"}), "Axle");
        EXPECT_FALSE(act("Undo"));
        EXPECT_EQ(NamesOf({"P4"}), "Shaft");
        EXPECT_FALSE(history.CanUndo());
        EXPECT_FALSE(act("Redo"));
        EXPECT_EQ(NamesOf({"P4"}), "Axle");
        EXPECT_TRUE(act("Redo"));
        // Undoes directly, without the page acting in between, so that the second way starts with
        // the same name.
        while (history.CanUndo())
            history.Undo();
        EXPECT_EQ(NamesOf({"P4"}), "Shaft");
        isClicked = true;
    }
}

TEST_F(ScriptedProperties, what_a_page_has_hidden_stays_so_when_the_user_takes_back_a_step) {
    GetCore().GetViewportManager()->GetViews().AddUnique(
        GetCore().GetViewManager()->CaptureView(GetViewport(), "Front", false));
    // Hides the part as a step of the page, while the digits 1 and 2 below hide parts as steps of
    // the user.
    const auto hide = [this] { ByItself([&] { Call("SetVisibility", Named("P1#"), 2, 0); }); };
    const std::map<char, std::function<void()>> actions = {
        {'v', [&] { Call("GoToView", "Front"); }},
        {'a', [&] { ByItself([&] { Put("Pos", 1); }); }},
        {'h', hide},
        {'1', [&] { Call("SetVisibility", Named("P1#"), 2, 0); }},
        {'2', [&] { Call("SetVisibility", Named("P2#"), 2, 0); }},
        {'s', [&] { Call("SetVisibility", Named("P1#P2#"), 1, 0); }},
        {'u', [&] { Call("Undo"); }},
        {'r', [&] { Call("Redo"); }}};
    // Each letter is one action from the map. In "2shu" the user hides P2 and shows both parts,
    // then the page hides P1. The undo takes back the showing, but P1 must stay hidden because of
    // the page.
    for (const char* const steps : {"vahu", "vuhru", "2shu", "2shuru", "1uhru"}) {
        SCOPED_TRACE(steps);
        for (const char* step = steps; *step; ++step)
            actions.at (*step)();
        EXPECT_EQ(GetPart("G1.P1").GetVisibilityMode(), LIT_MODE_HIDDEN);
        // The state at rest has to agree with the present one, or the part would come back when
        // its values are restored.
        EXPECT_EQ(GetPart("G1.P1").GetVisibilityAtRest(), LIT_INVISIBLE);
        // Shows both parts and forgets the steps, so that one sequence can't affect the next.
        ByItself([&] { Call("SetVisibility", Named("P1#P2#"), 1, 0); });
        GetCore().GetCommandManager()->ClearHistory();
    }
}

TEST_F(ScriptedProperties, what_a_page_does_in_answer_to_a_click_is_one_step) {
    Rename("P4#", "Axle");
    // Each click renames three parts, which the user takes back with a single undo. Two undos thus
    // lead from "B" past "A" to the first names.
    for (const char* const name : {"A", "B"})
        ByClick([&] {
            for (const char* const part : {"P1#", "P2#", "P3#"})
                Rename(part, name);
        });
    const auto names = [this] { return NamesOf({"G1.P1", "G1.P2", "G2.P3", "P4"}); };
    for (const auto& [method, expected] : {std::pair("Undo", "A A A Axle"),
                                           {"Undo", "Gear Bolt Bolt Axle"},
                                           {"Redo", "A A A Axle"}}) {
        Call(method);
        EXPECT_EQ(names(), expected);
    }
    // The page's own way back.
    ByClick([&] {
        Call("Undo");
        // For the page itself the three renames remain single steps. Its first undo takes back the
        // last of them, P3, and two more are needed for the others. The user's "Axle" is older and
        // isn't touched.
        EXPECT_EQ(names(), "A A Bolt Axle");
        Call("Undo");
        Call("Undo");
    });
    EXPECT_EQ(names(), "Gear Bolt Bolt Axle");
}

TEST_F(ScriptedProperties, a_map_gives_each_object_its_own_values) {
    // Makes the texts name objects by their readable ident, which the map below relies on.
    m_api.m_bUseGUID = false;
    const QString before = Call("GetActorsProperties", Named("P1#P4#")).toString();
    EXPECT_TRUE(before.contains(R"(Ident="G1.P1")"));
    // Objects can be given by ident or by name. The unknown one is passed over, and the call still
    // succeeds for the others.
    EXPECT_TRUE(Call("SetPropertyMap", R"(<CLitPropertyMap>
        <CLitModifiable Ident="G1.P1"><Actor.Name Value="A"/></CLitModifiable>
        <CLitModifiable Name="Shaft"><Actor.Name Value="B"/></CLitModifiable>
        <CLitModifiable Ident="Nobody"><Actor.Name Value="C"/></CLitModifiable></CLitPropertyMap>)")
                    .toBool());
    EXPECT_EQ(NamesOf({"G1.P1", "P4"}), "A B");
    EXPECT_TRUE(Call("SetPropertyMap", before).toBool());
    EXPECT_EQ(NamesOf({"G1.P1", "P4"}), "Gear Shaft");
    EXPECT_FALSE(Call("SetPropertyMap", "<CLitPropertyMap").toBool());
}

TEST_F(ScriptedProperties, a_label_called_after_its_text_gets_a_new_name_with_the_text) {
    const LitRef<CLitText> note = AddNote("G2");
    note->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawText>().get()).get());
    note->SetTextString("Remove");
    // The name is built from the text in the way the program does it, which marks it as one that
    // follows the text.
    note->SetDisplayName(MakeAnnotationName(LIT_WORD_LABEL, "Remove"));
    const QString map = R"(<CLitPropertyMap><CLitModifiable Ident="%1">%2</CLitModifiable>
        </CLitPropertyMap>)";
    const auto set = [&](const QString& values) {
        Call("SetPropertySet", Named(note->GetIdent() + "#"), Set(values));
        return note->GetDisplayName();
    };
    EXPECT_EQ(set(R"(<Text.String Value="Open"/>)"), "Label Open");
    Call("SetPropertyMap", map.arg(note->GetIdent(), R"(<Text.String Value="Lift"/>)"));
    EXPECT_EQ(note->GetDisplayName(), "Label Lift");
    // The whole set is handed back with another text but still with the old name "Label Lift".
    // That name wasn't changed, so it must not count as one chosen by the page.
    const QString told = Call("GetProperties", Named(note->GetIdent() + "#"), false, false)
                             .toString()
                             .replace(R"("Lift")", R"("Turn")");
    Call("SetPropertySet", Named(note->GetIdent() + "#"), told);
    EXPECT_EQ(note->GetDisplayName(), "Label Turn");
    // A name given along with the text wins. From then on the label doesn't follow its text.
    EXPECT_EQ(set(R"(<Text.String Value="Fit"/><Actor.Name Value="Own"/>)"), "Own");
    EXPECT_EQ(set(R"(<Text.String Value="Close"/>)"), "Own");
}

TEST_F(ScriptedProperties, lines_keep_their_names_when_a_page_numbers_them_anew) {
    const auto number = [this](const QString& idents, const QString& id) {
        Call("SetPropertySet", Named(idents), Set(R"(<Actor.BomId Value="%1"/>)").arg(id));
    };
    number("P1#", "1");
    number("P2#", "2");
    CLitKBOMManager& bom = *GetCore().GetBOMManager();
    // Descriptions belong to the lines of the list, so they have to move along when the numbers of
    // the parts change.
    bom.RenameItem("1", "Gear, complete");
    bom.RenameItem("2", "Bolt with nut");
    const auto names = [&] {
        QStringList lines;
        for (const LitRef<CLitBOMItem>& item : bom.GetSortedItems())
            lines << bom.GetItemBomId(item.get()) + ' ' + bom.GetItemDescription(item.get());
        lines.sort();
        return lines.join(", ").toStdString();
    };
    const std::string before = names();
    // P1 takes the number that P2 still has, and P4 takes that of P1. If the map were applied part
    // by part, lines would be mixed for a while and could lose or swap their descriptions.
    Call("SetPropertyMap", R"(<CLitPropertyMap>
        <CLitModifiable Ident="P4"><Actor.BomId Value="1"/></CLitModifiable>
        <CLitModifiable Ident="G1.P1"><Actor.BomId Value="2"/></CLitModifiable>
        <CLitModifiable Ident="G1.P2"><Actor.BomId Value="3"/></CLitModifiable></CLitPropertyMap>)");
    EXPECT_EQ(names(), "1 Shaft, 2 Gear, complete, 3 Bolt with nut");
    Call("Undo");
    EXPECT_EQ(names(), before);
    // The same change in single calls, with the numbers cleared first. The descriptions must
    // outlast the time in which these parts have no number.
    number("P1#P2#", "");
    number("P4#", "1");
    number("P1#", "2");
    number("P2#", "3");
    EXPECT_EQ(names(), "1 Shaft, 2 Gear, complete, 3 Bolt with nut");
}

TEST_F(ScriptedProperties, a_document_defines_properties_that_its_objects_have) {
    const auto define = [this](const QString& name, int type, int unit) {
        return Call("AddMetaPropertyDefinition", name, type, "Label", 8, unit, true, 1, 5).toBool();
    };
    EXPECT_TRUE(define("Price", 2, 0));
    // Such a definition is still accepted, but its type stays empty. The prefix is put before the
    // name even though this one begins with "meta." already.
    EXPECT_TRUE(define("meta.Odd", 6, 8)); // neither such a type nor such a unit
    const CLitMetaPropertyManager& definitions = *GetCore().GetPropertyManager();
    const CLitMetaPropertyDef* const price = definitions.FindDefinition("Meta.Price");
    ASSERT_TRUE(price);
    EXPECT_EQ(price->GetType(), "float");
    EXPECT_EQ(price->GetUnit(), "None");
    EXPECT_EQ(price->GetMaximum(), 5);
    EXPECT_TRUE(price->IsVisible());
    EXPECT_FALSE(price->IsAnimatable());
    ASSERT_TRUE(definitions.FindDefinition("Meta.meta.Odd"));
    EXPECT_EQ(definitions.FindDefinition("Meta.meta.Odd")->GetType(), "");
    EXPECT_TRUE(Call("GetAllMetaPropertyDefinitions").toString().contains("Meta.Price"));

    const QString value = Set(R"(<Meta.Price Value="3"/><Meta.Unknown Value="1"/>)");
    EXPECT_TRUE(Call("AddMetaProperties", Named("G1.P1#G2.P3#"), value).toBool());
    EXPECT_TRUE(Call("SetPropertySet", Named("P1#"), Set(R"(<Meta.Price Value="4"/>)")).toBool());
    const auto prices = [this] {
        std::string all;
        for (const char* const ident : {"P1#", "P3#", "P4#"})
            all += ValueOf(ident, "Meta.Price") + ' ';
        return all;
    };
    EXPECT_EQ(prices(), "4 3 none ");
    // A property without a definition is passed over, and the call succeeds for the defined one.
    EXPECT_EQ(ValueOf("P1#", "Meta.Unknown"), "none");
    // An entry without a value leaves the price at 4 instead of emptying it.
    Call("SetPropertyMap", R"(<CLitPropertyMap><CLitModifiable Ident="G1.P1"><Meta.Price/>)"
                           "</CLitModifiable></CLitPropertyMap>"); // no value to set
    // Who has the property keeps its value.
    Call("AddMetaProperties", Named("G1.P1#P4#"), value);
    // P4 had no price and gets 3, while P1 keeps its 4.
    EXPECT_EQ(prices(), "4 3 3 ");

    EXPECT_TRUE(Call("RemoveMetaProperties", R"(<CLitPropertyMap><CLitModifiable Ident="P4">
        <Meta.Price/></CLitModifiable></CLitPropertyMap>)")
                    .toBool());
    EXPECT_EQ(prices(), "4 3 none ");
    EXPECT_TRUE(Call("RemoveMetaPropertyDefinition", "Price").toBool());
    EXPECT_FALSE(Call("RemoveMetaPropertyDefinition", "Price").toBool());
    // With the definition the values disappear from all three objects. A second removal finds
    // nothing and returns false.
    EXPECT_EQ(prices(), "none none none ");
    // Nor does the file give them away.
    ASSERT_TRUE(Call("SaveVRK", m_user.path("sold.vrkXml"), "").toBool());
    QFile sold(m_user.path("sold.vrkXml"));
    ASSERT_TRUE(sold.open(QFile::ReadOnly));
    EXPECT_FALSE(sold.readAll().contains("Meta.Price"));
}

TEST_F(ScriptedProperties, values_that_nobody_defines_stop_no_script) {
    ASSERT_TRUE(Call("SaveVRK", m_user.path("a.vrkXml"), "").toBool());
    QFile file(m_user.path("a.vrkXml"));
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    const QByteArray known = file.readAll();
    // Each round alters one place in the text that was saved first: an undefined property, or
    // another version number.
    for (const auto& [before, after] :
         {std::pair("<Neutral>", R"(<Neutral><Meta.Lost Value="1"/>)"),
          {R"(Version="6.900000")", R"(Version="7.000000")"}}) {
        SCOPED_TRACE(after);
        m_user.write("a.vrkXml", QByteArray(known).replace(before, after));
        Open("a.vrkXml");
        // Opening may have asked something. Just the questions of the saving below are to be
        // counted.
        m_prompts.texts.clear();
        for (const char* const copy : {"b.vrkXml", "b.vrk"})
            EXPECT_TRUE(Call("SaveVRK", m_user.path(copy), "").toBool()) << copy;
        EXPECT_EQ(m_prompts.texts.join('\n').toStdString(), "");

        // People are still asked.
        m_prompts.answers = {platform::PromptAnswer::No};
        // Saving through the view of the program still asks, and the prepared "No" makes it return
        // false.
        EXPECT_FALSE(m_frame.GetView()->OnFileSave());
        EXPECT_EQ(m_prompts.texts.filter("Saving will remove them").size(), 1);
    }
}

TEST_F(ScriptedProperties, what_parts_of_an_inserted_product_are_given_is_saved) {
    const QString supplier = Set(R"(<Meta.Supplier Value="ACME"/>)");
    const auto define = [this] {
        Call("AddMetaPropertyDefinition", "Supplier", 3, "Supplier", 8, 0, false, 0, 0);
    };
    define();
    Call("AddMetaProperties", Named("G2.P3#"), supplier);
    ASSERT_TRUE(Call("SaveVRK", m_user.path("inner.vrkXml"), "").toBool());
    // A second document supplies the geometry that later replaces that of one inserted part.
    const LitRef<CLitVornic> other = MakeDocument();
    other->GetSceneManager()->CreateScene();
    AddPart(*other, *other->GetSceneManager()->GetAssyRoot(), "Wedge", "Wedge", 5);
    TakeInEverything(*other);
    ASSERT_TRUE(other->GetIOManager()->SaveByExtension({}, m_user.path("wedge.vrk"), {}));

    Open("parts.vrk");
    // The definition is needed again because another document is open now.
    define();
    // Four copies of the same product let each kind of change be checked by itself: a property
    // added, one removed, a neutral value and replaced geometry.
    for (const char* const name : {"a", "b", "c", "d"})
        ASSERT_TRUE(Call("AddProductIn2", m_user.path("inner.vrkXml"), "-1", name).toBool());
    ASSERT_EQ(ValueOf("b.G2.P3#", "Meta.Supplier"), "ACME");
    Call("AddMetaProperties", Named("a.P4#"), supplier);
    Call("RemoveMetaProperties", R"(<CLitPropertyMap><CLitModifiable Ident="b.G2.P3">
        <Meta.Supplier/></CLitModifiable></CLitPropertyMap>)");
    // Just the neutral value is set here. After reopening it must be the present one.
    Call("SetNeutralProperties", Named("c.P4#"), Set(R"(<Actor.BomId Value="7"/>)"));
    ASSERT_TRUE(
        Call("ReplaceGeometry", m_user.path("wedge.vrk"), "Wedge", Named("d.P4#")).toBool());
    ASSERT_TRUE(Call("SaveVRK", m_user.path("outer.vrkXml"), "").toBool());

    Open("outer.vrkXml");
    EXPECT_EQ(ValueOf("a.P4#", "Meta.Supplier"), "ACME");
    EXPECT_EQ(ValueOf("b.G2.P3#", "Meta.Supplier"), "none");
    EXPECT_EQ(ValueOf("c.P4#", "Actor.BomId"), "7");
    // The replaced part is 1 wide, while the same part in another copy still has its width of 10.
    // The new geometry therefore reaches the one object it was meant for.
    EXPECT_NEAR(GetPart("d.P4").GetWorldBound().GetSize().x, 1, 0.01);
    EXPECT_NEAR(GetPart("c.P4").GetWorldBound().GetSize().x, 10, 0.01);
}

TEST_F(ScriptedProperties, objects_return_to_their_neutral_values) {
    const QString part = Named("P1#"), bomId = Set(R"(<Actor.BomId Value="9"/>)");
    const auto values = [this] {
        return ValueOf("P1#", "Actor.BomId") + ',' + ValueOf("P1#", "Actor.GeometryType");
    };
    ASSERT_EQ(values(), ",0");
    EXPECT_TRUE(Call("SetNeutralProperties", part,
                     Set(R"(<Actor.BomId Value="7"/><Actor.GeometryType Value="2"/>)"))
                    .toBool());
    // Storing neutral values leaves the present ones alone: still no number, and the type 0.
    EXPECT_EQ(values(), ",0");
    // Of the text only the names count.
    EXPECT_TRUE(Call("RestoreNeutralProperties", part, bomId).toBool());
    // The text says 9 but the stored 7 comes out. The type isn't named in the text, so it stays 0.
    EXPECT_EQ(values(), "7,0");
    Call("Undo");
    EXPECT_EQ(values(), ",0");
    Call("RestoreNeutralProperties", part, "");
    // An empty text restores everything that was stored, here both the number 7 and the type 2.
    EXPECT_EQ(values(), "7,2");
    Call("Undo");

    // An empty text stores the present values as neutral. Restoring afterwards changes nothing, so
    // the 7 and 2 are gone for good.
    Call("SetNeutralProperties", part, ""); // the present ones
    Call("RestoreNeutralProperties", part, "");
    EXPECT_EQ(values(), ",0");
    EXPECT_FALSE(Call("SetNeutralProperties", "", bomId).toBool());
}

TEST_F(ScriptedProperties, filters_find_objects_by_their_properties) {
    const QString bolts = Set(R"(<Actor.Name Value="Bolt"/>)");
    // One matching property is enough: the shaft fits by its name and P3 by its number.
    const QString either = Set(R"(<Actor.Name Value="Shaft"/><Actor.BomId Value="7"/>)");
    const QString saved = R"(<CLitOperatorSet><Filter.Mode Value="0"/>)"
                          R"(<Operator Type="StringEqual"><Actor.Name Value="Gear"/></Operator>)"
                          R"(</CLitOperatorSet>)";
    Call("SetPropertySet", Named("P3#"), Set(R"(<Actor.BomId Value="7"/>)"));
    // With matchValue false an object needs just to have the property. GetOnFilter also finds the
    // assembly G2.
    const struct {
        const char* method;
        QString filter;
        bool matchValue;
        std::string found;
    } cases[] = {
        {"GetAllActorsOnFilter", bolts, true, "G1.P2 G2.P3"},
        {"GetAllActorsOnFilter", either, true, "G2.P3 P4"},
        {"GetAllActorsOnFilter", saved, true, "G1.P1"},
        {"GetAllActorsOnFilter", Set(R"(<No.Such.Thing Value="1"/>)"), false, ""},
        {"GetOnFilter", Set(R"(<Actor.Name Value="Cover"/>)"), true, "G2"},
        {"GetOnFilter", Set(R"(<Actor.GeometryType Value="0"/>)"), false, "G1.P1 G1.P2 G2.P3 P4"}};
    for (const auto& [method, filter, matchValue, found] : cases)
        EXPECT_EQ(MembersIn(Call(method, filter, matchValue).toString()), found)
            << filter.toStdString();

    EXPECT_TRUE(Call("SelectOnFilter", bolts, true).toBool());
    EXPECT_EQ(MembersIn(Get("Selection").toString()), "G1.P2 G2.P3");
    // A filter that can't be read finds nothing, but the call succeeds and empties the selection.
    // This is a step of its own, so one undo brings both bolts back.
    EXPECT_TRUE(Call("SelectOnFilter", "<nothing", true).toBool());
    EXPECT_EQ(MembersIn(Get("Selection").toString()), "");
    Call("Undo");
    EXPECT_EQ(MembersIn(Get("Selection").toString()), "G1.P2 G2.P3");
}

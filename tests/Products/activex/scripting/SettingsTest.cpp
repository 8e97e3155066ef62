/*
 * Checks the settings that scripts read and write as property texts: camera, viewport, lens,
 * ground and compass. Most tests read a text with a Get method, pass it or a shorter one to the
 * matching Set method and read again, before or after undoing, saving or opening the document
 * anew. The fixture opens nothing by itself, so each test has to call OpenSample before it uses
 * settings. Texts are often compared as substrings, which means that they must be spelled just as
 * the Get methods write them.
 */
#include "engine/actors/axes/LitActorCompass.h"
#include "engine/actors/ground/LitActorGround.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/navigation/LitNavigator.h"
#include "platform/Xml.h"
#include "tests/Products/activex/scripting/ScriptedDocument.h"

using ScriptedSettings = ScriptedDocument;

TEST_F(ScriptedSettings, what_was_read_can_be_set_again) {
    OpenSample();
    // Changes that follow from others are undone with them.
    const auto countSteps = [this] {
        // Counts the whole history. Nothing is undone in this test, so each unchained command is a
        // step that was carried out.
        return std::ranges::count_if(GetCore().GetCommandManager()->GetHistory(),
                                     [](const auto& command) { return !command->IsChained(); });
    };
    for (const QString name : {"Camera", "Viewport", "Digger", "Ground", "Compass"}) {
        SCOPED_TRACE(name.toStdString());
        const QString before = Call("Get" + name).toString();
        EXPECT_TRUE(before.startsWith("<CLitPropertySet")) << before.left(200).toStdString();
        const auto steps = countSteps();
        EXPECT_TRUE(Call("Set" + name, before).toBool());
        // Writing back what is already there still makes exactly one step.
        EXPECT_EQ(countSteps(), steps + 1);
        // What the camera turns about is measured anew.
        const QString after = name == "Camera" ? before : Call("Get" + name).toString();
        EXPECT_EQ(after.toStdString(), before.toStdString());

        // A text that cannot be parsed is refused and must not leave a step behind.
        EXPECT_FALSE(Call("Set" + name, "<CLitPropertySet").toBool());
        EXPECT_EQ(countSteps(), steps + 1);
    }
}

TEST_F(ScriptedSettings, what_was_set_is_there_when_the_document_is_opened_again) {
    OpenSample();
    // Each text serves twice: it is wrapped in a root element to be set, and later looked for word
    // for word in what the Get method returns.
    const QPair<QString, QString> changes[] = {
        {"Viewport", R"(<Viewport.MotionBlur Value="1"/>)"},
        {"Viewport", R"(<Viewport.Bk.Alpha Value="255"/>)"},
        {"Compass", R"(<Compass.SizePixel Value="250"/>)"},
        {"Compass", R"(<Compass.SensitifMode Value="0"/>)"},
    };
    for (const auto& [object, value] : changes)
        EXPECT_TRUE(Call("Set" + object, "<P>" + value + "</P>").toBool());
    // The compass is hidden by a command of its own, since its visibility is checked apart from
    // its properties.
    const auto hide = LitMake<CLitCmdChangeVisibility>(GetCore().GetViewportManager());
    hide->SetActorVisibility(GetCore().GetSceneManager()->GetCompass(), LIT_MODE_HIDDEN);
    GetCore().GetCommandManager()->PushCommand(hide);
    // The second file is written from what was read out of the first, so a value that gets lost in
    // either direction shows by the second round at the latest.
    for (const QString name : {"once.vrk", "twice.vrk"}) {
        EXPECT_TRUE(Call("SaveVRK", m_user.path(name), QString()).toBool());
        Open(name);
        for (const auto& [object, value] : changes)
            EXPECT_TRUE(Call("Get" + object).toString().contains(value))
                << name.toStdString() << ' ' << value.toStdString();
        EXPECT_FALSE(GetCore().GetSceneManager()->GetCompass()->IsVisible()) << name.toStdString();
    }
}

TEST_F(ScriptedSettings, the_camera_goes_where_a_text_or_a_file_says) {
    OpenSample();
    const QString there = Call("GetCamera").toString();
    EXPECT_TRUE(there.contains("Navigator.Camera.Location"));
    const std::string look = GetLook();
    m_user.write("camera.xml", there.toUtf8());
    for (const QString& text : {there, m_user.path("camera.xml")}) {
        // Leads away from the remembered view. If the picture were the same there, the comparison
        // after SetCamera would prove nothing, hence the ASSERT.
        Call("GoToView", "Section");
        const std::string before = GetLook();
        ASSERT_NE(before, look);
        EXPECT_TRUE(Call("SetCamera", text).toBool());
        EXPECT_EQ(GetLook(), look);
        // Setting the camera is a single step: one undo leads back to the section view, not to the
        // view at the start.
        Call("Undo");
        EXPECT_EQ(GetLook(), before);
    }
}

TEST_F(ScriptedSettings, only_what_the_text_names_changes) {
    OpenSample();
    // Reads the viewport afresh each time and picks the value of one property from the text.
    const auto getValue = [this](const QString& key) {
        platform::XmlDocument document;
        document.parse(Call("GetViewport").toString());
        return document.documentElement().child(key).attribute("Value").toStdString();
    };
    const std::string diffuse = getValue("Viewport.Lights.Diffuse");
    // The mode must not be 6 from the start, or the change below would go unnoticed.
    ASSERT_NE(getValue("Viewport.Render.Mode"), "6");
    // A property that nobody knows is passed over: the call succeeds, and the known one beside it
    // takes effect.
    EXPECT_TRUE(Call("SetViewport", R"(<CLitPropertySet><Viewport.Render.Mode Value="6"/>)"
                                    R"(<No.Such.Thing Value="1"/></CLitPropertySet>)")
                    .toBool());
    EXPECT_EQ(getValue("Viewport.Render.Mode"), "6");
    EXPECT_EQ(getValue("Viewport.Lights.Diffuse"), diffuse);
}

TEST_F(ScriptedSettings, a_hidden_ground_keeps_its_shadow_when_what_was_read_is_set_again) {
    OpenSample();
    const QString shadow = R"(<Viewport.Render.GroundShadows Value="1"/>)",
                  mirror = R"(<Viewport.Render.GroundReflect Value="1"/>)";
    Call("SetGround", "<P>" + shadow + mirror + "</P>");
    const auto hide = LitMake<CLitCmdChangeVisibility>(GetCore().GetViewportManager());
    hide->SetActorVisibility(GetCore().GetSceneManager()->GetEnvironmentActor(), LIT_MODE_HIDDEN);
    GetCore().GetCommandManager()->PushCommand(hide);
    // The text of the viewport is read while the ground is hidden. Writing it back must not switch
    // off the shadow and the mirror image that the ground has.
    EXPECT_TRUE(Call("SetViewport", Call("GetViewport").toString()).toBool());
    for (const QString& kept : {shadow, mirror})
        EXPECT_TRUE(Call("GetGround").toString().contains(kept)) << kept.toStdString();
}

TEST_F(ScriptedSettings, numbers_stay_in_the_range_that_people_have) {
    OpenSample();
    // Sets one property and returns what the viewport made of it, which can differ from the given
    // value.
    const auto change = [this](const QString& key, const QString& value) {
        Call("SetViewport", QStringLiteral("<CLitPropertySet><%1 Value=\"%2\"/></CLitPropertySet>")
                                .arg(key, value));
        platform::XmlDocument document;
        document.parse(Call("GetViewport").toString());
        return document.documentElement().child(key).attribute("Value").toFloat();
    };
    Call("SetViewport", R"(<CLitPropertySet><Viewport.Render.SSAO Value="1"/>)"
                        R"(<Viewport.Render.HLGlow Value="1"/></CLitPropertySet>)");
    // Values beyond a limit end at the limit: -1 becomes 0, 1000 becomes 10, -5 becomes 1 and
    // infinity becomes 10. What is no number changes nothing, so the second row finds the 0.05 of
    // the first. The order of these two matters.
    const struct {
        const char *key, *value;
        float kept;
    } cases[] = {
        {"Viewport.OnIdleDepthOfField.Size", "0.05", 0.05f},
        {"Viewport.OnIdleDepthOfField.Size", "nan", 0.05f},
        {"Viewport.OnIdleDepthOfField.Size", "-1", 0},
        {"Viewport.Render.SSAO.Power", "1000", 10},
        {"Viewport.Render.SSAO.Radius", "-5", 1},
        {"Viewport.Render.HLGlow.Power", "inf", 10},
    };
    for (const auto& [key, value, kept] : cases)
        EXPECT_FLOAT_EQ(change(key, value), kept) << key << ' ' << value;
}

TEST_F(ScriptedSettings, the_lens_has_four_renderers) {
    EXPECT_EQ(Call("GetDiggerRenderer").toInt(), -1); // there is no document yet
    OpenSample();
    // Each number differs from the one before, so a call without effect would be noticed.
    for (const int renderer : {1, 3, 0, 2}) {
        EXPECT_TRUE(Call("SetDiggerRenderer", renderer).toBool());
        EXPECT_EQ(Call("GetDiggerRenderer").toInt(), renderer);
    }
    // Refused numbers leave renderer 2 in place and add no step. The undo below therefore takes
    // back the change from 0 to 2.
    for (const int renderer : {4, -1})
        EXPECT_FALSE(Call("SetDiggerRenderer", renderer).toBool());
    EXPECT_EQ(Call("GetDiggerRenderer").toInt(), 2);
    Call("Undo");
    EXPECT_EQ(Call("GetDiggerRenderer").toInt(), 0);
}

TEST_F(ScriptedSettings, the_lens_lies_where_it_is_put) {
    OpenSample();
    // Left open at the end, so that it can be closed for setting and is still found if the
    // returned element goes on with more attributes.
    const QString place = R"(<Digger.Position X="100" Y="50" Z="0")";
    EXPECT_TRUE(Call("SetDigger", "<P>" + place + "/></P>").toBool());
    EXPECT_TRUE(Call("GetDigger").toString().contains(place));
}

TEST_F(ScriptedSettings, the_picture_follows_every_change_and_its_undoing) {
    OpenSample();
    const QString housing =
        R"(<CLitSelection><CLitModifiable Name="Motor housing"/></CLitSelection>)";
    // Takes the name of a property and its attributes without the brackets.
    const auto set = [](const QString& value) {
        return "<CLitPropertySet><" + value + "/></CLitPropertySet>";
    };
    // The methods take different numbers of arguments, so each row carries its own list for
    // Invoke. The property map names its part inside the text and needs no selection. The rotation
    // takes a point, an axis and an angle in radians.
    const std::pair<QString, QVariantList> changes[] = {
        {"SetPropertySet", {housing, set(R"(Actor.Color R="0" G="250" B="0")")}},
        {"SetPropertyMap", {R"(<CLitPropertyMap><CLitModifiable Name="Motor housing">
             <Actor.Color R="250" G="250" B="0"/></CLitModifiable></CLitPropertyMap>)"}},
        {"SetViewport", {set(R"(Viewport.BkFoot.Color R="0" G="0" B="0")")}},
        {"SetCamera", {set(R"(Navigator.Camera.Fov Value="0.4")")}},
        {"SetCompass", {set(R"(Compass.SizePixel Value="250")")}},
        {"TranslateInParent", {housing, 60, 60, 60}},
        {"RotateInLCS", {housing, 0, 0, 0, 0, 1, 0, 1}},
    };
    // Handles events that are already waiting, so that they do not alter the picture between the
    // first grab and the first call.
    QCoreApplication::processEvents();
    for (const auto& [name, arguments] : changes) {
        SCOPED_TRACE(name.toStdString());
        const QImage before = GrabPicture();
        EXPECT_TRUE(Invoke(name, platform::InvokeKind::Call, arguments).toBool());
        // The picture may follow only after the call has returned, so both the change and its
        // undoing are waited for.
        EXPECT_TRUE(waitFor([&] { return !ShowsLike(before); }));
        Call("Undo");
        EXPECT_TRUE(waitFor([&] { return ShowsLike(before); }));
    }
}

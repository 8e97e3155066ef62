/*
 * Checks that values changed in a showcase document survive saving and opening. SetUp writes the
 * showcase once without and once with a view; a ShownDocument opens one of them in a player
 * window, at rest, in the view or at a marker. MakeChanges chooses other values,
 * ChangedValues::Edit applies them, and ListLost saves, opens the result in the same mode and
 * compares the two documents object by object. It returns a text with a line for each value that
 * got lost, apart from EXCEPTIONS, so an empty text means success. Other tests compare files byte
 * by byte or look at the edited document itself.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/scenario/LitScenarioManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "Fennix/meta/LitMetaPropertyDef.h"
#include "gui/player/LitOGLWnd.h"
#include "samples/showcase/Showcase.h"
#include "tests/engine/animation/scenario/ScenarioFiles.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/engine/storage/SameDocument.h"
#include "tests/samples/ChangedValues.h"
#include "tests/support/ScriptedPrompts.h"

#include <QRegularExpression>

namespace {

// SetUp puts a marker here and ShownDocument goes to the same time, so both have to use this
// constant.
constexpr std::int32_t MARKER_TIME = 40;

// The modes are bits, so that an exception can hold for several: 7 is 1 + 2 + 4. A document is
// opened in one of the first three; ANY_MODE belongs in the table of exceptions.
enum Mode { AT_REST = 1, VIEW_SHOWN = 2, AT_MARKER = 4, ANY_MODE = 7 };

/// Values that the opened document needn't show as they were.
constexpr struct {
    // The bits of the modes in which the exception holds.
    int m_nModes;
    /// Of "class property".
    const char* m_pPattern;
    const char* m_pReason;
} EXCEPTIONS[] = {
    {VIEW_SHOWN, "^CLit(Viewport|CameraActor) ", "a view takes them when it is updated"},
    {VIEW_SHOWN,
     "^CLit(KAssy\\w+|Actor(Mesh|Prim|Point|Axis|CurveWire)|CuttingLine) "
     "(Actor\\.(Alpha|Color|Emission|Env|InertiaAxes|LayerOpacity|Location|Outline|Priority|Pulse|"
     "Hatch|Shininess)|(ActorCurve|ActorPoint|Axis|Cube|Domain1|Primitive|Texture)\\.|"
     "Text.StayOnTop)",
     "a view takes the place and look of parts when it is updated"},
    {ANY_MODE, "^CLitQuotationCoord Text.String$", "tells where the measured point lies"},
    {ANY_MODE, "PathAssociative Actor.Location$", "lies where its points lie"},
    {ANY_MODE, "Text.Callout2D$", "follows from the camera, which is changed too"},
    {ANY_MODE, "TextPaperSpace Widget.Height$", "fits the text"},
    {ANY_MODE, "Ground.LocalLocation$", "lies under the model before the next picture"},
};

/// These decide what other values mean or where they are shown: they are changed by themselves.
constexpr QStringView DECIDING[] = {
    u"Actor.Env.Effect",
    u"ActorArrow.AspectRatio",
    u"Text.CalloutAlignment",
    u"VectorImage.Shape",
    u"Widget.Autofit",
    u"CoordinateSystem.Enabled",
    u"Quotation.Coordonnee.NetGUID",
};

// The name is "class property". A pattern may match anywhere in it unless it is tied with ^ or $,
// so "PathAssociative Actor.Location$" covers each class whose name ends that way. At the marker
// an entry for VIEW_SHOWN is passed over, as 2 & 4 is 0.
bool IsException(Mode mode, const QString& name) {
    return std::ranges::any_of(EXCEPTIONS, [&](const auto& exception) {
        return exception.m_nModes & mode &&
               name.contains(QRegularExpression(QLatin1String(exception.m_pPattern)));
    });
}

/// The document in a window of the player.
class ShownDocument {
public:
    // Scene and window are there before the model is opened, so it is loaded as in a running
    // player. The mode is applied last, since the marker's time and the view have a meaning only
    // once the content is there.
    ShownDocument(const QString& path, Mode mode) {
        m_core->GetSceneManager()->CreateScene();
        m_window.SetVornic(m_core.get());
        EXPECT_TRUE(m_window.Create());
        m_core->GetIOManager()->OpenModel(path);
        m_core->GetSceneManager()->UpdateScene();
        m_window.ShowDocument();
        if (mode == AT_MARKER) m_core->GetKeyframer()->SetTimePos(MARKER_TIME, nullptr, true);
        // Only VIEW_SHOWN goes on from here. It needs a file that has a view, which GetPath sees
        // to.
        if (mode != VIEW_SHOWN) return;
        CLitUICommands(m_core->GetCurrentViewport(), m_core.get()).ActivateViewLink("ref:first");
        EXPECT_TRUE(m_core->GetCurrentView());
    }

    CLitVornic& GetCore() const { return *m_core; }

    /// By their identifiers: parts, marks, widgets, hot spots, the ground, the viewport and others.
    std::map<QString, CLitModifiable*> ListObjects() const {
        // emplace keeps the first entry for an identifier, so a node stays even if the registry
        // lists something under the same one. The map is sorted by identifier, which gives callers
        // the same order each time the same file is opened.
        std::map<QString, CLitModifiable*> objects;
        for (CLitAssyNode* const node : same::ListNodes(*m_core))
            objects.emplace(node->GetIdent(), node);
        for (const auto& [ident, object] : m_core->GetObjGlobalServer()->GetRegistry().GetSorted())
            objects.emplace(ident, object.get());
        auto* const bom = m_core->GetInterface<CLitIBOMInfoOwner>();
        // Entered under a fixed name, by which it is found again in the other document.
        objects.emplace("BOMInfo", bom->GetBOMInfoObject());
        return objects;
    }

private:
    // Declared before the window, so that the window goes first and the document is still held
    // while it does.
    const LitRef<CLitVornic> m_core = MakeDocument();
    CLitOGLWnd m_window;
};

/// Pictures from elsewhere go into the package.
class WithPictures : public ScriptedPrompts {
    platform::PromptAnswer ask(const platform::Prompt&) override {
        return platform::PromptAnswer::No;
    }
};

QString ToText(const CLitProperty* value) {
    // A missing value thus reads differently from one that is there, and can be put into messages
    // like any other.
    if (!value) return QStringLiteral("none");
    platform::XmlDocument document;
    // Stays in force until the function ends, so it covers the writing below.
    const CLitProperty::SaveSwitch all(CLitProperty::SaveSwitch::ALL);
    value->WriteXml(document.root());
    // Leaves out the bracket, the name and the character after it, for Actor.Alpha 11 + 2 = 13
    // characters, and the last two characters at the end.
    return document.toText().mid(value->GetName().size() + 2).chopped(2);
}

/// The showcase with everything in sight, and what people do to it.
class KeptShowcaseTest : public testing::Test {
protected:
    void SetUp() override {
        const LitRef<CLitVornic> core = MakeDocument();
        MakeShowcase(*core, m_folder.path());
        // Added before the first save, so both files have the marker.
        core->GetKeyframer()->AddMarker(LitMake<CLitMarker>(MARKER_TIME, QStringLiteral("Lifted")));
        LitActorList actors;
        core->GetSceneManager()->GetAllActors(actors);
        // Hidden objects don't take every value.
        for (CLitActor* const actor : actors) {
            actor->SetVisibilityState(LIT_LIVING, false);
            core->GetViewportManager()->SetActorVisibilityMode(actor, LIT_MODE_SHOWN);
            AddUserProperties(*core, *actor);
        }
        // A document with views opens with the first of them.
        CLitFList<CLitView>& views = core->GetViewportManager()->GetViews(CLitView::LIT_VIEW);
        // The views are cleared before the first save and one is added before the second, so the
        // two files differ in the view and share the rest.
        views.Clear();
        core->GetSceneManager()->GetSceneRoot();
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, m_withoutView, {}));

        const auto view = LitMake<CLitView>(core.get(), CLitView::LIT_VIEW);
        view->SetDisplayName("Everything");
        // The view shows all actors, so activating it doesn't hide any of those that are to be
        // changed.
        view->AddAllToState(LIT_MODE_SHOWN, actors);
        views.AddUnique(view);
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, m_withView, {}));
    }

    /// One of each type.
    static void AddUserProperties(CLitVornic& core, CLitActor& actor) {
        // Other classes are left as they are; the meshes are enough to carry user properties
        // through saving.
        if (actor.GetClassName() != u"CLitActorMesh") return;
        for (const char* const type : {"bool", "int", "uint", "long", "ulong", "float", "double",
                                       "date", "string", "color", "link", "path"}) {
            // The type ends the name, as in "Meta.Any.float", so each type has a definition of its
            // own.
            const auto definition =
                LitMake<CLitMetaPropertyDef>(QStringLiteral("Meta.Any.") + QLatin1String(type));
            definition->SetType(QLatin1String(type));
            core.GetPropertyManager()->AddDefinition(definition);
            actor.AddMetaProperty(definition->CreateProperty());
            // Names the property among those with a value at rest, besides giving it to the actor.
            actor.AddNeutralProperty(definition->GetID());
        }
    }

    const QString& GetPath(Mode mode) const {
        // A document with a view would open in it, so the modes at rest and at the marker need the
        // file without one.
        return mode == VIEW_SHOWN ? m_withView : m_withoutView;
    }

    /// Other values for the first object of each class: all, or the one at a place in the order of
    /// its properties.
    LitRef<CLitPropertyMap> MakeChanges(const ShownDocument& document, int place = -1) const {
        // The map only describes the changes; nothing happens to the document until the caller
        // passes it to ChangedValues::Edit.
        const auto changes = LitMake<CLitPropertyMap>();
        std::set<QString> classes;
        bool hasCurrentSystem = false;
        std::vector<CLitProperty*> values;
        for (const auto& [ident, object] : document.ListObjects()) {
            // Only the first object of a class, in the order of identifiers, gets past this. The
            // choice is the same for each opening of a file, so a place means the same property in
            // the next round.
            if (!classes.insert(object->GetClassName()).second) continue;
            const LitRef<CLitPropertySet> others = m_others.MakeOthers(*object);
            values.clear();
            others->GetProperties(values);
            // Cuts out one value, or none past the end: of 3 values, place 1 leaves the second and
            // place 5 leaves an empty range. Once that is so for all classes the map stays empty,
            // which tells the caller to stop. The new vector is complete before it replaces the
            // one its iterators point into.
            if (place >= 0)
                values = {values.begin() + std::min(place, int(values.size())),
                          values.begin() + std::min(place + 1, int(values.size()))};
            for (CLitProperty* const value : values) {
                // Left out only when everything is changed together; with a place these properties
                // get their turn too, alone.
                if (place == -1 && std::ranges::count(DECIDING, value->GetName())) continue;
                // Two coordinate systems can't both become the current one.
                if (value->GetName() == u"CoordinateSystem.Enabled" &&
                    std::exchange(hasCurrentSystem, true))
                    continue;
                changes->SetProperty(object, value);
            }
        }
        return changes;
    }

    /// Saves what was changed and opens it again. Returns a line for each value that isn't there:
    /// of the changed ones, or of all that the changed objects have.
    std::string ListLost(const CLitPropertyMap& changes, const ShownDocument& edited, Mode mode,
                         const QString& name, bool all = false) const {
        const QString path = m_folder.filePath(name);
        // This isn't empty, so a caller that expects an empty text fails with it.
        if (!edited.GetCore().GetIOManager()->SaveByExtension({}, path, {})) return "not saved";
        // Opened in the mode of the edited document, as the present values depend on the time and
        // the view.
        const ShownDocument opened(path, mode);
        const std::map<QString, CLitModifiable*> objects = opened.ListObjects();
        QStringList lost;
        std::vector<CLitProperty*> values;
        // The two documents have objects of their own, so they are matched by identifier and not
        // by pointer.
        for (const auto& [ident, object] : edited.ListObjects()) {
            // Objects without changes have no set in the map and are not compared.
            const LitRef<CLitPropertySet> changed = changes.FindObjectSet(object);
            if (!changed) continue;
            const auto twin = objects.find(ident);
            // With all, the untouched values of a changed object are compared as well, which
            // reveals side effects that saving loses.
            const LitRef<CLitPropertySet> set = all ? object->CreatePropertySet() : changed;
            values.clear();
            set->GetProperties(values);
            for (const CLitProperty* const value : values) {
                // What counts is the value the edited object has now, not the one that was asked
                // for: if the object adjusted it, the adjusted one has to come back.
                const LitRef<CLitProperty> kept = object->GetPropertyById(value->GetID());
                // Values that aren't meant for the file can't be expected from it.
                if (!kept || !kept->ShouldSave()) continue;
                // An object that is missing after opening gives null here, so each of its values
                // is listed as "none".
                const LitRef<CLitProperty> found =
                    twin == objects.end() ? nullptr : twin->second->GetPropertyById(kept->GetID());
                const QString what = object->GetClassName() + u' ' + kept->GetName();
                if ((!found || !same::IsSameValue(*kept, *found, 1e-3f)) &&
                    !IsException(mode, what))
                    lost << QStringLiteral("%1: %2, not %3")
                                .arg(what, ToText(found.get()), ToText(kept.get()));
            }
        }
        return lost.join(u'\n').toStdString();
    }

    // Comes first because the paths and m_others below are made from it.
    const QTemporaryDir m_folder;
    const QString m_withoutView = m_folder.filePath("without.vrk");
    const QString m_withView = m_folder.filePath("with.vrk");
    const ChangedValues m_others{m_folder.path()};
    WithPictures m_prompts;
};

// The same fixture under a name of its own, by which a test filter can choose or leave out the
// long test.
class LongKeptShowcaseTest : public KeptShowcaseTest {};

} // namespace

TEST_F(KeptShowcaseTest, everything_that_was_changed_is_there_again) {
    for (const Mode mode : {AT_REST, VIEW_SHOWN, AT_MARKER}) {
        // Each mode starts from an unchanged document, which is then saved in all three formats
        // after a single edit.
        const ShownDocument edited(GetPath(mode), mode);
        const LitRef<CLitPropertyMap> changes = MakeChanges(edited);
        ChangedValues::Edit(edited.GetCore(), *changes);
        for (const char* const name : {"edited.vrk", "edited.vrkXml", "edited.vrkProj"})
            EXPECT_EQ(ListLost(*changes, edited, mode, name, true), "")
                << name << ", mode " << mode;
    }
}

TEST_F(KeptShowcaseTest, files_beside_the_document_stay_the_same_until_something_is_changed) {
    CLitPreferences::GetInstance().SetCacheViewsImages(true); // as the player finds it
    // A folder of its own keeps the files of SetUp out of the listing.
    QDir(m_folder.path()).mkdir("loose");
    const QDir folder(m_folder.filePath("loose"));
    const QString path = folder.filePath("a.vrkXml");
    // The thumbnails are made before the save. A failed assertion leaves only this lambda, not the
    // test.
    const auto save = [&path](const ShownDocument& document) {
        document.GetCore().GetViewportManager()->MakeViewThumbnails(true, true);
        ASSERT_TRUE(document.GetCore().GetIOManager()->SaveByExtension({}, path, {}));
    };
    const auto read = [&folder] {
        std::map<QString, QByteArray> files;
        // The document itself tells of each save.
        for (const QString& name :
             folder.entryList({"*.vrkGeom", "*.vrkSce", "*.vrkView", "View*"})) {
            QFile file(folder.filePath(name));
            EXPECT_TRUE(file.open(QFile::ReadOnly));
            files[name] = file.readAll();
        }
        return files;
    };
    {
        // The block closes the edited document before its file is opened again.
        const ShownDocument edited(m_withView, AT_MARKER);
        ChangedValues::Edit(edited.GetCore(), *MakeChanges(edited));
        save(edited);
    }
    // Wires that came without a material have one from now on.
    save(ShownDocument(path, AT_REST));
    // The files to compare with come from the second save, when a document has been opened and
    // saved without an edit.
    const std::map<QString, QByteArray> files = read();
    EXPECT_EQ(files.size(), 4u);
    // Each mode opens, saves and compares with the same first reading, so small changes would not
    // go unnoticed by adding up. A file name that wasn't there before makes at() throw, which
    // fails the test.
    for (const Mode mode : {AT_REST, VIEW_SHOWN, AT_MARKER}) {
        save(ShownDocument(path, mode));
        for (const auto& [name, content] : read())
            EXPECT_TRUE(content == files.at(name)) << name.toStdString() << ", mode " << mode;
    }
}

// Writes by hand a document whose group "unit" is an instance of the showcase without a view. Its
// frame turns the product a quarter about Z, as its X axis points along Y, and puts its origin at
// (5, 6, 7). The changes are made to objects within that product and saved with the outer
// document.
TEST_F(KeptShowcaseTest, what_was_changed_in_a_linked_document_is_there_again) {
    const QString path = m_folder.filePath("around.vrkXml");
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    // In another unit, and moved.
    file.write(
        R"(<DocumentVRK Version="6.9"><Server Type="CLitUnitManager"><Unit.Length Type="0" )"
        R"(Range="5" RangeLitToSI="5"/></Server><Server Type="CLitServerModifiable">)"
        R"(<CLitAssyRoot Ident="-1"><CLitAssyGroup Ident="unit" IsInstanceOf="without.vrk">)"
        R"(<Neutral><Actor.Location><Frame><Origin X="5" Y="6" Z="7"/><VX X="0" Y="1" Z="0"/>)"
        R"(<VY X="-1" Y="0" Z="0"/></Frame></Actor.Location></Neutral></CLitAssyGroup>)"
        R"(</CLitAssyRoot></Server></DocumentVRK>)");
    file.close();
    // The linked file has no view, so VIEW_SHOWN is left out.
    for (const Mode mode : {AT_REST, AT_MARKER}) {
        const ShownDocument edited(path, mode);
        // Saved over itself while nothing is changed. The edits below go to another file, so the
        // second mode begins with an unedited document too.
        ASSERT_TRUE(edited.GetCore().GetIOManager()->SaveByExtension({}, path, {}));
        ASSERT_TRUE(file.open(QFile::ReadOnly));
        EXPECT_FALSE(file.readAll().contains("ListChanged")) << "nobody has changed anything";
        file.close();
        const LitRef<CLitPropertyMap> all = MakeChanges(edited);
        const auto changes = LitMake<CLitPropertyMap>();
        // Keeps what lies within the product. The group itself is "unit" without a dot and is left
        // out, like objects of the outer document. A class whose first object lies outside is
        // therefore not tried.
        for (const auto& [object, set] : all->GetObjectSets())
            if (object->GetIdent().startsWith(u"unit.")) changes->SetObjectSet(object.get(), set);
        ChangedValues::Edit(edited.GetCore(), *changes);
        EXPECT_EQ(ListLost(*changes, edited, mode, "edited.vrkXml", true), "") << "mode " << mode;
        const CLitAssyNode* const unit = edited.GetCore().GetSceneManager()->FindNodeByPath("unit");
        // Still an instance after edit and save: the changes must not turn the linked product into
        // a part of this document.
        EXPECT_NE(dynamic_cast<const CLitAssyGroup*>(unit)->GetInstanceOfPath(), "");
    }
}

TEST_F(KeptShowcaseTest, everything_that_was_changed_stays_when_another_animation_is_opened) {
    const ShownDocument edited(GetPath(AT_REST), AT_REST);
    const LitRef<CLitPropertyMap> changes = MakeChanges(edited);
    ChangedValues::Edit(edited.GetCore(), *changes);
    // Taken after the edit and before the other animation is loaded, so the comparison below is
    // with what the objects made of the changes.
    changes->CaptureValues();
    const QString path = m_folder.filePath("other.vrkSce");
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(scenario::File({}));
    // Closed before loading, so that the whole content is on the disk.
    file.close();
    ASSERT_TRUE(edited.GetCore().GetScenarioManager()->LoadScenario(path));
    edited.GetCore().GetSceneManager()->GetSceneRoot();
    std::vector<CLitProperty*> values;
    for (const auto& [object, set] : changes->GetObjectSets()) {
        values.clear();
        set->GetProperties(values);
        for (const CLitProperty* const value : values) {
            // The object is asked directly, as the document stays open and nothing is saved. The
            // texts have to be equal to the last character, unlike in ListLost, which allows 1e-3.
            const LitRef<CLitProperty> found = object->GetPropertyById(value->GetID());
            EXPECT_EQ(ToText(found.get()), ToText(value))
                << object->GetClassName().toStdString() << ' ' << value->GetName().toStdString();
        }
    }
}

TEST_F(KeptShowcaseTest, what_follows_on_another_change_is_there_again) {
    using Story = std::vector<std::pair<QStringView, QStringView>>;
    // Each story is a row of changes to be made one after the other, given as class and property.
    // The order matters, since the later one touches what the earlier one decided.
    const Story stories[] = {
        // The picture is the effect's.
        {{u"CLitActorMesh", u"Actor.Env.Effect"}, {u"CLitActorMesh", u"Actor.Env.Map.Path"}},
        // One coordinate system is the current one, or none.
        {{u"CLitCS", u"CoordinateSystem.Enabled"}, {u"CLitGrid", u"CoordinateSystem.Enabled"}},
        {{u"CLitCS", u"CoordinateSystem.Enabled"},
         {u"CLitViewport", u"Quotation.Coordonnee.NetGUID"}},
    };
    for (const Story& story : stories)
        for (const Mode mode : {AT_REST, AT_MARKER}) {
            const ShownDocument edited(GetPath(mode), mode);
            const auto all = LitMake<CLitPropertyMap>();
            for (const auto& [kind, key] : story) {
                // Each step is an edit of its own, and the next value is derived from what the
                // object has after it. In one map, both would start from the state before the
                // story.
                const auto step = LitMake<CLitPropertyMap>();
                for (const auto& [ident, object] : edited.ListObjects()) {
                    // All objects of the class are changed here, not only the first as in
                    // MakeChanges.
                    if (object->GetClassName() != kind) continue;
                    const LitRef<CLitProperty> other =
                        m_others.MakeOther(*object->GetPropertyById(IdOf(key)));
                    step->SetProperty(object, other);
                    all->SetProperty(object, other);
                }
                ChangedValues::Edit(edited.GetCore(), *step);
            }
            // Compared with the edited document as it is after the last step. If the second step
            // took back the first, that outcome is what has to be found again.
            EXPECT_EQ(ListLost(*all, edited, mode, "edited.vrk"), "")
                << story.back().second.toString().toStdString() << ", mode " << mode;
        }
}

TEST_F(KeptShowcaseTest, what_a_change_brings_about_in_other_values_is_there_again) {
    // One property for each class, chosen because other values depend on it. Classes that aren't
    // listed stay unchanged.
    const std::map<QString, QStringView> keys = {
        {"CLitActorGround", u"Ground.Auto.Fit"}, {"CLitRLArrowLinear", u"ActorArrow.AspectRatio"},
        {"CLitQuotationArc", u"Actor.Attach0"},  {"CLitVectorImage", u"VectorImage.Filepath"},
        {"CLitVectorImage3D", u"Billboard"},     {"CLitPanel", u"VectorImage.KeepAspectRatio"}};
    for (const Mode mode : {AT_REST, VIEW_SHOWN, AT_MARKER}) {
        const ShownDocument edited(GetPath(mode), mode);
        const auto changes = LitMake<CLitPropertyMap>();
        for (const auto& [ident, object] : edited.ListObjects())
            if (const auto key = keys.find(object->GetClassName()); key != keys.end())
                changes->SetProperty(
                    object, m_others.MakeOther(*object->GetPropertyById(IdOf(key->second))));
        ChangedValues::Edit(edited.GetCore(), *changes);
        // Compares all values of the changed objects although only one of each was set: after a
        // new VectorImage.Filepath, the other saved values of that image have to come back too.
        EXPECT_EQ(ListLost(*changes, edited, mode, "edited.vrk", true), "") << "mode " << mode;
    }
}

// One property of each object at a time.
TEST_F(LongKeptShowcaseTest, each_value_that_was_changed_is_there_again) {
    const char* const names[] = {"edited.vrk", "edited.vrkXml", "edited.vrkProj"};
    for (const Mode mode : {AT_REST, VIEW_SHOWN, AT_MARKER})
        for (int place = 0;; ++place) {
            // Opened anew for each place, so that a value is tested without the changes of earlier
            // rounds.
            const ShownDocument edited(GetPath(mode), mode);
            const LitRef<CLitPropertyMap> changes = MakeChanges(edited, place);
            // No class has a property at this place any more. This ends the loop over places, and
            // the next mode begins again at 0.
            if (changes->IsEmpty()) break;
            ChangedValues::Edit(edited.GetCore(), *changes);
            // The formats take turns: places 0, 1 and 2 go to .vrk, .vrkXml and .vrkProj, and
            // place 3 to .vrk again. Each round thus saves once instead of three times.
            EXPECT_EQ(ListLost(*changes, edited, mode, names[place % 3]), "") << "mode " << mode;
        }
}

/*
 * Checks that property changes on many kinds of object can be undone and redone, by comparing text
 * descriptions of documents. AppendChanges picks other values by the type of a property,
 * ListChanges gathers them for an object, and a Step notes objects by their place in the list, so
 * that it can be taken in more than one document. ComeBack takes the same steps in a fresh
 * document and in the fixture's own, then walks the history back, forth and back again. Several
 * tests also change things outside of the history to see that undo and redo cope with it.
 */
#include "engine/commands/keys/LitCmdChangeTimePos.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/geometry/math/LitPropFrameTex.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropLink.h"
#include "tests/engine/scene/drawn/EditedDocument.h"
#include "tests/sgl/SceneFixture.h"

#include <random>

namespace {

using namespace edited;
using Values = std::vector<LitRef<CLitProperty>>;

/// Other values for a property. The test fails for a kind that isn't known here.
void AppendChanges(const CLitProperty& any, Values& changes) {
    // Each value goes into a clone of its own, so the property of the object stays untouched and
    // the clone keeps its name and type. The pointer is dereferenced, so it must not be null.
    const auto add = [&]<class Property>(const Property* property, const auto&... values) {
        const auto one = [&](const auto& value) {
            const auto copy = LitClone(*property);
            copy->SetValue(value);
            changes.push_back(copy);
        };
        (one(values), ...);
    };
    const CLitFrame moved = Document::MakeFrame({0.5f, 0.25f, 9}, 0.3f, 1);
    const CLitFrame mirrored = Document::MakeFrame({-4, 1, 2}, 2, -3);
    const QString& name = any.GetName();
    // The first branch that fits wins. A type that derives from another one in this chain must
    // therefore be asked for ahead of it, and this test by name must stay ahead of the casts.
    if (name == u"Actor.LinkedToolTipPropertyName") {
        add(dynamic_cast<const CLitPropString*>(&any), QStringLiteral("Actor.BomId"));
    } else if (auto* choice = dynamic_cast<const CLitPropEnum*>(&any)) {
        // Every item of a choice gets its turn, except that Actor.LinkedToolTipProperty is tried
        // with items 0 and 3 alone.
        for (const std::uint32_t item : choice->GetItems().keys())
            if (name != u"Actor.LinkedToolTipProperty" || item == 0 || item == 3) add(choice, item);
    } else if (auto* path = dynamic_cast<const CLitPropPath*>(&any)) {
        add(path, CLitTextureManager::GetMapPath("Gold.jpg"),
            CLitTextureManager::GetMapPath("Satin.jpg"), QString());
    } else if (auto* text = dynamic_cast<const CLitPropString*>(&any)) {
        add(text, QStringLiteral("One"), QStringLiteral("Two"));
    } else if (auto* color = dynamic_cast<const CLitPropColor*>(&any)) {
        add(color, BLACK, BLUE);
    } else if (auto* flag = dynamic_cast<const CLitProp<bool>*>(&any)) {
        add(flag, true, false);
    } else if (auto* number = dynamic_cast<const CLitPropNumerical<float>*>(&any)) {
        add(number, 1.0f, name.startsWith(u"Texture") ? 100.0f : 0.5f);
        // A scale thus gets four values, 1, 0.5, -0.7 and 0, so that a negative factor and zero
        // are covered too.
        if (name.startsWith(u"Scale")) add(number, -0.7f, 0.0f);
    } else if (auto* whole = dynamic_cast<const CLitPropNumerical<std::uint32_t>*>(&any)) {
        add(whole, 45u);
    } else if (auto* byte = dynamic_cast<const CLitPropUChar*>(&any)) {
        add(byte, std::uint8_t(7));
        if (name == u"Actor.Alpha") add(byte, std::uint8_t(200), std::uint8_t(0));
    } else if (auto* point = dynamic_cast<const CLitPropVect*>(&any)) {
        add(point, sglVec3f{1, 2, 3});
    } else if (auto* frame = dynamic_cast<const CLitPropFrame*>(&any)) {
        add(frame, moved);
    } else if (auto* projection = dynamic_cast<const CLitProp<CLitFrameTex>*>(&any)) {
        add(projection, CLitFrameTex(moved, LIT_PROJECTION_CYLINDRICAL));
    } else if (auto* location = dynamic_cast<const CLitPropLocation*>(&any)) {
        // Two locations, one with a frame alone and one that has an attached frame as well. The
        // second is added last, so back() on a list that ends with a location gives the one with
        // the attached frame.
        CLitLocation alone, aimed;
        alone.SetFrame(mirrored, false);
        aimed.SetFrame(moved, false);
        aimed.SetAttachedFrameCopy(CLitFrame());
        add(location, alone, aimed);
    } else if (auto* anchor = dynamic_cast<const CLitPropAnchor*>(&any)) {
        CLitAnchor3D other(anchor->GetValue());
        // The position depends on the ID, so that anchors of one object end up apart: ID 1 goes to
        // x = 20, ID 2 to x = 40.
        other.SetOrigin({float(other.m_nId) * 20, -5, 7});
        add(anchor, other);
    } else if (auto* target = dynamic_cast<const CLitProp<CLitLink>*>(&any)) {
        CLitLink link;
        link.m_strValue = "next://";
        add(target, link);
    } else {
        // Doesn't stop the test, so one run names all the kinds that are missing.
        ADD_FAILURE() << "no other value for " << qPrintable(name);
    }
}

/// For all properties of the object whose names begin in one of these ways, hidden ones too.
Values ListChanges(CLitModifiable& object, const QStringList& subjects = {""}) {
    Values changes;
    CLitModifierList modifiers;
    object.GetModifiers(modifiers, true);
    for (const auto& modifier : modifiers) {
        const CLitProperty& property = *modifier->GetProperty();
        const auto isAbout = [&](const QString& start) {
            return property.GetName().startsWith(start);
        };
        // However many of the beginnings fit, a property is taken once. The result keeps the order
        // of the modifiers, which the tests that take back() rely on.
        if (std::ranges::any_of(subjects, isAbout)) AppendChanges(property, changes);
    }
    return changes;
}

/// A step of the history, which any of the documents can take.
struct Step {
    // The objects are looked up by place in the document that is passed in, so the same step finds
    // the matching objects in each one. A step without values ignores its places and goes to
    // m_nFrame instead.
    void TakeIn(Document& document) const {
        if (m_values.empty()) {
            const auto command = LitMake<CLitCmdChangeTimePos>(
                LitRef<CLitKeyframer>(document.m_core->GetKeyframer()));
            command->SetFrame(m_nFrame);
            return document.Push(command);
        }
        std::vector<CLitModifiable*> objects;
        for (const std::size_t place : m_places)
            objects.push_back(document.ListObjects()[place]);
        // A copy, because the filter below may drop a value that the step itself must keep for the
        // next document.
        Values values = m_values;
        // A person is offered the mirrored picture once there is an effect; a script may set both.
        const auto mirrors = [](CLitModifiable* object) {
            return object->FindModifier(IdOf(u"Actor.Env.Map.Path"), false) != nullptr;
        };
        const auto isEffect = [](auto& value) { return value->GetName() == u"Actor.Env.Effect"; };
        // An effect counts only if the step has a single object.
        const bool withEffect = objects.size() == 1 && std::ranges::any_of(values, isEffect);
        // The picture stays in two cases: with an effect on a single object, or alone if every
        // object already offers it. Otherwise it is taken out, and a step that held nothing else
        // passes an empty list to Change.
        if (!withEffect && (values.size() > 1 || !std::ranges::all_of(objects, mirrors)))
            std::erase_if(values,
                          [](auto& value) { return value->GetName() == u"Actor.Env.Map.Path"; });
        document.Change(objects, values);
    }
    QString ToText(const Document& document) const {
        QStringList words;
        for (const std::size_t place : m_places)
            words << document.ListObjects()[place]->GetName();
        for (const auto& value : m_values)
            words << edited::ToText(*value);
        return m_values.empty() ? QString("to frame %1").arg(m_nFrame) : words.join(' ');
    }

    /// In the list of objects.
    std::vector<std::size_t> m_places;
    /// Without any the step moves the timeline.
    Values m_values;
    // Counts only while m_values is empty; a step with values may carry any number here.
    int m_nFrame = 0;
};

/// With a driver, and so with as many texture units as there really are.
class LitUndoOfPropertiesTest : public SceneFixture, protected Document {
protected:
    /// The steps lead where they lead in a fresh document, whatever has been undone in this one
    /// before; so does undoing and redoing them. All of them are undone in the end.
    testing::AssertionResult ComeBack(const std::vector<Step>& steps, bool withKeys) {
        // This one never undoes anything, so its descriptions show where the steps lead without
        // any influence of the history.
        Document fresh;
        // Where the user looks from is no part of the document.
        m_viewport->GetNavigator()->SetView(fresh.m_viewport->GetNavigator()->GetView());
        // states[n] is the fresh document after n steps, with states[0] ahead of the first.
        std::vector<QStringList> states{fresh.Describe()};
        for (const Document* document : {&fresh, static_cast<Document*>(this)})
            document->m_core->GetKeyframer()->SetAutoKey(withKeys);
        std::string fault;
        const auto compare = [&](std::size_t state, const char* how) {
            // Only the first difference is kept, as those after it may merely follow from it. The
            // walk through the history goes on all the same, so the document still ends up with
            // all steps undone.
            if (!fault.empty()) return;
            fault = ListDifferences(states[state]);
            if (!fault.empty()) fault = how + std::to_string(state) + ":\n" + fault;
        };
        for (const Step& step : steps) {
            step.TakeIn(fresh);
            states.push_back(fresh.Describe());
            step.TakeIn(*this);
            compare(states.size() - 1, "done ");
        }
        // Three passes: back, forth, back. With three steps, undoing passes the states 2, 1, 0 and
        // redoing passes 1, 2, 3. Since the last pass goes back, the next call starts from where
        // this one did.
        for (const bool forth : {false, true, false})
            for (std::size_t i = 1; i < states.size(); ++i) {
                forth ? Redo() : Undo();
                compare(forth ? i : steps.size() - i, forth ? "redone to " : "undone to ");
            }
        if (fault.empty()) return testing::AssertionSuccess();
        // A failure lists all the steps in words, so that a random chain can be repeated by hand.
        for (const Step& step : steps)
            fault += "STEP " + step.ToText(*this).toStdString() + '\n';
        return testing::AssertionFailure() << (withKeys ? "with keys, " : "") << fault;
    }

    // The place stands for the same object in other documents only because each Document lists its
    // objects in the same order. The object must be in the list; otherwise the result is the size
    // of the list, which is no place.
    std::size_t GetPlace(const CLitKAssyGroup* object) const {
        const auto objects = ListObjects();
        return std::size_t(std::ranges::find(objects, object) - objects.begin());
    }
};

TEST_F(LitUndoOfPropertiesTest, EveryChangeOfEveryKindOfObjectComesBack) {
    const QStringList start = Describe();
    const CLitKAssyGroup* const objects[] = {m_bolt.get(), m_lamp.get(),  m_sign.get(),
                                             m_arm.get(),  m_dummy.get(), m_camera.get()};
    for (const CLitKAssyGroup* object : objects)
        for (const auto& change : ListChanges(*ListObjects()[GetPlace(object)])) {
            const Step step{{GetPlace(object)}, {change}};
            SCOPED_TRACE(qPrintable(step.ToText(*this)));
            // A new document for each change, so that no change builds on the one before. Its
            // undone state is compared with that of the fixture's document, which stays unchanged
            // throughout.
            Document document;
            step.TakeIn(document);
            const QStringList changed = document.Describe();
            document.Undo();
            EXPECT_EQ(document.ListDifferences(start), "");
            document.Redo();
            EXPECT_EQ(document.ListDifferences(changed), "");
        }
}

TEST_F(LitUndoOfPropertiesTest, TextureLayersThatCameWithTheGeometryComeBack) {
    const auto picture = [](const char* name) {
        return Make<CLitPropPath>(u"Texture.Map.Path", CLitTextureManager::GetMapPath(name));
    };
    const QString own = DescribeSurface(*m_sign->GetDrawables()[1]);
    for (const auto& change :
         {picture("Satin.jpg"), Make<CLitProp<bool>>(u"Texture.Border.Mode", false),
          Make<CLitProp<bool>>(u"Texture.Blending.Mode", false),
          Make<CLitProp<bool>>(u"Texture.Transparency", true),
          Make<CLitPropEnum>(u"Texture.Projection.Mode", std::uint32_t(LIT_PROJECTION_PLANAR))}) {
        const std::vector<std::size_t> sign{GetPlace(m_sign.get())};
        // Each change comes on top of a picture that has just been replaced, so undoing has to
        // pass through the replaced layer before it gets back to the one that came with the
        // geometry.
        EXPECT_TRUE(ComeBack({{sign, {picture("Gold.jpg")}}, {sign, {change}}}, false));
    }
    EXPECT_EQ(DescribeSurface(*m_sign->GetDrawables()[1]), own);
    // Undoing must not leave the sign with a geometry of its own either: both signs still have to
    // report the same one.
    EXPECT_EQ(m_sign->GetGeometryId(), m_otherSign->GetGeometryId());
}

TEST_F(LitUndoOfPropertiesTest, AnEffectThatCameWithAnotherPictureGetsItsOwnBack) {
    const auto effect = [](std::uint32_t value) {
        return Make<CLitPropEnum>(u"Actor.Env.Effect", value);
    };
    const auto picture =
        Make<CLitPropPath>(u"Actor.Env.Map.Path", CLitTextureManager::GetMapPath("Satin.jpg"));
    const std::vector<std::size_t> bolt{GetPlace(m_bolt.get())}, sign{GetPlace(m_sign.get())};
    // Effect and picture come in one step for one object, the case in which Step::TakeIn lets the
    // picture pass. The move to frame 30 puts the second effect on the bolt at another time than
    // the first, which matters when keys are set.
    for (const bool withKeys : {false, true})
        EXPECT_TRUE(ComeBack({{sign, {effect(LIT_ENV_GOLD)}},
                              {bolt, {effect(LIT_ENV_GOLD), picture}},
                              {{}, {}, 30},
                              {bolt, {effect(LIT_ENV_METAL), picture}}},
                             withKeys));
}

TEST_F(LitUndoOfPropertiesTest, APathCentreFollowsTheBoundAgainThoughThatHasChanged) {
    const sglVec3f former = m_group->GetPathCenter();
    Change(*m_group, Make<CLitPropVect>(u"Actor.PathCenter", sglVec3f{1, 2, 3}));
    // Outside of the history.
    for (CLitModifiable* const object : ListObjects())
        if (auto* const part = dynamic_cast<CLitActor*>(object);
            part && part->GetParent() == m_group.get()) {
            CLitFrame frame = part->GetLocalFrame();
            frame.Translate({10, 0, 0});
            part->SetLocalFrame(frame);
        }
    // Called for what it does, not for its result: the check below needs a bound that already
    // takes in the moved parts.
    m_core->GetSceneManager()->GetSceneRoot();
    // If the bound hadn't moved, bringing back the former centre would pass for following the
    // bound, and the last check would prove nothing.
    ASSERT_NE(m_group->GetBound().GetCenter(), former);
    Undo();
    EXPECT_EQ(m_group->GetPathCenter(), m_group->GetBound().GetCenter());
}

TEST_F(LitUndoOfPropertiesTest, LinesOfTheGeometryGetTheirWidthBack) {
    const auto getWidth = [this] {
        return FindStatelet<sglLineWidth>(*m_sign->GetDrawables().back())->getWidth();
    };
    Change(*m_sign, Make<CLitPropNumerical<float>>(u"Actor.Outline.Width", 3.0f));
    EXPECT_EQ(getWidth(), 7);
    Undo();
    EXPECT_EQ(getWidth(), 5);
    // The first drawable must not be left with a line width just because the outline was changed
    // and undone.
    EXPECT_FALSE(FindStatelet<sglLineWidth>(*m_sign->GetDrawables().front()));
}

TEST_F(LitUndoOfPropertiesTest, ARedoneTextureLiesWhereItLayWhereverTheViewerIs) {
    Change(*m_bolt, Make<CLitProp<bool>>(u"Texture.Activation", true));
    const CLitFrameTex projection = m_bolt->GetTextureFrame();
    Undo();
    const LitRef<CLitProperty> elsewhere = ListChanges(*m_camera, {"Actor.Location"}).back();
    // The camera is moved through its modifier and not with Change, which would put another
    // command between Undo and Redo. Redo must then use the projection it had before, not one that
    // suits the new view.
    m_camera->FindModifier(elsewhere->GetID(), true)->Apply(elsewhere.get());
    m_camera->ApplyTime(0);
    Redo();
    EXPECT_TRUE(m_bolt->GetTextureFrame() == projection);
}

TEST_F(LitUndoOfPropertiesTest, MovingTheTimelineSetsNoKeys) {
    Change(*m_bolt, Make<CLitProp<bool>>(u"Texture.Activation", true));
    Step{.m_places = {}, .m_values = {}, .m_nFrame = 10}.TakeIn(*this);
    // It takes the texture off, each time that it comes.
    Change(*m_bolt, Make<CLitPropEnum>(u"Actor.Env.Effect", std::uint32_t(LIT_ENV_CHROMIC)));
    const CLitTrack& pictures = *m_bolt->GetTrack(IdOf(u"Texture.Map.Path"));
    const std::int32_t keys = pictures.GetKeyCount();
    // From frame 10, where the effect was set, the timeline goes back to 0 and then on past 10 to
    // 20. The effect is thus left and met again, and the track of pictures must have as many keys
    // as before.
    for (const int frame : {0, 20})
        Step{.m_places = {}, .m_values = {}, .m_nFrame = frame}.TakeIn(*this);
    EXPECT_EQ(pictures.GetKeyCount(), keys);
}

TEST_F(LitUndoOfPropertiesTest, AMovedCameraGetsKeysForEyeAndTarget) {
    const std::vector<std::size_t> camera{GetPlace(m_camera.get())};
    // The anchor is changed at the start and the location at frame 10, with keys being set. The
    // moves of the timeline in between and at the end make the description show values at other
    // times too.
    EXPECT_TRUE(ComeBack({{camera, {ListChanges(*m_camera, {"Anchor.1"}).back()}},
                          {{}, {}, 10},
                          {camera, {ListChanges(*m_camera, {"Actor.Location"}).back()}},
                          {{}, {}, 20}},
                         true));
}

// LIT_ROUNDS asks for more of them, LIT_SEED for others.
TEST_F(LitUndoOfPropertiesTest, ChainsOfChangesAreUndoneAndRedoneStepByStep) {
    // A chain keeps to one subject, so that its steps meet each other.
    const struct {
        std::vector<const CLitKAssyGroup*> objects;
        QStringList subjects;
    } themes[] = {
        {{m_bolt.get(), m_twin.get(), m_lamp.get(), m_group.get()}, {""}},
        {{m_sign.get(), m_arm.get(), m_dummy.get(), m_camera.get()}, {""}},
        {{m_sign.get(), m_otherSign.get(), m_bolt.get()}, {"Texture", "Actor.Env"}},
        {{m_sign.get()}, {"Texture", "Actor.Outline"}},
        {{m_lamp.get(), m_sign.get(), m_arm.get(), m_group.get()},
         {"Actor.Color", "Actor.Alpha", "Actor.Shininess", "Actor.Emission", "Actor.Env"}},
        {{m_sign.get(), m_dummy.get(), m_arm.get(), m_group.get()},
         {"Actor.Location", "Scale", "Actor.Interpolator", "Actor.Time"}},
        {{m_arm.get(), m_bolt.get()},
         {"KinematicLink.Type", "KinematicLink.Axis", "KinematicLink.Bound", "KinematicLink.DOF3"}},
        {{m_camera.get()}, {""}},
    };
    // An unset variable reads as 0, so there are at least 64 rounds, and a smaller number asked
    // for changes nothing. The seed is 0 by default, so an ordinary run is the same each time.
    const int rounds = std::max(qEnvironmentVariableIntValue("LIT_ROUNDS"), 64);
    std::mt19937 random(qEnvironmentVariableIntValue("LIT_SEED"));
    // The list must not be empty, since the size is the divisor.
    const auto choose = [&](const auto& list) { return list[random() % list.size()]; };
    for (int round = 0; round < rounds; ++round) {
        // Two rounds in a row share a theme, the even one without keys and the odd one with them.
        // Rounds 0 and 1 take the first theme, 2 and 3 the second, so 16 rounds go through all
        // eight and 64 do so four times.
        const auto& [objects, subjects] = themes[round / 2 % std::size(themes)];
        // Fewer than the history keeps.
        std::vector<Step> steps(8);
        for (Step& step : steps) {
            step.m_nFrame = int(random() % 4) * 10;
            // About one step in six keeps its values empty and so moves the timeline to 0, 10, 20
            // or 30.
            if (random() % 6 == 0) continue;
            // Two times in three a single object, otherwise three draws, which may hit the same
            // object more than once.
            for (int more = random() % 3 ? 1 : 3; more > 0; --more)
                step.m_places.push_back(GetPlace(choose(objects)));
            // The values come from the first object alone but go to all objects of the step, so
            // some may be given a property that they don't offer.
            const Values changes = ListChanges(*ListObjects()[step.m_places[0]], subjects);
            for (int more = random() % 4 ? 1 : 2; more > 0; --more)
                step.m_values.push_back(choose(changes));
        }
        ASSERT_TRUE(ComeBack(steps, round % 2)) << "round " << round;
    }
}

} // namespace

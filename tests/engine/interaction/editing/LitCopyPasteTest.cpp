/*
 * Checks what copying, cutting, pasting, dropping and deleting do to the selected actors, to the
 * clipboard and to the undo history. Most tests build a small scene, select something and copy it.
 * They then often change the scene, the document path or the clipboard text before pasting, and
 * look at the actor that the paste has left selected. Clipboard content, selection, animation time
 * and history carry over from one step of a test to the next, so the order of the calls and the
 * number of undos matter. Actors travel as XML under a private clipboard format, which the tests
 * edit to imitate another document or damaged content.
 */
#include "engine/actors/pmi/LitActorCompositeKinds.h"
#include "engine/actors/pmi/LitDrawText3DTexture.h"
#include "engine/actors/shapes/LitActorPoint.h"
#include "engine/actors/shapes/LitDrawPoint.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/annotations/curves/LitActorCurvePolyline.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/interaction/clipboard/LitCopyPasteManager.h"
#include "engine/paper/images/LitDropFile.h"
#include "engine/paper/panels/LitPanel.h"
#include "engine/paper/text/LitText2d.h"
#include "engine/paper/vectorimage/LitVectorImage.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitStyleSheets.h"
#include "Fennix/meta/LitMetaPropertyDef.h"
#include "Fennix/property/LitPropEnumString.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropVect.h"
#include "Fennix/property/LitVisitNumber.h"
#include "Fennix/services/LitAppInfo.h"
#include "Fennix/services/LitClipboard.h"
#include "Fennix/values/LitLink.h"
#include "platform/SafeFile.h"
#include "tests/engine/paper/WidgetFixture.h"
#include "tests/support/ScriptedPrompts.h"

#include <QClipboard>
#include <QCursor>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QGuiApplication>
#include <QMimeData>
#include <QScopeGuard>
#include <QTemporaryDir>
#include <QUrl>

#include <functional>
#include <limits>
#include <typeinfo>

namespace {

// Fixture for these tests, with shortcuts to the pasted actor and to the clipboard's private XML.
// It also keeps the application kind, which is global state, from leaking out of a test that
// switches to the player.
class LitCopyPasteTest : public WidgetFixture {
protected:
    // The kind lives in a singleton that outlives the fixture, so without this a test that became
    // the player would leave the following ones running as the player too.
    ~LitCopyPasteTest() override { CLitAppInfo::Instance().SetKind(m_nKind); }

    // Switches to the player and gives its document exactly these rights. Tests call it after they
    // have built their scene and, where a copy is needed as input, after copying, so that only the
    // later steps run under the restrictions. Passing 0 grants no right at all.
    void BecomePlayer(std::uint32_t rights) {
        CLitAppInfo::Instance().SetKind(CLitAppInfo::LIT_APP_PLAYER);
        m_core->GetIOManager()->m_record.m_bHasRights = true;
        m_core->GetIOManager()->m_record.m_nRights = rights;
    }
    template <class Actor = CLitActor>
    Actor* GetPasted() {
        // Relies on a paste leaving the new actor as the single selected one. The result is null
        // when the selection is not one such actor or has another type, so it does not serve where
        // several objects are pasted at once or the selection is locked.
        return dynamic_cast<Actor*>(GetSelections().GetSingleSelectedGroup());
    }
    template <class Actor>
    Actor* Find(const QString& name) {
        // Gives null both when no actor has the display name and when the one found has another
        // type. Tests use that to show that an undo has removed something.
        return dynamic_cast<Actor*>(m_core->GetObjGlobalServer()->FindByDisplayName(name));
    }
    LitRef<CLitTextMultiplePoints> AddSelectedLabel(CLitActor* part) {
        const auto label = AddText<CLitTextMultiplePoints>("Seal", part, {0.1f, 0, 0});
        label->SetDisplayName("Label");
        GetSelections().Select(label.get());
        Look();
        return label;
    }
    static QString ReadPath(const CLitActor& picture) {
        const LitRef<CLitProperty> path = picture.GetPropertyById(IdOf(u"Texture.Map.Path"));
        // The cast to a reference throws std::bad_cast if the property holds something other than
        // a string, so a wrong type ends the test instead of yielding an empty path. The property
        // itself has to exist, since the pointer is dereferenced unchecked.
        return dynamic_cast<CLitProp<QString>&>(*path).GetValue();
    }
    /// Names of the properties that a document would save otherwise than they are.
    static std::string ListUnsaved(const CLitActor& actor) {
        std::vector<CLitProperty*> values;
        const LitRef<CLitPropertySet> set = actor.CreatePropertySet();
        set->GetProperties(values);
        QStringList names;
        // A property is listed when it asks to be saved and the actor has no neutral property of
        // the same name with an equal value. One without any neutral counterpart therefore counts
        // as differing. Tests expect an empty result for fresh copies.
        for (const CLitProperty* const value : values)
            if (const CLitProperty* const rest = actor.GetNeutralProperty(value->GetNameID());
                value->ShouldSave() && !(rest && rest->IsEqual(value)))
                names << value->GetName();
        return names.join(u' ').toStdString();
    }
    static QString GetXml() {
        // A clipboard without the private format reads as an empty string, the same as one whose
        // private text is empty.
        return GetClipboardPrivateText(CLitCopyPasteManager::GetFormatName()).value_or("");
    }
    static void SetXml(const QString& xml) {
        SetClipboardPrivateText(xml, CLitCopyPasteManager::GetFormatName());
    }

private:
    // Set while the fixture is constructed, thus before a test body can call BecomePlayer, so it
    // holds the kind that the destructor has to put back.
    const std::int32_t m_nKind = CLitAppInfo::Instance().GetKind();
};

} // namespace

TEST_F(LitCopyPasteTest, CopiesAreNumberedAndWhatWasCutGetsItsNameBack) {
    const auto part = AddMesh("Plate", 0, 0);
    const auto label = AddSelectedLabel(part.get());
    ASSERT_TRUE(GetSelections().Copy());
    // The same clipboard content is pasted twice without another copy, and the number in the
    // display name goes up each time.
    for (const char* const name : {"Copy 1 of Label", "Copy 2 of Label"}) {
        ASSERT_TRUE(GetSelections().Paste());
        EXPECT_EQ(GetPasted()->GetDisplayName(), name);
        // The name is a separate identifier from the display name. A copy beside its original gets
        // a new one of 16 characters, while further down the pasted label takes over the old name,
        // because the cut has taken the original out of the scene.
        EXPECT_EQ(GetPasted()->GetName().size(), 16);
        EXPECT_EQ(ListUnsaved(*GetPasted()), "");
        EXPECT_EQ(GetPasted<CLitText>()->GetAnchorPart(), part.get());
        EXPECT_EQ(GetBox(*GetPasted<CLitText>()).toRect(), GetBox(*label).toRect());
    }
    // One undo takes back one paste, so the first copy has to remain.
    GetHistory().Undo();
    EXPECT_TRUE(Find<CLitText>("Copy 1 of Label") && !Find<CLitText>("Copy 2 of Label"));

    GetSelections().Select(label.get());
    ASSERT_TRUE(GetSelections().Cut());
    // The local reference keeps the cut label alive outside of the scene, so its name can still be
    // compared below and the undo can be seen to bring back the same object.
    EXPECT_FALSE(label->GetParent());
    ASSERT_TRUE(GetSelections().Paste());
    EXPECT_EQ(GetPasted()->GetDisplayName(), "Label");
    EXPECT_EQ(GetPasted()->GetName(), label->GetName());
    GetHistory().Undo();
    // The first undo removes the pasted label and this one reverts the cut, which must bring back
    // both the label and its selection.
    GetHistory().Undo();
    EXPECT_TRUE(label->GetParent());
    EXPECT_EQ(GetSelected(), Objects{label.get()});

    // With the selection locked a paste still adds its actor, but the original stays selected, so
    // GetPasted would return the original here.
    GetSelections().SetLockSelection(true);
    ASSERT_TRUE(GetSelections().Paste());
    EXPECT_EQ(GetSelected(), Objects{label.get()});
    GetSelections().SetLockSelection(false);

    // Parts aren't copied.
    const QString before = GetXml();
    GetSelections().Select(part.get());
    EXPECT_FALSE(GetSelections().Copy());
    // A refused copy has to leave the earlier clipboard content alone, so that it can still be
    // pasted.
    EXPECT_EQ(GetXml(), before);
}

TEST_F(LitCopyPasteTest, APanelIsShiftedAndALabelWithoutItsPartComesIntoSight) {
    const auto panel = AddPanel({20, 20, 100, 40}, "Note");
    GetSelections().Select(panel.get());
    GetSelections().Copy();
    GetSelections().Paste();
    GetSelections().Paste();
    // The numbers belong to the second of two pastes: its top is 10 larger than the original's and
    // its depth 2 larger.
    EXPECT_FLOAT_EQ(GetPasted<CLit2dWidgetPanel>()->GetTop(), panel->GetTop() + 10);
    EXPECT_EQ(GetPasted<CLit2dWidgetPanel>()->GetDepth(), panel->GetDepth() + 2);
    // Adding to the largest 32-bit integer would overflow, which is undefined for signed numbers.
    // A panel that already has this depth must give a copy with the same depth, not a wrapped
    // negative one.
    constexpr std::int32_t HIGHEST = std::numeric_limits<std::int32_t>::max();
    panel->SetDepth(HIGHEST);
    GetSelections().Select(panel.get());
    GetSelections().Copy();
    GetSelections().Paste();
    EXPECT_EQ(GetPasted<CLit2dWidgetPanel>()->GetDepth(), HIGHEST);

    const auto part = AddMesh("Plate", 0, 0);
    // Moves the part far to the side, so that a label pasted at its old place in space would not
    // be in the window. The paste has to choose a new place once the part is unknown.
    part->SetWorldFrame(At(40, 0, 0));
    const auto other = AddMesh("Other", 0, 0);
    AddSelectedLabel(part.get());
    GetSelections().Copy();
    // From a document that has none of the parts.
    SetXml(GetXml().replace(part->GetName(), "Elsewhere").replace(other->GetName(), "Unknown"));
    ASSERT_TRUE(GetSelections().Paste());
    CLitText& text = *GetPasted<CLitText>();
    Look();
    // With its part unknown the label is pasted all the same, but without an owner and aligned
    // freely in space. Its anchor has to be seen close to one fixed pixel, with the horizontal and
    // vertical distances adding up to less than 4, and its whole box has to fit into the window.
    EXPECT_FALSE(text.GetAnchorPart());
    EXPECT_EQ(text.GetCalloutAlignment(), LIT_ALIGN_FREE_3D);
    EXPECT_LT((Seen(text.FindAnchor(0)) - QPoint(371, 200)).manhattanLength(), 4);
    EXPECT_TRUE(QRectF(QPointF(), SIZE).contains(GetBox(text)));
}

TEST_F(LitCopyPasteTest, ALabelThatStoodFurtherAwayThanTheWindowReachesComesIntoSight) {
    const auto part = AddMesh("Plate", 0, 0);
    const auto label = AddSelectedLabel(part.get());
    // Puts the text itself out of the window while the part stays in view. Only the text of the
    // copy may be moved: the anchor must be seen where the original's is and keep its part.
    label->SetPosition({8, 0, 0});
    ASSERT_TRUE(GetSelections().Copy());
    ASSERT_TRUE(GetSelections().Paste());
    CLitText& text = *GetPasted<CLitText>();
    Look();
    EXPECT_TRUE(QRectF(QPointF(), SIZE).contains(GetBox(text)));
    EXPECT_EQ(text.GetAnchorPart(), part.get());
    EXPECT_EQ(text.GetCalloutAlignment(), LIT_ALIGN_FREE_3D);
    EXPECT_EQ(Seen(text.FindAnchor(0)), Seen(label->FindAnchor(0)));
    EXPECT_EQ(ListUnsaved(text), "");
}

TEST_F(LitCopyPasteTest, ALabelOfSeveralPartsStaysWithThoseThatAreHere) {
    const auto plate = AddMesh("Plate", 0, 0), bolt = AddMesh("Bolt", 1, 0);
    const auto label = AddSelectedLabel(plate.get());
    AddTextAnchor(*label, 1, bolt.get(), {1, 0.1f, 0});
    Look();
    // Each round makes one of the two parts unknown by renaming it in the copied XML only. The
    // scene keeps both, so the second round starts from the same label as the first.
    for (const auto& lost : {plate, bolt}) {
        SCOPED_TRACE(lost->GetDisplayName().toStdString());
        GetSelections().Select(label.get());
        ASSERT_TRUE(GetSelections().Copy());
        SetXml(GetXml().replace(lost->GetName(), "Elsewhere"));
        ASSERT_TRUE(GetSelections().Paste());
        const CLitText& copy = *GetPasted<CLitText>();
        for (const std::int32_t id : {0, 1}) {
            CLitDraw* const owner = label->FindAnchor(id)->GetOwner();
            // The anchor whose part is lost has to end without an owner, while the other keeps the
            // very same one. Both must still be seen at the pixel where the original's anchors
            // are, so losing the owner may not shift an anchor.
            EXPECT_EQ(copy.FindAnchor(id)->GetOwner(), owner == lost.get() ? nullptr : owner);
            EXPECT_EQ(Seen(copy.FindAnchor(id)), Seen(label->FindAnchor(id)));
        }
        EXPECT_EQ(GetBox(copy).toRect(), GetBox(*label).toRect());
        EXPECT_EQ(ListUnsaved(copy), "");
    }
}

TEST_F(LitCopyPasteTest, ALabelWithoutItsPartGoesOnSayingWhatItSaidOfIt) {
    const auto part = AddMesh("Plate", 0, 0);
    const auto label = AddSelectedLabel(part.get());
    // The first label shows a linked property, so its own string "Old" stays invisible and "Plate"
    // is shown. The second shows its string with the quoted name filled in. Its line break and
    // angle brackets also check that such characters survive the way through XML.
    const struct {
        const char *string, *linked, *shown;
    } cases[] = {{"Old", "Actor.Name", "Plate"},
                 {"No $(Actor.Name)\n<1>", "Text String", "No Plate\n<1>"}};
    for (const auto& [string, linked, shown] : cases) {
        label->SetString(string);
        label->SetLinkedPropertyName(linked);
        GetSelections().Select(label.get());
        GetSelections().Copy();
        ASSERT_TRUE(GetSelections().Paste());
        // Where the part is present the link and the raw string must come through untouched, so
        // that the copy goes on following the part.
        EXPECT_EQ(GetPasted<CLitText>()->GetLinkedPropertyName(), linked) << "beside its part";
        EXPECT_EQ(GetPasted<CLitText>()->GetTextString(), string);
        SetXml(GetXml().replace(part->GetName(), "Elsewhere"));
        ASSERT_TRUE(GetSelections().Paste());
        // Where the part is missing there is nothing left to follow, so only the displayed text is
        // compared: it must equal what the original showed.
        EXPECT_EQ(GetPasted<CLitText>()->GetDrawText()->GetDisplayedText(), shown);
    }
}

TEST_F(LitCopyPasteTest, ATextGoesOnSayingWhatItSaidOfAnotherPartThatIsGone) {
    const auto plate = AddMesh("Plate", 0, 0), bolt = AddMesh("Bolt", 1, 0);
    const auto panel = AddPanel({100, 100, 200, 100}), onSheet = AddPanel({300, 200, 200, 100});
    const auto onPanel = CLitText2d::Create(*panel, {200, 150});
    // Reads the string through its property rather than through a text class, because the loop
    // below covers three kinds of actor, one of them a panel.
    const auto readString = [](const CLitActor& text) {
        const LitRef<CLitProperty> string = text.GetPropertyById(IdOf(u"Text.String"));
        return dynamic_cast<CLitPropString&>(*string).GetValue();
    };
    // Quotes the name of the bolt by its identifier. None of the three texts is attached to the
    // bolt, so this quote is their only tie to it.
    const QString string = "At the $(" + bolt->GetIdent() + "#Actor.Name)";
    const LitRef<CLitActor> texts[] = {AddSelectedLabel(plate.get()), onPanel, onSheet};
    for (const LitRef<CLitActor>& text : texts) {
        SCOPED_TRACE(text->GetClassName().toStdString());
        Set<CLitPropString>(*text, u"Text.String", string);
        GetSelections().Select(text.get());
        ASSERT_TRUE(GetSelections().Copy());
        ASSERT_TRUE(GetSelections().Paste());
        // As long as the bolt is in the scene the quote is kept as a quote and not replaced by the
        // name.
        EXPECT_EQ(readString(*GetPasted()), string);
        // Removes the bolt by a command and not directly, so that the history can bring it back
        // for the next round.
        const auto removal = LitMake<CLitCmdChangeActors>(m_core.get());
        removal->RemoveActor(bolt.get());
        GetHistory().PushCommand(removal);
        ASSERT_TRUE(GetSelections().Paste());
        // The copy was made while the bolt was there, but at this paste it is gone, so the name
        // has to come from what the clipboard holds.
        EXPECT_EQ(readString(*GetPasted()), "At the Bolt");
        EXPECT_EQ(ListUnsaved(*GetPasted()), "");
        // The two undos revert the second paste and the removal of the bolt. The first pasted copy
        // stays in the scene, which does not disturb the next round.
        GetHistory().Undo();
        GetHistory().Undo();
    }
}

TEST_F(LitCopyPasteTest, AToolTipGoesOnSayingWhatItSaidOfAPartThatIsGone) {
    const auto plate = AddMesh("Plate", 0, 0), bolt = AddMesh("Bolt", 1, 0);
    const auto label = AddSelectedLabel(plate.get());
    const QString toolTip = "Beside $(" + bolt->GetIdent() + "#Actor.Name)";
    Set<CLitPropString>(*label, u"Actor.LinkedToolTipPropertyName", "Label String");
    Set<CLitPropString>(*label, u"Actor.ToolTip", toolTip);
    // Copied only once: the same clipboard content has to give the live quote while the bolt is
    // there and the finished text after it has been removed.
    ASSERT_TRUE(GetSelections().Copy());
    ASSERT_TRUE(GetSelections().Paste());
    EXPECT_EQ(GetPasted()->GetLabelText(), toolTip);
    const auto removal = LitMake<CLitCmdChangeActors>(m_core.get());
    removal->RemoveActor(bolt.get());
    GetHistory().PushCommand(removal);
    ASSERT_TRUE(GetSelections().Paste());
    EXPECT_EQ(GetPasted()->GetLabelText(), "Beside Bolt");
    EXPECT_EQ(ListUnsaved(*GetPasted()), "");
}

TEST_F(LitCopyPasteTest, ACopiedLabelFollowsWhatItQuotesWhereThatIsThere) {
    const auto plate = AddMesh("Plate", 0, 0), bolt = AddMesh("Bolt", 1, 0);
    const auto label = AddSelectedLabel(plate.get());
    bolt->StoreVolume(12345.678f);
    const QString quote = "$(" + bolt->GetIdent() + "#";
    const QString volume = quote + "Actor.Prop.Volume)";
    // The volume is quoted twice to cover two formats. The first quote stands alone and shows
    // 12345.678000. The second is followed by the unit mm³ and is converted: 12345.678 divided by
    // 1000 is 12.345678, shown as 12.35 cm³.
    label->SetString("$(Actor.Name) at " + quote + "Actor.Name), " + volume + " or " + volume +
                     "  mm³");
    const struct {
        const char* when;
        bool isCopiedBefore;
        const char* shown;
    } cases[] = {{"copied with the bolt", true, "Cover at Bolt, 12345.678000 or 12.35 cm³"},
                 {"copied without the bolt", false, "Cover at Nut, 12345.678000 or 12.35 cm³"}};
    // In both rounds the bolt is missing at the time of the paste and returns afterwards under
    // another name. If it was there when copying, its name has been fixed as "Bolt". If it was
    // already gone, the quote stays alive and shows "Nut". The label's own part is present
    // throughout, so its new name "Cover" shows up both times.
    for (const auto& [when, isCopiedBefore, shown] : cases) {
        SCOPED_TRACE(when);
        GetSelections().Select(label.get());
        if (isCopiedBefore) GetSelections().Copy();
        const auto removal = LitMake<CLitCmdChangeActors>(m_core.get());
        removal->RemoveActor(bolt.get());
        GetHistory().PushCommand(removal);
        if (!isCopiedBefore) GetSelections().Copy();
        ASSERT_TRUE(GetSelections().Paste());
        const LitRef<CLitText> copy(GetPasted<CLitText>());
        // Puts the bolt back directly and not by undo, because undoing the removal would first
        // have to undo the paste that is under test.
        GetRoot().AddChild(bolt.get());
        plate->SetDisplayName("Cover");
        bolt->SetDisplayName("Nut");
        Look();
        EXPECT_EQ(copy->GetDrawText()->GetDisplayedText(), shown);
        // Restores the names, as the second round copies the same label and expects to start from
        // "Plate" and "Bolt".
        plate->SetDisplayName("Plate");
        bolt->SetDisplayName("Bolt");
    }
}

TEST_F(LitCopyPasteTest, ACopiedLabelGoesOnQuotingTheLevelThatWasChosen) {
    const auto machine = AddGroup("Machine"), drive = AddGroup("Drive", machine.get());
    machine->SetDisplayName("Machine");
    const auto bolt = AddMesh("Bolt", 0, 0, drive.get()), plate = AddMesh("Plate", 1, 0);
    const auto label = AddSelectedLabel(bolt.get());
    label->SetLinkedPropertyName("Actor.Name");
    // Counted upwards from the bolt, level 1 is the drive and level 2 the machine, so the label
    // names the machine and not the part it is attached to.
    label->SetLinkedParentLevel(2);
    const auto attach = [](CLitText& text, CLitActor* part) {
        // Works on a clone, so that the label's own anchor changes only through MoveAnchor and not
        // behind its back.
        const LitRef<CLitAnchor> anchor = LitClone(*text.FindAnchor(LIT_ANCHOR_TARGET));
        anchor->SetOwner(part);
        text.MoveAnchor(LitMake<CLitPropAnchor>(*anchor).get());
    };
    // The label is copied while it hangs on the plate, which was not put into the nested groups.
    // The chosen level must survive that, so that the copy shows "Machine" again once it is
    // attached to the bolt.
    attach(*label, plate.get());
    ASSERT_TRUE(GetSelections().Copy());
    ASSERT_TRUE(GetSelections().Paste());
    attach(*GetPasted<CLitText>(), bolt.get());
    EXPECT_EQ(GetPasted<CLitText>()->GetDrawText()->GetDisplayedText(), "Machine");
}

TEST_F(LitCopyPasteTest, WhatLiesInAMovedGroupIsPastedWhereItIsSeen) {
    const auto group = AddGroup("Case");
    group->SetLocalFrame(At(0.5f, 0.25f, 0));
    const auto note = AddWidget<CLitActorCompositePmi, CLitDrawText3DTexture>();
    group->AddChild(note.get());
    note->SetLocalFrame(At(0.1f, 0, 0));
    GetSelections().Select(note.get());
    ASSERT_TRUE(GetSelections().Copy());
    ASSERT_TRUE(GetSelections().Paste());
    // The group's offset and the note's own add up to 0.5 + 0.1 = 0.6 and 0.25 + 0 = 0.25. Had
    // only the local frame been carried over, the copy would lie at 0.1 and 0. The tolerance
    // allows for rounding of the floating point sums.
    EXPECT_TRUE(GetPasted()->GetWorldFrame().IsNearTol(At(0.6f, 0.25f, 0), 1e-4));
}

TEST_F(LitCopyPasteTest, WhatAppearsLaterInTheAnimationIsPastedInSight) {
    const auto label = AddSelectedLabel(AddMesh("Plate", 0, 0).get());
    const auto keys = LitMake<CLitKeyMap>();
    // Opacity runs from 0 at time 0 to 200 at time 50, so the label is invisible at the start and
    // fully shown only later.
    for (const auto& [time, opacity] : {std::pair(0, 0), std::pair(50, 200)}) {
        const auto value = LitMake<CLitPropUChar>(u"Actor.Alpha");
        value->SetValue(std::uint8_t(opacity));
        keys->AddKeyValue(time, value);
    }
    const auto track = LitMake<CLitTrack>(label->FindModifier(IdOf(u"Actor.Alpha"), true).get());
    track->SetKeyMap(keys);
    m_core->GetKeyframer()->AddTrack(track);
    // Matches the start of the animation, where the label is copied. A copy of this momentary
    // value would be invisible; the paste has to use the 200 that the track reaches.
    label->SetAlpha(0);
    ASSERT_TRUE(GetSelections().Copy());
    ASSERT_TRUE(GetSelections().Paste());
    EXPECT_EQ(GetPasted()->GetEffectiveAlpha(), 200);
}

TEST_F(LitCopyPasteTest, WhatIsPastedOrDroppedLaterInTheAnimationLiesStillUntilItIsMovedLater) {
    const auto label = AddSelectedLabel(AddMesh("Plate", 0, 0).get());
    Set<CLitPropUChar>(*label, u"Actor.Alpha", std::uint8_t(200));
    const QString file = WriteImage("photo.bmp", Qt::green, Qt::blue);
    // Three ways for something new to enter the scene: pasted plain text, a pasted copy of a label
    // and a dropped picture. All must behave alike when that happens in the middle of the
    // animation.
    const std::function<CLitActor*()> makers[] = {
        [&] {
            SetClipboardText("Check");
            GetSelections().Paste();
            // Takes the last of the listed texts, which is the one that has just been added.
            return GetScene().GetActors(LitActorCategory::LIT_TEXTS).back();
        },
        [&] {
            GetSelections().Select(label.get());
            // Null on failure, so that the assertion after the call stops the test before the
            // actor is used.
            return GetSelections().Copy() && GetSelections().Paste() ? GetPasted() : nullptr;
        },
        [&] {
            return DropFile(*m_viewport, {200, 100}, file, true);
        }};
    CLitKKeyframer& keyframer = *m_core->GetKeyframer();
    for (const auto& make : makers)
        for (const float moved : {60.0f, 100.0f}) {
            // The actor is made at time 60. It is then moved either at that same time or later, at
            // 100, and the two cases have different results.
            keyframer.SetTimePos(60, nullptr, true);
            CLitActor* const actor = make();
            ASSERT_TRUE(actor);
            SCOPED_TRACE(actor->GetDisplayName().toStdString());
            const std::uint8_t opacity = actor->GetAlpha();
            // A copy keeps the label's opacity of 200, while new texts and pictures are opaque.
            EXPECT_EQ(opacity, actor->GetDisplayName().startsWith("Copy") ? 200 : 255);
            const bool isText = actor->IsTextActor();
            const auto getPlace = [&] {
                return actor->GetPropertyById(IdOf(isText ? u"Text.Position" : u"Widget.Left"));
            };
            const LitRef<CLitProperty> before = getPlace();
            keyframer.SetTimePos(moved, nullptr, true);
            // Moves the actor twice, so that the second change at the same time has to replace the
            // first. Together with the making of the actor this gives the three steps that are
            // undone and redone below.
            for (const float place : {7.0f, 8.0f})
                if (isText)
                    Change<CLitPropVect>(*actor, u"Text.Position", sglVec3f{place, 0, 0});
                else
                    Change<Real>(*actor, u"Widget.Left", place);
            const LitRef<CLitProperty> after = getPlace();
            // The second pass repeats the checks after everything has been undone and redone, so
            // the redo must restore the animation as well as the actor.
            for (int i = 0; i < 2; ++i) {
                for (const float time : {0.0f, 30.0f, 60.0f, 100.0f}) {
                    keyframer.SetTimePos(time, nullptr, true);
                    // Moved at 60, when it was made, the actor has the new place at all four
                    // times, even before 60. Moved at 100, it has the new place only there and
                    // still lies at the old one at 0, 30 and 60.
                    const bool isMoved = moved == 60 || time == moved;
                    EXPECT_TRUE(getPlace()->IsEqual((isMoved ? after : before).get()))
                        << time << " moved at " << moved;
                    // Before it was added the actor is invisible, at 0 and 30, and from 60 on it
                    // has its full opacity.
                    EXPECT_EQ(actor->GetAlpha(), time < 60 ? 0 : opacity) << time;
                }
                for (int step = 0; step < 3; ++step)
                    GetHistory().Undo();
                EXPECT_FALSE(actor->GetParent());
                for (int step = 0; step < 3; ++step)
                    GetHistory().Redo();
            }
        }
}

TEST_F(LitCopyPasteTest, ALinkLeadsToTheSameFileFromAnotherFolder) {
    const QTemporaryDir folder, other;
    const QString manual = folder.filePath("manual.txt");
    // Copying the null device creates an empty file, which is enough as the target of a link.
    ASSERT_TRUE(QFile::copy("/dev/null", manual));
    const auto part = AddMesh("Plate", 0, 0);
    CLitLink link(QStringLiteral("manual.txt"));
    link.m_bResourcePack = false;
    // The working directory belongs to the whole process. The guard restores it also when a failed
    // assertion leaves the test early.
    const auto back = qScopeGuard([former = QDir::currentPath()] { QDir::setCurrent(former); });
    // In the second round the working directory is the document's own folder, where the relative
    // name also leads to the file. The pasted link must still become the full path, as it has to
    // be resolved against the document and not the working directory.
    for (const QString& startedIn : {QDir::currentPath(), folder.path()}) {
        QDir::setCurrent(startedIn);
        // Set anew in each round, because the round before ended with the document in the other
        // folder.
        m_core->SetDocumentPath(folder.filePath("a.vrk"));
        AddSelectedLabel(part.get())->SetLink(link);
        ASSERT_TRUE(GetSelections().Copy());
        // From the same folder it leads there, also when that is moved.
        ASSERT_TRUE(GetSelections().Paste());
        const LitRef<CLitProperty> kept = GetPasted()->GetPropertyById(IdOf(u"Link"));
        EXPECT_EQ(dynamic_cast<const CLitProp<CLitLink>&>(*kept).GetValue(), link);
        m_core->SetDocumentPath(other.filePath("b.vrk"));
        ASSERT_TRUE(GetSelections().Paste());
        EXPECT_EQ(GetPasted()->GetLink().m_strValue, manual) << startedIn.toStdString();
    }
}

TEST_F(LitCopyPasteTest, APictureStaysTheSameWhereAnotherOneHasItsName) {
    const auto image = AddImage({100, 100, 200, 100});
    const QTemporaryDir folders[2];
    // The file name contains "%1", which QString::arg would take for a placeholder. It must come
    // through the renaming unchanged, as "100%1_1.bmp".
    ASSERT_TRUE(QFile::copy(ReadPath(*image), folders[0].filePath("100%1.bmp")));
    ASSERT_TRUE(
        QFile::copy(WriteImage("other.bmp", Qt::red, Qt::red), folders[1].filePath("100%1.bmp")));
    const auto findPicture = [this](const CLitActor& actor) {
        return m_core->GetIOManager()->FindResourceFile(ReadPath(actor));
    };
    m_core->SetDocumentPath(folders[0].filePath("a.vrkXml"));
    Set<CLitPropPath>(*image, u"Texture.Map.Path", QStringLiteral("100%1.bmp"));
    image->CaptureNeutralSet();
    GetSelections().Select(image.get());
    ASSERT_TRUE(GetSelections().Copy());
    // From here on the relative name means the red picture in the second folder. The original
    // follows it, while the copies must go on showing the picture of the first folder.
    m_core->SetDocumentPath(folders[1].filePath("b.vrkXml"));
    // Pasting the same picture twice must not make a further name: both copies use "100%1_1.bmp".
    for (int round = 0; round < 2; ++round) {
        ASSERT_TRUE(GetSelections().Paste());
        EXPECT_EQ(findPicture(*GetPasted()), folders[0].filePath("100%1.bmp"));
        EXPECT_EQ(ReadPath(*GetPasted()), "100%1_1.bmp");
        EXPECT_EQ(findPicture(*image), folders[1].filePath("100%1.bmp"));
    }
    // It goes with the document.
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, m_core->GetDocumentPath(), {}));
    // Saving has to write the picture under its new name beside the document, as the second folder
    // did not contain it before.
    EXPECT_EQ(QImage(folders[1].filePath("100%1_1.bmp")), QImage(folders[0].filePath("100%1.bmp")));
}

TEST_F(LitCopyPasteTest, APictureThatCameInAPackageStaysAfterThatIsClosed) {
    const auto image = AddImage({100, 100, 200, 100});
    CLitIO::WorkFolder folder = CLitIO::CreateWorkFolder("a.vrk");
    ASSERT_TRUE(folder);
    const QString unpacked = *folder + "/photo.bmp";
    ASSERT_TRUE(QFile::copy(ReadPath(*image), unpacked));
    m_core->GetIOManager()->SetResource(ReadPath(*image), unpacked);
    GetSelections().Select(image.get());
    ASSERT_TRUE(GetSelections().Copy());
    // Gives up the test's own hold on the work folder. The file must still exist, because the
    // copied picture needs it, and must vanish once other text replaces the picture on the
    // clipboard.
    folder = nullptr;
    EXPECT_TRUE(QFile::exists(unpacked));
    SetClipboardText("something else");
    EXPECT_FALSE(QFile::exists(unpacked));
}

TEST_F(LitCopyPasteTest, ADrawingBringsItsPhotosAndStyleSheetsFromAnotherPlayer) {
    AddMesh("Plate", 0, 0);
    Look();
    // Lies inside the application's work folder, as the unpacked files of another running player
    // would. The X characters are replaced by a random ending.
    const QTemporaryDir unpacked(CLitPreferences::GetInstance().GetPathFolderWork() + "/XXXXXX");
    const QString drawing = unpacked.filePath("plan.svg");
    for (const auto& [name, text] :
         {std::pair{"plan.svg", R"(<?xml-stylesheet type="text/css" href="own.css"?>)"
                                R"(<svg><image href="photo.png"/></svg>)"},
          {"own.css", ".a{fill:red}"},
          {"photo.png", "photo"}})
        ASSERT_TRUE(platform::saveFile(unpacked.filePath(name), text));
    GetSelections().Select(DropFile(*m_viewport, {300, 200}, drawing, true));
    ASSERT_TRUE(GetSelections().Copy());
    ASSERT_TRUE(GetSelections().Paste());
    // Asks where the drawing's path leads after the paste. It must be a copy, since the folder of
    // the other player can disappear.
    const QString copy = m_core->GetIOManager()->FindResourceFile(drawing);
    EXPECT_NE(copy, drawing);
    QStringList names;
    // Paths relative to the copied drawing show that the style sheet and the photo lie right
    // beside it, as its references expect. A file left in the old folder would appear with a
    // longer path.
    for (const QString& file : LitListStyleSheets(copy))
        names << QDir(QFileInfo(copy).path()).relativeFilePath(file);
    EXPECT_EQ(names, QStringList({"own.css", "photo.png"}));
}

TEST_F(LitCopyPasteTest, ThePlayerPastesLabelsOfPanels) {
    const auto panel = AddPanel({100, 100, 200, 100});
    const auto label = CLitText2d::Create(*panel, {200, 150});
    label->SetName("Label");
    GetRoot().AddChild(label.get());
    LitActorList taken;
    GetScene().TakeIn({label.get()}, taken);
    GetSelections().Select(label.get());
    ASSERT_TRUE(GetSelections().Copy());
    // Only the paste runs in the player, which admits certain classes and refuses others, so this
    // shows that a label of a panel is among the admitted ones.
    BecomePlayer(LIT_RIGHTS_DEFAULT);
    ASSERT_TRUE(GetSelections().Paste());
    ASSERT_TRUE(GetPasted<CLitText2d>());
    EXPECT_EQ(GetPasted<CLitText2d>()->FindAnchor(LIT_ANCHOR_TARGET)->GetOwner(), panel.get());
}

TEST_F(LitCopyPasteTest, ALabelCopiedWithItsPanelPointsAtTheCopy) {
    const auto panel = AddPanel({100, 100, 200, 100});
    panel->SetDisplayName("Note");
    const auto label = CLitText2d::Create(*panel, {200, 150});
    label->SetName("Label");
    label->SetString("See $(" + panel->GetIdent() + "#Actor.Name)");
    GetRoot().AddChild(label.get());
    LitActorList taken;
    GetScene().TakeIn({label.get()}, taken);
    LitValue<CLitSelection> both;
    // The label is added before the panel that it points at and quotes. Both references have to
    // lead to the copy of the panel and not to the original, which is in the scene as well.
    both->Add(label.get());
    both->Add(panel.get());
    GetSelections().SetSelection(*both);
    ASSERT_TRUE(GetSelections().Copy());
    for (const char* const name : {"Copy 1 of Note", "Copy 2 of Note"}) {
        ASSERT_TRUE(GetSelections().Paste());
        const CLitText* copy = nullptr;
        // Two objects are pasted and selected together, so GetPasted does not help and the label
        // is picked out by its type.
        for (CLitModifiable* const object : GetSelected())
            if (auto* const text = dynamic_cast<CLitText2d*>(object)) copy = text;
        ASSERT_TRUE(copy);
        EXPECT_EQ(copy->FindAnchor(LIT_ANCHOR_TARGET)->GetOwner(), Find<CLitActor>(name));
        Look();
        EXPECT_EQ(copy->GetDrawText()->GetDisplayedText(), QStringLiteral("See ") + name);
    }
}

TEST_F(LitCopyPasteTest, WhatCannotBePastedLeavesNoStep) {
    AddSelectedLabel(AddMesh("Plate", 0, 0).get());
    GetSelections().Copy();
    const QString xml = GetXml();
    // Counted after the setup, so that every refused paste below can be shown to have added
    // nothing to the history.
    const std::size_t steps = GetHistory().GetDoneCount();
    BecomePlayer(LIT_RIGHTS_DEFAULT);
    // Four kinds of content to refuse: XML broken off after 200 characters, another class in place
    // of the expected server object, a class that is unknown, and a callout, which the player does
    // not take.
    for (const QString& text :
         {xml.left(200), QString(xml).replace("CLitServerModifiable", "CLitServerView"),
          QString(xml).replace("CLitTextMultiplePoints", "CLitUnknown"),
          QString(xml).replace("CLitTextMultiplePoints", "CLitCallout")}) {
        SetXml(text);
        EXPECT_FALSE(GetSelections().Paste());
    }
    // Bare image data is refused here, although the player does accept a copied picture file.
    QGuiApplication::clipboard()->setImage(QImage(4, 4, QImage::Format_RGB32));
    EXPECT_FALSE(GetSelections().Paste());

    // Without any right even the intact XML and plain text are refused.
    BecomePlayer(0);
    SetXml(xml);
    EXPECT_FALSE(GetSelections().Paste());
    SetClipboardText("Note");
    EXPECT_FALSE(GetSelections().Paste());
    // Cutting still reports success and fills the clipboard, but the unchanged number of steps
    // below shows that it does not enter the history.
    EXPECT_TRUE(GetSelections().Cut());
    EXPECT_FALSE(GetXml().isEmpty());
    EXPECT_FALSE(GetSelections().Paste());
    EXPECT_EQ(GetHistory().GetDoneCount(), steps);

    // Nor does a class come in below one that may.
    BecomePlayer(LIT_RIGHTS_DEFAULT);
    SetXml(QString(xml).replace("</CLitTextMultiplePoints>",
                                "<CLitCallout Ident='a'/></CLitTextMultiplePoints>"));
    // The label itself is admitted and pasted; only the callout below it is dropped.
    ASSERT_TRUE(GetSelections().Paste());
    EXPECT_FALSE(GetPasted()->HasChildren());
}

TEST_F(LitCopyPasteTest, WhatHasBeenHiddenSinceIsCutAndDeletedOnlyWhereItIsListed) {
    const auto label = AddSelectedLabel(AddMesh("Plate", 0, 0).get());
    label->SetVisibilityMode(LIT_MODE_HIDDEN);
    // A marker on the clipboard, by which a refused cut can be seen to have written nothing.
    SetXml("earlier");
    EXPECT_FALSE(GetSelections().Cut());
    // The Delete key follows the same rule as the ordinary cut: a selected actor that has been
    // hidden since stays. Only CutWithHidden takes it.
    m_viewport->OnKeyDown(Qt::Key_Delete);
    EXPECT_TRUE(label->GetParent());
    EXPECT_EQ(GetXml(), "earlier");
    EXPECT_TRUE(GetSelections().CutWithHidden());
    EXPECT_FALSE(label->GetParent());
}

TEST_F(LitCopyPasteTest, DeleteSparesWhatTheAnimationHasFadedOut) {
    const auto plate = AddMesh("Plate", 0, 0);
    // The label hangs on no part, so the deletion of the plate in the first round has no bearing
    // on whether it stays.
    const auto label = AddSelectedLabel(nullptr);
    const auto picture = AddImage({10, 10, 64, 32});
    const auto panel = AddWidget<CLitPanel, CLitDrawPanel>();
    const auto curve = AddWidget<CLitActorCurvePolyline, CLitDrawPolyline>();
    const auto note = AddWidget<CLitActorCompositePmi, CLitDrawText3DTexture>();
    const auto point = AddWidget<CLitActorPoint, CLitDrawPoint>();
    const LitActorList marks{label.get(), picture.get(), panel.get(),
                             curve.get(), note.get(),    point.get()};
    // The faded round has to come first, as its marks must survive to be deleted in the visible
    // round. The plate goes in the first round and simply stays gone in the second.
    for (const bool isSeen : {false, true}) {
        for (CLitActor* const mark : marks)
            Set<CLitPropUChar>(*mark, u"Actor.Alpha", isSeen ? 255 : 0);
        Look();
        GetSelections().SelectAll();
        Type(Qt::Key_Delete);
        EXPECT_FALSE(plate->GetParent());
        for (CLitActor* const mark : marks)
            EXPECT_EQ(mark->GetParent() != nullptr, !isSeen) << typeid(*mark).name();
    }
}

TEST_F(LitCopyPasteTest, ACutThatRunsOutOfMemoryIsReportedAndLosesNothing) {
    // Throws on cloning, which stands in for running out of memory while the selection is being
    // copied. The constructor also initialises CLitText, because that is a virtual base and C++
    // leaves it to the most derived class.
    struct HugeLabel : CLitTextMultiplePoints {
        explicit HugeLabel(CLitVornic* core) : CLitText(core), CLitTextMultiplePoints(core) {}
        CLitTextMultiplePoints* Clone() const override { throw std::bad_alloc(); }
    };
    const auto label = AddText<HugeLabel>("Seal", AddMesh("Plate", 0, 0).get(), {});
    GetSelections().Select(label.get());
    SetXml("earlier");
    ScriptedPrompts user;
    // Answers the one expected error prompt, so that the test does not wait for a user.
    user.answers = {platform::PromptAnswer::No};
    EXPECT_FALSE(GetSelections().Cut());
    ASSERT_EQ(user.texts.size(), 1);
    EXPECT_TRUE(user.texts[0].startsWith("Error: Memory Allocation Error Detected !\nApplication"));
    // The failure comes before anything is removed or written, so both the label and the earlier
    // clipboard content must still be there.
    EXPECT_TRUE(label->GetParent());
    EXPECT_EQ(GetXml(), "earlier");
}

TEST_F(LitCopyPasteTest, TextBecomesALabelAndAPictureAWidgetInsideOfTheView) {
    AddMesh("Plate", 0, 0);
    Look();
    const QRectF view(QPointF(), SIZE);
    SetClipboardText("Check");
    ASSERT_TRUE(GetSelections().Paste());
    CLitText* const label = Find<CLitText>("Pasted Label 0");
    ASSERT_TRUE(label);
    EXPECT_EQ(label->GetDrawText()->GetDisplayedText(), "Check");
    EXPECT_TRUE(view.intersects(GetBox(*label)));

    QSet<QString> files;
    for (int round = 0; round < 2; ++round) {
        // A copy begins the numbers anew.
        GetSelections().Select(label);
        GetSelections().Copy();
        QImage picture(20, 10, QImage::Format_RGB32);
        picture.fill(Qt::green);
        QGuiApplication::clipboard()->setImage(picture);
        ASSERT_TRUE(GetSelections().Paste());
        auto* const image = Find<CLit2dWidgetPanel>("Pasted Image 0");
        ASSERT_TRUE(image);
        const QRectF rect = image->GetDrawable2d()->GetPixelRect(m_viewport.get());
        // The picture of 20 by 10 pixels is shown ten times as large, with its ratio of 2 to 1
        // kept.
        EXPECT_EQ(rect.size().toSize(), QSize(200, 100));
        // The view is widened by a pixel on each side, since the widget's edges may be rounded.
        EXPECT_TRUE(view.adjusted(-1, -1, 1, 1).contains(rect));
        files << ReadPath(*image);
        GetHistory().Undo();
    }
    // Both rounds gave the widget the same name, but the pictures must have been stored in
    // different files, or the second would have overwritten the first.
    EXPECT_EQ(files.size(), 2);

    // A copied file, too, keeps its proportions.
    auto* copied = new QMimeData;
    copied->setUrls({QUrl::fromLocalFile(*files.begin())});
    QGuiApplication::clipboard()->setMimeData(copied);
    ASSERT_TRUE(GetSelections().Paste());
    // The number goes on from 0 to 1 although the earlier picture was undone, because nothing was
    // copied in between to begin the numbers anew.
    auto* const image = Find<CLit2dWidgetPanel>("Pasted Image 1");
    ASSERT_TRUE(image);
    EXPECT_EQ(image->GetDrawable2d()->GetPixelRect(m_viewport.get()).size().toSize(),
              QSize(200, 100));
    GetHistory().Undo();

    // Several lie side by side, and go together.
    copied = new QMimeData;
    copied->setUrls({QUrl::fromLocalFile(*files.begin()), QUrl::fromLocalFile(*files.begin())});
    QGuiApplication::clipboard()->setMimeData(copied);
    ASSERT_TRUE(GetSelections().Paste());
    // Starts out empty and so intersects nothing, which lets the first picture pass the
    // comparison.
    QRectF last;
    for (const char* const name : {"Pasted Image 2", "Pasted Image 3"}) {
        auto* const one = Find<CLit2dWidgetPanel>(name);
        ASSERT_TRUE(one);
        const QRectF rect = one->GetDrawable2d()->GetPixelRect(m_viewport.get());
        EXPECT_TRUE(view.adjusted(-1, -1, 1, 1).contains(rect));
        EXPECT_FALSE(rect.intersects(last));
        last = rect;
    }
    GetHistory().Undo();
    EXPECT_FALSE(Find<CLit2dWidgetPanel>("Pasted Image 2"));

    // A document that is no package takes the picture with it.
    GetHistory().Redo();
    const QTemporaryDir folder;
    const QString document = folder.filePath("a.vrkXml");
    ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, document, {}));
    // Both restored widgets show the same file, so it is written beside the document once and not
    // twice.
    EXPECT_EQ(QDir(folder.path()).entryList({"Pasted*.bmp"}).size(), 1);

    // In the player, too, copied files are pictures or nothing, and never a text.
    BecomePlayer(LIT_RIGHTS_DEFAULT);
    const std::size_t steps = GetHistory().GetDoneCount();
    // The text file is only named and does not exist; its paste fails. The picture's succeeds,
    // which accounts for the single new step.
    for (const QString& path : {folder.filePath("notes.txt"), *files.begin()}) {
        copied = new QMimeData;
        copied->setUrls({QUrl::fromLocalFile(path)});
        QGuiApplication::clipboard()->setMimeData(copied);
        EXPECT_EQ(GetSelections().Paste(), path == *files.begin());
    }
    EXPECT_EQ(GetHistory().GetDoneCount(), steps + 1);
    auto* const picture = Find<CLit2dWidgetPanel>("Pasted Image 4");
    ASSERT_TRUE(picture);
    GetSelections().Select(picture);
    ASSERT_TRUE(GetSelections().Cut());
    EXPECT_FALSE(picture->GetParent());
    EXPECT_TRUE(GetSelections().Paste());
}

TEST_F(LitCopyPasteTest, CopiedDrawingsArePastedBesidePhotos) {
    AddMesh("Plate", 0, 0);
    Look();
    const QTemporaryDir folder;
    // The damaged drawing comes first in the list, so the test shows that it does not stop the
    // files after it. It is reported to the user and uses up no number: the good drawing becomes 0
    // and the photo 1.
    const QString drawing = folder.filePath("plan.svg"), damaged = folder.filePath("damaged.svg");
    platform::saveFile(damaged, "<svg><g");
    platform::saveFile(drawing, R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 200 100">
<path d="M0 0h200v100h-200z"/></svg>)");
    auto* const copied = new QMimeData;
    QList<QUrl> files;
    for (const QString& path : {damaged, drawing, WriteImage("photo.bmp", Qt::green, Qt::blue)})
        files << QUrl::fromLocalFile(path);
    copied->setUrls(files);
    QGuiApplication::clipboard()->setMimeData(copied);
    ScriptedPrompts user;
    ASSERT_TRUE(GetSelections().Paste());
    EXPECT_TRUE(user.texts.join(u' ').contains(damaged));
    auto* const plan = Find<CLitVectorImage>("Pasted Image 0");
    auto* const photo = Find<CLit2dWidgetPanel>("Pasted Image 1");
    ASSERT_TRUE(plan && photo);
    const QRectF place = plan->GetDrawable2d()->GetPixelRect(m_viewport.get());
    // The drawing's view box is 200 by 100 and it appears at half of that, with the ratio kept.
    EXPECT_EQ(place.size().toSize(), QSize(100, 50));
    EXPECT_FALSE(place.intersects(photo->GetDrawable2d()->GetPixelRect(m_viewport.get())));
    // One undo has to remove both, as they were pasted in one step.
    GetHistory().Undo();
    EXPECT_FALSE(plan->GetParent() || photo->GetParent());
}

TEST_F(LitCopyPasteTest, DroppedFilesAreAsLargeAsPastedOnes) {
    AddMesh("Plate", 0, 0);
    Look();
    const QTemporaryDir folder;
    const QString drawing = folder.filePath("plan.svg");
    platform::saveFile(drawing, R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 200 100">
<path d="M0 0h200v100h-200z"/></svg>)");
    const QString photo = WriteImage("photo.bmp", Qt::green, Qt::blue);
    for (const QStringList& paths : {QStringList{photo}, {drawing}, {photo, drawing}}) {
        SCOPED_TRACE(paths.join(u' ').toStdString());
        auto* const copied = new QMimeData;
        QList<QUrl> files;
        for (const QString& path : paths)
            files << QUrl::fromLocalFile(path);
        copied->setUrls(files);
        QGuiApplication::clipboard()->setMimeData(copied);
        // Both ways start from the same files and the same scene. The clipboard is filled
        // beforehand, which the drop does not touch.
        const std::function<void()> ways[] = {
            [&] {
                EXPECT_TRUE(DropFiles(*m_viewport, {300, 200}, paths).isEmpty());
            },
            [&] { EXPECT_TRUE(GetSelections().Paste()); }};
        std::vector<QSize> sizes[2];
        for (int way = 0; way < 2; ++way) {
            ways[way]();
            for (CLitActor* const actor : GetScene().GetActors(LitActorCategory::LIT_ALL))
                if (const auto* const widget = dynamic_cast<const CLit2dWidgetPanel*>(actor))
                    sizes[way].push_back(widget->GetScreenRect().size().toSize());
            // Has to remove all the widgets of one way in a single step. Anything left over would
            // be counted with the next way and spoil the comparison.
            GetHistory().Undo();
        }
        EXPECT_EQ(sizes[0].size(), std::size_t(paths.size()));
        EXPECT_EQ(sizes[0], sizes[1]);
    }
}

TEST_F(LitCopyPasteTest, WhatIsPastedBesideTheSheetComesOntoIt) {
    CLitPaperOutputManager& paper = *m_core->GetPaperOutputManager();
    paper.SetHeight(200);
    paper.RefreshAll();
    AddMesh("Plate", 0, 0);
    Look();
    const QRectF sheet = paper.GetPaperExtent(*m_viewport);
    // Makes sure that the sheet leaves a broad margin, so that a pointer 5 pixels from the
    // window's edge really is beside the sheet.
    ASSERT_GT(sheet.left(), 90);
    const QString path = WriteImage("photo.bmp", Qt::green, Qt::blue);
    // Pictures and labels share one counter, and undoing does not turn it back. The first pointer
    // uses 0 for the picture and 1 and 2 for the labels, so the second one's picture is number 3.
    int number = 0;
    for (const QPoint& pointer :
         {m_window.mapToGlobal(QPoint(5, 200)), m_window.mapToGlobal(QPoint(SIZE.width() - 5, 200)),
          m_window.screen()->geometry().bottomRight()}) {
        SCOPED_TRACE(pointer.x());
        QCursor::setPos(pointer);
        auto* const copied = new QMimeData;
        copied->setUrls({QUrl::fromLocalFile(path)});
        QGuiApplication::clipboard()->setMimeData(copied);
        ASSERT_TRUE(GetSelections().Paste());
        const auto* const image =
            Find<CLit2dWidgetPanel>(QStringLiteral("Pasted Image %1").arg(number++));
        ASSERT_TRUE(image);
        const QRectF rect = image->GetDrawable2d()->GetPixelRect(m_viewport.get());
        EXPECT_TRUE(sheet.adjusted(-1, -1, 1, 1).contains(rect)) << rect.left();
        // A pointer outside of the window gives no useful place, so the picture is centred across
        // the sheet, give or take 2 pixels.
        if (!m_window.geometry().contains(pointer)) {
            EXPECT_NEAR(rect.center().x(), sheet.center().x(), 2);
        }
        GetHistory().Undo();

        // The first text can be wrapped at its spaces. The second has none and must be broken
        // between characters to fit onto the sheet.
        for (const QString& text :
             {QStringLiteral(
                  "Check the oil level every 500 hours, and change the oil\nonce a year."),
              QStringLiteral("運転時間ごとに油量を点検し、").repeated(6) + u'\n'}) {
            SetClipboardText(text);
            ASSERT_TRUE(GetSelections().Paste());
            const auto* const label =
                Find<CLitText>(QStringLiteral("Pasted Label %1").arg(number++));
            ASSERT_TRUE(label);
            // Both texts come with a single line break, so more than one shows that the paste has
            // wrapped them.
            EXPECT_GT(label->GetTextString().count(u'\n'), 1);
            Look();
            EXPECT_TRUE(sheet.adjusted(-1, -1, 1, 1).contains(GetBox(*label)))
                << GetBox(*label).left();
            GetHistory().Undo();
        }
    }
}

TEST_F(LitCopyPasteTest, UserPropertiesAreCopiedAsPlainText) {
    const auto part = AddMesh("Plate", 0, 0);
    GetSelections().Select(part.get());
    // Parts are refused by the ordinary copy, but their properties can be copied as text.
    ASSERT_TRUE(GetSelections().CopyProperties());
    EXPECT_EQ(QGuiApplication::clipboard()->text(), "Plate\r\n");

    const auto flag = LitMake<CLitProp<bool>>(u"meta.Spare");
    flag->SetValue(true);
    const auto other = AddMesh("Plate", 1, 0);
    for (const auto& each : {part, other})
        each->AddMetaProperty(flag);
    GetSelections().SelectAll();
    GetSelections().CopyProperties();
    // Blocks of several actors are parted by an empty line, and the last one ends without a line
    // break.
    EXPECT_EQ(QGuiApplication::clipboard()->text(),
              "Plate\r\nmeta.Spare true\r\n\r\nPlate\r\nmeta.Spare true");

    // Numbers of every kind that documents know.
    GetSelections().Select(other.get());
    for (const char* const type : {"int", "uint", "long", "ulong", "float", "double"}) {
        const QString name = QStringLiteral("meta.") + type;
        const auto definition = LitMake<CLitMetaPropertyDef>(name);
        definition->SetType(QString::fromLatin1(type));
        const LitRef<CLitProperty> property = definition->CreateProperty();
        // The visitor calls the lambda with the property in its real number type and with a value
        // of that type, from which Plain is deduced. So 12 is stored as the fitting type for each
        // definition, and it must be written as plain "12" even for float and double.
        LitVisitNumber<CLitProp>(
            *property, []<class Plain>(auto& number, Plain) { number.SetValue(Plain(12)); });
        other->AddMetaProperty(property);
        GetSelections().CopyProperties();
        EXPECT_TRUE(GetClipboardText()->contains(name + " 12")) << type;
    }

    const auto grade = LitMake<CLitPropEnumString>(u"meta.Grade");
    grade->AddItem("2", "Steel");
    other->AddMetaProperty(grade);
    // The key "2" has an item and is copied as its text "Steel". The key "9" has none and is
    // copied as it stands.
    for (const auto& [key, text] : {std::pair("2", "Steel"), {"9", "9"}}) {
        grade->SetValue(key);
        GetSelections().CopyProperties();
        EXPECT_TRUE(GetClipboardText()->contains(QString("meta.Grade ") + text)) << key;
    }
}

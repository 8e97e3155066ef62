/*
 * Checks that a note attached to a part is copied along with it, but only between BeginClone and
 * EndClone of the scene. A note points at its part through an anchor and watches it as an
 * observer, so NotesOf finds the notes of a part by way of its observers.
 */
#include "Fennix/property/LitModifier.h"

#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/anchors/LitObservedGroups.h"
#include "tests/engine/scene/ActorFixture.h"

namespace {

/// A text that points at something.
struct Note : PlainPart {
    explicit Note(CLitVornic* core) : PlainPart(core) {}
    // Anchors are cloned, so the copy can be pointed at another owner without touching the
    // original. m_observed starts empty: the copy watches nobody until FollowAnchorOwner is
    // called.
    Note(const Note& other) : Note(other.GetVornic()) {
        CopyFrom(other);
        for (const auto& [id, anchor] : other.GetAnchorMap())
            AddAnchor(LitClone(*anchor).get());
    }
    Note* Clone() const override { return new Note(*this); }
    std::uint32_t GetKinds() const override { return LIT_KIND_ANNOTATION | LIT_KIND_PUBLICATION; }
    void FollowAnchorOwner(CLitKAssyGroup& owner) override { m_observed.Observe(owner); }

    LitObservedGroups m_observed{*this};
};

class LitCopy : public ActorFixture {
protected:
    LitRef<Note> AddNote(CLitAssyGroup& parent, CLitKAssyGroup& part) {
        const auto note = LitMake<Note>(m_core.get());
        parent.AddChild(note.get());
        const auto anchor = LitMake<CLitAnchor3D>();
        anchor->m_nId = 0;
        // The anchor's owner and the observing are set separately; without FollowAnchorOwner
        // below, NotesOf would not find the note.
        anchor->SetOwner(&part);
        note->AddAnchor(anchor.get());
        note->FollowAnchorOwner(part);
        return note;
    }
    static std::vector<Note*> NotesOf(const CLitKAssyGroup& part) {
        std::vector<Note*> notes;
        for (CLitIObsActor* observer : part.GetObservers())
            if (auto* note = dynamic_cast<Note*>(observer)) notes.push_back(note);
        return notes;
    }
};

} // namespace

TEST_F(LitCopy, annotations_of_an_assembly_are_copied_with_their_part) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    GetRoot().AddChild(group.get());
    const auto part = MakePart(MakeGeode({MakeTriangle()}), group.get());
    // Both notes point at the part, but loose hangs in the root and not in the part's group, so a
    // single copy is expected below.
    const auto note = AddNote(*group, *part), loose = AddNote(GetRoot(), *part);
    note->SetVisibilityMode(LIT_GHOSTLY);
    EXPECT_FALSE(note->IsCopyable());

    // Only a clone operation of the scene copies them.
    EXPECT_TRUE(NotesOf(*LitClone(*part)).empty());
    GetScene().BeginClone();
    const auto copy = LitClone(*part);
    const std::vector<Note*> copies = NotesOf(*copy);
    ASSERT_EQ(copies.size(), 1u);
    EXPECT_NE(copies[0], note.get());
    EXPECT_EQ(copies[0]->FindAnchor(0)->GetOwner(), copy.get());
    EXPECT_EQ(copies[0]->GetVisibilityMode(), LIT_GHOSTLY);
    EXPECT_EQ(note->FindAnchor(0)->GetOwner(), part.get());
    GetScene().EndClone();
    // The part still has its two notes; the copied one watches the copy alone.
    EXPECT_EQ(NotesOf(*part).size(), 2u);
}

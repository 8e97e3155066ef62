#pragma once

#include "engine/commands/views/LitRestingVisibility.h"
#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"

#include <map>
#include <memory>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

class CLitActor;
class CLitView;
class CLitVornic;

/// What people show or hide is there for a look: they go on with it, but files have it as it was
/// before, until they say that the document is to keep it.
class LitShownForLook {
public:
    using States = LitRestingVisibility::States;

    /// The objects are about to become so in a view, or, with null, at rest. Whoever doesn't do
    /// that for a look means it for files, too.
    void Note(CLitView* view, const States& objects, bool isLook);
    /// A cutting plane was made while the view was shown, or none. When the user switches it off
    /// there, files have what it has cut as it was before.
    /// @{
    void AddCut(const CLitView* view, const CLitActor& plane);
    bool IsCut(const CLitView* view, const CLitKAssyGroup& object) const;
    /// The file has them now.
    void ForgetCuts();
    /// @}
    /// The other view takes the place of this one and shows the same.
    void Share(const CLitView& view, const CLitView& other);
    /// How it rests in files.
    LitVisibility GetAtRest(const CLitActor& actor) const;
    /// What files are to have otherwise than the document, by the view or null.
    std::map<CLitView*, States> FindFormer(const CLitVornic& core) const;

    /// The user hasn't left all of it out before.
    bool HasNews(const CLitVornic& core) const;
    /// He wants the document to keep it.
    void Keep(const CLitVornic& core);
    void LeaveOut(const CLitVornic& core);

private:
    struct Former {
        LitVisibility m_state;
        bool m_bLeftOut = false;
    };
    // Held, as new objects would get the addresses of those that are gone.
    using Object = LitRef<const CLitObject>;
    struct Place {
        std::unordered_map<Object, Former> m_former;
        std::unordered_set<Object> m_cuts;
    };
    Place& GetPlace(const CLitView* view);
    const Place* FindPlace(const CLitView* view) const;

    std::map<Object, std::shared_ptr<Place>> m_places;
};

/// While it lives, the document is as files are to have it.
class LitWithoutLooks {
public:
    explicit LitWithoutLooks(const CLitVornic& core);
    ~LitWithoutLooks() { m_resting.Restore(); }
    LitWithoutLooks(const LitWithoutLooks&) = delete;
    LitWithoutLooks& operator=(const LitWithoutLooks&) = delete;

private:
    LitRestingVisibility m_resting;
};

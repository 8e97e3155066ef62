#pragma once

#include "engine/commands/views/LitRestingVisibility.h"

#include <map>
#include <set>
#include <unordered_map>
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

    /// The actors are about to become so in a view, or, with null, at rest. Whoever doesn't do that
    /// for a look means it for files, too.
    void Note(CLitView* view, const States& actors, bool isLook);
    /// A cutting plane was made while the view was shown, or none. When the user switches it off
    /// there, files have what it has cut as it was before.
    /// @{
    void AddCut(const CLitView* view, const CLitActor& plane) { m_cuts.emplace(view, &plane); }
    bool IsCut(const CLitView* view, const CLitActor& actor) const {
        return m_cuts.contains({view, &actor});
    }
    /// @}
    /// How it rests in files.
    LitVisibility GetAtRest(const CLitActor& actor) const;
    /// What files are to have otherwise than the document, by the view or null.
    std::map<CLitView*, States> FindFormer(const CLitVornic& core) const;

    /// The user hasn't left all of it out before.
    bool HasNews(const CLitVornic& core) const;
    /// He wants the document to keep it.
    void Keep(const CLitVornic& core);
    void LeaveOut();

private:
    struct Former {
        LitVisibility m_state;
        bool m_bLeftOut = false;
    };
    // Only to be compared with: some may be gone.
    std::map<const CLitView*, std::unordered_map<const CLitActor*, Former>> m_former;
    std::set<std::pair<const CLitView*, const CLitActor*>> m_cuts;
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

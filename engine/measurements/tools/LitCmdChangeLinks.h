#pragma once

#include "engine/commands/edit/LitCmdChangeActors.h"

#include <set>
#include <utility>

class CLitLink;
class CLitSelection;

/// Gives parts links, each as a text that carries it and points at the middle of the part.
class CLitCmdChangeLinks : public CLitCmdChangeActors {
public:
    explicit CLitCmdChangeLinks(CLitVornic& core) : CLitCmdChangeActors(&core), m_core(core) {}

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdChangeLinks); }

    /// False for an empty link, for annotations and the like, and in a document that isn't shown.
    /// The same link twice makes one text.
    bool AddLink(CLitActor* part, const CLitLink& link);
    /// For the actors of the selection.
    void AddLinks(const CLitSelection& selection, const CLitLink& link);

private:
    CLitVornic& m_core;
    std::set<std::pair<const CLitActor*, QString>> m_known;
};

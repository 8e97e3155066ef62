/*
 * Holds the links and goals of a mechanism and hands them to a solver made anew for each call, so
 * the state between calls lives in the links. AddNode derives the chain of links from the tree of
 * groups. Reset drops the movement since rest, Update adopts it.
 */
#include "engine/scene/kinematics/LitIKSystem.h"

#include "engine/scene/kinematics/LitIKSolver.h"
#include "engine/scene/tree/LitAssyGroup.h"

CLitKineGoal::~CLitKineGoal() = default;

CLitIKSystem::~CLitIKSystem() {
    // Others may still hold the links, whose plain pointers to parents would outlive this system's
    // references.
    for (const LitRef<CLitKineLink>& link : m_links)
        link->m_pParent = nullptr;
}

bool CLitIKSystem::SetRootNode(const LitRef<CLitKineNode>& node) {
    if (node) m_root = node;
    return bool(node);
}

bool CLitIKSystem::AddNode(const LitRef<CLitKineLink>& link) {
    if (!link) return false;
    m_links.push_back(link);
    const CLitAssyGroup* const group = link->GetGroup();
    const auto parent = m_linkOfGroup.find(group ? group->GetParent() : nullptr);
    // Only the group directly above is looked up, so a parent added later isn't found.
    link->m_pParent = parent == m_linkOfGroup.end() ? nullptr : parent->second;
    if (group) m_linkOfGroup[group] = link.get();
    return true;
}

bool CLitIKSystem::AddGoal(const LitRef<CLitKineGoal>& goal) {
    if (goal) m_goals.push_back(goal);
    return bool(goal);
}

bool CLitIKSystem::Solve() {
    m_bNeedsSolution = false;
    return LitIKSolver(*this).Solve();
}

void CLitIKSystem::PlaceOnWay(double part) { LitIKSolver(*this).PlaceOnWay(part); }

void CLitIKSystem::Reset() {
    for (const LitRef<CLitKineLink>& link : m_links)
        link->Reset();
    for (const LitRef<CLitKineGoal>& goal : m_goals)
        goal->Reset();
    m_bMoved = false;
}

void CLitIKSystem::Update() {
    for (const LitRef<CLitKineGoal>& goal : m_goals) {
        const CLitKineLink* const link = goal->GetLink();
        if (!link) continue;
        // The goal's point stays where it is on the link.
        const sglMatrixf target = goal->GetTarget();
        // Current times inverse rest is the link's movement. SetStart also overwrites the target,
        // hence the copy, and the rest poses must not change before this loop ends.
        goal->SetStart(link->GetCurrent().GetFrame().GetMatrix() *
                       link->GetRest().GetFrame().GetInverseMatrix() * goal->GetStart());
        goal->SetTarget(target);
    }
    for (const LitRef<CLitKineLink>& link : m_links)
        link->SetLocation(link->GetCurrent());
    m_bNeedsSolution = m_bMoved = false;
}

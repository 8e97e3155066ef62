#pragma once

#include "engine/scene/group/LitHandleT.h"

#include <map>

class CLitIObsActor;
class CLitKAssyGroup;
class CLitSensor;

/// The groups whose moves an annotation hears of, because its anchors are attached to them. A
/// member of the annotation; leaves them when it goes.
class LitObservedGroups {
public:
    explicit LitObservedGroups(CLitIObsActor& observer) : m_observer(observer) {}
    ~LitObservedGroups();
    LitObservedGroups(const LitObservedGroups&) = delete;
    LitObservedGroups& operator=(const LitObservedGroups&) = delete;

    void Observe(CLitKAssyGroup& group);
    /// The owners of the annotation's anchors and no others.
    void ObserveOwners(const CLitSensor& annotation);

private:
    void Leave(const CLitHandle& group);

    CLitIObsActor& m_observer;
    // The handle of a group that has gone is empty.
    std::map<const CLitKAssyGroup*, LitRef<CLitHandle>> m_groups;
};

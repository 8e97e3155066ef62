#pragma once

#include "Fennix/object/LitDispatcher.h"

/// Adds the observer to a dispatcher or removes it, by the interface through which it listens:
/// `LitObserve<CLitIObsKeyframer>(keyframer, this, on)`. Null for either does nothing.
template <class Observer>
void LitObserve(CLitDispatcher<Observer>* dispatcher, Observer* observer, bool on) {
    if (!dispatcher) return;
    if (on)
        dispatcher->AddObserver(observer);
    else
        dispatcher->RemoveObserver(observer);
}

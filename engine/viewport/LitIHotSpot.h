#pragma once

#include <vector>

class CLitActor;
class CLitColor;
class CLitLink;
class QString;

/// What viewports ask of a selection hot spot, which implements it: actors that light up together
/// in its colour.
class CLitIHotSpot {
public:
    virtual bool IsEnabled() const = 0;
    virtual CLitColor GetColor() const = 0;
    /// Followed by a click on one of its actors.
    virtual CLitLink GetLink() const = 0;
    /// Shown in place of its actors' own.
    virtual QString GetTooltip() const = 0;
    virtual std::vector<CLitActor*> GetActors() const = 0;

protected:
    ~CLitIHotSpot() = default;
};

#pragma once

class CLitActor;
class CLitLink;

/// What actors ask of the document's link manager, which implements it.
class CLitILinks {
public:
    /// Follows the link: to a view, a marker, a file or an address.
    virtual void Activate(const CLitLink& link) = 0;
    /// With views named by their identifiers; other links stay as they are.
    virtual CLitLink ResolveLink(const CLitLink& link) const = 0;
    /// The actors that have links.
    /// @{
    virtual void Add(CLitActor* actor) = 0;
    virtual void Remove(CLitActor* actor) = 0;
    /// @}

protected:
    ~CLitILinks() = default;
};

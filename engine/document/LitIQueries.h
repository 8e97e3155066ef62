#pragma once

/// What the rest of a document asks of its query manager, which implements it.
class CLitIQueries {
public:
    /// One of the interactive tools is at work.
    virtual bool HasActiveQuery() const = 0;

protected:
    ~CLitIQueries() = default;
};

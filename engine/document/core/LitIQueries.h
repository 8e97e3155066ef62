#pragma once

#include "engine/document/core/LitForwardRef.h"

class CLitQuery;
struct LitMouse;

/// What the rest of a document asks of its query manager, which implements it.
class CLitIQueries {
public:
    /// One of the interactive tools is at work.
    virtual bool HasActiveQuery() const = 0;
    /// Ends the tool at work. False for null.
    virtual bool PushQuery(const LitForwardRef<CLitQuery>& /*query*/) { return false; }

    /// Input of a viewport for the tool at work
    /// @{
    virtual void OnLButtonDown(const LitMouse& /*mouse*/) {}
    virtual void OnLButtonUp(const LitMouse& /*mouse*/) {}
    virtual void OnMouseMove(const LitMouse& /*mouse*/) {}
    virtual void OnKeyDown(int /*key*/) {}
    virtual void OnKeyUp(int /*key*/) {}
    virtual void OnTimer(int /*timer*/) {}
    virtual void UpdateCursor() {}
    /// @}

protected:
    ~CLitIQueries() = default;
};

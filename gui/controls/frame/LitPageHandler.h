#pragma once

/// A window that a CLitStackedWnd shows in turn with others.
class CLitPageHandler {
public:
    virtual ~CLitPageHandler() = default;

    /// Makes the controls, unless they exist. Called before each showing.
    virtual void Create() {}
    /// It has become the visible page.
    virtual void Activate() {}
    /// Another page takes its place.
    virtual void Deactivate() {}
};

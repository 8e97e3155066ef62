#pragma once

class QString;

/// How a command looks in menus and toolbars: whoever carries it out says so here when asked.
class CLitUICommand {
public:
    virtual ~CLitUICommand() = default;

    virtual void Enable(bool on) = 0;
    /// 0 off, 1 on, 2 neither.
    virtual void SetCheck(int state) = 0;
    /// One of several that exclude each other.
    virtual void SetRadio(bool on) = 0;
    /// Without a text the command isn't shown at all.
    virtual void SetText(const QString& text) = 0;
};

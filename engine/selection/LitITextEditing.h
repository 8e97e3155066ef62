#pragma once

class QString;
struct LitMouse;

/// A text that is being edited in place. Each handler returns true when it has used the input.
class CLitITextEditing {
public:
    virtual bool OnLButtonDown(const LitMouse& mouse) = 0;
    virtual bool OnLButtonUp(const LitMouse& mouse) = 0;
    virtual bool OnMouseMove(const LitMouse& mouse) = 0;
    virtual bool OnKeyDown(int key) = 0;
    virtual bool OnKeyUp(int key) = 0;
    virtual bool OnChar(const QString& text) = 0;

protected:
    ~CLitITextEditing() = default;
};

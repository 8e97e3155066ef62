#pragma once

/// A widget that takes back its drags itself.
class LitIDraggedWidget {
public:
    virtual bool IsDragged() const = 0;
    /// Everything becomes as it was before the drag; the button is still down.
    virtual void TakeBackDrag() = 0;

protected:
    ~LitIDraggedWidget() = default;
};

/// From now on Escape takes back what people drag in a frame and in its dialogs: sliders, borders
/// of columns and panes, bars and panes themselves. The toolkit knows no way back. Other keys do
/// nothing meanwhile.
void LitTakeBackWidgetDrags();

/// Keys are for what people are dragging among the widgets.
bool LitIsWidgetDragged();

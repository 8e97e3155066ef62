#pragma once

#include <QString>

#include <vector>

class CLitActor;
class CLitDC;
class CLitObject;
class CLitSensor;
class CLitViewport;
class QPoint;
struct LitMouse;

/// A text that is being edited where it stands. Each answers whether it took the input for itself.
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

/// What viewports ask of the selection manager, which implements it: without, nothing is selected
/// or highlighted in them.
class CLitISelecting {
public:
    /// Input in selection mode
    /// @{
    virtual void OnLButtonDown(const LitMouse& mouse) = 0;
    virtual void OnLButtonUp(const LitMouse& mouse) = 0;
    virtual void OnMouseMove(const LitMouse& mouse) = 0;
    virtual void OnKeyDown(int key) = 0;
    virtual void OnKeyUp(int key) = 0;
    virtual void UpdateCursor() = 0;
    /// @}
    /// Something is dragged, or about to be.
    virtual bool IsInteracting() const = 0;
    virtual void EndDrag() = 0;

    /// What the left button does in selection mode
    /// @{
    /// It draws by hand.
    virtual bool IsRedlineMode() const = 0;
    virtual void SetRedlineMode(bool on) = 0;
    /// It selects parts, and annotations.
    /// @{
    virtual bool IsGeometryFilterOn() const = 0;
    virtual void SetGeometryFilter(bool on) = 0;
    virtual bool IsCollaborationFilterOn() const = 0;
    virtual void SetCollaborationFilter(bool on) = 0;
    /// @}
    /// It selects whole assemblies; with `record` the selection follows, in a step to undo.
    virtual bool IsAssemblyMode() const = 0;
    virtual void SetSelectionMode(bool assemblies, bool record) = 0;
    /// 1: it drags what is selected.
    virtual int GetDragMode() const = 0;
    virtual void SetDragMode(int mode) = 0;
    /// @}

    /// True when it was done.
    /// @{
    virtual bool Copy() = 0;
    virtual bool Cut() = 0;
    virtual bool Paste() = 0;
    virtual bool CopyProperties() = 0;
    /// @}
    virtual void SelectAll() = 0;
    /// Of the selected text; it stays as it is when there is none.
    virtual void StartTextEdit() = 0;
    /// Null while no text is edited.
    virtual CLitITextEditing* GetTextEditing() = 0;

    /// Objects under the mouse
    /// @{
    /// Null when there is none.
    virtual CLitSensor* GetActiveSensor() const = 0;
    virtual void DropActiveSensor() = 0;
    /// Several lie behind one another there.
    virtual bool HasCandidates() const = 0;
    /// The next of those under the pixel becomes the active one.
    virtual void CycleCandidates(const QPoint& pixel) = 0;
    /// They are to be seen.
    virtual bool IsHighlighting() const = 0;
    struct Highlighted {
        CLitActor* m_pActor;
        /// As a part of its assembly.
        bool m_bAssembly;
    };
    virtual std::vector<Highlighted> GetHighlighted() const = 0;
    /// Others that are under the mouse too, or were cycled through.
    virtual std::vector<CLitObject*> GetFaintlyHighlighted() const = 0;
    /// Of a light: what a drag would move.
    enum GrabbedPart { LIT_GRABBED_LIGHT = 1000, LIT_GRABBED_TARGET, LIT_GRABBED_CUT_OFF };
    virtual int GetGrabbedPart() const = 0;
    virtual void ShowToolTip(CLitViewport& viewport) = 0;
    /// @}

    /// What is laid over the scene: selected objects, handles, the rubber band
    /// @{
    virtual bool HasOverlay() const = 0;
    virtual void DrawOverlay(CLitDC& dc) = 0;
    /// Pulsing objects change between their two looks.
    virtual void Blink() = 0;
    /// @}

    /// Locks of the document's views
    /// @{
    virtual bool IsSelectionLocked() const = 0;
    virtual void SetLockSelection(bool on) = 0;
    virtual bool IsHighlightLocked() const = 0;
    virtual void SetLockHighlight(bool on) = 0;
    /// @}

protected:
    ~CLitISelecting() = default;
};

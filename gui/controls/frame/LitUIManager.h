#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "Fennix/object/LitDispatcher.h"
#include "Fennix/object/LitManager.h"
#include "gui/controls/frame/LitIObsUIEvent.h"

class CLitIObsPropList;
class QWidget;

/// The frame as its panels and dialogs know it: tells them when the document changes, and is where
/// they find each other.
class CLitUIManager : public CLitManager,
                      public CLitDispatcher<CLitIObsUIEvent>,
                      public CLitVornicHandler {
public:
    CLitUIManager();

    /// Null without one.
    static CLitUIManager* FindAbove(QWidget* widget);
    /// Null without one.
    CLitIObsPropList* GetLinkedTextDialog() const;

    /// Of the frame; not owned, null when it has none.
    /// @{
    QWidget* m_pAssemblyTree = nullptr;
    QWidget* m_pPropertiesPanel = nullptr;
    QWidget* m_pLinkedTextWnd = nullptr;
    /// @}
};

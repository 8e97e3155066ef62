#pragma once

#include "engine/commands/edit/LitCmdChangeSelection.h"

class CLitKSelectionManager;

/// Selects as the user does: the requested objects are converted to parts or to assemblies, as the
/// selection mode says, and the viewports show the result. The conversion is done once, so that
/// undo and redo don't depend on the mode of their moment.
class CLitKCmdChangeSelection : public CLitCmdChangeSelection {
public:
    using CLitCmdChangeSelection::CLitCmdChangeSelection;

    std::size_t GetObjectSize() const override { return sizeof(CLitKCmdChangeSelection); }

    void SetSelection(const CLitSelection& selection) override;
    /// Requests everything that can be selected in the present mode.
    void SelectAll();
    /// The requested objects aren't converted.
    void SetExact(bool on) { m_bExact = on; }
    /// Alt turns the mode around for what the user clicks, not for what a program selects
    /// meanwhile.
    void IgnoreKeys() { m_bIgnoresKeys = true; }
    /// Leaves out the special actors that the trees don't list.
    void SetTreeFilter(bool on) { m_bTreeFilter = on; }
    /// Converts now. False when the result is selected already: such a command isn't worth a step.
    bool ChangesAnything();

    /// False unless the manager is that of a document.
    bool Apply() override;
    bool Swap() override;

    void SaveXml(const platform::XmlElement& parent) const override;
    void LoadXml(const platform::XmlElement& element, CLitObjGlobalServer* server) override;

private:
    CLitKSelectionManager* GetDocumentManager() const;
    void Convert();

    bool m_bExact = false;
    bool m_bIgnoresKeys = false;
    bool m_bTreeFilter = false;
    bool m_bConverted = false;
};

#pragma once

#include "engine/commands/history/LitCommand.h"
#include "engine/selection/LitSelection.h"

class CLitSelectionManager;

/// Selects something else.
class CLitCmdChangeSelection : public CLitCommand {
public:
    /// The server finds the objects of a command that is read.
    explicit CLitCmdChangeSelection(CLitSelectionManager* manager = nullptr,
                                    CLitObjGlobalServer* server = nullptr);
    ~CLitCmdChangeSelection() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdChangeSelection); }
    std::size_t GetMemoryUsage() const override;

    CLitSelectionManager* GetSelectionManager() const { return m_manager.get(); }
    void SetSelectionManager(CLitSelectionManager* manager);
    void SetObjectServer(CLitObjGlobalServer* server);
    const CLitSelection& GetSelection() const { return *m_target; }
    /// A copy without what the user doesn't want to select.
    virtual void SetSelection(const CLitSelection& selection);

    bool IsEdit() const override { return false; }
    /// People deselect to see what an undo has done.
    bool KeepsRedo() const override { return true; }
    /// Without a manager nothing happens.
    bool Apply() override;
    bool Swap() override;
    void Capture() override;

    void SaveXml(const platform::XmlElement& parent) const override;
    void LoadXml(const platform::XmlElement& element, CLitObjGlobalServer* server) override;

private:
    LitRef<CLitSelectionManager> m_manager;
    LitRef<CLitObjGlobalServer> m_server;
    LitValue<CLitSelection> m_target;
    LitValue<CLitSelection> m_before;
};

#pragma once

#include "Fennix/object/LitObject.h"

#include <cstdint>

class CLitObjGlobalServer;
namespace platform {
class XmlElement;
}

/// A change of a document that can be undone. It holds the state that it puts into effect and, once
/// captured, the one that it replaces. Push it on the document's CLitCommandManager.
class CLitCommand : public CLitObject {
public:
    CLitCommand() = default;

    std::size_t GetObjectSize() const override { return sizeof(CLitCommand); }

    /// Puts the command's state into effect; false when it couldn't.
    virtual bool Apply() = 0;
    /// Exchanges that state with the one from before; false for a command that can't be undone.
    virtual bool Swap() { return false; }
    /// Takes down the present state as the one from before.
    virtual void Capture() = 0;
    /// Puts the state from before into effect, outside any history.
    bool Undo();

    /// An element named after the class. Commands that only go with others have none.
    /// @{
    virtual void SaveXml(const platform::XmlElement& /*parent*/) const {}
    virtual void LoadXml(const platform::XmlElement& /*element*/, CLitObjGlobalServer* /*server*/) {
    }
    /// @}

    /// What was undone before can still be redone afterwards, from whatever this one has led to.
    virtual bool KeepsRedo() const { return false; }
    /// Shows the document at another time or in another view. Work that was undone before can still
    /// be redone: that first leads back to where it was done.
    virtual bool IsLook() const { return false; }
    /// The steps around it can be undone and redone while it stays as it is.
    virtual bool IsIndependent() const { return KeepsRedo(); }
    /// Undone and redone together with the command before it.
    bool IsChained() const { return m_bChained; }
    void SetChained(bool on) { m_bChained = on; }
    /// Clear: the observers of what the command changes hear nothing.
    bool IsNotifying() const { return m_bNotify; }
    void SetNotifying(bool on) { m_bNotify = on; }

    /// Changes the content of the document. Clear for what only changes how one looks at it: the
    /// camera, the time, the selection, what is visible.
    /// @{
    virtual bool IsEdit() const { return m_bEdit; }
    void SetEdit(bool on) { m_bEdit = on; }
    /// @}
    /// Commands are counted by the history, in the order in which they were first done.
    std::uint64_t GetNumber() const { return m_nNumber; }
    void SetNumber(std::uint64_t number) { m_nNumber = number; }
    /// The same number if this command completes an edit; 0 if not.
    std::uint64_t GetEditNumber() const { return m_nEditNumber; }
    void SetEditNumber(std::uint64_t number) { m_nEditNumber = number; }
    /// A script did it, not the user.
    /// @{
    bool IsByScript() const { return m_bByScript; }
    void SetByScript(bool on) { m_bByScript = on, m_bSavedByUser = false; }
    /// Until the user saves it: from then on it counts as his.
    bool IsOfScript() const { return m_bByScript && !m_bSavedByUser; }
    void SetSavedByUser() { m_bSavedByUser = true; }
    /// @}
    /// Such a command that a script has done by itself: no step for the user.
    bool IsAside() const { return m_bAside; }
    void SetAside(bool on) { m_bAside = on; }
    /// What the user did when a script answered with the command, see platform::getHandledAction; 0
    /// for the other ones.
    std::uint64_t GetAction() const { return m_nAction; }
    void SetAction(std::uint64_t action) { m_nAction = action; }

private:
    std::uint64_t m_nNumber = 0;
    std::uint64_t m_nEditNumber = 0;
    std::uint64_t m_nAction = 0;
    bool m_bByScript = false;
    bool m_bSavedByUser = false;
    bool m_bAside = false;
    bool m_bEdit = true;
    bool m_bChained = false;
    bool m_bNotify = true;
};

#pragma once

#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/document/core/LitForwardRef.h"

// Commands that only the command factory makes, from their XML.

class CLitCamera;
class CLitUIManager;
class CLitViewportManager;

/// Brings the window of another open document to the front. It can't be undone.
class CLitCmdChangeDocument : public CLitCommand {
public:
    /// The frame isn't owned; without one the command fails.
    explicit CLitCmdChangeDocument(const CLitUIManager* frame) : m_bHasFrame(frame != nullptr) {}

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdChangeDocument); }

    /// The "FileIdent" of the document.
    QString m_fileIdent;

    /// True also when no such document is open.
    bool Apply() override;
    void Capture() override {}

    void SaveXml(const platform::XmlElement& parent) const override;
    void LoadXml(const platform::XmlElement& element, CLitObjGlobalServer* server) override;

private:
    const bool m_bHasFrame;
};

/// Changes the arrangement of the main window's panes; a new one holds the present arrangement.
class CLitCmdChangeLayoutDisplay : public CLitCommand {
public:
    explicit CLitCmdChangeLayoutDisplay(CLitViewportManager* manager);

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdChangeLayoutDisplay); }

    bool Apply() override;
    bool Swap() override;
    void Capture() override { m_before = GetPresent(); }

    void SaveXml(const platform::XmlElement& parent) const override;
    void LoadXml(const platform::XmlElement& element, CLitObjGlobalServer* server) override;

private:
    struct Layout {
        std::int32_t m_nLayout = 0;
        bool m_bShown = false;
    };

    Layout GetPresent() const;

    CLitViewportManager* const m_pManager; // not owned
    Layout m_target;
    Layout m_before;
};

/// Shows a message box and waits for it. It can't be undone.
class CLitCmdDisplayMessage : public CLitCommand {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitCmdDisplayMessage); }

    /// Plain text.
    QString m_message;

    bool Apply() override;
    void Capture() override {}

    void SaveXml(const platform::XmlElement& parent) const override;
    void LoadXml(const platform::XmlElement& element, CLitObjGlobalServer* server) override;
};

/// Changes the properties of a navigator, which must be the map's first object, and deselects
/// everything.
class CLitCmdChangeCamera : public CLitCmdChangePropertyMap {
public:
    explicit CLitCmdChangeCamera(CLitViewportManager* manager);

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdChangeCamera); }

    /// The navigator gets it first; it keeps its own for null.
    LitForwardRef<CLitCamera> m_camera;

    bool Apply() override;

    void SaveXml(const platform::XmlElement& parent) const override;
    void LoadXml(const platform::XmlElement& element, CLitObjGlobalServer* server) override;
};

#pragma once

#include "platform/CadInterface.h"

#include <QString>

#include <map>
#include <memory>
#include <utility>
#include <vector>

class QMainWindow;
class QMenu;

/// The CAD program as its add-ins see it. Everything works without a window too, for converting.
class CadApplication : public platform::cad::Application {
public:
    /// Not owned; may be null.
    explicit CadApplication(QMainWindow* window);
    ~CadApplication() override;

    /// Connects the registered add-ins that want to be there from the start.
    void connectAddIns();
    /// The member that an add-in offers under this name; nothing without such an add-in.
    platform::InvokeResult call(const QString& member, const QVariantList& arguments = {});

    /// Not owned; null closes it.
    void setActiveDocument(platform::cad::Document* document);
    /// Asks for a file and its type, and has the type's add-in write it. Tells when that fails.
    void saveAs();
    /// What the status bar shows, also without a window.
    QString statusText() const { return m_statusBar.text; }

    QString revision() const override { return QStringLiteral("18.0.0"); }
    QString programFolder() const override;
    platform::cad::Document* activeDocument() override { return m_document; }
    platform::cad::StatusBar* statusBar() override { return &m_statusBar; }
    std::optional<bool> resolvesAtOnce() const override { return true; }
    platform::EventSource& events() override { return m_events; }

    void setCallbackTarget(std::int32_t cookie, platform::Dispatch* target) override;
    void addSaveAsType(std::int32_t cookie, platform::cad::DocumentType type,
                       const platform::cad::SaveAsType& saved) override;
    void removeSaveAsType(std::int32_t cookie, platform::cad::DocumentType type,
                          const platform::cad::SaveAsType& saved) override;
    void addMenu(platform::cad::DocumentType type, const QString& title,
                 std::int32_t position) override;
    void addMenuItem(std::int32_t cookie, platform::cad::DocumentType type,
                     const platform::cad::MenuItem& item) override;
    void removeMenu(platform::cad::DocumentType type, const QString& title) override;

private:
    struct StatusBar : platform::cad::StatusBar {
        explicit StatusBar(QMainWindow* window) : window(window) {}
        void setText(const QString& shown) override;
        QMainWindow* window;
        QString text;
    };
    struct SaveAsType {
        std::int32_t cookie;
        platform::cad::DocumentType document;
        platform::cad::SaveAsType type;
    };
    using MenuKey = std::pair<platform::cad::DocumentType, QString>;

    platform::cad::DocumentType documentType() const;
    void showMenus();

    QMainWindow* m_window;
    StatusBar m_statusBar{m_window};
    platform::cad::Document* m_document = nullptr;
    platform::EventSource m_events;
    /// By their cookies.
    std::map<std::int32_t, std::shared_ptr<platform::Dispatch>> m_addIns;
    std::map<std::int32_t, platform::Dispatch*> m_targets;
    std::vector<SaveAsType> m_saveAsTypes;
    std::map<MenuKey, std::unique_ptr<QMenu>> m_menus;
};

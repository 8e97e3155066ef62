#pragma once

#include "platform/CadInterface.h"
#include "platform/DispatchTable.h"
#include "Products/cadhost/LitBkOptions.h"

#include <memory>

class CBitmapHandler;

/// The add-in as the CAD program sees it: adds a menu and a file type for documents, and exports
/// the active part or assembly. The members can also be called by name, by other programs too.
class CBkVrkAddin : public platform::TableDispatch<CBkVrkAddin>, public platform::cad::AddIn {
public:
    CBkVrkAddin() = default;
    ~CBkVrkAddin() override;

    platform::Status connect(platform::cad::Application& application, std::int32_t cookie,
                             bool& connected) override;
    /// Always answers NotImplemented; what counts is `disconnected`.
    platform::Status disconnect(bool& disconnected) override;

    /// Callbacks of the menu
    /// @{
    platform::Status MenuCallback();
    platform::Status MenuCallbackAbout();
    std::int32_t MenuEnable() { return 1; }
    /// @}
    platform::Status ToolbarCallback0() { return platform::Status::Ok; }
    std::int32_t ToolbarEnable0() { return 1; }

    platform::Status WriteVrk(const QString& fileName);
    /// For the program's own dialog: what follows ".vrk" in the name is cut. False, and nothing
    /// happens, for other names.
    platform::Status WriteVrk2(const QString& fileName);

    LitBkOptions m_options;

private:
    struct HostEvents : platform::EventSink {
        void onEvent(std::int32_t, QVariantList&) override {}
    };

    void AddMenus();
    void RemoveMenus();
    bool Subscribe();
    bool Unsubscribe();
    /// Asks the user for the path when it is empty, and for the password of a document that has
    /// one. Fails when there is a path, and nothing was written; False when the user doesn't know
    /// the password.
    platform::Status ExportActiveDocument(QString& path, bool hasUser);
    void ResolveLightweight(platform::cad::Document& document);

    // Null while the add-in isn't connected.
    platform::cad::Application* m_pApplication = nullptr;
    std::shared_ptr<CBitmapHandler> m_bitmaps;
    std::int32_t m_nCookie = 0;
    std::int32_t m_nHostMajorRevision = 0;
    HostEvents m_events;
    // 0 for none.
    std::uint32_t m_nEventCookie = 0;
    // Lightweight components are converted as they are.
    bool m_bLightweight = true;
};

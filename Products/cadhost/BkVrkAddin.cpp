/*
 * Connects the add-in to the CAD program and takes it off again. On connecting it registers itself
 * as callback target, adds a save type and menus, subscribes to events, then starts the engine and
 * loads the export options. Disconnecting undoes the registrations in the program while the
 * application pointer is still set, and clears that pointer last. The pointer and the event cookie
 * are the shared state that tells the other methods whether there is anything to undo.
 */
#include "Products/cadhost/BkVrkAddin.h"

#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitIO.h"
#include "Fennix/services/LitAppInfo.h"
#include "platform/Folders.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"
#include "Products/cadhost/BitmapHandler.h"

#include <QLibrary>

#include <utility>

using platform::Status;
using platform::cad::DocumentType;

namespace {

constexpr int TEXT_MENU = 101;
constexpr int TEXT_EXPORT = 102;
constexpr int TEXT_HINT = 105;
constexpr int TEXT_ABOUT = 111;
constexpr int TEXT_SAVE_AS_TYPE = 83301;
constexpr int TEXT_ABOUT_TITLE = 83302;

constexpr std::uint32_t PROGRAM_ICON = 128;

// Used for adding as well as for removing the type, so both calls describe the same one.
platform::cad::SaveAsType GetSaveAsType() {
    return {QStringLiteral("WriteVrk2"), platform::text(TEXT_SAVE_AS_TYPE), QStringLiteral("vrk")};
}

/// Unless another part of the engine has done it already in this process.
void StartEngine() {
    CLitAppInfo& info = CLitAppInfo::Instance();
    // Kind 0 means that nobody has started the engine yet. SetKind below ends that state, so
    // connecting again in the same process does not repeat the start.
    if (info.GetKind() != 0) return;
    info.SetBuildDate(QStringLiteral("Sep 19 2012"));
    info.SetKind(CLitAppInfo::LIT_APP_CAD_HOST);
    CLitPreferences::GetInstance().Initialise(platform::programFolder());
    CLitIO::OpenLog();
}

} // namespace

// Covers an add-in destroyed while connected; after disconnect the pointer is null and this does
// nothing.
CBkVrkAddin::~CBkVrkAddin() { Unsubscribe(); }

Status CBkVrkAddin::connect(platform::cad::Application& application, std::int32_t cookie,
                            bool& connected) {
    // Set first, because AddMenus and Subscribe work through this pointer.
    m_pApplication = &application;
    m_nCookie = cookie;
    m_bitmaps = std::make_shared<CBitmapHandler>();
    application.setCallbackTarget(cookie, this);
    for (const DocumentType type : {DocumentType::Assembly, DocumentType::Part})
        application.addSaveAsType(cookie, type, GetSaveAsType());
    AddMenus();
    Subscribe();
    connected = true;

    // Initialises the preferences, so it comes before the defaults are loaded and the options are
    // filled from them.
    StartEngine();
    CLitVornicPreferences& defaults = CLitVornicPreferences::GetInstance();
    defaults.LoadFromPreferencesKey();
    m_options.Load(defaults);
    // The program's own code expects it in memory; nothing is called here.
    QLibrary(application.programFolder() + QStringLiteral("/blkOptimizationu")).load();
    return Status::Ok;
}

Status CBkVrkAddin::disconnect(bool& disconnected) {
    disconnected = false;
    // Without a connection, or on a second call, there is nothing to undo and disconnected stays
    // false.
    if (!m_pApplication) return Status::NotImplemented;
    RemoveMenus();
    for (const DocumentType type : {DocumentType::Assembly, DocumentType::Part})
        m_pApplication->removeSaveAsType(m_nCookie, type, GetSaveAsType());
    // Has to run before the pointer is cleared, since Unsubscribe does nothing without it.
    disconnected = Unsubscribe();
    // Called explicitly because the handler is shared: the files go now, even if someone else
    // still holds it.
    m_bitmaps->Dispose();
    m_bitmaps.reset();
    m_pApplication->setCallbackTarget(m_nCookie, nullptr);
    m_pApplication = nullptr;
    return Status::NotImplemented;
}

void CBkVrkAddin::AddMenus() {
    constexpr int WITHOUT_DOCUMENT = 3, MAXIMISED = 6, BESIDE_OTHERS = 5;
    const platform::cad::Document* const document = m_pApplication->activeDocument();
    const platform::cad::View* const view = document ? document->activeView() : nullptr;
    // Without a document or view, or with a view in state 1, the position is 6; with a view in
    // another state it is 5. It is worked out once, when the menus are added, and used for parts
    // and assemblies; the menu without a document takes 3.
    const int withDocument = !view || view->state() == 1 ? MAXIMISED : BESIDE_OTHERS;

    for (const auto& [type, position] : {std::pair{DocumentType::None, WITHOUT_DOCUMENT},
                                         std::pair{DocumentType::Part, withDocument},
                                         std::pair{DocumentType::Assembly, withDocument}}) {
        m_pApplication->addMenu(type, platform::text(TEXT_MENU), position);
        // The callbacks are passed as text, so the compiler does not notice if a method is renamed
        // and its string is not.
        for (const auto& [text, callback] :
             {std::pair{TEXT_EXPORT, "MenuCallback"}, std::pair{TEXT_ABOUT, "MenuCallbackAbout"}})
            m_pApplication->addMenuItem(m_nCookie, type,
                                        {platform::text(text), position, QLatin1String(callback),
                                         QStringLiteral("MenuEnable"), platform::text(TEXT_HINT)});
    }
}

void CBkVrkAddin::RemoveMenus() {
    // Menus are found by type and text, so both have to match what AddMenus used.
    for (const DocumentType type : {DocumentType::None, DocumentType::Part, DocumentType::Assembly})
        m_pApplication->removeMenu(type, platform::text(TEXT_MENU));
}

bool CBkVrkAddin::Subscribe() {
    // Cookie 0 means not subscribed; any other value keeps a second subscription from replacing
    // the cookie of the first.
    if (m_nEventCookie != 0) return false;
    m_nEventCookie = m_pApplication->events().subscribe(m_events);
    return true;
}

bool CBkVrkAddin::Unsubscribe() {
    // Resets the cookie in the same step, so that Subscribe can work again. Without an application
    // the cookie is not touched.
    return m_pApplication && m_pApplication->events().unsubscribe(std::exchange(m_nEventCookie, 0));
}

Status CBkVrkAddin::MenuCallbackAbout() {
    // Fixed here and not read from CLitAppInfo, whose kind may have been set by another part of
    // the engine before StartEngine ran.
    constexpr auto KIND = CLitAppInfo::LIT_APP_CAD_HOST;
    platform::ask(
        {.text =
             CLitAppInfo::GetFullKindText(KIND) + u'\n' + CLitAppInfo::Instance().GetBuildText(),
         .icon = platform::PromptIcon::Information,
         .title = platform::text(TEXT_ABOUT_TITLE, {CLitAppInfo::GetKindText(KIND, true)})});
    return Status::Ok;
}

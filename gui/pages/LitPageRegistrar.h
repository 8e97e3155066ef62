#pragma once

#include "Fennix/services/LitAppInfo.h"
#include "gui/controls/sheets/LitTreePropSheetCtrl.h"
#include "gui/pages/LitPageVornic.h"

#include <cstdint>

/// Which pages of document properties a dialog wants.
enum LitPageSet : std::uint32_t {
    LIT_PAGES_OPEN = 0x1,
    LIT_PAGES_SECURITY = 0x4,
    LIT_PAGES_SAVE = 0x8,
    LIT_PAGES_IMAGE = 0x10,
    LIT_PAGES_VIDEO = 0x20,
    /// Saving what the viewer of drawings shows; no page asks for it.
    LIT_PAGES_DRAWING = 0x40,
    LIT_PAGES_DRAWING_VIEWER = 0x80,
    LIT_PAGES_DOCUMENT = 0x100,
    LIT_PAGES_DEFAULTS = 0x200,
    LIT_PAGES_ANIMATION = 0x400,
    LIT_PAGES_EXPORT = 0x800,
    LIT_PAGES_PROJECT = 0x1000,
    /// A document that refers to other files gets no signature.
    LIT_PAGES_SIGN_ONLY_WHOLE = 0x2000,
    LIT_PAGES_UNITS = 0x8000,
    LIT_PAGES_HTML = 0x10000,
    LIT_PAGES_ALL = 0x1FFFF
};

/// Context in which a page decides whether it belongs in a dialog.
struct LitPageRequest {
    std::uint32_t m_nPageSet = LIT_PAGES_ALL;
    LitPageContext m_context = LitPageContext::Document;
    /// May be null.
    CLitVornic* m_pVornic = nullptr;

    bool HasAny(std::uint32_t sets) const { return m_nPageSet & sets; }
    bool IsAll() const { return m_nPageSet == LIT_PAGES_ALL; }
};

/// The places of the pages in the two dialogs.
/// @{
enum class LitPreferencesPlace {
    General,
    Viewport,
    Camera,
    Selection,
    Navigation,
    HardwareSupport,
    ApplicationPaths,
    DataPaths,
    Advanced
};
enum class LitPropertiesPlace {
    ProductExport,
    Security,
    Signature,
    Viewport,
    ViewportBackground,
    Selection,
    ImageQuality,
    HtmlOutput,
    Output,
    DrawingViewer,
    Animation,
    ImageOutput,
    ImageResolution,
    History,
    Project,
    PaperSpace,
    Units,
    Advanced
};
/// @}

/// Enters a page in the preferences or in the document properties, from the page's own file.
class CLitPageRegistrar {
public:
    using Page = std::unique_ptr<CLitPageVornic>;
    /// Returns null where the page doesn't belong.
    using Factory = Page (*)(const LitPageRequest& request);

    CLitPageRegistrar(LitPreferencesPlace place, LitPageKey key, Factory factory);
    CLitPageRegistrar(LitPropertiesPlace place, LitPageKey key, Factory factory);

    /// The factory of a page that belongs wherever one of these sets is wanted.
    template <class PageClass, std::uint32_t sets = LIT_PAGES_ALL>
    static Page Make(const LitPageRequest& request) {
        return request.HasAny(sets) ? std::make_unique<PageClass>() : nullptr;
    }
    /// That of a page about the 3D view, which programs that only keep files in step don't have.
    template <class PageClass>
    static Page MakeUnlessSync(const LitPageRequest&) {
        return CLitAppInfo::Instance().IsKind9Or10() ? nullptr : std::make_unique<PageClass>();
    }

    static void AddPreferencesPages(CLitTreePropSheetCtrl& sheet, const LitPageRequest& request);
    static void AddPropertiesPages(CLitTreePropSheetCtrl& sheet, const LitPageRequest& request);
};

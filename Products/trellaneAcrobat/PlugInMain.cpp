/*
 * Introduces the plug-in to the reader in stages and ties its events to the player records.
 * PlugInMain settles a version and hands out SetUpPlugIn, which imports the reader's tables and
 * hands out PluginHandshake, which in turn names the callbacks for start and end. Code past the
 * set-up can therefore use Host() without checking its tables, except the debug window.
 * Afterwards, opened documents get a record, changing page views hide players, and closing
 * documents delete them.
 */
#include "Fennix/services/LitAppInfo.h"
#include "platform/ReaderInterface.h"
#include "platform/Texts.h"
#include "Products/trellaneAcrobat/LitAnnotHandler.h"
#include "Products/trellaneAcrobat/LitEmbeddedDocument.h"
#include "Products/trellaneAcrobat/LitHostTables.h"
#include "Products/trellaneAcrobat/LitPDDocManager.h"

#include <algorithm>

namespace pdf = platform::pdf;

namespace {

constexpr int kAboutItem = 79103;

// Hides the players on all pages of the document, not just the current one. Pages that are drawn
// again at once keep theirs, as their update cancels the hiding.
void NotifyPageViewHidePlayers(pdf::PageView* view) {
    pdf::Document* document = Host().model->documentOf(Host().view->pageOf(view));
    if (CLitPDDoc* players = CLitPDDocManager::Instance().FindDoc(document)) players->HidePlayers();
}

void NotifyDocOpened(pdf::Document* document) { CLitPDDocManager::Instance().AddDoc(document); }

void NotifyDocClosing(pdf::Document* document) {
    if (CLitPDDoc* players = CLitPDDocManager::Instance().FindDoc(document))
        players->DeletePlayers();
    // Comes last, since the record is what leads to the windows deleted above.
    CLitPDDocManager::Instance().RemoveDoc(document);
}

void ShowAboutNote() {
    // The program's own kind stays what its host made it: it decides about a document's rights.
    const QString name = CLitAppInfo::GetKindText(CLitAppInfo::LIT_APP_READER, true);
    const QString text = name + u'\n' + CLitAppInfo::Instance().GetBuildText();
    Host().view->showNote(text.toUtf8());
}

void RegisterAboutMenuItem() {
    constexpr std::int32_t last = 9999;
    const pdf::AcroView& view = *Host().view;
    // Without that menu in the reader the item is left out, and the plug-in starts all the same.
    if (pdf::Menu* menu = view.findMenu("AboutExtensions"))
        view.addMenuItem(menu, platform::text(kAboutItem).toUtf8(), "LitAboutKavroPlayerReader",
                         last, ShowAboutNote);
}

bool PluginExportHFTs() { return true; }

bool PluginImportReplaceAndRegister() {
    // Not part of the set-up, because a reader without this window must not make the plug-in fail.
    Host().ImportDebugWindow();
    Host().view->onPageViewChanging(NotifyPageViewHidePlayers);
    Host().view->onDocumentClosing(NotifyDocClosing);
    Host().view->onDocumentOpened(NotifyDocOpened);
    return true;
}

bool PluginInit() {
    RegisterAboutMenuItem();
    RegisterAnnotHandler();
    return true;
}

bool PluginUnload() { return true; }

bool PluginHandshake(std::uint32_t version, pdf::PlugIn* plugIn) {
    // The atom below needs Host().core, which SetUpPlugIn has filled before it hands out this
    // function.
    if (version != pdf::kHandshakeVersion) return false;
    *plugIn = {Host().core->atomOf(kPlayerAnnotation), PluginExportHFTs,
               PluginImportReplaceAndRegister, PluginInit, PluginUnload};
    return true;
}

bool SetUpPlugIn(std::uint32_t version, pdf::Handshake* handshake) {
    // The versions are compared first, so the core pointer is read only from a handshake whose
    // layout is known.
    if (version != pdf::kHandshakeVersion || handshake->version != pdf::kHandshakeVersion ||
        !Host().ImportHostTables(handshake->core))
        return false;
    handshake->introduce = PluginHandshake;
    return true;
}

} // namespace

// Answers with the lower of both versions. A newer reader is thus offered kHandshakeVersion; an
// older one gets its own number back, which SetUpPlugIn then refuses.
extern "C" bool PlugInMain(std::uint32_t offered, std::uint32_t* version, pdf::SetUp* setUp) {
    *version = std::min(offered, pdf::kHandshakeVersion);
    *setUp = SetUpPlugIn;
    return true;
}

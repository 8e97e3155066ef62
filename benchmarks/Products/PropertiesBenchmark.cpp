// Document Properties, opened and left by OK with nothing changed, on a large and a small document.

#include "benchmarks/engine/GeneratedDocument.h"
#include "benchmarks/engine/GzipFloor.h"
#include "benchmarks/support/Bench.h"
#include "engine/render/gl/LitRC.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewport.h"
#include "gui/pages/LitDlgVornicProperties.h"
#include "gui/player/LitOGLWnd.h"
#include "Products/trellanePlayer/MainFrame.h"
#include "Products/trellanePlayer/TrellanePlayerApp.h"

#include <QCoreApplication>
#include <QFile>
#include <QTemporaryDir>

#include <GL/gl.h>

namespace {

constexpr int MANY_PARTS = 100'000, FEW_PARTS = 10;

class PropertiesPlayer {
public:
    PropertiesPlayer() {
        qputenv("HOME", QFile::encodeName(m_folder.path()));
        bench::require(m_player.InitInstance({}), "the player doesn't start");
        const QString path = m_folder.filePath("parts.vrk");
        bench::require(
            bench::makeDocument(MANY_PARTS)->GetIOManager()->SaveByExtension({}, path, {}),
            "the document can't be written");
        GetFrame().OpenDocument(path, false);
        while (!GetFrame().GetView() || !GetViewport().WasPainted())
            QCoreApplication::processEvents();
    }

    void ConfirmLarge() {
        Confirm(*GetFrame().GetVornic());
        Finish();
    }

    /// OK draws every open document again, so this has a frame of the large one in it too.
    void ConfirmSmall() {
        Confirm(*m_small);
        Finish();
    }

private:
    CMainFrame& GetFrame() { return *m_player.GetMainFrame(); }
    CLitViewport& GetViewport() { return *GetFrame().GetView()->GetViewport(); }

    static void Confirm(CLitVornic& core) {
        CLitDlgVornicProperties dialog(LitPageContext::Document, &core);
        dialog.Create();
        dialog.accept();
        bench::require(dialog.result() == QDialog::Accepted, "the dialog refuses");
    }

    void Finish() {
        QCoreApplication::processEvents();
        const LitCurrentRC current(GetViewport().GetRenderContext());
        glFinish();
    }

    QTemporaryDir m_folder;
    CtrellanePlayerApp m_player;
    const LitRef<CLitVornic> m_small = bench::makeDocument(FEW_PARTS);
};

const bench::Benchmark s_propertiesOk("properties.ok", 1.5, [] {
    // Its windows can't outlive the application, so it is left to the end of the process.
    static PropertiesPlayer* const player = new PropertiesPlayer;
    return bench::Comparison{[] { player->ConfirmLarge(); }, [] { player->ConfirmSmall(); }};
});

} // namespace

// From opening a document of 10,000 parts in the player's window to its first whole picture.

#include "benchmarks/engine/GeneratedDocument.h"
#include "benchmarks/engine/GeneratedParts.h"
#include "benchmarks/engine/GzipFloor.h"
#include "benchmarks/engine/PlainDraw.h"
#include "benchmarks/support/Bench.h"
#include "engine/render/gl/LitRC.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewport.h"
#include "gui/player/LitOGLWnd.h"
#include "platform/Xml.h"
#include "Products/trellanePlayer/MainFrame.h"
#include "Products/trellanePlayer/TrellanePlayerApp.h"
#include "sgl/nodes/sglGroup.h"
#include "sgl/state/sglMaterial.h"

#include <QCoreApplication>
#include <QFile>
#include <QTemporaryDir>

#include <optional>

namespace {

constexpr int PARTS = 10'000;

/// The player, with the document as files side by side, whose streams the floor reads, and as a
/// package.
class Player {
public:
    Player() {
        // With settings of its own.
        qputenv("HOME", QFile::encodeName(m_folder.path()));
        bench::require(m_player.InitInstance({}), "the player doesn't start");
        {
            const LitRef<CLitVornic> core = bench::makeDocument(PARTS);
            for (const QString& path : {m_document, m_package})
                bench::require(core->GetIOManager()->SaveByExtension({}, path, {}),
                               "the document can't be written");
        }
        Open();
        const LitCurrentRC current(GetViewport().GetRenderContext());
        m_plain.emplace(*bench::makeParts(PARTS, bench::MeshForm::Triangles));
    }

    void Open() {
        CMainFrame& frame = *m_player.GetMainFrame();
        const CLitVornic* const before = frame.GetVornic();
        frame.OpenDocument(m_package, false);
        while (frame.GetVornic() == before || !GetViewport().WasPainted())
            QCoreApplication::processEvents();
        const LitCurrentRC current(GetViewport().GetRenderContext());
        glFinish();
    }

    void ReadAndDraw() {
        bench::inflateFile(m_geometry);
        platform::XmlDocument document;
        bench::require(bool(document.load(m_document)), "the XML can't be parsed");
        m_plain->Draw(GetViewport(), *m_material);
    }

private:
    CLitViewport& GetViewport() { return *m_player.GetMainFrame()->GetView()->GetViewport(); }

    QTemporaryDir m_folder;
    const QString m_document = m_folder.filePath("parts.vrkXml");
    const QString m_geometry = m_folder.filePath("parts.vrkGeom");
    const QString m_package = m_folder.filePath("parts.vrk");
    CtrellanePlayerApp m_player;
    const sglRef<sglMaterial> m_material = sglMake<sglMaterial>();
    std::optional<bench::PlainDraw> m_plain;
};

const bench::Benchmark s_first("view.first", 2, [] {
    // Its windows can't outlive the application, so it is left to the end of the process.
    static Player* const player = new Player;
    return bench::Comparison{[] { player->Open(); }, [] { player->ReadAndDraw(); }};
});

} // namespace

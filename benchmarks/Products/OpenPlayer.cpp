/*
 * Builds the one player that several benchmarks share, and drives it. The constructor starts the
 * application, has the documents written and opens them, noting how far the peak of memory rises.
 * Open and Redraw end with Finish, so their pictures are complete on return; after Run it is up to
 * the caller to call it.
 */
#include "benchmarks/Products/OpenPlayer.h"

#include "benchmarks/engine/ChildProcess.h"
#include "benchmarks/engine/GeneratedDocument.h"
#include "benchmarks/engine/GeneratedParts.h"
#include "benchmarks/engine/GzipFloor.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/gl/LitRC.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewport.h"
#include "gui/player/LitOGLWnd.h"
#include "Products/trellanePlayer/MainFrame.h"
#include "sgl/nodes/sglTransform.h"

#include <QCoreApplication>
#include <QFile>

#include <GL/gl.h>

namespace bench {
namespace {

/// From the process's status, in bytes.
double readMemory(const QByteArray& field) {
    QFile status("/proc/self/status");
    require(status.open(QIODevice::ReadOnly), "the process has no status");
    const QByteArray text = status.readAll();
    // In a line such as "VmHWM: 2048 kB" the number lies between the colon and "kB"; times 1024
    // that gives 2097152 bytes.
    const qsizetype start = text.indexOf(field + ':') + field.size() + 1;
    return text.mid(start, text.indexOf("kB", start) - start).trimmed().toDouble() * 1024;
}

} // namespace

OpenPlayer& OpenPlayer::GetInstance() {
    static OpenPlayer* const player = new OpenPlayer;
    return *player;
}

OpenPlayer::OpenPlayer() {
    // With settings of its own.
    qputenv("HOME", QFile::encodeName(m_folder.path()));
    require(m_player.InitInstance({}), "the player doesn't start");
    // Made elsewhere, so that its memory isn't here to be used again.
    m_arrays = inChild([this] {
        const LitRef<CLitVornic> core = makeDocument(PARTS);
        for (const QString& path : {m_document, m_package})
            require(core->GetIOManager()->SaveByExtension({}, path, {}),
                    "the document can't be written");
        // The files stay on disk for this process, but of the document itself only this number
        // comes back.
        return double(measureArrays(*core->GetSceneManager()->GetSceneRoot()));
    });
    // What any picture takes is there already.
    const QString little = m_folder.filePath("little.vrk");
    require(makeDocument(10)->GetIOManager()->SaveByExtension({}, little, {}),
            "the document can't be written");
    Open(little);
    // VmHWM is a peak, so the little document has to be opened before this reading; the difference
    // is then what the large one adds.
    const double before = readMemory("VmHWM");
    Open();
    m_growth = readMemory("VmHWM") - before;
}

void OpenPlayer::Open(const QString& path) {
    CMainFrame& frame = *m_player.GetMainFrame();
    // Held, so that the next one doesn't lie where it was.
    const LitRef<CLitVornic> before(frame.GetVornic());
    frame.OpenDocument(path, false);
    // Both are needed: another document in the frame, and a viewport that has painted.
    while (frame.GetVornic() == before.get() || !GetViewport().WasPainted())
        QCoreApplication::processEvents();
    Finish();
}

bool OpenPlayer::Run(int command) { return m_player.GetMainFrame()->GetCommands().Run(command); }

void OpenPlayer::Finish() {
    GetViewport().CatchUp();
    // glFinish waits for the commands of the current context only, so the viewport's is made
    // current first.
    const LitCurrentRC current(GetViewport().GetRenderContext());
    glFinish();
}

void OpenPlayer::Redraw() {
    GetViewport().RedrawNow();
    Finish();
}

CLitViewport& OpenPlayer::GetViewport() const {
    return *m_player.GetMainFrame()->GetView()->GetViewport();
}

} // namespace bench

#pragma once

#include "Products/trellanePlayer/TrellanePlayerApp.h"

#include <QTemporaryDir>

class CLitViewport;
class CMainFrame;

namespace bench {

/// The player with a document of 10,000 parts, which it opened from a package; it stands there as
/// files side by side too.
class OpenPlayer {
public:
    static constexpr int PARTS = 10'000;

    /// Its windows can't outlive the application, so it is left to the end of the process.
    static OpenPlayer& GetInstance();

    /// Opens it anew and returns when the first whole picture stands.
    void Open() { Open(m_package); }

    /// False when the command is disabled.
    bool Run(int command);
    /// Waits until everything asked for so far is drawn.
    void Finish();
    /// Draws the scene once more, as it is.
    void Redraw();

    CMainFrame& GetFrame() const { return *m_player.GetMainFrame(); }
    CLitViewport& GetViewport() const;
    const QString& GetDocument() const { return m_document; }
    const QString& GetGeometry() const { return m_geometry; }
    /// What the vertices and indices of its geometry take, in bytes.
    double GetArraySize() const { return m_arrays; }
    /// How far the peak of the memory grew up to the first picture of all, in bytes.
    double GetGrowth() const { return m_growth; }

private:
    OpenPlayer();
    void Open(const QString& path);

    QTemporaryDir m_folder;
    const QString m_document = m_folder.filePath("parts.vrkXml");
    const QString m_geometry = m_folder.filePath("parts.vrkGeom");
    const QString m_package = m_folder.filePath("parts.vrk");
    double m_arrays = 0;
    double m_growth = 0;
    CtrellanePlayerApp m_player;
};

} // namespace bench

#include "engine/commands/LitCommandIds.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/views/LitUICommands.h"
#include "Fennix/net/LitURI.h"
#include "gui/pages/LitDlgSave.h"
#include "gui/pages/LitDlgSaveImage.h"
#include "gui/pages/LitDlgVornicProperties.h"
#include "gui/player/LitOGLWnd.h"
#include "gui/player/LitPWFrameWnd.h"
#include "gui/player/printing/LitPrinter3D.h"
#include "platform/Texts.h"

#include <QFileInfo>
#include <QScopeGuard>

// The commands of the File menu that act on the open document.

namespace {

constexpr int TEXT_SAVE_AS = 76002, TEXT_PACKAGE_FILTER = 76003;

QString GetLowerExtension(const QString& path) { return CLitIO::GetExtension(path).toLower(); }

bool IsXmlDocumentPath(const QString& path) {
    const QString extension = GetLowerExtension(path);
    return extension == GetDocumentXmlExtension() || extension == GetProjectExtension() ||
           extension == u"xml";
}

bool IsRemotePath(const QString& path) { return CLitURI(path).GetKind() == LIT_URI_URL; }

bool IsWriteProtected(const QFileInfo& file) {
    // The administrator may write anything, but is held to the file's permissions too.
    const auto anybody = QFile::WriteOwner | QFile::WriteGroup | QFile::WriteOther;
    return file.exists() && (!file.isWritable() || !(file.permissions() & anybody));
}

/// Files of other formats would be replaced by something that they aren't.
bool CanSaveInPlace(const QString& path) {
    return (IsXmlDocumentPath(path) || GetLowerExtension(path) == GetPackageExtension()) &&
           !IsRemotePath(path) && !IsWriteProtected(QFileInfo(path));
}

QString GetPackagePath(const QString& path) {
    return CLitIO::RemoveExtension(path) + u'.' + GetPackageExtension();
}

QString GetProposedPath(const QString& path, const QString& extension) {
    const QString local = IsRemotePath(path) ? CLitURI(path).GetFileName() : path;
    const QString stem = CLitIO::RemoveExtension(local);
    // The dialog would open a folder of that name.
    return QFileInfo(stem).isDir() ? stem + u'.' + extension : stem;
}

} // namespace

void CLitOGLWnd::AddFileCommands() {
    const auto maySave = [this](CLitUICommand& state) {
        const CLitIOManager* const io = GetVornic() ? GetVornic()->GetIOManager() : nullptr;
        state.Enable(io && GetLoadSaveFlags(io->m_record, 2) & LIT_RIGHT_SAVE);
    };
    AddCommand(
        COMMAND_SAVE, [this] { OnFileSave(); }, maySave);
    AddCommand(
        COMMAND_SAVE_AS, [this] { OnFileSaveAsDialog(); }, maySave);

    for (const int command : {COMMAND_DOCUMENT_PROPERTIES, COMMAND_DOCUMENT_PROPERTIES_2})
        AddCommand(
            command,
            [this] {
                CLitDlgVornicProperties(LitPageContext::Document, GetVornic(), window()).DoModal();
            },
            [this](CLitUICommand& state) { state.Enable(GetVornic()); });

    AddCommand(COMMAND_SAVE_IMAGE_AS, [this] { OnSaveImageAs(); });
    const auto printer = [this] {
        const QString name =
            IsRemotePath(m_path) ? CLitURI(m_path).GetFileName() : CLitIO::GetFileName(m_path);
        return CLitPrinter3D(GetVornic(), name, window());
    };
    AddCommand(COMMAND_PRINT_PREVIEW, [printer] { printer().PrintPreview(); });
    AddCommand(COMMAND_PRINT, [printer] { printer().Print(false, false); });
    AddCommand(COMMAND_PRINT_ALL_VIEWS, [printer] { printer().Print(false, true); });
    AddCommand(COMMAND_PRINT_SETUP, [this] { CLitPrinter::PrintSetupCommand(window()); });
}

void CLitOGLWnd::OnSaveImageAs() {
    CLitDlgSaveImage dialog(GetProposedPath(m_path, QStringLiteral("jpg")), window());
    dialog.SetVornic(GetVornic());
    if (dialog.DoModal())
        CLitUICommands(GetViewport(), GetVornic()).SaveHighResolutionImage(dialog.GetPathName());
}

bool CLitOGLWnd::OnFileSave() {
    return CanSaveInPlace(m_path) ? SaveDocumentAs(m_path) : OnFileSaveAsDialog();
}

bool CLitOGLWnd::OnFileSaveAsDialog() {
    CLitDlgSave dialog({.filter = platform::text(TEXT_PACKAGE_FILTER) +
                                  QStringLiteral("|*.%1|").arg(GetPackageExtension()),
                        .title = platform::text(TEXT_SAVE_AS),
                        .path = GetProposedPath(m_path, GetPackageExtension()),
                        .owner = window()});
    dialog.SetVornic(GetVornic());
    return dialog.DoModal() && SaveDocumentAs(dialog.GetPathName());
}

bool CLitOGLWnd::SaveDocumentAs(const QString& path, bool keepPath) {
    // Of this window alone: questions on the way have the usual one.
    window()->setCursor(Qt::WaitCursor);
    const auto end = qScopeGuard([this] { window()->unsetCursor(); });

    const QString extension = GetLowerExtension(path);
    const bool isGeometry =
        extension == GetGeometryExtension() || extension == GetShortGeometryExtension();
    const QString target = isGeometry ? GetPackagePath(path) : path;
    CLitIOManager& io = *GetVornic()->GetIOManager();
    const QString password = io.GetPassword();
    const bool saved = IsXmlDocumentPath(target)
                           ? io.SaveByExtension(m_path, target, password)
                           : GetVornic()->GetSceneManager()->SavePackage(m_path, target, password);
    if (!saved || keepPath || target == m_path) return saved;
    m_path = target;
    if (GetFrame()) GetFrame()->OnDocumentRenamed(target);
    return true;
}

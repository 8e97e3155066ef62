#include "engine/paper/images/LitDropFile.h"

#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/paper/images/Lit2dWidgetImage.h"
#include "engine/viewport/LitViewport.h"

#include <QFileInfo>

#include <algorithm>

namespace {

bool IsRasterImageFile(const QString& path) {
    constexpr QStringView SUFFIXES[] = {u"rgb", u"jpg", u"jpeg", u"jpe", u"bmp", u"tga"};
    return std::ranges::count(SUFFIXES, QFileInfo(path).suffix().toLower());
}

LitRef<CLitActor> MakeDroppedActor(CLitViewport& viewport, const QRectF& rect, const QString& path,
                                   bool toPaperSpace) {
    if (!toPaperSpace || !IsRasterImageFile(path)) return nullptr;
    const auto widget = CLit2dWidgetImagePaperSpace::Create(viewport, rect, nullptr, path);
    return widget->GetShownTexture() ? widget : nullptr;
}

} // namespace

CLitActor* DropFile(CLitViewport& viewport, const QPoint& point, const QString& path,
                    bool toPaperSpace) {
    CLitVornic* const core = viewport.GetVornic();
    if (!core || !core->GetCommandManager()) return nullptr;
    QRectF rect(QPointF(), QSizeF(100, 80) * viewport.GetPixelRatio());
    rect.moveCenter(point);
    const LitRef<CLitActor> actor = MakeDroppedActor(viewport, rect, path, toPaperSpace);
    const auto command = LitMake<CLitCmdChangeActors>(core);
    if (!actor || command->AddActor(actor.get()) != CLitCmdChangeActors::LIT_DONE) return nullptr;
    core->GetCommandManager()->PushCommand(command);
    return actor.get();
}

#include "engine/render/images/LitChosenPicture.h"

#include "engine/document/core/LitVornic.h"
#include "engine/render/images/LitImage.h"
#include "engine/storage/io/LitIOManager.h"

bool LitTakesPicture(const CLitVornic& core, const QString& path) {
    if (path.isEmpty() || path.contains(u"%QM%") || path.contains(u"://")) return true;
    const QString file = core.GetIOManager()->FindResourceFile(path);
    return LitMake<CLitImage>()->LoadFile(file.isEmpty() ? path : file, true);
}

#include "engine/render/images/LitChosenPicture.h"

#include "engine/document/core/LitVornic.h"
#include "engine/render/images/LitImage.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/storage/io/LitIOManager.h"

bool LitTakesPicture(const CLitVornic& core, const QString& path) {
    if (path.isEmpty() || path.contains(u"%QM%")) return true;
    CLitIOManager& io = *core.GetIOManager();
    if (path.contains(u"://")) {
        io.GetFileOrigins().AddChosen(path);
        return true;
    }
    const QString found = io.FindResourceFile(path);
    const QString& file = found.isEmpty() ? path : found;
    if (!LitMake<CLitImage>()->LoadFile(file, true)) return false;
    io.GetFileOrigins().AddChosen(file);
    for (const QString& name : {path, file})
        core.GetTextureManager()->RefreshImage(name);
    return true;
}

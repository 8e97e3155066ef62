#pragma once

#include "engine/document/core/LitVornic.h"
#include "engine/viewport/LitViewport.h"
#include "sgl/base/sglRef.h"

#include <QWindow>

#include <memory>

class sglMaterial;

namespace bench {

class PlainDraw;

/// Generated parts in a window, seen from a corner so that many hide others, as in any product. Its
/// window and context can't outlive the application. Takes more than a gigabyte: it goes with the
/// benchmark.
class ShownDocument {
public:
    /// Further layers repeat the parts behind the first one, with the same geometry.
    explicit ShownDocument(int parts, int layers = 1);
    ~ShownDocument();

    CLitVornic& GetCore() const { return *m_core; }
    CLitViewport& GetViewport() const { return *m_viewport; }

    void DrawFrame();
    /// The first layer, in one call.
    void DrawAtOnce();

private:
    void AddParts(int count, int layers);
    void LookAtAll();

    QWindow m_window;
    LitRef<CLitVornic> m_core = LitMake<CLitVornic>();
    LitRef<CLitViewport> m_viewport = LitMake<CLitViewport>();
    sglRef<sglMaterial> m_material;
    std::unique_ptr<PlainDraw> m_plain;
};

} // namespace bench

#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "Fennix/object/LitManager.h"

/// Says whether the core holds a 2D document, which a viewer of its own shows.
class CLit2DManager : public CLitManager, public CLitVornicHandler {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLit2DManager); }

    bool Has2DDocument() const { return m_b2DDocument; }
    void SetHas2DDocument(bool on) { m_b2DDocument = on; }

private:
    bool m_b2DDocument = false;
};

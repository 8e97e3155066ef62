#include "engine/views/LitView.h"

#include "engine/storage/LitNewId.h"

CLitView::CLitView(CLitVornic* core, std::int32_t type) : m_pVornic(core), m_nType(type) {
    SetName(NewIdString());
}

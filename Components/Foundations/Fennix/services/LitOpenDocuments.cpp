#include "Fennix/services/LitOpenDocuments.h"

#include <algorithm>

void CLitOpenDocuments::AddVornic(CLitIOpenDocument* core) {
    if (core) m_Cores.push_back(core);
}

void CLitOpenDocuments::RemoveVornic(CLitIOpenDocument* core) {
    const auto place = std::find(m_Cores.begin(), m_Cores.end(), core);
    if (place != m_Cores.end()) m_Cores.erase(place);
}

void CLitOpenDocuments::RedrawVornics() {
    for (CLitIOpenDocument* core : m_Cores)
        core->RedrawAll();
}

/*
 * Collects set-up functions from registrars and runs them on a core in the order of their
 * registration.
 */
#include "engine/document/scenemanager/LitDocumentSetUp.h"

#include <vector>

static std::vector<void (*)(CLitVornic&)>& GetSetUps() {
    // Made on first use, because registrars in other sources may run before this file's statics
    // exist.
    static std::vector<void (*)(CLitVornic&)> setUps;
    return setUps;
}

LitDocumentSetUpRegistrar::LitDocumentSetUpRegistrar(void (*setUp)(CLitVornic&)) {
    GetSetUps().push_back(setUp);
}

void LitSetUpDocument(CLitVornic& core) {
    for (const auto setUp : GetSetUps())
        setUp(core);
}

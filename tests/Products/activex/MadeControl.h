#pragma once

#include "Products/activex/TrellaneEmbeddedApp.h"
#include "Products/activex/TrellaneEmbeddedCtrl.h"

#include <memory>

namespace test {

/// The player's control as a page gets it, by its class; it has no site yet.
inline std::shared_ptr<CtrellaneEmbeddedCtrl> MakeControl() {
    const platform::ClassFactory* factory = nullptr;
    CtrellaneEmbeddedApp::GetModule().getClassObject(CtrellaneEmbeddedApp::s_controlId, &factory);
    return std::dynamic_pointer_cast<CtrellaneEmbeddedCtrl>(factory->create());
}

} // namespace test

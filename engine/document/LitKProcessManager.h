#pragma once

#include "engine/commands/LitProcessManager.h"
#include "engine/document/LitVornicHandler.h"

/// The put-off work of a document core: that of its kinematic manager.
class CLitKProcessManager : public CLitProcessManager, public CLitVornicHandler {};

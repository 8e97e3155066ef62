#pragma once

#include "engine/commands/history/LitProcessManager.h"
#include "engine/document/core/LitVornicHandler.h"

/// The put-off work of a document core: that of its kinematic manager.
class CLitKProcessManager : public CLitProcessManager, public CLitVornicHandler {};

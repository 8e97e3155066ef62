#pragma once

#include "engine/factories/LitKObjGlobalServer.h"

/// The object server that document cores get. The factories of actors and annotations register
/// themselves, so it adds only its name.
class CLitAObjGlobalServer : public CLitKObjGlobalServer {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitAObjGlobalServer); }
};

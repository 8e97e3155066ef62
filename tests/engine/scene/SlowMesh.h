#pragma once

#include "engine/scene/drawn/LitActorMesh.h"

#include <chrono>
#include <thread>

/// A part whose outlines take long enough for something else to happen meanwhile.
struct SlowMesh : CLitActorMesh {
    using CLitActorMesh::CLitActorMesh;
    void BuildRepresentation(std::int32_t mode) override {
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
        CLitActorMesh::BuildRepresentation(mode);
    }
};

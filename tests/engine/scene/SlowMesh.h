#pragma once

#include "engine/scene/drawn/LitActorMesh.h"

#include <QCoreApplication>
#include <QThread>

#include <chrono>
#include <mutex>
#include <shared_mutex>

/// A part whose outline the outline worker can't make as long as a test holds the gate.
struct SlowMesh : CLitActorMesh {
    using CLitActorMesh::CLitActorMesh;

    /// Guards no data. Lock it before the worker starts; the worker can't be stopped meanwhile.
    static inline std::shared_timed_mutex s_gate;

    void BuildRepresentation(std::int32_t mode) override {
        // When a fault has the test wait for the worker, it fails instead of standing still.
        constexpr std::chrono::minutes LIMIT{1};
        if (QThread::currentThread() != QCoreApplication::instance()->thread())
            const std::shared_lock opened(s_gate, LIMIT);
        CLitActorMesh::BuildRepresentation(mode);
    }
};

#pragma once

#include "engine/animation/LitKeyframer.h"
#include "engine/document/LitVornicHandler.h"

/// The keyframer of a document core.
class CLitKKeyframer : public CLitKeyframer, public CLitVornicHandler {};

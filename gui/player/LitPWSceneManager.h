#pragma once

#include "engine/document/scenemanager/LitSceneManager.h"

/// The scene manager of the players: asks the user to agree to a document's terms.
class CLitPWSceneManager : public CLitSceneManager {
protected:
    bool ConfirmAgreement() override;
};

#pragma once

#include "engine/document/scenemanager/LitSceneManager.h"

#include <memory>

class CLitDlgSignatureSplash;
class QWidget;

/// The scene manager of the players: asks the user to agree to a document's terms.
class CLitPWSceneManager : public CLitSceneManager {
protected:
    bool ConfirmAgreement() override;
    /// The document's terms, to be shown. Without a parent they stand before the active window.
    std::unique_ptr<CLitDlgSignatureSplash> MakeAgreement(QWidget* parent = nullptr) const;
};

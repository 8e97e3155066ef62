#pragma once

#include "engine/viewport/LitKeptValues.h"
#include "engine/viewport/LitUnseen.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/object/LitRef.h"

#include <optional>

class CLitModifiable;
class CLitView;
class CLitVornic;

/// Applies saved views to the current viewport, unseen and unrecorded, to take pictures of them.
/// When it ends, the viewport shows what it showed before. An animation that plays is stopped.
class LitViewTour {
public:
    /// The document has a current viewport.
    explicit LitViewTour(CLitVornic& core);
    ~LitViewTour();
    LitViewTour(const LitViewTour&) = delete;
    LitViewTour& operator=(const LitViewTour&) = delete;

    void Show(const LitRef<CLitView>& view) const;
    /// The property will end up with its neutral value, which may change during the tour.
    void LeaveAtRest(CLitModifiable& object, QStringView key);

private:
    CLitVornic& m_core;
    /// Ends last.
    const LitUnseen m_unseen;
    std::optional<LitKeptValues> m_values;
    float m_fTime = 0;
    LitRef<CLitView> m_currentView;
    LitRef<CLitView> m_shown;
    CLitNavigator::View m_camera;
};

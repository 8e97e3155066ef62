#pragma once

#include "engine/scene/anchors/LitAnchor.h"

/// The handle of a key on the path of an animated object. Never saved: it is made when the path is
/// shown.
class CLitAnchor3DPath : public CLitAnchor3D {
public:
    enum Role : std::uint8_t {
        KEY,
        /// Of the tangents towards the previous and the next key.
        INCOMING,
        OUTGOING
    };

    /// `animated` is the anchor whose path it is, and 0 for the path of the object's place.
    CLitAnchor3DPath(std::int32_t keyTime, Role role, std::int32_t animated = 0)
        : m_nKeyTime(keyTime), m_nAnimated(animated), m_eRole(role) {
        m_bSaved = false;
    }

    CLitAnchor3DPath* Clone() const override { return new CLitAnchor3DPath(*this); }
    std::size_t GetObjectSize() const override { return sizeof(*this); }

    /// In whole frames.
    std::int32_t GetKeyTime() const { return m_nKeyTime; }
    Role GetRole() const { return m_eRole; }
    std::int32_t GetAnimatedAnchor() const { return m_nAnimated; }

private:
    std::int32_t m_nKeyTime;
    std::int32_t m_nAnimated;
    Role m_eRole;
};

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

    CLitAnchor3DPath(std::int32_t keyTime, Role role) : m_nKeyTime(keyTime), m_eRole(role) {
        m_bSaved = false;
    }

    CLitAnchor3DPath* Clone() const override { return new CLitAnchor3DPath(*this); }
    std::size_t GetObjectSize() const override { return sizeof(*this); }

    /// In whole frames.
    std::int32_t GetKeyTime() const { return m_nKeyTime; }
    Role GetRole() const { return m_eRole; }

private:
    std::int32_t m_nKeyTime;
    Role m_eRole;
};
